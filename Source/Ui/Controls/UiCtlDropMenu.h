#pragma once
#include "Frame/FrApi.h"

// A menu that opens at a button. Its parent fills it each time it opens:
//
//   const UiCtlDropMenuCreate create{UiCtlMenuBtnProc, {}};
//   FrameCreate(id, 0, CHILD_MENU, UiCtlDropMenuProc, &create);
//   ...
//   case UI_DROP_MENU_NOTIFY_FILL:
//       UiCtlDropMenuAdd(notify.frameId, {VALUE_HIDE, nullptr, nullptr, {}, TextEncodeId(1635)});

u32 UiCtlDropMenuProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiCtlDropMenuCreate {
    FrameMsgProc btnProc;
    FrameParam btnCreateParam;
};

struct UiCtlDropMenuEntry {
    u32 value;          // told when the player chooses the entry
    FrameMsgProc proc;  // its class, or null: UiCtlDropMenuEntryProc. Its create parameter is this record
    FrameMsgProc iconProc = nullptr;
    FrameParam iconCreateParam;
    const char16_t* codedText = nullptr;
};

enum EUiCtlDropMenuMsg : u32 {
    UI_DROP_MENU_MSG_ADD = FRAME_MSG_EX,  // UiCtlDropMenuEntry
    UI_DROP_MENU_MSG_ADD_DISABLED,        // the same
    UI_DROP_MENU_MSG_ADD_SEPARATOR,       // a procedure, or null: UiCtlDividerProc
    UI_DROP_MENU_MSG_GET_BUTTON,          // out FrameId
    UI_DROP_MENU_MSG_REFILL,
    UI_DROP_MENU_MSG_SET_BUTTON_STATE,  // value, for a UiCtlMenuBtnProc
    UI_DROP_MENU_MSG_OPEN,              // as a press of the button does
};
void UiCtlDropMenuAdd(FrameId frameId, const UiCtlDropMenuEntry& entry, bool isEnabled = true);

enum EUiCtlDropMenuNotify : u32 {
    UI_DROP_MENU_NOTIFY_FILL = FRAME_NOTIFY_EX,  // add the entries now
    UI_DROP_MENU_NOTIFY_CHOOSE,                  // param: the entry's value
};

u32 UiCtlDropMenuEntryProc(const FrameHdr* hdr, const void* msg, void* out);  // an icon and a text

// A square button that stays down while its menu is open. It draws parts of its own, for a class above it.
u32 UiCtlMenuBtnProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_MENU_BTN_STYLE_PICTURE = 0x1000;  // can't be pressed

enum EUiCtlMenuBtnMsg : u32 {
    UI_MENU_BTN_MSG_HIGHLIGHT = FRAME_MSG_EX,  // value
    UI_MENU_BTN_MSG_SET_STATE,                 // value: the state of its picture part
    UI_MENU_BTN_MSG_SET_DOWN,                  // value
};
enum EUiCtlMenuBtnNotify : u32 {
    UI_MENU_BTN_NOTIFY_UP = FRAME_NOTIFY_EX,  // both with param FrameMsgMouse
    UI_MENU_BTN_NOTIFY_DOWN,
};
enum EUiCtlMenuBtnPart : u32 {
    UI_MENU_BTN_PART_BODY_DOWN = 1,
    UI_MENU_BTN_PART_BODY = 2,
    UI_MENU_BTN_PART_HIGHLIGHT = 3,
    UI_MENU_BTN_PART_PICTURE_DOWN = 4,
    UI_MENU_BTN_PART_PICTURE = 5,
};

// A CtlImageListProc whose image fits its frame. The create parameter is one of these.
u32 UiCtlImageFitProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiCtlImageFit : u32 {
    UI_IMAGE_FIT_NONE = 0,
    UI_IMAGE_FIT_STRETCH = 1,
    UI_IMAGE_FIT_COVER = 2,   // grows until it covers the frame
    UI_IMAGE_FIT_INSIDE = 3,  // shrinks until all of it is seen
};
