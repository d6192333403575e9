#pragma once
#include <span>
#include <vector>

#include "Base/Archive/ArchiveFormat.h"
#include "Base/BTree.h"

// The room in an archive. What is given up stays untouched until the table that no longer names it is safe
// on disk: it waits through BeginWrite, which takes up all that was given up before, and is free after
// EndWrite.

struct ArchiveRange {
    u64 offset;
    u64 size;
};

class CArchiveSpace {
public:
    CArchiveSpace();

    // All that the table names is in use. False when runs overlap, begin inside a block, or pass `fileSize`.
    bool Reset(u32 blockSize, u64 fileSize, std::span<const ArchiveMftEntry> entries);

    u64 Allocate(u32 size);  // answers the offset
    void GiveUp(u64 offset, u32 size);
    void BeginWrite();
    void EndWrite();
    u64 End() const { return m_end; }  // nothing beyond is in use

private:
    u64 RoundUp(u64 size) const { return (size + m_blockSize - 1) & ~u64{m_blockSize - 1}; }
    void AddFree(const ArchiveRange& range);
    void RemoveFree(const ArchiveRange& range);
    void Release(ArchiveRange range);

    u32 m_blockSize;
    u64 m_end = 0;
    CBTree<ArchiveRange> m_bySize;
    CBTree<ArchiveRange> m_byOffset;
    std::vector<ArchiveRange> m_pending;  // since the last BeginWrite
    std::vector<ArchiveRange> m_release;  // before it
};
