#include "Windows/Vendor/VnItem.h"

#include "Frame/Controls/CtlView.h"
#include "Text/ConstChar.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmTipItem.h"
#include "Windows/Vendor/VnQuantity.h"

namespace {

constexpr u32 IMAGE_FLAGS = GM_CTL_ITEM_NO_BACKGROUND_2;
constexpr u32 GAMEPAD_FLAGS = FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP;

}  // namespace

void CVnItem::OnFrameCreate(FrameParam createParam) {
    const GmCtlItemImageCreate image{.flags = IMAGE_FLAGS};
    FrameSetMouseFlags(FrameCreate(m_frameId, 0, CHILD_IMAGE, GmCtlItemImageProc, &image, u"ImgItem"), 0,
                       FRAME_ALL_FLAGS);
    const FrameId nameId = FrameCreate(m_frameId, 0, CHILD_NAME, CtlTextMlProc, {}, u"TxtName");
    FrameSetMouseFlags(nameId, 0, FRAME_ALL_FLAGS);
    CtlTextMlSetFlags(nameId, GR_TEXT_SHADOW_DOWN_RIGHT);
    if (IsDetail()) {
        FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_1);
        const FrameId viewId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_DESCRIPTION, UiCtlViewProc, {}, u"TxtDesc");
        CtlViewSetPage(viewId, 0, CtlTextMlProc);
    }
    if (FrameTestStyles(m_frameId, VN_ITEM_STYLE_OWN_FORM))
        FrameSetForm(m_frameId, IsDetail() ? u"VnItem-Detail" : u"VnItem");
    OnCreateEntry();
    if (createParam) SetItem(*createParam.As<const u32>());
}

void CVnItem::Clear() {
    m_itemId = 0;
    FrameSetGamepadFlags(m_frameId, 0, GAMEPAD_FLAGS);
}

void CVnItem::SetCount(u32 count) {
    if (std::exchange(m_count, count) != count && HasItem()) Refresh(false);
}

void CVnItem::OnItemChanged(const u32& itemId) {
    if (itemId == m_itemId && HasItem()) Refresh(false);
}

void CVnItem::OnIconChanged(u32 itemId) {
    if (itemId == m_itemId && HasItem()) UpdateImage();
}

void CVnItem::OnFrameRectChanged(const FrameMsgRect&) {
    constexpr u32 LEFT = FRAME_TIP_LEFT, RIGHT = FRAME_TIP_RIGHT;
    const bool isLeft = UiGetScreenSide(m_frameId).isLeft;
    FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | (isLeft ? RIGHT : LEFT), FRAME_TIP_TOP | (isLeft ? LEFT : RIGHT),
                         {});
}

void CVnItem::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.frameId == m_quantityId && notify.notifyId == VN_QUANTITY_NOTIFY_VALUE && HasItem()) OnQuantity();
}

void CVnItem::SetItem(u32 itemId) {
    m_itemId = itemId;
    if (!HasItem()) return;
    GmCtlItemSetItem(Child(CHILD_IMAGE), itemId);
    if (!IsDetail()) {
        UpdateTip();
        FrameSetGamepadFlags(m_frameId, GAMEPAD_FLAGS, 0);
    }
    Refresh(true);
}

void CVnItem::UpdateImage() const {
    const bool isMarked =
        ItemCliIsInBag(m_itemId) && (ItemCliIsInUse(m_itemId) || ItemCliGetEquipSlot(m_itemId) != ITEM_EQUIP_SLOTS);
    Send(CHILD_IMAGE, GM_CTL_ITEM_MSG_SET_FLAGS, isMarked ? IMAGE_FLAGS | GM_CTL_ITEM_MARKER : IMAGE_FLAGS);
    FrameInvalidate(Child(CHILD_IMAGE));
}

void CVnItem::Refresh(bool) {
    constexpr u32 SHOW_FLAGS = 77, SHOW_COUNT = 0x2, NO_CONTEXT = 255;
    UpdateImage();
    const u32 flags = m_count ? SHOW_FLAGS | SHOW_COUNT : SHOW_FLAGS;
    const char16_t* text = nullptr;
    ItemCliGetInfoText(m_itemId, AdjustShowFlags(flags), m_count, NO_CONTEXT, &text, nullptr);
    CtlTextMlSetCodedText(Child(CHILD_NAME), text);
    if (!IsDetail()) return;
    ItemCliGetInfoText(m_itemId, flags, m_count, NO_CONTEXT, nullptr, &text);
    CtlTextMlSetCodedText(CtlViewGetPage(Child(CHILD_DESCRIPTION)), text && text[0] ? text : TextEncodeId(TEXT_EMPTY));
}

void CVnItem::UpdateTip() {
    GmTipItemSet(m_frameId, m_itemId);
}

u32 CVnItem::GetMostAtOnce() const {
    constexpr u32 MOST_SINGLE_ITEMS = 10;
    return HasFlag(ITEM_FLAG_STACKABLE) ? ITEM_STACK_SIZE_MAX : MOST_SINGLE_ITEMS;
}

void CVnItem::TellPossible(bool isPossible) const {
    if (IsDetail()) FrameNotify(m_frameId, VN_ITEM_NOTIFY_POSSIBLE, isPossible && GetQuantity());
}

void CVnItem::CreateGold(i32 code, u32 styles) {
    m_goldId = FrameCreate(m_frameId, styles, code, GmGoldProc, {}, u"Gold");
    FrameSetMouseFlags(m_goldId, 0, FRAME_ALL_FLAGS);
}

void CVnItem::CreateQuantity(i32 code) {
    if (IsDetail())
        m_quantityId = FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, code, VnQuantityProc, {}, u"QuantityEdit");
}

void CVnItem::LimitQuantity(u32 limit, bool isNew, u32 firstValue) const {
    if (!m_quantityId) return;
    FrameSendMsg(m_quantityId, VN_QUANTITY_MSG_SET_MAX, limit);
    if (isNew) FrameSendMsg(m_quantityId, VN_QUANTITY_MSG_SET_VALUE, firstValue);
    FrameShow(m_quantityId, limit > 1);
}

u32 CVnItem::GetQuantity() const {
    return m_quantityId && FrameIsShown(m_quantityId) ? UiGet(m_quantityId, VN_QUANTITY_MSG_GET_VALUE) : 1;
}

u32 VnItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CVnItem>(hdr, msg, out);
}

void VnListAddItems(FrameId listId, std::span<const u32> itemIds, FrameMsgProc entryProc, u32 styles) {
    for (const u32& itemId : itemIds)
        if (ItemCliValidate(itemId) && !CtlFrameListGetItemFrameId(listId, itemId))
            CtlFrameListAddItem(listId, styles, itemId, entryProc, &itemId);
}

void VnShowDetail(FrameId detailId, u32 itemId) {
    const bool hasItem = ItemCliValidate(itemId);
    FrameSendMsg(detailId, hasItem ? VN_ITEM_MSG_SET_ITEM : VN_ITEM_MSG_CLEAR, itemId);
    FrameShow(detailId, hasItem);
}

u32 VnTakeQuantity(FrameId detailId) {
    const u32 quantity = UiGet(detailId, VN_ITEM_MSG_GET_QUANTITY);
    if (FrameIsDescendant(detailId, FrameGetFocus())) FrameSetFocus(0);
    return quantity;
}

bool VnItemHasDetail(u32 itemId) {
    u32 definition;  // comes with the detail, and is of one of two kinds
    return ItemCliValidate(itemId) &&
           (ItemCliGetItemKey(itemId, &definition) || ItemCliGetTrophyLootDef(itemId, &definition));
}

u32 VnItemGetProfession(u32 itemId) {
    const u32 profession = VnItemHasDetail(itemId) ? ItemCliGetProfession(itemId) : 0;
    return profession < CHAR_PROFESSIONS ? profession : 0;
}

std::vector<u32> VnGetOwnItems() {
    constexpr u32 MOST = 89;
    std::vector<u32> items(ItemCliIsAvailable() ? MOST : 0);
    if (!items.empty()) items.resize(ItemCliEnumInventoryItems(ItemCliGetPlayerInventoryId(), MOST, items.data()));
    return items;
}

bool VnIsOwnBag(u32 inventoryId, u32 bagSlot) {
    return inventoryId == ItemCliGetPlayerInventoryId() && ItemCliIsCarriedBagSlot(bagSlot);
}
