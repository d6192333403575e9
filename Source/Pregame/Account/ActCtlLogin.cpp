#include "Pregame/Account/ActCtlLogin.h"

#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/UiMsg.h"
#include "Net/GmName.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Core/UiCtl.h"

namespace {

// ---- The field for the name ----
// Behind a name without an at sign stands, in grey, the domain that most players of the territory have. It counts as
// if it had been typed.

enum EEditAccountMsg : u32 {
    EDIT_ACCOUNT_MSG_GET_NAME = CTL_EDIT_MSG_EX,  // ActCredentials*: fills in the name
    EDIT_ACCOUNT_MSG_SET_TERRITORY,               // value
};

enum EHint : u32 { HINT_KOREA = 1, HINT_CHT = 3, HINT_JAPAN = 4, HINT_CHS = 5, HINT_CHINA = 6, HINT_NONE = 7 };
constexpr const char16_t* s_domains[HINT_NONE] = {nullptr,
                                                  u"@kr.halcyra.example",
                                                  nullptr,
                                                  u"@tw.halcyra.example",
                                                  u"@jp.halcyra.example",
                                                  u"@cn.halcyra.example",
                                                  u"@halcyra.cn.example"};

class CEditAccount : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlEditProc;
    static constexpr u32 STYLES = CTL_EDIT_STYLE_NO_WHITESPACE;

    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        const u32 result = UiCtlProc<CEditAccount>(hdr, msg, out);
        if (hdr->msgId == CTL_EDIT_MSG_SET_TEXT) UiCtlPtr<CEditAccount>(hdr)->OnText();  // which the field has by now
        return result;
    }

private:
    static constexpr i32 CHILD_HINT = 0;
    static constexpr u32 LOGIN_TERRITORIES = 3;  // also stands for none

    void OnFrameCreate(FrameParam) override {
        CtlEditSetMaxChars(m_frameId, NET_ACCOUNT_CHARS);
        RefreshHint(false);
    }
    void OnFrameLanguage(const FrameMsgLanguage&) override { RefreshHint(false); }
    void OnFrameNotifySelf(const FrameMsgNotify& notify, u32&) override {
        if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) OnText();
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const FrameId hintId = Child(CHILD_HINT);
        if (!hintId) return;
        char16_t text[NET_ACCOUNT_CHARS];
        CtlEditGetText(m_frameId, NET_ACCOUNT_CHARS, text);
        if (FrameTestStyles(m_frameId, CTL_EDIT_STYLE_PASSWORD))
            for (char16_t* c = text; *c; ++c)
                *c = '*';
        const Size2f size = FrameMeasureText(m_frameId, text, STR_ALL, {0, 0, 100000, layout.size.height},
                                             FRAME_TEXT_SINGLE_LINE, FRAME_TEXT_STYLE_DEFAULT, 0);
        const f32 left = size.width + 4;
        FrameSetRect(hintId, {left, 0}, {std::max(layout.size.width - left, 1.0f), layout.size.height});
    }

    void OnText() {
        char16_t text[NET_ACCOUNT_CHARS];
        CtlEditGetText(m_frameId, NET_ACCOUNT_CHARS, text);
        u32 marks[NET_ACCOUNT_CHARS];
        u32 count = 0;
        for (; text[count]; ++count)
            marks[count] = !ValidateEmailChar(CharToLowerAscii(text[count]), EMAIL_BACKSLASH_AT);
        CtlEditSetHighlights(m_frameId, {marks, count});
        RefreshHint(false);
        FrameInvalidateLayout(m_frameId);
    }

    u32 ChooseHint() const {
        if (m_loginTerritory == 2) return HINT_CHINA;
        if (m_loginTerritory == 1) return HINT_CHS;
        switch (TextGetLanguage()) {
            case LANG_KOREAN:
                return HINT_KOREA;
            case LANG_CHINESE_TRADITIONAL:
                return HINT_CHT;
            case LANG_JAPANESE:
                return HINT_JAPAN;
        }
        i32 territory = TERRITORY_UNKNOWN;
        NetGameClientGetAuthTerritory(&territory);
        const bool hasHint = territory == TERRITORY_KOREA || territory == TERRITORY_CHT || territory == TERRITORY_JAPAN;
        return hasHint ? static_cast<u32>(territory) : HINT_NONE;
    }
    void RefreshHint(bool force) {
        char16_t text[NET_ACCOUNT_CHARS];
        CtlEditGetText(m_frameId, NET_ACCOUNT_CHARS, text);
        const u32 hint = StrChr(text, '@') ? u32{HINT_NONE} : ChooseHint();
        FrameId hintId = Child(CHILD_HINT);
        if (hint == HINT_NONE) {
            if (hintId) FrameDestroy(hintId);
            return;
        }
        if (!hintId) {
            constexpr GrColor COLOR = 0x60FFFFFF;
            hintId = FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER | FRAME_STYLE_PARENT_LAYOUT, CHILD_HINT, CtlTextProc);
            CtlTextSetColor(hintId, &COLOR);
        } else if (!force && FrameGetUserData(hintId).Value() == hint) {
            return;
        }
        FrameSetUserData(hintId, hint);
        CtlTextSetText(hintId, s_domains[hint]);
    }
    void GetName(ActCredentials* credentials) const {
        CtlEditGetText(m_frameId, NET_ACCOUNT_CHARS, credentials->account);
        if (const FrameId hintId = Child(CHILD_HINT))
            StrAppend(credentials->account, s_domains[FrameGetUserData(hintId).Value()], NET_ACCOUNT_CHARS);
    }
    void SetTerritory(u32 territory) {
        ASSERT(territory < LOGIN_TERRITORIES);
        m_loginTerritory = territory;
        RefreshHint(true);
    }

    u32 m_loginTerritory = LOGIN_TERRITORIES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<EDIT_ACCOUNT_MSG_GET_NAME, &CEditAccount::GetName>(),
                                             UiOn<EDIT_ACCOUNT_MSG_SET_TERRITORY, &CEditAccount::SetTerritory>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CEditAccount::OnFrameLanguage>()};
};

// ---- Both fields ----

enum EChild : i32 {
    CHILD_TXT_ACCOUNT = 0,
    CHILD_EDIT_ACCOUNT = 1,
    CHILD_BTN_REMEMBER = 2,
    CHILD_TXT_PASSWORD = 3,
    CHILD_EDIT_PASSWORD = 4,
    CHILD_BTN_REMEMBER_PASS = 5,
};

class CLegacyLogin : public CUiCtl {
public:
    ~CLegacyLogin() override { Forget(); }

private:
    static constexpr const char16_t* FORM = u"ActCtlLogin";
    // In place of a password that was kept. Nobody can type them, and they are seen as asterisks.
    static constexpr char16_t MARK = 0xE000, MARKS[] = {MARK, MARK, MARK, MARK, MARK, MARK, MARK, MARK, 0};

    bool HasStyle(u32 style) const { return FrameTestStyles(m_frameId, style); }

    void OnFrameCreate(FrameParam createParam) override {
        const char16_t* const accountName = createParam.As<const ActLoginInit>()->accountName;
        m_logsInByItself = ActTakeAutoLogin();
        constexpr u32 LABEL = CTLTEXT_STYLE_VCENTER, CHECK = CTL_BTN_STYLE_TOGGLE;
        ActAddText(m_frameId, CHILD_TXT_ACCOUNT, 171, u"TxtAccount", LABEL, TEXT_STYLE_HEADER_2);
        MakeAccountEdit(accountName);
        if (!HasStyle(ACT_CTL_LOGIN_STYLE_PLAIN))
            CtlBtnSetChecked(ActAddBtn(m_frameId, CHILD_BTN_REMEMBER, 175, u"BtnRemember", CHECK),
                             PrefGetFlag(PREF_FLAG_EMAIL_ADDRESS));
        ActAddText(m_frameId, CHILD_TXT_PASSWORD, 172, u"TxtPassword", LABEL, TEXT_STYLE_HEADER_2);
        const FrameId passwordId =
            FrameCreate(m_frameId, CTL_EDIT_STYLE_PASSWORD, CHILD_EDIT_PASSWORD, UiCtlEditProc, {}, u"EditPassword");
        CtlEditSetMaxChars(passwordId, ACT_PASSWORD_CHARS);
        const bool canKeep = !HasStyle(ACT_CTL_LOGIN_STYLE_PLAIN) && NetGameClientCanStoreCredentials();
        if (canKeep)
            CtlBtnSetChecked(ActAddBtn(m_frameId, CHILD_BTN_REMEMBER_PASS, 79567, u"BtnRememberPass", CHECK),
                             PrefGetFlag(PREF_FLAG_SAVE_PASSWORD));
        FrameSetForm(m_frameId, FORM);
        FrameRegisterKey(m_frameId, KEY_TAB, 0);

        if (canKeep && PrefGetFlag(PREF_FLAG_SAVE_PASSWORD)) {
            constexpr u32 TEXT_ASKING_KEYRING = 26630;
            m_isReading = true;
            CtlEditSetHintText(passwordId, TextEncodeId(TEXT_ASKING_KEYRING));
            NetGameClientCredentialsRead();
        } else {
            FrameSetFocus(*accountName ? passwordId : Child(CHILD_EDIT_ACCOUNT));
        }
    }

    void MakeAccountEdit(const char16_t* text) {
        const u32 styles = PrefGetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME) ? CTL_EDIT_STYLE_PASSWORD : 0;
        const FrameId id =
            FrameCreate(m_frameId, styles, CHILD_EDIT_ACCOUNT, CEditAccount::FrameProc, {}, u"EditAccount");
        CtlEditSetText(id, text);
        if (!HasStyle(ACT_CTL_LOGIN_STYLE_FIXED_NAME)) return;
        CtlEditSetReadOnly(id, true);  // also when a dialog enables all that it holds
        FrameEnable(id, false);
    }
    void OnPref(const UiMsgPref& changed) {
        if (changed.pref == PREF_FLAG_HIDE_ACCOUNT_NAME) RemakeAccountEdit();
    }
    void RemakeAccountEdit() {
        char16_t text[NET_ACCOUNT_CHARS];
        const FrameId oldId = Child(CHILD_EDIT_ACCOUNT);
        const bool hadFocus = FrameHasFocus(oldId), wasEnabled = FrameIsEnabled(oldId);
        CtlEditGetText(oldId, NET_ACCOUNT_CHARS, text);
        FrameDestroy(oldId);
        MakeAccountEdit(text);
        const FrameId newId = Child(CHILD_EDIT_ACCOUNT);
        FrameReorder(newId, 0, Child(CHILD_TXT_ACCOUNT));  // for the Tab key
        if (!wasEnabled) FrameEnable(newId, false);
        if (hadFocus) FrameSetFocus(newId);
        FrameSetForm(m_frameId, FORM);
    }

    // With a password that was kept no field has the focus: this leads to it.
    void OnFrameKeyDown(const FrameMsgKey& key) override {
        if (key.key == KEY_TAB && !FrameGetFocus()) FrameSetFocus(Child(CHILD_EDIT_PASSWORD));
    }

    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code == NET_EVENT_ACCOUNT_CREATED) OnAccountCreated(*static_cast<const NetAccountCreated*>(net.data));
        if (net.code == NET_EVENT_CREDENTIALS_READ && m_isReading)
            OnCredentialsRead(*static_cast<const NetCredentials*>(net.data));
    }
    void OnAccountCreated(const NetAccountCreated& created) {  // the player will log in with it
        if (created.result != NET_SUCCESS || HasStyle(ACT_CTL_LOGIN_STYLE_FIXED_NAME)) return;
        ForgetPassword();
        CtlEditSetText(Child(CHILD_EDIT_ACCOUNT), created.email);
        NotifyChanged();
    }
    void EndReading() {
        m_isReading = false;
        CtlEditSetHintText(Child(CHILD_EDIT_PASSWORD), nullptr);
    }
    void OnCredentialsRead(const NetCredentials& stored) {
        EndReading();
        char16_t account[NET_ACCOUNT_CHARS];
        CtlEditGetText(Child(CHILD_EDIT_ACCOUNT), NET_ACCOUNT_CHARS, account);
        m_isRemembered = !stored.result && *stored.account && *stored.password && !StrCmp(stored.account, account);
        if (!m_isRemembered) {
            if (!FrameGetFocus()) Focus();  // else the player has it where he wants it
            return;
        }
        StrCopy(m_storedPassword, stored.password, ACT_PASSWORD_CHARS);
        CtlEditSetText(Child(CHILD_EDIT_PASSWORD), MARKS);
        NotifyChanged();
        if (m_logsInByItself) FrameNotify(m_frameId, ACT_CTL_LOGIN_NOTIFY_LOG_IN);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isChecked = notify.notifyId == CTL_BTN_NOTIFY_CHECKED;
        const bool isUnchecked = notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED;
        switch (notify.childCode) {
            case CHILD_EDIT_ACCOUNT:
            case CHILD_EDIT_PASSWORD:
                if (notify.notifyId != CTL_EDIT_NOTIFY_CHANGED) return;
                ForgetPassword();
                return NotifyChanged();
            case CHILD_BTN_REMEMBER:
                if (isChecked) PrefSetFlag(PREF_FLAG_EMAIL_ADDRESS, 1);
                if (!isUnchecked) return;
                PrefSetFlag(PREF_FLAG_EMAIL_ADDRESS, 0);
                PrefSetFlag(PREF_FLAG_SAVE_PASSWORD, 0);
                if (const FrameId id = Child(CHILD_BTN_REMEMBER_PASS)) CtlBtnSetChecked(id, false);
                return;
            case CHILD_BTN_REMEMBER_PASS:
                if (isChecked) {
                    PrefSetFlag(PREF_FLAG_SAVE_PASSWORD, 1);
                    PrefSetFlag(PREF_FLAG_EMAIL_ADDRESS, 1);
                    CtlBtnSetChecked(Child(CHILD_BTN_REMEMBER), true);
                }
                if (!isUnchecked) return;
                PrefSetFlag(PREF_FLAG_SAVE_PASSWORD, 0);
                ForgetPassword();
                return NotifyChanged();
        }
    }

    void OnFrameEnable(bool isEnabled) override {
        const FrameId accountId = Child(CHILD_EDIT_ACCOUNT), passwordId = Child(CHILD_EDIT_PASSWORD);
        FrameEnable(accountId, isEnabled && !HasStyle(ACT_CTL_LOGIN_STYLE_FIXED_NAME));
        FrameEnable(passwordId, isEnabled);
        if (isEnabled)
            Focus();
        else if (FrameHasFocus(accountId) || FrameHasFocus(passwordId))
            FrameSetFocus(0);
    }

    void Forget() {
        m_isRemembered = false;
        OsSecureZero(m_storedPassword, sizeof m_storedPassword);
    }
    // The player wants another one. What he has typed between the marks, or in place of them, stays.
    void ForgetPassword() {
        if (m_isReading) EndReading();
        if (!m_isRemembered) return;
        Forget();
        const FrameId id = Child(CHILD_EDIT_PASSWORD);
        ActCredentials typed;
        CtlEditGetText(id, ACT_PASSWORD_CHARS, typed.password);
        *std::remove(typed.password, typed.password + StrLen(typed.password), MARK) = 0;
        CtlEditSetText(id, typed.password);
    }
    void ClearPassword() {
        if (m_isRemembered) return;
        CtlEditSetText(Child(CHILD_EDIT_PASSWORD), u"");
        NotifyChanged();
    }
    void Clear() {
        ClearPassword();
        CtlEditSetText(Child(CHILD_EDIT_ACCOUNT), u"");
        FrameSetFocus(Child(CHILD_EDIT_ACCOUNT));
        NotifyChanged();
    }
    void FocusName() const { FrameSetFocus(Child(CHILD_EDIT_ACCOUNT)); }
    void SetTerritory(u32 territory) const { Send(CHILD_EDIT_ACCOUNT, EDIT_ACCOUNT_MSG_SET_TERRITORY, territory); }
    void Focus() {
        const FrameId accountId = Child(CHILD_EDIT_ACCOUNT);
        if (FrameIsEnabled(accountId) && !CtlEditGetTextLength(accountId))
            FrameSetFocus(accountId);
        else if (!m_isRemembered && !m_isReading)
            FrameSetFocus(Child(CHILD_EDIT_PASSWORD));
    }

    void GetCredentials(ActCredentials* credentials) const {
        Send(CHILD_EDIT_ACCOUNT, EDIT_ACCOUNT_MSG_GET_NAME, credentials);
        if (m_isRemembered)
            StrCopy(credentials->password, m_storedPassword, ACT_PASSWORD_CHARS);
        else
            CtlEditGetText(Child(CHILD_EDIT_PASSWORD), ACT_PASSWORD_CHARS, credentials->password);
    }
    u32 AnswerComplete() const { return IsComplete(); }
    bool IsComplete() const {
        ActCredentials typed;
        CtlEditGetText(Child(CHILD_EDIT_ACCOUNT), NET_ACCOUNT_CHARS, typed.account);
        if (!*typed.account) return false;
        const bool hasPassword =
            m_isRemembered ? *m_storedPassword : CtlEditGetTextLength(Child(CHILD_EDIT_PASSWORD)) != 0;
        return hasPassword || StrChr(typed.account, '\\');
    }
    void NotifyChanged() { FrameNotify(m_frameId, ACT_CTL_LOGIN_NOTIFY_CHANGED, IsComplete()); }

    bool m_isRemembered = false;  // the field stands for the password that was kept
    bool m_isReading = false;     // the keyring is asked for it, and may ask the player
    bool m_logsInByItself = false;
    char16_t m_storedPassword[ACT_PASSWORD_CHARS] = {};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ACT_CTL_LOGIN_MSG_GET_CREDENTIALS, &CLegacyLogin::GetCredentials>(),
                                             UiOn<ACT_CTL_LOGIN_MSG_CLEAR, &CLegacyLogin::Clear>(),
                                             UiOn<ACT_CTL_LOGIN_MSG_CLEAR_PASSWORD, &CLegacyLogin::ClearPassword>(),
                                             UiOn<ACT_CTL_LOGIN_MSG_IS_COMPLETE, &CLegacyLogin::AnswerComplete>(),
                                             UiOn<ACT_CTL_LOGIN_MSG_FOCUS_NAME, &CLegacyLogin::FocusName>(),
                                             UiOn<ACT_CTL_LOGIN_MSG_FOCUS, &CLegacyLogin::Focus>(),
                                             UiOn<ACT_CTL_LOGIN_MSG_SET_TERRITORY, &CLegacyLogin::SetTerritory>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CLegacyLogin::OnPref>(),
                                             UiOn<FRAME_MSG_NET, &CLegacyLogin::OnFrameNet>()};
};

// ---- The frame around them: pages for further ways to log in ----

constexpr i32 CHILD_PAGES = 0;

class CCtlLogin : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {  // those of a login go to its page
        if (msgId < ACT_CTL_LOGIN_MSG_GET_CREDENTIALS || msgId >= ACT_CTL_LOGIN_MSGS_END) return false;
        FrameSendMsg(GetPage(), msgId, msg, out);
        return true;
    }

private:
    FrameId GetPage() const {
        const FrameId pagesId = Child(CHILD_PAGES);
        return CtlPageGetPageFrame(pagesId, CtlPageGetSelectedPage(pagesId));
    }
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_PAGE = 89218;
        constexpr u32 PAGE_STYLES = 0x17000;
        const u32 styles = CTL_PAGE_STYLE_AUTO_HIDE_TABS | CTL_PAGE_STYLE_WRAP_TABS | FRAME_STYLE_PARENT_LAYOUT |
                           FRAME_STYLE_PARENT_SIZE | FRAME_STYLE_FILL;
        const FrameId pagesId = FrameCreate(m_frameId, styles, CHILD_PAGES, UiCtlPageProc);
        CtlPageAddPage(pagesId, {TextEncodeId(TEXT_PAGE), FrameTestStyles(m_frameId, PAGE_STYLES), 0,
                                 UiCtlProc<CLegacyLogin>, createParam});
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_PAGE_NOTIFY_SELECT) {
            FrameSendMsg(GetPage(), ACT_CTL_LOGIN_MSG_CLEAR_PASSWORD);
            FrameNotify(m_frameId, ACT_CTL_LOGIN_NOTIFY_CHANGED, ActCtlLoginIsComplete(m_frameId));
        } else if (notify.notifyId == CTL_PAGE_NOTIFY_PAGE) {
            const auto& page = *notify.param.As<const CtlPageNotification>();
            if (page.notifyId >= FRAME_NOTIFY_EX) FrameNotify(m_frameId, page.notifyId, page.param);
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(Child(CHILD_PAGES), measure.maxSize);
    }
};

}  // namespace

u32 ActCtlLoginProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCtlLogin>(hdr, msg, out);
}

ActLoginInit ActGetLoginInit() {
    const auto get = [](EParam param, EPrefString pref) {
        const char16_t* const given = ParamGetString(param);
        if (*given) return given;
        return PrefGetFlag(PREF_FLAG_EMAIL_ADDRESS) ? PrefGetString(pref) : u"";
    };
    return {get(PARAM_EMAIL, PREF_STRING_EMAIL), get(PARAM_CHARACTER, PREF_STRING_SECURITY_CHARACTER_NAME)};
}

bool ActCtlLoginIsComplete(FrameId frameId) {
    u32 isComplete = 0;
    FrameSendMsg(frameId, ACT_CTL_LOGIN_MSG_IS_COMPLETE, {}, &isComplete);
    return isComplete;
}
