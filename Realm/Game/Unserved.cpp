#include "Game/Char/CharAskWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Cinematic/CinematicWire.h"
#include "Game/Guild/GuildWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/Trade/TradeWire.h"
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
    Ignore<CharAskMove, CharAskMoveTo, CharAskStop, CharAskTurnRate, CharAskFace, CharAskCameraFlag, CharAskTarget,
           CharAskCancel, CharAskCaptureCancel, CharAskHeroSkillCancel, CharAskTransactCancel, CinematicCmdSkip,
           GuildCmdDeclineInvitation, GuildCmdCancelInvitation, ItemCmdToolCancel, ItemCmdUpgradeDecline,
           ItemCmdPvpInfo, PartyCmdDeactivate, PartyCmdCancelInvitation, PartyCmdDeclineInvitation, PartyCmdCancelEnter,
           PartyCmdSearchRemove, PartyCmdSearchDecline, TradeCmdCancel>();

const CGameModule s_declined = Decline<
    CharAskWatchAgent, CharAskWatchMarker, CharAskWatchPlayer, CharAskTeleport, CharAskAttack, CharAskFollow,
    CharAskInteract, CharAskPickUp, CharAskUse, CharAskUseOn, CharAskTrade, CharAskCallout, CharAskSkillCallout,
    CharAskEffectCallout, CharAskUpkeepCallout, CharAskWeaponCallout, CharAskStroke, CharAskVote, CharAskEquip,
    CharAskHeroEquip, CharAskUnequip, CharAskHeroUnequip, CharAskDrop, CharAskDropGold, CharAskDropBundle,
    CharAskWeaponSet, CharAskProfession, CharAskAttribLower, CharAskAttribRaise, CharAskAttribs, CharAskSkillUse,
    CharAskSkillSet, CharAskSkillSwap, CharAskSkillLoad, CharAskUpkeepDrop, CharAskCapture, CharAskSkillPlace,
    CharAskHeroAdd, CharAskHeroRemove, CharAskHeroAiMode, CharAskHeroTarget, CharAskHeroDropBundle,
    CharAskHeroToggleSkill, CharAskHeroSkill, CharAskHeroFlag, CharAskPartyFlag, CharAskMercenaryHero, CharAskMercenary,
    CharAskQuestAbandon, CharAskQuestDetails, CharAskQuestNone, CharAskQuestActive, CharAskChoice, CharAskGadgetChoice,
    CharAskTransact, CharAskTransactParts, CharAskQuote, CharAskServiceName, CharAskGuildService, CharAskGuildFaction,
    CharAskGuildRegister, CharAskGuildTabard, CharAskAppearance, CharAskVisibility, CharAskTitle, CharAskNoTitle,
    ChatCmdSend, GuildCmdDemoteOfficer, GuildCmdTransferLeadership, GuildCmdInvite, GuildCmdAcceptInvitation,
    GuildCmdRemoveGuest, GuildCmdRemoveAllianceGuild, GuildCmdKickMember, GuildCmdLeave, GuildCmdLeaveAlliance,
    GuildCmdPromoteOfficer, GuildCmdSetMotd, ItemCmdBook, ItemCmdBookAddPage, ItemCmdBookRemovePage, ItemCmdDestroy,
    ItemCmdDye, ItemCmdEquipBag, ItemCmdUseOn, ItemCmdUseTome, ItemCmdRemoveListing, ItemCmdMove, ItemCmdTakeAll,
    ItemCmdExchangeBags, ItemCmdSplit, ItemCmdUseTool, ItemCmdToolAccept, ItemCmdToolConfirm, ItemCmdSalvage,
    ItemCmdSetGold, ItemCmdMoveBag, ItemCmdUse, ItemCmdUpgradeStep, ItemCmdUpgradeStart, ItemCmdUpgradeAccept,
    ItemCmdCreatePvp, MissionCmdObserveJoin, MissionCmdTournamentParties, MissionCmdTravelByKey, MissionCmdTravelToMap,
    MissionCmdTravelReturn, MissionCmdObserveList, MissionCmdFeatList, PartyCmdActivate, PartyCmdMissionList,
    PartyCmdMode, PartyCmdAcceptInvitation, PartyCmdInviteAgent, PartyCmdInvitePlayer, PartyCmdInviteName,
    PartyCmdLeave, PartyCmdJoinBattle, PartyCmdEnter, PartyCmdEnterAt, PartyCmdAcceptRedirect, PartyCmdKickAgent,
    PartyCmdKickPlayer, PartyCmdSearchPost, PartyCmdSearchRequest, PartyCmdSearchType, PartyCmdReady, TradeCmdAgree,
    TradeCmdAddItem, TradeCmdSubmit, TradeCmdUnaccept, TradeCmdRemoveItem, TradeCmdRevoke, TradeCmdAccept>();

}  // namespace
