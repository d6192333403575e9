/*
 * Makes what the water is drawn with: a material for each technique, the disc that carries it and
 * the textures that are computed rather than loaded. The program techniques draw the surface in
 * one pass and add the sun in a second; the others put colour, reflection and pattern together in
 * fixed stages. Slots of transforms and samplers have to agree between the programs, the material
 * tables and the code that sets the transforms each frame. Materials are tried on the device
 * before they are handed out, except for the plain one, which is the last resort.
 */
#include <algorithm>
#include <bit>
#include <cmath>

#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/Environment/MapWaterInternal.h"

namespace {

// ---- Programs ----

// Coordinates: where the pattern lies, the place on the screen, where the perturbation lies, the place in the sun's
// glitter, the place in the world.
constexpr u32 COORDINATES[] = {TEXGEN_POSITION | TEXGEN_VIEW_SPACE | TEXGEN_MATRIX_3D,
                               TEXGEN_POSITION | TEXGEN_VIEW_SPACE | TEXGEN_MATRIX_3D | TEXGEN_PROJECTED,
                               TEXGEN_POSITION | TEXGEN_VIEW_SPACE | TEXGEN_MATRIX_3D,
                               TEXGEN_POSITION | TEXGEN_VIEW_SPACE | TEXGEN_MATRIX_3D | TEXGEN_PROJECTED,
                               TEXGEN_POSITION | TEXGEN_WORLD_SPACE | TEXGEN_3D};
// Lies above the slot numbers, so that one value can hold a slot and this mark.
constexpr u32 BUMP = 0x100;
// Entry by entry with COORDINATES, which the programs receive as t0 to t4. The perturbation's slot
// is 2, hence the index 2 of grBumpMatrices in WAVES.
constexpr u32 TRANSFORMS[] = {WATER_TRANSFORM_PATTERN, WATER_TRANSFORM_REFLECTION, WATER_TRANSFORM_PERTURBATION | BUMP,
                              WATER_TRANSFORM_SUN, 0xFFFFFFFF};

// r1: how the waves move what is seen in them. r4.w: how much of it is seen, more the flatter one looks.
constexpr char WAVES[] = R"(
    ps_2_0
    rows grBumpMatrices 3
    texld r0, t2, s0
    mul r1, r0, grBumpMatrices[2].x
    sub r3.xyz, grCameraPosition, t4
    mov r3.w, 0
    dp3 r4, r3, r3
    rsq r4, r4.x
    mul r4, r4, r3.z
    abs r4, r4
    texld r4, r4, s2
    mul_sat r4.w, r4.w, waterFresnel.w)";

// Over the water's own colour lies the reflection, and over both the pattern.
constexpr char SURFACE[] = R"(
    rcp r2.w, t1.w
    mad r2.xy, t1, r2.w, r1
    texld r2, r2, s1
    add r5.xy, t0, r1
    texld r5, r5, s3
    lrp r2.xyz, r4.w, r2, waterAbsorption
    mad r3.w, r4.w, 3, 1
    mul_sat r2.w, r3.w, waterAbsorption.w
    mul r5, r5, waterPattern
    add r5.xyz, r5, r5
    sub r3.w, 1, r5.w
    mul r3.w, r3.w, r2.w
    add r2.w, r3.w, r5.w
    max r6.w, r2.w, 0.001
    rcp r6.w, r6.w
    mul r6.w, r6.w, r5.w
    lrp r2.xyz, r6.w, r5, r2
    mov oC0, r2)";

// Appended to WAVES, whose r1 it adds once and then twice more, so the glitter is shaken three
// times as far as the reflection. Here s1 is the specular texture, while in SURFACE it is the
// reflection.
constexpr char SUN[] = R"(
    rcp r2.w, t3.w
    mad r2.xy, t3, r2.w, r1
    mad r2.xy, r1, 2, r2
    texld r2, r2, s1
    mul r2, r2, waterSpecularColor
    mov r2.w, 1
    mov oC0, r2)";

constexpr GrStateValue REPEATED[] = {{5, 2}, {6, 2}, {7, 2}}, ONCE[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 1}};
constexpr GrStateValue BLENDING[] = {{19, 5}, {20, 6}, {27, 1}}, ADDING[] = {{19, 2}, {20, 2}, {27, 1}};

HGrMaterial CreateProgramMaterial(const WaterTextures& textures) {
    enum : i32 { PERTURBATION, REFLECTION, FRESNEL, PATTERN, SPECULAR };
    // Static, so that each text is put together once, at first use. WAVES comes first because it
    // opens the program and fills r1 and r4, which the endings read.
    static const CGrProgramText s_surface(std::string(WAVES) + SURFACE), s_sun(std::string(WAVES) + SUN);
    // The position in the list is the register, s0 to s3, and the enum value is the index of the
    // texture in layers.
    const GrSamplerData surfaceSamplers[] = {
        {PERTURBATION, REPEATED}, {REFLECTION, ONCE}, {FRESNEL, ONCE}, {PATTERN, REPEATED}};
    const GrSamplerData sunSamplers[] = {{PERTURBATION, REPEATED}, {SPECULAR, ONCE}, {FRESNEL, ONCE}};
    // The second pass adds light to the same surface. Haze has to fade it to black, or the haze
    // colour would be added twice, and equal depth has to pass, as the first pass has drawn there
    // already.
    const GrPassData passes[] = {{.pixel = s_surface.GetData(),
                                  .renderStates = BLENDING,
                                  .samplers = surfaceSamplers,
                                  .texCoords = COORDINATES,
                                  .texTransforms = TRANSFORMS},
                                 {.pixel = s_sun.GetData(),
                                  .renderStates = ADDING,
                                  .samplers = sunSamplers,
                                  .texCoords = COORDINATES,
                                  .texTransforms = TRANSFORMS,
                                  .passFlags = GR_PASS_HAZE_BLACK | GR_PASS_DEPTH_LESSEQUAL}};
    // In the order of the enum above. The specular texture is last so that it can be left off.
    const HGrTexture layers[] = {textures.perturbation, textures.reflection, textures.fresnel, textures.pattern,
                                 textures.specular};
    // Without sun there is 1 pass with 4 textures, with sun there are 2 passes with 5.
    const u32 passCount = textures.specular ? 2 : 1, textureCount = 3 + passCount;
    constexpr i32 transforms[] = {0, 1, 2, 3};
    const std::vector<u8> data = GrMaterialBuildData(
        {.textureCount = textureCount, .sortOrder = GR_SORT_WATER, .passes = std::span(passes).first(passCount)});
    return GrMaterialCreateFromData(data, std::span(layers).first(textureCount), transforms,
                                    GR_MATERIAL_DISABLE_CULLING);
}

// ---- Stages, for devices without programs ----

HGrMaterial CreateNoiseMaterial(const WaterTextures& textures, u32 layer) {
    // Two passes of 2 stages each, 4 in all: reflection with colour, then pattern with noise. Each
    // table below has one entry for each stage.
    constexpr u32 bufferOps[] = {GR_TEXOP_BLEND, GR_TEXOP_BLEND}, stageCounts[] = {2, 2};
    constexpr u32 arguments[] = {9, 3, 265, 9}, colorOps[] = {0, 13, 13, 14}, alphaOps[4] = {};
    constexpr u32 texFlags[] = {6528, 1536, 3584, 3584};
    // The transforms are slots of EWaterTransform: 1 for the reflection, 0 for the pattern, 2 for
    // the noise. The plain colour needs none.
    constexpr i32 arrays[] = {-1, -2, -1, -1}, transforms[] = {1, -1, 0, 2};
    const HGrTexture layers[] = {textures.reflection, textures.color, textures.pattern, textures.noise[layer]};
    return GrMaterialCreateStages(2, bufferOps, stageCounts, 4, arguments, layers, colorOps, alphaOps, texFlags, arrays,
                                  transforms, 0, GR_SORT_WATER);
}

HGrMaterial CreateBumpMaterial(const WaterTextures& textures) {
    // Stages 0 to 2 form the first pass, 3 and 4 the second. The perturbation is listed in both,
    // each time just ahead of the picture it moves: the reflection, then the pattern.
    constexpr u32 bufferOps[] = {GR_TEXOP_BLEND, GR_TEXOP_BLEND}, stageCounts[] = {3, 2};
    constexpr u32 arguments[] = {9, 9, 3, 1, 771}, colorOps[] = {23, 0, 13, 23, 13}, alphaOps[] = {16, 0, 0, 16, 13};
    constexpr u32 texFlags[] = {3584, 6528, 1536, 3584, 3584};
    constexpr i32 arrays[] = {-1, -1, -2, -1, -1}, transforms[] = {2, 1, -1, 2, 0};
    const HGrTexture layers[] = {textures.perturbation, textures.reflection, textures.color, textures.perturbation,
                                 textures.pattern};
    return GrMaterialCreateStages(2, bufferOps, stageCounts, 5, arguments, layers, colorOps, alphaOps, texFlags, arrays,
                                  transforms, 0, GR_SORT_WATER);
}

HGrMaterial CreatePlainMaterial(const WaterTextures& textures) {
    constexpr u32 op = 8, flags = 3602;
    // Slot 0 is the pattern's, the one transform that CMapWater::Apply sets for this technique.
    constexpr i32 array = -1, transform = 0;
    return GrMaterialCreate(1, &textures.pattern, &op, &flags, &array, &transform, 0, GR_SORT_WATER);
}

// ---- Generated textures ----

// writeTexel(u, v, texel) for each texel of each level; u and v from 0 to 1.
template <class F>
HGrTexture BuildTexture(u32 format, Coord2u dims, u32 texelBytes, F writeTexel) {
    u8** const bits = GrImageAlloc(format, dims);
    const u32 levels = GrImageCalcLevelCount(dims);
    Coord2u size = dims;
    // Each level has half the size of the one before, but no side falls below 1: 256 by 4, 128 by
    // 2, 64 by 1, 32 by 1. u and v stop one texel short of 1, so the last column of 256 has u =
    // 0.996.
    for (u32 level = 0; level < levels; ++level, size = {std::max(size.x / 2, 1u), std::max(size.y / 2, 1u)}) {
        // Rows follow each other without a gap, so texelBytes has to match the format.
        u8* texel = bits[level];
        for (u32 y = 0; y < size.y; ++y)
            for (u32 x = 0; x < size.x; ++x, texel += texelBytes)
                writeTexel(static_cast<f32>(x) / static_cast<f32>(size.x),
                           static_cast<f32>(y) / static_cast<f32>(size.y), level, texel);
    }
    // The texture takes over the pixels, so they aren't freed here.
    return GrTextureCreate({bits, format, dims, 0, GR_TEXTURE_TRANSFER_OWNERSHIP});
}

}  // namespace

void WaterTextures::Close() {
    // Handles are swapped for null as they are closed, so that the struct can be filled again and
    // a null tells which textures a technique goes without.
    for (HGrTexture* texture : {&reflection, &color, &pattern, &perturbation, &fresnel, &specular})
        HandleCloseSafe(std::exchange(*texture, {}));
    for (const HGrTexture texture : noise)
        HandleClose(texture);
    noise.clear();
}

HGrMaterial WaterCreateMaterial(u32 technique, const WaterTextures& textures, u32 noiseLayer) {
    if (technique == WATER_PLAIN) return CreatePlainMaterial(textures);
    const HGrMaterial material = technique == WATER_NOISE  ? CreateNoiseMaterial(textures, noiseLayer)
                                 : technique == WATER_BUMP ? CreateBumpMaterial(textures)
                                                           : CreateProgramMaterial(textures);
    // The device may turn down a combination of stages or a program. Null then tells
    // CMapWater::Build to mark the technique and fall back to a lower one.
    if (GrDeviceValidateMaterial({}, material)) return material;
    HandleClose(material);
    return {};
}

// A disc whose rings lie closer together near the middle, where the viewer is.
HGrModel WaterCreateModel(HGrMaterial material) {
    constexpr u32 RINGS = 16, SEGMENTS = 24;
    struct Vertex {
        Coord3f position;
        Coord3f normal = {0, 0, -1};
    };
    // Vertex 0 is the centre. Segment s of ring r is vertex 1 + 24 * r + s, so ring 1 begins at
    // 25. The 385 vertices fit the 16-bit indices.
    std::vector<Vertex> vertices = {{}};
    std::vector<u16> indices;
    for (u32 ring = 0; ring < RINGS; ++ring) {
        // The square crowds the rings towards the middle: ring 1 lies at 1/225 of the far
        // distance, ring 5 at 1/9 and ring 15 at the whole of it.
        const f32 part = static_cast<f32>(ring) / (RINGS - 1), radius = part * part * ENV_FAR_DISTANCE;
        for (u32 segment = 0; segment < SEGMENTS; ++segment) {
            // Dividing by one less than the count puts the last segment at a full turn, on top of
            // the first. The disc closes without indices that wrap around.
            const f32 angle = static_cast<f32>(segment) / (SEGMENTS - 1) * 2 * MATH_PI;
            vertices.push_back({{std::cos(angle) * radius, std::sin(angle) * radius, 0}});
        }
    }
    // 24 segments enclose 23 slices, so the last one starts no slice of its own.
    for (u32 segment = 0; segment + 1 < SEGMENTS; ++segment) {
        EnvAddTriangle(&indices, 0, 2 + segment, 1 + segment);
        for (u32 ring = 0; ring + 1 < RINGS; ++ring)
            EnvAddQuad(&indices, 1 + ring * SEGMENTS + segment, SEGMENTS);
    }
    const HGrGeoset geoset = GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION | GR_FVF_NORMAL,
                                            vertices.data(), static_cast<u32>(indices.size()), indices.data());
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    GrModelSetMode(model, GR_MODEL_WATER);
    HandleClose(geoset);
    return model;
}

// How much a surface reflects, by the cosine of the angle at which one looks at it.
HGrTexture WaterBuildFresnel() {
    // u is the cosine. Looking along the surface gives 255, a cosine of 0.5 gives 9, and looking
    // straight down leaves about 1. The value depends on u alone, so a few rows are enough.
    return BuildTexture(GR_FORMAT_A8, {256, 4}, 1,
                        [](f32 u, f32, u32, u8* texel) { *texel = static_cast<u8>(255 / std::pow(1 + u, 8.0f)); });
}

HGrTexture WaterBuildSpecular() {
    // A bright spot that falls off steeply: 255 in the middle, 109 at a distance of 0.06, and 0
    // from 0.3 on, where 255/256 is cut to 0. The border is therefore black, and the glitter ends
    // before the texture does.
    return BuildTexture(GR_FORMAT_L8, {256, 256}, 1, [](f32 u, f32 v, u32, u8* texel) {
        const f32 distance = std::sqrt((u - 0.5f) * (u - 0.5f) + (v - 0.5f) * (v - 0.5f));
        *texel = static_cast<u8>(255 * std::pow(std::max(1 - distance / 0.6f, 0.0f), 8.0f));
    });
}

// Four waves in different directions, weaker in each smaller level.
HGrTexture WaterBuildPerturbation() {
    return BuildTexture(GR_FORMAT_VU88, {256, 256}, 2, [](f32 column, f32 row, u32 level, u8* texel) {
        // Level 2 keeps 0.75 * 0.75, or 0.56, of the height, so the ripples calm down where the
        // water is drawn small.
        const f32 strength = std::pow(0.75f, static_cast<f32>(level)), h = row - 0.5f, u = column - 0.5f, l = 0.85f * h;
        // The heights add up to 112, so even where all four waves agree the sum fits a signed
        // byte.
        const struct {
            f32 angle, height;
        } waves[] = {{(h + u) * 55, 32}, {(l - u) * 80, 32}, {(h + u) * 140, 24}, {(0.85f * u - h) * 150, 24}};
        Coord2f sum;
        for (const auto& wave : waves)
            sum = sum + Coord2f{std::cos(wave.angle), std::sin(wave.angle)} * (wave.height * strength);
        // The cast keeps the low eight bits of a signed value: -5 is stored as 251.
        texel[0] = static_cast<u8>(MathRoundToInt(sum.x));
        texel[1] = static_cast<u8>(MathRoundToInt(sum.y));
    });
}

// Both sides are powers of two no larger than the screen's, and the lower quality halves them. A
// screen of 1920 by 1080 gives 1024 by 512, or 512 by 256. A length of 0 counts as 1.
Coord2u WaterGetReflectionDims(Coord2u screen, bool isHigh) {
    const auto side = [isHigh](u32 length, u32 most) {
        const u32 full = std::min(std::bit_floor(std::max(length, 1u)), most);
        return isHigh ? full : std::max(full / 2, 1u);
    };
    // The height doesn't exceed the width: 300 by 1080 at high quality gives 256 by 256.
    const u32 width = side(screen.x, 1024), height = std::min(side(screen.y, 512), width);
    // Nor is the width more than 8 times the height: 2048 by 100 gives a height of 64 and so a
    // width of 512 instead of 1024.
    return {std::min(width, height * 8), height};
}
