#pragma once
#include "Realm/Game/Facts.h"

// How a battle stands, as all who are there see it: boxes over the field, a line with the rounds that have been won,
// and what the score window draws.

enum ESide : u32 { SIDE_BLUE, SIDE_RED, SIDES };
constexpr u32 ScoreGetColor(u32 side) {  // 0: of nobody
    return side < SIDES ? side + 1 : 0;
}

constexpr u32 ScoreGetSide(u32 team) {  // SIDES: none
    return team == TEAM_PLAYERS ? SIDE_BLUE : team == TEAM_FOES ? SIDE_RED : SIDES;
}

struct SideScore {
    f32 points = 0;  // of this round
    u32 kills = 0, rounds = 0;
    std::vector<u32> history = {};
};
struct Scores {
    SideScore sides[SIDES];
    u32 round = 0, rounds = 0;  // from 1 on; how many there are
    f64 roundEnd = 0;           // 0: none is being fought
    f32 goal = 1;               // points that end a round
};

using Audience = std::vector<Player*>;
template <class Record>
void SayTo(const Audience& audience, const Record& record) {
    for (const Player* const player : audience)
        player->session->Say(record);
}
void ScoresList(CFacts& facts, const Scores& scores);
void ScoresListHistory(CFacts& facts, const Scores& scores, bool grows);  // slice by slice, after what he knows
void ScoresAddSlice(const CZone& zone, Scores& scores);
constexpr f32 SCORE_SLICE_SECONDS = 30.0f / 16;  // as the window has it
