/*
 * Checks ImgScale against a slow model of the same cubic filter, computed in f64. Noise fills a
 * source image, ImgScale scales it, and ExpectPixel works out each destination pixel from the 4 by
 * 4 source pixels around the point it maps back to, with Weight giving the share of each. A second
 * test pins exact values for a halving that can be checked by hand.
 */
#include "Image/ImgScale.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// The filter written down as it is defined, pixel by pixel.
f64 Weight(u32 tap, f64 t, f64 s) {
    // The four weights add up to 1 for any t and s, so a flat area keeps its value. At t = 0 only
    // tap 1 counts; with s = 0 the outer taps vanish, and t = 0.5 gives 0.5 to each inner one.
    switch (tap) {
        case 0:
            return -s * t * t * t + 2 * s * t * t - s * t;
        case 1:
            return (2 - s) * t * t * t + (s - 3) * t * t + 1;
        case 2:
            return (s - 2) * t * t * t + (3 - 2 * s) * t * t + s * t;
        default:
            return s * t * t * t - s * t * t;
    }
}

u32 ExpectPixel(const std::vector<u32>& source, Coord2u dims, f64 fx, f64 fy, f64 sharpness) {
    // The image repeats at its edges. The size is added because % keeps the sign: -1 in a width of
    // 4 gives -1 + 4 = 3, the last column.
    const auto wrap = [](i64 i, u32 size) { return static_cast<u32>((i % size + size) % size); };
    const i64 column = static_cast<i64>(std::floor(fx)), row = static_cast<i64>(std::floor(fy));
    f64 plain[4] = {}, weighted[3] = {};
    for (u32 i = 0; i < 16; ++i) {
        const f64 weight = Weight(i % 4, fx - column, sharpness) * Weight(i / 4, fy - row, sharpness);
        const u32 pixel = source[wrap(row - 1 + i / 4, dims.y) * dims.x + wrap(column - 1 + i % 4, dims.x)];
        for (u32 c = 0; c < 4; ++c)
            plain[c] += weight * (pixel >> 8 * c & 0xFF);
        for (u32 c = 0; c < 3; ++c)
            weighted[c] += weight * (pixel >> 24) * (pixel >> 8 * c & 0xFF);
    }
    const auto round = [](f64 value) { return static_cast<u32>(std::clamp(value, 0.0, 255.0) + 0.5); };
    const u32 alpha = round(plain[3]);
    u32 out = alpha << 24;
    // Partly transparent pixels take colours weighted by alpha, so that clear pixels don't tint
    // the result. An alpha that rounds to 0 never gets to the division.
    for (u32 c = 0; c < 3; ++c)
        out |= round(alpha && alpha != 255 ? weighted[c] / std::min(plain[3], 255.0) : plain[c]) << 8 * c;
    return out;
}

std::vector<u32> Noise(Coord2u dims, bool opaque) {
    std::vector<u32> pixels(dims.x * dims.y);
    u32 state = 1;
    for (u32& pixel : pixels) {
        state = state * 1664525 + 1013904223;
        pixel = state ^ state >> 16;
        if (opaque) pixel |= 0xFF000000;
    }
    return pixels;
}

}  // namespace

TEST(ImgScale, FollowsTheCubicFilter) {
    const struct {
        Coord2u source, dest;
    } cases[] = {{{16, 16}, {8, 8}}, {{4, 4}, {2, 2}}, {{2, 2}, {4, 4}},   {{3, 3}, {2, 2}},
                 {{2, 1}, {1, 1}},   {{1, 1}, {3, 5}}, {{13, 7}, {29, 3}}, {{7, 13}, {3, 64}}};
    for (const auto& test : cases) {
        for (const f32 sharpness : {0.0f, 0.5f, 1.0f}) {
            for (const bool opaque : {true, false}) {
                const std::vector<u32> source = Noise(test.source, opaque);
                std::vector<u32> dest(test.dest.x * test.dest.y);
                ImgScale(dest.data(), test.dest, source.data(), test.source, sharpness);
                for (u32 i = 0; i < dest.size(); ++i) {
                    // Pixel centres lie at one half: scaling 2 to 4 puts pixel 0 at 0.5 * 2 / 4 -
                    // 0.5 = -0.25, which already reads across the edge.
                    const f64 fx = (i % test.dest.x + 0.5) * test.source.x / test.dest.x - 0.5;
                    const f64 fy = (i / test.dest.x + 0.5) * test.source.y / test.dest.y - 0.5;
                    const u32 expected = ExpectPixel(source, test.source, fx, fy, sharpness);
                    for (u32 shift = 0; shift < 32; shift += 8) {
                        EXPECT_NEAR(static_cast<f64>(dest[i] >> shift & 0xFF), expected >> shift & 0xFF, 1)
                            << test.source.x << "x" << test.source.y << " to " << test.dest.x << "x" << test.dest.y
                            << " sharpness " << sharpness << " pixel " << i << " shift " << shift;
                    }
                }
            }
        }
    }
}

TEST(ImgScale, HalvingWithoutSharpnessIsTheMeanOfFourPixels) {
    const std::vector<u32> source = {0xFF000000, 0xFF040404, 0xFFFF0000, 0xFFFF0000,  //
                                     0xFF080808, 0xFF0C0C0C, 0xFFFF0000, 0x00000000};
    u32 dest[2];
    ImgScale(dest, {2, 1}, source.data(), {4, 2}, 0);
    EXPECT_EQ(dest[0], 0xFF060606);
    // Alpha is 3 * 255 / 4 = 191.25, so 0xBF, while red stays 0xFF because the clear pixel has no
    // weight in it.
    EXPECT_EQ(dest[1], 0xBFFF0000);
}
