#include <algorithm>
#include <cmath>

#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Trade/TradeCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrTexture.h"
#include "Settings/PrefId.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/MarpConfirmRemoval.h"

namespace {

constexpr u32 FILE_BOTTLE = 9079, FILE_TOOL = 111825, FILE_LENS = 152353;

HGrTexture LoadOverlay(u32 fileId) {
    return GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_CURSOR);
}
HGrTexture LoadDyeOverlay(const ItemData& dye) {
    const HGrTexture texture =
        GrTextureCreateFromFile(ConstFileName(FILE_BOTTLE), GR_TEXTURE_CURSOR | GR_TEXTURE_ENABLE_MODIFICATION);
    if (ConstItemColorIsIdentity(dye.color, dye.flags)) return texture;
    const ConstColorInfo color = ConstItemColorUnpack(dye.color, dye.flags, ITEM_DYE_MATERIAL_ANY);
    GrTextureAdjustColor(texture, color.brightness, color.contrast, color.hue, color.saturation, color.value);
    return texture;
}

void UseItem(FrameId slotId, u32 itemId) {
    constexpr u32 SOUND_DYE = 91633, SOUND_TOOL = 91621;
    constexpr u32 TYPE_FOR_GADGETS = 21, TYPES_USED_ALONE[] = {9, 31, 33, 34, 43};
    const auto begin = [slotId](u32 dragType, HGrTexture overlay) {
        const InvSlotUse use{dragType, overlay};
        FrameSendMsg(slotId, INV_SLOT_MSG_USE, &use);
        HandleCloseSafe(overlay);
    };
    const ItemData& data = *ItemCliGetData(itemId);
    const u32 tool = data.type == ITEM_TYPE_TOOL ? ItemCliGetTool(itemId) : ITEM_TOOLS;
    if (std::ranges::count(TYPES_USED_ALONE, data.type) || tool == INV_TOOL_USE_ALONE) return ItemCliUseItem(itemId);
    switch (data.type) {
        case ITEM_TYPE_UPGRADE:
            return begin(GM_DRAG_UPGRADE, LoadOverlay(FILE_TOOL));
        case ITEM_TYPE_DYE:
            begin(GM_DRAG_DYE, LoadDyeOverlay(data));
            return UiPlaySound(SOUND_DYE);
        case TYPE_FOR_GADGETS:
            return begin(GM_DRAG_USE, LoadOverlay(FILE_BOTTLE));
        case ITEM_TYPE_TOOL:
            if (tool == INV_TOOL_SALVAGE || tool == INV_TOOL_SALVAGE_MATERIALS || tool == INV_TOOL_SALVAGE_UPGRADES)
                begin(GM_DRAG_TOOL, {});
            else
                begin(GM_DRAG_USE_ON_ITEM, LoadOverlay(tool == INV_TOOL_IDENTIFY ? FILE_LENS : FILE_TOOL));
            return UiPlaySound(SOUND_TOOL);
    }
}

enum EChild : i32 { CHILD_CONFIRM_USE, CHILD_CONFIRM_BAG };

void Activate(FrameId slotId, u32 itemId) {
    const FrameId bagId = FrameGetParent(slotId);
    if (!ItemCliValidate(itemId)) return;
    if (ItemCliGetData(itemId)->flags & ITEM_FLAG_USABLE) {
        if (!MarpConfirmRemoval(bagId, CHILD_CONFIRM_USE, {itemId, 0, MARP_REMOVAL_USE})) UseItem(slotId, itemId);
    } else if (ItemCliIsEquippable(itemId)) {
        u32 agentId = CharCliAgentGetControlled();
        FrameBroadcastMsg(UI_MSG_QUERY_EQUIP_AGENT, {}, &agentId);
        GmItemRequestEquip(itemId, agentId);
    } else if (ItemCliGetData(itemId)->type == ITEM_TYPE_BAG &&
               !MarpConfirmRemoval(bagId, CHILD_CONFIRM_BAG, {itemId, 0, MARP_REMOVAL_EQUIP_BAG})) {
        ItemCliEquipBag(itemId, -1);
    }
}

class CInvBag : public CUiCtl {
    static constexpr u32 COLUMNS = 5;

    bool IsContinuous() const { return FrameTestStyles(m_frameId, INV_BAG_STYLE_CONTINUOUS); }
    FrameId GetCell(u32 cell) const { return Child(INV_BAG_CHILD_CELLS + static_cast<i32>(cell)); }

    void OnFrameCreate(FrameParam bagSlot) override {
        m_bagSlot = bagSlot.Value();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        Refresh();
        ShowTitle();
        if (!FrameTestStyles(m_frameId, INV_BAG_STYLE_NO_TITLE)) FrameSubclass(m_frameId, UiCtlTitledFrameProc);
    }
    void ShowTitle() const {
        constexpr u32 NAME_ALONE = 2;
        const u32 bagItemId = ItemCliIsCarriedBagSlot(m_bagSlot) ? ItemCliGetBagItemId(m_bagSlot) : 0;
        if (!ItemCliValidate(bagItemId)) return;
        FrameSetTitle(m_frameId, ItemCliGetName({bagItemId, NAME_ALONE, 0}));
        if (m_bagSlot != INV_BAG_PACK) UiInputShowHotkey(m_frameId, CONST_KEY_BAG1 + m_bagSlot);
    }

    bool Refresh() {  // true: it has another size
        constexpr u32 FLAGS = INV_SLOT_COUNT | INV_SLOT_NO_SWAP | INV_SLOT_TAKES_ITEMS | INV_SLOT_TAKES_EMPTY_BAG;
        const u32 oldCount = m_slotItem.Count();
        ItemCliGetBagInfo(m_bagSlot, &m_slotItem);
        for (u32 cell = m_slotItem.Count(); cell < oldCount; ++cell)
            FrameDestroy(GetCell(cell));
        for (u32 cell = 0; cell < m_slotItem.Count(); ++cell) {
            if (cell >= oldCount) FrameCreate(m_frameId, 0, INV_BAG_CHILD_CELLS + static_cast<i32>(cell), InvSlotProc);
            const u32 itemId = m_slotItem[cell];
            InvSlotSet(GetCell(cell), itemId,
                       FLAGS | (itemId && ItemCliIsInUse(itemId) ? u32{INV_SLOT_MARKER} : 0) |
                           (MarpIsListed(itemId) ? u32{INV_SLOT_BADGE} : 0));
        }
        for (const TradeItem& offered : TradeCliGetPlayerOffer().items)
            Lock(offered.itemId, true);
        if (m_slotItem.Count() == oldCount) return false;
        Rearrange();
        return true;
    }
    void OnContents() {
        if (Refresh()) FrameNotify(m_frameId, INV_BAG_NOTIFY_RESIZED);
    }
    void OnExchanged(const UiMsgBag& bag) {
        OnMoved(InvIsOwnBag(bag.inventoryId, bag.bagSlot, m_bagSlot) ||
                InvIsOwnBag(bag.inventoryId, bag.value, m_bagSlot));
    }
    void OnRemoved(const UiMsgBag& bag) { OnMoved(InvIsOwnBag(bag.inventoryId, bag.bagSlot, m_bagSlot)); }
    void OnMoved(bool isThisOne) {
        if (!ItemCliIsCarriedBagSlot(m_bagSlot))  // a page of the storage stays with its tab
            Refresh();
        else if (isThisOne)
            FrameDestroy(m_frameId);
    }
    void OnPref(const UiMsgPref& changed) const {
        if (changed.pref != PREF_FLAG_SHOW_RARITY) return;
        for (u32 cell = 0; cell < m_slotItem.Count(); ++cell)
            FrameInvalidate(GetCell(cell));
    }
    void OnOffered(const u32& itemId) const { Lock(itemId, true); }
    void OnTakenBack(const u32& itemId) const { Lock(itemId, false); }
    void Take(const InvDrop& drop) const { RequestMove(drop, ITEM_CELL_ANY); }
    void Lock(u32 itemId, bool isLocked) const {
        for (u32 cell = 0; cell < m_slotItem.Count(); ++cell)
            if (m_slotItem[cell] == itemId) FrameSendMsg(GetCell(cell), INV_SLOT_MSG_SET_LOCKED, isLocked);
    }
    void RequestMove(const InvDrop& drop, u32 cell) const {
        GmItemRequestMove(drop.itemId, m_bagSlot, cell, drop.isSplit);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode < INV_BAG_CHILD_CELLS && notify.notifyId == MARP_CONFIRM_NOTIFY_YES)
            return OnConfirmed(notify.childCode, notify.param.Value());
        const u32 cell = static_cast<u32>(notify.childCode - INV_BAG_CHILD_CELLS);
        if (cell >= m_slotItem.Count()) return;
        switch (notify.notifyId) {
            case INV_SLOT_NOTIFY_BOOK_PAGE: {
                const auto& page = *notify.param.As<const GmItemBookPage>();
                return ItemCliBookRemovePage(page.bookItemId, page.page, static_cast<i32>(m_bagSlot), cell);
            }
            case INV_SLOT_NOTIFY_DOUBLE_CLICK:
                return Activate(notify.frameId, m_slotItem[cell]);
            case INV_SLOT_NOTIFY_DROP:
                return RequestMove(*notify.param.As<const InvDrop>(), cell);
            case INV_SLOT_NOTIFY_DRAG_END:
                return FrameNotify(m_frameId, INV_BAG_NOTIFY_DRAG_END);
        }
    }

    void OnConfirmed(i32 child, u32 itemId) const {
        if (!ItemCliValidate(itemId)) return;
        if (child == CHILD_CONFIRM_BAG) return ItemCliEquipBag(itemId, -1);
        ItemCliRemoveListing(itemId);
        if (const u32* const cell = std::ranges::find(m_slotItem, itemId); cell != m_slotItem.end())
            UseItem(GetCell(static_cast<u32>(cell - m_slotItem.begin())), itemId);
    }

    // ---- The grid ----

    struct Grid {
        u32 columns;
        u32 offset;  // cells of the bags before it in the row that it continues, which lies above it
    };
    Grid GetGrid(f32 width) const {
        constexpr f32 UNLIMITED = 10000;
        Grid grid{COLUMNS, 0};
        if (FrameTestStyles(m_frameId, INV_BAG_STYLE_FIT_WIDTH) && width < UNLIMITED)
            grid.columns = std::max(COLUMNS, static_cast<u32>(std::max(width - 6, 0.0f) / GM_ITEM_SLOT_PITCH.width));
        for (u32 bagSlot = 0; IsContinuous() && bagSlot < m_bagSlot; ++bagSlot)
            grid.offset = (grid.offset + ItemCliGetBagSize(bagSlot)) % grid.columns;
        return grid;
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Grid grid = GetGrid(measure.maxSize.width);
        const u32 rows = (grid.offset + m_slotItem.Count() + grid.columns - 1) / grid.columns - (grid.offset != 0);
        *measure.size = {static_cast<f32>(grid.columns) * GM_ITEM_SLOT_PITCH.width + 6,
                         rows ? static_cast<f32>(rows) * GM_ITEM_SLOT_PITCH.height + (IsContinuous() ? 0 : 6) : 1};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 MARGIN = 4;
        const Grid grid = GetGrid(layout.size.width);
        const f32 spare = layout.size.width - static_cast<f32>(grid.columns) * GM_ITEM_SLOT_PITCH.width - 6;
        const f32 left = FrameTestStyles(m_frameId, INV_BAG_STYLE_FIT_WIDTH)
                             ? MARGIN
                             : MARGIN + std::floor(std::max(spare, 0.0f) / 2);
        const f32 first = layout.size.height - GM_ITEM_SLOT_SIZE.height - (IsContinuous() ? 2 : MARGIN) +
                          (grid.offset ? GM_ITEM_SLOT_PITCH.height : 0);
        for (u32 cell = 0; cell < m_slotItem.Count(); ++cell) {
            const u32 place = grid.offset + cell;
            FrameSetRect(GetCell(cell),
                         {left + static_cast<f32>(place % grid.columns) * GM_ITEM_SLOT_PITCH.width,
                          first - static_cast<f32>(place / grid.columns) * GM_ITEM_SLOT_PITCH.height},
                         GM_ITEM_SLOT_SIZE);
        }
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!IsContinuous()) InvBagAddBorder(m_frameId, draw);
    }
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override { target.redirectId = GetCell(0); }

    u32 m_bagSlot = 0;
    TArray<u32> m_slotItem;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<INV_BAG_MSG_TAKE, &CInvBag::Take>(),
                                             UiOn<UI_MSG_BAG_CONTENTS_CHANGED, &CInvBag::OnContents>(),
                                             UiOn<UI_MSG_BAG_RESIZED, &CInvBag::OnContents>(),
                                             UiOn<UI_MSG_ITEM_ADDED, &CInvBag::OnContents>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CInvBag::OnContents>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CInvBag::OnContents>(),
                                             UiOn<UI_MSG_WEAPON_SET_ITEMS_CHANGED, &CInvBag::OnContents>(),
                                             UiOn<UI_MSG_BAGS_EXCHANGED, &CInvBag::OnExchanged>(),
                                             UiOn<UI_MSG_BAG_REMOVED, &CInvBag::OnRemoved>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CInvBag::OnPref>(),
                                             UiOn<UI_MSG_TRADE_ITEM_ADDED, &CInvBag::OnOffered>(),
                                             UiOn<UI_MSG_TRADE_ITEM_REMOVED, &CInvBag::OnTakenBack>(),
                                             UiOn<FRAME_MSG_KEYMAP_CHANGED, &CInvBag::ShowTitle>()};
};

}  // namespace

u32 InvBagProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvBag>(hdr, msg, out);
}

void InvBagAddBorder(FrameId frameId, const FrameMsgDraw& draw) {
    constexpr u32 FILE_BORDER = 134698;
    if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
        UiAddBorder(frameId, draw.clientRect, FILE_BORDER, {32, 32}, FRAME_IMAGE_LAYER);
}

bool InvIsOwnBag(u32 inventoryId, u32 bagSlot, u32 shownSlot) {
    return bagSlot == shownSlot && inventoryId == ItemCliGetPlayerInventoryId();
}
