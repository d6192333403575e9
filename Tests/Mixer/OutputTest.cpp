#include <gtest/gtest.h>

#include <filesystem>

#include "Mixer/File/CodecInternal.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatSoundDevices.h"
#include "Platform/PlatStore.h"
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

// Waits for the mixer's thread.
template <class F>
bool WaitFor(F isDone) {
    for (const u32 start = PlatTimeMs(); !isDone(); PlatSleep(1))
        if (PlatTimeMs() - start > 10'000) return false;
    return true;
}

// ---- Cards whose clock the test moves ----

struct WaveCard final : IPlatWave, IPlatWaveOut {
    std::vector<std::string> GetDevices() override { return {"Old card"}; }
    EPlatWaveResult Open(u32, const PlatSoundFormat& format, IPlatWaveOut** out) override {
        *out = this;
        return format.channels == 2 && format.bitsPerSample == 16 ? PLAT_WAVE_OK : PLAT_WAVE_BAD_FORMAT;
    }
    EPlatWaveResult Prepare(std::span<u8> data) override { return ring = data, PLAT_WAVE_OK; }
    EPlatWaveResult Write() override { return PLAT_WAVE_OK; }
    void Reset() override {}
    u32 GetPosition() override { return played; }
    void Close() override {}
    std::span<u8> ring;
    std::atomic<u32> played = 0;  // bytes
};

struct WasapiCard final : IPlatWasapi, IPlatWasapiClient {
    std::vector<PlatWasapiEndpoint> GetEndpoints() override {
        const PlatWasapiEndpoint speakers{"Speakers", "Card",
                                          "{0.0.0.00000000}.{12345678-1234-1234-1234-123456789ABC}"};
        return {speakers, {"Headphones", "Card", ""}, speakers};
    }
    IPlatWasapiClient* Open(const PlatWasapiEndpoint&) override { return this; }
    PlatSoundFormat GetMixFormat() override { return {2, 44100, 32, true}; }
    EPlatWasapiResult IsSupported(bool, const PlatSoundFormat& format) override {
        return format.samplesPerSecond == 44100 ? PLAT_WASAPI_OK : PLAT_WASAPI_CLOSEST_MATCH;
    }
    u64 GetPeriod(bool) override { return 100'000; }
    EPlatWasapiResult Initialise(bool, u64 duration, u64, const PlatSoundFormat& format) override {
        frames = static_cast<u32>(duration * format.samplesPerSecond / 10'000'000 + 1);
        buffer.resize(frames * 2);
        return PLAT_WASAPI_OK;
    }
    u32 GetBufferFrames() override { return frames; }
    bool GetPadding(u32* padding) override { return *padding = written - played, true; }
    bool GetClock(u64* position, u64* frequency) override { return *position = played, *frequency = 44100, true; }
    u8* GetBuffer(u32) override { return reinterpret_cast<u8*>(buffer.data()); }
    bool ReleaseBuffer(u32 count) override { return last = buffer[1], written += count, true; }
    bool Start() override { return true; }
    bool Stop() override { return true; }
    void Close() override {}
    std::vector<i16> buffer;
    u32 frames = 0;
    std::atomic<u32> written = 0, played = 0;
    std::atomic<i16> last = 0;
};

struct AsioCard final : IPlatAsio, IPlatAsioDriver {
    bool Exists(const char16_t* clsid) override { return !StrCmp(clsid, u"{card}"); }
    IPlatAsioDriver* Open(const char16_t*) override { return this; }
    bool Init(void*) override { return true; }
    bool GetFormat(u32* outputs, u32* bufferFrames, f64* rate) override {
        return *outputs = 3, *bufferFrames = 64, *rate = 48000, true;
    }
    PlatAsioChannel GetChannel(u32 output) override {
        return {"Out", output == 0 ? 4u : 16u, {halves[output][0], halves[output][1]}};
    }
    bool CreateBuffers(std::span<PlatAsioChannel>, void (*proc)(void*, u32), void* argument) override {
        return fill = proc, context = argument, true;
    }
    bool Start() override { return true; }
    bool Stop() override { return true; }
    bool OutputReady() override { return ++ready, true; }
    void Close() override {}
    f64 halves[3][2][64] = {};
    void (*fill)(void*, u32) = nullptr;
    void* context = nullptr;
    u32 ready = 0;
};

}  // namespace

TEST(MixerOutput, FillsTheRingOfWinMM) {
    WaveCard card;
    PlatWaveSet(&card);
    {
        const Playing playing(OutputTypeWinMM);
        DriverCaps caps;
        EXPECT_EQ(playing.output->getDriverCaps(0, &caps), ResultOk);
        EXPECT_EQ(caps.caps, 0x10u);
        constexpr u32 BLOCK_BYTES = 512 * 4;
        EXPECT_EQ(card.ring.size(), 4 * BLOCK_BYTES);
        card.played = 6 * BLOCK_BYTES;  // two blocks beyond the first round
        EXPECT_TRUE(WaitFor([&] { return playing.graph.getClock() >= 2 * 512; }));
        EXPECT_NEAR(reinterpret_cast<i16*>(card.ring.data())[1000], 16384, 1);
        EXPECT_EQ(card.ring[2 * BLOCK_BYTES], 0);
    }
    PlatWaveSet(nullptr);
}

TEST(MixerOutput, KeepsTheQueueOfWasapiFull) {
    WasapiCard card;
    PlatWasapiSet(&card);
    {
        const Playing playing(OutputTypeWasapi);
        EXPECT_EQ(playing.setup.format.rate, 44100);  // the card's own
        i32 drivers = 0;
        EXPECT_EQ(playing.output->getNumDrivers(&drivers), ResultOk);
        EXPECT_EQ(drivers, 2);
        Guid id;
        char name[32];
        EXPECT_EQ(playing.output->getDriverInfo(0, name, sizeof name, &id), ResultOk);
        EXPECT_STREQ(name, "Speakers (Card)");
        EXPECT_EQ(id.data1, 0x12345678u);

        const u32 before = card.written;
        card.played = 512;
        EXPECT_TRUE(WaitFor([&] { return card.written >= before + 512; }));
        EXPECT_NEAR(card.last, 16384, 1);
        card.played = card.written.load();  // it ran dry
        const u32 dry = card.written;
        card.played = dry;
        EXPECT_TRUE(WaitFor([&] { return card.written > dry; }));
    }
    PlatWasapiSet(nullptr);
}

TEST(MixerOutput, FillsTheHalvesThatAsioAsksFor) {
    namespace fs = std::filesystem;
    const fs::path folder = testing::TempDir() + "AsioRegistry";
    fs::remove_all(folder);
    fs::create_directories(folder);
    PlatRegSetFolder(PlatPathFromNative(folder.native()).c_str());
    PlatRegKey* const root = PlatRegRoot(PLAT_REG_USER);
    for (const auto& [key, clsid] :
         {std::pair{u"software\\asio\\Fast card", u"{card}"}, {u"software\\asio\\Gone", u"{gone}"}}) {
        PlatRegKey* const driver = PlatRegCreate(root, key);
        EXPECT_TRUE(PlatRegWriteText(driver, u"clsid", clsid));
        PlatRegClose(driver);
    }
    fs::rename(folder / "registry.txt", folder / "machine-registry.txt");  // which only an installer writes

    AsioCard card;
    PlatAsioSet(&card);
    {
        const Playing playing(OutputTypeAsio);
        i32 drivers = 0;
        EXPECT_EQ(playing.output->getNumDrivers(&drivers), ResultOk);
        EXPECT_EQ(drivers, 1);
        char name[8];
        EXPECT_EQ(playing.output->getDriverInfo(0, name, sizeof name, nullptr), ResultOk);
        EXPECT_STREQ(name, "Fast...");
        card.fill(card.context, 0);
        card.fill(card.context, 1);
        EXPECT_EQ(card.halves[0][1][63], 0.5);                            // doubles
        EXPECT_EQ(reinterpret_cast<i16*>(card.halves[1][1])[63], 16384);  // 16 bits
        EXPECT_EQ(card.halves[2][1][0], 0);                               // the mix has two channels
        EXPECT_EQ(card.ready, 3u);
    }
    PlatAsioSet(nullptr);
    PlatRegSetFolder(nullptr);
}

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
