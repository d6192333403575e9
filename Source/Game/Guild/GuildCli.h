#pragma once
#include "Base/GameKey.h"
#include "Game/Guild/GuildConstWire.h"
#include "Game/Guild/GuildTabard.h"

// The player's guild, its alliance, and the other guilds that he meets. Guild index 0 means his own.
//
// Records are valid until the next message about them.

void ClientResetLoginState();  // for another account; UI_MSG_GUILD_RESET follows

// ---- The player ----
bool GuildCliIsLoaded();       // also when he has no guild
u32 GuildCliGetPlayerGuild();  // 0 none
GameKey GuildCliGetPlayerGuildKey();
const char16_t* GuildCliGetPlayerName();  // null: none yet
u32 GuildCliGetPlayerRank();

// ---- Guilds ----
struct GuildRecord {
    char16_t name[32];
    char16_t tag[5];
    u32 status;
    u32 flags;
    u32 count;
    GuildTabard tabard;
    GameKey key;
    u32 values[3];
    i32 region;
    u32 faction;
    u32 factionPoints;
};
const char16_t* GuildCliGetName(u32 guild);  // null: unknown
const char16_t* GuildCliGetTag(u32 guild);
u32 GuildCliGetStatus(u32 guild);
const GuildTabard* GuildCliGetTabard(u32 guild);  // null: none
bool GuildCliIsMarked(u32 guild);
u32 GuildCliGetCount(u32 guild);
u32 GuildCliGetValue1(u32 guild);
u32 GuildCliGetValue2(u32 guild);
u32 GuildCliGetValue3(u32 guild);
i32 GuildCliGetRegion(u32 guild);  // TERRITORIES: unknown
void GuildCliGetGuildFaction(u32 guild, u32* faction, u32* points);

// ---- Halls and towns ----
u32 GuildCliGetHallGuild();          // whose hall the map is; 0: it is none
bool GuildCliIsHallHost(u32 guild);  // the player is in its hall
u32 GuildCliGetHallMapId();          // of the own guild, MISSIONS for none
struct GuildOutpostHolder {
    u32 faction;
    u32 count;
    char16_t name[32];
    char16_t tag[5];
    GuildTabard tabard;
    u32 emblem;
};
const GuildOutpostHolder* GuildCliGetOutpostHolder(u32 mapId);  // null: none
u32 GuildCliGetFactionFront();                                  // compared with a town's threshold

// ---- Members ----
struct GuildMember {
    char16_t name[20];
    char16_t characterName[20];
    char16_t thirdName[20];
    char16_t text[64];   // coded
    u32 offlineMinutes;  // when that arrived; 0: unknown or online
    u32 arrivalMs;
    u32 joinDate;
    u32 rank;
    u32 onlineStatus;  // 0 offline, 1 online, 2 and 3 other
    u32 memberId;
};
const GuildMember* GuildCliGetMember(u32 memberId);
const GuildMember* GuildCliNextMember(const GuildMember* previous);  // null: from the first, and after the last
u32 GuildCliCountSeniorMembers();                                    // members, officers and leader

// ---- Invitations ----
struct GuildInvitation {
    char16_t guildName[32];
    char16_t tag[5];
    char16_t inviter[32];
    u32 minutes;  // that had passed when it arrived
    u32 arrivalMs;
    u32 date;
    u32 index;
    u32 kind;  // EGuildInvitation
    GameKey guildKey;
};
const GuildInvitation* GuildCliGetInvitation(u32 index);
const GuildInvitation* GuildCliNextInvitation(const GuildInvitation* previous);
u32 GuildCliGetInvitationCount(u32 kind);
const GameKey* GuildCliGetInvitationGuildKey(u32 index);
const char16_t* GuildCliEnumEntryName(u32* index);  // guilds that invited the player; null at the end

// ---- News ----
struct GuildHistoryEvent {
    u32 date;
    char16_t text[128];  // coded
};
const GuildHistoryEvent* GuildCliGetHistoryEvent(u32 index);  // null after the last
const char16_t* GuildCliGetMotd();
const char16_t* GuildCliGetMotdAuthor();
const char16_t* GuildCliGetAnnouncement(u32 index);  // 0 to 2; null: none

// ---- The alliance ----
struct GuildAllianceEntry {
    u32 guild;
    u32 joinDate;  // 0 none
    u32 state;
};
const GuildAllianceEntry* GuildCliNextAllianceGuild(const GuildAllianceEntry* previous);
u32 GuildCliGetAllianceLeaderGuild();  // 0 none
bool GuildCliIsAllianceLeader();       // the player leads it
u32 GuildCliGetAllianceState(u32 guild);
const GameKey* GuildCliGetAllianceGuildKey(u32 guild);
void GuildCliGetAllianceFaction(u32* faction, u32* points);

// ---- Commands ----
// Each is answered by one UI_MSG_GUILD_TRANSACTION_REPLY with its transaction id; at once when the player's rank is
// too low.
void GuildCliDemoteOfficer(const char16_t* name, u32 transactionId);
void GuildCliTransferLeadership(const char16_t* name, u32 transactionId);
void GuildCliInvite(const char16_t* name, u32 kind, u32 transactionId);
void GuildCliAcceptInvitation(u32 index, u32 transactionId);
void GuildCliDeclineInvitation(u32 index, u32 transactionId);
void GuildCliRemoveGuest(const char16_t* name, u32 transactionId);
void GuildCliRemoveAllianceGuild(u32 guild, u32 transactionId);
void GuildCliKickMember(const char16_t* name, u32 transactionId);
void GuildCliLeave(u32 transactionId);
void GuildCliLeaveAlliance(u32 transactionId);
void GuildCliPromoteOfficer(const char16_t* name, u32 transactionId);
void GuildCliSetMotd(const char16_t* text, u32 transactionId);
void GuildCliCancelInvitation(const char16_t* name, u32 kind, u32 transactionId);

// ---- Records of the messages ----
struct UiMsgGuildJoined {
    const char16_t* name;
    const char16_t* tag;
    GuildTabard tabard;
};
struct UiMsgGuildInfo {
    u32 guild;
    const GuildRecord* record;
};
struct UiMsgGuildStatus {
    u32 guild;
    u32 status;
};
struct UiMsgGuildFaction {
    u32 faction;
    u32 points;
};
struct UiMsgGuildMember {
    const GuildMember* member;
};
struct UiMsgGuildMemberUpdate {
    const GuildMember* member;
    u32 previousArrivalMs;
    u32 previousOnlineStatus;
};
struct UiMsgGuildInvitation {
    const GuildInvitation* invitation;
};
struct UiMsgGuildHistory {
    const GuildHistoryEvent* event;
};
struct UiMsgGuildAlliance {
    const GuildAllianceEntry* entry;
};
struct UiMsgGuildMotd {
    const char16_t* text;
    const char16_t* author;
};
struct UiMsgGuildReply {
    u32 transactionId;
    u32 result;  // 0 success
};
