/*
 * Draws a highlight from two independent flags, highlighted and selected, kept in the frame's
 * word. Messages change the flags, and drawing reads them.
 */
#include "Windows/Core/GmCtlSelection.h"

#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"

u32 GmCtlSelectionProc(const FrameHdr* hdr, const void* msg, void* out) {
    enum EState : u32 { HIGHLIGHTED = 0x1, SELECTED = 0x2 };  // the class's word
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
            break;
        case FRAME_MSG_DRAW:
            if (const auto& draw = *static_cast<const FrameMsgDraw*>(msg); UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
                UiArtDrawHighlight(hdr->frameId, draw.frameRect, FRAME_BACKGROUND_LAYER, UiGetWord(hdr) & SELECTED,
                                   UiGetWord(hdr) & HIGHLIGHTED);
            break;
        case GM_CTL_SELECTION_MSG_HIGHLIGHT:
        case GM_CTL_SELECTION_MSG_SELECT: {
            const u32 bit = hdr->msgId == GM_CTL_SELECTION_MSG_SELECT ? SELECTED : HIGHLIGHTED;
            // Changes one bit and keeps the other: with 0x1 set, selecting gives 0x3 and
            // deselecting returns to 0x1. The frame is redrawn only if UiSetWord reports true.
            if (UiSetWord(hdr, FrameParam(msg).Value() ? UiGetWord(hdr) | bit : UiGetWord(hdr) & ~bit))
                FrameInvalidate(hdr->frameId);
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
