/*
 * Lets a page be larger than the frame that shows it: the page hangs in a port, and a scroll bar
 * per direction holds the position by which ApplyScroll shifts the port's content. CView looks its
 * children up by code when it needs them and keeps little more than the line step, the bars'
 * visibility and the last page size. Layout decides from the measured page which bars exist, sets
 * their ranges and reports a new page size. Messages for the page go down through OnMsg, while its
 * notifications climb through CtlViewPortProc and OnNotify to the outside. The functions at the
 * end wrap the messages that OnMsg answers.
 */
#include "Frame/Controls/CtlView.h"

#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Frame/Controls/CtlEditStep.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlScroll.h"

namespace {

// Codes of the view's own children. OnNotify also tells by them who raised a notification, so they
// must stay distinct.
constexpr i32 CHILD_PORT = 0, CHILD_HEADER = 1, CHILD_H_SCROLL = 2, CHILD_V_SCROLL = 3;
// The page is a child of the port, not of the view, which is why GetPage looks up twice.
constexpr i32 PORT_CHILD_PAGE = 0;
constexpr u32 CHILD_STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
constexpr f32 SCROLL_GAP = 4;  // between page and scroll bar
// With 200 units available, a page of 200.05 gets no scroll bar and one of 200.2 does.
constexpr f32 SLACK = 0.1f;    // a page may be that much too large
constexpr f32 WHEEL_STEP = 120;

class CView {
public:
    CView(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    void OnCreate(FrameParam createParam);
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    struct Axis {  // what differs between the two directions
        i32 child;
        u32 styles;  // of the scroll bar
        u32 edge;    // where it stands, or 0
        u32 placeFlags;
        // Points to the width or the height, so that PlaceScroll can compare either direction with
        // the same code.
        f32 Size2f::*extent;
    };

    FrameId Child(i32 code) const { return FrameGetChild(m_frameId, code); }
    FrameId GetPage() const { return FrameGetChild(Child(CHILD_PORT), PORT_CHILD_PAGE); }
    CtlViewContent GetContent() const;
    CtlViewScrollData GetScrollData(i32 child) const;
    void SetPage(const CtlViewChildCreate& create);
    void SetHeader(const CtlViewChildCreate& create);
    void SetScrollPos(i32 child, u32 position);
    void ScrollToRect(const Rect4f& rect);
    void ApplyScroll();
    void OnNotify(const FrameMsgNotify& notify);
    void OnWheel(f32 amount);
    void Layout(Size2f size);
    bool PlaceScroll(const Axis& axis, Size2f page, Size2f available, FrameMsgProc skin, Rect4f* margins);

    const FrameId m_frameId;
    const u32 m_styles;
    i32 m_lineStep = 32;
    bool m_showsBars = true;
    // Zero until the first layout and again after SetPage; Layout compares against it to find out
    // whether to notify.
    Size2f m_pageSize;  // as it was laid out
    CtlEditStepAccumulator m_wheel{WHEEL_STEP, CtlEditStepAccumulator::RESET_ON_TURN};
};

void CView::OnCreate(FrameParam createParam) {
    // Opposite edges exclude each other. Layout picks one edge per direction and would silently
    // prefer left to right and bottom to top.
    ASSERT(!(m_styles & CTL_VIEW_STYLE_SCROLL_ON_LEFT && m_styles & CTL_VIEW_STYLE_SCROLL_ON_RIGHT));
    ASSERT(!(m_styles & CTL_VIEW_STYLE_SCROLL_ON_BOTTOM && m_styles & CTL_VIEW_STYLE_SCROLL_ON_TOP));
    // The port has to exist before SetPage, which creates the page inside of it.
    const FrameId portId = FrameCreate(m_frameId, CHILD_STYLES, CHILD_PORT, CtlViewPortProc);
    FrameSetScroll(portId, {});
    FrameSetMouseFlags(portId, 0, FRAME_ALL_FLAGS);
    if (createParam) SetPage(*createParam.As<const CtlViewChildCreate>());
}

u32 CView::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    // Plain numbers and flags travel in the message pointer itself, structures by their address;
    // so each case reads either value or msg.
    const FrameParam value = msg;
    switch (hdr->msgId) {
        case FRAME_MSG_GAMEPAD_TARGET: {
            auto& target = *static_cast<FrameGamepadTarget*>(out);
            // The vertical bar goes first; the horizontal one stands in when there is no vertical
            // one. OnWheel chooses in the same way.
            const FrameId vScrollId = Child(CHILD_V_SCROLL), barId = vScrollId ? vScrollId : Child(CHILD_H_SCROLL);
            if (target.forDescendant & 1 && barId) {
                target.redirectId = barId;
                target.claim |= 1;
            } else if (const FrameId pageId = GetPage()) {
                target.redirectId = pageId;
            }
            break;
        }
        case FRAME_MSG_FOCUS:
            // The view passes focus that it gains on to the page; a zero value, or a view without
            // a page, changes nothing here.
            if (const FrameId pageId = GetPage(); pageId && value) FrameSetFocus(pageId);
            break;
        case FRAME_MSG_MOUSE_WHEEL:
            OnWheel(static_cast<const FrameMsgMouse*>(msg)->amount);
            break;
        case FRAME_MSG_NOTIFY:
            OnNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_LAYOUT:
            Layout(static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case FRAME_MSG_MEASURE: {
            const FrameId pageId = GetPage();
            if (!pageId) break;
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            const Size2f page = FrameMeasure(pageId, measure.maxSize);
            *measure.size = {std::min(page.width, measure.maxSize.width),
                             std::min(page.height, measure.maxSize.height)};
            break;
        }

        case CTL_VIEW_MSG_SHOW_HEADER: {
            const FrameId headerId = Child(CHILD_HEADER);
            ASSERT(headerId);
            FrameShow(headerId, value.Value());
            // Layout leaves out a hidden header, so the room for page and bars has to be worked
            // out anew.
            FrameInvalidateLayout(m_frameId);
            break;
        }
        case CTL_VIEW_MSG_SET_V_SCROLL_POS:
            SetScrollPos(CHILD_V_SCROLL, value.Value());
            break;
        case CTL_VIEW_MSG_SET_PAGE:
            SetPage(*static_cast<const CtlViewChildCreate*>(msg));
            break;
        case CTL_VIEW_MSG_SET_LINE_STEP:
            m_lineStep = static_cast<i32>(value.Value());
            break;
        case CTL_VIEW_MSG_SET_H_SCROLL_POS:
            SetScrollPos(CHILD_H_SCROLL, value.Value());
            break;
        case CTL_VIEW_MSG_SET_HEADER:
            SetHeader(*static_cast<const CtlViewChildCreate*>(msg));
            break;
        case CTL_VIEW_MSG_SCROLL_TO_RECT:
            ScrollToRect(*static_cast<const Rect4f*>(msg));
            break;
        case CTL_VIEW_MSG_SHOW_SCROLL_BARS:
            // Just stored here: PlaceScroll shows or hides the bars at the layout requested next.
            m_showsBars = value.Value();
            FrameInvalidateLayout(m_frameId);
            break;
        case CTL_VIEW_MSG_GET_V_SCROLL_DATA:
            *static_cast<CtlViewScrollData*>(out) = GetScrollData(CHILD_V_SCROLL);
            break;
        case CTL_VIEW_MSG_GET_PAGE:
            *static_cast<FrameId*>(out) = GetPage();
            break;
        // Kept apart from the default branch, which would offer the question to the page. Layout
        // starts with a null procedure, so without an answer from a skin the bars stay plain.
        case CTL_VIEW_MSG_GET_SCROLL_PROC:
            break;
        case CTL_VIEW_MSG_GET_H_SCROLL_DATA:
            *static_cast<CtlViewScrollData*>(out) = GetScrollData(CHILD_H_SCROLL);
            break;
        case CTL_VIEW_MSG_GET_HEADER:
            *static_cast<FrameId*>(out) = Child(CHILD_HEADER);
            break;
        default:
            if (hdr->msgId < FRAME_MSG_EX) break;
            // Whatever the view doesn't know itself goes to the page with the same out pointer.
            // The page's return value is dropped, so an answer has to be written to out.
            if (const FrameId pageId = GetPage()) FrameSendMsg(pageId, hdr->msgId, value, out);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

// ---- Children ----

void CView::SetPage(const CtlViewChildCreate& create) {
    const FrameId portId = Child(CHILD_PORT);
    FrameDestroyChildren(portId);
    // Forgetting the old size makes the next layout notify even if the new page is exactly as
    // large as the old one, unless it measures zero.
    m_pageSize = {};
    FrameCreate(portId, create.styles | CHILD_STYLES, PORT_CHILD_PAGE, create.proc, create.createParam);
}

void CView::SetHeader(const CtlViewChildCreate& create) {
    FrameDestroy(Child(CHILD_HEADER));
    FrameCreate(m_frameId, create.styles | CHILD_STYLES, CHILD_HEADER, create.proc, create.createParam);
}

void CView::OnNotify(const FrameMsgNotify& notify) {
    if (notify.notifyId < FRAME_NOTIFY_EX) return;
    // Second half of the page's way out: CtlViewPortProc has raised the notification from the
    // port, and the view now raises it as its own, with id, param and data unchanged.
    if (notify.childCode == CHILD_PORT) return FrameNotify(m_frameId, notify.notifyId, notify.param, notify.data);
    // What a header raises ends here; only the port and the two bars are heard.
    if (notify.childCode != CHILD_H_SCROLL && notify.childCode != CHILD_V_SCROLL) return;
    const i32 page = static_cast<i32>(CtlScrollGetPageSize(notify.frameId));
    // With a line step of 32, a shown length of 200 gives a step of 168. At a length of 40 the
    // difference would be 8, so the line step is the least.
    const i32 pageStep = std::max(page - m_lineStep, m_lineStep);  // what was at its end stays in sight
    switch (notify.notifyId) {
        case CTL_SCROLL_NOTIFY_LINE_FORWARD:
            return CtlScrollSmoothScroll(notify.frameId, m_lineStep);
        case CTL_SCROLL_NOTIFY_LINE_BACK:
            return CtlScrollSmoothScroll(notify.frameId, -m_lineStep);
        case CTL_SCROLL_NOTIFY_PAGE_FORWARD:
            return CtlScrollSmoothScroll(notify.frameId, pageStep);
        case CTL_SCROLL_NOTIFY_PAGE_BACK:
            return CtlScrollSmoothScroll(notify.frameId, -pageStep);
        case CTL_SCROLL_NOTIFY_POSITION:
            // The bar has to take the position first, because ApplyScroll reads it back from
            // there.
            CtlScrollSetPos(notify.frameId, notify.param.Value());
            return ApplyScroll();
        default:
            break;
    }
}

// ---- Scrolling ----

CtlViewScrollData CView::GetScrollData(i32 child) const {
    const FrameId scrollId = Child(child);
    // A missing bar counts as position 0, so ApplyScroll leaves that direction unshifted.
    if (!scrollId) return {};
    const CtlScrollRange range = CtlScrollGetRange(scrollId);
    return {CtlScrollGetPageSize(scrollId), range.min, range.max, CtlScrollGetPos(scrollId)};
}

CtlViewContent CView::GetContent() const {
    return {m_pageSize, GetScrollData(CHILD_H_SCROLL), GetScrollData(CHILD_V_SCROLL)};
}

void CView::SetScrollPos(i32 child, u32 position) {
    const FrameId scrollId = Child(child);
    // Without a bar in that direction the request is dropped, not kept for a bar that comes later.
    if (!scrollId || CtlScrollGetPos(scrollId) == position) return;
    CtlScrollSetPos(scrollId, position);
    ApplyScroll();
}

void CView::ApplyScroll() {
    // Coordinates run to the right and upwards. Scrolling forward moves the content left, hence
    // the minus, and up, hence none for the vertical position.
    FrameSetScroll(Child(CHILD_PORT), {-static_cast<f32>(GetScrollData(CHILD_H_SCROLL).position),
                                       static_cast<f32>(GetScrollData(CHILD_V_SCROLL).position)});
}

void CView::ScrollToRect(const Rect4f& rect) {
    ASSERT(MathRectIsValid(rect));
    // Cuts off negative values before the cast, since converting a negative float to an unsigned
    // type is undefined.
    const auto whole = [](f32 value) { return static_cast<u32>(std::max(value, 0.0f)); };
    if (const FrameId scrollId = Child(CHILD_H_SCROLL))
        CtlScrollEnsureVisible(scrollId, whole(std::floor(rect.left)), whole(std::ceil(rect.right)));
    if (const FrameId scrollId = Child(CHILD_V_SCROLL)) {
        // The rectangle counts from the page's bottom, the bar from its top, so both ends are
        // turned around at the range's end. In a page 500 high, a rectangle from 450 to 480
        // becomes 20 to 50. Rounding goes outwards, so that no fraction of the rectangle is lost.
        const f32 height = static_cast<f32>(CtlScrollGetRange(scrollId).max);
        CtlScrollEnsureVisible(scrollId, whole(height - std::ceil(rect.top)), whole(height - std::floor(rect.bottom)));
    }
}

void CView::OnWheel(f32 amount) {
    // Only the sign of the result counts: one call scrolls by one line step at most, and a
    // positive amount scrolls back.
    const f32 steps = m_wheel.Add(amount);
    const FrameId vScrollId = Child(CHILD_V_SCROLL), scrollId = vScrollId ? vScrollId : Child(CHILD_H_SCROLL);
    if (steps && scrollId) CtlScrollSmoothScroll(scrollId, steps > 0 ? -m_lineStep : m_lineStep);
}

// ---- Layout ----

// Answers whether the page scrolls in that direction.
bool CView::PlaceScroll(const Axis& axis, Size2f page, Size2f available, FrameMsgProc skin, Rect4f* margins) {
    FrameId scrollId = Child(axis.child);
    // A direction without an edge never gets a bar, not even with CTL_VIEW_STYLE_SCROLL_ALWAYS.
    const bool isNeeded =
        axis.edge && (m_styles & CTL_VIEW_STYLE_SCROLL_ALWAYS || page.*axis.extent > available.*axis.extent + SLACK);
    if (!isNeeded) {
        FrameDestroy(scrollId);
        return false;
    }
    if (!scrollId) {
        scrollId = FrameCreate(m_frameId, axis.styles | FRAME_STYLE_PARENT_LAYOUT, axis.child, CtlScrollProc);
        // A skin is added just once, when the bar is created; bars that already exist keep what
        // they have.
        if (skin) FrameSubclass(scrollId, skin);
    }
    // A bar that is hidden still exists and keeps its position, so the page can be scrolled by
    // message, and the answer below stays true.
    FrameShow(scrollId, m_showsBars);
    FrameMarginsLayout(scrollId, axis.edge | axis.placeFlags, margins);
    // Both calls work on the same margins, so what is placed afterwards gets the room left beside
    // the bar and its gap.
    FrameMarginsInset(SCROLL_GAP, axis.edge, margins);
    return true;
}

void CView::Layout(Size2f size) {
    const FrameId pageId = GetPage();
    // Without a page nothing is placed, the header included.
    if (!pageId) return;
    const Axis vertical{CHILD_V_SCROLL, 0,
                        m_styles & CTL_VIEW_STYLE_SCROLL_ON_LEFT    ? FRAME_MARGIN_LEFT
                        : m_styles & CTL_VIEW_STYLE_SCROLL_ON_RIGHT ? FRAME_MARGIN_RIGHT
                                                                    : 0,
                        FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H, &Size2f::height};
    const Axis horizontal{CHILD_H_SCROLL, CTL_SCROLL_STYLE_HORIZONTAL,
                          m_styles & CTL_VIEW_STYLE_SCROLL_ON_BOTTOM ? FRAME_MARGIN_BOTTOM
                          : m_styles & CTL_VIEW_STYLE_SCROLL_ON_TOP  ? FRAME_MARGIN_TOP
                                                                     : 0,
                          FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V, &Size2f::width};
    constexpr u32 HEADER_PLACE = FRAME_MARGIN_STACK_V | FRAME_MARGIN_FILL_H | FRAME_MARGIN_TOP;
    const FrameId headerId = Child(CHILD_HEADER);
    const bool hasHeader = headerId && FrameIsShown(headerId);

    // Passes 0 instead of the available extent for a direction in which the page may scroll; in
    // the other one the page has to make do with what there is.
    const auto measure = [&](Size2f available, bool isWide, bool isHigh) {
        return FrameMeasure(pageId, {isWide ? 0 : available.width, isHigh ? 0 : available.height});
    };
    Rect4f free{0, 0, size.width, size.height}, margins = free;
    Size2f used;
    // Takes the header's room from a copy; the real margins are used up below, where the bars come
    // before the header.
    if (hasHeader) FrameMarginsMeasure(headerId, HEADER_PLACE, &free, &used);
    Size2f available{free.Width(), free.Height()};
    Size2f page = measure(available, horizontal.edge, vertical.edge);

    // Has to be taken before PlaceScroll, which may create or destroy the bars whose data it
    // holds.
    CtlViewContentChange change{GetContent(), {}};
    FrameMsgProc skin = nullptr;
    FrameSendMsg(m_frameId, CTL_VIEW_MSG_GET_SCROLL_PROC, {}, &skin);
    const bool scrollsV = PlaceScroll(vertical, page, available, skin, &margins);
    const bool scrollsH = PlaceScroll(horizontal, page, available, skin, &margins);
    if (hasHeader) FrameMarginsLayout(headerId, HEADER_PLACE, &margins);
    // Bars have narrowed the room, so the page is measured again. If a vertical bar and its gap
    // take 20 of 300 units, a page without a horizontal bar is now measured for 280. The choice of
    // bars itself isn't repeated, and a direction that got none is now limited.
    if (const Size2f rest{margins.Width(), margins.Height()}; rest != available) {
        available = rest;
        page = measure(available, scrollsH, scrollsV);
    }
    const auto setRange = [](FrameId scrollId, f32 shown, f32 whole) {
        CtlScrollSetPageSize(scrollId, MathRoundToUnsigned(shown));
        // Rounded up so that the range covers a last fraction of the page: 500.2 becomes 501.
        // ScrollToRect relies on this end as the page's height.
        CtlScrollSetRange(scrollId, 0, static_cast<u32>(std::ceil(whole)));
    };
    if (scrollsV) setRange(Child(CHILD_V_SCROLL), available.height, page.height);
    if (scrollsH) setRange(Child(CHILD_H_SCROLL), available.width, page.width);

    // The port comes last, since it fills whatever the bars and the header have left.
    FrameMarginsLayout(Child(CHILD_PORT), FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V, &margins);
    const Size2f rest{available.width - page.width, available.height - page.height};
    const bool isRight = m_styles & CTL_VIEW_STYLE_ALIGN_RIGHT && rest.width > 0;
    const bool isLow = m_styles & CTL_VIEW_STYLE_ALIGN_BOTTOM && rest.height > 0;
    // Unless aligned to the bottom, the page's top meets the port's top. For 200 units available
    // and a page of 500, its lower edge lies at -300, and a scroll position of 300 brings it to 0.
    // A page that is too large ignores both alignment styles.
    FrameSetRect(pageId, {isRight ? rest.width : 0, isLow ? 0 : rest.height}, page);
    // Needed at each layout: bars may have come or gone, or have new ranges, and the port must
    // follow their present positions.
    ApplyScroll();
    const bool hasBars = (scrollsV || scrollsH) && m_showsBars;
    // The wheel is claimed only while there are visible bars; the last argument limits the change
    // to this one flag.
    FrameSetMouseFlags(m_frameId, hasBars ? FRAME_MOUSE_WHEEL : 0, FRAME_MOUSE_WHEEL);

    // Stores the new size before GetContent reads it for the second half of the change. If only
    // the view's size or the bars changed, nobody is notified.
    if (std::exchange(m_pageSize, page) == page) return;
    change.after = GetContent();
    // The change lives on the stack here, so a receiver must copy what it wants to keep.
    FrameNotify(m_frameId, CTL_VIEW_NOTIFY_CONTENT, &change);
}

}  // namespace

// First half of the page's way out: raises the page's own notifications again from the port, where
// the view hears them under CHILD_PORT. Those below FRAME_NOTIFY_EX stop here.
u32 CtlViewPortProc(const FrameHdr* hdr, const void* msg, void*) {
    if (hdr->msgId != FRAME_MSG_NOTIFY) return 0;
    const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
    if (notify.notifyId >= FRAME_NOTIFY_EX) FrameNotify(hdr->frameId, notify.notifyId, notify.param, notify.data);
    return 0;
}

u32 CtlViewProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CView, nullptr>(hdr, msg, out);
}

FrameId CtlViewGetHeader(FrameId frameId) {
    return CtlAsk<FrameId>(frameId, CTL_VIEW_MSG_GET_HEADER);
}
FrameId CtlViewGetPage(FrameId frameId) {
    return CtlAsk<FrameId>(frameId, CTL_VIEW_MSG_GET_PAGE);
}
CtlViewScrollData CtlViewGetHScrollData(FrameId frameId) {
    return CtlAsk<CtlViewScrollData>(frameId, CTL_VIEW_MSG_GET_H_SCROLL_DATA);
}
CtlViewScrollData CtlViewGetVScrollData(FrameId frameId) {
    return CtlAsk<CtlViewScrollData>(frameId, CTL_VIEW_MSG_GET_V_SCROLL_DATA);
}
void CtlViewShowScrollBars(FrameId frameId, bool show) {
    FrameSendMsg(frameId, CTL_VIEW_MSG_SHOW_SCROLL_BARS, show);
}
// Needs a header set before, which the view asserts.
void CtlViewShowHeader(FrameId frameId, bool show) {
    FrameSendMsg(frameId, CTL_VIEW_MSG_SHOW_HEADER, show);
}
void CtlViewScrollToRect(FrameId frameId, const Rect4f& rect) {
    FrameSendMsg(frameId, CTL_VIEW_MSG_SCROLL_TO_RECT, &rect);
}
void CtlViewSetHeader(FrameId frameId, u32 styles, FrameMsgProc proc, FrameParam createParam) {
    // Lives only for this call; the view creates the child from it while the message is handled.
    const CtlViewChildCreate create{styles, proc, createParam};
    FrameSendMsg(frameId, CTL_VIEW_MSG_SET_HEADER, &create);
}
void CtlViewSetPage(FrameId frameId, u32 styles, FrameMsgProc proc, FrameParam createParam) {
    const CtlViewChildCreate create{styles, proc, createParam};
    FrameSendMsg(frameId, CTL_VIEW_MSG_SET_PAGE, &create);
}
void CtlViewSetHScrollPos(FrameId frameId, u32 position) {
    FrameSendMsg(frameId, CTL_VIEW_MSG_SET_H_SCROLL_POS, position);
}
// Position 0 shows the page's top, unlike the rectangles of CtlViewScrollToRect, which count from
// its bottom.
void CtlViewSetVScrollPos(FrameId frameId, u32 position) {
    FrameSendMsg(frameId, CTL_VIEW_MSG_SET_V_SCROLL_POS, position);
}
// Needs no new layout, as the step is read at the next scroll. It also sets how much of the old
// page stays in sight when scrolling by pages.
void CtlViewSetLineStep(FrameId frameId, i32 units) {
    FrameSendMsg(frameId, CTL_VIEW_MSG_SET_LINE_STEP, units);
}
