#pragma once
#include "Ui/Core/UiScreens.h"

// The cards of the account's characters, each with a portrait that moves, before a picture of where it was seen last.
// Slots count from 0 in the order in which they were added, and keep their places.

u32 UiChSelectorProc(const FrameHdr* hdr, const void* msg, void* out);

enum EChSelectorMsg : u32 {
    CH_SELECTOR_MSG_ADD = FRAME_MSG_EX,  // CharSelectSlot
    CH_SELECTOR_MSG_CLEAR,               //
    CH_SELECTOR_MSG_SELECT,              // const char16_t* name, or nothing
    CH_SELECTOR_MSG_GET_SELECTED,        // out i32; -1: none
    CH_SELECTOR_MSG_REMOVE,              // const char16_t* name; its slot becomes free
    CH_SELECTOR_MSG_RENAME,              // CharacterNames
};

constexpr u32 CH_SELECTOR_NOTIFY_SELECT = FRAME_NOTIFY_EX + 1;  // ChSelectorChoice
struct ChSelectorChoice {
    const char16_t* name;  // null: a free slot
    u32 isActivated;
    i32 slot;
};
