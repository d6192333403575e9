/*
 * Gives lists, selectable texts, callout popups and bullets the game's look. Each procedure names
 * another class as its base, answers messages about drawing, insets and sizes, and leaves the rest
 * to that base through FrameDefProc. IsFlipped decides on which side a callout has its pointer;
 * drawing and insets both ask it, so they agree. The bullet images are shared by all bullets and
 * live as long as the class is registered.
 */
#include "Ui/Controls/UiCtlList.h"

#include <utility>

#include "Frame/Controls/CtlImageList.h"
#include "Graphics/GrFont.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"

namespace {

constexpr u32 FILE_CALLOUT = 142998;
constexpr u32 FILE_BULLETS = 108147;

HFrameImageList s_bulletImageList;

// Disabled wins over selected, so a selected item that is disabled still looks disabled.
GrColor GetItemColor(FrameId frameId) {
    return !FrameIsEnabled(frameId)               ? UI_COLOR_DISABLED
           : CtlTextSelectableIsSelected(frameId) ? UI_COLOR_SELECTED
                                                  : UI_COLOR_TEXT;
}

// The parent's middle is below the popup's own.
bool IsFlipped(FrameId frameId) {
    const FrameId parentId = FrameGetParent(frameId);
    Coord2f parentPosition, position;
    Size2f parentSize, size;
    FrameGetGeometry(parentId, &parentPosition, &parentSize);
    FrameGetGeometry(frameId, &position, &size);
    // position is measured from the parent's corner, so parentPosition plays no part. With a
    // parent 20 high and a popup 100 high, a popup at 20 compares 10 with 70 and is flipped; one
    // at -100 compares 10 with -50 and isn't.
    return parentSize.height / 2 < position.y + size.height / 2;
}

void DrawCallout(FrameId frameId, const FrameMsgDrawPart& part) {
    constexpr f32 POINTER = 3;  // at the upper edge of the picture, outside of the popup
    Rect4f rect = part.rect;
    const bool isFlipped = IsFlipped(frameId);
    // An upside-down rectangle turns the picture over, pointer included. For a popup from 0 to 100
    // the picture then runs from 100 at its bottom to -3 at its top; otherwise from 0 to 103.
    if (isFlipped) std::swap(rect.bottom, rect.top);
    rect.top += isFlipped ? -POINTER : POINTER;
    UiAddBorder(frameId, rect, FILE_CALLOUT, {32, 32}, part.layer, part.data.As<HGrModel>());
}

}  // namespace

u32 UiCtlListProc(const FrameHdr* hdr, const void* msg, void* out) {
    // The state is told by the message id, so the three text messages differ in nothing but
    // colour.
    const auto drawText = [&](GrColor color) {
        UiAddSkinText(hdr->frameId, *static_cast<const FrameMsgText*>(msg), 0, GR_TEXT_SHADOW_DOWN_RIGHT, color);
        return 0;
    };
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlListProc;
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part != CTL_LIST_PART_SELECTION) break;
            const Rect4f& row = part.rect;
            // The highlight reaches beyond the row, by 3 to the left, 5 to the right and 1 above
            // and below: a row from 0 to 100 across gets -3 to 105.
            UiArtDrawHighlight(hdr->frameId, {row.left - 3, row.bottom - 1, row.right + 5, row.top + 1}, part.layer,
                               true, false, part.data.As<HGrModel>());
            return 0;
        }
        case CTL_LIST_MSG_GET_METRICS:
            *static_cast<CtlListMetrics*>(out) = {UiCtlScrollProc, 4, 2, 4, 2, 2, 2};
            return 0;
        case CTL_LIST_MSG_DRAW_TEXT:
            return drawText(UI_COLOR_TEXT);
        case CTL_LIST_MSG_DRAW_TEXT_DISABLED:
            return drawText(UI_COLOR_DISABLED);
        case CTL_LIST_MSG_DRAW_TEXT_SELECTED:
            return drawText(UI_COLOR_SELECTED);
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlSelectableTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    const auto drawText = [&](u32 textFlags) {
        UiAddSkinText(frameId, *static_cast<const FrameMsgText*>(msg), FRAME_TEXT_VALIGN_CENTER, textFlags,
                      GetItemColor(frameId));
        return 0;
    };
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlTextSelectableProc;
            return 0;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {1, 0, 1, 2};
            return 0;
        case CTL_TEXT_SELECTABLE_MSG_DRAW_TEXT:
            return drawText(GR_TEXT_SHADOW_DOWN_RIGHT);
        case CTL_TEXT_SELECTABLE_MSG_DRAW_NUMBER:
            return drawText(GR_TEXT_SHADOW_DOWN_RIGHT | GR_TEXT_BOLD);
        case CTL_TEXT_SELECTABLE_MSG_DRAW_BACKGROUND: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            // Text that can't be selected gets no highlight, and the base class isn't asked for a
            // background in either case.
            if (CtlTextSelectableIsSelectable(frameId) && UiIsLayer(draw, FRAME_IMAGE_LAYER))
                UiArtDrawHighlight(frameId, draw.frameRect, FRAME_IMAGE_LAYER, CtlTextSelectableIsSelected(frameId),
                                   FrameIsHovered(frameId));
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlCalloutViewProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlViewProc;
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            // Part 0 alone is replaced by the callout; the others are left to UiCtlViewProc.
            if (part.part) break;
            DrawCallout(hdr->frameId, part);
            return 0;
        }
        // The side with the pointer gets 2 instead of 4, because the picture already reaches 3
        // beyond the popup there.
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = IsFlipped(hdr->frameId) ? Rect4f{4, 2, 4, 4} : Rect4f{4, 4, 4, 2};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlBulletProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlImageListProc;
            break;
        case FRAME_MSG_CLASS_REGISTER:
            ASSERT(!s_bulletImageList);
            s_bulletImageList = UiCutImages(FILE_BULLETS, {32, 16}, {13, 13}, 2);
            break;
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleCloseSafe(std::exchange(s_bulletImageList, {}));
            break;
        case FRAME_MSG_POST_CREATE:
            // Image 1 is the one UI_CTL_BULLET_MSG_SET shows for 0, so a new bullet starts unset.
            CtlImageListSetImage(hdr->frameId, s_bulletImageList, 1);
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {0, 0, 2, 0};
            return 0;
        case FRAME_MSG_MEASURE:
            *static_cast<const FrameMsgMeasure*>(msg)->size = {10, 10};
            return 0;
        case UI_CTL_BULLET_MSG_SET:
            // The value travels in the message pointer itself, so msg must not be dereferenced
            // here.
            CtlImageListSetImageIndex(hdr->frameId, FrameParam(msg).Value() ? 0 : 1);
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
