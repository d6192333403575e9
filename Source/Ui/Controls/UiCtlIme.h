#pragma once
#include "Frame/FrApi.h"

// The windows that an input method opens at an edit field.

u32 UiCtlImeCandProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiCtlImeReadingProc(const FrameHdr* hdr, const void* msg, void* out);
