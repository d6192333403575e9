/*
 * Formats a line on the caller's stack and hands it to the registered sinks. One sink here writes
 * to the open log files, the other appends to a list that the queues read; each is registered with
 * its first file or queue and unregistered with the last. Both take the lock themselves, as
 * Dispatch holds none. The lock must be re-entrant, because opening and closing register sinks
 * while they hold it. Throttled lines are formatted first, since the finished text decides whether
 * they are dropped.
 */
#include "Base/Log.h"

#include <atomic>
#include <cstdio>
#include <string>
#include <vector>

#include "Base/List.h"
#include "Base/Lock.h"
#include "Base/Time.h"
#include "Platform/PlatBase.h"

namespace {

constexpr u32 MAX_TEXT = 1024;
constexpr u32 MAX_SINKS = 4;
constexpr u32 THROTTLE_MS = 10000;
constexpr const char* s_types[LOG_NUM_LOGTYPES] = {"Debug", "Perf", "Error", "Fatal"};

// The queue list holds, in order, messages and the readers among them: a reader stands before the
// message that it returned last, or before the next one it will return.
struct QueueNode {
    TLink link;
    ELogSeverity severity = LOG_NUM_LOGTYPES;  // this value marks a reader
    bool isHolding = false;                    // of a reader: the next message is the one it returned
    std::u16string text;
};

struct ThrottleRec {
    TLink link;
    const char* file;
    u32 line;
    u32 time;
    std::u16string text;
};

struct LogState {
    CCritSect lock;
    std::atomic<LogSink> sinks[MAX_SINKS] = {};
    TList<QueueNode> queue{&QueueNode::link};
    u32 readerCount = 0;
    std::vector<std::FILE*> files;
    TList<ThrottleRec> throttled{&ThrottleRec::link};
};
LogState& State() {
    static LogState& state = *new LogState;  // never destroyed: exit handlers log, too
    return state;
}

void QueueSink(ELogSeverity severity, const char16_t* text) {
    QueueNode* message = new QueueNode;
    message->severity = severity;
    message->text = text;
    CAutoLock lock(State().lock);
    if (State().readerCount)
        State().queue.Link(message);
    else
        delete message;  // the last queue was closed meanwhile
}

// Flushes after every line, so that nothing logged is left in the stream's buffer should the
// process die.
void FileSink(ELogSeverity severity, const char16_t* text) {
    ASSERT(severity < arrsize(s_types));
    const std::string line = std::string(s_types[severity]) + ": " + PlatToUtf8(text) + "\n";
    CAutoLock lock(State().lock);
    for (std::FILE* file : State().files) {
        std::fputs(line.c_str(), file);
        std::fflush(file);
    }
}

// Frees the messages that no reader can reach any more.
void FreeReadMessages() {
    LogState& s = State();
    for (QueueNode* node = s.queue.Head(); node && node->severity != LOG_NUM_LOGTYPES; node = s.queue.Head())
        delete node;
}

bool IsThrottled(const char* file, u32 line, const char16_t* text) {
    LogState& s = State();
    const u32 now = TimeGetSystemMs();  // the list is everybody's, event contexts have clocks of their own
    CAutoLock lock(s.lock);
    for (ThrottleRec* rec = s.throttled.Head(); rec && now - rec->time >= THROTTLE_MS; rec = s.throttled.Head())
        delete rec;
    for (ThrottleRec* rec = s.throttled.Head(); rec; rec = s.throttled.Next(rec))
        if (rec->file == file && rec->line == line && rec->text == text) return true;
    // A dropped repeat doesn't renew the record's time, so a line that is logged without pause
    // still gets through now and then: recorded at 5000, it's dropped until 14999 and passes again
    // at 15000.
    s.throttled.Link(new ThrottleRec{{}, file, line, now, text});
    return false;
}

void Dispatch(ELogSeverity severity, const char16_t* text) {
    // No lock is held here, so a sink can still be called just after it was unregistered and must
    // cope with that, as QueueSink does.
    for (const std::atomic<LogSink>& slot : State().sinks)
        if (const LogSink sink = slot.load(std::memory_order_acquire)) sink(severity, text);
}

template <class C>
void Message(ELogSeverity severity, const C* format, StrArgs args) {
    ASSERT(format);
    ASSERT(severity >= 0 && severity < LOG_NUM_LOGTYPES);
    char16_t text[MAX_TEXT];
    StrPrintfV(text, MAX_TEXT, format, args);
    Dispatch(severity, text);
}

template <class C>
void MessageThrottled(ELogSeverity severity, const char* file, u32 line, const C* format, StrArgs args) {
    ASSERT(format);
    ASSERT(severity >= 0 && severity < LOG_NUM_LOGTYPES);
    char16_t text[MAX_TEXT];
    StrPrintfV(text, MAX_TEXT, format, args);
    if (!IsThrottled(file, line, text)) Dispatch(severity, text);
}

}  // namespace

struct LogQueue : QueueNode {};

void LogMsgV(ELogSeverity severity, const char* format, StrArgs args) {
    Message(severity, format, args);
}
void LogMsgV(ELogSeverity severity, const char16_t* format, StrArgs args) {
    Message(severity, format, args);
}
void LogMsgThrottledV(ELogSeverity severity, const char* file, u32 line, const char* format, StrArgs args) {
    MessageThrottled(severity, file, line, format, args);
}
void LogMsgThrottledV(ELogSeverity severity, const char* file, u32 line, const char16_t* format, StrArgs args) {
    MessageThrottled(severity, file, line, format, args);
}

void LogSinkRegister(LogSink sink) {
    CAutoLock lock(State().lock);
    // QueueSink and FileSink take up slots as well. With all of them in use the call changes
    // nothing.
    for (std::atomic<LogSink>& slot : State().sinks) {
        if (slot) continue;
        slot = sink;
        return;
    }
}

void LogSinkUnregister(LogSink sink) {
    CAutoLock lock(State().lock);
    for (std::atomic<LogSink>& slot : State().sinks)
        if (slot == sink) slot = nullptr;
}

LogQueue* LogQueueCreate(u32 flags) {
    LogState& s = State();
    LogQueue* queue = new LogQueue;
    CAutoLock lock(s.lock);
    // At the head the new reader has all messages before it that others still hold back; at the
    // tail it gets only later ones.
    s.queue.Link(queue, flags & LOG_QUEUE_FROM_START ? LIST_LINK_AFTER : LIST_LINK_BEFORE);
    if (!s.readerCount++) LogSinkRegister(QueueSink);
    return queue;
}

// Looks past other readers, and past the message returned last, for the next one and moves the
// reader in front of it. Standing there, the reader keeps that text from being freed until its
// next read. For example, a reader that holds M1 in the list (reader, M1, M2) leads to (M1,
// reader, M2); M1 is now at the head and is freed, and M2 is returned. With nothing left to read,
// the reader goes to the tail.
const char16_t* LogQueueRead(LogQueue* node, ELogSeverity* severity) {
    ASSERT(node);
    LogState& s = State();
    CAutoLock lock(s.lock);
    QueueNode* message = s.queue.Next(node);
    for (; message; message = s.queue.Next(message)) {
        if (message->severity == LOG_NUM_LOGTYPES) continue;
        if (!node->isHolding) break;
        node->isHolding = false;
    }
    s.queue.Link(node, LIST_LINK_BEFORE, message);
    FreeReadMessages();
    node->isHolding = message;
    if (severity) *severity = message ? message->severity : LOG_NUM_LOGTYPES;
    return message ? message->text.c_str() : nullptr;
}

void LogQueueDestroy(LogQueue* logQ) {
    ASSERT(logQ);
    LogState& s = State();
    CAutoLock lock(s.lock);
    // The link's destructor takes the reader off the list, so that the messages only it held back
    // can be freed. After the last reader that is all of them.
    delete logQ;
    FreeReadMessages();
    if (!--s.readerCount) LogSinkUnregister(QueueSink);
}

u32 LogFileOpen(const char16_t* path) {
    const std::string native = PlatPathToNative(path);
    std::FILE* file = native.empty() ? nullptr : std::fopen(native.c_str(), "we");
    if (!file) return 0;
    LogState& s = State();
    CAutoLock lock(s.lock);
    s.files.push_back(file);
    if (s.files.size() == 1) LogSinkRegister(FileSink);
    // The id is the place in the vector plus one, which leaves 0 for failure.
    return static_cast<u32>(s.files.size());
}

void LogFileClose(u32 id) {
    LogState& s = State();
    CAutoLock lock(s.lock);
    // An id of 0 wraps round to the largest u32 and is turned away here as well.
    if (id - 1 >= s.files.size()) return;
    std::fclose(s.files[id - 1]);
    s.files[id - 1] = s.files.back();
    s.files.pop_back();
    if (s.files.empty()) LogSinkUnregister(FileSink);
}
