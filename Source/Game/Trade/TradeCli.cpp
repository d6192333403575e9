/*
 * Runs the client's side of a trade between two players on one shared state, s_trade. A TradeCli
 * command notes what it is about, marks itself as pending and is sent; the server's result names
 * no command, so OnResult takes the pending one and lets Finish apply or undo it. For this to work
 * only one command may be under way at a time. Messages about the partner fill or clear his offer
 * independently of that, and a status message or a confirmed cancel ends the trade and resets the
 * state.
 */
#include "Game/Trade/TradeCli.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "Base/Log.h"
#include "Base/PropState.h"
#include "Frame/FrApi.h"
#include "Game/Item/ItemCli.h"
#include "Game/Trade/TradeInternal.h"
#include "Game/Trade/TradeWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

namespace {

struct Offer {
    u32 gold = 0;
    std::vector<TradeItem> items;
};

// Used only on this side to remember what an answer belongs to. The values aren't the message ids:
// adding an item is 3 here but 2 in TradeCmdAddItem.
enum ETradeCommand : u32 {
    TRADE_NO_COMMAND = 0,
    TRADE_CANCEL = 1,
    TRADE_ACCEPT = 2,
    TRADE_ADD_ITEM = 3,
    TRADE_UNACCEPT = 4,
    TRADE_REMOVE_ITEM = 5,
    TRADE_REVOKE_OFFER = 6,
    TRADE_SUBMIT_OFFER = 7,
};

struct TradeState {
    bool isActive = false;
    // This flag and isAccepted are set as soon as the command is sent, and taken back if the
    // server refuses.
    bool isSubmitted = false;
    bool isAccepted = false;
    u32 askedBy = 0;  // the player whose request was answered last
    u32 pending = TRADE_NO_COMMAND;
    TradeItem item = {};  // what the pending command is about
    // The gold of a submission that waits for its answer; it reaches own.gold only when the server
    // confirms.
    u32 gold = 0;
    Offer own, partners;
};
const TPropState<PROP_TRADE, TradeState> s_trade;

// Callers must have checked TradeCliIsBusy, since a pending command would be overwritten and its
// answer taken for this one's. Returns true so that it can end a chain of conditions.
template <class Command>
bool Send(ETradeCommand pending, const Command& command) {
    s_trade->pending = pending;
    GcSendMessage(command);
    return true;
}

void TellItem(TUiMsg<const u32&> msgId, u32 itemId) {
    FrameBroadcastMsg(msgId, &itemId);
}
// What was offered can be moved in the bags again.
void ReleaseOwnItems() {
    // The list is emptied before the first broadcast, so listeners already see an offer without
    // items, and a second call has nothing left to tell.
    for (const TradeItem& item : std::exchange(s_trade->own.items, {}))
        TellItem(UI_MSG_TRADE_ITEM_REMOVED, item.itemId);
}
void End() {
    // Has to come before the reset, which would drop the list without telling anybody that the
    // items are free.
    ReleaseOwnItems();
    *s_trade = {};
}

void OnRequest(const TradeMsgRequest& message) {
    // Kept until OnStarted, which tells by it whether the partner asked or the own player did.
    s_trade->askedBy = message.partnerNumber;
    GcSendMessage(TradeCmdAgree{.partnerNumber = message.partnerNumber});
}
void OnStarted(const TradeMsgStarted& message) {
    // A start during a running trade is ignored, so it can't disturb the offers.
    if (s_trade->isActive) return;
    s_trade->isActive = true;
    // If player 12 asked and the trade starts with 12, this is true; after an own request askedBy
    // is still 0 and it is false. The exchange also clears the number for the next trade.
    const bool wasAsked = std::exchange(s_trade->askedBy, 0) == message.partnerNumber;
    const UiMsgTradeStart msg{wasAsked, message.partnerNumber};
    FrameBroadcastMsg(UI_MSG_TRADE_START, &msg);
}

void Finish(u32 command, bool isDone) {
    // A copy, because a listener to the broadcasts below may already send the next command, which
    // overwrites s_trade->item.
    const TradeItem item = s_trade->item;
    switch (command) {
        case TRADE_CANCEL:
            if (isDone) End();
            break;
        case TRADE_ACCEPT:  // the partner may have taken his offer back meanwhile
            // TradeCliAccept has already set the flag, so a refusal must clear it.
            s_trade->isAccepted = isDone;
            break;
        case TRADE_ADD_ITEM:
            if (!isDone) break;
            s_trade->own.items.push_back(item);
            TellItem(UI_MSG_TRADE_ITEM_ADDED, item.itemId);
            break;
        case TRADE_UNACCEPT:
            // Taking back the acceptance takes back the submission too: afterwards
            // TradeCliSubmitOffer is possible again and TradeCliRevokeOffer isn't.
            if (isDone) s_trade->isSubmitted = s_trade->isAccepted = false;
            break;
        case TRADE_REMOVE_ITEM:
            if (!isDone) break;
            std::erase_if(s_trade->own.items, [&](const TradeItem& own) { return own.itemId == item.itemId; });
            TellItem(UI_MSG_TRADE_ITEM_REMOVED, item.itemId);
            break;
        case TRADE_REVOKE_OFFER:
            if (isDone) s_trade->isSubmitted = false;
            break;
        case TRADE_SUBMIT_OFFER:
            // With 100 in own.gold and a submission of 250, a refusal clears the flag and leaves
            // 100; only success makes it 250.
            s_trade->isSubmitted = isDone;
            if (isDone) s_trade->own.gold = s_trade->gold;
            break;
    }
}
void OnResult(const TradeMsgResult& message) {
    // Cleared before anything is broadcast, so that listeners can send their next command at once.
    // A result that arrives after the trade has ended finds no command and is dropped.
    const u32 command = std::exchange(s_trade->pending, TRADE_NO_COMMAND);
    if (command == TRADE_NO_COMMAND) return;
    Finish(command, message.isDone);
    FrameBroadcastMsg(message.isDone ? UI_MSG_TRADE_TRANSACT_DONE : UI_MSG_TRADE_TRANSACT_FAILED);
}

void OnItem(const TradeMsgItem& message) {
    // An item without a valid record is left out of the partner's offer, so the offer can show
    // fewer items than he laid out.
    if (!ItemCliValidate(message.itemId)) {
        LogMsg(LOG_ERROR, "The other player offers the unknown item %u", message.itemId);
        return;
    }
    s_trade->partners.items.push_back({message.itemId, message.count});
}
void OnGold(const TradeMsgGold& message) {
    s_trade->partners.gold = message.gold;
    FrameBroadcastMsg(UI_MSG_TRADE_PARTNER_SUBMITTED);
}
void OnAccepted(const TradeMsgAccepted&) {
    FrameBroadcastMsg(UI_MSG_TRADE_PARTNER_ACCEPTED);
}
void OnWithdrawn(const TradeMsgWithdrawn& message) {
    s_trade->partners = {};
    if (message.mustAcceptAgain) s_trade->isAccepted = false;
    FrameBroadcastMsg(UI_MSG_TRADE_PARTNER_REVOKED);
}
void OnOfferCount(const TradeMsgOfferCount& message) {
    const u32 count = message.count;
    FrameBroadcastMsg(UI_MSG_TRADE_PARTNER_OFFER_COUNT, &count);
}

void OnStatus(const TradeMsgStatus& message) {
    switch (message.status) {
        case TRADE_COMPLETE:
            // Broadcast before End, while both offers can still be read.
            FrameBroadcastMsg(UI_MSG_TRADE_COMPLETE);
            End();
            break;
        case TRADE_CLOSED:
            // Here the own items are released first, so they are free when listeners hear of the
            // closing. End then finds the list empty and doesn't announce them twice.
            ReleaseOwnItems();
            FrameBroadcastMsg(UI_MSG_TRADE_CLOSED);
            End();
            break;
        case TRADE_LOCKED:
            FrameBroadcastMsg(UI_MSG_TRADE_LOCKED);
            break;
    }
}

const CMsgModule s_messages(MSG_CHANNEL_GAME,
                            {MsgSend<TradeCmdAgree>(), MsgSend<TradeCmdCancel>(), MsgSend<TradeCmdAddItem>(),
                             MsgSend<TradeCmdSubmit>(), MsgSend<TradeCmdUnaccept>(), MsgSend<TradeCmdRemoveItem>(),
                             MsgSend<TradeCmdRevoke>(), MsgSend<TradeCmdAccept>()},
                            {MsgReceive<OnRequest>(), MsgReceive<OnStarted>(), MsgReceive<OnResult>(),
                             MsgReceive<OnItem>(), MsgReceive<OnGold>(), MsgReceive<OnAccepted>(),
                             MsgReceive<OnWithdrawn>(), MsgReceive<OnOfferCount>(), MsgReceive<OnStatus>()});

}  // namespace

// Unlike End, this broadcasts nothing.
void TradeReset() {
    *s_trade = {};
}

// The gold is that of the last confirmed submission, not of one still waiting.
TradeOffer TradeCliGetPlayerOffer() {
    return {s_trade->own.gold, s_trade->own.items};
}
TradeOffer TradeCliGetPartnerOffer() {
    return {s_trade->partners.gold, s_trade->partners.items};
}

bool TradeCliIsBusy() {
    return s_trade->pending;
}
bool TradeCliCancel() {
    if (TradeCliIsBusy()) return false;
    // Without a trade nothing is sent and nothing becomes pending.
    return !s_trade->isActive || Send(TRADE_CANCEL, TradeCmdCancel{});
}
bool TradeCliAddItem(u32 itemId, u32 count) {
    if (TradeCliIsBusy()) return false;
    // The item joins the own offer only when Finish handles a positive answer, and this is where
    // it finds it.
    s_trade->item = {itemId, count};
    return Send(TRADE_ADD_ITEM, TradeCmdAddItem{.itemId = itemId, .count = count});
}
bool TradeCliRemoveItem(u32 itemId) {
    const auto& items = s_trade->own.items;
    const auto item = std::ranges::find(items, itemId, &TradeItem::itemId);
    if (TradeCliIsBusy() || item == items.end()) return false;
    s_trade->item = *item;
    // Takes the item out with the whole count recorded for it; a part can't be removed.
    return Send(TRADE_REMOVE_ITEM, TradeCmdRemoveItem{.itemId = itemId, .count = item->count});
}
bool TradeCliSubmitOffer(u32 gold) {
    if (TradeCliIsBusy() || s_trade->isSubmitted) return false;
    s_trade->isSubmitted = true;
    s_trade->gold = gold;
    return Send(TRADE_SUBMIT_OFFER, TradeCmdSubmit{.gold = gold});
}
bool TradeCliRevokeOffer() {
    // The order matters: Send is reached only if no command is pending and an offer was submitted.
    return !TradeCliIsBusy() && s_trade->isSubmitted && Send(TRADE_REVOKE_OFFER, TradeCmdRevoke{});
}
bool TradeCliAccept() {
    if (TradeCliIsBusy()) return false;
    s_trade->isAccepted = true;
    return Send(TRADE_ACCEPT, TradeCmdAccept{});
}
bool TradeCliUnaccept() {
    return !TradeCliIsBusy() && s_trade->isAccepted && Send(TRADE_UNACCEPT, TradeCmdUnaccept{});
}
