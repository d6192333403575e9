#pragma once
#include "Graphics/GrTypes.h"

// Darkens the part of a square that the hand of a countdown has not swept yet. It begins at the top and goes round to
// the right.

class CGmClock {
public:
    explicit CGmClock(f32 seconds = 0);
    ~CGmClock();
    CGmClock(const CGmClock&) = delete;
    CGmClock& operator=(const CGmClock&) = delete;

    void Set(f32 elapsedSeconds, f32 seconds);
    bool Advance(f32 seconds);                 // false once the countdown is over
    HGrModel CreateModel(const Rect4f& rect);  // follows the clock; the caller's to close

private:
    void Rebuild();

    HGrDynaset m_dynaset;
    f32 m_elapsed = 0;
    Rect4f m_rect;
    f32 m_seconds;
};
