#pragma once
#include <vector>

#include "Base/Assert.h"
#include "Sound/SndMain.h"

// What the files of the sound engine share: a sound's settings, and the engine's clock and options.

// Volumes are millibels inside the engine: hundredths of a decibel, 0 for full volume.
constexpr i32 SND_SILENCE = -10000;
constexpr f32 SND_MIN_VOLUME = 0;
constexpr f32 SND_MAX_VOLUME = 1;

// Further flags of a sound, beside those of ESndFlag.
constexpr u32 SND_FLAG_VOLUME = 0x80;          // `volume` holds
constexpr u32 SND_FLAG_PAN = 0x100;            // `pan` holds
constexpr u32 SND_FLAG_PITCH = 0x200;          // `pitch` holds
constexpr u32 SND_FLAG_TIMED = 0x4000;         // ends after `duration`
constexpr u32 SND_FLAG_NO_INTERRUPT = 0x8000;  // music that the next piece waits for
constexpr u32 SND_FLAG_CATEGORY = 0x40000;     // `category` holds
constexpr u32 SND_FLAG_VOLUME_ENV = 0x80000;
constexpr u32 SND_FLAG_PITCH_ENV = 0x100000;
constexpr u32 SND_FLAG_PAN_ENV = 0x200000;
constexpr u32 SND_FLAG_MUSIC_FILE = 0x10000000;  // never ask the music plug-in
constexpr u32 SND_FLAG_COUNTED = 0x20000000;     // by its category
constexpr u32 SND_FLAG_STREAMING = 0x40000000;
constexpr u32 SND_FLAG_HANDLELESS = 0x80000000;
constexpr u32 SND_FLAGS_ENVELOPE = SND_FLAG_VOLUME_ENV | SND_FLAG_PITCH_ENV | SND_FLAG_PAN_ENV;
constexpr u32 SND_FLAGS_REPEATING = SND_FLAG_LOOPING | SND_FLAG_TIMED;

// A value that changes over time, straight from key to key. A copy starts from the beginning.
template <class T>
class TSndEnvelope {
public:
    void AddKey(T value, u32 ms) {  // keys come in the order of their times; others are ignored
        if (m_keys.empty() && ms) m_keys.push_back({value, 0});
        if (m_keys.empty() || ms >= m_keys.back().ms) m_keys.push_back({value, ms});
    }
    void Clear() { *this = {}; }
    T Step(u32 ms) {
        ASSERT(!m_keys.empty());
        m_elapsedMs += ms;
        while (!IsAtEnd() && m_keys[m_current + 1].ms <= m_elapsedMs)
            ++m_current;
        const Key& key = m_keys[m_current];
        if (IsAtEnd()) return key.value;
        const Key& next = m_keys[m_current + 1];
        const f32 part = static_cast<f32>(m_elapsedMs - key.ms) / static_cast<f32>(next.ms - key.ms);
        return static_cast<T>(static_cast<f32>(key.value) + static_cast<f32>(next.value - key.value) * part);
    }
    bool IsAtEnd() const { return m_current + 1 >= m_keys.size(); }

private:
    struct Key {
        T value;
        u32 ms;
    };
    std::vector<Key> m_keys;
    u32 m_current = 0;
    u32 m_elapsedMs = 0;
};

// How a sound is played. Devices read the flags, effVolume, pan, pitch, range and position.
struct SndPlayInfo {
    u32 flags = 0;       // the type, and SND_FLAG_ bits
    i32 volume = 0;      // asked for by a script, or what the envelope gives
    i32 userVolume = 0;  // set by SndSetVolume
    i32 effVolume = 0;   // all taken together: what the device was told
    f32 pan = 0;         // -1 left to 1 right
    f32 pitch = 1;
    f32 range = 0;
    u32 duration = 0;
    Coord3f position;
    u32 category = 0;
    TSndEnvelope<i32> volumeEnv;
    TSndEnvelope<f32> pitchEnv;
    TSndEnvelope<f32> panEnv;
};

struct SndWaveFormat {  // also what the music plug-in fills
    u16 formatTag = 0;  // 1: samples as they are
    u16 channels = 0;
    u32 samplesPerSecond = 0;
    u32 bytesPerSecond = 0;
    u16 blockAlign = 0;
    u16 bitsPerSample = 0;
    u16 extraSize = 0;
};
static_assert(offsetof(SndWaveFormat, extraSize) == 16);

HSound SndStart(const char16_t* fileName, const SndPlayInfo& info);

// ---- The engine's state ----
// Times are those of the current update.
u32 SndGetTimeMs();
u32 SndGetElapsedMs();  // since the update before; at most 200
f32 SndGetElapsedSeconds();

class ISndDevice;
ISndDevice* SndGetDevice();
u32 SndGetFadePeriodMs();
u32 SndGetDecodeLimit();
u32 SndGetDecodeStepsPerRun();
f32 SndGetListenerMoveThresholdSq();
f32 SndGetLoadFactor();  // 1: many voices are free; 0: all are in use
const Coord3f& SndGetListenerPosition();
f32 SndGetAudibleDistanceSq(const SndPlayInfo& info);
void SndSetListenerDirty();  // the next update passes the listener to the device and shares out the voices
SndLineOfSight SndGetLineOfSight();
void SndInvokeCallback(u32 key);

enum ESndHardwareMode : u32 {
    SND_HARDWARE_VOICES = 0,
    SND_HARDWARE_FEW_VOICES = 1,
    SND_HARDWARE_NONE = 2,
};
u32 SndGetHardwareMode();

// Values with a fixed meaning, which the music follows.
constexpr u32 SND_VALUE_MUSIC_STATE = 0x4DD95B92;
constexpr u32 SND_VALUE_MUSIC_TRACK = 0x9735747C;
constexpr u32 SND_VALUE_MUSIC_CONTEXT = 0x9F0460BA;
