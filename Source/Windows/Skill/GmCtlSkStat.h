#pragma once
#include <array>

#include "Frame/FrApi.h"

// One cost or time of a skill: its value, an icon, and a tooltip that explains it.

enum EGmSkStat : u32 {
    GM_SK_STAT_ADRENALINE = 1,
    GM_SK_STAT_WEAR = 2,  // of the greatest energy, in percent
    GM_SK_STAT_ENERGY = 3,
    GM_SK_STAT_SACRIFICE = 4,
    GM_SK_STAT_ACTIVATION = 5,
    GM_SK_STAT_RECHARGE = 6,
    GM_SK_STAT_UPKEEP = 7,
    GM_SK_STAT_SECOND_COST = 9,
    GM_CTL_SKILL_STAT_TYPES = 10,
};

struct GmCtlSkStatCreate {
    u32 skillId;
    u32 statType;
};
u32 GmCtlSkStatProc(const FrameHdr* hdr, const void* msg, void* out);

bool GmCtlSkStatApplies(u32 skillId, u32 statType);  // the skill has such a cost or time

// What lists and cards show of a skill: its cost, activation, recharge and further cost; 0 where it has none.
using GmSkStatColumns = std::array<u32, 4>;
GmSkStatColumns GmCtlSkStatGetColumns(u32 skillId);
