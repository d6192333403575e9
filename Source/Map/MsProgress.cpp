/*
 * Gives each task a span within the one around it; Pop reports its end, where the next starts.
 */
#include "Map/MsProgress.h"

#include "Base/Assert.h"

void CMsProgress::Push(f32 cost) {
    ASSERT(cost <= 1.0f);
    const Task& top = m_tasks.back();
    m_tasks.push_back({m_nextStart, m_nextStart + (top.end - top.start) * cost});
}

void CMsProgress::Pop() {
    ASSERT(m_tasks.size() > 1);
    m_nextStart = m_tasks.back().end;
    m_tasks.pop_back();
    Report(m_nextStart);
}
