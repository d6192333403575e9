/*
 * Draws a bar of the experience gained within the current level and, next to it, a button that
 * hints at unspent attribute points. Changes of the character's stats refresh the bar. The hint
 * follows PREF_FLAG_LEVEL_HINT: a new level sets the flag, spending the last point or clicking the
 * hint clears it, and the handler for changed preferences creates or destroys the button.
 */
#include "Windows/Hud/GmLevelProgress.h"

#include <utility>

#include "Frame/Controls/CtlBtn.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlTipBtn.h"
#include "View/AvApi.h"
#include "Windows/Attributes/AttribList.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Hud/GmHudInternal.h"

namespace {

constexpr u32 TEXT_LEVEL = 821;
constexpr u32 TEXT_LEVEL_HINT = 822;
constexpr u32 SKIN_EXPERIENCE = 4;

class CGmLevelProgress : public CUiCtl {
    enum EChild : i32 { CHILD_HINT, CHILD_BAR };

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        m_barId =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | UI_PROGRESS_STAT_STYLE_WIDE, CHILD_BAR, UiCtlProgressStatProc);
        FrameSendMsg(m_barId, UI_PROGRESS_STAT_MSG_SET_SKIN, SKIN_EXPERIENCE);
        // The frame itself has just given up its mouse flags; the bar needs them for the
        // mouse-down that OnFrameNotify handles.
        FrameSetMouseFlags(m_barId, FRAME_MOUSE_DEFAULT, 0);
        GmLevelProgressShowHint();
        GmLevelProgressUpdate();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HINT && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameNotify(m_frameId, GM_LEVEL_PROGRESS_NOTIFY_HINT);
            PrefSetFlag(PREF_FLAG_LEVEL_HINT, false);
        } else if (notify.childCode == CHILD_BAR && notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN) {
            const u32 agentId = CharCliAgentGetControlled();
            // Goes on only for button 0 and while the character's agent is valid, since the agent
            // becomes the target next.
            if (notify.param.As<const FrameMsgMouse>()->button || !AvValidate(agentId)) return;
            AvSetManualTarget(agentId);
            if (GmChatIsCalloutKeyDown()) CharCliSendCallout(CHAR_CALLOUT_EXPERIENCE, agentId);
        }
    }
    // The side on which the hint lies depends on the placement, so a move across the parent's
    // middle or a change of shape needs a new layout.
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const HudPlacement placement = HudGetPlacement(rect);
        if (std::exchange(m_placement, placement) != placement) FrameInvalidateLayout(m_frameId);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = HudMeasureBar(measure.maxSize); }
    // The hint lies outside the bar, 1 unit below it in the upper half of the parent and 1 above
    // it in the lower half. Beside a lying bar on the right it grows to the left: a hint of 160 on
    // a bar of 100 gets x = -60 and ends flush at 100.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const FrameId hintId = Child(CHILD_HINT);
        if (!hintId) return;
        const auto [width, height] = layout.size;
        Size2f hint = FrameMeasure(hintId, {});
        if (!m_placement.isTall) hint.width = std::max(hint.width, width);
        const f32 x = m_placement.isTall ? (width - hint.width) / 2 : m_placement.isRight ? width - hint.width : 0;
        FrameSetRect(hintId, {x, m_placement.isUpper ? -1 - hint.height : height + 1}, hint);
    }

    void OnStat(u32 stat) const {
        if (stat == CHAR_STAT_EXPERIENCE || stat == CHAR_STAT_LEVEL) GmLevelProgressUpdate();
        if (stat == CHAR_STAT_LEVEL) PrefSetFlag(PREF_FLAG_LEVEL_HINT, true);
    }
    // Only the controlled character counts, and points that are left change nothing here.
    void OnAttributePoints(const UiMsgAgentValue& freePoints) const {
        if (freePoints.agentId == CharCliAgentGetControlled() && !freePoints.value)
            PrefSetFlag(PREF_FLAG_LEVEL_HINT, false);
    }
    void OnPref(const UiMsgPref& change) const {
        if (change.pref == PREF_FLAG_LEVEL_HINT) GmLevelProgressShowHint();
    }
    void GmLevelProgressUpdate() const {
        const u32 experience = CharCliGetStat(CHAR_STAT_EXPERIENCE);
        u32 start, next;
        CharCliGetExperienceRange(experience, &start, &next);
        // For a range from 2000 to 3000, 2400 shows as 400 of 1000. Outside the range, or if it is
        // empty, the bar shows 1 of 1, which is full; this also keeps the unsigned subtractions
        // from wrapping.
        const bool isWithin = start <= experience && experience <= next && start < next;
        CtlProgressSetMax(m_barId, isWithin ? next - start : 1);
        CtlProgressSetValue(m_barId, isWithin ? experience - start : 1);
        CtlProgressSetCodedText(m_barId, TextEncodeIdArgs(TEXT_LEVEL, {{TEXT_NUM1, CharCliGetStat(CHAR_STAT_LEVEL)}}));
    }
    // May be called at any time: it removes the hint if the flag is off or points can't be raised
    // here, and an existing hint isn't created twice.
    void GmLevelProgressShowHint() const {
        if (!PrefGetFlag(PREF_FLAG_LEVEL_HINT) || !AttribMayRaiseHere()) return UiDestroyChild(m_frameId, CHILD_HINT);
        if (Child(CHILD_HINT)) return;
        const FrameParam caption = TextEncodeId(TEXT_LEVEL_HINT);
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_POPUP, CHILD_HINT,
                    UiCtlTipBtnProc, &caption);
        // OnFrameLayout places nothing while there is no hint, so a new one needs another pass.
        FrameInvalidateLayout(m_frameId);
    }

    FrameId m_barId = 0;
    HudPlacement m_placement;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_STAT_CHANGED, &CGmLevelProgress::OnStat>(),
                                             UiOn<UI_MSG_ATTRIB_POINTS_CHANGED, &CGmLevelProgress::OnAttributePoints>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CGmLevelProgress::OnPref>()};
};

}  // namespace

u32 GmLevelProgressProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmLevelProgress>(hdr, msg, out);
}
