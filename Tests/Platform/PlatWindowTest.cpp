#include "Platform/PlatWindow.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "Platform/PlatInput.h"
#include "Platform/PlatWindowInternal.h"
#include "Platform/XServer.h"

// Its macros would get into the way of the headers above.
#include <X11/XKBlib.h>

namespace {

struct Message {
    u32 message;
    u64 wParam;
    i64 lParam;
    bool operator==(const Message&) const = default;
};
std::vector<Message> s_messages;

i64 Proc(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    s_messages.push_back({message, wParam, lParam});
    return PlatWindowDefault(window, message, wParam, lParam);
}

void PumpAll() {
    for (bool quit; PlatWindowPump(false, &quit);) {
    }
}

bool HasMessage(const Message& wanted) {
    return std::find(s_messages.begin(), s_messages.end(), wanted) != s_messages.end();
}

SDL_Event KeyEvent(u32 type, SDL_Scancode scancode, u32 windowId, u8 repeat = 0) {
    SDL_Event event{};
    event.type = type;
    event.key.windowID = windowId;
    event.key.keysym.scancode = scancode;
    event.key.repeat = repeat;
    return event;
}

}  // namespace

TEST(PlatWindow, TellsWhatHappensOnTheScreen) {
    const CXServer server;
    s_messages.clear();
    PlatWindow* window =
        PlatWindowCreate({.title = u"T\u00e9st", .client = {10, 20, 330, 260}, .needsDisplay = true, .proc = Proc});
    ASSERT_TRUE(window);
    EXPECT_EQ(s_messages.front().message, PLAT_MSG_CREATE);
    EXPECT_FALSE(PlatWindowIsShown(window));
    EXPECT_TRUE(PlatWindowGetNative(window).display);
    PlatWindowShow(window, true);
    PumpAll();
    EXPECT_TRUE(HasMessage({PLAT_MSG_SIZE, PLAT_SIZE_RESTORED, PlatMakePoint(320, 240)}));
    PlatWindowSetRect(window, {50, 60, 450, 360});
    PumpAll();
    EXPECT_EQ(PlatWindowGetRect(window), (Rect4i{50, 60, 450, 360}));
    EXPECT_TRUE(HasMessage({PLAT_MSG_SIZE, PLAT_SIZE_RESTORED, PlatMakePoint(400, 300)}));

    PlatWindowSetStyle(window, PLAT_WINDOW_FULLSCREEN);
    PumpAll();
    EXPECT_EQ(PlatWindowGetRect(window), PlatDisplayGetRect(window));

    // Keys by their place, with the marks that tell pairs apart.
    SDL_Event click{};
    const u32 id = 1;
    s_messages.clear();
    for (SDL_Event event : {KeyEvent(SDL_KEYDOWN, SDL_SCANCODE_Q, id), KeyEvent(SDL_KEYDOWN, SDL_SCANCODE_Q, id, 1),
                            KeyEvent(SDL_KEYUP, SDL_SCANCODE_Q, id), KeyEvent(SDL_KEYDOWN, SDL_SCANCODE_RCTRL, id)})
        SDL_PushEvent(&event);
    click.type = SDL_MOUSEBUTTONDOWN;
    click.button = {SDL_MOUSEBUTTONDOWN, 0, id, 0, SDL_BUTTON_RIGHT, SDL_PRESSED, 1, 0, -3, 40};
    SDL_PushEvent(&click);
    PumpAll();
    const std::vector<Message> expected{
        {PLAT_MSG_KEYDOWN, 'Q', i64{'q'} << PLAT_KEY_SIGN_SHIFT | 0x10 << PLAT_KEY_SCAN_SHIFT},
        {PLAT_MSG_KEYDOWN, 'Q', i64{'q'} << PLAT_KEY_SIGN_SHIFT | 0x10 << PLAT_KEY_SCAN_SHIFT | PLAT_KEY_REPEAT},
        {PLAT_MSG_KEYUP, 'Q', 0x10 << PLAT_KEY_SCAN_SHIFT | PLAT_KEY_REPEAT},
        {PLAT_MSG_KEYDOWN, 0x11, 0x1D << PLAT_KEY_SCAN_SHIFT | PLAT_KEY_EXTENDED},
        {PLAT_MSG_MOUSEDOWN, 2, PlatMakePoint(-3, 40)},
    };
    std::erase_if(s_messages, [](const Message& m) {
        return m.message < PLAT_MSG_KEYDOWN || m.message == PLAT_MSG_MOUSEMOVE || m.message == PLAT_MSG_MOUSELEAVE;
    });
    EXPECT_EQ(s_messages, expected);
    EXPECT_EQ(PlatPointX(PlatMakePoint(-3, 40)), -3);
    EXPECT_EQ(PlatKeyFromScan(0x10), u32{'Q'});

    // Below a dialog it hears nothing.
    PlatWindow* const dialog = PlatWindowCreate({.client = {0, 0, 90, 60}, .isDialog = true, .proc = Proc});
    PlatWindowShow(dialog, true);
    PumpAll();
    s_messages.clear();
    SDL_PushEvent(&click);
    PumpAll();
    EXPECT_FALSE(HasMessage({PLAT_MSG_MOUSEDOWN, 2, PlatMakePoint(-3, 40)}));
    SDL_Event release = click;
    release.type = SDL_MOUSEBUTTONUP;
    SDL_PushEvent(&release);
    PumpAll();
    EXPECT_TRUE(HasMessage({PLAT_MSG_MOUSEUP, 2, PlatMakePoint(-3, 40)}))
        << "pressed before, it would be held for ever";
    PlatWindowDestroy(dialog);
    SDL_PushEvent(&click);
    PumpAll();
    EXPECT_TRUE(HasMessage({PLAT_MSG_MOUSEDOWN, 2, PlatMakePoint(-3, 40)}));

    s_messages.clear();
    PlatWindowPost(window, PLAT_MSG_CLOSE, 0, 0);  // the default handling destroys it
    PumpAll();
    EXPECT_EQ(s_messages.back().message, PLAT_MSG_DESTROY);
    EXPECT_FALSE(PlatWindowExists());
}

// As happens when the game and the desktop start together.
TEST(PlatWindow, OpensThoughTheWindowManagerHasMissedIt) {
    const CXServer server;
    Display* const display = XOpenDisplay(nullptr);
    ASSERT_TRUE(display);
    XSelectInput(display, DefaultRootWindow(display), SubstructureRedirectMask);
    XSync(display, False);
    std::thread manager([display] {
        XEvent event;
        for (u32 requests = 0; requests < 2;) {
            XNextEvent(display, &event);
            if (event.type == MapRequest) ++requests;
        }
        XMapWindow(display, event.xmaprequest.window);
        XSync(display, False);
    });
    PlatWindow* const window = PlatWindowCreate({.client = {0, 0, 320, 240}, .needsDisplay = true, .proc = Proc});
    ASSERT_TRUE(window);
    PlatWindowShow(window, true);
    EXPECT_TRUE(PlatWindowIsShown(window));
    manager.join();
    PlatWindowDestroy(window);
    XCloseDisplay(display);
}

// Whoever picks one thing and then its neighbour hasn't clicked the neighbour twice.
TEST(PlatWindow, OnlyOnePlaceCanBeClickedTwice) {
    const CXServer server;
    PlatWindow* window = PlatWindowCreate({.client = {0, 0, 320, 240}, .needsDisplay = true, .proc = Proc});
    ASSERT_TRUE(window);
    PlatWindowShow(window, true);
    PumpAll();
    const auto countDoubles = [](const char* what) {
        s_messages.clear();
        EXPECT_EQ(std::system(what), 0);
        const auto isUp = [](const Message& m) { return m.message == PLAT_MSG_MOUSEUP; };
        for (u32 i = 0; i < 500 && std::count_if(s_messages.begin(), s_messages.end(), isUp) < 2; ++i) {
            SDL_Delay(10);
            PumpAll();
        }
        return std::count_if(s_messages.begin(), s_messages.end(),
                             [](const Message& m) { return m.message == PLAT_MSG_MOUSEDOUBLE; });
    };
    EXPECT_EQ(countDoubles("xdotool mousemove 100 100 click 1 mousemove 100 116 click 1"), 0);
    EXPECT_EQ(countDoubles("xdotool mousemove 200 100 click 1 mousemove 201 101 click 1"), 1);
    EXPECT_EQ(countDoubles("xdotool mousemove 200 200 click 1 sleep 0.7 click 1"), 0) << "they were read together";
    EXPECT_EQ(countDoubles("xdotool mousemove 100 200 mousedown 3 click 1 mouseup 3 click 1"), 0) << "one step ahead";
    PlatWindowDestroy(window);
}

TEST(PlatInput, CallsKeysByWhatIsPrintedOnThem) {
    constexpr u32 BACK_QUOTE = 0xC0, SEMICOLON = 0xBA;
    const CXServer server;
    const struct {
        const char* layouts;
        u32 current;
        char16_t q, semicolon, backQuote, shift2, altGr3, shiftQuote, besideRightShift = 0;
    } rows[] = {{"us", 0, u'Q', u';', u'`', u'@', u'3', u'"'},
                {"us -variant intl", 0, u'Q', u';', u'`', u'@', u'³', u'"'},  // it puts dots on the next letter
                {"de", 0, u'Q', u'Ö', u'^', u'"', u'³', u'Ä'},
                {"br", 0, u'Q', u'Ç', u'\'', u'@', u'³', u'^', u'/'},
                {"fr,us", 0, u'A', u'M', u'²', u'2', u'#', u'%'},
                {"fr,us", 1, u'Q', u';', u'`', u'@', u'3', u'"'},
                {"ru", 0, u'Й', u'Ж', u'Ё', u'"', u'3', 0}};
    Display* const display = XOpenDisplay(nullptr);
    ASSERT_TRUE(display);
    for (const auto& row : rows) {
        ASSERT_EQ(std::system((std::string("setxkbmap ") + row.layouts).c_str()), 0);
        PlatWindow* const window = PlatWindowCreate({.client = {0, 0, 64, 48}, .needsDisplay = true, .proc = Proc});
        ASSERT_TRUE(window);
        XkbLockGroup(display, XkbUseCoreKbd, row.current);
        XSync(display, False);
        EXPECT_EQ(PlatKeyGetChar('Q', false), row.q);
        EXPECT_EQ(PlatKeyGetChar(SEMICOLON, false), row.semicolon);
        EXPECT_EQ(PlatKeyGetChar(BACK_QUOTE, false), row.backQuote);
        const auto getSign = [&](SDL_Scancode key, u32 held) {
            return PlatKeyGetSign(PlatWindowGetNative(window).display, *PlatKeyFromSdl(key), held);
        };
        EXPECT_EQ(getSign(SDL_SCANCODE_2, KMOD_LSHIFT), row.shift2);
        EXPECT_EQ(getSign(SDL_SCANCODE_3, KMOD_RALT), row.altGr3);
        EXPECT_EQ(getSign(SDL_SCANCODE_APOSTROPHE, KMOD_RSHIFT), row.shiftQuote);
        EXPECT_EQ(getSign(SDL_SCANCODE_INTERNATIONAL1, 0), row.besideRightShift);
        PlatWindowDestroy(window);
    }
    XCloseDisplay(display);
}

TEST(PlatWindow, LivesInMemoryWithoutADisplay) {
    unsetenv("DISPLAY");
    EXPECT_FALSE(PlatWindowCreate({.client = {0, 0, 64, 48}, .needsDisplay = true, .proc = Proc}));
    PlatWindow* window = PlatWindowCreate({.client = {0, 0, 64, 48}, .proc = Proc});
    ASSERT_TRUE(window);
    EXPECT_EQ(PlatWindowGetRect(window).Width(), 64);
    EXPECT_FALSE(PlatWindowGetNative(window).display);
    PlatDisplaySetOffscreenSize({1920, 1080});
    PlatWindowSetStyle(window, PLAT_WINDOW_FULLSCREEN);
    EXPECT_EQ(PlatWindowGetRect(window), (Rect4i{0, 0, 1920, 1080}));
    PlatWindowDestroy(window);
}
