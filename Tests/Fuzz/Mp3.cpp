#include <cstdlib>

#include "Sound/Mp3/Mp3Api.h"
#include "Sound/SndInternal.h"

// Everything that can be a frame is decoded, up to the end of the data.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    Mp3Startup();
    const Mp3Handle mp = Mp3Create();
    SndWaveFormat format;
    if (!Mp3Open(mp.get(), {bytes, size}, &format)) return 0;
    const u32 frameBytes = Mp3GetBlockBytes(format.samplesPerSecond, format.channels, format.bitsPerSample / 8);
    u8 frame[MP3_MAX_FRAME_BYTES];
    for (std::span<u8> room; room = frame, Mp3Read(mp.get(), &room) == MP3_FRAME;)
        if (sizeof frame - room.size() != frameBytes) std::abort();
    return 0;
}
