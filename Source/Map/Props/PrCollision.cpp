/*
 * Thins a model's collision outline, places it on the map and gathers the points of many props in
 * one PrCollision. Thinning comes first, in model units; only then are the points scaled, turned
 * and moved. Polygon and portal numbers are shifted by polygonBase and portalBase, which grow with
 * each model, so all props of a map must go through the same PrCollision.
 */
#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Map/Props/PrInternal.h"

namespace {

constexpr f32 STRAIGHT = 2;  // a point this near to the line between its neighbours is left out

bool IsOnLine(const MdlFilePathPoint& from, const MdlFilePathPoint& to, const MdlFilePathPoint& point) {
    const Coord2f line{to.position.x - from.position.x, to.position.y - from.position.y};
    const Coord2f way{point.position.x - from.position.x, point.position.y - from.position.y};
    const f32 lengthSq = MathDot(line, line);
    if (lengthSq == 0) return MathDot(way, way) < STRAIGHT * STRAIGHT;
    // Distance from the endless line: for (0, 0) to (10, 0) the point (5, 1) gives 10 / 10 = 1,
    // which is under 2.
    return std::fabs(MathCross(line, way)) * MathRecipSqrt(lengthSq) < STRAIGHT;
}

std::vector<MdlFilePathPoint> MergeStraightEdges(std::span<const MdlFilePathPoint> points) {
    std::vector<MdlFilePathPoint> merged;
    for (std::size_t i = 0; i < points.size();) {
        const MdlFilePathPoint& anchor = points[i++];
        merged.push_back(anchor);
        if (anchor.flags & (MODEL_FLAG_COLLISION_SINGLE | MODEL_FLAG_COLLISION_END)) continue;
        // The last point stays because it has no follower to measure against. A change of flags,
        // polygon or portal also ends the run.
        for (; i + 1 < points.size(); ++i) {
            const MdlFilePathPoint& point = points[i];
            if (point.flags != anchor.flags || point.polygon != anchor.polygon || point.portal != anchor.portal ||
                !IsOnLine(anchor, points[i + 1], point))
                break;
        }
    }
    return merged;
}

}  // namespace

void PrCollisionAddModel(PrCollision* collision, const PrModelCollision& model, u32 propIndex, const Coord3f& position,
                         const Coord3f& forward, f32 scale) {
    u32 polygons = 0, portals = 0;
    PrCollisionPoint last;
    bool isFirst = true;
    for (const MdlFilePathPoint& point : MergeStraightEdges(model.points.Span())) {
        polygons = std::max<u32>(polygons, point.polygon);
        portals = std::max<u32>(portals, point.portal);
        const Coord3f& p = point.position;
        // Model y runs along forward: with forward (0, 1) a point keeps its x and y. Polygon 0
        // means none and must stay 0.
        PrCollisionPoint placed = {
            .x = MathRound(scale * (p.y * forward.x + p.x * forward.y) + position.x),
            .y = MathRound(scale * (p.y * forward.y - p.x * forward.x) + position.y),
            .z = scale * p.z + position.z,
            .polygon = point.polygon ? point.polygon + collision->polygonBase : 0,
            .flags = point.flags,
        };
        // Scaling and rounding can make neighbours coincide. After a PROP_POINT_LAST an equal
        // point begins something new and is kept.
        if (!isFirst && placed.x == last.x && placed.y == last.y && placed.z == last.z &&
            placed.polygon == last.polygon && !(last.flags & PROP_POINT_LAST))
            continue;
        if (point.portal) {
            placed.flags |= PROP_POINT_PORTAL;
            placed.portal = static_cast<u16>(point.portal + collision->portalBase);
            if (point.linkedPolygon)
                placed.linkedPolygon = static_cast<u16>(point.linkedPolygon + collision->polygonBase);
        }
        (point.polygon ? collision->polygonPoints : collision->loosePoints).push_back(placed);
        last = placed;
        isFirst = false;
    }
    collision->portalBase += portals;
    if (!polygons) return;
    // Makes the unused entry 0 the first time. With base 3 and 2 polygons, entries 4 and 5 then
    // get this prop.
    collision->polygonOwners.resize(collision->polygonBase + 1);
    collision->polygonOwners.resize(collision->polygonBase + 1 + polygons, static_cast<u16>(propIndex));
    collision->polygonBase += polygons;
}

std::vector<Coord2f> PrCollisionGetPortals(const PrCollision& collision) {
    std::vector<Coord2f> points;
    const std::vector<PrCollisionPoint>& all = collision.loosePoints;
    for (std::size_t i = 0; i + 1 < all.size(); ++i)
        if (all[i].flags & PROP_POINT_PORTAL)
            points.insert(points.end(), {{all[i].x, all[i].y}, {all[i + 1].x, all[i + 1].y}});
    return points;
}
