/*
 * Turns the settings of an environment into gains, filter coefficients and delays for an ASfxDsp,
 * which processes the sound. A new setting goes into m_requested and raises m_isDirty; the next
 * run moves the requests to m_current and calls the apply methods that depend on what changed.
 * applyDensity leads on to applyDecay and that to applyReverb, as each uses what the one before
 * has set. The dry level stays out of this and acts through m_dryGain.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "Mixer/Dsp/ASfxDsp.h"
#include "Mixer/Dsp/EffectInternal.h"

// The reverb of an environment. Settings are kept when they are made; the mixer's thread turns them into filters and
// taps at the beginning of its next block. Asked for a setting, the unit tells the one that sounds.

namespace Smix {

namespace {

constexpr f32 PI = std::numbers::pi_v<f32>;

// The order is that of PARAMETERS. DRY_LEVEL stands first, so loops from ROOM on leave it out.
enum ESetting : i32 {
    DRY_LEVEL,
    ROOM,
    ROOM_HF,
    ROLLOFF,
    DECAY_TIME,
    DECAY_HF_RATIO,
    REFLECTIONS,
    REFLECTIONS_DELAY,
    REVERB,
    REVERB_DELAY,
    DIFFUSION,
    DENSITY,
    HF_REFERENCE,
    ROOM_LF,
    LF_REFERENCE,
    SETTING_COUNT,
};

constexpr DSPParameterDesc PARAMETERS[SETTING_COUNT] = {
    {-10000, 0, 0, "Dry Level", "mB", "Dry Level"},
    {-10000, 0, -10000, "Room", "mB", "Room"},
    {-10000, 0, 0, "Room HF", "mB", "Room HF"},
    {0, 10, 0, "Room Rolloff", "", "Room Rolloff Factor"},
    {0.1f, 20, 1, "Decay Time", "s", "Decay Time"},
    {0.1f, 2, 0.5f, "Decay HF Ratio", "", "Decay HF Ratio"},
    {-10000, 1000, -10000, "Reflections", "mB", "Reflections"},
    {0, 0.3f, 0.02f, "Reflect Delay", "", "Reflections Delay"},
    {-10000, 2000, 0, "Reverb", "mB", "Reverb"},
    {0, 0.1f, 0.04f, "Reverb Delay", "s", "Reverb Delay"},
    {0, 100, 100, "Diffusion", "%", "Diffusion"},
    {0, 100, 100, "Density", "%", "Density"},
    {20, 20000, 5000, "HF Reference", "Hz", "HF Reference"},
    {-10000, 0, 0, "Room LF", "mB", "Room LF"},
    {20, 1000, 250, "LF Reference", "Hz", "LF Reference"},
};

bool isWhole(i32 index) {  // mB come without a fraction
    return index == ROOM || index == ROOM_HF || index == REFLECTIONS || index == REVERB || index == ROOM_LF;
}

// -2000 mB give 0.1, and -10000 give 0.00001, which is small but not zero.
f32 fromMb(f32 mb) {
    return std::pow(10.0f, mb / 2000);
}

class DSPSfxReverb : public DSPEffect {
public:
    i32 onCreate() override {
        SMIX_TRY(m_core.init(getRate(), m_graph->getFormat().blockLength));
        SMIX_TRY(setDefaultParameters(*this));
        for (i32 i = ROOM; i < SETTING_COUNT; ++i)
            m_current[i] = m_requested[i].load();
        // All settings are applied right below, so the first block needn't take them up again.
        m_isDirty = false;
        applyInput();
        applyDensity();
        applyDiffusion();
        applyShelf();
        applyReflections();
        applyDelays();
        return ResultOk;
    }
    i32 onReset() override {
        const MixerLock lock(m_graph);
        m_core.clear();
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override {
        // The value is stored before the flag goes up, and run lowers the flag before it reads the
        // values. So a setting made in between raises the flag again and isn't lost.
        m_requested[index] = isWhole(index) ? std::round(value) : value;
        if (index == DRY_LEVEL)
            m_dryGain = fromMb(value);
        else
            m_isDirty = true;
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        const f32 now = index == DRY_LEVEL ? m_requested[index] : m_current[index];
        return show(now, value, text, isWhole(index) ? "%.0f" : "%f");
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        m_isRinging = true;
        if (m_isDirty.exchange(false)) takeSettings();
        m_core.process(in, out, channels, frames, m_dryGain, heard);
    }
    void onUnheard() override {  // its tail doesn't come back later
        // Only run raises the flag again, so a long silence clears the core just once.
        if (m_isRinging) m_core.clear();
        m_isRinging = false;
    }

private:
    f32 getRate() const { return static_cast<f32>(m_graph->getFormat().rate); }
    void takeSettings();
    void applyInput();
    void applyReflections();
    void applyDelays();
    void applyDecay();
    void applyReverb();
    void applyDiffusion();
    void applyDensity();
    void applyShelf();
    f32 getPole(f32 gain) const;

    ASfxDsp m_core;
    std::atomic<f32> m_requested[SETTING_COUNT] = {}, m_current[SETTING_COUNT] = {};
    std::atomic<f32> m_dryGain{1};
    std::atomic<bool> m_isDirty{false};
    bool m_isRinging = false;
};

void DSPSfxReverb::takeSettings() {
    bool isNew[SETTING_COUNT] = {};
    for (i32 i = ROOM; i < SETTING_COUNT; ++i) {
        const f32 requested = m_requested[i];
        // All settings move over before an apply method runs, since one method may read several.
        // The same value set again counts as no change.
        isNew[i] = m_current[i].exchange(requested) != requested;
    }
    if (isNew[ROOM_HF] || isNew[HF_REFERENCE]) applyInput();
    if (isNew[ROOM] || isNew[REFLECTIONS]) applyReflections();
    if (isNew[REFLECTIONS_DELAY] || isNew[REVERB_DELAY]) applyDelays();
    if (isNew[DIFFUSION]) applyDiffusion();
    if (isNew[ROOM_LF] || isNew[LF_REFERENCE]) applyShelf();
    // The decay follows the lengths of the lines, and the level of the reverb follows the decay.
    if (isNew[DENSITY])
        applyDensity();
    else if (isNew[DECAY_TIME] || isNew[DECAY_HF_RATIO] || isNew[HF_REFERENCE])
        applyDecay();
    else if (isNew[ROOM] || isNew[REVERB])
        applyReverb();
}

// Of the low-pass of one pole that lets so much of the reference frequency through.
f32 DSPSfxReverb::getPole(f32 gain) const {
    if (gain >= 1) return 0;
    const f32 e = std::cos(2 * PI * m_current[HF_REFERENCE] / getRate()), square = gain * gain;
    // The squared gain (1 - a)^2 / (1 - 2ae + a^2), solved for the pole a, gives q * a^2 + p * a +
    // q = 0. For a gain of 0.5 at a quarter of the rate, e is 0, p 2 and q -0.75, so a is about
    // 0.45. The return above keeps q from being 0.
    const f32 p = 2 * (1 - square * e), q = square - 1;
    return std::clamp((std::sqrt(std::max(p * p - 4 * q * q, 0.0f)) - p) / (2 * q), 0.0f, 0.99f);
}

void DSPSfxReverb::applyInput() {
    m_core.m_input.m_target = 1 - getPole(fromMb(m_current[ROOM_HF] / 2));
}  // twice

void DSPSfxReverb::applyReflections() {
    m_core.m_reflectionsGain.m_target = std::sqrt(0.125f) * fromMb(m_current[ROOM] + m_current[REFLECTIONS]);
}

void DSPSfxReverb::applyDelays() {
    m_core.setReflectionsDelay(m_current[REFLECTIONS_DELAY]);
    m_core.setLateDelay(m_current[REFLECTIONS_DELAY] + m_current[REVERB_DELAY]);
}

void DSPSfxReverb::applyDecay() {
    for (i32 i = 0; i < SFX_LINES; ++i) {
        const f32 seconds = m_core.getLineSeconds(i), time = m_current[DECAY_TIME];
        // A line loses the share of 60 dB that its length has in the decay time: 0.05 s of 1 s is
        // -3 dB. At a ratio of 0.5 high tones lose 6 dB, and the damping supplies the other 3.
        // With a ratio above 1 the difference is positive, getPole gives 0 and nothing is damped.
        const f32 db = -60 * seconds / time, highDb = -60 * seconds / (m_current[DECAY_HF_RATIO] * time);
        m_core.m_lines[i].decay.m_target = fromMb(db * 100);
        m_core.m_lines[i].damping.m_target = 1 - getPole(fromMb((highDb - db) * 100));
    }
    applyReverb();
}

void DSPSfxReverb::applyReverb() {
    f32 mean = 0;
    for (const ASfxDsp::Line& line : m_core.m_lines)
        mean += line.decay.m_target * line.decay.m_target / SFX_LINES;
    // Sound going round adds up to 1 + mean + mean^2 and so on, which is 1 / (1 - mean). A mean of
    // 0.5 gives 2, and the level is divided by 1.41, so a longer decay doesn't get louder.
    const f32 ringing = mean < 1 ? mean / (1 - mean) + 1 : 1;
    m_core.m_reverbGain.m_target = std::sqrt(0.125f) * fromMb(m_current[ROOM] + m_current[REVERB]) / std::sqrt(ringing);
}

void DSPSfxReverb::applyDiffusion() {
    // At 100 % the tangent is 1 and c * c * c about 0.354; at 0 % they are 0 and 1.
    const f32 angle = m_current[DIFFUSION] / 100 * PI / 4, c = std::cos(angle);
    m_core.m_mixing.m_target = std::tan(angle);
    m_core.m_lineInput.m_target = c * c * c;  // what three rounds of mixing add
}

void DSPSfxReverb::applyDensity() {
    const f32 density = m_current[DENSITY] / 100;
    // Full density passes on 0.061, half of it 0.061 * 0.2125 = 0.013 and none 0.0061.
    m_core.setLineDelays(0.061f * std::clamp(0.9f * density * density * density + 0.1f, 0.1f, 1.0f));
    applyDecay();
}

void DSPSfxReverb::applyShelf() {
    const f32 db = m_current[ROOM_LF] / 100, a = std::pow(10.0f, db / 40);
    const f32 k = std::tan(PI * m_current[LF_REFERENCE] / getRate()), e = k / a, root = std::numbers::sqrt2_v<f32>;
    const f32 g = 1 / (e * e + root * e + 1);
    // A low shelf: at the bottom its gain is k^2 / e^2 = a^2, at the top 1. -600 mB give a = 0.708
    // and a gain of 0.5. The last two are the feedback terms with their sign turned.
    m_core.m_shelf = {g * (k * k + root * k + 1), 2 * g * (k * k - 1), g * (k * k - root * k + 1), -2 * g * (e * e - 1),
                      -g * (e * e - root * e + 1)};
    // At 0 dB e equals k, and the filter would change nothing.
    m_core.m_hasShelf = db != 0;
}

}  // namespace

constinit const DSPDescription g_sfxReverb{
    .name = "SFX Reverb", .type = DSPTypeSfxReverb, .parameters = PARAMETERS, .make = makeUnit<DSPSfxReverb>};

}  // namespace Smix
