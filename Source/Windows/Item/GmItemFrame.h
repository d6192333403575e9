#pragma once
#include "Frame/Dialog/DlgMsg.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmWorld.h"

// What the frames that show items have in common: how items are dragged.

constexpr Size2f GM_ITEM_SLOT_SIZE{39, 48};
constexpr Size2f GM_ITEM_SLOT_PITCH{41, 50};
constexpr u32 GM_ITEM_INFO_ALL = 255;  // flags of an item's texts

// ---- Pictures with cells, which count row by row ----
struct GmItemSheet {
    u32 fileId;
    Coord2u dims;
    Coord2u cell;
};
constexpr u32 GM_ITEM_TINTED =
    GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
void GmItemAddCell(FrameId frameId, const Rect4f& rect, const GmItemSheet& sheet, u32 cell, u32 layer,
                   GrColor color = 0xFFFFFFFF);

// ---- Drags; their types are those of EGmDrag ----
enum EGmItemDrop : i32 {  // what a target answers
    GM_ITEM_DROP_NONE = 0,
    GM_ITEM_DROP_UPGRADE = 2,
    GM_ITEM_DROP_MOVE = 3,
    GM_ITEM_DROP_DESTROY = 4,
    GM_ITEM_DROP_TAKE = 5,
    GM_ITEM_DROP_EQUIP = 6,
    GM_ITEM_DROP_DYE = 7,
    GM_ITEM_DROP_REST = 8,  // on a bag, which opens; a drop does nothing
    GM_ITEM_DROP_SALVAGE_CHOICE = 11,
    GM_ITEM_DROP_SALVAGE = 12,
    GM_ITEM_DROP_USE_ON_ITEM = 13,
    GM_ITEM_DROP_REFUSED = 14,  // a drop tells the player why; its target then answers NONE
};
struct GmItemBookPage {  // the data of GM_DRAG_BOOK_PAGE
    u32 bookItemId;
    u32 page;
};

inline i32& GmItemDragAnswer(const FrameMsgDrag& drag) {  // of the messages that a target gets
    return *drag.accept.As<i32>();
}
inline bool GmItemDragIsSplit(const FrameMsgDrag& drag) {
    return drag.modifiers & FRAME_MODIFIER_SHIFT;
}
// 0 for a drag of another type, and when the server has taken the item away meanwhile.
u32 GmItemDragGetItem(const FrameMsgDrag& drag, u32 dragType);

// Tells a click from the beginning of a drag.
class CGmItemPress {
public:
    void Down(Coord2f point) { *this = {point, true, false}; }
    bool IsDragDue(Coord2f point) const;  // pressed, and far enough from there
    // The item's picture follows the pointer; `count` as GM_CTL_ITEM_MSG_SET_STACK_COUNT takes it.
    void BeginDrag(FrameId frameId, u32 dragType, u32 itemId, u32 count);
    void BeginDrag(FrameId frameId, u32 itemId);  // all of it, as an item or a bag
    bool Up();                                    // true: it was a click

    Coord2f m_point;
    bool m_isPressed = false;
    bool m_isDragging = false;
};

constexpr u32 GM_ITEM_ASK_YES_NO = DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_BTN_4;
// A question with the look of the game's windows, in place of another child of that code. `styles` of DlgMsg.h name
// its buttons: yes and no, or OK and Cancel. The item id becomes its user data.
FrameId GmItemAsk(FrameId parentId, i32 childCode, u32 styles, const char16_t* codedText, u32 itemId = 0);
const char16_t* GmItemTextAbout(u32 stringId, u32 itemId, u32 count = 1);  // with its name, and how many

void GmItemSetHandCursor(FrameId frameId, bool canTake);  // over what can be dragged; else the frame has none
void GmItemSetDropCursor(FrameId frameId, u32 answer);    // of the source of a drag
void GmItemSetDragCursor(FrameId frameId, u32 fileId, bool isAccepted, HGrTexture overlay = {});
