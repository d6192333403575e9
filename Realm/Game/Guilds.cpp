/*
 * Keeps each client's picture of the guilds up to date by sending it what is new. Tell lists what
 * a player should know as facts, which are held against those remembered for him in s_news.
 * GuildsTellAll starts him from nothing, GuildsTellChanges goes round all players after a change,
 * and Step does so once a second for what changes by itself, such as who is online. If a player's
 * guild is no longer the one in player.guild, TellOther tells him everything anew. GuildSay stands
 * apart and passes on chat lines.
 */
#include "Realm/Game/Guilds.h"

#include "Base/Str.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Guild/GuildWire.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Holders.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

template <std::size_t N>
void Copy(char16_t (&field)[N], const std::u16string& text) {
    StrCopy(field, text.c_str(), N);
}

// Each guild has a block of numbers, one for each kind. With three kinds, kind 1 of guild 2 gets 2
// * 3 + 1 = 7. The kind must stay below the length of the table, or it would run into the next
// guild's block.
u32 GetInvitationIndex(const Guild& from, u32 kind) {
    return from.index * arrsize(GUILD_INVITATION_COSTS) + kind;
}

// The name is cut to the number of characters the record's field has: its size in bytes, halved
// because a char16_t takes two.
CText Describe(const GuildEvent& event) {
    return CText(event.text, {{TEXT_STR1, event.name.substr(0, sizeof GuildMsgRecord::name / 2).c_str()}});
}

// What players have been told; invitations by themselves, since their clients announce them.
struct News {
    // Kept apart so that TellOther can clear the one without having the invitations announced
    // again.
    KnownFacts all, invitations;
};
const TState<News> s_news;  // of players

// The record is itself the fact to be remembered, so a change of rating, rank or cape makes it a
// new one.
void ListGuild(CFacts& facts, const Guild& guild) {
    GuildMsgRecord record{};
    record.guild = guild.index;
    Copy(record.name, guild.name);
    Copy(record.tag, guild.tag);
    record.status = guild.status;
    record.count = static_cast<u32>(guild.members.size());
    std::ranges::copy(guild.tabard, record.tabard);
    record.key = guild.key;
    record.values[0] = facts.zone.realm.accounts.guilds.GetRank(guild);
    record.values[1] = guild.rating;
    record.region = TERRITORY_AMERICA;
    record.faction = guild.faction;
    record.factionPoints = guild.factionPoints;
    facts.SayPassing(record, record);
}

// Tells of one member as others may see him: his character's name only while he is shown,
// otherwise the name kept in the membership.
void ListMember(CFacts& facts, const Membership& member) {
    const CRealm& realm = facts.zone.realm;
    const auto& accounts = realm.accounts.GetAll();
    const auto place = std::ranges::find(accounts, member.account, &std::unique_ptr<Account>::get);
    const Player* const player = facts.zone.realm.players.Find(*member.account);
    // Who is only invited doesn't show the guild when he plays.
    const bool isShown =
        player && !player->character.empty() && member.rank != GUILD_RANK_INVITED && member.account->onlineStatus;
    // Either session will do, the player's or the account's.
    const bool isThere = isShown && (player->session || member.account->session);
    GuildMsgMember record{};
    // The place in the realm's list plus one, so nobody gets 0. It names the same member in later
    // rounds only as long as the accounts before him keep their places.
    record.memberId = 1 + static_cast<u32>(place - accounts.begin());
    record.onlineStatus = isThere ? member.account->onlineStatus : 0;
    Copy(record.name, member.name);
    // He sees his own character's name even while he is hidden from the others.
    Copy(record.characterName, isShown || player == &facts.player ? player->character : member.name);
    Copy(record.thirdName, member.inviter);
    // The maximum keeps the unsigned difference from wrapping if the clock is behind: last seen at
    // 100 and now 90 gives 0. Who has never been seen is left at 0 too.
    if (!record.onlineStatus && member.lastSeen)
        record.offlineMinutes = std::max(TimeGetMinutes(), member.lastSeen) - member.lastSeen;
    record.joinDate = member.date;
    record.rank = member.rank;
    // The second message goes along to withdraw the first once the member is no longer listed.
    facts.Say(record, GuildMsgMemberGone{.memberId = record.memberId});
}

// What has happened since the last round he also reads in the chat.
void ListHistory(CFacts& facts, const Guild& guild, bool hearsEvents) {
    for (u32 number = 0; const GuildEvent& event : guild.history) {
        GuildMsgHistory history{.date = event.date, .codedText = {}};
        Describe(event).CopyTo(history.codedText);
        // The event's place in the history stands in for the date, so two events with the same
        // date and text still count as two. SayPassing must come first in the condition: it sends
        // the history and remembers it even for those who don't hear events in the chat.
        if (facts.SayPassing(GuildMsgHistory{.date = number++, .codedText = {}}, history) && hearsEvents)
            TellPlayer(facts.player, Describe(event));
    }
}

void ListOwn(CFacts& facts, Guild& guild, bool hearsEvents) {
    for (const Membership& member : guild.members)
        ListMember(facts, member);
    GuildMsgMotd motd{};
    Copy(motd.text, guild.motd);
    Copy(motd.author, guild.motdAuthor);
    facts.SayPassing(motd, motd);
    ListHistory(facts, guild, hearsEvents);
    const Guild& leader = facts.zone.realm.accounts.guilds.GetAllianceLeader(guild);
    // A guild that is its own leader has these words as its message of the day already.
    if (&leader != &guild) {  // its words are for all allies
        GuildMsgAnnouncement announcement{};
        Copy(announcement.text, leader.motd);
        facts.SayPassing(announcement, announcement);
    }
    const auto list = [&](u32 ally, u32 date, u32 state) {
        facts.Say(GuildMsgAlliance{.guild = ally, .joinDate = date, .state = state},
                  GuildMsgAllianceGone{.guild = ally});
    };
    // The leader isn't in its own list of allies, so it is added here, with no date of joining.
    list(leader.index, 0, GUILD_ALLIANCE_LEADER);
    for (const Ally& ally : leader.allies)
        list(ally.guild, ally.date, ally.state);
}

void ListInvitations(CFacts& facts, Guild& from, const Guild* own) {
    const auto list = [&](u32 kind, const std::u16string& inviter, u32 date) {
        GuildMsgInvitation invitation{};
        invitation.index = GetInvitationIndex(from, kind);
        Copy(invitation.guildName, from.name);
        Copy(invitation.tag, from.tag);
        Copy(invitation.inviter, inviter);
        invitation.date = date;
        invitation.kind = kind;
        invitation.guildKey = from.key;
        // The minutes are put only into what is sent, not into the remembered fact, which would
        // otherwise be a new one each minute and be announced again.
        GuildMsgInvitation news = invitation;  // once: his client counts on
        news.minutes = GuildCountMinutes(date);
        facts.Say(invitation, GuildMsgInvitationGone{.index = invitation.index}, news);
    };
    const Membership* const member = from.Find(*facts.player.account);
    if (member && member->rank == GUILD_RANK_INVITED) list(GUILD_INVITATION_MEMBER, member->inviter, member->date);
    if (member && member->rank == GUILD_RANK_GUEST) list(GUILD_INVITATION_GUEST, member->inviter, member->date);
    // The inviting guild keeps the invited one among its allies, so it is searched for the
    // player's guild and not the other way round.
    const Ally* const ally = own ? from.FindAlly(own->index) : nullptr;
    const auto leader = std::ranges::find(from.members, GUILD_RANK_LEADER, &Membership::rank);
    // An invitation to an alliance is told in the leader's name, so a guild without a leader shows
    // none.
    if (ally && ally->state == GUILD_ALLIANCE_INVITED && leader != from.members.end())
        list(GUILD_INVITATION_ALLIANCE, leader->name, ally->date);
}

// Tells one player everything he should know at this moment. Both Finish calls close their round,
// so all listing has to come before them.
void Tell(const Player& player, bool hearsEvents) {
    const CRealm& realm = player.zone->realm;
    CGuilds& guilds = player.zone->realm.accounts.guilds;
    Guild* const own = guilds.Find(*player.account);
    CFacts facts(player, s_news[player].all), invitations(player, s_news[player].invitations);
    for (auto& [index, guild] : guilds.all) {
        // A guild whose members have all gone stays in the map but is no longer listed.
        if (!guild.members.empty()) ListGuild(facts, guild);
        ListInvitations(invitations, guild, own);
    }
    // Without a guild it is sent like this, with MISSIONS standing for no hall.
    GuildMsgOwn self{.guild = 0, .key = {}, .rank = 0, .playerName = {}, .hallMapId = MISSIONS};
    Copy(self.playerName, player.character);
    if (own) {
        self.guild = own->index;
        self.key = own->key;
        self.rank = own->Find(*player.account)->rank;
        self.hallMapId = GuildGetHall(realm.world, *own);
    }
    facts.SayPassing(self, self);
    if (own) ListOwn(facts, *own, hearsEvents);
    const HoldersNews towns = HoldersFind(guilds);
    facts.SayPassing(towns.front, towns.front);
    for (const GuildMsgHolder& holder : towns.holders)
        facts.SayPassing(holder, holder);
    facts.Finish();
    invitations.Finish();
}

void Step(CRealm& realm, u32 nowMs) {  // members come and go
    constexpr u32 INTERVAL_MS = 1000;
    // Set by the first call, so the first round comes a whole interval later.
    static u32 s_lastMs = nowMs;
    // The unsigned difference stays right when the clock wraps: from 4,294,967,000 to 704 it is
    // 1000.
    if (nowMs - s_lastMs < INTERVAL_MS) return;
    s_lastMs = nowMs;
    for (const auto& player : realm.players.GetAll()) {
        Guild* const guild =
            player->hasSheet && player->account->onlineStatus ? realm.accounts.guilds.Find(*player->account) : nullptr;
        // The exchange sets the new minute and compares the old one, so being online marks the
        // accounts as changed about once a minute and not once a second.
        if (guild && std::exchange(guild->Find(*player->account)->lastSeen, TimeGetMinutes()) != TimeGetMinutes())
            realm.accounts.SetChanged();
    }
    for (auto& [index, guild] : realm.accounts.guilds.all)
        if (std::erase_if(guild.members, [](const Membership& member) {
                // A guest goes as soon as his minutes are full, not one later.
                return member.rank == GUILD_RANK_GUEST && GuildCountMinutes(member.date) >= GUEST_MINUTES;
            }))
            realm.accounts.SetChanged();
    GuildsTellChanges(realm);
}

// All of another guild than his client knows, which forgets the one before.
void TellOther(Player& player) {
    // What is remembered is cleared before Tell, which then sends all of it. The empty GuildMsgOwn
    // must go out ahead of that, as it makes the client forget. Tell gets false, so the old
    // history isn't repeated in the chat.
    s_news[player].all.clear();
    player.guild = GuildGetIndex(player);
    player.session->Say(GuildMsgOwn{.guild = 0, .key = {}, .rank = 0, .playerName = {}, .hallMapId = MISSIONS});
    Tell(player, false);
    player.session->Say(GuildMsgLoaded{});
}

const CGameModule s_module({}, {.step = Step});

}  // namespace

// A client keeps what it has heard on other maps, so it is first made to forget that.
void GuildsTellAll(Player& player) {
    // With the memory emptied, nothing here knows which invitations the client still has. So each
    // possible number is withdrawn, before TellOther announces those that stand.
    s_news[player] = {};
    for (const auto& [index, guild] : player.zone->realm.accounts.guilds.all)
        for (const u32 kind : {GUILD_INVITATION_ALLIANCE, GUILD_INVITATION_GUEST, GUILD_INVITATION_MEMBER})
            player.session->Say(GuildMsgInvitationGone{.index = GetInvitationIndex(guild, kind)});
    TellOther(player);
}

// The cause gets the same facts as the others, but no lines in his chat.
void GuildsTellChanges(CRealm& realm, const Player* cause) {
    for (const auto& player : realm.players.GetAll()) {
        if (!player->hasSheet) continue;
        if (player->guild == GuildGetIndex(*player)) {
            Tell(*player, player.get() != cause);
            continue;
        }
        // Still the guild his client knows, which TellOther overwrites, so it is looked up before.
        // Who leaves guild 3 hears of guild 3; who had none and joins 5 hears of 5. As the two
        // differ, the index is never 0.
        const Guild& guild = realm.accounts.guilds.all[player->guild ? player->guild : GuildGetIndex(*player)];
        TellOther(*player);
        // TellOther has kept the history out of the chat, so the latest event is told here.
        if (player.get() != cause && !guild.history.empty()) TellPlayer(*player, Describe(guild.history.back()));
    }
}

// Each member's own zone shows the event, since they may be on different maps. Who has no agent is
// passed over.
void GuildsShowCape(const Player& player) {
    for (const auto& member : player.zone->realm.players.GetAll())
        if (member->agent && member->guild == player.guild)
            member->zone->SayEvent(*member->agent, {.event = CHAR_EVENT_GUILD, .value = member->guild});
}

// The first map of that category serves all guilds, so the map alone doesn't tell whose hall it
// is. A world without such a map gives MISSIONS whatever the status.
u32 GuildGetHall(const World& world, const Guild& guild) {
    if (guild.status >= GUILD_STATUS_HALL)
        for (const MapInfo& map : world.maps)
            if (ConstMissionGetData(map.id).category == MISSION_CATEGORY_GUILD_HALL) return map.id;
    return MISSIONS;
}

u32 GuildGetIndex(const Player& player) {
    const Guild* const guild = player.zone->realm.accounts.guilds.Find(*player.account);
    return guild ? guild->index : 0;
}

// Reaches whoever is there and in the guild, the speaker included, or with toAlliance in any guild
// under the same leader.
void GuildSay(const Player& player, bool toAlliance, const char16_t* text) {
    CRealm& realm = player.zone->realm;
    CGuilds& guilds = realm.accounts.guilds;
    Guild* const own = guilds.Find(*player.account);
    if (!own) return TellPlayer(player, TEXT_NO_GUILD);
    ChatMsgName line{.commType = toAlliance ? COMM_ALLIANCE : COMM_GUILD, .text = {}, .sender = {}, .second = {}};
    StrCopy(line.text, text, arrsize(line.text));
    Copy(line.sender, player.character);
    if (toAlliance) Copy(line.second, own->tag);
    for (const auto& hearer : realm.players.GetAll()) {
        // Null for who isn't there or has no guild. It can't equal own, which has been tested
        // above.
        Guild* const guild = IsThere(*hearer) ? guilds.Find(*hearer->account) : nullptr;
        const bool isAllied =
            guild && toAlliance && &guilds.GetAllianceLeader(*guild) == &guilds.GetAllianceLeader(*own);
        // Who ignores the speaker's account doesn't get the line.
        if ((guild == own || isAllied) && !hearer->account->Ignores(*player.account)) hearer->session->Say(line);
    }
}
