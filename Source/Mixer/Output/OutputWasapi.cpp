/*
 * Opens a WASAPI endpoint and lets the polled mixer fill it block by block. init bends the
 * requested format to the device's channels and, where needed, its rate, then queues silence for
 * start to play. getPosition maps the device clock onto a ring of blocks that exists only as
 * arithmetic, while lock and unlock borrow and hand back pieces of the device's own buffer. The
 * endpoint list is kept until close. init must succeed before start, getPosition, lock and unlock,
 * which use the client unchecked.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatSoundDevices.h"

// Plays the mix through WASAPI, in the format of the device.

namespace Smix {

namespace {

constexpr u32 MAX_DRIVERS = 32;
// WASAPI counts durations in units of 100 ns.
constexpr u64 TICKS_PER_SECOND = 10'000'000;

i32 ToSpeakerMode(u32 channels) {  // -1: keeps what was asked for
    switch (channels) {
        case 1:
            return SpeakerMono;
        case 2:
            return SpeakerStereo;
        case 4:
            return SpeakerQuad;
        case 6:
            return Speaker5Point1;
        case 8:
            return Speaker7Point1;
        default:
            return -1;
    }
}

class OutputWASAPI : public Output {
public:
    ~OutputWASAPI() override { OutputWASAPI::close(); }
    i32 getType() const override { return OutputTypeWasapi; }
    bool isPolled() const override { return true; }

    i32 getNumDrivers(i32* count) override {
        listDrivers();
        *count = static_cast<i32>(m_drivers.size());
        return ResultOk;
    }

    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) override {
        listDrivers();
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultBadParam;
        const PlatWasapiEndpoint& driver = m_drivers[id];
        if (name && nameLength > 0) StrCopy(name, nameOf(driver).c_str(), static_cast<u32>(nameLength));
        if (guid) {
            *guid = {};
            // An endpoint id can hold more than one braced part, and the GUID is taken from the
            // last. Without a brace it stays zero.
            const std::size_t brace = driver.id.rfind('{');
            if (brace != driver.id.npos) GuidFromString(guid, driver.id.c_str() + brace + 1);
        }
        return ResultOk;
    }

    i32 getDriverCaps(i32 id, DriverCaps* caps) override {
        listDrivers();
        if (id < 0 || id >= static_cast<i32>(m_drivers.size())) return ResultOutputInit;
        IPlatWasapiClient* const client = PlatWasapiGet()->Open(m_drivers[id]);
        if (!client) return ResultOutputInit;
        const PlatSoundFormat mix = client->GetMixFormat();
        client->Close();
        // 0xF8 joins the five stereo bits that the WinMM output probes one at a time: 0x08, 0x10,
        // 0x20, 0x40 and 0x80.
        constexpr u32 STEREO_FORMATS = 0xF8, MULTICHANNEL = 0x04;
        caps->caps |= STEREO_FORMATS | (mix.channels > 2 ? MULTICHANNEL : 0);
        caps->minRate = caps->maxRate = static_cast<i32>(mix.samplesPerSecond);
        // A layout without a mode of its own, such as 3 channels, yields -1 and is reported as
        // stereo.
        caps->speakerMode =
            mix.channels > 2 ? std::max(ToSpeakerMode(mix.channels), i32{SpeakerStereo}) : SpeakerStereo;
        return ResultOk;
    }

    i32 init(OutputSetup* setup) override {
        listDrivers();
        if (m_drivers.empty()) return ResultOutputInit;
        // An id out of range falls to the nearest end of the list, so -1 opens the first endpoint.
        // The list must not be empty here, or the upper bound would be -1.
        const i32 driver = std::clamp(setup->driver, 0, static_cast<i32>(m_drivers.size()) - 1);
        const bool isExclusive = setup->initFlags & InitExclusive;
        m_client = PlatWasapiGet()->Open(m_drivers[driver]);
        if (!m_client) return ResultOutputInit;

        const PlatSoundFormat mix = m_client->GetMixFormat();
        MixFormat& format = setup->format;
        // Raw mode and layouts without a mode keep the requested speaker mode, but the channel
        // count below follows the device in either case.
        if (format.speakerMode != SpeakerRaw && ToSpeakerMode(mix.channels) >= 0)
            format.speakerMode = ToSpeakerMode(mix.channels);
        format.outputChannels = static_cast<i32>(mix.channels);
        PlatSoundFormat wanted{mix.channels, static_cast<u32>(format.rate), static_cast<u32>(formatBits(format.format)),
                               format.format == FormatFloat};
        // If the device turns the format down, its own rate goes into both format and wanted, so
        // that the mixer and the stream agree. A request for 44100 on a 48000 Hz device then runs
        // at 48000 throughout.
        const EPlatWasapiResult answer = m_client->IsSupported(isExclusive, wanted);
        if (answer == PLAT_WASAPI_BAD_FORMAT || answer == PLAT_WASAPI_CLOSEST_MATCH)
            format.rate = static_cast<i32>(wanted.samplesPerSecond = mix.samplesPerSecond);

        const u64 period = m_client->GetPeriod(isExclusive);
        if (!period) return ResultOutputInit;
        m_rate = static_cast<u32>(format.rate);
        m_blockFrames = format.blockLength;
        m_blockCount = static_cast<u32>(setup->blockCount);
        // The first factor is widened so that the product doesn't wrap at 32 bits. 4 blocks of
        // 1024 frames at 48000 Hz give 4096 * 10000000 / 48000 = 853333 ticks, about 85 ms.
        const u64 duration = u64{m_blockFrames} * m_blockCount * TICKS_PER_SECOND / m_rate;
        switch (m_client->Initialise(isExclusive, duration, isExclusive ? period : 0, wanted)) {
            case PLAT_WASAPI_OK:
                break;
            case PLAT_WASAPI_BAD_FORMAT:
                return ResultOutputFormat;
            default:
                return ResultOutputInit;
        }
        m_frameBytes = wanted.bitsPerSample / 8 * wanted.channels;
        // The device may grant another size than was asked for, so lock measures free room against
        // this one.
        m_bufferFrames = m_client->GetBufferFrames();
        // It begins with a buffer of silence.
        u8* const silence = m_bufferFrames ? m_client->GetBuffer(m_bufferFrames) : nullptr;
        if (!silence) return ResultOutputInit;
        std::fill_n(silence, std::size_t{m_bufferFrames} * m_frameBytes, 0);
        return m_client->ReleaseBuffer(m_bufferFrames) ? ResultOk : ResultOutputInit;
    }

    void close() override {
        if (m_client) std::exchange(m_client, nullptr)->Close();
        // Dropping the list makes the next query read the endpoints afresh.
        m_drivers.clear();
        m_isDriverListValid = false;
    }

    i32 start() override { return m_client->Start() ? ResultOk : ResultOutputDriverCall; }
    i32 stop() override { return !m_client || m_client->Stop() ? ResultOk : ResultOutputDriverCall; }

    // The clock runs in units of its own frequency. At position 192000, frequency 384000 and 48000
    // Hz it has played 24000 frames, and 24000 % 4096 = 3520, which is block 3 of 4. If nothing is
    // queued, m_resumeAt becomes (3 + 1) % 4 = 0, and the mixer goes on from there instead of from
    // its old block.
    i32 getPosition(u32* frames) override {
        u64 position = 0, frequency = 0;
        u32 padding = 0;
        if (!m_client->GetClock(&position, &frequency) || !frequency || !m_client->GetPadding(&padding))
            return ResultOutputDriverCall;
        *frames = static_cast<u32>(position * m_rate / frequency % (m_blockFrames * m_blockCount));
        if (!padding) m_resumeAt = static_cast<i32>((*frames / m_blockFrames + 1) % m_blockCount);  // it ran dry
        return ResultOk;
    }

    // Gives a whole block or an empty area. With 4096 frames of buffer and 3500 queued, 596 are
    // free, too few for 1024. The empty area still returns ResultOk, and the mixer keeps its place
    // and tries again. Capping padding at the buffer size keeps the unsigned subtraction from
    // wrapping.
    i32 lock(u32, u32 bytes, RingArea* area) override {  // the device decides where it goes
        u32 padding = 0;
        if (!m_client->GetPadding(&padding)) return ResultOutputDriverCall;
        const u32 frames = bytes / m_frameBytes;
        u8* const buffer =
            frames <= m_bufferFrames - std::min(padding, m_bufferFrames) ? m_client->GetBuffer(frames) : nullptr;
        area->first = buffer ? std::span(buffer, bytes) : std::span<u8>();
        return ResultOk;
    }

    // The size of the area tells how many frames to queue, so it must be the area that lock gave,
    // and not an empty one.
    i32 unlock(const RingArea& area) override {
        return m_client->ReleaseBuffer(static_cast<u32>(area.first.size()) / m_frameBytes) ? ResultOk
                                                                                           : ResultOutputDriverCall;
    }

private:
    static std::string nameOf(const PlatWasapiEndpoint& endpoint) {
        return endpoint.name + " (" + endpoint.interfaceName + ")";
    }

    // Keeps the ids steady between calls. Without WASAPI the list isn't marked valid, so a later
    // call looks again. An endpoint named like the first entry is left out; names further down
    // aren't compared with each other.
    void listDrivers() {
        if (m_isDriverListValid) return;
        m_drivers.clear();
        if (!PlatWasapiGet()) return;
        for (const PlatWasapiEndpoint& endpoint : PlatWasapiGet()->GetEndpoints())
            if (m_drivers.size() < MAX_DRIVERS && (m_drivers.empty() || nameOf(endpoint) != nameOf(m_drivers[0])))
                m_drivers.push_back(endpoint);
        m_isDriverListValid = true;
    }

    std::vector<PlatWasapiEndpoint> m_drivers;
    IPlatWasapiClient* m_client = nullptr;
    u32 m_rate = 0, m_frameBytes = 0, m_bufferFrames = 0;
    u32 m_blockFrames = 0, m_blockCount = 0;
};

}  // namespace

std::unique_ptr<Output> createWasapiOutput() {
    return std::make_unique<OutputWASAPI>();
}

}  // namespace Smix
