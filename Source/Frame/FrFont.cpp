#include "Frame/FrFont.h"

void FrameFontSetScale(f32) {}

f32 FrameFontGetScale() {
    return 1;
}
