/*
 * Finds, changes and saves what an open archive holds. A change runs between BeginChange and
 * EndChange, which starts WriteMft if no write is under way. From there ArchiveNotify moves
 * m_writeState on: the flush of the table lets the header be written, and the marker behind the
 * header's flush frees the old room and makes the state ready again. Changes made meanwhile only
 * set m_dirty and go into a later table.
 */
#include "Base/Archive/ArchiveInternal.h"

#include <utility>

#include "Base/Crc.h"
#include "Base/IoFile.h"
#include "Base/Log.h"

// ---- Entries ----

u32 CExeArchive::FindStream(u32 fileId, u8 stream) const {
    ASSERT(fileId != FILE_ID_UNUSED);
    u32 mftIndex = m_dir.Find(fileId);
    // Row 0 ends the chain and also stands for an unknown file, so both give 0.
    while (mftIndex && m_entryArray[mftIndex].stream != stream)
        mftIndex = m_entryArray[mftIndex].nextStream;
    return mftIndex;
}

// Without a first stream it becomes one.
u32 CExeArchive::AddEntry(u32 firstMftIndex, u8 stream) {
    const u32 mftIndex = m_freeEntries.IsEmpty() ? m_entryArray.Add({}) : m_freeEntries.Pop();
    // Taken only now, because adding a row may move the array.
    ArchiveMftEntry& entry = m_entryArray[mftIndex];
    entry = {};
    entry.flags = FLAG_ENTRY_USED;
    entry.stream = stream;
    if (firstMftIndex) {
        ArchiveMftEntry& first = m_entryArray[firstMftIndex];
        // The new stream goes right behind the first one, which keeps its row: the directory
        // refers to that row.
        entry.nextStream = first.nextStream;
        first.nextStream = mftIndex;
    } else {
        entry.flags |= FLAG_FIRST_STREAM;
    }
    return mftIndex;
}

// A stream with data moves to other room even if its size stays the same. The old room only waits
// after GiveUp, so Allocate can't return it and the table on disk keeps its data. Size 0 takes no
// room and gets offset 0.
void CExeArchive::SetAllocation(u32 mftIndex, u32 size, u32 extraBytes, u32 crc) {
    ASSERT(extraBytes <= size);
    ArchiveMftEntry& entry = m_entryArray[mftIndex];
    if (entry.size) m_space.GiveUp(entry.offset, entry.size);
    entry.offset = size ? m_space.Allocate(size) : 0;
    entry.size = size;
    entry.extraBytes = static_cast<u16>(extraBytes);
    entry.crc = crc;
}

void CExeArchive::DeleteFile(u32 firstMftIndex) {
    ASSERT(firstMftIndex >= INDEX_FIRST_FILE);
    for (u32 mftIndex = firstMftIndex; mftIndex;) {
        // A copy, as the row is cleared before nextStream is needed.
        const ArchiveMftEntry entry = m_entryArray[mftIndex];
        if (entry.size) m_space.GiveUp(entry.offset, entry.size);
        m_entryArray[mftIndex] = {};
        // Only a row at the very end is cut off. Free rows just before it stay listed, so each
        // index in m_freeEntries remains below Count.
        if (mftIndex + 1 == m_entryArray.Count())
            m_entryArray.Truncate(mftIndex);
        else
            m_freeEntries.Add(mftIndex);
        m_io->OnStreamDeleted(mftIndex);
        mftIndex = entry.nextStream;
    }
}

// ---- Bringing changes to disk ----

void CExeArchive::BeginChange() {
    // An earlier change that waits has already set the flag in the header.
    if (m_dirty) return;
    m_dirty = true;
    // The last program may have died, and the power may fail later on. The table that was read might then not be on
    // disk yet, while the one before it still counts there: its data mustn't be overwritten.
    if (m_isTableFound) m_io->Flush(false);
    if (m_writeState != STATE_READY) return;  // the write under way is followed by another
    ASSERT(!(m_header.flags & HEADER_FLAG_MODIFICATION_IN_PROGRESS));
    m_header.flags |= HEADER_FLAG_MODIFICATION_IN_PROGRESS;
    WriteHeaderTail();
}

// While a write is under way nothing happens here. ArchiveNotify sees m_dirty at its end.
void CExeArchive::EndChange() {
    if (m_writeState == STATE_READY && m_autoWrite) WriteMft();
}

void CExeArchive::WriteHeaderTail() {
    // Normally just the tail changes, and the part under the checksum stays untouched. A damaged
    // header has no valid front part and is written from byte 0, once.
    const u32 from = m_isHeaderDamaged ? 0 : sizeof m_header - ARCHIVE_HEADER_TAIL;
    m_io->Write(from, reinterpret_cast<const u8*>(&m_header) + from, sizeof m_header - from);
    m_isHeaderDamaged = false;
}

// Needs a BeginChange before it and no write under way. The order inside matters: the directory's
// row and the descriptor must be final before the table's checksum is taken.
void CExeArchive::WriteMft() {
    ASSERT(m_dirty);
    ASSERT(m_writeState == STATE_READY);
    ASSERT(m_header.flags & HEADER_FLAG_MODIFICATION_IN_PROGRESS);
    // Programs that died may have left a next table that nothing leads to. The first one written here is of the same
    // generation, so that another has to follow before it is certainly the newest.
    m_dirty = m_isSaveDue = std::exchange(m_isTableFound, false);
    // Takes up the room given up so far. The old directory and table are given up below, after
    // this call, so their room stays untouched until the end of the write after this one.
    m_space.BeginWrite();

    const std::span<const ArchiveDirEntry> slots = m_dir.Slots();
    const u32 slotBytes = static_cast<u32>(slots.size_bytes());
    SetAllocation(INDEX_DIRECTORY, slotBytes, 0, CrcCompute(0, {reinterpret_cast<const u8*>(slots.data()), slotBytes}));
    if (slotBytes) m_io->Write(m_entryArray[INDEX_DIRECTORY].offset, slots.data(), slotBytes);

    ArchiveDescriptor descriptor = std::bit_cast<ArchiveDescriptor>(m_entryArray[INDEX_DESCRIPTOR]);
    ASSERT(descriptor.signature == ARCHIVE_SIGNATURE);
    // 0 is left out when the counter wraps. If 7 was the newest table found, this one becomes 8
    // and the one that must follow becomes 9.
    if (!++m_newestGeneration) m_newestGeneration = 1;
    descriptor.generation = m_newestGeneration;
    descriptor.entryCount = m_entryArray.Count();
    m_entryArray[INDEX_DESCRIPTOR] = std::bit_cast<ArchiveMftEntry>(descriptor);

    const u32 mftBytes = m_entryArray.Count() * static_cast<u32>(sizeof(ArchiveMftEntry));
    // SetAllocation changes the table's own row after the checksum was computed, which does no
    // harm because ArchiveMftCrc skips that row.
    SetAllocation(INDEX_MFT, mftBytes, 0, ArchiveMftCrc(m_entryArray.Span()));
    const ArchiveMftEntry& mft = m_entryArray[INDEX_MFT];
    m_io->Write(mft.offset, m_entryArray.Data(), mftBytes);

    // In memory only. The header on disk leads to the old table until ArchiveNotify hears that
    // this flush has ended.
    m_header.mftOffset = mft.offset;
    m_header.mftBytes = mftBytes;
    m_writeState = STATE_MFT_WRITTEN;
    m_io->Flush(true);
}

void ArchiveNotify(CExeArchive* archive, u32 code, u32 error) {
    if (error && !archive->m_isDiskFailing) {
        // Nothing may build on data that perhaps never reached the disk. The last table stays in force.
        archive->m_isDiskFailing = true;
        LogMsg(LOG_ERROR, "The data archive can't be saved any more: the disk failed (%u)", error);
    }
    // From the first failure on, m_writeState stays where it is and the header is no longer led to
    // a new table.
    if (archive->m_isDiskFailing) return;
    // The state decides which notice counts. The flush after the header also ends in
    // NOTIFY_FILE_FLUSH, but by then the marker is awaited, so only its error would matter.
    if (archive->m_writeState == STATE_MFT_WRITTEN && code == NOTIFY_FILE_FLUSH) {
        archive->WriteHeaderTail();
        archive->m_writeState = STATE_HEADER_WRITTEN;
        archive->m_io->Flush(true);
        archive->m_io->Marker();
    } else if (archive->m_writeState == STATE_HEADER_WRITTEN && code == NOTIFY_FILE_NOTIFY) {
        // Not sooner: until the header is on disk, the old table may be the one that counts, and
        // its streams must not be overwritten.
        archive->m_space.EndWrite();
        archive->m_writeState = STATE_READY;
        if (!archive->m_dirty) {
            // Only when nothing waits. Otherwise the flag stays set, as the next WriteMft asserts
            // it.
            archive->m_header.flags &= ~HEADER_FLAG_MODIFICATION_IN_PROGRESS;
            archive->WriteHeaderTail();
        } else if (archive->m_autoWrite || archive->m_isSaveDue) {
            archive->WriteMft();
        }
    }
}

void ArchiveSetAutoWrite(CExeArchive* archive, bool on) {
    archive->m_autoWrite = on;
    ArchiveSave(archive);
}

void ArchiveSave(CExeArchive* archive) {
    // If a write is under way, this is remembered, and ArchiveNotify starts the next one even with
    // m_autoWrite off.
    archive->m_isSaveDue = archive->m_dirty;
    if (ArchiveIsDirty(archive)) archive->WriteMft();
}

bool ArchiveIsFailing(const CExeArchive* archive) {
    return archive->m_isDiskFailing;
}

// False during a write even if more has changed, so that a true answer means WriteMft may be
// called at once.
bool ArchiveIsDirty(const CExeArchive* archive) {
    return archive->m_dirty && archive->m_writeState == STATE_READY;
}

void ArchiveMarkCorrupt(CExeArchive* archive) {
    archive->m_header.flags |= HEADER_FLAG_CHECK_ON_OPEN;
    // During a write m_header may already name a table that isn't on disk yet, so writing it now
    // could lead to nothing. The flag goes along with the next header instead.
    if (archive->m_writeState == STATE_READY) archive->WriteHeaderTail();
}

// ---- Files ----

bool ArchiveFindStream(const CExeArchive* archive, u32 fileId, u8 stream, u32* mftIndex) {
    *mftIndex = archive->FindStream(fileId, stream);
    return *mftIndex;
}

bool ArchiveGetStreamInfo(const CExeArchive* archive, u32 fileId, u8 stream, ArchiveStreamInfo* info) {
    *info = {};
    info->mftIndex = archive->FindStream(fileId, stream);
    // The info is all zero in this case, so no old values are left in it.
    if (!info->mftIndex) return false;
    const ArchiveMftEntry& entry = archive->m_entryArray[info->mftIndex];
    info->size = entry.size;
    info->extraBytes = entry.extraBytes;
    info->crc = entry.crc;
    return true;
}

bool ArchiveGetIdRange(const CExeArchive* archive, u32 fileId, u32* lowestFileId, u32* highestFileId) {
    ASSERT(fileId != FILE_ID_UNUSED);
    archive->m_dir.GetIdRange(archive->m_dir.Find(fileId), lowestFileId, highestFileId);
    // A lowest id of 0 means that there is no such file.
    return *lowestFileId;
}

void ArchiveListStreams(const CExeArchive* archive, TArray<ArchiveStreamRecord>* records) {
    const TArray<ArchiveMftEntry>& entries = archive->m_entryArray;
    records->Reserve(records->Count() + entries.Count(), records->Count());
    for (u32 first = INDEX_FIRST_FILE; first < entries.Count(); ++first) {
        if (!(entries[first].flags & FLAG_FIRST_STREAM)) continue;
        // One record serves the whole chain: the id range belongs to the file, and only the
        // stream's own values change from row to row.
        ArchiveStreamRecord record{};
        archive->m_dir.GetIdRange(first, &record.lowestFileId, &record.highestFileId);
        for (u32 mftIndex = first; mftIndex; mftIndex = entries[mftIndex].nextStream) {
            const ArchiveMftEntry& entry = entries[mftIndex];
            record.offset = entry.offset;
            // A stream of 1000 stored bytes, 16 of them extra, is listed with 1016.
            record.size = entry.size + entry.extraBytes;
            record.stream = entry.stream;
            records->Add(record);
        }
    }
}

// The buffer must have room for entry.size bytes, the size that ArchiveGetStreamInfo gives.
void ArchiveReadStream(CExeArchive* archive, u32 mftIndex, void* buffer) {
    const ArchiveMftEntry& entry = archive->m_entryArray[mftIndex];
    archive->m_io->ReadStream(entry.offset, buffer, entry.size);
}

u32 ArchiveWriteStream(CExeArchive* archive, u32 fileId, u8 stream, const void* data, u32 size, u32 extraBytes) {
    // Comes before any row changes, so that the flag in the header is issued ahead of the new
    // data.
    archive->BeginChange();
    u32 mftIndex = archive->FindStream(fileId, stream);
    if (!mftIndex) {
        // 0 for a new file: AddEntry then makes a first stream, and the directory learns the id.
        // For a known file the stream joins its chain.
        const u32 first = archive->m_dir.Find(fileId);
        mftIndex = archive->AddEntry(first, stream);
        if (!first) archive->m_dir.Add(fileId, mftIndex);
    }
    archive->SetAllocation(mftIndex, size, extraBytes, CrcCompute(0, {static_cast<const u8*>(data), size}));
    if (size) archive->m_io->WriteStream(archive->m_entryArray[mftIndex].offset, data, size);
    archive->EndChange();
    return mftIndex;
}

bool ArchiveLinkFile(CExeArchive* archive, u32 linkFileId, u32 existingFileId) {
    ASSERT(linkFileId != FILE_ID_UNUSED);
    ASSERT(existingFileId != FILE_ID_UNUSED);
    const u32 existing = archive->m_dir.Find(existingFileId);
    if (!existing) return false;
    const u32 old = archive->m_dir.Find(linkFileId);
    // Both ids already lead to the same row, so no table needs to be written.
    if (old == existing) return true;
    archive->BeginChange();
    // Linked ids share one first row, so the answer of Remove decides whether the streams go, too.
    if (old && archive->m_dir.Remove(linkFileId)) archive->DeleteFile(old);
    archive->m_dir.Add(linkFileId, existing);
    archive->EndChange();
    return true;
}

bool ArchiveDeleteFile(CExeArchive* archive, u32 fileId) {
    ASSERT(fileId != FILE_ID_UNUSED);
    const u32 old = archive->m_dir.Find(fileId);
    if (!old) return false;
    archive->BeginChange();
    if (archive->m_dir.Remove(fileId)) archive->DeleteFile(old);
    archive->EndChange();
    return true;
}

u64 ArchiveDestroy(CExeArchive* archive) {
    // Read before the archive is deleted. m_isTableFound is still true only if WriteMft never ran
    // for this archive.
    const u64 end = archive->m_isTableFound ? IO_FILE_DONT_TRUNCATE : archive->m_space.End();
    delete archive;
    return end;
}
