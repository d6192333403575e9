/*
 * Turns flag numbers into the party or a hero, tells which flags can be used and which are placed,
 * and sends the commands that move them. Heroes are looked up in the hero table on each call, so
 * no number is kept that could go stale. Clearing is sending too, with an empty point.
 */
#include "Windows/Compass/CompassFlag.h"

#include "Base/Assert.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"

static const CharHero* FindHero(u32 commandFlag) {
    ASSERT(commandFlag < AI_COMMAND_FLAGS);
    const CharHero* hero = nullptr;
    // Flag n is the result of the n-th call: 3 takes three calls, while 0 makes none and yields
    // null.
    for (u32 index = 0, count = 0; count < commandFlag; ++count)
        hero = CharCliHeroEnum(&index);
    return hero;
}

u32 CompassIntGetHeroAgent(u32 commandFlag) {
    const CharHero* const hero = FindHero(commandFlag);
    return hero ? hero->agentId : 0;
}

u32 CompassGetHeroFlag(u32 heroAgent) {
    u32 flag = COMPASS_FLAG_PARTY + 1;
    // A search without a match ends at AI_COMMAND_FLAGS, which is COMPASS_FLAG_NONE.
    while (flag < AI_COMMAND_FLAGS && CompassIntGetHeroAgent(flag) != heroAgent)
        ++flag;
    return flag;
}

bool CompassIsFlagAvailable(u32 flag) {
    if (MissionCliGetMap() == MISSION_MAP_OUTPOST) return false;
    if (flag != COMPASS_FLAG_PARTY) return FindHero(flag);
    if (CharCliHeroGetCount()) return true;
    const u32 party = PartyCliGetPartyId();
    return PartyCliIsLeader() && (PartyCliGetHenchmanCount(party) || PartyCliGetHeroCount(party));
}

MarkerPoint CompassGetFlagPoint(u32 flag) {
    if (flag == COMPASS_FLAG_PARTY) return CharCliGetPartyFlag();
    const CharHero* const hero = FindHero(flag);
    return hero ? MarkerPoint{hero->flag.x, hero->flag.y} : MarkerPoint{};
}

bool CompassIsFlagPlaced(u32 flag) {
    // The range is tested first, since FindHero asserts on COMPASS_FLAG_NONE.
    return flag < AI_COMMAND_FLAGS && CompassGetFlagPoint(flag).IsPlaced();
}

bool CompassIsAnyFlagPlaced() {
    for (u32 flag = 0; flag < AI_COMMAND_FLAGS; ++flag)
        if (CompassIsFlagPlaced(flag)) return true;
    return false;
}

void CompassSendFlag(u32 flag, const MarkerPoint& point) {
    if (flag == COMPASS_FLAG_NONE) return;
    if (flag == COMPASS_FLAG_PARTY) return CharCliPartyCommandMove(point);
    // A hero who has left yields agent 0, and nothing is sent.
    if (const u32 heroAgent = CompassIntGetHeroAgent(flag)) CharCliHeroCommandMove(heroAgent, point);
}

void CompassClearFlag(u32 flag) {
    for (u32 each = 0; each < AI_COMMAND_FLAGS; ++each)
        if ((flag == each || flag == COMPASS_FLAG_NONE) && CompassIsFlagPlaced(each)) CompassSendFlag(each, {});
}
