#pragma once
#include "Frame/FrApi.h"

// When a match begins, a card for each team stands in a ring around the middle of the screen for a while. Nothing
// happens on other maps. It destroys itself.
void GmMatchCreate(FrameId parentId);
