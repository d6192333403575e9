#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Guild/GuildInternal.h"
#include "Game/Guild/GuildWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

// What the player does with his guild.

namespace {

void Refuse(u32 transactionId, EGuildResult result) {
    const UiMsgGuildReply msg{transactionId, result};
    FrameBroadcastMsg(UI_MSG_GUILD_TRANSACTION_REPLY, &msg);
}
bool CheckRank(u32 lowest, u32 transactionId) {
    if (g_guild->playerRank >= lowest) return true;
    Refuse(transactionId, GUILD_ERR_RANK);
    return false;
}

template <class Command>
void SendName(const char16_t* name, u32 transactionId) {
    Command command = {};
    StrCopy(command.name, name, arrsize(command.name));
    command.transactionId = transactionId;
    GcSendMessage(command);
}
template <class Command>
void SendInvitation(const char16_t* name, u32 kind, u32 transactionId) {
    Command command = {};
    StrCopy(command.name, name, arrsize(command.name));
    command.kind = kind;
    command.transactionId = transactionId;
    GcSendMessage(command);
}
template <class Command>
void AnswerInvitation(u32 index, u32 transactionId) {
    const GuildInvitation* const invitation = GuildCliGetInvitation(index);
    if (invitation)
        GcSendMessage(
            Command{.guildKey = invitation->guildKey, .kind = invitation->kind, .transactionId = transactionId});
    else
        Refuse(transactionId, GUILD_ERR_UNKNOWN_INVITATION);
}

const CMsgModule s_messages(MSG_CHANNEL_GAME,
                            {MsgSend<GuildCmdDemoteOfficer>(), MsgSend<GuildCmdTransferLeadership>(),
                             MsgSend<GuildCmdInvite>(), MsgSend<GuildCmdAcceptInvitation>(),
                             MsgSend<GuildCmdDeclineInvitation>(), MsgSend<GuildCmdRemoveGuest>(),
                             MsgSend<GuildCmdRemoveAllianceGuild>(), MsgSend<GuildCmdKickMember>(),
                             MsgSend<GuildCmdLeave>(), MsgSend<GuildCmdLeaveAlliance>(),
                             MsgSend<GuildCmdPromoteOfficer>(), MsgSend<GuildCmdSetMotd>(),
                             MsgSend<GuildCmdCancelInvitation>()},
                            {});

}  // namespace

void GuildCliDemoteOfficer(const char16_t* name, u32 transactionId) {
    if (CheckRank(GUILD_RANK_LEADER, transactionId)) SendName<GuildCmdDemoteOfficer>(name, transactionId);
}
void GuildCliTransferLeadership(const char16_t* name, u32 transactionId) {
    if (CheckRank(GUILD_RANK_LEADER, transactionId)) SendName<GuildCmdTransferLeadership>(name, transactionId);
}
void GuildCliInvite(const char16_t* name, u32 kind, u32 transactionId) {
    const u32 lowest = kind == GUILD_INVITATION_ALLIANCE ? GUILD_RANK_LEADER : GUILD_RANK_OFFICER;
    if (CheckRank(lowest, transactionId)) SendInvitation<GuildCmdInvite>(name, kind, transactionId);
}
void GuildCliAcceptInvitation(u32 index, u32 transactionId) {
    AnswerInvitation<GuildCmdAcceptInvitation>(index, transactionId);
}
void GuildCliDeclineInvitation(u32 index, u32 transactionId) {
    AnswerInvitation<GuildCmdDeclineInvitation>(index, transactionId);
}
void GuildCliRemoveGuest(const char16_t* name, u32 transactionId) {
    if (CheckRank(GUILD_RANK_OFFICER, transactionId)) SendName<GuildCmdRemoveGuest>(name, transactionId);
}
void GuildCliRemoveAllianceGuild(u32 guild, u32 transactionId) {
    if (CheckRank(GUILD_RANK_LEADER, transactionId))
        GcSendMessage(GuildCmdRemoveAllianceGuild{.guild = guild, .transactionId = transactionId});
}
void GuildCliKickMember(const char16_t* name, u32 transactionId) {
    if (CheckRank(GUILD_RANK_OFFICER, transactionId)) SendName<GuildCmdKickMember>(name, transactionId);
}
void GuildCliLeave(u32 transactionId) {
    GcSendMessage(GuildCmdLeave{.transactionId = transactionId});
}
void GuildCliLeaveAlliance(u32 transactionId) {
    if (GuildCliGetAllianceLeaderGuild() == g_guild->playerGuild)
        Refuse(transactionId, GUILD_ERR_LEADER);
    else
        GcSendMessage(GuildCmdLeaveAlliance{.transactionId = transactionId});
}
void GuildCliPromoteOfficer(const char16_t* name, u32 transactionId) {
    if (CheckRank(GUILD_RANK_OFFICER, transactionId)) SendName<GuildCmdPromoteOfficer>(name, transactionId);
}
void GuildCliSetMotd(const char16_t* text, u32 transactionId) {
    if (!CheckRank(GUILD_RANK_OFFICER, transactionId)) return;
    GuildCmdSetMotd command = {};
    StrCopy(command.text, text, arrsize(command.text));
    command.transactionId = transactionId;
    GcSendMessage(command);
}
void GuildCliCancelInvitation(const char16_t* name, u32 kind, u32 transactionId) {
    if (CheckRank(GUILD_RANK_OFFICER, transactionId))
        SendInvitation<GuildCmdCancelInvitation>(name, kind, transactionId);
}
