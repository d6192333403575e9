#include <algorithm>
#include <cstdio>

#include "Base/ByteReader.h"
#include "Base/Io.h"
#include "Base/Key.h"
#include "Base/Log.h"
#include "Event/EventSecret.h"
#include "Event/EvtInternal.h"
#include "Platform/PlatBase.h"

// Recording a run and playing it back. A file holds the magic, the build and the records one behind the
// other: a byte with the id and the source, for payloads of no fixed size a 16-bit size, the payload.

namespace {

constexpr u32 FILE_MAGIC = 0x65767472;
constexpr u32 MAX_FILE_BYTES = 5 << 20;
constexpr u8 HDR_ID_FLAG_SOURCE = 0x80;

constexpr u8 SIZE_VARIES = 0xFF;
constexpr u8 s_sizeof[] = {
    4,           4,  4,           12, SIZE_VARIES, 4,           0, 16, 0,           0, 8,  4,  4,  16, 8,  8,
    SIZE_VARIES, 0,  SIZE_VARIES, 12, 12,          SIZE_VARIES, 0, 12, SIZE_VARIES, 4, 12, 12, 0,  24, 24, 0,
    24,          24, 24,          8,  SIZE_VARIES, 0,           0, 8,  0,           8, 0,  20, 20, 20, 4,  8,
};
static_assert(sizeof s_sizeof == EVENT_RECORD_IDS);

// The parts of a payload whose size varies must add up, because handlers rely on them.
bool IsPayloadWhole(const EvtRecord& record) {
    CByteReader reader(record.payload);
    switch (record.id) {
        case EVENT_START:
            reader.Skip(offsetof(EventStart, bytes));
            break;
        case EVENT_MESSAGE:
            reader.Skip(offsetof(EventMessage, bytes));
            break;
        case EVENT_IME_CANDIDATES_CHANGED:
        case EVENT_IME_CANDIDATES_OPENED:
            reader.Skip(offsetof(EventImeCandidates, stringBytes));
            break;
        case EVENT_IME_READING:
            reader.Skip(offsetof(EventImeReading, stringBytes));
            break;
        case EVENT_IME_COMPOSITION:
            reader.Skip(offsetof(EventImeComposition, dataBytes));
            break;
        default:
            return true;
    }
    const u32 dataBytes = reader.Read<u32>();
    return reader.IsOk() && reader.Left() == dataBytes;
}

bool s_isInputSecret = false;
void (*s_secretFilter)(u32 messageId, std::span<u8> data) = nullptr;

bool TypesCharacter(u32 key) {
    if (key >= KEY_BACKSPACE && key <= KEY_F12) return key == KEY_SPACE;
    constexpr u32 OTHERS[] = {KEY_ALT, KEY_CTRL, KEY_SHIFT, KEY_CAPS_LOCK, KEY_ESCAPE, KEY_KEYPAD_ENTER};
    return std::ranges::find(OTHERS, key) == std::end(OTHERS);
}

void HideSecrets(u32 id, std::span<u8> payload) {
    if (id == EVENT_MESSAGE && s_secretFilter) {
        EventMessage message;
        std::memcpy(&message, payload.data(), sizeof message);
        s_secretFilter(message.messageId, payload.subspan(sizeof message));
    }
    const bool isChar = id == EVENT_CHAR || id == EVENT_IME_CHAR;
    if (!s_isInputSecret || (!isChar && id != EVENT_KEY_DOWN && id != EVENT_KEY_UP)) return;
    EventKey key;
    std::memcpy(&key, payload.data(), sizeof key);
    if (isChar ? key.key < u' ' : !TypesCharacter(key.key)) return;
    key.key = isChar ? u'*' : u'X';
    key.sign = 0;
    std::memcpy(payload.data(), &key, sizeof key);
}

}  // namespace

void EventSetSecretInput(bool isSecret) {
    s_isInputSecret = isSecret;
}

void EventSetSecretFilter(void (*filter)(u32 messageId, std::span<u8> data)) {
    s_secretFilter = filter;
}

bool CEvtRec::Add(const EvtRecord& record) {
    ASSERT(record.id < arrsize(s_sizeof));
    const u32 bytes = static_cast<u32>(record.payload.size());
    const bool sizeVaries = s_sizeof[record.id] == SIZE_VARIES;
    ASSERT(sizeVaries || s_sizeof[record.id] == bytes);
    if (bytes > 0xFFFF || m_data.Count() + 3 + bytes > MAX_FILE_BYTES) return false;
    m_data.SetChunk(64 << 10);
    CByteWriter writer(m_data);
    writer.Write(static_cast<u8>(record.id | (record.sourced ? HDR_ID_FLAG_SOURCE : 0)));
    if (sizeVaries) writer.Write(static_cast<u16>(bytes));
    writer.WriteBytes(record.payload);
    HideSecrets(record.id, m_data.Span().last(bytes));
    return true;
}

bool CEvtRec::WriteFile(const char16_t* name) const {
    ASSERT(name);
    const std::string native = PlatPathToNative(name);
    std::remove(native.c_str());  // others may read an old one
    std::FILE* file = std::fopen(native.c_str(), "wbe");
    if (!file) return false;
    const u32 header[] = {FILE_MAGIC, ProductGetBuild()};
    bool isWritten = std::fwrite(header, sizeof header, 1, file) == 1;
    if (!m_data.IsEmpty()) isWritten &= std::fwrite(m_data.Data(), m_data.Count(), 1, file) == 1;
    return !std::fclose(file) && isWritten;
}

bool EvtRecParse(std::span<const u8>* cursor, EvtRecord* record) {
    CByteReader reader(*cursor);
    if (reader.IsAtEnd()) return false;
    const u8 header = reader.Read<u8>();
    record->id = header & ~HDR_ID_FLAG_SOURCE;
    record->sourced = header & HDR_ID_FLAG_SOURCE;
    const bool isKnown = record->id < arrsize(s_sizeof);
    if (isKnown) {
        const bool sizeVaries = s_sizeof[record->id] == SIZE_VARIES;
        record->payload = reader.Bytes(sizeVaries ? reader.Read<u16>() : s_sizeof[record->id]);
        if (!reader.IsOk()) return false;  // the rest of it may still come
    }
    if (!isKnown || !IsPayloadWhole(*record)) {
        LogMsg(LOG_ERROR, "Event log file invalid");
        return false;
    }
    *cursor = reader.Rest();
    return true;
}

// ---- Playback ----

CEvtFile::CEvtFile(const char16_t* fileName) {
    std::FILE* file = std::fopen(PlatPathToNative(fileName).c_str(), "rbe");
    if (!file) ExeFatalMessage("Failed to open playback file '%S'", fileName);
    constexpr u32 STEP = 64 << 10;
    for (u32 count = STEP; count == STEP;) {
        count = static_cast<u32>(std::fread(m_data.Append(STEP), 1, STEP, file));
        m_data.Truncate(m_data.Count() - STEP + count);
    }
    std::fclose(file);

    CByteReader reader(m_data.Span());
    const u32 magic = reader.Read<u32>();
    const u32 build = reader.Read<u32>();
    if (!reader.IsOk() || magic != FILE_MAGIC) ExeFatalMessage("Invalid playback file '%S'", fileName);
    if (build != ProductGetBuild()) {
        ExeFatalMessage("Incorrect build id for playback file '%S': found %u, expected %u", fileName, build,
                        ProductGetBuild());
    }
    m_unread = reader.Rest();
}

bool CEvtFile::Feed(CEventContext* context) {
    u32 bytes = static_cast<u32>(m_unread.size());
    EventStreamData(context, m_unread.data(), &bytes);
    m_unread = m_unread.subspan(bytes);
    return bytes;
}

bool EventStreamData(CEventContext* context, const void* data, u32* bytes) {
    ASSERT(context);
    ASSERT(bytes);
    const std::span<const u8> all(static_cast<const u8*>(data), *bytes);
    std::span<const u8> cursor = all;
    bool isTaken = true;
    for (EvtRecord record; isTaken;) {
        const std::span<const u8> before = cursor;
        if (!EvtRecParse(&cursor, &record)) break;
        isTaken = context->m_replayQueue.Append(record);
        if (!isTaken) cursor = before;
    }
    *bytes = static_cast<u32>(all.size() - cursor.size());
    if (isTaken) EvtSchedule(context, ExeTimeGetMs());
    return isTaken;
}

void EventStreamReady(CEventContext* context, u32 streamId) {
    ASSERT(context);
    if (!(context->m_flags & EVT_PLAYBACK)) {
        context->m_queue.AppendValue(EVENT_STREAM_READY, streamId);
        return;
    }
    CAutoLock lock(context->m_streamLock);
    context->m_readyStreams.SetBit(streamId);
    if (streamId == context->m_awaitedStream) EvtSchedule(context, ExeTimeGetMs());
}

namespace {

bool IsStreamReady(CEventContext* context, u32 streamId) {
    CAutoLock lock(context->m_streamLock);
    const bool isReady = context->m_readyStreams.IsSet(streamId);
    context->m_awaitedStream = isReady ? 0 : streamId;
    return isReady;
}

// Milliseconds by which the recording, with this update, runs ahead of the clock.
i32 GetLead(const CEventContext* context, const EvtRecord& update) {
    if (context->m_flags & EVT_UNPACED) return 0;
    u32 elapsed;
    std::memcpy(&elapsed, update.payload.data(), sizeof elapsed);
    const u32 recorded = context->m_clock - context->m_clockStart + elapsed;
    return static_cast<i32>(recorded - (context->m_time - context->m_startTime));
}

}  // namespace

void EvtReplay(CEventContext* context) {
    CEvtQueue& queue = context->m_replayQueue;
    queue.BeginDrain();
    for (EvtRecord record; queue.Read(&record);) {
        if (record.id == EVENT_QUIT || record.id == EVENT_CONTEXT_INIT || record.id == EVENT_READY) continue;
        if (record.id == EVENT_UPDATE) {
            context->m_flags &= ~EVT_WAITS_FOR_TIME;
            const i32 lead = GetLead(context, record);
            if (lead > 0) {
                context->m_frameInfo.requestedWait = static_cast<u32>(lead);
                context->m_flags |= EVT_WAITS_FOR_TIME;
                queue.PutBack();
                break;
            }
        }
        if (record.id == EVENT_FRAME) {
            EvtProcessQueue(context);
            if (context->m_flags & EVT_QUITTING) {
                queue.PutBack();
                break;
            }
        }
        if (record.id == EVENT_STREAM_READY) {
            u32 streamId;
            std::memcpy(&streamId, record.payload.data(), sizeof streamId);
            if (!IsStreamReady(context, streamId)) {
                queue.PutBack();
                break;
            }
        }
        EvtDeliver(context, record, true);
        if (record.id == EVENT_FRAME) break;  // one frame a tick
    }
    if (context->m_player && !context->m_player->Feed(context)) {
        delete context->m_player;
        context->m_player = nullptr;
    }
}
