#pragma once
#include <bit>

#include "Base/Assert.h"
#include "Base/Types.h"

// A doubly linked list whose link is a member of the element, so that nothing is allocated and an
// element can leave without knowing its list. Destroying an element takes it off every list it is on;
// destroying a list unlinks its elements and leaves them alive. No locks: the owner guards a list.
//
//   struct CJob { u32 id; TLink m_link; };
//   static TList<CJob> s_jobs(&CJob::m_link);
//   s_jobs.Link(job);                                     // to the tail
//   for (CJob* job = s_jobs.Head(); job; job = s_jobs.Next(job)) ...

class TLink {
public:
    constexpr TLink() = default;
    ~TLink() { Unlink(); }
    TLink(const TLink&) : TLink() {}  // a copy of an element is on no list
    TLink& operator=(const TLink&) { return *this; }

    bool IsLinked() const { return m_next != this; }
    void Unlink() {
        m_next->m_prev = m_prev;
        m_prev->m_next = m_next;
        m_prev = m_next = this;
    }

private:
    template <class T>
    friend class TList;
    TLink* m_prev = this;
    TLink* m_next = this;
};

enum EListLink : u32 {
    LIST_LINK_AFTER = 1,   // with no existing node: to the head
    LIST_LINK_BEFORE = 2,  // with no existing node: to the tail
};

template <class T>
class TList {
public:
    constexpr explicit TList(TLink T::*link) : m_link(link) {}
    ~TList() { UnlinkAll(); }
    TList(const TList&) = delete;
    TList& operator=(const TList&) = delete;

    T* Head() const { return NodeOf(m_terminator.m_next); }
    T* Tail() const { return NodeOf(m_terminator.m_prev); }
    bool IsEmpty() const { return !m_terminator.IsLinked(); }
    T* Next(const T* node) const {
        ASSERT(node);
        return NodeOf(LinkOf(node)->m_next);
    }
    T* Prev(const T* node) const {
        ASSERT(node);
        return NodeOf(LinkOf(node)->m_prev);
    }

    // Takes the node from wherever it is and puts it after or before the existing one.
    void Link(T* node, EListLink linkType = LIST_LINK_BEFORE, T* existingNode = nullptr) {
        ASSERT(node != existingNode);
        ASSERT((linkType == LIST_LINK_AFTER) || (linkType == LIST_LINK_BEFORE));
        TLink* link = LinkOf(node);
        link->Unlink();
        TLink* existing = existingNode ? LinkOf(existingNode) : &m_terminator;
        TLink* prev = linkType == LIST_LINK_AFTER ? existing : existing->m_prev;
        link->m_prev = prev;
        link->m_next = prev->m_next;
        link->m_next->m_prev = link;
        prev->m_next = link;
    }
    void Unlink(T* node) {
        ASSERT(node);
        LinkOf(node)->Unlink();
    }
    void UnlinkAll() {
        while (m_terminator.IsLinked()) m_terminator.m_prev->Unlink();
    }

    // Moves the nodes strictly between afterNode and beforeNode of another list here, in their order.
    // No afterNode: from the other list's head; no beforeNode: to its end.
    void Splice(TList& source, T* afterNode = nullptr, T* beforeNode = nullptr,
                EListLink linkType = LIST_LINK_BEFORE, T* existingNode = nullptr) {
        ASSERT(&source != this);
        TLink* before = beforeNode ? LinkOf(beforeNode) : &source.m_terminator;
        TLink* after = afterNode ? LinkOf(afterNode) : &source.m_terminator;
        TLink* first = after->m_next;
        if (first == before) return;
        TLink* last = before->m_prev;
        after->m_next = before;
        before->m_prev = after;

        TLink* existing = existingNode ? LinkOf(existingNode) : &m_terminator;
        TLink* prev = linkType == LIST_LINK_AFTER ? existing : existing->m_prev;
        last->m_next = prev->m_next;
        last->m_next->m_prev = last;
        prev->m_next = first;
        first->m_prev = prev;
    }

private:
    TLink* LinkOf(const T* node) const { return const_cast<TLink*>(&(node->*m_link)); }
    T* NodeOf(const TLink* link) const {
        if (link == &m_terminator) return nullptr;
        // A pointer to a data member is its offset.
        const auto offset = std::bit_cast<std::ptrdiff_t>(m_link);
        return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(link) - offset);
    }

    TLink T::*m_link;
    TLink m_terminator;
};
