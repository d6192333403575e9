/*
 * Builds the path data of a map while it loads. PathBloat reads the start points and a checksum
 * from the stripped data, lets Collect gather walls, portals and start points into a Source, and
 * has the path maps built from that. All results are appended to one output, chunk after chunk. On
 * failure the output may keep what was written so far.
 */
#include <algorithm>
#include <cmath>

#include "Base/Crc.h"
#include "Base/Log.h"
#include "Map/CollApi.h"
#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Path/PathBuild.h"
#include "Map/Path/PathInternal.h"
#include "Map/Props/PrApi.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnApi.h"

// Path maps don't travel: they are built from the land, the props and the outlines of the map when it arrives.

namespace {

struct Source {
    std::vector<PathSegment> segments;
    std::vector<PathBuildPortal> portals;
    std::vector<PathStartPoint> startPoints;
    std::vector<u16> owners;
};

constexpr u32 POINT_SIDE_A = 0x8, POINT_SIDE_B = 0x10;  // which way a portal may be used

// Joins each point to the next one of its outline, so the points must come in order, with those of
// a map together. A single point becomes a start point instead of a wall.
void AddOutlines(std::span<const PrCollisionPoint> points, Source* out) {
    u32 map = 0, firstPortal = static_cast<u32>(out->portals.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const PrCollisionPoint& point = points[i];
        if (point.polygon != map) {
            map = point.polygon;
            firstPortal = static_cast<u32>(out->portals.size());
        }
        const PathVector at = {point.x, point.y};
        const u16 mapIndex = static_cast<u16>(map);
        if (point.flags & PROP_POINT_SINGLE) {
            out->startPoints.push_back({at, mapIndex});
            continue;
        }
        // The last point of an outline has no wall to a next one; the end of the list counts as
        // last, too, or the line below would read past it.
        if (point.flags & PROP_POINT_LAST || i + 1 == points.size()) continue;
        const PathVector next = {points[i + 1].x, points[i + 1].y};
        if (at == next) {
            LogMsg(LOG_DEBUG, "Degenerate pathing segment at (%g, %g)", at.x, at.y);
            continue;
        }
        PathSegment segment = PathSegmentMake(at, next, mapIndex, PATH_SEGMENT_NO_PORTAL);
        if (point.flags & PROP_POINT_PORTAL) {
            // The segment may have come back with its ends swapped, which swaps its sides as well:
            // a portal with only side A gets flag 1, or 2 when turned.
            const bool isTurned = segment.start == next;
            u8 flags = 0;
            if (point.flags & POINT_SIDE_A) flags |= isTurned ? 2 : 1;
            if (point.flags & POINT_SIDE_B) flags |= isTurned ? 1 : 2;
            // Portals are numbered within their map, and the number is taken before the portal is
            // added: with 7 portals so far, of which the map's first was 5, this one is 2.
            segment.portal = static_cast<u16>(out->portals.size() - firstPortal);
            out->portals.push_back({mapIndex, point.linkedPolygon, point.portal, flags});
        }
        out->segments.push_back(segment);
    }
}

// As the server snaps them.
f64 Snap(f32 value) {
    // Rounds to a whole number, then cuts to a multiple of 4 towards zero: 7.6 becomes 8, 7.2
    // becomes 4, and -7 becomes -4.
    return static_cast<i16>(MathRoundToInt(value) / 4) * 4;
}

bool Collect(const MapParams& params, std::span<const Coord2f> startPoints, const CTerrain& terrain,
             const CProps* props, const CCollision* collision, Source* out) {
    const auto isNear = [](const auto& point) {  // a number, too
        constexpr f32 FARTHEST = 131071;
        return std::abs(point.x) < FARTHEST && std::abs(point.y) < FARTHEST;
    };
    if (!std::all_of(startPoints.begin(), startPoints.end(), isNear)) return false;

    std::vector<PrCollisionPoint> points;
    std::vector<Coord2f> portalPoints;
    std::vector<CollVertex> vertices;
    CollExport(collision, &vertices, &portalPoints);
    for (const CollVertex& vertex : vertices)
        points.push_back({vertex.x, vertex.y, 0, 0, vertex.flags, vertex.id, 0});
    if (props) {
        PrGetCollision(*props, &points, &portalPoints);
        const std::span<const u16> owners = PrGetPolygonOwners(*props);
        out->owners.assign(owners.begin(), owners.end());
    }

    // The land's outlines and those of the props are both in the list by now, so one check covers
    // them before anything is built from them.
    if (!std::all_of(points.begin(), points.end(), isNear)) return false;
    if (!std::all_of(portalPoints.begin(), portalPoints.end(), isNear)) return false;

    PathGround ground{params, TrnGetDims(terrain), {}};
    for (auto heights = TrnMapHeightIter(terrain, {0, 0, ground.size.x, ground.size.y}); !heights.IsAtEnd();
         heights.NextRun())
        ground.heights.insert(ground.heights.end(), heights.Run().begin(), heights.Run().end());
    PathFlood(ground, startPoints, portalPoints, &out->segments);
    // The flood gets the start points as they were stored, the path maps get them snapped. All of
    // them lie on map 0, the ground.
    for (const Coord2f& start : startPoints)
        out->startPoints.push_back({{Snap(start.x), Snap(start.y)}, 0});
    AddOutlines(points, out);
    // Without a single wall there is nothing to build maps from, and the bloat fails.
    return !out->segments.empty();
}

}  // namespace

bool PathBloat(const MapParams& params, std::span<const u8> stripData, CTerrain& terrain, CProps* props, CZones* zones,
               CCollision* collision, CMsProgress& progress, TArray<u8>* out) {
    CByteReader reader(stripData);
    const u32 magic = reader.Read<u32>(), version = reader.Read<u8>(), sequence = reader.Read<u32>();
    if (!reader.IsOk() || magic != PATH_MAGIC || version != PATH_VERSION) return false;
    TArray<Coord2f> startPoints;
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, PATH_CHUNK_START_POINTS)) return false;
    const u16 startCount = reader.Read<u16>();
    if (!reader.ReadArray(&startPoints, startCount)) return false;
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, PATH_CHUNK_CHECKSUM)) return false;
    const u32 storedChecksum = reader.Read<u32>();
    // This byte is dropped, as the flag written at the end is worked out anew.
    reader.Read<u8>();
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, MS_CHUNK_END)) return false;

    CByteWriter writer(*out);
    // The version takes one byte in the stripped data but four here, so this header has 12 bytes.
    for (const u32 word : {PATH_MAGIC, u32{PATH_VERSION}, sequence})
        writer.Write(word);
    {
        // The chunk gets its length when it is destroyed, so each one needs a scope of its own
        // that ends before the next begins.
        const CMsChunk chunk(PATH_CHUNK_START_POINTS, out);
        writer.Write(startCount);
        writer.WriteArray(std::as_const(startPoints).Span());
    }
    progress.Push(0.2f);
    Source source;
    const bool isCollected = Collect(params, startPoints.Span(), terrain, props, collision, &source);
    // Popped before the result is looked at, so that a failure leaves the caller's tasks balanced.
    progress.Pop();
    if (!isCollected) return false;
    u32 checksum = 0;
    {
        const CMsChunk chunk(PATH_CHUNK_MAPS, out);
        progress.Push(0.8f);
        const bool isBuilt = PathBuildMaps(source.segments, source.portals, source.startPoints,
                                           static_cast<u32>(source.owners.size()), progress, out);
        progress.Pop();
        if (!isBuilt) return false;
        // Taken while the chunk is still open; the content starts behind the length field, which
        // is not filled in yet. The props chunk below doesn't enter the checksum.
        checksum ^= CrcCompute(0, chunk.Content());
    }
    {
        const CMsChunk chunk(PATH_CHUNK_PROPS, out);
        writer.Write(static_cast<u16>(source.owners.size()));
        writer.WriteArray(std::span<const u16>(source.owners));
    }
    {
        const CMsChunk chunk(PATH_CHUNK_OBSTACLES, out);
        std::vector<ZnPlacement> placements;
        // Without zones the list stays empty, and the grid is built and written all the same.
        if (zones) ZnGetPlacements(*zones, 2, 1, &placements);
        std::vector<Circle2f> obstacles;
        for (const ZnPlacement& each : placements)
            obstacles.push_back({each.position.x, each.position.y, each.collisionRadius});
        PathObstacleGrid grid;
        PathObstacleGridBuild(params.rect, obstacles, &grid);
        PathObstacleGridWrite(grid, out);
        checksum ^= CrcCompute(0, chunk.Content());
    }
    {
        const CMsChunk chunk(PATH_CHUNK_CHECKSUM, out);
        writer.Write(storedChecksum);
        // A checksum that differs from the stored one doesn't fail the bloat, it only sets this
        // byte to 1.
        writer.Write(static_cast<u8>(storedChecksum != checksum));
    }
    // The closing chunk has no content, so its length stays 0.
    const CMsChunk end(MS_CHUNK_END, out);
    return true;
}
