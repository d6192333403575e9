#include "Image/ImgBltInternal.h"
#include "Image/ImgDxtInternal.h"
#include "Image/ImgPixelInternal.h"

// Converters from blocks into pixels.

namespace {

// `reversed` gives ABGR 8888. There the normal map's red stays in the alpha, where it's stored.
template <u32 format, bool reversed>
IMG_INLINE void ReadColors(GrColor* pixels, const u8* block) {
    constexpr ImgDxtCodec CODEC = ImgDxtGetCodec(format);
    if constexpr (format == GR_FORMAT_DXTA) {
        std::fill_n(pixels, 16, 0xFFFFFF);
        ImgDxtDecodeAlphaInterp(pixels, block);
        return;
    }
    ImgDxtReadBlock(block, CODEC.alphaEnc, reversed).Store(pixels);
    ImgDxtUndoColorMode(pixels, CODEC.colorMode);
    if constexpr (format == GR_FORMAT_DXTN && !reversed)
        for (u32 i = 0; i < 16; ++i)
            pixels[i] = (pixels[i] & 0xFFFF) | (pixels[i] >> 24) << 16 | 0xFF000000;
}

template <u32 destFormat, u32 format>
IMG_MULTIVERSION void Decode(const ImgBltArea& area) {
    constexpr bool REVERSED = destFormat == GR_FORMAT_ABGR8888;  // cheaper done for a palette than for pixels
    using Dest = ImgPixel<REVERSED ? GR_FORMAT_ARGB8888 : destFormat>;
    using Word = typename Dest::Word;
    for (u32 y = 0; y < area.dims.y; y += DXT_BLOCK_CY) {
        const u8* block = area.SourceRow(y / DXT_BLOCK_CY);
        const u32 rows = std::min(DXT_BLOCK_CY, area.dims.y - y);
        for (u32 x = 0; x < area.dims.x; x += DXT_BLOCK_CX, block += ImgDxtGetBlockBytes(format)) {
            GrColor pixels[16];
            ReadColors<format, REVERSED>(pixels, block);
            Word words[16];
            for (u32 i = 0; i < 16; ++i)
                words[i] = Dest::Write(pixels[i], nullptr);
            const u32 columns = std::min(DXT_BLOCK_CX, area.dims.x - x);
            for (u32 row = 0; row < rows; ++row) {
                u8* dest = area.DestRow(y + row) + x * sizeof(Word);
                if (columns == DXT_BLOCK_CX)
                    std::memcpy(dest, words + row * DXT_BLOCK_CX, DXT_BLOCK_CX * sizeof(Word));
                else
                    std::memcpy(dest, words + row * DXT_BLOCK_CX, columns * sizeof(Word));
            }
        }
    }
}

template <u32 dest, u32 source, u32>
struct DecodeBlocks {
    static constexpr ImgConvert* Convert = Decode<dest, source>;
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
