#pragma once
#include "Base/List.h"
#include "Platform/PlatThread.h"

// The engine's threads. Each has a name and stands on a list while it runs, so that a report can show
// them all when something hangs.
//
//   static u32 DecodeThread(ThreadRec* thread) { ...; return 0; }
//   PlatThread* thread = ThreadCreate(DecodeThread, this, u"DsDecodeThread");
//   ThreadWaitAndClose(thread);

struct ThreadRec;
using ThreadProc = u32 (*)(ThreadRec* thread);  // answers the exit code

struct ThreadRec {
    TLink m_link;
    ThreadProc m_proc;
    PlatThread* m_thread;
    void* m_param;  // for the procedure
    char16_t m_name[16];
};

PlatThread* ThreadCreate(ThreadProc proc, void* param, const char16_t* name);  // ends the program when it fails
void ThreadWaitAndClose(PlatThread* thread);

// Some threads must never wait, because what others wait for needs them. Every blocking call of the I/O
// layer ends the program on such a thread.
void AssertCanWait();
bool ThreadSetNoWait(bool noWait);  // for the calling thread; answers the old state

// The watchdog looks every five seconds whether the user holds down Ctrl, Alt, Shift, D and L, and then
// reports what every listed thread is doing. The rooms that know the keys and the report set the hooks.
constexpr u32 EXE_WATCHDOG_HOT_KEY = 1;
void ExeWatchdogSetFlags(u32 set, u32 clear);

struct ThreadHooks {
    bool (*isReportKeyDown)() = nullptr;
    void (*deadlockReport)(const TList<ThreadRec>& threads) = nullptr;  // the list doesn't change meanwhile
};
extern ThreadHooks g_threadHooks;  // set before the threads start

// Ends the watchdog and waits for the listed threads; part of IoShutdown.
void ExeThreadShutdown(u32 waitMs);
