/*
 * Picks the next task from several queues, each expected to be in order of priority since only the
 * fronts are compared. m_activeTask and m_priority name the current queue and generation; Pop and
 * RemoveChunk move them on through Advance once the queue has no more of that generation at its
 * front.
 */
#include <algorithm>

#include "Map/Terrain/TrnInternal.h"

// All tasks of one generation run queue by queue before those of the next one begin.

bool CTrnTaskMgr::IsEmpty() const {
    return std::all_of(std::begin(m_queues), std::end(m_queues), [](const auto& queue) { return queue.empty(); });
}

void CTrnTaskMgr::Pop(ETrnTask type) {
    std::deque<TrnTask>& queue = m_queues[type];
    ASSERT(!queue.empty());
    queue.pop_front();
    if (queue.empty() || queue.front().priority != m_priority) Advance();
}

void CTrnTaskMgr::RemoveChunk(ETrnTask type, Coord2u chunk) {
    std::deque<TrnTask>& queue = m_queues[type];
    std::erase_if(queue, [&](const TrnTask& task) { return task.chunk == chunk; });
    if (type == m_activeTask && (queue.empty() || queue.front().priority != m_priority)) Advance();
}

// Looks only at later queues; if none has this generation, GetPriority starts over.
void CTrnTaskMgr::Advance() {
    for (u32 type = m_activeTask + 1; type < TASKS; ++type)
        if (!m_queues[type].empty() && m_queues[type].front().priority == m_priority) {
            m_activeTask = static_cast<ETrnTask>(type);
            return;
        }
    m_activeTask = TASK_NONE;
    m_priority = 0;
    GetPriority();
}

u32 CTrnTaskMgr::GetPriority() {
    if (m_activeTask != TASK_NONE) return m_priority;
    for (u32 type = 0; type < TASKS; ++type) {
        if (m_queues[type].empty()) continue;
        const u32 priority = m_queues[type].front().priority;
        // The lowest number wins, and on a tie the earlier queue.
        if (m_activeTask != TASK_NONE && priority >= m_priority) continue;
        m_activeTask = static_cast<ETrnTask>(type);
        m_priority = priority;
    }
    return m_priority;
}
