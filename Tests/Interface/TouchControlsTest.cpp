#include <cmath>

#include "Frame/FrMouse.h"
#include "Frame/FrTouch.h"
#include "GameView/GmSwipeZone.h"
#include "Interface/UiRun.h"
#include "Windows/Core/GmCtlVirtualJoystick.h"

namespace {

class TouchDeathTest : public UiRunDeathTest {};

enum EChild : i32 { JOYSTICK, SWIPE_ZONE };

FrameId s_ownerId;
std::vector<u32> s_told;
Coord2f s_value;  // of the last move

u32 OwnerProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto* const notify = static_cast<const FrameMsgNotify*>(msg);
    if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId >= FRAME_NOTIFY_EX) {
        s_told.push_back(notify->notifyId);
        if (notify->childCode == SWIPE_ZONE)
            s_value = notify->param.As<const SwipeZoneTouch>()->point;
        else if (notify->notifyId == GM_JOYSTICK_NOTIFY_MOVE)
            s_value = notify->param.As<const GmJoystickState>()->output;
    }
    return FrameDefProc(hdr, msg, out);
}

void Create(EChild code, FrameMsgProc proc) {
    s_ownerId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, OwnerProc);
    FrameCreate(s_ownerId, FRAME_STYLE_FILL, code, proc);
}
EventTouch Finger(u32 touch, Coord2f offset) {
    return {touch, FrameScreenFraction(Coord2f{200, 200} + offset), 1, 1u << touch};
}
bool Told(const std::vector<u32>& notifyIds) {
    return std::exchange(s_told, {}) == notifyIds;
}
bool IsValue(f32 x, f32 y) {
    return std::hypot(s_value.x - x, s_value.y - y) < 0.001f * std::max(1.0f, std::fabs(x));
}

}  // namespace

TEST_F(TouchDeathTest, TheStickAppearsUnderAFingerAndAnswersGently) {
    Play({[] { Create(JOYSTICK, GmCtlVirtualJoystickProc); },
          [] {
              TouchOnDownEvent(Finger(2, {}));
              TouchOnMoveEvent(Finger(2, {15, 3}));
              EXPECT_TRUE(IsValue(0.06629f, 0.01326f));
              TouchOnMoveEvent(Finger(2, {0, 90}));
              EXPECT_TRUE(IsValue(0, 1));
              s_told.clear();
              TouchOnDownEvent(Finger(3, {5, 5}));
              TouchOnUpEvent(Finger(3, {5, 5}));
              EXPECT_TRUE(Told({}));
              TouchOnUpEvent(Finger(2, {0, 90}));
              EXPECT_TRUE(Told({GM_JOYSTICK_NOTIFY_HELD}));
              GmCtlVirtualJoystickEnable(FrameGetChild(s_ownerId, JOYSTICK), true);
          },
          [] {
              EventMouse mouse;
              mouse.point = Finger(0, {}).point;
              MouseOnMoveEvent(mouse);
              mouse.button = 0;
              mouse.buttonState = 1;
              MouseOnDownEvent(mouse);
              mouse.point = Finger(0, {-15, 0}).point;
              MouseOnMoveEvent(mouse);
              EXPECT_TRUE(IsValue(-0.0625f, 0));
          }});
}

TEST_F(TouchDeathTest, ASwipeTurnsAndATapClicks) {
    Play({[] { Create(SWIPE_ZONE, CameraSwipeZoneProc); },
          [] {
              TouchOnDownEvent(Finger(0, {}));
              TouchOnMoveEvent(Finger(0, {2, 0}));
              TouchOnUpEvent(Finger(0, {2, 0}));
              EXPECT_TRUE(Told({SWIPE_ZONE_NOTIFY_TOUCH, SWIPE_ZONE_NOTIFY_TAP}));
              EXPECT_TRUE(IsValue(200, 200));

              TouchOnDownEvent(Finger(0, {}));
              TouchOnMoveEvent(Finger(0, {4, 0}));
              TouchOnMoveEvent(Finger(0, {14, 10}));
              EXPECT_TRUE(IsValue(80, 40));
              const SwipeZonePhysical physical{{1000, 500}, 3, 0.75f, 6, 1.5f};
              FrameSendMsg(FrameGetChild(s_ownerId, SWIPE_ZONE), SWIPE_ZONE_MSG_SET_PHYSICAL, &physical);
              const f32 inch = static_cast<f32>(EventGetDpi().x) * FrameGetScreenSize().width / DIMS.x;
              TouchOnMoveEvent(Finger(0, {14 + inch, 10}));
              EXPECT_TRUE(IsValue(1000 / 1.5f, 0)) << s_value.x;
              s_told.clear();
              TouchOnUpEvent(Finger(0, {}));
              EXPECT_TRUE(Told({SWIPE_ZONE_NOTIFY_DRAG_END}));

              TouchOnDownEvent(Finger(0, {}));  // one that rests becomes a drag, too
              s_isWaiting = [] { return s_told.back() != SWIPE_ZONE_NOTIFY_DRAG_BEGIN; };
          },
          [] {}});
}
