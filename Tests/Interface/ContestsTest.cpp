#include "Base/Time.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MissionWire.h"
#include "Game/UiMsg.h"
#include "Interface/Talking.h"
#include "Settings/Pref.h"
#include "Text/TextId.h"
#include "Windows/Tournament/AtnInternal.h"

// The ladder of the guilds, tournaments, and the credits.

namespace {

using ContestsDeathTest = InGameDeathTest;
using Texts = std::vector<std::u16string>;

// By child codes; a view counts as its page. 0: it isn't there.
FrameId Find(FrameId id, std::initializer_list<u32> path) {
    for (const u32 code : path) {
        if (id && FrameHasClass(id, CtlViewProc)) id = CtlViewGetPage(id);
        if (id) id = FrameGetChild(id, static_cast<i32>(code));
    }
    return id;
}
FrameId In(u32 dialog, std::initializer_list<u32> path) {
    return Find(DialogGetFrame(GetGameView(), dialog), path);
}
std::u16string Read(FrameId textId) {
    TArray<char16_t> text;
    if (textId) CtlTextGetText(textId, &text);
    return text.IsEmpty() ? u"" : text.Data();
}
std::vector<FrameId> GetItems(FrameId listId) {
    return GetChildren(FrameHasClass(listId, CtlViewProc) ? CtlViewGetPage(listId) : listId);
}
Texts ReadColumn(FrameId listId, i32 child) {
    Texts texts;
    for (const FrameId itemId : GetItems(listId))
        texts.push_back(Read(FrameGetChild(itemId, child)));
    return texts;
}

GameStep AskHerald(u32 answer) {
    return Do([answer] { ClickOn(GetAnswers()[answer]); });
}

// ---- The board ----
constexpr u32 BOARD_PAGES = 1, CYCLE_LIST = 1;
constexpr i32 ENTRY_RANK = 0, ENTRY_NAME = 2;

FrameId GetLadder(u32 cycle) {
    return Find(CtlPageGetPageFrame(In(DLG_FEAT_BOARD, {BOARD_PAGES}), static_cast<i32>(cycle)), {CYCLE_LIST});
}

// ---- The tournaments ----
enum EAtnChild : u32 { PARTIES, TOURNAMENTS };
enum EListChild : u32 { BTN_CLOSE, BTN_OPEN, LIST = 3 };
enum EPartiesChild : u32 { BTN_BACK = 1, INSTANCES = 4, MENU, PARTY_LIST };

FrameId GetTournaments() {
    return In(DLG_AUTO_TOURN, {TOURNAMENTS, LIST, 0});
}
FrameId GetRows(u32 category) {
    return In(DLG_AUTO_TOURN, {PARTIES, PARTY_LIST, 0, category, 1});
}
bool ShowsParties() {
    return In(DLG_AUTO_TOURN, {PARTIES}) && FrameIsShown(In(DLG_AUTO_TOURN, {PARTIES}));
}

void Announce(std::initializer_list<MissionTournament> tournaments) {
    ClientReceive(MissionMsgTournamentTable{.step = MISSION_TABLE_BEGIN});
    for (const MissionTournament& tournament : tournaments) {
        MissionMsgTournament message{};
        std::memcpy(message.words, &tournament, sizeof tournament);
        ClientReceive(message);
    }
    ClientReceive(MissionMsgTournamentTable{.step = MISSION_TABLE_END});
}
void TellParties(u32 tournamentId, u32 instance, std::vector<MissionMsgTournamentParty> parties) {
    MissionMsgTournamentParties table{.tournamentId = tournamentId, .instance = instance, .version = 1, .step = 0};
    ClientReceive(table);
    for (MissionMsgTournamentParty& party : parties) {
        party.tournamentId = tournamentId;
        party.instance = instance;
        ClientReceive(party);
    }
    table.step = MISSION_TABLE_END;
    ClientReceive(table);
}

}  // namespace

TEST_F(ContestsDeathTest, TheHeraldShowsTheLadder) {
    Play(
        {TalkTo(u"Herald"), Until("he offers both", [] { return GetAnswers().size() == 2; }), AskHerald(0),
         Until("this season", [] { return GetLadder(0) && GetItems(GetLadder(0)).size() == 3; }), Shot("Ladder"),
         Do([] {
             EXPECT_EQ(ReadColumn(GetLadder(0), ENTRY_NAME),
                       (Texts{u"Keepers Of The Tarn", u"The Ferry Folk", u"The Salt Road"}));
             const FrameId pagesId = In(DLG_FEAT_BOARD, {BOARD_PAGES});
             ClickOn(FrameGetChild(pagesId, ~2));
         }),
         Until("all seasons", [] { return GetItems(GetLadder(2)).size() == 8; }), Do([] {
             EXPECT_EQ(ReadColumn(GetLadder(2), ENTRY_RANK), (Texts{u"", u"", u"", u"#4", u"#5", u"#6", u"#7", u"#8"}));
             PointAt(GetMiddle(GetItems(GetLadder(2))[0]));
         }),
         Until("the tooltip", [] { return FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP) != 0; }), Shot("LadderMembers"),
         Do([] {
             constexpr i32 NAMES = 3, MEDAL = 0;
             const FrameId tipId = FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP);
             EXPECT_EQ(Read(FrameGetChild(tipId, NAMES + 4)), u"Ketil Ashby");
             EXPECT_TRUE(FrameGetChild(tipId, MEDAL));
         })});
}

TEST_F(ContestsDeathTest, TheHeraldKnowsTheTournaments) {
    Play({TalkTo(u"Herald"), Until("he offers both", [] { return GetAnswers().size() == 2; }), AskHerald(1),
          Until("the window", [] { return GetTournaments() != 0; }), Shot("Tournaments"), Do([] {
              EXPECT_EQ(GetItems(GetTournaments()).size(), 3u);
              ClickOn(In(DLG_AUTO_TOURN, {TOURNAMENTS, BTN_OPEN}));
              EXPECT_TRUE(ShowsParties());
          }),
          Until("its parties", [] { return GetRows(ATN_CATEGORY_2) && GetItems(GetRows(ATN_CATEGORY_2)).size() == 6; }),
          Shot("TournamentParties"), Do([] {
              ClickOn(In(DLG_AUTO_TOURN, {PARTIES, BTN_BACK}));
              EXPECT_FALSE(ShowsParties());
          })});
}

TEST_F(ContestsDeathTest, PartiesAreListedByTheStateOfTheRounds) {
    static constexpr u32 CUP = 5, EARLIER = 9;
    constexpr u32 REGISTRATION = 1, ROUND = 2;
    static MissionTournament s_cup{.tournamentId = CUP,
                                   .type = 1,
                                   .name = 60700,
                                   .description = TEXT_NONE,
                                   .startTime = 800'000'000,
                                   .endTime = 800'003'600,
                                   .nextTime = 800'001'800,
                                   .roundCount = 3,
                                   .roundKind = 0,
                                   .round = 1,
                                   .instanceCount = 2,
                                   .numberA = 4,
                                   .numberB = 20,
                                   .numberC = 0,
                                   .ticketCount = 1,
                                   .ticketType = 0,
                                   .period = ROUND};
    const auto party = [](const char16_t* name, i32 opponent, u32 isPlaying, u32 status) {
        MissionMsgTournamentParty told{};
        const u32 scores[2][6] = {{1, 0, 0, 0, 7, 12}, {2, 0, 0, 1, 1234, 3}};
        std::memcpy(told.scores, scores, sizeof scores);
        told.opponent = opponent;
        told.isCategory1 = isPlaying;
        told.status = status;
        StrCopy(told.name, name, arrsize(told.name));
        return told;
    };
    constexpr u32 OUT = 5, PLAYING = 4;
    const std::vector<MissionMsgTournamentParty> parties = {
        party(u"Ash", 3, 1, PLAYING),   party(u"Birch", 77, 1, PLAYING), party(u"Cedar", 4, 0, OUT),
        party(u"Dogwood", 0, 1, OUT),   party(u"Elm", 2, 1, OUT),        party(u"Fir", 0, 1, PLAYING),
        party(u"Ginkgo", 6, 1, PLAYING)};
    constexpr i32 NAME = 0, RESULTS = 2, POINTS = 3;

    Play({Do([] {
              MissionTournament earlier = s_cup;
              earlier.tournamentId = EARLIER;
              earlier.startTime -= 60;
              PrefSetValue(PREF_VALUE_AUTO_TOURN_PARTY_SORT, ATN_VIEW_PAIRS);
              Announce({s_cup, earlier});
              FrameBroadcastMsg(UI_MSG_TOURNAMENT_TOGGLE);
          }),
          Do([] {
              const std::vector<FrameId> items = GetItems(GetTournaments());
              ASSERT_EQ(items.size(), 2u);
              EXPECT_EQ(FrameGetChildCode(items[0]), static_cast<i32>(EARLIER));
              u32 selected = 0;
              EXPECT_TRUE(CtlFrameListGetSelection(GetTournaments(), &selected));
              EXPECT_EQ(selected, EARLIER);
              FrameBroadcastMsg(UI_MSG_TOURNAMENT_SHOW, &s_cup.tournamentId);
          }),
          Do([=] {
              EXPECT_FALSE(FrameIsShown(In(DLG_AUTO_TOURN, {PARTIES, BTN_BACK})));
              const auto wish = TakeSent<MissionCmdTournamentParties>();
              ASSERT_TRUE(wish);
              EXPECT_EQ(wish->tournamentId, CUP);
              EXPECT_EQ(wish->instance, 1u);
              TellParties(CUP, 1, parties);
          }),
          Shot("TournamentRound"), Do([] {
              // Of those who still play: pairs first, then those whose opponent doesn't name them.
              EXPECT_EQ(ReadColumn(GetRows(ATN_CATEGORY_1), NAME),
                        (Texts{u"Ash", u"Dogwood", u"Birch", u"Elm", u"Fir", u"Ginkgo"}));
              EXPECT_EQ(ReadColumn(GetRows(ATN_CATEGORY_1), RESULTS)[0], u"3 / 0 / 0");
              EXPECT_EQ(ReadColumn(GetRows(ATN_CATEGORY_1), POINTS)[0], u"3.123");
              EXPECT_EQ(ReadColumn(GetRows(ATN_CATEGORY_2), POINTS)[0], u"12.007");
              EXPECT_EQ(GetItems(GetRows(ATN_CATEGORY_2)).size(), 7u);

              CtlBtnClick(In(DLG_AUTO_TOURN, {PARTIES, PARTY_LIST, 0, ATN_CATEGORY_1, 0, 0}));
              EXPECT_TRUE(PrefGetFlag(PREF_FLAG_TOURNAMENT_COLLAPSE1));
              EXPECT_FALSE(FrameIsShown(GetRows(ATN_CATEGORY_1)));

              s_cup.period = REGISTRATION;
              Announce({s_cup});
              EXPECT_EQ(ReadColumn(GetRows(ATN_CATEGORY_NONE), NAME).size(), 7u);
              EXPECT_FALSE(FrameGetChild(GetItems(GetRows(ATN_CATEGORY_NONE))[0], POINTS));
              EXPECT_FALSE(FrameIsShown(In(DLG_AUTO_TOURN, {PARTIES, MENU})));
          }),
          Shot("TournamentRegistration"), Do([] {
              while (TakeSent<MissionCmdTournamentParties>()) {
              }  // it has asked again from time to time
              FrameNotify(In(DLG_AUTO_TOURN, {PARTIES, INSTANCES}), CTL_DROPLIST_NOTIFY_SELECT, 1);
              const auto wish = TakeSent<MissionCmdTournamentParties>();
              ASSERT_TRUE(wish);
              EXPECT_EQ(wish->instance, 2u);
              EXPECT_FALSE(GetRows(ATN_CATEGORY_NONE));
              Announce({});  // it is gone, and there is no way back to the list
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_AUTO_TOURN));
          })});
}

TEST_F(ContestsDeathTest, CreditsRollWhenTheTalkIsOver) {
    static FrameId s_rollId;
    Play({TalkTo(u"Guide"), Until("an answer", [] { return !GetAnswers().empty(); }),
          Do([] { ClientReceive(MissionMsgCredits{.chapter = 2}); }), Do([] {
              s_rollId = FrameGetChild(GetGameView(), CONTROL_CREDITS_ROLL);
              ASSERT_TRUE(s_rollId);
              EXPECT_FALSE(FrameIsShown(s_rollId));
              PressKey(KEY_ESCAPE);
          }),
          Do([] {
              EXPECT_FALSE(GetTalk());
              EXPECT_TRUE(FrameIsShown(s_rollId));
              ClientReceive(CharMsgService{.service = CHAR_TRANSACTION_BUY});
          }),
          Do([] {
              EXPECT_FALSE(FrameIsShown(s_rollId));
              DialogShow(GetGameView(), DLG_VENDOR, false);
          }),
          Do([] {
              EXPECT_TRUE(FrameIsShown(s_rollId));
              ClientReceive(CharMsgService{.service = CHAR_TRANSACTION_GUILD_ADJUST_FACTION});
          }),
          Do([] {
              ClientReceive(MissionMsgCredits{.chapter = 2});
              EXPECT_FALSE(FrameIsShown(s_rollId));
              DialogShow(GetGameView(), DLG_VENDOR_INTERACT, false);
          }),
          Do([] { EXPECT_TRUE(FrameIsShown(s_rollId)); })});
}

TEST_F(ContestsDeathTest, CreditsRollByOrCanBeRead) {
    Play({Do([] { ClientReceive(MissionMsgCredits{.chapter = 2}); }), Do([] {
              const FrameId rollId = FrameGetChild(GetGameView(), CONTROL_CREDITS_ROLL);
              ASSERT_TRUE(rollId);
              ASSERT_EQ(GetItems(FrameGetChild(rollId, 0)).size(), 4u);
          }),
          Do([] { TimeAdvanceContextClock(25'000); }), Do([] {
              EXPECT_TRUE(FrameGetChild(GetGameView(), CONTROL_CREDITS_ROLL));
              TimeAdvanceContextClock(200'000);
          }),
          Do([] {
              EXPECT_FALSE(FrameGetChild(GetGameView(), CONTROL_CREDITS_ROLL));
              ClientReceive(MissionMsgCredits{.chapter = 2});
          }),
          Do([] {
              EXPECT_TRUE(FrameGetChild(GetGameView(), CONTROL_CREDITS_ROLL));
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(FrameGetChild(GetGameView(), CONTROL_CREDITS_ROLL));
              FrameBroadcastMsg(UI_MSG_CREDITS_OPEN);
              const FrameId windowId = FrameGetChild(GetGameView(), CONTROL_CREDITS);
              ASSERT_TRUE(windowId);
              EXPECT_TRUE(GetItems(FrameGetChild(windowId, 0)).empty());
              FrameNotify(FrameGetChild(windowId, 1), CTL_DROPLIST_NOTIFY_SELECT, 1);
          }),
          Shot("Credits"), Do([] {
              constexpr i32 NAMES = 2, PAIRED_NAMES = 0x1000003;
              const std::vector<FrameId> categories =
                  GetItems(FrameGetChild(FrameGetChild(GetGameView(), CONTROL_CREDITS), 0));
              ASSERT_EQ(categories.size(), 4u);
              EXPECT_EQ(Read(FrameGetChild(categories[0], PAIRED_NAMES + 1)), u"Hedda");
              EXPECT_FALSE(FrameGetChild(categories[0], NAMES));
              EXPECT_EQ(Read(FrameGetChild(categories[1], NAMES + 2)),
                        u"Garrick, Elin and Rook, who never missed twice");
          })});
}
