#pragma once
#include "Frame/FrApi.h"

// A line between things.

u32 UiCtlDividerProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_DIVIDER_STYLE_OTHER_ART = 0x1000;  // of the light one
constexpr u32 UI_DIVIDER_STYLE_HEAVY = 0x2000;
constexpr u32 UI_DIVIDER_STYLE_VERTICAL = 0x4000;
