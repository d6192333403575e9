#pragma once
#include <memory>

#include "Base/Array.h"
#include "Base/List.h"

// A hash table whose link is a member of the element: it allocates nothing but its slots. All elements
// also stand in one list, in the order in which they came. An element derives from its key:
//
//   struct CFont : THashKeyVal<u32> { THashLink m_hashLink; ... };
//   static THash<CFont, THashKeyVal<u32>> s_fonts(&CFont::m_hashLink);
//   s_fonts.Add(font);
//   CFont* font = s_fonts.Find({id});
//
// A key type has `u32 GetHash() const` and `==`. No locks: the owner guards a table.

u32 HashBytes(const void* data, std::size_t bytes);

template <class V>
struct THashKeyVal {
    V m_value{};
    THashKeyVal() = default;
    THashKeyVal(V value) : m_value(value) {}
    u32 GetHash() const {
        if constexpr (sizeof(V) <= 4 && std::is_integral_v<V>)
            return static_cast<u32>(m_value);
        else
            return HashBytes(&m_value, sizeof m_value);
    }
    bool operator==(const THashKeyVal& other) const { return m_value == other.m_value; }
};

struct THashLink {
    u32 m_hash = 0;
    TLink m_linkToFull;
    THashLink* m_nextInSlot = nullptr;
    THashLink** m_slotPlace = nullptr;  // what points here; null while in no table

    THashLink() = default;
    ~THashLink() { Unlink(); }
    THashLink(const THashLink&) : THashLink() {}
    THashLink& operator=(const THashLink&) { return *this; }
    bool IsLinked() const { return m_slotPlace; }
    void Unlink() {
        if (!m_slotPlace) return;
        *m_slotPlace = m_nextInSlot;
        if (m_nextInSlot) m_nextInSlot->m_slotPlace = m_slotPlace;
        m_nextInSlot = nullptr;
        m_slotPlace = nullptr;
        m_linkToFull.Unlink();
    }
};

template <class T, class K>
class THash {
public:
    explicit THash(THashLink T::*link) : m_link(link), m_fullList(&THashLink::m_linkToFull) { SetSlotCount(8); }
    ~THash() { RemoveAll(); }
    THash(const THash&) = delete;
    THash& operator=(const THash&) = delete;

    void SetSlotCount(u32 count) {
        ASSERT(!(count & (count - 1)));
        ASSERT(count >= 2);
        if (count == m_slots.Count()) return;
        m_slots.SetCapacity(count, count);
        std::fill(m_slots.begin(), m_slots.end(), nullptr);
        m_slotMask = count - 1;
        for (THashLink* link = m_fullList.Head(); link; link = m_fullList.Next(link)) LinkToSlot(link);
    }
    u32 GetSlotCount() const { return m_slots.Count(); }

    void Add(T* node) { Add(node, static_cast<const K&>(*node).GetHash()); }
    void Add(T* node, u32 hash) {
        THashLink* link = &(node->*m_link);
        link->Unlink();
        link->m_hash = hash;
        if (m_slots.Count() * 2 <= MAX_GROWN_SLOTS) {
            u32 chain = 0;
            for (THashLink* other = m_slots[hash & m_slotMask]; other && chain < 4; other = other->m_nextInSlot) ++chain;
            if (chain >= 4) SetSlotCount(m_slots.Count() * 2);
        }
        m_fullList.Link(link);
        LinkToSlot(link);
    }
    T* Find(const K& key) const {
        const u32 hash = key.GetHash();
        for (THashLink* link = m_slots[hash & m_slotMask]; link; link = link->m_nextInSlot) {
            T* node = NodeOf(link);
            if (link->m_hash == hash && static_cast<const K&>(*node) == key) return node;
        }
        return nullptr;
    }
    void Remove(T* node) { (node->*m_link).Unlink(); }
    void RemoveAll() {
        while (THashLink* link = m_fullList.Head()) link->Unlink();
    }

    // All elements, oldest first; Reposition keeps a cache in order of use.
    T* Head() const { return NodeOf(m_fullList.Head()); }
    T* Tail() const { return NodeOf(m_fullList.Tail()); }
    T* Next(const T* node) const { return NodeOf(m_fullList.Next(&(node->*m_link))); }
    T* Prev(const T* node) const { return NodeOf(m_fullList.Prev(&(node->*m_link))); }
    void Reposition(T* node, EListLink linkType = LIST_LINK_BEFORE, T* existingNode = nullptr) {
        THashLink& link = node->*m_link;
        ASSERT(link.m_linkToFull.IsLinked());
        m_fullList.Link(&link, linkType, existingNode ? &(existingNode->*m_link) : nullptr);
    }

private:
    static constexpr u32 MAX_GROWN_SLOTS = 1024;

    void LinkToSlot(THashLink* link) {  // at the end, so that equal keys are found in the order they came
        THashLink** place = &m_slots[link->m_hash & m_slotMask];
        while (*place) place = &(*place)->m_nextInSlot;
        *place = link;
        link->m_slotPlace = place;
        link->m_nextInSlot = nullptr;
    }
    T* NodeOf(THashLink* link) const {
        if (!link) return nullptr;
        const auto offset = std::bit_cast<std::ptrdiff_t>(m_link);
        return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(link) - offset);
    }

    THashLink T::*m_link;
    TList<THashLink> m_fullList;
    TArray<THashLink*> m_slots;
    u32 m_slotMask = 0;
};
