/*
 * Decodes glyph records one behind the other into a single growing pixel buffer, and measures and
 * draws each into the same small cell before going on. The bytes that a record used lead to the
 * next one, and a record that can't be decoded ends the run.
 */
#include <cstring>

#include "Graphics/Font/FntGlyphInternal.h"

// A glyph stream: whatever can be decoded can be measured and drawn.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    constexpr Coord2u CELL = {18, 21};
    std::span<const u8> stream(data, bytes);
    u8 drawn[CELL.x * CELL.y + FNT_SLACK] = {};
    TArray<u8> pixels;
    // Stops at 16 MiB of pixels, as a short run-length stream can expand to far more than its own
    // size.
    while (!stream.empty() && pixels.Count() < 1 << 24) {
        FntGlyph glyph;
        glyph.offset = pixels.Count();
        const u32 recordBytes = FntRleDecode(stream, &glyph.picture, &pixels);
        if (!recordBytes) break;
        glyph.ComputeInk(pixels.Data(), CELL, 128, true);
        // The slack is added before drawing and zeroed. Appending can move the buffer, so its
        // address is taken again for Draw.
        std::memset(pixels.Append(FNT_SLACK), 0, FNT_SLACK);
        glyph.Draw(drawn, pixels.Data(), CELL.x, {0, 0, CELL.x, CELL.y});
        stream = stream.subspan(recordBytes);
    }
    return 0;
}
