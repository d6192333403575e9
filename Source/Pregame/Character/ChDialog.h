#pragma once
#include "Ui/Core/UiRoom.h"

// What the dialogs about the names of characters have in common.

// A field in which the player confirms a character by typing its name; it takes the focus.
FrameId ChDialogAddNameEdit(FrameId frameId, i32 childCode);
bool ChDialogIsNameTyped(FrameId editId, const char16_t* name);  // in any case, with any blanks

void ChDialogPlaceButtons(CUiRoom& room, i32 first, i32 second, f32 minWidth, f32 gap);  // side by side in the middle
