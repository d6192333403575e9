/*
 * Reads WAVE files by walking through their chunks at opening and then serving the samples of the
 * data chunk. The walk notes what it meets: the format, a loop, cues with their labels, and where
 * the data lies. Once it is over, the notes are checked and turned into one wave format, so in a
 * seekable file the format may also stand behind the data. Reading and seeking afterwards stay
 * within the noted range.
 */
#include <algorithm>
#include <cstring>

#include "Mixer/File/CodecInternal.h"

// WAVE files: PCM and floats. Cue points become sync points, and the first loop of a sampler chunk the sound's loop.

namespace Smix {

namespace {

// The first letter goes into the lowest byte, as a little-endian machine reads four letters from a
// file: "RIFF" is 0x46464952.
constexpr u32 Id(const char (&text)[5]) {
    return u8(text[0]) | u8(text[1]) << 8 | u8(text[2]) << 16 | u32{u8(text[3])} << 24;
}

constexpr u16 TAG_PCM = 1, TAG_FLOAT = 3, TAG_EXTENSIBLE = 0xFFFE;

class CodecWav : public Codec {
    i32 getType() const override { return CodecTypeWav; }
    u32 getUnits() const override { return UnitPcm | UnitRawBytes; }

    i32 onOpen(u32, const CreateSoundExInfo*) override {
        u32 head[3];
        u32 done = 0;
        SMIX_TRY(m_file->seek(0, SeekStart));
        m_file->read(head, 1, sizeof head, &done);
        if (done < sizeof head || head[0] != Id("RIFF") || head[2] != Id("WAVE")) return ResultBadFormat;
        // Has to exist before the walk, because a sampler chunk writes its loop into it.
        m_waveFormats.emplace_back();
        // The size in the head includes the letters WAVE, which have been read: 1036 leaves 1032
        // bytes of chunks from position 12. The minimum keeps a size below 4 from wrapping.
        SMIX_TRY(readChunks(sizeof head, head[1] - std::min<u32>(head[1], 4), 0));
        if (!m_hasFormat || !m_hasData) return ResultBadFormat;
        return takeFormat();
    }

    struct ChunkHead {
        u32 id, bytes;
    };

    bool readAll(void* data, u32 bytes) {
        u32 done = 0;
        m_file->read(data, 1, bytes, &done);
        return done == bytes;
    }

    // The chunks from `position` on, which have `bytes` bytes together.
    i32 readChunks(u32 position, u32 bytes, u32 depth) {
        while (bytes > sizeof(ChunkHead)) {
            SMIX_TRY(m_file->seek(static_cast<i32>(position), SeekStart));
            ChunkHead chunk;
            // A file that ends early is no error here; onOpen judges by what was found up to then.
            if (m_file->tell() != position || !readAll(&chunk, sizeof chunk)) return ResultOk;
            if (const i32 result = readChunk(chunk, position + sizeof chunk, depth)) return result;
            if (m_hasData && !m_file->has(FileSeekable)) return ResultOk;  // what follows is out of reach
            // Chunks are padded to an even length: 5 bytes of content take 8 + 5 + 1 = 14. In 32
            // bits a huge size could wrap and send the walk to a wrong place.
            const u64 size = sizeof chunk + u64{chunk.bytes} + (chunk.bytes & 1);
            if (size >= bytes) return ResultOk;
            bytes -= static_cast<u32>(size);
            position += static_cast<u32>(size);
        }
        return ResultOk;
    }

    i32 readChunk(const ChunkHead& chunk, u32 position, u32 depth) {
        constexpr u32 MAX_DEPTH = 4;
        switch (chunk.id) {
            case Id("fmt "): {
                // A short chunk, such as the 16 bytes of plain PCM, leaves the fields behind it at
                // zero.
                std::memset(&m_format, 0, sizeof m_format);
                m_hasFormat = readAll(&m_format, std::min<u32>(chunk.bytes, sizeof m_format));
                break;
            }
            case Id("cue "):
                return readCues(chunk.bytes);
            case Id("LIST"):
                // A list has four letters of its own and then chunks like those outside. The depth
                // bounds the recursion.
                if (chunk.bytes > 4 && depth < MAX_DEPTH) return readChunks(position + 4, chunk.bytes - 4, depth + 1);
                break;
            case Id("labl"):
                readLabel(chunk.bytes);
                break;
            case Id("smpl"): {
                u32 words[15];
                // Nine words come first, then six for the first loop, of which the third and
                // fourth are its start and end.
                constexpr u32 LOOPS = 7, START = 11, END = 12;
                if (chunk.bytes < sizeof words || !readAll(words, sizeof words) || !words[LOOPS]) break;
                m_waveFormats[0].loopStart = words[START];
                m_waveFormats[0].loopEnd = words[END];
                break;
            }
            case Id("data"):
                // The first data chunk is the sound; further ones are passed over.
                if (m_hasData) break;
                m_hasData = true;
                m_dataOffset = position;
                m_dataBytes = chunk.bytes;
                // With 1000 bytes in the file and the data at 44, a stated 2000 becomes 956. The
                // inner minimum gives 0 if the position lies behind the end.
                if (m_file->getSize() != LENGTH_UNKNOWN)  // a file that was cut short
                    m_dataBytes = std::min(m_dataBytes, m_file->getSize() - std::min(m_file->getSize(), position));
                break;
        }
        return ResultOk;
    }

    i32 readCues(u32 bytes) {
        u32 count = 0;
        if (bytes < sizeof count || !readAll(&count, sizeof count)) return ResultOk;
        struct {
            u32 id, order, chunk, chunkStart, blockStart, offset;
        } cue;
        // A cue takes 24 bytes, so the chunk's size limits a count that claims more.
        count = std::min<u32>(count, (bytes - sizeof count) / sizeof cue);
        m_cues.clear();
        while (count-- && readAll(&cue, sizeof cue))
            m_cues.push_back({cue.id, cue.offset, {}});
        return ResultOk;
    }

    void readLabel(u32 bytes) {
        constexpr u32 MAX_NAME = 255;
        u32 id = 0;
        // One byte longer than what is read into it, so a name without an end mark still ends in a
        // zero.
        char name[MAX_NAME + 1] = {};
        if (bytes < sizeof id || !readAll(&id, sizeof id)) return;
        if (!readAll(name, std::min<u32>(bytes - sizeof id, MAX_NAME))) return;
        // Labels are matched with the cues read so far; one that stands before the cue chunk is
        // dropped.
        const auto cue = std::ranges::find(m_cues, id, &CodecCue::id);
        if (cue != m_cues.end()) cue->name = name;
    }

    i32 takeFormat() {
        u32 tag = m_format.tag;
        WaveFormat& wave = m_waveFormats[0];
        if (tag == TAG_EXTENSIBLE) {
            // The rest of the identifier of PCM and floats.
            constexpr u8 KIND[14] = {0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
            if (std::memcmp(m_format.subFormat + 2, KIND, sizeof KIND)) return ResultBadFormat;
            // The identifier's first two bytes are the real tag. The variable is cleared first
            // because they fill just its lower half.
            std::memcpy(&(tag = 0), m_format.subFormat, 2);
            wave.channelMask = m_format.channelMask;
        }
        const u32 bits = m_format.bits;
        // Formats for 8, 16, 24 and 32 bits have to follow one another in the enumeration: 24 bits
        // give FormatPcm8 + 2.
        if (tag == TAG_PCM && (bits == 8 || bits == 16 || bits == 24 || bits == 32))
            wave.format = FormatPcm8 + static_cast<i32>(bits / 8) - 1;
        else if (tag == TAG_FLOAT && bits == 32)
            wave.format = FormatFloat;
        else
            return ResultBadFormat;
        // Without channels the block size would be zero, and the divisions below would fail.
        if (!m_format.channels || !m_format.rate) return ResultBadFormat;
        wave.channels = m_format.channels;
        wave.frequency = static_cast<f32>(m_format.rate);
        wave.blockAlign = bits / 8 * m_format.channels;
        // Drops an incomplete last frame: 1003 bytes of 16-bit stereo become 1000, which are 250
        // frames.
        m_dataBytes -= m_dataBytes % wave.blockAlign;
        wave.lengthBytes = m_dataBytes;
        wave.lengthPcm = m_dataBytes / wave.blockAlign;
        if (wave.loopStart < wave.loopEnd && wave.loopStart < wave.lengthPcm)
            wave.mode = ModeLoopNormal;  // some programs write the frame behind its end, and the sound sees to that
        else
            wave.loopStart = wave.loopEnd = 0;
        return m_file->seek(static_cast<i32>(m_dataOffset), SeekStart);
    }

    // Chunks behind the data must not be heard, so the read is cut at the data's end: with 100
    // bytes left, a request for 400 gives 100 and the end-of-file result.
    i32 onRead(void* data, u32 bytes, u32* done) override {
        const u32 position = m_file->tell() - m_dataOffset;
        // The count is still 0 here, as Codec::read has set it.
        if (position >= m_dataBytes) return ResultFileEof;
        const bool isCut = bytes > m_dataBytes - position;
        bytes = std::min(bytes, m_dataBytes - position);
        const i32 format = m_waveFormats[0].format;
        const u32 size = format == FormatPcm16 ? 2 : 1;
        const i32 result = m_file->read(data, size, bytes / size, done);
        *done *= size;
        if (format == FormatPcm8)
            for (u8& value : std::span(static_cast<u8*>(data), *done))
                value ^= 0x80;  // the file has 128 as its middle
        return result ? result : isCut ? ResultFileEof : ResultOk;
    }

    i32 onSetPosition(i32, u32 position, u32 unit) override {
        const u64 bytes = unit == UnitPcm ? u64{position} * m_waveFormats[0].blockAlign : position;
        return m_file->seek(static_cast<i32>(m_dataOffset + std::min<u64>(bytes, m_dataBytes)), SeekStart);
    }

    // 8-bit samples are changed while they are read, so they can't be used where they lie.
    i32 canPoint() const override { return m_waveFormats[0].format == FormatPcm8 ? ResultMemoryCantPoint : ResultOk; }

    // Filled straight from the file, so order and sizes of the fields must stay those of the
    // format chunk.
    struct {
        u16 tag, channels;
        u32 rate, bytesPerSecond;
        u16 blockAlign, bits, extraBytes, validBits;
        u32 channelMask;
        u8 subFormat[16];
    } m_format;
    static_assert(sizeof m_format == 40);
    u32 m_dataBytes = 0;
    bool m_hasFormat = false, m_hasData = false;
};

}  // namespace

std::unique_ptr<Codec> createWavCodec() {
    return std::make_unique<CodecWav>();
}

}  // namespace Smix
