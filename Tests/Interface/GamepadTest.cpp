#include <SDL.h>

#include "Base/Math.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/RealmPlay.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/SkillList.h"
#include "Interface/Talking.h"
#include "Realm/Game/Companions.h"
#include "Text/ConstFile.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Party/GmSelectMission.h"
#include "Windows/Party/PtUtil.h"
#include "Windows/Skill/GmDeckBuilder.h"

// A gamepad that SDL makes up: its input takes the whole way of a real one's.

namespace {

using GamepadDeathTest = InGameDeathTest;

SDL_Joystick* s_pad;

void PlugIn() {
    const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX,
                                                SDL_CONTROLLER_BUTTON_MAX, 0);
    s_pad = SDL_JoystickOpen(index);
    ASSERT_TRUE(s_pad) << SDL_GetError();
}

GameStep Hold(SDL_GameControllerButton button, bool isDown = true) {
    return Do([=] { SDL_JoystickSetVirtualButton(s_pad, button, isDown); });
}
GameStep Tap(SDL_GameControllerButton button) {
    return {"a tap", [down = Hold(button), up = Hold(button, false)] { return down.isDone() && up.isDone(); }};
}
GameStep Push(SDL_GameControllerAxis axis, f32 value) {  // y grows downwards here
    return Do([=] { SDL_JoystickSetVirtualAxis(s_pad, axis, static_cast<i16>(value * SDL_JOYSTICK_AXIS_MAX)); });
}

Coord2f GetVelocity() {
    return AgentGetVelocity(CharCliAgentGetControlled());
}
Coord2f GetLook() {
    const Coord3f look = GmCamGetLookVector(false);
    return MathNormalize(Coord2f{look.x, look.y});
}
bool IsStanding() {
    return GetVelocity() == Coord2f{};
}

bool HasOptions() {
    return FrameGetChild(FrameGetParent(FrameGetParent(GetGameView())), UI_ROOT_OPTIONS);
}
FrameId FindClass(FrameId id, FrameMsgProc proc) {  // the first of it, at any depth
    FrameId found = FrameHasClass(id, proc) ? id : 0;
    UiForEachChild(id, [&](FrameId child) {
        if (!found) found = FindClass(child, proc);
    });
    return found;
}
bool IsPointingAt(i32 childCode) {
    return FrameGetMouseFocus() && FrameGetChildCode(FrameGetMouseFocus()) == childCode;
}

}  // namespace

TEST_F(GamepadDeathTest, ChangesAnOption) {
    constexpr i32 HIDE_NAME = 5, LOCK_COMPASS = 6, CAMERA_SPEED = 38;
    Play({Do(PlugIn), Hold(SDL_CONTROLLER_BUTTON_BACK), Until("the options open", HasOptions),
          Hold(SDL_CONTROLLER_BUTTON_BACK, false), Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN),
          Until("the pointer is at the first box", [] { return IsPointingAt(HIDE_NAME); }),
          Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN), Until("at the second", [] { return IsPointingAt(LOCK_COMPASS); }),
          Do([] {
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_COMPASS_LOCK));
              const FrameId ring = FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER);
              const Coord2f middle = FrameMapPoint(ring, FrameNormalizedToLocal(ring, {}), FRAME_ROOT);
              u32 element;
              EXPECT_EQ(FrameHitTest(middle, FRAME_MOUSE_LEFT, &element), FrameGetMouseFocus());
          }),
          Tap(SDL_CONTROLLER_BUTTON_A), Until("it is checked", [] { return PrefGetFlag(PREF_FLAG_COMPASS_LOCK); }),
          Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP),
          Until("at the slider above", [] { return IsPointingAt(CAMERA_SPEED); }),
          Tap(SDL_CONTROLLER_BUTTON_DPAD_RIGHT),
          Until("it is moved", [] { return PrefGetValue(PREF_VALUE_CAMERA_ROTATION_SPEED) == 107; }),
          Do([] { PrefSetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS, true); }),  // which is about the keyboard
          Tap(SDL_CONTROLLER_BUTTON_B), Until("the options close", [] { return !HasOptions(); })});
}

TEST_F(GamepadDeathTest, WalksAndLooks) {
    static Coord2f s_look;
    const auto walks = [](f32 forward, f32 left) {
        return Until("she walks that way", [=] {
            const Coord2f way = MathNormalize(GetVelocity());
            return MathDot(GetLook(), way) * forward + MathCross(GetLook(), way) * left > 0.9f;
        });
    };
    Play({Do(PlugIn), Push(SDL_CONTROLLER_AXIS_LEFTY, -1), walks(1, 0), Push(SDL_CONTROLLER_AXIS_LEFTY, 0.1f),
          Until("she stands", IsStanding), Push(SDL_CONTROLLER_AXIS_LEFTX, -1), walks(0, 1),
          // A window takes the sticks over, and a pad can be pulled out.
          Hold(SDL_CONTROLLER_BUTTON_BACK),
          Until("she stands for the options", [] { return HasOptions() && IsStanding(); }),
          Hold(SDL_CONTROLLER_BUTTON_BACK, false), Push(SDL_CONTROLLER_AXIS_LEFTX, 0), Tap(SDL_CONTROLLER_BUTTON_B),
          Until("the camera rests",
                [] { return std::fabs(MathCross(std::exchange(s_look, GetLook()), GetLook())) < 0.001f; }),
          Do([] { SDL_JoystickSetVirtualAxis(s_pad, SDL_CONTROLLER_AXIS_RIGHTX, SDL_JOYSTICK_AXIS_MAX / 2); }, 0),
          Until("the camera turns right",
                [] {
                    const f32 left = MathCross(s_look, GetLook());
                    EXPECT_LT(left, 0.1f);
                    return left < -0.1f;
                }),
          Push(SDL_CONTROLLER_AXIS_RIGHTX, 0), Push(SDL_CONTROLLER_AXIS_LEFTY, 1), walks(-1, 0),
          Do([] { SDL_JoystickDetachVirtual(0); }),
          Until("she stands without it", [] { return IsStanding() && !FrameIsGamepadActive(); })});
}

TEST_F(GamepadDeathTest, TalksToThoseNearby) {
    constexpr u32 FIRST = 5001, SECOND = 5002, CLASS = CHAR_CLASS_NPC + 500;
    static u32 s_asked;
    const auto comeNear = [] {
        CharMsgClass boar{.classId = CLASS, .look = CHAR_CLASS_LOOK};
        boar.modelFileId = FILE_BOAR;
        StrCopy(boar.name, TextEncodeId(26000), arrsize(boar.name));
        ClientReceive(boar);
        for (const u32 agentId : {FIRST, SECOND}) {
            const Coord2f at =
                AgentGetPointXY(CharCliAgentGetControlled()) + Coord2f{agentId == FIRST ? 70.0f : -70, 0};
            AgentMsgCreate create{
                .agentId = agentId, .data = CLASS, .definition = QZ_AGENTDEF_CHAR, .point = {at.x, at.y}};
            create.teamToken = TEAM_TOKEN_TALKER;
            ClientReceive(create);
        }
    };
    const auto hasRow = [](u32 agentId) {
        constexpr i32 CHILD_LIST = 2;
        const FrameId prompt = FrameGetChild(GetGameView(), CONTROL_PROXIMITY);
        return prompt && CtlFrameListGetItemFrameId(FrameGetChild(prompt, CHILD_LIST), agentId);
    };
    const auto talksToAnother = [] {
        const auto ask = TakeSent<CharAskInteract>();
        return ask && std::exchange(s_asked, ask->agentId) != ask->agentId;
    };
    Play({Do(PlugIn), Do(comeNear), Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN),
          Until("both are offered", [=] { return hasRow(FIRST) && hasRow(SECOND); }), Shot("Nearby", CONTROL_PROXIMITY),
          Tap(SDL_CONTROLLER_BUTTON_X), Until("she talks to one", talksToAnother), Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN),
          Tap(SDL_CONTROLLER_BUTTON_X), Until("and to the other", talksToAnother),
          Do([] { ClientReceive(AgentMsgDestroy{.agentId = s_asked}); }),
          Until("its row goes", [=] { return !hasRow(s_asked); }), Tap(SDL_CONTROLLER_BUTTON_X),
          Until("the first is selected again", talksToAnother)});
}

TEST_F(GamepadDeathTest, GoesIntoTheInventoryThatOpens) {
    const auto isInside = [] {
        const FrameId inventory = DialogGetFrame(GetGameView(), DLG_INVENTORY);
        FrameId pointedAt = FrameGetMouseFocus();
        while (pointedAt && pointedAt != inventory)
            pointedAt = FrameGetParent(pointedAt);
        return inventory && pointedAt;
    };
    Play({Do(PlugIn), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Do([] { PressKey('I'); }),
          Until("the pointer is in it", isInside), Shot("GamepadInventory")});
}

TEST_F(GamepadDeathTest, WalksBesideTheWindowThatWasLeftOpen) {
    Play({Do(PlugIn), Do([] {
              PrefSetWindowVisible(DialogGetWindowPref(DLG_INVENTORY), true);
              DialogReopenRemembered(GetGameView());  // as when she arrives
              EXPECT_TRUE(DialogGetFrame(GetGameView(), DLG_INVENTORY));
          }),
          Push(SDL_CONTROLLER_AXIS_LEFTY, -1), Until("she walks", [] { return !IsStanding(); })});
}

TEST_F(GamepadDeathTest, WalksOnWhileWindowsOpenByThemselves) {
    static CTestPlayer* s_other;
    Play({Do([] { s_other = new CTestPlayer(GetRealm(), u"Corin Reedcutter", 0); }), Do(PlugIn),
          Push(SDL_CONTROLLER_AXIS_LEFTY, -1), Until("she walks", [] { return !IsStanding(); }), Do([] {
              ClientReceive(CharMsgSkillCapture{
                  .bossCount = 1, .bosses = {CharCliAgentGetControlled()}, .skillCount = 1, .skills = {5}});
              EXPECT_TRUE(DialogGetFrame(GetGameView(), DLG_SKILL_CAPTURE));
              s_other->Ask(CharAskTrade{.agentId = GetRealmPlayer().agent->id});
          }),
          Until("she is asked", [] { return DialogGetFrame(GetGameView(), DLG_TRADE) != 0; }), Do([] {}, 10),
          Do([] { EXPECT_FALSE(IsStanding()); })});
}

TEST_F(GamepadDeathTest, LeavesTheFreePointerBehindOnAnotherMap) {
    constexpr u32 LANDING = 0;
    const auto hasPointer = [] { return FrameIsShown(FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER)); };
    Play({Do(PlugIn), Tap(SDL_CONTROLLER_BUTTON_BACK), Until("the pointer is there", hasPointer), Do([] {
              const UiMsgDistrict landing{LANDING, 0, 0, 0};
              FrameBroadcastMsg(UI_MSG_TRAVEL, &landing);
          }),
          Until("she is there", [] { return MissionCliGetMapId() == LANDING && CInGame::IsInGame(); }),
          Push(SDL_CONTROLLER_AXIS_LEFTY, -1), Until("she walks", [] { return !IsStanding(); }),
          Do([=] { EXPECT_FALSE(hasPointer()); })});
}

TEST_F(GamepadDeathTest, GoesToTheFirstAnswerOfATalk) {
    Play({Do(PlugIn), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), TalkTo(u"Ferryman"), Until("the pointer is at it", [] {
              return !GetAnswers().empty() && FrameGetMouseFocus() == GetAnswers().front();
          })});
}

TEST_F(GamepadDeathTest, ZoomsWithAModifier) {
    const auto getDistance = [] { return MathLength(GmCamGetLookVector(false)); };
    Play({Do(PlugIn), Hold(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP),
          Until("the camera is a step nearer", [=] { return std::fabs(getDistance() - 306) < 5; })});
}

TEST_F(GamepadDeathTest, LeavesAnOpenWindowWithItsButtons) {
    const auto hasPointer = [] { return FrameIsShown(FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER)); };
    Play({Do(PlugIn), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Do([] { DialogShow(GetGameView(), DLG_MAP_WINDOW, true); }),
          Until("the pointer is in the map", hasPointer), Tap(SDL_CONTROLLER_BUTTON_BACK),
          Push(SDL_CONTROLLER_AXIS_LEFTY, -1), Until("she walks", [] { return !IsStanding(); }),
          Push(SDL_CONTROLLER_AXIS_LEFTY, 0), Tap(SDL_CONTROLLER_BUTTON_BACK), Until("the pointer is back", hasPointer),
          Tap(SDL_CONTROLLER_BUTTON_BACK), Until("and gone again", [=] { return !hasPointer(); }),
          Do([] { EXPECT_TRUE(DialogGetFrame(GetGameView(), DLG_MAP_WINDOW)); }),
          // A pinned one stays open.
          Do([] {
              const FrameId id = DialogShow(GetGameView(), DLG_MAP_WINDOW, true);
              FramePosition position = FrameGetPosition(id);
              position.anchors |= FRAME_ANCHOR_MAXIMIZED;
              FrameSetPosition(id, position);
              UiCtlDlgSetCloseKeys(id, true, true);  // as the pin does
          }),
          Until("the pointer is in the map again", hasPointer), Tap(SDL_CONTROLLER_BUTTON_B),
          Until("it leaves the map", [=] { return !hasPointer(); }),
          Do([] { EXPECT_TRUE(DialogGetFrame(GetGameView(), DLG_MAP_WINDOW)); })});
}

TEST_F(GamepadDeathTest, GoesFromAHerosNameToTheListBelow) {
    static FrameId s_list;
    constexpr f32 ROW = 28;
    Play({Do(PlugIn), Do([] { CompanionHire(GetRealmPlayer(), *GetRealm().world.FindHero(1)); }),
          Until("he is there", [] { return PtGetPartySize(PT_OWN_PARTY) == 2; }), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP),
          Do([] { DialogShow(GetGameView(), DLG_MAP_WINDOW, true); }),
          Until("there is a pointer", [] { return FrameIsShown(FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER)); }),
          Do([] {
              s_list = FindClass(FrameGetChild(GetGameView(), CONTROL_PARTY_MAIN), UiCtlDropListProc);
              Size2f size;
              FrameGetGeometry(s_list, nullptr, &size);
              GamepadMovePointer(FrameMapPoint(s_list, {size.width / 2, size.height + ROW / 4}, FRAME_ROOT));
          }),
          Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN),
          Until("the pointer is at \"Add a hero\"", [] { return FrameGetMouseFocus() == s_list; })});
}

TEST_F(GamepadDeathTest, CarriesASkillToTheBar) {
    static constexpr u32 SKILL = 17;
    static const auto getSkills = [](i32 code) {
        return FrameGetChild(FrameGetChild(DialogGetFrame(GetGameView(), DLG_DECK_BUILDER), DECK_CHILD_SKILLS), code);
    };
    Play({Do(PlugIn), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Do([] {
              PrefSetValue(PREF_VALUE_SKILL_LIST_VIEW_MODE, SKILL_LIST_VIEW_SMALL_ICONS);
              PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, SKILL_LIST_SORT_ELITE);
              PressKey('K');
          }),
          Until("there is a pointer", [] { return FrameIsShown(FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER)); }),
          Do([] { GamepadMovePointer(GetMiddle(FindSkillEntry(getSkills(DECK_SKILLS_LIST), SKILL))); }),
          Hold(SDL_CONTROLLER_BUTTON_A), Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN),  // the way to the next one picks it up
          Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN), Hold(SDL_CONTROLLER_BUTTON_A, false),
          Until("it is on the bar", [] { return std::ranges::count(GetRealmPlayer().sheet.build.bar, SKILL) == 1; })});
}

TEST_F(GamepadDeathTest, ReachesTheMissions) {
    const auto isAt = [](u32 mapId) {
        const FrameId dialog = DialogGetFrame(GetGameView(), DLG_SELECT_MISSION);
        return FrameGetMouseFocus() ==
               CtlFrameListGetItemFrameId(FrameGetChild(dialog, SELECT_MISSION_CHILD_LIST), mapId);
    };
    Play({Do(PlugIn), Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Do([] {
              PartyMissionList list;
              list.mapIds.Add(1);
              list.foes.Add({70, 60502, 60503});
              DialogShow(GetGameView(), DLG_SELECT_MISSION, true, &list);
          }),
          Until("the pointer is in the window", [] { return FrameGetMouseFocus(); }),
          Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Until("at the last mission", [=] { return isAt(1); }),
          Tap(SDL_CONTROLLER_BUTTON_DPAD_UP), Until("at any mission", [=] { return isAt(0); })},
         {.dims = {1024, 768}});
}
