#include <cmath>

#include "Base/Key.h"
#include "Base/Mem.h"
#include "Event/EvtInternal.h"
#include "Event/OsInput.h"

// Input records of the system become events. Two states are kept: what the system said last decides which
// events arise; what was delivered is what the game may ask for, so that a played back run answers alike.

namespace {

constexpr u32 BUTTONS = 5;
constexpr u32 TOUCHES = 32;

struct Translation {
    CBitArray keys;
    u32 modifiers = 0;
    u32 buttons = 0;
    u32 touches = 0;
    u32 capturedBy = 0;  // the buttons that hold the pointer
    Coord2f point;
    Coord2u clientSize;
    OsGamepadState pads[OS_INPUT_MAX_GAMEPADS];
    bool padIsConnected[OS_INPUT_MAX_GAMEPADS] = {};
};
Translation s_os;

struct AsyncState {
    CBitArray keys;
    Coord2f point;
    u32 buttonState = 0;
    Coord2u clientSize;
    Coord2u dpi;
    EventImeState ime;
};
AsyncState s_asyncState;

// ---- Positions as fractions of the client area ----

Coord2f Normalise(i32 x, i32 y) {
    const Coord2u size = s_os.clientSize;
    return {size.x ? static_cast<f32>(x) / static_cast<f32>(size.x) : 0,
            size.y ? 1 - static_cast<f32>(y + 1) / static_cast<f32>(size.y) : 0};
}

Coord2f NormaliseDelta(i32 x, i32 y) {
    const Coord2u size = s_os.clientSize;
    return {size.x ? static_cast<f32>(x) / static_cast<f32>(size.x) : 0,
            size.y ? static_cast<f32>(-y) / static_cast<f32>(size.y) : 0};
}

EventMouse MouseEvent(u32 button, u32 flags, Coord2f point) {
    EventMouse event;
    event.button = button;
    event.flags = flags;
    event.point = point;
    event.buttonState = s_os.buttons;
    event.modifiers = s_os.modifiers;
    return event;
}

// ---- Keys ----

void OnKey(CEvtQueue& queue, bool isDown, u32 key, u32 repeat, u32 sign = 0) {
    if (!isDown && !s_os.keys.IsSet(key)) {
        if (key != KEY_PRINT_SCREEN) return;  // of which the system reports only the release
        OnKey(queue, true, key, 0);
    }
    const u32 modifier = key <= KEY_SHIFT ? 1u << key : 0;
    if (isDown) {
        s_os.keys.SetBit(key);
        s_os.modifiers |= modifier;
    } else {
        s_os.keys.ClearBit(key);
        s_os.modifiers &= ~modifier;
    }
    queue.AppendValue(isDown ? EVENT_KEY_DOWN : EVENT_KEY_UP, EventKey{key, repeat, s_os.modifiers, sign});
}

void OnDeactivate(CEvtQueue& queue) {
    for (u32 key = s_os.keys.First(); key != BIT_NONE; key = s_os.keys.Next(key))
        queue.AppendValue(EVENT_KEY_UP, EventKey{key, 0, 0});
    s_os.keys.Clear();
    s_os.modifiers = 0;
}

// ---- Mouse ----

void OnMouseDown(CEvtQueue& queue, const OsInputEvent& event) {
    const u32 bit = 1u << event.a;
    if (s_os.buttons & bit) return;
    if (s_os.capturedBy)
        s_os.point.x = INFINITY;  // a held pointer is nowhere
    else
        s_os.point = Normalise(event.x, event.y);
    s_os.buttons |= bit;
    queue.AppendValue(EVENT_MOUSE_DOWN, MouseEvent(event.a, event.b, s_os.point));
}

void OnMouseMove(CEvtQueue& queue, const OsInputEvent& event) {
    if (s_os.capturedBy) {
        queue.AppendValue(EVENT_MOUSE_DELTA, MouseEvent(EVENT_MOUSE_NO_BUTTON, 0, NormaliseDelta(event.x, event.y)));
        return;
    }
    const Coord2f point = Normalise(event.x, event.y);
    if (point == s_os.point) return;
    s_os.point = point;
    queue.AppendValue(EVENT_MOUSE_MOVE, MouseEvent(EVENT_MOUSE_NO_BUTTON, 0, point));
}

void OnMouseUp(CEvtQueue& queue, const OsInputEvent& event) {
    const u32 bit = 1u << event.a;
    if (!(s_os.buttons & bit)) return;
    if (s_os.capturedBy & bit) {
        s_os.capturedBy &= ~bit;
        if (!s_os.capturedBy) {
            OsInputCaptureEnd();
            queue.AppendValue(EVENT_MOUSE_CAPTURE, u32{1});
        }
    } else {
        s_os.point = Normalise(event.x, event.y);
    }
    s_os.buttons &= ~bit;
    queue.AppendValue(EVENT_MOUSE_UP, MouseEvent(event.a, 0, s_os.point));
}

void OnMouseReleased(CEvtQueue& queue) {
    if (s_os.capturedBy) {
        s_os.capturedBy = 0;
        OsInputCaptureEnd();
        queue.AppendValue(EVENT_MOUSE_CAPTURE, u32{1});
    }
    const u32 buttons = std::exchange(s_os.buttons, 0);
    for (u32 button = 0; button < BUTTONS; ++button)
        if (buttons >> button & 1) queue.AppendValue(EVENT_MOUSE_UP, MouseEvent(button, 0, s_os.point));
}

void OnMouseWheel(CEvtQueue& queue, const OsInputEvent& event) {
    if (s_os.capturedBy) return;
    s_os.point = Normalise(event.x, event.y);
    EventMouse mouse = MouseEvent(0, 0, s_os.point);
    mouse.wheel = static_cast<f32>(static_cast<i32>(event.a));
    queue.AppendValue(EVENT_MOUSE_WHEEL, mouse);
}

// ---- Touch ----

void OnTouch(CEvtQueue& queue, const OsInputEvent& event) {
    const Coord2f point = Normalise(event.x, event.y);
    const u32 bit = 1u << event.a % TOUCHES;
    u32 mouseType = OS_INPUT_MOUSE_UP;
    switch (event.type) {
        case OS_INPUT_TOUCH_RELEASED: {
            const u32 touches = std::exchange(s_os.touches, 0);
            for (u32 touch = 0; touch < TOUCHES; ++touch)
                if (touches >> touch & 1) queue.AppendValue(EVENT_TOUCH_UP, EventTouch{touch, point, 0, 0});
            break;
        }
        case OS_INPUT_TOUCH_DOWN:
            if (!(s_os.touches & bit)) {
                s_os.touches |= bit;
                queue.AppendValue(EVENT_TOUCH_DOWN, EventTouch{event.a, point, event.b, s_os.touches});
            }
            mouseType = OS_INPUT_MOUSE_DOWN;
            break;
        case OS_INPUT_TOUCH_MOVE:
            queue.AppendValue(EVENT_TOUCH_MOVE, EventTouch{event.a, point, 0, s_os.touches});
            mouseType = OS_INPUT_MOUSE_MOVE;
            break;
        case OS_INPUT_TOUCH_UP:
            if (s_os.touches & bit) {
                s_os.touches &= ~bit;
                queue.AppendValue(EVENT_TOUCH_UP, EventTouch{event.a, point, 0, s_os.touches});
            }
            break;
    }
    if (event.a) return;  // the first finger also moves the pointer
    OsInputEvent mouse = event;
    if (mouseType != OS_INPUT_MOUSE_UP) OnMouseMove(queue, mouse);
    if (mouseType == OS_INPUT_MOUSE_DOWN) OnMouseDown(queue, mouse);
    if (mouseType == OS_INPUT_MOUSE_UP) OnMouseUp(queue, mouse);
}

// ---- Input methods ----

// A header, then as many bytes as it says.
template <class Header>
void AppendPayload(CEvtQueue& queue, u32 id, void* data, u32 Header::*bytes) {
    const u8* payload = static_cast<const u8*>(data);
    Header header;
    std::memcpy(&header, payload, sizeof header);
    queue.Append(id, {payload, sizeof header}, {payload + sizeof header, header.*bytes});
    MemFree(data);
}

void Translate(CEvtQueue& queue, const OsInputEvent& event) {
    switch (event.type) {
        case OS_INPUT_CHAR:
            queue.AppendValue(EVENT_CHAR, EventKey{event.a & 0xFFFF, event.b, s_os.modifiers});
            break;
        case OS_INPUT_DRIVER_ERROR:
            queue.Append(EVENT_DRIVER_ERROR, {});
            break;
        case OS_INPUT_DEVICE_RESET:
            queue.Append(EVENT_DEVICE_RESET, {});
            break;
        case OS_INPUT_DPI:
            queue.AppendValue(EVENT_DPI, Coord2u{static_cast<u32>(event.x), static_cast<u32>(event.y)});
            break;
        case OS_INPUT_IME_CANDIDATES_CHANGED:
            AppendPayload(queue, EVENT_IME_CANDIDATES_CHANGED, event.data, &EventImeCandidates::stringBytes);
            break;
        case OS_INPUT_IME_CANDIDATES_OPENED:
            AppendPayload(queue, EVENT_IME_CANDIDATES_OPENED, event.data, &EventImeCandidates::stringBytes);
            break;
        case OS_INPUT_IME_CANDIDATES_CLOSED:
            queue.Append(EVENT_IME_CANDIDATES_CLOSED, {});
            break;
        case OS_INPUT_IME_CHAR:
            queue.AppendValue(EVENT_IME_CHAR, EventKey{event.a & 0xFFFF, event.b, s_os.modifiers});
            break;
        case OS_INPUT_IME_STATE:
            queue.AppendValue(EVENT_IME_STATE, EventImeState{static_cast<u32>(event.x), event.a, event.b});
            break;
        case OS_INPUT_IME_READING:
            AppendPayload(queue, EVENT_IME_READING, event.data, &EventImeReading::stringBytes);
            break;
        case OS_INPUT_IME_READING_CLOSED:
            queue.Append(EVENT_IME_READING_CLOSED, {});
            break;
        case OS_INPUT_IME_SELECTION:
            queue.AppendValue(EVENT_IME_SELECTION, EventImeSelection{static_cast<u32>(event.x), event.a, event.b});
            break;
        case OS_INPUT_IME_COMPOSITION:
            AppendPayload(queue, EVENT_IME_COMPOSITION, event.data, &EventImeComposition::dataBytes);
            break;
        case OS_INPUT_KEY_DOWN:
        case OS_INPUT_KEY_UP:
            OnKey(queue, event.type == OS_INPUT_KEY_DOWN, event.a, event.b, static_cast<u32>(event.x));
            break;
        case OS_INPUT_FOCUS_LOST:
            queue.Append(EVENT_FOCUS_LOST, {});
            break;
        case OS_INPUT_MOUSE_DELTA:
            queue.AppendValue(EVENT_MOUSE_DELTA,
                              MouseEvent(EVENT_MOUSE_NO_BUTTON, 0, NormaliseDelta(event.x, event.y)));
            break;
        case OS_INPUT_MOUSE_DOWN:
            OnMouseDown(queue, event);
            break;
        case OS_INPUT_MOUSE_LEAVE:
            queue.Append(EVENT_MOUSE_LEAVE, {});
            break;
        case OS_INPUT_MOUSE_MOVE:
            OnMouseMove(queue, event);
            break;
        case OS_INPUT_MOUSE_UP:
            OnMouseUp(queue, event);
            break;
        case OS_INPUT_MOUSE_RELEASED:
            OnMouseReleased(queue);
            break;
        case OS_INPUT_MOUSE_WHEEL:
            OnMouseWheel(queue, event);
            break;
        case OS_INPUT_WINDOW_MOVE:
            queue.AppendValue(EVENT_WINDOW_MOVE, Coord2i{event.x, event.y});
            break;
        case OS_INPUT_25:
            queue.Append(EVENT_INPUT_37, {});
            break;
        case OS_INPUT_ACTIVATE_PROGRAM:
            queue.AppendValue(EVENT_ACTIVATE, u32{event.a != 0});
            break;
        case OS_INPUT_ACTIVATE:
            if (!event.a) OnDeactivate(queue);
            break;
        case OS_INPUT_FOCUS_GAINED:
            queue.Append(EVENT_FOCUS_GAINED, {});
            break;
        case OS_INPUT_CLIENT_SIZE:
            s_os.clientSize = {static_cast<u32>(event.x), static_cast<u32>(event.y)};
            queue.AppendValue(EVENT_CLIENT_SIZE, s_os.clientSize);
            break;
        case OS_INPUT_TOUCH_RELEASED:
        case OS_INPUT_TOUCH_DOWN:
        case OS_INPUT_TOUCH_MOVE:
        case OS_INPUT_TOUCH_UP:
            OnTouch(queue, event);
            break;
        default:
            break;
    }
}

// ---- Gamepads ----

void ComparePad(CEvtQueue& queue, u32 pad, const OsGamepadState& state) {
    OsGamepadState& old = s_os.pads[pad];
    const auto compareAxis = [&](u32 axis, Coord2f before, Coord2f now) {
        if (before != now) queue.AppendValue(EVENT_PAD_AXIS, EventPadAxis{pad, axis, now.x, now.y});
    };
    compareAxis(0, {old.leftX, old.leftY}, {state.leftX, state.leftY});
    compareAxis(1, {old.rightX, old.rightY}, {state.rightX, state.rightY});
    compareAxis(2, {old.leftTrigger, 0}, {state.leftTrigger, 0});
    compareAxis(3, {old.rightTrigger, 0}, {state.rightTrigger, 0});
    const u32 changed = old.buttons ^ state.buttons;
    for (u32 button = 0; button < 32; ++button) {
        if (!(changed >> button & 1)) continue;
        const bool isDown = state.buttons >> button & 1;
        queue.AppendValue(isDown ? EVENT_PAD_BUTTON_DOWN : EVENT_PAD_BUTTON_UP, EventPadButton{pad, button});
    }
    old = state;
}

void PollPad(CEvtQueue& queue, u32 pad) {
    OsGamepadState state;
    bool& isConnected = s_os.padIsConnected[pad];
    if (OsGamepadGetState(pad, &state)) {
        if (!std::exchange(isConnected, true)) queue.AppendValue(EVENT_PAD_CONNECTED, EventPad{pad});
        ComparePad(queue, pad, state);
    } else if (isConnected) {
        ComparePad(queue, pad, {});
        isConnected = false;
        queue.AppendValue(EVENT_PAD_DISCONNECTED, EventPad{pad});
    }
}

template <class T>
T ReadPayload(const EvtRecord& record) {
    T value;
    std::memcpy(&value, record.payload.data(), sizeof value);
    return value;
}

}  // namespace

void EvtOsPump(CEventContext* context) {
    CEvtQueue& queue = context->m_queue;
    const bool isPlayback = context->m_flags & EVT_PLAYBACK;
    bool quit = false;
    while (!quit && OsInputPumpMessage(&quit)) {
    }
    for (OsInputEvent event; OsInputGetEvent(&event);) {
        // A played back run brings its own input; what comes in now would lead it astray.
        if (!isPlayback || event.type == OS_INPUT_DRIVER_ERROR)
            Translate(queue, event);
        else
            MemFree(event.data);
    }
    if (!isPlayback) {
        for (u32 pad = 0; pad < OS_INPUT_MAX_GAMEPADS; ++pad)
            PollPad(queue, pad);
        OsInputPollProviders(
            [](const OsInputEvent& event, void* argument) { Translate(*static_cast<CEvtQueue*>(argument), event); },
            &queue);
    }
    if (quit) queue.Append(EVENT_QUIT, {});
}

void EvtOsOnDeliver(const EvtRecord& record) {
    switch (record.id) {
        case EVENT_DPI:
            s_asyncState.dpi = ReadPayload<Coord2u>(record);
            break;
        case EVENT_KEY_DOWN:
            s_asyncState.keys.SetBit(ReadPayload<EventKey>(record).key);
            break;
        case EVENT_KEY_UP:
            s_asyncState.keys.ClearBit(ReadPayload<EventKey>(record).key);
            break;
        case EVENT_MOUSE_DOWN:
        case EVENT_MOUSE_UP:
        case EVENT_MOUSE_MOVE:
        case EVENT_MOUSE_WHEEL: {
            const EventMouse mouse = ReadPayload<EventMouse>(record);
            s_asyncState.point = mouse.point;
            s_asyncState.buttonState = mouse.buttonState;
            break;
        }
        case EVENT_CLIENT_SIZE:
            s_asyncState.clientSize = ReadPayload<Coord2u>(record);
            break;
        case EVENT_IME_STATE:
            s_asyncState.ime = ReadPayload<EventImeState>(record);
            break;
    }
}

Coord2u EventGetDpi() {
    return s_asyncState.dpi;
}
Coord2u EventGetClientSize() {
    return s_asyncState.clientSize;
}
bool EvtOsIsKeyDown(u32 key) {
    ASSERT(key < KEYS);
    return s_asyncState.keys.IsSet(key);
}
bool EvtOsIsButtonDown(u32 button) {
    ASSERT(button < BUTTONS);
    return s_asyncState.buttonState >> button & 1;
}
bool EvtOsIsKeyToggled(u32 key) {
    return OsKeyIsToggled(key);
}
u32 EventGetImeState() {
    return s_asyncState.ime.state;
}
u32 EventGetImeLanguage() {
    return s_asyncState.ime.language;
}
void EventSetImeState(const EventImeState& state) {
    s_asyncState.ime = state;
}

bool EventRequestMouseCapture(u32 button) {
    CEventContext* context = EventContextGetActive();
    if (context->m_flags & EVT_PLAYBACK) return true;
    ASSERT(s_asyncState.buttonState);
    const u32 bit = 1u << button;
    if (!(s_os.buttons & bit) || !OsInputCaptureBegin()) return false;
    if (s_os.capturedBy & bit) return true;
    s_os.capturedBy |= bit;
    if (s_os.capturedBy == bit) context->m_queue.AppendValue(EVENT_MOUSE_CAPTURE, u32{0});
    return true;
}
