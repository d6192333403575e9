#pragma once
#include "Frame/FrMsg.h"

// Celebrates a quest or a mission (UI_MSG_QUEST_COMPLETE and its kin): a trophy in the middle of the frame, notes below
// it and the rewards above. It destroys itself when all has faded.

u32 GmQuestCompleteProc(const FrameHdr* hdr, const void* msg, void* out);

enum EQuestCompleteChild : i32 { QUEST_COMPLETE_NOTES = 0, QUEST_COMPLETE_REWARDS = 1 };
