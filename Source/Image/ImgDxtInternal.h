#pragma once
#include <smmintrin.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "Image/ImgDxt.h"
#include "Image/ImgFormat.h"
#include "Image/ImgVectorInternal.h"

// How the two halves of a DXT block are read, put together in different ways by the decoder, the converters
// and the mip maps. Four palette entries or 16 alphas fit one vector, in which a shuffle looks the pixels up.

// The 16 pixels of a block as ARGB 8888, a vector for each row.
struct ImgDxtRows {
    __m128i rows[DXT_BLOCK_CY];

    // Written out four times, since a loop would keep the vectors in memory.
    template <class F>
    ALWAYS_INLINE static ImgDxtRows Make(F row) {
        return {{row(0), row(1), row(2), row(3)}};
    }
    ALWAYS_INLINE void Store(void* pixels, std::size_t pitch = DXT_BLOCK_CX * sizeof(GrColor)) const {
        u8* const row = static_cast<u8*>(pixels);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(row), rows[0]);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(row + pitch), rows[1]);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(row + 2 * pitch), rows[2]);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(row + 3 * pitch), rows[3]);
    }
};

ALWAYS_INLINE u64 ImgDxtLoadHalf(const void* half) {
    u64 bits;
    std::memcpy(&bits, half, sizeof bits);
    return bits;
}

// Whether a colour half has four colours; otherwise it has three, and index 3 is the third one again.
constexpr bool ImgDxtHasFourColors(u64 colorHalf) {
    return (colorHalf & 0xFFFF) > (colorHalf >> 16 & 0xFFFF);
}

// ---- Colour half ----

// The four colours, with alpha 0; or, for one-bit alpha, with 255, and 0 for index 3 of three colours.
ALWAYS_INLINE __m128i ImgDxtReadPalette(u64 half, bool oneBitAlpha) {
    // Lanes of 16 bits: blue, green, red and nothing, of both endpoints. Every field moves to the top of its
    // lane and is cut out; multiplying it there widens it to 8 bits.
    __m128i ends = _mm_shuffle_epi8(_mm_cvtsi64_si128(static_cast<i64>(half)),
                                    _mm_setr_epi8(0, 1, 0, 1, 0, 1, -1, -1, 2, 3, 2, 3, 2, 3, -1, -1));
    ends = _mm_mullo_epi16(ends, _mm_setr_epi16(1 << 11, 1 << 5, 1, 0, 1 << 11, 1 << 5, 1, 0));
    ends = _mm_and_si128(ends, _mm_set1_epi64x(0xF800'FC00'F800));
    ends = _mm_mulhi_epu16(ends, _mm_set1_epi64x(264ull << 32 | 260 << 16 | 264));
    const __m128i swapped = _mm_shuffle_epi32(ends, _MM_SHUFFLE(1, 0, 3, 2));
    if (ImgDxtHasFourColors(half)) {
        const __m128i sum = _mm_add_epi16(_mm_add_epi16(ends, ends), _mm_add_epi16(swapped, _mm_set1_epi16(1)));
        const __m128i colors = _mm_packus_epi16(ends, _mm_mulhi_epu16(sum, _mm_set1_epi16(21846)));  // sum / 3
        return oneBitAlpha ? _mm_or_si128(colors, _mm_set1_epi32(static_cast<i32>(0xFF000000))) : colors;
    }
    const __m128i colors = _mm_packus_epi16(ends, _mm_avg_epu16(ends, swapped));
    constexpr i32 OPAQUE = static_cast<i32>(0xFF000000);
    return oneBitAlpha ? _mm_or_si128(colors, _mm_setr_epi32(OPAQUE, OPAQUE, OPAQUE, 0)) : colors;
}

// For each byte of four indices: the shuffle that puts their palette entries side by side.
struct alignas(16) ImgDxtShuffle {
    u8 bytes[16];
};
inline constexpr auto g_imgDxtShuffles = [] {
    std::array<ImgDxtShuffle, 256> shuffles{};
    for (u32 indices = 0; indices < 256; ++indices)
        for (u32 i = 0; i < 16; ++i)
            shuffles[indices].bytes[i] = static_cast<u8>((indices >> i / 4 * 2 & 3) * 4 + i % 4);
    return shuffles;
}();

ALWAYS_INLINE ImgDxtRows ImgDxtLookUp(__m128i palette, u64 half) {
    return ImgDxtRows::Make([=](u32 row) IMG_INLINE_LAMBDA {
        const u8* shuffle = g_imgDxtShuffles[half >> (32 + 8 * row) & 0xFF].bytes;
        return _mm_shuffle_epi8(palette, _mm_load_si128(reinterpret_cast<const __m128i*>(shuffle)));
    });
}

// ---- Alpha half: 16 alphas of 8 bits ----

ALWAYS_INLINE __m128i ImgDxtReadAlphaExplicit(u64 half) {
    const __m128i bits = _mm_cvtsi64_si128(static_cast<i64>(half)), low = _mm_set1_epi8(0xF);
    const __m128i alphas = _mm_unpacklo_epi8(_mm_and_si128(bits, low), _mm_and_si128(_mm_srli_epi16(bits, 4), low));
    return _mm_or_si128(alphas, _mm_slli_epi16(alphas, 4));
}

ALWAYS_INLINE __m128i ImgDxtReadAlphaInterp(u64 half) {
    // Eight values, or six with 0 and 255 at the end: (first * a0 + second * a1 + round) / 7 or 5.
    struct alignas(16) Steps {
        u16 first[8], second[8], round[8], reciprocal[8], last[8];
    };
    static constexpr Steps STEPS[2] = {{{5, 0, 4, 3, 2, 1, 0, 0},
                                        {0, 5, 1, 2, 3, 4, 0, 0},
                                        {2, 2, 2, 2, 2, 2, 2, 2},
                                        {13108, 13108, 13108, 13108, 13108, 13108, 13108, 13108},
                                        {0, 0, 0, 0, 0, 0, 0, 255}},
                                       {{7, 0, 6, 5, 4, 3, 2, 1},
                                        {0, 7, 1, 2, 3, 4, 5, 6},
                                        {3, 3, 3, 3, 3, 3, 3, 3},
                                        {9363, 9363, 9363, 9363, 9363, 9363, 9363, 9363},
                                        {}}};
    const u32 a0 = half & 0xFF, a1 = half >> 8 & 0xFF;
    const Steps& steps = STEPS[a0 > a1];
    const auto load = [](const u16* lanes) { return _mm_load_si128(reinterpret_cast<const __m128i*>(lanes)); };
    __m128i values = _mm_mullo_epi16(load(steps.first), _mm_set1_epi16(static_cast<i16>(a0)));
    values = _mm_add_epi16(values, _mm_mullo_epi16(load(steps.second), _mm_set1_epi16(static_cast<i16>(a1))));
    values = _mm_mulhi_epu16(_mm_add_epi16(values, load(steps.round)), load(steps.reciprocal));
    values = _mm_or_si128(values, load(steps.last));

    // An index begins at bit 3 * pixel: its two bytes go into a lane of 16 bits, its bits to the lane's top.
    const __m128i bits = _mm_cvtsi64_si128(static_cast<i64>(half >> 16));
    const __m128i places = _mm_setr_epi16(1 << 13, 1 << 10, 1 << 7, 1 << 12, 1 << 9, 1 << 6, 1 << 11, 1 << 8);
    const __m128i low = _mm_shuffle_epi8(bits, _mm_setr_epi8(0, 1, 0, 1, 0, 1, 1, 2, 1, 2, 1, 2, 2, 3, 2, 3));
    const __m128i high = _mm_shuffle_epi8(bits, _mm_setr_epi8(3, 4, 3, 4, 3, 4, 4, 5, 4, 5, 4, 5, 5, 6, 5, 6));
    const __m128i indices = _mm_packus_epi16(_mm_srli_epi16(_mm_mullo_epi16(low, places), 13),
                                             _mm_srli_epi16(_mm_mullo_epi16(high, places), 13));
    return _mm_shuffle_epi8(_mm_packus_epi16(values, values), indices);
}

// Adds the alphas to pixels whose alpha is 0.
ALWAYS_INLINE ImgDxtRows ImgDxtAddAlpha(const ImgDxtRows& pixels, __m128i alphas) {
    return ImgDxtRows::Make([&](u32 row) IMG_INLINE_LAMBDA {
        const i32 first = static_cast<i32>(row * DXT_BLOCK_CX << 24 | 0x808080), next = 1 << 24;
        const __m128i toTop = _mm_setr_epi32(first, first + next, first + 2 * next, first + 3 * next);
        return _mm_or_si128(pixels.rows[row], _mm_shuffle_epi8(alphas, toTop));
    });
}

// ---- Colours that depend on the alpha ----

template <class F>
ALWAYS_INLINE GrColor ImgForEachColorChannel(GrColor color, F change) {
    return (color & 0xFF000000) | change(color >> 16 & 0xFF) << 16 | change(color >> 8 & 0xFF) << 8 |
           change(color & 0xFF);
}

ALWAYS_INLINE GrColor ImgDxtMultiplyByAlpha(GrColor color) {
    const u32 alpha = color >> 24;
    return ImgForEachColorChannel(color, [=](u32 c) IMG_INLINE_LAMBDA { return ImgDiv255(c * alpha + 128); });
}

// (c * 255 + round) / alpha, at most 255; a transparent colour stays. The quotient of whole numbers of 16 bits
// is exact in single precision as far as its whole part goes.
ALWAYS_INLINE GrColor ImgDxtDivideByAlpha(GrColor color, u32 round) {
    const u32 alpha = color >> 24;
    const u32 transparent = (alpha - 1) >> 31;  // 1 or 0; a comparison would keep the loops from being vectors
    const u32 factor = 255 - 254 * transparent;
    const f32 divisor = static_cast<f32>(static_cast<i32>(alpha + transparent));
    return ImgForEachColorChannel(color, [=](u32 c) IMG_INLINE_LAMBDA {
        const f32 quotient = static_cast<f32>(static_cast<i32>(c * factor + round)) / divisor;
        return static_cast<u32>(std::min(static_cast<i32>(quotient), 255));
    });
}
ALWAYS_INLINE GrColor ImgDxtDivideByAlpha(GrColor color) {
    return ImgDxtDivideByAlpha(color, color >> 25);
}

// ---- Whole blocks ----

// The pixels as they are stored, before the colour mode is undone. `reversed` swaps red and blue.
ALWAYS_INLINE ImgDxtRows ImgDxtReadBlock(const void* block, u32 alphaEnc, bool reversed = false) {
    const bool oneBit = alphaEnc == IMG_DXT_ALPHA_ONE_BIT;
    const u64 half = ImgDxtLoadHalf(static_cast<const u8*>(block) + (oneBit ? 0 : 8));
    __m128i palette = ImgDxtReadPalette(half, oneBit);
    if (reversed)
        palette = _mm_shuffle_epi8(palette, _mm_setr_epi8(2, 1, 0, 3, 6, 5, 4, 7, 10, 9, 8, 11, 14, 13, 12, 15));
    ImgDxtRows pixels = ImgDxtLookUp(palette, half);
    if (alphaEnc == IMG_DXT_ALPHA_EXPLICIT)
        pixels = ImgDxtAddAlpha(pixels, ImgDxtReadAlphaExplicit(ImgDxtLoadHalf(block)));
    if (alphaEnc == IMG_DXT_ALPHA_INTERP) pixels = ImgDxtAddAlpha(pixels, ImgDxtReadAlphaInterp(ImgDxtLoadHalf(block)));
    return pixels;
}

// The same by format; a block of alpha alone is white.
template <u32 format, bool reversed = false>
ALWAYS_INLINE ImgDxtRows ImgDxtReadStored(const void* block) {
    if constexpr (format == GR_FORMAT_DXTA) {
        const auto white = ImgDxtRows::Make([](u32) { return _mm_set1_epi32(0xFFFFFF); });
        return ImgDxtAddAlpha(white, ImgDxtReadAlphaInterp(ImgDxtLoadHalf(block)));
    } else {
        return ImgDxtReadBlock(block, ImgDxtGetCodec(format).alphaEnc, reversed);
    }
}

ALWAYS_INLINE GrColor ImgDxtUndoColorMode(GrColor color, u32 colorMode) {
    if (colorMode == IMG_DXT_COLOR_PREMULTIPLIED) return ImgDxtDivideByAlpha(color);
    if (colorMode == IMG_DXT_COLOR_LUMINANCE) return ImgDxtMultiplyByAlpha(color) | 0xFF000000;
    return color;
}

// ---- Blocks that reach beyond an image ----

// Lets every pixel outside repeat the one before it, so that a block spends nothing on it.
ALWAYS_INLINE void ImgDxtFillOutside(GrColor* pixels, const Coord2u& inside) {
    if (inside == Coord2u{DXT_BLOCK_CX, DXT_BLOCK_CY}) return;
    for (u32 i = 1; i < DXT_BLOCK_CX * DXT_BLOCK_CY; ++i)
        if (i % DXT_BLOCK_CX >= inside.x || i / DXT_BLOCK_CX >= inside.y) pixels[i] = pixels[i - 1];
}

ALWAYS_INLINE Coord2u ImgDxtGetInside(const Coord2u& dims, u32 x, u32 y) {  // of the block at pixel (x, y)
    return {std::min(DXT_BLOCK_CX, dims.x - x), std::min(DXT_BLOCK_CY, dims.y - y)};
}
