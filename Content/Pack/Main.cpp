#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>
#include <set>
#include <thread>

#include "Base/Crypt.h"
#include "Base/ExeFile.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Frame/FrApi.h"
#include "Image/GrImage.h"
#include "Pack.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Text/ConstFile.h"

//   Pack CONTENT ARCHIVE [--without FILE-ID]...
//   Pack CONTENT --pictures FOLDER
//
// Writes the archive, unless it was made from the same sources. Files can be left out to see what the client does
// without them. The second form writes all pictures as the client reads them, each as a TGA file of its own.

namespace fs = std::filesystem;

namespace {

using Streams = std::map<u8, PackData>;

fs::path s_folder;
std::vector<std::function<void()>> s_jobs;
std::mutex s_lock;
std::map<u32, Streams> s_files;
std::set<std::string> s_errors;

std::string ReadFile(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Everything that decides about the archive: the sources, and the code that gives them their form.
std::string HashSources(const std::set<u32>& without) {
    std::set<fs::path> files;
    for (const char* folder : {"", "../Source/Text", "../Source/Image", "../Source/Graphics/Font",
                               "../Source/Base/Archive", "../Source/Base/Compress"}) {
        if (!fs::exists(s_folder / folder)) continue;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(s_folder / folder))
            if (entry.is_regular_file()) files.insert(entry.path());
    }
    std::string all;
    for (const u32 fileId : without)
        all += std::to_string(fileId) + ' ';
    for (const fs::path& file : files)
        all += fs::relative(file, s_folder).string() + '\0' + ReadFile(file) + '\0';
    u8 digest[32];
    CptHash(CPT_SHA256, digest, {reinterpret_cast<const u8*>(all.data()), all.size()});
    std::string text;
    for (const u8 byte : digest) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", byte);
        text += digits;
    }
    return text;
}

void RunJobs() {
    std::atomic<std::size_t> next = 0;
    const auto work = [&next] {
        for (std::size_t i; (i = next++) < s_jobs.size();)
            s_jobs[i]();
    };
    std::vector<std::thread> threads;
    for (u32 i = 1; i < std::thread::hardware_concurrency(); ++i)
        threads.emplace_back(work);
    work();
    for (std::thread& thread : threads)
        thread.join();
}

// Until everything is on disk and the file is closed.
void Close(HArchive archive) {
    HandleClose(archive);
    while (IoPerfGet(IOPERF_FILES))
        PlatSleep(1);
}

bool WriteArchive(const fs::path& path) {
    const std::u16string name = PlatPathFromNative(path.string());
    const auto open = [&] { return FileOpenArchive(name.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE); };
    HArchive archive = open();
    if (!archive) return false;
    // A table that is being written would take room at its own time, and no two archives would be the same.
    Close(archive);
    archive = open();
    FileSetAutoWrite(archive, false);
    std::map<Streams, u32> written;
    for (auto& [fileId, streams] : s_files) {
        if (const auto found = written.find(streams); found != written.end()) {
            ExeArchiveFileLink(FileGetExeObject(archive), fileId, found->second);
            continue;
        }
        for (const auto& [stream, data] : streams) {
            const HFile file = FileOpenArchiveId(archive, fileId, stream, FILE_OPEN_WRITE);
            FileWrite(file, data);
            HandleClose(file);
        }
        written.emplace(std::move(streams), fileId);
    }
    Close(archive);
    return true;
}

void TakeError(ELogSeverity severity, const char16_t* text) {
    if (severity >= LOG_ERROR) PackError("The client says", PlatToUtf8(text));
}

// Lets the client read what only it can judge.
void CheckArchive(const fs::path& path) {
    LogSinkRegister(TakeError);
    const HArchive archive = FileOpenArchive(PlatPathFromNative(path.string()).c_str(), FILE_OPEN_READ);
    FileSetDefaultArchive(archive);
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(FILE_FORMS, name);
    if (FileExistsId(archive, FILE_FORMS, 0)) FrameLoadForms(name);
    Close(archive);
    LogSinkUnregister(TakeError);
}

void WritePictures(const fs::path& folder) {
    fs::create_directories(folder);
    for (const auto& [fileId, streams] : s_files) {
        u8** bits;
        u32 format;
        Coord2u dims;
        if (!GrImageRead(streams.begin()->second, &bits, nullptr, &format, &dims)) continue;
        u8** plain = GrImageAlloc(GR_FORMAT_ARGB8888, dims, 1);
        GrImageBlt(plain, nullptr, GR_FORMAT_ARGB8888, bits, nullptr, format, dims, 1, 0);
        const fs::path path = folder / (std::to_string(fileId) + ".tga");
        GrImageWriteFile(PlatPathFromNative(path.string()).c_str(), plain, nullptr, GR_FORMAT_ARGB8888, dims, 1);
        GrImageFree(plain);
        GrImageFree(bits);
    }
    while (IoPerfGet(IOPERF_FILES))
        PlatSleep(1);
}

int PrintErrors() {
    for (const std::string& error : s_errors)
        std::fprintf(stderr, "%s\n", error.c_str());
    return 1;
}

}  // namespace

const fs::path& PackFolder() {
    return s_folder;
}

void PackAddJob(std::function<void()> job) {
    s_jobs.push_back(std::move(job));
}

void PackStore(u32 fileId, PackData data, u8 stream) {
    const std::lock_guard guard(s_lock);
    if (!s_files[fileId].emplace(stream, std::move(data)).second)
        s_errors.insert("File " + std::to_string(fileId) + " is made twice");
}

void PackError(const std::string& place, const std::string& text) {
    const std::lock_guard guard(s_lock);
    s_errors.insert(place + ": " + text);
}

std::vector<fs::path> PackFindFiles(const fs::path& folder, const char* extension) {
    std::set<fs::path> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(s_folder / folder))
        if (entry.path().extension() == extension) files.insert(entry.path());
    return {files.begin(), files.end()};
}

std::vector<PackLine> PackReadLines(const fs::path& file) {
    std::ifstream stream(file);
    std::vector<PackLine> lines;
    std::string text;
    for (u32 number = 1; std::getline(stream, text); ++number) {
        const std::size_t begin = text.find_first_not_of(" \t\r");
        if (begin == std::string::npos || text[begin] == ';') continue;
        const std::size_t end = text.find_last_not_of(" \t\r") + 1;
        const std::string shown = fs::relative(file, s_folder.parent_path()).string();
        lines.push_back({shown + ":" + std::to_string(number), text.substr(begin, end - begin)});
    }
    return lines;
}

PackData PackProfile(const std::u16string& text) {
    const std::u16string marked = u'\uFEFF' + text;
    const u8* bytes = reinterpret_cast<const u8*>(marked.data());
    return {bytes, bytes + marked.size() * sizeof(char16_t)};
}

int main(int count, char** arguments) {
    const bool isForPictures = count == 4 && !std::strcmp(arguments[2], "--pictures");
    std::set<u32> without;
    for (int i = 3; i + 1 < count && !std::strcmp(arguments[i], "--without"); i += 2)
        without.insert(static_cast<u32>(std::strtoul(arguments[i + 1], nullptr, 0)));
    const bool isComplete = isForPictures || count == 3 + 2 * static_cast<int>(without.size());
    if (!isComplete || !fs::is_directory(arguments[1])) {
        std::fprintf(stderr, "Pack CONTENT ARCHIVE [--without FILE-ID]...\nPack CONTENT --pictures FOLDER\n");
        return 2;
    }
    s_folder = fs::canonical(arguments[1]);
    const fs::path archive = fs::absolute(arguments[2]);
    const fs::path hashFile = archive.string() + ".sources";
    const fs::path temporary = archive.string() + "." + std::to_string(getpid());
    const std::string hash = HashSources(without);
    if (!isForPictures && fs::exists(archive) && ReadFile(hashFile) == hash) return 0;

    PackTexts();
    PackForms();
    PackSettings();
    PackArt();
    PackFonts();
    RunJobs();
    if (!s_errors.empty()) return PrintErrors();
    if (isForPictures) {
        WritePictures(arguments[3]);
        return 0;
    }
    for (const u32 fileId : without)
        s_files.erase(fileId);

    const std::size_t files = s_files.size();
    if (!WriteArchive(temporary)) {
        std::fprintf(stderr, "%s can't be written\n", temporary.c_str());
        return 1;
    }
    CheckArchive(temporary);
    if (!s_errors.empty()) {
        fs::remove(temporary);
        return PrintErrors();
    }
    fs::remove(hashFile);
    fs::rename(temporary, archive);
    std::ofstream(hashFile) << hash;
    std::printf("%s: %zu files, %.1f MB\n", archive.c_str(), files, static_cast<double>(fs::file_size(archive)) / 1e6);
    return 0;
}
