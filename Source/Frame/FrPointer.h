#pragma once
#include "Frame/FrApi.h"

// The picture of the gamepad's virtual pointer. A small copy of the hovered frame's cursor stands in its upper
// right corner.

// The procedure of the frame that shows it.
u32 GamepadPointerProc(const FrameHdr* hdr, const void* msg, void* out);

struct GamepadPointerCreate {
    const char16_t* file;
    f32 overlaySize;  // of the cursor's copy
};
