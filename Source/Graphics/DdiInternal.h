#pragma once
#include "Graphics/Ddi.h"

// Hands a run of records to the back end of the interface; DDI_RESULT_NO_API when the program has none.
u32 DdiExecuteRun(u32 interfaceId, u32 deviceId, u32 bytes, const GrCommand* commands);
