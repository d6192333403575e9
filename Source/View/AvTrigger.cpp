/*
 * Keeps a clock that TriggerUpdate moves on, and fires triggers from a priority queue when their
 * time has come: to the common `notify` function if they have an agent, otherwise to their own
 * callback. Beside that it allocates actions and effects from pools. Actions stand in one list by
 * age, and ActionRunLater puts callbacks into the same list, so that each runs once everything
 * before it has been freed. TriggerStartup must have set `notify` before a trigger with an agent
 * fires.
 */
#include "View/AvTrigger.h"

#include "Base/BlockPool.h"

namespace {

struct Triggers {
    f64 clock = 0;
    void (*notify)(u32, CTrigger*) = nullptr;
    TPriQ<CTrigger, TPriority<f32, std::less<f32>>> queue{&CTrigger::due};
    TList<ActionChar> actions{&ActionChar::globalLink};  // the oldest first
    CBlockPool pool, actionPool, effectPool;
};
Triggers& State() {
    // Never deleted, so it is still there for whatever uses it while static objects are being
    // destroyed at exit.
    static Triggers& triggers = *new Triggers;
    return triggers;
}

CTrigger* Add(ETriggerType type, f32 delay) {
    Triggers& state = State();
    CTrigger* const trigger = state.pool.New<CTrigger>();
    trigger->type = type;
    trigger->due.SetPriority(static_cast<f32>(state.clock) + delay);
    state.queue.Push(trigger);
    return trigger;
}

}  // namespace

void TriggerStartup(void (*notify)(u32 agentId, CTrigger* trigger)) {
    State().clock = 0;
    State().notify = notify;
}

void TriggerShutdown() {
    Triggers& state = State();
    // Triggers that are still waiting are deleted without being fired.
    while (CTrigger* const trigger = state.queue.Root()) {
        TriggerUnlink(trigger);
        state.pool.Delete(trigger);
    }
    state.pool.Release();
    state.queue.Clear();
}

void TriggerUpdate(f32 seconds) {
    Triggers& state = State();
    state.clock += seconds;
    // The root is fetched anew each time because firing may add or cancel triggers; one added
    // without delay can still fire in this same update.
    for (CTrigger* trigger; (trigger = state.queue.Root()) && trigger->due.GetPriority() <= state.clock;)
        TriggerFire(trigger);
}

f64 TriggerGetClock() {
    return State().clock;
}

CTrigger* TriggerAddForAgent(ETriggerType type, f32 delay, u32 wordA, u32 wordB, u32 agentId) {
    CTrigger* const trigger = Add(type, delay);
    trigger->agentId = agentId;
    trigger->words[0] = wordA;
    trigger->words[1] = wordB;
    return trigger;
}

CTrigger* TriggerAddCallback(ETriggerType type, f32 delay, void* owner, void (*callback)(CTrigger* trigger)) {
    CTrigger* const trigger = Add(type, delay);
    trigger->owner = owner;
    trigger->callback = callback;
    return trigger;
}

void TriggerFire(CTrigger* trigger) {
    trigger->due.Unlink();  // so that nothing that it causes can fire it again
    // If the trigger is cancelled while it is being handled, TriggerCancel sees this and only
    // unlinks it; the memory is freed below, once.
    trigger->isFired = true;
    if (trigger->agentId)
        State().notify(trigger->agentId, trigger);
    else if (trigger->callback)
        trigger->callback(trigger);
    TriggerUnlink(trigger);
    State().pool.Delete(trigger);
}

void TriggerCancel(CTrigger* trigger) {
    TriggerUnlink(trigger);
    if (!trigger->isFired) State().pool.Delete(trigger);
}

void TriggerUnlink(CTrigger* trigger) {
    trigger->due.Unlink();
    trigger->ownerLink.Unlink();
}

ActionChar* ActionAlloc() {
    Triggers& state = State();
    ActionChar* const action = state.actionPool.New<ActionChar>();
    action->time = static_cast<f32>(state.clock);
    state.actions.Link(action);
    return action;
}

void ActionFree(ActionChar* action) {
    Triggers& state = State();
    state.actionPool.Delete(action);
    // Runs the callbacks that have come to the head. With A, a callback and B in the list, freeing
    // A runs the callback and stops at B; freeing B first runs nothing, as A is still ahead.
    while ((action = state.actions.Head()) && action->callback) {
        const ActionCallback callback = action->callback;
        // Freed before the call, so that the callback finds a list without itself and may use
        // ActionRunLater.
        state.actionPool.Delete(action);
        callback();
    }
}

void ActionRunLater(ActionCallback callback) {
    if (State().actions.IsEmpty()) return callback();
    ActionAlloc()->callback = callback;
}

bool ActionIsCongested() {
    constexpr f64 LONGEST_WAIT = 5, SETTLED = 30;  // seconds; at first the client is busy with loading
    const Triggers& state = State();
    const ActionChar* const oldest = state.actions.Head();
    // At a clock of 40 an action from 34 has waited 6 seconds and counts as congestion; at a clock
    // of 20 nothing does.
    return oldest && state.clock > SETTLED && state.clock - oldest->time > LONGEST_WAIT;
}

EffectChar* EffectAlloc() {
    return State().effectPool.New<EffectChar>();
}

void EffectFree(EffectChar* effect) {
    State().effectPool.Delete(effect);
}

void ActionPoolsRelease() {
    State().actionPool.Release();
    State().effectPool.Release();
}
