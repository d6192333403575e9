#include "Windows/Hud/GmBundle.h"

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlTipBtn.h"

namespace {

constexpr i32 CHILD_BUTTON = 0;

void GmBundleSetHeld(FrameId frameId, bool isHeld) {
    const FrameId button = FrameGetChild(frameId, CHILD_BUTTON);
    if (FrameIsEnabled(button) == isHeld) return;
    FrameEnable(button, isHeld);
    FrameFade(button, !isHeld, isHeld, 0.15f);
}

void Create(FrameId frameId) {
    FrameSetMouseFlags(frameId, 0, FRAME_ALL_FLAGS);
    constexpr u32 TEXT_DROP = 762;
    constexpr u32 STYLES =
        CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_FILL | FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
    const FrameParam caption = TextEncodeId(TEXT_DROP);
    const FrameId button = FrameCreate(frameId, STYLES, CHILD_BUTTON, UiCtlTipBtnProc, &caption);
    FrameEnable(button, false);
    FrameSetOpacity(button, 0);
    GmBundleSetHeld(frameId, CharCliHoldsBundle());
    FrameSubscribeMsg(frameId, UI_MSG_BUNDLE_HELD);
    FrameSubscribeMsg(frameId, UI_MSG_BUNDLE_DROPPED);
}

}  // namespace

u32 GmBundleProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            Create(hdr->frameId);
            break;
        case FRAME_MSG_NOTIFY:
            if (static_cast<const FrameMsgNotify*>(msg)->notifyId == CTL_BTN_NOTIFY_CLICK) CharCliDropBundle();
            break;
        case FRAME_MSG_MEASURE:
            *static_cast<const FrameMsgMeasure*>(msg)->size =
                FrameMeasure(FrameGetChild(hdr->frameId, CHILD_BUTTON), {});
            return 0;
        case UI_MSG_BUNDLE_HELD:
        case UI_MSG_BUNDLE_DROPPED:
            if (*static_cast<const u32*>(msg) == CharCliAgentGetControlled())
                GmBundleSetHeld(hdr->frameId, hdr->msgId == UI_MSG_BUNDLE_HELD);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
