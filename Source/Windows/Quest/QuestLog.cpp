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
    if (!CharCliQuestGetActive(&active, nullptr, nullptr) || active != tag.challengeCode)
        CharCliQuestSetActive(tag.challengeCode);
}

class CQuestLog : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        const auto getTag = [=] { return QuestTag{QUEST_TYPE_CHALLENGE, UiMsgAs<u32>(msg)}; };
        switch (msgId) {
            case UI_MSG_QUEST_UPDATED:
                TellList(QUEST_LIST_MSG_ADD, getTag());
                [[fallthrough]];
            case UI_MSG_QUEST_ACTIVE_SET:
                Select(getTag());
                return true;
            case UI_MSG_QUEST_REMOVED:
                TellList(QUEST_LIST_MSG_REMOVE, getTag());
                if (m_asked == getTag()) UiDestroyChild(m_frameId, QUEST_LOG_CONFIRM);
                return true;
            case UI_MSG_OBJECTIVE_ADDED:
                TellList(QUEST_LIST_MSG_ADD, QUEST_TAG_MISSION);
                if (GetSelection().questType == QUEST_TYPE_NONE) Select(QUEST_TAG_MISSION);
                return true;
        }
        return false;
    }

    void OnFrameCreate(FrameParam) override {
        CreateChildren();
        u32 index = 0;
        for (i32 quest; (quest = CharCliQuestEnum(&index)) != QUEST_NONE;)
            TellList(QUEST_LIST_MSG_ADD, {QUEST_TYPE_CHALLENGE, static_cast<u32>(quest)});
        if (QuestHasObjectives()) TellList(QUEST_LIST_MSG_ADD, QUEST_TAG_MISSION);
        Select(GetFirstSelection());
        Subscribe({UI_MSG_QUEST_UPDATED, UI_MSG_QUEST_REMOVED, UI_MSG_QUEST_ACTIVE_SET, UI_MSG_OBJECTIVE_ADDED});
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](i32 childCode, u32 notifyId) {
            return notify.childCode == childCode && notify.notifyId == notifyId;
        };
        if (is(QUEST_LOG_ABANDON, CTL_BTN_NOTIFY_CLICK)) AskAbandon();
        if (is(QUEST_LOG_CONFIRM, DLG_MSG_NOTIFY_BTN_5)) CharCliQuestAbandon(m_asked.challengeCode);
        if (is(QUEST_LOG_LIST, QUEST_LIST_NOTIFY_DESELECT)) Show({});
        if (is(QUEST_LOG_LIST, QUEST_LIST_NOTIFY_SELECT)) {
            const QuestTag& tag = *notify.param.As<const QuestTag>();
            Show(tag);
            Follow(tag);
        }
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const Rect4f client{0, 0, layout.size.width, layout.size.height};
        PlaceDetail(FeatureIsEnabled(FEATURE_MOBILE_HUD) ? PlaceListBeside(client) : PlaceListAbove(client));
    }

private:
    void TellList(u32 msgId, const QuestTag& tag) const { FrameSendMsg(Child(QUEST_LOG_LIST), msgId, &tag); }
    QuestTag GetSelection() const { return QuestAskTag(Child(QUEST_LOG_LIST), QUEST_LIST_MSG_GET_SELECTION); }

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

    // ---- The selection ----

    void Select(const QuestTag& tag) const {
        TellList(QUEST_LIST_MSG_SELECT, tag);
        Show(tag);
    }

    void Show(const QuestTag& tag) const {
        constexpr FrameMsgProc PAGES[] = {QuestPageProc, QuestMissionPageProc, nullptr};  // by EQuestType
        const FrameId detailId = Child(QUEST_LOG_DETAIL);
        if (QuestAskTag(detailId, QUEST_PAGE_MSG_GET_TAG) != tag)
            CtlViewSetPage(detailId, 0, PAGES[tag.questType], &tag);
        UpdateAbandonButton();
    }

    // ---- Abandoning ----

    void UpdateAbandonButton() const {
        const QuestTag tag = GetSelection();
        const u32 flags = QuestGetFlags(tag);
        const bool isShown = tag.IsQuest() && !(flags & QUEST_AREA);
        const bool isKept = flags & QUEST_KEPT;
        const bool isRefused = isKept || MissionCliGetMap() != MISSION_MAP_OUTPOST;

        const FrameId buttonId = Child(QUEST_LOG_ABANDON);
        FrameShow(buttonId, isShown);
        FrameEnable(buttonId, isShown && !isRefused);
        FrameInvalidateLayout(m_frameId);
        if (!isShown || !isRefused) return FrameClearTip(buttonId);
        UiTipSetText(buttonId, TextEncodeId(isKept ? TEXT_CANNOT_ABANDON : TEXT_OUTPOSTS_ONLY));
        FrameSetTipPlacement(buttonId, FRAME_TIP_RIGHT, FRAME_TIP_LEFT, {});
    }

    void AskAbandon() {
        ASSERT(MISSION_MAP_OUTPOST == MissionCliGetMap());
        UiDestroyChild(m_frameId, QUEST_LOG_CONFIRM);
        m_asked = GetSelection();
        const FrameId boxId = FrameCreate(m_frameId, DLG_MSG_STYLE_IMAGE_0 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2,
                                          QUEST_LOG_CONFIRM, UiCtlDlgMsgProc, TextEncodeId(TEXT_ABANDON_QUESTION));
        FrameSubclass(boxId, UiCtlDlgProc);
        DlgMsgSetBtnText(boxId, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_CONFIRM));
        DlgMsgSetBtnText(boxId, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_KEEP));
    }

    // ---- Layout; both kinds of list answer the room that they leave for the detail ----

    void PlaceAtLeast(i32 childCode, u32 placement, f32 minHeight, Rect4f* margins) const {
        FrameMarginsParams params{.inputMask = FrameMarginsParams::INPUT_MIN_HEIGHT, .height = minHeight};
        FrameMarginsLayout(Child(childCode), placement, margins, &params);
    }

    static Rect4f BelowCaption(const Rect4f& margins) {
        return {margins.left + SIDE_GAP, margins.bottom, margins.right - SIDE_GAP, margins.top - GAP};
    }

    Rect4f PlaceListAbove(Rect4f margins) const {
        FrameMarginsLayout(Child(QUEST_LOG_LIST_CAPTION), QUEST_PLACE_ROW, &margins);
        margins = BelowCaption(margins);
        Rect4f upper = margins;
        upper.bottom = upper.top - LIST_SHARE * upper.Height();
        PlaceAtLeast(QUEST_LOG_LIST, QUEST_PLACE_ROW, LIST_MIN_HEIGHT, &upper);
        margins.top = upper.top - GAP;
        return margins;
    }

    Rect4f PlaceListBeside(const Rect4f& client) const {
        Rect4f column{0, 0, client.Width() / 2, client.top};
        const f32 captionHeight = FrameGetIdealSize(Child(QUEST_LOG_ABANDON)).height + CAPTION_GAP;
        PlaceAtLeast(QUEST_LOG_LIST_CAPTION, QUEST_PLACE_ROW, captionHeight, &column);
        column = BelowCaption(column);
        const Rect4f rest{column.right + COLUMN_GAP, 0, column.right + column.Width(), client.top - GAP};
        PlaceAtLeast(QUEST_LOG_LIST, QUEST_PLACE_REST, LIST_MIN_HEIGHT, &column);
        return rest;
    }

    void PlaceDetail(Rect4f margins) const {
        Rect4f row = margins;
        FrameMarginsParams button{.inputMask = FrameMarginsParams::INPUT_MIN_WIDTH, .width = BUTTON_MIN_WIDTH}, caption;
        if (const FrameId buttonId = Child(QUEST_LOG_ABANDON); FrameIsShown(buttonId))
            FrameMarginsLayout(buttonId, FRAME_MARGIN_TOP | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H, &row, &button);
        FrameMarginsLayout(Child(QUEST_LOG_DETAIL_CAPTION), QUEST_PLACE_TOP_LEFT, &row, &caption);
        FrameMarginsInset(std::max(button.size.height, caption.size.height) + CAPTION_GAP, FRAME_MARGIN_TOP, &margins);
        FrameMarginsLayout(Child(QUEST_LOG_DETAIL), QUEST_PLACE_REST, &margins);
    }

    QuestTag m_asked;  // what the question is about, whatever is selected meanwhile
};

}  // namespace

u32 QuestLogProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestLog>(hdr, msg, out);
}
