#pragma once
#include "Frame/FrApi.h"

// A framed background, to be added to any frame.

u32 UiCtlPanelProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiPanel : u32 {         // class flags; of the looks the first one counts that is set
    UI_PANEL_OVERLAY = 0x01,  // a frame only, above everything
    UI_PANEL_SUNKEN = 0x08,
    UI_PANEL_LIGHT = 0x02,
    UI_PANEL_DARK = 0x04,
    UI_PANEL_PLAIN = 0x10,
    UI_PANEL_FAINT = 0x20,
};
