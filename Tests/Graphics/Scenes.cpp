/*
 * Builds a table of scenes whose resulting colour can be calculated by hand, and draws one of them
 * on request. Six builders append to the table once, at the first call of Scenes(); they work out
 * the expected colour in floating point and note the render states that the last draw should
 * leave. SceneDraw turns the rectangles of a scene into models and renders them in their given
 * order over a cleared background. The caller then reads a pixel and hands it to ExpectColor with
 * the scene's expected colour.
 */
#include "Graphics/Scenes.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Graphics/Ddi/DdiShaderInternal.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Platform/PlatD3d9.h"

// ---- Colours ----

Color operator*(const Color& x, const Color& y) {
    // Works on alpha as well, and does not clamp, so a result can lie outside 0 to 1 until Clamped
    // or ExpectColor brings it back.
    return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a};
}
Color operator*(const Color& x, f32 y) {
    return x * Color{y, y, y, y};
}
Color operator+(const Color& x, const Color& y) {
    return {x.r + y.r, x.g + y.g, x.b + y.b, x.a + y.a};
}
Color Inverse(const Color& x) {
    return {1 - x.r, 1 - x.g, 1 - x.b, 1 - x.a};
}
Color ColorFrom(GrColor color) {
    // The bytes are alpha, red, green and blue from the top: 0x60A05020 becomes red 160 / 255,
    // green 80 / 255, blue 32 / 255 and alpha 96 / 255, about 0.376.
    return Color{f32(color >> 16 & 0xFF), f32(color >> 8 & 0xFF), f32(color & 0xFF), f32(color >> 24)} * (1 / 255.0f);
}

void ExpectColor(GrColor pixel, const Color& expected, const char* what, f32 tolerance) {
    const Color found = ColorFrom(pixel);
    const f32 pairs[][2] = {{found.r, expected.r}, {found.g, expected.g}, {found.b, expected.b}};
    // The wanted value is clamped as a render target would do it, so the tables may hold plain
    // sums: red 0xA0 + 0x80 is 288 and is compared as 255. The tolerance counts in steps of 1 /
    // 255.
    for (const auto& [is, wanted] : pairs)
        EXPECT_NEAR(is * 255, std::clamp(wanted, 0.0f, 1.0f) * 255, tolerance) << what << ": 0x" << std::hex << pixel;
}

// ---- The table ----

namespace {

// For a result that is used in a further calculation, where clamping at the very end would come
// too late.
Color Clamped(const Color& x) {
    const auto clamp = [](f32 value) { return std::clamp(value, 0.0f, 1.0f); };
    return {clamp(x.r), clamp(x.g), clamp(x.b), clamp(x.a)};
}

constexpr GrColor RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;
// These are set when this file's statics are initialised. The builders read them, so Scenes() must
// not be called from a static initialiser of another file, which might run earlier.
const Color r = ColorFrom(RED), g = ColorFrom(GREEN), b = ColorFrom(BLUE), background = ColorFrom(SCENE_BACKGROUND);

// Numbered like the blend factors of Direct3D 9; 7 and 8, the two that use the destination's
// alpha, are skipped.
enum : u32 { ZERO = 1, ONE, SRC_COLOR, INV_SRC_COLOR, SRC_ALPHA, INV_SRC_ALPHA, DEST_COLOR = 9 };  // factors

// How a pass joins the picture under it. Alpha is 0x60.
void AddBlends(std::vector<Scene>* scenes) {
    constexpr GrColor color = 0x60A05020;
    const Color s = ColorFrom(color), d = background;
    // The position of a row is its operation's number, so rows must stay in that order. Row 7, for
    // example, gives red 160 * 0.376 + 128 * 0.624, about 140. In row 14 both factors contribute s
    // * d, which is how the doubled product comes about.
    const struct {
        Color expected;
        u32 source, dest;
    } rows[GR_TEXOPS] = {
        {s, ONE, ZERO},
        {d, ONE, ZERO},  // too little alpha
        {s, ONE, ZERO},
        {s + d, ONE, ONE},
        {s * s.a + d, SRC_ALPHA, ONE},
        {s + d * s.a, ONE, SRC_ALPHA},
        {s + d * Inverse(s), ONE, INV_SRC_COLOR},
        {s * s.a + d * (1 - s.a), SRC_ALPHA, INV_SRC_ALPHA},
        {s * (1 - s.a) + d * s.a, INV_SRC_ALPHA, SRC_ALPHA},
        {s * s + d * Inverse(s), SRC_COLOR, INV_SRC_COLOR},
        {s * Inverse(s) + d * s, INV_SRC_COLOR, SRC_COLOR},
        {s + d * (1 - s.a), ONE, INV_SRC_ALPHA},
        {s * (1 - s.a) + d, INV_SRC_ALPHA, ONE},
        {s * d, DEST_COLOR, ZERO},
        {s * d * 2, DEST_COLOR, SRC_COLOR},
        {d * Inverse(s), ZERO, INV_SRC_COLOR},
        {d, ZERO, ONE},
        {s, ONE, ZERO},
        {s, ONE, ZERO},
        {s * s.a + d, SRC_ALPHA, ONE},
        {s + d * s.a, ONE, SRC_ALPHA},
        {s * s.a + d * (1 - s.a), SRC_ALPHA, INV_SRC_ALPHA},
        {s * (1 - s.a) + d * s.a, INV_SRC_ALPHA, SRC_ALPHA},
        {{}, ZERO, ZERO},
    };
    // Blending is expected to be off for operation 0 alone. Other rows that simply replace the
    // picture still have it on, with the factors ONE and ZERO.
    for (u32 op = 0; op < GR_TEXOPS; ++op)
        scenes->push_back(
            {"blend " + std::to_string(op),
             {{{{color}}, op}},
             rows[op].expected,
             {{RS_ALPHA_BLEND, op != 0}, {RS_SRC_BLEND, rows[op].source}, {RS_DEST_BLEND, rows[op].dest}}});
}

// How a texture joins the one under it, in one pass: the colour shown as it is, the alpha by what it lets through.
void AddStageOps(std::vector<Scene>* scenes) {
    // The alphas differ, 0x60 and 0xC0, so a row that takes its alpha from the wrong layer gives
    // another colour.
    constexpr GrColor over = 0x60A05020, under = 0xC02090E0;
    const Color s = ColorFrom(over), d = ColorFrom(under), m = ColorFrom(SCENE_MODEL_COLOR);
    constexpr u32 FACTOR = 0x300, INVERSE = 0xC0, UNDER_INVERSE = 0x3000;
    // Several operations share one device operation and differ in their arguments: 13 and 15 both
    // modulate, 21 and 22 both blend by the lower alpha with the layers exchanged. For these the
    // expected colour is what tells them apart.
    const struct {
        const char* name;
        u32 op, arguments, deviceOp;
        Color expected;
    } rows[] = {
        {"take", 0, 0, STAGE_OP_SELECT_ARG1, s},
        {"add", 3, 0, STAGE_OP_ADD, s + d},
        {"multiply by alpha and add", 5, 0, STAGE_OP_MODULATE_ALPHA_ADD_COLOR, s + d * s.a},
        {"add smoothly", 6, 0, STAGE_OP_ADD_SMOOTH, s + d * Inverse(s)},
        {"blend", 7, 0, STAGE_OP_BLEND_TEXTURE_ALPHA, s * s.a + d * (1 - s.a)},
        {"blend multiplied colours", 11, 0, STAGE_OP_BLEND_TEXTURE_ALPHA_PM, s + d * (1 - s.a)},
        {"modulate", 13, 0, STAGE_OP_MODULATE, s * d},
        {"modulate twice", 14, 0, STAGE_OP_MODULATE_2X, s * d * 2},
        {"modulate inversely", 15, 0, STAGE_OP_MODULATE, Inverse(s) * d},
        {"leave", 16, 0, STAGE_OP_SELECT_ARG2, d},
        {"multiply by the other alpha and add", 19, 0, STAGE_OP_MODULATE_ALPHA_ADD_COLOR, d + s * d.a},
        {"blend by the other alpha", 21, 0, STAGE_OP_BLEND_CURRENT_ALPHA, s * d.a + d * (1 - d.a)},
        {"and the other way round", 22, 0, STAGE_OP_BLEND_CURRENT_ALPHA, d * d.a + s * (1 - d.a)},
        {"modulate by the model's colour", 13, FACTOR, STAGE_OP_MODULATE, s * m},
        {"an inverse texture", 3, INVERSE, STAGE_OP_ADD, Inverse(s) + d},
        {"over an inverse one", 13, UNDER_INVERSE, STAGE_OP_MODULATE, s * Inverse(d)},
    };
    // A row makes up to two scenes. The first applies the operation to the colour and shows it
    // without blending; the second applies it to the alpha, keeps the upper colour and blends with
    // the background, so that the alpha becomes visible.
    for (const auto& row : rows) {
        const u32 arguments = 0x3 | row.arguments;
        // A stage's result saturates before it is used for blending. For "add" the alpha is 0.376
        // + 0.753, about 1.129; unclamped, the second scene would expect a negative share of the
        // background instead of plain s.
        const Color expected = Clamped(row.expected);
        scenes->push_back({std::string("stage: ") + row.name,
                           {{{{under}, {over, row.op, 0, arguments}}}},
                           expected,
                           {{RS_ALPHA_BLEND, 0}},
                           {{TSS_COLOR_OP, row.deviceOp}, {TSS_ALPHA_OP, STAGE_OP_SELECT_ARG1}}});
        if (row.op == GR_TEXOP_FIRST_EFFECT) continue;  // of alpha it means the same, without arguments
        // The mask clears the lower bit of each argument pair and leaves the upper one: 0x300
        // becomes 0x200, 0xC0 becomes 0x80 and 0x3000 becomes 0x2000. The colour thus stays the
        // plain s that is expected here, while the alpha still follows the row. For "take" the
        // alpha is 0.376, which gives a red of about 140.
        scenes->push_back({std::string("alpha of a stage: ") + row.name,
                           {{{{under}, {over, 0, row.op, arguments & ~0x1140u}}, GR_TEXOP_BLEND}},
                           s * expected.a + background * (1 - expected.a),
                           {{RS_ALPHA_BLEND, 1}},
                           {{TSS_COLOR_OP, STAGE_OP_SELECT_ARG1}, {TSS_ALPHA_OP, row.deviceOp}}});
    }
}

// Rows come in pairs on either side of a limit: 0x80 passes "at least 0x80" and 0x7F does not.
// Functions 7 and 4 are greater-or-equal and less-or-equal, so the inverse test is written as "at
// most 0x7F". A rejected pixel leaves the background, a drawn one is plain red whatever its alpha,
// as nothing blends.
void AddAlphaTests(std::vector<Scene>* scenes) {
    const struct {
        const char* name;
        u32 op, flags, alpha;
        bool isDrawn;
        u32 function, reference;
    } rows[] = {
        {"half", GR_TEXOP_LOAD_ALPHA_TEST, 0, 0x80, true, 7, 0x80},
        {"less than half", GR_TEXOP_LOAD_ALPHA_TEST, 0, 0x7F, false, 7, 0x80},
        {"less than the higher limit", GR_TEXOP_LOAD_ALPHA_TEST, GR_TEXFLAG_ALPHA_TEST_HIGH, 0xBF, false, 7, 0xC0},
        {"the higher limit", GR_TEXOP_LOAD_ALPHA_TEST, GR_TEXFLAG_ALPHA_TEST_HIGH, 0xC0, true, 7, 0xC0},
        {"more than half, inversely", GR_TEXOP_LOAD_ALPHA_TEST2, 0, 0x80, false, 4, 0x7F},
        {"less than half, inversely", GR_TEXOP_LOAD_ALPHA_TEST2, 0, 0x7F, true, 4, 0x7F},
    };
    for (const auto& row : rows)
        scenes->push_back({std::string("alpha: ") + row.name,
                           {{{{row.alpha << 24 | 0xFF0000, 0, 0, 0x3, row.flags}}, row.op}},
                           row.isDrawn ? r : background,
                           {{RS_ALPHA_TEST, 1}, {RS_ALPHA_FUNC, row.function}, {RS_ALPHA_REF, row.reference}}});
}

// Red first, then green.
void AddDepths(std::vector<Scene>* scenes) {
    // The first rectangle lies at the default depth of 50. Depth function 4 is less-or-equal,
    // which is why the second wins at the same place. In the last row the red one is opaque but
    // drawn with a blending operation, which leaves no depth, so green shows although it is
    // farther away.
    const struct {
        const char* name;
        u32 firstFlags, firstOp, secondFlags;
        f32 secondDepth;
        bool isSecondSeen;
    } rows[] = {
        {"behind", 0, GR_TEXOP_LOAD, 0, 60, false},
        {"in front", 0, GR_TEXOP_LOAD, 0, 40, true},
        {"at the same place", 0, GR_TEXOP_LOAD, 0, 50, true},
        {"behind, without a test", 0, GR_TEXOP_LOAD, GR_MATERIAL_NO_DEPTH_TEST, 60, true},
        {"behind something that leaves no depth", GR_MATERIAL_NO_DEPTH_WRITE, GR_TEXOP_LOAD, 0, 60, true},
        {"behind something that blends", 0, GR_TEXOP_BLEND, 0, 60, true},
    };
    for (const auto& row : rows)
        scenes->push_back(
            {std::string("depth: ") + row.name,
             {{{{RED}}, row.firstOp, row.firstFlags}, {{{GREEN}}, GR_TEXOP_LOAD, row.secondFlags, row.secondDepth}},
             row.isSecondSeen ? g : r,
             {{PLAT_D3D_RS_DEPTH_TEST, !row.secondFlags}, {PLAT_D3D_RS_DEPTH_WRITE, 1}, {PLAT_D3D_RS_DEPTH_FUNC, 4}}});
    // Write mask 8 is alpha without red, green and blue, so the visible colour stays that of the
    // background.
    scenes->push_back({"alpha alone",
                       {{{{GREEN}}, GR_TEXOP_LOAD, GR_MATERIAL_ALPHA_ONLY}},
                       background,
                       {{PLAT_D3D_RS_COLOR_WRITES, 8}}});
}

void AddHaze(std::vector<Scene>* scenes) {
    // The share of haze is (depth - 30) / (70 - 30): none at 20, half at 50 and all at 90. The fog
    // colour depends on how the material joins the picture, since a hazed surface must fade to
    // whatever leaves the picture unchanged: black when adding, white when multiplying, and 0x7F
    // when multiplying twice, as 2 * 127 / 255 is nearly 1. The filter at 50 is halfway from red
    // to white, (1, 0.5, 0.5), and turns the background's 128, 64, 192 into 128, 32, 96.
    const struct {
        const char* name;
        f32 depth;
        u32 op, materialFlags;
        Color expected;
        std::vector<GrStateValue> states;
    } rows[] = {
        {"before it begins", 20, GR_TEXOP_LOAD, 0, r, {{PLAT_D3D_RS_FOG, 1}, {PLAT_D3D_RS_FOG_COLOR, BLUE}}},
        {"half way", 50, GR_TEXOP_LOAD, 0, r * 0.5f + b * 0.5f, {{PLAT_D3D_RS_FOG, 1}}},
        {"behind its end", 90, GR_TEXOP_LOAD, 0, b, {{PLAT_D3D_RS_FOG, 1}}},
        {"a material without it", 90, GR_TEXOP_LOAD, GR_MATERIAL_NO_HAZE, r, {{PLAT_D3D_RS_FOG, 0}}},
        {"a glow fades to nothing", 50, GR_TEXOP_ADD, 0, background + r * 0.5f, {{PLAT_D3D_RS_FOG_COLOR, 0}}},
        {"a filter fades to white",
         50,
         GR_TEXOP_MODULATE,
         0,
         background * Color{1, 0.5f, 0.5f},
         {{PLAT_D3D_RS_FOG_COLOR, 0xFFFFFFFF}}},
        {"a double one to grey", 90, GR_TEXOP_MODULATE_2X, 0, background, {{PLAT_D3D_RS_FOG_COLOR, 0xFF7F7F7F}}},
    };
    for (const auto& row : rows)
        scenes->push_back({std::string("haze: ") + row.name,
                           {{{{RED}}, row.op, row.materialFlags, row.depth}},
                           row.expected,
                           row.states,
                           {},
                           true});
}

// The first rectangle leaves 1 in the stencil buffer, if it is there.
void AddStencils(std::vector<Scene>* scenes) {
    // Both enumerations count from 1 in the order of Direct3D 9, and the loop below passes plain
    // numbers from 1 to 8 for either.
    enum : u32 { NEVER = 1, LESS, EQUAL, LESS_EQUAL, GREATER, NOT_EQUAL, GREATER_EQUAL, ALWAYS };
    enum : u32 { KEEP = 1, CLEAR, REPLACE, INCREMENT, DECREMENT, INVERT, INCREMENT_WRAP, DECREMENT_WRAP };
    // Giving states here makes MakeMaterial take its program path, the one that passes them on.
    const auto quad = [](GrColor color, u32 function, u32 op) {
        return SceneQuad{{{color}}, GR_TEXOP_LOAD, 0, 50, {{RS_STENCIL_PASS, op}, {RS_STENCIL_FUNC, function}}};
    };
    // Always passes, and raises the cleared stencil value from 0 to 1.
    const SceneQuad mark = quad(RED, ALWAYS, INCREMENT);
    // Takes the rectangles by value because the mark may be put in front of them. The reference to
    // the last one is fetched after that insertion, which could move the elements. Where green is
    // rejected, what remains is red if a rectangle was drawn before it, and the background
    // otherwise.
    const auto add = [&](const char* kind, u32 value, bool isMarked, std::vector<SceneQuad> quads, bool isSeen) {
        if (isMarked) quads.insert(quads.begin(), mark);
        const SceneQuad& last = quads.back();
        scenes->push_back({kind + std::to_string(value) + (isMarked ? " of a mark" : ""), quads,
                           isSeen             ? g
                           : quads.size() > 1 ? r
                                              : background,
                           last.programStates});
    };
    // 0 is compared with what is there.
    const bool isSeen[][2] = {{},           {false, false}, {false, true}, {true, false},
                              {true, true}, {false, false}, {false, true}, {true, false},
                              {true, true}};
    // Whether the value is other than 0 after the operation, without and with a mark. REPLACE
    // writes the reference, 0. DECREMENT stops at 0, while DECREMENT_WRAP turns 0 into the highest
    // value and 1 into 0. INVERT leaves something in both cases. Row 0 is a filler, as the
    // operations begin at 1.
    const bool leavesMark[][2] = {{},           {false, true},  {false, false}, {false, false},
                                  {true, true}, {false, false}, {true, true},   {true, true},
                                  {true, false}};
    for (u32 value = 1; value <= 8; ++value)
        for (bool isMarked : {false, true}) {
            // The function is tested directly by green, which is drawn or not.
            add("stencil function ", value, isMarked, {quad(GREEN, value, KEEP)}, isSeen[value][isMarked]);
            // The operation is tested indirectly: red always passes and applies it, then green
            // with LESS shows where 0 is less than the value left behind.
            add("stencil operation ", value, isMarked, {quad(RED, ALWAYS, value), quad(GREEN, LESS, KEEP)},
                leavesMark[value][isMarked]);
        }
}

// Has two ways to build the material, chosen by whether the rectangle has program states. The
// caller owns the handle that is returned and has to close it.
HGrMaterial MakeMaterial(const SceneQuad& quad) {
    const u32 count = static_cast<u32>(quad.stages.size());
    std::vector<HGrTexture> textures;
    std::vector<u32> colorOps, alphaOps, arguments, flags;
    for (const SceneStage& stage : quad.stages) {
        textures.push_back(GrBuildColorTexture(stage.color));
        colorOps.push_back(stage.colorOp);
        alphaOps.push_back(stage.alphaOp);
        arguments.push_back(stage.arguments);
        flags.push_back(stage.flags);
    }
    HGrMaterial material;
    // Without program states all stages go into a single pass. The vectors run in parallel, one
    // entry for each stage, so they must be filled together.
    if (quad.programStates.empty()) {
        const std::vector<i32> arrays(count, 0), transforms(count, -1);
        material = GrMaterialCreateStages(1, &quad.bufferOp, &count, count, arguments.data(), textures.data(),
                                          colorOps.data(), alphaOps.data(), flags.data(), arrays.data(),
                                          transforms.data(), quad.materialFlags, GR_SORT_PLAIN);
    } else {
        // The program samples the first texture and puts it out unchanged. The stage operations
        // and the buffer operation of the rectangle play no part on this path; its material flags
        // still do.
        const CGrProgramText program("ps_2_0\ntexld r0, t0, s0\nmov oC0, r0");
        const GrSamplerData samplers[] = {{0, {}}};
        const u32 coords[] = {0};
        const GrPassData pass = {
            .pixel = program.GetData(), .renderStates = quad.programStates, .samplers = samplers, .texCoords = coords};
        material = GrMaterialCreateFromData(GrMaterialBuildData({.textureCount = count, .passes = {&pass, 1}}),
                                            textures, {}, quad.materialFlags);
    }
    for (HGrTexture texture : textures)
        HandleClose(texture);
    return material;
}

}  // namespace

const std::vector<Scene>& Scenes() {
    // Built once, at the first call, and kept until the program ends, so references to the table
    // and its scenes stay valid. The order of the builders sets the order of the scenes.
    static const std::vector<Scene> s_scenes = [] {
        std::vector<Scene> scenes;
        for (const auto add : {AddBlends, AddStageOps, AddAlphaTests, AddDepths, AddHaze, AddStencils})
            add(&scenes);
        return scenes;
    }();
    return s_scenes;
}

void SceneDraw(const Scene& scene) {
    // Set for scenes without haze too, with zeros, so that the haze of a scene drawn earlier does
    // not carry over.
    GrDeviceSetHaze({}, scene.hasHaze ? BLUE : 0, scene.hasHaze ? 30 : 0, scene.hasHaze ? 70 : 0);
    std::vector<HGrModel> models;
    for (const SceneQuad& quad : scene.quads) {
        const HGrMaterial material = MakeMaterial(quad);
        models.push_back(GrBuildQuadModel({-1, -1, 1, 1}, quad.depth, GR_TEXTURE_MODE_PICTURE, material));
        HandleClose(material);
        // Shows just in the stage scenes whose arguments ask for the model's colour.
        GrModelSetColor(models.back(), SCENE_MODEL_COLOR);
        GrModelSetFrustum(models.back());
    }
    // The stencil scenes count on starting from 0, and the depth scenes on finding nothing in
    // front.
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH | GR_CLEAR_STENCIL, SCENE_BACKGROUND);
    // The scenes depend on which rectangle comes first, so the models must not be sorted.
    GrDeviceRender({}, models, GR_RENDER_KEEP_ORDER);
    for (HGrModel model : models)
        HandleClose(model);
}
