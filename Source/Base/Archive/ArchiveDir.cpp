/*
 * Keeps the directory in an array of slots, threaded by two kinds of chains: one finds a slot by
 * its file id through hash buckets, the other joins all slots that name one MFT index. m_links
 * runs parallel to m_slots, and chains hold slot numbers, so they survive when the arrays grow.
 * LinkSlot puts a slot into both chains and FreeSlot takes it out of both; a slot with id 0 is in
 * neither.
 */
#include "Base/Archive/ArchiveDir.h"

#include "Base/Log.h"

constexpr u32 MIN_BUCKETS = 512;

void CArchiveDir::Clear() {
    m_slots.Truncate(0);
    m_links.Truncate(0);
    m_freeSlots.Truncate(0);
    m_fileSlots.Truncate(0);
    // There must be buckets even when the directory is empty, since FindSlot reads one without
    // checking.
    MakeBuckets(MIN_BUCKETS);
}

bool CArchiveDir::Load(TArray<ArchiveDirEntry>&& slots, std::span<const ArchiveMftEntry> entries) {
    Clear();
    m_slots = std::move(slots);
    m_links.SetCount(m_slots.Count());
    // The mask in Bucket needs a power of two: 1000 slots get 1024 buckets.
    MakeBuckets(std::max(MIN_BUCKETS, std::bit_ceil(m_slots.Count())));
    m_fileSlots.SetCount(static_cast<u32>(entries.size()));
    std::fill(m_fileSlots.begin(), m_fileSlots.end(), NO_SLOT);
    // Backwards, so that Pop yields the lowest free slot first: if 3 and 7 are free, 7 is added
    // before 3.
    for (u32 slot = m_slots.Count(); slot--;) {
        ArchiveDirEntry& entry = m_slots[slot];
        if (entry.fileId) {
            // The buckets hold only slots linked earlier in this loop, so a hit means a second
            // record with the same id.
            if (FindSlot(entry.fileId) != NO_SLOT) return false;
            constexpr u8 FILE_FLAGS = FLAG_ENTRY_USED | FLAG_FIRST_STREAM;
            const u32 index = entry.mftIndex;
            if (index >= INDEX_FIRST_FILE && index < entries.size() &&
                (entries[index].flags & FILE_FLAGS) == FILE_FLAGS) {
                LinkSlot(slot);
                continue;
            }
            LogMsg(LOG_ERROR, "Entry %u exists in directory but not mft", index);
        }
        entry = {};
        m_freeSlots.Add(slot);
    }
    return true;
}

u32 CArchiveDir::Find(u32 fileId) const {
    const u32 slot = FindSlot(fileId);
    return slot == NO_SLOT ? 0 : m_slots[slot].mftIndex;
}

// The id must not be 0, which marks a free slot, and must be new, as nothing here looks for it.
void CArchiveDir::Add(u32 fileId, u32 mftIndex) {
    u32 slot;
    if (m_freeSlots.IsEmpty()) {
        slot = m_slots.Add({});
        m_links.Add({});
    } else {
        slot = m_freeSlots.Pop();
    }
    m_slots[slot] = {fileId, mftIndex};
    if (m_slots.Count() > m_buckets.Count()) {
        // The 513th slot brings 1024 buckets. Only the bucket chains are rebuilt, as those by file
        // don't depend on the count. The new slot is left to LinkSlot; linked twice, it would
        // follow itself.
        MakeBuckets(2 * m_buckets.Count());
        for (u32 other = 0; other < m_slots.Count(); ++other) {
            if (!m_slots[other].fileId || other == slot) continue;
            u32& bucket = Bucket(m_slots[other].fileId);
            m_links[other].nextInBucket = bucket;
            bucket = other;
        }
    }
    LinkSlot(slot);
}

bool CArchiveDir::Remove(u32 fileId) {
    const u32 slot = FindSlot(fileId);
    ASSERT(slot != NO_SLOT);
    // Read now, because FreeSlot clears the record.
    const u32 mftIndex = m_slots[slot].mftIndex;
    FreeSlot(slot);
    return m_fileSlots[mftIndex] == NO_SLOT;
}

void CArchiveDir::RemoveFile(u32 mftIndex) {
    // FreeSlot moves the head of the chain on to the next slot, which ends the loop.
    while (m_fileSlots[mftIndex] != NO_SLOT)
        FreeSlot(m_fileSlots[mftIndex]);
}

u32 CArchiveDir::FirstId(u32 mftIndex) const {
    const u32 slot = mftIndex < m_fileSlots.Count() ? m_fileSlots[mftIndex] : NO_SLOT;
    return slot == NO_SLOT ? 0 : m_slots[slot].fileId;
}

void CArchiveDir::GetIdRange(u32 mftIndex, u32* lowestFileId, u32* highestFileId) const {
    *lowestFileId = *highestFileId = FirstId(mftIndex);
    if (!*lowestFileId) return;
    for (u32 slot = m_fileSlots[mftIndex]; slot != NO_SLOT; slot = m_links[slot].nextOfFile) {
        *lowestFileId = std::min(*lowestFileId, m_slots[slot].fileId);
        *highestFileId = std::max(*highestFileId, m_slots[slot].fileId);
    }
}

u32 CArchiveDir::FindSlot(u32 fileId) const {
    // Ids with equal low bits share a bucket: with 512 of them, 5 and 517 both land in 5.
    u32 slot = m_buckets[fileId & (m_buckets.Count() - 1)];
    while (slot != NO_SLOT && m_slots[slot].fileId != fileId)
        slot = m_links[slot].nextInBucket;
    return slot;
}

void CArchiveDir::MakeBuckets(u32 count) {
    m_buckets.SetCount(count);
    std::fill(m_buckets.begin(), m_buckets.end(), NO_SLOT);
}

void CArchiveDir::LinkSlot(u32 slot) {
    const auto [fileId, mftIndex] = m_slots[slot];
    // Grows before the references below are taken, since Add may move the array.
    while (m_fileSlots.Count() <= mftIndex)
        m_fileSlots.Add(NO_SLOT);
    u32& bucket = Bucket(fileId);
    u32& first = m_fileSlots[mftIndex];
    m_links[slot] = {bucket, first};
    bucket = first = slot;
}

// `first` points at whatever number leads to the slot, head or link, so the head is no special
// case. The slot must be in the chain, as its end isn't checked.
void CArchiveDir::Unlink(u32* first, u32 slot, u32 Link::*next) {
    while (*first != slot)
        first = &(m_links[*first].*next);
    *first = m_links[slot].*next;
}

void CArchiveDir::FreeSlot(u32 slot) {
    const auto [fileId, mftIndex] = m_slots[slot];
    Unlink(&Bucket(fileId), slot, &Link::nextInBucket);
    Unlink(&m_fileSlots[mftIndex], slot, &Link::nextOfFile);
    m_slots[slot] = {};
    // The last slot is cut off; one further in stays as a zeroed record for Add to use again.
    if (slot + 1 == m_slots.Count()) {
        m_slots.Truncate(slot);
        m_links.Truncate(slot);
    } else {
        m_freeSlots.Add(slot);
    }
}
