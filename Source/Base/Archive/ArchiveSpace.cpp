/*
 * Keeps the room of an archive as one end, m_end, and the free ranges below it. The same ranges
 * are in two trees, by size for Allocate and by offset for Release, and must change in both
 * together. Free ranges don't touch each other or m_end, because Release joins them. Reset has to
 * come first and builds all this from a table; later, room passes from GiveUp through BeginWrite
 * and EndWrite to Release.
 */
#include "Base/Archive/ArchiveSpace.h"

#include <utility>

static i32 Order(u64 a, u64 b) {
    return a < b ? -1 : a > b;
}
// The offset keeps ranges of equal size apart in the tree, and puts the lowest first among them.
static i32 OrderBySize(const ArchiveRange& a, const ArchiveRange& b) {
    return a.size != b.size ? Order(a.size, b.size) : Order(a.offset, b.offset);
}
static i32 OrderByOffset(const ArchiveRange& a, const ArchiveRange& b) {
    return Order(a.offset, b.offset);
}

CArchiveSpace::CArchiveSpace() : m_blockSize(ARCHIVE_BLOCK_SIZE), m_bySize(OrderBySize), m_byOffset(OrderByOffset) {}

// By the bits from `firstBit` on. A table of an archive that is long in use has no order at all.
static void RadixSort(std::vector<u64>& keys, u32 firstBit) {
    constexpr u32 DIGIT_BITS = 11;
    const u64 highest = keys.empty() ? 0 : *std::max_element(keys.begin(), keys.end());
    std::vector<u64> sorted(keys.size());
    // Goes on only while the highest key has bits left. With firstBit 24 and a highest block of
    // 5000, which takes 13 bits, there are two passes.
    for (u32 bit = firstBit; bit < 64 && highest >> bit; bit += DIGIT_BITS) {
        const auto digit = [&](u64 key) { return key >> bit & ((1 << DIGIT_BITS) - 1); };
        u32 places[1 << DIGIT_BITS] = {};
        for (const u64 key : keys)
            ++places[digit(key)];
        u32 place = 0;
        // Turns counts into first places: 3, 0, 2 become 0, 3, 3.
        for (u32& first : places)
            place += std::exchange(first, place);
        for (const u64 key : keys)
            sorted[places[digit(key)]++] = key;
        keys.swap(sorted);
    }
}

// After false the trees may be half filled, and another Reset is needed before use.
bool CArchiveSpace::Reset(u32 blockSize, u64 fileSize, std::span<const ArchiveMftEntry> entries) {
    m_blockSize = blockSize;
    m_end = 0;
    m_bySize.Clear();
    m_byOffset.Clear();
    m_pending.clear();
    m_release.clear();

    // Block and index in one number. In a new archive they are in order: the tables themselves come last.
    constexpr u32 INDEX_BITS = 24;
    ASSERT(entries.size() <= 1 << INDEX_BITS);
    std::vector<u64> runs;
    runs.reserve(entries.size());
    const u32 blockBits = static_cast<u32>(std::countr_zero(blockSize));
    const auto add = [&](u32 index) {
        const ArchiveMftEntry& entry = entries[index];
        if (!entry.size) return true;
        if (entry.offset & (blockSize - 1) || entry.offset > fileSize || entry.size > fileSize - entry.offset)
            return false;
        const u64 block = entry.offset >> blockBits;
        runs.push_back(block << INDEX_BITS | index);
        // A block of 2^40 or more would have lost its upper bits in the shift. Otherwise, with
        // blocks of 4096 bytes, offset 20480 in row 20 gives 5 << 24 | 20.
        return block < u64{1} << (64 - INDEX_BITS);
    };
    if (!add(INDEX_HEADER)) return false;
    for (u32 index = INDEX_MFT + 1; index < entries.size(); ++index) {
        if (!add(index)) return false;
    }
    if (!add(INDEX_DIRECTORY) || !add(INDEX_MFT)) return false;
    if (!std::is_sorted(runs.begin(), runs.end())) RadixSort(runs, INDEX_BITS);

    for (const u64 run : runs) {
        const ArchiveMftEntry& entry = entries[run & ((1 << INDEX_BITS) - 1)];
        // The runs are in order, so comparing with the rounded end of the one before finds any
        // overlap.
        if (entry.offset < m_end) return false;
        if (entry.offset > m_end) AddFree({m_end, entry.offset - m_end});
        m_end = entry.offset + RoundUp(entry.size);
    }
    return true;
}

u64 CArchiveSpace::Allocate(u32 size) {
    const u64 needed = RoundUp(size);
    const ArchiveRange* best = nullptr;
    // Ends at the smallest range that fits. For 5000 bytes in blocks of 4096, 8192 are needed, and
    // of free ranges of 4, 8 and 16 KiB the second is taken.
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
    // A copy, since `best` points into the tree that is about to change.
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
    // A single & so that the second tree is changed whatever the first one answers.
    const bool isKnown = m_bySize.Remove(range) & m_byOffset.Remove(range);
    ASSERT(isKnown);
}

void CArchiveSpace::Release(ArchiveRange range) {
    const auto endingAt = [&](u64 offset) {
        // Finds the range with free.offset < offset <= its end. As ranges don't overlap, it can
        // only end exactly there.
        return m_byOffset.Find(
            [&](const ArchiveRange& free) { return offset <= free.offset ? -1 : offset > free.offset + free.size; });
    };
    if (const ArchiveRange* before = endingAt(range.offset)) {
        const ArchiveRange joined = *before;
        RemoveFree(joined);
        range = {joined.offset, joined.size + range.size};
    }
    const u64 end = range.offset + range.size;
    // At the end no free range is kept. With 8192 to 12288 free and m_end at 16384, releasing
    // 12288 to 16384 moves m_end down to 8192.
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
