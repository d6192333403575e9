/*
 * Implements the sound device on top of DirectSound. Init opens the device, sets up the primary
 * buffer with its listener, counts the card's voices and looks for EAX; until that has worked
 * there is nothing to create sounds with. Sounds are then created or duplicated, given their
 * settings, played and released one by one, and streams are refilled through a lock. Reverb is
 * sent as records whose layout depends on the EAX level in use. Calls that report a missing driver
 * set a shared flag, which stays until the caller clears it.
 */
#include <algorithm>
#include <atomic>
#include <cstring>

#include "Base/Log.h"
#include "Platform/PlatDsound.h"
#include "Platform/PlatFault.h"
#include "Sound/SndReportInternal.h"

// Plays through DirectSound. A device sound is one of its buffers. Reverb goes through the property sets of EAX 2
// and 3, which cards with voices of their own may have.

constexpr u32 MAX_PROBED = 256;
// Levels 4 and 5 are detected and reported, but reverb is sent with the records of level 3 at
// most.
constexpr u32 MAX_EAX_USED = 3;
// One unit is an inch. DirectSound counts in meters unless it is told otherwise.
constexpr f32 METERS_PER_UNIT = 0.0254f;
constexpr PlatDsoundFormat PROBE_FORMAT{1, 44100, 16};
constexpr u32 PROBE_BYTES = 16;

// Where a software buffer in space has no better algorithm, it is only panned.
constexpr PlatGuid NO_VIRTUALIZATION{0xC241333F, 0x1C1B, 0x11D2, {0x94, 0xF5, 0x00, 0xC0, 0x4F, 0xC2, 0x8A, 0xCA}};

namespace {

// A property set and the property in it that is asked about when a level is probed.
struct EaxSet {
    PlatGuid set;
    u32 property;
};
// The context, four effect slots and the source; a card has to support the whole list to count as
// level 5.
constexpr EaxSet EAX_5[] = {
    {PLAT_EAX_5_CONTEXT, PLAT_EAX_ALL},       {PLAT_EAX_5_SLOTS[0], PLAT_EAX_SLOT_ALL},
    {PLAT_EAX_5_SLOTS[1], PLAT_EAX_SLOT_ALL}, {PLAT_EAX_5_SLOTS[2], PLAT_EAX_SLOT_ALL},
    {PLAT_EAX_5_SLOTS[3], PLAT_EAX_SLOT_ALL}, {PLAT_EAX_5_SOURCE, PLAT_EAX_ALL},
};
constexpr EaxSet EAX_4[] = {
    {PLAT_EAX_4_CONTEXT, PLAT_EAX_ALL},       {PLAT_EAX_4_SLOTS[0], PLAT_EAX_SLOT_ALL},
    {PLAT_EAX_4_SLOTS[1], PLAT_EAX_SLOT_ALL}, {PLAT_EAX_4_SLOTS[2], PLAT_EAX_SLOT_ALL},
    {PLAT_EAX_4_SLOTS[3], PLAT_EAX_SLOT_ALL}, {PLAT_EAX_4_SOURCE, PLAT_EAX_ALL},
};
// The order matters here and in EAX_2: SetEnvironment sends to entry 0, the listener, and
// SetSoundEnvironment to entry 1, the source.
constexpr EaxSet EAX_3[] = {{PLAT_EAX_3_LISTENER, PLAT_EAX_ALL}, {PLAT_EAX_3_SOURCE, PLAT_EAX_ALL}};
constexpr EaxSet EAX_2[] = {{PLAT_EAX_2_LISTENER, PLAT_EAX_ALL}, {PLAT_EAX_2_SOURCE, PLAT_EAX_ALL}};
// Highest level first, because DetectEax stops at the first one that passes.
constexpr struct {
    u32 level;
    std::span<const EaxSet> sets;
} EAX_LEVELS[] = {{5, EAX_5}, {4, EAX_4}, {3, EAX_3}, {2, EAX_2}};

class DsDevice final : public ISndDevice {
public:
    // This flag and the EAX limit are read while Init opens the device, so a later change waits
    // for the next Init. The hardware buffer limit is read at each duplication and works at once.
    void SetForceStereo(bool on) override { m_isStereoForced = on; }
    void SetEaxLimit(u32 level) override { m_eaxLimit = level; }
    void SetHardwareBufferLimit(u32 count) override { m_hardwareLimit = count; }
    bool Init() override;
    void Shutdown() override;
    bool IsDeviceLost() override { return m_isLost; }
    void ClearDeviceLost() override { m_isLost = false; }
    const char* GetDeviceName() override { return m_deviceName; }
    const char* GetVendorName() override { return m_vendorName; }
    u32 GetEaxLevel() override { return m_eaxLevel; }
    u32 GetSpeakerMode() override { return m_speakerMode; }
    u32 Get2dChannelCount() override { return m_voices2d; }
    u32 Get3dChannelCount() override { return m_voices3d; }
    u32 GetHardwareBufferCount() override { return m_hardwareBuffers; }

    void SetListener(const Coord3f& position, const Coord3f& forward) override;
    void Set3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange) override;
    void SetEnvironment(const SndEnvironment& environment) override;

    SndDeviceSound* CreateSound(u32 flags, const SndWaveFormat& format, u32 bytes, const void* pcm) override;
    SndDeviceSound* DuplicateSound(SndDeviceSound* sound) override;
    void AddRefSound(SndDeviceSound* sound) override { Get(sound)->AddRef(); }
    void ReleaseSound(SndDeviceSound* sound) override;
    void PlaySound(const SndPlayInfo& info, const SndWaveFormat& format, SndDeviceSound* sound) override;
    bool IsPlaying(SndDeviceSound* sound) override;
    // Playing a running buffer again without the loop flag doesn't restart it: it goes on to its
    // end and stops there.
    void StopLooping(SndDeviceSound* sound) override { Get(sound)->Play(false); }
    void SetVolume(SndDeviceSound* sound, i32 volume) override;
    // DirectSound's pan runs from -10000 to 10000 in hundredths of a decibel, so 0.25 becomes
    // 2500, which makes the left side 25 dB quieter.
    void SetPan(SndDeviceSound* sound, f32 pan) override { Get(sound)->SetPan(static_cast<i32>(pan * 10000)); }
    void SetFrequency(SndDeviceSound* sound, u32 samplesPerSecond) override {
        Get(sound)->SetFrequency(samplesPerSecond);
    }
    void Set3dPosition(SndDeviceSound* sound, const Coord3f& position) override;
    void SetSoundEnvironment(SndDeviceSound* sound, const SndSourceEnvironment& environment) override;

    bool GetPlayPosition(SndDeviceSound* sound, u32* bytes) override {
        return Get(sound)->GetPosition(bytes) == PLAT_DSOUND_OK;
    }
    bool LockSound(SndDeviceSound* sound, u32 offset, u32 bytes, SndLock* lock) override;
    void UnlockSound(SndDeviceSound* sound, const SndLock& lock, u32) override {
        Get(sound)->Unlock({lock.first, lock.second});
    }

private:
    bool Open();
    EPlatDsoundResult CreateBuffer(PlatDsoundDesc desc, IPlatDsoundBuffer** buffer);
    u32 CountVoices(u32 flags);
    void DetectEax();
    void ReleaseEax();
    IPlatDsoundBuffer* CopyIntoHardware(IPlatDsoundBuffer* old);
    // Only a missing driver counts as a lost device; other failures are left to the caller. The
    // flag is set here and not reset by a later success.
    void Watch(EPlatDsoundResult result) {
        if (result == PLAT_DSOUND_NO_DRIVER) m_isLost = true;
    }

    // The device sound is the library's own object.
    static IPlatDsoundBuffer* Get(SndDeviceSound* dsb) {
        ASSERT(dsb);
        return reinterpret_cast<IPlatDsoundBuffer*>(dsb);
    }
    static SndDeviceSound* ToSound(IPlatDsoundBuffer* buffer) { return reinterpret_cast<SndDeviceSound*>(buffer); }

    IPlatDsoundDevice* m_device = nullptr;
    IPlatDsoundBuffer* m_primary = nullptr;
    IPlatDsoundListener* m_listener = nullptr;
    IPlatDsoundBuffer* m_eaxBuffer = nullptr;  // kept for the listener's properties
    IPlatEax* m_eax = nullptr;
    // The descriptor size that this DirectSound accepts. CreateBuffer lowers it once the old size
    // has worked where this one failed.
    u32 m_descBytes = PLAT_DSOUND_DESC_BYTES;
    std::atomic<bool> m_isLost = false;  // both threads see it happen
    // Compared with the limit when a sound is duplicated; CreateSound adds to it without asking.
    // The probes, the primary buffer and the EAX buffer aren't counted.
    std::atomic<u32> m_hardwareBuffers = 0;
    u32 m_hardwareLimit = 256;
    u32 m_eaxLimit = 5;
    u32 m_eaxLevel = 0;
    // The level whose records are sent, 0 to 3, where 0 turns reverb off. m_eaxLevel keeps what
    // the card was found to support, for reports.
    u32 m_usedEaxLevel = 0;
    bool m_isStereoForced = false;
    u32 m_speakerMode = SND_SPEAKER_STEREO;
    u32 m_voices2d = 0, m_voices3d = 0;
    char m_deviceName[48] = "Unknown Device";
    char m_vendorName[48] = "Unknown Vendor";
    // Counts over the whole life of the object; neither Shutdown nor ClearDeviceLost resets it.
    u32 m_commitFaults = 0;
    // Kept here so that a device opened later gets the same rolloff, and because PlaySound derives
    // its distances from it.
    Snd3dSettings m_settings;
};

}  // namespace

// ---- The device ----

EPlatDsoundResult DsDevice::CreateBuffer(PlatDsoundDesc desc, IPlatDsoundBuffer** buffer) {
    // The caller's size is overwritten, so descriptors can leave it out. If the old size fails
    // too, the result of the first try is answered, since that is the one that tells what was
    // wrong with the request.
    desc.size = m_descBytes;
    EPlatDsoundResult result = m_device->CreateBuffer(desc, buffer);
    if (result == PLAT_DSOUND_OK || desc.size == PLAT_DSOUND_OLD_DESC_BYTES) return result;
    desc.size = PLAT_DSOUND_OLD_DESC_BYTES;
    if (m_device->CreateBuffer(desc, buffer) != PLAT_DSOUND_OK) return result;
    m_descBytes = desc.size;  // for all that follow
    return PLAT_DSOUND_OK;
}

// How many buffers of that kind the card has room for.
u32 DsDevice::CountVoices(u32 flags) {
    // The buffers are held together until the count is done. Releasing each one at once would free
    // its voice for the next, and the loop would run to MAX_PROBED on a card with a single voice.
    std::vector<IPlatDsoundBuffer*> buffers;
    const PlatDsoundDesc desc{
        .flags = flags | PLAT_DSOUND_EXACT_POSITION | PLAT_DSOUND_VOLUME | PLAT_DSOUND_FREQUENCY | PLAT_DSOUND_HARDWARE,
        .bytes = PROBE_BYTES,
        .format = PROBE_FORMAT,
        .algorithm = {}};
    for (IPlatDsoundBuffer* buffer; buffers.size() < MAX_PROBED && CreateBuffer(desc, &buffer) == PLAT_DSOUND_OK;)
        buffers.push_back(buffer);
    for (IPlatDsoundBuffer* buffer : buffers)
        buffer->Release();
    return static_cast<u32>(buffers.size());
}

// The EAX interface belongs to the buffer and is dropped with it, without a release of its own.
// The used level falls to 0, which stops reverb for the listener and the sources alike. Calling it
// again does no harm, as the pointers are null by then.
void DsDevice::ReleaseEax() {
    if (m_eaxBuffer) m_eaxBuffer->Release();
    m_eaxBuffer = nullptr;
    m_eax = nullptr;
    m_usedEaxLevel = 0;
}

void DsDevice::DetectEax() {
    m_eaxLevel = 0;
    const PlatDsoundDesc desc{
        .flags = PLAT_DSOUND_3D | PLAT_DSOUND_HARDWARE, .bytes = PROBE_BYTES, .format = PROBE_FORMAT, .algorithm = {}};
    // EAX is reached through a 3D buffer in hardware, so a card without such buffers ends up with
    // level 0. The pointer is reset because a failed call needn't have written it.
    if (CreateBuffer(desc, &m_eaxBuffer) != PLAT_DSOUND_OK) m_eaxBuffer = nullptr;
    m_eax = m_eaxBuffer ? m_eaxBuffer->GetEax() : nullptr;
    if (!m_eax) {
        ReleaseEax();
        return;
    }
    for (const auto& level : EAX_LEVELS) {
        if (level.level > m_eaxLimit) continue;
        // One missing property rules out the whole level, and the search goes on with the next
        // lower one.
        if (!std::ranges::all_of(level.sets,
                                 [&](const EaxSet& set) { return m_eax->CanGetAndSet(set.set, set.property); }))
            continue;
        m_eaxLevel = level.level;
        break;
    }
    // With a limit of 4 on a card that supports 5, level 5 is skipped, 4 is found, and min(4, 4,
    // 3) leaves 3 in use. If no level passed, this is 0 and the buffer just stays until Shutdown.
    m_usedEaxLevel = std::min({m_eaxLevel, m_eaxLimit, MAX_EAX_USED});
}

bool DsDevice::Open() {
    m_hardwareBuffers = 0;
    IPlatDsound* library = PlatDsoundGet();
    if (!SndGetWindow() || !library || library->CreateDevice(&m_device) != PLAT_DSOUND_OK) return false;

    m_descBytes = PLAT_DSOUND_DESC_BYTES;
    switch (m_device->GetSpeakers()) {
        case PLAT_DSOUND_SPEAKERS_QUAD:
            m_speakerMode = SND_SPEAKER_QUAD;
            break;
        case PLAT_DSOUND_SPEAKERS_SURROUND:
            m_speakerMode = SND_SPEAKER_SURROUND;
            break;
        case PLAT_DSOUND_SPEAKERS_5_1:
            m_speakerMode = SND_SPEAKER_5_1;
            break;
        case PLAT_DSOUND_SPEAKERS_7_1:
            m_speakerMode = SND_SPEAKER_7_1;
            break;
        default:
            m_speakerMode = SND_SPEAKER_STEREO;
            break;
    }
    // Comes after the speakers were read, so GetSpeakerMode goes on answering with the
    // configuration found on the system.
    if (m_isStereoForced) m_device->SetSpeakers(PLAT_DSOUND_SPEAKERS_STEREO);
    // DirectSound lets the primary buffer's format be changed only at priority level or above. At
    // normal level sounds still play, in the format that the system has chosen.
    const bool hasPriority = m_device->SetLevel(SndGetWindow(), PLAT_DSOUND_LEVEL_PRIORITY) == PLAT_DSOUND_OK;
    if (!hasPriority) m_device->SetLevel(SndGetWindow(), PLAT_DSOUND_LEVEL_NORMAL);

    PlatDsoundDesc primary{.flags = PLAT_DSOUND_PRIMARY | PLAT_DSOUND_3D, .algorithm = {}};
    // A listener needs a primary buffer with 3D control. Without one the device still opens,
    // m_listener stays null, and sounds are created without 3D.
    if (CreateBuffer(primary, &m_primary) != PLAT_DSOUND_OK) {
        primary.flags = PLAT_DSOUND_PRIMARY;
        if (CreateBuffer(primary, &m_primary) != PLAT_DSOUND_OK) return false;
    }
    m_listener = m_primary->GetListener();
    if (m_listener) {
        m_listener->SetDistanceFactor(METERS_PER_UNIT);
        m_listener->SetRolloffFactor(m_settings.rolloff);
    }
    if (hasPriority) m_primary->SetFormat({2, 44100, 16});
    // The primary buffer loops from here on, so the mixer keeps running through silence and
    // needn't start up again for the next sound.
    m_primary->Play(true);
    // Both counts come before DetectEax, because the hardware buffer that it keeps would take a
    // voice away from them.
    m_voices3d = CountVoices(PLAT_DSOUND_3D);
    m_voices2d = CountVoices(PLAT_DSOUND_PAN);
    DetectEax();

    const std::vector<PlatDsoundDriver> drivers = library->GetDrivers();
    TArray<char> report;
    for (const PlatDsoundDriver& driver : drivers) {
        // Names and versions come from the default drivers. If none of them has a version, the
        // report stays empty and the device names keep what they had.
        if (!driver.isDefault || !driver.hasVersion) continue;
        StrAppendPrintf(report,
                        "Description  = %s\r\nModule       = %s\r\nVersion (MS) = 0x%08x\r\nVersion (LS) = 0x%08x\r\n",
                        driver.description.c_str(), driver.module.c_str(), driver.versionHigh, driver.versionLow);
        StrCopy(m_deviceName, driver.description.c_str(), sizeof m_deviceName);
        if (driver.company.empty()) continue;
        StrAppendPrintf(report, "Company      = %s\r\n", driver.company.c_str());
        StrCopy(m_vendorName, driver.company.c_str(), sizeof m_vendorName);
    }
    SndAddDeviceReport(this, report, m_eaxLevel, static_cast<u32>(drivers.size()));
    return true;
}

// Runs Open under a guard, since a driver may fault inside it. When Open merely fails, the
// pointers it has set so far stay, and Shutdown releases them; after a fault they are dropped
// unreleased.
bool DsDevice::Init() {
    // The guard takes a plain function with one pointer, so device and answer travel together in
    // this struct.
    struct Call {
        DsDevice* device;
        bool isOpen;
    } call{this, false};
    const auto open = [](void* argument) {
        Call* call = static_cast<Call*>(argument);
        call->isOpen = call->device->Open();
    };
    if (PlatGuardRun(open, &call, nullptr)) return call.isOpen;
    LogMsg(LOG_ERROR, "DirectSound initialization exception caught");
    m_primary = m_eaxBuffer = nullptr;  // whatever state they are in, they aren't touched again
    m_device = nullptr;
    m_listener = nullptr;
    m_eax = nullptr;
    return false;
}

// Buffers go before the device that made them. The listener is an interface of the primary buffer
// and is only forgotten. Null pointers are skipped, so this also works after a failed Init.
void DsDevice::Shutdown() {
    ReleaseEax();
    if (m_primary) m_primary->Release();
    if (m_device) m_device->Release();
    m_primary = nullptr;
    m_listener = nullptr;
    m_device = nullptr;
}

// ---- The listener ----

void DsDevice::SetListener(const Coord3f& position, const Coord3f& forward) {
    // Position and orientation are gathered first and take effect together in Commit, so no sound
    // is heard from a new place with the old direction. The listener's up vector is fixed at
    // negative z.
    if (!m_listener) return;
    m_listener->SetPosition(position);
    m_listener->SetOrientation(forward, {0, 0, -1});
    const auto commit = [](void* listener) { static_cast<IPlatDsoundListener*>(listener)->Commit(); };
    if (PlatGuardRun(commit, m_listener, nullptr)) return;
    LogMsg(LOG_ERROR, "DirectSound initialization exception caught");
    // The first fault is forgiven and the listener just misses an update. From the second one on,
    // the device counts as lost.
    if (++m_commitFaults < 2) return;
    m_isLost = true;
    LogMsg(LOG_ERROR, "DsDevice::UpdateListener(): Unhandled exception in CommitDeferredSettings().");
}

void DsDevice::Set3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange) {
    // Stored even without a listener, for the next Open. Sounds that already play keep their
    // distances, because these are set in PlaySound.
    m_settings = {rolloff, minFactor, maxFactor, defaultRange};
    if (m_listener) m_listener->SetRolloffFactor(rolloff);
}

void DsDevice::SetEnvironment(const SndEnvironment& e) {
    if (!m_listener || !m_eax || !m_usedEaxLevel) return;
    constexpr f32 SIZE = 7.5f;
    constexpr i32 FLAGS = 0x20;
    // The driver reads this as raw memory, so the order of the words is the format: a value moved
    // or left out shifts those after it into the wrong fields.
    const PlatEaxWord record3[] = {0,
                                   SIZE,
                                   e.diffusion,
                                   e.room,
                                   e.roomHf,
                                   e.roomLf,
                                   e.decayTime,
                                   e.decayHfRatio,
                                   e.decayLfRatio,
                                   e.reflections,
                                   e.reflectionsDelay,
                                   e.reflectionsPan[0],
                                   e.reflectionsPan[1],
                                   e.reflectionsPan[2],
                                   e.reverb,
                                   e.reverbDelay,
                                   e.reverbPan[0],
                                   e.reverbPan[1],
                                   e.reverbPan[2],
                                   e.echoTime,
                                   e.echoDepth,
                                   e.modulationTime,
                                   e.modulationDepth,
                                   e.airAbsorptionHf,
                                   5000.0f,
                                   250.0f,
                                   e.roomRolloffFactor,
                                   FLAGS};
    // 28 words of four bytes each. It catches a dropped line, but not two that were swapped.
    static_assert(sizeof record3 == 112);
    // Level 2 has the rolloff in third place and no room for the low frequency values, the pans,
    // echo or modulation, so those of the environment are left out.
    const PlatEaxWord record2[] = {e.room,
                                   e.roomHf,
                                   e.roomRolloffFactor,
                                   e.decayTime,
                                   e.decayHfRatio,
                                   e.reflections,
                                   e.reflectionsDelay,
                                   e.reverb,
                                   e.reverbDelay,
                                   0,
                                   SIZE,
                                   e.diffusion,
                                   e.airAbsorptionHf,
                                   FLAGS};
    static_assert(sizeof record2 == 56);
    const bool isLevel3 = m_usedEaxLevel == 3;
    const EaxSet& set = isLevel3 ? EAX_3[0] : EAX_2[0];
    // A card that refuses the record loses reverb until the next Init; the checks at the top then
    // return early instead of trying at each change.
    if (!m_eax->Set(set.set, set.property, isLevel3 ? PlatEaxToBytes(record3) : PlatEaxToBytes(record2))) ReleaseEax();
}

// ---- Sounds ----

SndDeviceSound* DsDevice::CreateSound(u32 flags, const SndWaveFormat& format, u32 bytes, const void* pcm) {
    // Creates the first buffer of a sound. Those that aren't streams are put in software whatever
    // the hardware mode is, and DuplicateSound moves copies to the card when they are wanted
    // there.
    PlatDsoundDesc desc{.flags = PLAT_DSOUND_GLOBAL_FOCUS | PLAT_DSOUND_VOLUME,
                        .bytes = bytes,
                        .format = {format.channels, format.samplesPerSecond, format.bitsPerSample},
                        .algorithm = {}};
    const bool isStream = flags & SND_FLAG_STREAMING;
    const bool isInHardware = isStream && SndGetHardwareMode() == SND_HARDWARE_VOICES;
    // A stream is refilled behind its play position, so that has to be accurate.
    if (isStream) desc.flags |= PLAT_DSOUND_EXACT_POSITION;
    desc.flags |= isInHardware ? PLAT_DSOUND_HARDWARE : PLAT_DSOUND_SOFTWARE;
    if (flags & SND_FLAG_PITCH) desc.flags |= PLAT_DSOUND_FREQUENCY;
    // DirectSound doesn't allow pan and 3D control in one buffer, so 3D wins. Without a listener,
    // a sound with both flags becomes a panned one.
    if (flags & SND_FLAG_3D && m_listener) {
        desc.flags |= PLAT_DSOUND_MUTE_AT_MAX_DISTANCE | PLAT_DSOUND_3D;
        if (!isInHardware) desc.algorithm = NO_VIRTUALIZATION;
    } else if (flags & SND_FLAG_PAN) {
        desc.flags |= PLAT_DSOUND_PAN;
    }

    IPlatDsoundBuffer* buffer;
    EPlatDsoundResult result = CreateBuffer(desc, &buffer);
    if (result != PLAT_DSOUND_OK) {
        Watch(result);
        LogMsg(LOG_ERROR, "DsDevice::CreateSound() failed %#x", result);
        return nullptr;
    }
    // Without samples the new buffer is left as it is, for the caller to fill through LockSound.
    if (pcm) {
        PlatDsoundArea area;
        result = buffer->Lock(0, bytes, &area);
        if (result != PLAT_DSOUND_OK) {
            LogMsg(LOG_ERROR, "DsDev::CreateSound() lock failed %#x", result);
            buffer->Release();
            return nullptr;
        }
        // A lock of the whole buffer from offset 0 doesn't wrap, so the first part holds it all.
        // The smaller of both sizes bounds the copy.
        std::memcpy(area.first.data(), pcm, std::min<std::size_t>(area.first.size(), bytes));
        result = buffer->Unlock(area);
        if (result != PLAT_DSOUND_OK) LogMsg(LOG_DEBUG, "DsDev::CreateSound() unlock failed %#x", result);
    }
    // Asks the buffer where it is, because this has to match what ReleaseSound will look at.
    if (buffer->GetFlags() & PLAT_DSOUND_HARDWARE) ++m_hardwareBuffers;
    return ToSound(buffer);
}

IPlatDsoundBuffer* DsDevice::CopyIntoHardware(IPlatDsoundBuffer* old) {
    // Takes over the old buffer's controls and swaps just its location, so that pan, pitch and 3D
    // calls work on the copy as they did before.
    const PlatDsoundDesc desc{.flags = (old->GetFlags() & ~u32{PLAT_DSOUND_SOFTWARE}) | PLAT_DSOUND_HARDWARE,
                              .bytes = old->GetBytes(),
                              .format = old->GetFormat(),
                              .algorithm = {}};
    IPlatDsoundBuffer* copy;
    const EPlatDsoundResult result = CreateBuffer(desc, &copy);
    Watch(result);
    if (result != PLAT_DSOUND_OK) return nullptr;
    PlatDsoundArea to, from;
    const auto unlock = [](IPlatDsoundBuffer* buffer, const PlatDsoundArea& area) {
        const EPlatDsoundResult failed = buffer->Unlock(area);
        if (failed != PLAT_DSOUND_OK) LogMsg(LOG_DEBUG, "DsUnlock failed %#x", failed);
    };
    // Each lock is undone only if it was taken: when the old buffer can't be locked, the copy is
    // still unlocked before it is released. An unfilled copy isn't handed out.
    EPlatDsoundResult locked = copy->Lock(0, desc.bytes, &to);
    if (locked == PLAT_DSOUND_OK) {
        locked = old->Lock(0, desc.bytes, &from);
        if (locked == PLAT_DSOUND_OK) {
            std::memcpy(to.first.data(), from.first.data(), std::min(to.first.size(), from.first.size()));
            unlock(old, from);
        }
        unlock(copy, to);
    }
    if (locked != PLAT_DSOUND_OK) {
        LogMsg(LOG_DEBUG, "DsDev::DsLock() failed %#x", locked);
        copy->Release();
        return nullptr;
    }
    ++m_hardwareBuffers;
    return copy;
}

SndDeviceSound* DsDevice::DuplicateSound(SndDeviceSound* old_dsb) {
    ASSERT(old_dsb);
    IPlatDsoundBuffer* old = Get(old_dsb);
    const u32 mode = SndGetHardwareMode();
    // With SND_HARDWARE_VOICES any sound goes to the card, with SND_HARDWARE_FEW_VOICES just those
    // in 3D, and in other modes none is copied there.
    const bool wantsHardware =
        mode == SND_HARDWARE_VOICES || (mode == SND_HARDWARE_FEW_VOICES && old->GetFlags() & PLAT_DSOUND_3D);
    // With a limit of 256, the last copy is made while 255 are counted. A copy has samples of its
    // own, unlike a buffer from DuplicateBuffer, which shares the memory of the old one.
    if (wantsHardware && m_hardwareBuffers < m_hardwareLimit)
        if (IPlatDsoundBuffer* copy = CopyIntoHardware(old)) return ToSound(copy);
    // This mode has no fallback: a full or refusing card means no sound. The others go on to a
    // plain duplicate.
    if (mode == SND_HARDWARE_VOICES) return nullptr;
    IPlatDsoundBuffer* buffer;
    const EPlatDsoundResult result = m_device->DuplicateBuffer(old, &buffer);
    Watch(result);
    return result == PLAT_DSOUND_OK ? ToSound(buffer) : nullptr;
}

void DsDevice::ReleaseSound(SndDeviceSound* sound) {
    // Read before the release, since the last one destroys the buffer. Release answers the
    // references that are left, so a sound held through AddRefSound keeps its place in the count.
    const bool isInHardware = Get(sound)->GetFlags() & PLAT_DSOUND_HARDWARE;
    if (!Get(sound)->Release() && isInHardware) --m_hardwareBuffers;
}

void DsDevice::PlaySound(const SndPlayInfo& info, const SndWaveFormat& format, SndDeviceSound* sound) {
    // Volume, pan, pitch and position are set before Play, or the sound would start with those of
    // its previous use.
    SetVolume(sound, info.effVolume);
    IPlatDsoundBuffer* buffer = Get(sound);
    if (info.flags & SND_FLAG_PAN) SetPan(sound, info.pan);
    if (info.flags & SND_FLAG_PITCH)
        buffer->SetFrequency(static_cast<u32>(static_cast<f32>(format.samplesPerSecond) * info.pitch));
    // The sound may ask for 3D while its buffer was created without it, so the buffer is asked as
    // well.
    if (!m_isLost && info.flags & SND_FLAG_3D && m_listener && buffer->Is3d()) {
        const f32 range = m_settings.GetRange(info);
        // A range of 1000 with factors of 0.5 and 2 gives full volume up to 500 and no further
        // falloff past 2000, where buffers created with the mute flag fall silent.
        buffer->SetDistances(range * m_settings.minFactor, range * m_settings.maxFactor);
        buffer->SetPosition3d(info.position);
    }
    // Streams loop even if they don't repeat, because their buffer is a ring that is refilled
    // while it plays.
    Watch(buffer->Play(info.flags & (SND_FLAGS_REPEATING | SND_FLAG_STREAMING)));
}

bool DsDevice::IsPlaying(SndDeviceSound* sound) {
    bool isPlaying = false;
    const EPlatDsoundResult result = Get(sound)->IsPlaying(&isPlaying);
    Watch(result);
    // A failed query counts as not playing, so nobody waits for a sound on a device that is gone.
    return result == PLAT_DSOUND_OK && isPlaying;
}

void DsDevice::SetVolume(SndDeviceSound* sound, i32 volume) {
    constexpr i32 DSBVOLUME_MAX = 0;
    ASSERT(volume <= DSBVOLUME_MAX);
    // DirectSound's volume is an attenuation: 0 is full and lower is quieter. Values below
    // SND_SILENCE are raised to it.
    Get(sound)->SetVolume(std::max(volume, SND_SILENCE));
}

void DsDevice::Set3dPosition(SndDeviceSound* sound, const Coord3f& position) {
    if (m_listener && Get(sound)->Is3d()) Get(sound)->SetPosition3d(position);
}

void DsDevice::SetSoundEnvironment(SndDeviceSound* sound, const SndSourceEnvironment& e) {
    constexpr u32 NEEDED = PLAT_DSOUND_3D | PLAT_DSOUND_HARDWARE;
    constexpr i32 FLAGS = 7;
    // Both bits must be there. A test for any of them would let 3D buffers in software through.
    if (!m_usedEaxLevel || (Get(sound)->GetFlags() & NEEDED) != NEEDED) return;
    IPlatEax* eax = Get(sound)->GetEax();
    if (!eax) return;
    // In the order that level 3 prescribes, 18 words; the values that the game doesn't control are
    // constants.
    const PlatEaxWord record3[] = {e.direct,
                                   e.directHf,
                                   e.room,
                                   e.roomHf,
                                   e.obstruction,
                                   e.obstructionLfRatio,
                                   e.occlusion,
                                   e.occlusionLfRatio,
                                   1.5f,
                                   1.0f,
                                   e.exclusion,
                                   e.exclusionLfRatio,
                                   0,
                                   0.0f,
                                   0.0f,
                                   0.0f,
                                   1.0f,
                                   FLAGS};
    static_assert(sizeof record3 == 72);
    // Level 2 wants the rolloff after the room values and knows no exclusion, which makes 13
    // words.
    const PlatEaxWord record2[] = {e.direct,
                                   e.directHf,
                                   e.room,
                                   e.roomHf,
                                   e.roomRolloffFactor,
                                   e.obstruction,
                                   e.obstructionLfRatio,
                                   e.occlusion,
                                   e.occlusionLfRatio,
                                   0.5f,
                                   0,
                                   0.0f,
                                   FLAGS};
    static_assert(sizeof record2 == 52);
    const bool isLevel3 = m_usedEaxLevel == 3;
    const EaxSet& set = isLevel3 ? EAX_3[1] : EAX_2[1];
    // The answer isn't looked at: a refusal here concerns one sound and leaves reverb on for the
    // others.
    eax->Set(set.set, set.property, isLevel3 ? PlatEaxToBytes(record3) : PlatEaxToBytes(record2));
}

// ---- Filling a ring ----

bool DsDevice::LockSound(SndDeviceSound* sound, u32 offset, u32 bytes, SndLock* lock) {
    PlatDsoundArea area;
    EPlatDsoundResult result = Get(sound)->Lock(offset, bytes, &area);
    // Restoring gives a lost buffer its memory back but not its contents. One more try follows,
    // and if that fails the caller's lock stays unwritten.
    if (result == PLAT_DSOUND_BUFFER_LOST) {
        Get(sound)->Restore();
        result = Get(sound)->Lock(offset, bytes, &area);
    }
    if (result != PLAT_DSOUND_OK) return false;
    *lock = {area.first, area.second};
    return true;
}

// The device is made at the first call and lives until the program ends; callers share it and
// don't delete it.
ISndDevice* SndGetDsDevice() {
    static DsDevice s_device;
    return &s_device;
}
