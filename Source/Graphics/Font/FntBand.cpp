/*
 * Cuts the visible part of a text line into bands and builds a textured quad for each. Init turns
 * the clip rectangle into a range of columns and rows, from which the other methods derive their
 * results, so it has to run first. FntGeoBuild draws what GetShown gives, out of pictures that are
 * as large as GetRect says.
 */
#include <cmath>

#include "Graphics/Font/FntBitmapInternal.h"
#include "Graphics/Font/FntGlyphInternal.h"
#include "Graphics/Font/FntPageInternal.h"

namespace {

constexpr u32 MAX_CX = 256;
constexpr i32 REACH = 2;  // columns that the widest effect looks aside
// 252, so that a picture with two extra columns on both sides still fits into 256.
constexpr u32 MAX_SHOWN = MAX_CX - 2 * REACH;
constexpr f32 SAME_PIXEL = 0.01f;  // that much of a pixel is a rounding error, not a part of it

// Whole pixels before a distance, and those that it touches.
u32 FloorPixels(f32 distance, f32 scale, u32 limit) {
    // At scale 1 a distance of 2.995 counts as 3, not 2. Clamping comes before the cast, since a
    // negative float has no defined u32 value.
    return static_cast<u32>(std::clamp(std::floor(distance / scale + SAME_PIXEL), 0.0f, static_cast<f32>(limit)));
}
u32 CeilPixels(f32 distance, f32 scale, u32 limit) {
    return static_cast<u32>(std::clamp(std::ceil(distance / scale - SAME_PIXEL), 0.0f, static_cast<f32>(limit)));
}

}  // namespace

void FntBand::Init(f32 height, const Coord3f& origin, const Rect4f& clip, const Coord2u& layout) {
    m_firstColumn = m_endColumn = m_firstRow = m_endRow = 0;
    if (layout.x && layout.y && height > 0) {
        const f32 scale = height / static_cast<f32>(layout.y);
        m_firstColumn = FloorPixels(clip.left - origin.x, scale, layout.x);
        m_endColumn = CeilPixels(clip.right - origin.x, scale, layout.x);
        // Rows count downwards while y grows upwards, so the distance is taken from the upper
        // edge, and the clip's top gives the first row.
        m_firstRow = FloorPixels(origin.y + height - clip.top, scale, layout.y);
        m_endRow = CeilPixels(origin.y + height - clip.bottom, scale, layout.y);
        if (m_firstColumn >= m_endColumn || m_firstRow >= m_endRow)
            m_firstColumn = m_endColumn = m_firstRow = m_endRow = 0;
    }
}

// 251 columns make (251 + 252) / 252 = 1 band; 252 make 2, the second showing just the extra
// column. An m_endColumn of 0 means that nothing is visible.
u32 FntBand::GetCount() const {
    // One more column than the text has, for effects.
    return m_endColumn ? (m_endColumn - m_firstColumn + MAX_SHOWN) / MAX_SHOWN : 0;
}

Rect4i FntBand::GetShown(u32 index) const {
    ASSERT(index < GetCount());
    const u32 first = m_firstColumn + index * MAX_SHOWN;
    return {static_cast<i32>(first), static_cast<i32>(m_firstRow),
            static_cast<i32>(std::min(first + MAX_SHOWN, m_endColumn + 1)), static_cast<i32>(m_endRow)};
}

Rect4i FntBand::GetRect(u32 index) const {
    Rect4i rect = GetShown(index);
    // Stops at the text's edge, not at the first visible column, so effects also see neighbours
    // that are clipped away.
    rect.left = std::max(rect.left - REACH, 0);
    if (index + 1 < GetCount()) rect.right += REACH;
    return rect;
}

u8* FntBand::Clear(const Coord2u& dims) {
    // One buffer serves all bands: clearing it for the next wipes the last. The slack behind the
    // picture is zeroed too.
    m_coverage.SetCount(dims.x * dims.y + FNT_SLACK);
    m_coverage.Zero(0, m_coverage.Count());
    return m_coverage.Data();
}

// ---- Quads ----

void FntGeoBuild(f32 height, const Coord3f& origin, const Coord2u& layout, const FntBand& band,
                 std::span<const FntPlace> places, TArray<FntVertex>* vertices, TArray<u16>* indices) {
    const u32 count = band.GetCount();
    ASSERT(places.size() == count);
    vertices->SetCount(4 * count);
    indices->SetCount(6 * count);
    const f32 scale = height / static_cast<f32>(layout.y);
    for (u32 i = 0; i < count; ++i) {
        const Rect4i shown = band.GetShown(i);
        const f32 left = origin.x + static_cast<f32>(shown.left) * scale;
        const f32 right = origin.x + static_cast<f32>(shown.right) * scale;
        const f32 top = origin.y + height - static_cast<f32>(shown.top) * scale;
        const f32 bottom = origin.y + height - static_cast<f32>(shown.bottom) * scale;
        constexpr f32 TEXEL = 1.0f / FONT_PAGE_SIDE;
        // Steps over the columns that only effects look at: 252 - 250 = 2 for the second band of
        // an unclipped line, 0 for its first.
        const u32 x = places[i].position.x + static_cast<u32>(shown.left - band.GetRect(i).left);
        const u32 y = places[i].position.y;
        const f32 u0 = static_cast<f32>(x) * TEXEL, u1 = static_cast<f32>(x + static_cast<u32>(shown.Width())) * TEXEL;
        const f32 v0 = static_cast<f32>(y) * TEXEL, v1 = static_cast<f32>(y + static_cast<u32>(shown.Height())) * TEXEL;
        FntVertex* vertex = vertices->Data() + 4 * i;
        vertex[0] = {{left, top, origin.z}, {u0, v0}};
        vertex[1] = {{right, top, origin.z}, {u1, v0}};
        vertex[2] = {{left, bottom, origin.z}, {u0, v1}};
        vertex[3] = {{right, bottom, origin.z}, {u1, v1}};
        u16* index = indices->Data() + 6 * i;
        for (const u32 own : {0, 1, 2, 2, 1, 3})
            *index++ = static_cast<u16>(4 * i + own);
    }
}
