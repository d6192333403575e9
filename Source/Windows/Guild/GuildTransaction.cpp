#include <map>
#include <string>

#include "Game/Chat/CommCli.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiError.h"
#include "Windows/Guild/GuildUiInternal.h"

// Hands the commands of the guild window to the guild module, and tells the player what has come of them.

namespace {

struct Transaction {
    u32 type;
    std::u16string name;
};
std::map<u32, Transaction> s_pending;  // by id
u32 s_nextId = 1;  // goes on in the next window, which must not take a late reply for one of its own

constexpr struct {
    u32 name, success;
} s_texts[TRANSACTIONS] = {{},           {595, 1836},  {596, 1837},    {605, 27934},  {593, 1846},
                           {592, 1845},  {599, 27935}, {594, 27932},   {607, 27933},  {598, 1840},
                           {600, 1841},  {602, 1847},  {603, 1848},    {604, 1849},   {610, 27936},
                           {624, 27937}, {606, 1851},  {27532, 27938}, {27533, 27939}};

constexpr u32 ANY_RESULT = 0;
constexpr u32 Types(u32 first, u32 second = TRANSACTION_NONE) {
    return 1u << first | 1u << second;
}
constexpr u32 ALLIANCE_ANSWERS = Types(TRANSACTION_ACCEPT_ALLIANCE_INVITE, TRANSACTION_DECLINE_ALLIANCE_INVITE);
constexpr u32 PLAYER_INVITES = Types(TRANSACTION_INVITE_GUEST, TRANSACTION_INVITE_MEMBER);
constexpr u32 REMOVALS = Types(TRANSACTION_REMOVE_GUEST, TRANSACTION_KICK_MEMBER);

constexpr struct {  // the first row that fits counts
    u32 types, result, text;
} s_failures[] = {
    {Types(TRANSACTION_DEMOTE_OFFICER), GUILD_ERR_RANK, 619},
    {Types(TRANSACTION_DEMOTE_OFFICER), GUILD_ERR_UNKNOWN_PLAYER, 620},
    {Types(TRANSACTION_DEMOTE_OFFICER), GUILD_ERR_OTHERS_RANK, 621},
    {Types(TRANSACTION_TRANSFER_LEADERSHIP), GUILD_ERR_RANK, 622},
    {Types(TRANSACTION_TRANSFER_LEADERSHIP), GUILD_ERR_UNKNOWN_PLAYER, 623},
    {Types(TRANSACTION_DISBAND), GUILD_ERR_LEADS_ALLIANCE, 1852},
    {REMOVALS | Types(TRANSACTION_DISBAND, TRANSACTION_LEAVE), GUILD_ERR_IN_BATTLE, 643},
    {Types(TRANSACTION_DISBAND), ANY_RESULT, 641},
    {ALLIANCE_ANSWERS, GUILD_ERR_ALLIANCE_FULL, 34372},
    {ALLIANCE_ANSWERS, GUILD_ERR_UNKNOWN_INVITATION, 642},
    {Types(TRANSACTION_ACCEPT_MEMBERSHIP, TRANSACTION_DECLINE_MEMBERSHIP), GUILD_ERR_UNKNOWN_INVITATION, 1835},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_ALLIANCE_FULL, 1842},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_OTHER_FACTION, 32230},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_ALLIED, 1843},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_NO_TABARD, 32926},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_OWN_GUILD, 28236},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_UNKNOWN_GUILD, 28234},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_INVITED, 28235},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_NO_FACTION, 31698},
    {Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_GOLD, 28237},
    {PLAYER_INVITES | Types(TRANSACTION_INVITE_ALLIANCE), GUILD_ERR_RANK, 632},
    {PLAYER_INVITES, GUILD_ERR_GUILD_FULL, 629},
    {PLAYER_INVITES, GUILD_ERR_MEMBER, 625},
    {PLAYER_INVITES, GUILD_ERR_INVITED, 626},
    {PLAYER_INVITES, GUILD_ERR_OTHER_GUILD, 628},
    {PLAYER_INVITES, GUILD_ERR_GUEST, 627},
    {PLAYER_INVITES, GUILD_ERR_NO_HALL, 630},
    {PLAYER_INVITES, GUILD_ERR_GOLD, 631},
    {PLAYER_INVITES, GUILD_ERR_UNKNOWN_PLAYER, 633},
    {REMOVALS, GUILD_ERR_RANK, 634},
    {REMOVALS, GUILD_ERR_UNKNOWN_PLAYER, 635},
    {Types(TRANSACTION_REMOVE_ALLIANCE_GUILD), GUILD_ERR_UNKNOWN_GUILD, 28239},
    {Types(TRANSACTION_REMOVE_ALLIANCE_GUILD), GUILD_ERR_RANK, 28238},
    {Types(TRANSACTION_LEAVE_ALLIANCE), GUILD_ERR_LEADER, 28240},
    {Types(TRANSACTION_LEAVE), GUILD_ERR_LEADER, 28241},
    {Types(TRANSACTION_PROMOTE_OFFICER), GUILD_ERR_RANK, 637},
    {Types(TRANSACTION_PROMOTE_OFFICER), GUILD_ERR_UNKNOWN_PLAYER, 638},
    {Types(TRANSACTION_PROMOTE_OFFICER), GUILD_ERR_OTHERS_RANK, 639},
    {Types(TRANSACTION_CANCEL_ALLIANCE_INVITE), GUILD_ERR_UNKNOWN_INVITATION, 1838},
    {Types(TRANSACTION_CANCEL_ALLIANCE_INVITE), GUILD_ERR_RANK, 1839},
    {Types(TRANSACTION_CANCEL_MEMBER_INVITE), GUILD_ERR_UNKNOWN_INVITATION, 27928},
    {Types(TRANSACTION_CANCEL_MEMBER_INVITE), GUILD_ERR_RANK, 27929},
    {~0u, GUILD_ERR_NOT_NOW, 71292},
};

const char16_t* GetFailureText(const Transaction& transaction, u32 result) {
    constexpr u32 TEXT_FAILED = 617;
    for (const auto& row : s_failures)
        if (row.types >> transaction.type & 1 && (row.result == result || row.result == ANY_RESULT))
            return GuildUiAbout(row.text, transaction.name.c_str());
    return TextEncodeIdArgs(TEXT_FAILED, {{TEXT_CODED1, TextEncodeId(s_texts[transaction.type].name)},
                                          {TEXT_STR2, transaction.name.c_str()},
                                          {TEXT_NUM1, result}});
}

void Send(u32 type, const char16_t* name, u32 index, u32 id) {
    switch (type) {
        case TRANSACTION_DEMOTE_OFFICER:
            return GuildCliDemoteOfficer(name, id);
        case TRANSACTION_TRANSFER_LEADERSHIP:
            return GuildCliTransferLeadership(name, id);
        case TRANSACTION_DISBAND:
        case TRANSACTION_LEAVE:
            return GuildCliLeave(id);
        case TRANSACTION_ACCEPT_ALLIANCE_INVITE:
        case TRANSACTION_ACCEPT_MEMBERSHIP:
            return GuildCliAcceptInvitation(index, id);
        case TRANSACTION_DECLINE_ALLIANCE_INVITE:
        case TRANSACTION_DECLINE_MEMBERSHIP:
            return GuildCliDeclineInvitation(index, id);
        case TRANSACTION_INVITE_ALLIANCE:
            return GuildCliInvite(name, GUILD_INVITATION_ALLIANCE, id);
        case TRANSACTION_INVITE_GUEST:
            return GuildCliInvite(name, GUILD_INVITATION_GUEST, id);
        case TRANSACTION_INVITE_MEMBER:
            return GuildCliInvite(name, GUILD_INVITATION_MEMBER, id);
        case TRANSACTION_REMOVE_GUEST:
            return GuildCliRemoveGuest(name, id);
        case TRANSACTION_REMOVE_ALLIANCE_GUILD:
            return GuildCliRemoveAllianceGuild(index, id);
        case TRANSACTION_KICK_MEMBER:
            return GuildCliKickMember(name, id);
        case TRANSACTION_LEAVE_ALLIANCE:
            return GuildCliLeaveAlliance(id);
        case TRANSACTION_PROMOTE_OFFICER:
            return GuildCliPromoteOfficer(name, id);
        case TRANSACTION_CANCEL_ALLIANCE_INVITE:
            return GuildCliCancelInvitation(name, GUILD_INVITATION_ALLIANCE, id);
        case TRANSACTION_CANCEL_MEMBER_INVITE:
            return GuildCliCancelInvitation(name, GUILD_INVITATION_MEMBER, id);
    }
}

}  // namespace

u32 GuildTransactionBegin(u32 type, const char16_t* name, u32 index) {
    ASSERT(type > TRANSACTION_NONE && type < TRANSACTIONS);
    const u32 id = s_nextId++;
    const Transaction transaction{type, name ? name : u""};
    s_pending[id] = transaction;
    Send(type, transaction.name.c_str(), index, id);
    return s_pending.contains(id) ? id : 0;
}

void GuildTransactionOnReply(const UiMsgGuildReply& reply) {
    constexpr u32 FILE_SOUND_JOINED = 134892;
    const auto entry = s_pending.extract(reply.transactionId);
    if (!entry) return;
    const Transaction& transaction = entry.mapped();
    if (reply.result) {
        UiErrorShowText(FRAME_ROOT, 0, GetFailureText(transaction, reply.result), false, false);
        return;
    }
    CommCliPostCodedText(COMM_SYSTEM, GuildUiAbout(s_texts[transaction.type].success, transaction.name.c_str()));
    if (transaction.type == TRANSACTION_ACCEPT_MEMBERSHIP) UiPlaySound(FILE_SOUND_JOINED);
}

void GuildTransactionDropAll() {
    s_pending.clear();
}
