/*
 * Keeps the list of items offered in a trade and shows it as a row of slots with a summary text
 * above. The slots handle the mouse and the drags but leave the list to the cart, which they ask
 * and tell through notifications. An item dropped on a slot goes to AddItem, which may first open
 * the split dialog and is called again with its answer. Each change of m_items is followed by
 * Show, and what the player adds or removes is reported to the parent. The parent can also add,
 * remove, disable and lock by messages.
 */
#include "Windows/Item/GmTradeCart.h"

#include <algorithm>
#include <vector>

#include "Frame/Controls/CtlTextMl.h"
#include "Game/Chat/CommCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Item/GmItemSplit.h"

namespace {

// Sent by a slot to the cart. The queries are answered through the data pointer before FrameNotify
// returns, as Ask reads the answer right after it.
enum ESlotNotify : u32 {
    SLOT_NOTIFY_QUERY_DISABLED = FRAME_NOTIFY_EX,  // data u32*
    SLOT_NOTIFY_QUERY_TAKES,                       // param: an item; data u32*
    SLOT_NOTIFY_CHANGE,                            // param: the item to add, or 0 to remove the slot's
};

class CCartSlot : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmCtlItemImageProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    bool Ask(u32 notifyId, u32 itemId = 0) const {
        u32 answer = 0;
        FrameNotify(m_frameId, notifyId, itemId, &answer);
        return answer;
    }
    void SetFlag(u32 flag, bool isSet) {
        m_flags = isSet ? m_flags | flag : m_flags & ~flag;
        FrameSendMsg(m_frameId, GM_CTL_ITEM_MSG_SET_FLAGS, m_flags);
    }
    static u32 GetObstacle(u32 itemId) {  // the text that says why it can't be given, or 0
        constexpr u32 TEXT_BOUND = 60322, TEXT_NOT_IN_BAGS = 60767;
        if (ItemCliGetData(itemId)->flags & ITEM_FLAG_BOUND) return TEXT_BOUND;
        return ItemCliIsCarriedBagSlot(ItemCliGetItemBagSlot(itemId)) && !ItemCliIsOpenBag(itemId) ? 0
                                                                                                   : TEXT_NOT_IN_BAGS;
    }

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        SetFlag(GM_CTL_ITEM_COUNT, true);
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override { GmItemSetDropCursor(m_frameId, drag.accept.Value()); }
    void OnFrameDragEnd(const FrameMsgDrag& drag) override {
        FrameClearCursor(m_frameId);
        SetFlag(GM_CTL_ITEM_TAKEN, false);
        // The slot may show another item by the end of the drag, because removals move the list
        // up; the comparison keeps such an item from being removed instead.
        if (drag.accept.Value() == GM_ITEM_DROP_TAKE && drag.data.Value() == GmCtlItemGetItem(m_frameId))
            FrameNotify(m_frameId, SLOT_NOTIFY_CHANGE, 0);
    }
    void OnFrameDragHover(bool isTarget) override {
        SetFlag(GM_CTL_ITEM_HIGHLIGHT, isTarget && !Ask(SLOT_NOTIFY_QUERY_DISABLED));
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        const u32 itemId = GmItemDragGetItem(drag, drag.dragType == GM_DRAG_BAG ? GM_DRAG_BAG : GM_DRAG_ITEM);
        // An item that is already in the cart leaves the answer as it was. One with an obstacle is
        // answered with a refusal, which OnFrameDrop turns into an error text with the reason.
        if (itemId && !Ask(SLOT_NOTIFY_QUERY_DISABLED) && Ask(SLOT_NOTIFY_QUERY_TAKES, itemId))
            GmItemDragAnswer(drag) = GetObstacle(itemId) ? GM_ITEM_DROP_REFUSED : GM_ITEM_DROP_MOVE;
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        if (GmItemDragAnswer(drag) != GM_ITEM_DROP_REFUSED)
            return FrameNotify(m_frameId, SLOT_NOTIFY_CHANGE, drag.data);
        GmItemDragAnswer(drag) = GM_ITEM_DROP_NONE;
        CommCliPostCodedText(COMM_ERROR, TextEncodeId(GetObstacle(drag.data.Value())));
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button || Ask(SLOT_NOTIFY_QUERY_DISABLED)) return;
        // A double click asks for removal and returns before the press is recorded, so this click
        // doesn't begin a drag.
        if (mouse.flags & EVENT_MOUSE_DOUBLE_CLICK) return FrameNotify(m_frameId, SLOT_NOTIFY_CHANGE, 0);
        m_press.Down(mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (!m_press.IsDragDue(mouse.point) || !GmCtlItemGetItem(m_frameId)) return;
        m_press.BeginDrag(m_frameId, GM_DRAG_CART_ITEM, GmCtlItemGetItem(m_frameId), GmCtlItemGetStackCount(m_frameId));
        SetFlag(GM_CTL_ITEM_TAKEN, true);
    }
    void OnFrameMouseUp(const FrameMsgMouse&) override { m_press.Up(); }

    u32 m_flags = 0;
    CGmItemPress m_press;
};

// Entry n of m_items belongs to slot n, and the list never grows beyond GM_TRADE_CART_SLOTS.
// Removing an entry moves the later ones up by a slot.
class CTradeCart : public CUiCtl {
public:
    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {  // one message answers by its result
        if (hdr->msgId != GM_TRADE_CART_MSG_ADD) return UiCtlProc<CTradeCart>(hdr, msg, out);
        // An item added by the parent enters a disabled cart too and causes no notification back.
        // With a count of 0 for a stack the dialog still opens and the result is false.
        return UiCtlPtr<CTradeCart>(hdr)->AddItem(*static_cast<const GmItemCount*>(msg), false);
    }

private:
    static constexpr f32 DISABLED_OPACITY = 0.6f;

    FrameId GetSlot(u32 index) const { return Child(GM_TRADE_CART_CHILD_SLOTS + static_cast<i32>(index)); }
    std::size_t Find(u32 itemId) const {  // the count for none
        return static_cast<std::size_t>(std::ranges::find(m_items, itemId, &GmItemCount::itemId) - m_items.begin());
    }

    void OnFrameCreate(FrameParam) override {
        m_summaryId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, GM_TRADE_CART_CHILD_SUMMARY, CtlTextMlProc);
        for (u32 index = 0; index < GM_TRADE_CART_SLOTS; ++index)
            FrameCreate(m_frameId, 0, GM_TRADE_CART_CHILD_SLOTS + static_cast<i32>(index), UiCtlProc<CCartSlot>);
        SetDisabled(FrameTestStyles(m_frameId, GM_TRADE_CART_STYLE_DISABLED));
    }

    void SetDisabled(bool isDisabled) {
        m_isDisabled = isDisabled;
        for (u32 index = 0; index < GM_TRADE_CART_SLOTS; ++index)
            FrameSetOpacity(GetSlot(index), isDisabled ? DISABLED_OPACITY : 1);
    }
    void SetLocked(bool isLocked) { m_isLocked = isLocked; }
    void RemoveAll() {
        // Going from the end, an erased entry doesn't shift those still to be visited: 3 items go
        // as 2, 1, 0. In a locked cart Remove declines each of them.
        for (std::size_t index = m_items.size(); index--;)
            Remove(index, true);
    }
    // The parent asked for this removal, so it isn't notified. For an unknown item Find gives the
    // size of the list, which Remove ignores.
    void RemoveRefused(u32 itemId) { Remove(Find(itemId), false); }
    void OnRemoved(const UiMsgItemPlace& place) { Remove(Find(place.itemId), true); }
    void OnChanged(const u32& itemId) { RefreshItem(itemId); }

    bool AddItem(GmItemCount item, bool playerAdded) {
        constexpr u32 TEXT_OFFER = 1097, TEXT_HOW_MANY = 1098;
        // These tests run again when the split dialog answers, so a cart that was filled or
        // disabled in the meantime turns the item away.
        if (m_items.size() >= GM_TRADE_CART_SLOTS || !ItemCliValidate(item.itemId) || (playerAdded && m_isDisabled))
            return false;
        // A count of 0 means that the number is still open: a stack asks the player, while a
        // single item goes on and becomes 1 in the clamp below.
        if (!item.count && ItemCliGetQuantity(item.itemId) > 1) {
            GmItemSplitOpen(m_frameId, GM_TRADE_CART_CHILD_SPLIT, item.itemId, TEXT_OFFER, TEXT_HOW_MANY);
            return false;
        }
        item.count = std::clamp(item.count, 1u, ITEM_STACK_SIZE_MAX);
        m_items.push_back(item);
        Show();
        if (playerAdded) FrameNotify(m_frameId, GM_TRADE_CART_NOTIFY_ADDED, &item);
        return true;
    }
    void Remove(std::size_t index, bool notifies) {
        if (m_isLocked || index >= m_items.size()) return;
        const GmItemCount item = m_items[index];
        m_items.erase(m_items.begin() + static_cast<std::ptrdiff_t>(index));
        Show();
        if (notifies) FrameNotify(m_frameId, GM_TRADE_CART_NOTIFY_REMOVED, &item);
    }
    void RefreshItem(u32 itemId) {
        if (Find(itemId) == m_items.size()) return;
        // An item for which ItemCliIsOpenBag has become true is one that GetObstacle would turn
        // away, so it leaves the cart and the parent is told.
        if (ItemCliValidate(itemId) && ItemCliIsOpenBag(itemId)) return Remove(Find(itemId), true);
        Show();
    }
    void Show() const {
        constexpr u32 TEXT_ONE = 75295;
        TArray<char16_t> summary;
        // Begins with a valid coded text, so that an empty cart also has something to give the
        // summary.
        TextEncodeIdToBuffer(summary, TEXT_EMPTY);
        for (u32 index = 0; index < GM_TRADE_CART_SLOTS; ++index) {
            const GmItemCount item = index < m_items.size() ? m_items[index] : GmItemCount{};
            GmCtlItemSetItem(GetSlot(index), item.itemId);
            FrameSendMsg(GetSlot(index), GM_CTL_ITEM_MSG_SET_STACK_COUNT, item.count);
            if (!ItemCliValidate(item.itemId)) continue;
            const char16_t* name;
            ItemCliGetInfoText(item.itemId, GM_ITEM_INFO_ALL, item.count, 0, &name, nullptr);
            if (index) TextAppendIdArgsToBuffer(summary, TEXT_LITERAL, {{TEXT_STR1, u". "}});
            TextAppendCodedToBuffer(summary,
                                    item.count == 1 ? TextEncodeIdArgs(TEXT_ONE, {{TEXT_CODED1, name}}) : name);
        }
        CtlTextMlSetCodedText(m_summaryId, summary.Data());
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == GM_TRADE_CART_CHILD_SPLIT && notify.notifyId == GM_ITEM_SPLIT_NOTIFY_OK) {
            // OK is disabled at a count of 0, so this second call has a number and doesn't open
            // the dialog again.
            AddItem(*notify.param.As<const GmItemCount>(), true);
        } else if (notify.childCode >= GM_TRADE_CART_CHILD_SLOTS) {
            // In a change, 0 means removal, and the index comes from the slot's code:
            // GM_TRADE_CART_CHILD_SLOTS + 2 is entry 2. An empty slot gives an index past the
            // list, which Remove ignores.
            const u32 itemId = notify.param.Value();
            if (notify.notifyId == SLOT_NOTIFY_QUERY_DISABLED)
                *notify.data.As<u32>() = m_isDisabled;
            else if (notify.notifyId == SLOT_NOTIFY_QUERY_TAKES)
                *notify.data.As<u32>() = Find(itemId) == m_items.size();
            else if (notify.notifyId == SLOT_NOTIFY_CHANGE && itemId)
                AddItem({itemId, 0}, true);
            else if (notify.notifyId == SLOT_NOTIFY_CHANGE && !m_isDisabled)
                Remove(static_cast<std::size_t>(notify.childCode - GM_TRADE_CART_CHILD_SLOTS), true);
        }
    }

    void Arrange(CUiRoom& room) override {
        constexpr UiSize SLOT{52, 64};
        const f32 gap = FrameGetTextHeight(m_frameId) / 2, width = GM_TRADE_CART_SLOTS * SLOT.width + 2 * gap;
        room.FitWidth(width, width);
        room.Inset(gap);
        room.Top(GM_TRADE_CART_CHILD_SUMMARY);
        room.Gap(gap);
        for (i32 slot = 0; slot < i32{GM_TRADE_CART_SLOTS}; ++slot)
            room.TopLeft(GM_TRADE_CART_CHILD_SLOTS + slot, SLOT);
    }

    FrameId m_summaryId = 0;
    std::vector<GmItemCount> m_items;
    // Bars the player from adding and removing, while messages from the parent still work.
    bool m_isDisabled = false;
    // Stops removals of any origin, even when the item itself has gone; adding stays possible.
    bool m_isLocked = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_TRADE_CART_MSG_REMOVE_ALL, &CTradeCart::RemoveAll>(),
                                             UiOn<GM_TRADE_CART_MSG_REMOVE, &CTradeCart::RemoveRefused>(),
                                             UiOn<GM_TRADE_CART_MSG_SET_DISABLED, &CTradeCart::SetDisabled>(),
                                             UiOn<GM_TRADE_CART_MSG_SET_LOCKED, &CTradeCart::SetLocked>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CTradeCart::OnRemoved>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CTradeCart::OnChanged>(),
                                             UiOn<UI_MSG_ICON_CHANGED, &CTradeCart::RefreshItem>()};
};

}  // namespace

u32 GmTradeCartProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CTradeCart::FrameProc(hdr, msg, out);
}
