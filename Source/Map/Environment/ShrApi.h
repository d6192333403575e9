#pragma once
#include "Map/MapTypes.h"
#include "Model/MdlApi.h"

// The waves that run up the shores.

CShore* ShrCreate(const Rect4f& mapRect);
CShore* ShrDataImport(const Rect4f& mapRect, std::span<const u8> data, const MapNames& names);  // null: damaged
void ShrDestroy(CShore* shore);

void ShrUpdate(CShore& shore, f32 seconds, f32 heightOffset, const Coord3f& camera);
void ShrSetLight(CShore& shore, const Coord3f& direction, GrColor diffuse, f32 diffuseScale, GrColor ambient,
                 f32 ambientScale);
u32 ShrGetModels(CShore& shore, ModelList* models);  // appends; the number of them
