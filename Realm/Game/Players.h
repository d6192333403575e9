#pragma once
#include <memory>
#include <string>
#include <vector>

#include "Base/GameKey.h"

// Who the account server has let into a map. A player whose connection has broken may come back for a while.

struct Account;
class CGameSession;

struct Player {
    Account* account;
    std::u16string character;  // empty: one is being created
    u32 mapId;
    GameKey key;                      // opens the next connection, once
    CGameSession* session = nullptr;  // null: not here
    u32 goneSince = 0;                // then
};

class CPlayers {
public:
    // An account plays once at a time: who is still there has to leave.
    Player& Admit(Account& account, const std::u16string& character, u32 mapId);
    Player* Find(const Account& account);
    Player* TakeKey(const GameKey& key);  // null: it opens nothing
    void Remove(Player* player);
    void RemoveGone(u32 nowMs);
    const std::vector<std::unique_ptr<Player>>& GetAll() const { return m_players; }

private:
    std::vector<std::unique_ptr<Player>> m_players;
};
