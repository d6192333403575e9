/*
 * Holds the entries of one group in an inner list, under a header that exists just for groups with
 * a title. The outer list speaks to it in messages, which the handler table leads to the methods;
 * the entries' notifications go the other way, renamed for the group. The inner list finds entries
 * by a code made of skill and copy, and the methods that add, remove, count and select all rely on
 * these codes having no gaps. A view mode has to be set before the first entry is added, since new
 * entries get it at once.
 */
#include <string>
#include <utility>

#include "Base/Str.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkListInternal.h"

// A header with a title and a count, and below it the entries while the group is open.

namespace {

constexpr u32 TEXT_TITLE_WITH_COUNT = 59833;
constexpr f32 ENTRY_INDENT = 10;

// The copy is in the upper 16 bits and the skill in the lower. The third copy of skill 5 has index
// 2 and the code 2 * 65536 + 5 = 131077.
u32 GetEntryCode(u32 skillId, u32 copyIndex) {
    ASSERT(skillId < (1 << 16));
    ASSERT(copyIndex < (1 << 16));
    return (copyIndex << 16) + skillId;
}

// True when A's text comes after B's; equal texts give false. An empty array has no string to
// point to, so an empty text stands in for it.
bool TextFollows(FrameId frameA, FrameId frameB, u32 msgId) {
    const auto textA = UiGet<TArray<char16_t>>(frameA, msgId);
    const auto textB = UiGet<TArray<char16_t>>(frameB, msgId);
    return StrCmp(textA.IsEmpty() ? u"" : textA.Data(), textB.IsEmpty() ? u"" : textB.Data()) > 0;
}

// ---- Icons stand in a grid ----

struct Grid {
    Size2f cell;
    u32 columns;
    f32 Width() const { return cell.width * static_cast<f32>(columns); }
};
// Measures one item and takes its size for all, which holds because the entries of a list share
// their view mode. A width of 250 with icons of 84 gives 2 columns. There is at least one, even
// when the room is narrower than an icon or the item has no width yet.
Grid GetGrid(FrameId itemId, f32 width) {
    const Size2f cell = FrameMeasure(itemId, {});
    return {cell, cell.width > 0 ? std::max(static_cast<u32>(width / cell.width), 1u) : 1};
}

void MeasureGrid(std::span<const FrameId> items, const FrameMsgMeasure& measure) {
    if (items.empty()) return;
    const Grid grid = GetGrid(items[0], measure.maxSize.width);
    // Rounded up, so a row that isn't full counts: 7 items in 3 columns make (7 + 2) / 3 = 3 rows.
    const auto rows = (items.size() + grid.columns - 1) / grid.columns;
    *measure.size = {grid.Width(), grid.cell.height * static_cast<f32>(rows)};
}

void ArrangeGrid(std::span<const FrameId> items, const FrameMsgLayout& layout) {
    if (items.empty()) return;
    const Grid grid = GetGrid(items[0], layout.size.width);
    // Splits the rest of the width between both sides: 250 - 2 * 84 = 82 leaves 41 at the left.
    const f32 left = (layout.size.width - grid.Width()) / 2;
    for (u32 i = 0; i < items.size(); ++i) {
        const f32 column = static_cast<f32>(i % grid.columns), row = static_cast<f32>(i / grid.columns);
        // Heights count from the bottom, so the first row gets the largest offset. In a height of
        // 168 with cells of 84, row 0 stands at 84 and row 1 at 0.
        FrameSetRect(items[i], {left + column * grid.cell.width, layout.size.height - (row + 1) * grid.cell.height},
                     grid.cell);
    }
}

class CSkListGroup : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_ENTRIES };

public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& grouping = *createParam.As<const GmSkGrouping>();
        m_title = grouping.title ? grouping.title : u"";
        m_sortCode = grouping.sortCode;
        if (!m_title.empty())
            m_headerId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc);
        m_listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR, CHILD_ENTRIES,
                               CtlFrameListSelectProc);
        // A new entry has no name to compare until its text is decoded, so its first place is
        // provisional; OnEntryNotify sorts it again when the name is there.
        CtlFrameListSetSortFunc(m_listId,
                                [](FrameId a, FrameId b) { return TextFollows(a, b, GM_SK_ENTRY_MSG_GET_NAME); });
        // Hides the list, as m_isExpanded starts out false. A group without a header has nothing
        // to click on and opens by message alone.
        ShowExpansion();
        UpdateHeader();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HEADER) return OnHeaderNotify(notify);
        // The list wraps what an entry says: the notification of the entry itself is in the
        // parameter.
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM)
            OnEntryNotify(*notify.param.As<const FrameMsgNotify>());
        else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT)
            FrameNotify(m_frameId, GM_SK_GROUP_NOTIFY_DESELECT);
        else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT)
            ReportSelection();
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        if (m_headerId) room.Inset(ENTRY_INDENT, FRAME_MARGIN_LEFT);
        room.Rest(CHILD_ENTRIES);
    }

    bool OnMessage(u32 msgId, FrameParam, void* out) override {
        if (msgId != GM_SK_GROUP_MSG_COLLECT) return false;  // all groups add to one answer
        Collect(static_cast<TArray<GmSkListEntry>*>(out));
        return true;
    }

private:
    // Clears the inner list when the group loses the selection, so that no entry stays selected in
    // a group that isn't.
    void Deselect() const { CtlFrameListClearSelection(m_listId); }
    void Select(u32 skillId) const {
        // Copy 0 exists whenever there is any copy, because Remove takes the last one first.
        if (CountCopies(skillId)) CtlFrameListSelect(m_listId, GetEntryCode(skillId, 0));
    }
    u32 IsEmpty() const { return !m_entryCount; }
    u32 GetSortCode() const { return m_sortCode; }
    TArray<char16_t> GetTitle() const {
        // Asks the header, which holds the decoded text, while m_title is coded and no use for
        // sorting. Without a header the title is empty.
        return m_headerId ? UiGet<TArray<char16_t>>(m_headerId, UI_GROUP_HEADER_MSG_GET_NAME) : TArray<char16_t>{};
    }
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        GmSkListTellItems(m_listId, GM_SK_ENTRY_MSG_SET_AGENT, agentId);
    }
    void SetExpanded(bool isExpanded) {
        // m_isExpanded has its new value before ShowExpansion runs, so OnHeaderNotify doesn't take
        // the header's reply for a click.
        if (std::exchange(m_isExpanded, isExpanded) != isExpanded) ShowExpansion();
    }

    u32 CountCopies(u32 skillId) const {
        u32 count = 0;
        // Tries copy 0, 1, 2 and so on until a code is free. A gap would end the count too early.
        while (CtlFrameListGetItemFrameId(m_listId, GetEntryCode(skillId, count)))
            ++count;
        return count;
    }
    void Add(const GmSkListEntry& entry) {
        const FrameId itemId =
            CtlFrameListAddItem(m_listId, FrameTestStyles(m_frameId, GM_CTL_SKILL_LIST_STYLE_NO_CARD),
                                GetEntryCode(entry.skillId, CountCopies(entry.skillId)), GmCtlSkListEntryProc, &entry);
        FrameSendMsg(itemId, GM_SK_ENTRY_MSG_SET_AGENT, m_agentId);
        // The entry asserts that this is a real view mode, so the group must have been given one
        // by now.
        FrameSendMsg(itemId, GM_SK_ENTRY_MSG_SET_VIEW_MODE, m_viewMode);
        ++m_entryCount;
        UpdateHeader();
    }
    void Remove(u32 skillId) {
        const u32 skillCopyCount = CountCopies(skillId);
        ASSERT(skillCopyCount);
        // Count and header change before the item goes, so whatever the deletion sets off, such as
        // the selection of a neighbour, already finds the right count.
        --m_entryCount;
        UpdateHeader();
        // The highest copy goes, even if another one is selected, to keep the codes free of gaps.
        CtlFrameListDeleteItem(m_listId, GetEntryCode(skillId, skillCopyCount - 1));
    }
    void Collect(TArray<GmSkListEntry>* skillEntries) const {
        UiForEachChild(m_listId, [=](FrameId itemId) {
            skillEntries->Add(UiGet<GmSkListEntry>(itemId, GM_SK_ENTRY_MSG_GET_ENTRY));
        });
    }

    GmSkListEntry GetSelection() const { return GmSkListAskSelected(m_listId, GM_SK_ENTRY_MSG_GET_ENTRY); }
    void SelectAny() const {
        // Runs when the group itself gets selected. An entry that is selected already stays so;
        // otherwise the first in sorted order is taken, and an empty group selects nothing.
        if (GetSelection().skillId || !m_entryCount) return;
        u32 code;
        CtlFrameListGetRelatedItem(m_listId, CTL_FRAME_LIST_FIRST, 0, nullptr, &code);
        CtlFrameListSelect(m_listId, code);
    }
    void ReportSelection() const {
        const FrameId frameId = m_frameId;
        // First the group makes itself the selected item of the outer list, then it says which
        // entry was chosen. The id is kept in a local because the first notification can destroy
        // this frame, and the check must come before m_listId is used.
        FrameNotify(frameId, CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
        if (!FrameIsValid(frameId)) return;
        const GmSkListEntry selection = GetSelection();
        FrameNotify(frameId, GM_SK_GROUP_NOTIFY_SELECT, &selection);
    }

    void SetViewMode(u32 viewMode) {
        m_viewMode = viewMode;
        GmSkListTellItems(m_listId, GM_SK_ENTRY_MSG_SET_VIEW_MODE, viewMode);
        const bool isGrid = viewMode != SKILL_LIST_VIEW_ROWS;
        // A null function gives rows back to the list's own arrangement. Both functions have to
        // change together, or the measured size wouldn't fit the places.
        CtlFrameListSetArrangeFunc(m_listId, isGrid ? ArrangeGrid : nullptr);
        CtlFrameListSetMeasureFunc(m_listId, isGrid ? MeasureGrid : nullptr);
    }
    void ShowExpansion() const {
        if (m_headerId) FrameSendMsg(m_headerId, UI_GROUP_HEADER_MSG_OPEN, m_isExpanded);
        FrameShow(m_listId, m_isExpanded);
        FrameInvalidateLayout(m_frameId);
        // Opening or closing changes the height of the group, so the parent has to measure it anew
        // as well.
        FrameInvalidateSize(m_frameId);
    }
    void UpdateHeader() const {
        if (!m_headerId) return;
        FrameSendMsg(
            m_headerId, UI_GROUP_HEADER_MSG_SET_NAME,
            TextEncodeIdArgs(TEXT_TITLE_WITH_COUNT, {{TEXT_CODED1, m_title.c_str()}, {TEXT_NUM1, m_entryCount}}));
    }

    void OnHeaderNotify(const FrameMsgNotify& notify) const {
        // A click just asks for the change. The group opens or closes when SET_EXPANDED comes
        // back, and a header that reports the state the group already has is ignored.
        if (notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN && bool(notify.param) != m_isExpanded)
            FrameNotify(m_frameId, GM_SK_GROUP_NOTIFY_TOGGLE);
        else if (notify.notifyId == UI_GROUP_HEADER_NOTIFY_NAME && !notify.param)
            FrameNotify(m_frameId, GM_SK_GROUP_NOTIFY_TITLE);
    }
    void OnEntryNotify(const FrameMsgNotify& notify) const {
        // The data pointer is passed on as it is, so an answer written by the owner lands in the
        // variable of GmSkEntryBeginDrag.
        if (notify.notifyId == GM_SK_ENTRY_NOTIFY_DRAG_SIZE)
            FrameNotify(m_frameId, GM_SK_GROUP_NOTIFY_DRAG_SIZE, notify.param, notify.data);
        else if (notify.notifyId == GM_SK_ENTRY_NOTIFY_MAY_DRAG)
            FrameNotify(m_frameId, GM_SK_GROUP_NOTIFY_MAY_DRAG, notify.param, notify.data);
        else if (notify.notifyId == GM_SK_ENTRY_NOTIFY_NAME)
            CtlFrameListResortItem(m_listId, static_cast<u32>(notify.childCode));
        else if (notify.notifyId == UI_ROW_NOTIFY_ACTIVATE)
            FrameNotify(m_frameId, GM_SK_GROUP_NOTIFY_ACTIVATE);
    }

    FrameId m_headerId = 0;  // none without a title
    FrameId m_listId = 0;
    u32 m_agentId = 0;
    std::u16string m_title;  // coded
    // Counts every copy. Add and Remove alone keep it in step with the list.
    u32 m_entryCount = 0;
    u32 m_sortCode = 0;
    u32 m_viewMode = SKILL_LIST_VIEW_MODES;
    bool m_isExpanded = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CTL_FRAME_LIST_ITEM_MSG_DESELECTED, &CSkListGroup::Deselect>(),
                                             UiOn<CTL_FRAME_LIST_ITEM_MSG_SELECTED, &CSkListGroup::SelectAny>(),
                                             UiOn<GM_SK_GROUP_MSG_ADD, &CSkListGroup::Add>(),
                                             UiOn<GM_SK_GROUP_MSG_REMOVE, &CSkListGroup::Remove>(),
                                             UiOn<GM_SK_GROUP_MSG_IS_EMPTY, &CSkListGroup::IsEmpty>(),
                                             UiOn<GM_SK_GROUP_MSG_GET_TITLE, &CSkListGroup::GetTitle>(),
                                             UiOn<GM_SK_GROUP_MSG_GET_SELECTION, &CSkListGroup::GetSelection>(),
                                             UiOn<GM_SK_GROUP_MSG_COUNT_COPIES, &CSkListGroup::CountCopies>(),
                                             UiOn<GM_SK_GROUP_MSG_GET_SORT_CODE, &CSkListGroup::GetSortCode>(),
                                             UiOn<GM_SK_GROUP_MSG_SELECT, &CSkListGroup::Select>(),
                                             UiOn<GM_SK_GROUP_MSG_SET_AGENT, &CSkListGroup::SetAgent>(),
                                             UiOn<GM_SK_GROUP_MSG_SET_VIEW_MODE, &CSkListGroup::SetViewMode>(),
                                             UiOn<GM_SK_GROUP_MSG_SET_EXPANDED, &CSkListGroup::SetExpanded>()};
};

}  // namespace

u32 GmCtlSkListGroupProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkListGroup>(hdr, msg, out);
}

bool GmCtlSkListGroupFollows(FrameId groupA, FrameId groupB) {
    const u32 codeA = UiGet(groupA, GM_SK_GROUP_MSG_GET_SORT_CODE);
    const u32 codeB = UiGet(groupB, GM_SK_GROUP_MSG_GET_SORT_CODE);
    // Titles are compared just for equal sort codes. Code 3 follows code 2 whatever their titles
    // are.
    return codeA != codeB ? codeA > codeB : TextFollows(groupA, groupB, GM_SK_GROUP_MSG_GET_TITLE);
}
