/*
 * Shows one store entry at a time with its description, its price or the reason it is refused, and
 * for entries of the skills kind a preview and a list of skills. STORE_DETAILS_MSG_SHOW runs Fill,
 * which sets m_entry and hands the entry's data to the child frames; cart messages run Fill again
 * so that button and price follow the cart. Until the first Fill m_entry is null, and layout,
 * clicks and cart messages have no effect. A click on the button sends the parent the start of the
 * picture's flight and then adds the entry to the cart.
 */
#include <algorithm>

#include "Frame/Controls/CtlTextMl.h"
#include "Net/NetLogin.h"
#include "Pregame/Store/StoreFile.h"
#include "Pregame/Store/StoreInternal.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"

// All about one entry, and the button that puts it into the cart.

namespace IUi::Store {
namespace {

constexpr u32 TEXT_CANT_ADD = 54242;

const char16_t* EncodeRefusal(u32 entryId, EShopRefusal refusal) {
    constexpr u32 TEXT_NEEDS_CAMPAIGN = 78980, TEXT_NEEDS_FIRST = 57695, TEXT_NEEDS = 78935;
    constexpr u32 TEXT_LATER_CAMPAIGNS[] = {32950, 51655, 71951}, TEXT_FIRST_CAMPAIGN = 82763;
    switch (refusal) {
        case SHOP_REFUSAL_NEEDS_CAMPAIGN:
            return TextEncodeId(TEXT_NEEDS_CAMPAIGN);
        case SHOP_REFUSAL_NEEDS_FIRST:
            return TextEncodeId(TEXT_NEEDS_FIRST);
        case SHOP_REFUSAL_NEEDS_ITS_CAMPAIGN: {
            // Unsigned arithmetic sorts out the first campaigns: STORE_SKILLS + 1 wraps to
            // 0xFFFFFFFF, fails the bounds test and gets TEXT_FIRST_CAMPAIGN, while STORE_SKILLS +
            // 3 gives 1 and picks 51655.
            const u32 later = entryId - (STORE_SKILLS + 2);
            const u32 name =
                later < std::size(TEXT_LATER_CAMPAIGNS) ? TEXT_LATER_CAMPAIGNS[later] : TEXT_FIRST_CAMPAIGN;
            return TextEncodeIdArgs(TEXT_NEEDS, {{TEXT_CODED1, TextEncodeId(name)}});
        }
        default:
            return TextEncodeId(TEXT_CANT_ADD);
    }
}

// The web page behind a link of the description, or 0.
u32 GetLinkUrl(u32 entryId, u32 link) {
    constexpr u32 URL_TERMS = 48, URL_TERMS_EUROPE = 49, URL_COSTUMES = 50, URL_MERCENARIES = 51;
    // One row per service, one column per link from 2 on: for STORE_MAKEOVER + 1, link 2 gives 42
    // and link 3 gives 46. The 0 in the fourth row means that this service has no link 3.
    constexpr u32 URLS_OF_SERVICES[][2] = {{41, 46}, {42, 46}, {43, 45}, {40, 0}, {44, 47}};  // from STORE_MAKEOVER on
    if (link == 1) return NetGameClientGetTerritory() == TERRITORY_EUROPE ? URL_TERMS_EUROPE : URL_TERMS;
    if (link != 2 && link != 3) return 0;
    if (StoreIsAmong(entryId, STORE_MAKEOVER, std::size(URLS_OF_SERVICES)))
        return URLS_OF_SERVICES[entryId - STORE_MAKEOVER][link - 2];
    if (link == 3 || entryId < STORE_COSTUMES) return 0;
    return StoreIsCostume(entryId) ? URL_COSTUMES : URL_MERCENARIES;
}

class CStoreDetails : public CUiCtl {
    // The order matters to ArrangeOffer, which walks from CHILD_REFUSAL or CHILD_PRICE up to
    // CHILD_BADGE_SALE; a child put in between would be stacked above the button, too.
    enum EChild : i32 {
        CHILD_ADD,
        CHILD_PREVIEW,
        CHILD_REFUSAL,
        CHILD_PRICE,
        CHILD_BADGE_NEW,
        CHILD_BADGE_SALE,
        CHILD_DESCRIPTION,
        CHILD_SKILLS_BUTTON,
        CHILD_SKILLS,
    };
    static constexpr Size2f PREVIEW_SIZE{128, 128};

    void OnFrameCreate(FrameParam) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;
    void Arrange(CUiRoom& room) override;
    f32 ArrangeOffer(CUiRoom& room, u32 side, i32 firstChild) const;
    void ArrangeSkillOffer(CUiRoom& room) const;

    void Fill(u32 entryId);
    void Refill() {
        if (m_entry) Fill(m_entry->id);
    }
    // Follows the cart when it swaps the entry on show for another; replacements of other entries
    // leave the pane alone.
    void Replace(const StoreMsgReplaced& replaced) {
        if (m_entry && replaced.oldEntryId == m_entry->id) Fill(replaced.newEntryId);
    }
    void ChangeRegion() {
        if (const StoreEntry* const variant = m_entry ? StoreFindVariant(*m_entry) : nullptr) Fill(variant->id);
    }
    void ShowDescription() const;
    void UpdateAddButton() const;
    void AddToCart() const;
    void ShowSkills(bool isShown) const;

    const StoreEntry* m_entry = nullptr;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_DETAILS_MSG_SHOW, &CStoreDetails::Fill>(),
                                             UiOn<STORE_MSG_ADD_TO_CART, &CStoreDetails::Refill>(),
                                             UiOn<STORE_MSG_REMOVE_FROM_CART, &CStoreDetails::Refill>(),
                                             UiOn<STORE_MSG_CART_QUANTITY, &CStoreDetails::Refill>(),
                                             UiOn<STORE_MSG_CART_ENTRY_REPLACED, &CStoreDetails::Replace>(),
                                             UiOn<STORE_MSG_CART_REGION_UPDATED, &CStoreDetails::ChangeRegion>()};
};

void CStoreDetails::OnFrameCreate(FrameParam) {
    constexpr u32 TEXT_ADD = 32948, TEXT_SHOW_SKILLS = 54218;
    constexpr GrColor COLOR_REFUSAL = 0xFFFC423B;
    AddButton(CHILD_ADD, TEXT_ADD, FRAME_STYLE_DISABLED | CTL_BTN_STYLE_ASPECT_6);
    AddImage(m_frameId, CHILD_PREVIEW, 0, {});
    AddText(CHILD_REFUSAL, TEXT_CANT_ADD, {TEXT_STYLE_HEADER_1, COLOR_REFUSAL, 0, FRAME_STYLE_HIDDEN});
    const StorePriceInfo price{.currency = StoreGetCart().GetCurrency()};
    FrameSetTextStyle(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PRICE, StorePriceProc, &price),
                      TEXT_STYLE_HEADER_1);
    for (const i32 badge : {CHILD_BADGE_NEW, CHILD_BADGE_SALE})
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | FRAME_STYLE_HIDDEN, badge, StoreBadgeProc,
                    badge == CHILD_BADGE_SALE);
    AddMarkup(m_frameId, CHILD_DESCRIPTION, TEXT_EMPTY);
    FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | FRAME_STYLE_HIDDEN | CTL_BTN_STYLE_TOGGLE, CHILD_SKILLS_BUTTON,
                UiCtlBtnProc, TextEncodeId(TEXT_SHOW_SKILLS));
    // Not part of the layout, since it lies over the other children: Arrange gives it its
    // rectangle by hand. The dialog subclass adds the way to close it, which arrives in
    // OnFrameNotify as FRAME_NOTIFY_CLOSE.
    const FrameId skillsId = FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_SKILLS, StoreSkillListProc);
    FrameSubclass(skillsId, UiCtlDlgProc, UI_DLG_CLOSE);
    FrameSetLayer(skillsId, 1);
}

// Runs for a new entry and again for the same one after cart changes, which therefore also close
// an open skill list. m_entry has to be set first, because UpdateAddButton and ShowDescription
// read it.
void CStoreDetails::Fill(u32 entryId) {
    m_entry = &ConstStoreGetEntry(entryId);
    UpdateAddButton();
    const StorePriceInfo price = StoreGetCart().GetOfferPrice(entryId);
    Send(CHILD_PRICE, STORE_PRICE_MSG_SET, &price);
    for (const u32 fileId : m_entry->detailsArt)
        StoreFileFetch(fileId);
    StoreFileFetch(m_entry->previewArt);
    ShowDescription();

    const bool hasSkills = m_entry->detailsKind == STORE_DETAILS_SKILLS;
    if (hasSkills) SetImage(Child(CHILD_PREVIEW), m_entry->previewArt, PREVIEW_SIZE);
    FrameShow(Child(CHILD_PREVIEW), hasSkills);
    FrameShow(Child(CHILD_SKILLS_BUTTON), hasSkills);
    ShowSkills(false);
    FrameInvalidateSize(m_frameId);
}

// Entries share their descriptions, so the text gets the name, too.
void CStoreDetails::ShowDescription() const {
    const auto& [picture, second, third] = m_entry->detailsArt;
    const TextParam description{TEXT_CODED1, TextEncodeId(m_entry->descText)},
        name{TEXT_CODED2, TextEncodeId(m_entry->nameText)};
    const u32 format = m_entry->detailsText;
    const FrameId id = Child(CHILD_DESCRIPTION);
    FrameShow(id, m_entry->detailsKind != STORE_DETAILS_NO_TEXT);
    // The kind decides what the numbers of the format mean: the third picture is TEXT_NUM6 here
    // but TEXT_NUM3 in the other branch, so detailsText must fit detailsKind.
    if (m_entry->detailsKind == STORE_DETAILS_SKILLS) {
        StoreSkillCounts counts;
        // Fills the list and answers the counts that the text below needs, so it has to come
        // first. With 60 core and 90 campaign skills the text gets 150, 60 and 90.
        Send(CHILD_SKILLS, STORE_SKILL_LIST_MSG_SHOW, m_entry->id, &counts);
        CtlTextMlSetCodedText(id, TextEncodeIdArgs(format, {{TEXT_NUM1, picture},
                                                            {TEXT_NUM2, second},
                                                            {TEXT_NUM3, counts.core + counts.campaign},
                                                            {TEXT_NUM4, counts.core},
                                                            {TEXT_NUM5, counts.campaign},
                                                            {TEXT_NUM6, third},
                                                            description,
                                                            name}));
    } else if (m_entry->detailsKind != STORE_DETAILS_NO_TEXT) {
        CtlTextMlSetCodedText(
            id, TextEncodeIdArgs(format,
                                 {{TEXT_NUM1, picture}, {TEXT_NUM2, second}, {TEXT_NUM3, third}, description, name}));
    }
}

// Three outcomes: an entry that can be added shows its price and an enabled button; a refused one
// shows the reason instead; a refused one that already has a line in the cart shows neither.
void CStoreDetails::UpdateAddButton() const {
    const CShopCart& cart = StoreGetCart();
    const EShopRefusal refusal = cart.CanAdd(m_entry->id);
    Enable(CHILD_ADD, refusal == SHOP_CAN_ADD);
    FrameShow(Child(CHILD_PRICE), refusal == SHOP_CAN_ADD);
    const bool isTold = refusal != SHOP_CAN_ADD && !cart.HasLine(m_entry->id);
    FrameShow(Child(CHILD_REFUSAL), isTold);
    if (isTold) CtlTextSetCodedText(Child(CHILD_REFUSAL), EncodeRefusal(m_entry->id, refusal));
}

// Keeps list and toggle button in step, so changes of the list's visibility go through here.
void CStoreDetails::ShowSkills(bool isShown) const {
    FrameShow(Child(CHILD_SKILLS), isShown);
    CtlBtnSetChecked(Child(CHILD_SKILLS_BUTTON), isShown);
    FrameInvalidateLayout(m_frameId);
}

void CStoreDetails::OnFrameNotify(const FrameMsgNotify& notify) {
    if (!m_entry) return;
    if (notify.childCode == CHILD_ADD && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
        AddToCart();
        PlayClick();
    } else if (notify.childCode == CHILD_SKILLS_BUTTON && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
        ShowSkills(!FrameIsShown(Child(CHILD_SKILLS)));
        PlayClick();
    } else if (notify.childCode == CHILD_SKILLS && notify.notifyId == FRAME_NOTIFY_CLOSE) {
        ShowSkills(false);
        *notify.data.As<u32>() = true;
    } else if (notify.childCode == CHILD_DESCRIPTION && notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK) {
        if (const u32 urlId = GetLinkUrl(m_entry->id, notify.param.Value())) UiOpenUrl(urlId);
    }
}

void CStoreDetails::AddToCart() const {
    StoreFlight flight{m_entry->detailsArt[0], {}, {}};
    FrameGetGeometry(Child(CHILD_DESCRIPTION), &flight.start, &flight.startSize);
    // Makes the picture a square of the shorter side: 400 by 250 becomes 250 by 250.
    flight.startSize.width = flight.startSize.height = std::min(flight.startSize.width, flight.startSize.height);
    // Comes before Add, since cart messages refill this pane and the start should match what was
    // clicked. flight is a local, so the receiver has to copy it during the call.
    FrameNotify(m_frameId, STORE_DETAILS_NOTIFY_ADD, {}, &flight);
    StoreGetCart().Add(m_entry->id);
}

// ---- Layout ----

void CStoreDetails::Arrange(CUiRoom& room) {
    constexpr f32 BESIDE_DESCRIPTION = 30;
    if (!m_entry) return;
    const f32 h = FrameGetTextHeight(m_frameId) / 2;
    const Size2f size{room.GetRect().Width(), room.GetRect().Height()};
    const u32 kind = m_entry->detailsKind;
    room.Inset(h, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT);
    // The description is placed first at the top; the offer gets what is left. The lower bound of
    // 1 keeps the width positive in a narrow room.
    room.Place(CHILD_DESCRIPTION, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V,
               {.width = std::max(room.GetRect().Width() - BESIDE_DESCRIPTION, 1.0f)});
    room.Inset(h, FRAME_MARGIN_RIGHT | UI_EDGES_V);
    if (kind != STORE_DETAILS_SKILLS) {
        ArrangeOffer(room, kind == STORE_DETAILS_BOX ? FRAME_MARGIN_LEFT : FRAME_MARGIN_RIGHT, CHILD_REFUSAL);
        return;
    }
    ArrangeSkillOffer(room);
    // Placed only when the layout is real, not while measuring. In a pane of 500 by 300 the list
    // starts at 50, 30 and measures 400 by 240.
    if (!room.IsMeasuring())
        FrameSetRect(Child(CHILD_SKILLS), {size.width * 0.1f, size.height * 0.1f},
                     {size.width * 0.8f, size.height * 0.8f});
}

// The button, and above it what is shown of the price and its kin. Answers their width.
f32 CStoreDetails::ArrangeOffer(CUiRoom& room, u32 side, i32 firstChild) const {
    const u32 place = FRAME_MARGIN_BOTTOM | FRAME_MARGIN_STACK_V | side;
    f32 width = room.Place(CHILD_ADD, place).Width();
    for (i32 child = firstChild; child <= CHILD_BADGE_SALE; ++child) {
        if (!IsShown(child)) continue;
        room.Inset(FrameGetTextHeight(m_frameId) / 2, FRAME_MARGIN_BOTTOM);
        width = std::max(width, room.Place(child, place).Width());
    }
    return width;
}

// Three columns: the skills, the refusal, the offer.
void CStoreDetails::ArrangeSkillOffer(CUiRoom& room) const {
    const f32 h = FrameGetTextHeight(m_frameId) / 2;
    constexpr u32 BOTTOM_LEFT = FRAME_MARGIN_BOTTOM | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V;
    // Each column starts from its own copy of the room, so placing in one does not push the others
    // aside.
    CUiRoom left = room, middle = room, right = room;
    const f32 buttonWidth = left.Place(CHILD_SKILLS_BUTTON, BOTTOM_LEFT).Width();
    left.Inset(h, FRAME_MARGIN_BOTTOM);
    left.Place(CHILD_PREVIEW, BOTTOM_LEFT, {PREVIEW_SIZE.width, PREVIEW_SIZE.height});
    // With h of 10, a button 100 wide and the preview of 128, the middle starts 138 from the left.
    middle.Inset(h + std::max(buttonWidth, PREVIEW_SIZE.width), FRAME_MARGIN_LEFT);
    // ArrangeOffer places the right column and yields the width that the middle has to leave free.
    // It starts at the price, since the refusal stands in the middle here.
    middle.Inset(h + ArrangeOffer(right, FRAME_MARGIN_RIGHT, CHILD_PRICE), FRAME_MARGIN_RIGHT);
    middle.BottomMiddle(CHILD_REFUSAL);
    // Reports the columns back, as room itself has seen none of their placements.
    for (const CUiRoom& column : {left, middle, right})
        room.Include(column);
}

}  // namespace

u32 StoreDetailsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreDetails>(hdr, msg, out);
}

}  // namespace IUi::Store
