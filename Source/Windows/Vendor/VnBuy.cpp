/*
 * Runs a merchant's page: entries in a list and a detail frame work out their price, the largest
 * quantity and whether the player can pay. The price factor is held by the page; an entry asks for
 * it by a notification that the page answers through a pointer. An order is priced by the same
 * function as the display, so the gold offered matches the total shown.
 */
#include "Base/Math.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItemPage.h"

// A merchant's goods.

namespace {

constexpr u32 ENTRY_NOTIFY_GET_FACTOR = VN_ITEM_NOTIFY_POSSIBLE + 1;  // param f32*

u32 GetUnitPrice(u32 itemId, f32 priceFactor) {
    constexpr f32 MARKUP = 2, MOST = 1e7;  // nobody has as much, and a full stack of it still fits a u32
    // A value of 50 at factor 1.5 gives 50 * 1.5 * 2 = 150.
    return MathRoundToUnsigned(std::min(static_cast<f32>(ItemCliGetData(itemId)->value) * priceFactor * MARKUP, MOST));
}

class CBuyEntry : public CVnItem {
    enum : i32 { CHILD_GOLD = CHILD_EX, CHILD_QUANTITY };

    void OnCreateEntry() override {
        CreateGold(CHILD_GOLD, GM_GOLD_STYLE_PRICE);
        CreateQuantity(CHILD_QUANTITY);
        FrameSetForm(m_frameId, IsDetail() ? u"VnBuy-Item-Detail" : u"VnBuy-Item");
    }
    void OnGold() {
        if (IsDetail() && HasItem()) UpdateLimit(false);
    }
    void Refresh(bool isNew) override {
        CVnItem::Refresh(isNew);
        UpdateLimit(isNew);
    }

    u32 GetPrice() const {
        f32 factor = 1;
        // The page writes through the pointer before this returns; without an answer the factor
        // stays 1.
        FrameNotify(m_frameId, ENTRY_NOTIFY_GET_FACTOR, &factor);
        return GetUnitPrice(m_itemId, factor);
    }
    void UpdateLimit(bool isNew) {
        const u32 price = GetPrice();
        // With 250 gold and a price of 100 the limit is 2; with 50 gold it would be 0 and is
        // raised to 1, so the price of one still shows. A price of 0 skips the division.
        LimitQuantity(price ? std::clamp(ItemCliGetGold() / price, 1u, GetMostAtOnce()) : GetMostAtOnce(), isNew);
        OnQuantity();
    }
    void OnQuantity() override {
        const u32 total = GetQuantity() * GetPrice();
        ShowGold(total);
        TellPossible(ItemCliGetGold() >= total);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CBuyEntry::OnGold>(),
                                             UiOnAll(CVnItem::HANDLERS)};
};

class CBuyPage : public CVnStockPage {
public:
    CBuyPage() : CVnStockPage(CHAR_TRANSACTION_BUY, VN_SOUND_BOUGHT) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_HELP = 965;
        // Set before Build, because the entries created there may ask for it at once.
        m_priceFactor = offer.prices.factor;
        Build({u"VnBuy", TEXT_HELP, VN_TEXT_BUY, u"BtnBuy", UiCtlProc<CBuyEntry>}, offer);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // A row's notification arrives wrapped in one of the list, the detail frame's arrives as
        // it is.
        const FrameMsgNotify* const entry = notify.childCode == CHILD_LIST     ? CtlFrameListGetItemNotify(notify)
                                            : notify.childCode == CHILD_DETAIL ? &notify
                                                                               : nullptr;
        if (entry && entry->notifyId == ENTRY_NOTIFY_GET_FACTOR)
            *entry->param.As<f32>() = m_priceFactor;
        else
            CVnStockPage::OnFrameNotify(notify);
    }
    void OnOrder(u32 itemId, u32 quantity) override {
        Transact({.gold = quantity * GetUnitPrice(itemId, m_priceFactor)}, {0, {&itemId, 1}, {&quantity, 1}});
    }

    f32 m_priceFactor = 1;
};

}  // namespace

u32 VnBuyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CBuyPage>(hdr, msg, out);
}
