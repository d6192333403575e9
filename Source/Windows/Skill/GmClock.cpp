/*
 * Draws the unswept part of a countdown as triangles in a dynamic vertex buffer. Set and Advance
 * change the elapsed time and rewrite the buffer, so a model from CreateModel changes with them
 * and need not be made anew. The rectangle comes from CreateModel, and all clocks share one shade
 * material.
 */
#include "Windows/Skill/GmClock.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr GrColor SHADE = 0xA0000000;

struct Vertex {
    Coord3f position;
    GrColor color = 0xFFFFFFFF;
    Coord2f texCoord{0.5f, 0.5f};
};

struct Corner {
    f32 turns;          // at which the hand passes it
    Coord2f direction;  // from the middle, in halves of the rectangle
};
// Sorted by turns, since Rebuild takes the first corner past the hand and everything after it. The
// last entry is the middle of the top edge, where the fan ends.
constexpr Corner s_corners[] = {
    {0.125f, {1, 1}}, {0.375f, {1, -1}}, {0.625f, {-1, -1}}, {0.875f, {-1, 1}}, {1, {0, 1}}};

u32 s_count;
HGrMaterial s_material;

}  // namespace

CGmClock::CGmClock(f32 seconds)
    : m_dynaset(GrDynasetCreate(GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1))), m_seconds(seconds) {
    // The first clock makes the shared material and the last one to go closes it.
    if (!s_count++) s_material = GrBuildColorMaterial(SHADE, GR_MATERIAL_FLAT, 0);
}

CGmClock::~CGmClock() {
    HandleClose(m_dynaset);
    ASSERT(s_count);
    if (!--s_count) HandleClose(std::exchange(s_material, {}));
}

void CGmClock::Set(f32 elapsedSeconds, f32 seconds) {
    ASSERT(elapsedSeconds <= seconds);
    m_elapsed = elapsedSeconds;
    m_seconds = seconds;
    Rebuild();
}

bool CGmClock::Advance(f32 seconds) {
    m_elapsed = std::min(m_elapsed + seconds, m_seconds);
    Rebuild();
    return m_elapsed < m_seconds;
}

HGrModel CGmClock::CreateModel(const Rect4f& rect) {
    ASSERT(MathRectIsValid(rect));
    m_rect = rect;
    Rebuild();
    const HGrModel model = GrModelCreate(1, &m_dynaset, &s_material);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(model, 0);
    GrModelSetMode(model, GR_MODEL_INTERFACE);
    return model;
}

// A fan from the hand over the corners that it has still to pass.
void CGmClock::Rebuild() {
    // Also keeps a length of zero out of the division below.
    if (m_elapsed >= m_seconds) return;
    const f32 turns = m_elapsed / m_seconds;
    const auto* const first = std::ranges::find_if(s_corners, [=](const Corner& c) { return c.turns > turns; });
    const std::span ahead(first, std::end(s_corners));
    if (ahead.empty()) return;

    const auto vertexAt = [&](Coord2f direction) {
        return Vertex{{m_rect.left + (direction.x + 1) / 2 * m_rect.Width(),
                       m_rect.bottom + (direction.y + 1) / 2 * m_rect.Height(), 0}};
    };
    const f32 angle = turns * 2 * std::numbers::pi_v<f32>;
    const Coord2f hand{std::sin(angle), std::cos(angle)};
    // Stretches the hand to the edge by its longer part: at 30 degrees (0.5, 0.87) becomes (0.58,
    // 1). The longer part is at least 0.7, so the divisor can't be zero.
    Coord2f previous = hand * (1 / std::max(std::fabs(hand.x), std::fabs(hand.y)));
    // Three vertices for each corner ahead: at a quarter turn four are left, which makes 12.
    auto* vertex = static_cast<Vertex*>(GrDynasetLockVertices(m_dynaset, 3 * static_cast<u32>(ahead.size())));
    for (const Corner& corner : ahead) {
        *vertex++ = vertexAt({});
        *vertex++ = vertexAt(std::exchange(previous, corner.direction));
        *vertex++ = vertexAt(corner.direction);
    }
    GrDynasetUnlockVertices(m_dynaset, {m_rect.left, m_rect.bottom, 0}, {m_rect.right, m_rect.top, 0});
}
