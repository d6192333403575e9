#pragma once
#include "Frame/FrApi.h"

// A text that can be clicked like a link. The create parameter is a coded text or nothing.

u32 CtlTextBtnProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_TEXTBTN_STYLE_CLICK_ON_PRESS = 0x2000;  // not on the release
constexpr u32 CTL_TEXTBTN_STYLE_TINT = 0x4000;            // can be tinted

enum ECtlTextBtnNotify : u32 {
    CTL_TEXTBTN_NOTIFY_CLICK = FRAME_NOTIFY_EX,  // data bit 0: double click
    CTL_TEXTBTN_NOTIFY_HOVER,                    // param 1 or 0
    CTL_TEXTBTN_NOTIFY_TEXT,                     // decoded; param: the tag
};

enum ECtlTextBtnMsg : u32 {
    CTL_TEXTBTN_MSG_CLICK = FRAME_MSG_EX,
    CTL_TEXTBTN_MSG_GET_COLOR,
    CTL_TEXTBTN_MSG_GET_HOVER_COLOR,
    CTL_TEXTBTN_MSG_GET_TEXT,  // CtlTextBtnBuffer
    CTL_TEXTBTN_MSG_GET_TEXT_LENGTH,
    CTL_TEXTBTN_MSG_SET_COLOR,
    CTL_TEXTBTN_MSG_SET_TEXT_FLAGS,
    CTL_TEXTBTN_MSG_SET_HOVER_COLOR,
    CTL_TEXTBTN_MSG_SET_TINT,
    CTL_TEXTBTN_MSG_SET_TEXT,
    CTL_TEXTBTN_MSG_SET_PLAIN_TEXT,  // CtlTextBtnText
};

struct CtlTextBtnBuffer {
    char16_t* text;
    u32 maxChars;  // with the terminator
};

struct CtlTextBtnText {
    const char16_t* text;
    u32 maxChars;
};

void CtlTextBtnClick(FrameId frameId);
GrColor CtlTextBtnGetColor(FrameId frameId);
GrColor CtlTextBtnGetHoverColor(FrameId frameId);
void CtlTextBtnGetText(FrameId frameId, char16_t* text, u32 maxChars);  // as it is shown
u32 CtlTextBtnGetTextLength(FrameId frameId);
void CtlTextBtnSetColor(FrameId frameId, const GrColor* color);
void CtlTextBtnSetTextFlags(FrameId frameId, u32 textFlags);  // EGrTextFlag; underlined at first
void CtlTextBtnSetHoverColor(FrameId frameId, const GrColor* color);
void CtlTextBtnSetTint(FrameId frameId, const GrColor* color);  // only with CTL_TEXTBTN_STYLE_TINT
void CtlTextBtnSetText(FrameId frameId, const char16_t* codedText);
void CtlTextBtnSetPlainText(FrameId frameId, const char16_t* text, u32 maxChars);
