#pragma once
#include <span>

#include "Frame/FrApi.h"

// An outline over a window with which the player moves and sizes it, by mouse or with the arrow keys. What comes out
// is the window's preference. The outline is a sibling of its window.

u32 UiCtlPlaceProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiCtlPlaceCreate {
    i32 windowCode;  // child code
    u32 pref;        // window preference
};

// The windows that the player can place; whoever holds them fills it in for UI_MSG_GET_WINDOW_LIST.
struct UiWindow {
    enum EFlag : u32 {
        NO_VISIBILITY = 0x1,  // the player can't hide it
        NO_PLACE = 0x2,       // nor place it
    };
    i32 code;
    u32 flags;
    u32 pref;
};
struct UiWindowList {
    FrameId containerId = 0;
    std::span<const UiWindow> windows;
    i32 firstFreeCode = 0;  // child codes of the container that its outlines may have
};
