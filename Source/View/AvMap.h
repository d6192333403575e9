#pragma once
#include "Map/MapTypes.h"
#include "Text/ConstMission.h"

// What the agent views remember of the map while it is loaded.

void AvMapLoaded();
void AvMapUnload();
u32 AvMapGetMode();      // EMissionMap
u32 AvMapGetMapFlags();  // EMissionFlags
u32 AvMapGetMapType();   // EMissionCategory
Coord3f AvMapGroundPoint(Coord2f point, u32 plane);
