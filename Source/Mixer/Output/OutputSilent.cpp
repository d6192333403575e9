/*
 * Stands in for a sound device with three outputs on one base, which reports a single driver and
 * owns the block memory. The first is polled: its position comes from the clock, and the mix goes
 * into a ring that nothing plays. The second pulls one block from the mixer at each update, and
 * the third also appends that block to a WAV file. init must come first, since it sets the sizes
 * and allocates the memory. The writer then needs start to open the file and stop to complete the
 * header.
 */
#include <cstring>

#include "Base/Str.h"
#include "Mixer/Output/OutputInternal.h"
#include "Platform/PlatAsyncFile.h"
#include "Platform/PlatPort.h"
#include "Platform/PlatTime.h"

// Outputs without a device: one that keeps time, one that mixes a block at each update, and one that writes these
// blocks to a file.

namespace Smix {

namespace {

class OutputDeviceless : public Output {
public:
    OutputDeviceless(i32 type, const char* driver) : m_type(type), m_driver(driver) {}
    i32 getType() const override { return m_type; }
    i32 getNumDrivers(i32* count) override {
        *count = 1;
        return ResultOk;
    }
    i32 getDriverInfo(i32, char* name, i32 nameLength, Guid* guid) override {
        if (name && nameLength > 0) StrCopy(name, m_driver, static_cast<u32>(nameLength));
        if (guid) *guid = {};
        return ResultOk;
    }
    i32 getDriverCaps(i32, DriverCaps* caps) override {
        caps->caps |= CapsAllFormats;
        return ResultOk;
    }
    i32 init(OutputSetup* setup) override {
        const MixFormat& format = setup->format;
        // A polled output is locked by offset and needs the whole ring; otherwise one block is
        // refilled at each update. With 4 blocks of 1024 stereo 16-bit frames that is 16384 bytes
        // against 4096.
        m_blockCount = isPolled() ? static_cast<u32>(setup->blockCount) : 1;
        SMIX_TRY(samplesToBytes(format.blockLength, &m_blockBytes, format.outputChannels, format.format));
        return m_blocks.alloc(std::size_t{m_blockBytes} * m_blockCount) ? ResultOk : ResultNoMemory;
    }
    void close() override { m_blocks.release(); }

protected:
    TBuffer<u8> m_blocks;
    u32 m_blockBytes = 0, m_blockCount = 0;

private:
    const i32 m_type;
    // Only the pointer is kept, so the text must outlive the output; the classes here pass
    // literals or a static array.
    const char* const m_driver;
};

class OutputNoSound : public OutputDeviceless {
public:
    OutputNoSound() : OutputDeviceless(OutputTypeNoSound, "NoSound Driver") {}
    bool isPolled() const override { return true; }
    // The counter becomes milliseconds, then frames, and is wrapped to the ring. At 48000 Hz with
    // 4 blocks of 1024, 100 ms gives 4800 frames, and 4800 % 4096 = 704, which lies in block 0.
    i32 getPosition(u32* frames) override {  // it plays by the clock
        const MixFormat& format = m_graph->getFormat();
        *frames = static_cast<u32>(PlatTimeCounter() / (PLAT_COUNTER_FREQUENCY / 1000) * format.rate / 1000 %
                                   (format.blockLength * m_blockCount));
        return ResultOk;
    }
    i32 lock(u32 offset, u32 bytes, RingArea* area) override {
        area->first = {m_blocks.data() + offset, bytes};
        return ResultOk;
    }
    i32 unlock(const RingArea&) override { return ResultOk; }
};

class OutputNoSoundNRT : public OutputDeviceless {
public:
    OutputNoSoundNRT(i32 type = OutputTypeNoSoundNrt, const char* driver = "NoSound Driver")
        : OutputDeviceless(type, driver) {}
    i32 update() override { return m_graph->readFromMixer(m_blocks.data(), m_graph->getFormat().blockLength); }
};

class OutputWavWriter : public OutputNoSoundNRT {
public:
    OutputWavWriter() : OutputNoSoundNRT(OutputTypeWavWriterNrt, DEFAULT_NAME) {}
    // Completes a file that is still open. The header is built from the graph's format, so the
    // graph must still exist here.
    ~OutputWavWriter() override { OutputWavWriter::stop(); }

    i32 init(OutputSetup* setup) override {
        const char* const name = static_cast<const char*>(setup->extraDriverData);
        // The name is copied, so the caller's string need not last until start.
        m_name = name ? name : DEFAULT_NAME;
        return OutputNoSoundNRT::init(setup);
    }

    i32 start() override {
        std::u16string path(m_name.size() + 1, 0);
        OsStrToWide(path.data(), m_name.c_str(), static_cast<u32>(path.size()));
        PlatAsyncFileInfo info{};
        m_file = PlatAsyncFileOpen(path.c_str(), PLAT_OPEN_WRITE | PLAT_OPEN_CREATE, &info);
        if (!m_file) return ResultFileNotFound;
        // write waits on this port for its completion, so the file must be bound before the first
        // write.
        PlatAsyncFileBind(m_file, &m_port, nullptr);
        if (!PlatAsyncFileTruncate(m_file, 0)) return ResultFileBad;
        m_dataBytes = 0;
        // This header holds a data length of 0 and reserves the first 68 bytes; stop writes it
        // again with the final length.
        return writeHead();
    }

    i32 update() override {
        // Lengths and offsets are 32 bits wide, so a block that would take header and data past
        // the limit is refused before it is mixed.
        if (!m_file || m_dataBytes > LENGTH_UNKNOWN - m_blockBytes - sizeof(Head)) return ResultFileBad;
        SMIX_TRY(OutputNoSoundNRT::update());
        SMIX_TRY(write(sizeof(Head) + m_dataBytes, m_blocks.data(), m_blockBytes));
        // Counted only after a full write, so the block after a failed one takes its place in the
        // file.
        m_dataBytes += m_blockBytes;
        return ResultOk;
    }

    i32 stop() override {
        if (!m_file) return ResultOk;
        const i32 result = writeHead();
        // The header must be written before the file closes. Clearing m_file makes a second stop,
        // such as the destructor's, do nothing.
        PlatAsyncFileClose(std::exchange(m_file, nullptr));
        return result;
    }

private:
    static constexpr char DEFAULT_NAME[] = "smixoutput.wav";
    // Goes to the file byte for byte, so the order and widths of the fields are the file format.
    struct Head {
        char riff[4] = {'R', 'I', 'F', 'F'};
        u32 riffBytes;
        char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        // The format chunk has its 40-byte form even for plain PCM, so the sound starts at byte 68
        // for all formats.
        u32 formatBytes = 40;
        u16 tag, channels;
        u32 rate, bytesPerSecond;
        u16 blockAlign, bits, extraBytes, validBits;
        u32 channelMask = 0;
        u8 subFormat[16] = {};
        char data[4] = {'d', 'a', 't', 'a'};
        u32 dataBytes;
    };
    static_assert(sizeof(Head) == 68);

    i32 writeHead() {
        constexpr u16 TAG_PCM = 1, TAG_FLOAT = 3, TAG_EXTENSIBLE = 0xFFFE;
        constexpr u8 FLOAT[16] = {3, 0, 0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
        const MixFormat& format = m_graph->getFormat();
        const bool isFloat = format.format == FormatFloat, isExtensible = isFloat && format.outputChannels > 2;
        Head head;
        // The RIFF length leaves out the tag and the length itself: 4096 bytes of sound give 4096
        // + 68 - 8 = 4156.
        head.riffBytes = m_dataBytes + sizeof head - 8;
        head.tag = isExtensible ? TAG_EXTENSIBLE : isFloat ? TAG_FLOAT : TAG_PCM;
        head.channels = static_cast<u16>(format.outputChannels);
        head.rate = static_cast<u32>(format.rate);
        head.bits = static_cast<u16>(formatBits(format.format));
        head.blockAlign = static_cast<u16>(head.bits / 8 * head.channels);
        head.bytesPerSecond = head.rate * head.blockAlign;
        // 22 bytes follow this field in the chunk: 2 of valid bits, 4 of channel mask and 16 of
        // subformat.
        head.extraBytes = isExtensible ? 22 : 0;
        head.validBits = isExtensible ? head.bits : 0;
        if (isExtensible) std::memcpy(head.subFormat, FLOAT, sizeof FLOAT);
        head.dataBytes = m_dataBytes;
        return write(0, &head, sizeof head);
    }

    // Makes an asynchronous write act as a blocking one. The wait is essential, as the transfer,
    // and for writeHead the data too, lives on the stack. A short write counts as a failure.
    i32 write(u32 offset, void* data, u32 bytes) {
        PlatTransfer transfer;
        transfer.m_offset = offset;
        transfer.m_buffer = data;
        transfer.m_bytes = bytes;
        transfer.m_isWrite = true;
        if (PlatAsyncFileStart(m_file, &transfer)) return ResultFileBad;
        PlatPacket packet;
        m_port.Take(PLAT_FOREVER, &packet);
        return packet.bytes == bytes ? ResultOk : ResultFileBad;
    }

    std::string m_name;
    PlatAsyncFile* m_file = nullptr;
    CPlatPort m_port;
    u32 m_dataBytes = 0;
};

}  // namespace

std::unique_ptr<Output> createNoSoundOutput() {
    return std::make_unique<OutputNoSound>();
}
std::unique_ptr<Output> createNoSoundNrtOutput() {
    return std::make_unique<OutputNoSoundNRT>();
}
std::unique_ptr<Output> createWavWriterOutput() {
    return std::make_unique<OutputWavWriter>();
}

}  // namespace Smix
