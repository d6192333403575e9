/*
 * Builds the tables of attributes and skills at compile time and answers questions about them:
 * rows, names, costs, scaled values and which skills clash on a bar. s_attribs feeds s_attrib,
 * whose professions are the keys by which SortAttribs orders s_sortedAttribs;
 * ConstAttribEnumByProfession then walks one profession's run in it. These tables must therefore
 * stand in this order. Skill rows are written by hand, and a loop adds icons and text ids before
 * they become s_skill. No function keeps state; an enumeration lives in the cursor of its caller.
 */
#include "Text/ConstSkill.h"

#include <algorithm>
#include <cmath>

#include "Text/ConstChar.h"
#include "Text/ConstFile.h"
#include "Text/ConstTable.h"

namespace {

// ---- Attributes ----

struct AttribSource {
    u32 profession;
    bool isPrimary;
};
// The position is the attribute's id, and each profession has a run of four that starts with its
// primary one. The runs don't go by profession: ids 4 to 7 belong to 3, and 8 to 11 to 2. The
// skill rows use these ids, as skill 25 does with profession 2 and attribute 9, so a new entry in
// the middle would shift their attributes.
constexpr AttribSource s_attribs[] = {
    {1, true}, {1, false}, {1, false}, {1, false},  // of the warden
    {3, true}, {3, false}, {3, false}, {3, false},  // of the mender
    {2, true}, {2, false}, {2, false}, {2, false},  // of the forester
    {4, true}, {4, false}, {4, false}, {4, false},  // of the hedge witch
    {5, true}, {5, false}, {5, false}, {5, false},  // of the minstrel
    {6, true}, {6, false}, {6, false}, {6, false},  // of the lamplighter
};

constexpr auto s_attrib = [] {
    std::array<AttribRow, CHAR_ATTRIBS> rows{};
    for (u32 i = 0; i < CHAR_ATTRIBS; ++i) {
        // Ids beyond s_attribs keep this filler. CHAR_PROFESSIONS is above every valid profession,
        // so they sort behind the real attributes, and no valid profession finds them.
        rows[i] = {CHAR_PROFESSIONS, false, TEXT_NONE, TEXT_NONE};
        if (i >= std::size(s_attribs)) continue;
        // Name and description alternate: attribute 5 has TEXT_ATTRIBS + 10 and + 11.
        rows[i] = {s_attribs[i].profession, s_attribs[i].isPrimary, TEXT_ATTRIBS + 2 * i, TEXT_ATTRIBS + 2 * i + 1};
    }
    return rows;
}();

// The attributes by profession. Those of one profession come in the order in which this sort leaves them.
constexpr void SortAttribs(u8* begin, u8* end) {
    // Ranges are half-open, and one with fewer than two attributes ends the recursion. With
    // professions 3, 1, 2 the middle 1 becomes the pivot and goes to the front, nothing is
    // smaller, and the call for the rest turns 3, 2 into 2, 3.
    if (end - begin < 2) return;
    const auto getKey = [](const u8* attrib) { return s_attrib[*attrib].profession; };
    // Taking the middle as pivot splits input that is already in order about evenly.
    std::swap(*begin, begin[(end - begin) / 2]);
    const u32 pivot = getKey(begin);
    u8 *up = begin + 1, *down = end - 1;
    for (;;) {
        // The test against end comes first, since a pivot with the highest profession lets up run
        // to the end of the range, where nothing may be read.
        while (up < end && getKey(up) <= pivot)
            ++up;
        while (down > begin && getKey(down) >= pivot)
            --down;
        if (up >= down) break;
        // Only down moves on. up now stands on a smaller profession, which the next round passes.
        std::swap(*up, *down--);
    }
    // down has stopped on a smaller profession or on the pivot itself, so this swap brings the
    // pivot to its final place. What lies between down and up equals the pivot and needs no
    // further sorting.
    std::swap(*begin, *down);
    SortAttribs(begin, down);
    SortAttribs(up, end);
}

// Holds attribute ids, not rows, in rising order of profession, as the binary search in
// ConstAttribEnumByProfession requires. An id must fit into a u8.
constexpr auto s_sortedAttribs = [] {
    std::array<u8, CHAR_ATTRIBS> sorted{};
    for (u32 i = 0; i < CHAR_ATTRIBS; ++i)
        sorted[i] = static_cast<u8>(i);
    SortAttribs(sorted.data(), sorted.data() + CHAR_ATTRIBS);
    return sorted;
}();

// ---- Skills ----

// clang-format off
constexpr auto s_skill = [] {
    // The first number of a row is the skill's id, which needn't rise from row to row: 345, 411
    // and 3068 stand before 25. The order still counts, because the loop below gives out text ids
    // by it; a row put in the middle shifts the texts of those behind it. 411 and 3068 name each
    // other as sealedDeckSkill, but only 411 sets isPlayable, which a drawn deck asks for.
    ConstTableRow<SkillRow> rows[] = {
        {1, {.type = 14, .attackCompat = 0xFF,
             .profession = 1, .attribute = 1, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .values = {{5, 25}}, .recharge = 6, .isPlayable = true}},
        {2, {.type = 14, .attackCompat = 0xB9,
             .profession = 1, .attribute = 1, .targetType = SKILL_TARGET_FOE, .adrenalineCost = 100,
             .values = {{4, 16}}, .isPlayable = true}},
        {3, {.type = 14, .flags = SKILLFLAG_ELITE, .attackCompat = 0xB9,
             .profession = 1, .attribute = 2,
             .targetType = SKILL_TARGET_FOE, .adrenalineCost = 200, .values = {{10, 40}}, .isPlayable = true}},
        {4, {.type = 14, .attackCompat = 0xB9,
             .profession = 1, .attribute = 2, .targetType = SKILL_TARGET_FOE, .energyIndex = 2,
             .recharge = 15, .isPlayable = true}},
        {5, {.type = 3, .profession = 1, .attribute = 3, .energyIndex = 1, .activationTime = 0.25f,
             .values = {{4, 12}}, .recharge = 20, .isPlayable = true}},
        {6, {.type = 4, .profession = 1, .attribute = 3, .energyIndex = 2, .values = {{5, 15}}, .recharge = 30,
             .isPlayable = true}},
        {7, {.type = 3, .profession = 1, .attribute = 0, .adrenalineCost = 80, .values = {{20, 80}},
             .isPlayable = true}},
        {8, {.type = 4, .profession = 1, .attribute = 0, .energyIndex = 1, .values = {{2, 8}}, .recharge = 12,
             .isPlayable = true}},
        {9, {.type = 5, .profession = 3, .attribute = 5, .targetType = SKILL_TARGET_FRIEND, .energyIndex = 1,
             .activationTime = 1, .values = {{20, 100}}, .recharge = 2, .isPlayable = true}},
        {10, {.type = 6, .profession = 3, .attribute = 5, .targetType = SKILL_TARGET_FRIEND, .energyIndex = 1,
             .activationTime = 1, .values = {{3, 12}}, .recharge = 5, .isPlayable = true}},
        {11, {.type = 5, .profession = 3, .attribute = 4, .targetType = SKILL_TARGET_DEAD_FRIEND,
             .energyIndex = 3, .activationTime = 5, .values = {{25, 75}}, .recharge = 10, .isPlayable = true}},
        {12, {.type = 5, .profession = 3, .attribute = 6, .targetType = SKILL_TARGET_OTHER_FRIEND,
             .stat4Value = 10, .activationTime = 0.75f, .values = {{30, 130}}, .recharge = 3,
             .isPlayable = true}},
        {13, {.type = 6, .flags = SKILLFLAG_ELITE, .profession = 3, .attribute = 6, .energyIndex = 2,
             .activationTime = 2, .special = 0x20000, .values = {{2, 7}}, .recharge = 12, .isPlayable = true}},
        {14, {.type = 7, .profession = 3, .attribute = 7, .targetType = SKILL_TARGET_FOE, .energyIndex = 2,
             .activationTime = 2, .values = {{5, 20}}, .recharge = 10, .isPlayable = true}},
        {15, {.type = 5, .flags = SKILLFLAG_TOUCH, .profession = 3, .attribute = 7,
             .targetType = SKILL_TARGET_FOE, .energyIndex = 1, .activationTime = 0.75f, .values = {{10, 60}},
             .recharge = 8, .isPlayable = true}},
        {16, {.type = 5, .profession = 3, .attribute = 4, .activationTime = 3, .values = {{5, 15}},
             .recharge = 25, .isPlayable = true}},
        {17, {.type = 5, .energyIndex = 1, .activationTime = 2, .recharge = 15, .isPlayable = true}},
        {18, {.type = 3, .energyIndex = 1, .recharge = 20, .isPlayable = true}},
        {19, {.type = 5, .targetType = SKILL_TARGET_FOE, .activationTime = 1, .recharge = 3,
             .isPlayable = true}},
        {20, {.type = 3, .energyIndex = 1, .recharge = 45, .isPlayable = true}},
        {21, {.type = 5, .flags = SKILLFLAG_SEVERAL, .targetType = SKILL_TARGET_DEAD_FRIEND,
             .activationTime = 3, .recharge = SKILL_RECHARGE_NEVER, .isPlayable = true}},
        {22, {.type = 7, .targetType = SKILL_TARGET_FOE, .energyIndex = 1, .activationTime = 1, .recharge = 30,
             .isPlayable = true}},
        {23, {.type = 4, .targetType = SKILL_TARGET_ANY, .recharge = 5, .isPlayable = true}},
        {24, {.type = 5, .targetType = SKILL_TARGET_OTHER_FRIEND, .activationTime = 1, .recharge = 10,
             .isPlayable = true}},
        {345, {.type = 3, .profession = 1, .attribute = 0, .energyIndex = 1, .values = {{4, 14}},
             .recharge = 15, .isPlayable = true}},
        {411, {.type = 5, .sealedDeckSkill = 3068, .targetType = SKILL_TARGET_ANY, .activationTime = 3,
             .isPlayable = true}},
        {3068, {.type = 5, .flags = SKILLFLAG_VARIANT, .sealedDeckSkill = 411, .targetType = SKILL_TARGET_ANY,
             .activationTime = 3}},
        {25, {.type = 14, .attackCompat = 0x02, .profession = 2, .attribute = 9, .targetType = SKILL_TARGET_FOE,
             .energyIndex = 1, .values = {{6, 26}}, .recharge = 5, .isPlayable = true}},
        {26, {.type = 14, .attackCompat = 0x02, .profession = 2, .attribute = 9, .targetType = SKILL_TARGET_FOE,
             .energyIndex = 1, .values = {{4, 12}}, .recharge = 10, .isPlayable = true}},
        {27, {.type = 14, .attackCompat = 0x02, .profession = 2, .attribute = 9, .targetType = SKILL_TARGET_FOE,
             .energyIndex = 2, .values = {{5, 20}}, .recharge = 8, .isPlayable = true}},
        {28, {.type = 14, .flags = SKILLFLAG_ELITE, .attackCompat = 0x02, .profession = 2, .attribute = 8,
             .targetType = SKILL_TARGET_FOE, .energyIndex = 2, .values = {{12, 48}}, .recharge = 10, .isPlayable = true}},
        {29, {.type = 21, .profession = 2, .attribute = 10, .energyIndex = 2, .activationTime = 1.5f,
             .values = {{3, 12}}, .recharge = 15, .isPlayable = true}},
        {30, {.type = 10, .profession = 2, .attribute = 10, .targetType = SKILL_TARGET_FOE, .energyIndex = 2,
             .activationTime = 1, .values = {{2, 7}}, .recharge = 15, .isPlayable = true}},
        {31, {.type = 10, .profession = 2, .attribute = 11, .energyIndex = 1, .activationTime = 1,
             .values = {{30, 120}}, .recharge = 12, .isPlayable = true}},
        {32, {.type = 3, .profession = 2, .attribute = 11, .energyIndex = 1, .values = {{4, 10}}, .recharge = 20,
             .isPlayable = true}},
        {33, {.type = 5, .profession = 4, .attribute = 13, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .activationTime = 0.5f, .values = {{10, 55}}, .recharge = 8, .isPlayable = true}},
        {34, {.type = 5, .profession = 4, .attribute = 13, .energyIndex = 3, .activationTime = 1,
             .values = {{15, 75}}, .recharge = 18, .isPlayable = true}},
        {35, {.type = 5, .profession = 4, .attribute = 14, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .activationTime = 1, .values = {{12, 60}}, .recharge = 2, .isPlayable = true}},
        {36, {.type = 5, .profession = 4, .attribute = 14, .targetType = SKILL_TARGET_FOE, .energyIndex = 3,
             .activationTime = 2, .values = {{6, 24}}, .recharge = 18, .isPlayable = true}},
        {37, {.type = 7, .profession = 4, .attribute = 14, .targetType = SKILL_TARGET_FOE, .energyIndex = 2,
             .activationTime = 1, .values = {{3, 11}}, .recharge = 8, .isPlayable = true}},
        {38, {.type = 5, .profession = 4, .attribute = 15, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .activationTime = 1, .values = {{10, 45}}, .recharge = 6, .isPlayable = true}},
        {39, {.type = 5, .flags = SKILLFLAG_ELITE, .profession = 4, .attribute = 15, .targetType = SKILL_TARGET_FOE,
             .energyIndex = 2, .activationTime = 1, .values = {{25, 90}}, .recharge = 8, .isPlayable = true}},
        {40, {.type = 5, .profession = 4, .attribute = 12, .activationTime = 2, .values = {{20, 90}, {4, 14}},
             .recharge = 20, .isPlayable = true}},
        {41, {.type = 14, .attackCompat = 0x08, .profession = 5, .attribute = 17, .comboState = 1,
             .targetType = SKILL_TARGET_FOE, .adrenalineCost = 80, .values = {{10, 40}}, .isPlayable = true}},
        {42, {.type = 3, .profession = 5, .attribute = 17, .energyIndex = 1, .values = {{3, 8}}, .recharge = 15,
             .isPlayable = true}},
        {43, {.type = 27, .profession = 5, .attribute = 19, .energyIndex = 2, .activationTime = 1,
             .values = {{5, 15}}, .recharge = 18, .isPlayable = true}},
        {44, {.type = 27, .profession = 5, .attribute = 19, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .activationTime = 0.25f, .values = {{10, 45}}, .recharge = 10, .isPlayable = true}},
        {45, {.type = 27, .profession = 5, .attribute = 18, .energyIndex = 2, .activationTime = 1,
             .values = {{6, 16}}, .recharge = 20, .isPlayable = true}},
        {46, {.type = 27, .profession = 5, .attribute = 18, .energyIndex = 2, .activationTime = 1, .values = {{2, 8}},
             .recharge = 12, .isPlayable = true}},
        {47, {.type = 27, .flags = SKILLFLAG_ELITE, .profession = 5, .attribute = 18, .energyIndex = 3,
             .activationTime = 2, .values = {{15, 50}}, .recharge = 25, .isPlayable = true}},
        {48, {.type = 5, .profession = 5, .attribute = 16, .activationTime = 0.75f, .values = {{5, 15}},
             .recharge = 20, .isPlayable = true}},
        {49, {.type = 5, .profession = 6, .attribute = 21, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .activationTime = 1, .values = {{15, 65}}, .recharge = 3, .isPlayable = true}},
        {50, {.type = 5, .profession = 6, .attribute = 21, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .activationTime = 0.5f, .values = {{3, 9}}, .recharge = 12, .isPlayable = true}},
        {51, {.type = 11, .flags = SKILLFLAG_ELITE, .profession = 6, .attribute = 21, .energyIndex = 3,
             .activationTime = 1.5f, .values = {{5, 18}}, .recharge = 20, .isPlayable = true}},
        {52, {.type = 5, .profession = 6, .attribute = 22, .targetType = SKILL_TARGET_FOE, .energyIndex = 2,
             .activationTime = 0.75f, .values = {{15, 60}}, .recharge = 8, .isPlayable = true}},
        {53, {.type = 7, .profession = 6, .attribute = 22, .targetType = SKILL_TARGET_FOE, .energyIndex = 2,
             .activationTime = 1, .values = {{10, 40}}, .recharge = 12, .isPlayable = true}},
        {54, {.type = 6, .profession = 6, .attribute = 23, .targetType = SKILL_TARGET_FRIEND, .energyIndex = 1,
             .activationTime = 0.75f, .values = {{5, 15}}, .recharge = 8, .isPlayable = true}},
        {55, {.type = 6, .profession = 6, .attribute = 23, .targetType = SKILL_TARGET_FRIEND, .energyIndex = 2,
             .activationTime = 1, .values = {{5, 25}}, .recharge = 20, .isPlayable = true}},
        {56, {.type = 5, .profession = 6, .attribute = 20, .activationTime = 2, .values = {{8, 24}}, .recharge = 20,
             .isPlayable = true}},
        {57, {.type = 14, .attackCompat = 0x08, .comboState = 1, .targetType = SKILL_TARGET_FOE, .energyIndex = 1,
             .recharge = 4, .isPlayable = true}},
        {58, {.type = 14, .comboRequirement = 0x02, .attackCompat = 0x08, .comboState = 2,
             .targetType = SKILL_TARGET_FOE, .energyIndex = 1, .recharge = 4, .isPlayable = true}},
        {59, {.type = 14, .comboRequirement = 0x04, .attackCompat = 0x08, .comboState = 3,
             .targetType = SKILL_TARGET_FOE, .energyIndex = 1, .recharge = 8, .isPlayable = true}},
        {60, {.type = 3, .energyIndex = 1, .recharge = 15, .isPlayable = true}},
        {61, {.type = 26}},
    };
    // Runs on through the rows, three ids for each, without regard to the skill's id. Skill 25
    // stands behind 27 other rows, so its name is TEXT_SKILLS + 81, and its descriptions follow as
    // + 82 and + 83.
    u32 text = TEXT_SKILLS;
    for (auto& [skill, row] : rows) {
        // Icons go by the skill's id, so moving a row changes its texts but not its picture.
        row.icon = ConstFileSkillIcon(skill);
        row.iconHd = ConstFileSkillIconHd(skill);
        row.name = text++;
        row.conciseDescription = text++;
        row.fullDescription = text++;
    }
    return MakeConstTable<SKILLS>(rows);
}();
// clang-format on

constexpr u32 ENERGY_INDEXES = 19;

}  // namespace

const AttribRow& ConstAttribGetData(u32 attrib) {
    ASSERT(attrib < CHAR_ATTRIBS);
    return s_attrib[attrib];
}

u32 ConstAttribGetName(u32 attrib) {
    return ConstAttribGetData(attrib).name;
}

u32 ConstAttribGetDescription(u32 attrib) {
    return ConstAttribGetData(attrib).description;
}

// Gives one attribute per call. Start with *cursor at 0, leave it alone between calls, and stop at
// CHAR_ATTRIBS, which means that there are no more. For profession 2 the calls give ids 8 to 11,
// in the order of s_sortedAttribs.
u32 ConstAttribEnumByProfession(u32 profession, u32* cursor) {
    const auto getKey = [](u8 attrib) { return s_attrib[attrib].profession; };
    // 0 asks for the start of the run; for profession 2 that is place 4, behind the four
    // attributes of profession 1. Once an attribute has been given, the cursor is past 0, so the
    // search isn't repeated.
    if (!*cursor)
        *cursor = static_cast<u32>(std::ranges::lower_bound(s_sortedAttribs, profession, {}, getKey) -
                                   s_sortedAttribs.begin());
    // The end of the array must be tested before the entry is read. The cursor stays put at the
    // end of a run, so further calls keep giving CHAR_ATTRIBS.
    if (*cursor == CHAR_ATTRIBS || getKey(s_sortedAttribs[*cursor]) != profession) return CHAR_ATTRIBS;
    return s_sortedAttribs[(*cursor)++];
}

const SkillRow& ConstSkillGetData(u32 index) {
    ASSERT(index < SKILLS);
    return s_skill[index];
}

// Costs go in steps of 5: index 1 costs 5, index 3 costs 15 and the highest, 18, costs 90.
u32 ConstSkillGetEnergyCost(u32 energyIndex) {
    ASSERT(energyIndex < ENERGY_INDEXES);
    return 5 * energyIndex;
}

// Follows the straight line through the values at levels 0 and 15, and on beyond 15. From 5 to 25,
// level 12 adds 20 * 12 / 15 = 16 and gives 21; level 20 adds 26.67, rounded to 27, and gives 32.
u32 ConstSkillScaleValue(u32 level, u32 valueAt0, u32 valueAt15) {
    // The unsigned difference wraps for a falling value, and the cast to i32 brings back its sign:
    // from 10 to 4 it is -6. Without that cast the f32 would be about 4.29 billion.
    const f32 difference = static_cast<f32>(static_cast<i32>(valueAt15 - valueAt0));
    const f32 value = std::round(difference * static_cast<f32>(level) / 15.0f);
    // A falling value can pass 0 above level 15: from 3 to 0, level 20 gives 3 - 4 = -1. Without
    // the clamp the cast to u32 would make that a huge number.
    return static_cast<u32>(std::max(static_cast<i32>(valueAt0) + static_cast<i32>(value), 0));
}

// Tells which slots clash with putting skill into slot hotKey: bit n stands for slot n, and 0
// means no conflict. Each slot is compared with the new skill, not with the other slots.
u32 ConstSkillGetBarConflicts(u32 skill, u32 hotKey, std::span<const u32, 8> slotSkills) {
    const SkillRow& row = ConstSkillGetData(skill);
    u32 conflicts = 0;
    u32 notForTeams = 0;
    // Counts down from 7 to 0, as slot-- tests before it subtracts. The direction decides who is
    // reported for SKILLFLAG_NOT_FOR_TEAMS: the first two found, in the highest slots, are let
    // through.
    for (u32 slot = 8; slot--;) {
        const u32 otherSkill = slotSkills[slot];
        // The skill in hotKey is to be replaced, so it can't clash. 0 is an empty slot, and an id
        // from SKILLS on would fail the assertion in ConstSkillGetData.
        if (slot == hotKey || !otherSkill || otherSkill >= SKILLS) continue;
        const SkillRow& other = ConstSkillGetData(otherSkill);
        const u32 common = row.flags & other.flags;
        // Skill 21 has SKILLFLAG_SEVERAL and may fill more than one slot.
        const bool isSame = otherSkill == skill && !(row.flags & SKILLFLAG_SEVERAL);
        // Counts only while the new skill has the flag as well. With such skills in slots 1, 4 and
        // 6, the last two pass and only slot 1 is reported. The count must stay out of the
        // condition below, where an earlier reason would skip it.
        const bool isThird = common & SKILLFLAG_NOT_FOR_TEAMS && notForTeams++ >= 2;
        const bool areRivals = (row.title == 5 && other.title == 6) || (row.title == 6 && other.title == 5);
        // With skill 3 in slot 0, placing skill 13 in another slot sets bit 0, since both are
        // elite; a single elite skill clashes with nothing on that account.
        if (isSame || common & SKILLFLAG_ELITE || isThird || areRivals) conflicts |= 1u << slot;
    }
    return conflicts;
}
