#pragma once
#include "Game/Char/CharWire.h"
#include "Realm/Game/Zone.h"

// What everybody is told of an agent.

CharMsgPlayer LooksOfPlayer(const Player& player);
CharMsgPlayer LooksOfAbsent(const Player& player);  // who has lost his connection, or is still on his way
CharMsgFacts LooksOfFacts(const Sheet& sheet);
CharMsgClass LooksOfClass(const Person& person, u32 level);
CharMsgLook LooksOfPerson(const Person& person, u32 agentId);
CharMsgStatus LooksOfStatus(const Agent& agent);
CharMsgVital LooksOfVital(const Agent& agent, u32 vital);
CText LooksGetName(const Agent& agent);
void LooksShowOpened(CGameSession& session, const Agent& gadget, u32 play = 0);  // EGadgetPlay
