#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Party/PartyCli.h"
#include "Text/ConstHudFile.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Core/UiInput.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Party/PtInternal.h"

namespace {

constexpr PtSheet ICONS{301079, {256, 64}, {22, 22}, 21};

// ---- Remove, leave, invite, search ----

constexpr struct {
    u32 caption, tip;
} ACTIONS[PARTY_BUTTON_TYPES] = {{PT_TEXT_REMOVE, PT_TEXT_REMOVE}, {1212, 39942}, {79358, 79355}, {57810, 52266}};

class CPtActionBtn : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        m_type = createParam.Value();
        Update();
    }
    void OnFrameNotifySelf(const FrameMsgNotify& notify, u32&) override {
        if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Perform();
    }

    void Press() {
        if (FrameIsEnabled(m_frameId)) Perform();
    }
    void SetSelection(const PartySelection& selection) {
        m_selection = selection;
        Update();
    }
    void Perform() {
        FrameNotify(m_frameId, PT_BUTTON_NOTIFY_PRESSED);
        switch (m_type) {
            case PARTY_BUTTON_REMOVE:
                PtRemoveSelection(std::exchange(m_selection, {}));
                return Update();
            case PARTY_BUTTON_LEAVE:
                PartyCliLeave();
                return CharCliHeroRemove(HEROES);
            case PARTY_BUTTON_INVITE:
                return FrameBroadcastMsg(UI_MSG_PARTY_INVITE_PRESSED);
            case PARTY_BUTTON_SEARCH:
                return FrameBroadcastMsg(UI_MSG_PARTY_SEARCH_TOGGLE);
        }
    }
    void Update() {
        const bool isFree = !PartyCliIsBusy();
        if (m_type == PARTY_BUTTON_REMOVE) {
            FrameEnable(m_frameId, isFree && PtCanActOnSelection(m_selection));
            SetShown(isFree);
        } else if (m_type == PARTY_BUTTON_LEAVE) {
            SetShown(isFree && PtGetPartySize(PT_OWN_PARTY) - PartyCliGetExtraSize(PT_OWN_PARTY) >= 2);
        }
        const u32 tip = GetTip();
        if (std::exchange(m_tip, tip) != tip) UiTipSetText(m_frameId, TextEncodeId(tip));
    }
    void SetShown(bool isShown) const {
        if (FrameIsShown(m_frameId) == isShown) return;
        FrameShow(m_frameId, isShown);
        FrameNotify(m_frameId, PT_BUTTON_NOTIFY_STATE);
    }
    u32 GetTip() const {
        constexpr u32 TEXT_ONLY_OWN_HEROES = 51805, TEXT_ONLY_LEADER = 51806;
        if (m_type != PARTY_BUTTON_REMOVE || !m_selection.valid) return ACTIONS[m_type].tip;
        const u32 type = m_selection.memberType;
        if (FrameIsEnabled(m_frameId)) return type == MEMBER_TYPE_INVITE_OUT ? PT_TEXT_WITHDRAW : PT_TEXT_REMOVE;
        if (type == MEMBER_TYPE_HERO) return TEXT_ONLY_OWN_HEROES;
        return type == MEMBER_TYPE_PLAYER && PartyCliIsLeader() ? PT_TEXT_REMOVE : TEXT_ONLY_LEADER;
    }

    u32 m_type = PARTY_BUTTON_TYPES;
    PartySelection m_selection;
    u32 m_tip = TEXT_NONE;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PT_BUTTON_MSG_PRESS, &CPtActionBtn::Press>(),
                                             UiOn<PT_BUTTON_MSG_SET_SELECTION, &CPtActionBtn::SetSelection>(),
                                             UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CPtActionBtn::Update>(),
                                             UiOn<UI_MSG_PARTY_LOCK_CHANGED, &CPtActionBtn::Update>(),
                                             PtOnMembership<&CPtActionBtn::Update>()};
};

class CPtIconBtn : public CUiCtl, public TPtImages<CPtIconBtn> {
    enum EImage : u32 { IMAGE_UP = 6, IMAGE_PUSHED, IMAGE_DISABLED };

public:
    static constexpr PtSheet SHEET = ICONS;

private:
    void OnFrameCreate(FrameParam) override { UiTipSetText(m_frameId, TextEncodeId(PT_TEXT_INVITE)); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const u32 image = !FrameIsEnabled(m_frameId) ? IMAGE_DISABLED : m_isPushed ? IMAGE_PUSHED : IMAGE_UP;
        PtDrawButton(m_frameId, draw, draw.clientRect, sm_buttonImageList, image);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        m_isPushed |= UiIsClick(mouse);
        Redraw();
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (mouse.button || !std::exchange(m_isPushed, false)) return;
        Redraw();
        if (mouse.inside) FrameNotify(m_frameId, PT_BUTTON_NOTIFY_PRESSED);
    }
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameEnable(bool) override { Redraw(); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {22, 22}; }

    void Press() const { FrameNotify(m_frameId, PT_BUTTON_NOTIFY_PRESSED); }

    bool m_isPushed = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PT_BUTTON_MSG_PRESS, &CPtIconBtn::Press>()};
};

// ---- Normal and hard mode ----

const char16_t* GetModeName(bool isHard) {
    constexpr u32 TEXT_HARD = 61769, TEXT_NORMAL = 64897;
    return TextEncodeId(isHard ? TEXT_HARD : TEXT_NORMAL);
}

class CPtModeBtn : public CUiCtl, public TPtImages<CPtModeBtn> {
    enum EImage : u32 { IMAGE_OFFERED, IMAGE_CURRENT, IMAGE_DISABLED, IMAGES_OF_A_MODE };

public:
    static constexpr PtSheet SHEET{293027, {128, 64}, {22, 22}, 6};

private:
    void OnFrameCreate(FrameParam createParam) override {
        m_mode = createParam.Value();
        UiTipSetText(m_frameId, GetModeName(m_mode));
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const u32 image = PartyCliGetMode() == m_mode               ? IMAGE_CURRENT
                          : !PartyCliIsLeader() || PartyCliIsBusy() ? IMAGE_DISABLED
                                                                    : IMAGE_OFFERED;
        PtDrawButton(m_frameId, draw, draw.clientRect, sm_buttonImageList, image + m_mode * IMAGES_OF_A_MODE);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse)) PartyCliSetMode(m_mode);
    }
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {24, 24}; }

    u32 m_mode = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_LOCK_CHANGED, &CPtModeBtn::Redraw>()};
};

class CPtModeBar : public CUiCtl {
    enum EChild : i32 { CHILD_HARD, CHILD_NORMAL, CHILD_NAME };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, 0, CHILD_HARD, UiCtlProc<CPtModeBtn>, 1);
        FrameCreate(m_frameId, 0, CHILD_NORMAL, UiCtlProc<CPtModeBtn>, 0);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, CtlTextProc);
    }
    void Arrange(CUiRoom& room) override {
        room.Left(CHILD_NORMAL);
        room.Left(CHILD_HARD);
        room.Inset(4, FRAME_MARGIN_LEFT);
        room.Left(CHILD_NAME);
    }

    void Refresh() const {
        CtlTextSetCodedText(Child(CHILD_NAME), GetModeName(PartyCliGetMode()));
        UiForEachChild(m_frameId, FrameInvalidate);
        Rearrange();
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MODE_BAR_MSG_REFRESH, &CPtModeBar::Refresh>()};
};

// ---- Ready or not ----

class CPtReadyMenuDraw : public CUiCtl, public TPtImages<CPtReadyMenuDraw> {
    enum EImage : u32 { BODY_DISABLED, BODY_UP, BODY_DOWN, IMAGE_READY = 19, IMAGE_NOT_READY };

public:
    static constexpr FrameMsgProc BASE = UiCtlMenuBtnProc;
    static constexpr PtSheet SHEET = ICONS;

    static void Register() {
        TPtImages::Register();
        sm_backgroundImageList = UiCutImages(293022, {64, 64}, {24, 24}, 3);
    }
    static void Unregister() {
        TPtImages::Unregister();
        HandleClose(std::exchange(sm_backgroundImageList, {}));
    }

private:
    static bool IsReady() { return PartyCliIsPlayerReady(PartyCliGetPartyId(), MissionCliGetPlayerId()); }

    void OnFrameCreate(FrameParam createParam) override {
        m_isCurrent = createParam.Value() == READY_ICON_CURRENT;
        if (m_isCurrent) Update();
    }
    void OnReady(const UiMsgPartyPlayer& ready) const {
        if (m_isCurrent && ready.player->playerNumber == MissionCliGetPlayerId()) Update();
    }
    void Update() const {
        UiTipSetText(m_frameId, TextEncodeId(IsReady() ? PT_TEXT_READY : PT_TEXT_NOT_READY));
        Redraw();
    }
    void OnFrameDrawPart(const FrameMsgDrawPart& part) override {
        HGrModel* const model = part.data.As<HGrModel>();
        const auto add = [&](HFrameImageList images, u32 image) {
            FrameAddImage(m_frameId, part.rect, images, image, part.layer, model);
        };
        switch (part.part) {
            case UI_MENU_BTN_PART_BODY:
                return add(sm_backgroundImageList, FrameIsEnabled(m_frameId) ? BODY_UP : BODY_DISABLED);
            case UI_MENU_BTN_PART_BODY_DOWN:
                return add(sm_backgroundImageList, FrameIsEnabled(m_frameId) ? BODY_DOWN : BODY_DISABLED);
            case UI_MENU_BTN_PART_HIGHLIGHT:
                return PtAddHighlight(m_frameId, part.rect, part.layer, model);
            case UI_MENU_BTN_PART_PICTURE:
            case UI_MENU_BTN_PART_PICTURE_DOWN:
                const bool isReady = part.state == READY_ICON_CURRENT ? IsReady() : part.state == READY_ICON_READY;
                return add(sm_buttonImageList, isReady ? IMAGE_READY : IMAGE_NOT_READY);
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {23, 23}; }

    static inline HFrameImageList sm_backgroundImageList;
    bool m_isCurrent = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_PLAYER_READY, &CPtReadyMenuDraw::OnReady>()};
};

// ---- Commanders and calls ----

class CPtCommanderBtn : public CUiCtl, public TPtImages<CPtCommanderBtn> {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    static constexpr u32 STYLES = CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_NO_BOX;
    static constexpr PtSheet SHEET{FILE_PARTY_COMMANDER, {64, 32}, {20, 20}, 2};

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId != CTL_BTN_MSG_DRAW_TEXT) return msgId == FRAME_MSG_DRAW_PART;
        constexpr GrColor HOVERED = 0xFFFFFF00, PLAIN = 0xFFFFFFFF;
        FrameMsgText text = UiMsgAs<FrameMsgText>(msg);
        text.rect = m_face;
        UiAddSkinText(m_frameId, text, FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER, 0,
                      !FrameIsEnabled(m_frameId)  ? UI_COLOR_DISABLED
                      : FrameIsHovered(m_frameId) ? HOVERED
                                                  : PLAIN);
        return true;
    }

private:
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        m_face = {-1, 1, draw.size.width - 1, draw.size.height + 1};  // its shadow takes the rest
        PtDrawButton(m_frameId, draw, draw.clientRect, sm_buttonImageList, CtlBtnIsChecked(m_frameId));
    }
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {20, 20}; }

    Rect4f m_face{};
};

class CPtAssistButton : public CUiCtl, public TPtImages<CPtAssistButton> {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    static constexpr PtSheet SHEET{93156, {64, 32}, {32, 16}, 4};

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {  // drawn in place of the button's own
        if (msgId == CTL_BTN_MSG_DRAW_TEXT) DrawKey(UiMsgAs<FrameMsgText>(msg));
        if (msgId == FRAME_MSG_DRAW_PART) DrawArrow(UiMsgAs<FrameMsgDrawPart>(msg));
        return msgId == CTL_BTN_MSG_DRAW_TEXT || msgId == FRAME_MSG_DRAW_PART;
    }

private:
    void OnFrameCreate(FrameParam) override {
        CtlBtnSetFlash(m_frameId, 0.5f);
        ShowKey();
    }
    void ShowKey() const {
        const u32 key = UiInputGetKey(CONST_KEY_PARTY_CALL);
        CtlBtnSetText(m_frameId, key ? ConstKeyGetText(key) : TextEncodeId(TEXT_EMPTY));
    }
    void OnFrameMouseHover(bool isHovered) override {
        if (isHovered) FrameActivate(m_frameId);
        Redraw();
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {32, 16}; }

    u32 IsRight() const { return m_isRight; }
    void SetRight(bool isRight) { Change(&m_isRight, isRight); }
    void SetLatest(bool isLatest) { Change(&m_isLatest, isLatest); }
    void Change(bool* state, bool value) const {
        if (std::exchange(*state, value) != value) Redraw();
    }
    void DrawArrow(const FrameMsgDrawPart& part) const {
        if (part.part != CTL_BTN_PART_BODY) return;
        const f32 growth = FrameIsHovered(m_frameId) ? 0.1f : 0;
        const f32 x = part.rect.Width() * growth, y = part.rect.Height() * growth;
        FrameAddImage(m_frameId, {part.rect.left - x, part.rect.bottom - y, part.rect.right + x, part.rect.top + y},
                      sm_buttonImageList, 2 * m_isLatest + m_isRight, part.layer, part.data.As<HGrModel>());
    }
    void DrawKey(FrameMsgText text) const {
        const bool isFlashedAway = text.extra;
        if (!m_isLatest || isFlashedAway || (text.length == STR_ALL ? StrLen(text.text) : text.length) > 2) return;
        text.rect = m_isRight ? Rect4f{12, 0, 32, 16} : Rect4f{0, 0, 18, 16};
        UiAddSkinText(m_frameId, text, FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER, 0, 0xFFFFFFFF);
    }

    bool m_isLatest = false, m_isRight = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ASSIST_MSG_IS_RIGHT, &CPtAssistButton::IsRight>(),
                                             UiOn<ASSIST_MSG_SET_RIGHT, &CPtAssistButton::SetRight>(),
                                             UiOn<ASSIST_MSG_SET_LATEST, &CPtAssistButton::SetLatest>(),
                                             UiOn<FRAME_MSG_KEYMAP_CHANGED, &CPtAssistButton::ShowKey>()};
};

// ---- Those who invite ----

class CPtJoin : public CUiCtl {
    enum EChild : i32 { CHILD_ROSTER, CHILD_ACCEPT, CHILD_DECLINE };

    void OnFrameCreate(FrameParam) override {
        for (const auto& [button, text] : {std::pair{CHILD_ACCEPT, PT_TEXT_ACCEPT}, {CHILD_DECLINE, PT_TEXT_DECLINE}})
            FrameSetClassFlags(AddButton(button, text), UiCtlBtnProc, UI_BTN_SMALL | UI_BTN_SLIDES, 0);
        PtCreateView(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ROSTER,
                     UI_STYLE_IN_LAYOUT | ROSTER_STYLE_INCOMING_INVITES_ONLY, PtRosterProc, PT_OWN_PARTY);
        Refresh();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_ROSTER) {
            if (notify.notifyId == ROSTER_NOTIFY_OCCUPIED) FrameNotify(m_frameId, notify.notifyId, notify.param);
            if (notify.notifyId != ROSTER_NOTIFY_SELECTION) return;
            m_selection = *notify.param.As<const PartySelection>();
            for (const i32 button : {CHILD_ACCEPT, CHILD_DECLINE})  // they answer somebody else now
                FrameInvalidatePresses(Child(button));
            Refresh();
        } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && m_selection.valid) {
            (notify.childCode == CHILD_ACCEPT ? PartyCliAcceptInvitation : PartyCliDeclineInvitation)(m_selection.id);
            EnableButtons(false);
        }
    }
    void Arrange(CUiRoom& room) override {
        for (const i32 button : {CHILD_DECLINE, CHILD_ACCEPT})
            room.BottomMiddle(button, {.minWidth = 100});
        room.Rest(CHILD_ROSTER);
    }

    void EnableButtons(bool isEnabled) const {
        Enable(CHILD_ACCEPT, isEnabled);
        Enable(CHILD_DECLINE, isEnabled);
    }
    void Refresh() const {
        Show(CHILD_ACCEPT, PartyCliIsLeader());
        Show(CHILD_DECLINE, PartyCliIsLeader());
        EnableButtons(PartyCliIsLeader() && m_selection.valid);
    }

    PartySelection m_selection;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CPtJoin::Refresh>(),
                                             UiOn<UI_MSG_PARTY_REFUSED, &CPtJoin::Refresh>()};
};

}  // namespace

u32 PtActionBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return UiCtlProc<CPtActionBtn>(hdr, msg, out);
    const auto& create = UiMsgAs<FrameMsgClassCreate>(msg);
    ASSERT(create.createParam.Value() < PARTY_BUTTON_TYPES);
    *create.styles |= CTL_BTN_STYLE_NO_BOX;
    *create.baseProc = UiCtlBtnProc;
    *create.baseFlags =
        UI_BTN_SMALL | UI_BTN_SLIDES | (create.createParam.Value() == PARTY_BUTTON_INVITE ? 0u : UI_BTN_WIDTH_100);
    *create.baseCreateParam = TextEncodeId(ACTIONS[create.createParam.Value()].caption);
    return 0;
}

u32 PtIconBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtIconBtn>(hdr, msg, out);
}

u32 PtModeBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtModeBar>(hdr, msg, out);
}

u32 PtReadyMenuDrawProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtReadyMenuDraw>(hdr, msg, out);
}

u32 PtAgentCommanderBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtCommanderBtn>(hdr, msg, out);
}

u32 PtAssistButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtAssistButton>(hdr, msg, out);
}

u32 PtJoinProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtJoin>(hdr, msg, out);
}
