/*
 * Shows the cart with its expected totals before a purchase, and the order number with the
 * server's amounts after it. Both pages feed the same totals frame with a NetShopCheckoutReply;
 * the checkout page fills one in itself from the cart. Asking the checkout page for its request
 * also locks the cart and starts a timer, and the completion message undoes both. Whether the
 * purchase succeeded comes separately, with the network event, and any later change to the cart
 * clears that result.
 */
#include <algorithm>
#include <utility>

#include "Base/Log.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDef.h"
#include "Pregame/Store/StoreInternal.h"

// The page before a purchase and the one after it, and the amounts that both show.

namespace IUi::Store {
namespace {

class CStoreTotals : public CUiCtl {
    struct Row {
        i32 label, price;  // children
        u32 textId;
        bool isAlwaysShown;
    };
    // Indexed like reply.amounts and also the order from top to bottom, so the rows can't be moved
    // without the amounts. Prices are children 0 to 4, and each label's code is its price's plus
    // 5.
    static constexpr Row ROWS[STORE_AMOUNTS] = {
        {7, 2, 34880, true}, {6, 1, 34885, false}, {5, 0, 34893, false}, {8, 3, 34883, false}, {9, 4, 34881, true}};

    void OnFrameCreate(FrameParam) override {
        for (const Row& row : ROWS) {
            AddText(row.label, row.textId, {.color = UI_COLOR_SELECTED});
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, row.price, StorePriceProc);
        }
    }

    void Set(const NetShopCheckoutReply& reply) {
        for (u32 i = 0; i < STORE_AMOUNTS; ++i) {
            // An amount of 0 or less hides its row unless the row is always shown.
            const bool isShown = ROWS[i].isAlwaysShown || reply.amounts[i] > 0;
            // Currency 0 would show the prices of two others, but this is one amount.
            StorePriceInfo info{.currency = std::max(reply.currency, 1u)};
            // Only the slot of the chosen currency is filled, which is the one that the price text
            // is made from. A hidden row is set to 0 so that an old amount does not widen the
            // column.
            info.prices[info.currency] = isShown ? reply.amounts[i] : 0;
            Send(ROWS[i].price, STORE_PRICE_MSG_SET, &info);
            FrameShow(Child(ROWS[i].label), isShown);
            FrameShow(Child(ROWS[i].price), isShown);
        }
    }

    // Hidden rows keep their places.
    void Arrange(CUiRoom& room) override {
        // One width for all prices, that of the widest, makes a straight column: with prices 40
        // and 55 wide, both get 55 and the labels end at the same edge.
        const f32 h = FrameGetTextHeight(m_frameId) / 2, priceWidth = GetWidth(&Row::price);
        for (const Row& row : ROWS) {
            // The row is cut from a copy, so that room itself only moves down, by the Gap below.
            CUiRoom line = room;
            line.TopRight(row.price, {.width = priceWidth});
            line.Inset(h, FRAME_MARGIN_RIGHT);
            line.Top(row.label);
            room.Gap(GetHeight(row) + h);
        }
    }
    // Must agree with Arrange and therefore counts hidden rows too. Five rows 16 high with h = 8
    // need 8 + 5 * 24 = 128.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 h = FrameGetTextHeight(m_frameId) / 2;
        f32 height = h;
        for (const Row& row : ROWS)
            height += GetHeight(row) + h;
        *measure.size = {GetWidth(&Row::label) + GetWidth(&Row::price) + 3 * h, height};
    }

    // The member pointer picks the column, &Row::label or &Row::price, so one loop serves both.
    f32 GetWidth(i32 Row::*child) const {
        f32 width = 0;
        for (const Row& row : ROWS)
            width = std::max(width, FrameMeasure(Child(row.*child), {}).width);
        return width;
    }
    // The taller of label and price decides, so that neither runs into the next row.
    f32 GetHeight(const Row& row) const {
        return std::max(FrameMeasure(Child(row.label), {}).height, FrameMeasure(Child(row.price), {}).height);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_TOTALS_MSG_SET, &CStoreTotals::Set>()};
};

void Log(const char* function, const char* what) {
    LogMsg(LOG_DEBUG, "IUi::Store::Checkout::CCheckout::%S %S", function, what);
}

class CCheckout : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

private:
    enum EChild : i32 { CHILD_CART = 0, CHILD_TOTALS = 3, CHILD_TEXT = 4 };
    static constexpr u32 TIMER_REPLY = 1;
    static constexpr f32 PATIENCE_SECONDS = 600;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TERMS = 37711;
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | STORE_CART_LIST_STYLE_CHECKOUT, CHILD_CART, StoreCartListProc);
        FrameSubclass(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TOTALS, StoreTotalsProc), StorePanelProc);
        AddText(CHILD_TEXT, TEXT_TERMS);
        // This sends to CHILD_TOTALS, so it has to come after that child is created.
        ShowTotals();
    }

    // A changed cart is no longer the one that was bought, so the result is dropped along with the
    // old totals.
    void OnCart() {
        Log("FrameProc", "STORE_MSG_UPDATE_CART");
        ShowTotals();
        SetBought(false);
    }
    // Undoes what Begin did, whether the purchase worked or not; the outcome itself is handled in
    // OnFrameNet.
    void OnReply() {
        Log("FrameProc", "STORE_MSG_CHECKOUT_COMPLETE");
        FrameKillTimer(m_frameId, TIMER_REPLY);
        Enable(CHILD_CART, true);
    }

    // The store tells the player what went wrong.
    void OnFrameNet(const FrameMsgNet& net) override {
        // The code has to be checked before the cast, since it tells what net.data points to.
        if (net.code != NET_EVENT_SHOP_CHECKOUT) return;
        const u32 error = static_cast<const NetShopCheckoutReply*>(net.data)->error;
        Log("OnFrameNet", !error                                     ? "NET_SUCCESS"
                          : error == NET_ERR_TRANSACTION_IN_PROGRESS ? "NET_ERR_TRANSACTION_IN_PROGRESS"
                                                                     : "default");
        // Error 0 means bought, and every other value means not bought; the names above serve the
        // log only.
        SetBought(!error);
    }

    void OnFrameEnable(bool) override { Log("FrameProc", "FRAME_MSG_ENABLE"); }
    // Only tells the parent that the reply is overdue. The cart stays locked until OnReply.
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_REPLY) FrameNotify(m_frameId, STORE_CHECKOUT_NOTIFY_TIMEOUT);
    }

    // Works from the bottom up: the terms, then the totals at the right, and last the cart, which
    // takes whatever is left.
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Inset(line, FRAME_MARGIN_BOTTOM | UI_EDGES_H);
        room.Bottom(CHILD_TEXT);
        room.Inset(2 * line, UI_EDGES_V);  // the panels reach beyond their frames
        room.BottomRight(CHILD_TOTALS);
        room.Inset(2 * line, FRAME_MARGIN_RIGHT);
        room.Rest(CHILD_CART);
    }

    // Answers STORE_CHECKOUT_MSG_GET but is more than a getter: each call also locks the cart and
    // restarts the wait for a reply.
    StoreCheckoutRequest Begin() const {
        Log("FrameProc", "STORE_CHECKOUT_MSG_GET");
        StoreCheckoutRequest request;
        for (const ShopCartEntry& line : StoreGetCart().GetLines()) {
            request.productIds[request.count] = StoreGetProductId(line.entry->id);
            // The count goes up only in this second statement, so a line's product and quantity
            // share one index.
            request.quantities[request.count++] = line.quantity;
        }
        // Keeps the cart on screen the same as the one in the request until the reply has come.
        Enable(CHILD_CART, false);
        FrameRestartTimer(m_frameId, TIMER_REPLY, PATIENCE_SECONDS);
        return request;
    }

    // As far as the client knows them: what else there is to pay, the server's reply says.
    void ShowTotals() const {
        const CShopCart& cart = StoreGetCart();
        // Starts at zero, so the amounts that are not set below hide their rows, except those that
        // are always shown.
        NetShopCheckoutReply totals{};
        totals.currency = cart.GetCurrency();
        totals.amounts[STORE_AMOUNT_GOODS] = totals.amounts[STORE_AMOUNT_TOTAL] = cart.GetTotal();
        Send(CHILD_TOTALS, STORE_TOTALS_MSG_SET, &totals);
    }

    // Notifies only when the value flips, so editing a cart that was never bought stays silent.
    void SetBought(bool isBought) {
        if (std::exchange(m_isBought, isBought) != isBought)
            FrameNotify(m_frameId, STORE_CHECKOUT_NOTIFY_CHANGED, false);
    }

    bool m_isBought = false;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<STORE_CHECKOUT_MSG_GET, &CCheckout::Begin>(), UiOn<STORE_MSG_UPDATE_CART, &CCheckout::OnCart>(),
        UiOn<STORE_MSG_CHECKOUT_COMPLETE, &CCheckout::OnReply>(), UiOn<FRAME_MSG_NET, &CCheckout::OnFrameNet>()};
};

class CStoreConfirm : public CUiCtl {
    enum EChild : i32 { CHILD_CONTINUE = 0, CHILD_LEAVE = 1, CHILD_TEXT = 2, CHILD_TOTALS = 3 };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CONTINUE = 38394, TEXT_LEAVE = 38393;
        AddText(CHILD_TEXT, TEXT_EMPTY, {.textStyle = TEXT_STYLE_HEADER_1, .styles = CTLTEXT_STYLE_CENTER});
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TOTALS, StoreTotalsProc);
        AddButton(CHILD_CONTINUE, TEXT_CONTINUE, CTL_BTN_STYLE_ASPECT_6);
        AddButton(CHILD_LEAVE, TEXT_LEAVE, CTL_BTN_STYLE_ASPECT_6);
    }

    void Set(const NetShopCheckoutReply& reply) {
        constexpr u32 TEXT_THANKS = 34894;
        // A 32-bit number takes at most 11 characters with its sign, plus the terminator, so 20 is
        // enough.
        char16_t order[20];
        StrPrintf(order, u"%d", reply.order);
        CtlTextSetCodedText(Child(CHILD_TEXT), TextEncodeIdArgs(TEXT_THANKS, {{TEXT_STR1, order}}));
        Send(CHILD_TOTALS, STORE_TOTALS_MSG_SET, &reply);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The two buttons have the lowest child codes, so one comparison leaves out the text and
        // the totals. A new button needs this test changed.
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK || notify.childCode > CHILD_LEAVE) return;
        PlayClick();
        FrameNotify(m_frameId,
                    notify.childCode == CHILD_LEAVE ? STORE_CONFIRM_NOTIFY_LEAVE : STORE_CONFIRM_NOTIFY_CONTINUE);
    }

    void Arrange(CUiRoom& room) override {
        const f32 h = FrameGetTextHeight(m_frameId) / 2, half = room.GetRect().Width() / 2;
        room.Inset(h, UI_EDGES_V);
        room.TopMiddle(CHILD_TEXT);
        room.Gap(5 * h);
        room.TopMiddle(CHILD_TOTALS);
        room.Gap(4 * h);
        // Copied before room is narrowed, because each button gets its own half. At width 600 with
        // h = 8, the left button ends at 292 and the right one starts at 308.
        CUiRoom right = room;
        right.Inset(half + h, FRAME_MARGIN_LEFT);
        right.TopLeft(CHILD_LEAVE);
        room.Inset(half + h, FRAME_MARGIN_RIGHT);
        room.TopRight(CHILD_CONTINUE);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_CONFIRM_MSG_SET, &CStoreConfirm::Set>()};
};

}  // namespace

u32 StoreTotalsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreTotals>(hdr, msg, out);
}

u32 StoreCheckoutProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) Log("FrameProc", "FRAME_MSG_CLASS_CREATE");
    return UiCtlProc<CCheckout>(hdr, msg, out);
}

u32 StoreConfirmProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreConfirm>(hdr, msg, out);
}

}  // namespace IUi::Store
