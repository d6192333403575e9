#pragma once
#include <atomic>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Base/List.h"
#include "Mixer/SmixInternal.h"

// Sounds: what a file, a block of memory or a caller's function gave. A sample lies in memory and any number of
// channels may play it; a stream is decoded while its one channel plays. The caller's thread changes a sound; a loader
// may still be opening it (see getOpenState), and the mixer reads the samples.

namespace Smix {

class ChannelStream;
class Codec;
class Metadata;
class SoundGroupI;
struct LoaderRequest;
struct Tag;

enum EOpenState : i32 {
    OpenReady = 0,
    OpenLoading = 1,
    OpenFailed = 2,
    OpenConnecting = 3,
    OpenBuffering = 4,
    OpenSeeking = 5,
    OpenPlaying = 6,  // a stream that is being read ahead
};

constexpr u32 LOOP_MODES = ModeLoopOff | ModeLoopNormal | ModeLoopBidi;
constexpr u32 RELATIVE_MODES = ModeHeadRelative | ModeWorldRelative;
constexpr u32 ROLLOFF_MODES = ModeInverseRolloff | ModeLinearRolloff | ModeCustomRolloff;

// `mode` with those groups replaced of which `flags` names one: loops, where a source lies, how it fades, 2D or 3D.
u32 mergeModes(u32 mode, u32 flags);

// What a channel takes over when it starts a sound.
struct SoundDefaults {
    f32 frequency = 44100;  // frames a second; negative: backwards
    f32 volume = 1;         // 0 to 1
    f32 pan = 0;            // -1 to 1
    i32 priority = 128;     // 0, the most important, to 256
};

struct SoundVariations {  // how far a start may lie from the defaults
    f32 frequency = 0, volume = 0, pan = 0;
};

struct RolloffPoint {
    f32 distance, volume;
};

struct Sound3D {
    f32 minDistance = 1, maxDistance = 10000;
    f32 insideAngle = 360, outsideAngle = 360, outsideVolume = 1;  // of the cone, in degrees
    std::span<const RolloffPoint> rolloff;                         // the caller's, by distance
};

struct SyncPoint {
    u32 offset;  // frames
    std::string name;
};

class SoundI {
public:
    SoundI();
    virtual ~SoundI();  // use release()
    SoundI(const SoundI&) = delete;
    SoundI& operator=(const SoundI&) = delete;

    virtual bool isStream() const { return false; }
    virtual i32 release();  // stops the channels that play it, and destroys it
    virtual i32 lock(u32 /*offset*/, u32 /*length*/, void**, void**, u32*, u32*) { return ResultBadCommand; }
    virtual i32 unlock(void*, void*, u32, u32) { return ResultBadCommand; }

    // ---- Settings ----
    virtual i32 setDefaults(f32 frequency, f32 volume, f32 pan, i32 priority);
    virtual i32 setVariations(f32 frequency, f32 volume, f32 pan);  // negative: as it is
    virtual i32 set3DMinMaxDistance(f32 min, f32 max);
    virtual i32 set3DConeSettings(f32 insideAngle, f32 outsideAngle, f32 outsideVolume);
    virtual i32 set3DCustomRolloff(std::span<const RolloffPoint> points);  // which must outlive the sound
    virtual i32 setMode(u32 flags);
    virtual i32 setLoopCount(i32 count);  // -1: for ever; 0 also switches the loop off
    virtual i32 setLoopPoints(u32 start, u32 startUnit, u32 end, u32 endUnit);
    i32 getLoopPoints(u32* start, u32 startUnit, u32* end, u32 endUnit) const;
    i32 setSoundGroup(SoundGroupI* group);  // null: the system's own

    // ---- What it is ----
    i32 getName(char* text, i32 length) const;
    i32 getLength(u32* length, u32 unit) const;  // LENGTH_UNKNOWN where nobody knows
    i32 getFormat(i32* type, i32* format, i32* channels, i32* bits) const;
    i32 getNumTags(i32* tags, i32* updated) const;
    i32 getTag(const char* name, i32 index, const Tag** tag) const;
    i32 getOpenState(i32* state, i32* percentBuffered) const;
    i32 toFrames(u32 value, u32 unit, u32* frames) const;  // of UnitMs, UnitPcm and UnitPcmBytes
    i32 fromFrames(u32 frames, u32 unit, u32* value) const;

    // ---- Named positions, which a channel reports when it passes them ----
    i32 addSyncPoint(u32 offset, u32 unit, const char* name, SyncPoint** point);
    i32 deleteSyncPoint(const SyncPoint* point);
    std::span<const std::unique_ptr<SyncPoint>> getSyncPoints() const { return m_syncPoints; }

    // ---- Several sounds in one, and the order in which they play ----
    i32 setSubSound(i32 index, SoundI* sound);  // null: none there
    i32 getSubSound(i32 index, SoundI** sound) const;
    i32 getNumSubSounds() const { return static_cast<i32>(m_subSounds.size()); }
    i32 setSentence(std::span<const i32> order);  // empty: as they lie
    struct Entry {
        i32 subSound;
        u32 length;  // frames
    };
    std::span<const Entry> getSentence() const { return m_sentence; }
    // The entry that holds a frame of the whole, and the frame within it.
    u32 findEntry(u32 frame, u32* frameInEntry) const;

    // ---- Data ----
    virtual i32 readData(void* buffer, u32 bytes, u32* done);  // decoded
    i32 seekData(u32 frame);

    void forgetSystem();  // it is gone
    SystemI* m_system = nullptr;
    TLink m_systemLink;
    std::string m_name;
    bool m_isNamed = false;
    i32 m_type = 0;  // ECodecType
    i32 m_format = FormatNone;
    i32 m_channels = 1;
    u32 m_length = 0;  // frames
    u32 m_mode = 0;
    u32 m_loopStart = 0, m_loopLength = 0;  // frames
    i32 m_loopCount = -1;
    u32 m_channelMask = 0;
    SoundDefaults m_defaults;
    SoundVariations m_variations;
    Sound3D m_3D;
    void* m_userData = nullptr;
    SoundGroupI* m_group = nullptr;
    std::unique_ptr<Metadata> m_metadata;  // what is left of a codec that has done its work
    i32 (*m_pcmRead)(SoundI* sound, void* data, u32 bytes) = nullptr;
    i32 (*m_pcmSetPosition)(SoundI* sound, i32 subSound, u32 position, u32 unit) = nullptr;

    std::atomic<i32> m_openState{OpenReady};
    std::atomic<bool> m_isBusy{false};
    std::shared_ptr<LoaderRequest> m_request;  // of a sound that the loader opened
    std::shared_ptr<Codec> m_codec;            // sub-sounds of one file share it
    SoundI* m_parent = nullptr;
    i32 m_indexInParent = 0;

protected:
    i32 checkSubSound(const SoundI& sound) const;
    void applySentence(std::vector<Entry> sentence);
    Metadata* getMetadata() const;
    friend class SystemI;
    std::vector<SoundI*> m_subSounds;  // owned
    std::vector<Entry> m_sentence;
    std::vector<std::unique_ptr<SyncPoint>> m_syncPoints;  // by offset
    std::atomic<bool> m_isReleasing{false};
};

// A sound in memory. One whose voices carry a single channel each is made of parts, which share what is set on it.
class Sample : public SoundI {
public:
    ~Sample() override;
    i32 lock(u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2) override;
    i32 unlock(void* p1, void* p2, u32 len1, u32 len2) override;
    i32 setDefaults(f32 frequency, f32 volume, f32 pan, i32 priority) override;
    i32 setVariations(f32 frequency, f32 volume, f32 pan) override;
    i32 set3DMinMaxDistance(f32 min, f32 max) override;
    i32 set3DConeSettings(f32 insideAngle, f32 outsideAngle, f32 outsideVolume) override;
    i32 set3DCustomRolloff(std::span<const RolloffPoint> points) override;
    i32 setMode(u32 flags) override;
    i32 setLoopCount(i32 count) override;
    i32 setLoopPoints(u32 start, u32 startUnit, u32 end, u32 endUnit) override;

    // ---- What a kind of sample does ----
    virtual i32 lockOwn(u32 /*offset*/, u32 /*length*/, void**, void**, u32*, u32*) { return ResultUnsupported; }
    virtual i32 unlockOwn(void*, void*, u32, u32) { return ResultOk; }
    virtual i32 setDataPointer(void*) { return ResultNeedsSoftware; }

    i32 load();   // decodes the whole sound into it
    i32 clear();  // to silence
    std::vector<Sample*> m_parts;

private:
    TBuffer<u8> m_lockBuffer;  // of a sample with parts: all channels together
    u32 m_lockOffset = 0;
};

// The software mixer's.
class SampleSoftware : public Sample {
public:
    i32 alloc(const WaveFormat& format, bool isData);  // without data: setDataPointer gives it
    i32 lockOwn(u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2) override;
    i32 setDataPointer(void* data) override;
    const u8* getData() const { return m_data; }

private:
    TBuffer<u8> m_memory;
    u8* m_data = nullptr;
    u32 m_bytes = 0;
};

// Sounds under one name. There is only the system's own group.
class SoundGroupI {
public:
    std::string m_name;
    f32 m_volume = 1;
};

}  // namespace Smix
