#pragma once
#include "Frame/FrMsg.h"

// How many: a field with a spinner, which keeps its value a multiple of a step and within a maximum. The value is
// always what the field shows, or 0 while the player has typed something that can't be had. The create parameter points
// to a VnQuantity, or is nothing.
u32 VnQuantityProc(const FrameHdr* hdr, const void* msg, void* out);

struct VnQuantity {
    u32 step = 1;
    u32 max = 1;
    u32 value = 1;

    u32 Clamp(u32 candidate) const;  // a maximum below the step wins over it
    u32 GetNext() const;             // may be the maximum itself
    u32 GetPrevious() const;
};

enum EVnQuantityMsg : u32 {                    // none of them is answered by a notification
    VN_QUANTITY_MSG_GET_VALUE = FRAME_MSG_EX,  // out u32
    VN_QUANTITY_MSG_SET_STEP,
    VN_QUANTITY_MSG_SET_MAX,
    VN_QUANTITY_MSG_SET_VALUE,
};
constexpr u32 VN_QUANTITY_NOTIFY_VALUE = FRAME_NOTIFY_EX;  // param: the value
