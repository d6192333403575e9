/*
 * Helpers that the party windows share for making scrolling views and for drawing image buttons
 * with a hover highlight.
 */
#include "Windows/Party/PtParts.h"

#include "Frame/Controls/CtlView.h"
#include "Ui/Controls/UiCtlDlg.h"

FrameId PtCreateView(FrameId parentId, u32 styles, i32 childCode, u32 pageStyles, FrameMsgProc pageProc,
                     FrameParam pageParam) {
    // A local record, valid only during the FrameCreate call below.
    const CtlViewChildCreate page{pageStyles, pageProc, pageParam};
    return FrameCreate(parentId, styles | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, childCode, UiCtlViewProc, &page);
}

void PtAddHighlight(FrameId frameId, const Rect4f& rect, u32 layer, HGrModel* model) {
    constexpr u32 FILE_HIGHLIGHT = 152636;
    constexpr Coord2u DIMS{32, 32};
    FrameAddArt(frameId, rect, ConstFileName(FILE_HIGHLIGHT), DIMS, {0, 0}, DIMS, GR_TEXOP_MODULATE_2X, GR_TEXFLAG_DXTL,
                layer, model);
}

// Called for each draw message; each layer is added only when the message asks for it. A disabled
// button gets no highlight, even under the pointer.
void PtDrawButton(FrameId frameId, const FrameMsgDraw& draw, const Rect4f& rect, HFrameImageList images, u32 image) {
    if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) FrameAddImage(frameId, rect, images, image, FRAME_BACKGROUND_LAYER);
    if (UiIsLayer(draw, FRAME_IMAGE_LAYER) && FrameIsHovered(frameId) && FrameIsEnabled(frameId))
        PtAddHighlight(frameId, rect, FRAME_IMAGE_LAYER);
}
