#pragma once
#include <span>
#include <vector>

#include "Base/Array.h"
#include "Map/MapTypes.h"

// Two lists of marked places.

struct LocationRecord {  // as stored
    f32 x = 0, y = 0;
    f32 value = 0;
    f32 angle = 0;  // radians
};
static_assert(sizeof(LocationRecord) == 16);

struct CLocations {
    std::vector<LocationRecord> lists[2];
};

CLocations* LocCreate();
CLocations* LocLoad(std::span<const u8> bloatData);  // null: damaged
bool LocBloat(std::span<const u8> stripData, TArray<u8>* out);
void LocDestroy(CLocations* locations);
