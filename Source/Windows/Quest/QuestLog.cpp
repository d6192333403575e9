/*
 * Keeps the list of quests and objectives, the page about the selected entry and the button to
 * abandon a quest in step with each other. Messages from the game reach the list through TellList,
 * then Show swaps the page and updates the button. Notices from the list also end in Show, and a
 * choice made by the player changes the active quest as well. Abandoning passes through a question
 * box; the entry leaves the list later, when the game reports the removal.
 */
#include "Windows/Quest/QuestLog.h"

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Quest/QuestInternal.h"

namespace {

enum EText : u32 {
    TEXT_CONFIRM = 23,
    TEXT_KEEP = 24,
    TEXT_ABANDON = 1117,
    TEXT_ABANDON_QUESTION = 1118,
    TEXT_OUTPOSTS_ONLY = 1119,
    TEXT_LIST_CAPTION = 1120,
    TEXT_DETAIL_CAPTION = 1128,
    TEXT_CANNOT_ABANDON = 73947,
};

constexpr f32 LIST_SHARE = 0.4f;  // of the height, at most
constexpr f32 LIST_MIN_HEIGHT = 80, BUTTON_MIN_WIDTH = 100;
constexpr f32 SIDE_GAP = 2, GAP = 4, CAPTION_GAP = 5, COLUMN_GAP = 8;

// The objectives win over an active quest whose marker isn't placed. With a placed marker the
// quest wins, and with neither objectives nor an active quest the tag is a default one.
QuestTag GetFirstSelection() {
    u32 quest;
    MarkerPoint marker;
    const bool hasActive = CharCliQuestGetActive(&quest, &marker, nullptr);
    if (QuestHasObjectives() && !(hasActive && marker.IsPlaced())) return QUEST_TAG_MISSION;
    return hasActive ? QuestTag{QUEST_TYPE_CHALLENGE, quest} : QuestTag{};
}

void Follow(const QuestTag& tag) {
    if (!tag.IsQuest()) return CharCliQuestClearActive();
    u32 active;
    // active is filled in only if there is an active quest, so the result of the call is tested
    // first. A quest that is active already isn't set again.
    if (!CharCliQuestGetActive(&active, nullptr, nullptr) || active != tag.challengeCode)
        CharCliQuestSetActive(tag.challengeCode);
}

bool IsEmpty() {
    u32 index = 0;
    return CharCliQuestEnum(&index) == QUEST_NONE && !QuestHasObjectives();
}

class CNoQuestPage : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_WHO_HAS_WORK = 62290;
        AddText(0, TEXT_WHO_HAS_WORK, {.color = UI_COLOR_DISABLED});
    }
    void Arrange(CUiRoom& room) override { room.Top(0); }
};

class CQuestLog : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        CreateChildren();
        u32 index = 0;
        for (i32 quest; (quest = CharCliQuestEnum(&index)) != QUEST_NONE;)
            TellList(QUEST_LIST_MSG_ADD, {QUEST_TYPE_CHALLENGE, static_cast<u32>(quest)});
        if (QuestHasObjectives()) TellList(QUEST_LIST_MSG_ADD, QUEST_TAG_MISSION);
        Select(GetFirstSelection());
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](i32 childCode, u32 notifyId) {
            return notify.childCode == childCode && notify.notifyId == notifyId;
        };
        if (is(QUEST_LOG_ABANDON, CTL_BTN_NOTIFY_CLICK)) AskAbandon();
        // Button 5 carries the confirm text given in AskAbandon. The list is left alone here; the
        // entry goes in OnRemoved.
        if (is(QUEST_LOG_CONFIRM, DLG_MSG_NOTIFY_BTN_5)) CharCliQuestAbandon(m_asked.challengeCode);
        if (is(QUEST_LOG_LIST, QUEST_LIST_NOTIFY_DESELECT)) Show({});
        if (is(QUEST_LOG_LIST, QUEST_LIST_NOTIFY_SELECT)) {
            const QuestTag& tag = *notify.param.As<const QuestTag>();
            Show(tag);
            if (!m_isTelling) Follow(tag);
        }
    }

    // What the list selects then isn't the player's choice.
    void TellList(u32 msgId, const QuestTag& tag) {
        // Covers the notices that arrive before Send returns: they reach Show but not Follow, so
        // filling the list doesn't change the active quest. Show and what it calls must not use
        // TellList, or the inner call would clear the flag too early.
        m_isTelling = true;
        Send(QUEST_LOG_LIST, msgId, &tag);
        m_isTelling = false;
    }
    QuestTag GetSelection() const { return UiGet<QuestTag>(Child(QUEST_LOG_LIST), QUEST_LIST_MSG_GET_SELECTION); }

    void CreateCaption(i32 childCode, u32 stringId, bool isAtBottom) const {
        const u32 styles =
            CTLTEXT_STYLE_SINGLE_LINE | FRAME_STYLE_PARENT_LAYOUT | (isAtBottom ? CTLTEXT_STYLE_BOTTOM : 0);
        const FrameId captionId = FrameCreate(m_frameId, styles, childCode, CtlTextProc, TextEncodeId(stringId));
        FrameSetTextStyle(captionId, TEXT_STYLE_HEADER_2);
        CtlTextSetColor(captionId, &UI_COLOR_SELECTED);
    }

    void CreateChildren() const {
        const bool isMobile = FeatureIsEnabled(FEATURE_MOBILE_HUD);
        const FrameId buttonId = FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_PARENT_LAYOUT,
                                             QUEST_LOG_ABANDON, UiCtlBtnProc, TextEncodeId(TEXT_ABANDON));
        FrameSetClassFlags(buttonId, UiCtlBtnProc, UI_BTN_SMALL, 0);
        CreateCaption(QUEST_LOG_LIST_CAPTION, TEXT_LIST_CAPTION, !isMobile);
        CreateCaption(QUEST_LOG_DETAIL_CAPTION, TEXT_DETAIL_CAPTION, true);

        constexpr u32 PANE_STYLES = CTL_VIEW_STYLE_SCROLL_ON_RIGHT | FRAME_STYLE_PARENT_LAYOUT;
        const CtlViewChildCreate list{0, QuestListProc, {}};
        FrameSubclass(FrameCreate(m_frameId, PANE_STYLES, QUEST_LOG_LIST, UiCtlViewProc, &list), UiCtlPanelProc);
        const FrameId detailId = FrameCreate(m_frameId, PANE_STYLES, QUEST_LOG_DETAIL, UiCtlViewProc);
        if (isMobile) FrameSubclass(detailId, UiCtlPanelProc);
    }

    // ---- What the game tells ----

    static QuestTag GetTag(u32 quest) { return {QUEST_TYPE_CHALLENGE, quest}; }

    void OnUpdated(const UiMsgQuest& changed) {
        // ADD goes out without a check whether the quest is listed already, and before the
        // selection, so that the entry exists by then.
        TellList(QUEST_LIST_MSG_ADD, GetTag(changed.quest));
        Select(GetTag(changed.quest));
    }
    void OnActive(const UiMsgQuest& active) { Select(GetTag(active.quest)); }
    void OnRemoved(const u32& quest) {
        TellList(QUEST_LIST_MSG_REMOVE, GetTag(quest));
        // The list decides what is selected after a removal, so the page is chosen by its answer.
        Show(GetSelection());
        if (m_asked == GetTag(quest)) UiDestroyChild(m_frameId, QUEST_LOG_CONFIRM);
    }
    void OnObjective() {
        TellList(QUEST_LIST_MSG_ADD, QUEST_TAG_MISSION);
        // A new objective doesn't take the player away from an entry that is being read.
        if (GetSelection().questType == QUEST_TYPE_NONE) Select(QUEST_TAG_MISSION);
    }

    // ---- The selection ----

    void Select(const QuestTag& tag) {
        TellList(QUEST_LIST_MSG_SELECT, tag);
        Show(tag);
    }

    void Show(const QuestTag& tag) const {
        // With entries but none selected, an empty frame stands there; the text of CNoQuestPage is
        // for a log without entries.
        const FrameMsgProc nothing = IsEmpty() ? UiCtlProc<CNoQuestPage> : FrameDefProc;
        const FrameMsgProc pages[] = {QuestPageProc, QuestMissionPageProc, nothing};  // by EQuestType
        const FrameId detailId = Child(QUEST_LOG_DETAIL);
        // A quest page that shows this tag already stays, with what it has loaded. Other pages are
        // made anew, which also swaps the two kinds of empty page.
        if (!tag.IsQuest() || UiGet<QuestTag>(detailId, QUEST_PAGE_MSG_GET_TAG) != tag)
            CtlViewSetPage(detailId, 0, pages[tag.questType], &tag);
        UpdateAbandonButton();
    }

    // ---- Abandoning ----

    void UpdateAbandonButton() const {
        const QuestTag tag = GetSelection();
        const u32 flags = QuestGetFlags(tag);
        // A quest with QUEST_AREA gets no button. One with QUEST_KEPT has it disabled everywhere,
        // the others have it disabled outside an outpost. There, a kept quest explains itself with
        // TEXT_CANNOT_ABANDON and another one with TEXT_OUTPOSTS_ONLY.
        const bool isShown = tag.IsQuest() && !(flags & QUEST_AREA);
        const bool isKept = flags & QUEST_KEPT;
        const bool isRefused = isKept || MissionCliGetMap() != MISSION_MAP_OUTPOST;

        const FrameId buttonId = Child(QUEST_LOG_ABANDON);
        FrameShow(buttonId, isShown);
        FrameEnable(buttonId, isShown && !isRefused);
        FrameInvalidateLayout(m_frameId);
        // An enabled or hidden button must not keep the tip of an earlier selection.
        if (!isShown || !isRefused) return FrameClearTip(buttonId);
        UiTipSetText(buttonId, TextEncodeId(isKept ? TEXT_CANNOT_ABANDON : TEXT_OUTPOSTS_ONLY));
        FrameSetTipPlacement(buttonId, FRAME_TIP_RIGHT, FRAME_TIP_LEFT, {});
    }

    void AskAbandon() {
        ASSERT(MISSION_MAP_OUTPOST == MissionCliGetMap());
        // An open box may be about another quest, so it goes before m_asked changes.
        UiDestroyChild(m_frameId, QUEST_LOG_CONFIRM);
        m_asked = GetSelection();
        const FrameId boxId = FrameCreate(m_frameId, DLG_MSG_STYLE_IMAGE_0 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2,
                                          QUEST_LOG_CONFIRM, UiCtlDlgMsgProc, TextEncodeId(TEXT_ABANDON_QUESTION));
        FrameSubclass(boxId, UiCtlDlgProc);
        DlgMsgSetBtnText(boxId, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_CONFIRM));
        DlgMsgSetBtnText(boxId, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_KEEP));
    }

    // ---- Layout: the list, and the detail below it or beside it ----

    void OnFrameMeasure(const FrameMsgMeasure&) override {}  // the window has a size of its own
    void Arrange(CUiRoom& room) override {
        FeatureIsEnabled(FEATURE_MOBILE_HUD) ? PlaceListBeside(room) : PlaceListAbove(room);
        // A copy, so that button and caption share one line without using up room. A button 24
        // high and a caption 18 high then move room down by 24 + 5 = 29.
        CUiRoom row = room;
        const f32 button = row.TopRight(QUEST_LOG_ABANDON, {.minWidth = BUTTON_MIN_WIDTH}).Height();
        const f32 caption = row.TopLeft(QUEST_LOG_DETAIL_CAPTION).Height();
        room.Gap(std::max(button, caption) + CAPTION_GAP);
        room.Rest(QUEST_LOG_DETAIL);
    }
    void PlaceListAbove(CUiRoom& room) const {
        room.Top(QUEST_LOG_LIST_CAPTION);
        room.Inset(SIDE_GAP, UI_EDGES_H);
        room.Gap(GAP);
        CUiRoom upper = room;
        // Cuts 60% off the bottom: of a height of 500, 300 go and the list may use the upper 200.
        upper.Inset((1 - LIST_SHARE) * room.GetRect().Height(), FRAME_MARGIN_BOTTOM);
        upper.Top(QUEST_LOG_LIST, {.minHeight = LIST_MIN_HEIGHT});
        // The top of upper has moved by what the list took. With tops at 500 and 380 the list took
        // 120, so the gap is 124.
        room.Gap(room.GetRect().top - upper.GetRect().top + GAP);
    }
    void PlaceListBeside(CUiRoom& room) const {
        CUiRoom column = room;
        column.Inset(room.GetRect().Width() / 2, FRAME_MARGIN_RIGHT);
        // Makes list and detail start level. With a button 24 high and lower captions, the list
        // starts 24 + 5 + 4 = 33 down, and Arrange puts the detail at 4 + 24 + 5 = 33.
        const f32 captionHeight = FrameGetIdealSize(Child(QUEST_LOG_ABANDON)).height + CAPTION_GAP;
        column.Top(QUEST_LOG_LIST_CAPTION, {.minHeight = captionHeight});
        column.Inset(SIDE_GAP, UI_EDGES_H);
        column.Gap(GAP);
        column.Rest(QUEST_LOG_LIST);
        // The right edge is used as a distance from the left one, so the room has to start at 0. A
        // width of 600 gives 300 - 2 + 8 = 306.
        room.Inset(column.GetRect().right + COLUMN_GAP, FRAME_MARGIN_LEFT);
        room.Inset(3 * SIDE_GAP, FRAME_MARGIN_RIGHT);
        room.Gap(GAP);
    }

    bool m_isTelling = false;
    QuestTag m_asked;  // what the question is about, whatever is selected meanwhile

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_QUEST_UPDATED, &CQuestLog::OnUpdated>(), UiOn<UI_MSG_QUEST_ACTIVE_SET, &CQuestLog::OnActive>(),
        UiOn<UI_MSG_QUEST_REMOVED, &CQuestLog::OnRemoved>(), UiOn<UI_MSG_OBJECTIVE_ADDED, &CQuestLog::OnObjective>()};
};

}  // namespace

u32 QuestLogProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestLog>(hdr, msg, out);
}
