#include "Realm/Game/Achievements.h"

#include <algorithm>

#include "Realm/Game/Explore.h"
#include "Realm/Realm.h"

namespace {

const CNote s_achieved(u"Achieved");  // for each map one number: the map, and behind it the bits of EAchievement
constexpr u32 ENTRY_OF_MAP = 256;

const CGameModule s_module({}, {.arrive = AchievementsTell});

}  // namespace

void AchievementAdd(Player& player, u32 mapId, EAchievement achievement, u32 medal) {
    constexpr u32 BITS_OF_MEDAL = 3;
    std::vector<u32> entries = s_achieved.GetAll(player.sheet.notes);
    auto entry = std::ranges::find(entries, mapId, [](u32 number) { return number / ENTRY_OF_MAP; });
    if (entry == entries.end()) entry = entries.insert(entry, mapId * ENTRY_OF_MAP);
    if ((*entry >> achievement & BITS_OF_MEDAL) >= medal) return;
    *entry = (*entry & ~(BITS_OF_MEDAL << achievement)) | medal << achievement;
    s_achieved.Set(player.sheet.notes, entries);
    AchievementsTell(player);
}

bool AchievementHas(const Player& player, u32 mapId) {
    const auto isOfMap = [mapId](u32 entry) { return entry / ENTRY_OF_MAP == mapId; };
    return std::ranges::any_of(s_achieved.GetAll(player.sheet.notes), isOfMap);
}

void AchievementsTell(Player& player) {
    CharMsgMapBits bits{.primaryCount = arrsize(bits.primary),
                        .completeCount = arrsize(bits.complete),
                        .primaryAltCount = arrsize(bits.primaryAlt),
                        .completeAltCount = arrsize(bits.completeAlt),
                        .extraCount = arrsize(bits.extra),
                        .unlockedCount = arrsize(bits.unlocked)};
    u32* const kinds[] = {bits.primary, bits.complete, bits.primaryAlt, bits.completeAlt, bits.extra};
    const auto set = [](u32* words, u32 map) { words[map / 32] |= 1u << map % 32; };
    for (const u32 entry : s_achieved.GetAll(player.sheet.notes))
        for (u32 bit = 0; bit < arrsize(kinds); ++bit)
            if (entry >> bit & 1) set(kinds[bit], entry / ENTRY_OF_MAP);
    for (const MapInfo& map : player.zone->realm.world.maps)
        if (ExploreKnows(player, map.id)) set(bits.unlocked, map.id);
    player.session->Say(bits);
}
