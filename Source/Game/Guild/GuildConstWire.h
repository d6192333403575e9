#pragma once
#include "Base/Types.h"

// The numbers in the messages about guilds.

constexpr u32 GUILD_STATUS_TABARD = 20;  // from here on a guild has a cape,
constexpr u32 GUILD_STATUS_HALL = 40;    // and from here on a hall
constexpr u32 GUILD_NO_FACTION = 4;

enum EGuildRank : u32 {
    GUILD_RANK_NONE = 0,
    GUILD_RANK_INVITED = 1,
    GUILD_RANK_GUEST = 2,
    GUILD_RANK_MEMBER = 3,
    GUILD_RANK_OFFICER = 4,
    GUILD_RANK_LEADER = 5,
    GUILD_RANKS = 6,
};

enum EGuildInvitation : u32 {
    GUILD_INVITATION_ALLIANCE = 0,
    GUILD_INVITATION_GUEST = 1,
    GUILD_INVITATION_MEMBER = 2,
};
constexpr u32 GUILD_INVITATION_COSTS[] = {1000, 100, 100};  // in gold

enum EGuildAllianceState : u32 {
    GUILD_ALLIANCE_NONE = 0,
    GUILD_ALLIANCE_INVITED = 1,
    GUILD_ALLIANCE_MEMBER = 2,
    GUILD_ALLIANCE_LEADER = 3,
};

enum EGuildResult : u32 {
    GUILD_SUCCESS = 0,
    GUILD_ERR_ALLIANCE_FULL = 3,
    GUILD_ERR_OTHER_FACTION = 4,
    GUILD_ERR_ALLIED = 5,  // already, as are INVITED, MEMBER and GUEST
    GUILD_ERR_NO_TABARD = 6,
    GUILD_ERR_OWN_GUILD = 7,
    GUILD_ERR_LEADS_ALLIANCE = 10,
    GUILD_ERR_NOT_NOW = 11,
    GUILD_ERR_GUILD_FULL = 12,
    GUILD_ERR_UNKNOWN_GUILD = 13,
    GUILD_ERR_MEMBER = 14,
    GUILD_ERR_INVITED = 15,
    GUILD_ERR_OTHER_GUILD = 16,
    GUILD_ERR_UNKNOWN_INVITATION = 17,
    GUILD_ERR_GUEST = 18,
    GUILD_ERR_IN_BATTLE = 19,
    GUILD_ERR_LEADER = 20,  // who can't leave
    GUILD_ERR_NO_HALL = 21,
    GUILD_ERR_NO_FACTION = 22,
    GUILD_ERR_GOLD = 23,
    GUILD_ERR_RANK = 25,
    GUILD_ERR_UNKNOWN_PLAYER = 26,
    GUILD_ERR_OTHERS_RANK = 29,
};
