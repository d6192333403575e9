#pragma once
#include "Frame/FrMsg.h"

// A region in which a finger or the mouse presses down and drags: a stick appears there. The create parameter points to
// a GmJoystickResponse, or is nothing. At first it is disabled.

u32 GmCtlVirtualJoystickProc(const FrameHdr* hdr, const void* msg, void* out);
void GmCtlVirtualJoystickEnable(FrameId frameId, bool enable);

struct GmJoystickResponse {
    bool isCurved = true;  // the output is the stick times a power of its length
    f32 exponent = 3;
};

enum EGmJoystickNotify : u32 {
    GM_JOYSTICK_NOTIFY_MOVE = FRAME_NOTIFY_EX,  // param GmJoystickState
    GM_JOYSTICK_NOTIFY_HELD,                    // param 1, and 0 when it is let go
};
struct GmJoystickState {  // both at most 1 long
    Coord2f stick, output;
};
