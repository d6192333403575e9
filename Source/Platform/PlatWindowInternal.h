#pragma once
#include <SDL.h>

#include "Platform/PlatIme.h"

// Shared by the window, input-method and gamepad files.

struct PlatKeyRow {
    SDL_Scancode sdl;
    u8 scanCode;  // set 1
    bool isExtended;
    u8 virtualKey;
};
const PlatKeyRow* PlatKeyFromSdl(SDL_Scancode scancode);  // null for a key that no table has

void PlatWindowTakeEvents();  // those that SDL has reported already become messages
void PlatWindowPostComposition(PlatWindow* window, PlatComposition composition);
void PlatImeOpen();  // with the display
void PlatImeOnKey(bool isDown, bool isRepeated, u32 modifiers);
void PlatImeOnText(PlatWindow* window, const char* utf8, bool isSystemKey);
// In characters: where the cursor is or, with a length, the part that is being converted. Negative: not known.
void PlatImeOnEditing(PlatWindow* window, const char* utf8, i32 start, i32 length);

void PlatGamepadOnEvent(const SDL_Event& event);
void PlatGamepadsClose();
// The screen goes away at each logout. That is a request to end; Xlib would end the program within the call.
void PlatEndWithDisplay(void* xDisplay);
