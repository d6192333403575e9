#include "Game/Guild/GuildCli.h"

#include <algorithm>

#include "Frame/FrApi.h"
#include "Game/Guild/GuildInternal.h"
#include "Game/UiMsg.h"
#include "Net/NetConst.h"

const TPropState<PROP_GUILD, GuildState> g_guild;

namespace {

// Records are kept by their number: what follows the one with the previous number.
template <class Record>
const Record* NextRecord(const std::map<u32, Record>& records, const Record* previous, u32 Record::*number) {
    const auto next = previous ? records.upper_bound(previous->*number) : records.begin();
    return next == records.end() ? nullptr : &next->second;
}
template <class Record>
const Record* FindRecord(const std::map<u32, Record>& records, u32 number) {
    const auto found = records.find(number);
    return found == records.end() ? nullptr : &found->second;
}

u32 GetIndex(u32 guild) {
    return guild ? guild : g_guild->playerGuild;
}

}  // namespace

const GuildRecord* GuildFind(u32 guild) {
    return FindRecord(g_guild->guilds, GetIndex(guild));
}

void ClientResetLoginState() {
    *g_guild = {};
    FrameBroadcastMsg(UI_MSG_GUILD_RESET);
}

void GuildSetHall(u32 guild) {
    g_guild->hallGuild = guild;
}
void GuildShow() {
    const GuildRecord* const guild = g_guild->playerGuild ? GuildFind(0) : nullptr;
    if (!guild) {
        FrameBroadcastMsg(UI_MSG_GUILD_RESET);
        return;
    }
    const UiMsgGuildJoined msg{guild->name, guild->tag, guild->tabard};
    FrameBroadcastMsg(UI_MSG_GUILD_JOINED, &msg);
}

// ---- The player ----

bool GuildCliIsLoaded() {
    return g_guild->isLoaded;
}
u32 GuildCliGetPlayerGuild() {
    return g_guild->playerGuild;
}
GameKey GuildCliGetPlayerGuildKey() {
    return g_guild->playerGuildKey;
}
const char16_t* GuildCliGetPlayerName() {
    return g_guild->playerName[0] ? g_guild->playerName : nullptr;
}
u32 GuildCliGetPlayerRank() {
    return g_guild->playerRank;
}

// ---- Guilds ----

const char16_t* GuildCliGetName(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->name : nullptr;
}
const char16_t* GuildCliGetTag(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->tag : nullptr;
}
u32 GuildCliGetStatus(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->status : 0;
}
const GuildTabard* GuildCliGetTabard(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record && record->status >= GUILD_STATUS_TABARD ? &record->tabard : nullptr;
}
bool GuildCliIsMarked(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record && record->flags & GUILD_FLAG_MARKED;
}
u32 GuildCliGetCount(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->count : 0;
}
u32 GuildCliGetValue1(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->values[0] : 0;
}
u32 GuildCliGetValue2(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->values[1] : 0;
}
u32 GuildCliGetValue3(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->values[2] : 0;
}
i32 GuildCliGetRegion(u32 guild) {
    const GuildRecord* const record = GuildFind(guild);
    return record ? record->region : TERRITORIES;
}
void GuildCliGetGuildFaction(u32 guild, u32* faction, u32* points) {
    const GuildRecord* const record = GuildFind(guild);
    *faction = record ? record->faction : GUILD_NO_FACTION;
    *points = record ? record->factionPoints : 0;
}

// ---- Halls and towns ----

u32 GuildCliGetHallGuild() {
    return g_guild->hallGuild;
}
bool GuildCliIsHallHost(u32 guild) {
    return g_guild->hallGuild && GetIndex(guild) == g_guild->hallGuild;
}
u32 GuildCliGetHallMapId() {
    return GuildCliGetStatus(0) >= GUILD_STATUS_HALL ? g_guild->hallMapId : MISSIONS;
}
const GuildOutpostHolder* GuildCliGetOutpostHolder(u32 mapId) {
    return FindRecord(g_guild->outpostHolders, mapId);
}
u32 GuildCliGetFactionFront() {
    return g_guild->factionFront;
}

// ---- Members ----

const GuildMember* GuildCliGetMember(u32 memberId) {
    return FindRecord(g_guild->members, memberId);
}
const GuildMember* GuildCliNextMember(const GuildMember* previous) {
    return NextRecord(g_guild->members, previous, &GuildMember::memberId);
}
u32 GuildCliCountSeniorMembers() {
    return static_cast<u32>(std::ranges::count_if(g_guild->members, [](const auto& entry) {
        const u32 rank = entry.second.rank;
        ASSERT(rank < GUILD_RANKS);
        return rank >= GUILD_RANK_MEMBER;
    }));
}

// ---- Invitations ----

const GuildInvitation* GuildCliGetInvitation(u32 index) {
    return FindRecord(g_guild->invitations, index);
}
const GuildInvitation* GuildCliNextInvitation(const GuildInvitation* previous) {
    return NextRecord(g_guild->invitations, previous, &GuildInvitation::index);
}
u32 GuildCliGetInvitationCount(u32 kind) {
    return static_cast<u32>(
        std::ranges::count_if(g_guild->invitations, [&](const auto& entry) { return entry.second.kind == kind; }));
}
const GameKey* GuildCliGetInvitationGuildKey(u32 index) {
    const GuildInvitation* const invitation = GuildCliGetInvitation(index);
    return invitation ? &invitation->guildKey : nullptr;
}
const char16_t* GuildCliEnumEntryName(u32* index) {
    const auto next = g_guild->invitations.lower_bound(*index);
    if (next == g_guild->invitations.end()) return nullptr;
    *index = next->first + 1;
    return next->second.guildName;
}

// ---- News ----

const GuildHistoryEvent* GuildCliGetHistoryEvent(u32 index) {
    return index < g_guild->history.size() ? &g_guild->history[index] : nullptr;
}
const char16_t* GuildCliGetMotd() {
    return g_guild->motd;
}
const char16_t* GuildCliGetMotdAuthor() {
    return g_guild->motdAuthor;
}
const char16_t* GuildCliGetAnnouncement(u32 index) {
    ASSERT(index < arrsize(g_guild->announcements));
    const char16_t* const text = g_guild->announcements[index];
    return text[0] ? text : nullptr;
}

// ---- The alliance ----

const GuildAllianceEntry* GuildCliNextAllianceGuild(const GuildAllianceEntry* previous) {
    return NextRecord(g_guild->alliance, previous, &GuildAllianceEntry::guild);
}
u32 GuildCliGetAllianceLeaderGuild() {
    const auto& alliance = g_guild->alliance;
    for (const auto& [guild, entry] : alliance) {
        if (entry.state == GUILD_ALLIANCE_LEADER) return guild;
    }
    return alliance.empty() ? 0 : alliance.begin()->first;
}
bool GuildCliIsAllianceLeader() {
    return g_guild->playerGuild && g_guild->playerRank == GUILD_RANK_LEADER &&
           GuildCliGetAllianceLeaderGuild() == g_guild->playerGuild;
}
u32 GuildCliGetAllianceState(u32 guild) {
    const GuildAllianceEntry* const entry = FindRecord(g_guild->alliance, GetIndex(guild));
    return entry ? entry->state : GUILD_ALLIANCE_NONE;
}
const GameKey* GuildCliGetAllianceGuildKey(u32 guild) {
    const GuildRecord* const record = GuildCliGetAllianceState(guild) ? GuildFind(guild) : nullptr;
    return record ? &record->key : nullptr;
}

void GuildCliGetAllianceFaction(u32* faction, u32* points) {
    const u32 leader = GuildCliGetAllianceLeaderGuild();
    GuildCliGetGuildFaction(leader, faction, points);  // 0, the own one, without an alliance
    if (!leader || *faction == GUILD_NO_FACTION) return;
    *points = 0;
    for (const auto& [guild, entry] : g_guild->alliance) {
        u32 itsFaction, itsPoints;
        GuildCliGetGuildFaction(guild, &itsFaction, &itsPoints);
        if (entry.state > GUILD_ALLIANCE_INVITED && itsFaction == *faction) *points += itsPoints;
    }
}
