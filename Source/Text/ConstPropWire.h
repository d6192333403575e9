#pragma once
#include "Base/Types.h"

// The things that stand in the world: their models are the files FILE_PROPS + PROP_..., by which the servers name them,
// too. New ones go to the end, since Content/World has some of these files as numbers.

constexpr u32 FILE_PROPS = 405010;

enum EProp : u32 {
    PROP_OAK,
    PROP_BIRCH,
    PROP_PINE,
    PROP_BUSH,
    PROP_BOULDER,
    PROP_STONE,
    PROP_HOUSE,
    PROP_MILL,
    PROP_TOWER,
    PROP_BRIDGE,
    PROP_LANDING,
    PROP_BOAT,
    PROP_FENCE,
    PROP_SIGNPOST,
    PROP_LAMP,
    PROP_FIRE,
    PROP_WELL,
    PROP_CHEST,
    PROP_STALL,
    PROP_GRASS,
    PROP_TALL_GRASS,
    PROP_DAISIES,
    PROP_POPPIES,
    PROP_DARK_LAMP,
    PROP_BOARD,
    PROP_THROWER,
    PROP_STRAW_MAN,
    PROP_FLAG,
    PROP_CRAG,
    PROP_CRYSTALS,
    PROPS,
};

// What those that move can do.
constexpr u32 PROP_SEQUENCE_IDLE = 921722417, PROP_SEQUENCE_OPEN = 904310313, PROP_SEQUENCE_LAUNCH = 1858019780;
constexpr u32 PROP_EVENT_DONE = 1;  // it has opened, or lets go of what it throws
