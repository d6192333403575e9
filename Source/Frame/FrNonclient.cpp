/*
 * Turns presses on a window's border, title and buttons into sizing, moving, maximizing and
 * closing, and keeps the decoded title and hotkey texts. One shared state follows a single frame,
 * which is entered, pressed, moved over, released and left; presses, moves and releases for
 * another frame are ignored. A press stores where the frame stood and each later move reckons from
 * there, so limits and rounding do not add up over a drag. Handlers run in between and may leave
 * or destroy the frame, so the state is looked at again after messages.
 */
#include "Frame/FrNonclient.h"

#include <algorithm>

#include "Frame/FrInternal.h"

namespace {

// Compared with the squared distance: a move of {3, 2} gives 13 and is still a click, {4, 1} gives
// 17 and drags.
constexpr f32 DRAG_SQUARE = 16;  // a press becomes a drag after more than 4 units
constexpr f32 MIN_EXTENT = 10;

struct NonclientState {
    Frame* frame = nullptr;  // under the pointer
    u32 clickElement = 0;
    u32 trackElement = 0;
    Coord2f start;   // where the press was, fractions of the screen
    Coord2f origin;  // the frame's top left corner then, y downwards from the parent's
    Size2f size;     // 0 = measured
    bool dragging = false;
};
NonclientState s_state;
u32 s_cursor;

// Each element must be below 32, the width of the mask. Elements 1 and 3 give 2 | 8 = 10.
constexpr u32 Bits(std::initializer_list<u32> elements) {
    u32 bits = 0;
    for (const u32 element : elements)
        bits |= 1u << element;
    return bits;
}
// A corner stands in two of these masks, so dragging it changes both extents.
constexpr u32 LEFT_SIDE = Bits({FRAME_ELEMENT_TOP_LEFT, FRAME_ELEMENT_BOTTOM_LEFT, FRAME_ELEMENT_LEFT});
constexpr u32 RIGHT_SIDE = Bits({FRAME_ELEMENT_TOP_RIGHT, FRAME_ELEMENT_BOTTOM_RIGHT, FRAME_ELEMENT_RIGHT});
constexpr u32 TOP_SIDE = Bits({FRAME_ELEMENT_TOP_LEFT, FRAME_ELEMENT_TOP_RIGHT, FRAME_ELEMENT_TOP});
constexpr u32 BOTTOM_SIDE = Bits({FRAME_ELEMENT_BOTTOM_LEFT, FRAME_ELEMENT_BOTTOM_RIGHT, FRAME_ELEMENT_BOTTOM});
constexpr u32 BORDER = LEFT_SIDE | RIGHT_SIDE | TOP_SIDE | BOTTOM_SIDE;

// The range is tested first because a shift by 32 or more is undefined.
constexpr bool IsOneOf(u32 element, u32 bits) {
    return element < 32 && bits >> element & 1;
}

void SetCursor(u32 element) {
    u32 cursor = FRAME_CURSOR_ARROW;
    if (IsOneOf(element, Bits({FRAME_ELEMENT_TOP_LEFT, FRAME_ELEMENT_BOTTOM_RIGHT})))
        cursor = FRAME_CURSOR_SIZE_FALLING;
    if (IsOneOf(element, Bits({FRAME_ELEMENT_TOP_RIGHT, FRAME_ELEMENT_BOTTOM_LEFT}))) cursor = FRAME_CURSOR_SIZE_RISING;
    if (IsOneOf(element, Bits({FRAME_ELEMENT_LEFT, FRAME_ELEMENT_RIGHT}))) cursor = FRAME_CURSOR_SIZE_H;
    if (IsOneOf(element, Bits({FRAME_ELEMENT_TOP, FRAME_ELEMENT_BOTTOM}))) cursor = FRAME_CURSOR_SIZE_V;
    if (cursor == s_cursor) return;
    s_cursor = cursor;
    FrameSetDefaultCursor(cursor);
}

void SetElements(u32 click, u32 track, u32 mouseFlags) {
    u32 changed = 0;
    const auto change = [&changed](u32* element, u32 value) {
        if (*element == value) return;
        // Marks the element that was left as well as the one reached: from 0 to 3 gives 1 | 8 = 9.
        changed |= 1u << (*element & 31) | 1u << (value & 31);
        *element = value;
    };
    change(&s_state.clickElement, click);
    change(&s_state.trackElement, track);
    if (!changed) return;
    // The state holds the new elements by now, so a handler that calls FrameGetNonclientElements
    // gets them.
    const FrameMsgNonclientElement msg{mouseFlags, changed, click, track};
    FrameSend(s_state.frame, FRAME_MSG_NONCLIENT_ELEMENT, &msg);
}

// A frame without a parent is measured against itself, which gives {0, 0}. With the parent's top
// at 700 and the frame's at 650, y is 50.
Coord2f TopLeft(const Frame* frame) {
    const Rect4f& parent = frame->m_parent ? frame->m_parent->m_clientRect : frame->m_outerRect;
    return {frame->m_outerRect.left - parent.left, parent.top - frame->m_outerRect.top};
}

// Anchors the frame to the left and top, whatever held it before. Bottom and top are then
// distances from the parent's top: corner {20, 30} with size {200, 100} stores left 20, bottom
// 130, right 220, top 30. An extent of 0 stores two equal edges, which the layout takes as a size
// to be measured.
void SetPlace(Frame* frame, Coord2f topLeft, Size2f size) {
    const u32 kept = frame->m_position.anchors & FRAME_ANCHOR_MAXIMIZED;
    frame->m_position = {FRAME_ANCHOR_LEFT | FRAME_ANCHOR_TOP | kept, topLeft.x, topLeft.y + size.height,
                         topLeft.x + size.width, topLeft.y};
    FrameQueueLayout(frame);
}

// False when the handler ended it.
bool BeginDrag(u32 state, u32 msgId) {
    // A running drag has had its begin message, so later moves pass straight through.
    if (s_state.dragging) return true;
    Frame* const frame = s_state.frame;
    // Set ahead of the messages: a handler that leaves the frame clears it again, and the return
    // value shows that.
    s_state.dragging = true;
    FrameSetState(frame, state, 0);
    FrameSend(frame, msgId);
    return s_state.dragging && s_state.frame == frame;
}

void EndDrag() {
    if (!s_state.dragging) return;
    // Cleared first, so that a handler that gets here again does not send a second end message.
    s_state.dragging = false;
    // Has to be read before the next call removes the state that tells sizing from moving.
    const bool sizing = s_state.frame->m_state & FRAME_STATE_SIZING;
    FrameSetState(s_state.frame, 0, FRAME_STATE_SIZING | FRAME_STATE_MOVING);
    FrameSend(s_state.frame, sizing ? FRAME_MSG_SIZE_END : FRAME_MSG_MOVE_END);
}

void DragBorder(Coord2f delta) {
    const u32 element = s_state.clickElement;
    Size2f size = s_state.size;
    if (IsOneOf(element, LEFT_SIDE)) size.width -= delta.x;
    if (IsOneOf(element, RIGHT_SIDE)) size.width += delta.x;
    if (IsOneOf(element, BOTTOM_SIDE)) size.height -= delta.y;
    if (IsOneOf(element, TOP_SIDE)) size.height += delta.y;

    const FrameSize16 least = FrameRectGetDefSize(s_state.frame), most = s_state.frame->m_maxSize;
    const auto limited = [](f32 extent, f32 before, i16 least, i16 most) {
        // 0 before and after means that the content decides this extent, so no limit may turn it
        // into a fixed one.
        if (!before && !extent) return extent;
        if (extent != before) extent = std::max(extent, MIN_EXTENT);
        extent = std::max(extent, static_cast<f32>(least));
        // A maximum of 0 sets no limit. It is applied last and so wins over a larger minimum.
        return most ? std::min(extent, static_cast<f32>(most)) : extent;
    };
    size.width = limited(size.width, s_state.size.width, least.width, most.width);
    size.height = limited(size.height, s_state.size.height, least.height, most.height);
    Coord2f topLeft = s_state.origin;
    // The corner follows the limited size and not the pointer, so the opposite edge stands still.
    // With width 200 and a small default size, dragging the left edge 195 to the right leaves 5,
    // which is raised to 10, and the corner moves by 190.
    if (IsOneOf(element, LEFT_SIDE)) topLeft.x -= size.width - s_state.size.width;
    if (IsOneOf(element, TOP_SIDE)) topLeft.y -= size.height - s_state.size.height;
    if (BeginDrag(FRAME_STATE_SIZING, FRAME_MSG_SIZE_BEGIN)) SetPlace(s_state.frame, topLeft, size);
}

void DragTitle(Coord2f delta) {
    if (!BeginDrag(FRAME_STATE_MOVING, FRAME_MSG_MOVE_BEGIN)) return;
    // Taken from the position and not from the outer rectangle, so that an extent of 0 remains one
    // to be measured.
    const Rect4f rect = FrameRectFromPosition(s_state.frame);
    SetPlace(s_state.frame, {s_state.origin.x + delta.x, s_state.origin.y - delta.y}, {rect.Width(), rect.Height()});
}

// ---- Captions ----

TList<FrameCaption> s_titles(&FrameCaption::m_link);

void OnCaptionReady(void* argument, const char16_t* text) {
    auto* caption = static_cast<FrameCaption*>(argument);
    caption->text = text;
    FrameContentInvalidate(caption->frame, FRAME_CONTENT_REBUILD_FRAME);
}

void Decode(FrameCaption* caption) {
    // The callback and the caption identify a request. Without the cancel, the result of an
    // earlier text could arrive late and replace the newer one.
    FrameTextDecodeCancel(OnCaptionReady, caption);
    caption->text.clear();
    FrameTextDecode(caption->codedText.c_str(), OnCaptionReady, caption);
}

void SetCaption(Frame* frame, std::unique_ptr<FrameCaption>* caption, const char16_t* text) {
    ASSERT(text);
    // Made once and then reused, so the pointer that the decoder and the title list hold stays the
    // same when the text changes.
    if (!*caption) caption->reset(new FrameCaption{frame, {}, {}, {}});
    (*caption)->codedText = text;
    Decode(caption->get());
}

// The text belongs to the caption; the pointer goes stale when the caption is decoded again.
const char16_t* GetCaption(const std::unique_ptr<FrameCaption>& caption) {
    return caption ? caption->text.c_str() : u"";
}

}  // namespace

void NonclientEnter(Frame* frame) {
    // Overwrites the state without ending a drag, so a frame entered earlier has to be left first
    // to get its end message.
    s_state = {};
    s_state.frame = frame;
}

void NonclientLeave() {
    const Frame* frame = s_state.frame;
    if (!frame) return;
    EndDrag();
    // The end message may have led to another frame being entered, whose state must be left alone.
    if (s_state.frame == frame) SetElements(0, 0, 0);
    if (s_state.frame == frame) s_state = {};
    SetCursor(0);
}

void NonclientPress(Frame* frame, const EventMouse& event, u32 element) {
    if (event.button || frame != s_state.frame) return;
    s_state.start = event.point;
    s_state.dragging = false;
    if (!IsOneOf(element, BORDER | Bits({FRAME_ELEMENT_TITLE, FRAME_ELEMENT_CLOSE, FRAME_ELEMENT_MAXIMIZE}))) return;
    s_state.origin = TopLeft(frame);
    s_state.size = {frame->m_outerRect.Width(), frame->m_outerRect.Height()};
    // An extent that the frame's content decides stays so while the other one is dragged.
    const FramePosition& position = frame->m_position;
    if ((element == FRAME_ELEMENT_TOP || element == FRAME_ELEMENT_BOTTOM) && position.left == position.right)
        s_state.size.width = 0;
    if ((element == FRAME_ELEMENT_LEFT || element == FRAME_ELEMENT_RIGHT) && position.bottom == position.top)
        s_state.size.height = 0;
    SetCursor(element);
    SetElements(element, element, event.flags);
}

void NonclientMove(Frame* frame, const EventMouse& event, u32 element) {
    if (frame != s_state.frame) return;
    const Size2f screen = FrameGetScreen().size;
    // Turns fractions of the screen into units. The clamp keeps a pointer outside the screen from
    // pulling the frame further.
    const Coord2f delta{(std::clamp(event.point.x, 0.0f, 1.0f) - s_state.start.x) * screen.width,
                        (std::clamp(event.point.y, 0.0f, 1.0f) - s_state.start.y) * screen.height};
    const u32 click = s_state.clickElement;
    // Once a drag runs, coming back close to the start does not turn it into a click again.
    const bool near = !s_state.dragging && delta.x * delta.x + delta.y * delta.y <= DRAG_SQUARE;
    if (IsOneOf(click, BORDER)) {
        if (!near) DragBorder(delta);
    } else if (click == FRAME_ELEMENT_TITLE) {
        if (near)
            SetElements(click, click, event.flags);
        else
            DragTitle(delta);
    } else {
        if (click != FRAME_ELEMENT_CLOSE) SetCursor(element);
        // The pressed button stays the clicked element while the tracked one follows the pointer,
        // so the receiver can tell whether the pointer is still on it.
        SetElements(click, element, event.flags);
    }
}

void NonclientRelease(Frame* frame, const EventMouse& event, u32 element) {
    if (event.button || frame != s_state.frame) return;
    if (s_state.dragging) FrameLayoutPass();  // who hears of the end finds the frame where the last move has put it
    // The layout may have destroyed the frame. It must be left before that, so a frame that is
    // still tracked can be read.
    if (frame != s_state.frame) return;
    const FrameId id = frame->m_id;
    // Kept aside because a handler of the end message may reset the state.
    const u32 click = s_state.clickElement;
    EndDrag();
    if (FrameFind(id) && click == FRAME_ELEMENT_MAXIMIZE) {
        frame->m_position.anchors ^= FRAME_ANCHOR_MAXIMIZED;
        const FrameMsgMaximize msg{id, (frame->m_position.anchors & FRAME_ANCHOR_MAXIMIZED) != 0};
        FrameSend(frame, FRAME_MSG_MAXIMIZE, &msg);
    }
    // A press on the close button is taken back by releasing elsewhere.
    if (FrameFind(id) && click == FRAME_ELEMENT_CLOSE && element == click) FrameClose(id);
    if (!FrameFind(id) || s_state.frame != frame) return;
    SetCursor(element);
    SetElements(0, element, event.flags);
}

void FrameGetNonclientElements(const Frame* frame, u32* clickElement, u32* trackElement) {
    ASSERT(clickElement);
    ASSERT(trackElement);
    const bool tracked = frame == s_state.frame;
    *clickElement = tracked ? s_state.clickElement : 0;
    *trackElement = tracked ? s_state.trackElement : 0;
}

void FrameNonclientDestroy(Frame* frame) {
    // The frame has to be left before it is destroyed, or the state would keep a dangling pointer.
    ASSERT(frame != s_state.frame);
    for (const auto* caption : {&frame->m_title, &frame->m_hotkey}) {
        // A pending decode holds a bare pointer to the caption and would write into freed memory.
        if (*caption) FrameTextDecodeCancel(OnCaptionReady, caption->get());
    }
}

void FrameNonclientRedecode() {
    // Hotkey texts are not linked into this list and keep what they have.
    for (FrameCaption* title = s_titles.Head(); title; title = s_titles.Next(title))
        Decode(title);
}

void FrameSetTitle(FrameId frameId, const char16_t* encodedTitle) {
    Frame* frame = FrameFromId(frameId);
    SetCaption(frame, &frame->m_title, encodedTitle);
    s_titles.Link(frame->m_title.get());
}

void FrameSetHotkeyText(FrameId frameId, const char16_t* encodedHotkey) {
    Frame* frame = FrameFromId(frameId);
    SetCaption(frame, &frame->m_hotkey, encodedHotkey);
}

const char16_t* FrameGetTitle(FrameId frameId) {
    return GetCaption(FrameFromId(frameId)->m_title);
}

const char16_t* FrameGetHotkeyText(FrameId frameId) {
    return GetCaption(FrameFromId(frameId)->m_hotkey);
}
