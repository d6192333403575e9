#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Zone.h"

// Characters of an account that serve another one of it as heroes.

static const CGameModule s_module({GameReceive<GameDecline<CharAskMercenary>>(),
                                   GameReceive<GameDecline<CharAskMercenaryHero>>()});
