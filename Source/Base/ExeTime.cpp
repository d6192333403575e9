#include "Base/ExeTime.h"

#include "Platform/PlatTime.h"

// Puts the first reading within 65,536 ms below 0x80000000 or 0x100000000, depending on the tick.
static u32 OffsetAt(u32 tick) {
    const u32 mix = ~(tick << 24);
    const u32 first = (((tick ^ mix) & 0xFFFF) ^ mix) | 0x7FFF0000;
    return (first - tick) | 1;
}

u32 ExeTimeGetMs() {
    static const u32 offset = OffsetAt(PlatTimeMs());
    return PlatTimeMs() + offset;
}

u64 ExeTimeGetFileTime() {
    return PlatTimeFile();
}

void CExeClock::Init() {
    m_syncCounter = PlatTimeCounter();
    m_syncMs = m_lastMs = ExeTimeGetMs();
}

// The counter runs evenly but may drift from the millisecond clock; beyond 100 ms the latter holds.
u32 CExeClock::GetMs() {
    constexpr u32 MAX_DRIFT = 100;
    const u64 counter = PlatTimeCounter();
    const u32 ms = ExeTimeGetMs();
    const u32 elapsed = static_cast<u32>((counter - m_syncCounter) * 1000 / PLAT_COUNTER_FREQUENCY);
    const u32 estimate = m_syncMs + elapsed;
    const bool isNear = estimate - ms <= MAX_DRIFT || ms - estimate <= MAX_DRIFT;
    const u32 now = isNear ? estimate : ms;
    if (static_cast<i32>(now - m_lastMs) > 0) m_lastMs = now;
    if (!isNear) {
        m_syncCounter = counter;
        m_syncMs = m_lastMs;
    } else if (elapsed > 1000 && ms - m_syncMs > 1000) {
        m_syncCounter += PLAT_COUNTER_FREQUENCY;
        m_syncMs += 1000;
    }
    return m_lastMs;
}
