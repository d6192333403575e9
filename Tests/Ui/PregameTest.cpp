#include "Frame/Controls/CtlBtn.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Net/NetEvent.h"
#include "Platform/PlatTime.h"
#include "Ui/Core/UiRoot.h"
#include "Ui/Core/UiScreens.h"
#include "Ui/Loading/LdFrame.h"
#include "Ui/Pregame/UiPvpChoice.h"
#include "Ui/Pregame/UiReconnect.h"
#include "Ui/UiRun.h"

namespace {

class PregameDeathTest : public UiRunDeathTest {};

FrameId s_dialogId, s_gameId;
CharacterPlayInfo s_played;

// Stand for the screens of the game.
u32 ScreenProc(const FrameHdr* hdr, const void* msg, void* out) {
    return FrameDefProc(hdr, msg, out);
}

FrameId Scene(i32 childCode) {
    return FrameGetChild(FrameGetChild(s_gameId, GAME_CHILD_PREGAME), childCode);
}

}  // namespace

TEST_F(PregameDeathTest, ShowsTheLoadingScreen) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              const UiMsgMapChange change{0, 0, 0};
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, LdFrameProc, &change);
          },
          [] {},
          [] {
              EXPECT_TRUE(PictureLooksLike("Ui", "Loading", DIMS));
              FrameSendMsg(s_dialogId, LD_MSG_FINISH);
          }});
}

TEST_F(PregameDeathTest, AsksWhetherToReturnToAGame) {
    Play({[] {
              const ReconnectParam param{true, TextEncodeId(47342)};
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 0, DlgReconnectProc, &param);
          },
          [] { EXPECT_TRUE(PictureLooksLike("Ui", "Reconnect", DIMS)); }});
}

TEST_F(PregameDeathTest, LeadsFromTheLoginThroughAGameBackToTheCharacters) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              for (const EUiScreen screen : {UI_SCREEN_LOGIN, UI_SCREEN_CHAR_SELECT, UI_SCREEN_GAME_VIEW})
                  UiScreenSetProc(screen, ScreenProc);
              s_gameId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiGameFrameProc);
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_LOGIN);

              const NetLogin login{};
              FrameNotify(Scene(PREGAME_CHILD_LOGIN), LOGIN_NOTIFY_DONE, &login);
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
          },
          [] {
              FrameNotify(Scene(PREGAME_CHILD_CHAR_SELECT), CHAR_SELECT_NOTIFY_PLAY, &s_played);
              EXPECT_TRUE(FrameGetChild(s_gameId, GAME_CHILD_TRAVEL_WAIT));
              EXPECT_FALSE(FrameIsEnabled(Scene(PREGAME_CHILD_CHAR_SELECT)));

              const UiMsgMapChange change{0, 0, 0};
              FrameBroadcastMsg(UI_MSG_MAP_CHANGE_START, &change);
              EXPECT_EQ(UiGetState(), UI_STATE_LOADING);
          },
          [] {
              FrameBroadcastMsg(UI_MSG_AGENT_INIT);
              EXPECT_EQ(UiGetState(), UI_STATE_GAME);
              constexpr u32 TO_CHARACTERS[] = {1, 1};
              FrameBroadcastMsg(UI_MSG_GAME_LEAVE, TO_CHARACTERS);
              EXPECT_EQ(UiGetState(), UI_STATE_GAME_LEAVING);
              constexpr u32 BY_PLAYER = NET_CANCELLED;
              FrameBroadcastMsg(UI_MSG_MISSION_RESET, &BY_PLAYER);
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
          }});
}

TEST_F(PregameDeathTest, LetsThePlayerChooseAKindOfCharacter) {
    static u32 s_start;
    s_isWaiting = [] { return s_start && PlatTimeMs() - s_start < 2500; };  // until the cards stand
    Play({[] {
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, PvpChoiceProc);
              s_start = PlatTimeMs();
          },
          [] { EXPECT_TRUE(PictureLooksLike("Ui", "PvpChoice", DIMS)); }});
}
