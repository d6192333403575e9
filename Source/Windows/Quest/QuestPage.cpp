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
public:
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId == TASK_MSG_SET_COMPLETED) SetCompleted(msg.Value());
        if (msgId == TASK_MSG_SET_TEXT) CtlTextMlSetCodedText(m_textId, msg.As<const char16_t>());
        return false;
    }

    void OnFrameCreate(FrameParam createParam) override {
        const TaskCreate& create = *createParam.As<const TaskCreate>();
        m_textId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc, create.codedText);
        if (!FrameTestStyles(m_frameId, TASK_STYLE_NO_BULLET))
            m_bulletId = FrameCreate(m_frameId, 0, CHILD_BULLET, UiCtlBulletProc);
        FrameSetGamepadFlags(m_frameId, 0, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP);
        SetCompleted(create.isCompleted);
    }

    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 1, 0, 1}; }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        if (m_bulletId) FrameMarginsLayout(m_bulletId, QUEST_PLACE_TOP_LEFT, &margins);
        FrameMarginsLayout(m_textId, TEXT_PLACEMENT, &margins);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        Rect4f margins{0, 0, measure.maxSize.width, measure.maxSize.height};
        *measure.size = {};
        if (m_bulletId) FrameMarginsMeasure(m_bulletId, QUEST_PLACE_TOP_LEFT, &margins, measure.size);
        FrameMarginsMeasure(m_textId, TEXT_PLACEMENT | FRAME_MARGIN_STACK_H, &margins, measure.size);
    }

private:
    enum EChild : i32 { CHILD_BULLET, CHILD_TEXT };
    static constexpr u32 TEXT_PLACEMENT = FRAME_MARGIN_LEFT | FRAME_MARGIN_CENTER;

    void SetCompleted(bool isCompleted) const {
        CtlTextMlSetThirdColor(m_textId, isCompleted ? &UI_COLOR_DISABLED : &UI_COLOR_TEXT);
        CtlTextMlSetFlags(m_textId, isCompleted ? u32{GR_TEXT_STRIKE} : 0);
        if (m_bulletId) FrameSendMsg(m_bulletId, UI_CTL_BULLET_MSG_SET, isCompleted);
    }

    FrameId m_bulletId = 0, m_textId = 0;
};

// ---- A quest ----

const char16_t* GetLocationLine(const CharQuestDetails& details) {  // or null
    const char16_t* const mapName = QuestGetMapName(details.mapId);
    if (mapName && details.location)
        return TextEncodeIdArgs(TEXT_PLACE_IN_MAP, {{TEXT_CODED1, details.location}, {TEXT_CODED2, mapName}});
    const char16_t* const place = mapName ? mapName : details.location;
    return place ? TextEncodeIdArgs(TEXT_PLACE, {{TEXT_CODED1, place}}) : nullptr;
}

class CQuestPage : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (msgId == QUEST_PAGE_MSG_GET_TAG) *static_cast<QuestTag*>(out) = {QUEST_TYPE_CHALLENGE, m_questId};
        if (msgId == UI_MSG_QUEST_DETAILS && UiMsgAs<u32>(msg) == m_questId) Fill();
        return false;
    }

    void OnFrameCreate(FrameParam createParam) override {
        const QuestTag& questTag = *createParam.As<const QuestTag>();
        ASSERT(QUEST_TYPE_CHALLENGE == questTag.questType);
        m_questId = questTag.challengeCode;
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
        FrameSubscribeMsg(m_frameId, UI_MSG_QUEST_DETAILS);
        m_tasksId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TASKS, CtlFrameListProc);
        m_locationId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LOCATION, CtlTextProc);
        CtlTextSetColor(m_locationId, &UI_COLOR_SELECTED);
        m_descriptionId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_DESCRIPTION, CtlTextMlProc);
        if (!Fill()) CharCliQuestRequestDetails(m_questId);
    }

    void OnFrameLanguage(const FrameMsgLanguage&) override {
        if (const auto details = QuestFindDetails(m_questId)) DecodeTasks(*details);
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        CtlFrameListClear(m_tasksId);
        u32 code = 0;
        for (const QuestTask& step : QuestSplitSteps(ready.text)) {
            const TaskCreate create{TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, step.text.c_str()}}), step.isCompleted};
            CtlFrameListAddItem(m_tasksId, 0, code++, UiCtlProc<CQuestTask>, &create);
        }
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        StackBlocks(layout.size.width, [&](FrameId blockId, f32 above, f32 height) {
            FrameSetRect(blockId, {0, layout.size.height - above - height}, {layout.size.width, height});
        });
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        StackBlocks(measure.maxSize.width, [&](FrameId, f32 above, f32 height) {
            *measure.size = {measure.maxSize.width, above + height};
        });
    }

private:
    enum EChild : i32 { CHILD_TASKS, CHILD_DESCRIPTION, CHILD_LOCATION };

    template <class F>
    void StackBlocks(f32 width, const F& place) const {  // from the top down, with an empty line between them
        f32 above = 0;
        for (const FrameId blockId : {m_tasksId, m_locationId, m_descriptionId}) {
            if (!FrameIsShown(blockId)) continue;
            const f32 height = FrameMeasure(blockId, {width, 0}).height;
            place(blockId, above, height);
            if (height > 0 || blockId == m_tasksId) above += height + FrameGetTextHeight(m_frameId);
        }
    }

    void DecodeTasks(const CharQuestDetails& details) const {
        if (details.tasks)
            FrameDecodeText(m_frameId, details.tasks, 0);
        else
            CtlFrameListClear(m_tasksId);
    }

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
};

// ---- The mission ----

class CMissionPage : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        switch (msgId) {
            case QUEST_PAGE_MSG_GET_TAG:
                *static_cast<QuestTag*>(out) = QUEST_TAG_MISSION;
                return true;
            case UI_MSG_OBJECTIVE_ADDED:
                AddLine(UiMsgAs<u32>(msg));
                return true;
            case UI_MSG_OBJECTIVE_COMPLETED:
                if (const FrameId lineId = GetLine(UiMsgAs<u32>(msg)))
                    FrameSendMsg(lineId, TASK_MSG_SET_COMPLETED, true);
                return true;
            case UI_MSG_OBJECTIVE_CHANGED:
                if (const FrameId lineId = GetLine(UiMsgAs<u32>(msg)))
                    FrameSendMsg(lineId, TASK_MSG_SET_TEXT, QuestGetObjective(UiMsgAs<u32>(msg)).text);
                return true;
        }
        return false;
    }

    void OnFrameCreate(FrameParam) override {
        const CtlViewChildCreate page{0, CtlFrameListProc, {}};
        m_viewId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, 0, UiCtlViewProc, &page);
        u32 index = 0;
        for (i32 objective; (objective = CharCliObjectiveEnum(&index)) != QUEST_NONE;)
            AddLine(static_cast<u32>(objective));
        Subscribe({UI_MSG_OBJECTIVE_ADDED, UI_MSG_OBJECTIVE_COMPLETED, UI_MSG_OBJECTIVE_CHANGED});
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        FrameMarginsLayout(m_viewId, PLACEMENT, &margins);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        Rect4f margins{0, 0, measure.maxSize.width, measure.maxSize.height};
        *measure.size = {};
        FrameMarginsMeasure(m_viewId, PLACEMENT, &margins, measure.size);
    }

private:
    static constexpr u32 PLACEMENT = FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V;

    FrameId GetLine(u32 objectiveId) const { return CtlFrameListGetItemFrameId(CtlViewGetPage(m_viewId), objectiveId); }

    void AddLine(u32 objectiveId) const {
        if (GetLine(objectiveId)) return;  // the page was made for this very objective
        const CharObjective objective = QuestGetObjective(objectiveId);
        const TaskCreate create{objective.text, (objective.flags & OBJECTIVE_COMPLETED) != 0};
        CtlFrameListAddItem(CtlViewGetPage(m_viewId), objective.flags & OBJECTIVE_BULLET ? 0 : TASK_STYLE_NO_BULLET,
                            objectiveId, UiCtlProc<CQuestTask>, &create);
    }

    FrameId m_viewId = 0;
};

}  // namespace

u32 QuestPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestPage>(hdr, msg, out);
}

u32 QuestMissionPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMissionPage>(hdr, msg, out);
}
