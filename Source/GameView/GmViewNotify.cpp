#include "Base/Time.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Party/PartyCli.h"
#include "GameView/GmMobile.h"
#include "GameView/GmProximity.h"
#include "GameView/GmViewInternal.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiPlacementContainer.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCoreAction.h"
#include "Windows/Core/GmCtlVirtualJoystick.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Hud/GmMissionStatus.h"
#include "Windows/WorldMap/GmMapWindow.h"
#include "Windows/WorldMap/GmMapWorld.h"

// What the children tell the view.

namespace {

void GmViewOnDialogNotify(FrameId view, u32 dialog, const FrameMsgNotify& notify) {
    if (notify.notifyId == FRAME_NOTIFY_CLOSE) DialogShow(view, dialog, false);
}

void OnPartyMenuChoice(FrameId view, const FrameMsgNotify& notify) {
    const u32* const words = notify.param.As<const u32>();
    if (words[0] && words[2] && GmViewSend(view, CONTROL_PARTY_MAIN, PARTY_WINDOW_MSG_MENU_CHOICE, notify.param))
        DialogShow(view, DLG_PARTY_CONTEXT_MENU, false);
}

void OnProximityAct(FrameId, const FrameMsgNotify& notify) {
    const auto& choice = *notify.param.As<const UiMsgProximity>();
    CoreActionPerformWorld(choice.action, choice.agentId, true);
}

void OnTradeClosed(FrameId view, const FrameMsgNotify&) {
    GmViewSetShow(view, CONTROL_TRADE_BUTTON, GmViewIsOtherFriendlyPlayer(AvGetTarget()), SHOW_TYPE_GAME);
}

void OnEnterRefusalRead(FrameId view, const FrameMsgNotify&) {
    if (!PartyCliIsActive()) return;
    if (PartyCliIsLeader()) DialogShow(view, DLG_PARTY_BATTLE, true);
    const FrameId status = UiPlacementContainerGetItem(FrameGetChild(view, CONTROL_MISSION_STATUS), 0);
    FrameSendMsg(status, GM_MISSION_STATUS_MSG_PARTY_WAIT, true);
}

template <i32 code, u32 msgId>
void Forward(FrameId view, const FrameMsgNotify& notify) {
    GmViewSend(view, code, msgId, notify.param);
}

constexpr u32 ANY_NOTIFY = ~0u;

void ShowCredits(FrameId view, const FrameMsgNotify&) {
    GmViewShowCredits(view, true);
}

struct Listener {
    i32 childCode;
    u32 notifyId;
    void (*answer)(FrameId view, const FrameMsgNotify& notify);
};
constexpr Listener s_listeners[] = {
    // The HUD
    {CONTROL_LEVEL_PROGRESS, FRAME_NOTIFY_EX,
     [](FrameId view, const FrameMsgNotify&) { DialogShow(view, DLG_DECK_BUILDER, true); }},
    {CONTROL_PROXIMITY, PROXIMITY_NOTIFY_ACT, OnProximityAct},
    {CONTROL_CAMERA_SWIPE, ANY_NOTIFY, GmViewOnSwipeNotify},
    {CONTROL_JOYSTICK, GM_JOYSTICK_NOTIFY_MOVE,
     [](FrameId view, const FrameMsgNotify& notify) {
         GmViewSetWalkStick(view, notify.param.As<const GmJoystickState>()->output);
     }},
    {CONTROL_JOYSTICK, GM_JOYSTICK_NOTIFY_HELD,
     [](FrameId view, const FrameMsgNotify& notify) {
         if (!notify.param) GmViewSetWalkStick(view, {});
     }},
    {CONTROL_ASK_RETURN_HOME, DLG_MSG_NOTIFY_BTN_6,
     [](FrameId, const FrameMsgNotify&) { FrameBroadcastMsg(UI_MSG_TRAVEL_RETURN_MAP); }},

    // Touch screens
    {CONTROL_MOBILE_ACTIONS, MOBILE_ACTION_NOTIFY_INTERACT,
     [](FrameId, const FrameMsgNotify&) { GmViewOnWorldSelect(AvGetTarget(), false, 0); }},
    {CONTROL_MOBILE_ACTIONS, MOBILE_ACTION_NOTIFY_COMMAND,
     [](FrameId view, const FrameMsgNotify& notify) {
         GmViewOnKeyCommand(view, {notify.param.Value(), 0, 0});
     }},
    {CONTROL_MOBILE_BACK, CTL_BTN_NOTIFY_CLICK,
     [](FrameId view, const FrameMsgNotify&) { GmViewShowDialogOrMenu(view, DLG_INVENTORY); }},

    // Maps
    {DialogGetCode(DLG_MAP_WINDOW), MAP_WINDOW_NOTIFY_CLICK, Forward<CONTROL_COMPASS, COMPASS_MSG_PLACE_AT>},
    {CONTROL_WORLD_MAP, WORLD_MAP_NOTIFY_CLOSE,
     [](FrameId view, const FrameMsgNotify&) { GmViewWorldMap(view, false); }},

    // The trade
    {CONTROL_TRADE_BUTTON, CTL_BTN_NOTIFY_CLICK,
     [](FrameId, const FrameMsgNotify&) { FrameBroadcastMsg(UI_MSG_TRADE_REQUEST, AvGetTarget()); }},
    {DialogGetCode(DLG_NPC_INTERACT), FRAME_NOTIFY_DESTROY, ShowCredits},
    {DialogGetCode(DLG_VENDOR), FRAME_NOTIFY_DESTROY, ShowCredits},
    {DialogGetCode(DLG_VENDOR_INTERACT), FRAME_NOTIFY_DESTROY, ShowCredits},
    {DialogGetCode(DLG_TRADE), FRAME_NOTIFY_DESTROY, OnTradeClosed},
    {DialogGetCode(DLG_TRADE), TRADE_WINDOW_NOTIFY_TRADED,
     [](FrameId, const FrameMsgNotify&) { g_gmView.lastTradeMs = TimeGetMs(); }},
    {DialogGetCode(DLG_TRADE), TRADE_WINDOW_NOTIFY_ACCEPTED,
     [](FrameId view, const FrameMsgNotify&) { GmViewBeginTrade(view); }},

    // The start menu
    {CONTROL_START_MENU, ANY_NOTIFY, GmViewOnStartMenuNotify},

    // The party
    {CONTROL_PARTY_MAIN, ANY_NOTIFY, GmViewOnPartyWindowNotify},
    {CONTROL_PARTY_SPAWNED, ANY_NOTIFY, GmViewOnPartyWindowNotify},
    {DialogGetCode(DLG_PARTY_CONTEXT_MENU), PARTY_MENU_NOTIFY_CHOICE, OnPartyMenuChoice},
    {DialogGetCode(DLG_SELECT_MISSION), FRAME_NOTIFY_DESTROY, Forward<CONTROL_PARTY_MAIN, PARTY_WINDOW_MSG_SELECTING>},
    {DialogGetCode(DLG_SELECT_MISSION), SELECT_MISSION_NOTIFY_CHOSEN,
     Forward<CONTROL_PARTY_MAIN, PARTY_WINDOW_MSG_MISSION_CHOSEN>},
    {CONTROL_ENTER_REFUSED, UI_ERROR_NOTIFY_CLOSED, OnEnterRefusalRead},
};

}  // namespace

void GmViewOnNotify(FrameId view, const FrameMsgNotify& notify) {
    if (notify.childCode >= CONTROL_DIALOG && notify.childCode < DialogGetCode(DLGS))
        GmViewOnDialogNotify(view, static_cast<u32>(notify.childCode - CONTROL_DIALOG), notify);
    if (notify.childCode >= CONTROL_START_ICON && notify.childCode < CONTROL_START_ICON_TERM)
        return GmViewOnStartIconNotify(view, notify);
    GmViewOnItemNotify(view, notify);
    for (const Listener& row : s_listeners)
        if (row.childCode == notify.childCode && (row.notifyId == notify.notifyId || row.notifyId == ANY_NOTIFY))
            return row.answer(view, notify);
}
