#pragma once
#include "Text/ConstFile.h"

// The lands of the sample world: each is one map file, in which several maps of the table in ConstMission.cpp can lie.

enum ELand : u32 { LAND_VALLEY, LAND_SHORE, LANDS };

constexpr u32 ConstLandGetMapFile(u32 land) {
    return FILE_MAP + land;
}
