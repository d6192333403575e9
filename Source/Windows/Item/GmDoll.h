#pragma once
#include "Frame/FrApi.h"
#include "View/CpsApi.h"

// A character as a figure in a frame of its own, which the player can turn and zoom. It is built from an appearance
// word and dressed with items, or it is a composite that somebody else has made.

u32 GmDollProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 DOLL_STYLE_BACKGROUND = 0x1000;
constexpr u32 DOLL_STYLE_HALF_RESOLUTION = 0x2000;
constexpr u32 DOLL_STYLE_SAME_HEIGHT = 0x4000;  // whoever it is
constexpr u32 DOLL_STYLE_CLEAR_FIRST = 0x8000;  // the depth, before the background is drawn
constexpr u32 DOLL_STYLE_OTHER_SKELETON = 0x10000;
constexpr u32 DOLL_STYLE_NO_ITEMS = 0x20000;

constexpr u32 DOLL_FOCUS_CAPE = 1;
constexpr u32 DOLL_FOCUS_PORTRAIT = 3;
constexpr u32 DOLL_FOCUS_WHOLE = 6;
constexpr u32 DOLL_FOCUS_MODES = 14;  // also: none
constexpr u32 DOLL_MASK_ALL = 0xFFFFFFFF;

enum EDollFlag : u32 {
    DOLL_HIDE_EMBLEM = 0x1,
    DOLL_HIDE_HELM = 0x2,
    DOLL_HIDE_COSTUME_1 = 0x4,
    DOLL_HIDE_COSTUME_2 = 0x8,
};

struct DollTint {
    GrColor color;
    bool isImmediate;
};
struct DollItem {
    u32 itemId;
    u32 equipSlot;
    u32 dye = 0;  // 0: the item's own
};
struct DollControl {
    bool canRotate;
    bool hasCursor;
    u32 focusMode;  // that the player can zoom to
};
struct DollFlags {
    u32 mask;
    u32 values;
};
struct DollFocus {
    u32 focusMode;
    bool isImmediate;
};

enum EDollMsg : u32 {
    DOLL_MSG_HOLD = FRAME_MSG_EX,  // f32*: seconds for which it stands still
    DOLL_MSG_SET_APPEARANCE,       // value
    DOLL_MSG_SET_TINT,             // DollTint, of the background
    DOLL_MSG_SET_MASK,             // value: bits of the components that are hidden
    DOLL_MSG_SET_COMPOSITE,        // HComposite*, or null for its own again
    DOLL_MSG_SET_LARGE_COMPOSITE,  // the same for one whose portrait needs more room
    DOLL_MSG_SET_ITEM,             // DollItem
    DOLL_MSG_SET_CONTROL,          // DollControl
    DOLL_MSG_SET_OPACITY,          // f32*
    DOLL_MSG_SET_EMBLEM,           // GuildTabard*, or null
    DOLL_MSG_SET_TEAM_COLOR,       // value
    DOLL_MSG_SET_FLAGS,            // DollFlags
    DOLL_MSG_SET_FOCUS,            // DollFocus
    DOLL_MSG_SET_PART,             // CpsSummary::Item
    DOLL_MSG_EX,
};
// A part as the server names it: the composite, and the dye of the whole in the upper half. 0: there is none.
void GmDollSetPart(FrameId dollId, u32 part, u32 dyeColor);

enum EDollNotify : u32 {
    DOLL_NOTIFY_MOUSE_DOWN = FRAME_NOTIFY_EX,  // param FrameMsgMouse
    DOLL_NOTIFY_HOVER,                         // param 1 or 0
};
