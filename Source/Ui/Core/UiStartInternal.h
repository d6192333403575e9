#pragma once
#include "Graphics/GrTypes.h"

// The steps of the interface's start that have files of their own.

bool UiDeviceCreate(HGrDevice* device, bool useSafeMode);  // with its window; false: no mode works
bool UiDeviceCheckHardware(HGrDevice device);              // false: the player stops here
void UiGamepadStart();                                     // bindings; nothing when gamepads are switched off
void UiLoadGamepadTuning(u32 fileId);                      // also hands it to the frame engine
