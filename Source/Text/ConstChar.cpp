/*
 * Turns small character numbers into string ids by adding them to the first id of a block, so the
 * texts must lie in the order of the numbers.
 */
#include "Text/ConstChar.h"

#include "Base/Assert.h"
#include "Text/TextId.h"

namespace {

constexpr u32 s_profChapter[CHAR_PROFESSIONS] = {0, 0, 0, 0, 0, 0, 0, 2, 2, 3, 3};

}  // namespace

u32 ConstCharGetProfessionName(u32 profession) {
    ASSERT(profession < CHAR_PROFESSIONS);
    return TEXT_PROFESSIONS + profession;
}

u32 ConstCharGetProfessionAbbrev(u32 profession) {
    ASSERT(profession < CHAR_PROFESSIONS);
    return TEXT_PROFESSION_ABBREVS + profession;
}

u32 ConstCharGetProfessionChapter(u32 profession) {
    ASSERT(profession < arrsize(s_profChapter));
    return s_profChapter[profession];
}

u32 ConstCharGetRewardName(u32 kind) {
    constexpr u32 TEXT_REWARD_KINDS = 61600;
    // Kinds from 4 on get TEXT_UNKNOWN instead of an assert: 3 gives 61603, 4 the unknown text.
    return kind < CHAR_REWARD_SIMPLE ? TEXT_REWARD_KINDS + kind : TEXT_UNKNOWN;
}

u32 ConstCharGetFactionName(u32 faction) {
    constexpr u32 TEXT_FACTIONS = 60780, FACTIONS = 4;
    ASSERT(faction < FACTIONS);
    return TEXT_FACTIONS + faction;
}
