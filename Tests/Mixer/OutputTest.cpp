#include <gtest/gtest.h>

#include <fstream>

#include "Mixer/File/CodecInternal.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatAudio.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

using namespace Smix;

namespace {

class Steady : public DSPFilter {  // the same level for ever
    bool hasProcess() const override { return true; }
    void process(const f32*, f32* out, u32 frames, i32, i32 channels) override {
        std::fill_n(out, frames * channels, 0.5f);
    }
};
constexpr DSPDescription STEADY{
    .name = "Steady", .channels = 2, .make = []() -> std::unique_ptr<DSPI> { return std::make_unique<Steady>(); }};

struct Playing {
    std::unique_ptr<Output> output;
    DSPGraph graph;
    OutputSetup setup;
    PolledMixer mixer;

    explicit Playing(i32 type, void* extra = nullptr) {
        for (const OutputDescription& description : getOutputs())
            if (description.type == type) output = description.make();
        output->m_graph = &graph;
        setup.extraDriverData = extra;
        setup.format.blockLength = 512;
        EXPECT_EQ(output->init(&setup), ResultOk);
        EXPECT_EQ(graph.init(setup.format, 16), ResultOk);
        DSPI* unit = nullptr;
        EXPECT_EQ(graph.create(STEADY, &unit), ResultOk);
        unit->setActive(true);
        EXPECT_EQ(graph.getTargetUnit()->addInputQueued(unit), ResultOk);
        EXPECT_EQ(output->start(), ResultOk);
        const bool isPolled = output->isPolled();
        EXPECT_EQ(isPolled ? mixer.start(output.get(), setup.blockCount, false) : ResultOk, ResultOk);
    }
    ~Playing() {
        mixer.stop();
        output->stop();
        output->close();
        graph.close();
    }
};

}  // namespace

TEST(MixerOutput, KeepsTimeWithoutADevice) {
    const Playing playing(OutputTypeNoSound);
    const u32 start = PlatTimeMs();
    while (playing.graph.getClock() < 9600 && PlatTimeMs() - start < 10'000)
        PlatSleep(5);
    EXPECT_GE(playing.graph.getClock(), 9600u);
    EXPECT_GT(PlatTimeMs() - start, 150u);  // of the 200 that it plays; it may begin within a block
}

TEST(MixerOutput, WritesAFileThatItsOwnCodecReads) {
    const std::string path = testing::TempDir() + "mix.wav";
    std::string name = path;
    {
        const Playing playing(OutputTypeWavWriterNrt, name.data());
        for (u32 i = 0; i < 10; ++i)
            EXPECT_EQ(playing.output->update(), ResultOk);
    }
    const std::unique_ptr<File> file = createDiskFile();
    ASSERT_EQ(file->open(path.c_str(), 0, false, nullptr), ResultOk);
    EXPECT_EQ(file->getSize(), 68 + 10 * 512 * 4u);
    for (const auto make : getCodecs()) {
        const std::unique_ptr<Codec> codec = make();
        if (codec->getType() != CodecTypeWav) continue;
        ASSERT_EQ(codec->open(file.get(), 0, nullptr), ResultOk);
        WaveFormat format;
        EXPECT_EQ(codec->getWaveFormat(0, &format), ResultOk);
        EXPECT_EQ(format.frequency, 48000);
        EXPECT_EQ(format.lengthPcm, 5120u);
        EXPECT_EQ(codec->setPosition(0, 5000, UnitPcm), ResultOk);
        i16 samples[2] = {};
        u32 done = 0;
        EXPECT_EQ(codec->read(samples, sizeof samples, &done), ResultOk);
        EXPECT_NEAR(samples[1], 16384, 1);
    }
}

TEST(MixerOutput, StreamsThroughOpenAL) {
    PlatAudioSetLoopback(44100);
    {
        const Playing playing(OutputTypeOpenAL);
        std::vector<f32> heard(2 * 1024);
        f32 last = 0;
        // Silence comes first, and the player may ask faster than the mixer wakes.
        for (const u32 start = PlatTimeMs(); last < 0.4f && PlatTimeMs() - start < 10'000; PlatSleep(5)) {
            PlatAudioRender(heard);
            last = heard[1000];
        }
        EXPECT_NEAR(last, 0.5f, 0.05f);
    }
    PlatAudioSetLoopback(0);
}
