#include "Ui/Core/UiRoom.h"

#include <bit>

void CUiRoom::Place(i32 child, u32 placeFlags, const UiSize& size) {
    const FrameId id = FrameGetChild(m_frameId, child);
    if (!id || !FrameIsShown(id)) return;
    FrameMarginsParams params;
    const auto limit = [&params](f32 fixed, f32 least, u32 bit, f32* value) {
        if (fixed || least) params.inputMask |= fixed ? bit : bit << 2, *value = fixed ? fixed : least;
    };
    limit(size.width, size.minWidth, FrameMarginsParams::INPUT_WIDTH, &params.width);
    limit(size.height, size.minHeight, FrameMarginsParams::INPUT_HEIGHT, &params.height);
    if (m_isMeasuring) {  // what fills the room needs what it would like to have
        if (placeFlags & FRAME_MARGIN_FILL_H) placeFlags ^= FRAME_MARGIN_FILL_H | FRAME_MARGIN_LEFT;
        if (placeFlags & FRAME_MARGIN_FILL_V) placeFlags ^= FRAME_MARGIN_FILL_V | FRAME_MARGIN_TOP;
        Rect4f rect = m_rect;
        Size2f used;
        FrameMarginsMeasure(id, placeFlags, &rect, &used, &params);
        Take(params.size, placeFlags);
    } else {
        FrameMarginsLayout(id, placeFlags, &m_rect, &params);
    }
}

void CUiRoom::Take(Size2f size, u32 placeFlags) {
    m_used = {std::max(m_used.width, m_taken.width + size.width),
              std::max(m_used.height, m_taken.height + size.height)};
    if (placeFlags & FRAME_MARGIN_STACK_H) {
        m_taken.width += size.width;
        FrameMarginsInset(size.width, placeFlags & (FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT), &m_rect);
    }
    if (placeFlags & FRAME_MARGIN_STACK_V) {
        m_taken.height += size.height;
        FrameMarginsInset(size.height, placeFlags & (FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM), &m_rect);
    }
}

void CUiRoom::Inset(f32 amount, u32 edges) {
    FrameMarginsInset(amount, edges, &m_rect);
    m_taken.width += amount * static_cast<f32>(std::popcount(edges & (FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT)));
    m_taken.height += amount * static_cast<f32>(std::popcount(edges & (FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM)));
    m_used = {std::max(m_used.width, m_taken.width), std::max(m_used.height, m_taken.height)};
}
