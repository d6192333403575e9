#pragma once
#include "Realm/Game/Zone.h"

// From one map to the next: through its exit, or by asking. Who leads a party takes it along, also those who are still
// on their way or have lost their connection: their way back leads to where it is.

// Answers the party that goes there, or refuses.
std::shared_ptr<Party> TravelTo(Player& player, const MapInfo& map, const Spot& spot);
void TravelEnterMission(Player& player);                // the map that lies behind this one
std::vector<Player*> TravelGetCompany(Player& player);  // all who go when he goes
// Players of one party, who are another one from then on. `hall`: the guild to whose hall they go.
std::shared_ptr<Party> TravelSend(const std::vector<Player*>& players, const MapInfo& map, const Spot& spot,
                                  u32 hall = 0);
void TravelBack(const std::vector<Player*>& players);  // to the last outpost
// Who says yes asks for the same way again, but not from his game any more.
void TravelAsk(const Player& player, const CText& whetherSure);
bool TravelAsksFirst(const Player& player, u32 fromGame);  // whoever would leave his party behind

// The exit or the guide at which the way from one map to another begins.
std::optional<Coord2f> TravelFindWay(const World& world, u32 from, u32 to);
