/*
 * Turns the height map of one terrain chunk into vertices, measures how rough and how high its
 * ground is, and makes debug lines along its edges. The two vertex builders fill shared buffers in
 * terrain.update that hold one chunk at a time, while the other results stay in the CTrnChunk.
 * Heights come from a patch fetched for the chunk, except for the debug lines, which read the
 * whole map's heights. Smaller z is higher up, so a peak is the point with the least z.
 */
#include <algorithm>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Map/Terrain/TrnInternal.h"

// The vertices of chunks, and what is known of their shape.

namespace {

// For z = h(x, y) the upward normal is (dh/dx, dh/dy, -1). A difference over two tiles divided by
// XY_DIST is twice the slope, hence the -2. Rows count against map y, so the y term is the row
// before minus the row after. At x or y 0 the index wraps, so the patch has to answer for one
// point beyond the chunk's edges.
Coord3f GetNormal(const TrnHeightPatch& heights, u32 x, u32 y) {  // not of length 1
    return {(heights.At(x + 1, y) - heights.At(x - 1, y)) / XY_DIST,
            (heights.At(x, y - 1) - heights.At(x, y + 1)) / XY_DIST, -2};
}

// Half a texel of the largest texture stays free at each edge.
f32 GetTexCoord(u32 i) {
    constexpr f32 EDGE = 1 / 2048.0f;
    return EDGE + static_cast<f32>(i) / MAP_CHUNK_TILES * (1 - 2 * EDGE);
}

Coord2f GetOrigin(const CTerrain& terrain, Coord2u chunk) {
    return {terrain.rect.left + MAP_CHUNK_DIST * static_cast<f32>(chunk.x),
            terrain.rect.top - MAP_CHUNK_DIST * static_cast<f32>(chunk.y)};
}

}  // namespace

// ---- Vertices ----

void TrnBuildVertices(CTerrain& terrain, Coord2u chunk) {
    TrnUpdate& update = terrain.update;
    // A repeated call for the same chunk returns at once, so changed heights get in only after
    // verticesChunk has become another.
    if (update.verticesChunk == chunk) return;
    update.verticesChunk = chunk;
    const TrnHeightPatch heights = TrnMapGetPatch(terrain, chunk);
    const Coord2f origin = GetOrigin(terrain, chunk);
    const u16* number = g_trnVertexNumbers.data();
    for (u32 y = 0; y < TRN_SIDE_VERTICES; ++y)
        for (u32 x = 0; x < TRN_SIDE_VERTICES; ++x)
            update.vertices[*number++] = {
                {origin.x + XY_DIST * static_cast<f32>(x), origin.y - XY_DIST * static_cast<f32>(y), heights.At(x, y)},
                GetNormal(heights, x, y),
                {GetTexCoord(x), GetTexCoord(y)}};
}

// Gives each tile four vertices of its own, grouped by the number of texture layers: a tile with
// two layers lands in detailedVertices[1]. Their order is top left, top right, bottom left, bottom
// right.
void TrnBuildDetailedVertices(CTerrain& terrain, Coord2u chunk) {
    TrnUpdate& update = terrain.update;
    for (std::vector<TrnDetailedVertex>& part : update.detailedVertices)
        part.clear();
    // The tile loop reads cornerCodes, so they have to be computed for this chunk first.
    TrnTexComputeCornerCodes(terrain, chunk);
    TrnTexSeed(terrain.tex, chunk);

    const TrnHeightPatch heights = TrnMapGetPatch(terrain, chunk);
    const Coord2f origin = GetOrigin(terrain, chunk);
    Coord3f normals[TRN_SIDE_VERTICES][TRN_SIDE_VERTICES];
    for (u32 y = 0; y < TRN_SIDE_VERTICES; ++y)
        for (u32 x = 0; x < TRN_SIDE_VERTICES; ++x)
            normals[y][x] = GetNormal(heights, x, y);
    const u32 firstX = chunk.x * MAP_CHUNK_TILES, firstY = chunk.y * MAP_CHUNK_TILES;
    for (u32 y = 0; y < MAP_CHUNK_TILES; ++y)
        for (u32 x = 0; x < MAP_CHUNK_TILES; ++x) {
            TrnDetailedVertex vertices[4] = {};
            TrnTileCorners corners = {{}, terrain.tex.cornerCodes[y * MAP_CHUNK_TILES + x]};
            // The neighbours to the right and below count too, so the last column and row read a
            // tile past the chunk.
            for (u32 i = 0; i < 4; ++i)
                corners.tiles[i] = terrain.map.tiles.At(firstX + x + i % 2, firstY + y + i / 2);
            const u32 layers =
                TrnTexDetailedTile(terrain, corners, terrain.map.Variation(firstX + x, firstY + y), vertices);
            for (u32 i = 0; i < 4; ++i) {
                const u32 column = x + i % 2, row = y + i / 2;
                vertices[i].position = {origin.x + XY_DIST * static_cast<f32>(column),
                                        origin.y - XY_DIST * static_cast<f32>(row), heights.At(column, row)};
                vertices[i].normal = normals[row][column];
                // Set number `layers` spans the whole chunk from 0 to 1. A tile needs at least one
                // layer, or the index below wraps.
                vertices[i].uv[layers] = {static_cast<f32>(column) / MAP_CHUNK_TILES,
                                          static_cast<f32>(row) / MAP_CHUNK_TILES};
                update.detailedVertices[layers - 1].push_back(vertices[i]);
            }
        }
}

// ---- Shape ----

void TrnComputeBoxErrors(CTerrain& terrain, CTrnChunk& chunk) {
    const TrnHeightPatch heights = TrnMapGetPatch(terrain, chunk.coord);
    for (u32 box = 0; box < TRN_SPLIT_BOXES; ++box) {
        const TrnBox& b = g_trnBoxes[box];
        const u32 size = b.size;
        const auto point = [&](u32 x, u32 y) {
            return Coord3f{XY_DIST * static_cast<f32>(x), -XY_DIST * static_cast<f32>(y), heights.At(b.x + x, b.y + y)};
        };
        const Coord3f topRight = point(size, 0), bottomLeft = point(0, size);
        const Coord4f planes[] = {MathPlaneFromPoints(point(0, 0), topRight, bottomLeft),
                                  MathPlaneFromPoints(topRight, point(size, size), bottomLeft)};
        f32 sum = 0;
        for (u32 y = 0; y <= size; ++y)
            for (u32 x = 0; x <= size; ++x) {
                // Points on the diagonal, where x + y == size, go with the first triangle.
                // Squaring drops the sign, so bumps and dents count alike.
                const Coord4f& plane = planes[x + y > size];
                const f32 distance = MathDot(Coord3f{plane.x, plane.y, plane.z}, point(x, y)) + plane.w;
                sum += distance * distance;
            }
        // Divided by the number of points, not by its root: in a box of size 2 with the middle
        // alone 9 off the plane, sum is 81 and the error 4 * 9 / 9 = 4. The cap makes it fit a
        // byte.
        const f32 error = 4 * MathSqrt(sum) * MathRecip(static_cast<f32>((size + 1) * (size + 1)));
        chunk.boxErrors[box] = static_cast<u8>(MathRoundToUnsigned(std::min(error, 255.0f)));
    }
}

void TrnComputePeaks(CTerrain& terrain, CTrnChunk& chunk) {
    const TrnHeightPatch heights = TrnMapGetPatch(terrain, chunk.coord);
    const auto heightOf = [&](u32 point) { return heights.At(point % TRN_SIDE_VERTICES, point / TRN_SIDE_VERTICES); };
    // The children of a box are 4 * box + 1 to 4 * box + 4, so 1 + 4 + 16 + 64 = 85 boxes come
    // before the smallest, which cover 3 x 3 points.
    constexpr u32 FIRST_SMALLEST = 85;  // of the boxes that can be split
    chunk.lowest = heights.At(0, 0);
    // Backwards, so that children have their peaks before the parent compares them: box 84 needs
    // those of 337 to 340.
    for (u32 box = TRN_SPLIT_BOXES; box--;) {
        const TrnBox& b = g_trnBoxes[box];
        const auto peakOf = [&](u32 i) -> u32 {  // the i-th of what it consists of
            return box >= FIRST_SMALLEST ? (b.y + i / 3) * TRN_SIDE_VERTICES + b.x + i % 3
                                         : chunk.boxPeaks[4 * box + 1 + i];
        };
        const u32 count = box >= FIRST_SMALLEST ? 9 : 4;
        u32 peak = peakOf(0);
        for (u32 i = 0; i < count; ++i) {
            const f32 z = heightOf(peakOf(i));
            // Greater z is lower ground. Below, a tie keeps the point found first.
            chunk.lowest = std::max(chunk.lowest, z);
            if (z < heightOf(peak)) peak = peakOf(i);
        }
        chunk.boxPeaks[box] = static_cast<u16>(peak);
    }
}

// ---- The outline of chunks, to look at ----

namespace {

constexpr u32 STEP_VERTICES = 6, STEP_INDICES = 12;

// A low ridge along a row (or column) of points.
HGrGeoset MakeStrip(const CTerrain& terrain, TrnPoint from, TrnPoint step) {
    constexpr f32 WIDTH = 12, HEIGHT = 50;
    constexpr u16 TRIANGLES[STEP_INDICES] = {0, 3, 2, 0, 1, 3, 0, 5, 1, 0, 4, 5};
    std::vector<Coord3f> vertices;
    std::vector<u16> indices;
    const Coord2f across = {WIDTH * static_cast<f32>(step.y), WIDTH * static_cast<f32>(step.x)};
    for (u32 i = 0; i < MAP_CHUNK_TILES; ++i) {
        // Has to come before the vertices are added: size() is then the number of the segment's
        // first one, 0, 6, 12 and so on.
        for (const u16 index : TRIANGLES)
            indices.push_back(static_cast<u16>(vertices.size() + index));
        Coord3f ends[2];
        for (i32 k = 0; k < 2; ++k) {
            const u32 x = static_cast<u32>(from.x + step.x * (static_cast<i32>(i) + k));
            const u32 y = static_cast<u32>(from.y + step.y * (static_cast<i32>(i) + k));
            ends[k] = {terrain.rect.left + XY_DIST * static_cast<f32>(x),
                       terrain.rect.top - XY_DIST * static_cast<f32>(y), terrain.map.heights.At(x, y)};
        }
        vertices.insert(vertices.end(), ends, ends + 2);
        // Points 2 and 3 get side -1, 4 and 5 side +1. With z smaller by HEIGHT they lie above the
        // two on the ground, so the section is a V.
        for (const f32 side : {-1.0f, 1.0f})
            for (const Coord3f& end : ends)
                vertices.push_back(end + Coord3f{across.x * side, across.y * side, -HEIGHT});
    }
    return GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION, vertices.data(),
                          static_cast<u32>(indices.size()), indices.data());
}

HGrMaterial MakeStripMaterial(GrColor color) {
    const HGrTexture texture = GrBuildColorTexture(color);
    const u32 op = GR_TEXOP_BLEND;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr,
                         GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING, GR_SORT_TRANSLUCENT);
    HandleClose(texture);
    return material;
}

}  // namespace

void TrnUpdateOutline(CTerrain& terrain, CTrnChunk& chunk) {
    if (!terrain.isDebugView) {
        TrnReplace(&chunk.outline, HGrModel());
        return;
    }
    // A finished outline stays as it is; to follow changed heights it has to be dropped first.
    if (chunk.outline) return;
    constexpr i32 SIDE = MAP_CHUNK_TILES;
    const auto [x, y] = chunk.coord;
    const i32 column = static_cast<i32>(x) * SIDE, row = static_cast<i32>(y) * SIDE;
    const HGrMaterial green = MakeStripMaterial(0x6000FF00), blue = MakeStripMaterial(0x600F0FFF);
    // The top and left edges; the other two are drawn as the top and left of the neighbours.
    std::vector<HGrGeoset> strips = {MakeStrip(terrain, {column, row}, {1, 0}),
                                     MakeStrip(terrain, {column, row}, {0, 1})};
    std::vector<HGrMaterial> materials = {green, green};
    // Beside the border, where the playable land ends.
    const auto [columns, rows] = terrain.gridDims;
    // With 8 columns and 8 rows, columns 1 and 6 get a line down their middle in rows 1 to 6, and
    // rows 1 and 6 one across in columns 1 to 6. Chunk (1, 1) gets both.
    const auto isInside = [](u32 i, u32 count) { return i > 0 && i + 1 < count; };
    const auto isSecond = [](u32 i, u32 count) { return i == 1 || i + 2 == count; };
    if (isSecond(x, columns) && isInside(y, rows))
        strips.push_back(MakeStrip(terrain, {column + SIDE / 2, row}, {0, 1}));
    if (isSecond(y, rows) && isInside(x, columns))
        strips.push_back(MakeStrip(terrain, {column, row + SIDE / 2}, {1, 0}));
    materials.resize(strips.size(), blue);

    chunk.outline = GrModelCreate(static_cast<u32>(strips.size()), strips.data(), materials.data());
    // The vertices are in map coordinates already, hence the identity. Push and pop keep the
    // caller's world transform.
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(chunk.outline, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
    for (const HGrGeoset strip : strips)
        HandleClose(strip);
    HandleClose(green);
    HandleClose(blue);
}
