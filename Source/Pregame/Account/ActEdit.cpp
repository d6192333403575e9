/*
 * Drives a wizard whose current state decides which rows of one control table are used and which
 * text and form the page gets. The first state comes from the frame's styles, then from the login
 * kind, then from the account type. The radio buttons only set the next state, and the button for
 * going on acts on it: numbers in the website range open a web page, others become the current
 * state. Each change of the state is followed by a new layout. The password page is a class of its
 * own, which opens its web page and then tells the wizard to close.
 */
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActScreens.h"
#include "Pregame/Account/ActWizard.h"
#include "Text/ConstFont.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiScreens.h"

// What kind of account the player has, what it holds, and where its data can be changed: on the website.

namespace {

constexpr u32 URL_ACCOUNT = 17, URL_KINDS = 34, URL_PASSWORD = 11;  // of Base/Url.h

// The pages; those of the website are only names for where "next" leads.
enum EState : u32 {
    // GetPage has no case for the states from here to STATE_WEBSITE_LAST, so they must not become
    // the current one; GoOn catches them before it moves forward.
    STATE_WEBSITE_FIRST = 2,
    STATE_WEBSITE_LAST = 11,
    STATE_PASSWORD = 13,
    STATE_PASSWORD_NEXT = 14,
    STATE_TYPE = 15,
    STATE_CONTENT_ONLY = 16,
    STATE_TYPE_OTHER = 17,
    STATE_COIN_9 = 18,
    STATE_COIN_4 = 19,
    STATE_COIN = 20,
    STATE_PLATFORM = 21,
    STATE_PORTAL = 22,
    STATE_CONTENT = 24,
    // One above the highest state, handed to the base class by the constructor. States have to
    // stay below 64 to fit the masks made by On.
    STATES = 25,
};
template <class... States>
constexpr u64 On(States... states) {
    // Sets one bit for each state: On(13, 14) is 0x2000 | 0x4000 = 0x6000. The fold starts from
    // u64{0}, so no states give 0, and shifting a u64 leaves room for states up to 63.
    return (u64{0} | ... | (u64{1} << states));
}
constexpr u64 PASSWORDS = On(STATE_PASSWORD, STATE_PASSWORD_NEXT);
constexpr u64 NAMED_TYPES = On(STATE_TYPE, STATE_TYPE_OTHER);
// The masks build on each other: a state added to NAMED_TYPES also gets the password and address
// buttons, and through TYPES the question above them.
constexpr u64 CHANGEABLE_TYPES = NAMED_TYPES | On(STATE_COIN_9, STATE_COIN_4, STATE_COIN, STATE_PORTAL);
// STATE_PLATFORM is in no smaller mask, so it has the question, the text on the kinds and the
// button for going on, but no radio buttons.
constexpr u64 TYPES = CHANGEABLE_TYPES | On(STATE_PLATFORM);

// ---- Pages ----

constexpr u32 WEB_NOTIFY_CLOSE = FRAME_MSG_EX;

class CWeb : public CUiCtl {
    enum EChild : i32 { CHILD_BTN = 0, CHILD_TITLE = 1 };

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_TITLE, 97913, u"TxtTitle", CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER,
                   TEXT_STYLE_HEADER_2);
        ActAddBtn(m_frameId, CHILD_BTN, TEXT_TO_WEBSITE, u"BtnWebsite", CTL_BTN_STYLE_NO_BOX);
        FrameSubclass(m_frameId, ActIllustrationProc, ACT_ILLUSTRATION_OTHER | ACT_ILLUSTRATION_THIRD);
        FrameSetForm(m_frameId, u"ActEditWeb");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_BTN || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        UiOpenUrl(URL_PASSWORD);
        // Sent last, because the wizard answers by closing, and this frame is one of its children.
        FrameNotify(m_frameId, WEB_NOTIFY_CLOSE);
    }
};

// The question above the buttons, which lie on it. The create parameter is its text.
class CExplain : public CUiCtl {
    void OnFrameCreate(FrameParam codedText) override {
        FrameSetTextStyle(FrameCreate(m_frameId, 0, 0, CtlTextProc, codedText, u"TxtQuestion"), TEXT_STYLE_HEADER_2);
        FrameSubclass(m_frameId, ActIllustrationProc, ACT_ILLUSTRATION_THIRD);
        FrameSetForm(m_frameId, u"ActEdit-Question");
    }
};

// The class message ends here once the base is named. The create message only adds the two link
// colours and is then passed on like the rest.
u32 KindsProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlTextMlProc;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_CREATE) {
        CtlTextMlSetAnchorColor(hdr->frameId, &ACT_COLOR_LINK);
        CtlTextMlSetSecondColor(hdr->frameId, &ACT_COLOR_LINK_HOVERED);
    }
    return FrameDefProc(hdr, msg, out);
}

// ---- The wizard ----

enum EChild : i32 {
    CHILD_BOTTOM_BAR = 2,
    CHILD_BTN_NEXT = 9,
    CHILD_BTN_CLOSE = 10,
    CHILD_BTN_RESET = 11,
    CHILD_TITLE = 12,
    CHILD_PASSWORD = 15,
    CHILD_EXPLAIN = 16,
    CHILD_BTN_NAME = 17,
    CHILD_BTN_PASSWORD = 19,
    CHILD_BTN_ADDRESS = 20,
    CHILD_TEXT_KINDS = 22,
    CHILD_CONTENT = 23,
};
constexpr u32 FORWARD = CTL_BTN_STYLE_KEYS_ALT | CTL_BTN_STYLE_NO_BOX;
// The mask in each row ties a control to its states. In STATE_COIN_9 (bit 18) the password and
// address buttons match CHANGEABLE_TYPES, while the name button, with NAMED_TYPES, does not. A
// button acts only through its case in OnFrameNotify, which goes by the code in the first column.
constexpr ActWizardRow s_rows[] = {
    {CHILD_BOTTOM_BAR, u"BottomBar", ActBottomBarProc, 0, 0, ACT_ALL_STATES, -1, 0},
    {CHILD_BTN_NEXT, u"BtnNext", UiCtlBtnProc, TEXT_NEXT, FORWARD, On(STATE_PASSWORD_NEXT) | TYPES, 1,
     ACT_ROW_WITH_NEXT},
    {CHILD_BTN_CLOSE, u"BtnClose", UiCtlBtnProc, TEXT_BACK, CTL_BTN_STYLE_KEY_9 | CTL_BTN_STYLE_NO_BOX, ACT_ALL_STATES,
     1, 0},
    {CHILD_BTN_RESET, u"BtnReset", UiCtlBtnProc, TEXT_SUBMIT, FORWARD, On(STATE_PASSWORD), 1, ACT_ROW_WITH_NEXT},
    {CHILD_TITLE, u"TopBarText", UiCtlBannerTextProc, 348, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, ACT_ALL_STATES,
     1, 0},
    {CHILD_PASSWORD, u"PasswordReset", UiCtlProc<CWeb>, 0, 0, PASSWORDS, 0, ACT_ROW_FOCUS | ACT_ROW_PAGE},
    {CHILD_EXPLAIN, u"TypeExplainText", UiCtlProc<CExplain>, 136, 0, TYPES, -1, ACT_ROW_PAGE},
    {CHILD_BTN_NAME, u"TypeAccountNameBtn", UiCtlBtnProc, 137, CTL_BTN_STYLE_RADIO, NAMED_TYPES, 0, 0},
    {CHILD_BTN_PASSWORD, u"TypePasswordBtn", UiCtlBtnProc, 140, CTL_BTN_STYLE_RADIO, CHANGEABLE_TYPES, 0, 0},
    {CHILD_BTN_ADDRESS, u"TypeAddressBtn", UiCtlBtnProc, 138, CTL_BTN_STYLE_RADIO, CHANGEABLE_TYPES, 0, 0},
    {CHILD_TEXT_KINDS, u"TesmarExplain", KindsProc, 41047, 0, TYPES, 1, 0},
    {CHILD_CONTENT, u"Content", ActEdContentProc, 0, 0, On(STATE_CONTENT_ONLY, STATE_CONTENT), 0, ACT_ROW_PAGE},
};

class CActEdit : public CActWizard {
public:
    CActEdit() : CActWizard(s_rows, STATES, CHILD_TITLE) {}

private:
    // The three coin states share a form and differ in the text; STATE_TYPE and STATE_PLATFORM do
    // the reverse, with text 149 for both. A state without a case runs into the assertion, so a
    // new page needs one here.
    Page GetPage(u32 state) const override {
        switch (state) {
            case STATE_PASSWORD:
            case STATE_PASSWORD_NEXT:
                return {339, u"ActEdit-Base"};
            case STATE_TYPE:
            case STATE_TYPE_OTHER:
                return {149, u"ActEdit-TypeDefault"};
            case STATE_CONTENT_ONLY:
                return {47370, u"ActEdit-Base"};
            case STATE_COIN_9:
                return {151, u"ActEdit-TypeOrrinCoin"};
            case STATE_COIN_4:
                return {150, u"ActEdit-TypeOrrinCoin"};
            case STATE_COIN:
                return {152, u"ActEdit-TypeOrrinCoin"};
            case STATE_PLATFORM:
                return {149, u"ActEdit-TypePlatformNative"};
            case STATE_PORTAL:
                return {153, u"ActEdit-TypeTesmar"};
            case STATE_CONTENT:
                return {154, u"ActEdit-Base"};
        }
        ASSERT_SWITCH(state);
    }
    // The order of the tests is the order of precedence: the content style wins over the password
    // style, both win over a platform login, and only then does the account type count. Type 9
    // gives STATE_COIN_9, but with a platform login it gives STATE_PLATFORM. Types not listed get
    // STATE_TYPE.
    EState GetStartState() const {
        constexpr u32 KIND_PLATFORM = 2;
        if (FrameTestStyles(m_frameId, ACCOUNT_EDIT_STYLE_CONTENT)) return STATE_CONTENT;
        if (FrameTestStyles(m_frameId, ACCOUNT_EDIT_STYLE_PASSWORD)) return STATE_PASSWORD;
        if (NetGameClientAccountGetLoginKind() == KIND_PLATFORM) return STATE_PLATFORM;
        switch (NetGameClientAccountGetType()) {
            case 4:
            case 13:
                return STATE_COIN_4;
            case 8:
                return STATE_PORTAL;
            case 9:
                return STATE_COIN_9;
            case 10:
            case 12:
                return STATE_CONTENT_ONLY;
            default:
                return STATE_TYPE;
        }
    }
    void OnFrameCreate(FrameParam) override {
        // Has to come before the first layout, which works from the current state.
        m_state.SetState(GetStartState());
        LayOut();
    }

    // Which page of the website the choice stands for.
    u32 GetPasswordPage() const {
        // The numbers returned must stay between STATE_WEBSITE_FIRST and STATE_WEBSITE_LAST, or
        // GoOn would take them for pages of the wizard. STATE_PORTAL has no case of its own here
        // and gets 3, like the named types.
        switch (m_state.GetState()) {
            case STATE_COIN_9:
                return 7;
            case STATE_COIN_4:
                return 6;
            case STATE_COIN:
                return 9;
            default:
                return 3;
        }
    }
    // Differs from GetPasswordPage in STATE_COIN (8 instead of 9), STATE_PORTAL (10) and the
    // default (2 instead of 3). In STATE_COIN_9 and STATE_COIN_4 both buttons lead to the same
    // number.
    u32 GetAddressPage() const {
        switch (m_state.GetState()) {
            case STATE_COIN_9:
                return 7;
            case STATE_COIN_4:
                return 6;
            case STATE_COIN:
                return 8;
            case STATE_PORTAL:
                return 10;
            default:
                return 2;
        }
    }
    // Stores where the choice leads without leaving the page; it is GoOn that acts on it.
    void SetNext(u32 state) {
        m_state.SetNext(state);
        LayOut();
    }
    void GoOn() {
        const u32 next = m_state.GetNextState();
        // Both ends of the range belong to it. A next state of 7 opens the account page and leaves
        // m_state alone, so the wizard stays where it is and another choice can be made; 14 would
        // go on to Forward.
        if (next >= STATE_WEBSITE_FIRST && next <= STATE_WEBSITE_LAST) return UiOpenUrl(URL_ACCOUNT);
        m_state.Forward();
        LayOut();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // This test and the one for the link stand before the filter for button clicks, which is
        // meant for the buttons of the wizard alone. WEB_NOTIFY_CLOSE is just FRAME_MSG_EX, so the
        // child code has to be compared too.
        if (notify.childCode == CHILD_PASSWORD && notify.notifyId == WEB_NOTIFY_CLOSE) return Close();
        if (notify.childCode == CHILD_TEXT_KINDS && notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK &&
            notify.param.Value() == 1)
            return UiOpenUrl(URL_KINDS);
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        switch (notify.childCode) {
            case CHILD_BTN_NAME:
                // Both numbers are website states, 11 being the last of them, so GoOn opens the
                // account page for either.
                return SetNext(m_state.GetState() == STATE_TYPE_OTHER ? 5 : 11);
            case CHILD_BTN_PASSWORD:
                return SetNext(GetPasswordPage());
            case CHILD_BTN_ADDRESS:
                return SetNext(GetAddressPage());
            case CHILD_BTN_NEXT:
                return GoOn();
            case CHILD_BTN_CLOSE:
                return Close();
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr u32 STYLES = FRAME_STYLE_FILL;
};

}  // namespace

u32 ActEditProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CActEdit>(hdr, msg, out);
}
