#pragma once
#include "Event/EventInput.h"
#include "Frame/FrApi.h"

// Title bar, borders and buttons of windows: moving, sizing, closing, and their texts.

struct Frame;

void NonclientEnter(Frame* frame);
void NonclientLeave();
void NonclientPress(Frame* frame, const EventMouse& event, u32 element);
void NonclientMove(Frame* frame, const EventMouse& event, u32 element);
void NonclientRelease(Frame* frame, const EventMouse& event, u32 element);

void FrameGetNonclientElements(const Frame* frame, u32* clickElement, u32* trackElement);
void FrameNonclientRedecode();  // another language
void FrameNonclientDestroy(Frame* frame);
