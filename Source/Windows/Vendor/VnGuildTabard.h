#pragma once
#include "Frame/FrMsg.h"

// The pickers with which a cape is designed. Each knows its part of the cape; the create parameter is the cape to begin
// with, a const GuildTabard*, or nothing.

u32 VnGuildTabardColorProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnGuildTabardEmblemProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnGuildTabardPatternProc(const FrameHdr* hdr, const void* msg, void* out);

enum EVnTabardMsg : u32 {
    VN_TABARD_MSG_RANDOMIZE = FRAME_MSG_EX,
    VN_TABARD_MSG_WRITE,  // GuildTabard*, of which it changes its part
    VN_TABARD_MSG_TAKE,   // const GuildTabard*
};
constexpr u32 VN_TABARD_NOTIFY_CHANGED = FRAME_NOTIFY_EX;  // by the player

// Draws a button as one of the small pictures of the editor; to be added to a UiCtlBtnProc.
u32 VnArtButtonProc(const FrameHdr* hdr, const void* msg, void* out);
enum EVnArtButton : u32 {  // class flags
    VN_ART_BUTTON_LEFT = 0,
    VN_ART_BUTTON_LEFT_LARGE = 0x1,
    VN_ART_BUTTON_RIGHT = 0x2,
    VN_ART_BUTTON_RIGHT_LARGE = 0x4,
    VN_ART_BUTTON_ZOOM = 0x8,
};
