#include "Model/MdlAmet.h"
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

// An effects file. Where a word stands for something else in the file, it holds the distance to it.
class CEffectsFile {
public:
    u32 Add(std::initializer_list<u32> words) {
        const u32 place = static_cast<u32>(m_words.size());
        m_words.insert(m_words.end(), words);
        return place;
    }
    void Link(u32 field, u32 place) { m_words[field] = (place - field) * sizeof(u32); }
    std::span<const u8> Bytes() const {
        return {reinterpret_cast<const u8*>(m_words.data()), m_words.size() * sizeof(u32)};
    }
    std::vector<u32> m_words;
};

// Key 5 adds green light and a colour; it also replaces material file 77 by 78, with a texture and two constants.
CEffectsFile MakeEffects() {
    CEffectsFile file;
    file.Add({0x54454D41, 1, 0, 1});
    while (file.Add({}) < 19)
        file.Add({0});
    const auto addList = [&](u32 countField, u32 field, std::initializer_list<u32> words) {
        if (countField) file.m_words[countField] = static_cast<u32>(words.size());
        const u32 place = file.Add(words);
        file.Link(field, place);
        return place;
    };
    addList(4, 5, {5});
    const u32 layered = addList(0, 7, {0}), binary = addList(0, 10, {0}), name = addList(0, 12, {0});
    addList(8, 9, {77});
    addList(13, 14, {1});
    addList(15, 16, {0xFF00FF00});
    addList(0, 18, {0, 0, 0, 0x3F800000});
    file.Link(name, file.Add({0x74736574, 0}));  // "test"
    const u32 layer = file.Add({1, 1, 0, 0, 0, 0, 0});
    file.Link(layered, layer);
    for (u32 field = 2; field < 7; ++field)
        file.Link(layer + field, file.Add({field == 2 ? 1u : 0}));  // ADD, from the first colour
    const u32 entry = file.Add({78, 1, 0, 0, 2, 0, 0, 0});
    file.Link(binary, entry);
    const auto addEntryList = [&](u32 field, std::initializer_list<u32> words) {
        file.Link(entry + field, file.Add(words));
    };
    addEntryList(2, {2});  // a texture of the model, its second one
    addEntryList(3, {1});
    addEntryList(5, {0, 0});  // "test" is set, constant 6 is animated
    addEntryList(6, {3, 4});
    addEntryList(7, {0, 6});
    file.m_words[2] = static_cast<u32>(file.Bytes().size()) - 4;
    return file;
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
    const std::u16string shining =
        CModelFiles::Write(11, MakeBlock({{.texture = 1}, {.texFlags = MODULATE | LIT, .texOp = 6}}, 2, 1));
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

TEST(ModelMaterial, EffectsAreFoundByAllTheirIds) {
    CModelScene scene;
    CModelFiles::Write(20, MakeEffects().Bytes());
    ModelEffectsStartup(20, nullptr);
    scene.WriteTexture(1, [](u32, u32) { return 0xFF808080; });
    scene.WriteTexture(2, [](u32, u32) { return 0xFF808080; });
    const HModel model = scene.Add(CModelFiles::Write(10, MakeBlock({{.texFlags = MODULATE | LIT}})), {});
    CModel& ptr = *ModelFromHandle(model);
    ModelAddEffect(model, 5);
    EXPECT_EQ(ptr.m_iOpaqueMtls->kind, 5u);
    EXPECT_TRUE(ptr.m_flags & MODEL_FLAG_OPAQUE_ONLY);
    scene.LookFrom({0, 200, -20}, {0, 0, -20}, 0.1f);
    scene.Draw();
    const GrColor color = scene.m_device.Read()[CModelScene::DIMS.x * CModelScene::DIMS.y / 2 + 160];
    EXPECT_GT(color >> 8 & 0xFF, 240u);
    EXPECT_LT(color & 0xFF, 128u);

    const struct {
        bool adds;
        u32 id;
        u32 key;
    } steps[] = {{true, 3, 0x305},     {true, 9, 0x30509},   {true, 5, 0x30509},    {true, 2, 0x2030509},
                 {true, 4, 0x3040509}, {true, 1, 0x3040509}, {false, 7, 0x3040509}, {false, 9, 0x30405},
                 {false, 3, 0x405},    {false, 4, 0x5}};
    for (const auto& [adds, id, key] : steps) {
        (adds ? ModelAddEffect : ModelRemoveEffect)(model, id);
        EXPECT_EQ(ptr.m_iOpaqueMtls->kind, key) << id;
    }
}

TEST(ModelMaterial, WhatFadesIsStillFadedAfterAnEffect) {
    CModelScene scene;
    CModelFiles::Write(20, MakeEffects().Bytes());
    ModelEffectsStartup(20, nullptr);
    for (const u32 id : {1, 2})
        scene.WriteTexture(id, [](u32, u32) { return 0xFF808080; });
    const HModel model = scene.Add(CModelFiles::Write(10, MakeBlock({{.texFlags = MODULATE | LIT}})), {});
    scene.LookFrom({0, 200, -20}, {0, 0, -20}, 0.1f);
    const auto getColor = [&] {
        scene.Draw();
        return scene.m_device.Read()[CModelScene::DIMS.x * CModelScene::DIMS.y / 2 + 160];
    };
    ModelSetOpacity(model, 60);
    const GrColor faded = getColor();
    ModelAddEffect(model, 5);
    EXPECT_NE(getColor(), faded);
    ModelRemoveEffect(model, 5);
    EXPECT_EQ(getColor(), faded);
}

TEST(ModelMaterial, ClothesFadeWithTheBody) {
    constexpr u8 BLEND = 4;  // as model files number it
    CModelScene scene;
    for (const u32 id : {1, 2})
        scene.WriteTexture(id, [=](u32, u32) { return id == 1 ? 0xFFFFFFFF : 0xFF000000; });
    const StoredLayer skin{.texFlags = MODULATE | LIT}, shirt{.texture = 1, .texFlags = MODULATE | LIT, .texOp = BLEND};
    const HModel model = scene.Add(CModelFiles::Write(10, MakeBlock({skin, shirt})), {});
    scene.LookFrom({0, 200, -20}, {0, 0, -20}, 0.1f);
    const auto getGreen = [&](u32 opacity) {
        ModelSetOpacity(model, opacity);
        scene.Draw();
        const GrColor color = scene.m_device.Read()[CModelScene::DIMS.x * CModelScene::DIMS.y / 2 + 160];
        return static_cast<i32>(color >> 8 & 0xFF);
    };
    const i32 whole = getGreen(255), nothing = getGreen(0);
    EXPECT_LT(whole, nothing - 40) << "the shirt is black";
    EXPECT_NEAR(getGreen(254), whole, 4);
    EXPECT_NEAR(getGreen(128), (whole + nothing) / 2, 4);
}

// Else another texture with the same handle would find them.
TEST(ModelMaterial, SetsGoWithTheTexturesOfTheirInstance) {
    CModelScene scene;
    for (const u32 id : {1, 2})
        scene.WriteTexture(id, [](u32, u32) { return 0xFF808080; });
    const std::u16string dressed = CModelFiles::Write(12, MakeBlock({{.texFlags = MODULATE | LIT, .ownTexture = 1}}));
    const std::vector<MdlMtls*>& sets = ModelFromHandle(scene.Add(dressed, {}))->m_geom->m_lMtls;
    const std::size_t count = sets.size();
    const HModel other = ModelCreateBasic(dressed.c_str(), {});
    EXPECT_GT(sets.size(), count);
    HandleClose(other);
    EXPECT_EQ(sets.size(), count);
}

TEST(ModelMaterial, EffectsFilesAreNotBelieved) {
    const CModelFiles files;
    const CEffectsFile sound = MakeEffects();
    const std::u16string material = CModelFiles::Name(77);
    CMdlEffectTable table;
    const auto load = [&](std::span<const u8> bytes) {
        table.Release();
        table.ModelEffectsInitialize(CModelFiles::Write(20, bytes).c_str());
        table.FindLayered(5);
        return table.FindBinary(5, u"", material);
    };
    const auto effect = load(sound.Bytes());
    ASSERT_TRUE(effect);
    EXPECT_EQ(effect->material, CModelFiles::Name(78));
    ASSERT_EQ(effect->textures.size(), 1u);
    EXPECT_EQ(effect->textures[0].index, 1u);
    ASSERT_EQ(effect->values.size(), 1u);
    EXPECT_EQ(effect->values[0].constant, GrMatConstGetIndex("test"));
    EXPECT_EQ(effect->values[0].value.w, 1);
    EXPECT_EQ(effect->animatedConsts, std::vector<u32>{6});
    for (u32 i = 0; i < sound.m_words.size(); ++i)
        for (const u32 word : {0xFFFFFFFFu, 0x7FFFFFFFu, 0x80000000u, 400u}) {
            CEffectsFile damaged = sound;
            damaged.m_words[i] = word;
            load(damaged.Bytes());
        }
    for (std::size_t bytes = 1; bytes < sound.Bytes().size(); bytes += 3)
        load(sound.Bytes().first(bytes));
}

TEST(ModelMaterial, DisplaysShowWhatCantBeSeen) {
    CModelScene scene;
    scene.WriteTexture(1, [](u32, u32) { return 0xFF808080; });
    StoredModel block = MakeBlock({{.texFlags = MODULATE | LIT}});
    block.collisions.push_back({{0, 1, 2}, {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}}});
    block.lights.push_back({});
    const HModel model = scene.Add(CModelFiles::Write(10, block), {});
    const bool has[] = {false, false, true, true, false, true, true, true, true, true, false, false};
    for (u32 type = 0; type < arrsize(has); ++type) {
        ModelSetDebugDisplay(model, type);
        EXPECT_EQ(bool(ModelFromHandle(model)->m_grEffectModel), has[type]) << type;
        scene.Draw(0);
    }
}
