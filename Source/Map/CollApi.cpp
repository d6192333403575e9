/*
 * Loads outlines from their stored form and turns them into flat lists of vertices and special
 * edges. CollLoad fills points and counts in step, and CollExport walks both in the same order, so
 * the counts must add up to the number of points. The map chunk reads the stored data in convert
 * alone; its load makes an empty object. Whoever gets an object from CollCreate or CollLoad has to
 * end it with CollDestroy.
 */
#include "Map/CollApi.h"

#include "Base/ByteReader.h"
#include "Map/MapInternal.h"

namespace {

constexpr u32 MAGIC = 0xFA9A8550;
constexpr u8 VERSION = 0;

enum EPointFlag : u8 { POINT_SPECIAL_A = 1, POINT_SPECIAL_B = 2 };

}  // namespace

struct CCollision {
    struct Point {
        Coord2f at;
        u8 flags;
    };
    std::vector<Point> points;  // of all shapes, one after the other
    std::vector<u32> counts;    // of each shape's points
};

CCollision* CollCreate() {
    return new CCollision;
}

CCollision* CollLoad(std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != MAGIC || reader.Read<u8>() != VERSION) return nullptr;
    const u32 shapes = reader.Read<u16>();
    const u32 points = reader.Read<u16>();
    if (!reader.IsOk()) return nullptr;

    auto collision = std::make_unique<CCollision>();
    collision->points.reserve(points);
    collision->counts.reserve(shapes);
    for (u32 shape = 0; shape < shapes; ++shape) {
        const u32 count = reader.Read<u8>();
        // Keeps the outlines within the declared total, so that the subtraction can't wrap: with
        // 10 declared and 7 stored, a count of 4 is refused. Fewer points than declared are
        // accepted.
        if (count > points - collision->points.size()) return nullptr;
        collision->counts.push_back(count);
        for (u32 i = 0; i < count; ++i) {
            const f32 x = static_cast<f32>(reader.Read<i32>());
            const f32 y = static_cast<f32>(reader.Read<i32>());
            collision->points.push_back({{x, y}, reader.Read<u8>()});
        }
    }
    // The reads in the loop aren't checked one by one; data that ended too early is dropped here.
    return reader.IsOk() ? collision.release() : nullptr;
}

void CollDestroy(CCollision* collision) {
    delete collision;
}

void CollExport(const CCollision* collision, std::vector<CollVertex>* vertices, std::vector<Coord2f>* edgePoints) {
    if (!collision) return;
    u16 nextId = 0x8000;
    const CCollision::Point* points = collision->points.data();
    for (const u32 count : collision->counts) {
        for (u32 i = 0; i < count; ++i) {
            const CCollision::Point& point = points[i];
            CollVertex& vertex = vertices->emplace_back(CollVertex{point.at.x, point.at.y, 0, 0});
            if (point.flags & POINT_SPECIAL_A) vertex.flags |= COLL_VERTEX_SPECIAL_A;
            if (point.flags & POINT_SPECIAL_B) vertex.flags |= COLL_VERTEX_SPECIAL_B;
            // Tested before COLL_VERTEX_LAST is added, or the last vertex of an outline would pass
            // for a special one. If edgePoints was empty at first, the edge with id 0x8000 + n has
            // its ends at 2n and 2n + 1.
            if (vertex.flags) {
                vertex.id = nextId++;
                edgePoints->push_back(point.at);
                // The last point leads back to the first: of 4 points, i = 3 gives 4 % 4 = 0.
                edgePoints->push_back(points[(i + 1) % count].at);
            }
            if (i + 1 == count) vertex.flags |= COLL_VERTEX_LAST;
        }
        points += count;
    }
}

// A loaded map keeps an empty object: who walks on it asks the path map.
const MapChunkKind g_mapCollisionChunk = {
    .name = "Collision",
    .create = [](CMap& map, Size2f) { map.collision = CollCreate(); },
    .destroy =
        [](CMap& map) {
            CollDestroy(map.collision);
            map.collision = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource&) {
            map.collision = CollCreate();
            return true;
        },
    .convert =
        [](CMap& scratch, const MapChunkSource& source, TArray<u8>*) {
            scratch.collision = CollLoad(source.data);
            return scratch.collision != nullptr;
        },
};
