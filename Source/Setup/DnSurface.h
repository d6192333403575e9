#pragma once
#include "Setup/OsWindow.h"

// What the controls of a dialog draw on: the window's picture, addressed in design units.

class CDnSurface {
public:
    CDnSurface(COsWindow* window, const OsWindowImage& image) : m_window(window), m_image(image) {}

    Rect4i ToPixels(const Rect4i& units) const;  // cut to the picture
    u8* Pixel(i32 x, i32 y) const { return m_image.pixels + y * i64{m_image.rowBytes} + x * i64{3}; }
    Coord2u GetSize() const { return {m_image.width, m_image.height}; }
    COsWindow* GetWindow() const { return m_window; }

    // All blend with the colour's alpha.
    void Fill(const Rect4i& units, GrColor color) const;
    void FillPixels(const Rect4i& pixels, GrColor color) const;
    void Frame(const Rect4i& units, GrColor color, i32 thickness) const;
    void DottedFrame(const Rect4i& units) const;

private:
    COsWindow* m_window;
    const OsWindowImage& m_image;
};

inline u8 DnBlend(u32 color, u32 pixel, u32 alpha) {
    return static_cast<u8>((color * alpha + pixel * (255 - alpha) + 128) / 255);
}
inline void DnBlendPixel(u8* pixel, GrColor color) {
    for (u32 i = 0; i < 3; ++i)
        pixel[i] = DnBlend(color >> 8 * i & 255, pixel[i], color >> 24);
}
