/*
 * Draws a bar filled in proportion to a value and a maximum, with a caption that is either set or
 * made from these numbers. Changes and draws go out as messages from the control to itself, so
 * that a class on top can answer them; otherwise OnMsg does. Update messages drive Animate, which
 * moves the value in whole steps and sends a notification at the end. The functions after the
 * class wrap the messages and provide the quarter turn for standing bars.
 */
#include "Frame/Controls/CtlProgress.h"

#include "Base/Math.h"
#include "Frame/Controls/CtlInternal.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"

namespace {

// With a text height of 20 the caption needs a bar at least 17 high.
constexpr f32 LEAST_TEXT_SPACE = 0.85f;  // of a line: a lower bar has no caption
constexpr f32 HEIGHT_IN_LINES = 1.5f;

class CProgress {
public:
    CProgress(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}

    void OnCreate(FrameParam) {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW:
                OnDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_MEASURE: {
                const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
                *measure.size = {measure.maxSize.width, HEIGHT_IN_LINES * FrameGetTextHeight(m_frameId)};
                break;
            }
            case FRAME_MSG_TEXT_STYLE:
                Invalidate(CTL_PROGRESS_CHANGED_BAR | CTL_PROGRESS_CHANGED_TEXT);
                FrameInvalidateSize(m_frameId);
                break;
            case FRAME_MSG_TEXT_READY:
                if (m_caption.OnTextReady(*static_cast<const FrameMsgTextReady*>(msg)))
                    Invalidate(CTL_PROGRESS_CHANGED_TEXT);
                break;
            case FRAME_MSG_UPDATE:
                Animate(static_cast<const FrameMsgUpdate*>(msg)->elapsed);
                break;
            case FRAME_MSG_LANGUAGE:
                m_caption.OnLanguage(m_frameId);
                break;
            case CTL_PROGRESS_MSG_GET_VALUE:
                *static_cast<u32*>(out) = m_value;
                break;
            case CTL_PROGRESS_MSG_GET_MAX:
                *static_cast<u32*>(out) = m_maximum;
                break;
            case CTL_PROGRESS_MSG_SET_VALUE:
                Change(&m_value, FrameParam(msg).Value());
                break;
            case CTL_PROGRESS_MSG_SET_INCREMENTS_PER_SECOND:
                // The same rate again leaves a running animation and its pending fraction alone.
                // Animate puts the rate back to 0 at the end, so the same rate can then start
                // another run.
                if (!CtlChange(&m_rate, *static_cast<const f32*>(msg))) break;
                m_pending = 0;
                FrameSubscribeMsg(m_frameId, FRAME_MSG_UPDATE);
                break;
            case CTL_PROGRESS_MSG_SET_MAX:
                Change(&m_maximum, FrameParam(msg).Value());
                break;
            case CTL_PROGRESS_MSG_SET_PERCENT:
                // Computed in 64 bits, as the product can exceed a u32, and rounded down: 33
                // percent of 10 gives 3. A later change of the maximum doesn't move the value.
                Change(&m_value, static_cast<u32>(u64{FrameParam(msg).Value()} * m_maximum / 100));
                break;
            case CTL_PROGRESS_MSG_SET_CODED_TEXT:
                SetCaption(static_cast<const char16_t*>(msg));
                break;
            case CTL_PROGRESS_MSG_DRAW_TEXT:
                FrameAddTextRecord(m_frameId, *static_cast<const FrameMsgText*>(msg));
                break;
            case CTL_PROGRESS_MSG_DRAW:
                DrawBar(*static_cast<const CtlProgressDrawRequest*>(msg));
                break;
            case CTL_PROGRESS_MSG_INVALIDATE:
                if (FrameParam(msg).Value() & CTL_PROGRESS_CHANGED_BAR)
                    FrameInvalidateLayers(m_frameId, 1 << FRAME_BOX_LAYER);
                if (FrameParam(msg).Value() & CTL_PROGRESS_CHANGED_TEXT)
                    FrameInvalidateLayers(m_frameId, 1 << FRAME_TEXT_LAYER);
                break;
            default:
                return FrameDefProc(hdr, msg, out);
        }
        return 0;
    }

private:
    // A skin may have layers of its own.
    void Invalidate(u32 changed) { FrameSendMsg(m_frameId, CTL_PROGRESS_MSG_INVALIDATE, changed); }

    void Change(u32* member, u32 value) {
        if (!CtlChange(member, value)) return;
        // Only the automatic captions contain the numbers, so a caption that was set needs no
        // redraw.
        const bool showsIt = m_styles & CTL_PROGRESS_AUTO_TEXT_STYLE_MASK;
        Invalidate(CTL_PROGRESS_CHANGED_BAR | (showsIt ? CTL_PROGRESS_CHANGED_TEXT : 0));
    }

    void SetCaption(const char16_t* codedText) {
        ASSERT(!FrameTestStyles(m_frameId, CTL_PROGRESS_AUTO_TEXT_STYLE_MASK));
        if (codedText) {
            // A text equal to the current source is passed over. The redraw for a new one comes
            // with FRAME_MSG_TEXT_READY, not from here.
            if (StrCmp(m_caption.GetSource(), codedText)) m_caption.SetCoded(m_frameId, codedText);
            return;
        }
        if (!*m_caption.GetSource()) return;
        m_caption.Clear();
        Invalidate(CTL_PROGRESS_CHANGED_TEXT);
    }

    void Animate(f32 elapsed) {
        if (m_rate == 0) return;
        // A value above the maximum ends the run at once; m_maximum - m_value would wrap round.
        bool isAtEnd = m_value > m_maximum;
        if (!isAtEnd) {
            // The fraction is kept, so slow rates don't stall: at 10 per second, 0.25 s make 2.5
            // pending, of which 2 are applied and 0.5 waits.
            m_pending += elapsed * std::fabs(m_rate);
            const f32 steps = std::floor(m_pending);
            if (steps < 1) return;
            m_pending -= steps;
            const u32 distance = m_rate > 0 ? m_maximum - m_value : m_value;
            isAtEnd = steps >= static_cast<f32>(distance);
            // steps is cast only when it is below distance, so it fits a u32 and the value can't
            // pass either end.
            const u32 moved = isAtEnd ? distance : static_cast<u32>(steps);
            Change(&m_value, m_rate > 0 ? m_value + moved : m_value - moved);
        }
        if (!isAtEnd) return;
        // Cleared before the notification, so that a rate the receiver sets in answer to it isn't
        // lost.
        m_rate = 0;
        FrameNotify(m_frameId, CTL_PROGRESS_NOTIFY_END);
    }

    void OnDraw(const FrameMsgDraw& draw) {
        char16_t digits[64];
        const char16_t* caption = m_caption.GetShown();
        // The automatic caption goes before m_caption, and percent before fraction if both bits
        // are set.
        if (m_styles & CTL_PROGRESS_AUTO_TEXT_STYLE_MASK) {
            if (m_styles & CTL_PROGRESS_STYLE_PERCENT)
                StrPrintf(digits, u"%u%%", m_maximum ? u64{m_value} * 100 / m_maximum : u64{0});
            else
                StrPrintf(digits, u"%u / %u", m_value, m_maximum);
            caption = digits;
        }
        // An empty caption becomes null, since DrawBar tests only the pointer. The request and
        // digits live on the stack, so whoever answers the message must not keep pointers to them.
        const CtlProgressDrawRequest request{draw.layers, draw.clientRect, draw.frameRect,
                                             m_value,     m_maximum,       caption && *caption ? caption : nullptr};
        FrameSendMsg(m_frameId, CTL_PROGRESS_MSG_DRAW, &request);
    }

    void DrawBar(const CtlProgressDrawRequest& request) const {
        const bool isVertical = CtlProgressRectIsVertical(request.clientRect);
        if (request.layers >> FRAME_BOX_LAYER & 1) {
            // At most 1, so 150 of 100 just fills the bar. A maximum of 0 leaves it empty and
            // avoids the division.
            const f32 part = request.maximum
                                 ? std::min(1.0f, static_cast<f32>(request.value) / static_cast<f32>(request.maximum))
                                 : 0;
            Rect4f rect = request.clientRect;
            // A standing bar is worked out lying down, so that one cut at the right serves both
            // kinds. {0, 0, 20, 100} becomes {0, -20, 100, 0}, and a part of 0.3 moves its right
            // edge to 30; turned back, the lowest 30 units are full.
            if (isVertical) CtlProgressRotateRect(&rect);
            rect.right = rect.left + rect.Width() * part;
            HGrModel model;
            FrameDrawPart(m_frameId, CTL_PROGRESS_PART_FILL, 0, rect, FRAME_BOX_LAYER, &model);
            if (model) {
                // Has to come before HandleClose, while the handle is still held.
                if (isVertical) CtlProgressRotateModels({&model, 1});
                HandleClose(model);
            }
        }
        const bool hasRoom = LEAST_TEXT_SPACE * FrameGetTextHeight(m_frameId) <= request.clientRect.Height();
        if (request.layers >> FRAME_TEXT_LAYER & 1 && request.caption && !isVertical && hasRoom)
            FrameSendTextMsg(m_frameId, CTL_PROGRESS_MSG_DRAW_TEXT, request.caption, STR_ALL, request.clientRect,
                             FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_SINGLE_LINE,
                             GR_TEXT_SHADOW_DOWN_RIGHT);
    }

    const FrameId m_frameId;
    const u32 m_styles;
    u32 m_value = 0;
    u32 m_maximum = 100;
    f32 m_rate = 0;     // increments per second; 0: no animation
    f32 m_pending = 0;  // increments that haven't been applied yet
    CCtlText m_caption;
};

}  // namespace

u32 CtlProgressProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CProgress>(hdr, msg, out);
}

u32 CtlProgressGetValue(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_PROGRESS_MSG_GET_VALUE);
}
u32 CtlProgressGetMax(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_PROGRESS_MSG_GET_MAX);
}
void CtlProgressSetValue(FrameId frameId, u32 value) {
    FrameSendMsg(frameId, CTL_PROGRESS_MSG_SET_VALUE, value);
}
// The rate goes by address because the handler reads an f32 through msg; the u32 setters pass the
// value itself.
void CtlProgressSetIncrementsPerSecond(FrameId frameId, f32 incrementsPerSecond) {
    FrameSendMsg(frameId, CTL_PROGRESS_MSG_SET_INCREMENTS_PER_SECOND, &incrementsPerSecond);
}
void CtlProgressSetMax(FrameId frameId, u32 maximum) {
    FrameSendMsg(frameId, CTL_PROGRESS_MSG_SET_MAX, maximum);
}
void CtlProgressSetPercent(FrameId frameId, u32 percent) {
    FrameSendMsg(frameId, CTL_PROGRESS_MSG_SET_PERCENT, percent);
}
void CtlProgressSetCodedText(FrameId frameId, const char16_t* codedText) {
    FrameSendMsg(frameId, CTL_PROGRESS_MSG_SET_CODED_TEXT, codedText);
}

// A square counts as lying.
bool CtlProgressRectIsVertical(const Rect4f& rect) {
    ASSERT(MathRectIsValid(rect));
    return rect.Height() > rect.Width();
}

// Takes (x, y) to (y, -x). The result is a lying rectangle, so a second call on it would fail the
// assertion.
void CtlProgressRotateRect(Rect4f* rect) {
    ASSERT(rect);
    ASSERT(CtlProgressRectIsVertical(*rect));
    *rect = {rect->bottom, -rect->right, rect->top, -rect->left};
}

// Takes (x, y) to (-y, x), which undoes CtlProgressRotateRect: (30, -20) lands on (20, 30). The
// identity keeps the caller's world transform out of the turn, and push and pop restore it
// afterwards.
void CtlProgressRotateModels(std::span<const HGrModel> models) {
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformMultAxes(GR_TRANSFORM_WORLD, {0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0});
    for (const HGrModel model : models)
        GrModelSetTransform(model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
}
