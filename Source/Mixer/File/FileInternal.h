#pragma once
#include <atomic>
#include <memory>
#include <string>

#include "Base/List.h"
#include "Mixer/SmixInternal.h"

// Where a codec's bytes come from: the disk, memory, the caller, the network. All sources share read-ahead by one or
// two blocks, a window that hides what lies around the sound, and descrambling.

namespace Smix {

class Metadata;
class FileThread;

enum EFileFlag : u32 {
    FileSeekable = 0x1,
    FileKeepName = 0x2,
    FileWideName = 0x4,
    FileBigEndian = 0x8,
    FileReading = 0x10,  // by the file thread
    FileBusy = 0x20,     // somebody waits for it
    FileCancel = 0x40,
};

enum ESeekOrigin : i32 { SeekStart, SeekCurrent, SeekEnd };

class File {
public:
    virtual ~File();  // closes it

    i32 open(const void* name, u32 length, bool isWide, const char* key);  // 0: as long as the source says
    i32 close();
    i32 read(void* buffer, u32 elementSize, u32 count, u32* done);
    i32 seek(i32 offset, i32 origin);
    i32 tell(u32* position) const;
    i32 setStartOffset(u32 offset);
    u32 getStartOffset() const;
    u32 getSize() const;                     // of the window; LENGTH_UNKNOWN until the end is met
    i32 enableDoubleBuffer(u32 blockBytes);  // a thread reads ahead from now on
    void cancel();
    void setFlag(u32 flag, bool isOn);
    bool has(u32 flag) const;
    i32 getPercentBuffered() const;
    const char* getName() const;
    virtual Metadata* getMetadata() { return nullptr; }  // that came with the data

protected:
    File();  // with blocks of 2,048 bytes
    virtual i32 openRaw(const void* name, u32* size) = 0;
    virtual i32 closeRaw() = 0;
    virtual i32 readRaw(void* buffer, u32 bytes, u32* done) = 0;
    virtual i32 seekRaw(u32 position) = 0;
    virtual void cancelRaw() {}
    void setBlockBytes(u32 bytes);  // before it is opened; 0: no read-ahead

private:
    friend class FileThread;
    struct State;
    std::unique_ptr<State> m_state;
};

std::unique_ptr<File> createDiskFile();
std::unique_ptr<File> createMemoryFile();  // the name is the block's address
std::unique_ptr<File> createNullFile();    // positions without data
std::unique_ptr<File> createUserFile(const CreateSoundExInfo& info);
std::unique_ptr<File> createNetFile();
bool isNetName(const void* name, bool isWide);

void shutdownFileThreads();  // when the last system closes

}  // namespace Smix
