#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Zone.h"

// Things that are carried in both hands.

static const CGameModule s_module({GameReceive<GameDecline<CharAskDropBundle>>(),
                                   GameReceive<GameDecline<CharAskHeroDropBundle>>()});
