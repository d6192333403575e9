/*
 * Runs a slider as a message-driven control that keeps its position as a fraction of the range
 * from 0 to 1 and turns it into a whole number when a value is asked for or shown. Keys, drags and
 * timed steps after a press on the track all go through one setter, which moves the thumb and
 * tells the owner when the whole value changes. Drawing stores the thumb length and its free
 * travel, and the pointer code relies on these to turn coordinates into fractions. The owner may
 * end the slider from inside a notification, so members must not be touched after one without a
 * check.
 */
#include "Frame/Controls/CtlSlider.h"

#include "Frame/Controls/CtlInternal.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr u32 STEP_TIMER = 0;
// The pause after the first step of a press on the track; later steps follow at the sweep's own
// pace.
constexpr f32 FIRST_STEP_SECONDS = 0.25f;
constexpr u32 THUMB_LAYERS = 1 << FRAME_IMAGE_LAYER;

class CSlider {
public:
    CSlider(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_isVertical(hdr->styles & CTL_SLIDER_STYLE_VERTICAL) {}
    ~CSlider() { HandleCloseSafe(m_thumb); }

    void OnCreate(FrameParam createParam) {
        // The range is copied, so the caller's struct need not outlive the creation.
        if (createParam) m_range = *createParam.As<const CtlSliderRange>();
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW_PART: {
                const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
                if (part.part != CTL_SLIDER_PART_TRACK && part.part != CTL_SLIDER_PART_THUMB) break;
                // A disabled thumb gets the same light colour as the track, which is why
                // FRAME_MSG_ENABLE has the thumb drawn again.
                const bool isDark = part.part == CTL_SLIDER_PART_THUMB && FrameIsEnabled(m_frameId);
                CtlDrawColorPart(m_frameId, part, isDark ? 0xFF808080 : 0xFFC8C8C8);
                return 0;
            }
            case FRAME_MSG_DRAW:
                CtlSliderDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_ENABLE:
                FrameInvalidateLayers(m_frameId, THUMB_LAYERS);
                break;
            case FRAME_MSG_KEY_DOWN:
                // OnKey may have led the owner to end the slider, so this returns without using
                // any member.
                if (OnKey(static_cast<const FrameMsgKey*>(msg)->key)) return 0;
                break;
            case FRAME_MSG_MOUSE_DOWN: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (!mouse.button) CtlSliderOnPress(Along(mouse.point));
                break;
            }
            // A drag sets the position directly. With the button held after a press on the track,
            // only the target moves, and the next timer step heads for it.
            case FRAME_MSG_MOUSE_MOVE: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (m_isDragging)
                    CtlSliderSetFraction(CtlSliderFractionAt(Along(mouse.point) - m_grab), true);
                else if (mouse.buttonState & 1)
                    m_target = CtlSliderFractionAt(Along(mouse.point));
                break;
            }
            case FRAME_MSG_MOUSE_UP: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (!mouse.button) OnRelease(Along(mouse.point));
                break;
            }
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case FRAME_MSG_TEXT_STYLE:
                FrameInvalidateSize(m_frameId);
                break;
            // With a range of 0 to 10 the steps come 0.1 seconds apart. No new timer is set once
            // the target is reached or the slider is gone.
            case FRAME_MSG_TIMER:
                // A sweep over the whole range takes a second.
                if (CtlSliderStepToward()) FrameSetTimer(hdr->frameId, STEP_TIMER, 1 / Steps());
                break;
            // The fraction is kept, not the value: 5 in 0 to 10 becomes 50 in 0 to 100, and no
            // change is told. An owner that wants a certain value must set it after the range. The
            // wanted size depends on the range too.
            case CTL_SLIDER_MSG_SET_RANGE:
                m_range = *static_cast<const CtlSliderRange*>(msg);
                FrameInvalidateLayers(m_frameId, THUMB_LAYERS);
                FrameInvalidateSize(m_frameId);
                break;
            case CTL_SLIDER_MSG_SET_VALUE: {
                const i32 value = static_cast<i32>(FrameParam(msg).Value());
                ASSERT(value >= m_range.min);
                ASSERT(value <= m_range.max);
                // Setting a value from outside sends no CTL_SLIDER_NOTIFY_CHANGE, so an owner can
                // do it while handling one without a loop.
                CtlSliderSetFraction(FractionOf(value), false);
                break;
            }
            case CTL_SLIDER_MSG_GET_VALUE:
                *static_cast<i32*>(out) = GetValue();
                break;
            case CTL_SLIDER_MSG_GET_RANGE:
                *static_cast<CtlSliderRange*>(out) = m_range;
                break;
            // In member order: track thickness 4, thumb height 16, thumb width 8. An upright
            // slider thus has a thumb 16 long and 8 across.
            case CTL_SLIDER_MSG_GET_METRICS:
                *static_cast<CtlSliderMetrics*>(out) = {4, 16, 8};
                return 0;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    // ---- Values ----

    f32 Steps() const { return static_cast<f32>(std::max(i64{1}, i64{m_range.max} - m_range.min)); }
    // The subtraction is done in 64 bits because max - min may not fit an i32, and Steps is at
    // least 1, so an empty range does not divide by zero. In -10 to 10, value 5 gives 15 / 20 =
    // 0.75.
    f32 FractionOf(i32 value) const { return static_cast<f32>(i64{value} - m_range.min) / Steps(); }
    // The reverse of FractionOf, rounded to the nearest whole value: 0.75 in -10 to 10 gives an
    // offset of 15 and so 5. The product is in f64 because an f32 can't hold every offset of a
    // wide range.
    i32 GetValue() const {
        const f64 offset = std::round((f64{1} * m_range.max - m_range.min) * f64{m_fraction});
        return static_cast<i32>(m_range.min + static_cast<i64>(offset));
    }

    // The owner may end the slider when it hears of the change.
    void CtlSliderSetFraction(f32 fraction, bool notify) {
        // Taken before the change, since a small move may leave the whole value alone: in 0 to 10,
        // both 0.31 and 0.33 are 3, and the owner hears nothing.
        const i32 oldValue = GetValue();
        // Callers may ask for a step past either end; the clamp stops it there.
        if (!CtlChange(&m_fraction, std::clamp(fraction, 0.0f, 1.0f))) return;
        // An existing thumb model only needs a new transform; without one the layer has to be
        // drawn again.
        if (m_thumb)
            CtlSliderMoveThumb();
        else
            FrameInvalidateLayers(m_frameId, THUMB_LAYERS);
        const i32 value = GetValue();
        if (notify && value != oldValue) FrameNotify(m_frameId, CTL_SLIDER_NOTIFY_CHANGE, value);
    }

    // False when it is as near as it gets, or gone.
    bool CtlSliderStepToward() {
        // Copied because the notification may destroy this object, and the check afterwards needs
        // the id.
        const FrameId id = m_frameId;
        const f32 step = 1 / Steps();
        const f32 next = m_fraction < m_target ? m_fraction + step : m_fraction - step;
        // A step is taken only if it ends nearer the target, so the thumb can't swing back and
        // forth around it. In 0 to 10 with target 0.34, 0.2 goes to 0.3, but 0.4 would be farther
        // away and the sweep ends.
        if (std::fabs(next - m_target) >= std::fabs(m_fraction - m_target)) return false;
        CtlSliderSetFraction(next, true);
        return FrameIsValid(id);
    }

    // Arrow keys count as handled even at the end of the range, where nothing changes. One step is
    // one whole value, such as 0.25 in 0 to 4.
    bool OnKey(u32 key) {
        const f32 step = 1 / Steps();
        switch (key) {
            case KEY_RIGHT:
                CtlSliderSetFraction(m_fraction + step, true);
                return true;
            case KEY_LEFT:
                CtlSliderSetFraction(m_fraction - step, true);
                return true;
            case KEY_DOWN:  // the thumb of a standing slider goes where the key points
                CtlSliderSetFraction(m_isVertical ? m_fraction - step : m_fraction + step, true);
                return true;
            case KEY_UP:
                CtlSliderSetFraction(m_isVertical ? m_fraction + step : m_fraction - step, true);
                return true;
            default:
                return false;
        }
    }

    // ---- The pointer ----

    f32 Along(Coord2f point) const { return m_isVertical ? point.y : point.x; }

    // The fraction that puts the middle of the thumb at this point. With a thumb of 8 and a travel
    // of 100, point 54 gives (54 - 4) / 100 = 0.5. Before the first draw, or with no room to move,
    // it is 0.
    f32 CtlSliderFractionAt(f32 along) const {
        return m_track > 0 ? std::clamp((along - m_thumbLength / 2) / m_track, 0.0f, 1.0f) : 0;
    }

    void CtlSliderOnPress(f32 along) {
        const FrameId id = m_frameId;
        FrameNotify(id, CTL_SLIDER_NOTIFY_PRESS);
        // The owner may have ended the slider on hearing of the press.
        if (!FrameIsValid(id)) return;
        const f32 start = ThumbOffset();
        if (along >= start && along < start + m_thumbLength) {
            // Remembering where the thumb was caught keeps it from jumping under the pointer. A
            // thumb of 8 at offset 40 caught at 47 gives 3; with a travel of 100, moving to 57
            // then leads to (57 - 3 - 4) / 100 = 0.5.
            m_grab = along - (start + m_thumbLength / 2);
            m_isDragging = true;
            return;
        }
        m_target = CtlSliderFractionAt(along);
        if (CtlSliderStepToward()) FrameRestartTimer(id, STEP_TIMER, FIRST_STEP_SECONDS);
    }

    void OnRelease(f32 along) {
        // The last move of a drag sends no change of its own, as CTL_SLIDER_NOTIFY_RELEASE carries
        // the final value.
        if (std::exchange(m_isDragging, false)) CtlSliderSetFraction(CtlSliderFractionAt(along - m_grab), false);
        FrameKillTimer(m_frameId, STEP_TIMER);
        const i32 value = GetValue();
        // Puts the fraction on the whole value, so that later key steps start from there: in 0 to
        // 10, a drag left at 0.33 becomes 0.3.
        CtlSliderSetFraction(FractionOf(value), false);
        FrameNotify(m_frameId, CTL_SLIDER_NOTIFY_RELEASE, value);
    }

    // ---- Looks ----

    // The thumb stands on whole values only, and on whole pixels.
    f32 ThumbOffset() const { return FramePixelRound({FractionOf(GetValue()) * m_track, 0}).x; }

    // Needs a thumb model. That model was drawn at the lowest value, so the offset is applied to
    // an identity matrix and does not add up over calls; push and pop keep the caller's world
    // transform.
    void CtlSliderMoveThumb() {
        const f32 offset = ThumbOffset();
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, m_isVertical ? Coord3f{0, offset, 0} : Coord3f{offset, 0, 0});
        GrModelSetTransform(m_thumb, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
    }

    CtlSliderMetrics GetMetrics() const { return CtlAsk<CtlSliderMetrics>(m_frameId, CTL_SLIDER_MSG_GET_METRICS); }

    void CtlSliderDraw(const FrameMsgDraw& draw) {
        const CtlSliderMetrics metrics = GetMetrics();
        const auto [width, height] = draw.size;
        const Coord2f center{width / 2, height / 2};
        // Both are renewed whichever layer is drawn, so presses are measured against the size last
        // drawn.
        m_thumbLength = m_isVertical ? metrics.thumbHeight : metrics.thumbWidth;
        m_track = (m_isVertical ? height : width) - m_thumbLength;
        if (CtlIsLayer(draw, FRAME_IMAGE_LAYER)) {
            // The old model is closed and the member emptied first, so it stays empty if drawing
            // the part yields no model.
            HandleCloseSafe(std::exchange(m_thumb, {}));
            const f32 half = (m_isVertical ? metrics.thumbWidth : metrics.thumbHeight) / 2;
            const Rect4f rect = m_isVertical ? Rect4f{center.x - half, 0, center.x + half, metrics.thumbHeight}
                                             : Rect4f{0, center.y - half, metrics.thumbWidth, center.y + half};
            FrameDrawPart(m_frameId, CTL_SLIDER_PART_THUMB, 0, rect, FRAME_IMAGE_LAYER, &m_thumb);
            if (m_thumb) CtlSliderMoveThumb();
        }
        if (CtlIsLayer(draw, FRAME_BOX_LAYER)) {
            const f32 half = metrics.trackThickness / 2;
            const Rect4f rect = m_isVertical ? Rect4f{center.x - half, 0, center.x + half, height}
                                             : Rect4f{0, center.y - half, width, center.y + half};
            FrameDrawPart(m_frameId, CTL_SLIDER_PART_TRACK, 0, rect, FRAME_BOX_LAYER);
        }
    }

    void OnMeasure(const FrameMsgMeasure& measure) const {
        const CtlSliderMetrics metrics = GetMetrics();
        const f32 across = std::max(metrics.trackThickness, m_isVertical ? metrics.thumbWidth : metrics.thumbHeight);
        // Half the thickness for each step: 10 steps at the default 16 across ask for a length of
        // 80.
        const f32 along = Steps() * across / 2;
        *measure.size = m_isVertical ? Size2f{across, along} : Size2f{along, across};
    }

    const FrameId m_frameId;
    const bool m_isVertical;
    CtlSliderRange m_range;
    // Kept unrounded while dragging, so that slow moves are not lost between whole values.
    f32 m_fraction = 0;  // of the range
    f32 m_target = 0;    // where a press on the track leads to
    bool m_isDragging = false;
    f32 m_grab = 0;         // from the middle of the thumb to the pointer that drags it
    f32 m_thumbLength = 0;  // along the track, when it was last drawn
    f32 m_track = 0;        // that the thumb can move
    HGrModel m_thumb;
};

}  // namespace

u32 CtlSliderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CSlider>(hdr, msg, out);
}

void CtlSliderSetRange(FrameId frameId, i32 min, i32 max) {
    const CtlSliderRange range{min, max};
    FrameSendMsg(frameId, CTL_SLIDER_MSG_SET_RANGE, &range);
}
void CtlSliderSetValue(FrameId frameId, i32 value) {
    FrameSendMsg(frameId, CTL_SLIDER_MSG_SET_VALUE, value);
}
i32 CtlSliderGetValue(FrameId frameId) {
    return CtlAsk<i32>(frameId, CTL_SLIDER_MSG_GET_VALUE);
}
CtlSliderRange CtlSliderGetRange(FrameId frameId) {
    return CtlAsk<CtlSliderRange>(frameId, CTL_SLIDER_MSG_GET_RANGE);
}
