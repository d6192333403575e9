#pragma once
#include "Base/Types.h"

// What a program can still do on the screen without windows of its own.

// Shows a text until the user has read it. Without a display it goes to the error output.
void PlatMessageShow(const char16_t* caption, const char16_t* text);

// Hides the windows of another process, which also frees a mouse that it holds.
void PlatWindowsHide(i32 process);
// Any thread: the windows of this program stand still until it ends, and none opens in front of what another process has
// to tell.
void PlatWindowsStop();
