/*
 * Gives a button a menu of actions on a named character and reports the chosen one to its parent.
 * An entry can be clicked, which arrives as a notification through the list, or the player can
 * press the button, drag onto an entry and release, in which case the button follows the pointer
 * itself and tells the entries when to light up. Both ways end in Choose. The action's number is
 * its bit in the mask, its index in the texts and its item code in the menu.
 */
#include "Windows/Hud/GmCharAction.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharConstWire.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"

namespace {

// One bit for each action: with six, (1 << 6) - 1 is 0x3F.
constexpr u32 ALL_ACTIONS = (1 << CHAR_ACTIONS) - 1;

// ---- An entry; the create parameter is its coded text ----

constexpr u32 ITEM_MSG_HOVER = FRAME_MSG_EX;  // value
constexpr u32 ITEM_NOTIFY_CLICK = FRAME_NOTIFY_EX;

class CItem : public CUiCtl {
public:
    // Also handles ITEM_MSG_HOVER, which the button sends during a drag, so an entry looks the
    // same whichever way it is pointed at.
    void OnFrameMouseHover(bool isHovered) override {
        m_isHovered = isHovered;
        const GrColor color = isHovered ? 0xFFFFEAB8 : 0xFFF0F0F0;
        CtlTextSetColor(m_textId, &color);
        FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER);
    }

private:
    void OnFrameCreate(FrameParam text) override {
        m_textId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE | CTLTEXT_STYLE_VCENTER, 0,
                               CtlTextProc, text);
        CtlTextSetFlags(m_textId, GR_TEXT_SHADOW_DOWN_RIGHT);
        // Gives the text its resting color, which is set nowhere else.
        OnFrameMouseHover(false);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (draw.layers & 1 << FRAME_IMAGE_LAYER)
            UiArtDrawHighlight(m_frameId, draw.frameRect, FRAME_IMAGE_LAYER, m_isHovered, false);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {1, 0, 1, 2}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_textId, measure.maxSize);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (mouse.button == 0 && mouse.inside) FrameNotify(m_frameId, ITEM_NOTIFY_CLICK);
    }

    FrameId m_textId = 0;
    bool m_isHovered = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ITEM_MSG_HOVER, &CItem::OnFrameMouseHover>()};
};

constexpr FrameMsgProc GmCharActionItemProc = UiCtlProc<CItem>;

// ---- The button ----

class CCharAction : public CUiCtl {
    static constexpr i32 CHILD_MENU = 0;

    void OnFrameCreate(FrameParam createParam) override {
        const auto& create = *createParam.As<const GmCharActionCreate>();
        // Unknown bits are dropped, so a mask with nothing else counts as empty and OpenMenu won't
        // open a menu without entries.
        m_mask = create.mask & ALL_ACTIONS;
        // Copied because OpenMenu needs the name long after creation.
        StrCopy(m_name, create.name, arrsize(m_name));
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button != 0) return;
        // The start of a possible drag; OnFrameMouseMove measures from here.
        m_pressPoint = mouse.point;
        m_isDragging = false;
        if (Menu())
            FrameDestroy(Menu());
        else
            OpenMenu();
    }

    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        constexpr f32 DRAG_DISTANCE = 4;
        const Coord2f way = mouse.point - m_pressPoint;
        if (!(mouse.buttonState & FRAME_MOUSE_LEFT) || !Menu()) return;
        // Squares are compared, which spares the root: a way of (3, 2) gives 13 and is no drag
        // yet, (3, 3) gives 18, more than 16, and is one. Once set, it stays set until the next
        // press, even if the pointer comes back.
        m_isDragging |= MathDot(way, way) > DRAG_DISTANCE * DRAG_DISTANCE;
        const u32 action = m_isDragging ? GmCharActionHitTest(mouse.point) : CHAR_ACTIONS;
        // Entries hear only of changes. CHAR_ACTIONS stands for no entry, so it must be left out
        // on both sides.
        if (action == m_hovered) return;
        if (m_hovered != CHAR_ACTIONS) FrameSendMsg(Item(m_hovered), ITEM_MSG_HOVER, false);
        if (action != CHAR_ACTIONS) FrameSendMsg(Item(action), ITEM_MSG_HOVER, true);
        m_hovered = action;
    }

    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        // A release without a drag ends a plain click and leaves the menu open for choosing; so
        // does a drag that ends beside the entries.
        if (mouse.button != 0 || !m_isDragging || !Menu()) return;
        if (const u32 action = GmCharActionHitTest(mouse.point); action != CHAR_ACTIONS) Choose(action);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // However the menu came to be destroyed, the toggle button goes back to unchecked here.
        if (notify.notifyId == FRAME_NOTIFY_DESTROY) CtlBtnSetChecked(m_frameId, false);
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        // The list wraps the entry's own notification in its parameter; the child code in it is
        // the action.
        const auto& item = *notify.param.As<const FrameMsgNotify>();
        if (item.notifyId == ITEM_NOTIFY_CLICK) Choose(static_cast<u32>(item.childCode));
    }

    void OnFrameLayout(const FrameMsgLayout&) override {
        if (!Menu()) return;
        const Size2f size = FrameMeasure(Menu(), {});
        // The menu is shifted by its own height: one 90 high starts at -90 and ends at 0, the edge
        // of the button.
        FrameSetRect(Menu(), {0, -size.height}, size);
    }

    FrameId Menu() const { return Child(CHILD_MENU); }
    FrameId Item(u32 action) const { return CtlFrameListGetItemFrameId(Menu(), action); }

    void OpenMenu() {
        // CHAR_ACTION_MSG_OPEN comes here too, without the check in OnFrameMouseDown, so an open
        // menu is ruled out again.
        if (Menu() || !m_mask) return;
        constexpr u32 TEXTS[CHAR_ACTIONS] = {443, 439, 440, 441, 442, 445};
        constexpr u32 STYLES =
            FRAME_STYLE_EPHEMERAL | FRAME_STYLE_POPUP | FRAME_STYLE_PARENT_LAYOUT | CTL_FRAME_LIST_STYLE_FIT_WIDTH;
        const FrameId menu = FrameCreate(m_frameId, STYLES, CHILD_MENU, CtlFrameListProc);
        FrameSubclass(menu, UiCtlTipProc);
        // With a mask of 0x5 the menu has two entries with the codes 0 and 2, so a code stays the
        // action's number even when others are left out.
        for (u32 action = 0; action < CHAR_ACTIONS; ++action)
            if (m_mask >> action & 1)
                CtlFrameListAddItem(menu, 0, action, GmCharActionItemProc,
                                    TextEncodeIdArgs(TEXTS[action], {{TEXT_STR1, m_name}}));
        // The last hovered number belonged to an earlier menu, and the new entries start unlit.
        m_hovered = CHAR_ACTIONS;
        // OnFrameLayout places the menu, so a layout has to follow its creation.
        FrameInvalidateLayout(m_frameId);
    }

    u32 GmCharActionHitTest(Coord2f point) const {
        u32 element;
        const FrameId hit = FrameHitTest(FrameMapPoint(m_frameId, point, FRAME_ROOT), FRAME_MOUSE_LEFT, &element);
        // An action missing from the menu has the item frame 0, so a hit of 0 must be ruled out
        // first or it would match that action.
        for (u32 action = 0; action < CHAR_ACTIONS; ++action)
            if (hit && hit == Item(action)) return action;
        return CHAR_ACTIONS;
    }

    // The menu is gone before the parent hears of the choice, and no member is touched after that.
    void Choose(u32 action) {
        FrameDestroy(Menu());
        FrameNotify(m_frameId, CHAR_ACTION_NOTIFY_CHOSEN, action);
    }

    u32 m_mask = 0;
    char16_t m_name[CHAR_NAME_CHARS] = {};
    u32 m_hovered = CHAR_ACTIONS;
    Coord2f m_pressPoint;
    bool m_isDragging = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CHAR_ACTION_MSG_OPEN, &CCharAction::OpenMenu>()};
};

}  // namespace

u32 GmCharActionProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Class creation is answered here and doesn't reach CCharAction: it makes UiCtlBtnProc the
    // base. The base gets an empty create parameter, since the one given is a GmCharActionCreate
    // meant for this class.
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return UiCtlProc<CCharAction>(hdr, msg, out);
    const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
    *create.baseProc = UiCtlBtnProc;
    *create.baseCreateParam = {};
    *create.styles |= CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_CLICK_ON_PRESS | CTL_BTN_STYLE_NO_BOX;
    // With no action to offer, the button starts disabled.
    if (!create.createParam.As<const GmCharActionCreate>()->mask) *create.styles |= FRAME_STYLE_DISABLED;
    return 0;
}
