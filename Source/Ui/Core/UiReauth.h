#pragma once
#include "Frame/FrApi.h"

// In place of a window's contents that need the account server: tells that the login is lost, and offers to log in
// again.

u32 UiReauthProc(const FrameHdr* hdr, const void* msg, void* out);
