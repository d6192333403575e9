#include "Pregame/Store/Store.h"

#include <utility>

#include "Base/Log.h"
#include "Game/Mission/MsCli.h"
#include "Pregame/Store/StoreBackdrop.h"
#include "Pregame/Store/StoreFile.h"
#include "Pregame/Store/StoreInternal.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiInterfaceState.h"
#include "Ui/Core/UiLanguage.h"
#include "Ui/Core/UiScreens.h"
#include "Ui/Dialog/DlgNetCancel.h"

namespace IUi::Store {
namespace {

// ---- States ----

enum EStoreState : u32 {  // nothing leads to those about logins and phones
    STORE_STATE_CHECKOUT,
    STORE_STATE_CONFIRMATION,
    STORE_STATE_CREATE_LOGIN,
    STORE_STATE_CREATE_NEW,
    STORE_STATE_GET_CATALOG,
    STORE_STATE_LOGIN_EXISTING,
    STORE_STATE_PHONE_PAYMENT,
    STORE_STATE_PROMO,
    STORE_STATE_DISPLAY,
    STORE_STATE_STORE_CAMPAIGN,
    STORE_STATE_STORE_UPGRADE,
    STORE_STATES,                                          // as a next link: the page is complete, and none follows
    STORE_STATE_STORE_START = STORE_STATE_STORE_CAMPAIGN,  // + category
    STORE_STATE_STORE_LAST = STORE_STATE_STORE_UPGRADE,
};

constexpr struct {
    const char* name;
    const char16_t* form;
    BackdropLook backdrop;
} s_states[STORE_STATES] = {
    {"STORE_STATE_CHECKOUT", u"Store-Checkout", {0, {4, 16, 97}}},
    {"STORE_STATE_CONFIRMATION", nullptr, {4, {95, 66, 22}}},
    {"STORE_STATE_CREATE_LOGIN", u"Store-CreateNew", {0, {42, 41, 71}}},
    {"STORE_STATE_CREATE_NEW", u"Store-CreateNew", {0, {4, 16, 97}}},
    {"STORE_STATE_GET_CATALOG", u"Store-Link", {0, {0, 51, 153}}},
    {"STORE_STATE_LOGIN_EXISTING", u"Store-Link", {0, {37, 75, 43}}},
    {"STORE_STATE_PHONE_PAYMENT", u"Store-PhonePay", {0, {0, 51, 153}}},
    {"STORE_STATE_PROMO", nullptr, {2, {60, 25, 39}}},
    {"STORE_STATE_DISPLAY", nullptr, {0, {77, 37, 26}}},
    {"STORE_STATE_STORE_CAMPAIGN", nullptr, {1, {95, 66, 22}}},
    {"STORE_STATE_STORE_UPGRADE", nullptr, {4, {37, 75, 43}}},
};

constexpr u32 In(auto... states) {
    return ((1u << states) | ...);
}
constexpr u32 IN_CATEGORIES = In(STORE_STATE_STORE_CAMPAIGN, STORE_STATE_STORE_UPGRADE);
constexpr u32 IN_SHELVES = IN_CATEGORIES | In(STORE_STATE_DISPLAY);
constexpr u32 IN_BROWSING = IN_SHELVES | In(STORE_STATE_PROMO);
constexpr u32 IN_STARTING = In(STORE_STATE_GET_CATALOG, STORE_STATE_LOGIN_EXISTING);
constexpr u32 IN_PAYING = In(STORE_STATE_CHECKOUT, STORE_STATE_PHONE_PAYMENT);

// ---- The small children ----

template <u32 textId, u32 key>
u32 ButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return FrameDefProc(hdr, msg, out);
    const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
    *create.styles |= key | CTL_BTN_STYLE_NO_BOX;
    *create.baseProc = UiCtlBtnProc;
    *create.baseCreateParam = TextEncodeId(textId);
    return 0;
}

u32 WarningProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr u32 TEXT_WARNING = 40542;
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return FrameDefProc(hdr, msg, out);
    const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
    *create.styles |= CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER;
    *create.baseProc = CtlTextProc;
    *create.baseCreateParam = TextEncodeId(TEXT_WARNING);
    return 0;
}

class CLogo : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_STORE = 33141;
        AddText(CHILD_TEXT, TEXT_STORE, {TEXT_STYLE_HEADER_1, COLOR_WHITE, GR_TEXT_HALO, CTLTEXT_STYLE_CENTER});
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_LOGO = 134737;
        DrawBackground(m_frameId, draw, FILE_LOGO, {512, 128});
    }
    void Arrange(CUiRoom& room) override { room.BottomMiddle(CHILD_TEXT); }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse)) return;
        FrameNotify(m_frameId, STORE_PROMO_NOTIFY_CLICK);
        PlayClick();
    }
};

class CTopBar : public CUiCtl {
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BAR = 200563;
        DrawBackground(m_frameId, draw, FILE_BAR, {256, 8});
    }
};

// ---- What is shown in which state ----

enum EChildFlag : u32 { TAKES_FOCUS = 0x1, NEEDS_NEXT = 0x2, ON_PANEL = 0x4 };
constexpr u32 ESCAPE = CTL_BTN_STYLE_KEY_9, ENTER = CTL_BTN_STYLE_KEYS_ALT;
constexpr u32 ENTER_IF_FREE = CTL_BTN_STYLE_KEYS;  // in a quantity it ends the typing
constexpr u32 TEXT_BUY = 37736;

struct ChildRow {
    EStoreChild code;
    const char16_t* name;
    FrameMsgProc proc;
    u32 states;
    i32 layer;
    u32 flags = 0;
};
constexpr ChildRow s_storeChildren[] = {
    {STORE_CHILD_CANCEL, u"BtnCancel", ButtonProc<TEXT_CANCEL, ESCAPE>, IN_STARTING, 1},
    {STORE_CHILD_NEXT, u"BtnNext", ButtonProc<TEXT_NEXT, ENTER>, In(STORE_STATE_CREATE_NEW, STORE_STATE_GET_CATALOG), 1,
     NEEDS_NEXT},
    {STORE_CHILD_PREV, u"BtnPrev", ButtonProc<TEXT_BACK, ESCAPE>,
     IN_PAYING | In(STORE_STATE_CREATE_LOGIN, STORE_STATE_CREATE_NEW), 1},
    {STORE_CHILD_SHOP_PREV, u"BtnShopPrev", ButtonProc<TEXT_BACK, ESCAPE>, IN_CATEGORIES, 1},
    {STORE_CHILD_CATEGORIES, u"Categories", StoreCategoriesProc, IN_CATEGORIES | In(STORE_STATE_PROMO), 2},
    {STORE_CHILD_CHECKOUT, u"Checkout", StoreCheckoutProc, In(STORE_STATE_CHECKOUT), 0, TAKES_FOCUS | ON_PANEL},
    {STORE_CHILD_CHECKOUT_NEXT, u"CheckoutNext", ButtonProc<TEXT_BUY, ENTER_IF_FREE>, In(STORE_STATE_CHECKOUT), 0},
    {STORE_CHILD_CONFIRM, u"Confirm", StoreConfirmProc, In(STORE_STATE_CONFIRMATION), 0, TAKES_FOCUS | ON_PANEL},
    {STORE_CHILD_LOGO, u"Logo", UiCtlProc<CLogo>, ~In(STORE_STATE_DISPLAY), 5},
    {STORE_CHILD_PROMO, u"Promo", StorePromoProc, In(STORE_STATE_PROMO), 2, TAKES_FOCUS},
    {STORE_CHILD_NAV_BAR, u"NavBar", StoreNavBarProc, IN_BROWSING, 4},
    {STORE_CHILD_START_PAGE, u"StartPage", StoreStartProc, In(STORE_STATE_DISPLAY), 1, TAKES_FOCUS},
    {STORE_CHILD_STORE, u"Store", StorePageProc, IN_CATEGORIES, 0},
    {STORE_CHILD_TOP_BAR, u"TopBar", UiCtlProc<CTopBar>, IN_BROWSING, -1},
    {STORE_CHILD_WARNING, u"Warning", WarningProc, IN_PAYING | IN_CATEGORIES, 0},
};

// ---- The store ----

class CStore : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override;
    void OnFrameDestroy() override;
    void OnFrameLanguage(const FrameMsgLanguage&) override { m_cart.UpdateRegion(); }
    void OnFramePrepare(f32) override;
    void OnFrameUpdate(const FrameMsgUpdate& update) override { m_backdrop.Update(update.elapsed); }
    void OnFrameRender3d(const FrameMsgRender3d& render) override { m_backdrop.Render(m_frameId, render); }
    void OnFrameDraw(const FrameMsgDraw& draw) override;

    CShopCart* GetCart() { return &m_cart; }
    u32 GetCategory() const;
    void SetCategory(u32 category);
    void ShowPromotion();
    void OnDetails(u32 entryId);
    void OnCart();

    void OnFrameNet(const FrameMsgNet& net) override;
    void OnStarted(const NetShopStarted& reply);
    void OnCatalog(const NetShopCatalogReply& reply);
    void OnCheckout(const NetShopCheckoutReply& reply);

    void OnFrameNotify(const FrameMsgNotify& notify) override;
    void OnButton(i32 childCode);
    void OnErrorBox(i32 childCode, bool isRetry);
    void OnNavBar(u32 notifyId);
    void OnCheckoutPage(const FrameMsgNotify& notify);
    void FindCartButton(Rect4f* rect) const;

    bool IsIn(u32 states) const { return states >> m_state.GetState() & 1; }
    void UpdateState();
    void ShowChild(const ChildRow& row);
    void UpdateBackdrop();
    void ReplaceState(u32 state);
    void SetNextLink(u32 state);
    void ClearNextLink() { SetNextLink(CUiInterfaceState::NONE); }
    void Forward();
    void Back();
    void ReturnToDisplay();
    void ContinueShopping();
    void Leave();
    void OnCartChanged();
    void RestartShop();
    void StartCheckout();

    void CheckLanguage() const;
    FrameId OpenBox(i32 code, u32 styles, FrameMsgProc proc, u32 textId) const;
    void DestroyChild(i32 code) const { UiDestroyChild(m_frameId, code); }

    CBackdrop m_backdrop;
    CShopCart m_cart;
    u32 m_detailsEntry = STORE_ENTRIES;
    bool m_showPromotion = false;
    bool m_isLeaving = false;
    CUiInterfaceState m_state{STORE_STATES, STORE_STATE_GET_CATALOG};

public:
    static constexpr u32 STYLES = FRAME_STYLE_FILL;
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GAME_LEAVE, &CStore::Leave>(),
                                             UiOn<STORE_MSG_GET_CART, &CStore::GetCart>(),
                                             UiOn<STORE_MSG_GET_CATEGORY, &CStore::GetCategory>(),
                                             UiOn<STORE_MSG_SET_CATEGORY, &CStore::SetCategory>(),
                                             UiOn<STORE_MSG_SHOW_PROMOTION, &CStore::ShowPromotion>(),
                                             UiOn<STORE_MSG_ITEM_SHOW_DETAILS, &CStore::OnDetails>(),
                                             UiOn<STORE_MSG_ADD_TO_CART, &CStore::OnCart>(),
                                             UiOn<STORE_MSG_REMOVE_FROM_CART, &CStore::OnCart>(),
                                             UiOn<STORE_MSG_CART_QUANTITY, &CStore::OnCart>(),
                                             UiOn<FRAME_MSG_UPDATE, &CStore::OnFrameUpdate>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CStore::OnFrameLanguage>(),
                                             UiOn<FRAME_MSG_NET, &CStore::OnFrameNet>(),
                                             UiOn<FRAME_MSG_PREPARE, &CStore::OnFramePrepare>()};
};

void CStore::OnFrameCreate(FrameParam createParam) {
    const auto& create = *createParam.As<const StoreCreateParam>();
    m_cart.SetFlags(create.cartFlags);
    m_showPromotion = create.isPromotionShown;
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
    FrameGamepadEnable(m_frameId);
    UpdateState();
    RestartShop();
    CheckLanguage();
}

void CStore::CheckLanguage() const {
    constexpr u32 TEXT_LANGUAGE_REFUSED = 40930;
    const u32 language = UiLanguageGet(LANGUAGE_USE_TEXT);
    u32 refusal = LANGUAGE_REFUSAL_NONE;
    if (UiLanguageIsAllowed(language, LANGUAGE_USE_TEXT, &refusal)) return;
    UiLanguageShowDefault();
    if (refusal != LANGUAGE_REFUSAL_STORE) return;
    UiErrorShowText(FRAME_ROOT, 0,
                    TextEncodeIdArgs(TEXT_LANGUAGE_REFUSED, {{TEXT_CODED1, TextEncodeId(LangGetNameText(language))}}),
                    false, false);
}

void CStore::OnFrameDestroy() {
    UiLanguageRestore();
    StoreFileReleaseAll();
    NetGameClientShopEnd();
}

void CStore::OnFramePrepare(f32) {
    static u32 s_loggedState = CUiInterfaceState::NONE;
    const u32 state = m_state.GetState();
    if (std::exchange(s_loggedState, state) != state)
        LogMsg(LOG_DEBUG, "CStore::OnFramePrepare currentState = %S", s_states[state].name);
    for (u32 category = 0; category < STORE_CATEGORIES; ++category)
        if (IsIn(In(STORE_STATE_DISPLAY, STORE_STATE_STORE_START + category))) StoreFilePrefetchCategory(category);
}

// A veil between the backdrop and the pages. The layers below this one are drawn before the scene.
void CStore::OnFrameDraw(const FrameMsgDraw& draw) {
    constexpr u32 FILE_OVERLAY = 200556;
    constexpr f32 TOP_BAR_HEIGHT = 105;
    if (!UiIsLayer(draw, FRAME_BOX_LAYER) || IsIn(In(STORE_STATE_PROMO, STORE_STATE_DISPLAY))) return;
    const f32 top = draw.size.height - (IsIn(IN_CATEGORIES) ? TOP_BAR_HEIGHT : 0);
    const HGrMaterial material = CreateMaterial(FILE_OVERLAY);
    FrameAddMaterialQuad(m_frameId, {0, 0, draw.size.width, top}, material, {1, 1}, {}, FRAME_BOX_LAYER);
    HandleClose(material);
}

u32 CStore::GetCategory() const {
    const u32 currentState = m_state.GetState();
    ASSERT(currentState >= STORE_STATE_STORE_START);
    ASSERT(currentState <= STORE_STATE_STORE_LAST);
    return currentState - STORE_STATE_STORE_START;
}

void CStore::SetCategory(u32 category) {
    if (IsIn(In(STORE_STATE_PROMO))) Back();
    ReplaceState(STORE_STATE_STORE_START + category);
    OnCartChanged();
    FrameBroadcastMsg(STORE_MSG_CATEGORY_CHANGED, category);
}

void CStore::ShowPromotion() {
    m_state.SetState(STORE_STATE_PROMO);
    m_state.SetPrev(STORE_STATE_PROMO, STORE_STATE_DISPLAY);
    UpdateState();
}

void CStore::OnDetails(u32 entryId) {
    m_detailsEntry = entryId;
    UpdateBackdrop();
}

void CStore::OnCart() {
    LogMsg(LOG_DEBUG, "STORE_MSG_ADD/Update/Remove_TO_CART");
    OnCartChanged();
}

// ---- The server's answers ----

// One that no page waits for belongs to an earlier visit.
void CStore::OnFrameNet(const FrameMsgNet& net) {
    if (m_isLeaving) return;
    if (net.code == NET_EVENT_SHOP_STARTED && IsIn(IN_STARTING))
        OnStarted(*static_cast<const NetShopStarted*>(net.data));
    else if (net.code == NET_EVENT_SHOP_CATALOG && IsIn(IN_STARTING))
        OnCatalog(*static_cast<const NetShopCatalogReply*>(net.data));
    else if (net.code == NET_EVENT_SHOP_CHECKOUT && IsIn(IN_PAYING))
        OnCheckout(*static_cast<const NetShopCheckoutReply*>(net.data));
}

void CStore::OnStarted(const NetShopStarted& reply) {
    DestroyChild(STORE_CHILD_START_WAIT);
    if (!reply.error) return NetGameClientShopCatalog();
    const i32 code = reply.error == NET_ERR_NO_GAME_ACCOUNT ? STORE_CHILD_NO_ACCOUNT_ERROR : STORE_CHILD_START_ERROR;
    UiErrorShowNet(m_frameId, code, NET_EVENT_SHOP_STARTED, {.code = reply.error, .portalCode = reply.portalCode});
}

void CStore::OnCatalog(const NetShopCatalogReply& msg) {
    ASSERT(msg.currency < NET_SHOP_CURRENCIES);  // the network client sees to these
    ASSERT(msg.discount < NET_SHOP_DISCOUNTS);
    ASSERT(msg.itemCount <= NET_SHOP_ITEMS);
    if (msg.error) {
        UiErrorShowNet(m_frameId, STORE_CHILD_CATALOG_ERROR, NET_EVENT_SHOP_CATALOG, {.code = msg.error});
        return;
    }
    m_cart.SetPrices(msg);
    ReplaceState(STORE_STATE_CHECKOUT);
    m_state.SetPrev(STORE_STATE_CHECKOUT, STORE_STATE_DISPLAY);
    if (std::exchange(m_showPromotion, false)) FrameBroadcastMsg(STORE_MSG_SHOW_PROMOTION);
    FrameEnable(m_frameId, true);
    OnCartChanged();  // an empty cart leads back to the display
}

void CStore::OnCheckout(const NetShopCheckoutReply& msg) {
    ASSERT(msg.currency < NET_SHOP_CURRENCIES);
    DestroyChild(STORE_CHILD_CHECKOUT_WAIT);
    if (msg.error) {
        UiErrorShowNet(m_frameId, STORE_CHILD_CHECKOUT_ERROR, NET_EVENT_SHOP_CHECKOUT,
                       {.code = msg.error, .portalCode = msg.portalCode});
        return FrameBroadcastMsg(STORE_MSG_CHECKOUT_COMPLETE, false);
    }
    DestroyChild(STORE_CHILD_TIMEOUT);
    ReplaceState(STORE_STATE_CONFIRMATION);
    SetNextLink(STORE_STATES);
    Send(STORE_CHILD_CONFIRM, STORE_CONFIRM_MSG_SET, &msg);
    m_cart.NoteCheckoutReply(msg);
    MissionCliResetChapterMasks();
    FrameEnable(m_frameId, true);
    FrameBroadcastMsg(STORE_MSG_CHECKOUT_COMPLETE, true);
}

void CStore::RestartShop() {
    DestroyChild(STORE_CHILD_START_WAIT);
    FrameCreate(m_frameId, 0, STORE_CHILD_START_WAIT, DlgNetCancelProc);
    NetGameClientShopInit();
}

void CStore::StartCheckout() {
    constexpr u32 TEXT_BUYING = 41250;
    FrameEnable(m_frameId, false);
    StoreCheckoutRequest request;
    Send(STORE_CHILD_CHECKOUT, STORE_CHECKOUT_MSG_GET, {}, &request);
    OpenBox(STORE_CHILD_CHECKOUT_WAIT, 0, CtlTextProc, TEXT_BUYING);
    NetGameClientShopCheckout(request.count, request.productIds, request.quantities);
}

FrameId CStore::OpenBox(i32 code, u32 styles, FrameMsgProc proc, u32 textId) const {
    const FrameId id =
        FrameCreate(m_frameId, FRAME_STYLE_MODAL | FRAME_STYLE_POPUP | styles, code, proc, TextEncodeId(textId));
    FrameSubclass(id, UiCtlDlgProc);
    return id;
}

// ---- What the children tell ----

void CStore::OnFrameNotify(const FrameMsgNotify& notify) {
    const u32 notifyId = notify.notifyId;
    if (notifyId < FRAME_NOTIFY_EX || m_isLeaving) return;
    switch (notify.childCode) {
        case STORE_CHILD_CANCEL:
        case STORE_CHILD_NEXT:
        case STORE_CHILD_PREV:
        case STORE_CHILD_SHOP_PREV:
        case STORE_CHILD_CHECKOUT_NEXT:
            if (notifyId == CTL_BTN_NOTIFY_CLICK) OnButton(notify.childCode);
            return;
        case STORE_CHILD_CHECKOUT:
            return OnCheckoutPage(notify);
        case STORE_CHILD_CONFIRM:
            return notifyId == STORE_CONFIRM_NOTIFY_CONTINUE ? ContinueShopping() : Leave();
        case STORE_CHILD_LOGO:
        case STORE_CHILD_PROMO:
            return ReturnToDisplay();
        case STORE_CHILD_NAV_BAR:
            return OnNavBar(notifyId);
        case STORE_CHILD_STORE:
            return FindCartButton(notify.data.As<Rect4f>());
        case STORE_CHILD_LEAVE_QUESTION:
            if (notifyId != DLG_MSG_NOTIFY_BTN_6) return;
            m_cart.Clear();
            return Send(STORE_CHILD_NAV_BAR, STORE_NAV_BAR_MSG_LEAVE);
        case STORE_CHILD_START_WAIT:
        case STORE_CHILD_TIMEOUT:
            if (notifyId == DLG_MSG_NOTIFY_BTN_2 || notifyId == DLG_MSG_NOTIFY_BTN_5) Leave();
            return;
        default:
            return OnErrorBox(notify.childCode, notifyId == UI_ERROR_NOTIFY_ACCEPTED);
    }
}

void CStore::OnButton(i32 childCode) {
    switch (childCode) {
        case STORE_CHILD_CANCEL:  // there is no page before the first
            Leave();
            break;
        case STORE_CHILD_PREV:
            Back();
            break;
        case STORE_CHILD_NEXT:
            Forward();
            break;
        case STORE_CHILD_SHOP_PREV:
            ReplaceState(STORE_STATE_DISPLAY);
            break;
        case STORE_CHILD_CHECKOUT_NEXT:
            StartCheckout();
            break;
    }
    PlayClick();
}

void CStore::OnErrorBox(i32 childCode, bool isRetry) {
    switch (childCode) {
        case STORE_CHILD_START_ERROR:
            return isRetry ? RestartShop() : Leave();
        case STORE_CHILD_CATALOG_ERROR:
            return isRetry ? NetGameClientShopCatalog() : Leave();
        case STORE_CHILD_CHECKOUT_ERROR:
            return isRetry ? StartCheckout() : FrameEnable(m_frameId, true);
        case STORE_CHILD_NO_ACCOUNT_ERROR:
            return FrameEnable(m_frameId, true);
    }
}

void CStore::OnNavBar(u32 notifyId) {
    constexpr u32 TEXT_LEAVE_CART = 38537;
    if (notifyId == STORE_NAV_BAR_NOTIFY_CHECKOUT) {
        if (!IsIn(IN_BROWSING)) return;
        SetNextLink(STORE_STATE_CHECKOUT);
        Forward();
        OnCartChanged();
    } else if (m_cart.IsEmpty()) {
        Leave();
    } else {
        const FrameId id =
            OpenBox(STORE_CHILD_LEAVE_QUESTION, DLG_MSG_STYLE_IMAGE_1 | DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_BTN_4,
                    UiCtlDlgMsgProc, TEXT_LEAVE_CART);
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_YES));
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
    }
}

void CStore::OnCheckoutPage(const FrameMsgNotify& notify) {
    constexpr u32 TEXT_NO_ANSWER = 41252;
    if (!IsIn(In(STORE_STATE_CHECKOUT))) return;
    if (notify.notifyId == STORE_CHECKOUT_NOTIFY_CHANGED)
        return notify.param ? SetNextLink(STORE_STATES) : ClearNextLink();
    FrameFade(notify.frameId, 1, 0, FADE_SECONDS);
    DestroyChild(STORE_CHILD_CHECKOUT_WAIT);
    const FrameId id =
        OpenBox(STORE_CHILD_TIMEOUT, DLG_MSG_STYLE_IMAGE_0 | DLG_MSG_STYLE_BTN_5, UiCtlDlgMsgProc, TEXT_NO_ANSWER);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
}

void CStore::FindCartButton(Rect4f* rect) const {
    Rect4f inBar;
    Send(STORE_CHILD_NAV_BAR, STORE_NAV_BAR_MSG_GET_CART_RECT, {}, &inBar);
    const Coord2f at = FrameMapPoint(Child(STORE_CHILD_NAV_BAR), {inBar.left, inBar.bottom}, Child(STORE_CHILD_STORE));
    *rect = {at.x, at.y, at.x + inBar.Width(), at.y + inBar.Height()};
}

// ---- From page to page ----

void CStore::UpdateState() {
    const u32 state = m_state.GetState();
    ASSERT(m_state.ValidateState(state));
    LogMsg(LOG_DEBUG, "CStore::UpdateState: %S", s_states[state].name);
    UpdateBackdrop();
    for (const ChildRow& row : s_storeChildren) {
        if (IsIn(row.states)) {
            ShowChild(row);
        } else if (const FrameId id = Child(row.code)) {
            FrameFade(id, 1, 0, FADE_SECONDS);
            FrameEnable(id, false);
        }
    }
    FrameSetForm(m_frameId, u"Store-Base");
    if (s_states[state].form) FrameSetForm(m_frameId, s_states[state].form);
    Redraw();
}

void CStore::ShowChild(const ChildRow& row) {
    FrameId id = Child(row.code);
    u32 fadeFlags = 0;
    if (!id) {
        id = FrameCreate(m_frameId, 0, row.code, row.proc, {}, row.name);
        FrameSetLayer(id, row.layer);
        if (row.flags & ON_PANEL) FrameSubclass(id, StorePanelProc);
        fadeFlags = FRAME_FADE_FROM_SOURCE;
    }
    // What can't be seen yet takes no focus.
    const FrameId focusId = FrameGetFocus();
    if (row.flags & TAKES_FOCUS && !(focusId && FrameIsDescendant(id, focusId))) fadeFlags |= FRAME_FADE_FOCUS;
    FrameFade(id, 0, 1, FADE_SECONDS, fadeFlags);
    if (row.code == STORE_CHILD_CHECKOUT_NEXT)
        FrameEnable(id, m_cart.IsComplete());
    else
        FrameEnable(id, !(row.flags & NEEDS_NEXT) || m_state.GetNextState() != CUiInterfaceState::NONE);
}

void CStore::UpdateBackdrop() {
    m_backdrop.Choose(s_states[m_state.GetState()].backdrop,
                      IsIn(In(STORE_STATE_DISPLAY)) ? STORE_ENTRIES : m_detailsEntry);
}

void CStore::ReplaceState(u32 state) {
    LogMsg(LOG_DEBUG, "%S from old state %S to new state %S", "IUi::Store::CStore::ReplaceState",
           s_states[m_state.GetState()].name, s_states[state].name);
    if (m_state.Replace(state)) UpdateState();
}

void CStore::SetNextLink(u32 state) {
    if (m_state.GetNextState() == state) return;
    m_state.SetNext(state);
    UpdateState();
}

void CStore::Forward() {
    m_state.Forward();
    UpdateState();
}

void CStore::Back() {
    m_state.Back();
    UpdateState();
    if (IsIn(IN_CATEGORIES)) OnCartChanged();
}

void CStore::ReturnToDisplay() {
    if (IsIn(In(STORE_STATE_PROMO)))
        Back();
    else if (IsIn(IN_CATEGORIES))
        ReplaceState(STORE_STATE_DISPLAY);
}

void CStore::ContinueShopping() {
    m_cart.Clear();
    m_state.SetState(STORE_STATE_DISPLAY);
    m_state.SetNext(CUiInterfaceState::NONE);
    UpdateState();
    Send(STORE_CHILD_STORE, STORE_PAGE_MSG_RESET);
}

void CStore::Leave() {
    if (std::exchange(m_isLeaving, true)) return;
    FrameEnable(m_frameId, false);
    FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
    FrameNotify(m_frameId, STORE_NOTIFY_CLOSED);
}

void CStore::OnCartChanged() {
    LogMsg(LOG_DEBUG, "IUi::Store::CStore::OnCartChanged");
    const bool isComplete = m_cart.IsComplete(), isCheckout = IsIn(In(STORE_STATE_CHECKOUT));
    if (!isCheckout && !IsIn(IN_SHELVES)) return;
    if (isCheckout) {
        Enable(STORE_CHILD_CHECKOUT_NEXT, isComplete);
        if (m_cart.IsEmpty()) Back();
        Send(STORE_CHILD_CHECKOUT, STORE_MSG_UPDATE_CART);
        if (isComplete) return;
    }
    SetNextLink(isComplete ? STORE_STATE_CHECKOUT : CUiInterfaceState::NONE);
    Send(STORE_CHILD_NAV_BAR, STORE_NAV_BAR_MSG_PULSE, isComplete);
}

}  // namespace
}  // namespace IUi::Store

u32 StoreProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<IUi::Store::CStore>(hdr, msg, out);
}
