#pragma once
#include "Map/Terrain/TrnInternal.h"

// The terrain in map files. It travels with packed heights and without what can be computed; the client expands it
// once.

constexpr u32 TRN_SHINY_BYTES = 17;

CTerrain* TrnImport(const Rect4f& mapRect, u32 flags, std::span<const u8> data, const MapNames& names,
                    CMsProgress& progress);  // null: damaged
