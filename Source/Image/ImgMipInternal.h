#pragma once
#include "Image/ImgVectorInternal.h"

// The box filters of the mip maps. Each mixes four pixels into one, or two.

// Every byte on its own.
template <u32 BYTES>
struct ImgByteAverage {
    struct Pixel {
        u8 bytes[BYTES];
    };
    template <class... P>
    ALWAYS_INLINE static Pixel Mix(const P&... in) {
        constexpr u32 N = sizeof...(in);
        Pixel out;
        for (u32 i = 0; i < BYTES; ++i)
            out.bytes[i] = static_cast<u8>(((N / 2) + ... + in.bytes[i]) / N);
        return out;
    }
};

// 16-bit colours, with green moved to the upper half of a word so that every field has room for a sum.
template <u32 GREEN, u32 RED_BLUE>
struct ImgFieldAverage {
    using Pixel = u16;
    static constexpr u32 SPREAD = GREEN << 16 | RED_BLUE;
    static constexpr u32 UNITS = SPREAD & ~(SPREAD << 1);  // the lowest bit of each field

    template <class... P>
    ALWAYS_INLINE static Pixel Mix(P... in) {
        constexpr u32 N = sizeof...(in);
        const u32 sum = ((UNITS * (N / 2)) + ... + ((in | u32{in} << 16) & SPREAD)) / N & SPREAD;
        return static_cast<Pixel>(sum | sum >> 16);
    }
};

// Joins COLORS fields of BITS bits, each made by mix(shift). Without a loop, which would keep the pixels from
// being mixed side by side.
template <u32 BITS, u32 COLORS, class F>
ALWAYS_INLINE u32 ImgMixFields(F mix) {
    if constexpr (COLORS == 1) return mix(0);
    if constexpr (COLORS == 3) return mix(0) | mix(BITS) << BITS | mix(2 * BITS) << (2 * BITS);
}

// The whole part of a quotient. Single precision is exact enough for so small numbers.
ALWAYS_INLINE u32 ImgDivideSum(u32 sum, u32 divisor) {
    return static_cast<u32>(
        static_cast<i32>(static_cast<f32>(static_cast<i32>(sum)) / static_cast<f32>(static_cast<i32>(divisor))));
}

// COLORS fields of BITS bits below an alpha field of the same width. A colour counts as much as it shows.
template <class PIXEL, u32 BITS, u32 COLORS>
struct ImgAlphaWeighted {
    using Pixel = PIXEL;
    static constexpr u32 MASK = (1 << BITS) - 1;
    static constexpr u32 ALPHA_SHIFT = BITS * COLORS;

    template <class... P>
    ALWAYS_INLINE static Pixel Mix(u32 first, P... others) {
        return MixAll(first >> ALPHA_SHIFT, first, static_cast<u32>(others)...);
    }

private:
    template <class... P>
    ALWAYS_INLINE static Pixel MixAll(u32 alpha, P... in) {
        constexpr u32 N = sizeof...(in);
        // Pixels of equal alpha count once each, and their mean is rounded.
        const u32 even = (0u | ... | (in >> ALPHA_SHIFT ^ alpha)) ? 0 : ~0u;
        const u32 alphaSum = (0 + ... + (in >> ALPHA_SHIFT));
        const u32 total = (N & even) | (alphaSum & ~even), round = N / 2 & even;
        const u32 colors = ImgMixFields<BITS, COLORS>([=](u32 shift) IMG_INLINE_LAMBDA {
            const u32 sum = (round + ... + ((in >> shift & MASK) * ((1 & even) | (in >> ALPHA_SHIFT & ~even))));
            return ImgDivideSum(sum, total);
        });
        return static_cast<Pixel>(colors | alphaSum / N << ALPHA_SHIFT);
    }
};

// Three colour fields of BITS bits below an alpha that is all ones or 0. Only opaque pixels count, and half of
// them make the result opaque.
template <class PIXEL, u32 BITS>
struct ImgOpaqueCount {
    using Pixel = PIXEL;
    static constexpr u32 MASK = (1 << BITS) - 1;
    static constexpr u32 ALPHA_SHIFT = BITS * 3;

    template <class... P>
    ALWAYS_INLINE static Pixel Mix(P... in) {
        constexpr u32 N = sizeof...(in);
        const u32 opaque = (0 + ... + (in >> ALPHA_SHIFT & 1));
        const u32 even = opaque % N ? 0 : ~0u;
        const u32 total = (N & even) | (opaque & ~even), round = N / 2 & even;
        const u32 colors = ImgMixFields<BITS, 3>([=](u32 shift) IMG_INLINE_LAMBDA {
            const u32 sum = (round + ... + (in >> shift & MASK & (even | (0 - (in >> ALPHA_SHIFT & 1)))));
            return ImgDivideSum(sum, total);
        });
        return static_cast<Pixel>(colors | (opaque * 2 >= N ? ~0u << ALPHA_SHIFT : 0));
    }
};
