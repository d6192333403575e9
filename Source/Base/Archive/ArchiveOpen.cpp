/*
 * Turns the bytes of a file into a CExeArchive that can be used. Open reads the header and LoadMft
 * checks the table it names, rebuilding the free rows, the room and the directory from it. When
 * that fails, FindMft searches the file for tables, and CheckFiles compares streams with their
 * checksums and drops damaged files. Each LoadMft overwrites the state in m_archive, even when it
 * then answers false, so the last call has to be the one for the table that is kept. ArchiveCreate
 * falls back to MakeNewArchive for a writable file that is empty or never got its first table.
 */
#include "Base/Archive/ArchiveInternal.h"
#include "Base/Crc.h"
#include "Base/Log.h"

// Opening, checking and repairing an archive. Whatever the file holds ends in an answer, never in an
// assertion. The whole file is read only when the header or the table is damaged, or when a stream was
// found to be.

namespace {

constexpr u32 REPAIR_BUFFER = 1024 * 1024;
// Row numbers have to fit the 24 bits that CArchiveSpace::Reset gives them in its sort keys.
constexpr u32 MAX_MFT_BYTES = (1 << 24) * sizeof(ArchiveMftEntry);
constexpr u8 FILE_FLAGS = FLAG_ENTRY_USED | FLAG_FIRST_STREAM;

std::span<const u8> BytesOf(std::span<const ArchiveMftEntry> entries) {
    return {reinterpret_cast<const u8*>(entries.data()), entries.size_bytes()};
}

// Covers only the bytes in front of headerCrc. WriteMft and WriteHeaderTail change the table's
// place and the flags without computing it anew, so those fields must stay behind it.
u32 HeaderCrc(const ArchiveHeader& header) {
    return CrcCompute(0, {reinterpret_cast<const u8*>(&header), offsetof(ArchiveHeader, headerCrc)});
}

// The block size must be a power of two because CArchiveSpace masks and shifts with it. Its upper
// limit lets the search buffer in FindMft hold whole blocks.
bool IsHeaderValid(const ArchiveHeader& header) {
    return header.magic == ARCHIVE_MAGIC && header.headerBytes >= sizeof header &&
           std::has_single_bit(header.blockSize) && header.blockSize <= ARCHIVE_MAX_BLOCK_SIZE &&
           header.headerCrc == HeaderCrc(header);
}

ArchiveHeader MakeHeader() {
    ArchiveHeader header{ARCHIVE_MAGIC, sizeof header, ARCHIVE_BLOCK_SIZE, 0, 0, 0, 0};
    header.headerCrc = HeaderCrc(header);
    return header;
}

// The descriptor lies in the table as its first kind of row, cast to and from ArchiveMftEntry. A
// count below INDEX_FIRST_FILE would leave no place for the fixed rows.
bool IsDescriptor(const ArchiveDescriptor& descriptor) {
    return descriptor.signature == ARCHIVE_SIGNATURE && !descriptor.size && descriptor.entryCount >= INDEX_FIRST_FILE;
}

// Each stream behind a first one follows exactly one other, so that no two files share a stream and no row
// comes back to itself.
bool AreRowsValid(std::span<const ArchiveMftEntry> entries) {
    std::vector<bool> isFollower(entries.size());
    for (std::size_t i = INDEX_FIRST_FILE; i < entries.size(); ++i) {
        const u32 next = entries[i].nextStream;
        if (!next) continue;
        // If rows A and B both name C, the second one is refused here. With one predecessor at
        // most for each row, and none for a first stream, a walk that starts at a first stream
        // must end.
        if (next < INDEX_FIRST_FILE || next >= entries.size() || isFollower[next]) return false;
        if ((entries[next].flags & FILE_FLAGS) != FLAG_ENTRY_USED) return false;
        isFollower[next] = true;
    }
    return true;
}

// Lives for one opening only. It works directly on the archive's fields, and the progress it
// reports runs through both the search and the check.
class CArchiveOpener {
public:
    CArchiveOpener(CExeArchive& archive, u64 fileSize, FileProgress progress)
        : m_archive(archive), m_fileSize(fileSize), m_progress(progress) {}
    bool Open(bool writable);

private:
    bool LoadMft(u64 offset, u32 bytes);
    bool LoadDirectory();
    bool FindMft();
    bool CheckFiles(bool deleteDamaged);
    u32 FindDamagedStream(u32 firstMftIndex);
    bool IsStreamIntact(const ArchiveMftEntry& entry);
    void Step() {
        if (m_progress) m_progress(m_progressNumer, m_progressDenom);
        ++m_progressNumer;
    }

    CExeArchive& m_archive;
    const u64 m_fileSize;
    const FileProgress m_progress;
    u32 m_progressNumer = 0;
    u32 m_progressDenom = 0;
    // Shared by the search and the checksum test. LoadMft must not use it, since FindMft calls
    // LoadMft while a chunk is still being looked through.
    std::vector<u8> m_buffer;
};

bool CArchiveOpener::Open(bool writable) {
    ArchiveHeader& header = m_archive.m_header;
    // The header stays all zero here. ArchiveCreate tells by the missing magic that nothing was
    // read, and begins a new archive only if the file is empty.
    if (m_fileSize < sizeof header) return false;
    m_archive.m_io->Read(0, &header, sizeof header);
    bool needCheck = false;
    if (!IsHeaderValid(header)) {
        // The table can be found without it. A file that is only read is left to its owner.
        if (!writable) return false;
        // The substitute names no table (mftBytes is 0), so LoadMft refuses it and the search
        // begins, in steps of ARCHIVE_BLOCK_SIZE.
        header = MakeHeader();
        m_archive.m_isHeaderDamaged = needCheck = true;
    }
    if (header.mftOffset > m_fileSize || header.mftBytes > m_fileSize - header.mftOffset) needCheck = true;
    if (header.flags & HEADER_FLAG_CHECK_ON_OPEN) needCheck = true;
    // Cleared in memory only. A flag left by a program that died would otherwise trip the
    // assertion in BeginChange.
    header.flags = 0;
    const bool isUnfinished = !m_archive.m_isHeaderDamaged && !header.mftBytes;  // a new one, nothing is safe yet
    const bool mftValid = LoadMft(header.mftOffset, header.mftBytes);
    // The ordinary way out: the table and the directory have been checked, no stream has been
    // read.
    if (mftValid && !needCheck) return true;

    LogMsg(LOG_PERF, "Repairing corrupt archive");
    // A multiple of ARCHIVE_MAX_BLOCK_SIZE just larger than the file, up to REPAIR_BUFFER, so that
    // a small archive needs little memory.
    m_buffer.resize(std::min<u64>(REPAIR_BUFFER, (m_fileSize / ARCHIVE_MAX_BLOCK_SIZE + 1) * ARCHIVE_MAX_BLOCK_SIZE));
    // Rounded up: 2.5 MiB make 3 chunks. The check of the files gets at least 10 steps, so the
    // total is 3 + 10 = 13 with a search and 10 without.
    const u32 chunks = static_cast<u32>((m_fileSize + REPAIR_BUFFER - 1) / REPAIR_BUFFER);
    const u32 filesDenom = std::max(chunks, 10u);
    m_progressDenom = (mftValid ? 0 : chunks) + filesDenom;
    if (!mftValid && !FindMft()) return false;
    // Runs for a file that is only read, too. Damaged files then vanish from memory while the disk
    // stays as it is.
    CheckFiles(true);
    if (writable) {
        if (!mftValid && !isUnfinished) m_archive.m_io->KeepCopy();  // the table that was found may not know everything
        // Sets m_dirty and the flag that WriteMft asserts. After a search it also writes a header
        // that leads to the table that was found.
        m_archive.BeginChange();
        m_archive.WriteMft();
    }
    if (m_progress) m_progress(m_progressDenom, m_progressDenom);
    return true;
}

// Goes from cheap tests to dear ones, because FindMft calls it for whatever looks like a table:
// first sizes, then the fixed rows, and only then the whole table and its checksum.
bool CArchiveOpener::LoadMft(u64 offset, u32 bytes) {
    constexpr u32 FIXED_BYTES = INDEX_FIRST_FILE * sizeof(ArchiveMftEntry);
    if (bytes < FIXED_BYTES || bytes % sizeof(ArchiveMftEntry) || bytes > MAX_MFT_BYTES) return false;
    // The first test keeps the subtraction from wrapping: with offset 100 in a file of 80 bytes it
    // would give a huge number.
    if (offset > m_fileSize || bytes > m_fileSize - offset) return false;
    ArchiveMftEntry fixed[INDEX_FIRST_FILE];
    m_archive.m_io->Read(offset, fixed, FIXED_BYTES);
    const u32 count = bytes / sizeof(ArchiveMftEntry);
    const ArchiveDescriptor descriptor = std::bit_cast<ArchiveDescriptor>(fixed[INDEX_DESCRIPTOR]);
    if (!IsDescriptor(descriptor) || descriptor.entryCount != count) return false;
    for (const u32 index : {INDEX_HEADER, INDEX_DIRECTORY, INDEX_MFT}) {
        const ArchiveMftEntry& entry = fixed[index];
        if (entry.extraBytes || (entry.flags & FILE_FLAGS) != FILE_FLAGS || entry.stream || entry.nextStream)
            return false;
    }
    if (fixed[INDEX_HEADER].offset || fixed[INDEX_HEADER].size != sizeof(ArchiveHeader)) return false;
    // The table must name its own place. A copy of a table that lies elsewhere, for instance
    // inside a stored file, is refused.
    if (fixed[INDEX_MFT].offset != offset || fixed[INDEX_MFT].size != bytes) return false;

    TArray<ArchiveMftEntry>& entries = m_archive.m_entryArray;
    entries.SetCount(count);
    std::copy(std::begin(fixed), std::end(fixed), entries.begin());
    if (bytes > FIXED_BYTES)
        m_archive.m_io->Read(offset + FIXED_BYTES, entries.Data() + INDEX_FIRST_FILE, bytes - FIXED_BYTES);
    if (ArchiveMftCrc(entries.Span()) != entries[INDEX_MFT].crc) return false;

    m_archive.m_freeEntries.Truncate(0);
    // After the checksum, since unused rows are cleared here. Going down puts the lowest row last,
    // where AddEntry takes it first: free rows 20, 25 and 30 are added as 30, 25, 20, and 20 is
    // used next.
    for (u32 i = count; i-- > INDEX_FIRST_FILE;) {
        if (entries[i].flags & FLAG_ENTRY_USED) continue;
        entries[i] = {};
        m_archive.m_freeEntries.Add(i);
    }
    if (!AreRowsValid(entries.Span())) return false;
    // Before LoadDirectory, for two reasons: it proves that the directory lies within the file,
    // and it empties the lists in which DeleteFile then leaves the room of files without an id.
    if (!m_archive.m_space.Reset(m_archive.m_header.blockSize, m_fileSize, entries.Span())) return false;
    if (!LoadDirectory()) return false;
    // Set only on success. After a search in vain, mftBytes still tells ArchiveCreate whether the
    // archive ever had a table.
    m_archive.m_header.mftOffset = offset;
    m_archive.m_header.mftBytes = bytes;
    m_archive.m_newestGeneration = descriptor.generation;
    return true;
}

bool CArchiveOpener::LoadDirectory() {
    const TArray<ArchiveMftEntry>& entries = m_archive.m_entryArray;
    // Every row behind the fixed ones is free, so there are no ids to load and the directory's row
    // isn't looked at.
    if (m_archive.m_freeEntries.Count() == entries.Count() - INDEX_FIRST_FILE) {
        m_archive.m_dir.Clear();
        return true;
    }
    const ArchiveMftEntry& directory = entries[INDEX_DIRECTORY];
    if (!directory.size || directory.size % sizeof(ArchiveDirEntry)) return false;
    TArray<ArchiveDirEntry> slots;
    slots.SetCount(directory.size / sizeof(ArchiveDirEntry));
    m_archive.m_io->Read(directory.offset, slots.Data(), directory.size);
    if (CrcCompute(0, {reinterpret_cast<const u8*>(slots.Data()), directory.size}) != directory.crc) return false;
    if (!m_archive.m_dir.Load(std::move(slots), entries.Span())) return false;
    // A file that no id leads to can't be reached. Its rows and room are taken back, but only in
    // memory until a table is written. Count is read anew on each pass because DeleteFile may
    // shorten the table.
    for (u32 i = INDEX_FIRST_FILE; i < entries.Count(); ++i) {
        if (!(entries[i].flags & FLAG_FIRST_STREAM) || m_archive.m_dir.FirstId(i)) continue;
        LogMsg(LOG_ERROR, "Entry %u exists in mft but not directory", i);
        m_archive.DeleteFile(i);
    }
    return true;
}

// Looks at every block for tables that are whole. The newest may have been written just before the power
// went, its files not yet: an older one with nothing missing is then the state that was safe.
bool CArchiveOpener::FindMft() {
    constexpr std::size_t MAX_TABLES = 8;  // programs that died in a row have each left one
    struct Table {
        u64 offset;
        u32 bytes;
        u32 generation;
        // The signed difference survives a wrap: generation 2 is newer than 0xFFFFFFFF, as 2 -
        // 0xFFFFFFFF gives 3.
        bool IsNewerThan(const Table& other) const { return static_cast<i32>(generation - other.generation) > 0; }
    };
    std::vector<Table> tables;  // newest first
    u64 wasted = 0;             // on what only looked like a table; a file full of such would take for ever
    const u32 blockSize = m_archive.m_header.blockSize;
    ASSERT(!(m_buffer.size() % blockSize));
    for (u64 chunk = 0; chunk < m_fileSize; chunk += m_buffer.size()) {
        Step();
        const u32 bytes = static_cast<u32>(std::min<u64>(m_buffer.size(), m_fileSize - chunk));
        m_archive.m_io->Read(chunk, m_buffer.data(), bytes);
        // Block starts are enough, because CArchiveSpace hands out room in whole blocks.
        for (u32 at = 0; at + sizeof(ArchiveDescriptor) <= bytes; at += blockSize) {
            ArchiveDescriptor descriptor;
            std::memcpy(&descriptor, &m_buffer[at], sizeof descriptor);
            // The limit on entryCount also keeps the multiplication below from overflowing.
            if (!IsDescriptor(descriptor) || descriptor.entryCount > MAX_MFT_BYTES / sizeof(ArchiveMftEntry)) continue;
            const u32 mftBytes = descriptor.entryCount * static_cast<u32>(sizeof(ArchiveMftEntry));
            const Table table{chunk + at, mftBytes, descriptor.generation};
            if (tables.size() == MAX_TABLES && !table.IsNewerThan(tables.back())) continue;
            // In a file of 100 MB, candidates are no longer loaded once more than 400 MB were
            // spent on false ones. The tables found so far still count.
            if (wasted > 4 * m_fileSize) continue;
            if (!LoadMft(table.offset, table.bytes)) {
                wasted += mftBytes;
                continue;
            }
            tables.insert(std::find_if(tables.begin(), tables.end(),
                                       [&](const Table& other) { return table.IsNewerThan(other); }),
                          table);
            if (tables.size() > MAX_TABLES) tables.pop_back();
        }
    }
    if (tables.empty()) return false;
    // Stays the newest one if each table has a damaged stream. CheckFiles(true) in Open then
    // removes the files concerned.
    const Table* chosen = &tables[0];
    for (const Table& table : tables) {
        if (!LoadMft(table.offset, table.bytes) || !CheckFiles(false)) continue;
        chosen = &table;
        break;
    }
    // The loop leaves the table it tried last in the archive, which needn't be the chosen one.
    const bool isLoaded = LoadMft(chosen->offset, chosen->bytes);
    // LoadMft has set the generation of the chosen table. If 7 was incomplete and 6 is used, the
    // next table must become 8, or it would tie with the 7 on disk.
    m_archive.m_newestGeneration = tables[0].generation;
    return isLoaded;
}

// False when a stream is damaged. Its file goes as a whole, if at all: it will be fetched again.
bool CArchiveOpener::CheckFiles(bool deleteDamaged) {
    const TArray<ArchiveMftEntry>& entries = m_archive.m_entryArray;
    const u32 scanned = m_progressNumer;
    for (u32 first = INDEX_FIRST_FILE; first < entries.Count(); ++first) {
        // Spreads the remaining steps over the rows. With 3 of 13 steps done and 100 rows, one
        // step is due at the start and one more at rows 10, 20 and so on to 90. The trial checks
        // in FindMft don't count.
        while (deleteDamaged && m_progressNumer < m_progressDenom &&
               u64{m_progressDenom - scanned} * first >= u64{m_progressNumer - scanned} * entries.Count())
            Step();
        if (!(entries[first].flags & FLAG_FIRST_STREAM)) continue;
        const u32 damaged = FindDamagedStream(first);
        if (!damaged) continue;
        if (!deleteDamaged) return false;
        // Logged first, while the directory and the row still hold the numbers.
        LogMsg(LOG_ERROR, "File 0x%x stream 0x%x is corrupt", m_archive.m_dir.FirstId(first), entries[damaged].stream);
        m_archive.m_dir.RemoveFile(first);
        m_archive.DeleteFile(first);
    }
    return true;
}

// Answers 0 when all streams are intact, since 0 is also what ends the chain.
u32 CArchiveOpener::FindDamagedStream(u32 mftIndex) {
    while (mftIndex && IsStreamIntact(m_archive.m_entryArray[mftIndex]))
        mftIndex = m_archive.m_entryArray[mftIndex].nextStream;
    return mftIndex;
}

bool CArchiveOpener::IsStreamIntact(const ArchiveMftEntry& entry) {
    u32 crc = 0;
    for (u32 done = 0; done < entry.size;) {
        const u32 bytes = std::min(static_cast<u32>(m_buffer.size()), entry.size - done);
        m_archive.m_io->Read(entry.offset + done, m_buffer.data(), bytes);
        // Each piece continues the checksum of the one before, so the buffer may be smaller than
        // the stream: 2.5 MiB are read as 1, 1 and 0.5 MiB.
        crc = CrcCompute(crc, {m_buffer.data(), bytes});
        done += bytes;
    }
    return crc == entry.crc;
}

void MakeNewArchive(CExeArchive& archive) {
    archive.m_header = MakeHeader();
    // Set by hand because BeginChange isn't called here, and WriteMft asserts it.
    archive.m_header.flags = HEADER_FLAG_MODIFICATION_IN_PROGRESS;
    archive.m_isHeaderDamaged = false;
    archive.m_freeEntries.Clear();
    archive.m_dir.Clear();
    archive.m_entryArray.SetCountZeroed(0);
    archive.m_entryArray.SetCountZeroed(INDEX_FIRST_FILE);
    archive.m_entryArray[INDEX_DESCRIPTOR] =
        std::bit_cast<ArchiveMftEntry>(ArchiveDescriptor{ARCHIVE_SIGNATURE, 0, 0, INDEX_FIRST_FILE, {}});
    for (const u32 index : {INDEX_HEADER, INDEX_DIRECTORY, INDEX_MFT})
        archive.m_entryArray[index].flags = FILE_FLAGS;
    archive.m_space.Reset(ARCHIVE_BLOCK_SIZE, 0, archive.m_entryArray.Span());
    // Nothing is in use yet, so the first allocation gets offset 0, where the header has to be.
    archive.SetAllocation(INDEX_HEADER, sizeof archive.m_header, 0, 0);
    ASSERT(!archive.m_entryArray[INDEX_HEADER].offset);
    // On disk before any table. If the program dies now, the next opening finds a whole header
    // with mftBytes 0 and begins again.
    archive.m_io->Write(0, &archive.m_header, sizeof archive.m_header);
    // Left true, it would make WriteMft follow up with a second table and ArchiveDestroy refuse to
    // name an end.
    archive.m_isTableFound = false;
    archive.m_newestGeneration = 0;
    archive.m_dirty = true;
    archive.WriteMft();
}

}  // namespace

// Leaves out the table's own row, which holds this checksum. LoadMft compares that row's offset
// and size directly instead.
u32 ArchiveMftCrc(std::span<const ArchiveMftEntry> entries) {
    return CrcCompute(CrcCompute(0, BytesOf(entries.first(INDEX_MFT))), BytesOf(entries.subspan(INDEX_MFT + 1)));
}

CExeArchive* ArchiveCreate(IArchiveIo* io, u64 fileSize, bool writable, FileProgress progress) {
    CExeArchive* archive = new CExeArchive(io);
    if (CArchiveOpener(*archive, fileSize, progress).Open(writable)) return archive;
    // A new archive whose first table never reached the disk is begun again.
    const bool isUnfinished = !archive->m_isHeaderDamaged && archive->m_header.magic && !archive->m_header.mftBytes;
    // A damaged header doesn't count as unfinished: such a file may have held data, so the answer
    // is null and the file is left alone.
    if (writable && (!fileSize || isUnfinished)) {
        MakeNewArchive(*archive);
        return archive;
    }
    delete archive;
    return nullptr;
}
