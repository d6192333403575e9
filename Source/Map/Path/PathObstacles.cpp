#include <cmath>
#include <limits>

#include "Base/GridWalk.h"
#include "Base/Log.h"
#include "Map/Path/PathInternal.h"

namespace {

constexpr f32 CELL = PATH_OBSTACLE_CELL_DIST;
constexpr f32 INFINITE = std::numeric_limits<f32>::infinity();

}  // namespace

// ---- Building ----

void PathObstacleGridBuild(const Rect4f& mapRect, std::span<const Circle2f> obstacles, PathObstacleGrid* grid) {
    constexpr f32 MARGIN = 100;
    constexpr u32 MAX_IN_CELL = 0xFF, MAX_COUNT = 0xFFFF;  // that can be stored
    grid->size = {MathCeilToUnsigned(mapRect.Width() / CELL), MathCeilToUnsigned(mapRect.Height() / CELL)};
    std::vector<std::vector<Circle2f>> cells(std::size_t{grid->size.x} * grid->size.y);
    for (const Circle2f& obstacle : obstacles) {
        if (obstacle.radius == 0) continue;
        ASSERT(obstacle.radius >= 0);
        const f32 reach = obstacle.radius + MARGIN;
        const Rect4f rect = {std::max(obstacle.x - reach, mapRect.left), std::max(obstacle.y - reach, mapRect.bottom),
                             std::min(obstacle.x + reach, mapRect.right), std::min(obstacle.y + reach, mapRect.top)};
        if (MathRectIsEmpty(rect)) continue;
        const u32 firstRow = MathFloorToUnsigned((mapRect.top - rect.top) / CELL);
        const u32 endRow = MathCeilToUnsigned((mapRect.top - rect.bottom) / CELL);
        const u32 firstColumn = MathFloorToUnsigned((rect.left - mapRect.left) / CELL);
        const u32 endColumn = MathCeilToUnsigned((rect.right - mapRect.left) / CELL);
        for (u32 row = firstRow; row < endRow; ++row)
            for (u32 column = firstColumn; column < endColumn; ++column)
                cells[row * grid->size.x + column].push_back(obstacle);
    }

    grid->cells.Truncate(0);
    grid->obstacles.Truncate(0);
    u32 dropped = 0;
    for (const std::vector<Circle2f>& cell : cells) {
        const u32 first = grid->obstacles.Count(), size = static_cast<u32>(cell.size());
        const u32 count = std::min({size, MAX_IN_CELL, MAX_COUNT - first});
        grid->cells.Add({count, first});
        grid->obstacles.Append(std::span(cell).first(count));
        dropped += size - count;
    }
    if (dropped) LogMsg(LOG_ERROR, "%u obstacles stand too close together to be stored", dropped);
}

void PathObstacleGridWrite(const PathObstacleGrid& grid, TArray<u8>* out) {
    CByteWriter writer(*out);
    writer.Write(static_cast<u16>(grid.size.x));
    writer.Write(static_cast<u16>(grid.size.y));
    writer.Write(static_cast<u16>(grid.obstacles.Count()));
    for (const PathObstacleGrid::Cell& cell : grid.cells) {
        writer.Write(static_cast<u8>(cell.count));
        writer.Write(static_cast<u16>(cell.first));
    }
    writer.WriteArray(grid.obstacles.Span());
}

bool PathObstacleGridRead(CByteReader& reader, PathObstacleGrid* grid) {
    constexpr u32 CELL_SIZE = 3;
    static_assert(sizeof(Circle2f) == 12);
    grid->size.x = reader.Read<u16>();
    grid->size.y = reader.Read<u16>();
    const u32 obstacles = reader.Read<u16>();
    const u64 cells = u64{grid->size.x} * grid->size.y;
    if (cells * CELL_SIZE > reader.Left()) return false;
    grid->cells.SetCount(static_cast<u32>(cells));
    for (PathObstacleGrid::Cell& cell : grid->cells) {
        cell.count = reader.Read<u8>();
        cell.first = reader.Read<u16>();
        if (cell.first + cell.count > obstacles) return false;
    }
    return reader.ReadArray(&grid->obstacles, obstacles);
}

// ---- Questions ----

bool PathObstacleGridHolds(const PathObstacleGrid& grid, const Rect4f& mapRect, Coord2f point) {
    const bool isOnMap =
        mapRect.left < point.x && point.x < mapRect.right && mapRect.bottom < point.y && point.y < mapRect.top;
    if (!isOnMap) return false;
    const u32 column = MathFloorToUnsigned((point.x - mapRect.left) / CELL);
    const u32 row = MathFloorToUnsigned((mapRect.top - point.y) / CELL);
    if (column >= grid.size.x || row >= grid.size.y) return false;
    for (const Circle2f& obstacle : grid.At(column, row)) {
        const Coord2f away = Coord2f{obstacle.x, obstacle.y} - point;
        if (obstacle.radius * obstacle.radius > MathDot(away, away)) return true;
    }
    return false;
}

f32 PathQueryObstacle(const CPath& path, const Rect4f& mapRect, Coord2f origin, Coord2f direction, f32 radius,
                      const Rect4f& clipRect, Coord2f* obstacleCenter, f32* obstacleRadius) {
    ASSERT(obstacleCenter && obstacleRadius);
    *obstacleCenter = {INFINITE, INFINITE};
    *obstacleRadius = 0;
    const PathObstacleGrid& grid = path.staticData.obstacles;
    const f32 a = MathDot(direction, direction);
    if (a == 0 || grid.cells.IsEmpty()) return INFINITE;

    CGridLineWalker walker;
    walker.Init(mapRect, grid.size);
    if (!walker.StartRay(origin, direction, clipRect)) return INFINITE;
    f32 best = INFINITE;
    do {
        for (const Circle2f& obstacle : grid.At(walker.Column(), walker.Row())) {
            const Coord2f away = origin - Coord2f{obstacle.x, obstacle.y};
            const f32 b = MathDot(away, direction);
            if (!(b < 0)) continue;  // one moves away from it
            const f32 reach = obstacle.radius + radius;
            const f32 c = MathDot(away, away) - reach * reach;
            const f32 discriminant = b * b - a * c;
            const f32 t = c < 0 ? 0 : discriminant > 0 ? (-b - std::sqrt(discriminant)) / a : INFINITE;
            if (t < 0 || t >= best) continue;
            best = t;
            *obstacleCenter = {obstacle.x, obstacle.y};
            *obstacleRadius = obstacle.radius;
            if (c < 0) return 0;
        }
    } while (best == INFINITE && walker.Step());
    return best;
}
