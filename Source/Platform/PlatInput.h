#pragma once
#include "Base/Types.h"

// The keyboard as it is at this moment, and gamepads.

// Asks the display over a connection of its own, so it works from any thread, without a window and while
// the program hangs. False without a display.
bool PlatKeyIsDown(u32 virtualKey);
bool PlatKeyIsToggled(u32 virtualKey);  // Caps Lock and its like

u32 PlatKeyFromScan(u32 scanCode);  // the virtual key at that place of a US keyboard; 0 for none
// What the user's layout has at the place of the US key; letters as capitals.
char16_t PlatKeyGetChar(u32 virtualKey, bool isExtended);

struct PlatGamepad {
    i16 leftX, leftY, rightX, rightY;  // y upwards
    u8 leftTrigger, rightTrigger;
    u32 buttons;  // bit n: EPlatPad
};
enum EPlatPad : u32 {
    PLAT_PAD_A,
    PLAT_PAD_B,
    PLAT_PAD_X,
    PLAT_PAD_Y,
    PLAT_PAD_START,
    PLAT_PAD_BACK,
    PLAT_PAD_LEFT_SHOULDER,
    PLAT_PAD_RIGHT_SHOULDER,
    PLAT_PAD_LEFT_STICK,
    PLAT_PAD_RIGHT_STICK,
    PLAT_PAD_DOWN,
    PLAT_PAD_LEFT,
    PLAT_PAD_UP,
    PLAT_PAD_RIGHT,
};
constexpr u32 PLAT_GAMEPADS = 4;
// The four places are kept: a pad that comes back finds its own. Only the thread that owns the windows.
bool PlatGamepadRead(u32 index, PlatGamepad* pad);
