/*
 * Moves file data on up to four background threads and reports each transfer at the file's port.
 * PlatAsyncFileStart appends a transfer to its file's list and puts an idle file on the ready
 * list; FileThread takes a file off, runs one transfer without the mutex, queues the file again if
 * more wait, and posts the packet. Since one thread at a time has a file, its transfers keep their
 * order while different files run side by side. A file is opened, bound to a port, used and
 * closed, and PlatAsyncFileStop comes after the last close.
 */
#include "Platform/PlatAsyncFile.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>

#include <atomic>
#include <cstring>

#include "Platform/PlatBase.h"
#include "Platform/PlatPort.h"
#include "Platform/PlatWaitInternal.h"

constexpr u32 FILE_THREADS = 4;
// The time from 1601 to 1970 in steps of 100 ns, which is 134,774 days.
constexpr u64 FILE_TIME_OF_1970 = 116'444'736'000'000'000;

// A file with transfers is either on the ready list or in the hands of one thread.
struct PlatAsyncFile {
    int file;
    CPlatPort* port = nullptr;
    void* key = nullptr;
    PlatTransfer* first = nullptr;
    // Where the next transfer gets linked in: `first` while the list is empty, else the last
    // transfer's m_next. It can point into the object itself, so the struct must not be copied.
    PlatTransfer** end = &first;
    PlatAsyncFile* nextReady = nullptr;
    // True from the time the file enters the ready list until a thread finds no more transfers for
    // it.
    bool isServed = false;
    bool isClosed = false;
};

// Guards all that follows, and the fields above from `first` on.
static pthread_mutex_t s_mutex = PTHREAD_MUTEX_INITIALIZER;
static pthread_cond_t s_work = PTHREAD_COND_INITIALIZER;
static PlatAsyncFile* s_ready = nullptr;
static PlatAsyncFile** s_readyEnd = &s_ready;
static PlatThread* s_threads[FILE_THREADS];
static u32 s_threadCount = 0;
static bool s_isStopping = false;

// Atomic because PlatAsyncFileStart reads it before taking the mutex.
static std::atomic<u32 (*)(const PlatTransfer&)> s_refusal{nullptr};

static void Destroy(PlatAsyncFile* file) {
    close(file->file);
    delete file;
}

// One call may move less than asked, so it goes on from there: of 100 bytes at offset 1000, a
// first read of 60 leaves 40 to ask for at 1060. A result of 0 ends the loop without an error.
static u32 Move(int file, PlatTransfer& transfer) {
    u32 moved = 0;
    while (moved < transfer.m_bytes) {
        u8* data = static_cast<u8*>(transfer.m_buffer) + moved;
        const std::size_t bytes = transfer.m_bytes - moved;
        const off_t offset = static_cast<off_t>(transfer.m_offset + moved);
        const ssize_t result =
            transfer.m_isWrite ? pwrite(file, data, bytes, offset) : pread(file, data, bytes, offset);
        if (result < 0 && errno == EINTR) continue;
        if (result < 0) transfer.m_error = PlatErrorFromErrno(errno);
        if (result <= 0) break;
        moved += static_cast<u32>(result);
    }
    if (transfer.m_error && !transfer.m_isWrite)
        std::memset(static_cast<u8*>(transfer.m_buffer) + moved, 0, transfer.m_bytes - moved);
    return moved;
}

// The caller holds s_mutex. One file is work for one thread, so a single wake-up is enough.
static void AddReady(PlatAsyncFile* file) {
    file->nextReady = nullptr;
    *s_readyEnd = file;
    s_readyEnd = &file->nextReady;
    pthread_cond_signal(&s_work);
}

static u32 FileThread(void*) {
    CPlatMutexHold hold(s_mutex);
    for (;;) {
        while (!s_ready) {
            // Looked at only when the ready list is empty, so work that is already queued gets
            // done before the thread ends.
            if (s_isStopping) return 0;
            pthread_cond_wait(&s_work, &s_mutex);
        }
        PlatAsyncFile* file = s_ready;
        s_ready = file->nextReady;
        // The end pointer referred to the file just taken off and must go back to the head.
        if (!s_ready) s_readyEnd = &s_ready;
        PlatTransfer* transfer = file->first;
        file->first = transfer->m_next;
        if (!file->first) file->end = &file->first;

        // The file outlives the unlocked stretch because isServed is still true, and
        // PlatAsyncFileClose then only marks it.
        pthread_mutex_unlock(&s_mutex);
        const u32 moved = Move(file->file, *transfer);
        pthread_mutex_lock(&s_mutex);
        // The file goes to the back of the list after each transfer, so that a busy file doesn't
        // hold up the others. The mutex stays held until the packet is posted, which keeps a
        // file's packets in order.
        if (file->first)
            AddReady(file);
        else
            file->isServed = false;
        CPlatEvent* event = transfer->m_event;  // the packet gives the transfer away
        file->port->Post({moved, file->key, transfer});
        if (event) event->Set();
        // A closed file goes only after its last transfer has been posted.
        if (file->isClosed && !file->isServed) Destroy(file);
    }
}

// Fewer threads than planned will do; it fails only when there is none at all.
static bool StartThreads() {
    while (s_threadCount < FILE_THREADS) {
        PlatThread* thread = PlatThreadCreate(FileThread, nullptr, "PlatFile");
        if (!thread) break;
        PlatThreadResume(thread);
        s_threads[s_threadCount++] = thread;
    }
    return s_threadCount;
}

PlatAsyncFile* PlatAsyncFileOpen(const char16_t* path, u32 openFlags, PlatAsyncFileInfo* info) {
    const std::string native = PlatPathFindNative(path);
    if (native.empty()) return nullptr;
    const bool write = openFlags & PLAT_OPEN_WRITE;
    const int flags = O_CLOEXEC | O_NONBLOCK | (write ? O_RDWR : O_RDONLY) |  // a pipe mustn't hold us up
                      (openFlags & PLAT_OPEN_CREATE ? O_CREAT : 0) | (openFlags & PLAT_OPEN_THROUGH ? O_DSYNC : 0);
    const int file = open(native.c_str(), flags, 0666);
    struct stat status;
    u32 error = 0;
    // With O_CREAT a missing file would have been created, so ENOENT means that its folder is
    // missing.
    if (file < 0 && errno == ENOENT && openFlags & PLAT_OPEN_CREATE)
        error = PLAT_ERROR_PATH_NOT_FOUND;
    else if (file < 0 || fstat(file, &status))
        error = PlatErrorFromErrno(errno);
    else if (!S_ISREG(status.st_mode))
        error = PLAT_ERROR_FILE_NOT_FOUND;
    else if (flock(file, (write ? LOCK_EX : LOCK_SH) | LOCK_NB))
        error = PlatErrorFromErrno(errno);
    if (error) {
        if (file >= 0) close(file);
        PlatSetLastError(error);
        return nullptr;
    }
    info->size = static_cast<u64>(status.st_size);
    // One second and 500 ns after 1970 give 10,000,005 on top of the constant.
    info->writeTime = static_cast<u64>(status.st_mtim.tv_sec) * 10'000'000 +
                      static_cast<u64>(status.st_mtim.tv_nsec) / 100 + FILE_TIME_OF_1970;
    return new PlatAsyncFile{file};
}

void PlatAsyncFileBind(PlatAsyncFile* file, CPlatPort* port, void* key) {
    file->port = port;
    file->key = key;
}

u32 PlatAsyncFileStart(PlatAsyncFile* file, PlatTransfer* transfer) {
    if (auto* refusal = s_refusal.load()) {
        if (const u32 error = refusal(*transfer)) return error;
    }
    CPlatMutexHold hold(s_mutex);
    if (!s_threadCount && !StartThreads()) return PLAT_ERROR_NO_RESOURCES;
    transfer->m_next = nullptr;
    *file->end = transfer;
    file->end = &transfer->m_next;
    // A served file is on the ready list or with a thread that looks at `first` again, and a
    // second entry would corrupt the list.
    if (!file->isServed) {
        file->isServed = true;
        AddReady(file);
    }
    return 0;
}

bool PlatAsyncFileReadAtOnce(PlatAsyncFile* file, u64 offset, void* buffer, u32 bytes) {
    const iovec piece{buffer, bytes};
    // RWF_NOWAIT gives up rather than wait for the disk. A partial read counts as failure too,
    // though it may have changed the buffer.
    return preadv2(file->file, &piece, 1, static_cast<off_t>(offset), RWF_NOWAIT) == static_cast<ssize_t>(bytes);
}

bool PlatAsyncFileFlush(PlatAsyncFile* file) {
    // Covers writes that have been carried out; transfers still in the queue aren't waited for.
    if (!fdatasync(file->file)) return true;
    PlatSetLastError(PlatErrorFromErrno(errno));
    return false;
}

bool PlatAsyncFileTruncate(PlatAsyncFile* file, u64 size) {
    if (!ftruncate(file->file, static_cast<off_t>(size))) return true;
    PlatSetLastError(PlatErrorFromErrno(errno));
    return false;
}

void PlatAsyncFileClose(PlatAsyncFile* file) {
    CPlatMutexHold hold(s_mutex);
    if (file->isServed)
        file->isClosed = true;
    else
        Destroy(file);
}

void PlatAsyncFileStop() {
    // Copied so that the waiting happens without the mutex, which the threads need in order to
    // end.
    PlatThread* threads[FILE_THREADS];
    u32 count;
    {
        CPlatMutexHold hold(s_mutex);
        count = s_threadCount;
        std::copy(s_threads, s_threads + count, threads);
        s_isStopping = true;
        pthread_cond_broadcast(&s_work);
    }
    for (u32 i = 0; i < count; ++i) {
        PlatThreadWait(threads[i]);
        PlatThreadClose(threads[i]);
    }
    CPlatMutexHold hold(s_mutex);
    // Reset only after all threads have ended, since one that woke later would miss the stop and
    // wait on. A count of 0 makes the next transfer start new threads.
    s_threadCount = 0;
    s_isStopping = false;
}

void PlatAsyncFileSetRefusal(u32 (*refusal)(const PlatTransfer& transfer)) {
    s_refusal = refusal;
}
