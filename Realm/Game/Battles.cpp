#include "Realm/Game/Battles.h"

#include <numeric>
#include <set>

#include "Base/Str.h"
#include "Game/Char/CharWire.h"
#include "Game/Gadget/GadgetWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Net/NetConst.h"
#include "Realm/Game/Cup.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Halls.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Missions.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Scores.h"
#include "Realm/Game/Travel.h"
#include "Realm/Game/Unlocks.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 TEXT_WAITING = 62230, TEXT_FLAGS = 62231, TEXT_HOLDERS = 62233, TEXT_RIVALS = 62236,
              TEXT_NOBODY_TO_CHALLENGE = 62277, TEXT_CHALLENGED = 62278, TEXT_CHALLENGE_OVER = 62279,
              TEXT_ROUND_BEGINS = 62244, TEXT_WHAT_TO_DO = 62245, TEXT_ROUND_WON = 62246, TEXT_BATTLE_WON = 62249,
              TEXT_OTHERS_LEFT = 62284, TEXT_WAITING_FOR_MATCH = 62346, TEXT_YOU_WON = 62347, TEXT_YOU_LOST = 62348,
              TEXT_DRAW = 62349, TEXT_HAS_CHALLENGED = 62357;

const CSection* FindRules(const CZone& zone) {
    for (const CSection* const rules : zone.realm.world.GetSections(u"Battles"))
        if (rules->Number(u"Map") == zone.map.id) return rules;
    return nullptr;
}

// ---- Before the battle ----

enum EBattleType : u32 { BATTLE_RATED, BATTLE_UNRATED, BATTLE_CHALLENGE_TAKE, BATTLE_CHALLENGE_MAKE };
// By which clients join them. Those who are challenged count their challenges from the last one on.
enum EBattleId : u32 {
    BATTLE_ID_RATED = 1,
    BATTLE_ID_UNRATED,
    BATTLE_ID_CHALLENGE = 4,
    BATTLE_ID_CHALLENGES = 0x10000
};
const CNote s_victories(u"Victories");

bool IsQueueOutpost(const CZone& zone) {
    const u32 category = ConstMissionGetData(zone.map.id).category;
    return category == MISSION_CATEGORY_BATTLE_OUTPOST || category == MISSION_CATEGORY_GUILD_HALL;
}

void ListBattle(CFacts& facts, u32 battleId, u32 type, const std::u16string& name = {}) {
    PartyMsgBattle battle{
        .battleId = battleId, .type = type, .name = {}, .number = 0, .tournamentId = 0, .numbers = {}, .ticketType = 0};
    StrCopy(battle.name, name.c_str(), arrsize(battle.name));
    facts.Say(battle, PartyMsgBattleGone{.battleId = battleId});
}

void SetChoosing(Party& party, bool isChoosing) {
    party.chooser = isChoosing ? party.players.front()->number : 0;
}

void OnActivate(Player& player, const PartyCmdActivate&) {
    if (!PartyIsLeader(player) || !IsQueueOutpost(*player.zone))
        return player.session->Say(PartyMsgRefused{.result = NET_ERR_NO_DISTRICT});
    SetChoosing(*player.party, true);
}

void OnDeactivate(Player& player, const PartyCmdDeactivate&) {
    if (PartyIsLeader(player)) SetChoosing(*player.party, false);
}

// The tournament has called a party. While he who led it there is gone the others don't set out, nor do they without
// the captain of their team: it wouldn't count.
bool LacksLeader(const Party& party, const Match& match) {
    return match.called && (!std::ranges::count(party.players, match.called, &Player::account) ||
                            CupGetMatch(*party.players.front()).get() != &match);
}

// One that waits for such a match; null: none.
template <class Condition>
Party* FindOpponent(const Player& leader, const Condition& isMeant) {
    for (const auto& other : leader.zone->realm.players.GetAll()) {
        if (!other->agent || other->isLeaving || other->party == leader.party) continue;
        const std::shared_ptr<const Match> match = MissionGetMatch(*other->party);
        if (match && isMeant(*match) && !LacksLeader(*other->party, *match)) return other->party.get();
    }
    return nullptr;
}

// To the same field, on the other side of it.
void Oppose(Player& leader, Party& first, const CSection& rules) {
    const MapInfo& field = *leader.zone->realm.world.FindMap(rules.Number(u"Map"));
    const std::shared_ptr<Match> match = MissionGetMatch(first);
    match->isFought = true;
    CGuilds& guilds = leader.zone->realm.accounts.guilds;
    match->isWithinGuild = guilds.Find(*leader.party->members.front()) == guilds.Find(*first.members.front());
    MissionSetOut(first, nullptr);
    TravelTo(*first.players.front(), field, field.start)->match = match;
    const std::shared_ptr<Party> second = TravelTo(leader, field, rules.GetSpot(u"RedStart"));
    second->match = match;
    second->team = TEAM_FOES;
}

void Await(Party& party, const CSection& rules, std::shared_ptr<Match> match, u32 seconds, CText notice) {
    SetChoosing(party, false);
    const MapInfo* const field = party.players.front()->zone->realm.world.FindMap(rules.Number(u"Map"));
    for (const Player* const member : party.players)
        if (!PartyIsLeader(*member)) TellPlayer(*member, notice);  // whose own doing it wasn't
    MissionSetOut(party, field, std::move(notice), seconds, std::move(match));
}

// ---- Challenges: in a hall by a guild's name, elsewhere by a leader's ----

struct Received {
    std::weak_ptr<const Match> match;
    std::u16string name;  // of whoever waits for an answer
};
const TState<std::vector<Received>> s_challenges;  // of leaders who were challenged

std::u16string GetNameInBattle(const Player& leader) {
    const Guild* const guild = leader.zone->hall ? leader.zone->realm.accounts.guilds.Find(*leader.account) : nullptr;
    return guild ? guild->name : leader.character;
}

// Null: he has thought again, hasn't waited any longer, or is ignored.
Party* FindChallenger(const Player& leader, const Received& challenge) {
    const std::shared_ptr<const Match> match = challenge.match.lock();
    Party* const other = FindOpponent(leader, [&](const Match& awaited) { return &awaited == match.get(); });
    return other && !leader.account->Ignores(*other->players.front()->account) ? other : nullptr;
}

void ListBattles(CFacts& facts) {
    ListBattle(facts, BATTLE_ID_RATED, BATTLE_RATED);
    ListBattle(facts, BATTLE_ID_UNRATED, BATTLE_UNRATED);
    ListBattle(facts, BATTLE_ID_CHALLENGE, BATTLE_CHALLENGE_MAKE);
    for (u32 battleId = BATTLE_ID_CHALLENGES; const Received& challenge : s_challenges[facts.player]) {
        if (FindChallenger(facts.player, challenge)) ListBattle(facts, battleId, BATTLE_CHALLENGE_TAKE, challenge.name);
        ++battleId;
    }
}

void TakeChallenge(Player& player, const CSection& rules, u32 battleId) {
    const auto& challenges = s_challenges[player];
    const u32 index = battleId - BATTLE_ID_CHALLENGES;
    Party* const challenger = index < challenges.size() ? FindChallenger(player, challenges[index]) : nullptr;
    if (challenger) return Oppose(player, *challenger, rules);
    Refuse(player, TEXT_CHALLENGE_OVER);
    SetChoosing(*player.party, false);
}

void Challenge(Player& player, const CSection& rules, const char16_t* name) {
    constexpr u32 CHALLENGE_WAIT = 60;  // seconds that the other one has for an answer
    Player* rival = nullptr;
    for (const auto& other : player.zone->realm.players.GetAll())
        if (other->agent && other->party != player.party && IsQueueOutpost(*other->zone) && PartyIsLeader(*other) &&
            StrCmpI(GetNameInBattle(*other).c_str(), name) == 0)
            rival = other.get();
    if (!rival || rival->account->Ignores(*player.account)) {
        Refuse(player, rival ? u32{TEXT_BUSY} : TEXT_NOBODY_TO_CHALLENGE);
        return SetChoosing(*player.party, false);
    }
    for (u32 battleId = BATTLE_ID_CHALLENGES; const auto& challenge : s_challenges[player]) {
        if (FindChallenger(player, challenge) == rival->party.get()) return TakeChallenge(player, rules, battleId);
        ++battleId;
    }
    const auto match = std::make_shared<Match>(Match{.type = MATCH_CHALLENGE});
    const std::u16string guildName = GetNameInBattle(player);  // which says nothing to its members
    const std::u16string& ownName = guildName == GetNameInBattle(*rival) ? player.character : guildName;
    s_challenges[*rival].push_back({match, ownName});
    TellPlayer(*rival, {TEXT_CHALLENGED, {{TEXT_STR1, ownName.c_str()}}});
    Await(*player.party, rules, match, CHALLENGE_WAIT, {TEXT_HAS_CHALLENGED, {{TEXT_STR1, name}}});
}

void JoinCup(Player& player, const CSection& rules) {
    const std::shared_ptr<Match> match = CupGetMatch(player);
    if (!match) {
        CupRegister(player);
        return SetChoosing(*player.party, false);
    }
    const auto isHis = [&](const Match& other) { return &other == match.get(); };
    if (Party* const first = FindOpponent(player, isHis)) return Oppose(player, *first, rules);
    match->called = player.account;
    Await(*player.party, rules, match, std::max(rules.Number(u"Wait"), CupGetPatience(player)), TEXT_WAITING_FOR_MATCH);
}

void OnJoin(Player& player, const PartyCmdJoinBattle& wish) {
    const std::vector<const CSection*> fields = player.zone->realm.world.GetSections(u"Battles");
    const bool isChoosing = PartyIsLeader(player) && BattleIsAwaited(*player.party) && !player.isLeaving;
    if (!isChoosing || fields.empty() || !wish.battleId)
        return player.session->Say(PartyMsgRefused{.result = NET_ERR_NO_DISTRICT});
    const CSection& rules = *fields.front();
    if (wish.battleId == BATTLE_ID_CHALLENGE) return Challenge(player, rules, wish.text);
    if (wish.battleId > BATTLE_ID_CHALLENGE) return TakeChallenge(player, rules, wish.battleId);
    if (wish.battleId == BATTLE_OF_CUP) return JoinCup(player, rules);
    const EMatchType type = wish.battleId == BATTLE_ID_RATED ? MATCH_RATED : MATCH_UNRATED;
    const auto isSuch = [=](const Match& match) { return match.type == type && !match.called; };
    if (Party* const first = FindOpponent(player, isSuch)) return Oppose(player, *first, rules);
    Await(*player.party, rules, std::make_shared<Match>(Match{.type = type}), rules.Number(u"Wait"), TEXT_WAITING);
}

// ---- On the field ----

constexpr f32 FLAG_REACH = 230;
constexpr u32 FIRST_MARKER = 2;  // on the map; the first one is where a view opens

struct Flag {
    Coord2f point;
    u32 agentId = 0;
    u32 holder = SIDES;  // nobody
};
struct Battle {
    std::vector<Flag> flags = {};
    Scores scores;
    f64 nextAt = 0;  // when the next round begins, or all go home; 0: as soon as somebody comes
    f64 sliceAt = 0;
    f64 rivalsRunAt = 0;
    bool hadOpponents = false;
    bool isOver = false;
    u32 winner = SIDES;  // then; SIDES: nobody
    std::set<const Account*> rewarded = {};
};
const TState<Battle> s_battles;     // of zones
const TState<Scores> s_lastScores;  // of realms: those who wait can look at them

constexpr u32 MODEL_FLAG = FILE_PROPS + PROP_FLAG;
const Gadget FLAGS[] = {{.modelFileId = MODEL_FLAG, .name = TEXT_FLAGS, .flags = 0},
                        {.modelFileId = MODEL_FLAG, .name = TEXT_FLAGS + 1, .flags = 0}};

void Prepare(CZone& zone) {
    const CSection* const rules = FindRules(zone);
    if (!rules) return;
    zone.starts[TEAM_FOES] = rules->GetSpot(u"RedStart");
    for (u32 i = 0; i < arrsize(FLAGS); ++i) {
        const Coord2f point = rules->Point(u"Flags", 2 * i);
        s_battles[zone].flags.push_back({.point = point, .agentId = GadgetPlace(zone, FLAGS[i], point).id});
    }
}

void ListFlag(CFacts& facts, u32 index) {
    constexpr u32 GREY = 7;
    const CZone& zone = facts.zone;
    const Flag& flag = s_battles[zone].flags[index];
    const u32 color = flag.holder < SIDES ? ScoreGetColor(flag.holder) : GREY;
    CharMsgMarker marker{.marker = FIRST_MARKER + index,
                         .point = {flag.point.x, flag.point.y},
                         .plane = zone.ground.GetPlane(flag.point),
                         .colorId = color,
                         .flags = MAP_MARKER_UNEXPLORED | MAP_MARKER_SHOWN,
                         .iconFileId = FindRules(zone)->Number(u"Sign")};
    CText(TEXT_HOLDERS + flag.holder, {{TEXT_CODED1, CText(TEXT_FLAGS + index).Get()}}).CopyTo(marker.tip);
    facts.Say(marker, CharMsgMarkerGone{.marker = marker.marker});
    facts.SayOf(GadgetMsgEvent{.agentId = flag.agentId, .event = GADGET_EVENT_DYE, .value = color},
                {.agentId = flag.agentId, .event = GADGET_EVENT_DYE});
}

// Its holder keeps it until only others stand there.
void UpdateFlag(CZone& zone, u32 index) {
    Flag& flag = s_battles[zone].flags[index];
    bool isThere[SIDES + 1] = {};
    for (const auto& [id, agent] : zone.agents)
        if (agent.IsAlive() && GetDistance(agent.point, flag.point) < FLAG_REACH)
            isThere[ScoreGetSide(agent.team)] = true;
    if (isThere[SIDE_BLUE] == isThere[SIDE_RED]) return;
    flag.holder = isThere[SIDE_BLUE] ? SIDE_BLUE : SIDE_RED;
}

void Announce(const CZone& zone, const CText& title, const CText& subtitle = {}) {
    constexpr f32 SECONDS = 4;
    MissionMsgLabel label{.codedTitle = {}, .codedSubtitle = {}, .isHeader = 0, .seconds = SECONDS, .color = 0};
    title.CopyTo(label.codedTitle);
    subtitle.CopyTo(label.codedSubtitle);
    zone.Say(label);
}

// ---- People of the realm, when no other party has come ----

// In their order, also those whose connections have broken.
std::vector<std::shared_ptr<Party>> FindTeams(const CZone& zone) {
    std::vector<std::shared_ptr<Party>> teams;
    for (const auto& player : zone.realm.players.GetAll())
        if (player->zone.get() == &zone && player->party->match && !std::ranges::count(teams, player->party))
            teams.push_back(player->party);
    return teams;
}

bool HasOpponents(const CZone& zone) {  // or they are on their way
    const std::vector<std::shared_ptr<Party>> teams = FindTeams(zone);
    const auto isOpponent = [&](const auto& other) { return BattleMeets(*teams.front(), *other->party); };
    return !teams.empty() && std::ranges::any_of(zone.realm.players.GetAll(), isOpponent);
}

// Of all on a side, also of whoever is away with his companions: he comes back into the fight.
std::vector<u32> GetLevels(const CZone& zone, u32 team) {
    std::vector<u32> levels;
    for (const auto& [id, agent] : zone.agents)
        if (agent.team == team && agent.IsCharacter()) levels.push_back(agent.level);
    for (const std::shared_ptr<Party>& party : FindTeams(zone))
        for (const Player* const member : PartyGetMembers(*party))
            if (!member->agent && party->team == team)
                levels.insert(levels.end(), 1 + member->sheet.companions.size(), LooksOfAbsent(*member).level);
    return levels;
}

void CallRivals(CZone& zone, const CSection& rules) {
    const std::vector<u32> levels = GetLevels(zone, TEAM_PLAYERS);
    const u32 sum = std::accumulate(levels.begin(), levels.end(), 0u);
    for (u32 i = 0; !HasOpponents(zone) && GetLevels(zone, TEAM_FOES).size() < levels.size(); ++i) {
        const Person* const rival = rules.Somebody(u"Rivals", i);
        if (!rival) return;
        const auto isHe = [=](const auto& entry) { return entry.second.person == rival; };
        const u32 level = std::max(sum / static_cast<u32>(levels.size()), 1u);  // in the middle
        if (std::ranges::none_of(zone.agents, isHe)) MindsCall(zone, rival->key, level);
    }
}

// Whoever has nobody to fight runs to the nearest flag that isn't his.
void Lead(CZone& zone, Agent& rival) {
    rival.restUntil = zone.now + 1;  // he doesn't stroll
    const Battle& battle = s_battles[zone];
    if (rival.foe || rival.walk.kind || !FightCanAct(rival) || zone.now < battle.rivalsRunAt) return;
    const Flag* goal = nullptr;
    for (const Flag& flag : battle.flags)
        if (flag.holder != SIDE_RED &&
            (!goal || GetDistance(rival.point, flag.point) < GetDistance(rival.point, goal->point)))
            goal = &flag;
    if (!goal || GetDistance(rival.point, goal->point) < FLAG_REACH / 2) return;
    WalkSetSpeed(rival, rival.person->speed);
    WalkTo(rival, goal->point + Coord2f{0, -FLAG_REACH / 4});
}

// ---- Rounds ----

// On his own side, as each round begins and as the fallen rise.
void PlaceAtStart(Agent& agent) {
    const Spot start =
        agent.spawn ? Spot{agent.spawn->route.front(), agent.spawn->facing} : agent.zone->GetStart(agent.team);
    agent.angle = start.facing;
    WalkPlace(agent, WalkFindRoom(*agent.zone, start));
    if (agent.player) agent.player->session->Say(CharMsgControl{.agentId = agent.id});  // his camera turns, too
    FightRaise(agent, 1);
}

void BeginRound(CZone& zone, const CSection& rules) {
    constexpr f32 READING = 4;  // what there is to do, for people; the realm's know it
    Battle& battle = s_battles[zone];
    battle.rivalsRunAt = zone.now + READING;
    CallRivals(zone, rules);
    std::vector<u32> ids;
    for (const auto& [id, agent] : zone.agents)
        if (agent.IsCharacter()) ids.push_back(id);
    for (const u32 id : ids) {
        Agent& agent = *zone.Find(id);
        FightCancel(agent);
        PlaceAtStart(agent);
    }
    for (Player* const player : MembersFindAway(zone)) {
        player->spot = zone.GetStart(player->party->team);  // where he comes back to
        player->health = 1;
        player->diedAt = {};
    }
    for (Flag& flag : battle.flags)
        flag.holder = SIDES;
    ++battle.scores.round;
    battle.scores.roundEnd = zone.now + rules.Real(u"Rounds", 0, 1);
    for (SideScore& side : battle.scores.sides)
        side.points = 0;
    Announce(zone, {TEXT_ROUND_BEGINS, {{TEXT_NUM1, battle.scores.round}}},
             {TEXT_WHAT_TO_DO, {{TEXT_NUM1, static_cast<u32>(battle.scores.goal)}}});
}

void TellVictories(const Player& player) {
    if (const u32 victories = s_victories.Get(player.sheet.notes))
        player.session->Say(CharMsgScores{.scoreCount = 1, .scores = {victories}});
}

// Whoever belongs there when it has been decided, or comes while the others are still there.
void Reward(const CZone& zone, const CSection& rules) {
    Battle& battle = s_battles[zone];
    for (Player* const member : MembersFindAll(zone)) {
        const Party& party = *member->party;
        if (!party.match || !battle.rewarded.insert(member->account).second) continue;
        const bool hasWon = ScoreGetSide(party.team) == battle.winner, isRated = party.match->type == MATCH_RATED;
        MemberGain(*member, [=, &rules](Player& player) {
            if (hasWon) s_victories.Set(player.sheet.notes, {s_victories.Get(player.sheet.notes) + 1});
            TellVictories(player);
            if (isRated) UnlocksWinPoints(player, rules.Number(u"Points", 0, !hasWon));
        });
    }
}

void EndBattle(CZone& zone, const CSection& rules, u32 winner, const CText& why = {}) {
    constexpr f32 FAREWELL = 12;
    Battle& battle = s_battles[zone];
    Announce(zone, TEXT_BATTLE_WON + winner, why);
    s_lastScores[zone.realm] = battle.scores;
    battle.isOver = zone.isAtPeace = true;
    battle.winner = winner;
    for (auto& [id, agent] : zone.agents)
        if (agent.foe || agent.action || agent.errand.target) FightCancel(agent);
    battle.nextAt = zone.now + FAREWELL;
    Reward(zone, rules);
    for (const std::shared_ptr<Party>& party : FindTeams(zone)) {
        const bool hasWon = ScoreGetSide(party->team) == winner;
        MembersTellSurely(zone.realm, *party, hasWon ? TEXT_YOU_WON : winner < SIDES ? TEXT_YOU_LOST : TEXT_DRAW);
        if (party->match->type == MATCH_RATED && !party->match->isWithinGuild && winner < SIDES)
            GuildFight(zone.realm, *party, hasWon);
        if (party->match->called) CupReport(zone.realm, *party, hasWon);
    }
}

void CountRound(CZone& zone, u32 winner) {
    Scores& scores = s_battles[zone].scores;
    if (winner < SIDES) ++scores.sides[winner].rounds;
    scores.roundEnd = 0;
}

// In a tournament somebody has to go on, unless nobody wants to.
bool NeedsWinner(const CZone& zone) {
    constexpr u32 MOST_ROUNDS = 6;
    const auto isOfCup = [](const auto& party) { return party->match && party->match->called; };
    return s_battles[zone].scores.rounds < MOST_ROUNDS && std::ranges::any_of(FindTeams(zone), isOfCup);
}

void EndRound(CZone& zone, const CSection& rules) {
    constexpr f32 PAUSE = 6;
    Battle& battle = s_battles[zone];
    const Scores& scores = battle.scores;
    const SideScore &blue = scores.sides[SIDE_BLUE], &red = scores.sides[SIDE_RED];
    const auto choose = [](auto ofBlue, auto ofRed) {
        return ofBlue > ofRed ? SIDE_BLUE : ofBlue < ofRed ? SIDE_RED : SIDES;
    };
    const u32 winner = choose(static_cast<u32>(blue.points), static_cast<u32>(red.points));  // as they are shown
    CountRound(zone, winner);
    if (scores.round == scores.rounds && blue.rounds == red.rounds && NeedsWinner(zone)) ++battle.scores.rounds;
    const u32 left = scores.rounds - scores.round;
    if (left && std::max(blue.rounds, red.rounds) <= std::min(blue.rounds, red.rounds) + left) {
        Announce(zone, TEXT_ROUND_WON + winner);
        battle.nextAt = zone.now + PAUSE;
    } else {
        EndBattle(zone, rules, choose(blue.rounds, red.rounds));
    }
}

// Whoever is left alone by the other party has won.
bool IsDeserted(CZone& zone, const CSection& rules) {
    Battle& battle = s_battles[zone];
    const bool hasOpponents = HasOpponents(zone);
    battle.hadOpponents |= hasOpponents;
    const std::vector<std::shared_ptr<Party>> teams = FindTeams(zone);
    if (!battle.hadOpponents || hasOpponents || battle.isOver || teams.empty()) return false;
    const u32 winner = ScoreGetSide(teams.front()->team);
    if (battle.scores.roundEnd) CountRound(zone, winner);
    EndBattle(zone, rules, winner, TEXT_OTHERS_LEFT);
    return true;
}

void Fight(CZone& zone, const CSection& rules, f32 seconds) {
    Battle& battle = s_battles[zone];
    bool isWon = false;
    for (u32 i = 0; i < battle.flags.size(); ++i) {
        UpdateFlag(zone, i);
        if (battle.flags[i].holder == SIDES) continue;
        f32& points = battle.scores.sides[battle.flags[i].holder].points;
        points += seconds;
        isWon |= points >= battle.scores.goal;
    }
    if (zone.now >= battle.sliceAt) {
        battle.sliceAt = zone.now + SCORE_SLICE_SECONDS;
        ScoresAddSlice(zone, battle.scores);
    }
    if (isWon || zone.now >= battle.scores.roundEnd) EndRound(zone, rules);
}

void AwaitLeaders(const CZone& zone) {
    for (const auto& party : zone.parties) {
        if (!BattleIsAwaited(*party)) SetChoosing(*party, false);  // whoever did has gone, and another one leads
        const std::shared_ptr<const Match> match = MissionGetMatch(*party);
        if (match && LacksLeader(*party, *match)) MissionSetOut(*party, nullptr);
    }
}

void Pass(CZone& zone, f32 seconds) {
    constexpr f32 RISE_SECONDS = 10;
    AwaitLeaders(zone);
    const CSection* const rules = FindRules(zone);
    Battle& battle = s_battles[zone];
    if (!rules || !battle.nextAt) return;
    for (auto& [id, agent] : zone.agents) {
        if (agent.diedAt && zone.now >= *agent.diedAt + RISE_SECONDS)
            PlaceAtStart(agent);
        else if (!battle.isOver && agent.IsAlive() && agent.spawn && agent.team == TEAM_FOES)
            Lead(zone, agent);
    }
    if (IsDeserted(zone, *rules)) return;
    if (battle.scores.roundEnd) return Fight(zone, *rules, seconds);
    if (battle.isOver) Reward(zone, *rules);
    if (zone.now < battle.nextAt) return;
    if (!battle.isOver) return BeginRound(zone, *rules);
    for (const auto& party : zone.parties)
        TravelBack(PartyGetMembers(*party));
}

void Arrive(Player& player) {
    constexpr f32 INTRODUCTION = 12;  // the client shows both teams for 10 seconds
    TellVictories(player);
    const CSection* const rules = FindRules(*player.zone);
    if (!rules) return;
    CZone& zone = *player.zone;
    Battle& battle = s_battles[zone];
    // No match has sent him, but a client that asked for this very map. It counts for nothing.
    if (!player.party->match) player.party->match = std::make_shared<Match>(Match{.type = MATCH_UNRATED});
    if (battle.nextAt) return;
    battle.nextAt = zone.now + INTRODUCTION;
    battle.scores.rounds = rules->Number(u"Rounds");
    battle.scores.goal = rules->Real(u"Goal");
}

void Hold(CFacts& facts) {
    if (IsQueueOutpost(facts.zone) && !facts.player.isObserver) {
        ListBattles(facts);
        ScoresListHistory(facts, s_lastScores[facts.zone.realm], false);
    }
    if (!FindRules(facts.zone)) return;
    const Battle& battle = s_battles[facts.zone];
    for (u32 i = 0; i < battle.flags.size(); ++i)
        ListFlag(facts, i);
    if (battle.scores.round) ScoresList(facts, battle.scores);
    ScoresListHistory(facts, battle.scores, true);
}

void Fall(Agent& fallen, Agent& slayer) {
    if (FindRules(*fallen.zone) && ScoreGetSide(slayer.team) < SIDES)
        ++s_battles[*fallen.zone].scores.sides[ScoreGetSide(slayer.team)].kills;
}

const CGameModule s_module({GameReceive<OnActivate>(), GameReceive<OnDeactivate>(), GameReceive<OnJoin>()},
                           {.begin = Prepare, .pass = Pass, .arrive = Arrive, .fall = Fall, .hold = Hold});

}  // namespace

u32 BattleGetRivals(const CZone& zone) {
    return FindRules(zone) && !s_battles[zone].hadOpponents && !HasOpponents(zone) ? TEXT_RIVALS : 0;
}

bool BattleHasBegun(const CZone& zone) {
    return s_battles[zone].scores.round || s_battles[zone].isOver;
}

bool BattleHasFlag(const CZone& zone, u32 marker) {
    return marker - FIRST_MARKER < s_battles[zone].flags.size();
}

bool BattleIsAwaited(const Party& party) {
    return party.chooser == party.players.front()->number;
}

bool BattleMeets(const Party& party, const Party& other) {
    return &party != &other && party.match && party.match == other.match;
}
