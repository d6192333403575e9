#include <algorithm>
#include <cmath>

#include "Image/ImgDxtInternal.h"

// Colours are compared by brightness (weighing double) and two differences of it to blue and to red. The 16
// pixels of a block stand in arrays of each, so that every loop over them becomes a few vector instructions.

namespace {

constexpr u32 PIXELS = DXT_BLOCK_CX * DXT_BLOCK_CY;
constexpr u32 GOOD_ENOUGH = 524288;  // mean distance of the pixels to their palette at which the search ends

using I32x4 [[gnu::vector_size(16)]] = i32;  // a value for each palette entry

struct alignas(64) Lanes {
    u32 lane[PIXELS];
    u32& operator[](u32 pixel) { return lane[pixel]; }
    const u32& operator[](u32 pixel) const { return lane[pixel]; }
};

// T is a number or a vector; the results have 24 bits.
template <class T>
struct Luma {
    T y, cb, cr;
    ALWAYS_INLINE static Luma Make(T red, T green, T blue) {
        return {13992 * red + 47053 * green + 4748 * blue, 32897 * blue - 7540 * red - 25356 * green + 8388480,
                32897 * red - 29881 * green - 3015 * blue + 8388480};
    }
};

ALWAYS_INLINE u32 Sum(const Lanes& lanes) {
    u32 sum = 0;
    for (u32 i = 0; i < PIXELS; ++i)
        sum += lanes[i];
    return sum;
}

ALWAYS_INLINE u64 SumOfProducts(const Lanes& a, const Lanes& b) {
    u64 sum = 0;
    for (u32 i = 0; i < PIXELS; ++i)
        sum += u64{a[i]} * b[i];
    return sum;
}

// A block in which some pixels may be transparent. They count as 0 in every sum. Most blocks are opaque; the
// compiler leaves out for them what they don't need.
template <bool opaque>
struct Block {
    Lanes taken;    // all ones, or 0 for a transparent pixel
    u32 count;      // of the others
    Lanes luma[3];  // y, cb, cr

    ALWAYS_INLINE Block(const GrColor* pixels, const Lanes& taken, u32 count)
        : taken(taken), count(opaque ? PIXELS : count) {
        for (u32 i = 0; i < PIXELS; ++i) {
            const auto l = Luma<i32>::Make(pixels[i] >> 16 & 0xFF, pixels[i] >> 8 & 0xFF, pixels[i] & 0xFF);
            luma[0][i] = static_cast<u32>(l.y) & Taken(i);
            luma[1][i] = static_cast<u32>(l.cb) & Taken(i);
            luma[2][i] = static_cast<u32>(l.cr) & Taken(i);
        }
    }
    ALWAYS_INLINE u32 Taken(u32 i) const { return opaque ? ~0u : taken[i]; }
};

// Narrows a colour to RGB 565; `round` is 0 to round down, 254 to round up.
ALWAYS_INLINE u32 ToRgb565(const i64 (&luma)[3], u32 round) {
    const i64 y = luma[0] << 16, cb = luma[1], cr = luma[2];
    const auto clamp = [](i64 value) { return static_cast<u32>(std::clamp<i64>(value, 0, 255)); };
    const u32 red = clamp(((y + 103197 * cr + 0x71A00000) >> 32) - 202);
    const u32 green = clamp(((y - 30688 * cr - 12272 * cb + 0xE8400000) >> 32) + 83);
    const u32 blue = clamp(((y + 121613 * cb + 0x79B00000) >> 32) - 238);
    return (red * 31 + round) / 255 << 11 | (green * 63 + round) / 255 << 5 | (blue * 31 + round) / 255;
}

struct Endpoints {
    u32 color[2];
    // Four colours need the greater one first, three colours the smaller one.
    ALWAYS_INLINE void Order(bool fourColors) {
        if ((color[0] < color[1]) == fourColors) std::swap(color[0], color[1]);
    }
};

// The ends of a line through the pixels: it runs along the channel with the widest range, and the others
// follow by least squares. The sums are whole numbers below 2^57, so their order doesn't matter.
template <bool opaque>
ALWAYS_INLINE Endpoints FitLine(const Block<opaque>& block) {
    u32 low[3], high[3];
    for (u32 k = 0; k < 3; ++k) {
        u32 least = ~0u, most = 0;
        for (u32 i = 0; i < PIXELS; ++i) {
            least = std::min(least, block.luma[k][i] | ~block.Taken(i));
            most = std::max(most, block.luma[k][i]);
        }
        low[k] = least;
        high[k] = most;
    }
    const u32 range[3] = {high[0] - low[0], high[1] - low[1], high[2] - low[2]};
    const u32 axis = range[2] > 2 * range[0] && range[2] > range[1] ? 2 : range[1] > 2 * range[0] ? 1 : 0;

    const i64 n = block.count;
    const Lanes& along = block.luma[axis];
    const i64 sumAlong = Sum(along);
    const i64 spread = n * static_cast<i64>(SumOfProducts(along, along)) - sumAlong * sumAlong;
    i64 ends[2][3];
    ends[0][axis] = low[axis];
    ends[1][axis] = high[axis];
    for (const u32 k : {axis == 0 ? 1 : 0, axis == 2 ? 1 : 2}) {
        const Lanes& across = block.luma[k];
        const i64 sumAcross = Sum(across);
        f64 slope = 0;
        if (spread >= n) {
            slope = static_cast<f64>(n * static_cast<i64>(SumOfProducts(along, across)) - sumAlong * sumAcross) /
                    static_cast<f64>(spread);
            if (std::fabs(slope) > 100) slope = 0;
        }
        const f64 start = (static_cast<f64>(sumAcross) - static_cast<f64>(sumAlong) * slope) / static_cast<f64>(n);
        for (const u32 end : {0, 1}) {
            const f64 value = start + slope * static_cast<f64>(ends[end][axis]);
            ends[end][k] = static_cast<i64>(std::min(std::max(value, 0.0), 4294967295.0));
        }
    }

    Endpoints endpoints{{ToRgb565(ends[0], 0), ToRgb565(ends[1], 254)}};
    if (endpoints.color[0] == endpoints.color[1]) {
        if ((endpoints.color[1] & 0x1F) == 0x1F)
            --endpoints.color[0];
        else
            ++endpoints.color[1];
    }
    endpoints.Order(opaque);
    return endpoints;
}

// What a pair of endpoints makes of a block. Distances are kept four times as large: the two low bits are then
// free for the index of the palette entry, and the least distance names its entry, the lower one of equals.
struct Trial {
    Endpoints endpoints;
    I32x4 palette[3];  // blue, green, red
    Lanes nearest;     // distance and index of each pixel
    u32 error;         // the sum of all distances

    template <bool opaque>
    ALWAYS_INLINE Trial(const Block<opaque>& block, const Endpoints& tried) : endpoints(tried) {
        const u32 a = tried.color[0], b = tried.color[1];
        const auto blend = [](u32 x, u32 y) {
            constexpr I32x4 FIRST = opaque ? I32x4{3, 0, 2, 1} : I32x4{2, 0, 1, 1};
            constexpr I32x4 SECOND = opaque ? I32x4{0, 3, 1, 2} : I32x4{0, 2, 1, 1};
            constexpr i32 RECIPROCAL = opaque ? 21846 : 32768;  // of 3 or 2, in 65536ths
            return (FIRST * static_cast<i32>(x) + SECOND * static_cast<i32>(y) + 1) * RECIPROCAL >> 16;
        };
        palette[0] = blend(EQ_UP(8, 5, a & 0x1F), EQ_UP(8, 5, b & 0x1F));
        palette[1] = blend(EQ_UP(8, 6, a >> 5 & 0x3F), EQ_UP(8, 6, b >> 5 & 0x3F));
        palette[2] = blend(EQ_UP(8, 5, a >> 11), EQ_UP(8, 5, b >> 11));
        const auto luma = Luma<I32x4>::Make(palette[2], palette[1], palette[0]);
        const I32x4 y = luma.y * 8, cb = luma.cb * 4, cr = luma.cr * 4;  // brightness weighs double

        Lanes distances;
        u32 sum = 0;
        for (u32 i = 0; i < PIXELS; ++i) {
            u32 least = ~0u;
            for (u32 entry = 0; entry < 4; ++entry) {
                const i32 distance = std::abs(static_cast<i32>(block.luma[0][i] * 8) - y[entry]) +
                                     std::abs(static_cast<i32>(block.luma[1][i] * 4) - cb[entry]) +
                                     std::abs(static_cast<i32>(block.luma[2][i] * 4) - cr[entry]);
                least = std::min(least, static_cast<u32>(distance) + entry);
            }
            distances[i] = least & block.Taken(i);
            sum += distances[i] & ~3u;
        }
        nearest = distances;
        error = sum / 4;
    }
};

// Moves the endpoints by single steps of a channel as long as the sum of all distances shrinks.
template <bool opaque>
ALWAYS_INLINE void Refine(const GrColor* pixels, const Block<opaque>& block, Trial& best) {
    Lanes channels[3];
    for (u32 k = 0; k < 3; ++k)
        for (u32 i = 0; i < PIXELS; ++i)
            channels[k][i] = pixels[i] >> 8 * k & 0xFF & block.Taken(i);
    const i32 sums[3] = {static_cast<i32>(Sum(channels[0])), static_cast<i32>(Sum(channels[1])),
                         static_cast<i32>(Sum(channels[2]))};

    // Two steps for each channel, one for each endpoint.
    for (u32 step = 0; step < 6;) {
        u32 counts = 0;  // of entries 1 and 3, 2 and 3, and 3 alone, a byte for each
        for (u32 i = 0; i < PIXELS; ++i) {
            const u32 index = best.nearest[i] & 3;
            counts += (index & 1) | (index & 2) << 7 | ((index + 1) & 4) << 14;
        }
        const i32 n3 = static_cast<i32>(counts >> 16);
        const i32 n2 = static_cast<i32>(counts >> 8 & 0xFF) - n3, n1 = static_cast<i32>(counts & 0xFF) - n3;
        const i32 n0 = static_cast<i32>(block.count) - n1 - n2 - n3;

        bool improved = false;
        for (; step < 6 && !improved; step += !improved) {
            const u32 channel = step / 2;
            const I32x4& palette = best.palette[channel];
            const i32 difference =
                sums[channel] - n0 * palette[0] - n1 * palette[1] - n2 * palette[2] - n3 * palette[3];
            const u32 unit = channel == 0 ? 1 : channel == 1 ? 1 << 5 : 1 << 11;
            const u32 field = channel == 0 ? 0x1F : channel == 1 ? 0x7E0 : 0xF800;
            Endpoints tried = best.endpoints;
            u32& moved = tried.color[step % 2];
            moved = (moved & ~field) | ((difference > 0 ? moved + unit : moved - unit) & field);
            tried.Order(opaque);
            const Trial trial(block, tried);
            improved = trial.error < best.error;
            if (improved) best = trial;
        }
        if (best.error < block.count * GOOD_ENOUGH) return;
    }
}

template <bool opaque>
ALWAYS_INLINE void EncodePixels(u32* out, const GrColor* pixels, const Lanes& taken, u32 count) {
    const Block<opaque> block(pixels, taken, count);
    Trial best(block, FitLine(block));
    if (best.error >= block.count * GOOD_ENOUGH) Refine(pixels, block, best);

    static constexpr Lanes PLACES = {{1, 1 << 2, 1 << 4, 1 << 6, 1 << 8, 1 << 10, 1 << 12, 1 << 14, 1 << 16, 1 << 18,
                                      1 << 20, 1 << 22, 1 << 24, 1 << 26, 1 << 28, 1 << 30}};
    u32 indices = 0;
    for (u32 i = 0; i < PIXELS; ++i)
        indices += ((best.nearest[i] | ~block.Taken(i)) & 3) * PLACES[i];
    out[0] = best.endpoints.color[0] | best.endpoints.color[1] << 16;
    out[1] = indices;
}

ALWAYS_INLINE void EncodeColor(u32* out, const GrColor* pixels, u32 threshold) {
    Lanes taken;
    u32 count = 0;
    for (u32 i = 0; i < PIXELS; ++i) {
        taken[i] = pixels[i] >> 24 >= threshold ? ~0u : 0;
        count += taken[i] & 1;
    }
    if (count == PIXELS) {
        EncodePixels<true>(out, pixels, taken, count);
    } else if (count) {
        EncodePixels<false>(out, pixels, taken, count);
    } else {
        const u32 color = EQ_DN(5, 8, pixels[0] >> 16 & 0xFF) << 11 | EQ_DN(6, 8, pixels[0] >> 8 & 0xFF) << 5 |
                          EQ_DN(5, 8, pixels[0] & 0xFF);
        const u32 greater = std::max(color, 1u);
        out[0] = (greater - 1) | greater << 16;
        out[1] = ~0u;
    }
}

ALWAYS_INLINE void EncodeAlphaExplicit(u32* out, const GrColor* pixels) {
    for (u32 half = 0; half < 2; ++half) {
        static constexpr u32 PLACES[8] = {1, 1 << 4, 1 << 8, 1 << 12, 1 << 16, 1 << 20, 1 << 24, 1 << 28};
        out[half] = 0;
        for (u32 i = 0; i < 8; ++i)
            out[half] += ImgDiv255((pixels[half * 8 + i] >> 24) * 15 + 128) * PLACES[i];
    }
}

ALWAYS_INLINE void EncodeAlphaInterp(u32* out, const GrColor* pixels) {
    u32 least = 255, most = 0;            // of all alphas
    u32 innerLeast = 255, innerMost = 0;  // of all but 0 and 255
    for (u32 i = 0; i < PIXELS; ++i) {
        const u32 alpha = pixels[i] >> 24;
        least = std::min(least, alpha);
        most = std::max(most, alpha);
        innerLeast = std::min(innerLeast, alpha ? alpha : 255);
        innerMost = std::max(innerMost, alpha != 255 ? alpha : 0);
    }

    // Both forms cut the way from one alpha to the other into even steps; the reciprocal has 20 bits behind
    // the point, enough for every step to come out as in a division.
    Lanes index;
    u32 alphas[2];
    if (innerMost > innerLeast && 7 * (innerMost - innerLeast) >= 5 * (most - least)) {
        alphas[0] = most;
        alphas[1] = least;
        const u32 range = most - least, reciprocal = (1 << 20) / range + 1;
        for (u32 i = 0; i < PIXELS; ++i) {
            const u32 step = (range / 14 + (pixels[i] >> 24) - least) * 7 * reciprocal >> 20;
            index[i] = step == 0 ? 1 : step == 7 ? 0 : 8 - step;
        }
    } else {  // six steps, and 0 and 255 exactly
        alphas[0] = std::min(innerLeast, 254u);
        alphas[1] = std::max(alphas[0] + 1, innerMost);
        const u32 range = alphas[1] - alphas[0], reciprocal = (1 << 20) / range + 1;
        for (u32 i = 0; i < PIXELS; ++i) {
            const u32 alpha = pixels[i] >> 24;
            const u32 step = (range / 10 + alpha - alphas[0]) * 5 * reciprocal >> 20;
            index[i] = alpha == 0 ? 6 : alpha == 255 ? 7 : step == 0 ? 0 : step == 5 ? 1 : step + 1;
        }
    }

    static constexpr u32 PLACES[8] = {1, 1 << 3, 1 << 6, 1 << 9, 1 << 12, 1 << 15, 1 << 18, 1 << 21};
    u64 indices[2] = {};
    for (u32 half = 0; half < 2; ++half) {
        u32 bits = 0;
        for (u32 i = 0; i < 8; ++i)
            bits += index[half * 8 + i] * PLACES[i];
        indices[half] = bits;
    }
    const u64 bits = alphas[0] | alphas[1] << 8 | indices[0] << 16 | indices[1] << 40;
    std::memcpy(out, &bits, sizeof bits);
}

}  // namespace

MULTIVERSION void ImgDxtEncodeAlphaExplicit(u32* out, const GrColor* pixels) {
    EncodeAlphaExplicit(out, pixels);
}
MULTIVERSION void ImgDxtEncodeAlphaInterp(u32* out, const GrColor* pixels) {
    EncodeAlphaInterp(out, pixels);
}

MULTIVERSION u32 ImgDxtCompressBlock(u32* out, GrColor* pixels, u32 alphaEnc, u32 colorMode) {
    u32* const start = out;
    if (colorMode == IMG_DXT_COLOR_LUMINANCE) {
        for (u32 i = 0; i < PIXELS; ++i) {
            const u32 color = pixels[i];
            const u32 most = std::max({color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF});
            pixels[i] = (color & 0xFFFFFF) | most << 24;
        }
    }
    if (alphaEnc == IMG_DXT_ALPHA_EXPLICIT) {
        EncodeAlphaExplicit(out, pixels);
        out += 2;
    } else if (alphaEnc == IMG_DXT_ALPHA_INTERP) {
        EncodeAlphaInterp(out, pixels);
        out += 2;
    }
    if (colorMode == IMG_DXT_COLOR_ALPHA_ONLY) return static_cast<u32>(out - start);

    if (colorMode != IMG_DXT_COLOR_PLAIN) {
        // The colour has to suit the alpha that will be decoded, not the one that was asked for.
        if (alphaEnc == IMG_DXT_ALPHA_EXPLICIT) ImgDxtDecodeAlphaExplicit(pixels, start);
        if (alphaEnc == IMG_DXT_ALPHA_INTERP) ImgDxtDecodeAlphaInterp(pixels, start);
        if (colorMode == IMG_DXT_COLOR_PREMULTIPLIED) {
            for (u32 i = 0; i < PIXELS; ++i)
                pixels[i] = ImgDxtMultiplyByAlpha(pixels[i]);
        } else {
            for (u32 i = 0; i < PIXELS; ++i)
                pixels[i] = pixels[i] >> 24 ? ImgDxtDivideByAlpha(pixels[i]) : 0;
        }
    }
    EncodeColor(out, pixels, alphaEnc == IMG_DXT_ALPHA_ONE_BIT ? 128 : 0);
    return static_cast<u32>(out + 2 - start);
}
