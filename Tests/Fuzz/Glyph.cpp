#include <vector>

#include "Graphics/Font/FntGlyphInternal.h"

// A glyph stream: whatever FntRleMeasure accepts can be read, measured and drawn.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    std::vector<u8> stream(data, data + bytes);
    stream.resize(bytes + FNT_PADDING);
    const std::span<const u8> records(stream.data(), bytes);
    constexpr Coord2u CELL = {18, 21};
    u8 drawn[CELL.x * CELL.y];
    u32 offset = 0;
    while (offset < bytes) {
        FntGlyph glyph;
        const u32 recordBytes = glyph.Measure(records, offset, 0);
        if (!recordBytes) break;
        glyph.ComputeInk(stream.data(), CELL, 128, true);
        glyph.Draw(drawn, stream.data(), CELL.x, {0, 0, CELL.x, CELL.y});
        offset += recordBytes;
    }
    FntHist hist;
    FntHistBuild(&hist, stream.data(), stream.data() + offset);
    return 0;
}
