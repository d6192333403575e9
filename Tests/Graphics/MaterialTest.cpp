/*
 * Checks what a material turns into: the draw data and shader flags it publishes, and the stages
 * that its shader hands out pass by pass. Look takes over a material handle, reads all of that
 * once in its constructor and closes the handle when it goes. Make builds simple materials from
 * parallel lists, one entry per layer. The tests compare expected flags and stages with what a
 * Look holds, then turn to shader sharing, to material files and to the registry of constant
 * names.
 */
#include "Graphics/GrMaterial.h"

#include <gtest/gtest.h>

#include "Graphics/GrMaterialData.h"
#include "Graphics/GrTexture.h"
#include "Graphics/MaterialInternal.h"

namespace {

// All that the back ends learn of a material.
struct Look {
    // Takes ownership of the handle. For each pass, counts goes in with the room in stages, seven,
    // and comes back with the number written; the whole array is handed over, and the callee picks
    // the entry by pass. The loop ends when a pass says it is the last or when the call fails, so
    // a test that expects one pass sees a missing one as an empty list.
    explicit Look(HGrMaterial handle) : material(handle), draw(GrMaterialFromHandle(handle)->m_draw) {
        shader = static_cast<const CGrShader*>(GrIdGetObject(DDI_ID_SHADER, draw.shader));
        u32 counts[DDI_MAX_PASSES];
        bool last = false;
        while (!last) {
            DdiStage stages[7];
            const u32 pass = static_cast<u32>(passes.size());
            counts[pass] = 7;
            if (!shader->GetPassStages(pass, counts, stages, &last)) break;
            passes.emplace_back(stages, stages + counts[pass]);
        }
    }
    ~Look() { HandleClose(material); }

    // The handle is kept so that material, draw data and shader stay valid while a test looks at
    // them. The shader pointer is borrowed by id and has nothing to close.
    HGrMaterial material;
    GrMaterialDraw draw;
    const CGrShader* shader;
    std::vector<std::vector<DdiStage>> passes;
};

// Layer i gets a colour texture made from the number i, so layers of one material have textures of
// different colours. ops and flags need the same length, as ops.size() stands for both; an empty
// arrays becomes null.
HGrMaterial Make(std::vector<u32> ops, std::vector<u32> flags, u32 materialFlags = 0, std::vector<i32> arrays = {}) {
    std::vector<HGrTexture> textures;
    for (u32 i = 0; i < ops.size(); ++i)
        textures.push_back(GrBuildColorTexture(i));
    const HGrMaterial material =
        GrMaterialCreate(static_cast<u32>(ops.size()), textures.data(), ops.data(), flags.data(),
                         arrays.empty() ? nullptr : arrays.data(), nullptr, materialFlags, GR_SORT_PLAIN);
    // The local handles go before the material is used, so the tests also rely on the material
    // holding its textures by itself.
    for (HGrTexture texture : textures)
        HandleClose(texture);
    return material;
}

}  // namespace

TEST(Material, FadesWithTheModel) {
    // One blending layer, in a material that takes neither part in depth testing nor in culling,
    // as the flags expected below show.
    const Look look(Make({GR_TEXOP_BLEND}, {GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA}, GR_MATERIAL_FLAT));
    EXPECT_TRUE(look.draw.blends);
    EXPECT_FALSE(look.draw.drawsAlone);
    EXPECT_EQ(look.draw.drawFlags, u32{GR_MATERIAL_FLAT & GR_MATERIAL_DRAW_MASK});
    EXPECT_EQ(look.draw.shaderFlags, u32{DDI_SHADER_BLENDS | DDI_SHADER_FACTOR_DRAW_COLOR | DDI_SHADER_NO_DEPTH_TEST |
                                         DDI_SHADER_NO_DEPTH_WRITE | DDI_SHADER_CULL_NONE});
    ASSERT_EQ(look.passes.size(), 1u);
    // The texture's alpha times the draw colour's, blended with the target.
    const DdiStage stage = {0x203, 13, 13, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA, 0, 0, -1, {-1, -1}};
    // The pass gets one stage more than the material has layers. This closing stage has layer -1,
    // as it samples nothing, and carries the operation that blends the pass with the target.
    const DdiStage closing = {0, GR_TEXOP_BLEND, 24, 0, -1, 0, -1, {-1, -1}};
    EXPECT_TRUE(look.passes[0] == (std::vector<DdiStage>{stage, closing}));
}

TEST(Material, DropsLayersThatCannotBeSeen) {
    // Four layers go in and two textures remain. The reflection, the last layer, stands at index 1
    // of the pass; the lit flag expected below comes from layer 2, the one that asks for lit
    // colour, so that one is the other survivor.
    const Look look(Make({0, 7, 0, 13}, {0, 0, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR, GR_TEXFLAG_PROJECTED}, 0,
                         {0, 0, 0, GR_TEXARRAY_REFLECTION}));
    EXPECT_EQ(GrMaterialFromHandle(look.material)->GetTextureIds().size(), 2u);
    EXPECT_FALSE(look.draw.blends);
    EXPECT_EQ(look.draw.shaderFlags, u32{DDI_SHADER_CULL_CCW | DDI_SHADER_LIT | DDI_SHADER_NEEDS_NORMALS});
    ASSERT_EQ(look.passes.size(), 1u);
    const DdiStage& reflection = look.passes[0][1];
    EXPECT_EQ(reflection.texArray, GR_TEXARRAY_REFLECTION);
    // The second flag isn't among those passed in: the material adds it for the reflection array.
    EXPECT_EQ(reflection.texFlags, u32{GR_TEXFLAG_PROJECTED | GR_TEXFLAG_PROCEDURAL_3D});
}

TEST(Material, SharesItsShader) {
    // Equal ops and flags lead to one shader, though the materials stay separate objects. A single
    // different sampling flag is enough for another shader.
    const Look first(Make({0}, {0})), second(Make({0}, {0})), other(Make({0}, {GR_TEXFLAG_CLAMP_U}));
    EXPECT_EQ(first.draw.shader, second.draw.shader);
    EXPECT_NE(first.draw.material, second.draw.material);
    EXPECT_NE(first.draw.shader, other.draw.shader);
    // A render target is sampled upside down by some back ends.
    const HGrTexture target = GrTextureCreateRenderTarget({4, 4}, false);
    const u32 op = 0;
    // The op is that of first and no flags are given, so the kind of texture is what sets this
    // shader apart.
    const Look picture(GrMaterialCreate(1, &target, &op, nullptr, nullptr, nullptr, 0, 0));
    HandleClose(target);
    EXPECT_NE(first.draw.shader, picture.draw.shader);
    EXPECT_EQ(picture.shader->textureTypeMask, 1u);
}

TEST(Material, HandsExplicitStagesOut) {
    const HGrTexture textures[] = {GrBuildColorTexture(0), {}, GrBuildColorTexture(0)};
    // Stages are listed flat, and counts shares them out: the first two belong to pass 0, the
    // third to pass 1. Each pass has a buffer operation of its own.
    const u32 bufferOps[] = {GR_TEXOP_BLEND, GR_TEXOP_ADD}, counts[] = {2, 1};
    const u32 args[] = {0x3, 0x400, 0x103}, colorOps[] = {GR_TEXOP_PERTURB, 13, 13}, alphaOps[] = {16, 16, 16};
    const u32 flags[] = {0, 0, GR_TEXFLAG_DEPTH_EQUAL};
    const i32 arrays[] = {0, 0, 1}, transforms[] = {2, -1, -1};
    const Look look(GrMaterialCreateStages(2, bufferOps, counts, 3, args, textures, colorOps, alphaOps, flags, arrays,
                                           transforms, 0, GR_SORT_WATER));
    HandleClose(textures[0]);
    HandleClose(textures[2]);
    // The depth flag of the third stage turns up here as a property of the later pass.
    EXPECT_EQ(look.draw.shaderFlags, u32{DDI_SHADER_CULL_CCW | DDI_SHADER_BLENDS | DDI_SHADER_LATER_PASS_DEPTH_EQUAL |
                                         DDI_SHADER_FACTOR_DRAW_COLOR | DDI_SHADER_LIT});
    ASSERT_EQ(look.passes.size(), 2u);
    // Two stages and the closing one with the buffer operation. The stage without a texture gets
    // layer -1 but keeps its place, and layers are numbered across passes, so pass 1 starts with
    // layer 2.
    ASSERT_EQ(look.passes[0].size(), 3u);
    EXPECT_EQ(look.passes[0][0].texFlags, u32{GR_TEXFLAG_PERTURB});
    EXPECT_EQ(look.passes[0][1].layer, -1);
    EXPECT_EQ(look.passes[0][1].texFlags, u32{GR_TEXFLAG_LIT_COLOR});
    EXPECT_EQ(look.passes[0][2].colorOp, u32{GR_TEXOP_BLEND});
    EXPECT_EQ(look.passes[1][0].layer, 2);

    // Pass 0 has three stages. With room for two the call fails and leaves the count as it was.
    u32 room[] = {2};
    DdiStage stages[2];
    bool last;
    EXPECT_FALSE(look.shader->GetPassStages(0, room, stages, &last));
    EXPECT_EQ(room[0], 2u);
}

TEST(Material, ReadsTheFilesThatItWrites) {
    constexpr u32 pixel[] = {0xFFFF0101, 0x42, 0xB00F0000, 0xFFFF};
    // Declares a position and a tangent.
    constexpr u32 vertex[] = {0xFFFE0101, 0x1F, 0x80000000, 0x900F0000, 0x1F, 0x80000006, 0x900F0001, 0xFFFF};
    const GrProgramConst constants[] = {{"grWorldViewProj", 0, 4}, {"waterAbsorption", 4}};
    const GrStateValue blending[] = {{27, 1}, {19, 5}, {20, 6}}, linear[] = {{6, 2}, {5, 2}};
    const GrSamplerData samplers[] = {{1, linear}, {0, {}}};
    const u32 coords[] = {0, 0x2B}, transforms[] = {0x101, 0xFFFFFFFF};
    // The second pass has a pixel program and nothing else, so the writer and the reader also meet
    // empty lists.
    const GrPassData passes[] = {{.pixel = {pixel, {}},
                                  .vertex = {vertex, constants},
                                  .renderStates = blending,
                                  .samplers = samplers,
                                  .texCoords = coords,
                                  .texTransforms = transforms},
                                 {.pixel = {pixel, {}}}};
    const std::vector<u8> data = GrMaterialBuildData(
        {.textureCount = 2, .sortOrder = GR_SORT_UPPER_SKY, .lit = true, .technique = "medium", .passes = passes});

    const HGrTexture textures[] = {GrBuildColorTexture(0), GrBuildColorTexture(1)};
    // The two slots given here reappear unchanged, and in this order, as the shader's
    // chunkTransforms.
    const i32 slots[] = {4, 5};
    const Look look(GrMaterialCreateFromData(data, textures, slots, 0));
    EXPECT_TRUE(look.shader->IsBinary());
    EXPECT_EQ(look.draw.sort, GR_SORT_UPPER_SKY);
    EXPECT_EQ(look.draw.shaderFlags, u32{DDI_SHADER_CULL_CCW | DDI_SHADER_LIT | DDI_SHADER_BLENDS |
                                         DDI_SHADER_NEEDS_NORMALS | DDI_SHADER_NEEDS_TANGENT_FRAME});
    EXPECT_EQ(look.shader->chunkTransforms, (std::vector<i32>{4, 5}));
    EXPECT_EQ(look.passes.size(), 1u);  // a plain layer for a device without programs
    u32 bytes;
    // The second word of the chunk holds the number of bytes after it: in a chunk of 100 bytes it
    // reads 92. memcpy reads it whatever the alignment.
    std::memcpy(&bytes, &look.shader->chunk[4], 4);
    EXPECT_EQ(look.shader->chunk.size(), bytes + 8);

    // Whatever happens to the bytes, something is drawn.
    for (u32 i = 0; i < data.size(); ++i) {
        // A fresh copy each time, so that one byte alone is wrong, with all its bits turned over.
        std::vector<u8> damaged = data;
        damaged[i] ^= 0xFF;
        HandleClose(GrMaterialCreateFromData(damaged, textures, slots, 0));
        // The first i bytes of the file, from none at all to all but the last.
        HandleClose(GrMaterialCreateFromData({data.data(), i}, textures, slots, 0));
    }
    HandleClose(textures[0]);
    HandleClose(textures[1]);
}

TEST(Material, ConstantsHaveOneIndex) {
    // Asking for an unknown name registers it under the next free index, so nothing may register
    // between these two lines. Registering a known name again, even with another size, gives its
    // old index. An index out of range yields an empty string, not null.
    const u32 first = GrMatConstRegister("testFirst", 4);
    EXPECT_EQ(GrMatConstGetIndex("testSecond"), first + 1);
    EXPECT_EQ(GrMatConstRegister("testFirst", 2), first);
    EXPECT_STREQ(GrMatConstGetName(first), "testFirst");
    EXPECT_STREQ(GrMatConstGetName(10000), "");
}
