/*
 * Reads interleaved frames at a given speed and writes floats. Positions and speeds are
 * fixed-point numbers, with whole frames in the upper 32 bits and the fraction in the lower. Each
 * kernel first tries copyStraight, which needs speed one and a whole position; otherwise run steps
 * through the source and a curve mixes the frames around each position. Linear reading of 16-bit
 * mono and stereo has SSE loops of its own. The position moves on by frames * speed, so the next
 * block goes on where this one ended.
 */
#include <smmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Mixer/Dsp/DSPInternal.h"

namespace Smix {

namespace {

constexpr u64 SPEED_ONE = u64{1} << 32;

// Just the high byte has a sign: -1 is stored as 255, 255, -1 and gives -65536 + 65280 + 255 = -1.
// Made of bytes alone, it has no padding, so a pointer to it steps by one sample.
struct Bytes3 {
    u8 low, middle;
    i8 high;
};
f32 toFloat(i8 x) {
    return x * (1.0f / 128);
}
f32 toFloat(i16 x) {
    return x * (1.0f / 32768);
}
f32 toFloat(Bytes3 x) {
    return static_cast<f32>(x.high * 65536 + x.middle * 256 + x.low) * (1.0f / 8388608);
}
f32 toFloat(i32 x) {
    return static_cast<f32>(x) * (1.0f / 2147483648.0f);
}
// Files can hold what is no number, and a filter that hears one never forgets it.
f32 toFloat(f32 x) {
    // The comparison is false for NaN, so that becomes 0, as do infinities and values of a million
    // or more.
    return std::abs(x) < 1e6f ? x : 0;
}

i64 getFrame(u64 position) {
    // The shift is signed, so a position before the source gives a negative frame: -0.5 lies in
    // frame -1 with a fraction of 0.5.
    return static_cast<i64>(position) >> 32;
}
f32 getFraction(u64 position) {
    // One bit is dropped to fit a signed 32-bit integer, the kind that SSE converts in
    // getFractions, so both ways agree.
    return static_cast<f32>(static_cast<u32>(position) >> 1) * (1.0f / 2147483648.0f);
}

// `step` is the distance of two frames. Each curve goes through the frame at the position where t is 0.
struct Nearest {
    template <class T>
    static f32 get(const T* s, i32, f32) {
        // The fraction is dropped, not rounded: at t = 0.9 it is still the frame before.
        return toFloat(s[0]);
    }
};

struct Linear {
    template <class T>
    static f32 get(const T* s, i32 step, f32 t) {
        const f32 y0 = toFloat(s[0]);
        // The next frame is read even at t = 0, so it has to be readable past the last position.
        return y0 + (toFloat(s[step]) - y0) * t;
    }
};

struct Cubic {  // Catmull-Rom
    template <class T>
    static f32 get(const T* s, i32 step, f32 t) {
        // Needs one readable frame before the position and two after it.
        const f32 a = toFloat(s[-step]), b = toFloat(s[0]), c = toFloat(s[step]), d = toFloat(s[2 * step]);
        // At t = 1 the terms of a, b and d cancel and c is left, so the curve joins the next
        // piece.
        return b + t * ((c - a) / 2 + t * (a + 2 * c - (d + 5 * b) / 2 + t * (d + 3 * (b - c) - a) / 2));
    }
};

struct Spline {  // of the fifth order, through six frames
    template <class T>
    static f32 get(const T* s, i32 step, f32 t) {
        // Needs two readable frames before the position and three after it.
        const f32 a = toFloat(s[-2 * step]), b = toFloat(s[-step]), c = toFloat(s[0]);
        const f32 d = toFloat(s[step]), e = toFloat(s[2 * step]), f = toFloat(s[3 * step]);
        const f32 t5 = 25 * (b - e) + 50 * (d - c) + 5 * (f - a);
        const f32 t4 = 126 * c - 124 * d + 61 * e - 64 * b - 12 * f + 13 * a;
        const f32 t3 = 66 * d - 70 * c - 33 * e + 7 * f + 39 * b - 9 * a;
        const f32 t2 = 16 * (b + d) - a - 30 * c - e;
        return c + t / 24 * (2 * (a - e) + 16 * (d - b) + t * (t2 + t * (t3 + t * (t4 + t * t5))));
    }
};

template <class Curve, class T>
u64 run(f32* out, u32 frames, const T* source, u64 position, u64 speed, i32 channels) {
    // The unsigned sum wraps, so a negative speed in two's complement steps backwards.
    for (; frames; --frames, position += speed) {
        const T* frame = source + getFrame(position) * channels;
        const f32 t = getFraction(position);
        for (i32 channel = 0; channel < channels; ++channel)
            *out++ = Curve::get(frame + channel, channels, t);
    }
    return position;
}

// ---- The way that nearly every sound takes ----
__m128 getFractions(__m128i low) {
    return _mm_mul_ps(_mm_cvtepi32_ps(_mm_srli_epi32(low, 1)), _mm_set1_ps(1.0f / 2147483648.0f));
}

u64 runLinearMono16(f32* out, u32 frames, const i16* source, u64 position, u64 speed) {
    const auto load = [source](u64 at) {  // a frame and the next one
        i32 pair;
        // A frame may start at an address that is no multiple of 4, hence memcpy.
        std::memcpy(&pair, source + getFrame(at), sizeof pair);
        return pair;
    };
    const __m128 scale = _mm_set1_ps(1.0f / 32768);
    // Up to three frames are left over for run<Linear>.
    for (; frames >= 4; frames -= 4, out += 4) {
        const u64 p1 = position + speed, p2 = p1 + speed, p3 = p2 + speed;
        const __m128i pairs = _mm_setr_epi32(load(position), load(p1), load(p2), load(p3));
        const __m128i low = _mm_setr_epi32(static_cast<i32>(position), static_cast<i32>(p1), static_cast<i32>(p2),
                                           static_cast<i32>(p3));
        // The frame itself sits in the lower 16 bits of a pair; shifting up and back down spreads
        // its sign. The next one sits in the upper bits and needs just the shift down.
        const __m128 first = _mm_cvtepi32_ps(_mm_srai_epi32(_mm_slli_epi32(pairs, 16), 16));
        const __m128 second = _mm_cvtepi32_ps(_mm_srai_epi32(pairs, 16));
        const __m128 mixed = _mm_add_ps(first, _mm_mul_ps(_mm_sub_ps(second, first), getFractions(low)));
        _mm_storeu_ps(out, _mm_mul_ps(mixed, scale));
        position = p3 + speed;
    }
    return run<Linear>(out, frames, source, position, speed, 1);
}

u64 runLinearStereo16(f32* out, u32 frames, const i16* source, u64 position, u64 speed) {
    const auto load = [source](u64 at) {
        // Eight bytes are two stereo frames, the one at the position and the next.
        return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(source + getFrame(at) * 2));
    };
    const __m128 scale = _mm_set1_ps(1.0f / 32768);
    for (; frames >= 2; frames -= 2, out += 4) {
        const u64 next = position + speed;
        const __m128i pairs = _mm_unpacklo_epi32(load(position), load(next));  // both frames, then those behind them
        const __m128 first = _mm_cvtepi32_ps(_mm_cvtepi16_epi32(pairs));
        const __m128 second = _mm_cvtepi32_ps(_mm_cvtepi16_epi32(_mm_srli_si128(pairs, 8)));
        const i32 low0 = static_cast<i32>(position), low1 = static_cast<i32>(next);
        // Both channels of a frame use one fraction, so each stands twice.
        const __m128 t = getFractions(_mm_setr_epi32(low0, low0, low1, low1));
        const __m128 mixed = _mm_add_ps(first, _mm_mul_ps(_mm_sub_ps(second, first), t));
        _mm_storeu_ps(out, _mm_mul_ps(mixed, scale));
        position = next + speed;
    }
    return run<Linear>(out, frames, source, position, speed, 2);
}

template <class Curve>
void resample(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels) {
    const u64 start = *position;
    // Another format leaves the output and the position as they were.
    switch (format) {
        case FormatPcm8:
            *position = run<Curve>(out, frames, static_cast<const i8*>(source), start, speed, channels);
            break;
        case FormatPcm16:
            *position = run<Curve>(out, frames, static_cast<const i16*>(source), start, speed, channels);
            break;
        case FormatPcm24:
            *position = run<Curve>(out, frames, static_cast<const Bytes3*>(source), start, speed, channels);
            break;
        case FormatPcm32:
            *position = run<Curve>(out, frames, static_cast<const i32*>(source), start, speed, channels);
            break;
        case FormatFloat:
            *position = run<Curve>(out, frames, static_cast<const f32*>(source), start, speed, channels);
            break;
    }
}

// At the source's own rate every curve gives back its frames.
bool copyStraight(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels) {
    const i32 bits = formatBits(format);
    if (speed != SPEED_ONE || static_cast<u32>(*position) || !bits) return false;
    // Frame 10 of 16-bit stereo starts at byte 10 * 2 * 2 = 40.
    const u8* first = static_cast<const u8*>(source) + getFrame(*position) * channels * (bits / 8);
    const u32 samples = frames * channels;
    // Floats go through toFloat here too, so NaN is kept out as it is in the curves.
    if (format == FormatFloat)
        std::transform(reinterpret_cast<const f32*>(first), reinterpret_cast<const f32*>(first) + samples, out,
                       [](f32 x) { return toFloat(x); });
    else
        convertFormat(out, first, FormatFloat, format, samples);
    *position += u64{frames} << 32;
    return true;
}

}  // namespace

void resampleNone(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels) {
    if (!copyStraight(out, frames, source, format, position, speed, channels))
        resample<Nearest>(out, frames, source, format, position, speed, channels);
}

void resampleLinear(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels) {
    if (copyStraight(out, frames, source, format, position, speed, channels)) return;
    if (format == FormatPcm16 && channels <= 2) {
        const auto run16 = channels == 1 ? runLinearMono16 : runLinearStereo16;
        *position = run16(out, frames, static_cast<const i16*>(source), *position, speed);
        return;
    }
    resample<Linear>(out, frames, source, format, position, speed, channels);
}

void resampleCubic(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels) {
    if (!copyStraight(out, frames, source, format, position, speed, channels))
        resample<Cubic>(out, frames, source, format, position, speed, channels);
}

void resampleSpline(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels) {
    if (!copyStraight(out, frames, source, format, position, speed, channels))
        resample<Spline>(out, frames, source, format, position, speed, channels);
}

ResampleKernel getResampleKernel(i32 method) {
    // The order is that of the method numbers 0 to 3; another number gets the linear kernel.
    constexpr ResampleKernel KERNELS[] = {resampleNone, resampleLinear, resampleCubic, resampleSpline};
    return method >= 0 && method < 4 ? KERNELS[method] : resampleLinear;
}

}  // namespace Smix
