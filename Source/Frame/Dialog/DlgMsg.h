#pragma once
#include "Frame/FrApi.h"

// A message box: a marked-up text with one to three buttons, and a picture and a check box if wanted. It is modal. Its
// parent is told what the player chose; then the box is gone. The create parameter is the coded message or nothing.
// The captions of the buttons are up to whoever makes it:
//
//   const FrameId boxId = FrameCreate(id, DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2, CHILD_BOX, DlgMsgProc, question);
//   DlgMsgSetBtnText(boxId, DLG_MSG_CHILD_BTN_5, yes);
//   DlgMsgSetBtnText(boxId, DLG_MSG_CHILD_BTN_2, no);

u32 DlgMsgProc(const FrameHdr* hdr, const void* msg, void* out);

// Button 5 accepts and 2 cancels: 5 and 2 are those two, either alone the only button. Button 6 accepts and 4
// declines: 6 and 4 are those two, with 2 all three.
constexpr u32 DLG_MSG_STYLE_BTN_2 = 0x1000;
constexpr u32 DLG_MSG_STYLE_BTN_CHECK = 0x2000;  // check box
constexpr u32 DLG_MSG_STYLE_BTN_4 = 0x4000;
constexpr u32 DLG_MSG_STYLE_BTN_5 = 0x8000;
constexpr u32 DLG_MSG_STYLE_BTN_6 = 0x10000;
constexpr u32 DLG_MSG_STYLE_IMAGE_2 = 0x20000;  // of the list that DlgMsgSetImageList sets
constexpr u32 DLG_MSG_STYLE_IMAGE_1 = 0x40000;
constexpr u32 DLG_MSG_STYLE_IMAGE_0 = 0x80000;
constexpr u32 DLG_MSG_STYLE_KEEP_OPEN = 0x100000;  // whatever the player chooses
constexpr u32 DLG_MSG_STYLE_WIDE = 0x400000;

enum EDlgMsgChild : i32 {
    DLG_MSG_CHILD_IMAGE = 0,
    DLG_MSG_CHILD_TEXT = 1,  // a CtlViewProc with a CtlTextMlProc
    DLG_MSG_CHILD_BTN_2 = 2,
    DLG_MSG_CHILD_CHECK = 3,
    DLG_MSG_CHILD_BTN_4 = 4,
    DLG_MSG_CHILD_BTN_5 = 5,
    DLG_MSG_CHILD_BTN_6 = 6,
};

enum EDlgMsgNotify : u32 {
    DLG_MSG_NOTIFY_LINK = FRAME_NOTIFY_EX,  // in the message; param: its id
    DLG_MSG_NOTIFY_BTN_2,
    DLG_MSG_NOTIFY_CHECK,  // param 1 or 0; the box stays
    DLG_MSG_NOTIFY_BTN_4,
    DLG_MSG_NOTIFY_BTN_5,
    DLG_MSG_NOTIFY_BTN_6,
};

enum EDlgMsgMsg : u32 {
    DLG_MSG_MSG_GET_PROCS = FRAME_MSG_EX,  // to itself, once: out DlgMsgProcs
    DLG_MSG_MSG_IS_CHECKED,
    DLG_MSG_MSG_SET_TEXT,
    DLG_MSG_MSG_SET_BTN_2_TEXT,
    DLG_MSG_MSG_SET_CHECKED,
    DLG_MSG_MSG_SET_CHECK_TEXT,
    DLG_MSG_MSG_SET_BTN_4_TEXT,
    DLG_MSG_MSG_SET_BTN_5_TEXT,
    DLG_MSG_MSG_SET_BTN_6_TEXT,
    DLG_MSG_MSG_SET_IMAGE,  // CtlImgImage
};

struct DlgMsgProcs {  // classes that a skin adds to the buttons and to the view
    FrameMsgProc btnProc = nullptr;
    FrameMsgProc textProc = nullptr;
};

bool DlgMsgIsChecked(FrameId frameId);
void DlgMsgSetText(FrameId frameId, const char16_t* codedText);
void DlgMsgSetBtnText(FrameId frameId, i32 childCode, const char16_t* codedText);  // nothing when it has no such button
void DlgMsgInvalidatePresses(FrameId frameId);  // it may have come while the player clicks or types on

void DlgMsgSetImageList(HFrameImageList imageList);  // the pictures of all boxes
