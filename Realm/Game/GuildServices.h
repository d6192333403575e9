#pragma once
#include "Realm/Game/Zone.h"

// What the registrar and the envoy of a faction do for guilds.

// By which the partner multiplies his prices: guilds can make pacts with those who trade.
f32 GuildServiceGetFactor(const Player& player);
