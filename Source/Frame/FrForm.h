#pragma once
#include "Frame/FrApi.h"

// Forms say where the children of a window go: tables from form files or from code.

struct Frame;

constexpr u32 FRAME_NO_FORM = 0xFFFFFFFF;

struct FrameFormPart {
    i32 m_ctlSpec = -1;              // the frame's own entry in its parent's form
    u32 m_formHash = FRAME_NO_FORM;  // the form applied to this frame
};

// Sizes of 0 mean that the form doesn't say.
Coord2i FrameGetFormDefSize(const Frame* frame);  // of the form applied to the frame
Coord2i FrameGetCtlDefSize(const Frame* frame);   // of the frame's entry
Coord2i FrameFormSize(const Frame* frame, Coord2i container);
// From the container's top left corner to the control's, y downwards. `origin` is that corner on the screen.
Coord2i FrameFormPlace(const Frame* frame, Coord2i origin, Coord2i container, Coord2i size);
