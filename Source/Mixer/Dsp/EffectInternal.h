#pragma once
#include "Mixer/Dsp/DSPInternal.h"

// What the effects share. Each stands in a file of its own kind; Effects.cpp lists them all.

namespace Smix {

extern const DSPDescription g_oscillator, g_lowpass, g_itLowpass, g_lowpassSimple, g_highpass, g_echo, g_flange,
    g_distortion, g_normalize, g_paramEq, g_pitchShifter, g_chorus, g_reverb, g_itEcho, g_compressor, g_sfxReverb;

template <class T>
std::unique_ptr<DSPI> makeUnit() {
    return std::make_unique<T>();
}

i32 setDefaultParameters(DSPI& unit);
// Answers for a unit that is asked for a parameter. The text shows it times `scale`.
i32 show(f32 value, f32* result, char* text, const char* format = "%.02f", f32 scale = 1);

// Keeps the mixer out of a unit's state.
class MixerLock {
public:
    explicit MixerLock(DSPGraph* graph) : m_graph(graph) { m_graph->lockDSP(); }
    ~MixerLock() { m_graph->unlockDSP(); }
    MixerLock(const MixerLock&) = delete;
    MixerLock& operator=(const MixerLock&) = delete;

private:
    DSPGraph* const m_graph;
};

class DSPEffect : public DSPFilter {
public:
    i32 onCreate() override { return setDefaultParameters(*this); }
    bool hasProcess() const final { return true; }
    void process(const f32* in, f32* out, u32 frames, i32 channels, i32 outChannels) override;

protected:
    // `heard` has a bit for each channel that takes part, and never none. The others are in `out` already. Both blocks
    // may be the same one.
    virtual void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) = 0;
    virtual void onUnheard() {}  // no channel takes part

    static void pass(const f32* in, f32* out, u32 frames, i32 channels);  // unchanged
    static bool isHeard(u32 heard, i32 channel) { return heard >> channel & 1; }
};

// The cosine of a phase in whole turns, from a table: it is read for every frame.
class CosineTable {
public:
    static const CosineTable& get();  // the first call of all fills it
    f32 operator()(f32 turns) const;

private:
    CosineTable();
    static constexpr i32 QUARTER = 8192;
    f32 m_values[QUARTER];
};

}  // namespace Smix
