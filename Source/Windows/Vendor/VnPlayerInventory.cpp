#include "Windows/Vendor/VnPlayerInventory.h"

#include "Frame/Controls/CtlBtn.h"
#include "Frame/FrMouse.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Vendor/VnIconButton.h"
#include "Windows/Vendor/VnItem.h"

namespace {

constexpr u32 GROUPS[] = {VN_BAG_EQUIPMENT, 0, 1, 2, 3, 4};

const char16_t* GetBagName(u32 bag) {  // null: there is none in the slot
    constexpr u32 NAME_FLAGS = 2;
    if (bag == VN_BAG_EQUIPMENT) return TextEncodeId(VN_TEXT_EQUIPPED);
    const u32 itemId = ItemCliGetBagItemId(bag);
    return ItemCliValidate(itemId) ? ItemCliGetName({itemId, NAME_FLAGS, 0}) : nullptr;
}

// ---- The buttons ----

constexpr u32 BAG_SELECT_MSG_IS_SELECTED = FRAME_MSG_EX;  // value: bag; out u32
enum EBagSelectNotify : u32 { BAG_SELECT_NOTIFY_SHOWN = FRAME_NOTIFY_EX, BAG_SELECT_NOTIFY_HIDDEN };  // param: bag

u32 VnBagSelectPrefFlag(u32 bag) {
    ASSERT(bag < ITEM_CARRIED_BAGS);
    return bag == ITEM_CARRIED_BAGS - 1 ? PREF_FLAG_VENDOR_BAG5 : PREF_FLAG_VENDOR_BAG1 + bag;
}

class CBagSelect : public CUiCtl {
    FrameId Button(u32 bag) const { return Child(static_cast<i32>(bag)); }

    void OnFrameCreate(FrameParam) override {
        for (const u32 bag : GROUPS) {
            const FrameId id = FrameCreate(m_frameId, CTL_BTN_STYLE_TOGGLE, static_cast<i32>(bag), VnBagButtonProc);
            FrameSetTipPlacement(id, FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
            if (bag == VN_BAG_EQUIPMENT)
                SetButton(bag, true, FrameTestStyles(m_frameId, VN_BAG_SELECT_STYLE_EQUIPMENT));
            else
                SetButton(bag, ItemCliGetBagId(bag), PrefGetFlag(VnBagSelectPrefFlag(bag)));
        }
    }

    void SetButton(u32 bag, bool isThere, bool isChecked) {
        FrameEnable(Button(bag), isThere);
        CtlBtnSetChecked(Button(bag), isThere && isChecked);
        if (const char16_t* const name = isThere ? GetBagName(bag) : nullptr)
            UiTipSetText(Button(bag), name);
        else
            FrameClearTip(Button(bag));
    }
    void Tell(u32 bag, bool isShown) const {
        FrameNotify(m_frameId, isShown ? BAG_SELECT_NOTIFY_SHOWN : BAG_SELECT_NOTIFY_HIDDEN, bag);
    }

    u32 IsSelected(u32 bag) const { return CtlBtnIsChecked(Button(bag)); }
    void OnAdded(const UiMsgBag& bag) { SetBag(bag, true); }
    void OnRemoved(const UiMsgBag& bag) { SetBag(bag, false); }
    void OnExchanged(const UiMsgBag& bags) {
        for (const u32 slot : {bags.bagSlot, bags.value})
            SetBag({bags.inventoryId, slot, 0}, ItemCliGetBagId(slot));
    }
    void SetBag(const UiMsgBag& bag, bool isThere) {
        if (!VnIsOwnBag(bag.inventoryId, bag.bagSlot)) return;
        SetButton(bag.bagSlot, isThere, true);
        Tell(bag.bagSlot, isThere);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isChecked = notify.notifyId == CTL_BTN_NOTIFY_CHECKED;
        if (!isChecked && notify.notifyId != CTL_BTN_NOTIFY_UNCHECKED) return;
        const u32 bag = static_cast<u32>(notify.childCode);
        if (bag != VN_BAG_EQUIPMENT) PrefSetFlag(VnBagSelectPrefFlag(bag), isChecked);
        Tell(bag, isChecked);
    }
    void Arrange(CUiRoom& room) override {
        for (const u32 bag : GROUPS)
            room.TopLeft(static_cast<i32>(bag));
    }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<BAG_SELECT_MSG_IS_SELECTED, &CBagSelect::IsSelected>(), UiOn<UI_MSG_BAG_ADDED, &CBagSelect::OnAdded>(),
        UiOn<UI_MSG_BAG_REMOVED, &CBagSelect::OnRemoved>(), UiOn<UI_MSG_BAGS_EXCHANGED, &CBagSelect::OnExchanged>()};
};

// ---- The panel ----

class CPlayerInventory : public CUiCtl {
    enum EChild : i32 { CHILD_BAG_SELECT, CHILD_GOLD, CHILD_LIST, CHILD_GOLD_LABEL };

    // Codes in the list
    static u32 HeaderCode(u32 bag) { return bag == VN_BAG_EQUIPMENT ? 0 : bag + 1; }
    static u32 GroupCode(u32 bag) { return HeaderCode(bag) + 7; }
    FrameId Group(u32 bag) const { return CtlFrameListGetItemFrameId(Child(CHILD_LIST), GroupCode(bag)); }
    bool IsGroupShown(u32 bag) const { return UiGet(Child(CHILD_BAG_SELECT), BAG_SELECT_MSG_IS_SELECTED, bag); }

    struct Entry {
        u32 bag = 0;
        u32 itemId = 0;
        FrameId frameId = 0;
    };
    Entry Find(u32 itemId) const {
        for (const u32 bag : GROUPS)
            if (const FrameId id = itemId ? CtlFrameListGetItemFrameId(Group(bag), itemId) : 0)
                return {bag, itemId, id};
        return {};
    }
    bool IsAvailable(const Entry& entry) const { return FrameIsShown(entry.frameId) && IsGroupShown(entry.bag); }

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        m_create = *createParam.As<const VnPlayerInventoryCreate>();
        VnAddCarriedGold(m_frameId, CHILD_GOLD, CHILD_GOLD_LABEL, u"TxtGold");
        FrameCreate(m_frameId, m_create.bagSelectStyles, CHILD_BAG_SELECT, UiCtlProc<CBagSelect>, {}, u"BagSelect");
        const FrameId listId = AddView(CHILD_LIST, CtlFrameListProc, {}, 0, u"ListItems");
        FrameSubclass(listId, UiCtlPanelProc);
        FrameSetForm(m_frameId, u"VnPlayerInventory");
        for (const u32 bag : GROUPS) {
            CtlFrameListAddItem(listId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE,
                                HeaderCode(bag), UiCtlBannerTextProc);
            const FrameId groupId = CtlFrameListAddItem(listId, 0, GroupCode(bag), CtlFrameListProc);
            if (bag != VN_BAG_EQUIPMENT) CtlFrameListSetSortFunc(groupId, LiesBehind);
        }
        for (const u32 bag : GROUPS)
            ShowGroup(bag);
        if (ItemCliIsAvailable()) AddAll();
    }
    static bool LiesBehind(FrameId entryId, FrameId otherId) {  // in the bag
        const auto getCell = [](FrameId id) { return ItemCliGetItemCell(static_cast<u32>(FrameGetChildCode(id))); };
        return getCell(entryId) > getCell(otherId);
    }
    void AddAll() {
        for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot)
            Add(VN_BAG_EQUIPMENT, ItemCliGetEquippedItem(ItemCliGetPlayerInventoryId(), slot, nullptr));
        for (u32 bag = 0; bag < ITEM_CARRIED_BAGS; ++bag) {
            TArray<u32> cells;
            if (ItemCliGetBagId(bag)) ItemCliGetBagInfo(bag, &cells);
            for (const u32 itemId : cells)
                Add(bag, itemId);
        }
    }

    u32 GetEntry(u32 itemId) const { return Find(itemId).frameId; }
    u32 IsEntryShown(u32 itemId) const {
        const FrameId id = Find(itemId).frameId;
        return id && FrameIsShown(id);
    }
    void OnAdded(const UiMsgItemPlace& place) {
        if (VnIsOwnBag(place.inventoryId, place.bagSlot)) Add(place.bagSlot, place.itemId);
    }
    void OnEquipped(const UiMsgItemEquip& equip) {
        if (equip.inventoryId == ItemCliGetPlayerInventoryId()) Add(VN_BAG_EQUIPMENT, equip.itemId);
    }
    void OnExchanged(const UiMsgBag& bags) {  // what lies in them goes to another group
        if (bags.inventoryId == ItemCliGetPlayerInventoryId()) AddAll();
    }
    void OnRemoved(const UiMsgItemPlace& place) { Remove(place.itemId); }
    void OnUnequipped(const UiMsgItemEquip& equip) { Remove(equip.itemId); }
    void OnChanged(const u32& itemId) {
        if (const Entry entry = Find(itemId); entry.frameId) Filter(entry);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_BAG_SELECT) {
            if (notify.notifyId >= BAG_SELECT_NOTIFY_SHOWN) ShowGroup(notify.param.Value());
            return;
        }
        const FrameMsgNotify* const group =
            notify.childCode == CHILD_LIST ? CtlFrameListGetItemNotify(notify) : nullptr;
        // The headers have notifications of their own.
        if (!group || static_cast<u32>(group->childCode) < GroupCode(VN_BAG_EQUIPMENT)) return;
        const FrameMsgNotify* const row = CtlFrameListGetItemNotify(*group);
        if (!row) return;
        const u32 itemId = static_cast<u32>(row->childCode);
        if (row->notifyId == CTL_FRAME_LIST_ITEM_NOTIFY_SELECT) {
            m_wasSelected = itemId == m_selectedItem;
            Select(itemId);
        } else if (row->notifyId == UI_ROW_NOTIFY_ACTIVATE && m_wasSelected)  // by the first half of the double click
            FrameNotify(m_frameId, VN_INVENTORY_NOTIFY_DOUBLE_CLICK, itemId);
    }

    void Add(u32 bag, u32 itemId) {  // or move it to another group
        if (!ItemCliValidate(itemId) || ItemCliGetData(itemId)->type == ITEM_TYPE_BUNDLE) return;
        Delete(Find(itemId));
        const FrameId id = CtlFrameListAddItem(Group(bag), 0, itemId, m_create.entryProc, &itemId);
        FrameSetMouseFlags(id, FRAME_MOUSE_OF_PARENT, 0);  // clicks go on with the next one when it is sold
        if (itemId == m_selectedItem) FrameSendMsg(id, CTL_FRAME_LIST_ITEM_MSG_SELECTED);
        Filter({bag, itemId, id});
        FrameNotify(m_frameId, VN_INVENTORY_NOTIFY_ADDED, itemId);
    }
    void Remove(u32 itemId) {
        if (!Find(itemId).frameId) return;
        if (itemId == m_selectedItem) SelectAnother();
        Delete(Find(itemId));
        for (const u32 bag : GROUPS)  // what lay behind it has come to lie elsewhere
            FrameInvalidatePresses(Group(bag));
    }
    void Delete(const Entry& entry) {
        if (!entry.frameId) return;
        CtlFrameListDeleteItem(Group(entry.bag), entry.itemId);
        UpdateHeader(entry.bag);
    }
    void Filter(const Entry& entry) {
        const bool isShown = !m_create.hides || !m_create.hides(entry.itemId, m_create.user);
        CtlFrameListShowItem(Group(entry.bag), entry.itemId, isShown);
        UpdateHeader(entry.bag);
        if (m_selectedItem ? m_selectedItem == entry.itemId && !isShown : IsAvailable(entry)) SelectAnother();
    }

    void ShowGroup(u32 bag) {
        const bool isShown = IsGroupShown(bag);
        CtlFrameListShowItem(Child(CHILD_LIST), HeaderCode(bag), isShown);
        CtlFrameListShowItem(Child(CHILD_LIST), GroupCode(bag), isShown);
        if (isShown) UpdateHeader(bag);
        if (!m_selectedItem || (!isShown && Find(m_selectedItem).bag == bag)) SelectAnother();
    }
    void UpdateHeader(u32 bag) const {
        constexpr u32 TEXT_NOTHING_IN = 1041;
        FrameId firstId = 0;
        CtlFrameListGetRelatedShownItem(Group(bag), CTL_FRAME_LIST_FIRST, 0, &firstId, nullptr);
        const char16_t* const name = GetBagName(bag);
        const FrameId headerId = CtlFrameListGetItemFrameId(Child(CHILD_LIST), HeaderCode(bag));
        CtlTextSetCodedText(headerId, !name     ? TextEncodeId(TEXT_EMPTY)
                                      : firstId ? name
                                                : VnTextWithText(TEXT_NOTHING_IN, name));
    }

    void Select(u32 itemId) {
        if (itemId == m_selectedItem) return;
        if (const FrameId id = Find(m_selectedItem).frameId) FrameSendMsg(id, CTL_FRAME_LIST_ITEM_MSG_DESELECTED);
        m_selectedItem = itemId;
        if (const FrameId id = Find(itemId).frameId) FrameSendMsg(id, CTL_FRAME_LIST_ITEM_MSG_SELECTED);
        FrameNotify(m_frameId, VN_INVENTORY_NOTIFY_SELECT, itemId);
    }
    void SelectAnother() {
        const bool hadOne = m_selectedItem;
        Select(FindAnother());
        if (hadOne) FrameNotify(m_frameId, VN_INVENTORY_NOTIFY_MOVED_ON, m_selectedItem);
    }
    u32 FindAnother() const {  // the next one that can be seen, else the one before
        u32 before = 0;
        bool isBehind = !m_selectedItem;
        for (const u32 bag : GROUPS) {
            for (const FrameId id : CtlFrameListGetItems(Group(bag))) {
                const u32 itemId = static_cast<u32>(FrameGetChildCode(id));
                if (itemId == m_selectedItem)
                    isBehind = true;
                else if (IsAvailable({bag, itemId, id}) && isBehind)
                    return itemId;
                else if (IsAvailable({bag, itemId, id}))
                    before = itemId;
            }
        }
        return before;
    }

    VnPlayerInventoryCreate m_create;
    u32 m_selectedItem = 0;
    bool m_wasSelected = false;  // before the last click, what that has hit

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_INVENTORY_MSG_GET_ENTRY, &CPlayerInventory::GetEntry>(),
                                             UiOn<VN_INVENTORY_MSG_IS_SHOWN, &CPlayerInventory::IsEntryShown>(),
                                             UiOn<UI_MSG_ITEM_ADDED, &CPlayerInventory::OnAdded>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CPlayerInventory::OnRemoved>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CPlayerInventory::OnEquipped>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CPlayerInventory::OnUnequipped>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CPlayerInventory::OnChanged>(),
                                             UiOn<UI_MSG_BAGS_EXCHANGED, &CPlayerInventory::OnExchanged>()};
};

}  // namespace

u32 VnPlayerInventoryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPlayerInventory>(hdr, msg, out);
}
