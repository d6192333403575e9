#include "Realm/Game/Guilds.h"

#include <set>

#include "Base/Str.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Guild/GuildWire.h"
#include "Realm/Game/Holders.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

template <std::size_t N>
void Copy(char16_t (&field)[N], const std::u16string& text) {
    StrCopy(field, text.c_str(), N);
}

u32 GetInvitationIndex(const Guild& from, u32 kind) {
    return from.index * arrsize(GUILD_INVITATION_COSTS) + kind;
}

CText Describe(const GuildEvent& event) {
    return CText(event.text, {{TEXT_STR1, event.name.substr(0, sizeof GuildMsgRecord::name / 2).c_str()}});
}

// One round of telling a player everything; what he knows already isn't sent, what isn't named is gone. What has
// happened since the last round he also reads in the chat.
class CNews {
public:
    explicit CNews(Player& player, bool hearsEvents = true)
        : m_player(player),
          m_realm(player.zone->realm),
          m_guilds(m_realm.accounts.guilds),
          m_hearsEvents(hearsEvents && !player.guildNews.empty()) {}

    void Tell() {
        Guild* const own = m_guilds.Find(*m_player.account);
        for (auto& [index, guild] : m_guilds.all)
            if (!guild.members.empty()) TellRecord(guild);
        GuildMsgOwn self{.guild = 0, .key = {}, .rank = 0, .playerName = {}, .hallMapId = MISSIONS};
        Copy(self.playerName, m_player.character);
        if (own) {
            self.guild = own->index;
            self.key = own->key;
            self.rank = own->Find(*m_player.account)->rank;
            self.hallMapId = GuildGetHall(m_realm.world, *own);
        }
        Say(0, self);
        if (own) TellOwn(*own);
        for (auto& [index, guild] : m_guilds.all)
            TellInvitations(guild, own);
        const HoldersNews towns = HoldersFind(m_guilds);
        Say(0, towns.front);
        for (const GuildMsgHolder& holder : towns.holders)
            Say(holder.mapId, holder);
        TellGone();
    }

private:
    template <class Record>
    bool Say(u32 number, const Record& record) {
        return Say(number, record, record);
    }
    template <class Record>
    bool Say(u32 number, const Record& record, const Record& told) {  // false: he knows it
        TArray<u8> wire;
        MsgEncode(&wire, Record::FIELDS, &record, sizeof record);
        const std::pair key(record.id, number);
        m_named.insert(key);
        std::vector<u8>& known = m_player.guildNews[key];
        if (std::ranges::equal(known, wire)) return false;
        known.assign(wire.begin(), wire.end());
        m_player.session->Say(told);
        return true;
    }

    void TellGone() {
        std::erase_if(m_player.guildNews, [this](const auto& entry) {
            if (m_named.contains(entry.first)) return false;
            const auto [id, number] = entry.first;
            if (id == GuildMsgMember{}.id) m_player.session->Say(GuildMsgMemberGone{.memberId = number});
            if (id == GuildMsgInvitation{}.id) m_player.session->Say(GuildMsgInvitationGone{.index = number});
            if (id == GuildMsgAlliance{}.id) m_player.session->Say(GuildMsgAllianceGone{.guild = number});
            return true;
        });
    }

    void TellRecord(const Guild& guild) {
        GuildMsgRecord record{};
        record.guild = guild.index;
        Copy(record.name, guild.name);
        Copy(record.tag, guild.tag);
        record.status = guild.status;
        record.count = static_cast<u32>(guild.members.size());
        std::ranges::copy(guild.tabard, record.tabard);
        record.key = guild.key;
        record.values[0] = m_guilds.GetRank(guild);
        record.values[1] = guild.rating;
        record.region = TERRITORY_AMERICA;
        record.faction = guild.faction;
        record.factionPoints = guild.factionPoints;
        Say(guild.index, record);
    }

    void TellOwn(Guild& guild) {
        for (const Membership& member : guild.members)
            TellMember(member);
        GuildMsgMotd motd{};
        Copy(motd.text, guild.motd);
        Copy(motd.author, guild.motdAuthor);
        Say(0, motd);
        for (u32 number = 0; const GuildEvent& event : guild.history) {
            GuildMsgHistory history{.date = event.date, .codedText = {}};
            Describe(event).CopyTo(history.codedText);
            if (Say(number++, history) && m_hearsEvents) TellPlayer(m_player, Describe(event));
        }
        const Guild& leader = m_guilds.GetAllianceLeader(guild);
        if (&leader != &guild) {  // its words are for all allies
            GuildMsgAnnouncement announcement{};
            Copy(announcement.text, leader.motd);
            Say(0, announcement);
        }
        Say(leader.index, GuildMsgAlliance{.guild = leader.index, .joinDate = 0, .state = GUILD_ALLIANCE_LEADER});
        for (const Ally& ally : leader.allies)
            Say(ally.guild, GuildMsgAlliance{.guild = ally.guild, .joinDate = ally.date, .state = ally.state});
    }

    void TellMember(const Membership& member) {
        const auto& accounts = m_realm.accounts.GetAll();
        const auto place = std::ranges::find(accounts, member.account, &std::unique_ptr<Account>::get);
        const Player* const player = m_realm.players.Find(*member.account);
        // Who is only invited doesn't show the guild when he plays.
        const bool isThere = player && (player->session || member.account->session) && !player->character.empty() &&
                             member.rank != GUILD_RANK_INVITED;
        GuildMsgMember record{};
        record.memberId = 1 + static_cast<u32>(place - accounts.begin());
        record.onlineStatus = isThere ? member.account->onlineStatus : 0;
        Copy(record.name, member.name);
        Copy(record.characterName, record.onlineStatus || player == &m_player ? player->character : member.name);
        Copy(record.thirdName, member.inviter);
        if (!record.onlineStatus && member.lastSeen)
            record.offlineMinutes = std::max(TimeGetMinutes(), member.lastSeen) - member.lastSeen;
        record.joinDate = member.date;
        record.rank = member.rank;
        Say(record.memberId, record);
    }

    void TellInvitations(Guild& from, const Guild* own) {
        const auto tell = [&](u32 kind, const std::u16string& inviter, u32 date) {
            GuildMsgInvitation invitation{};
            invitation.index = GetInvitationIndex(from, kind);
            Copy(invitation.guildName, from.name);
            Copy(invitation.tag, from.tag);
            Copy(invitation.inviter, inviter);
            invitation.date = date;
            invitation.kind = kind;
            invitation.guildKey = from.key;
            GuildMsgInvitation told = invitation;  // once: his client counts on
            told.minutes = GuildCountMinutes(date);
            Say(invitation.index, invitation, told);
        };
        if (const Membership* const member = from.Find(*m_player.account); member && member->rank == GUILD_RANK_INVITED)
            tell(GUILD_INVITATION_MEMBER, member->inviter, member->date);
        if (const Membership* const guest = from.Find(*m_player.account); guest && guest->rank == GUILD_RANK_GUEST)
            tell(GUILD_INVITATION_GUEST, guest->inviter, guest->date);
        const Ally* const ally = own ? from.FindAlly(own->index) : nullptr;
        const auto leader = std::ranges::find(from.members, GUILD_RANK_LEADER, &Membership::rank);
        if (ally && ally->state == GUILD_ALLIANCE_INVITED && leader != from.members.end())
            tell(GUILD_INVITATION_ALLIANCE, leader->name, ally->date);
    }

    Player& m_player;
    CRealm& m_realm;
    CGuilds& m_guilds;
    const bool m_hearsEvents;
    std::set<std::pair<u32, u32>> m_named;
};

void Step(CRealm& realm, u32 nowMs) {  // members come and go
    constexpr u32 INTERVAL_MS = 1000;
    static u32 s_lastMs = nowMs;
    if (nowMs - s_lastMs < INTERVAL_MS) return;
    s_lastMs = nowMs;
    for (const auto& player : realm.players.GetAll()) {
        Guild* const guild =
            player->hasSheet && player->account->onlineStatus ? realm.accounts.guilds.Find(*player->account) : nullptr;
        if (guild && std::exchange(guild->Find(*player->account)->lastSeen, TimeGetMinutes()) != TimeGetMinutes())
            realm.accounts.SetChanged();
    }
    for (auto& [index, guild] : realm.accounts.guilds.all)
        if (std::erase_if(guild.members, [](const Membership& member) {
                return member.rank == GUILD_RANK_GUEST && GuildCountMinutes(member.date) >= GUEST_MINUTES;
            }))
            realm.accounts.SetChanged();
    GuildsTellChanges(realm);
}

// All of another guild than his client knows. It announces invitations, so it keeps those that he still has.
void TellOther(Player& player) {
    std::erase_if(player.guildNews, [](const auto& entry) { return entry.first.first != GuildMsgInvitation{}.id; });
    player.guild = GuildGetIndex(player);
    player.session->Say(GuildMsgOwn{.guild = 0, .key = {}, .rank = 0, .playerName = {}, .hallMapId = MISSIONS});
    CNews(player, false).Tell();
    player.session->Say(GuildMsgLoaded{});
}

const CGameModule s_module({}, {.step = Step});

}  // namespace

// A client keeps what it has heard on other maps, so it is first made to forget that.
void GuildsTellAll(Player& player) {
    player.guildNews.clear();
    for (const auto& [index, guild] : player.zone->realm.accounts.guilds.all)
        for (const u32 kind : {GUILD_INVITATION_ALLIANCE, GUILD_INVITATION_GUEST, GUILD_INVITATION_MEMBER})
            player.session->Say(GuildMsgInvitationGone{.index = GetInvitationIndex(guild, kind)});
    TellOther(player);
}

void GuildsTellChanges(CRealm& realm, const Player* cause) {
    for (const auto& player : realm.players.GetAll()) {
        if (!player->hasSheet) continue;
        if (player->guild == GuildGetIndex(*player)) {
            CNews(*player, player.get() != cause).Tell();
            continue;
        }
        const Guild& guild = realm.accounts.guilds.all[player->guild ? player->guild : GuildGetIndex(*player)];
        TellOther(*player);
        if (player.get() != cause && !guild.history.empty()) TellPlayer(*player, Describe(guild.history.back()));
    }
}

void GuildsShowCape(const Player& player) {
    for (const auto& member : player.zone->realm.players.GetAll())
        if (member->agent && member->guild == player.guild)
            member->zone->SayEvent(*member->agent, {.event = CHAR_EVENT_GUILD, .value = member->guild});
}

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
        Guild* const guild = IsThere(*hearer) ? guilds.Find(*hearer->account) : nullptr;
        const bool isAllied =
            guild && toAlliance && &guilds.GetAllianceLeader(*guild) == &guilds.GetAllianceLeader(*own);
        if ((guild == own || isAllied) && !hearer->account->Ignores(*player.account)) hearer->session->Say(line);
    }
}
