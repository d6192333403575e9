#pragma once
#include "Frame/FrApi.h"

// Which cursor is shown, and the drag frame that follows the pointer.

struct Frame;

struct FrameCursorPart {};

void FrameCursorInit(Frame* frame);
void FrameCursorDestroy(Frame* frame);
void FrameActivateCursor(Frame* frame);     // of the hovered frame; null = the default one
void FrameSetDefaultCursor(u32 cursor);     // EFrameCursor, shown while no frame has the cursor
void FrameCursorSetPointer(Coord2f point);  // fractions of the screen
