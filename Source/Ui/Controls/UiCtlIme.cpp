/*
 * Dresses the two windows of an input method, the candidates and the reading, in the game's
 * controls. Both take their behaviour from an engine class and add a dark UiCtlPanelProc when
 * created. The candidate window gets the classes of its children through
 * CTL_IME_CAND_MSG_GET_METRICS, and the buttons, items and counter text defined before it exist to
 * be handed over there.
 */
#include "Ui/Controls/UiCtlIme.h"

#include "Frame/Controls/CtlImeCand.h"
#include "Frame/Controls/CtlImeReading.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Ui/Controls/UiCtlBtnExpand.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlScroll.h"

namespace {

// The body of both page buttons. A frame procedure has no room for a caption, so each button has a
// procedure that adds its own.
u32 PageBtnProc(const FrameHdr* hdr, const void* msg, void* out, const char16_t* caption) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlFramedBtnProc;
            return 0;
        case FRAME_MSG_CREATE:
            CtlBtnSetPlainText(hdr->frameId, caption);
            break;
        // While pushed, the caption moves 2 to the right and 2 down. The insets still add up to 8
        // each way, so the room for it stays the same size.
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = CtlBtnIsPushed(hdr->frameId) ? Rect4f{6, 2, 2, 6} : Rect4f{4, 4, 4, 4};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlImeNextBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return PageBtnProc(hdr, msg, out, u">");
}
u32 UiCtlImePrevBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return PageBtnProc(hdr, msg, out, u"<");
}

u32 UiCtlImeItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlSelectableTextProc;
            return 0;
        case CTL_TEXT_SELECTABLE_MSG_DRAW_NUMBER: {
            // The message is const, so the flag goes into a copy. UiCtlSelectableTextProc then
            // draws the number from it, in its own colours.
            FrameMsgText text = *static_cast<const FrameMsgText*>(msg);
            text.layoutFlags |= FRAME_TEXT_ALIGN_CENTER;
            return FrameDefProc(hdr, &text, out);
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlImeTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            // Both members point to values to fill in. The style is added with |= to keep the ones
            // already set.
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlTextProc;
            *create.styles |= CTLTEXT_STYLE_SINGLE_LINE;
            return 0;
        }
        case FRAME_MSG_CREATE:
            CtlTextSetFlags(hdr->frameId, GR_TEXT_BOLD | GR_TEXT_SHADOW_DOWN_RIGHT);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

u32 UiCtlImeCandProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlImeCandProc;
            return 0;
        case FRAME_MSG_CREATE:
            FrameSubclass(hdr->frameId, UiCtlPanelProc, UI_PANEL_DARK);
            break;
        // Writes these classes alone; whatever else is in the record keeps the value it came with.
        case CTL_IME_CAND_MSG_GET_METRICS: {
            auto& metrics = *static_cast<CtlImeCandMetrics*>(out);
            metrics.nextProc = UiCtlImeNextBtnProc;
            metrics.previousProc = UiCtlImePrevBtnProc;
            metrics.itemProc = UiCtlImeItemProc;
            metrics.scrollProc = UiCtlScrollProc;
            metrics.counterProc = UiCtlImeTextProc;
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlImeReadingProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlImeReadingProc;
            return 0;
        case FRAME_MSG_CREATE:
            FrameSubclass(hdr->frameId, UiCtlPanelProc, UI_PANEL_DARK);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
