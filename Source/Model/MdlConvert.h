#pragma once
#include "Base/Types.h"

// How model and effects files number what the renderer numbers otherwise.

u32 ModelConvertTexFlags(u32 fileFlags);  // to EGrTexFlag
u32 ModelConvertTexOp(u32 fileOp);        // to EGrTexOp
