#pragma once
#include "Base/Types.h"

// Timers run one at a time on the thread "ExeTimer", each with the property context that it was made
// with. The procedure answers the milliseconds until its next run, or EXE_TIMER_NEVER. Any thread may
// call, a timer's own procedure too.

struct CExeTimer;
struct PropContext;
using ExeTimerProc = i32 (*)(void* param);

constexpr i32 EXE_TIMER_NEVER = -1;
constexpr u32 EXE_TIMER_ONLY_EARLIER = 1;  // ExeTimerSet: never put off a run that is due sooner
constexpr u32 EXE_TIMER_WAIT = 1;          // ExeTimerDelete: return when the procedure doesn't run any more

void ExeTimerCreate(CExeTimer** timer, ExeTimerProc proc, i32 delayMs, void* param, PropContext* context);
void ExeTimerSet(CExeTimer* timer, i32 delayMs, u32 flags);
void ExeTimerDelete(CExeTimer* timer, u32 flags);

void ExeTimerShutdown(u32 waitMs);  // part of IoShutdown; every timer must have been deleted
