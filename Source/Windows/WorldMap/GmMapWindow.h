#pragma once
#include "Frame/FrMsg.h"

// The map around the player, with markers and flags. As a window it zooms, pans and follows him; as a popup of the
// world map it shows a map that lies outside of its world, whole and at rest.

u32 MapWindowProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 MAP_WINDOW_STYLE_POPUP = 0x1000;

enum EMapWindowMsg : u32 {
    MAP_WINDOW_MSG_SET_ANCHOR = FRAME_MSG_EX,  // Coord2f in the parent, at which a popup points
    MAP_WINDOW_MSG_GET_VISIBLE,                // out MapArea
};
constexpr u32 MAP_WINDOW_NOTIFY_CLICK = FRAME_NOTIFY_EX;  // Coord2f of the game, on which something was dropped
