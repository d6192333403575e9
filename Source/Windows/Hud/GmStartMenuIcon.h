#pragma once
#include "Frame/Controls/CtlBtn.h"

// The picture of an item of the start menu: in its row, or as a button that the player has dragged onto the screen. The
// create parameter is the item.

u32 GmStartMenuIconProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_START_ICON_STYLE_NO_TIP = 0x1000000;
constexpr u32 GM_START_ICON_STYLE_HAND = 0x2000000;  // the cursor over it

constexpr u32 GM_START_ICON_MSG_HIGHLIGHT = CTL_BTN_MSG_GET_METRICS + 2;  // value

enum EGmStartIconNotify : u32 {
    GM_START_ICON_NOTIFY_REMOVE = 10,
    GM_START_ICON_NOTIFY_HOVER = 11,  // param 1 or 0
    GM_START_ICON_NOTIFY_MOVED = 12,  // data: Coord2f on the screen, of its lower left corner
};

// ---- Icons on the screen, whose places are preferences ----
void GmStartMenuCreateIcon(FrameId parentId, i32 childCode, u32 item);
void GmStartMenuSaveIcon(FrameId parentId, i32 childCode, u32 item, Coord2f point);  // puts it there, too
void GmStartMenuRemoveIcon(FrameId parentId, i32 childCode, u32 item);

// Drags an item from a row or an icon. Who takes it answers with a drag type: GM_DRAG_START_ITEM is the menu's
// button for an icon, and the screen for a row.
class CGmStartDrag {
public:
    void OnPress(Coord2f point) {
        m_pressPoint = point;
        m_isDragging = false;
    }
    bool Leaves(const FrameMsgMouse& mouse, f32 distance);  // true once: the held pointer has gone that far
    bool IsDragging() const { return m_isDragging; }

    static void Begin(FrameId frameId, u32 dragType, u32 item);
    static void OnMove(FrameId frameId, const FrameMsgDrag& drag);
    static Coord2f End(FrameId frameId, const FrameMsgDrag& drag);  // where the icon would stand

private:
    Coord2f m_pressPoint;
    bool m_isDragging = false;
};
