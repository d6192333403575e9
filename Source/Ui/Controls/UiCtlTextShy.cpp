#include "Ui/Controls/UiCtlTextShy.h"

#include "Ui/Core/UiCtl.h"

namespace {

class CTextShy : public CUiCtl {
    static constexpr i32 NO_SIBLING = -1;

    void OnFrameMouseFocus(const FrameMsgMouseFocus& focus) override {
        const bool isInside = IsInside(m_watched, focus.newId);
        if (isInside != IsInside(m_watched, focus.oldId)) Fade(isInside);
    }
    void Watch(i32 watched) {
        const FrameId focusId = FrameGetMouseFocus();
        const bool isInside = IsInside(watched, focusId);
        if (isInside != IsInside(m_watched, focusId)) Fade(isInside);
        m_watched = watched;
    }

    bool IsInside(i32 watched, FrameId frameId) const {
        if (watched == NO_SIBLING || !frameId) return false;
        const FrameId siblingId = FrameGetChild(FrameGetParent(m_frameId), watched);
        return siblingId && FrameIsDescendant(siblingId, frameId);
    }
    void Fade(bool out) {
        constexpr f32 PALE = 0.2f;
        FrameFade(m_frameId, out ? 1 : PALE, out ? PALE : 1, out ? 0.2f : 0.6f);
    }

    i32 m_watched = NO_SIBLING;

public:
    static constexpr FrameMsgProc BASE = CtlTextProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_CTL_TEXT_SHY_MSG_WATCH, &CTextShy::Watch>(),
                                             UiOn<FRAME_MSG_MOUSE_FOCUS, &CTextShy::OnFrameMouseFocus>()};
};

}  // namespace

u32 UiCtlTextShyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTextShy>(hdr, msg, out);
}
