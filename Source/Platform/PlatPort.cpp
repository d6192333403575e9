/*
 * Queues packets under one mutex: Post wakes a sleeping taker, and Take hands out the oldest.
 */
#include "Platform/PlatPort.h"

#include "Platform/PlatWaitInternal.h"

CPlatPort::~CPlatPort() {
    pthread_cond_destroy(&m_cond);
    pthread_mutex_destroy(&m_mutex);
}

void CPlatPort::Post(const PlatPacket& packet) {
    CPlatMutexHold hold(m_mutex);
    m_packets.push_back(packet);
    if (m_waiting) pthread_cond_signal(&m_cond);
}

bool CPlatPort::Take(u32 ms, PlatPacket* packet) {
    const CPlatDeadline deadline(ms);
    CPlatMutexHold hold(m_mutex);
    ++m_waiting;
    // Another thread may have emptied the queue before this one wakes, hence the loop.
    while (m_packets.empty() && deadline.Wait(m_cond, m_mutex)) {
    }
    --m_waiting;
    if (m_packets.empty()) return false;
    *packet = m_packets.front();
    m_packets.pop_front();
    return true;
}
