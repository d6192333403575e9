/*
 * Sends made-up key presses and input method events to a real window on an X server of the test's
 * own and compares the messages that arrive. Keys go through the X server, while compositions and
 * commits are pushed straight into SDL's queue. Proc turns each message of interest into a word of
 * s_log, and Expect pumps the window until the log is long enough, compares it and empties it. So
 * each Expect covers what was sent since the one before.
 */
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
    // A composition is logged as its text, the cursor, and then each clause as
    // start-end:attribute. "x|1" is the text x with the cursor behind it and no clauses.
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
    // Reaching the expected length ends the wait, so a wrong log of that length fails at once. A
    // shorter one fails after 20 seconds and shows what did arrive.
    for (u32 ms = 0; ms < PATIENCE_MS && s_log.size() < log.size(); ++ms) {
        while (PlatWindowPump(false, &quit)) {
        }
        PlatSleep(1);
    }
    // The exchange empties the log even when the comparison fails, so one failure doesn't spoil
    // the next.
    EXPECT_EQ(std::exchange(s_log, {}), log);
}

// SDL keeps the text in a small array inside the event, and strcpy doesn't check its size, so only
// short texts may be passed. The queue takes a copy of the event.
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

class CFocusedWindow {
public:
    CFocusedWindow() : m_window(PlatWindowCreate({.client = {0, 0, 64, 48}, .needsDisplay = true, .proc = Proc})) {
        EXPECT_TRUE(m_window);
        PlatWindowShow(m_window, true);
        m_native = PlatWindowGetNative(m_window);
        // X gives the focus only to a window that is shown, hence the order. It is asked for
        // directly so that no window manager is needed, and the loop pumps until the news has
        // arrived.
        XSetInputFocus(GetDisplay(), m_native.window, RevertToParent, CurrentTime);
        for (bool quit; !PlatWindowHasFocus(m_window);)
            PlatWindowPump(false, &quit);
    }
    ~CFocusedWindow() { PlatWindowDestroy(m_window); }

    void Hold(u32 keyCode, u32 state = 0) const { Send(KeyPress, KeyPressMask, keyCode, state); }
    void Release(u32 keyCode, u32 state = 0) const { Send(KeyRelease, KeyReleaseMask, keyCode, state); }
    void Press(u32 keyCode, u32 state = 0) const {
        Hold(keyCode, state);
        Release(keyCode, state);
    }

private:
    Display* GetDisplay() const { return static_cast<Display*>(m_native.display); }
    void Send(i32 type, i64 mask, u32 keyCode, u32 state) const {
        XEvent event{};
        event.xkey = {
            type, 0,     True,    GetDisplay(), m_native.window, DefaultRootWindow(GetDisplay()), None, 0, 0, 0, 0,
            0,    state, keyCode, True};
        XSendEvent(GetDisplay(), m_native.window, True, mask, &event);
        // Without the flush the event could stay in the connection's buffer while the test already
        // waits for its effect.
        XFlush(GetDisplay());
    }

    PlatWindow* m_window;
    PlatNativeWindow m_native;
};

}  // namespace

TEST(PlatIme, TypesWithAndWithoutAnInputMethod) {
    const CXServer server;
    const CFocusedWindow window;
    // The second round without an input method shows that switching it off again brings back the
    // first behaviour.
    for (const bool isOn : {false, true, false}) {
        SCOPED_TRACE(isOn);
        PlatImeEnable(isOn);
        window.Press(38);
        Expect("key 65 char a ");
        window.Press(10, ShiftMask);
        Expect("key 49 char ! ");
        // Both presses are queued before the window is pumped, and still each character must
        // follow its own key.
        window.Press(38);  // during a long frame
        window.Press(56);
        Expect("key 65 char a key 66 char b ");
    }

    PlatImeEnable(true);
    // The cursor counts characters. The one letter takes three bytes in UTF-8, but its cursor is
    // 1.
    Edit("\u306B", 1);
    Edit("\u306B\u307B", 2);
    Expect("composes \u306B|1 composes \u306B\u307B|2 ");
    // A negative start puts the cursor at the end, 4, and makes no clauses.
    Edit("abcd", -1, -1);  // nobody knows where
    // The marked part from 1 to 3 becomes a clause of attribute 1, and the rest on either side,
    // 0-1 and 3-4, gets attribute 2.
    Edit("abcd", 1, 2);    // "bc" is being converted
    // From 2, a length of 9 would reach 11. The clause is cut at the end of the text, 4, and no
    // empty clause follows it.
    Edit("abcd", 2, 9);
    Expect("composes abcd|4 composes abcd|1,0-1:2,1-3:1,3-4:2 composes abcd|2,0-2:2,2-4:1 ");
    Commit("\u65E5\u672C");
    // The commit has ended the composition, so this adds nothing to the log. The same empty edit
    // below, with no commit before it, does end one.
    Edit("", 0);  // some say it again
    Expect("result \u65E5\u672C|0 end ");
    Edit("x", 1);
    Edit("", 0);
    Expect("composes x|1 composes |0 end ");
    // With no composition under way, a single character comes as a character message and not as a
    // result.
    Commit("\u3002");
    Expect("method \u3002 ");
}

TEST(PlatIme, KeysWithCtrlOrAltTypeNothingThoughTheyAreReadLate) {
    constexpr u32 CTRL = 37, ALT = 64, ALT_GR = 108, A = 38, Q = 24;
    const CXServer server;
    const struct {
        const char* layout;
        u32 held, state, key;
        const char* log;
    } rows[] = {
        {"ru", CTRL, ControlMask, A, "key 17 key 65 key 65 char \u0444 "},  // whose letters have no control codes
        {"ru", ALT, Mod1Mask, A, "key 65 char \u0444 "},
        {"de", ALT_GR, Mod5Mask, Q, "key 18 key 81 char @ key 65 char a "}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.log);
        ASSERT_EQ(std::system((std::string("setxkbmap ") + row.layout).c_str()), 0);
        const CFocusedWindow window;
        window.Hold(row.held);
        window.Press(row.key, row.state);
        // X reports the modifiers as they were before the event, so the release of a modifier
        // still carries its own bit, while the press above carries none.
        window.Release(row.held, row.state);
        // Everything is sent before the first pump. By then the modifier is up again, so its state
        // must be taken from each key event and not from the keyboard.
        window.Press(A);
        Expect(row.log);
    }
}
