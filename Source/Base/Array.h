#pragma once
#include <algorithm>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>

#include "Base/Assert.h"
#include "Base/Mem.h"
#include "Base/Types.h"

// TArray grows by a policy and holds plain data: elements are moved as bytes, and new ones are not
// initialised unless an operation says so. (Elements with a destructor live in a std::vector.) No locks: the owner
// guards an array.
//
//   TArray<u32> ids;
//   ids.Add(7);
//   for (u32 id : ids) ...

// Answers the new capacity in elements and may double the growth step `chunk`.
u32 ArrayGrowCapacity(u32 needed, u32 alloc, u32& chunk);

// Storage of `bytes` bytes: the old block when it could be resized where it lies, else a new one. The
// caller copies what it keeps and frees the old block when the answer differs.
void* ArrayRealloc(void* oldData, std::size_t bytes, std::source_location where = std::source_location::current());

template <class T>
class TArray {
    static_assert(std::is_trivially_copyable_v<T>, "TArray moves its elements as bytes; use std::vector");

public:
    TArray() = default;
    ~TArray() { MemFree(m_data); }
    TArray(const TArray&) = delete;
    TArray& operator=(const TArray&) = delete;
    TArray(TArray&& other) noexcept { Swap(other); }
    TArray& operator=(TArray&& other) noexcept {
        if (this != &other) {
            Clear();
            Swap(other);
        }
        return *this;
    }

    void Swap(TArray& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_alloc, other.m_alloc);
        std::swap(m_count, other.m_count);
        std::swap(m_chunk, other.m_chunk);
    }

    u32 Count() const { return m_count; }
    u32 Capacity() const { return m_alloc; }
    bool IsEmpty() const { return !m_count; }
    T* Data() { return m_data; }
    const T* Data() const { return m_data; }
    T* begin() { return m_data; }
    T* end() { return m_data + m_count; }
    const T* begin() const { return m_data; }
    const T* end() const { return m_data + m_count; }
    std::span<T> Span() { return {m_data, m_count}; }
    std::span<const T> Span() const { return {m_data, m_count}; }

    T& operator[](u32 index) {
        ASSERT(index < m_count);
        return m_data[index];
    }
    const T& operator[](u32 index) const {
        ASSERT(index < m_count);
        return m_data[index];
    }
    T* Top() {
        ASSERT(m_count);
        return m_data + m_count - 1;
    }
    const T* Top() const {
        ASSERT(m_count);
        return m_data + m_count - 1;
    }

    // Room for at least `allocNeeded` elements by the growth policy; the count becomes `newCount`.
    void Reserve(u32 allocNeeded, u32 newCount) {
        ASSERT(newCount <= allocNeeded || newCount <= m_alloc);
        if (m_alloc < allocNeeded) {
            const u32 alloc = ArrayGrowCapacity(allocNeeded, m_alloc, m_chunk);
            SetCapacity(alloc, newCount);
        } else {
            m_count = newCount;
        }
    }
    // Room for exactly `alloc` elements.
    void SetCapacity(u32 alloc, u32 count) {
        ASSERT(alloc >= count);
        if (alloc != m_alloc) {
            T* data = static_cast<T*>(ArrayRealloc(m_data, std::size_t{alloc} * sizeof(T)));
            if (data != m_data) {
                const u32 kept = std::min(m_count, count);
                if (kept) std::memcpy(static_cast<void*>(data), m_data, kept * sizeof(T));
                MemFree(m_data);
                m_data = data;
            }
            m_alloc = alloc;
        }
        m_count = count;
    }
    void SetCount(u32 count) { Reserve(count, count); }  // new elements are not initialised
    void SetCountZeroed(u32 count) {
        const u32 old = m_count;
        SetCount(count);
        if (count > old) Zero(old, count - old);
    }
    void SetChunk(u32 chunk) { m_chunk = chunk; }  // growth step in elements

    u32 Add(const T& value) {
        const T copy = value;  // it may lie in this array
        Reserve(m_count + 1, m_count);
        m_data[m_count] = copy;
        return m_count++;
    }
    T* Push(const T& value) {
        const u32 index = Add(value);  // before m_data is read, which it may move
        return m_data + index;
    }
    T* Append(u32 count) {  // `count` new elements, not initialised
        const u32 old = m_count;
        ASSERT(count <= 0xFFFFFFFF - old);
        SetCount(old + count);
        return m_data + old;
    }
    u32 Append(const T* data, u32 count) {  // answers the old count; not for elements of this array
        const u32 old = m_count;
        ASSERT(!count || data + count <= m_data || data >= m_data + m_alloc);
        if (count) std::memcpy(static_cast<void*>(Append(count)), data, count * sizeof(T));
        return old;
    }
    u32 Append(std::span<const T> data) { return Append(data.data(), static_cast<u32>(data.size())); }
    void Assign(const T* data, u32 count) {
        m_count = 0;
        Append(data, count);
    }
    void Assign(std::span<const T> data) { Assign(data.data(), static_cast<u32>(data.size())); }

    void Clear() {  // gives the storage back
        MemFree(m_data);
        m_data = nullptr;
        m_alloc = m_count = 0;
    }
    void Truncate(u32 count) {  // keeps the storage
        ASSERT(count <= m_count);
        m_count = count;
    }
    T Pop() {
        ASSERT(m_count);
        return m_data[--m_count];
    }
    void DeleteOrdered(u32 index) {
        ASSERT(index < m_count);
        std::memmove(static_cast<void*>(m_data + index), m_data + index + 1, (m_count - index - 1) * sizeof(T));
        --m_count;
    }
    void DeleteUnordered(u32 index) {
        ASSERT(index < m_count);
        m_data[index] = m_data[--m_count];
    }
    void Insert(u32 index, const T& value) {
        ASSERT(index <= m_count);
        const T copy = value;
        SetCount(m_count + 1);
        Move(index + 1, index, m_count - 1 - index);
        m_data[index] = copy;
    }
    void Move(u32 destIndex, u32 sourceIndex, u32 count) {
        ASSERT(u64{destIndex} + count <= m_count);
        ASSERT(u64{sourceIndex} + count <= m_count);
        if (count) std::memmove(static_cast<void*>(m_data + destIndex), m_data + sourceIndex, count * sizeof(T));
    }
    void Zero(u32 index, u32 count) {
        ASSERT(u64{index} + count <= m_count);
        if (count) std::memset(static_cast<void*>(m_data + index), 0, count * sizeof(T));
    }

    // In an array sorted by the first u32 of each element: `index` becomes the place to insert at.
    T* FindSorted(u32 key, u32* index) {
        const auto keyOf = [](const T& element) {
            u32 value;
            std::memcpy(&value, &element, sizeof value);
            return value;
        };
        T* found = std::lower_bound(begin(), end(), key, [&](const T& e, u32 k) { return keyOf(e) < k; });
        if (index) *index = static_cast<u32>(found - begin());
        return found != end() && keyOf(*found) == key ? found : nullptr;
    }

private:
    T* m_data = nullptr;
    u32 m_alloc = 0;
    u32 m_count = 0;
    u32 m_chunk = sizeof(T) > 256 ? 1 : 256 / sizeof(T);
};
