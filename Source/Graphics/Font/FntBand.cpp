#include <cmath>

#include "Graphics/Font/FntBitmapInternal.h"
#include "Graphics/Font/FntGlyphInternal.h"

namespace {

constexpr u32 MAX_CX = 256;
constexpr f32 SAME_PIXEL = 0.01f;  // that much of a pixel is a rounding error, not a part of it

// Whole pixels before a distance, and those that it touches.
u32 FloorPixels(f32 distance, f32 scale, u32 limit) {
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
        m_firstRow = FloorPixels(origin.y + height - clip.top, scale, layout.y);
        m_endRow = CeilPixels(origin.y + height - clip.bottom, scale, layout.y);
        if (m_firstColumn >= m_endColumn || m_firstRow >= m_endRow)
            m_firstColumn = m_endColumn = m_firstRow = m_endRow = 0;
    }
    m_height = m_endRow - m_firstRow + 1;
}

u32 FntBand::GetCount() const {
    // One more column than the text has, for effects.
    return m_endColumn ? (m_endColumn - m_firstColumn + MAX_CX - 1) / (MAX_CX - 1) : 0;
}

bool FntBand::GetRect(u32 index, Coord2u* dims, Rect4i* rect) const {
    if (index >= GetCount()) return false;
    const u32 first = m_firstColumn + index * (MAX_CX - 1);  // that it shows
    *dims = {std::min(MAX_CX, m_endColumn - first + 2), m_height};
    const i32 left = static_cast<i32>(first) - 1;
    *rect = {left, static_cast<i32>(m_firstRow), left + static_cast<i32>(dims->x), static_cast<i32>(m_endRow)};
    return true;
}

void FntBand::GetPagePos(u32 index, u32* page, Coord2u* position) const {
    const u32 perPage = FONT_MAX_CY / m_height;
    *page = index / perPage;
    *position = {0, index % perPage * m_height};
}

FntPages FntBand::GetPages() const {
    const u32 bands = GetCount(), perPage = FONT_MAX_CY / m_height;
    if (!bands) return {};
    const u32 pages = (bands + perPage - 1) / perPage;
    Coord2u dims;
    Rect4i rect;
    GetRect(0, &dims, &rect);
    return {pages, {MAX_CX, perPage * m_height}, {dims.x, ((bands - 1) % perPage + 1) * m_height}};
}

u8* FntBand::Clear(const Coord2u& dims) {
    m_coverage.SetCount(dims.x * dims.y + FNT_SLACK);
    m_coverage.Zero(0, m_coverage.Count());
    return m_coverage.Data();
}

// ---- Quads ----

void FntGeoBuild(f32 height, const Coord3f& origin, const Coord2u& layout, const FntBand& band,
                 TArray<FntVertex>* vertices, TArray<u16>* indices, TArray<u32>* pageEnds) {
    const FntPages pages = band.GetPages();
    const u32 count = band.GetCount();
    vertices->SetCount(4 * count);
    indices->SetCount(6 * count);
    pageEnds->SetCount(pages.count + 1);
    (*pageEnds)[0] = 0;
    const f32 scale = height / static_cast<f32>(layout.y);
    u32 lastPage = 0;
    u16 base = 0;  // of the page's vertices
    Coord2u dims;
    Rect4i rect;
    for (u32 i = 0; band.GetRect(i, &dims, &rect); ++i) {
        u32 page;
        Coord2u position;
        band.GetPagePos(i, &page, &position);
        ASSERT(page >= lastPage);
        if (page != lastPage) base = 0;
        lastPage = page;

        // The first column is there for the sake of its neighbour only.
        const f32 left = origin.x + static_cast<f32>(rect.left + 1) * scale;
        const f32 right = origin.x + static_cast<f32>(rect.right) * scale;
        const f32 top = origin.y + height - static_cast<f32>(rect.top) * scale;
        const f32 bottom = origin.y + height - static_cast<f32>(rect.bottom) * scale;
        const Coord2u& pageDims = page + 1 == pages.count ? pages.last : pages.full;
        const f32 u = 1 / static_cast<f32>(pageDims.x), v = 1 / static_cast<f32>(pageDims.y);
        const f32 u0 = u, u1 = static_cast<f32>(rect.Width()) * u;
        const f32 v0 = static_cast<f32>(position.y) * v;
        const f32 v1 = static_cast<f32>(position.y + static_cast<u32>(rect.Height())) * v;
        FntVertex* vertex = vertices->Data() + 4 * i;
        vertex[0] = {{left, top, origin.z}, {u0, v0}};
        vertex[1] = {{right, top, origin.z}, {u1, v0}};
        vertex[2] = {{left, bottom, origin.z}, {u0, v1}};
        vertex[3] = {{right, bottom, origin.z}, {u1, v1}};

        u16* index = indices->Data() + 6 * i;
        for (const u16 corner : {0, 1, 2, 2, 1, 3})
            *index++ = static_cast<u16>(base + corner);
        base = static_cast<u16>(base + 4);
        (*pageEnds)[page + 1] = 4 * (i + 1);
    }
}
