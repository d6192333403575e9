#pragma once
#include "Map/MapTypes.h"
#include "Model/MdlApi.h"

// The lake: one level of water over the whole map, with what it reflects.

CMapWater* MapWaterCreate();
CMapWater* MapWaterLoad(std::span<const u8> data, const MapNames& names);  // null: damaged
void MapWaterDestroy(CMapWater* water);

f32 MapWaterGetLevel(const CMapWater& water);  // z
void MapWaterSetPatternTexture(CMapWater& water, const char16_t* name);
void MapWaterSetPerturbationTexture(CMapWater& water, const char16_t* name);
void MapWaterAddToRenderList(CMapWater& water, ModelList* models);
void MapWaterRenderReflection(CMapWater& water, std::span<const HGrModel> models);
