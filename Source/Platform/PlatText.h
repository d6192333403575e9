#pragma once
#include <string_view>

#include "Base/Coord.h"

// Plain text in the system's fonts, for windows that draw their own pictures. Characters that a font lacks come
// from the next one that has them. A font belongs to the thread that created it.
//
//   PlatFont* font = PlatFontCreate({.height = -15, .isBold = true});
//   PlatTextDraw(font, image, {10, 10}, {0, 0, 200, 100}, 0x000000, u"Ready");
//   PlatFontDestroy(font);

struct PlatFont;

struct PlatFontParams {
    i32 height;  // of a line; negative: of the characters alone
    bool isBold = false;
    bool isUnderlined = false;
    const char* face = nullptr;  // null: the system's own
};
PlatFont* PlatFontCreate(const PlatFontParams& params);
void PlatFontDestroy(PlatFont* font);

// All in pixels. None of the texts has lines.
u32 PlatFontGetHeight(PlatFont* font);  // of a line
u32 PlatTextGetWidth(PlatFont* font, std::u16string_view text);
u32 PlatTextFit(PlatFont* font, std::u16string_view text, u32 width);  // how many characters fit

struct PlatTextImage {
    u8* pixels;  // blue first, rows from the top
    u32 width, height;
    u32 rowBytes;
    u32 pixelBytes;  // 3, or 4 of which the last keeps its value
};
// `position`: the upper left corner of the text. Nothing changes outside `clip`.
void PlatTextDraw(PlatFont* font, const PlatTextImage& image, Coord2i position, const Rect4i& clip, GrColor color,
                  std::u16string_view text);
