#include "Ui/Core/UiRoom.h"

#include <algorithm>
#include <bit>
#include <utility>

Rect4f CUiRoom::Place(i32 child, u32 placeFlags, const UiSize& size) {
    const FrameId id = FrameGetChild(m_frameId, child);
    if (!id || !FrameIsShown(id)) return {};
    FrameMarginsParams params;
    const auto limit = [&params](f32 fixed, f32 least, u32 fixedBit, u32 leastBit, f32* value) {
        if (fixed || least) params.inputMask |= fixed ? fixedBit : leastBit, *value = fixed ? fixed : least;
    };
    limit(size.width, size.minWidth, FrameMarginsParams::INPUT_WIDTH, FrameMarginsParams::INPUT_MIN_WIDTH,
          &params.width);
    limit(size.height, size.minHeight, FrameMarginsParams::INPUT_HEIGHT, FrameMarginsParams::INPUT_MIN_HEIGHT,
          &params.height);
    if (m_isMeasuring) {  // what fills the room needs what it would like to have
        if (placeFlags & FRAME_MARGIN_FILL_H) placeFlags ^= FRAME_MARGIN_FILL_H | FRAME_MARGIN_LEFT;
        if (placeFlags & FRAME_MARGIN_FILL_V) placeFlags ^= FRAME_MARGIN_FILL_V | FRAME_MARGIN_TOP;
        Size2f used{};
        FrameMarginsMeasure(id, placeFlags, &m_rect, &used, &params);
    } else {
        FrameMarginsLayout(id, placeFlags, &m_rect, &params);
    }
    const auto [width, height] = params.size;
    const Rect4f rect{params.position.x, params.position.y, params.position.x + width, params.position.y + height};
    Use(params.size);
    if (placeFlags & FRAME_MARGIN_STACK_H) m_taken.width += width;
    if (placeFlags & FRAME_MARGIN_STACK_V) {
        m_taken.height += height;
        m_row.clear();
    } else {
        m_row.push_back({id, rect, !(placeFlags & (FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM | FRAME_MARGIN_FILL_V))});
    }
    return rect;
}

void CUiRoom::Middle(std::initializer_list<i32> children) {
    f32 height = 0;
    for (const i32 child : children)
        if (const FrameId id = FrameGetChild(m_frameId, child); id && FrameIsShown(id))
            height += FrameMeasure(id, {m_rect.Width(), 0}).height;
    if (!m_isMeasuring) Gap(std::max(m_rect.Height() - height, 0.0f) / 2);
    for (const i32 child : children)
        Top(child);
}

void CUiRoom::Inset(f32 amount, u32 edges) {
    const auto count = [edges](u32 sides) { return static_cast<f32>(std::popcount(edges & sides)); };
    FrameMarginsInset(amount, edges, &m_rect);
    m_taken = {m_taken.width + amount * count(UI_EDGES_H), m_taken.height + amount * count(UI_EDGES_V)};
    Use({});
}

void CUiRoom::Use(Size2f size) {
    m_used = {std::max(m_used.width, m_taken.width + size.width),
              std::max(m_used.height, m_taken.height + size.height)};
}

void CUiRoom::FitWidth(f32 least, f32 most) {
    m_fitsWidth = true;
    m_used.width = std::max(m_used.width, least);
    if (most && m_isMeasuring) m_rect.right = m_size.width = std::min(m_size.width, most);
}

void CUiRoom::Widen() {
    m_rect.left = 0;
    m_rect.right = m_size.width;
    m_taken.width = 0;
}

void CUiRoom::Include(const CUiRoom& column) {
    m_used = {std::max(m_used.width, column.m_used.width), std::max(m_used.height, column.m_used.height)};
}

void CUiRoom::EndRow(u32 placeFlags) {
    const u32 edge = placeFlags & UI_EDGES_V;
    f32 height = 0;
    for (const RowChild& child : m_row)
        height = std::max(height, child.rect.Height());
    const f32 middle = edge == FRAME_MARGIN_TOP ? m_rect.top - height / 2 : m_rect.bottom + height / 2;
    const f32 indent = placeFlags & FRAME_MARGIN_CENTER ? m_rect.Width() / 2 : 0;
    for (const auto& [frameId, rect, isInMiddle] : std::exchange(m_row, {}))
        if (!m_isMeasuring && (isInMiddle || indent))
            FrameSetRect(frameId, {rect.left + indent, isInMiddle ? middle - rect.Height() / 2 : rect.bottom},
                         {rect.Width(), rect.Height()});
    Inset(height, edge);
    Widen();
}
