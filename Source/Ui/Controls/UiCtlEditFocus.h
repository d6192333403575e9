#pragma once
#include "Ui/Controls/UiCtlEdit.h"

// An edit field that gives the keyboard back to the game with Enter, Escape and Tab.

u32 UiCtlEditFocusProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_EDIT_STYLES_NAME = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC | CTL_EDIT_STYLE_MULTIWORD |
                                    CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE | CTL_EDIT_STYLE_ENABLE_IME;
