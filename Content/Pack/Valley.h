#pragma once
#include "Base/Coord.h"

// The land around Tarn Hollow, as one function: the map, the pictures and the world map all show the same hills. x
// runs east and y north, from 0 to VALLEY_SIZE on the map itself; the function has no edge. Water stands at height 0.

constexpr f32 VALLEY_SIZE = 12288;
constexpr Coord2f VALLEY_LANDING{7350, 4550};  // where the path begins, at the water
constexpr Coord2f VALLEY_HOUSES{6350, 5450};
constexpr Coord2f VALLEY_BRIDGE{5300, 6800};
constexpr Coord2f VALLEY_BRIDGE_WAY{-125, 250};  // from its middle to its northern end
constexpr f32 VALLEY_BRIDGE_HEIGHT = 70;         // of both ends
constexpr Coord2f VALLEY_LAKE{8500, 3700};
constexpr Coord2f VALLEY_RUIN{4300, 8700};

f32 ValleyHeight(Coord2f at);
f32 ValleySlope(Coord2f at);         // 1: 45 degrees
f32 ValleyPathDistance(Coord2f at);  // to the middle of the path
bool ValleyIsWooded(Coord2f at);
