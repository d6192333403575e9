#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include "Base/List.h"
#include "Mixer/Dsp/DSPInternal.h"
#include "Mixer/Sound/SoundInternal.h"
#include "Mixer/System/ReverbInternal.h"

// A channel is what a caller holds while a sound plays: it keeps everything that was set. Voices do the playing. There
// are fewer voices than channels, so the channels that matter least play on silent ones, which only keep time, and
// move to an audible one when there is room (System/SystemPlay.cpp). One thread at a time calls all of this; only
// streams have a thread of their own.

namespace Smix {

class ChannelI;
class SystemI;

constexpr i32 MAX_VOICES = 16;            // of one channel: one for each part of its sound
constexpr f32 MAX_FREQUENCY = 1'000'000;  // that anything is played at

enum EVoiceFlag : u32 {
    VoicePending = 0x10,  // taken, and not yet started
    VoicePaused = 0x20,
    VoiceStarted = 0x40,
    VoiceStopped = 0x80,
    VoiceTaken = 0x100,
    VoiceHeld = 0x1000,  // only for those who ask for held ones
};

// The base of all voices.
class ChannelReal {
public:
    ChannelReal() = default;
    virtual ~ChannelReal() = default;
    ChannelReal(const ChannelReal&) = delete;
    ChannelReal& operator=(const ChannelReal&) = delete;

    virtual i32 init(i32 index, SystemI* system, DSPI* parent);  // once; the parent is null without a software mixer
    virtual bool isVirtual() const { return false; }

    // ---- Playing: attach, alloc, settings, start, stop ----
    void attach(ChannelI* owner, SoundI* sound, i32 part);
    virtual i32 alloc() { return ResultOk; }  // makes everything ready for the sound, and is silent
    virtual i32 start() { return ResultOk; }
    virtual i32 stop();
    virtual bool isPlaying();
    virtual i32 update() { return ResultOk; }   // once for each update of the system
    virtual void advance(u32 /*elapsedMs*/) {}  // the same, for those who keep time themselves

    // ---- Settings. They take effect as far as the kind of voice has them ----
    virtual i32 setPaused(bool isPaused);
    virtual i32 setVolume(f32) { return ResultOk; }  // the channel's own; the rest is in the channel
    virtual i32 setFrequency(f32) { return ResultOk; }
    virtual i32 setPan(f32) { return ResultOk; }
    virtual i32 setDelay() { return ResultOk; }
    virtual i32 setSpeakerMix(const SpeakerMix& mix);
    virtual i32 setSpeakerLevels(i32 row, const f32* levels, i32 count);  // a row of the mixer's output
    virtual i32 setOcclusion();
    virtual i32 setReverb(i32 /*instance*/) { return ResultOk; }
    virtual i32 setMode(u32 flags);
    virtual i32 setLoopPoints(u32 start, u32 length);  // frames
    virtual i32 setLoopCount(i32 count);
    virtual i32 setFrame(u32 frame);  // not behind the end
    virtual u32 getFrame() { return m_frame; }
    virtual DSPFilter* getDSPHead() { return nullptr; }  // effects hang below it
    virtual DSPI* getDSPSource() { return nullptr; }     // and above this

    void setFlag(u32 flag, bool isOn) { isOn ? m_flags |= flag : m_flags &= ~flag; }
    bool has(u32 flag) const { return m_flags & flag; }

    SystemI* m_system = nullptr;
    i32 m_index = 0;
    ChannelI* m_owner = nullptr;
    SoundI* m_sound = nullptr;
    i32 m_part = 0;  // of the sound. What belongs to the whole is set on part 0 alone
    std::atomic<u32> m_mode{0};
    std::atomic<u32> m_loopStart{0}, m_loopLength{0};  // frames
    std::atomic<i32> m_loopCount{-1};
    f32 m_minFrequency = 100, m_maxFrequency = MAX_FREQUENCY;

protected:
    // What the channel and its group make of a volume and a frequency. A card may do some of it by itself.
    enum ECardWork : u32 { CardFades = 0x1, CardMuffles = 0x2 };  // by distance; by what lies between
    f32 getGain(f32 volume, u32 cardWork = 0) const;
    f32 getOpenness() const;  // what occlusion leaves, which getGain doesn't know
    f32 getPitched(f32 frequency) const;

    std::atomic<u32> m_flags{0};
    std::atomic<u32> m_frame{0};
};

// The voices of one output.
class ChannelPool {
public:
    i32 add(SystemI* system, DSPI* parent, std::unique_ptr<ChannelReal> voice);  // inits it
    i32 getCount() const { return static_cast<i32>(m_voices.size()); }
    ChannelReal* get(i32 index) const { return m_voices[static_cast<u32>(index)].get(); }
    // All of them or none; *got tells how many there were.
    i32 allocate(ChannelReal** voices, i32 count, i32* got, bool includeHeld);

private:
    std::vector<std::unique_ptr<ChannelReal>> m_voices;
};

// Reads a sample at any speed, in both directions and in loops.
class DSPWaveTable : public DSPFilter {
public:
    i32 read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32 speakerMode) override;
    i32 onSetPosition(u32 frame) override;

    void play(ChannelReal* voice, const SoundI* sound);  // null: nothing. Not while the mixer runs
    void setSpeed(f32 frequency);                        // frames a second; negative: backwards
    u32 getFrame() const;

    std::atomic<u64> m_startClock{0}, m_endClock{0};  // by the mixer's clock; 0: none

private:
    struct Source;
    static constexpr i64 NO_SEEK = -1;
    bool findSource(i64 frame, Source* source) const;
    u32 resample(f32* out, u32 frames, const Source& source, i64 speed, i64 boundary);
    void resampleEdge(f32* out, u32 frames, const Source& source, i64 speed);

    ChannelReal* m_voice = nullptr;
    const SoundI* m_sound = nullptr;
    i64 m_position = 0;          // of the whole sound
    bool m_isReturning = false;  // of a loop back and forth
    std::atomic<i64> m_speed{0};
    std::atomic<i64> m_seek{NO_SEEK};  // in frames, for the next block
    std::atomic<u32> m_frame{0};
};

// What a pan from -1 to 1 means for a source that has so many channels.
SpeakerMix getPanMix(f32 pan, i32 channels, u32 channelMask);

// Where in the spread of a 3D source its channels lie, -1 to 1.
f32 getSpreadShare(i32 channel, i32 channels);

// Places a 3D source among the speakers.
class ChannelPanned3D : public ChannelReal {
public:
    i32 update() override;

protected:
    f32 m_panAngle = 0;  // degrees between the source and where the listener looks
};

// A voice of the mixer: group <- head <- (low-pass) <- wave table. Effects hang below the head. Without a group
// somebody else reads the head.
class ChannelSoftware : public ChannelPanned3D {
public:
    ~ChannelSoftware() override;
    i32 init(i32 index, SystemI* system, DSPI* parent) override;
    i32 alloc() override;
    i32 start() override;
    i32 stop() override;
    bool isPlaying() override;
    i32 setPaused(bool isPaused) override;
    i32 setVolume(f32 volume) override;
    i32 setFrequency(f32 frequency) override;
    i32 setPan(f32 pan) override;
    i32 setDelay() override;
    i32 setSpeakerMix(const SpeakerMix& mix) override;
    i32 setSpeakerLevels(i32 row, const f32* levels, i32 count) override;
    i32 setOcclusion() override;
    i32 setReverb(i32 instance) override;
    i32 setFrame(u32 frame) override;
    u32 getFrame() override;
    DSPFilter* getDSPHead() override { return &m_dspHead; }
    DSPI* getDSPSource() override { return m_lowPass ? m_lowPass : &m_waveTable; }

protected:
    virtual bool isRingingOut() { return false; }  // it is heard after the wave table has ended
    f32 muffle();                                  // occlusion goes to the low-pass, or else is answered as a gain
    DSPFilter m_dspHead;
    DSPWaveTable m_waveTable;

private:
    i32 updateVolume(f32 volume);
    i32 updateReverbMix(ReverbI* reverb, f32 volume);
    i32 updateReverbs(f32 volume);
    i32 connectReverbs();

    DSPI* m_group = nullptr;
    DSPI* m_lowPass = nullptr;
    DSPI* m_reverbSource = nullptr;
    DSPConnectionI* m_groupConnection = nullptr;
};

// A silent voice: it keeps time for a channel that nobody hears, and holds the channel's effects.
class ChannelEmulated : public ChannelReal {
public:
    ~ChannelEmulated() override;
    i32 init(i32 index, SystemI* system, DSPI* parent) override;
    bool isVirtual() const override { return true; }
    i32 alloc() override;
    i32 stop() override;
    void advance(u32 elapsedMs) override;
    i32 setSpeakerMix(const SpeakerMix&) override { return ResultOk; }
    i32 setSpeakerLevels(i32, const f32*, i32) override { return ResultOk; }
    DSPFilter* getDSPHead() override { return m_group ? &m_dspHead : nullptr; }

private:
    DSPI* m_group = nullptr;
    DSPFilter m_dspHead;
    bool m_isReturning = false;
};

enum EPanMode : i32 { PanSimple, PanSpeakerMix, PanSpeakerLevels };

enum EChannelFlag : u32 {
    ChannelPaused = 0x1,
    ChannelMuted = 0x2,
    ChannelNoVoice = 0x4,  // it got a silent voice for want of others
    Channel3DDirty = 0x10,
    ChannelInaudible = 0x40,  // it gave its voice up by itself
    ChannelHeld = 0x100,      // silent while it is being set up
    ChannelEnding = 0x400,    // the sound is over, its end delay is not
};

enum EChannelCallback : i32 { CallbackEnd = 0, CallbackVirtual = 1, CallbackSyncPoint = 2 };
using ChannelCallback = void (*)(u32 channel, i32 type, void* userData, i32 value);

class ChannelI {
public:
    void init(SystemI* system, i32 index);

    // ---- Playing. The system does this ----
    i32 setSound(SoundI* sound, bool isPaused, bool isNew);  // not new: it goes on with other voices
    enum EStop : u32 { StopForGood, StopVoices };            // StopVoices: the channel stays what it is
    i32 stop(EStop how = StopForGood);
    i32 moveTo(ChannelReal* const* voices, i32 count);  // and go on where it is
    void renewHandle();
    i32 update(u32 elapsedMs);
    bool isAlive();  // playing, or in its end delay
    void setVoices(ChannelReal* const* voices, i32 count);
    void sort();  // by importance; may give up its voice
    i32 checkHandle(u32 handle) const;

    // ---- What a caller sets ----
    i32 setPaused(bool isPaused);
    i32 setVolume(f32 volume);
    i32 setFrequency(f32 frequency);
    i32 setPan(f32 pan);
    i32 setSpeakerMix(const SpeakerMix& mix);
    i32 setSpeakerLevels(i32 speaker, const f32* levels, i32 count);
    i32 getSpeakerLevels(i32 speaker, f32* levels, i32 count) const;
    i32 setMute(bool isMuted);
    i32 setEndDelay(u32 ms);
    i32 setClocks(u64 start, u64 end);  // of the mixer; 0: none
    i32 set3DAttributes(const Coord3f* position, const Coord3f* velocity);
    i32 set3DMinMaxDistance(f32 min, f32 max);
    i32 set3DConeOrientation(const Coord3f& orientation);
    i32 set3DOcclusion(f32 direct, f32 reverb);
    i32 setReverbProperties(const ChannelReverb& properties);
    i32 getReverbProperties(ChannelReverb* properties) const;  // of the instance that its flags name
    i32 setPosition(u32 position, u32 unit);
    i32 getPosition(u32* position, u32 unit);
    i32 setLoopPoints(u32 start, u32 startUnit, u32 end, u32 endUnit);
    i32 getLoopPoints(u32* start, u32 startUnit, u32* end, u32 endUnit);
    i32 setLoopCount(i32 count);
    i32 setMode(u32 flags);
    i32 isPlaying(bool* isPlaying);
    i32 setCallback(i32 type, ChannelCallback callback, void* userData);
    i32 addDSP(DSPI* unit);  // an effect on this channel alone
    void forgetDSP(DSPI* unit);

    bool isVirtual() const { return m_voiceCount && m_voices[0]->isVirtual(); }
    f32 getAudibility() const;
    u32 getMode() const { return m_voiceCount ? m_voices[0]->m_mode.load() : 0; }
    SoundI* getSound() const { return m_sound; }
    u32 getHandle() const { return m_currentHandle; }
    bool has(u32 flag) const { return m_flags & flag; }
    void setFlag(u32 flag, bool isOn) { isOn ? m_flags |= flag : m_flags &= ~flag; }

    SystemI* m_system = nullptr;
    i32 m_index = 0;
    TLink m_link;      // free or in use
    TLink m_sortLink;  // by importance
    i32 m_sortKey = -1;
    std::array<ChannelReal*, MAX_VOICES> m_voices{};
    i32 m_voiceCount = 0;

    // ---- What the voices read ----
    f32 m_volume = 1, m_frequency = 44100, m_pan = 0;
    i32 m_priority = 128;
    i32 m_panMode = PanSimple;
    SpeakerMix m_speakerMix{1, 1, 1, 1, 1, 1, 1, 1};
    TBuffer<f32> m_speakerLevels;  // a row of the system's most input channels for each speaker
    u64 m_startClock = 0, m_endClock = 0;
    Coord3f m_position, m_velocity, m_coneOrientation{0, 0, 1};
    Sound3D m_3D;
    f32 m_level3D = 1;   // how much of the panning comes from the position
    f32 m_spread3D = 0;  // degrees that the channels of one source lie apart
    f32 m_dopplerLevel = 1;
    f32 m_distanceVolume = 1, m_coneVolume = 1, m_dopplerPitch = 1;
    f32 m_directOcclusion = 0, m_reverbOcclusion = 0;
    std::array<ChannelReverb, REVERB_INSTANCES> m_reverb;
    f32 m_directGain = 1;  // by the reverb properties that were set last

private:
    i32 applyDefaults();
    i32 applyPan();
    void applyVolume();
    void calculate3D(u32 elapsedMs);
    i32 refresh3D(u32 elapsedMs);
    f32 getRolloff(f32 distance) const;
    void updateOcclusion(u32 elapsedMs);
    void updateSyncPoints();
    void seatSyncPoint();
    void insertEffects();

    SoundI* m_sound = nullptr;
    u32 m_flags = 0;
    u32 m_handle = 0, m_currentHandle = 0;
    u32 m_endDelay = 0;  // ms
    f32 m_directTarget = 0, m_reverbTarget = 0;
    bool m_isJustStarted = false;
    i32 m_syncPoint = 0;
    u32 m_syncPosition = 0;
    std::vector<DSPI*> m_effects;
    struct Callback {
        ChannelCallback call = nullptr;
        void* userData = nullptr;
    };
    std::array<Callback, 3> m_callbacks;
};

}  // namespace Smix
