/*
 * Holds one duplicated device handle from EvtGrSetDevice until the event layer's destroy hook
 * closes it.
 */
#include "Graphics/EvtGr.h"

#include <utility>

#include "Event/Event.h"
#include "Graphics/GrDevice.h"

static HGrDevice s_grDevice;

void EvtGrSetDevice(HGrDevice device) {
    ASSERT(device);
    ASSERT(!s_grDevice);
    s_grDevice = HandleDuplicate(device);
    EventSetInteractiveDestroyHook(EvtGrReleaseDevice);
    if (!GrDeviceValidate(device)) ASSERT_FAIL("Failed to validate Gr device");
}

void EvtGrReleaseDevice() {
    ASSERT(s_grDevice);
    // Emptied before closing, so a later EvtGrSetDevice passes its assert.
    HandleClose(std::exchange(s_grDevice, {}));
}
