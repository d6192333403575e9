#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlProgress.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrKey.h"
#include "Game/Char/CharConst.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Graphics/GrMaterial.h"
#include "Image/ImgFormat.h"
#include "Interface/UiRun.h"
#include "Map/MapApi.h"
#include "Net/NetCharacter.h"
#include "Net/NetEvent.h"
#include "Pregame/Character/UiChModel.h"
#include "Pregame/Character/UiChSummary.h"
#include "Pregame/Loading/LdFrame.h"
#include "Pregame/Scene/UiPvpChoice.h"
#include "Pregame/Scene/UiReconnect.h"
#include "Screens/UiRoot.h"
#include "Text/ConstFile.h"
#include "Text/ConstLook.h"
#include "Ui/Controls/UiCardSelect.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiScreens.h"

namespace {

class PregameDeathTest : public UiRunDeathTest {};

FrameId s_dialogId, s_gameId, s_windowId;
CharacterPlayInfo s_played;

// Stand for the screens of the game.
u32 ScreenProc(const FrameHdr* hdr, const void* msg, void* out) {
    return FrameDefProc(hdr, msg, out);
}

// Stands for the creation of characters, which the player gives up.
CharCreateParam s_created;
u32 CreationProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) {
        s_created = *static_cast<const FrameMsgCreate*>(msg)->createParam.As<const CharCreateParam>();
        FrameSubscribeMsg(hdr->frameId, UI_MSG_CHAR_CREATE_QUERY_CANCELLED);
    }
    if (hdr->msgId == UI_MSG_CHAR_CREATE_QUERY_CANCELLED) *static_cast<u32*>(out) = 1;
    return FrameDefProc(hdr, msg, out);
}

FrameId Scene(i32 childCode) {
    return FrameGetChild(FrameGetChild(s_gameId, GAME_CHILD_PREGAME), childCode);
}

void LogIn() {
    UiScreenSetProc(UI_SCREEN_LOGIN, ScreenProc);
    UiScreenSetProc(UI_SCREEN_CHAR_SELECT, ScreenProc);
    s_gameId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiGameFrameProc);
    EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_LOGIN);
    NetLogin login{};
    login.territories[0] = 1;  // an account that may play
    FrameNotify(Scene(PREGAME_CHILD_LOGIN), LOGIN_NOTIFY_DONE, &login);
    EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
}

void AskForCreation(u32 option) {
    const CharSelectSlot empty{};
    FrameNotify(Scene(PREGAME_CHILD_CHAR_SELECT), CHAR_SELECT_NOTIFY_ADD, &empty);
    FrameNotify(Scene(PREGAME_CHILD_CHAR_SELECT), CHAR_SELECT_NOTIFY_CREATE, 0);
    EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_CREATE_PREPARE);
    FrameNotify(Scene(PREGAME_CHILD_PVP_CHOICE), PVP_CHOICE_NOTIFY_DONE, option);
    EXPECT_TRUE(FrameGetChild(s_gameId, GAME_CHILD_CREATION_WAIT));
}
void AnswerRequest(u32 code) {
    const UiMsgConnectResult result{code, {}, 0};
    FrameBroadcastMsg(UI_MSG_CONNECT_RESULT, &result);
}

void AddCards(std::initializer_list<GrColor> colors) {  // the green ones can't be chosen
    for (const GrColor color : colors) {
        const HGrMaterial material = GrBuildSolidMaterial(color);
        UiCardSelectAdd(s_dialogId, color != 0xFF00FF00, material);
        HandleClose(material);
    }
}

}  // namespace

TEST_F(PregameDeathTest, ShowsTheLoadingScreen) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              const UiMsgMapChange change{0, 0, 0};
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, LdFrameProc, &change);
              const FrameId game = FrameCreate(s_stageId, FRAME_STYLE_FILL, 1, ScreenProc);
              s_windowId = FrameCreate(game, FRAME_STYLE_POPUP, 0, ScreenProc);
              FrameCreate(FRAME_ROOT, FRAME_STYLE_POPUP, FRAME_CHILD_TIP, ScreenProc);
          },
          [] {},
          [] {
              constexpr i32 PROGRESS = 2, MISSION = 3, STATUS = 4;
              for (const FrameId id : {s_windowId, FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP)})
                  EXPECT_EQ(FrameGetOpacity(id), 0);  // they would lie on the picture
              const auto getText = [](i32 child) {
                  TArray<char16_t> text;
                  CtlTextGetText(FrameGetChild(s_dialogId, child), &text);
                  return std::u16string(text.begin());
              };
              EXPECT_EQ(getText(MISSION), u"Tarn Landing");
              EXPECT_EQ(getText(STATUS), u"Loading …");
              EXPECT_EQ(CtlProgressGetValue(FrameGetChild(s_dialogId, PROGRESS)), 100u);
              FrameSendMsg(s_dialogId, LD_MSG_FINISH);
          }});
}

// Who travels within a map sees it from above.
TEST_F(PregameDeathTest, ShowsTheMapThatStaysWhileItLoads) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              EXPECT_TRUE(MapOpenOrCreate(ConstFileName(FILE_MAP)));
              const UiMsgMapChange change{0, 1, 0};
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, LdFrameProc, &change);
          },
          [] { FrameDestroy(s_dialogId); }, [] { MapDestroy(); }});
}

// Not in the dark until its pictures have come.
TEST_F(PregameDeathTest, ShowsTheWholeValleyFromTheFirstPicture) {
    if (RunsInOwnFolder(true)) return;
    static const auto getSky = [] {
        std::vector<GrColor> screen(DIMS.x * DIMS.y);
        EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, DIMS, screen.data()));
        return static_cast<i32>(screen[DIMS.x * DIMS.y / 8 + DIMS.x / 4] >> 8 & 0xFF);
    };
    static i32 s_first;
    Play({[] {
              s_beforeFrame = LogIn;
              s_isWaiting = [] {
                  s_first = getSky();
                  s_isWaiting = nullptr;
                  return true;
              };
          },
          [] { EXPECT_NEAR(s_first, getSky(), 25); }});
}

TEST_F(PregameDeathTest, AsksWhetherToReturnToAGame) {
    Play({[] {
              const ReconnectParam param{true, TextEncodeId(47342)};
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 0, DlgReconnectProc, &param);
          },
          [] { EXPECT_TRUE(PictureLooksLike("Interface", "Reconnect", DIMS)); }});
}

TEST_F(PregameDeathTest, LeadsFromTheLoginThroughAGameBackToTheCharacters) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              UiScreenSetProc(UI_SCREEN_GAME_VIEW, ScreenProc);
              LogIn();
          },
          [] {
              FrameNotify(Scene(PREGAME_CHILD_CHAR_SELECT), CHAR_SELECT_NOTIFY_PLAY, &s_played);
              EXPECT_TRUE(FrameGetChild(s_gameId, GAME_CHILD_TRAVEL_WAIT));
              EXPECT_FALSE(FrameIsEnabled(Scene(PREGAME_CHILD_CHAR_SELECT)));

              const UiMsgMapChange change{0, 0, 0};
              FrameBroadcastMsg(UI_MSG_MAP_CHANGE_START, &change);
              EXPECT_EQ(UiGetState(), UI_STATE_LOADING);
              UiMsgMapLoad load{};
              const ConstFileName file(FILE_MAP);
              load.fileName = file;
              FrameBroadcastMsg(UI_MSG_MAP_LOAD, &load);
              EXPECT_TRUE(load.isCreated);
          },
          [] {
              FrameBroadcastMsg(UI_MSG_AGENT_INIT);
              EXPECT_EQ(UiGetState(), UI_STATE_GAME);
              constexpr UiMsgGameLeave TO_CHARACTERS{true, true};
              FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &TO_CHARACTERS);
              EXPECT_EQ(UiGetState(), UI_STATE_GAME_LEAVING);
              constexpr u32 BY_PLAYER = NET_CANCELLED;
              FrameBroadcastMsg(UI_MSG_MISSION_RESET, &BY_PLAYER);
              EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
          }});
}

TEST_F(PregameDeathTest, LetsThePlayerChooseACard) {
    Play({[] {
              constexpr CardSelectParams PARAMS{0.6f, 0.6f, -0.2f, 0, 1, 5};
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiCardSelectProc, &PARAMS);
              AddCards({0xFFFF0000, 0xFF00FF00, 0xFF0000FF});
              UiCardSelectSelect(s_dialogId, 0);
          },
          [] {
              const auto press = [](u32 key) {
                  KeyOnDownEvent({key, 0, 0});
                  KeyOnUpEvent({key, 0, 0});
                  return UiCardSelectGetSelected(s_dialogId);
              };
              EXPECT_EQ(press(KEY_RIGHT), 2u);  // the one between can't be chosen
              EXPECT_EQ(press(KEY_RIGHT), 0u);
              EXPECT_EQ(press(KEY_LEFT), 2u);
              EXPECT_TRUE(UiCardSelectIsVisible(s_dialogId, 2));
              UiCardSelectEnable(s_dialogId, 2, false);
              EXPECT_EQ(UiCardSelectGetSelected(s_dialogId), 0u);

              // The first and the last of five would stand beside the screen: the row moves for the first.
              AddCards({0xFFFF00FF, 0xFF00FFFF});
              UiCardSelectSelect(s_dialogId, 1);
              EXPECT_TRUE(UiCardSelectIsVisible(s_dialogId, 4));
          },
          [] {}, [] { EXPECT_FALSE(UiCardSelectIsVisible(s_dialogId, 4)); }});
}

// The row still moves when the next key is pressed.
TEST_F(PregameDeathTest, ACardThatIsChosenInAHurryEndsInView) {
    static u32 s_untilMs;
    static const auto wait = [](u32 ms) {
        s_untilMs = TimeGetMs() + ms;
        s_isWaiting = [] { return static_cast<i32>(s_untilMs - TimeGetMs()) > 0; };  // the clock may begin anew
    };
    static const auto press = [](u32 key) {
        KeyOnDownEvent({key, 0, 0});
        KeyOnUpEvent({key, 0, 0});
    };
    Play({[] {
              constexpr CardSelectParams PARAMS{0.4f, 0.4f, 0, 1, 1, 8};  // as the selection of characters has them
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiCardSelectProc, &PARAMS);
              for (u32 i = 0; i < 10; ++i)
                  AddCards({0xFFFF0000});
              UiCardSelectSelect(s_dialogId, 0);
              wait(2000);
          },
          [] {
              press(KEY_LEFT);  // to the last one, and back
              press(KEY_RIGHT);
              wait(3000);
          },
          [] {
              EXPECT_EQ(UiCardSelectGetSelected(s_dialogId), 0u);
              EXPECT_TRUE(UiCardSelectIsVisible(s_dialogId, 0));
          }});
}

TEST_F(PregameDeathTest, CreatesCharactersAndComesBackFromIt) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
        UiScreenSetProc(UI_SCREEN_CHAR_CREATE, CreationProc);
        LogIn();
        AskForCreation(1);
        const UiMsgMapChange change{0, 0, 0};  // on the way to the server that creates characters
        FrameBroadcastMsg(UI_MSG_MAP_CHANGE_START, &change);
        FrameBroadcastMsg(UI_MSG_CHAR_CREATE_OPEN);
        EXPECT_EQ(UiGetState(), UI_STATE_CHAR_CREATE);
        EXPECT_EQ(s_created.isPvp, 1u);
        u32 slot;
        FrameSendMsg(s_created.pregameId, PREGAME_MSG_GET_CREATION_SLOT, {}, &slot);
        EXPECT_EQ(slot, 0u);

        FrameNotify(FrameGetChild(s_gameId, GAME_CHILD_CHAR_CREATE), CHAR_CREATE_NOTIFY_CANCELLED);
        constexpr u32 BY_PLAYER = NET_CANCELLED;
        FrameBroadcastMsg(UI_MSG_MISSION_RESET, &BY_PLAYER);
        EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_CREATE_PREPARE);
        FrameNotify(Scene(PREGAME_CHILD_PVP_CHOICE), PVP_CHOICE_NOTIFY_BACK);
        EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
    }});
}

// However the wish for a new character ends, the others can still be played.
TEST_F(PregameDeathTest, PlaysWithoutANewCharacter) {
    if (RunsInOwnFolder(true)) return;
    constexpr u32 ASKS_TO_TRY_AGAIN = 104;
    static const auto cancel = [] {
        FrameNotify(FrameGetChild(s_gameId, GAME_CHILD_CREATION_WAIT), DLG_MSG_NOTIFY_BTN_2);
    };
    static const auto tryAgain = [] {
        AnswerRequest(ASKS_TO_TRY_AGAIN);
        FrameNotify(FrameGetChild(s_gameId, GAME_CHILD_CONNECT_ERROR), UI_ERROR_NOTIFY_ACCEPTED);
        AnswerRequest(NET_SUCCESS);
        EXPECT_FALSE(FrameIsEnabled(Scene(PREGAME_CHILD_PVP_CHOICE)));  // until the creation opens
    };
    static constexpr void (*ENDS[])() = {
        [] { cancel(); },
        [] {
            tryAgain();
            cancel();
        },
        [] { AnswerRequest(NET_CANCELLED); },
        [] {
            AnswerRequest(NET_ERR_EDIT_ACCOUNT);
            const FrameId wizardId = FrameGetChild(s_gameId, GAME_CHILD_ACCOUNT_EDIT);
            FrameNotify(wizardId, ACCOUNT_WIZARD_NOTIFY_CLOSED);
            FrameDestroy(wizardId);
        },
        [] {  // the server is late, and the player has gone back
            FrameNotify(Scene(PREGAME_CHILD_PVP_CHOICE), PVP_CHOICE_NOTIFY_BACK);
            FrameBroadcastMsg(UI_MSG_CHAR_CREATE_OPEN);
        },
    };
    Play({[] {
        UiScreenSetProc(UI_SCREEN_ACCOUNT_EDIT, ScreenProc);
        for (const auto end : ENDS) {
            LogIn();
            AskForCreation(0);
            end();
            if (Scene(PREGAME_CHILD_PVP_CHOICE)) FrameNotify(Scene(PREGAME_CHILD_PVP_CHOICE), PVP_CHOICE_NOTIFY_BACK);
            EXPECT_EQ(UiGetState(), UI_STATE_PREGAME_CHAR_SELECT);
            const UiMsgMapChange change{0, 0, 0};
            FrameBroadcastMsg(UI_MSG_MAP_CHANGE_START, &change);
            EXPECT_EQ(UiGetState(), UI_STATE_LOADING);
            FrameDestroy(s_gameId);
        }
    }});
}

TEST_F(PregameDeathTest, ShowsTheCharactersOfTheAccount) {
    if (RunsInOwnFolder(true)) return;
    static CUiChModel* s_model;
    Play({[] {
              CpsStartup();
              LogIn();

              CharacterInfo anna{};
              StrCopy(anna.characterName, u"Anna", NET_NAME_CHARS);
              CharSummary summary;
              summary.appearance = CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, 1);
              summary.itemCount = 5;
              for (u32 piece = 0; piece < ARMOR_PIECES; ++piece)
                  summary.items[piece] = {ConstCompositeArmor(1, 0, static_cast<EConstArmor>(piece)), 5, 0};
              TArray<u8> bytes;
              CharSummaryEncode(summary, &bytes);
              anna.summaryBytes = bytes.Count();
              std::ranges::copy(bytes, anna.summary);
              s_model = new CUiChModel;
              s_model->AddRef();
              const CharSelectSlot slot{&anna, s_model};
              const FrameId selectionId = Scene(PREGAME_CHILD_CHAR_SELECT);
              FrameNotify(selectionId, CHAR_SELECT_NOTIFY_ADD, &slot);
              FrameNotify(selectionId, CHAR_SELECT_NOTIFY_FOCUS, u"Anna");
          },
          [] {
              const CUiChModel::Heights heights = s_model->GetHeightRange();
              EXPECT_GT(heights.current, 50);  // it stands there
              EXPECT_LT(heights.smallest, heights.tallest);
              const FrameId selectionId = Scene(PREGAME_CHILD_CHAR_SELECT);
              FrameNotify(selectionId, CHAR_SELECT_NOTIFY_REMOVE, u"Bjarne");  // whom nobody knows
              FrameNotify(selectionId, CHAR_SELECT_NOTIFY_REMOVE, u"Anna");
              s_model->Release();
          }});
}
