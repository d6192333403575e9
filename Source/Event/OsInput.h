#pragma once
#include <string_view>

#include "Base/Coord.h"

// Input as the system gives it, before it becomes events. Window messages are kept in a queue and turned
// into plain records; gamepads are read, and input providers (a platform's overlay) add records of their
// own. Only the thread that owns the game window calls these.

enum EOsInput : u32 {
    OS_INPUT_CHAR,    // a character, b repeated
    OS_INPUT_DEVICE,  // a 1 arrived, 0 gone
    OS_INPUT_DRIVER_ERROR,
    OS_INPUT_DEVICE_RESET,
    OS_INPUT_DPI,                     // x, y
    OS_INPUT_IME_CANDIDATES_CHANGED,  // data
    OS_INPUT_IME_CANDIDATES_OPENED,   // data
    OS_INPUT_IME_CANDIDATES_CLOSED,
    OS_INPUT_IME_CHAR,
    OS_INPUT_IME_STATE,    // x, a state, b language
    OS_INPUT_IME_READING,  // data
    OS_INPUT_IME_READING_CLOSED,
    OS_INPUT_IME_SELECTION,    // x caret, a start, b end
    OS_INPUT_IME_COMPOSITION,  // data
    OS_INPUT_KEY_DOWN,         // a key, b repeated, x the Latin letter or sign that it types
    OS_INPUT_KEY_UP,
    OS_INPUT_FOCUS_LOST,
    OS_INPUT_MOUSE_DELTA,  // x, y motion of a captured pointer
    OS_INPUT_MOUSE_DOWN,   // x, y, a button, b double click
    OS_INPUT_MOUSE_LEAVE,
    OS_INPUT_MOUSE_MOVE,  // x, y
    OS_INPUT_MOUSE_UP,
    OS_INPUT_MOUSE_RELEASED,  // all buttons
    OS_INPUT_MOUSE_WHEEL,     // x, y, a signed amount
    OS_INPUT_WINDOW_MOVE,     // x, y
    OS_INPUT_25,
    OS_INPUT_ACTIVATE_PROGRAM,  // a
    OS_INPUT_ACTIVATE,          // a
    OS_INPUT_FOCUS_GAINED,
    OS_INPUT_CLIENT_SIZE,  // x, y
    OS_INPUT_TIMER,
    OS_INPUT_TOUCH_RELEASED,  // all touches
    OS_INPUT_TOUCH_DOWN,      // x, y, a touch
    OS_INPUT_TOUCH_MOVE,
    OS_INPUT_TOUCH_UP,
};

struct OsInputEvent {  // pixels of the client area, y downwards
    u32 type = 0;
    i32 x = 0, y = 0;
    u32 a = 0, b = 0;
    void* data = nullptr;  // from MemAlloc; whoever takes the event frees it
};

// ---- The game window ----
bool OsInputHasWindow();
bool OsInputPumpMessage(bool* quit);  // handles one message; false when none is waiting
bool OsInputGetEvent(OsInputEvent* event);
void OsInputPost(const OsInputEvent& event);  // behind those that wait
bool OsInputCaptureBegin();  // hides the pointer and holds it in place
void OsInputCaptureEnd();

// ---- Keys as they are at this moment ----
bool OsKeyIsDown(u32 key);       // Alt, Ctrl, Shift, Space and the right arrow only
bool OsKeyIsToggled(u32 key);    // Caps Lock only
char16_t OsKeyGetChar(u32 key);  // what the key's place gives in the user's layout; 0 for none
u32 OsKeyGetShortcut(u32 key);   // which key it is together with Ctrl: the one whose letter stands on it

// ---- Input methods, for the control that is edited (Event/Ime.h) ----
void OsInputImeSetText(std::u16string_view text);  // without its terminator
void OsInputImeSetSelection(u32 caret, u32 start, u32 end);
void OsInputImeSetCaretRect(const Rect4i& rect);  // in the client area; the method's own windows open there
void OsInputImeSendPageDown();                    // to the method's list of candidates
void OsInputImeSendPageUp();

// ---- Gamepads ----
constexpr u32 OS_INPUT_MAX_GAMEPADS = 4;

enum EOsGamepadButton : u32 {  // bits of OsGamepadState::buttons
    OS_PAD_A = 1,
    OS_PAD_B,
    OS_PAD_X,
    OS_PAD_Y,
    OS_PAD_START,
    OS_PAD_BACK,
    OS_PAD_LEFT_SHOULDER,
    OS_PAD_RIGHT_SHOULDER,
    OS_PAD_LEFT_TRIGGER,
    OS_PAD_RIGHT_TRIGGER,
    OS_PAD_LEFT_STICK,
    OS_PAD_RIGHT_STICK,
    OS_PAD_DOWN,
    OS_PAD_LEFT,
    OS_PAD_UP,
    OS_PAD_RIGHT,
};

struct OsGamepadState {  // sticks -1 to 1, y upwards; triggers 0 to 1
    f32 leftX = 0, leftY = 0;
    f32 rightX = 0, rightY = 0;
    f32 leftTrigger = 0, rightTrigger = 0;
    u32 buttons = 0;
};
bool OsGamepadGetState(u32 index, OsGamepadState* state);  // false when it isn't there
u32 OsGamepadGetApi(u32 index);                            // 2 when gamepads can be read, else 1

// ---- Input providers ----
class IOsInputProvider {
public:
    using Translate = void (*)(const OsInputEvent& event, void* argument);
    virtual void Poll(Translate translate, void* argument) = 0;
    virtual bool IsKeyboardAvailable() = 0;
    virtual bool ShowKeyboard(const Rect4i& place) = 0;  // for the text there, in the client area
    virtual void HideKeyboard() = 0;

protected:
    ~IOsInputProvider() = default;
};
void OsInputAddProvider(IOsInputProvider* provider, u32 priority);
void OsInputRemoveProvider(IOsInputProvider* provider);
void OsInputPollProviders(IOsInputProvider::Translate translate, void* argument);
bool OsInputOskShow(const Rect4i& place);  // an on-screen keyboard; false when there is none
void OsInputOskHide();
