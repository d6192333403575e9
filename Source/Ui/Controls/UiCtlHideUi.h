#pragma once
#include "Frame/Controls/CtlBtn.h"

// A check box that hides the whole interface after some seconds without input, until the next one. There is one at a
// time: another one takes its place.

u32 UiCtlHideUiProc(const FrameHdr* hdr, const void* msg, void* out);
