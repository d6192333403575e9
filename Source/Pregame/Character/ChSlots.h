#pragma once
#include <vector>

#include "Net/NetCharacter.h"

// The slots of an account: its characters, and the places where more could stand. The player's own order is kept in a
// preference that names no characters: one byte for each of them, in the order of their names, tells its slot.

struct ChSlot {
    i32 index = -1;        // in the player's own order; -1: none yet
    CharacterInfo info{};  // without a name: free

    bool IsFree() const { return !info.characterName[0]; }
};
using ChSlots = std::vector<ChSlot>;

u32 ChSlotsCount();    // that the account has
ChSlots ChSlotsGet();  // the characters by name, then the free slots

enum EChSort : u32 { CH_SORT_SLOT = 0, CH_SORT_NAME = 1, CH_SORT_KIND = 2, CH_SORTS = 3 };
void ChSlotsSort(ChSlots* slots, u32 sort);  // slots as ChSlotsGet makes them; an order that can't be is mended

// Keep the places of all the others in the player's order.
void ChSlotsInsert(const char16_t* newName, u32 slot);  // before the character is there; a taken slot: the first free
void ChSlotsRename(const char16_t* oldName, const char16_t* newName);  // when it has the new one
void ChSlotsRemove(const char16_t* deletedName);                       // when it is gone
