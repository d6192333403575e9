#pragma once
#include "Realm/Game/Zone.h"

// Those whom nobody steers: people, beasts, heroes and henchmen. Here the world's time passes, too.

void MindsPopulate(CZone& zone);
Agent MindsMakeAgent(const Person& person, Coord2f point);
// Those of this section of People.txt whom the map awaits come to their places, with this level or, without one, their
// own. They don't come back when they die.
std::vector<Agent*> MindsCall(CZone& zone, std::u16string_view person, u32 level = 0);
void MindsStep(CZone& zone, f32 seconds);
