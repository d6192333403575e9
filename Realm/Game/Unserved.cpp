#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Cinematic/CinematicWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Realm/Game/Zone.h"

// What a client may send and this realm has no use for. A message that nobody knows would end the connection.

namespace {

template <class... Records>
CGameModule Ignore() {
    return CGameModule({MsgReceive<[](CGameSession&, const Records&) {}>()...});
}

template <class Record>
void OnUnserved(Player& player, const Record&) {
    Refuse(player, TEXT_NOT_IN_THIS_REALM);
}
template <class... Records>
CGameModule Decline() {
    return CGameModule({GameReceive<OnUnserved<Records>>()...});
}

// News, and the end of what never began.
const CGameModule s_ignored =
    Ignore<CharAskTurnRate, CharAskCameraFlag, CharAskTarget, CharAskCaptureCancel, CharAskTransactCancel,
           CinematicCmdSkip, PartyCmdDeactivate, PartyCmdCancelEnter>();

const CGameModule s_meaningless({{AGENT_MSG_12, [](void*, const void*) {}}, {AGENT_MSG_13, [](void*, const void*) {}}});

const CGameModule s_declined =
    Decline<CharAskWatchMarker, CharAskTeleport, CharAskUseOn, CharAskUpkeepCallout, CharAskWeaponCallout,
            CharAskDropBundle, CharAskCapture, CharAskHeroDropBundle, CharAskMercenaryHero, CharAskMercenary,
            CharAskGadgetChoice, CharAskServiceName, ItemCmdUseOn, ItemCmdRemoveListing, ItemCmdTakeAll,
            ItemCmdToolAccept, PartyCmdActivate, PartyCmdMissionList, PartyCmdMode, PartyCmdJoinBattle,
            PartyCmdAcceptRedirect>();

}  // namespace
