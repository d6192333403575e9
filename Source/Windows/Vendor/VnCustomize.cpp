/*
 * Runs the page on which a character fits an item for the price that came with the offer. Opening
 * the page keeps the price, builds the bag and the detail, and sends the price to the detail
 * entry. That entry shows it and reports through TellPossible whether the item can be had for the
 * gold at hand; a change of gold runs the same check again. Accepting sends the kept price with
 * the selected item, and a failure sends the price to the entry once more.
 */
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItemPage.h"

// Having an item fitted to the character, for a fixed price.

namespace {

constexpr u32 ENTRY_MSG_SET_COST = VN_ITEM_MSG_EX;  // value

class CCustomizeEntry : public CVnItem {
    enum : i32 { CHILD_GOLD = CHILD_EX, CHILD_CUSTOMIZED };

    void OnCreateEntry() override {
        constexpr u32 TEXT_CUSTOMIZED = 979;
        if (IsDetail()) {
            CreateGold(CHILD_GOLD, GM_GOLD_STYLE_PRICE);
        } else {
            AddText(CHILD_CUSTOMIZED, TEXT_CUSTOMIZED,
                    {.textStyle = TEXT_STYLE_BODY_DEEMPHASIS,
                     .styles = CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_RIGHT,
                     .name = u"TxtCustomized"});
        }
        FrameSetForm(m_frameId, IsDetail() ? u"VnCustomize-Item-Detail" : u"VnCustomize-Item");
    }
    void SetCost(u32 cost) {
        ShowGold(m_cost = cost);
        Evaluate();
    }
    u32 AdjustShowFlags(u32 itemShowFlags) const override {  // it turns grey
        return ItemCliIsCustomized(m_itemId) ? itemShowFlags & ~VN_ITEM_SHOW_RARITY : itemShowFlags;
    }
    void Refresh(bool isNew) override {
        CVnItem::Refresh(isNew);
        const bool isCustomized = ItemCliIsCustomized(m_itemId);
        CtlTextMlSetThirdColor(Child(CHILD_NAME), isCustomized ? &UI_COLOR_DISABLED : &UI_COLOR_TEXT);
        if (!IsDetail()) FrameShow(Child(CHILD_CUSTOMIZED), isCustomized);
        Evaluate();
    }
    // m_cost is 0 until ENTRY_MSG_SET_COST arrives, so up to then the gold check passes with any
    // amount.
    void Evaluate() const { TellPossible(HasItem() && ItemCliGetGold() >= m_cost && ItemCliIsCustomizable(m_itemId)); }

    u32 m_cost = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ENTRY_MSG_SET_COST, &CCustomizeEntry::SetCost>(),
                                             UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CCustomizeEntry::Evaluate>(),
                                             UiOnAll(CVnItem::HANDLERS)};
};

// An item of the right kind that is already customized stays in the bag, greyed by
// AdjustShowFlags, even if it can't be customized again.
bool IsNoCandidate(u32 itemId, u32) {
    return !(ItemCliGetData(itemId)->flags & ITEM_FLAG_CUSTOMIZABLE_KIND) ||
           !(ItemCliIsCustomized(itemId) || ItemCliIsCustomizable(itemId));
}

class CCustomizePage : public CVnOwnItemPage {
public:
    CCustomizePage() : CVnOwnItemPage(CHAR_TRANSACTION_CUSTOMIZE, VN_SOUND_CUSTOMIZED) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_HELP = 978;
        m_cost = offer.value;
        Build({u"VnCustomize", TEXT_HELP, VN_TEXT_CUSTOMIZE, u"BtnCustomize", UiCtlProc<CCustomizeEntry>},
              {.bagSelectStyles = VN_BAG_SELECT_STYLE_EQUIPMENT, .hides = IsNoCandidate});
        TellCost();
    }
    void OnAccept() override {
        // If Transact returns false, the button stays as it was and the player can press it again.
        if (Transact({m_cost, {&m_selectedItemId, 1}}, {})) EnableAccept(false);
    }
    // The price is the same, but receiving it makes the entry run Evaluate, which judges the item
    // anew after OnAccept had disabled the button.
    void OnFailed(u32) override { TellCost(); }
    void TellCost() const { Send(CHILD_DETAIL, ENTRY_MSG_SET_COST, m_cost); }  // and hear if it can be

    u32 m_cost = 0;
};

}  // namespace

u32 VnCustomizeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCustomizePage>(hdr, msg, out);
}
