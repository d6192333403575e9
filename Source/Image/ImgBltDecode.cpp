/*
 * Unpacks compressed blocks into pixels, one row of blocks at a time and within it a strip of up
 * to 16 blocks. The blocks of a strip are first unpacked into colours on the stack; then its rows
 * are finished, written in the destination's format and copied out. Both formats are fixed at
 * compile time, and AddDecoders enters one instance per pair into the table.
 */
#include "Image/ImgBltInternal.h"
#include "Image/ImgDxtInternal.h"
#include "Image/ImgPixelInternal.h"

// Converters from blocks into pixels.

namespace {

constexpr u32 STRIP_BLOCKS = 16;  // blocks of a row that are converted together
constexpr u32 STRIP_CX = STRIP_BLOCKS * DXT_BLOCK_CX;

// From a stored pixel to its colour. In ABGR 8888 a normal map's red stays in the alpha, where it's stored.
template <u32 format, bool reversed>
ALWAYS_INLINE GrColor Finish(GrColor color) {
    // Moves the stored alpha into red and makes the pixel opaque: 0x80004020 becomes 0xFF804020.
    if constexpr (format == GR_FORMAT_DXTN && !reversed) return (color & 0xFFFF) | color >> 24 << 16 | 0xFF000000;
    return ImgDxtUndoColorMode(color, ImgDxtGetCodec(format).colorMode);
}

template <u32 destFormat, u32 format>
MULTIVERSION void Decode(const ImgBltArea& area) {
    // ImgDxtReadStored is told of the reversed order, so that the words can then be written as if
    // they were ARGB 8888.
    constexpr bool REVERSED = destFormat == GR_FORMAT_ABGR8888;  // cheaper done for a palette than for pixels
    using Dest = ImgPixel<REVERSED ? GR_FORMAT_ARGB8888 : destFormat>;
    using Word = typename Dest::Word;
    for (u32 y = 0; y < area.dims.y; y += DXT_BLOCK_CY) {
        const u8* block = area.SourceRow(y / DXT_BLOCK_CY);
        const u32 rows = std::min(DXT_BLOCK_CY, area.dims.y - y);
        for (u32 x = 0; x < area.dims.x; x += STRIP_CX) {
            GrColor strip[DXT_BLOCK_CY][STRIP_CX];
            const u32 columns = std::min(STRIP_CX, area.dims.x - x);
            // `block` runs on from strip to strip and starts afresh for each row of blocks. A
            // width of 100 gives strips of 64 and 36 pixels, the second from 9 blocks.
            for (u32 column = 0; column < columns; column += DXT_BLOCK_CX, block += ImgDxtGetBlockBytes(format))
                ImgDxtReadStored<format, REVERSED>(block).Store(&strip[0][column], sizeof strip[0]);
            for (u32 row = 0; row < rows; ++row) {
                Word words[STRIP_CX];
                for (u32 i = 0; i < STRIP_CX; ++i)
                    words[i] = Dest::Write(Finish<format, REVERSED>(strip[row][i]), nullptr);
                // Copies only the columns inside the area, so the destination's pixels to the
                // right of it stay as they are.
                std::memcpy(area.DestRow(y + row) + x * sizeof(Word), words, columns * sizeof(Word));
            }
        }
    }
}

template <u32 dest, u32 source, u32>
struct DecodeBlocks {
    static constexpr ImgBlitter* Convert = Decode<dest, source>;
};

}  // namespace

void CImgBltTable::AddDecoders() {
    // converter, source, flags, destinations
    Add<DecodeBlocks, GR_FORMAT_DXT1, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_BGR888, GR_FORMAT_RGB565,
        GR_FORMAT_ARGB1555, GR_FORMAT_L8, GR_FORMAT_A8>();
    Add<DecodeBlocks, GR_FORMAT_DXT2, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_BGR888,
        GR_FORMAT_ARGB4444>();
    Add<DecodeBlocks, GR_FORMAT_DXT3, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_ARGB4444>();
    Add<DecodeBlocks, GR_FORMAT_DXT4, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_ARGB4444>();
    Add<DecodeBlocks, GR_FORMAT_DXT5, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_ARGB4444>();
    Add<DecodeBlocks, GR_FORMAT_DXTA, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_ARGB4444>();
    Add<DecodeBlocks, GR_FORMAT_DXTL, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888, GR_FORMAT_RGB565>();
    Add<DecodeBlocks, GR_FORMAT_DXTN, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888>();
}
