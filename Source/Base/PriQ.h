#pragma once
#include <bit>
#include <functional>

#include "Base/Array.h"

// A priority queue of objects that carry their own place in it, so that any of them can leave or move at
// any time. The type and the order of the priorities are parameters: TPriority<> holds times that wrap,
// the earliest first; TPriority<f32, std::greater<f32>> puts the largest number first. Destroying an
// element takes it out of its queue. No locks: the owner guards a queue.
//
//   struct CJob { TPriority<> m_due; };
//   static TPriQ<CJob> s_jobs(&CJob::m_due);
//   job->m_due.SetPriority(now + 100);
//   s_jobs.Push(job);
//   CJob* next = s_jobs.Root();

struct CPriEarlier {
    bool operator()(i32 a, i32 b) const { return static_cast<i32>(static_cast<u32>(a) - static_cast<u32>(b)) < 0; }
};

template <class P = i32, class Before = CPriEarlier>
class TPriority;

// The heap itself. Priorities stand beside the elements, so that comparing touches no element.
template <class P, class Before>
class TPriHeap {
public:
    using Element = TPriority<P, Before>;
    constexpr TPriHeap() = default;
    ~TPriHeap() { Clear(); }
    TPriHeap(const TPriHeap&) = delete;
    TPriHeap& operator=(const TPriHeap&) = delete;

    u32 Count() const { return m_heap.Count(); }
    void SetChunk(u32 chunk) { m_heap.SetChunk(chunk); }
    void Clear() {  // keeps the storage
        for (const Entry& entry : m_heap)
            entry.element->m_queue = nullptr;
        m_heap.Truncate(0);
    }

protected:
    friend Element;
    struct Entry {
        P priority;
        Element* element;
    };

    void PushElement(Element* priority) {
        ASSERT(!priority->IsLinked());
        priority->m_queue = this;
        const Entry entry{priority->m_priority, priority};
        SiftUp(m_heap.Add(entry), entry);
    }
    void RemoveElement(u32 index) {
        ASSERT(m_heap.Count());
        m_heap[index].element->m_queue = nullptr;
        const Entry last = m_heap.Pop();
        if (index == m_heap.Count()) return;
        if (index && Before()(last.priority, m_heap[(index - 1) / 2].priority))
            SiftUp(index, last);
        else
            SiftDown(index, last);
    }

    TArray<Entry> m_heap;

private:
    void Place(u32 index, const Entry& entry) {
        m_heap.Data()[index] = entry;
        entry.element->m_index = index;
    }
    void SiftUp(u32 index, const Entry& entry) {
        const Entry* heap = m_heap.Data();
        while (index) {
            const u32 parent = (index - 1) / 2;
            if (!Before()(entry.priority, heap[parent].priority)) break;
            Place(index, heap[parent]);
            index = parent;
        }
        Place(index, entry);
    }
    void SiftDown(u32 index, const Entry& entry) {
        const Entry* heap = m_heap.Data();
        const u32 count = m_heap.Count();
        for (u32 child; (child = 2 * index + 1) < count; index = child) {
            if (child + 1 < count && Before()(heap[child + 1].priority, heap[child].priority)) ++child;
            if (Before()(entry.priority, heap[child].priority)) break;
            Place(index, heap[child]);
        }
        Place(index, entry);
    }
};

template <class P, class Before>
class TPriority {
public:
    constexpr TPriority() = default;
    constexpr explicit TPriority(const P& priority) : m_priority(priority) {}
    ~TPriority() { Unlink(); }
    TPriority(const TPriority& other) : m_priority(other.m_priority) {}  // a copy is in no queue
    TPriority& operator=(const TPriority& other) {
        SetPriority(other.m_priority);
        return *this;
    }

    bool IsLinked() const { return m_queue; }
    const P& GetPriority() const { return m_priority; }
    void SetPriority(const P& priority) {  // also moves the element to its new place
        if (priority == m_priority) return;
        TPriHeap<P, Before>* queue = m_queue;
        Unlink();
        m_priority = priority;
        if (queue) queue->PushElement(this);
    }
    void Unlink() {
        if (m_queue) m_queue->RemoveElement(m_index);
    }

private:
    friend class TPriHeap<P, Before>;
    template <class T, class Link>
    friend class TPriQ;
    TPriHeap<P, Before>* m_queue = nullptr;
    u32 m_index = 0;
    P m_priority{};
};

template <class Link>
struct TPriHeapOf;
template <class P, class Before>
struct TPriHeapOf<TPriority<P, Before>> {
    using Type = TPriHeap<P, Before>;
};

template <class T, class Link = TPriority<>>
class TPriQ : public TPriHeapOf<Link>::Type {
public:
    constexpr explicit TPriQ(Link T::*link) : m_link(link) {}

    void Push(T* element) { this->PushElement(&(element->*m_link)); }
    T* Root() const { return this->Count() ? ElementAt(0) : nullptr; }  // the first in order; null when empty
    T* ElementAt(u32 index) const {                                     // in no order but the root's
        // A pointer to a data member is its offset.
        const auto offset = std::bit_cast<std::ptrdiff_t>(m_link);
        return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(this->m_heap[index].element) - offset);
    }
    void RemoveAt(u32 index) { this->RemoveElement(index); }
    void Remove(T* element) {
        ASSERT((element->*m_link).m_queue == this);
        (element->*m_link).Unlink();
    }

private:
    Link T::*m_link;
};
