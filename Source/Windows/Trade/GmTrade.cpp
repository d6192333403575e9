#include "Windows/Trade/GmTrade.h"

#include <deque>
#include <string>
#include <utility>

#include "Base/Time.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/CommCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Trade/TradeCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlTextShy.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Item/GmItemSplit.h"
#include "Windows/Item/GmTradeCart.h"

namespace {

enum ETradeText : u32 {
    TEXT_DECLINE = 19,
    TEXT_ACCEPT = 35,
    TEXT_TITLE = 1099,
    TEXT_RECEIVED = 1100,
    TEXT_GIVEN = 1101,
    TEXT_CHANGE_OFFER = 1102,
    TEXT_PARTNER_ACCEPTED = 1103,
    TEXT_PARTNER_OFFER = 1104,
    TEXT_PARTNER_CHANGING = 1105,
    TEXT_PLAYER_OFFER = 1106,
    TEXT_SUBMIT_OFFER = 1107,
    TEXT_PROMPT = 1108,
    TEXT_VIEW = 1109,
    TEXT_WARN_CUSTOMIZED = 1110,
    TEXT_CANCELLED = 1113,
    TEXT_WARN_MODIFIED = 40466,
    TEXT_PARTNER_CHOOSING = 73528,
    TEXT_WARN_FLAGGED = 77619,
    TEXT_ACCEPT_ANYWAY = 77620,
};

enum ETradeState : u32 {
    TRADE_STATE_NONE,  // the prompt
    TRADE_STATE_OFFER,
    TRADE_STATE_SUBMITTED,
    TRADE_STATE_ACCEPTED,
    TRADE_STATE_LOCKED,
};
enum ETradeTransaction : u32 {
    TRADE_TRANSACT_NONE,
    TRADE_TRANSACT_CANCEL,
    TRADE_TRANSACT_ACCEPT,
    TRADE_TRANSACT_UNACCEPT,
    TRADE_TRANSACT_ADD_ITEM,
    TRADE_TRANSACT_REMOVE_ITEM,
    TRADE_TRANSACT_SUBMIT,
    TRADE_TRANSACT_REVOKE,
};

// Coded texts; a list is null while it is empty.
const char16_t* Append(const char16_t* list, u32 separator, const char16_t* entry) {
    return list ? TextConcatCoded(TextConcatId(list, separator), entry) : entry;
}

const char16_t* GetName(const TradeItem& item, bool isCounted) {
    constexpr u32 NAME_PLAIN = 1, NAME_COUNTED = 1027;
    return ItemCliGetName({item.itemId, isCounted ? NAME_COUNTED : NAME_PLAIN, isCounted ? item.count : 0});
}

const char16_t* ListOffer(const TradeOffer& offer) {
    const char16_t* list = nullptr;
    for (const TradeItem& item : offer.items) {
        if (!ItemCliValidate(item.itemId)) continue;
        list =
            Append(list, TEXT_LIST_SEPARATOR, GetName(item, ItemCliGetData(item.itemId)->flags & ITEM_FLAG_STACKABLE));
    }
    return offer.gold ? Append(list, TEXT_LIST_SEPARATOR, ItemCliFormatGold(offer.gold, 0)) : list;
}

// About what the player may not be able to use; null: there is nothing of that kind.
const char16_t* GetAcceptWarning() {
    const char16_t *customized = nullptr, *flagged = nullptr;
    for (const TradeItem& item : TradeCliGetPartnerOffer().items) {
        if (!ItemCliValidate(item.itemId)) continue;
        if (ItemCliGetData(item.itemId)->flags & ITEM_FLAG_TRADE_WARNS)
            flagged = Append(flagged, TEXT_LINE_BREAK, GetName(item, false));
        else if (ItemCliIsCustomized(item.itemId))
            customized = Append(customized, TEXT_LINE_BREAK, GetName(item, false));
    }
    const char16_t* text = nullptr;
    if (customized) text = TextEncodeIdArgs(TEXT_WARN_CUSTOMIZED, {{TEXT_CODED1, customized}});
    if (flagged) text = Append(text, TEXT_PARAGRAPH, TextEncodeIdArgs(TEXT_WARN_FLAGGED, {{TEXT_CODED1, flagged}}));
    return text ? Append(text, TEXT_PARAGRAPH, TextEncodeId(TEXT_ACCEPT_ANYWAY)) : nullptr;
}

class CGmTrade : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

    bool OnMessage(u32 msgId, FrameParam, void*) override {
        return msgId == FRAME_MSG_ACTIVATE;  // the keyboard stays with the game
    }

private:
    // ---- The controls ----

    void OnFrameCreate(FrameParam createParam) override {
        const auto& start = *createParam.As<const UiMsgTradeStart>();
        m_partnerId = start.partnerNumber;
        const char16_t* const codedName = CharCliPlayerGetCodedName(m_partnerId);
        m_partnerName = codedName ? codedName : TextEncodeId(TEXT_UNKNOWN);
        if (start.prompt) {
            Create(TRADE_CHILD_PROMPT, u"TxtPrompt", CtlTextProc, 0, AboutPartner(TEXT_PROMPT));
            CreateButton(TRADE_CHILD_VIEW, u"BtnView", TEXT_VIEW);
            CreateButton(TRADE_CHILD_DECLINE, u"BtnDecline", TEXT_DECLINE);
        } else {
            BeginOffer();
        }
        FrameSetTitle(m_frameId, AboutPartner(TEXT_TITLE));
    }

    FrameId Create(i32 code, const char16_t* name, FrameMsgProc proc, u32 styles, FrameParam createParam = {}) {
        return FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | styles, code, proc, createParam, name);
    }
    void CreateButton(i32 code, const char16_t* name, u32 text) {
        FrameSetClassFlags(Create(code, name, UiCtlBtnProc, CTL_BTN_STYLE_NO_BOX, TextEncodeId(text)), UiCtlBtnProc,
                           UI_BTN_WIDTH_100, 0);
    }

    void BeginOffer() {
        constexpr u32 CENTERED = CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER;
        constexpr GrColor COLOR_WARNING = 0xFFFC423B;
        FrameDestroyChildren(m_frameId);
        CreateButton(TRADE_CHILD_CANCEL, u"BtnCancel", TEXT_CANCEL);
        CreateButton(TRADE_CHILD_ACCEPT, u"BtnAccept", TEXT_ACCEPT);
        Create(TRADE_CHILD_PARTNER_OFFER, u"TxtPartnerOffer", CtlTextProc, CTLTEXT_STYLE_VCENTER,
               AboutPartner(TEXT_PARTNER_OFFER));
        Create(TRADE_CHILD_PARTNER_GOLD, u"GoldPartner", GmGoldProc, GM_GOLD_STYLE_GOLD_ONLY);
        FrameSubclass(Create(TRADE_CHILD_PARTNER_MODIFYING, u"TxtPartnerModifying", CtlTextProc, CENTERED),
                      UiCtlTipProc);
        const FrameId warningId = Create(TRADE_CHILD_WARN_MODIFIED, u"TxtWarnModified", UiCtlTextShyProc, CENTERED,
                                         TextEncodeId(TEXT_WARN_MODIFIED));
        FrameSubclass(warningId, UiCtlTipProc);
        CtlTextSetColor(warningId, &COLOR_WARNING);
        CtlTextSetFlags(warningId, GR_TEXT_OUTLINE);
        FrameSetLayer(warningId, 1);
        FrameSendMsg(warningId, UI_CTL_TEXT_SHY_MSG_WATCH, TRADE_CHILD_PARTNER_CART);
        Create(TRADE_CHILD_PLAYER_OFFER, u"TxtPlayerOffer", CtlTextProc, CTLTEXT_STYLE_VCENTER,
               TextEncodeId(TEXT_PLAYER_OFFER));
        Create(TRADE_CHILD_PLAYER_GOLD, u"GoldEditPlayer", GmGoldEditProc, GM_GOLD_EDIT_STYLE_CARRIED);
        Create(TRADE_CHILD_PARTNER_CART, u"CartPartner", GmTradeCartProc, GM_TRADE_CART_STYLE_DISABLED);
        Create(TRADE_CHILD_PLAYER_CART, u"CartPlayer", GmTradeCartProc, 0);
        m_tradeState = TRADE_STATE_OFFER;
        ShowPartner();
        EnableControls();
    }

    const char16_t* AboutPartner(u32 text) const {
        return TextEncodeIdArgs(text, {{TEXT_CODED1, m_partnerName.c_str()}, {TEXT_NUM1, m_partnerOfferCount}});
    }

    void ShowPartner() {
        if (m_tradeState == TRADE_STATE_NONE) return;
        FrameInvalidatePresses(Child(TRADE_CHILD_ACCEPT));  // it accepts another offer now
        CtlTextSetCodedText(Child(TRADE_CHILD_PARTNER_MODIFYING),
                            AboutPartner(m_hasPartnerWithdrawn ? TEXT_PARTNER_CHANGING : TEXT_PARTNER_CHOOSING));
        FrameShow(Child(TRADE_CHILD_PARTNER_MODIFYING), !m_hasPartnerSubmitted);
        for (const i32 code : {TRADE_CHILD_PARTNER_OFFER, TRADE_CHILD_PARTNER_GOLD, TRADE_CHILD_PARTNER_CART})
            FrameShow(Child(code), m_hasPartnerSubmitted);
        FrameShow(Child(TRADE_CHILD_WARN_MODIFIED), m_hasPartnerSubmitted && m_hasPartnerWithdrawn);

        const TradeOffer offer = TradeCliGetPartnerOffer();
        Send(TRADE_CHILD_PARTNER_GOLD, GM_GOLD_MSG_SET_AMOUNT, offer.gold);
        Send(TRADE_CHILD_PARTNER_CART, GM_TRADE_CART_MSG_REMOVE_ALL);
        for (const TradeItem& item : offer.items) {
            const GmItemCount shown{item.itemId, std::max(item.count, 1u)};
            Send(TRADE_CHILD_PARTNER_CART, GM_TRADE_CART_MSG_ADD, &shown);
        }
        Rearrange();
    }

    // The warning over a changed offer fades while the pointer is there.
    bool IsLookedAt(FrameId focusId) const {
        const FrameId cartId = Child(TRADE_CHILD_PARTNER_CART);
        return cartId && FrameIsDescendant(cartId, focusId);
    }
    void OnMouseFocus(const FrameMsgMouseFocus& focus) { m_isUnseen &= !IsLookedAt(focus.newId); }

    // Asked with each click on "Accept". The first one takes the warning away, and whoever clicks on without a pause
    // hasn't read what lies below it.
    bool HasSeenOffer() {
        constexpr u32 REST_MS = 750;  // from release to release, which vary
        const u32 now = TimeGetMs();
        const bool hasPaused = now - std::exchange(m_clickedMs, now) >= REST_MS;
        if (!m_isUnseen) return true;
        const FrameId warningId = Child(TRADE_CHILD_WARN_MODIFIED);
        if (FrameIsShown(warningId))
            FrameShow(warningId, false);
        else
            m_isUnseen = !hasPaused;
        return !m_isUnseen;
    }

    bool IsIdle() const { return m_tradeTransaction == TRADE_TRANSACT_NONE; }
    bool IsSubmitted() const { return m_tradeState == TRADE_STATE_SUBMITTED || m_tradeState == TRADE_STATE_ACCEPTED; }
    bool CanAccept() const {  // not while the offer holds what the cart no longer shows
        return IsIdle() && m_revokeQueue.empty() && m_tradeState == TRADE_STATE_SUBMITTED && m_hasPartnerSubmitted;
    }

    void EnableControls() {
        if (m_tradeState == TRADE_STATE_NONE) {
            Enable(TRADE_CHILD_VIEW, IsIdle());
            Enable(TRADE_CHILD_DECLINE, IsIdle());
            return;
        }
        const bool canEdit = IsIdle() && m_tradeState == TRADE_STATE_OFFER;
        // One button for each, so that the second half of a double click doesn't take back what it has just offered.
        const u32 modify = m_tradeState == TRADE_STATE_OFFER ? TEXT_SUBMIT_OFFER : TEXT_CHANGE_OFFER;
        if (std::exchange(m_modifyText, modify) != modify) {
            UiDestroyChild(m_frameId, TRADE_CHILD_MODIFY);
            CreateButton(TRADE_CHILD_MODIFY, u"BtnModify", modify);
        }
        Send(TRADE_CHILD_PLAYER_CART, GM_TRADE_CART_MSG_SET_DISABLED, !canEdit);
        Enable(TRADE_CHILD_PLAYER_GOLD, canEdit);
        Enable(TRADE_CHILD_CANCEL, IsIdle());
        Enable(TRADE_CHILD_MODIFY, IsIdle() && m_tradeState != TRADE_STATE_LOCKED);
        Enable(TRADE_CHILD_ACCEPT, CanAccept());
    }

    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.FitWidth();
        room.Top(TRADE_CHILD_PROMPT);
        if (m_tradeState != TRADE_STATE_NONE) ArrangeOffers(room, gap);
        room.Gap(gap);
        for (const i32 code :
             {TRADE_CHILD_DECLINE, TRADE_CHILD_VIEW, TRADE_CHILD_CANCEL, TRADE_CHILD_MODIFY, TRADE_CHILD_ACCEPT}) {
            if (!Child(code)) continue;
            room.TopRight(code);
            room.Inset(2, FRAME_MARGIN_RIGHT);
        }
        room.EndRow(FRAME_MARGIN_TOP);
    }
    void ArrangeOffers(CUiRoom& room, f32 gap) const {
        constexpr f32 GOLD_HEIGHT = 14;
        const Size2f cart = FrameMeasure(Child(TRADE_CHILD_PARTNER_CART), {});
        room.Left(TRADE_CHILD_PARTNER_OFFER);
        room.Right(TRADE_CHILD_PARTNER_GOLD, {.height = GOLD_HEIGHT});
        room.EndRow(FRAME_MARGIN_TOP);
        // About as high as what takes its place, so that the buttons hardly move.
        room.Top(TRADE_CHILD_PARTNER_MODIFYING, {cart.width, cart.height + FrameGetTextHeight(m_frameId)});
        room.Place(TRADE_CHILD_WARN_MODIFIED, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT, {cart.width, cart.height});
        room.Top(TRADE_CHILD_PARTNER_CART);
        room.Gap(gap);
        room.Left(TRADE_CHILD_PLAYER_OFFER);
        room.Right(TRADE_CHILD_PLAYER_GOLD);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Top(TRADE_CHILD_PLAYER_CART);
    }

    // ---- What the player does ----

    void OnFrameClose(u32& refuse) override {
        refuse = true;
        m_isLeaving = !IsIdle();
        if (IsIdle()) Begin(TRADE_TRANSACT_CANCEL, TradeCliCancel());
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case TRADE_CHILD_PLAYER_CART:
                if (notify.notifyId == GM_TRADE_CART_NOTIFY_ADDED)
                    return AddItem(*notify.param.As<const GmItemCount>());
                if (notify.notifyId == GM_TRADE_CART_NOTIFY_REMOVED && m_tradeState != TRADE_STATE_LOCKED)
                    Revoke(notify.param.As<const GmItemCount>()->itemId);
                return;
            case TRADE_CHILD_PLAYER_GOLD:  // he no longer has what he offered
                if (notify.notifyId == GM_GOLD_EDIT_NOTIFY_VALUE && IsSubmitted() && m_revokeQueue.empty() &&
                    notify.param.Value() < TradeCliGetPlayerOffer().gold)
                    Revoke(0);
                return;
            case TRADE_CHILD_WARNING:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_6 && CanAccept())
                    Begin(TRADE_TRANSACT_ACCEPT, TradeCliAccept());
                return;
            default:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && IsIdle()) OnClick(notify.childCode);
        }
    }

    void OnClick(i32 code) {
        switch (code) {
            case TRADE_CHILD_VIEW:
                BeginOffer();
                return FrameNotify(m_frameId, TRADE_WINDOW_NOTIFY_ACCEPTED);
            case TRADE_CHILD_CANCEL:
            case TRADE_CHILD_DECLINE:
                return FrameClose(m_frameId);
            case TRADE_CHILD_MODIFY: {
                if (m_tradeState != TRADE_STATE_OFFER) return TakeOfferBack();
                u32 gold = 0;
                Send(TRADE_CHILD_PLAYER_GOLD, GM_GOLD_EDIT_MSG_GET_VALUE, {}, &gold);
                return Begin(TRADE_TRANSACT_SUBMIT, TradeCliSubmitOffer(gold));
            }
            case TRADE_CHILD_ACCEPT:
                if (!HasSeenOffer()) return;
                if (const char16_t* const warning = GetAcceptWarning())
                    UiAsk(m_frameId, TRADE_CHILD_WARNING, DLG_MSG_STYLE_IMAGE_0, warning);
                else
                    Begin(TRADE_TRANSACT_ACCEPT, TradeCliAccept());
        }
    }

    void AddItem(const GmItemCount& item) {
        if (!IsIdle() || !TradeCliAddItem(item.itemId, item.count))
            return Send(TRADE_CHILD_PLAYER_CART, GM_TRADE_CART_MSG_REMOVE, item.itemId);
        m_addedItem = item.itemId;
        Begin(TRADE_TRANSACT_ADD_ITEM, true);
    }

    // ---- Commands ----

    void Begin(ETradeTransaction transaction, bool isSent) {
        ASSERT(m_tradeTransaction == TRADE_TRANSACT_NONE);
        if (isSent) m_tradeTransaction = transaction;
        EnableControls();
    }

    void TakeOfferBack() {
        if (m_tradeState == TRADE_STATE_SUBMITTED)
            Begin(TRADE_TRANSACT_REVOKE, TradeCliRevokeOffer());
        else if (m_tradeState == TRADE_STATE_ACCEPTED)
            Begin(TRADE_TRANSACT_UNACCEPT, TradeCliUnaccept());
    }

    void Revoke(u32 itemId) {
        m_revokeQueue.push_back(itemId);
        RunRevokeQueue();
    }
    void RunRevokeQueue() {
        if (!IsIdle() || m_revokeQueue.empty()) return;
        if (m_tradeState != TRADE_STATE_OFFER) return TakeOfferBack();
        for (; IsIdle() && !m_revokeQueue.empty(); m_revokeQueue.pop_front())
            Begin(TRADE_TRANSACT_REMOVE_ITEM, TradeCliRemoveItem(m_revokeQueue.front()));
    }

    void OnDone() { Finish(true); }
    void OnFailed() { Finish(false); }
    void Finish(bool isDone) {
        const auto moveOn = [&](ETradeState state) {
            if (isDone && m_tradeState != TRADE_STATE_LOCKED) m_tradeState = state;
        };
        switch (std::exchange(m_tradeTransaction, TRADE_TRANSACT_NONE)) {
            case TRADE_TRANSACT_NONE:
                return;
            case TRADE_TRANSACT_CANCEL:
                if (isDone) return EndCancelled();
                break;
            case TRADE_TRANSACT_ACCEPT:
                moveOn(TRADE_STATE_ACCEPTED);
                break;
            case TRADE_TRANSACT_SUBMIT:
                moveOn(TRADE_STATE_SUBMITTED);
                break;
            case TRADE_TRANSACT_UNACCEPT:
            case TRADE_TRANSACT_REVOKE:
                moveOn(TRADE_STATE_OFFER);
                if (!isDone) return EnableControls();  // asking again at once would never end
                break;
            case TRADE_TRANSACT_ADD_ITEM:
                Send(TRADE_CHILD_PLAYER_CART, isDone ? GM_TRADE_CART_MSG_CONFIRM : GM_TRADE_CART_MSG_REMOVE,
                     m_addedItem);
                break;
            case TRADE_TRANSACT_REMOVE_ITEM:
                break;
        }
        if (m_isLeaving) return FrameClose(m_frameId);
        RunRevokeQueue();
        EnableControls();
    }

    // ---- What the partner and the server do ----

    void OnOfferCount(const u32& count) {
        m_partnerOfferCount = count;
        ShowPartner();
    }
    void OnPartnerAccepted() { CommCliPostCodedText(COMM_SYSTEM, AboutPartner(TEXT_PARTNER_ACCEPTED)); }
    void OnPartnerSubmitted() { OnPartnerOffer(true); }
    void OnPartnerRevoked() { OnPartnerOffer(false); }
    void OnPartnerOffer(bool isSubmitted) {
        m_hasPartnerSubmitted = isSubmitted;
        m_hasPartnerWithdrawn |= !isSubmitted;
        m_isUnseen = isSubmitted && m_hasPartnerWithdrawn && !IsLookedAt(FrameGetMouseFocus());
        if (!isSubmitted && m_tradeState == TRADE_STATE_ACCEPTED) m_tradeState = TRADE_STATE_SUBMITTED;
        UiDestroyChild(m_frameId, TRADE_CHILD_WARNING);  // it asked about another offer
        ShowPartner();
        EnableControls();
    }

    void Lock() {
        if (m_tradeState == TRADE_STATE_NONE) return;
        m_tradeState = TRADE_STATE_LOCKED;
        Send(TRADE_CHILD_PLAYER_CART, GM_TRADE_CART_MSG_SET_LOCKED, true);
        Send(TRADE_CHILD_PLAYER_GOLD, GM_GOLD_EDIT_MSG_FOLLOW, false);
        EnableControls();
    }

    void EndCancelled() {
        constexpr u32 FILE_SOUND_CANCELLED = 134907;
        CommCliPostCodedText(COMM_SYSTEM, TextEncodeId(TEXT_CANCELLED));
        End(m_tradeState != TRADE_STATE_NONE, FILE_SOUND_CANCELLED);
    }
    void EndComplete() {
        constexpr u32 FILE_SOUND_COMPLETE = 134909;
        const auto tell = [this](u32 text, const char16_t* list) {
            if (!list) return;
            CommCliPostCodedText(COMM_SYSTEM,
                                 TextEncodeIdArgs(text, {{TEXT_CODED1, m_partnerName.c_str()}, {TEXT_CODED2, list}}));
        };
        tell(TEXT_RECEIVED, ListOffer(TradeCliGetPartnerOffer()));
        tell(TEXT_GIVEN, ListOffer(TradeCliGetPlayerOffer()));
        End(true, FILE_SOUND_COMPLETE);
    }
    void End(bool wasTrading, u32 sound) {
        const FrameId frameId = m_frameId;
        if (wasTrading) FrameNotify(frameId, TRADE_WINDOW_NOTIFY_TRADED);
        FrameDestroy(frameId);
        UiPlaySound(sound);
    }

    // ---- What the game view asks ----

    void ShowOffer() {
        if (Child(TRADE_CHILD_VIEW)) CtlBtnClick(Child(TRADE_CHILD_VIEW));
    }
    u32 IsTrading() const { return m_tradeState != TRADE_STATE_NONE; }
    u32 GetPartner() const { return m_partnerId; }

    u32 m_partnerId = 0;
    std::u16string m_partnerName;  // coded; it outlasts his leaving
    u32 m_partnerOfferCount = 0;
    bool m_hasPartnerSubmitted = false;
    bool m_hasPartnerWithdrawn = false;  // at any time
    bool m_isUnseen = false;             // what he offers now, below the warning that it has changed
    u32 m_clickedMs = 0;                 // when the player last wanted to accept
    std::deque<u32> m_revokeQueue;       // items to take out as soon as the offer can be changed; 0: only take it back
    ETradeState m_tradeState = TRADE_STATE_NONE;
    u32 m_modifyText = TEXT_NONE;
    ETradeTransaction m_tradeTransaction = TRADE_TRANSACT_NONE;
    u32 m_addedItem = 0;       // by TRADE_TRANSACT_ADD_ITEM
    bool m_isLeaving = false;  // as soon as the server has answered

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<TRADE_WINDOW_MSG_SHOW, &CGmTrade::ShowOffer>(),
        UiOn<TRADE_WINDOW_MSG_IS_TRADING, &CGmTrade::IsTrading>(),
        UiOn<TRADE_WINDOW_MSG_GET_PARTNER, &CGmTrade::GetPartner>(),
        UiOn<FRAME_MSG_MOUSE_FOCUS, &CGmTrade::OnMouseFocus>(),
        UiOn<UI_MSG_TRADE_TRANSACT_DONE, &CGmTrade::OnDone>(),
        UiOn<UI_MSG_TRADE_TRANSACT_FAILED, &CGmTrade::OnFailed>(),
        UiOn<UI_MSG_TRADE_PARTNER_SUBMITTED, &CGmTrade::OnPartnerSubmitted>(),
        UiOn<UI_MSG_TRADE_PARTNER_REVOKED, &CGmTrade::OnPartnerRevoked>(),
        UiOn<UI_MSG_TRADE_PARTNER_OFFER_COUNT, &CGmTrade::OnOfferCount>(),
        UiOn<UI_MSG_TRADE_PARTNER_ACCEPTED, &CGmTrade::OnPartnerAccepted>(),
        UiOn<UI_MSG_TRADE_LOCKED, &CGmTrade::Lock>(),
        UiOn<UI_MSG_TRADE_CLOSED, &CGmTrade::EndCancelled>(),
        UiOn<UI_MSG_TRADE_COMPLETE, &CGmTrade::EndComplete>(),
    };
};

}  // namespace

u32 GmTradeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmTrade>(hdr, msg, out);
}
