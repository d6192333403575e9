#pragma once

// The interactive event context gives up the graphics device when it is destroyed. It knows no graphics: whoever
// handed it a device leaves a routine here that releases it.

void EventSetGraphicsRelease(void (*release)());
void EventReleaseGraphics();  // for the context; calls the routine once, if there is one
