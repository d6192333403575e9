#pragma once
#include "Frame/Controls/CtlText.h"

// A CtlTextProc that fades while the pointer is over one of its siblings.

u32 UiCtlTextShyProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_CTL_TEXT_SHY_MSG_WATCH = CTL_TEXT_MSG_SET_TEXT + 1;  // value: child code of the sibling, -1 none
