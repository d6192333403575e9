#include "Event/OsInput.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <utility>

#include "Base/Assert.h"
#include "Base/Key.h"
#include "Base/Mem.h"
#include "Base/OsSystem.h"
#include "Base/Thread.h"
#include "Event/ImeInternal.h"
#include "Event/OsInputWindow.h"
#include "Platform/PlatInput.h"

namespace {

struct Record {
    PlatWindow* window;
    u32 message;
    u64 wParam;
    i64 lParam;
    OsInputEvent event = {};  // of OS_MSG_EVENT
};
constexpr u32 OS_MSG_EVENT = PLAT_MSG_PRIVATE + 0x100;  // stands for a ready event
std::deque<Record> s_records;
PlatWindow* s_window = nullptr;  // the game's
u32 s_buttons = 0;               // that are down
bool s_isCaptured = false;

constexpr u32 VIRTUAL_SNAPSHOT = 0x2C;

bool IsKeyMessage(u32 message) {
    return message == PLAT_MSG_KEYDOWN || message == PLAT_MSG_KEYUP || message == PLAT_MSG_SYSKEYDOWN ||
           message == PLAT_MSG_SYSKEYUP;
}

bool IsTyped(const Record& record) {
    return record.message == PLAT_MSG_KEYDOWN || record.message == PLAT_MSG_CHAR || record.message == PLAT_MSG_IME_CHAR;
}

// The key by its place, whatever letter the user's layout has there.
bool TranslateKey(const Record& record, OsInputEvent* event) {
    const u32 lParam = static_cast<u32>(record.lParam);
    u32 key = KEY_PRINT_SCREEN;
    if (record.wParam != VIRTUAL_SNAPSHOT) {
        const u32 virtualKey = PlatKeyFromScan(lParam >> PLAT_KEY_SCAN_SHIFT & 0xFF);
        key = OsKeyFromVirtual(virtualKey | (lParam & PLAT_KEY_EXTENDED ? OS_KEY_EXTENDED : 0));
    }
    const bool isDown = record.message == PLAT_MSG_KEYDOWN || record.message == PLAT_MSG_SYSKEYDOWN;
    if (record.message == PLAT_MSG_SYSKEYDOWN && (key == KEY_ENTER || key == KEY_F1 + 3)) return false;
    event->type = isDown ? OS_INPUT_KEY_DOWN : OS_INPUT_KEY_UP;
    event->a = key;
    event->b = lParam & PLAT_KEY_REPEAT;
    event->x = record.lParam >> PLAT_KEY_SIGN_SHIFT & 0xFFFF;
    return true;
}

bool TranslateMouse(const Record& record, OsInputEvent* event) {
    const u32 button = static_cast<u32>(record.wParam);
    event->a = button;
    event->x = PlatPointX(record.lParam);
    event->y = PlatPointY(record.lParam);
    switch (record.message) {
        case PLAT_MSG_MOUSEMOVE:
            event->type = OS_INPUT_MOUSE_MOVE;
            event->a = 0;
            return !s_isCaptured;
        case PLAT_MSG_MOUSEDELTA:
            event->type = OS_INPUT_MOUSE_DELTA;
            return s_isCaptured;
        case PLAT_MSG_MOUSEDOWN:
        case PLAT_MSG_MOUSEDOUBLE:
            s_buttons |= 1u << button;
            event->type = OS_INPUT_MOUSE_DOWN;
            event->b = record.message == PLAT_MSG_MOUSEDOUBLE;
            return true;
        case PLAT_MSG_MOUSEUP:
            s_buttons &= ~(1u << button);
            event->type = OS_INPUT_MOUSE_UP;
            return true;
        default: {
            const Coord2i point = PlatWindowFromScreen(record.window, {event->x, event->y});
            event->type = OS_INPUT_MOUSE_WHEEL;
            event->x = point.x;
            event->y = point.y;
            return true;
        }
    }
}

bool Translate(const Record& record, OsInputEvent* event) {
    *event = record.event;
    const auto plain = [&](EOsInput type) {
        event->type = type;
        return true;
    };
    const auto point = [&](EOsInput type) {
        event->x = PlatPointX(record.lParam);
        event->y = PlatPointY(record.lParam);
        return plain(type);
    };
    const auto value = [&](EOsInput type) {
        event->a = static_cast<u32>(record.wParam);
        return plain(type);
    };
    if (IsKeyMessage(record.message)) return TranslateKey(record, event);
    switch (record.message) {
        case PLAT_MSG_MOVE:
            return point(OS_INPUT_WINDOW_MOVE);
        case PLAT_MSG_SIZE:
            return point(OS_INPUT_CLIENT_SIZE);  // 0, 0 when minimised: then nothing is drawn
        case PLAT_MSG_ACTIVATE:
            return value(OS_INPUT_ACTIVATE);
        case PLAT_MSG_ACTIVATEAPP:
            return value(OS_INPUT_ACTIVATE_PROGRAM);
        case PLAT_MSG_SETFOCUS:
            return plain(OS_INPUT_FOCUS_GAINED);
        case PLAT_MSG_KILLFOCUS:
            return plain(OS_INPUT_FOCUS_LOST);
        case PLAT_MSG_CLOSE:
            PlatWindowDestroy(record.window);
            return false;
        case PLAT_MSG_CHAR:
            event->b = static_cast<u32>(record.lParam) & PLAT_KEY_REPEAT;
            return record.wParam >= 0x20 && record.wParam != 0x7F && value(OS_INPUT_CHAR);
        case PLAT_MSG_IME_CHAR:
            return record.wParam >= 0x20 && record.wParam != 0x7F && value(OS_INPUT_IME_CHAR);
        case PLAT_MSG_TIMER:
            return plain(OS_INPUT_TIMER);
        case PLAT_MSG_MOUSEMOVE:
        case PLAT_MSG_MOUSEDELTA:
        case PLAT_MSG_MOUSEDOWN:
        case PLAT_MSG_MOUSEDOUBLE:
        case PLAT_MSG_MOUSEUP:
        case PLAT_MSG_MOUSEWHEEL:
            return TranslateMouse(record, event);
        case PLAT_MSG_MOUSELEAVE:
            return plain(OS_INPUT_MOUSE_LEAVE);
        case PLAT_MSG_CAPTURECHANGED:
            return std::exchange(s_buttons, 0) && plain(OS_INPUT_MOUSE_RELEASED);
        case PLAT_MSG_TOUCHDOWN:
            return value(OS_INPUT_TOUCH_DOWN) && point(OS_INPUT_TOUCH_DOWN);
        case PLAT_MSG_TOUCHMOVE:
            return value(OS_INPUT_TOUCH_MOVE) && point(OS_INPUT_TOUCH_MOVE);
        case PLAT_MSG_TOUCHUP:
            return value(OS_INPUT_TOUCH_UP) && point(OS_INPUT_TOUCH_UP);
        case PLAT_MSG_DEVICECHANGE:
            return value(OS_INPUT_DEVICE);
        case PLAT_MSG_DPICHANGED:
            event->x = static_cast<i32>(record.wParam & 0xFFFF);
            event->y = static_cast<i32>(record.wParam >> 16 & 0xFFFF);
            return plain(OS_INPUT_DPI);
        case OS_MSG_DRIVER_ERROR:
            return plain(OS_INPUT_DRIVER_ERROR);
        case OS_MSG_DEVICE_RESET:
            return plain(OS_INPUT_DEVICE_RESET);
        default:
            return record.message == OS_MSG_EVENT;
    }
}

}  // namespace

// ---- From the game window ----

void OsInputAttach(PlatWindow* window) {
    s_window = window;
    ImeAttachWindow(window);
}

void OsInputDetach(PlatWindow* window) {
    if (s_window != window) return;
    OsInputCaptureEnd();
    ImeDestroy();
    s_window = nullptr;
    for (const Record& record : s_records)
        MemFree(record.event.data);
    s_records.clear();
}

bool OsInputTranslate(PlatWindow* window, u32 message, u64 wParam, i64 lParam, OsInputEvent* event) {
    return Translate({window, message, wParam, lParam}, event);
}

bool OsInputWindowMessage(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    if (ImeFilterWindowMessage(message, wParam, lParam)) return true;
    s_records.push_back({window, message, wParam, lParam});
    return false;
}

void OsInputPost(const OsInputEvent& event) {
    s_records.push_back({s_window, OS_MSG_EVENT, 0, 0, event});
}

// ---- To the event system ----

bool OsInputHasWindow() {
    return s_window;
}

bool OsInputPumpMessage(bool* quit) {
    // What is composed is put into the text of the edited control, which first has to hear what was typed before.
    if (PlatWindowComposesNext() && std::ranges::any_of(s_records, IsTyped)) return false;
    return PlatWindowPump(false, quit);
}

bool OsInputGetEvent(OsInputEvent* event) {
    while (!s_records.empty()) {
        const Record record = s_records.front();
        s_records.pop_front();
        if (Translate(record, event)) return true;
    }
    return false;
}

bool OsInputCaptureBegin() {
    if (s_isCaptured) return true;
    if (!s_window || !PlatWindowHasFocus(s_window) || !PlatCursorCapture(s_window)) return false;
    s_isCaptured = true;
    return true;
}

void OsInputCaptureEnd() {
    if (std::exchange(s_isCaptured, false)) PlatCursorRelease();
}

void OsInputImeSendPageDown() {
    if (s_window) PlatWindowPost(s_window, PLAT_MSG_KEYDOWN, OsKeyToVirtual(KEY_PAGE_DOWN) & ~OS_KEY_EXTENDED, 0);
}
void OsInputImeSendPageUp() {
    if (s_window) PlatWindowPost(s_window, PLAT_MSG_KEYDOWN, OsKeyToVirtual(KEY_PAGE_UP) & ~OS_KEY_EXTENDED, 0);
}

// ---- Keys ----

bool OsKeyIsDown(u32 key) {
    ASSERT(key == KEY_ALT || key == KEY_CTRL || key == KEY_SHIFT || key == KEY_SPACE || key == KEY_RIGHT);
    return PlatKeyIsDown(OsKeyToVirtual(key) & ~OS_KEY_EXTENDED);
}

bool OsKeyIsToggled(u32 key) {
    ASSERT(key == KEY_CAPS_LOCK);
    return PlatKeyIsToggled(OsKeyToVirtual(key));
}

char16_t OsKeyGetChar(u32 key) {
    const u32 virtualKey = OsKeyToVirtual(key);
    if (virtualKey == OS_KEY_UNKNOWN) return 0;
    return PlatKeyGetChar(virtualKey & ~OS_KEY_EXTENDED, virtualKey & OS_KEY_EXTENDED);
}

u32 OsKeyGetShortcut(u32 key) {
    const char16_t letter = OsKeyGetChar(key);
    return letter >= u'A' && letter <= u'Z' ? letter : key;  // another alphabet has them where a US keyboard does
}

namespace {

// Ctrl, Alt, Shift, D and L, held down together, ask for a report on what every thread is doing.
bool IsReportKeyDown() {
    constexpr u32 virtualKeys[] = {0x11, 0x12, 0x10, 'D', 'L'};
    return std::ranges::all_of(virtualKeys, PlatKeyIsDown);
}
[[maybe_unused]] const bool s_isHooked = (g_threadHooks.isReportKeyDown = IsReportKeyDown) != nullptr;

}  // namespace

// ---- Gamepads ----

namespace {

constexpr f32 DEAD_ZONE = 0.24f;

Coord2f ReadStick(i16 rawX, i16 rawY) {
    const f32 x = (static_cast<f32>(rawX) + 0.5f) / 32767.5f;
    const f32 y = (static_cast<f32>(rawY) + 0.5f) / 32767.5f;
    const f32 squared = x * x + y * y;
    if (squared < DEAD_ZONE * DEAD_ZONE) return {};
    const f32 length = std::sqrt(squared);
    const f32 magnitude = (std::min(length, 1.0f) - DEAD_ZONE) / (1 - DEAD_ZONE);
    return {std::clamp(x / length * magnitude, -1.0f, 1.0f), std::clamp(y / length * magnitude, -1.0f, 1.0f)};
}

constexpr u8 s_padButtons[] = {
    // in the order of EPlatPad
    OS_PAD_A,
    OS_PAD_B,
    OS_PAD_X,
    OS_PAD_Y,
    OS_PAD_START,
    OS_PAD_BACK,
    OS_PAD_LEFT_SHOULDER,
    OS_PAD_RIGHT_SHOULDER,
    OS_PAD_LEFT_STICK,
    OS_PAD_RIGHT_STICK,
    OS_PAD_DOWN,
    OS_PAD_LEFT,
    OS_PAD_UP,
    OS_PAD_RIGHT,
};

}  // namespace

bool OsGamepadGetState(u32 index, OsGamepadState* state) {
    ASSERT(index < OS_INPUT_MAX_GAMEPADS);
    PlatGamepad pad;
    if (!PlatGamepadRead(index, &pad)) return false;
    const Coord2f left = ReadStick(pad.leftX, pad.leftY);
    const Coord2f right = ReadStick(pad.rightX, pad.rightY);
    *state = {left.x,
              left.y,
              right.x,
              right.y,
              static_cast<f32>(pad.leftTrigger) / 255,
              static_cast<f32>(pad.rightTrigger) / 255,
              0};
    for (u32 i = 0; i < arrsize(s_padButtons); ++i)
        if (pad.buttons >> i & 1) state->buttons |= 1u << s_padButtons[i];
    if (pad.leftTrigger) state->buttons |= 1u << OS_PAD_LEFT_TRIGGER;
    if (pad.rightTrigger) state->buttons |= 1u << OS_PAD_RIGHT_TRIGGER;
    return true;
}

u32 OsGamepadGetApi(u32 index) {
    ASSERT(index < OS_INPUT_MAX_GAMEPADS);
    return 2;
}
