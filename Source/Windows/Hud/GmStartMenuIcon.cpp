/*
 * Draws a start menu item as a small button and lets the player drag it about. A press is
 * remembered, a pointer that moves far enough starts a drag, and the answer of whatever lies under
 * the drop decides whether the parent is told to move the icon or to remove it. The icon itself
 * stores nothing: the parent is expected to call the functions that create, save or remove it, and
 * these keep the frame and its preference in step.
 */
#include "Windows/Hud/GmStartMenuIcon.h"

#include "Frame/Controls/CtlDragModel.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmStartMenuBase.h"

namespace {

constexpr u32 FILE_ICONS = 143781;
constexpr Coord2u ICONS_DIMS{256, 256};
constexpr u32 CELL = 24;
constexpr f32 CELL_PER_PICTURE = 24.0f / 21;  // the rest of a cell, right and below, is for its shadow
constexpr f32 ICON_SIZE = 24;

constexpr u32 FILE_CURSOR_ARROW = 8957, FILE_CURSOR_HAND = 134684, FILE_CURSOR_DROP = 9075, FILE_CURSOR_NO = 89820;

enum EImage : u32 { IMAGE_HOT = 1, IMAGE_PUSHED = 2, IMAGES = 4 };  // of a group

// Cells are counted row by row, 256 / 24 = 10 to a row, with four for each group. Group 2 with
// image 3 is cell 11, so column 1 of row 1, at {24, 24} in the texture. The quad is larger than
// the given size so that the picture without its shadow fills it: for 24 it is about 27.4 wide and
// reaches 3.4 below 0. The caller must close the model.
HGrModel BuildModel(u32 item, u32 image, Size2f size) {
    constexpr u32 COLUMNS = ICONS_DIMS.x / CELL;
    const u32 cell = GmStartMenuGetIconGroup(item) * IMAGES + image;
    return FrameModelArtQuad({0, size.height * (1 - CELL_PER_PICTURE), size.width * CELL_PER_PICTURE, size.height},
                             ConstFileName(FILE_ICONS), ICONS_DIMS, {cell % COLUMNS * CELL, cell / COLUMNS * CELL},
                             {CELL, CELL}, GR_TEXOP_BLEND, 0);
}

class CGmStartMenuIcon : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        m_item = createParam.Value();
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        if (!FrameTestStyles(m_frameId, GM_START_ICON_STYLE_NO_TIP))
            UiTipSetText(m_frameId, GmStartMenuGetText(m_item));
    }

    // Once dragging is switched off in the preferences, each icon asks its parent to take it away.
    void OnPrefChanged(const UiMsgPref& changed) {
        if (changed.pref == PREF_FLAG_START_MENU_DRAGGING && !changed.value)
            FrameNotify(m_frameId, GM_START_ICON_NOTIFY_REMOVE);
    }
    void Highlight(bool isHighlighted) {
        m_isHighlighted = isHighlighted;
        Redraw();
    }

    bool OnMessage(u32 msgId, FrameParam, void*) override { return msgId == FRAME_MSG_DRAW_PART; }  // not as a button
    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {ICON_SIZE, ICON_SIZE}; }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        const bool isHot = m_isHighlighted || FrameIsHovered(m_frameId) || FrameHasFocus(m_frameId);
        // The two states add up to the image's index in its group: pushed and hot gives 2 + 1 = 3,
        // neither gives 0.
        const HGrModel model =
            BuildModel(m_item, IMAGE_PUSHED * CtlBtnIsPushed(m_frameId) + IMAGE_HOT * isHot, draw.size);
        FrameAddModels(m_frameId, {&model, 1}, FRAME_IMAGE_LAYER);
        // The model is built anew for each drawing, so this handle has to be closed each time.
        HandleClose(model);
    }

    // Both placements keep the same horizontal edge and differ in the vertical one. An icon at the
    // lower left gets left and top first, then left and bottom.
    void OnFrameRectChanged(const FrameMsgRect&) override {  // the tip opens towards the middle
        const UiScreenSide side = UiGetScreenSide(m_frameId);
        const u32 edge = side.isLeft ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT;
        const u32 top = edge | FRAME_TIP_TOP, bottom = edge | FRAME_TIP_BOTTOM;
        FrameSetTipPlacement(m_frameId, side.isLow ? top : bottom, side.isLow ? bottom : top, {});
    }

    void OnFrameMouseHover(bool isHovered) override {
        if (FrameTestStyles(m_frameId, GM_START_ICON_STYLE_HAND))
            FrameSetCursor(m_frameId, ConstFileName(isHovered ? FILE_CURSOR_HAND : FILE_CURSOR_ARROW),
                           isHovered ? Coord2i{7, 14} : Coord2i{});
        FrameNotify(m_frameId, GM_START_ICON_NOTIFY_HOVER, isHovered);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override { m_drag.OnPress(mouse.point); }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        // The threshold of 8 keeps a slightly shaky click from turning into a drag.
        if (m_drag.Leaves(mouse, 8)) CGmStartDrag::Begin(m_frameId, GM_DRAG_START_ICON, m_item);
    }
    // The drag flag stays set until the next press, so the click that comes with the release after
    // a drag is marked as handled and doesn't count as choosing the item.
    void OnFrameNotifySelf(const FrameMsgNotify& notify, u32& handled) override {
        if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) handled = m_drag.IsDragging();
    }
    // An icon under the pointer gives the answer that means a move, so dropping one icon over
    // another still moves it.
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (drag.dragType == GM_DRAG_START_ICON) *drag.accept.As<i32>() = GM_DRAG_START_ICON;
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override { CGmStartDrag::OnMove(m_frameId, drag); }
    void OnFrameDragEnd(const FrameMsgDrag& drag) override {
        // This comes before the answer is looked at because it also restores the cursor, which is
        // needed when nobody has accepted the drop.
        const Coord2f point = CGmStartDrag::End(m_frameId, drag);
        // GmStartMenuSaveIcon and GmStartMenuRemoveIcon destroy the icon's frame, so a parent may
        // do that in reply; nothing here touches the object after notifying.
        if (drag.accept.Value() == GM_DRAG_START_ICON)
            FrameNotify(m_frameId, GM_START_ICON_NOTIFY_MOVED, {}, &point);
        else if (drag.accept.Value() == GM_DRAG_START_ITEM)
            FrameNotify(m_frameId, GM_START_ICON_NOTIFY_REMOVE);
    }

    u32 m_item = START_MENU_ITEMS;
    bool m_isHighlighted = false;
    CGmStartDrag m_drag;

public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    static constexpr FrameParam BASE_PARAM{};
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_START_ICON_MSG_HIGHLIGHT, &CGmStartMenuIcon::Highlight>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CGmStartMenuIcon::OnPrefChanged>()};
};

// The item is fixed at creation, so a child code gets a new frame instead of a changed one, and
// never holds two icons.
FrameId Recreate(FrameId parentId, i32 childCode, u32 item) {
    FrameDestroy(FrameGetChild(parentId, childCode));
    return FrameCreate(parentId, 0, childCode, GmStartMenuIconProc, item);
}

}  // namespace

u32 GmStartMenuIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmStartMenuIcon>(hdr, msg, out);
}

void GmStartMenuCreateIcon(FrameId parentId, i32 childCode, u32 item) {
    FrameSetPosition(Recreate(parentId, childCode, item),
                     PrefWindowToFrame(PrefGetWindow(GmStartMenuGetPrefWindow(item))));
}

// The order matters: the frame is placed first, anchored to the screen sides that suit the point,
// and its resulting position is then read back and stored. GmStartMenuCreateIcon later restores
// the icon from that preference.
void GmStartMenuSaveIcon(FrameId parentId, i32 childCode, u32 item, Coord2f point) {
    constexpr Size2f SIZE{ICON_SIZE, ICON_SIZE};
    const FrameId iconId = Recreate(parentId, childCode, item);
    FrameSetRectAnchored(iconId, point, SIZE, UiPlacementGetSides(point, SIZE, FrameGetScreenSize(), false));
    const u32 pref = GmStartMenuGetPrefWindow(item);
    PrefWindow window = PrefWindowFromFrame(pref, FrameGetPosition(iconId));
    window.flags |= PREF_WINDOW_VISIBLE;
    PrefSetWindow(pref, window);
}

void GmStartMenuRemoveIcon(FrameId parentId, i32 childCode, u32 item) {
    FrameDestroy(FrameGetChild(parentId, childCode));
    // The default flag is what GmStartMenuHasIcon tests, so the icon stays away when the screen is
    // built again.
    PrefSetWindow(GmStartMenuGetPrefWindow(item), {PREF_WINDOW_VISIBLE | PREF_WINDOW_DEFAULT});
}

// Compares squared lengths to do without a root. With a distance of 8, a way of {6, 6} gives 72 >
// 64 and starts the drag, while {8, 0} gives just 64 and doesn't. Setting the flag in the return
// makes further moves fail the first test until OnPress clears it.
bool CGmStartDrag::Leaves(const FrameMsgMouse& mouse, f32 distance) {
    const Coord2f way = mouse.point - m_pressPoint;
    if (m_isDragging || !(mouse.buttonState & 1) || MathDot(way, way) <= distance * distance) return false;
    return m_isDragging = true;
}

// The drag picture is held at its centre, {12, 12}; End subtracts the same offset, so the two must
// change together.
void CGmStartDrag::Begin(FrameId frameId, u32 dragType, u32 item) {
    constexpr Size2f SIZE{ICON_SIZE, ICON_SIZE};
    HGrModel model = BuildModel(item, 0, SIZE);
    FrameSetOpacity(FrameCreateDragFrame(0, CtlDragModelProc, &model, SIZE, {ICON_SIZE / 2, ICON_SIZE / 2}), 0.6f);
    HandleClose(model);
    FrameDragDropBegin(frameId, 0, FRAME_DROP_ON_RELEASE, dragType, item);
}

void CGmStartDrag::OnMove(FrameId frameId, const FrameMsgDrag& drag) {
    FrameSetCursor(frameId, ConstFileName(drag.accept ? FILE_CURSOR_DROP : FILE_CURSOR_ARROW), {});
    if (!drag.accept) FrameSetCursorImage(frameId, ConstFileName(FILE_CURSOR_NO));
}

// Converts the pointer to screen coordinates and steps back by half an icon: a release at {100,
// 50} gives a lower left corner of {88, 38}.
Coord2f CGmStartDrag::End(FrameId frameId, const FrameMsgDrag& drag) {
    FrameClearCursor(frameId);
    return FrameMapPoint(frameId, drag.point, FRAME_ROOT) - Coord2f{ICON_SIZE / 2, ICON_SIZE / 2};
}
