/*
 * Shows skills in groups that open and close, with menus for order and view and, unless the style
 * forbids it, a card of the selected skill. The entries live in the group frames; the list keeps
 * the settings that decide where a skill goes, and finds its group by working out the code anew.
 * When such a setting changes the grouping, the entries are collected and added again. Sorting,
 * viewing and toggling a group write a stored setting first, and the list follows when a message
 * tells of the change. The functions at the end wrap its messages.
 */
#include "Windows/Skill/GmCtlSkList.h"

#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstSealedDeck.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkCard.h"
#include "Windows/Skill/GmCtlSkListContext.h"
#include "Windows/Skill/GmCtlSkListInternal.h"

namespace {

constexpr i32 LINE_STEP = 64;
constexpr f32 CARD_HEIGHT = 145, CARD_GAP = 3, MIN_LIST_HEIGHT = 60;

class CSkList : public CUiCtl {
    enum EChild : i32 { CHILD_GROUPS, CHILD_SEALED_MENU, CHILD_SORT_MENU, CHILD_VIEW_MENU, CHILD_CARD, CHILD_CAPTION };

public:
    void OnFrameCreate(FrameParam) override {
        const CtlViewChildCreate page{CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR, CtlFrameListSelectProc, {}};
        const FrameId viewId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_GROUPS, UiCtlViewProc, &page);
        FrameSubclass(viewId, UiCtlPanelProc);
        CtlViewSetLineStep(viewId, LINE_STEP);
        m_groupsId = CtlViewGetPage(viewId);
        CtlFrameListSetSortFunc(m_groupsId, GmCtlSkListGroupFollows);

        const auto createMenu = [this](i32 code) {
            return FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, code, GmCtlSkListMenuProc);
        };
        // Decided once, at creation. This menu is told its kind here; the other two get theirs
        // from FollowPrefs.
        if (ConstSealedDeckIsMap(MissionCliGetMapId()))
            FrameSendMsg(createMenu(CHILD_SEALED_MENU), GM_SK_MENU_MSG_SEALED_DECK);
        createMenu(CHILD_SORT_MENU);
        createMenu(CHILD_VIEW_MENU);
        if (!GetNoCardStyle()) m_cardId = FrameCreate(m_frameId, 0, CHILD_CARD, GmCtlSkCardProc);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE, CHILD_CAPTION,
                    UiCtlHeaderTextProc);

        // Last, as it sends to the menus made above. m_viewMode and m_sortMethod start one past
        // the valid range, so this first call finds both changed and passes both on.
        FollowPrefs();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        switch (notify.childCode) {
            case CHILD_GROUPS:
                // What a group says comes wrapped in a notification of the frame list; the
                // childCode of the inner one is the group's code.
                if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM)
                    OnGroupNotify(*notify.param.As<const FrameMsgNotify>());
                break;
            case CHILD_SEALED_MENU: {
                UiMsgSealedDeck deck = GmCtlSkListGetSealedDeck();
                deck.showsAll = notify.param.Value();
                return FrameBroadcastMsg(UI_MSG_SEALED_DECK_SETTINGS, &deck);
            }
            case CHILD_SORT_MENU:
                // Just the preference is written. The list itself changes in FollowPrefs, on
                // UI_MSG_PREF_VALUE_CHANGED.
                return PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, notify.param.Value());
            case CHILD_VIEW_MENU:
                return PrefSetValue(PREF_VALUE_SKILL_LIST_VIEW_MODE, notify.param.Value());
            case CHILD_CARD:
                return FrameNotify(m_frameId, notify.notifyId, notify.param, notify.data);
        }
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }
    void Arrange(CUiRoom& room) override {
        for (const i32 menu : {CHILD_VIEW_MENU, CHILD_SORT_MENU, CHILD_SEALED_MENU})
            room.TopRight(menu);
        // A copy, so that the caption takes nothing from the room in which the rest is laid out.
        CUiRoom caption = room;
        caption.Gap(4);
        caption.TopLeft(CHILD_CAPTION);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Gap(2);
        // The card needs 60 + 3 + 145 = 208 below the top row; with less it is hidden and the
        // groups get all the height.
        if (m_cardId) FrameShow(m_cardId, room.GetRect().Height() >= MIN_LIST_HEIGHT + CARD_GAP + CARD_HEIGHT);
        if (IsShown(CHILD_CARD)) {
            room.Bottom(CHILD_CARD, {.height = CARD_HEIGHT});
            room.Inset(CARD_GAP, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_GROUPS);
    }

private:
    // Add hands the result on as the style of a new group, so it has to stay the style bits and
    // not become a bool.
    u32 GetNoCardStyle() const { return FrameTestStyles(m_frameId, GM_CTL_SKILL_LIST_STYLE_NO_CARD); }

    // ---- Entries ----

    FrameId FindGroupOf(u32 skillId) const {
        // Right only while the groups stand as the current sort method and agent would make them;
        // 0 if there is no such group.
        return CtlFrameListGetItemFrameId(m_groupsId, GmSkListGetGrouping(m_sortMethod, skillId, m_agentId).groupCode);
    }
    void TellGroupOf(u32 skillId, u32 msgId, void* out = nullptr) const {
        // Skill 0 and a skill without a group are passed over, so Select(0) does nothing and out
        // keeps what the caller put there, as the 0 in CountCopies.
        if (const FrameId groupId = skillId ? FindGroupOf(skillId) : 0) FrameSendMsg(groupId, msgId, skillId, out);
    }
    GmSkListEntry GetSelection() const { return GmSkListAskSelected(m_groupsId, GM_SK_GROUP_MSG_GET_SELECTION); }
    void Select(u32 skillId) const { TellGroupOf(skillId, GM_SK_GROUP_MSG_SELECT); }
    u32 CountCopies(u32 skillId) const {
        u32 copies = 0;
        TellGroupOf(skillId, GM_SK_GROUP_MSG_COUNT_COPIES, &copies);
        return copies;
    }
    u32 IsEmpty() const { return CtlFrameListIsEmpty(m_groupsId); }
    void Clear() const { CtlFrameListClear(m_groupsId); }

    void Add(const GmSkListEntry& entry) const {
        ASSERT(entry.skillId);
        // Taken before a group is made, since the list isn't empty after that. The first group
        // gets selected, but not until it holds its entry.
        const bool wasEmpty = CtlFrameListIsEmpty(m_groupsId);
        const GmSkGrouping grouping = GmSkListGetGrouping(m_sortMethod, entry.skillId, m_agentId);
        FrameId groupId = CtlFrameListGetItemFrameId(m_groupsId, grouping.groupCode);
        if (!groupId) {
            groupId =
                CtlFrameListAddItem(m_groupsId, GetNoCardStyle(), grouping.groupCode, GmCtlSkListGroupProc, &grouping);
            // Later these settings go out only when they change, so a new group has to be given
            // them here, ahead of its first entry.
            FrameSendMsg(groupId, GM_SK_GROUP_MSG_SET_AGENT, m_agentId);
            FrameSendMsg(groupId, GM_SK_GROUP_MSG_SET_VIEW_MODE, m_viewMode);
            UpdateExpansion(groupId);
        }
        FrameSendMsg(groupId, GM_SK_GROUP_MSG_ADD, &entry);
        if (wasEmpty) CtlFrameListSelect(m_groupsId, grouping.groupCode);
    }
    void Remove(u32 skillId) const {
        const FrameId groupFrameId = FindGroupOf(skillId);
        ASSERT(groupFrameId);
        FrameSendMsg(groupFrameId, GM_SK_GROUP_MSG_REMOVE, skillId);
        // The group may be gone after handling the removal, hence the test before it is asked. One
        // left empty is deleted, so that no bare heading stays.
        if (FrameIsValid(groupFrameId) && UiGet(groupFrameId, GM_SK_GROUP_MSG_IS_EMPTY))
            CtlFrameListDeleteItem(m_groupsId, static_cast<u32>(FrameGetChildCode(groupFrameId)));
    }
    void Rebuild() const {
        // Selection and entries are read before the clearing because they live in the groups.
        // Collecting asks the groups themselves and doesn't look them up by skill, since the codes
        // may already follow a new sort method or agent.
        const u32 selected = GetSelection().skillId;
        TArray<GmSkListEntry> entries;
        GmSkListTellItems(m_groupsId, GM_SK_GROUP_MSG_COLLECT, {}, &entries);
        CtlFrameListClear(m_groupsId);
        for (const GmSkListEntry& entry : entries)
            Add(entry);
        Select(selected);
    }
    void OnProfessions(const UiMsgProfessions& change) const {
        // Grouping by profession is the one treated as depending on this change; under other sort
        // methods the groups stay as they are.
        if (change.agentId == m_agentId && m_sortMethod == SKILL_LIST_SORT_PROFESSION) Rebuild();
    }

    // ---- Settings ----

    void FollowPrefs() {
        // Runs whichever preference changed, so each value is compared with the one in use. The
        // groups can take a new view mode as they are, but a new sort method makes other groups
        // and needs Rebuild, with m_sortMethod already set because Add reads it.
        const u32 viewMode = PrefGetValue(PREF_VALUE_SKILL_LIST_VIEW_MODE);
        ASSERT(viewMode < SKILL_LIST_VIEW_MODES);
        if (std::exchange(m_viewMode, viewMode) != viewMode) {
            Send(CHILD_VIEW_MENU, GM_SK_MENU_MSG_VIEW_MODE, viewMode);
            GmSkListTellItems(m_groupsId, GM_SK_GROUP_MSG_SET_VIEW_MODE, viewMode);
        }
        const u32 sortMethod = PrefGetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD);
        ASSERT(sortMethod < SKILL_LIST_SORT_METHODS);
        if (std::exchange(m_sortMethod, sortMethod) != sortMethod) {
            Send(CHILD_SORT_MENU, GM_SK_MENU_MSG_SORT_METHOD, sortMethod);
            Rebuild();
        }
    }
    void SetAgent(u32 agentId) {
        // The agent is stored first, as Rebuild and UpdateExpansions read it. Where no rebuild is
        // needed the groups stay, but this agent may have others of them open.
        if (std::exchange(m_agentId, agentId) == agentId) return;
        if (m_cardId) FrameSendMsg(m_cardId, GM_CTL_SKILL_CARD_MSG_SET_AGENT, agentId);
        GmSkListTellItems(m_groupsId, GM_SK_GROUP_MSG_SET_AGENT, agentId);
        if (m_sortMethod == SKILL_LIST_SORT_PROFESSION) Rebuild();
        UpdateExpansions();
    }
    void SetPrefType(u32 prefType) {
        // The end value is allowed; the list starts with it.
        ASSERT(prefType <= GM_CTL_SKILL_LIST_PREF_TYPES);
        if (std::exchange(m_prefType, prefType) != prefType) UpdateExpansions();
    }
    void SetCaption(const char16_t* codedText) const { CtlTextSetCodedText(Child(CHILD_CAPTION), codedText); }
    void UpdateExpansion(FrameId groupId) const {
        const u32 groupCode = static_cast<u32>(FrameGetChildCode(groupId));
        // Open or closed is stored by agent, preference type, sort method and group code, so a
        // change in one of the first three means asking again.
        FrameSendMsg(groupId, GM_SK_GROUP_MSG_SET_EXPANDED,
                     SkillListPrefGet(m_agentId, m_prefType, m_sortMethod, groupCode));
    }
    void UpdateExpansions() const {
        UiForEachChild(m_groupsId, [this](FrameId groupId) { UpdateExpansion(groupId); });
    }
    void OnGroupChanged(const UiMsgSkillGroup& changed) const {
        // The message may be about another agent, type or order than this list shows; its group
        // codes would then mean other groups.
        if (changed.agentId != m_agentId || changed.prefType != m_prefType || changed.sortMethod != m_sortMethod)
            return;
        if (const FrameId groupId = CtlFrameListGetItemFrameId(m_groupsId, changed.groupCode))
            FrameSendMsg(groupId, GM_SK_GROUP_MSG_SET_EXPANDED, changed.isExpanded);
    }

    // ---- What the groups say ----

    void OnGroupNotify(const FrameMsgNotify& notify) const {
        const u32 groupCode = static_cast<u32>(notify.childCode);
        switch (notify.notifyId) {
            case GM_SK_GROUP_NOTIFY_DESELECT:
                // Takes the path of a selection with an empty entry, so that both card and parent
                // hear of it.
                return OnSelect({});
            case GM_SK_GROUP_NOTIFY_SELECT:
                return OnSelect(*notify.param.As<const GmSkListEntry>());
            case GM_SK_GROUP_NOTIFY_DRAG_SIZE:
                return FrameNotify(m_frameId, GM_CTL_SKILL_LIST_NOTIFY_DRAG_SIZE, notify.param, notify.data);
            case GM_SK_GROUP_NOTIFY_MAY_DRAG:
                return FrameNotify(m_frameId, GM_CTL_SKILL_LIST_NOTIFY_MAY_DRAG, notify.param, notify.data);
            case GM_SK_GROUP_NOTIFY_TOGGLE:
                // Changes the stored setting; the group itself opens or closes in OnGroupChanged.
                return SkillListPrefToggle(m_agentId, m_prefType, m_sortMethod, groupCode);
            case GM_SK_GROUP_NOTIFY_TITLE:
                // The place of a group may depend on its title, so a new one calls for sorting it
                // again.
                return CtlFrameListResortItem(m_groupsId, groupCode);
            case GM_SK_GROUP_NOTIFY_ACTIVATE:
                return FrameNotify(m_frameId, GM_CTL_SKILL_LIST_NOTIFY_ACTIVATE);
        }
    }
    void OnSelect(const GmSkListEntry& selection) const {
        // The card is up to date before the parent hears of the selection. The entry may be a
        // temporary, as on a deselection, so a receiver that needs it later must copy it.
        if (m_cardId) {
            FrameSendMsg(m_cardId, GM_CTL_SKILL_CARD_MSG_SET_SKILL, selection.skillId);
            FrameSendMsg(m_cardId, GM_CTL_SKILL_CARD_MSG_SET_FLAGS, selection.flags);
        }
        FrameNotify(m_frameId, GM_CTL_SKILL_LIST_NOTIFY_SELECT, &selection);
    }

    FrameId m_groupsId = 0;
    FrameId m_cardId = 0;
    u32 m_agentId = 0;
    u32 m_prefType = GM_CTL_SKILL_LIST_PREF_TYPES;
    u32 m_sortMethod = SKILL_LIST_SORT_METHODS;
    u32 m_viewMode = SKILL_LIST_VIEW_MODES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_CTL_SKILL_LIST_MSG_CLEAR, &CSkList::Clear>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_ADD, &CSkList::Add>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_REMOVE, &CSkList::Remove>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_IS_EMPTY, &CSkList::IsEmpty>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_GET_SELECTION, &CSkList::GetSelection>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_COUNT_COPIES, &CSkList::CountCopies>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_SELECT, &CSkList::Select>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_SET_AGENT, &CSkList::SetAgent>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_SET_PREF_TYPE, &CSkList::SetPrefType>(),
                                             UiOn<GM_CTL_SKILL_LIST_MSG_SET_CAPTION, &CSkList::SetCaption>(),
                                             UiOn<UI_MSG_ATTRIB_RESET, &CSkList::OnProfessions>(),
                                             UiOn<UI_MSG_PREF_VALUE_CHANGED, &CSkList::FollowPrefs>(),
                                             UiOn<UI_MSG_SKILL_GROUP_CHANGED, &CSkList::OnGroupChanged>()};
};

}  // namespace

u32 GmCtlSkListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkList>(hdr, msg, out);
}

void GmCtlSkListSetUp(FrameId listId, u32 agentId, u32 prefType, const char16_t* codedCaption) {
    // On a filled list a new agent or type makes the groups look up their stored state again, and
    // the agent can rebuild them, so this costs least before the first Add.
    FrameSendMsg(listId, GM_CTL_SKILL_LIST_MSG_SET_AGENT, agentId);
    FrameSendMsg(listId, GM_CTL_SKILL_LIST_MSG_SET_PREF_TYPE, prefType);
    FrameSendMsg(listId, GM_CTL_SKILL_LIST_MSG_SET_CAPTION, codedCaption);
}

void GmCtlSkListAdd(FrameId listId, const GmSkListEntry& entry) {
    // The entry needs a skill id other than 0, which CSkList::Add asserts.
    FrameSendMsg(listId, GM_CTL_SKILL_LIST_MSG_ADD, &entry);
}

GmSkListEntry GmCtlSkListGetSelection(FrameId listId) {
    return UiGet<GmSkListEntry>(listId, GM_CTL_SKILL_LIST_MSG_GET_SELECTION);
}

u32 GmCtlSkListCountCopies(FrameId listId, u32 skillId) {
    return UiGet(listId, GM_CTL_SKILL_LIST_MSG_COUNT_COPIES, skillId);
}

bool GmCtlSkListIsEmpty(FrameId listId) {
    return UiGet(listId, GM_CTL_SKILL_LIST_MSG_IS_EMPTY);
}

UiMsgSealedDeck GmCtlSkListGetSealedDeck() {
    UiMsgSealedDeck deck{PrefGetValue(PREF_VALUE_SEALED_SEED), PrefGetValue(PREF_VALUE_SEALED_COUNT)};
    // Walks flags and preferences side by side, so the preferences from PREF_FLAG_SEALED_C0 on
    // must stay consecutive and in the order of deck.flags. showsAll isn't read here; the sealed
    // menu's notification supplies it.
    for (u32 pref = PREF_FLAG_SEALED_C0; u32 & flag : deck.flags)
        flag = PrefGetFlag(pref++);
    return deck;
}
