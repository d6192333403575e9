#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Chat/CommCli.h"
#include "Text/ConstGuild.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItem.h"
#include "Windows/Vendor/VnPage.h"

// Services that a guild buys once and then has for all its members.

namespace {

struct ServiceTexts {
    u32 name, description;
    u32 icon;
};
ServiceTexts GetTexts(u32 service) {
    constexpr u32 FIRST_TEXT = 986, LATER = 12, FIRST_LATER_TEXT = 79112, LATER_ICONS[] = {13, 11, 12};
    if (!service || service >= GUILD_SERVICES) return {TEXT_UNKNOWN, TEXT_UNKNOWN, CtlImageListImage{}.imageIndex};
    if (service < LATER) return {FIRST_TEXT + 2 * (service - 1), FIRST_TEXT + 2 * (service - 1) + 1, service - 1};
    const u32 index = service - LATER;
    return {FIRST_LATER_TEXT + 2 * index, FIRST_LATER_TEXT + 2 * index + 1, LATER_ICONS[index]};
}

// ---- A row of the list, or with VN_ITEM_STYLE_DETAIL the detail ----

struct Service {
    u32 service;
    bool isOwned;
};
constexpr u32 SERVICE_MSG_SHOW = CTL_FRAME_LIST_ITEM_MSG_SELECTED + 1;  // Service

class CServiceEntry : public CVnRow {
public:
    static void Register() {
        constexpr u32 FILE_ICONS = 409302, ICONS = 14;
        ASSERT(!s_iconImageList);
        s_iconImageList = UiCutImages(FILE_ICONS, {256, 256}, {64, 64}, ICONS);
    }
    static void Unregister() { HandleClose(std::exchange(s_iconImageList, {})); }

private:
    enum EChild : i32 { CHILD_ICON, CHILD_OWNED, CHILD_NAME, CHILD_DESCRIPTION, CHILD_PRICE, CHILD_SELECTION };

    bool IsDetail() const { return FrameTestStyles(m_frameId, VN_ITEM_STYLE_DETAIL); }

    void OnFrameCreate(FrameParam service) override {
        constexpr u32 TEXT_OWNED = 981;
        FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc);
        FrameSetTextStyle(CreateText(CHILD_OWNED, TEXT_OWNED,
                                     CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER | FRAME_STYLE_PARENT_LAYOUT),
                          TEXT_STYLE_CONTROL_DISABLED);
        const FrameId nameId = CreateText(CHILD_NAME, TEXT_EMPTY, CTLTEXT_STYLE_VCENTER, nullptr, UI_COLOR_TEXT);
        const FrameId priceId =
            FrameCreate(m_frameId, GM_GOLD_STYLE_PRICE | FRAME_STYLE_PARENT_LAYOUT, CHILD_PRICE, GmGoldProc);
        FrameSetMouseFlags(priceId, 0, FRAME_ALL_FLAGS);
        if (IsDetail()) {
            FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_1);
            CtlViewSetPage(FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_DESCRIPTION, UiCtlViewProc), 0,
                           CtlTextMlProc);
        } else {
            CreateHighlight(CHILD_SELECTION);
        }
        if (service) Show(*service.As<const Service>());
    }
    bool OnMsg(u32 msgId, FrameParam msg, void* out) override {
        if (msgId != SERVICE_MSG_SHOW) return CVnRow::OnMsg(msgId, msg, out);
        Show(*msg.As<const Service>());
        return true;
    }
    void Show(const Service& shown) {
        const ServiceTexts texts = GetTexts(shown.service);
        CtlImageListSetImage(Child(CHILD_ICON), s_iconImageList, texts.icon);
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(texts.name));
        if (IsDetail())
            CtlTextMlSetCodedText(CtlViewGetPage(Child(CHILD_DESCRIPTION)), TextEncodeId(texts.description));
        FrameSendMsg(Child(CHILD_PRICE), GM_GOLD_MSG_SET_AMOUNT, ConstGuildGetServicePrice(shown.service));
        FrameShow(Child(CHILD_PRICE), !shown.isOwned);
        FrameShow(Child(CHILD_OWNED), shown.isOwned);
        FrameInvalidateLayout(m_frameId);
    }
    void OnSelect(bool isSelected) override {
        CtlTextSetColor(Child(CHILD_NAME), isSelected ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 ICON = 24, DETAIL_ICON = 64;
        const f32 icon = IsDetail() ? DETAIL_ICON : ICON;
        Rect4f margins{VN_GAP, 0, layout.size.width - VN_GAP, layout.size.height};
        FrameSetRect(Child(CHILD_ICON),
                     {margins.left, IsDetail() ? margins.top - icon : std::floor((margins.top - icon) / 2)},
                     {icon, icon});
        FrameMarginsInset(icon + VN_GAP, FRAME_MARGIN_LEFT, &margins);
        Rect4f line = margins;
        if (IsDetail()) line.bottom = line.top - FrameMeasure(Child(CHILD_NAME), {line.Width(), 0}).height;
        FrameMarginsLayout(FrameIsShown(Child(CHILD_OWNED)) ? Child(CHILD_OWNED) : Child(CHILD_PRICE),
                           FRAME_MARGIN_RIGHT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H, &line);
        FrameMarginsLayout(Child(CHILD_NAME), VN_PLACE_REST, &line);
        if (!IsDetail()) return;
        margins.top = line.bottom - VN_GAP;
        FrameMarginsLayout(Child(CHILD_DESCRIPTION), VN_PLACE_REST, &margins);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 ICON = 24, EDGES = 4, DETAIL_HEIGHT = 150;
        *measure.size = {
            measure.maxSize.width,
            IsDetail() ? DETAIL_HEIGHT : std::max(ICON, 2 * FrameGetTextHeight(Child(CHILD_NAME))) + EDGES};
    }

    static inline HFrameImageList s_iconImageList;
};

// ---- The page ----

class CAddServicePage : public CVnPage {
    enum EChild : i32 { CHILD_TITLE, CHILD_BUY, CHILD_EXIT, CHILD_LIST, CHILD_DETAIL, CHILD_NOTICE };

public:
    CAddServicePage()
        : CVnPage({CHAR_TRANSACTION_GUILD_ADD_SERVICE, CHILD_BUY, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_NONE}) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_BUY = 982, TEXT_TITLE = 985;
        m_owned = offer.two.values[1];
        CreateText(CHILD_TITLE, TEXT_TITLE, FRAME_STYLE_PARENT_LAYOUT);
        CreateButtons(TEXT_BUY);
        FrameSetTipPlacement(Child(CHILD_BUY), FRAME_TIP_TOP, FRAME_TIP_BOTTOM, {});
        const FrameId listId = CreateList(CHILD_LIST);
        FrameSubclass(FrameCreate(m_frameId, VN_ITEM_STYLE_DETAIL | FRAME_STYLE_PARENT_LAYOUT, CHILD_DETAIL,
                                  UiCtlProc<CServiceEntry>),
                      UiCtlPanelProc);
        for (u32 service = 1; service < GUILD_SERVICES; ++service) {
            const Service entry{service, IsOwned(service)};
            if (offer.two.values[0] >> service & 1)
                CtlFrameListAddItem(listId, 0, service, UiCtlProc<CServiceEntry>, &entry);
        }
        Subscribe({UI_MSG_ITEM_GOLD_CHANGED});
        ShowSelection();
    }

    bool IsOwned(u32 service) const { return m_owned >> service & 1; }
    u32 GetSelection() const { return VnListGetSelection(Child(CHILD_LIST)); }

    void ShowSelection() const {
        UpdateButton();
        const Service selected{GetSelection(), IsOwned(GetSelection())};
        if (selected.service) FrameSendMsg(Child(CHILD_DETAIL), SERVICE_MSG_SHOW, &selected);
        FrameInvalidateLayout(m_frameId);
    }
    void UpdateButton() const {
        constexpr u32 TEXT_LACKING = 983, TEXT_IS_OWNED = 984;
        const u32 service = m_isIssued ? 0 : GetSelection();
        const u32 gold = ItemCliGetGold(), price = ConstGuildGetServicePrice(service);
        const FrameId buttonId = Child(CHILD_BUY);
        EnableAccept(service && !IsOwned(service) && gold >= price);
        FrameClearTip(buttonId);
        if (!service) return;
        const char16_t* const name = TextEncodeId(GetTexts(service).name);
        if (IsOwned(service))
            UiTipSetText(buttonId, VnTextWithText(TEXT_IS_OWNED, name));
        else if (gold < price)
            UiTipSetText(buttonId, TextEncodeIdArgs(TEXT_LACKING, {{TEXT_CODED1, name},
                                                                   {TEXT_CODED2, ItemCliFormatGold(price - gold, 1)}}));
    }

    void OnAccept() override {
        m_pendingService = GetSelection();
        m_isIssued = CharCliGuildAddService(m_pendingService, ConstGuildGetServicePrice(m_pendingService), {});
        UpdateButton();
    }
    void OnFailed(u32) override { UpdateButton(); }
    void OnDone() override {
        constexpr u32 TEXT_BOUGHT = 1834;
        m_owned |= 1u << m_pendingService;
        const Service bought{m_pendingService, true};
        FrameSendMsg(CtlFrameListGetItemFrameId(Child(CHILD_LIST), m_pendingService), SERVICE_MSG_SHOW, &bought);
        CommCliPostCodedText(COMM_SYSTEM, VnTextWithText(TEXT_BOUGHT, TextEncodeId(GetTexts(m_pendingService).name)));
        ShowSelection();
    }
    void OnPageMsg(u32 msgId, FrameParam) override {
        if (msgId == UI_MSG_ITEM_GOLD_CHANGED) UpdateButton();
    }
    void OnPageChild(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return;
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) ShowSelection();
        if (VnListIsDoubleClick(notify)) PressAccept();
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 BUTTON_WIDTH = 120;
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        FrameMarginsLayout(Child(CHILD_TITLE), VN_PLACE_TOP, &margins);
        FrameMarginsInset(VN_GAP, FRAME_MARGIN_TOP, &margins);
        PlaceButtons(BUTTON_WIDTH, &margins);
        const FrameId detailId = Child(CHILD_DETAIL);
        const f32 height = FrameMeasure(detailId, {margins.Width(), 0}).height;
        const bool hasDetail = GetSelection() && height <= margins.Height() / 2;
        FrameShow(detailId, hasDetail);
        if (hasDetail) {
            FrameMarginsLayout(detailId, VN_PLACE_BOTTOM, &margins);
            FrameMarginsInset(VN_GAP, FRAME_MARGIN_BOTTOM, &margins);
        }
        FrameMarginsLayout(Child(CHILD_LIST), VN_PLACE_REST, &margins);
    }

    u32 m_owned = 0;  // a bit for each service
    u32 m_pendingService = 0;
};

}  // namespace

u32 VnGuildAddServiceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAddServicePage>(hdr, msg, out);
}
