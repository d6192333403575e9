/*
 * Keeps the whole state of a lock in one atomic word, so that every change is a single
 * compare-exchange. A thread that can't enter adds itself to a count of waiters and sleeps until
 * one that leaves wakes it. Arriving readers queue behind waiting writers, while a leaving writer
 * admits the waiting readers first.
 */
#include "Base/Lock.h"

#include "Base/Assert.h"

constexpr u32 READER = 1;
constexpr u32 READERS = 0x3FF;
constexpr u32 WAITING_READER = 1 << 10;
constexpr u32 WAITING_READERS = READERS << 10;
constexpr u32 WAITING_WRITER = 1 << 20;
constexpr u32 WAITING_WRITERS = READERS << 20;
constexpr u32 WRITER = 0x80000000;

CLock::~CLock() {
    ASSERT(!m_status);
}

void CLock::EnterRead() {
    u32 status = m_status;
    u32 change;
    do {
        change = status & (WRITER | WAITING_WRITERS) ? WAITING_READER : READER;
    } while (!m_status.compare_exchange_weak(status, status + change));
    if (change == WAITING_READER) m_readers.Wait();  // the writer that leaves counts us in
}

void CLock::LeaveRead() {
    u32 status = m_status;
    do {
        if (!(status & READERS)) ASSERT_FAIL("CLock: reader not owned");
    } while (!m_status.compare_exchange_weak(status, status - READER));
    if ((status & READERS) == READER && status & WAITING_WRITERS) m_writer.Set();
}

void CLock::EnterWrite() {
    u32 status = m_status;
    // Is set once this thread has been counted as waiting, so that it's counted only once and
    // taken off in the same step that sets WRITER.
    u32 waiting = 0;
    for (;;) {
        if (!(status & (WRITER | READERS))) {
            if (m_status.compare_exchange_weak(status, (status | WRITER) - waiting)) return;
        } else if (waiting || m_status.compare_exchange_weak(status, status + WAITING_WRITER)) {
            waiting = WAITING_WRITER;
            m_writer.Wait();
            status = m_status;
        }
    }
}

void CLock::LeaveWrite() {
    u32 status = m_status;
    u32 readers;
    do {
        if (!(status & WRITER)) ASSERT_FAIL("CLock: writer not owned");
        // For example, 0x80100800, a writer inside with one writer and two readers waiting,
        // becomes 0x00100002.
        readers = (status & WAITING_READERS) / WAITING_READER;
    } while (!m_status.compare_exchange_weak(status, (status & WAITING_WRITERS) + readers));
    if (readers)
        m_readers.Release(readers);
    else if (status & WAITING_WRITERS)
        m_writer.Set();
}
