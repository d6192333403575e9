/*
 * Keeps the elements in a circular array with the oldest at m_head; a full ring is copied in queue
 * order into a larger one, starting again at slot 0.
 */
#pragma once
#include "Base/Array.h"

// A queue in a ring: added at the back, taken from the front. Plain data only.
template <class T>
class TFifo {
public:
    u32 Count() const { return m_count; }
    bool IsEmpty() const { return !m_count; }
    void Clear() { m_head = m_count = 0; }  // keeps the storage

    void Push(const T& value) {
        if (m_count == m_ring.Count()) SetCapacity(std::max(16u, 2 * m_count));
        m_ring[Wrap(m_head + m_count)] = value;
        ++m_count;
    }
    T Pop() {
        ASSERT(m_count);
        const T value = m_ring[m_head];
        m_head = Wrap(m_head + 1);
        --m_count;
        return value;
    }
    void SetCapacity(u32 capacity) {
        ASSERT(capacity >= m_count);
        TArray<T> ring;
        ring.SetCapacity(capacity, capacity);
        for (u32 i = 0; i < m_count; ++i)
            ring[i] = m_ring[Wrap(m_head + i)];
        m_ring.Swap(ring);
        m_head = 0;
    }

private:
    // One subtraction is enough because the index stays below twice the capacity: with 16 slots,
    // head 14 and count 5, the next element goes to 19 - 16 = 3.
    u32 Wrap(u32 index) const { return index < m_ring.Count() ? index : index - m_ring.Count(); }

    TArray<T> m_ring;
    u32 m_head = 0;
    u32 m_count = 0;
};
