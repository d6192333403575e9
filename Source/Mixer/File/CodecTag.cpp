/*
 * Collects the ID3 tags at both ends of a file and moves the file's start behind the leading ones.
 * Opening does all the work and then reports a bad format even if tags were found, so that the
 * search for a codec goes on. Trailing tags are found from the end backwards and leading ones from
 * the start onwards, and both ways use the same two parsers, which add what they find to the
 * codec's tags.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Mixer/File/CodecInternal.h"

// Reads the tags that stand around the audio of a file, moves the file's start behind them, and then leaves the file to
// the next codec.

namespace Smix {

namespace {

constexpr u32 ID3V1_BYTES = 128;  // with its mark of three letters
constexpr u32 ID3V2_HEAD = 10;

class CodecTag : public Codec {
    i32 getType() const override { return CodecTypeTags; }
    u32 getUnits() const override { return UnitPcm; }
    i32 onRead(void*, u32, u32*) override { return ResultOk; }

    i32 onOpen(u32 mode, const CreateSoundExInfo*) override {
        if (mode & ModeIgnoreTags) return ResultBadFormat;
        // This has to jump to the end, which needs a seekable file of known size. It runs before
        // the start is moved, while positions still count from the old one.
        if (m_file->has(FileSeekable) && m_file->getSize() != LENGTH_UNKNOWN) readTrailingTags();
        const u32 end = readLeadingTags();
        // setStartOffset replaces the earlier offset, hence the sum. The seek to 0 then lands
        // where the audio begins.
        if (end) m_file->setStartOffset(m_file->getStartOffset() + end);
        SMIX_TRY(m_file->seek(0, SeekStart));
        return ResultBadFormat;
    }

    bool readAt(u32 position, void* data, u32 bytes) {
        u32 done = 0;
        // A seek beyond the end is pulled back to the end without an error, so the position
        // reached has to be compared as well.
        if (m_file->seek(static_cast<i32>(position), SeekStart) || m_file->tell() != position) return false;
        m_file->read(data, 1, bytes, &done);
        return done == bytes;
    }

    void readTrailingTags() {
        u32 end = m_file->getSize();
        char mark[3];
        // Several of these tags may stand in a row, and each pass steps back over one.
        while (end >= ID3V1_BYTES && readAt(end - ID3V1_BYTES, mark, sizeof mark) && !std::memcmp(mark, "TAG", 3)) {
            end -= ID3V1_BYTES;
            readId3v1(end);
        }
        u8 foot[ID3V2_HEAD];
        if (end < ID3V2_HEAD || !readAt(end - ID3V2_HEAD, foot, sizeof foot) || std::memcmp(foot, "3DI", 3)) return;
        // The size in the foot leaves out both head and foot: 1000 means a tag of 1020 bytes.
        const u32 bytes = readSize(foot + 6) + 2 * ID3V2_HEAD;
        if (bytes <= end) readId3v2(end - bytes);
    }

    u32 readLeadingTags() {  // answers where the audio begins
        for (u32 position = 0;;) {
            char mark[3];
            u32 bytes = 0;
            if (readAt(position, mark, sizeof mark)) {
                if (!std::memcmp(mark, "ID3", 3)) bytes = readId3v2(position);
                if (!std::memcmp(mark, "TAG", 3)) bytes = readId3v1(position);
            }
            // Reached at the first place without a usable tag. Each tag before it has moved the
            // position by its whole size, so the loop ends.
            if (!bytes) return position;
            position += bytes;
        }
    }

    void addText(i32 type, const char* name, std::span<const u8> text, i32 dataType = TagText) {
        addTag(type, name, text, dataType, false);
    }
    void addNumber(const char* name, u32 number) {
        char text[12];
        const u32 length = StrPrintf(text, "%u", number);
        addText(TagId3v1, name, {reinterpret_cast<u8*>(text), length});
    }

    u32 readId3v1(u32 position) {  // answers its size; 0: there is none
        u8 tag[ID3V1_BYTES];
        if (!readAt(position, tag, sizeof tag)) return 0;
        static constexpr struct {
            const char* name;
            u32 at, bytes;
        } FIELDS[] = {{"TITLE", 3, 30}, {"ARTIST", 33, 30}, {"ALBUM", 63, 30}, {"YEAR", 93, 4}, {"COMMENT", 97, 30}};
        for (const auto& field : FIELDS) {
            const std::span text(tag + field.at, field.bytes);
            const auto end = std::ranges::find(text, 0);
            if (end != text.begin()) addText(TagId3v1, field.name, {text.begin(), end});
        }
        constexpr u32 TRACK = 126, GENRE = 127;
        // A zero in byte 125 with another value behind it means that the comment's last byte is a
        // track number.
        if (!tag[TRACK - 1] && tag[TRACK]) addNumber("TRACK", tag[TRACK]);
        addNumber("GENRE", tag[GENRE]);
        return ID3V1_BYTES;
    }

    // The top bits are dropped: the bytes 0, 0, 2, 1 give 2 * 128 + 1 = 257.
    static u32 readSize(const u8* bytes) {  // seven bits in each
        return (bytes[0] & 0x7Fu) << 21 | (bytes[1] & 0x7F) << 14 | (bytes[2] & 0x7F) << 7 | (bytes[3] & 0x7F);
    }

    u32 readId3v2(u32 position) {  // the same
        u8 head[ID3V2_HEAD];
        if (!readAt(position, head, sizeof head)) return 0;
        constexpr u8 FLAG_FOOTER = 0x10;
        const u32 bytes = readSize(head + 6), end = position + ID3V2_HEAD + bytes;
        const u32 size = ID3V2_HEAD + bytes + (head[5] & FLAG_FOOTER ? ID3V2_HEAD : 0);
        // A tag that claims to reach beyond the file counts as none. The sum is made in 64 bits so
        // that it can't wrap.
        if (m_file->getSize() != LENGTH_UNKNOWN && position + u64{size} > m_file->getSize()) return 0;

        const u8 version = head[3];
        // Before version 3 a frame has three letters and a size of three bytes; from then on it
        // has four of each and two more bytes in its head.
        const u32 letters = version >= 3 ? 4 : 3, frameHead = version >= 3 ? 10 : 6;
        for (u32 at = position + ID3V2_HEAD; at + frameHead < end;) {
            u8 frame[10];
            if (!readAt(at, frame, frameHead)) break;
            u32 frameBytes = 0;
            for (u32 i = 0; i < letters; ++i)
                frameBytes = frameBytes << 8 | frame[letters + i];
            // Version 4 uses seven bits of each byte here too: 0, 0, 1, 0 means 128, where version
            // 3 means 256.
            if (version >= 4) frameBytes = readSize(frame + letters);
            at += frameHead;
            if (!frame[0] || !frameBytes || frameBytes > end - at) break;  // padding, or damage
            readFrame(at, {reinterpret_cast<char*>(frame), letters}, frameBytes);
            at += frameBytes;
        }
        // Even if the frames broke off early, the whole tag is skipped.
        return size;
    }

    void readFrame(u32 position, std::string name, u32 bytes) {
        constexpr u32 MAX_FRAME = 0xFFFFF;
        // Just this frame is left out; the caller goes on behind it.
        if (bytes > MAX_FRAME) return;
        if (!std::ranges::all_of(name, [](char letter) { return letter >= ' ' && letter < 0x7F; })) return;
        std::vector<u8> data(bytes);
        if (!readAt(position, data.data(), bytes)) return;
        if (name[0] != 'T') return addText(TagId3v2, name.c_str(), data, TagBinary);
        constexpr i32 ENCODINGS[] = {TagText, TagUtf16, TagUtf16BigEndian, TagUtf8};
        // The first byte of a text frame picks its encoding and is not part of the text. It
        // exists, because the caller stops at empty frames.
        const i32 encoding = data[0] < arrsize(ENCODINGS) ? ENCODINGS[data[0]] : TagBinary;
        addText(TagId3v2, name.c_str(), std::span(data).subspan(1), encoding);
    }
};

}  // namespace

std::unique_ptr<Codec> createTagCodec() {
    return std::make_unique<CodecTag>();
}

}  // namespace Smix
