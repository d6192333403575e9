#pragma once
#include "Frame/Controls/CtlBtn.h"

// Buttons with a look of their own.

u32 UiCtlBtnExpandProc(const FrameHdr* hdr, const void* msg, void* out);  // opens and closes what stands below it
u32 UiCtlFramedBtnProc(const FrameHdr* hdr, const void* msg, void* out);  // shows its frame under the pointer only
