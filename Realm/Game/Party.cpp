/*
 * Keeps track of who belongs together: invitations, requests from the board, joining, leaving,
 * removal, and what clients are told of it. A party has two lists: members holds the accounts,
 * also of those who are away, and players holds those who stand in the zone, in the order of
 * members. The handlers change this state, and Hold then states what is true now as facts. Joining
 * goes through Join, which runs Vanish on the old party and Appear on the new; PartyEnter and
 * PartyExit use the same pair when a player comes to a map or goes.
 */
#include "Realm/Game/Party.h"

#include "Base/Str.h"
#include "Game/Party/PartyWire.h"
#include "Realm/Accounts.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

bool IsHenchman(const Party& party, u32 number) {
    const Person* const person = party.players.front()->zone->realm.world.FindPerson(number);
    return person && !person->hero;  // mercenaries are known only to their account
}

u32 CountHeroes(const Party& party) {
    std::ptrdiff_t count = 0;
    // Counted from the sheets, so the heroes of absent members keep their room too.
    for (const Player* const member : PartyGetMembers(party))
        count += std::ranges::count_if(member->sheet.companions, [&](u32 own) { return !IsHenchman(party, own); });
    return static_cast<u32>(count);
}

u32 GetSizeWithoutHenchmen(const Party& party) {
    return static_cast<u32>(PartyGetMembers(party).size()) + CountHeroes(party);
}

// Not one that has set out, though it stands here until its clients have heard of it.
std::shared_ptr<Party> FindParty(const CZone& zone, u32 number) {
    // One player who stays is enough for the party to be found.
    const auto found = std::ranges::find_if(zone.parties, [=](const auto& party) {
        return party->number == number && !std::ranges::all_of(party->players, &Player::isLeaving);
    });
    return found == zone.parties.end() ? nullptr : *found;
}

// ---- The board. A request there is an invitation by another name ----

PartyMsgSearchEntry MakeListing(const Party& party) {
    const Agent& leader = *party.players.front()->agent;
    PartyMsgSearchEntry entry{};
    // The entry goes by the party's number; that is why FindParty can take a searchId from the
    // client.
    entry.searchId = entry.sortKey = party.number;
    entry.type = party.listing->type;
    entry.district = 1;
    entry.flags = party.mode;
    entry.size = GetSizeWithoutHenchmen(party);
    entry.secondSize = CountHeroes(party);
    entry.primaryProfession = leader.build->primary;
    entry.secondaryProfession = leader.build->secondary;
    entry.level = leader.level;
    StrCopy(entry.description, party.listing->description.c_str(), arrsize(entry.description));
    StrCopy(entry.leaderName, leader.player->character.c_str(), arrsize(entry.leaderName));
    return entry;
}

// ---- Members ----

CText MakeNews(const Player& player, u32 text) {
    return {text, {{TEXT_CODED1, CText(TEXT_LITERAL, {{TEXT_STR1, player.character.c_str()}}).Get()}}};
}
void TellAbout(const Player& whom, const Player& player, u32 text) {
    TellPlayer(whom, MakeNews(player, text));
}
void TellOthers(const Player& player, u32 text) {
    for (const Player* const member : player.party->players)
        if (member != &player) TellAbout(*member, player, text);
}
void TellOpponents(const Player& player, u32 text) {
    for (const Player* const other : player.zone->GetPlayers())
        if (player.party->match && other->party != player.party) TellAbout(*other, player, text);
}

// Who belongs to it, and is still on his way or has lost his connection.
std::vector<Player*> GetAbsent(const Party& party) {
    std::vector<Player*> absent = PartyGetMembers(party);
    std::erase_if(absent, &Player::agent);
    return absent;
}

PartyMsgOwn MakeOwn(const Player& player) {
    const Party& party = *player.party;
    return {.party = party.number,
            .isLeader = PartyIsLeader(player),
            .isActive = party.chooser == party.players.front()->number,
            .mode = party.mode,
            .entering = party.journey.map != nullptr};
}

const TState<u32> s_lastNumber;  // of zones: whoever comes back alone is still invited, under his party's number

// Between the others of his party, as its members stand in it.
void Appear(Player& player) {
    CZone& zone = *player.zone;
    Party& party = *player.party;
    // The first one to stand here brings the party into the zone's list. In a new zone it gets the
    // next number; in the same one it keeps its number and the invitations it has sent.
    if (party.players.empty()) {
        if (party.zone.lock() != player.zone) {
            party.number = ++s_lastNumber[zone];
            party.zone = player.zone;
            party.invited.clear();  // numbers of another map
        }
        zone.parties.push_back(player.party);
    }
    const auto getPlace = [&](const Player* member) { return std::ranges::find(party.members, member->account); };
    // The account has to be in members already, as its index there decides the place. With members
    // A, B, C and players A, C, an arriving B has place 1 and goes in before C.
    party.players.insert(std::ranges::upper_bound(party.players, getPlace(&player), {}, getPlace), &player);
}

void Vanish(Player& player) {
    Party& party = *player.party;
    std::erase(party.players, &player);
    // The rest goes with the last player: the party leaves the zone's list, and listing, journey,
    // chooser and states are reset. Number, zone and invitations stay for Appear to judge.
    if (!party.players.empty()) return;
    std::erase(player.zone->parties, player.party);
    party.listing = {};
    party.journey = {};
    party.chooser = 0;
    party.states = {};
}

void Join(Player& player, const std::shared_ptr<Party>& party) {
    // Vanish has to come first, since it works on player.party, which still names the old one. The
    // account joins members before Appear looks up its place there.
    Vanish(player);
    std::erase(player.party->members, player.account);
    player.party = party;
    party->members.push_back(player.account);
    Appear(player);
}

void GoAlone(Player& player) {
    // The others are told while he still belongs to them; after Join, player.party is a new party.
    // The mode for it is likewise read from the old one.
    TellOthers(player, TEXT_LEFT_YOU);
    PartyTellAbsent(player);
    CompanionsStay(player);
    Join(player, std::make_shared<Party>(Party{.mode = PartyGetChosenMode(player)}));
}

// Whether there is room for both together. Their henchmen don't count, as on the board: they leave for others.
bool FitTogether(const Party& a, const Party& b) {
    // The limit of the first party applies. With a limit of 8, parties of 5 and 3 fit and parties
    // of 5 and 4 don't, however many henchmen they have.
    return GetSizeWithoutHenchmen(a) + GetSizeWithoutHenchmen(b) <= a.GetLimit();
}
void MakeRoom(const Party& guests, const Party& host) {
    // Counted anew before a dismissal, so it ends as soon as both fit. Henchmen of the guests go
    // first, then those of the host, and within a party those of present members before those of
    // absent ones.
    const auto areTooMany = [&] { return guests.CountMembers() + host.CountMembers() > host.GetLimit(); };
    for (const Party* const party : {&guests, &host}) {
        // The companions are copied for the loop, as a dismissal may take one out of the list it
        // would be walking through.
        for (Player* const member : party->players)
            for (const Companion& companion : std::vector(member->companions))
                if (!companion.person->hero && areTooMany()) CompanionDismiss(*member, companion.agentId);
        for (Player* const absent : GetAbsent(*party))
            for (const u32 own : std::vector(absent->sheet.companions))
                if (IsHenchman(*party, own) && areTooMany()) std::erase(absent->sheet.companions, own);
    }
}

void Merge(const Party& guests, const std::shared_ptr<Party>& host) {
    MakeRoom(guests, *host);
    // The absent stand in no list of players, so a new party pointer and an entry in members are
    // enough; Appear finds their place when they come back.
    for (Player* const absent : GetAbsent(guests)) {
        absent->party = host;
        host->members.push_back(absent->account);
    }
    // A copy, because Join takes them out of guests.players by way of Vanish.
    for (Player* const member : std::vector(guests.players)) {
        Join(*member, host);
        CompanionsDropTwins(*member);
    }
}

// ---- What players ask for ----

bool CanForm(Player& player) {
    const u32 fault = player.isLeaving              ? TEXT_NOT_NOW
                      : !player.zone->map.isOutpost ? TEXT_ONLY_IN_OUTPOSTS
                      : PartyIsLeader(player)       ? 0
                                                    : u32{TEXT_ONLY_LEADER};
    if (fault) Refuse(player, fault);
    return !fault;
}

bool EndInvitation(Party* from, const Party* to) {
    return from && to && from->invited.erase(to->number);
}

void OnAccept(Player& player, const PartyCmdAcceptInvitation& wish) {
    if (!CanForm(player)) return;
    // Both parties are held here until the end: Join replaces player.party, and the zone drops its
    // pointer to the guests when the last of them has moved.
    const std::shared_ptr<Party> own = player.party, other = FindParty(*player.zone, wish.party);
    // Read before EndInvitation erases it. The flag turns the direction round: if party 7 asked to
    // join party 3, 7 holds 3 with true, and when 3 accepts, 7 are the guests and 3 the host. With
    // false, the one who accepts is the guest.
    const bool isRequest = other && other->invited.contains(own->number) && other->invited[own->number];
    if (!EndInvitation(other.get(), own.get())) return Refuse(player, TEXT_NOT_INVITED);
    if (!FitTogether(*other, *own)) return Refuse(player, TEXT_TOO_MANY);
    const std::shared_ptr<Party>&guests = isRequest ? other : own, &host = isRequest ? own : other;
    CRealm& realm = player.zone->realm;
    // Told while the parties are still apart; after Merge the host's members would include the
    // guests themselves.
    for (const Player* const guest : PartyGetMembers(*guests)) {
        MemberTellSurely(realm, *guest->account, MakeNews(*host->players.front(), TEXT_YOU_JOINED));
        MembersTellSurely(realm, *host, MakeNews(*guest, TEXT_JOINED_YOU));
    }
    Merge(*guests, host);
}

// Into the own party, or as a request into that of the other one.
void Invite(Player& player, const Player* guest, bool isRequest = false) {
    if (!CanForm(player)) return;
    if (!guest || guest->party == player.party) return Refuse(player, TEXT_BAD_TARGET);
    Party &own = *player.party, &other = *guest->party;
    // Two parties that ask each other are agreed, so the second wish counts as acceptance of the
    // first.
    if (other.invited.contains(own.number)) return OnAccept(player, {.party = other.number});
    if (other.players.front()->account->Ignores(*player.account)) return Refuse(player, TEXT_BUSY);
    if (GetSizeWithoutHenchmen(own) >= own.GetLimit()) return Refuse(player, TEXT_PARTY_FULL);
    if (!FitTogether(own, other)) return Refuse(player, TEXT_TOO_MANY);
    // A repeated wish ends here: the first entry keeps its flag and nobody is told twice.
    if (!own.invited.emplace(other.number, isRequest).second) return;
    const bool isOnBoard = isRequest || own.listing;  // and their clients speak themselves
    for (const Player* const member : other.players)
        if (!isOnBoard) TellAbout(*member, player, TEXT_INVITES);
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
    // Only a henchman is hired. Another agent counts as its player, and one without a player gives
    // null, which Invite refuses.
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

// Open to members who don't lead, so CanForm isn't asked. Whoever is alone already sends his
// companions away instead.
void OnLeave(Player& player, const PartyCmdLeave&) {
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    if (PartyGetMembers(*player.party).size() > 1) return GoAlone(player);
    for (const Companion& companion : std::vector(player.companions))
        CompanionDismiss(player, companion.agentId);
}

void OnKickPlayer(Player& player, const PartyCmdKickPlayer& wish) {
    if (!CanForm(player)) return;
    Party& party = *player.party;
    // An absent member stands in no list of players, so he gets a party of his own without Join;
    // Appear gives it a number when he returns.
    if (Player* const absent = FindPlayer(GetAbsent(party), wish.playerNumber, &Player::number)) {
        // Before his account is struck from members, because PartyGetChosenMode compares it with
        // the first one there.
        const u32 mode = PartyGetChosenMode(*absent);
        std::erase(party.members, absent->account);
        absent->party = std::make_shared<Party>(Party{.members = {absent->account}, .mode = mode});
        MembersTellSurely(player.zone->realm, party, MakeNews(*absent, TEXT_LEFT_YOU));
        return MemberTellSurely(player.zone->realm, *absent->account, MakeNews(player, TEXT_REMOVED_YOU));
    }
    Player* const member = FindPlayer(party.players, wish.playerNumber, &Player::number);
    if (!member || member == &player) return Refuse(player, TEXT_BAD_TARGET);
    TellAbout(*member, player, TEXT_REMOVED_YOU);
    GoAlone(*member);
}

void OnKickAgent(Player& player, const PartyCmdKickAgent& wish) {
    if (!CanForm(player)) return;
    // The agent may belong to a member other than the leader, so those present are tried in turn
    // until one has it.
    for (Player* const member : player.party->players)
        if (CompanionDismiss(*member, wish.agentId)) return;
    Refuse(player, TEXT_BAD_TARGET);
}

void OnMode(Player& player, const PartyCmdMode& wish) {
    constexpr u32 TEXT_HARD_MODE = 62359;
    Party& party = *player.party;
    // The exchange hands back the old mode, and party.mode after it is the new one: 0 to 1 is
    // announced, 1 to 1 and 1 to 0 are not. If CanForm refuses, the mode stays as it was and the
    // answer below repeats it.
    const bool becomesHard = CanForm(player) && !std::exchange(party.mode, wish.mode != 0) && party.mode;
    player.session->Say(MakeOwn(player));  // his client waits for an answer
    if (!becomesHard) return;
    for (const Player* const member : party.players)
        TellPlayer(*member, TEXT_HARD_MODE);
}

void OnReady(Player& player, const PartyCmdReady& wish) {
    player.isReady = wish.isReady && player.zone->map.isOutpost;
}

void OnSearchRequest(Player& player, const PartyCmdSearchRequest& wish) {
    const std::shared_ptr<Party> other = FindParty(*player.zone, wish.searchId);
    Invite(player, other && other->listing ? other->players.front() : nullptr, true);
}

void OnSearchDecline(Player& player, const PartyCmdSearchDecline& wish) {
    if (!CanForm(player)) return;
    const std::shared_ptr<Party> other = FindParty(*player.zone, wish.searchId);
    // The wish covers both directions: first the other's invitation to this party, and if there is
    // none, this party's own to the other.
    if (!Decline(player, other.get())) EndInvitation(player.party.get(), other.get());
}

void Post(Player& player, Listing listing) {
    constexpr u32 TYPES = 5;
    // Types 0 to 4 are accepted; higher ones are dropped without an answer.
    if (!CanForm(player) || listing.type >= TYPES) return;
    player.party->listing = std::move(listing);
}

void OnSearchPost(Player& player, const PartyCmdSearchPost& wish) {
    Post(player, {wish.type, wish.description});
    if (wish.targetId && player.party->listing) OnSearchRequest(player, {.searchId = wish.targetId});
}

void OnSearchType(Player& player, const PartyCmdSearchType& wish) {
    if (player.party->listing) Post(player, {wish.type, player.party->listing->description});
}

void OnSearchRemove(Player& player, const PartyCmdSearchRemove&) {
    if (CanForm(player)) player.party->listing = {};
}

// ---- What everybody knows of it ----

void ListCompanion(CFacts& facts, const Party& party, const Player& player, const Companion& companion) {
    const u32 agentId = companion.agentId;
    const Person& person = *companion.person;
    if (!person.IsMember()) {  // who isn't listed counts as one's party all the same
        facts.SayOf(CharMsgMember{.agentId = agentId, .isMember = facts.player.party.get() == &party},
                    {.agentId = agentId});
        facts.Say(PartyMsgTeamAgent{.party = party.number, .agentId = agentId, .isMember = 1},
                  PartyMsgTeamAgent{.party = party.number, .agentId = agentId, .isMember = 0});
    } else if (person.hero) {
        facts.Say(PartyMsgHero{.party = party.number,
                               .agentId = agentId,
                               .ownerNumber = player.number,
                               .heroId = person.hero,
                               .level = person.level},
                  PartyMsgHeroGone{.party = party.number, .agentId = agentId});
    } else {
        PartyMsgHenchman henchman{
            .party = party.number, .agentId = agentId, .name = {}, .words = {person.build.primary, person.level}};
        StrCopy(henchman.name, person.plainName.c_str(), arrsize(henchman.name));
        facts.Say(henchman, PartyMsgHenchmanGone{.party = party.number, .agentId = agentId});
    }
}

void ListMembers(CFacts& facts, const Party& party) {
    u32 place = 0;
    const auto list = [&](const Player& member, u32 calledTarget, u32 flags) {
        facts.SayNext(
            &place,
            PartyMsgPlayer{
                .party = party.number, .playerNumber = member.number, .calledTarget = calledTarget, .flags = flags},
            PartyMsgPlayerGone{.party = party.number, .playerNumber = member.number});
    };
    // A copy, so turning it round leaves the party's order alone. With A away and B and C present,
    // B leads here, and the list reads B, C, A.
    std::vector<Player*> members = PartyGetMembers(party);
    u32 awaited = 0;  // companions of those who are away
    for (const Player* const member : members)
        if (!member->agent) awaited += static_cast<u32>(member->sheet.companions.size());
    // The companions of absent members have no agents to list, so their number is said instead:
    // two absent players with 3 and 2 make 5.
    facts.Say(PartyMsgExtraSize{.party = party.number, .count = awaited}, PartyMsgGone{.party = party.number});
    // The first one leads. All others keep their places while somebody is away.
    std::ranges::rotate(members, std::ranges::find(members, party.players.front()));
    for (const Player* const member : members) {
        if (!member->agent) {
            facts.Say(LooksOfAbsent(*member), CharMsgPlayerGone{.player = member->number});
            list(*member, 0, 0);
            continue;
        }
        const u32 called = MemberGetCalled(*member);
        // A called target that can't be found as a foe is listed as 0.
        list(*member, FightFindFoe(*member->agent, called) ? called : 0,
             PARTY_PLAYER_PRESENT | (member->isReady ? PARTY_PLAYER_READY : 0u));
        for (const Companion& companion : member->companions)
            ListCompanion(facts, party, *member, companion);
    }
}

// Clients forget invitations when they belong to another party, and requests when they hear which entry on the board
// is their own, or that the other one is gone. Then they are told again.
void ListInvitations(CFacts& facts, const Party& own) {
    constexpr u32 INCOMING = 0, OUTGOING = 1, OWN = 2, LISTED = 4;
    const u32 ownEntry = own.listing ? own.number : 0;
    if (ownEntry) facts.Say(PartyMsgSearchOwn{.searchId = ownEntry}, PartyMsgSearchOwn{.searchId = 0});
    const auto list = [&](const Party& other, u32 direction) {
        // The own number is in the first message but not in the third. For own party 5 the value
        // is 11 going out and 10 coming in, so it differs once the player belongs to another
        // party, while the third carries the bare direction.
        facts.Say(PartyMsgInvitation{.party = other.number, .isOutgoing = direction + OWN * own.number},
                  PartyMsgInvitationGone{.party = other.number, .kind = direction},
                  PartyMsgInvitation{.party = other.number, .isOutgoing = direction});
        const u32 request = direction == OUTGOING ? PARTY_SEARCH_REQUEST_TO : PARTY_SEARCH_REQUEST_FROM;
        // The same here: own entry 5 and other party 3 give 327683, and LISTED changes the value
        // when the other's entry appears or goes.
        facts.SayAnew(PartyMsgSearchRequest{.searchId = other.number + (ownEntry << 16),
                                            .request = request + (other.listing ? LISTED : 0)},
                      PartyMsgSearchRequest{.searchId = other.number, .request = PARTY_SEARCH_REQUEST_NONE},
                      PartyMsgSearchRequest{.searchId = other.number, .request = request});
    };
    for (const auto& other : facts.zone.parties) {
        if (own.invited.contains(other->number)) list(*other, OUTGOING);
        if (other->invited.contains(own.number)) list(*other, INCOMING);
    }
}

void Part(Player& player) {
    // The others heard of him as gone when PartyExit marked him as missed; now they hear that he
    // has left.
    if (player.isMissed) TellOthers(player, TEXT_LEFT_YOU);
}

void Hold(CFacts& facts) {
    for (const auto& party : facts.zone.parties) {
        ListMembers(facts, *party);
        if (party->listing) facts.Say(MakeListing(*party), PartyMsgSearchGone{.searchId = party->number});
    }
    // An observer has no party standing here, so nothing follows about an own one.
    if (facts.player.isObserver) return (void)facts.Say(PartyMsgDataReady{}, PartyMsgDataReady{});
    facts.Say(MakeOwn(facts.player), PartyMsgOwn{});
    ListInvitations(facts, *facts.player.party);
}

const CGameModule s_module({GameReceive<OnMode>(), GameReceive<OnReady>(), GameReceive<OnSearchPost>(),
                            GameReceive<OnSearchType>(), GameReceive<OnSearchRemove>(), GameReceive<OnSearchRequest>(),
                            GameReceive<OnSearchDecline>(), GameReceive<OnAccept>(), GameReceive<OnInvitePlayer>(),
                            GameReceive<OnInviteName>(), GameReceive<OnInviteAgent>(), GameReceive<OnCancel>(),
                            GameReceive<OnDecline>(), GameReceive<OnLeave>(), GameReceive<OnKickPlayer>(),
                            GameReceive<OnKickAgent>()},
                           {.part = Part, .hold = Hold});

}  // namespace

void PartyEnter(Player& player) {
    player.isReady = false;
    Appear(player);
    // Cleared as it is read, so a return is announced once.
    if (std::exchange(player.isMissed, false)) {
        TellOthers(player, TEXT_IS_BACK);
        TellOpponents(player, TEXT_IS_BACK);
    }
    CompanionsArrive(player);
}

void PartyExit(Player& player) {
    // Two ways out: a player who goes without having set out is missed and may come back; one who
    // is travelling isn't.
    player.isMissed = !player.isLeaving;
    if (player.isMissed) {
        TellOthers(player, TEXT_IS_GONE);
        TellOpponents(player, TEXT_IS_GONE);
    } else if (!std::ranges::all_of(player.party->players, &Player::isLeaving)) {
        // Reached if somebody stays behind. When the whole party is leaving there is nobody to
        // tell.
        TellOthers(player, TEXT_LEFT_YOU);
    }
    CompanionsStay(player);
    Vanish(player);
    CompanionsDepart(player);
}

void PartyTellAbsent(const Player& leaver) {
    // Works while the leaver still belongs to the party, so GoAlone calls it before Join.
    for (const Player* const absent : GetAbsent(*leaver.party))
        MemberTellSurely(leaver.zone->realm, *absent->account, MakeNews(leaver, TEXT_LEFT_YOU));
}

bool PartyIsLeader(const Player& player) {
    const std::vector<Player*>& players = player.party->players;
    return !players.empty() && players.front() == &player;  // there is none while all are on their way
}

// A party's mode goes with whoever leads it or is first among its members; another member who goes
// alone starts with 0.
u32 PartyGetChosenMode(const Player& player) {
    const bool isFirst = player.party->members.front() == player.account;  // also while he is away
    return isFirst || PartyIsLeader(player) ? player.party->mode : 0;
}
