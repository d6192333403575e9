#pragma once
#include "Windows/Book/BkInternal.h"

// One of the two sheets of a turning book: the spread that lies open, or the leaf that moves over it.

enum EBkTurn : u32 {
    BK_TURN_BACKWARD,  // the leaf moves from the left to the right
    BK_TURN_FORWARD,
    BK_TURN_NONE,
};
constexpr Size2f BK_SPREAD_SIZE{2 * BK_PAGE_SIZE.width, BK_PAGE_SIZE.height};

u32 BkSheetProc(const FrameHdr* hdr, const void* msg, void* out);

struct BkSheetPlace {
    f32 position;  // where the free edge of the leaf is, from the left
    bool isBack;   // the spread that lies open
    EBkTurn direction;
};
constexpr i32 BK_PAGE_NONE = -1;
enum EBkSheetMsg : u32 {
    BK_SHEET_MSG_PLACE = FRAME_MSG_EX,  // BkSheetPlace
    BK_SHEET_MSG_SET_PAGE,              // value: the page whose spread it shows, or BK_PAGE_NONE
};
enum EBkSheetNotify : u32 {
    BK_SHEET_NOTIFY_ACTION = FRAME_NOTIFY_EX,
    BK_SHEET_NOTIFY_ADD_PAGE = 10,  // value: page
    BK_SHEET_NOTIFY_REMOVE_PAGE = 11,
    BK_SHEET_NOTIFY_TOC_ADD = 13,   // value: page
    BK_SHEET_NOTIFY_TOC_OPEN = 14,  // value: page
};
