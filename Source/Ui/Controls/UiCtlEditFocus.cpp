/*
 * Extends UiCtlEditProc so that a field holding the focus lets go of it at its own Enter, Escape
 * or Tab notification, which then still goes on to the base class.
 */
#include "Ui/Controls/UiCtlEditFocus.h"

u32 UiCtlEditFocusProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlEditProc;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_NOTIFY_SELF && FrameHasFocus(hdr->frameId)) {
        const u32 notifyId = static_cast<const FrameMsgNotify*>(msg)->notifyId;
        if (notifyId == CTL_EDIT_NOTIFY_ENTER || notifyId == CTL_EDIT_NOTIFY_ESCAPE || notifyId == CTL_EDIT_NOTIFY_TAB)
            FrameSetFocus(0);
    }
    return FrameDefProc(hdr, msg, out);
}
