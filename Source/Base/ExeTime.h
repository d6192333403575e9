#pragma once
#include "Base/Types.h"

// The program's own clocks, the same for every thread. Game code reads Base/Time.h instead.

// Milliseconds that start close to a wrap, so that a wrong comparison shows within a minute: compare
// them by their signed difference.
u32 ExeTimeGetMs();
u64 ExeTimeGetFileTime();  // UTC in 100 ns since 1601-01-01

// Milliseconds that run evenly and never go back. One thread uses a clock.
class CExeClock {
public:
    CExeClock() { Init(); }
    void Init();
    u32 GetMs();

private:
    u64 m_syncCounter;
    u32 m_syncMs;
    u32 m_lastMs;
};
