#pragma once
#include <span>
#include <vector>

#include "Graphics/GrTypes.h"
#include "Map/MapTypes.h"

// Pictures of the surroundings, taken at some places, for what reflects them.

struct CubeMapSample {
    Coord3f position;
    HGrTextureCube texture;
    u32 flags = 0;  // 1: it serves for the whole map
};
struct CCubeMaps {
    std::vector<CubeMapSample> samples;
    HGrTextureCube grey;  // while there are no samples; made when it is asked for
};

CCubeMaps* CubeMapCreate();
CCubeMaps* CubeMapDataImport(std::span<const u8> data);  // null: damaged
void CubeMapDestroy(CCubeMaps* cubeMaps);
HGrTextureCube CubeMapGetTexture(CCubeMaps& cubeMaps, const Coord3f& position);  // the nearest; not to be closed
HGrTextureCube CubeMapGetGlobal(const CCubeMaps* cubeMaps, u32 kind);            // a new handle, or null
