#include <algorithm>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Map/Path/PathInternal.h"

// Shows where one can't walk: as a picture of tiles, and as walls in the world.

namespace {

// Upright walls and posts, in as many parts as their indices need.
class CWalls {
public:
    ~CWalls() { std::for_each(m_geosets.begin(), m_geosets.end(), HandleClose<HGrGeosetTag>); }

    void AddWall(Coord2f from, Coord2f to) {
        constexpr f32 HALF_HEIGHT = 100;
        const f32 fromZ = MapGetAltitude({from.x, from.y, 0}, 0), toZ = MapGetAltitude({to.x, to.y, 0}, 0);
        AddQuad({from.x, from.y, fromZ - HALF_HEIGHT}, {from.x, from.y, fromZ + HALF_HEIGHT},
                {to.x, to.y, toZ - HALF_HEIGHT}, {to.x, to.y, toZ + HALF_HEIGHT});
    }
    void AddPost(const Circle2f& circle) {
        constexpr u32 SIDES = 16;
        constexpr f32 HEIGHT = 100;
        const f32 z = MapGetAltitude({circle.x, circle.y, 0}, 0);
        const auto at = [&](u32 side, f32 height) {
            const f32 angle = 2 * MATH_PI * static_cast<f32>(side) / SIDES;
            return Coord3f{circle.x + circle.radius * std::cos(angle), circle.y + circle.radius * std::sin(angle),
                           z - height};
        };
        for (u32 side = 0; side < SIDES; ++side)
            AddQuad(at(side, HEIGHT), at(side, 0), at(side + 1, HEIGHT), at(side + 1, 0));
    }
    HGrModel Build(GrColor color) {
        Close();
        if (m_geosets.empty()) return {};
        const HGrMaterial material = GrBuildColorMaterial(color, GR_MATERIAL_DISABLE_CULLING, 0);
        const std::vector<HGrMaterial> materials(m_geosets.size(), material);
        const HGrModel model = GrModelCreate(static_cast<u32>(m_geosets.size()), m_geosets.data(), materials.data());
        HandleClose(material);
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrModelSetTransform(model, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
        return model;
    }

private:
    void AddQuad(const Coord3f& a, const Coord3f& b, const Coord3f& c, const Coord3f& d) {
        constexpr u32 MAX_INDICES = 60000;
        const u16 first = static_cast<u16>(m_vertices.size());
        m_vertices.insert(m_vertices.end(), {a, b, c, d});
        for (const u32 corner : {0, 1, 2, 2, 1, 3})
            m_indices.push_back(static_cast<u16>(first + corner));
        if (m_indices.size() > MAX_INDICES) Close();
    }
    void Close() {
        if (m_indices.empty()) return;
        m_geosets.push_back(GrGeosetCreate(static_cast<u32>(m_vertices.size()), GR_FVF_POSITION, m_vertices.data(),
                                           static_cast<u32>(m_indices.size()), m_indices.data()));
        m_vertices.clear();
        m_indices.clear();
    }

    std::vector<Coord3f> m_vertices;
    std::vector<u16> m_indices;
    std::vector<HGrGeoset> m_geosets;
};

// The parts of a side that no neighbour covers; the left neighbour comes first.
void AddOpenParts(const PathSide& side, std::initializer_list<const PathTrapezoid*> neighbours, bool isUpper,
                  CWalls& walls) {
    f32 x = side.left;
    const auto close = [&](f32 end) {
        if (x < end) walls.AddWall({x, side.y}, {end, side.y});
    };
    for (const PathTrapezoid* neighbour : neighbours) {
        if (!neighbour) continue;
        const PathSide other = isUpper ? PathLowerSide(*neighbour) : PathUpperSide(*neighbour);
        close(std::min(other.left, side.right));
        x = std::max(x, other.right);
    }
    close(side.right);
}

void AddOpenSides(const PathTrapezoid& t, CWalls& walls) {
    if (t.portalLeft == PATH_PORTAL_NONE) walls.AddWall({t.xUpperLeft, t.yUpper}, {t.xLowerLeft, t.yLower});
    if (t.portalRight == PATH_PORTAL_NONE) walls.AddWall({t.xUpperRight, t.yUpper}, {t.xLowerRight, t.yLower});
    AddOpenParts(PathUpperSide(t), {t.upperLeft, t.upperRight}, true, walls);
    AddOpenParts(PathLowerSide(t), {t.lowerLeft, t.lowerRight}, false, walls);
}

}  // namespace

void PathRasterizeTileMap(const CPath& path, Coord2f origin, Coord2u tileDims, std::span<u8> tileMap) {
    ASSERT(!path.staticData.map.empty());
    for (const PathTrapezoid& t : path.staticData.map[0].trapezoids) {
        const f32 height = t.yUpper - t.yLower, end = origin.y - t.yLower;
        if (!(height > 0)) continue;
        const f32 leftStep = XY_DIST * (t.xLowerLeft - t.xUpperLeft) / height;
        const f32 rightStep = XY_DIST * (t.xLowerRight - t.xUpperRight) / height;
        f32 left = t.xUpperLeft - origin.x, right = t.xUpperRight - origin.x;
        for (f32 down = origin.y - t.yUpper; down < end; down += XY_DIST, left += leftStep, right += rightStep) {
            const f32 row = std::floor(down / XY_DIST);
            if (row < 0) continue;
            if (row >= static_cast<f32>(tileDims.y)) break;
            const f32 first = std::floor(left / XY_DIST), last = first + std::floor((right - left) / XY_DIST);
            const f32 most = static_cast<f32>(tileDims.x) - 1;
            if (last < 0 || first > most) continue;
            u8* const tiles = tileMap.data() + static_cast<u32>(row) * tileDims.x;
            std::fill(tiles + static_cast<u32>(std::max(first, 0.0f)),
                      tiles + static_cast<u32>(std::min(last, most)) + 1, u8{0});
        }
    }
}

void PathGetTileMap(const CPath& path, Coord2u* tileDims, TArray<u8>* tileMap) {
    ASSERT(tileDims && tileMap);
    const Rect4f rect = MapGetRect();
    *tileDims = {MathCeilToUnsigned(rect.Width() / XY_DIST), MathCeilToUnsigned(rect.Height() / XY_DIST)};
    tileMap->SetCount(tileDims->x * tileDims->y);
    std::fill(tileMap->begin(), tileMap->end(), u8{1});
    if (!path.staticData.map.empty()) PathRasterizeTileMap(path, {rect.left, rect.top}, *tileDims, tileMap->Span());
}

void PathDebugToggle(CPath& path, GrColor color) {
    if (path.debugModel) {
        HandleClose(path.debugModel);
        path.debugModel = {};
        return;
    }
    if (path.staticData.map.empty()) return;
    CWalls walls;
    for (const PathTrapezoid& trapezoid : path.staticData.map[0].trapezoids)
        AddOpenSides(trapezoid, walls);
    for (const Circle2f& obstacle : path.staticData.obstacles.obstacles)
        walls.AddPost(obstacle);
    path.debugModel = walls.Build(color);
}

void PathDebugCollect(const CPath& path, ModelList* models) {
    if (path.debugModel) models->Add(path.debugModel);
}
