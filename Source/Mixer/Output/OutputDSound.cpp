/*
 * Opens a DirectSound device and uses it in two ways: a looping ring buffer takes the finished
 * mix, and pools of voices play single samples from buffers of their own. open() fills m_card,
 * probeEax() finds the reverb level, and init() then builds the voices, which hold a reference to
 * m_card. start() makes the ring from the block count that init() worked out, and the mix is
 * written into it between lock() and unlock(). Voices pass place, gain and reverb on to their
 * buffers; close() frees them before the card.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Mixer/Output/CardInternal.h"
#include "Platform/PlatDsound.h"

// Plays the mix through a DirectSound buffer that goes round and round, and single sounds through buffers of their own.

namespace Smix {

namespace {

constexpr u32 MAX_DRIVERS = 32;
constexpr i32 PLAIN_VOICES = 32;  // where the card has none of its own
constexpr u32 RING_MS = 500;      // at least: the mixer's thread may wake late

struct Releaser {
    void operator()(IPlatDsoundObject* object) const { object->Release(); }
};
template <class T>
using Held = std::unique_ptr<T, Releaser>;
template <class T>
Held<T> share(const Held<T>& held) {
    // The new holder needs a reference of its own, or the object would be released once too often.
    // The given holder must not be empty.
    held->AddRef();
    return Held<T>(held.get());
}

i32 toResult(EPlatDsoundResult result) {
    return !result ? ResultOk : result == PLAT_DSOUND_BAD_ARGUMENT ? ResultBadParam : ResultOutputDriverCall;
}

// DirectSound's space is left-handed.
Coord3f toCard(const SystemI& system, const Coord3f& vector) {
    return {vector.x, vector.y, system.getInitFlags() & InitRightHanded3D ? -vector.z : vector.z};
}

// The voices keep a reference to this, so it stays in place for the output's whole life and is
// emptied after they are gone.
struct Card {
    Held<IPlatDsoundDevice> device;
    PlatDsoundCaps caps;
    u32 version = 0;
    bool has2D = false, has3D = false;  // voices
    EaxReverb eax;
};

// ---- Samples lie in a buffer ----
class SampleDSound final : public Sample {
public:
    i32 create(const Card& card, u32 mode, const WaveFormat& format, i32 speakerMode);

    i32 lockOwn(u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2) override {
        if (!m_buffer) return ResultBadParam;
        PlatDsoundArea area;
        EPlatDsoundResult result = m_buffer->Lock(offset, length, &area);
        // A lost buffer is restored and locked once more; what it held before is gone.
        if (result == PLAT_DSOUND_BUFFER_LOST && !m_buffer->Restore()) result = m_buffer->Lock(offset, length, &area);
        if (result) return toResult(result);
        // Flipping the top bit is its own inverse: the caller sees signed bytes, and unlockOwn()
        // turns the same area back. Bytes that the caller leaves alone thus return unchanged;
        // 0x80, which is silence in the buffer, shows as 0.
        convert(area);
        *p1 = area.first.data();
        *p2 = area.second.data();
        *len1 = static_cast<u32>(area.first.size());
        *len2 = static_cast<u32>(area.second.size());
        return ResultOk;
    }
    i32 unlockOwn(void* p1, void* p2, u32 len1, u32 len2) override {
        if (!m_buffer) return ResultBadParam;
        const PlatDsoundArea area{{static_cast<u8*>(p1), len1}, {static_cast<u8*>(p2), len2}};
        convert(area);
        return toResult(m_buffer->Unlock(area));
    }

    bool m_isInHardware = false;
    Held<IPlatDsoundDevice> m_device;  // which has to outlive the buffer
    Held<IPlatDsoundBuffer> m_buffer;

private:
    void convert(const PlatDsoundArea& area) const {  // bytes have no sign there
        if (m_format != FormatPcm8) return;
        for (const std::span<u8> part : {area.first, area.second})
            for (u8& sample : part)
                sample ^= 0x80;
    }
};

i32 SampleDSound::create(const Card& card, u32 mode, const WaveFormat& format, i32 speakerMode) {
    constexpr u32 MASKS[] = {0, 0x4, 0x3, 0x33, 0x37, 0x3F, 0x63F, 0};  // of the speaker modes
    constexpr u32 SPEAKERS = 0xFFFFF;
    const i32 bits = formatBits(format.format);
    // A format without a fixed sample size can't lie in a buffer. Two of them get
    // ResultNeedsSoftware, which tells the caller that there is another way; the others are
    // refused.
    if (!bits) {
        return format.format == FormatBlock64 || format.format == FormatStream10 ? ResultNeedsSoftware
                                                                                 : ResultBadFormat;
    }
    const bool is3D = mode & Mode3D, isPlain = bits <= 16 && format.channels <= 2;
    // More than two channels or 16 bits need version 9, work in 2D alone and don't count as a
    // hardware voice.
    if (!isPlain && (is3D || card.version < 9)) return ResultBadFormat;
    m_isInHardware = is3D ? card.has3D : card.has2D && isPlain;

    PlatDsoundDesc desc{
        .size = card.version < 8 ? PLAT_DSOUND_OLD_DESC_BYTES : PLAT_DSOUND_DESC_BYTES,
        .flags = PLAT_DSOUND_GLOBAL_FOCUS | PLAT_DSOUND_EXACT_POSITION | PLAT_DSOUND_VOLUME | PLAT_DSOUND_FREQUENCY,
        .algorithm = {}};
    desc.flags |= is3D ? PLAT_DSOUND_3D : PLAT_DSOUND_PAN;
    // A buffer that may be duplicated leaves the choice of hardware or software open until it
    // plays; one with a single instance is placed now.
    desc.flags |= !(mode & ModeSingleInstance) ? PLAT_DSOUND_DEFER_PLACE
                  : m_isInHardware             ? PLAT_DSOUND_HARDWARE
                                               : PLAT_DSOUND_SOFTWARE;
    // The 44100 is no more than a start: the buffer has PLAT_DSOUND_FREQUENCY, and the voices and
    // the ring set their own rate later.
    desc.format = {static_cast<u32>(format.channels), 44100, static_cast<u32>(bits), format.format == FormatFloat};
    if (!isPlain)
        desc.format.channelMask = format.channelMask & SPEAKERS ? format.channelMask & SPEAKERS : MASKS[speakerMode];
    SMIX_TRY(samplesToBytes(format.lengthPcm, &desc.bytes, format.channels, format.format));

    IPlatDsoundBuffer* buffer = nullptr;
    if (card.device->CreateBuffer(desc, &buffer)) return ResultOutputCreateBuffer;
    m_device = share(card.device);
    m_buffer.reset(buffer);
    m_format = format.format;
    m_channels = format.channels;
    m_length = format.lengthPcm;
    return clear();
}

// ---- Voices ----
class ChannelDSound final : public ChannelReal {
public:
    explicit ChannelDSound(Card& card) : m_card(card) {}

    i32 alloc() override {
        if (m_sound->getNumSubSounds()) return ResultUnsupported;  // the buffers are theirs
        const auto& sample = static_cast<const SampleDSound&>(*m_sound);
        if (!sample.m_buffer) return ResultBadParam;
        // A single instance plays the sample's own buffer, position and all. Otherwise a duplicate
        // shares the samples but has its own position and volume, so that several voices can play
        // one sample at once.
        if (m_mode & ModeSingleInstance) {
            m_buffer = share(sample.m_buffer);
        } else {
            IPlatDsoundBuffer* copy = nullptr;
            if (m_card.device->DuplicateBuffer(sample.m_buffer.get(), &copy)) return ResultOutputDriverCall;
            m_buffer.reset(copy);
        }
        m_minFrequency = static_cast<f32>(sample.m_isInHardware ? m_card.caps.minRate : PlatDsoundCaps{}.minRate);
        m_maxFrequency = static_cast<f32>(sample.m_isInHardware ? m_card.caps.maxRate : PlatDsoundCaps{}.maxRate);
        m_eax = m_mode & Mode3D && m_card.eax.m_level ? m_buffer->GetEax() : nullptr;
        m_reverbInstance = 0;
        m_reverb = {};
        return ResultOk;
    }
    i32 start() override { return has(VoicePaused) ? ResultOk : play(); }
    i32 stop() override {
        if (m_buffer) {
            // The sample's own buffer may live on after this voice, so it is stopped and rewound
            // before it is let go. m_eax came from the buffer and is cleared first.
            m_buffer->Stop();
            m_buffer->SetPosition(0);
        }
        m_eax = nullptr;
        m_buffer.reset();
        return ChannelReal::stop();
    }
    bool isPlaying() override {
        if (has(VoicePending)) return true;
        // The end of a sound isn't reported by the buffer, so the flag is cleared here when
        // somebody asks. A paused voice is silent too but still counts as started.
        if (has(VoiceStarted) && !has(VoicePaused) && !isHeard()) setFlag(VoiceStarted, false);
        return has(VoiceStarted);
    }
    i32 setPaused(bool isPaused) override {
        const bool wasPaused = has(VoicePaused);
        ChannelReal::setPaused(isPaused);
        if (!m_buffer) return ResultBadHandle;
        // Play is called just when a pause ends; a voice that wasn't paused and has run to its end
        // would otherwise start again.
        if (!isPaused) return wasPaused ? play() : ResultOk;
        m_buffer->Stop();
        return ResultOk;
    }

    i32 setVolume(f32 volume) override {
        constexpr i32 SILENT_FLOAT = -8000;
        if (!m_buffer) return ResultBadHandle;
        // The bits tell getGain() what the card does itself, so that neither distance nor muffling
        // is applied twice. Without EAX the openness is multiplied in here.
        const f32 gain = getGain(volume, CardFades * isFadedByCard(*this) | CardMuffles * (m_eax != nullptr)) *
                         (m_eax ? 1 : getOpenness());
        // The level is held at 0 mB or below, as the buffer can't amplify. A silent float sample
        // gets -8000 where others get -10000.
        m_buffer->SetVolume(gain <= 0 && m_sound->m_format == FormatFloat ? SILENT_FLOAT
                                                                          : std::min(toMillibels(gain), 0));
        return ResultOk;
    }
    i32 setFrequency(f32 frequency) override {
        if (!m_buffer) return ResultBadHandle;
        m_buffer->SetFrequency(static_cast<u32>(getPitched(frequency)));
        return ResultOk;
    }
    i32 setPan(f32 pan) override {
        if (!m_buffer) return ResultBadHandle;
        if (m_mode & Mode3D) return ResultBadFormat;
        // Panning lowers the opposite side: -0.5 gives -602, which dims the right, 0.5 gives 602,
        // and the ends give -10000 and 10000.
        m_buffer->SetPan(pan < 0 ? toMillibels(1 + pan) : -toMillibels(1 - pan));
        return ResultOk;
    }
    i32 setMode(u32 flags) override {
        SMIX_TRY(ChannelReal::setMode(flags & ~(Mode2D | Mode3D)));  // its buffer is of one kind for good
        // Looping is handed over with Play, so a buffer that is already playing gets the call
        // again and goes on from where it is.
        return isHeard() ? play() : ResultOk;
    }
    i32 setLoopCount(i32 count) override {
        SMIX_TRY(ChannelReal::setLoopCount(count));
        return isHeard() ? play() : ResultOk;
    }
    i32 setFrame(u32 frame) override {
        u32 bytes = 0;
        if (!m_buffer) return ResultBadHandle;
        SMIX_TRY(samplesToBytes(frame, &bytes, m_sound->m_channels, m_sound->m_format));
        SMIX_TRY(toResult(m_buffer->SetPosition(bytes)));
        return isHeard() ? play() : ResultOk;  // a channel that moves here brings its own loops
    }
    u32 getFrame() override {
        u32 bytes = 0, frame = 0;
        if (m_buffer && !m_buffer->GetPosition(&bytes)) {
            bytesToSamples(bytes, &frame, m_sound->m_channels, m_sound->m_format);
        }
        return frame;
    }

    i32 update() override {
        if (!(m_mode & Mode3D)) return ResultOk;
        if (!m_buffer) return ResultBadHandle;
        const CardPlace at = getCardPlace(*this);
        m_buffer->SetDistances(at.minDistance, at.maxDistance);
        m_buffer->SetPosition3d(toCard(*m_system, at.position));
        setFrequency(m_owner->m_frequency);  // the Doppler pitch may have changed
        return setOcclusion();
    }
    i32 setReverb(i32 instance) override {
        m_reverbInstance = instance;
        return setOcclusion();
    }
    i32 setOcclusion() override {
        // Without EAX the old value is compared with itself and nothing is sent. If sending fails,
        // m_reverb keeps the old value, so the next call tries again.
        const ChannelReverb reverb = m_eax ? getCardReverb(*this, m_reverbInstance) : m_reverb;
        if (reverb != m_reverb) SMIX_TRY(m_card.eax.setSource(*m_eax, reverb));
        m_reverb = reverb;
        return ChannelReal::setOcclusion();
    }

private:
    i32 play() {  // goes on, if it plays already
        // The buffer plays either once or for ever: in a looping mode a loop count other than 0
        // repeats without end.
        return toResult(m_buffer->Play(m_mode & (ModeLoopNormal | ModeLoopBidi) && m_loopCount));
    }
    bool isHeard() const {
        bool isPlaying = false;
        return m_buffer && !m_buffer->IsPlaying(&isPlaying) && isPlaying;
    }

    Card& m_card;
    Held<IPlatDsoundBuffer> m_buffer;
    IPlatEax* m_eax = nullptr;
    i32 m_reverbInstance = 0;
    ChannelReverb m_reverb;  // that the card has
};

// ---- The output ----
class OutputDSound final : public Output {
public:
    ~OutputDSound() override { OutputDSound::close(); }
    i32 getType() const override { return OutputTypeDirectSound; }
    bool isPolled() const override { return true; }

    i32 getNumDrivers(i32* count) override {
        SMIX_TRY(listDrivers());
        *count = static_cast<i32>(m_drivers.size());
        return ResultOk;
    }
    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) override {
        SMIX_TRY(listDrivers());
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultBadParam;
        const PlatDsoundDriver& driver = m_drivers[static_cast<u32>(id)];
        if (name && nameLength > 0) StrCopy(name, driver.description.c_str(), static_cast<u32>(nameLength));
        if (guid) *guid = std::bit_cast<Guid>(driver.guid);
        return ResultOk;
    }
    i32 getDriverCaps(i32 id, DriverCaps* caps) override;

    i32 init(OutputSetup* setup) override;
    void close() override;
    i32 start() override;
    i32 stop() override {
        if (!m_ring) return ResultUninitialised;
        m_ring->m_buffer->Stop();
        m_ring.reset();
        return ResultOk;
    }
    i32 update() override {  // the places of listener and sources take effect together
        if (!m_listener || !m_pool3D.getCount()) return ResultOk;
        const Listener listener = getCardListener(*m_system);
        m_listener->SetPosition(toCard(*m_system, listener.position));
        m_listener->SetOrientation(toCard(*m_system, listener.forward), toCard(*m_system, listener.up));
        // The card wants metres per unit: with 100 units to the metre it gets 0.01. The factor
        // must not be 0.
        m_listener->SetDistanceFactor(1 / m_system->m_distanceFactor);
        m_listener->SetRolloffFactor(m_system->m_rolloffScale);
        m_listener->Commit();
        return ResultOk;
    }

    i32 getPosition(u32* frames) override {
        u32 play = 0, write = 0;
        if (m_ring->m_buffer->GetPosition(&play, &write)) return ResultOutputDriverCall;
        // A ring longer than was asked for reports the write cursor, one of the asked length the
        // play cursor. The ring must exist, so start() comes first.
        return bytesToSamples(m_extraBlocks ? write : play, frames, m_ring->m_channels, m_ring->m_format);
    }
    i32 lock(u32 offset, u32 bytes, RingArea* area) override {
        void* parts[2] = {};
        u32 sizes[2] = {};
        SMIX_TRY(m_ring->lockOwn(offset, bytes, &parts[0], &parts[1], &sizes[0], &sizes[1]));
        *area = {{static_cast<u8*>(parts[0]), sizes[0]}, {static_cast<u8*>(parts[1]), sizes[1]}};
        bool isPlaying = false;  // not after it was lost
        // Restoring in lockOwn() leaves the buffer stopped, so the loop is set going again.
        if (!m_ring->m_buffer->IsPlaying(&isPlaying) && !isPlaying) m_ring->m_buffer->Play(true);
        return ResultOk;
    }
    i32 unlock(const RingArea& area) override {
        return m_ring->unlockOwn(area.first.data(), area.second.data(), static_cast<u32>(area.first.size()),
                                 static_cast<u32>(area.second.size()));
    }

    bool hasSamples() const override { return true; }
    i32 getSampleMaxChannels(u32 mode, i32) override { return mode & Mode3D ? 1 : MAX_SPEAKERS; }
    i32 createSample(u32 mode, const WaveFormat* format, SoundI** sound) override {
        // A new sample stays with the unique_ptr until create() has succeeded, so a failure frees
        // it and leaves the caller's pointer null; an existing sample is filled again in place. A
        // null format gives a new sample without a buffer.
        std::unique_ptr<SampleDSound> made;
        if (!*sound) made = std::make_unique<SampleDSound>();
        auto* sample = made ? made.get() : static_cast<SampleDSound*>(*sound);
        if (format) SMIX_TRY(sample->create(m_card, mode, *format, m_graph->getFormat().speakerMode));
        if (made) *sound = made.release();
        return ResultOk;
    }
    i32 setReverbProperties(const ReverbProperties& properties) override {
        return m_eax ? m_card.eax.setProperties(*m_eax, properties) : ResultOk;
    }

private:
    i32 listDrivers();
    i32 open(i32 driver);
    void probeEax();

    std::vector<PlatDsoundDriver> m_drivers;
    Card m_card;
    Held<IPlatDsoundBuffer> m_primary;
    IPlatDsoundListener* m_listener = nullptr;  // of the primary buffer
    std::unique_ptr<SampleDSound> m_probe;      // through which the reverb is reached
    IPlatEax* m_eax = nullptr;                  // of the probe
    ChannelPool m_pool2D, m_pool3D;
    std::unique_ptr<SampleDSound> m_ring;  // of the mix
    u32 m_blockCount = 0;
};

i32 OutputDSound::listDrivers() {
    if (m_isDriverListValid) return ResultOk;
    if (!PlatDsoundGet()) return ResultOutputInit;
    m_drivers = PlatDsoundGet()->GetDrivers();
    // The entry without a GUID stands for the default device, which is listed again under its own
    // GUID.
    std::erase_if(m_drivers, [](const PlatDsoundDriver& driver) { return driver.guid == PlatGuid{}; });
    if (m_drivers.size() > MAX_DRIVERS) m_drivers.resize(MAX_DRIVERS);
    m_isDriverListValid = true;
    return ResultOk;
}

i32 OutputDSound::open(i32 driver) {
    constexpr u32 MOST_3D = 200;  // no card has more: it only says so
    close();
    SMIX_TRY(listDrivers());
    if (m_drivers.empty() || !PlatDsoundGet()) return ResultOutputInit;
    // A driver of -1 becomes 0 and a number past the end becomes the last one, so an old setting
    // still opens a device.
    const auto index = static_cast<std::size_t>(std::clamp<i32>(driver, 0, static_cast<i32>(m_drivers.size()) - 1));
    IPlatDsoundDevice* device = nullptr;
    if (PlatDsoundGet()->CreateDevice(&device, &m_drivers[index].guid)) return ResultOutputInit;
    m_card.device.reset(device);
    m_card.version = PlatDsoundGet()->GetVersion();
    m_card.caps = device->GetCaps();
    const PlatDsoundCaps& caps = m_card.caps;
    m_card.has2D = caps.free2d;
    // The 3D voices count as the card's own when some are free, the stated maximum is believable
    // at up to 200 and the driver isn't emulated.
    m_card.has3D = caps.free3d && caps.max3d && caps.max3d <= MOST_3D && !caps.isEmulated;
    if (!m_card.has3D) {
        m_card.caps.minRate = PlatDsoundCaps{}.minRate;
        m_card.caps.maxRate = PlatDsoundCaps{}.maxRate;
    }
    return ResultOk;
}

void OutputDSound::close() {
    // The order matters: the voices hold buffers and a reference to m_card, the reverb is muted
    // while the probe that leads to it is alive, and the listener is dropped before the primary
    // buffer that it came from. The card's device goes last.
    m_channelPool2D = m_channelPool3D = nullptr;
    m_pool2D = {};
    m_pool3D = {};
    if (m_eax) m_card.eax.mute(*m_eax);
    m_eax = nullptr;
    m_probe.reset();
    m_ring.reset();
    m_listener = nullptr;
    m_primary.reset();
    m_card = {};
}

// The highest level that the driver knows.
void OutputDSound::probeEax() {
    static constexpr struct {
        const PlatGuid& set;
        u32 property;
    } LEVEL_4[] = {{PLAT_EAX_4_CONTEXT, PLAT_EAX_ALL},       {PLAT_EAX_4_SLOTS[0], PLAT_EAX_SLOT_ALL},
                   {PLAT_EAX_4_SLOTS[1], PLAT_EAX_SLOT_ALL}, {PLAT_EAX_4_SLOTS[2], PLAT_EAX_SLOT_ALL},
                   {PLAT_EAX_4_SLOTS[3], PLAT_EAX_SLOT_ALL}, {PLAT_EAX_4_SOURCE, PLAT_EAX_ALL}};
    // The EAX properties are reached through a 3D buffer, so a short one is made and kept. If that
    // fails, the level stays 0.
    WaveFormat format;
    format.format = FormatPcm16;
    format.channels = 1;
    format.lengthPcm = 1024;
    SoundI* made = nullptr;
    if (createSample(Mode3D | ModeSingleInstance, &format, &made)) return;
    m_probe.reset(static_cast<SampleDSound*>(made));
    m_eax = m_probe->m_buffer->GetEax();
    if (!m_eax) return;
    u32& level = m_card.eax.m_level;
    // mute() goes by the level, so this is set before the test. The driver's answers alone don't
    // settle level 4: silencing the slots has to work, too.
    level = 4;
    if (std::ranges::all_of(LEVEL_4,
                            [&](const auto& needed) { return m_eax->CanGetAndSet(needed.set, needed.property); }) &&
        m_card.eax.mute(*m_eax))
        return;
    // The lower levels are tried from the top down; if neither is there, the level is 0 and the
    // mute that follows does nothing.
    level = m_eax->CanGetAndSet(PLAT_EAX_3_LISTENER, 0) ? 3 : m_eax->CanGetAndSet(PLAT_EAX_2_LISTENER, 0) ? 2 : 0;
    m_card.eax.mute(*m_eax);
}

i32 OutputDSound::getDriverCaps(i32 id, DriverCaps* caps) {
    // This closes whatever was open before, and the method closes again at its end, so it isn't
    // for an output that is in use.
    SMIX_TRY(open(id));
    const PlatDsoundCaps& card = m_card.caps;
    if (card.isEmulated) caps->caps |= CapsEmulated;
    if (m_card.has3D) caps->caps |= CapsHardware;
    if (m_card.version >= 9) caps->caps |= CapsAllFormats;
    caps->minRate = static_cast<i32>(card.minRate);
    caps->maxRate = static_cast<i32>(card.maxRate);
    caps->num2D = m_card.has2D ? static_cast<i32>(card.free2d) : PLAIN_VOICES;
    caps->num3D = m_card.has3D ? static_cast<i32>(card.free3d) : 0;
    caps->total = caps->num2D + caps->num3D;
    if (m_card.has3D) probeEax();
    caps->caps |= m_card.eax.getCaps();
    constexpr i32 MODES[] = {0,
                             SpeakerStereo,
                             SpeakerMono,
                             SpeakerQuad,
                             SpeakerStereo,
                             SpeakerSurround,
                             Speaker5Point1,
                             Speaker7Point1,
                             Speaker7Point1};
    // The low half tells the arrangement of the speakers: 6 gives Speaker5Point1. A 0 or a number
    // past the table leaves the caller's value as it was.
    const u32 speakers = m_card.device->GetSpeakers() & 0xFFFF;
    if (speakers && speakers < std::size(MODES)) caps->speakerMode = MODES[speakers];
    close();
    return ResultOk;
}

i32 OutputDSound::init(OutputSetup* setup) {
    SMIX_TRY(open(setup->driver));
    // Without this level the format of the primary buffer can't be set below.
    if (m_card.device->SetLevel(nullptr, PLAT_DSOUND_LEVEL_PRIORITY)) return ResultOutputAllocated;
    const MixFormat& format = setup->format;
    m_blockCount = static_cast<u32>(setup->blockCount);
    // With blocks of 1024 at 48000 Hz, 23 blocks last 490 ms and 24 last 512, so a block count of
    // 4 grows to 24 and m_extraBlocks becomes 20. The product is taken in 64 bits; the block
    // length must not be 0, or the loop wouldn't end.
    while (u64{m_blockCount} * format.blockLength * 1000 / static_cast<u32>(format.rate) < RING_MS)
        ++m_blockCount;
    m_extraBlocks = static_cast<i32>(m_blockCount) - setup->blockCount;

    const PlatDsoundDesc desc{.size = m_card.version < 8 ? PLAT_DSOUND_OLD_DESC_BYTES : PLAT_DSOUND_DESC_BYTES,
                              .flags = PLAT_DSOUND_PRIMARY | PLAT_DSOUND_3D,
                              .algorithm = {}};
    IPlatDsoundBuffer* primary = nullptr;
    if (m_card.device->CreateBuffer(desc, &primary)) return ResultOutputCreateBuffer;
    m_primary.reset(primary);
    m_primary->SetFormat({2, 44100, 16});
    m_listener = m_primary->GetListener();
    if (m_listener && m_card.has3D) probeEax();

    // Too few voices are as good as none: with a minimum of 32 and a maximum of 64, a count of 20
    // gives 0, 40 gives 40 and 100 gives 64.
    const auto limit = [](i32 count, i32 min, i32 max) { return count < min ? 0 : std::min(count, max); };
    const i32 count2D = m_card.has2D ? static_cast<i32>(m_card.caps.free2d) : PLAIN_VOICES;
    const i32 count3D = m_card.has3D ? static_cast<i32>(m_card.caps.free3d) : PLAIN_VOICES;
    for (i32 i = 0; i < limit(count2D, setup->hardware2DMin, setup->hardware2DMax); ++i)
        SMIX_TRY(m_pool2D.add(m_system, nullptr, std::make_unique<ChannelDSound>(m_card)));
    for (i32 i = 0; m_listener && i < limit(count3D, setup->hardware3DMin, setup->hardware3DMax); ++i)
        SMIX_TRY(m_pool3D.add(m_system, nullptr, std::make_unique<ChannelDSound>(m_card)));
    // The pools are made known once every voice is in, so an init() that fails halfway leaves both
    // pointers null.
    m_channelPool2D = &m_pool2D;
    m_channelPool3D = &m_pool3D;
    return ResultOk;
}

i32 OutputDSound::start() {
    const MixFormat& mix = m_graph->getFormat();
    WaveFormat format;
    format.format = mix.format;
    format.channels = mix.outputChannels;
    format.lengthPcm = m_blockCount * mix.blockLength;
    SoundI* made = nullptr;
    SMIX_TRY(createSample(Mode2D | ModeSingleInstance, &format, &made));
    m_ring.reset(static_cast<SampleDSound*>(made));
    // The volume is in millibels, so 0 is full level and not silence. The rate has to be set as
    // well, since create() starts each buffer at 44100.
    m_ring->m_buffer->SetVolume(0);
    m_ring->m_buffer->SetFrequency(static_cast<u32>(mix.rate));
    m_ring->m_buffer->SetPan(0);
    return toResult(m_ring->m_buffer->Play(true));
}

}  // namespace

std::unique_ptr<Output> createDSoundOutput() {
    return std::make_unique<OutputDSound>();
}

}  // namespace Smix
