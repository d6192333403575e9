#include "Base/ExeFile.h"

#include "Base/Crc.h"
#include "Base/ExeFileInternal.h"
#include "Base/Io.h"
#include "Platform/PlatBase.h"

// Small pieces that the system holds in memory are read at once: that takes less time than asking a thread.
constexpr u32 MAX_READ_AT_ONCE = 64 * 1024;

ExeFileState& ExeState() {
    static ExeFileState& state = *new ExeFileState;  // never destroyed: files still close at exit
    return state;
}

CExeFile* ExeFileState::FindOpen(const char16_t* fullPath, bool isArchive, u32 flags, u32* error) {
    ASSERT(fullPath);
    ASSERT(*fullPath);
    *error = FILE_SUCCESS;
    ExePathKey key;
    StrCopy(key.m_path, fullPath, arrsize(key.m_path));
    CExeFile* file = files.Find(key);
    if (!file) return nullptr;
    if (file->m_isArchive != isArchive)
        *error = FILE_ERROR_SHARING;
    else if (flags & FILE_OPEN_WRITE)
        *error = file->m_openStatus;
    if (*error) return nullptr;
    file->AddRef();
    return file;
}

void ExeFileState::WaitForThrottle() {
    for (u32 ms = 0; throttle && bytesInFlight >= throttle; ms = 1) {
        lock.Leave();
        ExeSleep(ms);
        lock.Enter();
    }
}

void ExeSetThrottle(u64 bytes) {
    CAutoLock lock(ExeState().lock);
    ExeState().throttle = bytes;
}

// ---- Buffers ----

CExeBuffer* CExeBuffer::Create(std::size_t bytes) {
    CExeBuffer* buffer = static_cast<CExeBuffer*>(MemAlloc(sizeof(CExeBuffer) + bytes + 2));
    std::memset(static_cast<void*>(buffer), 0, sizeof(CExeBuffer));
    buffer->m_refs = 1;
    buffer->m_totalBytes = static_cast<u32>(bytes);
    buffer->Data()[bytes] = buffer->Data()[bytes + 1] = 0;
    return buffer;
}

void CExeBuffer::Release() {
    const u32 prevCount = m_refs--;
    ASSERT(prevCount);
    if (prevCount == 1) MemFree(this);
}

std::span<const u8> CExeBuffer::Lock() {
    ++m_refs;
    ++m_lockCount;
    return Bytes();
}

void CExeBuffer::Unlock() {
    ASSERT(m_lockCount);
    --m_lockCount;
    Release();
}

void CExeBuffer::WaitUntilReady() {
    ++m_refs;
    while (m_op == OP_READING) {
        CExeFile* owner = m_owner;
        const u32 ioId = m_ioId;
        owner->AddRef();
        ++owner->m_waiters;
        ExeState().lock.Leave();
        IoFileWait(owner->m_io, ioId);
        ExeState().lock.Enter();
        --owner->m_waiters;
        owner->Release();
    }
    Release();
}

void CExeBuffer::SetDamaged() {
    m_isDamaged = true;
    m_totalBytes = m_extraBytes = 0;
    Data()[0] = Data()[1] = 0;
}

// ---- Files and their operations ----

CExeFile::CExeFile(const char16_t* fullPath, bool isArchive) : m_isArchive(isArchive) {
    StrCopy(m_path, fullPath, arrsize(m_path));
}

CExeFile::~CExeFile() {
    Close();
}

bool CExeFile::Open(u32 flags, u32* error) {
    u32 ioFlags = 0;
    if (flags & FILE_OPEN_WRITE)
        ioFlags = IO_FILE_OPEN_WRITE;
    else if (flags & FILE_OPEN_SHARED_READ)
        ioFlags = IO_FILE_OPEN_READONLY;
    m_io = IoFileOpen(m_path, OnNotify, error, ioFlags, this, &m_size, &m_writeTime);
    m_openStatus = *error;
    if (m_io) *error = FILE_SUCCESS;
    return m_io;
}

void CExeFile::Close() {
    if (m_io) IoFileClose(m_io, m_cutAt);
    m_io = nullptr;
}

void CExeFile::Release() {
    if (m_refs == 1) OnLastRef();
    if (!--m_refs) delete this;
}

static void Begin(CExeFile* file, CExeBuffer* buffer, EExeBufferOp op) {
    ASSERT(buffer->m_op == OP_READY);
    buffer->m_op = op;
    buffer->m_owner = file;
    ++buffer->m_refs;
    file->AddRef();
}

static bool IsDamaged(CExeBuffer* buffer) {
    return buffer->m_crc && CrcCompute(0, buffer->Bytes()) != buffer->m_crc;
}

void CExeFile::Read(u64 offset, CExeBuffer* buffer) {
    const u32 bytes = buffer->m_totalBytes;
    if (bytes <= MAX_READ_AT_ONCE && IoFileReadAtOnce(m_io, offset, buffer->Data(), bytes)) {
        if (IsDamaged(buffer)) buffer->SetDamaged();
        return;
    }
    Begin(this, buffer, OP_READING);
    ExeState().bytesInFlight += bytes;
    buffer->m_ioId = IoFileRead(m_io, offset, buffer->Data(), bytes, IO_FILE_RW_NOTIFY, buffer);
}

void CExeFile::Write(u64 offset, CExeBuffer* buffer, u32 bytes) {
    ASSERT(bytes <= buffer->m_totalBytes);
    Begin(this, buffer, OP_WRITING);
    ExeState().bytesInFlight += bytes;
    buffer->m_ioId = IoFileWrite(m_io, offset, buffer->Data(), bytes, IO_FILE_RW_NOTIFY, buffer);
}

void CExeFile::Flush(u64 truncateSize) {
    AddRef();
    IoFileFlush(m_io, true, truncateSize, nullptr);
}

void CExeFile::Marker() {
    AddRef();
    IoFileNotify(m_io, true, nullptr);
}

u32 CExeFile::OnNotify(CNtFile*, u32 code, const IoFileRecord* record, void** user) {
    CExeFile* file = static_cast<CExeFile*>(*user);
    CExeBuffer* buffer = static_cast<CExeBuffer*>(record->userData);
    const bool isDamaged = code == NOTIFY_FILE_READ && (record->error || IsDamaged(buffer));
    CAutoLock lock(ExeState().lock);
    if (buffer) {
        ExeState().bytesInFlight -= record->bytes;
        buffer->m_op = OP_READY;
        if (isDamaged) buffer->SetDamaged();
        buffer->Release();
    } else {
        file->OnStep(code, record->error);
    }
    file->Release();
    return 0;
}

// ---- Files on disk ----

class CExeDiskFile final : public CExeFile {
public:
    explicit CExeDiskFile(const char16_t* fullPath) : CExeFile(fullPath, false) {}
    ~CExeDiskFile() override { SetBuffer(nullptr); }

    // What is only read here is lent to the readers of other programs, until somebody here writes it, too.
    bool Open(u32 flags, u32* error) {
        m_isLent = !(flags & (FILE_OPEN_WRITE | FILE_OPEN_SHARED_READ));
        return CExeFile::Open(m_isLent ? FILE_OPEN_SHARED_READ : flags, error);
    }
    bool AllowWriting(u32* error) {
        if (m_isLent && m_buffer) m_buffer->WaitUntilReady();
        while (m_isLent && m_waiters) {  // others still look at the file that closes here
            ExeState().lock.Leave();
            ExeSleep(0);
            ExeState().lock.Enter();
        }
        if (!m_isLent) {  // any more
            *error = m_openStatus;
            return !*error;
        }
        Close();
        if (Open(FILE_OPEN_WRITE, error)) return true;
        u32 readError;
        if (!Open(FILE_OPEN_READ, &readError)) ExeState().files.Remove(this);  // who has it open has read all of it
        return false;
    }

    void SetBuffer(CExeBuffer* buffer) {
        if (m_buffer) m_buffer->Release();
        m_buffer = buffer;
    }

    CExeBuffer* m_buffer = nullptr;  // the whole content
    u32 m_users = 0;                 // that have it open; writes may go on without them

private:
    bool m_isLent = false;
    void OnStep(u32, u32) override {}
    void OnLastRef() override {}
};

CExeDiskFile* ExeFileOpen(const char16_t* fullPath, u32 flags, u32* error) {
    ExeFileState& state = ExeState();
    CAutoLock lock(state.lock);
    state.WaitForThrottle();
    CExeDiskFile* file = static_cast<CExeDiskFile*>(state.FindOpen(fullPath, false, FILE_OPEN_READ, error));
    if (*error) return nullptr;
    if (!file) {
        file = new CExeDiskFile(fullPath);
        const bool isOpen = file->Open(flags, error);
        if (isOpen && file->m_size >= MAX_ALLOC / 2) *error = FILE_ERROR_ARGUMENT;
        if (*error) {
            file->Release();
            return nullptr;
        }
        state.files.Add(file);
    }
    ++file->m_users;
    if (flags & FILE_OPEN_WRITE && !file->AllowWriting(error)) {
        ExeFileClose(file);
        return nullptr;
    }
    if (flags & FILE_OPEN_READ && !file->m_buffer) {
        file->SetBuffer(CExeBuffer::Create(file->m_size));
        if (file->m_size) file->Read(0, file->m_buffer);
    }
    return file;
}

void ExeFileClose(CExeDiskFile* file) {
    CAutoLock lock(ExeState().lock);
    --file->m_users;
    file->Release();
}

bool ExeFileDelete(const char16_t* fullPath, u32* error) {
    CAutoLock lock(ExeState().lock);
    ExePathKey key;
    StrCopy(key.m_path, fullPath, arrsize(key.m_path));
    CExeFile* const known = ExeState().files.Find(key);
    const bool isUsed = known && (known->m_isArchive || static_cast<CExeDiskFile*>(known)->m_users);
    *error = isUsed ? FILE_ERROR_SHARING : IoFileDelete(fullPath) ? FILE_SUCCESS : FILE_ERROR_ACCESS;
    // What is still being written goes with it, and the next file of that name is another one.
    if (known && !*error) ExeState().files.Remove(known);
    return !*error;
}

u64 ExeFileGetTime(const CExeDiskFile* file) {
    return file->m_writeTime;
}

bool ExeFileIsReady(const CExeDiskFile* file) {
    CAutoLock lock(ExeState().lock);
    return file->m_buffer->m_op != OP_READING;
}

std::span<const u8> ExeFileLock(CExeDiskFile* file) {
    CAutoLock lock(ExeState().lock);
    CExeBuffer* buffer = file->m_buffer;
    buffer->Lock();
    buffer->WaitUntilReady();
    return buffer->Bytes();
}

void ExeFileWrite(CExeDiskFile* file, std::span<const u8> data, bool safe) {
    CExeBuffer* buffer = CExeBuffer::Create(data.size());
    std::copy(data.begin(), data.end(), buffer->Data());
    CAutoLock lock(ExeState().lock);
    ExeState().WaitForThrottle();
    file->SetBuffer(buffer);
    const u32 bytes = static_cast<u32>(data.size());
    u32 first = bytes;
    if (safe && file->m_size && bytes > file->m_size) {
        first = static_cast<u32>(file->m_size);
        CExeBuffer* rest = CExeBuffer::Create(bytes - first);
        std::copy(data.begin() + first, data.end(), rest->Data());
        file->Write(first, rest, bytes - first);
        rest->Release();
        IoFileFlush(file->m_io, false, IO_FILE_DONT_TRUNCATE, nullptr);
    }
    if (first) file->Write(0, buffer, first);
    if (bytes < file->m_size) file->Flush(bytes);  // known as open until it is cut, so that nobody opens it anew before
    file->m_size = bytes;
}

// ---- Locked data ----

void ExeFileUnlock(const void* data) {
    CAutoLock lock(ExeState().lock);
    CExeBuffer::From(data)->Unlock();
}

// Up to the terminator. What the player writes himself is UTF-8, as everything on his system.
static u32 Widen(const char* text, u32 chars, char16_t* out) {
    constexpr char16_t BROKEN = 0xFFFD, MARK = 0xFEFF;
    const std::u16string wide = PlatFromUtf8(text);
    if (wide.find(BROKEN) != wide.npos) return OsStrToWide(out, text, chars);
    return StrCopyCount(out, wide.c_str() + wide.starts_with(MARK), chars);
}

std::span<const char16_t> ExeFileToText(std::span<const u8> data) {
    constexpr char16_t MARK = 0xFEFF, SWAPPED_MARK = 0xFFFE;
    const char16_t* units = reinterpret_cast<const char16_t*>(data.data());
    const std::size_t count = data.size() / 2;
    if (count && *units == MARK) return {units, count};

    const bool isSwapped = count && *units == SWAPPED_MARK;
    CExeBuffer* buffer = CExeBuffer::Create(isSwapped ? data.size() : 2 + 2 * data.size());
    char16_t* text = reinterpret_cast<char16_t*>(buffer->Data());
    std::size_t textCount = count;
    if (isSwapped) {
        std::transform(units, units + count, text, [](char16_t unit) { return __builtin_bswap16(unit); });
    } else {
        text[0] = MARK;
        const u32 chars = static_cast<u32>(data.size()) + 1;
        textCount = 1 + Widen(reinterpret_cast<const char*>(data.data()), chars, text + 1);
    }
    CAutoLock lock(ExeState().lock);
    buffer->Lock();
    buffer->Release();
    CExeBuffer::From(data.data())->Unlock();
    return {text, textCount};
}
