/*
 * Draws the plants of level 0 as clusters, each a single model built from the sprites of 4 x 4
 * cells. The first plant found makes all sprites at once and copies their pictures into one atlas,
 * so a cluster needs just one material. Building a cluster collects a transform and a place in the
 * atlas for every plant, then picks a shader with the terrain's light map or a plain material.
 * Each frame ZnGetClusterModels sets the opacity by distance and passes the sway phase to the
 * shaders.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "Base/Log.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrMaterialData.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnAtlas.h"
#include "Map/Zones/ZnInternal.h"

// The smallest plants are flat pictures. They aren't drawn one by one: those of 4 x 4 cells make one model, and all
// share one picture. They take the light of the ground below them, and sway.

namespace {

constexpr i32 GROUP = 4;
constexpr u32 SORT_COVER = 10;
constexpr f32 FADE_DIST = 768;

// ---- Sprites ----

HGrGeoset MakeQuad() {
    struct Vertex {
        Coord3f position, normal;
        Coord2f texCoord;
    };
    // Up is towards negative z, so the quad stands on its origin and reaches up to -32.
    constexpr Coord3f UP{0, 0, -1};
    constexpr Vertex vertices[] = {
        {{-16, 0, 0}, UP, {0, 1}}, {{-16, 0, -32}, UP, {0, 0}}, {{16, 0, 0}, UP, {1, 1}}, {{16, 0, -32}, UP, {1, 0}}};
    constexpr u16 indices[] = {0, 1, 2, 2, 1, 3};
    return GrGeosetCreate(arrsize(vertices), GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORDS(1), vertices,
                          arrsize(indices), indices);
}

HGrTexture MakeWhite(const Coord2u& dims) {
    u8** const bits = GrImageAlloc(GR_FORMAT_DXT3, dims);
    // In DXT3 a block of nothing but set bits is opaque white. The texture takes over the memory,
    // so it isn't freed here.
    for (u32 level = 0; level < GrImageCalcLevelCount(dims); ++level)
        std::memset(bits[level], 0xFF, ImgCalcLevelSize(GR_FORMAT_DXT3, dims, level));
    return GrTextureCreate({bits, GR_FORMAT_DXT3, dims, 0, GR_TEXTURE_TRANSFER_OWNERSHIP});
}

void MakeSprites(CZones& zones) {
    // Runs once, even if there are no sprites, because the flag is set before the names are looked
    // at.
    if (std::exchange(zones.areSpritesMade, true) || zones.spriteNames.empty()) return;
    const u32 count = static_cast<u32>(zones.spriteNames.size());
    std::vector<const char16_t*> names;
    for (const u32 name : zones.spriteNames)
        names.push_back(zones.names[name].c_str());
    std::vector<HGrGeoset> geosets(count);
    std::vector<u32> textureIndices(count), clusterFlags(count);
    std::vector<HGrTexture> textures(count);
    u32 textureCount = 0;
    ModelGetClusterInfo(names, geosets.data(), &textureCount, textureIndices.data(), textures.data(),
                        clusterFlags.data());
    textures.resize(textureCount);
    for (u32 i = 0; i < count; ++i) {  // what can't be shown is a white square
        if (geosets[i]) continue;
        geosets[i] = MakeQuad();
        textureIndices[i] = static_cast<u32>(textures.size());
        textures.push_back(MakeWhite(zones.spriteDims[i]));
    }

    std::vector<Coord2u> dims(textures.size());
    // Sprites can share a texture, and the last of them sets its size.
    for (u32 i = 0; i < count; ++i)
        dims[textureIndices[i]] = zones.spriteDims[i];
    const ZnAtlasLayout layout = ZnLayOutAtlas(dims);
    if (layout.isFull) LogMsg(LOG_ERROR, "Maximum groundcover texture budget exceeded");
    zones.atlas = GrTextureCreateEmpty(GR_FORMAT_DXT3, layout.dims, GrImageCalcLevelCount(layout.dims), 0);
    for (u32 i = 0; i < textures.size(); ++i) {
        GrTextureCopy(zones.atlas, {static_cast<i32>(layout.corners[i].x), static_cast<i32>(layout.corners[i].y)},
                      textures[i], 0);
        HandleClose(textures[i]);
    }
    for (u32 i = 0; i < count; ++i) {
        const u32 texture = textureIndices[i];
        // Scale and offset from a picture's own coordinates to the atlas: 64 wide at 128 in an
        // atlas of 512 gives 0.125 and 0.25, so 0 to 1 becomes 0.25 to 0.375.
        const auto part = [&](u32 size, u32 at, u32 all) {
            return Coord2f{static_cast<f32>(size), static_cast<f32>(at)} * (1 / static_cast<f32>(all));
        };
        const Coord2f x = part(dims[texture].x, layout.corners[texture].x, layout.dims.x);
        const Coord2f y = part(dims[texture].y, layout.corners[texture].y, layout.dims.y);
        zones.sprites.push_back({.geometry = geosets[i],
                                 .textureX = {x.x, 0, x.y},
                                 .textureY = {0, y.x, y.y},
                                 .sways = (clusterFlags[i] & MODEL_CLUSTER_TEXCOORDS) != 0});
    }
}

// ---- Materials ----

u32 GetSwayConst() {
    // The name has to be the one in the shader text, as does znLightMap below.
    static const u32 s_index = GrMatConstRegister("znAfs", 1);  // width in units, waves, nothing, phase
    return s_index;
}
u32 GetLightConst() {
    static const u32 s_index = GrMatConstRegister("znLightMap", 1);  // scale and offset of the place in a chunk
    return s_index;
}

// The second texture coordinate says how far a corner sways.
constexpr const char* VERTEX_SWAY = R"(
    mul r1.xy, position, znAfs.y
    add r1.xy, r1, znAfs.w
    mul r1.xy, r1, 0.15915494
    frc r1.xy, r1
    mad r1.xy, r1, 6.2831853, -3.1415927
    sincos r2.xy, r1.x
    sincos r3.xy, r1.y
    mul r4.x, texcoord1.y, znAfs.x
    mad r0.x, r2.y, r4.x, r0.x
    mad r0.y, r3.y, r4.x, r0.y
)";
// The position goes through r1 because oPos can't be read back, and the haze needs its w, the
// depth. The haze is the smaller of a term by depth and one by height, but no less than 1 - depth
// * grHazeHeight.y.
constexpr const char* VERTEX_END = R"(
    m4x4 r1, r0, grWorldViewProj
    mov oPos, r1
    mov oT0, texcoord0
    mul r2, position, znLightMap
    add r2.x, r2.x, znLightMap.z
    add r2.y, r2.y, znLightMap.w
    mov oT1, r2
    mov r3.w, 1
    mul r3.x, -r1.w, grHazeParams.z
    add r3.x, r3.x, grHazeParams.w
    mul r3.y, -position.z, grHazeHeight.z
    add r3.y, r3.y, grHazeHeight.w
    mad r3.z, -r1.w, grHazeHeight.y, r3.w
    min r3.x, r3.x, r3.y
    max oFog, r3.x, r3.z
)";

std::vector<u8> BuildData(bool sways, bool isAlt) {
    // VERTEX_SWAY works on r0, so it has to stand between the lines that set r0 and the
    // projection. It brings the angle, position * waves + phase, into -pi to pi, the range that
    // sincos takes, and shifts x and y by the sines times width and texcoord1.y.
    const CGrProgramText vertex(std::string("vs_2_0\nrows grWorldViewProj 4\nmov r0, position\nmov r0.w, 1\n") +
                                (sways ? VERTEX_SWAY : "") + VERTEX_END);
    // The light map's alpha is shadow: at 0 the ground gets diffuse and ambient light, at 1 just
    // ambient. Alpha is written after the doubling, so that leaves it alone.
    const CGrProgramText pixel(std::string("ps_2_0\n"
                                           "texld r0, t0, s0\n"
                                           "texld r1, t1, s1\n"
                                           "mov r2, lightDiffusePlusAmbient\n"
                                           "sub r3, lightAmbient, r2\n"
                                           "mad r2, r3, r1.w, r2\n"
                                           "mul r3, r0, r2\n") +
                               (isAlt ? "add r3, r3, r3\n" : "") +
                               "mul r3.w, r0.w, grModelColor.w\n"
                               "mov oC0, r3\n");
    constexpr GrStateValue smooth[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 1}};  // clamped, of one level
    constexpr GrStateValue blending[] = {{15, 1}, {19, 5}, {20, 6}, {24, 48}, {25, 7}, {27, 1}};
    const GrSamplerData samplers[] = {{0, smooth}, {1, smooth}};
    const GrPassData pass = {
        .pixel = pixel.GetData(), .vertex = vertex.GetData(), .renderStates = blending, .samplers = samplers};
    return GrMaterialBuildData({.textureCount = 2, .sortOrder = SORT_COVER, .passes = {&pass, 1}});
}

HGrMaterial CreateMaterial(const CZones& zones, HGrTexture light, bool sways) {
    // Without a light map or programs the plants neither sway nor take shadows. The built data is
    // the same for all zones, so it is kept for each pair of choices.
    if (light && zones.usesPrograms) {
        static std::vector<u8> s_data[2][2];
        const bool isAlt = zones.flags & MAP_PARAMS_FLAG_NEW_LIGHTING;
        std::vector<u8>& data = s_data[sways][isAlt];
        if (data.empty()) data = BuildData(sways, isAlt);
        const HGrTexture textures[] = {zones.atlas, light};
        return GrMaterialCreateFromData(data, textures, {}, GR_MATERIAL_DISABLE_CULLING);
    }
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    return GrMaterialCreate(1, &zones.atlas, &op, &flags, nullptr, nullptr, GR_MATERIAL_DISABLE_CULLING, SORT_COVER);
}

f32 GetAlpha(const CZones& zones, const ZnCluster& cluster) {
    // A cluster fades as a whole, by its centre, over the last 768 units: 192 past the start gives
    // 1 - 192 / 768 = 0.75.
    const f32 far = XY_DIST * static_cast<f32>(zones.levels[0].radius - 1), start = far - FADE_DIST;
    const Coord2f way{cluster.centre.x - zones.viewer.x, cluster.centre.y - zones.viewer.y};
    const f32 distanceSq = MathDot(way, way);
    if (distanceSq > far * far) return 0;
    return distanceSq > start * start ? std::max(1 - (std::sqrt(distanceSq) - start) / FADE_DIST, 0.0f) : 1;
}

}  // namespace

// For the end of the zones' life: areSpritesMade stays set, so no cluster with plants can be built
// afterwards.
void ZnCoverFree(CZones& zones) {
    for (const ZnSprite& sprite : zones.sprites)
        HandleClose(sprite.geometry);
    zones.sprites.clear();
    HandleCloseSafe(std::exchange(zones.atlas, {}));
}

ZnCluster& ZnGetCluster(CZones& zones, i32 x, i32 y) {
    const i32 side = 2 * zones.levels[0].radius / GROUP;
    // The clusters form a ring as wide as the window, so positions a window apart share a place.
    // With 12 groups to a side, cell -1 is in group -1, which goes to 11; the second % is there
    // for such negatives.
    const auto wrap = [side](i32 cell) { return ((cell >> 2) % side + side) % side; };
    return zones.clusters[static_cast<u32>(wrap(y) * side + wrap(x))];
}

// Leaves an empty handle, so it may be called again for the same cluster, as ZnSetWindow does for
// every cell that leaves.
void ZnFreeCluster(ZnCluster& cluster) {
    HandleCloseSafe(std::exchange(cluster.model, {}));
}

void ZnBuildCluster(CZones& zones, i32 x, i32 y) {
    ZnCluster& cluster = ZnGetCluster(zones, x, y);
    ZnFreeCluster(cluster);
    // Kept between calls to save allocations, so two calls must not overlap.
    static std::vector<HGrGeoset> s_geosets;
    static std::vector<Coord4f> s_rows[3];
    static std::vector<Coord3f> s_textureRows[2];
    s_geosets.clear();
    for (auto& rows : s_rows)
        rows.clear();
    for (auto& rows : s_textureRows)
        rows.clear();
    bool sways = false;
    for (i32 row = y; row < y + GROUP; ++row)
        for (i32 column = x; column < x + GROUP; ++column)
            for (const ZnProp& prop : ZnGetCellProps(zones, 0, column, row)) {
                MakeSprites(zones);
                const ZnSprite& sprite = zones.sprites[prop.sprite - 1];
                const Coord3f &f = prop.forward, &u = prop.up, &p = prop.position, s = MathCross(f, u);
                s_geosets.push_back(sprite.geometry);
                // The columns are the sprite's x, y and z axes and its place. As sprites stand
                // towards -z, the third is -u, which turns their height towards `up`; the first is
                // -s to keep the axes right-handed.
                s_rows[0].push_back({-s.x, f.x, -u.x, p.x});
                s_rows[1].push_back({-s.y, f.y, -u.y, p.y});
                s_rows[2].push_back({-s.z, f.z, -u.z, p.z});
                s_textureRows[0].push_back(sprite.textureX);
                s_textureRows[1].push_back(sprite.textureY);
                // One swaying sprite gives the whole cluster the swaying shader.
                sways |= sprite.sways;
            }
    // The model stays empty, and GatherVisible passes over such clusters.
    if (s_geosets.empty()) return;

    constexpr f32 HALF = GROUP * XY_DIST / 2;
    cluster.centre = {static_cast<f32>(x) * XY_DIST + HALF, static_cast<f32>(y) * XY_DIST + HALF};
    cluster.alpha = 255;
    const Coord2f fromCorner{cluster.centre.x - zones.rect.left, zones.rect.top - cluster.centre.y};
    const Coord2u tile = {MathFloorToUnsigned(fromCorner.x / XY_DIST), MathFloorToUnsigned(fromCorner.y / XY_DIST)};
    // The light map is looked up for the tile at the centre, so one chunk has to light the whole
    // cluster.
    const HGrTexture light = TrnTexGetChunkLightMap(*zones.terrain, tile);
    const HGrMaterial material = CreateMaterial(zones, light, sways);
    cluster.model = GrModelCreateWithTransforms(static_cast<u32>(s_geosets.size()), s_geosets.data(), material,
                                                s_rows[0].data(), s_rows[1].data(), s_rows[2].data(),
                                                s_textureRows[0].data(), s_textureRows[1].data(), 0);
    HandleClose(material);
    HandleCloseSafe(light);
    const f32 left = zones.rect.left + std::floor(fromCorner.x / MAP_CHUNK_DIST) * MAP_CHUNK_DIST;
    const f32 top = zones.rect.top - std::floor(fromCorner.y / MAP_CHUNK_DIST) * MAP_CHUNK_DIST;
    constexpr f32 SCALE = 1 / MAP_CHUNK_DIST;
    // Makes the light map's coordinates (x - left) / MAP_CHUNK_DIST and (top - y) /
    // MAP_CHUNK_DIST: a quarter of a chunk right of its left edge gives 0.25.
    GrModelSetSubmodelParam(cluster.model, 0, GetLightConst(), {SCALE, -SCALE, -left * SCALE, top * SCALE});
    // Matches the alpha of 255 set above, so ZnGetClusterModels has to change the colour only
    // where the distance asks for less.
    GrModelSetSubmodelColor(cluster.model, 0, 0xFFFFFFFF);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(cluster.model, 0);
    GrModelSetMode(cluster.model, GR_MODEL_GROUND_COVER);
}

void ZnGetClusterModels(CZones& zones, u32 pass, ModelList* models) {
    if (zones.visibleClusters[pass].empty()) return;
    for (ZnCluster* cluster : zones.visibleClusters[pass]) {
        const u32 alpha = MathRoundToUnsigned(GetAlpha(zones, *cluster) * 255);
        if (std::exchange(cluster->alpha, alpha) != alpha)
            GrModelSetSubmodelColor(cluster->model, 0, alpha << 24 | 0xFFFFFF);
        // Fully faded clusters aren't drawn, but their alpha is remembered, so the colour is set
        // again when they come back.
        if (alpha) models->Add(cluster->model);
    }
    // At 0.2 radians per unit a wave is about 31 units long, and a corner whose texcoord1.y is 1
    // moves up to 16 units. One constant serves all clusters of the pass.
    constexpr f32 SWAY_WIDTH = 16, WAVES = 0.2f;
    GrDeviceSetMaterialConstant({}, GetSwayConst(), {SWAY_WIDTH, WAVES, 0, zones.swayPhase});
}
