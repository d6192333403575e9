#pragma once
#include "Base/Coord.h"

// Salters' Shore, at the far end of the lake. As in the valley x runs east and y north, and water stands at height 0.
// All of its maps lie in this one land: Content/World/Maps.txt says where one arrives in each.

constexpr f32 SHORE_SIZE = 6144;
constexpr Rect4f SHORE_RECT = {0, 0, SHORE_SIZE, SHORE_SIZE};

constexpr Coord2f SHORE_STAGE{3050, 800};  // where the ferry lands, at the water in the south
constexpr Coord2f SHORE_QUAY{3050, 1500};  // the middle of the market
constexpr Coord2f SHORE_HALL{1050, 1500};  // of a guild
constexpr Coord2f SHORE_YARD{5000, 1500};  // where one learns to fight
constexpr Coord2f SHORE_MINE{1900, 3600};  // its mouth; the galleries lead from here to the north,
constexpr Coord2f SHORE_PIT{1200, 5300};   // down to the deepest one
constexpr Coord2f SHORE_CAMP{4500, 3050};  // of those who wait for a battle
constexpr Coord2f SHORE_RING{4500, 4700};  // the middle of the battlefield, of
constexpr f32 SHORE_RING_RADIUS = 850;
constexpr Coord2f SHORE_FIRE{170, 160};                         // of hall, yard and camp, from their middles
constexpr Coord2f SHORE_LAMPS[] = {{-100, -260}, {100, -260}};  // from the quay

f32 ShoreHeight(Coord2f at);
