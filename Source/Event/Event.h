#pragma once
#include <span>

#include "Event/EventInput.h"

// The main loop. A context is a run of the game: its clock, its handlers, its timers and all module state
// (Base/Prop.h). It has no thread of its own: the workers of the I/O layer run its ticks, the interactive
// one, which owns the window, always on the same worker. A tick delivers, in this order, the elapsed time
// (EVENT_UPDATE), what was posted or typed since the last tick, the timers that are due, and EVENT_FRAME,
// on which the interface draws.
//
//   static void OnStart(const EventInfo&, const void*) { EventRegisterHandler(EVENT_FRAME, Draw, 0); }
//   EventContextCreate(OnStart, {}, nullptr);
//   IoWaitForExit();                                      // until EventQuit
//
// A run can be recorded and played back: everything that changes the game reaches it as an event.

enum EEvent : u32 {
    EVENT_ACTIVATE,       // u32: the program became the active one
    EVENT_UPDATE,         // u32: elapsed milliseconds
    EVENT_FRAME,          // u32: elapsed milliseconds; info.frame
    EVENT_CHAR,           // EventKey
    EVENT_START,          // EventStart
    EVENT_MOUSE_CAPTURE,  // u32: 0 a button took the pointer, 1 it gave it back
    EVENT_QUIT,
    EVENT_DESYNC,  // u32 recorded checksums [2], u32 current ones [2]: the played back run went another way
    EVENT_DRIVER_ERROR,
    EVENT_DEVICE_RESET,
    EVENT_DPI,  // Coord2u
    EVENT_PAD_CONNECTED,
    EVENT_PAD_DISCONNECTED,  // EventPad
    EVENT_PAD_AXIS,          // EventPadAxis
    EVENT_PAD_BUTTON_DOWN,
    EVENT_PAD_BUTTON_UP,           // EventPadButton
    EVENT_IME_CANDIDATES_CHANGED,  // EventImeCandidates
    EVENT_IME_CANDIDATES_CLOSED,
    EVENT_IME_CANDIDATES_OPENED,
    EVENT_IME_CHAR,     // EventKey
    EVENT_IME_STATE,    // EventImeState
    EVENT_IME_READING,  // EventImeReading
    EVENT_IME_READING_CLOSED,
    EVENT_IME_SELECTION,    // EventImeSelection
    EVENT_IME_COMPOSITION,  // EventImeComposition
    EVENT_CONTEXT_INIT,
    EVENT_KEY_DOWN,
    EVENT_KEY_UP,  // EventKey
    EVENT_FOCUS_LOST,
    EVENT_MOUSE_DELTA,  // EventMouse, of a captured pointer
    EVENT_MOUSE_DOWN,
    EVENT_MOUSE_LEAVE,
    EVENT_MOUSE_MOVE,
    EVENT_MOUSE_UP,
    EVENT_MOUSE_WHEEL,
    EVENT_WINDOW_MOVE,  // Coord2i
    EVENT_MESSAGE,      // EventMessage
    EVENT_INPUT_37,
    EVENT_FOCUS_GAINED,
    EVENT_CLIENT_SIZE,  // Coord2u
    EVENT_READY,
    EVENT_TIMER,  // not an event for handlers
    EVENT_TOUCH_CANCEL,
    EVENT_TOUCH_DOWN,
    EVENT_TOUCH_MOVE,
    EVENT_TOUCH_UP,  // EventTouch
    EVENTS,
};

struct EventStart {  // the creation data follows
    u64 fileTime;
    u32 timeMs;
    u32 bytes;
};

struct EventMessage {  // the data follows
    u32 messageId;
    u32 source;
    u32 bytes;
    const void* Data() const { return this + 1; }
};

struct EventFrameInfo {
    // Of the game's state, to find where a played back run goes astray. Left at 0, the random numbers tell.
    u32 checksums[2] = {};
    u32 requestedWait = 600000;  // milliseconds that the context could do without a tick
};

constexpr u32 EVENT_INFO_REPLAYED = 1;
constexpr u32 EVENT_INFO_SOURCED = 2;  // first happened in this run, not in a recording

struct EventInfo {
    u32 flags = 0;
    u32 id = 0;
    u32 bytes = 0;                    // of the payload
    u32* handled = nullptr;           // set it to keep the event from the handlers that follow
    EventFrameInfo* frame = nullptr;  // of EVENT_FRAME
};
using EventHandler = void (*)(const EventInfo& info, const void* payload);

class CEventContext;

// ---- Contexts ----
// The create handler gets EVENT_START with a copy of the data. With a file name the run is recorded.
CEventContext* EventContextCreate(EventHandler createHandler, std::span<const u8> data, const char16_t* recordFileName);
CEventContext* EventContextCreatePlayback(EventHandler createHandler, const char16_t* recordFileName);
CEventContext* EventContextGetActive();  // of the calling thread
bool EventContextIsPlayback();
void EventContextSetMapId(u32 mapId);                 // for crash reports
void EventContextEnd();                               // ends the calling thread's context
void EventQuit();                                     // ends the program; any thread. A played back run ends by itself
void EventSetFrameRateLimit(u32 fps);                 // 0: none
bool EventIsFrameLate();                              // the next one will follow without a rest
void EventSetInteractiveDestroyHook(void (*hook)());  // called once, before the modules lose their state

// ---- Handlers and messages ----
// Higher priorities are called first. Both act on the calling thread's context.
void EventRegisterHandler(u32 id, EventHandler handler, i32 priority);
void EventUnregisterHandler(u32 id, EventHandler handler);
// Any thread. Delivered with the next tick; false when the context is already ending.
bool EventPost(CEventContext* context, u32 source, u32 messageId, const void* data, u32 bytes);

// ---- Timers ----
struct EventTimer {
    void* argument;
    f32 seconds;  // since the timer was created
    f32 milliseconds;
};
using EventTimerHandler = void (*)(const EventTimer& timer);
void EventTimerCreate(f32 delaySeconds, EventTimerHandler handler, void* argument);  // fires once
void EventTimerCancel(EventTimerHandler handler, void* argument);

// ---- Recordings ----
// A run of the whole client becomes a test of it:
//
//   ./play record=/tmp/run.rec      play, then quit
//   ./play playback=/tmp/run.rec    the same run again, without the network and as fast as it goes
//
// A recording ends with the program, or with the fault that it led to, and is given up beyond 5 MiB: half an hour of
// play. It holds what was typed, but no passwords (EventSecret.h). It plays back in the same build, with the
// preferences and options that it began with. Input that comes in meanwhile is ignored, but for closing the window.
// When a run goes another way than the recorded one, the log tells the time, and the program ends with exit code 1:
bool EventPlaybackIsAstray();

// Any thread tells when a file that the run waited for was there, so that a played back run waits as well.
void EventStreamReady(CEventContext* context, u32 streamId);
// Feeds recorded events to a played back run. `bytes` becomes what was used; false when it takes no more.
bool EventStreamData(CEventContext* context, const void* data, u32* bytes);

// ---- State of the input, as far as it was delivered ----
Coord2u EventGetDpi();
Coord2u EventGetClientSize();
bool EvtOsIsKeyDown(u32 key);
bool EvtOsIsButtonDown(u32 button);
bool EvtOsIsKeyToggled(u32 key);  // Caps Lock only
u32 EventGetImeState();
u32 EventGetImeLanguage();
void EventSetImeState(const EventImeState& state);
// Holds the pointer while the button stays down: EVENT_MOUSE_DELTA tells its motion. False when refused.
bool EventRequestMouseCapture(u32 button);
