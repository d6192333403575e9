#pragma once
#include "Frame/FrMsg.h"

// How the teams of a match stand.

u32 ScoreChartProc(const FrameHdr* hdr, const void* msg, void* out);    // the window: all since the beginning
u32 ScoreSummaryProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter: UiMsgScoreSummary
u32 ScoreBoxesProc(const FrameHdr* hdr, const void* msg, void* out);    // those that the mission client tells of

struct ScoreTeamShow {
    u32 index;  // of those that have scores
    u32 isShown;
};
constexpr u32 SCORE_CHART_MSG_SHOW_TEAM = FRAME_MSG_EX;  // ScoreTeamShow
