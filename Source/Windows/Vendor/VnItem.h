#pragma once
#include <vector>

#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Vendor/VnParts.h"

// An item with its picture and its name: a row of a list, or with its description the detail of a page. The create
// parameter points to an item id, or is nothing. Pages derive their own entries from it.
u32 VnItemProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 VN_ITEM_STYLE_DETAIL = 0x1000;
constexpr u32 VN_ITEM_STYLE_OWN_FORM = 0x2000;
constexpr u32 VN_ITEM_SHOW_RARITY = 0x1;  // of the flags of its texts: the name has a colour of its own

enum EVnItemMsg : u32 {
    VN_ITEM_MSG_CLEAR = UI_ROW_MSG_EX,
    VN_ITEM_MSG_GET_ITEM = VN_ITEM_MSG_CLEAR + 2,  // out u32; 0 when it is empty
    VN_ITEM_MSG_SET_ITEM,                          // value
    VN_ITEM_MSG_SET_COUNT,                         // value: shown before the name
    VN_ITEM_MSG_EX,
};
constexpr u32 VN_ITEM_MSG_GET_QUANTITY = VN_ITEM_MSG_EX;   // out u32; of a detail that lets the player choose one
constexpr u32 VN_ITEM_NOTIFY_POSSIBLE = UI_ROW_NOTIFY_EX;  // param: the deal can be made; of a detail

class CVnItem : public CUiRow {
protected:
    enum EChild : i32 { CHILD_IMAGE, CHILD_DESCRIPTION = 2, CHILD_NAME, CHILD_EX };

    virtual void OnCreateEntry() {}  // further children and the form, before there is an item
    virtual u32 AdjustShowFlags(u32 itemShowFlags) const { return itemShowFlags; }
    virtual void Refresh(bool isNew);  // these two only with an item
    virtual void UpdateTip();

    bool IsDetail() const { return FrameTestStyles(m_frameId, VN_ITEM_STYLE_DETAIL); }
    bool HasItem() const { return ItemCliValidate(m_itemId); }  // the server may take it back at any time
    bool HasFlag(u32 itemFlags) const { return ItemCliGetData(m_itemId)->flags & itemFlags; }
    u32 GetMostAtOnce() const;
    void TellPossible(bool isPossible) const;

    // The child that holds a sum of gold, and that of a detail for the quantity.
    void CreateGold(i32 code, u32 styles);
    void ShowGold(u32 amount) const { FrameSendMsg(m_goldId, GM_GOLD_MSG_SET_AMOUNT, amount); }
    void CreateQuantity(i32 code);
    void LimitQuantity(u32 limit, bool isNew, u32 firstValue = 1) const;
    u32 GetQuantity() const;      // 1 in a list; 0 while a field has none that can be had
    virtual void OnQuantity() {}  // shows what it costs, and tells whether it is possible

    u32 m_itemId = 0;
    FrameId m_goldId = 0, m_quantityId = 0;

private:
    void OnFrameCreate(FrameParam createParam) final;
    void OnFrameRectChanged(const FrameMsgRect&) override;
    void OnFrameNotify(const FrameMsgNotify& notify) final;
    void OnFrameDraw(const FrameMsgDraw& draw) final {
        if (!IsDetail()) CUiRow::OnFrameDraw(draw);
    }
    void SetItem(u32 itemId);
    void UpdateImage() const;

    void Clear();
    u32 GetItem() const { return HasItem() ? m_itemId : 0; }
    void SetCount(u32 count);
    void OnItemChanged(const u32& itemId);
    void OnIconChanged(u32 itemId);

    u32 m_count = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_ITEM_MSG_CLEAR, &CVnItem::Clear>(),
                                             UiOn<VN_ITEM_MSG_GET_ITEM, &CVnItem::GetItem>(),
                                             UiOn<VN_ITEM_MSG_SET_ITEM, &CVnItem::SetItem>(),
                                             UiOn<VN_ITEM_MSG_SET_COUNT, &CVnItem::SetCount>(),
                                             UiOn<VN_ITEM_MSG_GET_QUANTITY, &CVnItem::GetQuantity>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CVnItem::OnItemChanged>(),
                                             UiOn<UI_MSG_ICON_CHANGED, &CVnItem::OnIconChanged>()};
};

// Adds those that the client knows, each once, with the item id as the code.
void VnListAddItems(FrameId listId, std::span<const u32> itemIds, FrameMsgProc entryProc, u32 styles = 0);
void VnShowDetail(FrameId detailId, u32 itemId);  // 0 clears and hides it
u32 VnTakeQuantity(FrameId detailId);             // for a deal; the next click into its field begins a new number
bool VnItemHasDetail(u32 itemId);                 // its profession and its dye can be asked for
u32 VnItemGetProfession(u32 itemId);              // 0: any
std::vector<u32> VnGetOwnItems();                 // carried and worn
bool VnIsOwnBag(u32 inventoryId, u32 bagSlot);    // one that the player carries
