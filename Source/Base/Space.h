#pragma once
#include "Base/Types.h"

// Scratch memory for one piece of work. Blocks of up to 64 KiB are kept and used again. Any thread.
void* SpaceAlloc(u32 bytes, bool zeroFill);
void SpaceFree(void* block);
