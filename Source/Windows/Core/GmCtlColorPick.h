#pragma once
#include "Frame/FrApi.h"

// Swatches of colours in rows, of which the player picks one. The create parameter is a GmCtlColorPickCreate*.

u32 GmCtlColorPickProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 COLOR_PICK_NONE = 0xFFFFFFFF;
struct GmCtlColorPickCreate {
    const u32* colors;  // dyes of items; with `isTabard` packed colours of guilds
    u32 isTabard;
    u32 isFirstBlank;
    u32 count;
    u32 rows;
    u32 selected;  // index, or COLOR_PICK_NONE
};

constexpr u32 COLOR_PICK_NOTIFY_PICK = FRAME_NOTIFY_EX;  // index, by the player

enum EColorPickMsg : u32 {
    COLOR_PICK_MSG_GET_SELECTED = FRAME_MSG_EX,  // out u32
    COLOR_PICK_MSG_SELECT,                       // index
    COLOR_PICK_MSG_SET_COLORS,                   // GmCtlColorPickColors
};
u32 GmCtlColorPickGetSelected(FrameId frameId);
void GmCtlColorPickSelect(FrameId frameId, u32 colorIndex);  // without a notification

struct GmCtlColorPickColors {
    const u32* colors;  // as many as before
    u32 selected;
};
void GmCtlColorPickSetColors(FrameId frameId, const u32* colors, u32 selected);
