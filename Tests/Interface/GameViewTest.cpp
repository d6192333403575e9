#include <algorithm>

#include "Event/Event.h"
#include "Event/OsInput.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrCache.h"
#include "Frame/FrInternal.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliService.h"
#include "Game/Char/CharHooks.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Char/CharWire.h"
#include "Game/Chat/CommCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyWire.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/GrTransform.h"
#include "Interface/Fallen.h"
#include "Interface/Hands.h"
#include "Interface/Talking.h"
#include "Map/MapApi.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Walking.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "View/AvApi.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmHeroCommander.h"
#include "Windows/Friend/Person.h"

namespace {

using GameViewDeathTest = InGameDeathTest;

FrameId Child(i32 code) {
    return FrameGetChild(GetGameView(), code);
}
FrameId Dialog(u32 dialog) {
    return DialogGetFrame(GetGameView(), dialog);
}

// Stands for any window, and keeps what it is told.
std::vector<u32> s_told;
u32 WindowProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_EX) s_told.push_back(FrameParam(msg).Value());
    if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {120, 80};
    return FrameDefProc(hdr, msg, out);
}

Coord2f OnScreen(Coord3f point) {
    GmViewSetupCamera(GetGameView(), g_gmView.eye, g_gmView.target, g_gmView.fieldOfView);
    GrTransformPoints(GR_TRANSFORM_VIEW, false, {&point, 1});
    Coord4f clip{point.x, point.y, point.z, 1};
    GrTransformProject({&clip, 1});
    return FrameNormalizedToLocal(GetGameView(), {clip.x / clip.w, clip.y / clip.w});
}
Coord3f Ahead(f32 distance, f32 toSide = 0) {
    const Coord2f way = AvGetCameraDir2();
    return AvGetFocusPosition() + Coord3f{way.x, way.y, 0} * distance + Coord3f{way.y, -way.x, 0} * toSide;
}
void ClickAt(Coord3f point) {
    DragMouse(OnScreen(point), OnScreen(point));
}

FrameId OptionsPage(i32 page) {
    constexpr i32 CHILD_PAGES = 1;
    const FrameId root = FrameGetParent(FrameGetParent(GetGameView()));
    const FrameId pages = FrameGetChild(FrameGetChild(root, UI_ROOT_OPTIONS), CHILD_PAGES);
    CtlPageSelectPage(pages, page);
    return CtlPageGetPageFrame(pages, page);
}

// To the selection of characters, or further to the login, and into the game again.
std::vector<GameStep> LeaveAndReturn(bool logsOut = false) {
    return {Do([logsOut] {
                const UiMsgGameLeave leave{true, !logsOut};
                FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &leave);
            }),
            Until("the selection", [] { return UiGetState() == UI_STATE_PREGAME_CHAR_SELECT; }),
            Until("play", CInGame::ClickPlay), Until("the game", [] { return GetGameView() && CInGame::IsInGame(); }),
            Do([] {})};
}
std::vector<GameStep> operator+(std::vector<GameStep> steps, const std::vector<GameStep>& more) {
    steps.insert(steps.end(), more.begin(), more.end());
    return steps;
}
using Steps = std::vector<GameStep>;

}  // namespace

TEST_F(GameViewDeathTest, AClickOnTheGroundWalksUnlessThePlayerForbidsIt) {
    Play({Do([] {
              PrefSetFlag(PREF_FLAG_CLICK_WALKS, false);
              ClickAt(Ahead(200, 100));
          }),
          Do([] {
              EXPECT_FALSE(TakeSent<CharAskMoveTo>());
              PrefSetFlag(PREF_FLAG_CLICK_WALKS, true);
              ClickAt(Ahead(200, 100));
          }),
          Until("she walks", [] { return TakeSent<CharAskMoveTo>().has_value(); })});
}

// The first half has closed a window.
TEST_F(GameViewDeathTest, WalksNowhereWhenADoubleClickEndsOnTheGround) {
    Play({Do([] {}, 60), Do([] {
              const Coord2f point = OnScreen(Ahead(200, 100));
              EventMouse press = MakeMouseEvent(point, 0, true);
              press.flags = EVENT_MOUSE_DOUBLE_CLICK;
              PointAt(point);
              MouseOnDownEvent(press);
              MouseOnUpEvent(MakeMouseEvent(point, 0, false));
          }),
          Do([] { EXPECT_FALSE(TakeSent<CharAskMoveTo>()); }), Do([] {}, 60), Do([] { ClickAt(Ahead(200, 100)); }),
          Until("she walks", [] { return TakeSent<CharAskMoveTo>().has_value(); })});
}

// The first half has begun a walk to somebody, and the picture has moved.
TEST_F(GameViewDeathTest, TheSecondHalfOfADoubleClickMeansWhomTheFirstOneHit) {
    static Coord2f s_point;
    Play({Do([] {
              const Agent& guide = GetRealmAgent(u"Guide");
              WalkPlace(*GetRealmPlayer().agent, guide.point + Coord2f{250, 0});
              WalkFace(*GetRealmPlayer().agent, guide.point);
              RealmSay(CharMsgControl{.agentId = GetRealmPlayer().agent->id});
          }),
          Do([] {}, 60), Do([] {
              const u32 guide = GetRealmAgent(u"Guide").id;
              s_point = OnScreen(AvGetPosition(guide) - Coord3f{0, 0, AvGetHeight(guide) / 2});
              PointAt(s_point);
              MouseOnDownEvent(MakeMouseEvent(s_point, 0, true));
              MouseOnUpEvent(MakeMouseEvent(s_point, 0, false));
              ASSERT_EQ(AvGetManualTarget(), guide);
              TakeSent<CharAskMoveTo>();
              const Coord2f beside = OnScreen(Ahead(100, 150));
              EventMouse press = MakeMouseEvent(beside, 0, true);
              for (const u32 flags : {EVENT_MOUSE_DOUBLE_CLICK, 0u}) {  // and a third one
                  press.flags = flags;
                  MouseOnDownEvent(press);
                  MouseOnUpEvent(MakeMouseEvent(beside, 0, false));
              }
          }),
          Do([] { EXPECT_FALSE(TakeSent<CharAskMoveTo>()); }), Until("they talk", [] { return GetTalk() != 0; })});
}

TEST_F(GameViewDeathTest, WhatADoubleClickHasOpenedStaysOpen) {
    constexpr u32 QUAY = 2;
    static const auto getBoard = []() -> const Agent& {
        constexpr u32 TEXT_BOARD = 62205;
        for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
            if (agent.gadget && agent.gadget->name == TEXT_BOARD) return agent;
        std::abort();
    };
    static const auto click = [](u32 flags) {
        const u32 board = getBoard().id;
        const Coord2f point = OnScreen(AvGetPosition(board) - Coord3f{0, 0, AvGetHeight(board) / 2});
        EventMouse press = MakeMouseEvent(point, 0, true);
        press.flags = flags;
        PointAt(point);
        MouseOnDownEvent(press);
        MouseOnUpEvent(MakeMouseEvent(point, 0, false));
    };
    Play({Do([] {
              Agent& anna = *GetRealmPlayer().agent;
              WalkPlace(anna, getBoard().point + Coord2f{100, 0});
              WalkFace(anna, getBoard().point);
              RealmSay(CharMsgControl{.agentId = anna.id});
          }),
          Do([] {}, 60), Do([] { click(0); }), Until("the notices", [] { return GetTalk() != 0; }),
          Do([] { FrameMove(GetTalk(), {}); }), Do([] { click(EVENT_MOUSE_DOUBLE_CLICK); }, 10),
          Do([] { EXPECT_TRUE(GetTalk()); })},
         {.mapId = QUAY});
}

// Between the two clicks, both buttons together clicked nobody.
TEST_F(GameViewDeathTest, ADoubleClickMeansNobodyFromBefore) {
    constexpr u32 LEFT = 0, RIGHT = 2, TWICE = 1;
    static const auto post = [](EOsInput type, u32 button, u32 isDouble = 0) {
        const Coord2f at = FrameScreenFraction(OnScreen(Ahead(100, 150)));
        const Coord2u size = EventGetClientSize();
        OsInputPost({.type = type,
                     .x = static_cast<i32>(at.x * static_cast<f32>(size.x)),
                     .y = static_cast<i32>((1 - at.y) * static_cast<f32>(size.y)),
                     .a = button,
                     .b = isDouble});
    };
    Play({Do([] {}, 60), Do([] {
              const u32 guide = GetRealmAgent(u"Guide").id;
              ClickAt(AvGetPosition(guide) - Coord3f{0, 0, AvGetHeight(guide) / 2});
              ASSERT_EQ(AvGetManualTarget(), guide);
              AvSetManualTarget(0);
              post(OS_INPUT_MOUSE_MOVE, 0);
              post(OS_INPUT_MOUSE_DOWN, RIGHT);
              post(OS_INPUT_MOUSE_DOWN, LEFT);
              post(OS_INPUT_MOUSE_UP, LEFT);
              post(OS_INPUT_MOUSE_UP, RIGHT);
              post(OS_INPUT_MOUSE_DOWN, LEFT, TWICE);
              post(OS_INPUT_MOUSE_UP, LEFT);
              TakeSent<CharAskMoveTo>();
          }),
          Until("she walks", [] { return TakeSent<CharAskMoveTo>().has_value(); }),
          Do([] { EXPECT_EQ(AvGetManualTarget(), 0u); })});
}

TEST_F(GameViewDeathTest, AClickOnAHouseWalksToItsWall) {
    static constexpr Coord2f HOUSE{6410, 5080};
    Play({Do([] {}, 60), Do([] {
              const Coord3f own = AvGetFocusPosition();
              ClickAt({HOUSE.x, HOUSE.y, own.z - 60});
          }),
          Until("she walks", [] {
              const auto ask = TakeSent<CharAskMoveTo>();
              if (!ask) return false;
              constexpr f32 TO_THE_WALL = 260;
              const Coord2f way = Coord2f{ask->point[0], ask->point[1]} - HOUSE;
              EXPECT_LT(MathLength(way), TO_THE_WALL);
              return true;
          })});
}

TEST_F(GameViewDeathTest, WithoutItsMapSheWalksOnBareGround) {
    constexpr i32 CHILD_OK = DLG_MSG_CHILD_BTN_5;
    static constexpr auto message = [] { return UiGameGetScreen(GAME_CHILD_SERVER_MESSAGE); };
    static Coord3f s_start;
    Play({Do([] {
              for (const u8 stream : {0, 1}) {
                  const HFile file = FileOpenArchiveId({}, FILE_MAP, stream, FILE_OPEN_WRITE);
                  FileWrite(file, std::span<const u8>({1, 2, 3}));
                  HandleClose(file);
              }
          }),
          Until("the login", CInGame::ClickPlay), Until("the game", CInGame::IsInGame), Do([] {
              EXPECT_TRUE(MapIsDefault());
              ASSERT_TRUE(message());
              CtlBtnClick(FrameGetChild(message(), CHILD_OK));
          }),
          Do([] {
              EXPECT_FALSE(message());
              s_start = AvGetFocusPosition();
              ClickAt(Ahead(200, 100));
          }),
          Until("she walks",
                [] {
                    const Coord3f way = AvGetFocusPosition() - s_start;
                    return MathDot(way, way) > 100 * 100;
                })},
         {.entersGame = false});
}

TEST_F(GameViewDeathTest, ThePointerFindsNobodyBehindAWindow) {
    static u32 s_merchant;
    Play({Do([] { s_merchant = GetRealmAgent(u"Merchant").id; }),
          Until("he is seen", [] { return AvValidate(s_merchant); }),
          Do(
              [] {
                  const Coord3f place = Ahead(120, 90);
                  ClientReceive(AgentMsgPlace{.agentId = s_merchant, .point = {place.x, place.y}});
              },
              10),
          Do(
              [] {
                  PointAt(OnScreen(AvGetPosition(s_merchant) - Coord3f{0, 0, 45}));
              },
              5),
          Do([] {
              EXPECT_EQ(AvGetHoverTarget(), s_merchant);
              AvSetManualTarget(s_merchant);  // he stays marked until the mouse moves
              DialogShow(GetGameView(), DLG_INVENTORY, true);
          }),
          Do([] { PointAt(GetMiddle(Dialog(DLG_INVENTORY))); }, 5), Do([] { EXPECT_EQ(AvGetHoverTarget(), 0u); })});
}

TEST_F(GameViewDeathTest, AClickSelectsAnAgentAndActsOnIt) {
    static u32 s_merchant;
    static constexpr auto click = [] { ClickAt(AvGetPosition(s_merchant) - Coord3f{0, 0, 45}); };
    Play({Do([] { s_merchant = GetRealmAgent(u"Merchant").id; }),
          Until("he is seen", [] { return AvValidate(s_merchant); }),
          Do(
              [] {
                  const Coord3f place = Ahead(120, 90);
                  ClientReceive(AgentMsgPlace{.agentId = s_merchant, .point = {place.x, place.y}});
                  PrefSetFlag(PREF_FLAG_CLICK_ACTS, false);
              },
              10),
          Do(click), Do([] {
              EXPECT_EQ(AvGetManualTarget(), s_merchant);
              EXPECT_FALSE(TakeSent<CharAskInteract>() || TakeSent<CharAskMoveTo>());
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(AvGetManualTarget());
              PrefSetFlag(PREF_FLAG_CLICK_ACTS, true);
              click();
          }),
          Until("she speaks to him", [] { return TakeSent<CharAskInteract>().has_value(); })});
}

TEST_F(GameViewDeathTest, AClickReachesWhoeverStandsNearerToTheCamera) {
    static u32 s_merchant;
    Play({Do([] { s_merchant = GetRealmAgent(u"Merchant").id; }),
          Until("he is seen", [] { return AvValidate(s_merchant); }),
          Do(
              [] {
                  const Coord3f place = Ahead(-200, 60);
                  ClientReceive(AgentMsgPlace{.agentId = s_merchant, .point = {place.x, place.y}});
              },
              10),
          Do([] {
              ClickAt(AvGetPosition(s_merchant) - Coord3f{0, 0, 45});
          }),
          Do([] { EXPECT_EQ(AvGetManualTarget(), s_merchant); })});
}

TEST_F(GameViewDeathTest, TheInterfaceGoesOnWhileItIsHidden) {
    constexpr u32 CTRL_SHIFT = FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT;
    Play({Do([] { PressKey('I'); }), Do([] { PressKey('H', CTRL_SHIFT); }), Do([] {
              EXPECT_FALSE(FrameAreCachedFramesShown());
              for (i32 control = CONTROL_BUNDLE; control <= CONTROL_SKILL_WARMUP; ++control)
                  if (const FrameId id = Child(control)) FrameInvalidate(id);
          }),
          Do([] { PressKey('H', CTRL_SHIFT); }), Do([] { EXPECT_TRUE(FrameAreCachedFramesShown()); }),
          Do([] { PressKey('H', CTRL_SHIFT); }), Do([] { PressKey(KEY_F1 + 9); }), Do([] {
              const auto isModal = [](const Frame* frame) { return frame->m_styles & FRAME_STYLE_MODAL; };
              EXPECT_TRUE(std::ranges::any_of(FrameCacheGetFrames(), isModal)) << "nobody answers what he can't see";
              PressKey('H', CTRL_SHIFT);
          }),
          Do([] {
              EXPECT_TRUE(FrameAreCachedFramesShown()) << "the game menu shuts everything out, but not this key";
          })});
}

TEST_F(GameViewDeathTest, WhoRisesSeesThroughBadAirAsBefore) {
    constexpr UiMsgScreenEffect AIR{2, 0.7f}, NONE{};
    static f32 s_tint;
    static constexpr auto getTint = [] {
        PostProcUpdate(20);
        return PostProcGetState().tint.x;
    };
    Play({Do([=] {
              FrameBroadcastMsg(UI_MSG_SCREEN_EFFECT, &AIR);
              s_tint = getTint();
              EXPECT_GT(s_tint, 0.3f);
              Fall();
          }),
          Until("grey", SeesGrey), Do([=] {
              EXPECT_LT(getTint(), 0.1f);
              FrameBroadcastMsg(UI_MSG_SCREEN_EFFECT, &NONE);
              EXPECT_TRUE(SeesGrey());
              EXPECT_LT(PostProcGetState().motionBlur.x, 0.01f);
              EXPECT_LT(PostProcGetState().distortion.x, 0.001f) << "he sees waves where there is no bad air";
              FrameBroadcastMsg(UI_MSG_SCREEN_EFFECT, &AIR);
              EXPECT_TRUE(SeesGrey());
              FightRaise(*GetRealmPlayer().agent, 1);
          }),
          Until("colours", [] { return !SeesGrey(); }), Do([=] {
              EXPECT_NEAR(getTint(), s_tint, 0.01f);
              FrameBroadcastMsg(UI_MSG_SCREEN_EFFECT, &NONE);
              EXPECT_LT(getTint(), 0.1f);
          })},
         {.mapId = 1});
}

TEST_F(GameViewDeathTest, TheFallenSeeGreyUntilTheyRiseWhomeverTheyWatch) {
    static u32 s_hero;
    static constexpr auto watches = [](u32 agentId) { return AvGetViewAgent() == agentId; };
    Play({Do([] {
              CompanionHire(GetRealmPlayer(), *GetRealm().world.FindHero(1));
              s_hero = GetRealmPlayer().companions[0].agentId;
          }),
          Until("his hero", [] { return AvValidate(s_hero); }), Do([] {
              Fall();
              CharCliWatchAgent(s_hero);  // before he has seen himself fall
          }),
          Until("the hero is watched", [] { return watches(s_hero); }), Until("grey", SeesGrey), Do([] {
              Agent& hero = *GetRealmPlayer().zone->Find(s_hero);
              FightHurt(hero, hero, 10'000, 0);
          }),
          Until("the hero lies there", [] { return AvLiesDead(s_hero); }),
          Do([] { FightRaise(*GetRealmPlayer().zone->Find(s_hero), 1); }),
          Until("the hero stands", [] { return !AvLiesDead(s_hero); }), Do([] {
              EXPECT_TRUE(SeesGrey()) << "it is the hero who has risen";
              FightRaise(*GetRealmPlayer().agent, 1);
          }),
          Until("himself again", [] { return watches(GetRealmPlayer().agent->id); }),
          Until("colours", [] { return !SeesGrey(); }), Do([] {
              EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_ORBIT));
              // Another body in the middle of it, as when a file of it comes late.
              Fall();
          }),
          Until("he falls", [] { return (AvGetCharFlags(AvGetViewAgent()) & CHAR_STATUS_DEAD) != 0; }),
          Do([] { g_charHooks.charRebuildModel(AvGetViewAgent(), 0); }), Until("grey", SeesGrey)},
         {.mapId = 1});
}

TEST_F(GameViewDeathTest, EscapeLeavesWindowsOpenForWhoeverWantsThat) {
    Play({Do([] {
              std::array<u32, KEYS> keys;
              std::ranges::copy(ConstKeyGetDefaultBindings(), keys.begin());
              keys['X'] = CONST_KEY_CLOSE;
              PrefSetKeys(keys);
              PrefSetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS, true);
              DialogShow(GetGameView(), DLG_INVENTORY, true);
              AvSetManualTarget(GetRealmAgent(u"Guide").id);
          }),
          Do([] { PressKey(KEY_ESCAPE); }), Do([] {
              EXPECT_FALSE(AvGetManualTarget());
              PressKey(KEY_ESCAPE);
          }),
          Do([] {
              EXPECT_TRUE(Dialog(DLG_INVENTORY));
              PressKey('X');
          }),
          Do([] {
              EXPECT_FALSE(Dialog(DLG_INVENTORY)) << "another key for the same still closes them";
              DialogShow(GetGameView(), DLG_INVENTORY, true);
          }),
          Do([] {
              PrefSetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS, false);
              PressKey(KEY_ESCAPE);
          }),
          Do([] { EXPECT_FALSE(Dialog(DLG_INVENTORY)); })});
}

TEST_F(GameViewDeathTest, TheOptionsLeaveTheGameItsKeysAndEscapeClosesWhatLiesOnTop) {
    constexpr i32 PAGE_GENERAL = 0, TEXT_LANGUAGE = 33, SLIDER = 37, CHECK = 5;
    static const auto getControl = [](i32 code) {
        return FrameGetChild(FrameGetChild(CtlViewGetPage(OptionsPage(PAGE_GENERAL)), 0), code);
    };
    static const auto areOptionsOpen = [] {
        return FrameGetChild(FrameGetParent(FrameGetParent(GetGameView())), UI_ROOT_OPTIONS) != 0;
    };
    Steps steps{Do([] { PressKey('O'); })};
    for (const i32 code : {CHECK, SLIDER})
        steps = steps + Steps{Do([=] {
                                  ClickOn(getControl(code));
                                  EXPECT_TRUE(FrameHasFocus(getControl(code)));
                                  PressKey('F');
                              }),
                              Do([] {
                                  EXPECT_TRUE(Dialog(DLG_FRIENDS));
                                  PressKey(KEY_ESCAPE);
                              }),
                              Do([] { EXPECT_TRUE(!Dialog(DLG_FRIENDS) && areOptionsOpen()); })};
    Play(steps + Steps{Do([] {
                           const bool wasChecked = CtlBtnIsChecked(getControl(CHECK));
                           FrameSetFocus(getControl(CHECK));
                           PressKey(KEY_SPACE);
                           EXPECT_NE(CtlBtnIsChecked(getControl(CHECK)), wasChecked) << "what it can use, it keeps";
                           ClickOn(getControl(TEXT_LANGUAGE));
                       }),
                       Do([] {
                           EXPECT_TRUE(CtlDropListIsOpen(getControl(TEXT_LANGUAGE)));
                           PressKey('F');  // looks for a language
                           EXPECT_FALSE(Dialog(DLG_FRIENDS));
                           PressKey(KEY_ESCAPE);
                           EXPECT_FALSE(CtlDropListIsOpen(getControl(TEXT_LANGUAGE)));
                       }),
                       Do([] {
                           EXPECT_TRUE(areOptionsOpen());
                           PressKey(KEY_ESCAPE);
                       }),
                       Do([] { EXPECT_FALSE(areOptionsOpen()); })});
}

TEST_F(GameViewDeathTest, EscapeClosesAWindowBeforeTheWorldMapBelowIt) {
    static const auto isMapOpen = [] { return GmViewIsWorldMapOpen(GetGameView()); };
    static const auto areOptionsOpen = [] {
        return FrameGetChild(FrameGetParent(FrameGetParent(GetGameView())), UI_ROOT_OPTIONS) != 0;
    };
    Play({Do([] { GmViewWorldMap(GetGameView(), true); }), Do([] { PressKey('O'); }), Do([] {
              EXPECT_TRUE(areOptionsOpen());
              PressKey(KEY_ESCAPE);
          }),
          Do([] {
              EXPECT_TRUE(!areOptionsOpen() && isMapOpen());
              PressKey(KEY_ESCAPE);
          }),
          Until("the map closes", [] { return !isMapOpen(); })});
}

TEST_F(GameViewDeathTest, OpenWindowsHavePinsAsTheOptionWantsIt) {
    static const auto isPinned = [] {
        return (FrameGetPosition(Dialog(DLG_INVENTORY)).anchors & FRAME_ANCHOR_MAXIMIZED) != 0;
    };
    static const auto clickOnPin = [] {
        const Rect4f& rect = FrameFind(Dialog(DLG_INVENTORY))->m_outerRect;
        const Coord2f pin{rect.right - 34, rect.top - 10};
        DragMouse(pin, pin);
    };
    Play({Do([] { DialogShow(GetGameView(), DLG_INVENTORY, true); }), Do(clickOnPin), Do([] {
              EXPECT_TRUE(isPinned());
              PrefSetFlag(PREF_FLAG_DIALOG_PINNING, false);
          }),
          Do([] {
              EXPECT_FALSE(isPinned());
              clickOnPin();
              EXPECT_FALSE(isPinned()) << "there is no pin";
              PrefSetFlag(PREF_FLAG_DIALOG_PINNING, true);
          }),
          Do(clickOnPin), Do([] { EXPECT_TRUE(isPinned()); })});
}

TEST_F(GameViewDeathTest, AKeyIsBoundInTheOptionsAndWorksAfterTheNextLogin) {
    constexpr i32 PAGE_KEYS = 3, CHILD_ACTIONS = 2, CHILD_CAPTURE = 8, CHILD_BIND = 9;
    constexpr u32 KEY = KEY_F1 + 6;
    const auto pressKey = Do([] {
        EXPECT_FALSE(AvGetManualTarget());
        PressKey(KEY);
        EXPECT_EQ(AvGetManualTarget(), CharCliAgentGetControlled());
    });
    Play(Steps{Do([] { PressKey('O'); }), Do([] { OptionsPage(PAGE_KEYS); }), Do([] {
                   const FrameId page = OptionsPage(PAGE_KEYS);
                   FrameSetFocus(FrameGetChild(page, CHILD_CAPTURE));
                   CtlFrameListSelect(FrameGetChild(page, CHILD_ACTIONS), CONST_KEY_SELF);
                   PressKey(KEY);
                   CtlBtnClick(FrameGetChild(page, CHILD_BIND));
                   EXPECT_EQ(PrefGetKeys()[KEY], u32{CONST_KEY_SELF});
                   FrameSetFocus(0);
                   PressKey(KEY_ESCAPE);
               }),
               pressKey} +
         LeaveAndReturn(true) + Steps{pressKey});
}

TEST_F(GameViewDeathTest, AnotherSizeOfTheInterfaceLeavesTheHudWhereItBelongs) {
    constexpr i32 PAGE_WINDOWS = 4;
    static const auto getPlaces = [] {
        std::vector<Rect4f> places;
        for (const i32 code : {CONTROL_SKILL_BAR, CONTROL_COMPASS, CONTROL_PARTY_MAIN, CONTROL_CHAT}) {
            Coord2f position;
            Size2f size;
            FrameGetGeometry(FrameGetChild(GetGameView(), code), &position, &size);
            places.push_back({position.x, position.y, position.x + size.width, position.y + size.height});
        }
        return places;
    };
    static std::vector<Rect4f> s_before;
    Play({Do([] { s_before = getPlaces(); }), Do([] { PressKey('O'); }), Do([] { OptionsPage(PAGE_WINDOWS); }, 4),
          Do([] { FrameSetResolutionStep(2); }, 4), Do([] { FrameSetResolutionStep(0); }, 4), Do([] {
              const std::vector<Rect4f> after = getPlaces();
              for (std::size_t i = 0; i < after.size(); ++i) {
                  SCOPED_TRACE(i);
                  EXPECT_NEAR(after[i].left, s_before[i].left, 1);
                  EXPECT_NEAR(after[i].bottom, s_before[i].bottom, 1);
                  EXPECT_NEAR(after[i].right, s_before[i].right, 1);
                  EXPECT_NEAR(after[i].top, s_before[i].top, 1);
              }
          })},
         {.dims = {1024, 768}});
}

TEST_F(GameViewDeathTest, TheChatLeavesTheSkillBarFreeInEverySize) {
    static const auto check = [] {
        Coord2f chat, bars;
        Size2f size, barsSize;
        FrameGetGeometry(FrameGetChild(GetGameView(), CONTROL_CHAT), &chat, &size);
        FrameGetGeometry(FrameGetChild(GetGameView(), CONTROL_LEVEL_PROGRESS), &bars, &barsSize);
        EXPECT_TRUE(chat.x + size.width <= bars.x || chat.y >= bars.y + barsSize.height) << FrameGetResolutionStep();
    };
    Play({Do(check), Do([] { FrameSetResolutionStep(2); }, 4), Do([] {
              check();
              FrameSetResolutionStep(0);
          })},
         {.dims = {1024, 768}});
}

TEST_F(GameViewDeathTest, TheTradeButtonIsFreeOfTheDistrictsInEverySize) {
    static const auto check = [] {
        Coord2f districts, button;
        Size2f size;
        FrameGetGeometry(FrameGetChild(GetGameView(), CONTROL_DISTRICT), &districts, &size);
        FrameGetGeometry(FrameGetChild(GetGameView(), CONTROL_TRADE_BUTTON), &button);
        EXPECT_GE(button.x, districts.x + size.width) << FrameGetResolutionStep();
    };
    Play({Do(check), Do([] { FrameSetResolutionStep(2); }, 4), Do([] {
              check();
              FrameSetResolutionStep(0);
          })},
         {.dims = {1024, 768}});
}

TEST_F(GameViewDeathTest, APanelIsShownWhenNothingHidesIt) {
    constexpr i32 PANEL = CONTROL_DOWNLOAD_STATUS;
    constexpr u32 PANEL_PREF = 11;
    Play({Do([] {
              GmViewSetShowAll(GetGameView(), SHOW_TYPE_CINEMATIC, false);
              PrefSetWindowVisible(PANEL_PREF, false);
              GmViewSetShowAll(GetGameView(), SHOW_TYPE_CINEMATIC, true);
              EXPECT_FALSE(FrameIsShown(Child(PANEL)));
              PrefSetWindow(PANEL_PREF,
                            {PREF_WINDOW_VISIBLE | PREF_WINDOW_LEFT | PREF_WINDOW_BOTTOM, 100, 220, 120, 200});
              EXPECT_TRUE(FrameIsShown(Child(PANEL)));
          }),
          Do([] {
              Coord2f position;
              FrameGetGeometry(Child(PANEL), &position);
              EXPECT_EQ(position, (Coord2f{100, 200}));

              GmViewSetShowAll(GetGameView(), SHOW_TYPE_CINEMATIC, false);
              DialogSetProc(DLG_QUEST, WindowProc);
              EXPECT_FALSE(FrameIsShown(DialogShow(GetGameView(), DLG_QUEST, true)));
              GmViewSetShowAll(GetGameView(), SHOW_TYPE_CINEMATIC, true);
              EXPECT_TRUE(FrameIsShown(Dialog(DLG_QUEST)));
          })});
}

TEST_F(GameViewDeathTest, TheButtonGuideHasAPanelForTheOptionsThatTakesNoClicks) {
    Play({Do([] {
        const FrameId guide = Child(CONTROL_INPUT_GUIDE);
        ASSERT_TRUE(guide);
        u32 element;
        EXPECT_NE(FrameHitTest(FrameMapPoint(guide, {5, 5}, FRAME_ROOT), FRAME_MOUSE_LEFT, &element), guide);
    })});
}

TEST_F(GameViewDeathTest, NoBubbleIsMadeDuringACinematic) {
    static constexpr auto speaks = [](u32 after) {
        GmViewOnUiMsg({GetGameView(), after, {}, nullptr});
        const UiMsgAgentSpeech speech{AvGetViewAgent(), TextEncodeId(TEXT_YES), 5000, false};
        FrameBroadcastMsg(UI_MSG_AGENT_SPEECH, &speech);
        return Child(GmViewAgentCode(CONTROL_AGENT_SPEECH, speech.agentId)) != 0;
    };
    Play({Do([] {
        EXPECT_FALSE(speaks(UI_MSG_CINEMATIC_START));
        EXPECT_TRUE(speaks(UI_MSG_CINEMATIC_END));
    })});
}

TEST_F(GameViewDeathTest, OnlyFriendsWhoComeOrGoAreNews) {
    static u32 s_lines;
    Play({Do([] {
        constexpr u32 OFFLINE = FRIEND_STATUS_OFFLINE, ONLINE = FRIEND_STATUS_ONLINE, AWAY = 2,
                      UNKNOWN = FRIEND_STATUSES;
        constexpr struct {
            u32 previous, status, lines;
        } CASES[] = {{OFFLINE, ONLINE, 1}, {AWAY, OFFLINE, 1},   {ONLINE, AWAY, 0},
                     {UNKNOWN, ONLINE, 0}, {ONLINE, UNKNOWN, 0}, {UNKNOWN, OFFLINE, 0}};
        const auto countLines = [](const FrameHdr* hdr, const void*, void*) {
            s_lines += hdr->msgId == UI_MSG_CHAT_TEXT;
            return 0u;
        };
        FrameSubscribeMsg(FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 77, countLines), UI_MSG_CHAT_TEXT);
        PersonClear();
        for (const auto& [previous, status, lines] : CASES) {
            const FriendRecord record{FRIEND_CATEGORY_FRIEND, status, {}, u"Reedy", u"Reedy", 1, 0};
            const UiMsgFriendChanged change{&record, 0, previous};
            s_lines = 0;
            GmViewOnUiMsg({GetGameView(), UI_MSG_FRIEND_CHANGED, &change, nullptr});
            PersonUpdate(10);
            EXPECT_EQ(s_lines, lines) << previous << " to " << status;
        }
    })});
}

TEST_F(GameViewDeathTest, TheWorldMapCoversTheHudAndTakesTheKeys) {
    Play({Do([] {
              GmViewSetWindowProc(CONTROL_WORLD_MAP, WindowProc);
              PressKey('M');
          }),
          Until("it is there", [] { return !FrameIsShown(Child(CONTROL_DOWNLOAD_STATUS)); }), Do([] {
              PressKey('Y');
              EXPECT_FALSE(AvGetManualTarget());
              PressKey(KEY_ESCAPE);
              EXPECT_TRUE(FrameIsShown(Child(CONTROL_DOWNLOAD_STATUS)));
              PressKey('M');  // while it fades
              PressKey('M');
              EXPECT_EQ(s_told, (std::vector<u32>{1, 0, 1, 0}));
          }),
          Until("it is gone", [] { return !Child(CONTROL_WORLD_MAP); })});
}

TEST_F(GameViewDeathTest, DialogsAreToggledClosedAndRemembered) {
    static Coord2f s_place;
    Play(Steps{Do([] {
                   for (const u32 dialog : {DLG_QUEST, DLG_FRIENDS, DLG_TRADE, DLG_ANNOUNCEMENT})
                       DialogSetProc(dialog, WindowProc);
                   const FrameId view = GetGameView(), first = DialogShow(view, DLG_ANNOUNCEMENT, true);
                   EXPECT_EQ(DialogShow(view, DLG_ANNOUNCEMENT, true), first);
                   FrameSetUserData(first, 1);
                   EXPECT_FALSE(FrameGetUserData(DialogShow(view, DLG_ANNOUNCEMENT, true, 1)));

                   PressKey('F');
                   EXPECT_TRUE(Dialog(DLG_FRIENDS));
                   DialogShow(view, DLG_TRADE, true);
                   EXPECT_TRUE(DialogCloseAll(view, true));
                   EXPECT_FALSE(Dialog(DLG_FRIENDS) || Dialog(DLG_ANNOUNCEMENT));
                   EXPECT_FALSE(DialogCloseAll(view, true));
                   EXPECT_TRUE(Dialog(DLG_TRADE));
                   PressKey('L');
               }),
               Do([] {
                   Size2f size;
                   FrameGetGeometry(Dialog(DLG_QUEST), &s_place, &size);
                   const Coord2f title = s_place + Coord2f{100, size.height - 14};
                   DragMouse(title, title + Coord2f{250, -40});
               }),
               Do([] {
                   FrameGetGeometry(Dialog(DLG_QUEST), &s_place);
                   EXPECT_GT(s_place.x, 250);
               })} +
         LeaveAndReturn() + Steps{Do([] {
             EXPECT_FALSE(Dialog(DLG_FRIENDS) || Dialog(DLG_TRADE));
             ASSERT_TRUE(Dialog(DLG_QUEST));
             Coord2f place;
             FrameGetGeometry(Dialog(DLG_QUEST), &place);
             EXPECT_EQ(place, s_place);
         })});
}

TEST_F(GameViewDeathTest, TalksAndVendorsEndWhenTheCharacterTurnsToSomethingElse) {
    Play({Do([] {
        for (const u32 dialog : {DLG_NPC_INTERACT, DLG_VENDOR})
            DialogSetProc(dialog, WindowProc);
        const UiMsgNpcInteract talk{1, 5000, TextEncodeId(TEXT_OK)};
        FrameBroadcastMsg(UI_MSG_NPC_INTERACT, &talk);
        EXPECT_TRUE(Dialog(DLG_NPC_INTERACT));
        PressKey('W');
        EXPECT_FALSE(Dialog(DLG_NPC_INTERACT));

        FrameBroadcastMsg(UI_MSG_NPC_INTERACT, &talk);
        CharTransactionService offer{CHAR_TRANSACTION_BUY, 5000, 0, true, {}};
        FrameBroadcastMsg(UI_MSG_CHAR_TRANSACTION_SERVICE, &offer);
        EXPECT_FALSE(Dialog(DLG_NPC_INTERACT));
        const FrameId vendor = Dialog(DLG_VENDOR);
        EXPECT_FALSE(FrameGetUserData(vendor));
        offer = {CHAR_TRANSACTION_GUILD_TABARD, 5000, 0, false, {}};
        FrameBroadcastMsg(UI_MSG_CHAR_TRANSACTION_SERVICE, &offer);
        EXPECT_EQ(Dialog(DLG_VENDOR), vendor);
        EXPECT_TRUE(FrameGetUserData(vendor));  // it has become big
        EXPECT_EQ(s_told.size(), 2u);
        const UiMsgNpcInteract end{1, 5000, nullptr};  // he has walked away
        FrameBroadcastMsg(UI_MSG_NPC_INTERACT, &end);
        EXPECT_FALSE(Dialog(DLG_VENDOR));
    })});
}

TEST_F(GameViewDeathTest, AnErrorStandsOverTheWorldForAWhile) {
    Play({Do([] {
              CommCliPostCodedText(COMM_SYSTEM, TextEncodeId(TEXT_YES));
              EXPECT_FALSE(Child(CONTROL_ERROR_TEXT));
              CommCliPostCodedText(COMM_ERROR, TextEncodeId(TEXT_YES));
              CommCliPostCodedText(COMM_ERROR, TextEncodeId(TEXT_NO));
              TArray<char16_t> text;
              CtlTextGetText(Child(CONTROL_ERROR_TEXT), &text);
              EXPECT_EQ(std::u16string(text.begin()), u"No");
          }),
          Until("it fades", [] { return !Child(CONTROL_ERROR_TEXT); })});
}

TEST_F(GameViewDeathTest, HeroesKeepTheirCommandersAndFreeOnesAreTakenFirst) {
    Play({Do([] {
        const auto join = [](u32 heroId) {
            ClientReceive(PartyMsgHero{.party = PartyCliGetPartyId(),
                                       .agentId = 5000 + heroId,
                                       .ownerNumber = MissionCliGetPlayerId(),
                                       .heroId = heroId,
                                       .level = 1});
        };
        for (const u32 heroId : {9u, 3u, 6u})
            join(heroId);
        ClientReceive(PartyMsgHeroGone{.party = PartyCliGetPartyId(), .agentId = 5003});
        EXPECT_FALSE(GmHeroCommanderFind(3));
        ASSERT_TRUE(GmHeroCommanderFind(6));
        EXPECT_EQ(GmHeroCommanderFind(6)->slotIndex, 2u);
        EXPECT_EQ(GmHeroCommanderFind(6)->rosterIndex, 1u);

        for (u32 heroId = 10; heroId < 16; ++heroId)  // one more than there are windows
            join(heroId);
        EXPECT_EQ(GmHeroCommanderGetBySlot(1)->heroId, 10u);
        EXPECT_FALSE(GmHeroCommanderFind(15));
        GmContextReset();
        GmHeroCommanderSync();
        EXPECT_EQ(GmHeroCommanderGetBySlot(1)->heroId, 6u);

        EXPECT_TRUE(GmApiCanWatchAgent(CharCliAgentGetControlled()));
        EXPECT_FALSE(GmApiCanWatchAgent(5006));  // while she lives
    })});
}

TEST_F(GameViewDeathTest, TheHudOfTouchScreensHasButtonsForTargetsAndOneMenuForAllDialogs) {
    constexpr i32 CHILD_NEAREST = 16;
    Play({Do(
              [] {
                  // A view of its own: nobody hears that the old one goes.
                  const FrameId game = FrameGetParent(GetGameView());
                  FrameUnsubscribeMsg(FrameGetParent(game), UI_MSG_GAME_LEAVE);
                  FrameDestroy(GetGameView());
                  MissionCliSetConfigValue(u"MobileHUD", true);
                  UiScreenCreate(UI_SCREEN_GAME_VIEW, game, FRAME_STYLE_FILL, GAME_CHILD_VIEW);
                  EXPECT_FALSE(Child(CONTROL_SKILL_BAR));

                  const u32 boar = GetRealmAgent(u"Boar").id;
                  const Coord3f place = AvGetFocusPosition();
                  ClientReceive(AgentMsgPlace{.agentId = boar, .point = {place.x + 200, place.y}});
              },
              10),
          Do([] {
              ClickOn(FrameGetChild(Child(CONTROL_MOBILE_ACTIONS), CHILD_NEAREST));
              EXPECT_TRUE(AvGetManualTarget());
          }),
          Do([] {
              DialogSetProc(DLG_QUEST, WindowProc);
              PressKey('L');
              EXPECT_FALSE(Dialog(DLG_QUEST));
              EXPECT_TRUE(FrameGetChild(Child(CONTROL_MOBILE_MENU), 13));
              PressKey('F');
              EXPECT_FALSE(Child(CONTROL_MOBILE_MENU));
          })},
         {.mapId = 1});
}

// Twice, so that what a key opens is also closed.
TEST_F(GameViewDeathTest, EveryCommandCanBeGivenByAGameMasterAndByAnObserver) {
    static constexpr auto become = [](u32 flags) {
        ClientReceive(MissionMsgPlayer{.playerNumber = MissionCliGetPlayerId(), .flags = flags, .serverTime = 0});
    };
    const auto giveAll = Do([] {
        for (u32 command = CONST_KEY_FIRST; command < CONST_KEY_END; ++command) {
            GmViewOnKeyCommand(GetGameView(), {command, 0, 0});
            GmViewOnKeyRelease(GetGameView(), {command, 0, 0});
        }
    });
    static constexpr auto pressAsMaster = [](u32 key) { PressKey(key, FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT); };
    Play({Do([] {
              pressAsMaster('F');
              EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_FREE));
              become(MISSION_PLAYER_GAME_MASTER);
              pressAsMaster('F');
              EXPECT_TRUE(GmCamGetMode(GM_CAM_MODE_FREE));
              pressAsMaster('F');

              const u32 concise = PrefGetFlag(PREF_FLAG_CONCISE_SKILLS);
              pressAsMaster('D');  // only while it is held
              EXPECT_EQ(PrefGetFlag(PREF_FLAG_CONCISE_SKILLS), concise);
              for (u32 key = KEY_F1 + 1; key < KEY_F12; ++key)
                  pressAsMaster(key);
              for (const char key : std::string_view("KLOPTV"))
                  pressAsMaster(static_cast<u32>(key));
              EXPECT_TRUE(Child(CONTROL_DEV_SOUND) && Child(CONTROL_DEV_TEXT));
          }),
          giveAll, giveAll, Do([] { become(MISSION_PLAYER_OBSERVER); }), Do([] {
              GmViewOnKeyCommand(GetGameView(), {CONST_KEY_OBSERVE, 0, 0});
              EXPECT_TRUE(Child(CONTROL_ASK_RETURN_HOME));
          }),
          giveAll, giveAll},
         {.mapId = 1});
}

TEST(GmApi, NamesUpgradesByWhatTheyFit) {
    constexpr u32 FIRST = 0x10000, SECOND = 0x100000, INSCRIPTION = 0x4000000;
    constexpr struct {
        u32 type, flags, textId;
    } CASES[] = {{99, INSCRIPTION, 39906},  {99, FIRST, TEXT_NONE}, {7, SECOND, 8629},      {7, FIRST, 53717},
                 {5, FIRST | SECOND, 8625}, {5, SECOND, TEXT_NONE}, {5, 0, 8637},           {27, SECOND, 8640},
                 {27, 0, TEXT_NONE},        {24, FIRST, 39661},     {24, SECOND, TEXT_NONE}};
    for (const auto& [type, flags, textId] : CASES)
        EXPECT_EQ(GmItemTypeGetTextId(type, flags), textId) << type << " " << flags;
}
