#pragma once
#include <string>

#include "Base/File.h"
#include "Base/Str.h"
#include "Base/Time.h"

// Textures and materials are there before their files are: the file is asked for at once and looked at after
// every frame, and one that is missing may still be downloaded.

struct GrFileName {  // key of the tables by which files are shared
    std::u16string m_name;
    u32 GetHash() const { return StrHash(m_name.c_str()); }
    bool operator==(const GrFileName&) const = default;
};

class CGrFileWait {
public:
    CGrFileWait() = default;
    ~CGrFileWait() { HandleCloseSafe(m_file); }
    CGrFileWait(const CGrFileWait&) = delete;
    CGrFileWait& operator=(const CGrFileWait&) = delete;

    void Open(const char16_t* name) {
        m_file = FileOpen(name, FILE_OPEN_READ);
        m_triedAt = TimeGetSystemMs();
    }
    bool IsOpen() const { return static_cast<bool>(m_file); }
    // Once a frame: whether the file can be read without waiting.
    bool IsReady(const char16_t* name) {
        constexpr u32 MS_BETWEEN_TRIES = 250;
        if (!m_file && TimeGetSystemMs() - m_triedAt >= MS_BETWEEN_TRIES) Open(name);
        return m_file && FileIsReady(m_file);
    }
    // Calls read(bytes) and closes the file. Waits for it. False when it is missing or damaged.
    template <class Read>
    bool Take(Read read) {
        if (!m_file) return false;
        const std::span<const u8> bytes = FileLock(m_file);
        const bool result = !bytes.empty() && read(bytes);
        FileUnlock(m_file, bytes.data());
        HandleClose(m_file);
        m_file = {};
        return result;
    }

private:
    HFile m_file;
    u32 m_triedAt = 0;
};
