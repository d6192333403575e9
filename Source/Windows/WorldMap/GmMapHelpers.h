#pragma once
#include <limits>
#include <optional>
#include <vector>

#include "Game/Char/CharUiMsg.h"

// Where things lie on the world map, and what the character may see of its places. The map counts in units of its own
// from the world's upper left corner, with y downwards. It is drawn with y negated: in "drawing space".

constexpr f32 MAP_UNIT = 96;  // game units
constexpr Coord2f MAP_NOWHERE{std::numeric_limits<f32>::infinity(), std::numeric_limits<f32>::infinity()};

constexpr bool MapIsSomewhere(Coord2f point) {
    return point.x <= std::numeric_limits<f32>::max();
}
constexpr Coord2f MapFlip(Coord2f point) {  // into drawing space, or out of it
    return {point.x, -point.y};
}
constexpr Coord2f MapToFloat(Coord2u point) {
    return {static_cast<f32>(point.x), static_cast<f32>(point.y)};
}
constexpr f32 MapDistanceSq(Coord2f a, Coord2f b) {
    return MathDot(a - b, a - b);
}

struct MapArea {
    static MapArea Of(const Rect4i& rect);
    static MapArea Around(Coord2f centre, Coord2f size) { return {centre - size * 0.5f, centre + size * 0.5f}; }

    Coord2f Size() const { return max - min; }
    Coord2f Centre() const { return (min + max) * 0.5f; }
    Rect4f ToDrawing() const { return {min.x, -max.y, max.x, -min.y}; }
    bool IsEmpty() const { return min.x >= max.x || min.y >= max.y; }
    bool Contains(Coord2f point) const;
    bool Overlaps(const MapArea& other) const;
    MapArea Grown(Coord2f margin) const { return {min - margin, max + margin}; }
    MapArea United(const MapArea& other) const;
    // The nearest centre from which a view of that size stays inside; the area's own on an axis where it can't.
    Coord2f ClampCentre(Coord2f centre, Coord2f size) const;
    bool operator==(const MapArea&) const = default;

    Coord2f min, max;
};

// ---- Positions ----
MapArea GmMapGetMissionMapRect(u32 mission);  // for the kind of map that is loaded; all 0: it has none
MapArea GmMapGetCurrentMapRect();             // without one, an empty area at the map's point
Coord2f GmMapGetMissionPoint(u32 mission);    // its marker, else the middle of its area
Coord2f GmMapGetMissionLabelPoint(const MapArea& mapRect, u32 mission);  // or MAP_NOWHERE
// `mapRect` is that of the loaded map. What is nowhere in the game is nowhere on the map.
Coord2f GmMapGameToMapPoint(const MapArea& mapRect, Coord2f gamePoint);
Coord2f GmMapMapToGamePoint(const MapArea& mapRect, Coord2f point);
Coord2f GmMapGetAgentPoint(const MapArea& mapRect, u32 agentId);  // it has a view
Coord2f GmMapGetHeading(bool live);                               // of the camera, in the game; of length 1

std::optional<UiMsgQuest> GmMapGetActiveQuest();
u32 GmMapGetActiveQuestMap();  // or MISSIONS
bool GmMapShowFootprints(u32 mapKind, u32 missionFlags);
bool MapUsesOwnImage();  // the loaded map is shown by itself, not as a part of its world

// ---- Places ----
enum EMapDisplay : u32 {
    MAP_DISPLAY_CLICKABLE = 0x1,
    MAP_DISPLAY_PLACE = 0x2,   // has a picture
    MAP_DISPLAY_MARKER = 0x4,  // has its name written
};
u32 MapGetMissionDisplayFlags(u32 mission);
u32 MapResolveMission(u32 mission);  // its successor, when it stands for that
std::vector<u32> MapGetPortList(u32 sourceWorld);

constexpr u32 MAP_WORLD_OF_FACTIONS = 2, MAP_WORLD_OF_BATTLES = 3;
constexpr u32 MAP_FACTION_NONE = 4;
u32 MapGetLocationFaction(u32 mission);  // 0, 1 or none
u32 MapFactionColor(u32 faction);        // a team's colour id
