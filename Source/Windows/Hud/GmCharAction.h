#pragma once
#include "Frame/FrMsg.h"

// A button that opens a menu of what can be done about a character of a list. One clicks an entry, or drags to it from
// the button.

u32 GmCharActionProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CHAR_ACTIONS = 6;

struct GmCharActionCreate {
    u32 mask;  // bit n: the menu offers action n
    const char16_t* name;
};

constexpr u32 CHAR_ACTION_MSG_OPEN = FRAME_MSG_EX;  // the menu, as by a click
constexpr u32 CHAR_ACTION_NOTIFY_CHOSEN = 10;  // value: the action
