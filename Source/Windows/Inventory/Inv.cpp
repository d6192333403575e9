#include <algorithm>
#include <cmath>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmAgentDoll.h"

namespace {

// ---- The inventory ----

class CInv : public CUiCtl {
    FrameId GetPane(u32 bagSlot) const {
        return ItemCliIsCarriedBagSlot(bagSlot) ? Child(static_cast<i32>(bagSlot)) : 0;
    }
    static u32 GetLastBag() {
        const u32 bagSlot = PrefGetValue(PREF_VALUE_INVENTORY_BAG) - 1;
        return ItemCliIsCarriedBagSlot(bagSlot) ? bagSlot : BAG_SLOT_NONE;
    }
    bool IsBlocked() const {
        u32 isBlocked = 0;
        FrameNotify(m_frameId, INV_NOTIFY_QUERY_BLOCKED, &isBlocked);
        return isBlocked;
    }

    void OnFrameCreate(FrameParam createParam) override {
        m_embedded = createParam && *createParam.As<const u32>();
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, INV_CHILD_BAGS, InvBagsProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, INV_CHILD_EQUIPMENT, InvEquipmentProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, INV_CHILD_DIVIDER, UiCtlDividerProc);
        const FrameId rosterId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, INV_CHILD_ROSTER, GmPosseRosterProc);
        OpenBag(IsBlocked() ? INV_BAG_PACK : GetLastBag());
        u32 agentId = 0;
        FrameSendMsg(rosterId, POSSE_ROSTER_MSG_GET_SELECTED, {}, &agentId);
        SetAgent(agentId);
        for (u32 bagSlot = 0; bagSlot < INV_BAG_PACK; ++bagSlot)
            FrameRegisterKey(m_frameId, CONST_KEY_BAG1 + bagSlot, FRAME_KEY_ANY_MODIFIERS);
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (drag.dragType == GM_DRAG_STORAGE_GOLD || drag.dragType == GM_DRAG_CART_ITEM)
            GmItemDragAnswer(drag) = GM_ITEM_DROP_TAKE;
    }

    // An empty slot closes the open bag. That is only hidden when a drag may have begun in it.
    void OpenBag(u32 bagSlot) {
        if (bagSlot == m_openBag) return;
        if (const FrameId oldId = GetPane(m_openBag))
            FrameDragDropIsActive() ? FrameShow(oldId, false) : FrameDestroy(oldId);
        m_openBag = ItemCliIsCarriedBagSlot(bagSlot) && ItemCliGetBagItemId(bagSlot) ? bagSlot : BAG_SLOT_NONE;
        Send(INV_CHILD_BAGS, INV_BAGS_MSG_SET_OPEN, m_openBag);
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
        if (m_openBag == BAG_SLOT_NONE) return;
        if (const FrameId paneId = GetPane(bagSlot))
            FrameShow(paneId, true);
        else
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, static_cast<i32>(bagSlot), InvBagProc, bagSlot);
        FrameNotify(m_frameId, INV_NOTIFY_BAG_OPENED, bagSlot);
        PrefSetValue(PREF_VALUE_INVENTORY_BAG, bagSlot + 1);
    }
    void OpenPack() {
        if (m_openBag != BAG_SLOT_NONE) OpenBag(INV_BAG_PACK);
    }
    void ReopenBag() {
        if (GetLastBag() != BAG_SLOT_NONE) OpenBag(GetLastBag());
    }
    void ShowBag(u32 bagSlot) {
        if (!IsBlocked()) OpenBag(bagSlot);
    }
    void ToggleBag(u32 bagSlot) { ShowBag(bagSlot == m_openBag ? BAG_SLOT_NONE : bagSlot); }
    void OnExchanged(const UiMsgBag& bag) {
        if (InvIsOwnBag(bag.inventoryId, bag.value, m_openBag)) OpenBag(BAG_SLOT_NONE);
        OnRemoved(bag);
    }
    void OnRemoved(const UiMsgBag& bag) {
        if (InvIsOwnBag(bag.inventoryId, bag.bagSlot, m_openBag)) OpenBag(BAG_SLOT_NONE);
    }
    void ChooseBag(u32 bagSlot) {
        if (m_embedded || !ItemCliGetBagItemId(bagSlot)) return;
        const FrameId frameId = m_frameId;
        if (bagSlot != INV_BAG_PACK) FrameNotify(frameId, INV_NOTIFY_BAG_CHOSEN);
        if (FrameIsValid(frameId)) OpenBag(bagSlot);
    }
    void SetAgent(u32 agentId) const {
        constexpr u32 TEXT_TITLE = 849, TEXT_TITLE_OF = 51772;
        Send(INV_CHILD_EQUIPMENT, INV_EQUIPMENT_MSG_SET_AGENT, agentId);
        const char16_t *title = TextEncodeId(TEXT_TITLE), *name = agentId ? CharCliAgentGetName(agentId) : nullptr;
        FrameSetTitle(m_frameId,
                      name ? TextEncodeIdArgs(TEXT_TITLE_OF, {{TEXT_CODED1, title}, {TEXT_CODED2, name}}) : title);
    }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        if (key.key - CONST_KEY_BAG1 < INV_BAG_PACK) ChooseBag(key.key - CONST_KEY_BAG1);
    }
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override {
        target.redirectId = GetPane(m_openBag) ? GetPane(m_openBag) : Child(INV_CHILD_BAGS);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 value = notify.param.Value();
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        switch (notify.childCode) {
            case INV_CHILD_BAGS:
                if (notify.notifyId == INV_BAGS_NOTIFY_CLICK) return ChooseBag(value);
                if (value != m_openBag && ItemCliGetBagItemId(value) && !IsBlocked()) OpenBag(value);
                return;
            case INV_CHILD_EQUIPMENT:
                return FrameNotify(m_frameId, notify.notifyId == INV_EQUIPMENT_NOTIFY_SETS ? INV_NOTIFY_EQUIP_SETS
                                                                                           : INV_NOTIFY_PVP_ITEMS);
            case INV_CHILD_ROSTER:
                return SetAgent(value);
        }
        for (u32 bagSlot = 0; notify.notifyId == INV_BAG_NOTIFY_DRAG_END && bagSlot < ITEM_CARRIED_BAGS; ++bagSlot)
            if (bagSlot != m_openBag && GetPane(bagSlot)) FrameDestroy(GetPane(bagSlot));
    }

    // Calls place(frame, left, distance from the top, size), and answers the size of them all. The open bag lies below
    // the others, or beside them on a screen that is too low for that.
    template <class F>
    Size2f StackRows(f32 fullWidth, const F& place) const {
        constexpr f32 WINDOW_EDGES = 44, PANE_GAP = 8;
        constexpr struct {
            i32 child;
            f32 gap;
        } ROWS[] = {{INV_CHILD_ROSTER, 0}, {INV_CHILD_DIVIDER, 2}, {INV_CHILD_EQUIPMENT, 0}, {INV_CHILD_BAGS, 5}};
        const f32 width = std::min(fullWidth, FrameMeasure(Child(INV_CHILD_EQUIPMENT), {}).width);
        Size2f used{width, 0};
        for (const auto& row : ROWS)
            used.height += row.gap + FrameMeasure(Child(row.child), {width, 0}).height;
        const FrameId paneId = GetPane(m_openBag);
        const Size2f pane = paneId ? FrameMeasure(paneId, {fullWidth, 0}) : Size2f{};
        const bool isBeside = used.height + PANE_GAP + pane.height > FrameGetScreenSize().height - WINDOW_EDGES;
        const auto getLeft = [&](f32 rowWidth) { return isBeside ? 0 : std::floor((fullWidth - rowWidth) / 2); };

        f32 above = 0;
        for (const auto& row : ROWS) {
            const Size2f size{width, FrameMeasure(Child(row.child), {width, 0}).height};
            place(Child(row.child), getLeft(width), above + row.gap, size);
            above += row.gap + size.height;
        }
        if (!paneId) return used;
        if (isBeside) {
            constexpr f32 TITLE = 24;  // a bag's title lies above its frame
            place(paneId, width + PANE_GAP, TITLE, pane);
            return {width + PANE_GAP + pane.width, std::max(used.height, TITLE + pane.height)};
        }
        place(paneId, getLeft(pane.width), above + PANE_GAP, pane);
        return {std::max(width, pane.width), above + PANE_GAP + pane.height};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        StackRows(layout.size.width, [&](FrameId id, f32 left, f32 above, Size2f size) {
            FrameSetRect(id, {left, layout.size.height - above - size.height}, size);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = StackRows(measure.maxSize.width, [](FrameId, f32, f32, Size2f) {});
    }
    void OnScreenChanged() {
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

    bool m_embedded = false;
    u32 m_openBag = BAG_SLOT_NONE;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<INV_MSG_OPEN_PACK, &CInv::OpenPack>(),
                                             UiOn<INV_MSG_REOPEN_BAG, &CInv::ReopenBag>(),
                                             UiOn<INV_MSG_OPEN_BAG, &CInv::ShowBag>(),
                                             UiOn<INV_MSG_TOGGLE_BAG, &CInv::ToggleBag>(),
                                             UiOn<UI_MSG_BAGS_EXCHANGED, &CInv::OnExchanged>(),
                                             UiOn<UI_MSG_BAG_REMOVED, &CInv::OnRemoved>(),
                                             UiOn<FRAME_MSG_SCREEN_CHANGED, &CInv::OnScreenChanged>()};
};

// ---- All bags ----

// Calls place(pane, distance from the top, size), and answers the size of them all.
template <class F>
Size2f StackBags(std::span<const FrameId> panes, f32 width, const F& place) {
    const f32 gap = PrefGetFlag(PREF_FLAG_COLLAPSE_BAGS) ? 0 : 4;
    Size2f used{0, gap};  // a title's upper edge reaches into the gap above it
    for (const FrameId id : panes) {
        const Size2f size = FrameMeasure(id, {width, 0});
        place(id, used.height, size);
        used.width = std::max(used.width, size.width);
        if (gap || size.height > 1) used.height += size.height + gap;  // else its cells fit into the row above
    }
    return {used.width, std::max(used.height - gap, 0.0f)};
}
void ArrangeBags(std::span<const FrameId> panes, const FrameMsgLayout& layout) {
    StackBags(panes, layout.size.width, [&](FrameId id, f32 above, Size2f size) {
        FrameSetRect(id, {0, layout.size.height - above - size.height}, size);
    });
}
void MeasureBags(std::span<const FrameId> panes, const FrameMsgMeasure& measure) {
    *measure.size = StackBags(panes, measure.maxSize.width, [](FrameId, f32, Size2f) {});
}

class CInvAggregate : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
        m_viewId = FrameCreate(m_frameId, FRAME_STYLE_FILL | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, 0, UiCtlViewProc);
        CtlViewSetPage(m_viewId, 0, CtlFrameListProc);
        CtlViewSetLineStep(m_viewId, static_cast<i32>(GM_ITEM_SLOT_PITCH.height));
        CtlFrameListSetArrangeFunc(m_viewId, ArrangeBags);
        CtlFrameListSetMeasureFunc(m_viewId, MeasureBags);
        FrameSetDefSize(m_frameId, {240, 200});
        FrameSetMaxSize(m_frameId, {665, 765});
        Rebuild();
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (drag.dragType == GM_DRAG_CART_ITEM) GmItemDragAnswer(drag) = GM_ITEM_DROP_TAKE;
    }
    // Once the message has passed the old panes, which would take it for the end of the new ones.
    void Rebuild() const { Subscribe({FRAME_MSG_RENDER_BEGIN}); }
    void OnPref(const UiMsgPref& changed) const {
        if (changed.pref == PREF_FLAG_COLLAPSE_BAGS) Rebuild();
    }
    void OnFrameRenderBegin(const FrameMsgRenderBegin&) override {
        Unsubscribe({FRAME_MSG_RENDER_BEGIN});
        const u32 styles =
            INV_BAG_STYLE_FIT_WIDTH |
            (PrefGetFlag(PREF_FLAG_COLLAPSE_BAGS) ? INV_BAG_STYLE_NO_TITLE | INV_BAG_STYLE_CONTINUOUS : 0);
        CtlFrameListClear(m_viewId);
        for (u32 bagSlot = 0; bagSlot < INV_BAG_PACK; ++bagSlot)
            if (ItemCliGetBagId(bagSlot)) CtlFrameListAddItem(m_viewId, styles, bagSlot, InvBagProc, bagSlot);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_viewId, measure.maxSize);
    }

    FrameId m_viewId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_BAG_ADDED, &CInvAggregate::Rebuild>(),
                                             UiOn<UI_MSG_BAGS_EXCHANGED, &CInvAggregate::Rebuild>(),
                                             UiOn<UI_MSG_BAG_REMOVED, &CInvAggregate::Rebuild>(),
                                             UiOn<UI_MSG_BAG_RESIZED, &CInvAggregate::Rebuild>(),
                                             UiOn<UI_MSG_INVENTORY_REPLACED, &CInvAggregate::Rebuild>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CInvAggregate::OnPref>()};
};

// ---- What the server has put aside ----

class CInvAux : public CUiCtl {
    static constexpr i32 CHILD_ACCEPT = 0, CHILD_CELLS = 1;
    static constexpr u32 COLUMNS = 4;

    FrameId GetCell(u32 cell) const { return Child(CHILD_CELLS + static_cast<i32>(cell)); }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_ACCEPT = 803;
        Refresh();
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, CHILD_ACCEPT, UiCtlBtnProc, TextEncodeId(TEXT_ACCEPT),
                    u"AcceptAll");
        FrameSetForm(m_frameId, u"Inventory-Aux");
    }
    void OnItem(const UiMsgItemPlace& place) {
        if (!InvIsOwnBag(place.inventoryId, place.bagSlot, BAG_SLOT_AUXILIARY)) return;
        if (ItemCliGetBagItemCount(BAG_SLOT_AUXILIARY))
            Refresh();
        else
            FrameDestroy(m_frameId);
    }
    void Refresh() {
        ItemCliGetBagInfo(BAG_SLOT_AUXILIARY, &m_slotItem);
        for (u32 cell = 0; cell < m_slotItem.Count(); ++cell) {
            if (!GetCell(cell)) FrameCreate(m_frameId, 0, CHILD_CELLS + static_cast<i32>(cell), InvSlotProc);
            InvSlotSet(GetCell(cell), m_slotItem[cell], INV_SLOT_COUNT);
        }
        FrameInvalidateLayout(m_frameId);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_ACCEPT && notify.notifyId == CTL_BTN_NOTIFY_CLICK &&
            ItemCliGetBagItemCount(BAG_SLOT_AUXILIARY))
            ItemCliTakeAll(BAG_SLOT_AUXILIARY);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        for (u32 cell = 0; cell < m_slotItem.Count(); ++cell)
            FrameSetRect(GetCell(cell),
                         {static_cast<f32>(cell % COLUMNS) * GM_ITEM_SLOT_PITCH.width,
                          layout.size.height - static_cast<f32>(cell / COLUMNS + 1) * GM_ITEM_SLOT_PITCH.height},
                         GM_ITEM_SLOT_SIZE);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 BUTTON_ROW = 36;
        const u32 rows = (m_slotItem.Count() + COLUMNS - 1) / COLUMNS;
        *measure.size = {COLUMNS * GM_ITEM_SLOT_PITCH.width,
                         static_cast<f32>(rows) * GM_ITEM_SLOT_PITCH.height + BUTTON_ROW};
    }

    TArray<u32> m_slotItem;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_REMOVED, &CInvAux::OnItem>(),
                                             UiOn<UI_MSG_ITEM_ADDED, &CInvAux::OnItem>()};
};

}  // namespace

u32 InvProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInv>(hdr, msg, out);
}
u32 InvAggregateProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvAggregate>(hdr, msg, out);
}
u32 InvAuxProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvAux>(hdr, msg, out);
}

u32 InvGetBagPref(u32 bagSlot) {
    if (bagSlot == INV_BAG_PACK) return PREF_FLAG_VENDOR_BAG5;
    return bagSlot < INV_BAG_PACK ? PREF_FLAG_VENDOR_BAG1 + bagSlot : u32{PREF_FLAGS};
}
