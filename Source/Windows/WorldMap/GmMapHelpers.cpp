/*
 * Converts between positions in the game and on the world map, and decides which places and ports
 * the character gets to see there. The position functions build on each other: a mission's area or
 * marker gives its point, and the loaded map's area is the frame for converting game coordinates.
 * Missing data is passed on as zeros, an empty area, MAP_NOWHERE or MISSIONS, and callers have to
 * test for these.
 */
#include "Windows/WorldMap/GmMapHelpers.h"

#include <algorithm>

#include "Base/Math.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Map/MapApi.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"

namespace {

bool IsUnlocked(u32 mission) {
    return mission != MISSIONS && CharCliGetUnlockedMaps()->IsSet(mission);
}

// A category that isn't listed here gets all three flags, so a new one shows up in full until it
// has a case.
u32 GetDisplayOfCategory(u32 category) {
    constexpr u32 CATEGORY_UNSHOWN = 14, CATEGORY_DUNGEON = 17, CATEGORY_DEEP_DUNGEON = 18;
    switch (category) {
        case MISSION_CATEGORY_EXPLORABLE:
            return MAP_DISPLAY_MARKER;
        case CATEGORY_UNSHOWN:
            return 0;
        case CATEGORY_DUNGEON:
        case CATEGORY_DEEP_DUNGEON:
            return MAP_DISPLAY_PLACE;
    }
    return MAP_DISPLAY_CLICKABLE | MAP_DISPLAY_PLACE | MAP_DISPLAY_MARKER;
}

}  // namespace

MapArea MapArea::Of(const Rect4i& rect) {
    return {{static_cast<f32>(rect.left), static_cast<f32>(rect.top)},
            {static_cast<f32>(rect.right), static_cast<f32>(rect.bottom)}};
}

bool MapArea::Contains(Coord2f point) const {
    // The far edges are outside, so a point on the border of two adjoining areas is in just one of
    // them, and an empty area contains nothing.
    return point.x >= min.x && point.x < max.x && point.y >= min.y && point.y < max.y;
}

bool MapArea::Overlaps(const MapArea& other) const {
    return std::max(min.x, other.min.x) < std::min(max.x, other.max.x) &&
           std::max(min.y, other.min.y) < std::min(max.y, other.max.y);
}

MapArea MapArea::United(const MapArea& other) const {
    // Empty areas aren't left out: one of all 0 would stretch the result to the map's corner.
    return {{std::min(min.x, other.min.x), std::min(min.y, other.min.y)},
            {std::max(max.x, other.max.x), std::max(max.y, other.max.y)}};
}

Coord2f MapArea::ClampCentre(Coord2f centre, Coord2f size) const {
    // Centres keep half a view from each edge. In an area from 0 to 100, a view of 40 may be
    // centred from 20 to 80; one of 120 gives 60 and 40, the wrong way round, and so the middle,
    // 50.
    const MapArea room = Grown(size * -0.5f);
    const auto clamp = [](f32 value, f32 low, f32 high) {
        return low < high ? std::clamp(value, low, high) : (low + high) / 2;
    };
    return {clamp(centre.x, room.min.x, room.max.x), clamp(centre.y, room.min.y, room.max.y)};
}

// ---- Positions ----

MapArea GmMapGetMissionMapRect(u32 mission) {
    const MissionRow& row = ConstMissionGetData(mission);
    const bool isOutpost = MissionCliGetMap() == MISSION_MAP_OUTPOST;
    const Rect4i& own = isOutpost ? row.outpostRect : row.missionRect;
    return MapArea::Of(own != Rect4i{} ? own : isOutpost ? row.missionRect : row.outpostRect);
}

MapArea GmMapGetCurrentMapRect() {
    const MapArea rect = GmMapGetMissionMapRect(MissionCliGetMapId());
    // The empty area still carries the point in its min, and GmMapGameToMapPoint returns that for
    // positions in the game, so they all fall on the map's marker.
    return rect != MapArea{} ? rect : MapArea::Around(GmMapGetMissionPoint(MissionCliGetMapId()), {});
}

Coord2f GmMapGetMissionPoint(u32 mission) {
    const Coord2u marker = ConstMissionGetData(mission).marker;
    return marker != Coord2u{} ? MapToFloat(marker) : GmMapGetMissionMapRect(mission).Centre();
}

Coord2f GmMapGetMissionLabelPoint(const MapArea& mapRect, u32 mission) {
    constexpr Coord2f ABOVE_MARKER{0, -35};
    // This has to come before the row is looked up, as MISSIONS and above have none.
    if (mission >= MISSIONS || mapRect.IsEmpty()) return MAP_NOWHERE;
    const MissionRow& row = ConstMissionGetData(mission);
    const Coord2f point = GmMapGetMissionPoint(mission);
    if (row.world != MissionCliGetMapWorld() || point == Coord2f{}) return MAP_NOWHERE;
    // A marker at (400, 300) has its label at (400, 265), which is higher up because y counts
    // downwards. The middle of an area can fall on half a unit and is rounded down.
    return row.marker != Coord2u{} ? point + ABOVE_MARKER : Coord2f{std::floor(point.x), std::floor(point.y)};
}

Coord2f GmMapGameToMapPoint(const MapArea& mapRect, Coord2f gamePoint) {
    if (!MapIsSomewhere(gamePoint)) return MAP_NOWHERE;
    if (mapRect.IsEmpty()) return mapRect.min;
    const Rect4f game = MapGetRect();
    // The game's y grows upwards, so it is measured from the top edge: 960 right of the left edge
    // and 480 below the top is 10 and 5 units from the area's corner.
    return mapRect.min + Coord2f{(gamePoint.x - game.left) / MAP_UNIT, (game.top - gamePoint.y) / MAP_UNIT};
}

Coord2f GmMapMapToGamePoint(const MapArea& mapRect, Coord2f point) {
    const Rect4f game = MapGetRect();
    return Coord2f{game.left, game.top} + MapFlip(point - mapRect.min) * MAP_UNIT;
}

Coord2f GmMapGetAgentPoint(const MapArea& mapRect, u32 agentId) {
    const Coord3f position = AvGetPosition(agentId);
    return GmMapGameToMapPoint(mapRect, {position.x, position.y});
}

Coord2f GmMapGetHeading(bool live) {
    const Coord3f look = GmCamGetLookVector(live);
    const Coord2f heading = MathNormalize(Coord2f{look.x, look.y});
    // A camera that looks straight up or down has no direction on the ground; callers still get a
    // length of 1.
    return heading != Coord2f{} ? heading : Coord2f{0, 1};
}

std::optional<UiMsgQuest> GmMapGetActiveQuest() {
    UiMsgQuest active;
    return CharCliQuestGetActive(&active.quest, &active.marker, &active.mapId) ? std::optional(active) : std::nullopt;
}

u32 GmMapGetActiveQuestMap() {
    const std::optional<UiMsgQuest> active = GmMapGetActiveQuest();
    return active ? active->mapId : MISSIONS;
}

bool GmMapShowFootprints(u32 mapKind, u32 missionFlags) {
    return mapKind != MISSION_MAP_OUTPOST && !(missionFlags & MISSION_TEAMS);
}

bool MapUsesOwnImage() {
    const MissionRow& row = ConstMissionGetData(MissionCliGetMapId());
    return row.minimap &&
           (MissionCliIsObserver() || (MissionCliGetMap() == MISSION_MAP_GAME && row.flags & MISSION_TEAMS));
}

// ---- Places ----

u32 MapResolveMission(u32 mission) {
    const MissionRow& testMissionData = ConstMissionGetData(mission);
    // Only one step is taken: a successor that itself stands for another isn't followed.
    if (!(testMissionData.flags & MISSION_STANDS_FOR_SUCCESSOR)) return mission;
    ASSERT(MISSIONS != testMissionData.successor);
    return testMissionData.successor;
}

u32 MapGetMissionDisplayFlags(u32 mission) {
    mission = MapResolveMission(mission);
    const MissionRow& row = ConstMissionGetData(mission);
    const u32 flags = GetDisplayOfCategory(row.category);
    const bool isLocked = !(row.flags & MISSION_PORT) && !IsUnlocked(mission);
    const bool hasNoPoint = flags & MAP_DISPLAY_PLACE && row.marker == Coord2u{};
    if (!(row.flags & MISSION_HIDDEN) && !isLocked && !hasNoPoint) return flags;
    // The active quest's map keeps its name even when hidden or locked, but no picture and no
    // click. A dungeon has no marker flag to keep, so it stays out.
    return mission == GmMapGetActiveQuestMap() ? flags & MAP_DISPLAY_MARKER : 0;
}

std::vector<u32> MapGetPortList(u32 sourceWorld) {
    constexpr u32 MISSION_SECOND_PORT = 857;
    ASSERT(sourceWorld < WORLDS);
    std::vector<u32> ports;
    if (MissionCliIsObserver()) return ports;
    const bool isPvp = CharCliIsPvpCharacter();
    for (u32 chapter = CHAPTERS - 1; chapter && !isPvp; --chapter)
        if (MissionCliGetPvmChapterMask() >> chapter & 1 && IsUnlocked(ConstChapterGetPort(chapter)))
            ports.push_back(ConstChapterGetPort(chapter));
    // Port 0 is left out of the loop above and has its own rule: others need at least one port in
    // the list, while a PvP character needs to be somewhere else than in that world.
    const bool reachesBattles = isPvp ? sourceWorld != MAP_WORLD_OF_BATTLES : !ports.empty();
    if (reachesBattles && ConstChapterGetPort(0) != MISSIONS) ports.push_back(ConstChapterGetPort(0));

    const auto getWorld = [](u32 mission) { return ConstMissionGetData(mission).world; };
    // Joins only when the list already has a port in the same world, so this has to come last.
    if (IsUnlocked(MISSION_SECOND_PORT) && std::ranges::count(ports, getWorld(MISSION_SECOND_PORT), getWorld))
        ports.push_back(MISSION_SECOND_PORT);
    return ports;
}

u32 MapGetLocationFaction(u32 mission) {
    const MissionRow& row = ConstMissionGetData(mission);
    if (row.world != MAP_WORLD_OF_FACTIONS) return MAP_FACTION_NONE;
    if (row.faction != MAP_FACTION_NONE || !row.factionThreshold) return row.faction;
    // An undecided place changes sides with the front: at a threshold of 5, a front of 4 gives it
    // to 1 and a front of 5 to 0.
    return GuildCliGetFactionFront() < row.factionThreshold ? 1 : 0;
}

u32 MapFactionColor(u32 faction) {
    constexpr u32 COLOR_BLUE = 1, COLOR_RED = 2, COLOR_NEUTRAL = 5;
    return faction == 0 ? COLOR_BLUE : faction == 1 ? COLOR_RED : COLOR_NEUTRAL;
}
