#include "Platform/PlatWindow.h"

#include <SDL_syswm.h>
#include <X11/Xresource.h>
#include <X11/Xutil.h>
#include <errno.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "Platform/PlatBase.h"
#include "Platform/PlatMessage.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindowInternal.h"

struct PlatWindow {
    SDL_Window* sdl;
    PlatWindowProc proc;
    void* owner;
    bool isDialog;
    EPlatWindowStyle style = PLAT_WINDOW_FRAMED;
    bool isPaintPosted = false;
    u32 timerPeriod = 0;
    u32 timerDue = 0;
};

namespace {

struct Message {
    PlatWindow* window;  // null: for the pump itself
    u32 message;
    u64 wParam;
    i64 lParam;
    std::unique_ptr<PlatComposition> composition = nullptr;
};

// Everything here belongs to the thread that owns the windows.
std::vector<PlatWindow*> s_windows;
std::deque<Message> s_messages;
u32 s_buttons = 0;  // that are down
struct Press {
    u32 button = 0, atMs = 0;  // 0: the next one can't be its second half
    Coord2i point;
} s_press;
u32 s_pressedAtMs = 0;  // the latest, by the clock of the display
PlatWindow* s_captured = nullptr;
Coord2i s_pointer;  // where it was seen last: there a held one stays, though the hidden one goes on with the hand
SDL_Cursor* s_cursor = nullptr;
std::vector<SDL_FingerID> s_fingers;  // by their number
std::atomic<u32> s_windowCount{0};
std::mutex s_windowsLock;                  // held while s_windows changes, and where another thread looks at it
std::atomic<bool> s_isDisplayLost{false};  // SDL would wait for its answers for ever
std::atomic<bool> s_isStopped{false};
std::vector<u32> s_icon;             // a square
Coord2i s_offscreenSize{1024, 768};  // of the display that stands in for a missing one

// So would the libraries, when the program has come to its end. Registered first, this runs last.
[[maybe_unused]] const int s_onExit = on_exit(
    [](int status, void*) {
        if (s_isDisplayLost) _exit(status);
    },
    nullptr);

void WaitIfStopped() {
    while (s_isStopped)
        PlatSleep(1000);
}

void OnDisplayLost() {
    constexpr u32 SECONDS = 20;  // to end; SDL may be waiting already
    if (s_isDisplayLost.exchange(true)) return;
    alarm(SECONDS);
    kill(getpid(), SIGTERM);
}

// Another program has taken a window away, if it is one of these.
void OnWindowGone(u64 xWindow) {
    std::lock_guard lock(s_windowsLock);
    for (PlatWindow* window : s_windows)
        if (PlatWindowGetNative(window).window == xWindow) OnDisplayLost();
}

// On any thread. By default a refused request ends the program on the spot.
int OnRefused(Display* display, XErrorEvent* error) {
    char text[128];
    XGetErrorText(display, error->error_code, text, sizeof text);
    std::fprintf(stderr, "The display refused request %u: %s\n", error->request_code, text);
    if (error->error_code == BadWindow || error->error_code == BadDrawable) OnWindowGone(error->resourceid);
    return 0;
}

bool OpenDisplay() {
    if (SDL_WasInit(SDL_INIT_VIDEO)) return true;
    XSetErrorHandler(OnRefused);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,offscreen", SDL_HINT_OVERRIDE);  // also of the environment
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");  // an OpenGL of its own would get in the way of ours
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_AUTO_CAPTURE, "0");
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO)) return false;
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);  // only there is the end of a window told
    PlatImeOpen();
    return true;
}

void CloseDisplay() {
    PlatGamepadsClose();
    if (s_cursor) SDL_FreeCursor(std::exchange(s_cursor, nullptr));
    s_messages.clear();
    s_fingers.clear();
    s_buttons = 0;
    s_press = {};
    if (!s_isDisplayLost) SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool HasDisplay() {
    const char* driver = SDL_GetCurrentVideoDriver();
    return driver && std::strcmp(driver, "offscreen");
}

bool IsAlive(const PlatWindow* window) {
    for (const PlatWindow* other : s_windows)
        if (other == window) return true;
    return false;
}

PlatWindow* FindWindow(u32 sdlId) {
    for (PlatWindow* window : s_windows)
        if (SDL_GetWindowID(window->sdl) == sdlId) return window;
    return nullptr;
}

// The window that hears of keys and the mouse. Below a dialog none does, but for what ends there: it may have begun
// before.
PlatWindow* FindListener(u32 sdlId, bool isRelease = false) {
    PlatWindow* const window = FindWindow(sdlId);
    const bool isBelow = window && window != s_windows.back() && s_windows.back()->isDialog;
    return isBelow && !isRelease ? nullptr : window;
}

// ---- SDL's events become messages ----

void OnFocus(PlatWindow* window, bool hasIt) {
    if (hasIt) {
        PlatWindowPost(window, PLAT_MSG_ACTIVATEAPP, 1, 0);
        PlatWindowPost(window, PLAT_MSG_ACTIVATE, 1, 0);
        PlatWindowPost(window, PLAT_MSG_SETFOCUS, 0, 0);
        return;
    }
    PlatWindowPost(window, PLAT_MSG_ACTIVATE, 0, 0);
    PlatWindowPost(window, PLAT_MSG_ACTIVATEAPP, 0, 0);
    PlatWindowPost(window, PLAT_MSG_KILLFOCUS, 0, 0);
    if (std::exchange(s_buttons, 0)) PlatWindowPost(window, PLAT_MSG_CAPTURECHANGED, 0, 0);
}

void OnWindowEvent(PlatWindow* window, const SDL_WindowEvent& event) {
    switch (event.event) {
        case SDL_WINDOWEVENT_FOCUS_GAINED:
        case SDL_WINDOWEVENT_FOCUS_LOST:
            OnFocus(window, event.event == SDL_WINDOWEVENT_FOCUS_GAINED);
            break;
        case SDL_WINDOWEVENT_MOVED:
            PlatWindowPost(window, PLAT_MSG_MOVE, 0, PlatMakePoint(event.data1, event.data2));
            break;
        case SDL_WINDOWEVENT_SIZE_CHANGED:
            PlatWindowPost(window, PLAT_MSG_SIZE, PLAT_SIZE_RESTORED, PlatMakePoint(event.data1, event.data2));
            break;
        case SDL_WINDOWEVENT_SHOWN:  // perhaps with the size that it was made with
        case SDL_WINDOWEVENT_RESTORED: {
            const Rect4i client = PlatWindowGetRect(window);
            PlatWindowPost(window, PLAT_MSG_SIZE, PLAT_SIZE_RESTORED, PlatMakePoint(client.Width(), client.Height()));
            break;
        }
        case SDL_WINDOWEVENT_MINIMIZED:
            PlatWindowPost(window, PLAT_MSG_SIZE, PLAT_SIZE_MINIMIZED, 0);
            break;
        case SDL_WINDOWEVENT_EXPOSED:
            PlatWindowInvalidate(window);
            break;
        case SDL_WINDOWEVENT_LEAVE:
            PlatWindowPost(window, PLAT_MSG_MOUSELEAVE, 0, 0);
            break;
        case SDL_WINDOWEVENT_CLOSE:
            PlatWindowPost(window, PLAT_MSG_CLOSE, 0, 0);
            break;
    }
}

u32 s_keyModifiers = 0;  // that were down with the last key; when it is read, they may be up again

bool IsSystemKey() {  // Alt alone; the right Alt key of many layouts types characters
    return s_keyModifiers & KMOD_LALT && !(s_keyModifiers & KMOD_CTRL);
}

void OnKey(PlatWindow* window, const SDL_KeyboardEvent& event) {
    const PlatKeyRow* row = PlatKeyFromSdl(event.keysym.scancode);
    if (!row) return;
    const bool isDown = event.type == SDL_KEYDOWN;
    u32 lParam = u32{row->scanCode} << PLAT_KEY_SCAN_SHIFT;
    if (row->isExtended) lParam |= PLAT_KEY_EXTENDED;
    if (event.repeat || !isDown) lParam |= PLAT_KEY_REPEAT;
    s_keyModifiers = event.keysym.mod;
    const bool types = PlatImeOnKey(isDown, event.repeat, s_keyModifiers) && !IsSystemKey();
    const i64 sign = types ? PlatKeyGetSign(PlatWindowGetNative(window).display, *row, s_keyModifiers) : 0;
    const u32 message = isDown ? PLAT_MSG_KEYDOWN : PLAT_MSG_KEYUP;
    constexpr u32 toSystem = PLAT_MSG_SYSKEYDOWN - PLAT_MSG_KEYDOWN;
    PlatWindowPost(window, IsSystemKey() ? message + toSystem : message, row->virtualKey,
                   lParam | sign << PLAT_KEY_SIGN_SHIFT);

    // Keys that type a control character send no text event.
    const u8 key = row->virtualKey;
    if (isDown && (key == '\b' || key == '\t' || key == '\r' || key == 0x1B))
        PlatWindowPost(window, IsSystemKey() ? PLAT_MSG_SYSCHAR : PLAT_MSG_CHAR, key, lParam & PLAT_KEY_REPEAT);
}

// SDL counts the clicks by the moment at which they are read: late, and perhaps all at once, when a frame takes long.
bool IsSecondPress(u32 button) {
    constexpr u32 DOUBLE_MS = 500;
    constexpr i32 RADIUS = 5;
    constexpr u32 LEFT_MIDDLE_RIGHT = 0x7;
    if (std::popcount(s_buttons & LEFT_MIDDLE_RIGHT) > 1) {  // together they walk and turn, and click nothing
        s_press = {};
        return false;
    }
    const Press last = s_press, press = {button, s_pressedAtMs, s_pointer};
    const bool isSecond = last.atMs && press.button == last.button && press.atMs - last.atMs <= DOUBLE_MS &&
                          std::abs(press.point.x - last.point.x) <= RADIUS &&
                          std::abs(press.point.y - last.point.y) <= RADIUS;
    s_press = isSecond ? Press{} : press;
    return isSecond;
}

void OnMouseButton(PlatWindow* window, const SDL_MouseButtonEvent& event) {
    static constexpr u32 s_buttonOf[] = {0, 0, 1, 2, 3, 4};  // SDL counts left, middle, right, X1, X2 from 1
    if (event.button >= arrsize(s_buttonOf)) return;
    const u32 button = s_buttonOf[event.button];
    const bool isDown = event.type == SDL_MOUSEBUTTONDOWN;
    if (!s_captured) s_pointer = {event.x, event.y};
    if (isDown)
        s_buttons |= 1u << button;
    else
        s_buttons &= ~(1u << button);
    SDL_CaptureMouse(s_buttons ? SDL_TRUE : SDL_FALSE);  // so that a drag may leave the window
    const u32 message = !isDown ? PLAT_MSG_MOUSEUP : IsSecondPress(button) ? PLAT_MSG_MOUSEDOUBLE : PLAT_MSG_MOUSEDOWN;
    if (window) PlatWindowPost(window, message, button, PlatMakePoint(s_pointer.x, s_pointer.y));
}

void OnMouseWheel(PlatWindow* window, const SDL_MouseWheelEvent& event) {
    const f32 steps = event.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.preciseY : event.preciseY;
    const Rect4i client = PlatWindowGetRect(window);
    PlatWindowPost(window, PLAT_MSG_MOUSEWHEEL, static_cast<u64>(static_cast<i64>(steps * 120)),
                   PlatMakePoint(client.left + event.mouseX, client.top + event.mouseY));
}

void OnFinger(PlatWindow* window, const SDL_TouchFingerEvent& event) {
    constexpr SDL_FingerID FREE = -1;
    u32 finger = 0;
    while (finger < s_fingers.size() && s_fingers[finger] != event.fingerId)
        ++finger;
    if (finger == s_fingers.size()) {
        if (event.type != SDL_FINGERDOWN) return;
        finger = 0;
        while (finger < s_fingers.size() && s_fingers[finger] != FREE)
            ++finger;
        if (finger == 32) return;
        if (finger == s_fingers.size()) s_fingers.push_back(FREE);
        s_fingers[finger] = event.fingerId;
    }
    const Rect4i client = PlatWindowGetRect(window);
    const i64 point = PlatMakePoint(static_cast<i32>(event.x * static_cast<f32>(client.Width())),
                                    static_cast<i32>(event.y * static_cast<f32>(client.Height())));
    const u32 message = event.type == SDL_FINGERDOWN ? PLAT_MSG_TOUCHDOWN
                        : event.type == SDL_FINGERUP ? PLAT_MSG_TOUCHUP
                                                     : PLAT_MSG_TOUCHMOVE;
    if (event.type == SDL_FINGERUP) s_fingers[finger] = FREE;
    PlatWindowPost(window, message, finger, point);
}

void OnEvent(const SDL_Event& event) {
    switch (event.type) {
        case SDL_SYSWMEVENT:
            if (const XEvent& native = event.syswm.msg->msg.x11.event; native.type == DestroyNotify)
                OnWindowGone(native.xdestroywindow.window);
            else if (native.type == ButtonPress)
                s_pressedAtMs = static_cast<u32>(native.xbutton.time);
            break;
        case SDL_WINDOWEVENT:
            if (PlatWindow* window = FindWindow(event.window.windowID)) OnWindowEvent(window, event.window);
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            if (PlatWindow* window = FindListener(event.key.windowID, event.type == SDL_KEYUP))
                OnKey(window, event.key);
            break;
        case SDL_TEXTINPUT:
            if (PlatWindow* window = FindListener(event.text.windowID))
                PlatImeOnText(window, event.text.text, IsSystemKey());
            break;
        case SDL_TEXTEDITING:
            if (PlatWindow* window = FindWindow(event.edit.windowID))
                PlatImeOnEditing(window, event.edit.text, event.edit.start, event.edit.length);
            break;
        case SDL_TEXTEDITING_EXT:
            if (PlatWindow* window = FindWindow(event.editExt.windowID))
                PlatImeOnEditing(window, event.editExt.text, event.editExt.start, event.editExt.length);
            SDL_free(event.editExt.text);
            break;
        case SDL_MOUSEMOTION:
            if (PlatWindow* window = FindListener(event.motion.windowID)) {
                const SDL_MouseMotionEvent& motion = event.motion;
                if (s_captured) {
                    PlatWindowPost(window, PLAT_MSG_MOUSEDELTA, 0, PlatMakePoint(motion.xrel, motion.yrel));
                } else {
                    s_pointer = {motion.x, motion.y};
                    PlatWindowPost(window, PLAT_MSG_MOUSEMOVE, 0, PlatMakePoint(motion.x, motion.y));
                }
            }
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            OnMouseButton(FindListener(event.button.windowID, event.type == SDL_MOUSEBUTTONUP), event.button);
            break;
        case SDL_MOUSEWHEEL:
            if (PlatWindow* window = FindListener(event.wheel.windowID)) OnMouseWheel(window, event.wheel);
            break;
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP:
            if (PlatWindow* window = FindWindow(event.tfinger.windowID)) OnFinger(window, event.tfinger);
            break;
        case SDL_CONTROLLERDEVICEADDED:
        case SDL_CONTROLLERDEVICEREMOVED:
            PlatGamepadOnEvent(event);
            for (PlatWindow* window : s_windows)
                PlatWindowPost(window, PLAT_MSG_DEVICECHANGE, event.type == SDL_CONTROLLERDEVICEADDED, 0);
            break;
    }
}

void CollectMessages() {
    for (SDL_Event event; SDL_PollEvent(&event);)
        OnEvent(event);
    const u32 now = PlatTimeMs();
    for (PlatWindow* window : s_windows) {
        if (!window->timerPeriod || static_cast<i32>(now - window->timerDue) < 0) continue;
        window->timerDue = now + window->timerPeriod;
        PlatWindowPost(window, PLAT_MSG_TIMER, 1, 0);
    }
}

}  // namespace

void PlatWindowsStop() {
    s_isStopped = true;
}

PlatWindow* PlatWindowCreate(const PlatWindowParams& params) {
    WaitIfStopped();
    const bool isFirst = s_windows.empty();
    if (!OpenDisplay()) return nullptr;
    if (params.needsDisplay && !HasDisplay()) {
        if (isFirst) CloseDisplay();
        return nullptr;
    }
    Rect4i client = params.client;
    if (!client.Width() || !client.Height()) client = PlatDisplayGetWorkRect(nullptr);
    const u32 flags = SDL_WINDOW_HIDDEN | (params.isDialog ? 0 : SDL_WINDOW_RESIZABLE);
    SDL_Window* sdl = SDL_CreateWindow(PlatToUtf8(params.title).c_str(), client.left, client.top, client.Width(),
                                       client.Height(), flags);
    if (!sdl) {
        if (isFirst) CloseDisplay();
        return nullptr;
    }
    PlatWindow* window = new PlatWindow{sdl, params.proc, params.owner, params.isDialog};
    if (params.isDialog && !isFirst) SDL_SetWindowModalFor(sdl, s_windows.back()->sdl);
    if (const PlatNativeWindow native = PlatWindowGetNative(window); native.display) {
        std::string name = params.className;
        XClassHint hint{program_invocation_short_name, name.data()};  // by the first the desktop knows whose it is
        XSetClassHint(static_cast<Display*>(native.display), native.window, &hint);
        PlatEndWithDisplay(native.display);
    }
    if (!s_icon.empty()) {
        const i32 size = static_cast<i32>(std::sqrt(s_icon.size()));
        SDL_Surface* icon =
            SDL_CreateRGBSurfaceWithFormatFrom(s_icon.data(), size, size, 32, size * 4, SDL_PIXELFORMAT_ARGB8888);
        SDL_SetWindowIcon(sdl, icon);
        SDL_FreeSurface(icon);
    }
    {
        std::lock_guard lock(s_windowsLock);
        s_windows.push_back(window);
    }
    ++s_windowCount;
    PlatWindowSend(window, PLAT_MSG_CREATE, 0, 0);
    return window;
}

void PlatWindowDestroy(PlatWindow* window) {
    if (!IsAlive(window)) return;
    if (s_captured == window) PlatCursorRelease();
    PlatWindowSend(window, PLAT_MSG_DESTROY, 0, 0);
    {
        std::lock_guard lock(s_windowsLock);
        std::erase(s_windows, window);
    }
    std::erase_if(s_messages, [&](const Message& message) { return message.window == window; });
    if (!s_isDisplayLost) SDL_DestroyWindow(window->sdl);
    delete window;
    --s_windowCount;
    if (s_windows.empty()) {
        // The end of the message loop outlives the last window.
        const bool isQuitPosted = std::any_of(s_messages.begin(), s_messages.end(),
                                              [](const Message& m) { return m.message == PLAT_MSG_QUIT; });
        CloseDisplay();
        if (isQuitPosted) PlatWindowPostQuit();
    }
}

void PlatEndWithDisplay(void* xDisplay) {
    XSetIOErrorHandler([](Display*) { return 0; });  // it would only print
    XSetIOErrorExitHandler(
        static_cast<Display*>(xDisplay), [](Display*, void*) { OnDisplayLost(); }, nullptr);
}

bool PlatDisplayIsLost() {
    return s_isDisplayLost;
}

void PlatWindowTakeEvents() {
    for (SDL_Event event; SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0;)
        OnEvent(event);
}

void PlatWindowSetIcon(const u32* pixels, u32 size) {
    s_icon.assign(pixels, pixels + std::size_t{size} * size);
}

void* PlatWindowGetOwner(PlatWindow* window) {
    return window->owner;
}
bool PlatWindowExists() {
    return s_windowCount;
}

// ---- Messages ----

bool PlatWindowPump(bool wait, bool* quit) {
    WaitIfStopped();
    *quit = false;
    while (s_messages.empty()) {
        if (s_windows.empty()) return false;
        CollectMessages();
        if (!s_messages.empty()) break;
        if (!wait) return false;
        SDL_WaitEventTimeout(nullptr, 10);  // timers are looked at in between
    }
    const Message message = std::move(s_messages.front());
    s_messages.pop_front();
    if (message.message == PLAT_MSG_QUIT) {
        *quit = true;
        return true;
    }
    if (message.message == PLAT_MSG_PAINT) message.window->isPaintPosted = false;
    const i64 composition = reinterpret_cast<i64>(message.composition.get());
    PlatWindowSend(message.window, message.message, message.wParam, composition ? composition : message.lParam);
    return true;
}

bool PlatWindowComposesNext() {
    if (s_messages.empty() && !s_windows.empty()) CollectMessages();
    return !s_messages.empty() && s_messages.front().message == PLAT_MSG_IME_COMPOSITION;
}

i64 PlatWindowSend(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    return window->proc(window, message, wParam, lParam);
}

void PlatWindowPost(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    s_messages.push_back({window, message, wParam, lParam});
}

void PlatWindowPostComposition(PlatWindow* window, PlatComposition composition) {
    PlatWindowPost(window, PLAT_MSG_IME_COMPOSITION, 0, 0);
    s_messages.back().composition = std::make_unique<PlatComposition>(std::move(composition));
}

void PlatWindowPostQuit() {
    PlatWindowPost(nullptr, PLAT_MSG_QUIT, 0, 0);
}
void PlatWindowTakeBackQuit() {
    std::erase_if(s_messages, [](const Message& message) { return message.message == PLAT_MSG_QUIT; });
}

i64 PlatWindowDefault(PlatWindow* window, u32 message, u64, i64) {
    if (message == PLAT_MSG_CLOSE) PlatWindowDestroy(window);
    return 0;
}

void PlatWindowSetTimer(PlatWindow* window, u32 periodMs) {
    window->timerPeriod = periodMs;
    window->timerDue = PlatTimeMs() + periodMs;
}

// ---- Looks ----

namespace {

// A window manager that is just starting can miss the request, and SDL would wait for its answer for ever.
void Map(const PlatNativeWindow& native) {
    constexpr u32 MS_BETWEEN_REQUESTS = 1000, MS_BETWEEN_LOOKS = 2;
    Display* const display = static_cast<Display*>(native.display);
    const auto isMapped = [&] {
        XWindowAttributes attributes;
        return XGetWindowAttributes(display, native.window, &attributes) && attributes.map_state != IsUnmapped;
    };
    for (u32 waited = 0; !isMapped() && !s_isDisplayLost; waited += MS_BETWEEN_LOOKS) {
        if (waited % MS_BETWEEN_REQUESTS == 0) XMapRaised(display, native.window);
        PlatSleep(MS_BETWEEN_LOOKS);
    }
    XEvent event;
    XCheckTypedWindowEvent(display, native.window, MapNotify, &event);  // SDL takes it out, too
}

}  // namespace

void PlatWindowShow(PlatWindow* window, bool isShown) {
    WaitIfStopped();
    if (!isShown) {
        SDL_HideWindow(window->sdl);
        return;
    }
    if (PlatWindowIsShown(window)) return;
    if (const PlatNativeWindow native = PlatWindowGetNative(window); native.display) Map(native);
    if (s_isDisplayLost) return;
    SDL_ShowWindow(window->sdl);
    const Rect4i client = PlatWindowGetRect(window);  // SDL tells only a size that differs from the one asked for
    PlatWindowPost(window, PLAT_MSG_SIZE, PLAT_SIZE_RESTORED, PlatMakePoint(client.Width(), client.Height()));
}

bool PlatWindowIsShown(PlatWindow* window) {
    return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_SHOWN;
}

void PlatWindowSetTitle(PlatWindow* window, const char16_t* title) {
    SDL_SetWindowTitle(window->sdl, PlatToUtf8(title).c_str());
}

void PlatWindowSetStyle(PlatWindow* window, EPlatWindowStyle style) {
    if (window->style == style) return;
    window->style = style;
    if (!HasDisplay()) {  // SDL's own stand-in has one size only
        if (style == PLAT_WINDOW_FULLSCREEN) PlatWindowSetRect(window, PlatDisplayGetRect(window));
        return;
    }
    SDL_SetWindowFullscreen(window->sdl, style == PLAT_WINDOW_FULLSCREEN ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    if (style != PLAT_WINDOW_FULLSCREEN)
        SDL_SetWindowBordered(window->sdl, style == PLAT_WINDOW_FRAMED ? SDL_TRUE : SDL_FALSE);
}

void PlatWindowSetRect(PlatWindow* window, const Rect4i& client) {
    SDL_SetWindowPosition(window->sdl, client.left, client.top);
    SDL_SetWindowSize(window->sdl, client.Width(), client.Height());
}

Rect4i PlatWindowGetRect(PlatWindow* window) {
    Rect4i client;
    i32 width, height;
    SDL_GetWindowPosition(window->sdl, &client.left, &client.top);
    SDL_GetWindowSize(window->sdl, &width, &height);
    client.right = client.left + width;
    client.bottom = client.top + height;
    return client;
}

i32 PlatWindowGetCaptionHeight(PlatWindow* window) {
    i32 height = 0;
    SDL_GetWindowBordersSize(window->sdl, &height, nullptr, nullptr, nullptr);
    return height;
}

void PlatWindowMinimize(PlatWindow* window) {
    SDL_MinimizeWindow(window->sdl);
}
void PlatWindowRestore(PlatWindow* window) {
    SDL_RestoreWindow(window->sdl);
}
bool PlatWindowIsMinimized(PlatWindow* window) {
    return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_MINIMIZED;
}
bool PlatWindowIsMaximized(PlatWindow* window) {
    return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_MAXIMIZED;
}
bool PlatWindowHasFocus(PlatWindow* window) {
    return SDL_GetKeyboardFocus() == window->sdl;
}

// ---- Displays ----

namespace {

Rect4i GetDisplay(PlatWindow* window, int (*getBounds)(int, SDL_Rect*)) {
    const bool isOpen = SDL_WasInit(SDL_INIT_VIDEO);
    SDL_Rect rect{0, 0, s_offscreenSize.x, s_offscreenSize.y};
    if (isOpen || OpenDisplay()) {
        const i32 display = window ? SDL_GetWindowDisplayIndex(window->sdl) : 0;
        if (HasDisplay()) getBounds(display < 0 ? 0 : display, &rect);
        if (!isOpen) CloseDisplay();
    }
    return {rect.x, rect.y, rect.x + rect.w, rect.y + rect.h};
}

}  // namespace

Rect4i PlatDisplayGetRect(PlatWindow* window) {
    return GetDisplay(window, SDL_GetDisplayBounds);
}
Rect4i PlatDisplayGetWorkRect(PlatWindow* window) {
    return GetDisplay(window, SDL_GetDisplayUsableBounds);
}

void PlatDisplaySetOffscreenSize(Coord2i size) {
    s_offscreenSize = size;
}

u32 PlatDisplayGetIndex(PlatWindow* window) {
    const i32 display = window ? SDL_GetWindowDisplayIndex(window->sdl) : 0;
    return display < 0 ? 0 : static_cast<u32>(display);
}

u32 PlatDisplayGetRefreshRate(PlatWindow* window) {
    SDL_DisplayMode mode;
    if (SDL_GetDesktopDisplayMode(static_cast<i32>(PlatDisplayGetIndex(window)), &mode) || mode.refresh_rate <= 0)
        return 60;
    return static_cast<u32>(mode.refresh_rate);
}

u32 PlatGetDpi() {
    static const u32 s_dpi = [] {
        u32 dpi = 96;
        if (Display* display = XOpenDisplay(nullptr)) {
            if (const char* text = XGetDefault(display, "Xft", "dpi"))
                dpi = static_cast<u32>(std::strtoul(text, nullptr, 10));
            XCloseDisplay(display);
        }
        return dpi >= 48 && dpi <= 960 ? dpi : 96;
    }();
    return s_dpi;
}

// ---- Drawing without a graphics device ----

void PlatWindowDrawImage(PlatWindow* window, const u8* pixels, u32 width, u32 height, u32 rowBytes) {
    SDL_Surface* image =
        SDL_CreateRGBSurfaceWithFormatFrom(const_cast<u8*>(pixels), static_cast<i32>(width), static_cast<i32>(height),
                                           24, static_cast<i32>(rowBytes), SDL_PIXELFORMAT_BGR24);
    SDL_Surface* surface = SDL_GetWindowSurface(window->sdl);
    if (image && surface && !SDL_BlitSurface(image, nullptr, surface, nullptr)) SDL_UpdateWindowSurface(window->sdl);
    SDL_FreeSurface(image);
}

void PlatWindowInvalidate(PlatWindow* window) {
    if (!std::exchange(window->isPaintPosted, true)) PlatWindowPost(window, PLAT_MSG_PAINT, 0, 0);
}

// ---- Pointer ----

namespace {

void SetCursor(SDL_Cursor* cursor) {
    SDL_SetCursor(cursor);
    if (SDL_Cursor* old = std::exchange(s_cursor, cursor)) SDL_FreeCursor(old);
}

}  // namespace

void PlatCursorSet(const u32* pixels, Coord2i hotSpot) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return;
    if (!pixels) {
        SDL_ShowCursor(SDL_DISABLE);
        return;
    }
    u32 image[32 * 32];
    for (u32 i = 0; i < arrsize(image); ++i)
        image[i] = pixels[i] >> 31 ? pixels[i] | 0xFF000000 : 0;
    SDL_Surface* surface =
        SDL_CreateRGBSurfaceWithFormatFrom(image, 32, 32, 32, 32 * sizeof(u32), SDL_PIXELFORMAT_ARGB8888);
    if (SDL_Cursor* cursor = SDL_CreateColorCursor(surface, hotSpot.x, hotSpot.y)) {
        SetCursor(cursor);
        SDL_ShowCursor(SDL_ENABLE);
    }
    SDL_FreeSurface(surface);
}

bool PlatCursorCapture(PlatWindow* window) {
    if (s_captured) return true;
    if (SDL_SetRelativeMouseMode(SDL_TRUE)) return false;
    s_captured = window;
    return true;
}

void PlatCursorRelease() {
    PlatWindow* const window = std::exchange(s_captured, nullptr);
    if (!window) return;
    SDL_SetRelativeMouseMode(SDL_FALSE);
    SDL_WarpMouseInWindow(window->sdl, s_pointer.x, s_pointer.y);
}

void PlatWindowConfineCursor(PlatWindow* window, bool isConfined) {
    SDL_SetWindowMouseGrab(window->sdl, isConfined ? SDL_TRUE : SDL_FALSE);
}

Coord2i PlatWindowFromScreen(PlatWindow* window, Coord2i point) {
    const Rect4i client = PlatWindowGetRect(window);
    return {point.x - client.left, point.y - client.top};
}

// ---- For the graphics device ----

PlatNativeWindow PlatWindowGetNative(PlatWindow* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window->sdl, &info) || info.subsystem != SDL_SYSWM_X11) return {};
    return {info.info.x11.display, info.info.x11.window};
}
