#include "Frame/Controls/CtlDef.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Mission/MsCli.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActCtlLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActScreens.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiScreens.h"

// The account server has forgotten the login: the player types the password again and goes on.

namespace {

class CDlgAuth : public CUiCtl {
    enum EChild : i32 {
        CHILD_TITLE = 0,
        CHILD_LOGIN = 1,
        CHILD_BTN_LOGIN = 2,
        CHILD_BTN_CANCEL = 3,
        CHILD_WAIT = 4,
        CHILD_ERROR_NO_GAME = 5,
        CHILD_ERROR_OTHER_LOGIN = 6,
        CHILD_ERROR = 7,
        CHILD_CODE = 8,
    };

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_TITLE, 343, u"TxtTitle", 0, TEXT_STYLE_BODY_EMPHASIS);
        char16_t loginName[NET_ACCOUNT_CHARS];
        NetGameClientAccountGetLoginName(loginName, NET_ACCOUNT_CHARS);
        const char16_t* const playerName = MissionCliGetPlayerName();
        const ActLoginInit init{loginName,
                                *playerName ? playerName : PrefGetString(PREF_STRING_SECURITY_CHARACTER_NAME)};
        FrameCreate(m_frameId, ACT_CTL_LOGIN_STYLE_PLAIN | ACT_CTL_LOGIN_STYLE_FIXED_NAME, CHILD_LOGIN, ActCtlLoginProc,
                    &init, u"CtlLogin");
        constexpr u32 BTN = CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX;
        ActAddBtn(m_frameId, CHILD_BTN_LOGIN, 344, u"BtnLogin", BTN | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED);
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, 345, u"BtnCancel", BTN | CTL_BTN_STYLE_KEY_9);
        FrameSetForm(m_frameId, u"ActDlgAuth");
    }

    void LogIn() const {
        ActCredentials credentials;
        Send(CHILD_LOGIN, ACT_CTL_LOGIN_MSG_GET_CREDENTIALS, &credentials);
        ActWaitForLogin(m_frameId, {CHILD_WAIT, CHILD_ERROR});
        NetGameClientPortalLogin(credentials.account, credentials.password, nullptr);
    }
    void EnableAll() const {
        FrameEnable(m_frameId, true);
        Enable(CHILD_BTN_LOGIN, ActCtlLoginIsComplete(Child(CHILD_LOGIN)));
        Send(CHILD_LOGIN, ACT_CTL_LOGIN_MSG_FOCUS);
    }
    void AskForCode(u32 kind) const {
        for (const i32 code : {CHILD_WAIT, CHILD_CODE})  // there is one already when it was wrong
            UiDestroyChild(m_frameId, code);
        FrameSubclass(
            FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, CHILD_CODE, ActDlgOneTimeCodeProc, kind),
            UiCtlDlgProc);
    }
    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code == NET_EVENT_ONE_TIME_CODE) return AskForCode(*static_cast<const u32*>(net.data));
        if (net.code != NET_EVENT_LOGIN) return;
        const NetLogin& login = *static_cast<const NetLogin*>(net.data);
        ActEndWait(m_frameId, CHILD_WAIT);
        switch (login.result) {
            case NET_SUCCESS:
                MissionCliResetChapterMasks();
                return FrameNotify(m_frameId, LOGIN_AGAIN_NOTIFY_DONE);
            case NET_CANCELLED:
                return EnableAll();
            case NET_ERR_TERRITORY:
                NetGameClientLogout();
                break;
        }
        const EChild code = login.result == NET_ERR_NO_GAME_ACCOUNT  ? CHILD_ERROR_NO_GAME
                            : login.result == ACT_ERR_SEVERAL_LOGINS ? CHILD_ERROR_OTHER_LOGIN
                                                                     : CHILD_ERROR;
        ActShowLoginError(m_frameId, code, login);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        switch (notify.childCode) {
            case CHILD_LOGIN:
                if (notify.notifyId == ACT_CTL_LOGIN_NOTIFY_CHANGED) Enable(CHILD_BTN_LOGIN, notify.param.Value());
                return;
            case CHILD_BTN_LOGIN:
                return LogIn();
            case CHILD_BTN_CANCEL:
                return FrameNotify(m_frameId, LOGIN_AGAIN_NOTIFY_CANCELLED);
            case CHILD_WAIT:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_2) ActCancelLogin(notify.frameId);
                return;
            case CHILD_CODE:
                FrameDestroy(notify.frameId);
                return NetGameClientCancel(NET_REQUEST_LOGIN);
            case CHILD_ERROR_NO_GAME:
            case CHILD_ERROR_OTHER_LOGIN:
            case CHILD_ERROR:
                FrameDestroy(notify.frameId);
                return EnableAll();
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr u32 STYLES = FRAME_STYLE_MODAL | FRAME_STYLE_POPUP;
};

}  // namespace

u32 ActDlgAuthProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDlgAuth>(hdr, msg, out);
}
