#pragma once
#include "Event/EventInput.h"
#include "Frame/FrApi.h"

// A gamepad drives the interface with a virtual pointer: it glides with the stick, snaps to small controls,
// jumps between controls by direction and clicks like a mouse. Buttons are also keys, by tables.

struct Frame;

struct FrameGamepadPart {
    u32 m_gamepadFlags = 0;
    f32 m_gamepadMargin = 0;
    TArray<FrameGamepadKey> m_gamepadBindings;  // while the frame is the gamepad focus
};

void GamepadOnConnectEvent(const EventPad& event);
void GamepadOnDisconnectEvent(const EventPad& event);
void GamepadOnStickEvent(const EventPadAxis& event);
void GamepadOnButtonDownEvent(const EventPadButton& event);
void GamepadOnButtonUpEvent(const EventPadButton& event);
void GamepadUpdate(u32 nowMs, u32 elapsedMs);  // once a drawn frame
void GamepadShutdown();

// Keys that choose a level of bindings stop here.
bool GamepadKeyDownHook(const EventKey& event);
bool GamepadKeyUpHook(const EventKey& event);

u32 GamepadMsSinceInput();
void GamepadLeaveNavigation();  // the player uses the mouse
f32 GamepadGetPointerRadius();

void GamepadOnFrameCreated(Frame* frame);
void GamepadOnStateChange(Frame* frame, u32 state, u32 changed);
void GamepadOnFrameDestroy(Frame* frame);
