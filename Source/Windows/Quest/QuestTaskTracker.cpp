/*
 * Tells the player what to do next: up to three open objectives of the mission or, if it has none,
 * open steps of the active quest, with an icon beside them and an input guide below. Refresh
 * chooses between the two sources and notes the quest in m_current; FollowQuest calls it when the
 * choice may have changed. A quest appears in two stages, first its name, then its steps once the
 * text of its tasks is decoded. The outer frame stacks content and guide and shows them by the
 * window preferences.
 */
#include "Windows/Quest/QuestTaskTracker.h"

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiMapPicture.h"
#include "Windows/Core/GmInputGuide.h"
#include "Windows/Quest/QuestInternal.h"

namespace {

enum EText : u32 { TEXT_GOAL = 79592, TEXT_FURTHER_GOAL = 79593 };
constexpr u32 FILE_QUEST_ICON = 164483;
constexpr u32 PREF_WINDOW_TRACKER = 35, PREF_WINDOW_INPUT_GUIDE = 14;

constexpr GrColor SHADE = 0x780E0C0A;
constexpr u32 MAX_GOALS = 3;
constexpr f32 WIDTH = 275, ICON_SIDE = 32, GAP = 10;
constexpr Size2f LABEL_ROOM{WIDTH - ICON_SIDE - GAP, 0};

// A title with goals below it, as one coded text.
class CGoals {
public:
    explicit CGoals(const char16_t* title) : m_title(title) {}

    // Each further goal wraps the text so far. A title T with goals A, B and C gives GOAL(T, A),
    // then FURTHER_GOAL(that, B), then FURTHER_GOAL(that, C); a fourth is dropped. Without a title
    // the first goal takes its place.
    void Add(const char16_t* goal) {
        if (m_count == MAX_GOALS) return;
        if (m_count++)
            m_text = Join(TEXT_FURTHER_GOAL, m_text, goal);
        else
            m_text = m_title ? Join(TEXT_GOAL, m_title, goal) : Join(TEXT_GOAL, goal, nullptr);
    }
    bool IsEmpty() const { return !m_count; }
    const char16_t* GetText() const { return m_text ? m_text : Join(TEXT_GOAL, m_title, nullptr); }

private:
    static const char16_t* Join(u32 stringId, const char16_t* first, const char16_t* second) {
        return TextEncodeIdArgs(stringId,
                                {{TEXT_CODED1, QuestTextOrEmpty(first)}, {TEXT_CODED2, QuestTextOrEmpty(second)}});
    }

    const char16_t* m_title;
    const char16_t* m_text = nullptr;
    u32 m_count = 0;
};

class CQuestTaskTrackerContent : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        m_labelId = UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, QUEST_TRACKER_LABEL, CtlTextMlProc);
        CtlTextMlSetFlags(m_labelId, GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetTextStyle(m_labelId, TEXT_STYLE_HEADER_1);
        m_iconId = UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, QUEST_TRACKER_ICON, CtlImgProc, {}, 1);
        FrameSubclass(m_iconId, UiCtlPanelProc, UI_PANEL_OVERLAY);
        Refresh();
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {  // the tag is the quest
        const auto details = QuestFindDetails(ready.tag);
        // The decoding may finish after another quest was chosen; its text is dropped then.
        if (!details || static_cast<i32>(ready.tag) != m_current) return;
        const char16_t* name = QuestFindInfo(ready.tag)->name;
        if (!name) name = QuestGetMapName(details->mapId);
        CGoals goals(name ? name : details->location);
        for (const QuestTask& step : QuestSplitSteps(ready.text))
            if (!step.isCompleted) goals.Add(TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, step.text.c_str()}}));
        // With no open step left, the name that Refresh has put there stays.
        if (goals.IsEmpty()) return;
        // Only an id below MISSIONS is looked up; other ids, and maps without a picture, get the
        // quest icon.
        const u32 mapIcon = details->mapId < MISSIONS ? ConstMissionGetData(details->mapId).picture : 0;
        Show(goals.GetText(), mapIcon ? mapIcon : FILE_QUEST_ICON);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {  // so that it can be read before any land
        if (m_hasGoals && UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddTint(m_frameId, draw.frameRect, SHADE, FRAME_BACKGROUND_LAYER);
    }

    void OnFrameRectChanged(const FrameMsgRect&) override {
        const bool isOnLeft = UiGetScreenSide(m_frameId).isLeft;
        // The exchange stores the new side and returns the old one, so the layout is redone only
        // when the side changes.
        if (std::exchange(m_onLeft, isOnLeft) != isOnLeft) FrameInvalidateLayout(m_frameId);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {  // the icon stands on the outer side
        const Size2f label = FrameMeasure(m_labelId, LABEL_ROOM);
        // Label and icon both reach up to top: with a label 50 high, the label lies at 0 and the
        // icon at 18. On the right side of the screen, at a width of 275, the icon stands at 243
        // and the label at 0; on the left they stand at 0 and 42.
        const f32 top = std::max(label.height, ICON_SIDE);
        FrameSetRect(m_labelId, {m_onLeft ? ICON_SIDE + GAP : 0, top - label.height}, label);
        FrameSetRect(m_iconId, {m_onLeft ? 0 : layout.size.width - ICON_SIDE, top - ICON_SIDE}, {ICON_SIDE, ICON_SIDE});
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {WIDTH, std::max(FrameMeasure(m_labelId, LABEL_ROOM).height, ICON_SIDE)};
    }

    static i32 SelectQuest() {  // objectives go first
        u32 quest;
        // QUEST_NONE stands for two cases, a mission with objectives and no active quest.
        // ShowObjectives serves both and clears the frame if it finds no open goal.
        if (QuestHasObjectives() || !CharCliQuestGetActive(&quest, nullptr, nullptr)) return QUEST_NONE;
        return static_cast<i32>(quest);
    }

    void OnDetails(const u32& quest) {
        // The quest is the same, so FollowQuest would skip it although there are new details.
        if (static_cast<i32>(quest) == m_current)
            Refresh();
        else
            FollowQuest();
    }
    void FollowQuest() {
        // Objectives can change while m_current stays QUEST_NONE, so they are read again each
        // time; a quest is redone only if the choice now differs.
        if (m_current == QUEST_NONE || m_current != SelectQuest()) Refresh();
    }
    void Refresh() {
        // Set before the decoding starts, because OnFrameTextReady compares the tag with it.
        m_current = SelectQuest();
        if (m_current == QUEST_NONE) return ShowObjectives();
        const u32 quest = static_cast<u32>(m_current);
        Show(CGoals(QuestFindInfo(quest)->name).GetText(), FILE_QUEST_ICON);
        // The name is up already. Missing details are requested, and OnDetails then comes back
        // here to decode the tasks.
        if (const auto details = QuestFindDetails(quest); !details)
            CharCliQuestRequestDetails(quest);
        else if (details->tasks)
            FrameDecodeText(m_frameId, details->tasks, quest);
    }

    void ShowObjectives() {
        CGoals goals(QuestGetMapName(MissionCliGetMapId()));
        u32 index = 0;
        for (i32 objectiveId; (objectiveId = CharCliObjectiveEnum(&index)) != QUEST_NONE;) {
            const CharObjective objective = QuestGetObjective(static_cast<u32>(objectiveId));
            if (!(objective.flags & OBJECTIVE_COMPLETED)) goals.Add(objective.text);
        }
        if (goals.IsEmpty()) return Show(nullptr, 0);
        Show(goals.GetText(), ConstMissionGetData(MissionCliGetMapId()).picture);
    }

    void Show(const char16_t* codedText, u32 iconFileId) {
        // Set before Redraw, since OnFrameDraw paints the shade by it.
        m_hasGoals = codedText;
        // What stands there keeps clicks from the land behind it.
        FrameSetMouseFlags(m_frameId, m_hasGoals ? FRAME_MOUSE_DEFAULT : 0, FRAME_ALL_FLAGS);
        Redraw();
        CtlTextMlSetCodedText(m_labelId, QuestTextOrEmpty(codedText));
        FrameShow(m_iconId, iconFileId);
        if (!iconFileId) return;
        const HGrMaterial material = UiMapPictureMaterial(iconFileId);
        CtlImgSetImage(m_iconId, material, {256, 256}, {1, 1}, {});
        // The handle is closed once the control has been given the image; the return above comes
        // before it is made.
        HandleClose(material);
    }

    i32 m_current = QUEST_NONE;
    bool m_hasGoals = false;
    bool m_onLeft = true;  // of the screen's middle
    FrameId m_labelId = 0, m_iconId = 0;

public:
    // A change of language goes straight to Refresh: the quest stays the same, which FollowQuest
    // would skip.
    static constexpr UiHandler HANDLERS[] = {
        UiOn<FRAME_MSG_LANGUAGE, &CQuestTaskTrackerContent::Refresh>(),
        UiOn<UI_MSG_QUEST_DETAILS, &CQuestTaskTrackerContent::OnDetails>(),
        UiOn<UI_MSG_QUEST_UPDATED, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_QUEST_REMOVED, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_QUEST_MARKER, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_QUEST_MARKER_SET, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_QUEST_ACTIVE_SET, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_QUEST_ACTIVE_CLEARED, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_OBJECTIVE_ADDED, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_OBJECTIVE_CHANGED, &CQuestTaskTrackerContent::FollowQuest>(),
        UiOn<UI_MSG_OBJECTIVE_COMPLETED, &CQuestTaskTrackerContent::FollowQuest>()};
};
constexpr FrameMsgProc QuestTaskTrackerContentProc = UiCtlProc<CQuestTaskTrackerContent>;

class CQuestTaskTracker : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        const bool isOutpost = MissionCliGetMap() == MISSION_MAP_OUTPOST;
        m_contentId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, QUEST_TRACKER_CONTENT, QuestTaskTrackerContentProc);
        m_guideId = UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, QUEST_TRACKER_INPUT_GUIDE, GmInputGuideProc,
                                    isOutpost ? INPUT_GUIDE_LAYOUT_OUTPOST : INPUT_GUIDE_LAYOUT_GAME);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        UpdateVisibility();
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // Stacks downwards from the top: with a height of 150, content 100 high lies at 50 and a
        // guide 40 high at 50 - 10 - 40 = 0.
        f32 top = layout.size.height;
        ForEachShown([&](FrameId childId, Size2f size) {
            FrameSetRect(childId, {0, top - size.height}, size);
            top -= size.height + GAP;
        });
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // Starts at -GAP so that the gap of the first child cancels out: -10 + 10 + 100 = 100,
        // then 100 + 10 + 40 = 150. With nothing shown, the -10 is raised to ICON_SIDE below.
        Size2f all{WIDTH, -GAP};
        ForEachShown([&](FrameId, Size2f size) {
            all = {std::max(all.width, size.width), all.height + GAP + size.height};
        });
        *measure.size = {std::min(all.width, measure.maxSize.width),
                         std::min(std::max(all.height, ICON_SIDE), measure.maxSize.height)};
    }

    template <class F>
    void ForEachShown(const F& visit) const {
        // Layout and measuring both go through here, so they agree on order and sizes.
        for (const FrameId childId : {m_contentId, m_guideId})
            if (FrameIsShown(childId)) visit(childId, FrameMeasure(childId, {WIDTH, 0}));
    }

    void UpdateVisibility() const {
        // Both preferences are read again whichever window changed; the guide needs the gamepad
        // feature as well.
        FrameShow(m_contentId, PrefGetWindowVisible(PREF_WINDOW_TRACKER));
        FrameShow(m_guideId, PrefGetWindowVisible(PREF_WINDOW_INPUT_GUIDE) && FeatureIsEnabled(FEATURE_GAMEPAD));
        FrameInvalidateLayout(m_frameId);
    }

    FrameId m_contentId = 0, m_guideId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PREF_WINDOW_CHANGED, &CQuestTaskTracker::UpdateVisibility>()};
};

}  // namespace

u32 QuestTaskTrackerProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestTaskTracker>(hdr, msg, out);
}
