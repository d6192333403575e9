#pragma once
#include "Model/MdlApi.h"

// Streaks: ribbons of light that two points of a model draw through the air, and that fade behind it.

// Nothing happens without a model, a time, or such points. `allowSinglePoint`: its first point will do, too.
void AvStreakCreate(u32 streakClass, HModel model, f32 duration, bool allowSinglePoint);
bool AvStreakUpdateAll(f32 seconds, ModelList* models);  // true when models were added to the list
void AvStreakShutdown();
