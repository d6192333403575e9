#pragma once
#include "Game/Agent/AgApi.h"

// Quests, the objectives of a mission, and the lines that comment on them. Functions that take a quest or an objective
// assert that it exists, if they don't say otherwise. Texts are coded ones.

constexpr i32 QUEST_NONE = -1;  // also: no objective

struct CharQuestInfo {
    const char16_t* category;
    const char16_t* name;
    u32 flags;
};
struct CharQuestDetails {
    const char16_t* description;
    const char16_t* tasks;
    const char16_t* location;
    u32 mapId;
};
i32 CharCliQuestEnum(u32* index);  // QUEST_NONE at the end
void CharCliQuestGetInfo(u32 quest, CharQuestInfo* info);
bool CharCliQuestGetDetails(u32 quest, CharQuestDetails* details);  // false until they have arrived
void CharCliQuestRequestDetails(u32 quest);
void CharCliQuestAbandon(u32 quest);

// Any output may be null.
bool CharCliQuestGetActive(u32* quest, MarkerPoint* marker, u32* mapId);
void CharCliQuestSetActive(u32 quest);
void CharCliQuestClearActive();

enum EObjectiveFlags : u32 { OBJECTIVE_BULLET = 1, OBJECTIVE_COMPLETED = 2 };
struct CharObjective {
    const char16_t* text;
    u32 flags;
};
i32 CharCliObjectiveEnum(u32* index);  // QUEST_NONE at the end
void CharCliObjectiveGet(u32 objective, CharObjective* data);
u32 CharCliGetObjectiveCount();  // what is left
u32 CharCliGetObjectiveValue();  // what is done

struct CharBlurb {
    const char16_t* text;
    u32 flags;  // 1 a header line
};
bool CharCliEnumBlurbs(u32* index, CharBlurb* blurb);
