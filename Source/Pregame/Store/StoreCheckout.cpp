#include <algorithm>
#include <utility>

#include "Base/Log.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Pregame/Store/StoreInternal.h"

// The page before a purchase and the one after it, and the amounts that both show.

namespace IUi::Store {
namespace {

class CStoreTotals : public CStoreCtl {
    static constexpr struct {
        i32 label, price;  // children
        u32 textId;
        bool isAlwaysShown;
    } ROWS[STORE_AMOUNTS] = {
        {7, 2, 34880, true}, {6, 1, 34885, false}, {5, 0, 34893, false}, {8, 3, 34883, false}, {9, 4, 34881, true}};

    void OnFrameCreate(FrameParam) override {
        for (const auto& row : ROWS) {
            AddText(row.label, row.textId, 0, {.color = UI_COLOR_SELECTED});
            FrameCreate(m_frameId, FLOWING, row.price, StorePriceProc);
        }
    }

    void OnStoreMsg(u32 msgId, FrameParam param, void*) override {
        if (msgId != STORE_TOTALS_MSG_SET) return;
        const auto& reply = *param.As<const NetShopCheckoutReply>();
        for (u32 i = 0; i < STORE_AMOUNTS; ++i) {
            const bool isShown = ROWS[i].isAlwaysShown || reply.amounts[i] > 0;
            // Currency 0 would show the prices of two others, but this is one amount.
            StorePriceInfo info{.currency = std::max(reply.currency, 1u)};
            info.prices[info.currency] = isShown ? reply.amounts[i] : 0;
            SendToChild(ROWS[i].price, STORE_PRICE_MSG_SET, &info);
            FrameShow(Child(ROWS[i].label), isShown);
            FrameShow(Child(ROWS[i].price), isShown);
        }
    }

    // Hidden rows keep their places.
    void Arrange(CMargins& margins) override {
        const f32 h = HalfLine();
        f32 priceWidth = 0;
        for (const auto& row : ROWS)
            priceWidth = std::max(priceWidth, Measure(row.price).width);
        for (const auto& row : ROWS) {
            const Size2f label =
                margins.Place(row.label, TOP | LEFT, {std::max(margins.rect.Width() - priceWidth - h, 1.0f), 0});
            const Size2f price = margins.Place(row.price, TOP | RIGHT, {priceWidth, 0});
            margins.Inset(h + std::max(label.height, price.height), TOP);
        }
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 h = HalfLine();
        Size2f labels, prices;
        f32 height = h;
        for (const auto& row : ROWS) {
            const Size2f label = Measure(row.label), price = Measure(row.price);
            labels.width = std::max(labels.width, label.width);
            prices.width = std::max(prices.width, price.width);
            height += std::max(label.height, price.height) + h;
        }
        *measure.size = {labels.width + prices.width + 3 * h, height};
    }
};

void Log(const char* function, const char* what) {
    LogMsg(LOG_DEBUG, "IUi::Store::Checkout::CCheckout::%S %S", function, what);
}

class CCheckout : public CStoreCtl {
    enum EChild : i32 { CHILD_CART = 0, CHILD_TOTALS = 3, CHILD_TEXT = 4 };
    static constexpr u32 TIMER_REPLY = 1;
    static constexpr f32 PATIENCE_SECONDS = 600;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TERMS = 37711;
        FrameCreate(m_frameId, FLOWING | STORE_CART_LIST_STYLE_CHECKOUT, CHILD_CART, StoreCartListProc);
        FrameSubclass(FrameCreate(m_frameId, FLOWING, CHILD_TOTALS, StoreTotalsProc), StorePanelProc);
        AddText(CHILD_TEXT, TEXT_TERMS);
        Subscribe({FRAME_MSG_NET, STORE_MSG_CHECKOUT_COMPLETE});
        ShowTotals();
    }

    void OnStoreMsg(u32 msgId, FrameParam, void* out) override {
        switch (msgId) {
            case STORE_CHECKOUT_MSG_GET:
                Log("FrameProc", "STORE_CHECKOUT_MSG_GET");
                return Begin(*static_cast<StoreCheckoutRequest*>(out));
            case STORE_MSG_UPDATE_CART:
                Log("FrameProc", "STORE_MSG_UPDATE_CART");
                ShowTotals();
                return SetBought(false);
            case STORE_MSG_CHECKOUT_COMPLETE:
                Log("FrameProc", "STORE_MSG_CHECKOUT_COMPLETE");
                FrameKillTimer(m_frameId, TIMER_REPLY);
                return FrameEnable(Child(CHILD_CART), true);
        }
    }

    // The store tells the player what went wrong.
    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != NET_EVENT_SHOP_CHECKOUT) return;
        const u32 error = static_cast<const NetShopCheckoutReply*>(net.data)->error;
        Log("OnFrameNet", !error                                     ? "NET_SUCCESS"
                          : error == NET_ERR_TRANSACTION_IN_PROGRESS ? "NET_ERR_TRANSACTION_IN_PROGRESS"
                                                                     : "default");
        SetBought(!error);
    }

    void OnFrameEnable(bool) override { Log("FrameProc", "FRAME_MSG_ENABLE"); }
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_REPLY) FrameNotify(m_frameId, STORE_CHECKOUT_NOTIFY_TIMEOUT);
    }

    void Arrange(CMargins& margins) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        margins.Inset(line, BOTTOM | LEFT | RIGHT);
        margins.Place(CHILD_TEXT, ROW | BOTTOM | LEFT);
        margins.Inset(2 * line, BOTTOM | TOP);  // the panels reach beyond their frames
        margins.Place(CHILD_TOTALS, COLUMN | BOTTOM | RIGHT);
        margins.Inset(2 * line, RIGHT);
        margins.Place(CHILD_CART, FILL);
    }

    void Begin(StoreCheckoutRequest& request) const {
        for (const ShopCartEntry& line : StoreGetCart().GetLines()) {
            request.productIds[request.count] = StoreGetProductId(line.entry->id);
            request.quantities[request.count++] = line.quantity;
        }
        FrameEnable(Child(CHILD_CART), false);
        FrameRestartTimer(m_frameId, TIMER_REPLY, PATIENCE_SECONDS);
    }

    // As far as the client knows them: what else there is to pay, the server's reply says.
    void ShowTotals() const {
        const CShopCart& cart = StoreGetCart();
        NetShopCheckoutReply totals{};
        totals.currency = cart.GetCurrency();
        totals.amounts[STORE_AMOUNT_GOODS] = totals.amounts[STORE_AMOUNT_TOTAL] = cart.GetTotal();
        SendToChild(CHILD_TOTALS, STORE_TOTALS_MSG_SET, &totals);
    }

    void SetBought(bool isBought) {
        if (std::exchange(m_isBought, isBought) != isBought)
            FrameNotify(m_frameId, STORE_CHECKOUT_NOTIFY_CHANGED, false);
    }

    bool m_isBought = false;
};

class CStoreConfirm : public CStoreCtl {
    enum EChild : i32 { CHILD_CONTINUE = 0, CHILD_LEAVE = 1, CHILD_TEXT = 2, CHILD_TOTALS = 3 };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CONTINUE = 38394, TEXT_LEAVE = 38393;
        AddText(CHILD_TEXT, 0, CTLTEXT_STYLE_CENTER, {.style = TEXT_STYLE_HEADER_1});
        FrameCreate(m_frameId, FLOWING, CHILD_TOTALS, StoreTotalsProc);
        AddButton(CHILD_CONTINUE, TEXT_CONTINUE, CTL_BTN_STYLE_ASPECT_6);
        AddButton(CHILD_LEAVE, TEXT_LEAVE, CTL_BTN_STYLE_ASPECT_6);
    }

    void OnStoreMsg(u32 msgId, FrameParam param, void*) override {
        constexpr u32 TEXT_THANKS = 34894;
        if (msgId != STORE_CONFIRM_MSG_SET) return;
        char16_t order[20];
        StrPrintf(order, u"%d", param.As<const NetShopCheckoutReply>()->order);
        CtlTextSetCodedText(Child(CHILD_TEXT), TextEncodeIdArgs(TEXT_THANKS, {{TEXT_STR1, order}}));
        SendToChild(CHILD_TOTALS, STORE_TOTALS_MSG_SET, param);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK || notify.childCode > CHILD_LEAVE) return;
        PlayClick();
        FrameNotify(m_frameId,
                    notify.childCode == CHILD_LEAVE ? STORE_CONFIRM_NOTIFY_LEAVE : STORE_CONFIRM_NOTIFY_CONTINUE);
    }

    void Arrange(CMargins& margins) override {
        const f32 h = HalfLine(), half = margins.rect.Width() / 2;
        margins.Inset(h, TOP | BOTTOM);
        margins.Place(CHILD_TEXT, ROW | TOP | CENTER);
        margins.Inset(5 * h, TOP);
        margins.Place(CHILD_TOTALS, ROW | TOP | CENTER);
        margins.Inset(4 * h, TOP);
        CMargins right = margins;
        right.Inset(half + h, LEFT);
        right.Place(CHILD_LEAVE, TOP | LEFT);
        margins.Inset(half + h, RIGHT);
        margins.Place(CHILD_CONTINUE, ROW | TOP | RIGHT);
    }
};

}  // namespace

u32 StoreTotalsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreTotals>(hdr, msg, out);
}

u32 StoreCheckoutProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return UiCtlProc<CCheckout>(hdr, msg, out);
    Log("FrameProc", "FRAME_MSG_CLASS_CREATE");
    *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlDefDlgProc;
    return 0;
}

u32 StoreConfirmProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreConfirm>(hdr, msg, out);
}

}  // namespace IUi::Store
