#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Net/NetConst.h"
#include "Realm/Game/Zone.h"

// The halls of guilds, to which one travels by the guild's key.

static void OnByKey(Player& player, const MissionCmdTravelByKey&) {
    player.session->Say(PartyMsgRefused{.result = NET_ERR_GAME_ENDED});
}

static const CGameModule s_module({GameReceive<OnByKey>()});
