/*
 * Sends window messages to a Win32Window and checks which events it passes on to its callback.
 * OnEvent writes each event into s_events as its kind and two numbers, and the tests compare those
 * texts. The fixture works without a display and creates and destroys a window around each test,
 * while one test outside it starts an X server and a window manager. Messages that are posted and
 * not sent take effect only when the loop is pumped.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Base/Str.h"
#include "Event/OsInput.h"
#include "Graphics/GrDevice.h"
#include "Graphics/Window/Win32Window.h"
#include "Platform/XServer.h"

namespace {

std::vector<std::string> s_events;

void OnEvent(const WindowEvent& event, void* param) {
    EXPECT_EQ(param, &s_events);
    char text[64];
    // The kinds appear as bare numbers: 0 on creation, 1 on destruction, 2 for a move and 3 for a
    // size. A change in the order of the enumeration would break the expected texts.
    StrPrintf(text, arrsize(text), "%u %d %d", u32{event.kind}, event.a, event.b);
    s_events.push_back(text);
}

struct WindowTest : testing::Test {
    void SetUp() override {
        // Has to come before the window is created: without DISPLAY an X client finds no default
        // server.
        unsetenv("DISPLAY");
        s_events.clear();
        m_window = Win32WindowCreate("Vessel", OnEvent, &s_events);
        ASSERT_TRUE(m_window);
        ASSERT_EQ(s_events, std::vector<std::string>{"0 0 0"});
        s_events.clear();
    }
    void TearDown() override {
        // A test that has destroyed the window itself sets the pointer to null. Pumping afterwards
        // takes out the request to quit, which the next test would otherwise find.
        if (m_window) m_window->Destroy();
        Pump();
    }
    // What the back end hears of one message.
    std::string Send(u32 message, u64 wParam, i64 lParam) {
        s_events.clear();
        PlatWindowSend(m_window->GetHandle(), message, wParam, lParam);
        std::string all;
        for (const std::string& event : s_events)
            all += (all.empty() ? "" : ", ") + event;
        return all;
    }
    bool Pump() {  // whether the message loop has been told to end
        // The flag is set by the call and read only after it returned true. The loop ends when no
        // message is left.
        for (bool quit; PlatWindowPump(false, &quit);)
            if (quit) return true;
        return false;
    }
    Win32Window* m_window = nullptr;
};

}  // namespace

TEST_F(WindowTest, TellsTheBackEndWhatItNeeds) {
    EXPECT_EQ(Send(PLAT_MSG_MOVE, 0, PlatMakePoint(-5, 30)), "2 -5 30");
    EXPECT_EQ(Send(PLAT_MSG_SIZE, PLAT_SIZE_RESTORED, PlatMakePoint(800, 600)), "3 800 600");
    // A minimized window reports no size, so the back end never hears of 0 x 0 here.
    EXPECT_EQ(Send(PLAT_MSG_SIZE, PLAT_SIZE_MINIMIZED, 0), "");
    EXPECT_EQ(Send(PLAT_MSG_DISPLAYCHANGE, 0, 0), "4 0 0");
    EXPECT_EQ(Send(PLAT_MSG_CHAR, '\t', 0), "7 0 0");
    EXPECT_EQ(Send(PLAT_MSG_CHAR, 'x', 0), "");
    EXPECT_EQ(Send(PLAT_MSG_SYSCHAR, 'x', 0), "8 120 0");
    // Enter with Alt is passed on as a key and then asks for a change of mode as well. The kind
    // depends on the present mode: 5 here, 6 once the window fills the screen.
    EXPECT_EQ(Send(PLAT_MSG_SYSCHAR, '\r', 0), "8 13 0, 5 0 0");
    m_window->ApplyMode(GR_MODE_FULL_SCREEN, WINDOW_STYLE_FRAMED);
    EXPECT_EQ(Send(PLAT_MSG_SYSCHAR, '\r', 0), "8 13 0, 6 0 0");
}

TEST_F(WindowTest, HandsClosingToTheInputLayer) {
    OsInputEvent event;
    ASSERT_TRUE(OsInputGetEvent(&event));
    EXPECT_EQ(event.type, OS_INPUT_DPI);
    EXPECT_EQ(event.x, static_cast<i32>(PlatGetDpi()));
    PlatWindowSend(m_window->GetHandle(), PLAT_MSG_CLOSE, 0, 0);
    // The message alone destroys nothing, so the window is still there for TearDown.
    EXPECT_TRUE(PlatWindowExists());
}

TEST_F(WindowTest, StandsWhereItsModeWantsIt) {
    const Rect4i screen = PlatDisplayGetRect(m_window->GetHandle());
    m_window->ApplyMode(GR_MODE_WINDOWED, WINDOW_STYLE_FRAMED);
    m_window->Show();
    m_window->Place({40, 50, 440, 350});
    EXPECT_EQ(m_window->GetClientArea(), (Rect4i{40, 50, 440, 350}));
    Pump();
    ASSERT_FALSE(s_events.empty());
    // The size reported is that of the client area: 440 - 40 by 350 - 50.
    EXPECT_EQ(s_events.back(), "3 400 300");

    // A place outside the display brings the window back to where it can be reached.
    const Rect4i fitted = m_window->FitRectToMonitor({-2000, -10, -1600, 290});
    // The width is kept and the top is moved down to the screen, and at least a part of the window
    // shows at the left edge.
    EXPECT_EQ(fitted.Width(), 400);
    EXPECT_EQ(fitted.top, screen.top);
    EXPECT_GT(fitted.right, screen.left);
    EXPECT_EQ(m_window->FitRectToMonitor({0, 0, 100, 9000}).Height(), screen.Height());

    m_window->ApplyMode(GR_MODE_WINDOWED, WINDOW_STYLE_MONITOR);
    // With this style the place asked for does not matter; the answer is the whole display.
    EXPECT_EQ(m_window->FitRectToMonitor({40, 50, 440, 350}), screen);
    Pump();
    EXPECT_EQ(m_window->GetClientArea(), screen);

    m_window->ApplyMode(GR_MODE_FULL_SCREEN, WINDOW_STYLE_FRAMED);
    EXPECT_EQ(m_window->GetClientArea(), (Rect4i{0, 0, screen.Width(), screen.Height()}));
}

TEST_F(WindowTest, InsistsOnItsFirstPlaceOnce) {
    m_window->Place({50, 60, 450, 360});
    m_window->Show();
    // The window manager has put its frame there.
    EXPECT_EQ(Send(PLAT_MSG_MOVE, 0, PlatMakePoint(51, 80)), "");
    EXPECT_EQ(m_window->GetClientArea(), (Rect4i{50, 60, 450, 360}));
    EXPECT_EQ(Send(PLAT_MSG_MOVE, 0, PlatMakePoint(51, 80)), "2 51 80");
}

TEST(Window, KeepsItsCaptionOnTheScreen) {
    const CXServer server;
    // A window that asks to be shown while the manager starts may wait for ever: it tells its process id once it runs.
    FILE* const manager = popen("openbox --startup 'sh -c \"echo \\$PPID\"' ", "r");
    pid_t process = 0;
    // A line that does not start with a number gives 0, so reading goes on until the id comes or
    // the output ends.
    for (char line[256]; !process && fgets(line, sizeof line, manager);)  // it may have other things to say
        process = atoi(line);
    if (!process) {
        pclose(manager);
        GTEST_SKIP();
    }
    Win32Window* window = Win32WindowCreate("Vessel", OnEvent, &s_events);
    window->Place({100, 0, 500, 300});
    window->Show();
    const auto stands = [&] {
        const i32 caption = PlatWindowGetCaptionHeight(window->GetHandle());
        // The window was asked to stand at the top edge, so the caption pushes its client area
        // down. Without the test for a caption above 0, the window would seem to stand right
        // before it has its frame.
        return caption > 0 && window->GetClientArea() == Rect4i{100, caption, 500, 300 + caption};
    };
    // Waits at most 1000 times 10 ms, about ten seconds, and handles messages in between.
    for (u32 i = 0; i < 1000 && !stands(); ++i) {
        for (bool quit; PlatWindowPump(false, &quit);) {
        }
        usleep(10000);
    }
    EXPECT_TRUE(stands());
    window->Destroy();
    // pclose waits for the command to end, so the manager has to be stopped first.
    kill(process, SIGTERM);
    pclose(manager);
}

TEST_F(WindowTest, EndsTheMessageLoopWithTheLastVisibleWindow) {
    Win32Window* other = Win32WindowCreate("Other", OnEvent, &s_events);
    other->Destroy();
    EXPECT_EQ(s_events.back(), "1 0 0");
    EXPECT_FALSE(Pump());
    m_window->Destroy();
    // Keeps TearDown from destroying the window a second time.
    m_window = nullptr;
    EXPECT_TRUE(Pump());
}
