#include "Graphics/Gles3/GlSoftwareInternal.h"

// The entry of the OpenGL ES 3 back end. There is one adapter, and the screen keeps its mode.

namespace {

std::unique_ptr<CDdiContext> CreateContext(u32 deviceId, const GrDdiCallbacks& renderer) {
    if (PlatGlIsSoftware()) return std::make_unique<CGlSoftwareContext>(deviceId, renderer);
    return std::make_unique<CGlContext>(deviceId, renderer);
}

u32 GlAdapterInfo(const DdiCmdAdapterInfo& command) {
    if (command.flags) *command.flags = GL_ADAPTER_FLAGS;
    if (command.videoMemory) *command.videoMemory = GL_VIDEO_MEMORY;
    return DDI_RESULT_OK;
}

u32 GlModeInfo(const DdiCmdModeInfo&) {
    return DDI_RESULT_END_OF_LIST;
}

CDdiBackEnd s_backEnd(CreateContext, GlAdapterInfo, GlModeInfo);

u32 GlDdiExecute(u32 deviceId, u32 bytes, const GrCommand* commands) {
    return s_backEnd.Execute(deviceId, bytes, commands);
}

const DdiRegister s_register(GR_INTERFACE_GLES3, GlDdiExecute);

}  // namespace
