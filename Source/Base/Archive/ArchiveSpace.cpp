#include "Base/Archive/ArchiveSpace.h"

#include "Base/Archive/ArchiveFormat.h"

static i32 Order(u64 a, u64 b) {
    return a < b ? -1 : a > b;
}
static i32 OrderBySize(const ArchiveRange& a, const ArchiveRange& b) {
    return a.size != b.size ? Order(a.size, b.size) : Order(a.offset, b.offset);
}
static i32 OrderByOffset(const ArchiveRange& a, const ArchiveRange& b) {
    return Order(a.offset, b.offset);
}

CArchiveSpace::CArchiveSpace() : m_blockSize(ARCHIVE_BLOCK_SIZE), m_bySize(OrderBySize), m_byOffset(OrderByOffset) {}

bool CArchiveSpace::Reset(u32 blockSize, u64 fileSize, std::vector<ArchiveRange>& used) {
    m_blockSize = blockSize;
    m_end = 0;
    m_bySize.Clear();
    m_byOffset.Clear();
    m_pending.clear();
    m_release.clear();
    const auto byOffset = [](const ArchiveRange& a, const ArchiveRange& b) { return a.offset < b.offset; };
    if (!std::is_sorted(used.begin(), used.end(), byOffset)) std::sort(used.begin(), used.end(), byOffset);
    for (const ArchiveRange& range : used) {
        if (range.offset < m_end || range.offset & (blockSize - 1)) return false;
        if (range.offset > fileSize || range.size > fileSize - range.offset) return false;
        if (range.offset > m_end) AddFree({m_end, range.offset - m_end});
        m_end = range.offset + RoundUp(range.size);
    }
    return true;
}

u64 CArchiveSpace::Allocate(u32 size) {
    const u64 needed = RoundUp(size);
    const ArchiveRange* best = nullptr;
    m_bySize.Find([&](const ArchiveRange& range) {
        if (range.size < needed) return 1;
        best = &range;
        return -1;  // a smaller one may do, too
    });
    if (!best) {
        const u64 offset = m_end;
        m_end += needed;
        return offset;
    }
    const ArchiveRange range = *best;
    RemoveFree(range);
    if (range.size > needed) AddFree({range.offset + needed, range.size - needed});
    return range.offset;
}

void CArchiveSpace::GiveUp(u64 offset, u32 size) {
    m_pending.push_back({offset, RoundUp(size)});
}

void CArchiveSpace::BeginWrite() {
    ASSERT(m_release.empty());
    m_release.swap(m_pending);
}

void CArchiveSpace::EndWrite() {
    for (const ArchiveRange& range : m_release)
        Release(range);
    m_release.clear();
}

void CArchiveSpace::AddFree(const ArchiveRange& range) {
    m_bySize.Insert(range);
    m_byOffset.Insert(range);
}

void CArchiveSpace::RemoveFree(const ArchiveRange& range) {
    const bool isKnown = m_bySize.Remove(range) & m_byOffset.Remove(range);
    ASSERT(isKnown);
}

void CArchiveSpace::Release(ArchiveRange range) {
    const auto endingAt = [&](u64 offset) {
        return m_byOffset.Find(
            [&](const ArchiveRange& free) { return offset <= free.offset ? -1 : offset > free.offset + free.size; });
    };
    if (const ArchiveRange* before = endingAt(range.offset)) {
        const ArchiveRange joined = *before;
        RemoveFree(joined);
        range = {joined.offset, joined.size + range.size};
    }
    const u64 end = range.offset + range.size;
    if (end == m_end) {
        m_end = range.offset;
        return;
    }
    const ArchiveRange* after = m_byOffset.Find([&](const ArchiveRange& free) { return Order(end, free.offset); });
    if (after) {
        const ArchiveRange joined = *after;
        RemoveFree(joined);
        range.size += joined.size;
    }
    AddFree(range);
}
