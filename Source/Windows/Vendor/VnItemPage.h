#pragma once
#include "Windows/Vendor/VnItem.h"
#include "Windows/Vendor/VnPage.h"
#include "Windows/Vendor/VnPlayerInventory.h"

// Pages on which an item is picked from a list and then shown in a detail, which says whether the deal can be made.

struct VnItemPageLook {
    const char16_t* form;
    u32 helpText;
    u32 acceptText;
    const char16_t* acceptName;
    FrameMsgProc entryProc;  // of the rows and the detail
};

// Of the vendor's goods.
class CVnStockPage : public CVnPage {
public:
    enum EChild : i32 {
        CHILD_ACCEPT,
        CHILD_EXIT,
        CHILD_LIST,
        CHILD_GOLD,
        CHILD_DETAIL,
        CHILD_HELP,
        CHILD_GOLD_LABEL,
        CHILD_NOTICE,
    };

protected:
    CVnStockPage(u32 service, EVnSound sound) : CVnPage({service, CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, sound}) {}
    void Build(const VnItemPageLook& look, const CharTransactionService& offer);
    virtual void OnOrder(u32 itemId, u32 quantity) = 0;
    void OnFrameNotify(const FrameMsgNotify& notify) override;

private:
    void OnAccept() final;
};

// Of the player's own items.
class CVnOwnItemPage : public CVnPage {
public:
    enum EChild : i32 { CHILD_EXIT, CHILD_ACCEPT, CHILD_DETAIL, CHILD_INVENTORY, CHILD_HELP, CHILD_NOTICE, CHILD_EX };

protected:
    CVnOwnItemPage(u32 service, EVnSound sound) : CVnPage({service, CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, sound}) {}
    void Build(const VnItemPageLook& look, VnPlayerInventoryCreate inventory = {});
    virtual void OnSelect() {}  // before the detail shows it
    void OnFrameNotify(const FrameMsgNotify& notify) override;

    u32 m_selectedItemId = 0;
};
