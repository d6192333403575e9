/*
 * Runs the library through its own calls on a DirectSound output and then looks at what reached
 * the doubled card: buffers, listener and property records. The fixture owns the card, the system
 * and the sounds opened. Create only selects the output, while Start also initialises the system,
 * which playing needs. Time on the card moves when a test calls Advance, so positions and endings
 * can be checked exactly.
 */
#include "Mixer/System/SystemInternal.h"
#include "Platform/DsoundDouble.h"

using namespace Smix;

// The whole library on DirectSound, with a card that only keeps what it is told.

namespace {

class MixerDSound : public testing::Test {
protected:
    using Buffer = CDsoundDouble::Buffer;

    MixerDSound() { m_card.m_hardwareBuffers = 20; }
    // Sounds go before the system that opened them. The card is a member, so it outlives this body
    // and is still there while both are released.
    ~MixerDSound() override {
        for (SoundI* sound : m_sounds)
            FreeSound(sound);
        if (m_system) ReleaseSystem(m_system);
    }
    void Create() {
        ASSERT_EQ(CreateSystem(&m_system), ResultOk);
        ASSERT_EQ(SelectOutput(m_system, OutputTypeDirectSound), ResultOk);
    }
    void Start() {  // the mixer's thread sleeps until the next update
        Create();
        ASSERT_EQ(InitSystem(m_system, 8, InitMixFromUpdate, nullptr), ResultOk);
    }
    template <class T>
    SoundI* Open(const std::vector<T>& data, i32 format, u32 mode) {
        // The length is in bytes and comes from T, so the format passed has to match the type of
        // the data. The sound is kept for the destructor, and a test need not free it.
        CreateSoundExInfo info;
        info.length = static_cast<u32>(data.size() * sizeof(T));
        info.channels = 1;
        info.frequency = 22050;
        info.format = format;
        SoundI* sound = nullptr;
        EXPECT_EQ(OpenSound(m_system, data.data(), mode | ModeOpenMemory | ModeOpenRaw, &info, &sound), ResultOk);
        m_sounds.push_back(sound);
        return sound;
    }
    u32 Play(SoundI* sound) {
        u32 channel = 0;
        EXPECT_EQ(StartSound(m_system, CHANNEL_FREE, sound, false, &channel), ResultOk);
        return channel;
    }
    // Gives the first buffer that meets the condition, or null. Once one is found, the callback
    // answers true without testing further buffers.
    template <class F>
    const Buffer* Find(F condition) const {
        const Buffer* found = nullptr;
        m_card.HasBuffer([&](const Buffer* buffer) {
            if (condition(*buffer)) found = buffer;
            return found != nullptr;
        });
        return found;
    }
    // Voices are told apart by size alone, so sounds that play together in a test need different
    // lengths, also different from that of the ring.
    const Buffer* FindVoice(std::size_t bytes) const {
        return Find([=](const Buffer& buffer) { return buffer.isPlaying && buffer.bytes.size() == bytes; });
    }
    bool IsPlaying(u32 channel) {
        // The result of the call is ignored: if it leaves the flag alone, the channel counts as
        // not playing.
        bool isPlaying = false;
        IsChannelPlaying(channel, &isPlaying);
        return isPlaying;
    }

    CDsoundDouble m_card;
    SystemI* m_system = nullptr;
    std::vector<SoundI*> m_sounds;
};

}  // namespace

TEST_F(MixerDSound, TellsWhatTheCardCan) {
    // The system is not initialised here, as drivers can be asked about before that.
    Create();
    i32 drivers = 0, minRate = 0, maxRate = 0, speakers = 0, voices = 0;
    u32 caps = 0;
    char name[32] = {};
    EXPECT_EQ(CountDrivers(m_system, &drivers), ResultOk);
    EXPECT_EQ(drivers, 2);
    EXPECT_EQ(DescribeDriver(m_system, 0, name, sizeof name, nullptr), ResultOk);
    EXPECT_STREQ(name, "Test card");
    m_card.m_properties = {PLAT_EAX_3_LISTENER};
    EXPECT_EQ(QueryDriverCaps(m_system, 0, &caps, &minRate, &maxRate, &speakers), ResultOk);
    EXPECT_EQ(caps, u32{CapsHardware | CapsAllFormats | CapsEax3});
    EXPECT_EQ(speakers, i32{Speaker5Point1});
    EXPECT_EQ(CountHardwareChannels(m_system, nullptr, &voices, nullptr), ResultOk);
    EXPECT_EQ(voices, 20);
    m_card.m_hardwareBuffers = 0;
    m_card.m_version = 8;
    EXPECT_EQ(QueryDriverCaps(m_system, 0, &caps, nullptr, nullptr, nullptr), ResultOk);
    // The EAX 3 listener is still set on the card, yet with version 8 and no hardware buffers it
    // is not reported.
    EXPECT_EQ(caps, 0u);
    PlatDsoundSet(nullptr);
    EXPECT_EQ(CountDrivers(m_system, &drivers), ResultOutputInit);
}

TEST_F(MixerDSound, KeepsARingOfHalfASecondFilled) {
    Start();
    // 24 blocks of 1024 stereo frames with 2 bytes a sample are 98304 bytes. At 48000 Hz these
    // 24576 frames last 0.512 seconds.
    const Buffer* ring = FindVoice(24 * 1024 * 2 * sizeof(i16));
    ASSERT_TRUE(ring);
    EXPECT_EQ(ring->frequency, 48000u);
    Play(Open(std::vector<i16>(22050, 8000), FormatPcm16, ModeSoftware));

    PolledMixer mixer;  // in place of the system's own
    ASSERT_EQ(mixer.start(m_system->getOutput(), 4, true), ResultOk);
    // 50 ms are 2400 frames, which holds two whole blocks of 1024, so a single step has to fill
    // blocks 4 and 5 and no others.
    m_card.Advance(50);  // two blocks; what comes next lies four blocks behind them
    EXPECT_EQ(mixer.mixStep(), ResultOk);
    // A block is 2048 samples, and sample 2000 lies near its end, after any rise at the start of
    // the sound. A constant 8000 shared by two speakers gives about 5657, hence the bound of 5000.
    const auto level = [&](u32 block) { return reinterpret_cast<const i16*>(ring->bytes.data())[block * 2048 + 2000]; };
    EXPECT_EQ(level(3), 0);
    EXPECT_GT(level(4), 5000);
    EXPECT_GT(level(5), 5000);
    EXPECT_EQ(level(6), 0);
    // The mixer uses the system's output, so it stops before the fixture releases the system.
    mixer.stop();
}

TEST_F(MixerDSound, PlaysSoundsOnBuffersOfTheirOwn) {
    Start();
    SoundI* sound = Open(std::vector<i8>(22050, 5), FormatPcm8, ModeHardware);
    const u32 channel = Play(sound);
    const Buffer* voice = FindVoice(22050);
    ASSERT_TRUE(voice);
    // The card takes 8-bit samples around 128, so 5 becomes 133, or 0x85. Locking the sound
    // further down gives the signed 5 back.
    EXPECT_EQ(voice->bytes[100], 0x85);  // without a sign
    EXPECT_FALSE(voice->loops);
    EXPECT_EQ(voice->frequency, 22050u);
    EXPECT_EQ(voice->volume, 0);
    SetChannelVolume(channel, 0.1f);
    // DirectSound counts in hundredths of a decibel: 20 * log10(0.1) is -20 dB, or -2000.
    EXPECT_NEAR(voice->volume, -2000, 1);
    SetChannelPan(channel, -0.5f);
    // Half way to the left leaves the right side at 0.5, which is -6.02 dB. Fully to one side
    // gives DirectSound's limit of 10000.
    EXPECT_EQ(voice->pan, -602);
    SetChannelPan(channel, 1);
    EXPECT_EQ(voice->pan, 10000);

    void* p1 = nullptr;
    void* p2 = nullptr;
    u32 len1 = 0, len2 = 0, position = 0;
    ASSERT_EQ(LockSoundData(sound, 0, 10, &p1, &p2, &len1, &len2), ResultOk);
    EXPECT_EQ(*static_cast<i8*>(p1), 5);
    EXPECT_EQ(UnlockSoundData(sound, p1, p2, len1, len2), ResultOk);

    m_card.Advance(500);
    GetChannelPosition(channel, &position, UnitMs);
    EXPECT_EQ(position, 500u);
    PauseChannel(channel, true);
    m_card.Advance(5000);
    EXPECT_TRUE(IsPlaying(channel));
    PauseChannel(channel, false);
    // The sound lasts 1000 ms. The 5000 ms spent paused do not count, so 500 + 501 ms just pass
    // its end.
    m_card.Advance(501);
    EXPECT_FALSE(IsPlaying(channel));

    const u32 loop = Play(Open(std::vector<i8>(1000), FormatPcm8, ModeHardware | ModeLoopNormal));
    ASSERT_TRUE(FindVoice(1000));
    EXPECT_TRUE(FindVoice(1000)->loops);
    SetChannelLoopCount(loop, 0);
    EXPECT_FALSE(FindVoice(1000)->loops);
}

TEST_F(MixerDSound, PlacesSoundsAndTheirReverb) {
    m_card.m_properties = {PLAT_EAX_2_LISTENER, PLAT_EAX_2_SOURCE};
    Start();
    const Coord3f at{1, 2, 3}, ahead{1, 0, 0}, up{0, 1, 0};
    PlaceListener(m_system, 0, &at, nullptr, &ahead, &up);
    // 500 samples of 16 bits make the 1000 bytes by which the voice is found below.
    const u32 handle = Play(Open(std::vector<i16>(500), FormatPcm16, ModeHardware | Mode3D | ModeLoopNormal));
    SetChannel3DMinMaxDistance(handle, 7, 70);
    const Coord3f place{10, 20, 30};
    SetChannel3DAttributes(handle, &place, nullptr);
    UpdateSystem(m_system);
    const Buffer* voice = FindVoice(1000);
    ASSERT_TRUE(voice);
    EXPECT_EQ(voice->place, place);
    EXPECT_EQ(voice->minDistance, 7);
    EXPECT_EQ(m_card.m_listener, at);
    EXPECT_EQ(m_card.m_front, ahead);

    // The card fades it only as it can.
    ChannelI* channel = nullptr;
    ASSERT_EQ(m_system->findChannel(handle, &channel), ResultOk);
    const Coord3f away{1, 2, 41.5f};
    SetChannel3DAttributes(handle, &away, nullptr);
    EXPECT_EQ(channel->setMode(ModeLinearRolloff), ResultOk);
    // The sound is 38.5 from the listener, and with distances of 7 and 70 the linear level is (70
    // - 38.5) / 63 = 0.5, or -602. The library sets that volume itself and puts the voice one unit
    // away in the same direction, inside the minimum distance, so that the card does not fade it a
    // second time.
    EXPECT_EQ(voice->place, (Coord3f{1, 2, 4}));
    EXPECT_NEAR(voice->volume, -602, 1);

    // Reads one 4-byte value from the record last written whole to a property set. A record that
    // is too short gives 0, which none of the checks expects.
    const auto read = [&](const PlatGuid& set, u32 index) {
        i32 value = 0;
        const std::vector<u8>& record = m_card.m_values[{set.data1, PLAT_EAX_ALL}];
        if (record.size() >= (index + 1) * 4) std::memcpy(&value, &record[index * 4], 4);
        return value;
    };
    ReverbProperties room;
    room.room = -300;
    room.roomHf = -400;
    EXPECT_EQ(m_system->setReverbProperties(room), ResultOk);
    // All reverb values travel as one record of 56 bytes, those of a source as one of 52.
    EXPECT_EQ(m_card.m_values[std::pair(PLAT_EAX_2_LISTENER.data1, u32{PLAT_EAX_ALL})].size(), 56u);
    EXPECT_EQ(read(PLAT_EAX_2_LISTENER, 1), -400);
    channel->set3DOcclusion(0, 0.5f);
    EXPECT_EQ(m_card.m_values[std::pair(PLAT_EAX_2_SOURCE.data1, u32{PLAT_EAX_ALL})].size(), 52u);
    // The second occlusion value, 0.5, arrives at index 2 as 20 * log10(0.5), in hundredths of a
    // decibel.
    EXPECT_EQ(read(PLAT_EAX_2_SOURCE, 2), -602);
}
