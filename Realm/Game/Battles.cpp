#include "Game/Party/PartyWire.h"
#include "Realm/Game/Zone.h"

// Battles between parties.

static const CGameModule s_module({GameReceive<GameDecline<PartyCmdActivate>>(),
                                   GameReceive<GameDecline<PartyCmdJoinBattle>>(),
                                   MsgReceive<[](CGameSession&, const PartyCmdDeactivate&) {}>()});
