#include "Ui/Controls/UiCtlScroll.h"

#include <algorithm>
#include <utility>

#include "Base/Key.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"

namespace {

constexpr u32 ARROW_IMAGES = 4;

HFrameImageList s_arrows[2];  // vertical, horizontal

void DrawScrollPart(const FrameHdr* hdr, const FrameMsgDrawPart& part) {
    const FrameId frameId = hdr->frameId;
    const bool isHorizontal = hdr->styles & CTL_SCROLL_STYLE_HORIZONTAL;
    switch (part.part) {
        case CTL_SCROLL_PART_FORWARD:
        case CTL_SCROLL_PART_BACK: {
            const bool isForward = part.part == CTL_SCROLL_PART_FORWARD;
            const bool isPressed = CtlScrollGetElement(frameId) == part.part;
            if (s_arrows[isHorizontal])
                FrameAddImage(frameId, part.rect, s_arrows[isHorizontal], isForward + 2 * isPressed, part.layer,
                              part.data.As<HGrModel>());
            break;
        }
        case CTL_SCROLL_PART_TRACK:
            UiDrawArtPart(frameId, part, isHorizontal ? 134726 : 134725, {16, 16});
            break;
        case CTL_SCROLL_PART_THUMB:
            UiDrawBorderPart(frameId, part, isHorizontal ? 134728 : 134727, {16, 16});
            break;
    }
}

// A gamepad's cross moves the thumb along the track; across it the way leads on to other controls.
void StepSlider(FrameId frameId, f32 direction) {
    constexpr i32 STEPS = 20;
    const CtlSliderRange range = CtlSliderGetRange(frameId);
    const i32 step = std::max((range.max - range.min) / STEPS, 1), old = CtlSliderGetValue(frameId);
    const i32 value = std::clamp(direction > 0 ? old + step : old - step, range.min, range.max);
    if (value == old) return;
    CtlSliderSetValue(frameId, value);
    FrameNotify(frameId, CTL_SLIDER_NOTIFY_CHANGE, value);
    if (FrameIsValid(frameId)) FrameNotify(frameId, CTL_SLIDER_NOTIFY_RELEASE, value);
}

}  // namespace

u32 UiCtlScrollProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlScrollProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            s_arrows[0] = UiCutImages(134723, {64, 16}, {16, 16}, ARROW_IMAGES);
            s_arrows[1] = UiCutImages(134724, {64, 16}, {16, 16}, ARROW_IMAGES);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            for (HFrameImageList& arrows : s_arrows)
                HandleCloseSafe(std::exchange(arrows, {}));
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part < CTL_SCROLL_PART_FORWARD || part.part > CTL_SCROLL_PART_THUMB) break;
            DrawScrollPart(hdr, part);
            return 0;
        }
        case CTL_SCROLL_MSG_GET_METRICS:
            *static_cast<CtlScrollMetrics*>(out) = {16, 16};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlSliderProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlSliderProc;
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            const bool isEnabled = FrameIsEnabled(hdr->frameId);
            if (part.part == CTL_SLIDER_PART_TRACK)
                UiDrawBorderPart(hdr->frameId, part, isEnabled ? 134729 : 205451, {32, 16});
            else if (part.part == CTL_SLIDER_PART_THUMB)
                UiDrawArtPart(hdr->frameId, part, isEnabled ? 134730 : 205452, {32, 32});
            else
                break;
            return 0;
        }
        case FRAME_MSG_DRAW:
            UiArtDrawFocus(hdr->frameId, *static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_CREATE:
            FrameSetGamepadFlags(hdr->frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SELF_NAVIGATE, 0);
            break;
        case FRAME_MSG_GAMEPAD_NAVIGATE: {
            const Coord2f& cross = static_cast<const FrameMsgGamepadNavigate*>(msg)->direction;
            const f32 direction = hdr->styles & CTL_SLIDER_STYLE_VERTICAL ? cross.y : cross.x;
            if (!direction || !FrameIsEnabled(hdr->frameId)) break;
            *static_cast<u32*>(out) = true;
            StepSlider(hdr->frameId, direction);
            return 0;
        }
        case FRAME_MSG_KEY_UP: {  // some owners take a value only when the thumb is let go
            const u32 key = static_cast<const FrameMsgKey*>(msg)->key;
            if (key != KEY_LEFT && key != KEY_RIGHT && key != KEY_UP && key != KEY_DOWN) break;
            if (FrameIsDestroying(hdr->frameId)) break;
            FrameNotify(hdr->frameId, CTL_SLIDER_NOTIFY_RELEASE, CtlSliderGetValue(hdr->frameId));
            return 0;
        }
        case FRAME_MSG_ENABLE:
        case FRAME_MSG_FOCUS:
            FrameInvalidate(hdr->frameId);
            break;
        case CTL_SLIDER_MSG_GET_METRICS:
            *static_cast<CtlSliderMetrics*>(out) = {16, 32, 32};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
