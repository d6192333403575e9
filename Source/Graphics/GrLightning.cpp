/*
 * Simulates bolts that jump from sources to targets, and draws each as a jagged ribbon that faces
 * the eye. Update ages the bolts, reshapes them at each restrike and lets the sources strike; Fill
 * then turns the bolts into triangles without changing them. Each bolt owns one row of m_offsets,
 * in the order of m_bolts, so the two arrays have to grow, shrink and move together. Sources and
 * targets are known by their index, which is also their bit in the masks.
 */
#include "Graphics/GrLightning.h"

#include "Graphics/EffectInternal.h"
#include "Graphics/GrTransform.h"

namespace {

// Together with MAX_STEP this bounds the strikes of one update: at the shortest period a source
// makes about 100 in a full step.
constexpr f32 MIN_PERIOD = 0.01f;
constexpr f32 MAX_STEP = 1;
constexpr u32 RAMP_CAP = 16;

using Vertex = EffectVertex;

struct LightningParams {
    GrRange lifetime;
    u32 flags;
    f32 restrikeRate;
    u32 numSegments;  // cross-sections between the ends
    f32 scrollRate, textureLength, halfWidth, jitter;
};

struct LightningEnd {
    Coord3f position;
    u32 shape;
    GrSpan range;
};

struct LightningSource : LightningEnd {
    f32 timer, period;
    u32 targetMask;
};

struct LightningBolt {
    Coord3f start, end;
    f32 lifetime;
    u32 source, target;
    f32 age = 0, phase = 0;
};

class CGrLightning final : public CGrEffect {
public:
    CGrLightning(u32 transformIndex, const LightningParams& params);

    // Two end points and a pair for each cross-section: 3 of these give 8 vertices and, with 2 end
    // triangles and 2 quads, 18 indices.
    u32 GetVertexCount() const override { return m_bolts.Count() * (m_params.numSegments * 2 + 2); }
    u32 GetIndexCount() const override { return m_bolts.Count() * m_params.numSegments * 6; }
    void Fill(u32 vertexCount, void* vertices, u32 vertexFvf, u32 indexCount, u16* indices, const GrMatrix& world,
              const GrMatrix& view, bool* worldSpace, u32 drawFlags) override;

    bool Update(f32 seconds, u32 sourceMask, u32 targetMask);
    void SetColorRamp(u32 keyCount, const f32* times, const GrColor* colors);

    TArray<LightningSource> m_sources;
    TArray<LightningEnd> m_targets;
    TArray<LightningBolt> m_bolts;

private:
    // With 3 segments a row has 5 entries, so bolt 2 starts at entry 10. The pointer must not be
    // kept while m_offsets grows.
    Coord2f* GetOffsets(u32 bolt) { return &m_offsets[bolt * (m_params.numSegments + 2)]; }
    void Strike(u32 source, u32 targetMask);
    void Reshape(u32 bolt);
    void Subdivide(Coord2f* offsets, u32 first, u32 last) const;
    Vertex* WriteVertices(Vertex* vertex, const LightningBolt& bolt, const Coord2f* offsets, const Coord3f& eye,
                          bool halfColor) const;
    u16* WriteIndices(u16* index, u32 first) const;

    // Constant, since the row length in m_offsets follows from numSegments.
    const LightningParams m_params;
    // How far each cross-section of a bolt, ends included, lies beside the straight line, in lengths of the bolt.
    TArray<Coord2f> m_offsets;
    TArray<GrColor> m_colors;
    f32 m_colorRate = 0;
    f32 m_restrikeTimer;
    f32 m_textureOffset = 0;
};

CGrLightning::CGrLightning(u32 transformIndex, const LightningParams& params)
    : CGrEffect(transformIndex), m_params(params), m_restrikeTimer(1 / params.restrikeRate) {
    m_colors.SetCount(1);
    m_colors[0] = 0xFFFFFFFF;
}

// Expects at least one colour. Several keys are baked over the longest lifetime, so that the age
// of a bolt is enough to find its colour.
void CGrLightning::SetColorRamp(u32 keyCount, const f32* times, const GrColor* colors) {
    if (keyCount > 1) {
        GrRampBakeColors(keyCount, times, colors, m_params.lifetime.max, RAMP_CAP, &m_colors, &m_colorRate);
        return;
    }
    m_colors.SetCount(1);
    m_colors[0] = colors[0];
    m_colorRate = 0;
}

// ---- Simulation ----

bool CGrLightning::Update(f32 seconds, u32 sourceMask, u32 targetMask) {
    seconds = std::min(seconds, MAX_STEP);
    const u32 sourceCount = std::min(m_sources.Count(), GR_LIGHTNING_MAX_ENDS);
    // Bits without a target would make Strike read past the end of m_targets.
    targetMask &= MathBitMaskCreate(m_targets.Count());

    GrBounds bounds = GR_BOUNDS_EMPTY;
    for (u32 i = 0; i < m_bolts.Count();) {
        LightningBolt& bolt = m_bolts[i];
        bolt.age += seconds;
        if (bolt.age > bolt.lifetime) {
            // The last row replaces this one, just as the last bolt fills the slot in m_bolts. The
            // index stays where it is, so that the moved bolt is aged as well.
            std::copy_n(GetOffsets(m_bolts.Count() - 1), m_params.numSegments + 2, GetOffsets(i));
            m_offsets.Truncate(m_offsets.Count() - (m_params.numSegments + 2));
            m_bolts.DeleteUnordered(i);
            continue;
        }
        for (const Coord3f& position : {bolt.start, bolt.end}) {
            ASSERT(position.x != (float)HUGE_VAL);
            bounds.Add(position);
        }
        ++i;
    }
    if (!m_bolts.IsEmpty()) SetBounds(bounds.minimum, bounds.maximum);

    m_restrikeTimer -= seconds;
    // A rate of 0 or less never restrikes. The timer restarts in full, so a long step brings one
    // restrike at most.
    if (m_restrikeTimer <= 0 && m_params.restrikeRate > 0) {
        m_textureOffset = GrRandSigned();
        m_restrikeTimer = 1 / m_params.restrikeRate;
        for (u32 i = 0; i < m_bolts.Count(); ++i)
            Reshape(i);
    }
    for (u32 i = sourceCount; i--;) {
        // The timer of a source that is masked out stands still.
        if (!(sourceMask >> i & 1)) continue;
        LightningSource& source = m_sources[i];
        // What is left carries over: with a period of 0.1, a timer of 0.05 and a step of 0.2 make
        // 0.25, which gives two strikes and leaves 0.05.
        for (source.timer += seconds; source.timer > source.period; source.timer -= source.period)
            Strike(i, targetMask);
    }
    return !m_bolts.IsEmpty();
}

Coord3f PickPoint(const LightningEnd& ep, const Coord3f& direction) {
    switch (ep.shape) {
        case GR_LIGHTNING_SHAPE_RING: {
            const f32 angle = GrRandAngle(), radius = GrRandIn(ep.range);
            return ep.position + Coord3f{radius * std::cos(angle), radius * std::sin(angle), 0};
        }
        case GR_LIGHTNING_SHAPE_HEMISPHERE:
            return ep.position + GrRandHemisphere(ep.range, direction);
        case GR_LIGHTNING_SHAPE_SPHERE:
            return ep.position + GrRandVector(ep.range);
        default:
            ASSERT_SWITCH(ep.shape);
    }
}

void CGrLightning::Strike(u32 source, u32 targetMask) {
    const LightningSource& from = m_sources[source];
    u32 targets = targetMask & from.targetMask;
    // A strike is dropped, not put off, when the masks leave no target or the vertices would
    // exceed the limit.
    if (!targets || GetVertexCount() + m_params.numSegments * 2 + 2 > EFFECT_MAX_VERTICES) return;
    // Clears a random number of low bits, so that any target left may be hit. With 1011 and 2 to
    // skip, it goes to 1010 and then 1000, which is target 3.
    for (u32 skipped = GrRand() % std::popcount(targets); skipped; --skipped)
        targets &= targets - 1;
    const u32 target = MathLowBitPos(targets);
    const LightningEnd& to = m_targets[target];
    const Coord3f way = to.position - from.position;
    const Coord3f end = PickPoint(to, -way);
    const f32 lifetime = GrRandIn(m_params.lifetime);
    // The row has to exist before Reshape fills it.
    m_offsets.Append(m_params.numSegments + 2);
    Reshape(m_bolts.Add({PickPoint(from, way), end, lifetime, source, target}));
}

void CGrLightning::Reshape(u32 bolt) {
    Coord2f* offsets = GetOffsets(bolt);
    const u32 last = m_params.numSegments + 1;
    // The ends stay on the line, so that the bolt meets its two points.
    offsets[0] = offsets[last] = {};
    Subdivide(offsets, 0, last);
    m_bolts[bolt].phase = GrRandFraction();
}

// The middle of a piece is moved aside, by less the shorter the piece is; then each half is treated alike.
void CGrLightning::Subdivide(Coord2f* offsets, u32 first, u32 last) const {
    // Recursion takes the first half, the loop the second. With 3 segments the piece 0 to 4 has a
    // reach of 4/3 of the jitter, its halves one of 2/3, and pieces of length 1 end it.
    while (last - first > 1) {
        const u32 mid = first + (last - first) / 2;
        const f32 reach = m_params.jitter * (last - first) / m_params.numSegments;
        const f32 y = GrRandSigned(), x = GrRandSigned();
        offsets[mid] = (offsets[first] + offsets[last]) * 0.5f + Coord2f{x, y} * reach;
        Subdivide(offsets, first, mid);
        first = mid;
    }
}

// ---- Drawing ----

Vertex* CGrLightning::WriteVertices(Vertex* vertex, const LightningBolt& bolt, const Coord2f* offsets,
                                    const Coord3f& eye, bool halfColor) const {
    const u32 sections = m_params.numSegments + 1;
    const Coord3f way = bolt.end - bolt.start;
    const f32 length = MathLength(way);
    const Coord3f d = MathNormalize(way);
    // At right angles to the bolt and to the line of sight, which turns the ribbon to the eye. It
    // is zero when the eye lies on the line of the bolt; the test below then leaves the ribbon
    // without width instead of normalizing zero.
    const Coord3f side = MathCross(eye - bolt.start, d);
    const Coord3f edge = MathDot(side, side) > 0 ? MathNormalizeFast(side) * m_params.halfWidth : Coord3f{};
    // Both are at right angles to d and as long as its part in x and y, so offsets show less the
    // more upright a bolt is.
    const Coord3f xAxis = {d.z * d.x, d.z * d.y, -d.x * d.x - d.y * d.y}, yAxis = {d.y, -d.x, 0};

    // Leaves out whole repeats of the texture: at a rate of 2 and an age of 0.7 this gives -0.4 in
    // place of -1.4. A rate of 0 must not reach the division.
    const f32 scroll = m_params.scrollRate ? -m_params.scrollRate * std::fmod(bolt.age, 1 / m_params.scrollRate) : 0;
    f32 u = scroll + m_textureOffset;
    if (m_params.flags & GR_LIGHTNING_BOLT_PHASE) u += bolt.phase;
    // A length of 8 in 4 sections with a textureLength of 2 gives steps of 1, so the texture
    // repeats four times.
    const f32 uStep = length / sections / m_params.textureLength;
    const GrColor fullColor = m_colors.Data()[GrRampIndex(bolt.age, m_colorRate, m_colors.Count())];
    const GrColor color = halfColor ? GrColorHalf(fullColor) : fullColor;

    *vertex++ = {bolt.start, color, {u, 0.5f}};
    for (u32 i = 1; i < sections; ++i) {
        const Coord3f straight = bolt.start + way * (static_cast<f32>(i) / sections);
        const Coord3f center = straight + (xAxis * offsets[i].x + yAxis * offsets[i].y) * length;
        *vertex++ = {center + edge, color, {u + i * uStep, 0}};
        *vertex++ = {center - edge, color, {u + i * uStep, 1}};
    }
    *vertex++ = {bolt.end, color, {u + sections * uStep, 0.5f}};
    return vertex;
}

// A point, quads, a point.
u16* CGrLightning::WriteIndices(u16* index, u32 first) const {
    const auto add = [&](u32 a, u32 b, u32 c) {
        for (u32 corner : {a, b, c})
            *index++ = static_cast<u16>(first + corner);
    };
    // With 3 segments this is 7: first 0 2 1, then quads from 1 and from 3, and 5 6 7 to close. A
    // single segment has no quad.
    const u32 last = m_params.numSegments * 2 + 1;
    add(0, 2, 1);
    for (u32 i = 1; i + 2 < last; i += 2) {
        add(i, i + 1, i + 2);
        add(i + 1, i + 3, i + 2);
    }
    add(last - 2, last - 1, last);
    return index;
}

void CGrLightning::Fill(u32 vertexCount, void* vertices, u32 vertexFvf, u32 indexCount, u16* indices,
                        const GrMatrix& world, const GrMatrix& view, bool* worldSpace, u32 drawFlags) {
    ASSERT(vertexFvf == Vertex::Fvf);
    ASSERT(vertexCount == m_bolts.Count() * (m_params.numSegments * 2 + 2));
    ASSERT(indexCount == m_bolts.Count() * ((m_params.numSegments - 1) * 6 + 6));
    *worldSpace = false;
    // The bolts are in model space, so the eye, which is the origin of the view, is brought from
    // view to world to model.
    const Coord3f eye =
        GrMatrixTransformPoint(GrMatrixInverse(world), GrMatrixTransformPoint(GrMatrixInverse(view), {}));
    Vertex* pv = static_cast<Vertex*>(vertices);
    u16* pi = indices;
    for (u32 i = 0; i < m_bolts.Count(); ++i) {
        // Indices come first, while pv still points at the first vertex of this bolt.
        pi = WriteIndices(pi, static_cast<u32>(pv - static_cast<Vertex*>(vertices)));
        pv = WriteVertices(pv, m_bolts[i], GetOffsets(i), eye, drawFlags & GR_MATERIAL_HALF_DYNAMIC_COLOR);
    }
    ASSERT(pv == (Vertex*)vertices + vertexCount);
    ASSERT(pi == indices + indexCount);
}

CGrLightning* FromHandle(HGrLightning lightning) {
    return GrIdFromHandle<CGrLightning>(lightning, GR_KEY_GEOMETRY, DDI_ID_DYNASET);
}

}  // namespace

HGrLightning GrLightningCreate(u32 transformIndex, const GrRange& lifetime, f32 restrikeRate, u32 numSegments,
                               f32 scrollRate, f32 textureLength, f32 halfWidth, f32 jitter, u32 flags) {
    // At least one cross-section is needed for the triangles at the ends; the upper limit lets a
    // single bolt fit within EFFECT_MAX_VERTICES, as it takes 2 * numSegments + 2.
    numSegments = std::clamp(numSegments, 1u, EFFECT_MAX_VERTICES / 2 - 1);
    const LightningParams params = {lifetime,   flags,         restrikeRate, numSegments,
                                    scrollRate, textureLength, halfWidth,    jitter};
    return EffectCreateHandle<HGrLightning>(new CGrLightning(transformIndex, params), "HGrLightning");
}

u32 GrLightningAddSource(HGrLightning lightning, u32 shape, f32 period, const GrRange& range, const Coord3f& position,
                         u32 targetMask) {
    period = std::max(period, MIN_PERIOD);
    // The random start keeps sources with the same period from striking in step.
    return FromHandle(lightning)->m_sources.Add(
        {{position, shape, range}, period * GrRandFraction(), period, targetMask});
}

void GrLightningAddTarget(HGrLightning lightning, u32 shape, const GrRange& range, const Coord3f& position) {
    TArray<LightningEnd>& m_targets = FromHandle(lightning)->m_targets;
    // Each target needs a bit of its own in a u32 mask.
    ASSERT(m_targets.Count() < 32);
    m_targets.Add({position, shape, range});
}

void GrLightningSetSource(HGrLightning lightning, u32 index, u32 shape, f32 period, const GrRange& range,
                          const Coord3f& position, u32 targetMask) {
    CGrLightning* ptr = FromHandle(lightning);
    TArray<LightningSource>& m_sources = ptr->m_sources;
    ASSERT(index < m_sources.Count());
    LightningSource& source = m_sources[index];
    // Living bolts move along with their source. This has to precede the assignment, which
    // overwrites the old position. The timer is kept, so a source that is set every frame still
    // gets to strike.
    for (LightningBolt& bolt : ptr->m_bolts)
        if (bolt.source == index) bolt.start += position - source.position;
    source = {{position, shape, range}, source.timer, std::max(period, MIN_PERIOD), targetMask};
}

void GrLightningSetTarget(HGrLightning lightning, u32 index, u32 shape, const GrRange& range, const Coord3f& position) {
    CGrLightning* ptr = FromHandle(lightning);
    TArray<LightningEnd>& m_targets = ptr->m_targets;
    ASSERT(index < m_targets.Count());
    LightningEnd& target = m_targets[index];
    // Shifting by the difference keeps the point that each bolt picked around the target; it needs
    // the old position, so it comes before the assignment.
    for (LightningBolt& bolt : ptr->m_bolts)
        if (bolt.target == index) bolt.end += position - target.position;
    target = {position, shape, range};
}

void GrLightningSetColorRamp(HGrLightning lightning, u32 rampKeyCount, const f32* rampTime, const GrColor* rampColor) {
    FromHandle(lightning)->SetColorRamp(rampKeyCount, rampTime, rampColor);
}

bool GrLightningUpdate(HGrLightning lightning, f32 seconds, u32 sourceMask, u32 targetMask) {
    return FromHandle(lightning)->Update(seconds, sourceMask, targetMask);
}
