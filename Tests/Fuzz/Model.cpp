#include "Model/MdlDecompInternal.h"

// The stored form of a model: whatever a file server sends becomes chunks that the loader can read, or none.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    const std::span<const u8> stored(data, bytes);
    if (RiffGetType(stored) == RIFF_TYPE_INVALID) return 0;
    const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, stored);
    const HRiff out = RiffCreate(RIFF_TYPE_MODEL), collision = RiffCreate(RIFF_TYPE_MODEL);
    MdlDecompChunks(1, source, out, collision);
    HandleClose(source);
    HandleClose(out);
    HandleClose(collision);
    return 0;
}
