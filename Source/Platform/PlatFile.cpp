/*
 * Carries out file and folder operations through Linux system calls and reports their failures. A
 * UTF-16 path first becomes a native one, looked up with PlatPathFindNative or taken as written
 * with PlatPathToNative; an empty result ends the operation before the system is asked. Results of
 * system calls go through one helper that turns errno into the thread's last error, so it has to
 * run before another call can change errno. While g_platPretends is set, deleting, moving and
 * replacing spare the files that were there before; a locked set remembers the paths the program
 * created itself.
 */
#include "Platform/PlatFile.h"

#include <dirent.h>
#include <elf.h>
#include <errno.h>
#include <fcntl.h>
#include <stdlib.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <set>

#include "Platform/PlatFileInternal.h"

namespace {

// 134774 days of 86400 seconds each.
constexpr u64 SECONDS_1601_TO_1970 = 11644473600;

bool Answer(i32 result) {
    if (result < 0) PlatSetLastError(PlatErrorFromErrno(errno));
    return result >= 0;
}

// Flags describe both ends of a link: LINK comes from lstat on the name itself, while FOLDER, size
// and time come from what it leads to.
bool GetInfo(const std::string& native, std::string_view name, PlatFileInfo* info) {
    struct stat own, target;
    if (lstat(native.c_str(), &own)) return Answer(-1);
    target = own;
    // It is then reported with the link's own size and time, and without FOLDER.
    if (S_ISLNK(own.st_mode) && stat(native.c_str(), &target)) target = own;  // a link that leads nowhere
    info->flags = 0;
    if (S_ISDIR(target.st_mode)) info->flags |= PLAT_FILE_FOLDER;
    if (S_ISLNK(own.st_mode)) info->flags |= PLAT_FILE_LINK;
    if (name.starts_with('.')) info->flags |= PLAT_FILE_HIDDEN;
    info->size = S_ISDIR(target.st_mode) ? 0 : static_cast<u64>(target.st_size);
    // A time before 1970 has negative seconds, which wrap as u64 and come out right again after
    // the addition: -1 gives 11644473599. Of the nanoseconds, 250 become 2 units.
    info->writeTime = (static_cast<u64>(target.st_mtim.tv_sec) + SECONDS_1601_TO_1970) * 10'000'000 +
                      static_cast<u64>(target.st_mtim.tv_nsec) / 100;
    return true;
}

char16_t Fold(char16_t c) {
    return c >= u'A' && c <= u'Z' ? c + 32 : c;
}

// Only the last star is ever retried, each time with one more character given to it. For "*.txt"
// and "a.b.txt" the first dot matches, 'b' fails against 't', and the search resumes behind that
// dot until ".txt" fits the end.
bool Matches(const char16_t* pattern, const char16_t* name) {
    const char16_t* retryPattern = nullptr;  // behind the last star
    const char16_t* retryName = nullptr;
    for (;;) {
        if (*pattern == u'*') {
            retryPattern = ++pattern;
            retryName = name;
        } else if (!*name) {
            while (*pattern == u'?' || *pattern == u'*' || (pattern[0] == u'.' && pattern[1] == u'*'))
                ++pattern;
            return !*pattern;
        } else if (*pattern == u'?' && *name == u'.') {
            ++pattern;
        } else if (*pattern && (*pattern == u'?' || Fold(*pattern) == Fold(*name))) {
            ++pattern;
            ++name;
        } else if (retryPattern) {
            pattern = retryPattern;
            name = ++retryName;
        } else {
            return false;
        }
    }
}

// What a program that only pretends has written itself, and may change.
std::mutex s_ownLock;
// Native paths, guarded by s_ownLock. PlatFileReplaceNative adds one when it is about to create a
// file that didn't exist.
std::set<std::string> s_own;

// Whether a change of this file is only to be pretended.
bool IsKept(const std::string& path) {
    if (!g_platPretends) return false;
    const std::scoped_lock lock(s_ownLock);
    return !s_own.contains(path);
}

}  // namespace

bool PlatFileGetInfo(const char16_t* path, PlatFileInfo* info) {
    // Without a slash rfind gives npos, and npos + 1 is 0, so the whole path counts as the name.
    const std::string native = PlatPathFindNative(path);
    return !native.empty() && GetInfo(native, std::string_view(native).substr(native.rfind('/') + 1), info);
}

bool PlatFileDelete(const char16_t* path) {
    const std::string native = PlatPathFindNative(path);
    // A kept file stays, but access still makes a missing one fail as unlink would.
    return !native.empty() && Answer(IsKept(native) ? access(native.c_str(), F_OK) : unlink(native.c_str()));
}

bool PlatFileMove(const char16_t* from, const char16_t* to) {
    const std::string source = PlatPathFindNative(from);
    const std::string target = PlatPathToNative(to);
    if (source.empty() || target.empty()) return false;
    if (g_platPretends) return Answer(access(source.c_str(), F_OK));
    // The kernel checks for the target and renames in one step; a plain rename would silently
    // replace an existing file.
    if (!renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE)) return true;
    if (errno != EINVAL) return Answer(-1);
    // A file system without that promise: a second name can't replace anything either.
    return Answer(link(source.c_str(), target.c_str())) && Answer(unlink(source.c_str()));
}

// Where the file system can, the copy shares the disk's blocks with the source.
static bool CopyContent(int source, int target) {
    // With null offsets both files' own positions advance, so each round, and the sendfile loop
    // below, goes on where the last one stopped. Zero bytes mean the end of the source.
    for (;;) {
        const ssize_t copied = copy_file_range(source, nullptr, target, nullptr, std::size_t{1} << 30, 0);
        if (!copied) return !fsync(target);
        if (copied < 0 && errno != EINTR) break;
    }
    // These errors say that this pair of files can't be copied this way, for instance across file
    // systems; any other is a real failure.
    if (errno != EXDEV && errno != EINVAL && errno != ENOSYS && errno != EOPNOTSUPP) return false;
    for (;;) {
        const ssize_t copied = sendfile(target, source, nullptr, std::size_t{1} << 30);
        if (!copied) return !fsync(target);
        if (copied < 0 && errno != EINTR) return false;
    }
}

bool PlatFileCopy(const char16_t* from, const char16_t* to) {
    const std::string source = PlatPathFindNative(from);
    const std::string target = PlatPathToNative(to);
    if (source.empty() || target.empty()) return false;
    const int sourceFile = open(source.c_str(), O_RDONLY | O_CLOEXEC);
    if (sourceFile < 0) return Answer(-1);
    // O_EXCL refuses an existing target. It also ensures that the unlink after a failed copy
    // removes only a file created here.
    const int targetFile = open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    const bool isCopied = targetFile >= 0 && CopyContent(sourceFile, targetFile);
    // Comes before unlink and close, which could overwrite the errno of the failure.
    Answer(isCopied ? 0 : -1);
    if (targetFile >= 0 && !isCopied) unlink(target.c_str());
    if (targetFile >= 0) close(targetFile);
    close(sourceFile);
    return isCopied;
}

bool PlatFileReplaceNative(const std::string& path, std::string_view content, u32 mode) {
    if (IsKept(path)) {
        // When pretending, an existing file keeps its content and the caller is told of success. A
        // missing one is really written and entered in s_own, so that later calls may replace it
        // too.
        if (!access(path.c_str(), F_OK)) return true;
        const std::scoped_lock lock(s_ownLock);
        s_own.insert(path);
    }
    // Stands in the same folder because rename works only within one file system. It swaps the
    // name in one step, and a program running from the old file keeps that file's content.
    const std::string fresh = path + ".new";
    const int file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, mode);
    if (file < 0) return Answer(-1);
    // Starts positive so that the first round doesn't depend on an old errno. A write may take
    // only part of the content; the rest stays in the view for the next round.
    ssize_t written = 1;
    while (!content.empty() && (written > 0 || errno == EINTR)) {
        written = write(file, content.data(), content.size());
        if (written > 0) content.remove_prefix(static_cast<std::size_t>(written));
    }
    // The content must be on disk before the rename, or a crash could leave the final name on an
    // incomplete file.
    const bool isWhole = Answer(content.empty() ? fsync(file) : -1);
    const bool isClosed = Answer(close(file));
    if (isWhole && isClosed && Answer(rename(fresh.c_str(), path.c_str()))) return true;
    unlink(fresh.c_str());
    return false;
}

bool PlatFileReplace(const char16_t* path, std::span<const u8> content, bool isProgram) {
    const std::string native = PlatPathToNative(path);
    // The process's umask still takes bits away: with 022 a program gets 0755 and other files
    // 0644.
    return !native.empty() &&
           PlatFileReplaceNative(native, {reinterpret_cast<const char*>(content.data()), content.size()},
                                 isProgram ? 0777 : 0666);
}

std::vector<u8> PlatFileRead(const char16_t* path) {
    std::vector<u8> content;
    const int file = open(PlatPathFindNative(path).c_str(), O_RDONLY | O_CLOEXEC);
    struct stat info;
    if (file < 0 || fstat(file, &info) || !S_ISREG(info.st_mode)) {
        Answer(-1);
        if (file >= 0) close(file);
        return content;
    }
    content.resize(static_cast<std::size_t>(info.st_size));
    std::size_t used = 0;
    for (ssize_t bytes; used < content.size(); used += static_cast<std::size_t>(bytes)) {
        bytes = read(file, content.data() + used, content.size() - used);
        // The file may have shrunk since fstat; the short result is then dropped below rather than
        // returned in part.
        if (bytes <= 0) break;
    }
    close(file);
    if (used < content.size()) content.clear();
    return content;
}

bool PlatFileIsProgram(std::span<const u8> content) {
    Elf64_Ehdr header;
    if (content.size() < sizeof header) return false;
    // Copied out because the bytes of the span need not be aligned for the header's type.
    std::memcpy(&header, content.data(), sizeof header);
    constexpr u8 MAGIC[] = {ELFMAG0, ELFMAG1, ELFMAG2, ELFMAG3, ELFCLASS64, ELFDATA2LSB, EV_CURRENT};
    if (std::memcmp(header.e_ident, MAGIC, sizeof MAGIC) || header.e_machine != EM_X86_64 ||
        (header.e_type != ET_EXEC && header.e_type != ET_DYN) || header.e_phentsize != sizeof(Elf64_Phdr))
        return false;
    const auto isInside = [&](u64 offset, u64 bytes) {
        // Subtracting instead of adding keeps huge values from wrapping. With 1000 bytes of
        // content, offset 900 and 200 bytes fail because only 100 are left.
        return offset <= content.size() && bytes <= content.size() - offset;
    };
    // Covers the whole program header table, so the loop below can copy entries without checking
    // each one. A file cut short usually fails on the section headers.
    if (!isInside(header.e_phoff, u64{header.e_phnum} * sizeof(Elf64_Phdr)) ||
        !isInside(header.e_shoff, u64{header.e_shnum} * header.e_shentsize))  // which stands at the end
        return false;
    bool hasEntry = false;
    for (u32 i = 0; i < header.e_phnum; ++i) {
        Elf64_Phdr part;
        std::memcpy(&part, content.data() + header.e_phoff + i * sizeof part, sizeof part);
        if (part.p_type != PT_LOAD) continue;
        if (!isInside(part.p_offset, part.p_filesz)) return false;
        // The entry point must lie in the file's bytes of an executable segment. An entry below
        // p_vaddr wraps to a huge number and fails: with p_vaddr 0x1000 and p_filesz 0x500, 0x1200
        // passes and 0x800 doesn't.
        hasEntry |= part.p_flags & PF_X && header.e_entry - part.p_vaddr < part.p_filesz;
    }
    return hasEntry;
}

bool PlatFolderCreate(const char16_t* path) {
    const std::string native = PlatPathToNative(path);
    return !native.empty() && Answer(mkdir(native.c_str(), 0777));
}

bool PlatFolderRemove(const char16_t* path) {
    const std::string native = PlatPathFindNative(path);
    return !native.empty() && Answer(rmdir(native.c_str()));
}

std::u16string PlatPathMakeAbsolute(const char16_t* path) {
    const std::string native = PlatPathToNative(path);
    if (native.empty()) return {};
    std::string whole = native;
    if (!native.starts_with('/')) {
        char current[PATH_MAX];
        if (!getcwd(current, sizeof current)) {
            Answer(-1);
            return {};
        }
        whole = std::string(current) + "/" + native;
    }
    std::string out;
    // Works on the text alone, so the path need not exist and ".." after a link drops the link's
    // name. From "/home/u", "a/../b" becomes "/home/u/b".
    for (std::size_t at = 0; at < whole.size();) {
        const std::size_t end = std::min(whole.find('/', at), whole.size());
        const std::string_view part = std::string_view(whole).substr(at, end - at);
        if (part == "..") {
            // Each part was appended with its slash, so cutting at the last slash removes exactly
            // one part. At the root ".." changes nothing.
            out.resize(out.empty() ? 0 : out.rfind('/'));
        } else if (!part.empty() && part != ".") {
            out.append("/").append(part);
        }
        at = end + 1;
    }
    const std::string_view last = std::string_view(whole).substr(whole.rfind('/') + 1);
    // Restores the slash of the root, and one at the end of the given path.
    if (out.empty() || last.empty()) out += '/';
    std::u16string absolute = PlatPathFromNative(out);
    if (absolute.size() < PLAT_MAX_PATH) return absolute;
    PlatSetLastError(PLAT_ERROR_PATH_NOT_FOUND);
    return {};
}

bool PlatFolderSetCurrent(const char16_t* path) {
    const std::string native = PlatPathFindNative(path);
    return !native.empty() && Answer(chdir(native.c_str()));
}

std::u16string PlatFolderGetTemp() {
    const char* folder = getenv("TMPDIR");
    return PlatPathFromNative(folder && *folder == '/' ? folder : "/tmp");
}

std::u16string PlatFileGetProgram() {
    char buffer[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", buffer, sizeof buffer);
    // readlink writes no terminating zero, so its length is what bounds the text.
    if (!Answer(static_cast<i32>(length))) return {};
    std::string_view path(buffer, static_cast<std::size_t>(length));
    constexpr std::string_view REPLACED = " (deleted)";  // says the system when another file has taken the name
    if (path.ends_with(REPLACED)) path.remove_suffix(REPLACED.size());
    return PlatPathFromNative(path);
}

bool PlatFileFind(const char16_t* folder, const char16_t* pattern, std::vector<PlatFoundFile>* found) {
    // An empty folder name means the current folder.
    const std::string native = *folder ? PlatPathFindNative(folder) : ".";
    DIR* dir = native.empty() ? nullptr : opendir(native.c_str());
    if (!dir) return native.empty() ? false : Answer(-1);
    // The caller's vector may already hold entries; they keep their place and only the new ones
    // are sorted.
    const std::size_t first = found->size();
    while (const dirent* entry = readdir(dir)) {
        const std::string_view name = entry->d_name;
        if (name == "." || name == "..") continue;
        PlatFoundFile file{PlatPathFromNative(name), {}};
        // A name that vanishes meanwhile is left out.
        if (Matches(pattern, file.name.c_str()) && GetInfo(native + "/" + entry->d_name, name, &file.info))
            found->push_back(std::move(file));
    }
    closedir(dir);
    std::sort(found->begin() + static_cast<std::ptrdiff_t>(first), found->end(),
              [](const PlatFoundFile& a, const PlatFoundFile& b) { return a.name < b.name; });
    return true;
}
