#pragma once
#include "Platform/PlatWindow.h"

// What the game window's procedure tells the input layer.

enum EOsInputMessage : u32 {  // the program's own messages
    OS_MSG_DRIVER_ERROR = PLAT_MSG_PRIVATE,
    OS_MSG_DEVICE_RESET,
};

void OsInputAttach(PlatWindow* window);
void OsInputDetach(PlatWindow* window);
// For every message. True when the procedure must not pass it on to the default handling.
bool OsInputWindowMessage(PlatWindow* window, u32 message, u64 wParam, i64 lParam);

// What a message of any window means, with positions in pixels of its client area; false for what isn't input.
struct OsInputEvent;
bool OsInputTranslate(PlatWindow* window, u32 message, u64 wParam, i64 lParam, OsInputEvent* event);
