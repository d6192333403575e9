#include "Event/Event.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "Base/Io.h"
#include "Base/Key.h"
#include "Base/Time.h"
#include "Event/EventSecret.h"
#include "Event/EvtInternal.h"
#include "Event/OsInput.h"
#include "Event/OsInputWindow.h"
#include "Event/ProgramRun.h"
#include "Platform/PlatInput.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindow.h"
#include "Platform/XServer.h"

namespace {

std::vector<std::string> s_log;

void RunProgram(EventHandler onStart, const char16_t* recordFile = nullptr, const char16_t* playbackFile = nullptr) {
    s_log.clear();
    if (playbackFile)
        EventContextCreatePlayback(onStart, playbackFile);
    else
        EventContextCreate(onStart, {}, recordFile);
    IoWaitForExit();
}

// Events of the input layer, as a platform's overlay would add them.
class CInput : public IOsInputProvider {
public:
    void Poll(Translate translate, void* argument) override {
        for (const OsInputEvent& event : m_events)
            translate(event, argument);
        m_events.clear();
    }
    bool IsKeyboardAvailable() override { return false; }
    bool ShowKeyboard(const Rect4i&) override { return false; }
    void HideKeyboard() override {}
    std::vector<OsInputEvent> m_events;
};
CInput s_input;

std::string Describe(const EventInfo& info, const void* payload) {
    char text[128];
    switch (info.id) {
        case EVENT_KEY_DOWN:
        case EVENT_KEY_UP: {
            const auto& key = *static_cast<const EventKey*>(payload);
            std::snprintf(text, sizeof text, "%s %u m%u", info.id == EVENT_KEY_DOWN ? "down" : "up", key.key,
                          key.modifiers);
            return text;
        }
        case EVENT_MOUSE_DOWN:
        case EVENT_MOUSE_UP:
        case EVENT_MOUSE_MOVE: {
            const auto& mouse = *static_cast<const EventMouse*>(payload);
            const char* name = info.id == EVENT_MOUSE_DOWN ? "press" : info.id == EVENT_MOUSE_UP ? "release" : "move";
            std::snprintf(text, sizeof text, "%s %u %.2f,%.2f b%u", name, mouse.button, f64{mouse.point.x},
                          f64{mouse.point.y}, mouse.buttonState);
            return text;
        }
        case EVENT_TOUCH_DOWN:
        case EVENT_TOUCH_UP: {
            const auto& touch = *static_cast<const EventTouch*>(payload);
            std::snprintf(text, sizeof text, "touch %s %u s%u", info.id == EVENT_TOUCH_DOWN ? "down" : "up",
                          touch.touch, touch.touchState);
            return text;
        }
        default:
            return "event " + std::to_string(info.id);
    }
}
void LogInput(const EventInfo& info, const void* payload) {
    s_log.push_back(Describe(info, payload));
}

std::atomic<u32> s_sleptMs;
template <u64 PER_SECOND>
u64 ReadClock() {
    const std::chrono::duration<f64> now = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<u64>(now.count() * PER_SECOND);
}

}  // namespace

TEST(Event, HandlersAreCalledByPriorityUntilOneHandles) {
    EXPECT_RUN(([] {
        RunProgram([](const EventInfo&, const void*) {
            EventRegisterHandler(
                EVENT_FRAME, [](const EventInfo&, const void*) { s_log.push_back("low"); }, -1);
            EventRegisterHandler(
                EVENT_FRAME, [](const EventInfo&, const void*) { s_log.push_back("first"); }, 0);
            EventRegisterHandler(
                EVENT_FRAME,
                [](const EventInfo& info, const void*) {
                    s_log.push_back("second");
                    if (s_log.size() > 5) {
                        *info.handled = 1;
                        EventQuit();
                    }
                },
                0);
            static EventHandler s_once;
            s_once = [](const EventInfo&, const void*) {
                s_log.push_back("once");
                EventUnregisterHandler(EVENT_FRAME, s_once);
            };
            EventRegisterHandler(EVENT_FRAME, s_once, 1);
        });
        const std::vector<std::string> expected{"once", "first", "second", "low", "first", "second"};
        EXPECT_EQ(s_log, expected);
    }()));
}

TEST(Event, MessagesOfATickComeWithTheNext) {
    EXPECT_RUN(([] {
        RunProgram([](const EventInfo&, const void*) {
            static u32 s_frame = 0;
            EventRegisterHandler(
                EVENT_FRAME,
                [](const EventInfo&, const void*) {
                    s_log.push_back("frame");
                    const u32 number = ++s_frame;
                    if (number < 3) {
                        EXPECT_TRUE(EventPost(EventContextGetActive(), 1, 7, &number, sizeof number));
                    }
                    if (number == 3) {
                        EventContextEnd();
                        EXPECT_FALSE(EventPost(EventContextGetActive(), 1, 7, nullptr, 0));
                    }
                },
                0);
            EventRegisterHandler(
                EVENT_MESSAGE,
                [](const EventInfo&, const void* payload) {
                    const auto* message = static_cast<const EventMessage*>(payload);
                    EXPECT_EQ(message->messageId, 7u);
                    EXPECT_EQ(*static_cast<const u32*>(message->Data()), s_frame);
                    s_log.push_back("message");
                },
                0);
            EventRegisterHandler(
                EVENT_QUIT, [](const EventInfo&, const void*) { s_log.push_back("quit"); }, 0);
        });
        const std::vector<std::string> expected{"frame", "message", "frame", "message", "frame", "quit"};
        EXPECT_EQ(s_log, expected);
    }()));
}

TEST(Event, TimersFireOnceInTheirOrder) {
    EXPECT_RUN(([] {
        RunProgram([](const EventInfo&, const void*) {
            const auto log = [](const EventTimer& timer) {
                s_log.push_back(static_cast<const char*>(timer.argument));
                EXPECT_EQ(timer.milliseconds, timer.seconds * 1000);
            };
            EventTimerCreate(
                0.04f, [](const EventTimer&) { EventQuit(); }, nullptr);
            EventTimerCreate(0.02f, log, const_cast<char*>("later"));
            EventTimerCreate(0.01f, log, const_cast<char*>("cancelled"));
            EventTimerCreate(0, log, const_cast<char*>("now"));
            EventTimerCancel(log, const_cast<char*>("cancelled"));
        });
        // "cancelled" compares by address, which equal literals share.
        const std::vector<std::string> expected{"now", "later"};
        EXPECT_EQ(s_log, expected);
    }()));
}

TEST(Event, TheHourIsRightWhenTheComputerHasSlept) {
    EXPECT_RUN(([] {
        static const PlatClock clock{
            [] { return static_cast<u32>(ReadClock<1000>()); },
            ReadClock<PLAT_COUNTER_FREQUENCY>,
            [] { return TimeSecondsToFileTime(1000) + ReadClock<10'000'000>() + u64{s_sleptMs} * 10'000; },
            [] { return s_sleptMs.load(); },
        };
        PlatTimeSetClock(&clock);
        RunProgram([](const EventInfo&, const void*) {
            static u32 s_frame = 0, s_ms = 0;
            EventRegisterHandler(
                EVENT_FRAME,
                [](const EventInfo&, const void*) {
                    if (++s_frame == 3) {
                        s_ms = TimeGetMs();
                        s_sleptMs = 8 * 3'600'000;
                    }
                    if (s_frame < 6) return;
                    EXPECT_NEAR(TimeGetSeconds(), TimeFileTimeToSeconds(clock.file()), 5);
                    EXPECT_LT(TimeGetMs() - s_ms, 5000u);  // nothing has happened meanwhile
                    EventQuit();
                },
                0);
        });
    }()));
}

TEST(Event, InputFollowsWhatIsHeldDown) {
    static const struct {
        const char* name;
        std::vector<OsInputEvent> input;
        std::vector<std::string> events;
    } s_rows[] = {
        {"modifiers",
         {{OS_INPUT_KEY_DOWN, 0, 0, KEY_CTRL},
          {OS_INPUT_KEY_DOWN, 0, 0, 'A'},
          {OS_INPUT_KEY_UP, 0, 0, 'A'},
          {OS_INPUT_KEY_UP, 0, 0, KEY_CTRL}},
         {"down 1 m2", "down 65 m2", "up 65 m2", "up 1 m0"}},
        {"the release of Print Screen alone", {{OS_INPUT_KEY_UP, 0, 0, 16}}, {"down 16 m0", "up 16 m0"}},
        {"a release without a press", {{OS_INPUT_KEY_UP, 0, 0, 'B'}}, {}},
        {"leaving the program",
         {{OS_INPUT_KEY_DOWN, 0, 0, KEY_SHIFT}, {OS_INPUT_KEY_DOWN, 0, 0, 'W'}, {OS_INPUT_ACTIVATE, 0, 0, 0}},
         {"down 2 m4", "down 87 m4", "up 2 m0", "up 87 m0"}},
        {"buttons",
         {{OS_INPUT_MOUSE_DOWN, 50, 49, 0},
          {OS_INPUT_MOUSE_DOWN, 50, 49, 0},
          {OS_INPUT_MOUSE_DOWN, 50, 49, 2},
          {OS_INPUT_MOUSE_RELEASED}},
         {"press 0 0.25,0.50 b1", "press 2 0.25,0.50 b5", "release 0 0.25,0.50 b0", "release 2 0.25,0.50 b0"}},
        {"the same place twice",
         {{OS_INPUT_MOUSE_MOVE, 100, 99}, {OS_INPUT_MOUSE_MOVE, 100, 99}},
         {"move 5 0.50,0.00 b0"}},
        {"the first finger clicks",
         {{OS_INPUT_TOUCH_DOWN, 0, 99, 0}, {OS_INPUT_TOUCH_DOWN, 0, 99, 1}, {OS_INPUT_TOUCH_RELEASED, 0, 99}},
         {"touch down 0 s1", "move 5 0.00,0.00 b0", "press 0 0.00,0.00 b1", "touch down 1 s3", "touch up 0 s0",
          "touch up 1 s0", "release 0 0.00,0.00 b0"}},
    };
    EXPECT_RUN(([] {
        RunProgram([](const EventInfo&, const void*) {
            for (u32 id : {EVENT_KEY_DOWN, EVENT_KEY_UP, EVENT_MOUSE_DOWN, EVENT_MOUSE_UP, EVENT_MOUSE_MOVE,
                           EVENT_TOUCH_DOWN, EVENT_TOUCH_UP})
                EventRegisterHandler(id, LogInput, 0);
            OsInputAddProvider(&s_input, 0);
            s_input.m_events = {{OS_INPUT_CLIENT_SIZE, 200, 100}};
            EventRegisterHandler(
                EVENT_FRAME,
                [](const EventInfo&, const void*) {
                    static u32 s_row = 0;
                    if (s_row) {
                        EXPECT_EQ(s_log, s_rows[s_row - 1].events) << s_rows[s_row - 1].name;
                    }
                    s_log.clear();
                    if (s_row == arrsize(s_rows)) return EventQuit();
                    s_input.m_events = s_rows[s_row++].input;
                },
                0);
        });
        EXPECT_EQ(EventGetClientSize(), (Coord2u{200, 100}));
    }()));
}

// A figure is turned with the right button; the wheel may be pressed meanwhile.
TEST(Event, ThePointerIsShownAsOftenAsItWasHidden) {
    static const OsInputEvent s_hands[] = {{OS_INPUT_MOUSE_DOWN, 50, 50, 2},
                                           {OS_INPUT_MOUSE_DOWN, 50, 50, 1},
                                           {OS_INPUT_MOUSE_UP, 50, 50, 2},
                                           {OS_INPUT_MOUSE_UP, 50, 50, 1}};
    static i32 s_shown;
    EXPECT_RUN(([] {
        const CXServer server;
        RunProgram([](const EventInfo&, const void*) {
            static PlatWindow* const s_window =
                PlatWindowCreate({.client = {0, 0, 320, 240}, .needsDisplay = true, .proc = PlatWindowDefault});
            PlatWindowShow(s_window, true);
            OsInputAttach(s_window);
            EventRegisterHandler(
                EVENT_MOUSE_DOWN,
                [](const EventInfo&, const void* event) {
                    EXPECT_TRUE(EventRequestMouseCapture(static_cast<const EventMouse*>(event)->button));
                },
                0);
            EventRegisterHandler(
                EVENT_MOUSE_CAPTURE,
                [](const EventInfo&, const void* show) { s_shown += *static_cast<const u32*>(show) ? 1 : -1; }, 0);
            OsInputAddProvider(&s_input, 0);
            EventRegisterHandler(
                EVENT_FRAME,
                [](const EventInfo&, const void*) {
                    static u32 s_hand = 0;
                    if (!s_hand && !PlatWindowHasFocus(s_window)) return;  // which the server gives a little later
                    if (s_hand == arrsize(s_hands) + 1) return EventQuit();
                    if (s_hand < arrsize(s_hands)) s_input.m_events = {s_hands[s_hand]};
                    ++s_hand;
                },
                0);
        });
        EXPECT_EQ(s_shown, 0);
    }()));
}

// ---- Recordings ----

namespace {

// A little game whose state hangs on input, time and chance.
u32 s_state;
u32 s_frames;
bool s_hasChecksum = true;
void StartGame(const EventInfo&, const void*) {
    EventRegisterHandler(
        EVENT_UPDATE,
        [](const EventInfo&, const void* payload) { s_state = s_state * 31 + *static_cast<const u32*>(payload); }, 0);
    EventRegisterHandler(
        EVENT_KEY_DOWN,
        [](const EventInfo&, const void* payload) { s_state ^= static_cast<const EventKey*>(payload)->key << 8; }, 0);
    EventRegisterHandler(
        EVENT_FRAME,
        [](const EventInfo& info, const void*) {
            s_state += RandU32() + TimeGetMs();
            if (s_hasChecksum) info.frame->checksums[0] = s_state;
            ++s_frames;
            if (!EventContextIsPlayback()) {
                if (s_frames == 3) s_input.m_events = {{OS_INPUT_KEY_DOWN, 0, 0, 'X'}};
                if (s_frames == 20) EventQuit();
            }
        },
        0);
    EventRegisterHandler(
        EVENT_DESYNC, [](const EventInfo&, const void*) { s_log.push_back("desync"); }, 0);
}

struct RecordFile {
    std::string native = ::testing::TempDir() + "run-" + std::to_string(getpid()) + ".rec";
    std::u16string path{native.begin(), native.end()};
    ~RecordFile() { std::remove(native.c_str()); }
};

}  // namespace

TEST(Event, ARecordedRunPlaysBackAlike) {
    RecordFile file;
    EXPECT_RUN(([&] {
        OsInputAddProvider(&s_input, 0);
        RunProgram(StartGame, file.path.c_str());
        EXPECT_EQ(s_frames, 20u);
    }()));
    EXPECT_RUN(([&] {
        OsInputAddProvider(&s_input, 0);
        s_input.m_events = {{OS_INPUT_KEY_DOWN, 0, 0, 'Y'}};  // what is typed meanwhile stays out of it
        RunProgram(StartGame, nullptr, file.path.c_str());
        EXPECT_EQ(s_frames, 20u);
        EXPECT_TRUE(s_log.empty());
        EXPECT_FALSE(EventPlaybackIsAstray());
    }()));
    EXPECT_RUN(([&] {  // another course is noticed
        s_state = 1;
        RunProgram(StartGame, nullptr, file.path.c_str());
        EXPECT_EQ(s_log.size(), 20u);
        EXPECT_TRUE(EventPlaybackIsAstray());
    }()));
    s_hasChecksum = false;  // then other random numbers are noticed
    EXPECT_RUN(RunProgram(StartGame, file.path.c_str()));
    EXPECT_RUN(([&] {
        RunProgram(StartGame, nullptr, file.path.c_str());
        EXPECT_FALSE(EventPlaybackIsAstray());
    }()));
    EXPECT_RUN(([&] {
        RunProgram([](const EventInfo& info, const void* payload) { StartGame(info, payload), RandU32(); }, nullptr,
                   file.path.c_str());
        EXPECT_TRUE(EventPlaybackIsAstray());
    }()));
}

TEST(Event, RecordingsHoldNoSecrets) {
    const auto bytesOf = [](const auto& value) { return std::span(reinterpret_cast<const u8*>(&value), sizeof value); };
    CEvtRec recording;
    const auto type = [&](char16_t character) {
        for (const u32 id : {EVENT_KEY_DOWN, EVENT_CHAR, EVENT_IME_CHAR, EVENT_KEY_UP})
            recording.Add({id, false, bytesOf(EventKey{.key = character, .sign = character})});
    };
    type(u'A');
    EventSetSecretInput(true);
    type(u'B');
    EventSetSecretInput(false);
    type(u'C');
    EventSetSecretFilter([](u32 messageId, std::span<u8> data) {
        if (messageId == 7) std::ranges::fill(data, u8{'*'});
    });
    for (const u32 messageId : {6, 7}) {
        const struct {
            EventMessage head;
            char data[4];
        } message{{messageId, 0, 4}, {'D', '0', static_cast<char>('0' + messageId), 0}};
        recording.Add({EVENT_MESSAGE, false, bytesOf(message)});
    }
    const RecordFile file;
    EXPECT_TRUE(recording.WriteFile(file.path.c_str()));
    std::ostringstream text;
    text << std::ifstream(file.native).rdbuf();
    const std::string content = text.str();
    const auto count = [&](std::string_view part) {
        u32 found = 0;
        for (std::size_t at = 0; (at = content.find(part, at)) != content.npos; ++at)
            ++found;
        return found;
    };
    EXPECT_EQ(count("A"), 8u);
    EXPECT_EQ(count("B"), 0u);
    EXPECT_EQ(count("C"), 8u);
    EXPECT_EQ(count("D06"), 1u);
    EXPECT_EQ(count("D07"), 0u);
}

TEST(Event, ForeignRecordingsAreRefused) {
    const struct {
        std::string content;
        const char* message;
    } rows[] = {
        {"", "Invalid playback file"},
        {"RIFFxxxx", "Invalid playback file"},
        {std::string("rtve\x01\x00\x00\x00", 8), "Incorrect build id for playback file '.*': found 1, expected 37957"},
    };
    for (const auto& row : rows) {
        RecordFile file;
        std::FILE* out = std::fopen(file.native.c_str(), "wb");
        std::fwrite(row.content.data(), 1, row.content.size(), out);
        std::fclose(out);
        EXPECT_EXIT(RunProgram(StartGame, nullptr, file.path.c_str()), ::testing::ExitedWithCode(1), row.message);
    }
    EXPECT_EXIT(RunProgram(StartGame, nullptr, u"/nowhere/run.rec"), ::testing::ExitedWithCode(1),
                "Failed to open playback file '/nowhere/run.rec'");
}
