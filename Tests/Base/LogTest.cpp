/*
 * Writes log lines and reads them back through queues and files. Each queue keeps its own
 * position, so readers don't take lines from each other. The log is shared by the whole process,
 * and the first test reads it from its start, so no test that logs may run before it.
 */
#include "Base/Log.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <sstream>

#include "Platform/PlatBase.h"

namespace {

struct CReader {
    explicit CReader(u32 flags = 0) : queue(LogQueueCreate(flags)) {}
    ~CReader() { LogQueueDestroy(queue); }
    std::u16string Read() {
        const char16_t* text = LogQueueRead(queue, &severity);
        // The queue returns null when nothing is left, which becomes an empty text here.
        return text ? text : u"";
    }
    LogQueue* queue;
    ELogSeverity severity = LOG_DEBUG;
};

}  // namespace

TEST(Log, QueuesKeepWhatTheirReaderHasNotSeen) {
    CReader first;
    LogMsg(LOG_ERROR, "one %s", u"ж");
    LogMsg(LOG_PERF, u"two");
    // Opened after two lines, this one sees only what follows, while the next asks for the earlier
    // lines too.
    CReader late;
    CReader all(LOG_QUEUE_FROM_START);
    EXPECT_EQ(first.Read(), u"one ж");
    EXPECT_EQ(first.severity, LOG_ERROR);
    EXPECT_EQ(late.Read(), u"");
    // An empty queue also sets the severity, to the value behind the real ones.
    EXPECT_EQ(late.severity, LOG_NUM_LOGTYPES);
    EXPECT_EQ(all.Read(), u"one ж");
    EXPECT_EQ(all.Read(), u"two");
    EXPECT_EQ(first.Read(), u"two");
    EXPECT_EQ(first.Read(), u"");
    LogMsg(LOG_DEBUG, "three");
    for (CReader* reader : {&first, &late, &all})
        EXPECT_EQ(reader->Read(), u"three");
}

TEST(Log, CutsLongLines) {
    CReader reader;
    LogMsg(LOG_DEBUG, "%s", std::string(2000, 'x').c_str());
    // The rest of the 2000 characters is dropped, not carried over to a second line.
    EXPECT_EQ(reader.Read().size(), 1023u);
}

TEST(Log, ThrottlesARepeatedLineFromTheSamePlace) {
    CReader reader;
    static const char file[] = "Somewhere.cpp";
    for (u32 i = 0; i < 100; ++i)
        LogMsgThrottled(LOG_ERROR, file, 1, "again %s", "%s");
    LogMsgThrottled(LOG_ERROR, file, 2, "again %s", "%s");
    EXPECT_EQ(reader.Read(), u"again %s");
    EXPECT_EQ(reader.Read(), u"again %s");
    EXPECT_EQ(reader.Read(), u"");
}

TEST(Log, WritesFilesInUtf8) {
    const std::string path = testing::TempDir() + "LogTest.log";
    const std::string other = testing::TempDir() + "LogTest2.log";
    const u32 first = LogFileOpen(PlatPathFromNative(path).c_str());
    const u32 second = LogFileOpen(PlatPathFromNative(other).c_str());
    EXPECT_EQ(first, 1u);
    EXPECT_EQ(second, 2u);
    LogMsg(LOG_FATAL, u"sank near %s", u"Ålesund");
    LogFileClose(first);
    // Closing number 1 moved the second file there, so the same number closes that one too and the
    // next message reaches neither.
    LogFileClose(1);  // the last file has taken its place
    LogMsg(LOG_FATAL, u"unheard");
    for (const std::string& name : {path, other}) {
        std::ostringstream text;
        text << std::ifstream(name).rdbuf();
        EXPECT_EQ(text.str(), "Fatal: sank near Ålesund\n");
        std::remove(name.c_str());
    }
    // Numbers start at 1, which leaves 0 to tell that the file could not be opened.
    EXPECT_EQ(LogFileOpen(u"\\no\\such\\folder\\x.log"), 0u);
}
