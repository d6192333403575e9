#pragma once
#include "Frame/FrMsg.h"

// An item of a frame queue (Ui/Core/UiFrameQueue.h) that explains something with a text and a picture, for as long as
// it takes to read. The create parameter points to a UiMsgHint.

u32 GmHintProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_HINT_SKILL_FIRST = 6;  // these show the skills of the skill bar in place of a picture
constexpr u32 GM_HINT_SKILL_TERM = 14;
constexpr u32 GM_HINT_NONE = 18;
