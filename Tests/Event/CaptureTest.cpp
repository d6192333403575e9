#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "Base/Io.h"
#include "Event/Event.h"
#include "Event/OsInputWindow.h"
#include "Event/ProgramRun.h"
#include "Platform/PlatTime.h"
#include "Platform/XServer.h"

// A real pointer, held while the player looks around.

namespace {

// Arguments of xdotool. What one of them does is read together, as in a frame that takes long.
constexpr const char* s_steps[] = {"mousemove 200 200",
                                   "mousedown 3",
                                   "mousemove_relative 100 50",
                                   "mouseup 3 click 1",
                                   "mousedown 3",
                                   "mousemove_relative 100 50",
                                   "mouseup 3 mousedown 3",
                                   "mousemove_relative 100 50",
                                   "mouseup 3",
                                   "click 1"};
std::string s_log;

i64 Proc(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    return OsInputWindowMessage(window, message, wParam, lParam) ? 0
                                                                 : PlatWindowDefault(window, message, wParam, lParam);
}

void OnFrame(const EventInfo&, const void*) {
    constexpr u32 FRAMES_A_STEP = 10, MS_UNTIL_ALL_CAME = 50;
    static u32 s_frames = 0;
    if (++s_frames % FRAMES_A_STEP) return;
    const u32 step = s_frames / FRAMES_A_STEP - 1;
    if (step == arrsize(s_steps)) return EventQuit();
    EXPECT_EQ(std::system((std::string("xdotool ") + s_steps[step]).c_str()), 0);
    PlatSleep(MS_UNTIL_ALL_CAME);
}

void OnMouseDown(const EventInfo&, const void* payload) {
    constexpr u32 LEFT = 0;
    const EventMouse& mouse = *static_cast<const EventMouse*>(payload);
    const Coord2u size = EventGetClientSize();
    s_log += std::to_string(std::lround(mouse.point.x * static_cast<f32>(size.x))) + "," +
             std::to_string(std::lround((1 - mouse.point.y) * static_cast<f32>(size.y)) - 1) + " ";
    EXPECT_TRUE(mouse.button == LEFT || EventRequestMouseCapture(mouse.button));
}

void OnStart(const EventInfo&, const void*) {
    PlatWindow* const window = PlatWindowCreate({.client = {0, 0, 800, 600}, .needsDisplay = true, .proc = Proc});
    OsInputAttach(window);
    PlatWindowShow(window, true);
    EventRegisterHandler(EVENT_FRAME, OnFrame, 0);
    EventRegisterHandler(EVENT_MOUSE_DOWN, OnMouseDown, 0);
}

}  // namespace

TEST(CaptureDeathTest, QuickClicksAfterLookingAroundAreWhereThePointerWas) {
    EXPECT_RUN(([] {
        const CXServer server;
        EventContextCreate(OnStart, {}, nullptr);
        EventSetFrameRateLimit(60);
        IoWaitForExit();
        EXPECT_EQ(s_log, "200,200 200,200 200,200 200,200 200,200 ");
    }()));
}
