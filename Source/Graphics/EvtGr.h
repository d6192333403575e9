#pragma once
#include "Graphics/GrTypes.h"

// The event layer keeps the graphics device alive as long as the interactive event context exists. Handing the
// device over also validates it; a device that refuses its mode and settings ends the program.

void EvtGrSetDevice(HGrDevice device);  // the caller keeps its own handle; one device at a time
void EvtGrReleaseDevice();              // called by the event layer
