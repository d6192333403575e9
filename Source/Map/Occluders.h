#pragma once
#include <span>
#include <vector>

#include "Base/Array.h"
#include "Map/MapTypes.h"

// Walls and cliffs that hide what lies behind them: polygons of four points each, by which the renderer leaves out
// models.

constexpr u32 OCCLUDERS_MAGIC = 0x46554342;
constexpr u32 OCCLUDERS_VERSION = 1;

struct COccluders {
    struct Plane {
        Coord3f points[4];
        Coord3f centroid;
    };
    std::vector<Plane> planes;
};

COccluders* OccludersCreate();
COccluders* OccludersDataImport(std::span<const u8> data);  // null: damaged
void OccludersDestroy(COccluders* occluders);
// Appends the points of every plane near a place; answers the number of planes.
u32 OccludersQuery(const COccluders& occluders, const Coord3f& position, TArray<Coord3f>* points);
void OccludersToggleRender();
