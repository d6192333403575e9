#include "Ui/Controls/UiCtlBtn.h"

#include <algorithm>
#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"

namespace {

constexpr u32 FILE_CHECK_BOXES = 134699;
constexpr u32 FILE_BANNER = 164469;

enum EImage : u32 { IMAGE_UNCHECKED = 0, IMAGE_CHECKED = 2, IMAGE_CHECKED_DISABLED = 4, IMAGE_DISABLED = 5 };

HFrameImageList s_btnCheckImageList;

u32 GetBodyFile(const FrameHdr* hdr, bool isDown) {
    const bool isEnabled = FrameIsEnabled(hdr->frameId);
    if (hdr->flags & UI_BTN_SMALL) return !isEnabled ? 134707 : isDown ? 134708 : 134709;
    if (!isEnabled) return 134703;
    if (hdr->styles & (CTL_BTN_STYLE_KEYS | CTL_BTN_STYLE_KEYS_ALT)) return isDown ? 195338 : 134702;
    if (hdr->styles & UI_BTN_STYLE_ACCENT) return isDown ? 382137 : 382135;
    return isDown ? 134704 : 134705;
}

void DrawPart(const FrameHdr* hdr, const FrameMsgDrawPart& part) {
    const FrameId frameId = hdr->frameId;
    const bool isEnabled = FrameIsEnabled(frameId);
    const bool isChecked = CtlBtnIsChecked(frameId), isPushed = CtlBtnIsPushed(frameId);
    if (part.part == CTL_BTN_PART_BODY) {
        if (!(hdr->styles & CTL_BTN_STYLE_NO_BOX)) return;
        UiDrawBorderPart(frameId, part, GetBodyFile(hdr, isChecked || isPushed), {32, 32});
        if (isEnabled && FrameIsHovered(frameId)) UiAddHoverLight(frameId, part.rect, part.layer);
    } else if (s_btnCheckImageList) {
        const u32 image = isEnabled   ? (isChecked ? IMAGE_CHECKED : IMAGE_UNCHECKED) + isPushed
                          : isChecked ? IMAGE_CHECKED_DISABLED
                                      : IMAGE_DISABLED;
        FrameAddImage(frameId, part.rect, s_btnCheckImageList, image, part.layer, part.data.As<HGrModel>());
    }
}

// The caption moves with the pressed button.
Rect4f GetInsets(const FrameHdr* hdr) {
    const bool isDown = CtlBtnIsChecked(hdr->frameId) || CtlBtnIsPushed(hdr->frameId);
    if (hdr->flags & UI_BTN_SMALL) return isDown ? Rect4f{6, 4, 8, 7} : Rect4f{6, 5, 8, 6};
    return isDown ? Rect4f{11, 10, 9, 10} : Rect4f{10, 11, 10, 9};
}

}  // namespace

u32 UiCtlBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlBtnProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            ASSERT(!s_btnCheckImageList);
            s_btnCheckImageList = UiCutImages(FILE_CHECK_BOXES, {128, 32}, {21, 21}, 6);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleCloseSafe(std::exchange(s_btnCheckImageList, {}));
            return 0;
        case FRAME_MSG_CREATE:  // a gamepad sends it in place of Escape
            if (hdr->styles & CTL_BTN_STYLE_KEY_9) FrameRegisterKey(hdr->frameId, CONST_KEY_CLOSE, 0);
            break;
        case FRAME_MSG_RECT_CHANGED:
        case FRAME_MSG_SHOW:
            if (hdr->flags & UI_BTN_SLIDES) FrameInvalidatePresses(hdr->frameId);
            break;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part > CTL_BTN_PART_BOX) break;
            DrawPart(hdr, part);
            return 0;
        }
        case FRAME_MSG_DRAW:
            UiArtDrawFocus(hdr->frameId, *static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_GET_INSETS:
            if (hdr->styles & CTL_BTN_STYLE_NO_BOX) *static_cast<Rect4f*>(out) = GetInsets(hdr);
            return 0;
        case FRAME_MSG_MEASURE: {
            const u32 result = FrameDefProc(hdr, msg, out);
            f32& width = static_cast<const FrameMsgMeasure*>(msg)->size->width;
            if (hdr->flags & UI_BTN_WIDTH_100)
                width = std::max(width, 100.0f);
            else if (hdr->flags & UI_BTN_WIDTH_120)
                width = std::max(width, 120.0f);
            return result;
        }
        case CTL_BTN_MSG_DRAW_TEXT: {
            const auto& text = *static_cast<const FrameMsgText*>(msg);
            const bool isBright = FrameIsEnabled(hdr->frameId) && !(text.extra & 1);
            UiAddSkinText(hdr->frameId, text, 0, GR_TEXT_HALO, isBright ? 0xFFFFFFFF : UI_COLOR_DISABLED);
            return 0;
        }
        case CTL_BTN_MSG_GET_METRICS:
            *static_cast<CtlBtnMetrics*>(out) = {18, 18, 4, CTL_BTN_IMAGE_NATURAL, {}};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlBannerTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlTextProc;
            break;
        case FRAME_MSG_CREATE: {
            const GrColor white = 0xFFFFFFFF;
            CtlTextSetColor(hdr->frameId, &white);
            CtlTextSetFlags(hdr->frameId, GR_TEXT_SHADOW_DOWN_RIGHT);
            FrameSetTextStyle(hdr->frameId, TEXT_STYLE_HEADER_2);
            break;
        }
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (UiIsLayer(draw, FRAME_BUTTON_LAYER))
                UiAddBorder(hdr->frameId, draw.frameRect, FILE_BANNER, {512, 32}, FRAME_BUTTON_LAYER);
            break;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {12, 8, 12, 8};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
