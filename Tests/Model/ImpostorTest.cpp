#include "Base/Math.h"
#include "Model/MdlImpostorInternal.h"
#include "Model/ModelScene.h"

namespace {

// A house with a red chimney and a blue door: it looks different from every side.
StoredModel MakeHouse() {
    StoredModel house;
    house.texturePaths = {CModelFiles::Name(1), CModelFiles::Name(2), CModelFiles::Name(3)};
    for (u32 i = 0; i < 3; ++i)
        house.materials.push_back({.layers = {{.texture = i, .texFlags = 0x2 | 0x8}}});
    house.meshes = {MakeBox({-60, -40, -80}, {60, 40, 0}), MakeBox({30, -20, -130}, {50, 0, -80}),
                    MakeBox({-30, 40, -50}, {-5, 44, 0})};
    house.meshes[1].material = 1;
    house.meshes[2].material = 2;
    house.extents.push_back({0, 75, 130, 0});
    house.hasImpostor = true;
    return house;
}

class ModelImpostor : public testing::Test {
protected:
    ModelImpostor() {
        m_scene.WriteTexture(1, [](u32 x, u32 y) { return (x / 8 + y / 8) % 2 ? 0xFFE0D0B0 : 0xFFC0A880; });
        m_scene.WriteTexture(2, [](u32, u32) { return 0xFFD02010; });
        m_scene.WriteTexture(3, [](u32, u32) { return 0xFF1030D0; });
        m_house = CModelFiles::Write(10, MakeHouse());
        ImpostorInitSheets();
    }
    ~ModelImpostor() override { ImpostorReleaseGraphics(); }

    CModelScene m_scene;
    std::u16string m_house;
};

}  // namespace

TEST_F(ModelImpostor, LooksLikeTheModel) {
    ASSERT_TRUE(ModelImpostorsEnabled());
    const HModel pictured = m_scene.Add(m_house, {-110, 0, 0}), full = m_scene.Add(m_house, {110, 0, 0});
    ModelSetImpostorDistance(full, INFINITY);
    m_scene.LookFrom({1500, 3600, -250}, {0, 0, -50}, 0.06f);
    m_scene.Draw();
    EXPECT_EQ(ImpostorGetFade(ModelFromHandle(pictured)->m_impostor), 150000);
    EXPECT_TRUE(m_scene.m_device.LooksLike("Impostor"));
}

// The player can switch them off. Then a picture would show the whole sheet.
TEST_F(ModelImpostor, StaysAwayWithoutPrograms) {
    m_scene.Add(m_house, {});
    m_scene.LookFrom({1500, 3600, -250}, {0, 0, -50}, 0.06f);
    const auto countCovered = [&] {
        m_scene.Draw();
        return std::ranges::count_if(m_scene.m_device.Read(), [](GrColor c) { return (c & 0xFFFFFF) != 0x304060; });
    };
    const auto before = countCovered();
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_SHADER_QUALITY, 0);
    ASSERT_TRUE(GrDeviceValidate({}));
    EXPECT_NEAR(countCovered(), before, before / 10);
}

TEST_F(ModelImpostor, FadesWhileTheCameraComesNear) {
    const HModel model = m_scene.Add(m_house, {});
    const u32 impostor = ModelFromHandle(model)->m_impostor;
    bool handled = false;
    const auto select = [&](f32 distance, i32 now) {
        return ImpostorSelect(impostor, {0, distance, 0}, 3000 * 3000, now, 0, &handled);
    };
    m_scene.LookFrom({0, 4000, -200}, {}, 0.1f);
    m_scene.Draw();
    const i32 start = ModelGetClock();
    EXPECT_TRUE(select(2000, start + 75000));
    EXPECT_EQ(ImpostorGetFade(impostor), 75000);
    u32 opacity = 0;
    EXPECT_FALSE(ImpostorFade(impostor, 255, &opacity));
    EXPECT_EQ(opacity, 128u);
    EXPECT_TRUE(select(2000, start + 400000));
    EXPECT_EQ(ImpostorGetFade(impostor), 0);
    handled = false;
    EXPECT_FALSE(ImpostorSelect(impostor, {0, 2000, 0}, 3000 * 3000, start, MODEL_ANIMATE_NO_FADE, &handled));
    EXPECT_FALSE(handled);
}

TEST_F(ModelImpostor, PicturesAreSharedAndGoToWhoNeedsThem) {
    const auto countPictures = [](bool onlyDrawn) {
        u32 count = 0;
        for (const auto& [key, set] : g_impostorSets)
            for (const ImpostorTarget& target : set.targets)
                count += target.renderTarget && (!onlyDrawn || target.stamp == ModelGetClock());
        return count;
    };
    // Houses that face all ways, of more kinds than there is room for.
    for (u32 kind = 0; kind < 4; ++kind)
        CModelFiles::Write(20 + kind, MakeHouse());
    for (u32 i = 0; i < 64; ++i) {
        const f32 turn = 0.3f + static_cast<f32>(i % 8) * MATH_PI / 4;
        ModelSetPositionForward(m_scene.Add(CModelFiles::Name(20 + i / 16), {}), {},
                                {std::cos(turn), std::sin(turn), 0});
    }
    EXPECT_EQ(g_impostorSets.size(), 32u);
    const auto lookFrom = [&](u32 side) {
        const f32 turn = 0.3f + static_cast<f32>(side) * MATH_PI / 4;
        m_scene.LookFrom({4000 * std::cos(turn), 4000 * std::sin(turn), -200}, {}, 0.1f);
        m_scene.Draw();
    };
    constexpr u32 ROOM = 14 * 16;
    for (u32 side = 0; side < 8; ++side) {
        lookFrom(side);
        EXPECT_LE(countPictures(false), ROOM);
    }
    EXPECT_GT(countPictures(false), ROOM * 3 / 4);
    lookFrom(7);  // what found no room gets it at the next look at the sheets
    EXPECT_EQ(countPictures(true), 32u);
    for (const HModel model : std::exchange(m_scene.m_models, {}))
        HandleClose(model);
    EXPECT_EQ(countPictures(false), 0u);
}
