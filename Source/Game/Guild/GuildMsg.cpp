/*
 * Applies the guild messages of the game server to the shared `g_guild` and tells the interface
 * what changed. A handler first writes the state and then broadcasts, so a listener that reads
 * `g_guild` meanwhile finds the new values. Many broadcasts carry pointers to the stored entry and
 * not to the handler's local copy. The records of guilds and members come before the message that
 * names the player's guild, and both OnRecord and OnOwn depend on that order. The table at the end
 * connects the handlers to the channel.
 */
#include <cstring>
#include <utility>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Guild/GuildInternal.h"
#include "Game/Guild/GuildWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

// What the game server says about guilds.

namespace {

// Swaps in the new guild and rank while keeping the old ones, since what follows depends on the
// difference. The interface hears of a rank only when its number changed, and gets a pointer to
// the stored rank.
void OnOwn(const GuildMsgOwn& message) {
    GuildState& state = *g_guild;
    const u32 before = std::exchange(state.playerGuild, message.guild);
    const u32 rankBefore = std::exchange(state.playerRank, message.rank);
    state.playerGuildKey = message.key;
    state.hallMapId = message.hallMapId;
    StrCopy(state.playerName, message.playerName, arrsize(state.playerName));
    // Leaving or changing a guild drops what belonged to the old one. From no guild to one, 0 to 7
    // for instance, nothing is cleared: the members and the alliance have come before this message
    // and would be lost. Guild records, invitations and outpost holders stay in any case, as they
    // don't depend on membership.
    if (before && before != message.guild) {
        state.members.clear();
        state.history.clear();
        state.alliance.clear();
        state.motd[0] = state.motdAuthor[0] = 0;
        for (auto& text : state.announcements)
            text[0] = 0;
    }
    if (before != message.guild) GuildShow();
    if (rankBefore != message.rank) FrameBroadcastMsg(UI_MSG_GUILD_RANK_CHANGED, &state.playerRank);
}

// Builds the whole record anew, swaps it with the stored one and compares the two, so that the
// special messages go out only for what differs.
void OnRecord(const GuildMsgRecord& message) {
    // The values stand in the order of the members of GuildRecord. The empty braces keep the
    // places of the texts and arrays that are copied in below.
    GuildRecord record = {{},          {}, message.status, message.flags,   message.count,        {},
                          message.key, {}, message.region, message.faction, message.factionPoints};
    StrCopy(record.name, message.name, arrsize(record.name));
    StrCopy(record.tag, message.tag, arrsize(record.tag));
    // The seven numbers of the message have the size and order of GuildTabard, whose 28 bytes are
    // asserted beside it.
    std::memcpy(&record.tabard, message.tabard, sizeof record.tabard);
    std::memcpy(record.values, message.values, sizeof record.values);

    const auto [place, isNew] = g_guild->guilds.try_emplace(message.guild);
    // For a new guild try_emplace has made an empty entry, so the swap serves both cases, but
    // `before` means something only for a known one.
    const GuildRecord before = std::exchange(place->second, record);
    const UiMsgGuildInfo msg{message.guild, &place->second};
    FrameBroadcastMsg(isNew ? UI_MSG_GUILD_INFO_ADDED : UI_MSG_GUILD_INFO_UPDATED, &msg);
    // A new guild has no earlier values to compare with, so the message that it was added is all
    // that goes out.
    if (isNew) return;

    if (before.status != record.status) {
        const UiMsgGuildStatus status{message.guild, record.status};
        FrameBroadcastMsg(UI_MSG_GUILD_STATUS_CHANGED, &status);
    }
    // A changed status is told for any guild, the rest only for the player's own.
    if (message.guild != g_guild->playerGuild) return;
    if (before.faction != record.faction || before.factionPoints != record.factionPoints) {
        const UiMsgGuildFaction faction{record.faction, record.factionPoints};
        FrameBroadcastMsg(UI_MSG_GUILD_FACTION_CHANGED, &faction);
    }
    // The order must be that of `values`: a change of values[1] sends the second message. They
    // carry no data, so a listener has to read the record.
    constexpr u32 VALUES[] = {UI_MSG_GUILD_VALUE1_CHANGED, UI_MSG_GUILD_VALUE2_CHANGED, UI_MSG_GUILD_VALUE3_CHANGED};
    for (u32 i = 0; i < arrsize(VALUES); ++i) {
        if (before.values[i] != record.values[i]) FrameBroadcastMsg(VALUES[i]);
    }
    if (StrCmp(before.name, record.name) || StrCmp(before.tag, record.tag) || before.tabard != record.tabard)
        FrameBroadcastMsg(UI_MSG_GUILD_NAME_CHANGED);
}
void OnLoaded(const GuildMsgLoaded&) {
    g_guild->isLoaded = true;
    FrameBroadcastMsg(UI_MSG_GUILD_LOADED);
}

// ---- Members ----

void OnMember(const GuildMsgMember& message) {
    GuildMember member = {};
    StrCopy(member.name, message.name, arrsize(member.name));
    StrCopy(member.characterName, message.characterName, arrsize(member.characterName));
    StrCopy(member.thirdName, message.thirdName, arrsize(member.thirdName));
    StrCopy(member.text, message.codedText, arrsize(member.text));
    member.offlineMinutes = message.offlineMinutes;
    // The offline minutes hold for the moment of arrival, which is therefore kept with them. An
    // update hands on the earlier arrival time as well.
    member.arrivalMs = TimeGetMs();
    member.joinDate = message.joinDate;
    member.rank = message.rank;
    member.onlineStatus = message.onlineStatus;
    member.memberId = message.memberId;

    const auto [place, isNew] = g_guild->members.try_emplace(message.memberId);
    const GuildMember before = std::exchange(place->second, member);
    if (isNew) {
        const UiMsgGuildMember msg{&place->second};
        FrameBroadcastMsg(UI_MSG_GUILD_MEMBER_ADD, &msg);
    } else {
        // Somebody whose invitation became a membership gets his new online status as the old one
        // too. If it went from 0 to 1 in that step, the message carries 1, and a listener that
        // compares sees no change of status.
        const bool hasJoined = before.rank == GUILD_RANK_INVITED;  // and was there before, unseen
        const UiMsgGuildMemberUpdate msg{&place->second, before.arrivalMs,
                                         hasJoined ? member.onlineStatus : before.onlineStatus};
        FrameBroadcastMsg(UI_MSG_GUILD_MEMBER_UPDATE, &msg);
    }
}
// The entry is gone before the broadcast, so the message carries just the id. An unknown id is
// passed over in silence.
void OnMemberGone(const GuildMsgMemberGone& message) {
    const u32 memberId = message.memberId;
    if (g_guild->members.erase(memberId)) FrameBroadcastMsg(UI_MSG_GUILD_MEMBER_REMOVE, &memberId);
}

// ---- Invitations ----

void OnInvitation(const GuildMsgInvitation& message) {
    GuildInvitation invitation = {
        {}, {}, {}, message.minutes, TimeGetMs(), message.date, message.index, message.kind, message.guildKey};
    StrCopy(invitation.guildName, message.guildName, arrsize(invitation.guildName));
    StrCopy(invitation.tag, message.tag, arrsize(invitation.tag));
    StrCopy(invitation.inviter, message.inviter, arrsize(invitation.inviter));
    // The reference is to the entry in the map, not to the local invitation, which ends with this
    // call.
    GuildInvitation& place = g_guild->invitations[message.index] = invitation;
    const UiMsgGuildInvitation msg{&place};
    FrameBroadcastMsg(UI_MSG_GUILD_INVITATION_ADD, &msg);
}
void OnInvitationGone(const GuildMsgInvitationGone& message) {
    const u32 index = message.index;
    if (g_guild->invitations.erase(index)) FrameBroadcastMsg(UI_MSG_GUILD_INVITATION_REMOVE, &index);
}

// ---- News ----

void OnHistory(const GuildMsgHistory& message) {
    // Events are appended in the order of arrival, with no test for duplicates. They stay until
    // OnOwn clears them.
    GuildHistoryEvent event = {message.date, {}};
    StrCopy(event.text, message.codedText, arrsize(event.text));
    g_guild->history.push_back(event);
    const UiMsgGuildHistory msg{&g_guild->history.back()};
    FrameBroadcastMsg(UI_MSG_GUILD_HISTORY_ADD, &msg);
}
// Text and author are both stored before the broadcast, whose pointers lead into `g_guild`.
void OnMotd(const GuildMsgMotd& message) {
    StrCopy(g_guild->motd, message.text, arrsize(g_guild->motd));
    StrCopy(g_guild->motdAuthor, message.author, arrsize(g_guild->motdAuthor));
    const UiMsgGuildMotd msg{g_guild->motd, g_guild->motdAuthor};
    FrameBroadcastMsg(UI_MSG_GUILD_MOTD_CHANGED, &msg);
}
void OnAnnouncement(const GuildMsgAnnouncement& message) {
    // A reference to the array keeps its length of 256 for arrsize, which a plain pointer would
    // lose. The index relies on the limit of 3 in the field list of the message. Nothing is
    // broadcast here.
    char16_t(&announcement)[256] = g_guild->announcements[message.index];
    StrCopy(announcement, message.text, arrsize(announcement));
}

// ---- The alliance and the towns ----

void OnAlliance(const GuildMsgAlliance& message) {
    // A changed entry replaces the old one under the same guild index and is told as an addition,
    // like a new one.
    GuildAllianceEntry& entry = g_guild->alliance[message.guild] = {message.guild, message.joinDate, message.state};
    const UiMsgGuildAlliance msg{&entry};
    FrameBroadcastMsg(UI_MSG_GUILD_ALLIANCE_ADD, &msg);
}
void OnAllianceGone(const GuildMsgAllianceGone& message) {
    const u32 guild = message.guild;
    // Guild 0 empties the list and is told even if it was empty already. Any other index is told
    // only if it was there.
    if (!guild) {
        g_guild->alliance.clear();
        FrameBroadcastMsg(UI_MSG_GUILD_ALLIANCE_CLEAR);
    } else if (g_guild->alliance.erase(guild)) {
        FrameBroadcastMsg(UI_MSG_GUILD_ALLIANCE_REMOVE, &guild);
    }
}

void OnHolder(const GuildMsgHolder& message) {
    GuildOutpostHolder holder = {message.faction, message.count, {}, {}, {}, message.emblem};
    StrCopy(holder.name, message.name, arrsize(holder.name));
    StrCopy(holder.tag, message.tag, arrsize(holder.tag));
    std::memcpy(&holder.tabard, message.tabard, sizeof holder.tabard);
    // An outpost that nobody holds has no entry, so a count of 0 removes the one under its map.
    if (message.count)
        g_guild->outpostHolders[message.mapId] = holder;
    else
        g_guild->outpostHolders.erase(message.mapId);
    // The holders come one by one, and the interface is told once, at the last. This stands
    // outside the branches because the last one may also be an outpost without a holder.
    if (message.isLast) FrameBroadcastMsg(UI_MSG_ALLIANCE_CHANGED);
}
void OnFront(const GuildMsgFront& message) {
    g_guild->factionFront = message.value;
    FrameBroadcastMsg(UI_MSG_GUILD_VALUE_CHANGED, &g_guild->factionFront);
}

// Changes no state. The transaction id lets whoever sent the command find his answer.
void OnReply(const GuildMsgReply& message) {
    const UiMsgGuildReply msg{message.transactionId, message.result};
    FrameBroadcastMsg(UI_MSG_GUILD_TRANSACTION_REPLY, &msg);
}

// The handlers are local to this file and this list alone refers to them, so a new one does
// nothing until it is entered here. The empty list is the place for messages to send.
const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                            {MsgReceive<OnOwn>(), MsgReceive<OnRecord>(), MsgReceive<OnLoaded>(),
                             MsgReceive<OnMember>(), MsgReceive<OnMemberGone>(), MsgReceive<OnInvitation>(),
                             MsgReceive<OnInvitationGone>(), MsgReceive<OnHistory>(), MsgReceive<OnMotd>(),
                             MsgReceive<OnAnnouncement>(), MsgReceive<OnAlliance>(), MsgReceive<OnAllianceGone>(),
                             MsgReceive<OnHolder>(), MsgReceive<OnFront>(), MsgReceive<OnReply>()});

}  // namespace
