#pragma once
#include <span>
#include <string>
#include <vector>

#include "Base/Coord.h"
#include "Platform/PlatEax.h"

// DirectSound. No library offers it on Linux, so the program has none; whoever has one installs it before sound starts.
// Objects count their users: what a function creates has one, and the last Release destroys it.

enum EPlatDsoundResult : u32 {
    PLAT_DSOUND_OK = 0,
    PLAT_DSOUND_NO_DRIVER = 0x88780078,    // the device is gone
    PLAT_DSOUND_BUFFER_LOST = 0x88780096,  // until it is restored
    PLAT_DSOUND_BAD_ARGUMENT = 0x80070057,
    PLAT_DSOUND_FAILED = 0x80004005,
};

enum EPlatDsoundFlag : u32 {  // of a buffer
    PLAT_DSOUND_PRIMARY = 0x1,
    PLAT_DSOUND_HARDWARE = 0x4,
    PLAT_DSOUND_SOFTWARE = 0x8,
    PLAT_DSOUND_3D = 0x10,
    PLAT_DSOUND_FREQUENCY = 0x20,
    PLAT_DSOUND_PAN = 0x40,
    PLAT_DSOUND_VOLUME = 0x80,
    PLAT_DSOUND_GLOBAL_FOCUS = 0x8000,
    PLAT_DSOUND_EXACT_POSITION = 0x10000,
    PLAT_DSOUND_MUTE_AT_MAX_DISTANCE = 0x20000,
    PLAT_DSOUND_DEFER_PLACE = 0x40000,  // hardware, as far as there is room, or software: decided when it plays
};

struct PlatDsoundFormat {
    u32 channels, samplesPerSecond, bitsPerSample;
    bool isFloat = false;
    u32 channelMask = 0;  // of more than two channels
};

// The older form of the description has no algorithm.
constexpr u32 PLAT_DSOUND_DESC_BYTES = 36, PLAT_DSOUND_OLD_DESC_BYTES = 20;
struct PlatDsoundDesc {
    u32 size = PLAT_DSOUND_DESC_BYTES;
    u32 flags = 0;
    u32 bytes = 0;  // of the sound; 0 for the primary buffer
    PlatDsoundFormat format{};
    PlatGuid algorithm;  // that places a software buffer in space
};

struct PlatDsoundArea {  // goes on at the beginning where it reaches the end
    std::span<u8> first;
    std::span<u8> second;
};

class IPlatDsoundObject {
public:
    virtual void AddRef() = 0;
    virtual u32 Release() = 0;  // answers the users that are left

protected:
    ~IPlatDsoundObject() = default;
};

// Changes of the listener and of positions wait for Commit.
class IPlatDsoundListener {
public:
    virtual void SetPosition(const Coord3f& position) = 0;
    virtual void SetOrientation(const Coord3f& front, const Coord3f& top) = 0;
    virtual void SetDistanceFactor(f32 metersPerUnit) = 0;
    virtual void SetRolloffFactor(f32 factor) = 0;
    virtual void Commit() = 0;

protected:
    ~IPlatDsoundListener() = default;
};

class IPlatDsoundBuffer : public IPlatDsoundObject {
public:
    virtual u32 GetFlags() = 0;  // with its place: hardware or software
    virtual PlatDsoundFormat GetFormat() = 0;
    virtual u32 GetBytes() = 0;
    virtual void SetFormat(const PlatDsoundFormat& format) = 0;  // of the primary buffer

    virtual EPlatDsoundResult Lock(u32 offset, u32 bytes, PlatDsoundArea* area) = 0;
    virtual EPlatDsoundResult Unlock(const PlatDsoundArea& area) = 0;
    virtual EPlatDsoundResult Restore() = 0;
    virtual EPlatDsoundResult Play(bool loops) = 0;
    virtual void Stop() = 0;
    virtual EPlatDsoundResult IsPlaying(bool* isPlaying) = 0;
    // What is behind `write` can be changed before it is heard.
    virtual EPlatDsoundResult GetPosition(u32* bytes, u32* write = nullptr) = 0;
    virtual EPlatDsoundResult SetPosition(u32 bytes) = 0;
    virtual void SetVolume(i32 millibels) = 0;
    virtual void SetPan(i32 millibels) = 0;  // of the other side
    virtual void SetFrequency(u32 samplesPerSecond) = 0;

    virtual bool Is3d() = 0;
    virtual void SetDistances(f32 min, f32 max) = 0;
    virtual void SetPosition3d(const Coord3f& position) = 0;
    virtual IPlatDsoundListener* GetListener() = 0;  // of a primary buffer with 3D control, else null
    virtual IPlatEax* GetEax() = 0;                  // lives as long as the buffer; null when the driver has none
};

enum EPlatDsoundSpeakers : u32 {
    PLAT_DSOUND_SPEAKERS_HEADPHONES = 1,
    PLAT_DSOUND_SPEAKERS_MONO = 2,
    PLAT_DSOUND_SPEAKERS_QUAD = 3,
    PLAT_DSOUND_SPEAKERS_STEREO = 4,
    PLAT_DSOUND_SPEAKERS_SURROUND = 5,
    PLAT_DSOUND_SPEAKERS_5_1 = 6,
    PLAT_DSOUND_SPEAKERS_7_1 = 7,
    PLAT_DSOUND_SPEAKERS_7_1_SURROUND = 8,
};
enum EPlatDsoundLevel : u32 { PLAT_DSOUND_LEVEL_NORMAL = 1, PLAT_DSOUND_LEVEL_PRIORITY = 2 };

struct PlatDsoundCaps {
    u32 minRate = 100, maxRate = 200'000;   // frames a second
    u32 free2d = 0, free3d = 0, max3d = 0;  // buffers in hardware
    bool isEmulated = false;
};

class IPlatDsoundDevice : public IPlatDsoundObject {
public:
    virtual PlatDsoundCaps GetCaps() = 0;
    virtual u32 GetSpeakers() = 0;
    virtual void SetSpeakers(u32 speakers) = 0;
    virtual EPlatDsoundResult SetLevel(void* window, EPlatDsoundLevel level) = 0;
    virtual EPlatDsoundResult CreateBuffer(const PlatDsoundDesc& desc, IPlatDsoundBuffer** buffer) = 0;
    virtual EPlatDsoundResult DuplicateBuffer(IPlatDsoundBuffer* original, IPlatDsoundBuffer** buffer) = 0;
};

struct PlatDsoundDriver {
    std::string description;
    std::string module;
    bool isDefault;
    bool hasVersion;  // the next three tell something
    u32 versionHigh, versionLow;
    std::string company;  // empty when the file doesn't say
    PlatGuid guid;        // empty for one that only stands for the default
};

class IPlatDsound {
public:
    virtual std::vector<PlatDsoundDriver> GetDrivers() = 0;
    virtual u32 GetVersion() = 0;  // 3, 8, or 9, which takes floats and more than two channels
    virtual EPlatDsoundResult CreateDevice(IPlatDsoundDevice** device, const PlatGuid* driver = nullptr) = 0;

protected:
    ~IPlatDsound() = default;
};

IPlatDsound* PlatDsoundGet();
void PlatDsoundSet(IPlatDsound* library);
