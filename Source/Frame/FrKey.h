#pragma once
#include "Event/EventInput.h"
#include "Frame/FrApi.h"

// The keyboard focus, keys that frames registered, modal frames, and the events of input methods.

struct Frame;

struct FrameKeyPart {};

void KeyOnDownEvent(const EventKey& event);
void KeyOnUpEvent(const EventKey& event);
void KeyOnCharEvent(const EventKey& event);
void KeyOnImeChar(const EventKey& event);
void KeyOnImeState(const EventImeState& event);
void KeyOnImeLanguage(const EventImeSelection& event);
void KeyOnImeComposition(const EventImeComposition* event);
void KeyOnImeReading(const EventImeReading* event);
void KeyOnImeReadingClose();
void KeyOnImeCandidateChange(const EventImeCandidates* event);
void KeyOnImeCandidateClose();
void KeyOnImeCandidateOpen(const EventImeCandidates* event);

bool KeyLiesInModal(const Frame* frame);  // the topmost one that can be seen; also true without any
Frame* KeyGetFocus();
void KeySetFocus(Frame* frame);  // or null

void KeyOnFrameCreated(Frame* frame);
void KeyOnStateChange(Frame* frame, u32 state, u32 changed);
void KeyOnFrameDestroy(Frame* frame);
