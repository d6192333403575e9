/*
 * Hands out the latest samples of a mixer unit and the frequency spectrum worked out from them.
 * Blocks of samples go into a ring of frames, and a wave is copied from there under the mix lock.
 * The spectrum takes such a copy, weights it with a window and runs a Fourier transform over it
 * outside that lock. The ring is made by the first request for a wave, and writing needs it to be
 * there.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "Mixer/Dsp/DSPInternal.h"
#include "Mixer/Dsp/Fft.h"

// A unit that has been asked once what it plays keeps its last frames from then on.

namespace Smix {

struct DSPFilter::History {
    static constexpr u32 LENGTH = 16384;  // frames
    TBuffer<f32> frames;                  // a ring
    i32 channels = 0;                     // of a frame
    u32 position = 0;                     // of the next one
};

void DSPFilter::writeHistory(const f32* block, u32 frames, i32 channels) {
    History& history = *m_history;
    if (history.channels != channels) {  // what it holds has another shape
        std::memset(history.frames.data(), 0, history.frames.count() * sizeof(f32));
        history.channels = channels;
        history.position = 0;
    }
    while (frames) {
        // A block that crosses the ring's end is split: at position 16000, 1024 frames go in as
        // 384 and then 640 from the start.
        const u32 count = std::min(frames, History::LENGTH - history.position);
        std::copy_n(block, count * channels, history.frames.data() + history.position * channels);
        history.position = (history.position + count) % History::LENGTH;
        block += count * channels;
        frames -= count;
    }
}

i32 DSPFilter::getWaveData(std::span<f32> wave, i32 channel) {
    if (!m_graph) return ResultUninitialised;
    const CAutoLock mix(m_graph->m_mixLock);
    if (channel < 0 || channel >= std::max(m_lastOutputChannels, 1) || wave.size() > History::LENGTH)
        return ResultBadParam;
    if (!m_history) {
        auto history = std::make_shared<History>();
        // Room for MAX_MATRIX channels in each frame, so a change of the channel count needs no
        // new memory.
        if (!history->frames.alloc(std::size_t{History::LENGTH} * MAX_MATRIX)) return ResultNoMemory;
        m_history = std::move(history);
    }
    const History& history = *m_history;
    // LENGTH is added so that the subtraction can't go below zero. With position 100 and 256
    // values, reading starts at 16228, wraps after 156 frames and ends with frame 99, the newest.
    const u32 start = history.position + History::LENGTH - static_cast<u32>(wave.size());
    for (u32 i = 0; i < wave.size(); ++i)
        wave[i] = history.frames.data()[(start + i) % History::LENGTH * history.channels + channel];
    return ResultOk;
}

static f32 getWindow(i32 window, f32 at) {  // 0 to 1
    const f32 turn = 2 * std::numbers::pi_v<f32> * at;
    switch (window) {
        case 1:
            return 1 - std::abs(2 * at - 1);  // triangle
        case 2:
            return 0.54f - 0.46f * std::cos(turn);  // Hamming
        case 3:
            return 0.5f * (1 - std::cos(turn));  // Hann
        case 4:
            return 0.42f - 0.5f * std::cos(turn) + 0.08f * std::cos(2 * turn);  // Blackman
        case 5:                                                                 // Blackman-Harris
            return 0.35875f - 0.48829f * std::cos(turn) + 0.14128f * std::cos(2 * turn) - 0.01168f * std::cos(3 * turn);
        default:
            return 1;
    }
}

i32 DSPFilter::getSpectrum(std::span<f32> spectrum, i32 channel, i32 window) {
    const u32 size = static_cast<u32>(spectrum.size()) * 2;
    i32 log2Size = 7;
    // The size must be a power of two from 128 up to the transform's limit: 64 values ask for 128
    // frames and pass, 100 values ask for 200 and are refused.
    while (log2Size < FFT_MAX_LOG2 && (1u << log2Size) != size)
        ++log2Size;
    if ((1u << log2Size) != size) return ResultBadParam;
    TBuffer<f32> real, imaginary;
    if (!real.alloc(size) || !imaginary.alloc(size)) return ResultNoMemory;
    SMIX_TRY(getWaveData({real.data(), size}, channel));
    // Dividing by the size keeps the level from growing with the number of frames.
    for (u32 i = 0; i < size; ++i)
        real.data()[i] *= getWindow(window, static_cast<f32>(i) / static_cast<f32>(size)) / static_cast<f32>(size);
    transformFourier(real.data(), imaginary.data(), log2Size);
    for (u32 i = 0; i + 1 < spectrum.size(); ++i)  // the last value stays as it was
        spectrum[i] = std::min(2.5f * std::hypot(real.data()[i], imaginary.data()[i]), 1.0f);
    return ResultOk;
}

}  // namespace Smix
