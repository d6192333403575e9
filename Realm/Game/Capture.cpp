#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Zone.h"

// Skills that are learned from the fallen.

static const CGameModule s_module({GameReceive<GameDecline<CharAskCapture>>(),
                                   MsgReceive<[](CGameSession&, const CharAskCaptureCancel&) {}>()});
