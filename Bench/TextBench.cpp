/*
 * Compares our font code with SDL_ttf at measuring lines and at making pictures of them. Runs cuts
 * the lines from one text by fixed arithmetic, so both sides get the same ones. Ours and Peer hold
 * the fonts and are set up before the timed loops. In the drawing tests all the pictures of a pass
 * exist together before they are released, and the release is timed too.
 */
#include <SDL_ttf.h>
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "Graphics/GrFont.h"

// A screen full of windows: 2,000 lines of text of 5 to 40 characters. Measuring them, and making the pictures that
// show them; ours include the models. SDL_ttf keeps the pictures of characters, too.

namespace {

constexpr u32 RUNS = 2000;
constexpr u32 COLORS = 15;  // text styles

const std::vector<std::string>& Runs() {
    static const std::vector<std::string> runs = [] {
        const std::string text =
            "The merchant at the landing stage buys 12 boar tusks, salvages old armour and tells you (again) "
            "about the ruin behind the mill: \"Nobody goes there after dark.\" +15% speed while you walk. ";
        std::vector<std::string> made;
        for (u32 i = 0; i < RUNS; ++i)
            made.push_back(text.substr(i * 37 % (text.size() - 40), 5 + i * 13 % 36));
        return made;
    }();
    return runs;
}

struct Ours {
    Ours() {
        for (const std::string& run : Runs())
            runs.emplace_back(run.begin(), run.end());
    }
    ~Ours() { HandleClose(font); }
    std::vector<std::u16string> runs;
    HGrFont font = GrFontCreateDefault();
};

struct Peer {
    Peer() {
        TTF_Init();
        font = TTF_OpenFont("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", 18);
    }
    // The font must be closed while the library is still up.
    ~Peer() {
        TTF_CloseFont(font);
        TTF_Quit();
    }
    TTF_Font* font;
};

void MeasureOurs(benchmark::State& state) {
    const Ours ours;
    for (auto _ : state)
        for (const std::u16string& run : ours.runs) {
            f32 width;
            GrFontFitText(ours.font, run.c_str(), static_cast<u32>(run.size()), 1000, 21, 0, nullptr, &width);
            benchmark::DoNotOptimize(width);
        }
}
void MeasurePeer(benchmark::State& state) {
    const Peer peer;
    for (auto _ : state)
        for (const std::string& run : Runs()) {
            int width;
            TTF_SizeUTF8(peer.font, run.c_str(), &width, nullptr);
            benchmark::DoNotOptimize(width);
        }
}

void DrawOurs(benchmark::State& state) {
    const Ours ours;
    std::vector<HGrModel> models(RUNS);
    for (auto _ : state) {
        for (u32 i = 0; i < RUNS; ++i) {
            const std::u16string& run = ours.runs[i];
            // Ten lines of text side by side in a row 21 high: number 25 is in row 2, at y = 42.
            const f32 y = static_cast<f32>(i / 10 * 21);
            models[i] = GrFontBuildModel(ours.font, run.c_str(), static_cast<u32>(run.size()), 21, {0, y, 0},
                                         {0, y, 1000, y + 21}, 0xFF808080 + i % COLORS, 0);
        }
        for (const HGrModel model : models)
            HandleClose(model);
    }
}
void DrawPeer(benchmark::State& state) {
    const Peer peer;
    std::vector<SDL_Surface*> pictures(RUNS);
    for (auto _ : state) {
        for (u32 i = 0; i < RUNS; ++i)
            pictures[i] =
                TTF_RenderUTF8_Blended(peer.font, Runs()[i].c_str(), {128, 128, static_cast<u8>(i % COLORS), 255});
        // A surface belongs to the caller, so each pass frees its own before the next overwrites
        // the pointers.
        for (SDL_Surface* picture : pictures)
            SDL_FreeSurface(picture);
    }
}

BENCHMARK(MeasureOurs)->Name("TextMeasure/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(MeasurePeer)->Name("TextMeasure/SDL_ttf")->Unit(benchmark::kMicrosecond);
BENCHMARK(DrawOurs)->Name("TextDraw/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(DrawPeer)->Name("TextDraw/SDL_ttf")->Unit(benchmark::kMicrosecond);

}  // namespace
