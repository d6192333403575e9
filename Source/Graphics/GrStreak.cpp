#include "Graphics/GrStreak.h"

#include <vector>

#include "Graphics/EffectInternal.h"

namespace {

constexpr u32 MAX_SEGMENTS = EFFECT_MAX_VERTICES / 2;

using Vertex = EffectVertex;

struct StreakSegment {
    Coord3f a, b;
    Coord3f velocityA, velocityB;
    f32 life;  // 1 when it is dropped, 0 when it has faded
    f32 textureDistance;
};

// An edge's point in the last three updates.
struct EdgePoint {
    Coord3f previous, last;

    // Where it was at a fraction of the step from `last` to `now`.
    Coord3f Blend(f32 u, const Coord3f& now) const {
        const f32 h = (3 - u) * u * u / 4;
        return last * (1 - 2 * h) + previous * (h - u / 2) + now * (h + u / 2);
    }
    void Move(const Coord3f& now) {
        previous = last;
        last = now;
    }
};

class CStreakEmitter {
public:
    CStreakEmitter(f32 lifeTime, f32 dropPeriod, f32 textureScale, u32 flags);

    void Update(f32 seconds, const Coord3f& a, const Coord3f& velocityA, const Coord3f& b, const Coord3f& velocityB);
    Vertex* WriteVertices(Vertex* vertex, bool halfColor) const;

    GrColor m_color = 0xFFFFFFFF;
    u32 m_count = 0;  // of segments
    GrBounds m_bounds = GR_BOUNDS_EMPTY;

private:
    const StreakSegment& GetSegment(u32 index) const { return m_ring[(m_head + index) % m_ring.size()]; }
    StreakSegment& GetSegment(u32 index) { return m_ring[(m_head + index) % m_ring.size()]; }
    void DropOldest();
    void Append(const StreakSegment& segment);

    f32 m_lifeTime, m_dropPeriod, m_textureScale;
    u32 m_flags;
    bool m_restart = true;
    f32 m_dropTimer = 0;
    f32 m_droppedTotal = 0;
    EdgePoint m_edgeA, m_edgeB;
    u32 m_head = 0;  // of the oldest segment
    std::vector<StreakSegment> m_ring;
};

CStreakEmitter::CStreakEmitter(f32 lifeTime, f32 dropPeriod, f32 textureScale, u32 flags)
    : m_lifeTime(lifeTime),
      m_dropPeriod(std::max(dropPeriod, lifeTime / (MAX_SEGMENTS - 3))),
      m_textureScale(textureScale),
      m_flags(flags) {
    ASSERT(dropPeriod > 0);
    m_ring.resize(MathCeilToUnsigned(m_lifeTime / m_dropPeriod) + 3);
}

void CStreakEmitter::DropOldest() {
    m_head = (m_head + 1) % m_ring.size();
    --m_count;
}

void CStreakEmitter::Append(const StreakSegment& segment) {
    if (m_count == m_ring.size()) DropOldest();
    GetSegment(m_count++) = segment;
}

void CStreakEmitter::Update(f32 seconds, const Coord3f& a, const Coord3f& velocityA, const Coord3f& b,
                            const Coord3f& velocityB) {
    m_bounds = GR_BOUNDS_EMPTY;
    if (m_restart) {
        m_restart = false;
        m_edgeA = {a, a};
        m_edgeB = {b, b};
    }
    if (m_count > 1) --m_count;  // the edge itself, where it was at the last update
    const Coord3f way = a - m_edgeA.last;
    const f32 step = m_flags & GR_STREAK_BY_DISTANCE ? MathLength(way) : seconds;
    const f32 fade = step / m_lifeTime;

    // The last one that fades away stays: there the ribbon ends.
    while (m_count > 1 && GetSegment(1).life <= fade)
        DropOldest();
    for (u32 i = 0; i < m_count; ++i) {
        StreakSegment& segment = GetSegment(i);
        segment.life = std::max(0.0f, segment.life - fade);
        segment.a += segment.velocityA * step;
        segment.b += segment.velocityB * step;
        m_bounds.Add(segment.a);
        m_bounds.Add(segment.b);
    }

    m_dropTimer += step;
    if (m_dropTimer > m_lifeTime) m_dropTimer -= MathFloor((m_dropTimer - m_lifeTime) / m_dropPeriod) * m_dropPeriod;
    while (m_dropTimer >= m_dropPeriod) {
        m_droppedTotal += m_dropPeriod;
        m_dropTimer -= m_dropPeriod;
        const f32 u = (step - m_dropTimer) / step;
        Append({m_edgeA.Blend(u, a) + velocityA * m_dropTimer, m_edgeB.Blend(u, b) + velocityB * m_dropTimer, velocityA,
                velocityB, std::max(0.0f, 1 - m_dropTimer / m_lifeTime), m_droppedTotal});
    }
    m_edgeA.Move(a);
    m_edgeB.Move(b);
    Append({a, b, velocityA, velocityB, 1, m_droppedTotal + m_dropTimer});
    m_bounds.Add(a);
    m_bounds.Add(b);
}

Vertex* CStreakEmitter::WriteVertices(Vertex* vertex, bool halfColor) const {
    const f32 uStep = m_textureScale / m_lifeTime;
    const f32 uStart = m_flags & GR_STREAK_FIXED_TEXTURE ? 0 : 1 - uStep * (m_droppedTotal + m_dropTimer);
    for (u32 i = 0; i < m_count; ++i) {
        const StreakSegment& segment = GetSegment(i);
        const u32 alpha = m_flags & GR_STREAK_NO_FADE ? 255 : MathFloorToUnsigned(segment.life * (m_color >> 24));
        const GrColor fullColor = alpha << 24 | (m_color & 0xFFFFFF);
        const GrColor color = halfColor ? GrColorHalf(fullColor) : fullColor;
        const f32 u = uStart + uStep * segment.textureDistance;
        *vertex++ = {segment.a, color, {u, 0}};
        *vertex++ = {segment.b, color, {u, 1}};
    }
    return vertex;
}

class CGrStreak final : public CGrEffect {
public:
    explicit CGrStreak(u32 transformIndex) : CGrEffect(transformIndex) {}
    ~CGrStreak() override {
        for (CStreakEmitter* emitter : m_emitters)
            delete emitter;
    }

    u32 GetVertexCount() const override { return m_totalSegments * 2; }
    u32 GetIndexCount() const override;
    bool NeedsIndices() const override { return true; }
    void Fill(u32 vertexCount, void* vertices, u32 vertexFvf, u32 indexCount, u16* indices, const GrMatrix& world,
              const GrMatrix& view, bool* worldSpace, u32 drawFlags) override;
    void UpdateBounds();
    CStreakEmitter& GetEmitter(u32 emitter) {
        ASSERT(emitter < m_emitters.Count());
        return *m_emitters[emitter];
    }

    TArray<CStreakEmitter*> m_emitters;
    u32 m_totalSegments = 0;
};

u32 CGrStreak::GetIndexCount() const {
    u32 count = 0;
    for (const CStreakEmitter* emitter : m_emitters)
        if (emitter->m_count) count += 6 * (emitter->m_count - 1);
    return count;
}

void CGrStreak::UpdateBounds() {
    GrBounds bounds = GR_BOUNDS_EMPTY;
    for (const CStreakEmitter* emitter : m_emitters)
        bounds.Add(emitter->m_bounds);
    SetBounds(bounds.minimum, bounds.maximum);
}

void CGrStreak::Fill(u32 vertexCount, void* vertices, u32 vertexFvf, u32 indexCount, u16* indices, const GrMatrix&,
                     const GrMatrix&, bool* worldSpace, u32 drawFlags) {
    ASSERT(vertexCount == m_totalSegments * 2);
    ASSERT(vertexFvf == Vertex::Fvf);
    *worldSpace = false;
    Vertex *pv = static_cast<Vertex*>(vertices), *const pvTerm = pv + vertexCount;
    u16 *pi = indices, *const piTerm = pi + indexCount;
    u32 c = 0;
    for (const CStreakEmitter* emitter : m_emitters) {
        pv = emitter->WriteVertices(pv, drawFlags & GR_MATERIAL_HALF_DYNAMIC_COLOR);
        for (u32 i = 1; i < emitter->m_count; ++i, c += 2)
            for (u32 corner : {0, 2, 3, 0, 3, 1})
                *pi++ = static_cast<u16>(c + corner);
        if (emitter->m_count) c += 2;
    }
    ASSERT(pv == pvTerm);
    ASSERT(pi == piTerm);
}

CGrStreak* FromHandle(HGrStreak streak) {
    return GrIdFromHandle<CGrStreak>(streak, GR_KEY_GEOMETRY, DDI_ID_DYNASET);
}

}  // namespace

HGrStreak GrStreakCreate(u32 transformIndex) {
    return EffectCreateHandle<HGrStreak>(new CGrStreak(transformIndex), "HGrStreak");
}

u32 GrStreakAddEmitter(HGrStreak streak, f32 lifeTime, f32 period, f32 textureScale, u32 flags) {
    ASSERT(period > 0);
    ASSERT(lifeTime > 0);
    return FromHandle(streak)->m_emitters.Add(new CStreakEmitter(lifeTime, period, textureScale, flags));
}

void GrStreakSetEmitterColor(HGrStreak streak, u32 emitter, GrColor color) {
    FromHandle(streak)->GetEmitter(emitter).m_color = color;
}

void GrStreakUpdateEmitter(HGrStreak streak, u32 emitter, f32 seconds, const Coord3f& pointA, const Coord3f& velocityA,
                           const Coord3f& pointB, const Coord3f& velocityB) {
    CGrStreak* ptr = FromHandle(streak);
    CStreakEmitter& target = ptr->GetEmitter(emitter);
    const u32 before = target.m_count;
    target.Update(seconds, pointA, velocityA, pointB, velocityB);
    ptr->m_totalSegments += target.m_count - before;
}

void GrStreakUpdateBounds(HGrStreak streak) {
    FromHandle(streak)->UpdateBounds();
}
