#include "Ui/Controls/UiCtlRow.h"

#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"

u32 UiCtlRowProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Where it stands beside a list, to show what is selected there, there is nothing to choose.
    if (hdr->msgId == FRAME_MSG_CREATE && FrameHasClass(FrameGetParent(hdr->frameId), CtlFrameListProc))
        FrameSetGamepadFlags(hdr->frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    return FrameDefProc(hdr, msg, out);
}

bool CUiRow::OnMessage(u32 msgId, FrameParam, void*) {
    if (msgId != CTL_FRAME_LIST_ITEM_MSG_SELECTED && msgId != CTL_FRAME_LIST_ITEM_MSG_DESELECTED) return false;
    SetSelected(msgId == CTL_FRAME_LIST_ITEM_MSG_SELECTED);
    return true;
}

void CUiRow::SetSelected(bool isSelected) {
    m_isSelected = isSelected;
    Redraw();
    OnSelect();
}

void CUiRow::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    if (!UiIsClick(mouse)) return;
    const FrameId frameId = m_frameId;  // whoever hears of it may end the row
    FrameNotify(frameId, CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
    if (UiIsDoubleClick(mouse) && FrameIsValid(frameId)) FrameNotify(frameId, UI_ROW_NOTIFY_ACTIVATE);
}

void CUiRow::OnFrameMouseHover(bool) {
    Redraw();
}

void CUiRow::OnFrameDraw(const FrameMsgDraw& draw) {
    if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
        UiArtDrawHighlight(m_frameId, GetHighlightRect(draw), FRAME_BACKGROUND_LAYER, m_isSelected,
                           FrameIsHovered(m_frameId));
}

bool UiRowIsActivated(const FrameMsgNotify& notify) {
    return notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM &&
           notify.param.As<const FrameMsgNotify>()->notifyId == UI_ROW_NOTIFY_ACTIVATE;
}
