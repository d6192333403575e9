#pragma once
#include "Game/Guild/GuildWire.h"
#include "Realm/Guild.h"

// Who holds the towns between the lakes and the hills: the alliance that its people owes most favour.

struct HoldersNews {
    GuildMsgFront front{};
    std::vector<GuildMsgHolder> holders;  // of all towns that can change hands
};
HoldersNews HoldersFind(CGuilds& guilds);
