#include "Frame/FrInternal.h"

void FrameTextDestroy(Frame*) {}

f32 FrameGetTextStyleHeight(i32 style) {
    ASSERT(style != FRAME_TEXT_STYLE_DEFAULT);
    return 14 * FrameGetScreen().pixelSize;  // the built-in font
}
