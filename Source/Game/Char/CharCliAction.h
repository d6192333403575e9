#pragma once
#include <span>

#include "Base/Coord.h"
#include "Game/Char/CharAskWire.h"

// What the player has the character do, and what the party is told of. With `callout` the party hears of an action.

// ---- Actions ----
// A new one takes the place of the pending one.
void CharCliActionAttack(u32 agentId, u32 callout);  // only on explorable maps
void CharCliActionFollow(u32 agentId);
void CharCliActionInteract(u32 agentId, u32 callout);  // with a character
void CharCliActionPickUp(u32 agentId, u32 callout);    // an item
void CharCliActionUse(u32 agentId, u32 callout);       // a gadget
void CharCliCancelAction();
void CharCliUseOnAgent(u32 agentId, u32 value);  // what was dragged onto the agent
void CharCliRequestTrade(u32 agentId);

// ---- Call-outs ----
void CharCliSendCallout(u32 kind, u32 agentId);
void CharCliSendSkillCallout(u32 agentId, u32 skill);   // the agent uses it
void CharCliSendEffectCallout(u32 agentId, u32 skill);  // the agent is under it
void CharCliSendUpkeepCallout(u32 agentId, u32 buffId);
void CharCliSendWeaponSetCallout(u32 agentId, u32 mainItem, u32 offItem);
void CharCliSendCompassStroke(u32 strokeId, std::span<const Coord2i> knots);  // in steps of 96 units
void CharCliVote(const char16_t* name, u32 reason);                           // ECharVote

// ---- Things ----
void CharCliEquipItem(u32 itemId);
void CharCliHeroEquipItem(u32 heroAgent, u32 itemId);
void CharCliUnequipItem(u32 equipSlot, u32 bagId, u32 cell);
void CharCliHeroUnequipItem(u32 heroAgent, u32 equipSlot, u32 bagId, u32 cell);
void CharCliDropItem(u32 itemId, u32 quantity = 0);  // 0 all; in game maps
void CharCliDropGold(u32 amount);
void CharCliDropBundle();
void CharCliRequestWeaponSet(u32 set);
