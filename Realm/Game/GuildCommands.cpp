/*
 * Carries out the commands of players about guilds and alliances and answers each with a result.
 * OnCommand finds the asker's guild and rank, puts them into an Asker and calls the Do overload
 * for the command's type. Each Do makes its checks before it changes anything, so after an error
 * the guilds are as they were. Invitations are entries in the same lists as members and allies,
 * told apart by their rank or state, so joining changes such an entry and declining erases it.
 * After a success OnCommand marks the accounts as changed and has the change told, then replies.
 */
#include "Base/Str.h"
#include "Game/Guild/GuildWire.h"
#include "Net/GmChatText.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Items.h"
#include "Realm/Realm.h"

// What players do with their guilds. Each command answers an EGuildResult.

namespace {

constexpr std::size_t MAX_MEMBERS = 100, MAX_ALLIES = 9;  // with the invited ones

// Made anew for each command. Without a guild the rank is GUILD_RANK_NONE, so a command that has
// checked for a high enough rank may use guild; one that hasn't must test it for null, as
// GuildCmdLeave does.
struct Asker {
    Player& player;
    CGuilds& guilds;
    Guild* guild;  // his own; null: he has none
    u32 rank;

    Membership& GetSelf() const { return *guild->Find(*player.account); }
    // The rank comes first, as guild may be null. A guild in no other's alliance is its own
    // leader, so it can invite a first ally.
    bool LeadsAlliance() const { return rank == GUILD_RANK_LEADER && &guilds.GetAllianceLeader(*guild) == guild; }
};

// The account comes by value, since callers read it from the very entry that is erased. Pointers
// to members can't be relied on afterwards.
void RemoveMember(Guild& guild, const Account* account) {
    std::erase_if(guild.members, [account](const Membership& member) { return member.account == account; });
}
void RemoveAlly(Guild& leader, u32 guild) {
    std::erase_if(leader.allies, [guild](const Ally& ally) { return ally.guild == guild; });
}

// ---- Ranks ----

u32 ChangeRank(const Asker& asker, u32 lowest, const char16_t* name, u32 from, u32 to, EGuildEvent event) {
    if (asker.rank < lowest) return GUILD_ERR_RANK;
    Membership* const member = asker.guild->Find(name);
    if (!member) return GUILD_ERR_UNKNOWN_PLAYER;
    // The rank must be exactly the one the change starts from: promoting takes a member, not a
    // guest, an invited one or somebody who is an officer already.
    if (member->rank != from) return GUILD_ERR_OTHERS_RANK;
    member->rank = to;
    asker.guild->Record(event, member->name);
    return GUILD_SUCCESS;
}
u32 Do(const Asker& asker, const GuildCmdPromoteOfficer& wish) {
    return ChangeRank(asker, GUILD_RANK_OFFICER, wish.name, GUILD_RANK_MEMBER, GUILD_RANK_OFFICER,
                      GUILD_EVENT_PROMOTED);
}
u32 Do(const Asker& asker, const GuildCmdDemoteOfficer& wish) {
    return ChangeRank(asker, GUILD_RANK_LEADER, wish.name, GUILD_RANK_OFFICER, GUILD_RANK_MEMBER, GUILD_EVENT_DEMOTED);
}

u32 Do(const Asker& asker, const GuildCmdTransferLeadership& wish) {
    if (asker.rank != GUILD_RANK_LEADER) return GUILD_ERR_RANK;
    Membership* const heir = asker.guild->Find(wish.name);
    // Guests and invited ones are no heirs. Nor is the leader himself, who would go through both
    // ranks and be recorded as a new leader.
    if (!heir || heir->rank < GUILD_RANK_MEMBER || heir == &asker.GetSelf()) return GUILD_ERR_UNKNOWN_PLAYER;
    asker.GetSelf().rank = GUILD_RANK_OFFICER;
    heir->rank = GUILD_RANK_LEADER;
    asker.guild->Record(GUILD_EVENT_LEADS, heir->name);
    return GUILD_SUCCESS;
}

u32 Do(const Asker& asker, const GuildCmdSetMotd& wish) {
    if (asker.rank < GUILD_RANK_OFFICER) return GUILD_ERR_RANK;
    char16_t clean[std::extent_v<decltype(wish.text)>];
    u32 failures;
    GmChatTextSanitize(clean, wish.text, arrsize(clean), TERRITORY_AMERICA, true, &failures);
    asker.guild->motd = AccountsCleanText(clean);
    // When nothing is left of the text, the author's name goes too.
    asker.guild->motdAuthor = *clean ? asker.player.character : u"";
    return GUILD_SUCCESS;
}

// ---- Leaving ----

u32 Do(const Asker& asker, const GuildCmdKickMember& wish) {
    if (asker.rank < GUILD_RANK_OFFICER) return GUILD_ERR_RANK;
    const Membership* const member = asker.guild->Find(wish.name);
    if (!member || member->rank < GUILD_RANK_MEMBER) return GUILD_ERR_UNKNOWN_PLAYER;
    // An officer can dismiss members but no other officer, and nobody can dismiss himself, as his
    // rank equals his own.
    if (member->rank >= asker.rank) return GUILD_ERR_RANK;
    // Recorded first, while member still points to the entry.
    asker.guild->Record(GUILD_EVENT_DISMISSED, member->name);
    RemoveMember(*asker.guild, member->account);
    return GUILD_SUCCESS;
}
u32 Do(const Asker& asker, const GuildCmdRemoveGuest& wish) {
    if (asker.rank < GUILD_RANK_OFFICER) return GUILD_ERR_RANK;
    const Membership* const guest = asker.guild->Find(wish.name);
    if (!guest || guest->rank != GUILD_RANK_GUEST) return GUILD_ERR_UNKNOWN_PLAYER;
    RemoveMember(*asker.guild, guest->account);
    return GUILD_SUCCESS;
}

u32 Disband(CGuilds& guilds, Guild& guild) {
    const auto belongs = [](const Membership& member) { return member.rank >= GUILD_RANK_MEMBER; };
    if (guild.HasAllies()) return GUILD_ERR_LEADS_ALLIANCE;
    // Only those who belong count, so guests and open invitations don't keep a leader from
    // disbanding.
    if (std::ranges::count_if(guild.members, belongs) > 1) return GUILD_ERR_LEADER;
    guild.members.clear();
    guild.allies.clear();
    guild.history.clear();
    // The emptied guild keeps its place in all, but no other guild may go on listing it, as an
    // ally or as invited.
    for (auto& [index, other] : guilds.all)
        RemoveAlly(other, guild.index);
    return GUILD_SUCCESS;
}

u32 Do(const Asker& asker, const GuildCmdLeave&) {
    if (!asker.guild) return GUILD_ERR_UNKNOWN_GUILD;
    if (asker.rank == GUILD_RANK_LEADER) return Disband(asker.guilds, *asker.guild);
    asker.guild->Record(GUILD_EVENT_LEFT, asker.GetSelf().name);
    RemoveMember(*asker.guild, asker.player.account);
    return GUILD_SUCCESS;
}

// Only the leading guild lists its allies, so there is one entry to remove, but both histories
// tell of it.
u32 EndAlliance(Guild& leader, Guild& ally) {
    RemoveAlly(leader, ally.index);
    leader.Record(GUILD_EVENT_ALLIANCE_ENDED, ally.name);
    ally.Record(GUILD_EVENT_ALLIANCE_ENDED, leader.name);
    return GUILD_SUCCESS;
}
u32 Do(const Asker& asker, const GuildCmdRemoveAllianceGuild& wish) {
    if (!asker.LeadsAlliance()) return GUILD_ERR_RANK;
    const Ally* const ally = asker.guild->FindAlly(wish.guild);
    // contains comes first because all[...] would add an empty guild for an unknown number.
    if (!ally || ally->state != GUILD_ALLIANCE_MEMBER || !asker.guilds.all.contains(wish.guild))
        return GUILD_ERR_UNKNOWN_GUILD;
    return EndAlliance(*asker.guild, asker.guilds.all[wish.guild]);
}
u32 Do(const Asker& asker, const GuildCmdLeaveAlliance&) {
    if (asker.rank != GUILD_RANK_LEADER) return GUILD_ERR_RANK;
    if (asker.LeadsAlliance()) return GUILD_ERR_LEADER;
    return EndAlliance(asker.guilds.GetAllianceLeader(*asker.guild), *asker.guild);
}

// ---- Invitations ----

bool IsAllied(CGuilds& guilds, Guild& guild) {
    // It leads others, or another guild leads it. Invitations it has sent don't count, as
    // JoinAlliance relies on.
    return guild.HasAllies() || &guilds.GetAllianceLeader(guild) != &guild;
}

u32 InvitePlayer(const Asker& asker, const char16_t* name, u32 rank) {  // as a member, or as a guest
    for (const auto& account : asker.player.zone->realm.accounts.GetAll()) {
        for (const Character& character : account->characters) {
            if (StrCmpI(character.name.c_str(), name)) continue;
            // The name may also be one under which somebody else joined, before he gave it up.
            const Membership* const known =
                asker.guild->Find(*account) ? asker.guild->Find(*account) : asker.guild->Find(name);
            const bool isGuest = known && known->rank == GUILD_RANK_GUEST;
            if (isGuest && rank == GUILD_RANK_GUEST) return GUILD_ERR_GUEST;
            if (known && !isGuest) return known->rank == GUILD_RANK_INVITED ? GUILD_ERR_INVITED : GUILD_ERR_MEMBER;
            // Only for a member: a guest may belong to another guild.
            if (rank == GUILD_RANK_INVITED && asker.guilds.Find(*account)) return GUILD_ERR_OTHER_GUILD;
            if (account->Ignores(*asker.player.account)) return GUILD_ERR_NOT_NOW;
            if (asker.guild->members.size() >= MAX_MEMBERS) return GUILD_ERR_GUILD_FULL;
            // A guest who is invited as a member has an entry already, which must go so that he
            // isn't listed twice.
            RemoveMember(*asker.guild, account.get());
            asker.guild->members.push_back(
                {account.get(), character.name, rank, GuildGetDate(), asker.player.character});
            return GUILD_SUCCESS;
        }
    }
    return GUILD_ERR_UNKNOWN_PLAYER;
}

u32 InviteAlly(const Asker& asker, const char16_t* name) {
    if (!asker.LeadsAlliance()) return GUILD_ERR_RANK;
    Guild &own = *asker.guild, *const other = asker.guilds.Find(name);
    if (own.status < GUILD_STATUS_TABARD) return GUILD_ERR_NO_TABARD;
    if (own.faction == GUILD_NO_FACTION) return GUILD_ERR_NO_FACTION;
    if (!other) return GUILD_ERR_UNKNOWN_GUILD;
    // Before IsAllied, which would call the own guild allied as soon as it has allies.
    if (other == &own) return GUILD_ERR_OWN_GUILD;
    if (IsAllied(asker.guilds, *other)) return GUILD_ERR_ALLIED;
    if (own.FindAlly(other->index)) return GUILD_ERR_INVITED;
    if (other->faction != own.faction) return GUILD_ERR_OTHER_FACTION;
    if (own.allies.size() >= MAX_ALLIES) return GUILD_ERR_ALLIANCE_FULL;
    own.allies.push_back({other->index, GUILD_ALLIANCE_INVITED, GuildGetDate()});
    return GUILD_SUCCESS;
}

u32 Do(const Asker& asker, const GuildCmdInvite& wish) {
    if (asker.rank < GUILD_RANK_OFFICER) return GUILD_ERR_RANK;
    if (wish.kind > GUILD_INVITATION_MEMBER) return GUILD_ERR_NOT_NOW;
    if (wish.kind == GUILD_INVITATION_GUEST && asker.guild->status < GUILD_STATUS_HALL) return GUILD_ERR_NO_HALL;
    // The kind has been checked above, or this could read past the table. The gold is checked
    // before anything changes, but taken only after success.
    const u32 cost = GUILD_INVITATION_COSTS[wish.kind];
    if (asker.player.sheet.inventory.gold < cost) return GUILD_ERR_GOLD;
    const u32 result = wish.kind == GUILD_INVITATION_ALLIANCE ? InviteAlly(asker, wish.name)
                       : wish.kind == GUILD_INVITATION_GUEST  ? InvitePlayer(asker, wish.name, GUILD_RANK_GUEST)
                                                              : InvitePlayer(asker, wish.name, GUILD_RANK_INVITED);
    // Cast first: minus a u32 of 100 would be 4294967196.
    if (result == GUILD_SUCCESS) ItemsAddGold(asker.player, -static_cast<i32>(cost));
    return result;
}

// Null is allowed, and so is an entry that is no invitation: both leave the list alone. So nobody
// gets rid of a real member by this.
u32 DropInvitation(Guild& from, const Membership* member) {
    if (!member || member->rank != GUILD_RANK_INVITED) return GUILD_ERR_UNKNOWN_INVITATION;
    RemoveMember(from, member->account);
    return GUILD_SUCCESS;
}
u32 DropInvitation(Guild& from, const Guild* to) {
    const Ally* const ally = to ? from.FindAlly(to->index) : nullptr;
    // An alliance already joined stays. JoinAlliance counts on this when it goes through all
    // guilds.
    if (!ally || ally->state != GUILD_ALLIANCE_INVITED) return GUILD_ERR_UNKNOWN_INVITATION;
    RemoveAlly(from, to->index);
    return GUILD_SUCCESS;
}

u32 Do(const Asker& asker, const GuildCmdCancelInvitation& wish) {
    // The right depends on the kind: alliances are for the leader of the leading guild, players
    // for officers too.
    if (wish.kind == GUILD_INVITATION_ALLIANCE)
        return asker.LeadsAlliance() ? DropInvitation(*asker.guild, asker.guilds.Find(wish.name)) : GUILD_ERR_RANK;
    return asker.rank >= GUILD_RANK_OFFICER ? DropInvitation(*asker.guild, asker.guild->Find(wish.name))
                                            : GUILD_ERR_RANK;
}

u32 Do(const Asker& asker, const GuildCmdDeclineInvitation& wish) {
    Guild* const from = asker.guilds.Find(wish.guildKey);
    if (!from) return GUILD_ERR_UNKNOWN_INVITATION;
    // The invited player may have no guild, so his rank isn't asked for here.
    if (wish.kind != GUILD_INVITATION_ALLIANCE) return DropInvitation(*from, from->Find(*asker.player.account));
    return asker.rank == GUILD_RANK_LEADER ? DropInvitation(*from, asker.guild) : GUILD_ERR_RANK;
}

u32 JoinGuild(const Asker& asker, Guild& guild) {
    Membership* const member = guild.Find(*asker.player.account);
    if (!member || member->rank != GUILD_RANK_INVITED || asker.guild) return GUILD_ERR_UNKNOWN_INVITATION;
    member->rank = GUILD_RANK_MEMBER;
    member->date = GuildGetDate();
    guild.Record(GUILD_EVENT_JOINED, member->name);
    // Last, since his entry here is no invitation any more and so isn't dropped with the others;
    // member may not be valid afterwards.
    asker.guilds.DropInvitations(*asker.player.account);
    return GUILD_SUCCESS;
}

u32 JoinAlliance(const Asker& asker, Guild& leader) {
    if (asker.rank != GUILD_RANK_LEADER) return GUILD_ERR_RANK;
    Guild& own = *asker.guild;
    Ally* const ally = leader.FindAlly(own.index);
    if (!ally || ally->state != GUILD_ALLIANCE_INVITED) return GUILD_ERR_UNKNOWN_INVITATION;
    if (own.HasAllies()) return GUILD_ERR_LEADS_ALLIANCE;
    *ally = {own.index, GUILD_ALLIANCE_MEMBER, GuildGetDate()};
    own.allies.clear();  // whom it had invited itself
    // The leader's entry has just become that of a member, so this leaves it and takes only
    // invitations from other guilds.
    for (auto& [index, other] : asker.guilds.all)
        DropInvitation(other, &own);
    leader.Record(GUILD_EVENT_ALLIANCE_BEGAN, own.name);
    own.Record(GUILD_EVENT_ALLIANCE_BEGAN, leader.name);
    return GUILD_SUCCESS;
}

u32 Do(const Asker& asker, const GuildCmdAcceptInvitation& wish) {
    Guild* const from = asker.guilds.Find(wish.guildKey);
    if (!from) return GUILD_ERR_UNKNOWN_INVITATION;
    return (wish.kind == GUILD_INVITATION_ALLIANCE ? JoinAlliance : JoinGuild)(asker, *from);
}

template <class Command>
void OnCommand(Player& player, const Command& wish) {
    CRealm& realm = player.zone->realm;
    CGuilds& guilds = realm.accounts.guilds;
    Guild* const guild = guilds.Find(*player.account);
    const u32 result = Do({player, guilds, guild, guild ? guild->Find(*player.account)->rank : GUILD_RANK_NONE}, wish);
    if (result == GUILD_SUCCESS) {
        realm.accounts.SetChanged();
        GuildsTellChanges(realm, &player);
    }
    player.session->Say(GuildMsgReply{.transactionId = wish.transactionId, .result = result});
}

template <class... Commands>
CGameModule Serve() {
    // A new command needs a Do for its type and a place in the list below; without the place no
    // handler is registered.
    return CGameModule({GameReceiveFromAll<OnCommand<Commands>>()...});
}
const CGameModule s_module =
    Serve<GuildCmdDemoteOfficer, GuildCmdTransferLeadership, GuildCmdInvite, GuildCmdAcceptInvitation,
          GuildCmdDeclineInvitation, GuildCmdRemoveGuest, GuildCmdRemoveAllianceGuild, GuildCmdKickMember,
          GuildCmdLeave, GuildCmdLeaveAlliance, GuildCmdPromoteOfficer, GuildCmdSetMotd, GuildCmdCancelInvitation>();

}  // namespace
