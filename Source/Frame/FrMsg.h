#pragma once
#include <concepts>
#include <type_traits>

#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// Messages of the widget engine. A frame behaves through a chain of classes, each of which is one
// procedure; a message goes to the most derived class, and what that one leaves alone it hands down
// with FrameDefProc. Everything is a direct call on the interface's thread, and any handler may destroy
// any frame, so ids that are kept across a call are tested with FrameIsValid.
//
// Coordinates are frame units (a screen pixel divided by the interface scale); x grows to the right,
// y grows upwards. Insets and borders stand in the order left, bottom, right, top.

using HFrameImageList = THandle<struct HFrameImageListTag>;

using FrameId = u32;  // 0 names no frame; many functions read it as the root

// One word as wide as an address that holds a whole number of 32 bits or a pointer: the parameter of a
// message or a notification, a create parameter, the data of a drag. Which of the two it is, the message
// says. Numbers and pointers turn into it by themselves; a float or a record travels by pointer.
//
//   FrameNotify(frameId, CTL_SLIDER_NOTIFY_CHANGE, value);
//   if (FrameParam(msg).Value()) ...
class FrameParam {
public:
    constexpr FrameParam() = default;
    FrameParam(const void* pointer) : m_word(reinterpret_cast<std::uintptr_t>(pointer)) {}
    template <class T>
    requires std::integral<T> || std::is_enum_v<T>
    constexpr FrameParam(T value) : m_word(static_cast<u32>(value)) {}
    template <class R, class... Args>
    FrameParam(R (*function)(Args...)) : m_word(reinterpret_cast<std::uintptr_t>(function)) {}

    constexpr u32 Value() const { return static_cast<u32>(m_word); }
    constexpr explicit operator bool() const { return m_word; }
    template <class T>
    T* As() const {  // also for functions: param.As<u32(const void*)>()
        return reinterpret_cast<T*>(m_word);
    }
    constexpr bool operator==(const FrameParam&) const = default;

private:
    std::uintptr_t m_word = 0;
};

// ---- Procedures and classes ----

struct FrameHdr {
    FrameId frameId = 0;     // 0 while a message concerns a procedure and no frame (4, 5, 6)
    u32 msgId = 0;           // EFrameMsg, or a number of the class
    void** param = nullptr;  // the class's own word in this frame: its instance
    u32 styles = 0;
    u32 flags = 0;     // of the class in this frame
    u32 reserved = 0;  // place in the chain, for FrameDefProc
};

// `msg` is the record or the number of the message (FrameParam(msg).Value()), `out` where an answer goes.
// The result means nothing for the engine's own messages.
using FrameMsgProc = u32 (*)(const FrameHdr* hdr, const void* msg, void* out);

struct FrameClass {
    FrameMsgProc proc = nullptr;
    void* param = nullptr;
    u32 flags = 0;
};

constexpr u32 CLASS_FLAG_DISPATCHABLE = 0x80000000;  // the engine's; all other bits belong to the class

enum EFrameMsg : u32 {
    FRAME_MSG_DRAW_PART = 1,              // FrameMsgDrawPart
    FRAME_MSG_ACTIVATE = 2,               // value: this popup is now the active one, or no longer
    FRAME_MSG_CHAR = 3,                   // FrameMsgKey, the key being a UTF-16 unit
    FRAME_MSG_CLASS_CREATE = 4,           // FrameMsgClassCreate, to the procedure
    FRAME_MSG_CLASS_REGISTER = 5,         // to the procedure: make what all frames of the class share
    FRAME_MSG_CLASS_UNREGISTER = 6,       // to the procedure: the last frame is gone, release it
    FRAME_MSG_CLOSE = 7,                  // out u32: not 0 refuses
    FRAME_MSG_DRAW = 8,                   // FrameMsgDraw: add models to the layers it names
    FRAME_MSG_CREATE = 9,                 // FrameMsgCreate, to every class, base first
    FRAME_MSG_POST_CREATE = 10,           //
    FRAME_MSG_DESTROY = 11,               // to every class, most derived first; the children are gone
    FRAME_MSG_ENABLE = 12,                // value
    FRAME_MSG_GAMEPAD_CONNECTED = 13,     // subscribe; FrameMsgGamepadPad
    FRAME_MSG_GAMEPAD_DISCONNECTED = 14,  // subscribe; FrameMsgGamepadPad
    FRAME_MSG_GAMEPAD = 15,               // FrameMsgGamepad; out u32: not 0 takes it
    FRAME_MSG_GAMEPAD_STICK = 16,         // FrameMsgGamepadStick; out u32: not 0 takes it
    FRAME_MSG_GAMEPAD_BUTTON_DOWN = 17,   // FrameMsgGamepadButton; out u32: not 0 takes it
    FRAME_MSG_GAMEPAD_BUTTON_UP = 18,     // FrameMsgGamepadButton; out u32: not 0 takes it
    FRAME_MSG_GAMEPAD_TARGET = 19,        // Coord2f, the pointer in the frame; out FrameGamepadTarget
    FRAME_MSG_GAMEPAD_NAVIGATE = 20,      // FrameMsgGamepadNavigate; out u32: not 0 takes it
    FRAME_MSG_GET_INSETS = 21,            // out Rect4f, at first 0
    FRAME_MSG_HIT_TEST = 22,              // FrameMsgHitTest of the client rectangle
    FRAME_MSG_HIT_TEST_FRAME = 23,        // FrameMsgHitTest of the whole frame
    FRAME_MSG_IME_CANDIDATE_CHANGE = 24,  // FrameMsgImeCandidates
    FRAME_MSG_IME_CANDIDATE_CLOSE = 25,   //
    FRAME_MSG_IME_CANDIDATE_OPEN = 26,    // FrameMsgImeCandidates
    FRAME_MSG_IME_STATE = 27,             // FrameMsgImeState
    FRAME_MSG_IME_READING_CLOSE = 28,     //
    FRAME_MSG_IME_READING = 29,           // FrameMsgImeReading
    FRAME_MSG_IME_LANGUAGE = 30,          // FrameMsgImeSelection: the input method moved the selection
    FRAME_MSG_IME_COMPOSITION = 31,       // FrameMsgImeComposition
    FRAME_MSG_KEY_DOWN = 32,              // FrameMsgKey
    FRAME_MSG_FOCUS = 33,                 // value: has the keyboard focus now, or no longer
    FRAME_MSG_KEY_UP = 34,                // FrameMsgKey, to the frame that got the press
    FRAME_MSG_OPACITY = 35,               // f32, only with FRAME_STATE_OWN_OPACITY
    FRAME_MSG_MOUSE_DOWN = 36,            // FrameMsgMouse
    FRAME_MSG_MOUSE_HOVER = 37,           // value: the pointer entered, or left
    FRAME_MSG_DRAG_END = 38,              // FrameMsgDrag, to the source; accept 0 = not dropped
    FRAME_MSG_DRAG_MOVE = 39,             // FrameMsgDrag, to the source
    FRAME_MSG_DROP = 40,                  // FrameMsgDrag, to the target
    FRAME_MSG_DRAG_HOVER = 41,            // value: is the drop target now, or no longer
    FRAME_MSG_DRAG_OVER = 42,             // FrameMsgDrag, to the target: write the answer into accept
    FRAME_MSG_NONCLIENT_ELEMENT = 43,     // FrameMsgNonclientElement
    FRAME_MSG_MOUSE_MOVE = 44,            // FrameMsgMouse
    FRAME_MSG_MOUSE_DELTA = 45,           // FrameMsgMouse with the motion of a locked pointer
    FRAME_MSG_MOUSE_UP = 46,              // FrameMsgMouse, to the frames that got the press
    FRAME_MSG_MOUSE_WHEEL = 47,           // FrameMsgMouse with the amount
    FRAME_MSG_SCROLL = 48,                // FrameMsgMouse with the amount, from the gamepad
    FRAME_MSG_NOTIFY = 49,                // FrameMsgNotify of a child
    FRAME_MSG_NOTIFY_SELF = 50,           // FrameMsgNotify; out u32: not 0 keeps it from the parent
    FRAME_MSG_MAXIMIZE = 51,              // FrameMsgMaximize
    FRAME_MSG_RECT_CHANGED = 52,          // FrameMsgRect
    FRAME_MSG_RENDER_3D = 53,             // FrameMsgRender3d, with FRAME_STYLE_NORMALIZED_INPUT
    FRAME_MSG_SHOW = 54,                  // value
    FRAME_MSG_LAYOUT = 55,                // FrameMsgLayout: place the children
    FRAME_MSG_MEASURE = 56,               // FrameMsgMeasure: say the wanted size
    FRAME_MSG_TEXT_STYLE = 57,            //
    FRAME_MSG_TEXT_READY = 58,            // FrameMsgTextReady
    FRAME_MSG_TIMER = 59,                 // FrameMsgTimer
    FRAME_MSG_TOUCH_UP = 60,              // FrameMsgTouch
    FRAME_MSG_TOUCH_DOWN = 61,            // FrameMsgTouch
    FRAME_MSG_TOUCH_MOVE = 62,            // FrameMsgTouch
    FRAME_MSG_TOUCH_CANCEL = 63,          // FrameMsgTouch
    FRAME_MSG_MOVE_BEGIN = 64,            // the window is being dragged by its title
    FRAME_MSG_MOVE_END = 65,              //
    FRAME_MSG_SIZE_BEGIN = 66,            // the window is being sized by its border
    FRAME_MSG_SIZE_END = 67,              //
    // Broadcasts: only frames that called FrameSubscribeMsg get them.
    FRAME_MSG_RENDER_BEGIN = 68,       // FrameMsgRenderBegin, once a drawn frame, before the timers
    FRAME_MSG_UPDATE = 69,             // FrameMsgUpdate, once an update
    FRAME_MSG_GAMEPAD_MODE = 70,       // FrameMsgGamepadMode
    FRAME_MSG_GAMEPAD_POINTER = 71,    // value: the virtual pointer is on, or off
    FRAME_MSG_GAMEPAD_BINDINGS = 72,   //
    FRAME_MSG_GAMEPAD_MODIFIER = 73,   // FrameMsgGamepadModifier
    FRAME_MSG_IME_STATE_CHANGED = 74,  // FrameMsgImeStateChanged: another input language
    FRAME_MSG_KEYMAP_CHANGED = 75,     //
    FRAME_MSG_LANGUAGE = 76,           // FrameMsgLanguage: decode coded texts again
    FRAME_MSG_CURSOR_SHOW = 77,        // value
    FRAME_MSG_MOUSE_FOCUS = 78,        // FrameMsgMouseFocus
    FRAME_MSG_NET = 79,                // FrameMsgNet
    FRAME_MSG_EVENT_37 = 80,           //
    FRAME_MSG_PREPARE = 81,            // f32 seconds, at most 1: after layout, before drawing
    FRAME_MSG_RENDER_END = 82,         // after drawing, before the picture is shown
    FRAME_MSG_SCREEN_CHANGED = 83,     // another window size in pixels
    FRAME_MSG_EX = 84,                 // the first number that a class may use
};

// Raised by a child: it sees its own notification first (50), then its parent does (49).
enum EFrameNotify : u32 {
    FRAME_NOTIFY_CLOSE = 1,       // data u32*: not 0 keeps the frame
    FRAME_NOTIFY_CREATE = 2,      // FrameCreate has not returned yet
    FRAME_NOTIFY_DESTROY = 3,     // the frame and its children still answer
    FRAME_NOTIFY_SIZE = 4,        // its wanted size may have changed
    FRAME_NOTIFY_MOUSE_DOWN = 5,  // param FrameMsgMouse, in the child's coordinates
    FRAME_NOTIFY_TOUCH_DOWN = 6,  // param FrameMsgTouch
    FRAME_NOTIFY_EX = 7,          // the first number that a class may use
};

// ---- Records of the life of a frame ----

struct FrameMsgClassCreate {
    FrameId parentId;             // 0 for a frame without one
    u32* styles;                  // of the new frame; OR bits into it
    FrameParam createParam;       //
    FrameMsgProc* baseProc;       // to answer: the class below, preset to none
    u32* baseFlags;               // to answer: its class flags, preset to 0
    FrameParam* baseCreateParam;  // to answer: its create parameter, preset to this one's
};

struct FrameMsgCreate {
    FrameParam createParam;  // as given to FrameCreate; nothing for a class added later
};

struct FrameMsgNotify {
    FrameId frameId;
    i32 childCode;
    u32 notifyId;
    FrameParam param;
    FrameParam data;
};

struct FrameMsgTimer {
    u32 code;
    f32 elapsed;  // seconds since it was set; those of a timer that sets itself again add up to the time that passed
};

struct FrameMsgTextReady {
    u32 tag;
    const char16_t* text;  // valid during the message only
};

// ---- Records of layout and drawing ----

// The whole frame's rectangle counts from the client rectangle's corner, so its left and bottom are 0 or
// less. All layers and all points in input records have that same origin.
struct FrameMsgLayout {
    Size2f size;  // of the client rectangle
    Rect4f frameRect;
};

struct FrameMsgMeasure {
    Size2f maxSize;  // inside the insets; 100000 = no limit
    Size2f* size;    // to answer: the wanted size without insets; 0 on an axis = no opinion
};

struct FrameMsgRect {
    Coord2f position;  // in the parent's client rectangle
    Size2f size;
    Size2f parentSize;
};

struct FrameMsgHitTest {
    Coord2f point;
    Size2f size;
    i32* element;  // to answer: 0 lets the pointer through, else an EFrameElement
};

struct FrameMsgDraw {
    u32 layers;  // to build; bit n = layer n
    Size2f size;
    Rect4f clientRect;  // {0, 0, width, height}
    Rect4f frameRect;   // for borders, panels and backgrounds
    u32 clickElement;   // pressed and hovered EFrameElement of a window
    u32 trackElement;
};

struct FrameMsgDrawPart {
    u32 part;  // 0 is the background
    u32 state;
    Rect4f rect;
    u32 layer;
    FrameParam data;  // for the stock parts: where the HGrModel goes, or nothing
};

struct FrameMsgRender3d {
    f32 elapsed;      // seconds
    Rect4f viewport;  // as fractions of the screen
};

struct FrameTextLine {
    const char16_t* text;
    u32 charsDrawn;
    u32 charsUsed;  // with the character that broke the line
    Rect4f rect;
};

constexpr u32 FRAME_TEXT_PARAM_BOUNDS = 0x1;
constexpr u32 FRAME_TEXT_PARAM_CHARS = 0x2;
constexpr u32 FRAME_TEXT_PARAM_LINE_DATA = 0x4;
constexpr u32 FRAME_TEXT_PARAM_OFFSET = 0x8;

// What else a text layout reports; the flags say which pointers are set.
struct FrameTextParams {
    u32 flags = 0;
    Rect4f* bounds = nullptr;
    u32* chars = nullptr;                       // characters used
    TArray<FrameTextLine>* lineData = nullptr;  // appended
    Coord2f* offset = nullptr;                  // where the text before it ended; moved on
};

struct FrameMsgText {
    const char16_t* text;
    u32 length;  // STR_ALL = up to its end
    Rect4f rect;
    u32 layoutFlags;
    u32 textFlags;
    u32 extra;
    FrameTextParams* params;
    TArray<HGrModel>* models;
};

// ---- Records of input ----

// Points count from the client rectangle's bottom left corner. For a frame with
// FRAME_STYLE_NORMALIZED_INPUT they run from -1 to 1 across the client rectangle instead.
struct FrameMsgMouse {
    union {
        u32 button;  // 0 left, 1 middle, 2 right, 5 none
        f32 amount;  // wheel and scroll
    };
    u32 flags;  // EVENT_MOUSE_
    Coord2f point;
    u32 inside;       // the pointer is over this frame
    u32 buttonState;  // buttons that this frame holds; bit n = button n
    u32 modifiers;    // FRAME_MODIFIER_
};

struct FrameMsgDrag {
    Coord2f point;
    u32 dragType;
    FrameParam data;
    FrameParam accept;  // to the source the target's answer, to the target an i32* to write it to
    u32 modifiers;
    u32 doubleClick;
};

struct FrameMsgKey {
    u32 key;        // a key code, or a command of the remap table
    u32 repeat;     // 0 = the first press
    u32 modifiers;  // FRAME_MODIFIER_
};

constexpr u32 FRAME_MODIFIER_ALT = 0x1;
constexpr u32 FRAME_MODIFIER_CTRL = 0x2;
constexpr u32 FRAME_MODIFIER_SHIFT = 0x4;

struct FrameMsgTouch {
    u32 touch;  // 0 to 31
    u32 reserved;
    Coord2f point;
    u32 value;       // 1 on the press, and on moves over a frame that may hold several touches
    u32 touchState;  // touches that this frame holds; bit n = touch n
};

struct FrameMsgNonclientElement {
    u32 mouseFlags;  // as in FrameMsgMouse
    u32 changed;     // bit n = EFrameElement n
    u32 clickElement;
    u32 trackElement;
};

struct FrameMsgMaximize {
    FrameId frameId;
    u32 maximized;
};

struct FrameMsgImeState {
    u32 state;     // 0 closed, else indicator x 65536 + 1
    u32 language;  // 0 to 5
};

struct FrameMsgImeSelection {
    u32 caret;
    u32 start;
    u32 end;
};

struct FrameMsgImeCandidates {
    u32 vertical;
    u32 count;
    u32 firstLabel;
    i32 selection;  // or -1
    u32 pageStart;
    u32 pageSize;
    u32 pageCount;            // strings on this page
    u32 bytes;                // of the strings
    const char16_t* strings;  // one after the other
};

struct FrameMsgImeReading {
    u32 horizontal;
    u32 count;
    i32 marked;  // or -1
    u32 bytes;
    const char16_t* strings;
};

struct FrameImeRun {
    u32 start;
    u32 end;
    u32 attribute;
};

struct FrameMsgImeComposition {
    u32 start;
    u32 end;
    u32 caret;
    u32 composing;
    u32 interimChar;
    const char16_t* text;
    u32 chars;  // with the terminator
    const FrameImeRun* runs;
    u32 runCount;
};

struct FrameMsgGamepadPad {
    u32 pad;
};

struct FrameMsgGamepad {
    u32 pad;
    u32 action;  // EFrameGamepadAction
    u32 reserved;
};

struct FrameMsgGamepadStick {
    u32 pad;
    u32 action;  // 1 movement, 2 camera
    f32 x, y;
};

struct FrameMsgGamepadButton {
    u32 pad;
    u32 button;
};

struct FrameMsgGamepadNavigate {
    Coord2f point;      // of the pointer in the frame
    Coord2f direction;  // -1 or 1 on one axis
};

constexpr f32 FRAME_GAMEPAD_NO_POINT = 100000;

struct FrameGamepadTarget {
    FrameId redirectId = 0;
    Coord2f point{FRAME_GAMEPAD_NO_POINT, FRAME_GAMEPAD_NO_POINT};
    u32 abort = 0;
    u32 forDescendant = 0;  // asked because the pointer is to snap to a frame inside that is clipped away
    u32 claim = 0;          // bit 0
};

// ---- Records of the broadcasts ----

struct EventFrameInfo;  // of the event that draws (Event/Event.h)

struct FrameMsgRenderBegin {
    f32 elapsed;     // seconds, smoothed
    f32 rawElapsed;  // seconds
    EventFrameInfo* event;
};

struct FrameMsgUpdate {
    f32 elapsed;
    f32 rawElapsed;
};

struct FrameMsgGamepadMode {
    i32 pad;     // or -1
    u32 active;  // the player uses it now
};

struct FrameMsgGamepadModifier {
    u32 modifier;
    u32 active;
};

struct FrameMsgImeStateChanged {
    u32 oldLanguage;
    u32 newLanguage;
};

struct FrameMsgLanguage {
    u32 language;
    u32 flag;
};

struct FrameMsgMouseFocus {
    FrameId newId;
    FrameId oldId;  // 0 when that frame is gone
};

struct FrameMsgNet {
    u32 code;
    FrameParam source;
    u32 bytes;
    const void* data;  // valid during the broadcast only
};
