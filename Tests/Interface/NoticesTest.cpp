#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlProgress.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Account/AccountWire.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyWire.h"
#include "Game/UiMsg.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Text/TextId.h"

// What the HUD tells the player about the map and the mission.

namespace {

class NoticesDeathTest : public InGameDeathTest {};

FrameId Find(std::initializer_list<i32> path) {  // of child codes, from the view
    FrameId id = GetGameView();
    for (const i32 code : path)
        id = id ? FrameGetChild(id, code) : 0;
    return id;
}
bool IsInFull(FrameId id) {
    return id && FrameIsVisible(id) && FrameGetOpacity(id) == 1;
}
std::u16string Read(FrameId textId) {
    TArray<char16_t> text;
    CtlTextGetText(textId, &text);
    return text.IsEmpty() ? u"" : text.Data();
}
template <std::size_t N>
void Write(char16_t (&coded)[N], const char16_t* text) {
    StrCopy(coded, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}), N);
}
void Blurb(const char16_t* text, u32 flags) {
    CharMsgBlurb blurb{.flags = flags};
    if (text) Write(blurb.text, text);
    ClientReceive(blurb);
}

std::optional<UiMsgDistrict> s_travel;
u32 TravelWatcherProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != UI_MSG_TRAVEL) return FrameDefProc(hdr, msg, out);
    s_travel = *static_cast<const UiMsgDistrict*>(msg);
    return 0;
}

}  // namespace

TEST_F(NoticesDeathTest, NameTheMapAndTakeTurns) {
    Play({Do([] { GmViewNameMap(GetGameView()); }),  // again: it may be over before all texts have come
          Until("the name",
                [] {
                    return IsInFull(Find({CONTROL_MAP_LABEL, 1}));
                }),
          Do([] {
              EXPECT_TRUE(Read(Find({CONTROL_MAP_LABEL, 0})) == u"Tarn Landing");
              MissionMsgNotify notice{.codedText = {}};
              Write(notice.codedText, u"The gate is open.");
              ClientReceive(notice);
              Blurb(u"Into the Hollow", 1);
              Blurb(u"Follow the path along the lake until you reach the old bridge.", 0);
              EXPECT_FALSE(FrameIsShown(Find({CONTROL_BLURB, 0})));
          }),
          Until("the notice",
                [] {
                    return IsInFull(Find({CONTROL_NOTIFY_TEXT, 0}));
                }),
          Until("the blurb",
                [] {
                    return IsInFull(Find({CONTROL_BLURB, 0}));
                }),
          Do([] { Blurb(nullptr, 0); }), Until("all are gone", [] {
              return !Find({CONTROL_MAP_LABEL}) && !Find({CONTROL_NOTIFY_TEXT, 0}) &&
                     !FrameIsShown(Find({CONTROL_BLURB, 0}));
          })});
}

TEST_F(NoticesDeathTest, AnnounceUnlocksOneAfterTheOther) {
    constexpr i32 NAME = 5;
    static const auto getShown = [] {
        const FrameId queueId = Find({CONTROL_UNLOCK_BLURB});
        return FrameGetRelative(queueId, FRAME_REL_CHILD_FIRST);
    };
    const auto isShown = [] { return IsInFull(getShown()); };
    const GameStep dismiss = Do([] { FrameDestroy(getShown()); });
    Play({Do([] {
              ClientReceive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = 1});
              ClientReceive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_MAP, .unlock = 1});
              const CharHeroData hero{.hero = 1, .appearance = 0x03100441};
              FrameBroadcastMsg(UI_MSG_UNLOCK_HERO, &hero);
              ClientReceive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_ITEM, .unlock = 1});  // without texts or picture
          }),
          Until("the skill", isShown), dismiss, Until("the map", isShown),
          Do([] { EXPECT_TRUE(Read(FrameGetChild(getShown(), NAME)) == u"Tarn Hollow"); }), dismiss,
          Until("the hero", isShown), dismiss, Until("the item", isShown), dismiss,
          Do([] { EXPECT_FALSE(Find({CONTROL_UNLOCK_BLURB})); })});
}

// At the end of a mission all of them come at once, and the way back counts down.
TEST_F(NoticesDeathTest, LeaveRoomForEachOtherWhenAMissionIsDone) {
    static const auto getAll = [] {
        const FrameId unlockId = Find({CONTROL_UNLOCK_BLURB});
        return std::array{Find({CONTROL_MISSION_STATUS, 0, 1}), Find({CONTROL_REDIRECT}),
                          unlockId ? FrameGetRelative(unlockId, FRAME_REL_CHILD_FIRST) : 0,
                          DialogGetFrame(GetGameView(), DLG_SKILL_CAPTURE)};
    };
    Play({Do([] {
              PartyMsgEntry entry{.codedText = {}, .word = 0, .seconds = 60, .hasCancelButton = 0};
              Write(entry.codedText, u"Your party goes back to the quay.");
              ClientReceive(entry);
              ClientReceive(PartyMsgRedirect{.isOffered = 1});
              ClientReceive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = 1});
              ClientReceive(CharMsgSkillCapture{
                  .bossCount = 1, .bosses = {CharCliAgentGetControlled()}, .skillCount = 1, .skills = {3}});
          }),
          Until("all of them", [] { return std::ranges::all_of(getAll(), IsInFull); }), Do([] {
              const auto all = getAll();
              for (const FrameId a : all)
                  for (const FrameId b : all) {
                      Size2f sizeA, sizeB;
                      FrameGetGeometry(a, nullptr, &sizeA);
                      FrameGetGeometry(b, nullptr, &sizeB);
                      const Coord2f apart = GetMiddle(a) - GetMiddle(b);
                      EXPECT_TRUE(a == b || 2 * std::abs(apart.x) >= sizeA.width + sizeB.width ||
                                  2 * std::abs(apart.y) >= sizeA.height + sizeB.height)
                          << FrameGetChildCode(a) << " lies on " << FrameGetChildCode(b);
                  }
          })},
         {.mapId = 1, .dims = {1280, 720}});
}

TEST_F(NoticesDeathTest, CountTheHitsOfEachSkillAndForgetTheOldest) {
    constexpr i32 NAME = 1, COUNT = 2;
    static const auto hit = [](std::initializer_list<u32> skills) {
        for (const u32 skill : skills) {
            const UiMsgDamage damage{10, skill};
            FrameBroadcastMsg(UI_MSG_DAMAGE_TAKEN, &damage);
        }
    };
    static std::u16string s_second;
    Play({Do([] {}),
          Do(
              [] {
                  hit({1, 0, 2, 3});
              },
              1),
          Do([] {
              s_second = Read(Find({CONTROL_DAMAGE_MONITOR, 1, NAME}));
              hit({1, 1, 3, 4});
          }),
          Do([] {
              EXPECT_TRUE(Read(Find({CONTROL_DAMAGE_MONITOR, 0, COUNT})) == u"3×");
              EXPECT_FALSE(Read(Find({CONTROL_DAMAGE_MONITOR, 1, NAME})) == s_second);
              EXPECT_FALSE(Find({CONTROL_DAMAGE_MONITOR, 3}));
          }),
          Until("they fade", [] {
              return FrameGetOpacity(Find({CONTROL_DAMAGE_MONITOR, 0})) == 0;
          })});
}

TEST_F(NoticesDeathTest, CountDownAndGaugeTheMission) {
    constexpr i32 REDIRECT = 2, TIME = 3, PROGRESS = 7;
    static const auto redirect = [](const char16_t* text) {
        MissionMsgRedirect message{.codedText = {}, .word = 0, .tournamentId = 5, .seconds = 20, .flags = 3};
        if (text) Write(message.codedText, text);
        ClientReceive(message);
    };
    Play({Do([] {
              redirect(u"Your match is about to begin.");
              MissionMsgProgress progress{};
              progress.progressId = PROGRESS;
              progress.value = 0.25f;
              progress.colorA = 0xFF60A040;
              progress.colorB = 0xFFA68D5B;
              Write(progress.codedContent, u"The Bridge");
              ClientReceive(progress);
          }),
          Until("it counts",
                [] {
                    return Read(Find({CONTROL_MISSION_STATUS, 0, REDIRECT, TIME})).starts_with(u"00:1");
                }),
          Until("the gauge",
                [] {
                    return IsInFull(Find({CONTROL_MISSION_PROGRESS, PROGRESS}));
                }),
          Do([] {
              EXPECT_EQ(CtlProgressGetValue(Find({CONTROL_MISSION_PROGRESS, PROGRESS, 0})), 512u);
              redirect(nullptr);
              EXPECT_FALSE(Find({CONTROL_MISSION_STATUS, 0, REDIRECT}));
              ClientReceive(MissionMsgProgressGone{.progressId = PROGRESS});
          }),
          Until("it goes", [] {
              return !Find({CONTROL_MISSION_PROGRESS, PROGRESS});
          })});
}

TEST_F(NoticesDeathTest, TellMembersWhatTheirLeaderHasChosen) {
    constexpr i32 PARTY = 1, TEXT = 4;
    static const auto tell = [](u32 isActive, u32 entering) {
        ClientReceive(PartyMsgOwn{
            .party = PartyCliGetPartyId(), .isLeader = 0, .isActive = isActive, .mode = 0, .entering = entering});
    };
    Play({Do([] {
        tell(1, 0);
        EXPECT_TRUE(Find({CONTROL_MISSION_STATUS, 0, PARTY}));
        PartyMsgEntry entry{.codedText = {}, .word = 0, .seconds = 20, .hasCancelButton = 0};
        Write(entry.codedText, u"Your party waits for another one.");
        ClientReceive(entry);
        tell(0, 1);
        EXPECT_EQ(Read(Find({CONTROL_MISSION_STATUS, 0, PARTY, TEXT})), u"Your party waits for another one.");
        tell(0, 0);
        EXPECT_FALSE(Find({CONTROL_MISSION_STATUS, 0, PARTY}));
    })});
}

TEST_F(NoticesDeathTest, OfferOtherDistricts) {
    constexpr i32 LIST = 0, DIALOG = 1, QUESTION = 2, DIALOG_OK = 0, DIALOG_REGION = 4;
    static const auto list = [] { return Find({CONTROL_DISTRICT, LIST}); };
    static const auto choose = [](FrameId listId, u32 index) {
        CtlDropListCloseList(listId);
        CtlDropListSelect(listId, index);
        FrameNotify(listId, CTL_DROPLIST_NOTIFY_SELECT, index);
    };
    Play({Do([] {
              FrameSubclass(FrameGetParent(GetGameView()), TravelWatcherProc);
              ClickOn(list());
              EXPECT_FALSE(FrameIsEnabled(list()));  // while the districts are counted
          }),
          Until("they are", [] { return CtlDropListIsOpen(list()); }), Do([] {}), Do([] {
              ASSERT_EQ(CtlDropListGetSelection(list()), 1u);
              choose(list(), 1);  // where she is
              EXPECT_FALSE(Find({CONTROL_DISTRICT, QUESTION}));
              choose(list(), 0);
          }),
          Do([] {
              ClickOn(Find({CONTROL_DISTRICT, QUESTION, DLG_MSG_CHILD_BTN_4}));
              EXPECT_EQ(CtlDropListGetSelection(list()), 1u);
              choose(list(), CtlDropListGetItemCount(list()) - 1);
              choose(Find({CONTROL_DISTRICT, DIALOG, DIALOG_REGION}), 1);
          }),
          Do([] {
              EXPECT_FALSE(s_travel);
              ClickOn(Find({CONTROL_DISTRICT, DIALOG, DIALOG_OK}));
              ASSERT_TRUE(s_travel);
              EXPECT_EQ(s_travel->territory, TERRITORY_EUROPE);
              EXPECT_FALSE(FrameIsEnabled(list()));
              FrameBroadcastMsg(UI_MSG_TRAVEL_CANCELLED);
              EXPECT_TRUE(FrameIsEnabled(list()));
              EXPECT_EQ(CtlDropListGetSelection(list()), 1u);
          })});
}

// The list opens by itself when the account server has answered, but not into a line that the player writes meanwhile.
TEST_F(NoticesDeathTest, ALateCountOfDistrictsLeavesTheChatAlone) {
    static const auto list = [] { return Find({CONTROL_DISTRICT, 0}); };
    Play({Do([] {
              CInGame::Get().deafUntilMs = PlatTimeMs() + 1000;
              ClickOn(list());
          }),
          Do([] {
              PressKey(KEY_ENTER);
              TypeText(u"Hello");
          }),
          Until("the districts are counted", [] { return FrameIsEnabled(list()); }), Do([] {}), Do([] {
              PressKey(KEY_ENTER);
              EXPECT_TRUE(TakeSent<ChatCmdSend>());
          })});
}
