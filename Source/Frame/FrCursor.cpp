#include "Frame/FrInternal.h"

namespace {

i32 s_showCount;  // shown while not below 0
Coord2f s_pointer;
FrameId s_dragFrame;
Size2f s_dragOffset;

Coord2f DragFramePosition() {
    const Size2f screen = FrameGetScreen().size;
    return {s_pointer.x * screen.width - s_dragOffset.width, s_pointer.y * screen.height - s_dragOffset.height};
}

}  // namespace

void FrameCursorInit(Frame*) {}

void FrameCursorDestroy(Frame*) {}

void FrameActivateCursor(Frame*) {}

void FrameSetDefaultCursor(u32 cursor) {
    ASSERT(cursor < FRAME_CURSORS);
}

void FrameCursorSetPointer(Coord2f point) {
    s_pointer = point;
    if (FrameIsValid(s_dragFrame)) FrameMove(s_dragFrame, DragFramePosition());
}

void FrameShowCursor(bool show) {
    const bool shown = FrameIsCursorShown();
    s_showCount += show ? 1 : -1;
    if (show != shown) FrameBroadcast(FRAME_MSG_CURSOR_SHOW, show);
}

bool FrameIsCursorShown() {
    return s_showCount >= 0;
}

FrameId FrameCreateDragFrame(u32 styles, FrameMsgProc proc, FrameParam createParam, Size2f size, Size2f grabOffset) {
    ASSERT(proc && !FrameIsValid(s_dragFrame));
    s_dragOffset = grabOffset;
    s_dragFrame = FrameCreate(FRAME_ROOT, styles | FRAME_STYLE_POPUP, FRAME_CHILD_DRAG, proc, createParam);
    if (!FrameIsValid(s_dragFrame)) return s_dragFrame;
    FrameSetMouseFlags(s_dragFrame, 0, FRAME_ALL_FLAGS);
    FrameSetRect(s_dragFrame, DragFramePosition(), size);
    return s_dragFrame;
}

void FrameDestroyDragFrame() {
    if (FrameIsValid(s_dragFrame)) FrameClose(s_dragFrame);
    s_dragFrame = 0;
}
