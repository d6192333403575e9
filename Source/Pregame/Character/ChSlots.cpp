/*
 * Keeps the player's own arrangement of characters over the account's slots, and sorts the list by
 * it or by kind. Byte i of the stored order belongs to the i-th character by name, so the list
 * must stand in name order whenever Assign reads the bytes or WriteOrder makes them. Inserting,
 * renaming and removing therefore start from the list as it was when the order was saved, let
 * Assign hand out the slots, then change the list and save it again.
 */
#include "Pregame/Character/ChSlots.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "Base/Str.h"
#include "Net/NetLogin.h"
#include "Pregame/Character/UiChSummary.h"
#include "Settings/Pref.h"

namespace {

constexpr u32 MAX_SLOT = 126;  // a byte of the order is the slot and 1, and stays below 128

// ---- The preference: two bytes in each character of a text ----

std::vector<u8> ReadOrder() {
    const char16_t* const text = PrefGetString(PREF_STRING_SLOT_ORDER);
    // The terminator is copied too, so that the StrLen below finds a zero byte. A stored byte is
    // the slot plus 1 and can't be zero itself.
    std::vector<u8> order(2 * (StrLen(text) + 1));
    std::memcpy(order.data(), text, order.size());
    order.resize(StrLen(reinterpret_cast<const char*>(order.data())));
    return order;
}

void WriteOrder(const std::vector<u8>& order) {
    // Rounded up: slots 0, 2, 1 become the bytes 1, 3, 2 and take two characters, with one zero
    // byte left over at the end.
    std::u16string text((order.size() + 1) / 2, 0);
    if (!order.empty()) std::memcpy(text.data(), order.data(), order.size());
    PrefSetString(PREF_STRING_SLOT_ORDER, text.c_str());
}

// The characters stand first in the list.
void WriteOrder(const ChSlots& slots) {
    std::vector<u8> order;
    for (const ChSlot& slot : slots) {
        if (slot.IsFree()) break;
        // An index equal to the size occurs in ChSlotsRemove: when one of four entries is erased,
        // slot 3 can remain in a list of three.
        ASSERT(slot.index >= 0 && static_cast<u32>(slot.index) <= slots.size());
        order.push_back(static_cast<u8>(std::min<u32>(static_cast<u32>(slot.index), MAX_SLOT) + 1));
    }
    WriteOrder(order);
}

// False when the order names a slot twice, or one that isn't there.
bool Assign(ChSlots* slots) {
    const std::vector<u8> order = ReadOrder();
    const u32 count = static_cast<u32>(slots->size());
    std::vector<bool> isTaken(count);
    bool isConsistent = true;
    for (u32 i = 0; i < count && i < order.size(); ++i) {
        const u32 slot = order[i] - 1u;
        if (slot > MAX_SLOT || slot >= count || isTaken[slot]) {
            isConsistent = false;
            continue;
        }
        isTaken[slot] = true;
        (*slots)[i].index = static_cast<i32>(slot);
    }
    // Entries without a usable byte take the lowest slots left. Bytes 2, 2, 1 for three slots give
    // 1, none, 0, and the second entry then gets 2. The search stays in range because as many
    // slots are untaken as entries lack one, provided that the list came in with index -1
    // throughout.
    u32 next = 0;
    for (ChSlot& slot : *slots) {
        if (slot.index >= 0) continue;
        while (isTaken[next])
            ++next;
        slot.index = static_cast<i32>(next++);
    }
    return isConsistent;
}

// ---- Order ----

// Free slots come last.
bool IsNameBefore(const ChSlot& a, const ChSlot& b) {
    return !a.IsFree() && (b.IsFree() || StrCmp(a.info.characterName, b.info.characterName) < 0);
}

// PvP characters first, those that nobody knows last.
u32 GetKind(const ChSlot& slot) {
    if (slot.IsFree()) return 3;
    CUiChSummary summary;
    u32 error = 0;
    const u32 bytes = std::min<u32>(slot.info.summaryBytes, sizeof slot.info.summary);
    if (!summary.Decode({slot.info.summary, bytes}, &error) || error) return 2;
    return summary.Get().isPvp ? 0 : 1;
}

void AddFree(ChSlots* slots) {
    std::ranges::sort(*slots, IsNameBefore);
    // Grows the list but doesn't cut it: characters beyond the count stay.
    if (slots->size() < ChSlotsCount()) slots->resize(ChSlotsCount());
}

ChSlots GetCharacters() {
    ChSlots slots;
    ChSlot slot;
    for (u32 i = 0; NetGameClientCharacterEnum(i, &slot.info); ++i)
        if (slot.info.state == CHARACTER_LISTED) slots.push_back(slot);
    return slots;
}

}  // namespace

u32 ChSlotsCount() {
    constexpr u32 FREE_SLOTS = 2, FEATURE_SLOTS = 1, MOST_BOUGHT = 200;  // whatever the server says
    return FREE_SLOTS + std::min(NetGameClientAccountGetFeature(FEATURE_SLOTS), MOST_BOUGHT);
}

ChSlots ChSlotsGet() {
    ChSlots slots = GetCharacters();
    AddFree(&slots);
    return slots;
}

void ChSlotsSort(ChSlots* slots, u32 sort) {
    if (sort == CH_SORT_SLOT) {
        // Saved before the sort by index, as WriteOrder needs the characters by name. CH_SORT_NAME
        // has no branch because the list arrives that way.
        if (!Assign(slots)) WriteOrder(*slots);
        std::ranges::sort(*slots, {}, &ChSlot::index);
    } else if (sort == CH_SORT_KIND) {
        std::ranges::stable_sort(*slots, {}, GetKind);
    }
}

void ChSlotsInsert(const char16_t* newName, u32 slot) {
    ChSlots slots = ChSlotsGet();
    Assign(&slots);
    auto place = std::ranges::find(slots, static_cast<i32>(slot), &ChSlot::index);
    if (place == slots.end() || !place->IsFree()) place = std::ranges::find_if(slots, &ChSlot::IsFree);
    ChSlot created;
    // Read before the insertion below, which invalidates place. Without a free slot the character
    // goes one past the last.
    created.index = place == slots.end() ? static_cast<i32>(slots.size()) : place->index;
    StrCopy(created.info.characterName, newName, arrsize(created.info.characterName));
    slots.insert(std::ranges::upper_bound(slots, created, IsNameBefore), created);
    WriteOrder(slots);
}

void ChSlotsRename(const char16_t* oldName, const char16_t* newName) {
    ChSlots slots = ChSlotsGet();
    const auto rename = [&slots](const char16_t* from, const char16_t* to) {
        for (ChSlot& slot : slots)
            if (!StrCmp(slot.info.characterName, from)) StrCopy(slot.info.characterName, to, NET_NAME_CHARS);
        std::ranges::sort(slots, IsNameBefore);
    };
    // Say the order holds Bo in slot 0 and Cy in slot 1, and Cy is now Al. Read by the new names,
    // Al would get slot 0; under the old name it gets slot 1, and the bytes are then saved as 2,
    // 1.
    rename(newName, oldName);  // by which it got its place
    Assign(&slots);
    rename(oldName, newName);
    WriteOrder(slots);
}

void ChSlotsRemove(const char16_t* deletedName) {
    ChSlots slots = GetCharacters();
    ChSlot deleted;
    StrCopy(deleted.info.characterName, deletedName, arrsize(deleted.info.characterName));
    // The stored order still has a byte for the deleted character. Without its entry, the
    // characters after it by name would each read their neighbour's byte.
    slots.push_back(deleted);
    AddFree(&slots);
    Assign(&slots);
    std::erase_if(slots, [deletedName](const ChSlot& slot) { return !StrCmp(slot.info.characterName, deletedName); });
    WriteOrder(slots);
}
