#include "GameView/GmSwipeZone.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "Event/Event.h"
#include "Ui/Core/UiCtl.h"

namespace {

class CCameraSwipeZone : public CUiCtl {
    struct Gesture {
        SwipeZoneTouch start;
        Coord2f point;
        f32 seconds = 0;
        bool isDrag = false;
    };

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetTouchFlags(m_frameId, FRAME_TOUCH_SINGLE, 0);
    }

    void SetPhysical(const SwipeZonePhysical& physical) { m_physical = physical; }
    void SetSpeed(const Coord2f& speed) {
        m_speed = speed;
        m_physical.reset();
    }

    void OnFrameTouchDown(const FrameMsgTouch& touch) override {
        if (m_gesture) return;
        m_gesture = Gesture{{touch.touch, touch.point}, touch.point};
        Notify(SWIPE_ZONE_NOTIFY_TOUCH, m_gesture->start);
    }

    void OnFrameTouchMove(const FrameMsgTouch& touch) override {
        constexpr f32 DRAG_DISTANCE = 3;
        if (!IsActive(touch)) return;
        const Coord2f step = touch.point - m_gesture->point, way = touch.point - m_gesture->start.point;
        m_gesture->point = touch.point;
        if (m_gesture->isDrag)
            Notify(SWIPE_ZONE_NOTIFY_DRAG, {touch.touch, CameraSwipeZoneScale(step)});
        else if (MathDot(way, way) >= DRAG_DISTANCE * DRAG_DISTANCE)
            BeginDrag();
    }

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        constexpr f32 DRAG_SECONDS = 0.2f;
        if (m_gesture && !m_gesture->isDrag && (m_gesture->seconds += update.elapsed) >= DRAG_SECONDS) BeginDrag();
    }

    void OnFrameTouchUp(const FrameMsgTouch& touch) override { CameraSwipeZoneEndTouch(touch); }
    void OnFrameTouchCancel(const FrameMsgTouch& touch) override { CameraSwipeZoneEndTouch(touch); }

    void CameraSwipeZoneEndTouch(const FrameMsgTouch& touch) {
        if (!IsActive(touch)) return;
        const Gesture gesture = *m_gesture;
        m_gesture.reset();
        Notify(gesture.isDrag ? SWIPE_ZONE_NOTIFY_DRAG_END : SWIPE_ZONE_NOTIFY_TAP, gesture.start);
    }

    bool IsActive(const FrameMsgTouch& touch) const { return m_gesture && m_gesture->start.touch == touch.touch; }
    void Notify(ESwipeZoneNotify notifyId, SwipeZoneTouch touch) const { FrameNotify(m_frameId, notifyId, &touch); }

    void BeginDrag() {
        m_gesture->isDrag = true;
        Notify(SWIPE_ZONE_NOTIFY_DRAG_BEGIN, m_gesture->start);
    }

    Coord2f CameraSwipeZoneScale(Coord2f step) const {
        if (!m_physical) return {step.x * m_speed.x, step.y * m_speed.y};
        const auto& [speed, minInches, scaleAtMin, maxInches, scaleAtMax] = *m_physical;
        const Coord2u pixels = EventGetClientSize(), dpi = EventGetDpi();
        const Size2f inches{static_cast<f32>(pixels.x) / static_cast<f32>(dpi.x),
                            static_cast<f32>(pixels.y) / static_cast<f32>(dpi.y)};
        const f32 size = (std::min(inches.width, inches.height) - minInches) / (maxInches - minInches);
        const f32 scale = std::lerp(scaleAtMin, scaleAtMax, std::clamp(size, 0.0f, 1.0f));
        const Size2f screen = FrameGetScreenSize();
        return {step.x / screen.width * inches.width / scale * speed.x,
                step.y / screen.height * inches.height / scale * speed.y};
    }

    std::optional<Gesture> m_gesture;
    Coord2f m_speed{8, 4};
    std::optional<SwipeZonePhysical> m_physical;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SWIPE_ZONE_MSG_SET_PHYSICAL, &CCameraSwipeZone::SetPhysical>(),
                                             UiOn<SWIPE_ZONE_MSG_SET_SPEED, &CCameraSwipeZone::SetSpeed>(),
                                             UiOn<FRAME_MSG_UPDATE, &CCameraSwipeZone::OnFrameUpdate>()};
};

}  // namespace

u32 CameraSwipeZoneProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCameraSwipeZone>(hdr, msg, out);
}
