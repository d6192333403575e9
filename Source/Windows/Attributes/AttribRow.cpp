/*
 * Holds what pages of rows with a bar have in common. A page gets its list from CreateList, fills
 * it with rows derived from CAttribBarRow, and calls MarkEnds whenever rows are added or change
 * places. The flags of the first and last row then decide in Arrange which gaps and dividers a row
 * has. Beside this stands a tooltip that asks a function for its text and is renewed by one kind
 * of message.
 */
#include <utility>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Attributes/AttribFrameInternal.h"

namespace {

constexpr u32 BAR_SKIN = 6;
constexpr f32 LEAD_SIDE = 32, LEAD_GAP = 4, ROW_GAP = 6;

// A function pointer and plain numbers, so that the whole can be handed over as a block of bytes
// with its size.
struct LiveTipCreate : UiTipDynamic {
    const char16_t* (*getText)(u32 key);
    u32 key;
    u32 msgId;
};

class CLiveTip : public ITipContent {
public:
    static ITipContent* Create(const UiTipDynamic* param) {
        // The cast holds because AttribSetLiveTip is what pairs Create with a LiveTipCreate. The
        // content keeps its own copy.
        return new CLiveTip(*static_cast<const LiveTipCreate*>(param));
    }
    const char16_t* GetText() override { return m_tip.getText(m_tip.key); }
    // The payload is not looked at: a change of another title or stat renews the text too.
    bool OnMessage(u32 msgId, FrameParam) override { return msgId == m_tip.msgId; }
    void GetMessageIds(TArray<u32>* msgIds) override { msgIds->Add(m_tip.msgId); }

private:
    explicit CLiveTip(const LiveTipCreate& tip) : m_tip(tip) {}
    const LiveTipCreate m_tip;
};

}  // namespace

void AttribSetLiveTip(FrameId frameId, const char16_t* (*getText)(u32 key), u32 key, u32 msgId) {
    const LiveTipCreate tip{{CLiveTip::Create}, getText, key, msgId};
    FrameSetTip(frameId, 0, UiTipDynamicProc, &tip, sizeof tip);
}

FrameId CAttribBarRow::CreateList(FrameId pageId) {
    const CtlViewChildCreate page{0, CtlFrameListProc, {}};
    const FrameId viewId =
        FrameCreate(pageId, FRAME_STYLE_FILL | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, 0, UiCtlViewProc, &page);
    FrameSubclass(viewId, UiCtlPanelProc);
    // The list itself and not the view around it, since callers pass it on to the functions of the
    // frame list.
    return CtlViewGetPage(viewId);
}

void CAttribBarRow::MarkEnds(FrameId listId) {
    FrameId firstId, lastId;
    CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_FIRST, 0, &firstId, nullptr);
    CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_LAST, 0, &lastId, nullptr);
    // Rows in the middle get a message as well, because a row that was at an end must lose its
    // flag. A single row gets both flags. Without rows the two ids are never read.
    for (const FrameId rowId : CtlFrameListGetItems(listId))
        FrameSendMsg(rowId, ATTRIB_BAR_ROW_MSG_SET_FLAGS,
                     (rowId == firstId ? ATTRIB_BAR_ROW_FIRST : 0u) | (rowId == lastId ? ATTRIB_BAR_ROW_LAST : 0u));
}

void CAttribBarRow::CreateNameAndBar() const {
    FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE, CHILD_NAME, CtlTextProc);
    FrameSendMsg(UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_BAR, UiCtlProgressStatProc),
                 UI_PROGRESS_STAT_MSG_SET_SKIN, BAR_SKIN);
    FrameSetOpacity(UiCreatePassive(m_frameId, 0, CHILD_DIVIDER, UiCtlDividerProc), 0.5f);
}

void CAttribBarRow::SetBar(u32 value, u32 maximum, const char16_t* codedText) const {
    const FrameId barId = Child(CHILD_BAR);
    // The maximum is at least 1: 0 of 0 becomes 0 of 1, an empty bar. A value beyond the maximum
    // is cut, so 5 of 3 becomes 3 of 3.
    CtlProgressSetMax(barId, std::max(maximum, 1u));
    CtlProgressSetValue(barId, std::min(value, maximum));
    CtlProgressSetCodedText(barId, codedText);
}

void CAttribBarRow::SetRowFlags(u32 rowFlags) {
    // MarkEnds runs after each added row, so rows whose flags stay the same return here without a
    // new layout.
    if (std::exchange(m_rowFlags, rowFlags) == rowFlags) return;
    FrameShow(Child(CHILD_DIVIDER), !(rowFlags & ATTRIB_BAR_ROW_LAST));
    Rearrange();
}

void CAttribBarRow::Arrange(CUiRoom& room) {
    if (!(m_rowFlags & ATTRIB_BAR_ROW_FIRST)) room.Gap(ROW_GAP);
    if (!(m_rowFlags & ATTRIB_BAR_ROW_LAST)) {
        // The divider is placed before the inset, which then keeps the name and the bar at a
        // distance from it.
        room.Bottom(CHILD_DIVIDER);
        room.Inset(ROW_GAP, FRAME_MARGIN_BOTTOM);
    }
    // Placing the lead in a copy leaves the room itself uncut. Include then counts the lead's
    // extent, and the inset of 32 + 4 = 36 moves name and bar to its right.
    CUiRoom lead = room;  // which keeps its column when it is hidden
    lead.TopLeft(CHILD_LEAD, {LEAD_SIDE, LEAD_SIDE});
    room.Include(lead);
    room.Inset(LEAD_SIDE + LEAD_GAP, FRAME_MARGIN_LEFT);
    room.Top(CHILD_NAME);
    room.Top(CHILD_BAR);
}
