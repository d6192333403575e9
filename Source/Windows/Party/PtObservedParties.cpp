/*
 * Shows rosters of observed teams beside the game view, as many as the width allows, and offers a
 * party to move on. The HUD frame makes one child when the party data is ready and keeps it in a
 * corner of its own area. That child stores team tokens, turns them into parties whenever either
 * may have changed, and makes or hides the rosters while it is laid out. The offer is a separate
 * control that follows who leads the party.
 */
#include <algorithm>
#include <cmath>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Party/PtInternal.h"
#include "Windows/Party/PtWindows.h"

// What the game view shows of parties beside their window: those of an observed game, and the offer to move on.

namespace {

// ---- Rosters side by side, of the busiest team first ----

class CPtObservedParties : public CUiCtl {
    static constexpr f32 GAP = 4;
    static constexpr i32 CHILD_ROSTERS = 0x1000000;  // + party
    static i32 GetCode(u32 party) { return CHILD_ROSTERS + static_cast<i32>(party); }
    void AddPanel() const { FrameSubclass(m_frameId, UiCtlPanelProc, UI_PANEL_DARK | UI_PANEL_FAINT); }

    void OnFrameCreate(FrameParam) override {
        MissionCliGetTeamTokens(&m_teams);  // the message only tells of changes, and may have come already
        FindParties();
    }
    // The height is that of the tallest shown roster, so it stays 0 until Arrange has made the
    // first one. The width asks for 280 per party, but not more than the caller allows: three
    // parties want 840.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 WIDTH = 280;
        f32 height = 0;
        UiForEachChild(m_frameId, [&](FrameId id) {
            if (FrameIsShown(id)) height = std::max(height, FrameMeasure(id, {WIDTH, measure.maxSize.height}).height);
        });
        *measure.size = {std::min(static_cast<f32>(m_parties.Count()) * WIDTH, measure.maxSize.width), height};
    }
    void Arrange(CUiRoom& room) override {
        constexpr f32 LEAST_WIDTH = 220;
        constexpr u32 ROSTER = ROSTER_STYLE_COMPACT | ROSTER_STYLE_TEAM_COLOR | ROSTER_STYLE_DIM |
                               ROSTER_STYLE_PARTY_NAME | UI_STYLE_IN_LAYOUT;
        const f32 whole = room.GetRect().Width();
        if (whole <= 0 || m_parties.IsEmpty()) return;
        // Rounded up, and then capped by the number of parties. At a width of 840 with three
        // parties, 840 / 220 gives 4 columns, 3 are shown, and each gets (840 - 2 * 4) / 3, about
        // 277.
        const u32 columns = static_cast<u32>(std::ceil(whole / LEAST_WIDTH));
        const u32 shown = std::min(m_parties.Count(), columns);
        const std::span parties = m_parties.Span().first(shown);
        UiForEachChild(m_frameId, [&](FrameId id) {
            // A child's code is compared with the codes of the parties in view. Rosters that drop
            // out are hidden and not destroyed, so a party that returns finds its old roster.
            const bool isShown = std::ranges::count(parties, FrameGetChildCode(id), GetCode) != 0;
            if (FrameIsShown(id) != isShown) FrameShow(id, isShown);
        });
        const f32 width = (whole - GAP * static_cast<f32>(shown - 1)) / static_cast<f32>(shown);
        for (const u32 party : parties) {
            const i32 code = GetCode(party);
            // The party is fixed when the roster is made. As the code is derived from the party
            // too, an existing child under this code already belongs to the right one.
            if (!Child(code)) FrameCreate(m_frameId, ROSTER, code, PtRosterProc, party);
            room.TopLeft(code, {.width = width});
            room.Inset(GAP, FRAME_MARGIN_LEFT);
        }
    }

    void OnTeams(const UiMsgObserverTeams& teams) {
        m_teams.Truncate(0);
        m_teams.Append(teams.tokens, teams.count);
        FindParties();
    }
    void FindParties() {
        TArray<u32> parties;
        // Takes the party at index 0 of each team. A team for which none is known yet is left out
        // until a later message finds it.
        for (const u32 token : m_teams)
            if (const u32 party = MissionCliFindTeamParty(token, 0)) parties.Add(party);
        // This comes before the comparison below because at creation both lists may be empty and
        // equal, and the frame must still be hidden then.
        FrameShow(m_frameId, !parties.IsEmpty());
        // The order counts as well: the same parties in another order need a new layout.
        if (std::ranges::equal(parties, m_parties)) return;
        m_parties.Swap(parties);
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

    TArray<u32> m_teams, m_parties;  // tokens, and who is known of them

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_POST_CREATE, &CPtObservedParties::AddPanel>(),
                                             UiOn<UI_MSG_PARTY_CHANGED, &CPtObservedParties::FindParties>(),
                                             UiOn<UI_MSG_OBSERVER_TEAMS, &CPtObservedParties::OnTeams>()};
};

class CPtObservedHud : public CUiCtl {
    static constexpr i32 CHILD_PARTIES = 0;

    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    // The message may come more than once, so an existing child is kept.
    void OnReady() const {
        if (!Child(CHILD_PARTIES))
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PARTIES, UiCtlProc<CPtObservedParties>);
    }
    void OnFrameRectChanged(const FrameMsgRect&) override { FrameInvalidateLayout(m_frameId); }
    void OnFrameLayout(const FrameMsgLayout& layout) override {  // into the corner that is nearest to the screen's
        const FrameId partiesId = Child(CHILD_PARTIES);
        if (!partiesId) return;
        const Size2f size = FrameMeasure(partiesId, {layout.size.width, 0});
        const UiScreenSide side = UiGetScreenSide(m_frameId);
        // The origin is at the lower left. In an area of 1000 by 800, a child of 560 by 200 goes
        // to x = 440, y = 600 at the upper right, and to 0, 0 at the lower left.
        FrameSetRect(
            partiesId,
            {side.isLeft ? 0 : layout.size.width - size.width, side.isLow ? 0 : layout.size.height - size.height},
            size);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_DATA_READY, &CPtObservedHud::OnReady>()};
};

// ---- The offer to move on ----

class CPtRedirect : public CUiCtl {
    enum EChild : i32 { CHILD_BUTTON, CHILD_TEXT };
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_MOVE_ON = 1226;
        FrameSetClassFlags(FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, CHILD_BUTTON, UiCtlBtnProc,
                                       TextEncodeId(TEXT_MOVE_ON), u"BtnRedirect"),
                           UiCtlBtnProc, UI_BTN_SLIDES, 0);
        FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_CENTER, CHILD_TEXT, CtlTextProc, {},
                    u"TxtRedirect");
        Update();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_BUTTON && notify.notifyId == CTL_BTN_NOTIFY_CLICK) PartyCliAcceptRedirect();
    }

    // Needs both children, so creation calls it last. The leader gets the button and the text to
    // choose, others just the text to wait. The size is invalidated because the two forms differ.
    void Update() const {
        constexpr u32 TEXT_CHOOSE = 1224, TEXT_WAIT = 1225;
        const bool isLeader = PartyCliIsLeader();
        CtlTextSetCodedText(Child(CHILD_TEXT), TextEncodeId(isLeader ? TEXT_CHOOSE : TEXT_WAIT));
        FrameShow(Child(CHILD_BUTTON), isLeader);
        FrameSetForm(m_frameId, isLeader ? u"PtRedirect" : u"PtRedirectWait");
        FrameInvalidateSize(m_frameId);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CPtRedirect::Update>()};
};

}  // namespace

u32 PtObservedHudProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtObservedHud>(hdr, msg, out);
}

u32 PtRedirectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtRedirect>(hdr, msg, out);
}
