#include "Map/MapData.h"

// Map files: whatever a file server sends is loaded or refused, in the form that the client makes and in the one that
// travels.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    const std::span<const u8> file(data, bytes);
    if (file.empty()) return 0;
    CMsProgress progress;
    if (CMap* map = MapDataLoad(u"Fuzz", file, progress)) MapDataDestroy(map);
    TArray<u8> bloated;
    if (!MapDataConvert(u"Fuzz", file, progress, &bloated)) return 0;
    if (CMap* map = MapDataLoad(u"Fuzz", bloated.Span(), progress)) MapDataDestroy(map);
    return 0;
}
