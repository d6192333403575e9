/*
 * Builds what the quest log shows about its selected entry, as lines that are struck through once
 * done. The quest page fills itself from the details the client has, or requests them and waits
 * for UI_MSG_QUEST_DETAILS. Its tasks are coded text: DecodeTasks starts the decoding, and
 * OnFrameTextReady turns the result into lines. The mission page makes one line for each objective
 * and later changes single lines by the objective's id. Both answer QUEST_PAGE_MSG_GET_TAG, by
 * which the log can tell what is shown.
 */
#include "Base/Log.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Graphics/GrFont.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlList.h"
#include "Windows/Quest/QuestInternal.h"

// The pages of the quest log: that of a quest, and that of the mission's objectives.

namespace {

enum EText : u32 { TEXT_PLACE = 1126, TEXT_PLACE_IN_MAP = 1127 };

// ---- A line with something to do; the create parameter is a TaskCreate ----

struct TaskCreate {
    const char16_t* codedText;
    bool isCompleted;
};
constexpr u32 TASK_STYLE_NO_BULLET = 0x1000;
enum ETaskMsg : u32 {
    TASK_MSG_SET_COMPLETED = FRAME_MSG_EX,  // value
    TASK_MSG_SET_TEXT,                      // coded text
};

class CQuestTask : public CUiCtl {
    enum EChild : i32 { CHILD_BULLET, CHILD_TEXT };

    void OnFrameCreate(FrameParam createParam) override {
        // Used only during this call, so callers can pass a local variable.
        const TaskCreate& create = *createParam.As<const TaskCreate>();
        m_textId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc, create.codedText);
        if (!FrameTestStyles(m_frameId, TASK_STYLE_NO_BULLET))
            m_bulletId = FrameCreate(m_frameId, 0, CHILD_BULLET, UiCtlBulletProc);
        FrameSetGamepadFlags(m_frameId, 0, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP);
        // Comes last, as it needs both child ids. Without a bullet m_bulletId stays 0 and
        // SetCompleted skips it.
        SetCompleted(create.isCompleted);
    }

    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 1, 0, 1}; }

    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.TopLeft(CHILD_BULLET);
        room.Left(CHILD_TEXT);
    }

    void SetText(const char16_t* codedText) const { CtlTextMlSetCodedText(m_textId, codedText); }
    void SetCompleted(bool isCompleted) const {
        CtlTextMlSetThirdColor(m_textId, isCompleted ? &UI_COLOR_DISABLED : &UI_COLOR_TEXT);
        CtlTextMlSetFlags(m_textId, isCompleted ? u32{GR_TEXT_STRIKE} : 0);
        if (m_bulletId) FrameSendMsg(m_bulletId, UI_CTL_BULLET_MSG_SET, isCompleted);
    }

    FrameId m_bulletId = 0, m_textId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<TASK_MSG_SET_COMPLETED, &CQuestTask::SetCompleted>(),
                                             UiOn<TASK_MSG_SET_TEXT, &CQuestTask::SetText>()};
};

// ---- A quest ----

const char16_t* GetLocationLine(const CharQuestDetails& details) {  // or null
    // With both a map and a location, both go into one text; with one of them, that one stands
    // alone; with neither the result is null and Fill hides the line.
    const char16_t* const mapName = QuestGetMapName(details.mapId);
    if (mapName && details.location)
        return TextEncodeIdArgs(TEXT_PLACE_IN_MAP, {{TEXT_CODED1, details.location}, {TEXT_CODED2, mapName}});
    const char16_t* const place = mapName ? mapName : details.location;
    return place ? TextEncodeIdArgs(TEXT_PLACE, {{TEXT_CODED1, place}}) : nullptr;
}

class CQuestPage : public CUiCtl {
    enum EChild : i32 { CHILD_TASKS, CHILD_DESCRIPTION, CHILD_LOCATION };

    void OnFrameCreate(FrameParam createParam) override {
        const QuestTag& questTag = *createParam.As<const QuestTag>();
        ASSERT(QUEST_TYPE_CHALLENGE == questTag.questType);
        m_questId = questTag.challengeCode;
        m_tasksId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TASKS, CtlFrameListProc);
        m_locationId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LOCATION, CtlTextProc);
        CtlTextSetColor(m_locationId, &UI_COLOR_SELECTED);
        m_descriptionId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_DESCRIPTION, CtlTextMlProc);
        // The children must exist before Fill. Without details the page has no text until
        // OnDetails fills it.
        if (!Fill()) CharCliQuestRequestDetails(m_questId);
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        // This runs again after new details or a change of language, so the old lines go first;
        // the codes can then start at 0 again.
        CtlFrameListClear(m_tasksId);
        u32 code = 0;
        for (const QuestTask& step : QuestSplitSteps(ready.text)) {
            // The steps are plain text by now, while a task line takes coded text, so TEXT_LITERAL
            // wraps them.
            const TaskCreate create{TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, step.text.c_str()}}), step.isCompleted};
            CtlFrameListAddItem(m_tasksId, 0, code++, UiCtlProc<CQuestTask>, &create);
        }
    }

    void Arrange(CUiRoom& room) override {  // with an empty line between them
        room.Top(CHILD_TASKS);
        room.Gap(FrameGetTextHeight(m_frameId));
        // A location line without height adds no second gap. With text 14 high, the description
        // then starts 14 below the tasks instead of 28.
        if (room.Top(CHILD_LOCATION).Height()) room.Gap(FrameGetTextHeight(m_frameId));
        room.Top(CHILD_DESCRIPTION);
    }

    QuestTag GetTag() const { return {QUEST_TYPE_CHALLENGE, m_questId}; }
    void OnDetails(const u32& quest) const {
        // The details may be those of another quest, which this page ignores.
        if (quest == m_questId) Fill();
    }
    void OnLanguage() const {
        // The tasks were turned into plain text and have to be decoded again; location and
        // description were given to their controls in coded form.
        if (const auto details = QuestFindDetails(m_questId)) DecodeTasks(*details);
    }

    void DecodeTasks(const CharQuestDetails& details) const {
        // Without tasks no decoded text will come to replace the old lines, so they are cleared
        // here.
        if (details.tasks)
            FrameDecodeText(m_frameId, details.tasks, 0);
        else
            CtlFrameListClear(m_tasksId);
    }

    // False means that there are no details yet, and the page is left as it was. A missing
    // location or description doesn't count as failure.
    bool Fill() const {
        const auto details = QuestFindDetails(m_questId);
        if (!details) return false;
        const char16_t* const location = GetLocationLine(*details);
        FrameShow(m_locationId, location);
        if (location) CtlTextSetCodedText(m_locationId, location);
        DecodeTasks(*details);
        if (!details->description) LogMsg(LOG_ERROR, "No description text found for challenge %u", m_questId);
        CtlTextMlSetCodedText(m_descriptionId, QuestTextOrEmpty(details->description));
        return true;
    }

    u32 m_questId = 0;
    FrameId m_tasksId = 0, m_locationId = 0, m_descriptionId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<QUEST_PAGE_MSG_GET_TAG, &CQuestPage::GetTag>(),
                                             UiOn<UI_MSG_QUEST_DETAILS, &CQuestPage::OnDetails>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CQuestPage::OnLanguage>()};
};

// ---- The mission ----

class CMissionPage : public CUiCtl {
    static constexpr i32 CHILD_VIEW = 0;

    void OnFrameCreate(FrameParam) override {
        const CtlViewChildCreate page{0, CtlFrameListProc, {}};
        m_viewId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_VIEW, UiCtlViewProc, &page);
        u32 index = 0;
        for (i32 objective; (objective = CharCliObjectiveEnum(&index)) != QUEST_NONE;)
            AddLine(static_cast<u32>(objective));
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.TopNarrow(CHILD_VIEW);
    }

    QuestTag GetTag() const { return QUEST_TAG_MISSION; }
    void OnAdded(const UiMsgObjective& added) const { AddLine(added.objective); }
    void OnCompleted(const u32& objectiveId) const {
        // An objective without a line gives 0 and is passed over.
        if (const FrameId lineId = GetLine(objectiveId)) FrameSendMsg(lineId, TASK_MSG_SET_COMPLETED, true);
    }
    void OnChanged(const u32& objectiveId) const {
        // Replaces the text alone; the bullet and the completed state are left as they are.
        if (const FrameId lineId = GetLine(objectiveId))
            FrameSendMsg(lineId, TASK_MSG_SET_TEXT, QuestGetObjective(objectiveId).text);
    }
    // The objective's id is the code of its line, so a line is found without a table of its own.
    FrameId GetLine(u32 objectiveId) const { return CtlFrameListGetItemFrameId(CtlViewGetPage(m_viewId), objectiveId); }

    void AddLine(u32 objectiveId) const {
        if (GetLine(objectiveId)) return;  // the page was made for this very objective
        const CharObjective objective = QuestGetObjective(objectiveId);
        // The comparison makes a real bool, as the braces don't accept a narrowing from an
        // integer.
        const TaskCreate create{objective.text, (objective.flags & OBJECTIVE_COMPLETED) != 0};
        // The style is the reverse of the flag: an objective without OBJECTIVE_BULLET gets
        // TASK_STYLE_NO_BULLET, while the tasks of a quest, created with style 0, have a bullet.
        CtlFrameListAddItem(CtlViewGetPage(m_viewId), objective.flags & OBJECTIVE_BULLET ? 0 : TASK_STYLE_NO_BULLET,
                            objectiveId, UiCtlProc<CQuestTask>, &create);
    }

    FrameId m_viewId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<QUEST_PAGE_MSG_GET_TAG, &CMissionPage::GetTag>(),
                                             UiOn<UI_MSG_OBJECTIVE_ADDED, &CMissionPage::OnAdded>(),
                                             UiOn<UI_MSG_OBJECTIVE_COMPLETED, &CMissionPage::OnCompleted>(),
                                             UiOn<UI_MSG_OBJECTIVE_CHANGED, &CMissionPage::OnChanged>()};
};

}  // namespace

u32 QuestPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestPage>(hdr, msg, out);
}

u32 QuestMissionPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMissionPage>(hdr, msg, out);
}
