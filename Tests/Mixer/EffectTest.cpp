/*
 * Puts an effect between a made-up source and the output, mixes, and checks the samples that come
 * out. Insert builds the chain and TakeOut takes it apart, so one test can go through several
 * effects. Sources compute their samples from a running frame number, which goes on from one mix
 * to the next. Tests therefore set it back to 0 where expected positions count from there, and mix
 * some frames unchecked where an effect has to settle first.
 */
#include <algorithm>
#include <cmath>
#include <complex>
#include <random>

#include "GraphStage.h"

using namespace Smix;

namespace {

constexpr f64 PI = 3.14159265358979;

class Effect : public GraphStage {
protected:
    // Runs before the base class is destroyed, so the graph still exists when the units are
    // released.
    ~Effect() override { TakeOut(); }
    // The source is released from the graph before its object is destroyed. The effect came from
    // the graph, so here it is only released. Clearing both pointers allows this to be called at
    // any time, also twice in a row.
    void TakeOut() {
        if (m_source) m_source->release();
        if (m_effect) m_effect->release();
        m_source.reset();
        m_effect = nullptr;
    }
    // Puts an effect between a source and the output. It hears exactly what the source plays.
    DSPI& Insert(i32 type, Source::Play play, i32 channels = 2) {
        // The former pair must leave first, or it would stay joined to the output and be heard as
        // well.
        TakeOut();
        EXPECT_EQ(m_graph.createByType(type, &m_effect), ResultOk);
        m_effect->setActive(true);
        m_source = std::make_unique<Source>(std::move(play));
        Place(*m_source, channels);
        Join(*m_graph.getTargetUnit(), *m_effect);
        Join(*m_effect, *m_source);
        return *m_effect;
    }
    // Keeps the first channel of each frame. Every call goes on where the last mix ended, so index
    // 0 is the first frame of this call and not of the sound.
    std::vector<f32> MixLeft(u32 frames) {
        const std::vector<f32> mixed = Mix(frames);
        std::vector<f32> left(frames);
        for (u32 i = 0; i < frames; ++i)
            left[i] = mixed[i * m_channels];
        return left;
    }
    static Source::Play Sine(f32 hz, f32 level = 1) {
        return [=](u64 frame, i32) {
            // The phase is worked out in double precision and wrapped to one turn before the sine
            // is taken, which keeps late frames as exact as early ones. The rate is fixed at
            // 44100.
            return level * static_cast<f32>(std::sin(2 * PI * std::fmod(hz * static_cast<f64>(frame) / 44100, 1)));
        };
    }
    static Source::Play Click(u64 at = 0, f32 level = 1) {
        return [=](u64 frame, i32) { return frame == at ? level : 0; };
    }
    f32 Get(i32 index, std::string* text = nullptr) {
        f32 value = -1;
        char shown[17] = {};
        EXPECT_EQ(m_effect->getParameter(index, &value, shown, 100), ResultOk);
        if (text) *text = shown;
        return value;
    }
    std::string GetText(i32 index) {
        std::string text;
        Get(index, &text);
        return text;
    }
    static f32 Loudest(const std::vector<f32>& samples) {
        f32 loudest = 0;
        for (const f32 x : samples)
            loudest = std::max(loudest, std::abs(x));
        return loudest;
    }

    DSPI* m_effect = nullptr;
    std::unique_ptr<Source> m_source;
};

// A step counts when it goes from below zero to zero or above, so a steady sine of 441 Hz gives
// about 441 in a second, wherever it starts.
u32 CountCrossings(const std::vector<f32>& samples) {  // upwards
    u32 count = 0;
    for (u32 i = 1; i < samples.size(); ++i)
        count += samples[i - 1] < 0 && samples[i] >= 0;
    return count;
}

}  // namespace

// Whatever is set, an effect stays sound, leaves alone the channels that it should, and allocates nothing.
TEST_F(Effect, AllStandEverySettingAndSpeakerMode) {
    std::mt19937 random(7);
    std::uniform_real_distribution<f32> level(-1, 1);
    EXPECT_EQ(DSPGraph::getDescriptions().size(), 16u);
    for (const i32 mode : {SpeakerMono, SpeakerStereo, Speaker5Point1}) {
        // The chain of the last round has to be out before the graph starts again with another
        // speaker mode and rate.
        TakeOut();
        Start(mode, mode == SpeakerMono ? 22050 : 48000);
        for (const DSPDescription* description : DSPGraph::getDescriptions()) {
            SCOPED_TRACE(description->name);
            DSPI& effect = Insert(
                description->type, [&](u64, i32) { return level(random); }, m_channels);
            // An effect may allocate while it first runs. Memory is measured after that, and the
            // longer mix must leave it unchanged.
            Mix(512);
            const u64 bytes = MemPool::currentBytes();
            Mix(4096);
            EXPECT_EQ(MemPool::currentBytes(), bytes);

            const i32 count = static_cast<i32>(description->parameters.size());
            EXPECT_EQ(effect.setParameter(count, 0), ResultBadParam);
            EXPECT_EQ(effect.setParameter(-1, 0), ResultBadParam);
            for (i32 i = 0; i < count; ++i) {
                const DSPParameterDesc& parameter = description->parameters[i];
                EXPECT_LE(std::string(parameter.name).size(), 15u);
                // The first two values may lie outside the range and must be accepted but held
                // within it. The default comes last, so the next parameter is tried with the
                // others back at their usual values.
                for (const f32 value : {parameter.min - 1, parameter.max * 2, parameter.defaultValue}) {
                    ASSERT_EQ(effect.setParameter(i, value), ResultOk);
                    const f32 loudest = Loudest(Mix(2000));
                    EXPECT_LT(loudest, 1000);  // and it is a number
                    const f32 now = Get(i);
                    EXPECT_GE(now, parameter.min);
                    EXPECT_LE(now, parameter.max);
                }
                EXPECT_NEAR(Get(i), parameter.defaultValue, 1e-3) << parameter.name;
            }

            // An oscillator makes its own sound, so there is nothing of the source to find in its
            // output.
            if (description->type == DSPTypeOscillator) continue;
            // The pattern differs by frame and by channel, so a delayed or swapped sample shows.
            // Frame 3 of channel 1 is (3 + 1) / 20 = 0.2.
            m_source->m_play = [](u64 frame, i32 channel) { return static_cast<f32>(frame % 7 + channel) / 20; };
            // With no speaker in the mask every channel has to pass bit for bit, which is why
            // these checks allow no tolerance.
            effect.m_speakerMask = 0;
            m_source->m_frame = 0;
            std::vector<f32> mixed = Mix(100);
            for (i32 i = 0; i < 100 * m_channels; ++i)
                ASSERT_EQ(mixed[i], static_cast<f32>(i / m_channels % 7 + i % m_channels) / 20);
            effect.m_speakerMask = 1;
            m_source->m_frame = 0;
            mixed = Mix(100);
            // Bit 0 hands the first channel to the effect. The others are checked at frame 0,
            // where channel i holds i / 20.
            for (i32 i = 1; i < m_channels; ++i)
                ASSERT_EQ(mixed[i], static_cast<f32>(i) / 20);
        }
    }
}

TEST_F(Effect, EchoRepeats) {
    DSPI& echo = Insert(DSPTypeEcho, Click(0, 0.5f));
    EXPECT_EQ(echo.setParameter(0, 10), ResultOk);
    EXPECT_EQ(GetText(0), "10.00");
    EXPECT_EQ(GetText(1), "50.0");
    EXPECT_EQ(GetText(2), "0");
    std::vector<f32> left = MixLeft(1400);
    // 10 ms are 441 frames. The first echo is as loud as the click, and each later one has half
    // the level of the one before: 0.5, 0.25, 0.125.
    EXPECT_EQ(left[0], 0.5f);
    EXPECT_NEAR(left[441], 0.5f, 1e-4);
    EXPECT_NEAR(left[882], 0.25f, 1e-4);
    EXPECT_NEAR(left[1323], 0.125f, 1e-4);
    EXPECT_EQ(left[440], 0);

    echo.setParameter(1, 1);  // no decay: all that follows is added up, and cut off at full level
    m_source->m_play = [](u64 frame, i32) { return frame % 441 ? 0 : 0.75f; };
    m_source->m_frame = 0;
    echo.reset();
    left = MixLeft(1400);
    // At frame 441 the new 0.75 meets an echo of 0.75. Their sum of 1.5 goes back into the line
    // cut to 1, so frame 882 gives 0.75 + 1 = 1.75.
    EXPECT_NEAR(left[441], 1.5f, 1e-4);
    EXPECT_NEAR(left[882], 1.75f, 1e-4);

    echo.m_speakerMask = 0;
    Mix(10);
    echo.m_speakerMask = 3;  // a channel comes back without its old echoes
    m_source->m_play = [](u64, i32) { return 0.0f; };
    EXPECT_EQ(Loudest(Mix(1000)), 0);

    echo.setParameter(2, 1);  // room for one channel: two pass
    m_source->m_play = Click(0, 0.5f);
    m_source->m_frame = 0;
    // The stereo signal has more channels than the echo now has room for, so it passes without a
    // repeat where one stood before.
    EXPECT_EQ(MixLeft(1000)[441], 0);
}

TEST_F(Effect, ItEchoKeepsLeftAndRightApart) {
    DSPI& echo = Insert(DSPTypeItEcho, Click());
    echo.setParameter(2, 1);
    echo.setParameter(3, 2);
    echo.setParameter(4, 0.7f);
    EXPECT_EQ(GetText(4), "on");
    EXPECT_EQ(Get(1), 50);
    // 1 ms is 44 frames and 2 ms are 88. The click comes out at half level, then once on the left
    // at 44 and once on the right at 88. Half of the left echo is fed back, so 0.25 follows at 88.
    const std::vector<f32> mixed = Mix(200);
    EXPECT_FLOAT_EQ(mixed[0], 0.5f);
    EXPECT_FLOAT_EQ(mixed[44 * 2], 0.5f);
    EXPECT_FLOAT_EQ(mixed[88 * 2], 0.25f);
    EXPECT_FLOAT_EQ(mixed[88 * 2 + 1], 0.5f);
    EXPECT_FLOAT_EQ(mixed[44 * 2 + 1], 0);
}

TEST_F(Effect, FiltersLetThroughWhatTheyShould) {
    // The gain of two equal one-pole filters in a row. The norm is the squared magnitude, so it
    // already stands for both. At 0 Hz it is a / a = 1.
    const auto twoPoles = [](f64 hz) {  // at a cutoff of 1000
        const f64 a = 1 / (1 + 44100 / (2 * PI * 1000));
        return static_cast<f32>(std::norm(a / (1.0 - (1 - a) * std::polar(1.0, -2 * PI * hz / 44100))));
    };
    struct Case {
        i32 type;
        // The loop below takes as many settings as the effect has parameters, so a listed effect
        // may have three at most. Those left out are 0.
        f32 settings[3];
        f32 hz, gain;
    };
    // Far from the cutoff the gains follow the slope: a highpass of 12 dB an octave, three octaves
    // below 1000 Hz, leaves 36 dB less, or 1 / 64. The equalizer's gain at its centre is the
    // square of the setting: 2 gives 4, and 0.5 gives 0.25.
    const Case cases[] = {
        {DSPTypeLowpass, {1000, 1}, 100, 1},
        {DSPTypeLowpass, {1000, 1}, 1000, std::sqrt(0.5f)},
        {DSPTypeLowpass, {1000, 1}, 4000, 0.0037f},  // 24 dB an octave
        {DSPTypeLowpass, {1000, 2}, 1000, 4 * std::sqrt(0.5f)},
        {DSPTypeHighpass, {1000, 1}, 8000, 1},
        {DSPTypeHighpass, {1000, 1}, 1000, 1},
        {DSPTypeHighpass, {1000, 4}, 1000, 4},
        {DSPTypeHighpass, {1000, 1}, 125, 1 / 64.0f},
        {DSPTypeHighpass, {1, 1}, 125, 1},  // off
        {DSPTypeHighpass, {22000, 1}, 8000, 0},
        {DSPTypeItLowpass, {1000, 1}, 50, 1},
        {DSPTypeItLowpass, {1000, 1}, 10000, 0.0103f},
        {DSPTypeLowpassSimple, {1000}, 1000, twoPoles(1000)},
        {DSPTypeLowpassSimple, {1000}, 8000, twoPoles(8000)},
        {DSPTypeLowpassSimple, {22000}, 20000, 1},
        {DSPTypeParamEq, {1000, 1, 2}, 1000, 4},
        {DSPTypeParamEq, {1000, 1, 0.5f}, 1000, 0.25f},
        {DSPTypeParamEq, {1000, 1, 3}, 20, 1},
        {DSPTypeParamEq, {1000, 1, 1}, 1000, 1},
    };
    for (const Case& c : cases) {
        // The source plays at 0.1, so even a gain of 4 stays below full level. The factor of 10
        // further down turns the peak back into a gain.
        DSPI& effect = Insert(c.type, Sine(c.hz, 0.1f));
        const u32 count = static_cast<u32>(effect.getDescription().parameters.size());
        for (u32 i = 0; i < count; ++i)
            effect.setParameter(static_cast<i32>(i), c.settings[i]);
        // The filter's start has to die away first. The 4410 frames measured then hold two whole
        // waves even at 20 Hz.
        Mix(30000);
        const f32 gain = Loudest(MixLeft(4410)) * 10;
        EXPECT_NEAR(gain, c.gain, 0.002 + 0.02 * c.gain)
            << effect.getDescription().name << " " << c.settings[0] << " " << c.hz;
    }
}

TEST_F(Effect, ChorusAndFlangeDelay) {
    DSPI& chorus = Insert(DSPTypeChorus, Sine(440, 0.5f));
    // With the three taps silent and the dry level at 1, the input has to come out unchanged.
    for (const i32 i : {1, 2, 3})
        chorus.setParameter(i, 0);
    chorus.setParameter(0, 1);
    const std::vector<f32> dry = MixLeft(100);
    for (i32 i = 0; i < 100; ++i)
        ASSERT_NEAR(dry[i], Sine(440, 0.5f)(i, 0), 1e-4);

    // At a standstill each tap stays where it is. The middle one is at the end of its swing, a whole line late.
    chorus.setParameter(0, 0);
    chorus.setParameter(2, 1);
    chorus.setParameter(5, 0);
    chorus.setParameter(6, 0.5f);
    chorus.setParameter(4, 10);  // a line of 882 frames
    m_source->m_play = Click(10, 0.5f);
    m_source->m_frame = 0;
    std::vector<f32> left = MixLeft(1000);
    // 882 frames are 20 ms, twice the 10 ms set, so the click of frame 10 peaks at frame 892.
    EXPECT_EQ(std::max_element(left.begin(), left.end()) - left.begin(), 10 + 882);
    EXPECT_NEAR(left[892], 0.5f, 0.01);

    DSPI& flange = Insert(DSPTypeFlange, Click(10));
    flange.setParameter(2, 0.01f);  // the shortest line, of 4 frames
    flange.setParameter(3, 0);
    left = MixLeft(100);
    // The dry share is 0.45 and the delayed one 0.55, which comes 4 frames later, at 14.
    EXPECT_FLOAT_EQ(left[10], 0.45f);
    EXPECT_NEAR(left[14], 0.55f, 0.02);
    EXPECT_EQ(GetText(0), "45.0");

    // A wave of 3000 Hz lasts 14.7 frames, so each piece of 15 holds a whole one. 200 pieces are
    // 3000 frames, more than the 2205 of one sweep at 20 Hz. In step the shares add up to 0.5, and
    // against each other they leave about 0.05, so both bounds are reached on the way.
    Insert(DSPTypeFlange, Sine(3000, 0.5f)).setParameter(3, 20);
    std::vector<f32> loudness;  // of one wave after the other
    for (i32 i = 0; i < 200; ++i)
        loudness.push_back(Loudest(MixLeft(15)));
    EXPECT_GT(Loudest(loudness), 0.48f);
    EXPECT_LT(*std::min_element(loudness.begin(), loudness.end()), 0.3f);
}

TEST_F(Effect, PitchShifterChangesThePitchAlone) {
    DSPI& shifter = Insert(DSPTypePitchShifter, Sine(1000, 0.25f));
    // Sizes go up to the next power of two and stay within 256 and 4096. The last pair leaves 1024
    // set for the rest of the test.
    for (const auto& [asked, got] : {std::pair{300, 512}, {100, 256}, {5000, 4096}, {1024, 1024}}) {
        shifter.setParameter(1, static_cast<f32>(asked));
        EXPECT_EQ(Get(1), got);
    }
    shifter.setParameter(2, 8);
    EXPECT_EQ(GetText(2), "4");
    const std::vector<f32> first = MixLeft(2048);
    // With 1024 frames in 4 overlapping steps, sound needs 1024 - 1024 / 4 = 768 frames to come
    // through.
    EXPECT_LT(Loudest({first.begin(), first.begin() + 768}), 0.005f);  // that late
    EXPECT_GT(Loudest({first.begin() + 768, first.begin() + 1100}), 0.01f);
    for (const f32 pitch : {0.5f, 1.0f, 1.5f, 2.0f}) {
        shifter.setParameter(0, pitch);
        // Eight windows pass, so that nothing of the former pitch is left in the second that is
        // counted.
        Mix(8192);
        const std::vector<f32> left = MixLeft(44100);
        EXPECT_NEAR(CountCrossings(left), 1000 * pitch, 5) << pitch;
        EXPECT_NEAR(Loudest(left), 0.35f, 0.12) << pitch;
    }
    m_source->m_play = [](u64, i32) { return 0.0f; };
    EXPECT_EQ(Loudest(Mix(256)), 0);  // at once
}

TEST_F(Effect, CompressorHoldsTheThreshold) {
    DSPI& compressor = Insert(DSPTypeCompressor, Sine(1000, 0.5f));
    compressor.setParameter(3, 6);
    Mix(44100);
    // The threshold has not been lowered yet, so only the gain acts: 6 dB is a factor of 10^(6 /
    // 20) = 1.9953.
    EXPECT_NEAR(Loudest(MixLeft(1000)), 0.5f * 1.9953f, 0.01);
    compressor.setParameter(3, 0);
    compressor.setParameter(0, -12);
    Mix(44100);
    // The sine of 0.5 is above the threshold and is held at 10^(-12 / 20) = 0.2512. The next one,
    // of 0.1, is at -20 dB and passes as it is.
    EXPECT_NEAR(Loudest(MixLeft(1000)), 0.2512f, 0.01);
    m_source->m_play = Sine(1000, 0.1f);
    Mix(44100);
    EXPECT_NEAR(Loudest(MixLeft(1000)), 0.1f, 0.001);
}

TEST_F(Effect, NormalizerRaisesWhatIsQuiet) {
    DSPI& normalizer = Insert(DSPTypeNormalize, Sine(1000, 0.01f));
    normalizer.setParameter(0, 100);
    Mix(44100);
    // The gain stops at ten, so 0.01 becomes 0.1. A sine of 0.5 needs only a gain of two to reach
    // full level.
    EXPECT_NEAR(Loudest(MixLeft(1000)), 0.1f, 0.002);  // as far as the lowest volume allows
    m_source->m_play = Sine(1000, 0.5f);
    Mix(44100);
    EXPECT_NEAR(Loudest(MixLeft(1000)), 1, 0.01);
    // With no lowest volume the other limit takes over: 20 * 0.01 = 0.2.
    normalizer.setParameter(1, 0);
    m_source->m_play = Sine(1000, 0.01f);
    Mix(44100);
    EXPECT_NEAR(Loudest(MixLeft(1000)), 0.2f, 0.002);  // twenty times at most
}

TEST_F(Effect, DistortionBends) {
    DSPI& distortion = Insert(DSPTypeDistortion, [](u64 frame, i32) { return frame % 2 ? -0.25f : 0.5f; });
    // The count is odd on purpose for what follows: the next mix starts at frame 13, so its index
    // 1 is an even frame, holding 0.5. The last mix starts at frame 15, which holds -0.25 and is
    // driven to -1.
    std::vector<f32> left = MixLeft(13);
    EXPECT_FLOAT_EQ(left[12], 0.75f);
    EXPECT_FLOAT_EQ(left[11], -0.5f);
    distortion.setParameter(0, 0);
    EXPECT_FLOAT_EQ(MixLeft(2)[1], 0.5f);
    distortion.setParameter(0, 1);
    EXPECT_NEAR(MixLeft(2)[0], -1, 1e-3);
}

TEST_F(Effect, OscillatorMakesItsWaves) {
    DSPI* oscillator = nullptr;
    ASSERT_EQ(m_graph.createByType(DSPTypeOscillator, &oscillator), ResultOk);
    oscillator->setActive(true);
    Join(*m_graph.getTargetUnit(), *oscillator);
    // Kept here so that GetText can reach it and TakeOut releases it in the end. There is no
    // source in this test.
    m_effect = oscillator;
    struct Case {
        const char* name;
        u32 crossings;
        f32 least, most;
    };
    // 441 Hz gives one upward crossing a wave for the sine and the saws. Noise goes from below
    // zero to above it in a quarter of all steps, 44100 / 4 = 11025, and being random it gets a
    // wider margin.
    const Case cases[] = {{"sine", 441, -1, 1},     {"square", 220, -1, 1},   {"saw up", 441, -1, 1},
                          {"saw down", 441, -1, 1}, {"triangle", 218, -1, 1}, {"noise", 11025, -1, 1}};
    for (i32 i = 5; i >= 0; --i) {  // each starts anew, wherever the last one was
        oscillator->setParameter(0, static_cast<f32>(i));
        oscillator->setParameter(1, 441);
        EXPECT_EQ(GetText(0), cases[i].name);
        // Leaves the change of wave out of what is measured.
        Mix(100);
        std::vector<f32> left = MixLeft(44100);
        for (f32& x : left)
            x /= std::sqrt(0.5f);  // one channel on two speakers
        EXPECT_NEAR(*std::min_element(left.begin(), left.end()), cases[i].least, 0.02) << cases[i].name;
        EXPECT_NEAR(*std::max_element(left.begin(), left.end()), cases[i].most, 0.02) << cases[i].name;
        // Played backwards, the falling saw rises slowly like the other one, so both are counted
        // on the same shape.
        const u32 crossings = i == 3 ? CountCrossings({left.rbegin(), left.rend()}) : CountCrossings(left);
        EXPECT_NEAR(crossings, cases[i].crossings, i == 5 ? 300 : 1) << cases[i].name;
    }
}

TEST_F(Effect, ReverbRingsAndFreezes) {
    DSPI& reverb = Insert(DSPTypeReverb, Click());
    EXPECT_NEAR(Get(2), 0.33f, 1e-6);
    std::vector<f32> mixed = Mix(2000);
    EXPECT_FLOAT_EQ(mixed[0], 1.32f);
    EXPECT_EQ(mixed[1115 * 2], 0);
    // The click enters on both channels, scaled by 0.015, and the wet level of 0.33 counts three
    // times, hence 0.99. The right side's comb is 23 frames longer, so the same value comes at
    // 1139.
    EXPECT_FLOAT_EQ(mixed[1116 * 2], 2 * 0.015f * 0.99f);  // the shortest comb, through four all-passes
    EXPECT_EQ(mixed[1138 * 2 + 1], 0);
    EXPECT_FLOAT_EQ(mixed[1139 * 2 + 1], 2 * 0.015f * 0.99f);
    reverb.setParameter(5, 0.7f);
    EXPECT_EQ(GetText(5), "FREEZE");
    Mix(44100);
    const f32 held = Loudest(MixLeft(8192));
    Mix(44100 * 10);
    // While frozen the tail keeps its strength, but each stretch has other peaks, so after ten
    // seconds they may differ by half.
    EXPECT_NEAR(Loudest(MixLeft(8192)), held, held * 0.5);
    reverb.setParameter(5, 0.2f);
    EXPECT_EQ(GetText(5), "NORMAL");
    Mix(44100 * 5);
    // Back to normal the tail dies away, to less than a hundredth, or 40 dB down, within five
    // seconds.
    EXPECT_LT(Loudest(MixLeft(8192)), held / 100);
}

TEST_F(Effect, EnvironmentRingsForItsDecayTime) {
    std::mt19937 random(3);
    std::uniform_real_distribution<f32> level(-1, 1);
    const auto noise = [&](u64, i32) { return level(random); };
    const auto silence = [](u64, i32) { return 0.0f; };
    // Adds up squares over a stretch, which is steadier for a noisy tail than its highest peak.
    const auto energy = [&](u32 frames) {
        f64 sum = 0;
        for (const f32 x : MixLeft(frames))
            sum += f64{x} * x;
        return sum;
    };
    DSPI& reverb = Insert(DSPTypeSfxReverb, noise);
    EXPECT_EQ(GetText(1), "-10000");
    Mix(8192);
    m_source->m_play = silence;
    Mix(512);
    EXPECT_LT(Loudest(MixLeft(8192)), 1e-3);  // by default there is hardly a room

    reverb.setParameter(1, 0);
    EXPECT_EQ(Get(1), -10000);  // until a block has been mixed with it
    reverb.setParameter(5, 1);  // high notes ring as long as low ones
    for (const f32 seconds : {1.0f, 3.0f}) {
        reverb.setParameter(4, seconds);
        m_source->m_play = noise;
        Mix(44100);
        EXPECT_EQ(Get(1), 0);
        m_source->m_play = silence;
        // Skips the first 0.2 seconds of silence, so that only the even decay is measured.
        Mix(8820);
        const f64 before = energy(8820);
        // The first measurement itself took 8820 frames. Taking them off puts the starts of the
        // two stretches exactly half the decay time apart: for one second, 8820 + 13230 = 22050
        // frames.
        Mix(static_cast<u32>(44100 * seconds / 2) - 8820);
        const f64 fall = 10 * std::log10(energy(8820) / before);
        EXPECT_NEAR(fall, -30, 4) << seconds;  // half of 60 dB in half of the time
    }

    reverb.m_speakerMask = 0;  // a moment of silence ends it
    Mix(256);
    reverb.m_speakerMask = 3;
    // The tail has to be gone once the speakers are handed back, although its decay time is still
    // three seconds.
    EXPECT_EQ(Loudest(Mix(8192)), 0);
    reverb.setParameter(0, -10000);
    m_source->m_play = [](u64, i32) { return 1.0f; };
    // -10000 hundredths of a decibel are -100 dB, or 10^-5, which is what remains of a direct
    // sound of 1. The first frame is used, before any reverb of the new sound can arrive.
    EXPECT_NEAR(MixLeft(1)[0], 1e-5, 1e-6);
}
