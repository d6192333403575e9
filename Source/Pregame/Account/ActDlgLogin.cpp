/*
 * Shows the login dialog around a login control that holds name and password. The button, the
 * control's own request or a password sent by the parent leads to LogIn and on to ActLogIn; the
 * result returns as a net event in OnLogin, which tells the parent or shows an error. No field
 * says whether a login is running: the wait child's existence does. Nor are credentials stored
 * here, they are fetched from the control when needed. The parent drives the dialog through the
 * messages in HANDLERS.
 */
#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Net/NetDiag.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActCtlLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Setup/InInstall.h"
#include "Sound/SndMain.h"
#include "Text/ConstFont.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"

// The dialog with which the player logs in: name, password, and what to do without them.

namespace {

enum EChild : i32 {
    CHILD_LOGIN = 1,
    CHILD_BTN_LOGIN = 2,
    CHILD_BTN_CREATE = 3,
    CHILD_TERRITORY = 4,
    CHILD_TXT_TERRITORY = 5,
    CHILD_BTN_FORGOT = 6,
    CHILD_URL_SUPPORT = 8,
    CHILD_BTN_NET_DIAG = 9,
    CHILD_ERROR_OTHER_LOGIN = 10,
    CHILD_WAIT = 11,
    CHILD_ERROR = 12,
};
// ActLogIn and ActWaitForLogin get these codes, and IsLoggingIn and LogIn look for children under
// the same ones, so the guards work only while both sides agree.
constexpr ActLoginCodes s_codes{CHILD_WAIT, CHILD_ERROR};

// The index of a row is also the value of its list item and what the login control is told, so
// reordering rows changes both. Row 0 must stay the one for the rest, as ChooseTerritory falls
// back on it.
struct Territory {
    u32 textId;
    i32 territory;  // for which it is chosen at first; TERRITORIES: all others
};
constexpr Territory s_territories[] = {{47369, TERRITORIES}, {47368, TERRITORY_CHS}, {47759, TERRITORY_CHINA}};

class CDlgLogin : public CUiCtl {
public:
    // Replaces only the password in what the control gives. The guard in LogIn holds here too, so
    // nothing happens while a login runs or an error is open.
    void LogInWith(const char16_t* password) {
        ActCredentials credentials;
        GetCredentials(&credentials);
        StrCopy(credentials.password, password, ACT_PASSWORD_CHARS);
        LogIn(credentials);
    }
    void Clear() const { SendLogin(ACT_CTL_LOGIN_MSG_CLEAR); }
    void ClearPassword() const { SendLogin(ACT_CTL_LOGIN_MSG_CLEAR_PASSWORD); }
    void SendLogin(u32 msgId, FrameParam msg = {}) const { FrameSendMsg(GetLogin(), msgId, msg); }
    void GetCredentials(ActCredentials* credentials) const {
        SendLogin(ACT_CTL_LOGIN_MSG_GET_CREDENTIALS, credentials);
    }
    // Continues a login that ended with NET_ERR_CHOOSE_ACCOUNT. OnLogin ends the wait in that
    // case, so a new one is opened before the name goes out.
    void GoOn(const char16_t* accountName) const {
        ActWaitForLogin(m_frameId, s_codes);
        NetGameClientChooseAccount(accountName);
    }
    void Focus() const {
        if (IsLoggingIn()) return;
        SendLogin(ACT_CTL_LOGIN_MSG_FOCUS);
        EnableBtn(ActCtlLoginIsComplete(GetLogin()));
    }

private:
    FrameId GetLogin() const {
        const FrameId loginId = Child(CHILD_LOGIN);
        ASSERT(loginId);
        return loginId;
    }
    bool IsLoggingIn() const { return Child(CHILD_WAIT); }
    void EnableBtn(bool isComplete) const { Enable(CHILD_BTN_LOGIN, isComplete); }

    // The login control comes first because the button's state is read from it. The list and its
    // text must exist before ChooseTerritory, which shows or hides both.
    void OnFrameCreate(FrameParam) override {
        const ActLoginInit init = ActGetLoginInit();
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_LOGIN, ActCtlLoginProc, &init, u"Login"), -1);
        ActAddBtn(m_frameId, CHILD_BTN_LOGIN, 173, u"BtnLogin",
                  CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT, TEXT_STYLE_BODY_EMPHASIS);
        EnableBtn(ActCtlLoginIsComplete(GetLogin()));
        FrameSetLayer(ActAddText(m_frameId, CHILD_TXT_TERRITORY, 47364, u"TxtTerritory"), 1);
        const FrameId listId = FrameCreate(m_frameId, 0, CHILD_TERRITORY, UiCtlDropListProc, {}, u"DrpTerritory");
        FrameSetLayer(listId, 1);
        for (u32 row = 0; row < arrsize(s_territories); ++row)
            CtlDropListAddItem(listId, TextEncodeId(s_territories[row].textId), row);
        CtlDropListSetMaxListHeight(listId, 100);
        ChooseTerritory();
        ActAddLink(m_frameId, CHILD_BTN_CREATE, 174, u"BtnCreate");
        ActAddLink(m_frameId, CHILD_BTN_FORGOT, 177, u"BtnForgot");
        ActAddLink(m_frameId, CHILD_BTN_NET_DIAG, 82770, u"BtnNetDiag");
        ActAddSupportLink(m_frameId, CHILD_URL_SUPPORT);
        FrameSetForm(m_frameId, u"ActDlgLogin");
    }
    void OnFrameLanguage(const FrameMsgLanguage&) override { ChooseTerritory(); }
    // Hiding empties the password field, except while the wait child exists; OnLogin relies on
    // that when an account has to be chosen.
    void OnFrameShow(bool isShown) override {
        if (!isShown && !IsLoggingIn()) SendLogin(ACT_CTL_LOGIN_MSG_CLEAR_PASSWORD);
    }

    // Simplified Chinese as the language overrides the territory that the net layer gives. With
    // TERRITORY_CHINA and another language the loop finds row 2, with Simplified Chinese it is row
    // 1, and without a match row 0 stays. A change of language runs this again and replaces what
    // the player had picked.
    void ChooseTerritory() const {
        const bool isChinese = TextGetLanguage() == LANG_CHINESE_SIMPLIFIED;
        i32 territory = TERRITORY_UNKNOWN;
        NetGameClientGetAuthTerritory(&territory);
        if (isChinese) territory = TERRITORY_CHS;
        u32 row = 0;
        for (u32 i = 1; i < arrsize(s_territories); ++i)
            if (s_territories[i].territory == territory) row = i;
        const FrameId listId = Child(CHILD_TERRITORY);
        CtlDropListSelect(listId, row);
        // The control is told the row even if the list gets hidden below, so it has a territory in
        // that case too.
        SendLogin(ACT_CTL_LOGIN_MSG_SET_TERRITORY, row);
        const u32 installed = InInstallGetTerritory();
        const bool isShown = isChinese || installed == TERRITORY_CHS || installed == TERRITORY_CHINA;
        FrameShow(listId, isShown);
        FrameShow(Child(CHILD_TXT_TERRITORY), isShown);
    }

    void LogIn() {
        ActCredentials credentials;
        GetCredentials(&credentials);
        LogIn(credentials);
    }
    // The button, the control and the parent's message meet here, so this one test keeps a second
    // login from starting beside a running one or behind an open error.
    void LogIn(const ActCredentials& credentials) {
        if (!IsLoggingIn() && !Child(CHILD_ERROR)) ActLogIn(m_frameId, s_codes, credentials);
    }
    // Makes the dialog usable after an attempt without success. The name is left in place, so just
    // the password has to be typed again.
    void Reenable() const {
        FrameEnable(m_frameId, true);
        EnableBtn(ActCtlLoginIsComplete(GetLogin()));
        SendLogin(ACT_CTL_LOGIN_MSG_CLEAR_PASSWORD);
        SendLogin(ACT_CTL_LOGIN_MSG_FOCUS);
    }

    void OnFrameNet(const FrameMsgNet& net) override {
        switch (net.code) {
            case NET_EVENT_LOGIN:
                return OnLogin(*static_cast<const NetLogin*>(net.data));
            case NET_EVENT_EMAIL_STATUS:
                m_emailStatus = *static_cast<const u32*>(net.data);
                return;
            case NET_EVENT_ONE_TIME_CODE:
                return FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_ONE_TIME_CODE, *static_cast<const u32*>(net.data));
        }
    }
    void OnLogin(const NetLogin& login) {
        if (login.result == NET_ERR_CHOOSE_ACCOUNT) {  // while it waits, it keeps the password when it is hidden
            FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_CHOOSE);
            return ActEndWait(m_frameId, CHILD_WAIT);
        }
        ActEndWait(m_frameId, CHILD_WAIT);
        if (login.result) LogMsg(LOG_DEBUG, "OnAccountLogin err=%u", login.result);
        switch (login.result) {
            case NET_SUCCESS: {
                ActRememberLogin(login, false);
                // It lies on the stack and points to the event's data, so the receiver must copy
                // what it wants to keep.
                const ActLoggedIn loggedIn{&login, m_emailStatus, false};
                return FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_DONE, &loggedIn);
            }
            case NET_CANCELLED:
                return Reenable();
            case ACT_ERR_SEVERAL_LOGINS:
                // With a code of its own this error doesn't block LogIn, and the dialog is usable
                // at once. Errors under CHILD_ERROR hold it up until they are closed.
                ActShowLoginError(m_frameId, CHILD_ERROR_OTHER_LOGIN, login);
                return Reenable();
            case NET_ERR_TERRITORY:
                NetGameClientLogout();
                break;
        }
        ActShowLoginError(m_frameId, CHILD_ERROR, login);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isClick = notify.notifyId == FRAME_NOTIFY_EX;
        switch (notify.childCode) {
            case CHILD_LOGIN:
                if (notify.notifyId == ACT_CTL_LOGIN_NOTIFY_CHANGED) EnableBtn(notify.param.Value());
                if (notify.notifyId == ACT_CTL_LOGIN_NOTIFY_LOG_IN) LogIn();
                return;
            case CHILD_WAIT:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_2) ActCancelLogin(notify.frameId);
                return;
            case CHILD_ERROR:
                // Lower numbers are no answer from the error box. It is destroyed before Reenable,
                // because LogIn refuses as long as it is there.
                if (notify.notifyId < FRAME_NOTIFY_EX) return;
                FrameDestroy(notify.frameId);
                return Reenable();
        }
        if (!isClick) return;
        switch (notify.childCode) {
            case CHILD_BTN_LOGIN:
                return LogIn();
            case CHILD_BTN_CREATE:
                return FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_CREATE);
            case CHILD_TERRITORY:
                // The parameter is the row that CtlDropListAddItem got as value, so it goes on
                // unchanged.
                return SendLogin(ACT_CTL_LOGIN_MSG_SET_TERRITORY, notify.param);
            case CHILD_BTN_FORGOT:
                return UiOpenUrl(URL_PASSWORD);
            case CHILD_BTN_NET_DIAG:
                return Diagnose();
        }
    }
    // The log goes into the user's data folder, which is created with its parents first, as it may
    // not exist yet. PathJoin then reads and writes the same buffer.
    static void Diagnose() {
        SndStopAll(100);
        char16_t path[PATH_CHARS];
        InInstallGetUserDataPath(PATH_CHARS, path);
        PathCreateDirectory(path, PATH_FLAG_PARENTS);
        char16_t name[64];
        OsStrToWide(name, NetDiagLogName(), arrsize(name));
        PathJoin(path, path, name, PATH_CHARS);
        NetDiagRun(path);
    }

    static constexpr u32 URL_PASSWORD = 11;  // of Base/Url.h

    // Comes in an event of its own and is handed on with a successful login; 0 if no such event
    // came.
    u32 m_emailStatus = 0;

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<ACT_DLG_LOGIN_MSG_LOG_IN, &CDlgLogin::LogInWith>(),
                                             UiOn<ACT_DLG_LOGIN_MSG_CLEAR, &CDlgLogin::Clear>(),
                                             UiOn<ACT_DLG_LOGIN_MSG_CLEAR_PASSWORD, &CDlgLogin::ClearPassword>(),
                                             UiOn<ACT_DLG_LOGIN_MSG_GET_CREDENTIALS, &CDlgLogin::GetCredentials>(),
                                             UiOn<ACT_DLG_LOGIN_MSG_FOCUS, &CDlgLogin::Focus>(),
                                             UiOn<ACT_DLG_LOGIN_MSG_GO_ON, &CDlgLogin::GoOn>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CDlgLogin::OnFrameLanguage>()};
};

}  // namespace

u32 ActDlgLoginProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDlgLogin>(hdr, msg, out);
}
