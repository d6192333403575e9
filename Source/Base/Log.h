#pragma once
#include "Base/Str.h"

// Diagnostic lines for people who look into a run: log files (option `log`) and queues that the crash
// report replays. At most 1023 characters a line. Any thread.
//
//   LogMsg(LOG_ERROR, "Archive '%s': sector %u is damaged", path, sector);

enum ELogSeverity : u32 {
    LOG_DEBUG,
    LOG_PERF,
    LOG_ERROR,
    LOG_FATAL,
    LOG_NUM_LOGTYPES,  // also what an empty queue reports
};

void LogMsgV(ELogSeverity severity, const char* format, StrArgs args);
void LogMsgV(ELogSeverity severity, const char16_t* format, StrArgs args);
template <class C, class... Args>
void LogMsg(ELogSeverity severity, const C* format, const Args&... args) {
    LogMsgV(severity, format, {CStrArg(args)...});
}

// Drops the same text from the same source line for 10 seconds. `file` is compared by address.
void LogMsgThrottledV(ELogSeverity severity, const char* file, u32 line, const char* format, StrArgs args);
void LogMsgThrottledV(ELogSeverity severity, const char* file, u32 line, const char16_t* format, StrArgs args);
template <class C, class... Args>
void LogMsgThrottled(ELogSeverity severity, const char* file, u32 line, const C* format, const Args&... args) {
    LogMsgThrottledV(severity, file, line, format, {CStrArg(args)...});
}

using LogSink = void (*)(ELogSeverity severity, const char16_t* text);
void LogSinkRegister(LogSink sink);  // at most 4 at a time
void LogSinkUnregister(LogSink sink);

constexpr u32 LOG_QUEUE_FROM_START = 1;  // read what older queues still hold, too
struct LogQueue;
LogQueue* LogQueueCreate(u32 flags);
const char16_t* LogQueueRead(LogQueue* queue, ELogSeverity* severity);  // null when empty; valid until the next read
void LogQueueDestroy(LogQueue* queue);

u32 LogFileOpen(const char16_t* path);  // 0 when it can't be opened
void LogFileClose(u32 id);
