#include "Event/EvtInternal.h"

// The events of a recorded run.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    std::span<const u8> cursor(bytes, size);
    CEvtRec recording;
    for (EvtRecord record; EvtRecParse(&cursor, &record);)
        recording.Add(record);
    return 0;
}
