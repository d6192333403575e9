/*
 * Lets a PvP character choose an item, its upgrades and a dye, and asks the server to create it.
 * The window holds a roster of agents and one page per kind of equipment; each page keeps its own
 * selections, and the window reads those of the front page when it needs them. Selecting an agent
 * requests that agent's item information, and the pages are filled only once both this and the
 * account's unlocks are known. Picks travel up as notifications, while refreshes, agent changes
 * and shared dyes travel down as page messages. Creation first checks what the target slot holds
 * and may stop at a question or a refusal.
 */
#include <algorithm>
#include <array>

#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/UiMsg.h"
#include "Text/ConstChar.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmCtlColorPick.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/PvpItem/PvpItem.h"
#include "Windows/PvpItem/PvpItemInternal.h"

namespace {

// Fills the unused places of a page's type list. It equals the "no type" value used elsewhere, so
// PvpPageAcceptsItemType has to exclude it explicitly.
constexpr u32 NO_TYPE = ITEM_TYPES;
// The row number is the page number. Pages for the hands must stay before PVP_PAGE_HELM, because
// the code below tells weapons from armour by comparing with it. The first two rows share the
// primary hand, so the slot alone does not identify a page.
constexpr PvpPageDef s_pages[PVP_PAGES] = {
    {54107, {5, 15, 26, 32, 35}, ITEM_EQUIP_PRIMARY_HAND},
    {54108, {2, 22, 27, 28, 36}, ITEM_EQUIP_PRIMARY_HAND},
    {50509, {12, 24, 39, NO_TYPE, NO_TYPE}, ITEM_EQUIP_SECONDARY_HAND},
    {54109, {16, NO_TYPE, NO_TYPE, NO_TYPE, NO_TYPE}, ITEM_EQUIP_HELM},
    {54110, {7, NO_TYPE, NO_TYPE, NO_TYPE, NO_TYPE}, ITEM_EQUIP_CHEST},
    {54111, {13, NO_TYPE, NO_TYPE, NO_TYPE, NO_TYPE}, ITEM_EQUIP_GLOVES},
    {54112, {19, NO_TYPE, NO_TYPE, NO_TYPE, NO_TYPE}, ITEM_EQUIP_LEGS},
    {54113, {4, NO_TYPE, NO_TYPE, NO_TYPE, NO_TYPE}, ITEM_EQUIP_BOOTS},
};

// The colour picker and the dye messages work with positions in this table; only GetChoice turns a
// position into the dye itself, so position 0 gives 9 and position 3 gives 4.
constexpr u32 s_dyes[] = {9, 2, 3, 4, 5, 6, 7, 8};

// ---- One page ----

struct PageCreate {
    u32 agentId, page;
};
struct Choice {
    u32 pvpItem = 0;  // 0: what is worn
    // In the order of CPvpItemPage::UPGRADES; 0 means no upgrade from that list.
    std::array<u32, 3> upgrades = {};
    u32 dye = 0;
};

enum EPageMsg : u32 {
    PAGE_MSG_REFRESH = FRAME_MSG_EX,  // as the agent is equipped
    PAGE_MSG_GET_CHOICE,              // out Choice
    PAGE_MSG_SET_AGENT,               // value
    PAGE_MSG_SET_DYE,                 // value: index
};
enum EPageNotify : u32 {
    PAGE_NOTIFY_DYE = FRAME_NOTIFY_EX,  // param: index
    PAGE_NOTIFY_CHOICE,
};

// A page for one equipment slot: a list of items, up to three lists of upgrades and a dye picker.
// It decides by itself which of these are shown, and hidden ones count as not chosen.
class CPvpItemPage : public CUiCtl {
    enum EChild : i32 { CHILD_DYE, CHILD_CAPTION = 2, CHILD_INSCRIPTIONS, CHILD_ITEMS, CHILD_PREFIXES, CHILD_SUFFIXES };
    struct UpgradeList {
        EChild child;
        u32 kind;
    };
    // The position here is also the position in Choice::upgrades, and it decides who gets which
    // place in Arrange. The kind is a bit that is tested against an unlock's flags.
    static constexpr UpgradeList UPGRADES[] = {
        {CHILD_PREFIXES, 0x10000}, {CHILD_SUFFIXES, 0x100000}, {CHILD_INSCRIPTIONS, 0x4000000}};

    u32 GetProfession() const { return CharCliAgentGetPrimaryProfession(m_agentId); }
    u32 GetSelected(i32 list) const {
        u32 code = PVP_LIST_NONE;
        Send(list, PVP_LIST_MSG_GET_SELECTION, {}, &code);
        // No selection and entry 0 both come out as 0. Where the difference matters, as in
        // OfferUpgrades, the list is asked directly.
        return code == PVP_LIST_NONE ? 0 : code;
    }

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_CHOOSE = 50506;
        // The parameter is a local of the window's creation loop, so its fields are copied instead
        // of keeping the pointer.
        const auto& create = *createParam.As<const PageCreate>();
        m_agentId = create.agentId;
        m_page = create.page;
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_CAPTION, CtlTextProc, TextEncodeId(TEXT_CHOOSE));
        const PvpItemListCreate items{};
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_ITEMS, PvpItemListProc, &items), 1);
        for (const auto& [child, kind] : UPGRADES) {
            const PvpItemListCreate upgrades{kind, true};
            // Hidden until OfferUpgrades finds that the list has entries for the item type.
            FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, child, PvpItemListProc, &upgrades);
        }
        const GmCtlColorPickCreate dye{s_dyes, false, false, arrsize(s_dyes), 1, 0};
        FrameCreate(m_frameId, 0, CHILD_DYE, GmCtlColorPickProc, &dye);
        ShowDye();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_DYE && notify.notifyId == COLOR_PICK_NOTIFY_PICK)
            return FrameNotify(m_frameId, PAGE_NOTIFY_DYE, notify.param);
        if (notify.notifyId != PVP_LIST_NOTIFY_SELECT) return;
        // Runs before the notification, so that a parent that reads the choice in response sees
        // upgrades which fit the new item. The empty span means that no upgrades are prescribed,
        // and picks the lists still hold are kept.
        if (notify.childCode == CHILD_ITEMS) OfferUpgrades(GetChosenType(), {});
        FrameNotify(m_frameId, PAGE_NOTIFY_CHOICE);
    }
    // The items on the left with the dyes below them, upgrades on the right; a third list of those takes the lower
    // left.
    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_CAPTION);
        room.Gap(gap / 2);
        const Rect4f area = room.GetRect();
        // With a width of 210 and a gap of 10, each column is 100 wide. The maximum with 0 keeps
        // an area smaller than the gap from giving negative sizes.
        const f32 column = std::max(area.Width() - gap, 0.0f) / 2, half = std::max(area.Height() - gap, 0.0f) / 2;

        std::vector<i32> upgrades;
        // Only shown lists are collected, so places go by what is visible: if there are no
        // prefixes, the suffixes move up to the first place.
        for (const auto& [child, kind] : UPGRADES)
            if (IsShown(child)) upgrades.push_back(child);
        if (!upgrades.empty()) {  // else the items have the page for themselves
            // A copy, so placing lists on the right takes nothing from the room for the left. Both
            // columns are then cut from the same area: in the example above, 110 comes off the
            // left side here and 110 off the right side of the original, which leaves the gap
            // between them.
            CUiRoom right = room;
            right.Inset(area.Width() - column, FRAME_MARGIN_LEFT);
            if (upgrades.size() > 1) {
                right.Bottom(upgrades[1], {.height = half});
                right.Inset(gap, FRAME_MARGIN_BOTTOM);
            }
            right.Rest(upgrades[0]);
            room.Inset(area.Width() - column, FRAME_MARGIN_RIGHT);
        }
        if (IsShown(CHILD_DYE)) {
            room.Place(CHILD_DYE, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V, {.width = column});
            room.Inset(gap / 2, FRAME_MARGIN_BOTTOM);
        }
        // With fewer than three upgrade lists the items get all that remains above the dyes;
        // otherwise they take the upper half and the third list goes below.
        if (upgrades.size() < 3) return (void)room.Rest(CHILD_ITEMS);
        room.Top(CHILD_ITEMS, {.height = half});
        room.Gap(gap);
        room.Rest(upgrades[2]);
    }

    // Changes only the agent and the dye picker. The lists keep their contents until
    // PAGE_MSG_REFRESH arrives, which the window sends once the agent's item information is there.
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        ShowDye();
    }
    void SetDye(u32 index) const { GmCtlColorPickSelect(Child(CHILD_DYE), index); }
    void ShowDye() const {
        constexpr u32 HEADS_WITHOUT_DYE[] = {6, 9};
        const u32 profession = GetProfession();
        if (profession == CHAR_PROFESSIONS) return;
        const bool isBareHead = m_page == PVP_PAGE_HELM && std::ranges::count(HEADS_WITHOUT_DYE, profession);
        // Hand pages offer dyes for every agent, armour pages only for the controlled character,
        // and the helm page not even then for the two professions listed above.
        FrameShow(Child(CHILD_DYE),
                  !isBareHead && (m_page < PVP_PAGE_HELM || m_agentId == CharCliAgentGetControlled()));
        FrameInvalidateLayout(m_frameId);
    }
    Choice GetChoice() const {
        Choice choice{.pvpItem = GetSelected(CHILD_ITEMS)};
        for (u32 i = 0; i < arrsize(UPGRADES); ++i)
            if (IsShown(UPGRADES[i].child)) choice.upgrades[i] = GetSelected(UPGRADES[i].child);
        if (IsShown(CHILD_DYE)) choice.dye = s_dyes[GmCtlColorPickGetSelected(Child(CHILD_DYE))];
        return choice;
    }

    // ---- What is worn ----

    u32 GetWornItem() const {
        u32 isActive;
        return ItemCliGetEquippedItem(GmItemGetAgentInventory(m_agentId), PvpPageGet(m_page).equipSlot, &isActive);
    }
    u32 GetChosenType() const {
        // Entry 0 stands for what is worn, so the type then comes from the equipped item, or is
        // ITEM_TYPES if the slot is empty.
        if (const u32 index = GetSelected(CHILD_ITEMS)) return ConstItemPvpGetItem(index).type;
        const u32 itemId = GetWornItem();
        return itemId ? ItemCliGetData(itemId)->type : u32{ITEM_TYPES};
    }
    u32 GetEntryType(const ItemPvpInfo::Entry& entry) const {
        if (entry.pvpItemIndex) return ConstItemPvpGetItem(entry.pvpItemIndex).type;
        // An entry without an item index does not tell its type. An armour page has just one
        // possible type, but a hand page has several, so there it stays open.
        return m_page < PVP_PAGE_HELM ? u32{ITEM_TYPES} : PvpPageGet(m_page).itemTypes[0];
    }

    PvpItemFilter GetFilter(u32 itemType) const {
        return {m_agentId, m_page, itemType, GetProfession(), PvpPageGet(m_page).equipSlot};
    }
    void Refresh() const {
        constexpr u32 FIXED = ITEM_FLAG_PVP | ITEM_FLAG_CONFIRM_SALE;
        if (GetProfession() == CHAR_PROFESSIONS) return;
        // ITEM_TYPES leaves the type open, since the item list covers every type of the page; the
        // upgrade lists get a definite type later.
        const PvpItemFilter filter = GetFilter(ITEM_TYPES);
        Send(CHILD_ITEMS, PVP_LIST_MSG_SET_FILTER, &filter);

        ItemPvpInfo info;
        const u32 count = ItemCliGetPvpInfo(GmItemGetAgentInventory(m_agentId), &info);
        // Only the first count entries of the array are filled in.
        const std::span entries(info.entries, count);
        // The slot must match, and the type as well where it is known, because the first two pages
        // both use the primary hand: an item of type 27 belongs to the second page and must not be
        // marked on the first.
        const auto worn = std::ranges::find_if(entries, [&](const ItemPvpInfo::Entry& entry) {
            return entry.equipSlot == filter.equipSlot &&
                   (!entry.pvpItemIndex ||
                    PvpPageAcceptsItemType(m_page, ConstItemPvpGetItem(entry.pvpItemIndex).type));
        });
        u32 code = 0;
        if (worn != entries.end()) {
            OfferUpgrades(GetEntryType(*worn), {worn->unlockIds, worn->unlockCount});
            const u32 itemId = GetWornItem();
            // A worn item that carries both flags stays represented by entry 0, "what is worn".
            // With one flag or none, or with no item at hand, the matching entry of the list is
            // selected instead.
            if (!itemId || (ItemCliGetData(itemId)->flags & FIXED) != FIXED) code = worn->pvpItemIndex;
        }
        Send(CHILD_ITEMS, PVP_LIST_MSG_SELECT, code);
    }
    // Fits the three upgrade lists to an item type. For each list, an upgrade among the chosen
    // ones wins, then a selection the list still has, and entry 0 comes last.
    void OfferUpgrades(u32 itemType, std::span<const u32> chosen) const {
        const PvpItemFilter filter = GetFilter(itemType);
        if (filter.profession == CHAR_PROFESSIONS) return;
        for (const auto& [child, kind] : UPGRADES) {
            const FrameId listId = Child(child);
            // The filter goes first, because the selection and the number of entries asked for
            // below depend on it.
            FrameSendMsg(listId, PVP_LIST_MSG_SET_FILTER, &filter);
            // Sorts the mixed unlocks by list: one whose flags contain 0x100000 is found for the
            // suffixes and for no other list unless it has that list's bit too.
            const auto own = std::ranges::find_if(
                chosen, [kind](u32 upgrade) { return ConstItemPvpGetUnlock(upgrade).flags & kind; });
            u32 selected = PVP_LIST_NONE, hasEntries = false;
            FrameSendMsg(listId, PVP_LIST_MSG_GET_SELECTION, {}, &selected);
            if (own != chosen.end())
                FrameSendMsg(listId, PVP_LIST_MSG_SELECT, *own);
            else if (selected == PVP_LIST_NONE)
                FrameSendMsg(listId, PVP_LIST_MSG_SELECT, 0);
            FrameSendMsg(listId, PVP_LIST_MSG_HAS_ENTRIES, {}, &hasEntries);
            FrameShow(listId, hasEntries);
        }
        // Arrange places lists by whether they are shown, so any change here needs a new layout.
        FrameInvalidateLayout(m_frameId);
    }

    u32 m_agentId = 0;
    // Out of range until OnFrameCreate sets it; PvpPageGet would assert on this value.
    u32 m_page = PVP_PAGES;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<PAGE_MSG_REFRESH, &CPvpItemPage::Refresh>(), UiOn<PAGE_MSG_GET_CHOICE, &CPvpItemPage::GetChoice>(),
        UiOn<PAGE_MSG_SET_AGENT, &CPvpItemPage::SetAgent>(), UiOn<PAGE_MSG_SET_DYE, &CPvpItemPage::SetDye>()};
};

u32 PvpItemPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPvpItemPage>(hdr, msg, out);
}

// ---- The window; empty for characters who earn what they wear ----

class CPvpItemCreate : public CUiCtl {
    enum EChild : i32 {
        CHILD_ROSTER,
        CHILD_CREATE,
        CHILD_EQUIP,
        CHILD_PAGES,
        CHILD_NOTICE,
        CHILD_REFUSAL = 6,
        CHILD_QUESTION,
    };

    u32 GetAgent() const {
        u32 agentId = 0;
        Send(CHILD_ROSTER, POSSE_ROSTER_MSG_GET_SELECTED, {}, &agentId);
        return agentId;
    }
    u32 GetInventory() const { return GmItemGetAgentInventory(GetAgent()); }
    bool IsOwn() const { return GetAgent() == CharCliAgentGetControlled(); }
    // Pages are registered under their row number in s_pages, so the same number finds the frame
    // again.
    FrameId GetPage(i32 page) const { return CtlPageGetPageFrame(Child(CHILD_PAGES), page); }
    // The default of -1 matches no page, so all of them get the message.
    void TellPages(u32 msgId, FrameParam msg = {}, i32 except = -1) const {
        for (i32 page = 0; page < static_cast<i32>(PVP_PAGES); ++page)
            if (page != except) FrameSendMsg(GetPage(page), msgId, msg);
    }
    Choice GetChoice() const {
        Choice choice;
        // Only the front page counts; selections on the others remain there but do not enter the
        // creation.
        FrameSendMsg(GetPage(CtlPageGetSelectedPage(Child(CHILD_PAGES))), PAGE_MSG_GET_CHOICE, {}, &choice);
        return choice;
    }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CREATE = 50505, TEXT_EQUIP = 50504, TEXT_REPLACES = 70165;
        // The window then has no children at all, which is why the message handlers below must
        // check for them before they act.
        if (!CharCliIsPvpCharacter()) return;
        // The roster has to exist before the pages, since GetAgent asks it for the agent each page
        // starts with.
        FrameSetLayer(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ROSTER, GmPosseRosterProc), 1);
        const FrameId pagesId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_PAGES, UiCtlPageProc);
        for (u32 page = 0; page < PVP_PAGES; ++page) {
            const PageCreate create{GetAgent(), page};
            CtlPageAddPage(
                pagesId, {TextEncodeId(PvpPageGet(page).caption), 0, static_cast<i32>(page), PvpItemPageProc, &create});
        }
        AddButton(CHILD_CREATE, TEXT_CREATE);
        FrameCreate(m_frameId, CTL_BTN_STYLE_TOGGLE | UI_STYLE_IN_LAYOUT, CHILD_EQUIP, UiCtlBtnProc,
                    TextEncodeId(TEXT_EQUIP));
        CtlBtnSetChecked(Child(CHILD_EQUIP), true);
        // Made last on purpose: the notification handlers take the existence of this child as the
        // sign that the window is complete.
        AddText(CHILD_NOTICE, TEXT_REPLACES);
        m_isReady = AccountCliHasPvpUnlocks();
        // Selections reported while the children were being made were ignored, so the first agent
        // is set up here.
        SelectAgent();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_ROSTER:
                if (notify.notifyId == POSSE_ROSTER_NOTIFY_SELECT && Child(CHILD_NOTICE)) SelectAgent();
                break;
            case CHILD_CREATE:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Create(false);
                break;
            case CHILD_PAGES:
                OnPagesNotify(notify);
                break;
            case CHILD_QUESTION:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_6) Create(true);
                break;
        }
    }
    void OnPagesNotify(const FrameMsgNotify& notify) const {
        if (!Child(CHILD_NOTICE)) return;  // they are being made
        if (notify.notifyId == CTL_PAGE_NOTIFY_SELECT) return Update();
        if (notify.notifyId != CTL_PAGE_NOTIFY_PAGE) return;
        const auto& page = *notify.param.As<const CtlPageNotification>();
        if (page.notifyId == PAGE_NOTIFY_CHOICE) Update();
        // The dye is shared by all pages. Only a pick on the front page is passed on, and not back
        // to its source, so a pick reported by a page in the background does not spread.
        if (page.notifyId == PAGE_NOTIFY_DYE && page.code == CtlPageGetSelectedPage(notify.frameId))
            TellPages(PAGE_MSG_SET_DYE, page.param, page.code);
    }
    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.TopNarrow(CHILD_ROSTER);
        room.Gap(gap);
        room.Inset(gap, UI_EDGES_H | FRAME_MARGIN_BOTTOM);
        room.Right(CHILD_CREATE, {.minWidth = 120});
        // The toggle and the notice share one place; Update shows exactly one of them.
        room.RestOfRow(IsShown(CHILD_EQUIP) ? CHILD_EQUIP : CHILD_NOTICE);
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(gap, FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_PAGES);
    }

    void SelectAgent() const {
        ItemCliRequestPvpInfo(GetInventory());
        // The pages learn of the new agent before one is selected, because selecting a page can
        // lead to Update, which reads that page's choice.
        TellPages(PAGE_MSG_SET_AGENT, GetAgent());
        SelectWeaponPage();
        Update();
    }
    void SelectWeaponPage() const {
        u32 isActive;
        u32 itemId = ItemCliGetEquippedItem(GetInventory(), ITEM_EQUIP_PRIMARY_HAND, &isActive);
        if (!itemId) itemId = ItemCliGetEquippedItem(GetInventory(), ITEM_EQUIP_SECONDARY_HAND, &isActive);
        u32 page = 0;
        // Looks for the first hand page that takes the held item: type 24 is refused by pages 0
        // and 1 and accepted by page 2. With empty hands, or a type none of them takes, the loop
        // stops at the helm page.
        while (page < PVP_PAGE_HELM && !(itemId && PvpPageAcceptsItemType(page, ItemCliGetData(itemId)->type)))
            ++page;
        CtlPageSelectPage(Child(CHILD_PAGES), static_cast<i32>(page));
    }
    void OnUnlocks() {
        if (!Child(CHILD_PAGES)) return;
        m_isReady = true;
        Refresh();
    }
    void OnPvpInfo() const {
        // Information that arrives before the unlocks is not lost: OnUnlocks refreshes later and
        // finds it there.
        if (m_isReady) Refresh();
    }
    void Refresh() const {
        // Without the information the pages keep what they show, but Update still runs to set the
        // create button.
        if (ItemCliHasPvpInfo(GetInventory())) TellPages(PAGE_MSG_REFRESH);
        Update();
    }
    void Update() const {
        // Whether to equip can be decided only for one's own character and a newly picked item.
        // With entry 0 the worn item is the one concerned, so the notice is shown instead.
        const bool canChoose = IsOwn() && GetChoice().pvpItem;
        FrameShow(Child(CHILD_EQUIP), canChoose);
        FrameShow(Child(CHILD_NOTICE), !canChoose);
        Enable(CHILD_CREATE, m_isReady && ItemCliHasPvpInfo(GetInventory()));
        Rearrange();
    }

    // ---- Creation ----

    FrameId CreateBox(EChild child, u32 styles, u32 textId) const {
        // An earlier box under the same child id has to go before a new one can take its place.
        UiDestroyChild(m_frameId, child);
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL | styles, child,
                                       UiCtlDlgMsgProc, TextEncodeId(textId));
        FrameSubclass(id, UiCtlDlgProc);
        return id;
    }
    // What the new item would destroy may have been hard to get.
    bool AsksFirst(u32 equipSlot, const Choice& choice) const {
        constexpr u32 TEXT_REPLACE = 55532, TEXT_FIXED = 70164, TEXT_CREATE = 50505;
        u32 isActive;
        const u32 itemId = ItemCliGetEquippedItem(GetInventory(), equipSlot, &isActive);
        // An empty slot is treated like a plain PvP item: neither test below applies, and creation
        // goes on without a box.
        const u32 flags = itemId ? ItemCliGetData(itemId)->flags : u32{ITEM_FLAG_PVP};
        if (!(flags & ITEM_FLAG_PVP)) {
            const FrameId id = CreateBox(
                CHILD_QUESTION, DLG_MSG_STYLE_IMAGE_1 | DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_BTN_4, TEXT_REPLACE);
            DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_CREATE));
            DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
            return true;
        }
        // A PvP item that also has the confirm flag cannot be replaced by a different item.
        // Choosing entry 0, and so only other upgrades or another dye, is let through.
        if (!(flags & ITEM_FLAG_CONFIRM_SALE) || !choice.pvpItem) return false;
        DlgMsgSetBtnText(CreateBox(CHILD_REFUSAL, DLG_MSG_STYLE_IMAGE_0 | DLG_MSG_STYLE_BTN_5, TEXT_FIXED),
                         DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
        return true;
    }
    void Create(bool isConfirmed) const {
        const Choice choice = GetChoice();
        const i32 page = CtlPageGetSelectedPage(Child(CHILD_PAGES));
        // A hidden toggle counts as "equip", even if it was switched off before it was hidden.
        // Only a visible one that is off keeps the item unequipped.
        const bool isKept = IsShown(CHILD_EQUIP) && !CtlBtnIsChecked(Child(CHILD_EQUIP));
        // ITEM_EQUIP_SLOTS lies past the real slots and stands for none. Since nothing is replaced
        // then, the check below is skipped.
        const u32 equipSlot = isKept ? u32{ITEM_EQUIP_SLOTS} : PvpPageGet(static_cast<u32>(page)).equipSlot;
        if (!isKept && !isConfirmed && AsksFirst(equipSlot, choice)) return;
        std::array<u32, 3> upgrades = choice.upgrades;
        // Closes the gaps left by lists without a choice: {0, 7, 9} becomes {7, 9}, and only the
        // part before end is passed on.
        const auto end = std::remove(upgrades.begin(), upgrades.end(), 0u);
        ItemCliCreatePvpItem(GetInventory(), choice.pvpItem, {upgrades.begin(), end}, choice.dye, equipSlot,
                             isKept ? ITEM_PVP_KEEP : ITEM_PVP_EQUIP);
        Enable(CHILD_CREATE, false);  // until the server has answered
    }

    bool m_isReady = false;  // the account's unlocks are known

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PVP_UNLOCKS_SET, &CPvpItemCreate::OnUnlocks>(),
                                             UiOn<UI_MSG_ITEM_PVP_INFO, &CPvpItemCreate::OnPvpInfo>()};
};

}  // namespace

const PvpPageDef& PvpPageGet(u32 page) {
    ASSERT(page < PVP_PAGES);
    return s_pages[page];
}

bool PvpPageAcceptsItemType(u32 page, u32 itemType) {
    // Without the first test ITEM_TYPES would match the filler, for example on page 2 with {12,
    // 24, 39, NO_TYPE, NO_TYPE}, and an unknown type would pass as accepted.
    return itemType != ITEM_TYPES && std::ranges::count(PvpPageGet(page).itemTypes, itemType) != 0;
}

bool PvpUnlockIsLocked(u32 unlockIndex) {
    ASSERT(unlockIndex < ITEM_PVP_UNLOCK_COUNT);
    // A set bit means unlocked, hence the negation.
    return !AccountCliGetPvpUnlocks()->IsSet(unlockIndex);
}

u32 PvpItemCreateProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPvpItemCreate>(hdr, msg, out);
}
