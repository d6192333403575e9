#pragma once
#include "Ui/Core/UiScreens.h"

// The screen on which the player chooses a character to play, makes new ones and deletes or renames old ones. What it
// tells the scene around it, and what that may ask of it, stands in Ui/Core/UiScreens.h.

u32 UiChSelectProc(const FrameHdr* hdr, const void* msg, void* out);
