/*
 * Keeps one ghost for each flag number, so that setting a flag replaces its former ghost and a
 * ghost that ends by itself empties its slot through OnGhostEnd.
 */
#include "View/AvFlag.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Text/ConstFile.h"
#include "View/AvGhost.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvUtil.h"

static CAvGhost* s_flagGhostArray[AV_FLAGS];

static void OnGhostEnd(CAvGhost* ghost) {
    CAvGhost** const found = std::ranges::find(s_flagGhostArray, ghost);
    const bool isFlag = found != std::end(s_flagGhostArray);
    ASSERT(isFlag);
    *found = nullptr;
}

void AvFlagSet(u32 flag, const MapPoint& point) {
    static constexpr u32 FILES[AV_FLAGS] = {254690, 254695, 254696, 254697, 254695, 254695, 254695, 254695};
    // Comes before the checks, so the old flag goes even when no new one can be shown.
    AvFlagClear(flag);
    if (!ManagerLabelsShown() || !AvUtilHasModel(FILES[flag])) return;
    CAvGhost* const ghost =
        AvGhostCreateFromFile(ConstFileName(FILES[flag]), 0, std::numeric_limits<f32>::infinity(),
                              AvMapGroundPoint({point.x, point.y}, point.plane), GHOST_FLAG_AT_ONCE);
    if (!ghost) return;
    s_flagGhostArray[flag] = ghost;
    AvGhostSetEndCallback(ghost, OnGhostEnd);
}

void AvFlagClear(u32 flag) {
    ASSERT(flag < AV_FLAGS);
    if (CAvGhost* const ghost = std::exchange(s_flagGhostArray[flag], nullptr)) {
        // The slot is already empty, and OnGhostEnd would assert on a ghost it can't find there.
        AvGhostSetEndCallback(ghost, nullptr);
        AvGhostKill(ghost);
    }
}
