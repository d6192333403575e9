/*
 * Works out where frames stand on the screen, and answers questions about points, sizes and
 * projections from the result. Setters change a frame's stored position and put it in a shared
 * queue; the layout pass later takes frames from there, finds each one's target rectangle, places
 * it and queues its children if their surroundings changed. Rectangles are in screen units with y
 * upwards, while positions are relative to the parent's client rectangle. Messages sent on the way
 * can destroy the frame, so its id is looked up again before it is used further.
 */
#include "Frame/FrRect.h"

#include <algorithm>
#include <cmath>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Frame/FrFont.h"
#include "Frame/FrInternal.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr f32 TOLERANCE = 0.1f;  // units; less is noise
// Handlers may queue frames again while they are being placed; this bounds a pass that would never
// end.
constexpr u32 MAX_PLACED = 1000000;
constexpr u32 MIN_SCREEN_WIDTH = 792, MIN_SCREEN_HEIGHT = 536;  // pixels that the windows need

FrameScreen s_screen;
Rect4f s_screenRect{0, 0, 1024, 768};
// Frames that wait for the next layout pass.
TList<Frame> s_queue(&Frame::m_layoutLink);

bool IsNear(f32 a, f32 b) {
    return std::fabs(a - b) < TOLERANCE;
}
bool IsNear(const Rect4f& a, const Rect4f& b) {
    return IsNear(a.left, b.left) && IsNear(a.bottom, b.bottom) && IsNear(a.right, b.right) && IsNear(a.top, b.top);
}
// Kept apart from the position, because a frame that only moves does not need its client content
// built again.
bool IsNearSize(const Rect4f& a, const Rect4f& b) {
    return IsNear(a.Width(), b.Width()) && IsNear(a.Height(), b.Height());
}

// Rectangles that do not overlap give edges in the wrong order; callers test for that or use
// Ordered.
Rect4f Intersect(const Rect4f& a, const Rect4f& b) {
    return {std::max(a.left, b.left), std::max(a.bottom, b.bottom), std::min(a.right, b.right), std::min(a.top, b.top)};
}
// Collapses an inverted rectangle onto its right or top edge: left 50 and right 40 become 40 and
// 40.
Rect4f Ordered(Rect4f rect) {
    rect.left = std::min(rect.left, rect.right);
    rect.bottom = std::min(rect.bottom, rect.top);
    return rect;
}
Size2f SizeOf(const Rect4f& rect) {
    return {rect.Width(), rect.Height()};
}
Coord2f CornerOf(const Rect4f& rect) {
    return {rect.left, rect.bottom};
}
Rect4f Moved(const Rect4f& rect, Coord2f origin) {
    return {rect.left - origin.x, rect.bottom - origin.y, rect.right - origin.x, rect.top - origin.y};
}
Coord2i Whole(Size2f size) {
    return {MathRoundToInt(size.width), MathRoundToInt(size.height)};
}

// One axis of a position: the nearer and the farther edge in a parent of that extent.
void EdgesFromPosition(bool nearAnchored, bool farAnchored, f32 a, f32 b, f32 extent, f32* low, f32* high) {
    // With an extent of 800: anchored on both sides, 10 and 20 give 10 to 780; near only, 10 and
    // 210 are the edges themselves; far only, 210 and 10 give 590 to 790; on neither side, 100 and
    // 100 reach out from the middle and give 300 to 500.
    if (nearAnchored && farAnchored) {
        *low = a;
        *high = std::max(extent - b, a);
    } else if (nearAnchored) {
        *low = a;
        *high = b;
    } else if (farAnchored) {
        *low = extent - a;
        *high = extent - b;
    } else {
        *low = extent / 2 - a;
        *high = extent / 2 + b;
    }
    *low = std::min(*low, *high);
    // TargetRect tests for a size of exactly 0 to decide whether to measure, so a rounding
    // remainder must not pass for a size.
    if (*high - *low < 0.001f) *high = *low;  // no size of its own, but for rounding
}

// The inverse of EdgesFromPosition: far anchored, low 590 with size 200 in an extent of 800 stores
// 210 and 10. The distances hold for the extent given here, so the parent's client rectangle
// should be current.
void PositionFromEdges(bool nearAnchored, bool farAnchored, f32 low, f32 size, f32 extent, f32* a, f32* b) {
    if (nearAnchored && farAnchored) {
        *a = low;
        *b = extent - low - size;
    } else if (nearAnchored) {
        *a = low;
        *b = low + size;
    } else if (farAnchored) {
        *a = extent - low;
        *b = extent - low - size;
    } else {
        *a = extent / 2 - low;
        *b = low + size - extent / 2;
    }
}

void ResizeAxis(bool nearAnchored, bool farAnchored, f32 size, f32* a, f32* b) {
    // A size of 0 is let through, since it asks for a measured extent.
    if (size < 0) size = 1;
    // Between two anchored sides the parent decides the extent, so a size has no effect.
    if (nearAnchored && farAnchored) return;
    if (nearAnchored) {
        *b = *a + size;
    } else if (farAnchored) {
        *a = *b + size;
    } else {
        // Keeps the middle where it was: 50 and 150 lie 50 beyond the parent's centre, and a size
        // of 100 makes them 0 and 100, whose middle is still at 50.
        const f32 center = (*b - *a) / 2;
        *a = size / 2 - center;
        *b = size / 2 + center;
    }
}

void QueueChildren(Frame* frame) {
    // Direct children are enough, as each one queues its own when its client area or bounds
    // change.
    for (Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child))
        s_queue.Link(child);
}

// The outer rectangle that the frame is to have. A handler may destroy the frame meanwhile.
Rect4f TargetRect(Frame* frame) {
    const Frame* parent = frame->m_parent;
    if (!parent) return s_screenRect;
    const Rect4f& parentClient = parent->m_clientRect;
    // Position, default size and scroll offset play no part for such a frame.
    if (frame->m_styles & FRAME_STYLE_FILL) return parentClient;

    const Rect4f wanted = FrameRectFromPosition(frame);
    Size2f size = SizeOf(wanted);
    const Coord2i container = Whole(SizeOf(parentClient));
    // Each extent is settled by itself: first the position, then the form, then measuring. An
    // earlier source that gives something other than 0 is kept.
    if (!size.width || !size.height) {
        const Coord2i formSize = FrameFormSize(frame, container);
        if (!size.width) size.width = static_cast<f32>(formSize.x);
        if (!size.height) size.height = static_cast<f32>(formSize.y);
    }
    if (!size.width || !size.height) {
        const FrameId id = frame->m_id;
        // An extent that is known limits the measuring, so that the other can be fitted to it,
        // such as the height of text at a given width. The screen limits an unknown one.
        const Size2f measured = FrameRectMeasure(
            frame, {size.width ? size.width : s_screen.size.width, size.height ? size.height : s_screen.size.height});
        // The empty rectangle is not placed; FrameLayoutPass looks the frame up again first.
        if (!FrameFind(id)) return {};
        if (!size.width) size.width = measured.width;
        if (!size.height) size.height = measured.height;
    }
    // The default size is a lower limit here, even for a size that the position states.
    const FrameSize16 defSize = FrameRectGetDefSize(frame);
    size.width = std::max(size.width, static_cast<f32>(defSize.width));
    size.height = std::max(size.height, static_cast<f32>(defSize.height));

    Coord2f corner;
    // With both styles the frame is centred on the screen, and its position and the parent's
    // scroll offset are not used.
    if ((frame->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_MODAL)) == (FRAME_STYLE_POPUP | FRAME_STYLE_MODAL)) {
        corner = {(s_screen.size.width - size.width) / 2, (s_screen.size.height - size.height) / 2};
    } else {
        const u32 anchors = frame->m_position.anchors;
        Coord2f offset = CornerOf(wanted);
        if (anchors & FRAME_ANCHOR_FORM) {
            offset = {};
            if (frame->m_ctlSpec >= 0) {
                // The form reckons from the top left with y downwards: a client top of 700 on a
                // screen 768 high becomes 68.
                const Coord2i origin{MathRoundToInt(parentClient.left),
                                     MathRoundToInt(s_screen.size.height - parentClient.top)};
                const Coord2i whole = Whole(size);
                const Coord2i place = FrameFormPlace(frame, origin, container, whole);
                // Turns the form's top edge into a lower edge with y upwards: in a parent 500
                // high, a place at 40 with a height of 100 gives 500 - 140 = 360.
                offset = {static_cast<f32>(place.x), parentClient.Height() - static_cast<f32>(place.y + whole.y)};
            }
        } else {
            // Without a size of its own the frame hangs from its anchored sides.
            const u32 horizontal = anchors & (FRAME_ANCHOR_LEFT | FRAME_ANCHOR_RIGHT);
            const u32 vertical = anchors & (FRAME_ANCHOR_BOTTOM | FRAME_ANCHOR_TOP);
            // The wanted rectangle has shrunk to its right edge, and the size found later must
            // reach left from there: an edge at 780 with a width of 60 starts at 720.
            if (horizontal == FRAME_ANCHOR_RIGHT && !wanted.Width()) offset.x -= size.width;
            if (vertical == FRAME_ANCHOR_TOP && !wanted.Height()) offset.y -= size.height;
        }
        // The parent's scroll offset shifts its children here, which is why FrameSetScroll has to
        // queue them.
        corner = {parentClient.left + static_cast<f32>(parent->m_scrollX) + offset.x,
                  parentClient.bottom + static_cast<f32>(parent->m_scrollY) + offset.y};
    }
    return Ordered({corner.x, corner.y, corner.x + size.width, corner.y + size.height});
}

// Moves the rectangle before it cuts it: on a screen 1000 wide, 900 to 1100 becomes 800 to 1000.
// One that is larger than the screen ends up covering the whole extent.
Rect4f KeepOnScreen(Rect4f rect) {
    const auto shift = [](f32& low, f32& high, f32 extent) {
        const f32 offset = low < 0 ? -low : high > extent ? extent - high : 0;
        low = std::max(low + offset, 0.0f);
        high = std::min(high + offset, extent);
    };
    shift(rect.left, rect.right, s_screen.size.width);
    shift(rect.bottom, rect.top, s_screen.size.height);
    return Ordered(rect);
}

Rect4f WholePixels(const Rect4f& rect) {  // all pixels that it touches
    const f32 pixel = s_screen.pixelSize;
    // The hundredth of a pixel keeps rounding noise from taking in one more pixel: with pixels of
    // 0.5, an edge at 9.999 is 19.998 pixels and still counts as 20.
    return {MathFloor(rect.left / pixel + 0.01f) * pixel, MathFloor(rect.bottom / pixel + 0.01f) * pixel,
            FramePixelCeil(rect.right), FramePixelCeil(rect.top)};
}

void ApplyTransform(const Frame* frame, const Rect4f& viewport) {
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    // An empty viewport has no extent to project, so the projection stays the identity.
    if (!MathRectIsEmpty(viewport)) GrTransformOrtho(GR_TRANSFORM_PROJECTION, viewport, 1);
    // Drawing is relative to the client corner, also for the frame's own layer; rounding starts it
    // on a whole pixel.
    const Coord2f origin = FramePixelRound(CornerOf(frame->m_clientRect));
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformTranslate(GR_TRANSFORM_VIEW, {origin.x, origin.y, 0});
}

// The steps build on each other: the outer rectangle gives the client rectangle, both give the
// bounds, and messages about the new layout go out after all three are stored. Handlers therefore
// see a consistent frame.
void Place(Frame* frame, Rect4f rect) {
    ASSERT(MathRectIsValid(rect));
    const FrameId id = frame->m_id;
    if (frame->m_styles & FRAME_STYLE_POPUP) rect = KeepOnScreen(rect);
    // A change within the tolerance leaves the old rectangle in place, so noise causes neither
    // messages nor rebuilding.
    const bool outerChanged = !IsNear(rect, frame->m_outerRect);
    const bool outerResized = outerChanged && !IsNearSize(rect, frame->m_outerRect);
    if (outerChanged) frame->m_outerRect = rect;

    const Rect4f visible = Intersect(frame->m_outerRect, FrameGetParentArea(frame));
    // Set when no part of the frame lies inside the area its parent leaves it.
    const bool clipped = visible.left >= visible.right || visible.bottom >= visible.top;
    FrameSetState(frame, clipped ? FRAME_STATE_CLIPPED : 0, FRAME_STATE_CLIPPED);
    if (!FrameFind(id)) return;

    const Rect4f insets = FrameRectGetInsets(frame);
    // Asking for the insets sends a message, whose handler may destroy the frame.
    if (!FrameFind(id)) return;
    const Rect4f& outer = frame->m_outerRect;
    // Insets larger than the frame would turn the rectangle inside out; it is collapsed to no size
    // instead.
    const Rect4f client = Ordered(
        {outer.left + insets.left, outer.bottom + insets.bottom, outer.right - insets.right, outer.top - insets.top});
    const bool clientChanged = !IsNear(client, frame->m_clientRect);
    const bool clientResized = clientChanged && !IsNearSize(client, frame->m_clientRect);
    if (clientChanged) frame->m_clientRect = client;

    Rect4f bounds = FrameGetParentArea(frame);
    // These frames cut their children off at their own client edge; others pass on the area they
    // got from the parent.
    if (frame->m_parent && (frame->m_styles & FRAME_STYLE_NORMALIZED_INPUT || frame->m_state & FRAME_STATE_SCROLLED))
        bounds = Ordered(Intersect(frame->m_clientRect, bounds));
    const bool boundsChanged = !IsNear(bounds, frame->m_bounds);
    if (boundsChanged) {
        frame->m_bounds = bounds;
        FrameCacheDropDrawList();  // it names a viewport once for all frames in a row that had the same
    }

    // A new size needs the frame's content built again, while for a mere shift moving it will do.
    FrameContentInvalidate(frame, outerResized ? FRAME_CONTENT_REBUILD_FRAME : FRAME_CONTENT_MOVE_FRAME);
    if (clientResized)
        FrameContentInvalidate(frame, FRAME_CONTENT_REBUILD_CLIENT);
    else if (clientChanged || boundsChanged)
        FrameContentInvalidate(frame, FRAME_CONTENT_MOVE_CLIENT);
    // The children's places and clipping hang on these two rectangles. They are queued and not
    // placed here, so nesting does not deepen the call stack.
    if (clientChanged || boundsChanged) {
        MouseInvalidate();
        QueueChildren(frame);
    }

    if (clientResized || frame->m_state & FRAME_STATE_LAYOUT_DIRTY) {
        // Removed before the message, so that a handler can mark the frame dirty again and have
        // another layout.
        FrameSetState(frame, 0, FRAME_STATE_LAYOUT_DIRTY);
        // The second rectangle is the outer one seen from the client corner: outer {100, 100, 300,
        // 200} and client corner {104, 104} give {-4, -4, 196, 96}.
        const FrameMsgLayout msg{SizeOf(frame->m_clientRect), Moved(frame->m_outerRect, CornerOf(frame->m_clientRect))};
        FrameSend(frame, FRAME_MSG_LAYOUT, &msg);
        if (!FrameFind(id)) return;
    }
    // The first placement is reported even if the rectangle did not change.
    if (!outerChanged && frame->m_state & FRAME_STATE_LAID_OUT) return;
    MouseInvalidate();
    if (const Frame* parent = frame->m_parent) {
        const FrameMsgRect msg{CornerOf(frame->m_outerRect) - CornerOf(parent->m_clientRect),
                               SizeOf(frame->m_outerRect), SizeOf(parent->m_clientRect)};
        FrameSend(frame, FRAME_MSG_RECT_CHANGED, &msg);
    }
}

// Empties the rectangles and removes the laid out state through the whole subtree, so the next
// pass treats each frame as placed for the first time and sends its messages again.
void Relayout(Frame* frame) {
    frame->m_state &= ~FRAME_STATE_LAID_OUT;
    frame->m_outerRect = frame->m_clientRect = frame->m_bounds = {};
    s_queue.Link(frame);
    for (Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child))
        Relayout(child);
}

// The hit starts as whether the point was found inside, and handlers change it through the
// pointer. The client is asked only if the frame's own test leaves the point to it, and each test
// gets the point relative to its own rectangle's corner.
u32 AskElement(Frame* frame, Coord2f screenPoint, i32 hit) {
    const FrameId id = frame->m_id;
    const FrameMsgHitTest whole{screenPoint - CornerOf(frame->m_outerRect), SizeOf(frame->m_outerRect), &hit};
    FrameSend(frame, FRAME_MSG_HIT_TEST_FRAME, &whole);
    if (!FrameFind(id)) return 0;
    if (hit == FRAME_ELEMENT_CLIENT) {
        const FrameMsgHitTest client{screenPoint - CornerOf(frame->m_clientRect), SizeOf(frame->m_clientRect), &hit};
        FrameSend(frame, FRAME_MSG_HIT_TEST, &client);
        if (!FrameFind(id)) return 0;
    }
    return static_cast<u32>(hit);
}

Coord2f Clamped(Coord2f point, const Rect4f& rect) {
    return {std::max(rect.left, std::min(point.x, rect.right)), std::max(rect.bottom, std::min(point.y, rect.top))};
}

// Maps the client area to -1 to 1 on both axes: 150 in a width of 200 gives 0.5. An extent of 0
// gives 0 and avoids the division.
Coord2f Normalized(Coord2f local, const Rect4f& client) {
    const Size2f size = SizeOf(client);
    return {size.width ? local.x / size.width * 2 - 1 : 0, size.height ? local.y / size.height * 2 - 1 : 0};
}

// The inverse of Normalized: 0.5 in a width of 200 gives 1.5 / 2 * 200 = 150.
Coord2f Denormalized(Coord2f point, const Rect4f& client) {
    return {(point.x + 1) / 2 * client.Width(), (point.y + 1) / 2 * client.Height()};
}

f32 SquareDistance(Coord2f a, Coord2f b) {
    return MathDot(a - b, a - b);
}

}  // namespace

// ---- Screen ----

const FrameScreen& FrameGetScreen() {
    return s_screen;
}

// Derives the size of the screen in units from its pixels and the font scale. A scale below 1
// counts as 1.
void FrameSetScreen(Coord2u pixels, f32 scale) {
    FrameFontSetScale(std::max(scale, 1.0f));
    f32 fontScale = FrameFontGetScale();
    const f32 width = static_cast<f32>(pixels.x), height = static_cast<f32>(pixels.y);
    Size2f size{width, height};
    if (pixels.x < MIN_SCREEN_WIDTH || pixels.y < MIN_SCREEN_HEIGHT) {
        // Too small a window is reckoned as if enlarged until both minimums are met: 396 by 536
        // has the ratio 0.5 and counts as 792 by 1072.
        const f32 ratio = std::min(width / MIN_SCREEN_WIDTH, height / MIN_SCREEN_HEIGHT);
        // The ratio is 0 when either side has no pixels, and dividing by it must be avoided.
        if (ratio > 0) size = {width / ratio, height / ratio};
    } else if (u64{pixels.x} * pixels.x + u64{pixels.y} * pixels.y < 1280 * 1280) {
        fontScale *= 0.9f;
    }
    s_screen.pixelSize = 1 / fontScale;
    s_screen.size = {size.width * s_screen.pixelSize, size.height * s_screen.pixelSize};
    s_screenRect = {0, 0, s_screen.size.width, s_screen.size.height};
    // The sizes in units are stored by now, so handlers of the broadcast read the new ones.
    if (pixels == s_screen.pixels) return;
    s_screen.pixels = pixels;
    FrameBroadcast(FRAME_MSG_SCREEN_CHANGED);
}

const Rect4f& FrameGetParentArea(const Frame* frame) {
    // Popups and overlays may reach beyond their parent, so the screen alone limits them.
    return frame->m_parent && !(frame->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY)) ? frame->m_parent->m_bounds
                                                                                             : s_screenRect;
}

Rect4f FrameGetFrameViewport(const Frame* frame) {
    return WholePixels(FrameGetParentArea(frame));
}

Rect4f FrameGetClientViewport(const Frame* frame) {
    return WholePixels(frame->m_bounds);
}

void FrameApplyTransform(const Frame* frame) {
    ApplyTransform(frame, FrameGetFrameViewport(frame));
}

void FrameApplyClientTransform(const Frame* frame) {
    ApplyTransform(frame, FrameGetClientViewport(frame));
}

// Sets a perspective whose picture fills the client rectangle, while only the part within the
// bounds is projected. The window of the frustum is given at the distance zFar.
void FrameSetProjection(FrameId frameId, f32 fov, f32 zFar, u32 fitType) {
    ASSERT(fov > 0.0f);
    ASSERT(zFar > 0.0f);
    const Frame* frame = FrameFromId(frameId);
    const Rect4f &bounds = frame->m_bounds, &client = frame->m_clientRect;
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    // Nothing of the frame can be seen, and the projection stays the identity.
    if (MathRectIsEmpty(bounds)) return;
    if (fitType) fov = GrTransformConvertFieldOfView(fov, 4.0f / 3, fitType);
    const f32 half = std::tan(fov / 2) * zFar, aspect = client.Width() / client.Height();
    // The angle covers one side, and the other follows from the client's aspect, so the picture is
    // not stretched.
    const Size2f size = fitType == GR_PERSPECTIVE_HEIGHT ? Size2f{half * aspect, half} : Size2f{half, half / aspect};
    // Of a frame that is clipped, a part of the picture is seen.
    const auto toX = [&](f32 x) { return size.width * (2 * (x - client.left) / client.Width() - 1); };
    // The client's edges map to minus and plus the half extent: for a client from 0 to 200, a
    // bound at 150 gives 2 * 150 / 200 - 1 = 0.5 of it.
    const auto toY = [&](f32 y) { return size.height * (2 * (y - client.bottom) / client.Height() - 1); };
    GrTransformFrustum(GR_TRANSFORM_PROJECTION,
                       {toX(bounds.left), toY(bounds.bottom), toX(bounds.right), toY(bounds.top)}, zFar);
}

// ---- Placement ----

Rect4f FrameRectFromPosition(const Frame* frame) {
    // The top frame has no position to speak of and covers the screen.
    if (!frame->m_parent) return s_screenRect;
    const FramePosition& position = frame->m_position;
    const Size2f parent = SizeOf(frame->m_parent->m_clientRect);
    Rect4f rect;
    EdgesFromPosition(position.anchors & FRAME_ANCHOR_LEFT, position.anchors & FRAME_ANCHOR_RIGHT, position.left,
                      position.right, parent.width, &rect.left, &rect.right);
    EdgesFromPosition(position.anchors & FRAME_ANCHOR_BOTTOM, position.anchors & FRAME_ANCHOR_TOP, position.bottom,
                      position.top, parent.height, &rect.bottom, &rect.top);
    return rect;
}

// Position is the lower left corner in the parent's client area, whatever the anchors. They decide
// which distances are stored, and so how the frame follows when the parent changes size.
void FrameRectSetAnchored(Frame* frame, Coord2f position, Size2f size, u32 anchors) {
    if (!frame->m_parent) return;
    const Size2f parent = SizeOf(frame->m_parent->m_clientRect);
    FramePosition& stored = frame->m_position;
    stored.anchors = anchors;
    PositionFromEdges(anchors & FRAME_ANCHOR_LEFT, anchors & FRAME_ANCHOR_RIGHT, position.x, size.width, parent.width,
                      &stored.left, &stored.right);
    PositionFromEdges(anchors & FRAME_ANCHOR_BOTTOM, anchors & FRAME_ANCHOR_TOP, position.y, size.height, parent.height,
                      &stored.bottom, &stored.top);
    FrameQueueLayout(frame);
}

void FrameRectMove(Frame* frame, Coord2f position) {
    const Rect4f rect = FrameRectFromPosition(frame);
    // Replaces the former anchors, flags included. A width or height of 0 gives equal edges again,
    // so it is still measured.
    frame->m_position = {FRAME_ANCHOR_LEFT | FRAME_ANCHOR_BOTTOM, position.x, position.y, position.x + rect.Width(),
                         position.y + rect.Height()};
    FrameQueueLayout(frame);
}

FrameSize16 FrameRectGetDefSize(const Frame* frame) {
    FrameSize16 size = frame->m_defSize;
    // 0 means not set. Each axis falls back on the control's own default by itself.
    if (size.width && size.height) return size;
    const Coord2i formSize = FrameGetCtlDefSize(frame);
    if (!size.width) size.width = static_cast<i16>(formSize.x);
    if (!size.height) size.height = static_cast<i16>(formSize.y);
    return size;
}

// ---- Layout ----

void FrameQueueLayout(Frame* frame, bool markDirty) {
    // Dirty makes Place send the layout message even if the client size stays the same; otherwise
    // the frame is just placed again.
    if (markDirty) FrameSetState(frame, FRAME_STATE_LAYOUT_DIRTY, 0);
    s_queue.Link(frame);
}

void FrameRelayoutAll() {
    Relayout(FrameGetRoot());
}

void FrameLayoutPass() {
    // The head is read anew each round, because handlers may add, remove or destroy queued frames.
    for (u32 placed = 0; Frame* frame = s_queue.Head(); ++placed) {
        // Tested before the frame is unlinked, so it is still in the queue for the next pass.
        if (placed == MAX_PLACED) {
            LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "Frame: Endless layout, frame %u waits for the next tick",
                            frame->m_id);
            return;
        }
        // Unlinked before it is placed, so that queuing it again from a handler is not lost.
        frame->m_layoutLink.Unlink();
        // Its parent's own placement queues it again.
        if (frame->m_parent && !(frame->m_parent->m_state & FRAME_STATE_LAID_OUT)) continue;
        const FrameId id = frame->m_id;
        const Rect4f rect = TargetRect(frame);
        if (FrameFind(id)) Place(frame, rect);
        if (FrameFind(id)) LayoutArrange(frame, SizeOf(frame->m_clientRect));
        // Set last, because Place uses its absence to recognise the first placement. From here on
        // the children can be placed.
        if (FrameFind(id)) FrameSetState(frame, FRAME_STATE_LAID_OUT, 0);
    }
}

// Lets a parent whose size or arrangement depends on this frame react to it. A parent that is
// being destroyed is left out.
void FrameRectApplyStyles(Frame* frame) {
    Frame* parent = frame->m_parent;
    if (!parent || parent->m_state & FRAME_STATE_DESTROYING) return;
    if (frame->m_styles & FRAME_STYLE_PARENT_SIZE) FrameRectInvalidateSize(parent);
    if (frame->m_styles & FRAME_STYLE_PARENT_LAYOUT) FrameQueueLayout(parent, true);
}

void FrameRectInvalidateSize(Frame* frame) {
    const FrameId id = frame->m_id;
    if (Frame* parent = frame->m_parent) {
        // Goes up the chain as long as each frame's style says that its parent's size depends on
        // it.
        if (frame->m_styles & FRAME_STYLE_PARENT_SIZE) FrameRectInvalidateSize(parent);
        if (!FrameFind(id)) return;
        if (frame->m_styles & FRAME_STYLE_PARENT_LAYOUT) FrameQueueLayout(parent, true);
    }
    FrameNotifyParent(frame, FRAME_NOTIFY_SIZE);
    if (!FrameFind(id)) return;
    const Rect4f wanted = FrameRectFromPosition(frame);
    // A position that fixes both extents cannot change through new content.
    if (wanted.Width() && wanted.Height()) return;
    const Coord2i formSize =
        frame->m_parent ? FrameFormSize(frame, Whole(SizeOf(frame->m_parent->m_clientRect))) : Coord2i{};
    // Queued only if an extent is left to measuring, when neither the position nor the form gives
    // one.
    if ((!wanted.Width() && !formSize.x) || (!wanted.Height() && !formSize.y)) FrameQueueLayout(frame);
}

Rect4f FrameRectGetInsets(Frame* frame) {
    Rect4f insets;
    FrameSend(frame, FRAME_MSG_GET_INSETS, {}, &insets);
    return insets;
}

// Returns the size including the insets, for a limit that includes them too. With a limit of 200
// and insets of 4 on each side, the content gets 192; if it takes 150, the result is 158.
Size2f FrameRectMeasure(Frame* frame, Size2f limit) {
    const FrameId id = frame->m_id;
    const FrameSize16 defSize = FrameRectGetDefSize(frame);
    const auto limited = [](f32 value, i16 least) {
        // A limit of 0 or less means none, and a smaller one than the default size is raised to
        // it.
        return value > 0 ? std::max(value, static_cast<f32>(least)) : FRAME_UNLIMITED;
    };
    const Rect4f insets = FrameRectGetInsets(frame);
    if (!FrameFind(id)) return {};
    const Size2f border{insets.left + insets.right, insets.bottom + insets.top};
    const Size2f inner{std::max(limited(limit.width, defSize.width) - border.width, 0.0f),
                       std::max(limited(limit.height, defSize.height) - border.height, 0.0f)};
    Size2f size;
    const FrameMsgMeasure msg{inner, &size};
    FrameSend(frame, FRAME_MSG_MEASURE, &msg);
    if (!FrameFind(id)) return {};
    // The handler's answer comes first, then the form's default size, then the arranged items;
    // each fills only the extents that are still 0.
    if (!size.width || !size.height) {
        const Coord2i formSize = FrameGetFormDefSize(frame);
        // The form knows nothing of the limit, so its size is cut to the space inside the insets.
        if (!size.width) size.width = std::min(static_cast<f32>(formSize.x), inner.width);
        if (!size.height) size.height = std::min(static_cast<f32>(formSize.y), inner.height);
    }
    if (!size.width || !size.height) {
        const Size2f items = LayoutMeasure(frame, inner);
        if (!FrameFind(id)) return {};
        if (!size.width) size.width = items.width;
        if (!size.height) size.height = items.height;
    }
    return {size.width + border.width, size.height + border.height};
}

// ---- Points ----

Coord2f FrameRectToLocal(const Frame* frame, Coord2f screenPoint) {
    const Coord2f local = screenPoint - CornerOf(frame->m_clientRect);
    // Handlers of such frames get -1 to 1 in place of units; FrameRectToScreen undoes the same
    // step.
    return frame->m_styles & FRAME_STYLE_NORMALIZED_INPUT ? Normalized(local, frame->m_clientRect) : local;
}

Coord2f FrameRectToScreen(const Frame* frame, Coord2f point) {
    const Rect4f& client = frame->m_clientRect;
    if (frame->m_styles & FRAME_STYLE_NORMALIZED_INPUT) point = Denormalized(point, client);
    return point + CornerOf(client);
}

u32 FrameRectHitTest(Frame* frame, Coord2f screenPoint) {
    // Parts that the parent's area cuts off cannot be hit, even where the outer rectangle holds
    // the point.
    if (!FrameRectContains(FrameGetParentArea(frame), screenPoint)) return 0;
    return AskElement(frame, screenPoint, FrameRectContains(frame->m_outerRect, screenPoint));
}

u32 FrameRectFindNearest(Frame* frame, Coord2f screenPoint, f32 maxSquare, f32* square) {
    // Leaves the square distance unwritten when the visible area alone is already too far away.
    if (SquareDistance(screenPoint, Clamped(screenPoint, FrameGetParentArea(frame))) > maxSquare) return 0;
    const Coord2f nearest = Clamped(screenPoint, frame->m_outerRect);
    *square = SquareDistance(screenPoint, nearest);
    // The frame is asked about its nearest point and not the pointer's, which may lie outside it.
    return AskElement(frame, nearest, *square <= maxSquare);
}

// ---- Public ----

void FrameSetRect(FrameId frameId, Coord2f position, Size2f size) {
    FrameRectSetAnchored(FrameFromId(frameId), position, size, FRAME_ANCHOR_LEFT | FRAME_ANCHOR_BOTTOM);
}

void FrameSetRectAnchored(FrameId frameId, Coord2f position, Size2f size, u32 anchors) {
    FrameRectSetAnchored(FrameFromId(frameId), position, size, anchors);
}

void FrameMove(FrameId frameId, Coord2f position) {
    FrameRectMove(FrameFromId(frameId), position);
}

void FrameSetSize(FrameId frameId, Size2f size) {
    FrameSetWidth(frameId, size.width);
    FrameSetHeight(frameId, size.height);
}

void FrameSetWidth(FrameId frameId, f32 width) {
    Frame* frame = FrameFromId(frameId);
    FramePosition& position = frame->m_position;
    // Takes effect only on an axis that is not anchored on both sides, and keeps the anchored edge
    // or the centre.
    ResizeAxis(position.anchors & FRAME_ANCHOR_LEFT, position.anchors & FRAME_ANCHOR_RIGHT, width, &position.left,
               &position.right);
    FrameQueueLayout(frame);
}

void FrameSetHeight(FrameId frameId, f32 height) {
    Frame* frame = FrameFromId(frameId);
    FramePosition& position = frame->m_position;
    ResizeAxis(position.anchors & FRAME_ANCHOR_BOTTOM, position.anchors & FRAME_ANCHOR_TOP, height, &position.bottom,
               &position.top);
    FrameQueueLayout(frame);
}

FramePosition FrameGetPosition(FrameId frameId) {
    return FrameFromId(frameId)->m_position;
}

void FrameSetPosition(FrameId frameId, const FramePosition& position) {
    Frame* frame = FrameFromId(frameId);
    frame->m_position = position;
    FrameQueueLayout(frame);
}

void FrameGetGeometry(FrameId frameId, Coord2f* position, Size2f* size, Size2f* parentSize, u32* anchors) {
    const Frame* frame = FrameFromIdOrRoot(frameId);
    const Rect4f& parentRect = frame->m_parent ? frame->m_parent->m_clientRect : s_screenRect;
    // Tells where the last layout put the frame, which can differ from the stored position until
    // the next pass. Null pointers skip a value.
    if (position) *position = CornerOf(frame->m_outerRect) - CornerOf(parentRect);
    if (size) *size = SizeOf(frame->m_outerRect);
    if (parentSize) *parentSize = SizeOf(parentRect);
    if (anchors) *anchors = frame->m_position.anchors;
}

Rect4f FrameGetBounds(FrameId frameId) {
    return FrameFromId(frameId)->m_bounds;
}

Rect4f FrameGetInsets(FrameId frameId) {
    return FrameRectGetInsets(FrameFromId(frameId));
}

void FrameSetDefSize(FrameId frameId, FrameSize16 size) {
    Frame* frame = FrameFromId(frameId);
    if (frame->m_defSize == size) return;
    frame->m_defSize = size;
    FrameQueueLayout(frame);
}

FrameSize16 FrameGetDefSize(FrameId frameId) {
    return FrameRectGetDefSize(FrameFromId(frameId));
}

void FrameSetMaxSize(FrameId frameId, FrameSize16 size) {
    Frame* frame = FrameFromId(frameId);
    if (frame->m_maxSize == size) return;
    frame->m_maxSize = size;
    FrameQueueLayout(frame);
}

Size2f FrameMeasure(FrameId frameId, Size2f limit) {
    return FrameRectMeasure(FrameFromId(frameId), limit);
}

Size2f FrameGetIdealSize(FrameId frameId) {
    // An empty limit leaves both extents unlimited.
    return FrameRectMeasure(FrameFromId(frameId), {});
}

void FrameInvalidateSize(FrameId frameId) {
    FrameRectInvalidateSize(FrameFromId(frameId));
}

void FrameInvalidateLayout(FrameId frameId) {
    FrameQueueLayout(FrameFromId(frameId), true);
}

void FrameSetScroll(FrameId frameId, Coord2f offset) {
    Frame* frame = FrameFromId(frameId);
    // Whole units, so a change too small to alter the rounded offset queues nothing.
    const i32 x = MathRoundToInt(offset.x), y = MathRoundToInt(offset.y);
    const bool scrolled = frame->m_state & FRAME_STATE_SCROLLED;
    if (scrolled && x == frame->m_scrollX && y == frame->m_scrollY) return;
    frame->m_scrollX = x;
    frame->m_scrollY = y;
    if (!scrolled) {
        FrameSetState(frame, FRAME_STATE_SCROLLED, 0);
        // The scrolled state narrows the bounds to the client rectangle, so the frame itself must
        // be placed once. Later offsets concern just the children.
        FrameQueueLayout(frame);
    }
    QueueChildren(frame);
}

Coord2f FrameMapPoint(FrameId srcFrameId, Coord2f point, FrameId dstFrameId) {
    ASSERT(srcFrameId != dstFrameId);
    // Goes by way of the screen: {10, 10} from a client corner at {100, 50} is {110, 60}, and seen
    // from a corner at {80, 40} it is {30, 20}.
    return point + CornerOf(FrameFromIdOrRoot(srcFrameId)->m_clientRect) -
           CornerOf(FrameFromIdOrRoot(dstFrameId)->m_clientRect);
}

Coord2f FrameLocalToNormalized(FrameId frameId, Coord2f point) {
    // Converts whether or not the frame has the style for normalized input.
    return Normalized(point, FrameFromId(frameId)->m_clientRect);
}

Coord2f FrameNormalizedToLocal(FrameId frameId, Coord2f point) {
    return Denormalized(point, FrameFromId(frameId)->m_clientRect);
}

Size2f FrameGetScreenSize() {
    return s_screen.size;
}

f32 FrameGetPixelSize() {
    return s_screen.pixelSize;
}

Coord2f FrameScreenFraction(Coord2f point) {
    return {point.x / s_screen.size.width, point.y / s_screen.size.height};
}

f32 FramePixelCeil(f32 value) {
    // The hundredth keeps noise from adding a pixel: with pixels of 0.5, 10.004 is 20.008 pixels
    // and still gives 10.
    return MathCeil(value / s_screen.pixelSize - 0.01f) * s_screen.pixelSize;
}

Coord2f FramePixelRound(Coord2f point) {
    return {MathRound(point.x / s_screen.pixelSize) * s_screen.pixelSize,
            MathRound(point.y / s_screen.pixelSize) * s_screen.pixelSize};
}
