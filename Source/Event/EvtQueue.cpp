#include "Event/EvtInternal.h"

namespace {

struct QueueHeader {
    u32 idAndSource;  // the source in the highest bit
    u32 bytes;
};
constexpr u32 SOURCE_FLAG = 0x80000000;

// Payloads may hold 64-bit numbers, so they are aligned; of a message it is the data behind its 12 bytes.
u32 PayloadOffset(u32 id) {
    return id == EVENT_MESSAGE ? 12 : 8;
}
u32 RecordBytes(u32 id, u32 payloadBytes) {
    return (PayloadOffset(id) + payloadBytes + 7) & ~7u;
}

}  // namespace

bool CEvtQueue::Append(u32 id, std::span<const u8> head, std::span<const u8> body) {
    CAutoLock lock(m_lock);
    return AppendLocked(id, m_stampsSource, head, body);
}

bool CEvtQueue::Append(const EvtRecord& record) {
    CAutoLock lock(m_lock);
    return AppendLocked(record.id, record.sourced, record.payload, {});
}

bool CEvtQueue::AppendLocked(u32 id, bool sourced, std::span<const u8> head, std::span<const u8> body) {
    ASSERT(id < EVENT_RECORD_IDS);
    if (m_isClosed) return false;
    m_isClosed = id == EVENT_QUIT;
    const u32 bytes = static_cast<u32>(head.size() + body.size());
    u8* out = m_incoming.Append(RecordBytes(id, bytes));
    const QueueHeader header{id | (sourced ? SOURCE_FLAG : 0), bytes};
    std::memcpy(out, &header, sizeof header);
    out += PayloadOffset(id);
    if (!head.empty()) std::memcpy(out, head.data(), head.size());
    if (!body.empty()) std::memcpy(out + head.size(), body.data(), body.size());
    return true;
}

bool CEvtQueue::IsEmpty() {
    CAutoLock lock(m_lock);
    return m_incoming.IsEmpty() && !GetUnreadBytes();
}

void CEvtQueue::BeginDrain() {
    CAutoLock lock(m_lock);
    if (!GetUnreadBytes()) {
        m_reading.Truncate(0);
        m_reading.Swap(m_incoming);
        m_readPosition = 0;
    } else if (!m_incoming.IsEmpty()) {
        m_reading.Append(m_incoming.Span());
        m_incoming.Truncate(0);
    }
    m_lastPosition = m_readPosition;
}

bool CEvtQueue::Read(EvtRecord* record) {
    m_lastPosition = m_readPosition;
    if (!GetUnreadBytes()) return false;
    QueueHeader header;
    std::memcpy(&header, m_reading.Data() + m_readPosition, sizeof header);
    record->id = header.idAndSource & ~SOURCE_FLAG;
    record->sourced = header.idAndSource & SOURCE_FLAG;
    record->payload = {m_reading.Data() + m_readPosition + PayloadOffset(record->id), header.bytes};
    m_readPosition += RecordBytes(record->id, header.bytes);
    return true;
}

void CEvtQueue::PutBack() {
    m_readPosition = m_lastPosition;
}
