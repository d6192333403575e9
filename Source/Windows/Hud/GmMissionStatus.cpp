/*
 * Shows notices about the party, a redirect and the mission clock as up to three entries next to
 * the score boxes. The panel turns each message into an EntryCreate and builds the entry anew
 * under its child code instead of changing one that stands. An entry reads that struct while it is
 * created, then keeps its time with its own timer and answers clicks by a broadcast or a call to
 * the party client. Since a party or redirect entry hides the scores, adding and removing both end
 * in ShowScores.
 */
#include "Windows/Hud/GmMissionStatus.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "Base/Time.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/ConstTime.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Score/Score.h"

namespace {

constexpr u32 TEXT_JOIN = 1210;
constexpr u32 TEXT_TOURNAMENT = 63139;
constexpr u32 TEXT_WAITING_FOR_LEADER = 59834;

// ---- An entry ----

struct EntryCreate {
    // COUNTDOWN runs from the given seconds to 0 by the local time, while MISSION_CLOCK asks the
    // mission client on each tick.
    enum EClock { NO_CLOCK, COUNTDOWN, MISSION_CLOCK };

    // Null or empty leaves out the text line, so an entry can consist of a clock alone.
    const char16_t* text;
    EClock clock = NO_CLOCK;
    u32 seconds = 0;  // of a countdown
    bool isFramed = true;
    bool canJoin = false, canCancel = false, hasTournament = false;
    u32 tournamentId = 0;
};

// One notice. Its lines and buttons exist only if the create parameter asked for them, so they are
// looked up by child code when needed.
class CGmMissionStatusEntry : public CUiCtl {
    enum EChild : i32 { CHILD_JOIN, CHILD_CANCEL, CHILD_TOURNAMENT, CHILD_TIME, CHILD_TEXT };

    void OnFrameCreate(FrameParam createParam) override {
        // The struct lives on the caller's stack, so what is needed after creation is copied into
        // members here.
        const EntryCreate& entry = *createParam.As<const EntryCreate>();
        m_clock = entry.clock;
        m_endMs = TimeGetMs() + entry.seconds * 1000;
        m_tournamentId = entry.tournamentId;
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        if (entry.isFramed) FrameSubclass(m_frameId, UiCtlTipProc);
        // The tint goes to the tip proc, which therefore has to be on the frame already.
        if (constexpr GrColor URGENT = 0x40FF0000; entry.canJoin)
            FrameSendMsg(m_frameId, UI_CTL_TIP_MSG_SET_TINT, &URGENT);

        if (entry.text && *entry.text) AddLine(CHILD_TEXT, CTLTEXT_STYLE_CENTER, entry.text);
        if (entry.canJoin) AddButton(CHILD_JOIN, TEXT_JOIN);
        if (entry.canCancel) AddButton(CHILD_CANCEL, TEXT_CANCEL);
        if (entry.hasTournament) {
            // Stays 0 if nobody answers the query, which leaves the button enabled. Later changes
            // come through OnTournamentWindow.
            u32 isWindowOpen = 0;
            FrameBroadcastMsg(UI_MSG_TOURNAMENT_QUERY, {}, &isWindowOpen);
            FrameEnable(AddButton(CHILD_TOURNAMENT, TEXT_TOURNAMENT), !isWindowOpen);
        }
        for (const i32 button : {CHILD_JOIN, CHILD_CANCEL, CHILD_TOURNAMENT})
            if (Child(button)) FrameSetClassFlags(Child(button), UiCtlBtnProc, UI_BTN_SLIDES, 0);
        if (m_clock == EntryCreate::NO_CLOCK) return;
        AddLine(CHILD_TIME, CTLTEXT_STYLE_SINGLE_LINE, nullptr);
        // The first tick is called directly, so the time is there from the start and the timer
        // gets going. It writes to the time line, which must exist before.
        GmMissionStatusEntryTick();
    }

    void AddLine(i32 code, u32 styles, const char16_t* text) {
        const FrameId id = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | styles, code, CtlTextProc, text);
        FrameSetTextStyle(id, TEXT_STYLE_HEADER_2);
        CtlTextSetFlags(id, GR_TEXT_OUTLINE);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 MOST_WIDTH = 300;
        room.FitWidth(0, MOST_WIDTH);
        room.TopMiddle(CHILD_TEXT);
        // Without this check an entry that has no clock would still get both gaps.
        if (Child(CHILD_TIME)) {
            room.Gap(4);
            room.TopMiddle(CHILD_TIME);
            room.Gap(4);
        }
        for (const i32 button : {CHILD_JOIN, CHILD_CANCEL, CHILD_TOURNAMENT})
            room.TopMiddle(button, {.minWidth = 100});
    }

    void OnFrameGetInsets(Rect4f& insets) override { insets = {7, 9, 7, 9}; }  // as in a frame

    void OnTournamentWindow(u32 isOpen) { Enable(CHILD_TOURNAMENT, !isOpen); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // A copy on the stack keeps the pointer valid for the whole broadcast, even if a handler
        // has this entry destroyed.
        const u32 tournamentId = m_tournamentId;
        switch (notify.childCode) {
            case CHILD_JOIN:
                return FrameBroadcastMsg(UI_MSG_BATTLE_JOIN, &tournamentId);
            case CHILD_TOURNAMENT:
                return FrameBroadcastMsg(UI_MSG_TOURNAMENT_SHOW, &tournamentId);
            case CHILD_CANCEL:
                // Disabled first, so a second click cannot ask for the same cancel again. A
                // rebuilt entry comes with a fresh button.
                FrameEnable(notify.frameId, false);
                return PartyCliCancelEnter();
        }
    }

    void OnFrameTimer(const FrameMsgTimer&) override { GmMissionStatusEntryTick(); }

    void GmMissionStatusEntryTick() {
        constexpr f32 TICK_SECONDS = 0.25f, FLASH_SECONDS = 0.5f;
        constexpr u32 LAST_CALL_SECONDS = 30;
        // Each tick arms the next one, and does so ahead of the early return, so the clock goes on
        // when the second shown has not changed.
        FrameSetTimer(m_frameId, 0, TICK_SECONDS);
        // The difference is taken as signed, so a moment past the end counts as negative and
        // becomes 0: 500 ms too late gives -500 and then 0, not a huge number.
        const f64 ms = m_clock == EntryCreate::COUNTDOWN ? std::max(static_cast<i32>(m_endMs - TimeGetMs()), 0)
                                                         : MissionCliGetClockMs();
        // Rounds to the nearest second: 89600 ms shows as 90 and 89400 ms as 89.
        const u32 shown = static_cast<u32>(std::llround(ms / 1000));
        // The text is set only when the second changes. Before the first tick the optional is
        // empty and equals no number, so even a 0 gets written.
        if (std::exchange(m_shownSeconds, shown) == shown) return;
        CtlTextSetCodedText(Child(CHILD_TIME), ConstTimeFormatSeconds(shown));
        const FrameId joinId = Child(CHILD_JOIN);
        // The flash starts once, at 30 seconds or less, and m_isFlashing keeps later ticks from
        // starting it again. A countdown that begins at 20 flashes from its first tick.
        if (joinId && shown <= LAST_CALL_SECONDS && !std::exchange(m_isFlashing, true))
            CtlBtnSetFlash(joinId, FLASH_SECONDS);
    }

    EntryCreate::EClock m_clock = EntryCreate::NO_CLOCK;
    u32 m_endMs = 0;  // of a countdown
    std::optional<u32> m_shownSeconds;
    u32 m_tournamentId = 0;
    bool m_isFlashing = false;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_TOURNAMENT_WINDOW, &CGmMissionStatusEntry::OnTournamentWindow>()};
};

// ---- The panel ----

class CGmMissionStatus : public CUiCtl {
    enum EChild : i32 { CHILD_SCORES, CHILD_PARTY, CHILD_REDIRECT, CHILD_CLOCK };
    // Also the order on the screen: left to right in a row, top to bottom in a column.
    static constexpr EChild ENTRIES[] = {CHILD_PARTY, CHILD_REDIRECT, CHILD_CLOCK};
    static constexpr f32 GAP = 10;

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // Created once and from then on only shown or hidden, so the methods below use it without
        // a check.
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_SCORES, ScoreBoxesProc);
    }

    // Asks for at least the room offered, and for more if shown scores and the row of entries need
    // it. Offered 400 by 60, with scores of 200 by 50 and an entry 40 high, it asks for 400 by 50
    // + 40 + 10 = 100.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Size2f scores = MeasureScores(measure.maxSize);
        const f32 height = scores.height ? scores.height + GetRowHeight() : 0;
        *measure.size = {std::max(measure.maxSize.width, scores.width), std::max(measure.maxSize.height, height)};
    }

    // A wide frame puts the entries in a row and the scores beside that row in height; any other
    // stacks the scores and then the entries in one column.
    void Arrange(CUiRoom& room) override {
        if (const f32 width = room.GetRect().Width(); width > room.GetRect().Height()) {
            PlaceInRow(GetEntries().Span(), width / 2);
            // The row stands at y 0, so its height is taken off the bottom of the room before the
            // scores are placed there.
            room.Inset(GetRowHeight(), FRAME_MARGIN_BOTTOM);
            room.BottomMiddle(CHILD_SCORES);
            return;
        }
        room.TopMiddle(CHILD_SCORES);
        for (const i32 entry : ENTRIES)
            if (room.TopMiddle(entry).Height() > 0) room.Gap(GAP);
    }

    // The notice from OnPartyEntry uses the same child code, so a wait notice during entering
    // would replace it.
    void OnPartyActive(const u32& isActive) {
        if (!PartyCliIsEntering()) GmMissionStatusUpdatePartyWait(isActive);  // else a notice tells what comes
    }
    void OnPartyEntering(const u32& isEntering) {
        if (isEntering) return;
        // Must come first, because the call below returns for the leader without touching the
        // entry, and the old notice would stay.
        GmMissionStatusRemoveEntry(CHILD_PARTY);
        GmMissionStatusUpdatePartyWait(PartyCliIsActive());
    }
    void OnPartyEntry(const UiMsgPartyEntry& entry) {
        SetNotice(CHILD_PARTY, {.text = entry.text, .seconds = entry.seconds, .canCancel = entry.hasCancelButton != 0});
    }
    void OnClockRemoved() { GmMissionStatusRemoveEntry(CHILD_CLOCK); }

    TArray<FrameId> GetEntries() const {
        TArray<FrameId> entries;
        for (const i32 code : ENTRIES)
            if (const FrameId id = Child(code)) entries.Add(id);
        return entries;
    }
    // Includes the gap that parts the row from the scores, and is 0 when there are no entries.
    f32 GetRowHeight() const {
        f32 height = 0;
        for (const FrameId id : GetEntries())
            height = std::max(height, FrameGetIdealSize(id).height + GAP);
        return height;
    }
    Size2f MeasureScores(Size2f room) const {  // 0: there are none, or what the party waits for matters more
        const FrameId scoresId = Child(CHILD_SCORES);
        return FrameIsShown(scoresId) ? FrameMeasure(scoresId, room) : Size2f{};
    }
    // The clock alone does not hide the scores. Rearrange is needed even if they stay as they
    // were, since the entries around them have changed.
    void ShowScores() const {
        FrameShow(Child(CHILD_SCORES), !Child(CHILD_PARTY) && !Child(CHILD_REDIRECT));
        Rearrange();
    }

    // Steps back from the middle over the first half of the entries, and over only half of the
    // central one if their number is odd. With middle 200 and two entries 90 wide, x becomes 100
    // and they stand at 105 and 205. With three it becomes 200 - 100 - 50 = 50, and they stand at
    // 55, 155 and 255, the second centred on 200.
    static void PlaceInRow(std::span<const FrameId> entries, f32 middle) {  // the middle lies between two
        f32 x = middle;
        for (u32 i = 0; i < (entries.size() + 1) / 2; ++i)
            x -= (FrameGetIdealSize(entries[i]).width + GAP) / (2 * i + 1 == entries.size() ? 2 : 1);
        for (const FrameId id : entries) {
            const Size2f size = FrameGetIdealSize(id);
            FrameSetRect(id, {x + GAP / 2, 0}, size);
            x += size.width + GAP;
        }
    }

    void GmMissionStatusRemoveEntry(i32 code) const {
        FrameDestroy(Child(code));
        ShowScores();
    }
    // The old entry goes first to free its child code. A repeated notice thus starts its countdown
    // and its flash from the beginning.
    void GmMissionStatusAddEntry(i32 code, const EntryCreate& entry) const {
        GmMissionStatusRemoveEntry(code);
        // Nobody may miss behind his windows that time runs out for him.
        const u32 styles = entry.clock == EntryCreate::COUNTDOWN ? u32{FRAME_STYLE_POPUP} : 0;
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | styles, code, UiCtlProc<CGmMissionStatusEntry>, &entry);
        ShowScores();
    }
    void SetNotice(i32 code, EntryCreate entry) const {  // none without a text
        if (!entry.text || !*entry.text) return GmMissionStatusRemoveEntry(code);
        // 60 seconds make a countdown, while 0 leaves the notice without a clock.
        if (entry.seconds) entry.clock = EntryCreate::COUNTDOWN;
        GmMissionStatusAddEntry(code, entry);
    }

    void OnRedirect(const UiMsgRedirect& redirect) const {
        // Bits that choose the buttons: flags of 0x3 give join and cancel, but no tournament
        // button.
        constexpr u32 JOIN = 0x1, CANCEL = 0x2, TOURNAMENT = 0x4;
        SetNotice(CHILD_REDIRECT, {.text = redirect.text,
                                   .seconds = redirect.seconds,
                                   .canJoin = (redirect.flags & JOIN) != 0,
                                   .canCancel = (redirect.flags & CANCEL) != 0,
                                   .hasTournament = (redirect.flags & TOURNAMENT) != 0,
                                   .tournamentId = redirect.tournamentId});
    }

    void OnClock(const UiMsgClock& clock) const {
        // Only the leader of a party may cancel, and only in an outpost that is no guild hall.
        const bool canCancel = MissionCliGetMap() == MISSION_MAP_OUTPOST &&
                               MissionCliGetMapCategory() != MISSION_CATEGORY_GUILD_HALL && PartyCliHasParty() &&
                               PartyCliIsLeader();
        // Goes past SetNotice on purpose of its text rule: a clock is shown even when it has no
        // words.
        GmMissionStatusAddEntry(CHILD_CLOCK,
                                {.text = clock.text,
                                 .clock = clock.hasNoClock ? EntryCreate::NO_CLOCK : EntryCreate::MISSION_CLOCK,
                                 .isFramed = clock.tooltipStyle != 0,
                                 .canCancel = canCancel});
    }

    void GmMissionStatusUpdatePartyWait(bool isWaiting) const {
        if (!isWaiting) return GmMissionStatusRemoveEntry(CHILD_PARTY);
        // The leader gets no notice about waiting for himself, and whatever stands under the
        // party's child code is left alone.
        if (PartyCliIsLeader()) return;
        const PartyPlayer* leader = PartyCliGetPlayer(0, 0);
        // Either the player or his name may be missing, in which case the notice speaks of an
        // unknown one.
        const char16_t* name = leader ? CharCliPlayerGetCodedName(leader->playerNumber) : nullptr;
        GmMissionStatusAddEntry(
            CHILD_PARTY,
            {TextEncodeIdArgs(TEXT_WAITING_FOR_LEADER, {{TEXT_CODED1, name ? name : TextEncodeId(TEXT_UNKNOWN)}})});
    }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<GM_MISSION_STATUS_MSG_PARTY_WAIT, &CGmMissionStatus::GmMissionStatusUpdatePartyWait>(),
        UiOn<UI_MSG_PARTY_ACTIVE_CHANGED, &CGmMissionStatus::OnPartyActive>(),
        UiOn<UI_MSG_PARTY_ENTERING_CHANGED, &CGmMissionStatus::OnPartyEntering>(),
        UiOn<UI_MSG_PARTY_ENTRY, &CGmMissionStatus::OnPartyEntry>(),
        UiOn<UI_MSG_TOURNAMENT_REDIRECT, &CGmMissionStatus::OnRedirect>(),
        UiOn<UI_MSG_CLOCK_STARTED, &CGmMissionStatus::OnClock>(),
        UiOn<UI_MSG_CLOCK_REMOVED, &CGmMissionStatus::OnClockRemoved>()};
};

}  // namespace

u32 GmMissionStatusProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmMissionStatus>(hdr, msg, out);
}
