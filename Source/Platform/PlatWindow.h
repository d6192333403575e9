#pragma once
#include "Base/Coord.h"

// Windows, and the messages that tell what happens to them and what the user does. A window has a procedure
// that gets every message; PlatWindowPump hands them out one by one. Tests send the same messages with
// PlatWindowSend, so nothing above this layer needs a display.
//
// One thread at a time owns the windows: the first window on a thread opens the display, the last closes it.
// Without a display windows exist in memory only. Rectangles are client rectangles in pixels, y downwards;
// the frame around them belongs to the window manager.

struct PlatWindow;

// lParam carries positions and sizes as two signed 16-bit halves, x in the low one.
enum EPlatMsg : u32 {
    PLAT_MSG_NULL,
    PLAT_MSG_CREATE,
    PLAT_MSG_DESTROY,
    PLAT_MSG_MOVE,         // position
    PLAT_MSG_SIZE,         // wParam EPlatSize; size
    PLAT_MSG_ACTIVATEAPP,  // wParam 1 or 0
    PLAT_MSG_ACTIVATE,
    PLAT_MSG_SETFOCUS,
    PLAT_MSG_KILLFOCUS,
    PLAT_MSG_PAINT,
    PLAT_MSG_CLOSE,  // the user wants it closed
    PLAT_MSG_QUIT,   // to nobody's window: no more messages
    PLAT_MSG_TIMER,
    PLAT_MSG_DISPLAYCHANGE,  // size of the screen. Not sent here: the window manager keeps windows on it
    PLAT_MSG_DPICHANGED,     // wParam: DPI in both halves
    PLAT_MSG_DEVICECHANGE,   // wParam 1 arrived, 0 gone
    PLAT_MSG_KEYDOWN,        // wParam virtual key; lParam EPlatKey
    PLAT_MSG_KEYUP,
    PLAT_MSG_CHAR,        // wParam UTF-16 unit; lParam EPlatKey
    PLAT_MSG_SYSKEYDOWN,  // the same while Alt is held alone
    PLAT_MSG_SYSKEYUP,
    PLAT_MSG_SYSCHAR,
    PLAT_MSG_MOUSEMOVE,   // position, of all mouse messages but the wheel in the client area
    PLAT_MSG_MOUSEDELTA,  // motion of a captured pointer
    PLAT_MSG_MOUSEDOWN,   // wParam: button 0 left, 1 middle, 2 right, 3 and 4 the extra ones
    PLAT_MSG_MOUSEDOUBLE,
    PLAT_MSG_MOUSEUP,
    PLAT_MSG_MOUSEWHEEL,  // wParam: signed amount, 120 a step; position on the screen
    PLAT_MSG_MOUSELEAVE,
    PLAT_MSG_CAPTURECHANGED,  // the buttons are somebody else's now
    PLAT_MSG_TOUCHDOWN,       // wParam: finger 0 to 31
    PLAT_MSG_TOUCHMOVE,
    PLAT_MSG_TOUCHUP,
    PLAT_MSG_IME_CHAR,         // as CHAR, of a character that no single key typed
    PLAT_MSG_IME_COMPOSITION,  // lParam: a PlatComposition, valid during the call
    PLAT_MSG_IME_ENDCOMPOSITION,
    PLAT_MSG_PRIVATE = 0x8000,  // from here on messages of the program's own
};

enum EPlatSize : u32 { PLAT_SIZE_RESTORED, PLAT_SIZE_MINIMIZED, PLAT_SIZE_MAXIMIZED };

enum EPlatKey : u32 {
    PLAT_KEY_SCAN_SHIFT = 16,  // 8 bits: the place of the key, as a scan code of set 1
    PLAT_KEY_EXTENDED = 1u << 24,
    PLAT_KEY_REPEAT = 1u << 30,  // was down before; set for every release
    PLAT_KEY_SIGN_SHIFT = 32,    // 16 bits: the Latin letter or sign that a press types, or 0
};

constexpr i64 PlatMakePoint(i32 x, i32 y) {
    return static_cast<i64>(static_cast<u32>(y) << 16 | (static_cast<u32>(x) & 0xFFFF));
}
constexpr i32 PlatPointX(i64 lParam) {
    return static_cast<i16>(lParam);
}
constexpr i32 PlatPointY(i64 lParam) {
    return static_cast<i16>(lParam >> 16);
}

using PlatWindowProc = i64 (*)(PlatWindow* window, u32 message, u64 wParam, i64 lParam);

// ---- Life ----
// Hidden at first. Null when there is no display and `needsDisplay` is set. The class is how other programs find the
// window.
struct PlatWindowParams {
    const char16_t* title = u"";
    const char* className = "Halcyra";
    Rect4i client = {};  // where; empty: the whole work area
    bool isDialog = false;  // of a fixed size, before the other windows, which hear no input until it is gone
    bool needsDisplay = false;
    PlatWindowProc proc = nullptr;
    void* owner = nullptr;
};
PlatWindow* PlatWindowCreate(const PlatWindowParams& params);
void PlatWindowDestroy(PlatWindow* window);           // sends DESTROY first
void PlatWindowSetIcon(const u32* pixels, u32 size);  // of all later windows: 0xAARRGGBB, as many rows as columns
void* PlatWindowGetOwner(PlatWindow* window);
bool PlatWindowExists();  // any, on any thread

// ---- Messages ----
// Handles one message; false when none is waiting (or, with `wait`, when there is no window). `quit` tells
// that PLAT_MSG_QUIT came.
bool PlatWindowPump(bool wait, bool* quit);
bool PlatWindowComposesNext();  // the next message is a PLAT_MSG_IME_COMPOSITION
i64 PlatWindowSend(PlatWindow* window, u32 message, u64 wParam, i64 lParam);  // calls the procedure at once
void PlatWindowPost(PlatWindow* window, u32 message, u64 wParam, i64 lParam);
void PlatWindowPostQuit();
void PlatWindowTakeBackQuit();  // for windows that come after the one with which everything should have ended
i64 PlatWindowDefault(PlatWindow* window, u32 message, u64 wParam, i64 lParam);  // CLOSE destroys the window
void PlatWindowSetTimer(PlatWindow* window, u32 periodMs);                       // one timer a window; 0 stops it

// ---- Looks ----
enum EPlatWindowStyle : u32 { PLAT_WINDOW_FRAMED, PLAT_WINDOW_BORDERLESS, PLAT_WINDOW_FULLSCREEN };
void PlatWindowShow(PlatWindow* window, bool isShown);
bool PlatWindowIsShown(PlatWindow* window);
void PlatWindowSetTitle(PlatWindow* window, const char16_t* title);
void PlatWindowSetStyle(PlatWindow* window, EPlatWindowStyle style);  // FULLSCREEN covers its display
void PlatWindowSetRect(PlatWindow* window, const Rect4i& client);
Rect4i PlatWindowGetRect(PlatWindow* window);
i32 PlatWindowGetCaptionHeight(PlatWindow* window);  // of the frame above the client area; 0 until it has one
void PlatWindowMinimize(PlatWindow* window);
void PlatWindowRestore(PlatWindow* window);
bool PlatWindowIsMinimized(PlatWindow* window);
bool PlatWindowIsMaximized(PlatWindow* window);
bool PlatWindowHasFocus(PlatWindow* window);

// ---- Displays ----
// Of the window's display; without a window of the first.
Rect4i PlatDisplayGetRect(PlatWindow* window);
Rect4i PlatDisplayGetWorkRect(PlatWindow* window);  // without panels and docks
void PlatDisplaySetOffscreenSize(Coord2i size);     // of what stands in for a display that isn't there
u32 PlatDisplayGetIndex(PlatWindow* window);        // counts from 0
u32 PlatDisplayGetRefreshRate(PlatWindow* window);
u32 PlatGetDpi();  // 96 when unknown; never changes while the program runs

// ---- Drawing without a graphics device ----
// Shows a picture of the client area's size: 3 bytes a pixel, blue first, rows from the top.
void PlatWindowDrawImage(PlatWindow* window, const u8* pixels, u32 width, u32 height, u32 rowBytes);
void PlatWindowInvalidate(PlatWindow* window);  // posts PAINT, once

// ---- Pointer ----
// 32 x 32 pixels 0xAARRGGBB; from an alpha of 128 on a pixel is opaque. Null hides the pointer.
void PlatCursorSet(const u32* pixels, Coord2i hotSpot);
// Hides the pointer and holds it in place; its motion arrives as MOUSEDELTA. It comes back where it was.
bool PlatCursorCapture(PlatWindow* window);
void PlatCursorRelease();
void PlatWindowConfineCursor(PlatWindow* window, bool isConfined);  // to the window, while it has the focus
Coord2i PlatWindowFromScreen(PlatWindow* window, Coord2i point);

// ---- For the graphics device ----
struct PlatNativeWindow {
    void* display = nullptr;  // of the X server; null without one
    u64 window = 0;
};
PlatNativeWindow PlatWindowGetNative(PlatWindow* window);
bool PlatDisplayIsLost();  // or a window of it; the program has been asked to end
