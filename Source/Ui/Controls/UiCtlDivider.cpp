#include "Ui/Controls/UiCtlDivider.h"

#include "Frame/Controls/CtlProgress.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

void Draw(FrameId frameId, const Rect4f& frame, u32 styles) {
    const bool isVertical = styles & UI_DIVIDER_STYLE_VERTICAL;
    Rect4f rect = frame;
    if (isVertical) CtlProgressRotateRect(&rect);
    HGrModel model;
    if (styles & UI_DIVIDER_STYLE_HEAVY)
        FrameAddArtBorder(frameId, {rect.left - 7, rect.bottom, rect.right + 8, rect.top}, {5, 0, 5, 0},
                          ConstFileName(294789), {32, 16}, GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER, &model);
    else
        FrameAddArt(frameId, rect, ConstFileName(styles & UI_DIVIDER_STYLE_OTHER_ART ? 329728 : 143760), {32, 4},
                    {0, 0}, {32, 1}, GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER, &model);
    if (isVertical) CtlProgressRotateModels({&model, 1});
    HandleClose(model);
}

}  // namespace

u32 UiCtlDividerProc(const FrameHdr* hdr, const void* msg, void* out) {
    const bool isHeavy = hdr->styles & UI_DIVIDER_STYLE_HEAVY, isVertical = hdr->styles & UI_DIVIDER_STYLE_VERTICAL;
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
            break;
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) Draw(hdr->frameId, draw.clientRect, hdr->styles);
            break;
        }
        case FRAME_MSG_GET_INSETS: {
            const f32 pixel = FrameGetPixelSize();
            if (!isHeavy)
                *static_cast<Rect4f*>(out) =
                    isVertical ? Rect4f{3 * pixel, 0, 3 * pixel, 0} : Rect4f{0, 3 * pixel, 0, 4 * pixel};
            break;
        }
        case FRAME_MSG_MEASURE: {
            Size2f& size = *static_cast<const FrameMsgMeasure*>(msg)->size;
            (isVertical ? size.width : size.height) = FrameGetPixelSize() * (isHeavy ? 12 : 1);
            break;
        }
    }
    return 0;
}
