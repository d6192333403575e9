#include <algorithm>
#include <atomic>

#include "Base/Lock.h"
#include "Base/Log.h"
#include "Mixer/Smix.h"
#include "Sound/SndReportInternal.h"
#include "Sound/SndUtilityInternal.h"

// Plays through the mixing library. The voices of a sound share the library's sound; each has a channel of its own from
// the moment it plays. Reverb is left to the other devices.

namespace {

constexpr i32 SOFTWARE_CHANNELS = 128;
constexpr u32 BLOCK_FRAMES = 1024;
constexpr i32 SLOW_BLOCKS = 10;  // for drivers that wake late
constexpr f32 METERS_PER_UNIT = 0.0254f;
constexpr u32 MAX_RING_BYTES = 1'411'200;  // 8 seconds of 16-bit stereo at 44,100 Hz
constexpr u32 CAPS_EMULATED = 0x2, CAPS_EAX_2 = 0x100, CAPS_EAX_3 = 0x200, CAPS_EAX_4 = 0x400;

struct Caps {
    u32 caps = 0;
    i32 minRate = 0, maxRate = 0;
    i32 speakerMode = Smix::SpeakerStereo;
    bool operator==(const Caps&) const = default;
};

struct SMixSample {  // shared by the voices of a sound
    std::atomic<u32> users = 1;
    Smix::SoundI* sound = nullptr;
};

struct SMixSound : SndDeviceSound {
    std::atomic<u32> users = 1;
    SMixSample* sample = nullptr;
    u32 channel = 0;  // that it was last played on; 0 until then, and when there was none for it
};

Smix::SystemI* s_system;

class SMixDevice final : public ISndDevice {
public:
    void SetForceStereo(bool on) override { m_isStereoForced = on; }
    void SetEaxLimit(u32 level) override { m_eaxLimit = level; }
    bool Init() override {
        const CAutoLock lock(m_lock);
        if (SndGetWindow() && !Smix::CreateSystem(&s_system) && Open()) return true;
        LogMsg(LOG_ERROR, "Unable to initialize SMix.");
        return false;
    }
    void Shutdown() override {
        const CAutoLock lock(m_lock);
        if (s_system) Smix::ReleaseSystem(std::exchange(s_system, nullptr));
    }
    void Update() override {
        const CAutoLock lock(m_lock);
        ASSERT(s_system);
        Smix::UpdateSystem(s_system);
    }
    const char* GetDeviceName() override { return m_deviceName; }
    const char* GetVendorName() override { return "Unknown Vendor"; }
    u32 GetEaxLevel() override { return std::min(m_eaxKind, m_eaxLimit); }
    u32 GetSpeakerMode() override { return m_speakerMode; }
    u32 Get2dChannelCount() override { return m_voices2d; }
    u32 Get3dChannelCount() override { return m_voices3d; }

    void SetListener(const Coord3f& position, const Coord3f& forward) override;
    void Set3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange) override;

    SndDeviceSound* CreateSound(u32 flags, const SndWaveFormat& format, u32 bytes, const void* pcm) override;
    SndDeviceSound* DuplicateSound(SndDeviceSound* sound) override;
    void AddRefSound(SndDeviceSound* sound) override { ++Get(sound)->users; }
    void ReleaseSound(SndDeviceSound* sound) override;
    void PlaySound(const SndPlayInfo& info, const SndWaveFormat& format, SndDeviceSound* sound) override;
    bool IsPlaying(SndDeviceSound* sound) override;
    void StopLooping(SndDeviceSound* sound) override { Tell(sound, Smix::SetChannelLoopCount, 0); }
    void SetVolume(SndDeviceSound* sound, i32 millibels) override {
        Tell(sound, Smix::SetChannelVolume, SndMillibelsToVolume(std::clamp(millibels, -10000, 0)));
    }
    void SetPan(SndDeviceSound* sound, f32 pan) override { Tell(sound, Smix::SetChannelPan, pan); }
    void SetFrequency(SndDeviceSound* sound, u32 samplesPerSecond) override {
        Tell(sound, Smix::SetChannelFrequency, static_cast<f32>(samplesPerSecond));
    }
    void Set3dPosition(SndDeviceSound* sound, const Coord3f& position) override {
        Tell(sound, Smix::SetChannel3DAttributes, &position, &AT_REST);
    }

    bool GetPlayPosition(SndDeviceSound* sound, u32* bytes) override;
    bool LockSound(SndDeviceSound* sound, u32 offset, u32 bytes, SndLock* lock) override;
    void UnlockSound(SndDeviceSound* sound, const SndLock& lock, u32 bytesWritten) override;

private:
    static constexpr Coord3f AT_REST{};

    bool Open();
    void FindPrimaryDriver();
    static SMixSound* Get(SndDeviceSound* smixsound) {
        ASSERT(smixsound);
        return static_cast<SMixSound*>(smixsound);
    }
    template <class Setter, class... Args>
    void Tell(SndDeviceSound* sound, Setter setter, Args... args) {
        const CAutoLock lock(m_lock);
        if (const u32 channel = Get(sound)->channel) setter(channel, args...);
    }

    CCritSect m_lock;  // the game loop and the decode thread call at the same time
    i32 m_drivers = 0;
    u32 m_eaxKind = 0, m_eaxLimit = 3;
    bool m_isStereoForced = false;
    u32 m_speakerMode = SND_SPEAKER_STEREO;
    u32 m_voices2d = 0, m_voices3d = 0;
    char m_deviceName[48] = "Unknown Device";
    Snd3dSettings m_settings;
};

// ---- The device ----

// One driver only stands for the one that the user has chosen. That one can do the same. Where there is no such driver,
// no card has to wake up to be asked.
void SMixDevice::FindPrimaryDriver() {
    StrCopy(m_deviceName, "Unknown Device", arrsize(m_deviceName));
    Caps primary;
    bool hasPrimary = false;
    Smix::CountDrivers(s_system, &m_drivers);
    for (i32 driver = 0; driver < m_drivers; ++driver) {
        char name[128] = {};
        Caps caps;
        Smix::DescribeDriver(s_system, driver, name, arrsize(name), nullptr);
        const bool isPrimary = !StrCmp(name, "Primary Sound Driver");
        if (!isPrimary && !hasPrimary) continue;
        Smix::QueryDriverCaps(s_system, driver, &caps.caps, &caps.minRate, &caps.maxRate, &caps.speakerMode);
        if (isPrimary) {
            primary = caps;
            hasPrimary = true;
        } else if (caps == primary) {
            StrCopy(m_deviceName, name, arrsize(m_deviceName));
            m_eaxKind = caps.caps & CAPS_EAX_4 ? 4 : caps.caps & CAPS_EAX_3 ? 3 : caps.caps & CAPS_EAX_2 ? 2 : 0;
            return;
        }
    }
}

static u32 ToEngineSpeakerMode(i32 speakerMode) {
    switch (speakerMode) {
        case Smix::SpeakerSurround:
            return 2;
        case Smix::Speaker5Point1:
            return 3;
        case Smix::Speaker7Point1:
            return 4;
        default:
            return 0;
    }
}

// If it is wanted, and there on this system.
static bool SelectOutput(u32 value, i32 type) {
    i32 drivers = 0;
    if (!SndGetValue(value)) return false;
    Smix::SelectOutput(s_system, type);
    if (!Smix::CountDrivers(s_system, &drivers) && drivers) return true;
    Smix::SelectOutput(s_system, Smix::OutputTypeAuto);
    return false;
}

bool SMixDevice::Open() {
    FindPrimaryDriver();
    u32 caps = 0;
    i32 speakerMode = Smix::SpeakerStereo;
    if (Smix::SetSoftwareChannelLimit(s_system, SOFTWARE_CHANNELS) ||
        Smix::QueryDriverCaps(s_system, 0, &caps, nullptr, nullptr, &speakerMode))
        return false;
    m_speakerMode = ToEngineSpeakerMode(speakerMode);
    Smix::SetSpeakerLayout(s_system, m_isStereoForced ? i32{Smix::SpeakerStereo} : speakerMode);

    const u32 quality = SndGetQuality();
    i32 blocks = quality < 2 ? 8 : quality == 2 ? 6 : 4;
    if (SndGetValue(SND_VALUE_FAST_BUFFERS)) blocks = 4;
    if (caps & CAPS_EMULATED) blocks = SLOW_BLOCKS;
    if (SelectOutput(SND_VALUE_WINMM, Smix::OutputTypeWinMM))
        blocks = SLOW_BLOCKS;
    else
        SelectOutput(SND_VALUE_ASIO, Smix::OutputTypeAsio);
    Smix::SetMixBufferSize(s_system, BLOCK_FRAMES, blocks);

    i32 voices2d = 0, voices3d = 0, all = 0;
    if (Smix::InitSystem(s_system, SOFTWARE_CHANNELS, 0, nullptr) ||
        Smix::CountHardwareChannels(s_system, &voices2d, &voices3d, &all))
        return false;
    m_voices2d = static_cast<u32>(voices2d);
    m_voices3d = static_cast<u32>(voices3d);
    TArray<char> text;
    SndAddDeviceReport(this, text, m_eaxKind, static_cast<u32>(m_drivers));
    return true;
}

void SMixDevice::SetListener(const Coord3f& position, const Coord3f& forward) {
    constexpr Coord3f UP{0, 0, -1};
    const CAutoLock lock(m_lock);
    ASSERT(s_system);
    Smix::PlaceListener(s_system, 0, &position, &AT_REST, &forward, &UP);
}

void SMixDevice::Set3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange) {
    m_settings = {rolloff, minFactor, maxFactor, defaultRange};
    const CAutoLock lock(m_lock);
    ASSERT(s_system);
    Smix::Set3DSettings(s_system, 1, METERS_PER_UNIT, rolloff);
}

// ---- Sounds ----

constexpr u32 ENDLESS = SND_FLAG_LOOPING | SND_FLAG_TIMED | SND_FLAG_STREAMING;

SndDeviceSound* SMixDevice::CreateSound(u32 flags, const SndWaveFormat& format, u32 bytes, const void* pcm) {
    // Every channel says for itself whether it repeats what it shares with others.
    u32 mode = Smix::ModeOpenRaw | Smix::ModeOpenMemory | Smix::ModeSoftware | Smix::ModeLoopNormal;
    mode |= flags & SND_FLAG_3D ? Smix::Mode3D | Smix::ModeWorldRelative : u32{Smix::Mode2D};
    const Smix::CreateSoundExInfo info{.length = bytes,
                                       .channels = format.channels,
                                       .frequency = static_cast<i32>(format.samplesPerSecond),
                                       .format = Smix::FormatPcm16};
    const CAutoLock lock(m_lock);
    static const u8 buffer[MAX_RING_BYTES] = {};  // what a ring holds before it is filled
    ASSERT(pcm || arrsize(buffer) >= bytes);
    Smix::SoundI* made = nullptr;
    if (Smix::OpenSound(s_system, pcm ? pcm : buffer, mode, &info, &made)) return nullptr;
    SMixSound* const sound = new SMixSound;
    sound->sample = new SMixSample;
    sound->sample->sound = made;
    return sound;
}

SndDeviceSound* SMixDevice::DuplicateSound(SndDeviceSound* sound) {
    SMixSound* const copy = new SMixSound;
    copy->sample = Get(sound)->sample;
    ++copy->sample->users;
    return copy;
}

void SMixDevice::ReleaseSound(SndDeviceSound* released) {
    SMixSound* const sound = Get(released);
    if (--sound->users) return;
    const CAutoLock lock(m_lock);
    if (sound->channel) Smix::StopChannel(sound->channel);
    if (!--sound->sample->users) {
        Smix::FreeSound(sound->sample->sound);
        delete sound->sample;
    }
    delete sound;
}

void SMixDevice::PlaySound(const SndPlayInfo& info, const SndWaveFormat& format, SndDeviceSound* played) {
    SMixSound* const sound = Get(played);
    const CAutoLock lock(m_lock);
    u32 channel = 0;
    if (Smix::StartSound(s_system, Smix::CHANNEL_FREE, sound->sample->sound, true, &channel)) return;
    sound->channel = channel;
    SetVolume(sound, info.effVolume);
    Smix::SetChannelLoopCount(channel, info.flags & ENDLESS ? -1 : 0);
    if (info.flags & SND_FLAG_PAN) Smix::SetChannelPan(channel, info.pan);
    if (info.flags & SND_FLAG_PITCH)
        Smix::SetChannelFrequency(channel, info.pitch * static_cast<f32>(format.samplesPerSecond));
    if (info.flags & SND_FLAG_3D) {
        const f32 range = m_settings.GetRange(info);
        Smix::SetChannel3DMinMaxDistance(channel, range * m_settings.minFactor, range * m_settings.maxFactor);
        Smix::SetChannel3DAttributes(channel, &info.position, &AT_REST);
    }
    Smix::PauseChannel(channel, false);
}

bool SMixDevice::IsPlaying(SndDeviceSound* sound) {
    bool isPlaying = false;
    Tell(sound, Smix::IsChannelPlaying, &isPlaying);
    return isPlaying;
}

bool SMixDevice::GetPlayPosition(SndDeviceSound* sound, u32* bytes) {
    const CAutoLock lock(m_lock);
    const u32 channel = Get(sound)->channel;
    return channel && !Smix::GetChannelPosition(channel, bytes, Smix::UnitPcmBytes);
}

bool SMixDevice::LockSound(SndDeviceSound* sound, u32 offset, u32 bytes, SndLock* area) {
    const CAutoLock lock(m_lock);
    void *first = nullptr, *second = nullptr;
    u32 firstBytes = 0, secondBytes = 0;
    if (Smix::LockSoundData(Get(sound)->sample->sound, offset, bytes, &first, &second, &firstBytes, &secondBytes))
        return false;
    *area = {{static_cast<u8*>(first), firstBytes}, {static_cast<u8*>(second), secondBytes}};
    return true;
}

void SMixDevice::UnlockSound(SndDeviceSound* sound, const SndLock& area, u32) {
    const CAutoLock lock(m_lock);
    Smix::UnlockSoundData(Get(sound)->sample->sound, area.first.data(), area.second.data(),
                          static_cast<u32>(area.first.size()), static_cast<u32>(area.second.size()));
}

}  // namespace

ISndDevice* SndGetSmixDevice() {
    static SMixDevice s_device;
    return &s_device;
}
