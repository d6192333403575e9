#pragma once
#include <span>

#include "Frame/FrApi.h"

// Moves, scales and fades one picture along tracks of keys, and tells its parent when the longest has ended.

u32 GmEffectFloaterProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_FLOATER_STYLE_RELATIVE = 0x1000;  // size and offsets are parts of the frame's size
constexpr u32 GM_FLOATER_NOTIFY_DONE = FRAME_NOTIFY_EX;

enum EFloaterCurve : u32 {  // on the way to a key
    FLOATER_HOLD = 0,
    FLOATER_LINEAR = 1,
    FLOATER_EASE_IN = 2,
    FLOATER_EASE_OUT = 3,
};
template <class T>
struct FloaterKey {
    f32 seconds;  // from the key before it
    u32 curve;
    T value;
};

struct GmEffectFloaterCreate {  // all of it is copied; no track is empty
    HGrModel model;
    Rect4f rect;  // that the model covers
    Size2f size;
    std::span<const FloaterKey<f32>> opacity;
    std::span<const FloaterKey<Coord2f>> offset;  // of its middle
    std::span<const FloaterKey<f32>> scale;
};
