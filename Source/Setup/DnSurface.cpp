/*
 * Paints boxes and frames into a window's picture, three bytes per pixel. ToPixels turns design
 * units into pixels cut to the picture, and the loops then write without a check of their own.
 * FillPixels takes pixels as they are, so its caller has to keep them inside.
 */
#include "Setup/DnSurface.h"

#include <algorithm>

Rect4i CDnSurface::ToPixels(const Rect4i& units) const {
    const Coord2u design = m_window->GetDesignSize();
    const auto scale = [](i32 value, u32 pixels, u32 units) {
        // Multiplies before it divides: 12 of 560 units in a picture 840 pixels wide give 10080 /
        // 560 = 18.
        return std::clamp(value * static_cast<i32>(pixels) / static_cast<i32>(units), 0, static_cast<i32>(pixels));
    };
    return {scale(units.left, m_image.width, design.x), scale(units.top, m_image.height, design.y),
            scale(units.right, m_image.width, design.x), scale(units.bottom, m_image.height, design.y)};
}

void CDnSurface::FillPixels(const Rect4i& pixels, GrColor color) const {
    for (i32 y = pixels.top; y < pixels.bottom; ++y)
        for (i32 x = pixels.left; x < pixels.right; ++x)
            DnBlendPixel(Pixel(x, y), color);
}

void CDnSurface::Fill(const Rect4i& units, GrColor color) const {
    FillPixels(ToPixels(units), color);
}

void CDnSurface::Frame(const Rect4i& units, GrColor color, i32 thickness) const {
    const Rect4i inner = {units.left + thickness, units.top + thickness, units.right - thickness,
                          units.bottom - thickness};
    // The four bars don't overlap: a corner painted twice would blend a translucent colour twice.
    Fill({units.left, units.top, units.right, inner.top}, color);
    Fill({units.left, inner.bottom, units.right, units.bottom}, color);
    Fill({units.left, inner.top, inner.left, inner.bottom}, color);
    Fill({inner.right, inner.top, units.right, inner.bottom}, color);
}

void CDnSurface::DottedFrame(const Rect4i& units) const {
    const Rect4i pixels = ToPixels(units);
    const auto dot = [&](i32 x, i32 y) {
        if ((x + y) % 2 == 0) DnBlendPixel(Pixel(x, y), 0xFF000000);
    };
    for (i32 x = pixels.left; x < pixels.right; ++x) {
        dot(x, pixels.top);
        dot(x, pixels.bottom - 1);
    }
    for (i32 y = pixels.top; y < pixels.bottom; ++y) {
        dot(pixels.left, y);
        dot(pixels.right - 1, y);
    }
}
