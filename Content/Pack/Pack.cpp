/*
 * Gathers files from jobs that run side by side and writes them to an archive. PackBegin empties
 * the shared lists, jobs are added, PackRun works them off, and PackWrite then stores the files
 * and lets the client's own code expand models and maps in the archive. Mistakes are collected as
 * texts in a set, so that one run can report many of them. PackWrite expects the jobs to be done,
 * because it reads the borrowers without the lock.
 */
#include "Pack/Pack.h"

#include <fstream>
#include <map>
#include <mutex>
#include <thread>

#include "Base/ExeFile.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Download/DnBloat.h"
#include "Frame/FrApi.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlFile.h"
#include "Pack/StoredModel.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Text/ConstFile.h"

namespace fs = std::filesystem;

namespace {

fs::path s_folder;
std::vector<std::function<void()>> s_jobs;
// Guards the jobs, files, errors and borrowers while jobs run. The folder needs no lock, as only
// PackBegin changes it.
std::mutex s_lock;
PackFiles s_files;
std::set<std::string> s_errors;
std::map<u32, PackData> s_borrowers;

void TakeError(ELogSeverity severity, const char16_t* text) {
    if (severity >= LOG_ERROR) PackError("The client says", PlatToUtf8(text));
}

}  // namespace

void PackBegin(const fs::path& folder) {
    // Throws if the folder doesn't exist. The full path also has a parent, from which
    // PackReadLines builds the places that it shows.
    s_folder = fs::canonical(folder);
    s_jobs.clear();
    s_files.clear();
    s_errors.clear();
    s_borrowers.clear();
}

PackFiles& PackRun() {
    std::size_t next = 0;
    const auto take = [&next] {  // out of the list, which may grow while it runs
        const std::lock_guard guard(s_lock);
        return next < s_jobs.size() ? std::move(s_jobs[next++]) : nullptr;
    };
    const auto work = [&take] {
        // An empty function means that the list is used up. A thread may leave while another job
        // is still adding some, but none is lost: the thread that ran that job looks at the list
        // again.
        while (const std::function<void()> job = take())
            job();
    };
    std::vector<std::thread> threads;
    // Counts from 1 because this thread works too. If the number of cores is unknown and given as
    // 0, it does everything alone.
    for (u32 i = 1; i < std::thread::hardware_concurrency(); ++i)
        threads.emplace_back(work);
    work();
    for (std::thread& thread : threads)
        thread.join();
    return s_files;
}

// The set is handed out without the lock, so read it when no job is running.
const std::set<std::string>& PackGetErrors() {
    return s_errors;
}

void PackClose(HArchive archive) {
    HandleClose(archive);
    while (IoPerfGet(IOPERF_FILES))
        PlatSleep(1);
}

// Models whose sequences are in other files can only be expanded when those are there.
static bool ExpandBorrowers(HArchive archive) {
    // Runs when all files are in the archive. The first model that fails ends it, and streams
    // written before that stay.
    for (const auto& [fileId, data] : s_borrowers) {
        TArray<u8> model, collision;
        if (!MdlExpand(fileId, data, &model, &collision) || model.IsEmpty()) return false;
        for (const auto& [stream, bytes] :
             {std::pair(MODEL_STREAM_EXPANDED, &model), std::pair(MODEL_STREAM_COLLISION, &collision)}) {
            const HFile file = FileOpenArchiveId(archive, fileId, stream, FILE_OPEN_WRITE);
            FileWrite(file, bytes->Span());
            HandleClose(file);
        }
    }
    return true;
}

bool PackWrite(const fs::path& path, const PackFiles& files) {
    const std::u16string name = PlatPathFromNative(path.string());
    const auto open = [&] { return FileOpenArchive(name.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE); };
    HArchive archive = open();
    if (!archive) return false;
    // A table that is being written would take room at its own time, and no two archives would be the same.
    PackClose(archive);
    archive = open();
    FileSetAutoWrite(archive, false);
    // Finds the first file with exactly the same streams. A later one becomes a link to it instead
    // of a second copy.
    std::map<std::map<u8, PackData>, u32> written;
    for (const auto& [fileId, streams] : files) {
        if (const auto found = written.find(streams); found != written.end()) {
            if (!ExeArchiveFileLink(FileGetExeObject(archive), fileId, found->second)) return false;
            continue;
        }
        for (const auto& [stream, data] : streams) {
            const HFile file = FileOpenArchiveId(archive, fileId, stream, FILE_OPEN_WRITE);
            FileWrite(file, data);
            HandleClose(file);
        }
        written.emplace(streams, fileId);
    }
    FileSetDefaultArchive(archive);
    LogSinkRegister(TakeError);
    // Expanding looks things up in the default archive, so that is set first. What the client logs
    // meanwhile lands among the errors but doesn't change the answer, so a caller has to look at
    // both.
    const bool isExpanded = ExpandBorrowers(archive) && PackExpandMaps();
    LogSinkUnregister(TakeError);
    PackClose(archive);
    return isExpanded;
}

void PackCheck(const fs::path& path, const fs::path& groundPath) {
    LogSinkRegister(TakeError);
    const HArchive archive = FileOpenArchive(PlatPathFromNative(path.string()).c_str(), FILE_OPEN_READ);
    FileSetDefaultArchive(archive);
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(FILE_FORMS, name);
    // An archive without forms is no mistake.
    if (FileExistsId(archive, FILE_FORMS, 0)) FrameLoadForms(name);
    if (!groundPath.empty() && !PackGround(groundPath)) PackError(groundPath.string(), "can't be written");
    PackClose(archive);
    LogSinkUnregister(TakeError);
}

const fs::path& PackFolder() {
    return s_folder;
}

void PackAddJob(std::function<void()> job) {
    const std::lock_guard guard(s_lock);
    s_jobs.push_back(std::move(job));
}

void PackStore(u32 fileId, PackData data, u8 stream) {
    // Only stream 0 is expanded, so the calls below with other streams don't come back here. A
    // model keeps its data and gets two more streams; for other content the expanded form, if
    // there is one, replaces the data.
    if (!stream && !DnBloatIsForClient(data)) {  // the form that the client would make of it after a download
        TArray<u8> model, collision, expanded;
        const bool isGood = MdlExpand(fileId, data, &model, &collision) &&
                            (!model.IsEmpty() || DnBloatProcess(fileId, data, &expanded));
        if (!isGood) PackError("File " + std::to_string(fileId), "the client can't read it");
        if (!expanded.IsEmpty()) data.assign(expanded.begin(), expanded.end());
        if (!model.IsEmpty()) {
            PackStore(fileId, {model.begin(), model.end()}, MODEL_STREAM_EXPANDED);
            PackStore(fileId, {collision.begin(), collision.end()}, MODEL_STREAM_COLLISION);
        }
    }
    // Taken only now: PackError and the inner calls of PackStore take the same lock, which a
    // thread can't hold twice.
    const std::lock_guard guard(s_lock);
    // The first file stays when a second comes for the same id and stream. The error goes in
    // directly, as the lock is held.
    if (!s_files[fileId].emplace(stream, std::move(data)).second)
        s_errors.insert("File " + std::to_string(fileId) + " is made twice");
}

void PackStoreBorrower(u32 fileId, PackData data) {
    const std::lock_guard guard(s_lock);
    // Copied here before it is moved below. Expanding waits for PackWrite, when the other file is
    // there.
    s_borrowers[fileId] = data;
    s_files[fileId].emplace(0, std::move(data));
}

void PackStoreWithPicture(u32 fileId, const StoredModel& model) {
    PackStore(fileId, model.Write());
    PackStore(fileId, model.picture, MODEL_STREAM_UI_IMPOSTOR);
    PackStore(fileId, model.pictureDyes, MODEL_STREAM_UI_IMPOSTOR_MASK);
}

void PackError(const std::string& place, const std::string& text) {
    const std::lock_guard guard(s_lock);
    s_errors.insert(place + ": " + text);
}

std::vector<fs::path> PackFindFiles(const fs::path& folder, const char* extension) {
    // The set sorts the paths, so the order doesn't depend on how the disk lists them. The
    // extension is compared with its dot.
    std::set<fs::path> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(s_folder / folder))
        if (entry.path().extension() == extension) files.insert(entry.path());
    return {files.begin(), files.end()};
}

std::vector<PackLine> PackReadLines(const fs::path& file) {
    std::ifstream stream(file);
    std::vector<PackLine> lines;
    std::string text;
    // Skipped lines count too, so the number is the one that an editor shows.
    for (u32 number = 1; std::getline(stream, text); ++number) {
        const std::size_t begin = text.find_first_not_of(" \t\r");
        if (begin == std::string::npos || text[begin] == ';') continue;
        // Carriage returns are cut off as well, so files with either kind of line end read the
        // same.
        const std::size_t end = text.find_last_not_of(" \t\r") + 1;
        const std::string shown = fs::relative(file, s_folder.parent_path()).string();
        lines.push_back({shown + ":" + std::to_string(number), text.substr(begin, end - begin)});
    }
    return lines;
}

PackData PackProfile(const std::u16string& text) {
    // The byte order mark comes first, then the text as 16-bit units in the order of this machine.
    const std::u16string marked = u'\uFEFF' + text;
    const u8* bytes = reinterpret_cast<const u8*>(marked.data());
    return {bytes, bytes + marked.size() * sizeof(char16_t)};
}
