#pragma once
#include "Realm/Game/Zone.h"

// Blows, wounds, death and rising. Skills, which use all this, stand in Realm/Game/Skills.h.

bool FightAreFoes(const Agent& a, const Agent& b);
Agent* FightFindFoe(const Agent& agent, u32 foeId);  // null: it is gone, lies there, or is none of its foes any more
std::vector<Agent*> FightFindNear(const Agent& agent, f32 range, bool foes);  // living ones; else friends, and itself
std::vector<Player*> FightGetVictors(const Agent& fallen);                    // all players whose foe it was
Weapon FightGetWeapon(const Agent& agent);

bool FightCanAct(const Agent& agent);           // it lives and is on its feet
bool FightBegin(Agent& agent);                  // something new: ends what it does; false, and a refusal, when it can't
void FightBreakOff(Agent& agent);               // its attack or its skill; it walks on
void FightCancel(Agent& agent);                 // and stands
void FightSetStatus(Agent& agent, u32 status);  // of a living one: how it sits or stands

void FightSwing(Agent& agent, const Agent& target, u32 slot);  // a blow begins, with a skill or without
// It lands, as hard as the weapon and the bonus make it. False: it has missed.
bool FightStrike(Agent& agent, Agent& target, u32 bonus, u32 skill);
void FightHurt(Agent& target, Agent& source, f32 points, u32 skill);
void FightChange(Agent& target, const Agent& source, EVital vital, f32 points, u32 skill);  // heals, costs; never kills
void FightKnockDown(Agent& target, f32 seconds);
void FightLayDown(Agent& agent, f64 diedAt);
void FightRaise(Agent& target, f32 healthShare);
void FightFillVitals(Agent& agent);                  // as its level and attributes have them
void FightTellVital(const Agent& agent, u32 vital);  // when it has changed by itself

void FightStep(Agent& agent, f32 seconds);
