#include "Graphics/Ddi.h"

// The null device refuses every command, so that it is never chosen by itself.

static u32 NullDdiExecute(u32, u32, const GrCommand*) {
    return DDI_RESULT_UNSUPPORTED;
}

static const DdiRegister s_register(GR_INTERFACE_NULL, NullDdiExecute);
