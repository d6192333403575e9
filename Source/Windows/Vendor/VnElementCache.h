#pragma once
#include "Base/Types.h"

// How much of each material the player carries, and in which stacks. There is one while a crafter's page is open, which
// tells it what happens to the items.

void ElementCacheCreate();
void ElementCacheDestroy();

u32 ElementCacheTotal(u32 element);
// From the smallest stack up; of equal ones the older comes first. The cursor starts at 0; answers 0 at the end.
u32 ElementCacheNextStack(u32 element, u32* cursor);

// False: nothing has changed.
bool ElementCacheItemAdded(u32 itemId);
bool ElementCacheItemRemoved(u32 itemId);
bool ElementCacheItemChanged(u32 itemId);
