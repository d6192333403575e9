#pragma once
#include "Realm/Game/Zone.h"

// What clients hear of guilds. Commands only change Realm/Guild.h; each player is then told what differs from what he
// has been told before.

struct Guild;

void GuildsTellAll(Player& player);                                    // who has just connected
void GuildsTellChanges(CRealm& realm, const Player* cause = nullptr);  // whose client words it itself
void GuildsShowCape(const Player& player);  // on the backs of his guild's members: it is a new one

u32 GuildGetHall(const World& world, const Guild& guild);  // its map; MISSIONS: it has none
u32 GuildGetIndex(const Player& player);                   // 0: he has none
void GuildSay(const Player& player, bool toAlliance, const char16_t* text);
