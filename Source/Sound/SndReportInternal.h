#pragma once
#include "Base/Str.h"
#include "Sound/SndDeviceInternal.h"

// Tells about the sound device in crash reports, once a run: what the device knows of itself, then its voices.
void SndAddDeviceReport(ISndDevice* device, TArray<char>& text, u32 eaxLevel, u32 drivers);
