#include <benchmark/benchmark.h>

#include <vector>

#include "Image/ImgScale.h"

#define STB_IMAGE_RESIZE_IMPLEMENTATION
#define STB_IMAGE_RESIZE_STATIC
#include <stb/stb_image_resize.h>

// One picture with alpha, scaled on one core with the same spline. Where it shrinks a picture, the peer reads
// more source pixels for each of its own: it widens the filter.

namespace {

enum EWho { OURS, STB };

std::vector<u32> MakePicture(u32 side, bool opaque) {
    std::vector<u32> pixels(side * side);
    for (u32 i = 0; i < pixels.size(); ++i) {
        const u32 x = i % side, y = i / side;
        pixels[i] = GrColorMake(x & 0xFF, y & 0xFF, (x * y >> 4) & 0xFF, opaque ? 255 : (x + y) & 0xFF);
    }
    return pixels;
}

void Scale(benchmark::State& state, EWho who, u32 from, u32 to, bool opaque) {
    const std::vector<u32> source = MakePicture(from, opaque);
    std::vector<u32> dest(to * to);
    const int a = static_cast<int>(from), b = static_cast<int>(to);
    for (auto _ : state) {
        if (who == OURS) {
            ImgScale(dest.data(), {to, to}, source.data(), {from, from}, 0.5f);
        } else {
            stbir_resize_uint8_generic(reinterpret_cast<const u8*>(source.data()), a, a, 0,
                                       reinterpret_cast<u8*>(dest.data()), b, b, 0, 4,
                                       opaque ? STBIR_ALPHA_CHANNEL_NONE : 3, 0, STBIR_EDGE_WRAP,
                                       STBIR_FILTER_CATMULLROM, STBIR_COLORSPACE_LINEAR, nullptr);
        }
        benchmark::DoNotOptimize(dest.data());
    }
    state.SetItemsProcessed(state.iterations() * to * to);
}

}  // namespace

BENCHMARK_CAPTURE(Scale, x, OURS, 1024, 512, false)->Name("ImageHalve/ours");
BENCHMARK_CAPTURE(Scale, x, STB, 1024, 512, false)->Name("ImageHalve/stb");
BENCHMARK_CAPTURE(Scale, x, OURS, 512, 1024, false)->Name("ImageDouble/ours");
BENCHMARK_CAPTURE(Scale, x, STB, 512, 1024, false)->Name("ImageDouble/stb");
BENCHMARK_CAPTURE(Scale, x, OURS, 1024, 700, true)->Name("ImageShrinkOpaque/ours");
BENCHMARK_CAPTURE(Scale, x, STB, 1024, 700, true)->Name("ImageShrinkOpaque/stb");
