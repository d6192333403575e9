#pragma once
#include "Frame/FrApi.h"

// What was typed for an input method and is not a word yet: up to 20 strings in a row or below one another. The edit
// control makes the window and sends it the records of FRAME_MSG_IME_READING.

u32 CtlImeReadingProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_IME_READING_MSG_SET_READING = FRAME_MSG_EX;    // FrameMsgImeReading
constexpr u32 CTL_IME_READING_MSG_DRAW_TEXT = FRAME_MSG_EX + 1;  // to itself: FrameMsgText

constexpr u32 CTL_IME_READING_PART_SELECTION = 1;
