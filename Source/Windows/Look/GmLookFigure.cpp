/*
 * Dresses, tints and fades the character figures that the windows of looks are built from, and
 * lays the small ones out in a scrolling row. The large figure and the row each own a fade and
 * share one pattern: opacity goes to 0, the fade starts on the frame's timer 0, and each timer
 * message sends the opacity that is due. The row needs its count first, then a refresh that asks
 * the derived class through Show who stands at each index. A click doesn't select by itself: the
 * parent is told the index and sends the select message.
 */
#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Look/GmLookInternal.h"

// Sends an item for each slot, with id 0 where the mask or the visibility settings leave it out,
// so that the figure hears about empty slots too. Without an inventory the loop doesn't run and no
// message is sent.
void LookDress(FrameId dollId, u32 equipMask, u32 places) {
    // The same setting has different bits for different places: LOOK_IN_GAME (0x55) keeps the even
    // bits, LOOK_IN_OUTPOST (0xAA) the odd ones.
    const u32 visible = CharCliGetVisibilityMask() & places, inventoryId = ItemCliGetPlayerInventoryId();
    if (!(visible & CHAR_VISIBLE_COSTUME)) equipMask &= ~(1u << ITEM_EQUIP_COSTUME_1);
    if (!(visible & CHAR_VISIBLE_COSTUME_HEAD)) equipMask &= ~(1u << ITEM_EQUIP_COSTUME_2);
    for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS && inventoryId; ++slot) {
        u32 isShown = 0;
        const u32 itemId = ItemCliGetEquippedItem(inventoryId, slot, &isShown);
        const DollItem item{isShown && equipMask >> slot & 1 ? itemId : 0, slot};
        FrameSendMsg(dollId, DOLL_MSG_SET_ITEM, &item);
    }
}

u32 LookGetOwn() {
    CpsSummary summary;
    CpsGetSummary({}, &summary);
    return summary.appearance;
}

// Setting the slot's field to -1 fills its bits, so the complement of that word clears the old
// value before the new one is put in. The other fields stay as they are.
u32 LookReplace(u32 appearance, u32 slot, u32 value) {
    return (appearance & ~CharCliAppearanceSet(slot, -1)) | CharCliAppearanceSet(slot, static_cast<i32>(value));
}

// ---- The fade ----

constexpr f32 FADE_SECONDS = 1, FADE_INTERVAL = 0.01666f;

void CLookFade::Start(FrameId frameId) {
    m_elapsed = 0;
    FrameRestartTimer(frameId, 0, FADE_INTERVAL);
}

// The elapsed time is capped at FADE_SECONDS, so the result ends at exactly 1. The timer is set
// again only while time remains: 0.25 seconds so far give 0.25 and another timer, 1.3 seconds give
// 1 and no more timers.
f32 CLookFade::Advance(FrameId frameId, const FrameMsgTimer& timer) {
    m_elapsed = std::min(m_elapsed + timer.elapsed, FADE_SECONDS);
    if (m_elapsed < FADE_SECONDS) FrameRestartTimer(frameId, 0, FADE_INTERVAL);
    return m_elapsed / FADE_SECONDS;
}

// ---- The large figure ----

void CLookPreview::Focus(u32 focusMode) const {
    constexpr DollTint GREY{0xFF808080, true};
    const DollControl control{true, true, focusMode};
    const DollFocus focus{focusMode, true};
    FrameSubclass(m_frameId, UiCtlPanelProc, UI_PANEL_OVERLAY);
    FrameSendMsg(m_frameId, DOLL_MSG_SET_TINT, &GREY);
    FrameSendMsg(m_frameId, DOLL_MSG_SET_CONTROL, &control);
    FrameSendMsg(m_frameId, DOLL_MSG_SET_FOCUS, &focus);
}

// Opacity goes to 0 at once, because the first timer message comes an interval later and the new
// figure would be seen in full until then.
void CLookPreview::FadeIn() {
    constexpr f32 UNSEEN = 0;
    FrameSendMsg(m_frameId, DOLL_MSG_SET_OPACITY, &UNSEEN);
    m_fade.Start(m_frameId);
}

void CLookPreview::OnFrameTimer(const FrameMsgTimer& timer) {
    const f32 opacity = m_fade.Advance(m_frameId, timer);
    FrameSendMsg(m_frameId, DOLL_MSG_SET_OPACITY, &opacity);
}

// ---- The picker ----

namespace {

constexpr f32 FIGURE_SIDE = 84;
constexpr i32 CHILD_ICONS = 0;

class CFigure : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmDollProc;
    static constexpr FrameParam BASE_PARAM{};

    static constexpr u32 FIGURE_MSG_SET_SELECTED = DOLL_MSG_EX;  // value

private:
    void OnFrameCreate(FrameParam) override {
        constexpr DollControl STILL{false, false, DOLL_FOCUS_MODES};
        FrameSendMsg(m_frameId, DOLL_MSG_SET_CONTROL, &STILL);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        SetTint(true);
    }
    void SetSelected(bool isSelected) {
        m_isSelected = isSelected;
        SetTint(false);
        Redraw();
    }
    // The colour follows m_isSelected, so SetSelected has to store the flag first. On creation the
    // tint is immediate, on a change of selection it isn't.
    void SetTint(bool isImmediate) const {
        const DollTint tint{m_isSelected ? 0xFFF0D050 : 0xFF100060, isImmediate};
        FrameSendMsg(m_frameId, DOLL_MSG_SET_TINT, &tint);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {FIGURE_SIDE, FIGURE_SIDE}; }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BORDER = 144524, SOLID = 0xFFFFFFFF;
        if (!UiIsLayer(draw, FRAME_OVERLAY_LAYER)) return;
        if (m_isSelected)
            FrameAddOutline(m_frameId, draw.clientRect, UI_COLOR_SELECTED, SOLID, FRAME_OVERLAY_LAYER);
        else
            UiAddBorder(m_frameId, draw.clientRect, FILE_BORDER, {32, 32}, FRAME_OVERLAY_LAYER);
    }

    bool m_isSelected = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FIGURE_MSG_SET_SELECTED, &CFigure::SetSelected>()};
};

// Puts the figures side by side along the lower edge: index 2 starts at 2 * 84 = 168.
// ScrollToSelected reckons with the same places, so the two must change together.
void ArrangeItems(std::span<const FrameId> items, const FrameMsgLayout& layout) {
    f32 left = 0;
    for (const FrameId id : items) {
        FrameSetRect(id, {left, layout.size.height - FIGURE_SIDE}, {FIGURE_SIDE, FIGURE_SIDE});
        left += FIGURE_SIDE;
    }
}
void Measure(std::span<const FrameId> items, const FrameMsgMeasure& measure) {
    *measure.size = {static_cast<f32>(items.size()) * FIGURE_SIDE, FIGURE_SIDE};
}

}  // namespace

void CLookPicker::OnFrameCreate(FrameParam) {
    const FrameId viewId = FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_BOTTOM | CTL_VIEW_STYLE_ALIGN_BOTTOM,
                                       CHILD_ICONS, UiCtlViewProc, {}, u"Icons");
    CtlViewSetPage(viewId, 0, CtlFrameListProc);
    CtlViewSetLineStep(viewId, static_cast<i32>(FIGURE_SIDE));
    CtlFrameListSetArrangeFunc(viewId, ArrangeItems);
    CtlFrameListSetMeasureFunc(viewId, Measure);
    FrameSetForm(m_frameId, u"GmView-StylistOptions");
}

// The list wraps what its item said in a notification of its own, so the param is a second
// FrameMsgNotify. Its child code is the figure's index, as given in SetCount. Mouse buttons other
// than 0 are ignored.
void CLookPicker::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.childCode != CHILD_ICONS || notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
    const auto& item = *notify.param.As<const FrameMsgNotify>();
    if (item.notifyId != DOLL_NOTIFY_MOUSE_DOWN || item.param.As<const FrameMsgMouse>()->button) return;
    const u32 index = static_cast<u32>(item.childCode);
    ASSERT(index < m_iconCount);
    FrameNotify(m_frameId, LOOK_PICKER_NOTIFY_PICK, index);
}

void CLookPicker::OnFrameTimer(const FrameMsgTimer& timer) {
    const f32 opacity = m_fade.Advance(m_frameId, timer);
    // Places where nobody stands are left out and so keep the opacity of 0 that Refresh gave them.
    for (u32 index = 0; index < m_iconCount; ++index)
        if (m_occupied >> index & 1) FrameSendMsg(GetFigure(index), DOLL_MSG_SET_OPACITY, &opacity);
    if (std::exchange(m_isScrollDue, false)) ScrollToSelected();
}

FrameId CLookPicker::GetFigure(u32 index) const {
    return CtlFrameListGetItemFrameId(Child(CHILD_ICONS), index);
}

void CLookPicker::SetCount(u32 count) {
    // m_occupied has one bit for each figure, which limits the row to 64.
    ASSERT(count <= 64);
    if (std::exchange(m_iconCount, count) == count) return;
    const FrameId listId = Child(CHILD_ICONS);
    CtlFrameListClear(listId);
    for (u32 index = 0; index < count; ++index)
        CtlFrameListAddItem(listId, DOLL_STYLE_BACKGROUND | DOLL_STYLE_HALF_RESOLUTION, index, UiCtlProc<CFigure>);
    // The new figures start unselected, so the kept index is marked again. m_occupied isn't
    // rebuilt here, which is why a refresh has to follow a new count.
    Select(m_selected);
}

void CLookPicker::Select(u32 index) {
    const auto tell = [this](u32 figure, bool isSelected) {
        if (figure < m_iconCount) FrameSendMsg(GetFigure(figure), CFigure::FIGURE_MSG_SET_SELECTED, isSelected);
    };
    // The old mark goes off before the new one goes on. If the index is selected already, the
    // other order would leave it unmarked. An index without a figure is remembered but marks
    // nothing.
    tell(std::exchange(m_selected, index), false);
    tell(index, true);
}

void CLookPicker::Refresh() {
    constexpr f32 UNSEEN = 0;
    m_occupied = 0;
    for (u32 index = 0; index < m_iconCount; ++index) {
        // The shifted 1 is 64 bits wide because the index can go up to 63.
        if (Show(GetFigure(index), index)) m_occupied |= u64{1} << index;
        FrameSendMsg(GetFigure(index), DOLL_MSG_SET_OPACITY, &UNSEEN);
    }
    m_isScrollDue = true;  // when all have their places
    m_fade.Start(m_frameId);
}

void CLookPicker::ScrollToSelected() {
    const f32 left = static_cast<f32>(m_selected) * FIGURE_SIDE;
    if (m_selected < m_iconCount) CtlViewScrollToRect(Child(CHILD_ICONS), {left, 0, left + FIGURE_SIDE, FIGURE_SIDE});
}
