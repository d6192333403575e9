#pragma once
#include "Mixer/Dsp/DSPInternal.h"

// The room behind the environmental reverb. All channels become one; early reflections are seven taps of a short line,
// the late ones eight lines that feed each other. What changes is faded over the next block. The unit writes the
// targets and tap lengths, and only from the mixer's thread.

namespace Smix {

constexpr i32 SFX_LINES = 8;

struct SfxRamp {
    void begin() {  // of a block
        m_old = m_last;
        m_current = m_last = m_target;
    }
    f32 at(f32 part) const { return m_old + (m_current - m_old) * part; }  // 0 to 1: the part of the block that is over
    f32 m_target = 0, m_current = 0, m_old = 0, m_last = 0;
};

// A ring that runs backwards. A tap of 1 is the value that was written last.
struct SfxRing {
    bool alloc(u32 frames);
    void clear();
    void push(f32 value) {
        advance();
        m_data.data()[m_write] = value;
    }
    void advance() { m_write = (m_write - 1) & m_mask; }
    f32 at(u32 frames) const { return m_data.data()[(m_write + frames - 1) & m_mask]; }
    TBuffer<f32> m_data;
    u32 m_mask = 0, m_write = 0;
};

struct SfxTap {
    void begin() {
        m_old = m_last;
        m_last = m_frames;
    }
    f32 read(const SfxRing& ring, f32 part) const {  // faded from where it stood before
        const f32 now = ring.at(m_frames);
        if (m_old == m_frames) return now;
        const f32 before = ring.at(m_old);
        return before + (now - before) * part;
    }
    u32 m_frames = 1, m_old = 1, m_last = 1;
};

class ASfxDsp {
public:
    i32 init(f32 rate, u32 blockLength);
    void clear();
    void process(const f32* in, f32* out, i32 channels, u32 frames, f32 dryGain, u32 heard);

    void setReflectionsDelay(f32 seconds);
    void setLateDelay(f32 seconds);        // of the first of the late taps
    void setLineDelays(f32 firstSeconds);  // each is 1.32 times as long as the one before
    f32 getLineSeconds(i32 line) const { return m_lines[line].seconds; }

    SfxRamp m_input;                // how much of the high notes comes in
    SfxRamp m_mixing, m_lineInput;  // between the lines, and into them
    SfxRamp m_reflectionsGain, m_reverbGain;
    struct Line {
        SfxRing ring;
        f32 seconds = 0;
        SfxTap delay;
        u32 outputTap = 1;
        SfxRamp decay, damping;
        f32 state = 0;
    };
    Line m_lines[SFX_LINES];
    struct Shelf {
        f32 b0 = 1, b1 = 0, b2 = 0, back1 = 0, back2 = 0;
    };
    Shelf m_shelf;
    bool m_hasShelf = false;

private:
    f32 filterInput(f32 x, f32 weight);
    f32 reflect(f32 x);

    f32 m_rate = 0;
    TBuffer<f32> m_feed;
    f32 m_low1 = 0, m_low2 = 0, m_shelf1 = 0, m_shelf2 = 0;
    SfxRing m_main, m_early, m_allPasses[2];
    SfxTap m_taps[1 + SFX_LINES];  // the reflections, then the input of each line
    u32 m_earlyTaps[SFX_LINES - 1] = {}, m_allPassDelays[2] = {};
};

}  // namespace Smix
