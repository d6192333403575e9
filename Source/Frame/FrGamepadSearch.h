#pragma once
#include "Frame/FrInternal.h"

// Which control lies next in a direction: where the gamepad's pointer jumps to.

enum EFlickDir : u32 { FLICK_LEFT, FLICK_RIGHT, FLICK_UP, FLICK_DOWN, FLICK_DIR_COUNT };

constexpr u32 GAMEPAD_POINTER_FLAGS = FRAME_MOUSE_LEFT | FRAME_MOUSE_HOVER;  // a control has one of them

inline Coord2f GamepadGetCenter(const Rect4f& rect) {
    return {(rect.left + rect.right) / 2, (rect.bottom + rect.top) / 2};
}
Rect4f GamepadGetVisibleRect(const Frame* frame);  // turned inside out when nothing of it is

// Among the frames below `scope`; null when the direction leads nowhere. The way begins at `origin`, or at the pointer
// when there is none or it is no control.
Frame* GamepadFindNext(const Frame* scope, const Frame* origin, const Rect4f& pointer, u32 flickDir);
