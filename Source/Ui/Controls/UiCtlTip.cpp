#include "Ui/Controls/UiCtlTip.h"

#include <utility>

#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 FILE_BORDER = 143005;
constexpr u32 FILE_BORDER_TINTED = 284000;
constexpr u32 FILE_BUTTONS = 134733;
constexpr f32 BUTTON = 16;
constexpr f32 BUTTON_MARGIN = 4;

HFrameImageList s_closeImgList;

void Draw(const FrameHdr* hdr, const FrameMsgDraw& draw) {
    const FrameId frameId = hdr->frameId;
    const Rect4f& frame = draw.frameRect;
    const GrColor tint = UiGetWord(hdr);
    const bool isTinted = tint >> 24;
    if (isTinted && UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
        UiAddTint(frameId, {frame.left + 2, frame.bottom + 2, frame.right - 2, frame.top - 2}, tint,
                  FRAME_BACKGROUND_LAYER);
    if (UiIsLayer(draw, FRAME_BORDER_LAYER))
        UiAddBorder(frameId, frame, isTinted ? FILE_BORDER_TINTED : FILE_BORDER, {32, 32}, FRAME_BORDER_LAYER);
    if (hdr->flags & UI_CTL_TIP_CLOSE && s_closeImgList && UiIsLayer(draw, FRAME_BUTTON_LAYER)) {
        const f32 right = frame.right - BUTTON_MARGIN, top = frame.top - BUTTON_MARGIN;
        const bool isHovered = draw.trackElement == FRAME_ELEMENT_CLOSE;
        const bool isPressed = isHovered && draw.clickElement == FRAME_ELEMENT_CLOSE;
        FrameAddImage(frameId, {right - BUTTON, top - BUTTON, right, top}, s_closeImgList, isHovered + isPressed,
                      FRAME_BUTTON_LAYER);
    }
}

void HitTest(const FrameMsgHitTest& test) {
    const f32 x = test.size.width - test.point.x, y = test.size.height - test.point.y;
    const auto isIn = [](f32 distance) { return distance > BUTTON_MARGIN && distance <= BUTTON_MARGIN + BUTTON; };
    if (isIn(x) && isIn(y)) *test.element = FRAME_ELEMENT_CLOSE;
}

}  // namespace

u32 UiCtlTipProc(const FrameHdr* hdr, const void* msg, void* out) {
    const bool hasClose = hdr->flags & UI_CTL_TIP_CLOSE;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_REGISTER:
            ASSERT(!s_closeImgList);
            s_closeImgList = UiCutImages(FILE_BUTTONS, {128, 16}, {16, 16}, 3);
            break;
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleCloseSafe(std::exchange(s_closeImgList, {}));
            break;
        case FRAME_MSG_DRAW:
            Draw(hdr, *static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {7, 9, 7, hasClose ? 20.0f : 9.0f};
            return 0;
        case FRAME_MSG_HIT_TEST_FRAME:
            if (hasClose) HitTest(*static_cast<const FrameMsgHitTest*>(msg));
            return 0;
        case FRAME_MSG_NONCLIENT_ELEMENT:
            if (static_cast<const FrameMsgNonclientElement*>(msg)->changed >> FRAME_ELEMENT_CLOSE & 1)
                FrameInvalidateLayers(hdr->frameId, 1u << FRAME_BUTTON_LAYER);
            break;
        case UI_CTL_TIP_MSG_SET_TINT:  // without a colour it is another question, of a scrolling view
            if (msg && UiSetWord(hdr, *static_cast<const GrColor*>(msg))) FrameInvalidate(hdr->frameId);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
