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
constexpr u32 PLAT_ALT_GR = KMOD_RALT | KMOD_MODE;
// What it types while SDL's modifiers are held; 0 for what is no Latin letter or sign.
char16_t PlatKeyGetSign(void* xDisplay, const PlatKeyRow& row, u32 modifiers);

void PlatWindowTakeEvents();  // those that SDL has reported already become messages
void PlatImeOpen();  // with the display
// False when the key can't type anything.
bool PlatImeOnKey(bool isDown, bool isRepeated, u32 modifiers);
void PlatImeOnText(PlatWindow* window, const char* utf8, bool isSystemKey);
// In characters: where the cursor is or, with a length, the part that is being converted. Negative: not known.
void PlatImeOnEditing(PlatWindow* window, const char* utf8, i32 start, i32 length);

void PlatGamepadOnEvent(const SDL_Event& event);
void PlatGamepadsClose();
// The screen goes away at each logout. That is a request to end; Xlib would end the program within the call.
void PlatEndWithDisplay(void* xDisplay);
