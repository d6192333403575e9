#pragma once
#include <span>

#include "Base/Array.h"
#include "Map/MapTypes.h"

// The chunk that holds the file names of a layer.

bool MapPathRead(std::span<const u8> data, MapNames* names);  // appends; damaged data appends nothing
void MapPathWrite(const MapNames& names, TArray<u8>* out);    // names of 1 to 259 characters
