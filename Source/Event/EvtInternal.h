#pragma once
#include "Base/BitArray.h"
#include "Base/ExeTime.h"
#include "Base/List.h"
#include "Base/Lock.h"
#include "Base/Path.h"
#include "Base/PriQ.h"
#include "Base/Prop.h"
#include "Event/Event.h"

// Exist only in queues and recordings.
constexpr u32 EVENT_STREAM_READY = 46;    // u32: stream id
constexpr u32 EVENT_FRAME_CHECKSUM = 47;  // u32[2]
constexpr u32 EVENT_RECORD_IDS = 48;

struct EvtRecord {
    u32 id;
    bool sourced;  // first happened in this run, not in a recording
    std::span<const u8> payload;
};

// Where events wait for the next tick. Any thread appends; only the context's worker reads.
class CEvtQueue {
public:
    void SetStampsSource(bool stampsSource) { m_stampsSource = stampsSource; }

    // False once EVENT_QUIT was appended: nothing comes after it.
    bool Append(u32 id, std::span<const u8> head, std::span<const u8> body = {});
    bool Append(const EvtRecord& record);  // with the record's own source
    template <class T>
    bool AppendValue(u32 id, const T& payload) {
        return Append(id, {reinterpret_cast<const u8*>(&payload), sizeof payload});
    }
    bool IsEmpty();

    // What is appended from now on waits for the next drain. Records that aren't read stay in front.
    void BeginDrain();
    bool Read(EvtRecord* record);  // valid until the next drain
    void PutBack();                // the record read last
    u32 GetUnreadBytes() const { return m_reading.Count() - m_readPosition; }

private:
    bool AppendLocked(u32 id, bool sourced, std::span<const u8> head, std::span<const u8> body);

    CCritSect m_lock;  // guards the next two
    TArray<u8> m_incoming;
    bool m_isClosed = false;
    TArray<u8> m_reading;
    u32 m_readPosition = 0;
    u32 m_lastPosition = 0;
    bool m_stampsSource = false;
};

// The events of a run, in the form in which they stand in a file.
class CEvtRec {
public:
    // False when the recording has become too long; it is worth nothing then.
    bool Add(const EvtRecord& record);
    bool WriteFile(const char16_t* name) const;

private:
    TArray<u8> m_data;
};

// The next record of a recording, or false at its end; `cursor` moves past it.
bool EvtRecParse(std::span<const u8>* cursor, EvtRecord* record);

// Feeds a recording to the context that plays it back.
class CEvtFile {
public:
    explicit CEvtFile(const char16_t* fileName);  // ends the program when it isn't a recording of this build
    bool Feed(CEventContext* context);            // false at the end

private:
    TArray<u8> m_data;
    std::span<const u8> m_unread;
};

struct EvtHandler {
    TLink m_link;
    EventHandler m_handler = nullptr;  // null: the mark of a dispatch that is under way
    i32 m_priority = 0;
};

struct EvtHandlerList : TList<EvtHandler> {
    EvtHandlerList() : TList(&EvtHandler::m_link) {}
};

struct EvtTimer {
    EventTimerHandler m_handler;
    void* m_argument;
    u32 m_createdMs;
    TPriority<> m_due;
};

struct EvtDue {
    i32 due;       // of ExeTimeGetMs
    u32 sequence;  // of the moment when it was set; equal times run in this order
    bool operator==(const EvtDue&) const = default;
};
struct EvtDueBefore {
    bool operator()(const EvtDue& a, const EvtDue& b) const {
        const i32 difference = static_cast<i32>(static_cast<u32>(a.due) - static_cast<u32>(b.due));
        return difference ? difference < 0 : static_cast<i32>(a.sequence - b.sequence) < 0;
    }
};

enum EEvtFlag : u32 {
    EVT_INTERACTIVE = 0x1,  // owns the window; always ticks on the same worker
    EVT_PLAYBACK = 0x4,
    EVT_END_WITH_PLAYBACK = 0x10,
    EVT_STARTED = 0x40,
    EVT_QUITTING = 0x80,         // destroyed at the end of this tick
    EVT_WAITS_FOR_TIME = 0x400,  // the recording runs ahead of the clock
    EVT_READY = 0x800,
    EVT_UNPACED = 0x1000,  // plays back as fast as it can
};

class CEventContext {
public:
    explicit CEventContext(bool isInteractive) : m_flags(isInteractive ? u32{EVT_INTERACTIVE} : 0) {}
    ~CEventContext();

    u32 m_flags;
    PropContext* m_property = nullptr;
    EvtHandlerList m_handlers[EVENTS];
    CEvtQueue m_queue;
    CEvtQueue m_replayQueue;
    TPriQ<EvtTimer> m_timers{&EvtTimer::m_due};
    TPriority<EvtDue, EvtDueBefore> m_due;  // guarded by the scheduler's lock
    EventFrameInfo m_frameInfo;
    u32 m_time = 0;  // program clock of the last tick
    u32 m_startTime = 0;
    u32 m_clock = 0;  // the game's
    u32 m_clockStart = 0;
    u64 m_lastFrameStart = 0;
    u32 m_sleptMs = 0;  // of the computer, that its hour already counts
    u32 m_mapId = 0;
    u32 m_owner = 0;  // the interactive context's worker
    CEvtFile* m_player = nullptr;
    char16_t m_recordFileName[PATH_CHARS] = {};  // empty: not recorded
    CEvtRec m_recording;

    CCritSect m_streamLock;  // guards the next two
    CBitArray m_readyStreams;
    u32 m_awaitedStream = 0;
};

// ---- EvtApi ----
u32 EventProcess(u32 now, u32 worker);                 // the I/O layer's idle procedure
void EvtSchedule(CEventContext* context, u32 timeMs);  // runs it then, if it isn't due earlier

// ---- EvtDispatch ----
void EvtDeliver(CEventContext* context, const EvtRecord& record, bool replayed);
template <class T>
void EvtDeliverValue(CEventContext* context, u32 id, const T& payload) {
    const bool sourced = !(context->m_flags & EVT_PLAYBACK);
    EvtDeliver(context, {id, sourced, {reinterpret_cast<const u8*>(&payload), sizeof payload}}, false);
}
void EvtProcessQueue(CEventContext* context);
void EvtFireTimers(CEventContext* context);

// ---- EvtRec ----
void EvtReplay(CEventContext* context);

// ---- EvtOs ----
void EvtOsPump(CEventContext* context);
void EvtOsOnDeliver(const EvtRecord& record);
