/*
 * Takes a login from the first dialog to the notification that it is done. The login dialog
 * reports success to OnLoggedIn, which keeps the result in m_login; from there control passes
 * through GoOn for the licence, Finish for the link to the platform, and Report. A stage that
 * needs an answer opens a dialog and returns; OnFrameNotify receives the answer and enters the
 * next stage. Refusals lead back to the login dialog through LogOut or Restore. Beside this chain,
 * the screen keeps the news, the rating and the logo in step with width, territory and language.
 */
#include <utility>

#include "Base/OsSystem.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActScreens.h"
#include "Settings/Pref.h"
#include "Text/ConstEula.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlHideUi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiScreens.h"

// The screen on which the player logs in. It shows one dialog at a time and leads from one to the next: which of them
// is open is its state. The login dialog stays behind the others, hidden.

namespace {

enum EChild : i32 {
    CHILD_BOTTOM_BAR = 0,
    CHILD_HIDE_UI = 1,
    CHILD_RATING = 2,
    CHILD_RATING_REASON = 3,
    CHILD_MOTD = 4,
    CHILD_BTN_OPTIONS = 5,
    CHILD_RATING_TEXT = 9,
    // Boxes; the first has nothing to tell.
    CHILD_EMAIL_CHANGED = 0,
    // This box does have a case in OnFrameNotify: its notification takes the login on to GoOn.
    CHILD_EMAIL_SENT = 6,
};

// Dialog n gets the child code 10 + n, which makes the login 11. The fixed codes above have to
// stay below 10, or OnFrameNotify could not tell the two apart.
constexpr i32 CHILD_DIALOGS = 10;
// The order counts twice, as the index into s_dialogs and as part of the child code.
enum EDialog : i32 {
    DLG_EULA,
    DLG_LOGIN,
    DLG_MATRIX_CARD,
    DLG_CHANGE_EMAIL,
    DLG_VALIDATION_ERROR,
    DLG_CHOOSE_ACCOUNT,
    DLG_ONE_TIME_CODE,
    DLG_PLATFORM_ACCOUNT_LINK,
    DIALOGS,
};
// The constants on the right are second names for the same values. Moving DLG_LOGIN or renumbering
// the message on one side alone stops the build.
static_assert(CHILD_DIALOGS + DLG_LOGIN == LOGIN_CHILD_DIALOG);
static_assert(u32{ACT_DLG_LOGIN_MSG_LOG_IN} == LOGIN_DIALOG_MSG_LOGIN);

struct Dialog {
    const char16_t* name;
    FrameMsgProc proc;
    u32 titleId;
};
// One row for each EDialog value, in its order. The procedure in the login row gives way to
// another one when OpenDialog finds the platform login available.
constexpr Dialog s_dialogs[DIALOGS] = {
    {u"Eula", ActDlgEulaProc, 292},
    {u"Login", ActDlgLoginProc, 173},
    {u"MatrixCard", ActDlgMatrixCardProc, 58760},
    {u"Rename", ActCtlChangeEmailProc, 311},
    {u"ValidationError", ActDlgValidationErrorProc, 333},
    {u"ChooseAccount", ActDlgChooseAccountProc, TEXT_EMPTY},
    {u"OneTimeCode", ActDlgOneTimeCodeProc, TEXT_EMPTY},
    {u"PlatformAccountLink", ActDlgPlatformAccountLinkProc, 292},
};

// ---- Pictures ----

void DrawLogo(FrameId frameId, const FrameMsgDraw& draw) {
    struct Logo {
        u32 fileId;
        f32 offset;  // upwards
    };
    constexpr Logo TRADITIONAL{164309, 0}, SIMPLIFIED{199311, 26}, OTHERS{382140, 33};
    constexpr f32 WIDTH = 512, HEIGHT = 256, ROOMY = 768;
    if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
    // Either the text language or that of the system is enough, and traditional Chinese is asked
    // first: simplified texts on a traditional system still get the traditional logo.
    const auto isIn = [](u32 language) { return TextGetLanguage() == language || OsLocaleGetLanguage() == language; };
    const Logo& logo = isIn(LANG_CHINESE_TRADITIONAL)  ? TRADITIONAL
                       : isIn(LANG_CHINESE_SIMPLIFIED) ? SIMPLIFIED
                                                       : OTHERS;
    // Below a height of 768 the logo shrinks, above it it does not grow. In a frame of 1024 by 600
    // the scale is 0.78125, so the picture is 400 by 200 and reaches from 312 to 712 across. The
    // top of OTHERS is at 600 + 33 * 0.78125, about 625.8, and so sticks out over the upper edge.
    const f32 scale = std::min(draw.size.height / ROOMY, 1.0f);
    const f32 middle = draw.size.width / 2, top = draw.size.height + logo.offset * scale;
    FrameAddArt(frameId, {middle - WIDTH / 2 * scale, top - HEIGHT * scale, middle + WIDTH / 2 * scale, top},
                ConstFileName(logo.fileId), {512, 256}, {0, 0}, {512, 256}, GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
}

// The border lies outside the frame it belongs to: a frame from 0, 0 to 167, 128 gets one from -3,
// -5 to 170, 140. The draw message is still passed on afterwards; only the insets are answered
// here alone.
u32 RatingFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr u32 FILE_BORDER = 134710;
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        const Rect4f& frame = draw.frameRect;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddBorder(hdr->frameId, {frame.left - 3, frame.bottom - 5, frame.right + 3, frame.top + 12}, FILE_BORDER,
                        {128, 128}, FRAME_BACKGROUND_LAYER);
    }
    if (hdr->msgId != FRAME_MSG_GET_INSETS) return FrameDefProc(hdr, msg, out);
    *static_cast<Rect4f*>(out) = {9, 10, 9, 3};
    return 0;
}

// ---- The screen ----

class CFrLogin : public CUiCtl {
    // Whether a dialog is open is kept nowhere else: it is open when this child exists.
    FrameId GetDialog(EDialog dialog) const { return Child(CHILD_DIALOGS + dialog); }
    // OnFrameCreate makes this dialog and no call of CloseDialog names it, so later stages can
    // count on it even while it is hidden.
    FrameId GetLoginDialog() const {
        const FrameId login = GetDialog(DLG_LOGIN);
        ASSERT(login);
        return login;
    }
    // A dialog must not be opened twice, so a caller that may find it open closes it first, as
    // with the one-time code. The form is applied again because there is a new child to place.
    FrameId OpenDialog(EDialog dialog, FrameParam createParam = {}) const {
        ASSERT(dialog < DIALOGS);
        ASSERT(!GetDialog(dialog));
        const Dialog& row = s_dialogs[dialog];
        const FrameMsgProc proc = dialog == DLG_LOGIN && HasPlatformLogin() ? ActDlgLoginPlatformNativeProc : row.proc;
        const FrameId id = FrameCreate(m_frameId, 0, CHILD_DIALOGS + dialog, proc, createParam, row.name);
        FrameSubclass(id, UiCtlDlgProc);
        FrameSetTitle(id, TextEncodeId(row.titleId));
        ApplyForm();
        return id;
    }
    // Does nothing if the dialog is not open, so callers need not ask first.
    void CloseDialog(EDialog dialog) const {
        if (const FrameId id = GetDialog(dialog)) FrameDestroy(id);
    }
    // The general form is set each time and the narrow one goes over it, so the same call serves
    // for both directions of a change in width.
    void ApplyForm() const {
        FrameSetForm(m_frameId, u"ActFrLogin");
        if (m_isNarrow) FrameSetForm(m_frameId, u"ActFrLogin-Narrow");
    }
    static bool HasPlatformLogin() {
        return FeatureIsEnabled(FEATURE_PLATFORM_NATIVE_LOGIN) && NetGameClientPlatformLoginAvailable();
    }
    // A narrow screen overrules the wish to show the news, so callers need not look at the width.
    void ShowMotd(bool show) const {
        if (const FrameId id = Child(CHILD_MOTD)) FrameShow(id, show && !m_isNarrow);
    }
    // The counterpart of Restore. The login dialog is hidden and not destroyed, because it is
    // still asked for the credentials and sent messages later.
    void HideForDialog() const {
        FrameShow(GetLoginDialog(), false);
        ShowMotd(false);
    }
    void Restore() const {  // the player has to log in again
        const FrameId login = GetLoginDialog();
        FrameShow(login, true);
        FrameEnable(login, true);
        FrameSendMsg(login, ACT_DLG_LOGIN_MSG_FOCUS);
        ShowMotd(true);
    }
    void LogOut() const {
        NetGameClientLogout();
        Restore();
    }

    // ---- Making it ----

    void OnFrameCreate(FrameParam) override {
        const FrameId hideId = FrameCreate(m_frameId, 0, CHILD_HIDE_UI, UiCtlHideUiProc, {}, u"HideUi");
        FrameSetLayer(hideId, 1);
        CtlBtnSetChecked(hideId, PrefGetFlag(PREF_FLAG_AUTO_HIDE_UI));
        // Has to come before OpenMotd and the focus message below, which go through GetLoginDialog
        // and its assertion.
        OpenDialog(DLG_LOGIN);
        FrameSetLayer(ActAddBtn(m_frameId, CHILD_BTN_OPTIONS, 1345, u"OptionsBtn", CTL_BTN_STYLE_NO_BOX), 1);
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_BOTTOM_BAR, ActBottomBarProc, {}, u"BottomBar"), -1);

        // A negative region becomes 0. This and m_territory are set before ShowRating, which
        // chooses by them.
        m_localeTerritory = std::max(OsLocaleGetRegion(), 0);
        i32 territory;
        // A result of 0 means that the territory is known. Otherwise m_territory stays
        // TERRITORY_UNKNOWN, and GetTerritory uses the system's region until
        // NET_EVENT_AUTH_TERRITORY comes.
        if (!NetGameClientGetAuthTerritory(&territory)) m_territory = territory;
        ShowRating();
        FrameSendMsg(GetLoginDialog(), ACT_DLG_LOGIN_MSG_FOCUS);
        OpenMotd();
        ApplyForm();
        FrameGamepadEnable(m_frameId);
    }
    // Called at the start and again when the news are replaced; a child that exists is left alone.
    // A new one is shown only while the login dialog is visible, so it does not turn up beside
    // another dialog.
    void OpenMotd() const {
        if (Child(CHILD_MOTD)) return;
        FrameCreate(m_frameId, 0, CHILD_MOTD, ActMotdProc, {}, u"Motd");
        ApplyForm();
        ShowMotd(FrameIsShown(GetLoginDialog()));
    }

    i32 GetTerritory() const { return m_territory == TERRITORY_UNKNOWN ? m_localeTerritory : m_territory; }

    // Korea wants to see how old players have to be, and why.
    void ShowRating() const {
        constexpr u32 FILE_RATINGS = 106033;
        constexpr Coord2u DIMS{256, 128}, REASON_DIMS{167, 128}, RATING_DIMS{85, 128};
        const u32 territory = static_cast<u32>(GetTerritory());
        // The picture remembers the territory it was made for, so a second event for Korea changes
        // nothing. Otherwise all three children go first, and a territory other than Korea leaves
        // none of them behind.
        if (const FrameId id = Child(CHILD_RATING); id && FrameGetUserData(id).Value() == territory) return;
        for (const i32 code : {CHILD_RATING, CHILD_RATING_REASON, CHILD_RATING_TEXT})
            if (const FrameId id = Child(code)) FrameDestroy(id);
        if (territory != TERRITORY_KOREA) return;

        FrameSubclass(
            ActAddPicture(m_frameId, CHILD_RATING_REASON, u"RatingKoreaReason", FILE_RATINGS, DIMS, REASON_DIMS),
            RatingFrameProc);
        const CtlImageListImage image{UiCutImages(FILE_RATINGS, DIMS, RATING_DIMS, 3), 2};
        const FrameId ratingId = FrameCreate(m_frameId, 0, CHILD_RATING, CtlImageListProc, &image, u"RatingKorea");
        // The list was made here and is closed here, but only after the control has been created
        // from it; closed any earlier, the control would be given a dead handle.
        HandleClose(image.imageList);
        FrameSetUserData(ratingId, territory);
        const FrameId textId = ActAddText(m_frameId, CHILD_RATING_TEXT, 73187, u"RatingKoreaTxt", CTLTEXT_STYLE_CENTER,
                                          TEXT_STYLE_HEADER_1);
        CtlTextSetFlags(textId, GR_TEXT_HALO);
        ApplyForm();
    }

    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        constexpr f32 WIDTH_OF_BOTH = 860;
        const bool isNarrow = rect.size.width < WIDTH_OF_BOTH;
        // exchange stores the new value and returns the old one, so the work is done only when the
        // width crosses the limit. From 900 to 859 the screen turns narrow, from 859 to 700
        // nothing happens; 860 itself is still wide.
        if (std::exchange(m_isNarrow, isNarrow) == isNarrow) return;
        ApplyForm();
        ShowMotd(FrameIsShown(GetLoginDialog()));
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override { DrawLogo(m_frameId, draw); }
    // DrawLogo chooses its picture by the language, so a change of it needs a new drawing.
    void OnFrameLanguage(const FrameMsgLanguage&) override { Redraw(); }
    void OnFrameShow(bool isShown) override {
        // While another dialog is open the login is hidden and has to stay so; only a visible one
        // is enabled and focused again.
        if (isShown && FrameIsShown(GetLoginDialog())) Restore();
    }

    // ---- From the login to its end ----

    void OnLoggedIn(const ActLoggedIn& loggedIn) {
        // Copied because later stages run after this notification has ended: GoOn compares the
        // licence version, the box about the mail needs the account name, and Report hands out a
        // pointer to the copy.
        m_login = *loggedIn.login;
        m_isByPlatform = loggedIn.isByPlatform;
        CloseDialog(DLG_ONE_TIME_CODE);
        // With such an address the chain waits for the dialog's answer. KeepPassword is not
        // reached on this path, even if the answer leads on to GoOn.
        if (loggedIn.emailStatus == NET_MAIL_VALIDATION_REJECTED ||
            loggedIn.emailStatus == NET_MAIL_VALIDATION_RETURNED) {
            HideForDialog();
            OpenDialog(DLG_VALIDATION_ERROR, &loggedIn);
            return;
        }
        KeepPassword();
        GoOn();
    }
    void KeepPassword() const {  // or not; the keyring may ask the player, who needn't wait for that
        if (!NetGameClientCanStoreCredentials()) return;
        // With the option off, a successful login also deletes what was stored before. With it on,
        // an empty password writes nothing and leaves the stored one as it is.
        if (!PrefGetFlag(PREF_FLAG_SAVE_PASSWORD)) return NetGameClientCredentialsDelete();
        ActCredentials credentials;
        // The login dialog fills the structure while it handles the message. The password is read
        // right afterwards, so the dialog has to set it in any case, if only to an empty string.
        FrameSendMsg(GetLoginDialog(), ACT_DLG_LOGIN_MSG_GET_CREDENTIALS, &credentials);
        if (*credentials.password) NetGameClientCredentialsWrite(credentials.account, credentials.password);
    }
    void GoOn() {
        const i32 territory = NetGameClientGetHomeTerritory();
        // Guards the lookup by territory. Outside the range no licence is asked for and the login
        // goes on to Finish.
        if (territory >= 0 && territory < TERRITORIES) {
            const u32 version = ConstEulaGet(territory).version;
            // Version 0 means that there is nothing to accept. Any difference counts, not just a
            // newer version: 3 against an accepted 2 or 4 opens the dialog, 3 against 3 does not.
            if (version && version != m_login.licenceVersion) {
                HideForDialog();
                OpenDialog(DLG_EULA, territory);
                return;
            }
        }
        Finish();
    }
    // The link is offered only after a login that did not come from the platform, and only if the
    // platform login is available and the client says that linking is possible.
    void Finish() {
        if (!m_isByPlatform && HasPlatformLogin() && NetGameClientPlatformCanLink()) {
            HideForDialog();
            OpenDialog(DLG_PLATFORM_ACCOUNT_LINK);
            return;
        }
        Report();
    }
    // Disables the whole screen before it tells its parent, so nothing more can be entered while
    // the parent acts. The pointer leads into this object and is valid only as long as the screen
    // exists.
    void Report() const {
        FrameEnable(m_frameId, false);
        FrameNotify(m_frameId, LOGIN_NOTIFY_DONE, &m_login);
    }

    void OnFrameNet(const FrameMsgNet& net) override {
        switch (net.code) {
            case NET_EVENT_AUTH_TERRITORY:
                // From now on this value wins over the system's region, so the rating may have to
                // appear or go.
                m_territory = *static_cast<const i32*>(net.data);
                return ShowRating();
            case NET_EVENT_MOTD_REPLACED:
                return OpenMotd();
        }
    }

    // ---- What the dialogs tell ----

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        const u32 answer = notify.notifyId;
        switch (notify.childCode) {
            case CHILD_HIDE_UI:
                if (answer == CTL_BTN_NOTIFY_CHECKED) PrefSetFlag(PREF_FLAG_AUTO_HIDE_UI, 1);
                if (answer == CTL_BTN_NOTIFY_UNCHECKED) PrefSetFlag(PREF_FLAG_AUTO_HIDE_UI, 0);
                return;
            case CHILD_BTN_OPTIONS:
                return FrameBroadcastMsg(UI_MSG_OPEN_OPTIONS);
            case CHILD_EMAIL_SENT:
                return GoOn();
            case CHILD_DIALOGS + DLG_EULA:
                CloseDialog(DLG_EULA);
                if (answer != 7) return LogOut();
                NetGameClientAcceptEula(notify.param.Value());
                // Not GoOn: m_login still holds the old licence version, so GoOn would find the
                // same difference and open the licence again.
                return Finish();
            case CHILD_DIALOGS + DLG_LOGIN:
                return OnLoginDialog(answer, notify.param);
            case CHILD_DIALOGS + DLG_CHANGE_EMAIL:
                return OnChangeEmail(answer, notify.param);
            case CHILD_DIALOGS + DLG_VALIDATION_ERROR:
                return OnValidationError(answer);
            case CHILD_DIALOGS + DLG_CHOOSE_ACCOUNT:
                CloseDialog(DLG_CHOOSE_ACCOUNT);
                // Any answer but 7 gives up the login request that is still waiting. With 7 the
                // login dialog is restored first, so that it is visible and enabled when it is
                // told to go on.
                if (answer != 7) NetGameClientCancel(NET_REQUEST_LOGIN);
                Restore();
                if (answer == 7) FrameSendMsg(GetLoginDialog(), ACT_DLG_LOGIN_MSG_GO_ON, notify.param);
                return;
            case CHILD_DIALOGS + DLG_ONE_TIME_CODE:
                // Whatever this dialog answers ends the attempt. Success does not come this way:
                // the login dialog reports it, and OnLoggedIn then closes this dialog.
                CloseDialog(DLG_ONE_TIME_CODE);
                NetGameClientCancel(NET_REQUEST_LOGIN);
                return Restore();
            case CHILD_DIALOGS + DLG_PLATFORM_ACCOUNT_LINK:
                // The answer changes only this flag; the login is reported either way.
                m_isByPlatform = notify.param.Value();
                return Report();
        }
    }
    void OnLoginDialog(u32 notifyId, FrameParam param) {
        const i32 territory = GetTerritory();
        switch (notifyId) {
            case ACT_DLG_LOGIN_NOTIFY_DONE:
                return OnLoggedIn(*param.As<const ActLoggedIn>());
            case ACT_DLG_LOGIN_NOTIFY_CREATE:
                // Points to a local variable, so the receiver may use it only during the
                // notification.
                return FrameNotify(m_frameId, LOGIN_NOTIFY_CREATE_ACCOUNT, &territory);
            case ACT_DLG_LOGIN_NOTIFY_FORGOT:
                return FrameNotify(m_frameId, LOGIN_NOTIFY_FORGOT_PASSWORD);
            case ACT_DLG_LOGIN_NOTIFY_CHOOSE:
                HideForDialog();
                CloseDialog(DLG_ONE_TIME_CODE);
                OpenDialog(DLG_CHOOSE_ACCOUNT);
                return;
            case ACT_DLG_LOGIN_NOTIFY_ONE_TIME_CODE:
                HideForDialog();
                CloseDialog(DLG_ONE_TIME_CODE);  // the first code was wrong
                OpenDialog(DLG_ONE_TIME_CODE, param);
                return;
        }
    }
    void OnChangeEmail(u32 answer, FrameParam param) const {
        constexpr u32 TEXT_EMAIL_CHANGED = 315;
        // Copied before the dialog is closed, because param points to data that may go with it,
        // and the box at the end still needs both addresses. Other answers carry no such data and
        // leave the copy empty.
        const NetEmailChanged changed = answer == 7 ? *param.As<const NetEmailChanged>() : NetEmailChanged{};
        CloseDialog(DLG_CHANGE_EMAIL);
        if (answer != 7) return LogOut();
        // Cleared before LogOut, whose Restore shows the dialog again and gives it the focus.
        FrameSendMsg(GetLoginDialog(), ACT_DLG_LOGIN_MSG_CLEAR);
        LogOut();
        UiErrorShowText(
            m_frameId, CHILD_EMAIL_CHANGED,
            TextEncodeIdArgs(TEXT_EMAIL_CHANGED, {{TEXT_STR1, changed.oldAddress}, {TEXT_STR2, changed.newAddress}}),
            true, false);
    }
    void OnValidationError(u32 answer) {
        constexpr u32 TEXT_EMAIL_SENT = 338;
        // Counts on from 7, so GIVE_UP is 8, GO_ON is 9 and MAIL_SENT is 10. The numbers have to
        // match what the dialog sends.
        enum EAnswer : u32 { CHANGE_ADDRESS = 7, GIVE_UP, GO_ON, MAIL_SENT };
        CloseDialog(DLG_VALIDATION_ERROR);
        switch (answer) {
            case CHANGE_ADDRESS:
                OpenDialog(DLG_CHANGE_EMAIL);
                return;
            case GIVE_UP:
                return LogOut();
            case GO_ON:
                return GoOn();
            case MAIL_SENT:
                // Puts the login dialog back behind the box without logging out. The account is
                // still logged in, so the box's notification can continue with GoOn.
                Restore();
                UiErrorShowText(m_frameId, CHILD_EMAIL_SENT,
                                TextEncodeIdArgs(TEXT_EMAIL_SENT, {{TEXT_STR1, ActGetShownName(m_login.accountName)}}),
                                true, false);
                return;
        }
    }

    i32 m_territory = TERRITORY_UNKNOWN;  // of the account server
    i32 m_localeTerritory = TERRITORY_AMERICA;
    NetLogin m_login{};
    // Comes from the login dialog's report and later from the answer of the link dialog. When
    // true, it keeps Finish from offering the link.
    bool m_isByPlatform = false;
    bool m_isNarrow = false;  // the news have no room beside the login

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_NET, &CFrLogin::OnFrameNet>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CFrLogin::OnFrameLanguage>()};
};

}  // namespace

u32 ActFrLoginProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFrLogin>(hdr, msg, out);
}
