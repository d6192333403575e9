#pragma once
#include "Frame/FrApi.h"

// A key is delivered as itself or as the command that it sends. Whoever gets the command can tell here whose it is.

// For FrameRegisterKey:
constexpr u32 FRAME_KEY_NOT_ESCAPE = 0x100;  // a command that this frame doesn't take from Escape
constexpr u32 FRAME_KEY_ON_TOP = 0x200;      // before all that lies lower, even with FRAME_KEY_PRIORITY
// Not a key but the sign that is typed, wherever the user's keyboard has it. What the key commands another frame comes
// first, unless it takes Shift or AltGr to type the sign.
constexpr u32 FRAME_KEY_SIGN = 0x400;

// While a frame handles a press: what was pressed. A gamepad presses commands.
u32 FrameGetPressedKey();

// While the frame with the focus handles a press: it has no use for the key, which goes on to whoever has registered
// it. Controls say so of what they let through to CtlDefProc.
void FrameLeaveKey();
