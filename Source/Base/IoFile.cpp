/*
 * Runs file transfers, flushes and markers asynchronously and reports them in the order in which
 * they were asked for. Transfer lists an operation and hands it to the system at once unless it
 * must be parked; QueueStep lists the steps that a worker performs when they reach the head.
 * Workers come back through NtFileOnTransfer and NtFileOnFlush, which release parked transfers
 * through IssueParked, and then through NtFileReport, which calls the owner's procedure. A file
 * lives until IoFileClose has given up its share and the last operation has retired.
 */
#include "Base/IoFile.h"

#include "Base/ExeTimer.h"
#include "Base/Io.h"
#include "Base/IoInternal.h"
#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Thread.h"
#include "Platform/PlatBase.h"

constexpr u32 SECTOR_BYTES = 4096;
constexpr u32 MAX_PIECE = 4 * 1024 * 1024;  // of a transfer that the system refused as a whole
constexpr u32 RETRY_MS = 10;

namespace {
struct CNtFileOp : NtOp {
    using NtOp::NtOp;
    IoFileRecord record{};
    CPlatEvent* event = nullptr;  // a caller waits for the end
    u32 issued = 0;               // bytes handed to the system
    bool isSplit = false;         // goes in pieces, one after the other
};
}  // namespace

// Transfers are handed to the system in the order of the list. What can't go yet is parked there: a write
// behind a flush, and everything behind a transfer that the system refuses for lack of resources.
struct CNtFile : CNtConn {
    CNtFile(PlatAsyncFile* handle, IoFileProc notifyProc, void* user)
        : CNtConn(NT_FILE, user), fileHandle(handle), notifyProc(notifyProc) {}

    PlatAsyncFile* fileHandle;
    const IoFileProc notifyProc;
    TLink openLink;
    u32 queueWrites = 0;  // flushes that are queued
    // A transfer hasn't been handed over whole yet; later ones stay parked so that they don't
    // overtake it.
    bool isHeldUp = false;
    // 0, or 4095 for an unbuffered file, whose offsets, sizes and buffers must then be multiples
    // of 4096.
    u32 sectorSizeMask = 0;
    char16_t path[PATH_CHARS];
};

namespace {
struct FileState {
    CCritSect lock;  // may be held while a file's lock is taken, never the reverse
    TList<CNtFile> openFiles{&CNtFile::openLink};
    std::atomic<i32> stepCount{0};  // flushes and markers on their way
    CExeTimer* retryTimer = nullptr;
};
}  // namespace

static FileState& State() {
    static FileState& state = *new FileState;  // never destroyed: the exit handlers still need it
    return state;
}

// The default argument reads the system's last error, so call it before anything else can replace
// that. Codes not listed are logged and answered as 3, like a missing path.
static u32 ErrorFromSystem(u32 error = PlatLastError()) {
    switch (error) {
        case PLAT_ERROR_NONE:
            return 0;
        case PLAT_ERROR_FILE_NOT_FOUND:
            return 2;
        case PLAT_ERROR_PATH_NOT_FOUND:
            return 3;
        case PLAT_ERROR_ACCESS_DENIED:
        case PLAT_ERROR_EXISTS:
            return 4;
        case PLAT_ERROR_IN_USE:
            return 5;
        default:
            LogMsg(LOG_PERF, "Unexpected system error [%#x]", error);
            return 3;
    }
}

static u32 ByteCounter(const NtOp* op) {
    return op->m_isWrite ? IOPERF_FILE_BYTES_WRITING : IOPERF_FILE_BYTES_READING;
}

// ---- Issuing transfers; the file's lock is held ----

static bool IsTransfer(const NtOp* op) {
    return op->opType != OP_FILE_NOTIFY && op->opType != OP_FILE_FLUSH;
}

// The reason is all that helps the player: nobody can mend a full disk but he.
[[noreturn]] static void FatalTransfer(const NtOp* op, const char* reason) {
    ExeFatalMessage("Disk %s failed: %s", op->m_isWrite ? "write" : "read", reason);
}

// Hands the transfer's next piece to the system, or tries again later.
static void Issue(CNtFile* file, CNtFileOp* op) {
    const IoFileRecord& record = op->record;
    for (;;) {
        const u32 rest = record.bytes - op->issued;
        op->m_offset = record.offset + op->issued;
        op->m_buffer = static_cast<u8*>(record.buffer) + op->issued;
        // A split transfer of 10 MB goes as 4, 4 and 2 MB; NtFileOnTransfer sends for the next
        // piece when one has ended.
        op->m_bytes = op->isSplit ? std::min(rest, MAX_PIECE) : rest;
        // Only the last piece carries the event, or a waiting caller would wake with part of the
        // data.
        op->m_event = op->m_bytes == rest ? op->event : nullptr;
        op->issued += op->m_bytes;
        // Type and count must be set before the start: another worker may get the completion
        // before the call returns, and Dispatch goes by the type. A refusal takes both back.
        op->opType = op->m_isWrite ? OP_FILE_WRITE : OP_FILE_READ;
        const u32 error = PlatAsyncFileStart(file->fileHandle, op);
        if (!error) return;
        op->issued -= op->m_bytes;
        op->opType = op->m_isWrite ? OP_QUEUED_FILE_WRITE : OP_QUEUED_FILE_READ;
        // Only the error codes in this range count as a passing shortage; any other ends the
        // program.
        if (error < PLAT_ERROR_NO_RESOURCES || error > PLAT_ERROR_OUT_OF_MEMORY)
            FatalTransfer(op, PlatErrorText(error));
        // The first refusal leads to another try at once, in pieces. If a piece is refused as
        // well, the transfer stays parked until the timer runs RetryTransfers.
        if (op->isSplit) {
            ExeTimerSet(State().retryTimer, RETRY_MS, EXE_TIMER_ONLY_EARLIER);
            return;
        }
        op->isSplit = true;
    }
}

// What a read asks for may still wait to be written, behind a flush.
static bool IsUnwritten(const CNtFile* file, const NtOp* read, u64 offset, u32 bytes) {
    // The read must already be in the list, since reaching it ends the walk. Writes that the
    // system already has don't count.
    for (NtOp* op = file->opList.Head(); op != read; op = file->opList.Next(op)) {
        if (op->opType != OP_QUEUED_FILE_WRITE) continue;
        const IoFileRecord& write = static_cast<CNtFileOp*>(op)->record;
        // Ranges that only touch don't overlap: a write of bytes 0 to 4095 doesn't stop a read
        // that starts at 4096.
        if (write.offset < offset + bytes && offset < write.offset + write.bytes) return true;
    }
    return false;
}

// Walks the list from the head and issues what may go now, working out isHeldUp afresh. The caller
// holds the file's lock.
static void IssueParked(CNtFile* file) {
    bool isBehindFlush = false;
    file->isHeldUp = false;
    for (NtOp* next = file->opList.Head(); next && !file->isHeldUp; next = file->opList.Next(next)) {
        if (next->opType == OP_FILE_FLUSH && !next->isDone) isBehindFlush = true;
        if (!IsTransfer(next)) continue;
        CNtFileOp* op = static_cast<CNtFileOp*>(next);
        const bool isParked = op->opType >= OP_QUEUED_FILE_WRITE;
        if (isParked && isBehindFlush) {
            // Behind an unfinished flush writes stay parked, while a read may pass unless it
            // overlaps a write that is parked before it.
            if (op->m_isWrite || IsUnwritten(file, op, op->record.offset, op->record.bytes)) continue;
        }
        if (isParked) Issue(file, op);
        // This also holds for a split transfer with a piece under way: after 4 of 10 MB the walk
        // ends here, and what follows waits until the last piece is handed over.
        file->isHeldUp = op->issued < op->record.bytes;
    }
}

// Takes the locks in the permitted order, list before file. The timer doesn't repeat by itself;
// Issue sets it again if a piece is still refused.
static i32 RetryTransfers(void*) {
    CAutoLock lock(State().lock);
    for (CNtFile* file = State().openFiles.Head(); file; file = State().openFiles.Next(file)) {
        CAutoLock fileLock(file->lock);
        if (file->isHeldUp) IssueParked(file);
    }
    return EXE_TIMER_NEVER;
}

// ---- Steps of the workers ----

bool NtFileOnTransfer(CNtConn* conn, NtOp* ntOp, u32 bytes) {
    // Answers true when the whole transfer is done and may retire. After false the caller must
    // leave the operation alone, as another worker may already be finishing its next piece.
    CNtFile* file = static_cast<CNtFile*>(conn);
    CNtFileOp* op = static_cast<CNtFileOp*>(ntOp);
    if (bytes != op->m_bytes) {
        const bool isPastEnd = !op->m_isWrite && !op->m_error;
        // Unbuffered reads cover whole sectors, so they may run past the end: 8192 bytes from a
        // file of 5000 leave 3192 to be zeroed. On a buffered file the same shortfall is fatal.
        if (isPastEnd && file->sectorSizeMask) {
            std::memset(static_cast<u8*>(op->m_buffer) + bytes, 0, op->m_bytes - bytes);
        } else {
            const char* reason = op->m_error ? PlatErrorText(op->m_error) : "there is no more";
            LogMsg(LOG_ERROR, "'%s' ended at byte %u of %u: %s", file->path, bytes, op->m_bytes, reason);
            if (op->m_isWrite || isPastEnd) FatalTransfer(op, reason);
            op->record.error = ErrorFromSystem(op->m_error);  // a bad place on the disk costs what stood there
        }
    }
    // Back to a parked type, because IssueParked issues only those.
    if (op->issued < op->record.bytes) {
        CAutoLock lock(file->lock);
        op->opType = op->m_isWrite ? OP_QUEUED_FILE_WRITE : OP_QUEUED_FILE_READ;
        IssueParked(file);
        return false;
    }
    return true;
}

// Runs when the flush is at the head, so every operation listed before it has finished. Later
// writes are still parked, so the cut can't take away their data.
void NtFileOnFlush(CNtConn* conn, NtOp* ntOp) {
    CNtFile* file = static_cast<CNtFile*>(conn);
    CNtFileOp* op = static_cast<CNtFileOp*>(ntOp);
    const u64 truncateSize = op->record.offset;
    const bool isFlushed = PlatAsyncFileFlush(file->fileHandle);
    const bool isCut = truncateSize == IO_FILE_DONT_TRUNCATE || PlatAsyncFileTruncate(file->fileHandle, truncateSize);
    if (!isFlushed || !isCut) op->record.error = ErrorFromSystem();
    CAutoLock lock(file->lock);
    // Marked here already, before NtConnCompleteOp does it, because IssueParked would otherwise
    // still see an open flush and keep the writes parked.
    op->isDone = true;
    --file->queueWrites;
    IssueParked(file);
}

// Called without the file's lock for the operation at the head, so one file's reports come one at
// a time and in order.
void NtFileReport(CNtConn* conn, NtOp* ntOp) {
    CNtFile* file = static_cast<CNtFile*>(conn);
    CNtFileOp* op = static_cast<CNtFileOp*>(ntOp);
    if (op->notify) {
        op->notify = false;  // so that the procedure may close the file
        const EIoFileNotify code = op->opType == OP_FILE_READ     ? NOTIFY_FILE_READ
                                   : op->opType == OP_FILE_WRITE  ? NOTIFY_FILE_WRITE
                                   : op->opType == OP_FILE_NOTIFY ? NOTIFY_FILE_NOTIFY
                                                                  : NOTIFY_FILE_FLUSH;
        // The file outlives a close in here, because the operation counts as a user until it
        // retires. The procedure gets the address of the user value and can change it.
        file->notifyProc(file, code, &op->record, &file->user);
    }
    // Counted down only after the report, so that NtFileShutdown, which waits for zero, also waits
    // for the procedures.
    if (IsTransfer(op))
        IoPerfAdd(ByteCounter(op), -static_cast<i32>(op->record.bytes));
    else
        --State().stepCount;
}

void NtFileDestroy(CNtConn* conn) {
    CNtFile* file = static_cast<CNtFile*>(conn);
    if (file->fileHandle) PlatAsyncFileClose(file->fileHandle);
    delete file;
    IoPerfAdd(IOPERF_FILES, -1);
}

// ---- Operations ----

static PlatAsyncFile* OpenHandle(const char16_t* path, u32 openFlags, u32* error, PlatAsyncFileInfo* info) {
    const u32 flags = openFlags & IO_FILE_OPEN_UNBUFFERED ? PLAT_OPEN_THROUGH : PLAT_OPEN_READ;
    *error = 5;
    if (!(openFlags & IO_FILE_OPEN_READONLY)) {
        // Only IO_FILE_OPEN_WRITE without IO_FILE_OPEN_EXISTING creates the file.
        const bool create = (openFlags & (IO_FILE_OPEN_WRITE | IO_FILE_OPEN_EXISTING)) == IO_FILE_OPEN_WRITE;
        const u32 writeFlags = PLAT_OPEN_WRITE | (create ? PLAT_OPEN_CREATE : PLAT_OPEN_READ);
        PlatAsyncFile* handle = PlatAsyncFileOpen(path, flags | writeFlags, info);
        *error = handle ? 0 : ErrorFromSystem();
        // With neither IO_FILE_OPEN_WRITE nor IO_FILE_OPEN_READONLY, a failed attempt to open for
        // writing falls through to one for reading.
        if (handle || openFlags & IO_FILE_OPEN_WRITE) return handle;
    }
    PlatAsyncFile* handle = PlatAsyncFileOpen(path, flags, info);
    if (!handle) *error = ErrorFromSystem();
    return handle;
}

CNtFile* IoFileOpen(const char16_t* fullPath, IoFileProc notifyProc, u32* error, u32 openFlags, void* user, u64* size,
                    u64* writeTime) {
    ASSERT(fullPath);
    ASSERT(notifyProc);
    ASSERT(error);
    char16_t temp[PATH_CHARS];
    // The path must already be in the form that PathFromString gives it, apart from upper and
    // lower case.
    ASSERT(PathFromString(temp, fullPath, arrsize(temp)));
    ASSERT(!StrCmpI(fullPath, temp));
    constexpr u32 FLAGS = IO_FILE_OPEN_WRITE | IO_FILE_OPEN_READONLY;
    ASSERT((openFlags & FLAGS) != FLAGS);
    IoInitialize();

    PlatAsyncFileInfo info;
    PlatAsyncFile* handle = OpenHandle(fullPath, openFlags, error, &info);
    if (!handle) return nullptr;
    CNtFile* file = new CNtFile(handle, notifyProc, user);
    IoPerfAdd(IOPERF_FILES, 1);
    if (openFlags & IO_FILE_OPEN_UNBUFFERED) file->sectorSizeMask = SECTOR_BYTES - 1;
    StrCopy(file->path, fullPath, arrsize(file->path));
    // The key comes back as a void pointer that the worker casts to CNtConn, so it must be that
    // base's address.
    PlatAsyncFileBind(handle, &IoPort(), static_cast<CNtConn*>(file));
    if (size) *size = info.size;
    if (writeTime) *writeTime = info.writeTime;
    CAutoLock lock(State().lock);
    State().openFiles.Link(file);
    return file;
}

void IoFileClose(CNtFile* file, u64 truncateSize) {
    ASSERT(file);
    bool isUnused;
    {
        CAutoLock lock(State().lock);
        CAutoLock fileLock(file->lock);
        ASSERT(file->openLink.IsLinked());
        // Under the list's lock, so that RetryTransfers can't reach the file once it is being
        // closed. After this call the caller must not use the file, even if operations keep it
        // alive.
        file->openLink.Unlink();
        ASSERT(!file->isHeldUp);
        bool isNeeded = false;
        for (NtOp* op = file->opList.Head(); op; op = file->opList.Next(op)) {
            if (op->notify) ASSERT_FAIL("IoFileClose");
            // An unfinished flush still needs the handle, which NtFileDestroy then closes.
            isNeeded |= !op->isDone && op->opType >= OP_FILE_FLUSH;
        }
        if (truncateSize != IO_FILE_DONT_TRUNCATE && !PlatAsyncFileTruncate(file->fileHandle, truncateSize))
            LogMsg(LOG_ERROR, "'%s' can't be cut to its size", file->path);
        if (!isNeeded) {  // else the last operation closes it
            PlatAsyncFileClose(file->fileHandle);
            file->fileHandle = nullptr;
        }
        isUnused = !--file->users;
    }
    if (isUnused) NtFileDestroy(file);
}

bool IoFileDelete(const char16_t* path) {
    return PathDeleteFile(path);
}

static u32 Transfer(CNtFile* file, bool isWrite, u64 offset, void* buffer, u32 bytes, u32 flags, void* userData) {
    ASSERT(file);
    ASSERT(buffer);
    ASSERT(bytes);
    constexpr u32 FLAGS = IO_FILE_RW_NOTIFY | IO_FILE_RW_SYNC;
    ASSERT((flags & FLAGS) != FLAGS);
    ASSERT(!(offset & file->sectorSizeMask));
    ASSERT(!(bytes & file->sectorSizeMask));
    ASSERT(!(reinterpret_cast<std::uintptr_t>(buffer) & file->sectorSizeMask));

    // Starts out as parked, so nothing more is needed if it can't be issued now; IssueParked finds
    // it by this type.
    CNtFileOp* op = new CNtFileOp(isWrite ? OP_QUEUED_FILE_WRITE : OP_QUEUED_FILE_READ);
    op->m_isWrite = isWrite;
    op->notify = flags & IO_FILE_RW_NOTIFY;
    CPlatEvent event(true);
    const bool isSync = flags & IO_FILE_RW_SYNC;
    if (isSync) op->event = &event;
    IoPerfAdd(ByteCounter(op), static_cast<i32>(bytes));
    u32 ioId;
    {
        CAutoLock lock(file->lock);
        ASSERT(file->fileHandle);
        file->Add(op);
        // Copied under the lock, because a worker may retire and delete the operation as soon as
        // the lock is free.
        ioId = op->ioId;
        op->record = {userData, ioId, 0, offset, buffer, bytes};
        const bool isBehindFlush = file->queueWrites && (isWrite || IsUnwritten(file, op, offset, bytes));
        // A synchronous write may not be queued behind a flush; a synchronous read may, and then
        // waits for the write it overlaps.
        ASSERT(!isBehindFlush || !isSync || !isWrite);
        if (!file->isHeldUp && !isBehindFlush) {
            Issue(file, op);
            file->isHeldUp = op->issued < bytes;
        }
    }
    if (isSync) event.Wait();
    return ioId;
}

u32 IoFileRead(CNtFile* file, u64 offset, void* buffer, u32 bytes, u32 flags, void* userData) {
    return Transfer(file, false, offset, buffer, bytes, flags, userData);
}

u32 IoFileWrite(CNtFile* file, u64 offset, const void* buffer, u32 bytes, u32 flags, void* userData) {
    return Transfer(file, true, offset, const_cast<void*>(buffer), bytes, flags, userData);
}

// Answers false while any write in the list is unfinished, whatever its range. The lock is held
// during the read, so no write can be added meanwhile.
bool IoFileReadAtOnce(CNtFile* file, u64 offset, void* buffer, u32 bytes) {
    CAutoLock lock(file->lock);
    for (NtOp* op = file->opList.Head(); op; op = file->opList.Next(op)) {
        if (op->m_isWrite && !op->isDone) return false;
    }
    return PlatAsyncFileReadAtOnce(file->fileHandle, offset, buffer, bytes);
}

static u32 QueueStep(CNtFile* file, EOpType opType, bool notify, u64 truncateSize, void* userData) {
    ASSERT(file);
    ASSERT((truncateSize == IO_FILE_DONT_TRUNCATE) || !(truncateSize & file->sectorSizeMask));
    CNtFileOp* op = new CNtFileOp(opType);
    op->notify = notify;
    ++State().stepCount;
    CAutoLock lock(file->lock);
    ASSERT(file->fileHandle);
    if (opType == OP_FILE_FLUSH) ++file->queueWrites;
    file->Add(op);
    op->record = {userData, op->ioId, 0, truncateSize, nullptr, 0};
    const u32 ioId = op->ioId;
    // At the head there is no completion ahead that would bring up the step, so it is posted here;
    // otherwise NtConnCompleteOp hands it out in its turn.
    if (file->opList.Head() == op) IoPost(file, op);
    return ioId;
}

u32 IoFileFlush(CNtFile* file, bool notify, u64 truncateSize, void* userData) {
    return QueueStep(file, OP_FILE_FLUSH, notify, truncateSize, userData);
}

u32 IoFileNotify(CNtFile* file, bool notify, void* userData) {
    return QueueStep(file, OP_FILE_NOTIFY, notify, IO_FILE_DONT_TRUNCATE, userData);
}

bool IoFileWait(CNtFile* file, u32 ioId, u32 waitMs) {
    ASSERT(ioId);
    ASSERT(file);
    AssertCanWait();
    IoWaiter* waiter;
    {
        CAutoLock lock(file->lock);
        NtOp* op = file->opList.Head();
        while (op && op->ioId != ioId)
            op = file->opList.Next(op);
        // Gone from the list means retired, and its report has ended by then. A notify procedure
        // must therefore not wait for its own operation, which retires only after the procedure
        // returns.
        if (!op) return true;
        if (!waitMs) return false;
        if (!op->signalComplete) op->signalComplete = new IoWaiter;
        waiter = op->signalComplete;
        // Counted under the lock, so the waiter outlasts Retire, which releases the operation's
        // own share. Several callers may share one waiter.
        ++waiter->m_users;
    }
    const bool isDone = waiter->m_event.Wait(waitMs);
    waiter->Release();
    return isDone;
}

// ---- Start and end ----

void NtFileStartup() {
    ExeTimerCreate(&State().retryTimer, RetryTransfers, EXE_TIMER_NEVER, nullptr, nullptr);
}

void NtFileShutdown() {
    FileState& state = State();
    // Includes operations of files that are already closed. Workers must still be running, or the
    // counts would never fall to zero.
    while (state.stepCount || IoPerfGet(IOPERF_FILE_BYTES_READING) || IoPerfGet(IOPERF_FILE_BYTES_WRITING))
        ExeSleep(10);
    CAutoLock lock(state.lock);
    if (const CNtFile* file = state.openFiles.Head()) ExeFatalMessage("Error: file '%S' still open", file->path);
}

void NtFileShutdownTimer() {
    ExeTimerDelete(State().retryTimer, EXE_TIMER_WAIT);
}
