#include "Frame/FrKey.h"

#include <numeric>
#include <utility>

#include "Base/Key.h"
#include "Event/Event.h"
#include "Frame/FrInternal.h"
#include "Frame/FrKeyPress.h"

static_assert(FRAME_KEY_ALWAYS < FRAME_KEY_NOT_ESCAPE);

namespace {

constexpr u32 GAMEPAD_REST_MS = 2000;  // keys end the gamepad's mode when it rested that long
constexpr u32 NO_KEY = 0xFFFFFFFF;     // of what waits for characters

struct KeyRecord {
    u32 key;
    u32 flags;  // FRAME_KEY_
    Frame* frame;
};

struct KeyPress {
    u32 key;
    u32 deliveredKey;
    Frame* frame;  // that got the press; null when nobody did
};

struct KeyModal {
    Frame* frame;
    FrameId savedFocus;  // given back when the frame is gone
};

TArray<KeyRecord> s_registrations;  // the oldest first
TArray<KeyRecord> s_charRegistrations;
TArray<KeyPress> s_pressed;
Frame* s_focus;
TArray<KeyModal> s_modalStack;
u32 s_imeLanguage;
u32 s_pressedKey = NO_KEY;  // whose press a frame is handling
bool s_isKeyLeft;           // by that frame
u32 s_typingMs, s_typedMs;  // when the player began to type, and when he last has
FrameId s_typedId;          // into this one
bool s_isEnterLost;         // that was Enter, and has reached nobody

struct KeyRemap {
    u32 table[KEYS];  // by key: what it is delivered as besides itself
    KeyRemap() { std::iota(std::begin(table), std::end(table), 0u); }
};
KeyRemap s_remap;

bool IsActive(const Frame* frame) {
    return FrameIsVisibleChain(frame) && FrameIsEnabledChain(frame);
}

// The focus is never silenced: it can only have been put there afterwards.
bool IsShutOut(const Frame* frame, u32 flags) {
    return frame != s_focus && !(flags & FRAME_KEY_ALWAYS) && !KeyLiesInModal(frame);
}

bool OnlyOneHas(u32 flagsA, u32 flagsB, u32 flag) {
    return (flagsA ^ flagsB) & flag;
}

// Whether the candidate takes the key from the best frame so far.
bool KeyPrefer(const Frame* best, u32 bestFlags, const Frame* candidate, u32 candidateFlags, u32 key) {
    if (!candidate || !IsActive(candidate) || IsShutOut(candidate, candidateFlags)) return false;
    if (!best || !IsActive(best) || IsShutOut(best, bestFlags)) return true;
    const bool functionKey = key >= KEY_F1 && key <= KEY_F12;
    if (functionKey && OnlyOneHas(bestFlags, candidateFlags, FRAME_KEY_REGISTERED))
        return candidateFlags & FRAME_KEY_REGISTERED;
    if (OnlyOneHas(bestFlags, candidateFlags, FRAME_KEY_PRIORITY)) {
        const bool isOrderAsked = (bestFlags | candidateFlags) & FRAME_KEY_ON_TOP;
        if (!isOrderAsked) return candidateFlags & FRAME_KEY_PRIORITY;
        return FrameGetDrawOrder(candidate) > FrameGetDrawOrder(best);
    }
    if (best == s_focus) return false;
    if (candidate == s_focus) return true;
    if (OnlyOneHas(bestFlags, candidateFlags, FRAME_KEY_ANY_MODIFIERS)) return bestFlags & FRAME_KEY_ANY_MODIFIERS;
    return FrameGetDrawOrder(candidate) > FrameGetDrawOrder(best);
}

bool ModifiersMatch(const KeyRecord& record, u32 modifiers) {
    if (record.flags & (FRAME_KEY_ANY_MODIFIERS | FRAME_KEY_SIGN)) return true;
    u32 required = 0;
    if (record.flags & FRAME_KEY_ALT || record.key == KEY_ALT) required |= EVENT_MODIFIER_ALT;
    if (record.flags & FRAME_KEY_CTRL || record.key == KEY_CTRL) required |= EVENT_MODIFIER_CTRL;
    if (record.flags & FRAME_KEY_SHIFT || record.key == KEY_SHIFT) required |= EVENT_MODIFIER_SHIFT;
    return modifiers == required;
}

const KeyRecord* KeyFindRegistration(u32 key, u32 modifiers, u32 pressedKey, u32 sign = 0) {
    const KeyRecord* best = nullptr;
    for (const KeyRecord& record : s_registrations) {
        if (record.key != (record.flags & FRAME_KEY_SIGN ? sign : key) || !ModifiersMatch(record, modifiers)) continue;
        if (record.flags & FRAME_KEY_NOT_ESCAPE && pressedKey == KEY_ESCAPE) continue;
        if (KeyPrefer(best ? best->frame : nullptr, best ? best->flags : 0, record.frame, record.flags, pressedKey))
            best = &record;
    }
    return best;
}

KeyPress* FindPress(u32 key) {
    for (KeyPress& press : s_pressed) {
        if (press.key == key) return &press;
    }
    return nullptr;
}

bool HoldsKey(const Frame* frame) {
    for (const KeyPress& press : s_pressed) {
        if (press.frame == frame) return true;
    }
    return false;
}

struct KeyTarget {
    Frame* frame;
    u32 flags;
    u32 deliveredKey;
};

KeyTarget FindTarget(const EventKey& event, Frame* focus) {
    KeyTarget target{nullptr, 0, event.key};
    const auto offer = [&](const KeyTarget& candidate) {
        if (KeyPrefer(target.frame, target.flags, candidate.frame, candidate.flags, event.key)) target = candidate;
    };
    const u32 command = event.key < KEYS ? s_remap.table[event.key] : event.key;
    const KeyRecord* const mapped =
        command != event.key ? KeyFindRegistration(command, event.modifiers, event.key) : nullptr;
    const KeyRecord* own = KeyFindRegistration(event.key, event.modifiers, event.key, event.sign);
    const bool isPlain = !event.modifiers && !FindPress(KEY_ALT_GR);
    if (isPlain && own && own->flags & FRAME_KEY_SIGN && mapped && mapped->frame != own->frame)
        own = KeyFindRegistration(event.key, event.modifiers, event.key);
    // A gamepad sends commands. They are for whoever has registered them, and mean nothing to a control with the focus.
    if (event.key < KEYS || !own) offer({focus, 0, event.key});
    if (own) offer({own->frame, own->flags, own->key});
    if (mapped) offer({mapped->frame, mapped->flags, command});
    return target;
}

// Whether the frame has left the key to others.
bool Deliver(const EventKey& event, const KeyTarget& target) {
    if (!target.frame || (event.repeat && target.frame != s_focus && !(target.flags & FRAME_KEY_REPEAT))) return false;
    if (KeyPress* const press = event.repeat ? nullptr : FindPress(event.key))
        *press = {event.key, target.deliveredKey, target.frame};
    const FrameMsgKey msg{target.deliveredKey, event.repeat, event.modifiers};
    const u32 outerKey = std::exchange(s_pressedKey, event.key);
    const bool wasOuterLeft = std::exchange(s_isKeyLeft, false);
    FrameSend(target.frame, FRAME_MSG_KEY_DOWN, &msg);
    s_pressedKey = outerKey;
    return std::exchange(s_isKeyLeft, wasOuterLeft);
}

// Whoever types or clicks on doesn't mean the button of a window that has come up meanwhile. Escape is never wrong.
bool IsMeant(const EventKey& event, const Frame* frame) {
    constexpr u32 PAUSE_MS = 1000, NEXT_TRY_MS = 450;
    const u32 now = MouseGetTime();
    const bool isEnter = event.key == KEY_ENTER || event.key == KEY_KEYPAD_ENTER;
    const bool goesOn = now - s_typedMs <= (isEnter && s_isEnterLost ? NEXT_TRY_MS : PAUSE_MS);
    const u32 typingMs = goesOn ? s_typingMs : now;
    if (event.key != KEY_ESCAPE && frame && frame->m_changedMs && frame->m_parent) {
        const Frame* const typed = FrameFind(goesOn ? s_typedId : 0);
        const bool isNew =
            now - *frame->m_changedMs < now - typingMs + MOUSE_REACTION_MS || MouseGoesOnSince(*frame->m_changedMs);
        if (isNew && !(typed && FrameRelationIsDescendant(frame->m_parent, typed))) {
            s_typingMs = typingMs;  // until there is a pause
            s_typedMs = now;
            s_isEnterLost = isEnter && !s_focus;  // it neither attacks nor ends a line, and may soon try again
            return false;
        }
    }
    if (!event.repeat) {
        s_typingMs = typingMs;
        s_typedMs = now;
        s_isEnterLost = false;
        s_typedId = frame ? frame->m_id : 0;
    }
    return true;
}

void LeaveGamepadMode() {
    if (GamepadMsSinceInput() >= GAMEPAD_REST_MS) FrameSetGamepadMode(false, -1);
}

void KeyReleaseFrame(Frame* frame) {
    const FrameId id = frame->m_id;
    const bool live = FrameFind(id);
    for (u32 index = 0; index < s_pressed.Count();) {
        if (s_pressed[index].frame != frame) {
            ++index;
            continue;
        }
        const FrameMsgKey msg{s_pressed[index].deliveredKey, 0, 0};
        s_pressed[index].frame = nullptr;  // the release reaches nobody
        FrameSend(frame, FRAME_MSG_KEY_UP, &msg);
        if (live && !FrameFind(id)) return;
        index = 0;
    }
}

template <class Drop>
void DropRecords(TArray<KeyRecord>& records, Drop drop) {
    for (u32 index = records.Count(); index--;) {
        if (drop(records[index])) records.DeleteOrdered(index);
    }
}

void SendToFocus(u32 msgId, FrameParam msg = {}) {
    if (s_focus && IsActive(s_focus)) FrameSend(s_focus, msgId, msg);
}

FrameMsgImeCandidates Candidates(const EventImeCandidates& event) {
    return {event.vertical,    event.count,       event.firstLabel,
            event.selection,   event.pageStart,   event.pageSize,
            event.stringCount, event.stringBytes, reinterpret_cast<const char16_t*>(&event + 1)};
}

}  // namespace

// ---- Keys ----

void KeyOnDownEvent(const EventKey& event) {
    if (MouseCancelKey(event.key) || GamepadKeyDownHook(event)) return;
    LeaveGamepadMode();
    if (!event.repeat) {
        if (FindPress(event.key)) return;
        s_pressed.Add({event.key, event.key, nullptr});
    }
    Frame* const focus = s_focus;
    const KeyTarget target = FindTarget(event, focus);
    if (!IsMeant(event, target.frame)) return;
    if (!Deliver(event, target) || target.frame != focus) return;
    if (const KeyTarget next = FindTarget(event, nullptr); next.frame != focus) Deliver(event, next);
}

void KeyOnUpEvent(const EventKey& event) {
    if (GamepadKeyUpHook(event)) return;
    LeaveGamepadMode();
    const KeyPress* found = FindPress(event.key);
    if (!found) return;
    const KeyPress press = *found;
    s_pressed.DeleteOrdered(static_cast<u32>(found - s_pressed.Data()));
    const FrameMsgKey msg{press.deliveredKey, event.repeat, event.modifiers};
    if (press.frame) FrameSend(press.frame, FRAME_MSG_KEY_UP, &msg);
}

void KeyOnCharEvent(const EventKey& event) {
    const FrameMsgKey msg{event.key & 0xFFFF, event.repeat, event.modifiers};
    const KeyRecord* best = nullptr;
    for (const KeyRecord& record : s_charRegistrations) {
        if (KeyPrefer(best ? best->frame : nullptr, best ? best->flags : 0, record.frame, record.flags, NO_KEY))
            best = &record;
    }
    if (best) {
        if (!event.repeat || best->flags & FRAME_KEY_REPEAT) FrameSend(best->frame, FRAME_MSG_CHAR, &msg);
        return;
    }
    // A key that was pressed in another frame types nothing here.
    if (s_focus && HoldsKey(s_focus)) SendToFocus(FRAME_MSG_CHAR, &msg);
}

// ---- Input methods ----

void KeyOnImeChar(const EventKey& event) {
    const FrameMsgKey msg{event.key & 0xFFFF, event.repeat, event.modifiers};
    SendToFocus(FRAME_MSG_CHAR, &msg);
}

void KeyOnImeState(const EventImeState& event) {
    const FrameMsgImeStateChanged change{s_imeLanguage, event.language};
    s_imeLanguage = event.language;
    const FrameMsgImeState msg{event.state, event.language};
    SendToFocus(FRAME_MSG_IME_STATE, &msg);
    if (change.oldLanguage != change.newLanguage) FrameBroadcast(FRAME_MSG_IME_STATE_CHANGED, &change);
}

void KeyOnImeLanguage(const EventImeSelection& event) {
    const FrameMsgImeSelection msg{event.caret, event.start, event.end};
    SendToFocus(FRAME_MSG_IME_LANGUAGE, &msg);
}

void KeyOnImeComposition(const EventImeComposition* event) {
    const auto* text = reinterpret_cast<const char16_t*>(event + 1);
    const u32 chars = event->textBytes / sizeof(char16_t);
    TArray<FrameImeRun> runs;  // behind a text of any length they may lie at an odd place
    if (event->runCount) std::memcpy(runs.Append(event->runCount), text + chars, event->runCount * sizeof(FrameImeRun));
    const FrameMsgImeComposition msg{event->start, event->end, event->caret, event->composing, event->interimChar,
                                     text,         chars,      runs.Data(),  runs.Count()};
    SendToFocus(FRAME_MSG_IME_COMPOSITION, &msg);
}

void KeyOnImeReading(const EventImeReading* event) {
    if (!event->count) {
        KeyOnImeReadingClose();
        return;
    }
    const FrameMsgImeReading msg{event->horizontal, event->count, event->errorIndex, event->stringBytes,
                                 reinterpret_cast<const char16_t*>(event + 1)};
    SendToFocus(FRAME_MSG_IME_READING, &msg);
}

void KeyOnImeReadingClose() {
    SendToFocus(FRAME_MSG_IME_READING_CLOSE);
}

void KeyOnImeCandidateChange(const EventImeCandidates* event) {
    const FrameMsgImeCandidates msg = Candidates(*event);
    SendToFocus(FRAME_MSG_IME_CANDIDATE_CHANGE, &msg);
}

void KeyOnImeCandidateClose() {
    SendToFocus(FRAME_MSG_IME_CANDIDATE_CLOSE);
}

void KeyOnImeCandidateOpen(const EventImeCandidates* event) {
    const FrameMsgImeCandidates msg = Candidates(*event);
    SendToFocus(FRAME_MSG_IME_CANDIDATE_OPEN, &msg);
}

// ---- Focus ----

bool KeyLiesInModal(const Frame* frame) {
    for (u32 index = s_modalStack.Count(); index--;) {
        const Frame* modal = s_modalStack[index].frame;
        if (FrameIsVisibleChain(modal)) return FrameRelationIsDescendant(modal, frame);
    }
    return true;
}

Frame* KeyGetFocus() {
    return s_focus;
}

void KeySetFocus(Frame* frame) {
    if (frame == s_focus || (frame && !FrameIsVisibleChain(frame))) return;
    const FrameId id = frame ? frame->m_id : 0;
    if (Frame* old = s_focus) {
        s_focus = nullptr;
        FrameSetState(old, 0, FRAME_STATE_FOCUS);
        FrameSend(old, FRAME_MSG_FOCUS, false);
        // Its handler may have given the focus away, or ended or hidden the frame.
        if (s_focus || !FrameFind(id) || !FrameIsVisibleChain(frame)) return;
    }
    if (!frame) return;
    s_focus = frame;
    FrameSetState(frame, FRAME_STATE_FOCUS, 0);
    FrameSend(frame, FRAME_MSG_FOCUS, true);
}

// ---- The life of frames ----

void KeyOnFrameCreated(Frame* frame) {
    if (!(frame->m_styles & FRAME_STYLE_MODAL)) return;
    s_modalStack.Add({frame, s_focus ? s_focus->m_id : 0});
    KeySetFocus(nullptr);
}

void KeyOnStateChange(Frame* frame, u32 state, u32 changed) {
    const FrameId id = frame->m_id;
    if (FrameVisibilityChanged(state, changed) && s_focus && !FrameIsVisibleChain(s_focus)) KeySetFocus(nullptr);
    if (state & changed & FRAME_STATE_DISABLED && FrameFind(id)) KeyReleaseFrame(frame);
}

void KeyOnFrameDestroy(Frame* frame) {
    const auto owned = [frame](const KeyRecord& record) { return record.frame == frame; };
    DropRecords(s_registrations, owned);
    DropRecords(s_charRegistrations, owned);
    KeyReleaseFrame(frame);
    if (s_typedId == frame->m_id) s_typedId = 0;  // the next frame may get its id
    for (KeyModal& modal : s_modalStack) {
        if (modal.savedFocus == frame->m_id) modal.savedFocus = 0;
    }
    FrameId nextFocus = 0;
    bool modal = false;
    for (u32 index = s_modalStack.Count(); index--;) {
        if (s_modalStack[index].frame != frame) continue;
        nextFocus = s_modalStack[index].savedFocus;
        s_modalStack.DeleteOrdered(index);
        modal = true;
        // Another modal frame is open above it: that one gives the focus back when it goes.
        if (index < s_modalStack.Count()) {
            if (!FrameFind(s_modalStack[index].savedFocus)) s_modalStack[index].savedFocus = nextFocus;
            modal = false;
        }
        break;
    }
    if (modal && (!s_focus || FrameRelationIsDescendant(frame, s_focus))) KeySetFocus(FrameFind(nextFocus));
    if (s_focus == frame) KeySetFocus(nullptr);
}

// ---- Public ----

FrameId FrameGetFocus() {
    return s_focus ? s_focus->m_id : 0;
}

void FrameSetFocus(FrameId frameId) {
    KeySetFocus(frameId ? FrameFromId(frameId) : nullptr);
}

void FrameRegisterKey(FrameId frameId, u32 key, u32 flags) {
    Frame* frame = FrameFromId(frameId);
    flags |= FRAME_KEY_REGISTERED;
    for (const KeyRecord& record : s_registrations) {
        const bool covers = record.flags == flags || record.flags & FRAME_KEY_ANY_MODIFIERS;
        if (record.frame == frame && record.key == key && covers) return;
    }
    if (flags & FRAME_KEY_ANY_MODIFIERS) {
        DropRecords(s_registrations,
                    [=](const KeyRecord& record) { return record.frame == frame && record.key == key; });
    }
    s_registrations.Add({key, flags, frame});
}

void FrameUnregisterKey(FrameId frameId, u32 key, u32 flags) {
    const Frame* frame = FrameFromId(frameId);
    DropRecords(s_registrations, [=](const KeyRecord& record) {
        return record.frame == frame && record.key == key && (record.flags & ~FRAME_KEY_REGISTERED) == flags;
    });
}

void FrameUnregisterKeys(FrameId frameId) {
    const Frame* frame = FrameFromId(frameId);
    DropRecords(s_registrations, [=](const KeyRecord& record) { return record.frame == frame; });
}

void FrameRegisterChar(FrameId frameId, u32 flags) {
    FrameReleaseKeys(frameId);
    s_charRegistrations.Add({NO_KEY, flags, FrameFromId(frameId)});
}

void FrameReleaseKeys(FrameId frameId) {
    const Frame* frame = FrameFromId(frameId);
    DropRecords(s_charRegistrations, [=](const KeyRecord& record) { return record.frame == frame; });
}

void FrameSetKeyRemap(std::span<const u32, KEYS> table) {
    std::copy(table.begin(), table.end(), s_remap.table);
    FrameBroadcast(FRAME_MSG_KEYMAP_CHANGED);
}

void FrameGetKeyRemap(std::span<u32, KEYS> table) {
    std::copy(std::begin(s_remap.table), std::end(s_remap.table), table.begin());
}

bool FrameEnumKeyRemap(u32 code, u32* enumIndex, u32* osKey) {
    ASSERT(enumIndex);
    ASSERT(osKey);
    while (*enumIndex < KEYS) {
        *osKey = (*enumIndex)++;
        if (s_remap.table[*osKey] == code) return true;
    }
    return false;
}

u32 FrameGetPressedKey() {
    return s_pressedKey;
}

void FrameLeaveKey() {
    s_isKeyLeft = true;
}

bool FrameIsKeyDown(u32 key) {
    return EvtOsIsKeyDown(key);
}

bool FrameIsKeyToggled(u32 key) {
    return EvtOsIsKeyToggled(key);
}
