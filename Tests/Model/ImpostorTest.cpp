#include "Model/MdlImpostor.h"

#include "Base/Math.h"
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
