#include "Ui/Dialog/DlgNetCancel.h"

#include "Settings/Param.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"

namespace {

constexpr u32 TEXT_WAITING = 342;
constexpr u32 TIMER_SHOW = 0;
constexpr f32 PATIENCE_SECONDS = 3;

}  // namespace

u32 DlgNetCancelProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = UiCtlDlgMsgProc;
            *create.styles |= FRAME_STYLE_HIDDEN | DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_KEEP_OPEN;
            return 0;
        }
        case FRAME_MSG_CREATE:
            DlgMsgSetText(frameId, TextEncodeId(TEXT_WAITING));
            DlgMsgSetBtnText(frameId, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
            FrameSetTimer(frameId, TIMER_SHOW, ParamGetFlag(PARAM_NO_WAIT_PROMPT_DELAY) ? 0 : PATIENCE_SECONDS);
            FrameSubclass(frameId, UiCtlDlgProc);
            break;
        case FRAME_MSG_TIMER:
            if (static_cast<const FrameMsgTimer*>(msg)->code != TIMER_SHOW) break;
            FrameShow(frameId, true);
            FrameSetFocus(frameId);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
