#pragma once
#include "Frame/FrApi.h"
#include "Windows/Hud/GmStartMenuBase.h"

// The button that opens the list of the game's windows. Its parent opens what the player chooses.

u32 GmStartMenuButtonProc(const FrameHdr* hdr, const void* msg, void* out);

void GmStartMenuToggle(FrameId buttonId);

enum EGmStartMenuNotify : u32 {
    GM_START_MENU_NOTIFY_DROPPED = 10,  // param GmStartMenuDrop: an item was dragged out of it
    GM_START_MENU_NOTIFY_CHOSEN = 11,   // param: the item, an available one
};
struct GmStartMenuDrop {
    u32 item;
    Coord2f point;  // on the screen, for the lower left corner of its icon
};
