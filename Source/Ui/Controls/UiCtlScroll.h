#pragma once
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlSlider.h"

// The game's scroll bars and sliders.

u32 UiCtlScrollProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiCtlSliderProc(const FrameHdr* hdr, const void* msg, void* out);
