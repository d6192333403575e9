#pragma once
#include "Text/ConstFeat.h"

// The lists of the best. UI_MSG_FEAT_DATA_READY follows each request.

constexpr u32 MISSION_FEAT_CYCLES = 3;
constexpr u32 MISSION_FEAT_MEMBERS = 8;

struct MissionFeat {
    u32 type;  // below FEATS
    u32 hasDetails;
    u32 cycle;
    u32 rank;  // from 0 on
    u32 value;
    char16_t name[64];  // coded text
    u32 memberCount;
    char16_t members[MISSION_FEAT_MEMBERS][20];  // plain names
};
void MissionCliFeatRequest(u32 type, u32 cycle);
const MissionFeat* MissionCliFeatGetEntry(u32 type, u32 cycle, u32 index);

struct UiMsgFeatReady {
    u32 type;
    u32 cycle;
};
