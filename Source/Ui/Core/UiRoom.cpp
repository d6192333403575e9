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
    if (m_isMeasuring) {  // what fills the height needs what it would like to have
        if (placeFlags & FRAME_MARGIN_FILL_V) placeFlags ^= FRAME_MARGIN_FILL_V | FRAME_MARGIN_TOP;
        Size2f used{};
        FrameMarginsMeasure(id, placeFlags, &m_rect, &used, &params);
    } else {
        FrameMarginsLayout(id, placeFlags, &m_rect, &params);
    }
    const auto [width, height] = params.size;
    m_usedHeight = std::max(m_usedHeight, m_takenHeight + height);
    if (placeFlags & FRAME_MARGIN_STACK_V)
        m_takenHeight += height;
    else
        m_rowHeight = std::max(m_rowHeight, height);
    return {params.position.x, params.position.y, params.position.x + width, params.position.y + height};
}

void CUiRoom::Inset(f32 amount, u32 edges) {
    FrameMarginsInset(amount, edges, &m_rect);
    m_takenHeight += amount * static_cast<f32>(std::popcount(edges & UI_EDGES_V));
    m_usedHeight = std::max(m_usedHeight, m_takenHeight);
}

void CUiRoom::Widen() {
    m_rect.left = 0;
    m_rect.right = m_size.width;
}

void CUiRoom::Include(const CUiRoom& column) {
    m_usedHeight = std::max(m_usedHeight, column.m_usedHeight);
}

void CUiRoom::EndRow(u32 edge) {
    Inset(std::exchange(m_rowHeight, 0), edge);
    Widen();
}
