/*
 * Static objects register DxDdiExecute for GR_INTERFACE_DX9 as the program starts; it passes its
 * commands to one shared back end, which can make a CDxContext.
 */
#include "Graphics/Dx9/DxContextInternal.h"

// The entry of the Direct3D 9 back end.

namespace {

std::unique_ptr<CDdiContext> CreateContext(u32 deviceId, const GrDdiCallbacks& renderer) {
    return std::make_unique<CDxContext>(deviceId, renderer);
}

CDdiBackEnd s_backEnd(CreateContext, DxAdapterInfo, DxModeInfo);

u32 DxDdiExecute(u32 deviceId, u32 bytes, const GrCommand* commands) {
    return s_backEnd.Execute(deviceId, bytes, commands);
}

const DdiRegister s_register(GR_INTERFACE_DX9, DxDdiExecute);

}  // namespace
