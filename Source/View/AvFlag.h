#pragma once
#include "Map/MapTypes.h"

// The flags that players put on the ground to send their companions there.

constexpr u32 AV_FLAGS = 8;

void AvFlagSet(u32 flag, const MapPoint& point);  // nothing shows while labels are hidden
void AvFlagClear(u32 flag);
