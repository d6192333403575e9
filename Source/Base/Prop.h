#pragma once
#include "Base/Types.h"

// Modules keep their state in numbered slots of a property context, not in globals. A thread works with
// one current context at a time; the event system makes a context current for the length of its tick.
// A thread without one uses the default context.

enum EPropSlot : u32 {
    PROP_RANDOM = 0,
    PROP_TIME = 1,
    PROP_AGENT = 2,
    PROP_EVENT = 3,
    PROP_MAP = 5,
    PROP_TEXT = 6,
    PROP_FILE_CLIENT = 8,
    PROP_MSG = 9,
    PROP_ACCOUNT = 10,
    PROP_CHAR = 11,
    PROP_CINEMATIC = 12,
    PROP_GADGET = 14,
    PROP_GUILD = 15,
    PROP_ITEM = 16,
    PROP_MISSION = 17,
    PROP_PARTY = 19,
    PROP_TRADE = 22,
    PROP_SLOTS = 24,
};

struct PropContext {
    void* slots[PROP_SLOTS] = {};
    bool notInteractive = false;
};
extern constinit PropContext g_propDefault;
extern thread_local constinit PropContext* t_propContext;

// Null when the thread has none of its own.
inline PropContext* PropContextGet() {
    return t_propContext;
}
inline void PropContextSet(PropContext* context) {
    t_propContext = context;
}
inline PropContext* PropContextGetSafe() {
    return t_propContext ? t_propContext : &g_propDefault;
}

constexpr u32 PROP_CONTEXT_INTERACTIVE = 1;
constexpr u32 PROP_CONTEXT_NO_CREATE = 2;  // leave every slot empty

PropContext* PropContextCreate(u32 flags);
void PropContextDestroy(PropContext* context);  // neither the current nor the default one

inline void* PropGetSlot(u32 slot) {
    return PropContextGetSafe()->slots[slot];
}
void PropSetSlot(u32 slot, void* object);
inline bool PropIsInteractive() {
    return !PropContextGetSafe()->notInteractive;
}
inline bool PropIsDefault() {
    return !t_propContext;
}

// Only from static initialisers, in any order. Slots are created in order of their number and destroyed in
// reverse, each with its context current.
//
//   static const CPropModule s_module(PROP_TEXT, TextCreate, TextDestroy);
void PropRegisterCreate(u32 slot, void* (*create)());
void PropRegisterDestroy(u32 slot, void (*destroy)(void* object));
struct CPropModule {
    CPropModule(u32 slot, void* (*create)(), void (*destroy)(void* object)) {
        PropRegisterCreate(slot, create);
        PropRegisterDestroy(slot, destroy);
    }
};

const char16_t* ProductGetShortName();  // the stem of the files beside the program
const char16_t* ProductGetName();
const char16_t* ProductGetGameCode();
const char* ProductGetGameCode8();
u32 ProductGetProgramId();
u32 ProductGetBuild();
