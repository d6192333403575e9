#pragma once
#include "Text/TextId.h"

// The kinds of games that can be watched, and the events that they may belong to. String ids.

constexpr u32 OBSERVE_KINDS = 10;
u32 ConstObserveCategoryName(u32 kind);
u32 ConstObserveEventText(u32 event);  // TEXT_NONE for one without a name
