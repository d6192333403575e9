/*
 * Draws the explored part of the world map in two forms, both fed by MapExploration, a view of the
 * character's explored cells. CMapChunkCache loads detailed chunk pictures as they come into view
 * and hides unexplored ground through a mask looked up at each vertex; CMapSatellite writes the
 * fog into the alpha of its own tiles. For the chunks, SetVisibleArea says what is wanted, and
 * Process has to be called regularly to build, fade in and drop them. After new ground is
 * explored, Explore must be called on both, since the geometry and the tiles hold results worked
 * out earlier.
 */
#include "Windows/WorldMap/GmMapFog.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Game/Char/CharCliMap.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Image/ImgBlt.h"
#include "Text/ConstWorldMap.h"

namespace {

constexpr u32 FILE_MASK = 52024;  // the alpha of a chunk by how well a spot is explored
constexpr i32 CHUNK_CELLS = CONST_WORLD_CHUNK_SIZE / MAP_CELL;
// A DXT3 block is 4 by 4 texels, so with one cell per block the fog of a cell can be written
// without touching its neighbors.
constexpr i32 BLOCK_TEXELS = 4;  // of the satellite: one cell
constexpr u32 SATELLITE_TEXEL = MAP_CELL / BLOCK_TEXELS;

// Rounds down for negative points as well: -1 with a step of 32 gives -1, where integer division
// would give 0 and merge two squares.
Coord2i FloorTo(Coord2f point, u32 step) {
    return {MathFloorToInt(point.x / static_cast<f32>(step)), MathFloorToInt(point.y / static_cast<f32>(step))};
}

Rect4i GetCovered(const MapArea& area, u32 step) {  // squares of that side
    // Negating before and after the floor rounds the far side up. With a step of 32, a maximum of
    // 100 becomes floor(-3.125) = -4 and so 4, while 96 gives exactly 3. The right and bottom
    // edges are exclusive.
    const Coord2i first = FloorTo(area.min, step), end = FloorTo(-area.max, step);
    return {first.x, first.y, -end.x, -end.y};
}

// Rectangles that do not meet give a width or height of zero or less, which callers have to
// expect.
Rect4i Intersect(const Rect4i& a, const Rect4i& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

bool Contains(const Rect4i& rect, Coord2i place) {
    return Intersect(rect, {place.x, place.y, place.x + 1, place.y + 1}) ==
           Rect4i{place.x, place.y, place.x + 1, place.y + 1};
}

// Builds a grid of CHUNK_CELLS squares a side, which needs one more corner than squares in each
// direction. The first texture coordinates span the picture, the second carry how far the corner
// is explored.
TUiHandle<HGrGeoset> MapChunkBuildGeometry(Coord2i chunk) {
    struct Vertex {
        Coord3f position;
        Coord2f picture, mask;
    };
    constexpr i32 CORNERS = CHUNK_CELLS + 1;
    const MapExploration exploration = MapExploration::OfCharacter();
    std::vector<Vertex> vertices;
    std::vector<u16> indices;
    for (i32 i = 0; i < CORNERS * CORNERS; ++i) {
        const i32 column = i % CORNERS, row = i / CORNERS;
        const Coord2i cell{chunk.x * CHUNK_CELLS + column, chunk.y * CHUNK_CELLS + row};
        // Corners are looked up by their cell in the whole map, so neighboring chunks get equal
        // values along their common edge and no seam shows.
        const f32 explored = exploration.GetCorner(cell);
        vertices.push_back({Coord3f{static_cast<f32>(cell.x), -static_cast<f32>(cell.y)} * MAP_CELL,
                            Coord2f{static_cast<f32>(column), static_cast<f32>(row)} * (1.0f / CHUNK_CELLS),
                            {explored, explored}});
        // Corners in the last column and row only close the squares before them and start none of
        // their own.
        if (column == CHUNK_CELLS || row == CHUNK_CELLS) continue;
        // Two triangles for the square to the lower right of this corner, sharing the diagonal
        // from 0 to CORNERS + 1.
        for (const i32 corner : {0, CORNERS + 1, CORNERS, 0, 1, CORNERS + 1})
            indices.push_back(static_cast<u16>(i + corner));
    }
    return MapCreateGeoset(GR_FVF_POSITION | GR_FVF_TEXCOORDS(2), vertices, indices);
}

// Returns an empty texture when the data cannot be read. The file is unlocked before the texture
// is made, and the flag hands the image memory over to the texture.
MapTexture ReadPicture(HFile file) {
    GrTextureDesc desc{.dims = {}, .flags = GR_TEXTURE_TRANSFER_OWNERSHIP | GR_TEXTURE_KEEP_RESIDENT};
    const std::span<const u8> data = FileLock(file);
    const bool isRead = GrImageRead(data, &desc.bits, nullptr, &desc.format, &desc.dims, &desc.levels);
    FileUnlock(file, data.data());
    return isRead ? GrTextureCreate(desc) : HGrTexture{};
}

// The picture's colour with the mask's alpha, faded by the model's.
MapMaterial CreateChunkMaterial(HGrTexture picture, HGrTexture mask) {
    constexpr u32 STAGES = 2, BUFFER_OP = GR_TEXOP_BLEND;
    constexpr u32 ARGS[STAGES] = {GR_STAGE_COLOR_TEXTURE | GR_STAGE_ALPHA_FACTOR,
                                  GR_STAGE_ALPHA_TEXTURE | GR_STAGE_SECOND_ALPHA_FACTOR};
    constexpr u32 COLOR_OPS[STAGES] = {GR_TEXOP_LOAD, GR_TEXOP_LOAD};
    constexpr u32 ALPHA_OPS[STAGES] = {GR_TEXOP_FIRST_EFFECT, GR_TEXOP_MODULATE};
    constexpr u32 FLAGS[STAGES] = {UI_TEX_CLAMP, UI_TEX_CLAMP};
    // Stage 0 reads the first coordinates of the vertex and stage 1 the second, so this order has
    // to match picture and mask in Vertex.
    constexpr i32 ARRAYS[STAGES] = {0, 1}, TRANSFORMS[STAGES] = {-1, -1};
    const HGrTexture textures[STAGES] = {picture, mask};
    return GrMaterialCreateStages(1, &BUFFER_OP, &STAGES, STAGES, ARGS, textures, COLOR_OPS, ALPHA_OPS, FLAGS, ARRAYS,
                                  TRANSFORMS, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
}

}  // namespace

// ---- Exploration ----

MapExploration MapExploration::OfCharacter() {
    return {*CharCliGetMapDims(), CharCliGetMapBits()->Span()};
}

// Negative coordinates turn into huge unsigned ones and fail the range check, so cells outside the
// map count as unexplored. In a map 100 wide, cell {5, 2} is bit 205, which is bit 13 of word 6.
bool MapExploration::IsExplored(Coord2i cell) const {
    const u32 x = static_cast<u32>(cell.x), y = static_cast<u32>(cell.y), bit = y * dims.x + x;
    return x < dims.x && y < dims.y && bit / 32 < bits.size() && bits[bit / 32] >> bit % 32 & 1;
}

// The share of explored cells among the four that meet at the cell's top left corner: three of
// four give 0.75. This is what makes the edge of the fog soft.
f32 MapExploration::GetCorner(Coord2i cell) const {
    const auto [x, y] = cell;
    return static_cast<f32>(IsExplored({x - 1, y - 1}) + IsExplored({x, y - 1}) + IsExplored({x - 1, y}) +
                            IsExplored(cell)) /
           4;
}

u64 MapExploration::GetBlockAlpha(Coord2i cell) const {
    const f32 topLeft = GetCorner(cell), topRight = GetCorner({cell.x + 1, cell.y});
    const f32 bottomLeft = GetCorner({cell.x, cell.y + 1}), bottomRight = GetCorner({cell.x + 1, cell.y + 1});
    // No corner can be negative, so a sum of 0 means that all four are 0 and the block is fully
    // transparent.
    if (topLeft + topRight + bottomLeft + bottomRight == 0) return 0;
    u64 nibbles = 0;
    for (u32 i = 0; i < BLOCK_TEXELS * BLOCK_TEXELS; ++i) {
        const auto [x, y] = MapToFloat({i % BLOCK_TEXELS, i / BLOCK_TEXELS}) * (1.0f / BLOCK_TEXELS);
        // Blends between the four corners, sampled at 0, 0.25, 0.5 and 0.75. With 0 on the left
        // and 1 on the right, a row gets 0, 3, 7 and 11 of 15, as fractions are cut off. Texel i
        // lands in the four bits from 4 * i.
        const f32 value = std::lerp(std::lerp(topLeft, bottomLeft, y), std::lerp(topRight, bottomRight, y), x);
        nibbles |= static_cast<u64>(value * 15) << 4 * i;
    }
    return nibbles;
}

bool MapIsExplored(Coord2f point) {
    const MapExploration exploration = MapExploration::OfCharacter();
    // Without map dimensions there is nothing to judge by, and every point counts as explored.
    if (!exploration.dims.x) return true;
    return MapArea{{}, MapToFloat(exploration.dims) * MAP_CELL}.Contains(point) &&
           exploration.IsExplored(FloorTo(point, MAP_CELL));
}

// ---- Chunks ----

CMapChunkCache::CMapChunkCache(u32 world) : m_world(world), m_mask(UiLoadTexture(FILE_MASK)) {}

void CMapChunkCache::SetVisibleArea(const MapArea& area) {
    const Coord2u grid = ConstWorldGetData(m_world).chunks;
    const Coord2i first = FloorTo(area.min, CONST_WORLD_CHUNK_SIZE);
    // The number of chunks comes from the size of the area plus one, not from its far edge, so it
    // covers any offset. An area 2.5 chunks wide gives 3 + 1 = 4. The result is cut to the world's
    // grid, which also keeps the places from being negative.
    const Rect4i size = GetCovered({{}, area.Size()}, CONST_WORLD_CHUNK_SIZE);
    m_visible = Intersect({first.x, first.y, first.x + size.right + 1, first.y + size.bottom + 1},
                          {0, 0, static_cast<i32>(grid.x), static_cast<i32>(grid.y)});
    TouchVisible();
    // Loading at once holds for a single call; later chunks wait for Process.
    m_loadsImmediately = false;
}

void CMapChunkCache::TouchVisible() {
    for (i32 y = m_visible.top; y < m_visible.bottom; ++y)
        for (i32 x = m_visible.left; x < m_visible.right; ++x)
            Touch({x, y});
}

// Marks a chunk as used, or begins to load it if it is not in the cache yet.
void CMapChunkCache::Touch(Coord2i place) {
    if (const auto found = std::ranges::find(m_chunks, place, &MapChunk::place); found != m_chunks.end()) {
        found->lastTouched = m_time;
        return;
    }
    if (m_materialFlags == MATERIAL_REFUSED) return;
    const char16_t* const name =
        ConstWorldMapGetChunkFile(m_world, {static_cast<u32>(place.x), static_cast<u32>(place.y)});
    TUiHandle<HFile> file(name ? FileOpen(name, FILE_OPEN_READ) : HFile());
    // No entry is made, so the next touch tries again.
    if (!file) return;  // it may still come
    MapChunk& chunk = m_chunks.emplace_back(MapChunk{place, m_time});
    chunk.file = std::move(file);
    if (!m_loadsImmediately) return;
    BuildChunk(chunk);
    // A fade of 0 means fully shown, so a chunk loaded at once does not fade in.
    chunk.fade = 0;
}

void CMapChunkCache::Process(f32 seconds) {
    constexpr f32 KEEP_SECONDS = 10;
    m_time += seconds;
    const auto ready =
        std::ranges::find_if(m_chunks, [](const MapChunk& chunk) { return chunk.file && FileIsReady(chunk.file); });
    // At most one waiting chunk is built per call, which spreads the work over several calls.
    if (ready != m_chunks.end()) BuildChunk(*ready);
    for (MapChunk& chunk : m_chunks)
        if (chunk.model) chunk.fade = std::max(chunk.fade - seconds, 0.0f);
    // Must come before the removal: it renews the time of visible chunks, so only those out of
    // view for 10 seconds are dropped.
    TouchVisible();
    std::erase_if(m_chunks, [&](const MapChunk& chunk) { return m_time - chunk.lastTouched >= KEEP_SECONDS; });
}

void CMapChunkCache::BuildChunk(MapChunk& chunk) {
    ASSERT(!chunk.model);
    ASSERT(chunk.file);
    // Moving the file out first leaves the chunk without it however this ends. A chunk whose
    // picture cannot be read therefore stays without a model and is not picked again by Process.
    const TUiHandle<HFile> file = std::move(chunk.file);
    if (m_materialFlags == MATERIAL_REFUSED) return;
    const MapTexture picture = ReadPicture(file);
    if (!picture) return;
    const MapMaterial material = CreateChunkMaterial(picture, m_mask);
    // The first material built decides for all later ones whether the device can draw them. After
    // a refusal, neither Touch nor this method loads more.
    if (m_materialFlags == MATERIAL_UNTRIED)
        m_materialFlags = GrDeviceValidateMaterial({}, material) ? MATERIAL_VALID : MATERIAL_REFUSED;
    if (m_materialFlags == MATERIAL_VALID) chunk.model = UiCreateModel(MapChunkBuildGeometry(chunk.place), material);
}

// Rebuilds the geometry of finished chunks near the area; those still loading read the exploration
// when they are built. The margin takes in neighbors, whose edge corners depend on the same cells.
void CMapChunkCache::Explore(const MapArea& area) {
    constexpr Coord2f MARGIN{128, 128};
    const Rect4i places = GetCovered(area.Grown(MARGIN), CONST_WORLD_CHUNK_SIZE);
    for (const MapChunk& chunk : m_chunks)
        if (chunk.model && Contains(places, chunk.place))
            GrModelSetGeoset(chunk.model, 0, MapChunkBuildGeometry(chunk.place));
}

void CMapChunkCache::Render(f32 opacity) const {
    for (const MapChunk& chunk : m_chunks) {
        // Chunks that are out of view but not yet dropped stay in the cache without being drawn.
        if (!chunk.model || !Contains(m_visible, chunk.place)) continue;
        GrModelSetColor(chunk.model, MapWhite(opacity * (1 - chunk.fade / FADE_SECONDS)));
        MapRender(chunk.model);
    }
}

u32 CMapChunkCache::CountBuilt() const {
    return static_cast<u32>(std::ranges::count_if(m_chunks, [](const MapChunk& chunk) { return !!chunk.model; }));
}

// ---- The satellite ----

CMapSatellite::CMapSatellite(u32 world, const Rect4f& fullMap) : m_grid(ConstWorldGetData(world).satellite) {
    constexpr u32 FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_ENABLE_MODIFICATION;
    // The tile side is worked out from the width alone, and the tiles are square.
    const u32 size = ConstWorldGetData(world).chunks.x * CONST_WORLD_CHUNK_SIZE / SATELLITE_TEXEL / m_grid.x;
    m_tileSize = static_cast<i32>(size);
    std::vector<MapMaterial> materials;
    for (u32 i = 0; i < m_grid.x * m_grid.y; ++i) {
        const MapTexture& tile = m_tiles.emplace_back(GrTextureCreateEmpty(GR_FORMAT_DXT3, {size, size}, 1, FLAGS));
        if (const char16_t* const name = ConstWorldMapGetSatelliteFile(world, {i % m_grid.x, i / m_grid.x}))
            GrTextureCopy(tile, {}, MapTexture(GrTextureCreateFromFile(name, GR_TEXTURE_SOURCE_ONLY)), 0);
        materials.push_back(UiCreateMaterial(tile, MAP_LOOK_PICTURE));
    }
    // Follows the copying of the pictures, which would otherwise overwrite the fog in the alpha.
    UpdateFog({0, 0, static_cast<i32>(m_grid.x * size), static_cast<i32>(m_grid.y * size)});
    m_model = MapBuildTiledGrid(fullMap, m_grid, {size, size}, false, materials);
}

void CMapSatellite::Explore(const MapArea& area) {
    // 16 texels are 4 cells, more than the one cell by which a change spreads through the shared
    // corners.
    constexpr Coord2f MARGIN = Coord2f{16, 16} * SATELLITE_TEXEL;
    UpdateFog(GetCovered(area.Grown(MARGIN), SATELLITE_TEXEL));
}

void CMapSatellite::UpdateFog(const Rect4i& texels) {
    for (u32 tile = 0; tile < m_tiles.size(); ++tile)
        UpdateTileFog(tile, {texels.left & -BLOCK_TEXELS, texels.top & -BLOCK_TEXELS, texels.right, texels.bottom});
}

void CMapSatellite::UpdateTileFog(u32 tile, const Rect4i& texels) {
    constexpr u32 BLOCK_BYTES = 16;  // the alpha comes first
    const Coord2i origin{static_cast<i32>(tile % m_grid.x) * m_tileSize,
                         static_cast<i32>(tile / m_grid.x) * m_tileSize};
    const Rect4i part = Intersect(texels, {origin.x, origin.y, origin.x + m_tileSize, origin.y + m_tileSize});
    if (part.Width() <= 0 || part.Height() <= 0) return;

    // What is copied has powers of two for its sides, and moves back into the tile when that makes it too large.
    const auto roundUp = [](i32 side) { return std::bit_ceil(static_cast<u32>(std::max(side, BLOCK_TEXELS))); };
    const Coord2u dims{roundUp(part.Width()), roundUp(part.Height())};
    // In a tile of 256, a part from 244 to 256 is 12 wide and is rounded up to 16. It would end at
    // 260, so it starts at 240 instead; the extra cells are simply worked out again.
    const Coord2i place{std::min(part.left - origin.x, m_tileSize - static_cast<i32>(dims.x)),
                        std::min(part.top - origin.y, m_tileSize - static_cast<i32>(dims.y))};

    const MapExploration exploration = MapExploration::OfCharacter();
    u8** const bits = GrImageAlloc(GR_FORMAT_DXT3, dims, 1);
    u8* block = *bits;
    for (i32 y = 0; y < static_cast<i32>(dims.y); y += BLOCK_TEXELS) {
        // Blocks lie row by row from left to right, so the pointer must advance in the same order
        // as these loops.
        for (i32 x = 0; x < static_cast<i32>(dims.x); x += BLOCK_TEXELS, block += BLOCK_BYTES) {
            const Coord2i cell{(origin.x + place.x + x) / BLOCK_TEXELS, (origin.y + place.y + y) / BLOCK_TEXELS};
            // The color half stays 0 because the copy below keeps the color already in the tile.
            // The first texel has to be in the lowest bits of the first byte, which relies on
            // little-endian memory.
            const u64 halves[] = {exploration.GetBlockAlpha(cell), 0};
            std::memcpy(block, halves, BLOCK_BYTES);
        }
    }
    const MapTexture fog =
        GrTextureCreate({bits, GR_FORMAT_DXT3, dims, 1, GR_TEXTURE_SOURCE_ONLY | GR_TEXTURE_TRANSFER_OWNERSHIP});
    GrTextureCopy(m_tiles[tile], place, fog, GR_BLT_PRESERVE_DEST_RGB);
}

void CMapSatellite::Render(f32 opacity) const {
    GrModelSetColor(m_model, MapWhite(opacity));
    MapRender(m_model);
}
