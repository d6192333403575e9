/*
 * Plays the other running copy of the program by holding the named mutex that
 * OsAcquireInstanceMutex looks for, with or without a window of the same title. With no window to
 * show, the call waits for the mutex and becomes the first instance; with one, it brings that
 * window up and reports the other instance. The mutex name is a fixed prefix plus the title in
 * UTF-8, and both sides have to build it alike.
 */
#include "Base/Instance.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "Platform/PlatBase.h"
#include "Platform/PlatThread.h"
#include "Platform/PlatTime.h"
#include "Platform/XServer.h"

// Behind the others, because its macros are plain words.
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace {

// Named after this process, so that tests running side by side don't meet.
const std::u16string s_title = PlatFromUtf8("Instance Test " + std::to_string(getpid()));
const std::string s_mutexName = "HQ-Mutex-Window-" + PlatToUtf8(s_title);

}  // namespace

TEST(Instance, TakesOverWhenTheOtherCopyEnds) {
    bool exists, timedOut;
    PlatNamedMutex* other = PlatMutexCreate(s_mutexName.c_str(), &exists);
    EXPECT_FALSE(exists);
    // The mutex is let go only after 50 ms, so the call below normally finds it taken and has to
    // wait.
    std::thread ends([other] {
        PlatSleep(50);
        PlatMutexClose(other);
    });
    EXPECT_EQ(OsAcquireInstanceMutex(s_title.c_str(), &timedOut), INSTANCE_FIRST);
    EXPECT_FALSE(timedOut);
    ends.join();
    PlatMutexClose(PlatMutexCreate(s_mutexName.c_str(), &exists));
    EXPECT_TRUE(exists);  // held until the program ends
}

TEST(Instance, BringsTheOtherCopysWindowForward) {
    CXServer server;
    Display* display = XOpenDisplay(nullptr);
    ASSERT_TRUE(display);
    // The letter outside ASCII makes the title depend on correct UTF-8 in both the mutex name and
    // the window property.
    const std::u16string title = s_title + u" ä";
    const std::string title8 = PlatToUtf8(title);
    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 10, 10, 0, 0, 0);
    char name[] = "test", className[] = "HalcyraGame";
    XClassHint hint{name, className};
    XSetClassHint(display, window, &hint);
    XChangeProperty(display, window, XInternAtom(display, "_NET_WM_NAME", False),
                    XInternAtom(display, "UTF8_STRING", False), 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(title8.data()), static_cast<int>(title8.size()));
    // The server must have handled the requests before another connection searches for the window.
    XSync(display, False);

    bool exists, timedOut;
    PlatNamedMutex* other = PlatMutexCreate(("HQ-Mutex-Window-" + title8).c_str(), &exists);
    EXPECT_EQ(OsAcquireInstanceMutex(title.c_str(), &timedOut), INSTANCE_OTHER);
    EXPECT_FALSE(timedOut);
    XWindowAttributes attributes;
    XGetWindowAttributes(display, window, &attributes);
    // The test never maps the window, so being viewable proves that the call did it.
    EXPECT_EQ(attributes.map_state, IsViewable);

    std::thread dies([other] {
        PlatSleep(50);
        PlatMutexClose(other);
    });
    // The window still exists here, but its mutex is released, and that alone decides who is
    // first.
    EXPECT_EQ(OsAcquireInstanceMutex(title.c_str(), &timedOut), INSTANCE_FIRST);
    dies.join();
    XCloseDisplay(display);
}
