#pragma once
#include "Graphics/GrFont.h"

// The fonts of the interface. Which one a text gets depends on the language and on the size steps, and so
// does the scale of the whole interface.

struct FrameFont {
    HGrFont font;    // kept by this module
    f32 height;      // of a line, in frame units
    u32 flags;       // EGrTextFlag, of every text in this font
    f32 lineOffset;  // added to the position of a line; whole pixels
};
FrameFont FrameFontGet(u32 font);  // built when it is first asked for

void FrameFontSetScale(f32 scale);  // wanted scale, at least 1: picks the size step
f32 FrameFontGetScale();            // the scale that the fonts really give
void FrameFontSetLanguage(u32 language);
i32 FrameFontGetScaleStep();  // sizes that the display's scaling adds
void FrameFontSetResolutionStep(i32 step);
i32 FrameFontGetResolutionStep();
void FrameFontSetTextSize(i32 step);
void FrameFontReset();  // closes all fonts
