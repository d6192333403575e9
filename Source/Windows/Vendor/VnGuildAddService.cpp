/*
 * Lists the services a guild can buy, with a detail of the selected one and a button to buy it.
 * The offer brings two bit masks, one of the services to list and one of those already owned. List
 * rows and detail are the same class and are filled by the same Service record. Selecting a row
 * updates the button and sends the record to the detail; a finished purchase sets the owned bit,
 * then shows the row and the detail again. The icons are shared, so CServiceEntry::Register has to
 * run before entries are shown.
 */
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Chat/CommCli.h"
#include "Text/ConstGuild.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItem.h"
#include "Windows/Vendor/VnPage.h"

// Services that a guild buys once and then has for all its members.

namespace {

// Name and description are text ids; the icon is an index into the shared image list.
struct ServiceTexts {
    u32 name, description;
    u32 icon;
};
// Name and description ids alternate, so each service takes two. Service 3 gives 986 + 2 * 2 =
// 990, 991 and icon 2. Service 13 is in the later block with index 1 and gives 79114, 79115 and
// icon 11. Zero and numbers out of range get the unknown text and the image index of a default
// CtlImageListImage.
ServiceTexts GetTexts(u32 service) {
    // LATER_ICONS covers services 12 to 14; raising GUILD_SERVICES above 15 needs more entries
    // here, or the index runs past the end.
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
constexpr u32 SERVICE_MSG_SHOW = UI_ROW_MSG_EX;  // Service

class CServiceEntry : public CUiRow {
public:
    // Cuts the 256 by 256 image into tiles of 64, of which 14 are used, matching the icon indices
    // 0 to 13 from GetTexts. The assertion demands an Unregister between two calls.
    static void Register() {
        constexpr u32 FILE_ICONS = 409302, ICONS = 14;
        ASSERT(!s_iconImageList);
        s_iconImageList = UiCutImages(FILE_ICONS, {256, 256}, {64, 64}, ICONS);
    }
    // The exchange empties the handle, so that Register can run again.
    static void Unregister() { HandleClose(std::exchange(s_iconImageList, {})); }

private:
    enum EChild : i32 { CHILD_ICON, CHILD_OWNED, CHILD_NAME, CHILD_DESCRIPTION, CHILD_PRICE };

    bool IsDetail() const { return FrameTestStyles(m_frameId, VN_ITEM_STYLE_DETAIL); }

    void OnFrameCreate(FrameParam service) override {
        constexpr u32 TEXT_OWNED = 981;
        FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc);
        AddText(
            CHILD_OWNED, TEXT_OWNED,
            {.textStyle = TEXT_STYLE_CONTROL_DISABLED, .styles = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER});
        const FrameId nameId =
            AddText(CHILD_NAME, TEXT_EMPTY, {.color = UI_COLOR_TEXT, .styles = CTLTEXT_STYLE_VCENTER});
        const FrameId priceId =
            FrameCreate(m_frameId, GM_GOLD_STYLE_PRICE | FRAME_STYLE_PARENT_LAYOUT, CHILD_PRICE, GmGoldProc);
        FrameSetMouseFlags(priceId, 0, FRAME_ALL_FLAGS);
        if (IsDetail()) {
            FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_1);
            AddView(CHILD_DESCRIPTION, CtlTextMlProc);
        }
        // Rows get their Service on creation; the detail is created without one and stays blank
        // until SERVICE_MSG_SHOW.
        if (service) ShowService(*service.As<const Service>());
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!IsDetail()) CUiRow::OnFrameDraw(draw);
    }
    void ShowService(const Service& shown) {
        const ServiceTexts texts = GetTexts(shown.service);
        CtlImageListSetImage(Child(CHILD_ICON), s_iconImageList, texts.icon);
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(texts.name));
        if (IsDetail())
            CtlTextMlSetCodedText(CtlViewGetPage(Child(CHILD_DESCRIPTION)), TextEncodeId(texts.description));
        Send(CHILD_PRICE, GM_GOLD_MSG_SET_AMOUNT, ConstGuildGetServicePrice(shown.service));
        FrameShow(Child(CHILD_PRICE), !shown.isOwned);
        FrameShow(Child(CHILD_OWNED), shown.isOwned);
        // The name gets the width that the price or the owned text leaves, so a switch between the
        // two needs a new layout.
        FrameInvalidateLayout(m_frameId);
    }
    void OnSelect() override { CtlTextSetColor(Child(CHILD_NAME), IsSelected() ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT); }

    void Arrange(CUiRoom& room) override {
        constexpr f32 ICON = 24, DETAIL_ICON = 64, PRICE_HEIGHT = 20;
        room.Inset(VN_GAP, UI_EDGES_H);
        if (!IsDetail()) {
            room.Left(CHILD_ICON, {ICON, ICON});
            room.Inset(VN_GAP, FRAME_MARGIN_LEFT);
            for (const i32 state : {CHILD_OWNED, CHILD_PRICE})  // one of them is shown
                room.Right(state, {.height = PRICE_HEIGHT});
            room.Rest(CHILD_NAME);
            return;
        }
        room.TopLeft(CHILD_ICON, {DETAIL_ICON, DETAIL_ICON});
        room.Inset(VN_GAP, FRAME_MARGIN_LEFT);
        // The heading is laid out in a copy, so that the state at its right and the name share one
        // line. The original room then skips that line with a single gap, and the description gets
        // its full width.
        CUiRoom line = room;
        const f32 height = FrameMeasure(Child(CHILD_NAME), {line.GetRect().Width(), 0}).height;
        for (const i32 state : {CHILD_OWNED, CHILD_PRICE})
            line.TopRight(state, {.height = height});
        line.Top(CHILD_NAME, {.height = height});
        room.Gap(height + VN_GAP);
        room.Rest(CHILD_DESCRIPTION);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // A row holds the icon or two lines of text, whichever is higher: a text height of 10
        // gives 24 + 4 = 28, one of 15 gives 30 + 4 = 34.
        constexpr f32 ICON = 24, EDGES = 4, DETAIL_HEIGHT = 150;
        *measure.size = {
            measure.maxSize.width,
            IsDetail() ? DETAIL_HEIGHT : std::max(ICON, 2 * FrameGetTextHeight(Child(CHILD_NAME))) + EDGES};
    }

    static inline HFrameImageList s_iconImageList;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SERVICE_MSG_SHOW, &CServiceEntry::ShowService>()};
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
        // Must be set before the rows are made, since IsOwned reads it.
        m_owned = offer.two.values[1];
        AddText(CHILD_TITLE, TEXT_TITLE);
        CreateButtons(TEXT_BUY);
        FrameSetTipPlacement(Child(CHILD_BUY), FRAME_TIP_TOP, FRAME_TIP_BOTTOM, {});
        const FrameId listId = AddList(CHILD_LIST);
        FrameSubclass(FrameCreate(m_frameId, VN_ITEM_STYLE_DETAIL | FRAME_STYLE_PARENT_LAYOUT, CHILD_DETAIL,
                                  UiCtlProc<CServiceEntry>),
                      UiCtlPanelProc);
        // Service 0 is left out because 0 stands for no selection in ShowSelection and
        // UpdateButton.
        for (u32 service = 1; service < GUILD_SERVICES; ++service) {
            const Service entry{service, IsOwned(service)};
            // The shift binds tighter than the mask: a value of binary 1010 lists services 1 and
            // 3. The service number also becomes the item's code, by which OnDone finds the row.
            if (offer.two.values[0] >> service & 1)
                CtlFrameListAddItem(listId, 0, service, UiCtlProc<CServiceEntry>, &entry);
        }
        ShowSelection();
    }

    bool IsOwned(u32 service) const { return m_owned >> service & 1; }
    u32 GetSelection() const { return VnListGetSelection(Child(CHILD_LIST)); }

    void ShowSelection() const {
        UpdateButton();
        const Service selected{GetSelection(), IsOwned(GetSelection())};
        // Without a selection the detail keeps its old content, but Arrange hides it.
        if (selected.service) Send(CHILD_DETAIL, SERVICE_MSG_SHOW, &selected);
        FrameInvalidateLayout(m_frameId);
    }
    void UpdateButton() const {
        constexpr u32 TEXT_LACKING = 983, TEXT_IS_OWNED = 984;
        // While a purchase is under way the service counts as 0, which disables the button and
        // leaves it without a tip, whatever is selected.
        const u32 service = m_isIssued ? 0 : GetSelection();
        const u32 gold = ItemCliGetGold(), price = ConstGuildGetServicePrice(service);
        const FrameId buttonId = Child(CHILD_BUY);
        EnableAccept(service && !IsOwned(service) && gold >= price);
        // The old tip goes first, since some of the paths below set no new one.
        FrameClearTip(buttonId);
        if (!service) return;
        // Being owned is named before a lack of gold. With 700 gold and a price of 1000, the tip
        // gives the missing 300.
        const char16_t* const name = TextEncodeId(GetTexts(service).name);
        if (IsOwned(service))
            UiTipSetText(buttonId, VnTextWithText(TEXT_IS_OWNED, name));
        else if (gold < price)
            UiTipSetText(buttonId, TextEncodeIdArgs(TEXT_LACKING, {{TEXT_CODED1, name},
                                                                   {TEXT_CODED2, ItemCliFormatGold(price - gold, 1)}}));
    }

    void OnAccept() override {
        // Remembered because the player may select another row before the answer comes, and OnDone
        // must mark the one that was bought.
        m_pendingService = GetSelection();
        // If the request can't be issued, m_isIssued is false and UpdateButton enables the button
        // again.
        m_isIssued = CharCliGuildAddService(m_pendingService, ConstGuildGetServicePrice(m_pendingService), {});
        UpdateButton();
    }
    void OnFailed(u32) override { UpdateButton(); }
    void OnDone() override {
        constexpr u32 TEXT_BOUGHT = 1834;
        // The bit has to be set before ShowSelection, which reads it for the detail and the
        // button.
        m_owned |= 1u << m_pendingService;
        const Service bought{m_pendingService, true};
        FrameSendMsg(CtlFrameListGetItemFrameId(Child(CHILD_LIST), m_pendingService), SERVICE_MSG_SHOW, &bought);
        CommCliPostCodedText(COMM_SYSTEM, VnTextWithText(TEXT_BOUGHT, TextEncodeId(GetTexts(m_pendingService).name)));
        ShowSelection();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return CVnPage::OnFrameNotify(notify);
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) ShowSelection();
        // Activating a row counts as pressing the buy button.
        if (UiRowIsActivated(notify)) PressAccept();
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TITLE);
        room.Gap(VN_GAP);
        PlaceButtons(room);
        const f32 height = FrameMeasure(Child(CHILD_DETAIL), {room.GetRect().Width(), 0}).height;
        // The detail may take at most half of what title and buttons leave, so one of height 150
        // needs 300. Otherwise it is hidden and the list gets the room.
        const bool hasDetail = GetSelection() && height <= room.GetRect().Height() / 2;
        FrameShow(Child(CHILD_DETAIL), hasDetail);
        if (hasDetail) {
            room.Bottom(CHILD_DETAIL);
            room.Inset(VN_GAP, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_LIST);
    }

    u32 m_owned = 0;  // a bit for each service
    u32 m_pendingService = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CAddServicePage::UpdateButton>(),
                                             UiOnAll(CVnPage::HANDLERS)};
};

}  // namespace

u32 VnGuildAddServiceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAddServicePage>(hdr, msg, out);
}
