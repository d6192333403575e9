/*
 * Gives the buying and the selling page their common ground: one state, the quoted item, its price
 * and the batch size, beside a list entry that takes its last known price by message. A derived
 * page supplies the selected item through GetQuotable and the entry's frame through GetEntry. Both
 * the refresh message and a failure lead to Reset. Handler tables chain, as each class lists its
 * own messages and then takes over those of its base.
 */
#pragma once
#include "Windows/Vendor/VnItem.h"
#include "Windows/Vendor/VnPage.h"

// Traders deal in batches and have no fixed prices: the player asks for a quote, and may take it while it stands.

enum EVnTraderCategory : u32 {
    VN_TRADER_DYES = 10,
    VN_TRADER_MATERIALS = 11,
    VN_TRADER_TYPE_14 = 14,
    VN_TRADER_TYPE_31 = 31,
    VN_TRADER_RUNES = 257,
    VN_TRADER_RARE_MATERIALS = 258,
};
bool VnTraderBuys(u32 category, u32 itemId);

// An entry with the last price that is known.
constexpr u32 VN_TRADE_ENTRY_MSG_SET_PRICE = VN_ITEM_MSG_EX;  // value; 0: unknown
class CVnTradeEntry : public CVnItem {
protected:
    // CHILD_TRADE_EX is the first code left to derived entries. A new child belongs before it, so
    // that theirs move along and none collide.
    enum : i32 { CHILD_GOLD = CHILD_EX, CHILD_GOLD_LABEL, CHILD_GOLD_UNKNOWN, CHILD_TRADE_EX };
    void CreatePrice(u32 detailGoldStyles, u32 labelText, u32 unknownText);

private:
    void SetPrice(u32 price);

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_TRADE_ENTRY_MSG_SET_PRICE, &CVnTradeEntry::SetPrice>(),
                                             UiOnAll(CVnItem::HANDLERS)};
};

struct VnTradeCodes {
    i32 request, detail, help, quoteHelp;
};
struct VnTradeTexts {
    u32 request, help, quoteHelp;
};

class CVnTradePage : public CVnPage {
protected:
    enum EState { STATE_NONE, STATE_IDLE, STATE_REQUESTING_QUOTE, STATE_HAVE_QUOTE, STATE_TRANSACTING };

    CVnTradePage(const VnPageTraits& traits, const VnTradeCodes& codes) : CVnPage(traits), m_codes(codes) {}

    virtual u32 GetQuotable() const = 0;  // the selected item, if it can be asked for
    virtual FrameId GetEntry(u32 itemId) const = 0;
    // The buying page compares the player's gold with m_price here; a sale costs no gold, so the
    // selling page keeps this answer.
    virtual bool CanPay() const { return true; }

    void CreateQuoteBox(const CharTransactionService& offer, const VnTradeTexts& texts, FrameMsgProc entryProc);
    void Reset();
    void UpdateRequest() const;
    void ShowPrice(u32 itemId, u32 price) const;
    // True while a quote is awaited or stands; a running transaction does not count.
    bool IsQuoting() const { return m_state == STATE_REQUESTING_QUOTE || m_state == STATE_HAVE_QUOTE; }

    void OnFrameNotify(const FrameMsgNotify& notify) override;
    // The reason is dropped here. A page that needs it overrides this and has to call Reset
    // itself.
    void OnFailed(u32) override { Reset(); }

    EState m_state = STATE_NONE;
    u32 m_quoteItemId = 0;
    u32 m_price = 0;
    u32 m_batchSize = 1;

private:
    bool IsPurchase() const { return m_traits.service == CHAR_TRANSACTION_TRADE_BUY; }
    void RequestQuote();
    void OnQuote(const UiMsgTransactionQuote& quote);
    void ShowQuote(bool show) const;
    void OnAccept() final;
    void OnDone() final;
    void OnFrameDestroy() final;

    const VnTradeCodes m_codes;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_PAGE_MSG_REFRESH, &CVnTradePage::Reset>(),
                                             UiOn<UI_MSG_CHAR_TRANSACTION_QUOTE, &CVnTradePage::OnQuote>(),
                                             UiOnAll(CVnPage::HANDLERS)};
};
