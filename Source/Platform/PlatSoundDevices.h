#pragma once
#include <span>
#include <string>
#include <vector>

#include "Base/Types.h"

// Three ways to a sound card that Linux doesn't have: WinMM, WASAPI and ASIO. The program has none of them; whoever has
// one installs it before sound starts.

struct PlatSoundFormat {
    u32 channels, samplesPerSecond, bitsPerSample;
    bool isFloat;
    bool operator==(const PlatSoundFormat&) const = default;
};

// ---- WinMM: one buffer that plays in a loop ----
enum EPlatWaveResult : u32 {
    PLAT_WAVE_OK = 0,
    PLAT_WAVE_FAILED = 1,
    PLAT_WAVE_IN_USE = 4,
    PLAT_WAVE_BAD_FORMAT = 32,
};
class IPlatWaveOut {
public:
    virtual EPlatWaveResult Prepare(std::span<u8> ring) = 0;  // the caller's, until Close
    virtual EPlatWaveResult Write() = 0;                      // plays it round and round
    virtual void Reset() = 0;                                 // silence
    virtual u32 GetPosition() = 0;                            // bytes since Write; goes on through the loops
    virtual void Close() = 0;

protected:
    ~IPlatWaveOut() = default;
};
class IPlatWave {
public:
    virtual std::vector<std::string> GetDevices() = 0;
    virtual EPlatWaveResult Open(u32 device, const PlatSoundFormat& format, IPlatWaveOut** out) = 0;

protected:
    ~IPlatWave() = default;
};
IPlatWave* PlatWaveGet();
void PlatWaveSet(IPlatWave* library);

// ---- WASAPI: a queue that the program keeps filled ----
enum EPlatWasapiResult : u32 {
    PLAT_WASAPI_OK = 0,
    PLAT_WASAPI_CLOSEST_MATCH = 1,
    PLAT_WASAPI_FAILED = 0x80004005,
    PLAT_WASAPI_BAD_FORMAT = 0x88890008,
};
class IPlatWasapiClient {
public:
    virtual PlatSoundFormat GetMixFormat() = 0;
    virtual EPlatWasapiResult IsSupported(bool isExclusive, const PlatSoundFormat& format) = 0;
    virtual u64 GetPeriod(bool isExclusive) = 0;  // in 100 ns; 0 when it can't be told
    virtual EPlatWasapiResult Initialise(bool isExclusive, u64 duration, u64 period, const PlatSoundFormat& format) = 0;
    virtual u32 GetBufferFrames() = 0;                         // 0 when it can't be told; so are the next two
    virtual bool GetPadding(u32* frames) = 0;                  // that still wait to be played
    virtual bool GetClock(u64* position, u64* frequency) = 0;  // position / frequency: seconds
    virtual u8* GetBuffer(u32 frames) = 0;
    virtual bool ReleaseBuffer(u32 frames) = 0;  // that were filled
    virtual bool Start() = 0;
    virtual bool Stop() = 0;
    virtual void Close() = 0;

protected:
    ~IPlatWasapiClient() = default;
};
struct PlatWasapiEndpoint {
    std::string name, interfaceName;
    std::string id;  // ends with a GUID in braces
};
class IPlatWasapi {
public:
    virtual std::vector<PlatWasapiEndpoint> GetEndpoints() = 0;  // the default one stands first, and again in its place
    virtual IPlatWasapiClient* Open(const PlatWasapiEndpoint& endpoint) = 0;  // null when it fails

protected:
    ~IPlatWasapi() = default;
};
IPlatWasapi* PlatWasapiGet();
void PlatWasapiSet(IPlatWasapi* library);

// ---- ASIO: a driver that asks for each half of its buffers ----
struct PlatAsioChannel {
    std::string name;
    u32 sampleType;    // 16, 24 and 32 bits: 0 to 2; float and double: 3 and 4. 16 more: with the low byte first
    void* buffers[2];  // filled by CreateBuffers
};
class IPlatAsioDriver {
public:
    virtual bool Init(void* window) = 0;
    virtual bool GetFormat(u32* outputs, u32* bufferFrames, f64* samplesPerSecond) = 0;
    virtual PlatAsioChannel GetChannel(u32 output) = 0;
    // On a thread of the driver's: half `index` is to be filled.
    virtual bool CreateBuffers(std::span<PlatAsioChannel> channels, void (*fill)(void* context, u32 index),
                               void* context) = 0;
    virtual bool Start() = 0;
    virtual bool Stop() = 0;         // returns after the last call
    virtual bool OutputReady() = 0;  // false: the driver doesn't want to know
    virtual void Close() = 0;        // with its buffers

protected:
    ~IPlatAsioDriver() = default;
};
class IPlatAsio {
public:
    // By the class that the registry names.
    virtual bool Exists(const char16_t* clsid) = 0;
    virtual IPlatAsioDriver* Open(const char16_t* clsid) = 0;  // null when it fails

protected:
    ~IPlatAsio() = default;
};
IPlatAsio* PlatAsioGet();
void PlatAsioSet(IPlatAsio* library);
