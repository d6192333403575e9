#pragma once
#include "Map/MapTypes.h"

// An optional library that finds paths on a mesh of its own. Without it, or without a mesh, the path map answers.

CPathEngine* PeCreate();
CPathEngine* PeCreateWithMesh(std::span<const u8> mesh);  // null: a mesh that can't be loaded
void PeDestroy(CPathEngine* engine);                      // may be null
bool PeHasMesh(const CPathEngine& engine);

bool PeQueryAltitude(CPathEngine& engine, Coord2f point, f32* altitude);
// Both fill `points` with at most its size and answer the count.
u32 PeFindPath(CPathEngine& engine, const MapPoint& start, const MapPoint& goal, bool curved,
               std::span<PathPoint> points);
u32 PeFindDirection(CPathEngine& engine, Coord2f start, Coord2f movement, bool stopAtWall, std::span<PathPoint> points);
