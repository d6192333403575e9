#include "Frame/Controls/CtlProgress.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FrMouse.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Char/CharWire.h"
#include "Game/UiMsg.h"
#include "GameView/GmView.h"
#include "Interface/Fallen.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmEffect.h"
#include "Windows/Hud/GmSkBar.h"

// The bars and monitors of the game view, with a player in front of them.

namespace {

using HudDeathTest = InGameDeathTest;

enum ESkill : u32 {
    STEADY_BLOW = 1,
    FELLING_STROKE = 3,  // elite
    RAISED_SHIELD = 5,   // a stance
    STAND_TOGETHER = 6,  // a call
    MEND = 9,
    SLOW_SALVE = 10,  // a blessing
    HEARTH = 13,      // elite
    RUN = 18,         // a stance
    WAKE_A_FRIEND = 21,
};
using Bar = std::vector<u32>;

u32 Me() {
    return CharCliAgentGetControlled();
}
FrameId Find(std::initializer_list<i32> path) {  // from the view; 0 when it isn't there
    FrameId id = GetGameView();
    for (const i32 code : path)
        if (id) id = FrameGetChild(id, code);
    return id;
}
std::vector<i32> GetCodes(FrameId parentId) {
    std::vector<i32> codes;
    for (FrameId id = FrameGetRelative(parentId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(parentId, FRAME_REL_CHILD_NEXT, id))
        codes.push_back(FrameGetChildCode(id));
    return codes;
}
std::u16string Read(FrameId textId) {
    TArray<char16_t> text;
    if (textId) CtlTextMlGetText(textId, &text);
    return text.IsEmpty() ? u"" : text.Data();
}

EventMouse MoveTo(FrameId id, u32 buttonState = 0) {
    Size2f size;
    FrameGetGeometry(id, nullptr, &size);
    EventMouse event;
    event.point = FrameScreenFraction(FrameMapPoint(id, {size.width / 2, size.height / 2}, FRAME_ROOT));
    event.button = EVENT_MOUSE_NO_BUTTON;
    event.buttonState = buttonState;
    MouseOnMoveEvent(event);
    event.button = 0;
    return event;
}
void Drag(FrameId fromId, FrameId toId) {
    EventMouse press = MoveTo(fromId);
    press.buttonState = 1;
    MouseOnDownEvent(press);
    EventMouse release = MoveTo(toId, 1);
    release.buttonState = 0;
    MouseOnUpEvent(release);
}
void Click(FrameId id) {
    Drag(id, id);
}

void SetBar(const Bar& skills) {
    CharMsgSkillBar bar{.agentId = Me(), .skillCount = 8, .copyCount = 8};
    std::ranges::copy(skills, bar.skills);
    ClientReceive(bar);
}
Bar GetBar() {  // without the empty slots at its end
    Bar skills(CHAR_SKILL_HOTKEYS);
    for (u32 slot = 0, copy; slot < skills.size(); ++slot)
        CharCliSkillBarGetSkill(Me(), slot, &skills[slot], &copy);
    while (!skills.empty() && !skills.back())
        skills.pop_back();
    return skills;
}
void ExpectUse(u32 hotKey, u32 target) {
    const auto use = TakeSent<CharAskSkillUse>();
    ASSERT_TRUE(use) << hotKey;
    EXPECT_EQ(use->hotKey, hotKey);
    EXPECT_EQ(use->target, target);
}

TEST_F(HudDeathTest, KeysAndClicksUseSkillsAndTheirTooltipsFollowTheAttributes) {
    constexpr i32 DESCRIPTION = 11;
    constexpr u32 SALVES = 5;
    const auto tipHas = [](const char16_t* part) {
        const FrameId tipId = FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP);
        return tipId && Read(FrameGetChild(tipId, DESCRIPTION)).find(part) != std::u16string::npos;
    };
    Play({Do([] {
              SetBar({RUN, MEND});
          }),
          Do([] {
              PressKey('1');
              ExpectUse(0, 0);
              PressKey('3');
              EXPECT_FALSE(TakeSent<CharAskSkillUse>());
              Click(Find({CONTROL_SKILL_BAR, 1}));
              ExpectUse(1, Me());  // for want of another friend
              ClientReceive(CharMsgAttrib{.agentId = Me(), .attrib = {SALVES, 3, 3}});
          }),
          Until("the tooltip", [=] { return tipHas(u">36<"); }), Do([] {
              ClientReceive(CharMsgAttrib{.agentId = Me(), .attrib = {SALVES, 12, 15}});
          }),
          Until("its new number", [=] { return tipHas(u">100<"); })},
         {.mapId = 1});
}

TEST_F(HudDeathTest, TheFallenSeeThatTheyCanUseNoSkill) {
    constexpr i32 IMAGE = 2, DISABLED = 4;
    static constexpr auto isDisabled = [](i32 slot) {
        return FrameGetChild(FrameGetChild(Find({CONTROL_SKILL_BAR, slot}), IMAGE), DISABLED) != 0;
    };
    Play({Do([] {
              SetBar({RUN, MEND});
          }),
          Do([] {
              EXPECT_FALSE(isDisabled(0));
              Fall();
          }),
          Until("the skills are dim", [] { return isDisabled(0) && isDisabled(1); }), Do([] {
              EXPECT_FALSE(isDisabled(2)) << "it is empty";
              FightRaise(*GetRealmPlayer().agent, 1);
          }),
          Until("they can be used again", [] { return !isDisabled(0) && !isDisabled(1); })},
         {.mapId = 1});
}

TEST_F(HudDeathTest, SkillsAreDraggedAboutAndPlacedByTheRules) {
    static FrameId s_barId;
    const auto place = [] {
        for (const u32 skill : {STEADY_BLOW, FELLING_STROKE, HEARTH})
            ClientReceive(CharMsgSkillLearned{.skill = skill, .copies = 1});
        ClientReceive(CharMsgSkillLearned{.skill = WAKE_A_FRIEND, .copies = 2});
        ClientReceive(CharMsgSkillLearned{.skill = MEND, .copies = 0});
        SetBar({STEADY_BLOW, FELLING_STROKE});
        const struct {
            u32 hotKey;
            u32 skill;
            Bar after;
        } steps[] = {
            {2, MEND, {STEADY_BLOW, FELLING_STROKE}},
            {2, STEADY_BLOW, {0, FELLING_STROKE, STEADY_BLOW}},
            {0, HEARTH, {HEARTH, 0, STEADY_BLOW}},
            {1, WAKE_A_FRIEND, {HEARTH, WAKE_A_FRIEND, STEADY_BLOW}},
            {2, WAKE_A_FRIEND, {HEARTH, WAKE_A_FRIEND, WAKE_A_FRIEND}},
            {3, WAKE_A_FRIEND, {HEARTH, 0, WAKE_A_FRIEND, WAKE_A_FRIEND}},
        };
        for (const auto& step : steps) {
            GmSkSlotPlaceSkill(Me(), step.hotKey, step.skill);
            EXPECT_EQ(GetBar(), step.after) << &step - steps;
        }
    };
    Play({Do(place), Do([] {
              SetBar({STEADY_BLOW, RUN});
              s_barId = FrameCreate(GetGameView(), FRAME_STYLE_POPUP, 0x7000, GmSkBarProc);
              FrameSetRect(s_barId, {300, 300}, {400, 50});
              FrameSendMsg(s_barId, SKILL_BAR_MSG_SET_AGENT, Me());
          }),
          Do([] {
              Drag(FrameGetChild(s_barId, 0), FrameGetChild(s_barId, 1));
              EXPECT_EQ(GetBar(), (Bar{RUN, STEADY_BLOW}));
              Drag(FrameGetChild(s_barId, 1), GetGameView());
              EXPECT_EQ(GetBar(), Bar{RUN});
          })});
}

void AddEffect(u32 effectId, u32 skill) {
    ClientReceive(CharMsgEffect{.agentId = Me(), .skill = skill, .effectId = effectId, .source = Me(), .seconds = 600});
}

TEST_F(HudDeathTest, EffectsShareAnIconForEachSkillAndStandInTheirOrder) {
    constexpr i32 SKILL = CTL_EFFECT_SKILL_FIRST;
    constexpr i32 IMAGE = 1, TIMER = 3;
    const auto add = [] {
        AddEffect(5001, SLOW_SALVE);
        AddEffect(5002, RUN);
        AddEffect(5003, RAISED_SHIELD);
        AddEffect(5004, STAND_TOGETHER);
        AddEffect(5005, RUN);
        ClientReceive(CharMsgCounter{.agentId = Me(), .counter = 2, .percent = 85});
        ClientReceive(CharMsgUpkeep{.agentId = Me(), .skill = HEARTH, .buffId = 5006, .target = Me()});
        EXPECT_EQ(GetCodes(Find({CONTROL_EFFECTS})),
                  (std::vector<i32>{CTL_EFFECT_PERCENT, CTL_EFFECT_COUNTER, SKILL + i32{STAND_TOGETHER},
                                    SKILL + i32{RAISED_SHIELD}, SKILL + i32{RUN}, SKILL + i32{SLOW_SALVE}}));
        EXPECT_EQ(GetCodes(Find({CONTROL_SKILL_UPKEEP})), std::vector{CTL_EFFECT_UPKEEP_FIRST + 5006});
        Size2f size;
        FrameGetGeometry(Find({CONTROL_EFFECTS}), nullptr, &size);
        EXPECT_GE(size.height, 2 * GmEffectGetDefaultIconSize()) << "one line alone runs on below the target";
    };
    const auto remove = [] {
        const FrameId iconId = Find({CONTROL_EFFECTS, SKILL + i32{RUN}});
        EXPECT_TRUE(FrameHasTip(iconId));
        PrefSetFlag(PREF_FLAG_HIDE_EFFECT_TIPS, true);
        EXPECT_FALSE(FrameHasTip(iconId));
        for (const u32 effectId : {5001, 5002, 5003, 5004})
            ClientReceive(CharMsgEffectGone{.agentId = Me(), .effectId = effectId});
        ClientReceive(CharMsgCounter{.agentId = Me(), .counter = 0, .percent = 100});
        EXPECT_EQ(GetCodes(Find({CONTROL_EFFECTS})), std::vector{SKILL + i32{RUN}});
        ClientReceive(CharMsgEffectGone{.agentId = Me(), .effectId = 5005});
        ClientReceive(CharMsgUpkeepGone{.agentId = Me(), .buffId = 5006});
        EXPECT_TRUE(GetCodes(Find({CONTROL_EFFECTS})).empty());
        EXPECT_TRUE(GetCodes(Find({CONTROL_SKILL_UPKEEP})).empty());
    };
    const auto drains = [] {
        const FrameId barId = Find({CONTROL_EFFECTS, SKILL + i32{RUN}, IMAGE, TIMER, 0});
        return CtlProgressGetValue(barId) < CtlProgressGetMax(barId) - 30;  // longer than its flash lasts
    };
    Play({Do(add), Until("the time to drain", drains), Do(remove)}, {.mapId = 1});
}

TEST_F(HudDeathTest, TheTooltipOfARenewedEffectHasTheNumbersOfItsNewLevel) {
    constexpr i32 DESCRIPTION = 11;
    static constexpr auto add = [](u32 level) {
        ClientReceive(CharMsgEffect{
            .agentId = Me(), .skill = SLOW_SALVE, .levelKey = level, .effectId = 5001, .source = Me(), .seconds = 600});
    };
    const auto tipHas = [](const char16_t* part) {
        const FrameId tipId = FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP);
        return tipId && Read(FrameGetChild(tipId, DESCRIPTION)).find(part) != std::u16string::npos;
    };
    Play({Do([] { add(2); }), Do([] {
              MoveTo(Find({CONTROL_EFFECTS, CTL_EFFECT_SKILL_FIRST + i32{SLOW_SALVE}}));
          }),
          Until("the tooltip", [=] { return tipHas(u">4<"); }), Do([] { add(14); }),
          Until("its new number", [=] { return tipHas(u">11<"); })},
         {.mapId = 1});
}

TEST_F(HudDeathTest, BarsShowThePlayerHisTargetAndWhatBothAreDoing) {
    constexpr i32 NAME = 2, HEALTH = 3, CLEAR = 2, ROW = 0x1000000, BAR = 4;
    const auto start = [](f32 seconds) {
        const UiMsgSkillWarmup warmup{Me(), MEND, seconds, seconds};
        FrameBroadcastMsg(UI_MSG_SKILL_STARTED, &warmup);
    };
    const auto row = [] { return Find({CONTROL_SKILL_MONITOR, ROW + static_cast<i32>(Me())}); };
    const auto begin = [=] {
        EXPECT_EQ(CtlProgressGetValue(Find({CONTROL_STAT_HEALTH, HEALTH})), 512u);
        EXPECT_FALSE(FrameIsShown(Find({CONTROL_TARGET, 0})));
        start(1);
        EXPECT_TRUE(GetCodes(Find({CONTROL_SKILL_WARMUP})).empty());
        start(60);
        EXPECT_EQ(GetCodes(row()).size(), 2u);
        EXPECT_EQ(FrameGetOpacity(row()), 0);
        Click(Find({CONTROL_STAT_HEALTH}));
        EXPECT_EQ(AvGetManualTarget(), Me());
    };
    const auto fills = [] {
        return CtlProgressGetValue(Find({CONTROL_SKILL_WARMUP, GetCodes(Find({CONTROL_SKILL_WARMUP})).at(0), BAR})) >
               200;
    };
    const auto end = [] {
        const UiMsgSkillUse use{Me(), MEND};
        FrameBroadcastMsg(UI_MSG_SKILL_COMPLETED, &use);
        Click(Find({CONTROL_TARGET, CLEAR}));
        EXPECT_EQ(AvGetManualTarget(), 0u);
        EXPECT_FALSE(FrameIsShown(Find({CONTROL_TARGET, 0})));
    };
    Play({Do([] { ClientReceive(CharMsgVital{.agentId = Me(), .stat = 1, .maximum = 400, .fraction = 0.25f}); }),
          Do(begin), Until("the target's row", [=] { return FrameGetOpacity(row()) == 1; }),
          Until("its name",
                [] {
                    return Read(Find({CONTROL_TARGET, 0, NAME, 0})) == u"Anna Of The Tarn";
                }),
          Until("the warm-up to fill", fills), Do(end),
          Until("it to fade", [] { return GetCodes(Find({CONTROL_SKILL_WARMUP})).empty(); })},
         {.mapId = 1});
}

TEST_F(HudDeathTest, ANewLevelShowsItsHintUntilThePointsAreSpent) {
    const auto hasHint = [] { return Find({CONTROL_LEVEL_PROGRESS, 0}) != 0; };
    Play({Do([=] {
              EXPECT_FALSE(hasHint());
              FrameBroadcastMsg(UI_MSG_CHAR_STAT_CHANGED, CHAR_STAT_LEVEL);
          }),
          Do([=] {
              for (const UiMsgAgentValue points : {UiMsgAgentValue{5000, 0}, {Me(), 2}, {Me(), 0}}) {
                  EXPECT_TRUE(hasHint());
                  FrameBroadcastMsg(UI_MSG_ATTRIB_POINTS_CHANGED, &points);
              }
              EXPECT_FALSE(hasHint());
          })});
}

TEST_F(HudDeathTest, ASpokenLineMakesWayForTheNextAndBothReachTheChat) {
    static u32 s_heard;
    const auto listen = [](const FrameHdr* hdr, const void* msg, void* out) {
        s_heard += hdr->msgId == UI_MSG_CHAT_AGENT;
        return FrameDefProc(hdr, msg, out);
    };
    const auto say = [](u32 agentId, u32 ms) {
        const UiMsgNpcLine line{agentId, TextEncodeId(TEXT_YES), TextEncodeId(TEXT_CANCEL), ms, 0};
        FrameBroadcastMsg(UI_MSG_NPC_LINE, &line);
    };
    Play({Do([=] {
              FrameSubscribeMsg(FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 0, listen), UI_MSG_CHAT_AGENT);
              say(Me(), 600'000);
          }),
          Until("the first line", [] { return s_heard == 1; }), Do([=] { say(5000, 0); }),
          Until("the second", [] { return s_heard == 2; }),
          Until("both to leave", [] { return GetCodes(Find({CONTROL_NPC_DIALOGUE2})).empty(); })});
}

}  // namespace
