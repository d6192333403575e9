/*
 * Draws a framed background for the frame it is added to and sets that frame's insets, both chosen
 * by the class flags. The draw message goes on to FrameDefProc afterwards, so the frame's other
 * drawing still takes place. An overlay has one fixed picture in the overlay layer and ignores the
 * look flags; other panels draw in the background layer.
 */
#include "Ui/Controls/UiCtlPanel.h"

#include "Graphics/GrModel.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 FILE_OVERLAY = 144524;
constexpr u32 FILE_DEFAULT = 134698;
struct Look {
    u32 flag;
    u32 file;
    u32 texOp;
};
constexpr Look s_looks[] = {{UI_PANEL_SUNKEN, 156340, GR_TEXOP_ADD_ALPHA},
                            {UI_PANEL_LIGHT, 134696, GR_TEXOP_BLEND},
                            {UI_PANEL_DARK, 134697, GR_TEXOP_BLEND},
                            {UI_PANEL_PLAIN, 191395, GR_TEXOP_BLEND}};

void Draw(const FrameHdr* hdr, const FrameMsgDraw& draw) {
    const bool isOverlay = hdr->flags & UI_PANEL_OVERLAY;
    const u32 layer = isOverlay ? FRAME_OVERLAY_LAYER : FRAME_BACKGROUND_LAYER;
    if (!UiIsLayer(draw, layer)) return;
    Look look{0, isOverlay ? FILE_OVERLAY : FILE_DEFAULT, GR_TEXOP_BLEND};
    if (!isOverlay) {
        // Runs from the last entry to the first, so an earlier one overwrites a later one: with
        // LIGHT and PLAIN both set, PLAIN is taken at 3 and replaced by LIGHT at 1.
        for (u32 i = arrsize(s_looks); i--;)
            if (hdr->flags & s_looks[i].flag) look = s_looks[i];
    }
    HGrModel model;
    FrameAddArtBorderThirds(hdr->frameId, draw.frameRect, ConstFileName(look.file), {32, 32}, look.texOp, 0, layer,
                            &model);
    if (hdr->flags & UI_PANEL_FAINT) GrModelSetColor(model, 0x80FFFFFF);
    // The handle is only needed for the tint, but it must be closed whether or not that was
    // applied.
    HandleClose(model);
}

}  // namespace

u32 UiCtlPanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW:
            Draw(hdr, *static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_GET_INSETS:
            if (hdr->flags & UI_PANEL_OVERLAY) break;
            *static_cast<Rect4f*>(out) = hdr->flags & UI_PANEL_SUNKEN ? Rect4f{4, 9, 4, 10} : Rect4f{6, 4, 6, 4};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
