#pragma once
#include "Event/OsInput.h"
#include "Platform/PlatTextService.h"

// Shared by the two ways in which an input method reaches the game: messages of the window (Ime.cpp), and a framework
// that edits the text itself (Ctf*.cpp).

// The text of the control that is edited, with what is composed in it.
struct ImeText {
    std::u16string text;
    u32 start = 0, end = 0;  // of the composition; without one of the selection
    u32 caret = 0;
    bool isComposing = false;
    bool isInterim = false;
    std::vector<PlatClause> clauses;
};

u32 ImeLangFromLanguage(u32 language);  // of OsLocaleGetLanguage

// Events for the game, in order with the other input.
void ImePostState(bool isOpen, u32 imeLanguage);
void ImePostComposition(const ImeText& text);
void ImePostReading(std::u16string_view text, bool isHorizontal, i32 errorIndex);
void ImePostCandidates(EOsInput type, const PlatCandidates& candidates);

// ---- The game window ----
void ImeAttachWindow(PlatWindow* window);
void ImeDestroy();
bool ImeFilterWindowMessage(u32 message, u64 wParam, i64 lParam);  // true when nobody else needs it

// ---- Text service ----
bool CtfCreate(PlatWindow* window);  // false when there is none
void CtfDestroy();
bool CtfOnKey(bool isDown, u32 virtualKey);  // true when the method keeps it
void CtfEnable(bool isEnabled);
void CtfCloseCandidates();
void CtfSelectCandidate(u32 candidate);
void CtfEndComposition();
void CtfSetText(std::u16string_view text);
void CtfSetSelection(u32 caret, u32 start, u32 end);
void CtfSetCaretRect(const Rect4i& rect);
