#include <algorithm>
#include <iterator>

#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Net/GmName.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActScreens.h"
#include "Pregame/Account/ActWizard.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiError.h"
#include "Ui/Dialog/DlgNetCancel.h"

// A new account: first what that is, then an e-mail address and a password. At the end the player logs in with it.

namespace {

// ---- The first page ----

constexpr u32 START_NOTIFY_CREATE = 9;  // param: 1

class CStart : public CUiCtl {
    enum EChild : i32 { CHILD_BORDER = 1, CHILD_BTN_CREATE = 3, CHILD_BANNER = 4, CHILD_HEADER = 6 };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 FILE_BANNER = 164469;
        const FrameId borderId = FrameCreate(m_frameId, 0, CHILD_BORDER, UiCtlPanelProc, {}, u"BorderCreate");
        FrameSetMouseFlags(borderId, 0, FRAME_ALL_FLAGS);
        FrameSetLayer(borderId, -1);
        ActAddBtn(m_frameId, CHILD_BTN_CREATE, 162, u"BtnCreate", CTL_BTN_STYLE_RADIO);
        FrameSetLayer(ActAddText(m_frameId, CHILD_HEADER, 160, u"Header", 0, TEXT_STYLE_HEADER_2), 2);
        FrameSetLayer(ActAddPicture(m_frameId, CHILD_BANNER, u"ImgBanner", FILE_BANNER, {512, 32}, {512, 32}), 1);
        FrameSetForm(m_frameId, u"ActCreate-CreateLogin");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_BTN_CREATE && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            FrameNotify(m_frameId, START_NOTIFY_CREATE, 1);
    }
};

// ---- Address and password ----

constexpr u32 EMAIL_MSG_GET = FRAME_MSG_EX;  // ActCredentials*
enum EEmailNotify : u32 { EMAIL_NOTIFY_COMPLETE = FRAME_NOTIFY_EX, EMAIL_NOTIFY_INCOMPLETE };

HFrameImageList sm_imageList;

class CActCrEmail : public CUiCtl {
public:
    void Get(ActCredentials* credentials) const {
        CtlEditGetText(Child(CHILD_EMAIL_EDIT), NET_ACCOUNT_CHARS, credentials->account);
        CtlEditGetText(Child(CHILD_PASSWORD_EDIT), ACT_PASSWORD_CHARS, credentials->password);
    }

private:
    enum EChild : i32 {
        CHILD_EXPLAIN = 0,
        CHILD_POLICY_TEXT = 1,
        CHILD_AGE_TEXT = 2,
        CHILD_EMAIL_TEXT = 3,
        CHILD_EMAIL_EDIT = 4,
        CHILD_EMAIL_VERIFY_TEXT = 5,
        CHILD_EMAIL_VERIFY_EDIT = 6,
        CHILD_PASSWORD_TEXT = 7,
        CHILD_PASSWORD_EDIT = 8,
        CHILD_PASSWORD_VERIFY_TEXT = 9,
        CHILD_PASSWORD_VERIFY_EDIT = 10,
        CHILD_BORDER = 11,
        CHILD_IMAGES = 12,  // 4, one for each rule
        CHILD_RULES = 17,
    };
    static constexpr u32 RULES = 4;
    static constexpr i32 s_edits[RULES] = {CHILD_EMAIL_EDIT, CHILD_EMAIL_VERIFY_EDIT, CHILD_PASSWORD_EDIT,
                                           CHILD_PASSWORD_VERIFY_EDIT};
    enum EImage : u32 { IMAGE_RIGHT = 1, IMAGE_WRONG = 3 };

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_EXPLAIN, 31429, u"EmailExplain");
        ActAddText(m_frameId, CHILD_POLICY_TEXT, 54, u"EmailPolicyText", 0, TEXT_STYLE_HEADER_2);
        ActAddText(m_frameId, CHILD_AGE_TEXT, 79267, u"EmailAgeText", 0, TEXT_STYLE_HEADER_2);

        constexpr struct {
            u32 textId;
            const char16_t *textName, *editName, *imageName, *ruleName;
            u32 ruleTextId;
        } ROWS[RULES] = {
            {55, u"EmailText", u"EmailEdit", u"ErrorEmailImg", u"ErrorEmail", 52},
            {56, u"EmailVerifyText", u"EmailVerifyEdit", u"ErrorEmailVerifyImg", u"ErrorEmailVerify", 129},
            {172, u"PasswordText", u"PasswordEdit", u"ErrorPasswordImg", u"ErrorPassword", 297},
            {57, u"PasswordVerifyText", u"PasswordVerifyEdit", u"ErrorPasswordVerifyImg", u"ErrorPasswordVerify", 53},
        };
        for (u32 i = 0; i < RULES; ++i) {
            const i32 rule = static_cast<i32>(i);
            const bool isPassword = s_edits[i] >= CHILD_PASSWORD_EDIT;
            CtlTextSetColor(
                ActAddText(m_frameId, s_edits[i] - 1, ROWS[i].textId, ROWS[i].textName, CTLTEXT_STYLE_VCENTER),
                &ACT_COLOR_LINK);
            CtlEditSetMaxChars(FrameCreate(m_frameId, isPassword ? CTL_EDIT_STYLE_PASSWORD : 0, s_edits[i],
                                           UiCtlEditProc, {}, ROWS[i].editName),
                               isPassword ? ACT_PASSWORD_CHARS : NET_ACCOUNT_CHARS);
            const CtlImageListImage image{sm_imageList, IMAGE_WRONG};
            FrameCreate(m_frameId, 0, CHILD_IMAGES + rule, CtlImageListProc, &image, ROWS[i].imageName);
            const FrameId ruleId =
                FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER, CHILD_RULES + rule, CtlTextProc,
                            TextEncodeIdArgs(ROWS[i].ruleTextId, {{TEXT_NUM1, MIN_PASSWORD}}), ROWS[i].ruleName);
            FrameSetMouseFlags(ruleId, FRAME_MOUSE_DEFAULT, 0);
        }
        const FrameId borderId = FrameCreate(m_frameId, 0, CHILD_BORDER, UiCtlPanelProc, {}, u"Border");
        FrameSetMouseFlags(borderId, 0, FRAME_ALL_FLAGS);
        FrameSetLayer(borderId, -1);
        FrameSubclass(m_frameId, ActIllustrationProc, ACT_ILLUSTRATION_SECOND);
        FrameSetForm(m_frameId, u"ActCrEmail");
    }

    static constexpr u32 MIN_PASSWORD = 7;

    void CheckRules() const {
        ActCredentials first, second;
        Get(&first);
        CtlEditGetText(Child(CHILD_EMAIL_VERIFY_EDIT), NET_ACCOUNT_CHARS, second.account);
        CtlEditGetText(Child(CHILD_PASSWORD_VERIFY_EDIT), ACT_PASSWORD_CHARS, second.password);
        char16_t lower[NET_ACCOUNT_CHARS], checked[NET_ACCOUNT_CHARS];
        StrCopyLower(lower, first.account, NET_ACCOUNT_CHARS);
        const bool isEmail = !GmEmailValidate(checked, lower, NET_ACCOUNT_CHARS, 0);
        const bool isPassword = StrLen(first.password) >= MIN_PASSWORD;
        const bool holds[RULES] = {isEmail, isEmail && !StrCmp(first.account, second.account), isPassword,
                                   isPassword && !StrCmp(first.password, second.password)};
        bool isComplete = true;
        for (u32 i = 0; i < RULES; ++i) {
            CtlImageListSetImageIndex(Child(CHILD_IMAGES + static_cast<i32>(i)), holds[i] ? IMAGE_RIGHT : IMAGE_WRONG);
            isComplete &= holds[i];
        }
        FrameNotify(m_frameId, isComplete ? EMAIL_NOTIFY_COMPLETE : EMAIL_NOTIFY_INCOMPLETE);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 rule = static_cast<u32>(notify.childCode - CHILD_RULES);
        if (rule < RULES && notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN) FrameSetFocus(Child(s_edits[rule]));
        if (std::ranges::find(s_edits, notify.childCode) != std::end(s_edits) &&
            notify.notifyId == CTL_EDIT_NOTIFY_CHANGED)
            CheckRules();
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static void Register() {
        constexpr u32 FILE_MARKS = 157942;
        sm_imageList = UiCutImages(FILE_MARKS, {64, 64}, {32, 32}, 4);
    }
    static void Unregister() { HandleClose(std::exchange(sm_imageList, {})); }
    static constexpr UiHandler HANDLERS[] = {UiOn<EMAIL_MSG_GET, &CActCrEmail::Get>()};
};

u32 CrEmailProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CActCrEmail>(hdr, msg, out);
}

// ---- The wizard ----

enum EState : u32 { STATE_START = 1, STATE_EMAIL = 2, STATES = 7, STATE_READY = 100 };  // the last enables "create"
constexpr u64 START = 1 << STATE_START, EMAIL = 1 << STATE_EMAIL;

enum EChild : i32 {
    CHILD_BOTTOM_BAR = 0,
    CHILD_EMAIL = 4,
    CHILD_BTN_CANCEL = 6,
    CHILD_BTN_CREATE = 7,
    CHILD_LOGIN = 8,
    CHILD_BTN_NEXT = 10,
    CHILD_BTN_PREV = 12,
    CHILD_TITLE = 13,
    CHILD_WAIT = 15,
    CHILD_ERROR = 17,
    CHILD_DONE = 18,
};
constexpr u32 BACKWARD = CTL_BTN_STYLE_KEY_9 | CTL_BTN_STYLE_NO_BOX;
constexpr u32 FORWARD = CTL_BTN_STYLE_KEYS_ALT | CTL_BTN_STYLE_NO_BOX;
constexpr ActWizardRow s_rows[] = {
    {CHILD_BOTTOM_BAR, u"BottomBar", ActBottomBarProc, 0, 0, ACT_ALL_STATES, -1, 0},
    {CHILD_EMAIL, u"Email", CrEmailProc, 0, 0, EMAIL, 0, ACT_ROW_FOCUS | ACT_ROW_PAGE},
    {CHILD_BTN_CANCEL, u"BtnCancel", UiCtlBtnProc, TEXT_CANCEL, BACKWARD, START, 1, 0},
    {CHILD_BTN_CREATE, u"BtnCreate", UiCtlBtnProc, 447, FORWARD, EMAIL, 1, ACT_ROW_WITH_NEXT},
    {CHILD_LOGIN, u"Login", UiCtlProc<CStart>, 0, 0, START, 0, ACT_ROW_PAGE},
    {CHILD_BTN_NEXT, u"BtnNext", UiCtlBtnProc, TEXT_NEXT, FORWARD, START, 1, ACT_ROW_WITH_NEXT},
    {CHILD_BTN_PREV, u"BtnPrev", UiCtlBtnProc, TEXT_BACK, BACKWARD, EMAIL, 1, 0},
    {CHILD_TITLE, u"TopBarText", UiCtlBannerTextProc, 348, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, ACT_ALL_STATES,
     1, 0},
};

class CActCreate : public CActWizard {
public:
    CActCreate() : CActWizard(s_rows, STATES, CHILD_TITLE) { m_state.SetState(STATE_START); }

private:
    Page GetPage(u32 state) const override { return {state == STATE_START ? 78u : 76u, u"ActCreate-Base"}; }
    void OnFrameCreate(FrameParam) override { LayOut(); }
    void SetNext(u32 state) {
        m_state.SetNext(state);
        LayOut();
    }
    void Enable(bool enable) {
        CtlDefEnableChildren(m_frameId, enable);
        if (enable) LayOut();
    }

    void Create() {
        Enable(false);
        FrameCreate(m_frameId, FRAME_STYLE_POPUP, CHILD_WAIT, DlgNetCancelProc);
        ActCredentials credentials;
        Send(CHILD_EMAIL, EMAIL_MSG_GET, &credentials);
        NetGameClientAccountCreate(credentials.account, credentials.password);
    }
    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != NET_EVENT_ACCOUNT_CREATED || Child(CHILD_DONE)) return;
        const auto& created = *static_cast<const NetAccountCreated*>(net.data);
        if (const FrameId id = Child(CHILD_WAIT)) FrameDestroy(id);
        if (created.result == NET_CANCELLED) return Enable(true);
        if (created.result != NET_SUCCESS) {
            UiErrorShowNet(m_frameId, CHILD_ERROR, net.code,
                           {.code = created.result, .name = created.email, .address = &created.server});
            return;
        }
        constexpr u32 TEXT_CREATED = 298;
        Enable(false);  // again, if the player cancelled it too late
        const FrameId id =
            FrameCreate(m_frameId, DLG_MSG_STYLE_BTN_5, CHILD_DONE, UiCtlDlgMsgProc, TextEncodeId(TEXT_CREATED));
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
        FrameSubclass(id, UiCtlDlgProc);
    }
    void CloseAndLogOut() {
        Close();
        NetGameClientLogout();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        switch (notify.childCode) {
            case CHILD_LOGIN:
                if (notify.notifyId == START_NOTIFY_CREATE) SetNext(STATE_EMAIL);
                return;
            case CHILD_EMAIL:
                return SetNext(notify.notifyId == EMAIL_NOTIFY_COMPLETE ? STATE_READY : CUiInterfaceState::NONE);
            case CHILD_WAIT:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_2) NetGameClientCancel(NET_REQUEST_ACCOUNT_CREATE);
                return;
            case CHILD_ERROR:
                return Enable(true);
            case CHILD_BTN_CANCEL:
            case CHILD_DONE:
                return CloseAndLogOut();
            case CHILD_BTN_CREATE:
                return Create();
            case CHILD_BTN_NEXT:
                m_state.Forward();
                return LayOut();
            case CHILD_BTN_PREV:
                m_state.Back();
                return LayOut();
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr u32 STYLES = FRAME_STYLE_FILL;
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_NET, &CActCreate::OnFrameNet>(),
                                             UiOnAll(CActWizard::HANDLERS)};
};

}  // namespace

u32 ActCreateProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CActCreate>(hdr, msg, out);
}
