/*
 * Shows one page of an input method's conversions in a popup and turns clicks back into commands
 * for that method. The edit control sends a record, and SetCandidates spreads it over children
 * that were made once in CreateChildren: ten candidate items, two page buttons, a scroll bar and a
 * counter. Nothing turns the page here. OnNotify and Scroll only ask the input method, and the
 * page changes when the next record arrives. Slot, page start and direction are kept between
 * records because notifications and layout need them. Measure and Arrange share VisitSide, so both
 * count the same side children.
 */
#include "Frame/Controls/CtlImeCand.h"

#include <algorithm>
#include <string>

#include "Event/OsInput.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlPacked.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Graphics/GrDevice.h"

namespace {

// Child codes. The candidates take 2 to 11 in between, so a slot is the child code less
// CHILD_CANDIDATE_FIRST, and a new child must stay out of that range or OnNotify takes it for a
// candidate.
constexpr i32 CHILD_NEXT = 0, CHILD_PREVIOUS = 1, CHILD_SCROLL = 13, CHILD_COUNTER = 14;
constexpr GrColor BACKGROUND = 0x80000000;
constexpr u32 MAX_CANDIDATES = CHILD_CANDIDATE_TERM - CHILD_CANDIDATE_FIRST;

class CImeCand {
public:
    CImeCand(const FrameHdr* hdr) : m_frameId(hdr->frameId) {}
    void OnCreate(FrameParam) {}
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    struct SideChild {  // at the right edge, from there to the left
        FrameId frameId;
        f32 gap;
    };

    // The defaults are filled in before the message goes out, so a skin overwrites just the fields
    // it cares about. The result isn't kept: each call asks again. The procedures matter only in
    // CreateChildren, the gaps and widths at each layout or record.
    CtlImeCandMetrics GetMetrics() const;
    FrameId Child(i32 code) const { return FrameGetChild(m_frameId, code); }
    void CreateChildren();
    void SetCandidates(const FrameMsgImeCandidates& candidates);
    void ShowCounter(const FrameMsgImeCandidates& candidates, u32 pageSize);
    void Select(i32 slot);
    void OnNotify(const FrameMsgNotify& notify);
    void Scroll(u32 notifyId, i32 position);
    // Calls visit for the shown side children from right to left. Arrange and Measure must both go
    // through here, or the window would be sized for other children than are placed in it.
    template <class Visitor>
    void VisitSide(Visitor visit) const;
    void Arrange(Size2f size) const;
    Size2f Measure(Size2f maxSize) const;

    const FrameId m_frameId;
    // Index of the page's first candidate among all of them, as of the last record. It turns a
    // clicked slot into the index that the input method expects.
    i32 m_pageStart = 0;
    // Slot on the page, not an index among all candidates; -1 while none is selected or the
    // selected one is on another page.
    i32 m_selectedSlot = -1;
    bool m_isVertical = false;
};

u32 CImeCand::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (CtlIsLayer(draw, FRAME_BACKGROUND_LAYER))
                CtlAddColor(m_frameId, draw.frameRect, BACKGROUND, FRAME_BACKGROUND_LAYER);
            break;
        }
        case FRAME_MSG_POST_CREATE:
            CreateChildren();
            break;
        case FRAME_MSG_NOTIFY:
            OnNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_LAYOUT:
            Arrange(static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = Measure(measure.maxSize);
            break;
        }
        case CTL_IME_CAND_MSG_SET_CANDIDATES:
            SetCandidates(*static_cast<const FrameMsgImeCandidates*>(msg));
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

CtlImeCandMetrics CImeCand::GetMetrics() const {
    CtlImeCandMetrics metrics{CtlImeCandNextBtnProc, CtlImeCandPrevBtnProc, CtlImeCandItemProc, CtlScrollProc,
                              CtlTextProc};
    FrameSendMsg(m_frameId, CTL_IME_CAND_MSG_GET_METRICS, {}, &metrics);
    return metrics;
}

void CImeCand::CreateChildren() {
    constexpr u32 ITEM_STYLES =
        CTL_TEXT_SELECTABLE_STYLE_SINGLE_LINE | FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
    const CtlImeCandMetrics metrics = GetMetrics();
    FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, CHILD_NEXT, metrics.nextProc);
    FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, CHILD_PREVIOUS, metrics.previousProc);
    // All ten items exist from the start. SetCandidates shows, hides and refills them, so a new
    // record never creates or destroys a frame.
    for (i32 code = CHILD_CANDIDATE_FIRST; code < CHILD_CANDIDATE_TERM; ++code)
        FrameCreate(m_frameId, ITEM_STYLES, code, metrics.itemProc);
    FrameCreate(m_frameId, 0, CHILD_SCROLL, metrics.scrollProc);
    FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_BOTTOM, CHILD_COUNTER, metrics.counterProc);
}

// ---- Candidates ----

// The numbers come from a program of the desktop, so none of them is taken for granted.
void CImeCand::SetCandidates(const FrameMsgImeCandidates& candidates) {
    const CtlImeCandMetrics metrics = GetMetrics();
    const f32 numberWidth = candidates.vertical ? metrics.verticalNumberWidth : metrics.numberWidth;
    // A page size of 12 is cut to 10 and the filled count with it, which keeps the slots within
    // the ten items. With a page size of 9 and 3 candidates on the page, 9 items are shown and 3
    // of them enabled.
    const u32 pageSize = std::min(candidates.pageSize, MAX_CANDIDATES),
              filled = std::min(candidates.pageCount, pageSize);
    // A negative selection means that the list can't be picked from by selection: the items are
    // then not selectable, the page buttons and the scroll bar are hidden, and the counter counts
    // pages.
    const bool hasSelection = candidates.selection >= 0;
    const bool isVertical = candidates.vertical;
    const i32 start = static_cast<i32>(candidates.pageStart);

    // Whoever is selected gives it up first: a text that can't be selected must not be.
    const i32 slot = candidates.selection - start;
    const bool isOnPage = hasSelection && slot >= 0 && slot < static_cast<i32>(filled);
    // If the same slot stays selected, neither this call nor the one after the loop does anything,
    // and the item keeps its selection while its text is replaced.
    if (m_selectedSlot >= 0 && !(isOnPage && slot == m_selectedSlot)) Select(-1);
    // The strings lie one after another in one buffer. CtlTakeString takes the front one off the
    // view, so the loop must go through the slots in order and take one string per filled slot.
    std::u16string_view strings(candidates.strings, candidates.bytes / sizeof(char16_t));
    for (u32 i = 0; i < MAX_CANDIDATES; ++i) {
        const FrameId itemId = Child(CHILD_CANDIDATE_FIRST + static_cast<i32>(i));
        // The buffer may hold fewer strings than pageCount promises. Once it is used up, the
        // remaining slots count as unfilled.
        const bool isFilled = i < filled && !strings.empty();
        const u32 label = candidates.firstLabel + i;
        // Unfilled slots of the page stay shown but disabled and without text, so they still take
        // part in Measure and Arrange. Slots past the page size are hidden and take no room.
        FrameShow(itemId, i < pageSize);
        FrameEnable(itemId, isFilled);
        CtlTextSelectableSetSelectable(itemId, hasSelection);
        // The tenth label is written as 0: with a firstLabel of 1, slot 9 gets label 10 and shows
        // 0. Other labels are shown as they are.
        CtlTextSelectableSetNumber(itemId, label == 10 ? 0 : static_cast<i32>(label), numberWidth);
        CtlTextSelectableSetText(itemId, isFilled ? std::u16string(CtlTakeString(&strings)).c_str() : nullptr);
    }
    // Has to wait for the loop, which has just made the items selectable and given them their new
    // texts.
    if (isOnPage && slot != m_selectedSlot) Select(slot);

    FrameShow(Child(CHILD_NEXT), hasSelection && !isVertical);
    FrameShow(Child(CHILD_PREVIOUS), hasSelection && !isVertical);
    FrameShow(Child(CHILD_SCROLL), hasSelection && isVertical);
    FrameShow(Child(CHILD_COUNTER), !isVertical);
    // Added in 64 bits so that large numbers can't wrap around and enable the button by mistake.
    // With a start of 9, 9 on the page and 20 in all, 18 < 20 leaves a next page.
    FrameEnable(Child(CHILD_NEXT), u64{candidates.pageStart} + candidates.pageCount < candidates.count);
    FrameEnable(Child(CHILD_PREVIOUS), candidates.pageStart);
    if (isVertical) {
        const FrameId scrollId = Child(CHILD_SCROLL);
        // The last position is count - 1. The lower bound of 1 keeps an empty list from wrapping
        // to the largest u32; its range becomes 0 to 0.
        CtlScrollSetRange(scrollId, 0, std::max(candidates.count, 1u) - 1);
        CtlScrollSetPageSize(scrollId, candidates.pageSize);
        CtlScrollSetPos(scrollId, candidates.pageStart);
    } else {
        // ShowCounter divides by the page size, so zero must not get through.
        ShowCounter(candidates, std::max(candidates.pageSize, 1u));
    }
    m_pageStart = start;
    // Measure and Arrange both branch on the direction, so a change of it makes the present layout
    // useless. The exchange stores the new value before the layout is invalidated.
    if (std::exchange(m_isVertical, isVertical) != isVertical) FrameInvalidateLayout(m_frameId);
}

// With a selection it shows the place among all candidates: selection 13 of 20 gives 14/20.
// Without one it shows pages: a start of 18, a page size of 9 and 20 candidates give 18 / 9 + 1 =
// 3 and, rounded up, 20 / 9 = 3, so 3/3. The page size must not be zero.
void CImeCand::ShowCounter(const FrameMsgImeCandidates& candidates, u32 pageSize) {
    u32 place = static_cast<u32>(candidates.selection) + 1, count = candidates.count;
    if (candidates.selection < 0) {
        place = candidates.pageStart / pageSize + 1;
        count = count / pageSize + (count % pageSize != 0);
    }
    // Two u32 of up to ten digits, the slash and the terminator need 22 characters.
    char16_t text[30];
    StrPrintf(text, u"%u/%u", place, count);
    CtlTextSetText(Child(CHILD_COUNTER), text);
}

// Moves the selection to a slot, or takes it away with -1. The old item is deselected before the
// new one is selected, and m_selectedSlot already holds the new slot while both messages are sent.
void CImeCand::Select(i32 slot) {
    const i32 old = std::exchange(m_selectedSlot, slot);
    if (old >= 0) FrameSendMsg(Child(CHILD_CANDIDATE_FIRST + old), CTL_TEXT_SELECTABLE_MSG_DESELECT);
    if (slot >= 0) FrameSendMsg(Child(CHILD_CANDIDATE_FIRST + slot), CTL_TEXT_SELECTABLE_MSG_SELECT);
}

void CImeCand::OnNotify(const FrameMsgNotify& notify) {
    const i32 code = notify.childCode;
    if (code >= CHILD_CANDIDATE_FIRST && code < CHILD_CANDIDATE_TERM) {
        if (notify.notifyId != CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE) return;
        // The input method counts from the start of the whole list: with a page start of 9, child
        // code 5 is slot 3 and candidate 12. The choice goes out before the list is closed.
        GrDeviceImeCommand({}, GR_IME_CHOOSE_CANDIDATE, 0,
                           static_cast<u32>(m_pageStart + code - CHILD_CANDIDATE_FIRST));
        GrDeviceImeCommand({}, GR_IME_CLOSE_CANDIDATES);
    } else if (code == CHILD_SCROLL) {
        Scroll(notify.notifyId, static_cast<i32>(notify.param.Value()));
    } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && code == CHILD_NEXT) {
        // The buttons act through the input layer instead of setting a page themselves, so
        // m_pageStart stays as it is until a new record comes.
        OsInputImeSendPageDown();
    } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && code == CHILD_PREVIOUS) {
        OsInputImeSendPageUp();
    }
}

void CImeCand::Scroll(u32 notifyId, i32 position) {
    const FrameId scrollId = Child(CHILD_SCROLL);
    // A page step is one less than the page size, so one candidate of the old page stays in view:
    // from 9 with a page size of 9, forward goes to 17 and back to 1.
    const i32 page = static_cast<i32>(CtlScrollGetPageSize(scrollId)) - 1;
    switch (notifyId) {
        case CTL_SCROLL_NOTIFY_LINE_FORWARD:
            position = m_pageStart + 1;
            break;
        case CTL_SCROLL_NOTIFY_LINE_BACK:
            position = m_pageStart - 1;
            break;
        case CTL_SCROLL_NOTIFY_PAGE_FORWARD:
            position = m_pageStart + page;
            break;
        case CTL_SCROLL_NOTIFY_PAGE_BACK:
            position = m_pageStart - page;
            break;
        // The one case that uses the position from the notification; the others replace it with a
        // step from m_pageStart.
        case CTL_SCROLL_NOTIFY_POSITION:
            break;
        default:
            return;
    }
    // Stepping back from the start gives a negative number, which would become a huge one as u32.
    // The command then sends what the scroll bar reports as its position, not the number computed
    // here.
    CtlScrollSetPos(scrollId, static_cast<u32>(std::max(position, 0)));
    GrDeviceImeCommand({}, GR_IME_SET_CANDIDATE_PAGE, 0, CtlScrollGetPos(scrollId));
}

// ---- Layout ----

template <class Visitor>
void CImeCand::VisitSide(Visitor visit) const {
    const CtlImeCandMetrics metrics = GetMetrics();
    // Starting at the right edge. Each gap lies to the left of its child, between it and whatever
    // comes next.
    const SideChild children[] = {{Child(CHILD_COUNTER), metrics.counterGap},
                                  {Child(CHILD_NEXT), 0},
                                  {Child(CHILD_PREVIOUS), metrics.previousGap},
                                  {Child(CHILD_SCROLL), metrics.scrollGap}};
    for (const SideChild& child : children) {
        // A hidden child takes neither width nor gap.
        if (FrameIsShown(child.frameId)) visit(child);
    }
}

void CImeCand::Arrange(Size2f size) const {
    // The side children go first, because what they leave over is the candidates' width. In a
    // width of 300, a counter of 30 starts at 270 and its gap of 6 leaves 264; a next button of 16
    // then takes 248 to 264.
    f32 right = size.width;
    VisitSide([&](const SideChild& child) {
        const f32 width = FrameMeasure(child.frameId, {right, size.height}).width;
        FrameSetRect(child.frameId, {right - width, 0}, {width, size.height});
        right = std::max(0.0f, right - width - child.gap);
    });
    f32 left = 0, top = size.height;
    for (i32 code = CHILD_CANDIDATE_FIRST; code < CHILD_CANDIDATE_TERM; ++code) {
        const FrameId itemId = Child(code);
        if (!FrameIsShown(itemId)) continue;
        if (m_isVertical) {
            // y grows upwards, so the first candidate hangs from the top edge: in a height of 60,
            // items of 18 start at 42, 24 and 6.
            const f32 height = FrameMeasure(itemId, {right, top}).height;
            FrameSetRect(itemId, {0, top - height}, {right, height});
            top = std::max(0.0f, top - height);
        } else {
            const f32 width = FrameMeasure(itemId, {right - left, size.height}).width;
            FrameSetRect(itemId, {left, 0}, {width, size.height});
            // Held at the side children's edge, so that items without room are offered a width of
            // zero instead of a negative one.
            left = std::min(left + width, right);
        }
    }
}

Size2f CImeCand::Measure(Size2f maxSize) const {
    Size2f size{m_isVertical ? GetMetrics().minVerticalWidth : 0, 0};
    for (i32 code = CHILD_CANDIDATE_FIRST; code < CHILD_CANDIDATE_TERM; ++code) {
        const FrameId itemId = Child(code);
        if (!FrameIsShown(itemId)) continue;
        const Size2f item = FrameMeasure(itemId, {maxSize.width, 0});
        // Below one another the heights add up and the widest item counts, from minVerticalWidth
        // up; side by side it is the other way round.
        size = m_isVertical ? Size2f{std::max(size.width, item.width), size.height + item.height}
                            : Size2f{size.width + item.width, std::max(size.height, item.height)};
    }
    // Runs after the items, since the side children are measured against the height that the items
    // need. They add width but no height.
    VisitSide([&](const SideChild& child) {
        size.width += child.gap;
        size.width += FrameMeasure(child.frameId, {maxSize.width - size.width, size.height}).width;
    });
    return size;
}

// ---- The children's procedures ----

u32 ArrowProc(const FrameHdr* hdr, const void* msg, void* out, const char16_t* caption) {
    // Names the button class as the base, so whatever isn't handled here goes through FrameDefProc
    // to CtlBtnProc. Both arrows share this and differ in the caption alone.
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlBtnProc;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_CREATE) CtlBtnSetPlainText(hdr->frameId, caption);
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

u32 CtlImeCandNextBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return ArrowProc(hdr, msg, out, u">");
}
u32 CtlImeCandPrevBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return ArrowProc(hdr, msg, out, u"<");
}

// A selectable text that changes one thing: its number is centred in the number column. The
// message is const, so a copy gets the extra flag and is passed down in its place; other messages
// go on untouched.
u32 CtlImeCandItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlTextSelectableProc;
        return 0;
    }
    if (hdr->msgId != CTL_TEXT_SELECTABLE_MSG_DRAW_NUMBER) return FrameDefProc(hdr, msg, out);
    FrameMsgText number = *static_cast<const FrameMsgText*>(msg);
    number.layoutFlags |= FRAME_TEXT_ALIGN_CENTER;
    return FrameDefProc(hdr, &number, out);
}

u32 CtlImeCandProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CImeCand, nullptr>(hdr, msg, out);
}
