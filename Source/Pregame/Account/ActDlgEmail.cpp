#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/UiMsg.h"
#include "Net/GmName.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Dialog/DlgNetCancel.h"

// Two dialogs for players whose e-mail address isn't confirmed.

namespace {

void Wait(FrameId dialogId, i32 waitCode) {
    FrameEnable(dialogId, false);
    FrameCreate(dialogId, FRAME_STYLE_POPUP, waitCode, DlgNetCancelProc);
    FrameSubscribeMsg(dialogId, FRAME_MSG_NET);
}

// ---- What can be done about it. The login frame is told the player's choice ----

class CValidationError : public CUiCtl {
    enum EChild : i32 {
        CHILD_TEXT = 0,
        CHILD_CHANGE = 1,
        CHILD_RESEND = 2,
        CHILD_GO_ON = 3,
        CHILD_BTN_CANCEL = 4,
        CHILD_ERROR = 5,
        CHILD_WAIT = 6,
    };
    enum ENotify : u32 { NOTIFY_CHANGE = FRAME_NOTIFY_EX, NOTIFY_GIVE_UP, NOTIFY_GO_ON, NOTIFY_SENT };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_REASON = 334;
        constexpr u32 TEXT_CHOICES = 335;  // 3, each with a link
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT;
        const ActLoggedIn& login = *createParam.As<const ActLoggedIn>();
        ASSERT(login.emailStatus == NET_MAIL_VALIDATION_REJECTED || login.emailStatus == NET_MAIL_VALIDATION_RETURNED);
        FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER | STYLES, CHILD_TEXT, CtlTextProc,
                    TextEncodeIdArgs(TEXT_REASON, {{TEXT_STR1, ActGetShownName(login.login->accountName)}}));
        for (u32 i = 0; i < 3; ++i) {
            constexpr GrColor COLOR = 0xFFF0F0F0;
            const FrameId id = FrameCreate(m_frameId, STYLES, CHILD_CHANGE + static_cast<i32>(i), CtlTextMlProc,
                                           TextEncodeId(TEXT_CHOICES + i));
            CtlTextMlSetAnchorColor(id, &ACT_COLOR_LINK);
            CtlTextMlSetSecondColor(id, &ACT_COLOR_LINK_HOVERED);
            CtlTextMlSetThirdColor(id, &COLOR);
        }
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, TEXT_CANCEL, nullptr,
                  CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEY_9 | STYLES);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 WIDTH = 420;
        room.FitWidth(WIDTH, WIDTH);
        for (const i32 text : {CHILD_TEXT, CHILD_CHANGE, CHILD_RESEND, CHILD_GO_ON}) {
            room.Top(text);
            room.Gap(FrameGetTextHeight(m_frameId));
        }
        room.TopRight(CHILD_BTN_CANCEL);
    }

    void Resend() const {
        Wait(m_frameId, CHILD_WAIT);
        NetGameClientResendValidation();
    }
    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != NET_EVENT_VALIDATION_SENT) return;
        const u32 result = *static_cast<const u32*>(net.data);
        ActEndWait(m_frameId, CHILD_WAIT);
        if (result == NET_SUCCESS)
            FrameNotify(m_frameId, NOTIFY_SENT);
        else if (result == NET_CANCELLED)
            FrameEnable(m_frameId, true);
        else
            UiErrorShowNet(m_frameId, CHILD_ERROR, net.code, {.code = result});
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isLink = notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK;
        switch (notify.childCode) {
            case CHILD_CHANGE:
                if (isLink) FrameNotify(m_frameId, NOTIFY_CHANGE);
                return;
            case CHILD_RESEND:
                if (isLink) Resend();
                return;
            case CHILD_GO_ON:
                if (isLink) FrameNotify(m_frameId, NOTIFY_GO_ON);
                return;
            case CHILD_BTN_CANCEL:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) FrameNotify(m_frameId, NOTIFY_GIVE_UP);
                return;
            case CHILD_ERROR:
                if (notify.notifyId == UI_ERROR_NOTIFY_CLOSED) FrameEnable(m_frameId, true);
                if (notify.notifyId == UI_ERROR_NOTIFY_ACCEPTED) Resend();
                return;
            case CHILD_WAIT:
                if (notify.notifyId != DLG_MSG_NOTIFY_BTN_2) return;
                FrameEnable(notify.frameId, false);
                NetGameClientCancel(NET_REQUEST_VALIDATION);
                return;
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
};

// ---- Another address. It tells the login frame 7 and the NetEmailChanged, or 8 ----

class CChangeEmail : public CUiCtl {
public:
    void OnPref(const UiMsgPref& changed) {
        if (changed.pref == PREF_FLAG_HIDE_ACCOUNT_NAME) RemakeEdits();
    }
    void RemakeEdits() {
        for (const i32 code : {CHILD_EDIT_EMAIL1, CHILD_EDIT_EMAIL2}) {
            char16_t text[NET_ACCOUNT_CHARS];
            const FrameId oldId = Child(code);
            const FrameId previousId = FrameGetRelative(m_frameId, FRAME_REL_CHILD_PREV, oldId);
            const bool hadFocus = FrameHasFocus(oldId);
            CtlEditGetText(oldId, NET_ACCOUNT_CHARS, text);
            FrameDestroy(oldId);
            const FrameId id = MakeEdit(code);
            CtlEditSetText(id, text);
            FrameReorder(id, 0, previousId);
            if (hadFocus) FrameSetFocus(id);
        }
        FrameSetForm(m_frameId, FORM);
    }

private:
    enum EChild : i32 {
        CHILD_TITLE = 0,
        CHILD_EDIT_EMAIL1 = 1,
        CHILD_EDIT_EMAIL2 = 2,
        CHILD_EDIT_PASS = 3,
        CHILD_TXT_EMAIL1 = 4,
        CHILD_TXT_EMAIL2 = 5,
        CHILD_TXT_PASS = 6,
        CHILD_BTN_SUBMIT = 7,
        CHILD_BTN_CANCEL = 8,
        CHILD_WAIT = 9,
        CHILD_ERROR = 10,
    };
    static constexpr const char16_t* FORM = u"ActCtlChangeEmail";

    FrameId MakeEdit(i32 code) const {
        const u32 styles = PrefGetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME) ? CTL_EDIT_STYLE_PASSWORD : 0;
        const FrameId id = FrameCreate(m_frameId, styles, code, UiCtlEditProc, {},
                                       code == CHILD_EDIT_EMAIL1 ? u"EditEmail1" : u"EditEmail2");
        CtlEditSetMaxChars(id, NET_ACCOUNT_CHARS);
        return id;
    }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TITLE = 310;
        char16_t name[NET_ACCOUNT_CHARS];
        NetGameClientAccountGetLoginName(name, NET_ACCOUNT_CHARS);
        FrameCreate(m_frameId, 0, CHILD_TITLE, CtlTextProc,
                    TextEncodeIdArgs(TEXT_TITLE, {{TEXT_STR1, ActGetShownName(name)}}), u"TxtTitle");
        const auto addLabel = [this](i32 code, u32 textId, const char16_t* label) {
            CtlTextSetColor(ActAddText(m_frameId, code, textId, label, CTLTEXT_STYLE_VCENTER), &ACT_COLOR_LINK);
        };
        addLabel(CHILD_TXT_EMAIL1, 312, u"TxtEmail1");
        addLabel(CHILD_TXT_EMAIL2, 313, u"TxtEmail2");
        MakeEdit(CHILD_EDIT_EMAIL1);
        MakeEdit(CHILD_EDIT_EMAIL2);
        addLabel(CHILD_TXT_PASS, 172, u"TxtPass");
        CtlEditSetMaxChars(
            FrameCreate(m_frameId, CTL_EDIT_STYLE_PASSWORD, CHILD_EDIT_PASS, UiCtlEditProc, {}, u"EditPass"),
            ACT_PASSWORD_CHARS);
        constexpr u32 BTN = CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX;
        ActAddBtn(m_frameId, CHILD_BTN_SUBMIT, 33, u"BtnSubmit", BTN | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED);
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, TEXT_CANCEL, u"BtnCancel", BTN | CTL_BTN_STYLE_KEY_9);
        FrameSetForm(m_frameId, FORM);
        FrameSetFocus(Child(CHILD_EDIT_EMAIL1));
    }

    void RefreshSubmit() const {
        bool isComplete = true;
        for (const i32 code : {CHILD_EDIT_EMAIL1, CHILD_EDIT_EMAIL2, CHILD_EDIT_PASS})
            isComplete &= CtlEditGetTextLength(Child(code)) != 0;
        Enable(CHILD_BTN_SUBMIT, isComplete);
    }
    void EnableAll() const {
        FrameEnable(m_frameId, true);
        RefreshSubmit();
    }

    void Submit() const {
        constexpr u32 TEXT_NO_ADDRESS = 1276, TEXT_SAME_ADDRESS = 317, TEXT_DIFFERENT = 316;
        const auto refuse = [this](const char16_t* text) {
            UiErrorShowText(m_frameId, CHILD_ERROR, text, false, false);
        };
        ActCredentials entered;
        char16_t lower[NET_ACCOUNT_CHARS], checked[NET_ACCOUNT_CHARS], other[NET_ACCOUNT_CHARS];
        CtlEditGetText(Child(CHILD_EDIT_EMAIL1), NET_ACCOUNT_CHARS, entered.account);
        StrCopyLower(lower, entered.account, NET_ACCOUNT_CHARS);
        if (GmEmailValidate(checked, lower, NET_ACCOUNT_CHARS, 0))
            return refuse(TextEncodeIdArgs(TEXT_NO_ADDRESS, {{TEXT_STR1, entered.account}}));
        NetGameClientAccountGetLoginName(other, NET_ACCOUNT_CHARS);
        if (!StrCmp(other, entered.account)) return refuse(TextEncodeId(TEXT_SAME_ADDRESS));
        CtlEditGetText(Child(CHILD_EDIT_EMAIL2), NET_ACCOUNT_CHARS, other);
        if (StrCmp(other, entered.account)) return refuse(TextEncodeId(TEXT_DIFFERENT));
        CtlEditGetText(Child(CHILD_EDIT_PASS), ACT_PASSWORD_CHARS, entered.password);
        Wait(m_frameId, CHILD_WAIT);
        NetGameClientChangeEmail(entered.account, entered.password);
    }
    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != NET_EVENT_EMAIL_CHANGED) return;
        const auto& changed = *static_cast<const NetEmailChanged*>(net.data);
        UiDestroyChild(m_frameId, CHILD_WAIT);  // it listens on: the server may do what was cancelled too late
        if (changed.result == NET_SUCCESS)
            FrameNotify(m_frameId, FRAME_NOTIFY_EX, &changed);
        else if (changed.result == NET_CANCELLED)
            EnableAll();
        else
            UiErrorShowNet(m_frameId, CHILD_ERROR, net.code, {.code = changed.result, .name = changed.newAddress});
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_EDIT_EMAIL1:
            case CHILD_EDIT_EMAIL2:
            case CHILD_EDIT_PASS:
                if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) RefreshSubmit();
                return;
            case CHILD_BTN_SUBMIT:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Submit();
                return;
            case CHILD_BTN_CANCEL:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) FrameNotify(m_frameId, FRAME_NOTIFY_EX + 1);
                return;
            case CHILD_WAIT:
                if (notify.notifyId != DLG_MSG_NOTIFY_BTN_2) return;
                FrameEnable(notify.frameId, false);
                NetGameClientCancel(NET_REQUEST_EMAIL_CHANGE);
                return;
            case CHILD_ERROR: {
                if (notify.notifyId == UI_ERROR_NOTIFY_ACCEPTED) return Submit();
                if (notify.notifyId != UI_ERROR_NOTIFY_CLOSED) return;
                const FrameId passId = Child(CHILD_EDIT_PASS);
                CtlEditSetText(passId, u"");
                FrameDestroy(notify.frameId);
                EnableAll();
                return FrameSetFocus(passId);
            }
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PREF_FLAG_CHANGED, &CChangeEmail::OnPref>()};
};

}  // namespace

u32 ActDlgValidationErrorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CValidationError>(hdr, msg, out);
}

u32 ActCtlChangeEmailProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CChangeEmail>(hdr, msg, out);
}
