#pragma once
#include "Realm/Game/Zone.h"

// Those whom nobody steers: people, beasts, heroes and henchmen. Here the world's time passes, too.

void MindsPopulate(CZone& zone);
Agent MindsMakeAgent(const Person& person, Coord2f point);
void MindsStep(CZone& zone, f32 seconds);
