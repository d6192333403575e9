#include <algorithm>
#include <string>
#include <vector>

#include "Base/Str.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatAudio.h"

// Plays the mix through one OpenAL source, as a queue of blocks.

namespace Smix {

std::unique_ptr<Output> createOpenALOutput();

namespace {

constexpr i32 RATE = 44100;
constexpr u32 MAX_DRIVERS = 32;
constexpr f32 SPEED_OF_SOUND = 340;  // meters a second

ALenum GetBufferFormat(i32 channels) {  // 0: the library has none
    switch (channels) {
        case 1:
            return AL_FORMAT_MONO16;
        case 2:
            return AL_FORMAT_STEREO16;
        case 4:
            return alGetEnumValue("AL_FORMAT_QUAD16");
        case 6:
            return alGetEnumValue("AL_FORMAT_51CHN16");
        case 7:
            return alGetEnumValue("AL_FORMAT_61CHN16");
        case 8:
            return alGetEnumValue("AL_FORMAT_71CHN16");
        default:
            return 0;
    }
}

class OutputOpenAL : public Output {
public:
    ~OutputOpenAL() override { OutputOpenAL::close(); }
    i32 getType() const override { return OutputTypeOpenAL; }
    bool isPolled() const override { return true; }

    i32 getNumDrivers(i32* count) override {
        listDrivers();
        *count = static_cast<i32>(m_drivers.size());
        return ResultOk;
    }

    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) override {
        listDrivers();
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultBadParam;
        if (name && nameLength > 0) StrCopy(name, m_drivers[id].c_str(), static_cast<u32>(nameLength));
        if (guid) *guid = {};
        return ResultOk;
    }

    i32 getDriverCaps(i32 id, DriverCaps* caps) override {
        listDrivers();
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultBadParam;
        caps->caps |= CapsHardware | CapsOutputFormats;
        caps->minRate = caps->maxRate = RATE;
        return ResultOk;
    }

    i32 init(OutputSetup* setup) override {
        listDrivers();
        if (m_drivers.empty()) return ResultOutputInit;
        const std::size_t driver = std::clamp<i32>(setup->driver, 0, static_cast<i32>(m_drivers.size()) - 1);
        const char* error = nullptr;
        m_context = PlatAudioOpen({}, &error, driver ? m_drivers[driver].c_str() : nullptr);
        if (!m_context) return ResultOutputInit;
        alSpeedOfSound(SPEED_OF_SOUND);
        setup->format.rate = RATE;
        setup->format.format = FormatPcm16;
        m_blockFrames = setup->format.blockLength;
        m_blockCount = static_cast<u32>(setup->blockCount);
        m_blockBytes = m_blockFrames * static_cast<u32>(setup->format.outputChannels) * sizeof(i16);
        m_format = GetBufferFormat(setup->format.outputChannels);
        if (!m_format) return ResultOutputDriverCall;
        if (!m_ring.alloc(std::size_t{m_blockBytes} * m_blockCount)) return ResultNoMemory;
        alGetError();
        alGenSources(1, &m_source);
        m_buffers.resize(m_blockCount);
        if (alGetError()) return ResultOutputInit;
        alGenBuffers(static_cast<ALsizei>(m_blockCount), m_buffers.data());
        return alGetError() ? ResultOutputInit : ResultOk;
    }

    void close() override {
        if (!m_context) return;
        stop();
        if (m_source) alDeleteSources(1, &m_source);
        if (!m_buffers.empty()) alDeleteBuffers(static_cast<ALsizei>(m_buffers.size()), m_buffers.data());
        m_source = 0;
        m_buffers.clear();
        m_ring.release();
        PlatAudioClose(std::exchange(m_context, nullptr));
    }

    i32 start() override {  // with silence; the mixer follows
        m_written = 0;
        for (const ALuint buffer : m_buffers)
            alBufferData(buffer, m_format, m_ring.data(), static_cast<ALsizei>(m_blockBytes), RATE);
        alSourceQueueBuffers(m_source, static_cast<ALsizei>(m_blockCount), m_buffers.data());
        alSourcePlay(m_source);
        return ResultOk;
    }

    i32 stop() override {
        alSourceStop(m_source);
        alSourcei(m_source, AL_BUFFER, 0);
        return ResultOk;
    }

    i32 getPosition(u32* frames) override {
        if (!m_ring) return ResultBadParam;
        ALint played = 0;
        alGetSourcei(m_source, AL_BUFFERS_PROCESSED, &played);
        u32 blocks = std::min(static_cast<u32>(played), m_blockCount);
        if (blocks == m_blockCount) {  // it ran dry: all but the block that stands next can be filled
            alSourcePlay(m_source);
            --blocks;
        }
        *frames = (m_written + blocks) % m_blockCount * m_blockFrames;
        return ResultOk;
    }

    i32 lock(u32 offset, u32 bytes, RingArea* area) override {
        area->first = {m_ring.data() + offset, bytes};
        return ResultOk;
    }

    i32 unlock(const RingArea& area) override {
        ALuint buffer = 0;
        alGetError();
        alSourceUnqueueBuffers(m_source, 1, &buffer);
        if (alGetError()) return ResultOutputDriverCall;
        alBufferData(buffer, m_format, area.first.data(), static_cast<ALsizei>(m_blockBytes), RATE);
        alSourceQueueBuffers(m_source, 1, &buffer);
        m_written = (m_written + 1) % m_blockCount;
        ALint state = 0;
        alGetSourcei(m_source, AL_SOURCE_STATE, &state);
        if (state != AL_PLAYING) alSourcePlay(m_source);
        return ResultOk;
    }

private:
    void listDrivers() {  // the user's choice stands first
        if (m_isDriverListValid) return;
        m_drivers.clear();
        const bool listsAll = alcIsExtensionPresent(nullptr, "ALC_ENUMERATE_ALL_EXT");
        const auto add = [&](const char* name) {
            if (std::ranges::find(m_drivers, name) == m_drivers.end() && m_drivers.size() < MAX_DRIVERS)
                m_drivers.push_back(name);
        };
        const char* name =
            alcGetString(nullptr, listsAll ? ALC_DEFAULT_ALL_DEVICES_SPECIFIER : ALC_DEFAULT_DEVICE_SPECIFIER);
        if (name && *name) add(name);
        name = alcGetString(nullptr, listsAll ? ALC_ALL_DEVICES_SPECIFIER : ALC_DEVICE_SPECIFIER);
        for (; name && *name; name += StrLen(name) + 1)
            add(name);
        m_isDriverListValid = true;
    }

    std::vector<std::string> m_drivers;
    ALCcontext* m_context = nullptr;
    ALuint m_source = 0;
    std::vector<ALuint> m_buffers;
    ALenum m_format = 0;
    TBuffer<u8> m_ring;
    u32 m_blockFrames = 0, m_blockBytes = 0, m_blockCount = 0;
    u32 m_written = 0;  // blocks, around the ring
};

}  // namespace

std::unique_ptr<Output> createOpenALOutput() {
    return std::make_unique<OutputOpenAL>();
}

}  // namespace Smix
