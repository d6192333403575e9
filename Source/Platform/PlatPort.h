#pragma once
#include <pthread.h>

#include <deque>

#include "Base/Types.h"

// The queue that finished file and socket operations arrive in, and that any thread may post to. Any
// number of threads take from it; they get the packets in the order of posting, each by one thread.

struct PlatPacket {
    u32 bytes = 0;         // moved by the operation
    void* key = nullptr;   // the object it belongs to
    void* item = nullptr;  // the operation; a packet without one only wakes a thread
};

class CPlatPort {
public:
    CPlatPort() = default;
    ~CPlatPort();
    CPlatPort(const CPlatPort&) = delete;
    CPlatPort& operator=(const CPlatPort&) = delete;

    void Post(const PlatPacket& packet);
    bool Take(u32 ms, PlatPacket* packet);  // false when none came in time

private:
    pthread_mutex_t m_mutex = PTHREAD_MUTEX_INITIALIZER;
    pthread_cond_t m_cond = PTHREAD_COND_INITIALIZER;
    std::deque<PlatPacket> m_packets;
    u32 m_waiting = 0;
};
