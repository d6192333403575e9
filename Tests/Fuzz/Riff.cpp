/*
 * Rewrites chunk data twice and traps unless both results are equal byte for byte. The first
 * result is the reference, not the input, which may be laid out differently from what
 * RiffSerialize produces.
 */
#include "Base/Riff.h"

// A chunk file is opened, read and written again; what was written must hold the same.

namespace {

void Check(bool isTrue) {
    if (!isTrue) __builtin_trap();
}

TArray<u8> Rewrite(std::span<const u8> data) {
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    for (u32 id = 0; id < 8; ++id) {
        const std::span<const u8> chunk = RiffChunkLock(riff, id);
        if (chunk.empty()) continue;
        // The file was opened in place, so a locked chunk has to lie within the given bytes.
        Check(chunk.data() >= data.data() && chunk.data() + chunk.size() <= data.data() + data.size());
        CByteReader reader(chunk);
        std::u16string text;
        // Goes on until neither reader takes a string.
        while (RiffParseStrA(reader) || RiffParseStrW(reader, &text))
            continue;
        RiffChunkUnlock(riff, id);
    }
    TArray<u8> out;
    RiffSerialize(riff, &out);
    HandleClose(riff);
    return out;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    const std::span<const u8> data(bytes, size);
    if (RiffGetType(data) == RIFF_TYPE_INVALID) return 0;
    const TArray<u8> once = Rewrite(data);
    const TArray<u8> twice = Rewrite(once.Span());
    Check(std::equal(once.begin(), once.end(), twice.begin(), twice.end()));
    return 0;
}
