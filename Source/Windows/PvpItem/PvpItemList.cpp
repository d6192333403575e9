#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/PvpItem/PvpItemInternal.h"

namespace {

constexpr u32 ANY_PROFESSION = 11;

// Which upgrades fit: those for the type itself, and those for several.
bool FitsUpgrade(u32 itemType, u32 upgradeType) {
    constexpr struct {
        u32 itemTypes[7], upgradeTypes[3];
    } GROUPS[] = {{{2, 5, 15, 27, 32, 35, 36}, {37, 38, 40}},
                  {{12, 24, 39}, {39, 40, 40}},
                  {{22, 26}, {37, 40, 41}},
                  {{4, 7, 13, 16, 19}, {0, 0, 0}}};
    if (itemType == ITEM_TYPES || upgradeType == itemType) return true;
    for (const auto& group : GROUPS)
        if (itemType && std::ranges::count(group.itemTypes, itemType))
            return std::ranges::count(group.upgradeTypes, upgradeType) != 0;
    return false;
}

bool ComesBehind(FrameId entryA, FrameId entryB) {
    const auto getRank = [](FrameId entryId) {
        u32 rank = 0;
        FrameSendMsg(entryId, PVP_ENTRY_MSG_GET_RANK, {}, &rank);
        return rank;
    };
    return getRank(entryA) > getRank(entryB);
}

class CPvpItemList : public CUiCtl {
    enum EChild : i32 { CHILD_CAPTION, CHILD_ENTRIES };

public:
    static constexpr FrameMsgProc BASE = UiArtPanelProc;

private:
    FrameId GetList() const { return Child(CHILD_ENTRIES); }
    FrameId GetEntry(u32 code) const { return CtlFrameListGetItemFrameId(GetList(), code); }

    void OnFrameCreate(FrameParam createParam) override {
        m_create = *createParam.As<const PvpItemListCreate>();
        FrameSetTextStyle(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_CAPTION, CtlTextProc), TEXT_STYLE_HEADER_2);
        const CtlViewChildCreate page{0, CtlFrameListProc, {}};
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_ENTRIES, UiCtlViewProc, &page);
        CtlFrameListSetSortFunc(GetList(), ComesBehind);
    }

    u32 GetSelection() const { return m_selected; }
    u32 HasEntries() const { return !CtlFrameListIsEmpty(GetList()); }
    void SelectSilently(u32 code) { Select(code, false); }
    void Sort() const { CtlFrameListSortItems(GetList()); }
    void OnAttribs() const {
        if (m_create.hasUpgrades) return;
        UiForEachChild(CtlViewGetPage(GetList()), [](FrameId id) { FrameSendMsg(id, PVP_ENTRY_MSG_REFRESH); });
        Sort();
    }
    void OnItems() {
        if (!m_create.hasUpgrades) ShowWornEntry();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_ENTRIES || notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        const auto& entry = *notify.param.As<const FrameMsgNotify>();
        if (entry.notifyId == CTL_FRAME_LIST_ITEM_NOTIFY_SELECT) Select(static_cast<u32>(entry.childCode), true);
        if (entry.notifyId == PVP_ENTRY_NOTIFY_TEXT && m_awaitsScroll) ScrollSoon();
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(4, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT);
        room.Top(CHILD_CAPTION);
        room.Gap(4);
        room.Rest(CHILD_ENTRIES);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }

    // Once all texts are there, the rows have their heights and the chosen one its place.
    void ScrollSoon() {
        constexpr f32 SECONDS = 0.25f;
        m_awaitsScroll = true;
        FrameRestartTimer(m_frameId, 0, SECONDS);
    }
    void OnFrameTimer(const FrameMsgTimer&) override {
        m_awaitsScroll = false;
        const FrameId entryId = m_selected == PVP_LIST_NONE ? 0 : GetEntry(m_selected);
        if (!entryId) return;
        Coord2f position;
        Size2f size, pageSize;
        FrameGetGeometry(entryId, &position, &size, &pageSize);
        const f32 above = pageSize.height - position.y - size.height;
        CtlViewSetVScrollPos(GetList(), static_cast<u32>(std::max(above, 0.0f)));
    }

    // ---- What it lists ----

    bool IsOwn() const { return m_filter.agentId == CharCliAgentGetControlled(); }
    bool IsArmor() const { return m_filter.page >= PVP_PAGE_HELM; }

    void SetFilter(const PvpItemFilter& filter) {
        constexpr u32 TEXT_UPGRADE = 54505, TEXT_ITEMS = 394;
        PvpItemFilter before = m_filter;
        if (!m_create.hasUpgrades) before.itemType = filter.itemType;
        m_filter = filter;
        if (before == filter) return;

        const u32 name = m_create.hasUpgrades ? GmItemTypeGetTextId(filter.itemType, m_create.kinds) : TEXT_ITEMS;
        const FrameId captionId = Child(CHILD_CAPTION);
        FrameShow(captionId, name != TEXT_NONE);
        CtlTextSetCodedText(captionId, m_create.hasUpgrades
                                           ? TextEncodeIdArgs(TEXT_UPGRADE, {{TEXT_CODED1, TextEncodeId(name)}})
                                           : TextEncodeId(name));
        m_selected = PVP_LIST_NONE;
        CtlFrameListClear(GetList());
        if (m_create.hasUpgrades)
            FillUpgrades();
        else
            FillItems();
        ScrollSoon();
    }
    void Add(u32 code, u32 itemId = 0) const {
        const PvpItemEntryCreate create{m_filter.agentId, code, itemId, m_filter.equipSlot, m_create.hasUpgrades};
        CtlFrameListAddItem(GetList(), UI_STYLE_IN_LAYOUT, code, PvpItemEntryProc, &create);
    }
    bool IsFor(u32 profession, u32 chapter) const {
        return (profession == ANY_PROFESSION || profession == m_filter.profession) &&
               (!chapter || MissionCliGetPvpChapterMask() >> chapter & 1);
    }
    void FillItems() {
        u32 isActive;
        Add(0, ItemCliGetEquippedItem(GmItemGetAgentInventory(m_filter.agentId), m_filter.equipSlot, &isActive));
        for (u32 index = 1; index < ITEM_PVP_ITEM_COUNT && (!IsArmor() || IsOwn()); ++index) {
            const ItemPvpRow& row = ConstItemPvpGetItem(index);
            if (row.fileId && IsFor(row.profession, row.chapter) &&
                ItemCliGetTypeEquipSlot(row.type) == m_filter.equipSlot &&
                PvpPageAcceptsItemType(m_filter.page, row.type))
                Add(index);
        }
        ShowWornEntry();
    }
    void FillUpgrades() const {
        for (u32 index = 1; index < ITEM_PVP_UNLOCK_COUNT; ++index) {
            const ItemPvpUnlockRow& row = ConstItemPvpGetUnlock(index);
            if (row.fileId && !(row.hidden & 1) && row.flags & m_create.kinds && IsFor(row.profession, row.chapter) &&
                FitsUpgrade(m_filter.itemType, row.type))
                Add(index);
        }
        if (!CtlFrameListIsEmpty(GetList())) Add(0);
    }
    // What can't be replaced is not offered as the choice to keep it.
    void ShowWornEntry() {
        constexpr u32 FIXED = ITEM_FLAG_PVP | ITEM_FLAG_CONFIRM_SALE;
        if (m_filter.equipSlot == ITEM_EQUIP_SLOTS || !GetEntry(0)) return;
        u32 isActive;
        const u32 itemId =
            ItemCliGetEquippedItem(GmItemGetAgentInventory(m_filter.agentId), m_filter.equipSlot, &isActive);
        const bool isFixed = itemId && (ItemCliGetData(itemId)->flags & FIXED) == FIXED;
        CtlFrameListShowItem(GetList(), 0, !isFixed && (!IsArmor() || IsOwn()));
        if (m_selected == PVP_LIST_NONE) SelectFirst();
    }

    // ---- The choice ----

    void Mark(u32 code, bool isSelected) const {
        const FrameId entryId = code == PVP_LIST_NONE ? 0 : GetEntry(code);
        if (entryId && FrameIsEnabled(entryId))
            FrameSendMsg(entryId, isSelected ? CTL_FRAME_LIST_ITEM_MSG_SELECTED : CTL_FRAME_LIST_ITEM_MSG_DESELECTED);
    }
    void Select(u32 code, bool tells) {
        if (code == m_selected) return;
        const bool isShown = code == PVP_LIST_NONE || (GetEntry(code) && CtlFrameListIsItemShown(GetList(), code));
        if (!isShown) return SelectFirst();
        Mark(m_selected, false);
        m_selected = code;
        Mark(code, true);
        if (tells) FrameNotify(m_frameId, PVP_LIST_NOTIFY_SELECT, code);
    }
    void SelectFirst() {
        u32 first = 0;
        FrameId firstId = 0;
        CtlFrameListGetRelatedShownItem(GetList(), CTL_FRAME_LIST_FIRST, 0, &firstId, &first);
        if (firstId) Select(first, true);
    }

    PvpItemListCreate m_create{};
    PvpItemFilter m_filter;
    u32 m_selected = PVP_LIST_NONE;
    bool m_awaitsScroll = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PVP_LIST_MSG_GET_SELECTION, &CPvpItemList::GetSelection>(),
                                             UiOn<PVP_LIST_MSG_HAS_ENTRIES, &CPvpItemList::HasEntries>(),
                                             UiOn<PVP_LIST_MSG_SELECT, &CPvpItemList::SelectSilently>(),
                                             UiOn<PVP_LIST_MSG_SET_FILTER, &CPvpItemList::SetFilter>(),
                                             UiOn<UI_MSG_ATTRIB_CHANGED, &CPvpItemList::OnAttribs>(),
                                             UiOn<UI_MSG_UNLOCK_ITEM, &CPvpItemList::Sort>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CPvpItemList::OnItems>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CPvpItemList::OnItems>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CPvpItemList::OnItems>()};
};

}  // namespace

u32 PvpItemListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPvpItemList>(hdr, msg, out);
}
