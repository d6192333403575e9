/*
 * Supplies the two codecs that can't recognise a file by its content, and the list in which codecs
 * are tried. Both take channels, format and rate from the caller's info and share the step that
 * makes a wave format of them. The raw codec then reads and seeks in the file, while the other
 * leaves the buffer untouched and reports it as filled.
 */
#include <algorithm>

#include "Mixer/File/CodecInternal.h"

// Sounds whose format the caller tells: PCM without a header, and PCM that a callback of the caller makes.

namespace Smix {

std::unique_ptr<Codec> createTagCodec();
std::unique_ptr<Codec> createWavCodec();

namespace {

class CodecToldFormat : public Codec {
protected:
    i32 takeFormat(const CreateSoundExInfo* info, u32 bytes) {
        if (!info || info->channels <= 0 || !formatBits(info->format)) return ResultBadFormat;
        WaveFormat& wave = m_waveFormats.emplace_back();
        wave.format = info->format;
        wave.channels = info->channels;
        wave.frequency = static_cast<f32>(info->frequency);
        // Bytes of one frame: 16-bit stereo gives 16 / 8 * 2 = 4.
        wave.blockAlign = static_cast<u32>(formatBits(info->format) / 8 * info->channels);
        wave.lengthBytes = bytes;
        SMIX_TRY(bytesToSamples(bytes, &wave.lengthPcm, wave.channels, wave.format));
        // The codecs tried before may have left the file anywhere.
        return m_file->seek(0, SeekStart);
    }
};

class CodecRaw : public CodecToldFormat {
    i32 getType() const override { return CodecTypeRaw; }
    u32 getUnits() const override { return UnitPcm | UnitRawBytes; }
    i32 onOpen(u32 mode, const CreateSoundExInfo* info) override {
        if (mode & ModeSoftware && mode & ModeCompressedSample) return ResultBadFormat;
        return takeFormat(info, m_file->getSize());
    }
    i32 onRead(void* data, u32 bytes, u32* done) override {
        // 16-bit samples are read as elements of two bytes, so that the file can swap them if it
        // is big-endian. The count comes back in elements and is turned into bytes.
        const u32 size = m_waveFormats[0].format == FormatPcm16 ? 2 : 1;
        const i32 result = m_file->read(data, size, bytes / size, done);
        *done *= size;
        return result;
    }
    i32 onSetPosition(i32, u32 position, u32 unit) override {
        // Multiplied in 64 bits and then capped, because seek takes a signed 32-bit offset.
        const u64 bytes = unit == UnitPcm ? u64{position} * m_waveFormats[0].blockAlign : position;
        return m_file->seek(static_cast<i32>(std::min<u64>(bytes, 0x7FFFFFFF)), SeekStart);
    }
    i32 canPoint() const override { return ResultOk; }
};

class CodecUser : public CodecToldFormat {
    i32 getType() const override { return CodecTypeUser; }
    u32 getUnits() const override { return UnitPcm; }
    i32 onOpen(u32, const CreateSoundExInfo* info) override { return takeFormat(info, info ? info->length : 0); }
    i32 onRead(void*, u32 bytes, u32* done) override {  // the sound's callback fills the buffer
        *done = bytes;
        return ResultOk;
    }
    i32 onSetPosition(i32, u32, u32) override { return ResultOk; }
};

template <class T>
std::unique_ptr<Codec> Create() {
    return std::make_unique<T>();
}
// The tag codec has to be first, as it moves the file's start for the others. The raw one takes
// any content once a format is told, so WAVE must come before it.
constexpr std::unique_ptr<Codec> (*s_codecs[])() = {createTagCodec, createWavCodec, Create<CodecRaw>,
                                                    Create<CodecUser>};

}  // namespace

std::span<std::unique_ptr<Codec> (*const)()> getCodecs() {
    return s_codecs;
}

}  // namespace Smix
