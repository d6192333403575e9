#include <algorithm>
#include <cmath>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Map/Path/PeApi.h"
#include "Platform/PlatNavMesh.h"

struct CPathEngine {
    std::unique_ptr<IPlatNavMesh> mesh;
};

namespace {

constexpr i32 FROM_ABOVE = 50000;

PlatNavPosition FindPosition(CPathEngine& engine, Coord2f point) {
    return engine.mesh ? engine.mesh->FindPosition(MathRoundToInt(point.x), MathRoundToInt(point.y), FROM_ABOVE)
                       : PlatNavPosition{};
}

struct Vector {  // exact for the library's whole numbers
    f64 x, y;
};
Vector GetDelta(const PlatNavLine& line) {
    return {static_cast<f64>(line.end.x) - line.start.x, static_cast<f64>(line.end.y) - line.start.y};
}

bool IsBehind(const PlatNavLine& wall, f64 x, f64 y) {
    const Vector delta = GetDelta(wall);
    return (x - wall.start.x) * delta.y > (y - wall.start.y) * delta.x;
}
// One unit off the wall, to its front.
Vector GetNudge(const PlatNavLine& wall) {
    const Vector delta = GetDelta(wall);
    if (std::abs(delta.x) < std::abs(delta.y)) return {delta.y <= 0 ? 1.0 : -1.0, 0};
    return {0, delta.x < 0 ? -1.0 : 1.0};
}

Coord2i Hit(const PlatNavPosition& start, Coord2i target, const PlatNavLine& wall) {
    const Vector delta = GetDelta(wall);
    const Vector move = {static_cast<f64>(target.x) - start.x, static_cast<f64>(target.y) - start.y};
    const f64 cross = delta.x * move.y - delta.y * move.x;
    if (cross == 0) return {start.x, start.y};
    const f64 u =
        (move.x * (static_cast<f64>(wall.start.y) - start.y) - move.y * (static_cast<f64>(wall.start.x) - start.x)) /
        cross;
    Coord2i hit = {static_cast<i32>(wall.start.x + u * delta.x), static_cast<i32>(wall.start.y + u * delta.y)};
    if (IsBehind(wall, hit.x, hit.y)) {
        const Vector nudge = GetNudge(wall);
        hit = {hit.x + static_cast<i32>(nudge.x), hit.y + static_cast<i32>(nudge.y)};
    }
    return hit;
}

void LogError(const char16_t* kind, const char16_t* text) {
    LogMsg(LOG_ERROR, "Path error (%S): %S", kind, text);
}

}  // namespace

CPathEngine* PeCreate() {
    return new CPathEngine;
}

CPathEngine* PeCreateWithMesh(std::span<const u8> mesh) {
    constexpr Coord2i SHAPE[] = {{0, 10}, {10, 3}, {10, -3}, {0, -10}, {-10, -3}, {-10, 3}};
    IPlatNavLibrary* const library = PlatNavLibraryGet();
    CPathEngine* const engine = PeCreate();
    if (mesh.empty() || !library) return engine;
    library->SetErrorHandler(LogError);
    engine->mesh = library->LoadMesh("tok", mesh, SHAPE);
    if (engine->mesh) return engine;
    PeDestroy(engine);
    return nullptr;
}

void PeDestroy(CPathEngine* engine) {
    delete engine;
}

bool PeHasMesh(const CPathEngine& engine) {
    return engine.mesh != nullptr;
}

bool PeQueryAltitude(CPathEngine& engine, Coord2f point, f32* altitude) {
    const PlatNavPosition position = FindPosition(engine, point);
    *altitude = position.cell == -1 ? 0 : -engine.mesh->GetHeight(position);
    return position.cell != -1;
}

u32 PeFindPath(CPathEngine& engine, const MapPoint& start, const MapPoint& goal, bool curved,
               std::span<PathPoint> points) {
    const PlatNavPosition from = FindPosition(engine, {start.x, start.y});
    const PlatNavPosition to = FindPosition(engine, {goal.x, goal.y});
    std::vector<PlatNavPosition> path;
    if (from.cell == -1 || to.cell == -1 || !engine.mesh->FindShortestPath(from, to, &path)) return 0;
    if (curved) engine.mesh->CurvePath(20, 0.3f, 0.4f, &path);
    const std::size_t count = std::min(path.size(), points.size());
    for (std::size_t i = 0; i < count; ++i)
        points[i] = {static_cast<f32>(path[i].x), static_cast<f32>(path[i].y), 0, nullptr};
    return static_cast<u32>(count);
}

u32 PeFindDirection(CPathEngine& engine, Coord2f start, Coord2f movement, bool stopAtWall,
                    std::span<PathPoint> points) {
    u32 count = 0;
    const auto add = [&](Coord2i point) {
        if (count < points.size()) points[count++] = {static_cast<f32>(point.x), static_cast<f32>(point.y), 0, nullptr};
    };
    PlatNavPosition from = FindPosition(engine, start);
    if (from.cell == -1) return 0;
    Vector move = {movement.x, movement.y};
    for (const bool isSliding : {false, true}) {
        const Coord2i target = {MathRoundToInt(static_cast<f32>(from.x) + static_cast<f32>(move.x)),
                                MathRoundToInt(static_cast<f32>(from.y) + static_cast<f32>(move.y))};
        PlatNavLine wall;
        if (!engine.mesh->FindFirstCollision(from, target, &wall)) {
            add(target);
            break;
        }
        const Coord2i hit = Hit(from, target, wall);
        add(hit);
        const Vector delta = GetDelta(wall);
        const f64 lengthSq = delta.x * delta.x + delta.y * delta.y;
        if (stopAtWall || isSliding || lengthSq == 0) break;

        from = engine.mesh->FindPosition(hit.x, hit.y, FROM_ABOVE);
        if (from.cell == -1) break;
        const f64 share = (delta.x * move.x + delta.y * move.y) / lengthSq;
        move = {delta.x * share, delta.y * share};
        if (IsBehind(wall, std::round(move.x) + from.x, std::round(move.y) + from.y)) {
            const Vector nudge = GetNudge(wall);
            move = {move.x + nudge.x, move.y + nudge.y};
        }
    }
    return count;
}
