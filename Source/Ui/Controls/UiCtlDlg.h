#pragma once
#include "Frame/FrApi.h"

// The look and behaviour of the game's windows: border, title bar, buttons, moving and sizing. A window's own class
// needs none of that; whoever makes the window adds this one:
//
//   const FrameId id = FrameCreate(parentId, FRAME_STYLE_POPUP, CHILD_BANK, BankProc, {}, u"Bank");
//   FrameSubclass(id, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_TITLE);
//   FrameSetTitle(id, TextEncodeId(1345));

u32 UiCtlDlgProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiDlg : u32 {  // class flags
    UI_DLG_CLOSE = 0x1,
    UI_DLG_NO_CLOSE_KEYS = 0x2,  // Escape doesn't close it
    UI_DLG_QUIET = 0x4,          // UI_MSG_DIALOG_MOVED isn't sent when the player has moved or sized it
    UI_DLG_SIZE_WIDTH = 0x8,     // the player may change it; both have a title bar
    UI_DLG_SIZE_HEIGHT = 0x10,
    UI_DLG_THIN = 0x20,  // less room around the contents
    UI_DLG_TITLE = 0x40,
    UI_DLG_FAINT = 0x80,  // of windows without a title
    UI_DLG_MAXIMIZE = 0x100,
};

constexpr u32 UI_DLG_MSG_SET_TINT = 0x7FFFFFFF;  // const GrColor*

// For windows that draw themselves: the keys that close a window, as long as it isn't maximised.
void UiCtlDlgSetCloseKeys(FrameId frameId, bool hasClose, bool enabled);

u32 UiCtlDlgMsgProc(const FrameHdr* hdr, const void* msg, void* out);  // a DlgMsgProc; add UiCtlDlgProc, too
// A question, in place of one with the same code. Yes is DLG_MSG_NOTIFY_BTN_6, and no DLG_MSG_NOTIFY_BTN_4.
FrameId UiAsk(FrameId parentId, i32 childCode, u32 styles, const char16_t* codedQuestion);
u32 UiCtlViewProc(const FrameHdr* hdr, const void* msg, void* out);  // a CtlViewProc
