#include "Graphics/GrMaterial.h"
#include "Graphics/GrMaterialData.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Map/MapApi.h"
#include "Map/Terrain/TrnInternal.h"

// The materials of the land. The light texture holds darkness in its alpha, and the colour of shadows.

namespace {

// How much of the surroundings shows in low, wet ground.
enum EShine : u32 { SHINE_NONE, SHINE_SMOOTH, SHINE_ROUGH, SHINES };

struct Look {
    u32 layers;  // of the atlas, each over the one before it by its alpha; 0: a texture of the chunk's own
    bool isAlt;  // half of the light is as bright as the texture, as for the models of such maps
    EShine shine;
};

std::vector<u8> BuildData(const Look& look) {
    const u32 sets = look.layers + 1;  // the last one is that of the light
    std::string text = "ps_2_0\ntexld r0, t0, s0\n";
    for (u32 i = 1; i < look.layers; ++i) {
        const std::string number = std::to_string(i);
        text += "texld r1, t" + number + ", s0\nsub r3, r1, r0\nmad r0, r3, r1.w, r0\n";
    }
    text += "texld r2, t" + std::to_string(look.layers) + ", s1\n";
    text +=
        "mov r3, lightDiffusePlusAmbient\n"
        "sub r4, lightAmbient, r3\n"
        "mad r3, r4, r2.w, r3\n"
        "mul r0, r0, r3\n";
    if (look.isAlt) text += "add r0, r0, r0\n";
    text += "mad r0, r2, r2.w, r0\n";

    if (look.shine != SHINE_NONE) {
        const std::string position = "t" + std::to_string(sets), reflection = "t" + std::to_string(sets + 1);
        // From 1 at the water to 0 well above it.
        text += "mov r1.x, trnConst0.x\nmad r1.x, -" + position + ".z, trnShinyHeight.x, r1.x\n" +
                "add r1.x, r1.x, trnShinyStep.x\n"
                "mul_sat r1.x, r1.x, trnShinyStep.y\n"
                "mov r1.z, trnShinyStep.w\n"
                "mad r1.y, r1.x, trnShinyStep.z, r1.z\n"
                "mul r1.x, r1.x, r1.x\n"
                "mul r1.x, r1.x, r1.y\n"
                "mul_sat r1.x, r1.x, trnShinyStrength.x\n"
                "mov r3, " +
                reflection + "\n";
        if (look.shine == SHINE_ROUGH)
            text += "mul r4, " + position + ", trnShinyScale.x\n" +
                    "texld r4, r4, s3\n"
                    "mad r4, r4, 2, -1\n"
                    "mad r3.xy, r4, trnNScale.x, r3\n";
        text +=
            "texld r3, r3, cube2\n"
            "sub r3, r3, r0\n"
            "mad r0, r3, r1.x, r0\n";
    }
    text += "mov r0.w, 1\nmov oC0, r0\n";

    // Smooth, and not repeated beyond the edges. One level each: with four pictures to a pixel, mixing two takes much
    // longer, and the ground has no lines that would show it.
    constexpr GrStateValue clamped[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 1}}, repeated[] = {{5, 2}, {6, 2}, {7, 2}};
    constexpr GrStateValue magnified[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}};  // the light of near land is never smaller
    const GrSamplerData samplers[] = {{0, clamped},
                                      {1, look.layers ? std::span<const GrStateValue>(magnified) : clamped},
                                      {2, clamped},
                                      {3, repeated}};
    constexpr u32 WORLD_POSITION = TEXGEN_POSITION | TEXGEN_WORLD_SPACE | TEXGEN_3D;
    constexpr u32 WORLD_REFLECTION = TEXGEN_EYE | TEXGEN_WORLD_SPACE | TEXGEN_3D | TEXGEN_REFLECT;
    std::vector<u32> coordinates;
    for (u32 i = 0; i < sets; ++i)
        coordinates.push_back(i);
    if (look.shine != SHINE_NONE) coordinates.insert(coordinates.end(), {WORLD_POSITION, WORLD_REFLECTION});
    const CGrProgramText program(text);
    const u32 textureCount = look.shine == SHINE_NONE ? 2 : look.shine == SHINE_SMOOTH ? 3 : 4;
    const GrPassData pass = {.pixel = program.GetData(),
                             .samplers = std::span(samplers).first(textureCount),
                             .texCoords = coordinates,
                             .passFlags = GR_PASS_CULL_CCW};
    return GrMaterialBuildData({.textureCount = textureCount, .sortOrder = GR_SORT_TERRAIN, .passes = {&pass, 1}});
}

const std::vector<u8>& GetData(const Look& look) {
    static std::vector<u8> s_data[SHINES][TRN_PARTS + 1][2];
    std::vector<u8>& data = s_data[look.shine][look.layers][look.isAlt];
    if (data.empty()) data = BuildData(look);
    return data;
}

// For the other displays the ground and one texture more; for devices without programs the ground alone, in the light
// of its vertices.
HGrMaterial CreateLayers(const TrnTex& tex, u32 layers, HGrTexture color, HGrTexture top = {}, u32 topOp = 0,
                         u32 topFlags = 0) {
    u32 ground = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    if (tex.quality >= 3) ground |= GR_TEXFLAG_ANISOTROPIC;
    if (!top) {
        ground |= GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA;
        ground |= tex.isAltMaterial ? GR_TEXFLAG_MODULATE_2X_ARG : GR_TEXFLAG_MODULATE_ARG;
    }
    HGrTexture textures[TRN_PARTS + 1];
    u32 ops[TRN_PARTS + 1], flags[TRN_PARTS + 1];
    i32 sets[TRN_PARTS + 1];
    const u32 last = std::max(layers, 1u);
    for (u32 i = 0; i < last; ++i) {
        textures[i] = color;
        ops[i] = i ? GR_TEXOP_BLEND : GR_TEXOP_LOAD;
        flags[i] = ground;
        sets[i] = static_cast<i32>(i);
    }
    textures[last] = top;
    ops[last] = topOp;
    flags[last] = topFlags;
    sets[last] = static_cast<i32>(layers);
    return GrMaterialCreate(top ? last + 1 : last, textures, ops, flags, sets, nullptr, 0, GR_SORT_TERRAIN);
}

bool IsShiny(const TrnTex& tex, const CTrnChunk& chunk) {
    return tex.shinyStrength != 0 && tex.shinyHeight >= -chunk.lowest;
}

}  // namespace

static HGrMaterial CreateMaterial(CTerrain& terrain, const CTrnChunk& chunk, u32 layers, HGrTexture color,
                                  HGrTexture light) {
    TrnTex& tex = terrain.tex;
    const HGrTexture ground = layers ? tex.atlas.texture : color;
    const bool isShiny = IsShiny(tex, chunk);
    constexpr u32 CLAMPED = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    if (tex.displayMode == TRN_DISPLAY_OVERLAY) {
        ASSERT(tex.overlay);
        return CreateLayers(tex, layers, ground, tex.overlay, GR_TEXOP_ADD, CLAMPED | GR_TEXFLAG_TRANSFORM);
    }
    if (tex.displayMode == TRN_DISPLAY_UNLIT || (tex.displayMode == TRN_DISPLAY_SHOW_SHINY && isShiny))
        return CreateLayers(tex, layers, ground, tex.black, GR_TEXOP_MODULATE, CLAMPED | GR_TEXFLAG_WIREFRAME);

    Look look = {layers, tex.isAltMaterial, SHINE_NONE};
    HGrTexture textures[4] = {ground, light};
    if (isShiny && tex.displayMode == TRN_DISPLAY_LIT) {
        textures[2] = MapCubeMapGetTexture({chunk.origin.x, chunk.origin.y, chunk.lowest});
        if (textures[2]) look.shine = tex.quality > 2 ? SHINE_ROUGH : SHINE_SMOOTH;
        if (look.shine == SHINE_ROUGH && !tex.shinyTexture) tex.shinyTexture = GrBuildColorTexture(0xFF8080FF);
        textures[3] = tex.shinyTexture;
    }
    const u32 textureCount = look.shine == SHINE_NONE ? 2 : look.shine == SHINE_SMOOTH ? 3 : 4;
    if (tex.usesPrograms)
        return GrMaterialCreateFromData(GetData(look), std::span(textures).first(textureCount), {}, 0);
    return CreateLayers(tex, layers, ground);
}

TrnParts<HGrMaterial> TrnTexCreateMaterials(CTerrain& terrain, const CTrnChunk& chunk, HGrTexture color,
                                            HGrTexture light) {
    if (!chunk.Has(CHUNK_FLAG_DETAILED)) return {{CreateMaterial(terrain, chunk, 0, color, light)}};
    TrnParts<HGrMaterial> materials;
    for (u32 i = 0; i < TRN_PARTS; ++i)
        materials.part[i] = CreateMaterial(terrain, chunk, i + 1, color, light);
    return materials;
}

void TrnTexCheckPrograms(CTerrain& terrain) {
    const bool canUse = MapCanUsePrograms();
    if (std::exchange(terrain.tex.usesPrograms, canUse) != canUse)
        TrnRefreshRect(terrain, terrain.update.active, TRN_REFRESH_TEXTURE);
}
