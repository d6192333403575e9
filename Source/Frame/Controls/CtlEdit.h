#pragma once
#include "Frame/FrApi.h"

// A text that the player edits: one line, or with CTL_EDIT_STYLE_MULTILINE many that wrap and scroll. Whatever is
// typed, pasted, composed by an input method or set passes the rules of the styles and the length limit. All of its
// look is drawn as stock parts, so a skin draws what it wants in answer to FRAME_MSG_DRAW_PART.
//
//   const FrameId nameId = FrameCreate(id, CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_MULTIWORD, CHILD_NAME, CtlEditProc);
//   CtlEditSetMaxChars(nameId, 20);  // 19 and the terminator

u32 CtlEditProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_EDIT_STYLE_ALPHA = 0x2000;      // letters; without this and NUMERIC everything is accepted
constexpr u32 CTL_EDIT_STYLE_LOWERCASE = 0x4000;  // with UPPERCASE: words begin with a capital
constexpr u32 CTL_EDIT_STYLE_UPPERCASE = 0x8000;
constexpr u32 CTL_EDIT_STYLE_NO_PASTE = 0x10000;
constexpr u32 CTL_EDIT_STYLE_ENABLE_IME = 0x20000;  // input methods work here; not with PASSWORD
constexpr u32 CTL_EDIT_STYLE_NO_SCROLLBAR = 0x40000;
constexpr u32 CTL_EDIT_STYLE_MULTILINE = 0x80000;
constexpr u32 CTL_EDIT_STYLE_MULTIWORD = 0x100000;  // single spaces between words; needs ALPHA or NUMERIC
constexpr u32 CTL_EDIT_STYLE_NO_NEWLINE = 0x200000;
constexpr u32 CTL_EDIT_STYLE_NO_WHITESPACE = 0x400000;
constexpr u32 CTL_EDIT_STYLE_NUMERIC = 0x800000;  // digits
constexpr u32 CTL_EDIT_STYLE_PASSWORD = 0x1000000;
constexpr u32 CTL_EDIT_STYLE_KEEP_SELECTION = 0x2000000;  // when the focus comes and goes

constexpr u32 CTL_EDIT_NOTIFY_CHANGED = 7;  // by the player, not by CtlEditSetText
constexpr u32 CTL_EDIT_NOTIFY_FOCUS = 8;
constexpr u32 CTL_EDIT_NOTIFY_BLUR = 9;
constexpr u32 CTL_EDIT_NOTIFY_ENTER = 10;
constexpr u32 CTL_EDIT_NOTIFY_ESCAPE = 11;
constexpr u32 CTL_EDIT_NOTIFY_TAB = 12;

enum ECtlEditChild : i32 {
    CTL_EDIT_CHILD_SCROLL,  // of the edit with many lines
    CTL_EDIT_CHILD_CANDIDATES,
    CTL_EDIT_CHILD_READING,
    CTL_EDIT_CHILD_CAPS_HINT,
};

enum ECtlEditPart : u32 {
    CTL_EDIT_PART_BACKGROUND = 0,
    CTL_EDIT_PART_CARET = 1,
    CTL_EDIT_PART_HIGHLIGHT = 2,   // + the characters' value
    CTL_EDIT_PART_CLAUSE = 5,      // + the attribute of what is being composed
    CTL_EDIT_PART_INDICATOR = 12,  // of the input method
    CTL_EDIT_PART_SELECTION = 13,
};

enum ECtlEditMsg : u32 {
    CTL_EDIT_MSG_IS_READ_ONLY = FRAME_MSG_EX,
    CTL_EDIT_MSG_GET_TEXT,
    CTL_EDIT_MSG_GET_TEXT_LENGTH,
    CTL_EDIT_MSG_SET_HIGHLIGHTS,
    CTL_EDIT_MSG_SET_MAX_CHARS,
    CTL_EDIT_MSG_SET_READ_ONLY,
    CTL_EDIT_MSG_SET_HINT_TEXT,
    CTL_EDIT_MSG_SET_SELECTION,
    CTL_EDIT_MSG_SET_TEXT,
    // Sent by the edit to its own classes; a skin answers.
    CTL_EDIT_MSG_ADD_TEXT,         // FrameMsgText: draw the text
    CTL_EDIT_MSG_GET_CAPS_HINT,    // out CtlEditCapsHint
    CTL_EDIT_MSG_GET_CHILD_PROCS,  // out CtlEditChildProcs
    CTL_EDIT_MSG_GET_SELECTION,    // out CtlEditRange
    CTL_EDIT_MSG_EX,               // the first number of derived classes
};

struct CtlEditRange {  // of characters
    u32 min = 0, max = 0;
};
struct CtlEditCapsHint {  // warns in a password edit that Caps Lock is on; without a text there is none
    const char16_t* codedText = nullptr;
    FrameMsgProc proc = nullptr;  // added to the CtlTextProc that shows it
};
struct CtlEditChildProcs {  // preset to the stock controls
    FrameMsgProc candidateProc;
    FrameMsgProc readingProc;
    FrameMsgProc scrollProc;
};

// All lengths that are sizes of buffers count the terminator.
bool CtlEditIsReadOnly(FrameId frameId);
CtlEditRange CtlEditGetSelection(FrameId frameId);  // empty at the cursor while nothing is selected
void CtlEditGetText(FrameId frameId, u32 maxChars, char16_t* text);
u32 CtlEditGetTextLength(FrameId frameId);
void CtlEditSetHighlights(FrameId frameId, std::span<const u32> values);  // one per character, 0 = plain
void CtlEditSetMaxChars(FrameId frameId, u32 charCount);
void CtlEditSetReadOnly(FrameId frameId, bool readOnly);
void CtlEditSetHintText(FrameId frameId, const char16_t* codedText);  // shown while the edit is empty; or null
void CtlEditSetSelection(FrameId frameId, u32 cursorIndex, u32 selectionTermIndex);
void CtlEditSetText(FrameId frameId, const char16_t* text);

void CtlEditEnableOsk(bool enable);  // the system's keyboard on the screen, for all edits
