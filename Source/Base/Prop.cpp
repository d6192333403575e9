/*
 * Fills and empties the slots of property contexts with functions that modules register per slot.
 * PropContextCreate() and PropContextDestroy() run them for a context of its own; the default
 * context is filled through PropSetSlot() and emptied by DestroyDefault() at exit. The product's
 * names and numbers are constants at the end.
 */
#include "Base/Prop.h"

#include <cstdlib>

#include "Base/Assert.h"

constinit PropContext g_propDefault;
thread_local constinit PropContext* t_propContext = nullptr;

// Zero before any static initialiser runs, so registrations from other files can't be wiped by a
// later start-up step.
static void* (*s_create[PROP_SLOTS])() = {};
static void (*s_destroy[PROP_SLOTS])(void* object) = {};

PropContext* PropContextCreate(u32 flags) {
    PropContext* context = new PropContext;
    context->notInteractive = !(flags & PROP_CONTEXT_INTERACTIVE);
    // May be null; setting that back returns the thread to the default context.
    PropContext* previous = PropContextGet();
    PropContextSet(context);
    if (!(flags & PROP_CONTEXT_NO_CREATE)) {
        for (u32 slot = 0; slot < PROP_SLOTS; ++slot)
            if (s_create[slot]) context->slots[slot] = s_create[slot]();
    }
    PropContextSet(previous);
    return context;
}

void PropContextDestroy(PropContext* context) {
    ASSERT(context != PropContextGetSafe());
    ASSERT(context != &g_propDefault);
    PropContext* previous = PropContextGet();
    PropContextSet(context);
    for (u32 slot = PROP_SLOTS; slot--;)
        if (s_destroy[slot] && context->slots[slot]) s_destroy[slot](context->slots[slot]);
    PropContextSet(previous);
    delete context;
}

static void DestroyDefault() {
    ASSERT(PropContextGetSafe() == &g_propDefault);
    for (u32 slot = PROP_SLOTS; slot--;) {
        // Copied first, because the loop below clears this entry as well.
        const auto destroy = s_destroy[slot];
        if (!destroy || !g_propDefault.slots[slot]) continue;
        for (auto& other : s_destroy)  // once, whatever it serves
            if (other == destroy) other = nullptr;
        destroy(g_propDefault.slots[slot]);
    }
}

void PropSetSlot(u32 slot, void* object) {
    ASSERT(slot < PROP_SLOTS);
    PropContext* context = PropContextGetSafe();
    context->slots[slot] = object;
    if (context == &g_propDefault) {
        // A static local, so that the handler is registered once, with the first slot set in the
        // default context.
        static const int registered = std::atexit(DestroyDefault);
        (void)registered;
    }
}

void PropRegisterCreate(u32 slot, void* (*create)()) {
    ASSERT(slot < PROP_SLOTS);
    s_create[slot] = create;
}

void PropRegisterDestroy(u32 slot, void (*destroy)(void* object)) {
    ASSERT(slot < PROP_SLOTS);
    s_destroy[slot] = destroy;
}

const char16_t* ProductGetShortName() {
    return u"Qz";
}
const char16_t* ProductGetName() {
    return u"Ostrevale";
}
const char16_t* ProductGetGameCode() {
    return u"qz1";
}
const char* ProductGetGameCode8() {
    return "qz1";
}
u32 ProductGetProgramId() {
    return 1;
}
u32 ProductGetBuild() {
    return 37957;
}
