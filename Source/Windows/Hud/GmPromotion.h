#pragma once
#include "Frame/FrMsg.h"

// Tells of what the account may try for a while, and counts the time down. A link in its text leads on.

u32 GmPromotionProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPromotionMsgType : u32 {  // UI_MSG_PROMOTION and the two behind it
    PROMOTION_MSG_OFFER = 0,
    PROMOTION_MSG_TIMED = 1,
    PROMOTION_MSG_REPEAT = 2,
};
struct UiMsgPromotion;
struct GmPromotionCreate {
    u32 type;
    const UiMsgPromotion* msg;
};
