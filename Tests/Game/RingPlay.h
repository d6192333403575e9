#pragma once
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Cup.h"

// What players do for a battle in the Ring.

inline constexpr char16_t ANNA[] = u"Anna Of The Tarn", TORMOD[] = u"Tormod Longoar";
constexpr u32 QUAY = 2, RING_FIELD = 5, THE_RING = 6, HALL = 7;
constexpr u32 RATED = 1;
constexpr f32 WAIT = 20, INTRODUCTION = 12;
constexpr Coord2f FLAG{3950, 4560}, OTHER_FLAG{5050, 4560};

inline void Join(CTestPlayer& guest, CTestPlayer& leader) {
    leader.Ask(PartyCmdInvitePlayer{.playerNumber = guest->number});
    guest.Ask(PartyCmdAcceptInvitation{.party = leader->party->number});
}
inline MissionMsgQuestion MakeQuestion(const CText& text) {
    MissionMsgQuestion question{.word = 0, .codedText = {}};
    text.CopyTo(question.codedText);
    return question;
}
inline void Queue(CTestPlayer& leader, u32 battleId = RATED) {
    leader.Ask(PartyCmdActivate{});
    leader.Ask(PartyCmdJoinBattle{.battleId = battleId, .text = {}});
}
// Wherever he is put when a round begins, he goes to a flag; nobody gets up again to take it from him.
inline void HoldFlag(CTestPlayer& player, f32 seconds) {
    for (; seconds > 0 && !player->isLeaving; --seconds) {
        WalkPlace(*player->agent, FLAG);
        for (auto& [id, agent] : player->zone->agents)
            if (agent.spawn) WalkPlace(agent, agent.spawn->route.front()), agent.downUntil = player->zone->now + 2;
        player.Pass(1);
    }
}
inline void Win(CTestPlayer& player) {
    player.Pass(WAIT + 1);
    player.FollowTravel();
    HoldFlag(player, 150);
    player.FollowTravel();
}
