/*
 * Runs a whole mixer from creation to release. Settings such as output, speaker mode and buffer
 * size are taken only before init, which opens the output, then builds the mixing graph, voices,
 * channels and reverbs on top of it. After that update must be called again and again: it moves
 * reverbs and channels on and, depending on the init flags, does the work of the stream and mixer
 * threads as well. close takes everything down in an order that keeps users ahead of what they
 * use, and it also cleans up after an init that failed halfway. The list of streams is shared with
 * the stream thread under a lock.
 */
#include "Mixer/System/SystemInternal.h"

#include <algorithm>

#include "Mixer/File/FileInternal.h"
#include "Mixer/Sound/StreamInternal.h"
#include "Platform/PlatTime.h"

namespace Smix {

// Slot 0 stays empty, as create searches from 1, so find gives null for index 0.
static SystemI* s_systems[MAX_SYSTEMS + 1];
// Systems that got through most of start. When the last one closes, the file threads end.
static i32 s_initialisedSystems;

// ---- Life ----
SystemI::SystemI() {
    // Left to right and back to front, from -1 to 1, in the order of the speaker indices.
    // setSpeakerMode comes after the loop, since it moves the front pair and switches speakers on
    // and off.
    constexpr f32 PLACES[MAX_SPEAKERS][2] = {{-1, 1}, {1, 1}, {0, 1}, {0, 0}, {-1, -1}, {1, -1}, {-1, 0}, {1, 0}};
    for (i32 i = 0; i < MAX_SPEAKERS; ++i) {
        m_speakers[static_cast<u32>(i)] = {i, PLACES[i][0], PLACES[i][1], getSpeakerAngle(PLACES[i][0], PLACES[i][1])};
    }
    setSpeakerMode(SpeakerStereo);
    m_soundGroup.m_name = "SMIX master group";
}

SystemI::~SystemI() {
    close();
    for (SoundI* sound = m_sounds.Head(); sound; sound = m_sounds.Next(sound))
        sound->forgetSystem();
    // Frees the slot, so that a later system may get the same index.
    if (s_systems[m_index] == this) s_systems[m_index] = nullptr;
}

i32 SystemI::create(SystemI** system) {
    if (!system) return ResultBadParam;
    *system = nullptr;
    const auto place = std::find(std::begin(s_systems) + 1, std::end(s_systems), nullptr);
    if (place == std::end(s_systems)) return ResultNoMemory;
    *place = *system = new SystemI;
    (*system)->m_index = static_cast<u32>(place - s_systems);
    return ResultOk;
}

SystemI* SystemI::find(u32 index) {
    return index <= MAX_SYSTEMS ? s_systems[index] : nullptr;
}

bool SystemI::isAlive(const SystemI* system) {
    // Compares addresses only and doesn't look into the system, so a pointer to one already
    // deleted may be asked about. Null is ruled out first, because it would match an empty slot.
    return system && std::ranges::find(s_systems, system) != std::end(s_systems);
}

i32 SystemI::release() {
    // Nobody may touch the system after this; it has to come from create.
    delete this;
    return ResultOk;
}

// ---- Settings ----
i32 SystemI::setOutput(i32 type) {
    if (m_isInitialised) return ResultAlreadyInitialised;
    if (type == OutputTypeAuto) type = OutputTypeOpenAL;
    if (m_output && m_output->getType() == type) return ResultOk;
    for (const OutputDescription& description : getOutputs()) {
        if (description.type != type) continue;
        // Remembered because close drops the output, and the next init makes a new one of this
        // type.
        m_outputType = type;
        return setOutput(description.make());
    }
    return ResultPluginMissing;
}

i32 SystemI::setOutput(std::unique_ptr<Output> output) {
    if (m_isInitialised) return ResultAlreadyInitialised;
    m_output = std::move(output);
    m_output->m_system = this;
    m_output->m_graph = &m_graph;
    return ResultOk;
}

i32 SystemI::setSoftwareChannels(i32 count) {
    if (m_isInitialised) return ResultAlreadyInitialised;
    if (count < 0) return ResultBadParam;
    m_softwareChannels = count;
    return ResultOk;
}

i32 SystemI::setDSPBufferSize(u32 blockLength, i32 blockCount) {
    if (m_isInitialised) return ResultAlreadyInitialised;
    if (!blockLength || blockCount < 2) return ResultBadParam;
    m_setup.format.blockLength = blockLength;
    m_setup.blockCount = blockCount;
    return ResultOk;
}

// The speakers in the order of the output's channels. Mono, stereo, 5.1 and 7.1 are beginnings of
// one list; quad and surround skip some speakers and need their own. The spans point to static
// arrays and stay valid.
std::span<const i32> getOutputSpeakers(i32 speakerMode) {
    static constexpr i32 ALL[] = {FrontLeft, FrontRight, Center,   LowFrequency,
                                  BackLeft,  BackRight,  SideLeft, SideRight};
    static constexpr i32 QUAD[] = {FrontLeft, FrontRight, BackLeft, BackRight};
    static constexpr i32 SURROUND[] = {FrontLeft, FrontRight, Center, BackLeft, BackRight};
    switch (speakerMode) {
        case SpeakerMono:
            return std::span(ALL).first(1);
        case SpeakerStereo:
        case SpeakerMatrix:
            return std::span(ALL).first(2);
        case SpeakerQuad:
            return QUAD;
        case SpeakerSurround:
            return SURROUND;
        case Speaker5Point1:
            return std::span(ALL).first(6);
        case Speaker7Point1:
            return ALL;
        default:
            return {};
    }
}

i32 SystemI::setSpeakerMode(i32 mode) {
    if (m_isInitialised) return ResultAlreadyInitialised;
    m_setup.format.speakerMode = mode;
    const std::span<const i32> outputs = getOutputSpeakers(mode);
    // A mode without a list is stored, but channel count and speakers stay as they were.
    if (outputs.empty()) return ResultOk;
    m_setup.format.outputChannels = static_cast<i32>(outputs.size());

    // Matrix has two output channels but is mixed for the five surround speakers, so these are the
    // active ones.
    const std::span<const i32> speakers = mode == SpeakerMatrix ? getOutputSpeakers(SpeakerSurround) : outputs;
    for (Speaker& speaker : m_speakers)
        speaker.isActive = std::ranges::find(speakers, speaker.index) != speakers.end();
    const f32 front = mode == SpeakerStereo ? 0 : 1;  // two speakers stand at the sides
    m_speakers[FrontLeft].y = m_speakers[FrontRight].y = front;
    for (const i32 i : {FrontLeft, FrontRight}) {
        Speaker& speaker = m_speakers[static_cast<u32>(i)];
        speaker.angle = getSpeakerAngle(speaker.x, speaker.y);
    }
    // Comes last, when the active speakers and their angles are settled.
    buildSpeakerRing();
    return ResultOk;
}

i32 SystemI::getNumDrivers(i32* count) {
    if (!count) return ResultBadParam;
    // Drivers may be asked for before init, so the output is made here when there is none.
    if (!m_output) SMIX_TRY(setOutput(m_outputType));
    if (!m_isInitialised) m_output->m_isDriverListValid = false;  // devices come and go
    return m_output->getNumDrivers(count);
}

i32 SystemI::getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) {
    i32 count = 0;
    // Counts the drivers afresh first, so that the id is checked against the current list.
    SMIX_TRY(getNumDrivers(&count));
    if (id < 0 || id >= count) return ResultBadParam;
    return m_output->getDriverInfo(id, name, nameLength, guid);
}

i32 SystemI::getDriverCaps(i32 id, u32* caps, i32* minRate, i32* maxRate, i32* speakerMode) {
    if (m_isInitialised) return ResultAlreadyInitialised;
    i32 count = 0;
    SMIX_TRY(getNumDrivers(&count));
    if (id < 0 || id >= count) return ResultBadParam;
    DriverCaps found;
    SMIX_TRY(m_output->getDriverCaps(id, &found));
    // Kept so that getHardwareChannels can answer before init, too.
    m_output->m_voices = found;
    if (caps) *caps = found.caps;
    if (minRate) *minRate = found.minRate;
    if (maxRate) *maxRate = found.maxRate;
    if (speakerMode) *speakerMode = found.speakerMode;
    return ResultOk;
}

i32 SystemI::getDriver(i32* driver) const {
    if (!driver) return ResultBadParam;
    *driver = m_setup.driver;
    return ResultOk;
}

i32 SystemI::getHardwareChannels(i32* num2D, i32* num3D, i32* total) const {
    i32 counts[3] = {};
    // Before init these are the numbers last found by getDriverCaps; afterwards they are counted
    // from the pools that the output really has.
    if (m_output && !m_isInitialised) {
        const DriverCaps& voices = m_output->m_voices;
        counts[0] = voices.num2D, counts[1] = voices.num3D, counts[2] = voices.total;
    } else if (m_output) {
        if (m_output->m_channelPool2D) counts[0] = m_output->m_channelPool2D->getCount();
        if (m_output->m_channelPool3D) counts[1] = m_output->m_channelPool3D->getCount();
        counts[2] = counts[0] + counts[1];
    }
    if (num2D) *num2D = counts[0];
    if (num3D) *num3D = counts[1];
    if (total) *total = counts[2];
    return ResultOk;
}

// ---- Start and stop ----
i32 SystemI::init(i32 maxChannels, u32 flags, void* extraDriverData) {
    if (maxChannels < 0 || maxChannels > MAX_CHANNELS) return ResultBadParam;
    // close also drops the output, so the next lines make a new one.
    if (m_isInitialised) close();
    m_setup.initFlags = flags;
    if (!m_output) SMIX_TRY(setOutput(m_outputType));
    const i32 result = start(maxChannels, extraDriverData);
    if (result) close();
    return result;
}

i32 SystemI::start(i32 maxChannels, void* extraDriverData) {
    m_setup.extraDriverData = extraDriverData;
    const i32 wanted = m_setup.format.speakerMode;
    // The output may change the setup to what the device can do. A different speaker mode is then
    // applied in full, which still works because m_isInitialised isn't set yet.
    SMIX_TRY(m_output->init(&m_setup));
    m_isOutputOpen = true;
    if (m_setup.format.speakerMode != wanted) SMIX_TRY(setSpeakerMode(m_setup.format.speakerMode));

    // Stays null without the software mixer, and the emulated channels then have no unit to belong
    // to.
    DSPI* group = nullptr;
    if (!(m_setup.initFlags & InitSoftwareDisable)) {
        SMIX_TRY(startMixer());
        group = m_group.unit;
    }
    for (i32 i = 0; i < maxChannels; ++i) {
        SMIX_TRY(m_emulatedPool.add(this, group, std::make_unique<ChannelEmulated>()));
    }
    m_channels = std::make_unique<ChannelI[]>(static_cast<u32>(maxChannels));
    m_channelCount = maxChannels;
    for (i32 i = 0; i < maxChannels; ++i) {
        m_channels[static_cast<u32>(i)].init(this, i);
        m_freeChannels.Link(&m_channels[static_cast<u32>(i)]);
    }

    m_reverb = std::make_unique<ReverbI>(this, ReverbOwn);
    m_ambientReverb = std::make_unique<ReverbI>(this, ReverbOwn);
    // Bare pointers to what the two members own, so close clears this list before it destroys
    // them.
    m_allReverbs = {m_reverb.get(), m_ambientReverb.get()};
    m_isUpdated = false;
    if (m_setup.initFlags & InitProfile) SMIX_TRY(profileCreate(0));
    // Set before the output starts: if that fails, init calls close, which takes the count down
    // again only when this is true.
    m_isInitialised = true;
    ++s_initialisedSystems;

    SMIX_TRY(m_output->start());
    if (m_output->isPolled()) {
        SMIX_TRY(m_polledMixer.start(m_output.get(), m_setup.blockCount, m_setup.initFlags & InitMixFromUpdate));
    }
    return ResultOk;
}

i32 SystemI::startMixer() {
    SMIX_TRY(m_graph.init(m_setup.format, m_softwareChannels * 2 + 1));
    // Read back, because the graph has the last word on the format, and the rate is used below.
    m_setup.format = m_graph.getFormat();
    // A plain function pointer can't capture anything, so the system comes in as context. Without
    // this call channels would keep pointers to units that are gone.
    m_graph.m_onUnitReleased = [](void* system, DSPI* unit) {
        SystemI& self = *static_cast<SystemI*>(system);
        for (i32 i = 0; i < self.m_channelCount; ++i)
            self.m_channels[static_cast<u32>(i)].forgetDSP(unit);
    };
    m_graph.m_onUnitReleasedContext = this;

    // The group's unit must exist before the voices are made, as each of them is given it.
    SMIX_TRY(m_graph.create({.name = "ChannelGroup:SMIX master group"}, &m_group.unit));
    m_group.unit->setDefaults(static_cast<f32>(m_setup.format.rate), -1, -1, -1);
    m_group.unit->setActive(true);
    SMIX_TRY(m_graph.getTargetUnit()->addInputQueued(m_group.unit));
    for (i32 i = 0; i < m_softwareChannels; ++i) {
        SMIX_TRY(m_softwarePool.add(this, m_group.unit, std::make_unique<ChannelSoftware>()));
    }
    return ResultOk;
}

i32 SystemI::close() {
    // The loader goes first, since it opens sounds in this system. Channels stop next, while graph
    // and output still exist.
    m_loader.shutdown();
    for (i32 i = 0; i < m_channelCount; ++i)
        m_channels[static_cast<u32>(i)].stop();
    m_streamThread.stop();
    for (Stream* stream : m_streams) {  // the thread that reads their files ahead ends, too
        stream->m_openState = OpenFailed;
        stream->m_codec = nullptr;
    }
    m_streams.clear();
    if (m_isOutputOpen) {
        m_polledMixer.stop();
        m_output->recordStop();
        m_output->stop();
    }

    m_isAmbientActive = false;
    // Reverbs release their units when destroyed, so they and the voices must go before the graph
    // closes.
    m_allReverbs.clear();
    m_reverbZones.clear();
    m_ambientReverb.reset();
    m_reverb.reset();
    m_channels.reset();
    m_channelCount = 0;
    m_softwarePool = {};
    m_emulatedPool = {};
    // The channels are gone by now, so units released while the graph closes must not be reported
    // to them.
    m_graph.m_onUnitReleased = nullptr;
    m_graph.close();
    m_group = {};
    // Also true after an init that failed once the output was open; if it never opened, the output
    // is kept for another try.
    if (m_isOutputOpen) {
        m_output->close();
        m_output.reset();
    }
    m_isOutputOpen = false;
    if (m_isInitialised && m_setup.initFlags & InitProfile) profileRelease();
    // An init that failed before it was counted must not lower the count.
    if (m_isInitialised && !--s_initialisedSystems) shutdownFileThreads();
    m_isInitialised = false;
    return ResultOk;
}

i32 SystemI::update() {
    if (!m_isInitialised) return ResultUninitialised;
    m_updateMeter.stampIn();
    const u32 now = PlatTimeMs();
    // The first update has nothing to measure from and takes 0. Unsigned subtraction survives the
    // clock's wrap: from 0xFFFFFFF0 to 0x10 is 32 ms.
    const u32 elapsed = m_isUpdated ? now - m_lastUpdateMs : 0;
    m_lastUpdateMs = now;
    m_isUpdated = true;

    update3DReverbs();
    const i32 result = updateChannels(elapsed);
    if (m_setup.initFlags & InitSoftwareDisable) {
        // No mixer moves the clock in this mode, so the time passed does: 20 ms at 48000 Hz are
        // 960 samples. In 32 bits the product would overflow after some 89 seconds without an
        // update.
        m_graph.advanceClock(u64{elapsed} * static_cast<u32>(m_setup.format.rate) / 1000);
    }
    // Keeps the output's own work out of the measured update time.
    m_updateMeter.pause(true);
    m_output->update();
    m_updateMeter.pause(false);
    // These flags hold for one update, so they are cleared once reverbs, channels and output have
    // run.
    for (Listener& listener : m_listeners)
        listener.hasMoved = listener.hasTurned = false;
    m_updateMeter.stampOut();

    if (m_setup.initFlags & InitStreamFromUpdate) streamStep(this);
    if (m_setup.initFlags & InitMixFromUpdate && m_output->isPolled()) m_polledMixer.wake();
    if (m_setup.initFlags & InitProfile) profileUpdate(m_graph, getCPUUsage(), elapsed);
    // A failure in the channels doesn't hold up the rest; it is only reported at the end.
    return result;
}

// ---- Streams ----
i32 SystemI::addStream(Stream* stream) {
    const CAutoLock lock(m_streamLock);
    m_streams.push_back(stream);
    // The first stream starts the thread, unless update does that work itself.
    if (m_setup.initFlags & InitStreamFromUpdate || m_streamThread.isRunning()) return ResultOk;
    return m_streamThread.start(u"SMIX stream thread", streamStep, this, PLAT_PRIORITY_HIGH, false, 10);
}

void SystemI::removeStream(Stream* stream) {
    // streamStep holds this lock for its whole round, so once this returns the stream thread no
    // longer works on the stream.
    const CAutoLock lock(m_streamLock);
    std::erase(m_streams, stream);
}

// Called by the stream thread or by update, which is why it takes the system as a bare pointer.
void SystemI::streamStep(void* system) {
    SystemI& self = *static_cast<SystemI*>(system);
    self.m_streamMeter.stampIn();
    const CAutoLock lock(self.m_streamLock);
    for (Stream* stream : self.m_streams)
        stream->getChannel().streamWork();
    self.m_streamMeter.stampOut();
}

ProfileUsage SystemI::getCPUUsage() const {
    return {m_graph.m_meter.getUsage(), m_streamMeter.getUsage(), m_updateMeter.getUsage()};
}

}  // namespace Smix
