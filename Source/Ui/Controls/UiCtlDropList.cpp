#include "Ui/Controls/UiCtlDropList.h"

#include <algorithm>

#include "Base/Key.h"
#include "Graphics/GrFont.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"

namespace {

constexpr u32 FILE_CLOSED = 134713;
constexpr u32 FILE_DISABLED = 300838;
constexpr u32 FILE_OPEN = 134715;
constexpr u32 FILE_LIST = 134714;

constexpr Rect4f INSETS{14, 9, 36, 11};

// The picture has an empty edge. In a flat frame it goes beyond it, so that the arrow keeps its shape.
void DrawBody(FrameId frameId, FrameMsgDrawPart part) {
    constexpr Coord2u ART{128, 32};
    const u32 file = CtlDropListIsOpen(frameId) ? FILE_OPEN : FrameIsEnabled(frameId) ? FILE_CLOSED : FILE_DISABLED;
    Rect4f& rect = part.rect;
    const f32 beyond = std::max(ART.y - rect.Height(), 0.0f) / 2;
    rect.bottom -= beyond;
    rect.top += beyond;
    UiDrawBorderPart(frameId, part, file, ART);
    if (FrameIsHovered(frameId) && FrameIsEnabled(frameId))
        UiAddHoverLight(frameId, {rect.left + 3, rect.bottom + 3, rect.right - 3, rect.top - 3}, part.layer);
}

}  // namespace

u32 UiCtlDropListProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlDropListProc;
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part) break;
            DrawBody(frameId, part);
            return 0;
        }
        case FRAME_MSG_DRAW:
            UiArtDrawFocus(frameId, *static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_KEY_DOWN: {  // what presses a button opens it, as the arrow does
            FrameMsgKey key = *static_cast<const FrameMsgKey*>(msg);
            const bool isPress = key.key == KEY_SPACE || key.key == KEY_ENTER || key.key == KEY_KEYPAD_ENTER;
            if (!isPress || key.repeat || CtlDropListIsOpen(frameId)) break;
            key.key = KEY_DOWN;
            return FrameDefProc(hdr, &key, out);
        }
        case FRAME_MSG_ENABLE:
        case FRAME_MSG_MOUSE_HOVER:
            FrameInvalidate(frameId);
            break;
        case FRAME_MSG_GAMEPAD_TARGET: {  // the arrow
            Size2f size;
            FrameGetGeometry(frameId, nullptr, &size);
            static_cast<FrameGamepadTarget*>(out)->point = {size.width - 0.85f * INSETS.right,
                                                            (size.height - INSETS.bottom - INSETS.top) / 2};
            break;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = INSETS;
            return 0;
        case CTL_DROPLIST_MSG_GET_METRICS:
            *static_cast<CtlDropListMetrics*>(out) = {UiCtlDropButtonProc, 4, -4, 5, -5};
            return 0;
        case CTL_DROPLIST_MSG_DRAW_TEXT:
            UiAddSkinText(frameId, *static_cast<const FrameMsgText*>(msg), FRAME_TEXT_VALIGN_CENTER,
                          GR_TEXT_SHADOW_DOWN_RIGHT, FrameIsEnabled(frameId) ? 0xFFFFFFFF : UI_COLOR_DISABLED);
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlDropButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlListProc;
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part) break;
            UiDrawBorderPart(hdr->frameId, part, FILE_LIST, {32, 32});
            return 0;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {4, 4, 4, 2};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
