/*
 * Turns random input into an archive that can get past its checksums, then opens it from memory
 * and puts it to use. FixChecksums repairs the bytes that the option bits name, CMemoryFile serves
 * them to the archive, and Use reads each listed stream and, if writing is allowed, also writes,
 * links and deletes. Notifications that the archive asks for are queued in the file and handed
 * back by Finish between operations. After a writable session the file's content, with all that
 * was written, is opened a second time, which must succeed without the repair callback being
 * called.
 */
#include <cstdlib>
#include <cstring>
#include <vector>

#include "Base/Archive/ExeArchive.h"
#include "Base/Crc.h"
#include "Base/IoFile.h"

// The input is an archive behind one byte of options. Nothing that is only random gets past the checksums,
// so they are made right first, if the options say so. Whatever opens must stand some use, and open again.

namespace {

// These are bits of the first input byte, and other bits are ignored. A 7 corrects all checksums
// of an archive opened for reading, a 15 does the same and allows writing.
enum EOption : u8 { FIX_HEADER = 1, FIX_TABLES = 2, FIX_STREAMS = 4, WRITABLE = 8 };

using Bytes = std::vector<u8>;

class CMemoryFile : public IArchiveIo {
public:
    explicit CMemoryFile(Bytes content) : m_content(std::move(content)) {}
    void Read(u64 offset, void* buffer, u32 bytes) override {
        // The length is compared with what is left behind the offset, since offset + bytes could
        // wrap around. A read of no bytes also ends the run, so the archive must not ask for one.
        if (!bytes || offset > m_content.size() || bytes > m_content.size() - offset) std::abort();
        std::memcpy(buffer, m_content.data() + offset, bytes);
    }
    void ReadStream(u64 offset, void* buffer, u32 bytes) override { Read(offset, buffer, bytes); }
    void Write(u64 offset, const void* data, u32 bytes) override {
        // The limit stops a wild offset before the resize below would try to allocate that much. A
        // write behind the end is allowed and leaves zeros in the gap.
        if (offset > 64 * 1024 * 1024) std::abort();
        if (m_content.size() < offset + bytes) m_content.resize(offset + bytes);
        std::memcpy(m_content.data() + offset, data, bytes);
    }
    void WriteStream(u64 offset, const void* data, u32 bytes) override { Write(offset, data, bytes); }
    void Flush(bool notify) override {
        // The archive is in the middle of a call here, so the notification is only queued. Sending
        // it at once would enter the archive again from within itself.
        if (notify) m_steps.push_back(NOTIFY_FILE_FLUSH);
    }
    void Marker() override { m_steps.push_back(NOTIFY_FILE_NOTIFY); }
    void KeepCopy() override {}
    void OnStreamDeleted(u32) override {}

    void Finish(CExeArchive* archive) {
        // An index stays valid if the archive queues further steps while it is being notified, and
        // as the size is read anew each turn, those are sent too before the queue is cleared.
        for (std::size_t i = 0; i < m_steps.size(); ++i)
            ArchiveNotify(archive, m_steps[i], 0);
        m_steps.clear();
    }

    Bytes m_content;

private:
    // Notifications owed to the archive, in the order in which it asked for them.
    std::vector<u32> m_steps;
};

u32 CrcOf(const Bytes& content, u64 offset, u64 bytes, u32 crc = 0) {
    return CrcCompute(crc, {content.data() + offset, bytes});
}

// Written without adding offset and bytes, as both come from the input and the sum could overflow.
// With 100 bytes of content, offset 90 allows 10 bytes but not 11.
bool IsInside(const Bytes& content, u64 offset, u64 bytes) {
    return offset <= content.size() && bytes <= content.size() - offset;
}

// Works from the outside in for the header, but from the inside out for the table: the checksums
// of the entries are part of what the table's own checksum covers, so that one comes last. Ranges
// that leave the content are passed over and keep the checksum they had.
void FixChecksums(Bytes& content, u8 options) {
    ArchiveHeader header;
    if (content.size() < sizeof header) return;
    std::memcpy(&header, content.data(), sizeof header);
    if (options & FIX_HEADER) {
        header.magic = ARCHIVE_MAGIC;
        // The magic has to be in the content before the next line, because CrcOf reads the content
        // and not the local copy.
        std::memcpy(content.data(), &header, sizeof header);
        header.headerCrc = CrcOf(content, 0, offsetof(ArchiveHeader, headerCrc));
        std::memcpy(content.data(), &header, sizeof header);
    }
    constexpr u32 ENTRY = sizeof(ArchiveMftEntry);
    // A table too short for the reserved entries is left alone, since the code below addresses
    // them without further checks.
    if (!IsInside(content, header.mftOffset, header.mftBytes) || header.mftBytes < INDEX_FIRST_FILE * ENTRY) return;
    const u32 count = header.mftBytes / ENTRY;
    for (u32 i = INDEX_DIRECTORY; i < count; ++i) {
        // The table's own entry is skipped here, because its checksum depends on all the others.
        if (i == INDEX_MFT || !(options & (i == INDEX_DIRECTORY ? FIX_TABLES : FIX_STREAMS))) continue;
        ArchiveMftEntry entry;
        u8* const place = content.data() + header.mftOffset + i * ENTRY;
        std::memcpy(&entry, place, ENTRY);
        if (!IsInside(content, entry.offset, entry.size)) continue;
        entry.crc = CrcOf(content, entry.offset, entry.size);
        std::memcpy(place, &entry, ENTRY);
    }
    if (!(options & FIX_TABLES)) return;
    // The table's checksum can't cover the entry that holds it. The entries before it are summed
    // first, and that result seeds the sum over those behind it, as if the two parts were
    // adjoining.
    const u32 head = CrcOf(content, header.mftOffset, INDEX_MFT * ENTRY);
    const u32 crc = CrcOf(content, header.mftOffset + (INDEX_MFT + 1) * ENTRY, (count - INDEX_MFT - 1) * ENTRY, head);
    std::memcpy(content.data() + header.mftOffset + INDEX_MFT * ENTRY + offsetof(ArchiveMftEntry, crc), &crc,
                sizeof crc);
}

void Use(CExeArchive* archive, CMemoryFile& file, bool writable) {
    TArray<ArchiveStreamRecord> records;
    ArchiveListStreams(archive, &records);
    Bytes buffer;
    for (const ArchiveStreamRecord& record : records) {
        ArchiveStreamInfo info;
        if (!ArchiveGetStreamInfo(archive, record.lowestFileId, record.stream, &info)) std::abort();
        buffer.resize(info.size);
        if (info.size) ArchiveReadStream(archive, info.mftIndex, buffer.data());
    }
    if (!writable) return;
    const u8 data[700] = {1, 2, 3};
    // File 77 is written before the loop, so that the links made there have a file to refer to.
    ArchiveWriteStream(archive, 77, 0, data, sizeof data, 0);
    for (const ArchiveStreamRecord& record : records) {
        // The new size is always below 700, and may be zero: a stream of 1500 bytes is replaced by
        // 100, one of 1400 by none. The records were listed before the changes, so they can name
        // files that an earlier turn has linked or deleted.
        ArchiveWriteStream(archive, record.highestFileId, record.stream, data, record.size % sizeof data, 0);
        if (record.lowestFileId % 2) (void)ArchiveLinkFile(archive, record.lowestFileId, 77);
        if (record.lowestFileId % 5 == 0) ArchiveDeleteFile(archive, record.highestFileId);
        file.Finish(archive);
    }
    file.Finish(archive);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    if (!bytes) return 0;
    const u8 options = data[0];
    Bytes content(data + 1, data + bytes);
    FixChecksums(content, options);
    CMemoryFile file(content);
    const bool writable = options & WRITABLE;
    CExeArchive* archive = ArchiveCreate(&file, content.size(), writable, nullptr);
    if (!archive) return 0;
    Use(archive, file, writable);
    ArchiveDestroy(archive);
    if (!writable) return 0;

    bool isRepaired = false;
    // A lambda that captures can't become a plain function pointer, so the callback reaches the
    // local flag through this static, which is set again for each input.
    static bool* s_isRepaired;
    s_isRepaired = &isRepaired;
    // The content held by the file is opened, not the local copy, which has none of the writes.
    archive = ArchiveCreate(&file, file.m_content.size(), true, [](u32, u32) { *s_isRepaired = true; });
    if (!archive || isRepaired) std::abort();
    Use(archive, file, false);
    ArchiveDestroy(archive);
    return 0;
}
