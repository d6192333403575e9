/*
 * Computes a Fourier transform in place by the radix-2 method. The values are first put in the
 * order of their reversed bits; then stages join halves of 1, 2, 4 and so on values until one
 * block is left. Each stage takes its factors from a table built once. From halves of 4 on, SSE
 * does the same arithmetic on four values at a time.
 */
#include "Mixer/Dsp/Fft.h"

#include <xmmintrin.h>

#include <cmath>
#include <numbers>
#include <utility>

namespace Smix {

namespace {

// Of the stage that joins two halves of `half` values, number j stands at half + j.
struct Turns {
    Turns() {
        // Each stage fills half to 2 * half - 1, so the stages up to 8192 fit in 16384 entries
        // without overlap; entry 0 stays unused.
        for (u32 half = 1; half < COUNT; half *= 2)
            for (u32 j = 0; j < half; ++j) {
                const f64 angle = std::numbers::pi * j / half;
                cosine[half + j] = static_cast<f32>(std::cos(angle));
                sine[half + j] = static_cast<f32>(-std::sin(angle));
            }
    }
    static constexpr u32 COUNT = 1 << FFT_MAX_LOG2;
    alignas(16) f32 cosine[COUNT];
    alignas(16) f32 sine[COUNT];
};

void joinHalves(f32* real, f32* imaginary, const f32* cosine, const f32* sine, u32 half) {
    for (u32 j = 0; j < half; ++j) {
        const f32 re = real[half + j] * cosine[j] - imaginary[half + j] * sine[j];
        const f32 im = real[half + j] * sine[j] + imaginary[half + j] * cosine[j];
        // The upper value is written first, since it needs real[j] before re is added.
        real[half + j] = real[j] - re;
        imaginary[half + j] = imaginary[j] - im;
        real[j] += re;
        imaginary[j] += im;
    }
}

void joinHalvesWide(f32* real, f32* imaginary, const f32* cosine, const f32* sine, u32 half) {
    for (u32 j = 0; j < half; j += 4) {
        const __m128 c = _mm_loadu_ps(cosine + j), s = _mm_loadu_ps(sine + j);
        const __m128 x = _mm_loadu_ps(real + half + j), y = _mm_loadu_ps(imaginary + half + j);
        const __m128 re = _mm_sub_ps(_mm_mul_ps(x, c), _mm_mul_ps(y, s));
        const __m128 im = _mm_add_ps(_mm_mul_ps(x, s), _mm_mul_ps(y, c));
        const __m128 a = _mm_loadu_ps(real + j), b = _mm_loadu_ps(imaginary + j);
        _mm_storeu_ps(real + half + j, _mm_sub_ps(a, re));
        _mm_storeu_ps(imaginary + half + j, _mm_sub_ps(b, im));
        _mm_storeu_ps(real + j, _mm_add_ps(a, re));
        _mm_storeu_ps(imaginary + j, _mm_add_ps(b, im));
    }
}

}  // namespace

void transformFourier(f32* real, f32* imaginary, i32 log2Size) {
    static const Turns s_turns;
    const u32 size = 1u << log2Size;
    for (u32 i = 1, j = 0; i < size; ++i) {  // j: i with its bits in reverse
        u32 bit = size / 2;
        for (; j & bit; bit /= 2)
            j ^= bit;
        j ^= bit;
        // A pair is swapped once, when i is the smaller, or the second swap would undo the first.
        // In a size of 8, 1 and 4 change places and 2 stays.
        if (i >= j) continue;
        std::swap(real[i], real[j]);
        std::swap(imaginary[i], imaginary[j]);
    }
    for (u32 half = 1; half < size; half *= 2)
        for (u32 first = 0; first < size; first += 2 * half)
            (half < 4 ? joinHalves : joinHalvesWide)(real + first, imaginary + first, s_turns.cosine + half,
                                                     s_turns.sine + half, half);
}

}  // namespace Smix
