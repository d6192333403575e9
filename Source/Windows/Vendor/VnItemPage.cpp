#include "Windows/Vendor/VnItemPage.h"

namespace {

constexpr u32 DETAIL_STYLES = VN_ITEM_STYLE_DETAIL | FRAME_STYLE_HIDDEN;

}  // namespace

void CVnStockPage::Build(const VnItemPageLook& look, const CharTransactionService& offer) {
    AddText(CHILD_HELP, look.helpText, {.name = u"TxtHelp"});
    VnAddCarriedGold(m_frameId, CHILD_GOLD, CHILD_GOLD_LABEL, u"TxtGold");
    const FrameId listId = AddList(CHILD_LIST, u"ListItems");
    FrameCreate(m_frameId, DETAIL_STYLES, CHILD_DETAIL, look.entryProc, {}, u"Detail");
    CreateButtons(look.acceptText, look.acceptName);
    FrameSetForm(m_frameId, look.form);
    VnListAddItems(listId, {offer.prices.items, offer.prices.count}, look.entryProc);
}

void CVnStockPage::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.childCode == CHILD_DETAIL && notify.notifyId == VN_ITEM_NOTIFY_POSSIBLE)
        EnableAccept(notify.param.Value());
    if (notify.childCode != CHILD_LIST) return CVnPage::OnFrameNotify(notify);
    if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT || notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT) {
        EnableAccept(false);
        VnShowDetail(Child(CHILD_DETAIL), notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT ? notify.param.Value() : 0);
    } else if (UiRowIsActivated(notify)) {
        PressAccept();
    }
}

void CVnStockPage::OnAccept() {
    if (const u32 itemId = UiGet(Child(CHILD_DETAIL), VN_ITEM_MSG_GET_ITEM))
        OnOrder(itemId, VnTakeQuantity(Child(CHILD_DETAIL)));
}

void CVnOwnItemPage::Build(const VnItemPageLook& look, VnPlayerInventoryCreate inventory) {
    AddText(CHILD_HELP, look.helpText, {.name = u"TxtHelp"});
    FrameCreate(m_frameId, DETAIL_STYLES, CHILD_DETAIL, look.entryProc, {}, u"ItemDetail");
    CreateButtons(look.acceptText, look.acceptName);
    inventory.entryProc = look.entryProc;
    FrameCreate(m_frameId, 0, CHILD_INVENTORY, VnPlayerInventoryProc, &inventory, u"PlayerInventory");
    FrameSetForm(m_frameId, look.form);
}

void CVnOwnItemPage::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.childCode == CHILD_DETAIL && notify.notifyId == VN_ITEM_NOTIFY_POSSIBLE)
        EnableAccept(notify.param.Value());
    if (notify.childCode != CHILD_INVENTORY) return CVnPage::OnFrameNotify(notify);
    if (notify.notifyId == VN_INVENTORY_NOTIFY_SELECT) {
        m_selectedItemId = notify.param.Value();
        OnSelect();
        EnableAccept(false);
        VnShowDetail(Child(CHILD_DETAIL), m_selectedItemId);
    } else if (notify.notifyId == VN_INVENTORY_NOTIFY_MOVED_ON) {
        FrameInvalidatePresses(Child(CHILD_ACCEPT));
    } else if (notify.notifyId == VN_INVENTORY_NOTIFY_DOUBLE_CLICK && notify.param.Value() == m_selectedItemId) {
        PressAccept();
    }
}
