#include "Windows/Item/GmItemFrame.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItemPage.h"

// Selling to a merchant, who pays what an item is worth.

namespace {

class CSellEntry : public CVnItem {
    enum : i32 { CHILD_GOLD = CHILD_EX, CHILD_STACK, CHILD_QUANTITY };

    void OnCreateEntry() override {
        CreateGold(CHILD_GOLD, 0);
        CreateQuantity(CHILD_QUANTITY);
        if (!IsDetail())
            AddText(CHILD_STACK, TEXT_EMPTY,
                    {.textFlags = GR_TEXT_SHADOW_DOWN_RIGHT, .styles = CTLTEXT_STYLE_VCENTER, .name = u"TxtQuantity"});
        FrameSetForm(m_frameId, IsDetail() ? u"VnSell-Item-Detail" : u"VnSell-Item");
    }
    void Refresh(bool isNew) override {
        CVnItem::Refresh(isNew);
        const u32 stack = std::min(ItemCliGetQuantity(m_itemId), ITEM_STACK_SIZE_MAX);
        const u32 value = ItemCliGetData(m_itemId)->value;
        if (IsDetail()) {
            LimitQuantity(stack, isNew, stack);
            OnQuantity();
        } else {
            CtlTextSetCodedText(Child(CHILD_STACK), VnTextWithNumber(VN_TEXT_QUANTITY, stack));
            FrameShow(Child(CHILD_STACK), stack > 1);
            ShowGold(stack * value);
        }
    }
    void OnQuantity() override {
        const u32 value = ItemCliGetData(m_itemId)->value;
        ShowGold(GetQuantity() * value);
        TellPossible(value);
    }
};

bool IsDear(u32 itemId) {
    constexpr u32 ASKING_FLAGS = ITEM_FLAG_CONFIRM_SALE | 0x20000;
    return ItemCliIsCustomized(itemId) || ItemCliGetEquipSlot(itemId) != ITEM_EQUIP_SLOTS || ItemCliIsInUse(itemId) ||
           ItemCliGetData(itemId)->flags & ASKING_FLAGS;
}

class CSellPage : public CVnOwnItemPage {
public:
    CSellPage() : CVnOwnItemPage(CHAR_TRANSACTION_SELL, VN_SOUND_SOLD) {}

private:
    static constexpr i32 CHILD_QUESTION = CHILD_EX;
    static constexpr u32 TEXT_HELP = 1046, TEXT_REALLY_SELL = 36303;

    void OnOpen(const CharTransactionService&) override {
        Build({u"VnSell", TEXT_HELP, VN_TEXT_SELL, u"BtnSell", UiCtlProc<CSellEntry>});
    }
    void OnSelect() override { UiDestroyChild(m_frameId, CHILD_QUESTION); }
    void OnAccept() override {
        if (!ItemCliValidate(m_selectedItemId)) return;
        if (!IsDear(m_selectedItemId)) return Sell();
        GmItemAsk(m_frameId, CHILD_QUESTION, GM_ITEM_ASK_YES_NO | DLG_MSG_STYLE_IMAGE_1,
                  GmItemTextAbout(TEXT_REALLY_SELL, m_selectedItemId));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_QUESTION && notify.notifyId == DLG_MSG_NOTIFY_BTN_6)
            Sell();
        else
            CVnOwnItemPage::OnFrameNotify(notify);
    }
    void Sell() {
        if (!ItemCliValidate(m_selectedItemId)) return;
        const u32 quantity = VnTakeQuantity(Child(CHILD_DETAIL));
        Transact({0, {&m_selectedItemId, 1}, {&quantity, 1}},
                 {.gold = quantity * ItemCliGetData(m_selectedItemId)->value});
    }
};

}  // namespace

u32 VnSellProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSellPage>(hdr, msg, out);
}
