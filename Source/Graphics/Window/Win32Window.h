#pragma once
#include "Base/Coord.h"
#include "Platform/PlatWindow.h"

// The window that the graphics device draws into, named after the system it was first made for. The back end
// drives it and is told what happens to it; everything else goes to the input layer. It changes its mode only
// when the back end says so. One thread owns the window.
//
//   Win32Window* window = Win32WindowCreate("Title", OnWindowEvent, context);
//   window->ApplyMode(GR_MODE_WINDOWED, WINDOW_STYLE_FRAMED);
//   window->Place(window->FitRectToMonitor(rect));
//   window->Show();
//
// Rectangles are client areas in pixels of the screen, y downwards.

class Win32Window;

enum EWindowEvent : u32 {
    WINDOW_EVENT_CREATED,
    WINDOW_EVENT_DESTROYED,  // the object is gone right after it
    WINDOW_EVENT_MOVED,      // a, b: x, y
    WINDOW_EVENT_SIZED,      // a, b: width, height; not for minimising
    WINDOW_EVENT_DISPLAY_CHANGED,
    WINDOW_EVENT_ENTER_FULL_SCREEN,  // the user asks for it with Alt+Enter
    WINDOW_EVENT_LEAVE_FULL_SCREEN,
    WINDOW_EVENT_TAB,          // a: 1 while Shift is down
    WINDOW_EVENT_SYSTEM_CHAR,  // a: the character typed with Alt
};
struct WindowEvent {
    EWindowEvent kind;
    i32 a, b;
    Win32Window* window;
};
using WindowEventProc = void (*)(const WindowEvent& event, void* param);

enum EWindowStyle : u32 {  // the values of GR_METRIC_BORDERLESS
    WINDOW_STYLE_FRAMED = 0,
    WINDOW_STYLE_WORK_AREA = 1,  // without a frame, beside panels and docks
    WINDOW_STYLE_MONITOR = 2,    // without a frame, on the whole display
};

// Hidden at first. Null when the system gives no window. The title is text of the user's code page.
Win32Window* Win32WindowCreate(const char* title, WindowEventProc proc, void* param);

class Win32Window {
public:
    void Destroy();
    PlatWindow* GetHandle() const { return m_handle; }
    u32 GetMonitor() const;  // another number on another display
    bool IsMinimized() const;
    Rect4i GetClientArea() const;  // in full screen {0, 0, width, height}
    // Where a window of that client area may stand.
    Rect4i FitRectToMonitor(const Rect4i& client) const;
    void SetFullscreenSize(u32 width, u32 height);
    void ApplyMode(u32 mode, u32 style);  // EGrMode, EWindowStyle
    void Place(const Rect4i& client);     // in full screen only tells the size
    void SetTitle(const char* title);
    void Show();         // hides it in GR_MODE_HIDDEN
    void ClearCursor();  // no pointer over the window
    // 32 x 32 pixels in GR_FORMAT_ARGB8888 or GR_FORMAT_RGB565; opaque where the alpha is 128 or more. Another
    // format leaves no pointer.
    void SetCursorImage(u32 format, const void* colors, const u8* alpha, const Coord2u& hotSpot);

private:
    friend Win32Window* Win32WindowCreate(const char* title, WindowEventProc proc, void* param);
    static i64 Proc(PlatWindow* handle, u32 message, u64 wParam, i64 lParam);
    void OnMessage(u32 message, u64 wParam, i64 lParam);
    void OnDestroy();
    void Notify(EWindowEvent kind, i32 a = 0, i32 b = 0) { m_proc({kind, a, b, this}, m_param); }

    PlatWindow* m_handle = nullptr;
    WindowEventProc m_proc;
    void* m_param;
    u32 m_mode;
    u32 m_style = WINDOW_STYLE_FRAMED;
    Rect4i m_place;  // where the back end wants it
    bool m_isPlaced = true;
    Coord2i m_fullscreenSize;  // 0, 0: that of the display
};
