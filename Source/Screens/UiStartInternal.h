#pragma once
#include "Graphics/GrTypes.h"

// The steps of the interface's start that have files of their own.

void UiScreensRegister();                                  // before anything asks for one
bool UiDeviceCreate(HGrDevice* device, bool useSafeMode);  // with its window; false: no mode works
bool UiDeviceCheckHardware(HGrDevice device);              // false: the player stops here
