#pragma once
#include "Base/Types.h"

// Input methods for the game's own text controls (Platform/PlatIme.h). The control that is edited keeps a copy of its
// text here, through the OsInputIme calls of Event/OsInput.h. What the method composes is put into it, and the whole
// comes back as EVENT_IME_COMPOSITION; the method's list of candidates and its reading string come as events, too.
// Only the thread that owns the game window calls.

enum EImeLang : u32 {  // EventImeState::language
    IME_LANG_NONE,     // none of these; the method may be on all the same
    IME_LANG_KOR,
    IME_LANG_CHT,
    IME_LANG_CHS,
    IME_LANG_JPN,
};

// What the interface wants. Its commands come in order with those for the graphics device.
void ImeEnable();  // a text is edited
void ImeDisable();
void ImeCloseCandidates();
void ImeSelectCandidate(u32 candidate);
void ImeCancelComposition();
void ImeCompleteComposition();
