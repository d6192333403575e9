/*
 * Makes a smaller mip level of a DXT texture straight from the blocks of the larger one. ShrinkXY,
 * ShrinkX and ShrinkY pass the factor of each axis to Shrink, which builds one destination block
 * at a time: up to four source blocks go into `large`, the format's Filter mixes them into the 16
 * pixels of `small`, and these are encoded. The mippers add no state of their own, since the
 * working memory is on the stack.
 */
#include "Image/ImgDxtInternal.h"
#include "Image/ImgMip.h"
#include "Image/ImgMipInternal.h"

// Shrinks block formats without an image in between: the blocks that a smaller one covers are decoded, mixed and
// encoded again.

namespace {

constexpr u32 PIXELS = DXT_BLOCK_CX * DXT_BLOCK_CY;

// Brightness and colour of DXTL are mixed as they are stored, and so is alpha alone.
struct Average {
    // Rounds to the nearest by adding N / 2 before the division: 10 and 13 give (1 + 23) / 2 = 12.
    // Alpha needs no mask, as the shift by 24 leaves nothing else.
    template <class... P>
    ALWAYS_INLINE static GrColor Mix(P... in) {
        constexpr u32 N = sizeof...(in);
        return ImgMixFields<8, 3>([=](u32 shift)
                                      IMG_INLINE_LAMBDA { return ((N / 2) + ... + (in >> shift & 0xFF)) / N; }) |
               ((N / 2) + ... + (in >> 24)) / N << 24;
    }
};

template <u32 format>
class CDxtMipper final : public ImgMipper {
public:
    CDxtMipper() : ImgMipper(format) {}

private:
    // DXTL pixels are read and mixed in their stored form, so they go back to the encoder as plain
    // colours, with no mode left to apply.
    static constexpr ImgDxtCodec CODEC = {ImgDxtGetCodec(format).alphaEnc, format == GR_FORMAT_DXTL
                                                                               ? IMG_DXT_COLOR_PLAIN
                                                                               : ImgDxtGetCodec(format).colorMode};
    static constexpr u32 BLOCK_BYTES = ImgDxtGetBlockBytes(format);
    using Filter = std::conditional_t<
        format == GR_FORMAT_DXT1, ImgOpaqueCount<u32, 8>,
        std::conditional_t<format == GR_FORMAT_DXTA || format == GR_FORMAT_DXTL, Average, ImgAlphaWeighted<u32, 8, 3>>>;

    void ShrinkXY(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                  u32 sourcePitch) const override {
        Shrink<2, 2>(static_cast<u8*>(dest), destPitch, destDims, static_cast<const u8*>(source), sourcePitch);
    }
    void ShrinkX(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                 u32 sourcePitch) const override {
        Shrink<2, 1>(static_cast<u8*>(dest), destPitch, destDims, static_cast<const u8*>(source), sourcePitch);
    }
    void ShrinkY(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                 u32 sourcePitch) const override {
        Shrink<1, 2>(static_cast<u8*>(dest), destPitch, destDims, static_cast<const u8*>(source), sourcePitch);
    }

    // Rounds up to whole blocks: a width of 5 takes two, thus 16 bytes for blocks of 8.
    static u32 GetRowBytes(u32 width) { return (width + DXT_BLOCK_CX - 1) / DXT_BLOCK_CX * BLOCK_BYTES; }

    template <u32 CX, u32 CY>
    MULTIVERSION static void Shrink(u8* dest, u32 destPitch, const Coord2u& destDims, const u8* source,
                                    u32 sourcePitch) {
        // A pitch of 0 stands for rows of blocks without gaps. The source then counts as
        // destDims.x * CX pixels wide. Both pitches span a row of blocks, not a row of pixels.
        if (!destPitch) destPitch = GetRowBytes(destDims.x);
        if (!sourcePitch) sourcePitch = GetRowBytes(destDims.x * CX);
        for (u32 y = 0; y < destDims.y; y += DXT_BLOCK_CY) {
            for (u32 x = 0; x < destDims.x; x += DXT_BLOCK_CX) {
                const Coord2u inside = ImgDxtGetInside(destDims, x, y);
                // x and y are multiples of 4, so x = 8 with CX = 2 begins at block column 4 of the
                // source.
                const Coord2u firstBlock = {x / DXT_BLOCK_CX * CX, y / DXT_BLOCK_CY * CY};
                GrColor large[DXT_BLOCK_CY * CY][DXT_BLOCK_CX * CX] = {};
                // Reads only the blocks under pixels inside the image: a destination 2 wide with
                // CX = 2 needs 4 source pixels, thus one column. A second column would lie beyond
                // such a small level. What isn't read stays 0.
                for (u32 row = 0; row * DXT_BLOCK_CY < inside.y * CY; ++row) {
                    for (u32 column = 0; column * DXT_BLOCK_CX < inside.x * CX; ++column) {
                        const u8* block = source + std::size_t{firstBlock.y + row} * sourcePitch +
                                          std::size_t{firstBlock.x + column} * BLOCK_BYTES;
                        ImgDxtReadStored<format>(block).Store(&large[row * DXT_BLOCK_CY][column * DXT_BLOCK_CX],
                                                              sizeof large[0]);
                    }
                }
                // Premultiplied colours are divided by their alpha before they are mixed, here
                // rounding down: 64 at alpha 128 becomes 16320 / 128 = 127. At alpha 0 the colour
                // stays as it is.
                if constexpr (CODEC.colorMode == IMG_DXT_COLOR_PREMULTIPLIED)
                    for (u32 i = 0; i < PIXELS * CX * CY; ++i)
                        (&large[0][0])[i] = ImgDxtDivideByAlpha((&large[0][0])[i], 0);

                GrColor small[PIXELS];
                for (u32 i = 0; i < DXT_BLOCK_CY; ++i) {
                    const GrColor* const upper = large[i * CY];
                    // With CY = 1 this is the same row as `upper`.
                    const GrColor* const lower = large[i * CY + CY - 1];
                    for (u32 k = 0; k < DXT_BLOCK_CX; ++k) {
                        if constexpr (CX == 2 && CY == 2)
                            small[i * DXT_BLOCK_CX + k] =
                                Filter::Mix(upper[2 * k], upper[2 * k + 1], lower[2 * k], lower[2 * k + 1]);
                        else if constexpr (CX == 2)
                            small[i * DXT_BLOCK_CX + k] = Filter::Mix(upper[2 * k], upper[2 * k + 1]);
                        else
                            small[i * DXT_BLOCK_CX + k] = Filter::Mix(upper[k], lower[k]);
                    }
                }
                // Pixels outside were mixed from padding or zeros, so they must be replaced before
                // the encoder sees them.
                ImgDxtFillOutside(small, inside);
                u32 words[4];
                // `words` has room for the largest block, 16 bytes; only as many words as the
                // encoder reports are copied.
                const u32 count = ImgDxtCompressBlock(words, small, CODEC.alphaEnc, CODEC.colorMode);
                std::memcpy(dest + std::size_t{y / DXT_BLOCK_CY} * destPitch + x / DXT_BLOCK_CX * BLOCK_BYTES, words,
                            count * sizeof(u32));
            }
        }
    }
};

// Each object hands its format to ImgMipper through the constructor. DXTN has no mipper among
// them.
const CDxtMipper<GR_FORMAT_DXT1> s_dxt1;
const CDxtMipper<GR_FORMAT_DXT2> s_dxt2;
const CDxtMipper<GR_FORMAT_DXT3> s_dxt3;
const CDxtMipper<GR_FORMAT_DXT4> s_dxt4;
const CDxtMipper<GR_FORMAT_DXT5> s_dxt5;
const CDxtMipper<GR_FORMAT_DXTA> s_dxta;
const CDxtMipper<GR_FORMAT_DXTL> s_dxtl;

}  // namespace
