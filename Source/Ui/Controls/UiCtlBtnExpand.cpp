#include "Ui/Controls/UiCtlBtnExpand.h"

#include <utility>

#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 FILE_EXPAND = 193142;
constexpr u32 FILE_PUSHED = 134698;
constexpr u32 FILE_HOVERED = 134696;
constexpr u32 FILE_MARK = 157942;

HFrameImageList s_imageList;

void DrawFramedPart(FrameId frameId, const FrameMsgDrawPart& part) {
    if (part.part == CTL_BTN_PART_BODY) {
        if (CtlBtnIsPushed(frameId))
            UiDrawBorderPart(frameId, part, FILE_PUSHED, {32, 32});
        else if (FrameIsHovered(frameId))
            UiDrawBorderPart(frameId, part, FILE_HOVERED, {32, 32});
    } else if (CtlBtnIsChecked(frameId)) {
        FrameAddArt(frameId, part.rect, ConstFileName(FILE_MARK), {64, 64}, {32, 0}, {32, 32}, GR_TEXOP_BLEND, 0,
                    part.layer, part.data.As<HGrModel>());
    }
}

}  // namespace

u32 UiCtlBtnExpandProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = UiCtlBtnProc;
            *create.styles |= CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_CLICK_ON_PRESS;
            return 0;
        }
        case FRAME_MSG_CLASS_REGISTER:
            ASSERT(!s_imageList);
            s_imageList = UiCutImages(FILE_EXPAND, {32, 32}, {16, 16}, 4);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            ASSERT(s_imageList);
            HandleClose(std::exchange(s_imageList, {}));
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part != CTL_BTN_PART_BOX) break;
            const u32 image = 2 * CtlBtnIsChecked(hdr->frameId) + FrameIsHovered(hdr->frameId);
            FrameAddImage(hdr->frameId, part.rect, s_imageList, image, part.layer, part.data.As<HGrModel>());
            return 0;
        }
        case FRAME_MSG_GET_INSETS:
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlFramedBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlBtnProc;
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part > CTL_BTN_PART_BOX) break;
            DrawFramedPart(hdr->frameId, part);
            return 0;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = CtlBtnIsPushed(hdr->frameId) ? Rect4f{12, 8, 8, 12} : Rect4f{10, 10, 10, 10};
            return 0;
        case CTL_BTN_MSG_GET_METRICS:
            *static_cast<CtlBtnMetrics*>(out) = {32, 32, 8, CTL_BTN_IMAGE_NATURAL, {}};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
