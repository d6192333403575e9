#include <atomic>
#include <memory>
#include <optional>
#include <thread>

#include "Base/Key.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrKey.h"
#include "Interface/Hands.h"
#include "Interface/UiRun.h"
#include "Net/NetLogin.h"
#include "Net/RealmTest.h"
#include "Platform/PlatStore.h"
#include "Pregame/Account/ActInternal.h"
#include "Settings/Param.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiScreens.h"

namespace {

// The player logs in with the keyboard, at a real realm.

enum EChild : i32 {
    MOTD = 4,
    DLG_EULA = 10,
    DLG_LOGIN = 11,
    DLG_CHANGE_EMAIL = 13,
    DLG_VALIDATION_ERROR = 14,
    DLG_CHOOSE_ACCOUNT = 15,
    DLG_ONE_TIME_CODE = 16,
};
enum ELoginChild : i32 { LOGIN_WAIT = 11, LOGIN_ERROR = 12 };

std::optional<CTestRealm> s_realm;
FrameId s_loginId, s_boxId;
u32 s_told;

u32 HearProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto* notify = static_cast<const FrameMsgNotify*>(msg);
    if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId >= FRAME_NOTIFY_EX) s_told = notify->notifyId;
    return FrameDefProc(hdr, msg, out);
}

void Press(u32 key) {
    KeyOnDownEvent({key, 0, 0});
    KeyOnUpEvent({key, 0, 0});
}
void Type(std::u16string_view text) {
    for (const char16_t c : text) {
        KeyOnDownEvent({KEY_SPACE, 0, 0});  // any key that types
        KeyOnCharEvent({c, 0, 0});
        KeyOnUpEvent({KEY_SPACE, 0, 0});
    }
}
FrameId Dialog(i32 code) {
    return FrameGetChild(s_loginId, code);
}
// The next step comes when it is there, at the latest after some seconds.
void WaitFor(bool (*isThere)()) {
    static bool (*s_isThere)();
    static u32 s_startMs;
    s_isThere = isThere;
    s_startMs = TimeGetSystemMs();
    s_isWaiting = [] {
        const bool isLate = TimeGetSystemMs() - s_startMs > 10'000;
        EXPECT_FALSE(isLate);
        if (!isLate && !s_isThere()) return true;
        s_isWaiting = nullptr;
        return false;
    };
}

void EnterPassword(const char16_t* password) {
    Type(password);
    Press(KEY_ENTER);
}
bool IsRefused() {
    return FrameGetChild(Dialog(DLG_LOGIN), LOGIN_ERROR);
}
std::unique_ptr<ActCredentials> GetTyped() {
    auto typed = std::make_unique<ActCredentials>();
    FrameSendMsg(Dialog(DLG_LOGIN), ACT_DLG_LOGIN_MSG_GET_CREDENTIALS, typed.get());
    return typed;
}
void OpenLogin() {
    s_loginId = UiScreenCreate(UI_SCREEN_LOGIN, s_stageId, FRAME_STYLE_FILL, 0);
}

// In place of the desktop's, which is the user's own.
std::u16string s_secretUser, s_secret;
bool s_isKeyringOpen = true;
std::atomic<bool> s_isKeyringAsking;  // the user, who takes his time
std::atomic<u32> s_writeCount;
constexpr PlatKeyring s_keyring{
    [](const char16_t*, PlatSecretProc found, void* argument) {
        while (s_isKeyringAsking)
            std::this_thread::yield();
        if (s_secret.empty()) return false;
        found(argument, s_secretUser.c_str(), s_secret.data(), static_cast<u32>(s_secret.size() * sizeof s_secret[0]));
        return true;
    },
    [](const char16_t*, const char16_t* user, const void* secret, u32 bytes) {
        if (!s_isKeyringOpen) return false;
        s_secretUser = user;
        s_secret.assign(static_cast<const char16_t*>(secret), bytes / sizeof s_secret[0]);
        ++s_writeCount;
        return true;
    },
    [](const char16_t*) {
        s_secret.clear();
        return true;
    },
    [] { s_isKeyringAsking = false; },
};

// As if the player had logged in before, and kept his password.
void OpenLoginWithSecret() {
    PrefSetFlag(PREF_FLAG_SAVE_PASSWORD, 1);
    PrefSetFlag(PREF_FLAG_EMAIL_ADDRESS, 1);
    PrefSetString(PREF_STRING_EMAIL, u"anna@example.org");
    s_secretUser = u"anna@example.org";
    s_secret = u"secret7";
    FrameDestroy(s_loginId);
    OpenLogin();
}
FrameId GetPasswordField() {
    constexpr i32 CHILD_EDIT_PASSWORD = 4;
    const FrameId pagesId = FrameGetChild(FrameGetChild(Dialog(DLG_LOGIN), 1), 0);
    return FrameGetChild(CtlPageGetPageFrame(pagesId, CtlPageGetSelectedPage(pagesId)), CHILD_EDIT_PASSWORD);
}

class LoginDeathTest : public UiRunDeathTest {
protected:
    void LogIn(std::vector<std::function<void()>> steps) {
        steps.insert(steps.begin(), [] {
            PlatKeyringSet(&s_keyring);
            s_realm.emplace();
            s_realm->accounts.Add(u"new@example.org");
            s_realm->accounts.Add(u"anna@example.org").licenceVersion = 25;
            constexpr std::string_view NEWS = "[A]\npartial = LangFrench LangEnglish\nheader = Fresh bread\n";
            s_realm->SetMotd({NEWS.begin(), NEWS.end()});
            s_realm->Start();
            NetClientStart();
            FrameSubclass(s_stageId, HearProc);
            OpenLogin();
        });
        steps.push_back([] {
            NetClientShutdown();
            EXPECT_FALSE(s_isKeyringAsking) << "its question outlasts the game";
            s_realm.reset();
        });
        Play(std::move(steps));
    }
};

}  // namespace

TEST_F(LoginDeathTest, LeadsOverTheLicenceToTheEnd) {
    LogIn({[] { FrameShow(Dialog(MOTD), false); },  // changes with the seasons
           [] {
               EXPECT_TRUE(PictureLooksLike("Interface", "Login", DIMS));
               Type(u"new@example.org");
               Press(KEY_TAB);
               Type(u"secret7");
               Press(KEY_ENTER);
               WaitFor([] { return Dialog(DLG_EULA) != 0; });
           },
           [] {
               EXPECT_TRUE(PictureLooksLike("Interface", "Licence", DIMS));
               const FrameId lineId = CtlFrameListGetItemFrameId(CtlViewGetPage(FrameGetChild(Dialog(DLG_EULA), 1)), 0);
               constexpr u32 KEEP_FONTS = 1, TEMPORARY = 2;
               FrameSetLanguage(TextGetLanguage(), KEEP_FONTS | TEMPORARY);  // as when a file of texts comes late
               EXPECT_TRUE(FrameIsValid(lineId)) << "whoever reads loses his place";
               Press(KEY_ENTER);
               EXPECT_EQ(s_told, u32{LOGIN_NOTIFY_DONE});
           }});
}

TEST_F(LoginDeathTest, ShowsNewsInSeveralLanguages) {
    LogIn({[] {
        WaitFor([] {
            const FrameId page = CtlViewGetPage(FrameGetChild(Dialog(MOTD), 1));
            const FrameId row = page ? CtlFrameListGetItemFrameId(page, 0) : 0;
            TArray<char16_t> header;
            if (row) CtlTextMlGetText(FrameGetChild(row, 1), &header);
            return header.Count() && !StrCmp(header.Data(), u"Fresh bread");
        });
    }});
}

TEST_F(LoginDeathTest, TellsWhyItIsRefused) {
    LogIn({[] {
               FrameShow(Dialog(MOTD), false);
               Type(u"anna.example.org");
               Press(KEY_TAB);
               EnterPassword(u"secret7");
               EXPECT_TRUE(IsRefused());  // without asking a server
           },
           [] {
               Press(KEY_ENTER);
               EXPECT_FALSE(IsRefused());
               EXPECT_FALSE(*GetTyped()->password);
               FrameSendMsg(Dialog(DLG_LOGIN), ACT_DLG_LOGIN_MSG_CLEAR);
               Type(u"anna@example.org");
               Press(KEY_TAB);
               EnterPassword(u"secret7");  // the first one counts
               WaitFor([] { return s_told == LOGIN_NOTIFY_DONE; });
           },
           [] {
               EXPECT_EQ(std::u16string(PrefGetString(PREF_STRING_EMAIL)), u"anna@example.org");
               NetGameClientLogout();
               FrameDestroy(s_loginId);
               OpenLogin();
               EXPECT_EQ(std::u16string(GetTyped()->account), u"anna@example.org");
               FrameShow(Dialog(MOTD), false);
               EnterPassword(u"secret8");  // the field for the name is full
               WaitFor(IsRefused);
           },
           [] {
               WaitFor([] {  // until the box has darkened all that lies behind it
                   static const u32 s_seenMs = TimeGetSystemMs();
                   return TimeGetSystemMs() - s_seenMs > 1000;
               });
           },
           [] {
               EXPECT_TRUE(PictureLooksLike("Interface", "LoginRefused", DIMS));
               Press(KEY_ENTER);
               s_told = 0;
               EnterPassword(u"secret7");
               WaitFor([] { return s_told == LOGIN_NOTIFY_DONE; });
           },
           [] { s_boxId = UiErrorShowCodeOnly(s_stageId, 50, NET_ERR_LOGIN_AGAIN); },
           [] {
               EXPECT_TRUE(PictureLooksLike("Interface", "LoginAgain", DIMS));
               s_told = 0;
               EnterPassword(u"secret7");
               WaitFor([] { return s_told == UI_ERROR_NOTIFY_ACCEPTED; });
           },
           [] {
               EXPECT_FALSE(FrameIsValid(s_boxId));
               PrefFlushLocal();
               const HFile file = FileOpenId(FILE_PREFS, FILE_OPEN_READ);
               const std::span<const char16_t> text = FileLockText(file);
               const std::u16string_view written(text.data(), text.size());
               EXPECT_NE(written.find(u"anna@example.org"), written.npos);
               EXPECT_EQ(written.find(u"secret"), written.npos);
               FileUnlock(file, text.data());
               HandleClose(file);
           }});
}

TEST_F(LoginDeathTest, KeepsThePasswordInTheKeyring) {
    const auto reopen = [] {
        NetGameClientLogout();
        FrameDestroy(s_loginId);
        OpenLogin();
        s_told = 0;
        WaitFor([] { return *GetTyped()->password != 0; });
    };
    const auto isDone = [] { return s_told == LOGIN_NOTIFY_DONE; };
    LogIn({[=] {
               PrefSetFlag(PREF_FLAG_SAVE_PASSWORD, 1);
               Type(u"anna@example.org");
               Press(KEY_TAB);
               EnterPassword(u"secret7");
               WaitFor(isDone);
           },
           [] { WaitFor([] { return s_writeCount == 1; }); },
           [=] {
               EXPECT_EQ(s_secretUser, u"anna@example.org");
               EXPECT_EQ(s_secret, u"secret7");
               reopen();
           },
           [=] {
               Press(KEY_ENTER);
               WaitFor(isDone);
           },
           reopen,
           [=] {
               Press(KEY_TAB);
               Type(u"x");  // in place of the one that was kept
               EXPECT_EQ(std::u16string(GetTyped()->password), u"x");
               CtlEditSetText(FrameGetFocus(), u"");
               s_isKeyringOpen = false;
               EnterPassword(u"secret7");
               WaitFor(isDone);
           },
           [] { WaitFor([] { return !PrefGetFlag(PREF_FLAG_SAVE_PASSWORD); }); }});
}

// A login that goes on after its dialog has told of it.
TEST_F(LoginDeathTest, AsksForWhatTheAccountNeeds) {
    static NetLogin s_login;
    const auto tell = [](u32 notifyId, FrameParam param) { FrameNotify(Dialog(DLG_LOGIN), notifyId, param); };
    constexpr i32 CHANGE_ADDRESS = 1, CHANGE_BTN_CANCEL = 8, CODE_BTN_CANCEL = 6;
    LogIn({[=] {
               FrameShow(Dialog(MOTD), false);
               StrCopy(s_login.accountName, u"anna@example.org", NET_ACCOUNT_CHARS);
               const ActLoggedIn loggedIn{&s_login, NET_MAIL_VALIDATION_RETURNED, 0};
               tell(ACT_DLG_LOGIN_NOTIFY_DONE, &loggedIn);
               EXPECT_FALSE(FrameIsShown(Dialog(DLG_LOGIN)));
           },
           [] { EXPECT_TRUE(PictureLooksLike("Interface", "EmailReturned", DIMS)); },
           [=] {
               FrameNotify(FrameGetChild(Dialog(DLG_VALIDATION_ERROR), CHANGE_ADDRESS), CTL_TEXT_ML_NOTIFY_CLICK, 1);
               EXPECT_FALSE(Dialog(DLG_VALIDATION_ERROR));
               CtlBtnClick(FrameGetChild(Dialog(DLG_CHANGE_EMAIL), CHANGE_BTN_CANCEL));
               EXPECT_FALSE(Dialog(DLG_CHANGE_EMAIL));
               EXPECT_TRUE(FrameIsShown(Dialog(DLG_LOGIN)));
               tell(ACT_DLG_LOGIN_NOTIFY_ONE_TIME_CODE, 1);
               tell(ACT_DLG_LOGIN_NOTIFY_ONE_TIME_CODE, 1);  // the first code was wrong
           },
           [=] {
               EXPECT_TRUE(PictureLooksLike("Interface", "OneTimeCode", DIMS));
               CtlBtnClick(FrameGetChild(Dialog(DLG_ONE_TIME_CODE), CODE_BTN_CANCEL));
               EXPECT_FALSE(Dialog(DLG_ONE_TIME_CODE));
               EXPECT_TRUE(FrameIsShown(Dialog(DLG_LOGIN)));
               Type(u"anna@example.org");
               Press(KEY_TAB);
               Type(u"secret7");
               s_login.result = NET_ERR_CHOOSE_ACCOUNT;
               EventPost(EventContextGetActive(), 0, NET_EVENT_LOGIN, &s_login, sizeof s_login);
               FrameSendMsg(Dialog(DLG_LOGIN), ACT_DLG_LOGIN_MSG_GO_ON, u"anna");  // which waits for that
           },
           [] {
               EXPECT_TRUE(Dialog(DLG_CHOOSE_ACCOUNT));
               EXPECT_FALSE(FrameIsShown(Dialog(DLG_LOGIN)));
               EXPECT_EQ(std::u16string(GetTyped()->password), u"secret7");  // can be kept when the login is done
           }});
}

// Without the platform's library there is nobody to ask, and the player logs in as always.
TEST_F(LoginDeathTest, ShowsTheRatingInKorea) {
    LogIn({[] {
               FrameShow(Dialog(MOTD), false);
               constexpr i32 territory = TERRITORY_KOREA;
               EventPost(EventContextGetActive(), 0, NET_EVENT_AUTH_TERRITORY, &territory, sizeof territory);
           },
           [] {}, [] { EXPECT_TRUE(PictureLooksLike("Interface", "LoginKorea", DIMS)); }});
}

TEST_F(LoginDeathTest, FitsOnTheScreenInTheLargestSize) {
    constexpr i32 LARGEST = 4;
    LogIn({[] { FrameSetResolutionStep(LARGEST); },
           [] {
               EXPECT_FALSE(FrameIsShown(Dialog(MOTD)));
               EXPECT_TRUE(PictureLooksLike("Interface", "LoginLargest", DIMS));
               FrameSetResolutionStep(0);
           },
           [] { EXPECT_TRUE(FrameIsShown(Dialog(MOTD))); }});
}

TEST_F(LoginDeathTest, FallsBackFromAPlatformThatDoesNotAnswer) {
    LogIn({[] {
               ParamSetFlag(PARAM_PLATFORM_LOGIN, 1);
               FrameDestroy(s_loginId);
               OpenLogin();
               FrameShow(Dialog(MOTD), false);
               WaitFor([] { return FrameGetChild(Dialog(DLG_LOGIN), 2) != 0; });  // the error
           },
           [] {},
           [] {
               Press(KEY_ENTER);
               Type(u"anna@example.org");
               Press(KEY_TAB);
               EnterPassword(u"secret7");
               WaitFor([] { return s_told == LOGIN_NOTIFY_DONE; });
           }});
}

TEST_F(LoginDeathTest, LeadsOnWhileTheKeyringAsks) {
    LogIn({[] {
               s_isKeyringAsking = true;
               OpenLoginWithSecret();
               FrameShow(Dialog(MOTD), false);
           },
           [] {
               EXPECT_TRUE(PictureLooksLike("Interface", "LoginKeyring", DIMS));
               ClickOn(GetPasswordField());
               EnterPassword(u"secret7");
               WaitFor([] { return s_told == LOGIN_NOTIFY_DONE; });
           },
           [] { EXPECT_TRUE(s_isKeyringAsking); }});
}

TEST_F(LoginDeathTest, TakesAPasswordThatIsTypedAmongTheAsterisks) {
    LogIn({[] {
               OpenLoginWithSecret();
               WaitFor([] { return *GetTyped()->password != 0; });
           },
           [] {
               const Coord2f point = FrameMapPoint(GetPasswordField(), {24, 8}, FRAME_ROOT);
               DragMouse(point, point);  // chooses all of them
               DragMouse(point, point);  // sets the cursor between them
               Type(u"*secret8");
               EXPECT_EQ(std::u16string(GetTyped()->password), u"*secret8");
           }});
}

TEST_F(LoginDeathTest, LogsInByItselfOnlyOnce) {
    LogIn({[] {
               ParamSetFlag(PARAM_AUTOLOGIN, 1);
               OpenLoginWithSecret();
               WaitFor([] { return s_told == LOGIN_NOTIFY_DONE; });
           },
           [] {
               NetGameClientLogout();  // by the player
               OpenLoginWithSecret();
               WaitFor([] { return *GetTyped()->password != 0; });
           },
           [] { EXPECT_FALSE(FrameGetChild(Dialog(DLG_LOGIN), LOGIN_WAIT)); }});
}

TEST_F(LoginDeathTest, TellsOfAnAddressThatWasChangedThoughCancelled) {
    constexpr i32 EMAIL1 = 1, EMAIL2 = 2, PASSWORD = 3, SUBMIT = 7, WAIT = 9;
    static const auto child = [](i32 code) { return FrameGetChild(Dialog(DLG_CHANGE_EMAIL), code); };
    static NetLogin s_login;
    LogIn({[] {
               Type(u"anna@example.org");
               Press(KEY_TAB);
               EnterPassword(u"secret7");
               WaitFor([] { return s_told == LOGIN_NOTIFY_DONE; });
           },
           [] {
               constexpr u32 CHANGE = 7;
               FrameEnable(s_loginId, true);
               const ActLoggedIn loggedIn{&s_login, NET_MAIL_VALIDATION_RETURNED, 0};
               FrameNotify(Dialog(DLG_LOGIN), ACT_DLG_LOGIN_NOTIFY_DONE, &loggedIn);
               FrameNotify(Dialog(DLG_VALIDATION_ERROR), CHANGE);
               CtlEditSetText(child(EMAIL1), u"anna@example.com");
               CtlEditSetText(child(EMAIL2), u"anna@example.com");
               CtlEditSetText(child(PASSWORD), u"secret7");
               FrameNotify(child(EMAIL1), CTL_EDIT_NOTIFY_CHANGED);
               CtlBtnClick(child(SUBMIT));
               FrameNotify(child(WAIT), DLG_MSG_NOTIFY_BTN_2);  // too late
               WaitFor([] { return !Dialog(DLG_CHANGE_EMAIL); });
           },
           [] { EXPECT_TRUE(s_realm->accounts.Find(u"anna@example.com")); }});
}

TEST_F(LoginDeathTest, CreatesAnAccountOnceThoughTextsComeLate) {
    enum EChild : i32 { EMAIL = 4, BTN_CREATE = 7, START = 8, BTN_NEXT = 10, START_BTN_CREATE = 3, DONE = 18 };
    static FrameId s_wizardId;
    static const auto child = [](i32 code) { return FrameGetChild(s_wizardId, code); };
    LogIn({[] {
               FrameDestroy(s_loginId);
               s_wizardId = UiScreenCreate(UI_SCREEN_ACCOUNT_CREATE, s_stageId, 0, 0);
               CtlBtnClick(FrameGetChild(child(START), START_BTN_CREATE));
               CtlBtnClick(child(BTN_NEXT));
           },
           [] {
               for (i32 i = 0; i < 4; ++i)
                   CtlEditSetText(FrameGetChild(child(EMAIL), 4 + 2 * i), i < 2 ? u"bert@example.org" : u"secret7");
               FrameNotify(FrameGetChild(child(EMAIL), 4), CTL_EDIT_NOTIFY_CHANGED);
               Press(KEY_ENTER);
               EXPECT_FALSE(FrameIsEnabled(child(BTN_CREATE)));
               constexpr u32 KEEP_FONTS = 1, TEMPORARY = 2;
               FrameSetLanguage(TextGetLanguage(), KEEP_FONTS | TEMPORARY);
               Press(KEY_ENTER);                          // the player is impatient
               WaitFor([] { return child(DONE) != 0; });  // and isn't told that the address is taken
           },
           [] { EXPECT_TRUE(s_realm->accounts.Find(u"bert@example.org")); }});
}
