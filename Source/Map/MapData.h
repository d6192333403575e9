#pragma once
#include <span>

#include "Base/Array.h"
#include "Map/MapTypes.h"
#include "Map/MsProgress.h"

// Map files: chunk files in which each layer has a chunk, and beside it, if need be, one with the files that it names.
// Maps travel in a short, "stripped" form. The client computes the rest once and loads that "bloated" form.

CMap* MapDataCreateDefault(Size2f dims, Coord2f place, CMsProgress& progress);  // flat ground around that place
CMap* MapDataLoad(const char16_t* fileName, std::span<const u8> data, CMsProgress& progress);  // null: damaged
void MapDataDestroy(CMap* map);

// From the stripped form to the bloated one. False: damaged, and `out` stays as it was.
bool MapDataConvert(const char16_t* fileName, std::span<const u8> data, CMsProgress& progress, TArray<u8>* out);
bool MapBloatToArchive(u32 fileId, std::span<const u8> data, CMsProgress& progress);
