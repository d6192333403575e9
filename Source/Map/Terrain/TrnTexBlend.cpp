/*
 * Puts the ground textures of tiles together in two ways that share one rule for sorting corners
 * into layers. For a distant chunk, compressed blocks are composed into tex.colorMap a few rows at
 * a time and the coarse levels are then shrunk from the finer ones; step and phase in the task
 * carry the progress between calls. For a near tile only texture coordinates into the atlas are
 * worked out. Both ways read atlas.records, so the tile textures must be set before either runs.
 */
#include <algorithm>
#include <bit>

#include "Base/Str.h"
#include "Graphics/GrTexture.h"
#include "Map/Terrain/TrnInternal.h"

// A tile shows the ground textures of its four corners, one over the other, each in the shape of the corners that it
// has. For distant chunks they are put together here, for near ones the graphics card does it with the atlas.

// ---- The layers of a tile ----

namespace {

struct Layer {
    u32 tile;  // index
    u32 mask;  // the corners; of the lowest layer the variation, 0 to 3
};

// Two bits of the code at i * 2 name the corner that comes i-th. A corner is compared only with
// the type before it, so corners of one type share a layer only when they follow each other in the
// code.
class CTileLayers {
public:
    CTileLayers(CTerrain& terrain, const TrnTileCorners& corners, u32 variation) {
        // A number is drawn either way, so that the others stay the same.
        const u32 random = terrain.tex.random.NextInt() & 3;
        const auto cornerAt = [&](u32 i) { return corners.code >> i * 2 & 3u; };
        const auto typeOf = [&](u32 corner) { return terrain.map.tileTypes[corners.tiles[corner]]; };
        // Variation 0 leaves the choice to the drawn number. The result must stay below 4, as
        // BlendTile looks it up in FULL_SLOTS.
        m_layers[0] = {corners.tiles[cornerAt(0)], variation ? variation : random};
        u8 type = typeOf(cornerAt(0));
        for (u32 i = 1; i < 4; ++i) {
            const u32 corner = cornerAt(i);
            if (typeOf(corner) != type) {
                if (m_count == MAX) break;  // well-made land has no more of them in one tile
                type = typeOf(corner);
                m_layers[m_count++] = {corners.tiles[corner], 0};
            }
            // The lowest layer gets no corner bits, as its mask is in use for the variation. With
            // code 0xE4 the corners come as 0, 1, 2, 3; if 0 and 1 are of one type and 2 and 3 of
            // another, the second layer gets 4 | 8 = 12.
            if (m_count > 1) m_layers[m_count - 1].mask |= 1 << corner;
        }
    }
    std::span<const Layer> Upper() const { return std::span(m_layers).subspan(1, m_count - 1); }
    const Layer& Lowest() const { return m_layers[0]; }

    static constexpr u32 MAX = 3;

private:
    Layer m_layers[MAX];
    u32 m_count = 1;
};

}  // namespace

// ---- Distant chunks ----

static void BlendTile(CTerrain& terrain, u32 level, const TrnTileCorners& corners, u32 variation, TrnColorBlock* out,
                      u32 stride) {
    // Slot 12 holds piece 0, slot 2 piece 1, slot 5 piece 2 and slot 8 piece 3, so a variation
    // picks the same piece here as in TrnTexDetailedTile.
    constexpr u32 FULL_SLOTS[] = {12, 2, 5, 8};  // those with the pieces as they are
    static constexpr TrnTileBlock EMPTY = {};
    const CTileLayers layers(terrain, corners, variation);
    const u32 side = 8 >> level;
    // A level lies slot after slot with side * side blocks each: at level 1, slot 5 begins at
    // block 5 * 16 = 80.
    const auto source = [&](const Layer& layer, u32 slot) {
        const TrnTexRecord& record = *terrain.tex.atlas.records[layer.tile];
        return reinterpret_cast<const TrnTileBlock*>(record.small.get()[level]) + slot * side * side;
    };
    const TrnTileBlock* from[CTileLayers::MAX] = {source(layers.Lowest(), FULL_SLOTS[layers.Lowest().mask]), &EMPTY,
                                                  &EMPTY};
    // A layer that the tile lacks stays on the one EMPTY block with a step of 0, so the loop can
    // lay three blocks over each other whatever the tile has.
    u32 steps[CTileLayers::MAX] = {1, 0, 0};
    for (u32 i = 1; const Layer& layer : layers.Upper()) {
        from[i] = source(layer, layer.mask);
        steps[i++] = 1;
    }
    for (u32 y = 0; y < side; ++y, out += stride - side)
        for (u32 x = 0; x < side; ++x, ++out) {
            *out = TrnBlockComposite3(*from[0], *from[1], *from[2]);
            for (u32 i = 0; i < CTileLayers::MAX; ++i)
                from[i] += steps[i];
        }
}

// The step counts the rows done, and above them the levels of the picture.
bool TrnTexBlendStep(CTerrain& terrain, TrnTask& task, i64* budget) {
    constexpr i64 COST = 1000;
    // A tile has a quarter of the blocks at each further level, so more rows fit into one step: 1
    // * 64, 4 * 16 and 16 * 4 blocks for each column of tiles.
    constexpr u32 ROWS[TRN_TILE_LEVELS] = {1, 4, 16, 32};
    // Nothing is changed before this test, so a refused step can be tried again as it is.
    if (*budget < COST) return false;
    *budget -= COST;
    TrnTex& tex = terrain.tex;
    const u32 texLevel = terrain.Chunk(task.chunk)->texLevel;
    // level counts from the full size of the small shapes, imageLevel from the top of this
    // picture. With texLevel 1 the picture is 512 texels wide, and its levels 0 to 2 are made from
    // the shapes' levels 1 to 3.
    const u32 rowsDone = task.step & 0xFFFF, imageLevel = task.step >> 16, level = texLevel + imageLevel;
    TrnTexComputeCornerCodes(terrain, task.chunk);
    if (!task.step) {
        ASSERT(!tex.colorMap);
        tex.colorMap = GrImageAlloc(GR_FORMAT_DXT1, {1024u >> texLevel, 1024u >> texLevel});
    }
    // Later steps of the same level go on with the sequence begun here, so another draw from
    // tex.random in between would shift the variations of the tiles that follow.
    if (!rowsDone) TrnTexSeed(tex, task.chunk);  // all levels show the same variations

    const u32 side = 8 >> level, stride = MAP_CHUNK_TILES * side;
    TrnColorBlock* const image = reinterpret_cast<TrnColorBlock*>(tex.colorMap[imageLevel]);
    const u32 x0 = task.chunk.x * MAP_CHUNK_TILES, y0 = task.chunk.y * MAP_CHUNK_TILES;
    for (u32 y = rowsDone; y < rowsDone + ROWS[level]; ++y)
        for (u32 x = 0; x < MAP_CHUNK_TILES; ++x) {
            TrnTileCorners corners = {{}, tex.cornerCodes[y * MAP_CHUNK_TILES + x]};
            for (u32 i = 0; i < 4; ++i)
                corners.tiles[i] = terrain.map.tiles.At(x0 + x + i % 2, y0 + y + i / 2);
            BlendTile(terrain, level, corners, terrain.map.Variation(x0 + x, y0 + y), image + (y * stride + x) * side,
                      stride);
        }
    if (rowsDone + ROWS[level] < MAP_CHUNK_TILES) {
        task.step += ROWS[level];
    } else if (level + 1 < TRN_TILE_LEVELS) {
        // This also sets the count of rows back to 0, which makes the next step seed again.
        task.step = (imageLevel + 1) << 16;
    } else {
        task.phase = 4;
        task.step = 0;
    }
    return true;
}

// Makes the levels below those put together from tiles, each by halving the one before it, so
// TrnTexBlendStep must have finished its levels.
bool TrnTexMipStep(CTerrain& terrain, TrnTask& task, i64* budget) {
    constexpr i64 COST = 265;
    if (*budget < COST) return false;
    *budget -= COST;
    u8** const image = terrain.tex.colorMap;
    const u32 texLevel = terrain.Chunk(task.chunk)->texLevel;
    const u32 levels = GrImageCalcLevelCount({1024u >> texLevel, 1024u >> texLevel});
    // The first level made here is 64 texels or 16 blocks wide for any texLevel: 1024 >> 4 for 0,
    // 512 >> 3 for 1. side stops at 1, as 2 texels or 1 still take a whole block.
    for (u32 level = TRN_TILE_LEVELS - texLevel, side = 16; level < levels; ++level, side = std::max(side / 2, 1u)) {
        const TrnColorBlock* const from = reinterpret_cast<const TrnColorBlock*>(image[level - 1]);
        TrnColorBlock* to = reinterpret_cast<TrnColorBlock*>(image[level]);
        const bool isSmall =
            (1024u >> texLevel >> level) < 4;  // from a single block: it shrinks into a corner of the next
        for (u32 y = 0; y < side; ++y)
            for (u32 x = 0; x < side; ++x) {
                if (!isSmall) {
                    *to++ = TrnBlockHalve(from + y * 4 * side + x * 2, side * 2);
                    continue;
                }
                // The level above has just this one block, so its neighbours can't be read.
                const TrnColorBlock same[] = {*from, *from, *from, *from};
                *to++ = TrnBlockHalve(same, 2);
            }
    }
    task.phase = 5;
    return true;
}

// ---- Near chunks ----

u32 TrnTexDetailedTile(CTerrain& terrain, const TrnTileCorners& corners, u32 variation, TrnDetailedVertex* vertices) {
    const TrnTexAtlas& atlas = terrain.tex.atlas;
    const CTileLayers layers(terrain, corners, variation);
    struct {
        const TrnTexRecord* record;
        u32 piece;
    } pieces[CTileLayers::MAX] = {{atlas.records[layers.Lowest().tile], layers.Lowest().mask}};
    u32 count = 1;
    // A shape of two pieces takes two places here, while for distant chunks it is a single slot.
    // Pieces beyond CTileLayers::MAX are left out.
    for (const Layer& layer : layers.Upper())
        for (const u16 piece : TRN_SLOT_PIECES[layer.mask])
            if (piece != TRN_PIECE_NONE && count < CTileLayers::MAX)
                pieces[count++] = {atlas.records[layer.tile], piece};

    // A border of 8.5 texels around each piece belongs to its smaller copies.
    constexpr f32 BORDER = 8.5f;
    const Coord2f half = atlas.slotSize * 0.5f;
    for (u32 i = 0; i < count; ++i) {
        // In texels of its picture, piece 3 runs from 128 + 8.5 = 136.5 to 136.5 + 128 - 17 =
        // 247.5 in both directions.
        const u32 piece = pieces[i].piece;
        Coord2f low = pieces[i].record->atlasPosition +
                      Coord2f{half.x * static_cast<f32>(piece & 1), half.y * static_cast<f32>(piece >> 1 & 1)} +
                      atlas.texel * BORDER;
        Coord2f high = low + half - atlas.texel * (2 * BORDER);
        // Swapping both axes gives half a turn and not a mirror image, the same as Turn does for
        // the small shapes.
        if (piece & TRN_PIECE_TURNED) std::swap(low, high);
        vertices[0].uv[i] = low;
        vertices[1].uv[i] = {high.x, low.y};
        vertices[2].uv[i] = {low.x, high.y};
        vertices[3].uv[i] = high;
    }
    return count;
}

// ---- The atlas ----

namespace {

constexpr u32 ATLAS_LEVELS = 6;

// Places are filled from left to right, then row by row. The passing texture takes over the texels
// that image gives up.
Coord2f AddPicture(TrnTexAtlas& atlas, TrnImage image) {  // answers its place
    ASSERT(atlas.nextTile.y < atlas.tileDims.y);
    const Coord2i at = {static_cast<i32>(atlas.nextTile.x * TRN_HTILE_TEXELS.x),
                        static_cast<i32>(atlas.nextTile.y * TRN_HTILE_TEXELS.y)};
    if (++atlas.nextTile.x == atlas.tileDims.x) atlas.nextTile = {0, atlas.nextTile.y + 1};
    const HGrTexture picture = GrTextureCreate({.bits = image.release(),
                                                .format = GR_FORMAT_DXT3,
                                                .dims = TRN_HTILE_TEXELS,
                                                .flags = GR_TEXTURE_TRANSFER_OWNERSHIP | GR_TEXTURE_SOURCE_ONLY});
    GrTextureCopy(atlas.texture, at, picture, 0);
    HandleClose(picture);
    return {static_cast<f32>(at.x) * atlas.texel.x, static_cast<f32>(at.y) * atlas.texel.y};
}

void ResetAtlas(TrnTexAtlas& atlas, u32 count) {
    ASSERT(count <= TRN_MAX_TILES);
    // One place more is needed for the grey picture: 3 textures get 2 x 2 places, 4 get 4 x 2.
    const u32 power = std::bit_width(count);  // 2 to this power is more than there are textures
    atlas.tileDims = {1u << (power - power / 2), 1u << power / 2};
    atlas.nextTile = {};
    const Coord2u dims = {TRN_HTILE_TEXELS.x * atlas.tileDims.x, TRN_HTILE_TEXELS.y * atlas.tileDims.y};
    atlas.texel = {1 / static_cast<f32>(dims.x), 1 / static_cast<f32>(dims.y)};
    atlas.slotSize = {1 / static_cast<f32>(atlas.tileDims.x), 1 / static_cast<f32>(atlas.tileDims.y)};
    TrnReplace(&atlas.texture, GrTextureCreateEmpty(
                                   GR_FORMAT_DXT3, dims, ATLAS_LEVELS,
                                   GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_ENABLE_MODIFICATION | GR_TEXTURE_HIGH_PRIORITY));
    // Nothing is seen of the first place, but for a little grey that reaches into small copies of its neighbours.
    constexpr TrnTileBlock CLEAR = {0, {{0x8410, 0x8410}, 0}};
    AddPicture(atlas, TrnImageMakePlain(TRN_HTILE_TEXELS, CLEAR));
}

}  // namespace

// atlas.loaded owns one record for each different name, atlas.records has a pointer for each tile
// index, so tiles with the same name share a record. The pointers stay good while loaded grows,
// but not once it is cleared by the next call.
void TrnTexSetTiles(CTerrain& terrain, std::span<const std::u16string> names) {
    TrnTex& tex = terrain.tex;
    TrnTexAtlas& atlas = tex.atlas;
    const auto find = [&](const std::u16string& name) {
        return std::ranges::find_if(atlas.loaded,
                                    [&](const auto& record) { return !StrCmpI(record->name.c_str(), name.c_str()); });
    };
    atlas.loaded.clear();
    for (const std::u16string& name : names) {
        if (find(name) != atlas.loaded.end()) continue;
        const HFile file = FileOpen(name.c_str(), FILE_OPEN_READ);
        atlas.loaded.push_back(TrnTexRecordCreate(name.c_str(), file));
        HandleCloseSafe(file);
    }
    // White stands in for kinds that have no texture.
    if (names.size() < terrain.map.tileIds.Count()) atlas.loaded.push_back(TrnTexRecordCreateSolid());
    // The size depends on the final count, and AddPicture needs the new atlas, so this has to
    // stand between the loading and the loop below.
    ResetAtlas(atlas, static_cast<u32>(atlas.loaded.size()));
    atlas.records.clear();
    tex.tileColors.Truncate(0);
    for (u32 i = 0; i < std::max<std::size_t>(names.size(), terrain.map.tileIds.Count()); ++i) {
        // i passes names.size() only when there are fewer names than kinds, and then white was
        // added last.
        TrnTexRecord* const record = i < names.size() ? find(names[i])->get() : atlas.loaded.back().get();
        // large is empty after the first tile that uses the record, so a shared picture goes in
        // just once.
        if (record->large) record->atlasPosition = AddPicture(atlas, std::move(record->large));
        atlas.records.push_back(record);
        tex.tileColors.Add(record->color);
    }
}
