#pragma once
#include <span>

#include "Base/Coord.h"

// The sheets of pictures by which the world map marks its places. Most hold two: at rest, and under the pointer.

constexpr u32 LOCATION_IMAGE_LISTS = 58;

struct MapIconLayout {
    Coord2u art, image;  // pixels
    u32 count;
    Coord2u margins;  // transparent, of both sides together; they don't count for the size of a place
    Coord2u anchor;   // lies on the place; from the lower left corner
};

struct MapIconList {
    Coord2u GetArtSize() const { return isSingle ? layout.image : layout.art; }
    u32 GetImageCount() const { return isSingle ? 1 : layout.count; }

    u32 fileId;
    bool isSingle;  // the sheet is one image
    u32 format;     // of the image room
    const MapIconLayout& layout;
    bool isLight = false;  // added to what lies below
};
std::span<const MapIconList, LOCATION_IMAGE_LISTS> ConstMapIconGetLists();
