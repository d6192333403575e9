#include <optional>
#include <span>

#include "Base/Key.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/FrKey.h"
#include "Game/Char/CharConst.h"
#include "Game/Mission/CharSummary.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Interface/Hands.h"
#include "Interface/UiRun.h"
#include "Net/NetCharacter.h"
#include "Net/NetEvent.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Net/RealmTest.h"
#include "Platform/PlatTime.h"
#include "Pregame/Character/ChSlots.h"
#include "Pregame/Character/CrContext.h"
#include "Pregame/Character/UiChDelete.h"
#include "Pregame/Character/UiChInfo.h"
#include "Pregame/Character/UiChRename.h"
#include "Pregame/Character/UiChSelect.h"
#include "Pregame/Character/UiCharCreate.h"
#include "Ui/Controls/UiCardSelect.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "View/CpsApi.h"

// What the account server says of the characters reaches the client by these.
void NetCharacterAdd(const CharacterInfo& info);
void NetCharacterSetAll(std::span<const CharacterInfo> characters, const char16_t* current);

namespace {

class CharacterDeathTest : public UiRunDeathTest {};

FrameId s_dialogId;

CharacterInfo MakeCharacter(const char16_t* name, u32 profession, bool isPvp) {
    CharSummary summary;
    summary.appearance = CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, static_cast<i32>(profession)) |
                         CharCliAppearanceSet(CHAR_APPEARANCE_SEX, profession & 1);
    summary.isPvp = isPvp;
    summary.level = 3 + profession;
    TArray<u8> bytes;
    CharSummaryEncode(summary, &bytes);
    CharacterInfo info{};
    StrCopy(info.characterName, name, arrsize(info.characterName));
    info.summaryBytes = bytes.Count();
    std::ranges::copy(bytes, info.summary);
    return info;
}

void SetCharacters() {
    const CharacterInfo characters[] = {MakeCharacter(u"Mira Of The Tarn", 1, false),
                                        MakeCharacter(u"Anselm Reed", 3, true)};
    NetCharacterSetAll(characters, u"Mira Of The Tarn");
}

}  // namespace

TEST_F(CharacterDeathTest, ShowsTheCharactersOfTheAccount) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              SetCharacters();
              s_beforeFrame = [] { s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiChSelectProc); };
          },
          [] {
              constexpr i32 PLAY = 7, CREATE = 10, CREATE_NO_CHAR = 11, INFO = 14;
              const auto isUsable = [](i32 child) {
                  const FrameId id = FrameGetChild(s_dialogId, child);
                  return FrameIsShown(id) && FrameIsEnabled(id);
              };
              const auto getInfo = [](u32 msgId) {
                  i32 answer = 0;
                  FrameSendMsg(FrameGetChild(s_dialogId, INFO), msgId, {}, &answer);
                  return answer;
              };
              EXPECT_TRUE(isUsable(PLAY));
              EXPECT_FALSE(isUsable(CREATE));  // both slots are taken
              EXPECT_FALSE(getInfo(CH_INFO_MSG_IS_PVP));
              FrameSendMsg(s_dialogId, CHAR_SELECT_MSG_SELECT, u"Anselm Reed");
              EXPECT_TRUE(getInfo(CH_INFO_MSG_IS_PVP));
              EXPECT_EQ(getInfo(CH_INFO_MSG_GET_PROFESSION), 3);
              FrameSendMsg(s_dialogId, CHAR_SELECT_MSG_SELECT, u"Nobody");
              EXPECT_TRUE(isUsable(PLAY));
              FrameSendMsg(s_dialogId, CHAR_SELECT_MSG_SELECT);
              EXPECT_FALSE(isUsable(PLAY));
              EXPECT_FALSE(isUsable(CREATE_NO_CHAR));
          }});
}

TEST_F(CharacterDeathTest, HaveButtonsThatLieSideBySideInEverySize) {
    if (RunsInOwnFolder(true)) return;
    static const auto checkButtons = [] {
        constexpr i32 DELETE = 12, STATUS = 17;
        const auto getRect = [](i32 child) {
            Size2f size;
            const FrameId id = FrameGetChild(s_dialogId, child);
            FrameGetGeometry(id, nullptr, &size);
            const Coord2f corner = FrameMapPoint(id, {}, FRAME_ROOT);
            return Rect4f{corner.x, corner.y, corner.x + size.width, corner.y + size.height};
        };
        const Rect4f first = getRect(DELETE), second = getRect(STATUS);
        EXPECT_TRUE(first.right <= second.left || first.bottom >= second.top);
    };
    Play({[] {
              SetCharacters();
              s_beforeFrame = [] { s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiChSelectProc); };
          },
          [] {
              checkButtons();
              FrameSetResolutionStep(3);
          },
          [] {
              checkButtons();
              FrameSetResolutionStep(0);
          }});
}

TEST_F(CharacterDeathTest, AreStillChosenWhenNoNewOneWasMade) {
    if (RunsInOwnFolder(true)) return;
    constexpr i32 PLAY = 7, CREATE = 10;
    Play({[] {
              const CharacterInfo mira[] = {MakeCharacter(u"Mira Oak", 1, false)};
              NetCharacterSetAll(mira, u"");
              s_beforeFrame = [] { s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiChSelectProc); };
          },
          [] {
              ClickOn(FrameGetChild(s_dialogId, CREATE));
              FrameShow(s_dialogId, false);
          },
          [] {
              FrameShow(s_dialogId, true);
              const FrameId playId = FrameGetChild(s_dialogId, PLAY);
              EXPECT_TRUE(FrameIsShown(playId) && FrameIsEnabled(playId));
          }});
}

// The characters stay in their slots when others come and go.
TEST_F(CharacterDeathTest, KeepsThePlayersOrder) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
        const auto getOrder = [](u32 sort) {
            ChSlots slots = ChSlotsGet();
            ChSlotsSort(&slots, sort);
            std::u16string initials;
            for (const ChSlot& slot : slots)
                initials += slot.IsFree() ? u'-' : slot.info.characterName[0];
            return initials;
        };
        const CharacterInfo anselm = MakeCharacter(u"Anselm Reed", 3, false),
                            mira = MakeCharacter(u"Mira Oak", 1, true),
                            bertil = MakeCharacter(u"Bertil Vale", 2, false);
        const CharacterInfo first[] = {mira, anselm};
        NetCharacterSetAll(first, u"");
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"AM");
        EXPECT_EQ(getOrder(CH_SORT_NAME), u"AM");
        EXPECT_EQ(getOrder(CH_SORT_KIND), u"MA");

        PrefSetString(PREF_STRING_SLOT_ORDER, u"\x0202");  // both in the second slot
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"MA");
        EXPECT_EQ(std::u16string(PrefGetString(PREF_STRING_SLOT_ORDER)), u"\x0102");

        NetCharacterSetAll({&mira, 1}, u"");
        ChSlotsRemove(u"Anselm Reed");
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"M-");
        ChSlotsInsert(u"Bertil Vale", 1);
        NetCharacterAdd(bertil);
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"MB");
        const CharacterInfo renamed[] = {bertil, MakeCharacter(u"Adela Oak", 1, true)};
        NetCharacterSetAll(renamed, u"");
        ChSlotsRename(u"Mira Oak", u"Adela Oak");  // now the first one by name
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"AB");
        NetCharacterSetAll({&bertil, 1}, u"");
        ChSlotsRemove(u"Adela Oak");
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"-B");
        ChSlotsInsert(u"Anselm Reed", 1);  // the list was sorted otherwise
        NetCharacterAdd(anselm);
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"AB");
    }});
}

TEST_F(CharacterDeathTest, AsksForNames) {
    static constexpr struct {
        const char* picture;
        FrameMsgProc proc;
    } DIALOGS[] = {
        {"CharDelete", UiChDeleteProc}, {"CharRename", UiChRenameProc}, {"CharPaidRename", UiChPaidRenameProc}};
    std::vector<std::function<void()>> steps;
    for (const auto& dialog : DIALOGS) {
        steps.push_back([&dialog] {
            s_beforeFrame = [&dialog] {
                s_dialogId =
                    FrameCreate(s_stageId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, 0, dialog.proc, u"Anselm Reed");
                FrameSubclass(s_dialogId, UiCtlDlgProc);
            };
        });
        steps.push_back([&dialog] {
            EXPECT_TRUE(PictureLooksLike("Interface", dialog.picture, DIMS));
            s_beforeFrame = [] { FrameDestroy(s_dialogId); };
        });
    }
    Play(steps);
}

// ---- From the creation of a character to its end, at a real realm ----

namespace {

std::optional<CTestRealm> s_realm;
FrameId s_previewId;
u32 s_netEvent;  // the last one
u32 s_told;      // the last notification of the screen
u32 s_profession;

u32 HearProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_NET:
            s_netEvent = static_cast<const FrameMsgNet*>(msg)->code;
            break;
        case FRAME_MSG_NOTIFY:
            if (static_cast<const FrameMsgNotify*>(msg)->notifyId >= FRAME_NOTIFY_EX)
                s_told = static_cast<const FrameMsgNotify*>(msg)->notifyId;
            break;
        case UI_MSG_ATTRIB_RESET:
            s_profession = static_cast<const UiMsgProfessions*>(msg)->primary;
            break;
        case UI_MSG_CHAR_CREATE_OPEN: {
            const CharCreateParam param{0, s_previewId};
            s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 1, UiCharCreateProc, &param);
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

void Type(std::u16string_view text) {
    for (const char16_t c : text) {
        KeyOnDownEvent({KEY_SPACE, 0, 0});  // any key that types
        KeyOnCharEvent({c, 0, 0});
        KeyOnUpEvent({KEY_SPACE, 0, 0});
    }
}
void PressEnter() {
    KeyOnDownEvent({KEY_ENTER, 0, 0});
    KeyOnUpEvent({KEY_ENTER, 0, 0});
}

// Between two frames; the next step comes when `isDone`, at the latest after some seconds.
std::function<void()> Step(const char* name, void (*act)(), bool (*isDone)()) {
    static const char* s_name;
    static bool (*s_isDone)();
    static u32 s_startMs;
    return [=] {
        s_beforeFrame = act;
        s_name = name;
        s_isDone = isDone;
        s_startMs = PlatTimeMs();
        s_isWaiting = [] {
            GcFlushMessages(0);  // as the root frame does
            const bool isLate = PlatTimeMs() - s_startMs > 10'000;
            EXPECT_FALSE(isLate) << s_name;
            if (!isLate && (s_beforeFrame || !s_isDone())) return true;
            s_isWaiting = nullptr;
            return false;
        };
    };
}
enum ECreationPage : i32 { CHAPTER = 3, PROFESSION = 7 };
FrameId GetCards(ECreationPage page) {
    return FrameGetChild(FrameGetChild(s_dialogId, page), 0);
}
void ChooseCard(ECreationPage page, u32 index) {
    const CardSelectChoice choice{true, index};
    UiCardSelectSelect(GetCards(page), index);
    FrameNotify(GetCards(page), CARD_SELECT_NOTIFY_SELECT, &choice);
}
bool IsCreateEnabled() {
    const FrameId id = FrameGetChild(s_dialogId, 11);
    return id && FrameIsEnabled(id);
}

}  // namespace

TEST_F(CharacterDeathTest, LiveFromTheirCreationToTheirDeletion) {
    if (RunsInOwnFolder(true)) return;
    Play({Step(
              "log in",
              [] {
                  CpsStartup();
                  MissionCliAttachUi();
                  s_realm.emplace();
                  s_realm->accounts.Add(u"new@example.org");
                  s_realm->Start();
                  NetClientStart();
                  s_previewId = FrameCreate(s_stageId, FRAME_STYLE_HIDDEN, 0, FrameDefProc);
                  FrameSubclass(s_stageId, HearProc);
                  FrameSubscribeMsg(s_stageId, FRAME_MSG_NET);
                  FrameSubscribeMsg(s_stageId, UI_MSG_CHAR_CREATE_OPEN);
                  NetGameClientPortalLogin(u"new@example.org", u"secret7", nullptr);
              },
              [] { return s_netEvent == NET_EVENT_LOGIN; }),
          Step(
              "open the creation", [] { MissionCliRequestCharacterCreation(0); }, [] { return s_dialogId != 0; }),
          Step(
              "choose what only the second campaign has",
              [] {
                  FrameSubscribeMsg(s_stageId, UI_MSG_ATTRIB_RESET);
                  ChooseCard(CHAPTER, 1);
                  ChooseCard(PROFESSION, 6);
              },
              [] { return s_profession == 7; }),
          Step(
              "go to the first campaign",
              [] {
                  CtlBtnClick(FrameGetChild(s_dialogId, 13));
                  CtlBtnClick(FrameGetChild(s_dialogId, 13));
                  ChooseCard(CHAPTER, 0);
              },
              [] { return UiCardSelectGetSelected(GetCards(PROFESSION)) == 0; }),
          Step(
              "go back, and see it", [] { CtlBtnClick(FrameGetChild(s_dialogId, 13)); },
              [] {
                  static const u32 s_startMs = PlatTimeMs();
                  return PlatTimeMs() - s_startMs > 500;
              }),
          Step(
              "go on with a double click", [] { DoubleClickOn(FrameGetChild(s_dialogId, 12)); },
              [] { return FrameIsVisible(FrameGetChild(s_dialogId, PROFESSION)); }),
          Step(
              "choose a name",
              [] {
                  for (u32 state = CREATE_STATE_PROFESSION; state < CREATE_STATE_NAME; ++state)
                      CtlBtnClick(FrameGetChild(s_dialogId, 12));
                  Type(u"mira oak");
              },
              IsCreateEnabled),
          Step("create", PressEnter, [] { return s_told == CHAR_CREATE_NOTIFY_DONE; }),
          Step(
              "delete",
              [] {
                  CharacterInfo info;
                  EXPECT_TRUE(NetGameClientCharacterGetSummary(u"Mira Oak", &info));
                  CharSummary summary;
                  u32 error = 0;
                  EXPECT_TRUE(CharSummaryDecode({info.summary, info.summaryBytes}, &summary, &error));
                  EXPECT_EQ(summary.itemCount, 4u);  // its clothes
                  EXPECT_EQ(CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, summary.appearance), 1u);
                  FrameDestroy(s_dialogId);
                  s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 1, UiChSelectProc);
                  CtlBtnClick(FrameGetChild(s_dialogId, 12));
                  Type(u"mira  oak ");
                  PressEnter();
              },
              [] { return s_told == CHAR_SELECT_NOTIFY_CREATE; }),  // there is nobody left
          [] {
              EXPECT_TRUE(s_realm->accounts.Find(u"new@example.org")->characters.empty());
              FrameDestroy(s_dialogId);
              NetClientShutdown();
              s_realm.reset();
          }});
}
