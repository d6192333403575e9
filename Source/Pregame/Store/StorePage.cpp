/*
 * Switches the store's page between categories and entries, and sends a picture flying to the cart
 * when an entry is added. SetCategory picks the entry to open with and passes it to ShowDetails,
 * which swaps the two panes by setting slide targets; OnFramePrepare moves list and panes towards
 * these targets in each frame. When the active pane reports an added entry, the page maps the
 * picture's start to its own coordinates, asks its parent where the cart is and creates a
 * CStoreFlight. That frame moves itself and goes away on arrival.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Math.h"
#include "Pregame/Store/StoreInternal.h"

// The page of a category: its list, and two panes of details of which one slides in while the other leaves.

namespace IUi::Store {
namespace {

class CStoreFlight : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        // Copied, because the parameter is a local of CStorePage::OnFrameNotify.
        m_flight = *createParam.As<const StoreFlight>();
        // The flight ends as a square of the cart's height: 110 by 32 becomes 32 by 32.
        m_flight.endSize.width = m_flight.endSize.height;
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetRect(m_frameId, m_flight.start, m_flight.startSize);
        Subscribe({FRAME_MSG_PREPARE});  // until it has arrived
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        DrawBackground(m_frameId, draw, m_flight.fileId, {256, 256});
    }

    // It circles once on its way.
    void OnFramePrepare(f32 seconds) override {
        constexpr f32 ARRIVED = 0.98f;
        MathSmoothDamp(m_part, seconds);
        // The offset is 0 at start, middle and end, and half the start size at a quarter and,
        // reversed, at three quarters; so the path still meets both ends.
        const f32 part = m_part.value, swing = std::sin(2 * MATH_PI * part) / 2;
        const auto& [fileId, start, startSize, end, endSize] = m_flight;
        FrameSetRect(
            m_frameId,
            {std::lerp(start.x, end.x, part) - swing * startSize.width,
             std::lerp(start.y, end.y, part) + swing * startSize.height},
            {std::lerp(startSize.width, endSize.width, part), std::lerp(startSize.height, endSize.height, part)});
        // Damping nears its target ever more slowly, so 0.98 counts as arrived; the fade then
        // destroys the frame.
        if (part <= ARRIVED) return;
        FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
        Unsubscribe({FRAME_MSG_PREPARE});
    }

    StoreFlight m_flight{};
    TSmoothDamp<f32> m_part{0.25f, 0, 1, 0};
};

// A category opens with the first of these that is sold.
constexpr u32 s_campaignsFirst[] = {17, 66, 14, 65, 7, 8, 9, 10, 11, 12, 64, 31, 32,
                                    33, 34, 35, 36, 0, 1, 2, 3,  4,  5,  67, 63};
constexpr u32 s_upgradesFirst[] = {90, 91, 92, 87, 88, 89, 83, 86, 84, 80, 85, 81, 82, 76, 74, 75, 79, 77, 78, 73, 71,
                                   72, 70, 68, 69, 61, 58, 59, 60, 62, 56, 49, 54, 55, 37, 38, 39, 40, 41, 42, 19};
// Indexed by category number, so the lists have to stand in that order.
constexpr std::span<const u32> s_shownFirst[STORE_CATEGORIES] = {s_campaignsFirst, s_upgradesFirst};
constexpr u32 NO_ENTRY = 0xFFFFFFFF;

// Falls back on the first available entry of the category if no listed one is, and on NO_ENTRY if
// there is none.
u32 FindFirstEntry(u32 category) {
    for (const u32 entryId : s_shownFirst[category])
        if (StoreIsAvailable(ConstStoreGetEntry(entryId))) return entryId;
    const auto entries = ConstStoreGetCategory(category);
    const auto other = std::ranges::find_if(entries, StoreIsAvailable);
    return other == entries.end() ? NO_ENTRY : other->id;
}

class CStorePage : public CUiCtl {
    enum EChild : i32 { CHILD_LIST = 0, CHILD_PANES = 1, CHILD_FLIGHT = 3 };
    static constexpr i32 PANES = 2;

    void OnFrameCreate(FrameParam) override {
        FrameSubclass(FrameCreate(m_frameId, 0, CHILD_LIST, StoreCategoryListProc), StorePanelProc);
        for (i32 pane = 0; pane < PANES; ++pane) {
            const FrameId id = AddView(CHILD_PANES + pane, StoreDetailsProc);
            FrameSubclass(id, StorePanelProc);
            FrameSetOpacity(id, 0);
        }
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }

    void Reset() {
        // STORE_CATEGORIES is one past the last category and stands for none, which sends list and
        // details away.
        SetCategory(STORE_CATEGORIES);
        FrameBroadcastMsg(STORE_MSG_PAGE_RESET);
    }
    void SetCategory(u32 category) {
        if (std::exchange(m_category, category) == category) return;
        const u32 entryId = category < STORE_CATEGORIES ? FindFirstEntry(category) : NO_ENTRY;
        m_listSlide.target = entryId != NO_ENTRY;
        ShowDetails(entryId);
    }

    void ShowDetails(u32 entryId) {
        // Also ends the echo: this page handles the STORE_MSG_ITEM_SHOW_DETAILS that it broadcasts
        // below, and by then the entry is already noted.
        if (std::exchange(m_shownEntry, entryId) == entryId) return;
        m_paneSlide[m_activePane].target = 0;
        FrameFade(Child(CHILD_PANES + m_activePane), 1, 0, FADE_SECONDS);
        // Switches even for NO_ENTRY, so the next entry comes in on the other pane while this one
        // may still be leaving.
        m_activePane = 1 - m_activePane;
        if (entryId == NO_ENTRY) return;
        m_paneSlide[m_activePane].target = 1;
        FrameFade(Child(CHILD_PANES + m_activePane), 0, 1, FADE_SECONDS);
        Send(CHILD_PANES + m_activePane, STORE_DETAILS_MSG_SHOW, entryId);
        FrameBroadcastMsg(STORE_MSG_ITEM_SHOW_DETAILS, entryId);
    }

    void OnFramePrepare(f32 seconds) override {
        constexpr f32 LIST_WIDTH = 290, LIST_BOTTOM = 66, LIST_OUTSIDE = -340, LIST_WAY = 330;
        constexpr f32 PANE_LEFT = 315, PANE_TOP = 25;
        constexpr Size2f BESIDE_PANE{LIST_WIDTH + 50, PANE_TOP + LIST_BOTTOM};
        Size2f size;
        FrameGetGeometry(m_frameId, nullptr, &size);
        MathSmoothDamp(m_listSlide, seconds);
        // From -340, out of sight, to -10 when the slide reaches 1.
        FrameSetRect(Child(CHILD_LIST), {std::round(LIST_OUTSIDE + m_listSlide.value * LIST_WAY), LIST_BOTTOM},
                     {LIST_WIDTH, std::max(size.height - LIST_BOTTOM, 1.0f)});
        const Size2f room{std::max(size.width - BESIDE_PANE.width, 1.0f),
                          std::max(size.height - BESIDE_PANE.height, 1.0f)};
        for (i32 pane = 0; pane < PANES; ++pane) {
            MathSmoothDamp(m_paneSlide[pane], seconds);
            const FrameId id = Child(CHILD_PANES + pane);
            const Size2f paneSize = FrameMeasure(id, room);
            // At 1 the pane stands at 315; at 0 it is moved right by the whole page width, outside
            // the page.
            const f32 left = std::round(PANE_LEFT + (1 - m_paneSlide[pane].value) * size.width);
            FrameSetRect(id, {left, size.height - paneSize.height - PANE_TOP}, paneSize);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // A pane that is sliding out may still notify; its clicks start no flight.
        if (notify.childCode - CHILD_PANES != m_activePane || notify.notifyId != STORE_DETAILS_NOTIFY_ADD) return;
        StoreFlight flight = *notify.data.As<const StoreFlight>();
        flight.start = FrameMapPoint(notify.frameId, flight.start, m_frameId);
        Rect4f cart;
        // The answer is written into cart during the call, already in the page's coordinates.
        FrameNotify(m_frameId, STORE_PAGE_NOTIFY_FIND_CART, {}, &cart);
        flight.end = {(cart.left + cart.right) / 2, cart.bottom};
        flight.endSize = {cart.Width(), cart.Height()};
        FrameSetLayer(FrameCreate(m_frameId, FRAME_STYLE_POPUP, CHILD_FLIGHT, UiCtlProc<CStoreFlight>, &flight), 3);
    }

    i32 m_activePane = 1;
    u32 m_category = STORE_CATEGORIES;
    u32 m_shownEntry = NO_ENTRY;
    TSmoothDamp<f32> m_paneSlide[PANES] = {{0.25f}, {0.25f}};
    TSmoothDamp<f32> m_listSlide{0.125f};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_MSG_CATEGORY_CHANGED, &CStorePage::SetCategory>(),
                                             UiOn<STORE_MSG_ITEM_SHOW_DETAILS, &CStorePage::ShowDetails>(),
                                             UiOn<STORE_PAGE_MSG_RESET, &CStorePage::Reset>(),
                                             UiOn<FRAME_MSG_PREPARE, &CStorePage::OnFramePrepare>()};
};

}  // namespace

u32 StorePageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStorePage>(hdr, msg, out);
}

}  // namespace IUi::Store
