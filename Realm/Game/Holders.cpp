/*
 * Works out from the favour guilds have earned who holds each town that can change hands.
 * FindStrongest finds the leading alliance of each people, the difference of their points sets the
 * front, and the front is held against each town's threshold. Nothing is kept between calls, so
 * the result always fits the guilds as they are.
 */
#include "Realm/Game/Holders.h"

#include <algorithm>

#include "Base/Str.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 LAKEFOLK = 0, HILLFOLK = 1;
constexpr i64 BALANCE = 5000;  // where the front stands while both are owed alike

struct Strongest {
    const Guild* leader = nullptr;
    u64 points = 0;
};

// Sums by alliance leader, in 64 bits so that many guilds can't overflow. The map is ordered by
// address, so the winner is picked in the order of the guilds: of equals the first wins. Without
// points there is none.
Strongest FindStrongest(CGuilds& guilds, u32 faction) {
    std::map<const Guild*, u64> alliances;
    for (auto& [index, guild] : guilds.all)
        if (!guild.members.empty() && guild.faction == faction)
            alliances[&guilds.GetAllianceLeader(guild)] += guild.factionPoints;
    Strongest strongest;
    for (auto& [index, guild] : guilds.all)  // in an order of their own
        if (const auto found = alliances.find(&guild); found != alliances.end() && found->second > strongest.points)
            strongest = {&guild, found->second};
    return strongest;
}

}  // namespace

HoldersNews HoldersFind(CGuilds& guilds) {
    constexpr i64 MAX_FRONT = 1'000'000, MAX_SHOWN = 0xFFFF;
    const Strongest sides[] = {FindStrongest(guilds, LAKEFOLK), FindStrongest(guilds, HILLFOLK)};
    const i64 lead = static_cast<i64>(sides[LAKEFOLK].points) - static_cast<i64>(sides[HILLFOLK].points);
    HoldersNews news;
    // With 20,000 points against 8,000 the front is at 17,000; the other way round it would be
    // -7,000 and stops at 0.
    news.front.value = static_cast<u32>(std::clamp<i64>(BALANCE + lead, 0, MAX_FRONT));
    for (u32 mapId = 0; mapId < MISSIONS; ++mapId) {
        const u32 threshold = ConstMissionGetData(mapId).factionThreshold;
        if (!threshold) continue;
        GuildMsgHolder& holder = news.holders.emplace_back();
        holder.mapId = mapId;
        // A front exactly at the threshold still leaves the town to the lakefolk.
        holder.faction = news.front.value < threshold ? HILLFOLK : LAKEFOLK;
        holder.isLast = true;  // any of them may be the only one that is told
        const auto& [leader, points] = sides[holder.faction];
        // The town is told all the same, with its people but without a name.
        if (!leader) continue;
        holder.count = static_cast<u32>(std::min<u64>(points, MAX_SHOWN));
        StrCopy(holder.name, leader->name.c_str(), arrsize(holder.name));
        StrCopy(holder.tag, leader->tag.c_str(), arrsize(holder.tag));
        std::ranges::copy(leader->tabard, holder.tabard);
    }
    return news;
}
