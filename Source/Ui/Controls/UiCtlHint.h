#pragma once
#include "Frame/FrApi.h"

// The frame of a box with advice or a warning, to be added to any frame.

u32 UiCtlHintProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiHint : u32 {  // class flags
    UI_HINT_CLOSE = 0x1,
    UI_HINT_WARNING = 0x2,  // wins over the next
    UI_HINT_NEWS = 0x4,
};
