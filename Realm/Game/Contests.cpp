#include "Realm/Game/Contests.h"

#include <numeric>

#include "Base/Str.h"
#include "Game/Mission/MissionWire.h"
#include "Realm/Game/Cup.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

// Who is better than the others: the ladder of the guilds, and tournaments.

namespace {

// ---- The ladder ----

constexpr u32 FEAT_LADDER = 0;  // of Source/Text/ConstFeat.cpp

enum ECycle : u32 { THIS_SEASON, LAST_SEASON, ALL_SEASONS, CYCLES };
constexpr std::size_t LADDER_LENGTH = 50;

std::vector<LadderEntry> GetLadder(const CRealm& realm, u32 cycle) {
    std::vector<LadderEntry> ladder;
    if (cycle != LAST_SEASON)
        for (const auto& [index, guild] : realm.accounts.guilds.all) {
            if (guild.members.empty()) continue;
            LadderEntry& entry = ladder.emplace_back(LadderEntry{guild.name, guild.rating, {}});
            for (const Membership& member : guild.members)
                if (member.rank >= GUILD_RANK_MEMBER) entry.members.push_back(member.name);
        }
    if (cycle != THIS_SEASON) std::ranges::copy(realm.world.lastLadder, std::back_inserter(ladder));
    std::ranges::stable_sort(ladder, std::greater(), &LadderEntry::rating);
    for (auto entry = ladder.begin(); entry != ladder.end(); ++entry)  // each guild by its best season
        ladder.erase(std::remove_if(entry + 1, ladder.end(),
                                    [&](const LadderEntry& other) { return other.name == entry->name; }),
                     ladder.end());
    if (ladder.size() > LADDER_LENGTH) ladder.resize(LADDER_LENGTH);
    return ladder;
}

void OnFeatList(Player& player, const MissionCmdFeatList& wish) {
    if (wish.type != FEAT_LADDER || wish.cycle >= CYCLES) return Refuse(player, TEXT_NOT_IN_THIS_REALM);
    CGameSession& session = *player.session;
    session.Say(MissionMsgFeats{.type = wish.type, .cycle = wish.cycle, .step = MISSION_TABLE_BEGIN});
    for (const LadderEntry& entry : GetLadder(player.zone->realm, wish.cycle)) {
        MissionMsgFeat feat{};
        feat.type = wish.type;
        feat.cycle = wish.cycle;
        feat.value = entry.rating;
        CText(TEXT_LITERAL, {{TEXT_STR1, entry.name.c_str()}}).CopyTo(feat.codedName);
        for (const std::u16string& member : entry.members)
            if (feat.memberCount < arrsize(feat.members))
                StrCopy(feat.members[feat.memberCount++], member.c_str(), arrsize(feat.members[0]));
        session.Say(feat);
    }
    session.Say(MissionMsgFeats{.type = wish.type, .cycle = wish.cycle, .step = MISSION_TABLE_END});
}

// ---- Tournaments ----

constexpr u32 VERSION = 1;  // of results that don't change any more

// The parties as they are listed: who has won most is first.
std::vector<i32> GetPlaces(const std::vector<Tournament::Party>& parties) {
    std::vector<i32> places(parties.size());
    std::iota(places.begin(), places.end(), 0);
    std::ranges::stable_sort(places, std::greater(), [&](i32 party) { return parties[party].won; });
    return places;
}

void OnTournamentParties(Player& player, const MissionCmdTournamentParties& wish) {
    const std::vector<Tournament>& tournaments = player.zone->realm.world.tournaments;
    const auto tournament = std::ranges::find(tournaments, wish.tournamentId, &Tournament::number);
    if (tournament == tournaments.end() || wish.instance != CUP_INSTANCE) return;  // he asks every few seconds
    const Cup* const cup = CupFind(player.zone->realm, wish.tournamentId);
    const u32 version = cup ? cup->version : VERSION;
    MissionMsgTournamentParties parties{
        .tournamentId = wish.tournamentId, .instance = CUP_INSTANCE, .version = version, .step = MISSION_TABLE_BEGIN};
    if (wish.version != version) {
        player.session->Say(parties);
        const std::vector<Tournament::Party>& all = (cup ? cup->tournament : *tournament).parties;
        const std::vector<i32> places = GetPlaces(all);
        u32 place = 0;
        for (const i32 index : places) {
            const Tournament::Party& party = all[index];
            constexpr u32 THOUSAND = 1000;
            MissionMsgTournamentParty told{};
            told.tournamentId = wish.tournamentId;
            told.instance = CUP_INSTANCE;
            const auto opponent = std::ranges::find(places, party.opponent);
            told.opponent = opponent == places.end() ? -1 : static_cast<i32>(opponent - places.begin());
            const u32 scores[] = {
                party.won, party.lost, party.drawn, 0, party.points % THOUSAND, party.points / THOUSAND};
            std::ranges::copy(scores, told.scores[0]);
            told.place = ++place;
            told.isCategory1 = party.isStillIn;
            told.status = party.status;
            StrCopy(told.name, party.name.c_str(), arrsize(told.name));
            StrCopy(told.tag, party.tag.c_str(), arrsize(told.tag));
            player.session->Say(told);
        }
    }
    parties.step = MISSION_TABLE_END;
    player.session->Say(parties);
}

const CGameModule s_module({GameReceiveFromAll<OnFeatList>(), GameReceiveFromAll<OnTournamentParties>()},
                           {.arrive = ContestsTell});

// ---- The herald, who tells of them ----

template <ECharWindow window>
void Show(Player& player, const Person&) {
    player.session->Say(CharMsgWindow{.window = window, .agentId = player.talk.partner, .words = {FEAT_LADDER}});
}
bool IsHerald(const Player&, const Person& person) {
    return person.role == u"Herald";
}
const CTalkAnswer s_ladder({TEXT_CHOICE_LADDER, Show<CHAR_WINDOW_FEATS>, IsHerald});
const CTalkAnswer s_tournaments({TEXT_CHOICE_TOURNAMENTS, Show<CHAR_WINDOW_TOURNAMENT>, IsHerald});

}  // namespace

void ContestsTell(Player& player) {
    player.session->Say(MissionMsgTournamentTable{.step = MISSION_TABLE_BEGIN});
    for (const Tournament& plan : player.zone->realm.world.tournaments) {
        const Cup* const cup = CupFind(player.zone->realm, plan.number);
        const Tournament& tournament = cup ? cup->tournament : plan;
        if (plan.every && !cup) continue;
        player.session->Say(
            MissionMsgTournament{.words = {tournament.number, tournament.type, tournament.texts, tournament.texts + 1,
                                           tournament.start, tournament.end, cup ? cup->nextTime : 0, tournament.rounds,
                                           0, cup ? cup->round : tournament.rounds, CUP_INSTANCE, tournament.teamSize,
                                           tournament.minutes, static_cast<u32>(tournament.parties.size()),
                                           tournament.tickets, 0, cup ? cup->period : u32{CUP_OVER}}});
    }
    player.session->Say(MissionMsgTournamentTable{.step = MISSION_TABLE_END});
}
