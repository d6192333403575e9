#pragma once
#include "Frame/FrApi.h"

// The conversions that an input method offers, one page of up to ten with numbers before them; a click chooses one.
// Side by side there are buttons and a counter for the pages, one below the other a scroll bar. The edit control makes
// the window and sends it the records of FRAME_MSG_IME_CANDIDATE_OPEN and _CHANGE.

u32 CtlImeCandProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlImeCandNextBtnProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlImeCandPrevBtnProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlImeCandItemProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr i32 CHILD_CANDIDATE_FIRST = 2;
constexpr i32 CHILD_CANDIDATE_TERM = 12;

constexpr u32 CTL_IME_CAND_MSG_SET_CANDIDATES = FRAME_MSG_EX;  // FrameMsgImeCandidates
constexpr u32 CTL_IME_CAND_MSG_GET_METRICS =
    FRAME_MSG_EX + 1;  // to itself: out CtlImeCandMetrics, preset; a skin answers

struct CtlImeCandMetrics {
    FrameMsgProc nextProc;
    FrameMsgProc previousProc;
    FrameMsgProc itemProc;
    FrameMsgProc scrollProc;
    FrameMsgProc counterProc;
    f32 previousGap = 2;  // beside the previous button, and so on
    f32 scrollGap = 0;
    f32 counterGap = 6;
    f32 numberWidth = 16;
    f32 minVerticalWidth = 60;
    f32 verticalNumberWidth = 24;
};
