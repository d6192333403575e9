/*
 * Lists the ASIO drivers in the registry and lets the chosen one pull the mix. init() opens the
 * driver, takes over its buffer size and rate, and hands it a callback; from then on the driver's
 * thread runs fillBuffers(), which reads interleaved floats from the mixer and spreads them over
 * the channel buffers in the format of each. A driver's id is its index in the list, which is read
 * anew for each call.
 */
#include <algorithm>
#include <cstring>

#include "Base/OsStore.h"
#include "Base/Str.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatSoundDevices.h"

// Plays the mix through an ASIO driver, which asks for each half of its buffers. The registry lists the drivers.

namespace Smix {

namespace {

struct AsioDriver {
    std::u16string clsid;
    std::string name;
};

std::vector<AsioDriver> listAsioDrivers() {
    std::vector<AsioDriver> drivers;
    const OsRegKey list = OsRegOpenKey(PlatRegRoot(PLAT_REG_MACHINE), u"software\\asio");
    if (!list || !PlatAsioGet()) return drivers;
    for (const std::u16string& name : PlatRegList(list)) {
        const OsRegKey key = OsRegOpenKey(list, name.c_str());
        char16_t clsid[128], description[128];
        OsRegReadString(key, u"clsid", arrsize(clsid), clsid);
        OsRegReadString(key, u"description", arrsize(description), description);
        OsRegCloseKey(key);
        // Entries whose driver doesn't exist are left out, so an id counts the entries kept here
        // and not the registry's keys.
        if (PlatAsioGet()->Exists(clsid)) drivers.push_back({clsid, PlatToUtf8(*description ? description : name)});
    }
    OsRegCloseKey(list);
    return drivers;
}

// Numbers of one kind in a row; the byte order that the type tells is that of the machine all the same.
void convertSamples(u32 type, void* out, const f32* in, u32 frames, i32 stride) {
    constexpr u32 OTHER_ORDER = 16, DOUBLE = 4;
    constexpr i32 FORMATS[] = {FormatPcm16, FormatPcm24, FormatPcm32, FormatFloat};
    // Types that lie 16 apart share a conversion: 18 becomes 2 and is written as FormatPcm32. The
    // input points at the channel's first sample, and the stride leads to its next one in the
    // interleaved mix.
    type %= OTHER_ORDER;
    if (type < arrsize(FORMATS))
        convertFormat(out, in, FORMATS[type], FormatFloat, frames, 1, stride);
    else if (type == DOUBLE)
        for (u32 i = 0; i < frames; ++i)
            static_cast<f64*>(out)[i] = in[i * static_cast<u32>(stride)];
    else
        std::memset(out, 0, frames * sizeof(u32));  // fewer bits in a wider place: none that we know
}

class OutputASIO : public Output {
public:
    ~OutputASIO() override { OutputASIO::close(); }
    i32 getType() const override { return OutputTypeAsio; }

    i32 getNumDrivers(i32* count) override {
        *count = static_cast<i32>(listAsioDrivers().size());
        return ResultOk;
    }

    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) override {
        const std::vector<AsioDriver> drivers = listAsioDrivers();
        if (id < 0 || id >= static_cast<i32>(drivers.size())) return ResultBadParam;
        if (guid) *guid = {};
        if (!name || nameLength <= 0) return ResultOk;
        const std::string& full = drivers[id].name;
        const std::size_t room = static_cast<std::size_t>(nameLength);
        // A name that is too long ends in dots: with room for 8 bytes, "ASIO Driver" becomes
        // "ASIO..." and leaves one byte for the terminator. Below 4 bytes the dots don't fit, and
        // StrCopy gets the whole name.
        const std::string shown = full.size() < room || room < 4 ? full : full.substr(0, room - 4) + "...";
        StrCopy(name, shown.c_str(), static_cast<u32>(nameLength));
        return ResultOk;
    }

    i32 getDriverCaps(i32, DriverCaps*) override {
        return listAsioDrivers().empty() ? ResultOutputNoDrivers : ResultOk;
    }

    i32 init(OutputSetup* setup) override {
        const std::vector<AsioDriver> drivers = listAsioDrivers();
        const std::size_t id = static_cast<std::size_t>(std::max(setup->driver, 0));
        if (id >= drivers.size()) return ResultOutputInit;
        m_driver = PlatAsioGet()->Open(drivers[id].clsid.c_str());
        u32 outputs = 0;
        f64 rate = 0;
        if (!m_driver || !m_driver->Init(setup->extraDriverData) ||
            !m_driver->GetFormat(&outputs, &m_bufferFrames, &rate))
            return ResultOutputInit;
        setup->format.format = FormatFloat;
        setup->format.rate = static_cast<i32>(rate);
        m_mixChannels = setup->format.outputChannels;
        // The mix buffer has to exist before CreateBuffers(), after which the callback may use it.
        if (!m_mix.alloc(std::size_t{m_bufferFrames} * static_cast<u32>(m_mixChannels))) return ResultNoMemory;
        for (u32 i = 0; i < outputs; ++i)
            m_channels.push_back(m_driver->GetChannel(i));
        // This first call asks whether the driver wants to be told when a half is filled; if so,
        // fillBuffers() repeats it after each one.
        m_wantsToKnow = m_driver->OutputReady();
        const auto fill = [](void* self, u32 index) { static_cast<OutputASIO*>(self)->fillBuffers(index); };
        return m_driver->CreateBuffers(m_channels, fill, this) ? ResultOk : ResultOutputCreateBuffer;
    }

    void close() override {
        // The driver goes first, since its thread uses the channels and the mix that are freed
        // next. Clearing the pointer lets close() run twice, as happens when the destructor
        // follows an explicit close.
        if (m_driver) std::exchange(m_driver, nullptr)->Close();
        m_channels.clear();
        m_mix.release();
    }

    i32 start() override { return m_driver->Start() ? ResultOk : ResultOutputDriverCall; }
    i32 stop() override { return !m_driver || m_driver->Stop() ? ResultOk : ResultOutputDriverCall; }

private:
    void fillBuffers(u32 index) {  // the driver's thread
        if (m_graph->readFromMixer(m_mix.data(), m_bufferFrames)) return;
        // The smaller count bounds the loop: a driver with 8 outputs and a stereo mix gets its
        // first two filled. Sample i of the mix is the first one of channel i.
        for (std::size_t i = 0; i < std::min(m_channels.size(), static_cast<std::size_t>(m_mixChannels)); ++i)
            convertSamples(m_channels[i].sampleType, m_channels[i].buffers[index & 1], m_mix.data() + i, m_bufferFrames,
                           m_mixChannels);
        if (m_wantsToKnow) m_driver->OutputReady();
    }

    IPlatAsioDriver* m_driver = nullptr;
    std::vector<PlatAsioChannel> m_channels;
    TBuffer<f32> m_mix;
    u32 m_bufferFrames = 0;
    i32 m_mixChannels = 0;
    bool m_wantsToKnow = false;
};

}  // namespace

std::unique_ptr<Output> createAsioOutput() {
    return std::make_unique<OutputASIO>();
}

}  // namespace Smix
