#pragma once
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharConstWire.h"

// The command flags, by their numbers: 0 is that of the party, n that of the n-th hero of the hero table.

constexpr u32 COMPASS_FLAG_PARTY = 0;
constexpr u32 COMPASS_FLAG_NONE = AI_COMMAND_FLAGS;

u32 CompassIntGetHeroAgent(u32 commandFlag);  // 0 when that hero has left
u32 CompassGetHeroFlag(u32 heroAgent);        // or COMPASS_FLAG_NONE
bool CompassIsFlagAvailable(u32 flag);

MarkerPoint CompassGetFlagPoint(u32 flag);
bool CompassIsFlagPlaced(u32 flag);
bool CompassIsAnyFlagPlaced();

// Both are wishes: the flags move when the server answers.
void CompassSendFlag(u32 flag, const MarkerPoint& point);  // nothing for COMPASS_FLAG_NONE
void CompassClearFlag(u32 flag);                           // COMPASS_FLAG_NONE: all
