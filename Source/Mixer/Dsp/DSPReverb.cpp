/*
 * Adds reverberation to the first two channels of a signal. Settings land one by one in atomics,
 * and each block turns them into feedback, damping and mix gains. Both inputs are summed to one
 * value that feeds the left and the right side alike; the sides differ just in their delay
 * lengths, so their tails differ too. The combs of a side run in parallel on that value, and their
 * sum passes the all-passes one after the other. The delay lines keep their content between
 * blocks, which makes the tail.
 */
#include <cstring>

#include "Mixer/Dsp/EffectInternal.h"

// A room of eight combs and four all-passes for each side. Its lengths are frames, whatever the rate.

namespace Smix {

namespace {

constexpr i32 COMBS = 8, ALL_PASSES = 4, SPREAD = 23;
constexpr i32 COMB_LENGTHS[COMBS] = {1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617};
constexpr i32 ALL_PASS_LENGTHS[ALL_PASSES] = {556, 441, 341, 225};
// The largest room gives 1 * 0.28 + 0.7 = 0.98 as feedback. Outside freeze mode it has to stay
// under 1, or the tail wouldn't die away.
constexpr f32 GAIN = 0.015f, WET_SCALE = 3, DRY_SCALE = 2, DAMP_SCALE = 0.4f, ROOM_SCALE = 0.28f, ROOM_OFFSET = 0.7f;

template <i32 LENGTH>
struct Delay {
    void init(i32 length) { m_length = length; }
    void advance() {
        if (++m_index == m_length) m_index = 0;
    }
    // SPREAD more than the longest line of its kind, so that the right side fits: 1617 + 23 = 1640
    // for a comb.
    f32 m_buffer[LENGTH + SPREAD] = {};
    i32 m_length = LENGTH, m_index = 0;
};

struct CombFilter : Delay<COMB_LENGTHS[COMBS - 1]> {
    f32 process(f32 x, f32 feedback, f32 damp) {
        const f32 y = m_buffer[m_index];
        // The low-pass sits inside the loop, so high tones lose more on each round than low ones.
        m_store = y * (1 - damp) + m_store * damp;
        m_buffer[m_index] = x + m_store * feedback;
        advance();
        return y;
    }
    f32 m_store = 0;
};

struct AllPassFilter : Delay<ALL_PASS_LENGTHS[0]> {
    f32 process(f32 x) {
        const f32 y = m_buffer[m_index];
        m_buffer[m_index] = x + y * 0.5f;
        advance();
        return y - x;
    }
};

class ReverbSide {
public:
    explicit ReverbSide(i32 spread) {
        for (i32 i = 0; i < COMBS; ++i)
            m_combs[i].init(COMB_LENGTHS[i] + spread);
        for (i32 i = 0; i < ALL_PASSES; ++i)
            m_allPasses[i].init(ALL_PASS_LENGTHS[i] + spread);
    }
    f32 process(f32 x, f32 feedback, f32 damp) {
        f32 sum = 0;
        for (CombFilter& comb : m_combs)
            sum += comb.process(x, feedback, damp);
        for (AllPassFilter& allPass : m_allPasses)
            sum = allPass.process(sum);
        return sum;
    }

private:
    CombFilter m_combs[COMBS];
    AllPassFilter m_allPasses[ALL_PASSES];
};

constexpr DSPParameterDesc PARAMETERS[] = {
    {0, 1, 0.5f, "Roomsize", "", "Roomsize.  0.0 to 1.0.  Default = 0.5"},
    {0, 1, 0.5f, "Damp", "", "Damp.  0.0 to 1.0.  Default = 0.5"},
    {0, 1, 0.33f, "Wet", "", "Wet mix.  0.0 to 1.0.  Default = 0.33"},
    {0, 1, 0.66f, "Dry", "", "Dry mix.  0.0 to 1.0.  Default = 0.66"},
    {0, 1, 1, "Width", "", "Width.  0.0 to 1.0.  Default = 1.0"},
    {0, 1, 0, "Mode", "", "Mode.  0, 1.  Default = 0"},
};

// The first two channels go through it. In freeze mode it holds what it has heard and takes in nothing new.
class DSPReverb : public DSPEffect {
public:
    i32 onReset() override { return ResultOk; }  // the tail rings on
    i32 onSetParameter(i32 index, f32 value) override {
        m_settings[index] = index == MODE ? (value >= 0.5f ? 1.0f : 0.0f) : value;
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        const f32 now = m_settings[index];
        return index == MODE ? show(now, value, text, now > 0 ? "FREEZE" : "NORMAL") : show(now, value, text);
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        const bool isFrozen = m_settings[MODE] > 0, isMono = channels == 1;
        // Feedback 1, damp 0 and gain 0 together make the combs write back just what they read.
        const f32 room = isFrozen ? 1 : m_settings[ROOM] * ROOM_SCALE + ROOM_OFFSET;
        const f32 damp = isFrozen ? 0 : m_settings[DAMP] * DAMP_SCALE, gain = isFrozen ? 0 : GAIN;
        const f32 wet = m_settings[WET] * WET_SCALE, width = m_settings[WIDTH], dry = m_settings[DRY] * DRY_SCALE;
        // At width 1 a side gets its own tail alone; at 0 both get half of each, 0.99 * 0.5 =
        // 0.495 with the default wet.
        const f32 straight = wet * (width / 2 + 0.5f), across = wet * ((1 - width) / 2);
        const bool isLeft = isHeard(heard, 0), isRight = isHeard(heard, 1);
        // The loop writes no channel past the second, so those are copied here even when all are
        // heard.
        if (in != out && (channels > 2 || !isLeft || !isRight))
            std::memcpy(out, in, std::size_t{frames} * channels * sizeof(f32));
        for (; frames; --frames, in += channels, out += channels) {
            const f32 left = in[0], right = isMono ? left : in[1], sum = (left + right) * gain;
            const f32 wetLeft = isLeft ? m_left.process(sum, room, damp) : 0;
            const f32 wetRight = isRight ? m_right.process(sum, room, damp) : 0;
            if (isLeft) out[0] = wetLeft * straight + wetRight * across + left * dry;
            if (isRight) out[1] = wetRight * straight + wetLeft * across + right * dry;
        }
    }

private:
    // These numbers index PARAMETERS as well, so both keep one order.
    enum ESetting : i32 { ROOM, DAMP, WET, DRY, WIDTH, MODE };
    std::atomic<f32> m_settings[6] = {};
    ReverbSide m_left{0}, m_right{SPREAD};
};

}  // namespace

constinit const DSPDescription g_reverb{
    .name = "SMIX Reverb", .type = DSPTypeReverb, .parameters = PARAMETERS, .make = makeUnit<DSPReverb>};

}  // namespace Smix
