/*
 * Opens, updates and closes the windows in which the player deals with others: talks, skill
 * places, vendors and trades. Messages reach the reactions through a table, and the reactions work
 * mainly through the Dialog functions. Talks and vendors share g_gmView.interactionAgent, which
 * BeginTalk sets and OnActionCleared compares with the target. The trade keeps its state in its
 * own window, which is asked for the partner and for whether a trade is on.
 */
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliService.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MsCli.h"
#include "Game/Trade/TradeCli.h"
#include "GameView/GmViewInternal.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Core/GmWalk.h"
#include "Windows/Vendor/VnFrame.h"

// Dealing with others: talks, vendors, and the trade with another player.

namespace {

// ---- Talks ----

void BeginTalk(FrameId view, u32 agentId) {
    // The windows of the previous talk must go before the caller opens the new one, or this would
    // close that one again.
    DialogCloseTransient(view);
    g_gmView.interactionAgent = agentId;
}

// A message without text, null or empty, ends the talk: the window closes, the credits come back
// and the dealings that hang on the talk are closed with it.
void OnNpcInteract(const GmViewMsg& msg) {
    const auto& talk = msg.As<UiMsgNpcInteract>();
    const bool hasText = talk.text && talk.text[0];
    if (hasText) BeginTalk(msg.view, talk.agentId);
    DialogShow(msg.view, DLG_NPC_INTERACT, hasText, msg.param);
    GmViewShowCredits(msg.view, !hasText);
    if (hasText) return;
    for (const u32 dialog : {DLG_VENDOR, DLG_HAIR_STYLE, DLG_MERCENARY_ROSTER})  // who leaves ends the dealing, too
        DialogShow(msg.view, dialog, false);
}

void OnSkillPlace(const GmViewMsg& msg) {
    BeginTalk(msg.view, msg.As<UiMsgSkillPlace>().agentId);
    DialogShow(msg.view, DLG_SKILL_PLACE, true, msg.param);
}

void OnActionCleared(const GmViewMsg& msg) {
    // If the agent of the talk is still the target, the windows stay open.
    if (AvGetTarget() != g_gmView.interactionAgent) DialogCloseTransient(msg.view);
    GmWalkSuspend();
}

// ---- Vendors; the user data of the window tells that it is big ----

void MakeVendorBig(FrameId view, FrameId id) {
    FrameSetUserData(id, true);
    FrameSetPosition(id, {});  // wherever the small one stood
    FrameSetForm(view, u"GmView-Vendor-Big");
    FrameSetClassFlags(id, UiCtlDlgProc, UI_DLG_QUIET, 0);
}

// One window can gather several services: the first message opens it and the next ones add to it.
// An offer marked isNew closes the old window first, so that it starts empty.
void GmViewOpenVendor(const GmViewMsg& msg) {
    const auto& offer = msg.As<CharTransactionService>();
    if (!VnHasPage(offer.service)) return;
    const u32 dialog = offer.service == CHAR_TRANSACTION_GUILD_ADJUST_FACTION ? DLG_VENDOR_INTERACT : DLG_VENDOR;
    if (offer.isNew) DialogShow(msg.view, dialog, false);
    // Must be asked after the closing above, since a window just closed counts as new and then
    // gets its talk, place and title.
    const bool isNew = !DialogGetFrame(msg.view, dialog);
    if (isNew) BeginTalk(msg.view, offer.agentId);
    const FrameId id = isNew ? DialogShow(msg.view, dialog, true) : DialogGetFrame(msg.view, dialog);
    if (!id) return;

    if (offer.service == CHAR_TRANSACTION_GUILD_REGISTER || offer.service == CHAR_TRANSACTION_GUILD_TABARD) {
        if (!FrameGetUserData(id)) MakeVendorBig(msg.view, id);
    } else if (isNew && dialog == DLG_VENDOR) {
        FrameSetForm(msg.view, u"GmView-Vendor");
        DialogApplyPrefPosition(id, true, true, GM_WINDOW_PREF_VENDOR);
    }
    if (isNew) FrameSetTitle(id, GmViewGetAgentName(offer.agentId));
    FrameSendMsg(id, VENDOR_MSG_ADD_SERVICE, msg.param);
    GmViewShowCredits(msg.view, false);  // until the dealing is over
}

// ---- The trade ----

u32 AskTradeWindow(FrameId view, u32 msgId) {
    // Stays 0 if no window answers, which callers read as no partner and no trade.
    u32 answer = 0;
    GmViewSend(view, DialogGetCode(DLG_TRADE), msgId, {}, &answer);
    return answer;
}

void OnTradeStart(const GmViewMsg& msg) {
    const auto& start = msg.As<UiMsgTradeStart>();
    if (!CharCliPlayerGetAgent(start.partnerNumber)) return;
    GmViewRememberPlayer(start.partnerNumber, FRIEND_CATEGORY_TRADE);
    constexpr u32 FILE_SOUND_PROMPT = 134899;
    // A mere prompt opens without taking the gamepad's focus, while a trade that has begun also
    // opens the inventory.
    if (start.prompt) {
        UiPlaySound(FILE_SOUND_PROMPT);
        DialogShowBeside(msg.view, DLG_TRADE, msg.param);
    } else {
        GmViewBeginTrade(msg.view);
        DialogShow(msg.view, DLG_TRADE, true, msg.param);
    }
    // Comes last because making a window applies the form GmView-Dialog to the view.
    FrameSetForm(msg.view, start.prompt ? u"GmView-Trade-Prompt" : u"GmView-Trade");
}

// With a trade window open for player 5, asking 5 again just shows that window; asking 7 cancels
// the old trade, closes the window and then sends the new request.
void OnTradeRequest(const GmViewMsg& msg) {
    const u32 agentId = msg.param.Value();
    const u32 player = AvGetPlayerId(agentId);
    if (!AvValidate(agentId) || !player) return;  // he has left meanwhile
    if (const FrameId id = DialogGetFrame(msg.view, DLG_TRADE)) {
        if (AskTradeWindow(msg.view, TRADE_WINDOW_MSG_GET_PARTNER) == player) {
            FrameSendMsg(id, TRADE_WINDOW_MSG_SHOW);
            return;
        }
        if (!TradeCliCancel()) return;  // a command is under way: the trade goes on, and needs its window
        DialogShow(msg.view, DLG_TRADE, false);
    }
    CharCliRequestTrade(agentId);
}

void OnTargetChanged(const GmViewMsg& msg) {
    // The button is offered only while no trade is on, so its state depends on the window as well
    // as on the target.
    const bool canTrade =
        GmViewIsOtherFriendlyPlayer(AvGetTarget()) && !AskTradeWindow(msg.view, TRADE_WINDOW_MSG_IS_TRADING);
    GmViewSetShow(msg.view, CONTROL_TRADE_BUTTON, canTrade, SHOW_TYPE_GAME);
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_NPC_INTERACT, OnNpcInteract},     {UI_MSG_SKILL_PLACE_OPEN, OnSkillPlace},
    {UI_MSG_ACTION_CLEARED, OnActionCleared}, {UI_MSG_CHAR_TRANSACTION_SERVICE, GmViewOpenVendor},
    {UI_MSG_TRADE_START, OnTradeStart},       {UI_MSG_TRADE_REQUEST, OnTradeRequest},
    {UI_MSG_TARGET_CHANGED, OnTargetChanged},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetDealReactions() {
    return s_reactions;
}

// An agent that isn't a player has player number 0 and fails at once; so do the own player and an
// enemy.
bool GmViewIsOtherFriendlyPlayer(u32 agentId) {
    const u32 player = AvGetPlayerId(agentId);
    return player && player != MissionCliGetPlayerId() && AvGetAllegiance(agentId) != CHAR_ALLEGIANCE_ENEMY;
}

void GmViewBeginTrade(FrameId view) {
    DialogShow(view, DLG_INVENTORY, true);
    FrameSetForm(view, u"GmView-Trade");
    GmViewSetShow(view, CONTROL_TRADE_BUTTON, false, SHOW_TYPE_GAME);
}
