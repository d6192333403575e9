#pragma once
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlLayout.h"

// What the dialogs about the names of characters have in common.

constexpr u32 CH_DIALOG_STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;  // of their children

// A field in which the player confirms a character by typing its name; it takes the focus.
FrameId ChDialogAddNameEdit(FrameId frameId, i32 childCode);
bool ChDialogIsNameTyped(FrameId editId, const char16_t* name);  // in any case, with any blanks

void ChDialogAddButtons(Ui::CLayout& layout, i32 first, i32 second, f32 minWidth, f32 gap);  // side by side
