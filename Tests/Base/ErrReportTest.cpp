/*
 * Makes child processes fail on purpose and reads the log and the dialog file they leave behind.
 * EXPECT_EXIT runs each failure in a child, which calls Start first to set the folder and switch
 * reporting on. A second process shows the dialog: Entry runs before main, hands the arguments to
 * ErrStart and ends the program if that returns true. ShowReport writes what the dialog would show
 * to a file whose path comes through the environment, and the parent compares it with what was
 * expected.
 */
#include "Base/ErrReport.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "Base/Assert.h"
#include "Base/Log.h"
#include "Base/Thread.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

namespace {

void ShowReport(const ErrReport& report) {  // in the second process
    std::FILE* file = std::fopen(std::getenv("QZ_TEST_DIALOG"), "w");
    std::fprintf(file, "%s %s %s %d", report.kind, report.texts[ERR_TEXT_DONT_SEND], report.replyAddress,
                 std::strstr(report.text, "*--> Trace <--*") != nullptr);
    std::fclose(file);
}

[[gnu::constructor]] void Entry(int argc, char** argv) {
    if (argc == 2 && ErrStart(argc, argv, ShowReport)) std::_Exit(0);
}

std::string Read(const std::filesystem::path& path) {
    std::stringstream text;
    // A file that can't be opened gives an empty string here, not an error.
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

class ErrReportTest : public testing::Test {
protected:
    void SetUp() override {
        char folder[] = "/tmp/ErrReportXXXXXX";
        // mkdtemp replaces the six X in place, so it needs a writable array.
        m_folder = mkdtemp(folder);
        setenv("QZ_TEST_DIALOG", (m_folder / "dialog").c_str(), 1);
    }
    void TearDown() override { std::filesystem::remove_all(m_folder); }

    // Inside of the child that is to fail.
    void Start() {
        char program[] = "test";
        char* argv[] = {program, nullptr};
        OsSetBaseFolder(PlatPathFromNative((m_folder / "new" / "logs").native()).c_str());
        ErrStart(1, argv, ShowReport);
    }
    std::string Log() { return Read(m_folder / "new" / "logs" / "Halcyra.log"); }

    std::filesystem::path m_folder;
};

// Kept out of line, as are the helpers below, so that the trace has a frame with this name.
[[gnu::noinline]] void FailDeepInside(u32 count) {
    ASSERT(count > 7);
}
[[gnu::noinline]] void FailWithPassword() {
    alignas(8) char16_t password[] = u"geheimes Wort";
    // The empty asm makes the compiler treat the array as read, so it really lies on the stack.
    // The second one, after the call, keeps the array and this frame alive until then.
    asm volatile("" : : "r"(password) : "memory");
    FailDeepInside(3);
    asm volatile("" : : "r"(password) : "memory");
}
[[gnu::noinline]] void WriteTo(u64 address) {
    *reinterpret_cast<volatile u32*>(address) = 0;
}
[[gnu::noinline]] void ReadFrom(u64 address) {
    [[maybe_unused]] const u32 value = *reinterpret_cast<volatile u32*>(address);
}
[[gnu::noinline]] u32 Overflow(volatile u32* depth) {
    // Each call takes at least 1,024 bytes, and reading room after the inner call keeps the
    // recursion from becoming a loop.
    volatile u32 room[256];
    room[0] = *depth + 1;
    *depth = room[0];
    return *depth ? Overflow(depth) + room[0] : 0;
}

TEST_F(ErrReportTest, AFailedAssertionWritesItsSectionsInOrderAndShowsTheDialog) {
    const auto fail = [this] {
        Start();
        ErrSetText(ERR_TEXT_DONT_SEND, "Nicht senden");
        ErrSetReplyAddress(u"me@example.com");
        // The lone line feed is expected back as a space, while the pair of carriage return and
        // line feed stays.
        ErrAddReportSection("Game Context", "MapId: 5\r\nodd\nline");
        LogQueueCreate(0);
        // Three equal messages come out as one line with the count 2, the number of repeats.
        for (u32 i = 0; i < 3; ++i)
            LogMsg(LOG_ERROR, "repeated");
        LogMsg(LOG_DEBUG, "said %u", 1);
        FailWithPassword();
    };
    EXPECT_EXIT(fail(), testing::ExitedWithCode(1), "Assertion: count > 7");

    const std::string log = Log();
    std::size_t at = 0;
    for (const char* part :
         {"*--> Crash <--*\r\nAssertion: count > 7\r\n", "ErrReportTest.cpp(", "App: Qz\r\n",
          "Build: ", "*--> System <--*", "Processors: ", "*--> Thread 0x", "rip=", "rsp", "*--> Code <--*",
          "*--> Trace <--*\r\nPc:", " FailDeepInside+0x", "Rt:", "::TestBody+0x", "*--> Stack <--*",
          "*--> Error Logs <--*\r\n(2) repeated\r\n(0) said 1", "*--> Game Context <--*\r\nMapId: 5\r\nodd line\r\n"}) {
        // Each search starts at the previous find, so the parts must appear in the order given.
        const std::size_t found = log.find(part, at);
        ASSERT_NE(found, log.npos) << part << " is missing or out of place in\n" << log;
        at = found;
    }
    EXPECT_EQ(log.find("(failed)"), log.npos);
    // Four UTF-16 characters fill one aligned 8-byte word, which prints with the last one first:
    // 0067, 0065, 0068, 0065 become this number.
    EXPECT_EQ(log.find("0065006800650067"), log.npos) << "the password on the stack";
    EXPECT_EQ(Read(m_folder / "dialog"), "Assertion Nicht senden me@example.com 1");

    EXPECT_EXIT(fail(), testing::ExitedWithCode(1), "");
    EXPECT_NEAR(Log().size(), 2 * log.size(), 1000) << "the second report stands behind the first";
}

TEST_F(ErrReportTest, EveryFaultIsReported) {
    struct {
        void (*fail)();
        const char* text;
    } const cases[] = {
        {[] { WriteTo(0x1230); }, "Memory at address 0000000000001230 could not be written\r\n"},
        {[] { ReadFrom(0x1230); }, "Memory at address 0000000000001230 could not be read\r\n"},
        {[] { std::thread([] { WriteTo(0x4560); }).join(); }, "Exception: c0000005"},
        {[] {
             // Overflow uses up the thread's stack, and the report must still get as far as its
             // Stack section.
             volatile u32 depth = 0;
             Overflow(&depth);
         },
         "Exception: c00000fd"},
        {[] { std::abort(); }, "Exception: c0000409"},
        {[] { reinterpret_cast<void (*)()>(0x10)(); }, "Trace <--*\r\nPc:0000000000000010"},
    };
    for (const auto& row : cases) {
        EXPECT_EXIT((Start(), row.fail()), testing::ExitedWithCode(1), "Exception");
        const std::string log = Log();
        EXPECT_NE(log.find(row.text), log.npos) << row.text << " is missing in\n" << log;
        EXPECT_NE(log.find("*--> Stack <--*"), log.npos);
        EXPECT_EQ(Read(m_folder / "dialog").substr(0, 9), "Exception");
        // Reports are added to an existing log, so without this a case could find its text in an
        // earlier report.
        std::filesystem::remove_all(m_folder / "new");
    }
}

TEST_F(ErrReportTest, WhatFailsWhileReportingCostsOneSection) {
    // The third function of each clock fails, once by a write to address 8 and once by an
    // assertion. The section that calls it ends in (failed), the next ones still follow, and the
    // exit message still names the first failure, count > 7.
    static const PlatClock s_clocks[] = {{PlatTimeMs, PlatTimeCounter,
                                          [] {
                                              WriteTo(8);
                                              return u64{0};
                                          }},
                                         {PlatTimeMs, PlatTimeCounter, [] {
                                              ASSERT(!"a failed assertion");
                                              return u64{0};
                                          }}};
    for (const PlatClock& clock : s_clocks) {
        EXPECT_EXIT((Start(), PlatTimeSetClock(&clock), FailDeepInside(1)), testing::ExitedWithCode(1), "count > 7");
        const std::string log = Log();
        EXPECT_NE(log.find("(failed)\r\n\r\n*--> System <--*"), log.npos) << log;
        EXPECT_NE(log.find("FailDeepInside+0x"), log.npos);
        std::filesystem::remove_all(m_folder / "new");
    }
}

TEST(ErrBreakpoint, StrayOnesAreSteppedOver) {
    constexpr u8 STUB[] = {0xCC, 0xC3}, TWO[] = {0xCC, 0xCC}, STRAY[] = {0xCC, 0x90};
    PlatFault fault = {};
    fault.code = PLAT_FAULT_ACCESS;
    EXPECT_EQ(OsBreakpointFilter(fault), PLAT_FILTER_LEAVE);
    fault.code = PLAT_FAULT_BREAKPOINT;
    // The byte after 0xCC decides: with 0xC3 or another 0xCC the filter leaves the fault alone,
    // with 0x90 it lets the program continue.
    for (const u8* code : {STUB, TWO, STRAY}) {
        fault.instruction = reinterpret_cast<u64>(code);
        EXPECT_EQ(OsBreakpointFilter(fault), code == STRAY ? PLAT_FILTER_CONTINUE : PLAT_FILTER_LEAVE);
    }
}

TEST_F(ErrReportTest, ADeadlockReportShowsEveryThreadAndTheProgramGoesOn) {
    const auto run = [this] {
        Start();
        // These are static so that the thread procedure can use them without a capture, which a
        // plain function pointer doesn't allow.
        static CPlatEvent s_start, s_release;
        const auto sleep = [](void*) {
            s_start.Set();
            s_release.Wait();
            return u32{0};
        };
        ThreadRec sleeper = {{}, nullptr, PlatThreadCreate(sleep, nullptr, "Sleeper"), nullptr, u"Sleeper"};
        PlatThreadResume(sleeper.m_thread);
        s_start.Wait();
        // s_start is set just before the wait begins; the pause gives the thread time to get into
        // Wait, where its trace should find it.
        PlatSleep(10);
        TList<ThreadRec> threads(&ThreadRec::m_link);
        threads.Link(&sleeper);
        ErrDeadlockReport(threads);
        s_release.Set();
        ThreadWaitAndClose(sleeper.m_thread);
        // 7 tells this normal end from the 1 with which a reported failure exits.
        std::_Exit(7);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(7), "");
    const std::string log = Log();
    EXPECT_NE(log.find("Check Deadlock"), log.npos);
    EXPECT_NE(log.find("*--> SleeperThread 0x"), log.npos);
    EXPECT_NE(log.find("CPlatEvent::Wait+0x"), log.npos) << log;
    EXPECT_FALSE(std::filesystem::exists(m_folder / "dialog"));
}

}  // namespace
