#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharConst.h"
#include "Game/Chat/CommCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/CharSummary.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Interface/Fallen.h"
#include "Interface/Hands.h"
#include "Interface/LateFile.h"
#include "Interface/ToCreation.h"
#include "Net/AuthWire.h"
#include "Net/NetCharacter.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Pregame/Scene/UiReconnect.h"
#include "Pregame/Store/Store.h"
#include "Realm/Auth/AuthSession.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Minds.h"
#include "Ui/Core/UiError.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"

// What a player keeps when the connection breaks, when he changes his mind, and when he leaves.

namespace {

class SessionDeathTest : public InGameDeathTest {};

constexpr u32 GAME_MENU_KEY = KEY_F1 + 9;
constexpr i32 GAME_MENU_LOG_OUT = 3, RECONNECT_NO = 4;
constexpr i32 SELECT_LOG_OUT = 6, SELECT_STORE = 27;
constexpr u32 MISSION = 1, QUAY = 2;  // maps

Account& GetAnna() {
    return *GetRealm().accounts.Find(u"anna@example.org");
}
bool HasWayBack() {
    return MissionCliReconnectRecordMatches(GetAnna().key);
}

FrameId FindInPregame(std::initializer_list<i32> codes) {
    FrameId id = UiGameGetScreen(GAME_CHILD_PREGAME);
    for (const i32 code : codes)
        id = id ? FrameGetChild(id, code) : 0;
    return id;
}
FrameId GetSelectionButton(i32 code) {  // 0 until it can be clicked
    const FrameId id = FindInPregame({PREGAME_CHILD_CHAR_SELECT, code});
    return id && FrameIsVisible(id) && FrameIsEnabled(id) ? id : 0;
}
GameStep AwaitSelection() {
    return Until("the selection", [] { return GetSelectionButton(SELECT_LOG_OUT) != 0; });
}
GameStep ClickInSelection(i32 code) {
    return Until("a button", [=] {
        const FrameId id = GetSelectionButton(code);
        if (id) CtlBtnClick(id);
        return id != 0;
    });
}
GameStep AwaitGame() {
    return Until("the game", CInGame::IsInGame);
}
GameStep LeaveToCharacters() {
    return Do([] {
        constexpr UiMsgGameLeave TO_CHARACTERS{true, true};
        FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &TO_CHARACTERS);
    });
}
GameStep LogInAgain() {
    return Until("the login", [] {
        const FrameId id = FindInPregame({PREGAME_CHILD_LOGIN, LOGIN_CHILD_DIALOG});
        if (!id || !FrameIsEnabled(id) || UiGetState() != UI_STATE_PREGAME_LOGIN) return false;
        FrameSendMsg(id, LOGIN_DIALOG_MSG_LOGIN, u"secret7");
        return true;
    });
}
GameStep LogOutByMenu() {
    return Do([] {
        PressKey(GAME_MENU_KEY);
        const FrameId menu = FrameGetChild(FrameGetChild(FRAME_ROOT, 0), UI_ROOT_GAME_MENU);
        ASSERT_TRUE(menu);
        CtlBtnClick(FrameGetChild(menu, GAME_MENU_LOG_OUT));
    });
}
GameStep Answer(i32 question, u32 notifyId) {
    return Until("a question", [=] {
        const FrameId id = UiGameGetScreen(question);
        if (id) FrameNotify(id, notifyId);
        return id != 0;
    });
}

void SetNetwork(bool isUp) {
    char16_t address[32];
    StrPrintf(address, u"127.0.0.1:%u", isUp ? u32{GetRealm().port} : 1u);
    NetSetAuthServer(address);
    CInGame::Get().deafUntilMs = isUp ? 0 : ~0u;
    if (!isUp) CInGame::Get().CutConnections();
}

u32 s_settingsSent;
void WatchSettings() {
    s_settingsSent = 0;
    MsgSetWatcher([](u32 channel, const void*, u32 bytes) {
        s_settingsSent += channel == MSG_CHANNEL_AUTH && bytes == sizeof(AuthAccountSettings);
    });
}

CharSummary ReadSummary(std::span<const u8> bytes) {
    CharSummary summary;
    u32 error;
    CharSummaryDecode(bytes, &summary, &error);
    return summary;
}
u32 GetLevel(std::span<const u8> bytes) {
    return ReadSummary(bytes).level;
}

// Whether this line has come while the game's view could show it.
u32 s_lineId;
bool s_hasRead;
GameStep ListenFor(u32 textId) {
    return Do([=] {
        s_lineId = textId;
        const FrameId earId =
            FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 77, [](const FrameHdr* hdr, const void* msg, void*) {
                if (hdr->msgId == UI_MSG_CHAT_TEXT && GetGameView())
                    s_hasRead |= !StrCmp(static_cast<const UiMsgChatText*>(msg)->text, CText(s_lineId).Get());
                return 0u;
            });
        FrameSubscribeMsg(earId, UI_MSG_CHAT_TEXT);
    });
}
GameStep ReadLine() {
    return Until("the line", [] { return std::exchange(s_hasRead, false); });
}

}  // namespace

TEST_F(SessionDeathTest, TheWayBackIsOpenUntilTheNetworkIs) {
    Play({Do([] { SetNetwork(false); }), Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES),
          Until("an answer", [] { return !UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT); }), Do([] {
              EXPECT_TRUE(UiGameGetScreen(GAME_CHILD_RECONNECT));
              EXPECT_FALSE(UiGameGetScreen(GAME_CHILD_CONNECT_ERROR));
              EXPECT_TRUE(HasWayBack());
              SetNetwork(true);
          }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES),
          // Who doesn't want to wait is asked again, since there is nothing else to show.
          Do([] { FrameNotify(UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT), DLG_MSG_NOTIFY_BTN_2); }, 0),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }), Do([] {
              PressKey(KEY_ESCAPE);  // once more for what has gone already
              ClickOn(FrameGetChild(UiGameGetScreen(GAME_CHILD_RECONNECT), RECONNECT_NO));
              EXPECT_TRUE(HasWayBack());
          }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), AwaitGame(),
          Do([] { EXPECT_EQ(MissionCliGetMapId(), MISSION); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoHasFallenComesBackAsHeWasAndGetsUp) {
    static constexpr auto isDead = [] { return (AvGetCharFlags(CharCliAgentGetControlled()) & CHAR_STATUS_DEAD) != 0; };
    Play({ListenFor(TEXT_FALLEN), Do(Fall), ReadLine(), Do([] { CInGame::Get().CutConnections(); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), AwaitGame(), Do([] {
              EXPECT_TRUE(isDead());
              EXPECT_TRUE(SeesGrey());
              EXPECT_TRUE(GmCamGetMode(GM_CAM_MODE_ORBIT));
          }),
          ReadLine(), Do([] { FightRaise(*GetRealmPlayer().agent, 1); }), Until("life", [] { return !isDead(); }),
          Do([] {
              EXPECT_FALSE(SeesGrey());
              EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_ORBIT));
          })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoComesBackIntoABattleSeesItAndReadsWhatHeMissed) {
    constexpr u32 THE_RING = 6, ANY_TEXT = 62347;
    static constexpr auto areTeamsShown = [] { return FrameGetChild(GetGameView(), 0) != 0; };
    Play({ListenFor(ANY_TEXT), Do([] {
              EXPECT_TRUE(areTeamsShown());
              for (u32 i = 0; i < 300; ++i)
                  MindsStep(*GetRealmPlayer().zone, 0.05f);
              CInGame::Get().CutConnections();
          }),
          Until("she is gone", [] { return !GetRealmPlayer().agent; }),
          Do([] { MemberTellSurely(GetRealm(), GetAnna(), ANY_TEXT); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), AwaitGame(), ReadLine(),
          Do([] { EXPECT_FALSE(areTeamsShown()); })},
         {.mapId = THE_RING});
}

TEST_F(SessionDeathTest, AJourneyGoesOnWhereTheLineFailed) {
    Play({Do(
              [] {
                  const UiMsgDistrict quay{
                      .mapId = QUAY, .territory = NET_GAME_OWN_TERRITORY, .language = ~0u, .district = 0};
                  FrameBroadcastMsg(UI_MSG_TRAVEL, &quay);
              },
              0),
          Until("the way",
                [] {
                    if (UiGetState() != UI_STATE_LOADING) return false;
                    SetNetwork(false);
                    return true;
                }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }), Do([] { SetNetwork(true); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), AwaitGame(),
          Do([] { EXPECT_EQ(MissionCliGetMapId(), QUAY); })});
}

TEST_F(SessionDeathTest, WhoAttacksWhileTheMenuOpensStays) {
    Play({Do([] {
              PressKey(GAME_MENU_KEY);
              PressKey(KEY_SPACE);
          }),
          Do([] {
              EXPECT_TRUE(FrameGetChild(FrameGetChild(FRAME_ROOT, 0), UI_ROOT_GAME_MENU));
              EXPECT_EQ(UiGetState(), UI_STATE_GAME);
          })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, TheQuestionWhetherOneLeavesAGameEndsWithIt) {
    static constexpr auto isAsked = [] {
        return FrameGetChild(FrameGetChild(FRAME_ROOT, 0), UI_ROOT_LEAVE_CONFIRM) != 0;
    };
    const GameStep ask = Do([] {
        FrameBroadcastMsg(UI_MSG_LEAVE_CONFIRM, true);
        EXPECT_TRUE(isAsked());
    });
    Play({ask, Do([] {
              const UiMsgDistrict quay{
                  .mapId = QUAY, .territory = NET_GAME_OWN_TERRITORY, .language = ~0u, .district = 0};
              FrameBroadcastMsg(UI_MSG_TRAVEL, &quay);
          }),
          Until("the quay", [] { return CInGame::IsInGame() && MissionCliGetMapId() == QUAY; }),
          Do([] { EXPECT_FALSE(isAsked()); }), ask, Do([] { CInGame::Get().CutConnections(); }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }),
          Do([] { EXPECT_FALSE(isAsked()); })});
}

TEST_F(SessionDeathTest, WhoTypesOnHasntAnsweredTheRealm) {
    static constexpr auto isAsked = [] { return UiGameGetScreen(GAME_CHILD_SERVER_QUESTION) != 0; };
    Play({Do([] {
              MissionMsgQuestion question{.word = 0, .codedText = {}};
              StrCopy(question.codedText, TextEncodeId(TEXT_YES), arrsize(question.codedText));
              PressKey(KEY_ENTER);
              TypeText(u"so");
              ClientReceive(question);
              EXPECT_TRUE(isAsked());
              PressKey(KEY_SPACE);
          }),
          Do([] {
              EXPECT_TRUE(isAsked());
              PressKey(KEY_ESCAPE);
          }),
          Do([] { EXPECT_FALSE(isAsked()); })});
}

TEST_F(SessionDeathTest, TheWayBackLeadsToWhereThePartyHasGone) {
    Play({Do([] {
              Player& player = GetRealmPlayer();
              CInGame::Get().CutConnections();
              GetRealm().players.Redirect(player, QUAY);
          }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), AwaitGame(),
          Do([] { EXPECT_EQ(MissionCliGetMapId(), QUAY); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoStillLoadsAMapFollowsHisParty) {
    Play({Do(
              [] {
                  const UiMsgDistrict quay{
                      .mapId = QUAY, .territory = NET_GAME_OWN_TERRITORY, .language = ~0u, .district = 0};
                  FrameBroadcastMsg(UI_MSG_TRAVEL, &quay);
              },
              0),
          Until("a map that is loaded",
                [] {
                    Player* const player = GetRealm().players.Find(GetAnna());
                    if (player->mapId != QUAY || !player->hasSheet || player->agent) return false;
                    const Player& next = GetRealm().players.Admit(GetAnna(), player->character, MISSION);
                    player->isLeaving = true;
                    player->session->Say(
                        MissionMsgTravel{.mapId = MISSION, .host = 0, .port = GetRealm().port, .key = next.key});
                    return true;
                }),
          AwaitGame(), Do([] { EXPECT_EQ(MissionCliGetMapId(), MISSION); })});
}

TEST_F(SessionDeathTest, WhoComesBackTooLateChoosesAnotherGame) {
    Play({Do([] {
              GetRealm().players.Remove(GetAnna());
              CInGame::Get().CutConnections();
          }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES),
          Until("a message", [] { return UiGameGetScreen(GAME_CHILD_LOST_ERROR) != 0; }), Do([] {
              EXPECT_FALSE(HasWayBack());
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
          })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoClosesTheWindowInAMissionFindsItAgain) {
    Play({Do([] {
             UiShutdown();
             EXPECT_TRUE(HasWayBack());
             NetClientShutdown();
             EndProgramRun();
         })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoClosesTheWindowInATownHasLeftIt) {
    Play({Do([] {
        UiShutdown();
        EXPECT_FALSE(HasWayBack());
        EndProgramRun();
    })});
}

TEST_F(SessionDeathTest, TheCharacterIsAsSheWasLast) {
    static constexpr auto getClientLevel = [] {
        CharacterInfo info;
        NetGameClientCharacterGetSummary(nullptr, &info);
        return GetLevel({info.summary, info.summaryBytes});
    };
    static u32 s_level;
    Play({Do([] {
              s_level = getClientLevel();
              GetAnna().session->End();
          }),
          Until("the break", [] { return !NetGameClientHasAuthConnection(); }),
          Do([] { BuildGainExperience(GetRealmPlayer(), 60'000); }),
          Until("a level", [] { return CharCliGetStat(CHAR_STAT_LEVEL) > s_level; }), LeaveToCharacters(),
          AwaitSelection(), Until("the login", [] { return NetGameClientHasAuthConnection() && GetAnna().session; }),
          Until("the realm knows", [] { return GetLevel(GetAnna().characters[0].summary) > s_level; }),
          Do([] { EXPECT_GT(getClientLevel(), s_level); })});
}

TEST_F(SessionDeathTest, WhoReturnsToAMissionKeepsTheTownThatHeCameFrom) {
    static std::optional<CLateFile> s_wayBack;
    static u32 s_level;
    static constexpr auto getSummary = [] { return ReadSummary(GetAnna().characters[0].summary); };
    Play({Do([] {
              s_wayBack.emplace(FILE_RECONNECT);
              s_wayBack->Come();
              SetNetwork(false);
          }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }), Do([] { SetNetwork(true); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_NO), Do([] {  // as if the program had died
              s_wayBack->Come();
              GetAnna().characters[0].summary[2] = QUAY;
              s_level = getSummary().level;
          }),
          Answer(GAME_CHILD_RECONNECT_LOGIN, RECONNECT_NOTIFY_YES), AwaitGame(),
          Do([] { BuildGainExperience(GetRealmPlayer(), 60'000); }),
          Until("a level", [] { return CharCliGetStat(CHAR_STAT_LEVEL) > s_level; }), LeaveToCharacters(),
          Until("the realm knows", [] { return getSummary().level > s_level; }),
          Do([] { EXPECT_EQ(getSummary().mapId, QUAY); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoDoesntWaitForTheWayBackIsAskedAgain) {
    static std::optional<CLateFile> s_wayBack;
    const GameStep dontWait =
        Do([] { FrameNotify(UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT), DLG_MSG_NOTIFY_BTN_2); }, 30);
    Play({Do([] {
              s_wayBack.emplace(FILE_RECONNECT);
              s_wayBack->Come();
              SetNetwork(false);
          }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }), Do([] { SetNetwork(true); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_NO), Do([] { s_wayBack->Come(); }),
          Answer(GAME_CHILD_RECONNECT_LOGIN, RECONNECT_NOTIFY_YES), dontWait,
          Answer(GAME_CHILD_RECONNECT_LOGIN, RECONNECT_NOTIFY_YES), AwaitGame(), Do([] {
              EXPECT_EQ(MissionCliGetMapId(), MISSION);
              GetRealmPlayer().session->End();
          }),
          // His party has gone on meanwhile.
          Until("the break", [] { return !GetRealmPlayer().session; }),
          Do([] { GetRealm().players.Redirect(GetRealmPlayer(), QUAY); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), dontWait,
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), AwaitGame(),
          Do([] { EXPECT_EQ(MissionCliGetMapId(), QUAY); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoDoesntWaitWhenTheWayBackHasClosedSeesTheSelection) {
    Play({Do([] { GetRealmPlayer().session->End(); }), Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES), Do([] {
              MissionCliDeleteReconnectRecord();  // as if it were too old
              FrameNotify(UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT), DLG_MSG_NOTIFY_BTN_2);
          }),
          AwaitSelection(), Until("the realm knows", [] { return !GetRealm().players.Find(GetAnna()); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoDoesntWantToReturnLeavesHisGame) {
    static std::optional<CLateFile> s_wayBack;
    Play({Do([] {
              s_wayBack.emplace(FILE_RECONNECT);
              s_wayBack->Come();
              SetNetwork(false);
          }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }), Do([] { SetNetwork(true); }),
          Do([] {}, 45), Do([] { PressKey(KEY_ESCAPE); }), Do([] {
              EXPECT_FALSE(UiGameGetScreen(GAME_CHILD_RECONNECT));
              EXPECT_TRUE(GetRealm().players.Find(GetAnna())) << "nobody could tell the realm";
              s_wayBack->Come();
          }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT_LOGIN) != 0; }),
          Do([] { CtlBtnClick(FrameGetChild(UiGameGetScreen(GAME_CHILD_RECONNECT_LOGIN), RECONNECT_NO)); }),
          Until("the realm knows", [] { return !GetRealm().players.Find(GetAnna()); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, WhoseGameHasEndedIsntAskedWhetherToReturn) {
    static std::optional<CLateFile> s_wayBack;
    Play({Do([] {
              s_wayBack.emplace(FILE_RECONNECT);
              s_wayBack->Come();
              SetNetwork(false);
          }),
          Until("a question", [] { return UiGameGetScreen(GAME_CHILD_RECONNECT) != 0; }), Do([] { SetNetwork(true); }),
          Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_NO),
          Do(
              [] {
                  s_wayBack->Come();
                  GetRealm().players.Remove(GetAnna());
              },
              0),
          AwaitSelection(), Do([] {
              EXPECT_FALSE(UiGameGetScreen(GAME_CHILD_RECONNECT_LOGIN));
              EXPECT_FALSE(HasWayBack());
          })},
         {.mapId = MISSION});
}

// At the selection she has lost the connection. The next request brings it back.
TEST_F(SessionDeathTest, FriendsSeeWhoPlaysAfterABreak) {
    Play({LeaveToCharacters(), AwaitSelection(), Do([] {
              EXPECT_EQ(GetAnna().onlineStatus, u32{FRIEND_STATUS_OFFLINE});
              GetAnna().session->End();
          }),
          Until("the break", [] { return !NetGameClientHasAuthConnection(); }), Until("play", CInGame::ClickPlay),
          AwaitGame(), Do([] { EXPECT_EQ(GetAnna().onlineStatus, u32{FRIEND_STATUS_ONLINE}); })});
}

TEST_F(SessionDeathTest, OptionsOfTheSelectionOutliveLogoutAndEnd) {
    Play({AwaitSelection(), Do([] {
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_INVERT_CAMERA));
              PrefSetFlag(PREF_FLAG_INVERT_CAMERA, true);
          }),
          ClickInSelection(SELECT_LOG_OUT), LogInAgain(), AwaitSelection(), Do([] {
              EXPECT_TRUE(PrefGetFlag(PREF_FLAG_INVERT_CAMERA));
              WatchSettings();
              PrefSetFlag(PREF_FLAG_INVERT_CAMERA, false);
              UiShutdown();
              EXPECT_EQ(s_settingsSent, 1u);
              EndProgramRun();
          })},
         {.entersGame = false});
}

TEST_F(SessionDeathTest, WhoLogsOutOnTheWayIntoTheGameCanLogInAgain) {
    const GameStep isFree = Do([] {
        EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_LOGIN);
        EXPECT_FALSE(UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT) || UiGameGetScreen(GAME_CHILD_CREATION_WAIT));
        CInGame::Get().deafUntilMs = 0;
    });
    const GameStep becomeDeaf = Do([] { CInGame::Get().deafUntilMs = ~0u; }, 0);
    Play({Until("play", CInGame::ClickPlay), becomeDeaf, LogOutByMenu(), isFree, LogInAgain(), AwaitSelection(),
          Until("play", CInGame::ClickPlay), AwaitGame(),
          // The same on the way to a new character.
          LeaveToCharacters(), AwaitSelection(), Until("a wish", AskForCreation),
          Until("the choice",
                [] {
                    const FrameId id = FindInPregame({PREGAME_CHILD_PVP_CHOICE});
                    if (id) FrameNotify(id, PVP_CHOICE_NOTIFY_DONE, 0);
                    return id != 0;
                }),
          becomeDeaf, LogOutByMenu(), isFree, LogInAgain(), AwaitSelection(), Until("play", CInGame::ClickPlay),
          AwaitGame()},
         {.entersGame = false});
}

TEST_F(SessionDeathTest, AStoreThatWasGivenUpCanBeOpenedAgain) {
    static constexpr auto find = [](i32 child) {
        const FrameId id = UiGameGetScreen(GAME_CHILD_STORE);
        return id ? FrameGetChild(id, child) : 0;
    };
    Play({AwaitSelection(), Do([] { CInGame::Get().deafUntilMs = ~0u; }, 0), ClickInSelection(SELECT_STORE),
          Until("the wait", [] { return find(STORE_CHILD_START_WAIT) != 0; }),
          Do([] { FrameNotify(find(STORE_CHILD_START_WAIT), DLG_MSG_NOTIFY_BTN_2); }), AwaitSelection(),
          ClickInSelection(SELECT_STORE), Do([] { EXPECT_FALSE(find(STORE_CHILD_START_ERROR)); }, 10), Do([] {
              EXPECT_TRUE(find(STORE_CHILD_START_WAIT));
              CInGame::Get().deafUntilMs = 0;
          }),
          Until("its pages", [] { return !find(STORE_CHILD_START_WAIT); }),
          Do([] { EXPECT_FALSE(find(STORE_CHILD_START_ERROR)); })},
         {.entersGame = false});
}

// The menu can be opened while the game is still silent about waiting.
TEST_F(SessionDeathTest, TheGameMenuDoesntShutOutTheLogin) {
    static constexpr auto findMenu = [] { return FrameGetChild(FrameGetChild(FRAME_ROOT, 0), UI_ROOT_GAME_MENU); };
    Play({LeaveToCharacters(), AwaitSelection(), Do([] { SetNetwork(false); }), Until("play", CInGame::ClickPlay),
          Do([] { PressKey(GAME_MENU_KEY); }, 0), Answer(GAME_CHILD_CONNECT_ERROR, UI_ERROR_NOTIFY_CLOSED), Do([] {
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_LOGIN);
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(findMenu());
          })});
}

TEST_F(SessionDeathTest, WhoLogsOutOnTheWayBackIntoHisGameSeesTheLogin) {
    Play({Do([] { GetRealmPlayer().session->End(); }), Answer(GAME_CHILD_RECONNECT, RECONNECT_NOTIFY_YES),
          LogOutByMenu(), Do([] { EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_LOGIN); }),
          Answer(GAME_CHILD_RECONNECT_LOGIN, RECONNECT_NOTIFY_YES), AwaitGame(),
          Do([] { EXPECT_EQ(MissionCliGetMapId(), MISSION); })},
         {.mapId = MISSION});
}

TEST_F(SessionDeathTest, FriendsDontSeeWhoHasStayedAtTheSelection) {
    Play({LeaveToCharacters(), AwaitSelection(), Until("play", CInGame::ClickPlay),
          Until("the wait",
                [] {
                    const FrameId id = UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT);
                    if (id) FrameNotify(id, DLG_MSG_NOTIFY_BTN_2);
                    return id != 0;
                }),
          Do([] {}, 30), Do([] {
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
              EXPECT_EQ(GetAnna().onlineStatus, u32{FRIEND_STATUS_OFFLINE});
          })});
}

static GameStep CreateZora() {
    return Do(
        [] {
            constexpr u32 WARDEN = 1;
            MissionCliCreateCharacter(u"Zora Newly", {CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, WARDEN)});
        },
        0);
}

TEST_F(SessionDeathTest, WhoDoesntWaitForTheFirstGameOfANewCharacterSeesTheSelection) {
    Play({AwaitSelection(), OpenCreation(), CreateZora(),
          Until("the wait",
                [] {
                    const FrameId id = UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT);
                    if (id) FrameNotify(id, DLG_MSG_NOTIFY_BTN_2);
                    return id != 0;
                }),
          AwaitSelection(), Do([] { EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT); }),
          Until("play", [] { return CInGame::ClickPlayAs(u"Zora Newly"); }), AwaitGame()},
         {.entersGame = false});
}

TEST_F(SessionDeathTest, WhoLogsOutBeforeTheFirstGameOfANewCharacterSeesTheLogin) {
    Play({AwaitSelection(), OpenCreation(), CreateZora(),
          Until("the wait",
                [] {
                    if (!UiGameGetScreen(GAME_CHILD_TRAVEL_WAIT)) return false;
                    CInGame::Get().deafUntilMs = ~0u;
                    return true;
                }),
          LogOutByMenu(), Do([] { EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_LOGIN); })},
         {.entersGame = false});
}

TEST_F(SessionDeathTest, WhoHasOnlyAKeyboardLogsOut) {
    std::vector<GameStep> steps = {Do([] {}, 60), Do([] { PressKey(GAME_MENU_KEY); }, 21)};
    for (u32 press = 0; press < 3; ++press)
        steps.push_back(Do(
            [] {
                if (UiGetState() == UI_STATE_GAME) PressKey(KEY_ENTER);
            },
            27));
    steps.push_back(Do([] { EXPECT_NE(UiGetState(), UI_STATE_GAME) << "Enter each 0.9 s"; }));
    Play(steps, {.mapId = MISSION});
}
