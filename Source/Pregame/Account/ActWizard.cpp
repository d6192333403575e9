/*
 * Runs a screen of several pages from a table. LayOut takes the current page from m_state and
 * creates, shows, enables and focuses the children that the rows describe; the derived class
 * supplies title and form through GetPage and calls LayOut after a change of state. Close fades
 * the screen out and tells the parent. ActIllustrationProc stands apart and paints a picture
 * behind a page.
 */
#include "Pregame/Account/ActWizard.h"

#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Graphics/GrModel.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiScreens.h"

void CActWizard::LayOut() {
    const u32 state = m_state.GetState();
    const bool hasNext = m_state.GetNextState() != CUiInterfaceState::NONE;
    const bool hasBack = m_state.GetPrev() != CUiInterfaceState::NONE;
    for (const ActWizardRow& row : m_rows) {
        // Bit n stands for page n: with states 0b110, page 2 gives 1 and the row is seen, page 0
        // gives 0. The state must stay below 64, the width of the mask.
        const bool isShown = row.states >> state & 1 && (hasBack || !(row.flags & ACT_ROW_WITH_BACK));
        FrameId id = Child(row.code);
        if (!id && isShown) {
            id = FrameCreate(m_frameId, row.styles, row.code, row.proc,
                             row.textId ? FrameParam(TextEncodeId(row.textId)) : FrameParam(), row.name);
            FrameSetLayer(id, row.layer);
            if (row.flags & ACT_ROW_PAGE) FrameSubclass(id, UiArtPanelProc);
        }
        if (!id) continue;
        FrameShow(id, isShown);
        if (row.flags & ACT_ROW_WITH_NEXT) FrameEnable(id, hasNext);
        // Focus that is already inside the child stays where it is, so a new layout of the same
        // page doesn't pull it out of a field.
        if (isShown && row.flags & ACT_ROW_FOCUS && !FrameIsDescendant(id, FrameGetFocus())) FrameSetFocus(id);
    }
    const Page page = GetPage(state);
    CtlTextSetCodedText(Child(m_titleCode), TextEncodeId(page.titleId));
    FrameSetForm(m_frameId, page.form);
}

void CActWizard::Close() {
    if (std::exchange(m_isClosing, true)) return;  // the player clicks on while it fades
    FrameFade(m_frameId, 1, 0, 0.25f, FRAME_FADE_DESTROY);
    // The parent hears this at once, while the fade still runs.
    FrameNotify(m_frameId, ACCOUNT_WIZARD_NOTIFY_CLOSED);
}

u32 ActIllustrationProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW) {
        constexpr u32 FILES[] = {134761, 134763};  // of the loading screen, too
        constexpr u32 PART = 1024 / 3;
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        const Rect4f& frame = draw.frameRect;
        // The parts begin at 0, 341 and 682 of the 1024 columns. SECOND wins when both flags are
        // set.
        const u32 part = hdr->flags & ACT_ILLUSTRATION_SECOND ? 1 : hdr->flags & ACT_ILLUSTRATION_THIRD ? 2 : 0;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            HGrModel model;
            FrameAddArt(hdr->frameId, {frame.left + 8, frame.bottom + 8, frame.right - 8, frame.top - 8},
                        ConstFileName(FILES[hdr->flags & ACT_ILLUSTRATION_OTHER]), {1024, 512}, {part * PART, 0},
                        {PART, 512}, GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER, &model);
            GrModelSetColor(model, 0x38FFFFFF);  // texts stand on it
            HandleClose(model);
        }
    }
    return FrameDefProc(hdr, msg, out);
}
