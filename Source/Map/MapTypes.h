#pragma once
#include <string>
#include <vector>

#include "Base/Coord.h"
#include "Base/Partition.h"

// The vocabulary of the map. Units of the world: a tile is 96 units wide (XY_DIST), a chunk 32 x 32 tiles = 3072 units.
// Heights grow downwards: a smaller z is higher, and (0, 0, -1) points up. Rectangles of the world are Rect4f with
// y growing upwards (bottom is the smallest y); grids count columns from the left edge and rows from the top edge
// down, so the vertex (i, j) lies at (left + 96 i, top - 96 j).
//
// Everything in this room belongs to the thread that owns the property context; nothing is locked.

constexpr f32 MAP_CHUNK_DIST = 3072;  // side of a chunk
constexpr u32 MAP_CHUNK_TILES = 32;

using MapCellRect = PartitionCellRect;  // of tiles, vertices or chunks: x1 and y1 lie just outside

// A place on the ground (plane 0) or on a surface of a prop that one can walk on (the number of its path map).
struct MapPoint {
    f32 x = 0, y = 0;
    u32 plane = 0;
    bool operator==(const MapPoint&) const = default;
};

// A point of a path, with the trapezoid that holds it; null when it isn't known.
struct PathTrapezoid;
struct PathPoint {
    f32 x = 0, y = 0;
    u32 map = 0;  // as MapPoint::plane
    const PathTrapezoid* trapezoid = nullptr;
};

struct MapGuid {
    u32 words[4] = {};
    bool operator==(const MapGuid&) const = default;
};

// As stored. The rectangle is {minX, minY, maxX, maxY}.
struct MapParams {
    Rect4f rect;
    u32 flags = 0;  // the top byte is the version of the parameters
    MapGuid guid;
    u32 Version() const { return flags >> 24; }
};
static_assert(sizeof(MapParams) == 36);
constexpr u32 MAP_PARAMS_FLAG_FLOOR = 0x1;          // the ground ends at z = 0
constexpr u32 MAP_PARAMS_FLAG_SHINY = 0x8;          // the first texture of the terrain shines
constexpr u32 MAP_PARAMS_FLAG_NEW_LIGHTING = 0x20;  // set by each version from 3 on

// The files that a chunk of the map names; its data refers to them by their places here.
using MapNames = std::vector<std::u16string>;

// The layers of a map. Null when none is loaded.
struct CMap;
struct CTerrain;
struct CZones;
struct CProps;
struct CSight;
struct CPath;
struct CPathEngine;
struct CEnvironment;
struct CMapWater;
struct CShore;
struct CMapLight;
struct CMapSound;
struct CMapVisData;
struct CCubeMaps;
struct COccluders;
struct CLocations;
struct CCollision;

class CMsProgress;
