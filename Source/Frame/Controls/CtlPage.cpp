/*
 * Shows one of several child frames and a row of tab buttons to choose between them. The functions
 * at the end send messages that CtlPageProc passes to CPage::OnMsg. Each page gets a button whose
 * child code is the complement of its own, so either is found from the other without a table. Tab
 * clicks, select messages and the first added page all end in CtlPageSelect, which moves m_code.
 * Layout places the tabs and stores their row count, which the next measure needs for the height.
 */
#include "Frame/Controls/CtlPage.h"

#include <limits>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlInternal.h"

namespace {

// Equals ~0, the code of page 0's tab, so it can't be the code of a page.
constexpr i32 NO_PAGE = -1;
constexpr i32 LAYER_BEHIND = -1, LAYER_IN_FRONT = 1;  // of the tabs

// Page codes are 0 or more, so their complements are negative: page 0 has tab -1, page 2 has tab
// -3.
constexpr bool IsBtnCode(i32 code) {
    return code < 0;
}

class CPage {
public:
    CPage(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}

    void OnCreate(FrameParam) {}

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        const i32 code = static_cast<i32>(FrameParam(msg).Value());
        switch (hdr->msgId) {
            case FRAME_MSG_NOTIFY:
                OnNotify(*static_cast<const FrameMsgNotify*>(msg));
                break;
            case FRAME_MSG_LAYOUT:
                OnLayout(static_cast<const FrameMsgLayout*>(msg)->size);
                break;
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case CTL_PAGE_MSG_ADD_PAGE:
                AddPage(*static_cast<const CtlPageCreate*>(msg), static_cast<FrameId*>(out));
                break;
            case CTL_PAGE_MSG_DISABLE_PAGE:
            case CTL_PAGE_MSG_ENABLE_PAGE:
                ASSERT(!IsBtnCode(code));
                // A code without a page finds no button and is passed over.
                if (const FrameId btnId = FrameGetChild(m_frameId, ~code))
                    FrameEnable(btnId, hdr->msgId == CTL_PAGE_MSG_ENABLE_PAGE);
                break;
            case CTL_PAGE_MSG_GET_SELECTED_PAGE:
                *static_cast<i32*>(out) = m_code;
                break;
            case CTL_PAGE_MSG_GET_PAGE_FRAME:
                ASSERT(!IsBtnCode(code));
                *static_cast<FrameId*>(out) = FrameGetChild(m_frameId, code);
                break;
            case CTL_PAGE_MSG_GET_PAGE_CODE:
                ASSERT(IsBtnCode(code));
                *static_cast<i32*>(out) = ~code;
                break;
            case CTL_PAGE_MSG_IS_PAGE_ENABLED:
                ASSERT(!IsBtnCode(code));
                *static_cast<u32*>(out) = FrameIsEnabled(FrameGetChild(m_frameId, ~code));
                break;
            case CTL_PAGE_MSG_SELECT_PAGE:
                CtlPageSelect(code, false);
                break;
            // The plain answer, without added classes, for when no skin took the message first. It
            // returns here, so FrameDefProc doesn't see it.
            case CTL_PAGE_MSG_GET_METRICS:
                *static_cast<CtlPageMetrics*>(out) = {};
                return 0;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    // The next child is looked up from the current one after visit returns, so visit must not
    // destroy the child it was given.
    template <class Visit>
    void ForEachChild(Visit visit) const {
        for (FrameId id = FrameGetRelative(m_frameId, FRAME_REL_CHILD_FIRST); id;
             id = FrameGetRelative(m_frameId, FRAME_REL_CHILD_NEXT, id))
            visit(id, FrameGetChildCode(id));
    }
    template <class Visit>
    void ForEachTab(Visit visit) const {  // that is shown
        ForEachChild([&](FrameId id, i32 code) {
            if (IsBtnCode(code) && FrameIsShown(id)) visit(id);
        });
    }

    // Counts hidden tabs too, because AddPage hides the first one: with only the shown ones
    // counted, a second page would still give 1 and the tabs would stay hidden.
    bool CtlPageTabsHidden() const {
        u32 tabs = 0;
        ForEachChild([&](FrameId, i32 code) { tabs += IsBtnCode(code); });
        return m_styles & CTL_PAGE_STYLE_AUTO_HIDE_TABS && tabs < 2;
    }

    CtlPageMetrics GetMetrics(bool tabsHidden) const {
        return CtlAsk<CtlPageMetrics>(m_frameId, CTL_PAGE_MSG_GET_METRICS, tabsHidden);
    }

    // ---- Pages ----

    void AddPage(const CtlPageCreate& item, FrameId* itemFrame) {
        ASSERT(!IsBtnCode(item.code));
        const FrameId id = m_frameId;
        // Asked before FrameCreate, as the new page would itself be a child afterwards.
        const bool isFirst = !FrameGetRelative(id, FRAME_REL_CHILD_FIRST);
        const FrameId pageId =
            FrameCreate(id, item.styles | FRAME_STYLE_PARENT_SIZE, item.code, item.proc, item.createParam);
        if (itemFrame) *itemFrame = pageId;
        if (!FrameIsValid(pageId)) return;
        FrameShow(pageId, false);
        const FrameId btnId = FrameCreate(id, CTL_BTN_STYLE_CLICK_ON_PRESS | FRAME_STYLE_PARENT_LAYOUT, ~item.code,
                                          CtlBtnProc, item.codedCaption);
        FrameSetLayer(btnId, LAYER_BEHIND);

        const bool hidesTabs = m_styles & CTL_PAGE_STYLE_AUTO_HIDE_TABS;
        // Asked once both children exist, so that the new tab counts: with auto-hide, the second
        // page raises the count to 2 and the skin hears that the tabs are visible.
        const CtlPageMetrics metrics = GetMetrics(CtlPageTabsHidden());
        // The result of FrameSubclass is kept because the loop below needs it to swap the class
        // through FrameSetSubclass.
        FrameSetUserData(btnId, FrameSubclass(btnId, metrics.btnProc));
        FrameSetUserData(pageId, FrameSubclass(pageId, metrics.pageProc));
        if (isFirst) {
            CtlPageSelect(item.code, false);
            if (hidesTabs) FrameShow(btnId, false);
        } else if (hidesTabs) {
            // The tabs may have come just now, and with them another look of the older pages.
            ForEachChild([&](FrameId childId, i32 code) {
                if (childId == pageId || childId == btnId) return;
                FrameSetSubclass(childId, FrameGetUserData(childId).Value(),
                                 IsBtnCode(code) ? metrics.btnProc : metrics.pageProc);
                if (IsBtnCode(code)) FrameShow(childId, true);
            });
        }
        FrameInvalidate(id);
        FrameInvalidateLayout(id);
    }

    // The page must exist, as m_code is used later to find its frame and its tab. Selecting the
    // current page returns early and so sends no notification.
    void CtlPageSelect(i32 code, bool notify) {
        ASSERT(!IsBtnCode(code));
        if (code == m_code) return;
        const FrameId id = m_frameId, pageId = FrameGetChild(id, code);
        ASSERT(pageId);
        const auto show = [id](i32 pageCode, bool isShown) {
            FrameShow(FrameGetChild(id, pageCode), isShown);
            const FrameId btnId = FrameGetChild(id, ~pageCode);
            CtlBtnSetChecked(btnId, isShown);
            FrameSetLayer(btnId, isShown ? LAYER_IN_FRONT : LAYER_BEHIND);
        };
        if (m_code != NO_PAGE) show(m_code, false);
        m_code = code;
        show(code, true);
        FrameInvalidate(id);
        FrameInvalidateLayout(id);
        // With these styles the wanted size depends on which page is selected.
        if (m_styles & (CTL_PAGE_STYLE_FIT_HEIGHT | CTL_PAGE_STYLE_FIT_WIDTH)) FrameInvalidateSize(id);
        FrameActivate(pageId);
        if (notify) FrameNotify(id, CTL_PAGE_NOTIFY_SELECT, code);
    }

    void OnNotify(const FrameMsgNotify& notify) {
        if (!IsBtnCode(notify.childCode)) {
            // Lives on the stack, so the receiver must not keep the pointer after the call.
            const CtlPageNotification page{notify.childCode, notify.notifyId, notify.param};
            FrameNotify(m_frameId, CTL_PAGE_NOTIFY_PAGE, &page);
        } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            CtlPageSelect(~notify.childCode, true);
        }
    }

    // ---- Layout ----

    // The widest tabs shrink until all fit.
    f32 LimitTabWidth(f32 available, f32 spacing) const {
        // Each pass lowers the limit to the next smaller width, or returns an equal share if that
        // is no smaller. Take widths 100, 60 and 40, no spacing and 150 available: limit 60 still
        // sums to 160, the next width is 40, and the share of 50 is returned, giving 50 + 50 + 40
        // = 140. Without tabs the sum is 0 and the first pass returns.
        f32 limit = std::numeric_limits<f32>::infinity();
        for (;;) {
            f32 sum = 0, widest = 0, count = 0;
            ForEachTab([&](FrameId id) {
                const f32 width = std::min(FrameGetIdealSize(id).width, limit);
                sum += width + spacing;
                ++count;
                if (width < limit) widest = std::max(widest, width);
            });
            if (sum <= available) return limit;
            limit = widest;
            if (available / count >= limit) return available / count;
        }
    }

    void OnLayout(Size2f size) {
        const bool tabsHidden = CtlPageTabsHidden();
        // y grows upwards, so the tabs start at the top and the pages stand at the origin. With a
        // height of 200, tabs of 20 and no gap, one row leaves 180 for the page and two rows leave
        // 160.
        f32 pageHeight = size.height;
        u32 rows = 0;
        if (!tabsHidden) {
            const CtlPageMetrics metrics = GetMetrics(tabsHidden);
            const bool wraps = m_styles & CTL_PAGE_STYLE_WRAP_TABS;
            const f32 limit = wraps ? std::numeric_limits<f32>::infinity()
                                    : LimitTabWidth(std::max(0.0f, size.width - metrics.tabStart), metrics.tabSpacing);
            Coord2f place{metrics.tabStart, size.height - metrics.tabHeight};
            rows = 1;
            ForEachTab([&](FrameId id) {
                const f32 width = std::max(metrics.tabMinWidth, std::min(FrameGetIdealSize(id).width, limit));
                // The first tab of a row stays there even if it is too wide; otherwise an empty
                // row would come before it.
                if (wraps && place.x > metrics.tabStart && place.x + width + metrics.tabSpacing > size.width) {
                    place = {metrics.tabStart, place.y - metrics.tabHeight};
                    ++rows;
                }
                FrameSetRect(id, place, {width, metrics.tabHeight});
                place.x += width + metrics.tabSpacing;
            });
            pageHeight = place.y - metrics.gap;
        }
        // A size of 0 would be the page's own.
        const Size2f pageSize{std::max(1.0f, size.width), std::max(1.0f, pageHeight)};
        ForEachChild([&](FrameId id, i32 code) {
            if (!IsBtnCode(code)) FrameSetRect(id, {}, pageSize);
        });
        // OnMeasure reckons with the stored row count, so a change calls for a new measure.
        if (CtlChange(&m_tabRows, rows) && m_styles & CTL_PAGE_STYLE_WRAP_TABS) FrameInvalidateSize(m_frameId);
    }

    void OnMeasure(const FrameMsgMeasure& measure) const {
        Size2f size, current;
        ForEachChild([&](FrameId id, i32 code) {
            if (IsBtnCode(code)) return;
            // Hidden pages are measured too, as the size must hold the largest in each direction.
            // Pages of 200 x 100 and 150 x 300 ask for 200 x 300; with the first selected and
            // CTL_PAGE_STYLE_FIT_HEIGHT it is 200 x 100.
            const Size2f page = FrameMeasure(id, measure.maxSize);
            size = {std::max(size.width, page.width), std::max(size.height, page.height)};
            if (code == m_code) current = page;
        });
        if (m_styles & CTL_PAGE_STYLE_FIT_HEIGHT) size.height = current.height;
        if (m_styles & CTL_PAGE_STYLE_FIT_WIDTH) size.width = current.width;
        if (const bool tabsHidden = CtlPageTabsHidden(); !tabsHidden) {
            const CtlPageMetrics metrics = GetMetrics(tabsHidden);
            // Before the first layout m_tabRows is 0 and counts as one row.
            size.height += metrics.gap + metrics.tabHeight * static_cast<f32>(std::max(1u, m_tabRows));
        }
        *measure.size = size;
    }

    const FrameId m_frameId;
    const u32 m_styles;
    i32 m_code = NO_PAGE;
    u32 m_tabRows = 0;  // at the last layout
};

}  // namespace

u32 CtlPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CPage>(hdr, msg, out);
}

FrameId CtlPageAddPage(FrameId frameId, const CtlPageCreate& page) {
    return CtlAsk<FrameId>(frameId, CTL_PAGE_MSG_ADD_PAGE, &page);
}
void CtlPageDisablePage(FrameId frameId, i32 pageCode) {
    FrameSendMsg(frameId, CTL_PAGE_MSG_DISABLE_PAGE, pageCode);
}
void CtlPageEnablePage(FrameId frameId, i32 pageCode) {
    FrameSendMsg(frameId, CTL_PAGE_MSG_ENABLE_PAGE, pageCode);
}
i32 CtlPageGetSelectedPage(FrameId frameId) {
    return CtlAsk<i32>(frameId, CTL_PAGE_MSG_GET_SELECTED_PAGE);
}
FrameId CtlPageGetPageFrame(FrameId frameId, i32 pageCode) {
    return CtlAsk<FrameId>(frameId, CTL_PAGE_MSG_GET_PAGE_FRAME, pageCode);
}
i32 CtlPageGetPageCode(FrameId frameId, i32 btnCode) {
    return CtlAsk<i32>(frameId, CTL_PAGE_MSG_GET_PAGE_CODE, btnCode);
}
// Asks for a u32 because the handler writes a u32 through out; a bool would be too small for it.
bool CtlPageIsPageEnabled(FrameId frameId, i32 pageCode) {
    return CtlAsk<u32>(frameId, CTL_PAGE_MSG_IS_PAGE_ENABLED, pageCode);
}
void CtlPageSelectPage(FrameId frameId, i32 pageCode) {
    FrameSendMsg(frameId, CTL_PAGE_MSG_SELECT_PAGE, pageCode);
}
