#pragma once
#include "Base/Archive/ArchiveFormat.h"
#include "Base/Array.h"

// The directory of an archive: from file ids to the MFT index of the file's first stream, and back to all
// ids that name it. The slots are as on disk; their order means nothing.

class CArchiveDir {
public:
    CArchiveDir() { Clear(); }
    void Clear();
    // False when an id stands there twice. Records that name no file are dropped, with a log line.
    bool Load(TArray<ArchiveDirEntry>&& slots, std::span<const ArchiveMftEntry> entries);

    u32 Find(u32 fileId) const;  // 0 when it isn't there
    void Add(u32 fileId, u32 mftIndex);
    bool Remove(u32 fileId);          // true when no other id names the file
    void RemoveFile(u32 mftIndex);    // all ids that name it
    u32 FirstId(u32 mftIndex) const;  // one of them, 0 when there is none
    void GetIdRange(u32 mftIndex, u32* lowestFileId, u32* highestFileId) const;
    std::span<const ArchiveDirEntry> Slots() const { return m_slots.Span(); }

private:
    static constexpr u32 NO_SLOT = 0xFFFFFFFF;
    struct Link {  // slots whose ids end in the same bits, and slots that name the same file
        u32 nextInBucket;
        u32 nextOfFile;
    };

    u32& Bucket(u32 fileId) { return m_buckets[fileId & (m_buckets.Count() - 1)]; }
    u32 FindSlot(u32 fileId) const;
    void MakeBuckets(u32 count);
    void LinkSlot(u32 slot);
    void Unlink(u32* first, u32 slot, u32 Link::*next);
    void FreeSlot(u32 slot);

    TArray<ArchiveDirEntry> m_slots;
    TArray<Link> m_links;     // for every slot
    TArray<u32> m_freeSlots;  // taken from the end
    TArray<u32> m_buckets;
    TArray<u32> m_fileSlots;  // by MFT index: a slot that names it
};
