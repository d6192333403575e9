/*
 * Runs character creation as a sequence of states, held in a CrContext that the screen owns and
 * hands to its children. A table says in which states each child is shown; ApplyState creates a
 * child when it is first wanted and afterwards shows or hides it. Clicks arrive in OnFrameNotify,
 * which moves the state, or collects the name and sends the request to create. A refusal opens the
 * screen for another try. Success starts a second request, to play the new character, and
 * OnFrameNet turns its result into a notification or an error dialog.
 */
#include "Pregame/Character/UiCharCreate.h"

#include <string>

#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Net/NetCharacter.h"
#include "Net/NetCli.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"
#include "Pregame/Character/ChSlots.h"
#include "Pregame/Character/CrPages.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiIcon.h"
#include "Ui/Dialog/DlgNetCancel.h"

namespace {

// ---- How the camera is moved ----

class CCameraHelp : public CUiCtl {
    enum EChild : i32 { CHILD_TEXT, CHILD_PICTURE };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_HELP = 438, FILE_MOUSE = 175120, OP = GR_TEXOP_BLEND;
        AddText(CHILD_TEXT, TEXT_HELP,
                {.color = 0xFFFFFFFF, .textFlags = GR_TEXT_SHADOW_DOWN_RIGHT, .name = u"TxtHelp"});
        const HGrTexture texture =
            GrTextureCreateFromFile(ConstFileName(FILE_MOUSE), GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_FULL_DETAIL);
        // The material is built while the texture handle is still open, and both handles are
        // closed once the picture frame has been created with them.
        const CtlImgImage image{
            GrMaterialCreate(1, &texture, &OP, nullptr, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN),
            {1, 1},
            {0, 0},
            {64, 128}};
        FrameCreate(m_frameId, 0, CHILD_PICTURE, CtlImgProc, &image, u"ImgHelp");
        HandleClose(image.material);
        HandleClose(texture);
        FrameSubclass(m_frameId, UiArtPanelProc);
        FrameSetForm(m_frameId, u"CharCreate-CameraHelp");
    }
};

// ---- The buttons ----

template <u32 textId, u32 styles>
u32 ButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Creation of the class is the one message handled here; it names the base procedure and its
    // parameter, and the rest goes to the default. Text and styles are template arguments because
    // s_children holds plain procedure pointers, with no room for data of each button.
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return FrameDefProc(hdr, msg, out);
    const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
    *create.baseProc = UiCtlBtnProc;
    *create.baseCreateParam = TextEncodeId(textId);
    *create.styles |= CTL_BTN_STYLE_NO_BOX | styles;
    return 0;
}

// Works like ButtonProc, but with an empty create parameter: the title differs by state, so
// ApplyState sets it.
u32 TitleProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return FrameDefProc(hdr, msg, out);
    const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
    *create.baseProc = UiCtlBannerTextProc;
    *create.baseCreateParam = FrameParam();
    *create.styles |= CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER;
    return 0;
}

// ---- What is shown when ----

enum EChild : i32 {
    // Codes below CHILDREN are indices into s_children, so the two must keep the same order.
    // CHILD_CANCEL to CHILD_PREV must also stay together, since GoTo walks them as a range.
    CHILD_APPEARANCE = 0,
    CHILD_BODY_SCALE = 1,
    CHILD_CAMERA_HELP = 2,
    CHILD_CHAPTER = 3,
    CHILD_DOLL = 4,
    CHILD_ITEM_COLOR = 5,
    CHILD_NAME = 6,
    CHILD_PROFESSION = 7,
    CHILD_SEX = 8,
    CHILD_STATE = 9,
    CHILD_CANCEL = 10,
    CHILD_CREATE = 11,
    CHILD_NEXT = 12,
    CHILD_PREV = 13,
    CHILD_TITLE = 14,
    CHILDREN = 15,
    // From here on the codes have no row in the table. These are dialogs made when needed, so
    // EnableChildren doesn't reach them and they stay usable while the rest is disabled.
    CHILD_WAIT = 16,
    CHILD_ERROR_CREATE = 17,
    CHILD_ERROR_PLAY = 18,
};

// Makes a mask with one bit for each state given: In(1, 3) is 2 | 8, which is 10.
constexpr u32 In(auto... states) {
    return ((1u << states) | ...);
}
constexpr u32 ALWAYS = (1u << CREATE_STATES) - 1;

struct Part {
    const char16_t* name;
    FrameMsgProc proc;
    u32 states;
    i32 layer;
    bool takesFocus;
};
// Cancel and Back have opposite masks, and so have Create and Next. In each state just one of
// either pair is shown, which is why the two can share a key style.
constexpr Part s_children[CHILDREN] = {
    {u"Appearance", CrAppearanceProc, In(CREATE_STATE_APPEARANCE), 0, false},
    {u"BodyScale", CrBodyScaleProc, In(CREATE_STATE_BODY), 0, false},
    {u"CameraHelp", UiCtlProc<CCameraHelp>, In(CREATE_STATE_NAME), 0, false},
    {u"Chapter", CrChapterProc, In(CREATE_STATE_CHAPTER), 0, false},
    {u"Doll", CrDollProc, In(CREATE_STATE_APPEARANCE, CREATE_STATE_BODY, CREATE_STATE_NAME), 0, false},
    {u"ItemColor", CrItemColorProc, In(CREATE_STATE_BODY), 0, false},
    {u"Name", CrNameProc, In(CREATE_STATE_NAME), 0, true},
    {u"Profession", CrProfessionProc, In(CREATE_STATE_PROFESSION), 0, false},
    {u"Sex", CrSexProc, In(CREATE_STATE_SEX), 0, true},
    {u"State", CrStateBarProc, ALWAYS, 0, false},
    {u"StateCancel", ButtonProc<TEXT_CANCEL, CTL_BTN_STYLE_KEY_9>, In(CREATE_STATE_CHAPTER), 2, false},
    {u"StateCreate", ButtonProc<TEXT_CREATE_CHARACTER, CTL_BTN_STYLE_KEYS_ALT>, In(CREATE_STATE_NAME), 2, false},
    {u"StateNext", ButtonProc<TEXT_NEXT, CTL_BTN_STYLE_KEYS_ALT>, ALWAYS & ~In(CREATE_STATE_NAME), 2, false},
    {u"StatePrev", ButtonProc<TEXT_BACK, CTL_BTN_STYLE_KEY_9>, ALWAYS & ~In(CREATE_STATE_CHAPTER), 2, false},
    {u"StateTitle", TitleProc, ALWAYS, 1, false},
};

struct State {
    const char16_t* form;
    u32 titleId;
};
// Indexed by the state number, so the order of the rows must follow that of the states.
constexpr State s_states[CREATE_STATES] = {
    {u"CharCreate-StateChapterSelection", 362}, {u"CharCreate-StateProfession", 364}, {u"CharCreate-StateSex", 366},
    {u"CharCreate-StateAppearance", 360},       {u"CharCreate-StateBody", 361},       {u"CharCreate-StateName", 365},
};

// ---- The screen ----

class CUiCharCreate : public CUiCtl {
public:
    // The children were given this same pointer as their create parameter, so the context has to
    // last as long as they use it.
    ~CUiCharCreate() override { delete m_context; }

private:
    void OnFrameDestroy() override { UiIconShutdown(); }
    void OnFrameCreate(FrameParam createParam) override {
        const auto& param = *createParam.As<const CharCreateParam>();
        m_context = new CrContext(param.pregameId);
        m_context->SetPvp(param.isPvp);
        // The doll is made at once, whatever the state. ApplyState would otherwise leave it out
        // until a state shows it; as it now exists, ApplyState just hides it where it isn't
        // wanted.
        CreateChild(CHILD_DOLL);
        ApplyState();
        FrameGamepadEnable(m_frameId);
    }

    void OnFrameRenderBegin(const FrameMsgRenderBegin&) override { m_context->Tick(); }
    void OnFrameNet(const FrameMsgNet& net) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;

    FrameId CreateChild(i32 code) {
        const Part& child = s_children[code];
        const FrameId id = FrameCreate(m_frameId, 0, code, child.proc, m_context, child.name);
        if (child.layer) FrameSetLayer(id, child.layer);
        if (child.takesFocus) FrameSubclass(id, CtlDefDlgProc);
        return id;
    }

    // Brings the children in line with the context's state. It runs at creation and again on
    // CR_MSG_STATE. Children that are no longer wanted are hidden and not destroyed, so going back
    // finds the same frames.
    void ApplyState() {
        const u32 state = m_context->GetState();
        const bool hasMouse = !GcPlatformIsSteamDeck() && !FrameIsGamepadActive();
        for (i32 code = 0; code < CHILDREN; ++code) {
            const Part& child = s_children[code];
            FrameId id = Child(code);
            // The shift binds before the &, so this picks the bit of the state: a mask of 10 gives
            // 1 in state 3 and 0 in state 2. The camera help also needs a mouse, which is looked
            // up anew at each change of state.
            const bool isWanted = child.states >> state & 1 && (code != CHILD_CAMERA_HELP || hasMouse);
            if (!id && !isWanted) continue;
            if (!id) id = CreateChild(code);
            FrameShow(id, isWanted);
            if (isWanted && child.takesFocus) FrameSetFocus(id);
        }
        // The title is in the table for all states, so the loop has made it by now.
        CtlTextSetCodedText(Child(CHILD_TITLE), TextEncodeId(s_states[state].titleId));
        // The Create button may have been made just now, and nothing has yet set whether it is
        // enabled.
        UpdateCreate();
        FrameSetForm(m_frameId, s_states[state].form);
    }

    // A changed record is taken out and put in again, so the context needs no separate case for
    // changes.
    void OnItem(const u32& itemId) {
        OnItemRemoved(itemId);
        OnItemAdded(itemId);
    }
    void OnItemAdded(const u32& itemId) { m_context->OnItemAdded(itemId); }
    void OnItemRemoved(const u32& itemId) { m_context->OnItemRemoved(itemId); }
    void OnProfessions(const UiMsgProfessions& professions) {
        // Messages about other agents are ignored.
        if (professions.agentId == CharCliGetPlayerAgent()) m_context->SetProfession(professions.primary);
    }
    u32 IsCancelled() const { return m_isCancelled; }
    u32 IsPending() const { return m_isPending; }

    // Both conditions count: a CR_MSG_CAN_CREATE that comes while a request is running must not
    // enable the button again.
    void UpdateCreate() {
        if (const FrameId id = Child(CHILD_CREATE)) FrameEnable(id, m_isEnabled && m_context->CanCreate());
    }
    void EnableChildren(bool enable) {
        m_isEnabled = enable;
        for (i32 code = 0; code < CHILDREN; ++code)
            if (const FrameId id = Child(code)) FrameEnable(id, enable);
        // The loop has treated Create like the others; this applies its own condition again.
        UpdateCreate();
    }

    void GoTo(u32 state) {
        UiPlaySound(CR_SOUND_CLICK);
        // Also catches a step back from state 0: the unsigned 0 - 1 wraps to 4294967295, which is
        // refused like a step past the last state.
        if (state >= CREATE_STATES) return;
        m_context->SetState(state);
        for (i32 code = CHILD_CANCEL; code <= CHILD_PREV; ++code)
            if (const FrameId id = Child(code)) FrameInvalidatePresses(id);  // it leads elsewhere now
    }

    // Expects the name in m_created.name. OnFrameNotify fetches it for a click; a retry after a
    // refusal uses the one still there.
    void Create() {
        UiPlaySound(CR_SOUND_CLICK);
        EnableChildren(false);
        // Stays 0 if the preview frame gives no answer.
        u32 slot = 0;
        FrameSendMsg(m_context->GetPreviewFrame(), PREGAME_MSG_GET_CREATION_SLOT, {}, &slot);
        // Has to be read before the new name is inserted, since OnRefused puts this order back.
        m_formerOrder = PrefGetString(PREF_STRING_SLOT_ORDER);
        ChSlotsInsert(m_created.name, slot);
        const u32 shown = m_context->TestFlags(CR_FLAG_SHOW_HELM) ? u32{CHAR_VISIBLE_HELM} : 0;
        CharCliSetVisibility(shown, CHAR_VISIBLE_HELM);  // whoever doesn't show it goes without
        PrefFlushRemote();
        MissionCliCreateCharacter(m_created.name, {m_context->GetAppearanceWord()});
    }

    // The character exists now, but the screen isn't done: it stays disabled behind a wait dialog
    // until the request to play is answered.
    void OnCreated(const UiMsgCharCreated& created) {
        ASSERT(created.summaryBytes <= NET_CHARACTER_SUMMARY_MAX);
        PrefSetString(PREF_STRING_SECURITY_CHARACTER_NAME, created.name);
        EnableChildren(false);
        if (const FrameId id = Child(CHILD_NAME)) FrameSendMsg(id, CR_NAME_MSG_DROP_FOCUS);
        m_context->MarkCreated();
        FrameCreate(m_frameId, 0, CHILD_WAIT, DlgNetCancelProc);
        constexpr UiMsgCharPrepare NOT_PLAYING{};
        FrameBroadcastMsg(UI_MSG_CHAR_PREPARE, &NOT_PLAYING);
        m_created = created;
        // Subscribed before the request goes out, so that its answer finds a listener. OnFrameNet
        // ends the subscription.
        Subscribe({FRAME_MSG_NET});  // until the answer
        m_isPending = true;
        NetGameClientCharacterPlay(m_created.name);
    }

    // Undoes what Create did to the slot order and to the children. Accepting the dialog calls
    // Create again with the same name.
    void OnRefused(u32 errorCode) {
        PrefSetString(PREF_STRING_SLOT_ORDER, m_formerOrder.c_str());
        EnableChildren(true);
        UiErrorShowCodeNamed(m_frameId, CHILD_ERROR_CREATE, errorCode, m_created.name);
    }

    CrContext* m_context = nullptr;
    bool m_isEnabled = true;
    bool m_isCancelled = false;
    bool m_isPending = false;  // the new character is being chosen
    UiMsgCharCreated m_created{};
    std::u16string m_formerOrder;  // of the slots, until the server has agreed

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_CREATED, &CUiCharCreate::OnCreated>(),
                                             UiOn<UI_MSG_CHAR_CREATE_FAILED, &CUiCharCreate::OnRefused>(),
                                             UiOn<UI_MSG_ITEM_RECORD_CHANGED, &CUiCharCreate::OnItem>(),
                                             UiOn<UI_MSG_ITEM_RECORD_ADDED, &CUiCharCreate::OnItemAdded>(),
                                             UiOn<UI_MSG_ITEM_RECORD_REMOVED, &CUiCharCreate::OnItemRemoved>(),
                                             UiOn<UI_MSG_ATTRIB_RESET, &CUiCharCreate::OnProfessions>(),
                                             UiOn<UI_MSG_CHAR_CREATE_QUERY_CANCELLED, &CUiCharCreate::IsCancelled>(),
                                             UiOn<UI_MSG_CHAR_CREATE_QUERY_PENDING, &CUiCharCreate::IsPending>(),
                                             UiOn<CR_MSG_CAN_CREATE, &CUiCharCreate::UpdateCreate>(),
                                             UiOn<CR_MSG_STATE, &CUiCharCreate::ApplyState>(),
                                             UiOn<FRAME_MSG_RENDER_BEGIN, &CUiCharCreate::OnFrameRenderBegin>()};
};

void CUiCharCreate::OnFrameNet(const FrameMsgNet& net) {
    // The subscription brings other network events too, so these are passed over and the wait goes
    // on.
    if (net.code != NET_EVENT_CHARACTER_PLAYED) return;
    const auto& played = *static_cast<const NetCharacterPlayed*>(net.data);
    m_isPending = false;
    Unsubscribe({FRAME_MSG_NET});
    if (const FrameId id = Child(CHILD_WAIT)) FrameDestroy(id);
    if (played.result == NET_SUCCESS) {
        const UiMsgCharCreated created = m_created;  // the screen may go
        FrameNotify(m_frameId, CHAR_CREATE_NOTIFY_DONE, &created);
    } else if (played.result == NET_CANCELLED) {
        FrameNotify(m_frameId, CHAR_CREATE_NOTIFY_ENDED);
    } else {
        UiErrorShowNet(m_frameId, CHILD_ERROR_PLAY, net.code,
                       {.code = played.result, .name = m_created.name, .address = &played.server});
    }
}

void CUiCharCreate::OnFrameNotify(const FrameMsgNotify& notify) {
    const u32 state = m_context ? m_context->GetState() : CREATE_STATES;
    switch (notify.childCode) {
        // The dialogs come first because they send notification ids of their own, which the test
        // for FRAME_NOTIFY_EX below would drop.
        case CHILD_WAIT:
            // This asks for the cancellation and leaves the dialog open; OnFrameNet closes it when
            // the result arrives.
            if (notify.notifyId == DLG_MSG_NOTIFY_BTN_2) NetGameClientCancel(NET_REQUEST_CHARACTER_PLAY);
            return;
        case CHILD_ERROR_CREATE:
            if (notify.notifyId == UI_ERROR_NOTIFY_ACCEPTED) Create();
            return;
        case CHILD_ERROR_PLAY:
            // The character has been created already, so closing this error ends the screen
            // instead of going back to editing.
            if (notify.notifyId >= UI_ERROR_NOTIFY_CLOSED) FrameNotify(m_frameId, CHAR_CREATE_NOTIFY_ENDED);
            return;
    }
    if (notify.notifyId != FRAME_NOTIFY_EX) return;  // clicked, or chosen
    switch (notify.childCode) {
        // Choosing a chapter, profession or sex moves on by itself, just as Next does.
        case CHILD_CHAPTER:
        case CHILD_PROFESSION:
        case CHILD_SEX:
        case CHILD_NEXT:
            return GoTo(state + 1);
        case CHILD_PREV:
            return GoTo(state - 1);
        case CHILD_CANCEL:
            UiPlaySound(CR_SOUND_CLICK);
            // Set before the notification, so that a receiver who asks with the cancelled query
            // gets the new answer.
            m_isCancelled = true;
            return FrameNotify(m_frameId, CHAR_CREATE_NOTIFY_CANCELLED);
        case CHILD_CREATE:
            Send(CHILD_NAME, CR_NAME_MSG_GET_NAME, arrsize(m_created.name), m_created.name);
            return Create();
    }
}

}  // namespace

u32 UiCharCreateProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiCharCreate>(hdr, msg, out);
}
