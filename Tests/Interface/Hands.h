#pragma once
#include <gtest/gtest.h>

#include <string_view>

#include "Frame/FrApi.h"
#include "Frame/FrKey.h"
#include "Frame/FrMouse.h"

// What a player does with mouse and keyboard. Points are those of the screen.

inline Coord2f GetMiddle(FrameId id) {
    Size2f size;
    FrameGetGeometry(id, nullptr, &size);
    return FrameMapPoint(id, {size.width / 2, size.height / 2}, FRAME_ROOT);
}

inline EventMouse MakeMouseEvent(Coord2f point, u32 button, bool isHeld) {
    EventMouse event;
    event.point = FrameScreenFraction(point);
    event.button = button;
    event.buttonState = isHeld;
    return event;
}
inline void PointAt(Coord2f point, bool isHeld = false) {
    MouseOnMoveEvent(MakeMouseEvent(point, EVENT_MOUSE_NO_BUTTON, isHeld));
}
inline void DragMouse(Coord2f from, Coord2f to) {
    PointAt(from);
    MouseOnDownEvent(MakeMouseEvent(from, 0, true));
    PointAt((from + to) * 0.5f, true);
    PointAt(to, true);
    MouseOnUpEvent(MakeMouseEvent(to, 0, false));
}
inline void ClickOn(FrameId id) {
    EXPECT_TRUE(FrameIsVisible(id)) << "it is hidden, or a step before has to scroll there (CtlViewSetVScrollPos)";
    DragMouse(GetMiddle(id), GetMiddle(id));
}
inline void ClickAgainOn(FrameId id) {  // soon after another click at the same place
    EventMouse event = MakeMouseEvent(GetMiddle(id), 0, true);
    event.flags = EVENT_MOUSE_DOUBLE_CLICK;
    PointAt(GetMiddle(id));
    MouseOnDownEvent(event);
    MouseOnUpEvent(MakeMouseEvent(GetMiddle(id), 0, false));
}
inline void DoubleClickOn(FrameId id) {
    ClickOn(id);
    ClickAgainOn(id);
}

inline void TypeKey(u32 key, char16_t character, u32 modifiers = 0) {
    KeyOnDownEvent({key, 0, modifiers, character});
    KeyOnCharEvent({character, 0, modifiers});
    KeyOnUpEvent({key, 0, modifiers});
}
inline void TypeText(std::u16string_view text) {  // into the frame that has the focus
    for (const char16_t character : text)
        TypeKey(KEY_UNKNOWN, character);
}
