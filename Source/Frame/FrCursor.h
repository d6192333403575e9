#pragma once
#include "Frame/FrApi.h"

// The pointer's picture, drawn by the graphics card's own cursor or on top of the interface, and the drag frame
// that follows the pointer.

struct Frame;
struct FrameCursorArt;

struct FrameCursorPart {
    FrameCursorArt* m_cursorArt = nullptr;  // the frame's own cursor
};

void FrameCursorInit(Frame* frame);  // the first frame starts the module, the last one ends it
void FrameCursorDestroy(Frame* frame);
void FrameActivateCursor(Frame* frame);     // of the hovered frame; null = the default one
void FrameSetDefaultCursor(u32 cursor);     // EFrameCursor, shown while no frame has the cursor
void FrameCursorSetPointer(Coord2f point);  // fractions of the screen

void FrameCursorRebuild();  // the screen has another size or scale
void FrameCursorUpload();   // once a drawn frame, before anything is drawn
void FrameCursorDraw();     // after everything else
