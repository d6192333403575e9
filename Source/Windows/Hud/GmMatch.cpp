/*
 * Introduces the teams at the start of a match with a ring of cards, each showing a team's name,
 * region, rank and cape. GmMatchCreate decides whether the map calls for it, sorts the teams and
 * creates one CGmMatch, which makes a CTeamCard for each token. The cards then run on their own
 * timers and destroy themselves. CGmMatch hears of each one that leaves and ends itself after the
 * last.
 */
#include "Windows/Hud/GmMatch.h"

#include <cmath>
#include <numbers>

#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCliMatch.h"
#include "Text/ConstColor.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiApi.h"
#include "Windows/Hud/GmHudInternal.h"
#include "Windows/Item/GmDoll.h"

namespace {

// Its child code is the token of its team; the create parameter points to the seconds before it appears.
class CTeamCard : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_REGION, CHILD_RANK, CHILD_DOLL };
    enum ETimer : u32 { TIMER_APPEAR, TIMER_LEAVE };
    static constexpr Size2f SIZE{300, 96};
    static constexpr f32 GAP = 4;
    static constexpr f32 STAY_SECONDS = 10;

    void OnFrameCreate(FrameParam createParam) override {
        // The child code is the only link from the card to its team. The calls below need a party,
        // hence the assertion.
        const u32 partyId = MissionCliFindTeamParty(static_cast<u32>(FrameGetChildCode(m_frameId)), 0);
        ASSERT(partyId);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        AddText(CHILD_NAME, 0, TEXT_STYLE_HEADER_2, MissionCliGetPartyName(partyId));
        const u32 region = UiErrorTypeGetText(MissionCliGetPartyRegion(partyId));
        AddText(CHILD_REGION, CTLTEXT_STYLE_SINGLE_LINE, TEXT_STYLE_HEADER_1,
                TextEncodeId(region == TEXT_NONE ? TEXT_EMPTY : region));
        AddText(CHILD_RANK, 0, TEXT_STYLE_BODY, GetRankText(partyId));
        CreateDoll(partyId);
        FrameSetOpacity(m_frameId, 0);
        // The delay is read here and not kept by address, because CGmMatch changes the same
        // variable for the next card.
        FrameSetTimer(m_frameId, TIMER_APPEAR, *createParam.As<const f32>());
    }
    // The stay includes the fade in: a card with a delay of 2 is fully visible at 3 seconds,
    // starts to leave at 12 and is gone at 12.5.
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_LEAVE) return FrameFade(m_frameId, 1, 0, 0.5f, FRAME_FADE_DESTROY);
        FrameFade(m_frameId, 0, 1, 1);
        FrameSetTimer(m_frameId, TIMER_LEAVE, STAY_SECONDS);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = SIZE; }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 x = SIZE.height + GAP, width = layout.size.width - x;
        f32 y = 0;
        // The name lies at the bottom and the rank on top. Each text gets at most two lines of
        // height, so a long name can't push the others up without limit.
        for (const EChild child : {CHILD_NAME, CHILD_REGION, CHILD_RANK}) {  // upwards
            const FrameId id = Child(child);
            const f32 height = std::min(FrameMeasure(id, {width, 0}).height, 2 * FrameGetTextHeight(id));
            FrameSetRect(id, {x, y}, {width, height});
            y += height + GAP;
        }
    }

    // A rank of 0 is replaced by a text and a rating of 0 by 1000. The rank is encoded as text
    // because both cases fill the same coded argument.
    static const char16_t* GetRankText(u32 partyId) {
        constexpr u32 TEXT_PLAYER_RANK = 61746, TEXT_GUILD_RANK = 531, TEXT_NO_RANK = 537;
        constexpr u32 FIRST_RATING = 1000;
        const u32 rank = MissionCliGetPartyRank(partyId), rating = MissionCliGetPartyRating(partyId);
        return TextEncodeIdArgs(MissionCliGetMapCategory() == MISSION_CATEGORY_PVP ? TEXT_PLAYER_RANK : TEXT_GUILD_RANK,
                                {{TEXT_CODED1, rank ? HudNumberText(rank) : TextEncodeId(TEXT_NO_RANK)},
                                 {TEXT_NUM1, rating ? rating : FIRST_RATING}});
    }
    void AddText(EChild child, u32 styles, i32 textStyle, const char16_t* codedText) const {
        FrameSetTextStyle(FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | styles, child, CtlTextProc, codedText),
                          textStyle);
    }
    void CreateDoll(u32 partyId) const {  // that is nothing but the team's cape
        constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT | DOLL_STYLE_BACKGROUND | DOLL_STYLE_HALF_RESOLUTION |
                               DOLL_STYLE_SAME_HEIGHT | DOLL_STYLE_CLEAR_FIRST;
        constexpr u32 ALL_BUT_THE_CAPE = ~0x80u, FOCUS_CAPE = 1;
        const FrameId dollId = UiCreatePassive(m_frameId, STYLES, CHILD_DOLL, GmDollProc);
        FrameSubclass(dollId, UiCtlPanelProc);
        // The square at the left edge is set once; OnFrameLayout leaves the doll alone and starts
        // the texts 4 units to the right of it.
        FrameSetRect(dollId, {}, {SIZE.height, SIZE.height});
        // Ids beyond the last colour are cut to it. For the tint, colour 0 also takes the last
        // one.
        const u32 color = std::min(MissionCliGetPartyColor(partyId), COLOR_IDS - 1);
        const DollTint tint{ConstColorGetTeam(color ? color : COLOR_IDS - 1), true};
        const DollFocus focus{FOCUS_CAPE, true};
        FrameSendMsg(dollId, DOLL_MSG_SET_MASK, ALL_BUT_THE_CAPE);
        FrameSendMsg(dollId, DOLL_MSG_SET_TINT, &tint);
        FrameSendMsg(dollId, DOLL_MSG_SET_EMBLEM, MissionCliGetPartyTabard(partyId));
        FrameSendMsg(dollId, DOLL_MSG_SET_TEAM_COLOR, color);
        FrameSendMsg(dollId, DOLL_MSG_SET_FOCUS, &focus);
    }
};

constexpr FrameMsgProc GmMatchTeamProc = UiCtlProc<CTeamCard>;

// The create parameter points to the tokens of the teams, in the order of their ranks.
class CGmMatch : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const auto& teams = *createParam.As<const TArray<u32>>();
        m_teams = teams.Count();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // Two teams appear together after 2 seconds; with four the cards follow at 2, 2.2, 2.4 and
        // 2.6.
        f32 delay = 2;
        for (const u32 token : teams) {
            m_cards.Add(
                FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, static_cast<i32>(token), GmMatchTeamProc, &delay));
            if (m_teams > 2) delay += 0.2f;
        }
    }
    // The first team stands at the top and the others follow clockwise: two teams lie 100 above
    // and below the middle, four at the top, right, bottom and left at 200. The angle uses
    // m_teams, not the cards that remain, so nobody moves when one leaves.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 radius = m_teams <= 2 ? 100 : m_teams <= 4 ? 200 : 240;
        for (u32 i = 0; i < m_cards.Count(); ++i) {
            if (!m_cards[i]) continue;
            const f32 angle = 2 * std::numbers::pi_v<f32> * static_cast<f32>(i) / static_cast<f32>(m_teams);
            const Size2f size = FrameMeasure(m_cards[i], {});
            const Coord2f centered{(layout.size.width - size.width) / 2, (layout.size.height - size.height) / 2};
            FrameSetRect(m_cards[i], centered + Coord2f{std::sin(angle), std::cos(angle)} * radius, size);
        }
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // While this frame is being destroyed itself, its cards' notifications are ignored, so
        // that no fade is started on it.
        if (notify.notifyId != FRAME_NOTIFY_DESTROY || FrameIsDestroying(m_frameId)) return;
        std::ranges::replace(m_cards, notify.frameId, FrameId{});
        // The highest id is 0 only when every card has left.
        if (!std::ranges::max(m_cards)) FrameFade(m_frameId, 0, 0, 0, FRAME_FADE_DESTROY);
    }

    TArray<FrameId> m_cards;  // 0: it has left, and the others keep their places
    u32 m_teams = 0;
};

}  // namespace

// Ranks 3, 0 and 1 get the sort keys 2, the largest u32 and 0, so the order is 1, 3, unranked, and
// the best team gets the top of the ring.
void GmMatchCreate(FrameId parentId) {
    constexpr u32 MATCH_CATEGORIES[] = {3, 12, MISSION_CATEGORY_PVP};
    if (!HudIsGameMap() || !std::ranges::count(MATCH_CATEGORIES, MissionCliGetMapCategory())) return;
    TArray<u32> teams;
    MissionCliGetTeamTokens(&teams);
    if (teams.Count() < 2) return;
    // Rank 0 is none, and comes last.
    std::ranges::sort(teams, {},
                      [](u32 token) { return MissionCliGetPartyRank(MissionCliFindTeamParty(token, 0)) - 1; });
    // The list is local, which is enough because CGmMatch reads it only while it is created.
    FrameCreate(parentId, FRAME_STYLE_FILL | FRAME_STYLE_POPUP, 0, UiCtlProc<CGmMatch>, &teams);
}
