#pragma once
#include "Frame/FrApi.h"

// Push buttons, check boxes and radio buttons, with a caption and an image. The create parameter is the coded
// caption or nothing. A letter behind an underscore of the caption clicks the button, with or without Alt. A skin
// answers CTL_BTN_MSG_GET_METRICS, CTL_BTN_MSG_DRAW_TEXT and the parts of FRAME_MSG_DRAW_PART.

u32 CtlBtnProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_BTN_STYLE_KEY_9 = 0x2000;            // Escape clicks it
constexpr u32 CTL_BTN_STYLE_KEYS_ALT = 0x4000;         // Enter clicks it, whoever has the focus
constexpr u32 CTL_BTN_STYLE_TOGGLE = 0x10000;          // check box
constexpr u32 CTL_BTN_STYLE_CLICK_ON_PRESS = 0x20000;  // not on the release
constexpr u32 CTL_BTN_STYLE_NO_BOX = 0x40000;          // of a toggle or radio button that looks like a push button
constexpr u32 CTL_BTN_STYLE_RADIO = 0x80000;           // unchecks the others of its group
constexpr u32 CTL_BTN_STYLE_GROUP = 0x100000;          // first of a group of radio buttons that are made in a row
constexpr u32 CTL_BTN_STYLE_ASPECT_3 = 0x200000;       // at least 3 times as wide as high
constexpr u32 CTL_BTN_STYLE_ASPECT_4_5 = 0x400000;     // 4.5 times
constexpr u32 CTL_BTN_STYLE_ASPECT_6 = 0x600000;       // 6 times
constexpr u32 CTL_BTN_STYLE_KEYS = 0x800000;           // Enter and Space click it when nobody has the focus

enum ECtlBtnNotify : u32 {
    CTL_BTN_NOTIFY_CLICK = FRAME_NOTIFY_EX,  // after one of the others
    CTL_BTN_NOTIFY_CHECKED,
    CTL_BTN_NOTIFY_UNCHECKED,
};

enum ECtlBtnPart : u32 {
    CTL_BTN_PART_BODY = 0,
    CTL_BTN_PART_BOX = 1,
};

enum ECtlBtnMsg : u32 {
    CTL_BTN_MSG_CLICK = FRAME_MSG_EX,
    CTL_BTN_MSG_SET_CHECKED,
    CTL_BTN_MSG_IS_CHECKED,
    CTL_BTN_MSG_IS_PUSHED,
    CTL_BTN_MSG_SET_IMAGE_INDEX,
    CTL_BTN_MSG_SET_IMAGE_LIST,
    CTL_BTN_MSG_SET_TEXT,
    CTL_BTN_MSG_SET_FLASH,
    CTL_BTN_MSG_SET_PLAIN_TEXT,
    CTL_BTN_MSG_DRAW_TEXT,    // to itself: FrameMsgText, its extra word 1 while the flash hides the caption
    CTL_BTN_MSG_GET_METRICS,  // to itself: out CtlBtnMetrics
};

enum ECtlBtnImageMode : u32 {
    CTL_BTN_IMAGE_NATURAL = 0,
    CTL_BTN_IMAGE_INSET = 1,  // fills what lies inside the insets
    CTL_BTN_IMAGE_COVER = 2,  // grows until it covers the button
    CTL_BTN_IMAGE_FIT = 3,    // shrinks until it fits
};

struct CtlBtnMetrics {
    f32 boxHeight = 0;
    f32 boxWidth = 0;
    f32 gap = 0;  // between box and caption
    u32 imageMode = CTL_BTN_IMAGE_NATURAL;
    Rect4f insets{};  // of the image
};

void CtlBtnClick(FrameId frameId);  // as the player does
void CtlBtnSetChecked(FrameId frameId, bool checked);
bool CtlBtnIsChecked(FrameId frameId);
bool CtlBtnIsPushed(FrameId frameId);
void CtlBtnSetImage(FrameId frameId, HFrameImageList imageList /* or null */, u32 imageIndex);
void CtlBtnSetText(FrameId frameId, const char16_t* codedText);
void CtlBtnSetFlash(FrameId frameId, f32 seconds);  // the caption comes and goes; 0 ends it
void CtlBtnSetPlainText(FrameId frameId, const char16_t* text);
