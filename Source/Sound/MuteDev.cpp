/*
 * Holds each sound as a byte position that Update moves on by the elapsed time; the samples
 * themselves are not kept. Playing, stopping and asking for the position just set or read the
 * sound's fields. Creating and releasing take the same lock as Update, so the list doesn't change
 * while it is walked.
 */
#include <atomic>

#include "Base/Array.h"
#include "Base/List.h"
#include "Base/Lock.h"
#include "Sound/SndDeviceInternal.h"

// Plays nothing, but keeps time: sounds end, loop and stream as on a real device. Also home of the device
// that doesn't even do that.

constexpr u32 SCRATCH_BYTES = 4'410'000;

namespace {

struct MuteSound : SndDeviceSound {
    TLink m_link;
    SndWaveFormat format;
    std::atomic<u32> users = 1;
    std::atomic<u32> position = 0;  // the decode thread reads it
    u32 size = 0;
    std::atomic<bool> isLooping = false;
    bool isPlaying = false;
};

class MuteDevice final : public ISndDevice {
public:
    bool Init() override {
        m_scratch.SetCount(SCRATCH_BYTES);
        return true;
    }
    void Shutdown() override { m_scratch.Clear(); }

    SndDeviceSound* CreateSound(u32 flags, const SndWaveFormat& format, u32 bytes, const void*) override {
        MuteSound* sound = new MuteSound;
        sound->format = format;
        sound->size = bytes;
        // A stream has no end of its own, so its position goes round like a loop's until
        // StopLooping.
        sound->isLooping = flags & (SND_FLAGS_REPEATING | SND_FLAG_STREAMING);
        CAutoLock lock(m_lock);
        m_sounds.Link(sound);
        return sound;
    }
    SndDeviceSound* DuplicateSound(SndDeviceSound* sound) override {
        // The duplicate is the same object with one more user, so each handle needs a release of
        // its own.
        AddRefSound(sound);
        return sound;
    }
    void AddRefSound(SndDeviceSound* sound) override { ++Get(sound)->users; }
    void ReleaseSound(SndDeviceSound* sound) override {
        CAutoLock lock(m_lock);
        if (!--Get(sound)->users) delete Get(sound);
    }

    void PlaySound(const SndPlayInfo&, const SndWaveFormat&, SndDeviceSound* sound) override {
        Get(sound)->position = 0;
        Get(sound)->isPlaying = true;
    }
    bool IsPlaying(SndDeviceSound* sound) override { return Get(sound)->isPlaying; }
    void StopLooping(SndDeviceSound* sound) override { Get(sound)->isLooping = false; }
    bool GetPlayPosition(SndDeviceSound* sound, u32* bytes) override {
        *bytes = Get(sound)->position;
        return true;
    }

    // What is written goes nowhere, so that one buffer serves all.
    bool LockSound(SndDeviceSound*, u32, u32 bytes, SndLock* lock) override {
        ASSERT(!m_isLocked);
        m_isLocked = true;
        // Grown before the span is taken, since growing may move the memory. The assertion above
        // allows one lock at a time for all sounds, as they share it.
        if (bytes >= m_scratch.Count()) m_scratch.SetCount(bytes + 4096);
        *lock = {.first = m_scratch.Span().first(bytes), .second = {}};
        return true;
    }
    void UnlockSound(SndDeviceSound*, const SndLock&, u32) override {
        ASSERT(m_isLocked);
        m_isLocked = false;
    }

    void Update() override {
        CAutoLock lock(m_lock);
        for (MuteSound* sound = m_sounds.Head(); sound; sound = m_sounds.Next(sound)) {
            // Size 0 would divide by zero below.
            if (!sound->isPlaying || !sound->size) continue;
            // In 64 bits, as 25 seconds at 176400 bytes per second would overflow 32. At that rate
            // 20 ms make 3528 bytes.
            const u64 played = u64{SndGetElapsedMs()} * sound->format.bytesPerSecond / 1000;
            const u64 position = sound->position + played;
            sound->isPlaying = position < sound->size || sound->isLooping;
            // From 9000 of 10000 bytes, 3528 more bring a loop to 2528, while a plain sound stops
            // and rests on its last byte, 9999.
            sound->position = sound->isPlaying ? static_cast<u32>(position % sound->size) : sound->size - 1;
        }
    }

private:
    static MuteSound* Get(SndDeviceSound* sound) { return static_cast<MuteSound*>(sound); }

    CCritSect m_lock;  // of the list
    TList<MuteSound> m_sounds{&MuteSound::m_link};
    TArray<u8> m_scratch;
    bool m_isLocked = false;
};

}  // namespace

ISndDevice* SndGetSilentDevice() {
    // Overrides nothing, so each call does what ISndDevice does by default.
    static class CSilentDevice final : public ISndDevice {
    } s_device;
    return &s_device;
}

ISndDevice* SndGetMuteDevice() {
    static MuteDevice s_device;
    return &s_device;
}
