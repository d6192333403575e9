/*
 * Holds a single release routine and clears it before the call, so it runs once.
 */
#include "Event/EventGraphics.h"

#include <utility>

static void (*s_release)();

void EventSetGraphicsRelease(void (*release)()) {
    s_release = release;
}

void EventReleaseGraphics() {
    if (void (*release)() = std::exchange(s_release, nullptr)) release();
}
