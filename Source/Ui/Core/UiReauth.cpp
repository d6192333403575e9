#include "Ui/Core/UiReauth.h"

#include "Frame/Controls/CtlText.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"

namespace {

class CReauth : public CUiCtl {
    enum EChild : i32 { CHILD_BTN = 0, CHILD_TEXT = 1, CHILD_BOX = 2 };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, CTL_BTN_STYLE_ASPECT_6 | CTL_BTN_STYLE_NO_BOX, CHILD_BTN, UiCtlBtnProc,
                    TextEncodeId(485));
        FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, CHILD_TEXT, CtlTextProc,
                    TextEncodeId(484));
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const Size2f size = layout.size;
        const FrameId btnId = Child(CHILD_BTN);
        FrameSetRect(Child(CHILD_TEXT), {0.125f * size.width, 0.45f * size.height},
                     {0.75f * size.width, 0.5f * size.height});
        FrameMove(btnId, {(size.width - FrameGetIdealSize(btnId).width) / 2, 0.25f * size.height});
    }
    bool IsOpen() const { return Child(CHILD_BOX); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const FrameId btnId = Child(CHILD_BTN);
        if (notify.childCode == CHILD_BTN && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameEnable(btnId, false);
            UiErrorShowReauth(m_frameId, CHILD_BOX);
        }
        if (notify.childCode != CHILD_BOX || notify.notifyId < UI_ERROR_NOTIFY_CLOSED) return;
        FrameEnable(btnId, true);
        FrameNotify(m_frameId, UI_REAUTH_NOTIFY_CLOSED);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_REAUTH_MSG_IS_OPEN, &CReauth::IsOpen>()};
};

}  // namespace

u32 UiReauthProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CReauth>(hdr, msg, out);
}
