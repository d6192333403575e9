/*
 * Draws rows of people and beasts and compares each picture with a stored one by name; one test
 * samples an interface texture instead. The loops derive looks, suits, dyes and places from the
 * index alone, so that the pictures come out the same each time. A change to these formulas, the
 * camera or the seconds passed to Draw changes what is compared.
 */
#include "Game/Char/CharConst.h"
#include "Game/Item/ItemCli.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstLook.h"
#include "View/PeopleScene.h"

namespace {

// Filled by position, so the order of the fields matters. Profession comes last and may be left
// out.
struct Look {
    u32 face, hairColor, hairStyle, sex, skinColor, profession = 1;
};
// Each value is shifted into its own part of one word, and the parts are joined with OR. Height is
// not given and stays 0.
u32 MakeAppearance(const Look& look) {
    return CharCliAppearanceSet(CHAR_APPEARANCE_FACE, static_cast<i32>(look.face)) |
           CharCliAppearanceSet(CHAR_APPEARANCE_HAIR_COLOR, static_cast<i32>(look.hairColor)) |
           CharCliAppearanceSet(CHAR_APPEARANCE_HAIR_STYLE, static_cast<i32>(look.hairStyle)) |
           CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, static_cast<i32>(look.profession)) |
           CharCliAppearanceSet(CHAR_APPEARANCE_SEX, static_cast<i32>(look.sex)) |
           CharCliAppearanceSet(CHAR_APPEARANCE_SKIN_COLOR, static_cast<i32>(look.skinColor));
}

// Sets composites directly, without items or slots. They are those of profession 1, which is what
// Look gives unless told otherwise.
void Dress(HCompositePlayer player, u32 suit, u32 dye) {
    for (u32 piece = 0; piece < ARMOR_PIECES; ++piece)
        CpsSetItem(player, ConstCompositeArmor(1, suit, static_cast<EConstArmor>(piece)), dye, ITEM_DYE_MATERIAL_ANY);
}

}  // namespace

TEST_F(People, WearArmorInTheirOwnColors) {
    for (u32 i = 0; i < 2 * ARMOR_SUITS; ++i) {
        // Centers eight people on x = 0. The first stands at x = 70 and faces -0.42 sideways, the
        // last at -70 and 0.42, so both ends turn toward the middle. Each suit is worn by two
        // neighbors, one of each sex.
        const f32 place = static_cast<f32>(i) - 3.5f;
        Dress(Add(MakeAppearance({i % 4, i % 6, 0, i % 2, 2 + i % 6}), {-place * 20, 0, 0}, {place * 0.12f, 1, 0}),
              i / 2, 2 + i % 6);
    }
    LookFrom({0, 230, -48}, {0, 0, -36}, 0.36f);
    PutTogether();
    Draw(0.5f);
    EXPECT_TRUE(m_device.LooksLike("Armor"));
}

TEST_F(People, SeeTheirArmorInTheInterface) {
    const u32 shirt = ConstCompositeArmor(1, 0, ARMOR_CHEST);
    const HGrTexture picture = CpsGetUiTexture(shirt, ITEM_FLAG_COMPOSITE);
    // Closed while its painting may still be pending, which the updates below have to bear.
    HandleClose(CpsGetUiTextureDyed(shirt, ITEM_FLAG_COMPOSITE, 2, ITEM_DYE_MATERIAL_ANY));
    PutTogether();
    EXPECT_GT(GrTextureSample(picture, {0.375f, 0.5f}, 0), 200u);  // the middle of what cells show of it
    EXPECT_LT(GrTextureSample(picture, {0.02f, 0.98f}, 0), 50u);
    HandleClose(picture);
}

TEST_F(People, HaveFacesAndHair) {
    // i * 3 % 8 runs through 0, 3, 6, 1, 4, 7, 2, 5, so each of the eight hair colors appears once
    // and neighbors differ clearly.
    for (u32 i = 0; i < 8; ++i)
        Add(MakeAppearance({i % 4, i * 3 % 8, i % 4, i / 4, i % 4 + 1}), {(3.5f - static_cast<f32>(i)) * 11, 0, 0},
            {0.25f, 1, 0});
    LookFrom({0, 150, -67}, {0, 0, -65}, 0.25f);
    PutTogether();
    Draw(0.5f);
    EXPECT_TRUE(m_device.LooksLike("Faces"));
}

TEST_F(People, Walk) {
    constexpr u32 WALK = 0x365BE353, CLASS_U = 19;
    for (u32 i = 0; i < 4; ++i) {  // a man and a woman, each at two moments
        Dress(Add(MakeAppearance({0, 2, 1, i / 2, 3}), {(1.5f - static_cast<f32>(i)) * 42, 0, 0}, {-1, 0.5f, 0}), i / 2,
              7 - i / 2 * 5);
    }
    PutTogether();
    for (u32 i = 0; i < 4; ++i) {
        // The sum is meant to wrap at 32 bits: WALK * 23 leaves 0xE2416C75, and the key becomes
        // 0xC2416C88. Without blending the walk shows from its first moment.
        ModelPlaySequence(m_models[i], WALK * 23 + CLASS_U - 0x20000000, MODEL_PLAY_NO_BLEND);
        // With no list to fill, this just moves the time on: 0.1 s for one of each pair and 0.3 s
        // for the other. Draw then adds a mere 0.01 s.
        ModelAnimate(m_models[i], i % 2 ? 0.3f : 0.1f, nullptr, 0);
    }
    LookFrom({0, 230, -48}, {0, 0, -36}, 0.36f);
    Draw(0.01f);
    EXPECT_TRUE(m_device.LooksLike("Walk"));
}

TEST_F(People, ShareTheValleyWithBeasts) {
    constexpr u32 RUN = 0x365BEA51, CLASS_U = 19;
    for (u32 i = 0; i < 4; ++i) {
        const Coord3f place = {(1.35f - static_cast<f32>(i)) * 46, 0, 0};
        const HComposite beast = CpsCreateMonsterFromFiles(i % 2 ? FILE_HOUND : FILE_BOAR, 0, place, nullptr, nullptr);
        // Beasts do not come through Add, so both lists are filled by hand. Draw finds the model
        // there, and the destructor closes both handles.
        m_players.push_back(beast);
        m_models.push_back(CpsGetModel(beast));
        ModelSetPositionForward(m_models[i], place, {-1, 0.45f, 0});
        // The first boar and hound stand still, the second pair runs.
        if (i > 1) ModelPlaySequence(m_models[i], RUN * 23 + CLASS_U - 0x20000000, MODEL_PLAY_NO_BLEND);
    }
    PutTogether();
    LookFrom({0, 230, -48}, {0, 0, -18}, 0.38f);
    Draw(0.12f);
    EXPECT_TRUE(m_device.LooksLike("Beasts"));
}

TEST_F(People, WearTheCapesOfTheirGuilds) {
    constexpr GuildTabard CAPES[] = {{0x0A, 0x48, 0x7C, 1, 0, 5, 0},
                                     {0x88, 0x8C, 0xFF, 3, 4, 12, 10},
                                     {0x5A, 0x28, 0x1F, 4, 9, 50, 1},
                                     {0xF3, 0x0A, 0x2C, 8, 3, 90, 5}};
    for (u32 i = 0; i < arrsize(CAPES); ++i) {
        const HCompositePlayer player =
            Add(MakeAppearance({0, i * 2, i, i % 2, 2}), {(1.5f - static_cast<f32>(i)) * 34, 0, 0}, {0.2f, -1, 0});
        Dress(player, i / 2, 9);
        CpsSetEmblem(player, &CAPES[i], 0);
    }
    PutTogether();
    LookFrom({0, 230, -48}, {0, 0, -36}, 0.36f);
    Draw(0.5f);
    EXPECT_TRUE(m_device.LooksLike("Capes"));
}
