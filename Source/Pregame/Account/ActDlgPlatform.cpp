/*
 * Logs the player in through the platform that started the program, or with an account of the
 * game. CPlatformNative is a state machine: Enter swaps the page in one container child, the page
 * answers with one of two notifications, and OnPage, OnFrameNet and OnErrorClosed pick the next
 * state. A ticket leads to a platform login; if that finds no account, or the setting for
 * automatic login is off, the choice page follows. Report hands the finished login to the parent.
 * CAccountLink is a separate dialog that links an account to the platform's.
 */
#include "Base/Log.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Mission/MsCli.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActCtlLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Dialog/DlgNetCancel.h"

// The login for players whose program was started by a platform that knows them. It takes the place of the login
// dialog and tells the same.

namespace {

constexpr u32 PAGE_MSG_ENABLE = FRAME_MSG_EX;  // value; of all pages but the first
constexpr Coord2u ICON_DIMS{128, 32};

// The number is not a text id yet; the net layer gives the id for it, which is then encoded for
// the controls.
const char16_t* PlatformText(u32 text) {
    return TextEncodeId(NetGameClientPlatformGetText(text));
}

// A question with two answers; DLG_MSG_NOTIFY_BTN_5 accepts.
FrameId AskAbout(FrameId parentId, i32 code, const char16_t* codedText, u32 acceptTextId, u32 styles = 0) {
    // The caller names the accepting button, while the other one is TEXT_CANCEL throughout.
    // Callers react to DLG_MSG_NOTIFY_BTN_5 alone, so a refusal leaves the state behind the
    // question as it was. Further styles, such as the check box, are added to the fixed ones.
    const FrameId id = FrameCreate(parentId, DLG_MSG_STYLE_IMAGE_0 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2 | styles,
                                   code, UiCtlDlgMsgProc, codedText);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(acceptTextId));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
    FrameSubclass(id, UiCtlDlgProc);
    return id;
}

// ---- With the platform's account, or another one? 7: an account of the game, 8: the platform's ----

u32 PlatformBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    // With UiCtlBtnProc as base, FrameDefProc below hands on what isn't handled here, so this is a
    // full button with an icon added. The styles are merged with the creator's, not put in their
    // place.
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = UiCtlBtnProc;
        *create.styles |= CTL_BTN_STYLE_ASPECT_6 | CTL_BTN_STYLE_NO_BOX;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        // The icon is drawn at half its 128 by 32, 4 from the left edge and centred in height: in
        // a frame from 0 to 40 the middle is 20 and the icon reaches from 12 to 28. The message
        // then still goes to the base, which paints the button itself.
        const f32 middle = draw.frameRect.bottom + draw.frameRect.Height() / 2;
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            FrameAddArt(hdr->frameId, {draw.frameRect.left + 4, middle - 8, draw.frameRect.left + 68, middle + 8},
                        ConstFileName(NetGameClientPlatformGetText(NET_PLATFORM_ICON)), ICON_DIMS, {0, 0}, ICON_DIMS,
                        GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

class CChooseLoginType : public CUiCtl {
    enum EChild : i32 { CHILD_EXISTING = 0, CHILD_PLATFORM = 1, CHILD_ASK_PLATFORM = 2, CHILD_ASK_EXISTING = 3 };
    // OnPage compares with FRAME_NOTIFY_EX and takes the other number as the platform's answer, so
    // the order must stay.
    enum ENotify : u32 { NOTIFY_EXISTING = FRAME_NOTIFY_EX, NOTIFY_PLATFORM };

    void OnFrameCreate(FrameParam isPending) override {
        ActAddBtn(m_frameId, CHILD_EXISTING, 79560, u"BtnLoginExisting", CTL_BTN_STYLE_ASPECT_6 | CTL_BTN_STYLE_NO_BOX);
        // A pending platform login has already succeeded and waits for the player's word, hence
        // the other text on the button.
        FrameCreate(m_frameId, 0, CHILD_PLATFORM, PlatformBtnProc, PlatformText(isPending ? 9 : 2),
                    u"BtnCreatePlatform");
        FrameSetForm(m_frameId, u"ActDlgLoginPlatformNative-ChooseLoginType");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr u32 TEXT_DONT_ASK = 79558, TEXT_CREATE = 79564, TEXT_GO_ON = 32;
        // Decides which of the two buttons needs a question. While linking is possible, the game's
        // account is taken at once and the platform's is asked about; while it isn't, the
        // platform's is taken at once and the game's is asked about, unless the player has
        // switched that question off.
        const bool canLink = NetGameClientPlatformCanLink();
        const bool isClick = notify.notifyId == CTL_BTN_NOTIFY_CLICK;
        const bool isAccepted = notify.notifyId == DLG_MSG_NOTIFY_BTN_5;
        switch (notify.childCode) {
            case CHILD_EXISTING:
                if (!isClick) return;
                if (canLink || PrefGetFlag(PREF_FLAG_SUPPRESS_UNLINKED_ACCOUNT))
                    return FrameNotify(m_frameId, NOTIFY_EXISTING);
                DlgMsgSetBtnText(
                    AskAbout(m_frameId, CHILD_ASK_EXISTING, PlatformText(8), TEXT_GO_ON, DLG_MSG_STYLE_BTN_CHECK),
                    DLG_MSG_CHILD_CHECK, TextEncodeId(TEXT_DONT_ASK));
                return;
            case CHILD_ASK_EXISTING:
                if (!isAccepted) return;
                // The tick counts only together with acceptance. After a refusal nothing is stored
                // and the question comes again.
                if (DlgMsgIsChecked(notify.frameId)) PrefSetFlag(PREF_FLAG_SUPPRESS_UNLINKED_ACCOUNT, 1);
                return FrameNotify(m_frameId, NOTIFY_EXISTING);
            case CHILD_PLATFORM:
                if (!isClick) return;
                if (!canLink) return FrameNotify(m_frameId, NOTIFY_PLATFORM);
                AskAbout(m_frameId, CHILD_ASK_PLATFORM, PlatformText(3), TEXT_CREATE);
                return;
            case CHILD_ASK_PLATFORM:
                if (isAccepted) FrameNotify(m_frameId, NOTIFY_PLATFORM);
                return;
        }
    }
};

// ---- An account of the game. 7: cancelled, 8: ActCredentials* ----

constexpr i32 EXISTING_CHILD_LOGIN = 0;

class CLoginExisting : public CUiCtl {
    // Called through PAGE_MSG_ENABLE: off while a login runs, on again after a failure. The login
    // button also needs complete input, and the focus goes to the control just when the page is
    // turned on.
    void EnableAll(bool enable) const {
        const FrameId loginId = Child(CHILD_LOGIN);
        FrameEnable(m_frameId, enable);
        FrameEnable(loginId, enable);
        Enable(CHILD_BTN_CANCEL, enable);
        Enable(CHILD_BTN_LOGIN, enable && ActCtlLoginIsComplete(loginId));
        if (enable) FrameSendMsg(loginId, ACT_CTL_LOGIN_MSG_FOCUS);
    }

    enum EChild : i32 {
        // The code is shared with CPlatformNative, whose OnMessage reaches through the page to
        // this control for the credentials.
        CHILD_LOGIN = EXISTING_CHILD_LOGIN,
        CHILD_BTN_CANCEL = 1,
        CHILD_BTN_LOGIN = 2,
        CHILD_BTN_FORGOT = 3,
        CHILD_URL_SUPPORT = 4,
    };

    void OnFrameCreate(FrameParam) override {
        const ActLoginInit init = ActGetLoginInit();
        const FrameId loginId = FrameCreate(m_frameId, 0, CHILD_LOGIN, ActCtlLoginProc, &init, u"Login");
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, 345, u"ButtonCancel", CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX);
        const FrameId btnId = ActAddBtn(m_frameId, CHILD_BTN_LOGIN, 173, u"ButtonLogin",
                                        CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT,
                                        TEXT_STYLE_BODY_EMPHASIS);
        // Read from the control and not assumed, as what init gives it decides whether it starts
        // out complete.
        FrameEnable(btnId, ActCtlLoginIsComplete(loginId));
        ActAddLink(m_frameId, CHILD_BTN_FORGOT, 177, u"ButtonForgot");
        ActAddSupportLink(m_frameId, CHILD_URL_SUPPORT);
        FrameSetForm(m_frameId, u"ActDlgLoginPlatformNative-LoginExisting");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr u32 URL_PASSWORD = 11;  // of Base/Url.h
        if (notify.childCode == CHILD_LOGIN && notify.notifyId == ACT_CTL_LOGIN_NOTIFY_CHANGED)
            Enable(CHILD_BTN_LOGIN, notify.param.Value());
        // The control's own request and the button lead to the same step. The credentials lie on
        // the stack, so the dialog has to use them during the notification, as OnPage does.
        const bool isDue = notify.childCode == CHILD_LOGIN && notify.notifyId == ACT_CTL_LOGIN_NOTIFY_LOG_IN;
        const bool isClick = notify.notifyId == CTL_BTN_NOTIFY_CLICK;
        if (isDue || (notify.childCode == CHILD_BTN_LOGIN && isClick)) {
            ActCredentials credentials;
            Send(CHILD_LOGIN, ACT_CTL_LOGIN_MSG_GET_CREDENTIALS, &credentials);
            FrameNotify(m_frameId, FRAME_NOTIFY_EX + 1, &credentials);
        } else if (notify.childCode == CHILD_BTN_CANCEL && isClick) {
            FrameNotify(m_frameId, FRAME_NOTIFY_EX);
        } else if (notify.childCode == CHILD_BTN_FORGOT && isClick) {
            UiOpenUrl(URL_PASSWORD);
        }
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PAGE_MSG_ENABLE, &CLoginExisting::EnableAll>()};
};

// ---- The name of a new account. 7: cancelled, 8: const char16_t* ----

class CDisplayName : public CUiCtl {
    // The frame goes first: RefreshSubmit reads its enabled state and would otherwise judge by the
    // old one.
    void EnableAll(bool enable) const {
        FrameEnable(m_frameId, enable);
        Enable(CHILD_EDIT, enable);
        Enable(CHILD_BTN_CANCEL, enable);
        RefreshSubmit();
    }

    enum EChild : i32 {
        CHILD_HEADER = 0,
        CHILD_EDIT = 1,
        CHILD_DESCRIPTION = 2,
        CHILD_BTN_CANCEL = 3,
        CHILD_BTN_SUBMIT = 4,
    };
    // The field takes more than a name may have. A text of 28 characters can thus stand there and
    // be shortened, while submit is off.
    static constexpr u32 MIN_CHARS = 3, MAX_CHARS = 27, BUFFER_CHARS = 33;

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_HEADER, 79562, u"Header", 0, TEXT_STYLE_HEADER_2);
        CtlEditSetMaxChars(
            FrameCreate(m_frameId, CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_MULTIWORD,
                        CHILD_EDIT, UiCtlEditProc, {}, u"NameEdit"),
            BUFFER_CHARS);
        ActAddText(m_frameId, CHILD_DESCRIPTION, 79563, u"Description");
        constexpr u32 BTN = CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX;
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, 345, u"ButtonCancel", BTN);
        ActAddBtn(m_frameId, CHILD_BTN_SUBMIT, TEXT_SUBMIT, u"ButtonSubmit", BTN | CTL_BTN_STYLE_KEYS_ALT,
                  TEXT_STYLE_BODY_EMPHASIS);
        FrameSetForm(m_frameId, u"ActDlgLoginPlatformNative-DisplayName");
        FrameSetFocus(Child(CHILD_EDIT));
        RefreshSubmit();
    }
    // With 2 or 28 characters the button is off, with 3 or 27 it is on. The test of the frame
    // keeps a change in the field from turning it on while a login runs.
    void RefreshSubmit() const {
        const u32 length = CtlEditGetTextLength(Child(CHILD_EDIT));
        Enable(CHILD_BTN_SUBMIT, FrameIsEnabled(m_frameId) && length >= MIN_CHARS && length <= MAX_CHARS);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_EDIT && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) RefreshSubmit();
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_BTN_CANCEL) return FrameNotify(m_frameId, FRAME_NOTIFY_EX);
        if (notify.childCode != CHILD_BTN_SUBMIT) return;
        char16_t name[BUFFER_CHARS];
        CtlEditGetText(Child(CHILD_EDIT), BUFFER_CHARS, name);
        FrameNotify(m_frameId, FRAME_NOTIFY_EX + 1, name);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PAGE_MSG_ENABLE, &CDisplayName::EnableAll>()};
};

// ---- The dialog ----

class CPlatformNative : public CUiCtl {
    // TICKET and READ wait for the net layer, AUTO_LOGIN and LOGIN for the result of a login, the
    // last three for the player. EXISTING and DISPLAY_NAME are kept while their login runs, so
    // that their page is still there after an error.
    enum EState : u32 {
        STATE_TICKET = 0,        // asks the platform who is there
        STATE_READ = 1,          // name and password as they were kept
        STATE_AUTO_LOGIN = 2,    // with these
        STATE_LOGIN = 3,         // with the platform's ticket
        STATE_CHOOSE = 4,        // the player says how
        STATE_EXISTING = 5,      // with an account of the game
        STATE_DISPLAY_NAME = 7,  // a new account for the platform's
    };
    enum EChild : i32 { CHILD_HEADER = 0, CHILD_CONTAINER = 1, CHILD_ERROR = 2, CHILD_WAIT = 3 };
    static constexpr ActLoginCodes s_codes{CHILD_WAIT, CHILD_ERROR};

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_HEADER, 79559, u"Header", CTLTEXT_STYLE_CENTER, TEXT_STYLE_HEADER_2);
        // ActTakeAutoLogin stands first, so it is called whatever the settings say.
        const bool isAutoLogin =
            ActTakeAutoLogin() && PrefGetFlag(PREF_FLAG_SAVE_PASSWORD) && NetGameClientCanStoreCredentials();
        constexpr u32 METHOD_PASSWORD = 1;
        const bool hasPlatform =
            NetGameClientPlatformLoginAvailable() && PrefGetValue(PREF_VALUE_LAST_LOGIN_METHOD) != METHOD_PASSWORD;
        // The platform goes before kept credentials: these are tried only if there is no platform
        // login or the password was the last method. Otherwise, without automatic login, the
        // player types.
        Enter(hasPlatform ? STATE_TICKET : isAutoLogin ? STATE_READ : STATE_EXISTING);
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth(360);
        room.Top(CHILD_HEADER);
        room.Gap(8);
        room.Rest(CHILD_CONTAINER);
    }

    // Brings back a page that OnPage has turned off, without building it anew.
    void EnablePage(bool enable) const {
        FrameEnable(m_frameId, true);
        Send(CHILD_CONTAINER, PAGE_MSG_ENABLE, enable);
    }

    // The state changes here alone, together with the page: the old one is destroyed and its input
    // with it. What the new page depends on must be set before the call, such as m_isPending,
    // which the choice page gets as its create parameter.
    void Enter(EState state) {
        m_state = state;
        UiDestroyChild(m_frameId, CHILD_CONTAINER);
        FrameEnable(m_frameId, true);
        FrameShow(Child(CHILD_HEADER), state != STATE_EXISTING);
        const auto showPage = [this](FrameMsgProc proc, FrameParam createParam = {}) {
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_CONTAINER, proc, createParam);
        };
        const auto showStatus = [this](const char16_t* codedText) {
            FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER | UI_STYLE_IN_LAYOUT, CHILD_CONTAINER,
                        CtlTextProc, codedText);
        };
        Rearrange();
        switch (state) {
            case STATE_TICKET:
                showStatus(PlatformText(1));
                // The popup lets the player give up while the platform is asked. The subscription
                // comes before the request, so that the answer can't pass unheard; it arrives as
                // NET_EVENT_PLATFORM_TICKET.
                FrameCreate(m_frameId, FRAME_STYLE_POPUP, CHILD_WAIT, DlgNetCancelProc);
                Subscribe({FRAME_MSG_NET});
                return NetGameClientPlatformRequestTicket();
            case STATE_READ:
                showStatus(TextEncodeId(79565));
                // The answer goes to OnCredentials, which ends this subscription again.
                Subscribe({FRAME_MSG_NET});
                return NetGameClientCredentialsRead();
            case STATE_AUTO_LOGIN:
                // Shows just the text. OnCredentials starts the login after Enter, since it is the
                // one that has the password.
                return showStatus(TextEncodeId(79566));
            case STATE_LOGIN:
                showStatus(PlatformText(1));
                // Without a name this counts on an existing account. NET_ERR_NO_GAME_ACCOUNT as
                // the result makes OnLogin show the choice.
                return LogInByPlatform(false, nullptr);
            case STATE_CHOOSE:
                return showPage(UiCtlProc<CChooseLoginType>, m_isPending);
            case STATE_EXISTING:
                return showPage(UiCtlProc<CLoginExisting>);
            case STATE_DISPLAY_NAME:
                return showPage(UiCtlProc<CDisplayName>);
        }
        ASSERT_SWITCH(state);
    }
    // m_isByPlatform stays set until a login fails or the player turns to an account of the game,
    // because Report tells the parent by it which way was taken.
    void LogInByPlatform(bool isCreating, const char16_t* name) {
        Subscribe({FRAME_MSG_NET});
        m_isByPlatform = true;
        NetGameClientPlatformLogin(isCreating, name);
    }
    // Reached straight from OnLogin, or later from OnPage with the login that was held back. A
    // success by the platform also proves that its user has an account, so coming back to the
    // choice leads to a new ticket and not to the name page. m_hasReported makes the next focus
    // message start over.
    void Report(const NetLogin& login) {
        m_hasReported = true;
        m_hasAccount |= m_isByPlatform;
        m_isPending = false;
        ActRememberLogin(login, m_isByPlatform);
        const ActLoggedIn loggedIn{&login, m_emailStatus, m_isByPlatform};
        FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_DONE, &loggedIn);
    }

    void OnFrameNet(const FrameMsgNet& net) override {
        switch (net.code) {
            case NET_EVENT_CREDENTIALS_READ:
                // An answer that arrives after the state has moved on is dropped.
                if (m_state == STATE_READ) OnCredentials(*static_cast<const NetCredentials*>(net.data));
                return;
            case NET_EVENT_PLATFORM_TICKET: {
                const u32 result = *static_cast<const u32*>(net.data);
                ActEndWait(m_frameId, CHILD_WAIT);
                // Result 0 means that the ticket is there. On failure the page is entered first
                // and the error laid over it; once that is closed, OnErrorClosed finds
                // STATE_EXISTING and enables the page.
                Enter(result ? STATE_EXISTING : STATE_LOGIN);
                if (result) UiErrorShowNet(m_frameId, CHILD_ERROR, net.code, {.code = result});
                return;
            }
            case NET_EVENT_LOGIN:
                return OnLogin(*static_cast<const NetLogin*>(net.data));
            case NET_EVENT_EMAIL_STATUS:
                m_emailStatus = *static_cast<const u32*>(net.data);
                return;
            case NET_EVENT_ONE_TIME_CODE:
                return FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_ONE_TIME_CODE, *static_cast<const u32*>(net.data));
        }
    }
    // Kept credentials are used if reading them succeeded, neither part is empty and the name
    // equals the one in the settings. If the settings hold another name, for example, the player
    // is asked how to log in.
    void OnCredentials(const NetCredentials& stored) {
        Unsubscribe({FRAME_MSG_NET});
        if (stored.result || !*stored.account || !*stored.password ||
            StrCmp(stored.account, PrefGetString(PREF_STRING_EMAIL)))
            return Enter(STATE_CHOOSE);
        // Entered before ActLogIn, so that a failure finds STATE_AUTO_LOGIN and OnErrorClosed
        // leads on to typing.
        Enter(STATE_AUTO_LOGIN);
        ActCredentials credentials;
        StrCopy(credentials.account, stored.account, NET_ACCOUNT_CHARS);
        StrCopy(credentials.password, stored.password, ACT_PASSWORD_CHARS);
        ActLogIn(m_frameId, s_codes, credentials);
    }
    void OnLogin(const NetLogin& login) {
        ActEndWait(m_frameId, CHILD_WAIT);
        m_isPending = false;
        if (login.result == NET_SUCCESS) {
            // Typed or kept credentials and a newly made account are reported at once, for there
            // the way is settled. A login by ticket needs the setting for that; without it the
            // success is held back and the choice page decides.
            if (m_state != STATE_LOGIN || PrefGetFlag(PREF_FLAG_PLATFORM_AUTO_LOGIN)) return Report(login);
            // Copied, because the event's data can't be relied on after this call, and Report
            // needs it when the player has clicked.
            m_pendingLogin = login;  // for the first time: does the player want that?
            m_isPending = true;
            return Enter(STATE_CHOOSE);
        }
        m_isByPlatform = false;
        LogMsg(LOG_DEBUG, "PlatformNative OnAccountLogin err=%u", login.result);
        // Goes the same way as a closed error, just without showing one.
        if (login.result == NET_CANCELLED) return OnErrorClosed();
        // The state stays as it is; the parent's ACT_DLG_LOGIN_MSG_GO_ON resumes the login with
        // the chosen name.
        if (login.result == NET_ERR_CHOOSE_ACCOUNT) return FrameNotify(m_frameId, ACT_DLG_LOGIN_NOTIFY_CHOOSE);
        // Shown as a choice and not as an error. As long as m_hasAccount is false, the platform
        // button there leads on to the name page.
        if (m_state == STATE_LOGIN && login.result == NET_ERR_NO_GAME_ACCOUNT) return Enter(STATE_CHOOSE);
        if (login.result == NET_ERR_TERRITORY) NetGameClientLogout();
        ActShowLoginError(m_frameId, CHILD_ERROR, login);
    }
    // The two automatic states have no input to return to, so they move on: AUTO_LOGIN to typing,
    // LOGIN to the choice. The other states keep their page and enable it again.
    void OnErrorClosed() {
        switch (m_state) {
            case STATE_AUTO_LOGIN:
                return Enter(STATE_EXISTING);
            case STATE_LOGIN:
                return Enter(STATE_CHOOSE);
            default:
                return EnablePage(true);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        if (notify.childCode == CHILD_ERROR) {
            FrameDestroy(notify.frameId);
            return OnErrorClosed();
        }
        if (notify.childCode == CHILD_WAIT) {
            if (notify.notifyId != DLG_MSG_NOTIFY_BTN_2) return;
            // Outside STATE_TICKET the popup belongs to a login, and the cancel goes there. In
            // STATE_TICKET there is no login yet: the request is withdrawn and the popup ended
            // here.
            if (m_state != STATE_TICKET) return ActCancelLogin(notify.frameId);
            NetGameClientPlatformCancelTicket();
            ActEndWait(m_frameId, CHILD_WAIT);
            return Enter(STATE_EXISTING);
        }
        if (notify.childCode == CHILD_CONTAINER) OnPage(notify.notifyId == FRAME_NOTIFY_EX, notify.param);
    }
    void OnPage(bool isFirst, FrameParam param) {  // answer of its two
        switch (m_state) {
            case STATE_CHOOSE:
                if (isFirst) {
                    // The player turns down a platform login that has already succeeded, so it is
                    // logged out before another account is used. The exchange reads and clears the
                    // flag in one step, which keeps a later pass from logging out again.
                    if (std::exchange(m_isPending, false)) NetGameClientLogout();
                    m_isByPlatform = false;
                    return Enter(STATE_EXISTING);
                }
                // Three ways with the platform's account: a login held back is finished, a known
                // account gets a new ticket, and without one the player enters a name for it.
                return m_isPending ? Report(m_pendingLogin) : Enter(m_hasAccount ? STATE_TICKET : STATE_DISPLAY_NAME);
            case STATE_EXISTING:
                if (isFirst) {
                    // 0 differs from METHOD_PASSWORD in OnFrameCreate, so the dialog tries the
                    // platform first again when it is next created.
                    PrefSetValue(PREF_VALUE_LAST_LOGIN_METHOD, 0);
                    return Enter(STATE_TICKET);
                }
                // Sent without a value, which means off: the page takes no second request while
                // this login runs. EnablePage turns it on again.
                Send(CHILD_CONTAINER, PAGE_MSG_ENABLE);
                ActLogIn(m_frameId, s_codes, *param.As<const ActCredentials>());
                return;
            case STATE_DISPLAY_NAME:
                if (isFirst) return Enter(STATE_CHOOSE);
                Send(CHILD_CONTAINER, PAGE_MSG_ENABLE);
                return LogInByPlatform(true, param.As<const char16_t>());
            default:
                return;
        }
    }

    // Takes messages that the plain login dialog also knows, so that the parent can drive both
    // alike. Credentials can be had in STATE_EXISTING alone; in other states the caller's struct
    // is left as it was.
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId == ACT_DLG_LOGIN_MSG_GET_CREDENTIALS && m_state == STATE_EXISTING)
            FrameSendMsg(FrameGetChild(Child(CHILD_CONTAINER), EXISTING_CHILD_LOGIN), ACT_CTL_LOGIN_MSG_GET_CREDENTIALS,
                         msg);
        if (msgId == ACT_DLG_LOGIN_MSG_GO_ON) {
            ActWaitForLogin(m_frameId, s_codes);
            NetGameClientChooseAccount(msg.As<const char16_t>());
        }
        // The player is back, because the login went no further.
        if (msgId == ACT_DLG_LOGIN_MSG_FOCUS && std::exchange(m_hasReported, false))
            Enter(m_state == STATE_EXISTING || m_state == STATE_AUTO_LOGIN ? STATE_EXISTING : STATE_CHOOSE);
        return false;
    }

    EState m_state = STATE_EXISTING;
    // 0 until an event brings a value; goes to the parent inside ActLoggedIn.
    u32 m_emailStatus = 0;
    bool m_isByPlatform = false;
    // Set by Report and cleared by the first focus message after it, so that further ones don't
    // throw away the page and its input.
    bool m_hasReported = false;
    bool m_hasAccount = false;  // the platform's user: no need to make one
    // True while m_pendingLogin holds a success that the parent hasn't been told of. OnLogin
    // clears it first for a new result, and Report clears it too.
    bool m_isPending = false;
    NetLogin m_pendingLogin{};

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
};

// ---- Whether the platform's account shall lead to this one. It tells the login frame 7 and 1 or 0 ----

class CAccountLink : public CUiCtl {
    enum EChild : i32 {
        CHILD_HEADER = 0,
        CHILD_ICON = 1,
        CHILD_DESCRIPTION = 2,
        CHILD_BTN_LINK = 3,
        CHILD_BTN_DO_NOT_LINK = 4,
        CHILD_ASK = 5,
        CHILD_ERROR = 6,
    };
    static constexpr u32 TEXT_DO_NOT_LINK = 79561;

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

private:
    void OnFrameCreate(FrameParam) override {
        FrameSetTextStyle(
            FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER, CHILD_HEADER, CtlTextProc, PlatformText(5), u"Header"),
            TEXT_STYLE_HEADER_2);
        const CtlImageListImage icon{
            UiCutImages(NetGameClientPlatformGetText(NET_PLATFORM_ICON), ICON_DIMS, ICON_DIMS, 1), 0};
        FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc, &icon, u"PlatformIcon");
        // The image list was made here, so its handle is closed here, after the control has been
        // created with it.
        HandleClose(icon.imageList);
        FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER, CHILD_DESCRIPTION, CtlTextProc, PlatformText(6), u"Description");
        const FrameId linkId = FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT, CHILD_BTN_LINK,
                                           UiCtlBtnProc, PlatformText(5), u"ButtonLink");
        FrameSetTextStyle(linkId, TEXT_STYLE_BODY_EMPHASIS);
        ActAddBtn(m_frameId, CHILD_BTN_DO_NOT_LINK, TEXT_DO_NOT_LINK, u"ButtonDoNotLink", CTL_BTN_STYLE_NO_BOX);
        FrameSetForm(m_frameId, u"ActDlgPlatformAccountLink");
    }
    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != NET_EVENT_PLATFORM_LINK) return;
        // One request has one answer, so the subscription ends before success and failure part.
        Unsubscribe({FRAME_MSG_NET});
        const u32 result = *static_cast<const u32*>(net.data);
        if (result) {
            // The buttons stay disabled behind the error. Closing it answers 0, so after a failed
            // link the player goes on without one.
            UiErrorShowNet(m_frameId, CHILD_ERROR, net.code, {.code = result});
            return;
        }
        // Done before the parent is told, so that it finds the masks already reset.
        MissionCliResetChapterMasks();
        FrameNotify(m_frameId, FRAME_NOTIFY_EX, 1);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_BTN_LINK:
                if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
                // Both are turned off, so that neither a second request nor a refusal can come
                // while the first one runs.
                Enable(CHILD_BTN_LINK, false);
                Enable(CHILD_BTN_DO_NOT_LINK, false);
                Subscribe({FRAME_MSG_NET});
                return NetGameClientPlatformLink();
            case CHILD_BTN_DO_NOT_LINK:
                // Refusing needs a second question. Its acceptance sends 0; a cancel there leaves
                // both buttons usable.
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK)
                    AskAbout(m_frameId, CHILD_ASK, PlatformText(7), TEXT_DO_NOT_LINK);
                return;
            case CHILD_ASK:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_5) FrameNotify(m_frameId, FRAME_NOTIFY_EX, 0);
                return;
            case CHILD_ERROR:
                if (notify.notifyId >= FRAME_NOTIFY_EX) FrameNotify(m_frameId, FRAME_NOTIFY_EX, 0);
                return;
        }
    }
};

}  // namespace

u32 ActDlgLoginPlatformNativeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPlatformNative>(hdr, msg, out);
}

u32 ActDlgPlatformAccountLinkProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAccountLink>(hdr, msg, out);
}
