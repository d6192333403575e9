/*
 * Sends Gr calls through the Direct3D 9 back end into a CD3d9Double and compares what the double
 * kept, such as draws with their states, present parameters and shader constants, with what was
 * expected. A fixture test first sets what the card can do or which calls fail, then makes the
 * device with Start, sends a frame with Draw and takes the device down with Stop before the next
 * row of a table. That order matters because the back end decides on formats, passes and programs
 * by what the double reports. The tests at the end need no device: they check vertex layouts, the
 * table of driver faults and the adapter queries directly.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cstdlib>

#include "Graphics/D3d9Double.h"
#include "Graphics/Dx9/DxContextInternal.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrMaterialData.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrPerf.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Recorder.h"
#include "Graphics/Scenes.h"
#include "Image/ImgFormat.h"
#include "Platform/PlatWindow.h"

// The Direct3D 9 back end in front of a stand-in: the calls and states that scenes lead to.

namespace {

// Puts four 16-bit parts into one number, the most significant first, so that plain comparison
// orders versions: 6.14.10.5664 becomes 0x0006000E000A1620, which is less than any 9.x.
constexpr u64 Version(u64 a, u64 b, u64 c, u64 d) {
    return a << 48 | b << 32 | c << 16 | d;
}

constexpr u32 SIDE = 16;
// Start builds the projection from the same rectangle, so a quad of this size covers the whole
// target.
constexpr Rect4f WHOLE = {-1, -1, 1, 1};

// Holds the double, the default device and the models to draw. The destructor's body calls Stop
// while the members still exist, so the device is closed before the double that it talks to.
class Dx9 : public testing::Test {
protected:
    // DISPLAY names the server that X programs open their windows on; without it the tests don't
    // depend on a desktop.
    Dx9() { unsetenv("DISPLAY"); }
    ~Dx9() override { Stop(); }
    // Can be called again after a test has stopped by itself: the model list is then empty and
    // m_device is an empty handle, so the destructor has nothing left to close.
    void Stop() {
        Clear();
        HandleCloseSafe(m_device);
        m_device = {};
    }
    // Returns what the validation says, so a card that refuses every CreateDevice shows up here as
    // false. The device handle is kept even then, and a later GrDeviceValidate can try again.
    bool Start() {
        m_device = GrDeviceCreate(GR_INTERFACE_DX9);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, SIDE);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, SIDE);
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        // Has to follow the loop, which would otherwise put the identity back in place of this
        // projection.
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, WHOLE, 100);
        return GrDeviceValidate({});
    }
    void Clear() {
        for (HGrModel model : m_models)
            HandleClose(model);
        m_models.clear();
    }
    // Makes a quad over the whole target with a material of one layer and leaves it in m_models,
    // which owns the returned handle until Clear. The handles of texture and material can be
    // closed at once because the material and the model keep what they use.
    HGrModel Add(u32 op, u32 textureFlags = 0, u32 materialFlags = 0, GrColor color = 0xFFFFFFFF) {
        const HGrTexture texture = GrBuildColorTexture(color);
        const HGrMaterial material =
            GrMaterialCreate(1, &texture, &op, &textureFlags, nullptr, nullptr, materialFlags, GR_SORT_PLAIN);
        HandleClose(texture);
        const HGrModel model = GrBuildQuadModel(WHOLE, 50, GR_TEXTURE_MODE_PICTURE, material);
        HandleClose(material);
        m_models.push_back(model);
        return model;
    }
    // Empties the log first, so that checks afterwards see this frame alone. It flushes but
    // doesn't present; a test that needs the end of the frame calls GrDeviceEndFrame itself.
    void Draw() {
        m_d3d.m_calls.clear();
        m_d3d.m_draws.clear();
        for (HGrModel model : m_models)
            GrModelSetFrustum(model);
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF102030);
        // Keeping the order lets m_draws be compared with m_models by index.
        GrDeviceRender({}, m_models, GR_RENDER_KEEP_ORDER);
        GrDeviceFlush({});
    }

    CD3d9Double m_d3d;
    HGrDevice m_device;
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST_F(Dx9, ScenesBecomeStates) {
    ASSERT_TRUE(Start());
    for (const Scene& scene : Scenes()) {
        SCOPED_TRACE(scene.name);
        m_d3d.m_draws.clear();
        SceneDraw(scene);
        GrDeviceFlush({});
        // One draw for each quad, so the last draw and the last quad below belong together.
        ASSERT_EQ(m_d3d.m_draws.size(), scene.quads.size());
        // Not const because operator[] of a map adds missing keys: a state that was never set
        // reads as 0 and is compared like any other.
        CD3d9Double::DrawCall& draw = m_d3d.m_draws.back();
        const SceneQuad& quad = scene.quads.back();
        const std::size_t stages = quad.stages.size();
        EXPECT_EQ(draw.primitives, 2u);
        EXPECT_FALSE(draw.vertexShader.empty());
        EXPECT_EQ(draw.pixelShader.empty(), quad.programStates.empty());  // without a program the stages draw
        EXPECT_TRUE(m_d3d.m_vertexShader.empty());                        // nothing stays set
        for (const GrStateValue& state : scene.renderStates)
            EXPECT_EQ(draw.renderStates[state.state], state.value) << "render state " << state.state;
        // A scene's stage states are those of its last quad's last stage. The check after the loop
        // looks one stage further, so a quad may have at most 7 of the 8 stages.
        for (const GrStateValue& state : scene.stageStates)
            EXPECT_EQ(draw.stageStates[stages - 1][state.state], state.value) << "stage state " << state.state;
        // Direct3D stops at the first disabled stage; without this one, stages left over from an
        // earlier quad would go on blending.
        EXPECT_EQ(draw.stageStates[stages][TSS_COLOR_OP], STAGE_OP_DISABLE);
    }
}

// The back end tries pure hardware, hardware and then software vertices with D24S8, and the same
// three with D16. The number of refusals therefore tells which attempt succeeds: after 3, the
// first one with D16.
TEST_F(Dx9, ADeviceIsMadeAsWellAsTheCardAllows) {
    const struct {
        u32 refusals, processing;
        EPlatD3dFormat depth;
    } rows[] = {
        {0, PLAT_D3D_HARDWARE_VERTICES | PLAT_D3D_PURE_DEVICE, PLAT_D3D_FORMAT_D24S8},
        {1, PLAT_D3D_HARDWARE_VERTICES, PLAT_D3D_FORMAT_D24S8},
        {2, PLAT_D3D_SOFTWARE_VERTICES, PLAT_D3D_FORMAT_D24S8},
        {3, PLAT_D3D_HARDWARE_VERTICES | PLAT_D3D_PURE_DEVICE, PLAT_D3D_FORMAT_D16},
    };
    for (const auto& row : rows) {
        m_d3d.Answer("CreateDevice", PLAT_D3D_FAILED, row.refusals);
        EXPECT_TRUE(Start());
        EXPECT_EQ(m_d3d.m_processing, row.processing);
        EXPECT_EQ(m_d3d.m_present.depthFormat, row.depth);
        const bool hasStencil = GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_STENCIL;
        // D16 has no stencil bits, so the capability must go when the depth format falls back.
        EXPECT_EQ(hasStencil, row.depth == PLAT_D3D_FORMAT_D24S8);
        Stop();
    }
    // Three kinds of vertex processing times two depth formats: every attempt fails.
    m_d3d.Answer("CreateDevice", PLAT_D3D_FAILED, 6);
    EXPECT_FALSE(Start());
    Add(GR_TEXOP_LOAD);
    // Drawing without a device is allowed and leads to no draw.
    Draw();
    EXPECT_TRUE(m_d3d.m_draws.empty());
    // The six refusals are used up, so this attempt succeeds, with the size that Start had set.
    EXPECT_TRUE(GrDeviceValidate({}));
    EXPECT_EQ(m_d3d.m_present.backBuffer.width, SIDE);
    Draw();
    EXPECT_EQ(m_d3d.m_draws.size(), 1u);
}

// A lost Direct3D 9 device must be reset, and render targets don't survive that, so the back end
// has to release and remake them while the handle here stays the same.
TEST_F(Dx9, ALostDeviceComesBackWithAllThatItHeld) {
    ASSERT_TRUE(Start());
    const u32 resets = GrDeviceGetResetCount({});
    const HGrTexture target = GrTextureCreateRenderTarget({SIDE, SIDE}, false);
    // Goes through the texture and back, so a draw arrives only if both targets work.
    const auto drawInto = [&] {
        GrDeviceSetRenderTarget({}, target, true);
        GrDeviceClear({}, GR_CLEAR_COLOR, 0xFF0000FF);
        GrDeviceSetRenderTarget({}, {}, true);
        Draw();
    };
    Add(GR_TEXOP_LOAD);
    drawInto();
    EXPECT_EQ(m_d3d.m_draws.size(), 1u);
    m_d3d.Answer("Present", PLAT_D3D_DEVICE_LOST);
    // Present reports the loss once; this keeps the device lost for as long as the test needs.
    m_d3d.Answer("TestCooperativeLevel", PLAT_D3D_DEVICE_LOST, 1000);
    GrDeviceEndFrame({});
    drawInto();
    EXPECT_TRUE(m_d3d.m_draws.empty());
    EXPECT_EQ(GrDeviceGetResetCount({}), resets);
    // Until then commands are skipped, which is no failure; but there is nothing to read.
    GrDeviceClear({}, GR_CLEAR_COLOR, 0);
    EXPECT_TRUE(GrDeviceFlush({}));
    GrColor pixel;
    EXPECT_FALSE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, {1, 1}, &pixel));
    // Takes the place of the losses still to come, and the next commands find a device that can be
    // reset.
    m_d3d.Answer("TestCooperativeLevel", PLAT_D3D_OK);
    drawInto();
    EXPECT_EQ(m_d3d.m_draws.size(), 1u);
    EXPECT_EQ(GrDeviceGetResetCount({}), resets + 1);
    HandleClose(target);
}

TEST_F(Dx9, AnErrorInTheDriverEndsTheFrame) {
    ASSERT_TRUE(Start());
    Add(GR_TEXOP_LOAD);
    Add(GR_TEXOP_BLEND);
    // Fails the first of two draws. One draw is in the log for this frame; after its end both
    // models are drawn again, with the same device.
    m_d3d.Answer("DrawIndexed", PLAT_D3D_DRIVER_ERROR);
    Draw();
    EXPECT_EQ(m_d3d.m_draws.size(), 1u);
    GrDeviceEndFrame({});
    Draw();
    EXPECT_EQ(m_d3d.m_draws.size(), 2u);
}

TEST_F(Dx9, AnotherScreenNeedsAnotherDevice) {
    ASSERT_TRUE(Start());
    const u32 resets = GrDeviceGetResetCount({});
    // The window handles the message during this call, so the reset is counted before any
    // validation or frame.
    PlatWindowSend(static_cast<PlatWindow*>(GrDeviceGetWindow({})), PLAT_MSG_DISPLAYCHANGE, 0, 0);
    EXPECT_EQ(GrDeviceGetResetCount({}), resets + 1);
}

TEST_F(Dx9, PicturesAreReadFromEveryTarget) {
    constexpr GrColor color = 0xFF204060;
    for (u32 antialias : {0, 1}) {
        ASSERT_TRUE(Start());
        // The device already exists, so the setting takes effect with the validation below. The
        // double offers 2 and 4 samples, and antialiasing of 1 leads to 2.
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_ANTIALIAS, antialias);
        ASSERT_TRUE(GrDeviceValidate({}));
        EXPECT_EQ(m_d3d.m_present.backBuffer.samples.type, antialias ? 2u : 0u);
        const HGrTexture target = GrTextureCreateRenderTarget({SIDE, SIDE}, false);
        // Reads the target that is set at the time, which is the back buffer first and the texture
        // later. A back buffer with samples can't be copied to memory directly in Direct3D 9 and
        // has to be resolved first.
        const auto read = [&] {
            std::vector<GrColor> pixels(SIDE * SIDE);
            EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, {SIDE, SIDE}, pixels.data()));
            return pixels;
        };
        GrDeviceClear({}, GR_CLEAR_COLOR, color);
        EXPECT_EQ(read(), std::vector<GrColor>(SIDE * SIDE, color));
        GrDeviceCopyBackBuffer({}, target);
        GrDeviceSetRenderTarget({}, target, true);
        EXPECT_EQ(read(), std::vector<GrColor>(SIDE * SIDE, color));
        // Only inside the viewport, which is told from below.
        GrDeviceSetViewport({}, {0, 0, 1, 0.5f});
        // Pixels are read from the top row down. Of 16 rows the viewport covers the lower 8, so
        // the first pixel keeps its colour and the last one is cleared.
        GrDeviceClear({}, GR_CLEAR_COLOR, 0);
        EXPECT_EQ(read().front(), color);
        EXPECT_EQ(read().back(), 0u);
        GrDeviceSetRenderTarget({}, {}, true);
        HandleClose(target);
        Stop();
    }
}

// The rows build on each other. The back buffer's depth is enough for 16; 64 needs a new surface,
// which 32 then shares; a target without depth only has it unset; 128 is larger than the 64 kept
// so far and needs another.
TEST_F(Dx9, LargeTargetsHaveADepthOfTheirOwn) {
    ASSERT_TRUE(Start());
    const struct {
        u32 side;
        bool hasDepth;
        u32 created, removed;
    } rows[] = {{SIDE, true, 0, 0}, {64, true, 1, 0}, {32, true, 0, 0}, {64, false, 0, 1}, {128, true, 1, 0}};
    for (const auto& row : rows) {
        const HGrTexture target = GrTextureCreateRenderTarget({row.side, row.side}, !row.hasDepth);
        // Cleared after the texture is made, so the counts cover only the switch of target.
        m_d3d.m_calls.clear();
        GrDeviceSetRenderTarget({}, target, row.hasDepth);
        EXPECT_TRUE(GrDeviceFlush({}));
        EXPECT_EQ(m_d3d.Count("CreateDepthSurface"), row.created) << row.side;
        EXPECT_EQ(m_d3d.Count("SetNoDepthSurface"), row.removed) << row.side;
        GrDeviceSetRenderTarget({}, {}, true);
        GrDeviceFlush({});
        HandleClose(target);
    }
}

TEST_F(Dx9, ProgramsNeedACardThatRunsThem) {
    const CGrProgramText tint(R"(
        ps_2_0
        texld r0, t0, s0
        mul r0, r0, testTint
        mov oC0, r0)");
    const GrSamplerData samplers[] = {{0, {}}};
    const u32 coords[] = {0};
    const GrPassData pass = {.pixel = tint.GetData(), .samplers = samplers, .texCoords = coords};
    const std::vector<u8> data = GrMaterialBuildData({.textureCount = 1, .passes = {&pass, 1}});
    const HGrTexture texture = GrBuildColorTexture(0xFFFFFFFF);
    // These are the Direct3D version tokens of ps_2_0 and ps_1_4. The program needs 2.0, so on the
    // second card the quad is still drawn, but by the stages.
    for (u32 version : {0xFFFF0200, 0xFFFF0104}) {
        m_d3d.m_caps.pixelShader = version;
        ASSERT_TRUE(Start());
        // The constant is set by name on the device, not on the material; it must end up in the
        // register that the program text chose for testTint.
        GrDeviceSetMaterialConstant({}, GrMatConstGetIndex("testTint"), {0.25f, 0.5f, 0.75f, 1});
        const HGrMaterial material = GrMaterialCreateFromData(data, {&texture, 1}, {}, 0);
        m_models.push_back(GrBuildQuadModel(WHOLE, 50, GR_TEXTURE_MODE_PICTURE, material));
        HandleClose(material);
        Draw();
        if (version == 0xFFFF0200) {
            EXPECT_EQ(m_d3d.m_draws[0].pixelShader,
                      std::vector<u32>(tint.GetData().tokens.begin(), tint.GetData().tokens.end()));
            EXPECT_EQ(m_d3d.m_pixelConsts[tint.GetData().constants[0].firstRegister].y, 0.5f);
        } else {
            EXPECT_TRUE(m_d3d.m_draws[0].pixelShader.empty());
        }
        Stop();
    }
    // Both rounds use this texture, so it can't be closed inside the loop.
    HandleClose(texture);
}

// Four textures take 16/3 MiB of the 4 there are. Without its largest level, 1 MiB, a texture
// takes 1/3: with one reduced the sum is 13/3, still too much, and with two it is 10/3, which
// fits. Hence two LODs of 1.
TEST_F(Dx9, TexturesLoseDetailWhenTheMemoryIsFull) {
    m_d3d.m_dedicatedMemory = 4 << 20;
    for (bool draws : {true, false}) {  // or only has them made ready
        ASSERT_TRUE(Start());
        m_d3d.m_lods.clear();
        std::vector<HGrTexture> textures;
        for (u32 i = 0; i < 4; ++i)
            textures.push_back(GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {512, 512}, 0, 0));  // 4/3 MiB with its levels
        const auto frame = [&](u32 count) {
            // Without draws the textures are only named to the device, and the Draw below just
            // clears.
            if (!draws) GrDevicePrepareTextures({}, {textures.data(), count});
            for (u32 i = 0; draws && i < count; ++i) {
                const u32 op = GR_TEXOP_LOAD;
                const HGrMaterial material =
                    GrMaterialCreate(1, &textures[i], &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN);
                m_models.push_back(GrBuildQuadModel(WHOLE, 50, GR_TEXTURE_MODE_PICTURE, material));
                HandleClose(material);
            }
            Draw();
            // Closes the models, and with them their materials, so a texture counts as used only
            // in the frames that name it.
            Clear();
            GrDeviceEndFrame({});
        };
        frame(4);  // what is new isn't counted yet
        EXPECT_TRUE(m_d3d.m_lods.empty());
        frame(4);
        EXPECT_EQ(m_d3d.m_lods, (std::vector<u32>{1, 1}));
        // What is left fits, so the same four textures cause no further change.
        frame(4);
        EXPECT_EQ(m_d3d.m_lods.size(), 2u);
        // Detail comes back late, so that a short drop in use doesn't make textures change back
        // and forth: nothing happens in 599 frames with one texture, and the 600th sets an LOD of
        // 0.
        for (u32 i = 0; i < 599; ++i)
            frame(1);
        EXPECT_EQ(m_d3d.m_lods.size(), 2u);
        frame(1);
        EXPECT_EQ(m_d3d.m_lods, (std::vector<u32>{1, 1, 0}));
        for (; !textures.empty(); textures.pop_back())  // so that the next ones get the same ids
            HandleClose(textures.back());
        Stop();
    }
}

TEST_F(Dx9, WithoutAFormatForATextureThereIsSomethingToDrawWith) {
    // Reports each format in this range as missing, so the back end finds none that it would
    // normally choose; making the device must still succeed.
    for (u32 format = PLAT_D3D_FORMAT_R8G8B8; format <= PLAT_D3D_FORMAT_INTZ; ++format)
        m_d3d.m_missingFormats.push_back(static_cast<EPlatD3dFormat>(format));
    ASSERT_TRUE(Start());
    Add(GR_TEXOP_LOAD);
    Draw();
    ASSERT_EQ(m_d3d.m_draws.size(), 1u);
    ASSERT_TRUE(m_d3d.m_draws[0].texture);
    // The texture that takes its place is 4 pixels wide.
    EXPECT_EQ(m_d3d.m_draws[0].texture->GetSurface(0, 0)->GetInfo().width, 4u);
}

TEST_F(Dx9, BatchesAndLaterPassesHaveStatesOfTheirOwn) {
    // Changes commands on their way to the back end, because these tests have no public call that
    // sets the two fields. The id must be checked before each cast, as it alone tells the record's
    // type.
    const CRecordFilter filter(GR_INTERFACE_DX9, [](GrCommand& record) {
        if (record.id == DDI_CMD_DRAW_BATCH) static_cast<DdiCmdDrawBatch&>(record).ambient = 0xFF102030;
        if (record.id == DDI_CMD_SET_SHADER) static_cast<DdiCmdSetShader&>(record).flags |= DDI_SHADER_DEPTH_BIAS;
    });
    m_d3d.m_caps.maxTextures = 1;  // so that two layers need two passes
    ASSERT_TRUE(Start());
    const HGrTexture textures[] = {GrBuildColorTexture(0), GrBuildColorTexture(0)};
    const u32 ops[] = {GR_TEXOP_LOAD, GR_TEXOP_ADD};
    const HGrMaterial material = GrMaterialCreate(2, textures, ops, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN);
    m_models.push_back(GrBuildQuadModel(WHOLE, 50, GR_TEXTURE_MODE_PICTURE, material));
    HandleClose(material);
    for (HGrTexture texture : textures)
        HandleClose(texture);
    Draw();
    ASSERT_EQ(m_d3d.m_draws.size(), 2u);
    for (u32 pass = 0; pass < 2; ++pass) {
        EXPECT_EQ(m_d3d.m_draws[pass].renderStates[PLAT_D3D_RS_AMBIENT], 0xFF102030);
        // Direct3D takes a float state as its bits in a u32. The later pass is moved nearer by
        // 1/65535, one step of a 16-bit depth, so that it isn't hidden by the first; the first
        // stays where it is.
        EXPECT_EQ(std::bit_cast<f32>(m_d3d.m_draws[pass].renderStates[PLAT_D3D_RS_DEPTH_BIAS]),
                  pass ? -1 / 65535.0f : 0.0f);
    }
}

TEST_F(Dx9, GraphsAreDrawnOverThePicture) {
    ASSERT_TRUE(Start());
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, 1024);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, 768);
    ASSERT_TRUE(GrDeviceValidate({}));
    const char16_t *lines[] = {u"drawing", u"waiting"}, *toggles[] = {u"terrain"};
    const GrColor colors[] = {0xFFFF0000, 0xFF00FF00};
    const HGrPerfGraph graph = GrPerfGraphCreate(u"Frame", lines, colors, {0, 100}, toggles);
    GrDeviceShowPerf({}, true);
    const auto frame = [&](f32 a, f32 b) {
        const f32 samples[] = {a, b};
        GrPerfGraphAddSample(graph, samples);
        Draw();
        GrDeviceEndFrame({});
    };
    // Draw empties the log, so the loop below sees the second frame only, though the graph holds
    // both samples.
    frame(0, 0);
    frame(50, 200);
    // Must match the bytes of a vertex in screen coordinates: four floats and a colour, 20 bytes,
    // so a curve of 416 points takes 8320.
    struct Vertex {
        f32 x, y, z, rhw;
        GrColor color;
    };
    std::vector<std::vector<u8>> curves;
    u32 texts = 0;
    for (const CD3d9Double::DrawCall& draw : m_d3d.m_draws) {
        if (draw.primitive == PLAT_D3D_LINE_STRIP) curves.push_back(draw.vertices);
        texts += draw.primitive == PLAT_D3D_TRIANGLES;
    }
    // As many as the strings that the graph was given: its title, two lines and one toggle.
    EXPECT_EQ(texts, 4u);
    ASSERT_EQ(curves.size(), 2u);
    EXPECT_EQ(curves[0].size(), 416 * sizeof(Vertex));
    const Vertex& half = reinterpret_cast<const Vertex&>(curves[0][0]);
    const Vertex& most = reinterpret_cast<const Vertex&>(curves[1][0]);
    // The newest sample comes first, at the left edge. With the range 0 to 100, 50 lies in the
    // middle of the 768 rows, at 384; 200 is beyond the range and still lands on the screen, at
    // 154.
    EXPECT_EQ(half.x, 4);
    EXPECT_EQ(half.y, 384);
    EXPECT_EQ(half.color, 0xFFFF0000);
    EXPECT_EQ(most.y, 154);
    GrDeviceShowPerf({}, false);
    frame(0, 0);
    // There are no models, so every draw in this test came from the graph; hiding it leaves none,
    // although it still exists and takes samples.
    EXPECT_TRUE(m_d3d.m_draws.empty());
    HandleClose(graph);
}

TEST_F(Dx9, PicturesLieOnPixels) {
    ASSERT_TRUE(Start());
    Add(GR_TEXOP_LOAD);
    Draw();
    // Half a pixel to the left and up: there the centres of pixels lie at whole numbers.
    EXPECT_EQ(m_d3d.m_vertexConsts[0], (Coord4f{1, 0, 0, -1.0f / SIDE}));
    // Clip space is 2 wide and 2 high, so one of 16 pixels is 2/16 and half of it 1/16. The y
    // offset is positive because y grows upwards there.
    EXPECT_EQ(m_d3d.m_vertexConsts[1], (Coord4f{0, 1, 0, 1.0f / SIDE}));
}

TEST_F(Dx9, AStageMovesTheCoordinatesOfTheNext) {
    const u32 bufferOp = GR_TEXOP_LOAD, count = 2, args[] = {0x3, 0x403};
    const u32 colorOps[] = {GR_TEXOP_PERTURB, GR_TEXOP_LOAD}, alphaOps[] = {16, GR_TEXOP_LOAD}, flags[] = {0, 0};
    const i32 arrays[] = {0, 0}, transforms[] = {0, -1};
    const HGrTexture textures[] = {GrBuildColorTexture(0), GrBuildColorTexture(0)};
    const struct {
        u32 vendor, device;  // one of them can't
        u32 draws;
    } rows[] = {{0x10DE, 0x0091, 1}, {0x10DE, 0x0200, 0}};
    // Both cards have the same caps and differ only in their device id, which has to be set before
    // Start. On the second, the material isn't drawn at all instead of being drawn without the
    // perturbation.
    for (const auto& row : rows) {
        m_d3d.m_identifier.vendorId = row.vendor;
        m_d3d.m_identifier.deviceId = row.device;
        ASSERT_TRUE(Start());
        const HGrMaterial material = GrMaterialCreateStages(1, &bufferOp, &count, 2, args, textures, colorOps, alphaOps,
                                                            flags, arrays, transforms, 0, GR_SORT_PLAIN);
        m_models.push_back(GrBuildQuadModel(WHOLE, 50, GR_TEXTURE_MODE_PICTURE, material));
        HandleClose(material);
        Draw();
        EXPECT_EQ(m_d3d.m_draws.size(), row.draws);
        if (row.draws) {
            EXPECT_EQ(m_d3d.m_stageStates[0][TSS_COLOR_OP], STAGE_OP_BUMP);
            EXPECT_EQ(m_d3d.m_stageStates[1][TSS_COLOR_OP], STAGE_OP_SELECT_ARG1);
            // Ends the chain after the two stages of the material.
            EXPECT_EQ(m_d3d.m_stageStates[2][TSS_COLOR_OP], STAGE_OP_DISABLE);
        }
        Stop();
    }
    for (HGrTexture texture : textures)
        HandleClose(texture);
}

// A refused switch is tried again without the refresh rate, which is why the rate reads 0 after
// two refusals. After four the window comes back, and the rate is as it was before.
TEST_F(Dx9, AltEnterChangesTheModeIfTheDeviceCan) {
    const struct {
        u32 refusals;  // of resets, two for each attempt
        u32 mode, rate;
    } rows[] = {{0, GR_MODE_FULL_SCREEN, 75}, {2, GR_MODE_FULL_SCREEN, 0}, {4, GR_MODE_WINDOWED, 75}};
    for (const auto& row : rows) {
        ASSERT_TRUE(Start());
        GrDeviceSetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_REFRESH_RATE, 75);
        ASSERT_TRUE(GrDeviceValidate({}));
        m_d3d.Answer("Reset", PLAT_D3D_FAILED, row.refusals);
        // Alt and Enter reach a window as this message with a carriage return.
        PlatWindowSend(static_cast<PlatWindow*>(GrDeviceGetWindow({})), PLAT_MSG_SYSCHAR, '\r', 0);
        EXPECT_EQ(GrDeviceGetMode({}), row.mode);
        EXPECT_EQ(m_d3d.m_present.isWindowed, row.mode == GR_MODE_WINDOWED);
        EXPECT_EQ(m_d3d.m_present.backBuffer.width, row.mode == GR_MODE_WINDOWED ? SIDE : 1024);
        EXPECT_EQ(GrDeviceGetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_REFRESH_RATE), row.rate);
        Stop();
    }
}

TEST(Dx9Buffer, VerticesAreReadAsTheyLie) {
    EXPECT_EQ(DxFvfFromGr(GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_NORMAL | GR_FVF_TEXCOORDS(2)), 0x8216u);
    EXPECT_EQ(DxFvfFromGr(GR_FVF_POSITION | GR_FVF_DIFFUSE), 0x42u);
    const u32 fvf = GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_DIFFUSE | GR_FVF_TANGENT_FRAME | GR_FVF_TEXCOORDS(1);
    // No FVF code can describe a tangent frame; 0 means that the vertices need the declaration
    // checked below.
    EXPECT_EQ(DxFvfFromGr(fvf), 0u);
    // Each offset is the sum of the sizes before it: 12 bytes of position, five packed elements of
    // 4 bytes each, then two floats at 32, so a vertex takes 40 bytes.
    EXPECT_EQ(DxFvfGetElements(fvf), (std::vector<PlatD3dElement>{{0, 3, PLAT_D3D_ELEMENT_POSITION, 0},
                                                                  {12, 0, PLAT_D3D_ELEMENT_BLEND_INDICES, 0},
                                                                  {16, 0, PLAT_D3D_ELEMENT_COLOR, 0},
                                                                  {20, 0, PLAT_D3D_ELEMENT_NORMAL, 0},
                                                                  {24, 0, PLAT_D3D_ELEMENT_TANGENT, 0},
                                                                  {28, 0, PLAT_D3D_ELEMENT_BINORMAL, 0},
                                                                  {32, 2, PLAT_D3D_ELEMENT_TEXCOORD, 0}}));
}

TEST(Dx9Adapter, DriversAreKnownByTheirFaults) {
    // All bits of `set` must be there and none of `clear`; other bits aren't checked. The two
    // version rows mark the ends of a range: 5664 is the first build with 0x208, and 5673 no
    // longer has it.
    const struct {
        const char* name;
        u32 vendor, device;
        u64 version;
        u32 set, clear;
        u32 families[2];
        const char16_t* vendorName;
    } rows[] = {
        {"every card clips by the projection", 0x9999, 1, 0, 0x1, ~0x1u, {2, 2}, u""},
        {"the earlier row wins", 0x10DE, 0x0324, Version(9, 0, 0, 0), 0x1000001, 0x8, {0, 1}, u"NVIDIA"},
        {"from is included", 0x10DE, 0x0324, Version(6, 14, 10, 5664), 0x208, 0, {0, 1}, u"NVIDIA"},
        {"to isn't", 0x10DE, 0x0324, Version(6, 14, 10, 5673), 0x400000, 0x208, {0, 1}, u"NVIDIA"},
        {"an unknown device of a known vendor", 0x8086, 0xFFFF, 0, 0x80, 0x40, {2, 2}, u"Intel"},
        {"a small memory", 0x8086, 0x7121, 0, 0x8001080, 0, {0, 0}, u"Intel"},
        {"skinning by the processor", 0x1002, 0x4966, Version(9, 0, 0, 0), 0x20000, 0x400000, {1, 1}, u"AMD"},
    };
    for (const auto& row : rows) {
        const DxCompat compat = DxCompatFind(row.vendor, row.device, row.version);
        EXPECT_EQ(compat.flags & row.set, row.set) << row.name;
        EXPECT_EQ(compat.flags & row.clear, 0u) << row.name;
        EXPECT_EQ(compat.families[0], row.families[0]) << row.name;
        EXPECT_EQ(compat.families[1], row.families[1]) << row.name;
        // Made into a string so that the text is compared, not the pointers.
        EXPECT_EQ(std::u16string(compat.vendor), row.vendorName) << row.name;
    }
}

TEST(Dx9Adapter, TellsWhatTheCardCan) {
    // Each row changes one thing about a good card. Memory is told in bytes in a u32, so 256 MiB
    // plus 5 GiB, 5376 in all, is held down to 0xDFF, or 3583. If neither source knows the size,
    // 512 is assumed.
    const struct {
        const char* name;
        void (*change)(CD3d9Double& d3d);
        u32 set, clear, megabytes;
    } rows[] = {
        {"a good card", [](CD3d9Double&) {}, 0xB07D5FF, 0x800 | 0x2000, 256},
        {"too much memory to count", [](CD3d9Double& d3d) { d3d.m_sharedMemory = u64{5} << 30; }, 0, 0, 0xDFF},
        {"no word about its memory", [](CD3d9Double& d3d) { d3d.m_hasDxgi = false; }, 0, 0, 512},
        {"only the older interface tells",
         [](CD3d9Double& d3d) {
             d3d.m_hasDxgi = false;
             d3d.m_freeVideoMemory = 64 << 20;
         },
         0, 0, 64},
        {"vertex programs need pixel programs", [](CD3d9Double& d3d) { d3d.m_caps.pixelShader = 0; }, 0,
         0x3000000 | 0x78000, 256},
        {"samples by quality",
         [](CD3d9Double& d3d) {
             d3d.m_samples = {};
             d3d.m_qualities = 3;
         },
         0x1C00, 0x2000, 256},
        {"and of another vendor",
         [](CD3d9Double& d3d) {
             d3d.m_identifier.vendorId = 0x9999;
             d3d.m_samples = {};
             d3d.m_qualities = 3;
         },
         0x1400, 0x2800, 256},
    };
    for (const auto& row : rows) {
        // A new double for each row, so that changes don't add up.
        CD3d9Double d3d;
        row.change(d3d);
        u32 flags = 0, memory = 0;
        char16_t name[32];
        ASSERT_TRUE(GrDeviceGetAdapterInfo(GR_INTERFACE_DX9, 0, name, &flags, &memory));
        EXPECT_EQ(flags & row.set, row.set) << row.name << std::hex << ": 0x" << flags;
        EXPECT_EQ(flags & row.clear, 0u) << row.name << std::hex << ": 0x" << flags;
        EXPECT_EQ(memory >> 20, row.megabytes) << row.name;
        EXPECT_EQ(std::u16string(name), u"Test card");
    }
}

TEST(Dx9Adapter, WithoutTheLibraryThereIsNone) {
    u32 flags, memory, width, height, bits, rate;
    DdiCmdAdapterInfo info = {{}, 0, 0, nullptr, &flags, &memory};
    // No double is alive yet, so there is no Direct3D; creating one below is enough to change the
    // answer.
    EXPECT_EQ(DxAdapterInfo(info), DDI_RESULT_NO_API);
    EXPECT_EQ(GrDeviceChooseInterface(), GR_INTERFACE_GLES3);
    CD3d9Double d3d;
    EXPECT_EQ(DxAdapterInfo(info), DDI_RESULT_OK);
    // The double has one adapter, so 0 is the only valid index.
    info.adapter = 1;
    EXPECT_EQ(DxAdapterInfo(info), DDI_RESULT_NO_DEVICE);
    ASSERT_TRUE(GrDeviceEnumMode(GR_INTERFACE_DX9, 0, 1, &width, &height, &bits, &rate));
    EXPECT_EQ(width, 1280u);
    EXPECT_EQ(height, 1024u);
    EXPECT_EQ(bits, 24u);
    EXPECT_EQ(rate, 75u);
    // The double has two modes, so index 2 is just past the last, which is how a caller that
    // counts up knows when to stop.
    EXPECT_EQ(DxModeInfo({{}, 0, 2, &width, &height, &bits, &rate}), DDI_RESULT_END_OF_LIST);
}
