/*
 * Keeps the settings for the look of the ground and runs the task that makes a chunk's textures.
 * Most setters store a value and ask for the active chunks to be textured or lit again.
 * TrnTextureStep takes the task at the head of the queue through its phases, each within a budget,
 * and Finish turns the images into textures and materials. Those images, tex.lightMap and
 * tex.colorMap, are shared by the terrain, so they belong to one chunk at a time.
 */
#include <algorithm>
#include <cmath>

#include "Base/Prop.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Map/Terrain/TrnInternal.h"

// How the land looks. A chunk in the distance gets one texture into which its ground textures are blended, and one with
// its light; near ones are textured tile by tile from the atlas and need only the light.

// ---- Life ----

void TrnTexInit(CTerrain& terrain) {
    if (PropIsInteractive()) terrain.tex.black = GrBuildColorTexture(0);
}

void TrnTexFree(CTerrain& terrain) {
    TrnTex& tex = terrain.tex;
    TrnTexReleaseImages(tex);
    for (const HGrTexture texture : {tex.black, tex.overlay, tex.shinyTexture, tex.atlas.texture})
        HandleCloseSafe(texture);
}

void TrnTexReleaseImages(TrnTex& tex) {
    // Clearing the pointers lets this run again, or after Finish has handed the images over,
    // without freeing one twice.
    GrImageFree(std::exchange(tex.lightMap, nullptr));
    GrImageFree(std::exchange(tex.colorMap, nullptr));
}

// ---- Settings ----

static void Retexture(CTerrain& terrain) {
    TrnRefreshRect(terrain, terrain.update.active, TRN_REFRESH_TEXTURE);
}

static void Relight(CTerrain& terrain) {
    TrnRefreshRect(terrain, terrain.update.active, TRN_REFRESH_LIGHT);
}

// Only stores the value; no refresh is asked for here.
void TrnTexSetQuality(TrnTex& tex, u32 quality) {
    tex.quality = quality;
}

void TrnTexSetAmbient(CTerrain& terrain, f32 ambient) {
    terrain.tex.ambient = ambient;
    Relight(terrain);
}

void TrnTexSetDiffuse(CTerrain& terrain, f32 diffuse) {
    terrain.tex.diffuse = diffuse;
    Relight(terrain);
}

void TrnTexSetSunElevation(CTerrain& terrain, f32 angle) {
    // A unit vector in the plane of x and z: angle 0 gives {1, 0, 0}, a right angle {0, 0, 1}.
    terrain.tex.lightDirection = {std::cos(angle), 0, std::sin(angle)};
    Relight(terrain);
}

void TrnTexSetShadowColor(CTerrain& terrain, u16 rgb565) {
    // Puts the colour into both halves of 32 bits: 0x1234 becomes 0x12341234. The unsigned factor
    // matters, as 0xFFFF * 0x10001 would overflow an int.
    terrain.tex.shadowColor = rgb565 * 0x10001u;
    Relight(terrain);
}

void TrnTexSetAltMaterial(CTerrain& terrain, bool on) {
    if (terrain.tex.isAltMaterial == on) return;
    // The setting changes between two flushes, so that one chunk's phases do not run partly with
    // the old value and partly with the new one. TrnTexSetDisplayMode keeps the same order.
    TrnFlush(terrain);
    terrain.tex.isAltMaterial = on;
    Retexture(terrain);
    TrnFlush(terrain);
}

void TrnTexSetDisplayMode(CTerrain& terrain, u32 mode) {
    ASSERT(mode < TRN_DISPLAYS);
    if (terrain.tex.displayMode == mode) return;
    TrnFlush(terrain);
    terrain.tex.displayMode = mode;
    Retexture(terrain);
    TrnFlush(terrain);
}

void TrnTexSetOverlayTexture(CTerrain& terrain, HGrTexture texture) {
    // The terrain keeps a handle of its own, so the caller still has to close the one passed in.
    // An empty handle takes the overlay away.
    const HGrTexture kept = texture ? HandleDuplicate(texture) : HGrTexture();
    TrnReplace(&terrain.tex.overlay, kept);
    Retexture(terrain);
}

void TrnToggleDebugView(CTerrain& terrain) {
    terrain.isDebugView = !terrain.isDebugView;
}

void TrnTexSetLightColors(GrColor diffuse, f32 diffuseScale, GrColor ambient, f32 ambientScale,
                          const Coord3f& lightDirection) {
    static const u32 s_ambient = GrMatConstRegister("lightAmbient", 1);
    static const u32 s_both = GrMatConstRegister("lightDiffusePlusAmbient", 1);
    const auto channel = [](GrColor color, u32 shift, f32 scale) {
        return scale * static_cast<f32>(color >> shift & 0xFF) / 255;
    };
    const auto ambientOf = [&](u32 shift) { return channel(ambient, shift, ambientScale); };
    // Ambient plus diffuse light for level ground, where only z of the light direction counts,
    // capped at 1. An ambient byte of 51 and a diffuse one of 255, with scales 1 and 0.5 and z =
    // 1, give 0.2 + 0.5 = 0.7.
    const auto bothOf = [&](u32 shift) {
        return std::min(1.0f, ambientOf(shift) + channel(diffuse, shift, diffuseScale * lightDirection.z));
    };
    GrDeviceSetMaterialConstant({}, s_ambient, {ambientOf(16), ambientOf(8), ambientOf(0), 1});
    GrDeviceSetMaterialConstant({}, s_both, {bothOf(16), bothOf(8), bothOf(0), 1});
}

// Only stores the values; they reach the device through TrnTexUpdateShiny. Without a name the
// texture is taken away.
void TrnTexSetShiny(CTerrain& terrain, const char16_t* texture, f32 strength, f32 scale, f32 normalScale, f32 height) {
    TrnTex& tex = terrain.tex;
    TrnReplace(&tex.shinyTexture, texture ? GrTextureCreateFromFile(texture, 0) : HGrTexture());
    tex.shinyStrength = strength;
    tex.shinyScale = scale;
    tex.shinyNormalScale = normalScale;
    tex.shinyHeight = height;
}

// All terrains share the device's constants, so the one that is shown sets its own.
void TrnTexUpdateShiny(const TrnTex& tex) {
    // At strength 0 the device keeps whatever constants were set before.
    if (tex.shinyStrength == 0 || !GrDeviceExists()) return;
    const auto set = [](const char* name, const Coord4f& value) {
        GrDeviceSetMaterialConstant({}, GrMatConstRegister(name, 1), value);
    };
    // The shader gets reciprocals, with 0 standing in where the setting is 0: a scale of 4 becomes
    // 0.25, and a height of 10 becomes -1 / 20 = -0.05.
    const f32 perUnit = tex.shinyScale != 0 ? 1 / tex.shinyScale : 0, strength = tex.shinyStrength;
    set("trnShinyScale", {perUnit, perUnit, perUnit, perUnit});
    set("trnShinyStrength", {strength, strength, strength, strength});
    set("trnShinyHeight", {tex.shinyHeight != 0 ? -1 / (2 * tex.shinyHeight) : 0, 0, 0, 0});
    set("trnNScale", {tex.shinyNormalScale, 0, 0, 0});
    set("trnConst0", {1, 0, 0, 0});
    set("trnShinyStep", {-0.472f, 17.857141f, -2, 3});
}

// ---- Questions ----

std::span<const u16> TrnTexGetTileColors(CTerrain& terrain) {
    return terrain.tex.tileColors.Span();
}

// Takes a tile, not a chunk. The returned handle is a duplicate that the caller must close; it is
// empty if the chunk does not exist or has no light texture yet.
HGrTexture TrnTexGetChunkLightMap(CTerrain& terrain, Coord2u tile, u32* level) {
    ASSERT(tile.x < terrain.dims.x && tile.y < terrain.dims.y);
    const CTrnChunk* const chunk = terrain.Chunk({tile.x / MAP_CHUNK_TILES, tile.y / MAP_CHUNK_TILES});
    if (level) *level = chunk ? chunk->texLevel : 0;
    return chunk && chunk->lightMap ? HandleDuplicate(chunk->lightMap) : HGrTexture();
}

// ---- Corners ----

void TrnTexSeed(TrnTex& tex, Coord2u chunk) {
    // The seed depends on the chunk alone, so its random numbers repeat whenever it is textured
    // again. Chunk {1, 2} gives 65536 ^ 2 = 65538.
    tex.random.Init(chunk.x << 16 ^ chunk.y);
}

void TrnTexComputeCornerCodes(CTerrain& terrain, Coord2u chunk) {
    TrnTex& tex = terrain.tex;
    // The codes of one chunk are kept, and asking for the same chunk again does not read the tiles
    // anew.
    if (tex.cornerCodesChunk == chunk) return;
    tex.cornerCodesChunk = chunk;
    u8* code = tex.cornerCodes;
    const u32 x0 = chunk.x * MAP_CHUNK_TILES, y0 = chunk.y * MAP_CHUNK_TILES;
    for (u32 y = y0; y < y0 + MAP_CHUNK_TILES; ++y)
        for (u32 x = x0; x < x0 + MAP_CHUNK_TILES; ++x) {
            struct {
                u8 type, corner;
            } corners[4];
            // Corners are numbered 0 and 1 in the upper row, 2 and 3 in the lower. The last column
            // and row read one tile beyond the chunk.
            for (u8 i = 0; i < 4; ++i)
                corners[i] = {terrain.map.tileTypes[terrain.map.tiles.At(x + i % 2, y + i / 2)], i};
            // Which of several equal ones comes first decides about the picture: these swaps do.
            for (u32 i = 0; i < 3; ++i)
                for (u32 j = i + 1; j < 4; ++j)
                    if (corners[i].type > corners[j].type) std::swap(corners[i], corners[j]);
            *code++ = static_cast<u8>(corners[0].corner | corners[1].corner << 2 | corners[2].corner << 4 |
                                      corners[3].corner << 6);
        }
}

// ---- The task ----

static bool Finish(CTerrain& terrain, CTrnChunk& chunk, i64* budget) {
    constexpr i64 COSTS[TRN_TILE_LEVELS] = {1300, 900, 90, 50}, DETAILED_COST = 500;
    const i64 cost = chunk.Has(CHUNK_FLAG_DETAILED) ? DETAILED_COST : COSTS[chunk.texLevel];
    // A budget of 1000 is enough for any chunk. The dearest then takes it down to 1000 - 1300 =
    // -300, so the budget can be negative afterwards.
    if (*budget < std::min<i64>(cost, 1000)) return false;
    *budget -= cost;
    TrnTex& tex = terrain.tex;
    // Each level halves the sides: the colour texture has 1024, 512, 256 or 128 texels.
    const u32 lightSide = TRN_LIGHT_SIDE >> chunk.texLevel, colorSide = 1024 >> chunk.texLevel;
    // The texture becomes the owner of the image, so tex must forget it, or TrnTexReleaseImages
    // would free it as well.
    TrnReplace(&chunk.lightMap, GrTextureCreate({.bits = std::exchange(tex.lightMap, nullptr),
                                                 .format = GR_FORMAT_DXT5,
                                                 .dims = {lightSide, lightSide},
                                                 .flags = GR_TEXTURE_TRANSFER_OWNERSHIP}));
    HGrTexture color;
    // A detailed chunk has no blended colour texture, so color stays empty for it.
    if (!chunk.Has(CHUNK_FLAG_DETAILED))
        color = GrTextureCreate({.bits = std::exchange(tex.colorMap, nullptr),
                                 .format = GR_FORMAT_DXT1,
                                 .dims = {colorSide, colorSide},
                                 .flags = GR_TEXTURE_TRANSFER_OWNERSHIP | GR_TEXTURE_FULL_DETAIL});
    TrnParts<HGrMaterial> materials = TrnTexCreateMaterials(terrain, chunk, color, chunk.lightMap);
    // Held as the new material until the chunk, listed below, is installed.
    chunk.newMaterial.Take(&materials);
    HandleCloseSafe(color);
    chunk.flags &= ~(CHUNK_FLAG_MATERIAL_DETAILED | CHUNK_FLAG_TEXTURING);
    // Notes which kind of material was made, apart from CHUNK_FLAG_DETAILED, which says which kind
    // was asked for.
    if (chunk.Has(CHUNK_FLAG_DETAILED)) chunk.flags |= CHUNK_FLAG_MATERIAL_DETAILED;
    TrnListForInstall(terrain, chunk);
    // Comes last, because it removes the task at the head; TrnTextureStep must not touch its
    // reference to it afterwards.
    terrain.tasks.Pop(TASK_TEXTURE);
    return true;
}

// task is a reference into the queue, so the phase reached is remembered between calls.
bool TrnTextureStep(CTerrain& terrain, i64* budget) {
    TrnTask& task = terrain.tasks.Head(TASK_TEXTURE);
    CTrnChunk* const chunk = terrain.Chunk(task.chunk);
    switch (task.phase) {
        case 0:
            // The chunk may have gone or lost its mesh since it was queued; the task is then
            // dropped, which counts as progress.
            if (!chunk || !chunk->IsBuilt()) {
                terrain.tasks.Pop(TASK_TEXTURE);
                return true;
            }
            // Fixes the level for all phases, as the image sizes in Finish depend on it and
            // chunk->level may change in between.
            chunk->texLevel = chunk->level;
            // With the queued flag cleared, the flags can tell a chunk being textured from one
            // still waiting.
            chunk->flags = (chunk->flags & ~CHUNK_FLAG_TEXTURE_QUEUED) | CHUNK_FLAG_TEXTURING;
            TrnTexComputeCornerCodes(terrain, task.chunk);
            task.phase = 1;
            return true;
        case 1:
            return TrnTexShadowStep(terrain, task, budget);
        case 2:
            return TrnTexLightStep(terrain, task, budget);
        case 3:
            return TrnTexBlendStep(terrain, task, budget);
        case 4:
            return TrnTexMipStep(terrain, task, budget);
        case 5:
            return Finish(terrain, *chunk, budget);
        default:
            ASSERT_SWITCH(task.phase);
    }
}
