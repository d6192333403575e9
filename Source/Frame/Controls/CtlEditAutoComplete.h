#pragma once
#include "Frame/Controls/CtlEdit.h"

// An edit that offers words: below it opens a list of those that begin with what was typed, and the first one is
// completed in the edit, with the completion selected. Up and Down walk through the list, a click takes a word.

u32 CtlEditAutoCompleteProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_EDIT_AUTO_STYLE_SHOW_ALL = 0x4000000;  // the list is open whenever the edit has the focus

constexpr i32 CHILD_CANDIDATE_LIST = 0;

enum ECtlEditAutoMsg : u32 {
    CTL_EDIT_AUTO_MSG_SET_WORDS = CTL_EDIT_MSG_EX,  // CtlEditAutoCompleteWords
    CTL_EDIT_AUTO_MSG_GET_STYLE,                    // to itself: out CtlEditAutoCompleteMetrics, preset; a skin answers
};

constexpr u32 CTL_EDIT_AUTO_NOTIFY_CHOSEN = CTL_EDIT_NOTIFY_TAB + 1;  // a word, with a click

struct CtlEditAutoCompleteWords {
    const char16_t* strings;  // one after the other
    u32 reserved;
    u32 chars;  // of all, with their terminators
};

struct CtlEditAutoCompleteMetrics {
    FrameMsgProc itemProc;  // as CtlTextSelectableProc
    FrameMsgProc listProc;  // as CtlViewProc
    f32 offsetX = 0;
    f32 extraWidth = 0;
    f32 offsetAbove = 0;
    f32 offsetBelow = 0;
    f32 maxHeight = 100;
};

// Coded texts, in place of the words so far. Upper and lower case don't tell words apart.
void CtlEditAutoCompleteSetWords(FrameId frameId, std::span<const char16_t> strings /* one after the other */);
