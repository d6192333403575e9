#include "Realm/Game/Cup.h"

#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Realm/Game/Contests.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Missions.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Unlocks.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 TEXT_ROUND_BEGINS = 62257, TEXT_COME_TO_FIELD = 62258, TEXT_CUP_OPENS = 62259, TEXT_CUP_WON = 62280,
              TEXT_CUP_LOST = 62344, TEXT_REGISTERED = 62285, TEXT_LEADER_JOINS = 62286, TEXT_CUP_GOES_TO = 62351,
              TEXT_CUP_MISSED = 62352, TEXT_CUP_GOES_ON = 62356, TEXT_CUP_IS_YOURS = 62360, TEXT_NOT_REGISTERED = 62365;
constexpr u32 MINUTE = 60, SECOND_MS = 1000;
constexpr u32 PAUSE = MINUTE;  // between the last round and the next tournament
constexpr i32 NOBODY = -1;

enum EStatus : u32 { REGISTERED = 1, READY = 2, PLAYING = 4, WON = 7, LOST = 8, WINNER = 13 };

struct Run : Cup {
    std::vector<const Account*> captains;  // who have registered its teams; null: a team of the realm
    // Of this round, by the first party of each. They are gone before somebody waits for one, and when all have left.
    std::map<u32, std::weak_ptr<Match>> matches;
    std::vector<const Account*> untold;   // who have lost without being there, and read so as soon as they are back
    std::vector<const Account*> winners;  // of the final; empty: nobody has fought in it
    std::vector<const Account*> unpaid;   // of this cup and earlier ones, who get their prize then
    u32 nowMs = 0, nextMs = 0;            // of the realm's clock
    bool hasOpened = false;
};
const TState<Run> s_runs;  // of realms

using Team = Tournament::Party;

const Tournament* FindPlan(const CRealm& realm) {
    const auto& all = realm.world.tournaments;
    const auto plan = std::ranges::find_if(all, [](const Tournament& tournament) { return tournament.every != 0; });
    return plan == all.end() ? nullptr : &*plan;
}

Team* FindTeam(Run& run, const Account& captain) {
    const auto place = std::ranges::find(run.captains, &captain);
    return place == run.captains.end() ? nullptr
                                       : &run.tournament.parties[static_cast<u32>(place - run.captains.begin())];
}

u32 GetMsLeft(const Run& run) {  // of its period, which may last longer: a round goes on while somebody fights
    return static_cast<u32>(std::max(static_cast<i32>(run.nextMs - run.nowMs), 0));
}

u32 GetMinutesLeft(const Run& run) {  // the last one counts, too
    return (GetMsLeft(run) + MINUTE * SECOND_MS - 1) / (MINUTE * SECOND_MS);
}

bool IsCalled(const Run& run, const Team& team) {  // and hasn't fought yet
    return (run.period == CUP_ROUND || run.period == CUP_LAST_ROUND) && team.status == READY;
}

std::weak_ptr<Match>& GetMatch(Run& run, const Team& team) {  // one for both opponents
    const u32 index = static_cast<u32>(&team - run.tournament.parties.data());
    return run.matches[std::min(index, static_cast<u32>(team.opponent))];
}

// In which this captain is called to play. Null: none, or it has begun.
std::shared_ptr<Match> FindMatch(Run& run, const Player& captain) {
    const Team* const team = FindTeam(run, *captain.account);
    if (!team || !IsCalled(run, *team)) return nullptr;
    std::shared_ptr<Match> match = GetMatch(run, *team).lock();
    if (!match) GetMatch(run, *team) = match = std::make_shared<Match>();
    return match->isFought ? nullptr : match;
}

// A team goes with its captain: the party in which he is plays for it, whoever leads them, and though he may be away.
// Where several have come together it is the first who can play, or else who is still in. Null: nobody of them is one.
const Player* FindCaptain(Run& run, const Party& party) {
    const auto getClaim = [&](const Player* member) {
        const Team* const team = member->isLeaving ? nullptr : FindTeam(run, *member->account);
        return team ? 1 + team->isStillIn + (FindMatch(run, *member) != nullptr) : 0;
    };
    const std::vector<Player*> members = PartyGetMembers(party);
    const auto captain = std::ranges::max_element(members, {}, getClaim);
    return captain == members.end() || !getClaim(*captain) ? nullptr : *captain;
}

bool IsStillIn(Run& run, const Party& party) {  // when one of its captains has lost, it may be for another one
    const Player* const captain = FindCaptain(run, party);
    return captain && FindTeam(run, *captain->account)->isStillIn;
}

// One team is enough for those who have come together.
void GiveUpOtherTeams(Run& run, const Party& party) {
    const Player* const captain = FindCaptain(run, party);
    for (const Player* const member : PartyGetMembers(party)) {
        const Team* const team = member == captain || member->isLeaving ? nullptr : FindTeam(run, *member->account);
        if (!team) continue;
        const auto place = team - run.tournament.parties.data();
        run.tournament.parties.erase(run.tournament.parties.begin() + place);
        run.captains.erase(run.captains.begin() + place);
    }
}

void SetPeriod(CRealm& realm, u32 period, u32 seconds) {
    Run& run = s_runs[realm];
    run.period = period;
    run.nextMs = run.nowMs + seconds * SECOND_MS;
    run.nextTime = TimeGetSeconds() + seconds;
    ++run.version;
}

// ---- Whom it calls ----

bool WaitsForBattles(const Player& player) {
    const u32 category = ConstMissionGetData(player.zone->map.id).category;
    return category == MISSION_CATEGORY_BATTLE_OUTPOST || category == MISSION_CATEGORY_GUILD_HALL;
}

u32 GetMinutesToNext(const Run& run) {  // that takes teams, when one takes none any more
    return run.period == CUP_OVER
               ? GetMinutesLeft(run)
               : GetMinutesLeft(run) + (run.tournament.rounds - run.round) * run.tournament.minutes + PAUSE / MINUTE;
}

CText GetCall(const Player& player) {  // to his party's match
    const Player& leader = *player.party->players.front();
    const u32 text = !WaitsForBattles(player) ? TEXT_COME_TO_FIELD
                     : &player == &leader     ? TEXT_ROUND_BEGINS
                                              : TEXT_LEADER_JOINS;
    return {text,
            {{TEXT_CODED1, CText(s_runs[player.zone->realm].tournament.texts).Get()},
             {TEXT_STR2, leader.character.c_str()}}};
}

void TellAll(CRealm& realm) {
    for (const auto& player : realm.players.GetAll())
        if (player->agent) ContestsTell(*player);
}

// ---- Its rounds ----

void Open(CRealm& realm, const Tournament& plan) {
    Run& run = s_runs[realm];
    run.tournament = plan;
    run.tournament.parties.clear();
    run.captains.clear();
    run.winners.clear();
    run.untold.clear();
    run.round = 0;
    const u32 fights = plan.rounds * plan.minutes * MINUTE;
    SetPeriod(realm, CUP_REGISTRATION, plan.every * MINUTE - fights - PAUSE);
    run.tournament.start = run.nextTime;
    run.tournament.end = run.nextTime + fights;
    for (const auto& player : realm.players.GetAll())
        if (player->agent && WaitsForBattles(*player)) TellPlayer(*player, TEXT_CUP_OPENS);
}

void BeginRound(CRealm& realm) {
    Run& run = s_runs[realm];
    std::vector<Team>& parties = run.tournament.parties;
    i32 waiting = NOBODY;
    for (i32 i = 0; i < static_cast<i32>(parties.size()); ++i) {
        if (!parties[i].isStillIn) continue;
        parties[i].status = run.captains[i] ? READY : PLAYING;
        parties[i].opponent = waiting;
        if (waiting != NOBODY) parties[waiting].opponent = i;
        waiting = waiting == NOBODY ? i : NOBODY;
    }
    run.matches.clear();
    ++run.round;
    SetPeriod(realm, run.round == run.tournament.rounds ? CUP_LAST_ROUND : CUP_ROUND, run.tournament.minutes * MINUTE);
    const CText call(TEXT_COME_TO_FIELD, {{TEXT_CODED1, CText(run.tournament.texts).Get()}});
    for (const auto& player : realm.players.GetAll()) {
        const Player* const captain = player->agent ? FindCaptain(run, *player->party) : nullptr;
        if (captain && FindMatch(run, *captain)) TellPlayer(*player, GetCall(*player));
        if (player->isObserver && FindMatch(run, *player)) MemberTellSurely(realm, *player->account, call);
    }
}

void Decide(Team& party, bool hasWon) {
    constexpr u32 POINTS = 3000;
    party.status = hasWon ? WON : LOST;
    party.isStillIn = hasWon;
    ++(hasWon ? party.won : party.lost);
    if (hasWon) party.points += POINTS;
}

// Each as soon as he is there.
void PayWinners(CRealm& realm) {
    Run& run = s_runs[realm];
    std::erase_if(run.unpaid, [&](const Account* winner) {
        constexpr u32 PRIZE = 2000;  // reward points
        Player* const player = realm.players.Find(*winner);
        if (!player || !player->agent) return false;
        const CText cup(run.tournament.texts);
        MissionMsgLabel label{.codedTitle = {}, .codedSubtitle = {}, .isHeader = 0, .seconds = 8, .color = 0};
        cup.CopyTo(label.codedTitle);
        CText(TEXT_CUP_IS_YOURS).CopyTo(label.codedSubtitle);
        player->session->Say(label);
        UnlocksWinPoints(*player, PRIZE);
        TellPlayer(*player, {TEXT_CUP_WON, {{TEXT_CODED1, cup.Get()}, {TEXT_NUM1, PRIZE}}});
        return true;
    });
}

void Congratulate(CRealm& realm, const Account& winner, const std::u16string& name) {
    Run& run = s_runs[realm];
    const Player* const leader = realm.players.Find(winner);
    if (run.winners.empty()) run.winners = leader ? leader->party->members : std::vector{&winner};
    run.unpaid.insert(run.unpaid.end(), run.winners.begin(), run.winners.end());
    const CText news(TEXT_CUP_GOES_TO, {{TEXT_CODED1, CText(run.tournament.texts).Get()}, {TEXT_STR2, name.c_str()}});
    for (const auto& player : realm.players.GetAll())
        if (player->agent && WaitsForBattles(*player) && !std::ranges::count(run.winners, player->account))
            TellPlayer(*player, news);
    PayWinners(realm);
}

void TellAbsent(CRealm& realm, const Account* captain) {
    if (!captain) return;
    Run& run = s_runs[realm];
    const Player* const player = realm.players.Find(*captain);
    if (!player || !player->agent) return run.untold.push_back(captain);
    if (IsStillIn(run, *player->party)) return;
    MissionMsgServerText notice{.codedText = {}};
    CText(TEXT_CUP_MISSED, {{TEXT_CODED1, CText(run.tournament.texts).Get()}}).CopyTo(notice.codedText);
    for (const Player* const member : player->party->players)
        member->session->Say(notice);
}

// Whoever was called and didn't come has lost; teams of the realm toss for it. True: some still fight, or are about to,
// and do so to the end.
bool DecideAbsent(CRealm& realm) {
    Run& run = s_runs[realm];
    std::vector<Team>& parties = run.tournament.parties;
    bool isFought = false;
    for (u32 i = 0; i < parties.size(); ++i) {
        Team& party = parties[i];
        if (party.opponent < static_cast<i32>(i) || party.status == WON || party.status == LOST) continue;
        const u32 other = static_cast<u32>(party.opponent);
        const Account *const captain = run.captains[i], *const otherCaptain = run.captains[other];
        const std::shared_ptr<const Match> match = run.matches[i].lock();
        if (match && (match->isFought || !captain || !otherCaptain)) {
            isFought = true;
            continue;
        }
        const auto waits = [&](const Account* one) {  // his party does, and in vain
            const Player* const player = match && one ? realm.players.Find(*one) : nullptr;
            return player && MissionGetMatch(*player->party) == match;
        };
        const Account* const present = waits(captain) ? captain : waits(otherCaptain) ? otherCaptain : nullptr;
        const bool hasWon = present ? present == captain : !captain == !otherCaptain ? (run.version + i) % 2 : !captain;
        Decide(party, hasWon);
        Decide(parties[other], !hasWon);
        ++run.version;
        for (const Account* const absent : {captain, otherCaptain})
            if (absent != present) TellAbsent(realm, absent);
        if (present) MissionSetOut(*realm.players.Find(*present)->party, nullptr);
    }
    return isFought;
}

void EndRound(CRealm& realm) {
    Run& run = s_runs[realm];
    std::vector<Team>& parties = run.tournament.parties;
    if (run.round < run.tournament.rounds) return BeginRound(realm);
    for (u32 i = 0; i < parties.size(); ++i) {
        if (!parties[i].isStillIn) continue;
        parties[i].status = WINNER;
        if (run.captains[i]) Congratulate(realm, *run.captains[i], parties[i].name);
    }
    std::ranges::fill(run.captains, nullptr);
    SetPeriod(realm, CUP_OVER, PAUSE);
}

void Step(CRealm& realm, u32 nowMs) {
    const Tournament* const plan = FindPlan(realm);
    Run& run = s_runs[realm];
    run.nowMs = nowMs;
    for (const Account* const leader : std::exchange(run.untold, {}))
        TellAbsent(realm, leader);
    PayWinners(realm);
    if (!plan || (run.hasOpened && static_cast<i32>(nowMs - run.nextMs) < 0)) return;
    if (!std::exchange(run.hasOpened, true) || run.period == CUP_OVER) {
        Open(realm, *plan);
    } else if (run.period == CUP_REGISTRATION) {
        for (const auto& player : realm.players.GetAll())
            if (player->agent) GiveUpOtherTeams(run, *player->party);
        const u32 places = 1u << plan->rounds;
        for (u32 i = 0; run.tournament.parties.size() < places && i < plan->parties.size(); ++i) {
            run.tournament.parties.push_back(plan->parties[i]);
            run.tournament.parties.back().isStillIn = true;
            run.captains.push_back(nullptr);
        }
        BeginRound(realm);
    } else if (const u32 version = run.version; DecideAbsent(realm)) {
        if (run.version == version) return;
    } else {
        EndRound(realm);
    }
    TellAll(realm);
}

void ListBattle(CFacts& facts, Run& run) {  // what he can do there now
    enum EBattleType : u32 { REGISTER = 6, PLAY_ROUND = 7, NO_TOURNAMENT = 10 };
    const bool isIn = FindCaptain(run, *facts.player.party), isOpen = run.period == CUP_REGISTRATION;
    const bool isCalled = PartyIsLeader(facts.player) && CupGetMatch(facts.player);
    const EBattleType type = isCalled || (isIn && isOpen) ? PLAY_ROUND : isOpen ? REGISTER : NO_TOURNAMENT;
    facts.Say(PartyMsgBattle{.battleId = BATTLE_OF_CUP,
                             .type = type,
                             .name = {},
                             .number = 0,
                             .tournamentId = run.tournament.number,
                             .numbers = {type == NO_TOURNAMENT ? GetMinutesToNext(run) : 0},
                             .ticketType = 0},
              PartyMsgBattleGone{.battleId = BATTLE_OF_CUP});
}

// A line in the chat, also for whoever comes later.
void ListRegistration(CFacts& facts, Run& run) {
    if (run.period != CUP_REGISTRATION || !FindCaptain(run, *facts.player.party)) return;
    const CText cup(run.tournament.texts);
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}}, news = line;
    CText(TEXT_REGISTERED, {{TEXT_CODED1, cup.Get()}}).CopyTo(line.codedText);
    CText(TEXT_REGISTERED, {{TEXT_CODED1, cup.Get()}, {TEXT_NUM1, GetMinutesLeft(run)}}).CopyTo(news.codedText);
    facts.SayPassing(line, news);
}

// Whether his party takes part, and is called and not yet on its way.
void ListCall(CFacts& facts, Run& run) {
    constexpr u32 JOIN = 1, TOURNAMENT = 4;
    const Player& player = facts.player;
    const Player* const captain = FindCaptain(run, *player.party);
    const u32 number = run.tournament.number;
    const u32 instance = captain ? CUP_INSTANCE : 0;  // none: clients remember the last map's
    const MissionMsgTournamentJoined apart{.tournamentId = number, .instance = 0};
    const bool isNewcomer = !facts.Knows(apart);
    const bool isNews = facts.Say(MissionMsgTournamentJoined{.tournamentId = number, .instance = instance}, apart);
    if (isNews && !isNewcomer && !captain && !player.isLeaving && run.period == CUP_REGISTRATION)
        TellPlayer(player, {TEXT_NOT_REGISTERED, {{TEXT_CODED1, CText(run.tournament.texts).Get()}}});
    const std::shared_ptr<const Match> match = captain ? FindMatch(run, *captain) : nullptr;
    // In another battle it would lie over the scores.
    if (!match || MissionGetMatch(*player.party) == match || player.party->match) return;
    const bool canJoin = WaitsForBattles(player) && PartyIsLeader(player);
    MissionMsgRedirect call{.codedText = {},
                            .word = 0,
                            .tournamentId = number,
                            .seconds = run.nextTime,
                            .flags = TOURNAMENT | (canJoin ? JOIN : 0u)};
    GetCall(player).CopyTo(call.codedText);
    MissionMsgRedirect news = call;
    news.seconds = run.nextTime - TimeGetSeconds();
    facts.Say(call,
              MissionMsgRedirect{.codedText = {}, .word = 0, .tournamentId = number, .seconds = 0, .flags = TOURNAMENT},
              news);
}

void Hold(CFacts& facts) {
    Run& run = s_runs[facts.zone.realm];
    if (!run.hasOpened || facts.player.isObserver) return;
    if (WaitsForBattles(facts.player)) {
        ListBattle(facts, run);
        ListRegistration(facts, run);
    }
    ListCall(facts, run);
}

const CGameModule s_module({}, {.step = Step, .hold = Hold});

}  // namespace

const Cup* CupFind(const CRealm& realm, u32 tournament) {
    const Run& run = s_runs[realm];
    return run.hasOpened && run.tournament.number == tournament ? &run : nullptr;
}

void CupRegister(Player& leader) {
    Run& run = s_runs[leader.zone->realm];
    const u32 places = 1u << run.tournament.rounds;
    if (run.period != CUP_REGISTRATION || FindCaptain(run, *leader.party)) return Refuse(leader, TEXT_NOT_NOW);
    if (run.captains.size() >= places) return Refuse(leader, TEXT_NOT_NOW);
    run.tournament.parties.push_back(
        {.name = leader.character, .opponent = NOBODY, .status = REGISTERED, .isStillIn = true});
    run.captains.push_back(leader.account);
    ++run.version;
    TellAll(leader.zone->realm);
}

bool CupIsFinal(const CRealm& realm) {
    return s_runs[realm].period == CUP_LAST_ROUND;
}

std::shared_ptr<Match> CupGetMatch(const Player& leader) {
    Run& run = s_runs[leader.zone->realm];
    const Player* const captain = FindCaptain(run, *leader.party);
    return captain ? FindMatch(run, *captain) : nullptr;
}

u32 CupGetPatience(const Player& leader) {
    Run& run = s_runs[leader.zone->realm];
    const Player* const captain = FindCaptain(run, *leader.party);
    const Team* const team = captain ? FindTeam(run, *captain->account) : nullptr;
    constexpr u32 LATEST = 5;  // when the round is over it is decided without him
    const bool arePlayers = team && team->opponent != NOBODY && run.captains[static_cast<u32>(team->opponent)];
    return arePlayers ? GetMsLeft(run) / SECOND_MS + LATEST : 0;
}

void CupReport(CRealm& realm, const Party& party, bool hasWon) {
    Run& run = s_runs[realm];
    // Whoever is out since an earlier round may seem to belong to this match, too.
    const auto getClaim = [&](const Account* member) {
        const Team* const own = FindTeam(run, *member);
        return own && GetMatch(run, *own).lock() == party.match ? 1 + own->isStillIn : 0;
    };
    const auto captain = std::ranges::max_element(party.members, {}, getClaim);
    if (captain == party.members.end() || !getClaim(*captain)) return;  // it has been decided without them
    Team* const team = FindTeam(run, **captain);
    if (IsCalled(run, *team)) {
        Team& opponent = run.tournament.parties[static_cast<u32>(team->opponent)];
        Decide(*team, hasWon);
        Decide(opponent, !hasWon);
        ++run.version;
        const Account* const loser = run.captains[static_cast<u32>((hasWon ? *team : opponent).opponent)];
        const Player* const player = loser ? realm.players.Find(*loser) : nullptr;
        const bool isThere = player && player->agent && player->party->match == party.match;
        if (!isThere) TellAbsent(realm, loser);  // else he reads it with his party
        // The others don't let him wait. The last victory is celebrated where it was won.
        constexpr u32 BREATH = 20, LAST_BREATH = 4;
        const auto stillPlays = [&](const Account* other) { return other && FindTeam(run, *other)->status == READY; };
        if (std::ranges::none_of(run.captains, stillPlays))
            SetPeriod(realm, run.period, run.period == CUP_LAST_ROUND ? LAST_BREATH : BREATH);
        TellAll(realm);
    }
    const bool isThrough = team->isStillIn;  // one of them also after a draw
    if (isThrough && run.round >= run.tournament.rounds) {
        run.winners = party.members;
        return;  // the cup is theirs, which is told when it is over
    }
    if (!isThrough && IsStillIn(run, party)) return;
    const CText news(isThrough ? TEXT_CUP_GOES_ON : TEXT_CUP_LOST,
                     {{TEXT_CODED1, CText(run.tournament.texts).Get()},
                      {TEXT_NUM1, isThrough ? run.round + 1 : GetMinutesToNext(run)},
                      {TEXT_NUM2, run.tournament.rounds}});
    MembersTellSurely(realm, party, news);
}
