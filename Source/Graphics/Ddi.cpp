/*
 * Keeps one entry function for each back end and hands runs of command records to the chosen one,
 * answering DDI_RESULT_NO_API where none is registered.
 */
#include "Graphics/Ddi.h"

#include <utility>

#include "Base/Assert.h"
#include "Graphics/DeviceInternal.h"

namespace {

// Zeroed before dynamic initialization begins, so back ends can register in whatever order their
// static objects are constructed. Index 0 stays unused.
DdiExecute s_entries[GR_INTERFACES];  // filled by static objects of the back ends

}  // namespace

DdiExecute DdiSetEntry(u32 interfaceId, DdiExecute entry) {
    ASSERT(interfaceId && interfaceId < GR_INTERFACES);
    return std::exchange(s_entries[interfaceId], entry);
}

u32 DdiExecuteRun(u32 interfaceId, u32 deviceId, u32 bytes, const GrCommand* commands) {
    ASSERT(interfaceId && interfaceId < GR_INTERFACES);
    const DdiExecute entry = s_entries[interfaceId];
    return entry ? entry(deviceId, bytes, commands) : u32{DDI_RESULT_NO_API};
}
