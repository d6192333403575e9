#pragma once
#include "Base/Types.h"

// Maps that decide for themselves which skills may be used: all of them, or those of a deck that is drawn from a seed.

bool ConstMissionAllowsAllSkills(u32 mapId);
bool ConstSealedDeckIsMap(u32 mapId);
// Profession 0 asks for the skills that are common to all. Without a seed the deck holds every skill.
bool ConstSealedDeckHasSkill(u32 skill, u32 seed, u32 profession, bool isElite);
