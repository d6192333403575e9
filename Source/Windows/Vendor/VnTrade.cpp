#include "Windows/Vendor/VnTrade.h"

#include "Ui/Controls/UiCtlPanel.h"

bool VnTraderBuys(u32 category, u32 itemId) {
    constexpr u32 FLAG_NOT_RARE = 0x20000, DYE_NONE = 0, DYE_MIXED = 1, DYE_UNKNOWN = 14;
    const ItemData& item = *ItemCliGetData(itemId);
    switch (category) {
        case VN_TRADER_DYES: {
            if (item.type != ITEM_TYPE_DYE || item.flags & ITEM_FLAG_BOUND || !VnItemHasDetail(itemId)) return false;
            const u32 color = ItemCliGetDyeColor(itemId, nullptr);
            return color != DYE_NONE && color != DYE_MIXED && color != DYE_UNKNOWN;
        }
        case VN_TRADER_MATERIALS:
            return item.type == ITEM_TYPE_MATERIAL && !(item.flags & ITEM_FLAG_BOUND) &&
                   item.flags & ITEM_FLAG_TRADER_MATERIAL;
        case VN_TRADER_TYPE_14:
        case VN_TRADER_TYPE_31:
            return item.type == category;
        case VN_TRADER_RUNES:
            return item.type == ITEM_TYPE_UPGRADE && !ItemCliGetModifierKind(itemId) &&
                   !(item.flags & ITEM_FLAG_SALVAGE_ASKS);
        case VN_TRADER_RARE_MATERIALS:
            return item.type == ITEM_TYPE_MATERIAL &&
                   !(item.flags & (ITEM_FLAG_BOUND | ITEM_FLAG_TRADER_MATERIAL | FLAG_NOT_RARE));
    }
    return false;
}

// ---- Entries ----

void CVnTradeEntry::CreatePrice(u32 detailGoldStyles, u32 labelText, u32 unknownText) {
    CreateGold(CHILD_GOLD, IsDetail() ? detailGoldStyles : FRAME_STYLE_HIDDEN);
    if (IsDetail()) return;
    AddText(CHILD_GOLD_LABEL, labelText,
            {.color = UI_COLOR_DISABLED, .styles = CTLTEXT_STYLE_RIGHT, .name = u"TxtGoldLabel"});
    AddText(CHILD_GOLD_UNKNOWN, unknownText, {.styles = CTLTEXT_STYLE_RIGHT, .name = u"TxtGoldUnknown"});
}

void CVnTradeEntry::SetPrice(u32 price) {
    ShowGold(price);
    if (IsDetail()) return;
    FrameShow(m_goldId, price);
    FrameShow(Child(CHILD_GOLD_UNKNOWN), !price);
}

// ---- Pages ----

void CVnTradePage::CreateQuoteBox(const CharTransactionService& offer, const VnTradeTexts& texts,
                                  FrameMsgProc entryProc) {
    constexpr i32 CHILD_BACKGROUND = 0;
    m_batchSize = std::max(offer.trader.batchSize, 1u);
    const FrameId backgroundId = FrameCreate(m_frameId, 0, CHILD_BACKGROUND, UiCtlPanelProc, {}, u"QuoteBackground");
    FrameSetClassFlags(backgroundId, UiCtlPanelProc, UI_PANEL_LIGHT, 0);
    FrameSetLayer(backgroundId, -1);
    AddButton(m_codes.request, texts.request, 0, u"BtnRequestQuote");
    FrameCreate(m_frameId, VN_ITEM_STYLE_DETAIL, m_codes.detail, entryProc, {}, u"ItemDetail");
    AddText(m_codes.help, texts.help, {.name = u"TxtHelp"});
    AddText(m_codes.quoteHelp, texts.quoteHelp,
            {.styles = CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, .name = u"TxtHelpQuote"});
}

void CVnTradePage::Reset() {
    if (IsQuoting()) CharCliTransactionCancel(m_traits.service);
    m_state = STATE_IDLE;
    m_isIssued = false;
    m_quoteItemId = m_price = 0;
    ShowQuote(false);
    UpdateRequest();
}

void CVnTradePage::UpdateRequest() const {
    Enable(m_codes.request, m_state == STATE_IDLE && GetQuotable());
}

void CVnTradePage::ShowQuote(bool show) const {
    const FrameId detailId = Child(m_codes.detail);
    VnShowDetail(detailId, show ? m_quoteItemId : 0);
    FrameSendMsg(detailId, VN_ITEM_MSG_SET_COUNT, m_batchSize);
    FrameSendMsg(detailId, VN_TRADE_ENTRY_MSG_SET_PRICE, m_price);
    FrameShow(Child(m_codes.request), !show);
    FrameShow(Child(m_codes.quoteHelp), !show);
    EnableAccept(show && CanPay());
}

void CVnTradePage::ShowPrice(u32 itemId, u32 price) const {
    if (const FrameId id = GetEntry(itemId)) FrameSendMsg(id, VN_TRADE_ENTRY_MSG_SET_PRICE, price);
}

void CVnTradePage::RequestQuote() {
    if (m_state != STATE_IDLE || !GetQuotable()) return;
    m_quoteItemId = GetQuotable();
    const std::span<const u32> item(&m_quoteItemId, 1), none;
    if (!CharCliTransactionQuote(m_traits.service, false, 0, IsPurchase() ? none : item, 0, IsPurchase() ? item : none))
        return;
    m_state = STATE_REQUESTING_QUOTE;
    m_isIssued = true;  // it may be refused
    UpdateRequest();
}

void CVnTradePage::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.childCode != m_codes.request) return CVnPage::OnFrameNotify(notify);
    if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) RequestQuote();
}

void CVnTradePage::OnQuote(const UiMsgTransactionQuote& quote) {
    if (m_state != STATE_REQUESTING_QUOTE || quote.itemId != m_quoteItemId) return;
    m_state = STATE_HAVE_QUOTE;
    m_isIssued = false;
    m_price = quote.price;
    ShowQuote(true);
}

void CVnTradePage::OnAccept() {
    if (m_state != STATE_HAVE_QUOTE) return;
    const VnGoods gold{.gold = m_price}, batch{.items = {&m_quoteItemId, 1}};
    if (!(IsPurchase() ? Transact(gold, batch) : Transact(batch, gold))) return;
    m_state = STATE_TRANSACTING;
    EnableAccept(false);
}

void CVnTradePage::OnDone() {
    if (m_state == STATE_TRANSACTING) ShowPrice(m_quoteItemId, m_price);
    Reset();
}

void CVnTradePage::OnFrameDestroy() {
    if (IsQuoting()) CharCliTransactionCancel(m_traits.service);
}
