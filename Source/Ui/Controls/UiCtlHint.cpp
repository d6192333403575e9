/*
 * Draws a border and, with UI_HINT_CLOSE, a close button around a frame, and tells when a point is
 * on that button. The class flags choose the look. Drawing and hit test both take the button's
 * place from GetCloseRect, so what is seen is what can be hit. The image lists are cut when the
 * class is registered and closed when it is unregistered.
 */
#include "Ui/Controls/UiCtlHint.h"

#include <utility>

#include "Ui/Controls/UiCtlSkin.h"

namespace {

struct Look {
    u32 borderFile;
    u32 closeFile;
    HFrameImageList closeImages;
};
// In the order that Draw picks by flags: plain, warning, news. The last two name the same close
// picture, but each cuts and closes its own list.
Look s_looks[] = {{151817, 151818, {}}, {151819, 151820, {}}, {344369, 151820, {}}};

// A square of 16 near the upper right corner, with y growing upwards: the corner (200, 100) gives
// 182 to 198 across and 74 to 90 up.
Rect4f GetCloseRect(Coord2f upperRight) {
    return {upperRight.x - 18, upperRight.y - 26, upperRight.x - 2, upperRight.y - 10};
}

void Draw(const FrameHdr* hdr, const FrameMsgDraw& draw) {
    const Look& look = s_looks[hdr->flags & UI_HINT_WARNING ? 1 : hdr->flags & UI_HINT_NEWS ? 2 : 0];
    const Rect4f& frame = draw.frameRect;
    if (UiIsLayer(draw, FRAME_BORDER_LAYER))
        UiAddBorder(hdr->frameId, frame, look.borderFile, {32, 32}, FRAME_BORDER_LAYER);
    if (hdr->flags & UI_HINT_CLOSE && UiIsLayer(draw, FRAME_BUTTON_LAYER)) {
        const bool isLit = draw.trackElement == FRAME_ELEMENT_CLOSE || draw.clickElement == FRAME_ELEMENT_CLOSE;
        FrameAddImage(hdr->frameId, GetCloseRect({frame.right, frame.top}), look.closeImages, isLit,
                      FRAME_BUTTON_LAYER);
    }
}

}  // namespace

u32 UiCtlHintProc(const FrameHdr* hdr, const void* msg, void* out) {
    const bool hasClose = hdr->flags & UI_HINT_CLOSE;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_REGISTER:
            for (Look& look : s_looks) {
                ASSERT(!look.closeImages);
                look.closeImages = UiCutImages(look.closeFile, {32, 16}, {16, 16}, 2);
            }
            break;
        case FRAME_MSG_CLASS_UNREGISTER:
            for (Look& look : s_looks)
                HandleCloseSafe(std::exchange(look.closeImages, {}));
            break;
        case FRAME_MSG_DRAW:
            Draw(hdr, *static_cast<const FrameMsgDraw*>(msg));
            break;
        // 26 at the top is how far GetCloseRect reaches down, so the content starts below the
        // button.
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {10, 12, 10, hasClose ? 26.0f : 12.0f};
            return 0;
        case FRAME_MSG_HIT_TEST_FRAME: {
            const auto& test = *static_cast<const FrameMsgHitTest*>(msg);
            const Rect4f close = GetCloseRect({test.size.width, test.size.height});
            const auto [x, y] = test.point;
            if (hasClose && x >= close.left && x < close.right && y >= close.bottom && y < close.top)
                *test.element = FRAME_ELEMENT_CLOSE;
            return 0;
        }
        case FRAME_MSG_NONCLIENT_ELEMENT:
            // changed holds a bit for each element, and the close button is the one drawn
            // differently here.
            if (static_cast<const FrameMsgNonclientElement*>(msg)->changed >> FRAME_ELEMENT_CLOSE & 1)
                FrameInvalidateLayers(hdr->frameId, 1u << FRAME_BUTTON_LAYER);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
