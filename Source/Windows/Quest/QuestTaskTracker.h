#pragma once
#include "Frame/FrMsg.h"

// Keeps the next things to do on the screen: the open objectives of the mission, else the open steps of the active
// quest. The guide to the gamepad's buttons stands below them. It has no create parameter, and ignores the mouse.

u32 QuestTaskTrackerProc(const FrameHdr* hdr, const void* msg, void* out);

enum EQuestTrackerChild : i32 { QUEST_TRACKER_CONTENT = 0, QUEST_TRACKER_INPUT_GUIDE = 1000 };
enum EQuestTrackerContentChild : i32 { QUEST_TRACKER_ICON = 0, QUEST_TRACKER_LABEL = 1 };
