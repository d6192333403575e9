#pragma once
#include <gtest/gtest.h>

#include <vector>

#include "Base/File.h"

// A file that hasn't been downloaded yet, in a game that can lose files (CInGame::Options).
class CLateFile {
public:
    explicit CLateFile(u32 fileId) : m_fileId(fileId) {
        const HFile file = FileOpenId(fileId, FILE_OPEN_READ);
        const std::span<const u8> data = FileLock(file);
        m_data.assign(data.begin(), data.end());
        FileUnlock(file, data.data());
        HandleClose(file);
        EXPECT_TRUE(FileDeleteId({}, fileId));
    }
    void Come() const {
        const HFile file = FileOpenId(m_fileId, FILE_OPEN_WRITE);
        EXPECT_TRUE(FileWrite(file, m_data));
        HandleClose(file);
    }

private:
    u32 m_fileId;
    std::vector<u8> m_data;
};
