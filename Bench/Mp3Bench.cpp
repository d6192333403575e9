/*
 * Compares our MP3 decoder with mpg123 on the same sound. Encode makes the file with lame from a
 * fixed random seed, so both get equal input for a given bit rate. Decode then reads the whole
 * file once per pass, counts frames over all passes, and reports an error if the mean falls too
 * low.
 */
#include <benchmark/benchmark.h>
#include <lame/lame.h>
#include <mpg123.h>

#include <cmath>
#include <vector>

#include "Base/Time.h"
#include "Sound/Mp3/Mp3Api.h"

// Two minutes of stereo sound, decoded from memory to 16-bit samples. Items are frames.

namespace {

enum EWho { OURS, MPG123 };
// An MP3 frame at this rate holds 1152 samples: 120 * 44100 / 1152 = 4593.75, rounded up.
constexpr u32 RATE = 44100, FRAMES = 4594;

std::vector<u8> Encode(int kbits) {
    lame_t lame = lame_init();
    lame_set_in_samplerate(lame, RATE);
    lame_set_brate(lame, kbits);
    // Otherwise lame would put a frame with information, not sound, at the front.
    lame_set_bWriteVbrTag(lame, 0);
    lame_init_params(lame);
    std::vector<f32> left(RATE), right(RATE);
    std::vector<u8> file;
    CRandom random(1);
    for (u32 second = 0; second < 120; ++second) {
        for (u32 i = 0; i < RATE; ++i) {
            const f32 t = static_cast<f32>(i) / RATE, noise = random.Float() - 0.5f;
            // Four beats a second: each starts at 1 and fades to exp(-3), about 0.05, before the
            // next.
            const f32 beat = std::exp(-12 * std::fmod(t, 0.25f));
            left[i] = 0.3f * std::sin(2800 * t) + 0.2f * std::sin(9000 * t * (1 + t)) * beat + 0.3f * noise * beat;
            right[i] = 0.25f * std::sin(2800 * t) + 0.2f * std::sin(12'000 * t) * beat + 0.2f * noise * beat;
        }
        // 88,200 bytes. The most that lame may need is 1.25 bytes a sample and 7,200 more, here
        // 62,325.
        std::vector<u8> part(RATE * 2);
        const int bytes = lame_encode_buffer_ieee_float(lame, left.data(), right.data(), RATE, part.data(),
                                                        static_cast<int>(part.size()));
        file.insert(file.end(), part.begin(), part.begin() + bytes);
    }
    lame_close(lame);
    return file;
}

void Decode(benchmark::State& state, EWho who, int kbits) {
    const std::vector<u8> file = Encode(kbits);
    Mp3Startup();
    const Mp3Handle mp = Mp3Create();
    mpg123_init();
    u32 frames = 0;
    for (auto _ : state) {
        u8 frame[MP3_MAX_FRAME_BYTES];
        if (who == OURS) {
            Mp3Open(mp.get(), file, nullptr);
            // Mp3Read gets the address of room and may change it, so room is set to the whole
            // buffer before each call.
            for (std::span<u8> room; room = frame, Mp3Read(mp.get(), &room) == MP3_FRAME; ++frames)
                benchmark::DoNotOptimize(frame);
            continue;
        }
        mpg123_handle* handle = mpg123_new(nullptr, nullptr);
        mpg123_param(handle, MPG123_FLAGS, MPG123_QUIET, 0);
        mpg123_open_feed(handle);
        mpg123_feed(handle, file.data(), file.size());
        // The first read announces the format, so that result has to keep the loop going too. A
        // fed handle asks for more data at the end, which stops it.
        for (int result = MPG123_NEW_FORMAT; result == MPG123_OK || result == MPG123_NEW_FORMAT; ++frames) {
            std::size_t bytes;
            result = mpg123_read(handle, frame, sizeof frame, &bytes);
            benchmark::DoNotOptimize(frame);
        }
        mpg123_delete(handle);
    }
    state.SetItemsProcessed(frames);
    // Whole division over the passes: a mean of 4584 frames is enough, 4583 is not.
    if (frames / state.iterations() < FRAMES - 10) state.SkipWithError("frames are missing");
}

}  // namespace

BENCHMARK_CAPTURE(Decode, x, OURS, 128)->Name("Mp3At128/ours")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, x, MPG123, 128)->Name("Mp3At128/mpg123")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, x, OURS, 320)->Name("Mp3At320/ours")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, x, MPG123, 320)->Name("Mp3At320/mpg123")->Unit(benchmark::kMillisecond);
