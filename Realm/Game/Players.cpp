/*
 * Keeps the records of those who play, and the member lists of their parties in step with them.
 * Admit appends a record with a new key; Arrive finds it by that key and drops the account's other
 * records. So a traveller can have two for a while, the newer one further back in the list.
 * Records are erased through EraseIf alone, which runs the part hook before it takes the account
 * out of its party.
 */
#include "Realm/Game/Players.h"

#include <algorithm>

#include "Base/ExeTime.h"
#include "Net/NetConst.h"
#include "Realm/Game/Zone.h"
#include "Realm/Realm.h"

constexpr u32 KEEP_MS = 10 * 60 * 1000;

// Counts the companions in the sheet, not the agents. Two members with 3 and 2 of them make (1 +
// 3) + (1 + 2) = 7. Without a zone there are no members, and the 0 becomes 1.
u32 Party::CountMembers() const {
    std::size_t count = 0;
    for (const Player* const member : PartyGetMembers(*this))
        count += 1 + member->sheet.companions.size();
    return std::max(static_cast<u32>(count), 1u);
}

// Needs somebody in players, for front() of an empty vector is undefined.
u32 Party::GetLimit() const {
    return ConstMissionGetData(players.front()->mapId).maxParty;
}

std::vector<Player*> PartyGetMembers(const Party& party) {
    const std::shared_ptr<const CZone> zone = party.zone.lock();
    if (!zone) return {};
    std::vector<Player*> members;
    for (const Account* const account : party.members) {
        const auto present = std::ranges::find(party.players, account, &Player::account);
        // Who stands here is taken from players first, since Find would give a traveller's newer
        // record, which has another party.
        Player* const member = present != party.players.end() ? *present : zone->realm.players.Find(*account);
        if (member && member->party.get() == &party) members.push_back(member);
    }
    return members;
}

Player& CPlayers::Admit(Account& account, const std::u16string& character, u32 mapId) {
    // Only records without a session go now. One that is still connected stays until Arrive
    // removes it.
    EraseIf([&](const Player& p) { return p.account == &account && !p.session; });
    return *m_players.emplace_back(new Player{.account = &account,
                                              .character = character,
                                              .mapId = mapId,
                                              .number = FindFreeNumber(),
                                              .key = MakeKey(),
                                              .goneSince = ExeTimeGetMs(),
                                              .party = std::make_shared<Party>(Party{.members = {&account}})});
}

// The lowest number from 1 that no record has: with 1, 2 and 4 taken it is 3.
u32 CPlayers::FindFreeNumber() const {
    u32 number = 1;
    while (std::ranges::any_of(m_players, [&](const auto& other) { return other->number == number; }))
        ++number;
    return number;
}

Player& CPlayers::AdmitHome(const Player& observer) {
    // Copied before the call, as Admit erases the observer's own record if it has no session. The
    // name is copied for the same reason.
    const u32 hall = observer.homeHall, town = observer.town, mode = observer.party->mode;
    Player& player = Admit(*observer.account, std::u16string(observer.character), observer.home);
    player.hall = hall;
    player.town = town;
    player.party->mode = mode;
    return player;
}

// His key stays valid: his client may be on its way with it.
Player& CPlayers::Redirect(Player& absent, u32 mapId) {
    const std::shared_ptr<Party> left = absent.party;
    if (!left->match) std::erase(left->members, absent.account);
    // Overwritten in place, so pointers to the record stay good. What isn't named here falls back
    // to its default, the zone and the sheet among them. As goneSince is carried over, his time to
    // come back doesn't start anew.
    return absent = Player{.account = absent.account,
                           .character = absent.character,
                           .mapId = mapId,
                           .number = absent.number,
                           .key = absent.key,
                           .goneSince = absent.goneSince,
                           .isMissed = absent.isMissed,
                           .party = std::make_shared<Party>(Party{.members = {absent.account}})};
}

Player* CPlayers::Arrive(const GameKey& key) {
    const auto found = std::ranges::find_if(m_players, [&](const auto& p) { return p->key == key; });
    if (key.IsNone() || found == m_players.end()) return nullptr;
    Player* const player = found->get();
    // Spent here, so that the same key doesn't bring a second connection to this record.
    player->key = {};
    if (player->session) player->session->Leave(RESULT_IN_USE);
    // Erasing moves the pointers in the list, not the players, so player stays good while found
    // doesn't.
    RemoveOthers(*player->account, player, RESULT_IN_USE);
    return player;
}

Player* CPlayers::Find(const Account& account) {
    const auto isHis = [&](const auto& p) { return p->account == &account; };
    // Searched from the back, because Admit appends: a traveller is found where he goes, not where
    // he still stands.
    const auto found = std::find_if(m_players.rbegin(), m_players.rend(), isHis);
    return found == m_players.rend() ? nullptr : found->get();
}

void CPlayers::Remove(const Account& account) {
    RemoveOthers(account, nullptr, NET_SUCCESS);
}

void CPlayers::RemoveOthers(const Account& account, const Player* kept, u32 reason) {
    EraseIf([&](Player& p) {
        if (p.account != &account || &p == kept) return false;
        p.isLeaving = true;
        if (p.session) p.session->Leave(reason);
        return true;
    });
}

void CPlayers::RemoveGone() {
    const u32 now = ExeTimeGetMs();
    // Unsigned subtraction survives the wrap of the clock: gone at 0xFFFFFF00 and now 0x100 makes
    // 512 ms.
    EraseIf([now](const Player& p) { return !p.session && now - p.goneSince > KEEP_MS; });
}

// Whoever plays no more, or plays on without his party, belongs to it no more. Only a match goes by those who have
// begun it.
template <class Condition>
void CPlayers::EraseIf(const Condition& condition) {
    std::erase_if(m_players, [&](const auto& player) {
        if (!condition(*player)) return false;
        GameCall(&GameHooks::part, *player);
        // The erasing algorithm moves pointers forward as it goes, so places in the list may be
        // null meanwhile. Another record of the same account in the same party keeps his
        // membership.
        const auto isAlsoHe = [&](const auto& other) {
            return other && other != player && other->account == player->account && other->party == player->party;
        };
        Party& party = *player->party;
        if (!party.match && std::ranges::none_of(m_players, isAlsoHe)) std::erase(party.members, player->account);
        return true;
    });
}

bool CPlayers::AreOnMission() const {
    return std::ranges::any_of(m_players,
                               [](const auto& p) { return p->zone && !p->zone->map.isOutpost && !p->isObserver; });
}

bool CPlayers::Keep(Player& player) {
    Character* const character = player.account->Find(player.character.c_str());
    // Without a sheet loaded there is nothing to keep, and the test stops an empty one from
    // replacing what the account has.
    return character && player.hasSheet && SheetKeep(player.sheet, player.account, character);
}
