#pragma once
#include <map>
#include <string>
#include <vector>

#include "Base/GameKey.h"
#include "Base/Profile.h"
#include "Game/Guild/GuildConstWire.h"

// Guilds, which are kept in the file of the accounts. An account belongs to one at most, with all its characters.
// Dates are compact ones (Base/OsTime.h).

struct Account;
class CAccounts;

struct Membership {  // or the invitation to one
    Account* account;
    std::u16string name;  // of the character that was invited
    u32 rank;
    u32 date;
    std::u16string inviter = {};
    u32 lastSeen = 0;  // in TimeGetMinutes; 0: unknown
};

struct Ally {
    u32 guild;
    u32 state;  // GUILD_ALLIANCE_INVITED or _MEMBER
    u32 date;
};

struct GuildEvent {
    u32 date;
    u32 text;  // string id
    std::u16string name;
};

enum EGuildEvent : u32 {  // string ids
    GUILD_EVENT_FOUNDED = 60770,
    GUILD_EVENT_JOINED,
    GUILD_EVENT_LEFT,
    GUILD_EVENT_DISMISSED,
    GUILD_EVENT_PROMOTED,
    GUILD_EVENT_DEMOTED,
    GUILD_EVENT_LEADS,
    GUILD_EVENT_ALLIANCE_BEGAN,
    GUILD_EVENT_ALLIANCE_ENDED,
    GUILD_EVENT_HALL = 62253,
};

u32 GuildGetDate();                    // of now
u32 GuildCountMinutes(u32 date);       // from then until now
constexpr u32 GUEST_MINUTES = 8 * 60;  // so long he may visit the hall

struct Guild {
    u32 index = 0;
    GameKey key;  // by it characters know in whose hall they were
    std::u16string name, tag;
    u32 status = 0;
    u32 tabard[7] = {};
    u32 rating = 1000;  // on the ladder
    u32 services = 0;   // a bit for each that it has bought
    u32 faction = GUILD_NO_FACTION, factionPoints = 0;
    std::u16string motd, motdAuthor;
    std::vector<Membership> members;  // none: it has been disbanded
    std::vector<Ally> allies;         // of the alliance that it leads
    std::vector<GuildEvent> history;

    Membership* Find(const Account& account);
    Membership* Find(const char16_t* memberName);
    Ally* FindAlly(u32 guild);
    bool HasAllies() const;  // who have joined
    void Record(EGuildEvent event, const std::u16string& name);
};

class CGuilds {
public:
    static bool IsSection(const char16_t* section);
    void Load(HProfile profile, const char16_t* section, CAccounts& accounts);  // unless that guild is known
    void Save(HProfile profile) const;

    Guild* Find(const Account& account);  // in which it is a member
    Guild* Find(const char16_t* name);
    Guild* Find(const GameKey& key);
    u32 GetRank(const Guild& guild) const;   // on the ladder, from 1 on
    Guild& GetAllianceLeader(Guild& guild);  // itself, unless it has joined another one
    void DropInvitations(const Account& account);
    Guild& Found(Account& account, const std::u16string& character, const char16_t* name, const char16_t* tag);

    std::map<u32, Guild> all;  // by index
};
