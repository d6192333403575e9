#pragma once
#include "Realm/Game/Zone.h"

// How agents get about. Everybody hears of it.

constexpr f32 TALK_REACH = 130;

Coord2f WalkGetEnd(const Agent& agent);  // where it stands, or will
// For one who appears: the spot itself, or open ground near it where nobody stands.
Coord2f WalkFindRoom(const CZone& zone, const Spot& spot);
void WalkTo(Agent& agent, Coord2f goal);
void WalkToAgent(Agent& agent, Errand errand);  // acts at once when it is near enough already
void WalkHalt(Agent& agent);                    // and forgets its errand
void WalkPlace(Agent& agent, Coord2f point);
void WalkFace(Agent& agent, Coord2f point);
void WalkSetSpeed(Agent& agent, f32 pace);  // more or less with the effects on it
void WalkStep(Agent& agent, f32 seconds);
