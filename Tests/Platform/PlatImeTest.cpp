#include "Platform/PlatIme.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <utility>

#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Platform/XServer.h"

// Its macros would get into the way of the headers above.
#include <X11/Xlib.h>

namespace {

std::string s_log;

i64 Proc(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    const std::string character = PlatToUtf8(std::u16string(1, static_cast<char16_t>(wParam)));
    if (message == PLAT_MSG_KEYDOWN) s_log += "key " + std::to_string(wParam) + " ";
    if (message == PLAT_MSG_CHAR) s_log += "char " + character + " ";
    if (message == PLAT_MSG_IME_CHAR) s_log += "method " + character + " ";
    if (message == PLAT_MSG_IME_ENDCOMPOSITION) s_log += "end ";
    if (message == PLAT_MSG_IME_COMPOSITION) {
        const auto* composition = reinterpret_cast<const PlatComposition*>(lParam);
        s_log += (composition->isResult ? "result " : "composes ") + PlatToUtf8(composition->text) + "|" +
                 std::to_string(composition->cursor);
        for (const PlatClause& clause : composition->clauses)
            s_log += "," + std::to_string(clause.start) + "-" + std::to_string(clause.end) + ":" +
                     std::to_string(clause.attribute);
        s_log += " ";
    }
    return PlatWindowDefault(window, message, wParam, lParam);
}

// Waits until as much has come as is expected. What comes beyond that stands at the beginning of the next log.
void Expect(const std::string& log) {
    constexpr u32 PATIENCE_MS = 20'000;
    bool quit;
    for (u32 ms = 0; ms < PATIENCE_MS && s_log.size() < log.size(); ++ms) {
        while (PlatWindowPump(false, &quit)) {
        }
        PlatSleep(1);
    }
    EXPECT_EQ(std::exchange(s_log, {}), log);
}

void Edit(const char* text, i32 start, i32 length = 0) {
    SDL_Event event{};
    event.type = SDL_TEXTEDITING;
    event.edit.windowID = 1;
    event.edit.start = start;
    event.edit.length = length;
    std::strcpy(event.edit.text, text);
    SDL_PushEvent(&event);
}

void Commit(const char* text) {
    SDL_Event event{};
    event.type = SDL_TEXTINPUT;
    event.text.windowID = 1;
    std::strcpy(event.text.text, text);
    SDL_PushEvent(&event);
}

}  // namespace

TEST(PlatIme, TypesWithAndWithoutAnInputMethod) {
    const CXServer server;
    PlatWindow* window = PlatWindowCreate({.client = {0, 0, 64, 48}, .needsDisplay = true, .proc = Proc});
    ASSERT_TRUE(window);
    PlatWindowShow(window, true);
    const PlatNativeWindow native = PlatWindowGetNative(window);
    Display* display = static_cast<Display*>(native.display);
    XSetInputFocus(display, native.window, RevertToParent, CurrentTime);
    const auto press = [&](u32 keyCode, u32 state) {
        XEvent event{};
        event.xkey = {KeyPress, 0, True,  display, native.window, DefaultRootWindow(display), None, 0, 0, 0,
                      0,        0, state, keyCode, True};
        XSendEvent(display, native.window, True, KeyPressMask, &event);
        event.type = KeyRelease;
        XSendEvent(display, native.window, True, KeyReleaseMask, &event);
        XFlush(display);
    };
    while (!PlatWindowHasFocus(window)) {
        bool quit;
        PlatWindowPump(false, &quit);
    }
    for (const bool isOn : {false, true, false}) {
        SCOPED_TRACE(isOn);
        PlatImeEnable(isOn);
        press(38, 0);
        Expect("key 65 char a ");
        press(10, ShiftMask);
        Expect("key 49 char ! ");
        press(38, 0);  // during a long frame
        press(56, 0);
        Expect("key 65 char a key 66 char b ");
    }

    PlatImeEnable(true);
    Edit("\u306B", 1);
    Edit("\u306B\u307B", 2);
    Expect("composes \u306B|1 composes \u306B\u307B|2 ");
    Edit("abcd", -1, -1);  // nobody knows where
    Edit("abcd", 1, 2);    // "bc" is being converted
    Edit("abcd", 2, 9);
    Expect("composes abcd|4 composes abcd|1,0-1:2,1-3:1,3-4:2 composes abcd|2,0-2:2,2-4:1 ");
    Commit("\u65E5\u672C");
    Edit("", 0);  // some say it again
    Expect("result \u65E5\u672C|0 end ");
    Edit("x", 1);
    Edit("", 0);
    Expect("composes x|1 composes |0 end ");
    Commit("\u3002");
    Expect("method \u3002 ");
    PlatWindowDestroy(window);
}
