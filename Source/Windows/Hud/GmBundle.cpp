/*
 * Mirrors in one button whether the controlled agent holds a bundle. The state is asked once at
 * creation and then followed through the held and dropped messages, with ShowDrop keeping the
 * button's enabled state and opacity in step. A click only asks for the drop; the button goes with
 * the dropped message.
 */
#include "Windows/Hud/GmBundle.h"

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlTipBtn.h"
#include "Ui/Core/UiCtl.h"

namespace {

class CBundle : public CUiCtl {
    static constexpr i32 CHILD_DROP = 0;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_DROP = 762;
        const FrameParam caption = TextEncodeId(TEXT_DROP);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        const FrameId dropId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_FILL,
                                           CHILD_DROP, UiCtlTipBtnProc, &caption);
        // Disabled and transparent is the state that ShowDrop(false) leaves. ShowDrop compares
        // with the enabled state, so a button still enabled here would make ShowDrop(true) return
        // early and stay invisible.
        FrameEnable(dropId, false);
        FrameSetOpacity(dropId, 0);
        ShowDrop(CharCliHoldsBundle());
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) CharCliDropBundle();
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(Child(CHILD_DROP), {});
    }

    void OnHeld(const UiMsgAgentValue& bundle) const {
        if (bundle.agentId == CharCliAgentGetControlled()) ShowDrop(true);
    }
    void OnDropped(const u32& agentId) const {
        if (agentId == CharCliAgentGetControlled()) ShowDrop(false);
    }
    void ShowDrop(bool isShown) const {
        const FrameId dropId = Child(CHILD_DROP);
        // A repeated message changes nothing, so the fade doesn't start over.
        if (FrameIsEnabled(dropId) == isShown) return;
        FrameEnable(dropId, isShown);
        // The flags serve as opacities: showing fades from 0 to 1, hiding from 1 to 0.
        FrameFade(dropId, !isShown, isShown, 0.15f);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_BUNDLE_HELD, &CBundle::OnHeld>(),
                                             UiOn<UI_MSG_BUNDLE_DROPPED, &CBundle::OnDropped>()};
};

}  // namespace

u32 GmBundleProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CBundle>(hdr, msg, out);
}
