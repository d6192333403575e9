#pragma once
#include "Frame/Dialog/DlgMsg.h"

// Tells the player that a server takes its time, and lets the player stop waiting. Whoever waits makes it at once and
// destroys it with the answer; it appears only when that takes seconds. Its button raises DLG_MSG_NOTIFY_BTN_2.

u32 DlgNetCancelProc(const FrameHdr* hdr, const void* msg, void* out);
