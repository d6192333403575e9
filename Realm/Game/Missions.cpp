#include "Game/Party/PartyWire.h"
#include "Realm/Game/Zone.h"

// What a party has been sent to do.

static const CGameModule s_module({GameReceive<GameDecline<PartyCmdMissionList>>(),
                                   GameReceive<GameDecline<PartyCmdMode>>(),
                                   GameReceive<GameDecline<PartyCmdAcceptRedirect>>(),
                                   MsgReceive<[](CGameSession&, const PartyCmdCancelEnter&) {}>()});
