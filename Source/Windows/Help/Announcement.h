#pragma once
#include "Frame/FrMsg.h"

// The window of one marked-up text, which is its create parameter, coded.

u32 AnnouncementProc(const FrameHdr* hdr, const void* msg, void* out);
