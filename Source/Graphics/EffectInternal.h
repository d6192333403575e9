#pragma once
#include "Base/Array.h"
#include "Base/Math.h"
#include "Base/Prop.h"
#include "Graphics/GrInternal.h"

// What particle clouds, lightning and streaks share: they are simulated here and write their triangles straight into
// the back end's buffers for every draw.

struct EffectVertex {
    static constexpr u32 Fvf = GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1);
    Coord3f position;
    GrColor color;
    Coord2f uv;
};
static_assert(sizeof(EffectVertex) == 24);
constexpr u32 EFFECT_MAX_VERTICES = 0x10000;  // of one effect: indices have 16 bits

class CGrEffect : public CGrDynBase {
public:
    u32 GetFvf() const final { return EffectVertex::Fvf; }

protected:
    using CGrDynBase::CGrDynBase;
};

template <class H, class C>
H EffectCreateHandle(C* effect, const char* typeName) {
    ASSERT(PropIsInteractive());
    return HandleCreate<H>(effect, typeName, GR_KEY_GEOMETRY);
}

// ---- Chance ----
struct GrSpan {  // how effects keep a range, which may run either way
    f32 min = 0, span = 0;
    constexpr GrSpan() = default;
    GrSpan(const GrRange& range) : min(range.min), span(range.max - range.min) {}
    f32 Max() const { return min + span; }
    bool IsZero() const { return min == 0 && span == 0; }
};

constexpr u32 GR_RAND_MAX = 32767;
u32 GrRand();  // 0 to GR_RAND_MAX, from a generator of the thread's own
inline f32 GrRandFraction() {
    return GrRand() * (1.0f / GR_RAND_MAX);
}
inline f32 GrRandSigned() {  // -1 to 1
    return GrRand() * (2.0f / GR_RAND_MAX) - 1;
}
inline f32 GrRandAngle() {
    return GrRandFraction() * 2 * MATH_PI;
}
inline f32 GrRandIn(const GrSpan& range) {
    return range.span == 0 ? range.min : range.min + GrRandFraction() * range.span;
}
Coord3f GrRandVector(const GrSpan& length);
Coord3f GrRandHemisphere(const GrSpan& length, const Coord3f& normal);  // on the side of the normal

// ---- Ramps: values over the age of a thing, looked up in tables ----
// The keys of a ramp around a time. Before the first and behind the last key, that key's value holds.
class CGrRampWalk {
public:
    CGrRampWalk(u32 keyCount, const f32* times) : m_keyCount(keyCount), m_times(times), m_upperTime(times[0]) {}
    void Advance(f32 time);  // never back
    u32 m_lower = 0, m_upper = 0;
    f32 m_fraction = 0;  // from the lower to the upper key

private:
    const u32 m_keyCount;
    const f32* const m_times;
    u32 m_next = 0;
    f32 m_lowerTime = 0, m_upperTime;
};

// Entries for things that live so long, at most `cap`, and how many of them make a second.
u32 GrRampCountEntries(f32 longestLife, u32 cap, f32* rate);
void GrRampBakeColors(u32 keyCount, const f32* times, const GrColor* colors, f32 longestLife, u32 cap,
                      TArray<GrColor>* table, f32* rate);
inline u32 GrRampIndex(f32 age, f32 rate, u32 count) {
    return std::min(static_cast<u32>(age * rate + 0.5f), count - 1);
}
