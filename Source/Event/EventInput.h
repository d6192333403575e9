#pragma once
#include "Base/Coord.h"

// What input events carry. Positions are fractions of the window's client area, x from the left and y from
// the bottom edge; both are infinite while the pointer is locked.

constexpr u32 EVENT_MODIFIER_ALT = 0x1;
constexpr u32 EVENT_MODIFIER_CTRL = 0x2;
constexpr u32 EVENT_MODIFIER_SHIFT = 0x4;

constexpr u32 EVENT_MOUSE_DOUBLE_CLICK = 0x1;
// Set by the interface only:
constexpr u32 EVENT_MOUSE_GAMEPAD = 0x2;        // its gamepad moved the pointer
constexpr u32 EVENT_MOUSE_FURTHER_CLICK = 0x4;  // the press has followed a double click at once

constexpr u32 EVENT_MOUSE_NO_BUTTON = 5;

struct EventMouse {
    union {
        u32 button = EVENT_MOUSE_NO_BUTTON;  // 0 left, 1 middle, 2 right, 3 and 4 the extra buttons
        f32 wheel;                           // signed amount
    };
    u32 flags = 0;
    Coord2f point;        // of a locked pointer: its motion
    u32 buttonState = 0;  // down after the event; bit n = button n
    u32 modifiers = 0;
};

struct EventKey {
    u32 key = 0;     // of characters: a UTF-16 unit in the low half
    u32 repeat = 0;  // not 0 = repeated by itself
    u32 modifiers : 16 = 0;
    u32 sign : 16 = 0;  // of a press: the Latin letter or sign that it types on the user's keyboard
};

struct EventTouch {
    u32 touch = 0;  // 0 to 31
    Coord2f point;
    u32 value = 0;
    u32 touchState = 0;
};

struct EventPad {
    u32 pad = 0;
};

struct EventPadAxis {
    u32 pad = 0;
    u32 axis = 0;
    f32 x = 0, y = 0;
};

struct EventPadButton {
    u32 pad = 0;
    u32 button = 0;
};

// ---- Input methods ----
// The strings behind a header are UTF-16, each with its terminator, one after the other.

struct EventImeState {
    u32 reserved = 0;
    u32 state = 0;  // 0 closed, else indicator x 65536 + 1
    u32 language = 0;
};

struct EventImeSelection {
    u32 caret = 0;
    u32 start = 0;
    u32 end = 0;
};

struct EventImeCandidates {  // strings follow
    u32 vertical;
    u32 count;
    u32 firstLabel;
    i32 selection;  // or -1
    u32 pageStart;
    u32 pageSize;
    u32 stringCount;
    u32 stringBytes;
};

struct EventImeReading {  // strings follow
    u32 horizontal;
    u32 count;
    i32 errorIndex;  // or -1
    u32 stringBytes;
};

struct EventImeRun {
    u32 start;
    u32 end;
    u32 attribute;
};

struct EventImeComposition {  // the text and the runs follow
    u32 start;
    u32 end;
    u32 caret;
    u32 composing;
    u32 interimChar;
    u32 runCount;
    u32 textBytes;
    u32 runBytes;
    u32 dataBytes;  // of both
};
