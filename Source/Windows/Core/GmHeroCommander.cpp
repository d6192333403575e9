/*
 * Assigns commander windows to the player's heroes and remembers the assignment in GmContext. It
 * is kept twice: as records sorted by hero id, which allow a binary search, and as an array with
 * the hero id of each window. Adding and deleting have to change both together.
 * GmHeroCommanderSync matches them to the party.
 */
#include "Windows/Core/GmHeroCommander.h"

#include <algorithm>

#include "Frame/FrApi.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"

namespace {

TArray<GmHeroCommander>& Commanders() {
    return GmContextGet().heroCommanders;
}

// Gives the first place whose id isn't smaller, which serves both for finding and for inserting.
// With ids 3, 8 and 12, hero 8 gives 1 and hero 9 gives 2.
u32 GetPlace(u32 heroId) {
    const auto& all = Commanders();
    return static_cast<u32>(std::ranges::lower_bound(all, heroId, {}, &GmHeroCommander::heroId) - all.begin());
}

GmHeroCommander* Find(u32 heroId) {
    const u32 place = GetPlace(heroId);
    return place < Commanders().Count() && Commanders()[place].heroId == heroId ? &Commanders()[place] : nullptr;
}

void Delete(u32 place) {
    // The slot is read from the record, so it is freed before the record goes. Other heroes keep
    // their windows.
    GmContextGet().heroCommanderSlot[Commanders()[place].slotIndex] = 0;
    Commanders().DeleteOrdered(place);
}

TArray<u32> GetOwnHeroes() {  // in the order of the party
    TArray<u32> heroIds;
    for (u32 i = 0; const PartyHero* const hero = PartyCliGetHero(0, i); ++i)
        if (hero->ownerNumber == MissionCliGetPlayerId()) heroIds.Add(hero->heroId);
    return heroIds;
}

}  // namespace

const GmHeroCommander* GmHeroCommanderFind(u32 heroId) {
    return Find(heroId);
}

const GmHeroCommander* GmHeroCommanderGetBySlot(u32 slot) {
    ASSERT(slot < GM_HERO_COMMANDERS);
    return Find(GmContextGet().heroCommanderSlot[slot]);
}

const GmHeroCommander* GmHeroCommanderEnum(u32* enumIndex) {
    ASSERT(enumIndex);
    // The index moves past the slot before returning, so the next call goes on behind it.
    while (*enumIndex < GM_HERO_COMMANDERS)
        if (const GmHeroCommander* const commander = GmHeroCommanderGetBySlot((*enumIndex)++)) return commander;
    return nullptr;
}

GmHeroCommander* GmHeroCommanderGetOrAdd(u32 heroId) {
    if (GmHeroCommander* const commander = Find(heroId)) return commander;
    auto& slots = GmContextGet().heroCommanderSlot;
    u32* const slot = std::ranges::find(slots, 0u);
    // Hero id 0 marks a free slot and can't be given a window itself.
    if (!heroId || slot == std::end(slots)) return nullptr;
    *slot = heroId;
    // The lowest free slot is taken. The place in the party stays unknown until
    // GmHeroCommanderGetByHero sets it.
    Commanders().Insert(GetPlace(heroId), {GmHeroCommander::NO_ROSTER_INDEX, static_cast<u32>(slot - slots), heroId});
    return Find(heroId);
}

const GmHeroCommander* GmHeroCommanderGetByHero(u32 heroId) {
    const TArray<u32> heroIds = GetOwnHeroes();
    const auto place = std::ranges::find(heroIds, heroId);
    GmHeroCommander* const commander = place == heroIds.end() ? nullptr : GmHeroCommanderGetOrAdd(heroId);
    if (commander) commander->rosterIndex = static_cast<u32>(place - heroIds.begin());
    return commander;
}

void GmHeroCommanderRemove(u32 heroId) {
    const GmHeroCommander* const removed = Find(heroId);
    if (!removed) return;
    // Copied first, because Delete invalidates the record.
    const u32 rosterIndex = removed->rosterIndex;
    Delete(GetPlace(heroId));
    for (u32 i = 0; i < Commanders().Count(); ++i) {
        GmHeroCommander& commander = Commanders()[i];
        // Those behind the removed hero move up: without index 1, index 2 becomes 1.
        // NO_ROSTER_INDEX is the largest u32 and would otherwise be lowered too.
        if (commander.rosterIndex <= rosterIndex || commander.rosterIndex == GmHeroCommander::NO_ROSTER_INDEX) continue;
        --commander.rosterIndex;
        if (const CharHeroData* const hero = CharCliHeroFind(commander.heroId); hero && hero->agentId)
            FrameBroadcastMsg(UI_MSG_HERO_COMMANDER_REFRESH, hero->agentId);
    }
}

void GmHeroCommanderSync() {
    // Runs backwards, since deleting shifts the later records down. Those who left go first, so
    // their windows are free for newcomers.
    for (u32 i = Commanders().Count(); i--;)
        if (!GmHeroCommanderIsInParty(Commanders()[i].heroId)) Delete(i);
    for (const u32 heroId : GetOwnHeroes())
        GmHeroCommanderGetByHero(heroId);
}

bool GmHeroCommanderIsInParty(u32 heroId) {
    const TArray<u32> heroIds = GetOwnHeroes();
    return std::ranges::find(heroIds, heroId) != heroIds.end();
}
