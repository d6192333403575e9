/*
 * Builds footprints as textured polygons and collects those near the camera for drawing.
 * AvFootprintAdd lays a rectangle on the ground, cuts it along the terrain's triangles and appends
 * the pieces to the block of its chunk, which Upload then copies whole to the graphics buffers.
 * AvFootprintCollectRender hands over the blocks around the eye and stamps them with the frame,
 * and GetBlock uses that stamp to choose which block to give up. AvFootprintStartup must come
 * first, since without the material no print is added. The trail of visited points is kept apart
 * from the prints.
 */
#include "View/AvFootprint.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>
#include <vector>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Text/ConstFile.h"
#include "View/AvApi.h"

// A footprint is a small rectangle, cut where the triangles of the ground meet, so that each piece lies flat on one.

namespace {

constexpr u32 FILE_FEET = 87548;
constexpr u32 BLOCKS_MAX = 256, VERTICES_MAX = 512;
constexpr f32 HALF_WIDTH = 3.5f, HALF_LENGTH = 7;  // for a size of 1

struct Vertex {
    Coord3f position;
    Coord2f uv;
};
static_assert(sizeof(Vertex) == 20);
constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(1);
using Polygon = std::vector<Vertex>;

struct Block {  // the footprints of a chunk, the oldest first
    // Counts of what one print put into the two arrays below. They lie there in the order of
    // prints, which lets DropOldest cut from the front.
    struct Print {
        u32 vertices, indices;
    };
    std::deque<Print> prints;
    std::vector<Vertex> vertices;
    std::vector<u16> indices;
    HGrDynaset dynaset;
    HGrModel model;
    u64 lastDrawn = 0;
};

struct Footprints {
    HGrMaterial material;
    std::map<std::pair<i32, i32>, Block> blocks;
    Coord3f last;
    u64 frame = 0;
    std::vector<Coord2f> trail;
};
// Allocated once and not destroyed at exit, so handles are closed by AvFootprintShutdown and not
// by a destructor running late.
Footprints& State() {
    static Footprints& footprints = *new Footprints;
    return footprints;
}

i32 GetChunk(f32 coordinate) {
    return MathFloorToInt(coordinate / MAP_CHUNK_DIST);
}

// Up is negative z, so the 1 taken off lifts the point just above the ground.
Coord3f OnGround(const Coord3f& point) {
    return {point.x, point.y, MapGetAltitude({point.x, point.y, 0}, 1) - 1};
}

// Cuts every polygon along the line normal . p = offset.
void Cut(std::vector<Polygon>* polygons, Coord2f normal, f32 offset) {
    constexpr f32 NOTHING = 1e-4f;
    // Fixed before the loop, since the pieces appended below have already been cut by this line.
    const std::size_t count = polygons->size();
    for (std::size_t i = 0; i < count; ++i) {
        const Polygon polygon = (*polygons)[i];
        const auto getDistance = [&](const Vertex& v) {
            return MathDot(normal, Coord2f{v.position.x, v.position.y}) - offset;
        };
        Polygon parts[2];
        bool isSplit[2] = {};
        for (std::size_t k = 0; k < polygon.size(); ++k) {
            const Vertex &a = polygon[k], &b = polygon[(k + 1) % polygon.size()];
            const f32 da = getDistance(a), db = getDistance(b);
            if (da >= -NOTHING) parts[0].push_back(a);
            if (da <= NOTHING) parts[1].push_back(a);
            isSplit[0] |= da > NOTHING;
            isSplit[1] |= da < -NOTHING;
            if ((da > NOTHING && db < -NOTHING) || (da < -NOTHING && db > NOTHING)) {
                // With distances of 3 and -1 the edge is crossed at t = 0.75. The new corner is
                // put on the ground anew, as the straight edge may run above or below it.
                const f32 t = da / (da - db);
                const Vertex middle{OnGround(a.position + (b.position - a.position) * t), a.uv + (b.uv - a.uv) * t};
                parts[0].push_back(middle);
                parts[1].push_back(middle);
            }
        }
        // Without a corner clearly beyond the line on both sides there is nothing to cut, and the
        // polygon stays as it was. This keeps corners that merely touch the line from producing
        // slivers.
        if (!isSplit[0] || !isSplit[1]) continue;
        (*polygons)[i] = std::move(parts[0]);
        polygons->push_back(std::move(parts[1]));
    }
}

// Along the squares of the ground and their diagonals.
void CutAlongGround(std::vector<Polygon>* polygons) {
    // Takes the bounds from the first polygon alone, so the list must come in holding just the
    // whole print.
    Coord2f least{1e9f, 1e9f}, most{-1e9f, -1e9f};
    for (const Vertex& v : (*polygons)[0]) {
        least = {std::min(least.x, v.position.x), std::min(least.y, v.position.y)};
        most = {std::max(most.x, v.position.x), std::max(most.y, v.position.y)};
    }
    const auto cut = [&](Coord2f normal, f32 from, f32 to) {
        // Starts at the first multiple of XY_DIST not below from: with a spacing of 100, a print
        // from 90 to 104 is cut once, at 100.
        for (f32 line = MathCeil(from / XY_DIST) * XY_DIST; line < to; line += XY_DIST)
            Cut(polygons, normal, line);
    };
    cut({1, 0}, least.x, most.x);
    cut({0, 1}, least.y, most.y);
    // A diagonal is a line of constant y - x, whose least value is in the corner of least y and
    // most x.
    cut({-1, 1}, least.y - most.x, most.y - least.x);
}

void Upload(Block& block) {
    if (!block.dynaset) {
        block.dynaset = GrDynasetCreate(FVF);
        const HGrGeoset geoset = block.dynaset;
        block.model = GrModelCreate(1, &geoset, &State().material);
        GrModelSetMode(block.model, GR_MODEL_DECAL);
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrModelSetTransform(block.model, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
    }
    Coord3f least = block.vertices[0].position, most = least;
    for (const Vertex& v : block.vertices) {
        least = {std::min(least.x, v.position.x), std::min(least.y, v.position.y), std::min(least.z, v.position.z)};
        most = {std::max(most.x, v.position.x), std::max(most.y, v.position.y), std::max(most.z, v.position.z)};
    }
    std::copy(block.vertices.begin(), block.vertices.end(),
              static_cast<Vertex*>(GrDynasetLockVertices(block.dynaset, static_cast<u32>(block.vertices.size()))));
    GrDynasetUnlockVertices(block.dynaset, least, most);
    std::copy(block.indices.begin(), block.indices.end(),
              GrDynasetLockIndices(block.dynaset, static_cast<u32>(block.indices.size())));
    GrDynasetUnlockIndices(block.dynaset);
}

void DropOldest(Block& block) {
    const Block::Print print = block.prints.front();
    block.prints.pop_front();
    block.vertices.erase(block.vertices.begin(), block.vertices.begin() + print.vertices);
    block.indices.erase(block.indices.begin(), block.indices.begin() + print.indices);
    // The remaining vertices have moved to the front, so the indices follow: after a print of 4
    // vertices goes, index 4 becomes 0.
    for (u16& index : block.indices)
        index = static_cast<u16>(index - print.vertices);
}

void Free(Block& block) {
    HandleCloseSafe(block.model);
    HandleCloseSafe(block.dynaset);
}

Block& GetBlock(const Coord3f& position) {
    auto& blocks = State().blocks;
    const std::pair key{GetChunk(position.x), GetChunk(position.y)};
    if (const auto found = blocks.find(key); found != blocks.end()) return found->second;
    if (blocks.size() == BLOCKS_MAX) {
        const auto oldest = std::ranges::min_element(blocks, {}, [](auto& entry) { return entry.second.lastDrawn; });
        Free(oldest->second);
        blocks.erase(oldest);
    }
    Block& block = blocks[key];
    // A new block counts as just drawn; at 0 it would be among the first to go.
    block.lastDrawn = State().frame;
    return block;
}

}  // namespace

void AvFootprintStartup() {
    constexpr u32 TEXTURE_FLAGS = 0x10, OP = GR_TEXOP_MODULATE_2X, FLAGS = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_FEET), TEXTURE_FLAGS);
    State().material =
        GrMaterialCreate(1, &texture, &OP, &FLAGS, nullptr, nullptr, GR_MATERIAL_NO_DEPTH_WRITE, GR_SORT_DECAL);
    HandleClose(texture);
}

void AvFootprintShutdown() {
    Footprints& state = State();
    for (auto& [key, block] : state.blocks)
        Free(block);
    state.blocks.clear();
    state.trail.clear();
    // The empty material makes AvFootprintAdd do nothing until the next startup.
    HandleCloseSafe(std::exchange(state.material, {}));
}

void AvFootprintMarkVisited(Coord2f point) {
    constexpr f32 SPACING = 1152;  // also the side of the map's cells, which hold one point each
    const Rect4f map = MapGetRect();
    if (!(point.x >= map.left && point.x <= map.right && point.y >= map.bottom && point.y <= map.top)) return;
    const auto getCell = [&](Coord2f at) {
        return Coord2i{MathFloorToInt((at.x - map.left) / SPACING), MathFloorToInt((at.y - map.bottom) / SPACING)};
    };
    const auto isInTheWay = [&](Coord2f other) {
        // Both tests are needed: opposite corners of a cell lie up to 1629 apart, so two points
        // could keep the distance and still share a cell.
        return MathDot(other - point, other - point) < SPACING * SPACING || getCell(other) == getCell(point);
    };
    if (std::ranges::none_of(State().trail, isInTheWay)) State().trail.push_back(point);
}

std::span<const Coord2f> AvFootprintGetTrail() {
    return State().trail;
}

void AvFootprintAdd(const MapPoint& point, const Coord3f& position, Coord2f direction, f32 size, u32 foot) {
    constexpr f32 LEAST_WAY = 3;
    constexpr u32 HARD[] = {8, 12, 28, 40}, DEEP[] = {24, 44, 48};  // grounds
    Footprints& state = State();
    const Rect4f map = MapGetRect();
    const f32 reach = HALF_LENGTH * size;
    const Coord3f way = position - state.last;
    if (!state.material || position.x - reach < map.left || position.x + reach > map.right ||
        position.y - reach < map.bottom || position.y + reach > map.top || MathDot(way, way) < LEAST_WAY * LEAST_WAY)
        return;
    // Stored before the ground is judged, so steps on hard ground move it too. There is one such
    // position, shared by whoever leaves prints.
    state.last = position;
    const u32 surface = MapGetSurface(point);
    if (point.plane || std::ranges::count(HARD, surface)) return;

    Coord3f normal{0, 0, -1};
    MapQueryTerrainNormal(point, 1, &normal);
    // The double cross product takes out the part of the direction that points along the normal,
    // leaving the way along the slope.
    const Coord3f forward = MathNormalize(MathCross(normal, MathCross({direction.x, direction.y, 0}, normal)));
    const Coord3f side = MathCross(normal, forward) * (HALF_WIDTH * size), length = forward * reach;
    const bool isMirrored = foot & 1;
    const f32 column = (foot < 2 ? 0.5f : 0.0f) + (RandU32() & 1 ? 0.25f : 0.0f);
    // Odd feet swap left and right, which mirrors the picture. For foot 1 without the random
    // quarter, column is 0.5, left 0.75 and right 0.5.
    const f32 left = isMirrored ? column + 0.25f : column, right = isMirrored ? column : column + 0.25f;
    const f32 top = std::ranges::count(DEEP, surface) ? 0.0f : 0.5f;
    std::vector<Polygon> polygons = {{{OnGround(position - side + length), {left, top}},
                                      {OnGround(position + side + length), {right, top}},
                                      {OnGround(position + side - length), {right, top + 0.5f}},
                                      {OnGround(position - side - length), {left, top + 0.5f}}}};
    CutAlongGround(&polygons);

    Block& block = GetBlock(position);
    std::size_t count = 0;
    for (const Polygon& polygon : polygons)
        count += polygon.size();
    while (!block.prints.empty() && block.vertices.size() + count > VERTICES_MAX)
        DropOldest(block);
    Block::Print& print = block.prints.emplace_back();
    for (const Polygon& polygon : polygons) {
        // Taken before the insertion, so it is the place of the polygon's first corner. A fan of
        // triangles around that corner covers the polygon: four corners give 0, 1, 2 and 0, 2, 3.
        const u32 base = static_cast<u32>(block.vertices.size());
        for (u32 i = 1; i + 1 < polygon.size(); ++i) {
            for (const u32 corner : {0u, i, i + 1})
                block.indices.push_back(static_cast<u16>(base + corner));
            print.indices += 3;
        }
        block.vertices.insert(block.vertices.end(), polygon.begin(), polygon.end());
    }
    print.vertices = static_cast<u32>(count);
    Upload(block);
}

bool AvFootprintCollectRender(ModelList* models) {
    Footprints& state = State();
    // Advances even when nothing is drawn, as it is the clock by which GetBlock compares ages.
    ++state.frame;
    const Coord3f& eye = AvGetCameraEye();
    const u32 first = models->Count();
    for (i32 y = -1; y <= 1; ++y) {
        for (i32 x = -1; x <= 1; ++x) {
            const auto found = state.blocks.find({GetChunk(eye.x) + x, GetChunk(eye.y) + y});
            if (found == state.blocks.end() || !found->second.model) continue;
            found->second.lastDrawn = state.frame;
            models->Add(found->second.model);
        }
    }
    return models->Count() != first;
}
