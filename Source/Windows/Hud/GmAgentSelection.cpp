/*
 * Shows the manually chosen target as a status bar with a tinted background and a button that
 * clears the choice. Everything follows from Update, which runs at creation and on each
 * UI_MSG_TARGET_CHANGED: it hands the target to the status child, picks the tint and shows or
 * hides the three children together. The button merely sets the manual target to 0 and leaves the
 * display to Update.
 */
#include <utility>

#include "Frame/Controls/CtlBtn.h"
#include "Game/Char/CharConst.h"
#include "Text/ConstHudFile.h"
#include "Ui/Controls/UiCtlTip.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Hud/GmHudInternal.h"

namespace {

class CClearButton : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    // The images must be cut before a button draws, since the instances share this static list.
    // Three cells of 16 by 16 are taken: normal, hovered and pushed, in that order.
    static void Register() { s_imageList = UiCutImages(FILE_TARGET_CLEAR, {64, 16}, {16, 16}, 3); }
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId != FRAME_MSG_DRAW_PART) return false;
        const auto& part = UiMsgAs<FrameMsgDrawPart>(msg);
        // Pushed wins over hovered; otherwise the bool itself serves as index 0 or 1.
        const u32 image = CtlBtnIsPushed(m_frameId) ? 2 : FrameIsHovered(m_frameId);
        if (part.part == CTL_BTN_PART_BODY)
            FrameAddImage(m_frameId, part.rect, s_imageList, image, part.layer, part.data.As<HGrModel>());
        return true;
    }

private:
    // The image depends on the hover state, so a change needs a redraw.
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {16, 16}; }

    static inline HFrameImageList s_imageList;
};

constexpr FrameMsgProc GmAgentSelectionClearBtnProc = UiCtlProc<CClearButton>;

// Returns 0 outside game maps, for agents that aren't characters, and for talkers and neutrals.
GrColor GetTint(u32 agentId) {  // of whoever may fight
    constexpr GrColor HALF_SEEN = 0x80000000, RGB = 0xFFFFFF;
    if (!HudIsGameMap() || !AvFindChar(agentId)) return 0;
    const u32 token = AgentGetTeamToken(agentId);
    if (token == TEAM_TOKEN_TALKER || token == TEAM_TOKEN_NEUTRAL) return 0;
    if (MissionCliGetMapFlags() & MISSION_NO_FOE_COLORS && AvGetAllegiance(agentId) != CHAR_ALLEGIANCE_ENEMY) return 0;
    // The colour's own alpha is replaced: 0xFFFF0000 becomes 0x80FF0000. Even black thus differs
    // from the 0 returned above.
    return (AvGetColor(agentId, false) & RGB) | HALF_SEEN;
}

class CGmAgentSelection : public CUiCtl {
    enum EChild : i32 { CHILD_STATUS, CHILD_BACKGROUND, CHILD_CLEAR };

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        m_statusId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | AGENT_STATUS_STYLE_SHOW_HEALTH, CHILD_STATUS,
                                 GmAgentStatusProc);
        m_backgroundId = UiCreatePassive(m_frameId, FRAME_STYLE_FILL, CHILD_BACKGROUND, UiCtlTipProc, {}, -1);
        m_clearId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_CLEAR, GmAgentSelectionClearBtnProc);
        FrameSetLayer(m_clearId, 1);
        Update();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_CLEAR && notify.notifyId == CTL_BTN_NOTIFY_CLICK) AvSetManualTarget(0);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 1, 0, 2}; }
    // The height is a fifth of the width, unless the parent allows less: a width of 250 gives 50,
    // or 40 if that is the most.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, std::min(measure.maxSize.width / 5, measure.maxSize.height)};
    }
    void Arrange(CUiRoom& room) override {
        const bool isTight = FrameTestStyles(m_frameId, AGENT_SELECTION_STYLE_TIGHT);
        room.Inset(isTight ? 3 : 7, UI_EDGES_H);
        room.Inset(isTight ? 3 : 9, UI_EDGES_V);
        // The button takes its width first, so that the status bar gets what remains. The
        // background fills the frame by its style and has no part in this.
        room.Right(CHILD_CLEAR);
        room.Rest(CHILD_STATUS);
    }

    void Update() const {
        constexpr f32 BLINK_OPACITY = 0.65f, BLINK_SECONDS = 0.25f;
        const u32 target = AvGetTarget();
        FrameSendMsg(m_statusId, AGENT_STATUS_MSG_SET_AGENT, target);
        // The status child is told the target even when it stays hidden, so it doesn't keep an
        // earlier agent. Being shown takes a manual target as well as a current one.
        const bool isShown = target && AvGetManualTarget();
        if (isShown) {
            // This has to be read before the loop below shows the child. A status already visible
            // blinks from 0.65 to full opacity to mark the change; one that just appears starts at
            // full opacity.
            const bool wasShown = FrameIsShown(m_statusId);
            FrameFade(m_statusId, wasShown ? BLINK_OPACITY : 1, 1, wasShown ? BLINK_SECONDS : 0);
            const GrColor tint = GetTint(target);
            FrameSendMsg(m_backgroundId, UI_CTL_TIP_MSG_SET_TINT, &tint);
        }
        for (const i32 child : {CHILD_STATUS, CHILD_BACKGROUND, CHILD_CLEAR})
            Show(child, isShown);
    }

    FrameId m_statusId = 0;
    FrameId m_backgroundId = 0;
    FrameId m_clearId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_TARGET_CHANGED, &CGmAgentSelection::Update>()};
};

}  // namespace

u32 GmAgentSelectionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmAgentSelection>(hdr, msg, out);
}
