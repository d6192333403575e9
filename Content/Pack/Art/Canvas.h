#pragma once
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "Base/Coord.h"
#include "Pack/Art/Palette.h"
#include "Pack/Pack.h"

// A picture made of shapes. A shape answers how far a point lies outside its edge, in pixels, and a number below 0
// inside it. y runs downwards, and the light comes from the upper left.
//
//   CCanvas canvas({32, 32});
//   const auto button = [](Coord2f p) { return Box(p, 3, 3, 29, 28, 4); };
//   canvas.Shadow(button, 2, 0.5f);
//   canvas.Raise(button, INK_WOOD, 3);

// ---- Shapes ----
inline f32 Length(Coord2f p) {
    return std::sqrt(p.x * p.x + p.y * p.y);
}
inline f32 Circle(Coord2f p, f32 x, f32 y, f32 radius) {
    return Length({p.x - x, p.y - y}) - radius;
}
inline f32 Box(Coord2f p, f32 left, f32 top, f32 right, f32 bottom, f32 round = 0) {
    const f32 x = std::fabs(p.x - (left + right) / 2) - (right - left) / 2 + round;
    const f32 y = std::fabs(p.y - (top + bottom) / 2) - (bottom - top) / 2 + round;
    return Length({std::max(x, 0.0f), std::max(y, 0.0f)}) + std::min(std::max(x, y), 0.0f) - round;
}
f32 Stroke(Coord2f p, Coord2f from, Coord2f to, f32 width);  // with round ends
f32 Polygon(Coord2f p, std::initializer_list<Coord2f> corners);
inline f32 Ring(f32 distance, f32 width) {  // a band inside the edge
    return std::max(distance, -distance - width);
}
inline f32 Without(f32 shape, f32 hole) {
    return std::max(shape, -hole);
}

// Smooth noise from 0 to 1, the same everywhere. It repeats itself after `period` steps, a power of
// two.
f32 Noise(f32 x, f32 y, u32 seed, i32 period = 0x10000);

f32 NoiseLayers(f32 x, f32 y, u32 seed, u32 octaves);  // 0 to 1, each half as strong and large as the one before
inline f32 Ease(f32 from, f32 to, f32 value) {         // 0 to 1, without corners
    const f32 part = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

class CCanvas {
public:
    explicit CCanvas(Coord2u dims) : m_dims(dims), m_end(dims), m_pixels(dims.x * dims.y, {0, 0, 0, 0}) {}

    const Coord2u& Dims() const { return m_dims; }
    f32 Width() const { return static_cast<f32>(m_dims.x); }
    f32 Height() const { return static_cast<f32>(m_dims.y); }

    void Blend(u32 x, u32 y, const Ink& ink, f32 cover) {  // over what is there
        Ink& pixel = m_pixels[y * m_dims.x + x];
        const f32 alpha = ink.alpha * std::clamp(cover, 0.0f, 1.0f);
        pixel.red = pixel.red * (1 - alpha) + ink.red * alpha;  // multiplied by alpha
        pixel.green = pixel.green * (1 - alpha) + ink.green * alpha;
        pixel.blue = pixel.blue * (1 - alpha) + ink.blue * alpha;
        pixel.alpha = pixel.alpha * (1 - alpha) + alpha;
    }
    Ink At(u32 x, u32 y) const { return m_pixels[y * m_dims.x + x]; }  // of what is opaque
    // What follows stays inside of this rectangle. It also takes less time than to ask a shape about each pixel.
    void Clip(f32 left, f32 top, f32 right, f32 bottom) {
        const auto clamp = [](f32 value, u32 end) {
            return static_cast<u32>(std::clamp(value, 0.0f, static_cast<f32>(end)));
        };
        m_begin = {clamp(left, m_dims.x), clamp(top, m_dims.y)};
        m_end = {clamp(right, m_dims.x), clamp(bottom, m_dims.y)};
    }
    void Unclip() {
        m_begin = {};
        m_end = m_dims;
    }
    template <class F>
    void Each(const F& draw) {  // draw(x, y, middle of the pixel)
        for (u32 y = m_begin.y; y < m_end.y; ++y)
            for (u32 x = m_begin.x; x < m_end.x; ++x)
                draw(x, y, Coord2f{static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f});
    }

    template <class S>
    void Fill(const S& shape, const Ink& ink) {
        Each([&](u32 x, u32 y, Coord2f p) { Blend(x, y, ink, 0.5f - shape(p)); });
    }
    // From one ink at the top of the picture to another at its bottom.
    template <class S>
    void Fill(const S& shape, const Ink& top, const Ink& bottom) {
        Each([&](u32 x, u32 y, Coord2f p) { Blend(x, y, Mix(top, bottom, p.y / Height()), 0.5f - shape(p)); });
    }
    // With an edge that slopes over `bevel` pixels and catches the light. A negative depth sinks it.
    template <class S>
    void Raise(const S& shape, const Ink& ink, f32 bevel, f32 depth = 0.6f) {
        Each([&](u32 x, u32 y, Coord2f p) {
            const f32 distance = shape(p);
            if (distance >= 0.5f) return;
            constexpr f32 STEP = 0.35f;
            const Coord2f slope{shape({p.x + STEP, p.y}) - shape({p.x - STEP, p.y}),
                                shape({p.x, p.y + STEP}) - shape({p.x, p.y - STEP})};
            const f32 steepness = std::clamp(1 + distance / bevel, 0.0f, 1.0f) / (2 * STEP);
            const f32 light = -(slope.x * 0.6f + slope.y * 0.8f) * steepness * depth;
            Blend(x, y, Light(ink, light), 0.5f - distance);
        });
    }
    // Soft darkness around and below it, away from the light; nothing under the shape itself.
    template <class S>
    void Shadow(const S& shape, f32 blur, f32 alpha) {
        Each([&](u32 x, u32 y, Coord2f p) {
            const f32 distance = shape({p.x - blur * 0.25f, p.y - blur * 0.4f});
            const f32 part = std::clamp(0.5f - distance / (2 * blur), 0.0f, 1.0f);
            Blend(x, y, {0, 0, 0, alpha}, part * part * (3 - 2 * part) * std::clamp(shape(p) + 0.5f, 0.0f, 1.0f));
        });
    }
    // Light that fades out around the edge.
    template <class S>
    void Glow(const S& shape, const Ink& ink, f32 reach) {
        Each([&](u32 x, u32 y, Coord2f p) {
            const f32 part = std::clamp(1 - std::fabs(shape(p)) / reach, 0.0f, 1.0f);
            Blend(x, y, ink, part * part);
        });
    }
    void Grain(f32 amount, u32 seed);  // makes surfaces look less like plastic

    // ---- Writing ----
    void Text(const char16_t* text, Coord2f middle, f32 height, const Ink& ink, const char* fontFile = nullptr);
    void RaiseText(const char16_t* text, Coord2f middle, f32 height, const Ink& ink, const char* fontFile);

    PackData Encode() const;  // as a file that suits its size

    static Ink Light(const Ink& ink, f32 light) {  // -1 to 1
        return light > 0 ? Mix(ink, INK_SUN.Alpha(ink.alpha), std::min(light, 1.0f))
                         : Mix(ink, Mix({0, 0, 0}, INK_SHADE, 0.12f).Alpha(ink.alpha), std::min(-light, 1.0f));
    }

private:
    Coord2u m_dims;
    Coord2u m_begin, m_end;
    std::vector<Ink> m_pixels;
};
