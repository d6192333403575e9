/*
 * Turns gamepad input into a virtual mouse pointer, actions for frames, and key presses. Events
 * come in between updates; GamepadUpdate then advances held buttons and repeats, settles whether
 * the pointer is live, and moves it. A press is offered in a fixed order: to the pointer, as an
 * action, to the button roots, and last as a bound key. GamepadModeUpdate derives s_navigation
 * from the state above it and must run after any change to that state. Messages to frames can
 * destroy frames or end the navigation, so the code keeps ids and checks again after sending.
 */
#include "Frame/FrGamepad.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "Base/Key.h"
#include "Frame/FrGamepadSearch.h"
#include "Frame/FrInternal.h"
#include "Frame/FrPointer.h"

namespace {

constexpr u32 MOUSE_REST_MS = 2000;  // the gamepad takes over when the mouse rested that long
constexpr u32 DOUBLE_PRESS_MS = 400;
constexpr u32 HOLD_MS = 250;
constexpr u32 REPEAT_FIRST_MS = 400, REPEAT_MS = 100;
constexpr u32 ACCEPT_BUTTON = 1;
constexpr f32 FOCUS_RADIUS = 20;
constexpr f32 SCROLL_SPEED = 1.2f;  // units a millisecond

// Indexed by button. A button that isn't listed has action 0, which TakeAction turns down, so its
// press goes on to the button roots and the keys.
constexpr auto ACTION_MAPPING = [] {
    std::array<u32, GAMEPAD_BUTTON_COUNT> actions{};
    actions[1] = FRAME_GAMEPAD_ACTION_ACCEPT;
    actions[2] = FRAME_GAMEPAD_ACTION_CANCEL;
    actions[13] = FRAME_GAMEPAD_ACTION_DOWN;
    actions[14] = FRAME_GAMEPAD_ACTION_LEFT;
    actions[15] = FRAME_GAMEPAD_ACTION_UP;
    actions[16] = FRAME_GAMEPAD_ACTION_RIGHT;
    return actions;
}();

// ---- Who drives ----
bool s_supported;
bool s_active;  // the player uses a gamepad
i32 s_activePad = -1;
bool s_used = true;  // the mouse has not taken the pointer back
bool s_override;     // the virtual pointer needs no root
// Set by GamepadModeUpdate alone; the rest of the code reads it.
bool s_navigation;   // the virtual pointer is live
u32 s_now;
u32 s_lastInput;

// ---- Bindings ----
using ButtonTable = FrameGamepadButtonKeys[OS_GAMEPAD_MODIFIER_COUNT][GAMEPAD_BUTTON_COUNT];
ButtonTable s_buttons;         // as set
// What look-ups read. ApplyBindings builds it anew when s_buttons or the bindings of the focus
// change.
ButtonTable s_workingButtons;  // with those of the gamepad focus
u32 s_axisActions[OS_GAMEPAD_MODIFIER_COUNT][GAMEPAD_AXIS_COUNT];
u32 s_modifierKeys[OS_GAMEPAD_MODIFIER_COUNT];  // 0 = none
bool s_toggleModifiers;
// The top one is in force. When keys have to be held, the levels below belong to keys that are
// still down and come back once the top one goes.
TArray<u32> s_modifiers;  // active levels, the newest last

enum : u32 { KEY_STATE_NONE = 0, KEY_STATE_CONSUMED = 0xFFFFFFFF };
// A release goes to the key stored here and not to the present binding, which may have changed
// since the press. KEY_STATE_CONSUMED marks a press that an action took; its release is told to
// nobody.
u32 s_keyStates[GAMEPAD_BUTTON_COUNT];  // the key that each held button pressed

struct HoldRecord {  // a button whose key depends on how long it is held
    u32 button;
    u32 tapKey;
    u32 holdKey;
    u32 elapsedMs;
    bool isCounting;  // not while the frame goes on in which the button went down
};
TArray<HoldRecord> s_holds;

struct RepeatRecord {  // a direction that the pointer has followed, for as long as it is held
    u32 button = 0;    // 0 = none
    u32 pad = 0;
    u32 leftMs = 0;
    bool isCounting = false;
};
RepeatRecord s_repeat;

// ---- Frames ----
TArray<Frame*> s_roots;
TArray<FrameId> s_pendingRoots;  // to be entered
Frame* s_focus;
struct GamepadModal {
    Frame* frame;
    FrameId savedFocus;
};
TArray<GamepadModal> s_modalStack;
FrameId s_pendingSnap;  // until it is laid out

// ---- The virtual pointer ----
struct PointerFrame {
    FrameId id = 0;
    Coord2f hotSpot;  // from the pointer's point to the frame
    Size2f size;
};
PointerFrame s_pointerFrame;
Coord2f s_point;  // screen units
f32 s_radius = 1;
bool s_moved;  // the frames below must hear of it
bool s_movedWhileHeld;
u32 s_pointerButtons;
Coord2f s_pointerStick, s_scrollStick;
u32 s_pushedAxes;  // a bit for each
u32 s_staleAxes;   // pushed for something else: they count again once they have been at rest
// Climbs to the wanted speed at the rate of s_acceleration, but drops at once.
f32 s_speed;       // units a millisecond
f32 s_speedScale = 1, s_acceleration = 0;
Coord2f s_deadZones{0.05f, 0.05f};
u32 s_lastAccept;
bool s_doubleArmed = true;  // not when the pointer has been moved since: that means something else

// ---- Flicks ----
enum EFlickState : u32 { FLICK_START, FLICK_IDLE, FLICK_MOVING, FLICK_ABOVE };
// The first update leads from START to IDLE. A push goes on to MOVING and, past the threshold, to
// ABOVE; only from there can the return to rest count as a flick.
struct Flick {
    u32 state = FLICK_START;
    f32 magnitude = 0;  // smoothed
    f32 elapsed = 0;
    Coord2f vector;
    FrameId startFrame = 0;
    bool snapPending = true;
};
Flick s_flick;
f32 s_flickThreshold = 0.8f, s_flickSeconds = 0.3f, s_maxSnapArea = 10000;

u32 Modifier() {
    return s_modifiers.IsEmpty() ? FRAME_GAMEPAD_MODIFIER_NONE : *s_modifiers.Top();
}

Coord2f PointFraction() {
    return FrameScreenFraction(s_point);
}

bool IsRoot(const Frame* frame) {
    return std::find(s_roots.begin(), s_roots.end(), frame) != s_roots.end();
}

Frame* FrameUnderPointer() {
    return FrameDragDropIsActive() ? MouseGetDragTarget() : MouseGetFocusFrame();
}

FrameId IdOf(const Frame* frame) {
    return frame ? frame->m_id : 0;
}

// ---- Gamepad focus ----

void ApplyBindings() {
    std::memcpy(s_workingButtons, s_buttons, sizeof s_buttons);
    if (!s_focus) return;
    // The key of the focus replaces the whole entry, tap and hold keys included, on the level
    // without modifiers. The other levels keep what was set.
    for (const FrameGamepadKey& binding : s_focus->m_gamepadBindings)
        s_workingButtons[FRAME_GAMEPAD_MODIFIER_NONE][binding.button] = {binding.key, 0, 0};
}

// Bindings are rebuilt and announced if the old or the new frame has some; otherwise the working
// table would come out the same. The broadcast runs the code of other frames, so a caller must
// find its frames again by id.
void GamepadSetFocus(Frame* frame) {
    if (frame == s_focus) return;
    const bool had = s_focus && !s_focus->m_gamepadBindings.IsEmpty();
    const bool has = frame && !frame->m_gamepadBindings.IsEmpty();
    s_focus = frame;
    if (!had && !has) return;
    ApplyBindings();
    FrameBroadcast(FRAME_MSG_GAMEPAD_BINDINGS);
}

// ---- Snapping ----

enum ESnap { SNAP_ABORT, SNAP_FRAME, SNAP_POINT };

// Where the frame wants the pointer. It may name a frame inside it that is asked in its place.
ESnap AskTarget(FrameId* frameId, Coord2f* point) {
    for (;;) {
        Frame* frame = FrameFind(*frameId);
        if (!frame) return SNAP_ABORT;
        const Coord2f local = FrameRectToLocal(frame, s_point);
        FrameGamepadTarget target;
        FrameSend(frame, FRAME_MSG_GAMEPAD_TARGET, &local, &target);
        if (target.abort || !FrameFind(*frameId)) return SNAP_ABORT;
        if (target.point.x != FRAME_GAMEPAD_NO_POINT) {
            *point = FrameRectToScreen(frame, target.point);
            return SNAP_POINT;
        }
        const Frame* redirect = FrameFind(target.redirectId);
        if (!redirect || redirect == frame || !FrameRelationIsDescendant(frame, redirect)) return SNAP_FRAME;
        *frameId = target.redirectId;
    }
}

// The point lies where the frame is clipped away: a scrolling ancestor may take the snap. False = none at all.
bool OfferToAncestors(FrameId frameId, FrameId* takerId, Coord2f* point) {
    const Frame* frame = FrameFind(frameId);
    for (FrameId ancestorId = IdOf(frame->m_parent); ancestorId;) {
        Frame* ancestor = FrameFind(ancestorId);
        if (!ancestor || !FrameFind(frameId)) return false;
        const Coord2f local = FrameRectToLocal(ancestor, s_point);
        FrameGamepadTarget target;
        target.forDescendant = 1;
        FrameSend(ancestor, FRAME_MSG_GAMEPAD_TARGET, &local, &target);
        if (target.abort || !FrameFind(ancestorId) || !FrameFind(frameId)) return false;
        if (target.claim & 1) {
            if (FrameFind(target.redirectId)) {
                FrameId id = target.redirectId;
                const ESnap snap = AskTarget(&id, point);
                const Frame* taker = FrameFind(id);
                if (snap == SNAP_ABORT || !FrameFind(frameId) || FrameRelationIsDescendant(taker, frame)) return false;
                if (snap == SNAP_FRAME) *point = GamepadGetCenter(taker->m_outerRect);
                *takerId = id;
                return true;
            }
            if (target.point.x == FRAME_GAMEPAD_NO_POINT) {
                *point = GamepadGetCenter(ancestor->m_outerRect);
                *takerId = ancestorId;
                return true;
            }
        }
        ancestorId = IdOf(ancestor->m_parent);
    }
    return true;
}

void MovePointer(Coord2f point) {
    s_point = point;
    if (FrameIsValid(s_pointerFrame.id)) FrameMove(s_pointerFrame.id, point + s_pointerFrame.hotSpot);
}

// The mouse code hears of it in GamepadUpdatePointer and not here, since callers may be in the
// middle of a state change or the destruction of a frame.
void NoteMove() {
    s_moved = true;
    if (s_pointerButtons) s_movedWhileHeld = true;  // until then the frame that was pressed hears of it alone
}

void SnapPointer(Coord2f point) {
    MovePointer(point);
    NoteMove();
}

// A frame that isn't laid out has no usable rectangle, so its id waits in s_pendingSnap and
// GamepadOnStateChange calls again. The same holds for a frame that was reached by a redirect.
void GamepadSnapTo(Frame* frame) {
    if (!s_navigation) return;
    if (!(frame->m_state & FRAME_STATE_LAID_OUT)) {
        s_pendingSnap = frame->m_id;
        return;
    }
    s_pendingSnap = 0;
    FrameId id = frame->m_id;
    Coord2f point;
    const ESnap snap = AskTarget(&id, &point);
    const Frame* taker = FrameFind(id);
    if (snap == SNAP_ABORT || !taker) return;
    if (!(taker->m_state & FRAME_STATE_LAID_OUT)) {
        s_pendingSnap = id;
        return;
    }
    if (snap == SNAP_FRAME) point = GamepadGetCenter(taker->m_outerRect);
    if (!FrameRectContains(GamepadGetVisibleRect(taker), point)) {
        if (!OfferToAncestors(id, &id, &point)) return;
        taker = FrameFind(id);
        if (!taker) return;
        const Rect4f visible = GamepadGetVisibleRect(taker);
        // The inner maximum keeps the bounds in order, as std::clamp demands, when nothing is
        // visible: with left 300 and right 280 both bounds become 300.
        point = {std::clamp(point.x, visible.left, std::max(visible.left, visible.right)),
                 std::clamp(point.y, visible.bottom, std::max(visible.bottom, visible.top))};
    }
    // Asked again, because the messages above may have ended the navigation.
    if (s_navigation) SnapPointer(point);
}

// True means that a snap was asked for, even if the pointer stayed. With a limit of 10000, a frame
// of 200 x 50 still snaps and one of 200 x 60 doesn't.
bool GamepadSnapIfSmall(Frame* frame) {
    if (!s_navigation || !FrameIsVisibleChain(frame) || !(frame->m_gamepadFlags & FRAME_GAMEPAD_SNAP) ||
        !(frame->m_mouseFlags & GAMEPAD_POINTER_FLAGS) ||
        frame->m_outerRect.Width() * frame->m_outerRect.Height() > s_maxSnapArea)
        return false;
    GamepadSnapTo(frame);
    return true;
}

// ---- Roots ----

// The navigable frame nearest to the screen's top left corner.
Frame* FindFirstNavigable(Frame* frame, f32* bestSquare) {
    Frame* best = nullptr;
    for (Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child)) {
        if (child->m_state & FRAME_STATE_INVISIBLE) continue;
        if (child->m_gamepadFlags & FRAME_GAMEPAD_NAVIGABLE) {
            const Coord2f corner{child->m_outerRect.left, FrameGetScreen().size.height - child->m_outerRect.bottom};
            const f32 square = MathDot(corner, corner);
            if (square >= *bestSquare) continue;
            *bestSquare = square;
            best = child;
        } else if (Frame* inside = FindFirstNavigable(child, bestSquare)) {
            best = inside;
        }
    }
    return best;
}

// While the navigation is off, the ids stay and are used when it starts. Otherwise the one added
// last counts and the rest are dropped. A root without a navigable frame gets neither focus nor
// pointer.
void GamepadEnterRoot() {
    if (!s_navigation || s_pendingRoots.IsEmpty()) return;
    const FrameId rootId = *s_pendingRoots.Top();
    // Emptied before the focus changes, because the broadcast may add roots or come back here.
    s_pendingRoots.Truncate(0);
    Frame* root = FrameFind(rootId);
    if (!root) return;
    f32 square = HUGE_VALF;
    Frame* focus = root->m_gamepadFlags & FRAME_GAMEPAD_NAVIGABLE ? root : FindFirstNavigable(root, &square);
    if (!focus) return;
    GamepadSetFocus(focus);
    if (FrameFind(rootId)) GamepadSnapTo(root);
}

// The window that held the pointer has gone. Where nothing else is open below, the newest one has the pointer.
void GoOnInAnotherRoot() {
    const Frame* newest = nullptr;
    for (const Frame* root : s_roots) {
        if (!FrameIsVisibleChain(root)) continue;
        if (FrameRectContains(root->m_outerRect, s_point)) return;
        newest = root;
    }
    if (newest && s_pendingRoots.IsEmpty()) s_pendingRoots.Add(newest->m_id);
}

// The pointer is live if it has a picture, the gamepad is in use, the mouse hasn't taken over, and
// there is a root or the override. It acts on a change alone, so it can be called after anything
// that touches one of these.
void GamepadModeUpdate() {
    const bool on = FrameIsValid(s_pointerFrame.id) && s_used && s_active && (!s_roots.IsEmpty() || s_override);
    if (on == s_navigation) return;
    // Set before the calls below, so that code run by them sees the new state and a nested call
    // returns above.
    s_navigation = on;
    // A stick that is pushed at the switch was meant for the other mode, and has to come to rest
    // before it counts in this one.
    s_staleAxes = s_pushedAxes;
    s_repeat = {};
    FrameTipSetActive(nullptr);  // it belongs to the pointer that was there before
    if (on) {
        FrameShow(s_pointerFrame.id, true);
        MouseHideCursor();
        MouseSetMovesSuspended(false);
        MouseRequestPointerMode(true);
        FrameBroadcast(FRAME_MSG_GAMEPAD_POINTER, true);
        GamepadEnterRoot();
    } else {
        GamepadSetFocus(nullptr);
        s_pointerStick = s_scrollStick = {};
        s_moved = s_movedWhileHeld = false;
        // A press that is still held must end here: with s_pointerButtons at 0, the later release
        // of the button is no longer passed to the mouse code.
        if (s_pointerButtons) {
            s_pointerButtons = 0;
            MousePointerButtonUp(PointFraction(), 0);
        }
        if (FrameIsValid(s_pointerFrame.id)) FrameShow(s_pointerFrame.id, false);
        MouseRequestPointerMode(false);
        MouseSetMovesSuspended(true);
        FrameBroadcast(FRAME_MSG_GAMEPAD_POINTER, false);
    }
}

// ---- Directions ----

Frame* FindScope(Frame* origin) {
    for (Frame* frame = origin ? origin->m_parent : nullptr; frame; frame = frame->m_parent) {
        if (frame->m_gamepadFlags & FRAME_GAMEPAD_SCOPE || IsRoot(frame)) return frame;
        if (frame->m_styles & FRAME_STYLE_MODAL) break;
    }
    Frame* best = nullptr;
    for (Frame* root : s_roots) {
        if (!KeyLiesInModal(root) || !FrameIsVisibleChain(root) ||
            !FrameRectContains(GamepadGetVisibleRect(root), s_point))
            continue;
        if (!best || FrameGetDrawOrder(root) > FrameGetDrawOrder(best)) best = root;
    }
    if (!best && origin && origin->m_gamepadFlags & FRAME_GAMEPAD_SCOPE) return origin;  // between its controls
    return best;
}

// Whether the direction was used, also when it led nowhere.
bool GamepadNavigate(u32 flickDir) {
    ASSERT(flickDir < FLICK_DIR_COUNT);
    if (!s_navigation) return false;
    s_doubleArmed = false;
    // In the order of EFlickDir; y points upwards.
    constexpr Coord2f DIRECTIONS[FLICK_DIR_COUNT] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    const FrameId originId = IdOf(FrameUnderPointer());
    Frame* origin = FrameFind(originId);
    if (origin && origin->m_gamepadFlags & FRAME_GAMEPAD_SELF_NAVIGATE) {
        const FrameMsgGamepadNavigate msg{FrameRectToLocal(origin, s_point), DIRECTIONS[flickDir]};
        u32 taken = 0;
        FrameSend(origin, FRAME_MSG_GAMEPAD_NAVIGATE, &msg, &taken);
        if (taken) return true;
        // The handler may have destroyed it.
        origin = FrameFind(originId);
    }
    if (!origin) {  // a disabled control takes no mouse, but the way begins at it
        u32 element;
        origin = FrameFind(FrameHitTest(s_point, FRAME_MOUSE_HOVER, &element));
        if (origin && !KeyLiesInModal(origin)) origin = nullptr;
    }
    Frame* scope = FindScope(origin);
    if (!scope) return false;

    const Coord2f corner = s_point + s_pointerFrame.hotSpot;
    const Rect4f pointer{corner.x, corner.y, corner.x + s_pointerFrame.size.width,
                         corner.y + s_pointerFrame.size.height};
    if (Frame* const next = GamepadFindNext(scope, origin, pointer, flickDir)) GamepadSnapTo(next);
    return true;
}

// A push of the stick from rest and back within a short time is a flick: it jumps, where a longer push glides.
bool GamepadFlickUpdate(f32 seconds, Coord2f stick, u32* flickDir) {
    Flick& flick = s_flick;
    const f32 length = MathLength(stick);
    // At 10 ms an update closes 55% of the gap: a full push from rest gives 0.55, 0.80 (0.7975)
    // and 0.91, so it passes a threshold of 0.8 in the third. From about 18 ms on the raw value is
    // taken.
    flick.magnitude += (length - flick.magnitude) * std::min(55 * seconds, 1.0f);
    const bool active = flick.magnitude >= 0.01f;
    const bool above = flick.magnitude >= s_flickThreshold;
    const FrameId under = IdOf(FrameUnderPointer());
    // If the pointer has come to rest over another frame than it started from, the next step of
    // GamepadUpdatePointer may center it there. This compares with startFrame, so startFrame must
    // be cleared after the call.
    const auto rest = [&] {
        flick.state = FLICK_IDLE;
        if (under && under != flick.startFrame) flick.snapPending = true;
    };
    switch (flick.state) {
        case FLICK_START:
            rest();
            return false;
        case FLICK_IDLE:
            if (!active) return false;
            flick.elapsed = 0;
            flick.startFrame = under;
            flick.state = FLICK_MOVING;
            return false;
        case FLICK_MOVING:
            if (!active) {
                rest();
                flick.startFrame = 0;
                return false;
            }
            flick.elapsed += seconds;
            if (!above) return false;
            flick.vector = stick;
            flick.state = FLICK_ABOVE;
            return false;
    }
    if (active) {
        flick.elapsed += seconds;
        // Not updated below the threshold, where the stick on its way back may point anywhere.
        if (above) flick.vector = stick;
        return false;
    }
    rest();
    const bool sameFrame = !flick.startFrame || flick.startFrame == under;
    flick.startFrame = 0;
    if (flick.elapsed > s_flickSeconds || !sameFrame) return false;
    // The longer axis decides, and a tie goes to the horizontal: (-0.7, 0.7) is a flick to the
    // left.
    const Coord2f vector = flick.vector;
    *flickDir = std::fabs(vector.y) <= std::fabs(vector.x) ? vector.x < 0 ? FLICK_LEFT : FLICK_RIGHT
                : vector.y < 0                             ? FLICK_DOWN
                                                           : FLICK_UP;
    return true;
}

// ---- The pointer's tick ----

// The gamepad focus is the navigable frame under the pointer or around it, inside the top modal frame.
void UpdateFocus() {
    u32 element;
    Frame* frame = FrameFind(FrameFindNearest(s_point, FOCUS_RADIUS, FRAME_MOUSE_HOVER, &element));
    // A modal frame may be the focus itself, but the climb doesn't go beyond it.
    while (frame && !(frame->m_gamepadFlags & FRAME_GAMEPAD_NAVIGABLE))
        frame = frame->m_styles & FRAME_STYLE_MODAL ? nullptr : frame->m_parent;
    GamepadSetFocus(frame);
}

// A flick that was used, or a snap, ends the update early. Otherwise the pointer glides with the
// stick, a move noted earlier is passed on, the wheel turns, and last the focus follows the point
// reached.
void GamepadUpdatePointer(u32 elapsedMs) {
    if (!s_navigation) return;
    const f32 elapsed = static_cast<f32>(elapsedMs);
    u32 flickDir;
    if (GamepadFlickUpdate(elapsed / 1000, s_pointerStick, &flickDir) && GamepadNavigate(flickDir)) return;
    if (s_flick.snapPending) {
        // Cleared before the attempt, so one stop of the stick gives one snap.
        s_flick.snapPending = false;
        Frame* under = FrameUnderPointer();
        if (under && GamepadSnapIfSmall(under)) return;
    }
    // Rescales what lies beyond the dead zone to the full range, so that movement starts from 0
    // without a jump: with a zone of 0.05, a value of 0.525 becomes 0.5 and 1 stays 1.
    const auto live = [](f32 value, f32 deadZone) {
        return std::fabs(value) < deadZone ? 0 : std::copysign((std::fabs(value) - deadZone) / (1 - deadZone), value);
    };
    const Coord2f stick{live(s_pointerStick.x, s_deadZones.x), live(s_pointerStick.y, s_deadZones.y)};
    const f32 square = MathDot(stick, stick);
    const f32 length = square > 0.0001f ? std::sqrt(square) : 0;
    // The cube of the push gives fine control near rest: half a push has an eighth of the full
    // speed, 0.125 units a millisecond at scale 1, or 2 units in 16 ms.
    const f32 wanted = length * square * s_speedScale;
    if (wanted > 0) {
        s_doubleArmed = false;
        s_speed = wanted > s_speed && s_acceleration > 0 ? std::min(wanted, s_speed + s_acceleration * elapsed / 1000)
                                                         : wanted;
        const FrameScreen& screen = FrameGetScreen();
        // Dividing by the length leaves the direction, as the strength of the push is already in
        // s_speed. The length isn't 0 here, because the wanted speed is above 0.
        const Coord2f point = s_point + stick * (s_speed * elapsed / length);
        MovePointer({std::clamp(point.x, 0.0f, screen.size.width - screen.pixelSize),  // frames end before the edge
                     std::clamp(point.y, 0.0f, screen.size.height - screen.pixelSize)});
        MousePointerMove(PointFraction(), s_pointerButtons);
    } else {
        s_speed = 0;
    }
    // After a snap or a change of frames the mouse code must look again at what lies under the
    // point, even with the stick at rest.
    if (s_moved) {
        s_moved = false;
        MousePointerMove(PointFraction(), s_pointerButtons);
    }
    if (s_scrollStick != Coord2f{}) {
        MousePointerWheel(PointFraction(), s_scrollStick.x * elapsed * SCROLL_SPEED,
                          s_scrollStick.y * elapsed * SCROLL_SPEED);
    }
    if (s_navigation) UpdateFocus();
}

// ---- Buttons ----

// To the frames with the flag, the topmost first, until one takes it.
bool OfferToRoots(u32 flag, u32 msgId, FrameParam msg) {
    TArray<FrameId> roots;
    const std::span<Frame* const> frames = FrameCacheGetFrames();
    for (std::size_t index = frames.size(); index--;) {
        if (frames[index]->m_gamepadFlags & flag && KeyLiesInModal(frames[index])) roots.Add(frames[index]->m_id);
    }
    for (const FrameId id : roots) {
        Frame* frame = FrameFind(id);
        u32 taken = 0;
        if (frame) FrameSend(frame, msgId, msg, &taken);
        if (taken) return true;
    }
    return false;
}

// The frame comes before its children, and with subtree the search goes on in depth. If the
// handler destroyed the frame, its children aren't visited.
bool OfferAction(Frame* frame, const FrameMsgGamepad& msg, bool subtree) {
    const FrameId id = frame->m_id;
    if (frame->m_gamepadFlags & FRAME_GAMEPAD_MSG) {
        u32 taken = 0;
        FrameSend(frame, FRAME_MSG_GAMEPAD, &msg, &taken);
        if (taken) return true;
    }
    if (!subtree || !FrameFind(id)) return false;
    for (CFrameChildren children(frame); Frame* child = children.Next();) {
        if (OfferAction(child, msg, true)) return true;
    }
    return false;
}

bool IsDirection(u32 action) {  // in the order of EFlickDir
    return action >= FRAME_GAMEPAD_ACTION_LEFT && action <= FRAME_GAMEPAD_ACTION_DOWN;
}

// With a modifier in force the buttons keep the bindings of that level, so there are no actions
// then. Cancel goes to the mouse code first; after that come the key focus alone, the gamepad
// focus with what is inside it, and for directions the pointer.
bool TakeAction(u32 pad, u32 action) {
    if (!action || Modifier() != FRAME_GAMEPAD_MODIFIER_NONE) return false;
    if (action == FRAME_GAMEPAD_ACTION_CANCEL && MouseCancelKey(KEY_ESCAPE)) return true;
    const FrameMsgGamepad msg{pad, action, 0};
    if (Frame* focus = KeyGetFocus(); focus && OfferAction(focus, msg, false)) return true;
    if (s_focus && OfferAction(s_focus, msg, true)) return true;
    if (!s_navigation || !IsDirection(action)) return false;
    GamepadNavigate(action - FRAME_GAMEPAD_ACTION_LEFT);
    return true;  // the pointer's alone, also where it leads nowhere
}

// The first update after the press just starts the count, because its time began before the press.
// With updates of 16 ms, the first repeat comes in the 25th counted one, at 400 ms; later ones
// come after REPEAT_MS.
void UpdateRepeat(u32 elapsedMs) {
    if (!s_repeat.button || !std::exchange(s_repeat.isCounting, true)) return;
    if (s_repeat.leftMs > elapsedMs) {
        s_repeat.leftMs -= elapsedMs;
        return;
    }
    s_repeat.leftMs = REPEAT_MS;
    TakeAction(s_repeat.pad, ACTION_MAPPING[s_repeat.button]);
}

u32 ModifierOfKey(u32 key) {
    for (u32 level = 1; level < OS_GAMEPAD_MODIFIER_COUNT; ++level) {
        // Key 0 means that a level has no key, so an unbound button must not match it.
        if (key && s_modifierKeys[level] == key) return level;
    }
    return FRAME_GAMEPAD_MODIFIER_NONE;
}

// A button that is a modifier without any modifier held stays one on the other levels. Otherwise
// pressing it while a level is in force would give the key of that level, and it couldn't switch
// the level off.
FrameGamepadButtonKeys GamepadButtonToKey(u32 button) {
    const FrameGamepadButtonKeys& plain = s_workingButtons[FRAME_GAMEPAD_MODIFIER_NONE][button];
    return ModifierOfKey(plain.key) ? plain : s_workingButtons[Modifier()][button];
}

void PressKey(u32 button, u32 key) {
    s_keyStates[button] = key;
    if (key) KeyOnDownEvent({key, 0, 0});
}

void ReleaseKey(u32 key) {
    if (key) KeyOnUpEvent({key, 0, 0});
}

// Any event makes this pad the active one, but the pointer comes back only once the mouse has
// rested for longer than MOUSE_REST_MS. Until then the gamepad is active beside the mouse.
void NoteInput(u32 pad) {
    s_lastInput = s_now;
    FrameSetGamepadMode(true, static_cast<i32>(pad));
    if (MouseMsSinceActivity() <= MOUSE_REST_MS) return;
    MouseHideCursor();
    s_used = true;
    GamepadModeUpdate();
}

// True if the press belongs to the pointer, also when the pointer is already pressed. Presses at
// 1000, 1300 and 1600 ms give a click, a double click and again a click, because a double click
// disarms the next press. Moving the pointer disarms it too.
bool PressPointer() {
    if (!s_navigation) return false;
    if (s_pointerButtons) return true;
    const bool twice = s_doubleArmed && s_now - s_lastAccept < DOUBLE_PRESS_MS;
    s_doubleArmed = !twice;
    s_lastAccept = s_now;
    s_pointerButtons = 1;
    MousePointerButtonDown(PointFraction(), s_pointerButtons, twice ? EVENT_MOUSE_DOUBLE_CLICK : 0);
    return true;
}

// ---- Modifiers ----

template <class Change>
void ChangeModifiers(Change change) {
    const u32 before = Modifier();
    change();
    const u32 after = Modifier();
    if (before == after) return;
    const FrameMsgGamepadModifier off{before, 0}, on{after, 1};
    FrameBroadcast(FRAME_MSG_GAMEPAD_MODIFIER, &off);
    FrameBroadcast(FRAME_MSG_GAMEPAD_MODIFIER, &on);
}

void RemoveModifier(u32 level) {
    // Backwards, so that a deletion doesn't shift entries that are still to be looked at.
    for (u32 index = s_modifiers.Count(); index--;) {
        if (s_modifiers[index] == level) s_modifiers.DeleteOrdered(index);
    }
}

}  // namespace

// ---- Events ----

void GamepadOnConnectEvent(const EventPad& event) {
    if (!s_supported) return;
    const FrameMsgGamepadPad msg{event.pad};
    FrameBroadcast(FRAME_MSG_GAMEPAD_CONNECTED, &msg);
}

void GamepadOnDisconnectEvent(const EventPad& event) {
    if (!s_supported) return;
    if (s_activePad == static_cast<i32>(event.pad)) {
        FrameSetGamepadMode(false, -1);
        // A pad that is gone can't report its sticks at rest. This has to follow the change of
        // mode, which copies the pushed axes into the stale ones.
        s_pushedAxes = s_staleAxes = 0;
    }
    const FrameMsgGamepadPad msg{event.pad};
    FrameBroadcast(FRAME_MSG_GAMEPAD_DISCONNECTED, &msg);
}

void GamepadOnStickEvent(const EventPadAxis& event) {
    if (!s_supported || event.axis >= GAMEPAD_AXIS_COUNT) return;
    // Comes before the axis is marked as pushed: a push from rest that starts the navigation isn't
    // stale and steers the pointer at once.
    NoteInput(event.pad);
    const u32 axisBit = 1u << event.axis;
    if (event.x || event.y) {
        s_pushedAxes |= axisBit;
        if (s_staleAxes & axisBit) return;
    } else {
        s_pushedAxes &= ~axisBit;
        s_staleAxes &= ~axisBit;
    }
    // While the pointer is live, axis 0 moves it, axis 1 scrolls and any other is dropped.
    // Otherwise the stick's action on the current level goes to the stick roots.
    if (s_navigation) {
        if (event.axis == 0) s_pointerStick = {event.x, event.y};
        if (event.axis == 1) s_scrollStick = {event.x, event.y};
        return;
    }
    const u32 action = s_axisActions[Modifier()][event.axis];
    if (!action) return;
    const FrameMsgGamepadStick msg{event.pad, action, event.x, event.y};
    OfferToRoots(FRAME_GAMEPAD_STICK_ROOT, FRAME_MSG_GAMEPAD_STICK, &msg);
}

// The first taker ends the press. A button with a tap or hold key presses nothing yet: its release
// or GamepadUpdate decides which key it is.
void GamepadOnButtonDownEvent(const EventPadButton& event) {
    const u32 button = event.button;
    if (!s_supported || button >= GAMEPAD_BUTTON_COUNT) return;
    NoteInput(event.pad);
    if (button == ACCEPT_BUTTON && PressPointer()) return;
    if (TakeAction(event.pad, ACTION_MAPPING[button])) {
        s_keyStates[button] = KEY_STATE_CONSUMED;
        if (s_navigation && IsDirection(ACTION_MAPPING[button]))
            s_repeat = {.button = button, .pad = event.pad, .leftMs = REPEAT_FIRST_MS};
        return;
    }
    const FrameMsgGamepadButton msg{event.pad, button};
    if (OfferToRoots(FRAME_GAMEPAD_BUTTON_ROOT, FRAME_MSG_GAMEPAD_BUTTON_DOWN, &msg)) return;
    const FrameGamepadButtonKeys keys = GamepadButtonToKey(button);
    if (keys.tapKey || keys.holdKey)
        s_holds.Add({button, keys.tapKey, keys.holdKey, 0, false});
    else
        PressKey(button, keys.key);
}

void GamepadOnButtonUpEvent(const EventPadButton& event) {
    const u32 button = event.button;
    if (!s_supported || button >= GAMEPAD_BUTTON_COUNT) return;
    NoteInput(event.pad);
    if (button == ACCEPT_BUTTON && s_pointerButtons) {
        s_pointerButtons = 0;
        MousePointerButtonUp(PointFraction(), 0);
        // Moves noted while the button was down are passed on in the next update, now to whatever
        // lies below.
        s_moved |= s_movedWhileHeld;
        s_movedWhileHeld = false;
        return;
    }
    if (s_repeat.button == button) s_repeat = {};
    const u32 key = s_keyStates[button];
    s_keyStates[button] = KEY_STATE_NONE;
    if (key == KEY_STATE_CONSUMED) return;
    const FrameMsgGamepadButton msg{event.pad, button};
    OfferToRoots(FRAME_GAMEPAD_BUTTON_ROOT, FRAME_MSG_GAMEPAD_BUTTON_UP, &msg);
    // A record still here means that the button was let go before HOLD_MS, so the tap key goes
    // down and up at once. Once the hold key has been pressed the record is gone, and that key is
    // released below.
    for (u32 index = 0; index < s_holds.Count(); ++index) {
        if (s_holds[index].button != button) continue;
        const u32 tapKey = s_holds[index].tapKey;
        s_holds.DeleteOrdered(index);
        if (tapKey) KeyOnDownEvent({tapKey, 0, 0});
        ReleaseKey(tapKey);
        return;
    }
    ReleaseKey(key);
}

// Held buttons come first, since their keys may change the mode. The mode is settled before a root
// is entered and the pointer moves, as both depend on s_navigation.
void GamepadUpdate(u32 nowMs, u32 elapsedMs) {
    s_now = nowMs;
    if (!s_supported) return;
    for (u32 index = 0; index < s_holds.Count();) {
        HoldRecord& hold = s_holds[index];
        // The first update just starts the count. With updates of 16 ms the hold key is pressed
        // after 16 more, at 256 ms.
        if (std::exchange(hold.isCounting, true)) hold.elapsedMs += elapsedMs;
        if (hold.elapsedMs < HOLD_MS) {
            ++index;
            continue;
        }
        // Copied and deleted before the key is pressed, as the reference ends with the deletion.
        // The next record moves into this index, so the index stays.
        const HoldRecord due = hold;
        s_holds.DeleteOrdered(index);
        PressKey(due.button, due.holdKey);
    }
    UpdateRepeat(elapsedMs);
    GamepadModeUpdate();
    GamepadEnterRoot();
    GamepadUpdatePointer(elapsedMs);
}

void GamepadShutdown() {
    s_holds.Clear();
    s_pendingRoots.Clear();
}

// True keeps the key from going further, also for repeats. When keys toggle, a press replaces the
// level in force, or clears it if it is the same. When they are held, the new level goes on top:
// with 1 held, pressing 2 puts 2 in force and letting it go brings back 1.
bool GamepadKeyDownHook(const EventKey& event) {
    const u32 modifierIndex = ModifierOfKey(event.key);
    if (modifierIndex == FRAME_GAMEPAD_MODIFIER_NONE) return false;
    if (event.repeat) return true;
    ChangeModifiers([=] {
        const bool active = Modifier() == modifierIndex;
        if (s_toggleModifiers) s_modifiers.Truncate(0);
        if (!active) {
            RemoveModifier(modifierIndex);
            s_modifiers.Add(modifierIndex);
        }
    });
    return true;
}

bool GamepadKeyUpHook(const EventKey& event) {
    const u32 modifierIndex = ModifierOfKey(event.key);
    if (modifierIndex == FRAME_GAMEPAD_MODIFIER_NONE) return false;
    // With toggling the release changes nothing, but it is swallowed like the press.
    if (!s_toggleModifiers) ChangeModifiers([=] { RemoveModifier(modifierIndex); });
    return true;
}

u32 GamepadMsSinceInput() {
    return s_pointerButtons ? 0 : s_now - s_lastInput;  // also who holds the button down uses it
}

// The mouse takes the pointer. It is given back in NoteInput, by a gamepad event after the mouse
// has rested.
void GamepadLeaveNavigation() {
    s_used = false;
    GamepadModeUpdate();
}

f32 GamepadGetPointerRadius() {
    return s_radius;
}

// ---- The life of frames ----

void GamepadOnFrameCreated(Frame* frame) {
    if (!(frame->m_styles & FRAME_STYLE_MODAL)) return;
    // Stored before the focus is cleared, so that GamepadOnFrameDestroy can give it back.
    s_modalStack.Add({frame, IdOf(s_focus)});
    GamepadSetFocus(nullptr);
}

void GamepadOnStateChange(Frame* frame, u32 state, u32 changed) {
    // Dialogs that shut out the rest and menus have the pointer by themselves, from the update after they are seen.
    constexpr u32 SEEN = FRAME_STATE_LAID_OUT | FRAME_STATE_INVISIBLE;
    // Holds for the change that makes the frame both laid out and visible, in whichever order the
    // two come.
    const bool appears = changed & SEEN && (state & SEEN) == FRAME_STATE_LAID_OUT;
    if (appears && s_supported && frame->m_styles & (FRAME_STYLE_MODAL | FRAME_STYLE_EPHEMERAL) && !IsRoot(frame)) {
        s_roots.Add(frame);
        s_pendingRoots.Add(frame->m_id);
    }
    if (!s_navigation) return;
    // What lies under a resting pointer may have changed.
    if (FrameVisibilityChanged(state, changed)) NoteMove();
    if (!(state & changed & FRAME_STATE_LAID_OUT)) return;
    // A snap that waits goes first. Without one, the pointer follows the focus when that is laid
    // out again.
    if (s_pendingSnap ? s_pendingSnap == frame->m_id : s_focus == frame) GamepadSnapTo(frame);
}

// Takes the frame out of whatever refers to it, and then finds a new place for focus and pointer.
// The mode is settled last, since the frame may have been the last root or the picture of the
// pointer.
void GamepadOnFrameDestroy(Frame* frame) {
    const FrameId id = frame->m_id;
    if (s_pendingSnap == id) s_pendingSnap = 0;
    if (s_flick.startFrame == id) s_flick.startFrame = 0;
    if (s_pointerFrame.id == id) s_pointerFrame = {};
    for (GamepadModal& modal : s_modalStack) {
        if (modal.savedFocus == id) modal.savedFocus = 0;
    }
    if (s_focus == frame) GamepadSetFocus(nullptr);
    for (u32 index = s_modalStack.Count(); index--;) {
        if (s_modalStack[index].frame != frame) continue;
        const FrameId savedFocus = s_modalStack[index].savedFocus;
        s_modalStack.DeleteOrdered(index);
        // If the deleted entry was the top one, its focus comes back now. Otherwise the index now
        // names the entry above, which inherits the saved focus if its own is gone, for instance
        // because it lay in the frame being destroyed.
        if (index == s_modalStack.Count())
            GamepadSetFocus(FrameFind(savedFocus));
        else if (!FrameFind(s_modalStack[index].savedFocus))
            s_modalStack[index].savedFocus = savedFocus;  // given back when the one above is gone too
        break;
    }
    const auto root = std::find(s_roots.begin(), s_roots.end(), frame);
    if (root != s_roots.end()) {
        // Removed before a new place is chosen, so that the search can't pick this frame.
        s_roots.DeleteOrdered(static_cast<u32>(root - s_roots.begin()));
        // From a menu the pointer goes back to the button that has opened it, unless it presses something else.
        Frame* parent = frame->m_parent;
        if (frame->m_styles & FRAME_STYLE_EPHEMERAL && !s_pointerButtons &&
            parent->m_gamepadFlags & FRAME_GAMEPAD_SNAP && FrameIsVisibleChain(parent))
            GamepadSnapTo(parent);
        else if (FrameRectContains(frame->m_outerRect, s_point))
            GoOnInAnotherRoot();
    }
    GamepadModeUpdate();
}

// ---- Public ----

void FrameGamepadSupportEnable() {
    s_supported = true;
}

// A frame that is already a root isn't entered again. If the navigation can't start yet, the root
// waits in s_pendingRoots.
void FrameGamepadEnable(FrameId frameId) {
    Frame* frame = FrameFromId(frameId);
    if (!s_supported || IsRoot(frame)) return;
    s_roots.Add(frame);
    s_pendingRoots.Add(frameId);
    GamepadModeUpdate();
    GamepadEnterRoot();
}

void GamepadRemoveRoot(FrameId frameId) {
    const Frame* frame = FrameFromId(frameId);
    if (!s_supported) return;
    for (u32 index = s_roots.Count(); index--;) {
        if (FrameRelationIsDescendant(frame, s_roots[index])) s_roots.DeleteOrdered(index);
    }
    GamepadModeUpdate();
}

// The frame may lie anywhere inside a root: the nearest root around it is the one that is entered.
void FrameGamepadBringToFront(FrameId frameId) {
    Frame* frame = FrameFromId(frameId);
    while (frame && !IsRoot(frame))
        frame = frame->m_parent;
    if (!s_supported || !frame) return;
    std::rotate(std::find(s_roots.begin(), s_roots.end(), frame), s_roots.end() - 1, s_roots.end());
    s_pendingRoots.Add(frame->m_id);
    GamepadEnterRoot();
}

void FrameSetGamepadFlags(FrameId frameId, u32 set, u32 clear) {
    Frame* frame = FrameFromId(frameId);
    if (s_supported) frame->m_gamepadFlags = (frame->m_gamepadFlags | set) & ~clear;
}

void GamepadSetFrameBindings(FrameId frameId, std::span<const FrameGamepadKey> bindings) {
    Frame* frame = FrameFromId(frameId);
    if (!s_supported) return;
    for (const FrameGamepadKey& binding : bindings)
        ASSERT(binding.button < GAMEPAD_BUTTON_COUNT);
    const bool applied = s_focus == frame;
    // GamepadSetFocus ignores a frame that is already the focus, so it is taken away and given
    // back to rebuild the working table. The broadcast may destroy the frame or set another focus,
    // which is why both are checked before going on.
    if (applied) GamepadSetFocus(nullptr);
    if (!FrameFind(frameId)) return;
    frame->m_gamepadBindings.Assign(bindings);
    if (applied && !s_focus) GamepadSetFocus(frame);
}

void GamepadSetMargin(FrameId frameId, f32 margin) {
    Frame* frame = FrameFromId(frameId);
    if (s_supported) frame->m_gamepadMargin = margin;
}

bool FrameIsGamepadActive() {
    return s_active;
}

i32 FrameGamepadGetActivePad() {
    return s_activePad;
}

// Inactive goes with pad -1, whatever was passed. A change of pad alone is announced too, but
// leaves the tip in place. Frames are told after the pointer has been switched, so they find the
// new state.
void FrameSetGamepadMode(bool active, i32 pad) {
    if (!s_supported) return;
    if (!active) pad = -1;
    if (active == s_active && pad == s_activePad) return;
    if (active != s_active) FrameTipSetActive(nullptr);
    s_active = active;
    s_activePad = pad;
    GamepadModeUpdate();
    const FrameMsgGamepadMode msg{s_activePad, s_active};
    FrameBroadcast(FRAME_MSG_GAMEPAD_MODE, &msg);
}

void FrameGamepadSetBindings(u32 modifier, std::span<const FrameGamepadButtonKeys, GAMEPAD_BUTTON_COUNT> buttons,
                             std::span<const u32, GAMEPAD_AXIS_COUNT> actions) {
    ASSERT(modifier < OS_GAMEPAD_MODIFIER_COUNT);
    if (!s_supported) return;
    std::copy(buttons.begin(), buttons.end(), s_buttons[modifier]);
    std::copy(actions.begin(), actions.end(), s_axisActions[modifier]);
    // Puts the keys of the focus back on top of the new table.
    ApplyBindings();
}

// Finds one place after another: start with a zeroed binding and pass the last result back in for
// the next. Slots 0, 1 and 2 are the key, the tap key and the hold key. When nothing more is
// found, the binding passed in stays as it was.
bool FrameGamepadFindBinding(u32 key, FrameGamepadBinding* bindingDesc) {
    ASSERT(bindingDesc);
    FrameGamepadBinding place = *bindingDesc;
    if (place.key) ++place.slot;  // go on behind the one found last
    for (; place.modifier < OS_GAMEPAD_MODIFIER_COUNT; ++place.modifier, place.button = 0) {
        for (; place.button < GAMEPAD_BUTTON_COUNT; ++place.button, place.slot = 0) {
            const FrameGamepadButtonKeys& entry = s_workingButtons[place.modifier][place.button];
            const u32 keys[] = {entry.key, entry.tapKey, entry.holdKey};
            for (; place.slot < arrsize(keys); ++place.slot) {
                if (!key || keys[place.slot] != key) continue;
                place.key = key;
                *bindingDesc = place;
                return true;
            }
        }
    }
    return false;
}

void FrameGamepadSetModifierKeys(std::span<const u32, OS_GAMEPAD_MODIFIER_COUNT> keys) {
    if (s_supported) std::copy(keys.begin(), keys.end(), s_modifierKeys);
}

u32 FrameGamepadGetModifierKey(u32 modifier) {
    ASSERT(modifier != FRAME_GAMEPAD_MODIFIER_NONE && modifier < OS_GAMEPAD_MODIFIER_COUNT);
    return s_modifierKeys[modifier];
}

bool FrameGamepadIsModifierActive(u32 modifier) {
    ASSERT(modifier < OS_GAMEPAD_MODIFIER_COUNT);
    // The level without modifiers counts as active even while another one is in force.
    return modifier == FRAME_GAMEPAD_MODIFIER_NONE || modifier == Modifier();
}

void FrameSetGamepadModifierMode(bool toggle) {
    if (!s_supported) return;
    s_toggleModifiers = toggle;
    // Levels that were toggled on have no key held down, so no release would ever end them.
    if (!toggle) ChangeModifiers([] { s_modifiers.Truncate(0); });
}

// Without a file the picture goes and with it the navigation, as GamepadModeUpdate needs a valid
// pointer frame. A new one starts hidden at the current point.
void GamepadSetPointerImage(const char16_t* file, Size2f size, Coord2f hotSpot, f32 overlaySize) {
    if (!s_supported) return;
    FrameDestroy(s_pointerFrame.id);
    s_pointerFrame = {};
    if (file) {
        ASSERT(overlaySize > 0);
        const GamepadPointerCreate create{file, overlaySize};
        s_pointerFrame.id = FrameCreate(FRAME_ROOT, FRAME_STYLE_OVERLAY | FRAME_STYLE_HIDDEN, FRAME_CHILD_POINTER,
                                        GamepadPointerProc, &create);
        s_pointerFrame.hotSpot = hotSpot;
        s_pointerFrame.size = size;
        s_radius = std::min(size.width, size.height) / 2;
        // Without mouse flags the picture doesn't come between the pointer and the frames below
        // it.
        FrameSetMouseFlags(s_pointerFrame.id, 0, FRAME_ALL_FLAGS);
        FrameSetLayer(s_pointerFrame.id, 0x7FFFFFFF);
        FrameSetRect(s_pointerFrame.id, s_point + hotSpot, size);
    }
    GamepadModeUpdate();
}

void GamepadSetSpeed(f32 speed, f32 acceleration) {
    if (!s_supported) return;
    s_speedScale = std::max(speed, 0.0f);
    s_acceleration = std::max(acceleration, 0.0f);
}

void GamepadSetFlickParams(f32 threshold, f32 seconds, f32 maxSnapArea) {
    if (!s_supported) return;
    s_flickThreshold = std::max(threshold, 0.0f);
    s_flickSeconds = std::max(seconds, 0.0f);
    s_maxSnapArea = maxSnapArea;
}

void FrameGamepadSetDeadZones(f32 x, f32 y) {
    if (s_supported) s_deadZones = {x, y};
}

void GamepadMovePointer(Coord2f point) {
    // Ignored while the mouse drives, so s_point stays where the virtual pointer was left.
    if (s_navigation) SnapPointer(point);
}

void FrameGamepadToggleOverride() {
    if (!s_supported) return;
    s_override = !s_override;
    GamepadModeUpdate();
}
