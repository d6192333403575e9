#include "Ui/Controls/GmCtlEditReleaseFocus.h"

#include "Ui/Controls/UiCtlEdit.h"

u32 GmCtlEditReleaseFocusProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlEditProc;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_NOTIFY_SELF) {
        const u32 notifyId = static_cast<const FrameMsgNotify*>(msg)->notifyId;
        const bool isKey = notifyId >= CTL_EDIT_NOTIFY_ENTER && notifyId <= CTL_EDIT_NOTIFY_TAB;
        if (isKey && !(hdr->flags & GM_CTL_EDIT_KEEP_ON_ENTER << (notifyId - CTL_EDIT_NOTIFY_ENTER))) FrameSetFocus(0);
    }
    return FrameDefProc(hdr, msg, out);
}
