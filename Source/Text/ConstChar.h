#pragma once
#include "Base/Types.h"

// What the tables say about characters.

constexpr u32 CHAR_PROFESSIONS = 11;  // 1 to 10; 0 is none, and so is 11 where no row is read

u32 ConstCharGetProfessionName(u32 profession);  // string ids
u32 ConstCharGetProfessionAbbrev(u32 profession);
u32 ConstCharGetProfessionChapter(u32 profession);  // the campaign that brought it; 0 for the first six
u32 ConstCharGetFactionName(u32 faction);           // string id; below 4

constexpr u32 CHAR_REWARD_SIMPLE = 4;  // the kind of reward that has no name and stands alone
u32 ConstCharGetRewardName(u32 kind);  // string id; takes any kind
