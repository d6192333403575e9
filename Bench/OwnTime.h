#pragma once
#include "Base/Types.h"

// How much of this thread's processor time is the program's own, and how much goes to the graphics driver and other
// libraries. A thousand times a second a signal looks where the thread is; what it has used since the last look belongs
// to whoever is at work there, with what he calls of the C library.

struct OwnTime {
    f64 own, all;  // seconds
};
void OwnTimeStart();
OwnTime OwnTimeGet();  // since the start
