#pragma once
#include "Frame/FrMsg.h"
#include "Game/Guild/GuildTabard.h"

// The picture of a guild's cape, twice as high as wide, in the middle of its frame. Frames that show the same one share
// it. The create parameter is a const UiTabardRequest* or nothing.

u32 UiTabardProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr FrameMsgProc UiTabardViewProc = UiTabardProc;  // as the guild's windows call it

constexpr u32 UI_TABARD_STYLE_OWN_GUILD = 0x1000;  // shows the player's, also when it changes
constexpr u32 UI_TABARD_STYLE_COMPACT = 0x2000;    // painted in half the size
constexpr u32 UI_TABARD_STYLE_FOLDS = 0x4000;      // shaded as if it hung

struct UiTabardRequest {  // with neither nothing is shown
    u32 teamColorId;      // in place of the guild's colours; 0: none
    const GuildTabard* tabard;
};
constexpr u32 UI_TABARD_MSG_SET = FRAME_MSG_EX;  // UiTabardRequest

u32 UiTabardCountPictures();  // that are held now
