#pragma once
#include "Game/Char/CharConstWire.h"
#include "Text/ConstChar.h"

// Tables and small functions about characters that keep no state.

// ---- The appearance word ----
u32 CharCliAppearanceGet(u32 slot, u32 appearance);
u32 CharCliAppearanceSet(u32 slot, i32 value);  // in the place of its slot, to be or-ed in; -1: the mask of the slot

// ---- Tables ----
// Goes through the skills that players can use. Index starts at 0; false at the end.
bool SkillIterNext(u32 campaign, u32 profession, u32* index, u32* skill);
u32 SkillPriceTable(u32 pointsSpent);  // gold for the next skill at a trainer
// The bounds of the level step that holds the experience; next is 0xFFFFFFFF behind the last one.
void CharCliGetExperienceRange(u32 experience, u32* start, u32* next);
