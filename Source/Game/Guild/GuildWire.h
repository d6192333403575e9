/*
 * Describes the guild messages as structs that hold both the values and the plan by which they
 * travel. In `FIELDS` the message id comes first, followed by the types of the members in their
 * order, so a member and its entry must be added, moved or removed together. Numbers sent as 8 or
 * 16 bits are still u32 in memory. A received struct goes to its handler in GuildMsg.cpp; a
 * command ends with a transaction id, which GuildMsgReply brings back.
 */
#pragma once
#include "Base/GameKey.h"
#include "Game/Guild/GuildConstWire.h"
#include "Net/Msg/MsgField.h"

// Guilds between client and game server. A guild has an index, which is never 0, and a key, by which other servers
// know it. A cape is seven numbers (Game/Guild/GuildTabard.h), a date a compact one (Base/OsTime.h).
//
// First come the records of guilds, members, invitations and alliance, then GuildMsgOwn and GuildMsgLoaded, also for a
// player without a guild.

// ==== From the server ====

struct GuildMsgOwn {  // the player's guild, or what he is in it
    // The rank travels as one byte with the limit GUILD_RANKS, while the text of 20 has to match
    // the array below.
    static constexpr MsgField FIELDS[] = {336, MSG_U32, MSG_KEY, MsgBelow(GUILD_RANKS, MSG_U8), MsgText(20), MSG_MAP};
    // The id fills itself in from the first entry, here and in the other structs, so the number is
    // written once. As `FIELDS` is static it takes no room in the struct, which starts with the
    // id.
    u32 id = FIELDS[0];
    // A change from one guild to another makes OnOwn drop the lists of the old one.
    u32 guild;  // 0: he has none
    GameKey key;
    u32 rank;  // EGuildRank
    char16_t playerName[20];
    u32 hallMapId;  // 877 none
};

struct GuildMsgRecord {  // new or changed
    // An array of numbers needs an entry for each element, a text just one. The seven MSG_U32
    // after MSG_U16 are therefore the tabard, and the four after MSG_KEY are the three values and
    // the region.
    static constexpr MsgField FIELDS[] = {337,         MSG_NEEDED | MSG_U32,
                                          MsgText(32), MsgText(5),
                                          MSG_U8,      MSG_U8,
                                          MSG_U16,     MSG_U32,
                                          MSG_U32,     MSG_U32,
                                          MSG_U32,     MSG_U32,
                                          MSG_U32,     MSG_U32,
                                          MSG_KEY,     MSG_U32,
                                          MSG_U32,     MSG_U32,
                                          MSG_U32,     MsgBelow(GUILD_NO_FACTION + 1, MSG_U8),
                                          MSG_U32};
    u32 id = FIELDS[0];
    u32 guild;
    char16_t name[32];
    char16_t tag[5];
    u32 status;  // from 20 on it has a cape, from 40 on a hall
    u32 flags;   // 1: marked
    u32 count;
    // Copied as a block into GuildTabard, so order and number must stay those of its members.
    u32 tabard[7];
    GameKey key;
    u32 values[3];
    // Signed here but listed as MSG_U32: the 32 bits are the same.
    i32 region;
    // The limit in the list is one above GUILD_NO_FACTION, so that "none" itself can be sent.
    u32 faction;  // 4 none
    u32 factionPoints;
};

// Has no values; that it arrives is the whole message.
struct GuildMsgLoaded {
    static constexpr MsgField FIELDS[] = {338};
    u32 id = FIELDS[0];
};

struct GuildMsgMember {  // new or changed
    // The three texts of 20 are alike, so swapping two of them would go unnoticed by the compiler
    // and mix up the names.
    static constexpr MsgField FIELDS[] = {339,
                                          MSG_NEEDED | MSG_U32,
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgCoded(64),
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_NEEDED | MsgBelow(GUILD_RANKS, MSG_U8),
                                          MSG_U8};
    u32 id = FIELDS[0];
    // The key of the entry in the client's list: the same id again means a change, and
    // GuildMsgMemberGone removes by it.
    u32 memberId;
    char16_t name[20];
    char16_t characterName[20];
    char16_t thirdName[20];
    // A coded text, unlike the plain names before it, hence MsgCoded in the list.
    char16_t codedText[64];
    // Counted up to the sending; the client notes the time of arrival beside it.
    u32 offlineMinutes;
    u32 joinDate;
    u32 rank;
    u32 onlineStatus;
};
struct GuildMsgMemberGone {
    static constexpr MsgField FIELDS[] = {340, MSG_U32};
    u32 id = FIELDS[0];
    u32 memberId;
};

struct GuildMsgInvitation {
    // The limit of the kind is one above GUILD_INVITATION_MEMBER, which makes that the highest
    // kind that passes.
    static constexpr MsgField FIELDS[] = {
        341,         MSG_U32, MsgText(32), MsgText(6),
        MsgText(32), MSG_U32, MSG_U32,     MsgBelow(GUILD_INVITATION_MEMBER + 1, MSG_U8),
        MSG_KEY};
    u32 id = FIELDS[0];
    // Names the invitation among those the client knows, and GuildMsgInvitationGone refers to it.
    // The answers to an invitation use the guild's key instead.
    u32 index;
    char16_t guildName[32];
    // One longer than the tag of five in GuildMsgRecord, so the two arrays are not
    // interchangeable.
    char16_t tag[6];
    char16_t inviter[32];
    u32 minutes;  // since it was made
    u32 date;
    u32 kind;  // EGuildInvitation
    GameKey guildKey;
};
struct GuildMsgInvitationGone {
    static constexpr MsgField FIELDS[] = {342, MSG_U32};
    u32 id = FIELDS[0];
    u32 index;
};

// Carries no index: its place in the history is its place in the order of arrival.
struct GuildMsgHistory {  // the next event
    static constexpr MsgField FIELDS[] = {343, MSG_U32, MsgCoded(128)};
    u32 id = FIELDS[0];
    u32 date;
    char16_t codedText[128];
};
struct GuildMsgMotd {
    static constexpr MsgField FIELDS[] = {344, MsgText(256), MsgText(20)};
    u32 id = FIELDS[0];
    char16_t text[256];
    char16_t author[20];
};
struct GuildMsgAnnouncement {
    // The limit of 3 matters, since the client uses the index directly as a place in its array.
    static constexpr MsgField FIELDS[] = {345, MsgBelow(3, MSG_U8), MsgText(256)};
    u32 id = FIELDS[0];
    u32 index;  // 0 to 2
    char16_t text[256];
};

struct GuildMsgAlliance {  // new or changed
    static constexpr MsgField FIELDS[] = {346, MSG_NEEDED | MSG_U32, MSG_U32,
                                          MSG_NEEDED | MsgBelow(GUILD_ALLIANCE_LEADER + 1, MSG_U8)};
    u32 id = FIELDS[0];
    // The client keeps one entry for each guild index, so a second message for the same guild
    // replaces the first.
    u32 guild;
    u32 joinDate;
    u32 state;  // EGuildAllianceState
};
struct GuildMsgAllianceGone {
    static constexpr MsgField FIELDS[] = {347, MSG_U32};
    u32 id = FIELDS[0];
    u32 guild;  // 0: all
};

struct GuildMsgHolder {  // of an outpost; the last one tells that all are known
    // Again seven MSG_U32 for the tabard, followed by two single bytes for emblem and last mark.
    static constexpr MsgField FIELDS[] = {348,         MsgBelow(MISSIONS, MSG_U16),
                                          MSG_U8,      MSG_U16,
                                          MsgText(32), MsgText(5),
                                          MSG_U32,     MSG_U32,
                                          MSG_U32,     MSG_U32,
                                          MSG_U32,     MSG_U32,
                                          MSG_U32,     MSG_U8,
                                          MSG_U8};
    u32 id = FIELDS[0];
    u32 mapId;
    u32 faction;
    // With 0 the client removes its entry for this map, whatever name and tabard say.
    u32 count;  // 0: nobody holds it
    char16_t name[32];
    char16_t tag[5];
    u32 tabard[7];
    u32 emblem;
    // Must also be honoured when the count is 0, since the closing message can be about any
    // outpost.
    u32 isLast;
};
struct GuildMsgFront {
    static constexpr MsgField FIELDS[] = {349, MSG_U32};
    u32 id = FIELDS[0];
    u32 value;
};

struct GuildMsgReply {  // one to each command
    static constexpr MsgField FIELDS[] = {350, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    // The number that the command carried as its last value.
    u32 transactionId;
    u32 result;  // 0 success
};

// ==== To the server: `transactionId` comes back with the reply ====

struct GuildCmdDemoteOfficer {
    static constexpr MsgField FIELDS[] = {179, MsgText(20), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[20];
    u32 transactionId;
};
struct GuildCmdTransferLeadership {
    static constexpr MsgField FIELDS[] = {180, MsgText(20), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[20];
    u32 transactionId;
};
// The name has room for 32 characters, against 20 in the commands that name a member.
struct GuildCmdInvite {
    static constexpr MsgField FIELDS[] = {181, MsgText(32), MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[32];
    u32 kind;
    u32 transactionId;
};
// Names the guild by its key, as GuildMsgInvitation gives it, and not by the index of the
// invitation.
struct GuildCmdAcceptInvitation {
    static constexpr MsgField FIELDS[] = {182, MSG_KEY, MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    GameKey guildKey;
    u32 kind;
    u32 transactionId;
};
struct GuildCmdDeclineInvitation {
    static constexpr MsgField FIELDS[] = {183, MSG_KEY, MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    GameKey guildKey;
    u32 kind;
    u32 transactionId;
};
struct GuildCmdRemoveGuest {
    static constexpr MsgField FIELDS[] = {184, MsgText(20), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[20];
    u32 transactionId;
};
// Here the guild goes by its index, the number under which GuildMsgAlliance listed it.
struct GuildCmdRemoveAllianceGuild {
    static constexpr MsgField FIELDS[] = {185, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 guild;
    u32 transactionId;
};
struct GuildCmdKickMember {
    static constexpr MsgField FIELDS[] = {186, MsgText(20), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[20];
    u32 transactionId;
};
// Needs no name: it concerns the sender himself, so the transaction id is its only value.
struct GuildCmdLeave {
    static constexpr MsgField FIELDS[] = {187, MSG_U32};
    u32 id = FIELDS[0];
    u32 transactionId;
};
struct GuildCmdLeaveAlliance {
    static constexpr MsgField FIELDS[] = {188, MSG_U32};
    u32 id = FIELDS[0];
    u32 transactionId;
};
struct GuildCmdPromoteOfficer {
    static constexpr MsgField FIELDS[] = {189, MsgText(20), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[20];
    u32 transactionId;
};
// The text has the length of the one in GuildMsgMotd, so what is set here can come back whole.
struct GuildCmdSetMotd {
    static constexpr MsgField FIELDS[] = {190, MsgText(256), MSG_U32};
    u32 id = FIELDS[0];
    char16_t text[256];
    u32 transactionId;
};
// Withdraws by name and kind, the same pair that GuildCmdInvite sends, where accepting and
// declining go by key.
struct GuildCmdCancelInvitation {
    static constexpr MsgField FIELDS[] = {191, MsgText(32), MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[32];
    u32 kind;
    u32 transactionId;
};
