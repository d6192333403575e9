#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/MarpConfirmRemoval.h"

namespace {

class CInvTrash : public CUiCtl {
    static u32 GetItem(const FrameMsgDrag& drag) {  // 0: it can't be destroyed
        const u32 itemId = GmItemDragGetItem(drag, drag.dragType == GM_DRAG_BAG ? GM_DRAG_BAG : GM_DRAG_ITEM);
        return CanDestroy(itemId) ? itemId : 0;
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (GetItem(drag)) GmItemDragAnswer(drag) = GM_ITEM_DROP_DESTROY;
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        constexpr u32 TEXT_QUESTION = 793;
        if (const u32 itemId = GetItem(drag))
            DlgMsgInvalidatePresses(
                GmItemAsk(m_frameId, 0, DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_IMAGE_0,
                          GmItemTextAbout(TEXT_QUESTION, itemId, ItemCliGetQuantity(itemId)), itemId));
    }
    static bool CanDestroy(u32 itemId) {
        const GmItemBagState bag = GmItemGetBagState(itemId);
        return ItemCliValidate(itemId) && !bag.holdsItems && bag.bagSlot != 0;
    }
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GmItemSheet TRASH{122676, {32, 32}, {32, 32}};
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER)) GmItemAddCell(m_frameId, draw.clientRect, TRASH, 0, FRAME_IMAGE_LAYER);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != DLG_MSG_NOTIFY_BTN_5) return;
        if (const u32 itemId = FrameGetUserData(notify.frameId).Value(); CanDestroy(itemId)) ItemCliDestroyItem(itemId);
    }
};

constexpr i32 CHILD_CONFIRM = INV_BAGS_CHILD_TRASH + 1;  // + bag slot

void DropOnBag(FrameId bagsId, u32 bagSlot, const InvDrop& drop) {
    const GmItemBagState dropped = GmItemGetBagState(drop.itemId);
    const bool hasBag = ItemCliGetBagItemId(bagSlot);
    if (dropped.bagSlot != BAG_SLOT_NONE) {
        if (dropped.holdsItems || !hasBag)
            ItemCliExchangeBags(dropped.bagSlot, bagSlot);
        else
            ItemCliMoveBag(drop.itemId, bagSlot, ITEM_CELL_ANY);
    } else if (hasBag) {
        GmItemRequestMove(drop.itemId, bagSlot, ITEM_CELL_ANY, drop.isSplit);  // unequips, too
    } else if (ItemCliGetData(drop.itemId)->type == ITEM_TYPE_BAG &&
               !MarpConfirmRemoval(bagsId, CHILD_CONFIRM + static_cast<i32>(bagSlot),
                                   {drop.itemId, 0, MARP_REMOVAL_EQUIP_BAG})) {
        ItemCliEquipBag(drop.itemId, static_cast<i32>(bagSlot));
    }
}

class CInvBags : public CUiCtl {
    static constexpr struct {
        const char16_t* name;
        u32 background;
    } BUTTONS[ITEM_CARRIED_BAGS] = {{u"Slot1", INV_BACKGROUND_BACKPACK},
                                    {u"Slot2", INV_BACKGROUND_POUCH},
                                    {u"Slot3", INV_BACKGROUND_BAG},
                                    {u"Slot4", INV_BACKGROUND_BAG},
                                    {u"Slot5", INV_BACKGROUND_POUCH}};

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        for (u32 bagSlot = 0; bagSlot < ITEM_CARRIED_BAGS; ++bagSlot)
            FrameCreate(m_frameId, 0, static_cast<i32>(bagSlot), InvSlotProc, {}, BUTTONS[bagSlot].name);
        FrameCreate(m_frameId, 0, INV_BAGS_CHILD_TRASH, UiCtlProc<CInvTrash>, {}, u"Trash");
        FrameSetForm(m_frameId, u"Inventory-Bags");
        Refresh();
    }
    void SetOpen(u32 bagSlot) {
        m_openBag = bagSlot;
        Refresh();
    }
    void Refresh() const {
        for (u32 bagSlot = 0; bagSlot < ITEM_CARRIED_BAGS; ++bagSlot) {
            const FrameId id = Child(static_cast<i32>(bagSlot));
            InvSlotSet(id, ItemCliGetBagItemId(bagSlot),
                       INV_SLOT_TAKES_EMPTY_BAG | INV_SLOT_TAKES_FULL_BAG | INV_SLOT_TAKES_ITEMS);
            FrameSendMsg(id, INV_SLOT_MSG_SET_BACKGROUND,
                         bagSlot == m_openBag ? u32{INV_BACKGROUND_OPEN} : BUTTONS[bagSlot].background);
            FrameSendMsg(id, INV_SLOT_MSG_SET_KEY,
                         bagSlot == INV_BAG_PACK ? 0 : UiInputGetKey(CONST_KEY_BAG1 + bagSlot));
        }
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 bagSlot = static_cast<u32>(notify.childCode);
        if (notify.childCode >= CHILD_CONFIRM && notify.notifyId == MARP_CONFIRM_NOTIFY_YES &&
            ItemCliValidate(notify.param.Value()))
            ItemCliEquipBag(notify.param.Value(), notify.childCode - CHILD_CONFIRM);
        if (bagSlot >= ITEM_CARRIED_BAGS) return;
        switch (notify.notifyId) {
            case INV_SLOT_NOTIFY_CLICK:
                return FrameNotify(m_frameId, INV_BAGS_NOTIFY_CLICK, bagSlot);
            case INV_SLOT_NOTIFY_REST:
                return FrameNotify(m_frameId, INV_BAGS_NOTIFY_REST, bagSlot);
            case INV_SLOT_NOTIFY_DROP:
                return DropOnBag(m_frameId, bagSlot, *notify.param.As<const InvDrop>());
        }
    }
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override { target.redirectId = Child(0); }

    u32 m_openBag = BAG_SLOT_NONE;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<INV_BAGS_MSG_SET_OPEN, &CInvBags::SetOpen>(), UiOn<UI_MSG_BAG_ADDED, &CInvBags::Refresh>(),
        UiOn<UI_MSG_BAGS_EXCHANGED, &CInvBags::Refresh>(), UiOn<UI_MSG_BAG_REMOVED, &CInvBags::Refresh>(),
        UiOn<FRAME_MSG_KEYMAP_CHANGED, &CInvBags::Refresh>()};
};

}  // namespace

u32 InvBagsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvBags>(hdr, msg, out);
}
