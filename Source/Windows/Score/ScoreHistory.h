#pragma once
#include "Frame/FrMsg.h"

// The scores of all teams as ribbons over time, 30 seconds to 32 units. The create parameter is the kind of score.

u32 ScoreHistoryProc(const FrameHdr* hdr, const void* msg, void* out);

enum EScoreHistoryMsg : u32 {
    SCORE_HISTORY_MSG_SHOW_TEAM = FRAME_MSG_EX,  // ScoreTeamShow
    SCORE_HISTORY_MSG_SET_TYPE,                  // value
    SCORE_HISTORY_MSG_SET_SCROLL,                // value: units from the beginning
};
constexpr u32 SCORE_HISTORY_NOTIFY_OVERFLOW = FRAME_NOTIFY_EX;  // param: units that don't fit
