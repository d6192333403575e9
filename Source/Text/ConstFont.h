#pragma once
#include <span>

#include "Base/Coord.h"

// The fonts of the interface and the styles in which texts are written. The start of the interface registers both
// with the frame engine.

enum EConstFont : u32 {
    FONT_BODY = 0,
    FONT_BODY_EMPHASIS = 1,
    FONT_TITLEBAR = 2,
    FONT_HEADER_1 = 3,
    FONT_HEADER_2 = 4,
    FONT_CINECAPTION = 5,
    FONT_BANNER_SUB = 6,
    FONT_BANNER = 7,
    CONST_FONTS = 8,
};
constexpr u32 CONST_FONT_SIZES = 5;
constexpr u32 CONST_FONT_FILES = 13;
constexpr u32 CONST_FONT_ROWS = 200;

struct ConstFont {
    u32 language;
    u32 sizeStep;
    u32 font;
    u32 flags;
    Coord2u extents;  // of the cell, in pixels
    i32 offset;       // of a line, upwards
    const char16_t* files[CONST_FONT_FILES];
};
const ConstFont& ConstFontGet(u32 index);

struct ConstFontRange {  // the characters of one file
    u32 first, last;
};
std::span<const ConstFontRange, CONST_FONT_FILES> ConstFontGetGlyphCache();

enum ETextStyle : u32 {
    TEXT_STYLE_BODY = 0,
    TEXT_STYLE_BODY_EMPHASIS = 1,
    TEXT_STYLE_BODY_DEEMPHASIS = 2,
    TEXT_STYLE_CONTROL = 3,
    TEXT_STYLE_CONTROL_DISABLED = 4,
    TEXT_STYLE_CONTROL_HIGHLIGHT = 5,
    TEXT_STYLE_TITLEBAR = 6,
    TEXT_STYLE_HEADER_1 = 7,
    TEXT_STYLE_HEADER_2 = 8,
    TEXT_STYLE_BANNER_SUB = 9,
    TEXT_STYLE_BANNER = 10,
    TEXT_STYLE_CINECAPTION = 11,
    TEXT_STYLE_BOOK_BODY = 12,
    TEXT_STYLE_BOOK_TITLE = 13,
    TEXT_STYLE_BOOK_HEADER = 14,
    TEXT_STYLES = 15,
};
struct ConstTxtStyle {
    u32 style;
    u32 font;
    u32 flags;  // EGrTextFlag
    u8 red, green, blue;
    const char16_t* tag;  // in marked-up text
};
const ConstTxtStyle& ConstTxtStyleGet(u32 index);
