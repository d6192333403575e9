#pragma once
#include "Frame/FrApi.h"

// One text in one colour, coded or plain. The create parameter is a coded text or nothing. The mouse passes
// through it until it is given mouse flags.

u32 CtlTextProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTLTEXT_STYLE_CENTER = 0x4000;
constexpr u32 CTLTEXT_STYLE_RIGHT = 0x8000;
constexpr u32 CTLTEXT_STYLE_BOTTOM = 0x10000;
constexpr u32 CTLTEXT_STYLE_VCENTER = 0x20000;
constexpr u32 CTLTEXT_STYLE_SINGLE_LINE = 0x80000;
constexpr u32 CTLTEXT_STYLE_MODEL = 0x100000;  // can be tinted without being laid out again

constexpr u32 CTL_TEXT_NOTIFY_DECODED = 7;  // param: the tag

enum ECtlTextMsg : u32 {
    CTL_TEXT_MSG_GET_CODED_TEXT = FRAME_MSG_EX,
    CTL_TEXT_MSG_GET_COLOR,
    CTL_TEXT_MSG_GET_TEXT,
    CTL_TEXT_MSG_SET_MODEL_COLOR,
    CTL_TEXT_MSG_SET_COLOR,
    CTL_TEXT_MSG_SET_FLAGS,
    CTL_TEXT_MSG_SET_CODED_TEXT,
    CTL_TEXT_MSG_SET_TEXT,
};

void CtlTextGetCodedText(FrameId frameId, TArray<char16_t>* codedText);  // as it was given, coded or plain
GrColor CtlTextGetColor(FrameId frameId);
void CtlTextGetText(FrameId frameId, TArray<char16_t>* decodedText);  // as it is shown; empty until it is decoded
void CtlTextSetModelColor(FrameId frameId, const GrColor* color);     // tint, only with CTLTEXT_STYLE_MODEL
void CtlTextSetColor(FrameId frameId, const GrColor* color);          // alpha 0: the text style's
void CtlTextSetFlags(FrameId frameId, u32 textFlags);                 // EGrTextFlag
void CtlTextSetCodedText(FrameId frameId, const char16_t* codedText);
void CtlTextSetText(FrameId frameId, const char16_t* text);
