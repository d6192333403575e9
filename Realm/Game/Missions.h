#pragma once
#include "Realm/Game/Zone.h"

// What parties are sent to do. They choose it at the quay, set out together, and come back with a medal.
// Content/World/Missions.txt lists it; what happens there stands in a module of its own, such as SaltMine.cpp.

const CSection* MissionFind(const CZone& zone);  // null: nothing is to be done there
bool MissionIsSettingOut(const Party& party);
// It goes there when so many seconds have passed, unless its leader thinks again. Null: it stays.
void MissionSetOut(Party& party, const MapInfo* map, CText notice = {}, u32 seconds = 0,
                   std::shared_ptr<Match> match = {});
void MissionEnter(Party& party, const MapInfo& map);         // in a moment, which is announced
std::shared_ptr<Match> MissionGetMatch(const Party& party);  // for which it sets out; null: none

// Those whom the party has chosen to meet come to their places.
void MissionCallFoes(const Player& player);
void MissionComplete(CZone& zone);  // rewards for all, and a medal by the time that it took
