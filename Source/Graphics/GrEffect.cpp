/*
 * Supplies random numbers and vectors, and bakes keyed colour ramps into tables with evenly spaced
 * entries. The bake goes through the keys once with CGrRampWalk, which only moves forward, so the
 * times passed to Advance must not fall.
 */
#include "Graphics/EffectInternal.h"

// ---- Chance ----

u32 GrRand() {
    // Each thread has its own state and starts from 1, so threads draw the same sequence.
    static thread_local u32 t_state = 1;
    t_state = t_state * 1103515245 + 12345;
    return t_state >> 16 & GR_RAND_MAX;
}

Coord3f GrRandVector(const GrSpan& length) {
    if (length.IsZero()) return {};
    const f32 radius = length.min == 0 ? length.span : 1;
    Coord3f v;
    f32 lengthSq;
    // Points outside the ball are drawn again, which keeps the directions even; a cube alone would
    // favour its corners. A zero vector is refused only where it must be scaled to a length.
    do {
        v.z = GrRandSigned() * radius;
        v.y = GrRandSigned() * radius;
        v.x = GrRandSigned() * radius;
        lengthSq = MathDot(v, v);
    } while (!(lengthSq <= radius * radius) || (length.min != 0 && lengthSq == 0));
    return length.min == 0 ? v : v * (GrRandIn(length) / MathSqrt(lengthSq));
}

Coord3f GrRandHemisphere(const GrSpan& length, const Coord3f& normal) {
    const Coord3f v = GrRandVector(length);
    return MathDot(v, normal) < 0 ? -v : v;
}

// ---- Ramps ----

void CGrRampWalk::Advance(f32 time) {
    // Past the last key both ends become that key and the fraction 0, so its value holds.
    while (time > m_upperTime && m_next < m_keyCount) {
        m_lower = m_upper;
        m_lowerTime = m_upperTime;
        if (++m_next == m_keyCount) break;
        m_upper = m_next;
        m_upperTime = m_times[m_next];
    }
    m_fraction = !(m_lowerTime < m_upperTime) ? 0
                 : time < m_upperTime         ? (time - m_lowerTime) / (m_upperTime - m_lowerTime)
                                              : 1;
}

u32 GrRampCountEntries(f32 longestLife, u32 cap, f32* rate) {
    // A life of 2 with a cap of 64 wants 120 steps, gets 63, and the rate becomes 31.5. The cap
    // must be at least 1.
    const u32 last = static_cast<u32>(std::clamp(60 * longestLife, 0.0f, static_cast<f32>(cap - 1)));
    *rate = last ? last / longestLife : 0;
    return last + 1;
}

void GrRampBakeColors(u32 keyCount, const f32* times, const GrColor* colors, f32 longestLife, u32 cap,
                      TArray<GrColor>* table, f32* rate) {
    table->SetCount(GrRampCountEntries(longestLife, cap, rate));
    CGrRampWalk walk(keyCount, times);
    for (u32 i = 0; i < table->Count(); ++i) {
        walk.Advance(i ? i / *rate : 0);
        const GrColor lower = colors[walk.m_lower], upper = colors[walk.m_upper];
        GrColor& color = (*table)[i] = 0;
        for (u32 shift = 0; shift < 32; shift += 8) {
            const f64 from = lower >> shift & 0xFF, to = upper >> shift & 0xFF;
            color |= static_cast<u32>(to * walk.m_fraction + from * (1.0 - walk.m_fraction)) << shift;
        }
    }
}
