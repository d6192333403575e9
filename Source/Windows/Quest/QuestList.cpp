#include <map>

#include "Base/Str.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Mission/MsCli.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Windows/Quest/QuestInternal.h"

// The list of the quest log: a selecting list of groups, each with a selecting list of entries.

namespace {

enum EText : u32 {
    TEXT_DECORATED_NAME = 1121,
    TEXT_MISSION_ENTRY = 1122,
    TEXT_GROUP_AREA = 1123,
    TEXT_GROUP_SECOND = 1124,
    TEXT_GROUP_PLAIN = 1125,
    TEXT_GROUP_CATEGORY = 71288,
};

// ---- What entries and groups have in common ----

constexpr u32 ITEM_MSG_GET_ORDER = CTL_FRAME_LIST_ITEM_MSG_SELECTED + 1;  // out Order
constexpr u32 ITEM_MSG_GET_TAG = ITEM_MSG_GET_ORDER + 1;                  // out QuestTag; of a group: the selected one
constexpr u32 ITEM_NOTIFY_RESORT = UI_ROW_NOTIFY_EX;
constexpr u32 ENTRY_NOTIFY_AGAIN = ITEM_NOTIFY_RESORT + 1;  // clicked though it is selected: the log may have done that

struct Order {
    u32 rank = 0;
    TArray<char16_t> name = {};  // decoded

    std::pair<u32, std::u16string_view> Key() const { return {rank, {name.Data(), name.Count()}}; }
};

bool ComesBehind(FrameId firstId, FrameId secondId) {
    Order first, second;
    FrameSendMsg(firstId, ITEM_MSG_GET_ORDER, {}, &first);
    FrameSendMsg(secondId, ITEM_MSG_GET_ORDER, {}, &second);
    return first.Key() > second.Key();
}

FrameId CreateList(FrameId parentId, u32 styles, i32 childCode) {
    const FrameId listId = FrameCreate(parentId, styles | UI_STYLE_IN_LAYOUT, childCode, CtlFrameListSelectProc);
    CtlFrameListSetSortFunc(listId, ComesBehind);
    return listId;
}

QuestTag GetItemTag(FrameId listId, u32 code) {
    return UiGet<QuestTag>(CtlFrameListGetItemFrameId(listId, code), ITEM_MSG_GET_TAG);
}

QuestTag GetSelectedTag(FrameId listId) {
    u32 code;
    return CtlFrameListGetSelection(listId, &code) ? GetItemTag(listId, code) : QuestTag{};
}

// Sorts an item anew when it asks for that. Answers what else an item has told its list.
const FrameMsgNotify* TakeItemNotify(const FrameMsgNotify& notify) {
    if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return nullptr;
    const auto* const item = notify.param.As<const FrameMsgNotify>();
    if (item->notifyId != ITEM_NOTIFY_RESORT) return item;
    CtlFrameListResortItem(notify.frameId, static_cast<u32>(item->childCode));
    return nullptr;
}

// ---- An entry; the create parameter is its QuestTag ----

u32 GetEntryCode(const QuestTag& tag) {
    constexpr u32 ITEM_CODE_CHALLENGE_FIRST = 0x80000000, ITEM_CODE_CHALLENGE_TERM = 0xFFFFFFFF;
    if (!tag.IsQuest()) return 0;
    ASSERT(tag.challengeCode < ITEM_CODE_CHALLENGE_TERM - ITEM_CODE_CHALLENGE_FIRST);
    return ITEM_CODE_CHALLENGE_FIRST + tag.challengeCode;
}

class CQuestEntry : public CUiRow {
    void OnFrameCreate(FrameParam createParam) override {
        m_tag = *createParam.As<const QuestTag>();
        m_nameId = FrameCreate(m_frameId, CTL_TEXT_ML_STYLE_SINGLE_LINE, CHILD_NAME, CtlTextMlProc, {}, u"TxtName");
        FrameSetMouseFlags(m_nameId, 0, FRAME_ALL_FLAGS);
        FrameSetForm(m_frameId, u"GmQuestLog-Entry");
        ShowName();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_TEXT_ML_NOTIFY_DECODED && !notify.param) FrameNotify(m_frameId, ITEM_NOTIFY_RESORT);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse) && IsSelected()) return FrameNotify(m_frameId, ENTRY_NOTIFY_AGAIN);
        CUiRow::OnFrameMouseDown(mouse);
    }

    static constexpr i32 CHILD_NAME = 0;

    Order GetOrder() const {
        Order order{.rank = QuestGetFlags(m_tag) & QUEST_GUIDE ? 0u : 1u};
        CtlTextMlGetText(m_nameId, &order.name);
        return order;
    }
    QuestTag GetTag() const { return m_tag; }
    void OnQuest(const UiMsgQuest& changed) const {
        if (changed.quest == m_tag.challengeCode) ShowName();
    }
    void ShowName() const {
        const char16_t* name = TextEncodeId(TEXT_MISSION_ENTRY);
        if (m_tag.IsQuest()) {
            const CharQuestInfo info = QuestFindInfo(m_tag.challengeCode).value_or(CharQuestInfo{});
            name = QuestTextOrEmpty(info.name);
            if (info.flags & QUEST_DECORATED) name = TextEncodeIdArgs(TEXT_DECORATED_NAME, {{TEXT_CODED1, name}});
        }
        CtlTextMlSetCodedText(m_nameId, name);
    }

    void OnSelect() override { CtlTextMlSetThirdColor(m_nameId, IsSelected() ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT); }
    Rect4f GetHighlightRect(const FrameMsgDraw& draw) const override {
        constexpr f32 INDENT = 14;
        return {draw.frameRect.left + INDENT, draw.frameRect.bottom, draw.frameRect.right, draw.frameRect.top};
    }

    QuestTag m_tag;
    FrameId m_nameId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<ITEM_MSG_GET_ORDER, &CQuestEntry::GetOrder>(), UiOn<ITEM_MSG_GET_TAG, &CQuestEntry::GetTag>(),
        UiOn<UI_MSG_QUEST_UPDATED, &CQuestEntry::OnQuest>(), UiOn<UI_MSG_QUEST_MARKER_SET, &CQuestEntry::OnQuest>()};
};
constexpr FrameMsgProc QuestEntryProc = UiCtlProc<CQuestEntry>;

// ---- A group; the create parameter is its GroupInfo ----

struct GroupInfo {
    u32 key;  // its code in the list
    u32 sortCode;
    const char16_t* header;  // coded
};

GroupInfo GetGroup(const QuestTag& tag) {
    const auto header = [](u32 stringId, const char16_t* name) {
        return TextEncodeIdArgs(stringId, {{TEXT_CODED1, QuestTextOrEmpty(name)}});
    };
    const auto info = tag.IsQuest() ? QuestFindInfo(tag.challengeCode) : std::nullopt;
    if (!info || info->flags & QUEST_AREA)
        return {0, 0, header(TEXT_GROUP_AREA, QuestGetMapName(MissionCliGetMapId()))};
    if (info->flags & QUEST_GROUP_2) return {1, 1, TextEncodeId(TEXT_GROUP_SECOND)};
    const u32 key = StrHash(QuestTextOrEmpty(info->category));
    if (info->flags & QUEST_CATEGORY_HEADER) return {key, 2, header(TEXT_GROUP_CATEGORY, info->category)};
    return {key, 3, header(TEXT_GROUP_PLAIN, info->category)};
}

enum EGroupChild : i32 { GROUP_HEADER, GROUP_ENTRIES };
enum EGroupNotify : u32 {  // param: QuestTag
    GROUP_NOTIFY_ENTRY_DESELECTED = ITEM_NOTIFY_RESORT + 1,
    GROUP_NOTIFY_ENTRY_SELECTED,
};

std::map<std::u16string, bool> s_isCollapsed;  // by header, as long as the program runs

class CQuestEntryGroup : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const GroupInfo& info = *createParam.As<const GroupInfo>();
        m_name = info.header;
        m_sortCode = info.sortCode;
        m_entriesId = CreateList(m_frameId, 0, GROUP_ENTRIES);
        const bool isOpen = !s_isCollapsed[m_name];
        const UiCtlGroupHeaderCreate create{m_name.c_str()};
        m_headerId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, GROUP_HEADER, UiCtlGroupHeaderProc, &create);
        FrameSendMsg(m_headerId, UI_GROUP_HEADER_MSG_OPEN, isOpen);
        FrameShow(m_entriesId, isOpen);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == GROUP_ENTRIES) return OnEntriesNotify(notify);
        if (notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN) {
            s_isCollapsed[m_name] = !notify.param;
            FrameShow(m_entriesId, notify.param.Value());
            Rearrange();
        } else if (notify.notifyId == UI_GROUP_HEADER_NOTIFY_NAME && !notify.param && m_headerId) {
            FrameNotify(m_frameId, ITEM_NOTIFY_RESORT);
        }
    }

    void Arrange(CUiRoom& room) override {
        room.Top(GROUP_HEADER);
        room.Rest(GROUP_ENTRIES);
    }

    Order GetOrder() const {
        Order order{.rank = m_sortCode};
        Send(GROUP_HEADER, UI_GROUP_HEADER_MSG_GET_NAME, {}, &order.name);
        return order;
    }
    QuestTag GetTag() const { return GetSelectedTag(m_entriesId); }
    void ClearSelection() const { CtlFrameListClearSelection(m_entriesId); }
    void SelectAnEntry() const {
        u32 code;
        if (CtlFrameListGetSelection(m_entriesId, &code) || CtlFrameListIsEmpty(m_entriesId)) return;
        CtlFrameListGetRelatedItem(m_entriesId, CTL_FRAME_LIST_FIRST, 0, nullptr, &code);
        CtlFrameListSelect(m_entriesId, code);
    }

    void OnEntriesNotify(const FrameMsgNotify& notify) const {
        if (const FrameMsgNotify* const item = TakeItemNotify(notify); item && item->notifyId == ENTRY_NOTIFY_AGAIN) {
            const QuestTag tag = GetTag();
            return FrameNotify(m_frameId, GROUP_NOTIFY_ENTRY_SELECTED, &tag);
        }
        const bool isSelected = notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT;
        if (!isSelected && notify.notifyId != CTL_FRAME_LIST_NOTIFY_DESELECT) return;
        const FrameId groupId = m_frameId;
        const QuestTag tag = GetItemTag(m_entriesId, notify.param.Value());
        if (isSelected) FrameNotify(groupId, CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
        if (FrameIsValid(groupId))
            FrameNotify(groupId, isSelected ? GROUP_NOTIFY_ENTRY_SELECTED : GROUP_NOTIFY_ENTRY_DESELECTED, &tag);
    }

    std::u16string m_name;  // coded
    u32 m_sortCode = 0;
    FrameId m_headerId = 0, m_entriesId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<CTL_FRAME_LIST_ITEM_MSG_DESELECTED, &CQuestEntryGroup::ClearSelection>(),
        UiOn<CTL_FRAME_LIST_ITEM_MSG_SELECTED, &CQuestEntryGroup::SelectAnEntry>(),
        UiOn<ITEM_MSG_GET_ORDER, &CQuestEntryGroup::GetOrder>(), UiOn<ITEM_MSG_GET_TAG, &CQuestEntryGroup::GetTag>()};
};
constexpr FrameMsgProc QuestEntryGroupProc = UiCtlProc<CQuestEntryGroup>;

// ---- The list ----

class CQuestList : public CUiCtl {
    void OnFrameCreate(FrameParam) override { m_groupsId = CreateList(m_frameId, FRAME_STYLE_FILL, 0); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const FrameMsgNotify* const group = TakeItemNotify(notify);
        if (group && group->notifyId == GROUP_NOTIFY_ENTRY_DESELECTED)
            FrameNotify(m_frameId, QUEST_LIST_NOTIFY_DESELECT, group->param);
        else if (group && group->notifyId == GROUP_NOTIFY_ENTRY_SELECTED)
            FrameNotify(m_frameId, QUEST_LIST_NOTIFY_SELECT, group->param);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_groupsId, measure.maxSize);
    }

    FrameId FindEntries(const QuestTag& tag) const {  // the list that has it, or 0
        for (FrameId groupId = FrameGetRelative(m_groupsId, FRAME_REL_CHILD_FIRST); groupId;
             groupId = FrameGetRelative(m_groupsId, FRAME_REL_CHILD_NEXT, groupId)) {
            const FrameId entriesId = FrameGetChild(groupId, GROUP_ENTRIES);
            if (CtlFrameListGetItemFrameId(entriesId, GetEntryCode(tag))) return entriesId;
        }
        return 0;
    }

    void Add(const QuestTag& tag) const {
        const GroupInfo info = GetGroup(tag);
        FrameId groupId = CtlFrameListGetItemFrameId(m_groupsId, info.key);
        if (!groupId) groupId = CtlFrameListAddItem(m_groupsId, 0, info.key, QuestEntryGroupProc, &info);
        const FrameId entriesId = FrameGetChild(groupId, GROUP_ENTRIES);
        if (FindEntries(tag) == entriesId) return;
        Remove(tag);  // it may have changed its group
        CtlFrameListAddItem(entriesId, 0, GetEntryCode(tag), QuestEntryProc, &tag);
    }

    void Remove(const QuestTag& tag) const {
        const FrameId entriesId = FindEntries(tag);
        if (!entriesId) return;
        CtlFrameListDeleteItem(entriesId, GetEntryCode(tag));
        if (CtlFrameListIsEmpty(entriesId))
            CtlFrameListDeleteItem(m_groupsId, static_cast<u32>(FrameGetChildCode(FrameGetParent(entriesId))));
    }

    QuestTag GetSelection() const { return GetSelectedTag(m_groupsId); }
    void Select(const QuestTag& tag) const {
        if (tag.questType == QUEST_TYPE_NONE) return CtlFrameListClearSelection(m_groupsId);
        if (const FrameId entriesId = FindEntries(tag)) CtlFrameListSelect(entriesId, GetEntryCode(tag));
    }

    FrameId m_groupsId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<QUEST_LIST_MSG_ADD, &CQuestList::Add>(),
                                             UiOn<QUEST_LIST_MSG_REMOVE, &CQuestList::Remove>(),
                                             UiOn<QUEST_LIST_MSG_SELECT, &CQuestList::Select>(),
                                             UiOn<QUEST_LIST_MSG_GET_SELECTION, &CQuestList::GetSelection>()};
};

}  // namespace

u32 QuestListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestList>(hdr, msg, out);
}
