/*
 * Carries out what windows, drags and dialog answers want done with items, mostly by calls into
 * the item and character clients. Where the player has to be asked, a function opens a question
 * under a control code and returns, and GmViewOnItemNotify goes on from there when the answer
 * arrives under that code. What the answer needs travels in the notification, in the user data of
 * the question's frame, or in a static set by the request. A drop passes up to two questions,
 * first the one about the marketplace, then the one about quantity or a trade. Tools and upgrades
 * run as a series of messages that share s_pendingTool and s_upgrade.
 */
#include <algorithm>

#include "Base/Time.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Chat/CommCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Mission/MsCli.h"
#include "Game/Trade/TradeCli.h"
#include "GameView/GmViewInternal.h"
#include "Net/NetCli.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiIcon.h"
#include "Windows/Inventory/Inv.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Item/GmItemSplit.h"
#include "Windows/Item/MarpConfirmRemoval.h"

// What the view does with items: it carries out what their windows ask for, and asks the player where that is needed.
// An item may be gone by the time that he answers.

namespace {

constexpr u32 TEXT_DROP_ITEMS = 806, TEXT_ASK_DROP_ITEMS = 807, TEXT_MOVE_ITEMS = 26460, TEXT_ASK_MOVE_ITEMS = 26461;

// Set by UI_MSG_TOOL_PENDING and read when UI_MSG_SALVAGE_OPEN arrives, so the first message has
// to come before the second.
UiMsgItemUse s_pendingTool;
UiMsgItemMove s_listedMove;  // of something on the marketplace, until the player has answered
// Filled in stages: the request sets all of it, the step adds the replaced item, and the
// confirmation dialog gets its address. It is static because it has to last across these messages.
UiMsgUpgradeRequest s_upgrade;

// ---- Dropping and moving ----

void GmViewAskSellOrDrop(FrameId view, u32 itemId) {
    constexpr u32 TEXT_OFFERED = 1111, TEXT_JUST_TRADED = 1112, WARY_MS = 60000;
    // A stack first goes to the split window, whose OK comes back as CONTROL_SPLIT_DROP_ITEM and
    // ends in Drop.
    if (ItemCliGetQuantity(itemId) > 1) {
        GmItemSplitOpen(view, CONTROL_SPLIT_DROP_ITEM, itemId, TEXT_DROP_ITEMS, TEXT_ASK_DROP_ITEMS);
        return;
    }
    const bool isOffered = std::ranges::count(TradeCliGetPlayerOffer().items, itemId, &TradeItem::itemId);
    // A single item goes without a question only if it is not in the player's offer and the last
    // trade is a minute or more ago. After a trade at 100000 ms, a drop at 159999 still asks and
    // one at 160000 does not.
    if (!isOffered && TimeGetMs() - g_gmView.lastTradeMs >= WARY_MS) return CharCliDropItem(itemId);
    // The item id given here is read back from the frame's user data when the player says yes.
    DlgMsgInvalidatePresses(GmItemAsk(view, CONTROL_ASK_DROP_TRADED, GM_ITEM_ASK_YES_NO | DLG_MSG_STYLE_IMAGE_0,
                                      GmItemTextAbout(isOffered ? TEXT_OFFERED : TEXT_JUST_TRADED, itemId), itemId));
}

// Called with the player's answer, so it checks the item and the map once more: both may have
// changed while the question was open.
void Drop(u32 itemId, u32 quantity) {
    if (ItemCliValidate(itemId) && GmViewIsGameMap()) CharCliDropItem(itemId, quantity);
}

void Move(FrameId view, const UiMsgItemMove& move) {
    // Without a question the whole stack moves. The lower bound of 1 keeps the count from being 0
    // when the item client reports no quantity.
    if (!move.asksQuantity)
        return GmItemMoveToBag(move.itemId, std::max(ItemCliGetQuantity(move.itemId), 1u), move.bagSlot, move.cell);
    const GmItemSplitSlot slot{move.bagSlot, move.cell};
    // The split window keeps the destination while it is open, and MoveSplit fetches it from
    // there, so nothing about this move has to be stored here.
    FrameSendMsg(GmItemSplitOpen(view, CONTROL_SPLIT_MOVE_ITEM, move.itemId, TEXT_MOVE_ITEMS, TEXT_ASK_MOVE_ITEMS),
                 GM_ITEM_SPLIT_MSG_SET_SLOT, &slot);
}

// Despite the name it answers UI_MSG_ITEM_MOVE. When MarpConfirmRemoval returns false there is
// nothing to wait for and the move goes ahead. When it returns true the answer comes later under
// the code passed in, and the move is kept until then.
void GmViewItemDropRequest(const GmViewMsg& msg) {
    const auto& move = msg.As<UiMsgItemMove>();
    const i32 code = move.asksQuantity ? CONTROL_ASK_SPLIT : CONTROL_ASK_MOVE;
    if (!MarpConfirmRemoval(msg.view, code, {move.itemId, 0, MARP_REMOVAL_MOVE})) return Move(msg.view, move);
    s_listedMove = move;
}

// The notification brings only the item and the count, and the target slot is asked from the
// window that sent it. It therefore has to run while that frame still exists.
void MoveSplit(const FrameMsgNotify& notify) {
    const auto& item = *notify.param.As<const GmItemCount>();
    GmItemSplitSlot slot;
    FrameSendMsg(notify.frameId, GM_ITEM_SPLIT_MSG_GET_SLOT, {}, &slot);
    GmItemMoveToBag(item.itemId, item.count, slot.bagSlot, slot.cell);
}

void OnEquipRequest(const GmViewMsg& msg) {
    const auto [itemId, agentId] = msg.As<UiMsgItemEquipRequest>();
    if (!MarpConfirmRemoval(msg.view, CONTROL_ASK_EQUIP, {itemId, 0, MARP_REMOVAL_EQUIP}))
        return GmItemEquip(itemId, agentId);
    // The answer to the question carries the item but not who is to wear it, so the agent is
    // attached to the question's frame. GmViewOnItemNotify reads it back before it equips.
    FrameSetUserData(FrameGetChild(msg.view, CONTROL_ASK_EQUIP), agentId);
}

// The first thing that a new player picks up shows him where it went.
void OnPickedUp(const GmViewMsg& msg) {
    constexpr u32 FIRST_WORLD = 1, TYPE_COINS = 20;
    const u32 itemId = msg.param.Value();
    if (!PrefGetFlag(PREF_FLAG_PICKUP_OPENS_INVENTORY)) return;
    if (MissionCliGetMapWorld() == FIRST_WORLD) {
        if (!ItemCliValidate(itemId)) return;
        // These two kinds return before the flag is cleared, so the next item picked up gets
        // another chance to open the bag.
        if (const u32 type = ItemCliGetData(itemId)->type; type == ITEM_TYPE_BUNDLE || type == TYPE_COINS) return;
        FrameSendMsg(DialogShowBeside(msg.view, DLG_INVENTORY), INV_MSG_OPEN_BAG, 0);
    }
    // Outside the first world this is reached without opening anything, so a character who is
    // already further on is not shown the inventory later either.
    PrefSetFlag(PREF_FLAG_PICKUP_OPENS_INVENTORY, false);
}

void OnBagAdded(const GmViewMsg& msg) {
    // PREF_FLAGS is the answer for a bag that has no flag of its own, and it must not be used as a
    // flag.
    if (const u32 pref = InvGetBagPref(msg.As<UiMsgBag>().bagSlot); pref != PREF_FLAGS) PrefSetFlag(pref, true);
}

// ---- Tools and upgrades ----

void GmViewUseItemTool(const GmViewMsg& msg) {
    // The tests below run from the most to the least decisive: items that are gone, nothing to
    // gain, a tool for materials only, an item that has to be asked about, one that needs the
    // salvage window, and the plain case.
    constexpr u32 TEXT_NOTHING = 2516, TEXT_ASK_VALUABLE = 31618, TEXT_ASK_UNKNOWN = 44178;
    const auto [targetId, toolId] = s_pendingTool;
    DialogShow(msg.view, DLG_SALVAGE, false);  // its answer would go to this item
    // The question may be late, and a tool whose item has vanished is cancelled so that its use
    // does not stay pending.
    if (!ItemCliValidate(targetId) || !ItemCliValidate(toolId)) return ItemCliToolCancel();
    const u32 flags = ItemCliGetData(targetId)->flags;
    const auto ask = [&](i32 code, u32 text) {
        UiAsk(msg.view, code, DLG_MSG_STYLE_IMAGE_1, GmItemTextAbout(text, targetId));
    };
    // Neither materials nor upgrades: the player gets an error line in the chat, and the pending
    // use ends here.
    if (!InvGivesMaterials(targetId) && !(flags & ITEM_FLAG_UPGRADES)) {
        const UiMsgChatText error{COMM_ERROR, TextEncodeId(TEXT_NOTHING)};
        FrameBroadcastMsg(UI_MSG_CHAT_TEXT, &error);
        ItemCliToolCancel();
    } else if (ItemCliGetTool(toolId) == INV_TOOL_SALVAGE_MATERIALS) {
        // This kind of tool never opens the salvage window. Only a valuable item delays it, by a
        // question whose yes leads to the same ItemCliToolConfirm.
        flags& INV_FLAGS_VALUABLE ? ask(CONTROL_ASK_TOOL_CONFIRM, TEXT_ASK_VALUABLE) : ItemCliToolConfirm();
    } else if (flags & ITEM_FLAG_SALVAGE_ASKS) {
        // Tested before the upgrades, so an item with both flags gets this question and not the
        // window. Its yes is ItemCliToolAccept, unlike that of the question above.
        ask(CONTROL_ASK_TOOL_ACCEPT, TEXT_ASK_UNKNOWN);
    } else if (flags & (ITEM_FLAG_UPGRADES | INV_FLAGS_VALUABLE)) {
        DialogShow(msg.view, DLG_SALVAGE, true, msg.param);
    } else {
        // What is left gives materials, has no upgrades and is not valuable, so nothing has to be
        // asked.
        ItemCliToolConfirm();
    }
}

// Begins an upgrade with the target only. The component follows in OnUpgradeStep, once
// UI_MSG_UPGRADE_STEP has come.
void OnUpgradeRequest(const GmViewMsg& msg) {
    s_upgrade = msg.As<UiMsgUpgradeRequest>();
    ItemCliUpgradeStart(ItemCliGetInventoryId(s_upgrade.targetItemId), s_upgrade.targetItemId);
}

void OnUpgradeStep(const GmViewMsg& msg) {
    s_upgrade.replacedItemId = msg.As<UiMsgUpgradeStep>().replacedItem;
    // The component may have gone since the request. Declining then ends the upgrade that
    // OnUpgradeRequest started.
    if (!ItemCliValidate(s_upgrade.componentItemId)) return ItemCliUpgradeDecline();
    ItemCliUpgradeStep(ItemCliGetInventoryId(s_upgrade.componentItemId), s_upgrade.componentItemId);
}

// The dialog is a template argument so that each instance has the plain signature which the rows
// of the table take.
template <u32 dialog>
void Close(const GmViewMsg& msg) {
    DialogShow(msg.view, dialog, false);
}
void RenewIcon(const GmViewMsg& msg) {
    UiIconReleaseItem(msg.As<UiMsgItem>().itemId);
}

// Pairs each message with its handler. Both tool prompts are accepted at once, without a question.
// The functions without captures turn into plain pointers, which lets the table be constant.
constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_BAG_ADDED, OnBagAdded},
    {UI_MSG_ITEM_PICKED_UP, OnPickedUp},
    {UI_MSG_ITEM_MOVE, GmViewItemDropRequest},
    {UI_MSG_ITEM_EQUIP, OnEquipRequest},

    {UI_MSG_ITEM_REMOVED, [](const GmViewMsg& msg) { UiIconRelease(msg.As<UiMsgItemPlace>().itemId); }},
    {UI_MSG_ITEM_RECORD_REMOVED, [](const GmViewMsg& msg) { UiIconRelease(msg.As<UiMsgItem>().itemId); }},
    {UI_MSG_ITEM_CHANGED, RenewIcon},
    {UI_MSG_ITEM_ICON_REQUEST, RenewIcon},

    {UI_MSG_TOOL_PENDING, [](const GmViewMsg& msg) { s_pendingTool = msg.As<UiMsgItemUse>(); }},
    {UI_MSG_SALVAGE_OPEN, GmViewUseItemTool},
    {UI_MSG_SALVAGE_CLOSE, Close<DLG_SALVAGE>},
    {UI_MSG_TOOL_PROMPT_1, [](const GmViewMsg&) { ItemCliToolAccept(); }},
    {UI_MSG_TOOL_PROMPT_2, [](const GmViewMsg&) { ItemCliToolAccept(); }},
    {UI_MSG_UPGRADE_REQUEST, OnUpgradeRequest},
    {UI_MSG_UPGRADE_STEP, OnUpgradeStep},
    {UI_MSG_UPGRADE_CONFIRM_OPEN,
     [](const GmViewMsg& msg) { DialogShow(msg.view, DLG_INV_UPGRADE, true, &s_upgrade); }},
    {UI_MSG_UPGRADE_CONFIRM_CLOSE, Close<DLG_INV_UPGRADE>},
};

// ---- The inventory and the window of all bags never show the same bag ----

void OnInventoryNotify(FrameId view, const FrameMsgNotify& notify) {
    // A bag chosen in the inventory closes the window of all bags. The query is answered through
    // the pointer in its parameter, with 1 while that window exists and 0 otherwise.
    if (notify.notifyId == INV_NOTIFY_BAG_CHOSEN)
        DialogShow(view, DLG_INV_AGGREGATE, false);
    else if (notify.notifyId == INV_NOTIFY_QUERY_BLOCKED)
        *notify.param.As<u32>() = DialogGetFrame(view, DLG_INV_AGGREGATE) != 0;
    else if (notify.notifyId == INV_NOTIFY_EQUIP_SETS)
        DialogToggle(view, DLG_INV_EQUIP_SET);
    else if (notify.notifyId == INV_NOTIFY_PVP_ITEMS)
        GmViewTogglePvpItems(view);
}

void OnAllBagsNotify(FrameId view, const FrameMsgNotify& notify) {
    const FrameId inventoryId = DialogGetFrame(view, DLG_INVENTORY);
    // The window of all bags also goes when the whole view does, and then the inventory must not
    // be opened or changed any more.
    if (!inventoryId || FrameIsDestroying(view)) return;
    if (notify.notifyId == FRAME_NOTIFY_CREATE) FrameSendMsg(inventoryId, INV_MSG_OPEN_PACK);
    if (notify.notifyId != FRAME_NOTIFY_DESTROY) return;
    // On the Steam Deck the inventory closes together with the other window. Elsewhere it stays
    // and shows a bag again.
    if (GcPlatformIsSteamDeck())
        DialogShow(view, DLG_INVENTORY, false);
    else
        FrameSendMsg(inventoryId, INV_MSG_REOPEN_BAG);
}

}  // namespace

std::span<const GmViewReaction> GmViewGetItemReactions() {
    return s_reactions;
}

void GmViewDropOnWorld(FrameId view, const FrameMsgDrag& drag) {
    constexpr u32 TEXT_DROP_GOLD = 808, TEXT_ASK_DROP_GOLD = 809;
    if (drag.dragType == GM_DRAG_ITEM || drag.dragType == GM_DRAG_BAG) {
        const u32 itemId = drag.data.Value();
        // A yes to this question comes back as CONTROL_ASK_DROP and goes on with the same call as
        // here, so a listed item may be asked about twice.
        if (!MarpConfirmRemoval(view, CONTROL_ASK_DROP, {itemId, 0, MARP_REMOVAL_DROP}))
            GmViewAskSellOrDrop(view, itemId);
        return;
    }
    if (drag.dragType != GM_DRAG_GOLD) return;
    // Below 2 there is no amount to choose, so no window opens.
    if (ItemCliGetGold() < 2) return CharCliDropGold(1);
    GmGoldSplitOpen(view, CONTROL_SPLIT_DROP_GOLD, 0, TEXT_ASK_DROP_GOLD, TEXT_DROP_GOLD);
}

void GmViewOpenBag(FrameId view, u32 bagSlot) {
    if (DialogGetFrame(view, DLG_INVENTORY) || MissionCliIsMapChapter5()) return;  // an open one has the keys itself
    // DialogShow returns the frame it opened, so the bag can be chosen in it right away.
    FrameSendMsg(DialogShow(view, DLG_INVENTORY, true), INV_MSG_OPEN_BAG, bagSlot);
}

void GmViewTogglePvpItems(FrameId view) {
    if (CharCliIsPvpCharacter() && GmViewIsOutpost()) GmViewShowDialogOrMenu(view, DLG_PVP_ITEM_CREATE);
}

// The second half of each question: the child code tells which one is answered, and notifications
// that are not an answer pass without effect.
void GmViewOnItemNotify(FrameId view, const FrameMsgNotify& notify) {
    // A yes counts only while the item still exists. The marketplace question sends the item's id
    // as its parameter.
    const auto mayLeaveMarketplace = [&notify] {
        return notify.notifyId == MARP_CONFIRM_NOTIFY_YES && ItemCliValidate(notify.param.Value());
    };
    const bool isYes = notify.notifyId == DLG_MSG_NOTIFY_BTN_6, isNo = notify.notifyId == DLG_MSG_NOTIFY_BTN_4;
    switch (notify.childCode) {
        case DialogGetCode(DLG_INVENTORY):
            return OnInventoryNotify(view, notify);
        case DialogGetCode(DLG_INV_AGGREGATE):
            return OnAllBagsNotify(view, notify);
        case CONTROL_ASK_DROP:
            if (mayLeaveMarketplace()) GmViewAskSellOrDrop(view, notify.param.Value());
            return;
        case CONTROL_ASK_EQUIP:
            if (mayLeaveMarketplace()) GmItemEquip(notify.param.Value(), FrameGetUserData(notify.frameId).Value());
            return;
        case CONTROL_ASK_MOVE:
        case CONTROL_ASK_SPLIT:
            // The notification does not say where the item was to go, so the stored request is
            // used for both codes.
            if (mayLeaveMarketplace()) Move(view, s_listedMove);
            return;
        case CONTROL_ASK_DROP_TRADED:
            if (isYes) Drop(FrameGetUserData(notify.frameId).Value(), 0);
            return;
        case CONTROL_ASK_TOOL_CONFIRM:
        case CONTROL_ASK_TOOL_ACCEPT:
            // The two questions differ only in what yes does. No cancels the tool in either case,
            // and anything else leaves it pending.
            if (isYes) notify.childCode == CONTROL_ASK_TOOL_ACCEPT ? ItemCliToolAccept() : ItemCliToolConfirm();
            if (isNo) ItemCliToolCancel();
            return;
        case CONTROL_SPLIT_DROP_GOLD:
            if (notify.notifyId == GM_GOLD_SPLIT_NOTIFY_OK) CharCliDropGold(notify.param.Value());
            return;
        case CONTROL_SPLIT_DROP_ITEM:
            // The pointer is formed for each notification but followed only after OK, since others
            // need not carry an item.
            if (const auto* item = notify.param.As<const GmItemCount>(); notify.notifyId == GM_ITEM_SPLIT_NOTIFY_OK)
                Drop(item->itemId, item->count);
            return;
        case CONTROL_SPLIT_MOVE_ITEM:
            if (notify.notifyId == GM_ITEM_SPLIT_NOTIFY_OK) MoveSplit(notify);
            return;
    }
}
