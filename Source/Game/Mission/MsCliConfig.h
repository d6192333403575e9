#pragma once
#include "Base/Types.h"

// What the game server configures in its clients: named numbers, and features that it switches on or off. Until it
// says something, the defaults hold.

enum EFeature : u32 {
    FEATURE_CAMERA_FOLLOWS_PLAYER = 0,
    FEATURE_GAMEPAD = 1,
    FEATURE_GAMEPAD_AUTO_TARGET = 2,
    FEATURE_MOBILE_HUD = 3,
    FEATURE_HD_UI = 4,
    FEATURE_LARGEST_FONTS = 5,
    FEATURE_PLATFORM_NATIVE_LOGIN = 6,
    FEATURE_ON_SCREEN_KEYBOARD = 7,
    FEATURE_ADVANCED_POST_PROCESSING = 8,
    FEATURES = 9,
};
bool FeatureIsEnabled(u32 feature);
constexpr u32 LARGEST_FONTS_SCREEN_HEIGHT = 1050;  // in pixels, from which on windows fit with the two greatest sizes

i32 MissionCliGetConfigValue(const char16_t* name, i32 defaultValue);
void MissionCliSetConfigValue(const char16_t* name, i32 value);  // as the server says
