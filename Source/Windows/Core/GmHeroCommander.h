#pragma once
#include "Windows/Core/GmContext.h"

// Which of the seven commander windows belongs to which of the player's heroes. A hero keeps his window for as long as
// he is in the party, also from one map to the next. Records are valid until one is added or removed.

const GmHeroCommander* GmHeroCommanderFind(u32 heroId);
const GmHeroCommander* GmHeroCommanderGetBySlot(u32 slot);   // null: it is free
const GmHeroCommander* GmHeroCommanderEnum(u32* enumIndex);  // by slot, from 0 on; null at the end
GmHeroCommander* GmHeroCommanderGetOrAdd(u32 heroId);        // null: all windows are taken
// The same, with his place in the party brought up to date; null also for one who isn't among the player's.
const GmHeroCommander* GmHeroCommanderGetByHero(u32 heroId);
bool GmHeroCommanderIsInParty(u32 heroId);
void GmHeroCommanderRemove(u32 heroId);
void GmHeroCommanderSync();  // with the party
