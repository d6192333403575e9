#include "Realm/Game/Players.h"

#include <algorithm>

#include "Base/ExeTime.h"
#include "Realm/Accounts.h"
#include "Realm/Game/GameSession.h"

constexpr u32 KEEP_MS = 10 * 60 * 1000;

Player& CPlayers::Admit(Account& account, const std::u16string& character, u32 mapId) {
    Remove(Find(account));
    const auto& player = m_players.emplace_back(std::make_unique<Player>());
    *player = {&account, character, mapId, MakeKey(), nullptr, ExeTimeGetMs()};
    return *player;
}

Player* CPlayers::Find(const Account& account) {
    const auto found = std::ranges::find_if(m_players, [&](const auto& p) { return p->account == &account; });
    return found == m_players.end() ? nullptr : found->get();
}

Player* CPlayers::TakeKey(const GameKey& key) {
    const auto found = std::ranges::find_if(m_players, [&](const auto& p) { return p->key == key; });
    if (key.IsNone() || found == m_players.end()) return nullptr;
    (*found)->key = {};
    return found->get();
}

void CPlayers::Remove(Player* player) {
    if (!player) return;
    if (player->session) player->session->Leave();
    std::erase_if(m_players, [player](const auto& other) { return other.get() == player; });
}

void CPlayers::RemoveGone(u32 nowMs) {
    std::erase_if(m_players, [nowMs](const auto& p) { return !p->session && nowMs - p->goneSince > KEEP_MS; });
}
