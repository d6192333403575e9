/*
 * Runs the page on which the player buys from a trader. OnOpen builds the controls, and the goods
 * come separately in a transaction message, on which Fill replaces the list, gives its entries the
 * batch size and prices and, for a trader in runes, filters them by profession. Selecting an entry
 * calls UpdateRequest, deselecting one resets the page unless a transaction is running, and
 * notifications from other children than the list and the filters go to the base page.
 */
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnIconButton.h"
#include "Windows/Vendor/VnTrade.h"

// Buying from a trader.

namespace {

class CTradeBuyEntry : public CVnTradeEntry {
    void OnCreateEntry() override {
        constexpr u32 TEXT_LAST_PRICE = 1053, TEXT_NO_PRICE = 1054;
        CreatePrice(GM_GOLD_STYLE_PRICE, TEXT_LAST_PRICE, TEXT_NO_PRICE);
        FrameSetForm(m_frameId, IsDetail() ? u"VnTradeBuy-Item-Detail" : u"VnTradeBuy-Item");
    }
};

enum EChild : i32 {
    CHILD_BUY = 1,
    CHILD_EXIT,
    CHILD_PROFESSIONS,
    // Leaves one code for each profession filter. OnFrameNotify recognises a filter button by the
    // range from CHILD_PROFESSIONS up to, but not including, this code, so nothing else may be put
    // between them. With ten filters the range would be 3 to 12 and this code 13.
    CHILD_REQUEST = CHILD_PROFESSIONS + arrsize(VN_FILTER_PROFESSIONS),
    CHILD_NOTICE,
    CHILD_GOLD,
    CHILD_DETAIL,
    CHILD_LIST,
    CHILD_GOLD_LABEL,
    CHILD_HELP,
    CHILD_QUOTE_HELP,
};

class CTradeBuyPage : public CVnTradePage {
public:
    CTradeBuyPage()
        : CVnTradePage({CHAR_TRANSACTION_TRADE_BUY, CHILD_BUY, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_BOUGHT},
                       {CHILD_REQUEST, CHILD_DETAIL, CHILD_HELP, CHILD_QUOTE_HELP}) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_REQUEST = 1050, TEXT_HELP = 1051, TEXT_HELP_TYPE_14 = 99907, TEXT_QUOTE_HELP = 1052;
        const u32 help = offer.trader.category == VN_TRADER_TYPE_14 ? TEXT_HELP_TYPE_14 : TEXT_HELP;
        CreateQuoteBox(offer, {TEXT_REQUEST, help, TEXT_QUOTE_HELP}, UiCtlProc<CTradeBuyEntry>);
        CreateButtons(VN_TEXT_BUY, u"BtnBuy");
        VnAddCarriedGold(m_frameId, CHILD_GOLD, CHILD_GOLD_LABEL, u"TxtGoldLabel");
        AddList(CHILD_LIST, u"ListItems");
        // Fill reads this when the goods arrive, and leaves the filters alone if they were never
        // created.
        m_hasProfessionButtons = offer.trader.category == VN_TRADER_RUNES;
        if (m_hasProfessionButtons)
            VnFilterCreate(m_frameId, CHILD_PROFESSIONS, VnProfessionButtonProc, VN_FILTER_PROFESSIONS, u"profBtn");
        FrameSetForm(m_frameId, u"VnTradeBuy");
        Reset();
    }

    u32 GetQuotable() const override { return VnListGetSelection(Child(CHILD_LIST)); }
    FrameId GetEntry(u32 itemId) const override { return CtlFrameListGetItemFrameId(Child(CHILD_LIST), itemId); }
    bool CanPay() const override { return ItemCliGetGold() >= m_price; }

    // The gold can change while a quote stands, so the button is judged again. In any other state
    // it is disabled, however much gold there is.
    void OnGold() { EnableAccept(m_state == STATE_HAVE_QUOTE && CanPay()); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_LIST) {
            // A deselection during a transaction must not reset the page, or the running deal
            // would lose its state.
            if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT && m_state != STATE_TRANSACTING) Reset();
            if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) UpdateRequest();
        } else if (notify.childCode >= CHILD_PROFESSIONS && notify.childCode < CHILD_REQUEST) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CHECKED) Filter(UiGet(notify.frameId, VN_FILTER_MSG_GET_VALUE));
        } else {
            CVnTradePage::OnFrameNotify(notify);
        }
    }
    void OnFailed(u32 reason) override {
        constexpr u32 REASON_SOLD_OUT = 10;
        // Worked out before Reset puts the state back. Only a failed request removes an entry: if
        // item 500 was asked for and reason 10 comes back, soldOut is 500; the same reason during
        // STATE_TRANSACTING gives 0, meaning no item.
        const u32 soldOut = reason == REASON_SOLD_OUT && m_state == STATE_REQUESTING_QUOTE ? m_quoteItemId : 0;
        Reset();
        if (GetEntry(soldOut)) CtlFrameListDeleteItem(Child(CHILD_LIST), soldOut);
    }

    void Fill(const UiMsgTransactionItems& goods) {
        // The selling page listens to the same message, so goods of another service are passed
        // over.
        if (goods.service != m_traits.service) return;
        // Comes before the clearing, so that no quote is left standing for an entry that is about
        // to go.
        Reset();
        CtlFrameListClear(Child(CHILD_LIST));
        VnListAddItems(Child(CHILD_LIST), {goods.items, goods.count}, UiCtlProc<CTradeBuyEntry>);
        for (const FrameId id : CtlFrameListGetItems(Child(CHILD_LIST)))
            FrameSendMsg(id, VN_ITEM_MSG_SET_COUNT, m_batchSize);
        // The two arrays run in parallel: items[index] costs prices[index]. The entries have been
        // added by now, so each price has one to go to.
        for (u32 index = 0; index < goods.count; ++index)
            ShowPrice(goods.items[index], goods.prices[index]);
        if (!m_hasProfessionButtons) return;
        const u32 profession = CharCliAgentGetPrimaryProfession(CharCliAgentGetControlled());
        VnFilterCheck(m_frameId, CHILD_PROFESSIONS, VN_FILTER_PROFESSIONS, profession);
        // Called directly, so the list is narrowed without relying on a notification from the
        // button just checked.
        Filter(profession);
    }
    // Hides entries instead of removing them, so another profession can be shown without asking
    // the trader again. The child code of an entry is its item id.
    void Filter(u32 profession) const {
        for (const FrameId id : CtlFrameListGetItems(Child(CHILD_LIST))) {
            const u32 itemId = static_cast<u32>(FrameGetChildCode(id));
            CtlFrameListShowItem(Child(CHILD_LIST), itemId, VnItemGetProfession(itemId) == profession);
        }
    }

    bool m_hasProfessionButtons = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_TRANSACTION_ITEMS, &CTradeBuyPage::Fill>(),
                                             UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CTradeBuyPage::OnGold>(),
                                             UiOnAll(CVnTradePage::HANDLERS)};
};

}  // namespace

u32 VnTradeBuyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTradeBuyPage>(hdr, msg, out);
}
