#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "Base/Str.h"
#include "Mixer/Output/CardInternal.h"
#include "Platform/PlatAudio.h"
#include "Platform/PlatTime.h"

// Plays the mix through one OpenAL source, as a queue of blocks. The other sources play single sounds, which the
// library places and the card mixes.

namespace Smix {

namespace {

constexpr i32 RATE = 44100;
constexpr u32 MAX_DRIVERS = 32;
constexpr i32 VOICES[] = {8, 8, 30, 60, 60, 128};  // by the level of EAX, with those that the mix takes

ALenum getBufferFormat(i32 channels) {  // 0: the library has none
    switch (channels) {
        case 1:
            return AL_FORMAT_MONO16;
        case 2:
            return AL_FORMAT_STEREO16;
        case 4:
            return alGetEnumValue("AL_FORMAT_QUAD16");
        case 6:
            return alGetEnumValue("AL_FORMAT_51CHN16");
        case 7:
            return alGetEnumValue("AL_FORMAT_61CHN16");
        case 8:
            return alGetEnumValue("AL_FORMAT_71CHN16");
        default:
            return 0;
    }
}

// ---- Voices ----
struct Source {
    ALuint name = 0;
    std::vector<ALuint> buffers, free;  // all, and those that aren't in its queue
    bool isTaken = false;
    u32 recycledMs = 0;

    void recycle(u32 blockFrames) {
        ALint played = 0;
        alGetSourcei(name, AL_BUFFERS_PROCESSED, &played);
        if (played && PlatAudioIsGone()) played = std::min(played, countByClock(blockFrames));
        const std::size_t count = free.size();
        free.resize(count + static_cast<std::size_t>(played));
        alSourceUnqueueBuffers(name, played, free.data() + count);
    }
    // Without a device all is played at once, but the game's sounds take their time.
    ALint countByClock(u32 blockFrames) {
        const u32 now = PlatTimeMs(), passed = std::min(now - recycledMs, 1000u);
        const u32 blocks = passed * RATE / 1000 / blockFrames;
        if (blocks) recycledMs = now - (passed - blocks * blockFrames * 1000 / RATE);
        return static_cast<ALint>(blocks);
    }
    void giveBack() {
        alSourceStop(name);
        alSourcei(name, AL_BUFFER, 0);
        free = buffers;
        isTaken = false;
    }
};

class Eax final : public IPlatEax {
public:
    Eax(const PlatAudioEax& calls, ALuint source) : m_calls(calls), m_source(source) {}
    bool CanGetAndSet(const PlatGuid&, u32) override { return true; }
    bool Set(const PlatGuid& set, u32 property, std::span<const u8> value) override {
        alGetError();
        m_calls.set(&set, property, m_source, const_cast<u8*>(value.data()), static_cast<ALuint>(value.size()));
        return !alGetError();
    }
    bool Get(const PlatGuid& set, u32 property, std::span<u8> value) override {
        alGetError();
        m_calls.get(&set, property, m_source, value.data(), static_cast<ALuint>(value.size()));
        return !alGetError();
    }

private:
    const PlatAudioEax& m_calls;
    const ALuint m_source;
};

struct Card {
    std::vector<Source> sources;
    PlatAudioEax calls;
    EaxReverb eax;
};

i32 getSpeakerMode(i32 channels) {
    constexpr i32 MODES[] = {SpeakerMono, SpeakerStereo, SpeakerQuad, Speaker5Point1, Speaker7Point1};
    const auto mode = std::ranges::find(MODES, channels, speakerModeChannels);
    return mode == std::end(MODES) ? SpeakerRaw : *mode;
}

// The mixer's units make a sound ready, as for its own voices. Then each channel goes to a source of its own. The
// mixer's thread refills the queues; everything that it reads changes under the lock that keeps it out.
class ChannelOpenAL final : public ChannelSoftware {
public:
    explicit ChannelOpenAL(Card& card) : m_card(card) {}

    i32 init(i32 index, SystemI* system, DSPI*) override {
        SMIX_TRY(ChannelSoftware::init(index, system, nullptr));
        return m_dspHead.setTreeLevel(0);
    }
    i32 alloc() override;
    i32 stop() override;
    i32 update() override;
    i32 setPaused(bool isPaused) override;
    i32 setVolume(f32 volume) override;
    i32 setPan(f32 pan) override;
    i32 setSpeakerMix(const SpeakerMix& mix) override;
    i32 setSpeakerLevels(i32 row, const f32* levels, i32 count) override;
    i32 setOcclusion() override {
        SMIX_TRY(applyReverb());
        return ChannelSoftware::setOcclusion();
    }
    i32 setReverb(i32 instance) override {
        m_reverbInstance = instance;
        return setOcclusion();
    }
    void refill(std::span<i16> block);  // the mixer is locked out

private:
    bool isRingingOut() override;
    i32 applyReverb();
    void place(const Source& source, const Coord3f& position, f32 minDistance = 1, f32 maxDistance = 1) {
        alSourcei(source.name, AL_SOURCE_RELATIVE, m_mode & Mode3D ? 0 : 1);
        alSource3f(source.name, AL_POSITION, position.x, position.y, position.z);
        alSourcef(source.name, AL_REFERENCE_DISTANCE, minDistance);
        alSourcef(source.name, AL_MAX_DISTANCE, maxDistance);
    }
    template <class Call>
    i32 forEachEax(Call call) {
        for (const Source* source : m_sources) {
            Eax eax(m_card.calls, source->name);
            SMIX_TRY(call(eax));
        }
        return ResultOk;
    }

    Card& m_card;
    std::vector<Source*> m_sources;  // one for each channel, as far as there were any
    f32 m_levels[MAX_SPEAKERS] = {};
    i32 m_reverbInstance = 0;
    ChannelReverb m_reverb;  // that the card has
};

i32 ChannelOpenAL::alloc() {
    SMIX_TRY(ChannelSoftware::alloc());
    const i32 mode = m_system->getFormat().speakerMode;
    const bool isPlain = mode == SpeakerMono || mode == SpeakerQuad || mode == Speaker5Point1 || mode == Speaker7Point1;
    const i32 wanted = std::min(isPlain ? speakerModeChannels(mode) : 2, m_sound->m_channels);
    for (Source& source : m_card.sources) {
        if (static_cast<i32>(m_sources.size()) == wanted) break;
        if (source.isTaken) continue;
        source.isTaken = true;
        m_sources.push_back(&source);
        place(source, {});
    }
    std::ranges::fill(m_levels, 1.0f);
    m_reverbInstance = 0;
    m_reverb = {};
    return m_card.eax.m_level ? forEachEax([&](IPlatEax& eax) { return m_card.eax.resetSource(eax); }) : ResultOk;
}

i32 ChannelOpenAL::stop() {
    DSPGraph& graph = m_system->m_graph;
    graph.lockDSP();
    for (Source* source : m_sources)
        source->giveBack();
    m_sources.clear();
    const i32 result = ChannelSoftware::stop();
    graph.unlockDSP();
    return result;
}

i32 ChannelOpenAL::setPaused(bool isPaused) {
    DSPGraph& graph = m_system->m_graph;
    graph.lockDSP();
    const i32 result = ChannelSoftware::setPaused(isPaused);
    for (const Source* source : m_sources)
        if (isPaused) alSourcePause(source->name);  // the next refill plays it again
    graph.unlockDSP();
    return result;
}

bool ChannelOpenAL::isRingingOut() {
    DSPGraph& graph = m_system->m_graph;
    graph.lockDSP();
    const bool isQueued = !m_sources.empty() && m_sources[0]->free.size() < m_sources[0]->buffers.size();
    graph.unlockDSP();
    return isQueued;
}

void ChannelOpenAL::refill(std::span<i16> block) {
    if (!has(VoiceStarted) || has(VoicePaused)) return;
    for (Source* source : m_sources)
        source->recycle(static_cast<u32>(block.size()));
    const i32 wanted = std::max(static_cast<i32>(m_sources.size()), 1);
    while (!m_waveTable.has(DSPIdle) &&
           std::ranges::none_of(m_sources, [](const Source* source) { return source->free.empty(); })) {
        u32 frames = static_cast<u32>(block.size());
        f32* mixed = nullptr;
        i32 channels = 0;
        if (m_system->m_graph.readBlock(&m_dspHead, wanted, getSpeakerMode(wanted), &frames, &mixed, &channels)) return;
        if (m_sources.empty()) return;  // nobody hears it, but its time runs
        for (i32 i = 0; i < wanted; ++i) {
            Source& source = *m_sources[static_cast<u32>(i)];
            const ALuint buffer = source.free.back();
            source.free.pop_back();
            if (i < channels) {
                convertFormat(block.data(), mixed + i, FormatPcm16, FormatFloat, frames, 1, channels);
            } else {
                std::ranges::fill(block, i16{0});
            }
            alBufferData(buffer, AL_FORMAT_MONO16, block.data(), static_cast<ALsizei>(frames * sizeof(i16)), RATE);
            alSourceQueueBuffers(source.name, 1, &buffer);
        }
    }
    if (m_sources.empty() || m_sources[0]->free.size() == m_sources[0]->buffers.size()) return;
    ALint state = 0;
    alGetSourcei(m_sources[0]->name, AL_SOURCE_STATE, &state);
    if (state == AL_PLAYING) return;
    ALuint names[MAX_SPEAKERS] = {};
    std::ranges::transform(m_sources, names, &Source::name);
    alSourcePlayv(static_cast<ALsizei>(m_sources.size()), names);
}

i32 ChannelOpenAL::setVolume(f32 volume) {
    const bool hasEax = m_card.eax.m_level;
    const u32 cardWork = CardFades * isFadedByCard(*this) | CardMuffles * hasEax;
    const f32 gain = getGain(volume, cardWork) * (hasEax ? 1 : muffle());
    for (std::size_t i = 0; i < m_sources.size(); ++i)
        alSourcef(m_sources[i]->name, AL_GAIN, gain * m_levels[i]);
    return ResultOk;
}

// A sound of one channel moves between the front speakers. One of several has them at their places, as long as it isn't
// panned.
i32 ChannelOpenAL::setPan(f32 pan) {
    constexpr f32 SIDE = 0.5235988f;  // radians
    constexpr Coord3f PLACES[MAX_SPEAKERS] = {{-0.5f, 0, -0.866f}, {0.5f, 0, -0.866f}, {0, 0, -1}, {0, 0, 0},
                                              {-0.5f, 0, 0.866f},  {0.5f, 0, 0.866f},  {-1, 0, 0}, {1, 0, 0}};
    if (m_mode & Mode3D) return ResultBadParam;
    const std::span<const i32> speakers = getOutputSpeakers(getSpeakerMode(m_sound->m_channels));
    const bool isWhole = m_sound->m_channels > 1 && pan == 0;
    for (std::size_t i = 0; i < m_sources.size(); ++i) {
        place(*m_sources[i], !isWhole              ? Coord3f{std::sin(pan * SIDE), 0, -std::cos(pan * SIDE)}
                             : i < speakers.size() ? PLACES[speakers[i]]
                                                   : Coord3f{});
    }
    return ResultOk;
}

i32 ChannelOpenAL::setSpeakerMix(const SpeakerMix& mix) {
    const f32 levels[MAX_SPEAKERS] = {mix.frontLeft, mix.frontRight, mix.center,   mix.lfe,
                                      mix.backLeft,  mix.backRight,  mix.sideLeft, mix.sideRight};
    if (m_card.eax.m_level == 5) {
        const bool is3D = m_owner->m_level3D >= 0.5f;
        return forEachEax([&](IPlatEax& eax) { return m_card.eax.setSpeakers(eax, 0, levels, is3D); });
    }
    if (m_sound->m_channels == 1) return ChannelReal::setSpeakerMix(mix);
    const std::span<const i32> speakers = getOutputSpeakers(getSpeakerMode(m_sound->m_channels));
    for (std::size_t i = 0; i < speakers.size(); ++i)
        m_levels[i] = levels[speakers[i]];
    SMIX_TRY(setPan(0));
    return setVolume(m_owner->has(ChannelMuted) ? 0 : m_owner->m_volume);
}

i32 ChannelOpenAL::setSpeakerLevels(i32 row, const f32* levels, i32 count) {
    if (m_card.eax.m_level != 5) return ChannelReal::setSpeakerLevels(row, levels, count);
    const std::span<const i32> speakers = getOutputSpeakers(m_system->getFormat().speakerMode);
    const i32 speaker = speakers.empty() ? row : speakers[static_cast<u32>(row)];
    return forEachEax([&, next = levels](IPlatEax& eax) mutable {
        if (next == levels + count) return i32{ResultOk};
        return m_card.eax.setSpeakers(eax, speaker, {next++, 1}, m_owner->m_level3D >= 0.5f);
    });
}

i32 ChannelOpenAL::applyReverb() {
    if (!m_card.eax.m_level) return ResultOk;
    const ChannelReverb reverb = getCardReverb(*this, m_reverbInstance);
    if (reverb == m_reverb) return ResultOk;
    SMIX_TRY(forEachEax([&](IPlatEax& eax) { return m_card.eax.setSource(eax, reverb); }));
    m_reverb = reverb;
    return ResultOk;
}

// OpenAL's space is right-handed.
Coord3f toCard(const SystemI& system, const Coord3f& vector) {
    return {vector.x, vector.y, system.getInitFlags() & InitRightHanded3D ? vector.z : -vector.z};
}

i32 ChannelOpenAL::update() {
    constexpr f32 RADIANS = 0.017453292f;
    if (!(m_mode & Mode3D)) return ResultOk;
    if (!m_sound || !m_owner) return ResultBadHandle;
    const CardPlace at = getCardPlace(*this);
    const Listener listener = getCardListener(*m_system);
    const Coord3f center = toCard(*m_system, listener.position), up = toCard(*m_system, listener.up);
    const Coord3f offset = toCard(*m_system, at.position) - center;
    const auto channels = static_cast<i32>(m_sources.size());
    for (i32 i = 0; i < channels; ++i) {
        const Source& source = *m_sources[static_cast<u32>(i)];
        const f32 share = channels > 1 ? getSpreadShare(i, channels) : 0;
        const f32 turn = -share * m_owner->m_spread3D / 2 * RADIANS, c = std::cos(turn);
        const Coord3f turned =
            offset * c + MathCross(up, offset) * std::sin(turn) + up * (MathDot(up, offset) * (1 - c));
        place(source, center + turned, at.minDistance, at.maxDistance);
        alSourcef(source.name, AL_ROLLOFF_FACTOR, m_system->m_rolloffScale);
    }
    setFrequency(m_owner->m_frequency);  // the Doppler pitch may have changed
    return setOcclusion();
}

// ---- The output ----
class OutputOpenAL : public Output {
public:
    ~OutputOpenAL() override { OutputOpenAL::close(); }
    i32 getType() const override { return OutputTypeOpenAL; }
    bool isPolled() const override { return true; }

    i32 getNumDrivers(i32* count) override {
        listDrivers();
        *count = static_cast<i32>(m_drivers.size());
        return ResultOk;
    }

    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) override {
        listDrivers();
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultBadParam;
        if (name && nameLength > 0) StrCopy(name, m_drivers[id].c_str(), static_cast<u32>(nameLength));
        if (guid) *guid = {};
        return ResultOk;
    }

    i32 getDriverCaps(i32 id, DriverCaps* caps) override {
        listDrivers();
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultBadParam;
        SMIX_TRY(open(id, &caps->speakerMode));
        caps->caps |= CapsHardware | CapsOutputFormats | m_card.eax.getCaps();
        caps->minRate = caps->maxRate = RATE;
        caps->num2D = caps->num3D = caps->total = VOICES[m_card.eax.m_level];
        close();
        return ResultOk;
    }

    i32 init(OutputSetup* setup) override {
        listDrivers();
        if (m_drivers.empty()) return ResultOutputInit;
        i32 speakerMode = 0;
        SMIX_TRY(open(std::clamp<i32>(setup->driver, 0, static_cast<i32>(m_drivers.size()) - 1), &speakerMode));
        m_voiceCount = std::min(VOICES[m_card.eax.m_level], setup->hardware3DMax) - setup->format.outputChannels;
        if (m_voiceCount < 0) return ResultOutputInit;
        setup->format.rate = RATE;
        setup->format.format = FormatPcm16;
        m_blockFrames = setup->format.blockLength;
        m_blockCount = static_cast<u32>(setup->blockCount);
        m_blockBytes = m_blockFrames * static_cast<u32>(setup->format.outputChannels) * sizeof(i16);
        m_format = getBufferFormat(setup->format.outputChannels);
        if (!m_format) return ResultOutputDriverCall;
        if (!m_ring.alloc(std::size_t{m_blockBytes} * m_blockCount)) return ResultNoMemory;
        alGetError();
        alGenSources(1, &m_mix.name);
        m_mix.buffers.resize(m_blockCount);
        if (alGetError()) return ResultOutputInit;
        alGenBuffers(static_cast<ALsizei>(m_blockCount), m_mix.buffers.data());
        return alGetError() ? ResultOutputInit : ResultOk;
    }

    void close() override {
        if (!m_context) return;
        stop();
        if (m_mix.name) alDeleteSources(1, &m_mix.name);
        if (!m_mix.buffers.empty()) alDeleteBuffers(static_cast<ALsizei>(m_mix.buffers.size()), m_mix.buffers.data());
        m_mix = {};
        m_ring.release();
        PlatAudioClose(std::exchange(m_context, nullptr));
    }

    i32 start() override {  // with silence; the mixer follows
        m_written = 0;
        SMIX_TRY(makeVoices());
        for (const ALuint buffer : m_mix.buffers)
            alBufferData(buffer, m_format, m_ring.data(), static_cast<ALsizei>(m_blockBytes), RATE);
        alSourceQueueBuffers(m_mix.name, static_cast<ALsizei>(m_blockCount), m_mix.buffers.data());
        alSourcei(m_mix.name, AL_SOURCE_RELATIVE, 1);  // one channel has a place, which is the listener's
        m_mix.free.clear();
        alSourcePlay(m_mix.name);
        return ResultOk;
    }

    i32 stop() override {
        m_mix.giveBack();
        m_channelPool2D = m_channelPool3D = nullptr;
        m_pool = {};
        for (const Source& source : m_card.sources) {
            alDeleteSources(1, &source.name);
            alDeleteBuffers(static_cast<ALsizei>(source.buffers.size()), source.buffers.data());
        }
        m_card.sources.clear();
        return ResultOk;
    }

    i32 update() override {
        const Listener listener = getCardListener(*m_system);
        const Coord3f position = toCard(*m_system, listener.position), forward = toCard(*m_system, listener.forward),
                      up = toCard(*m_system, listener.up);
        const f32 orientation[] = {forward.x, forward.y, forward.z, up.x, up.y, up.z};
        alListener3f(AL_POSITION, position.x, position.y, position.z);
        alListenerfv(AL_ORIENTATION, orientation);
        return ResultOk;
    }

    void postMix() override {
        m_graph->lockDSP();
        for (i32 i = 0; i < m_pool.getCount(); ++i)
            static_cast<ChannelOpenAL*>(m_pool.get(i))->refill({m_block.data(), m_block.count()});
        m_graph->unlockDSP();
    }

    // ---- Voices ----
    bool hasSamples() const override { return true; }
    i32 getSampleMaxChannels(u32, i32) override { return MAX_VOICES; }
    i32 createSample(u32 mode, const WaveFormat* format, SoundI** sound) override {  // the mixer's units read it
        std::unique_ptr<SampleSoftware> made;
        if (!*sound) made = std::make_unique<SampleSoftware>();
        auto* sample = made ? made.get() : static_cast<SampleSoftware*>(*sound);
        if (format) SMIX_TRY(sample->alloc(*format, !(mode & ModeMemoryPoint)));
        if (made) *sound = made.release();
        return ResultOk;
    }
    i32 setReverbProperties(const ReverbProperties& properties) override {
        Eax mix(m_card.calls, m_mix.name), card(m_card.calls, 0);
        if (m_card.eax.muteSource(mix)) return ResultInternal;  // it has its reverb already
        return m_card.eax.setProperties(card, properties);
    }

    i32 getPosition(u32* frames) override {
        if (!m_ring) return ResultBadParam;
        m_mix.recycle(m_blockFrames);
        // When it ran dry, all but one can be filled: a whole round would look like none.
        const u32 blocks = std::min(static_cast<u32>(m_mix.free.size()), m_blockCount - 1);
        *frames = (m_written + blocks) % m_blockCount * m_blockFrames;
        return ResultOk;
    }

    i32 lock(u32 offset, u32 bytes, RingArea* area) override {
        area->first = {m_ring.data() + offset, bytes};
        return ResultOk;
    }

    i32 unlock(const RingArea& area) override {
        m_mix.recycle(m_blockFrames);  // if it ran dry meanwhile, what it has played would come again
        if (m_mix.free.empty()) return ResultOutputDriverCall;
        const ALuint buffer = m_mix.free.back();
        m_mix.free.pop_back();
        alBufferData(buffer, m_format, area.first.data(), static_cast<ALsizei>(m_blockBytes), RATE);
        alSourceQueueBuffers(m_mix.name, 1, &buffer);
        m_written = (m_written + 1) % m_blockCount;
        ALint state = 0;
        alGetSourcei(m_mix.name, AL_SOURCE_STATE, &state);
        if (state != AL_PLAYING) alSourcePlay(m_mix.name);
        return ResultOk;
    }

private:
    i32 open(i32 driver, i32* speakerMode) {
        close();
        const char* error = nullptr;
        m_context = PlatAudioOpen({}, &error, driver ? m_drivers[static_cast<u32>(driver)].c_str() : nullptr);
        if (!m_context) return ResultOutputInit;
        m_card.calls = PlatAudioGetEax();
        m_card.eax = {};
        m_card.eax.m_level = m_card.calls.level;
        if (m_card.eax.m_level < 5) return ResultOk;
        constexpr u32 SPEAKERS = 7, SESSION = 8;
        constexpr i32 MODES[] = {SpeakerStereo, SpeakerStereo, SpeakerQuad, Speaker5Point1, SpeakerRaw, Speaker7Point1};
        const PlatEaxWord session[] = {6, 2};
        u32 speakers = 0;
        Eax eax(m_card.calls, 0);
        eax.Set(PLAT_EAX_5_CONTEXT, SESSION, PlatEaxToBytes(session));
        if (!eax.Get(PLAT_EAX_5_CONTEXT, SPEAKERS, {reinterpret_cast<u8*>(&speakers), sizeof speakers})) speakers = 0;
        if (speakers < std::size(MODES)) *speakerMode = MODES[speakers];
        return ResultOk;
    }

    i32 makeVoices() {  // as many as the card has sources for
        if (m_system->getInitFlags() & InitSoftwareDisable) return ResultOk;
        if (!m_block.alloc(m_blockFrames)) return ResultNoMemory;
        alGetError();
        for (i32 i = 0; i < m_voiceCount; ++i) {
            Source source;
            alGenSources(1, &source.name);
            if (alGetError()) break;
            source.buffers.resize(m_blockCount);
            alGenBuffers(static_cast<ALsizei>(m_blockCount), source.buffers.data());
            if (alGetError()) {
                alDeleteSources(1, &source.name);
                break;
            }
            source.free = source.buffers;
            m_card.sources.push_back(std::move(source));
        }
        for (std::size_t i = 0; i < m_card.sources.size(); ++i)
            SMIX_TRY(m_pool.add(m_system, nullptr, std::make_unique<ChannelOpenAL>(m_card)));
        m_channelPool2D = m_channelPool3D = &m_pool;
        return ResultOk;
    }

    void listDrivers() {  // the user's choice stands first
        if (m_isDriverListValid) return;
        m_drivers.clear();
        const bool listsAll = alcIsExtensionPresent(nullptr, "ALC_ENUMERATE_ALL_EXT");
        const auto add = [&](const char* name) {
            if (std::ranges::find(m_drivers, name) == m_drivers.end() && m_drivers.size() < MAX_DRIVERS)
                m_drivers.push_back(name);
        };
        const char* name =
            alcGetString(nullptr, listsAll ? ALC_DEFAULT_ALL_DEVICES_SPECIFIER : ALC_DEFAULT_DEVICE_SPECIFIER);
        if (name && *name) add(name);
        name = alcGetString(nullptr, listsAll ? ALC_ALL_DEVICES_SPECIFIER : ALC_DEVICE_SPECIFIER);
        for (; name && *name; name += StrLen(name) + 1)
            add(name);
        m_isDriverListValid = true;
    }

    std::vector<std::string> m_drivers;
    ALCcontext* m_context = nullptr;
    Source m_mix;
    ALenum m_format = 0;
    TBuffer<u8> m_ring;
    u32 m_blockFrames = 0, m_blockBytes = 0, m_blockCount = 0;
    u32 m_written = 0;  // blocks, around the ring

    Card m_card;
    ChannelPool m_pool;
    i32 m_voiceCount = 0;
    TBuffer<i16> m_block;  // on its way from the units to a source
};

}  // namespace

std::unique_ptr<Output> createOpenALOutput() {
    return std::make_unique<OutputOpenAL>();
}

}  // namespace Smix
