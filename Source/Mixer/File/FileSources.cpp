/*
 * Supplies bytes to File from the disk, from a block of memory, from nowhere or from the caller's
 * own functions. Each source implements the same raw steps: open, then seek and read in any order,
 * then close. For disk and memory a seek merely stores a position, which the next read uses and
 * moves on, while the caller's functions keep their own. The disk and user sources hold something
 * that must be given back, so they close themselves in their destructors; the others own nothing.
 */
#include <algorithm>
#include <cstring>

#include "Base/Str.h"
#include "Mixer/File/FileInternal.h"
#include "Platform/PlatAsyncFile.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatPort.h"

// The sources of a file's bytes but the network.

namespace Smix {

namespace {

class DiskFile : public File {
public:
    ~DiskFile() override { close(); }

private:
    i32 openRaw(const void* name, u32* size) override {
        constexpr u32 MAX_NAME = 2048;
        char16_t path[MAX_NAME];
        if (has(FileWideName))
            StrCopy(path, static_cast<const char16_t*>(name), MAX_NAME);
        else
            OsStrToWide(path, static_cast<const char*>(name), MAX_NAME);
        if (!*path) return ResultFileNotFound;
        PlatAsyncFileInfo info{};
        m_file = PlatAsyncFileOpen(path, PLAT_OPEN_READ, &info);
        if (!m_file) {
            const u32 error = PlatLastError();
            return error == PLAT_ERROR_FILE_NOT_FOUND || error == PLAT_ERROR_PATH_NOT_FOUND ? ResultFileNotFound
                                                                                            : ResultFileBad;
        }
        // The size has to fit into a u32 below the value that means an unknown length. The file is
        // already open here, so it is closed before giving up.
        if (info.size >= LENGTH_UNKNOWN) {
            closeRaw();
            return ResultFileBad;
        }
        // Reads that don't finish at once report to this port, so it must be bound before the
        // first read.
        PlatAsyncFileBind(m_file, &m_port, nullptr);
        *size = static_cast<u32>(info.size);
        m_position = 0;
        return ResultOk;
    }
    void closeRaw() override {
        if (m_file) PlatAsyncFileClose(std::exchange(m_file, nullptr));
    }
    i32 readRaw(void* buffer, u32 bytes, u32* done) override {
        PlatTransfer transfer;
        transfer.m_offset = m_position;
        transfer.m_buffer = buffer;
        transfer.m_bytes = bytes;
        // Tries to get the data without waiting; otherwise a transfer is started and its packet
        // awaited. The transfer lies on the stack, so the function can't return before the packet
        // has come, hence the wait without a limit.
        if (!PlatAsyncFileReadAtOnce(m_file, m_position, buffer, bytes)) {
            if (PlatAsyncFileStart(m_file, &transfer)) return ResultFileBad;
            PlatPacket packet;
            m_port.Take(PLAT_FOREVER, &packet);
            *done = packet.bytes;
        } else {
            *done = bytes;
        }
        m_position += *done;
        // A short count means the end was met: reading 2048 bytes at 4096 of a 5000-byte file
        // gives 904 and ResultFileEof.
        return *done < bytes ? ResultFileEof : ResultOk;
    }
    i32 seekRaw(u32 position) override {
        m_position = position;
        return ResultOk;
    }

    PlatAsyncFile* m_file = nullptr;
    CPlatPort m_port;
    u32 m_position = 0;
};

class MemoryFile : public File {
public:
    // Reading ahead would only copy memory that is already at hand.
    MemoryFile() : File(0) {}

protected:
    i32 openRaw(const void* name, u32*) override {  // it is as long as the caller says
        // The block isn't copied, so it must stay valid as long as the file is read.
        m_data = static_cast<const u8*>(name);
        m_position = 0;
        return ResultOk;
    }
    i32 readRaw(void* buffer, u32 bytes, u32* done) override {  // never past the end: read() has cut the request
        // Without a block the read still succeeds and moves on, but the buffer keeps what it held.
        if (m_data) std::memcpy(buffer, m_data + m_position, bytes);
        m_position += * done = bytes;
        return ResultOk;
    }
    i32 seekRaw(u32 position) override {
        m_position = position;
        return ResultOk;
    }

private:
    const u8* m_data = nullptr;
    u32 m_position = 0;
};

// Reports every read as complete and leaves the buffer untouched, so its contents mustn't be
// relied on.
class NullFile : public MemoryFile {
    i32 openRaw(const void*, u32* size) override {
        *size = 0;
        return ResultOk;
    }
    i32 readRaw(void*, u32 bytes, u32* done) override {
        *done = bytes;
        return ResultOk;
    }
};

class UserFile : public File {
public:
    explicit UserFile(const CreateSoundExInfo& info) : m_info(info) {}
    ~UserFile() override { close(); }

private:
    i32 openRaw(const void* name, u32* size) override {
        SMIX_TRY(m_info.userOpen(static_cast<const char*>(name), has(FileWideName), size, &m_handle, &m_userData));
        // Set only after success, so userClose isn't called for a handle that was never opened,
        // nor twice for the same one.
        m_isOpen = true;
        return ResultOk;
    }
    void closeRaw() override {
        if (std::exchange(m_isOpen, false)) m_info.userClose(m_handle, m_userData);
    }
    i32 readRaw(void* buffer, u32 bytes, u32* done) override {
        // The count comes from the caller's function and is cut to the request, as a larger one
        // would make File count bytes that the buffer can't hold. The result is passed on
        // unchanged.
        const i32 result = m_info.userRead(m_handle, buffer, bytes, done, m_userData);
        *done = std::min(*done, bytes);
        return result;
    }
    i32 seekRaw(u32 position) override { return m_info.userSeek(m_handle, position, m_userData); }

    // A copy, so the functions remain known after the caller's structure is gone.
    const CreateSoundExInfo m_info;
    void* m_handle = nullptr;
    void* m_userData = nullptr;
    bool m_isOpen = false;
};

}  // namespace

std::unique_ptr<File> createDiskFile() {
    return std::make_unique<DiskFile>();
}
std::unique_ptr<File> createMemoryFile() {
    return std::make_unique<MemoryFile>();
}
std::unique_ptr<File> createNullFile() {
    return std::make_unique<NullFile>();
}
std::unique_ptr<File> createUserFile(const CreateSoundExInfo& info) {
    return std::make_unique<UserFile>(info);
}

}  // namespace Smix
