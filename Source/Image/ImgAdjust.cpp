/*
 * Recolours images in place with a 3 by 4 matrix of floats. The matrix functions lay one effect on
 * top of what the matrix already holds, so the caller starts from the identity, and the order of
 * the calls matters. ImgAdjApply turns the result into fixed point, picks an adjuster by the
 * format and runs it over the levels. Plain pixels go through FixedMatrix::Apply one by one.
 * Blocks of DXT1 to DXT5 get just their two endpoint colours changed, with the indices repaired to
 * match.
 */
#include "Image/ImgAdjust.h"

#include <cmath>

#include "Image/ImgDxtInternal.h"
#include "Image/ImgPixelInternal.h"

// ---- Matrices ----

void ImgAdjMatrixIdentity(ImgAdjMatrix* matrix) {
    *matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}};
}

// The offsets are a fourth column above an unwritten last row of 0, 0, 0, 1. So the loop can treat
// column 3 like the others, and the offset of op is added afterwards.
void ImgAdjMatrixMultiply(const ImgAdjMatrix& op, ImgAdjMatrix* matrix) {
    // Later rows still need the old values of rows that are already overwritten.
    const ImgAdjMatrix old = *matrix;
    for (u32 row = 0; row < 3; ++row) {
        for (u32 column = 0; column < 4; ++column)
            matrix->m[row][column] =
                op.m[row][0] * old.m[0][column] + op.m[row][1] * old.m[1][column] + op.m[row][2] * old.m[2][column];
        matrix->m[row][3] += op.m[row][3];
    }
}

void ImgAdjMatrixBrightness(f32 brightness, f32 contrast, ImgAdjMatrix* matrix) {
    ImgAdjMatrixBrightnessRgb(brightness, brightness, brightness, contrast, matrix);
}

void ImgAdjMatrixBrightnessRgb(f32 brightness0, f32 brightness1, f32 brightness2, f32 contrast, ImgAdjMatrix* matrix) {
    // Contrast turns about 128: at a contrast of 1.2 and no brightness the offset is -0.2 * 128 =
    // -25.6, and 128 becomes 153.6 - 25.6 = 128 again. A brightness of 1 at a contrast of 1 adds
    // 256, which takes even 0 to white.
    const auto offset = [contrast](f32 brightness) { return (2 * brightness + 1 - contrast) * 128; };
    ImgAdjMatrixMultiply({{{contrast, 0, 0, offset(brightness0)},
                           {0, contrast, 0, offset(brightness1)},
                           {0, 0, contrast, offset(brightness2)}}},
                         matrix);
}

void ImgAdjMatrixScaleRgb(f32 scale0, f32 scale1, f32 scale2, ImgAdjMatrix* matrix) {
    ImgAdjMatrixMultiply({{{scale0, 0, 0, 0}, {0, scale1, 0, 0}, {0, 0, scale2, 0}}}, matrix);
}

void ImgAdjMatrixHsv(f32 hue, f32 saturation, f32 value, ImgAdjMatrix* matrix) {
    // Turns the colours so that the greys lie along the last channel, and back.
    static constexpr ImgAdjMatrix TO_GREY_AXIS = {
        {{0.707107f, 0, -0.707107f, 0}, {-0.408248f, 0.816497f, -0.408248f, 0}, {0.57735f, 0.57735f, 0.57735f, 0}}};
    // The transpose of the matrix above. As that one only turns, this undoes it.
    static constexpr ImgAdjMatrix FROM_GREY_AXIS = {
        {{0.707107f, -0.408248f, 0.57735f, 0}, {0, 0.816497f, 0.57735f, 0}, {-0.707107f, -0.408248f, 0.57735f, 0}}};
    // Hue and saturation act on the two axes across the grey axis, where a grey has nothing, so
    // they leave greys alone. A saturation of 0 makes each channel value * (blue + green + red) /
    // 3.
    const f32 c = saturation * std::cos(hue), s = saturation * std::sin(hue);
    ImgAdjMatrixMultiply(TO_GREY_AXIS, matrix);
    ImgAdjMatrixMultiply({{{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, value, 0}}}, matrix);
    ImgAdjMatrixMultiply(FROM_GREY_AXIS, matrix);
}

// ---- Pixels ----

namespace {

// The matrix in 65536ths. Sums are meant to wrap round where absurd weights exceed 32 bits.
struct FixedMatrix {
    // Unsigned, since a signed overflow is undefined in C++. Apply reads the finished sum as
    // signed again.
    u32 m[3][4];

    ALWAYS_INLINE GrColor Apply(GrColor color) const {
        const u32 blue = color & 0xFF, green = color >> 8 & 0xFF, red = color >> 16 & 0xFF;
        const auto channel = [=, this](u32 row) IMG_INLINE_LAMBDA {
            const u32 sum = m[row][0] * blue + m[row][1] * green + m[row][2] * red + m[row][3];
            // Negative sums end at 0 and large ones at 0xFFFFFF, whose upper byte is 255. A
            // channel of 255 with the weight 1.2 and the offset -25.6 comes to 280.4 and ends at
            // 255. The fraction is dropped, not rounded.
            return static_cast<u32>(std::clamp(static_cast<i32>(sum), 0, 0xFFFFFF)) >> 16;
        };
        return (color & 0xFF000000) | channel(2) << 16 | channel(1) << 8 | channel(0);
    }
};

using Adjust = void(u8* bits, const Coord2u& dims, const FixedMatrix& matrix);

template <u32 format>
MULTIVERSION void AdjustPixels(u8* bits, const Coord2u& dims, const FixedMatrix& fixedMatrix) {
    const FixedMatrix matrix = fixedMatrix;
    ImgChangePixels<ImgPixel<format>>(bits, dims, [=](GrColor color) IMG_INLINE_LAMBDA { return matrix.Apply(color); });
}

// The endpoints keep their order, since it says how many colours there are.
u64 AdjustColorHalf(u64 half, bool fourColors, const FixedMatrix& matrix) {
    using Pixel = ImgPixel<GR_FORMAT_RGB565>;
    // The colours between the endpoints need no work of their own: the matrix maps a mixture of
    // two colours to the same mixture of their results, up to clamping and rounding.
    const u64 a = Pixel::Write(matrix.Apply(Pixel::Read(half & 0xFFFF, nullptr)), nullptr);
    const u64 b = Pixel::Write(matrix.Apply(Pixel::Read(half >> 16 & 0xFFFF, nullptr)), nullptr);
    u64 indices = half >> 32;
    if (fourColors) {
        // Equal endpoints make a DXT1 block decode with three colours, where index 3 is
        // transparent. With index 0 all pixels show the one colour that is left.
        if (a == b) indices = 0;
        if (a < b) indices ^= 0x55555555;  // 0 and 1, 2 and 3 change places
        return std::max(a, b) | std::min(a, b) << 16 | indices << 32;
    }
    // The mask picks the indices whose high bit is clear, so 2 (the middle colour) and 3
    // (transparent) stay. With equal endpoints the exchange changes nothing visible.
    if (a >= b) indices ^= ~(indices >> 1) & 0x55555555;  // 0 and 1 change places
    return std::min(a, b) | std::max(a, b) << 16 | indices << 32;
}

template <u32 format>
void AdjustBlocks(u8* bits, const Coord2u& dims, const FixedMatrix& matrix) {
    constexpr u32 BLOCK_BYTES = ImgDxtGetBlockBytes(format);
    const std::size_t count = ImgCalcLevelSize(format, dims, 0) / BLOCK_BYTES;
    for (std::size_t block = 0; block < count; ++block, bits += BLOCK_BYTES) {
        if constexpr (format == GR_FORMAT_DXTL) {
            constexpr ImgDxtCodec CODEC = ImgDxtGetCodec(format);
            GrColor pixels[16];
            // DXTL takes the long way: the whole block, alpha included, is decoded and compressed
            // again, so every call can lose some precision.
            ImgDxtDecompressBlock(pixels, bits, CODEC.alphaEnc, CODEC.colorMode);
            for (GrColor& pixel : pixels)
                pixel = matrix.Apply(pixel);
            u32 words[4];
            ImgDxtCompressBlock(words, pixels, CODEC.alphaEnc, CODEC.colorMode);
            std::memcpy(bits, words, sizeof words);
        } else {
            // The colour is the last 8 bytes of a block: at 0 in DXT1, at 8 in the formats that
            // have an alpha half before it.
            u8* const colorHalf = bits + BLOCK_BYTES - 8;
            u64 half = ImgDxtLoadHalf(colorHalf);
            half = AdjustColorHalf(half, format != GR_FORMAT_DXT1 || ImgDxtHasFourColors(half), matrix);
            std::memcpy(colorHalf, &half, sizeof half);
        }
    }
}

Adjust* GetAdjuster(u32 format) {
    switch (format) {
        case GR_FORMAT_ARGB8888:
        case GR_FORMAT_XRGB8888:
            return AdjustPixels<GR_FORMAT_ARGB8888>;  // the unused byte stays
        case GR_FORMAT_ABGR8888:
            return AdjustPixels<GR_FORMAT_ABGR8888>;
        case GR_FORMAT_ARGB4444:
            return AdjustPixels<GR_FORMAT_ARGB4444>;
        case GR_FORMAT_ARGB1555:
            return AdjustPixels<GR_FORMAT_ARGB1555>;
        case GR_FORMAT_RGB888:
            return AdjustPixels<GR_FORMAT_RGB888>;
        case GR_FORMAT_BGR888:
            return AdjustPixels<GR_FORMAT_BGR888>;
        case GR_FORMAT_RGB565:
            return AdjustPixels<GR_FORMAT_RGB565>;
        case GR_FORMAT_RGB555:
            return AdjustPixels<GR_FORMAT_RGB555>;
        case GR_FORMAT_AL88:
            return AdjustPixels<GR_FORMAT_AL88>;
        case GR_FORMAT_AL44:
            return AdjustPixels<GR_FORMAT_AL44>;
        case GR_FORMAT_AL8:
        case GR_FORMAT_L8:
            return AdjustPixels<GR_FORMAT_L8>;
        case GR_FORMAT_DXT1:
            return AdjustBlocks<GR_FORMAT_DXT1>;
        // These four differ in the alpha half, which AdjustBlocks leaves alone, so one instance
        // serves them all.
        case GR_FORMAT_DXT2:
        case GR_FORMAT_DXT3:
        case GR_FORMAT_DXT4:
        case GR_FORMAT_DXT5:
            return AdjustBlocks<GR_FORMAT_DXT5>;
        case GR_FORMAT_DXTL:
            return AdjustBlocks<GR_FORMAT_DXTL>;
        default:
            return nullptr;  // alpha, bumps and numbers have no colour
    }
}

}  // namespace

void ImgAdjApply(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, const ImgAdjMatrix& matrix) {
    // A count of 0 does not stand for the full mip chain here.
    ASSERT(levels);
    ASSERT(!(ImgFmtClassify(format) & IMG_FMT_PALETTED));
    Adjust* const adjust = GetAdjuster(format);
    if (!adjust) return;
    FixedMatrix fixedMatrix;
    // The way through i64 is for negative numbers, which a float can't carry into a u32 directly.
    // An offset of -25.6 becomes -1677721 and then wraps to the same bits unsigned.
    for (u32 row = 0; row < 3; ++row)
        for (u32 column = 0; column < 4; ++column)
            fixedMatrix.m[row][column] = static_cast<u32>(static_cast<i64>(matrix.m[row][column] * 65536));
    Coord2u levelDims = dims;
    for (u32 level = 0; level < levels; ++level) {
        adjust(bits[level], levelDims, fixedMatrix);
        levelDims = ImgHalveDims(levelDims);
    }
}
