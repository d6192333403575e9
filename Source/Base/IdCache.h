#pragma once
#include "Base/Array.h"

// A set of ids, none of them 0.
class CIdCache {
public:
    bool IsEmpty() const { return !m_count; }
    u32 Count() const { return m_count; }
    bool Contains(u32 id) const {
        if (!m_count) return false;
        u32 index = id & Mask();
        while (m_slots[index] && m_slots[index] != id)
            index = (index + 1) & Mask();
        return m_slots[index];
    }
    void Add(std::span<const u32> ids);
    void Add(u32 id) { Add(std::span(&id, 1)); }
    void Reserve(u32 count);  // only while it is empty
    void Clear();             // keeps the room

private:
    u32 Mask() const { return m_slots.Count() - 1; }
    void SetSlots(u32 ids);
    void Insert(u32 id);

    TArray<u32> m_slots;  // a power of two; an id stands at its number or behind it, 0 where there is none
    u32 m_count = 0;
};
