/*
 * Allocates one ring of blocks, hands it to a WinMM device and lets the polled mixer write into it
 * while it plays. init opens the device in the requested format and prepares the ring, start
 * submits it, and getPosition tells the mixer which block is being played. lock only points into
 * the ring, so unlock has nothing to hand back. start, getPosition and lock rely on an init that
 * succeeded.
 */
#include "Base/Str.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatSoundDevices.h"

// Plays the mix through WinMM, as one buffer that goes round.

namespace Smix {

namespace {

class OutputWinMM : public Output {
public:
    ~OutputWinMM() override { OutputWinMM::close(); }
    i32 getType() const override { return OutputTypeWinMM; }
    bool isPolled() const override { return true; }

    i32 getNumDrivers(i32* count) override {
        *count = PlatWaveGet() ? static_cast<i32>(PlatWaveGet()->GetDevices().size()) : 0;
        return ResultOk;
    }

    i32 getDriverInfo(i32 id, char* name, i32 nameLength, Guid* guid) override {
        const std::vector<std::string> devices =
            PlatWaveGet() ? PlatWaveGet()->GetDevices() : std::vector<std::string>();
        if (id < 0 || id >= static_cast<i32>(devices.size())) return ResultBadParam;
        if (name && nameLength > 0) StrCopy(name, devices[id].c_str(), static_cast<u32>(nameLength));
        if (guid) *guid = {};
        return ResultOk;
    }

    // Opens the device once for each format in the table and closes it at once; a format that
    // opens sets its bit. A device in use can refuse them all, which still returns ResultOk with
    // no bits added.
    i32 getDriverCaps(i32 id, DriverCaps* caps) override {  // by trying
        static constexpr struct {
            PlatSoundFormat format;
            u32 cap;
        } PROBES[] = {{{8, 44100, 16, false}, 0x04}, {{2, 44100, 8, false}, 0x08},  {{2, 44100, 16, false}, 0x10},
                      {{2, 44100, 24, false}, 0x20}, {{2, 44100, 32, false}, 0x40}, {{2, 44100, 32, true}, 0x80}};
        if (!PlatWaveGet()) return ResultOutputInit;
        for (const auto& probe : PROBES) {
            IPlatWaveOut* out = nullptr;
            if (PlatWaveGet()->Open(static_cast<u32>(id), probe.format, &out)) continue;
            out->Close();
            caps->caps |= probe.cap;
        }
        return ResultOk;
    }

    i32 init(OutputSetup* setup) override {
        if (!PlatWaveGet()) return ResultOutputInit;
        const MixFormat& format = setup->format;
        m_channels = format.outputChannels;
        m_format = format.format;
        const PlatSoundFormat wanted{static_cast<u32>(m_channels), static_cast<u32>(format.rate),
                                     static_cast<u32>(formatBits(m_format)), m_format == FormatFloat};
        switch (PlatWaveGet()->Open(static_cast<u32>(setup->driver), wanted, &m_out)) {
            case PLAT_WAVE_OK:
                break;
            case PLAT_WAVE_BAD_FORMAT:
                return ResultBadFormat;
            case PLAT_WAVE_IN_USE:
                return ResultOutputAllocated;
            default:
                return ResultOutputInit;
        }
        u32 bytes = 0;
        SMIX_TRY(
            samplesToBytes(format.blockLength * static_cast<u32>(setup->blockCount), &bytes, m_channels, m_format));
        if (!m_ring.alloc(bytes)) return ResultNoMemory;
        // The device works on this memory from here on, so the ring must stay in place until
        // close.
        return m_out->Prepare({m_ring.data(), bytes}) ? ResultOutputCreateBuffer : ResultOk;
    }

    // The device goes first, because it still refers to the ring until it is closed. Both steps
    // can be repeated, and they also clear up after an init that failed halfway.
    void close() override {
        if (m_out) std::exchange(m_out, nullptr)->Close();
        m_ring.release();
    }

    i32 start() override { return m_out->Write() ? ResultOutputDriverCall : ResultOk; }
    i32 stop() override {
        if (m_out) m_out->Reset();
        return ResultOk;
    }
    // The device counts bytes, the mixer frames: at 16-bit stereo, byte 8192 is frame 2048.
    i32 getPosition(u32* frames) override { return bytesToSamples(m_out->GetPosition(), frames, m_channels, m_format); }
    // The offset is a whole number of blocks, so a block is one unbroken piece and needs only the
    // first span.
    i32 lock(u32 offset, u32 bytes, RingArea* area) override {
        area->first = {m_ring.data() + offset, bytes};
        return ResultOk;
    }
    i32 unlock(const RingArea&) override { return ResultOk; }

private:
    IPlatWaveOut* m_out = nullptr;
    TBuffer<u8> m_ring;
    i32 m_channels = 0, m_format = FormatNone;
};

}  // namespace

std::unique_ptr<Output> createWinMMOutput() {
    return std::make_unique<OutputWinMM>();
}

}  // namespace Smix
