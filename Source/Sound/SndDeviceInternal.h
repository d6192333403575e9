#pragma once
#include <span>

#include "Sound/SndInternal.h"

// What makes sound audible. The engine holds one current device; the one whose operations do nothing serves
// while sound is off. Devices are called by the game loop and by the decode thread.

struct SndDeviceSound {};  // a voice and its data. Each device derives its own, counted by its users

// Reverb around the listener. Millibels and seconds.
struct SndEnvironment {
    i32 room, roomHf, roomLf;
    f32 roomRolloffFactor;
    f32 decayTime, decayHfRatio, decayLfRatio;
    i32 reflections;
    f32 reflectionsDelay, reflectionsPan[3];
    f32 echoTime, echoDepth;
    f32 modulationTime, modulationDepth;
    i32 reverb;
    f32 reverbDelay, reverbPan[3];
    f32 diffusion;
    f32 airAbsorptionHf;
    bool operator==(const SndEnvironment&) const = default;
};

// What lies between one sound and the listener.
struct SndSourceEnvironment {
    i32 direct, directHf;
    i32 room, roomHf;
    f32 roomRolloffFactor;
    i32 obstruction;
    f32 occlusionRoomRatio;
    f32 obstructionLfRatio;
    i32 occlusion;
    f32 occlusionLfRatio;
    i32 exclusion;
    f32 exclusionLfRatio;
    bool operator==(const SndSourceEnvironment&) const = default;
};

SndEnvironment SndClampEnvironment(const SndEnvironment& environment);
SndSourceEnvironment SndClampEnvironment(const SndSourceEnvironment& environment);

// A part of a sound's data. It goes on at the data's start when it reaches the end.
struct SndLock {
    std::span<u8> first;
    std::span<u8> second;
};

class ISndDevice {
public:
    // ---- The device ----
    virtual void SetForceStereo(bool) {}  // this and the two limits hold from the next Init on
    virtual void SetEaxLimit(u32) {}
    virtual void SetHardwareBufferLimit(u32) {}
    virtual bool Init() { return false; }
    virtual void Shutdown() {}
    virtual void Update() {}  // once a frame
    virtual bool IsDeviceLost() { return false; }
    virtual void ClearDeviceLost() {}
    virtual const char* GetDeviceName() { return "Unknown Device"; }
    virtual const char* GetVendorName() { return "Unknown Vendor"; }
    virtual u32 GetEaxLevel() { return 0; }
    virtual u32 GetSpeakerMode() { return SND_SPEAKER_STEREO; }
    virtual u32 Get2dChannelCount() { return 0; }
    virtual u32 Get3dChannelCount() { return 0; }
    virtual u32 GetHardwareBufferCount() { return 0; }

    // ---- The listener ----
    virtual void SetListener(const Coord3f& /*position*/, const Coord3f& /*forward*/) {}
    virtual void Set3dSettings(f32 /*rolloff*/, f32 /*minFactor*/, f32 /*maxFactor*/, f32 /*defaultRange*/) {}
    virtual void SetEnvironment(const SndEnvironment&) {}

    // ---- Sounds ----
    // A new sound has one user. Without data it is an empty ring, to be filled while it plays.
    virtual SndDeviceSound* CreateSound(u32 /*flags*/, const SndWaveFormat&, u32 /*bytes*/, const void* /*pcm*/) {
        return nullptr;
    }
    virtual SndDeviceSound* DuplicateSound(SndDeviceSound*) { return nullptr; }  // another voice of the same data
    virtual void AddRefSound(SndDeviceSound*) {}
    virtual void ReleaseSound(SndDeviceSound*) {}
    virtual void PlaySound(const SndPlayInfo&, const SndWaveFormat&, SndDeviceSound*) {}
    virtual bool IsPlaying(SndDeviceSound*) { return false; }
    virtual void StopLooping(SndDeviceSound*) {}  // it ends when it has played what it holds
    virtual void SetVolume(SndDeviceSound*, i32 /*millibels*/) {}
    virtual void SetPan(SndDeviceSound*, f32 /*pan*/) {}
    virtual void SetFrequency(SndDeviceSound*, u32 /*samplesPerSecond*/) {}
    virtual void Set3dPosition(SndDeviceSound*, const Coord3f&) {}
    virtual void SetSoundEnvironment(SndDeviceSound*, const SndSourceEnvironment&) {}

    // ---- Filling a ring ----
    virtual bool GetPlayPosition(SndDeviceSound*, u32* /*bytes*/) { return false; }
    virtual bool LockSound(SndDeviceSound*, u32 /*offset*/, u32 /*bytes*/, SndLock*) { return false; }
    virtual void UnlockSound(SndDeviceSound*, const SndLock&, u32 /*bytesWritten*/) {}

protected:
    ~ISndDevice() = default;
};

// Each device is one object that lives as long as the program.
ISndDevice* SndGetSilentDevice();
ISndDevice* SndGetMuteDevice();
ISndDevice* SndGetOpenALDevice();
ISndDevice* SndGetDsDevice();
ISndDevice* SndGetSmixDevice();

// What most devices do with positions and volumes.
struct Snd3dSettings {
    f32 rolloff = 1;
    f32 minFactor = 0.15f;
    f32 maxFactor = 15;
    f32 defaultRange = 600;
    f32 GetRange(const SndPlayInfo& info) const { return info.flags & SND_FLAG_RANGED ? info.range : defaultRange; }
};
