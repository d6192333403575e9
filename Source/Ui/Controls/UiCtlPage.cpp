/*
 * Gives the stock page, tab and header text controls their game look through frame procedures that
 * answer a few messages and pass the rest to FrameDefProc. The page procedure names CtlPageProc as
 * its base and hands out the body and tab procedures when it is asked for metrics. Those two draw
 * the skin and set the insets; a tab reads its checked state anew for each message, so nothing is
 * stored here. The fading class stands apart and runs through UiCtlProc.
 */
#include "Ui/Controls/UiCtlPage.h"

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 FILE_TAB_SELECTED = 134721;
constexpr u32 FILE_TAB = 134722;
constexpr u32 FILE_PAGE_BODY = 134720;

class CFadeOnHover : public CUiCtl {
    static constexpr f32 PALE = 0.7f, SECONDS = 0.2f;

    void OnFrameCreate(FrameParam) override { FrameSetOpacity(m_frameId, PALE); }
    // Compares where the pointer was with where it is now. Going from one child to another starts
    // no fade, since both ids are inside and the method returns.
    void OnFrameMouseFocus(const FrameMsgMouseFocus& focus) override {
        const bool isInside = IsInside(focus.newId);
        if (isInside == IsInside(focus.oldId)) return;
        FrameFade(m_frameId, isInside ? PALE : 1, isInside ? 1 : PALE, SECONDS);
    }
    // Id 0 counts as outside; it is tested first, so FrameIsDescendant isn't asked about it.
    bool IsInside(FrameId frameId) const { return frameId && FrameIsDescendant(m_frameId, frameId); }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_MOUSE_FOCUS, &CFadeOnHover::OnFrameMouseFocus>()};
};

}  // namespace

u32 UiCtlPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlPageProc;
            return 0;
        // Returns without writing to out, so the insets stay as the caller set them and
        // FrameDefProc isn't asked.
        case FRAME_MSG_GET_INSETS:
            return 0;
        case CTL_PAGE_MSG_GET_METRICS: {
            auto& metrics = *static_cast<CtlPageMetrics*>(out);
            // msg carries a plain number here, not a pointer, so it must not be dereferenced.
            if (FrameParam(msg))  // the tabs are hidden
                metrics = {nullptr, nullptr, 0, 0, 0, 0, 0};
            else
                metrics = {UiCtlPageBodyProc, UiCtlTabProc, 8, 0, -2, 26, 0};
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlPageBodyProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
                UiAddBorder(hdr->frameId, draw.frameRect, FILE_PAGE_BODY, {32, 32}, FRAME_BACKGROUND_LAYER);
            break;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {8, 8, 8, 12};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlTabProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part != CTL_BTN_PART_BODY) break;
            UiDrawBorderPart(hdr->frameId, part, CtlBtnIsChecked(hdr->frameId) ? FILE_TAB_SELECTED : FILE_TAB,
                             {32, 32});
            return 0;
        }
        // Both sets add up to 16 in height, so a tab keeps its size when it is checked; only its
        // content moves up, from 2 to 4 above the bottom edge.
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = CtlBtnIsChecked(hdr->frameId) ? Rect4f{16, 4, 16, 12} : Rect4f{16, 2, 16, 14};
            return 0;
        case CTL_BTN_MSG_DRAW_TEXT:
            UiAddSkinText(hdr->frameId, *static_cast<const FrameMsgText*>(msg), 0, GR_TEXT_HALO,
                          FrameIsEnabled(hdr->frameId) ? 0xFFFFFFFF : UI_COLOR_DISABLED);
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlHeaderTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlTextProc;
            *create.styles |= CTLTEXT_STYLE_SINGLE_LINE;
            return 0;
        }
        case FRAME_MSG_CREATE:
            FrameSetTextStyle(hdr->frameId, TEXT_STYLE_HEADER_2);
            break;
        case FRAME_MSG_GET_INSETS: {
            // Half of the text height goes below and half above: a text 20 high gets 10 on each
            // side.
            const f32 margin = hdr->styles & CTLTEXT_STYLE_VCENTER ? FrameGetTextHeight(hdr->frameId) / 2 : 0;
            *static_cast<Rect4f*>(out) = {0, margin, 0, margin};
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlFadeOnHoverProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFadeOnHover>(hdr, msg, out);
}
