#pragma once
#include <array>
#include <memory>
#include <vector>

#include "Mixer/Channel/ChannelInternal.h"
#include "Mixer/MixThreadInternal.h"
#include "Mixer/Output/OutputInternal.h"
#include "Mixer/Profile/ProfileInternal.h"
#include "Mixer/System/GeometryInternal.h"
#include "Mixer/System/LoaderInternal.h"
#include "Mixer/System/ReverbInternal.h"

// The root of the library: the settings, the output, the graph of the mixer, the channels and their voices. The
// caller's thread uses it; the output's thread only mixes, and the stream thread only reads ahead.

namespace Smix {

class Stream;
struct OutputDescription;

constexpr i32 MAX_CHANNELS = 4095;
constexpr i32 MAX_LISTENERS = 4;
constexpr i32 MAX_SYSTEMS = 15;

// All channels are inputs of one unit, and its values apply to each of them.
struct ChannelGroupI {
    DSPI* unit = nullptr;  // null without a software mixer
    f32 volume = 1, pitch = 1, directGain = 1, reverbGain = 1;
};

struct Listener {
    Coord3f position, velocity, forward{0, 0, 1}, up{0, 1, 0}, right{1, 0, 0};
    bool hasMoved = false, hasTurned = false;  // since the last update
};

struct Speaker {
    i32 index = 0;
    f32 x = 0, y = 0;  // right and ahead
    i32 angle = 0;     // degrees, clockwise from straight ahead
    bool isActive = true;
};
i32 getSpeakerAngle(f32 x, f32 y);  // 0 to 359

enum ESpeaker : i32 { FrontLeft, FrontRight, Center, LowFrequency, BackLeft, BackRight, SideLeft, SideRight };
std::span<const i32> getOutputSpeakers(i32 speakerMode);  // in the order of the output's channels; empty: any

class SystemI {
public:
    SystemI();
    ~SystemI();
    static i32 create(SystemI** system);
    static SystemI* find(u32 index);  // null: none has it
    static bool isAlive(const SystemI* system);
    i32 release();

    // ---- Settings, until init ----
    i32 setOutput(i32 type);
    i32 setOutput(std::unique_ptr<Output> output);  // one that the list doesn't have
    i32 setSoftwareChannels(i32 count);
    i32 setDSPBufferSize(u32 blockLength, i32 blockCount);
    i32 setSpeakerMode(i32 mode);
    i32 getNumDrivers(i32* count);
    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid);
    i32 getDriverCaps(i32 id, u32* caps, i32* minRate, i32* maxRate, i32* speakerMode);
    i32 getDriver(i32* driver) const;
    i32 getHardwareChannels(i32* num2D, i32* num3D, i32* total) const;

    i32 init(i32 maxChannels, u32 flags, void* extraDriverData);
    i32 close();
    i32 update();
    bool isInitialised() const { return m_isInitialised; }

    // ---- 3D ----
    i32 set3DSettings(f32 dopplerScale, f32 distanceFactor, f32 rolloffScale);
    i32 set3DListenerAttributes(i32 listener, const Coord3f* position, const Coord3f* velocity, const Coord3f* forward,
                                const Coord3f* up);
    i32 setSpeakerPosition(i32 speaker, f32 x, f32 y, bool isActive);

    // ---- Reverb ----
    i32 setReverbProperties(const ReverbProperties& properties, bool force = false);
    i32 setReverbAmbientProperties(const ReverbProperties& properties, bool force = false);
    void setAmbientProperties(const ReverbProperties& properties);
    i32 createReverbZone(EReverbKind kind, ReverbI** zone);
    i32 releaseReverbZone(ReverbI* zone);

    // ---- Sounds and channels ----
    i32 createSound(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI** sound);
    i32 playSound(i32 channelId, SoundI* sound, bool isPaused, u32* handle);
    i32 getChannel(i32 index, u32* handle) const;
    i32 findChannel(u32 handle, ChannelI** channel);
    i32 stopSound(SoundI* sound);
    void updateSentence(SoundI* sound, std::span<const SoundI::Entry> old);  // the channels stay where they are in it
    i32 addStream(Stream* stream);
    void removeStream(Stream* stream);
    ProfileUsage getCPUUsage() const;

    const MixFormat& getFormat() const { return m_setup.format; }
    u32 getInitFlags() const { return m_setup.initFlags; }
    i32 getSoftwareChannels() const { return m_softwareChannels; }
    Output* getOutput() const { return m_output.get(); }

    u32 m_index = 0;  // 1 to 15
    DSPGraph m_graph;
    ChannelGroupI m_group;
    SoundGroupI m_soundGroup;
    GeometryManager m_geometry;

    std::array<Listener, MAX_LISTENERS> m_listeners;
    i32 m_listenerCount = 1;
    f32 m_dopplerScale = 1, m_distanceFactor = 1, m_rolloffScale = 1;
    std::array<Speaker, MAX_SPEAKERS> m_speakers;
    std::vector<const Speaker*> m_speakerRing;  // by angle
    // Of the low-pass that follows the angle to the listener: degrees, degrees, and the lowest cut-off in Hz.
    f32 m_hrtfStartAngle = 180, m_hrtfFullAngle = 360, m_hrtfMinCutoff = 4000;

    std::unique_ptr<ReverbI> m_reverb, m_ambientReverb;
    std::vector<std::unique_ptr<ReverbI>> m_reverbZones;
    const std::vector<ReverbI*>& getReverbs() const { return m_allReverbs; }  // the system's own first
    bool m_isAmbientActive = false;

    f32 m_virtualVolumeThreshold = 0;  // channels no louder than this need no voice
    ChannelPool* getEmulatedPool() { return &m_emulatedPool; }
    void sortChannel(ChannelI* channel, i32 key);  // -1: it no longer plays
    void freeChannel(ChannelI* channel);

private:
    // ---- SystemOpen.cpp ----
    friend class AsyncLoader;
    struct Opened;
    i32 openLater(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI** sound);
    i32 createSoundInternal(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI* prepared,
                            SoundI** sound);
    i32 probe(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, Opened* opened);
    void describe(SoundI& sound, const WaveFormat& format, u32 mode, const CreateSoundExInfo* info);
    i32 createSample(u32 mode, const WaveFormat& format, const CreateSoundExInfo* info, Sample* prepared,
                     std::unique_ptr<SoundI>* made);
    i32 openSamples(const void* data, const CreateSoundExInfo* info, Opened& opened, Sample* prepared,
                    std::unique_ptr<SoundI>* made);
    i32 fillSample(Sample& sample, i32 index, const void* data, const CreateSoundExInfo* info, Opened& opened);
    i32 openStream(Stream& stream, const CreateSoundExInfo* info, Opened& opened);
    bool hasHardwareVoices(u32 mode) const;

    // ---- SystemPlay.cpp ----
    i32 allocateChannel(i32 channelId, SoundI* sound, ChannelI* reused, ChannelI** channel);
    i32 getVoices(u32 mode, i32 count, bool includeHeld, ChannelReal** voices);
    i32 getVoiceKind(u32 mode) const;
    i32 assignVoices();

    i32 start(i32 maxChannels, void* extraDriverData);
    i32 startMixer();
    i32 updateChannels(u32 elapsedMs);
    void update3DReverbs();
    i32 setReverb(ReverbI& reverb, const ReverbProperties& properties, bool force);
    void buildSpeakerRing();
    static void streamStep(void* system);

    OutputSetup m_setup;
    i32 m_outputType = OutputTypeAuto;
    std::unique_ptr<Output> m_output;
    PolledMixer m_polledMixer;
    bool m_isOutputOpen = false;
    bool m_isInitialised = false;
    u32 m_lastUpdateMs = 0;
    bool m_isUpdated = false;

    i32 m_softwareChannels = 64;
    ChannelPool m_softwarePool, m_emulatedPool;
    std::unique_ptr<ChannelI[]> m_channels;
    i32 m_channelCount = 0;
    TList<ChannelI> m_freeChannels{&ChannelI::m_link}, m_usedChannels{&ChannelI::m_link};
    TList<ChannelI> m_playing{&ChannelI::m_sortLink};  // the most important one first

    ReverbProperties m_ambient;
    std::vector<ReverbI*> m_allReverbs;
    TimeStamp m_updateMeter, m_streamMeter;

    TList<SoundI> m_sounds{&SoundI::m_systemLink};
    AsyncLoader m_loader{*this};
    MixThread m_streamThread;
    CCritSect m_streamLock;
    std::vector<Stream*> m_streams;
};

}  // namespace Smix
