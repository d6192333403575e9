#pragma once
#include <span>
#include <vector>

#include "Graphics/GrLight.h"
#include "Map/MapTypes.h"

// The lamps and fires that the map's author placed.

struct MapLight {
    Coord3f position;
    GrRgb color;
    f32 intensity = 0;
    f32 nearRange = 0, farRange = 0;
};
struct CMapLight {
    std::vector<MapLight> lights;
    std::vector<HGrLight> handles;  // one for each
};

CMapLight* MapLightCreate();
bool MapLightLoad(CMapLight& set, std::span<const u8> data);  // false: damaged, and nothing is added
u32 MapLightAdd(CMapLight& set, const MapLight& light);       // answers its index
void MapLightDestroy(CMapLight* set);
