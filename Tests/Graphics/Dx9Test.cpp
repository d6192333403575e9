#include <gtest/gtest.h>

#include <bit>
#include <cstdlib>

#include "Graphics/D3d9Double.h"
#include "Graphics/Dx9/DxContextInternal.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrPerf.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgFormat.h"

// The Direct3D 9 back end in front of a stand-in: the calls and states that scenes lead to.

namespace {

constexpr u64 Version(u64 a, u64 b, u64 c, u64 d) {
    return a << 48 | b << 32 | c << 16 | d;
}

constexpr u32 SIDE = 16;
constexpr Rect4f WHOLE = {-1, -1, 1, 1};

class Dx9 : public testing::Test {
protected:
    Dx9() { unsetenv("DISPLAY"); }
    ~Dx9() override {
        Clear();
        if (m_device) HandleClose(m_device);
    }
    bool Start() {
        m_device = GrDeviceCreate(GR_INTERFACE_DX9);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, SIDE);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, SIDE);
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, WHOLE, 100);
        return GrDeviceValidate({});
    }
    void Clear() {
        for (HGrModel model : m_models)
            HandleClose(model);
        m_models.clear();
    }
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
    void Draw() {
        m_d3d.m_calls.clear();
        m_d3d.m_draws.clear();
        for (HGrModel model : m_models)
            GrModelSetFrustum(model);
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF102030);
        GrDeviceRender({}, m_models, GR_RENDER_KEEP_ORDER);
        GrDeviceFlush({});
    }

    CD3d9Double m_d3d;
    HGrDevice m_device;
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST_F(Dx9, MaterialsBecomeStates) {
    ASSERT_TRUE(Start());
    const struct {
        const char* name;
        u32 op, textureFlags, materialFlags;
        std::vector<GrStateValue> states;
    } rows[] = {
        {"plain", GR_TEXOP_LOAD, 0, 0, {{RS_ALPHA_BLEND, 0}, {RS_ALPHA_TEST, 0}, {PLAT_D3D_RS_DEPTH_WRITE, 1}}},
        {"blended",
         GR_TEXOP_BLEND,
         0,
         0,
         {{RS_ALPHA_BLEND, 1}, {RS_SRC_BLEND, 5}, {RS_DEST_BLEND, 6}, {RS_ALPHA_FUNC, 7}, {RS_ALPHA_REF, 1}}},
        {"tested", GR_TEXOP_LOAD_ALPHA_TEST2, 0, 0, {{RS_ALPHA_TEST, 1}, {RS_ALPHA_FUNC, 4}, {RS_ALPHA_REF, 0x7F}}},
        {"over everything",
         GR_TEXOP_LOAD,
         0,
         GR_MATERIAL_NO_DEPTH_TEST | GR_MATERIAL_NO_DEPTH_WRITE,
         {{PLAT_D3D_RS_DEPTH_TEST, 0}, {PLAT_D3D_RS_DEPTH_WRITE, 0}, {RS_ALPHA_BLEND, 0}}},
        {"alpha alone", GR_TEXOP_LOAD, 0, GR_MATERIAL_ALPHA_ONLY, {{PLAT_D3D_RS_COLOR_WRITES, 8}}},
        {"both sides", GR_TEXOP_LOAD, 0, GR_MATERIAL_DISABLE_CULLING, {{RS_CULL_MODE, 1}}},
    };
    for (const auto& row : rows) {
        Add(row.op, row.textureFlags, row.materialFlags);
        Draw();
        Clear();
        ASSERT_EQ(m_d3d.m_draws.size(), 1u) << row.name;
        EXPECT_EQ(m_d3d.m_draws[0].primitives, 2u);
        for (const GrStateValue& state : row.states)
            EXPECT_EQ(m_d3d.m_draws[0].renderStates[state.state], state.value) << row.name << ": " << state.state;
        EXPECT_FALSE(m_d3d.m_vertexShader.empty());
        EXPECT_TRUE(m_d3d.m_pixelShader.empty());  // the stages draw
    }
}

TEST(Dx9Adapter, DriversAreKnownByTheirFaults) {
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
        EXPECT_EQ(std::u16string(compat.vendor), row.vendorName) << row.name;
    }
}

TEST(Dx9Adapter, TellsWhatTheCardCan) {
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
    EXPECT_EQ(DxAdapterInfo(info), DDI_RESULT_NO_API);
    EXPECT_EQ(GrDeviceChooseInterface(), GR_INTERFACE_GLES3);
    CD3d9Double d3d;
    EXPECT_EQ(DxAdapterInfo(info), DDI_RESULT_OK);
    info.adapter = 1;
    EXPECT_EQ(DxAdapterInfo(info), DDI_RESULT_NO_DEVICE);
    ASSERT_TRUE(GrDeviceEnumMode(GR_INTERFACE_DX9, 0, 1, &width, &height, &bits, &rate));
    EXPECT_EQ(width, 1280u);
    EXPECT_EQ(height, 1024u);
    EXPECT_EQ(bits, 24u);
    EXPECT_EQ(rate, 75u);
    EXPECT_EQ(DxModeInfo({{}, 0, 2, &width, &height, &bits, &rate}), DDI_RESULT_END_OF_LIST);
}
