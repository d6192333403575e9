/*
 * Drives the account, security card, concise skills and login screens as a user would, by clicking
 * buttons and filling in fields, then checks child frames, preferences and pictures. Each test
 * hands Play a list of steps that share the screen through s_screenId. Where a test needs to know
 * what a screen reports, HearProc sits on the stage and keeps the last notice in s_told and the
 * text of a security card in s_answer. Child finds the controls by their codes below the screen,
 * so s_screenId has to be set before it is called.
 */
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlEdit.h"
#include "Interface/UiRun.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActScreens.h"
#include "Settings/Pref.h"
#include "Ui/Core/UiMapPicture.h"
#include "Ui/Core/UiReauth.h"
#include "Ui/Core/UiScreens.h"

namespace {

FrameId s_screenId;
u32 s_told;
std::u16string s_answer;

// Follows the codes downwards from the screen, one level for each: {PAD, 5} is child 5 of child
// PAD. A code means something only under its own parent, which is why each test has its own enum.
FrameId Child(std::initializer_list<i32> codes) {
    FrameId id = s_screenId;
    for (const i32 code : codes)
        id = FrameGetChild(id, code);
    return id;
}

u32 HearProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto* notify = static_cast<const FrameMsgNotify*>(msg);
    // The message is read as a notice only once its id has proved that it is one; notices below
    // FRAME_NOTIFY_EX leave the record alone.
    if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId >= FRAME_NOTIFY_EX) {
        s_told = notify->notifyId;
        // Other frames may send a param that isn't text, so it is read as a string only when it
        // comes from the card dialog and isn't null.
        if (notify->param.As<char16_t>() && FrameHasClass(notify->frameId, ActDlgMatrixCardProc))
            s_answer = notify->param.As<const char16_t>();
    }
    return FrameDefProc(hdr, msg, out);
}

// The stage is subclassed before the screen exists, so notices sent during creation are heard too.
void Open(EUiScreen screen, u32 styles = 0) {
    FrameSubclass(s_stageId, HearProc);
    s_screenId = UiScreenCreate(screen, s_stageId, styles, 0);
}

// GoogleTest runs suites whose names end in DeathTest ahead of the others, so the suffix matters.
class AccountDeathTest : public UiRunDeathTest {};

}  // namespace

TEST_F(AccountDeathTest, IsCreatedWhenAllRulesHold) {
    enum EChild : i32 { EMAIL = 4, BTN_CREATE = 7, START = 8, BTN_NEXT = 10, START_BTN_CREATE = 3 };
    const auto isReadyWith = [](const char16_t* email, const char16_t* again, const char16_t* password,
                                const char16_t* passwordAgain) {
        const char16_t* const texts[] = {email, again, password, passwordAgain};
        // The four fields have the codes 4, 6, 8 and 10 inside EMAIL.
        for (i32 i = 0; i < 4; ++i)
            CtlEditSetText(Child({EMAIL, 4 + 2 * i}), texts[i]);
        // Sent once all four texts are in place, so that the state read next answers for the whole
        // set and not for a half filled form.
        FrameNotify(Child({EMAIL, 4}), CTL_EDIT_NOTIFY_CHANGED);
        return FrameIsEnabled(Child({BTN_CREATE}));
    };
    Play({[] {
              Open(UI_SCREEN_ACCOUNT_CREATE);
              EXPECT_FALSE(FrameIsEnabled(Child({BTN_NEXT})));
              CtlBtnClick(Child({START, START_BTN_CREATE}));
              CtlBtnClick(Child({BTN_NEXT}));
          },
          [=] {
              EXPECT_FALSE(FrameIsEnabled(Child({BTN_CREATE})));
              const char16_t *const GOOD = u"Anna@example.org", *const PASSWORD = u"secret7";
              EXPECT_TRUE(isReadyWith(GOOD, GOOD, PASSWORD, PASSWORD));
              // Differs from GOOD only in the case of its first letter, so the two addresses have
              // to match exactly.
              EXPECT_FALSE(isReadyWith(GOOD, u"anna@example.org", PASSWORD, PASSWORD));
              EXPECT_FALSE(isReadyWith(u"anna@example", u"anna@example", PASSWORD, PASSWORD));
              // Both passwords agree here, so it is the password itself that is refused: six
              // letters, where seven characters with a digit passed.
              EXPECT_FALSE(isReadyWith(GOOD, GOOD, u"secret", u"secret"));
              EXPECT_FALSE(isReadyWith(GOOD, GOOD, PASSWORD, u"secret8"));
          },
          [] { EXPECT_TRUE(PictureLooksLike("Interface", "CreateAccount", DIMS)); }});
}

TEST_F(AccountDeathTest, LeadsToTheWebsite) {
    enum EChild : i32 { BTN_NEXT = 9, BTN_CLOSE = 10, BTN_PASSWORD = 19 };
    Play({[] {
              Open(UI_SCREEN_ACCOUNT_EDIT);
              EXPECT_FALSE(FrameIsEnabled(Child({BTN_NEXT})));
              CtlBtnClick(Child({BTN_PASSWORD}));
              EXPECT_TRUE(FrameIsEnabled(Child({BTN_NEXT})));
          },
          [] {
              EXPECT_TRUE(PictureLooksLike("Interface", "EditAccount", DIMS));
              CtlBtnClick(Child({BTN_CLOSE}));
              // Taking the notice out resets s_told, so the check after the second click can't be
              // met by what the first one left behind.
              EXPECT_EQ(std::exchange(s_told, 0), u32{ACCOUNT_WIZARD_NOTIFY_CLOSED});
              CtlBtnClick(Child({BTN_CLOSE}));
              EXPECT_EQ(s_told, 0u);
          }});
}

TEST_F(AccountDeathTest, SecurityCardTakesDigitsFromItsPad) {
    enum EChild : i32 { BTN_OK = 2, EDIT = 3, GRID = 5, PAD = 6, PAD_CLEAR = 10 };
    // Static, so that the step can use it without a capture and the pointer given to the dialog
    // stays valid after the step returns.
    static constexpr u32 CELLS[] = {0, 40, 80};
    Play({[] {
        FrameSubclass(s_stageId, HearProc);
        s_screenId = FrameCreate(s_stageId, 0, 0, ActDlgMatrixCardProc, CELLS);
        EXPECT_FALSE(FrameIsEnabled(Child({BTN_OK})));
        CtlBtnClick(Child({PAD, 5}));
        // Clearing has to take back the digit just entered, or the button would be enabled below.
        CtlBtnClick(Child({PAD, PAD_CLEAR}));
        EXPECT_FALSE(FrameIsEnabled(Child({BTN_OK})));
        // More clicks than the field holds: of 40 sevens, 31 arrive in the answer and the rest are
        // dropped.
        for (u32 i = 0; i < 40; ++i)
            CtlBtnClick(Child({PAD, 7}));
        CtlBtnClick(Child({BTN_OK}));
        EXPECT_EQ(s_answer, std::u16string(31, '7'));
        EXPECT_EQ(CtlEditGetTextLength(Child({EDIT})), 0u);
    }});
}

TEST_F(AccountDeathTest, OffersConciseSkillsOnce) {
    enum EChild : i32 { BTN_CONCISE = 0, BTN_FULL = 1 };
    Play({[] { Open(UI_SCREEN_CONCISE_SKILLS); },
          [] {
              EXPECT_TRUE(PictureLooksLike("Interface", "ConciseSkills", DIMS));
              // Set first, so that finding it cleared below shows the click on BTN_FULL at work
              // and not a value that was off anyway.
              PrefSetFlag(PREF_FLAG_CONCISE_SKILLS, 1);
              CtlBtnClick(Child({BTN_FULL}));
              EXPECT_EQ(s_told, u32{DLG_CONCISE_NOTIFY_FULL});
              EXPECT_FALSE(FrameIsValid(s_screenId));
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_CONCISE_SKILLS));
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_CONCISE_OFFER));
          }});
}

// Beside the picture of a map, which has none of its own
TEST_F(AccountDeathTest, OffersToLogInAgain) {
    enum EChild : i32 { BTN = 0, BOX = 2 };
    Play({[] {
              s_screenId = FrameCreate(s_stageId, 0, 0, UiReauthProc);
              FrameSetRect(s_screenId, {512, 384}, {512, 384});
              // A sibling of the screen under the stage, with code 1, so Child doesn't reach it.
              FrameSetRect(FrameCreate(s_stageId, 0, 1, UiMapPictureProc), {100, 400}, {256, 256});
          },
          [] {},
          [] {
              EXPECT_TRUE(PictureLooksLike("Interface", "Reauth", DIMS));
              CtlBtnClick(Child({BTN}));
              EXPECT_FALSE(FrameIsEnabled(Child({BTN})));
              // Stands in for the user cancelling: the notice is sent in the name of the box's own
              // child, and the box has to go and free the button again.
              FrameNotify(Child({BOX, 0}), LOGIN_AGAIN_NOTIFY_CANCELLED);
              EXPECT_TRUE(FrameIsEnabled(Child({BTN})));
              EXPECT_FALSE(Child({BOX}));
          }});
}

TEST_F(AccountDeathTest, AsksForACodeToLogInAgain) {
    enum EChild : i32 { CODE = 8, CODE_BTN_CANCEL = 6 };
    Play({[] {
              Open(UI_SCREEN_LOGIN_AGAIN);
              // The test subscribes the screen itself, since no login is started here that would
              // do so.
              FrameSubscribeMsg(s_screenId, FRAME_MSG_NET);  // as while a login runs
              constexpr u32 KIND = 1;
              EventPost(EventContextGetActive(), 0, NET_EVENT_ONE_TIME_CODE, &KIND, sizeof KIND);
          },
          [] {
              EXPECT_TRUE(Child({CODE}));
              CtlBtnClick(Child({CODE, CODE_BTN_CANCEL}));
              EXPECT_FALSE(Child({CODE}));
              // Cancelling the code closes only that child; the login screen around it has to
              // stay.
              EXPECT_TRUE(FrameIsValid(s_screenId));
          }});
}
