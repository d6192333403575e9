#pragma once
#include "Base/Types.h"

// The fonts of the interface. Which one a text gets depends on the language and on the size steps, and so
// does the scale of the whole interface.

void FrameFontSetScale(f32 scale);  // wanted scale, at least 1: picks the size step
f32 FrameFontGetScale();            // the scale that the fonts really give
