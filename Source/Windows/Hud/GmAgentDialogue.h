#pragma once
#include "Frame/FrApi.h"

// A line that an agent speaks, beside its portrait; the chat gets it, too. It is an item of a frame queue
// (Ui/Core/UiFrameQueue.h) and destroys itself. The create parameter points to a UiMsgNpcLine.

u32 GmAgentDialogueProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 AGENT_DIALOGUE_STYLE_PORTRAIT_RIGHT = 0x1000;
