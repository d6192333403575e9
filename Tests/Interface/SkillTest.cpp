#include "Interface/UiRun.h"
#include "Text/ConstFile.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmCtlTextureCache.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Skill/GmSkRequirements.h"

// Skills where no game is needed: their texts, the cache of their icons, and what lies over an icon.

namespace {

using SkillDeathTest = UiRunDeathTest;

constexpr u32 STEADY_BLOW = 1, FELLING_STROKE = 3, NETTLE_TOUCH = 15, CATCH_YOUR_BREATH = 17, UNKNOWN_SKILL = 500;

std::u16string Read(const char16_t* codedText) {
    std::u16string plain;
    TextDecode(
        codedText, [](void* out, const char16_t* text) { *static_cast<std::u16string*>(out) = text; }, &plain);
    return plain;
}

TEST_F(SkillDeathTest, TextsShowTheNumbersOfALevelOrOfAll) {
    Play({[] {
        const std::pair<const char16_t*, const char16_t*> cases[] = {
            {GmSkGetDescription(STEADY_BLOW, 0, 12, true),
             u"Attack. +<c=#8fff8f>5–21</c> damage. <c=#b0b0b0>(Long Blades)</c>"},
            {GmSkGetDescription(STEADY_BLOW, 15, 15, true),
             u"Attack. +<c=#8fff8f>25</c> damage. <c=#b0b0b0>(Long Blades)</c>"},
            {GmSkGetDescription(CATCH_YOUR_BREATH, 0, 12, true), u"Craft. You gain 40 health."},
            {TextEncodeId(GmSkGetTypeText(FELLING_STROKE, false)), u"Elite Melee Attack"},
            {GmSkGetBaseTypeText(FELLING_STROKE), u"Melee Attack"},
            {TextEncodeId(GmSkGetAttackTypeText(0x08, 2, 0, 0)), u"Following Attack"},
            {TextEncodeId(GmSkGetAttackTypeText(0x80, 2, 0, 0)), u"???"},
            {GmSkFormatQuarters(0), u""},
            {GmSkFormatQuarters(0.1f), u"¼"},
            {GmSkFormatQuarters(1.5f), u"1½"},
            {GmSkFormatQuarters(2), u"2"},
        };
        for (const auto& [coded, plain] : cases)
            EXPECT_EQ(Read(coded), plain);

        for (const bool isConcise : {false, true}) {
            PrefSetFlag(PREF_FLAG_CONCISE_SKILLS, isConcise);
            EXPECT_EQ(Read(TextEncodeId(GmSkGetTypeText(NETTLE_TOUCH, false))), isConcise ? u"Touch Craft" : u"Craft");
            for (u32 skill = 1; skill < SKILLS; ++skill) {
                if (!ConstSkillGetData(skill).icon) continue;
                EXPECT_EQ(Read(GmSkGetDescriptionDefault(skill)).find_first_of(u"?[%"), std::u16string::npos) << skill;
                EXPECT_TRUE(FileExistsId({}, ConstSkillGetData(skill).icon, 0)) << skill;
            }
        }
    }});
}

TEST_F(SkillDeathTest, TheCacheFreesWhatNobodyHoldsAndWasUsedLongestAgo) {
    Play({[] {
        const auto icon = ConstFileSkillIcon;
        GmCtlTextureCache cache;
        for (const u32 skill : {1, 2, 3, 4})
            cache.Acquire(icon(skill));
        HandleClose(cache.Get(icon(2)));
        cache.Trim(0);
        EXPECT_EQ(cache.Count(), 4u);

        for (const u32 skill : {2, 3, 4})
            cache.Release(icon(skill));
        cache.Preload(icon(3));
        EXPECT_EQ(cache.Count(), 4u);
        cache.Trim(2);
        EXPECT_TRUE(cache.Contains(icon(1)) && cache.Contains(icon(2)));
        EXPECT_EQ(cache.Count(), 2u);
        cache.Release(icon(1));
    }});
}

FrameId s_imageId;
constexpr i32 ADRENALINE = 1, DISABLED = 4, PENDING = 9, READY = 11, RECHARGE = 12;

std::vector<i32> GetOverlays() {
    std::vector<i32> shown;
    for (const i32 code : {ADRENALINE, DISABLED, PENDING, READY, RECHARGE})
        if (const FrameId id = FrameGetChild(s_imageId, code); id && FrameIsShown(id)) shown.push_back(code);
    return shown;
}

TEST_F(SkillDeathTest, AnImageShowsTheWeightiestReasonAgainstItsUse) {
    const auto goThroughStates = [] {
        s_imageId = FrameCreate(s_stageId, 0, 0, GmCtlSkImageProc);
        FrameSetRect(s_imageId, {}, {56, 56});
        const GmSkAdrenaline half{50, 100}, full{100, 100};
        const GmSkTime moment{0.05f, 10};
        const struct {
            u32 msgId;
            FrameParam msg;
            std::vector<i32> shown;
        } steps[] = {
            {GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, UNKNOWN_SKILL, {}},
            {GM_CTL_SKILL_IMAGE_MSG_SET_FALLBACK_OVERLAY, 1, {READY}},
            {GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE, &half, {ADRENALINE}},
            {GM_CTL_SKILL_IMAGE_MSG_SHOW_PENDING, 1, {PENDING}},
            {GM_CTL_SKILL_IMAGE_MSG_SET_RECHARGE, &moment, {ADRENALINE, RECHARGE}},
            {GM_CTL_SKILL_IMAGE_MSG_SHOW_DISABLED, 1, {DISABLED}},
            {GM_CTL_SKILL_IMAGE_MSG_SHOW_PENDING, 0, {DISABLED}},
            {GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE, &full, {DISABLED}},
            {GM_CTL_SKILL_IMAGE_MSG_SHOW_DISABLED, 0, {RECHARGE}},
        };
        for (const auto& step : steps) {
            FrameSendMsg(s_imageId, step.msgId, step.msg);
            EXPECT_EQ(GetOverlays(), step.shown) << &step - steps;
        }
        s_isWaiting = [] { return FrameGetChild(s_imageId, RECHARGE) != 0; };
    };
    Play({goThroughStates, [] { EXPECT_EQ(GetOverlays(), std::vector{READY}); }});
}

TEST(Skill, NamesTheWidestKindOfWeaponThatItAllows) {
    const std::pair<u32, u32> cases[] = {
        {0xFF, SKILL_WEAPON_MELEE},
        {0x47, SKILL_WEAPON_RANGED},
        {0x81, SKILL_WEAPON_AXE},
        {0x80, SKILL_WEAPON_SWORD},
        {0x04, SKILL_STIPULATIONS_WEAPON_TYPES},
    };
    for (const auto& [attackCompat, weapon] : cases)
        EXPECT_EQ(GmSkGetRequiredWeapon(attackCompat), weapon) << attackCompat;
}

TEST(Skill, TheBarTakesTheGridThatSuitsItsShape) {
    const struct {
        Size2f room;
        f32 gap;
        bool isSingleRow;
        u32 columns;
        f32 cell;
    } cases[] = {
        {{400, 50}, 0, false, 8, 50},  {{406, 60}, 6, false, 8, 50}, {{100, 100}, 6, false, 2, 25},
        {{125, 100}, 0, false, 2, 25}, {{40, 246}, 6, false, 1, 30}, {{80, 100}, 0, true, 8, 10},
        {{100, 0}, 0, false, 8, 0},
    };
    for (const auto& c : cases) {
        const GmSkBarGrid grid = GmSkBarComputeGrid(c.room, c.gap, c.isSingleRow);
        EXPECT_EQ(grid.columns, c.columns) << &c - cases;
        EXPECT_EQ(grid.cell, c.cell) << &c - cases;
    }
}

}  // namespace
