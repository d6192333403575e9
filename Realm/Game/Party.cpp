#include "Realm/Game/Party.h"

#include <set>

#include "Base/Str.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Party/PartyWire.h"
#include "Realm/Accounts.h"
#include "Realm/Game/Battles.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Cup.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Missions.h"
#include "Text/ConstMission.h"

namespace {

enum EInvitationEnd : u32 { INVITATION_INCOMING = 0, INVITATION_OUTGOING = 1 };

std::size_t GetSize(const Player& player) {
    return 1 + static_cast<std::size_t>(std::ranges::count_if(
                   player.companions, [](const Companion& companion) { return companion.person->IsMember(); }));
}
std::size_t GetSize(const Party& party) {
    std::size_t size = 0;
    for (const Player* const player : party.players)
        size += GetSize(*player);
    return size;
}

std::shared_ptr<Party> FindParty(const CZone& zone, u32 number) {
    const auto found = std::ranges::find_if(zone.parties, [=](const auto& party) { return party->number == number; });
    return found == zone.parties.end() ? nullptr : *found;
}

template <class Record>
void SayToParty(const Party& party, const Record& record) {
    for (const Player* const player : party.players)
        player->session->Say(record);
}

// ---- The board. A request there is an invitation by another name ----

PartyMsgSearchEntry MakeListing(const Party& party) {
    const Agent& leader = *party.players.front()->agent;
    u32 heroes = 0;
    for (const Player* const player : party.players)
        for (const Companion& companion : player->companions)
            heroes += companion.person->hero != 0;
    PartyMsgSearchEntry entry{};
    entry.searchId = entry.sortKey = party.number;
    entry.type = party.listing->type;
    entry.district = 1;
    entry.size = static_cast<u32>(party.players.size()) + heroes;
    entry.secondSize = heroes;
    entry.primaryProfession = leader.build->primary;
    entry.secondaryProfession = leader.build->secondary;
    entry.level = leader.level;
    StrCopy(entry.description, party.listing->description.c_str(), arrsize(entry.description));
    StrCopy(entry.leaderName, leader.player->character.c_str(), arrsize(entry.leaderName));
    return entry;
}

struct Board {  // what a client knows of it
    u32 own = 0;
    std::set<std::pair<u32, EPartySearchRequest>> requests = {};  // by the numbers of the other parties
};
const TState<Board> s_boards;  // of players

// Only what is new, since clients tell their players of each request. They forget all when they hear which entry is
// their own.
void TellOwnListing(const Party& party) {
    Board board{.own = party.listing ? party.number : 0};
    for (const auto& [number, isRequest] : party.invited)
        board.requests.emplace(number, PARTY_SEARCH_REQUEST_TO);
    for (const auto& other : party.players.front()->zone->parties)
        if (other->invited.contains(party.number)) board.requests.emplace(other->number, PARTY_SEARCH_REQUEST_FROM);
    for (const Player* const player : party.players) {
        Board& known = s_boards[*player];
        if (known.own != board.own) {
            player->session->Say(PartyMsgSearchOwn{.searchId = board.own});
            known.requests.clear();
        }
        for (const auto& request : known.requests)
            if (!board.requests.contains(request))
                player->session->Say(
                    PartyMsgSearchRequest{.searchId = request.first, .request = PARTY_SEARCH_REQUEST_NONE});
        for (const auto& request : board.requests)
            if (!known.requests.contains(request))
                player->session->Say(PartyMsgSearchRequest{.searchId = request.first, .request = request.second});
        known = board;
    }
}

// With an entry clients also forget the requests from and to it.
void TellListingGone(const CZone& zone, u32 number) {
    zone.Say(PartyMsgSearchGone{.searchId = number});
    for (const Player* const player : zone.GetPlayers())
        std::erase_if(s_boards[*player].requests, [=](const auto& request) { return request.first == number; });
}

// ---- Members ----

const TState<bool> s_isMissed;  // of players: his party was told that he is gone

void TellAbout(const Player& whom, const Player& player, u32 text) {
    TellPlayer(whom, CText(text, {{TEXT_CODED1, LooksGetName(*player.agent).Get()}}));
}
void TellOthers(const Player& player, u32 text) {
    for (const Player* const member : player.party->players)
        if (member != &player) TellAbout(*member, player, text);
}

PartyMsgPlayer MakeEntry(const Player& player, u32 calledTarget = 0) {
    return {.party = player.party->number,
            .playerNumber = player.number,
            .calledTarget = calledTarget,
            .flags = PARTY_PLAYER_PRESENT | (player.isReady ? PARTY_PLAYER_READY : 0u)};
}

// Who isn't listed counts as one's party all the same.
void TellWhetherHelps(CGameSession& session, const Player& player, const Companion& companion) {
    const bool isMember = session.GetPlayer().party == player.party;
    if (!companion.person->IsMember()) session.Say(CharMsgMember{.agentId = companion.agentId, .isMember = isMember});
}

void ListCompanion(CGameSession& session, const Player& player, const Companion& companion, bool isMember) {
    const u32 party = player.party->number, agentId = companion.agentId;
    const Person& person = *companion.person;
    if (!person.IsMember()) {
        TellWhetherHelps(session, player, companion);
        return session.Say(PartyMsgTeamAgent{.party = party, .agentId = agentId, .isMember = isMember});
    }
    if (person.hero && isMember)
        return session.Say(PartyMsgHero{.party = party,
                                        .agentId = agentId,
                                        .ownerNumber = player.number,
                                        .heroId = person.hero,
                                        .level = person.level});
    if (person.hero) return session.Say(PartyMsgHeroGone{.party = party, .agentId = agentId});
    if (!isMember) return session.Say(PartyMsgHenchmanGone{.party = party, .agentId = agentId});
    PartyMsgHenchman henchman{
        .party = party, .agentId = agentId, .name = {}, .words = {person.build.primary, person.level}};
    StrCopy(henchman.name, person.plainName.c_str(), arrsize(henchman.name));
    session.Say(henchman);
}

void ListMember(CGameSession& session, const Player& player) {
    session.Say(MakeEntry(player));
    for (const Companion& companion : player.companions)
        ListCompanion(session, player, companion, true);
}

// Clients forget those of another party, and of another connection.
void TellInvitations(const Player& player) {
    const Party& party = *player.party;
    for (const auto& [number, isRequest] : party.invited)
        player.session->Say(PartyMsgInvitation{.party = number, .isOutgoing = 1});
    for (const auto& other : player.zone->parties)
        if (other->invited.contains(party.number))
            player.session->Say(PartyMsgInvitation{.party = other->number, .isOutgoing = 0});
}

// Behind those of his party who are here already.
void Appear(Player& player) {
    CZone& zone = *player.zone;
    Party& party = *player.party;
    if (party.players.empty()) {
        party.number = 1;
        while (FindParty(zone, party.number))
            ++party.number;
        zone.parties.push_back(player.party);
    }
    party.players.push_back(&player);
    PartyTellOwn(party);
    for (const Player* const other : zone.GetAudience())
        ListMember(*other->session, player);
    TellInvitations(player);
}

void Vanish(Player& player) {
    CZone& zone = *player.zone;
    Party& party = *player.party;
    for (const Companion& companion : player.companions)
        PartyList(player, companion, false);
    zone.Say(PartyMsgPlayerGone{.party = party.number, .playerNumber = player.number});
    std::erase(party.players, &player);
    if (!party.players.empty()) return PartyTellOwn(party);
    TellListingGone(zone, party.number);
    zone.Say(PartyMsgGone{.party = party.number});
    std::erase(zone.parties, player.party);
    for (const auto& other : zone.parties)
        other->invited.erase(party.number);
    party.invited.clear();
    party.listing = {};
    party.states = {};
}

void Join(Player& player, const std::shared_ptr<Party>& party) {
    Vanish(player);
    std::erase(player.party->members, player.account);
    player.party = party;
    party->members.push_back(player.account);
    Appear(player);
    for (const Player* const other : player.zone->GetPlayers())
        for (const Companion& companion : other->companions)
            TellWhetherHelps(*player.session, *other, companion);
    MissionTellSettingOut(player);  // what the other one was about to do is none of his business any more
}

void GoAlone(Player& player) {
    TellOthers(player, TEXT_LEFT_YOU);
    CompanionsStay(player);
    Join(player, std::make_shared<Party>(Party{.mode = PartyGetChosenMode(player)}));
}

void Merge(const Party& guests, const std::shared_ptr<Party>& host) {
    for (Player* const member : std::vector(guests.players)) {
        Join(*member, host);
        CompanionsDropTwins(*member);
    }
}

// ---- What players ask for ----

bool CanForm(Player& player) {
    const u32 fault = !player.zone->map.isOutpost ? TEXT_ONLY_IN_OUTPOSTS
                      : PartyIsLeader(player)     ? 0
                                                  : u32{TEXT_ONLY_LEADER};
    if (fault) Refuse(player, fault);
    return !fault;
}

bool EndInvitation(Party* from, Party* to) {
    if (!from || !to || !from->invited.erase(to->number)) return false;
    SayToParty(*from, PartyMsgInvitationGone{.party = to->number, .kind = INVITATION_OUTGOING});
    SayToParty(*to, PartyMsgInvitationGone{.party = from->number, .kind = INVITATION_INCOMING});
    TellOwnListing(*from);
    TellOwnListing(*to);
    return true;
}

void OnAccept(Player& player, const PartyCmdAcceptInvitation& wish) {
    if (!CanForm(player)) return;
    const std::shared_ptr<Party> own = player.party, other = FindParty(*player.zone, wish.party);
    const bool isRequest = other && other->invited.contains(own->number) && other->invited[own->number];
    if (!EndInvitation(other.get(), own.get())) return Refuse(player, TEXT_NOT_INVITED);
    if (!PartyHasRoom(*other, GetSize(*own))) return Refuse(player, TEXT_TOO_MANY);
    const std::shared_ptr<Party>&guests = isRequest ? other : own, &host = isRequest ? own : other;
    for (const Player* const guest : guests->players) {
        TellAbout(*guest, *host->players.front(), TEXT_YOU_JOINED);
        for (const Player* const member : host->players)
            TellAbout(*member, *guest, TEXT_JOINED_YOU);
    }
    Merge(*guests, host);
}

// Into the own party, or as a request into that of the other one.
void Invite(Player& player, const Player* guest, bool isRequest = false) {
    if (!CanForm(player)) return;
    if (!guest || guest->party == player.party) return Refuse(player, TEXT_BAD_TARGET);
    Party &own = *player.party, &other = *guest->party;
    if (other.invited.contains(own.number)) return OnAccept(player, {.party = other.number});
    if (other.players.front()->account->Ignores(*player.account)) return Refuse(player, TEXT_BUSY);
    if (!PartyHasRoom(own, 1)) return Refuse(player, TEXT_PARTY_FULL);
    if (!PartyHasRoom(own, GetSize(other))) return Refuse(player, TEXT_TOO_MANY);
    if (!own.invited.emplace(other.number, isRequest).second) return;
    SayToParty(own, PartyMsgInvitation{.party = other.number, .isOutgoing = 1});
    SayToParty(other, PartyMsgInvitation{.party = own.number, .isOutgoing = 0});
    const bool isOnBoard = isRequest || own.listing;  // and their clients speak themselves
    for (const Player* const member : other.players)
        if (!isOnBoard) TellAbout(*member, player, TEXT_INVITES);
    TellOwnListing(own);
    TellOwnListing(other);
}

template <class Value, class Member>
Player* FindPlayer(const std::vector<Player*>& players, const Value& value, Member member) {
    const auto found = std::ranges::find(players, value, member);
    return found == players.end() ? nullptr : *found;
}

void OnInvitePlayer(Player& player, const PartyCmdInvitePlayer& wish) {
    Invite(player, FindPlayer(player.zone->GetPlayers(), wish.playerNumber, &Player::number));
}

void OnInviteName(Player& player, const PartyCmdInviteName& wish) {
    for (const Player* const guest : player.zone->GetPlayers())
        if (StrCmpI(guest->character.c_str(), wish.name) == 0) return Invite(player, guest);
    Refuse(player, TEXT_NOBODY_HERE);
}

void OnInviteAgent(Player& player, const PartyCmdInviteAgent& wish) {
    const Agent* const agent = player.zone->Find(wish.agentId);
    if (!agent || !agent->person || agent->person->role != u"Henchman")
        return Invite(player, agent ? agent->player : nullptr);
    if (CanForm(player)) CompanionHire(player, *agent->person);
}

void OnCancel(Player& player, const PartyCmdCancelInvitation& wish) {
    if (CanForm(player)) EndInvitation(player.party.get(), FindParty(*player.zone, wish.party).get());
}

bool Decline(const Player& player, Party* from) {
    if (!EndInvitation(from, player.party.get())) return false;
    TellAbout(*from->players.front(), player, TEXT_DECLINES);
    return true;
}

void OnDecline(Player& player, const PartyCmdDeclineInvitation& wish) {
    if (CanForm(player)) Decline(player, FindParty(*player.zone, wish.party).get());
}

void OnLeave(Player& player, const PartyCmdLeave&) {
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    if (player.party->players.size() > 1) return GoAlone(player);
    for (const Companion& companion : std::vector(player.companions))
        CompanionDismiss(player, companion.agentId);
}

void OnKickPlayer(Player& player, const PartyCmdKickPlayer& wish) {
    if (!CanForm(player)) return;
    Player* const member = FindPlayer(player.party->players, wish.playerNumber, &Player::number);
    if (!member || member == &player) return Refuse(player, TEXT_BAD_TARGET);
    TellAbout(*member, player, TEXT_REMOVED_YOU);
    GoAlone(*member);
}

void OnKickAgent(Player& player, const PartyCmdKickAgent& wish) {
    if (!CanForm(player)) return;
    for (Player* const member : player.party->players)
        if (CompanionDismiss(*member, wish.agentId)) return;
    Refuse(player, TEXT_BAD_TARGET);
}

void OnMode(Player& player, const PartyCmdMode& wish) {
    constexpr u32 TEXT_HARD_MODE = 62359;
    Party& party = *player.party;
    const bool becomesHard = CanForm(player) && !std::exchange(party.mode, wish.mode != 0) && party.mode;
    PartyTellOwn(party);
    if (!becomesHard) return;
    for (const Player* const member : party.players)
        TellPlayer(*member, TEXT_HARD_MODE);
}

void OnReady(Player& player, const PartyCmdReady& wish) {
    player.isReady = wish.isReady && player.zone->map.isOutpost;
    SayToParty(*player.party, MakeEntry(player));
}

void OnSearchRequest(Player& player, const PartyCmdSearchRequest& wish) {
    const std::shared_ptr<Party> other = FindParty(*player.zone, wish.searchId);
    Invite(player, other && other->listing ? other->players.front() : nullptr, true);
}

void OnSearchDecline(Player& player, const PartyCmdSearchDecline& wish) {
    if (!CanForm(player)) return;
    const std::shared_ptr<Party> other = FindParty(*player.zone, wish.searchId);
    if (!Decline(player, other.get())) EndInvitation(player.party.get(), other.get());
}

void Post(Player& player, Listing listing) {
    constexpr u32 TYPES = 5;
    if (!CanForm(player) || listing.type >= TYPES) return;
    player.party->listing = std::move(listing);
    PartyUpdateListing(*player.party);
    TellOwnListing(*player.party);
}

void OnSearchPost(Player& player, const PartyCmdSearchPost& wish) {
    Post(player, {wish.type, wish.description});
    if (wish.targetId && player.party->listing) OnSearchRequest(player, {.searchId = wish.targetId});
}

void OnSearchType(Player& player, const PartyCmdSearchType& wish) {
    if (player.party->listing) Post(player, {wish.type, player.party->listing->description});
}

void OnSearchRemove(Player& player, const PartyCmdSearchRemove&) {
    if (!CanForm(player) || !std::exchange(player.party->listing, {})) return;
    TellListingGone(*player.zone, player.party->number);
    for (const auto& party : player.zone->parties)
        TellOwnListing(*party);
}

const CGameModule s_module({GameReceive<OnMode>(), GameReceive<OnReady>(), GameReceive<OnSearchPost>(),
                            GameReceive<OnSearchType>(), GameReceive<OnSearchRemove>(), GameReceive<OnSearchRequest>(),
                            GameReceive<OnSearchDecline>(), GameReceive<OnAccept>(), GameReceive<OnInvitePlayer>(),
                            GameReceive<OnInviteName>(), GameReceive<OnInviteAgent>(), GameReceive<OnCancel>(),
                            GameReceive<OnDecline>(), GameReceive<OnLeave>(), GameReceive<OnKickPlayer>(),
                            GameReceive<OnKickAgent>()});

}  // namespace

void PartyTellAll(const Player& player) {
    for (const auto& party : player.zone->parties) {
        for (const Player* const member : party->players)
            ListMember(*player.session, *member);
        if (party->listing) player.session->Say(MakeListing(*party));
    }
}

void PartyTellOwn(const Party& party) {
    const Player& leader = *party.players.front();
    for (const Player* const player : party.players) {
        player->session->Say(PartyMsgOwn{.party = party.number,
                                         .isLeader = player == &leader,
                                         .isActive = BattleIsAwaited(party),
                                         .mode = party.mode,
                                         .entering = MissionIsSettingOut(party)});
        if (MissionIsSettingOut(party)) MissionTellSettingOut(*player);
        CupShowCall(*player);
    }
    PartyUpdateListing(party);
    TellOwnListing(party);
}

void PartyUpdateListing(const Party& party) {
    if (party.listing) party.players.front()->zone->Say(MakeListing(party));
}

void PartyEnter(Player& player) {
    player.isReady = false;
    s_boards[player] = {};
    PartyTellAll(player);
    if (!PartyHasRoom(*player.party, 1)) {  // somebody else has taken his place
        std::erase(player.party->members, player.account);
        player.party = std::make_shared<Party>(Party{.members = {player.account}});
    }
    const Party& party = *player.party;
    const auto getPlace = [&](const Player* member) { return std::ranges::find(party.members, member->account); };
    const auto standsBehind = [&](const Player* member) { return getPlace(member) > getPlace(&player); };
    const std::vector behind(std::ranges::find_if(party.players, standsBehind), party.players.end());
    Appear(player);
    for (Player* const member : behind) {
        Vanish(*member);
        Appear(*member);
    }
    if (std::exchange(s_isMissed[player], false)) TellOthers(player, TEXT_JOINED_YOU);
    CompanionsArrive(player);
}

void PartyExit(Player& player) {
    s_isMissed[player] = !std::ranges::all_of(player.party->players, &Player::isLeaving);
    if (s_isMissed[player]) TellOthers(player, player.isLeaving ? TEXT_LEFT_YOU : TEXT_IS_GONE);
    for (const Player* const other : player.zone->GetPlayers())  // the opponents in a battle
        if (!player.isLeaving && player.party->match && other->party != player.party)
            TellAbout(*other, player, TEXT_IS_GONE);
    CompanionsStay(player);
    Vanish(player);
    CompanionsDepart(player);
}

bool PartyIsLeader(const Player& player) {
    const std::vector<Player*>& players = player.party->players;
    return !players.empty() && players.front() == &player;  // there is none while all are on their way
}

u32 PartyGetChosenMode(const Player& player) {
    return PartyIsLeader(player) ? player.party->mode : 0;
}

Agent* PartyFindOwn(Player& player, u32 agentId) {
    Agent* const agent = player.zone->Find(agentId);
    return agent && agent->GetMaster() == &player ? agent : nullptr;
}

void PartyCallTarget(Player& player, const Agent& target) {
    SayToParty(*player.party, MakeEntry(player, target.id));
    PartyTell(player, CText(TEXT_CALL_ATTACK, {{TEXT_CODED1, LooksGetName(target).Get()}}));
}

void PartyTell(const Player& player, const CText& text) {
    ChatMsgAgent line{
        .commType = COMM_PARTY, .codedText = {}, .codedSender = {}, .agentId = player.agent->id, .noBubble = 1};
    text.CopyTo(line.codedText);
    LooksGetName(*player.agent).CopyTo(line.codedSender);
    SayToParty(*player.party, line);
}

bool PartyHasRoom(const Party& party, std::size_t more) {
    return party.players.empty() || GetSize(party) + more <= ConstMissionGetData(party.players.front()->mapId).maxParty;
}

void PartyList(const Player& player, const Companion& companion, bool isMember) {
    for (const Player* const other : player.zone->GetAudience())
        ListCompanion(*other->session, player, companion, isMember);
    PartyUpdateListing(*player.party);
}
