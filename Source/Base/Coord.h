#pragma once
#include <cmath>

#include "Base/Types.h"

// Points, sizes, rectangles and colours. Which way y grows is said where a value is used: pictures
// count rows downwards, the interface and the screen count upwards.

struct Coord2u {
    u32 x = 0, y = 0;
    bool operator==(const Coord2u&) const = default;
};

struct Coord2i {
    i32 x = 0, y = 0;
    bool operator==(const Coord2i&) const = default;
};

struct Coord2f {
    f32 x = 0, y = 0;
    bool operator==(const Coord2f&) const = default;
};

struct Size2f {
    f32 width = 0, height = 0;
    bool operator==(const Size2f&) const = default;
};

struct Coord3f {
    f32 x = 0, y = 0, z = 0;
    bool operator==(const Coord3f&) const = default;
};

struct Coord4f {
    f32 x = 0, y = 0, z = 0, w = 0;
    bool operator==(const Coord4f&) const = default;
};

constexpr Coord2f operator+(const Coord2f& a, const Coord2f& b) {
    return {a.x + b.x, a.y + b.y};
}
constexpr Coord2f operator-(const Coord2f& a, const Coord2f& b) {
    return {a.x - b.x, a.y - b.y};
}
constexpr Coord2f operator*(const Coord2f& a, f32 scale) {
    return {a.x * scale, a.y * scale};
}
constexpr Coord2f operator-(const Coord2f& a) {
    return {-a.x, -a.y};
}
constexpr Coord3f operator+(const Coord3f& a, const Coord3f& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Coord3f operator-(const Coord3f& a, const Coord3f& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Coord3f operator-(const Coord3f& a) {
    return {-a.x, -a.y, -a.z};
}
constexpr Coord3f operator*(const Coord3f& a, f32 scale) {
    return {a.x * scale, a.y * scale, a.z * scale};
}
constexpr Coord3f& operator+=(Coord3f& a, const Coord3f& b) {
    return a = a + b;
}
constexpr f32 MathDot(const Coord2f& a, const Coord2f& b) {
    return a.x * b.x + a.y * b.y;
}
constexpr f32 MathDot(const Coord3f& a, const Coord3f& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class V>
f32 MathLength(const V& v) {
    return std::sqrt(MathDot(v, v));
}
constexpr Coord3f MathCross(const Coord3f& a, const Coord3f& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Of the interface and the screen: y grows upwards, so bottom <= top.
struct Rect4f {
    f32 left = 0, bottom = 0, right = 0, top = 0;
    f32 Width() const { return right - left; }
    f32 Height() const { return top - bottom; }
    bool operator==(const Rect4f&) const = default;
};

// Of pictures and windows: y grows downwards; right and bottom lie just outside.
struct Rect4i {
    i32 left = 0, top = 0, right = 0, bottom = 0;
    i32 Width() const { return right - left; }
    i32 Height() const { return bottom - top; }
    bool operator==(const Rect4i&) const = default;
};

// 0xAARRGGBB
using GrColor = u32;

constexpr GrColor GrColorMake(u32 red, u32 green, u32 blue, u32 alpha = 255) {
    return alpha << 24 | red << 16 | green << 8 | blue;
}
