/*
 * Runs the page on which the player sells to a trader, with an inventory control that hides what
 * VnTraderBuys turns down. An added entry gets the batch size and, if it is shown, joins
 * m_unpriced; RequestPrices asks for prices in portions, and TakePrices passes the answers to the
 * entries and strikes the items off. Changes to the quoted item can end its quote through
 * OnBatchGone. The page's state decides whether a new entry is priced at once or waits for the
 * next round.
 */
#include <vector>

#include "Game/Char/CharUiMsg.h"
#include "Windows/Item/GmTipItem.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnPlayerInventory.h"
#include "Windows/Vendor/VnTrade.h"

// Selling to a trader.

namespace {

// Follows the last message of the base entry, so the two cannot collide.
constexpr u32 ENTRY_MSG_SET_UNIT = VN_TRADE_ENTRY_MSG_SET_PRICE + 1;  // value: the size of a batch

class CTradeSellEntry : public CVnTradeEntry {
    static constexpr i32 CHILD_BATCHES = CHILD_TRADE_EX;

    void OnCreateEntry() override {
        constexpr u32 TEXT_OFFER = 1062, TEXT_NO_OFFER = 1063;
        CreatePrice(0, TEXT_OFFER, TEXT_NO_OFFER);
        // The detail has no CHILD_BATCHES, which is why Refresh returns early for it.
        if (!IsDetail())
            AddText(CHILD_BATCHES, TEXT_EMPTY,
                    {.textFlags = GR_TEXT_SHADOW_DOWN_RIGHT, .styles = CTLTEXT_STYLE_VCENTER, .name = u"TxtQuantity"});
    }
    // Both the tip and the number of batches depend on the unit, so both are renewed. Passing
    // false keeps the form that was chosen when the entry was new.
    void SetUnit(u32 unit) {
        m_unit = unit;
        UpdateTip();
        Refresh(false);
    }
    void Refresh(bool isNew) override {
        CVnTradeEntry::Refresh(isNew);
        if (isNew)
            FrameSetForm(m_frameId, IsDetail()                     ? u"VnTradeSell-Item-Detail"
                                    : HasFlag(ITEM_FLAG_STACKABLE) ? u"VnTradeSell-Item"
                                                                   : u"VnTradeSell-Item-NonStackable");
        if (IsDetail()) return;
        // Counts whole batches only: 25 items in units of 10 give 2, and 9 give 0. The unit has to
        // be at least 1, which is also its value until the page sends another.
        const u32 batches = ItemCliGetQuantity(m_itemId) / m_unit;
        CtlTextSetCodedText(Child(CHILD_BATCHES), VnTextWithNumber(VN_TEXT_QUANTITY, batches));
        CtlTextSetColor(Child(CHILD_BATCHES), batches ? &UI_COLOR_SELECTED : &VN_COLOR_LACKING);
        // Left out for a single item that is sold singly, where the number would say nothing. With
        // a unit of 10 even 0 is shown, in the colour for what is lacking.
        FrameShow(Child(CHILD_BATCHES), m_unit > 1 || batches > 1);
    }
    void UpdateTip() override {
        // From a unit of 2 on, the tip is made for a stack of one batch, whatever quantity is
        // carried.
        if (m_unit < 2) return CVnTradeEntry::UpdateTip();
        const GmTipItemCount tip{m_itemId, m_unit};
        FrameSetTip(m_frameId, 0, GmTipItemStackProc, &tip, sizeof tip);
    }

    u32 m_unit = 1;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ENTRY_MSG_SET_UNIT, &CTradeSellEntry::SetUnit>(),
                                             UiOnAll(CVnTradeEntry::HANDLERS)};
};

enum EChild : i32 {
    CHILD_EXIT = 1,
    CHILD_REQUEST,
    CHILD_SELL,
    CHILD_NOTICE,
    CHILD_DETAIL,
    CHILD_INVENTORY,
    CHILD_HELP,
    CHILD_QUOTE_HELP,
};

class CTradeSellPage : public CVnTradePage {
public:
    CTradeSellPage()
        : CVnTradePage({CHAR_TRANSACTION_TRADE_SELL, CHILD_SELL, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_BOUGHT},
                       {CHILD_REQUEST, CHILD_DETAIL, CHILD_HELP, CHILD_QUOTE_HELP}) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_REQUEST = 1057, TEXT_HELP = 1058, TEXT_QUOTE_HELP = 1059;
        CreateQuoteBox(offer, {TEXT_REQUEST, TEXT_HELP, TEXT_QUOTE_HELP}, UiCtlProc<CTradeSellEntry>);
        CreateButtons(VN_TEXT_SELL, u"BtnSell");
        // The lambda captures nothing, so the trader's category travels in user and comes back as
        // its second argument.
        const VnPlayerInventoryCreate inventory{
            .hides = [](u32 itemId, u32 category) { return !VnTraderBuys(category, itemId); },
            .user = offer.trader.category,
            .entryProc = UiCtlProc<CTradeSellEntry>};
        FrameCreate(m_frameId, 0, CHILD_INVENTORY, VnPlayerInventoryProc, &inventory, u"PlayerInventory");
        FrameSetForm(m_frameId, u"VnTradeSell");
        // Entries added while the inventory is being created find STATE_NONE and are merely
        // collected; this asks for all of them together.
        RequestPrices(m_unpriced);
        Reset();
    }

    // The item is validated before its quantity is read. With a batch size of 10, a stack of 10
    // will do and one of 9 will not.
    bool HasBatch(u32 itemId) const { return ItemCliValidate(itemId) && ItemCliGetQuantity(itemId) >= m_batchSize; }
    u32 GetQuotable() const override { return HasBatch(m_selectedItemId) ? m_selectedItemId : 0; }
    FrameId GetEntry(u32 itemId) const override {
        return UiGet(Child(CHILD_INVENTORY), VN_INVENTORY_MSG_GET_ENTRY, itemId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_INVENTORY) return CVnTradePage::OnFrameNotify(notify);
        if (notify.notifyId == VN_INVENTORY_NOTIFY_ADDED) OnEntryAdded(notify.param.Value());
        if (notify.notifyId != VN_INVENTORY_NOTIFY_SELECT) return;
        m_selectedItemId = notify.param.Value();
        // A quote belongs to the item selected before, so a new selection drops it. A running
        // transaction is left alone, and so is a page that is still being opened.
        if (m_state != STATE_NONE && m_state != STATE_TRANSACTING) Reset();
    }
    void OnEntryAdded(u32 itemId) {
        FrameSendMsg(GetEntry(itemId), VN_ITEM_MSG_SET_COUNT, m_batchSize);
        FrameSendMsg(GetEntry(itemId), ENTRY_MSG_SET_UNIT, m_batchSize);
        // An entry that is not shown has its batch size by now, but no price is asked for it.
        if (!UiGet(Child(CHILD_INVENTORY), VN_INVENTORY_MSG_IS_SHOWN, itemId)) return;
        // Stays on the list even if the price is requested right away, so that OnUnlocked asks
        // again as long as no answer has come.
        m_unpriced.push_back(itemId);
        if (m_state != STATE_NONE) RequestPrices({&itemId, 1});
    }
    void OnUnlocked() override { RequestPrices(m_unpriced); }  // also of what he has just bought
    // Works from the end towards the front. If the limit were 16, 40 items would go out as 16, 16
    // and 8, the last ones first; an empty span sends nothing. The items are not struck off here,
    // since a request is not yet an answer.
    void RequestPrices(std::span<const u32> items) const {
        while (!items.empty()) {
            const std::size_t count = std::min<std::size_t>(items.size(), CHAR_MAX_TRANSACT_ITEM_COUNT);
            CharCliTransactionQuote(m_traits.service, true, 0, items.last(count), 0, {});
            items = items.first(items.size() - count);
        }
    }

    void TakePrices(const UiMsgTransactionItems& offers) {
        // The service is tested in the condition, so offers meant for another page end the loop
        // before its first round.
        for (u32 index = 0; offers.service == m_traits.service && index < offers.count; ++index) {
            ShowPrice(offers.items[index], offers.prices[index]);
            std::erase(m_unpriced, offers.items[index]);
        }
    }
    void OnRemoved(const UiMsgItemPlace& place) {
        std::erase(m_unpriced, place.itemId);
        if (place.itemId == m_quoteItemId) OnBatchGone();
    }
    void OnChanged(const u32& itemId) {
        // A stack that shrinks keeps its quote as long as it still fills a batch: with a batch
        // size of 10, going from 25 to 15 changes nothing, while going to 9 ends the quote.
        if (itemId == m_quoteItemId && !HasBatch(m_quoteItemId)) OnBatchGone();
        UpdateRequest();
    }
    // If the batch goes while a transaction is running, that counts as the sale having gone
    // through, hence the sound. The state has to be tested before Reset puts it back.
    void OnBatchGone() {
        if (m_state == STATE_TRANSACTING) PlaySound();
        Reset();
    }

    u32 m_selectedItemId = 0;
    std::vector<u32> m_unpriced;  // that the trader has named no price for

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_TRANSACTION_ITEMS, &CTradeSellPage::TakePrices>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CTradeSellPage::OnRemoved>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CTradeSellPage::OnChanged>(),
                                             UiOnAll(CVnTradePage::HANDLERS)};
};

}  // namespace

u32 VnTradeSellProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTradeSellPage>(hdr, msg, out);
}
