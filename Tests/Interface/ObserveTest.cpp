#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Net/NetGame.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Core/UiError.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Observe/ObInternal.h"
#include "Windows/Observe/ObRandomPool.h"
#include "Windows/WorldMap/GmMapFog.h"

namespace {

using ObserveDeathTest = InGameDeathTest;

// ---- What is chosen for the player ----

TEST(ObRandomPool, OffersEveryNewGameOnceBeforeAnyComesAgain) {
    ObRandomPool pool;
    const u32 games[] = {1, 2, 3, 4};
    pool.Merge(games);
    std::vector<u32> first;
    for (u32 i = 0; i < arrsize(games); ++i)
        first.push_back(pool.Pick());
    EXPECT_TRUE(std::ranges::is_permutation(first, games));
    for (u32 i = 0, last = first.back(); i < 50; ++i) {
        const u32 next = pool.Pick();
        EXPECT_TRUE(std::ranges::count(games, next));
        EXPECT_NE(std::exchange(last, next), next);
    }
}

TEST(ObRandomPool, KeepsToGamesThatThereAreAndThatThePlayerWants) {
    ObRandomPool pool;
    EXPECT_EQ(pool.Pick(), 0u);
    const u32 games[] = {1, 2, 3}, fewer[] = {2}, others[] = {2, 5};
    pool.Merge(games);
    pool.Exclude({1, 3});
    EXPECT_EQ(pool.Pick(), 2u);
    EXPECT_EQ(pool.Pick(), 0u);  // not twice in a row
    pool.Exclude({});
    pool.Pick();
    pool.Merge(fewer);
    EXPECT_EQ(pool.Pick(), 2u);  // the others have ended
    pool.Merge(others);
    EXPECT_EQ(pool.Pick(), 5u);
}

// ---- The window ----

enum EWindow : u32 { LIST = 1, EMPTY, CLOSE, OBSERVE, AUTO };
enum ECard : u32 { TEAM1, TEAM2, MISSION = 3, TIME };

FrameId Find(FrameId id, std::initializer_list<u32> path) {
    for (const u32 code : path) {
        if (id && FrameHasClass(id, CtlViewProc)) id = CtlViewGetPage(id);
        if (id) id = FrameGetChild(id, static_cast<i32>(code));
    }
    return id;
}
FrameId In(std::initializer_list<u32> path) {
    return Find(DialogGetFrame(GetGameView(), DLG_OBSERVE_SELECT), path);
}
FrameId GetEntry(u32 category, u32 game) {
    return In({LIST, 0, category, 1, game});
}
std::u16string ReadText(FrameId id) {
    TArray<char16_t> text;
    CtlTextGetText(id, &text);
    return text.IsEmpty() ? u"" : text.Data();
}

MissionMsgObserveGame MakeGame(u32 gameKey, u32 kind, u32 minutes, u32 teamCount, u32 event = 0) {
    MissionMsgObserveGame game{.gameKey = gameKey,
                               .mapId = 1,
                               .minutes = minutes,
                               .kind = kind,
                               .event = event,
                               .teamCount = teamCount,
                               .teams = {}};
    const char16_t* const names[] = {u"Keepers Of The Tarn", u"The Ferry Folk"};
    for (u32 i = 0; i < 2; ++i) {
        StrCopy(game.teams[i].codedName, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, names[i]}}),
                arrsize(game.teams[i].codedName));
        game.teams[i].colorId = i + 1;
        game.teams[i].hasTabard = true;
        std::ranges::copy(
            i ? std::array{0x04u, 0x03u, 0xFEu, 3u, 1u, 5u, 1u} : std::array{0x84u, 0x93u, 0x2Cu, 1u, 0u, 12u, 2u},
            game.teams[i].tabard);
    }
    return game;
}
void ReceiveTable(std::initializer_list<MissionMsgObserveGame> games) {
    ClientReceive(MissionMsgObserveTable{.step = MISSION_TABLE_BEGIN});
    for (const MissionMsgObserveGame& game : games)
        ClientReceive(game);
    ClientReceive(MissionMsgObserveTable{.step = MISSION_TABLE_END});
}

TEST_F(ObserveDeathTest, GamesStandInCategoriesAndTheChosenOneOnItsCard) {
    constexpr u32 EVENTS = 0, GUILD_BATTLES = 3, EXPEDITIONS = 7;
    Play({Do([] { DialogShow(GetGameView(), DLG_OBSERVE_SELECT, true); }),
          Until("the realm has answered", [] { return FrameIsShown(In({EMPTY})) && !FrameIsEnabled(In({OBSERVE})); }),
          Shot("ObserveNothing"), Do([] {
              ReceiveTable(
                  {MakeGame(11, 2, 12, 2), MakeGame(12, 2, 3, 2), MakeGame(13, 1, 65, 1), MakeGame(14, 0, 1, 2, 2)});
          }),
          Until("the texts are there",
                [] {
                    return !ReadText(In({LIST, 1, TEAM1})).empty();
                }),
          Do([] {
              EXPECT_TRUE(GetEntry(EVENTS, 14));
              EXPECT_TRUE(GetEntry(EXPEDITIONS, 13));
              const FrameId games = In({LIST, 0, GUILD_BATTLES, 1});
              EXPECT_EQ(FrameGetChildCode(FrameGetRelative(games, FRAME_REL_CHILD_FIRST)), 12);  // began last
              EXPECT_TRUE(FrameIsEnabled(In({OBSERVE})));
              ClickOn(GetEntry(EXPEDITIONS, 13));
          }),
          Do([] {
              EXPECT_EQ(ReadText(In({LIST, 1, TEAM2})), u"The Wild");
              EXPECT_NE(ReadText(In({LIST, 1, TIME})).find(u"1 h"), std::u16string::npos);
          }),
          Shot("ObserveSelect"), Do([] {
              // A game that ends is no longer chosen; the next one is.
              ReceiveTable({MakeGame(11, 2, 13, 2), MakeGame(12, 2, 4, 2)});
              EXPECT_FALSE(GetEntry(EXPEDITIONS, 13));
              EXPECT_FALSE(In({LIST, 0, EVENTS}));
          }),
          Do([] {
              EXPECT_EQ(ReadText(In({LIST, 1, TEAM2})), u"The Ferry Folk");
              FrameNotify(In({LIST, 0, GUILD_BATTLES, 0}), UI_GROUP_HEADER_NOTIFY_OPEN, false);
              EXPECT_TRUE(PrefGetFlag(PREF_FLAG_OBSERVER_COLLAPSE1 + GUILD_BATTLES));
              std::vector<u32> expanded;
              FrameSendMsg(In({LIST}), OB_LIST_MSG_COLLECT, OB_GAMES_EXPANDED, &expanded);
              EXPECT_TRUE(expanded.empty());

              // While a new table arrives the old games can't be asked for.
              ClientReceive(MissionMsgObserveTable{.step = MISSION_TABLE_BEGIN});
              CtlBtnClick(In({OBSERVE}));
              EXPECT_FALSE(TakeSent<MissionCmdObserveJoin>());
              ReceiveTable({});
              EXPECT_TRUE(FrameIsShown(In({EMPTY})));
              EXPECT_FALSE(FrameIsEnabled(In({OBSERVE})));
          })},
         {.dims = {1024, 768}});
}

TEST_F(ObserveDeathTest, TheButtonOpensTheChosenGameAfterTheNextOneCouldNotBeWatched) {
    constexpr u32 GUILD_BATTLES = 3;
    static u32 s_chosen;
    const GameStep next = Do([] { FrameNotify(In({AUTO}), FRAME_NOTIFY_EX); });  // the time is up
    const GameStep untilRefused = Until("that game is over", [] { return FrameIsEnabled(In({OBSERVE})); });
    const GameStep watch = Do([] {
        CInGame::Get().sent.clear();
        CtlBtnClick(In({OBSERVE}));
        EXPECT_EQ(TakeSent<MissionCmdObserveJoin>().value().gameKey, s_chosen);
    });
    Play({Do([] { DialogShow(GetGameView(), DLG_OBSERVE_SELECT, true); }),
          Until("the realm has answered", [] { return FrameIsShown(In({EMPTY})); }), Do([] {
              ReceiveTable({MakeGame(11, 2, 12, 2), MakeGame(12, 2, 3, 2)});
              EXPECT_TRUE(CtlFrameListGetSelection(In({LIST, 0, GUILD_BATTLES, 1}), &s_chosen));
          }),
          next, untilRefused, watch, untilRefused, next, untilRefused, watch});  // each of the two has its turn
}

// ---- Watching ----

CTestPlayer* s_other;

FrameId GetObservedParties() {
    return Find(FrameGetChild(GetGameView(), CONTROL_OBSERVED_PARTIES), {0});
}

GameStep Open() {
    return Do([] { DialogShow(GetGameView(), DLG_OBSERVE_SELECT, true); });
}
GameStep Choose() {
    return Until("his game can be chosen", [] { return In({OBSERVE}) && FrameIsEnabled(In({OBSERVE})); });
}
GameStep Watch() {
    return Do([] { ClickOn(In({OBSERVE})); });
}
GameStep UntilWatching() {
    return Until("she watches him", [] {
        return MissionCliIsObserver() && GetGameView() && !UiGameGetScreen(GAME_CHILD_LOADING) &&
               AvGetViewAgent() == (*s_other)->agent->id;
    });
}
GameStep UntilHome() {
    return Until("she is home", [] {
        return !MissionCliIsObserver() && CInGame::IsInGame() && MissionCliGetMap() == MISSION_MAP_OUTPOST;
    });
}

void ExpectChannel(char16_t designator) {  // of a line without one
    PressKey(KEY_ENTER);
    TypeText(u"Hello");
    PressKey(KEY_ENTER);
    const std::optional<ChatCmdSend> sent = TakeSent<ChatCmdSend>();
    EXPECT_TRUE(sent && sent->text == designator + std::u16string(u"Hello"));
}

TEST_F(ObserveDeathTest, WhoWatchesSpeaksToTheOthersWhoDoAndAtHomeToAllAgain) {
    Play({Do([] { s_other = new CTestPlayer(GetRealm(), u"Corin Reedcutter", 1); }), Do([] { ExpectChannel(u'!'); }),
          Open(), Choose(), Watch(), UntilWatching(), Do([] {
              EXPECT_TRUE(GuildCliGetPlayerGuild()) << "whose channels are open to her, too";
              ExpectChannel(u'#');
              GetRealm().players.Remove(*s_other->GetAccount());
              delete std::exchange(s_other, nullptr);
          }),
          UntilHome(), Do([] { ExpectChannel(u'!'); })},
         {.dims = {1024, 768}});
}

TEST_F(ObserveDeathTest, APlayerWatchesThePartyOfAnotherAndComesHomeAfterIt) {
    Play({Do([] {
              s_other = new CTestPlayer(GetRealm(), u"Corin Reedcutter", 1);
              std::ranges::fill(GetRealmPlayer().sheet.explored, 0u);
          }),
          Open(), Choose(), Watch(), UntilWatching(),
          Do(
              [] {
                  EXPECT_FALSE(CharCliAgentGetControlled());
                  EXPECT_TRUE(GetObservedParties() && FrameIsShown(GetObservedParties()));
                  EXPECT_EQ(MissionCliGetReturnMap(), 0u);
                  const Coord2f corner = (*s_other)->zone->map.onWorldMap;
                  EXPECT_TRUE(MapIsExplored(corner + Coord2f{10, -10})) << "where he may lead her";
                  EXPECT_FALSE(MapIsExplored(corner - Coord2f{200, 0})) << "where she has never been";
                  PrefSetFlag(PREF_FLAG_OBSERVER_NEXT_MATCH, true);
              },
              30),
          Do([] {
              EXPECT_TRUE(GmCamGetMode(GM_CAM_MODE_OBSERVE_AUTO));
              ClickOn(Find(FrameGetChild(GetGameView(), CONTROL_OBSERVE_AUTO), {0}));
              EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_OBSERVE_AUTO));
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_OBSERVER_CAMERA));
              GmViewOnKeyCommand(GetGameView(), {CONST_KEY_OBSERVE, 0, 0});
          }),
          Do([] {  // she has seen enough
              const FrameId questionId = FrameGetChild(GetGameView(), CONTROL_ASK_RETURN_HOME);
              ASSERT_TRUE(questionId);
              CtlBtnClick(FrameGetChild(questionId, DLG_MSG_CHILD_BTN_6));
          }),
          UntilHome(), Do([] {
              constexpr u32 COUNTDOWN = 1;
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_MAP_WINDOW)) << "she had none open";
              EXPECT_TRUE(In({AUTO})) << "this one was";
              EXPECT_FALSE(In({AUTO, COUNTDOWN})) << "nobody is taken to the next match unasked";
              EXPECT_TRUE(PrefGetFlag(PREF_FLAG_OBSERVER_NEXT_MATCH));
          }),
          Open(), Choose(), Watch(), UntilWatching(),
          Do([] {  // and now he has gone
              GetRealm().players.Remove(*s_other->GetAccount());
              delete std::exchange(s_other, nullptr);
          }),
          UntilHome()},
         {.dims = {1024, 768}});
}

TEST_F(ObserveDeathTest, WhoClosesTheWindowWhileWatchingHasLeftTheGame) {
    Play({Do([] { s_other = new CTestPlayer(GetRealm(), u"Corin Reedcutter", 1); }), Open(), Choose(), Watch(),
          UntilWatching(), Do([] {
              const GameKey key = GetRealm().accounts.Find(u"anna@example.org")->key;
              EXPECT_TRUE(MissionCliReconnectRecordMatches(key));
              UiShutdown();
              EXPECT_FALSE(MissionCliReconnectRecordMatches(key));
              EndProgramRun();
          })});
}

// His game still runs when he has been logged out.
TEST_F(ObserveDeathTest, WhoIsRefusedTheWayHomeSeesTheLogin) {
    Play({Do([] { s_other = new CTestPlayer(GetRealm(), u"Corin Reedcutter", 1); }), Open(), Choose(), Watch(),
          UntilWatching(), Do([] {
              constexpr u32 NOT_IN_THE_REALM = 99;
              const UiMsgDistrict nowhere{
                  .mapId = NOT_IN_THE_REALM, .territory = NET_GAME_OWN_TERRITORY, .language = ~0u, .district = 0};
              FrameBroadcastMsg(UI_MSG_TRAVEL, &nowhere);
          }),
          Until("an error",
                [] {
                    const FrameId id = UiGameGetScreen(GAME_CHILD_CONNECT_ERROR);
                    if (id) FrameNotify(id, UI_ERROR_NOTIFY_CLOSED);
                    return id != 0;
                }),
          Do([] {}, 30),
          Do([] { EXPECT_NE(UiGetState(), UI_STATE_PREGAME_CHAR_CREATE_PREPARE) << "as if she had no characters"; })});
}

// ---- The party may move on ----

TEST_F(ObserveDeathTest, OnlyTheLeaderAcceptsTheWayOn) {
    static constexpr i32 BUTTON = 0;
    const auto getButton = [] { return Find(FrameGetChild(GetGameView(), CONTROL_REDIRECT), {BUTTON}); };
    Play({Do([] { ClientReceive(PartyMsgRedirect{.isOffered = 1}); }, 30), Shot("Redirect", CONTROL_REDIRECT), Do([=] {
              ASSERT_TRUE(getButton());
              EXPECT_TRUE(FrameIsShown(getButton()));
              ClickOn(getButton());
              EXPECT_TRUE(TakeSent<PartyCmdAcceptRedirect>());
              ClientReceive(
                  PartyMsgOwn{.party = PartyCliGetPartyId(), .isLeader = 0, .isActive = 0, .mode = 0, .entering = 0});
              EXPECT_FALSE(FrameIsShown(getButton()));
          }),
          Shot("RedirectOfMember", CONTROL_REDIRECT)},
         {.dims = {1024, 768}});
}

}  // namespace
