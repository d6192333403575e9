#pragma once
#include "Frame/Controls/CtlList.h"
#include "Frame/Controls/CtlTextSelectable.h"

// The game's lists and what they show.

u32 UiCtlListProc(const FrameHdr* hdr, const void* msg, void* out);            // a CtlListProc
u32 UiCtlSelectableTextProc(const FrameHdr* hdr, const void* msg, void* out);  // a CtlTextSelectableProc
u32 UiCtlCalloutViewProc(const FrameHdr* hdr, const void* msg, void* out);     // a scrolling popup beside its parent

// One of two small pictures before a line: a CtlImageListProc.
u32 UiCtlBulletProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 UI_CTL_BULLET_MSG_SET = FRAME_MSG_EX + 4;  // value: 1 full, 0 hollow
