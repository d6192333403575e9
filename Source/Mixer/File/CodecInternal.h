#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Mixer/File/FileInternal.h"

// A codec turns a file's bytes into PCM. Opening a sound tries the codecs one after the other until one accepts the
// file.

namespace Smix {

enum ECodecType : i32 { CodecTypeRaw = 16, CodecTypeUser = 19, CodecTypeWav = 20, CodecTypeTags = 1000 };

enum ETagType : i32 { TagId3v1 = 1, TagId3v2 = 2, TagIcy = 4, TagIcecast = 5 };
enum ETagData : i32 { TagBinary = 0, TagText = 3, TagUtf16 = 4, TagUtf16BigEndian = 5, TagUtf8 = 6 };

struct Tag {
    i32 type = 0;
    i32 dataType = TagBinary;
    std::string name;
    std::vector<u8> data;  // text without an end mark
    bool isUpdated = true;
    bool isUnique = false;
};

class Metadata {
public:
    // A unique tag takes the place of the one of its type and name.
    void addTag(i32 type, const char* name, std::span<const u8> data, i32 dataType, bool isUnique);
    void merge(Metadata& other);  // which is empty afterwards
    bool isEmpty() const { return m_tags.empty(); }
    void count(i32* tags, i32* updated) const;
    // Without a name: of all tags. A negative index: the first that has changed since it was last read.
    i32 getTag(const char* name, i32 index, const Tag** tag);

private:
    std::vector<Tag> m_tags;
};

struct CodecCue {
    u32 id = 0;
    u32 offset = 0;  // frames
    std::string name;
};

class Codec {
public:
    virtual ~Codec() = default;

    // ---- What a kind of codec does ----
    virtual i32 getType() const = 0;
    virtual u32 getUnits() const = 0;  // ETimeUnit bits that onSetPosition understands
    virtual i32 onOpen(u32 mode, const CreateSoundExInfo* info) = 0;
    virtual i32 onRead(void* data, u32 bytes, u32* done) = 0;
    virtual i32 onSetPosition(i32 /*subSound*/, u32 /*position*/, u32 /*unit*/) { return ResultUnimplemented; }
    virtual i32 onGetPosition(u32*, u32 /*unit*/) { return ResultUnimplemented; }
    virtual i32 onGetLength(u32*, u32 /*unit*/) { return ResultUnimplemented; }
    virtual i32 canPoint() const { return ResultMemoryCantPoint; }  // whether the data may be used where it lies

    // ---- Of all codecs ----
    i32 open(File* file, u32 mode, const CreateSoundExInfo* info);  // takes the file over when it accepts it
    i32 read(void* data, u32 bytes, u32* done);
    i32 setPosition(i32 subSound, u32 position, u32 unit);
    i32 getPosition(u32* position, u32 unit);
    i32 getLength(u32* length, u32 unit);
    i32 getWaveFormat(i32 subSound, WaveFormat* format) const;
    void addTag(i32 type, const char* name, std::span<const u8> data, i32 dataType, bool isUnique);

    File* getFile() const { return m_file; }
    std::unique_ptr<File> m_ownedFile;  // from the moment that a sound keeps the codec
    std::vector<WaveFormat> m_waveFormats;
    std::vector<CodecCue> m_cues;  // the sound that is made takes them over as sync points
    i32 m_subSoundCount = 0;       // 0: the file is one sound
    i32 m_currentSubSound = 0;
    u32 m_dataOffset = 0;  // bytes, where the audio begins
    u32 m_mode = 0;
    bool m_stopsAtLength = true;  // a stream ends where its length says, not where the data does
    u32 m_streamReadBytes = 0;
    std::unique_ptr<Metadata> m_metadata;  // with its first tag

protected:
    File* m_file = nullptr;

private:
    void harvestTags();
};

// In the order in which they are tried.
std::span<std::unique_ptr<Codec> (*const)()> getCodecs();

}  // namespace Smix
