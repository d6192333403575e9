/*
 * Turns the scores of a match into what the clients show: a box for each side, a clock between
 * them, a line with the rounds won and a history of values. ScoresAddSlice adds one group of
 * values to every side's history, and ScoresListHistory sends either the whole history or just the
 * newest group. Both must agree on CHAR_SCORES_TEAM as the size of a group.
 */
#include "Realm/Game/Scores.h"

#include <algorithm>

#include "Game/Char/CharWire.h"
#include "Game/Mission/MissionWire.h"

namespace {

// The names of sides 0 and 1 are 62240 and 62241, directly before TEXT_ROUND.
constexpr u32 TEXT_COUNT = 4, TEXT_SIDES = 62240, TEXT_ROUND = 62242, TEXT_ROUNDS_WON = 62243;
constexpr u32 MOST = 255;                    // in the history
constexpr u32 BOX_CLOCK = 0, FIRST_BOX = 1;  // the clock stands between the teams
constexpr u32 FLAG_LARGE = 1, FLAG_TIMER = 2, FLAG_FRAMED = 4, ICON_BANNER = 0, NO_ICON = 18;
constexpr u32 WHITE = 0xFFFFFFFF, COLORS[SIDES] = {0xFF8FB6E8, 0xFFF08A78};

u32 GetStanding(const CZone& zone, u32 side) {  // how many of its people are on their feet
    u32 all = 0, standing = 0;
    for (const auto& [id, agent] : zone.agents) {
        if (!agent.IsCharacter() || ScoreGetSide(agent.team) != side) continue;
        ++all;
        standing += agent.IsAlive();
    }
    // Scaled so that everybody standing gives 255: 3 of 4 is 765 / 4 = 191. It multiplies first,
    // as the division drops the remainder. A side without people gives 0 and is not divided by.
    return all ? MOST * standing / all : 0;
}

}  // namespace

void ScoresList(CFacts& facts, const Scores& scores) {
    for (u32 side = 0; side < SIDES; ++side) {
        MissionMsgScoreBox box{.boxId = FIRST_BOX + side,
                               .flags = FLAG_LARGE | FLAG_FRAMED,
                               .codedLabel = {},
                               .labelColor = COLORS[side],
                               .codedValue = {},
                               .valueColor = COLORS[side],
                               .icon = ICON_BANNER,
                               .teamColorId = ScoreGetColor(side),
                               .isTimerRunning = 0,
                               .timerMs = 0,
                               .limitMs = 0};
        CText(TEXT_SIDES + side).CopyTo(box.codedLabel);
        // Points may have a fraction, which is cut off here.
        CText(TEXT_COUNT, {{TEXT_NUM1, static_cast<u32>(scores.sides[side].points)}}).CopyTo(box.codedValue);
        facts.Say(box, MissionMsgScoreBoxGone{.boxId = box.boxId});
    }
    MissionMsgScoreBox clock{.boxId = BOX_CLOCK,
                             .flags = FLAG_TIMER | FLAG_FRAMED,
                             .codedLabel = {},
                             .labelColor = WHITE,
                             .codedValue = {},
                             .valueColor = WHITE,
                             .icon = NO_ICON,
                             .teamColorId = 0,
                             .isTimerRunning = 1,
                             .timerMs = 0,
                             .limitMs = static_cast<u32>(scores.roundEnd * 1000)};
    CText(TEXT_ROUND, {{TEXT_NUM1, scores.round}, {TEXT_NUM2, scores.rounds}}).CopyTo(clock.codedLabel);
    MissionMsgScoreBox news = clock;
    // What is left, not the end itself: at 97.5 with the end at 100 it is 2500 ms. The floor of
    // 0.001 keeps a round that is over at 1 ms, since a negative number must not be cast to u32.
    news.limitMs = static_cast<u32>(std::max(scores.roundEnd - facts.zone.now, 0.001) * 1000);
    // A roundEnd of 0 means that no round is running, and then there is no clock.
    if (scores.roundEnd) facts.Say(clock, MissionMsgScoreBoxGone{.boxId = BOX_CLOCK}, news);
    // One line over the clock: two, each with its team's colour, would reach beyond the boxes of the teams.
    CharMsgScoreSummary summary{};
    CText(TEXT_ROUNDS_WON, {{TEXT_NUM1, scores.sides[SIDE_BLUE].rounds},
                            {TEXT_NUM2, scores.sides[SIDE_RED].rounds},
                            {TEXT_NUM3, static_cast<u32>(scores.goal)}})
        .CopyTo(summary.left);
    facts.Say(summary, CharMsgScoreSummary{});
}

void ScoresListHistory(CFacts& facts, const Scores& scores, bool grows) {
    for (u32 side = 0; side < SIDES; ++side) {
        const std::vector<u32>& values = scores.sides[side].history;
        const CharMsgScoreHistory none{.team = ScoreGetColor(side)};
        CharMsgScoreHistory all = none, next = none;
        // The values have to fit the message's array, which ScoresAddSlice sees to.
        all.scoreCount = static_cast<u32>(values.size());
        std::ranges::copy(values, all.scores);
        // The whole history goes out unless it has just grown and this client already has the
        // earlier part.
        if (!grows || values.empty() || !facts.Knows(none)) {
            facts.Say(all, none);
            continue;
        }
        next.isNext = 1;
        next.scoreCount = CHAR_SCORES_TEAM;
        // The newest group is the last CHAR_SCORES_TEAM values, so ScoresAddSlice must have added
        // just that many.
        std::copy_n(values.end() - CHAR_SCORES_TEAM, CHAR_SCORES_TEAM, next.scores);
        facts.Say(all, none, next);
    }
}

void ScoresAddSlice(const CZone& zone, Scores& scores) {
    for (u32 side = 0; side < SIDES; ++side) {
        constexpr u32 VALUE_OF_KILL = 16;
        SideScore& score = scores.sides[side];
        // A full history stops growing and keeps its beginning. The sides grow in step, so when
        // the first is full the others are too.
        if (score.history.size() + CHAR_SCORES_TEAM > arrsize(CharMsgScoreHistory{}.scores)) return;
        // Each value lies between 0 and 255: 15 kills give 240, and 16 would give 256 and are cut
        // to 255. Half the goal gives 127. The goal must not be 0.
        score.history.insert(score.history.end(),
                             {GetStanding(zone, side), std::min(MOST, VALUE_OF_KILL * score.kills),
                              static_cast<u32>(MOST * std::min(score.points / scores.goal, 1.0f))});
    }
}
