/*
 * Turns a skill into a group code, a sort code and a coded title, using a strategy looked up by
 * sort method. GmSkListGetGrouping is the way in; the strategies share one signature, so those
 * that don't depend on a character simply ignore the agent. Where the order of groups is numeric,
 * the sort code repeats the group code. Where it should follow the names, groups share a sort code
 * and their titles decide.
 */
#include <cmath>

#include "Game/Char/CharCliSkill.h"
#include "Text/ConstMission.h"
#include "Text/ConstTitle.h"
#include "Text/TextApi.h"
#include "Windows/Skill/GmCtlSkListInternal.h"
#include "Windows/Skill/GmSkHelpers.h"

// To which group a skill belongs, for each way to sort a list.

namespace {

enum EGroupText : u32 {
    TEXT_NO_ATTRIBUTE = 886,
    TEXT_EVERY_CHAPTER = 888,
    TEXT_NO_COST = 892,
    TEXT_NO_PROFESSION = 57818,
    TEXT_OTHER_PROFESSION = 57819,
    TEXT_PRIMARY_PROFESSION = 57820,
    TEXT_PROFESSION = 57821,
    TEXT_SECONDARY_PROFESSION = 57822,
    TEXT_ADRENALINE = 58915,
    TEXT_ENERGY = 58916,
    TEXT_NO_RECHARGE = 58917,
    TEXT_NEVER_RECHARGES = 58918,
    TEXT_RECHARGE = 58919,
    TEXT_INSTANT = 58920,
    TEXT_ACTIVATION = 58921,
    TEXT_ELITE = 59869,
    TEXT_NOT_ELITE = 59870,
};

GmSkGrouping InOrder(u32 code, const char16_t* title) {
    return {code, code, title};
}

const char16_t* WithNumber(u32 text, u32 number) {
    return TextEncodeIdArgs(text, {{TEXT_NUM1, number}});
}

GmSkGrouping ByAttribute(u32 skillId, u32) {
    const SkillRow& row = ConstSkillGetData(skillId);
    // Tries the attribute, then the title, then neither. Title groups start at CHAR_ATTRIBS + 1,
    // so title 0 doesn't collide with CHAR_ATTRIBS, the code of the skills that have neither.
    if (row.attribute != CHAR_ATTRIBS) return {row.attribute, 0, GmSkGetAttributeText(skillId)};
    if (row.title != TITLES) return {CHAR_ATTRIBS + 1 + row.title, 1, TextEncodeId(ConstTitleGetData(row.title).name)};
    return {CHAR_ATTRIBS, 2, TextEncodeId(TEXT_NO_ATTRIBUTE)};
}

GmSkGrouping ByChapter(u32 skillId, u32) {
    const u32 chapter = ConstSkillGetData(skillId).chapter;
    return InOrder(chapter, TextEncodeId(chapter ? ConstChapterGetGroupName(chapter) : TEXT_EVERY_CHAPTER));
}

GmSkGrouping ByCost(u32 skillId, u32) {
    // The bases keep equal amounts of different costs apart: 5 energy gives 0x20005 and 5 strikes
    // give 0x10005, while 0 is left for skills without a cost. Amounts must stay below 0x10000.
    constexpr u32 ADRENALINE_GROUPS = 0x10000, ENERGY_GROUPS = 0x20000;
    // Energy is tested first, so a skill with both costs is grouped by its energy.
    if (const u32 energy = ConstSkillGetEnergyCost(ConstSkillGetData(skillId).energyIndex))
        return InOrder(ENERGY_GROUPS + energy, WithNumber(TEXT_ENERGY, energy));
    if (const u32 strikes = GmSkGetStrikes(skillId))
        return InOrder(ADRENALINE_GROUPS + strikes, WithNumber(TEXT_ADRENALINE, strikes));
    return InOrder(0, TextEncodeId(TEXT_NO_COST));
}

GmSkGrouping ByElite(u32 skillId, u32) {
    const bool isElite = ConstSkillGetData(skillId).flags & SKILLFLAG_ELITE;
    // Negated so that elite skills get 0 and the others 1.
    return InOrder(!isElite, TextEncodeId(isElite ? TEXT_ELITE : TEXT_NOT_ELITE));
}

GmSkGrouping ByProfession(u32 skillId, u32 agentId) {
    const u32 profession = ConstSkillGetData(skillId).profession;
    // The profession identifies the group, and the sort code only ranks its relation to the agent.
    // All professions that are neither primary nor secondary share rank 3 and so are ordered by
    // title.
    const auto group = [=](u32 sortCode, u32 text) {
        const char16_t* name = TextEncodeId(ConstCharGetProfessionName(profession));
        return GmSkGrouping{profession, sortCode, TextEncodeIdArgs(text, {{TEXT_CODED1, name}})};
    };
    if (profession == CHAR_PROFESSION_NONE) return group(0, TEXT_NO_PROFESSION);
    // Without an agent there is nothing to compare with, so every profession gets the same rank.
    if (!agentId) return group(4, TEXT_PROFESSION);
    if (profession == CharCliAgentGetPrimaryProfession(agentId)) return group(1, TEXT_PRIMARY_PROFESSION);
    if (profession == CharCliAgentGetSecondaryProfession(agentId)) return group(2, TEXT_SECONDARY_PROFESSION);
    return group(3, TEXT_OTHER_PROFESSION);
}

GmSkGrouping ByRecharge(u32 skillId, u32) {
    const u32 recharge = ConstSkillGetData(skillId).recharge;
    // SKILL_RECHARGE_NEVER is a marker and not a duration, so it must be caught before the value
    // is formatted as a time.
    if (recharge == SKILL_RECHARGE_NEVER) return InOrder(recharge, WithNumber(TEXT_NEVER_RECHARGES, 0));
    return InOrder(recharge, recharge ? WithNumber(TEXT_RECHARGE, recharge) : TextEncodeId(TEXT_NO_RECHARGE));
}

// Skills share a group where their types have the same name.
GmSkGrouping ByType(u32 skillId, u32) {
    constexpr u32 TYPE_PLAIN = 10, TYPE_PLAIN_TOO = 16;
    const SkillRow& row = ConstSkillGetData(skillId);
    // Both plain types become 10 here, so they get the same group code.
    const u32 type = row.type == TYPE_PLAIN_TOO ? TYPE_PLAIN : row.type;
    // Only attacks are divided by combo state. Other types get the constant CHAR_COMBO_STATES, so
    // that a stray value in their row can't split a group.
    const u32 combo = type == SKILL_TYPE_ATTACK ? row.comboState : CHAR_COMBO_STATES;
    // For attacks this is the compatible weapon value from the row, for blessings 1 with the flash
    // flag and 0 without, and for other types 0.
    const u32 detail =
        type == SKILL_TYPE_ATTACK ? row.attackCompat : type == SKILL_TYPE_BLESSING && row.flags & SKILLFLAG_FLASH;
    const u32 profession = type == SKILL_TYPE_GLOBAL ? row.profession : CHAR_PROFESSIONS;
    // Packs four fields into one code: combo 1, detail 2, type 3 and profession 4 give 0x10020304.
    // Nothing is masked, so profession and type must stay below 256, detail below 4096 and combo
    // below 16, or groups would run into each other. The constant sort code leaves the order to
    // the titles.
    return {(combo << 28) + (detail << 16) + (type << 8) + profession, 0, GmSkGetBaseTypeText(skillId)};
}

GmSkGrouping ByActivation(u32 skillId, u32) {
    const f32 seconds = ConstSkillGetData(skillId).activationTime;
    // Whole milliseconds give the fractional time an exact code: 0.75 seconds becomes 750.
    return InOrder(static_cast<u32>(std::lround(seconds * 1000)),
                   seconds > 0 ? TextEncodeIdArgs(TEXT_ACTIVATION, {{TEXT_CODED1, GmSkFormatQuarters(seconds)}})
                               : TextEncodeId(TEXT_INSTANT));
}

// Indexed by sort method, so the order must match the SKILL_LIST_SORT constants.
constexpr GmSkGrouping (*s_strategies[SKILL_LIST_SORT_METHODS])(u32 skillId, u32 agentId) = {
    ByAttribute, ByChapter, ByCost, ByElite, ByProfession, ByRecharge, ByType, ByActivation,
};

}  // namespace

GmSkGrouping GmSkListGetGrouping(u32 sortMethod, u32 skillId, u32 agentId) {
    ASSERT(sortMethod < SKILL_LIST_SORT_METHODS);
    return s_strategies[sortMethod](skillId, agentId);
}
