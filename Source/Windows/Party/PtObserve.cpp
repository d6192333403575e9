/*
 * Shows an observer one button for each team that has a party, and below them the roster of the
 * chosen party. CPtObserveSwitch owns the choice and reports clicks; CPtObserve answers by
 * building a new roster and then tells its own parent which party is shown. A choice from outside
 * takes the same path through ShowParty, after the switch has marked its button. A last button,
 * which stands for no party, passes a request for one more window upwards with its place on the
 * screen.
 */
#include "Frame/Controls/CtlView.h"
#include "Game/GmText.h"
#include "Game/Guild/GuildTabard.h"
#include "Game/Mission/MsCliMatch.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstColor.h"
#include "Text/ConstGuild.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Party/PtInternal.h"

// What an observer has in the party window: a button for each team, and the roster of the chosen one.

namespace {

constexpr f32 BUTTON_SIZE = 24;

// Loads an emblem, colours it for the team and wraps it in a material that the caller has to
// close.
HGrMaterial CreateEmblem(u32 fileId, u32 colorId) {
    constexpr f32 LIGHTER = 0.6f;
    // Modification is enabled at loading, since the colours of this texture are changed below.
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_ENABLE_MODIFICATION);
    const ConstColorInfo& team = ConstColorGetTeamInfo(colorId);
    GrTextureUnpack(texture, false);
    // Only the brightness is raised beyond the team's values: a team brightness of 0.1 is applied
    // as 0.7.
    GrTextureAdjustColor(texture, team.brightness + LIGHTER, team.contrast, team.hue, team.saturation, team.value);
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, 0);
    // The texture handle was needed only to build the material, so it is closed here and the
    // material alone is returned.
    HandleClose(texture);
    return material;
}

// The create parameter is the value of its party; 0: the button that opens one more window.
class CPtObserveButton : public CUiCtl, public TPtImages<CPtObserveButton> {
    // The values are indices into sm_buttonImageList, so their order has to follow the pictures of
    // SHEET.
    enum EImage : u32 { FRAME_PLAIN, FRAME_CHECKED, FRAME_PUSHED, FRAME_HOVERED, LIST_UP, LIST_PUSHED };

public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    static constexpr PtSheet SHEET{158269, {128, 64}, {32, 32}, 6};

    bool OnMessage(u32 msgId, FrameParam, void*) override {
        // The frame picture and the highlight depend on hovering, so a change has to be drawn
        // anew.
        if (msgId == FRAME_MSG_MOUSE_HOVER) Redraw();
        return msgId == FRAME_MSG_DRAW_PART;
    }

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 COLOR_OF_NO_TEAM = 7, TEXT_OWN_WINDOW = 1234;
        const u32 party = createParam.Value();
        UiTipSetText(m_frameId, party ? GameShowText(PtGetPartyTitle(party)) : TextEncodeId(TEXT_OWN_WINDOW));
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP, FRAME_TIP_BOTTOM, {});
        // The button without a party stops here with m_colorId at 0, and drawing and insets
        // recognise it by that.
        if (!party) return;
        // A party without a colour gets a substitute, because 0 would turn its button into the one
        // that opens a window.
        m_colorId = MissionCliGetPartyColor(party) ? MissionCliGetPartyColor(party) : COLOR_OF_NO_TEAM;
        const GuildTabard* const tabard = MissionCliGetPartyTabard(party);
        // A missing tabard and an emblem without a file both give 0, and the button then shows its
        // tint alone.
        if (const u32 fileId = tabard ? ConstGuildGetEmblemFileId(tabard->emblem) : 0)
            m_emblem = CreateEmblem(fileId, m_colorId);
    }
    // The emblem material is owned by this button and goes with it.
    void OnFrameDestroy() override {
        if (m_emblem) HandleClose(m_emblem);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const bool isPushed = CtlBtnIsPushed(m_frameId), isChecked = CtlBtnIsChecked(m_frameId);
        if (!m_colorId)
            return PtDrawButton(m_frameId, draw, draw.frameRect, sm_buttonImageList, isPushed ? LIST_PUSHED : LIST_UP);
        // The checked button is drawn 4 larger on each side, beyond its own place: 0, 0, 24, 24
        // becomes -4, -4, 28, 28. Tint, emblem, frame and highlight all use this, so they stay
        // aligned.
        const auto grow = [by = isChecked ? 4.0f : 0.0f](const Rect4f& rect) {
            return Rect4f{rect.left - by, rect.bottom - by, rect.right + by, rect.top + by};
        };
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            // The tint is added before the emblem, which lies on top of it in the same layer.
            UiAddTint(m_frameId, grow(draw.clientRect), ConstColorGetTeam(m_colorId), FRAME_BACKGROUND_LAYER);
            if (m_emblem)
                FrameAddMaterialQuad(m_frameId, grow(draw.clientRect), m_emblem, {1, 1}, {}, FRAME_BACKGROUND_LAYER);
        }
        const bool isHovered = FrameIsHovered(m_frameId);
        // Being checked outranks hovering for the frame picture, but the highlight below is still
        // added to a checked button.
        const u32 image = isChecked ? FRAME_CHECKED : isHovered ? FRAME_HOVERED : FRAME_PLAIN;
        if (UiIsLayer(draw, FRAME_BORDER_LAYER))
            FrameAddImage(m_frameId, grow(draw.frameRect), sm_buttonImageList, image, FRAME_BORDER_LAYER);
        if (isHovered && UiIsLayer(draw, FRAME_SELECTION_LAYER))
            PtAddHighlight(m_frameId, grow(draw.frameRect), FRAME_SELECTION_LAYER);
    }
    // Team buttons keep 2 free on each side, so tint and emblem, drawn in the client rectangle,
    // leave room for the frame.
    void OnFrameGetInsets(Rect4f& insets) override { insets = m_colorId ? Rect4f{2, 2, 2, 2} : Rect4f{}; }

    u32 m_colorId = 0;
    HGrMaterial m_emblem;
};

u32 PtObserveButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    // The create parameter is a party number, which the button class beneath must not receive as
    // its text.
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) *UiMsgAs<FrameMsgClassCreate>(msg).baseCreateParam = {};  // no caption
    return UiCtlProc<CPtObserveButton>(hdr, msg, out);
}

enum ESwitchMsg : u32 {
    SWITCH_MSG_GET_PARTY = FRAME_MSG_EX,  // out u32
    SWITCH_MSG_SELECT,                    // value
};

// It raises the notifications of the frame around it.
class CPtObserveSwitch : public CUiCtl {
    static constexpr i32 CHILD_LIST = 0;

    // Code 0 belongs to CHILD_LIST, so parties are shifted by one: party 3 has code 4, and a click
    // on code 4 gives 3 again.
    static i32 GetCode(u32 party) { return static_cast<i32>(party + 1); }

    void OnFrameCreate(FrameParam) override {
        TArray<u32> tokens;
        MissionCliGetTeamTokens(&tokens);
        for (const u32 token : tokens) {
            const u32 party = MissionCliFindTeamParty(token, 0);
            // A team whose party is not found gets no button.
            if (!party) continue;
            FrameCreate(m_frameId, CTL_BTN_STYLE_RADIO | CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_CLICK_ON_PRESS,
                        GetCode(party), PtObserveButtonProc, party);
            // The first party with a button becomes the choice. Its button has to exist already,
            // as Select ignores parties without one. No notification is raised; CPtObserve asks
            // for the party afterwards.
            if (!m_party) Select(party);
        }
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, CHILD_LIST, PtObserveButtonProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode != CHILD_LIST) {
            Select(static_cast<u32>(notify.childCode) - 1);
            // Raised even when the chosen party is clicked again, and the roster is then rebuilt.
            return FrameNotify(m_frameId, OBSERVE_NOTIFY_PARTY, m_party);
        }
        const Rect4f rect = FrameGetBounds(notify.frameId);
        FrameNotify(m_frameId, OBSERVE_NOTIFY_SPAWN, m_party, &rect);
    }
    void Arrange(CUiRoom& room) override {
        UiForEachChild(m_frameId, [&](FrameId id) {
            const i32 code = FrameGetChildCode(id);
            // A left edge of 0 means that the row is still empty, so its first button gets no
            // space before it. The last button is set apart by 8 instead of 1.
            if (room.GetRect().left) room.Inset(code == CHILD_LIST ? 8 : 1, FRAME_MARGIN_LEFT);
            // The edge is tested again so that a window narrower than one button does not start
            // rows without end. At a width of 100, four buttons fit at 0, 25, 50 and 75, and the
            // fifth begins a new row.
            if (room.GetRect().left && room.GetRect().Width() < BUTTON_SIZE) {
                room.EndRow(FRAME_MARGIN_TOP);
                room.Gap(1);
            }
            room.TopLeft(code, {BUTTON_SIZE, BUTTON_SIZE});
        });
    }

    u32 GetParty() const { return m_party; }
    // Changes the choice and the marked button without notifying, so callers report it themselves.
    // The present party and one without a button are ignored.
    void Select(u32 party) {
        if (party == m_party || !Child(GetCode(party))) return;
        Check(std::exchange(m_party, party), false);
        Check(party, true);
    }
    // Party 0 stands for no earlier choice and has no button to change.
    void Check(u32 party, bool isChecked) const {
        if (!party) return;
        CtlBtnSetChecked(Child(GetCode(party)), isChecked);
        FrameSetLayer(Child(GetCode(party)), isChecked);  // it grows over its neighbours
    }

    u32 m_party = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SWITCH_MSG_GET_PARTY, &CPtObserveSwitch::GetParty>(),
                                             UiOn<SWITCH_MSG_SELECT, &CPtObserveSwitch::Select>()};
};

// Holds the switch and the roster that belongs to its choice.
class CPtObserve : public CUiCtl {
    enum EChild : i32 { CHILD_SWITCH, CHILD_ROSTER };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_SWITCH, UiCtlProc<CPtObserveSwitch>);
        // The switch has made its choice while it was being created. With no party the answer is
        // 0, and no roster is made.
        ShowParty(Ask(CHILD_SWITCH, SWITCH_MSG_GET_PARTY));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_ROSTER) {
            if (notify.notifyId == CTL_VIEW_NOTIFY_CONTENT && Ask(CHILD_ROSTER, ROSTER_MSG_TAKE_LAYOUT_CHANGED))
                FrameNotify(m_frameId, OBSERVE_NOTIFY_SIZE);
        } else if (notify.notifyId == OBSERVE_NOTIFY_PARTY) {
            // The switch's notification is not passed on as it is; ShowParty raises its own once
            // the new roster is in place.
            ShowParty(notify.param.Value());
        } else if (notify.notifyId == OBSERVE_NOTIFY_SPAWN) {
            FrameNotify(m_frameId, notify.notifyId, notify.param, notify.data);
        }
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_SWITCH);
        room.Gap(8);
        room.Rest(CHILD_ROSTER);
    }

    // The roster gets its party as a create parameter, so another party needs another roster. The
    // parent is told last, because it may measure this frame in response. Party 0 leaves
    // everything as it was.
    void ShowParty(u32 partyId) const {
        if (!partyId) return;
        UiDestroyChild(m_frameId, CHILD_ROSTER);
        PtCreateView(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ROSTER, UI_STYLE_IN_LAYOUT, PtRosterProc, partyId);
        Rearrange();
        FrameNotify(m_frameId, OBSERVE_NOTIFY_PARTY, partyId);
    }
    void SetParty(u32 partyId) const {
        // Selecting raises no notification, so the roster is built by the call below and only
        // once.
        Send(CHILD_SWITCH, SWITCH_MSG_SELECT, partyId);
        ShowParty(partyId);
    }
    // The parent subtracts this from the full height to find what the buttons and gaps need;
    // without a roster it is 0.
    f32 GetListHeight() const { return Child(CHILD_ROSTER) ? FrameMeasure(Child(CHILD_ROSTER), {}).height : 0; }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<OBSERVE_MSG_GET_LIST_HEIGHT, &CPtObserve::GetListHeight>(),
                                             UiOn<OBSERVE_MSG_SET_PARTY, &CPtObserve::SetParty>()};
};

}  // namespace

u32 PtObserveProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtObserve>(hdr, msg, out);
}
