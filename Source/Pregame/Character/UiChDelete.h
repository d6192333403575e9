#pragma once
#include "Ui/Core/UiScreens.h"

// Asks the player to type the name of the character that is to be deleted (UI_SCREEN_CHAR_DELETE).

u32 UiChDeleteProc(const FrameHdr* hdr, const void* msg, void* out);
