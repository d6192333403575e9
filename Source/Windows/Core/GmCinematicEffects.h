#pragma once
#include "Frame/FrMsg.h"

// Dresses the screen while a cinematic plays, as the messages UI_MSG_CINEMATIC_* say: black bars, a button to skip it
// with the votes for that, subtitles, a title and fades.

u32 GmCinematicEffectsProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_CINEMATIC_STYLE_BLACK = 0x1000;  // begins with a black screen

Rect4f GmCinematicGetBarInsets();

// ---- Records of the messages; their texts are coded ----
struct UiMsgCinematicSubtitle {
    const char16_t* text;
    u32 ms;
};
struct UiMsgCinematicTitle {
    const char16_t* title;
    const char16_t* subtitle;
    u32 ms;
};
struct UiMsgCinematicFadeOut {
    f32 seconds;
    GrColor color;
    u32 texOp;
};
