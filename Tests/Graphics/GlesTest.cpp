#include <SDL.h>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <pthread.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <set>
#include <thread>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Mem.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Event/OsInput.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrMaterialData.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrPerf.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Recorder.h"
#include "Graphics/Scenes.h"
#include "Image/GrImage.h"
#include "Platform/PlatGl.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindow.h"
#include "Platform/XServer.h"

// Their macros would get into the way of the headers above.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

// Pictures of the OpenGL ES 3 back end, drawn in memory and read back. Most scenes are rectangles of one colour, so
// that what has to come out can be worked out here.

namespace {

constexpr u32 SIDE = 16;
constexpr Rect4f WHOLE = {-1, -1, 1, 1}, LEFT_HALF = {-1, -1, 0, 1};

std::vector<std::string>* s_messages;
void KeepMessage(ELogSeverity severity, const char16_t* text) {
    char utf8[1024];
    StrToUtf8(utf8, text, sizeof utf8);
    if (severity >= LOG_ERROR) s_messages->push_back(utf8);
}

class Gles : public testing::Test {
protected:
    Gles() {
        unsetenv("DISPLAY");
        s_messages = &m_messages;
        LogSinkRegister(KeepMessage);
        m_device = GrDeviceCreate(GR_INTERFACE_GLES3);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, SIDE);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, SIDE);
        EXPECT_TRUE(GrDeviceValidate({}));
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, WHOLE, 100);
    }
    ~Gles() override {
        Clear();
        HandleClose(m_device);
        LogSinkUnregister(KeepMessage);
        // Neither a refused shader nor one with a warning.
        for (const std::string& message : m_messages)
            ADD_FAILURE() << message;
    }

    void Clear() {
        for (HGrModel model : m_models)
            HandleClose(model);
        m_models.clear();
    }
    // In the order of the calls; the material closes with its model.
    HGrModel Add(HGrMaterial material, const Rect4f& rect = WHOLE, f32 z = 50) {
        const HGrModel model = GrBuildQuadModel(rect, z, GR_TEXTURE_MODE_PICTURE, material);
        HandleClose(material);
        m_models.push_back(model);
        return model;
    }
    static HGrMaterial Layers(std::initializer_list<GrColor> colors, std::initializer_list<u32> ops,
                              u32 textureFlags = 0, u32 materialFlags = 0) {
        std::vector<HGrTexture> textures;
        for (GrColor color : colors)
            textures.push_back(GrBuildColorTexture(color));
        const std::vector<u32> flags(colors.size(), textureFlags);
        const HGrMaterial material = GrMaterialCreate(static_cast<u32>(colors.size()), textures.data(), ops.begin(),
                                                      flags.data(), nullptr, nullptr, materialFlags, GR_SORT_PLAIN);
        for (HGrTexture texture : textures)
            HandleClose(texture);
        return material;
    }
    std::vector<GrColor> Draw(GrColor background, u32 clearFlags = GR_CLEAR_COLOR | GR_CLEAR_DEPTH | GR_CLEAR_STENCIL) {
        for (HGrModel model : m_models)
            GrModelSetFrustum(model);
        GrDeviceClear({}, clearFlags, background);
        GrDeviceRender({}, m_models, GR_RENDER_KEEP_ORDER);
        Clear();
        std::vector<GrColor> pixels(SIDE * SIDE);
        EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, {SIDE, SIDE}, pixels.data()));
        return pixels;
    }
    GrColor DrawOne(GrColor background) { return Draw(background)[SIDE * SIDE / 2 + SIDE / 2]; }

    HGrDevice m_device;
    std::vector<HGrModel> m_models;
    std::vector<std::string> m_messages;
};

}  // namespace

TEST_F(Gles, ScenesLookAsWorkedOut) {
    for (const Scene& scene : Scenes()) {
        SceneDraw(scene);
        GrColor pixel;
        EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, {1, 1}, &pixel));
        ExpectColor(pixel, scene.expected, scene.name.c_str());
    }
}

TEST_F(Gles, LayersCombineAlikeInOnePassAndWithTheTarget) {
    using Blend = Color (*)(const Color& s, const Color& d);
    const struct {
        const char* name;
        u32 op;
        Blend blend;
    } rows[] = {
        {"load", GR_TEXOP_LOAD, [](auto& s, auto&) { return s; }},
        {"add", GR_TEXOP_ADD, [](auto& s, auto& d) { return s + d; }},
        {"add by alpha", GR_TEXOP_ADD_ALPHA, [](auto& s, auto& d) { return s * s.a + d; }},
        {"fade by alpha and add", 5, [](auto& s, auto& d) { return s + d * s.a; }},
        {"add smoothly", 6, [](auto& s, auto& d) { return s + d * Inverse(s); }},
        {"blend", GR_TEXOP_BLEND, [](auto& s, auto& d) { return s * s.a + d * (1 - s.a); }},
        {"blend inversely", GR_TEXOP_BLEND_INVERSE, [](auto& s, auto& d) { return s * (1 - s.a) + d * s.a; }},
        {"blend by colour", 9, [](auto& s, auto& d) { return s * s + d * Inverse(s); }},
        {"blend inversely by colour", 10, [](auto& s, auto& d) { return s * Inverse(s) + d * s; }},
        {"blend multiplied colours", 11, [](auto& s, auto& d) { return s + d * (1 - s.a); }},
        {"add inversely by alpha", 12, [](auto& s, auto& d) { return s * (1 - s.a) + d; }},
        {"modulate", GR_TEXOP_MODULATE, [](auto& s, auto& d) { return s * d; }},
        {"modulate twice", GR_TEXOP_MODULATE_2X, [](auto& s, auto& d) { return s * d * 2; }},
        {"modulate inversely", 15, [](auto& s, auto& d) { return d * Inverse(s); }},
    };
    constexpr GrColor under = 0xFF8040C0, over = 0x60A05020;
    for (const auto& row : rows) {
        const Color expected = row.blend(ColorFrom(over), ColorFrom(under));
        Add(Layers({over}, {row.op}));
        ExpectColor(DrawOne(under), expected, row.name);
        Add(Layers({under, over}, {GR_TEXOP_LOAD, row.op}));
        ExpectColor(DrawOne(0xFF00FF00), expected, row.name);
    }
}

TEST_F(Gles, ColorsOfModelsAndLightsJoinTheTexture) {
    constexpr GrColor texture = 0x80C08040, model = 0x806080A0, background = 0xFF204060;
    const Color t = ColorFrom(texture), m = ColorFrom(model), b = ColorFrom(background), light = {0.5f, 0.25f, 1};
    const Color ambient = {0.25f, 0.5f, 0};
    const HGrLight lamp = GrLightCreate(GR_LIGHT_DIRECTIONAL, {128, 64, 255}, 1);
    GrLightSetColor2(lamp, {64, 128, 0}, 1);
    GrLightSetDirection(lamp, {0, 0, 1}, false);  // straight onto the rectangles
    const struct {
        const char* name;
        u32 op, flags;
        Color expected;
    } rows[] = {
        {"model colour", GR_TEXOP_LOAD, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR, t * m},
        {"model colour twice", GR_TEXOP_LOAD, GR_TEXFLAG_MODULATE_2X_ARG | GR_TEXFLAG_MODEL_COLOR, t * m * 2},
        {"model colour added", GR_TEXOP_LOAD, GR_TEXFLAG_ADD_ARG | GR_TEXFLAG_MODEL_COLOR, t + m},
        {"model alpha", GR_TEXOP_BLEND, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA,
         t * (t.a * m.a) + b * (1 - t.a * m.a)},
        {"light", GR_TEXOP_LOAD, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR, t * (light + ambient)},
    };
    for (const auto& row : rows) {
        const HGrModel quad = Add(Layers({texture}, {row.op}, row.flags));
        GrModelSetColor(quad, model);
        ExpectColor(DrawOne(background), row.expected, row.name, 3);
    }
    HandleClose(lamp);
}

TEST_F(Gles, LitLayersCoverEachOtherInOneDraw) {
    constexpr GrColor under = 0xFF8040C0, over = 0x60A05020, model = 0xFF406080;
    const Color u = ColorFrom(under), o = ColorFrom(over), m = ColorFrom(model);
    const f32 alpha = o.a * 2;
    const u32 before = GrPerfGetCounter(GR_COUNTER_DRAW_CALLS, GR_PERIOD_START);
    const HGrModel quad = Add(
        Layers({under, over}, {GR_TEXOP_LOAD, GR_TEXOP_BLEND}, GR_TEXFLAG_MODULATE_2X_ARG | GR_TEXFLAG_MODEL_COLOR));
    GrModelSetColor(quad, model);
    ExpectColor(DrawOne(0xFF00FF00), o * m * 2 * alpha + u * m * 2 * (1 - alpha), "clothes over skin", 3);
    EXPECT_EQ(GrPerfGetCounter(GR_COUNTER_DRAW_CALLS, GR_PERIOD_START) - before, 1u);
}

TEST_F(Gles, LaterPassesMayLieNearer) {
    const CRecordFilter filter(GR_INTERFACE_GLES3, [](GrCommand& record) {
        if (record.id == DDI_CMD_SET_SHADER)
            static_cast<DdiCmdSetShader&>(record).flags |= DDI_SHADER_DEPTH_BIAS | DDI_SHADER_LATER_PASS_DEPTH_EQUAL;
    });
    const u32 bufferOps[] = {GR_TEXOP_ADD, GR_TEXOP_ADD}, counts[] = {1, 1}, args[] = {0x3, 0x3}, zeros[2] = {};
    const i32 arrays[] = {0, 0}, transforms[] = {-1, -1};
    const HGrTexture textures[] = {GrBuildColorTexture(0xFFFF0000), GrBuildColorTexture(0xFF0000FF)};
    for (u32 passes : {1, 2}) {
        Add(GrMaterialCreateStages(passes, bufferOps, counts, passes, args, textures, zeros, zeros, zeros, arrays,
                                   transforms, 0, GR_SORT_PLAIN));
        Add(Layers({0xFF00FF00}, {GR_TEXOP_LOAD}));
        ExpectColor(DrawOne(0), passes == 1 ? Color{0, 1, 0} : Color{1, 0, 1}, "something else at the same place");
    }
    for (HGrTexture texture : textures)
        HandleClose(texture);
}

// ---- Programs ----

namespace {

constexpr u32 PS_1_1 = 0xFFFF0101, PS_2_0 = 0xFFFF0200, PS_3_0 = 0xFFFF0300, VS_1_1 = 0xFFFE0101, END = 0x0000FFFF;

constexpr u32 Register(u32 type, u32 number) {
    return 0x80000000 | (type & 7) << 28 | (type & 0x18) << 8 | number;
}
constexpr u32 To(u32 type, u32 number, u32 mask = 0xF) {
    return Register(type, number) | mask << 16;
}
constexpr u32 From(u32 type, u32 number) {
    return Register(type, number) | 0xE40000;
}
constexpr u32 Bits(f32 value) {
    return std::bit_cast<u32>(value);
}

constexpr u32 SHOW_CONSTANT[] = {PS_2_0, 0x02000001, To(8, 0), From(2, 0), END};  // mov oC0, c0
constexpr GrProgramConst TINT[] = {{"testTint"}};

HGrMaterial Program(const GrPassData& pass, HGrTexture texture = {}) {
    const std::vector<u8> data = GrMaterialBuildData({.textureCount = texture ? 1u : 0u, .passes = {&pass, 1}});
    return GrMaterialCreateFromData(data, {&texture, texture ? 1u : 0u}, {}, 0);
}

}  // namespace

TEST_F(Gles, TheStencilBufferKeepsMarks) {
    const u32 tint = GrMatConstGetIndex("testTint");
    enum { KEEP = 1, INCREMENT = 4, LESS = 2, STENCIL_PASS = 55, STENCIL_FUNC = 56 };
    const GrStateValue marking[] = {{STENCIL_PASS, INCREMENT}}, marked[] = {{STENCIL_FUNC, LESS}};
    const auto show = [&](std::span<const GrStateValue> states, const Rect4f& rect, const Coord4f& color) {
        GrModelSetSubmodelParam(Add(Program({.pixel = {SHOW_CONSTANT, TINT}, .renderStates = states}), rect), 0, tint,
                                color);
    };
    show(marking, LEFT_HALF, {1, 0, 0, 1});
    show(marked, WHOLE, {0, 1, 0, 1});
    std::vector<GrColor> pixels = Draw(0xFF0000FF);
    ExpectColor(pixels[0], {0, 1, 0}, "marked");
    ExpectColor(pixels[SIDE - 1], {0, 0, 1}, "not marked");
    // A clear takes the marks away, and so does whatever else is drawn there.
    show(marked, WHOLE, {0, 1, 0, 1});
    ExpectColor(Draw(0xFF0000FF)[0], {0, 0, 1}, "cleared");
    show(marking, WHOLE, {1, 0, 0, 1});
    Add(Layers({0xFFFF00FF}, {GR_TEXOP_LOAD}), LEFT_HALF);
    show(marked, WHOLE, {0, 1, 0, 1});
    pixels = Draw(0xFF0000FF);
    ExpectColor(pixels[0], {1, 0, 1}, "drawn over");
    ExpectColor(pixels[SIDE - 1], {0, 1, 0}, "still marked");
}

TEST_F(Gles, ProgramsAreTranslated) {
    constexpr GrColor texel = 0xFF4080C0;
    const Color t = ColorFrom(texel), tint = {0.25f, 0.5f, 0.75f};
    // Each leaves its result in r0 (version 1) or moves it to oC0.
    enum { R = 0, V = 1, C = 2, T = 3, O = 8, S = 10, B = 14, F = 17 };
    const struct {
        const char* name;
        std::vector<u32> tokens;
        Color expected;
    } rows[] = {
        {"tex, mul", {PS_1_1, 0x42, To(T, 0), 5, To(R, 0), From(T, 0), From(C, 0), END}, t * tint},
        {"saturated and doubled",
         {PS_1_1, 0x42, To(T, 0), 2, To(R, 0) | 0x1100000, From(T, 0), From(C, 0), END},
         (t + tint) * 2},
        {"complement", {PS_1_1, 1, To(R, 0), From(C, 0) | 0x6000000, END}, Inverse(tint)},
        {"def, lrp",
         {PS_1_1, 0x51, To(C, 1), Bits(0.25f), Bits(0.25f), Bits(0.25f), Bits(1), 0x42, To(T, 0), 18, To(R, 0),
          From(C, 1), From(T, 0), From(C, 0), END},
         t * 0.25f + tint * 0.75f},
        {"texld, dp3",
         {PS_2_0, 0x200001F, 0x80000000, To(T, 0, 3), 0x200001F, 0x90000000, To(S, 0), 0x3000042, To(R, 0), From(T, 0),
          From(S, 0), 0x3000008, To(R, 0), From(R, 0), From(C, 0), 0x2000001, To(O, 0), From(R, 0), END},
         Color{1, 1, 1} * (t.r * tint.r + t.g * tint.g + t.b * tint.b)},
        {"cmp",
         {PS_2_0, 0x5000051, To(C, 1), Bits(-1), Bits(0), Bits(1), Bits(0), 0x4000058, To(R, 0), From(C, 1), From(C, 0),
          From(C, 1), 0x2000001, To(O, 0), From(R, 0), END},
         {0, tint.g, tint.b}},
        {"ifc, else",
         {PS_2_0, 0x5000051, To(C, 1), Bits(0), Bits(1), Bits(0), Bits(1), 0x2010029, From(C, 1), From(C, 0), 0x2000001,
          To(O, 0), From(C, 1), 0x2A, 0x2000001, To(O, 0), From(C, 0), 0x2B, END},
         tint},
        {"rep",
         {PS_2_0,   0x5000030,   To(7, 0),   3,       0,         0,         0,          0x5000051,
          To(C, 1), Bits(0.25f), Bits(0),    Bits(0), Bits(1),   0x1000026, From(7, 0), 0x3000002,
          To(R, 1), From(R, 1),  From(C, 1), 0x27,    0x2000001, To(O, 0),  From(R, 1), END},
         {0.75f, 0, 0}},
        {"if not, the side that is seen",
         {PS_3_0, 0x200002F, To(B, 0), 0, 0x200001F, 0x80000000, To(F, 1), 0x1000028, From(B, 0) | 0xD000000, 0x2000001,
          To(O, 0), From(F, 1), 0x2B, END},
         {1, 1, 1}},
    };
    GrDeviceSetMaterialConstant({}, GrMatConstGetIndex("testTint"), {tint.r, tint.g, tint.b, 1});
    const HGrTexture texture = GrBuildColorTexture(texel);
    const GrSamplerData samplers[] = {{0, {}}};
    const u32 coords[] = {0};
    for (const auto& row : rows) {
        Add(Program({.pixel = {row.tokens, TINT}, .samplers = samplers, .texCoords = coords}, texture));
        ExpectColor(DrawOne(0), row.expected, row.name);
    }
    HandleClose(texture);
}

TEST_F(Gles, VertexProgramsPlaceAndColorVertices) {
    // The left half of the picture, in the colour that the device has for the constant.
    const u32 vertex[] = {VS_1_1,     0x1F,        0x80000000, To(1, 0),
                          0x51,       To(2, 9),    Bits(0.5f), Bits(1),
                          Bits(1),    Bits(1),     20,         To(0, 0),
                          From(1, 0), From(2, 0),                                           // m4x4 r0, v0, c0
                          2,          To(0, 0, 1), From(0, 0), Register(2, 9) | 0x1550000,  // add r0.x, r0, -c9.y
                          1,          To(4, 0),    From(0, 0),                              // mov oPos, r0
                          1,          To(5, 0),    From(2, 4), END};                        // mov oD0, c4
    const GrProgramConst constants[] = {{"grWorldViewProj", 0, 4}, {"testTint", 4}};
    const u32 pixel[] = {PS_1_1, 1, To(0, 0), From(1, 0), END};
    GrDeviceSetMaterialConstant({}, GrMatConstGetIndex("testTint"), {0, 1, 1, 1});
    Add(Program({.pixel = {pixel, {}}, .vertex = {vertex, constants}}));
    const std::vector<GrColor> pixels = Draw(0xFFFF0000);
    ExpectColor(pixels[SIDE / 2 - 1], {0, 1, 1}, "left");
    ExpectColor(pixels[SIDE / 2], {1, 0, 0}, "right");
}

TEST_F(Gles, CoordinatesHaveAllTheirComponents) {
    // Only the first two come with the vertices. The others are 0 and 1, which is the lower left corner.
    constexpr u32 TEXTURE_SIDE = 5;
    GrColor pixels[TEXTURE_SIDE * TEXTURE_SIDE];
    std::fill(std::begin(pixels), std::end(pixels), 0xFFFF0000);
    pixels[TEXTURE_SIDE * (TEXTURE_SIDE - 1)] = 0xFF00FF00;
    u8* level = reinterpret_cast<u8*>(pixels);
    const HGrTexture texture = GrTextureCreate({&level, GR_FORMAT_ARGB8888, {TEXTURE_SIDE, TEXTURE_SIDE}, 1, 0});
    const CGrProgramText program("ps_2_0\ntexld r0, t0.zwzw, s0\nmov oC0, r0");
    constexpr GrStateValue clamped[] = {{1, 3}, {2, 3}};
    const u32 coords[] = {0};
    for (const bool isClamped : {false, true}) {
        const GrSamplerData samplers[] = {{0, std::span(clamped).first(isClamped ? 2 : 0)}};
        Add(Program({.pixel = program.GetData(), .samplers = samplers, .texCoords = coords}, texture));
        ExpectColor(DrawOne(0), isClamped ? Color{0, 1, 0} : Color{1, 0, 0}, isClamped ? "held" : "wrapped");
    }
    HandleClose(texture);
}

TEST_F(Gles, ForeignProgramsAreRefusedNotBelieved) {
    const HGrTexture texture = GrBuildColorTexture(0xFF00FF00);
    const GrSamplerData samplers[] = {{0, {}}};
    const GrPassData pass = {.pixel = {SHOW_CONSTANT, TINT}, .samplers = samplers};
    const std::vector<u8> sound = GrMaterialBuildData({.textureCount = 1, .passes = {&pass, 1}});
    const auto find = [&](u32 word) {
        for (std::size_t i = 0; i + 4 <= sound.size(); ++i)
            if (!std::memcmp(&sound[i], &word, 4)) return i;
        return sound.size();
    };
    const std::size_t tokens = find(PS_2_0), program = find(0x44414853);  // "SHAD"
    const struct {
        const char* name;
        std::size_t at;
        u32 word;
        Color expected;  // the texture, or what shows that the driver got no program
    } rows[] = {
        {"more tokens than there are", program + 8, 0x40000000, {0, 1, 0}},
        {"fewer tokens than there are", program + 8, 3, {0, 1, 0}},
        {"a table outside the file", program + 12, 0x7FFFFFF0, {0, 1, 0}},
        {"a constant of no registers", find(0x10000), 0, {0, 1, 0}},
        {"an unknown instruction", tokens + 4, 0x02000001 + 200, {1, 0, 1}},
        {"an instruction that runs into the end", tokens + 12, END, {1, 0, 1}},
        {"an unknown constant", tokens + 12, From(2, 77), {1, 0, 1}},
        {"an unknown coordinate", tokens + 12, From(3, 40), {1, 0, 1}},
    };
    for (const auto& row : rows) {
        std::vector<u8> data = sound;
        std::memcpy(&data[row.at], &row.word, sizeof row.word);
        Add(GrMaterialCreateFromData(data, {&texture, 1}, {}, 0));
        m_messages.clear();
        ExpectColor(DrawOne(0), row.expected, row.name);
        EXPECT_FALSE(m_messages.empty()) << row.name;
    }
    m_messages.clear();
    HandleClose(texture);
}

// ---- Textures and targets ----

namespace {

// Four by four, each texel with its column in red and its row in green.
HGrTexture Grid(u32 flags = 0) {
    GrColor pixels[16];
    for (u32 i = 0; i < 16; ++i)
        pixels[i] = GrColorMake(i % 4 * 80, i / 4 * 80, 0);
    u8* level = reinterpret_cast<u8*>(pixels);
    return GrTextureCreate({&level, GR_FORMAT_ARGB8888, {4, 4}, 1, flags});
}

}  // namespace

TEST_F(Gles, TexturesStandUprightAlsoWhenTheyWereDrawn) {
    const HGrTexture grid = Grid();
    const HGrTexture target = GrTextureCreateRenderTarget({SIDE, SIDE}, false);
    const u32 op = GR_TEXOP_LOAD;
    const auto show = [&](HGrTexture texture) {
        Add(GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN));
    };
    const auto expectGrid = [&](const std::vector<GrColor>& pixels, const char* what) {
        for (const Coord2u at : {Coord2u{0, 0}, Coord2u{3, 0}, Coord2u{0, 3}, Coord2u{2, 1}})
            ExpectColor(pixels[(at.y * 4 + 2) * SIDE + at.x * 4 + 2], Color{at.x * 80 / 255.0f, at.y * 80 / 255.0f, 0},
                        what, 45);
    };
    show(grid);
    expectGrid(Draw(0), "grid");
    GrDeviceSetRenderTarget({}, target, true);
    show(grid);
    expectGrid(Draw(0), "as it is in the target");
    GrDeviceSetRenderTarget({}, {}, true);
    show(target);
    expectGrid(Draw(0), "target");
    // The same by way of the back buffer.
    const HGrTexture copy = GrTextureCreateRenderTarget({SIDE, SIDE}, false);
    GrDeviceFlush({});
    GrDeviceCopyBackBuffer({}, copy);
    EXPECT_TRUE(GrDeviceFlush({}));
    show(copy);
    expectGrid(Draw(0), "copy");
    const HGrTexture small = GrTextureCreateRenderTarget({4, 4}, false);
    GrDeviceCopyBackBuffer({}, small);
    EXPECT_FALSE(GrDeviceFlush({}));
    for (HGrTexture texture : {grid, target, copy, small})
        HandleClose(texture);
}

TEST_F(Gles, ASceneInATextureHidesWhatIsDrawnOverItsPicture) {
    const HGrTexture target = GrTextureCreateRenderTarget({SIDE, SIDE}, false);
    Add(Layers({0xFF000000}, {GR_TEXOP_LOAD}), WHOLE, 10);
    Draw(0);
    GrDeviceSetRenderTarget({}, target, true);
    Add(Layers({0xFFFF0000}, {GR_TEXOP_LOAD}), LEFT_HALF, 50);
    Draw(0xFF0000FF);
    GrDeviceSetRenderTarget({}, {}, true);
    const u32 op = GR_TEXOP_LOAD;
    Add(GrMaterialCreate(1, &target, &op, nullptr, nullptr, nullptr, GR_MATERIAL_FULL_SCREEN_PASS, GR_SORT_PLAIN));
    Add(Layers({0xFF00FF00}, {GR_TEXOP_LOAD}), {-1, 0, 1, 1}, 60);
    const std::vector<GrColor> pixels = Draw(0, GR_CLEAR_COLOR);
    ExpectColor(pixels[0], {1, 0, 0}, "hidden");
    ExpectColor(pixels[SIDE - 1], {0, 1, 0}, "beside it");
    ExpectColor(pixels[SIDE * SIDE - 1], {0, 0, 1}, "background");
    Add(Layers({0xFF00FF00}, {GR_TEXOP_LOAD}), WHOLE, 60);
    ExpectColor(Draw(0)[0], {0, 1, 0}, "after the depth was cleared");
    HandleClose(target);
}

TEST_F(Gles, CubesShowTheFaceThatADirectionMeets) {
    GrColor texels[6][16];
    u8* levels[6];
    u8** faces[6];
    for (u32 face = 0; face < 6; ++face) {
        std::fill_n(texels[face], 16, 0xFF000000 | 40 * face);
        levels[face] = reinterpret_cast<u8*>(texels[face]);
        faces[face] = &levels[face];
    }
    const HGrTextureCube cube = GrTextureCubeCreate({faces, GR_FORMAT_ARGB8888, {4, 4}, 1, 0});
    constexpr Coord3f directions[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    const GrSamplerData samplers[] = {{0, {}}};
    // dcl_cube s0; texld r0, c0, s0; mov oC0, r0
    const u32 look[] = {PS_2_0,     0x200001F,   0x98000000, To(10, 0), 0x3000042,  To(0, 0),
                        From(2, 0), From(10, 0), 0x2000001,  To(8, 0),  From(0, 0), END};
    for (u32 face = 0; face < 6; ++face) {
        const Coord3f& d = directions[face];
        GrDeviceSetMaterialConstant({}, GrMatConstGetIndex("testTint"), {d.x, d.y, d.z, 0});
        Add(Program({.pixel = {look, TINT}, .samplers = samplers}, cube));
        ExpectColor(DrawOne(0), {0, 0, f32(face) * 40 / 255}, "face");
    }
    HandleClose(cube);
}

TEST_F(Gles, AClearStaysInsideTheViewport) {
    Draw(0xFFFF0000);
    GrDeviceSetViewport({}, {0.5f, 0, 1, 0.5f});
    const std::vector<GrColor> pixels = Draw(0xFF00FF00);
    ExpectColor(pixels[0], {1, 0, 0}, "upper left");
    ExpectColor(pixels[SIDE * SIDE - 1], {0, 1, 0}, "lower right");
    ExpectColor(pixels[SIDE - 1], {1, 0, 0}, "upper right");
}

TEST_F(Gles, ChangedPartsOfATextureArrive) {
    const HGrTexture texture = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {SIDE, SIDE}, 0, 0);
    const HGrTexture patch = GrBuildColorTexture(0xFF00FF00);
    const u32 op = GR_TEXOP_LOAD;
    const auto draw = [&] {
        Add(GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN));
        return Draw(0);
    };
    ExpectColor(draw()[0], {0, 0, 0}, "empty");
    GrTextureCopy(texture, {4, 8}, patch, 0);
    GrDeviceEndFrame({});
    const std::vector<GrColor> pixels = draw();
    for (u32 i = 0; i < pixels.size(); ++i) {
        const u32 x = i % SIDE, y = i / SIDE;
        const bool isInside = x >= 4 && x < 8 && y >= 8 && y < 12;
        ExpectColor(pixels[i], {0, isInside ? 1.0f : 0.0f, 0}, "patch");
    }
    HandleClose(texture);
    HandleClose(patch);
}

TEST_F(Gles, TexturesHaveAllTheirLevelsAtAnySize) {
    for (const Coord2u& dims : {Coord2u{6, 6}, {48, 20}, {1, 3}, {5, 5}}) {
        u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, dims);
        std::fill_n(reinterpret_cast<GrColor*>(bits[0]), dims.x * dims.y, 0xFF00FF00);
        GrImageBuildMips(bits, nullptr, GR_FORMAT_ARGB8888, dims.x, dims.y, 1, 0, 0);
        const HGrTexture texture = GrTextureCreate({bits, GR_FORMAT_ARGB8888, dims, 0, GR_TEXTURE_TRANSFER_OWNERSHIP});
        const u32 op = GR_TEXOP_LOAD;
        Add(GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN));
        ExpectColor(DrawOne(0), {0, 1, 0}, "texture");
        HandleClose(texture);
    }
}

TEST_F(Gles, OneTextureServesManyWays) {
    // Red and green in the upper row, blue and white below.
    constexpr GrColor texels[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF};
    GrColor pixels[64];
    for (u32 i = 0; i < 64; ++i)
        pixels[i] = texels[i / 32 * 2 + i / 4 % 2];
    u8* level = reinterpret_cast<u8*>(pixels);
    const HGrTexture texture = GrTextureCreate({&level, GR_FORMAT_ARGB8888, {8, 8}, 1, 0});
    const struct {
        const char* name;
        u32 flags;
        Coord3f offset;
        Color expected;  // in the middle of the upper left quarter
    } rows[] = {
        {"as it is", 0, {}, {1, 0, 0}},
        {"moved", GR_TEXFLAG_TRANSFORM, {0.5f, 0, 0}, {0, 1, 0}},
        {"moved out, wrapped", GR_TEXFLAG_TRANSFORM, {1, 0.5f, 0}, {0, 0, 1}},
        {"moved out, held at the edge", GR_TEXFLAG_TRANSFORM | GR_TEXFLAG_CLAMP_U, {1, 0.5f, 0}, {1, 1, 1}},
    };
    for (const auto& row : rows) {
        const u32 op = GR_TEXOP_LOAD;
        const HGrModel quad = Add(GrMaterialCreate(1, &texture, &op, &row.flags, nullptr, nullptr, 0, GR_SORT_PLAIN));
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        GrTransformTranslate(GR_TRANSFORM_TEXTURE, row.offset);
        GrModelSetTextureTransform(quad, 0);
        ExpectColor(Draw(0)[SIDE / 4 * SIDE + SIDE / 4], row.expected, row.name);
    }
    HandleClose(texture);
}

TEST_F(Gles, AStageMovesTheCoordinatesOfTheNext) {
    constexpr u16 RIGHT = 127, DOWN = 127 << 8;  // as far as a texel can point
    GrColor pixels[64];                          // red and green in the upper row, blue and white below
    for (u32 i = 0; i < 64; ++i)
        pixels[i] = std::array{0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF}[i / 32 * 2 + i / 4 % 2];
    u8* level = reinterpret_cast<u8*>(pixels);
    const HGrTexture picture = GrTextureCreate({&level, GR_FORMAT_ARGB8888, {8, 8}, 1, 0});
    const u32 bufferOp = GR_TEXOP_LOAD, count = 2, args[] = {0x3, 0x3}, flags[2] = {};
    const u32 colorOps[] = {GR_TEXOP_PERTURB, GR_TEXOP_LOAD}, alphaOps[] = {GR_TEXOP_FIRST_EFFECT, GR_TEXOP_LOAD};
    const i32 arrays[] = {0, 0}, transforms[] = {0, -1};
    const struct {
        const char* name;
        u16 texel;
        Color expected;  // in the middle of the upper left quarter
    } rows[] = {{"still", 0, {1, 0, 0}}, {"to the right", RIGHT, {0, 1, 0}}, {"down", DOWN, {0, 0, 1}}};
    for (const auto& row : rows) {
        u16 texels[16];
        std::fill_n(texels, 16, row.texel);
        level = reinterpret_cast<u8*>(texels);
        const HGrTexture textures[] = {GrTextureCreate({&level, GR_FORMAT_VU88, {4, 4}, 1, 0}), picture};
        const HGrModel quad = Add(GrMaterialCreateStages(1, &bufferOp, &count, 2, args, textures, colorOps, alphaOps,
                                                         flags, arrays, transforms, 0, GR_SORT_PLAIN));
        HandleClose(textures[0]);
        GrTransformLoadIdentity(GR_TRANSFORM_BUMP);
        GrTransformScale(GR_TRANSFORM_BUMP, 0.5f);
        GrModelSetBumpTransform(quad, 0);
        ExpectColor(Draw(0)[SIDE / 4 * SIDE + SIDE / 4], row.expected, row.name);
    }
    HandleClose(picture);
}

TEST_F(Gles, ATextureThatDoesNotFitIsNotDrawn) {
    const HGrTexture huge = GrTextureCreateRenderTarget({100000, 100000}, false);
    GrDeviceSetRenderTarget({}, huge, true);
    EXPECT_FALSE(GrDeviceFlush({}));
    GrDeviceSetRenderTarget({}, {}, true);
    const u32 op = GR_TEXOP_ADD;
    Add(GrMaterialCreate(1, &huge, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN));
    ExpectColor(DrawOne(0xFF0000FF), {0, 0, 1}, "nothing added");
    EXPECT_EQ(m_messages.size(), 1u);
    m_messages.clear();
    HandleClose(huge);
}

// ---- Geometry ----

TEST_F(Gles, GroupsOfVerticesMoveByTheirOwnTransforms) {
    struct Vertex {
        Coord3f position;
        u32 group;
    };
    // Each group is a narrow upright strip at the left edge; its transform moves it to its own column. More groups
    // than a vertex program has room for are moved by the processor.
    for (const u32 groupCount : {SIDE, 100u}) {
        std::vector<Vertex> vertices;
        std::vector<u16> indices;
        std::vector<u32> transforms(groupCount);
        for (u32 group = 0; group < groupCount; ++group) {
            transforms[group] = group;
            const u16 first = static_cast<u16>(vertices.size());
            for (const Coord2f corner : {Coord2f{-1, -1}, {-1, 1}, {-1 + 2.0f / SIDE, 1}, {-1 + 2.0f / SIDE, -1}})
                vertices.push_back({{corner.x, corner.y, 50}, group});
            for (const u16 corner : {0, 1, 2, 0, 2, 3})
                indices.push_back(static_cast<u16>(first + corner));
        }
        const HGrGeoset geoset = GrGeosetCreateGrouped(
            static_cast<u32>(vertices.size()), GR_FVF_POSITION | GR_FVF_GROUP, vertices.data(),
            static_cast<u32>(indices.size()), indices.data(), groupCount, nullptr, groupCount, transforms.data());
        const HGrMaterial material = Layers({0xFFFF0000}, {GR_TEXOP_LOAD});
        m_models.push_back(GrModelCreate(1, &geoset, &material));
        HandleClose(geoset);
        HandleClose(material);
        for (u32 group = 0; group < groupCount; ++group) {
            GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
            const u32 column = std::min(group, SIDE - 1) / 2 * 2;  // every second column stays free
            GrTransformTranslate(GR_TRANSFORM_WORLD, {static_cast<f32>(column) * 2 / SIDE, 0, 0});
            GrModelSetTransform(m_models[0], group);
        }
        const std::vector<GrColor> pixels = Draw(0xFF0000FF);
        for (u32 x = 0; x < SIDE; ++x)
            ExpectColor(pixels[x], x % 2 ? Color{0, 0, 1} : Color{1, 0, 0}, "column");
    }
}

TEST_F(Gles, DynamicGeometryIsReadForEveryDraw) {
    struct Vertex {
        Coord3f position;
        GrColor color;
    };
    const HGrDynaset dynaset = GrDynasetCreate(GR_FVF_POSITION | GR_FVF_DIFFUSE);
    const HGrMaterial material = Layers({0xFFFFFFFF}, {GR_TEXOP_LOAD}, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR);
    for (const GrColor color : {0xFFFF0000, 0xFF00FF00}) {
        const Vertex corners[] = {{{-1, -1, 50}, color}, {{-1, 3, 50}, color}, {{3, -1, 50}, color}};
        std::memcpy(GrDynasetLockVertices(dynaset, 3), corners, sizeof corners);
        GrDynasetUnlockVertices(dynaset, {-1, -1, 50}, {3, 3, 50});
        m_models.push_back(GrModelCreate(1, &dynaset, &material));
        ExpectColor(DrawOne(0), ColorFrom(color), "triangle without indices");
        GrDeviceEndFrame({});
    }
    HandleClose(dynaset);
    HandleClose(material);
}

TEST_F(Gles, AMirrorShowsOnlyWhatIsBeforeIt) {
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, MATH_PI / 2, 1000, 1, GR_PERSPECTIVE_WIDTH);
    // Everything nearer than 20 is cut off, and the rest hides each other as usual.
    const Coord4f plane = {0, 0, 1, -20};
    GrDeviceSetClipPlanes({}, {&plane, 1});
    Add(Layers({0xFFFF0000}, {GR_TEXOP_LOAD}), {-10, -10, 10, 10}, 10);
    Add(Layers({0xFF00FF00}, {GR_TEXOP_LOAD}), {-100, -100, 0, 100}, 100);
    Add(Layers({0xFFFFFF00}, {GR_TEXOP_LOAD}), {-900, -900, 900, 900}, 900);
    const std::vector<GrColor> pixels = Draw(0xFF0000FF);
    ExpectColor(pixels[0], {0, 1, 0}, "left");
    ExpectColor(pixels[SIDE - 1], {1, 1, 0}, "right");
    GrDeviceSetClipPlanes({}, {});
    Add(Layers({0xFFFF0000}, {GR_TEXOP_LOAD}), {-10, -10, 10, 10}, 10);
    ExpectColor(DrawOne(0), {1, 0, 0}, "without the mirror");
}

TEST_F(Gles, TrianglesAreSortedFromFarToNear) {
    // The near one comes first in the geoset, and both blend.
    constexpr Coord3f corners[] = {{-1, -1, 20}, {-1, 3, 20}, {3, -1, 20}, {-1, -1, 80}, {-1, 3, 80}, {3, -1, 80}};
    struct Vertex {
        Coord3f position;
        GrColor color;
    };
    Vertex vertices[6];
    for (u32 i = 0; i < 6; ++i)
        vertices[i] = {corners[i], i < 3 ? 0x8000FF00 : 0xFFFF0000};
    constexpr u16 indices[] = {0, 1, 2, 3, 4, 5};
    const HGrGeoset geoset = GrGeosetCreate(6, GR_FVF_POSITION | GR_FVF_DIFFUSE, vertices, 6, indices);
    for (const u32 sort : {GR_MATERIAL_SORT_MIN, GR_MATERIAL_SORT_SUM, GR_MATERIAL_SORT_MAX}) {
        const HGrMaterial material =
            Layers({0xFFFFFFFF}, {GR_TEXOP_BLEND},
                   GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA, sort);
        m_models.push_back(GrModelCreate(1, &geoset, &material));
        HandleClose(material);
        ExpectColor(DrawOne(0), {0.5f, 0.5f, 0}, "green over red");
    }
    HandleClose(geoset);
}

TEST_F(Gles, GeometryComesAndGoes) {
    // Each geoset fills one pixel and is large enough that a buffer of the device holds only some. Buffers fill up,
    // empty and are packed again meanwhile.
    constexpr u32 CELLS = SIDE * SIDE, VERTICES = 300;
    HGrModel cells[CELLS] = {};
    GrColor colors[CELLS] = {};
    const HGrMaterial material =
        Layers({0xFFFFFFFF}, {GR_TEXOP_LOAD}, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR);
    CRandom random(1);
    const std::vector<u16> indices = {0, 1, 2, 0, 2, 3};
    for (u32 frame = 0; frame < 12; ++frame) {
        for (u32 i = 0; i < CELLS; ++i) {
            if (random.Range(0, 2)) continue;
            HandleCloseSafe(std::exchange(cells[i], {}));
            if (frame % 4 == 3 || random.Range(0, 1)) continue;
            std::vector<Coord3f> vertices(VERTICES);
            const f32 x = -1 + f32(i % SIDE) * 2 / SIDE, y = 1 - f32(i / SIDE) * 2 / SIDE, size = 2.0f / SIDE;
            const Coord3f corners[] = {{x, y - size, 50}, {x, y, 50}, {x + size, y, 50}, {x + size, y - size, 50}};
            std::copy(std::begin(corners), std::end(corners), vertices.begin());
            const HGrGeoset geoset = GrGeosetCreate(VERTICES, GR_FVF_POSITION, vertices.data(), 6, indices.data());
            cells[i] = GrModelCreate(1, &geoset, &material);
            HandleClose(geoset);
            colors[i] = 0xFF000000 | random.NextInt() % 0xFFFFFF;
            GrModelSetColor(cells[i], colors[i]);
        }
        for (HGrModel cell : cells)
            if (cell) m_models.push_back(HandleDuplicate(cell));
        const std::vector<GrColor> pixels = Draw(0);
        u32 wrong = 0;
        for (u32 i = 0; i < CELLS; ++i)
            wrong += (pixels[i] & 0xFFFFFF) != (cells[i] ? colors[i] & 0xFFFFFF : 0);
        EXPECT_EQ(wrong, 0u) << "frame " << frame;
        GrDeviceEndFrame({});
    }
    for (HGrModel cell : cells)
        HandleCloseSafe(cell);
    HandleClose(material);
}

TEST_F(Gles, GeneratedProgramsLightVertices) {
    // The rectangles face the eye; their normals point at it.
    const Color lamp = {0.5f, 0.25f, 0.75f}, ambient = {0.125f, 0.25f, 0};
    const HGrLight light = GrLightCreate(GR_LIGHT_DIRECTIONAL, {128, 64, 191}, 1);
    GrLightSetColor2(light, {32, 64, 0}, 1);
    GrLightSetDirection(light, {0, 0.6f, 0.8f}, false);
    const HGrLight bulb = GrLightCreate(GR_LIGHT_OMNI, {255, 0, 0}, 1);
    GrLightSetPosition(bulb, {0, 0, 10}, false);
    GrLightDisable(bulb);
    enum { DIFFUSE = 1, DUAL = 2, EYE = 4, WRAP = 8, HALF = 16 };
    const struct {
        const char* name;
        u32 flags, output;
        f32 bulbRange;
        Color expected;
    } rows[] = {
        {"plain", DIFFUSE, 0, 0, ambient + lamp * 0.8f},
        {"half", DIFFUSE | HALF, 0, 0, (ambient + lamp * 0.8f) * 0.5f},
        {"round the edge", DIFFUSE | WRAP, 0, 0, ambient + lamp * 0.81f},
        {"the first light alone", DIFFUSE | DUAL, 0, 0, lamp * 0.8f},
        {"the others", DIFFUSE | DUAL, 1, 0, ambient},
        {"a point light 40 away", DIFFUSE, 0, 64, ambient + lamp * 0.8f + Color{2.0f / 40, 0, 0}},
        {"out of its reach", DIFFUSE, 0, 32, ambient + lamp * 0.8f},
    };
    for (const auto& row : rows) {
        if (row.bulbRange) {
            GrLightEnable(bulb);
            GrLightSetRange(bulb, 0, row.bulbRange);
        }
        const u32 pixel[] = {PS_1_1, 1, To(0, 0), From(1, row.output), END};
        const GrPassData pass = {.pixel = {pixel, {}}, .generatorFlags = row.flags};
        const std::vector<u8> data = GrMaterialBuildData({.lit = true, .passes = {&pass, 1}});
        Add(GrMaterialCreateFromData(data, {}, {}, 0));
        ExpectColor(DrawOne(0), row.expected, row.name, 3);
    }
    HandleClose(light);
    HandleClose(bulb);
}

TEST_F(Gles, HazeCanBeAWall) {
    GrDeviceSetHaze({}, 0xFF0000FF, 50, 50);
    for (const f32 depth : {40.0f, 60.0f}) {
        Add(Layers({0xFFFF0000}, {GR_TEXOP_LOAD}), WHOLE, depth);
        ExpectColor(DrawOne(0), depth < 50 ? Color{1, 0, 0} : Color{0, 0, 1}, "before and behind it");
    }
}

// ---- The device ----

TEST_F(Gles, TheInputMethodIsSwitchedWithTheOtherCommands) {
    const auto takesText = [] {
        GrDeviceFlush({});
        bool isSwitched = false;
        for (OsInputEvent event; OsInputGetEvent(&event); MemFree(event.data))
            isSwitched |= event.type == OS_INPUT_IME_STATE;
        return isSwitched;
    };
    EXPECT_FALSE(takesText());
    GrDeviceImeCommand({}, GR_IME_ON);
    EXPECT_TRUE(takesText());
    for (const u32 command : {GR_IME_CLOSE_CANDIDATES, GR_IME_CANCEL, GR_IME_COMPLETE, GR_IME_OFF})
        GrDeviceImeCommand({}, command);
    EXPECT_FALSE(takesText());
}

TEST_F(Gles, ALostDeviceComesBackWithAllThatItHeld) {
    const HGrTexture grid = Grid();
    const u32 op = GR_TEXOP_LOAD;
    const auto draw = [&] {
        Add(GrMaterialCreate(1, &grid, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN));
        return Draw(0);
    };
    const auto resize = [](u32 width) {
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, width);
        EXPECT_TRUE(GrDeviceValidate({}));
    };
    const std::vector<GrColor> before = draw();
    for (const bool isNoticedLate : {false, true}) {
        const u32 resets = GrDeviceGetResetCount({});
        if (isNoticedLate) {
            eglDestroyContext(eglGetCurrentDisplay(), eglGetCurrentContext());
            resize(SIDE * 2);
            resize(SIDE);
        } else {
            eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
            GrDeviceEndFrame({});
        }
        EXPECT_EQ(GrDeviceGetResetCount({}), resets + 1);
        EXPECT_EQ(m_messages.size(), 1u);
        m_messages.clear();
        EXPECT_EQ(draw(), before);
    }
    HandleClose(grid);
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they watch these functions themselves

namespace {

// Conditions by which threads are just telling others. On a busy machine that takes them long now and then.
struct Telling {
    std::mutex lock;
    std::multiset<const pthread_cond_t*> conditions;
    bool isSlow = false;
    u32 count = 0;
    u32 destroyed = 0;
};
Telling& GetTelling() {
    static Telling& telling = *new Telling;
    return telling;
}

template <class F>
F* FindNext(F*, const char* name) {
    return reinterpret_cast<F*>(dlvsym(RTLD_NEXT, name, "GLIBC_2.3.2"));
}

}  // namespace

// The driver calls these in place of the library's.
extern "C" int pthread_cond_broadcast(pthread_cond_t* condition) noexcept {
    static const auto next = FindNext(pthread_cond_broadcast, "pthread_cond_broadcast");
    Telling& telling = GetTelling();
    std::unique_lock hold(telling.lock);
    constexpr u32 SLOW_ONES = 7;
    if (telling.isSlow && ++telling.count % SLOW_ONES == 0) {
        const auto place = telling.conditions.insert(condition);
        hold.unlock();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        hold.lock();
        telling.conditions.erase(place);
    }
    hold.unlock();
    return next(condition);
}
extern "C" int pthread_cond_destroy(pthread_cond_t* condition) noexcept {
    static const auto next = FindNext(pthread_cond_destroy, "pthread_cond_destroy");
    Telling& telling = GetTelling();
    const std::scoped_lock hold(telling.lock);
    telling.destroyed += static_cast<u32>(telling.conditions.count(condition));
    return next(condition);
}

TEST_F(Gles, WhoPaintsMayBeSlowToSaySo) {
    const HGrTexture targets[] = {GrTextureCreateRenderTarget({SIDE, SIDE}, false),
                                  GrTextureCreateRenderTarget({SIDE, SIDE}, false)};
    const auto setSlow = [](bool isSlow) {
        const std::scoped_lock hold(GetTelling().lock);
        GetTelling().isSlow = isSlow;
    };
    setSlow(true);
    for (u32 i = 0; i < 200; ++i) {
        GrDeviceSetRenderTarget({}, targets[i % 2], false);
        GrDeviceClear({}, GR_CLEAR_COLOR, 0xFF000000 + i);
        GrDeviceFlush({});
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    GrDeviceSetRenderTarget({}, {}, true);
    Draw(0);
    setSlow(false);
    EXPECT_EQ(GetTelling().destroyed, 0u) << "memory that the driver's threads still write to";
    for (const HGrTexture target : targets)
        HandleClose(target);
}

#endif

TEST(GlesDevice, AnswersQuestionsOfAnyThreadWhileThereIsNone) {
    unsetenv("DISPLAY");
    const auto ask = [] {
        u32 flags = 0, videoMemory = 0, unused;
        EXPECT_TRUE(GrDeviceGetAdapterInfo(GR_INTERFACE_GLES3, 0, {}, &flags, &videoMemory));
        EXPECT_EQ(flags, 0x07B3C1F1u);
        EXPECT_EQ(videoMemory, 64u << 20);
        EXPECT_FALSE(GrDeviceEnumMode(GR_INTERFACE_GLES3, 0, 0, &unused, &unused, &unused, &unused));
    };
    std::thread(ask).join();
    ask();
    EXPECT_EQ(GrDeviceChooseInterface(), u32{GR_INTERFACE_GLES3});
    EXPECT_FALSE(GrDeviceCreate(GR_INTERFACE_GLES3, 1));  // there is one adapter
    std::thread(ask).join();
    const HGrDevice device = GrDeviceCreate();
    EXPECT_TRUE(GrDeviceValidate({}));
    EXPECT_GT(GrDeviceGetMetric({}, GR_METRIC_WIDTH), 0u);
    HandleClose(device);
    std::thread(ask).join();
}

// ---- On the screen ----

namespace {

class GlesWindow : public testing::Test {
protected:
    static void SetUpTestSuite() { s_server.emplace(); }  // one for all: the driver keeps its connection
    static void TearDownTestSuite() { s_server.reset(); }

private:
    static inline std::optional<CXServer> s_server;
};

}  // namespace

TEST_F(GlesWindow, ShowsWhatIsDrawn) {
    const HGrDevice device = GrDeviceCreate();
    ASSERT_TRUE(device);
    const auto getPixel = [](const Coord2u& at) {  // as the X server shows it
        const PlatNativeWindow native = PlatWindowGetNative(static_cast<PlatWindow*>(GrDeviceGetWindow({})));
        XImage* image = XGetImage(static_cast<Display*>(native.display), native.window, static_cast<i32>(at.x),
                                  static_cast<i32>(at.y), 1, 1, AllPlanes, ZPixmap);
        const GrColor pixel = image ? 0xFF000000 | static_cast<GrColor>(XGetPixel(image, 0, 0) & 0xFFFFFF) : 0;
        if (image) XDestroyImage(image);
        return pixel;
    };
    constexpr GrColor color = 0xFF336699;
    for (const Coord2u dims : {Coord2u{200, 100}, Coord2u{SIDE, SIDE}}) {
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, dims.x);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, dims.y);
        EXPECT_TRUE(GrDeviceValidate({}));
        bool isShown = false;  // the new size may take a few frames
        for (u32 frame = 0; frame < 200 && !isShown; ++frame) {
            GrDeviceClear({}, GR_CLEAR_COLOR, color);
            GrDeviceEndFrame({});
            isShown = getPixel({}) == color && getPixel({dims.x - 1, dims.y - 1}) == color;
        }
        EXPECT_TRUE(isShown) << dims.x;
    }
    for (u32 i = 0; i < GR_TRANSFORMS; ++i)
        GrTransformLoadIdentity(static_cast<EGrTransform>(i));
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, WHOLE, 100);
    // Pictures reach the server by another way than the questions for them: each scene takes the place of a plain one.
    const auto waitUntil = [&](bool isPlain) {
        GrDeviceEndFrame({});
        GrColor pixel = getPixel({});
        for (u32 i = 0; i < 5000 && (pixel == color) != isPlain; ++i, pixel = getPixel({}))
            PlatSleep(1);
        return pixel;
    };
    for (const Scene& scene : Scenes()) {
        GrDeviceClear({}, GR_CLEAR_COLOR, color);
        waitUntil(true);
        SceneDraw(scene);
        ExpectColor(waitUntil(false), scene.expected, scene.name.c_str());
    }
    HandleClose(device);
}

TEST_F(GlesWindow, WhoDragsItsEdgeNeedsNoMoreMemory) {
    const HGrDevice device = GrDeviceCreate();
    ASSERT_TRUE(device);
    const auto resize = [](u32 width) {
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, width);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, 800);
        EXPECT_TRUE(GrDeviceValidate({}));
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0);
        GrDeviceEndFrame({});
        const struct mallinfo2 info = mallinfo2();
        return (info.uordblks + info.hblkhd) >> 20;
    };
    const std::size_t before = resize(1000);
    for (u32 width = 1001; width < 1030; ++width)
        resize(width);
    EXPECT_LT(resize(1030), before + 20) << "MiB";
    HandleClose(device);
}

TEST_F(GlesWindow, StaysOnTheDisplayToWhichItIsMoved) {
    const HGrDevice device = GrDeviceCreate();
    ASSERT_TRUE(device);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, 200);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, 100);
    EXPECT_TRUE(GrDeviceValidate({}));
    bool quit;
    while (PlatWindowPump(false, &quit)) {
    }
    EXPECT_TRUE(GrDeviceValidate({}));
    PlatWindow* const window = static_cast<PlatWindow*>(GrDeviceGetWindow({}));

    // SDL tells the display first, and then the move that led there.
    SDL_Event event{};
    event.window = {SDL_WINDOWEVENT, 0, 1, SDL_WINDOWEVENT_DISPLAY_CHANGED, 0, 0, 0, 1, 0};
    SDL_PushEvent(&event);
    const Rect4i place = {500, 300, 700, 400};
    PlatWindowSetRect(window, place);  // as the window manager does
    while (PlatWindowPump(false, &quit))
        EXPECT_EQ(PlatWindowGetRect(window), place);
    EXPECT_TRUE(GrDeviceValidate({}));
    EXPECT_EQ(PlatWindowGetRect(window), place);
    HandleClose(device);
}
