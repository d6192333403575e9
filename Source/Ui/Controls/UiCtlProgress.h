#pragma once
#include "Frame/Controls/CtlProgress.h"

// The game's bars: CtlProgressProc with four looks. Each has messages of its own behind those of the stock bar.

// ---- For what the player waits for ----
u32 UiCtlProgressActionProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_CTL_PROGRESS_ACTION_SKINS = 4;  // also in place of one: none was set
enum EUiCtlProgressActionMsg : u32 {
    UI_PROGRESS_ACTION_MSG_GLOW_FAILED = CTL_PROGRESS_MSG_INVALIDATE + 1,  // both for a second
    UI_PROGRESS_ACTION_MSG_GLOW,
    UI_PROGRESS_ACTION_MSG_SET_SKIN,  // value
};

// ---- In any colours, with arrows that show how fast it changes ----
u32 UiCtlProgressFillProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiCtlProgressFillMsg : u32 {
    UI_PROGRESS_FILL_MSG_SET_BORDER_COLOR = CTL_PROGRESS_MSG_INVALIDATE + 1,  // const GrColor*
    UI_PROGRESS_FILL_MSG_SET_COLOR,                                           // const GrColor*
    UI_PROGRESS_FILL_MSG_SET_ARROWS,                                          // value: i32, below 0 to the left
};

// ---- Three pixels high ----
u32 UiCtlProgressThinProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiCtlProgressThinMsg : u32 {
    UI_PROGRESS_THIN_MSG_FLASH = CTL_PROGRESS_MSG_INVALIDATE + 1,
    UI_PROGRESS_THIN_MSG_SET_COLOR,  // const GrColor*
};

// ---- Health, energy and other statistics ----
u32 UiCtlProgressStatProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_PROGRESS_STAT_STYLE_FULL_TEXT = 0x8000;  // also where it has no room
constexpr u32 UI_PROGRESS_STAT_STYLE_WIDE = 0x10000;      // a border outside of the bar
constexpr u32 UI_PROGRESS_STAT_STYLE_DIM = 0x20000;
constexpr u32 UI_PROGRESS_STAT_STYLE_OPEN_RIGHT = 0x40000;  // of the wide border
constexpr u32 UI_PROGRESS_STAT_STYLE_OPEN_LEFT = 0x80000;

constexpr u32 UI_CTL_PROGRESS_STAT_SKINS = 9;    // also in place of one: none was set
constexpr u32 UI_PROGRESS_STAT_SKIN_HEALTH = 5;  // the only one in team colours
enum EUiCtlProgressStatMsg : u32 {
    UI_PROGRESS_STAT_MSG_MARK = CTL_PROGRESS_MSG_INVALIDATE + 1,  // value: 1 on, 0 off
    UI_PROGRESS_STAT_MSG_SET_CAP,                                 // value: what lies above it can't be reached
    UI_PROGRESS_STAT_MSG_SET_ARROWS,                              // value: i32, below 0 to the left
    UI_PROGRESS_STAT_MSG_MARK2,                                   // value: 1 on, 0 off
    UI_PROGRESS_STAT_MSG_SET_SKIN,                                // value
    UI_PROGRESS_STAT_MSG_SET_TEAM,                                // value: a colour of Text/ConstColor.h, or COLOR_IDS
};
