/*
 * Supplies the plumbing shared by frames of the vendor window. The base class filters messages and
 * notifications by number and by the frame's state before its virtual methods see them; rows build
 * on that to turn selection messages into a highlight and mouse presses into notifications. The
 * free functions read a list back: its rows, its selection and the notifications that its rows
 * sent through it.
 */
#include "Windows/Vendor/VnControl.h"

#include "Frame/Controls/CtlView.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Core/GmCtlSelection.h"
#include "Windows/Item/GmGold.h"

bool CVnControl::OnMessage(u32 msgId, FrameParam msg, void* out) {
    // Only ids from FRAME_MSG_EX up go on, and none once the frame is being destroyed, so
    // overrides of OnMsg needn't test for either.
    return msgId >= FRAME_MSG_EX && !FrameIsDestroying(m_frameId) && OnMsg(msgId, msg, out);
}

void CVnControl::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.notifyId >= FRAME_NOTIFY_EX && !FrameIsDestroying(m_frameId)) OnChild(notify);
}

void CVnControl::Subscribe(std::initializer_list<u32> msgIds) const {
    for (const u32 msgId : msgIds)
        FrameSubscribeMsg(m_frameId, msgId);
}

FrameId CVnControl::CreateText(i32 code, u32 stringId, u32 styles, const char16_t* name, GrColor color) const {
    const FrameId id = FrameCreate(m_frameId, styles, code, CtlTextProc, TextEncodeId(stringId), name);
    CtlTextSetColor(id, &color);
    return id;
}

FrameId CVnControl::CreateList(i32 code, const char16_t* name, FrameMsgProc proc) const {
    constexpr u32 SELECTING = CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT;
    const FrameId id = FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, code, UiCtlViewProc, {}, name);
    // The selecting styles are meant for CtlFrameListSelectProc; another procedure gets 0. The id
    // returned below is the view's, not the page's.
    CtlViewSetPage(id, proc == CtlFrameListSelectProc ? SELECTING : 0, proc);
    FrameSubclass(id, UiCtlPanelProc);
    return id;
}

void CVnControl::CreateCarriedGold(i32 goldCode, i32 labelCode, const char16_t* labelName) const {
    constexpr u32 TEXT_YOUR_GOLD = 1043;
    CreateText(labelCode, TEXT_YOUR_GOLD, CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_RIGHT, labelName, UI_COLOR_SELECTED);
    FrameCreate(m_frameId, GM_GOLD_STYLE_CARRIED | GM_GOLD_STYLE_NO_DRAG, goldCode, GmGoldProc, {}, u"GoldInv");
}

// ---- Rows ----

void CVnRow::CreateHighlight(i32 code, u32 styles) {
    m_highlightId = FrameCreate(m_frameId, styles, code, GmCtlSelectionProc, {}, u"Selection");
    FrameSetLayer(m_highlightId, -1);
}

// Uses up both selection messages, so a class below learns of them through OnSelect, after the
// highlight has been told.
bool CVnRow::OnMsg(u32 msgId, FrameParam, void*) {
    if (msgId != CTL_FRAME_LIST_ITEM_MSG_SELECTED && msgId != CTL_FRAME_LIST_ITEM_MSG_DESELECTED) return false;
    const bool isSelected = msgId == CTL_FRAME_LIST_ITEM_MSG_SELECTED;
    FrameSendMsg(m_highlightId, GM_CTL_SELECTION_MSG_SELECT, isSelected);
    OnSelect(isSelected);
    return true;
}

void CVnRow::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    constexpr u32 DOUBLE_CLICK = 0x1;
    // A press sends one notification or the other: a double click isn't also sent as a select.
    if (UiIsClick(mouse))
        FrameNotify(m_frameId,
                    mouse.flags & DOUBLE_CLICK ? VN_ROW_NOTIFY_DOUBLE_CLICK : CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
}

void CVnRow::OnFrameMouseHover(bool isHovered) {
    if (FrameIsValid(m_highlightId)) FrameSendMsg(m_highlightId, GM_CTL_SELECTION_MSG_HIGHLIGHT, isHovered);
}

// ---- Lists ----

const FrameMsgNotify* VnListGetRowNotify(const FrameMsgNotify& notify) {
    return notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM ? notify.param.As<const FrameMsgNotify>() : nullptr;
}

bool VnListIsDoubleClick(const FrameMsgNotify& notify) {
    const FrameMsgNotify* const row = VnListGetRowNotify(notify);
    return row && row->notifyId == VN_ROW_NOTIFY_DOUBLE_CLICK;
}

TArray<FrameId> VnListGetRows(FrameId listId) {
    TArray<FrameId> rows;
    FrameId id = 0;
    u32 code = 0;
    for (u32 relation = CTL_FRAME_LIST_FIRST;; relation = CTL_FRAME_LIST_NEXT) {
        // Each pass continues from the code found last: with rows 5 and 9 the calls ask for the
        // first, the next after 5 and the next after 9; the last one yields no id and ends the
        // loop.
        CtlFrameListGetRelatedItem(listId, relation, code, &id, &code);
        if (!id) return rows;
        rows.Add(id);
    }
}

u32 VnListGetSelection(FrameId listId) {
    u32 code = 0;
    // A row coded 0 would look the same as no selection, so rows need other codes.
    return CtlFrameListGetSelection(listId, &code) ? code : 0;
}

const char16_t* VnTextInColor(const char16_t* tag, const char16_t* codedText) {
    const char16_t* const opened = TextConcatCoded(TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, tag}}), codedText);
    return TextConcatIdArgs(opened, TEXT_LITERAL, {{TEXT_STR1, u"</c>"}});
}
