#include "Realm/Guild.h"

#include <algorithm>
#include <utility>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Realm/Accounts.h"

namespace {

constexpr std::u16string_view SECTION = u"Guild ";  // and a number; no address has a blank

template <class Range, class Condition>
auto* FindIf(Range& range, const Condition& condition) {
    const auto found = std::ranges::find_if(range, condition);
    return found == range.end() ? nullptr : &*found;
}

template <class Condition>
Guild* FindGuild(std::map<u32, Guild>& guilds, const Condition& condition) {
    auto* const entry = FindIf(guilds, [&](auto& e) { return !e.second.members.empty() && condition(e.second); });
    return entry ? &entry->second : nullptr;
}

// The values of one key, one after the other: read or written by the same code.
class CLine {
public:
    CLine(HProfile profile, const char16_t* section, const char16_t* key, std::size_t number = ~0u)
        : m_profile(profile), m_section(section) {
        StrPrintf(m_key, number == ~0u ? u"%s" : u"%s%u", key, static_cast<u32>(number));
    }
    bool Exists() const { return *ProfileGetString(m_profile, m_section, m_key, u""); }

    template <class... Values>
    void Transfer(Values&... values) {
        (Move(values), ...);
    }

private:
    void Move(u32& value) { value = ProfileGetUnsigned(m_profile, m_section, m_key, value, m_index++); }
    void Move(std::u16string& value) { value = ProfileGetString(m_profile, m_section, m_key, u"", m_index++); }
    void Move(const u32& value) { ProfileSetUnsigned(m_profile, m_section, m_key, value, m_index++); }
    void Move(const std::u16string& value) { ProfileSetString(m_profile, m_section, m_key, value.c_str(), m_index++); }

    HProfile m_profile;
    const char16_t* m_section;
    char16_t m_key[32];
    u32 m_index = 0;
};

// A guild that is const is written, any other is read.
void TransferFacts(HProfile profile, const char16_t* section, auto& guild) {
    CLine(profile, section, u"Name").Transfer(guild.name, guild.tag);
    CLine(profile, section, u"Status").Transfer(guild.status, guild.rating, guild.services);
    CLine(profile, section, u"Faction").Transfer(guild.faction, guild.factionPoints);
    CLine(profile, section, u"Motd").Transfer(guild.motdAuthor, guild.motd);
    CLine tabard(profile, section, u"Tabard"), key(profile, section, u"Key");
    for (auto& value : guild.tabard)
        tabard.Transfer(value);
    for (auto& word : guild.key.words)
        key.Transfer(word);
}
void TransferMember(CLine line, auto& email, auto& member) {
    line.Transfer(email, member.name, member.rank, member.date, member.lastSeen, member.inviter);
}
void TransferEntry(CLine line, auto& entry) {
    if constexpr (requires { entry.state; })
        line.Transfer(entry.guild, entry.state, entry.date);
    else
        line.Transfer(entry.date, entry.text, entry.name);
}

template <class Entry>
void LoadList(HProfile profile, const char16_t* section, const char16_t* key, std::vector<Entry>& list) {
    while (CLine(profile, section, key, list.size()).Exists()) {
        const CLine line(profile, section, key, list.size());
        TransferEntry(line, list.emplace_back());
    }
}

}  // namespace

Membership* Guild::Find(const Account& account) {
    return FindIf(members, [&](const Membership& member) { return member.account == &account; });
}
Membership* Guild::Find(const char16_t* memberName) {
    return FindIf(members, [&](const Membership& member) { return !StrCmpI(member.name.c_str(), memberName); });
}
Ally* Guild::FindAlly(u32 guild) {
    return FindIf(allies, [guild](const Ally& ally) { return ally.guild == guild; });
}
bool Guild::HasAllies() const {
    return std::ranges::count(allies, GUILD_ALLIANCE_MEMBER, &Ally::state);
}

void Guild::Record(EGuildEvent event, const std::u16string& name) {
    constexpr std::size_t MAX_EVENTS = 1000;
    if (history.size() < MAX_EVENTS) history.push_back({GuildGetDate(), event, name});
}

u32 GuildGetDate() {
    constexpr u32 DAYS_1900_TO_2001 = 36890, DAY = 24 * 60;
    const u32 minutes = TimeGetMinutes();
    return (minutes / DAY + DAYS_1900_TO_2001) | minutes % DAY << 16;
}

u32 GuildCountMinutes(u32 date) {
    constexpr u32 DAY = 24 * 60, DAYS = 0xFFFF;
    const auto toMinutes = [](u32 compact) { return (compact & DAYS) * DAY + (compact >> 16); };
    return toMinutes(GuildGetDate()) - toMinutes(date);
}

bool CGuilds::IsSection(const char16_t* section) {
    return std::u16string_view(section).starts_with(SECTION);
}

void CGuilds::Load(HProfile profile, const char16_t* section, CAccounts& accounts) {
    const u32 index = ProfileGetUnsigned(profile, section, u"Index", 0);
    if (!index || all.contains(index)) return;
    Guild guild;
    guild.index = index;
    TransferFacts(profile, section, guild);
    if (guild.key.IsNone()) guild.key = MakeKey();
    for (u32 i = 0; CLine(profile, section, u"Member", i).Exists(); ++i) {
        std::u16string email;
        Membership member{};
        TransferMember({profile, section, u"Member", i}, email, member);
        member.account = accounts.Find(email.c_str());
        const bool isTaken = member.account && member.rank >= GUILD_RANK_MEMBER && Find(*member.account);
        if (member.account && !isTaken && member.rank && member.rank < GUILD_RANKS) guild.members.push_back(member);
    }
    LoadList(profile, section, u"Ally", guild.allies);
    LoadList(profile, section, u"Event", guild.history);
    all[index] = std::move(guild);
}

void CGuilds::Save(HProfile profile) const {
    for (const auto& [index, guild] : all) {
        char16_t section[32];
        StrPrintf(section, u"%s%u", SECTION.data(), index);
        ProfileSetUnsigned(profile, section, u"Index", index);
        TransferFacts(profile, section, guild);
        for (u32 i = 0; const Membership& member : guild.members)
            TransferMember({profile, section, u"Member", i++}, std::as_const(member.account->email), member);
        for (u32 i = 0; const Ally& ally : guild.allies)
            TransferEntry({profile, section, u"Ally", i++}, ally);
        for (u32 i = 0; const GuildEvent& event : guild.history)
            TransferEntry({profile, section, u"Event", i++}, event);
    }
}

Guild* CGuilds::Find(const Account& account) {
    return FindGuild(
        all, [&](Guild& guild) { return guild.Find(account) && guild.Find(account)->rank >= GUILD_RANK_MEMBER; });
}
Guild* CGuilds::Find(const char16_t* name) {
    return FindGuild(all, [&](const Guild& guild) { return !StrCmpI(guild.name.c_str(), name); });
}

Guild* CGuilds::Find(const GameKey& key) {
    return FindGuild(all, [&](const Guild& guild) { return guild.key == key; });
}

u32 CGuilds::GetRank(const Guild& guild) const {
    const auto isBetter = [&](const auto& other) {
        return !other.second.members.empty() && other.second.rating > guild.rating;
    };
    return 1 + static_cast<u32>(std::ranges::count_if(all, isBetter));
}

Guild& CGuilds::GetAllianceLeader(Guild& guild) {
    Guild* const leader = FindGuild(all, [&](Guild& other) {
        return other.FindAlly(guild.index) && other.FindAlly(guild.index)->state == GUILD_ALLIANCE_MEMBER;
    });
    return leader ? *leader : guild;
}

void CGuilds::DropInvitations(const Account& account) {
    for (auto& [index, guild] : all)
        std::erase_if(guild.members, [&](const Membership& member) {
            return member.account == &account && member.rank == GUILD_RANK_INVITED;
        });
}

Guild& CGuilds::Found(Account& account, const std::u16string& character, const char16_t* name, const char16_t* tag) {
    constexpr u32 FACTION_OF_THE_VALLEY = 0;
    DropInvitations(account);
    const u32 index = all.empty() ? 1 : all.rbegin()->first + 1;
    Guild& guild = all[index];
    guild.index = index;
    guild.key = MakeKey();
    guild.name = name;
    guild.tag = tag;
    guild.faction = FACTION_OF_THE_VALLEY;
    guild.members.push_back({&account, character, GUILD_RANK_LEADER, GuildGetDate()});
    guild.Record(GUILD_EVENT_FOUNDED, character);
    return guild;
}
