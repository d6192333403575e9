#pragma once
#include "Frame/FrApi.h"

// A band of light that runs around the edge of its frame, to mark what lies under it.

u32 UiCtlAnimSelectionProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_ANIM_SELECTION_STYLE_THIN = 0x1000;  // and slow
