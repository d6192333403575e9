#pragma once
#include "Frame/FrMsg.h"

// Tells of what the account may try for a while, and counts the time down. A link in its text leads on.

u32 GmPromotionProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPromotionMsgType : u32 {  // UI_MSG_PROMOTION and the two behind it
    PROMOTION_MSG_OFFER = 0,
    PROMOTION_MSG_TIMED = 1,
    PROMOTION_MSG_REPEAT = 2,
};
struct UiMsgPromotion {  // each type has the fields up to the last that it names
    u32 promotion;
    u32 secondsLeft;  // timed and repeat
    u32 isCurrent;    // repeat: it speaks of the one that runs now
    u32 endTime;      // timed; as TimeGetSeconds
};
struct GmPromotionCreate {
    u32 type;
    const UiMsgPromotion* msg;
};
