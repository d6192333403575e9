/*
 * Draws the store's tabs and builds two frames from them: the strip of categories, and the bar
 * with cart, checkout and leave. A tab reports its click to its parent, which turns it into a
 * broadcast for a category, into a notification of the bar, or into a slide of the cart popup. In
 * return the parents send tabs the messages to select, pulse or click. The popup's list drives the
 * bar as well: its report of lines or none sets the pulse, the checkout tab and the slide.
 * CStoreTab::Register loads the images that the tabs share.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Math.h"
#include "Graphics/GrModel.h"
#include "Pregame/Store/StoreInternal.h"

// The top of the store: the tabs of the categories, and the bar with the cart and the ways out.

namespace IUi::Store {
namespace {

// ---- A picture with a caption, to be clicked ----

enum ETabStyle : u32 {
    TAB_CAMPAIGNS = 0x1000,
    TAB_LEAVE = 0x2000,
    TAB_CART = 0x4000,
    TAB_CHECKOUT = 0x8000,
    TAB_UPGRADES = 0x10000,
};
// Row numbers are shared with s_tabImages, so a tab's row found by its style also gives its
// images.
constexpr struct {
    u32 style;
    u32 fileId;
} s_tabArt[] = {
    {TAB_CAMPAIGNS, 200541}, {TAB_UPGRADES, 200547}, {TAB_CART, 200543}, {TAB_LEAVE, 200542}, {TAB_CHECKOUT, 200544}};
HFrameImageList s_tabImages[std::size(s_tabArt)];
// Position of each picture within a tab's art; TAB_IMAGES is their number.
enum ETabImage : u32 { IMAGE_NORMAL, IMAGE_HOVERED, IMAGE_SELECTED, IMAGE_HIGHLIGHT, TAB_IMAGES };

enum ETabMsg : u32 { TAB_MSG_CLICK = FRAME_MSG_EX, TAB_MSG_PULSE, TAB_MSG_SELECT };  // the last two with a value
constexpr u32 TAB_NOTIFY_CLICK = FRAME_NOTIFY_EX;

class CStoreTab : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0;

    void OnFrameCreate(FrameParam textId) override {
        FrameSetTextStyle(AddText(CHILD_TEXT, textId.Value()),
                          IsCategory() ? TEXT_STYLE_HEADER_1 : TEXT_STYLE_BODY_EMPHASIS);
        UpdateLook();
    }
    void OnFrameDestroy() override { ReleaseHighlight(); }
    void OnFrameEnable(bool) override { UpdateLook(); }
    void OnFrameMouseHover(bool) override { UpdateLook(); }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse) && FrameIsEffectivelyEnabled(m_frameId)) Click();
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GrColor COLOR_DISABLED = 0x8F8F8F8F;
        // A tab needs one of the styles in this table: without a match find_if yields the end, and
        // the index below would lie outside s_tabImages.
        const auto art =
            std::ranges::find_if(s_tabArt, [this](const auto& row) { return FrameTestStyles(m_frameId, row.style); });
        const HFrameImageList images = s_tabImages[art - s_tabArt];
        const Rect4f& whole = draw.frameRect;
        // The picture is a square of the shorter side, at the left for categories and at the right
        // otherwise. In a frame 150 wide and 32 high it spans 0 to 32 or 118 to 150.
        const f32 side = std::min(whole.Width(), whole.Height()), left = IsCategory() ? whole.left : whole.right - side;
        const Rect4f rect{left, whole.top - side, left + side, whole.top};
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            // Hovering wins over selection, and selection shows on category tabs alone.
            const u32 image = FrameIsHovered(m_frameId)      ? IMAGE_HOVERED
                              : m_isSelected && IsCategory() ? IMAGE_SELECTED
                                                             : IMAGE_NORMAL;
            const HGrModel model = AddImageModel(rect, images, image, FRAME_BACKGROUND_LAYER);
            if (!FrameIsEnabled(m_frameId)) GrModelSetColor(model, COLOR_DISABLED);
            // This handle was needed just for the color, while that of the highlight is kept,
            // because OnFramePrepare changes its opacity.
            HandleClose(model);
        }
        if (UiIsLayer(draw, FRAME_BORDER_LAYER) && m_isPulsing) {
            // A redraw adds a new model, so the handle of the previous one has to go first.
            ReleaseHighlight();
            m_highlight = AddImageModel(rect, images, IMAGE_HIGHLIGHT, FRAME_BORDER_LAYER);
        }
    }

    void OnFramePrepare(f32 seconds) override {
        constexpr f32 NEAR = 0.1f;
        MathSmoothDamp(m_pulse, seconds);
        // Turns around shortly before the end, as damping slows down towards its target: above 0.9
        // it heads for 0, below 0.1 for 1, and so it swings until SetPulsing stops it.
        if (std::fabs(m_pulse.value - m_pulse.target) < NEAR) m_pulse.target = 1 - m_pulse.target;
        // Holds the product below between 0 and 255, even if the damped value overshoots; 0.5
        // gives 127.
        const f32 opacity = std::clamp(m_pulse.value, 0.0f, 1.0f);
        if (m_highlight) GrModelSetOpacity(m_highlight, static_cast<u32>(opacity * 255));
    }

    void Arrange(CUiRoom& room) override {
        const u32 edge = IsCategory() ? FRAME_MARGIN_LEFT : FRAME_MARGIN_RIGHT;
        room.Inset(room.GetRect().Height(), edge);
        room.Place(CHILD_TEXT, edge | FRAME_MARGIN_CENTER);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // Counterpart of Arrange: the picture is as wide as the frame is high. With a height of 32
        // and a text of 80 by 18 the tab asks for 112 by 18.
        const Size2f text = FrameMeasure(Child(CHILD_TEXT), {});
        *measure.size = {measure.maxSize.height + text.width, text.height};
    }

    bool IsCategory() const { return FrameTestStyles(m_frameId, TAB_CAMPAIGNS | TAB_UPGRADES); }

    // The caller owns the returned handle and has to close it.
    HGrModel AddImageModel(const Rect4f& rect, HFrameImageList images, u32 image, u32 layer) const {
        HGrModel model;
        FrameAddImage(m_frameId, rect, images, image, layer, &model);
        return model;
    }

    void Select(bool isSelected) {
        m_isSelected = isSelected;
        Redraw();
    }
    // Reached by mouse and by TAB_MSG_CLICK; the latter skips the test for an enabled tab in
    // OnFrameMouseDown.
    void Click() {
        Select(true);
        PlayClick();
        FrameNotify(m_frameId, TAB_NOTIFY_CLICK);
    }

    void UpdateLook() const {
        const GrColor color = !FrameIsEnabled(m_frameId)  ? 0xFF808080
                              : FrameIsHovered(m_frameId) ? COLOR_WHITE
                                                          : 0xFFDCDCDC;
        CtlTextSetColor(Child(CHILD_TEXT), &color);
        Redraw();
    }

    void SetPulsing(bool isPulsing) {
        // A repeated value changes nothing, so the pulse does not start over and the subscription
        // is made once.
        if (std::exchange(m_isPulsing, isPulsing) == isPulsing) return;
        if (isPulsing) {
            m_pulse.value = 0;
            m_pulse.target = 1;
            // Subscribed only while pulsing, so an idle tab does no work per frame.
            Subscribe({FRAME_MSG_PREPARE});
        } else {
            Unsubscribe({FRAME_MSG_PREPARE});
            ReleaseHighlight();
        }
        Redraw();
    }

    void ReleaseHighlight() {
        if (m_highlight) HandleClose(std::exchange(m_highlight, {}));
    }

    HGrModel m_highlight;
    TSmoothDamp<f32> m_pulse{0.5f, 0, 1, 0};
    bool m_isPulsing = false;
    bool m_isSelected = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<TAB_MSG_CLICK, &CStoreTab::Click>(),
                                             UiOn<TAB_MSG_PULSE, &CStoreTab::SetPulsing>(),
                                             UiOn<TAB_MSG_SELECT, &CStoreTab::Select>()};
    static void Register() {
        for (u32 i = 0; i < std::size(s_tabArt); ++i)
            s_tabImages[i] =
                FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND,
                                            GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA,
                                            {64, 64}, {128, 128}, ConstFileName(s_tabArt[i].fileId), TAB_IMAGES);
    }
    static void Unregister() {
        for (HFrameImageList& images : s_tabImages)
            HandleClose(std::exchange(images, {}));
    }
};

// The create parameter is the caption's string id; the frame has one ETabStyle.
constexpr FrameMsgProc StoreTabProc = UiCtlProc<CStoreTab>;

// ---- The categories ----

class CStoreCategories : public CUiCtl {
    static constexpr struct {  // by child code, from the right
        u32 category;
        u32 style;
    } TABS[STORE_CATEGORIES] = {{STORE_CATEGORY_UPGRADES, TAB_UPGRADES}, {STORE_CATEGORY_CAMPAIGNS, TAB_CAMPAIGNS}};
    static constexpr i32 TAB_COUNT = STORE_CATEGORIES;

    void OnFrameCreate(FrameParam) override {
        for (i32 tab = 0; tab < TAB_COUNT; ++tab)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | TABS[tab].style, tab, StoreTabProc,
                        GetCategoryName(TABS[tab].category));
    }

    // There are other ways into a category than its tab.
    void OnCategory(u32 category) {
        // Each tab gets the message, so the previous one is deselected, too; a category without a
        // tab deselects both.
        for (i32 tab = 0; tab < TAB_COUNT; ++tab)
            Send(tab, TAB_MSG_SELECT, TABS[tab].category == category);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The tab has already selected itself in Click; the other one changes when
        // STORE_MSG_CATEGORY_CHANGED comes back to OnCategory.
        if (notify.notifyId == TAB_NOTIFY_CLICK)
            FrameBroadcastMsg(STORE_MSG_SET_CATEGORY, TABS[notify.childCode].category);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        DrawBackground(m_frameId, draw, FILE_TAB_STRIP, TAB_STRIP_DIMS);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 50;
        for (i32 tab = 0; tab < TAB_COUNT; ++tab) {
            room.Inset(GAP, FRAME_MARGIN_RIGHT);
            room.Place(tab, FRAME_MARGIN_RIGHT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H);
        }
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_MSG_CATEGORY_CHANGED, &CStoreCategories::OnCategory>()};
};

// ---- The bar ----

class CStoreNavBar : public CUiCtl {
    enum EChild : i32 { CHILD_CART, CHILD_CHECKOUT, CHILD_LEAVE, CHILD_POPUP };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CART = 32947, TEXT_LEAVE = 38551;
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | TAB_CART, CHILD_CART, StoreTabProc, TEXT_CART);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | TAB_CHECKOUT | FRAME_STYLE_DISABLED, CHILD_CHECKOUT, StoreTabProc,
                    TEXT_CHECKOUT);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | TAB_LEAVE, CHILD_LEAVE, StoreTabProc, TEXT_LEAVE);
        // Outside the layout: OnFramePrepare sets its rectangle. The opacity of 0 matches
        // m_isPopupSeen, which starts as false.
        const FrameId popupId = FrameCreate(m_frameId, 0, CHILD_POPUP, StoreCartListProc);
        FrameSetOpacity(popupId, 0);
        FrameSetLayer(popupId, 2);
    }

    Rect4f GetCartRect() const {
        Coord2f at;
        Size2f size;
        FrameGetGeometry(Child(CHILD_CART), &at, &size);
        return {at.x, at.y, at.x + size.width, at.y + size.height};
    }
    // Acts as a click on the tab, so it returns through OnFrameNotify as
    // STORE_NAV_BAR_NOTIFY_LEAVE.
    void Leave() { Send(CHILD_LEAVE, TAB_MSG_CLICK); }
    void Pulse(bool isPulsing) { Send(CHILD_CART, TAB_MSG_PULSE, isPulsing); }
    void Reset() {
        m_cartSlide.target = 0;
        Pulse(false);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Sorted by sender first, since the popup's notification ids are a set of their own.
        if (notify.childCode == CHILD_POPUP) return OnPopup(notify);
        if (notify.notifyId != TAB_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_CART)
            m_cartSlide.target = 1 - m_cartSlide.target;
        else
            FrameNotify(m_frameId,
                        notify.childCode == CHILD_LEAVE ? STORE_NAV_BAR_NOTIFY_LEAVE : STORE_NAV_BAR_NOTIFY_CHECKOUT);
    }

    void OnPopup(const FrameMsgNotify& notify) {
        switch (notify.notifyId) {
            case STORE_CART_LIST_NOTIFY_CHANGED: {
                const bool hasLines = notify.param.Value();
                // Lines open the popup and start the pulse; an emptied cart closes it and disables
                // the checkout.
                Pulse(hasLines);
                Enable(CHILD_CHECKOUT, hasLines);
                m_cartSlide.target = hasLines;
                return;
            }
            case STORE_CART_LIST_NOTIFY_CHECKOUT:
                return FrameNotify(m_frameId, STORE_NAV_BAR_NOTIFY_CHECKOUT);
            case STORE_CART_LIST_NOTIFY_CLOSE:
                m_cartSlide.target = 0;
                return;
        }
    }

    // The cart hangs below the bar and grows downwards.
    void OnFramePrepare(f32 seconds) override {
        constexpr Size2f SIZE{375, 370};
        constexpr f32 FROM_RIGHT = 10, BELOW = 61, SEEN_FROM = 0.15f;
        MathSmoothDamp(m_cartSlide, seconds);
        const FrameId popupId = Child(CHILD_POPUP);
        // Rounded to whole units and at least 1, so the popup has a height even when closed: 0.5
        // gives 185.
        const f32 height = std::max(std::round(m_cartSlide.value * SIZE.height), 1.0f);
        Size2f size;
        FrameGetGeometry(m_frameId, nullptr, &size);
        // The upper edge stays at -61 while the lower one moves down to -431 when fully open. In a
        // bar 1000 wide the left edge is at 615.
        FrameSetRect(popupId, {size.width - SIZE.width - FROM_RIGHT, -BELOW - height}, {SIZE.width, height});
        const bool isSeen = m_cartSlide.value > SEEN_FROM;
        // The fade starts just when the threshold is crossed; without the exchange it would start
        // anew with each frame.
        if (std::exchange(m_isPopupSeen, isSeen) != isSeen) FrameFade(popupId, !isSeen, isSeen, FADE_SECONDS / 2);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 HEIGHT = 32;
        // From the right edge inwards, so leave is outermost and checkout innermost.
        for (const i32 child : {CHILD_LEAVE, CHILD_CART, CHILD_CHECKOUT}) {
            room.TopRight(child, {.height = HEIGHT});
            room.Inset(FrameGetTextHeight(m_frameId), FRAME_MARGIN_RIGHT);
        }
    }

    TSmoothDamp<f32> m_cartSlide{0.25f};
    bool m_isPopupSeen = false;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<STORE_NAV_BAR_MSG_GET_CART_RECT, &CStoreNavBar::GetCartRect>(),
        UiOn<STORE_NAV_BAR_MSG_LEAVE, &CStoreNavBar::Leave>(), UiOn<STORE_NAV_BAR_MSG_PULSE, &CStoreNavBar::Pulse>(),
        UiOn<STORE_MSG_PAGE_RESET, &CStoreNavBar::Reset>(), UiOn<FRAME_MSG_PREPARE, &CStoreNavBar::OnFramePrepare>()};
};

}  // namespace

u32 StoreCategoriesProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreCategories>(hdr, msg, out);
}

u32 StoreNavBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreNavBar>(hdr, msg, out);
}

}  // namespace IUi::Store
