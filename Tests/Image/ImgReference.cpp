/*
 * Converts images between pixel and block formats in a plain way, one pixel or block at a time.
 * RefConvert chooses a path for each pixel: a copy, block to block, pixels to block, block to
 * pixel, or pixel to pixel. Single pixels pass through Color; blocks are decoded by ReadBlock and
 * encoded by EncodeAlpha and EncodeColor, while RefCompressBlock and RefDecompressBlock add the
 * colour modes around them. Nothing is kept between calls; the results go to the caller's buffers.
 */
#include "Image/ImgReference.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Image/ImgBlt.h"
#include "Image/ImgDxt.h"
#include "Image/ImgFormat.h"

namespace {

enum { BLUE, GREEN, RED, ALPHA };

// Channels are wide and signed, so that sums, differences and values below 0 survive until Pack,
// which keeps the low 8 bits and doesn't clamp: -1 becomes 255. The conversion from GrColor is
// implicit on purpose of use: packed pixels are passed where a Color is expected.
struct Color {
    i64 c[4];
    Color(GrColor color) {
        for (u32 i = 0; i < 4; ++i)
            c[i] = color >> 8 * i & 0xFF;
    }
    Color(i64 blue, i64 green, i64 red, i64 alpha) : c{blue, green, red, alpha} {}
    GrColor Pack() const {
        GrColor color = 0;
        for (u32 i = 0; i < 4; ++i)
            color |= static_cast<GrColor>(c[i] & 0xFF) << 8 * i;
        return color;
    }
    i64& operator[](u32 i) { return c[i]; }
    i64 operator[](u32 i) const { return c[i]; }
};

bool HasBlocks(u32 format) {
    return ImgFmtClassify(format) & IMG_FMT_COMPRESSED;
}

// With 5 bits the shifts are 3 and -2, so 17 becomes 136 | 4 = 140, and 31 becomes 255.
i64 Widen(i64 value, u32 bits) {  // repeats the top bits
    i64 result = 0;
    for (i32 shift = 8 - static_cast<i32>(bits); shift > -static_cast<i32>(bits); shift -= static_cast<i32>(bits))
        result |= shift >= 0 ? value << shift : value >> -shift;
    return result;
}
// Rounds so that Widen is undone: 140 in 5 bits is (140 - 4 + 4) / 8 = 17. It needs fewer than 8
// bits, as 7 - bits is a shift; callers treat 8 on its own.
i64 Narrow(i64 value, u32 bits) {
    return (value - value / (1 << bits) + (1 << (7 - bits))) / (1 << (8 - bits));
}

// The weights add up to 65793 rather than 65536, so that white gives 16777215 / 65536 = 255 in
// spite of the truncation.
i64 Luminance(const Color& color) {
    return (14443 * color[RED] + 46649 * color[GREEN] + 4701 * color[BLUE]) / 65536;
}

// Field widths from bit 0 up, in the order of a colour's channels; 0 for formats that aren't made of fields.
void GetFields(u32 format, u32 (&bits)[4]) {
    static constexpr struct {
        u32 format, bits[4];
    } FIELDS[] = {{GR_FORMAT_ARGB8888, {8, 8, 8, 8}}, {GR_FORMAT_ARGB4444, {4, 4, 4, 4}},
                  {GR_FORMAT_ARGB1555, {5, 5, 5, 1}}, {GR_FORMAT_RGB888, {8, 8, 8, 0}},
                  {GR_FORMAT_RGB565, {5, 6, 5, 0}},   {GR_FORMAT_RGB555, {5, 5, 5, 0}}};
    // Callers take a zero first width as the sign that the format isn't in the table.
    std::fill_n(bits, 4, 0);
    for (const auto& fields : FIELDS)
        if (fields.format == format) std::copy_n(fields.bits, 4, bits);
}

Color ReadPixel(const RefImage& image, const u8* pixel) {
    u32 word = 0;
    // Copies just the bytes of the pixel, so nothing behind the last one is read; the rest of the
    // word stays 0.
    std::memcpy(&word, pixel, ImgFmtGetBitsPerPixel(image.format) / 8);
    u32 bits[4];
    GetFields(image.format, bits);
    if (bits[0]) {
        Color color(0, 0, 0, 255);
        // Stops at a missing field, which leaves alpha at 255. For ARGB 1555, FE08 gives blue 66,
        // green 132, red 255 and alpha 255.
        for (u32 i = 0; i < 4 && bits[i]; ++i) {
            const u32 field = word & ((u64{1} << bits[i]) - 1);
            word = static_cast<u32>(u64{word} >> bits[i]);
            color[i] = bits[i] == 8 ? field : bits[i] == 1 ? 255 * field : Widen(field, bits[i]);
        }
        return color;
    }
    const i64 low = word & 0xFF, high = word >> 8 & 0xFF;
    switch (image.format) {
        case GR_FORMAT_XRGB8888:
            return {low, high, word >> 16 & 0xFF, 255};
        case GR_FORMAT_ABGR8888:
            return {word >> 16 & 0xFF, high, low, word >> 24};
        case GR_FORMAT_BGR888:
            return {word >> 16, high, low, 255};
        case GR_FORMAT_AL88:
            return {low, low, low, high};
        case GR_FORMAT_AL44:
            return {low % 16 * 17, low % 16 * 17, low % 16 * 17, low / 16 * 17};
        case GR_FORMAT_AL8:
            return {low, low, low, low};
        case GR_FORMAT_L8:
            return {low, low, low, 255};
        case GR_FORMAT_A8:
            return {255, 255, 255, low};
        case GR_FORMAT_P8:
            return image.palette[low];
        case GR_FORMAT_VU88:
            return {255, static_cast<i8>(high) + 128, static_cast<i8>(low) + 128, 255};
        case GR_FORMAT_R32F: {
            f32 value;
            std::memcpy(&value, &word, sizeof value);
            // Values above 1 wrap instead of saturating: 2.0 gives 510 % 256 = 254.
            const i64 level = static_cast<i64>(std::floor(255 * value)) % 256;
            return {level, level, level, 255};
        }
        default:
            ASSERT_SWITCH(image.format);
    }
}

void WritePixel(const RefImage& image, u8* pixel, const Color& color) {
    u32 word = 0, bits[4];
    GetFields(image.format, bits);
    if (bits[0]) {
        for (u32 i = 0, shift = 0; i < 4; shift += bits[i++]) {
            // One bit of alpha is set from 128 up. Fields of 8 bits are taken unmasked, so the
            // channels must lie within 0 to 255.
            const i64 field = bits[i] == 8 ? color[i] : bits[i] == 1 ? color[i] / 128 : Narrow(color[i], bits[i]);
            if (bits[i]) word |= static_cast<u32>(field) << shift;
        }
    } else {
        const Color& c = color;
        const auto pack = [](i64 low, i64 second, i64 third = 0, i64 top = 0) {
            return Color(low, second, third, top).Pack();
        };
        switch (image.format) {
            case GR_FORMAT_XRGB8888:
                word = color.Pack();
                break;
            case GR_FORMAT_ABGR8888:
                word = pack(c[RED], c[GREEN], c[BLUE], c[ALPHA]);
                break;
            case GR_FORMAT_BGR888:
                word = pack(c[RED], c[GREEN], c[BLUE]);
                break;
            case GR_FORMAT_AL88:
                word = pack(Luminance(c), c[ALPHA]);
                break;
            case GR_FORMAT_AL44:
                // Luminance 85 and alpha 170 become 5 and 10, so A5.
                word = pack(Narrow(Luminance(c), 4) + 16 * Narrow(c[ALPHA], 4), 0);
                break;
            case GR_FORMAT_AL8:
            case GR_FORMAT_L8:
                word = pack(Luminance(c), 0);
                break;
            case GR_FORMAT_A8:
                word = pack(c[ALPHA], 0);
                break;
            case GR_FORMAT_VU88:
                // The bytes are signed: channel 0 becomes -128, which Pack stores as 80.
                word = pack(c[RED] - 128, c[GREEN] - 128);
                break;
            case GR_FORMAT_UV88:
                word = pack(c[GREEN] - 128, c[RED] - 128);
                break;
            case GR_FORMAT_P8: {
                const i64 rgb565 = Narrow(c[RED], 5) << 11 | Narrow(c[GREEN], 6) << 5 | Narrow(c[BLUE], 5);
                // The slot behind the 65536 colours holds the entry for transparent pixels.
                word = image.lookup[c[ALPHA] >= 128 ? rgb565 : 65536];
                break;
            }
            default:
                ASSERT_SWITCH(image.format);
        }
    }
    std::memcpy(pixel, &word, ImgFmtGetBitsPerPixel(image.format) / 8);
}

// ---- Blending ----

i64 Weight(i64 alpha) {
    // Alpha in fifteenths, rounded: 128 gives 2048 / 255 = 8.
    return (15 * alpha + 128) / 255;
}
i64 Share(i64 weight, i64 value) {
    // The larger share is what the smaller one leaves, so both shares of a value add up to it
    // exactly. For 100 and weights 7 and 8 they are 47 and 53; equal colours therefore blend
    // without a change.
    return weight < 8 ? (value * weight + 8) / 15 : value - Share(15 - weight, value);
}

// The result has the larger alpha of the two. A premultiplied source is added in full, and this is
// where the sum can pass 255 and needs the limit.
Color BlendColors(const Color& source, const Color& dest, bool premultiplied = false) {
    const i64 weight = Weight(source[ALPHA]);
    Color result(0, 0, 0, std::max(source[ALPHA], dest[ALPHA]));
    for (u32 i = 0; i < 3; ++i)
        result[i] =
            std::min<i64>(255, (premultiplied ? source[i] : Share(weight, source[i])) + Share(15 - weight, dest[i]));
    return result;
}

// ---- Blocks ----

void ReadPalette(Color* palette, const u8* half, bool oneBitAlpha) {
    // The order of the two ends selects the mode. If the first is greater, the others lie at
    // thirds: 255 and 0 give 170 and 85. Otherwise both are the middle, and index 3 has alpha 0.
    const u32 c0 = half[0] | half[1] << 8, c1 = half[2] | half[3] << 8;
    for (const u32 i : {0u, 1u}) {
        const u32 c = i ? c1 : c0;
        palette[i] = {Widen(c & 31, 5), Widen(c >> 5 & 63, 6), Widen(c >> 11, 5), oneBitAlpha ? 255 : 0};
    }
    palette[2] = palette[3] = palette[0];
    for (u32 i = 0; i < 3; ++i) {
        const i64 a = palette[0][i], b = palette[1][i];
        palette[2][i] = c0 > c1 ? (2 * a + b + 1) / 3 : (a + b + 1) / 2;
        palette[3][i] = c0 > c1 ? (a + 2 * b + 1) / 3 : (a + b + 1) / 2;
    }
    if (c0 <= c1) palette[3][ALPHA] = 0;
}

i64 ReadAlpha(const u8* half, u32 pixel, u32 alphaEnc) {
    u64 bits;
    std::memcpy(&bits, half, sizeof bits);
    if (alphaEnc == IMG_DXT_ALPHA_EXPLICIT) return (bits >> 4 * pixel & 15) * 17;
    // Three-bit indices start behind the two end values. If the first end is greater, six values
    // lie between them; otherwise there are four, and 6 and 7 stand for 0 and 255.
    const i64 a0 = half[0], a1 = half[1], i = bits >> (16 + 3 * pixel) & 7;
    if (i < 2) return i ? a1 : a0;
    if (a0 > a1) return ((8 - i) * a0 + (i - 1) * a1 + 3) / 7;
    return i == 6 ? 0 : i == 7 ? 255 : ((6 - i) * a0 + (i - 1) * a1 + 2) / 5;
}

// The colours as they are stored.
void ReadBlock(GrColor* pixels, const u8* block, u32 alphaEnc, u32 colorMode) {
    Color palette[4] = {0, 0, 0, 0};
    // Blocks with an alpha half have their colours behind it.
    const u8* colorHalf = alphaEnc == IMG_DXT_ALPHA_ONE_BIT ? block : block + 8;
    if (colorMode != IMG_DXT_COLOR_ALPHA_ONLY) ReadPalette(palette, colorHalf, alphaEnc == IMG_DXT_ALPHA_ONE_BIT);
    for (u32 i = 0; i < 16; ++i) {
        Color color = colorMode == IMG_DXT_COLOR_ALPHA_ONLY ? Color(0) : palette[colorHalf[4 + i / 4] >> i % 4 * 2 & 3];
        if (alphaEnc != IMG_DXT_ALPHA_ONE_BIT) color[ALPHA] = ReadAlpha(block, i, alphaEnc);
        pixels[i] = color.Pack();
    }
}

// The first value lands in the lowest bits. Values must fit in `bitsEach`, or they would run into
// their neighbours.
void PackBits(u8* out, u32 bytes, const u32* values, u32 bitsEach) {
    u64 bits = 0;
    for (u32 i = 0; i < 16; ++i)
        bits |= u64{values[i]} << bitsEach * i;
    std::memcpy(out, &bits, bytes);
}

void EncodeAlpha(u8* out, const GrColor* pixels, u32 alphaEnc) {
    u32 values[16];
    if (alphaEnc == IMG_DXT_ALPHA_EXPLICIT) {
        for (u32 i = 0; i < 16; ++i)
            values[i] = ((pixels[i] >> 24) * 15 + 128) / 255;
        PackBits(out, 8, values, 4);
        return;
    }
    // `lo` leaves out 0 and `hi` leaves out 255, because the mode with six values has indices of
    // its own for these.
    i64 lo = 255, hi = 0, min = 255, max = 0;
    for (u32 i = 0; i < 16; ++i) {
        const i64 a = pixels[i] >> 24;
        min = std::min(min, a);
        max = std::max(max, a);
        if (a != 0) lo = std::min(lo, a);
        if (a != 255) hi = std::max(hi, a);
    }
    // Compares the steps of the two modes, (max - min) / 7 and (hi - lo) / 5, and takes the finer
    // one. Alphas 0, 100, 120 and 255 give 140 against 1275, hence six values from 100 to 120.
    const bool eight = hi > lo && 7 * (hi - lo) >= 5 * (max - min);
    // Keeps e below f even if all alphas are equal or only 0 and 255 occur. The division needs
    // that, and a first end that isn't greater tells the decoder of the six values.
    const i64 e = std::min<i64>(lo, 254), f = std::max(e + 1, hi);
    for (u32 i = 0; i < 16; ++i) {
        const i64 a = pixels[i] >> 24;
        static constexpr u32 EIGHT[] = {1, 7, 6, 5, 4, 3, 2, 0}, SIX[] = {0, 2, 3, 4, 5, 1};
        // Rounds to a step from 0 to 7, counted from the minimum, and the table turns it into an
        // index. From 0 to 255, alpha 128 is step 1022 / 255 = 4, which decodes to 146.
        if (eight)
            values[i] = EIGHT[((max - min) / 14 + a - min) * 7 / (max - min)];
        else
            values[i] = a == 0 ? 6 : a == 255 ? 7 : SIX[((f - e) / 10 + a - e) * 5 / (f - e)];
    }
    out[0] = static_cast<u8>(eight ? max : e);
    out[1] = static_cast<u8>(eight ? min : f);
    PackBits(out + 2, 6, values, 3);
}

// Brightness and two colour differences, scaled so that each runs from 0 to 16777215; the added
// 8388480 keeps the differences from going below 0. The distance counts brightness twice.
struct Luma {
    i64 v[3];
    Luma(const Color& c)
        : v{13992 * c[RED] + 47053 * c[GREEN] + 4748 * c[BLUE],
            32897 * c[BLUE] - 7540 * c[RED] - 25356 * c[GREEN] + 8388480,
            32897 * c[RED] - 29881 * c[GREEN] - 3015 * c[BLUE] + 8388480} {}
    i64 DistanceTo(const Luma& other) const {
        return 2 * std::abs(v[0] - other.v[0]) + std::abs(v[1] - other.v[1]) + std::abs(v[2] - other.v[2]);
    }
};

void EncodeColor(u8* out, const GrColor* pixels, u32 threshold) {
    // Pixels below the threshold aren't taken into account and keep index 3, the transparent one.
    // A threshold of 0 takes all 16.
    u32 taken[16], n = 0;
    for (u32 i = 0; i < 16; ++i)
        if (pixels[i] >> 24 >= threshold) taken[n++] = i;
    u32 c[2], indices[16];
    std::fill_n(indices, 16, 3);
    if (!n) {
        const Color color(pixels[0]);
        const u32 k =
            static_cast<u32>(Narrow(color[RED], 5) << 11 | Narrow(color[GREEN], 6) << 5 | Narrow(color[BLUE], 5));
        // The ends must rise for index 3 to be transparent. Using k - 1 and k rather than k + 1
        // stays within 16 bits for white.
        c[0] = k ? k - 1 : 0;
        c[1] = k ? k : 1;
    } else {
        i64 low[3], high[3], range[3];
        for (u32 k = 0; k < 3; ++k) {
            low[k] = high[k] = Luma(pixels[taken[0]]).v[k];
            for (u32 i = 0; i < n; ++i) {
                low[k] = std::min(low[k], Luma(pixels[taken[i]]).v[k]);
                high[k] = std::max(high[k], Luma(pixels[taken[i]]).v[k]);
            }
            range[k] = high[k] - low[k];
        }
        // A colour difference becomes the main axis if it spreads more than twice as far as
        // brightness does.
        const u32 axis = range[2] > 2 * range[0] && range[2] > range[1] ? 2 : range[1] > 2 * range[0] ? 1 : 0;
        i64 ends[2][3];
        // Fits a line for each component along the axis by least squares and reads it off at both
        // ends of the range. The axis itself keeps its exact limits.
        for (u32 k = 0; k < 3; ++k) {
            f64 sumAxis = 0, sumChannel = 0, squares = 0, products = 0;
            for (u32 i = 0; i < n; ++i) {
                sumAxis += static_cast<f64>(Luma(pixels[taken[i]]).v[axis]);
                sumChannel += static_cast<f64>(Luma(pixels[taken[i]]).v[k]);
            }
            for (u32 i = 0; i < n; ++i) {
                const Luma luma(pixels[taken[i]]);
                const f64 away = static_cast<f64>(luma.v[axis]) - sumAxis / n;
                squares += away * away;
                products += away * static_cast<f64>(luma.v[k]);
            }
            f64 slope = products / squares;
            // Pixels of one colour have no spread, so the quotient above is unusable and the line
            // is level.
            if (squares < 1 || std::fabs(slope) > 100) slope = 0;
            const f64 start = (sumChannel - sumAxis * slope) / n;
            for (const u32 end : {0u, 1u}) {
                const i64 along = end ? high[axis] : low[axis];
                const f64 value = start + slope * static_cast<f64>(along);
                ends[end][k] = k == axis ? along : static_cast<i64>(std::clamp(value, 0.0, 4294967295.0));
            }
        }
        for (const u32 end : {0u, 1u}) {
            // The low end is rounded down and the high end up, so that the colours stay between
            // them: red 100 becomes 12 at the low end and 13 at the high one.
            const i64 y = ends[end][0], cb = ends[end][1], cr = ends[end][2], round = end ? 254 : 0;
            const i64 red = std::clamp<i64>((((y << 16) + 103197 * cr + 0x71A00000) >> 32) - 202, 0, 255);
            const i64 green = std::clamp<i64>((((y << 16) - 30688 * cr - 12272 * cb + 0xE8400000) >> 32) + 83, 0, 255);
            const i64 blue = std::clamp<i64>((((y << 16) + 121613 * cb + 0x79B00000) >> 32) - 238, 0, 255);
            c[end] = static_cast<u32>((red * 31 + round) / 255 << 11 | (green * 63 + round) / 255 << 5 |
                                      (blue * 31 + round) / 255);
        }
        // Equal ends can't select the mode with four colours. The change stays within the blue
        // field: if it is full, the first end goes down instead of the second going up.
        if (c[0] == c[1]) (c[1] & 31) == 31 ? --c[0] : ++c[1];
        const auto order = [&] {
            // Sixteen taken pixels need the greater end first, for four colours; fewer need it
            // last, so that index 3 stays transparent.
            if (n == 16 ? c[0] < c[1] : c[0] > c[1]) std::swap(c[0], c[1]);
        };
        order();

        i64 bestError = INT64_MAX, bestDifference[3] = {};
        u32 best[2] = {}, bestIndices[16];
        // Tries to move one end by one unit in one channel. The first pass rates the fitted ends
        // and sets `step` to 0. An improvement keeps the step, so the same move is tried again; a
        // failure goes on to the next of six, two ends for each of blue, green and red.
        for (i32 step = -1; step < 6;) {
            const u8 half[4] = {static_cast<u8>(c[0]), static_cast<u8>(c[0] >> 8), static_cast<u8>(c[1]),
                                static_cast<u8>(c[1] >> 8)};
            Color palette[4] = {0, 0, 0, 0};
            ReadPalette(palette, half, false);
            i64 error = 0, difference[3] = {};
            for (u32 i = 0; i < n; ++i) {
                const Color color(pixels[taken[i]]);
                u32 nearest = 0;
                // Index 3 is barred unless all pixels are taken, since it would make them
                // transparent.
                for (u32 k = 1; k < (n == 16 ? 4 : 3); ++k)
                    if (Luma(color).DistanceTo(palette[k]) < Luma(color).DistanceTo(palette[nearest])) nearest = k;
                indices[taken[i]] = nearest;
                error += Luma(color).DistanceTo(palette[nearest]);
                for (u32 k = 0; k < 3; ++k)
                    difference[k] += color[k] - palette[nearest][k];
            }
            if (error < bestError) {
                bestError = error;
                std::copy_n(c, 2, best);
                std::copy_n(indices, 16, bestIndices);
                std::copy_n(difference, 3, bestDifference);
                // Good enough: on average a little less than four levels of grey per pixel.
                if (error < n * 524288) break;
                step = std::max(step, 0);
            } else {
                ++step;
            }
            static constexpr u32 UNITS[] = {1, 32, 2048}, FIELDS[] = {0x1F, 0x7E0, 0xF800};
            const u32 channel = static_cast<u32>(step) / 2 % 3;
            std::copy_n(best, 2, c);
            u32& end = c[step % 2];
            // The sign of the summed difference tells whether the pixels are brighter than their
            // palette colours in this channel. The mask below keeps a carry out of the
            // neighbouring fields.
            const u32 moved = bestDifference[channel] > 0 ? end + UNITS[channel] : end - UNITS[channel];
            end = (end & ~FIELDS[channel]) | (moved & FIELDS[channel]);
            order();
        }
        std::copy_n(best, 2, c);
        std::copy_n(bestIndices, 16, indices);
    }
    const u32 word = c[0] | c[1] << 16;
    std::memcpy(out, &word, 4);
    PackBits(out + 4, 4, indices, 2);
}

u32 GetBlockBytes(u32 format) {
    return ImgFmtGetBitsPerPixel(format) * 2;
}

// 1: all pixels opaque, -1: all transparent, as far as a converter may notice.
i32 GetCover(u32 format, const u8* block) {
    u64 half;
    std::memcpy(&half, block, sizeof half);
    const u64 indices = half >> 16;
    if (format == GR_FORMAT_DXT1) {
        // A block with three colours counts as mixed even if no pixel uses index 3, since only the
        // order of the ends and the all-transparent pattern are looked at.
        const bool four = (half & 0xFFFF) > (indices & 0xFFFF);
        return four ? 1 : half >> 32 == 0xFFFFFFFF ? -1 : 0;
    }
    if (format == GR_FORMAT_DXT2 || format == GR_FORMAT_DXT3) return half == ~u64{0} ? 1 : half == 0 ? -1 : 0;
    u64 ones = 0;
    for (u32 i = 0; i < 16; ++i)
        ones |= u64{1} << 3 * i;
    // Opaque are a first end of 255 with all indices 0, or all indices 7 in the mode with six
    // values. Other ways to store the same alpha give 0.
    if ((block[0] == 255 && !indices) || (block[0] <= block[1] && indices == 7 * ones)) return 1;
    if ((block[1] == 0 && indices == ones) || (block[0] == 0 && !indices)) return -1;
    return 0;
}

void ConvertBlock(u8* dest, u32 destFormat, const u8* source, u32 sourceFormat, u32 flags) {
    const bool keepAlpha = flags & GR_BLT_PRESERVE_DEST_ALPHA, keepColor = flags & GR_BLT_PRESERVE_DEST_RGB;
    const bool toDxt1 = destFormat == GR_FORMAT_DXT1;
    const ImgDxtCodec to = ImgDxtGetCodec(destFormat), from = ImgDxtGetCodec(sourceFormat);
    const i32 cover = GetCover(sourceFormat, source);
    const u8* const sourceColor = source + (sourceFormat == GR_FORMAT_DXT1 ? 0 : 8);
    u8* const destColor = dest + (toDxt1 ? 0 : 8);
    GrColor s[16], d[16];
    ReadBlock(s, source, from.alphaEnc, from.colorMode);

    if (flags & GR_BLT_BLEND) {
        // A transparent source leaves the destination as it is.
        if (cover < 0) return;
        if (cover > 0) {
            const bool premultiplied = to.colorMode == IMG_DXT_COLOR_PREMULTIPLIED;
            const bool fromDxt1 = sourceFormat == GR_FORMAT_DXT1;
            if (keepColor) {
                std::memcpy(dest, source, 8);
                return;
            }
            if (!keepAlpha && !toDxt1) std::memcpy(dest, source, 8);
            // If the destination's alpha stays, the stored colours can be taken over only where
            // they don't depend on it: not in premultiplied blocks, and in DXT1 only if the
            // destination is opaque and the source has another format.
            if (!keepAlpha || (toDxt1 ? !fromDxt1 && GetCover(destFormat, dest) > 0 : !premultiplied)) {
                std::memcpy(destColor, sourceColor, 8);
                return;
            }
        }
        RefDecompressBlock(d, dest, to.alphaEnc, to.colorMode);
        for (u32 i = 0; i < 16; ++i) {
            // The source was read as stored, so premultiplied colours aren't weighted again.
            Color mixed = BlendColors(s[i], d[i], from.colorMode == IMG_DXT_COLOR_PREMULTIPLIED);
            if (keepAlpha) mixed[ALPHA] = d[i] >> 24;
            d[i] = keepColor ? (d[i] & 0xFFFFFF) | (mixed.Pack() & 0xFF000000) : mixed.Pack();
        }
        RefCompressBlock(dest, d, to.alphaEnc, to.colorMode);
        return;
    }

    if (toDxt1 && keepColor) {
        const i32 destCover = GetCover(destFormat, dest);
        if (cover && cover == destCover) return;
        // The smaller end goes first, which makes index 3 transparent.
        const u32 a = dest[0] | dest[1] << 8, b = dest[2] | dest[3] << 8, word = std::min(a, b) | std::max(a, b) << 16;
        u32 indices[16];
        for (u32 i = 0; i < 16; ++i)
            indices[i] = s[i] >> 24 ? 0 : 3;
        std::memcpy(dest, &word, 4);
        PackBits(dest + 4, 4, indices, 2);
    } else if (toDxt1) {  // from DXT3 or DXTL
        if (cover > 0) {
            std::memcpy(dest, sourceColor, 8);
        } else if (cover < 0) {
            // Ends 1 and 0 with all indices 1 make opaque black. The other block has equal ends
            // and all indices 3, hence transparent pixels.
            const u8 black[8] = {1, 0, 0, 0, 0x55, 0x55, 0x55, 0x55};
            const u8 clear[8] = {source[8], source[9], source[8], source[9], 255, 255, 255, 255};
            std::memcpy(dest, sourceFormat == GR_FORMAT_DXTL ? black : clear, 8);
        } else if (sourceFormat == GR_FORMAT_DXTL) {
            // Multiplying by alpha turns the colours into the visible ones; without an alpha
            // encoding all 16 pixels are taken as opaque.
            RefCompressBlock(dest, s, IMG_DXT_ALPHA_NONE, IMG_DXT_COLOR_PREMULTIPLIED);
        } else {
            RefCompressBlock(dest, s, IMG_DXT_ALPHA_ONE_BIT, IMG_DXT_COLOR_PLAIN);
        }
    } else {  // the alpha half, and the colour half unless it stays
        // Bytes of 255 mean opaque in both encodings: explicit alphas of 15, or equal ends with
        // all indices 7.
        if (sourceFormat == GR_FORMAT_DXT1 && cover > 0)
            std::memset(dest, 255, 8);
        else if (to.alphaEnc == from.alphaEnc)
            std::memcpy(dest, source, 8);
        else
            EncodeAlpha(dest, s, to.alphaEnc);
        if (sourceFormat == GR_FORMAT_DXTA && !keepColor) {
            // The ends are FFFF and FFFE, and the remaining zero bytes choose the first for each
            // pixel.
            const u8 white[8] = {255, 255, 254, 255};
            std::memcpy(destColor, white, 8);
        } else if (!keepColor) {
            std::memcpy(destColor, sourceColor, 8);
        }
    }
}

// `inside` counts the block's pixels that belong to the image.
void EncodePixels(u8* block, u32 format, const RefImage& source, const u8* pixels, const Coord2u& inside, u32 flags) {
    const ImgDxtCodec codec = ImgDxtGetCodec(format);
    GrColor dest[16], result[16], last = 0;
    // The block is decoded even without flags, so its memory must be readable.
    RefDecompressBlock(dest, block, codec.alphaEnc, codec.colorMode);
    for (u32 i = 0; i < 16; ++i) {
        const bool isInside = i % 4 < inside.x && i / 4 < inside.y;
        if (isInside) {
            Color color =
                ReadPixel(source, pixels + i / 4 * source.pitch + i % 4 * ImgFmtGetBitsPerPixel(source.format) / 8);
            if (flags & GR_BLT_BLEND) color = BlendColors(color, dest[i]);
            if (flags & GR_BLT_PRESERVE_DEST_ALPHA) color[ALPHA] = dest[i] >> 24;
            if (flags & GR_BLT_PRESERVE_DEST_RGB) color = (dest[i] & 0xFFFFFF) | static_cast<u32>(color[ALPHA]) << 24;
            if (format == GR_FORMAT_DXTN) color = Color(color[BLUE], color[GREEN], 128, color[RED]);
            last = color.Pack();
        }
        // Pixels outside the image repeat the last one inside, or keep the old colour when
        // blending. With 2 x 1 inside, pixels 2 to 15 repeat pixel 1.
        result[i] = isInside || !(flags & GR_BLT_BLEND) ? last : dest[i];
    }
    u8 encoded[16];
    const u32 bytes = RefCompressBlock(encoded, result, codec.alphaEnc, codec.colorMode);
    // Leaving out the second half keeps the destination's colours bit for bit instead of encoding
    // them again.
    const bool alphaOnly = flags & GR_BLT_PRESERVE_DEST_RGB && format != GR_FORMAT_DXT1;
    std::memcpy(block, encoded, alphaOnly ? 8 : bytes);
}

// As a converter into ABGR 8888 sees it, when `plain`.
void DecodeBlock(GrColor* pixels, const u8* block, u32 format, bool plain) {
    const ImgDxtCodec codec = ImgDxtGetCodec(format);
    RefDecompressBlock(pixels, block, codec.alphaEnc, codec.colorMode);
    for (u32 i = 0; i < 16; ++i) {
        const Color color(pixels[i]);
        if (format == GR_FORMAT_DXTA) pixels[i] = Color(255, 255, 255, color[ALPHA]).Pack();
        // Red is stored in the alpha half, where EncodePixels puts it, and is moved back here.
        if (format == GR_FORMAT_DXTN && !plain) pixels[i] = Color(color[BLUE], color[GREEN], color[ALPHA], 255).Pack();
    }
}

bool IsCopied(u32 format, u32 flags) {
    // With flags set, DXTA is still copied, and so are formats without alpha, palette or normals,
    // except XRGB 8888.
    const u32 flat = IMG_FMT_ALPHA | IMG_FMT_PALETTED | IMG_FMT_NORMAL_MAP;
    return !flags || format == GR_FORMAT_DXTA || (format != GR_FORMAT_XRGB8888 && !(ImgFmtClassify(format) & flat));
}

}  // namespace

// Writes 8 or 16 bytes and returns their number. The caller's pixels are used as working space and
// come back changed unless the mode leaves colours alone.
u32 RefCompressBlock(u8* out, GrColor* pixels, u32 alphaEnc, u32 colorMode) {
    u32 bytes = 0;
    for (u32 i = 0; i < 16 && colorMode == IMG_DXT_COLOR_LUMINANCE; ++i) {
        Color color(pixels[i]);
        color[ALPHA] = std::max({color[RED], color[GREEN], color[BLUE]});
        pixels[i] = color.Pack();
    }
    if (alphaEnc == IMG_DXT_ALPHA_EXPLICIT || alphaEnc == IMG_DXT_ALPHA_INTERP) {
        EncodeAlpha(out, pixels, alphaEnc);
        bytes += 8;
    }
    if (colorMode == IMG_DXT_COLOR_ALPHA_ONLY) return bytes;
    for (u32 i = 0; i < 16 && colorMode != IMG_DXT_COLOR_PLAIN; ++i) {
        Color color(pixels[i]);
        // Uses the alpha that a decoder will read, not the original. Explicit alpha turns 100 into
        // 102, so colour 200 is stored as 80 and decodes to 200 again; multiplied by 100 it would
        // be 78 and come back as 195.
        if (bytes) color[ALPHA] = ReadAlpha(out, i, alphaEnc);
        const i64 a = color[ALPHA];
        for (u32 k = 0; k < 3; ++k) {
            if (colorMode == IMG_DXT_COLOR_PREMULTIPLIED)
                color[k] = (color[k] * a + 128) / 255;
            else
                color[k] = a ? std::min<i64>(255, (color[k] * 255 + a / 2) / a) : 0;
        }
        pixels[i] = color.Pack();
    }
    EncodeColor(out + bytes, pixels, alphaEnc == IMG_DXT_ALPHA_ONE_BIT ? 128 : 0);
    return bytes + 8;
}

void RefDecompressBlock(GrColor* pixels, const u8* block, u32 alphaEnc, u32 colorMode) {
    ReadBlock(pixels, block, alphaEnc, colorMode);
    for (u32 i = 0; i < 16; ++i) {
        Color color(pixels[i]);
        // Taken before alpha is overwritten, because luminance blocks need it for the colours and
        // then become opaque. Premultiplied colours with alpha 0 stay as stored, as there is
        // nothing to divide by.
        const i64 a = color[ALPHA];
        for (u32 k = 0; k < 3; ++k) {
            if (colorMode == IMG_DXT_COLOR_PREMULTIPLIED && a)
                color[k] = std::min<i64>(255, (color[k] * 255 + a / 2) / a);
            if (colorMode == IMG_DXT_COLOR_LUMINANCE) color[k] = (color[k] * a + 128) / 255;
        }
        if (colorMode == IMG_DXT_COLOR_LUMINANCE) color[ALPHA] = 255;
        pixels[i] = color.Pack();
    }
}

void RefConvert(const RefImage& dest, const RefImage& source, const Coord2u& dims, u32 flags) {
    const u32 destBytes = ImgFmtGetBitsPerPixel(dest.format) / 8,
              sourceBytes = ImgFmtGetBitsPerPixel(source.format) / 8;
    const bool copied = dest.format == source.format && IsCopied(dest.format, flags);
    for (u32 y = 0; y < dims.y; ++y) {
        for (u32 x = 0; x < dims.x; ++x) {
            // Blocks are handled once, at their first pixel. Blending changes the destination, so
            // repeating it for the other pixels would apply it again. The pitch of a block format
            // spans a row of blocks, hence y / 4 below.
            const bool firstOfBlock = x % 4 == 0 && y % 4 == 0;
            u8* const d = dest.bits + (HasBlocks(dest.format) ? y / 4 * dest.pitch + x / 4 * GetBlockBytes(dest.format)
                                                              : y * dest.pitch + x * destBytes);
            const u8* const s =
                source.bits + (HasBlocks(source.format) ? y / 4 * source.pitch + x / 4 * GetBlockBytes(source.format)
                                                        : y * source.pitch + x * sourceBytes);
            if (copied) {
                std::memcpy(d, s, HasBlocks(dest.format) ? GetBlockBytes(dest.format) : destBytes);
            } else if (HasBlocks(dest.format) && HasBlocks(source.format)) {
                if (firstOfBlock) ConvertBlock(d, dest.format, s, source.format, flags);
            } else if (HasBlocks(dest.format)) {
                if (firstOfBlock) EncodePixels(d, dest.format, source, s, {dims.x - x, dims.y - y}, flags);
            } else if (HasBlocks(source.format)) {
                GrColor pixels[16];
                // The whole block is decoded for each pixel, of which one is used. Flags have no
                // influence on this path.
                DecodeBlock(pixels, s, source.format, dest.format == GR_FORMAT_ABGR8888);
                WritePixel(dest, d, pixels[y % 4 * 4 + x % 4]);
            } else {
                const bool blends = flags & GR_BLT_BLEND, fromX = source.format == GR_FORMAT_XRGB8888;
                Color color = ReadPixel(source, s);
                // The destination is read only if flags ask for it, since UV 88 can be written but
                // not read.
                const Color before = flags ? ReadPixel(dest, d) : Color(0);
                if (blends) {
                    Color under = before;
                    if (dest.format == GR_FORMAT_XRGB8888) {  // the unused byte is there when both have it
                        // Otherwise it counts as 0, so the source's alpha becomes the larger one
                        // and is stored in that byte.
                        under[ALPHA] = fromX ? d[3] : 0;
                        if (fromX) color[ALPHA] = s[3];
                    }
                    // Palette colours aren't mixed: from alpha 128 up the source replaces the
                    // destination, below that it leaves no trace.
                    if (source.format == GR_FORMAT_P8)
                        color = color[ALPHA] >= 128 ? color : under;
                    else
                        color = BlendColors(color, under);
                }
                if (flags & GR_BLT_PRESERVE_DEST_ALPHA) color[ALPHA] = before[ALPHA];
                if (flags & GR_BLT_PRESERVE_DEST_RGB)
                    color = Color(before[BLUE], before[GREEN], before[RED], color[ALPHA]);
                WritePixel(dest, d, color);
            }
        }
    }
}
