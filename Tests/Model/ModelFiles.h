#pragma once
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <string>

#include "Base/Io.h"
#include "Model/MdlInst.h"
#include "Pack/StoredModel.h"
#include "Platform/PlatBase.h"

// An archive of one's own for model files, which are expanded when they are first loaded.
class CModelFiles {
public:
    CModelFiles() {
        std::string name = testing::TempDir() + "ModelsXXXXXX";
        m_folder = mkdtemp(name.data());
        m_archive = FileOpenArchive(In("Test.dat").c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
        FileSetDefaultArchive(m_archive);
    }
    ~CModelFiles() {
        ModelShutdown();
        HandleClose(m_archive);
        IoShutdown();
        std::filesystem::remove_all(m_folder);
    }
    CModelFiles(const CModelFiles&) = delete;
    CModelFiles& operator=(const CModelFiles&) = delete;

    std::u16string In(const char* name) const { return PlatPathFromNative((m_folder / name).string()); }
    static std::u16string Name(u32 fileId) {
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPath(fileId, name);
        return name;
    }
    static std::u16string Write(u32 fileId, std::span<const u8> data, u8 stream = MODEL_STREAM_STORED) {
        const HFile file = FileOpenArchiveId({}, fileId, stream, FILE_OPEN_WRITE);
        FileWrite(file, data);
        HandleClose(file);
        return Name(fileId);
    }
    static std::u16string Write(u32 fileId, const StoredModel& model) { return Write(fileId, model.Write()); }
    static std::vector<u8> Read(u32 fileId, u8 stream) {
        const HFile file = FileOpenArchiveId({}, fileId, stream, FILE_OPEN_READ);
        if (!file) return {};
        const std::span<const u8> data = FileLock(file);
        const std::vector<u8> copy(data.begin(), data.end());
        FileUnlock(file, data.data());
        HandleClose(file);
        return copy;
    }

private:
    std::filesystem::path m_folder;
    HArchive m_archive;
};

std::vector<u8> ExpandModel(const StoredModel& model);  // for a file outside of archives

// A box from `minimum` to `maximum` that follows one transform.
StoredMesh MakeBox(const Coord3f& minimum, const Coord3f& maximum, u8 transform = 0);
// A post of 20 x 20 x 100 with a joint in its middle: the upper half is a bone of its own. The sequences: 1 stands
// still, 2 (ids 2 and 5) bends the joint by a right angle within a second, 3 raises the post by 30 within a second.
StoredModel MakePost();
enum EPostSequence : u32 {
    POST_STILL = 1,
    POST_BEND = 2,
    POST_RISE = 3,
};
constexpr u32 POST_TIP = 0x1234;  // action point on top of the upper half

struct ModelHolder {  // closes its handle
    explicit ModelHolder(HModel model) : handle(model), ptr(ModelFromHandle(model)) {}
    ~ModelHolder() { HandleCloseSafe(handle); }
    ModelHolder(const ModelHolder&) = delete;
    ModelHolder& operator=(const ModelHolder&) = delete;
    operator HModel() const { return handle; }
    CModel* operator->() const { return ptr; }
    void Close() {
        HandleClose(handle);
        handle = {};
    }
    HModel handle;
    CModel* ptr;
};
