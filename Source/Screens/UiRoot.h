#pragma once
#include "Frame/FrMsg.h"

// The frames at the top of the interface. The root, below the screen's frame, carries what belongs to the window: its
// buttons, the cursors, the keys that work everywhere, the game menu and the options. The Game frame in it shows one
// screen after the other.

u32 UiRootFrameProc(const FrameHdr* hdr, const void* msg, void* out);
// These are added to the root.
u32 UiRootMenuProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiRootUrlProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiRootChatProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiRootNetProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiRootNoticeProc(const FrameHdr* hdr, const void* msg, void* out);

u32 UiGameFrameProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiRootChild : i32 {
    UI_ROOT_OPTIONS = 0,
    UI_ROOT_GAME_MENU = 1,
    UI_ROOT_GAME = 2,
    UI_ROOT_BTN_EXIT = 3,
    UI_ROOT_BTN_RESTORE = 4,
    UI_ROOT_BTN_MIN = 5,
    UI_ROOT_RATING = 6,
    UI_ROOT_URL_CONFIRM = 8,
    UI_ROOT_LEAVE_CONFIRM = 9,
};
enum EUiRootTimer : u32 { UI_ROOT_TIMER_RATING = 0, UI_ROOT_TIMER_REMINDER = 1 };
