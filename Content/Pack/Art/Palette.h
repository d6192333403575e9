#pragma once
#include "Base/Types.h"

// The colours of the sample world. Nothing is drawn in any other; variety comes from light and shade, from mixing
// these, and from shifts of at most 6%.

struct Ink {
    f32 red = 0, green = 0, blue = 0, alpha = 1;

    constexpr Ink Alpha(f32 value) const { return {red, green, blue, value}; }
};
constexpr Ink MakeInk(u32 rgb) {
    return {static_cast<f32>(rgb >> 16) / 255, static_cast<f32>(rgb >> 8 & 255) / 255,
            static_cast<f32>(rgb & 255) / 255};
}
constexpr Ink Mix(const Ink& a, const Ink& b, f32 part) {  // `part` of b
    return {a.red + (b.red - a.red) * part, a.green + (b.green - a.green) * part, a.blue + (b.blue - a.blue) * part,
            a.alpha + (b.alpha - a.alpha) * part};
}

// The valley
constexpr Ink INK_GRASS = MakeInk(0x66803D);
constexpr Ink INK_DRY_GRASS = MakeInk(0xA39A55);
constexpr Ink INK_EARTH = MakeInk(0x7A5C3F);
constexpr Ink INK_ROCK = MakeInk(0x83858A);
constexpr Ink INK_WATER = MakeInk(0x2F5F6B);
constexpr Ink INK_LEAVES = MakeInk(0x4E6B33);
constexpr Ink INK_WOOD = MakeInk(0x6B4A31);
constexpr Ink INK_ROOF = MakeInk(0x8C4632);
constexpr Ink INK_SKY = MakeInk(0x7FB0D8);
constexpr Ink INK_HORIZON = MakeInk(0xEAD9B6);

// People: what their pictures are painted in before skin, hair and cloth get the colours of each (Text/ConstLook.h)
constexpr Ink INK_SKIN = MakeInk(0xC8977A);
constexpr Ink INK_HAIR = MakeInk(0x9C7048);
constexpr Ink INK_CLOTH = MakeInk(0xA45A42);

// The one light: a warm sun from the south-west, 35 degrees high; in pictures it comes from the upper left.
constexpr Ink INK_SUN = MakeInk(0xFFE2B0);
constexpr Ink INK_SHADE = MakeInk(0x6E86A8);
constexpr Ink INK_FIRE = MakeInk(0xE0894F);   // and the last light of a day
constexpr Ink INK_NIGHT = MakeInk(0x111523);  // what evenings fade into

// The interface
constexpr Ink INK_PANEL = MakeInk(0x1B1916);  // at PANEL_ALPHA
constexpr Ink INK_EDGE = MakeInk(0xA68D5B);
constexpr Ink INK_TEXT = MakeInk(0xFFEAB8);
constexpr f32 PANEL_ALPHA = 0.88f;
