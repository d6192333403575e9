#pragma once
#include "Base/List.h"
#include "Base/PriQ.h"

// What happens in the world happens at its moment. Triggers are records that fire once, when the clock of the agent
// views has reached their time; actions and effects of characters are kept in records beside them. All calls come from
// the game's thread.
//
//   CTrigger* trigger = TriggerAddCallback(TRIGGER_TYPE_GHOST_DESTROY_START, 2, ghost, OnTrigger);
//   ghost->m_triggers.Link(trigger);
//   ...
//   TriggerUpdate(seconds);  // calls OnTrigger(trigger) after two seconds, and frees the record
//
// The owner keeps a list of its triggers, and cancels them when it goes.

enum ETriggerType : u32 {  // characters have more
    TRIGGER_TYPE_GADGET_OPENED = 0,
    TRIGGER_TYPE_STANCE_END = 1,
    TRIGGER_TYPE_NOCK_ARROW = 2,
    TRIGGER_TYPE_SEQUENCE_END = 3,
    TRIGGER_TYPE_ATTACK_START = 4,
    TRIGGER_TYPE_SKILL_START = 5,
    TRIGGER_TYPE_HIT = 6,
    TRIGGER_TYPE_RECOVERY = 7,
    TRIGGER_TYPE_STRIKE = 8,
    TRIGGER_TYPE_IDLE_VARIANT = 9,
    TRIGGER_TYPE_FOOTSTEP = 10,
    TRIGGER_TYPE_GHOST_DESTROY_FINAL = 11,
    TRIGGER_TYPE_GHOST_DESTROY_START = 12,
    TRIGGER_TYPE_FLASH_END = 13,
    TRIGGER_TYPE_PROJECTILE_ARRIVED = 14,
    TRIGGER_TYPE_GADGET_LAUNCH = 15,
    TRIGGER_TYPE_PICK_UP = 16,
    TRIGGER_TYPE_SEQUENCE_CHANGE = 17,
    TRIGGER_TYPE_SWING_SOUND = 18,
    TRIGGER_TYPE_KNOCK_DOWN_END = 19,
    TRIGGER_TYPE_ITEM_DROPPED = 20,
};

struct EffectChar {
    u32 code = 0;
    u32 agentId = 0;
    struct ActionChar* cause = nullptr;  // may be null
    TLink queueLink = {}, causeLink = {};
    u32 words[6] = {};  // what the code makes of them
};

using ActionCallback = void (*)();
struct ActionChar {
    u32 code = 0;
    u32 agentId = 0;
    f32 time = 0;  // when it was queued
    TLink queueLink = {}, globalLink = {}, waitLink = {};
    TList<EffectChar> effects{&EffectChar::causeLink};
    u32 words[6] = {};
    ActionCallback callback = nullptr;
};

struct CTrigger {
    ETriggerType GetType() const { return type; }

    ETriggerType type = {};
    u32 agentId = 0;  // whose view is told; 0: the callback is
    bool isFired = false;
    void (*callback)(CTrigger* trigger) = nullptr;  // may be null
    void* owner = nullptr;                          // for the callback
    u32 words[2] = {};
    TLink ownerLink = {};
    TList<ActionChar> waitingActions{&ActionChar::waitLink};
    TPriority<f32, std::less<f32>> due = {};
};

// `notify` gets the triggers of agents. When there is no view of the agent any more, it does nothing.
void TriggerStartup(void (*notify)(u32 agentId, CTrigger* trigger));
void TriggerShutdown();
void TriggerUpdate(f32 seconds);
f64 TriggerGetClock();  // seconds since the start

CTrigger* TriggerAddForAgent(ETriggerType type, f32 delay, u32 wordA, u32 wordB, u32 agentId);
CTrigger* TriggerAddCallback(ETriggerType type, f32 delay, void* owner, void (*callback)(CTrigger* trigger));
void TriggerFire(CTrigger* trigger);    // before its time
void TriggerCancel(CTrigger* trigger);  // also from where it fires
void TriggerUnlink(CTrigger* trigger);  // it isn't freed

ActionChar* ActionAlloc();                     // with the time of now
void ActionFree(ActionChar* action);           // its effects stay
void ActionRunLater(ActionCallback callback);  // when all actions that there are now have been freed
bool ActionIsCongested();                      // the oldest one has waited far too long
EffectChar* EffectAlloc();
void EffectFree(EffectChar* effect);
void ActionPoolsRelease();
