#pragma once
#include "Base/Types.h"

// Keeps a second copy of the program from starting.

enum EInstance : u32 {
    INSTANCE_FIRST = 0,  // this program now holds the guard, until it ends
    INSTANCE_OTHER = 1,  // another copy runs; its window has come to the front, unless `timedOut` is set
};
u32 OsAcquireInstanceMutex(const char16_t* title, bool* timedOut);  // waits up to a minute for the other copy
