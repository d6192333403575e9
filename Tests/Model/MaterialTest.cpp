#include "Base/Math.h"
#include "Model/ModelScene.h"

namespace {

enum ELayerFlag : u16 {
    MODULATE = 0x2,
    LIT = 0x8,
};

std::u16string GetFileName(u32 fileId) {
    return CModelFiles::Name(fileId);
}

StoredModel MakeBlock(std::vector<StoredLayer> layers, u8 sortKind = 0, u8 pixelShaderId = 0) {
    StoredModel model;
    model.texturePaths = {GetFileName(1), GetFileName(2)};
    model.materials.push_back({.sortKind = sortKind, .pixelShaderId = pixelShaderId, .layers = std::move(layers)});
    model.meshes.push_back(MakeBox({-20, -20, -40}, {20, 20, 0}));
    model.extents.push_back({0, 30, 40, 0});
    return model;
}

}  // namespace

TEST(ModelMaterial, ShowsWhatFilesEffectsAndInstancesAskFor) {
    CModelScene scene;
    // Checkers that shine in every other row, and stripes.
    scene.WriteTexture(1, [](u32 x, u32 y) {
        return (y / 16 % 2 ? 0xFF000000 : 0x40000000) | ((x / 16 + y / 16) % 2 ? 0xE0E0E0 : 0x4060A0);
    });
    scene.WriteTexture(2, [](u32 x, u32) { return x / 8 % 2 ? 0xFFFFC020 : 0xFF802000; });
    const StoredLayer lit = {.texFlags = MODULATE | LIT};
    const std::u16string plain = CModelFiles::Write(10, MakeBlock({lit}));
    const std::u16string shining = CModelFiles::Write(11, MakeBlock({lit, {.texture = 1, .texOp = 6}}, 2, 1));
    const std::u16string dressed = CModelFiles::Write(12, MakeBlock({{.texFlags = MODULATE | LIT, .ownTexture = 1}}));

    scene.Add(plain, {-150, 0, 0});
    scene.Add(shining, {-90, 0, 0});
    ModelSetOpacity(scene.Add(plain, {-30, 0, 0}), 100);
    ModelSetOpacity(scene.Add(shining, {30, 0, 0}), 100);
    const HGrTexture stripes = GrTextureCreateFromFile(GetFileName(2).c_str(), 0);
    const HGrTexture own[MODEL_NUM_TEX_BLITIDS] = {stripes};
    scene.Add(dressed, {90, 0, 0}, own);
    scene.Add(dressed, {150, 0, 0});
    HandleClose(stripes);
    scene.LookFrom({60, 500, -160}, {0, 0, -15}, 0.45f);
    scene.Draw();
    EXPECT_TRUE(scene.m_device.LooksLike("Materials"));
}
