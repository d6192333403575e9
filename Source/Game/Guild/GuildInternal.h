#pragma once
#include <map>
#include <vector>

#include "Base/PropState.h"
#include "Game/Guild/GuildCli.h"
#include "Text/ConstMission.h"

// What the parts of the guild module share.

constexpr u32 GUILD_FLAG_MARKED = 0x1;

struct GuildState {  // all of one login
    u32 playerGuild = 0;
    GameKey playerGuildKey;
    char16_t playerName[20] = {};
    u32 playerRank = GUILD_RANK_NONE;
    bool isLoaded = false;
    u32 hallMapId = MISSIONS;  // the own guild's
    u32 hallGuild = 0;         // whose hall the map is
    u32 factionFront = 0;

    char16_t motd[256] = {};
    char16_t motdAuthor[20] = {};
    char16_t announcements[3][256] = {};

    std::map<u32, GuildRecord> guilds;   // by index
    std::map<u32, GuildMember> members;  // by id
    std::map<u32, GuildInvitation> invitations;
    std::vector<GuildHistoryEvent> history;
    std::map<u32, GuildAllianceEntry> alliance;        // by guild
    std::map<u32, GuildOutpostHolder> outpostHolders;  // by map
};
extern const TPropState<PROP_GUILD, GuildState> g_guild;

const GuildRecord* GuildFind(u32 guild);  // 0: the own one; null: unknown

void GuildSetHall(u32 guild);  // whose hall the map is, 0 for other maps
void GuildShow();              // tells the game view, which has just opened
