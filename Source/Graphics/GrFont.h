#pragma once
#include "Graphics/GrTypes.h"

// Fonts made of pictures of characters, and models of lines of text. A font has a cell: the height of its lines,
// and a width of which a blank takes a third. Text is sharp where one unit is a pixel, it is drawn as high as the
// cell, and its origin, the lower left corner, lies between two pixels.
//
//   HGrFont font = GrFontCreate(false, {14, 14});
//   GrFontAddFile(font, '!', '~', fileName);
//   GrFontFitText(font, text, length, room, 14, 0, &count, &width);
//   HGrModel line = GrFontBuildModel(font, text, count, 14, {x, y, 0}, {x, y, x + width, y + 14}, 0xFFFFFFFF, 0);

enum EGrTextFlag : u32 {
    GR_TEXT_BOLD = 0x1,
    GR_TEXT_HOTKEY = 0x2,  // '_' marks the next character for underlining
    GR_TEXT_INVERSE = 0x4,
    GR_TEXT_OUTLINE = 0x8,
    GR_TEXT_SHADOW_DOWN_RIGHT = 0x10,  // one pixel down and to the right
    GR_TEXT_SHADOW_UP_LEFT = 0x20,
    GR_TEXT_HALO = 0x40,
    GR_TEXT_STRIKE = 0x80,
    GR_TEXT_UNDERLINE = 0x100,
};

HGrFont GrFontCreate(bool allGlyphs, const Coord2u& cell);
HGrFont GrFontCreateDefault();  // the built-in font
// The pictures of a range of characters, one after the other. A missing file leaves them without.
void GrFontAddFile(HGrFont font, char16_t first, char16_t last, const char16_t* fileName);
Coord2u GrFontGetMetrics(HGrFont font);  // the cell

// How many characters fit into the width at that height, and how wide they are. Either pointer may be null.
void GrFontFitText(HGrFont font, const char16_t* text, u32 length, f32 width, f32 height, u32 textFlags,
                   u32* characters, f32* fittedWidth);
// One line of text, clipped to the rectangle; white, with the colour in its pictures. Of the effects from BOLD to
// HALO only one at a time can be drawn.
HGrModel GrFontBuildModel(HGrFont font, const char16_t* text, u32 length, f32 height, const Coord3f& origin,
                          const Rect4f& lineRect, GrColor color, u32 textFlags);
void GrFontReleaseCaches();
