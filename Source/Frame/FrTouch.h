#pragma once
#include "Event/EventInput.h"
#include "Frame/FrApi.h"

// Touches: each stays with the frame that it began on.

struct Frame;

struct FrameTouchPart {
    u32 m_touchFlags = 0;
    u32 m_touchState = 0;  // touches that the frame holds
};

void TouchOnDownEvent(const EventTouch& event);
void TouchOnMoveEvent(const EventTouch& event);
void TouchOnUpEvent(const EventTouch& event);
void TouchOnCancelEvent(const EventTouch& event);

void FrameTouchDestroying(Frame* frame);  // cancels its touches
