/*
 * Turns the mouse, the keys and scroll requests into notifications for the owner of a scroll bar.
 * User input and animation don't change m_pos: they only notify, and the owner has to answer with
 * CTL_SCROLL_MSG_SET_POS. CtlScrollThumbMetrics works out the geometry shared by drawing, hit
 * tests and dragging, from the size stored at the last layout. A press records m_element, m_anchor
 * and m_grab; moves and the repeat timer work with them until the button is released.
 */
#include "Frame/Controls/CtlScroll.h"

#include <optional>

#include "Base/Math.h"
#include "Frame/Controls/CtlInternal.h"

namespace {

constexpr f32 THICKNESS = 12;
constexpr f32 LEAST_THUMB = 32;
constexpr u32 REPEAT_TIMER = 0;
constexpr f32 FIRST_REPEAT_SECONDS = 0.5f;
constexpr f32 REPEAT_SECONDS = 0.1f;
constexpr f32 SMOOTH_SECONDS = 0.08f;
constexpr u32 THUMB_LAYERS = 1 << FRAME_IMAGE_LAYER;

// Places along the bar count from its upper or left end. That end has the arrow back.
class CScroll {
public:
    CScroll(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}

    void OnCreate(FrameParam) {}

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW_PART: {
                constexpr GrColor COLORS[] = {0, 0xFF606060, 0xFF606060, 0xFFC8C8C8, 0xFF808080};
                const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
                // Entry 0 is a filler, as part 0 is refused. Parts beyond the table go on to
                // FrameDefProc.
                if (!part.part || part.part >= arrsize(COLORS)) break;
                CtlDrawColorPart(m_frameId, part, COLORS[part.part]);
                return 0;
            }
            case FRAME_MSG_DRAW:
                OnDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_GAMEPAD_TARGET: {
                const Rect4f arrow = GetRect(m_length - GetArrowLength(), m_length);
                static_cast<FrameGamepadTarget*>(out)->point = {(arrow.left + arrow.right) / 2,
                                                                (arrow.bottom + arrow.top) / 2};
                break;
            }
            case FRAME_MSG_KEY_DOWN:
                if (OnKey(static_cast<const FrameMsgKey*>(msg)->key)) return 0;
                break;
            case FRAME_MSG_MOUSE_DOWN: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                // A press counts only while no other button is down, whereas a drag goes on if
                // another one joins.
                if (mouse.buttonState == 1) OnPress(Along(mouse.point));
                break;
            }
            case FRAME_MSG_MOUSE_MOVE: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (mouse.buttonState & 1) OnMove(Along(mouse.point));
                break;
            }
            case FRAME_MSG_MOUSE_UP:
                if (static_cast<const FrameMsgMouse*>(msg)->button) break;
                // From here on the thumb is placed by m_pos again and not by the pointer, so it
                // may jump and needs the redraw.
                m_element = CTL_SCROLL_ELEMENT_NONE;
                FrameInvalidate(m_frameId);
                FrameKillTimer(m_frameId, REPEAT_TIMER);
                break;
            case FRAME_MSG_LAYOUT:
                m_size = static_cast<const FrameMsgLayout*>(msg)->size;
                m_length = IsHorizontal() ? m_size.width : m_size.height;
                break;
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case FRAME_MSG_TIMER:
                if (static_cast<const FrameMsgTimer*>(msg)->code != REPEAT_TIMER) break;
                // The first repeat comes 0.5 s after the press, the later ones 0.1 s apart.
                FrameSetTimer(m_frameId, REPEAT_TIMER, REPEAT_SECONDS);
                CtlScrollFireElement();
                break;
            case FRAME_MSG_UPDATE:
                OnUpdate(static_cast<const FrameMsgUpdate*>(msg)->elapsed);
                break;
            case CTL_SCROLL_MSG_GET_ELEMENT:
                *static_cast<u32*>(out) = m_element;
                break;
            case CTL_SCROLL_MSG_GET_PAGE_SIZE:
                *static_cast<u32*>(out) = m_pageSize;
                break;
            case CTL_SCROLL_MSG_GET_POS:
                *static_cast<u32*>(out) = m_pos;
                break;
            case CTL_SCROLL_MSG_GET_RANGE:
                *static_cast<CtlScrollRange*>(out) = m_range;
                break;
            case CTL_SCROLL_MSG_SMOOTH_SCROLL:
                SmoothScroll(static_cast<i32>(FrameParam(msg).Value()));
                break;
            case CTL_SCROLL_MSG_ENSURE_VISIBLE:
                EnsureVisible(*static_cast<const CtlScrollSpan*>(msg));
                break;
            case CTL_SCROLL_MSG_SET_PAGE_SIZE:
                // A page size of 0 would put GetLastPos one past the end of the range.
                m_pageSize = std::max(FrameParam(msg).Value(), 1u);
                // The limits have moved, so the old position is clamped anew.
                SetPos(m_pos);
                break;
            case CTL_SCROLL_MSG_SET_POS:
                SetPos(FrameParam(msg).Value());
                break;
            case CTL_SCROLL_MSG_SET_RANGE: {
                const auto& range = *static_cast<const CtlScrollRange*>(msg);
                ASSERT(range.max >= range.min);
                m_range = range;
                SetPos(m_pos);
                break;
            }
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    bool IsHorizontal() const { return m_styles & CTL_SCROLL_STYLE_HORIZONTAL; }
    bool IsReversed() const { return m_styles & CTL_SCROLL_STYLE_REVERSED; }

    // ---- Positions ----

    u64 GetCount() const { return u64{m_range.max} - m_range.min + 1; }
    // The last position that still shows a full page: range 0 to 99 with pages of 10 gives 90. If
    // the page holds everything, only the start of the range is left. GetCount is 64 bits wide
    // because the full u32 range has one entry more than a u32 can express.
    u32 GetLastPos() const { return m_pageSize < GetCount() ? m_range.max - m_pageSize + 1 : m_range.min; }
    // Takes an f64, which holds each u32 exactly and also places below 0 or beyond the range.
    u32 ClampPos(f64 pos) const {
        return static_cast<u32>(std::clamp(std::round(pos), f64{1} * m_range.min, f64{1} * GetLastPos()));
    }
    // Its own inverse, so it serves both drawing and dragging. With range 0 to 99 and pages of 10,
    // 20 becomes 70 and 70 becomes 20.
    u32 Mirror(u32 pos) const { return IsReversed() ? m_range.min + (GetLastPos() - pos) : pos; }

    void SetPos(u32 pos) {
        // Sends no notification, so the owner can set the position in answer to one without
        // starting a loop.
        m_pos = std::clamp(pos, m_range.min, GetLastPos());
        FrameInvalidateLayers(m_frameId, THUMB_LAYERS);
    }

    void Notify(u32 notifyId) const {
        if (IsReversed()) {
            constexpr u32 OTHERS[] = {CTL_SCROLL_NOTIFY_LINE_BACK, CTL_SCROLL_NOTIFY_LINE_FORWARD,
                                      CTL_SCROLL_NOTIFY_PAGE_BACK, CTL_SCROLL_NOTIFY_PAGE_FORWARD};
            // Swaps forward and back. The index relies on consecutive ids in the order line
            // forward, line back, page forward, page back, so position notifications must not come
            // through here.
            notifyId = OTHERS[notifyId - CTL_SCROLL_NOTIFY_LINE_FORWARD];
        }
        FrameNotify(m_frameId, notifyId);
    }

    void EnsureVisible(const CtlScrollSpan& span) const {
        const bool isAbove = span.first < m_pos;
        const bool isBelow = span.end > u64{m_pos} + m_pageSize;
        // Both false: the span is in view already. Both true: it sticks out at both ends, and no
        // move would show more of it.
        if (isAbove == isBelow) return;
        const bool fits = f64{1} * span.end - span.first <= m_pageSize;
        // Takes the shortest way. At position 20 with pages of 10, the span 35 to 38 gives 28 and
        // 5 to 8 gives 5. A span longer than the page shows its nearer end: 5 to 25 gives 15, 25
        // to 45 gives 25.
        const f64 pos = isAbove == fits ? f64{1} * span.first : f64{1} * span.end - m_pageSize;
        FrameNotify(m_frameId, CTL_SCROLL_NOTIFY_POSITION, ClampPos(pos));
    }

    // ---- Animation ----

    void SmoothScroll(i32 delta) {
        const f32 pos = static_cast<f32>(m_pos);
        if (!m_smooth) {
            m_smooth = {SMOOTH_SECONDS, pos, pos, 0};
            FrameSubscribeMsg(m_frameId, FRAME_MSG_UPDATE);
        } else if (ClampPos(m_smooth->value) != m_pos) {
            // m_pos isn't where the run left off, so the run goes on from m_pos.
            m_smooth->value = pos;
        }
        // Adds to the old target and not to m_pos, so quick calls add up: from 0, three calls with
        // 3 aim at 9.
        m_smooth->target = static_cast<f32>(ClampPos(f64{m_smooth->target} + delta));
    }

    void OnUpdate(f32 elapsed) {
        if (!m_smooth) {
            // Reached at the first update after a run has ended or a press has cut it short.
            FrameUnsubscribeMsg(m_frameId, FRAME_MSG_UPDATE);
            return;
        }
        MathSmoothDamp(*m_smooth, elapsed);
        const u32 pos = ClampPos(m_smooth->value);
        // The run ends before the owner is notified, so a smooth scroll started in answer isn't
        // wiped out.
        if (pos == ClampPos(m_smooth->target)) m_smooth.reset();
        FrameNotify(m_frameId, CTL_SCROLL_NOTIFY_POSITION, pos);
    }

    // ---- Where things are ----

    f32 Along(Coord2f point) const { return IsHorizontal() ? point.x : m_length - point.y; }

    // Places count downwards but y grows upwards: in a standing bar 200 long, places 0 to 12 lie
    // at y 188 to 200.
    Rect4f GetRect(f32 start, f32 end) const {
        return IsHorizontal() ? Rect4f{start, 0, end, m_size.height}
                              : Rect4f{0, m_length - end, m_size.width, m_length - start};
    }

    CtlScrollMetrics GetMetrics() const { return CtlAsk<CtlScrollMetrics>(m_frameId, CTL_SCROLL_MSG_GET_METRICS); }

    f32 GetArrowLength() const {
        const f32 length = GetMetrics().arrowLength;
        // Without a length from the metrics the arrows are square. Half the bar is the limit, so
        // that the track can't get a negative length.
        return std::min(length > 0 ? length : IsHorizontal() ? m_size.height : m_size.width, m_length / 2);
    }

    struct Thumb {
        f32 trackStart, trackEnd;
        f32 start, length;
        f32 step;  // from one position to the next; 0: everything is seen
    };

    // A bar 224 long with arrows of 12 has a track of 200. Range 0 to 99 with pages of 10 gives a
    // thumb of 20, raised to 32, and a step of (200 - 32) / 90, about 1.87. At position 90 the
    // thumb starts at 12 + 168 = 180 and ends at 212, exactly where the track ends. If the page
    // holds everything, the thumb fills the track.
    Thumb CtlScrollThumbMetrics() const {
        const f32 arrow = GetArrowLength();
        Thumb thumb{arrow, m_length - arrow, arrow, m_length - 2 * arrow, 0};
        const f32 track = thumb.length, count = static_cast<f32>(GetCount());
        if (m_pageSize < GetCount()) {
            thumb.length = track * static_cast<f32>(m_pageSize) / count;
            if (thumb.length < LEAST_THUMB) thumb.length = std::min(track / 2, LEAST_THUMB);
            thumb.step = (track - thumb.length) / (count - static_cast<f32>(m_pageSize));
        }
        // A dragged thumb follows the pointer and doesn't snap to positions. The inner max keeps
        // the lower bound of std::clamp from exceeding the upper one.
        if (m_element == CTL_SCROLL_ELEMENT_THUMB)
            thumb.start = std::clamp(m_anchor - m_grab, arrow, std::max(arrow, thumb.trackEnd - thumb.length));
        else
            thumb.start += thumb.step * static_cast<f32>(Mirror(m_pos) - m_range.min);
        return thumb;
    }

    u32 CtlScrollHitTest(const Thumb& thumb, f32 place) const {
        if (place < 0 || place > m_length) return CTL_SCROLL_ELEMENT_NONE;
        if (place < thumb.trackStart) return CTL_SCROLL_ELEMENT_BACK;
        if (place > thumb.trackEnd) return CTL_SCROLL_ELEMENT_FORWARD;
        if (place < thumb.start) return CTL_SCROLL_ELEMENT_TRACK_BACK;
        if (place > thumb.start + thumb.length) return CTL_SCROLL_ELEMENT_TRACK_FORWARD;
        return CTL_SCROLL_ELEMENT_THUMB;
    }

    // Reverses the step of CtlScrollThumbMetrics: with a track from 12 and a step of about 1.87, a
    // thumb start of 96 gives 84 / 1.87, rounded to 45. A step of 0 must not be divided by.
    u32 CtlScrollPosFromDrag(const Thumb& thumb, f32 anchor) const {
        if (thumb.step <= 0) return m_range.min;
        return Mirror(ClampPos(m_range.min + f64{(anchor - m_grab - thumb.trackStart) / thumb.step}));
    }

    // ---- The pointer and the keys ----

    void OnPress(f32 place) {
        // Otherwise a running animation would go on moving the position during the press.
        m_smooth.reset();
        m_anchor = place;
        // Measured before m_element changes, so the thumb lies where m_pos puts it. m_grab then
        // keeps the pointer on the same spot of the thumb during the drag.
        const Thumb thumb = CtlScrollThumbMetrics();
        m_element = CtlScrollHitTest(thumb, place);
        m_grab = place - thumb.start;
        FrameInvalidate(m_frameId);
        if (m_element == CTL_SCROLL_ELEMENT_NONE || m_element == CTL_SCROLL_ELEMENT_THUMB) return;
        FrameRestartTimer(m_frameId, REPEAT_TIMER, FIRST_REPEAT_SECONDS);
        CtlScrollFireElement();
    }

    // Rests while the pointer has left what was pressed, or the thumb has come to it.
    void CtlScrollFireElement() const {
        // Tests the latest m_anchor. m_element and the timer stay as they are, so the repeats
        // resume when the pointer comes back.
        if (CtlScrollHitTest(CtlScrollThumbMetrics(), m_anchor) != m_element) return;
        switch (m_element) {
            case CTL_SCROLL_ELEMENT_FORWARD:
                Notify(CTL_SCROLL_NOTIFY_LINE_FORWARD);
                break;
            case CTL_SCROLL_ELEMENT_BACK:
                Notify(CTL_SCROLL_NOTIFY_LINE_BACK);
                break;
            case CTL_SCROLL_ELEMENT_TRACK_FORWARD:
                Notify(CTL_SCROLL_NOTIFY_PAGE_FORWARD);
                break;
            case CTL_SCROLL_ELEMENT_TRACK_BACK:
                Notify(CTL_SCROLL_NOTIFY_PAGE_BACK);
                break;
            default:
                ASSERT_SWITCH(m_element);
        }
    }

    void OnMove(f32 place) {
        // Stored even without a drag, because CtlScrollFireElement tests it at each repeat.
        const f32 oldAnchor = std::exchange(m_anchor, place);
        if (m_element != CTL_SCROLL_ELEMENT_THUMB) return;
        FrameInvalidateLayers(m_frameId, THUMB_LAYERS);
        const Thumb thumb = CtlScrollThumbMetrics();
        const u32 pos = CtlScrollPosFromDrag(thumb, place);
        // Compares two pointer places and not m_pos, so an owner that hasn't followed isn't told
        // the same position at each move.
        if (pos != CtlScrollPosFromDrag(thumb, oldAnchor)) FrameNotify(m_frameId, CTL_SCROLL_NOTIFY_POSITION, pos);
    }

    bool OnKey(u32 key) const {
        switch (key) {
            case KEY_DOWN:
            case KEY_RIGHT:
                Notify(CTL_SCROLL_NOTIFY_LINE_FORWARD);
                return true;
            case KEY_LEFT:
            case KEY_UP:
                Notify(CTL_SCROLL_NOTIFY_LINE_BACK);
                return true;
            case KEY_PAGE_DOWN:
                Notify(CTL_SCROLL_NOTIFY_PAGE_FORWARD);
                return true;
            case KEY_PAGE_UP:
                Notify(CTL_SCROLL_NOTIFY_PAGE_BACK);
                return true;
            default:
                return false;
        }
    }

    // ---- Looks ----

    void OnDraw(const FrameMsgDraw& draw) const {
        const Thumb thumb = CtlScrollThumbMetrics();
        const auto drawPart = [&](u32 part, f32 start, f32 end, u32 layer) {
            const Rect4f rect = GetRect(start, end);
            // Parts without extent are skipped, such as the track when the arrows take up the
            // whole bar.
            if (CtlIsLayer(draw, layer) && !MathRectIsEmpty(rect)) FrameDrawPart(m_frameId, part, 0, rect, layer);
        };
        if (!(m_styles & CTL_SCROLL_STYLE_ARROWS_ONLY)) {
            drawPart(CTL_SCROLL_PART_THUMB, thumb.start, thumb.start + thumb.length, FRAME_IMAGE_LAYER);
            drawPart(CTL_SCROLL_PART_TRACK, thumb.trackStart, thumb.trackEnd, FRAME_BOX_LAYER);
        }
        drawPart(CTL_SCROLL_PART_BACK, 0, thumb.trackStart, FRAME_BOX_LAYER);
        drawPart(CTL_SCROLL_PART_FORWARD, thumb.trackEnd, m_length, FRAME_BOX_LAYER);
    }

    void OnMeasure(const FrameMsgMeasure& measure) const {
        const CtlScrollMetrics metrics = GetMetrics();
        const f32 across = metrics.thickness > 0 ? metrics.thickness : THICKNESS;
        f32 along = 2 * (metrics.arrowLength > 0 ? metrics.arrowLength : THICKNESS);
        // With arrows only, their own length is enough, 2 * 12 = 24 without metrics; otherwise the
        // bar wants the whole length on offer.
        if (!(m_styles & CTL_SCROLL_STYLE_ARROWS_ONLY))
            along = std::max(along, IsHorizontal() ? measure.maxSize.width : measure.maxSize.height);
        *measure.size = IsHorizontal() ? Size2f{along, across} : Size2f{across, along};
    }

    const FrameId m_frameId;
    const u32 m_styles;
    Size2f m_size;
    f32 m_length = 0;
    CtlScrollRange m_range;
    u32 m_pageSize = 1;
    u32 m_pos = 0;
    u32 m_element = CTL_SCROLL_ELEMENT_NONE;
    f32 m_anchor = 0;                          // the pointer at its last press or move
    f32 m_grab = 0;                            // from the start of the thumb to the pointer that drags it
    std::optional<TSmoothDamp<f32>> m_smooth;  // while it moves by itself
};

}  // namespace

u32 CtlScrollProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CScroll>(hdr, msg, out);
}

u32 CtlScrollGetElement(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_SCROLL_MSG_GET_ELEMENT);
}
u32 CtlScrollGetPageSize(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_SCROLL_MSG_GET_PAGE_SIZE);
}
u32 CtlScrollGetPos(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_SCROLL_MSG_GET_POS);
}
CtlScrollRange CtlScrollGetRange(FrameId frameId) {
    return CtlAsk<CtlScrollRange>(frameId, CTL_SCROLL_MSG_GET_RANGE);
}
void CtlScrollSmoothScroll(FrameId frameId, i32 delta) {
    FrameSendMsg(frameId, CTL_SCROLL_MSG_SMOOTH_SCROLL, delta);
}
// end is exclusive: entries 5 to 7 are first 5 and end 8.
void CtlScrollEnsureVisible(FrameId frameId, u32 first, u32 end) {
    const CtlScrollSpan span{first, end};
    FrameSendMsg(frameId, CTL_SCROLL_MSG_ENSURE_VISIBLE, &span);
}
void CtlScrollSetPageSize(FrameId frameId, u32 pageSize) {
    FrameSendMsg(frameId, CTL_SCROLL_MSG_SET_PAGE_SIZE, pageSize);
}
void CtlScrollSetPos(FrameId frameId, u32 pos) {
    FrameSendMsg(frameId, CTL_SCROLL_MSG_SET_POS, pos);
}
void CtlScrollSetRange(FrameId frameId, u32 min, u32 max) {
    const CtlScrollRange range{min, max};
    FrameSendMsg(frameId, CTL_SCROLL_MSG_SET_RANGE, &range);
}
bool CtlScrollIsNeeded(FrameId frameId) {
    const CtlScrollRange range = CtlScrollGetRange(frameId);
    // In 64 bits, as the full u32 range plus 1 would wrap to 0. Range 0 to 9 with pages of 10
    // needs no bar.
    return CtlScrollGetPageSize(frameId) < u64{range.max} - range.min + 1;
}
