/*
 * Runs decoding, stream refills and fades as tasks on one thread. The game loop links a task into
 * s_queue and sets s_event; RunQueue takes the whole queue, calls Process on each task without the
 * lock, and links it back into s_queue or over to s_done. A whole sound shows its result when it
 * is finished, a stream as soon as its ring has been filled once. SndDecodePoll hands the result
 * out, and SndThreadHousekeeping deletes finished tasks once they are abandoned. The decode thread
 * neither deletes tasks nor follows the pointers between a task and its CDecodeHandle, so those
 * need no lock.
 */
#include "Sound/SndThreadInternal.h"

#include <atomic>

#include "Base/ExeTime.h"
#include "Base/Lock.h"
#include "Base/Thread.h"
#include "Sound/Artistry/ArtistryInternal.h"
#include "Sound/Mp3/Mp3Api.h"
#include "Sound/SndFilterInternal.h"
#include "Sound/SndUtilityInternal.h"

constexpr u32 TASK_KEY = HANDLE_KEY("sdec");
constexpr u32 HOUSEKEEPING_MS = 166;
constexpr u32 MIN_STREAM_BYTES = 0x40001;  // smaller files are decoded as a whole
constexpr u32 MP3_RING_FRAMES = 152;       // four seconds
constexpr u32 PLUGIN_RING_SECONDS = 4;
constexpr u32 PLUGIN_RING_CHUNKS = 100;
constexpr u32 MAX_PCM_BYTES = 0x10000000;  // of a whole sound: half an hour
constexpr u32 RING_GAP = 32;               // bytes that stay free in front of the play position

// ---- Sound files ----

namespace {
// Frames, or a small header before them. Encoders put silence around a sound, which loops can't have.
struct SoundFile {
    u32 skippedAtStart = 0;  // samples of one channel each
    u32 skippedAtEnd = 0;
    std::span<const u8> frames;
};

class CDecodeTask;
struct CDecodeHandle final : CRefObject {
    ~CDecodeHandle() override;
    CDecodeTask* m_task = nullptr;  // null when it is gone
};

// Made, asked and destroyed by the game loop. The decode thread processes it and writes the result before
// it says that it's done.
class CDecodeTask {
public:
    virtual ~CDecodeTask();
    virtual bool Process() = 0;  // false when nothing is left to do
    virtual u32 GetSleepMs() const = 0;
    virtual bool IsStream() const { return false; }

    TLink m_link;
    CDecodeHandle* m_handle = nullptr;
    void (*m_callback)(void* arg) = nullptr;
    void* m_callbackArg = nullptr;
    // Set when the handle goes or a completion is asked for, and by a fade for itself.
    // Housekeeping deletes a finished task only when this is set.
    std::atomic<bool> m_isAbandoned = false;  // nobody waits for it
    std::atomic<bool> m_isDone = false;
    SndDecodeResult m_result;
};
}  // namespace

static CCritSect s_lock;
static TList<CDecodeTask> s_queue(&CDecodeTask::m_link);  // both lists under the lock
static TList<CDecodeTask> s_done(&CDecodeTask::m_link);
static CPlatEvent s_event;
static PlatThread* s_decodeThread;
static std::atomic<bool> s_isRunning;
// Changed only by the constructor and destructor of CWholeTask, which the decode thread never
// runs, so it need not be atomic.
static u32 s_decodesInFlight;
static u32 s_lastHousekeepingMs;

// The header is the signature and two 32-bit counts at offsets 3 and 7, 11 bytes in all. The
// counts lie unaligned, so they are copied out. Data that is shorter or has no signature counts as
// bare frames, with nothing to skip.
static SoundFile ParseFile(std::span<const u8> data) {
    constexpr u8 SIGNATURE[] = {'A', 'M', 'P'};
    constexpr u32 HEADER_BYTES = 11;
    if (data.size() < HEADER_BYTES || std::memcmp(data.data(), SIGNATURE, sizeof SIGNATURE)) return {.frames = data};
    SoundFile file{.frames = data.subspan(HEADER_BYTES)};
    std::memcpy(&file.skippedAtStart, &data[3], 4);
    std::memcpy(&file.skippedAtEnd, &data[7], 4);
    return file;
}

// The ends of a stream can't be cut, so what repeats and needs that is decoded as a whole.
bool SndIsStreamed(std::span<const u8> data, u32 flags) {
    // A file of exactly 256 KiB is still decoded as a whole.
    if (data.size() < MIN_STREAM_BYTES) return false;
    const SoundFile file = ParseFile(data);
    return !(flags & SND_FLAGS_REPEATING) || (!file.skippedAtStart && !file.skippedAtEnd);
}

// ---- Tasks ----

CDecodeHandle::~CDecodeHandle() {
    if (!m_task) return;
    m_task->m_handle = nullptr;
    m_task->m_isAbandoned = true;
}

CDecodeTask::~CDecodeTask() {
    if (m_result.sound) SndGetDevice()->ReleaseSound(m_result.sound);
    if (m_handle) m_handle->m_task = nullptr;
    // The members of a derived task are gone by now, so its file is already unlocked and closed
    // when the callback comes. SndThreadStop clears s_isRunning first, and the tasks it deletes
    // make no callback.
    if (s_isRunning && m_callback) m_callback(m_callbackArg);
}

namespace {

class CFadeTask final : public CDecodeTask {
public:
    // The task takes a reference of its own, so the caller may release the sound at once. No
    // handle will ever abandon this task, and without the flag housekeeping would keep it for
    // good. A duration of at least 1 ms avoids a division by zero.
    CFadeTask(SndDeviceSound* sound, u32 ms, i32 volume)
        : m_durationMs(std::max(ms, 1u)), m_startMs(ExeTimeGetMs()), m_startVolume(volume) {
        SndGetDevice()->AddRefSound(sound);
        m_result.sound = sound;
        m_isAbandoned = true;
    }
    bool Process() override {
        const u32 elapsed = std::min(ExeTimeGetMs() - m_startMs, m_durationMs);
        const f32 volume = 1 - static_cast<f32>(elapsed) / static_cast<f32>(m_durationMs);
        // Halfway through, the volume of 0.5 gives -602, and with a start of -1000 that makes
        // -1602. The bound matters at the end, when SND_SILENCE is added to a start below zero.
        const i32 millibels = std::max(SndVolumeToMillibels(volume) + m_startVolume, SND_SILENCE);
        SndGetDevice()->SetVolume(m_result.sound, millibels);
        return elapsed < m_durationMs;
    }
    u32 GetSleepMs() const override { return 50; }

private:
    u32 m_durationMs;
    u32 m_startMs;
    i32 m_startVolume;
};

// Holds a file's data, and a filter that the cache may forget first.
class CFileData {
public:
    // The duplicated handle lets the caller close its own. The span is good only until FileUnlock,
    // so nothing may use the data after this object is gone.
    CFileData(HFile file, CSndFilter* filter) : m_filter(filter), m_file(HandleDuplicate(file)) {
        m_data = FileLock(m_file);
        if (m_filter) m_filter->AddRef();
    }
    ~CFileData() {
        if (m_filter) m_filter->Release();
        FileUnlock(m_file, m_data.data());
        HandleClose(m_file);
    }
    std::span<const u8> Get() const { return m_data; }
    CSndFilter* const m_filter;

private:
    HFile m_file;
    std::span<const u8> m_data;
};

class CWholeTask final : public CDecodeTask {
public:
    CWholeTask(HFile file, u32 flags, CSndFilter* filter)
        : m_data(file, filter), m_file(ParseFile(m_data.Get())), m_flags(flags) {
        ++s_decodesInFlight;
    }
    ~CWholeTask() override { --s_decodesInFlight; }

    bool Process() override {
        if (m_isAbandoned) return false;
        if (!m_decoder) {
            m_decoder = Mp3Create();
            if (!Mp3Open(m_decoder.get(), m_file.frames, &m_result.format)) return false;
            // A guess at the decoded size: a file of 1 MiB reserves 16 MiB, and from 16 MiB on the
            // limit applies.
            m_pcm.SetCapacity(static_cast<u32>(std::min<std::size_t>(16 * m_file.frames.size(), MAX_PCM_BYTES)), 0);
        }
        // Only so many frames in each run, so that a long file doesn't keep the streams from being
        // refilled.
        for (u32 i = SndGetDecodeStepsPerRun(); i--;)
            if (!DecodeFrame()) {
                Finish();
                return false;
            }
        return true;
    }
    u32 GetSleepMs() const override { return 1; }

private:
    // Mp3Read leaves in room the part that it didn't fill, and that is cut off again. Beyond the
    // size limit this returns false just as at the end of the file, so a sound that is too long is
    // kept up to there.
    bool DecodeFrame() {
        if (m_pcm.Count() > MAX_PCM_BYTES) return false;
        std::span<u8> room{m_pcm.Append(MP3_MAX_FRAME_BYTES), MP3_MAX_FRAME_BYTES};
        const EMp3Result result = Mp3Read(m_decoder.get(), &room);
        m_pcm.Truncate(m_pcm.Count() - static_cast<u32>(room.size()));
        return result == MP3_FRAME;
    }
    void Finish() {
        const u64 sampleBytes = m_result.format.bitsPerSample / 8;
        std::span<const u8> pcm = m_pcm.Span();
        // The counts are of single samples: 1152 of 16 bits are 2304 bytes, or 576 samples for
        // each of two channels. The product has 64 bits and is limited to what is there, so a
        // count that is too large leaves an empty sound, and the poll then returns null.
        pcm = pcm.subspan(std::min<u64>(m_file.skippedAtStart * sampleBytes, pcm.size()));
        pcm = pcm.first(pcm.size() - std::min<u64>(m_file.skippedAtEnd * sampleBytes, pcm.size()));
        if (pcm.empty()) return;
        m_result.bytes = static_cast<u32>(pcm.size());
        if (CSndFilter* filter = m_data.m_filter) {
            filter->Init(m_result.format, m_result.bytes);
            filter->Process(pcm);
        }
        m_result.sound = SndGetDevice()->CreateSound(m_flags, m_result.format, m_result.bytes, pcm.data());
        m_pcm.Clear();
    }

    // Must be declared before m_file, which the constructor parses from this data.
    CFileData m_data;
    SoundFile m_file;
    u32 m_flags;
    Mp3Handle m_decoder;
    TArray<u8> m_pcm;
};

// Fills a ring behind the play position.
class CStreamTask : public CDecodeTask {
public:
    CStreamTask(u32 flags, CSndFilter* filter) : m_flags(flags | SND_FLAG_STREAMING), m_filter(filter) {}
    bool Process() override {
        if (m_isAbandoned) return false;
        return m_result.sound ? Refill() : Start();
    }
    // Far less than the four seconds or so in a ring, so a few late runs don't empty it.
    u32 GetSleepMs() const override { return 166; }
    bool IsStream() const override { return true; }

protected:
    virtual bool Open(SndWaveFormat* format, u32* ringBytes, u32* chunkBytes) = 0;
    virtual u32 Read(std::span<u8> dest) = 0;  // fewer bytes than asked for only at the end

    u32 m_flags;

private:
    bool Start() {
        if (!Open(&m_result.format, &m_result.bytes, &m_chunkBytes)) return false;
        ISndDevice* device = SndGetDevice();
        m_result.sound = device->CreateSound(m_flags, m_result.format, m_result.bytes, nullptr);
        if (!m_result.sound) return false;
        if (m_filter) m_filter->Init(m_result.format, m_result.bytes);
        if (!Write(m_result.bytes)) {
            device->ReleaseSound(m_result.sound);
            // If the pointer stayed, the destructor would release the sound a second time, and the
            // poll would hand it out.
            m_result.sound = nullptr;
            return false;
        }
        // Set while the task goes on, and only after the whole ring is filled, since the sound may
        // be played from here on. The result must not change any more, as both threads read it
        // now.
        m_isDone = true;
        return true;
    }
    bool Refill() {
        ISndDevice* device = SndGetDevice();
        const u32 ring = m_result.bytes;
        u32 playPos;
        if (!device->GetPlayPosition(m_result.sound, &playPos)) return true;
        // Equal positions mean a full ring, which is how Start leaves it. Later writes stay
        // RING_GAP short of the play position.
        const u32 free = (playPos + ring - m_writePos) % ring;
        if (free <= m_chunkBytes + RING_GAP) return true;
        // Only whole chunks are written. At 176400 bytes a second, 166 ms free 29282 bytes; with
        // chunks of 7056 that makes 4 of them, 28224 bytes, and the rest waits for the next run.
        if (!Write((free - RING_GAP) / m_chunkBytes * m_chunkBytes)) return false;
        // It stops where the ring ends, once that lies in the silence behind the data.
        const u32 untilEnd = ring - playPos, written = (m_writePos + ring - playPos) % ring;
        // Both distances count from the play position. In a ring of 1000, with the play position
        // at 900, the write position at 850 and 870 bytes of silence, untilEnd is 100 and written
        // is 950. The data ends 80 bytes ahead, before the ring does, so looping can stop. If the
        // ring ended within the data, the sound would still have to go round once more.
        if (!m_isAtEnd || written < untilEnd || written > untilEnd + m_silence) return true;
        device->StopLooping(m_result.sound);
        return false;
    }
    bool Write(u32 bytes) {
        ISndDevice* device = SndGetDevice();
        SndLock lock;
        if (!device->LockSound(m_result.sound, m_writePos, bytes, &lock)) return false;
        const u32 written = Fill(lock.first) + Fill(lock.second);
        device->UnlockSound(m_result.sound, lock, written);
        // The position moves over the padding too. Refill needs its sum in m_silence to find where
        // the data ends.
        m_writePos = (m_writePos + bytes) % m_result.bytes;
        m_silence += bytes - written;
        return true;
    }
    u32 Fill(std::span<u8> area) {
        // Once Read has come up short it isn't asked again, and later areas get only zeros.
        const u32 bytes = m_isAtEnd ? 0 : Read(area);
        m_isAtEnd |= bytes < area.size();
        if (m_filter) m_filter->Process(area.first(bytes));
        std::fill(area.begin() + bytes, area.end(), u8{0});
        return bytes;
    }

    CSndFilter* m_filter;
    u32 m_chunkBytes = 0;
    u32 m_writePos = 0;
    u32 m_silence = 0;  // bytes of it behind the data
    bool m_isAtEnd = false;
};

class CMp3StreamTask final : public CStreamTask {
public:
    CMp3StreamTask(HFile file, u32 flags, CSndFilter* filter)
        : CStreamTask(flags, filter), m_data(file, filter), m_frames(ParseFile(m_data.Get()).frames) {}

private:
    bool Open(SndWaveFormat* format, u32* ringBytes, u32* chunkBytes) override {
        m_decoder = Mp3Create();
        if (!Mp3Open(m_decoder.get(), m_frames, format)) return false;
        *chunkBytes = Mp3GetBlockBytes(format->samplesPerSecond, format->channels, format->bitsPerSample / 8);
        *ringBytes = MP3_RING_FRAMES * *chunkBytes;
        return true;
    }
    // A frame may go on in the next area.
    u32 Read(std::span<u8> dest) override {
        const std::size_t wanted = dest.size();
        while (!dest.empty()) {
            // With frames of 4608 bytes, an area of 10000 takes two of them and 784 bytes of a
            // third, whose other 3824 stay in m_rest. Decoding overwrites m_frame, so m_rest must
            // be empty first.
            if (m_rest.empty() && !DecodeFrame()) break;
            const std::size_t bytes = std::min(m_rest.size(), dest.size());
            std::memcpy(dest.data(), m_rest.data(), bytes);
            m_rest = m_rest.subspan(bytes);
            dest = dest.subspan(bytes);
        }
        return static_cast<u32>(wanted - dest.size());
    }
    bool DecodeFrame() {
        std::span<u8> room = m_frame;
        if (Mp3Read(m_decoder.get(), &room) != MP3_FRAME) {
            // A repeating stream starts over at its first frame. That is tried just once in a
            // call, so a file without a single frame ends the stream and doesn't loop here
            // forever.
            if (!(m_flags & SND_FLAGS_REPEATING)) return false;
            if (!Mp3Open(m_decoder.get(), m_frames, nullptr)) return false;
            if (Mp3Read(m_decoder.get(), &room) != MP3_FRAME) return false;
        }
        m_rest = std::span(m_frame).first(sizeof m_frame - room.size());
        return true;
    }

    // Also holds the reference to the filter, for which CStreamTask has only a bare pointer. Must
    // be declared before m_frames, which points into the data.
    CFileData m_data;
    std::span<const u8> m_frames;
    Mp3Handle m_decoder;
    u8 m_frame[MP3_MAX_FRAME_BYTES];
    std::span<const u8> m_rest;  // of the frame
};

class CPluginStreamTask final : public CStreamTask {
public:
    explicit CPluginStreamTask(u32 stream) : CStreamTask(0, nullptr), m_stream(stream) {}
    ~CPluginStreamTask() override { MusicPluginStop(m_stream); }

private:
    bool Open(SndWaveFormat* format, u32* ringBytes, u32* chunkBytes) override {
        constexpr u32 MAX_BYTES_PER_SECOND = 352'800;  // of which every device takes four seconds
        if (!MusicPluginGetFormat(m_stream, format)) return false;
        if (!format->blockAlign || format->bytesPerSecond > MAX_BYTES_PER_SECOND) return false;
        *ringBytes = format->bytesPerSecond * PLUGIN_RING_SECONDS / format->blockAlign * format->blockAlign;
        *chunkBytes = *ringBytes / PLUGIN_RING_CHUNKS / format->blockAlign * format->blockAlign;
        // Refill divides by the chunk size, so zero counts as a failure. With blocks of 4 bytes
        // that happens when the ring is below 400 bytes.
        return *chunkBytes;
    }
    u32 Read(std::span<u8> dest) override { return MusicPluginGetData(m_stream, dest); }

    u32 m_stream;
};

}  // namespace

// ---- The thread ----

static u32 RunQueue() {
    TList<CDecodeTask> tasks(&CDecodeTask::m_link);
    s_lock.Enter();
    // With the queue taken as a whole, a task that is linked back into s_queue doesn't run twice
    // in the same pass.
    tasks.Splice(s_queue);
    u32 wait = PLAT_FOREVER;
    while (CDecodeTask* task = tasks.Head()) {
        s_lock.Leave();
        const bool goesOn = task->Process();
        const u32 sleep = task->GetSleepMs();
        s_lock.Enter();
        if (goesOn) {
            // The shortest sleep counts for all tasks: beside a whole sound with its 1 ms, a
            // stream is processed much more often than every 166 ms.
            wait = std::min(wait, sleep);
            s_queue.Link(task);
        } else {
            task->m_isDone = true;
            s_done.Link(task);
        }
    }
    s_lock.Leave();
    return wait;
}

static u32 DecodeThread(ThreadRec*) {
    PlatThreadSetPriority(PLAT_PRIORITY_HIGH);
    for (u32 wait = PLAT_FOREVER; s_isRunning && !SndGetDevice()->IsDeviceLost();) {
        s_event.Wait(wait);
        wait = RunQueue();
    }
    return 0;
}

bool SndThreadStart() {
    Mp3Startup();
    MusicPluginStartup();
    ASSERT(!s_decodeThread);
    // Must be set before the thread is made, which could otherwise find it false and end at once.
    s_isRunning = true;
    s_decodeThread = ThreadCreate(DecodeThread, nullptr, u"DsDecodeThread");
    return s_decodeThread;
}

void SndThreadStop() {
    if (!s_decodeThread) return;
    s_isRunning = false;
    s_event.Set();
    ThreadWaitAndClose(s_decodeThread);
    s_decodeThread = nullptr;
    // The thread has ended, and RunQueue had put back whatever it took, so the two lists hold all
    // the tasks that are left and need no lock.
    while (CDecodeTask* task = s_queue.Head())
        delete task;
    while (CDecodeTask* task = s_done.Head())
        delete task;
    MusicPluginShutdown();
}

void SndThreadHousekeeping() {
    if (SndGetTimeMs() - s_lastHousekeepingMs < HOUSEKEEPING_MS) return;
    s_lastHousekeepingMs = SndGetTimeMs();
    TList<CDecodeTask> finished(&CDecodeTask::m_link);
    {
        CAutoLock lock(s_lock);
        while (CDecodeTask* task = s_done.Head()) {
            // The loop has to stop here, because a list with nothing but such tasks would never
            // become empty.
            if (!task->m_isAbandoned) {  // somebody will still ask for it
                s_done.Link(task);
                break;
            }
            finished.Link(task);
        }
    }
    // Done without the lock, because the destructors release sounds and call the completion
    // callbacks.
    while (CDecodeTask* task = finished.Head())
        delete task;
}

u32 SndGetDecodesInFlight() {
    return s_decodesInFlight;
}

u32 SndGetMusicPluginState() {
    return MusicPluginGetState();
}

// ---- For the game loop ----

static void Queue(CDecodeTask* task) {
    {
        CAutoLock lock(s_lock);
        s_queue.Link(task);
    }
    // Only after the task is linked: a thread that woke earlier could find the queue empty and
    // then wait without limit.
    s_event.Set();
}

static HDecodeTask QueueWithHandle(CDecodeTask* task) {
    task->m_handle = new CDecodeHandle;
    task->m_handle->m_task = task;
    const HDecodeTask handle = HandleCreate<HDecodeTask>(task->m_handle, "HDecodeTask", TASK_KEY);
    Queue(task);
    return handle;
}

HDecodeTask SndDecodeCreate(HFile file, u32 flags, CSndFilter* filter) {
    if (flags & SND_FLAG_STREAMING) return QueueWithHandle(new CMp3StreamTask(file, flags, filter));
    return QueueWithHandle(new CWholeTask(file, flags, filter));
}

HDecodeTask SndDecodeCreatePlugin(u32 pluginStream) {
    return QueueWithHandle(new CPluginStreamTask(pluginStream));
}

void SndFadeOut(SndDeviceSound* sound, u32 ms, i32 volume) {
    Queue(new CFadeTask(sound, ms, volume));
}

bool SndDecodePoll(HDecodeTask* task, SndDecodeResult* result) {
    CDecodeHandle* handle = HandleGet<CDecodeHandle>(*task, TASK_KEY);
    ASSERT(handle);
    CDecodeTask* decode = handle->m_task;
    if (decode && !decode->m_isDone) return false;
    if (decode) *result = decode->m_result;
    // The task gives up its own reference when housekeeping deletes it, so the caller needs
    // another one.
    if (result->sound) SndGetDevice()->AddRefSound(result->sound);
    // Closing the handle abandons the task. For a whole sound that is right, as its work is done,
    // but a stream would no longer be refilled.
    if (!result->sound || !decode->IsStream()) {
        HandleClose(*task);
        *task = {};
    }
    return true;
}

void SndDecodeSetCompletion(HDecodeTask task, void (*callback)(void* arg), void* arg) {
    CDecodeHandle* handle = HandleGet<CDecodeHandle>(task, TASK_KEY);
    ASSERT(handle);
    if (!handle->m_task) {
        if (callback) callback(arg);
        return;
    }
    handle->m_task->m_callback = callback;
    handle->m_task->m_callbackArg = arg;
    // A decoding task gives up at its next Process. Housekeeping then deletes it, and the
    // destructor makes the call.
    handle->m_task->m_isAbandoned = true;
}
