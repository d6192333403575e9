#include "Frame/FrGamepadSearch.h"

#include <algorithm>

namespace {

constexpr f32 MAX_BEHIND = 0.085f;  // of the origin's extent: a candidate may begin that far behind its edge
constexpr f32 MAX_ASIDE = 2;        // of the distance: a candidate may lie that far off the straight way

struct Span {
    f32 low, high;
};

// The frame as seen from the direction: `along` counts from the side that faces the origin.
struct DirectedRect {
    Span along, across;
};
DirectedRect Directed(const Rect4f& rect, u32 flickDir) {
    switch (flickDir) {
        case FLICK_LEFT:
            return {{-rect.right, -rect.left}, {rect.bottom, rect.top}};
        case FLICK_RIGHT:
            return {{rect.left, rect.right}, {rect.bottom, rect.top}};
        case FLICK_UP:
            return {{rect.bottom, rect.top}, {rect.left, rect.right}};
        default:
            return {{-rect.top, -rect.bottom}, {rect.left, rect.right}};
    }
}

bool LiesIn(const Rect4f& inner, const Rect4f& outer) {
    return inner.left >= outer.left && inner.bottom >= outer.bottom && inner.right <= outer.right &&
           inner.top <= outer.top;
}

bool IsCandidate(const Frame* frame) {
    return frame->m_mouseFlags & GAMEPAD_POINTER_FLAGS && frame->m_gamepadFlags & FRAME_GAMEPAD_CANDIDATE;
}

struct Search {
    u32 flickDir;
    const Frame* origin;
    Rect4f originRect;
    Rect4f pointerRect;
    Rect4f measureRect;    // what lies ahead of it: that of the control, or all of the pointer's picture
    bool isAside = false;  // nothing lies straight ahead
    Frame* best = nullptr;
    f32 bestCost = 0;
};

// False when the direction doesn't lead to the frame.
bool GamepadScoreCandidate(Search* search, Frame* frame) {
    const Rect4f& rect = frame->m_outerRect;
    const bool isAround = LiesIn(search->originRect, rect);
    if (isAround && !(frame->m_gamepadFlags & FRAME_GAMEPAD_SELF_NAVIGATE)) return false;
    // To what lies inside the origin the way begins at the pointer.
    const bool inside = LiesIn(rect, search->originRect) && rect != search->originRect;
    const DirectedRect from = Directed(inside ? search->pointerRect : search->originRect, search->flickDir);
    const DirectedRect measure = Directed(inside ? search->pointerRect : search->measureRect, search->flickDir);
    const DirectedRect to = Directed(rect, search->flickDir);
    const f32 margin = frame->m_gamepadMargin;

    const f32 extent = measure.along.high - measure.along.low;
    f32 distance = to.along.low - from.along.high - margin;
    if (isAround) {  // behind all others, and only if there is more of it on that side
        distance = to.along.high - from.along.high;
        if (distance <= extent) return false;
    } else if (-distance > MAX_BEHIND * extent) {
        return false;
    }
    distance = std::max(distance, 0.0f);
    const Span& across = measure.across;
    const f32 overlap =
        std::min(across.high - across.low, margin + std::min(to.across.high - across.low, across.high - to.across.low));
    if (overlap <= (search->isAside ? -MAX_ASIDE * distance : 0) && !inside) return false;
    const f32 cost = distance - (search->isAside ? overlap : overlap / 10);
    if (search->best && cost >= search->bestCost) return true;
    search->best = frame;
    search->bestCost = cost;
    return true;
}

// A frame is no candidate itself when something inside it is one.
bool GamepadSearchCandidates(Search* search, Frame* frame) {
    if (frame->m_state & FRAME_STATE_INVISIBLE) return false;
    bool found = false;
    for (Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child))
        found |= GamepadSearchCandidates(search, child);
    if (found) return true;
    if (frame == search->origin || !IsCandidate(frame) ||
        !FrameRectContains(GamepadGetVisibleRect(frame), GamepadGetCenter(frame->m_outerRect)))
        return false;
    return GamepadScoreCandidate(search, frame);
}

// The pointer's picture may cover what is meant: the way begins in its middle.
Rect4f CutToMiddle(const Rect4f& pointer, u32 flickDir) {
    const Coord2f middle = GamepadGetCenter(pointer);
    return flickDir == FLICK_LEFT || flickDir == FLICK_RIGHT ? Rect4f{middle.x, pointer.bottom, middle.x, pointer.top}
                                                             : Rect4f{pointer.left, middle.y, pointer.right, middle.y};
}

}  // namespace

Rect4f GamepadGetVisibleRect(const Frame* frame) {
    const Rect4f& rect = frame->m_outerRect;
    const Rect4f& area = FrameGetParentArea(frame);
    return {std::max(rect.left, area.left), std::max(rect.bottom, area.bottom), std::min(rect.right, area.right),
            std::min(rect.top, area.top)};
}

Frame* GamepadFindNext(const Frame* scope, const Frame* origin, const Rect4f& pointer, u32 flickDir) {
    const Frame* control = origin;  // the pointer may be at a picture or a text in it
    while (control && control != scope && !IsCandidate(control))
        control = control->m_parent;
    const bool fromFrame = control && control != scope;
    if (fromFrame) origin = control;
    const Rect4f start = CutToMiddle(pointer, flickDir);
    Search search{.flickDir = flickDir,
                  .origin = origin,
                  .originRect = fromFrame ? origin->m_outerRect : start,
                  .pointerRect = start,
                  .measureRect = fromFrame ? origin->m_outerRect : pointer};
    const auto searchScope = [&] {
        for (Frame* child = scope->m_children.Head(); child; child = scope->m_children.Next(child))
            GamepadSearchCandidates(&search, child);
    };
    searchScope();
    // To another row, but not out of this one. Between the controls there is none.
    if (!search.best && (flickDir == FLICK_UP || flickDir == FLICK_DOWN || !fromFrame)) {
        search.isAside = true;
        searchScope();
    }
    return search.best;
}
