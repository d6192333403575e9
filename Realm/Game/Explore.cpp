#include "Realm/Game/Explore.h"

#include <algorithm>
#include <bit>
#include <numeric>

#include "Game/Account/AccountWire.h"
#include "Game/Char/CharWire.h"
#include "Realm/Realm.h"
#include "Text/ConstWorldMap.h"

namespace {

constexpr u32 COLUMNS = 128, ROWS = 64, WORDS = COLUMNS * ROWS / 32;
constexpr f32 MAP_UNIT = 96, CELL = 32;  // game units in one of the map, and those on the side of a cell
constexpr f32 SIGHT = 5000 / MAP_UNIT;
constexpr f32 KNOWN_PER_LEVEL = 22;  // who begins at a higher level has been around

Coord2f GetPlace(const Player& player) {
    const Coord2f game = player.agent->point;
    return player.zone->map.onWorldMap + Coord2f{game.x, -game.y} * (1 / MAP_UNIT);
}
u32 GetCell(f32 at, u32 count) {
    return static_cast<u32>(std::clamp(at / CELL, 0.0f, static_cast<f32>(count - 1)));
}

// Each world has a map of its own.
constexpr char16_t ELSEWHERE[] = u"Explored";
std::vector<u32>& GetExplored(Player& player) {
    const u32 world = ConstMissionGetData(player.zone->map.id).world;
    return world == WORLD_OF_THE_VALLEY ? player.sheet.explored : player.sheet.notes[ELSEWHERE];
}

bool Reveal(Player& player, f32 radius) {  // true: something is new
    const Coord2f centre = GetPlace(player);
    std::vector<u32>& explored = GetExplored(player);
    bool isNew = false;
    for (u32 y = GetCell(centre.y - radius, ROWS); y <= GetCell(centre.y + radius, ROWS); ++y) {
        for (u32 x = GetCell(centre.x - radius, COLUMNS); x <= GetCell(centre.x + radius, COLUMNS); ++x) {
            const Coord2f middle = Coord2f{static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f} * CELL;
            if (GetDistance(middle, centre) > radius) continue;
            u32& word = explored[(y * COLUMNS + x) / 32];
            isNew |= !(word >> x % 32 & 1);
            word |= 1u << x % 32;
        }
    }
    return isNew;
}

void Tell(const Player& player, const std::vector<u32>& explored) {
    CharMsgExplored message{.width = COLUMNS, .height = ROWS, .wordCount = WORDS};
    std::ranges::copy(explored, message.words);
    player.session->Say(message);
}

void TellAll(Player& player) {
    std::vector<u32>& explored = GetExplored(player);
    const bool isFirstGame = explored.empty();
    explored.resize(WORDS);
    const bool isAtHome = isFirstGame && &explored == &player.sheet.explored;
    Reveal(player, SIGHT + (isAtHome ? KNOWN_PER_LEVEL * static_cast<f32>(player.sheet.GetLevel() - 1) : 0));
    Tell(player, explored);
}

// ---- Places ----

const CNote s_visited(u"Visited");  // of a character: the maps; none: it has never played

void Visit(Player& player) {
    std::vector<u32> visited = s_visited.GetAll(player.sheet.notes);
    const MapInfo& here = player.zone->map;
    if (std::ranges::count(visited, here.id)) return;
    if (!visited.empty() && here.isOutpost && !player.zone->hall)
        player.session->Say(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_MAP, .unlock = here.id});
    visited.clear();
    for (const MapInfo& map : player.zone->realm.world.maps)
        if (ExploreKnows(player, map.id)) visited.push_back(map.id);
    s_visited.Set(player.sheet.notes, visited);
}

void Live(Player& player) {
    if (Reveal(player, SIGHT)) Tell(player, GetExplored(player));
}

const CGameModule s_module({}, {.live = Live, .arrive = [](Player& player) {
                                    TellAll(player);
                                    Visit(player);
                                }});

}  // namespace

bool ExploreKnows(const Player& player, u32 mapId) {
    const std::vector<u32> visited = s_visited.GetAll(player.sheet.notes);
    const bool hasBeenAround = visited.empty() && player.sheet.GetLevel() > 1;
    return hasBeenAround || mapId == player.zone->map.id || std::ranges::count(visited, mapId);
}

u32 ExploreCount(const Sheet& sheet) {
    const auto count = [](const std::vector<u32>& explored) {
        return std::accumulate(explored.begin(), explored.end(), 0u,
                               [](u32 sum, u32 word) { return sum + static_cast<u32>(std::popcount(word)); });
    };
    const auto elsewhere = sheet.notes.find(ELSEWHERE);
    return count(sheet.explored) + (elsewhere == sheet.notes.end() ? 0 : count(elsewhere->second));
}

void ExploreShowWatched(Player& player) {
    constexpr f32 LAND = CGround::CELLS * CGround::CELL_SIZE / MAP_UNIT;  // on each side
    const Coord2f corner = player.zone->map.onWorldMap;                   // in the south-west
    std::vector<u32> explored = GetExplored(player);
    explored.resize(WORDS);
    for (u32 y = GetCell(corner.y - LAND - SIGHT, ROWS); y <= GetCell(corner.y + SIGHT, ROWS); ++y)
        for (u32 x = GetCell(corner.x - SIGHT, COLUMNS); x <= GetCell(corner.x + LAND + SIGHT, COLUMNS); ++x)
            explored[(y * COLUMNS + x) / 32] |= 1u << x % 32;
    Tell(player, explored);
}
