#pragma once
#include "Base/Array.h"
#include "Base/BitArray.h"
#include "Base/Coord.h"

// What the character knows of the world: markers, what it has explored, where it may go, what it has done there.

struct MapMarker {
    u32 marker;
    f32 x, y;
    u32 plane;
    u32 word;
    u32 colorId;
    u32 flags;
    u32 iconFileId;
    const char16_t* tip;  // coded, or null
};
bool CharCliMarkerEnum(u32* index, MapMarker* marker);
bool CharCliMarkerGet(u32 markerId, MapMarker* marker);  // false, and an empty marker, for an unused id

// The grid of what is explored on the world map, in cells of 32 x 32: rows of bits, from the lowest of each word on.
const Coord2u* CharCliGetMapDims();  // in cells; x = 0: there is none
const TArray<u32>* CharCliGetMapBits();

// ---- Progress ----
// A bit for each map. In hard mode the first two, else those that end in Alt.
const CBitArray* CharCliGetMissionPrimaryBits();
const CBitArray* CharCliGetMissionCompleteBits();
const CBitArray* CharCliGetMissionPrimaryBitsAlt();
const CBitArray* CharCliGetMissionCompleteBitsAlt();
const CBitArray* CharCliGetMissionExtraBits();
u32 CharCliGetMissionCompletion(u32 mapId);  // both bits of a map: 0 to 3
u32 CharCliGetMissionCompletionAlt(u32 mapId);
const CBitArray* CharCliGetUnlockedMaps();
const CBitArray* CharCliGetQuestBits();  // a bit for each quest that is done
