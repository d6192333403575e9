/*
 * Shows what is known of one tournament as a column of text lines, and holds the helpers by which
 * the other windows here name a tournament and judge how far its rounds are. Setting the
 * tournament only stores its id; the refresh message looks it up and writes every line, so the one
 * has to be followed by the other. Optional lines are hidden when they have nothing to say. The
 * text for the schedule depends on the current period, and the description on the tournament's
 * type and, except for type 0, on the month in which it ends.
 */
#include "Base/OsTime.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Text/ConstFont.h"
#include "Text/ConstTime.h"
#include "Text/ConstTournament.h"
#include "Windows/Tournament/AtnInternal.h"

namespace {

// What a description may name. Tournaments between guilds have a rule for each month.
const char16_t* AtnFormatTournamentDescription(const MissionTournament& tournament) {
    struct MonthRow {
        u32 r, p, q, b, c;  // string ids
    };
    // One row for each month, January first. A tournament that ends in March reads the third row:
    // b is 10660, r is 10690, and c, q and p are 10666, 41564 and 39732.
    constexpr MonthRow MONTHS[] = {
        {10666, 10690, 10696, 41160, 39732}, {10696, 22078, 22072, 39738, 22084}, {10690, 39732, 41564, 10660, 10666},
        {39738, 22084, 22078, 10702, 41564}, {10666, 10690, 22072, 39738, 22078}, {39732, 22078, 10690, 22066, 22084},
        {39738, 41564, 39732, 10660, 22078}, {41160, 10666, 22072, 10702, 10690}, {39732, 22066, 41160, 41564, 10696},
        {41564, 10702, 22084, 22072, 39732}, {22084, 22072, 10678, 41160, 22078}, {39732, 10666, 10690, 10660, 10696},
    };
    constexpr u32 TEXT_OTHERS = 88057;
    // Type 0 uses three fixed names and returns before any date is worked out.
    if (tournament.type == 0)
        return TextEncodeIdArgs(tournament.description, {{TEXT_CODED1, TextEncodeId(76871)},
                                                         {TEXT_CODED2, TextEncodeId(76873)},
                                                         {TEXT_CODED3, TextEncodeId(76875)}});
    OsTimeDesc end;
    // The month is taken from the end time, so a tournament that runs past the end of a month uses
    // the row of the month it ends in. Months count from 1, hence the subtraction.
    OsTimeToDesc(TimeSecondsToFileTime(tournament.endTime), &end);
    const MonthRow& month = MONTHS[end.month - 1];
    // Three strings are first joined into one text, because the description itself takes just
    // three arguments and the other two are b and r.
    const char16_t* const others = TextEncodeIdArgs(TEXT_OTHERS, {{TEXT_CODED1, TextEncodeId(month.c)},
                                                                  {TEXT_CODED2, TextEncodeId(month.q)},
                                                                  {TEXT_CODED3, TextEncodeId(month.p)}});
    return TextEncodeIdArgs(
        tournament.description,
        {{TEXT_CODED1, TextEncodeId(month.b)}, {TEXT_CODED2, others}, {TEXT_CODED3, TextEncodeId(month.r)}});
}

const char16_t* FormatPeriod(const MissionTournament& tournament) {
    const auto clock = [](u32 seconds) {
        return ConstTimeFormatClock(TimeSecondsToFileTime(seconds), CONST_CLOCK_AM_PM);
    };
    const auto date = [](u32 seconds) { return ConstTimeFormatDate(TimeSecondsToFileTime(seconds), true); };
    // Every case returns, so the assertion after the switch is reached only by a period that has
    // no case. A new period needs one here.
    switch (tournament.period) {
        case ATN_PERIOD_ANNOUNCED:
            return TextEncodeIdArgs(59861, {{TEXT_CODED1, clock(tournament.startTime)},
                                            {TEXT_CODED2, date(tournament.startTime)},
                                            {TEXT_CODED3, clock(tournament.endTime)}});
        // nextTime is what counts during registration. The announced text above uses the start and
        // end times instead.
        case ATN_PERIOD_REGISTRATION:
            return TextEncodeIdArgs(
                59862, {{TEXT_CODED1, clock(tournament.nextTime)}, {TEXT_CODED2, date(tournament.nextTime)}});
        case ATN_PERIOD_ROUND:
        case ATN_PERIOD_NEXT_ROUND:
            return TextEncodeIdArgs(73510, {{TEXT_CODED1, AtnGetMatchText(tournament)}});
        case ATN_PERIOD_LAST_ROUND:
            return TextEncodeIdArgs(73511, {{TEXT_CODED1, AtnGetMatchText(tournament)}});
        case ATN_PERIOD_OVER:
            return TextEncodeId(59879);
    }
    ASSERT_SWITCH(tournament.period);
}

// Answers only the question for insets, with 2 below and 2 above, and passes every other message
// on. This spaces the lines evenly without Arrange adding gaps.
u32 LineProc(const FrameHdr* hdr, const void* msg, void* out) {  // added to each child
    if (hdr->msgId != FRAME_MSG_GET_INSETS) return FrameDefProc(hdr, msg, out);
    *static_cast<Rect4f*>(out) = {0, 2, 0, 2};
    return 0;
}

class CAtnTournamentDetail : public CUiCtl {
    enum EChild : i32 {
        CHILD_DESCRIPTION,
        CHILD_NUMBER,
        CHILD_TICKET,
        CHILD_TITLE,
        CHILD_TYPE,
        CHILD_SCHEDULE,
    };
    void OnFrameCreate(FrameParam) override {
        // Runs over the enum from its first to its last entry, so a new child has to stand between
        // those two. The title is a plain text control and all the others are CtlTextMl ones,
        // which is why SetLine must not be used for the title.
        for (i32 child = CHILD_DESCRIPTION; child <= CHILD_SCHEDULE; ++child)
            FrameSubclass(
                FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, child, child == CHILD_TITLE ? CtlTextProc : CtlTextMlProc),
                LineProc);
        FrameSetTextStyle(Child(CHILD_TITLE), TEXT_STYLE_HEADER_2);
    }
    // The order on screen is set here and differs from the enum. A gap of one text line separates
    // the description from the facts, and only if there is a description.
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TITLE);
        if (IsShown(CHILD_DESCRIPTION)) {
            room.Top(CHILD_DESCRIPTION);
            room.Gap(FrameGetTextHeight(m_frameId));
        }
        for (const i32 child : {CHILD_SCHEDULE, CHILD_TYPE, CHILD_NUMBER, CHILD_TICKET})
            room.Top(child);
    }

    // A hidden line keeps its old text, which is replaced before it is shown again.
    void SetLine(EChild child, const char16_t* codedText) const {  // null: there is none
        if (codedText) CtlTextMlSetCodedText(Child(child), codedText);
        Show(child, codedText);
    }
    // Shows nothing by itself: the old lines stay until the refresh.
    void SetTournament(u32 tournamentId) { m_tournamentId = tournamentId; }
    void Refresh() const {
        constexpr u32 TEXT_NUMBER_C = 63452, TEXT_TICKETS = 69946, TEXT_SCHEDULE = 62465, TYPES[] = {59856, 61748};
        const MissionTournament* const tournament = MissionCliGetTournament(m_tournamentId);
        // An id that is not known leaves all lines as they were.
        if (!tournament) return;
        CtlTextSetCodedText(Child(CHILD_TITLE), AtnFormatTournamentTitle(*tournament));
        SetLine(CHILD_DESCRIPTION,
                tournament->description != TEXT_NONE ? AtnFormatTournamentDescription(*tournament) : nullptr);
        SetLine(CHILD_SCHEDULE, TextEncodeIdArgs(TEXT_SCHEDULE, {{TEXT_CODED1, FormatPeriod(*tournament)}}));
        // The type is used as an index without a check, so it has to be 0 or 1. A third type needs
        // an entry here.
        SetLine(CHILD_TYPE, TextEncodeIdArgs(TYPES[tournament->type],
                                             {{TEXT_NUM1, tournament->numberA}, {TEXT_NUM2, tournament->numberB}}));
        // A numberC of zero hides the line.
        SetLine(CHILD_NUMBER,
                tournament->numberC ? TextEncodeIdArgs(TEXT_NUMBER_C, {{TEXT_NUM1, tournament->numberC}}) : nullptr);
        SetLine(CHILD_TICKET,
                TextEncodeIdArgs(TEXT_TICKETS,
                                 {{TEXT_NUM1, tournament->ticketCount},
                                  {TEXT_CODED1, TextEncodeId(ConstTournamentGetTicketName(tournament->ticketType))}}));
    }

    u32 m_tournamentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<ATN_DETAIL_MSG_SET_TOURNAMENT, &CAtnTournamentDetail::SetTournament>(),
        UiOn<ATN_DETAIL_MSG_REFRESH, &CAtnTournamentDetail::Refresh>()};
};

}  // namespace

// Registration is tested first and wins whatever the round says. Otherwise the round decides: with
// a roundCount of 5, round 0 is ahead, 1 to 4 are under way, and 5 or more is over.
EAtnRoundType AtnGetRoundType(const MissionTournament& tournament) {
    if (tournament.period == ATN_PERIOD_REGISTRATION) return ATN_ROUNDS_NONE;
    if (!tournament.round) return ATN_ROUNDS_AHEAD;
    return tournament.round >= tournament.roundCount ? ATN_ROUNDS_OVER : ATN_ROUNDS_UNDER_WAY;
}

const char16_t* AtnGetMatchText(const MissionTournament& tournament) {
    return ConstObserveGetMatchText(tournament.roundCount, tournament.roundKind, tournament.round);
}

// The title is the name with the date of the start, used for the detail and for the items of the
// tournament list alike.
const char16_t* AtnFormatTournamentTitle(const MissionTournament& tournament) {
    constexpr u32 TEXT_TITLE = 61756;
    return TextEncodeIdArgs(TEXT_TITLE,
                            {{TEXT_CODED1, TextEncodeId(tournament.name)},
                             {TEXT_CODED2, ConstTimeFormatDate(TimeSecondsToFileTime(tournament.startTime), false)}});
}

u32 AtnTournamentDetailProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtnTournamentDetail>(hdr, msg, out);
}
