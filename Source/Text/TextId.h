#pragma once
#include "Base/Types.h"

// Strings whose ids the tables of this room count from. A table without ids of its own takes a block here, so
// that two tables never share one; 25400 to 27499 and 60002 to 61654 are free for that.

constexpr u32 TEXT_NONE = 100298;  // in place of an id: no text

constexpr u32 TEXT_LANGUAGE_NAMES = 25400;        // + language, 18
constexpr u32 TEXT_LANGUAGE_SHORT_NAMES = 57796;  // + language, 11; then that of LANG_PSEUDO
