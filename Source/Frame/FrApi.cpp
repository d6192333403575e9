/*
 * Finds the frame that a point is meant for, and places frames one by one along the edges of a
 * rectangle. The hit tests pass visitors to one walk over the cached frames, which copes with
 * modal frames and with handlers that change the list midway. Layout and measuring share one
 * placing step that shrinks the caller's rectangle. Callers hand that rectangle from call to call,
 * so the order of calls decides the arrangement.
 */
#include "Frame/FrApi.h"

#include <algorithm>
#include <limits>

#include "Base/Math.h"
#include "Frame/FrInternal.h"

namespace {

// ---- Hit tests ----

// Frames from the topmost down, and whether a modal one above shuts them out. Handlers are asked on the way and may
// change what is drawn: then the walk begins again, but not without end.
template <class Visit>
void WalkFromTop(Visit visit) {
    // After four disturbed walks the callers are left with what their visitors have noted so far.
    for (u32 attempt = 0; attempt < 4; ++attempt) {
        const std::span<Frame* const> frames = FrameCacheGetFrames();
        const u32 change = FrameCacheGetChange();
        bool isShutOut = false;
        for (std::size_t index = frames.size(); index--;) {
            Frame* frame = frames[index];
            // Read before the visit, as a handler asked there may destroy the frame. It counts
            // only afterwards, so a modal frame shuts out those below but not itself.
            const bool modal = frame->m_styles & FRAME_STYLE_MODAL;
            if (visit(frame, isShutOut)) return;
            if (change != FrameCacheGetChange()) break;
            // The bottom frame was reached undisturbed; running out of the loop instead would
            // begin another attempt.
            if (!index) return;
            isShutOut |= modal;
        }
        if (frames.empty()) return;
    }
}

template <class Flags>
FrameId HitTest(Coord2f point, u32 mask, u32* element, Flags flagsOf) {
    ASSERT(element);
    FrameId hitId = 0;
    *element = FRAME_ELEMENT_NONE;
    WalkFromTop([&](Frame* frame, bool isShutOut) {
        if ((flagsOf(frame) & mask) != mask) return false;
        // The exception comes from the mouse flags even in a touch test. A shut-out frame under
        // the point ends the search without a hit.
        if (isShutOut && !(frame->m_mouseFlags & FRAME_MOUSE_ALWAYS))
            return FrameRectContains(frame->m_outerRect, point);  // it covers whatever lies below
        const FrameId id = frame->m_id;
        *element = FrameRectHitTest(frame, point);
        if (*element) hitId = id;
        return *element != 0;
    });
    return hitId;
}

// ---- Margins ----

bool IsPlacedBy(u32 flags, u32 mask) {
    return flags & mask;
}

// The order of the tests is the precedence. The shifts rely on each axis having its bits in the
// row exact, maximum, minimum, such as 0x1, 0x2, 0x4 for the width. With a minimum of 120, a
// measured 80 becomes 120.
f32 MarginExtent(u32 placeFlags, u32 fillFlag, u32 inputMask, u32 fixed, f32 margins, f32 input, f32 measured) {
    if (placeFlags & fillFlag) return margins;
    if (inputMask & fixed) return input;
    if (inputMask & fixed << 1) return std::min(input, measured);
    if (inputMask & fixed << 2) return std::max(input, measured);
    return measured;
}

// Where the frame goes in the margins; takes its space off them.
void MarginsPlace(FrameId frameId, u32 placeFlags, Rect4f* margins, FrameMarginsParams* params) {
    ASSERT(frameId);
    ASSERT(margins);
    ASSERT(MathRectIsValid(*margins));
    ASSERT(params->inputMask < FrameMarginsParams::INPUT_ILLEGAL_BIT_FIRST);
    const u32 inputMask = params->inputMask;
    const bool fixedWidth = inputMask & FrameMarginsParams::INPUT_WIDTH;
    const bool fixedHeight = inputMask & FrameMarginsParams::INPUT_HEIGHT;
    const Size2f available{fixedWidth ? params->width : margins->Width(),
                           fixedHeight ? params->height : margins->Height()};
    Size2f measured;
    // The frame is asked only if an axis is neither filled nor fixed; otherwise MarginExtent
    // doesn't read `measured`.
    if (!(fixedWidth || placeFlags & FRAME_MARGIN_FILL_H) || !(fixedHeight || placeFlags & FRAME_MARGIN_FILL_V))
        measured = FrameMeasure(frameId, available);
    const Size2f size{MarginExtent(placeFlags, FRAME_MARGIN_FILL_H, inputMask, FrameMarginsParams::INPUT_WIDTH,
                                   margins->Width(), params->width, measured.width),
                      MarginExtent(placeFlags, FRAME_MARGIN_FILL_V, inputMask, FrameMarginsParams::INPUT_HEIGHT,
                                   margins->Height(), params->height, measured.height)};
    Coord2f position;
    // Left goes before right, and right before centre. The size isn't cut to the margins: a width
    // of 400 at the right of 0 to 360 starts at -40.
    if (IsPlacedBy(placeFlags, FRAME_MARGIN_FILL_H | FRAME_MARGIN_LEFT))
        position.x = margins->left;
    else if (IsPlacedBy(placeFlags, FRAME_MARGIN_RIGHT))
        position.x = margins->right - size.width;
    else if (IsPlacedBy(placeFlags, FRAME_MARGIN_CENTER))
        position.x = margins->left + (margins->Width() - size.width) / 2;
    else
        ASSERT_FAIL("No horizontal placement flags were specified.");
    // The position is the lower left corner and y grows upwards: a height of 30 at the top of 0 to
    // 100 starts at 70.
    if (IsPlacedBy(placeFlags, FRAME_MARGIN_FILL_V | FRAME_MARGIN_BOTTOM))
        position.y = margins->bottom;
    else if (IsPlacedBy(placeFlags, FRAME_MARGIN_TOP))
        position.y = margins->top - size.height;
    else if (IsPlacedBy(placeFlags, FRAME_MARGIN_CENTER))
        position.y = margins->bottom + (margins->Height() - size.height) / 2;
    else
        ASSERT_FAIL("No vertical placement flags were specified.");

    // Stacking without filling needs an edge flag, or FrameMarginsInset asserts. A filling frame
    // leaves no room on the axis: 0 and 360 both become 180.
    if (placeFlags & FRAME_MARGIN_STACK_H) {
        if (placeFlags & FRAME_MARGIN_FILL_H)
            margins->left = margins->right = (margins->left + margins->right) / 2;
        else
            FrameMarginsInset(size.width, placeFlags & (FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT), margins);
    }
    if (placeFlags & FRAME_MARGIN_STACK_V) {
        if (placeFlags & FRAME_MARGIN_FILL_V)
            margins->bottom = margins->top = (margins->bottom + margins->top) / 2;
        else
            FrameMarginsInset(size.height, placeFlags & (FRAME_MARGIN_BOTTOM | FRAME_MARGIN_TOP), margins);
    }
    params->position = position;
    params->size = size;
}

}  // namespace

// ---- Hit tests ----

FrameId FrameHitTest(Coord2f point, u32 mouseFlags, u32* element) {
    return HitTest(point, mouseFlags, element, [](const Frame* frame) { return frame->m_mouseFlags; });
}

FrameId FrameHitTestTouch(Coord2f point, u32 touchFlags, u32* element) {
    return HitTest(point, touchFlags, element, [](const Frame* frame) { return frame->m_touchFlags; });
}

FrameId FrameFindNearest(Coord2f point, f32 radius, u32 mouseFlags, u32* element) {
    ASSERT(element);
    FrameId bestId = 0;
    f32 bestSquare = std::numeric_limits<f32>::max();
    u32 bestOrder = 0;
    Rect4f bestRect;
    const auto liesInBest = [&](const Rect4f& rect) {
        return rect.left >= bestRect.left && rect.bottom >= bestRect.bottom && rect.right <= bestRect.right &&
               rect.top <= bestRect.top;
    };
    *element = FRAME_ELEMENT_NONE;
    WalkFromTop([&](Frame* frame, bool isShutOut) {
        // Unlike HitTest, this makes no exception for FRAME_MOUSE_ALWAYS below a modal frame.
        if (isShutOut) return true;
        // What lies behind the best frame can't be meant.
        if (FrameFind(bestId) && frame->m_drawOrder < bestOrder && liesInBest(frame->m_outerRect)) return false;
        if ((frame->m_mouseFlags & mouseFlags) != mouseFlags) return false;
        const FrameId id = frame->m_id;
        f32 square = 0;
        const u32 hit = FrameRectFindNearest(frame, point, radius * radius, &square);
        // On a tie the frame found earlier stays, which in an undisturbed walk is the upper one.
        if (!hit || square >= bestSquare) return false;
        bestId = id;
        bestSquare = square;
        bestOrder = frame->m_drawOrder;
        bestRect = frame->m_outerRect;
        *element = hit;
        return false;
    });
    // A handler may have destroyed the best frame after it was found.
    return FrameIsValid(bestId) ? bestId : 0;
}

// ---- Margins ----

void FrameMarginsLayout(FrameId frameId, u32 placeFlags, Rect4f* margins, FrameMarginsParams* params) {
    FrameMarginsParams own;
    if (!params) params = &own;
    MarginsPlace(frameId, placeFlags, margins, params);
    // The frame may have been destroyed while it was measured, and FrameSetRect needs a live one.
    if (FrameIsValid(frameId)) FrameSetRect(frameId, params->position, params->size);
}

void FrameMarginsMeasure(FrameId frameId, u32 placeFlags, Rect4f* margins, Size2f* occupiedDims,
                         FrameMarginsParams* params) {
    ASSERT(occupiedDims);
    FrameMarginsParams own;
    if (!params) params = &own;
    MarginsPlace(frameId, placeFlags, margins, params);
    const Size2f size = params->size;
    Size2f& used = *occupiedDims;
    // The stacked axis adds up, the other keeps the largest: 120 by 30 and 150 by 28 side by side
    // take 270 by 30.
    used.width = placeFlags & FRAME_MARGIN_STACK_H ? used.width + size.width : std::max(used.width, size.width);
    used.height = placeFlags & FRAME_MARGIN_STACK_V ? used.height + size.height : std::max(used.height, size.height);
}

void FrameMarginsInset(f32 amount, u32 marginsFlags, Rect4f* margins) {
    ASSERT(marginsFlags & FRAME_MARGIN_EDGE_FLAGS);
    ASSERT(margins);
    // Each edge stops at the opposite one, so the rectangle can't turn inside out: 30 off the
    // bottom of 0 to 20 leaves 20 to 20.
    if (marginsFlags & FRAME_MARGIN_BOTTOM) margins->bottom = std::min(margins->bottom + amount, margins->top);
    if (marginsFlags & FRAME_MARGIN_LEFT) margins->left = std::min(margins->left + amount, margins->right);
    if (marginsFlags & FRAME_MARGIN_RIGHT) margins->right = std::max(margins->right - amount, margins->left);
    if (marginsFlags & FRAME_MARGIN_TOP) margins->top = std::max(margins->top - amount, margins->bottom);
}

void FrameMarginsReserve(f32 amount, u32 marginsFlags, Rect4f* margins, Size2f* occupiedDims) {
    ASSERT(margins);
    ASSERT(occupiedDims);
    const Rect4f before = *margins;
    FrameMarginsInset(amount, marginsFlags, margins);
    // Counts what really came off, not `amount`: 30 asked of the last 20 adds 20.
    occupiedDims->width += before.Width() - margins->Width();
    occupiedDims->height += before.Height() - margins->Height();
}
