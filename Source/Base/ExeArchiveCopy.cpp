#include <vector>

#include "Base/ExeFileInternal.h"

// Streams are copied in the order of the source file, so that it is read from front to back. Until all of a
// file is there it stands under a temporary id.

constexpr u64 COPY_BYTES_IN_FLIGHT = 64 * 1024 * 1024;

enum ECopyMark : u8 {
    MARK_COPY = 1,
    MARK_LAST = 2,  // the file is complete behind this one
};

static bool IsBefore(const ArchiveStreamRecord& a, const ArchiveStreamRecord& b) {
    return a.lowestFileId != b.lowestFileId ? a.lowestFileId < b.lowestFileId : a.stream < b.stream;
}

// Marks the files of which `dst` lacks a stream, and answers how many bytes they have. A file that `dst` knows
// under a higher id is a newer one and stays.
static u64 MarkMissing(TArray<ArchiveStreamRecord>* srcFiles, TArray<ArchiveStreamRecord>* dstFiles) {
    std::sort(srcFiles->begin(), srcFiles->end(), IsBefore);
    std::sort(dstFiles->begin(), dstFiles->end(), IsBefore);
    u64 bytesToCopy = 0;
    for (ArchiveStreamRecord *file = srcFiles->begin(), *end; file != srcFiles->end(); file = end) {
        bool isMissing = false, isNewer = false;
        for (end = file; end != srcFiles->end() && end->lowestFileId == file->lowestFileId; ++end) {
            const ArchiveStreamRecord* found = std::lower_bound(dstFiles->begin(), dstFiles->end(), *end, IsBefore);
            const bool isFound = found != dstFiles->end() && !IsBefore(*end, *found);
            isMissing |= !isFound;
            isNewer |= isFound && found->highestFileId > end->highestFileId;
        }
        const bool copy = isMissing && !isNewer;
        ArchiveStreamRecord* last = file;
        for (ArchiveStreamRecord* record = file; record != end; ++record) {
            record->mark = copy ? MARK_COPY : 0;
            if (copy) bytesToCopy += record->size;
            if (record->offset >= last->offset) last = record;
        }
        if (copy) last->mark |= MARK_LAST;
    }
    return bytesToCopy;
}

// Lets the file's ids name the copy.
static void TakeOver(CExeArchiveFile* dst, const ArchiveStreamRecord& file, u32 copiedId) {
    u32 lowest, highest;
    while (ExeArchiveFileGetIdRange(dst, file.lowestFileId, &lowest, &highest)) {
        ExeArchiveFileDelete(dst, highest);
        const u32 leftOver = highest | FILE_ID_RESERVED_BIT;  // of a copy that was cancelled
        if (leftOver != copiedId) ExeArchiveFileDelete(dst, leftOver);
    }
    if (ExeArchiveFileLink(dst, file.highestFileId, copiedId) && ExeArchiveFileLink(dst, file.lowestFileId, copiedId))
        ExeArchiveFileDelete(dst, copiedId);
}

bool ExeArchiveCopyStreams(CExeArchiveFile* src, CExeArchiveFile* dst, TArray<ArchiveStreamRecord>* srcFiles,
                           ExeCopyProgress progress, void* user) {
    ASSERT(src);
    ASSERT(dst);
    ASSERT(progress);
    ASSERT(srcFiles->Count());
    TArray<ArchiveStreamRecord> dstFiles;
    ExeArchiveListStreams(dst, &dstFiles);
    const u64 bytesToCopy = MarkMissing(srcFiles, &dstFiles);
    std::sort(srcFiles->begin(), srcFiles->end(), [](const ArchiveStreamRecord& a, const ArchiveStreamRecord& b) {
        if (a.offset != b.offset) return a.offset < b.offset;
        return (a.mark & MARK_LAST) != (b.mark & MARK_LAST) ? !(a.mark & MARK_LAST) : IsBefore(a, b);
    });

    ExeArchiveSetAutoWrite(dst, false);
    ExeSetThrottle(COPY_BYTES_IN_FLIGHT);
    bool goOn = true;
    u64 bytesDone = 0;
    std::vector<u32> damaged;  // files that won't be complete
    for (const ArchiveStreamRecord& record : *srcFiles) {
        if (!(record.mark & MARK_COPY)) continue;
        const u32 copiedId = record.highestFileId | FILE_ID_RESERVED_BIT;
        if (!ExeArchiveStreamCopy(src, record.highestFileId, record.stream, dst, copiedId))
            damaged.push_back(record.highestFileId);
        bytesDone += record.size;
        goOn = progress(user, bytesDone, bytesToCopy);
        if (!goOn) break;
        if (!(record.mark & MARK_LAST)) continue;
        if (std::find(damaged.begin(), damaged.end(), record.highestFileId) == damaged.end())
            TakeOver(dst, record, copiedId);
        else
            ExeArchiveFileDelete(dst, copiedId);
    }
    ExeSetThrottle(0);
    ExeArchiveSetAutoWrite(dst, true);
    return goOn;
}
