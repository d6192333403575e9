#pragma once
#include <span>

#include "Map/MapTypes.h"
#include "Model/MdlApi.h"

// Footprints on the ground. There is room for some in each chunk of the map; then the oldest ones go.

void AvFootprintStartup();
void AvFootprintShutdown();
// Feet: 0 and 1 of women, 2 and 3 of men. Soft ground alone takes them.
void AvFootprintAdd(const MapPoint& point, const Coord3f& position, Coord2f direction, f32 size, u32 foot);
bool AvFootprintCollectRender(ModelList* models);  // those around the camera

// The way that the own character has come on this map, as points that keep their distance. It only grows.
void AvFootprintMarkVisited(Coord2f point);
std::span<const Coord2f> AvFootprintGetTrail();
