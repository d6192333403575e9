#pragma once
#include <memory>
#include <string>
#include <vector>

#include "Base/GameKey.h"
#include "Realm/Game/Sheet.h"
#include "Realm/Game/State.h"
#include "Realm/Game/Texts.h"
#include "Text/ConstMission.h"

// Who the account server has let into a map. A player whose connection has broken may come back for a while.

struct Account;
struct Agent;
struct MapInfo;
struct Party;
struct Player;
struct Trade;
class CGameSession;
class CZone;

constexpr u32 TEAM_PLAYERS = 0x79616C70;  // "play"
constexpr u32 TEAM_FOES = 0x73656F66;     // "foes"

// For which one or two parties go to a battlefield. It begins when one of them waits for it, and ends with the last.
enum EMatchType : u32 { MATCH_RATED, MATCH_UNRATED, MATCH_CHALLENGE };
struct Match {
    EMatchType type = MATCH_RATED;
    const Account* called = nullptr;  // of those who wait the leader whom the tournament has called; null: none has
    bool isFought = false;            // they are on the field, or on their way there
    bool isWithinGuild = false;       // two of its teams, who could raise its rating as they like
};

struct Listing {  // on the board of the party search, under the party's number
    u32 type;
    std::u16string description;
};

struct Journey {                   // that a party is about to make together
    const MapInfo* map = nullptr;  // null: it stays
    f64 at = 0;                    // of its zone's time
    CText notice = {};
    std::shared_ptr<Match> match = {};
};

// Who goes together. It lasts as long as somebody belongs to it, though he may be on his way or without a connection;
// those who travel are a new one from then on. What hangs on it ends with it. A place in it is taken until its owner
// leaves, is put out, or doesn't come back in time.
struct Party {
    u32 CountMembers() const;  // with heroes and henchmen, at least 1
    u32 GetLimit() const;      // of its map, for all of these
    bool HasRoom() const { return CountMembers() < GetLimit(); }

    std::vector<const Account*> members = {};  // the leader first
    u32 mode = 0;                              // 1: with stronger foes
    u32 foes = 0;                              // whom it has chosen to meet on its mission
    u32 team = TEAM_PLAYERS;
    std::shared_ptr<Match> match = {};  // null: it is in no battle

    // While somebody is there
    u32 number = 0;                        // on its map,
    std::weak_ptr<const CZone> zone = {};  // which may have begun anew before the last one arrives
    std::vector<Player*> players = {};     // the leader first
    std::optional<Listing> listing = {};
    std::map<u32, bool> invited = {};  // numbers of other parties; true: this one asks to join them
    Journey journey = {};
    u32 chooser = 0;  // the number of the leader who chooses a battle; 0: nobody does
    CStates states = {};
};
// All who belong to it, the leader first: also those who are on their way or have lost their connection. Nobody, as
// long as none of them has stood in its map.
std::vector<Player*> PartyGetMembers(const Party& party);

// With somebody, until they part. The next one is another.
struct Talk {
    u32 partner = 0;  // agent id, 0 none
    CStates states = {};
};

struct Companion {  // a hero, a henchman, or somebody else who goes with him
    const Person* person;
    u32 agentId;
};

// What the character wears that is being created.
struct Creation {
    u32 chapter = 0;     // 0: a PvP character
    u32 profession = 0;  // 0: none yet
    u32 colors[9] = {};  // dyes, by equipment slot
};

struct Player {
    Account* account;
    std::u16string character;  // empty: one is being created
    u32 mapId;
    u32 number;                       // by which clients know him
    GameKey key;                      // opens the next connection, once
    CGameSession* session = nullptr;  // null: not here
    u32 goneSince = 0;                // then
    bool isMissed = false;            // his party was told that he is gone for now
    Creation creation = {};

    std::shared_ptr<Party> party;  // never null
    bool isObserver = false;       // watches the map, and isn't in it
    u32 home = MISSIONS;           // the map that he then comes back to
    u32 homeHall = 0;
    u32 town = MISSIONS;               // from which he came to a hall
    std::shared_ptr<CZone> zone = {};  // which lasts as long as it has players
    std::optional<Spot> spot = {};     // where he will stand; none: at the start of the map
    f32 health = 1;                    // how much of it he will have
    std::optional<f64> diedAt = {};    // of his zone's time: he has fallen, and will still lie there
    u32 heart = 100;                   // as an agent's
    u32 hall = 0;                      // the guild whose hall that is

    // While he is connected
    bool hasSheet = false;
    Sheet sheet = {};        // else only his companions, whose places stay taken, too
    Agent* agent = nullptr;  // once he has loaded the map
    Talk talk = {};
    std::vector<ItemPtr> goods = {};      // samples of what he has been offered
    u32 toolId = 0, salvagedId = 0;       // the items of a salvage that he has yet to confirm
    u32 upgradedId = 0, componentId = 0;  // the same of an upgrade
    u32 newSkill = 0;                     // that he may put on his bar
    std::vector<Companion> companions = {};
    std::optional<Coord2f> flag = {};     // where they are to go
    u32 shown[ITEM_EQUIP_SLOTS] = {};     // the items that everybody sees him wear
    u32 titlePoints[PLAYER_TITLES] = {};  // as he knows them
    bool isReady = false;                 // as he tells his party
    bool isLeaving = false;
    std::shared_ptr<Trade> trade = {};  // which he shares with his partner
    u32 guild = 0;                      // as his client knows it
    CStates states = {};
};

class CPlayers {
public:
    // An account plays once at a time. Who travels stays where he is until he arrives.
    Player& Admit(Account& account, const std::u16string& character, u32 mapId);
    Player& AdmitHome(const Player& observer);
    Player& Redirect(Player& absent, u32 mapId);  // to where he comes when he comes back
    Player* Arrive(const GameKey& key);           // null: it opens nothing
    Player* Find(const Account& account);         // where he is, or goes; null: he doesn't play
    void Remove(const Account& account);
    void RemoveGone();
    bool Keep(Player& player);  // his sheet with his account; true: something has changed
    bool AreOnMission() const;  // some of them, or they may come back to one: it would end with the realm
    const std::vector<std::unique_ptr<Player>>& GetAll() const { return m_players; }

private:
    u32 FindFreeNumber() const;
    void RemoveOthers(const Account& account, const Player* kept, u32 reason);
    template <class Condition>
    void EraseIf(const Condition& condition);

    std::vector<std::unique_ptr<Player>> m_players;
};
