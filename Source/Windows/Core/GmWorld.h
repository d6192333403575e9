#pragma once
#include "Base/Types.h"

// What the windows and the world behind them hand each other.

// ---- What can be dragged ----
enum EGmDrag : u32 {
    GM_DRAG_COMPASS = 0,
    GM_DRAG_BOOK_PAGE = 1,
    GM_DRAG_SLOT_DYE = 2,  // out of a place of the dye window; value: item id
    GM_DRAG_GOLD = 3,
    GM_DRAG_STORAGE_GOLD = 4,
    GM_DRAG_ITEM = 5,  // value: item id, as of the next one
    GM_DRAG_BAG = 6,
    GM_DRAG_CART_ITEM = 7,
    GM_DRAG_SKILL = 8,  // GmSkDrag
    GM_DRAG_START_ITEM = 9,
    GM_DRAG_START_ICON = 10,
    GM_DRAG_UPGRADE = 11,  // from here on the value is an item, which is used on what is clicked next
    GM_DRAG_DYE = 12,
    GM_DRAG_USE_ON_ITEM = 13,
    GM_DRAG_TOOL = 14,
    GM_DRAG_USE = 15,  // onto a gadget
};

constexpr u32 GM_DROP_AWAY = 5;  // how the world takes gold, items, weapons and skills: their owner lets go of them

// ---- Whom the player chooses ----
struct UiMsgGameSelect {  // of UI_MSG_GAME_SELECT, and with a player number of UI_MSG_GAME_SELECT_PLAYER
    enum EFlag : u32 {
        FLAG_DBL_CLICK = 0x1,  // only with the next one
        FLAG_DUE_TO_CLICK = 0x2,
        FLAG_NO_INTERACT = 0x4,
    };
    u32 flags;
    u32 id;
};
