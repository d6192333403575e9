#pragma once
#include "Event/Event.h"

// The client's event context: from its first tick on the game runs here, on the thread that owns the window.

void MainOnCreate(const EventInfo& info, const void* payload);  // EVENT_START with a LoginBlock, and the preferences
