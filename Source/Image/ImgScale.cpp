/*
 * Resamples ARGB 8888 images with a separable cubic filter and builds mip levels with it. MakeTaps
 * finds the four source places and weights for a row or column; ImgScale mixes four source rows
 * into a MixedRow, then four of its columns into each pixel. Where rows aren't opaque, a second
 * sum weighted by alpha keeps the colours of clear pixels from bleeding in. CImgMipScaler uses
 * each result as the source of the next level.
 */
#include "Image/ImgScale.h"

#include <smmintrin.h>

#include <cmath>
#include <vector>

#include "Base/Assert.h"
#include "Base/Mem.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"
#include "Image/ImgMem.h"

namespace {

// The source pixels from `first` (which may lie outside the image) that make up one row or column.
struct Taps {
    i32 first = 0;
    f32 weights[4] = {};
};

// The cardinal spline through four neighbours, at the fraction t between the inner two.
Taps MakeTaps(u32 dest, f32 destReciprocal, u32 sourceSize, f32 sharpness) {
    // Pixel centres lie at halves: when 8 pixels become 4, pixel 0 is at 0.5 * 2 - 0.5 = 0.5,
    // midway between source pixels 0 and 1. Enlarging can give a place below 0, where a plain cast
    // would round the wrong way, hence the floor.
    const f32 position = (static_cast<f32>(dest) + 0.5f) * static_cast<f32>(sourceSize) * destReciprocal - 0.5f;
    const f32 floor = std::floor(position);
    const f32 t = position - floor, t2 = t * t, t3 = t2 * t, s = sharpness;
    // The weights add up to 1 for every t and sharpness, so flat areas keep their colour. At t =
    // 0.5, sharpness 0 gives 0, 0.5, 0.5 and 0.
    return {static_cast<i32>(floor) - 1,
            {-s * t3 + 2 * s * t2 - s * t, (2 - s) * t3 + (s - 3) * t2 + 1, (s - 2) * t3 + (3 - 2 * s) * t2 + s * t,
             s * t3 - s * t2}};
}

u32 Wrap(i32 index, u32 size) {
    // The remainder keeps the sign of the index: -1 % 8 is -1, which becomes 7.
    const i32 rest = index % static_cast<i32>(size);
    return static_cast<u32>(rest < 0 ? rest + static_cast<i32>(size) : rest);
}

__m128 Unpack(u32 pixel) {
    return _mm_cvtepi32_ps(_mm_cvtepu8_epi32(_mm_cvtsi32_si128(static_cast<int>(pixel))));
}

__m128 Clamp(__m128 channels) {
    return _mm_min_ps(_mm_max_ps(channels, _mm_setzero_ps()), _mm_set1_ps(255));
}

u32 Pack(__m128 clamped) {
    // Adding 0.5 and cutting off rounds to the nearest only for numbers that aren't negative, so
    // Clamp must come first.
    const __m128i rounded = _mm_cvttps_epi32(_mm_add_ps(clamped, _mm_set1_ps(0.5f)));
    const __m128i words = _mm_packs_epi32(rounded, rounded);
    return static_cast<u32>(_mm_cvtsi128_si32(_mm_packus_epi16(words, words)));
}

__m128 SplatAlpha(__m128 pixel) {
    return _mm_shuffle_ps(pixel, pixel, _MM_SHUFFLE(3, 3, 3, 3));
}

// Four source rows mixed into one, with the columns that the filter reads beyond the image's edges. The
// second row holds the pixels multiplied by their alpha.
struct MixedRow {
    // A column's taps start at index 0 to width - 1 and reach three further, so at most to width +
    // 2, the last place in the row.
    static constexpr u32 LEFT = 1, RIGHT = 2;

    explicit MixedRow(u32 width) : width(width), plain(width + LEFT + RIGHT), weighted(width + LEFT + RIGHT) {}

    // Without hasAlpha the weighted row isn't touched and keeps older sums, so only the plain one
    // may be read then.
    void Mix(const u32* const (&rows)[4], const f32 (&weights)[4], bool hasAlpha) {
        const __m128 w[4] = {_mm_set1_ps(weights[0]), _mm_set1_ps(weights[1]), _mm_set1_ps(weights[2]),
                             _mm_set1_ps(weights[3])};
        if (hasAlpha) {
            for (u32 x = 0; x < width; ++x) {
                __m128 plainSum = _mm_setzero_ps(), weightedSum = _mm_setzero_ps();
                for (u32 i = 0; i < 4; ++i) {
                    const __m128 pixel = Unpack(rows[i][x]);
                    const __m128 part = _mm_mul_ps(w[i], pixel);
                    plainSum = _mm_add_ps(plainSum, part);
                    weightedSum = _mm_add_ps(weightedSum, _mm_mul_ps(part, SplatAlpha(pixel)));
                }
                plain[x + LEFT].value = plainSum;
                weighted[x + LEFT].value = weightedSum;
            }
            Extend(weighted);
        } else {
            for (u32 x = 0; x < width; ++x) {
                const __m128 outer =
                    _mm_add_ps(_mm_mul_ps(w[0], Unpack(rows[0][x])), _mm_mul_ps(w[3], Unpack(rows[3][x])));
                const __m128 inner =
                    _mm_add_ps(_mm_mul_ps(w[1], Unpack(rows[1][x])), _mm_mul_ps(w[2], Unpack(rows[2][x])));
                plain[x + LEFT].value = _mm_add_ps(outer, inner);
            }
        }
        Extend(plain);
    }

    struct Pixel {
        __m128 value;
    };
    void Extend(std::vector<Pixel>& row) const {
        // Index width is the last pixel, as all are shifted by LEFT. The modulo below repeats the
        // single pixel of an image that is one wide.
        row[0] = row[width];
        for (u32 i = 0; i < RIGHT; ++i)
            row[LEFT + width + i] = row[LEFT + i % width];
    }

    u32 width;
    std::vector<Pixel> plain, weighted;
};

__m128 MixColumns(const MixedRow::Pixel* pixels, const __m128& weights) {
    // Each shuffle spreads one weight over all four channels; 0x00, 0x55, 0xAA and 0xFF pick
    // weights 0 to 3.
    const __m128 outer = _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(weights, weights, 0x00), pixels[0].value),
                                    _mm_mul_ps(_mm_shuffle_ps(weights, weights, 0xFF), pixels[3].value));
    const __m128 inner = _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(weights, weights, 0x55), pixels[1].value),
                                    _mm_mul_ps(_mm_shuffle_ps(weights, weights, 0xAA), pixels[2].value));
    return _mm_add_ps(outer, inner);
}

}  // namespace

void ImgScale(u32* dest, const Coord2u& destDims, const u32* source, const Coord2u& sourceDims, f32 sharpness) {
    ASSERT(destDims.x && destDims.y && sourceDims.x && sourceDims.y);
    const Coord2f reciprocal = {1.0f / static_cast<f32>(destDims.x), 1.0f / static_cast<f32>(destDims.y)};

    std::vector<Taps> columns(destDims.x);
    for (u32 x = 0; x < destDims.x; ++x) {
        columns[x] = MakeTaps(x, reciprocal.x, sourceDims.x, sharpness);
        // Adding 1 for LEFT before wrapping keeps the start in range: a first of -1 becomes index
        // 0, which holds the last pixel.
        columns[x].first = static_cast<i32>(Wrap(columns[x].first + 1, sourceDims.x));  // as MixedRow counts
    }
    std::vector<bool> hasAlpha(sourceDims.y);
    for (u32 y = 0; y < sourceDims.y; ++y) {
        const u32* row = source + std::size_t{y} * sourceDims.x;
        u32 common = ~0u;
        for (u32 x = 0; x < sourceDims.x; ++x)
            common &= row[x];
        // Alpha bits survive the AND only when every pixel has them, so 255 means that the whole
        // row is opaque.
        hasAlpha[y] = common >> 24 != 255;
    }

    MixedRow mixed(sourceDims.x);
    for (u32 y = 0; y < destDims.y; ++y) {
        const Taps taps = MakeTaps(y, reciprocal.y, sourceDims.y, sharpness);
        const u32* rows[4];
        bool rowsHaveAlpha = false;
        for (u32 i = 0; i < 4; ++i) {
            const u32 row = Wrap(taps.first + static_cast<i32>(i), sourceDims.y);
            rows[i] = source + std::size_t{row} * sourceDims.x;
            rowsHaveAlpha |= hasAlpha[row];
        }
        mixed.Mix(rows, taps.weights, rowsHaveAlpha);

        for (const Taps& column : columns) {
            const __m128 weights = _mm_loadu_ps(column.weights);
            const __m128 color = Clamp(MixColumns(&mixed.plain[column.first], weights));
            u32 pixel = Pack(color);
            const u32 alpha = pixel >> 24;
            // Half of an opaque pixel with red 200 and half of a clear one with red 0 make a plain
            // 100, but weighted it's 25500 / 127.5 = 200, so the red stays. Alpha 0 is left out,
            // as the divisor could be 0.
            if (rowsHaveAlpha && alpha && alpha != 255) {  // colours count as much as they show
                const __m128 sum = MixColumns(&mixed.weighted[column.first], weights);
                pixel = (Pack(Clamp(_mm_div_ps(sum, SplatAlpha(color)))) & 0xFFFFFF) | alpha << 24;
            }
            *dest++ = pixel;
        }
    }
}

// The scaler keeps the pointers bits and palette, so what they point to must outlive it.
CImgMipScaler::CImgMipScaler(u8* const* bits, const GrColor* palette, u32 format, const Coord2u& dims,
                             u32 levelsProvided, u32 levelsWanted, f32 sharpness)
    : m_bits(bits),
      m_palette(palette),
      m_format(format),
      m_dims(dims),
      m_level(levelsProvided),
      m_levels(levelsWanted),
      m_sharpness(sharpness),
      m_work(ImgMemAlloc(GR_FORMAT_ARGB8888, dims, levelsWanted, nullptr)) {
    ASSERT(levelsProvided && levelsProvided <= levelsWanted);
    for (u32 level = 1; level < levelsProvided; ++level)
        m_dims = ImgHalveDims(m_dims);
    // Only the last given level is brought into ARGB 8888, and m_dims has been halved down to its
    // size by now.
    const u32 last = levelsProvided - 1;
    ImgBlt(m_work + last, nullptr, GR_FORMAT_ARGB8888, nullptr, bits + last, palette, format, nullptr, m_dims, 1, 0);
}

CImgMipScaler::~CImgMipScaler() {
    MemFree(m_work);
}

bool CImgMipScaler::Step() {
    if (m_level == m_levels) return false;
    const Coord2u dims = ImgHalveDims(m_dims);
    // The source is the working copy rather than the level in m_bits, so rounding to the image's
    // own format doesn't add up over the steps.
    ImgScale(reinterpret_cast<u32*>(m_work[m_level]), dims, reinterpret_cast<const u32*>(m_work[m_level - 1]), m_dims,
             m_sharpness);
    ImgBlt(m_bits + m_level, m_palette, m_format, nullptr, m_work + m_level, nullptr, GR_FORMAT_ARGB8888, nullptr, dims,
           1, 0);
    m_dims = dims;
    ++m_level;
    return true;
}
