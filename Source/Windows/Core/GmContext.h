#pragma once
#include <map>
#include <string>

#include "Base/Array.h"

// What the windows of the game keep while they are closed and from one map to the next. It lives and begins anew with
// the context of the interface (Screens/UiContext.h), and takes the contexts of single windows along.

constexpr u32 GM_HERO_COMMANDERS = 7;
constexpr u32 GM_BATTLE_KIND_NONE = 11;

struct GmHeroCommander {
    static constexpr u32 NO_ROSTER_INDEX = ~0u;

    u32 rosterIndex;  // among the player's heroes in the party
    u32 slotIndex;    // which of the windows is his
    u32 heroId;
};

struct GmContext {
    u32 deckBuilder[1 + GM_HERO_COMMANDERS] = {};    // of the own character, then of each hero
    TArray<GmHeroCommander> heroCommanders;          // by hero id
    u32 heroCommanderSlot[GM_HERO_COMMANDERS] = {};  // hero ids, 0 free
    f32 mapZoom = 1;
    u32 battleKind = GM_BATTLE_KIND_NONE;
    std::u16string battleName;  // as typed in an outpost of battles
    std::u16string battleHallName;
    u32 partySearchTab = 0;
    std::map<u32, u32> tournamentInstances;  // the one that was shown last, by tournament
};

void GmContextCreate();
void GmContextDestroy();
void GmContextReset();
GmContext& GmContextGet();
