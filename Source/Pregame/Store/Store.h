#pragma once
#include "Frame/FrMsg.h"

// The store, a screen of its own above the selection of characters. The create parameter is a const StoreCreateParam*
// (Ui/Core/UiScreens.h). When the player leaves, it raises STORE_NOTIFY_CLOSED, fades and destroys itself.

u32 StoreProc(const FrameHdr* hdr, const void* msg, void* out);

enum EStoreChild : i32 {
    STORE_CHILD_CANCEL = 0,
    STORE_CHILD_NEXT = 1,
    STORE_CHILD_PREV = 2,
    STORE_CHILD_SHOP_PREV = 3,
    STORE_CHILD_CATEGORIES = 4,
    STORE_CHILD_CHECKOUT = 5,
    STORE_CHILD_CHECKOUT_NEXT = 6,
    STORE_CHILD_CONFIRM = 7,
    STORE_CHILD_LOGO = 11,
    STORE_CHILD_PROMO = 12,
    STORE_CHILD_NAV_BAR = 13,
    STORE_CHILD_START_PAGE = 14,
    STORE_CHILD_STORE = 15,
    STORE_CHILD_TOP_BAR = 16,
    STORE_CHILD_WARNING = 17,

    STORE_CHILD_LEAVE_QUESTION = 19,
    STORE_CHILD_CHECKOUT_WAIT = 20,
    STORE_CHILD_START_WAIT = 22,
    STORE_CHILD_TIMEOUT = 23,
    STORE_CHILD_START_ERROR = 24,
    STORE_CHILD_CATALOG_ERROR = 25,
    STORE_CHILD_CHECKOUT_ERROR = 26,
    STORE_CHILD_NO_ACCOUNT_ERROR = 27,
};
