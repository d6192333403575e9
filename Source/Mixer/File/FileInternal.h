#pragma once
#include <atomic>
#include <memory>
#include <span>
#include <string>

#include "Mixer/SmixInternal.h"

// Where a codec's bytes come from: the disk, memory, the caller, the network. All sources share read-ahead by one or
// two blocks, a window that hides what lies around the sound, and descrambling.

namespace Smix {

class Metadata;
class FileThread;

enum EFileFlag : u32 {
    FileSeekable = 0x1,
    FileWideName = 0x2,  // char16_t
    FileBigEndian = 0x4,
    FileCancel = 0x8,
};

enum ESeekOrigin : i32 { SeekStart, SeekCurrent, SeekEnd };

class File {
public:
    virtual ~File();  // a source closes itself in its own destructor

    // The length is that of the source from its beginning; 0: as long as the source says. The data is descrambled with
    // the first 32 characters of the key.
    i32 open(const void* name, u32 length, bool isWide, const char* key);
    void close();
    i32 read(void* buffer, u32 elementSize, u32 count, u32* done);  // *done: elements. EOF when it was cut short
    i32 seek(i32 offset, i32 origin);
    u32 tell() const { return m_current - m_start; }
    void setStartOffset(u32 offset);  // what lies before it is hidden
    u32 getStartOffset() const { return m_start; }
    u32 getSize() const { return m_length; }  // from the start offset; LENGTH_UNKNOWN until the end is met
    i32 enableDoubleBuffer(u32 blockBytes);   // a thread reads one block ahead from now on
    void cancel();                            // reading gives up soon
    void setFlag(u32 flag, bool isOn) { isOn ? m_flags |= flag : m_flags &= ~flag; }
    bool has(u32 flag) const { return m_flags & flag; }
    i32 getPercentBuffered() const { return m_percentBuffered; }
    virtual bool takeMetadata(Metadata*) { return false; }  // what has come with the data since the last time

protected:
    explicit File(u32 blockBytes = 2048);  // 0: nothing is read ahead
    virtual i32 openRaw(const void* name, u32* size) = 0;
    virtual void closeRaw() {}
    virtual i32 readRaw(void* buffer, u32 bytes, u32* done) = 0;
    virtual i32 seekRaw(u32 position) = 0;
    virtual void cancelRaw() {}

private:
    friend class FileThread;
    static constexpr u32 NOWHERE = 0xFFFFFFFF, MAX_KEY = 32;
    struct Block {
        u32 position = NOWHERE;
        u32 bytes = 0;
        i32 result = ResultOk;
    };
    i32 readSource(u32 position, void* buffer, u32 bytes, u32* done);
    i32 getBlock(u32 position, const Block** block);
    void readBlock(Block* block);
    void readAhead(u32 position);
    void waitForThread() const { m_isReadingAhead.wait(true); }
    u8* dataOf(const Block* block) const { return m_buffer.data() + (block - m_blocks) * m_blockBytes; }
    void descramble(std::span<u8> data, u32 position) const;

    std::atomic<u32> m_flags{FileSeekable};
    u32 m_fileSize = 0, m_openingLength = 0;
    u32 m_length = 0, m_start = 0, m_current = 0;  // m_current counts from the source's beginning
    u32 m_sourcePosition = 0;
    u32 m_blockBytes;
    TBuffer<u8> m_buffer;
    Block m_blocks[2];
    u32 m_blockCount = 1;
    u32 m_newest = 0;
    std::atomic<bool> m_isReadingAhead{false};  // the other block belongs to the file thread, and the source, too
    FileThread* m_thread = nullptr;
    std::unique_ptr<FileThread> m_ownThread;
    std::atomic<i32> m_percentBuffered{0};
    u8 m_key[MAX_KEY] = {};
    u32 m_keyLength = 0;
};

std::unique_ptr<File> createDiskFile();
std::unique_ptr<File> createMemoryFile();  // the name is the block's address
std::unique_ptr<File> createNullFile();    // positions without data
std::unique_ptr<File> createUserFile(const CreateSoundExInfo& info);
std::unique_ptr<File> createNetFile();
bool isNetName(const void* name, bool isWide);

void shutdownFileThreads();  // when the last system closes; no file is open

// For all network streams.
struct NetSettings {
    std::string proxyHost;  // empty: none
    u16 proxyPort = 0;
    std::string proxyCredentials;  // as they are sent
    u32 timeoutMs = 5000;
};
extern NetSettings g_netSettings;

}  // namespace Smix
