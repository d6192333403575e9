/*
 * Draws the start menu button and, while it is checked, the popup list that hangs from it. Rows,
 * popup and button form a chain: a row notifies the popup, the popup passes that on, and the
 * button closes the popup and tells its own parent. An item is chosen by a click or gamepad accept
 * on its row, or by pressing the button, moving onto a row and releasing; in that case the button
 * gets the mouse messages and sends the popup screen points. The popup and the checked state go
 * together, and ending one ends the other.
 */
#include "Windows/Hud/GmStartMenu.h"

#include <algorithm>
#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmStartMenuIcon.h"

namespace {

constexpr u32 FILE_BUTTON = 143780;
constexpr u32 FILE_POPUP = 143778;
constexpr u32 TEXT_MENU = 842;

constexpr f32 DRAG_DISTANCE = 4;

// Of the rows, and of the popup that passes them on.
enum ENotify : u32 {
    NOTIFY_DROPPED = FRAME_NOTIFY_EX,  // param GmStartMenuDrop
    NOTIFY_CHOSEN,                     // param: the item
    NOTIFY_CANCELLED,
};

// Swaps opposite sides, so a rectangle mirrored to the right gets its left edge beyond its right
// one and a negative width. OnFrameDraw of the popup turns that into a scale of -1, while for
// insets it is a plain exchange of two margins.
Rect4f Mirror(Rect4f rect, UiScreenSide side) {  // what is drawn for the lower left corner of the screen
    if (!side.isLeft) std::swap(rect.left, rect.right);
    if (!side.isLow) std::swap(rect.bottom, rect.top);
    return rect;
}

// ---- A row ----

constexpr u32 ROW_MSG_HIGHLIGHT = FRAME_MSG_EX;  // value

class CGmStartMenuRow : public CUiCtl {
    enum EChild : i32 { CHILD_ICON, CHILD_NAME, CHILD_KEY };

    void OnFrameCreate(FrameParam createParam) override {
        m_item = createParam.Value();
        const bool isAvailable = GmStartMenuIsItemAvailable(m_item);
        m_iconId = FrameCreate(m_frameId, GM_START_ICON_STYLE_NO_TIP | GM_START_ICON_STYLE_HAND, CHILD_ICON,
                               GmStartMenuIconProc, m_item);
        FrameSetMouseFlags(m_iconId, FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
        FrameSetGamepadFlags(m_iconId, 0, FRAME_ALL_FLAGS);
        FrameSetOpacity(m_iconId, isAvailable ? 1 : 0.5f);
        AddLine(CHILD_NAME, GmStartMenuGetText(m_item), TEXT_STYLE_HEADER_2,
                isAvailable ? UI_COLOR_SELECTED : UI_COLOR_DISABLED);
        // Decided once, when the row is created. That is enough because the rows are made anew
        // each time the list opens.
        if (const u32 key = GmStartMenuGetKey(m_item); key && !FrameIsGamepadActive())
            AddLine(CHILD_KEY, ConstKeyGetText(key), TEXT_STYLE_BODY, isAvailable ? UI_COLOR_TEXT : UI_COLOR_DISABLED);
        FrameSetGamepadFlags(
            m_frameId, FRAME_GAMEPAD_MSG | FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    }

    void AddLine(i32 code, const char16_t* text, i32 style, GrColor color) {
        const u32 styles = UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_CENTER;
        const FrameId id = FrameCreate(m_frameId, styles, code, CtlTextProc, text);
        FrameSetTextStyle(id, style);
        CtlTextSetColor(id, &color);
    }

    void Arrange(CUiRoom& room) override {
        room.Inset(1, FRAME_MARGIN_TOP);
        room.Inset(2, FRAME_MARGIN_BOTTOM);
        room.Inset(5, FRAME_MARGIN_LEFT);
        room.Inset(3, FRAME_MARGIN_RIGHT);
        room.Left(CHILD_ICON, {21, 21});
        room.Inset(9, FRAME_MARGIN_LEFT);
        room.Left(CHILD_NAME);
        room.Inset(8, FRAME_MARGIN_LEFT);
        room.Right(CHILD_KEY, {.minWidth = 26});
    }

    void Highlight(bool isHighlighted) {
        m_isHighlighted = isHighlighted;
        FrameSendMsg(m_iconId, GM_START_ICON_MSG_HIGHLIGHT, isHighlighted);
        Redraw();
    }
    void OnFrameMouseHover(bool isHovered) override {
        if (FrameIsValid(m_iconId)) Highlight(isHovered);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == GM_START_ICON_NOTIFY_HOVER) Highlight(notify.param.Value());
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiArtDrawHighlight(m_frameId, draw.clientRect, FRAME_BACKGROUND_LAYER, false, m_isHighlighted);
    }

    // Aims at about the middle of the 21 by 21 icon, given in the row's own coordinates.
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override {
        target.point = FrameMapPoint(m_iconId, {10, 10}, m_frameId);
    }
    void OnFrameGamepad(const FrameMsgGamepad& gamepad, u32& taken) override {
        taken = gamepad.action == FRAME_GAMEPAD_ACTION_ACCEPT || gamepad.action == FRAME_GAMEPAD_ACTION_CANCEL;
        if (taken)
            FrameNotify(m_frameId, gamepad.action == FRAME_GAMEPAD_ACTION_ACCEPT ? NOTIFY_CHOSEN : NOTIFY_CANCELLED,
                        m_item);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override { m_drag.OnPress(mouse.point); }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (mouse.inside && !m_drag.IsDragging()) FrameNotify(m_frameId, NOTIFY_CHOSEN, m_item);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (PrefGetFlag(PREF_FLAG_START_MENU_DRAGGING) && m_drag.Leaves(mouse, DRAG_DISTANCE))
            CGmStartDrag::Begin(m_frameId, GM_DRAG_START_ITEM, m_item);
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override { CGmStartDrag::OnMove(m_frameId, drag); }
    void OnFrameDragEnd(const FrameMsgDrag& drag) override {
        // The drag is ended before accept is looked at, so a refused drop is cleaned up too. drop
        // is a local whose address travels up to the button's parent, so receivers have to read it
        // during the notification.
        const GmStartMenuDrop drop{m_item, CGmStartDrag::End(m_frameId, drag)};
        if (drag.accept) FrameNotify(m_frameId, NOTIFY_DROPPED, &drop);
    }

    u32 m_item = START_MENU_ITEMS;
    FrameId m_iconId = 0;
    bool m_isHighlighted = false;
    CGmStartDrag m_drag;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_HIGHLIGHT, &CGmStartMenuRow::Highlight>()};
};

// ---- The list ----

constexpr u32 LINE = START_MENU_ITEMS;
// LINE has the value START_MENU_ITEMS, one that no item uses, and so can stand among the items as
// a divider.
constexpr u32 POPUP_ORDER[] = {
    START_MENU_LOG_OUT,
    START_MENU_OPTIONS,
    START_MENU_HELP,
    LINE,
    START_MENU_SCORES,
    START_MENU_PARTY,
    START_MENU_PARTY_SEARCH,
    START_MENU_GUILD,
    START_MENU_FRIENDS,
    LINE,
    START_MENU_OBSERVE,
    START_MENU_STOP_OBSERVING,
    START_MENU_MAP,
    START_MENU_WORLD_MAP,
    LINE,
    START_MENU_QUESTS,
    START_MENU_SKILLS,
    START_MENU_ALL_BAGS,
    START_MENU_INVENTORY,
    START_MENU_ATTRIBUTES,
};
// 20 entries less 3 lines leave 17 items; a new item has to be added to the list as well.
static_assert(arrsize(POPUP_ORDER) - std::ranges::count(POPUP_ORDER, LINE) == START_MENU_ITEMS, "an item is missing");

enum EPopupMsg : u32 {  // Coord2f on the screen, while the button holds the pointer
    POPUP_MSG_CHOOSE = FRAME_MSG_EX,
    POPUP_MSG_HOVER,
};

class CGmStartMenuPopup : public CUiCtl {  // a row's child code is its item
    void OnFrameCreate(FrameParam) override {
        m_side = UiGetScreenSide(FrameGetParent(m_frameId));
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // Dividers get the codes -16, -15 and -14, which keeps them apart from the rows, whose
        // codes are their items. An invisible item gets no row, while one that is visible but
        // unavailable gets a dimmed row.
        for (i32 lineCode = -16; const u32 item : POPUP_ORDER) {
            if (item == LINE)
                FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, lineCode++, UiCtlDividerProc);
            else if (GmStartMenuIsItemVisible(item))
                FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, static_cast<i32>(item), UiCtlProc<CGmStartMenuRow>, item);
        }
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 MIN_WIDTH = 180;
        room.FitWidth(MIN_WIDTH);
        UiForEachChild(m_frameId, [&](FrameId id) { room.Top(FrameGetChildCode(id)); });
    }

    // The wide margin of 22 stays on the side of the button: at the bottom when the button is low
    // on the screen, at the top when it is high. Likewise 5 and 10 change places between left and
    // right.
    void OnFrameGetInsets(Rect4f& insets) override { insets = Mirror({5, 22, 10, 10}, m_side); }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) return;
        HGrModel model;
        const Rect4f& frame = draw.frameRect;
        UiAddBorder(m_frameId, frame, FILE_POPUP, {128, 128}, FRAME_BACKGROUND_LAYER, &model);
        // The border model is flipped about its own frame. For a frame from x 100 to 300 on the
        // right side, mirrored.left is 300 and the scale -1, so the shift is 300 + 100 = 400: x
        // 100 lands on 300 and 300 on 100. On the lower left the scale is 1 and the shift 0.
        const Rect4f mirrored = Mirror(frame, m_side);
        const Coord3f scale{mirrored.Width() / frame.Width(), mirrored.Height() / frame.Height(), 1};
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD,
                             {mirrored.left - scale.x * frame.left, mirrored.bottom - scale.y * frame.bottom, 0});
        GrTransformScale3(GR_TRANSFORM_WORLD, scale);
        GrModelSetTransform(model, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
        // The handle came from UiAddBorder and is needed just to set the transform, so it is given
        // back here.
        HandleClose(model);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId >= FRAME_NOTIFY_EX) FrameNotify(m_frameId, notify.notifyId, notify.param);
    }

    void ChooseAt(const Coord2f& point) {
        if (const FrameId rowId = FindRow(point)) FrameNotify(m_frameId, NOTIFY_CHOSEN, FrameGetChildCode(rowId));
    }
    // Rows are told only when the row under the pointer changes. Leaving the list makes rowId 0,
    // which takes the highlight off the old row.
    void HoverAt(const Coord2f& point) {
        const FrameId rowId = FindRow(point), oldId = std::exchange(m_hoveredId, rowId);
        if (oldId == rowId) return;
        if (oldId) FrameSendMsg(oldId, ROW_MSG_HIGHLIGHT, false);
        if (rowId) FrameSendMsg(rowId, ROW_MSG_HIGHLIGHT, true);
    }

    // Only a direct child of the popup counts; a hit on the button or on another window gives 0.
    FrameId FindRow(Coord2f point) const {
        u32 element;
        const FrameId id = FrameHitTest(point, FRAME_MOUSE_LEFT, &element);
        return id && FrameGetParent(id) == m_frameId ? id : 0;
    }

    UiScreenSide m_side;
    FrameId m_hoveredId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<POPUP_MSG_CHOOSE, &CGmStartMenuPopup::ChooseAt>(),
                                             UiOn<POPUP_MSG_HOVER, &CGmStartMenuPopup::HoverAt>()};
};

// ---- The button ----

constexpr Size2f BUTTON_SIZE{84, 21};

class CGmStartMenuButton : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    static constexpr FrameParam BASE_PARAM{};
    static constexpr u32 STYLES = CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_CLICK_ON_PRESS | CTL_BTN_STYLE_NO_BOX;

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId == FRAME_MSG_DRAW_PART) DrawBody(UiMsgAs<FrameMsgDrawPart>(msg));
        if (msgId == CTL_BTN_MSG_DRAW_TEXT) DrawText(UiMsgAs<FrameMsgText>(msg));
        return msgId == FRAME_MSG_DRAW_PART || msgId == CTL_BTN_MSG_DRAW_TEXT;
    }

private:
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        CtlBtnSetText(m_frameId, TextEncodeId(TEXT_MENU));
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {  // takes an icon back
        if (drag.dragType == GM_DRAG_START_ICON) *drag.accept.As<i32>() = GM_DRAG_START_ITEM;
    }

    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = BUTTON_SIZE; }

    void OnFrameRectChanged(const FrameMsgRect&) override {
        const UiScreenSide side = UiGetScreenSide(m_frameId);
        if (std::exchange(m_side, side) != side) Redraw();
    }

    // The art is larger than the button: at the normal height of 21 the unit is 1, and a cell of
    // 128 by 27 is drawn, 3 beyond the top and the bottom. On the right side the rectangle runs
    // backwards from the right edge, which mirrors it. The cells lie below each other: idle at 0,
    // hot at 27, down at 54, both at 81.
    void DrawBody(const FrameMsgDrawPart& part) const {  // its ornament points to the middle of the screen
        constexpr Coord2u CELL{128, 27};
        const bool isDown = CtlBtnIsPushed(m_frameId) || CtlBtnIsChecked(m_frameId);
        const bool isHot = FrameIsHovered(m_frameId) || FrameHasFocus(m_frameId);
        const f32 unit = part.rect.Height() / BUTTON_SIZE.height, width = CELL.x * unit;
        const f32 edge = m_side.isLeft ? part.rect.left : part.rect.right;
        FrameAddArt(
            m_frameId,
            {edge, part.rect.bottom - 3 * unit, m_side.isLeft ? edge + width : edge - width, part.rect.top + 3 * unit},
            ConstFileName(FILE_BUTTON), {128, 128}, {0, (2u * isDown + isHot) * CELL.y}, CELL, GR_TEXOP_BLEND, 0,
            part.layer);
    }

    void DrawText(FrameMsgText text) const {  // beside the emblem
        constexpr f32 EMBLEM = 14;
        if (m_side.isLeft)
            text.rect.left += EMBLEM;
        else
            text.rect.right -= EMBLEM;
        UiAddSkinText(m_frameId, text, FRAME_TEXT_SINGLE_LINE, GR_TEXT_HALO, UI_COLOR_TEXT);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr f32 SIZE = 17;
        if (!UiIsLayer(draw, FRAME_OVERLAY_LAYER) || !FrameIsGamepadActive()) return;
        const UiInputIcon icon = UiInputGetCommandIcon(CONST_KEY_START_MENU);
        // Sits at the end away from the emblem: at 84 - 4 - 17 = 63 on the left side of the
        // screen, at 4 on the right.
        const f32 left = m_side.isLeft ? draw.size.width - 4 - SIZE : 4;
        if (icon.kind == UI_INPUT_ICON_GAMEPAD)
            FrameAddImage(m_frameId, {left, 2, left + SIZE, 2 + SIZE}, icon.images, icon.index, FRAME_OVERLAY_LAYER);
    }

    // ---- The list is there while the button is checked ----

    void OnFrameNotifySelf(const FrameMsgNotify& notify, u32&) override {
        if (notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED) FrameDestroy(GetPopup());
        if (notify.notifyId != CTL_BTN_NOTIFY_CHECKED) return;
        // Child code 0 is where GetPopup looks. When the popup ends for another reason,
        // FRAME_NOTIFY_DESTROY comes back to OnFrameNotify and unchecks the button.
        FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_EPHEMERAL | FRAME_STYLE_PARENT_LAYOUT, 0,
                    UiCtlProc<CGmStartMenuPopup>);
    }

    // Places the popup in the button's coordinates, 15 units over it. For a popup of 180 by 400
    // and a button of 84 by 21, low on the screen gives y 21 - 15 = 6 and high gives 15 - 400 =
    // -385. On the right, x is 84 - 180 = -96, which lines up the right edges.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 OVERLAP = 15;
        if (!GetPopup()) return;
        const Size2f size = FrameGetIdealSize(GetPopup());
        FrameSetRect(GetPopup(),
                     {m_side.isLeft ? 0 : layout.size.width - size.width,
                      m_side.isLow ? layout.size.height - OVERLAP : OVERLAP - size.height},
                     size);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.notifyId) {
            case FRAME_NOTIFY_DESTROY:
                return CtlBtnSetChecked(m_frameId, false);
            case NOTIFY_DROPPED:
                return CloseAndTell(GM_START_MENU_NOTIFY_DROPPED, notify.param);
            case NOTIFY_CHOSEN:
                // An unavailable item leaves the list open, and the parent hears nothing.
                if (GmStartMenuIsItemAvailable(notify.param.Value()))
                    CloseAndTell(GM_START_MENU_NOTIFY_CHOSEN, notify.param);
                return;
            case NOTIFY_CANCELLED:
                return FrameDestroy(notify.frameId);
        }
    }

    // ---- Press, move onto an item, release ----

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        constexpr u32 FROM_GAMEPAD = 2;  // its pointer jumps into the list while the button is still held
        m_releaseChooses = !(mouse.flags & FROM_GAMEPAD);
        m_drag.OnPress(mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        // The result is not needed here; the call is made for the drag state that PointInPopup
        // asks about.
        m_drag.Leaves(mouse, DRAG_DISTANCE);
        if (mouse.buttonState & 1) PointInPopup(POPUP_MSG_HOVER, mouse);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        // The flag is set back to true as it is read, so a press from the gamepad suppresses the
        // choice for one release only.
        if (std::exchange(m_releaseChooses, true)) PointInPopup(POPUP_MSG_CHOOSE, mouse);
    }

    FrameId GetPopup() const { return Child(0); }

    // The popup searches by screen position, hence the mapping to FRAME_ROOT. Without a drag
    // nothing is sent, so a plain click on the button opens the list and its release chooses
    // nothing.
    void PointInPopup(u32 msgId, const FrameMsgMouse& mouse) const {
        const Coord2f point = FrameMapPoint(m_frameId, mouse.point, FRAME_ROOT);
        if (m_drag.IsDragging() && GetPopup()) FrameSendMsg(GetPopup(), msgId, &point);
    }

    // The popup goes first, so the parent acts with the list already told to close. Rows and popup
    // should not touch their members after notifying, as they may be gone by then.
    void CloseAndTell(u32 notifyId, FrameParam param) const {
        FrameDestroy(GetPopup());
        FrameNotify(m_frameId, notifyId, param);
    }

    UiScreenSide m_side;
    CGmStartDrag m_drag;
    bool m_releaseChooses = true;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_GAMEPAD_MODE, &CGmStartMenuButton::Redraw>()};
};

}  // namespace

u32 GmStartMenuButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmStartMenuButton>(hdr, msg, out);
}

// Acts as a click on the button, so the list opens and closes through the same checked and
// unchecked notifications as with the mouse.
void GmStartMenuToggle(FrameId buttonId) {
    CtlBtnClick(buttonId);
}
