#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Cinematic/CinematicWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Zone.h"

// What a client may send and this realm has no use for. A message that nobody knows would end the connection.

namespace {

template <class Record>
void Ignore(CGameSession&, const Record&) {}

const CGameModule s_unserved({
    GameReceive<GameDecline<CharAskTeleport>>(),       // for game masters; no account here is one
    GameReceive<GameDecline<ItemCmdRemoveListing>>(),  // there is no marketplace, so no item is ever listed
    MsgReceive<Ignore<CinematicCmdSkip>>(),            // no map begins with a cinematic
    MsgReceive<Ignore<CharAskTransactCancel>>(),       // prices don't change: there is nothing to withdraw
    // News that needs no answer
    MsgReceive<Ignore<CharAskMercenaryHero>>(),  // the same hero comes again with CharAskMercenary
    MsgReceive<Ignore<CharAskTurnRate>>(),
    MsgReceive<Ignore<CharAskTarget>>(),
    {AGENT_MSG_12, [](void*, const void*) {}},
    {AGENT_MSG_13, [](void*, const void*) {}},
});

}  // namespace
