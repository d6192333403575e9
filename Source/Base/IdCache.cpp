/*
 * Keeps the set in open-addressed slots: Insert probes onward from the id's low bits to the id
 * itself or a 0, and Add rebuilds the table before too few zeros are left to end that search.
 */
#include "Base/IdCache.h"

#include <bit>

void CIdCache::SetSlots(u32 ids) {
    m_slots.SetCount(std::bit_ceil(2 * ids));
    Clear();
}

void CIdCache::Insert(u32 id) {
    ASSERT(id);
    u32 index = id & Mask();
    while (m_slots[index] && m_slots[index] != id)
        index = (index + 1) & Mask();
    if (!m_slots[index]) ++m_count;
    m_slots[index] = id;
}

void CIdCache::Add(std::span<const u32> ids) {
    const u32 count = m_count + static_cast<u32>(ids.size());
    // The sum counts duplicates too: with 8 slots, a sum of 6 rebuilds into 16.
    if (count * 3 >= m_slots.Count() * 2) {  // a third of the slots always stays free
        TArray<u32> old;
        old.Swap(m_slots);
        SetSlots(count);
        for (const u32 id : old)
            if (id) Insert(id);
    }
    for (const u32 id : ids)
        Insert(id);
}

void CIdCache::Reserve(u32 count) {
    ASSERT(IsEmpty());
    SetSlots(count);
}

void CIdCache::Clear() {
    m_count = 0;
    m_slots.Zero(0, m_slots.Count());
}
