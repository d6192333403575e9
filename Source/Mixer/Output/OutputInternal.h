#pragma once
#include <memory>
#include <span>

#include "Mixer/Dsp/DSPInternal.h"
#include "Mixer/MixThreadInternal.h"

// Where the mix goes. A polled output only has a ring, which a thread of the library keeps filled; the others ask for
// blocks themselves. Some offer voices of their own.

namespace Smix {

class ChannelPool;
class ChannelReal;
class SoundI;
struct ReverbProperties;

enum EDriverCaps : u32 {
    CapsHardware = 0x1,
    CapsEmulated = 0x2,
    CapsOutputFormats = 0x10,
    CapsAllFormats = 0xFC,
    CapsEax2 = 0x100,
    CapsEax3 = 0x200,
    CapsEax4 = 0x400,
    CapsEax5 = 0x800,
};

struct DriverCaps {
    u32 caps = 0;
    i32 minRate = 0, maxRate = 0;
    i32 speakerMode = SpeakerStereo;
    i32 num2D = 0, num3D = 0, total = 0;  // voices
};

struct RingArea {  // goes on at the beginning where it reaches the end
    std::span<u8> first, second;
};

// What the system tells an output, and what the output may change when it starts.
struct OutputSetup {
    i32 driver = 0;
    u32 initFlags = 0;
    MixFormat format;  // rate, format and speaker mode may be changed
    i32 blockCount = 4;
    i32 hardware2DMin = 0, hardware2DMax = 1000, hardware3DMin = 0, hardware3DMax = 1000;
    void* extraDriverData = nullptr;
};

class Output {
public:
    virtual ~Output() = default;
    virtual i32 getType() const = 0;
    virtual bool isPolled() const { return false; }

    virtual i32 getNumDrivers(i32* count) {
        *count = 0;
        return ResultOk;
    }
    virtual i32 getDriverInfo(i32, char* /*name*/, i32 /*nameLength*/, Guid*) { return ResultBadParam; }
    virtual i32 getDriverCaps(i32, DriverCaps*) { return ResultOk; }
    virtual i32 init(OutputSetup*) { return ResultOk; }
    virtual void close() {}
    virtual i32 start() { return ResultOk; }  // when the graph stands
    virtual i32 stop() { return ResultOk; }
    virtual i32 update() { return ResultOk; }  // with the system's
    virtual void postMix() {}                  // after each block
    virtual void recordStop() {}

    // ---- Of a polled output ----
    virtual i32 getPosition(u32* /*frames*/) { return ResultUnimplemented; }
    virtual i32 lock(u32 /*offset*/, u32 /*bytes*/, RingArea*) { return ResultUnimplemented; }
    virtual i32 unlock(const RingArea&) { return ResultUnimplemented; }
    i32 m_extraBlocks = 0;  // that its ring has beyond the system's count
    i32 m_resumeAt = -1;    // getPosition sets it to the block that is mixed next, whatever came before

    // ---- Of an output with voices ----
    virtual bool hasSamples() const { return false; }
    virtual i32 createSample(u32 /*mode*/, const WaveFormat*, SoundI**) { return ResultUnsupported; }
    virtual i32 getSampleMaxChannels(u32 /*mode*/, i32 /*format*/) { return 1; }
    virtual i32 setReverbProperties(const ReverbProperties&) { return ResultOk; }
    i32 getFreeChannel(u32 mode, ChannelReal** voices, i32 count, i32* got, bool includeHeld);

    ChannelPool* m_channelPool2D = nullptr;
    ChannelPool* m_channelPool3D = nullptr;  // may be the same
    bool m_isDriverListValid = false;
    DriverCaps m_voices;  // as getDriverCaps told them
    SystemI* m_system = nullptr;
    DSPGraph* m_graph = nullptr;  // readFromMixer
};

struct OutputDescription {
    const char* name;
    i32 type;
    std::unique_ptr<Output> (*make)();
};
std::span<const OutputDescription> getOutputs();
std::unique_ptr<Output> createAsioOutput();
std::unique_ptr<Output> createDSoundOutput();
std::unique_ptr<Output> createNoSoundOutput();
std::unique_ptr<Output> createNoSoundNrtOutput();
std::unique_ptr<Output> createOpenALOutput();
std::unique_ptr<Output> createWasapiOutput();
std::unique_ptr<Output> createWavWriterOutput();
std::unique_ptr<Output> createWinMMOutput();

// Keeps the ring of a polled output filled.
class PolledMixer {
public:
    i32 start(Output* output, i32 blockCount, bool isDriven);  // driven: one step for each wake()
    void stop();
    void wake();
    i32 mixStep();

private:
    MixThread m_thread;
    Output* m_output = nullptr;
    i32 m_blockCount = 0;
    u32 m_nextBlock = 0;
};

}  // namespace Smix
