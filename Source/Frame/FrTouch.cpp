#include "Frame/FrTouch.h"

#include <cmath>

#include "Frame/FrInternal.h"

namespace {

struct TouchRecord {
    u32 touch;
    Frame* frame;
};
TArray<TouchRecord> s_touches;  // held by frames, the oldest first

TouchRecord* FindTouch(u32 touch) {
    for (TouchRecord& record : s_touches) {
        if (record.touch == touch) return &record;
    }
    return nullptr;
}

Coord2f ScreenPoint(const EventTouch& event) {
    const Size2f screen = FrameGetScreen().size;
    return {event.point.x * screen.width, event.point.y * screen.height};
}

FrameId FindUnder(const EventTouch& event) {
    if (std::isinf(event.point.x) || std::isinf(event.point.y)) return 0;
    u32 element;
    const FrameId id = FrameHitTestTouch(ScreenPoint(event), FRAME_TOUCH_SINGLE, &element);
    const Frame* frame = FrameFind(id);
    return frame && (!frame->m_touchState || frame->m_touchFlags & FRAME_TOUCH_MULTI) ? id : 0;
}

FrameMsgTouch Record(const Frame* frame, const EventTouch& event, u32 value) {
    return {event.touch, 0, FrameRectToLocal(frame, ScreenPoint(event)), value, frame->m_touchState};
}

void Release(u32 index, const EventTouch& event, u32 msgId) {
    Frame* frame = s_touches[index].frame;
    s_touches.DeleteOrdered(index);
    ASSERT(frame->m_touchState & (1u << event.touch));
    frame->m_touchState &= ~(1u << event.touch);
    const FrameMsgTouch msg = Record(frame, event, 0);
    FrameSend(frame, msgId, &msg);
}

void End(const EventTouch& event, u32 msgId) {
    if (const TouchRecord* record = FindTouch(event.touch))
        Release(static_cast<u32>(record - s_touches.Data()), event, msgId);
}

}  // namespace

void TouchOnDownEvent(const EventTouch& event) {
    if (event.touch >= 32 || FindTouch(event.touch)) return;
    const FrameId id = FindUnder(event);
    if (Frame* underTouch = FrameFind(id)) FrameRelationActivate(underTouch);
    Frame* frame = FrameFind(id);
    if (!frame || !FrameIsEnabledChain(frame)) return;
    s_touches.Add({event.touch, frame});
    frame->m_touchState |= 1u << event.touch;
    const FrameMsgTouch msg = Record(frame, event, 1);
    FrameSend(frame, FRAME_MSG_TOUCH_DOWN, &msg);
    if (FrameFind(id)) FrameNotifyParent(frame, FRAME_NOTIFY_TOUCH_DOWN, &msg);
}

void TouchOnMoveEvent(const EventTouch& event) {
    if (!FindTouch(event.touch)) return;
    const FrameId under = FindUnder(event);
    const TouchRecord* record = FindTouch(event.touch);
    if (!record) return;
    const FrameMsgTouch msg = Record(record->frame, event, record->frame->m_id == under);
    FrameSend(record->frame, FRAME_MSG_TOUCH_MOVE, &msg);
}

void TouchOnUpEvent(const EventTouch& event) {
    End(event, FRAME_MSG_TOUCH_UP);
}

void TouchOnCancelEvent(const EventTouch& event) {
    End(event, FRAME_MSG_TOUCH_CANCEL);
}

void FrameTouchDestroying(Frame* frame) {
    for (u32 index = 0; index < s_touches.Count();) {
        if (s_touches[index].frame != frame) {
            ++index;
            continue;
        }
        EventTouch event;
        event.touch = s_touches[index].touch;
        Release(index, event, FRAME_MSG_TOUCH_CANCEL);
        index = 0;
    }
}

void FrameSetTouchFlags(FrameId frameId, u32 set, u32 clear) {
    u32& flags = FrameFromId(frameId)->m_touchFlags;
    flags = set | (flags & ~clear);
}
