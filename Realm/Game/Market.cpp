#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Zone.h"

// What people do for players besides trading.

static const CGameModule s_module({GameReceive<GameDecline<CharAskServiceName>>(),
                                   GameReceive<GameDecline<ItemCmdTakeAll>>()});
