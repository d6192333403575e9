/*
 * Compresses pixels into blocks, one block at a time: its pixels are read as ARGB 8888, merged
 * with the block already there when flags ask for it, and packed in the block's own encoding.
 * Pixels beyond the area's edge are filled in before packing, except after a blend. When only
 * alpha is to change and has its own half of the block, that half alone is written. AddEncoders
 * picks the combinations that the table offers.
 */
#include "Image/ImgBltInternal.h"
#include "Image/ImgDxtInternal.h"
#include "Image/ImgPixelInternal.h"

// Converters from pixels into blocks. A block that reaches beyond the area is written whole.

namespace {

constexpr u32 PIXELS = DXT_BLOCK_CX * DXT_BLOCK_CY;

// The pixels of the area that fall into the block at (x, y), as ARGB 8888; the others become 0.
template <class Source>
ALWAYS_INLINE void ReadPixels(GrColor* pixels, const ImgBltArea& area, u32 x, u32 y, const Coord2u& inside) {
    using Word = typename Source::Word;
    Word words[PIXELS] = {};
    for (u32 row = 0; row < inside.y; ++row) {
        const u8* source = area.SourceRow(y + row) + x * sizeof(Word);
        // A copy of constant size can be compiled to plain moves; other widths occur only at the
        // right edge.
        if (inside.x == DXT_BLOCK_CX)
            std::memcpy(words + row * DXT_BLOCK_CX, source, DXT_BLOCK_CX * sizeof(Word));
        else
            std::memcpy(words + row * DXT_BLOCK_CX, source, inside.x * sizeof(Word));
    }
    for (u32 i = 0; i < PIXELS; ++i)
        pixels[i] = Source::Read(words[i], nullptr);
}

template <u32 format, u32 sourceFormat, u32 flags>
MULTIVERSION void Encode(const ImgBltArea& area) {
    constexpr ImgDxtCodec CODEC = ImgDxtGetCodec(format);
    constexpr bool KEEPS_COLOR = flags & GR_BLT_PRESERVE_DEST_RGB;
    for (u32 y = 0; y < area.dims.y; y += DXT_BLOCK_CY) {
        u8* block = area.DestRow(y / DXT_BLOCK_CY);
        for (u32 x = 0; x < area.dims.x; x += DXT_BLOCK_CX, block += ImgDxtGetBlockBytes(format)) {
            const Coord2u inside = ImgDxtGetInside(area.dims, x, y);
            GrColor pixels[PIXELS];
            ReadPixels<ImgPixel<sourceFormat>>(pixels, area, x, y, inside);
            u32 words[4], count;
            // Alpha in DXT3 and DXT5 fills the first 8 bytes of a block, so 2 words are written
            // and the stored colours stay bit for bit as they were. DXT1 has no such half and goes
            // the other way, through unpacking and packing again.
            if constexpr (KEEPS_COLOR && CODEC.alphaEnc != IMG_DXT_ALPHA_ONE_BIT) {
                ImgDxtFillOutside(pixels, inside);
                CODEC.alphaEnc == IMG_DXT_ALPHA_EXPLICIT ? ImgDxtEncodeAlphaExplicit(words, pixels)
                                                         : ImgDxtEncodeAlphaInterp(words, pixels);
                count = 2;
            } else {
                if constexpr (flags) {
                    GrColor dest[PIXELS];
                    // The old block must be unpacked before anything is written over it, since the
                    // mix needs its pixels.
                    ImgDxtDecompressBlock(dest, block, CODEC.alphaEnc, CODEC.colorMode);
                    for (u32 i = 0; i < PIXELS; ++i)
                        pixels[i] = ImgMixPixel<flags>(pixels[i], dest[i]);
                }
                // A blend has kept the pixels outside, since nothing was laid over them.
                if constexpr (!(flags & GR_BLT_BLEND)) ImgDxtFillOutside(pixels, inside);
                // The reverse of what the decoder does: red moves to the alpha, and the red field
                // gets a constant, so 0xFF804020 becomes 0x80804020.
                if constexpr (format == GR_FORMAT_DXTN)
                    for (GrColor& pixel : pixels)
                        pixel = (pixel & 0xFFFF) | (pixel & 0xFF0000) << 8 | 0x800000;
                count = ImgDxtCompressBlock(words, pixels, CODEC.alphaEnc, CODEC.colorMode);
            }
            std::memcpy(block, words, count * sizeof(u32));
        }
    }
}

template <u32 dest, u32 source, u32 flags>
struct EncodeBlocks {
    static constexpr ImgBlitter* Convert = Encode<dest, source, flags>;
};

}  // namespace

void CImgBltTable::AddEncoders() {
    // Even with the alpha preserved, the whole block is packed anew, alpha included, from what was
    // unpacked before.
    constexpr u32 BLEND_COLOR = GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA;
    // converter, source, flags, destinations
    Add<EncodeBlocks, GR_FORMAT_ARGB8888, 0, GR_FORMAT_DXT1, GR_FORMAT_DXT2, GR_FORMAT_DXT3, GR_FORMAT_DXT4,
        GR_FORMAT_DXT5, GR_FORMAT_DXTA, GR_FORMAT_DXTL, GR_FORMAT_DXTN>();
    Add<EncodeBlocks, GR_FORMAT_ARGB8888, GR_BLT_BLEND, GR_FORMAT_DXT1, GR_FORMAT_DXT2, GR_FORMAT_DXT3, GR_FORMAT_DXT4,
        GR_FORMAT_DXT5, GR_FORMAT_DXTA, GR_FORMAT_DXTL>();
    Add<EncodeBlocks, GR_FORMAT_ARGB8888, BLEND_COLOR, GR_FORMAT_DXT1, GR_FORMAT_DXT2, GR_FORMAT_DXT3, GR_FORMAT_DXT4,
        GR_FORMAT_DXT5, GR_FORMAT_DXTA, GR_FORMAT_DXTL>();
    Add<EncodeBlocks, GR_FORMAT_ARGB8888, GR_BLT_PRESERVE_DEST_ALPHA, GR_FORMAT_DXT1>();
    Add<EncodeBlocks, GR_FORMAT_ARGB8888, GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_DXT1, GR_FORMAT_DXT3, GR_FORMAT_DXT5>();
    Add<EncodeBlocks, GR_FORMAT_ARGB4444, 0, GR_FORMAT_DXT5>();
    Add<EncodeBlocks, GR_FORMAT_ARGB4444, GR_BLT_BLEND, GR_FORMAT_DXT5>();
}
