#pragma once
#include "Frame/FrMsg.h"

// The window with the character's quests and the objectives of the mission: a list, and a page about the selected
// entry. Selecting a quest makes it the active one. It has no create parameter.

u32 QuestLogProc(const FrameHdr* hdr, const void* msg, void* out);

enum EQuestLogChild : i32 {
    QUEST_LOG_ABANDON = 0,
    QUEST_LOG_CONFIRM = 1,  // while the player is asked
    QUEST_LOG_LIST = 3,
    QUEST_LOG_LIST_CAPTION = 4,
    QUEST_LOG_DETAIL_CAPTION = 5,
    QUEST_LOG_DETAIL = 6,
};
