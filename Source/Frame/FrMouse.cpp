#include "Frame/FrMouse.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Key.h"
#include "Event/Event.h"
#include "Frame/FrInternal.h"

namespace {

constexpr u32 GAMEPAD_REST_MS = 1000;  // the mouse takes over when the gamepad rested that long
constexpr u32 FIRST_EXTRA_BUTTON = 3;
constexpr u32 REST_MS = 600;                      // which ends a row of clicks
constexpr f32 PRESS_RADIUS = 5, ROW_RADIUS = 16;  // of one place: a hand that hammers trembles

constexpr u32 MOUSE_FLAG_DIRTY = 0x1;
constexpr u32 MOUSE_FLAG_MOVES_SUSPENDED = 0x2;
constexpr u32 MOUSE_FLAG_CURSOR_HIDDEN = 0x4;
constexpr u32 MOUSE_FLAG_POINTER_MODE = 0x8;  // the gamepad drives the pointer

enum EPointer { POINTER_MOUSE, POINTER_GAMEPAD };

struct MouseButtonRecord {
    u32 button;
    Frame* frame;
};

struct FrameDrag {
    Frame* source = nullptr;
    u32 button = 0;
    u32 mode = FRAME_DROP_ON_RELEASE;
    u32 type = 0;
    FrameParam data;
    void* ownData = nullptr;  // a copy, when the data was given with its size
    i32 accept = 0;
};

struct Hit {
    FrameId id = 0;
    u32 element = FRAME_ELEMENT_NONE;
};

TArray<MouseButtonRecord> s_pressed;  // the oldest press first
Frame* s_focus;
Frame* s_nonclientFocus;
Frame* s_ephemeral;  // the innermost open menu
FrameDrag s_drag;
Frame* s_dragTarget;
EventMouse s_lastEvent;
bool s_inWindow;  // the last event still tells where the pointer is
u32 s_flags;
u32 s_now;
u32 s_lastActivity;
bool s_allUp = true;
FrameId s_clickedId;     // what the last clicks of the left button were for
Coord2f s_clickedPoint;  // where it last went down, and when
u32 s_clickedMs;
u32 s_rowMs;               // when the row of clicks began that this one belongs to
bool s_isRepeated;         // that was a second half, or has followed such a one at once
bool s_isSpent;            // the last press has put down what was dragged, or was not meant: no first half
i32 s_pendingPointerMode;  // asked for while buttons were down: 1 on, -1 off

constexpr u32 ButtonBit(u32 button) {
    return 1u << button;
}

u32 ButtonMask(u32 button) {
    constexpr u32 MASKS[] = {FRAME_MOUSE_LEFT, FRAME_MOUSE_MIDDLE, FRAME_MOUSE_RIGHT};
    return button < arrsize(MASKS) ? MASKS[button] : 0;
}

Coord2f ScreenPoint(const EventMouse& event) {
    const Size2f screen = FrameGetScreen().size;
    return {event.point.x * screen.width, event.point.y * screen.height};
}

bool IsThere(Coord2f point, f32 radius) {  // where the left button went down last
    const Coord2f way = point - s_clickedPoint;
    return std::abs(way.x) <= radius && std::abs(way.y) <= radius;
}

Hit HitTest(const EventMouse& event, u32 mask, EPointer pointer) {
    if (std::isinf(event.point.x) || std::isinf(event.point.y)) return {};
    Hit hit;
    hit.id = pointer == POINTER_GAMEPAD
                 ? FrameFindNearest(ScreenPoint(event), GamepadGetPointerRadius(), mask, &hit.element)
                 : FrameHitTest(ScreenPoint(event), mask, &hit.element);
    return hit;
}

Frame* EnabledFrame(FrameId id) {
    Frame* frame = FrameFind(id);
    return frame && FrameIsEnabledChain(frame) ? frame : nullptr;
}

// Moves a state that one frame has at a time, unless a handler of the old holder interferes.
void SwitchHolder(Frame** holder, Frame* next, u32 stateBit, u32 msgId) {
    Frame* const old = *holder;
    ASSERT(old != next);
    const FrameId nextId = next ? next->m_id : 0;
    *holder = nullptr;
    if (old) {
        FrameSetState(old, 0, stateBit);
        FrameSend(old, msgId, false);
        if (*holder || (nextId && (!FrameFind(nextId) || !FrameIsVisibleChain(next)))) return;
    }
    if (!next) return;
    *holder = next;
    FrameSetState(next, stateBit, 0);
    FrameSend(next, msgId, true);
}

void MouseSetFocus(Frame* next) {
    const FrameId oldId = s_focus ? s_focus->m_id : 0;
    SwitchHolder(&s_focus, next, FRAME_STATE_HOVER, FRAME_MSG_MOUSE_HOVER);
    const FrameMsgMouseFocus msg{s_focus ? s_focus->m_id : 0, FrameFind(oldId) ? oldId : 0};
    FrameBroadcast(FRAME_MSG_MOUSE_FOCUS, &msg);
    FrameActivateCursor(s_focus);
}

void MouseSetDragTarget(Frame* next) {
    SwitchHolder(&s_dragTarget, next, FRAME_STATE_DROP_TARGET, FRAME_MSG_DRAG_HOVER);
}

void MouseDispatch(Frame* frame, u32 msgId, const EventMouse& event, bool inside) {
    const FrameId id = frame->m_id;
    if (msgId == FRAME_MSG_MOUSE_DOWN) {
        s_pressed.Add({event.button, frame});
        frame->m_buttonState |= ButtonBit(event.button);
    } else if (msgId == FRAME_MSG_MOUSE_UP) {
        ASSERT(frame->m_buttonState & ButtonBit(event.button));
        frame->m_buttonState &= ~ButtonBit(event.button);
    }
    FrameMsgMouse msg{};
    msg.button = event.button;  // or the amount of the wheel
    msg.flags = event.flags;
    msg.point = msgId == FRAME_MSG_MOUSE_DELTA ? event.point : FrameRectToLocal(frame, ScreenPoint(event));
    msg.inside = inside;
    msg.buttonState = frame->m_buttonState;
    msg.modifiers = event.modifiers;
    FrameSend(frame, msgId, &msg);
    if (msgId == FRAME_MSG_MOUSE_DOWN && FrameFind(id)) FrameNotifyParent(frame, FRAME_NOTIFY_MOUSE_DOWN, &msg);
}

// Once to every frame that holds one of the buttons, in the order of their presses.
void MouseDispatchCaptured(u32 msgId, const EventMouse& event, FrameId hitId) {
    ASSERT(event.buttonState);
    FrameId holders[8];
    u32 count = 0;
    for (const MouseButtonRecord& record : s_pressed) {
        const FrameId id = record.frame->m_id;
        if (event.buttonState & ButtonBit(record.button) && count < arrsize(holders) &&
            std::find(holders, holders + count, id) == holders + count)
            holders[count++] = id;
    }
    for (u32 i = 0; i < count; ++i) {
        Frame* frame = FrameFind(holders[i]);
        if (frame && frame->m_buttonState & event.buttonState) MouseDispatch(frame, msgId, event, holders[i] == hitId);
    }
}

// ---- Drag and drop ----

void SendDrag(Frame* frame, u32 msgId, const EventMouse& event, const FrameDrag& drag, FrameParam accept) {
    const FrameMsgDrag msg{FrameRectToLocal(frame, ScreenPoint(event)), drag.type, drag.data, accept, event.modifiers,
                           event.flags & EVENT_MOUSE_DOUBLE_CLICK};
    FrameSend(frame, msgId, &msg);
}

void MouseDragEnd(const EventMouse& event) {
    // The source may begin the next drag in its handler.
    const FrameDrag drag = s_drag;
    s_drag = {};
    Frame* const target = s_dragTarget;
    const FrameId targetId = target ? target->m_id : 0;
    if (target) FrameSetState(target, 0, FRAME_STATE_DROP_TARGET);
    s_dragTarget = nullptr;
    SendDrag(drag.source, FRAME_MSG_DRAG_END, event, drag, drag.accept);
    MemFree(drag.ownData);
    if (!s_drag.source) FrameDestroyDragFrame();
    if (FrameFind(targetId) && s_dragTarget != target) FrameSend(target, FRAME_MSG_DRAG_HOVER, false);
    s_flags |= MOUSE_FLAG_DIRTY;
}

void CancelDrag() {
    s_drag.accept = 0;
    MouseDragEnd(s_lastEvent);
}

bool MouseDragCheckDrop(const EventMouse& event) {
    ASSERT(s_drag.source);
    const bool down = event.buttonState & ButtonBit(s_drag.button);
    if (down != (s_drag.mode == FRAME_DROP_ON_PRESS)) return false;
    const Coord2f point = ScreenPoint(event);
    // The next click of a row chooses nothing, but the source may wait for a double click on itself. And to let go
    // where one has pressed was a click on the source.
    const bool isForSource = event.flags & EVENT_MOUSE_DOUBLE_CLICK && s_dragTarget == s_drag.source;
    const bool slips = s_drag.accept && s_dragTarget != s_drag.source && s_clickedId == s_drag.source->m_id;
    const u32 rowMs = slips ? REST_MS : MOUSE_REACTION_MS;
    if (down && !isForSource && IsThere(point, ROW_RADIUS) && s_now - s_clickedMs < rowMs) {
        s_clickedMs = s_now;
        return true;
    }
    if (!IsThere(point, PRESS_RADIUS)) {
        s_clickedPoint = point;  // whoever clicks on there doesn't mean a question about what he has dropped
        s_clickedMs = s_rowMs = s_now;
        s_clickedId = s_dragTarget ? s_dragTarget->m_id : 0;
    }
    s_drag.accept = 0;
    if (s_dragTarget) SendDrag(s_dragTarget, FRAME_MSG_DRAG_OVER, event, s_drag, &s_drag.accept);
    if (s_drag.source && s_drag.accept && s_dragTarget)
        SendDrag(s_dragTarget, FRAME_MSG_DROP, event, s_drag, &s_drag.accept);
    if (s_drag.source) MouseDragEnd(event);
    return true;
}

const Frame* GetWindow(const Frame* frame) {
    while (frame && !(frame->m_styles & FRAME_STYLE_POPUP))
        frame = frame->m_parent;
    return frame;
}

// Nothing falls through a window into one behind it, but to what holds both, such as the world.
FrameId FindDropTarget(const EventMouse& event, EPointer pointer) {
    const FrameId targetId = HitTest(event, FRAME_MOUSE_DROP, pointer).id;
    const Frame* const seen = FrameFind(HitTest(event, FRAME_MOUSE_LEFT, pointer).id);
    const Frame* target = FrameFind(targetId);  // unless it has gone meanwhile
    const bool isCovered =
        target && seen && GetWindow(seen) != GetWindow(target) && FrameGetDrawOrder(seen) > FrameGetDrawOrder(target);
    while (isCovered && target && !(target->m_mouseFlags & FRAME_MOUSE_DROP && FrameRelationIsDescendant(target, seen)))
        target = target->m_parent;
    return target ? target->m_id : 0;
}

void MoveDrag(const EventMouse& event, EPointer pointer) {
    // The source shows at the pointer what is carried. Another button may have pressed elsewhere, or the pointer left.
    if (s_focus != s_drag.source && !(s_focus && event.buttonState)) MouseSetFocus(s_drag.source);
    if (!s_drag.source) return;
    const FrameId targetId = FindDropTarget(event, pointer);
    FrameTipSetActive(FrameFind(targetId));
    Frame* target = EnabledFrame(targetId);
    if (!s_drag.source) return;
    if (target != s_dragTarget) MouseSetDragTarget(target);
    s_drag.accept = 0;
    if (s_drag.source && s_dragTarget) SendDrag(s_dragTarget, FRAME_MSG_DRAG_OVER, event, s_drag, &s_drag.accept);
    if (s_drag.source) SendDrag(s_drag.source, FRAME_MSG_DRAG_MOVE, event, s_drag, s_drag.accept);
}

// ---- Moves and buttons ----

// The frame under the pointer gets the moves and presses, on its client area or on its window elements.
void FollowHit(const Hit& hit) {
    Frame* frame = EnabledFrame(hit.id);
    if (frame != s_nonclientFocus) {
        if (s_nonclientFocus) NonclientLeave();
        s_nonclientFocus = frame = EnabledFrame(hit.id);
        if (frame) NonclientEnter(frame);
    }
    Frame* const wanted = hit.element == FRAME_ELEMENT_CLIENT ? frame : nullptr;
    if (wanted != s_focus) MouseSetFocus(wanted);
}

u32 NonclientElement(const Hit& hit) {
    return s_nonclientFocus && hit.id == s_nonclientFocus->m_id ? hit.element : u32{FRAME_ELEMENT_NONE};
}

void MouseMove(const EventMouse& event, EPointer pointer) {
    s_flags &= ~MOUSE_FLAG_DIRTY;
    if (s_drag.source) {
        MoveDrag(event, pointer);
        return;
    }
    if (s_flags & MOUSE_FLAG_MOVES_SUSPENDED && pointer != POINTER_GAMEPAD) return;
    const Hit hit = HitTest(event, FRAME_MOUSE_HOVER, pointer);
    FrameTipSetActive(FrameFind(hit.id));
    if (event.buttonState) {
        const Frame* frame = EnabledFrame(hit.id);
        MouseDispatchCaptured(FRAME_MSG_MOUSE_MOVE, event, frame ? hit.id : 0);
    } else {
        FollowHit(hit);
        if (s_focus) MouseDispatch(s_focus, FRAME_MSG_MOUSE_MOVE, event, true);
    }
    if (s_nonclientFocus) NonclientMove(s_nonclientFocus, event, NonclientElement(hit));
}

// Menus that the press isn't for. A press on the parent of a menu, such as its button, is the parent's affair.
void CloseEphemerals(FrameId hitId) {
    while (const Frame* menu = s_ephemeral) {
        const Frame* hit = FrameFind(hitId);
        if (hit && (FrameRelationIsDescendant(menu, hit) || hit == menu->m_parent)) return;
        FrameDestroy(menu->m_id);
        if (s_ephemeral == menu) return;
    }
}

// Whether the player can have meant what he hits. Clicks in one place, each soon after the last, are for what the first
// one has hit. A button that has come there meanwhile waits until the pointer moves or rests, and one that changes
// until he could see it.
bool IsMeant(EventMouse& event, FrameId hitId) {
    constexpr u32 CALM_MS = 350, CALM_REACTION_MS = 150;  // whoever clicks on calmly awaits the change
    if (event.button) return true;
    const Frame* hit = FrameFind(hitId);
    while (hit && hit->m_mouseFlags & FRAME_MOUSE_OF_PARENT)
        hit = hit->m_parent;
    const Coord2f point = ScreenPoint(event);
    const bool isInPlace = IsThere(point, PRESS_RADIUS), isInRow = IsThere(point, ROW_RADIUS);
    const u32 pauseMs = s_now - std::exchange(s_clickedMs, s_now);
    s_clickedPoint = point;
    if (!isInRow || pauseMs >= REST_MS) s_rowMs = s_now;
    const bool isSecond = event.flags & EVENT_MOUSE_DOUBLE_CLICK;
    s_isRepeated = isSecond || (s_isRepeated && isInPlace && pauseMs < MOUSE_REACTION_MS);

    const u32 seenMs = hit && hit->m_changedMs ? s_now - *hit->m_changedMs : UINT32_MAX;
    if (const FrameId id = hit ? hit->m_id : 0; id != s_clickedId) {
        if (s_isRepeated || seenMs <= s_now - s_rowMs) return false;
        s_clickedId = id;
    }
    const bool isCalm = isInRow && pauseMs >= CALM_MS;
    if (seenMs < (isCalm ? CALM_REACTION_MS : MOUSE_REACTION_MS)) return false;
    if (seenMs < pauseMs) event.flags &= ~EVENT_MOUSE_DOUBLE_CLICK;  // it is for something else than the first half
    if (s_isRepeated && !isSecond) event.flags |= EVENT_MOUSE_FURTHER_CLICK;
    return true;
}

void MouseButtonDown(EventMouse event, EPointer pointer) {
    if (event.button >= FIRST_EXTRA_BUTTON) {
        KeyOnDownEvent({KEY_MOUSE_LEFT + event.button, 0, event.modifiers});
        return;
    }
    s_allUp = false;
    s_lastEvent.buttonState = event.buttonState;
    if (std::exchange(s_isSpent, false)) event.flags &= ~EVENT_MOUSE_DOUBLE_CLICK;
    s_isSpent = s_drag.source && MouseDragCheckDrop(event);
    if (s_isSpent) return;
    const Hit hit = HitTest(event, ButtonMask(event.button), pointer);
    s_isSpent = !IsMeant(event, hit.id);
    if (s_isSpent) return;
    if (hit.element) {
        if (Frame* underMouse = FrameFind(hit.id)) FrameRelationActivate(underMouse);
    }
    CloseEphemerals(hit.id);
    if (event.buttonState == ButtonBit(event.button)) FollowHit(hit);
    // A handler may have ended the gamepad's pointer, which lets go of its button.
    if (!(s_lastEvent.buttonState & ButtonBit(event.button))) return;
    if (s_focus) MouseDispatch(s_focus, FRAME_MSG_MOUSE_DOWN, event, true);
    if (s_nonclientFocus) NonclientPress(s_nonclientFocus, event, NonclientElement(hit));
}

void MouseButtonUp(const EventMouse& event, EPointer pointer) {
    if (event.button >= FIRST_EXTRA_BUTTON) {
        KeyOnUpEvent({KEY_MOUSE_LEFT + event.button, 0, event.modifiers});
        return;
    }
    s_lastEvent.buttonState = event.buttonState;
    if (s_drag.source && !MouseDragCheckDrop(event)) s_flags |= MOUSE_FLAG_DIRTY;
    const Hit hit = HitTest(event, ButtonMask(event.button), pointer);
    if (s_nonclientFocus) NonclientRelease(s_nonclientFocus, event, NonclientElement(hit));
    for (u32 index = 0; index < s_pressed.Count();) {
        const MouseButtonRecord record = s_pressed[index];
        if (record.button != event.button) {
            ++index;
            continue;
        }
        s_pressed.DeleteOrdered(index);
        MouseDispatch(record.frame, FRAME_MSG_MOUSE_UP, event, record.frame == EnabledFrame(hit.id));
        index = 0;
    }
    if (event.buttonState) return;
    s_allUp = true;
    if (s_pendingPointerMode) MouseRequestPointerMode(s_pendingPointerMode > 0);
    s_pendingPointerMode = 0;
}

// The frame hears of it as of a release elsewhere.
void TakeButton(u32 index) {
    const MouseButtonRecord record = s_pressed[index];
    EventMouse event = s_lastEvent;
    event.button = record.button;
    s_pressed.DeleteOrdered(index);
    MouseDispatch(record.frame, FRAME_MSG_MOUSE_UP, event, false);
}

void MouseReleaseFrame(Frame* frame) {
    const FrameId id = frame->m_id;
    const bool live = FrameFind(id);
    for (u32 index = 0; index < s_pressed.Count();) {
        if (s_pressed[index].frame != frame) {
            ++index;
            continue;
        }
        TakeButton(index);
        if (live && !FrameFind(id)) return;
        index = 0;
    }
    if (s_drag.source == frame) CancelDrag();
    if (live && !FrameFind(id)) return;
    if (s_dragTarget == frame) MouseSetDragTarget(nullptr);
    if (live && !FrameFind(id)) return;
    if (s_focus == frame) MouseSetFocus(nullptr);
    if (live && !FrameFind(id)) return;
    if (s_nonclientFocus == frame) {
        NonclientLeave();
        if (s_nonclientFocus == frame) s_nonclientFocus = nullptr;
    }
}

// The player uses the mouse. False while the gamepad keeps the pointer.
bool NoteActivity() {
    if (s_flags & MOUSE_FLAG_POINTER_MODE) {
        if (GamepadMsSinceInput() < GAMEPAD_REST_MS) return false;
        GamepadLeaveNavigation();
    }
    s_lastActivity = s_now;
    if (s_flags & MOUSE_FLAG_CURSOR_HIDDEN) {
        s_flags &= ~MOUSE_FLAG_CURSOR_HIDDEN;
        FrameShowCursor(true);
    }
    return !(s_flags & MOUSE_FLAG_POINTER_MODE);
}

EventMouse GamepadEvent(Coord2f point, u32 buttonState, u32 flags = 0) {
    EventMouse event;
    event.button = 0;
    event.flags = flags | EVENT_MOUSE_GAMEPAD;
    event.point = point;
    event.buttonState = buttonState;
    return event;
}

}  // namespace

// ---- Events ----

void MouseOnDeltaEvent(const EventMouse& event) {
    NoteActivity();
    EventMouse motion = event;
    motion.point = ScreenPoint(event);
    MouseDispatchCaptured(FRAME_MSG_MOUSE_DELTA, motion, 0);
}

void MouseOnDownEvent(const EventMouse& event) {
    if (NoteActivity()) MouseButtonDown(event, POINTER_MOUSE);
}

// The player has turned to another program with a button down. He hasn't let go of it here: nothing is clicked, and
// what he drags goes back.
void MouseOnFocusLostEvent() {
    if (s_flags & MOUSE_FLAG_POINTER_MODE) return;
    if (s_drag.source && s_drag.mode == FRAME_DROP_ON_RELEASE) CancelDrag();
    if (!s_pressed.IsEmpty()) CloseEphemerals(0);  // the press that has opened a list may choose from it
    while (!s_pressed.IsEmpty())
        TakeButton(0);
    if (s_nonclientFocus) NonclientLeave();
    s_nonclientFocus = nullptr;
}

void MouseOnLeaveEvent() {
    s_inWindow = false;
    s_clickedPoint = {INFINITY, INFINITY};  // the next click is in another place
    if (s_flags & MOUSE_FLAG_POINTER_MODE) return;
    FrameTipSetActive(nullptr);
    if (s_focus) MouseSetFocus(nullptr);
}

void MouseOnMoveEvent(const EventMouse& event) {
    if (!NoteActivity() && s_drag.source) return;  // what the gamepad drags stays with its pointer
    FrameCursorSetPointer(event.point);
    s_lastEvent = event;
    s_inWindow = true;
    MouseMove(event, POINTER_MOUSE);
}

void MouseOnUpEvent(const EventMouse& event) {
    if (NoteActivity()) MouseButtonUp(event, POINTER_MOUSE);
}

void MouseOnWheelEvent(const EventMouse& event) {
    if (!NoteActivity()) return;
    const Hit hit = HitTest(event, FRAME_MOUSE_WHEEL, POINTER_MOUSE);
    if (Frame* frame = EnabledFrame(hit.id)) MouseDispatch(frame, FRAME_MSG_MOUSE_WHEEL, event, true);
}

void MouseUpdate(u32 nowMs) {
    if (s_flags & MOUSE_FLAG_DIRTY && s_inWindow) MouseMove(s_lastEvent, POINTER_MOUSE);
    s_now = nowMs;
}

void MouseInvalidate() {
    s_flags |= MOUSE_FLAG_DIRTY;
}

u32 MouseGetTime() {
    return s_now;
}

bool MouseCancelKey(u32 key) {
    if (key != KEY_ESCAPE) return false;
    if (s_drag.source) {
        CancelDrag();
        return true;
    }
    if (!s_ephemeral || !FrameIsVisibleChain(s_ephemeral) || !KeyLiesInModal(s_ephemeral)) return false;
    FrameDestroy(s_ephemeral->m_id);
    return true;
}

// ---- The life of frames ----

void MouseOnFrameCreated(Frame* frame) {
    if (!(frame->m_styles & FRAME_STYLE_EPHEMERAL)) return;
    while (const Frame* menu = s_ephemeral) {
        if (FrameRelationIsDescendant(menu, frame)) break;
        FrameDestroy(menu->m_id);
        if (s_ephemeral == menu) break;
    }
    s_ephemeral = frame;
}

void MouseOnStateChange(Frame* frame, u32 state, u32 changed) {
    if (FrameVisibilityChanged(state, changed)) s_flags |= MOUSE_FLAG_DIRTY;
    if (state & changed & FRAME_STATE_DISABLED) MouseReleaseFrame(frame);
}

void MouseOnFrameDestroy(Frame* frame) {
    if (s_ephemeral == frame) {
        do
            s_ephemeral = s_ephemeral->m_parent;
        while (s_ephemeral && !(s_ephemeral->m_styles & FRAME_STYLE_EPHEMERAL));
    }
    if (s_clickedId == frame->m_id) s_clickedId = 0;  // the next frame may get its id
    MouseReleaseFrame(frame);
    ASSERT(frame != s_drag.source);
    ASSERT(frame != s_dragTarget);
    ASSERT(frame != s_ephemeral);
    ASSERT(frame != s_focus);
    ASSERT(frame != s_nonclientFocus);
    ASSERT(!frame->m_buttonState);
    s_flags |= MOUSE_FLAG_DIRTY;
}

// ---- For the gamepad ----

void MouseRequestPointerMode(bool on) {
    if (!s_allUp) {
        s_pendingPointerMode = on ? 1 : -1;
        return;
    }
    s_flags = on ? s_flags | MOUSE_FLAG_POINTER_MODE : s_flags & ~MOUSE_FLAG_POINTER_MODE;
}

void MouseSetMovesSuspended(bool resume) {
    s_flags = resume ? s_flags & ~MOUSE_FLAG_MOVES_SUSPENDED : s_flags | MOUSE_FLAG_MOVES_SUSPENDED;
}

void MouseHideCursor() {
    if (s_flags & MOUSE_FLAG_CURSOR_HIDDEN) return;
    s_flags |= MOUSE_FLAG_CURSOR_HIDDEN;
    FrameShowCursor(false);
}

u32 MouseMsSinceActivity() {
    return s_now - s_lastActivity;
}

bool MouseGoesOnSince(u32 ms) {
    return s_now - s_clickedMs < REST_MS && s_rowMs <= ms && ms < s_clickedMs;
}

void MousePointerButtonDown(Coord2f point, u32 buttonState, u32 flags) {
    if (s_flags & MOUSE_FLAG_POINTER_MODE) MouseButtonDown(GamepadEvent(point, buttonState, flags), POINTER_GAMEPAD);
}

void MousePointerButtonUp(Coord2f point, u32 buttonState) {
    if (s_flags & MOUSE_FLAG_POINTER_MODE) MouseButtonUp(GamepadEvent(point, buttonState), POINTER_GAMEPAD);
}

void MousePointerMove(Coord2f point, u32 buttonState) {
    if (!(s_flags & MOUSE_FLAG_POINTER_MODE)) return;
    const EventMouse event = GamepadEvent(point, buttonState);
    FrameCursorSetPointer(point);
    s_lastEvent = event;
    s_inWindow = true;
    MouseMove(event, POINTER_GAMEPAD);
}

void MousePointerWheel(Coord2f point, f32 scroll, f32 wheel) {
    if (!(s_flags & MOUSE_FLAG_POINTER_MODE)) return;
    const auto send = [&](u32 mask, u32 msgId, f32 amount) {
        EventMouse event = GamepadEvent(point, 0);
        event.wheel = amount;
        const Hit hit = HitTest(event, mask, POINTER_GAMEPAD);
        if (Frame* frame = EnabledFrame(hit.id)) MouseDispatch(frame, msgId, event, true);
    };
    send(FRAME_MOUSE_WHEEL, FRAME_MSG_MOUSE_WHEEL, wheel);
    send(FRAME_MOUSE_SCROLL, FRAME_MSG_SCROLL, scroll);
}

Frame* MouseGetDragTarget() {
    return s_dragTarget;
}

Frame* MouseGetFocusFrame() {
    return s_focus;
}

// ---- Public ----

FrameId FrameGetMouseFocus() {
    return s_focus ? s_focus->m_id : 0;
}

bool FrameIsMouseButtonDown(u32 button) {
    return EvtOsIsButtonDown(button);
}

bool FrameQueryMouseButton(u32 button) {
    return s_flags & MOUSE_FLAG_POINTER_MODE || EventRequestMouseCapture(button);
}

void FrameInvalidatePresses(FrameId frameId) {
    Frame* const frame = FrameFromId(frameId);
    frame->m_changedMs = s_now;
    for (u32 index = 0; index < s_pressed.Count(); ++index)
        if (s_pressed[index].frame == frame && !s_pressed[index].button) return TakeButton(index);
}

void FrameSetMouseFlags(FrameId frameId, u32 set, u32 clear) {
    u32& flags = FrameFromId(frameId)->m_mouseFlags;
    flags = set | (flags & ~clear);
}

void FrameDragDropBegin(FrameId sourceId, u32 button, u32 mode, u32 dragType, FrameParam data, u32 bytes) {
    Frame* source = FrameFromId(sourceId);
    if (s_drag.source) CancelDrag();
    if (s_drag.source || !FrameFind(sourceId)) return;  // the old source began the next one in its handler
    s_drag = {source, button, mode & FRAME_DROP_ON_PRESS, dragType, data, nullptr, -1};
    if (bytes) s_drag.data = s_drag.ownData = MemDup(data.As<const void>(), bytes);
    if (s_focus != source) MouseSetFocus(source);
    if (s_drag.source == source) MouseMove(s_lastEvent, POINTER_MOUSE);
}

bool FrameDragDropIsActive() {
    return s_drag.source;
}

void FrameDragDropCancel() {
    if (s_drag.source) CancelDrag();
}
