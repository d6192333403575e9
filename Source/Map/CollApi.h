#pragma once
#include "Map/MapTypes.h"

// Outlines that the map's author drew to keep people out, as closed polygons. Only the path map's building needs them.

struct CollVertex {
    f32 x, y;
    u32 flags;  // ECollVertex
    u16 id;     // from 0x8000 on: of an edge that is special; else 0
};
enum ECollVertex : u32 {
    COLL_VERTEX_LAST = 0x2,       // of its outline
    COLL_VERTEX_SPECIAL_A = 0xC,  // the edge that begins here
    COLL_VERTEX_SPECIAL_B = 0x14,
};

CCollision* CollCreate();
CCollision* CollLoad(std::span<const u8> data);  // null: damaged
void CollDestroy(CCollision* collision);
// Appends the vertices of all outlines, and both ends of each special edge. A null collision exports nothing.
void CollExport(const CCollision* collision, std::vector<CollVertex>* vertices, std::vector<Coord2f>* edgePoints);
