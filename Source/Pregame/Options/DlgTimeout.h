#pragma once
#include "Frame/Dialog/DlgMsg.h"

// A question that answers itself with "no" when time is up: a DlgMsgProc whose create parameter is the coded question.
// Whoever makes it sets the captions of the buttons 4 (no) and 6 (yes).

u32 DlgTimeoutProc(const FrameHdr* hdr, const void* msg, void* out);

void DlgTimeoutStart(FrameId frameId, u32 seconds);
