#pragma once
#include "Realm/Game/Zone.h"

// Skills that are learned from the fallen, one for each victory: `Captures` in People.txt lists what somebody can do.

bool CaptureHas(const World& world, u32 skill);  // somebody can do it, and so nobody teaches it
