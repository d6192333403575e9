#include "Ui/Controls/UiCtlTipBtn.h"

#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlTip.h"

namespace {

constexpr i32 CHILD_BUTTON = 0;

void CreateButton(const FrameHdr* hdr, FrameParam createParam) {
    constexpr u32 ENGINE_STYLES = FRAME_STYLE_TABSTOP - 1;
    const FrameId buttonId =
        FrameCreate(hdr->frameId, (hdr->styles & ~ENGINE_STYLES) | FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE,
                    CHILD_BUTTON, UiCtlBtnProc, createParam ? *createParam.As<const FrameParam>() : FrameParam());
    FrameSetClassFlags(buttonId, UiCtlBtnProc, UI_BTN_SMALL, 0);
}

void Enable(FrameId frameId, FrameId buttonId, bool enable) {
    FrameEnable(buttonId, enable);
    for (const FrameId id : {frameId, buttonId})
        FrameSetMouseFlags(id, enable ? FRAME_MOUSE_DEFAULT : 0, FRAME_ALL_FLAGS);
}

bool IsOnButton(const FrameMsgHitTest& test, const UiCtlSlant& slant) {
    struct Diagonal {
        f32 side, slope, start;  // side 1: the button lies above it
    };
    constexpr Diagonal DIAGONALS[] = {{1, 1, 0}, {1, -1, 1}, {-1, -1, 1}, {-1, 1, 0}};
    ASSERT(slant.corner < arrsize(DIAGONALS));
    const auto [side, slope, start] = DIAGONALS[slant.corner];
    const auto [width, height] = test.size;
    const f32 line = slope * (height / width) * (test.point.x / width) + start - 2 * side * (slant.offset - 0.5f);
    return (test.point.y / height > line) == (side > 0);
}

}  // namespace

u32 UiCtlTipBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto button = [&] { return FrameGetChild(hdr->frameId, CHILD_BUTTON); };
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlTipProc;
            return 0;
        case FRAME_MSG_CREATE:
            CreateButton(hdr, static_cast<const FrameMsgCreate*>(msg)->createParam);
            break;
        case FRAME_MSG_ENABLE:
            if (button()) Enable(hdr->frameId, button(), FrameParam(msg).Value());
            break;
        case FRAME_MSG_GET_INSETS: {
            FrameDefProc(hdr, msg, out);
            Rect4f& insets = *static_cast<Rect4f*>(out);
            insets = {insets.left - 2, insets.bottom - 2, insets.right - 2, insets.top - 2};
            return 0;
        }
        case FRAME_MSG_NOTIFY: {
            const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
            if (notify.notifyId < FRAME_NOTIFY_EX) break;
            FrameNotify(hdr->frameId, notify.notifyId, notify.param, notify.data);
            return 0;
        }
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = FrameMeasure(button(), measure.maxSize);
            return 0;
        }
    }
    if (hdr->msgId >= FRAME_MSG_EX) return FrameSendMsg(button(), hdr->msgId, msg, out);
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlSlantBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlBtnProc;
            *create.baseCreateParam = {};
            return 0;
        }
        case FRAME_MSG_HIT_TEST: {
            const auto& test = *static_cast<const FrameMsgHitTest*>(msg);
            UiCtlSlant slant;
            FrameSendMsg(hdr->frameId, UI_SLANT_BTN_MSG_GET_SLANT, {}, &slant);
            *test.element = IsOnButton(test, slant);
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
