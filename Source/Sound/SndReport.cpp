#include "Sound/SndReportInternal.h"

#include "Base/ErrReport.h"

void SndAddDeviceReport(ISndDevice* device, TArray<char>& text, u32 eaxLevel, u32 drivers) {
    static bool s_isDone;
    if (std::exchange(s_isDone, true)) return;
    constexpr const char* EAX_LEVELS[] = {"None", "EAX 1", "EAX 2", "EAX 3", "EAX 4", "EAX 5"};
    StrAppendPrintf(text, "3D channels  = %i\r\n2D channels  = %i\r\nEAX support  = %s\r\nDevice count = %i\r\n",
                    device->Get3dChannelCount(), device->Get2dChannelCount(),
                    EAX_LEVELS[std::min<std::size_t>(eaxLevel, std::size(EAX_LEVELS) - 1)], drivers);
    ErrAddReportSection("DirectSound Device Info", text.begin());
}
