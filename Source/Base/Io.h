#pragma once
#include "Base/Str.h"

// The core on which the program runs: worker threads that finish every file and socket operation, and
// run the idle procedures while there is nothing to finish. The event system is such a procedure, so
// the game itself runs here; the main thread waits for the end.
//
//   IoIdleProcAdd(EventProcess);
//   IoWaitForExit();

void IoInitialize();   // starts the workers; files, sockets and the other calls below do it by themselves
void IoQuit();         // ends IoWaitForExit, also one that is still to come
void IoWaitForExit();  // the main thread's wait

// Ends the workers and all threads of the I/O layer. The process does it by itself on its way out. Files,
// timers and idle procedures must be gone by then. IoInitialize may follow.
void IoShutdown();

void ExeSleep(u32 ms);  // not on a thread that must never wait

// Runs on up to half of the workers at a time. `worker` counts from 1. Answers the milliseconds until it
// wants to run again, or IO_IDLE_NO_WISH. It may block.
constexpr u32 IO_IDLE_NO_WISH = 0xFFFFFFFF;
using IoIdleProc = u32 (*)(u32 nowMs, u32 worker);
void IoIdleProcAdd(IoIdleProc proc);
void IoIdleProcRemove(IoIdleProc proc);  // a run under way may still end after this

void IoPostCall(void (*proc)(void* param), void* param);  // a worker calls it; it must not block

enum EIoPerf : u32 {
    IOPERF_NONE,
    IOPERF_THREADS_RUNNING,
    IOPERF_THREADS_STARTED,
    IOPERF_CONNECTS_RUNNING,
    IOPERF_CONNECTS_STARTED,
    IOPERF_SOCKETS_ACCEPTED,
    IOPERF_SOCKETS_DROPPED,  // for data that the peer didn't take
    IOPERF_SOCKETS_SWEPT,
    IOPERF_SOCKET_BYTES_WRITING,
    IOPERF_SOCKET_BYTES_QUEUED,
    IOPERF_SOCKETS,
    IOPERF_FILE_BYTES_READING,
    IOPERF_FILE_BYTES_WRITING,
    IOPERF_FILES,
    IOPERF_LOOKUPS_RUNNING,
    IOPERF_LOOKUPS_STARTED,
    IOPERF_CONNECTION_MISSES,
    NUM_IOPERF_COUNTERS,
};
i32 IoPerfGet(u32 id);

// Ends the program with this text, for failures of the system that nothing can be done about.
[[noreturn]] void ExeFatalMessageV(const char* format, StrArgs args);
template <class... Args>
[[noreturn]] void ExeFatalMessage(const char* format, const Args&... args) {
    ExeFatalMessageV(format, {CStrArg(args)...});
}
