/*
 * Runs a platform window for the graphics back end: calls from the back end change its mode,
 * place, title and cursor, and messages come back through Proc. There OnMessage turns some of them
 * into events for the callback, before the input layer and then the default handling get their
 * turn. ApplyMode stores the mode and style that FitRectToMonitor, Place and Show go by, so it
 * comes before them. All windows share one count of those not hidden, and the object deletes
 * itself when its window is destroyed.
 */
#include "Graphics/Window/Win32Window.h"

#include <algorithm>

#include "Base/Key.h"
#include "Base/Str.h"
#include "Event/OsInput.h"
#include "Event/OsInputWindow.h"
#include "Graphics/GrDevice.h"
#include "Image/ImgFormat.h"

namespace {

constexpr u32 CURSOR_SIDE = 32;
constexpr i32 MIN_VISIBLE = 32;  // pixels of a window that stay on the work area, so that it can be moved back

u32 s_liveWindows = 0;  // that aren't hidden; the last one ends the message loop

// The difference of two truth values: from hidden to windowed adds 1, the reverse takes 1 away,
// and from windowed to full screen changes nothing.
void CountWindow(u32 oldMode, u32 newMode) {
    s_liveWindows += (newMode != GR_MODE_HIDDEN) - (oldMode != GR_MODE_HIDDEN);
}

}  // namespace

Win32Window* Win32WindowCreate(const char* title, WindowEventProc proc, void* param) {
    Win32Window* window = new Win32Window;
    // Messages can arrive while PlatWindowCreate is still running, and Proc then uses the callback
    // and the mode, so these are set first.
    window->m_proc = proc;
    window->m_param = param;
    window->m_mode = GR_MODE_WINDOWED;
    char16_t wideTitle[256];
    OsStrToWide(wideTitle, title, arrsize(wideTitle));
    PlatWindow* handle = PlatWindowCreate(
        {.title = wideTitle, .className = "Halcyra_Dx_Window_Class", .proc = Win32Window::Proc, .owner = window});
    if (!handle) {
        delete window;
        return nullptr;
    }
    CountWindow(GR_MODE_HIDDEN, GR_MODE_WINDOWED);
    OsInputAttach(handle);
    PlatCursorSet(nullptr, {});
    const u32 dpi = PlatGetDpi();
    // Tells the input layer the starting DPI as if it had just changed, with one half of the value
    // for either axis: 96 becomes 0x00600060.
    OsInputWindowMessage(handle, PLAT_MSG_DPICHANGED, dpi << 16 | dpi, 0);
    return window;
}

// Doesn't free the object itself: OnDestroy does when the destroy message arrives, so the pointer
// is of no use after this call.
void Win32Window::Destroy() {
    ClearCursor();
    PlatWindowDestroy(m_handle);
}

u32 Win32Window::GetMonitor() const {
    return PlatDisplayGetIndex(m_handle) + 1;
}

bool Win32Window::IsMinimized() const {
    return PlatWindowIsMinimized(m_handle);
}

Rect4i Win32Window::GetClientArea() const {
    if (m_mode != GR_MODE_FULL_SCREEN) return PlatWindowGetRect(m_handle);
    if (m_fullscreenSize.x) return {0, 0, m_fullscreenSize.x, m_fullscreenSize.y};
    const Rect4i monitor = PlatDisplayGetRect(m_handle);
    return {0, 0, monitor.Width(), monitor.Height()};
}

// With a work area of 1920 x 1040 at 0, 0, a caption of 30 and a client area of 800 x 600, a
// window already placed may have x from -768 to 1888 and y from 30 to 1008. One that isn't placed
// yet must fit whole: x from 0 to 1120, y from 30 to 440.
Rect4i Win32Window::FitRectToMonitor(const Rect4i& client) const {
    const Rect4i work = PlatDisplayGetWorkRect(m_handle);
    if (m_style == WINDOW_STYLE_WORK_AREA) return work;
    if (m_style == WINDOW_STYLE_MONITOR) return PlatDisplayGetRect(m_handle);
    if (PlatWindowIsMaximized(m_handle)) return PlatWindowGetRect(m_handle);  // the window manager places it
    // The client area starts below the caption, which must stay within reach on the work area.
    const i32 top = work.top + PlatWindowGetCaptionHeight(m_handle);
    const i32 width = std::min(client.Width(), std::max(work.Width(), PlatDisplayGetWorkRect(nullptr).Width()));
    const i32 height = std::min(client.Height(), work.bottom - top);
    // A window that opens is seen whole: the display on which it was may be gone.
    const Coord2i visible =
        m_isPlaced ? Coord2i{MIN_VISIBLE, MIN_VISIBLE} : Coord2i{std::min(width, work.Width()), height};
    const i32 x = std::clamp(client.left, work.left + visible.x - width, work.right - visible.x);
    // The inner maximum keeps the upper bound from falling below the lower one on a low work area,
    // which std::clamp doesn't allow.
    const i32 y = std::clamp(client.top, top, std::max(top, work.bottom - visible.y));
    return {x, y, x + width, y + height};
}

void Win32Window::SetFullscreenSize(u32 width, u32 height) {
    m_fullscreenSize = {static_cast<i32>(width), static_cast<i32>(height)};
}

void Win32Window::ApplyMode(u32 mode, u32 style) {
    // Needs the old mode, so it comes before m_mode is overwritten.
    CountWindow(m_mode, mode);
    // While this is false, the next move message of a framed window puts it at m_place again
    // instead of reporting a move.
    if (mode != m_mode || style != m_style) m_isPlaced = false;  // a frame may come
    m_mode = mode;
    m_style = style;
    // Style and cursor are left alone here; Show is what takes the window off the screen.
    if (mode == GR_MODE_HIDDEN) return;
    const bool coversMonitor = mode == GR_MODE_FULL_SCREEN || style == WINDOW_STYLE_MONITOR;
    PlatWindowSetStyle(m_handle, coversMonitor                     ? PLAT_WINDOW_FULLSCREEN
                                 : style == WINDOW_STYLE_WORK_AREA ? PLAT_WINDOW_BORDERLESS
                                                                   : PLAT_WINDOW_FRAMED);
    PlatWindowConfineCursor(m_handle, mode == GR_MODE_FULL_SCREEN);
}

void Win32Window::Place(const Rect4i& client) {
    if (m_mode == GR_MODE_FULL_SCREEN) {
        // Nothing moves in full screen. OnMessage raises no event for PLAT_SIZE_MAXIMIZED, so the
        // size goes to the input layer and not to the callback.
        PlatWindowSend(m_handle, PLAT_MSG_SIZE, PLAT_SIZE_MAXIMIZED, PlatMakePoint(client.Width(), client.Height()));
        return;
    }
    // Kept for the first move message, which fits this rectangle once the frame is there.
    m_place = client;
    // A window that covers its display has its place already. A window manager may refuse a place: asking for
    // the one that it gave moves nothing, so that the two don't chase each other.
    if (m_style != WINDOW_STYLE_MONITOR && client != PlatWindowGetRect(m_handle)) PlatWindowSetRect(m_handle, client);
}

void Win32Window::SetTitle(const char* title) {
    char16_t wideTitle[256];
    OsStrToWide(wideTitle, title, arrsize(wideTitle));
    PlatWindowSetTitle(m_handle, wideTitle);
}

void Win32Window::Show() {
    // Must precede the showing, whose move message does the placing.
    if (!PlatWindowIsShown(m_handle)) m_isPlaced = false;
    PlatWindowShow(m_handle, m_mode != GR_MODE_HIDDEN);
}

void Win32Window::ClearCursor() {
    PlatCursorSet(nullptr, {});
}

void Win32Window::SetCursorImage(u32 format, const void* colors, const u8* alpha, const Coord2u& hotSpot) {
    if (format != GR_FORMAT_ARGB8888 && format != GR_FORMAT_RGB565) {
        ClearCursor();
        return;
    }
    u32 pixels[CURSOR_SIDE * CURSOR_SIDE];
    for (u32 i = 0; i < arrsize(pixels); ++i) {
        const u32 color = format == GR_FORMAT_ARGB8888
                              ? static_cast<const u32*>(colors)[i]
                              : ImgFmtConvertPixel(GR_FORMAT_ARGB8888, format, static_cast<const u16*>(colors)[i]);
        // The separate alpha replaces the top byte of the color: 0x00123456 with alpha 0xFF
        // becomes 0xFF123456.
        pixels[i] = (color & 0xFFFFFF) | u32{alpha[i]} << 24;
    }
    PlatCursorSet(pixels, {static_cast<i32>(hotSpot.x), static_cast<i32>(hotSpot.y)});
}

// ---- Messages ----

i64 Win32Window::Proc(PlatWindow* handle, u32 message, u64 wParam, i64 lParam) {
    Win32Window* window = static_cast<Win32Window*>(PlatWindowGetOwner(handle));
    // Handled before all else, since OnDestroy deletes the object and nothing below may touch it.
    if (message == PLAT_MSG_DESTROY) {
        window->OnDestroy();
        return 0;
    }
    // The only place where the handle is stored. Win32WindowCreate leaves it to the first message,
    // so that the callback can already use it during creation.
    window->m_handle = handle;
    window->OnMessage(message, wParam, lParam);
    // Closing is a wish, which the input layer hands to the program; the default handling would fulfil it.
    const bool isConsumed = window->m_mode != GR_MODE_HIDDEN && OsInputWindowMessage(handle, message, wParam, lParam);
    if (isConsumed || message == PLAT_MSG_CLOSE) return 0;
    return PlatWindowDefault(handle, message, wParam, lParam);
}

void Win32Window::OnMessage(u32 message, u64 wParam, i64 lParam) {
    switch (message) {
        case PLAT_MSG_CREATE:
            Notify(WINDOW_EVENT_CREATED);
            break;
        case PLAT_MSG_MOVE:
            // At first the window manager puts its frame where the window should be. Only now its size is known.
            if (!m_isPlaced && m_mode == GR_MODE_WINDOWED && m_style == WINDOW_STYLE_FRAMED) {
                // Fitted while m_isPlaced is still false, which asks FitRectToMonitor for a place
                // where the window is seen whole. This interim move isn't reported.
                PlatWindowSetRect(m_handle, FitRectToMonitor(m_place));
                m_isPlaced = true;
                break;
            }
            m_isPlaced = true;
            Notify(WINDOW_EVENT_MOVED, PlatPointX(lParam), PlatPointY(lParam));
            break;
        case PLAT_MSG_SIZE:
            if (wParam == PLAT_SIZE_RESTORED) Notify(WINDOW_EVENT_SIZED, PlatPointX(lParam), PlatPointY(lParam));
            break;
        case PLAT_MSG_DISPLAYCHANGE:
            Notify(WINDOW_EVENT_DISPLAY_CHANGED);
            break;
        case PLAT_MSG_CHAR:
            if (wParam == '\t') Notify(WINDOW_EVENT_TAB, OsKeyIsDown(KEY_SHIFT));
            break;
        case PLAT_MSG_SYSCHAR:
            Notify(WINDOW_EVENT_SYSTEM_CHAR, wParam & 0xFF);
            if (wParam != '\r') break;
            // Alt+Enter thus gives two events, the character and then the request. The mode stays
            // as it is until ApplyMode is called.
            Notify(m_mode == GR_MODE_WINDOWED ? WINDOW_EVENT_ENTER_FULL_SCREEN : WINDOW_EVENT_LEAVE_FULL_SCREEN);
            break;
    }
}

void Win32Window::OnDestroy() {
    // A window that ApplyMode has hidden was taken off the count there; doing it twice would wrap
    // the count below zero.
    if (m_mode != GR_MODE_HIDDEN) {
        CountWindow(m_mode, GR_MODE_HIDDEN);
        m_mode = GR_MODE_HIDDEN;
        if (!s_liveWindows) PlatWindowPostQuit();
    }
    OsInputDetach(m_handle);
    // The callback still gets a whole object, for the last time.
    Notify(WINDOW_EVENT_DESTROYED);
    delete this;
}
