/*
 * Takes paths apart, rebuilds them, and does the folder work of the program through the platform
 * layer. The composing functions mostly run Split, which yields views into the source, change a
 * part, let Join build a fresh string, and Store it; because that string is complete before the
 * destination is written, source and destination may be the same buffer. Store cuts what doesn't
 * fit, while StoreAbsolute, used for absolute paths, leaves the destination empty instead. The
 * disk functions work on strings of their own and turn platform errors into results.
 */
#include "Base/Path.h"

#include <string>
#include <string_view>

#include "Base/Log.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatShell.h"

static_assert(PATH_CHARS == PLAT_MAX_PATH);

namespace {

constexpr bool IsSlash(char16_t c) {
    return c == u'\\' || c == u'/';
}

struct PathParts {
    std::u16string_view drive, dir, fname, ext;
};

// Length of the drive part, without a slash after it: 2 for "C:\a", 10 for "\\srv\data\a.txt", 0
// for a plain name. A server without a share counts to the end of the text. The tests go from left
// to right, so an empty path is not read past its terminator.
u32 DriveChars(const char16_t* path) {
    if (IsSlash(path[0]) && IsSlash(path[1])) {  // \\server\share
        const char16_t* at = path + 2;
        while (*at && !IsSlash(*at))
            ++at;
        if (*at) ++at;
        while (*at && !IsSlash(*at))
            ++at;
        return static_cast<u32>(at - path);
    }
    return path[0] && path[1] == u':' ? 2 : 0;
}

// "C:\maps\a.b.txt" gives "C:", "\maps\", "a.b" and ".txt". The parts are views, good only while
// the path stays unchanged.
PathParts Split(const char16_t* path) {
    const std::u16string_view whole(path);
    const std::size_t driveEnd = DriveChars(path);
    const std::size_t slash = whole.find_last_of(u"\\/");
    // A slash inside "\\srv\data" belongs to the drive, so the name starts after the drive at the
    // earliest.
    const std::size_t nameAt = slash == whole.npos || slash < driveEnd ? driveEnd : slash + 1;
    const std::size_t dot = std::min(whole.rfind(u'.'), whole.size());
    // A dot before the name is part of a folder: "a.b\c" has no extension. Without any dot, the
    // min above yields the end of the text, and the extension is empty too.
    const std::size_t extAt = dot < nameAt ? whole.size() : dot;
    return {whole.substr(0, driveEnd), whole.substr(driveEnd, nameAt - driveEnd), whole.substr(nameAt, extAt - nameAt),
            whole.substr(extAt)};
}

// Puts in the separators that the parts lack: "maps", "a" and "txt" give "maps\a.txt".
std::u16string Join(const PathParts& parts) {
    std::u16string path(parts.drive);
    ASSERT(path.empty() || !IsSlash(path.back()));
    path += parts.dir;
    if (!parts.dir.empty() && !IsSlash(path.back())) path += u'\\';
    // One leading slash of the name is dropped so that "maps" and "\a" don't end up with two; a
    // name that is just a slash stays.
    path += parts.fname.size() > 1 && IsSlash(parts.fname[0]) ? parts.fname.substr(1) : parts.fname;
    if (!parts.ext.empty() && parts.ext[0] != u'.') path += u'.';
    path += parts.ext;
    std::replace(path.begin(), path.end(), u'/', u'\\');
    return path;
}

void Store(char16_t* dst, std::u16string_view text, u32 dstChars) {
    ASSERT(dst);
    ASSERT(dstChars);
    // One character is kept for the terminator; with dstChars at 0 the subtraction would wrap.
    const std::size_t count = std::min<std::size_t>(text.size(), dstChars - 1);
    std::copy_n(text.data(), count, dst);
    dst[count] = 0;
}

std::u16string_view View(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

// All or nothing, since a cut absolute path would name some other place. A path as long as
// dstChars doesn't fit, as the terminator needs room.
bool StoreAbsolute(char16_t* dst, const std::u16string& path, u32 dstChars) {
    const bool fits = !path.empty() && path.size() < dstChars;
    Store(dst, fits ? path : std::u16string(), dstChars);
    return fits;
}

// The first component, with the slash that ends it.
std::u16string_view Component(std::u16string_view path) {
    const std::size_t slash = path.find_first_of(u"\\/");
    return path.substr(0, slash == path.npos ? slash : slash + 1);
}

// Expects a folder that is empty or ends in a slash, because names are simply appended. Matches of
// a folder come before those of its sub-folders.
void FindFiles(TArray<PathFound>& array, const std::u16string& folder, const char16_t* mask, u32 flags) {
    std::vector<PlatFoundFile> found;
    if (!PlatFileFind(folder.c_str(), mask, &found)) {
        // Kept before logging, which may change the system's last error, and put back afterwards
        // for the caller.
        const u32 error = PlatLastError();
        if (error != PLAT_ERROR_FILE_NOT_FOUND && error != PLAT_ERROR_PATH_NOT_FOUND)
            LogMsg(LOG_ERROR, "PathFindFiles(%s) failed %#x", (folder + mask).c_str(), error);
        PlatSetLastError(error);
        return;
    }
    for (const PlatFoundFile& file : found) {
        const u32 kind = file.info.flags & PLAT_FILE_FOLDER ? PATH_FIND_FOLDERS : PATH_FIND_FILES;
        const u32 hidden = file.info.flags & PLAT_FILE_HIDDEN ? u32{PATH_FIND_HIDDEN} : 0;
        // `hidden & ~flags` is non-zero just for a hidden entry when PATH_FIND_HIDDEN wasn't asked
        // for.
        if (!(flags & kind) || (hidden & ~flags)) continue;
        const std::u16string path = folder + file.name;
        if (path.size() >= PATH_CHARS) continue;  // it couldn't be opened either
        PathFound* record = array.Append(1);
        record->kind = kind | hidden;
        record->size = file.info.size;
        record->writeTime = file.info.writeTime;
        Store(record->path, path, PATH_CHARS);
    }
    if (!(flags & PATH_FIND_TREE)) return;
    found.clear();
    // A second search with "*" is needed, as a mask like "*.txt" would pass over most folder
    // names.
    if (!PlatFileFind(folder.c_str(), u"*", &found)) return;
    for (const PlatFoundFile& file : found) {
        const bool isHidden = file.info.flags & PLAT_FILE_HIDDEN;
        // A link may lead back to a folder above it.
        if ((file.info.flags & (PLAT_FILE_FOLDER | PLAT_FILE_LINK)) != PLAT_FILE_FOLDER) continue;
        if (isHidden && !(flags & PATH_FIND_HIDDEN)) continue;
        FindFiles(array, folder + file.name + u"\\", mask, flags);
    }
}

}  // namespace

void PathSplit(const char16_t* path, char16_t* drive, char16_t* dir, char16_t* fname, char16_t* ext) {
    ASSERT(path);
    // The parts are stored straight from views into path, so writing one over it would spoil those
    // still to come.
    ASSERT(path != drive);
    ASSERT(path != dir);
    ASSERT(path != fname);
    ASSERT(path != ext);
    const PathParts parts = Split(path);
    if (drive) Store(drive, parts.drive, PATH_PART_CHARS);
    if (dir) Store(dir, parts.dir, PATH_PART_CHARS);
    if (fname) Store(fname, parts.fname, PATH_PART_CHARS);
    if (ext) Store(ext, parts.ext, PATH_PART_CHARS);
}

void PathMake(char16_t* path, u32 pathChars, const char16_t* drive, const char16_t* dir, const char16_t* fname,
              const char16_t* ext) {
    Store(path, Join({View(drive), View(dir), View(fname), View(ext)}), pathChars);
}

// The folder goes in whole, drive included, as the directory part, and the file with its extension
// as the name; Join adds a slash between them if needed.
void PathJoin(char16_t* dst, const char16_t* dir, const char16_t* file, u32 dstChars) {
    PathMake(dst, dstChars, nullptr, dir, file, nullptr);
}

void PathGetDir(char16_t* dst, const char16_t* src, u32 dstChars) {
    ASSERT(src);
    const PathParts parts = Split(src);
    Store(dst, Join({parts.drive, parts.dir, {}, {}}), dstChars);
}

void PathExtractFileName(char16_t* dst, const char16_t* src, u32 dstChars) {
    ASSERT(src);
    const PathParts parts = Split(src);
    Store(dst, Join({{}, {}, parts.fname, parts.ext}), dstChars);
}

void PathRemoveExt(char16_t* dst, const char16_t* src, u32 dstChars) {
    PathSetExt(dst, src, nullptr, dstChars);
}

// Replaces only the last extension: "a.b.txt" with "dat" gives "a.b.dat". The dot of ext is
// optional, and a null or empty ext removes the old one.
void PathSetExt(char16_t* dst, const char16_t* src, const char16_t* ext, u32 dstChars) {
    ASSERT(src);
    ASSERT(dst != ext);
    PathParts parts = Split(src);
    parts.ext = View(ext);
    Store(dst, Join(parts), dstChars);
}

void PathSetDefaultExt(char16_t* dst, const char16_t* src, const char16_t* ext, u32 dstChars) {
    ASSERT(src);
    ASSERT(dst != ext);
    PathParts parts = Split(src);
    // A name that ends in a dot has the extension "." and so gets no default.
    if (parts.ext.empty()) parts.ext = View(ext);
    Store(dst, Join(parts), dstChars);
}

// Starts behind the drive, so a bare "\\srv\data" has an empty name. A colon ends a part as a
// slash does.
const char16_t* PathGetFileName(const char16_t* path) {
    ASSERT(path);
    const char16_t* name = path + DriveChars(path);
    for (const char16_t* at = name; *at; ++at)
        if (IsSlash(*at) || *at == u':') name = at + 1;
    return name;
}

const char16_t* PathGetExtension(const char16_t* path) {
    // Searching from the name on keeps a dot in a folder from being taken for the extension.
    const char16_t* name = PathGetFileName(path);
    const char16_t* dot = StrRChr(name, u'.');
    return dot ? dot : name + StrLen(name);
}

// An empty path, "\a" and "C:a" all count as not relative.
bool PathIsRelative(const char16_t* path) {
    ASSERT(path);
    return path[0] && !IsSlash(path[0]) && path[1] != u':';
}

bool PathFromString(char16_t* dst, const char16_t* src, u32 dstChars) {
    ASSERT(src);
    return StoreAbsolute(dst, PlatPathMakeAbsolute(src), dstChars);
}

bool PathGetFullFromDir(char16_t* dst, const char16_t* path, u32 dstChars, const char16_t* baseDir) {
    ASSERT(path);
    ASSERT(baseDir);
    PlatFileInfo info;
    const bool isFolder = PlatFileGetInfo(baseDir, &info) && info.flags & PLAT_FILE_FOLDER;
    // The base must exist as a folder even when the path is absolute and would not use it.
    if (!isFolder) return StoreAbsolute(dst, {}, dstChars);
    const std::u16string whole = PathIsRelative(path) ? Join({{}, View(baseDir), View(path), {}}) : path;
    return StoreAbsolute(dst, PlatPathMakeAbsolute(whole.c_str()), dstChars);
}

// From "C:\a\b\x.txt" to "C:\a\c\y.txt" the common part is "C:\a\", the rest of the folder is
// "b\", and the result is "..\c\y.txt". Components are compared whole and without regard to case,
// so "ab" and "ac" share nothing.
bool PathMakeRelative(char16_t* dst, u32 fromFlags, const char16_t* from, u32, const char16_t* to, u32 dstChars) {
    ASSERT(from);
    ASSERT(to);
    const std::u16string_view fromPath(from), toPath(to);
    std::size_t common = 0;
    for (;;) {
        const std::u16string_view one = Component(fromPath.substr(common)), two = Component(toPath.substr(common));
        if (one.empty() || one.size() != two.size()) break;
        if (StrCmpI(one.data(), two.data(), static_cast<u32>(one.size()))) break;
        common += one.size();
    }
    Store(dst, {}, dstChars);
    // Nothing in common, as with two drives: no relative path exists.
    if (!common) return false;

    const std::size_t lastSlash = fromPath.find_last_of(u"\\/");
    const bool isFolder = fromFlags & PATH_RELATIVE_FOLDER;
    std::u16string_view folder =
        isFolder ? fromPath : fromPath.substr(0, lastSlash == fromPath.npos ? 0 : lastSlash + 1);
    // When the file names match as well, common is longer than the folder, hence the min.
    folder.remove_prefix(std::min(common, folder.size()));
    // Within the same folder the result starts with a dot, as in ".\y.txt".
    std::u16string relative = folder.empty() ? u"." : u"";
    while (!folder.empty()) {
        relative += relative.empty() ? u".." : u"\\..";
        folder.remove_prefix(Component(folder).size());
    }
    if (common < toPath.size()) relative.append(u"\\").append(toPath.substr(common));
    Store(dst, relative, dstChars);
    return true;
}

void PathGetProgramFile(char16_t* dst, u32 chars) {
    const std::u16string program = PlatFileGetProgram();
    if (program.empty()) LogMsg(LOG_ERROR, "GetModuleName() failed %#x", PlatLastError());
    StoreAbsolute(dst, program, chars);
}

void PathGetProgramDir(char16_t* dst, u32 chars) {
    // On failure this leaves dst empty, and the directory of an empty path is empty again.
    PathGetProgramFile(dst, chars);
    PathGetDir(dst, dst, chars);
}

void PathGetTempDir(char16_t* dst, u32 chars) {
    Store(dst, Join({{}, PlatFolderGetTemp(), {}, {}}), chars);
}

u32 GetPersonalDir(char16_t* dst, u32 chars) {
    const std::u16string folder = PlatUserFolder(PLAT_FOLDER_DOCUMENTS, true);
    if (StoreAbsolute(dst, folder, chars)) return static_cast<u32>(folder.size());
    LogMsg(LOG_ERROR, "GetPersonalDir() failed %#x", PlatLastError());
    return 0;
}

std::span<const std::u16string> OsGetCommandLine() {
    static const std::vector<std::u16string> words = PlatCommandLine();
    // Skips the first word, the program itself; with no words at all it skips none, as subspan
    // must not start past the end. The static vector keeps the span valid after the return.
    return std::span(words).subspan(!words.empty());
}

bool OsSetCurrentDirToProgram() {
    char16_t folder[PATH_CHARS];
    PathGetProgramDir(folder, PATH_CHARS);
    return PlatFolderSetCurrent(folder);
}

u32 PathCreateDirectory(const char16_t* path, u32 flags) {
    ASSERT(path);
    std::u16string folder = PlatPathMakeAbsolute(path);
    // Without a backslash rfind answers npos, and npos + 1 is 0, so the folder becomes empty and
    // is caught below.
    if (flags & PATH_FLAG_FILE) folder.resize(folder.rfind(u'\\') + 1);
    if (folder.empty()) return flags & PATH_FLAG_OS_ERROR ? PlatLastError() : u32{PATH_ERROR_OTHER};
    if (flags & PATH_FLAG_PARENTS) {
        // For "C:\a\b\" this tries "C:" and "C:\a"; the last slash is left to the final call.
        // Failures are ignored, since parents often exist already and a real obstacle shows in
        // that call.
        for (std::size_t slash = folder.find(u'\\', 1); slash < folder.size() - 1;
             slash = folder.find(u'\\', slash + 1))
            PlatFolderCreate(folder.substr(0, slash).c_str());
    }
    if (PlatFolderCreate(folder.c_str())) return PATH_SUCCESS;

    // Read before PlatFileGetInfo, which may replace it.
    const u32 error = PlatLastError();
    PlatFileInfo info;
    const bool exists = error == PLAT_ERROR_EXISTS;
    const bool isKnown = exists && PlatFileGetInfo(folder.c_str(), &info);
    const bool isFolder = isKnown && info.flags & PLAT_FILE_FOLDER;
    if (isFolder && !(flags & PATH_FLAG_NEW)) return PATH_SUCCESS;
    if (flags & PATH_FLAG_OS_ERROR) return error;
    if (error == PLAT_ERROR_ACCESS_DENIED) return PATH_ERROR_DENIED;
    if (!isKnown) return PATH_ERROR_OTHER;
    return isFolder ? PATH_ERROR_EXISTS : PATH_ERROR_IS_FILE;
}

void PathRemoveDirectory(const char16_t* path, u32 flags) {
    ASSERT(path);
    std::u16string folder = PlatPathMakeAbsolute(path);
    if (flags & PATH_FLAG_FILE) folder.resize(folder.rfind(u'\\') + 1);
    // Climbs one level a round, from "C:\a\b" to "C:\a", and stops at the first folder that can't
    // be removed, such as one that still has content.
    while (!folder.empty()) {
        if (folder.back() == u'\\') folder.pop_back();
        if (folder.empty() || !PlatFolderRemove(folder.c_str()) || !(flags & PATH_FLAG_PARENTS)) break;
        folder.resize(folder.rfind(u'\\') + 1);
    }
}

bool PathDeleteFile(const char16_t* path) {
    return PlatFileDelete(path);
}

bool PathIsFile(const char16_t* path) {
    PlatFileInfo info;
    return PlatFileGetInfo(path, &info) && !(info.flags & PLAT_FILE_FOLDER);
}

void PathFindFiles(TArray<PathFound>& array, const char16_t* pattern, u32 flags) {
    ASSERT(pattern);
    array.SetChunk(64);
    const char16_t* mask = PathGetFileName(pattern);
    if (StrStr(pattern, u"**")) flags |= PATH_FIND_TREE;
    // "maps\*.dat" is split into the folder "maps\" and the mask "*.dat".
    FindFiles(array, std::u16string(pattern, mask), mask, flags);
}
