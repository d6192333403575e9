/*
 * Shows one button that raises or lowers an attribute; a template parameter picks the kind, so
 * both share their code. CAttribBtn holds the rules: whether the button is visible and enabled,
 * and which number it bears. CAttribBtnSkin only draws the stock button inside it, and learns the
 * kind from that button's user data. A click goes to CharCli; the display follows when messages
 * report changed points or a changed attribute, and Update reads everything again.
 */
#include <utility>

#include "Frame/Controls/CtlBtn.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Attributes/AttribListInternal.h"

// The buttons that lower and raise an attribute. Each shows the points that this gives or costs.

namespace {

constexpr u32 FILE_BUTTONS = 109042;
constexpr GrColor COLOR_HOVERED = 0xFFFFF5DF;

// Added to the stock button, whose user data says whether it raises.
class CAttribBtnSkin : public CUiCtl {
    enum EState : u32 { STATE_PLAIN, STATE_HOVERED, STATE_PUSHED, STATE_DISABLED, STATES };
    static constexpr u32 SIDE = 32;

public:
    // The list is shared by all these buttons. The 128 by 64 picture gives 4 times 2 squares of
    // 32: the four states for lowering, then the four for raising.
    static void Register() { s_imageList = UiCutImages(FILE_BUTTONS, {128, 64}, {SIDE, SIDE}, 2 * STATES); }
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId == FRAME_MSG_DRAW_PART)
            DrawBody(UiMsgAs<FrameMsgDrawPart>(msg));
        else if (msgId == CTL_BTN_MSG_DRAW_TEXT)
            DrawCaption(UiMsgAs<FrameMsgText>(msg));
        else
            return false;
        return true;
    }
    void OnFrameMouseHover(bool) override { Redraw(); }

private:
    bool Raises() const { return FrameGetUserData(m_frameId).Value(); }
    bool IsLit() const { return FrameIsHovered(m_frameId) || FrameHasFocus(m_frameId); }
    // Disabled wins over pushed, and pushed over hovered; focus lights a button just as hovering
    // does.
    EState GetState() const {
        if (!FrameIsEnabled(m_frameId)) return STATE_DISABLED;
        return CtlBtnIsPushed(m_frameId) ? STATE_PUSHED : IsLit() ? STATE_HOVERED : STATE_PLAIN;
    }
    Rect4f GetSquare(Coord2f offset = {}) const {
        Size2f size;
        FrameGetGeometry(m_frameId, nullptr, &size);
        // Centers the square, so a button 40 wide and 36 high gets left 4 and bottom 2. A button
        // smaller than the square gives negative values, and the square juts out on both sides.
        const f32 left = (size.width - SIDE) / 2 + offset.x, bottom = (size.height - SIDE) / 2 + offset.y;
        return {left, bottom, left + SIDE, bottom + SIDE};
    }

    void DrawBody(const FrameMsgDrawPart& part) const {
        if (part.part != CTL_BTN_PART_BODY) return;
        // The index is the state, plus 4 for raising: hovered is image 1 when lowering and 5 when
        // raising.
        FrameAddImage(m_frameId, GetSquare(), s_imageList, GetState() + Raises() * STATES, part.layer,
                      part.data.As<HGrModel>());
    }
    void DrawCaption(FrameMsgText text) const {
        const EState state = GetState();
        const bool isDisabled = state == STATE_DISABLED;
        // Negative y is down. A disabled raising button under the mouse ends at x -2 and y -3.
        // Focus alone does not shift the number, though it gives an enabled button the hovered
        // color.
        Coord2f offset{FrameIsHovered(m_frameId) ? -1.0f : 0.0f, -1};
        if (Raises()) offset.y = state == STATE_PUSHED || isDisabled ? -3 : -2;
        if (isDisabled) offset.x -= 1;
        text.rect = GetSquare(offset);
        UiAddSkinText(m_frameId, text, FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER, 0,
                      isDisabled ? UI_COLOR_DISABLED
                      : IsLit()  ? COLOR_HOVERED
                                 : UI_COLOR_TEXT);
    }

    static inline HFrameImageList s_imageList;
};

template <bool RAISES>
class CAttribBtn : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        // Copied, so the creator's struct need not outlive this call.
        m_of = *createParam.As<const AttribOfAgent>();
        m_btnId = FrameCreate(m_frameId, FRAME_STYLE_FILL | CTL_BTN_STYLE_NO_BOX, 0, CtlBtnProc);
        FrameSetUserData(m_btnId, RAISES);
        FrameSubclass(m_btnId, UiCtlProc<CAttribBtnSkin>);
        GmTipCharAttribSet(m_btnId, m_of, RAISES ? ATTRIB_ROW_INCREASE : ATTRIB_ROW_DECREASE);
        Update();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        (RAISES ? CharCliAttribIncrease : CharCliAttribDecrease)(m_of.agentId, m_of.attrib);
    }

private:
    // Free points are common to all attributes of the agent, so only the agent is compared.
    void OnPoints(const UiMsgAgentValue& points) const {
        if (points.agentId == m_of.agentId) Update();
    }
    void OnAttrib(const UiMsgAttrib& changed) const {
        if (changed.agentId == m_of.agentId && changed.attrib->attrib == m_of.attrib) Update();
    }
    void Update() const {
        const CharAttrib& entry = m_of.Get();
        // Lowering disappears at base 0, and raising when the entry has no price for it. A hidden
        // button keeps its old text and enabled state until an update shows it again.
        const bool isShown = RAISES ? entry.raiseCosts != CHAR_ATTRIB_NO_RAISE : entry.base != 0;
        FrameShow(m_btnId, isShown);
        if (!isShown) return;
        const bool isWaiting = CharCliAttribIsWaiting(m_of.agentId, m_of.attrib);
        FrameEnable(m_btnId, !isWaiting && (RAISES ? MayRaise() : AttribMayLowerHere()));
        CtlBtnSetText(m_btnId,
                      TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, RAISES ? entry.raiseCosts : entry.lowerGives}}));
    }
    bool MayRaise() const {
        // With a cost of 5, 5 free points are enough and 4 are not.
        return AttribMayRaiseHere() && CharCliAttribGetPointsFree(m_of.agentId) >= m_of.Get().raiseCosts;
    }

    AttribOfAgent m_of{};
    FrameId m_btnId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ATTRIB_POINTS_CHANGED, &CAttribBtn::OnPoints>(),
                                             UiOn<UI_MSG_ATTRIB_CHANGED, &CAttribBtn::OnAttrib>()};
};

}  // namespace

u32 AttribBtnDecProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAttribBtn<false>>(hdr, msg, out);
}

u32 AttribBtnIncProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAttribBtn<true>>(hdr, msg, out);
}

// Outside outposts, raising is refused only on maps flagged MISSION_TEAMS.
bool AttribMayRaiseHere() {
    return MissionCliGetMap() == MISSION_MAP_OUTPOST || !(MissionCliGetMapFlags() & MISSION_TEAMS);
}

// Not the mirror of raising: outside outposts, lowering needs a PvP map.
bool AttribMayLowerHere() {
    return MissionCliGetMap() == MISSION_MAP_OUTPOST || MissionCliIsPvpMap();
}
