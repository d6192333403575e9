#pragma once
#include "Frame/FrMsg.h"

// The window in which books are read. The game view makes it, and tells it with BOOK_MSG_OPEN which one.

u32 BkMainProc(const FrameHdr* hdr, const void* msg, void* out);
