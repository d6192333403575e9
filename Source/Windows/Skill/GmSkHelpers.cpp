/*
 * Turns a skill's constant row into the texts that windows show, and answers rule questions about
 * it. The description functions end in GmSkGetDescription, which scales the row's three values for
 * a low and a high level and adds type and attribute. Type names come from tables keyed by type,
 * weapons or combo state, where PickName takes the variant that the flags ask for. GmSkUseHotkey
 * sends an action instead, once ChooseTarget has settled on a target. No state is kept here:
 * character, map and preferences are read anew on each call.
 */
#include "Windows/Skill/GmSkHelpers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Log.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Mission/MsCli.h"
#include "Settings/Pref.h"
#include "Text/ConstSealedDeck.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"

namespace {

constexpr u32 TEXT_RANGE = 859;
constexpr u32 TEXT_DESCRIPTION = 876;
constexpr u32 TEXT_DESCRIPTION_WITHOUT_TYPE = 877;
constexpr u32 TEXT_ATTRIBUTE_LINE = 878;
constexpr u32 TEXT_TITLE_LINE = 97702;

constexpr u32 TOP_LEVEL = 15;
constexpr u32 TOP_LEVEL_BY_POINTS = 12;  // that attribute points alone can reach

constexpr u32 SKILLFLAGS_REACH = SKILLFLAG_TOUCH | SKILLFLAG_HALF_RANGE;

constexpr char16_t FRACTION_WCHAR_LUT[] = {0, u'¼', u'½', u'¾'};

// ---- Names of the types; 0: no skill is like that ----

struct TypeName {
    u32 normal = 0;
    u32 elite = 0;
};
// A reach left out keeps zeros, and PickName asserts that no skill asks for it, so a new
// combination of flags needs its ids here first.
struct TypeNames {
    u32 key;
    TypeName plain;
    TypeName touch = {};
    TypeName halfRange = {};
};

constexpr TypeNames s_typeNames[] = {
    {1, {34036}},
    {2, {931}},
    {SKILL_TYPE_STANCE, {956, 957}},
    {SKILL_TYPE_CALL, {948, 949}, {64891, 64889}, {64890, 71977}},
    {SKILL_TYPE_SPELL, {946, 947}, {64888, 64886}, {64887, 71976}},
    {SKILL_TYPE_BLESSING, {950, 951}, {950, 951}},
    {7, {936, 937}, {64885, 64884}, {82819, 82818}},
    {SKILL_TYPE_CONDITION, {940, 941}},
    {9, {32224, 32225}},
    {10, {960, 961}, {64895, 64894}, {71979, 71978}},
    {11, {32222, 32223}},
    {12, {952, 953}},
    {13, {52243}},
    {15, {944, 945}},
    {16, {942, 943}},
    {19, {923, 924}},
    {20, {938, 939}},
    {21, {958, 959}},
    {23, {32219}},
    {24, {32220, 32221}},
    {SKILL_TYPE_WEAPON_CHARM, {954, 955}},
    {26, {38863, 39729}},
    {27, {36382, 36383}},
    {28, {18450, 18451}},
    {SKILL_TYPE_DISGUISE, {51773}},
};
// Stands apart because its key is that of the ordinary blessing row, and FindNames stops at the
// first match. The touch ids repeat the plain ones so that a touch blessing passes the asserts in
// PickName.
constexpr TypeNames FLASH_BLESSING_NAMES{SKILL_TYPE_BLESSING, {92313, 92312}, {92313, 92312}};

constexpr u32 ATTACK_DAGGERS = 0x08;
constexpr u32 ATTACK_MELEE = 0xB9;
// The key is the whole set of weapon bits, compared for equality: ATTACK_MELEE is 0x80 + 0x20 +
// 0x10 + 0x08 + 0x01 = 0xB9 and finds its own row, not those of its parts.
constexpr TypeNames s_attackNames[] = {
    // by the weapons
    {0x01, {913, 914}},
    {0x02, {915, 916}, {}, {64883, 71973}},
    {0x10, {917, 918}},
    {0x20, {36630, 36631}},
    {0x40, {36632, 36633}, {71975, 71974}},
    {0x46, {40705, 40706}},
    {0x80, {921, 922}},
    {ATTACK_MELEE, {919, 920}},
    {0xFF, {911, 912}},
};
constexpr TypeNames s_daggerNames[] = {{1, {927, 928}}, {2, {929, 930}}, {3, {925, 926}}};  // by the combo state

const TypeNames* FindNames(std::span<const TypeNames> table, u32 key) {
    const auto found = std::ranges::find(table, key, &TypeNames::key);
    return found != table.end() ? &*found : nullptr;
}

// The flags must name at most one reach, and a name that the row lacks is caught by an assert.
// Type 7 with touch and elite gives 64884, without flags 936.
u32 PickName(const TypeNames& names, u32 skillFlags) {
    ASSERT(!((skillFlags & SKILLFLAG_HALF_RANGE) && (skillFlags & SKILLFLAG_TOUCH)));
    if (!names.touch.normal) ASSERT(!(skillFlags & SKILLFLAG_TOUCH));
    if (!names.halfRange.normal) ASSERT(!(skillFlags & SKILLFLAG_HALF_RANGE));
    if (!names.plain.elite) ASSERT(!(skillFlags & SKILLFLAG_ELITE));
    const TypeName& name = skillFlags & SKILLFLAG_TOUCH        ? names.touch
                           : skillFlags & SKILLFLAG_HALF_RANGE ? names.halfRange
                                                               : names.plain;
    return skillFlags & SKILLFLAG_ELITE ? name.elite : name.normal;
}

u32 GetGlobalTypeText(const SkillRow& row, u32 skillFlags, u32 skillId) {
    static constexpr TypeNames BY_TITLE[] = {{40, {73526, 73527}}};
    static constexpr TypeNames BY_PROFESSION[] = {{2, {932, 933}}, {8, {934, 935}}};
    const TypeNames* names = FindNames(BY_TITLE, row.title);
    if (!names) names = FindNames(BY_PROFESSION, row.profession);
    if (names) return PickName(*names, skillFlags);
    LogMsg(LOG_ERROR,
           "There is no string to describe a global skill that is associated with profession %u and title %u. "
           "(skill %u)",
           row.profession, row.title, skillId);
    return TEXT_UNKNOWN;
}

// A title goes before an attribute, in the same order as in GmSkGetAttributeLevel, so the line
// names what the level is taken from.
const char16_t* GetAttributeLine(const SkillRow& row) {
    if (row.title != TITLES)
        return TextEncodeIdArgs(TEXT_TITLE_LINE, {{TEXT_CODED1, TextEncodeId(ConstTitleGetData(row.title).name)}});
    if (row.attribute == CHAR_ATTRIBS || row.type == SKILL_TYPE_CONDITION) return TextEncodeId(TEXT_EMPTY);
    return TextEncodeIdArgs(TEXT_ATTRIBUTE_LINE, {{TEXT_CODED1, TextEncodeId(ConstAttribGetName(row.attribute))}});
}

// Scales the points of the title's current tier, so the level moves when the tier does. Half of
// maxPoints already gives the top: 250 points of 1000 yield 250 * 30 / 1000 = 7, 500 yield 15, and
// more is cut to 15.
u32 GetTitleLevel(u32 title) {
    constexpr u32 TIER_FLAG_TENTHS = 0x1;  // its points say nothing of a level
    constexpr u64 LEVELS_AT_MAXIMUM = 2 * TOP_LEVEL;
    if (!CharCliHasTitle(title)) return 0;
    const CharTitle* const entry = CharCliGetTitle(title);
    const CharTitleTier* const tier = entry ? CharCliGetTitleTier(entry->tier) : nullptr;
    // The tier has to be tested first: a null one also covers a null entry, which the last test
    // reads through. A maxPoints of 0 would divide by zero below.
    if (!tier || tier->flags & TIER_FLAG_TENTHS || !entry->maxPoints) return 0;
    return static_cast<u32>(std::min<u64>(tier->points * LEVELS_AT_MAXIMUM / entry->maxPoints, TOP_LEVEL));
}

// Takes the second of the player's targets only when neither the first nor his own character will do.
u32 ChooseTarget(u32 agentId, u32 targetType) {
    if (targetType == SKILL_TARGET_NONE) return 0;
    const auto valid = [](u32 id) { return id && AvValidate(id) ? id : 0; };
    const auto suits = [=](u32 id) { return id && CharCliSkillCanTarget(targetType, id); };
    const u32 manual = valid(AvGetManualTarget());
    u32 first = manual, second = valid(AvGetAutoTarget());
    // A fresh automatic target is tried before the manual one.
    if (second && AvIsAutoTargetFresh()) std::swap(first, second);

    if (suits(first)) return first;
    if (suits(agentId)) return agentId;
    // When nothing suits, the manual target goes out as it is, or 0 if there is none.
    if (!suits(second)) return manual;
    AvSetManualTarget(second);
    return second;
}

}  // namespace

// ---- Texts ----

const char16_t* GmSkGetDescriptionFor(u32 skillId, u32 agentId) {
    return agentId ? GmSkGetDescriptionAtLevel(skillId, GmSkGetAttributeLevel(skillId, agentId))
                   : GmSkGetDescriptionDefault(skillId);
}

void GmSkAppendScaledValue(TArray<char16_t>& buffer, u32 valueAt0, u32 valueAt15, u32 levelLow, u32 levelHigh) {
    const u32 low = ConstSkillScaleValue(levelLow, valueAt0, valueAt15);
    const u32 high = ConstSkillScaleValue(levelHigh, valueAt0, valueAt15);
    // Colour marks a value that scales, even where both levels give the same number and no range
    // is shown. Both tags hang on this one flag, so they stay paired.
    const bool dependsOnLevel = valueAt0 != valueAt15;
    buffer.Truncate(0);
    if (dependsOnLevel) TextAppendIdArgsToBuffer(buffer, TEXT_LITERAL, {{TEXT_STR1, u"<c=#8fff8f>"}});
    if (low == high)
        TextAppendIdArgsToBuffer(buffer, TEXT_NUMBER, {{TEXT_NUM1, low}});
    else
        TextAppendIdArgsToBuffer(buffer, TEXT_RANGE, {{TEXT_NUM1, low}, {TEXT_NUM2, high}});
    if (dependsOnLevel) TextAppendIdArgsToBuffer(buffer, TEXT_LITERAL, {{TEXT_STR1, u"</c>"}});
}

const char16_t* GmSkGetDescription(u32 skillId, u32 levelLow, u32 levelHigh, bool isConcise) {
    const SkillRow& row = ConstSkillGetData(skillId);
    // These have to live until the body is encoded, as Data() points into them.
    TArray<char16_t> values[3];
    for (u32 i = 0; i < arrsize(values); ++i)
        GmSkAppendScaledValue(values[i], row.values[i].valueAt0, row.values[i].valueAt15, levelLow, levelHigh);
    const char16_t* const body = TextEncodeIdArgs(
        isConcise ? row.conciseDescription : row.fullDescription,
        {{TEXT_CODED1, values[0].Data()}, {TEXT_CODED2, values[1].Data()}, {TEXT_CODED3, values[2].Data()}});
    const char16_t* const attribute = GetAttributeLine(row);

    const u32 type = GmSkGetTypeText(skillId, false);
    if (type == TEXT_EMPTY)
        return TextEncodeIdArgs(TEXT_DESCRIPTION_WITHOUT_TYPE, {{TEXT_CODED1, body}, {TEXT_CODED2, attribute}});
    return TextEncodeIdArgs(TEXT_DESCRIPTION,
                            {{TEXT_CODED1, TextEncodeId(type)}, {TEXT_CODED2, body}, {TEXT_CODED3, attribute}});
}

u32 GmSkGetDefaultTopLevel(u32 skillId) {
    // GetTitleLevel can reach 15 but attribute points stop at 12, so the default range is 0 to 15
    // for title skills and 0 to 12 for others.
    return ConstSkillGetData(skillId).title != TITLES ? TOP_LEVEL : TOP_LEVEL_BY_POINTS;
}

const char16_t* GmSkGetDescriptionDefault(u32 skillId) {
    return GmSkGetDescription(skillId, 0, GmSkGetDefaultTopLevel(skillId), PrefGetFlag(PREF_FLAG_CONCISE_SKILLS));
}

const char16_t* GmSkGetDescriptionAtLevel(u32 skillId, u32 level) {
    return GmSkGetDescription(skillId, level, level, PrefGetFlag(PREF_FLAG_CONCISE_SKILLS));
}

u32 GmSkGetTypeText(u32 skillId, bool isPlain) {
    const SkillRow& row = ConstSkillGetData(skillId);
    const bool isNameless = row.type == 17 || row.type == 18;
    // The empty id is a valid answer, by which GmSkGetDescription picks the template without a
    // type; a failed lookup gives TEXT_UNKNOWN.
    if (isNameless || (row.type == SKILL_TYPE_DISGUISE && MissionCliIsMapChapter5())) return TEXT_EMPTY;

    // Cut down to what the name should say. Dropping the reach also keeps PickName from asserting
    // on types that have no touch or half range name.
    u32 skillFlags = row.flags;
    if (isPlain) skillFlags &= ~SKILLFLAG_ELITE;
    if (isPlain || !PrefGetFlag(PREF_FLAG_CONCISE_SKILLS)) skillFlags &= ~SKILLFLAGS_REACH;  // the full text says it
    if (row.type == SKILL_TYPE_ATTACK)
        return GmSkGetAttackTypeText(row.attackCompat, row.comboState, skillFlags, skillId);
    if (row.type == SKILL_TYPE_GLOBAL) return GetGlobalTypeText(row, skillFlags, skillId);
    return GmSkGetTypeTextByType(row.type, skillFlags, skillId);
}

u32 GmSkGetTypeTextByType(u32 type, u32 skillFlags, u32 skillId) {
    if (type == SKILL_TYPE_BLESSING && skillFlags & SKILLFLAG_FLASH) return PickName(FLASH_BLESSING_NAMES, skillFlags);
    if (const TypeNames* names = FindNames(s_typeNames, type)) return PickName(*names, skillFlags);
    LogMsg(LOG_ERROR, "There is no string to describe skill %u's type.", skillId);
    return TEXT_UNKNOWN;
}

// A melee attack keeps its weapon name in any combo state below CHAR_COMBO_STATES, while daggers
// with a combo state are named by that state. With state 2 and the elite flag, 0x08 gives 930 and
// 0xB9 gives 920.
u32 GmSkGetAttackTypeText(u32 attackCompat, u32 comboState, u32 skillFlags, u32 skillId) {
    const TypeNames* names = nullptr;
    if (!comboState || (attackCompat == ATTACK_MELEE && comboState < CHAR_COMBO_STATES))
        names = FindNames(s_attackNames, attackCompat);
    else if (attackCompat == ATTACK_DAGGERS)
        names = FindNames(s_daggerNames, comboState);
    if (names) return PickName(*names, skillFlags);

    if (comboState) {
        LogMsg(LOG_ERROR,
               "There is no string to describe an attack skill that provides combo state %u and has attackCompat "
               "flags of 0x%04x. (skill %u)",
               comboState, attackCompat, skillId);
    } else {
        LogMsg(LOG_ERROR,
               "There is no string to describe an attack skill with attackCompat flags of 0x%04x. (skill %u)",
               attackCompat, skillId);
    }
    return TEXT_UNKNOWN;
}

const char16_t* GmSkGetBaseTypeText(u32 skillId) {
    return TextEncodeId(GmSkGetTypeText(skillId, true));
}

const char16_t* GmSkGetAttributeText(u32 skillId) {
    const u32 attribute = ConstSkillGetData(skillId).attribute;
    return TextEncodeId(attribute == CHAR_ATTRIBS ? TEXT_EMPTY : ConstAttribGetName(attribute));
}

const char16_t* GmSkGetProfessionText(u32 profession) {
    return TextEncodeId(profession < CHAR_PROFESSIONS ? ConstCharGetProfessionName(profession) : TEXT_UNKNOWN);
}

const char16_t* GmSkTextInColor(const char16_t* openingTag, const char16_t* codedText) {
    const char16_t* opened = TextConcatCoded(TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, openingTag}}), codedText);
    return TextConcatIdArgs(opened, TEXT_LITERAL, {{TEXT_STR1, u"</c>"}});
}

const char16_t* GmSkFormatQuarters(f32 value) {
    ASSERT(value >= 0);
    if (value == 0) return TextEncodeId(TEXT_EMPTY);
    // Rounds to the nearest quarter, but a positive value shows at least ¼: 0.1 * 4 rounds to 0
    // and is raised to 1. 1.5 makes 6 quarters, so 6 / 4 = 1 is the whole and 6 % 4 = 2 picks ½.
    const u32 quarters = std::max(static_cast<u32>(std::lround(value * 4)), 1u);
    const char16_t* const whole =
        quarters < 4 ? TextEncodeId(TEXT_EMPTY) : TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, quarters / 4}});
    if (quarters % 4 == 0) return whole;
    const char16_t fraction[] = {FRACTION_WCHAR_LUT[quarters % 4], 0};
    return TextConcatIdArgs(whole, TEXT_LITERAL, {{TEXT_STR1, fraction}});
}

// ---- Rules ----

u32 GmSkGetAttributeLevel(u32 skillId, u32 agentId) {
    ASSERT(skillId);
    ASSERT(agentId);
    const SkillRow& row = ConstSkillGetData(skillId);
    // GetTitleLevel takes no agent and reads the player's titles, so a hero gets 0 rather than the
    // player's level.
    if (row.title != TITLES) return CharCliHeroFindByAgent(agentId) ? 0 : GetTitleLevel(row.title);
    if (row.attribute == CHAR_ATTRIBS) return 0;
    // Clamped while still signed, since a negative level would become a huge one in the cast.
    return static_cast<u32>(std::max(CharCliAttribGet(agentId, row.attribute)->effective, 0));
}

f32 GmSkGetActivationTime(u32 skillId) {
    return ConstSkillGetData(skillId).activationTime;
}

TArray<u32> GmSkGetUnlocked() {
    const CBitArray* unlockedSkills = nullptr;
    AccountCliGetUnlockedSkills(&unlockedSkills);
    ASSERT(unlockedSkills);
    TArray<u32> skills;
    // Next has to move past its argument for the loop to end, so starting from 0 leaves out id 0,
    // which means no skill.
    for (u32 skillId = unlockedSkills->Next(0); skillId < SKILLS; skillId = unlockedSkills->Next(skillId))
        skills.Add(skillId);
    return skills;
}

u32 GmSkGetFormForMap(u32 skillId) {
    const SkillRow& row = ConstSkillGetData(skillId);
    // sealedDeckSkill links the two forms both ways: a plain row names its variant, a variant its
    // original, and SKILLS means there is none. A variant is returned as it is, because its link
    // would lead back to the original.
    if (row.flags & SKILLFLAG_VARIANT || row.sealedDeckSkill == SKILLS) return skillId;
    const bool isContest =
        MissionCliGetMapFlags() & MISSION_TEAMS || MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL;
    return isContest ? row.sealedDeckSkill : skillId;
}

u32 GmSkGetOriginal(u32 skillId) {
    const SkillRow& row = ConstSkillGetData(skillId);
    return row.flags & SKILLFLAG_VARIANT && row.sealedDeckSkill != SKILLS ? row.sealedDeckSkill : skillId;
}

bool GmSkIsInSealedDeck(u32 skillId) {
    const SkillRow& row = ConstSkillGetData(skillId);
    const u32 seed = PrefGetValue(PREF_VALUE_SEALED_SEED);
    const bool isElite = row.flags & SKILLFLAG_ELITE;
    // A skill counts as drawn under its own profession or under none, both worked out from the
    // same seed.
    return ConstSealedDeckHasSkill(skillId, seed, row.profession, isElite) ||
           ConstSealedDeckHasSkill(skillId, seed, CHAR_PROFESSION_NONE, isElite);
}

u32 GmSkGetStrikes(u32 skillId) {
    constexpr u32 ADRENALINE_A_STRIKE = 25;
    // Rounds up, as part of a strike still takes a whole one: 100 gives 124 / 25 = 4, 101 gives
    // 125 / 25 = 5, and 0 gives 0.
    return (ConstSkillGetData(skillId).adrenalineCost + ADRENALINE_A_STRIKE - 1) / ADRENALINE_A_STRIKE;
}

// The order matters: a map's bans hold even where ConstMissionAllowsAllSkills is true, and a
// sealed deck settles the answer before chapters are looked at. Skill 0, an empty slot, is
// allowed.
bool GmSkIsAllowedInMap(u32 skillId) {
    constexpr u32 ELITE_RULE_ALLOWED = 20;
    if (!skillId) return true;
    const SkillRow& row = ConstSkillGetData(skillId);
    const bool isElite = row.flags & SKILLFLAG_ELITE;
    const u32 mapId = MissionCliGetMapId();
    if (mapId != MISSIONS) {
        const MissionRow& map = ConstMissionGetData(mapId);
        if (row.flags & SKILLFLAGS_NOT_FOR_TEAMS && map.flags & MISSION_TEAMS) return false;
        if (isElite && map.category == MISSION_CATEGORY_NO_ELITE && map.eliteRule != ELITE_RULE_ALLOWED) return false;
    }
    if (ConstMissionAllowsAllSkills(mapId)) return true;
    if (ConstSealedDeckIsMap(mapId) && PrefGetValue(PREF_VALUE_SEALED_SEED)) {
        if (isElite && row.profession != CharCliAgentGetPrimaryProfession(CharCliAgentGetControlled())) return false;
        // Asks for the original, so a variant is allowed when its original is in the deck.
        return GmSkIsInSealedDeck(GmSkGetOriginal(skillId));
    }
    if (!row.chapter) return true;
    const bool isPvp = MissionCliIsPvpMap() || CharCliIsPvpCharacter();
    // Bit n of the mask stands for chapter n: 0b1010 >> 3 & 1 is 1 and allows chapter 3, while
    // chapter 2 gives 0.
    return (isPvp ? MissionCliGetPvpChapterMask() : MissionCliGetPvmChapterMask()) >> row.chapter & 1;
}

u32 GmSkUseHotkey(u32 agentId, u32 hotkeyIndex) {
    ASSERT(agentId);
    ASSERT(hotkeyIndex < CHAR_SKILL_HOTKEYS);
    // ChooseTarget reads the player's own targets and falls back on agentId, so both must belong
    // to the same character.
    ASSERT(CharCliAgentGetControlled() == agentId);
    u32 skillId, copy;
    CharCliSkillBarGetSkill(agentId, hotkeyIndex, &skillId, &copy);
    if (!skillId) return 0;
    const u32 target = ChooseTarget(agentId, ConstSkillGetData(skillId).targetType);
    return CharCliUseSkill(agentId, hotkeyIndex, target, GmChatIsCalloutKeyDown());
}
