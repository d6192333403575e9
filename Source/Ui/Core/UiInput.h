#pragma once
#include "Frame/FrApi.h"

// How a command is triggered: its key, and icons of keys and gamepad buttons for buttons and hints.

u32 UiInputGetKey(u32 command);                         // the first that is bound to it, 0 none
void UiInputShowHotkey(FrameId windowId, u32 command);  // that key's name in the title bar

enum EUiInputIcon : u32 {
    UI_INPUT_ICON_NONE = 0,
    UI_INPUT_ICON_KEY = 1,
    UI_INPUT_ICON_GAMEPAD = 2,
};
struct UiInputIcon {
    u32 kind = UI_INPUT_ICON_NONE;
    HFrameImageList images;  // the caller keeps no reference beyond the interface's end
    u32 index = 0;
    u32 key = 0;                  // also when it has no icon
    FrameGamepadBinding binding;  // of a gamepad button
};
// Of the gamepad while the player uses one, else of the first key that is bound to the command.
UiInputIcon UiInputGetCommandIcon(u32 command);
UiInputIcon UiInputGetGamepadButtonIcon(u32 button);
void UiInputAddIcon(FrameId frameId, const Rect4f& rect, const UiInputIcon& icon, u32 layer);  // if it has one
void UiInputReleaseIcons();
