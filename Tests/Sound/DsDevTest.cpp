#include <algorithm>
#include <cstring>

#include "Platform/DsoundDouble.h"
#include "Sound/SndDeviceInternal.h"
#include "SoundStage.h"

// The device by itself, and with the engine above it.

namespace {

constexpr SndWaveFormat FORMAT{1, 1, 1000, 2000, 2, 16, 0};

class DsDev : public testing::Test {
protected:
    DsDev() { SndSetWindow(reinterpret_cast<PlatWindow*>(this)); }
    ~DsDev() override {
        m_device->ClearDeviceLost();
        m_device->Shutdown();
        SndSetWindow(nullptr);
        SndSetHardware3d(false);
    }
    static CDsoundDouble::Buffer* Get(SndDeviceSound* sound) {
        return static_cast<CDsoundDouble::Buffer*>(reinterpret_cast<IPlatDsoundBuffer*>(sound));
    }
    SndDeviceSound* Create(u32 flags) { return m_device->CreateSound(flags, FORMAT, sizeof m_samples, m_samples); }

    CDsoundDouble m_card;
    ISndDevice* const m_device = SndGetDsDevice();
    i16 m_samples[500] = {1, 2, 3};
};

}  // namespace

TEST_F(DsDev, NeedsALibraryAndAWindow) {
    PlatDsoundSet(nullptr);
    EXPECT_FALSE(m_device->Init());
    PlatDsoundSet(&m_card);
    SndSetWindow(nullptr);
    EXPECT_FALSE(m_device->Init());
}

TEST_F(DsDev, PlaysSoundsAtTheirPlaces) {
    m_card.m_takesNewDesc = false;  // an old driver
    ASSERT_TRUE(m_device->Init());
    EXPECT_EQ(m_device->GetSpeakerMode(), u32{SND_SPEAKER_5_1});
    EXPECT_EQ(m_device->Get3dChannelCount(), 0u);
    m_device->Set3dSettings(1.5f, 0.3f, 40, 480);
    SndDeviceSound* sound = Create(SND_FLAG_3D | SND_FLAG_PITCH);
    SndPlayInfo info;
    info.flags = SND_FLAG_3D | SND_FLAG_PITCH;
    info.pitch = 2;
    info.effVolume = -12'000;
    info.position = {1, 2, 3};
    m_device->PlaySound(info, FORMAT, sound);
    const CDsoundDouble::Buffer* buffer = Get(sound);
    EXPECT_EQ(buffer->desc.size, PLAT_DSOUND_OLD_DESC_BYTES);
    EXPECT_FALSE(std::memcmp(buffer->bytes.data(), m_samples, sizeof m_samples));
    EXPECT_EQ(buffer->volume, SND_SILENCE);
    EXPECT_EQ(buffer->frequency, 2000u);
    EXPECT_EQ(buffer->place, info.position);
    EXPECT_EQ(buffer->minDistance, 144);
    EXPECT_TRUE(m_device->IsPlaying(sound));
    m_card.Advance(250);  // a second of sound in half the time
    EXPECT_FALSE(m_device->IsPlaying(sound));
    m_device->ReleaseSound(sound);
}

TEST_F(DsDev, RestoresALostBuffer) {
    ASSERT_TRUE(m_device->Init());
    SndDeviceSound* ring = m_device->CreateSound(SND_FLAG_STREAMING, FORMAT, 1000, nullptr);
    Get(ring)->isLost = true;
    SndLock lock;
    ASSERT_TRUE(m_device->LockSound(ring, 900, 300, &lock));
    EXPECT_EQ(lock.first.size(), 100u);
    EXPECT_EQ(lock.second.size(), 200u);
    EXPECT_EQ(lock.second.data(), Get(ring)->bytes.data());
    m_device->UnlockSound(ring, lock, 300);
    m_device->ReleaseSound(ring);
}

TEST_F(DsDev, CopiesSoundsIntoTheCardUntilItIsFull) {
    m_card.m_hardwareBuffers = 30;
    ASSERT_TRUE(m_device->Init());
    EXPECT_EQ(m_device->Get2dChannelCount(), 30u);
    SndDeviceSound* original = Create(0);
    m_device->SetHardwareBufferLimit(1);
    SndSetHardware3d(true);  // few voices: only what has a place gets one
    SndDeviceSound* shared = m_device->DuplicateSound(original);
    EXPECT_FALSE(Get(shared)->desc.flags & PLAT_DSOUND_HARDWARE);
    SndDeviceSound* placed = Create(SND_FLAG_3D);
    SndDeviceSound* first = m_device->DuplicateSound(placed);
    EXPECT_TRUE(Get(first)->desc.flags & PLAT_DSOUND_HARDWARE);
    EXPECT_EQ(Get(first)->bytes, Get(placed)->bytes);
    EXPECT_EQ(m_device->GetHardwareBufferCount(), 1u);
    SndDeviceSound* second = m_device->DuplicateSound(placed);
    EXPECT_FALSE(Get(second)->desc.flags & PLAT_DSOUND_HARDWARE);
    for (SndDeviceSound* sound : {original, shared, placed, first, second})
        m_device->ReleaseSound(sound);
    EXPECT_EQ(m_device->GetHardwareBufferCount(), 0u);
    m_device->SetHardwareBufferLimit(256);
}

TEST_F(DsDev, SendsTheReverbThatTheCardKnows) {
    m_card.m_hardwareBuffers = 30;
    m_card.m_properties = {PLAT_EAX_3_LISTENER, PLAT_EAX_3_SOURCE};
    ASSERT_TRUE(m_device->Init());
    EXPECT_EQ(m_device->GetEaxLevel(), 3u);
    SndEnvironment environment{};
    environment.room = -1234;
    environment.decayTime = 2.5f;
    m_device->SetEnvironment(environment);
    const std::vector<u8>& record = m_card.m_values[{PLAT_EAX_3_LISTENER.data1, PLAT_EAX_ALL}];
    ASSERT_EQ(record.size(), 112u);
    i32 room;
    f32 decayTime;
    std::memcpy(&room, &record[3 * 4], 4);
    std::memcpy(&decayTime, &record[6 * 4], 4);
    EXPECT_EQ(room, -1234);
    EXPECT_EQ(decayTime, 2.5f);
}

TEST_F(DsDev, TellsWhenItsDriverIsGone) {
    ASSERT_TRUE(m_device->Init());
    SndDeviceSound* sound = Create(0);
    EXPECT_FALSE(m_device->IsDeviceLost());
    m_card.m_hasDriver = false;
    EXPECT_FALSE(m_device->IsPlaying(sound));
    EXPECT_TRUE(m_device->IsDeviceLost());
    m_device->ReleaseSound(sound);
}

TEST_F(DsDev, PlaysForTheEngine) {
    CSoundStage stage(SND_DEVICE_DSOUND);
    ASSERT_FALSE(SndIsOff());
    const HSound sound = SndPlay(stage.Write("Tone", MakeLoop()), 1);
    const auto isHeard = [&] {
        return m_card.HasBuffer([](const auto* buffer) { return buffer->isPlaying && buffer->volume == -193; });
    };
    EXPECT_TRUE(stage.WaitFor(isHeard));
    m_card.Advance(600);
    stage.Advance(10);
    EXPECT_FALSE(SndIsPlaying(sound));
    HandleClose(sound);
    m_card.m_hasDriver = false;
    const HSound last = SndPlay(stage.Write("Other", MakeLoop()), 1);
    EXPECT_TRUE(stage.WaitFor(SndIsOff));
    HandleClose(last);
    // The decode thread may complain of the driver before or after that.
    EXPECT_EQ(std::ranges::count(stage.s_log, u"A serious sound error occurred, turning off sound."), 1);
}
