#pragma once
#include "Base/Types.h"

// What the start of the program hands to the interface: who logs in, and the preferences that it needs before
// anything else.

struct LoginBlock {
    bool flags[2];       // PARAM_LOGIN_FLAG0 and 1
    bool safeVideoMode;  // 800 x 600 in place of the saved mode: Alt, Ctrl and Shift were held down
    char16_t email[256];
    char16_t password[256];
    char16_t securityCharacterName[20];

    bool hasPostProcess;
    bool isInFullDetail;
    u32 reflections;
    u32 shadowQuality;
    u32 terrainQuality;
    u32 textureLod;

    bool hasEax;
    bool isStereoOptimized;
    bool isHeardInBackground;
    bool hasHardware3d;
    bool hasSoftware3d;
    u32 soundQuality;
    u32 volumeMaster, volumeMusic, volumeBackground, volumeDialog, volumeEffect, volumeUi;
};
