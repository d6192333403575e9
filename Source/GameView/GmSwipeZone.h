#pragma once
#include "Frame/FrMsg.h"

// A frame over the world of a touch screen: a finger that drags turns the camera, one that taps clicks. The mouse
// passes through it.

u32 CameraSwipeZoneProc(const FrameHdr* hdr, const void* msg, void* out);

enum ESwipeZoneMsg : u32 {
    SWIPE_ZONE_MSG_SET_SPEED = FRAME_MSG_EX,  // Coord2f: for each unit of the frame
    SWIPE_ZONE_MSG_SET_PHYSICAL,              // SwipeZonePhysical
};

// The same swipe of the hand turns as far on every screen, but for a scale by the screen's shorter side.
struct SwipeZonePhysical {
    Coord2f speed;  // for each inch, divided by the scale
    f32 minInches, scaleAtMin;
    f32 maxInches, scaleAtMax;
};

enum ESwipeZoneNotify : u32 {  // each with a SwipeZoneTouch; its point is where the touch began
    SWIPE_ZONE_NOTIFY_TOUCH = 7,
    SWIPE_ZONE_NOTIFY_TAP = 8,
    SWIPE_ZONE_NOTIFY_DRAG_BEGIN = 9,
    SWIPE_ZONE_NOTIFY_DRAG = 10,  // here it is the way since the last one, times the speed
    SWIPE_ZONE_NOTIFY_DRAG_END = 11,
};
struct SwipeZoneTouch {
    u32 touch;
    Coord2f point;
};
