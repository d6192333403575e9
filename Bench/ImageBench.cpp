#include <benchmark/benchmark.h>
#include <squish.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#define STB_DXT_IMPLEMENTATION
#include <stb/stb_dxt.h>

#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"

// DXT blocks from and to a picture of 1024 x 1024 pixels. The counter dB tells how near the blocks come to the
// picture (PSNR of the colours). Our blocks are laid down bit by bit, so that only the time is ours to choose;
// squish runs in its quickest mode.

namespace {

constexpr u32 SIDE = 1024;
constexpr Coord2u DIMS = {SIDE, SIDE};

f32 Noise(f32 x, f32 y, u32 seed) {
    const auto corner = [seed](u32 cx, u32 cy) {
        u32 hash = cx * 374761393 + cy * 668265263 + seed * 2246822519u;
        hash = (hash ^ hash >> 13) * 1274126177;
        return static_cast<f32>((hash ^ hash >> 16) & 0xFFFF) / 65535;
    };
    const u32 cx = static_cast<u32>(x), cy = static_cast<u32>(y);
    const f32 fx = x - static_cast<f32>(cx), fy = y - static_cast<f32>(cy);
    const f32 tx = fx * fx * (3 - 2 * fx), ty = fy * fy * (3 - 2 * fy);
    return std::lerp(std::lerp(corner(cx, cy), corner(cx + 1, cy), tx),
                     std::lerp(corner(cx, cy + 1), corner(cx + 1, cy + 1), tx), ty);
}

// Fractal noise in every channel. With contrast, the details are as strong as in a picture of gravel.
std::vector<GrColor> MakePicture(f32 contrast) {
    std::vector<GrColor> picture(SIDE * SIDE);
    for (u32 i = 0; i < SIDE * SIDE; ++i) {
        for (u32 channel = 0; channel < 4; ++channel) {
            f32 value = 0, strength = 0.5f, scale = 1.0f / 128;
            for (u32 octave = 0; octave < 8; ++octave, strength /= 2, scale *= 2)
                value += strength * Noise(static_cast<f32>(i % SIDE) * scale, static_cast<f32>(i / SIDE) * scale,
                                          channel * 8 + octave);
            value = 0.5f + (value - 0.5f) * contrast;
            picture[i] |= static_cast<u32>(std::clamp(value * 255, 0.0f, 255.0f)) << channel * 8;
        }
    }
    return picture;
}

const std::vector<GrColor>& Smooth() {
    static const std::vector<GrColor> s_picture = MakePicture(1);
    return s_picture;
}
const std::vector<GrColor>& Rough() {
    static const std::vector<GrColor> s_picture = MakePicture(6);
    return s_picture;
}

int SquishFormat(u32 format) {
    return format == GR_FORMAT_DXT1 ? squish::kDxt1 : squish::kDxt5;
}

void CountPixels(benchmark::State& state) {
    state.counters["Mpixel/s"] =
        benchmark::Counter(static_cast<f64>(state.iterations()) * SIDE * SIDE / 1e6, benchmark::Counter::kIsRate);
}

// ---- Encoding ----

void EncodeOurs(u8* blocks, const std::vector<GrColor>& picture, u32 format) {
    const u8* const source = reinterpret_cast<const u8*>(picture.data());
    ImgBlt(&blocks, nullptr, format, nullptr, &source, nullptr, GR_FORMAT_ARGB8888, nullptr, DIMS, 1, 0);
}

// The peers are called block by block. (squish would spread a whole picture over all cores.)
template <class F>
void EncodeBlocks(u8* blocks, const std::vector<GrColor>& picture, u32 blockBytes, F encode) {
    for (u32 y = 0; y < SIDE; y += 4) {
        for (u32 x = 0; x < SIDE; x += 4, blocks += blockBytes) {
            GrColor pixels[16];
            for (u32 row = 0; row < 4; ++row)
                std::memcpy(pixels + row * 4, &picture[(y + row) * SIDE + x], 16);
            encode(blocks, reinterpret_cast<const u8*>(pixels));
        }
    }
}

void EncodeStb(u8* blocks, const std::vector<GrColor>& picture, u32 format) {
    const bool alpha = format == GR_FORMAT_DXT5;
    EncodeBlocks(blocks, picture, alpha ? 16 : 8, [alpha](u8* block, const u8* pixels) {
        stb_compress_dxt_block(block, pixels, alpha, STB_DXT_NORMAL);
    });
}

void EncodeSquish(u8* blocks, const std::vector<GrColor>& picture, u32 format) {
    const int flags = SquishFormat(format) | squish::kColourRangeFit;
    EncodeBlocks(blocks, picture, format == GR_FORMAT_DXT5 ? 16 : 8,
                 [flags](u8* block, const u8* pixels) { squish::Compress(pixels, block, flags); });
}

using Encoder = void(u8* blocks, const std::vector<GrColor>& picture, u32 format);

void Encode(benchmark::State& state, Encoder* encode, const std::vector<GrColor>& (*getPicture)(), u32 format) {
    std::vector<GrColor> picture = getPicture();
    for (GrColor& color : picture) {
        if (format == GR_FORMAT_DXT1) color |= 0xFF000000;
        // The peers want red, green, blue and alpha in memory.
        if (encode != EncodeOurs) color = (color & 0xFF00FF00) | (color & 0xFF) << 16 | (color >> 16 & 0xFF);
    }
    std::vector<u8> blocks(ImgCalcLevelSize(format, DIMS, 0));
    for (auto _ : state) {
        encode(blocks.data(), picture, format);
        benchmark::ClobberMemory();
    }
    CountPixels(state);

    std::vector<u8> decoded(SIDE * SIDE * 4);
    squish::DecompressImage(decoded.data(), SIDE, SIDE, blocks.data(), SquishFormat(format));
    f64 squares = 0;
    for (u32 i = 0; i < SIDE * SIDE; ++i) {
        for (u32 channel = 0; channel < 3; ++channel) {
            const u32 shift = 8 * (encode == EncodeOurs ? 2 - channel : channel);
            const f64 error = static_cast<f64>(picture[i] >> shift & 0xFF) - decoded[i * 4 + channel];
            squares += error * error;
        }
    }
    state.counters["dB"] = 10 * std::log10(255.0 * 255.0 * SIDE * SIDE * 3 / squares);
}
BENCHMARK_CAPTURE(Encode, , EncodeOurs, Smooth, GR_FORMAT_DXT1)->Name("Dxt1Encode/ours");
BENCHMARK_CAPTURE(Encode, , EncodeStb, Smooth, GR_FORMAT_DXT1)->Name("Dxt1Encode/stb_dxt");
BENCHMARK_CAPTURE(Encode, , EncodeSquish, Smooth, GR_FORMAT_DXT1)->Name("Dxt1Encode/squish");
BENCHMARK_CAPTURE(Encode, , EncodeOurs, Rough, GR_FORMAT_DXT1)->Name("Dxt1EncodeRough/ours");
BENCHMARK_CAPTURE(Encode, , EncodeStb, Rough, GR_FORMAT_DXT1)->Name("Dxt1EncodeRough/stb_dxt");
BENCHMARK_CAPTURE(Encode, , EncodeSquish, Rough, GR_FORMAT_DXT1)->Name("Dxt1EncodeRough/squish");
BENCHMARK_CAPTURE(Encode, , EncodeOurs, Smooth, GR_FORMAT_DXT5)->Name("Dxt5Encode/ours");
BENCHMARK_CAPTURE(Encode, , EncodeStb, Smooth, GR_FORMAT_DXT5)->Name("Dxt5Encode/stb_dxt");
BENCHMARK_CAPTURE(Encode, , EncodeSquish, Smooth, GR_FORMAT_DXT5)->Name("Dxt5Encode/squish");

// ---- Decoding ----

void DecodeOurs(u8* pixels, const u8* blocks, u32 format) {
    ImgBlt(&pixels, nullptr, GR_FORMAT_ABGR8888, nullptr, &blocks, nullptr, format, nullptr, DIMS, 1, 0);
}

void DecodeSquish(u8* pixels, const u8* blocks, u32 format) {
    for (u32 y = 0; y < SIDE; y += 4) {
        for (u32 x = 0; x < SIDE; x += 4, blocks += format == GR_FORMAT_DXT5 ? 16 : 8) {
            u8 block[64];
            squish::Decompress(block, blocks, SquishFormat(format));
            for (u32 row = 0; row < 4; ++row)
                std::memcpy(pixels + ((y + row) * SIDE + x) * 4, block + row * 16, 16);
        }
    }
}

void Decode(benchmark::State& state, void (*decode)(u8* pixels, const u8* blocks, u32 format), u32 format) {
    std::vector<u8> blocks(ImgCalcLevelSize(format, DIMS, 0)), pixels(SIDE * SIDE * 4);
    EncodeOurs(blocks.data(), Smooth(), format);
    for (auto _ : state) {
        decode(pixels.data(), blocks.data(), format);
        benchmark::ClobberMemory();
    }
    CountPixels(state);
}
BENCHMARK_CAPTURE(Decode, , DecodeOurs, GR_FORMAT_DXT1)->Name("Dxt1Decode/ours");
BENCHMARK_CAPTURE(Decode, , DecodeSquish, GR_FORMAT_DXT1)->Name("Dxt1Decode/squish");
BENCHMARK_CAPTURE(Decode, , DecodeOurs, GR_FORMAT_DXT5)->Name("Dxt5Decode/ours");
BENCHMARK_CAPTURE(Decode, , DecodeSquish, GR_FORMAT_DXT5)->Name("Dxt5Decode/squish");

}  // namespace
