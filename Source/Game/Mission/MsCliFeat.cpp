#include "Game/Mission/MsCliFeat.h"

#include "Game/Mission/MsCliInternal.h"

const MissionFeat* MissionCliFeatGetEntry(u32 type, u32 cycle, u32 index) {
    const auto found = g_mission->feats.find(type * MISSION_FEAT_CYCLES + cycle);
    return found != g_mission->feats.end() && index < found->second.entries.size() ? &found->second.entries[index]
                                                                                   : nullptr;
}
