#include <gtest/gtest.h>

#include <cstring>

#include "Sound/Mp3/Mp3Api.h"
#include "Sound/SndInternal.h"
#include "SoundFile.h"

using Bytes = std::vector<u8>;

static std::vector<i16> Decode(const Bytes& source, SndWaveFormat* format) {
    Mp3Startup();
    const Mp3Handle mp = Mp3Create();
    std::vector<i16> samples;
    if (!Mp3Open(mp.get(), source, format)) return samples;
    u8 frame[MP3_MAX_FRAME_BYTES];
    for (std::span<u8> room; room = frame, Mp3Read(mp.get(), &room) == MP3_FRAME;) {
        const std::size_t bytes = sizeof frame - room.size(), at = samples.size();
        samples.resize(at + bytes / 2);
        std::memcpy(&samples[at], frame, bytes);
    }
    return samples;
}

// Joint stereo of both kinds with all kinds of blocks, the half sample rates of MPEG-2, and the quarter ones of
// MPEG-2.5.
TEST(Mp3, DecodesLikeAnotherDecoder) {
    constexpr struct {
        const char* name;
        u32 rate, channels;
    } FILES[] = {{"Stereo", 44100, 2},
                 {"Mono", 24000, 1},
                 {"Slow", 8000, 2},
                 {"Intensity", 44100, 2},
                 {"IntensityLow", 22050, 2}};
    for (const auto& file : FILES) {
        const Bytes expected = ReadFixture(std::string(file.name) + ".pcm");
        SndWaveFormat format;
        const std::vector<i16> samples = Decode(ReadFixture(std::string(file.name) + ".mp3"), &format);
        EXPECT_EQ(format.samplesPerSecond, file.rate);
        EXPECT_EQ(format.channels, file.channels);
        EXPECT_EQ(format.bytesPerSecond, file.rate * file.channels * 2);
        ASSERT_EQ(samples.size(), expected.size() / 2) << file.name;
        ASSERT_FALSE(samples.empty());
        for (std::size_t i = 0; i < samples.size(); ++i) {
            const i32 sample = static_cast<i16>(expected[2 * i] | expected[2 * i + 1] << 8);
            ASSERT_LE(std::abs(samples[i] - sample), 1) << file.name << " " << i;
        }
    }
}

TEST(Mp3, FindsTheFirstFrameBehindOtherBytes) {
    const Bytes frames = ReadFixture("Mono.mp3");
    SndWaveFormat format;
    const std::vector<i16> samples = Decode(frames, &format);
    Bytes source(4093, 0xFF);  // each of these could begin a header
    source.insert(source.end(), frames.begin(), frames.end());
    EXPECT_EQ(Decode(source, &format), samples);
    source.insert(source.begin(), 0);
    EXPECT_TRUE(Decode(source, &format).empty());
}

TEST(Mp3, RefusesWhatIsNoStream) {
    const Bytes frames = ReadFixture("Mono.mp3");
    const auto withByte = [&](u32 at, u8 value) {
        Bytes changed(frames.begin(), frames.begin() + 60);  // a single frame, cut short
        changed[at] = value;
        return changed;
    };
    const struct {
        const char* what;
        Bytes source;
    } CASES[] = {
        {"nothing", {}},
        {"three bytes", Bytes(frames.begin(), frames.begin() + 3)},
        {"no side information", Bytes(frames.begin(), frames.begin() + 12)},
        {"noise", Bytes(10000, 0x5A)},
        {"layer II", withByte(1, 0xF5)},
        {"a forbidden bit rate", withByte(2, 0xF4)},
        {"a forbidden sample rate", withByte(2, static_cast<u8>(frames[2] | 0x0C))},
    };
    SndWaveFormat format;
    for (const auto& test : CASES)
        EXPECT_TRUE(Decode(test.source, &format).empty()) << test.what;
    EXPECT_EQ(Decode(withByte(0, 0xFF), &format).size(), 576u);  // what it lacks is silence
}

TEST(Mp3, SkipsFramesOfOtherStreams) {
    SndWaveFormat format;
    const Bytes mono = ReadFixture("Mono.mp3"), stereo = ReadFixture("Stereo.mp3");
    Bytes source = mono;
    source.insert(source.end(), stereo.begin(), stereo.end());
    source.insert(source.end(), mono.begin(), mono.end());
    EXPECT_EQ(Decode(source, &format).size(), 2 * Decode(mono, &format).size());
}

TEST(Mp3, LosesAFrameThatHasNoRoomAndStopsWhereDataIsMissing) {
    Mp3Startup();
    const Bytes source = ReadFixture("Stereo.mp3");
    const Mp3Handle mp = Mp3Create();
    ASSERT_TRUE(Mp3Open(mp.get(), source, nullptr));
    u8 frame[MP3_MAX_FRAME_BYTES] = {};
    std::span<u8> room = std::span(frame).first(sizeof frame - 1);
    EXPECT_EQ(Mp3Read(mp.get(), &room), MP3_NO_ROOM);
    EXPECT_EQ(room.size(), sizeof frame - 1);
    room = frame;
    EXPECT_EQ(Mp3Read(mp.get(), &room), MP3_FRAME);
    EXPECT_TRUE(room.empty());

    // The second frame goes back to data of the first.
    u32 second = 4;
    while (source[second] != 0xFF || source[second + 1] != source[1])
        ++second;
    ASSERT_TRUE(Mp3Open(mp.get(), std::span(source).subspan(second), nullptr));
    room = frame;
    EXPECT_EQ(Mp3Read(mp.get(), &room), MP3_END);
}
