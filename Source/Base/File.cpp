/*
 * Turns paths, ids and encoded names into handles, and passes operations on to one of two lower
 * layers: files on disk or streams in archives. Opening builds a CFile that owns the lower layer's
 * objects and hangs it on a handle; the content functions fetch it from there and branch on
 * m_standalone. Calls without an archive go to s_defaultArchive, and some of them on to
 * s_addedArchives. Both hold bare pointers that count no reference, so an archive's handle must
 * stay open for as long as searches are to find it.
 */
#include "Base/File.h"

#include <vector>

#include "Base/ExeFile.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Str.h"

// Shared by HFile and HArchive, so that Get serves both.
constexpr u32 FILE_KEY = HANDLE_KEY("file");
constexpr u32 NAME_FIRST = 0x100;  // of the characters in encoded names
// 65280 values for a character, which makes an encoded id a number of two digits in base 65280,
// the low digit first.
constexpr u32 NAME_RANGE = 0x10000 - NAME_FIRST;

namespace {

// What stands behind both kinds of handles: an archive, a stream of one, or a file on disk.
class CFile final : public CRefObject {
public:
    ~CFile() override;

    CExeArchiveFile* m_archive = nullptr;
    CExeDiskFile* m_standalone = nullptr;  // exactly one of the two is set
    u32 m_fileId = 0;                      // of a file in an archive
    u8 m_variant = 0;
    // As given at opening, with FILE_OPEN_READ added for an archive. Later calls are checked
    // against them.
    u32 m_flags = 0;
    CExeStream* m_stream = nullptr;  // what the archive layer has open for it
    // Raised by FileLock and lowered by FileUnlock; it must be back at 0 when the object dies.
    u32 m_lockCount = 0;
};

}  // namespace

// Changed only while no other thread looks.
static CFile* s_defaultArchive = nullptr;
// In the order of adding. Opening searches from the back, so a later archive hides the same id in
// an earlier one.
static std::vector<CFile*> s_addedArchives;

CFile::~CFile() {
    ASSERT(!m_lockCount);
    if (this == s_defaultArchive || std::erase(s_addedArchives, this)) {
        // Reached only by an archive that is registered for searches. Closing one demands the
        // default property context, just as registering it does.
        ASSERT(PropIsDefault());
        if (this == s_defaultArchive) s_defaultArchive = nullptr;
    }
    // The stream goes before the archive that it was opened from. For a file on disk m_stream is
    // still null here.
    ExeArchiveStreamClose(&m_stream);
    if (m_archive) ExeArchiveClose(m_archive);
    if (m_standalone) ExeFileClose(m_standalone);
}

template <class H>
static CFile* Get(H handle) {
    return HandleGet<CFile>(handle, FILE_KEY);
}

// An open file in an archive has m_archive set as well; the file id of 0 is what marks the archive
// itself.
static CFile* GetArchive(HArchive handle) {
    CFile* archive = Get(handle);
    ASSERT(archive);
    ASSERT(archive->m_archive && !archive->m_fileId);
    return archive;
}

// ---- Encoded names ----

void FileIdToPath(u32 fileId, char16_t* path) {
    FileIdToPathVariant(fileId, 0, path);
}

// Ids count from 1, so 1 is subtracted first: id 1 becomes 0x100 0x100, and id 65281 becomes 0x100
// 0x101. The buffer needs room for the terminator too.
void FileIdToPathVariant(u32 fileId, u8 variant, char16_t* path) {
    ASSERT(fileId);
    // Two digits reach up to id 65280 * 65280, slightly less than a u32 can hold; higher ids have
    // no encoded name.
    ASSERT((fileId - 1) / NAME_RANGE < NAME_RANGE);
    *path++ = static_cast<char16_t>((fileId - 1) % NAME_RANGE + NAME_FIRST);
    *path++ = static_cast<char16_t>((fileId - 1) / NAME_RANGE + NAME_FIRST);
    // Variant 3 is written as 0x103, and the cast to u8 in ExtractArchiveFileId gets the 3 back.
    // Variant 0 adds no character.
    if (variant) *path++ = static_cast<char16_t>(variant | NAME_FIRST);
    *path = 0;
}

u32 ExtractArchiveFileId(const char16_t* name, u8* variant) {
    ASSERT(name);
    if (variant) *variant = 0;
    // The order of the tests keeps reads inside the string: the terminator is below NAME_FIRST, so
    // an empty name stops at name[0] and a single character at name[1].
    if (name[0] < NAME_FIRST || name[1] < NAME_FIRST) return 0;
    if (name[2]) {
        if (name[2] < NAME_FIRST || name[3]) return 0;
        if (variant) *variant = static_cast<u8>(name[2]);
    }
    // The reverse of FileIdToPathVariant: 0x100 0x101 gives 0 + 65280 * 1 + 1 = 65281. The largest
    // pair still fits a u32, and the added 1 keeps 0 free for "not an encoded name".
    return name[0] - NAME_FIRST + NAME_RANGE * (name[1] - NAME_FIRST) + 1;
}

std::u16string FileGetDisplayName(const char16_t* name) {
    const u32 fileId = ExtractArchiveFileId(name);
    if (!fileId) return name;
    char16_t text[16];
    StrPrintf(text, u"%#08x", fileId);
    return text;
}

// ---- Opening ----

// A null handle stands for no success. The file is deleted with its handle.
static HFile Finish(CFile* file) {
    return HandleCreate<HFile>(file, "HFile", FILE_KEY);
}

static HFile OpenInArchive(const CFile& source, u32 fileId, u8 variant, u32 flags) {
    ASSERT(source.m_archive);
    // Fires when the caller wants to read or write but the archive wasn't opened for that, such as
    // FILE_OPEN_WRITE in an archive opened with FILE_OPEN_READ alone.
    ASSERT(!(flags & (FILE_OPEN_READ | FILE_OPEN_WRITE) & ~source.m_flags));
    CExeStream* stream = nullptr;
    // The stream is opened before anything is allocated, so a failure leaves nothing to undo.
    if (!ExeArchiveStreamOpen(source.m_archive, fileId, variant, flags, &stream)) return {};
    CFile* file = new CFile;
    // The file holds its own reference, so it outlives the closing of the archive's handle. ~CFile
    // gives it back through ExeArchiveClose.
    ExeArchiveAddRef(source.m_archive);
    file->m_archive = source.m_archive;
    file->m_fileId = fileId;
    file->m_variant = variant;
    file->m_flags = flags;
    file->m_stream = stream;
    return Finish(file);
}

HFile FileOpen(const char16_t* path, u32 flags, u32* error) {
    ASSERT(path);
    u8 variant;
    if (const u32 fileId = ExtractArchiveFileId(path, &variant))
        return FileOpenArchiveId({}, fileId, variant, flags, error);
    u32 ownError;
    if (!error) error = &ownError;
    char16_t fullPath[PATH_CHARS];
    *error = FILE_ERROR_PATH;
    // If the conversion fails, the caller gets the FILE_ERROR_PATH set just before; afterwards
    // ExeFileOpen reports through the same pointer.
    if (!PathFromString(fullPath, path, arrsize(fullPath))) return {};
    CExeDiskFile* standalone = ExeFileOpen(fullPath, flags, error);
    if (!standalone) return {};
    CFile* file = new CFile;
    file->m_standalone = standalone;
    file->m_flags = flags;
    return Finish(file);
}

HFile FileOpenId(u32 fileId, u32 flags, u32* error) {
    return FileOpenArchiveId({}, fileId, 0, flags, error);
}

// Tries the given archive alone, or the default one and then the added ones. The error is
// FILE_ERROR_ARGUMENT when there was no archive at all to search, and FILE_ERROR_NOT_FOUND in the
// other failures, whatever the reason was.
HFile FileOpenArchiveId(HArchive archive, u32 fileId, u8 variant, u32 flags, u32* error) {
    ASSERT(fileId);
    u32 ownError;
    if (!error) error = &ownError;
    *error = FILE_SUCCESS;
    const CFile* first = archive ? GetArchive(archive) : s_defaultArchive;
    if (first) {
        if (const HFile file = OpenInArchive(*first, fileId, variant, flags)) return file;
    }
    // Neither a named archive nor a request to write falls back to the added archives.
    if (!archive && !(flags & FILE_OPEN_WRITE)) {
        for (auto added = s_addedArchives.rbegin(); added != s_addedArchives.rend(); ++added) {
            if (const HFile file = OpenInArchive(**added, fileId, variant, flags)) return file;
        }
    }
    *error = first || !s_addedArchives.empty() ? FILE_ERROR_NOT_FOUND : FILE_ERROR_ARGUMENT;
    return {};
}

// ---- Content ----

static CFile* GetForReading(HFile handle) {
    CFile* file = Get(handle);
    ASSERT(file);
    ASSERT(file->m_flags & FILE_OPEN_READ);
    // Refuses an archive's own handle, which has no content to read.
    ASSERT(file->m_standalone || file->m_fileId);
    return file;
}

bool FileIsReady(HFile handle) {
    const CFile* file = GetForReading(handle);
    return file->m_standalone ? ExeFileIsReady(file->m_standalone) : ExeArchiveStreamIsReady(file->m_stream);
}

std::span<const u8> FileLock(HFile handle) {
    CFile* file = GetForReading(handle);
    // Counted even if the content turns out empty, so such a lock has to be matched as well.
    ++file->m_lockCount;
    return file->m_standalone ? ExeFileLock(file->m_standalone) : ExeArchiveStreamLock(file->m_stream);
}

std::span<const char16_t> FileLockText(HFile handle) {
    return ExeFileToText(FileLock(handle));
}

void FileUnlock(HFile handle, const void* data) {
    ASSERT(data);
    CFile* file = GetForReading(handle);
    ASSERT(file->m_lockCount);
    --file->m_lockCount;
    // The address alone identifies the lock, for disk and archive data alike, so callers must keep
    // the pointer they were given.
    ExeFileUnlock(data);
}

bool FileWrite(HFile handle, std::span<const u8> data) {
    CFile* file = Get(handle);
    ASSERT(file);
    ASSERT(file->m_flags & FILE_OPEN_WRITE);
    if (file->m_standalone) {
        // Nothing comes back from the disk layer here, hence the unconditional true.
        ExeFileWrite(file->m_standalone, data, file->m_flags & FILE_OPEN_SAFE_WRITE);
        return true;
    }
    ASSERT(file->m_fileId);
    const u32 flags = file->m_flags & FILE_OPEN_SAFE_WRITE ? EXE_STREAM_AT_ONCE : 0;
    // The stream is passed by address, which lets the archive layer change what this file has
    // open.
    return ExeArchiveStreamWrite(file->m_archive, file->m_fileId, file->m_variant, data, flags, &file->m_stream);
}

u64 FileGetTime(HFile handle) {
    const CFile* file = Get(handle);
    ASSERT(file);
    return file->m_standalone ? ExeFileGetTime(file->m_standalone) : ExeArchiveGetTime(file->m_archive);
}

// ---- Files by name ----

bool FileDelete(const char16_t* path, u32* error) {
    ASSERT(path);
    u32 ownError;
    if (!error) error = &ownError;
    if (const u32 fileId = ExtractArchiveFileId(path)) {
        // FileDeleteId asserts that there is a default archive, so that is tested first. Added
        // archives are left alone.
        const bool isDeleted = s_defaultArchive && FileDeleteId({}, fileId);
        *error = isDeleted ? FILE_SUCCESS : FILE_ERROR_NOT_FOUND;
        return isDeleted;
    }
    char16_t fullPath[PATH_CHARS];
    *error = FILE_ERROR_PATH;
    return PathFromString(fullPath, path, arrsize(fullPath)) && ExeFileDelete(fullPath, error);
}

// Asks one archive, or the default one and then those added, the last first or the first first.
template <class Ask>
static bool AskArchives(HArchive archive, bool lastFirst, const Ask& ask) {
    // The first archive to answer true ends the search; a named archive is the only one asked.
    if (archive) return ask(GetArchive(archive)->m_archive);
    if (s_defaultArchive && ask(s_defaultArchive->m_archive)) return true;
    const auto askFile = [&](const CFile* file) { return ask(file->m_archive); };
    return lastFirst ? std::any_of(s_addedArchives.rbegin(), s_addedArchives.rend(), askFile)
                     : std::any_of(s_addedArchives.begin(), s_addedArchives.end(), askFile);
}

bool FileExistsId(HArchive archive, u32 fileId, u8 variant) {
    ASSERT(fileId);
    return AskArchives(archive, true,
                       [&](CExeArchiveFile* asked) { return ExeArchiveFileExists(asked, fileId, variant); });
}

// Needs a true encoded name: an ordinary path yields id 0, on which FileExistsId asserts.
bool FileExistsName(HArchive archive, const char16_t* encodedName) {
    u8 variant;
    const u32 fileId = ExtractArchiveFileId(encodedName, &variant);
    return FileExistsId(archive, fileId, variant);
}

// ---- Archives ----

HArchive FileOpenArchive(const char16_t* path, u32 flags, u32* error, FileProgress progress) {
    ASSERT(path);
    ASSERT(!ExtractArchiveFileId(path, nullptr));
    u32 ownError;
    if (!error) error = &ownError;
    char16_t fullPath[PATH_CHARS];
    *error = FILE_ERROR_PATH;
    if (!PathFromString(fullPath, path, arrsize(fullPath))) return {};
    // Reading is added here and in m_flags, so that opening files for reading passes the check in
    // OpenInArchive.
    CExeArchiveFile* opened = ExeArchiveOpen(fullPath, flags | FILE_OPEN_READ, error, progress);
    if (!opened) return {};
    CFile* file = new CFile;
    file->m_archive = opened;
    file->m_flags = flags | FILE_OPEN_READ;
    return HandleCreate<HArchive>(file, "HArchive", FILE_KEY);
}

u64 FileGetTime(HArchive archive) {
    return ExeArchiveGetTime(GetArchive(archive)->m_archive);
}

void FileSetDefaultArchive(HArchive archive) {
    ASSERT(PropIsDefault());
    // Takes no reference. A null handle asserts in GetArchive, so this can't be used to clear the
    // default.
    s_defaultArchive = GetArchive(archive);
}

void FileAddArchive(HArchive archive) {
    ASSERT(PropIsDefault());
    s_addedArchives.push_back(GetArchive(archive));
}

bool FileGetIdRange(HArchive archive, u32 fileId, u32* lowestFileId, u32* highestFileId) {
    ASSERT(lowestFileId);
    ASSERT(highestFileId);
    *lowestFileId = *highestFileId = 0;
    // Asks the added archives in the order of adding, the opposite of opening.
    return AskArchives(archive, false, [&](CExeArchiveFile* asked) {
        return ExeArchiveFileGetIdRange(asked, fileId, lowestFileId, highestFileId);
    });
}

// Those below take the default archive for none.
static CExeArchiveFile* GetOneArchive(HArchive archive) {
    const CFile* file = archive ? GetArchive(archive) : s_defaultArchive;
    // A null handle is the caller's mistake while no default archive is set.
    ASSERT(file);
    return file->m_archive;
}

bool FileDeleteId(HArchive archive, u32 fileId) {
    return ExeArchiveFileDelete(GetOneArchive(archive), fileId);
}

void FileSetAutoWrite(HArchive archive, bool on) {
    ExeArchiveSetAutoWrite(GetOneArchive(archive), on);
}

CExeArchiveFile* FileGetExeObject(HArchive archive) {
    return GetOneArchive(archive);
}
