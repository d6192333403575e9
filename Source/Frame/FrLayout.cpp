/*
 * Works out where the children of a frame go from its list of layout items, and how large the
 * frame would like to be. LayoutArrange and LayoutMeasure both build a LayoutState for a given
 * size and run the items through PlaceItem in the order they were added, because an item can hang
 * only on one placed before it. Arranging sets the children's rectangles; measuring moves nothing
 * and reads the wanted size from the cells that the items have stretched. Measuring a child can
 * run handlers, so the frame may be gone in the middle of either pass.
 */
#include "Frame/FrLayout.h"

#include <algorithm>

#include "Frame/FrInternal.h"

// The frame is divided into nine cells, one for each corner, each side and the centre. A cell begins as a
// point and grows to cover the items that hang there. What the frame wants to measure follows from the cells.

namespace {

constexpr u32 BESIDE = FRAME_LAYOUT_LEFT_OF | FRAME_LAYOUT_RIGHT_OF;
constexpr u32 ABOVE_OR_BELOW = FRAME_LAYOUT_ABOVE | FRAME_LAYOUT_BELOW;
constexpr u32 NO_SIBLING = 0xFFFFFFFF;

struct PlacedItem {
    i32 childCode;
    u32 flags;
    u32 anchorFlags;  // its own, or those of the sibling that it hangs on
    u32 sibling;      // index, or NO_SIBLING
    Rect4f rect;
};

// The scratch state of one pass. Cells are numbered column + 3 * row as ColumnOf and RowOf count,
// so the centre comes before left, and y grows upwards. With a size of 200 by 100, cell 5 (right,
// middle) begins as the point 200, 50.
struct LayoutState {
    explicit LayoutState(Size2f size, u32 itemCount) : size(size), spacing(FrameGetTextStyleHeight(0)) {
        placed.Reserve(itemCount, 0);
        const f32 x[3] = {size.width / 2, 0, size.width};
        const f32 y[3] = {0, size.height / 2, size.height};
        for (u32 cell = 0; cell < 9; ++cell)
            cells[cell] = {x[cell % 3], y[cell / 3], x[cell % 3], y[cell / 3]};
    }

    Size2f size;
    f32 spacing;
    TArray<PlacedItem> placed;
    Rect4f cells[9];
};

u32 ColumnOf(u32 anchorFlags) {  // 0 centre, 1 left, 2 right
    return anchorFlags & FRAME_LAYOUT_LEFT ? 1 : anchorFlags & FRAME_LAYOUT_RIGHT ? 2 : 0;
}
u32 RowOf(u32 anchorFlags) {  // 0 bottom, 1 middle, 2 top
    return anchorFlags & FRAME_LAYOUT_BOTTOM ? 0 : anchorFlags & FRAME_LAYOUT_TOP ? 2 : 1;
}

void Cover(Rect4f* cell, const Rect4f& rect) {
    *cell = {std::min(cell->left, rect.left), std::min(cell->bottom, rect.bottom), std::max(cell->right, rect.right),
             std::max(cell->top, rect.top)};
}

// Searches from the back, so a code that was placed twice means the later item, and -1 the one
// placed last. A sibling that comes later in the list isn't found.
u32 FindSibling(const LayoutState& state, i32 siblingCode) {
    for (u32 index = state.placed.Count(); index--;) {
        if (siblingCode == -1 || state.placed[index].childCode == siblingCode) return index;
    }
    return NO_SIBLING;
}

// The edges that an item next to the whole column or row of its sibling keeps clear of.
Rect4f SiblingBand(const LayoutState& state, u32 anchorFlags) {
    // The cells of a column together give left and right, those of a row bottom and top. If the
    // sibling is 10 wide at the left edge but another item in that column reaches to 30, a
    // neighbour on the right begins behind 30.
    const u32 column = ColumnOf(anchorFlags), row = RowOf(anchorFlags);
    Rect4f vertical = state.cells[column], horizontal = state.cells[row * 3];
    for (u32 i = 0; i < 3; ++i) {
        Cover(&vertical, state.cells[column + i * 3]);
        Cover(&horizontal, state.cells[row * 3 + i]);
    }
    return {vertical.left, horizontal.bottom, vertical.right, horizontal.top};
}

// Along one axis, with the flags of that axis: before or behind the sibling, at its low or high edge.
struct AxisFlags {
    u32 behind, before, low, high;
};
constexpr AxisFlags HORIZONTAL{FRAME_LAYOUT_RIGHT_OF, FRAME_LAYOUT_LEFT_OF, FRAME_LAYOUT_LEFT, FRAME_LAYOUT_RIGHT};
constexpr AxisFlags VERTICAL{FRAME_LAYOUT_ABOVE, FRAME_LAYOUT_BELOW, FRAME_LAYOUT_BOTTOM, FRAME_LAYOUT_TOP};

// Tests the flags in the order of PositionOf, so that the room belongs to the place the item will
// get. Centred on a sibling from 10 to 30 in an extent of 100, it is 2 * min(80, 20) = 40; more
// would stick out at the low end.
f32 Available(u32 flags, const AxisFlags& axis, f32 low, f32 high, f32 extent, f32 gap) {
    const f32 center = (low + high) / 2;
    f32 available = extent;
    if (flags & FRAME_LAYOUT_PARENT)
        available = extent;
    else if (flags & axis.behind)
        available = extent - high - gap;
    else if (flags & axis.before)
        available = low - gap;
    else if (flags & axis.low)
        available = extent - low;
    else if (flags & FRAME_LAYOUT_CENTER)
        available = 2 * std::min(extent - center, center);
    else if (flags & axis.high)
        available = high;
    return std::min(available, extent);
}

// An axis without a flag that relates to the sibling falls back to the anchor, and to the middle
// when that names no edge. So an item with just FRAME_LAYOUT_RIGHT_OF takes x from its sibling and
// y from the sibling's anchor. Before a sibling at 40, with size 15 and gap 5, an item begins at
// 20.
f32 PositionOf(u32 flags, u32 anchorFlags, const AxisFlags& axis, f32 low, f32 high, f32 extent, f32 size, f32 gap) {
    if (!(flags & FRAME_LAYOUT_PARENT)) {
        if (flags & axis.behind) return high + gap;
        if (flags & axis.before) return low - size - gap;
        if (flags & axis.low) return low;
        if (flags & FRAME_LAYOUT_CENTER) return (low + high) / 2 - size / 2;
        if (flags & axis.high) return high - size;
    }
    if (anchorFlags & axis.low) return 0;
    if (anchorFlags & axis.high) return extent - size;
    return (extent - size) / 2;
}

// False when a handler destroyed the frame meanwhile.
bool PlaceItem(Frame* frame, const FrameLayoutItem& item, LayoutState* state, bool apply) {
    const FrameId frameId = frame->m_id;
    const u32 flags = item.flags;
    const f32 gap = flags & FRAME_LAYOUT_SPACED ? state->spacing : 0;
    Frame* child = FrameFindChildByCode(frame, item.childCode);
    const bool floating = child && child->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY);

    const u32 sibling = FindSibling(*state, item.siblingCode);
    Rect4f beside;
    u32 siblingAnchors = 0;
    if (sibling != NO_SIBLING) {
        beside = state->placed[sibling].rect;
        siblingAnchors = state->placed[sibling].anchorFlags;
    }
    // Taken before the cell widens beside: sizes are compared with the sibling itself, not with
    // its band.
    const Size2f siblingSize{beside.Width(), beside.Height()};
    if (flags & FRAME_LAYOUT_SIBLING_CELL && sibling != NO_SIBLING) {
        const Rect4f band = SiblingBand(*state, siblingAnchors);
        if (flags & FRAME_LAYOUT_RIGHT_OF) beside.right = band.right;
        if (flags & FRAME_LAYOUT_LEFT_OF) beside.left = band.left;
        if (flags & FRAME_LAYOUT_ABOVE) beside.top = band.top;
        if (flags & FRAME_LAYOUT_BELOW) beside.bottom = band.bottom;
    }

    Size2f size;
    // While measuring, popups and overlays take no room. What doesn't count has no size but is
    // still placed and recorded below, so that later items can hang on it.
    const bool counts = child && !(floating && !apply) &&
                        (!(child->m_state & FRAME_STATE_INVISIBLE) || !(flags & FRAME_LAYOUT_COLLAPSE_HIDDEN));
    if (counts) {
        Size2f available{1, 1};
        if (!floating) {
            available = {Available(flags, HORIZONTAL, beside.left, beside.right, state->size.width, gap),
                         Available(flags, VERTICAL, beside.bottom, beside.top, state->size.height, gap)};
        }
        // Not while measuring, or the frame would want all the room that it was offered.
        if (apply && flags & FRAME_LAYOUT_FILL_WIDTH) size.width = available.width;
        if (apply && flags & FRAME_LAYOUT_FILL_HEIGHT) size.height = available.height;
        const auto fit = [&](f32 Size2f::*extent) {
            if (flags & FRAME_LAYOUT_LIMIT_TO_SIBLING)
                available.*extent = std::min(available.*extent, siblingSize.*extent);
            if (flags & FRAME_LAYOUT_GROW_TO_SIBLING)
                available.*extent = std::max(available.*extent, siblingSize.*extent);
            if (flags & FRAME_LAYOUT_MATCH_SIBLING) size.*extent = siblingSize.*extent;
        };
        if (flags & BESIDE) fit(&Size2f::height);
        if (flags & ABOVE_OR_BELOW) fit(&Size2f::width);

        // Zero stands for a side that isn't settled yet. The child is offered the settled side as
        // it is, and only the open one is taken from its answer.
        if (!size.width || !size.height) {
            child->m_styles |= FRAME_STYLE_PARENT_SIZE | FRAME_STYLE_PARENT_LAYOUT;
            const FrameId childId = child->m_id;
            const Size2f measured = FrameRectMeasure(
                child, {size.width ? size.width : available.width, size.height ? size.height : available.height});
            // Handlers may have destroyed either frame, so both are looked up by id before their
            // pointers are used again. Without the child the item is still recorded, but nothing
            // is moved.
            if (!FrameFind(frameId)) return false;
            if (!FrameFind(childId)) child = nullptr;
            if (!size.width) size.width = measured.width;
            if (!size.height) size.height = measured.height;
        }
        if (flags & FRAME_LAYOUT_GROW_TO_SIBLING) {
            if (flags & BESIDE) size.height = std::max(size.height, siblingSize.height);
            if (flags & ABOVE_OR_BELOW) size.width = std::max(size.width, siblingSize.width);
        }
        // Such a side is kept out of the wanted size; when arranging, the child still gets it in
        // full.
        if (!apply && flags & FRAME_LAYOUT_NO_MEASURE_WIDTH) size.width = 0;
        if (!apply && flags & FRAME_LAYOUT_NO_MEASURE_HEIGHT) size.height = 0;
        size = {std::max(size.width, 0.0f), std::max(size.height, 0.0f)};
    }

    // Items that hang on each other inherit the anchor of the first, so the whole chain stretches
    // one cell.
    const u32 anchorFlags = flags & FRAME_LAYOUT_PARENT ? flags : siblingAnchors;
    Coord2f position{
        PositionOf(flags, anchorFlags, HORIZONTAL, beside.left, beside.right, state->size.width, size.width, gap),
        PositionOf(flags, anchorFlags, VERTICAL, beside.bottom, beside.top, state->size.height, size.height, gap)};
    if (child && !floating) {
        // The outer max wins if the child is larger than the frame: 120 in 100 gives min(x, -20),
        // hence 0, and the child sticks out at the right.
        position.x = std::max(0.0f, std::min(position.x, state->size.width - size.width));
        position.y = std::max(0.0f, std::min(position.y, state->size.height - size.height));
    }

    const Rect4f rect{position.x, position.y, position.x + size.width, position.y + size.height};
    Cover(&state->cells[ColumnOf(anchorFlags) + 3 * RowOf(anchorFlags)], rect);
    state->placed.Add({item.childCode, flags, anchorFlags, sibling, rect});
    if (apply && child) FrameRectSetAnchored(child, position, size, FRAME_ANCHOR_LEFT | FRAME_ANCHOR_BOTTOM);
    return true;
}

bool PlaceItems(Frame* frame, LayoutState* state, bool apply) {
    // Handlers that run while a child is measured may add items, which can move the array. So the
    // item is copied and the count is read again in each round.
    for (u32 index = 0; index < frame->m_layoutItems.Count(); ++index) {
        const FrameLayoutItem item = frame->m_layoutItems[index];
        if (!PlaceItem(frame, item, state, apply)) return false;
    }
    return true;
}

// A centred cell needs twice its longer half, since the centre has to stay in the middle: with a
// width of 100, a rectangle from 40 to 80 needs 2 * max(10, 30) = 60. A cell without area needs
// nothing on both axes.
Size2f CellSize(const LayoutState& state, u32 cell) {
    const Rect4f& rect = state.cells[cell];
    if (rect.left >= rect.right || rect.bottom >= rect.top) return {};
    const f32 x = state.size.width / 2, y = state.size.height / 2;
    return {cell % 3 == 0 ? 2 * std::max(x - rect.left, rect.right - x) : rect.Width(),
            cell / 3 == 1 ? 2 * std::max(y - rect.bottom, rect.top - y) : rect.Height()};
}

// The extent of three cells in a line, where the outer ones leave the centre in the middle.
f32 LineExtent(f32 low, f32 center, f32 high, f32 spacing) {
    // Around a centre the larger side is reserved twice: 30, 40 and 10 with a spacing of 5 make 40
    // + 60 + 10 = 110. Without a centre, 30 and 10 need one gap, 45.
    const f32 outer = static_cast<f32>((low > 0) + (high > 0));
    if (center > 0) return center + 2 * std::max(low, high) + outer * spacing;
    return outer ? low + high + (outer - 1) * spacing : 0;
}

// An item that hangs on the parent but beside a sibling: their two cells must fit next to each other.
f32 PairExtent(f32 own, bool ownCentered, f32 sibling, bool siblingCentered, f32 spacing) {
    // With own 20, sibling 30 and spacing 5: a centred item needs the sibling's room on both
    // sides, 90; next to a centred sibling it is 30 + 50 = 80; otherwise 55.
    if (ownCentered) return 2 * (spacing + sibling) + own;
    if (siblingCentered) return sibling + 2 * (spacing + own);
    return spacing + sibling + own;
}

}  // namespace

void LayoutArrange(Frame* frame, Size2f size) {
    if (frame->m_layoutItems.IsEmpty()) return;
    LayoutState state(size, frame->m_layoutItems.Count());
    PlaceItems(frame, &state, true);
}

Size2f LayoutMeasure(Frame* frame, Size2f available) {
    if (frame->m_layoutItems.IsEmpty()) return {};
    LayoutState state(available, frame->m_layoutItems.Count());
    if (!PlaceItems(frame, &state, false)) return {};

    Size2f cells[9];
    for (u32 cell = 0; cell < 9; ++cell)
        cells[cell] = CellSize(state, cell);
    Size2f size;
    for (u32 i = 0; i < 3; ++i) {
        const u32 row = i * 3;
        // Columns count centre, left, right, hence the order of the arguments; rows already run
        // from bottom to top.
        size.width = std::max(size.width,
                              LineExtent(cells[row + 1].width, cells[row].width, cells[row + 2].width, state.spacing));
        size.height =
            std::max(size.height, LineExtent(cells[i].height, cells[i + 3].height, cells[i + 6].height, state.spacing));
    }
    for (const PlacedItem& item : state.placed) {
        // PositionOf ignores the sibling of an item that hangs on the parent. The room for both
        // next to each other has to be asked for here, as their cells may lie in different rows or
        // columns.
        if (!(item.flags & FRAME_LAYOUT_PARENT) || item.sibling == NO_SIBLING) continue;
        const u32 siblingAnchors = state.placed[item.sibling].anchorFlags;
        const u32 column = ColumnOf(item.anchorFlags), siblingColumn = ColumnOf(siblingAnchors);
        const u32 row = RowOf(item.anchorFlags), siblingRow = RowOf(siblingAnchors);
        const Size2f own = cells[column + 3 * row], other = cells[siblingColumn + 3 * siblingRow];
        if (item.flags & BESIDE) {
            size.width = std::max(size.width,
                                  PairExtent(own.width, column == 0, other.width, siblingColumn == 0, state.spacing));
        }
        if (item.flags & ABOVE_OR_BELOW) {
            size.height =
                std::max(size.height, PairExtent(own.height, row == 1, other.height, siblingRow == 1, state.spacing));
        }
    }
    return size;
}

void FrameLayoutAdd(FrameId frameId, i32 childCode, u32 layoutFlags, i32 siblingCode) {
    Frame* frame = FrameFromId(frameId);
    // The first item has no sibling to hang on, so it is pinned to the frame whatever the caller
    // passed.
    if (frame->m_layoutItems.IsEmpty()) layoutFlags |= FRAME_LAYOUT_PARENT;
    frame->m_layoutItems.Add({childCode, layoutFlags, siblingCode});
    FrameQueueLayout(frame, true);
}
