/*
 * Collects the triangles of the chunk meshes that a circle or a quad overlaps and builds a geoset
 * from them. Query finds the active chunks under the shape's bounds, and CollectChunk goes down
 * each chunk's tree of boxes, dropping those the shape misses. A shape class supplies GetBounds
 * and Overlaps, which work in plan view only; heights travel along into the vertices. The
 * signature lets a caller who asks again with the same geoset skip the rebuild.
 */
#include "Base/Hash.h"
#include "Graphics/GrGeoset.h"
#include "Map/Terrain/TrnQuery.h"

// The displayed triangles under a shape, to lay a picture over the ground.

namespace {

// A whole number of triangles: 16384 / 3 * 3 = 16383. It also keeps every index within 16 bits.
constexpr u32 MAX_VERTICES = 16 * 1024 / 3 * 3;

class CCircleShape {
public:
    explicit CCircleShape(const Circle2f& circle) : m_circle(circle) {}
    Rect4f GetBounds() const {
        return {m_circle.x - m_circle.radius, m_circle.y - m_circle.radius, m_circle.x + m_circle.radius,
                m_circle.y + m_circle.radius};
    }
    // True if a side comes within the radius, or if the centre lies inside, which is the case when
    // it is on the left of no side. That second test finds a small circle in the middle of a large
    // polygon. The sign of the cross product relies on the clockwise order.
    bool Overlaps(std::span<const Coord2f> polygon) const {  // clockwise
        const Coord2f centre = {m_circle.x, m_circle.y};
        bool isInside = true;
        for (std::size_t i = 0; i < polygon.size(); ++i) {
            const Coord2f &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
            if (MathDistSqPointSegment2d(centre, a, b) <= m_circle.radius * m_circle.radius) return true;
            isInside &= MathCross(b - a, centre - a) <= 0;
        }
        return isInside;
    }

private:
    const Circle2f m_circle;
};

class CQuadShape {
public:
    explicit CQuadShape(const Coord2f (&corners)[4]) : m_corners(corners) {}
    Rect4f GetBounds() const {
        Rect4f bounds = {m_corners[0].x, m_corners[0].y, m_corners[0].x, m_corners[0].y};
        for (const Coord2f& corner : m_corners)
            bounds = {std::min(bounds.left, corner.x), std::min(bounds.bottom, corner.y),
                      std::max(bounds.right, corner.x), std::max(bounds.top, corner.y)};
        return bounds;
    }
    // Two convex shapes are apart exactly when a side of one of them separates them, so the sides
    // of both are tried. Both hands are tested, so the corners may run either way round. Shapes
    // that merely share an edge count as apart, while a circle that touches does overlap.
    bool Overlaps(std::span<const Coord2f> polygon) const {
        return !IsSeparated(m_corners, polygon) && !IsSeparated(polygon, m_corners);
    }

private:
    // Whether a side of one has all of itself on one hand and all of the other on the other hand.
    static bool IsSeparated(std::span<const Coord2f> sides, std::span<const Coord2f> other) {
        for (std::size_t i = 0; i < sides.size(); ++i) {
            const Coord2f &a = sides[i], along = sides[(i + 1) % sides.size()] - a;
            const auto isLeft = [&](const Coord2f& point) { return MathCross(along, point - a) > 0; };
            const auto isRight = [&](const Coord2f& point) { return MathCross(along, point - a) < 0; };
            if (std::ranges::none_of(sides, isLeft) && std::ranges::none_of(other, isRight)) return true;
            if (std::ranges::none_of(sides, isRight) && std::ranges::none_of(other, isLeft)) return true;
        }
        return false;
    }

    // Refers to the caller's array without copying it, so the array must outlive the shape.
    const std::span<const Coord2f, 4> m_corners;
};

// Works on the tree of boxes from box 0, the root; the children of box n are 4n + 1 to 4n + 4, so
// those of box 1 are 5 to 8. Only a box that is not split hands out triangles.
template <class Shape>
void CollectChunk(const CTerrain& terrain, const CTrnChunk& chunk, const Shape& shape, u32 box,
                  std::vector<Coord3f>* out) {
    const TrnChunkPoints points(terrain, chunk);
    const TrnBox& b = g_trnBoxes[box];
    const auto flat = [&](TrnPoint point) {
        const Coord3f at = points.Get(point);
        return Coord2f{at.x, at.y};
    };
    // Grid rows run down while world y runs up, so this order is clockwise in the world, as
    // CCircleShape needs it.
    const Coord2f corners[] = {flat({b.x, b.y}), flat({b.x + b.size, b.y}), flat({b.x + b.size, b.y + b.size}),
                               flat({b.x, b.y + b.size})};
    // The triangles of a box lie within its square in plan view, so a miss here rules out
    // everything below it.
    if (!shape.Overlaps(corners)) return;
    if (chunk.mesh.Boxes().IsSplit(box)) {
        for (u32 child = 4 * box + 1; child <= 4 * box + 4; ++child)
            CollectChunk(terrain, chunk, shape, child, out);
        return;
    }
    chunk.mesh.ForTriangles(
        box,
        [&](const TrnTriangle& t) {
            const Coord2f triangle[] = {flat(t.apex), flat(t.h0), flat(t.h1)};
            return shape.Overlaps(triangle);
        },
        [&](const TrnTriangle& t) {
            for (const TrnPoint& point : {t.apex, t.h0, t.h1})
                out->push_back(points.Get(point));
        });
}

template <class Shape>
bool Query(CTerrain& terrain, const Shape& shape, HGrGeoset* geoset, u32* signature) {
    const Rect4f bounds = shape.GetBounds(), &rect = terrain.rect;
    std::vector<Coord3f> vertices;
    if (bounds.right > rect.left && bounds.left < rect.right && bounds.top > rect.bottom && bounds.bottom < rect.top) {
        const auto first = [](f32 distance) { return MathFloorToUnsigned(std::max(distance, 0.0f) / MAP_CHUNK_DIST); };
        const auto last = [](f32 distance, u32 size) {
            return MathCeilToUnsigned(std::min(distance / MAP_CHUNK_DIST, static_cast<f32>(size)));
        };
        const MapCellRect& active = terrain.update.active;
        // The far bounds are exclusive. Cutting them to the active rectangle keeps the loops to
        // chunks that exist.
        const u32 x1 = std::min(last(bounds.right - rect.left, terrain.gridDims.x), active.x1);
        const u32 y1 = std::min(last(rect.top - bounds.bottom, terrain.gridDims.y), active.y1);
        for (u32 y = std::max(first(rect.top - bounds.top), active.y0); y < y1; ++y)
            for (u32 x = std::max(first(bounds.left - rect.left), active.x0); x < x1; ++x) {
                CTrnChunk* const chunk = terrain.Chunk({x, y});  // all active ones exist
                TrnWaitChunk(terrain, *chunk, 3);
                CollectChunk(terrain, *chunk, shape, 0, &vertices);
            }
    }
    // Too many triangles are cut off at the end, in the order they were collected.
    if (vertices.size() > MAX_VERTICES) vertices.resize(MAX_VERTICES);
    const u32 count = static_cast<u32>(vertices.size());
    const u32 found = count ? HashBytes(vertices.data(), count * sizeof(Coord3f)) ^ count : 0;
    // Same vertices, bit for bit, leave *geoset alone. An empty result is not compared: it clears
    // *geoset and returns true each time.
    if (count && found == *signature) return false;
    *signature = found;
    // Triangles share no vertices, so the indices simply count up.
    std::vector<u16> indices(count);
    for (u32 i = 0; i < count; ++i)
        indices[i] = static_cast<u16>(i);
    TrnReplace(geoset,
               count ? GrGeosetCreate(count, GR_FVF_POSITION, vertices.data(), count, indices.data()) : HGrGeoset());
    return true;
}

}  // namespace

bool TrnQueryGeosetCircle(CTerrain& terrain, const Circle2f& circle, HGrGeoset* geoset, u32* signature) {
    return Query(terrain, CCircleShape(circle), geoset, signature);
}

bool TrnQueryGeosetQuad(CTerrain& terrain, const Coord2f (&corners)[4], HGrGeoset* geoset, u32* signature) {
    return Query(terrain, CQuadShape(corners), geoset, signature);
}
