#pragma once
#include <optional>

#include "Event/EventInput.h"
#include "Frame/FrApi.h"

// The pointer: which frame is under it, who gets presses and moves, drag and drop, and menus that close
// when the player clicks elsewhere. The gamepad's virtual pointer goes the same way.

struct Frame;

// Beside the mouse flags of every frame: a row of clicks may begin on this one and go on with its parent or siblings.
constexpr u32 FRAME_MOUSE_OF_PARENT = 0x80;
constexpr u32 FRAME_MOUSE_ALWAYS = 0x100;  // no modal frame shuts it out

constexpr u32 MOUSE_REACTION_MS = 300;  // which people need to see that something has changed

struct FrameMousePart {
    u32 m_mouseFlags = FRAME_MOUSE_DEFAULT;
    u32 m_buttonState = 0;           // buttons pressed on the frame and not yet released
    std::optional<u32> m_changedMs;  // when it last began to mean something else
};

void MouseOnDeltaEvent(const EventMouse& event);
void MouseOnDownEvent(const EventMouse& event);
void MouseOnFocusLostEvent();
void MouseOnLeaveEvent();
void MouseOnMoveEvent(const EventMouse& event);
void MouseOnUpEvent(const EventMouse& event);
void MouseOnWheelEvent(const EventMouse& event);

void MouseUpdate(u32 nowMs);   // once a drawn frame: what lies under a resting pointer may have changed
void MouseInvalidate();        // it has
u32 MouseGetTime();            // of the frame that was drawn last
bool MouseCancelKey(u32 key);  // Escape ends a drag or closes a menu

void MouseOnFrameCreated(Frame* frame);
void MouseOnStateChange(Frame* frame, u32 state, u32 changed);
void MouseOnFrameDestroy(Frame* frame);

// ---- For the gamepad ----
void MouseRequestPointerMode(bool on);  // waits until no button is down
void MouseSetMovesSuspended(bool resume);
void MouseHideCursor();
u32 MouseMsSinceActivity();
bool MouseGoesOnSince(u32 ms);  // whether he still clicks in the same place as before that time
void MousePointerButtonDown(Coord2f point, u32 buttonState, u32 flags);
void MousePointerButtonUp(Coord2f point, u32 buttonState);
void MousePointerMove(Coord2f point, u32 buttonState);
void MousePointerWheel(Coord2f point, f32 scroll, f32 wheel);
Frame* MouseGetDragTarget();
Frame* MouseGetFocusFrame();
