#pragma once
#include "Frame/FrApi.h"

// A line of a list from which the player chooses: a text, with a number before it if wanted. The list selects it
// (CtlFrameListSelectProc does) when it asks for that. The create parameter is a coded text or nothing. A skin
// answers CTL_TEXT_SELECTABLE_MSG_DRAW_TEXT, _DRAW_NUMBER and _DRAW_BACKGROUND.

u32 CtlTextSelectableProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_TEXT_SELECTABLE_STYLE_ACTIVATE_ON_RELEASE = 0x2000;  // not on the press
constexpr u32 CTL_TEXT_SELECTABLE_STYLE_SINGLE_LINE = 0x4000;
constexpr u32 CTL_TEXT_SELECTABLE_STYLE_SELECT_ON_HOVER = 0x8000;

enum ECtlTextSelectableNotify : u32 {
    CTL_TEXT_SELECTABLE_NOTIFY_DESELECT = FRAME_NOTIFY_EX,  // can't be selected any longer
    CTL_TEXT_SELECTABLE_NOTIFY_SELECT,                      // wants to be selected
    CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE,                    // param FrameMsgMouse
    CTL_TEXT_SELECTABLE_NOTIFY_DECODED,                     // param: the tag
};

enum ECtlTextSelectableMsg : u32 {
    CTL_TEXT_SELECTABLE_MSG_DESELECT = FRAME_MSG_EX,  // from the list; raises nothing
    CTL_TEXT_SELECTABLE_MSG_SELECT,
    CTL_TEXT_SELECTABLE_MSG_GET_NUMBER,  // out CtlTextSelectableNumber
    CTL_TEXT_SELECTABLE_MSG_IS_SELECTABLE,
    CTL_TEXT_SELECTABLE_MSG_IS_SELECTED,
    CTL_TEXT_SELECTABLE_MSG_GET_TEXT,
    CTL_TEXT_SELECTABLE_MSG_SET_NUMBER,  // CtlTextSelectableNumber
    CTL_TEXT_SELECTABLE_MSG_SET_SELECTABLE,
    CTL_TEXT_SELECTABLE_MSG_SET_CODED_TEXT,
    CTL_TEXT_SELECTABLE_MSG_SET_TEXT,
    CTL_TEXT_SELECTABLE_MSG_DRAW_TEXT,        // to itself: FrameMsgText
    CTL_TEXT_SELECTABLE_MSG_DRAW_NUMBER,      // to itself: FrameMsgText
    CTL_TEXT_SELECTABLE_MSG_DRAW_BACKGROUND,  // to itself: FrameMsgDraw
};

struct CtlTextSelectableNumber {
    i32 number = -1;  // none
    f32 width = 0;    // of its column
    bool operator==(const CtlTextSelectableNumber&) const = default;
};

bool CtlTextSelectableIsSelectable(FrameId frameId);
bool CtlTextSelectableIsSelected(FrameId frameId);
void CtlTextSelectableGetText(FrameId frameId, TArray<char16_t>* text);  // as it is shown
void CtlTextSelectableSetNumber(FrameId frameId, i32 number, f32 width);
void CtlTextSelectableSetSelectable(FrameId frameId, bool selectable);
void CtlTextSelectableSetText(FrameId frameId, const char16_t* text);  // or null

// -1, 0 or 1. Numbers inside of the texts count by their value: "item2" comes before "item10".
i32 CtlTextSelectableCompareText(const char16_t* text1, const char16_t* text2);
i32 CtlTextSelectableCompare(FrameId frameId1, FrameId frameId2);  // by what they show
