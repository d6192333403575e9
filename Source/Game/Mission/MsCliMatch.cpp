/*
 * Keeps the parties, clock, progress, score boxes and tournament redirect of the running map in
 * g_mission->facts and answers questions about them. Messages from the game server first change
 * the facts; then Tell passes the news to the UI while the game view is open. What arrives earlier
 * is only stored, and MissionShowMatch announces clock, progress, scores and redirect once the
 * view is there. MissionTickMatch moves clock and progress on between messages, whereas score
 * timers are worked out from timestamps when asked for.
 */
#include "Game/Mission/MsCliMatch.h"

#include <algorithm>
#include <cstring>

#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/GmText.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

namespace {

const MissionParty* FindParty(u32 party) {
    const auto& parties = g_mission->facts.parties;
    const auto found = parties.find(party);
    return found == parties.end() ? nullptr : &found->second;
}

// The game view isn't there yet while the first of these arrive: it is told when it opens.
template <class Record>
void Tell(TUiMsg<const Record&> msgId, const Record* msg) {
    if (g_mission->isViewOpen) FrameBroadcastMsg(msgId, msg);
}

void OnParty(const MissionMsgParty& message) {
    MissionParty party = {message.teamToken, message.colorId, message.rank, message.rating,
                          message.region,    message.flags,   {},           message.codedName};
    std::memcpy(&party.tabard, message.tabard, sizeof party.tabard);
    // Both comparisons have to run before the record is stored: afterwards the party would be
    // found and its colour would be equal. An unknown party has colour 0.
    const bool isOwn = message.party == PartyCliGetPartyId(), isNew = !FindParty(message.party);
    const bool isColorNew = MissionCliGetPartyColor(message.party) != message.colorId;
    g_mission->facts.parties[message.party] = std::move(party);
    // The own party goes by 0 in the UI message. Other parties are announced only to an observer.
    const u32 told = isOwn ? 0 : message.party;
    if ((isNew || isColorNew) && (isOwn || MissionCliIsObserver())) Tell(UI_MSG_PARTY_CHANGED, &told);
}

// ---- The clock ----

void ShowClock() {
    const MissionClock& clock = g_mission->facts.clock;
    const UiMsgClock msg{clock.tooltipStyle, clock.word, GameShowText(clock.text.c_str()), clock.hasNoClock};
    if (clock.isShown) Tell(UI_MSG_CLOCK_STARTED, &msg);
}
void OnClock(const MissionMsgClock& message) {
    g_mission->facts.clock = {
        true, message.tooltipStyle, message.word, message.codedText, message.hasNoClock, message.ms / 1000.0};
    ShowClock();
}
void OnClockGone(const MissionMsgClockGone&) {
    const bool wasShown = std::exchange(g_mission->facts.clock.isShown, false);
    if (wasShown && g_mission->isViewOpen) FrameBroadcastMsg(UI_MSG_CLOCK_REMOVED);
}

// ---- Progress ----

void OnProgress(const MissionMsgProgress& message) {
    // The text pointers stay null: the record owns the texts as strings, and MissionCliGetProgress
    // sets the pointers when asked.
    const MissionProgress values = {message.word, nullptr,       nullptr,        message.colorId,
                                    message.rate, message.value, message.colorA, message.colorB};
    const bool isNew = g_mission->facts.progress
                           .insert_or_assign(message.progressId,
                                             MissionProgressRecord{values, message.codedContent, message.codedTooltip})
                           .second;
    const u32 progressId = message.progressId;
    Tell(isNew ? UI_MSG_PROGRESS_ADDED : UI_MSG_PROGRESS_CHANGED, &progressId);
}
void OnProgressGone(const MissionMsgProgressGone& message) {
    const u32 progressId = message.progressId;
    if (g_mission->facts.progress.erase(progressId)) Tell(UI_MSG_PROGRESS_REMOVED, &progressId);
}

// ---- Score boxes ----

void ShowScore(u32 boxId) {
    // The index operator would create an empty box for an unknown id, so callers make sure that
    // the box exists.
    const MissionScore& score = g_mission->facts.scores[boxId];
    // The stored box has null texts; this copy borrows those of the record, which stay valid until
    // the box is replaced or removed.
    UiMsgScoreBoxSet msg{boxId, score.box};
    msg.box.label = score.label.c_str();
    msg.box.value = score.value.c_str();
    Tell(UI_MSG_SCORE_BOX_SET, &msg);
}
void OnScoreBox(const MissionMsgScoreBox& message) {
    // The start is set back by the time already run: with 30000 ms on the timer at 100000, startMs
    // is 70000, and at 105000 the timer has reached 35000. storedMs keeps the 30000 for a timer
    // that stands still.
    g_mission->facts.scores[message.boxId] = {
        {message.flags, nullptr, message.labelColor, nullptr, message.valueColor, message.icon, message.teamColorId},
        message.codedLabel,
        message.codedValue,
        message.isTimerRunning != 0,
        TimeGetMs() - message.timerMs,
        message.timerMs,
        message.limitMs};
    ShowScore(message.boxId);
}
void OnScoreBoxGone(const MissionMsgScoreBoxGone& message) {
    const u32 boxId = message.boxId;
    if (g_mission->facts.scores.erase(boxId)) Tell(UI_MSG_SCORE_BOX_REMOVED, &boxId);
}

// ---- The way to a tournament's next battle ----

void ShowRedirect() {
    const MissionRedirect& redirect = g_mission->facts.redirect;
    // The signed difference tells a passed end from a coming one: endMs 10000 at time 12500 gives
    // -2500, which is sent as 0 seconds. 2900 ms left become 2.
    const i32 msLeft = static_cast<i32>(redirect.endMs - TimeGetMs());
    const UiMsgRedirect msg{redirect.text.c_str(), redirect.word, redirect.tournamentId,
                            static_cast<u32>(std::max(msLeft, 0)) / 1000, redirect.flags};
    Tell(UI_MSG_TOURNAMENT_REDIRECT, &msg);
}
void OnRedirect(const MissionMsgRedirect& message) {
    g_mission->facts.redirect = {message.codedText, message.word, message.tournamentId,
                                 TimeGetMs() + message.seconds * 1000, message.flags};
    ShowRedirect();
}

const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                            {MsgReceive<OnParty>(), MsgReceive<OnClock>(), MsgReceive<OnClockGone>(),
                             MsgReceive<OnProgress>(), MsgReceive<OnProgressGone>(), MsgReceive<OnScoreBox>(),
                             MsgReceive<OnScoreBoxGone>(), MsgReceive<OnRedirect>()});

}  // namespace

void MissionShowMatch() {
    ShowClock();
    // The loop runs over a copy, so that a receiver of the broadcast may change the progress
    // records without breaking the iteration.
    for (const auto& [progressId, progress] : std::map(g_mission->facts.progress))
        FrameBroadcastMsg(UI_MSG_PROGRESS_ADDED, &progressId);
    for (u32 boxId = 0; boxId < MISSION_SCORE_BOXES; ++boxId) {
        if (g_mission->facts.scores.contains(boxId)) ShowScore(boxId);
    }
    if (!g_mission->facts.redirect.text.empty()) ShowRedirect();
}

void MissionTickMatch(f32 seconds) {
    g_mission->facts.clock.seconds += seconds;
    // The value is carried on locally by its rate and held within 0 and 1: 0.9 at a rate of 0.25
    // would be 1.025 after half a second and becomes 1.
    for (auto& [progressId, progress] : g_mission->facts.progress)
        progress.values.value = std::clamp(progress.values.value + progress.values.rate * seconds, 0.0f, 1.0f);
}

// ---- Parties ----

void MissionCliGetTeamTokens(TArray<u32>* tokens) {
    // Only tokens appended by this call count as duplicates; what the array held before is left
    // out of the search. The range is taken anew for each party, as it grows with each token
    // added.
    const u32 first = tokens->Count();
    for (const auto& [party, record] : g_mission->facts.parties) {
        if (std::find(tokens->begin() + first, tokens->end(), record.teamToken) == tokens->end())
            tokens->Add(record.teamToken);
    }
}
u32 MissionCliGetTeamCount() {
    const MissionMapFacts* const context = &g_mission->facts;
    ASSERT(context->map == MISSION_MAP_GAME);
    TArray<u32> tokens;
    MissionCliGetTeamTokens(&tokens);
    return tokens.Count();
}
u32 MissionCliFindTeamParty(u32 teamToken, u32 n) {
    for (const auto& [party, record] : g_mission->facts.parties) {
        // n counts down only at parties of the right team, in the order of their numbers. With
        // parties 1, 2, 3 of teams 5, 6, 5, asking for team 5 and n = 1 passes party 1 and returns
        // 3.
        if (record.teamToken == teamToken && !n--) return party;
    }
    return 0;
}
u32 MissionCliGetPartyCount() {
    return static_cast<u32>(g_mission->facts.parties.size());
}

const char16_t* MissionCliGetPartyName(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record ? GameShowText(record->name.c_str()) : nullptr;
}
u32 MissionCliGetPartyColor(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record ? record->colorId : 0;
}
const GuildTabard* MissionCliGetPartyTabard(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record && record->flags & MISSION_PARTY_TABARD ? &record->tabard : nullptr;
}
u32 MissionCliGetPartyRank(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record && record->flags & (MISSION_PARTY_ACCOUNT | MISSION_PARTY_GUILD) ? record->rank : 0;
}
u32 MissionCliGetPartyRating(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record && record->flags & (MISSION_PARTY_ACCOUNT | MISSION_PARTY_GUILD) ? record->rating : 0;
}
i32 MissionCliGetPartyRegion(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record ? record->region : TERRITORIES;
}

// ---- Progress ----

bool MissionCliGetProgress(u32 progressId, MissionProgress* progress) {
    // The output gets its defaults before the result of the lookup is checked, so that it holds no
    // old values when false is returned.
    const auto& records = g_mission->facts.progress;
    const auto found = records.find(progressId);
    *progress = {};
    if (found == records.end()) return false;
    *progress = found->second.values;
    progress->content = GameShowText(found->second.content.c_str());
    progress->tooltip = found->second.tooltip.empty() ? nullptr : found->second.tooltip.c_str();
    return true;
}

// ---- Score boxes ----

u32 MissionCliGetScoreTimer(u32 boxId) {
    const auto& scores = g_mission->facts.scores;
    const auto found = scores.find(boxId);
    if (found == scores.end() || !(found->second.box.flags & MISSION_SCORE_TIMER)) return 0;
    const MissionScore& score = found->second;
    const u32 elapsed = score.isRunning ? TimeGetMs() - score.startMs : score.storedMs;
    // With a limit the rest is returned, and it stops at 0: 35000 of 60000 leaves 25000, and 70000
    // of 60000 leaves 0.
    return score.limitMs ? score.limitMs - std::min(elapsed, score.limitMs) : elapsed;
}
