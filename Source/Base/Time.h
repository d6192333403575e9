#pragma once
#include "Base/Types.h"

// The clock and the random numbers of game code. Inside an event context they are the context's own,
// so that a recorded run plays back alike.

u32 TimeGetMs();
u32 TimeGetSeconds();  // since 2001-01-01 UTC
u64 TimeGetFileTime();

u32 RandU32();
i32 RandInt(i32 min, i32 max);
f32 RandFloat(f32 min, f32 max);
