/*
 * Fills a shop page with the upgrades the server offers for the chosen item type and sends the
 * purchase of the selected one. A filter choice empties the page and asks for goods; the answer
 * reaches Fill, which sorts the items into CGroup lists whose rows are CUnlockEntry frames. A
 * selection travels back up as GROUP_NOTIFY_SELECT, and Select then sets the item, the detail
 * panel and the cost together. When an item changes, the groups swap their own rows and select
 * again, so the page learns the new id by that same path.
 */
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Windows/Item/GmTipItem.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnIconButton.h"
#include "Windows/Vendor/VnItem.h"
#include "Windows/Vendor/VnUnlock.h"

// Unlocking upgrades: the player chooses a type of item, and the server sends what fits it.

namespace {

// The first entry is also passed to Build by itself in OnOpen, so reordering this list changes
// that argument too.
constexpr u32 ITEM_TYPES_SHOWN[] = {0, 27, 2, 15, 5, 26, 32, 35, 36, 12, 22, 40};

// Gives an empty cost for an item that is not valid, has an unlock cost of 0, or fits something
// that is neither armor nor in WEAPONS. Modifier kind 0 counts as armor: kind 0 gives the armor
// upgrade cost, kind 27 the weapon one, and kind 3 gives nothing.
VnUnlockCost GetCost(u32 itemId) {
    constexpr u32 WEAPONS[] = {2, 5, 12, 15, 22, 24, 26, 27, 32, 35, 36, 37, 38, 39, 40, 41};
    if (!ItemCliValidate(itemId) || !ItemCliGetUnlockCost(itemId)) return {};
    const u32 fits = ItemCliGetModifierKind(itemId);
    if (fits && !std::ranges::count(WEAPONS, fits)) return {};
    return {fits ? VN_UNLOCK_WEAPON_UPGRADE : VN_UNLOCK_ARMOR_UPGRADE, ItemCliGetUnlockCost(itemId)};
}

// Serves both as a row in a group and as the detail panel of the page. An unlock cost of 0 is what
// marks its item as unlocked.
class CUnlockEntry : public CVnItem {
    static constexpr i32 CHILD_TAG = CHILD_EX;

    void OnCreateEntry() override {
        // The tag starts hidden, and Refresh decides with every new state whether it shows.
        AddText(CHILD_TAG, VN_TEXT_UNLOCKED,
                {.styles = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_RIGHT | FRAME_STYLE_HIDDEN, .name = u"TxtTag"});
        CtlTextMlSetThirdColor(Child(CHILD_NAME), &UI_COLOR_TEXT);
    }
    u32 AdjustShowFlags(u32 itemShowFlags) const override {
        return ItemCliGetUnlockCost(m_itemId) ? itemShowFlags : itemShowFlags & ~VN_ITEM_SHOW_RARITY;
    }
    void Refresh(bool isNew) override {
        constexpr const char16_t* FORMS[2][2] = {{u"VnUnlockItem-Item", u"VnUnlockItem-Item-Detail"},
                                                 {u"VnUnlockItem-Item-Unlocked", u"VnUnlockItem-Item-Unlocked-Detail"}};
        // The two flags index FORMS as 0 or 1: an unlocked item in the detail panel takes
        // FORMS[1][1], the form for unlocked details.
        const bool isUnlocked = !ItemCliGetUnlockCost(m_itemId);
        FrameShow(Child(CHILD_TAG), isUnlocked);
        FrameSetForm(m_frameId, FORMS[isUnlocked][IsDetail()]);
        CVnItem::Refresh(isNew);
    }
    void UpdateTip() override {
        constexpr u32 INFO_FLAGS = 95;
        const GmTipItem tip{m_itemId, INFO_FLAGS};
        FrameSetTip(m_frameId, 0, GmTipItemProc, &tip, sizeof tip);
    }
};

// ---- The upgrades of one profession, which is its create parameter; CHAR_PROFESSIONS: without a header ----

constexpr u32 GROUP_MSG_ADD = UI_ROW_MSG_EX;           // value: item id
constexpr u32 GROUP_NOTIFY_SELECT = UI_ROW_NOTIFY_EX;  // param: item id, 0 none

// A list of upgrades under an optional header that opens and closes it. It turns the notifications
// of its list into item ids for the page.
class CGroup : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_LIST };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_ANY_PROFESSION = 61766;
        const u32 profession = createParam.Value();
        m_listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, CtlFrameListSelectProc);
        // The list must exist before this return, because a group without a header still needs it.
        // Such a group stays open, as there is no header to close it.
        if (profession == CHAR_PROFESSIONS) return;
        const UiCtlGroupHeaderCreate header{
            TextEncodeId(profession ? ConstCharGetProfessionName(profession) : TEXT_ANY_PROFESSION)};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc, &header);
        // The group for any profession and that of the character's primary profession start open,
        // the others closed. Header and list are set together here so that they agree from the
        // start.
        const bool isOpen = !profession || profession == CharCliAgentGetPrimaryProfession(CharCliAgentGetControlled());
        Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, isOpen);
        FrameShow(m_listId, isOpen);
    }

    void Deselect() { CtlFrameListClearSelection(m_listId); }
    void Add(u32 itemId) const { VnListAddItems(m_listId, {&itemId, 1}, UiCtlProc<CUnlockEntry>); }
    // The message concerns one item, so a group that does not hold it returns at once, as it does
    // when the new id is not valid. The selection is taken off first and put back on the new id at
    // the end, so it outlives the deletion of the old row.
    void Replace(const UiMsgUnlockItemChanged& change) const {
        const auto [service, itemId, newItemId] = change;
        if (!CtlFrameListGetItemFrameId(m_listId, itemId) || !ItemCliValidate(newItemId)) return;
        const bool wasSelected = VnListGetSelection(m_listId) == itemId;
        if (wasSelected) CtlFrameListClearSelection(m_listId);
        // With an unchanged id the row keeps its place and is given its item again, which brings
        // what it shows up to date.
        if (newItemId == itemId) {
            FrameSendMsg(CtlFrameListGetItemFrameId(m_listId, itemId), VN_ITEM_MSG_SET_ITEM, itemId);
        } else {
            Add(newItemId);
            // The old row gives the position, so the new one has to be moved before the old one is
            // deleted.
            CtlFrameListMoveItem(m_listId, newItemId, CTL_FRAME_LIST_NEXT, itemId);
            CtlFrameListDeleteItem(m_listId, itemId);
        }
        if (wasSelected) CtlFrameListSelect(m_listId, newItemId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HEADER) {
            if (notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN) Show(CHILD_LIST, notify.param.Value());
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT) {
            FrameNotify(m_frameId, GROUP_NOTIFY_SELECT, 0);
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
            // This goes out before the item id. In the other order, a 0 from a group that loses
            // its selection could arrive last and leave the page with nothing chosen.
            FrameNotify(m_frameId, CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);  // the other groups lose their selection
            FrameNotify(m_frameId, GROUP_NOTIFY_SELECT, notify.param);
        } else if (UiRowIsActivated(notify)) {
            FrameNotify(m_frameId, UI_ROW_NOTIFY_ACTIVATE);
        }
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Rest(CHILD_LIST);
    }

    FrameId m_listId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GROUP_MSG_ADD, &CGroup::Add>(),
                                             UiOn<CTL_FRAME_LIST_ITEM_MSG_DESELECTED, &CGroup::Deselect>(),
                                             UiOn<UI_MSG_UNLOCK_ITEM_CHANGED, &CGroup::Replace>()};
};

// ---- The page ----

class CUnlockItemPage : public CVnUnlockPage {
    enum : i32 { CHILD_DETAIL = CHILD_EX, CHILD_LIST, CHILD_BALANCE, CHILD_COST, CHILD_HELP, CHILD_FILTERS };

public:
    CUnlockItemPage()
        : CVnUnlockPage(CHAR_TRANSACTION_UNLOCK_ITEM, {CHILD_BALANCE, CHILD_COST, CHILD_HELP, CHILD_FILTERS}) {}

private:
    void OnOpen(const CharTransactionService&) override {
        constexpr u32 TEXT_UNLOCK = 1072, TEXT_HELP = 1073;
        // Hidden because nothing is selected yet; Arrange shows it once there is an item and
        // enough height.
        FrameCreate(m_frameId, VN_ITEM_STYLE_DETAIL | FRAME_STYLE_HIDDEN, CHILD_DETAIL, UiCtlProc<CUnlockEntry>);
        AddList(CHILD_LIST);
        Build(TEXT_HELP, TEXT_UNLOCK, VnUnlockItemTypeProc, ITEM_TYPES_SHOWN, ITEM_TYPES_SHOWN[0]);
    }

    // The one place that sets m_itemId, so the detail, the cost and what OnAccept buys cannot
    // drift apart. An id of 0 means no selection.
    void Select(u32 itemId) {
        m_itemId = itemId;
        VnShowDetail(Child(CHILD_DETAIL), itemId);
        SetCost(GetCost(itemId));
    }
    void Clear() {
        CtlFrameListClear(Child(CHILD_LIST));
        Select(0);
    }
    // Clearing before the request keeps the goods of the former type from being bought while the
    // answer is on its way.
    void OnFilter(u32 itemType) override {
        Clear();
        AskForGoods(itemType);
    }
    // Replaces the content rather than adding to it. Entries that are not valid or not upgrades
    // are skipped.
    void Fill(const UiMsgUnlockItems& offer) {
        Clear();
        const FrameId listId = Child(CHILD_LIST);
        for (const u32 itemId : std::span(offer.items, offer.count)) {
            if (!ItemCliValidate(itemId) || ItemCliGetData(itemId)->type != ITEM_TYPE_UPGRADE) continue;
            const bool isForWeapons = ItemCliGetModifierKind(itemId);
            // An armor upgrade for profession 3 goes into the group with code 3, made with 3 as
            // its parameter. A weapon upgrade goes into code 0, made with CHAR_PROFESSIONS and so
            // without a header. The group is made when its first item arrives and found by its
            // code after that.
            const u32 code = isForWeapons ? 0 : VnItemGetProfession(itemId);
            FrameId groupId = CtlFrameListGetItemFrameId(listId, code);
            if (!groupId)
                groupId =
                    CtlFrameListAddItem(listId, 0, code, UiCtlProc<CGroup>, isForWeapons ? CHAR_PROFESSIONS : code);
            FrameSendMsg(groupId, GROUP_MSG_ADD, itemId);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return CVnUnlockPage::OnFrameNotify(notify);
        const FrameMsgNotify* const group = CtlFrameListGetItemNotify(notify);
        // The selection is taken over before activation is looked at, since PressAccept acts on
        // the item held in m_itemId.
        if (group && group->notifyId == GROUP_NOTIFY_SELECT) Select(group->param.Value());
        if (UiRowIsActivated(notify)) PressAccept();
    }
    void OnAccept() override {
        constexpr u32 ONE[] = {1};
        // Accepting is switched off only once the request has gone out, so a second press does not
        // send it again, while a failed request can be repeated.
        if (Transact({}, {0, {&m_itemId, 1}, ONE})) EnableAccept(false);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP_BELOW_FILTERS = 4, DETAIL_HEIGHT = 104, DETAIL_GAP = 8, MIN_LIST_HEIGHT = 60;
        constexpr f32 ROOM_FOR_DETAIL = DETAIL_HEIGHT + DETAIL_GAP + MIN_LIST_HEIGHT;
        PlaceSurroundings(room, GAP_BELOW_FILTERS, ROOM_FOR_DETAIL);
        // The detail needs 104 + 8 + 60 = 172 of height. With 200 left, the list gets 200 - 112 =
        // 88; with 150 left, the detail is hidden and the list takes all 150.
        const bool hasRoom = room.GetRect().Height() >= ROOM_FOR_DETAIL;
        FrameShow(Child(CHILD_DETAIL), hasRoom && m_itemId);
        // Keeping the space free without a selection stops the list from changing height whenever
        // an item is chosen or dropped.
        if (hasRoom) {  // also while nothing is selected
            room.Place(CHILD_DETAIL, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_FILL_H, {.height = DETAIL_HEIGHT});
            room.Inset(DETAIL_HEIGHT + DETAIL_GAP, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_LIST);
    }

    u32 m_itemId = 0;

public:
    // This array hides the one of the base class, so the base's handlers have to be added to it by
    // name.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_UNLOCK_ITEMS, &CUnlockItemPage::Fill>(),
                                             UiOnAll(CVnUnlockPage::HANDLERS)};
};

}  // namespace

u32 VnUnlockItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUnlockItemPage>(hdr, msg, out);
}
