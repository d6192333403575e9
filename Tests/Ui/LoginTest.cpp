/*
 * Logs in to a test realm through the login screen, with key events only. LogIn puts a step that
 * starts realm, client and screen before the test's own steps and one that ends them behind.
 * HearProc sits on the stage and keeps the last notification from the screen, which the test
 * checks at the end.
 */
#include <optional>

#include "Base/Key.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/FrKey.h"
#include "Net/NetLogin.h"
#include "Net/RealmTest.h"
#include "Ui/Core/UiScreens.h"
#include "Ui/UiRun.h"

namespace {

// The player logs in with the keyboard, at a real realm.

enum EChild : i32 { MOTD = 4, DLG_EULA = 10, DLG_LOGIN = 11 };
constexpr i32 LOGIN_ERROR = 12;

std::optional<CTestRealm> s_realm;
FrameId s_loginId;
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
// The character comes between key down and key up, as from a real keyboard.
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

class LoginDeathTest : public UiRunDeathTest {
protected:
    void LogIn(std::vector<std::function<void()>> steps) {
        steps.insert(steps.begin(), [] {
            s_realm.emplace();
            s_realm->accounts.Add(u"new@example.org");
            s_realm->Start();
            NetClientStart();
            FrameSubclass(s_stageId, HearProc);
            s_loginId = UiScreenCreate(UI_SCREEN_LOGIN, s_stageId, FRAME_STYLE_FILL, 0);
        });
        // The client is shut down while its realm still exists.
        steps.push_back([] {
            NetClientShutdown();
            s_realm.reset();
        });
        Play(std::move(steps));
    }
};

}  // namespace

TEST_F(LoginDeathTest, LeadsOverTheLicenceToTheEnd) {
    // Hidden a step ahead, so that it is gone when the picture is taken.
    LogIn({[] { FrameShow(Dialog(MOTD), false); },  // changes with the seasons
           [] {
               EXPECT_TRUE(PictureLooksLike("Ui", "Login", DIMS));
               Type(u"new@example.org");
               Press(KEY_TAB);
               Type(u"secret7");
               Press(KEY_ENTER);
               WaitFor([] { return Dialog(DLG_EULA) != 0; });
           },
           [] {
               EXPECT_TRUE(PictureLooksLike("Ui", "Licence", DIMS));
               Press(KEY_ENTER);
               EXPECT_EQ(s_told, u32{LOGIN_NOTIFY_DONE});
           }});
}
