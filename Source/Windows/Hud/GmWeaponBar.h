#pragma once
#include "Frame/FrApi.h"

// The player's weapon sets: a picture for each that he has chosen to see, the active one in front. A click changes to
// a set, and a weapon that is dropped on the active one is equipped.

u32 GmWeaponBarProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmWeaponBarMsg : u32 {
    GM_WEAPON_BAR_MSG_SELECT = FRAME_MSG_EX,  // value: the set
    GM_WEAPON_BAR_MSG_CYCLE,                  // value: 1 forward, 0 back
};

constexpr i32 GmWeaponBarSlotCode(u32 set) {
    return 0x10000000 + static_cast<i32>(set);
}

u32 GmWeaponSetIconProc(const FrameHdr* hdr, const void* msg, void* out);  // a picture of the active set
