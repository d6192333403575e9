/*
 * Opens a window on an X server of the test's own and checks that PlatWindowsHide unmaps it when
 * given this process's id, and leaves it alone when given another.
 */
#include "Platform/PlatMessage.h"

#include <gtest/gtest.h>

// X11 defines words that the test library uses.
#include <SDL.h>
#include <SDL_syswm.h>

#include "Platform/XServer.h"

TEST(PlatMessage, TheWindowsOfAFailedProcessCanBeHidden) {
    CXServer server;
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11");
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* const window = SDL_CreateWindow("Game", 0, 0, 64, 64, SDL_WINDOW_SHOWN);
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    ASSERT_TRUE(SDL_GetWindowWMInfo(window, &info));
    const auto isShown = [&] {
        XWindowAttributes attributes;
        XGetWindowAttributes(info.info.x11.display, info.info.x11.window, &attributes);
        return attributes.map_state != IsUnmapped;
    };
    EXPECT_TRUE(isShown());
    // Another id comes first, since hiding every window regardless of its owner would pass the
    // second check too.
    PlatWindowsHide(getpid() + 1);
    EXPECT_TRUE(isShown());
    PlatWindowsHide(getpid());
    EXPECT_FALSE(isShown());
    SDL_Quit();
}
