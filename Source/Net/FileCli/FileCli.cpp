/*
 * Keeps the books of the file download. A request finds or makes an FcFile, which moves through
 * the waiting, asked and received lists, sometimes forClient too, until it is stored or given up
 * and then deleted. The timer thread asks the servers and stores what came in; FcArchiveWork
 * stores what the client's thread must process itself. Both share the one FcState and leave its
 * lock for slow archive work, while m_isBusy marks the file in use. FcStart comes first: without
 * it a request gets a task number and nothing else.
 */
#include "Net/FileCli/FileCli.h"

#include <algorithm>

#include "Base/ExeTime.h"
#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Prop.h"
#include "Net/FileCli/FileCliInternal.h"
#include "Setup/OsPatch.h"

FcHooks g_fcHooks;

namespace {

constexpr u32 FILES_PER_RUN = 64;  // that one run of the timer asks for
constexpr u32 WORK_MS = 8;         // of FcArchiveWork

}  // namespace

FcState& FcGet() {
    static FcState& state = *new FcState;  // never destroyed: other threads may outlive the static objects
    return state;
}

// ---- Files and tasks ----

void FcWake() {
    if (FcGet().timer) ExeTimerSet(FcGet().timer, 0, EXE_TIMER_ONLY_EARLIER);
}

// The stage is the index into `lists`, so their order has to be that of EFcStage. A waiting file
// goes by m_priority, which must be set before the call.
void FcSetStage(FcFile* file, EFcStage stage, bool isFirst) {
    FcState& state = FcGet();
    FcFileList* const lists[] = {&state.waiting[file->m_priority], &state.asked, &state.received, &state.forClient};
    lists[stage]->Link(file, isFirst ? LIST_LINK_AFTER : LIST_LINK_BEFORE);
    file->m_stage = stage;
}

// `wasDownloaded` means that downloadIndex has these requests already. A stored file with two
// requests therefore adds 2 to bloatIndex alone, while a request for a current file adds 1 to all
// three.
static void CountDone(u32 requests, bool wasDownloaded, bool hasCome) {
    FcProgress& progress = FcGet().progress;
    if (!wasDownloaded) progress.downloadIndex += requests;
    if (!hasCome) progress.presentCount += requests;
    progress.bloatIndex += requests;
}

void FcEndFile(FcFile* file, bool hasCome) {
    FcState& state = FcGet();
    CountDone(file->m_tasks.Count(), file->m_stage >= FC_STAGE_RECEIVED, hasCome);
    for (const u32 id : file->m_tasks) {
        // A cancelled task has left the list, but files that were received by then still carry its
        // id, so the search may find nothing.
        const auto task = std::ranges::find(state.tasks, id, &FcTask::id);
        if (task != state.tasks.end() && !--task->filesLeft) state.tasks.erase(task);
    }
    // A played back run has all files from the beginning, and waits for those that came in the recorded one.
    if (hasCome || state.isPlayback) NetPostStreamReady(file->m_value);
    delete file;
}

void FcEndMissing(FcFile* file) {
    // The insert succeeds once for each id, which keeps repeated requests from filling the log.
    if (!FcArchiveHas(file->m_value) && FcGet().missing.insert(file->m_value).second)
        LogMsg(LOG_ERROR, "File %u is missing, and no file server has it", file->m_value);
    FcEndFile(file, false);
}

void FcSetProgram(const FileGreeting& program) {
    FcState& state = FcGet();
    state.program = program;
    state.isProgramKnown = true;
}

static void Request(u32 fileId, FcTask* task, u32 priority, bool isNeeded) {
    FcState& state = FcGet();
    ASSERT(fileId != FILE_ID_UNUSED && !(fileId & FILE_ID_RESERVED_BIT));
    if (state.current.contains(fileId)) {
        CountDone(1, false, false);
        return;
    }
    FcFile* file = state.files.Find({fileId});
    const bool isNew = !file;
    if (isNew) {
        file = new FcFile(fileId);
        state.files.Add(file);
    }
    // An id that stands twice in one request makes two entries here and adds 2 to filesLeft, and
    // FcEndFile counts both down again.
    file->m_tasks.Add(task->id);
    file->m_isNeeded |= isNeeded;
    ++task->filesLeft;
    if (file->m_stage >= FC_STAGE_RECEIVED) ++state.progress.downloadIndex;
    // A new file is in no list yet and its priority is 0, so without isNew a request of priority 0
    // would never link it. A file past the waiting stage only notes the higher priority, for the
    // case that it has to wait again.
    if (isNew || priority > file->m_priority) {
        file->m_priority = priority;
        if (file->m_stage == FC_STAGE_WAITING) FcSetStage(file, FC_STAGE_WAITING);
    }
}

u32 FcRequestFiles(std::span<const u32> baseIds, u32 flags) {
    ASSERT(baseIds.data());
    // Two bits can hold 3, but there are only three lists, so 3 counts as 2.
    const u32 priority = std::min(flags & 3, FILECLI_NUM_PRIORITY - 1);
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    FcTask task{++state.lastTask, 0};
    // The id isn't in the task list, so FcTaskGetState answers done for it.
    if (!state.context) return task.id;
    state.progress.totalFileCount += static_cast<u32>(baseIds.size());
    for (const u32 fileId : baseIds)
        Request(fileId, &task, priority, flags & FC_REQUEST_NEEDED);
    // The lock is held since the first file, so none could end before its task is listed. With
    // nothing left to fetch the task is never listed, which means done.
    if (task.filesLeft) state.tasks.push_back(task);
    FcWake();
    return task.id;
}

EFileCliState FcTaskGetState(u32 taskId) {
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    // Ids begin at 1, which leaves 0 free to ask for all tasks together. Finished, cancelled and
    // unknown ids all look the same here: done.
    const bool isQueued =
        taskId ? std::ranges::find(state.tasks, taskId, &FcTask::id) != state.tasks.end() : !state.tasks.empty();
    return isQueued ? FcConnectGetState() : FILECLI_STATE_DONE;
}

// What hasn't come in yet doesn't come any more, unless somebody else wants it, too.
void FcTaskCancel(u32 taskId) {
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    if (!std::erase_if(state.tasks, [taskId](const FcTask& task) { return task.id == taskId; })) return;
    for (FcFile* next = state.files.Head(); next;) {
        FcFile* const file = next;
        next = state.files.Next(file);
        if (file->m_stage >= FC_STAGE_RECEIVED) continue;
        // Goes backwards, because DeleteUnordered may fill the gap with the last entry, which has
        // been looked at by then.
        for (u32 i = file->m_tasks.Count(); i--;) {
            if (file->m_tasks[i] != taskId) continue;
            file->m_tasks.DeleteUnordered(i);
            // A cancelled request counts as finished, so that the indices can still reach
            // totalFileCount.
            CountDone(1, false, false);
        }
        // A busy file is left without tasks; AskForFiles deletes it when it has the lock again.
        if (!file->m_tasks.IsEmpty() || file->m_isBusy) continue;
        if (file->m_stage == FC_STAGE_ASKED) FcConnectCancel(file->m_sequence);
        delete file;
    }
}

EFileCliState FcGetProgress(FcProgress* progress) {
    ASSERT(progress);
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    *progress = state.progress;
    if (!state.context) return FILECLI_STATE_NONE;
    // Looks the file up by its id, so one that was deleted meanwhile is just not found.
    if (const FcFile* incoming = state.incomingFile ? state.files.Find({state.incomingFile}) : nullptr) {
        progress->currentBytes = incoming->m_data.Count();
        progress->currentSize = incoming->m_header.packedBytes;
    }
    progress->indeterminate = !state.isProgramKnown;
    return state.isProgramKnown && !state.files.Head() ? FILECLI_STATE_DONE : FcConnectGetState();
}

// ---- Work in the background ----

// Without a server there is nothing to wait for, but for what the program can't do without.
static void GoWithout() {
    FcState& state = FcGet();
    for (const FcFileList& list : state.waiting)
        for (FcFile *file = list.Head(), *next; file; file = next) {
            next = list.Next(file);
            // What stays waiting is a needed file that the archive lacks, outside of a playback.
            if (!file->m_isNeeded || state.isPlayback || FcArchiveHas(file->m_value)) FcEndMissing(file);
        }
}

// Asks the servers for the files that come next. True when there may be more to ask for.
static bool AskForFiles() {
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    if (FcConnectIsOffline()) GoWithout();
    // A file whose version isn't known yet takes two turns, one to read it and one to ask, so 64
    // turns serve about 32 such files.
    for (u32 i = 0; i < FILES_PER_RUN; ++i) {
        FcFile* file = nullptr;
        for (u32 priority = FILECLI_NUM_PRIORITY; priority-- && !file;)
            file = state.waiting[priority].Head();
        if (!file) return false;
        if (FcConnectGetState() != FILECLI_STATE_CONNECTED) return false;
        if (!file->m_isOwnKnown) {
            file->m_isBusy = true;
            state.lock.Leave();
            const FileVersion own = FcArchiveGetVersion(file->m_value);
            state.lock.Enter();
            file->m_isBusy = false;
            file->m_own = own;
            file->m_isOwnKnown = true;
            if (file->m_tasks.IsEmpty()) delete file;  // cancelled meanwhile
            // Chooses anew, since a more urgent file may have come or the connection gone while
            // the lock was open.
            continue;
        }
        if (!FcConnectAsk(file)) return false;
        FcSetStage(file, FC_STAGE_ASKED);
    }
    return true;
}

// Processes and stores the next file of the list. False when there is none.
static bool StoreNext(FcFileList FcState::*list) {
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    FcFile* const file = (state.*list).Head();
    if (!file) return false;
    // The file stays at the head of its list while the lock is open, so only one thread may work
    // on each list: the timer's on received, the client's on forClient.
    file->m_isBusy = true;
    state.lock.Leave();
    const EFcResult result = FcArchiveStore(file, list == &FcState::forClient);
    state.lock.Enter();
    file->m_isBusy = false;
    if (result == FC_RESULT_FOR_CLIENT) {
        // Its bytes stay in unstoredBytes until the client's thread has stored it.
        FcSetStage(file, FC_STAGE_FOR_CLIENT);
        return true;
    }
    state.unstoredBytes -= file->m_header.packedBytes;
    if (result == FC_RESULT_DAMAGED) {
        // The archive's own version may have been the reason, so next time it has to come whole.
        state.progress.downloadIndex -= file->m_tasks.Count();
        file->m_data.Clear();
        file->m_header = {};
        // m_isOwnKnown stays true, so AskForFiles doesn't read the archive's version again and
        // this stays empty for the next request.
        file->m_own = {};
        FcSetStage(file, FC_STAGE_WAITING, true);
        // The first fault only repeats the request; the second, fourth and so on are put down to
        // the server.
        if (++file->m_faults % 2 == 0) FcConnectOnLie();
    } else {
        if (result == FC_RESULT_USELESS) LogMsg(LOG_ERROR, "File %u of the file server can't be used", file->m_value);
        // A useless file is entered, too, so later requests for it end at once instead of fetching
        // it again.
        state.current.insert(file->m_value);
        FcEndFile(file, true);
    }
    FcConnectUpdateWindow(false);
    return true;
}

static i32 RunTimer(void*) {
    FcState& state = FcGet();
    const u32 start = ExeTimeGetMs();
    const bool isAsking = AskForFiles();
    const bool isStoring = StoreNext(&FcState::received);
    CAutoLock lock(state.lock);
    const i32 waitMs = FcConnectKeep();
    if (!isAsking && !isStoring) return waitMs;
    // Rests as long as it has worked: after a run of 12 ms the next one comes 12 ms later.
    return state.mode & FC_MODE_GENTLE ? static_cast<i32>(ExeTimeGetMs() - start) : 0;
}

bool FcArchiveWork() {
    FcState& state = FcGet();
    u32 mode;
    {
        CAutoLock lock(state.lock);
        if (!state.context) return false;
        ASSERT(state.context == EventContextGetActive());
        mode = state.mode;
    }
    const u32 start = ExeTimeGetMs();
    while (StoreNext(&FcState::forClient)) {
        // The time is looked at after each file, so at least one is done: with files of 5 ms it
        // stops after the second, at 10 ms.
        if (mode & FC_MODE_IN_TURNS || ExeTimeGetMs() - start >= WORK_MS) break;
    }
    CAutoLock lock(state.lock);
    return state.forClient.Head();
}

void FcSetMode(u32 mode) {
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    state.mode = mode;
    FcConnectUpdateWindow(true);
}

// ---- Start and end ----

void FcStart(CExeArchiveFile* archive, CExeArchiveFile* snapshot, bool isQualified) {
    ASSERT(archive);
    // Makes a second start a restart. It must stand before the lock, as it waits for the timer
    // thread, which needs the lock.
    FcStop();
    FcState& state = FcGet();
    NetSetContext(EventContextGetActive());
    CAutoLock lock(state.lock);
    state.archive = archive;
    state.snapshot = snapshot;
    state.context = EventContextGetActive();
    state.isPlayback = EventContextIsPlayback();
    state.property = PropContextCreate(PROP_CONTEXT_NO_CREATE);
    FcConnectStart(isQualified);
    // Comes last, under the lock: a first run on the other thread has to wait until the state is
    // complete.
    ExeTimerCreate(&state.timer, RunTimer, 0, nullptr, state.property);
}

void FcStop() {
    FcState& state = FcGet();
    {
        CAutoLock lock(state.lock);
        if (!state.context) return;
        // From here on requests and FcArchiveWork do nothing, and a second FcStop returns at once.
        state.context = nullptr;
    }
    FcConnectStop();
    // Waits without the lock, which a running RunTimer needs to finish. Only after that may the
    // property context and the files go.
    ExeTimerDelete(state.timer, EXE_TIMER_WAIT);
    PropContextDestroy(state.property);
    CAutoLock lock(state.lock);
    state.timer = nullptr;
    state.property = nullptr;
    while (FcFile* file = state.files.Head())
        delete file;
    // lastTask isn't set back, so an id from before the stop isn't given out again and reads as
    // done.
    state.tasks.clear();
    state.current.clear();
    state.missing.clear();
    state.progress = {};
    state.incomingFile = 0;
    state.unstoredBytes = 0;
    state.mode = FC_MODE_FAST;
    state.isProgramKnown = false;
    state.program = {};
}

// ---- The program itself ----

EFileCliState FcGetProgramFileId(u32* fileId) {
    FcState& state = FcGet();
    CAutoLock lock(state.lock);
    *fileId = state.program.programFileId;
    if (!state.context) return FILECLI_STATE_NONE;
    return state.isProgramKnown ? FILECLI_STATE_DONE : FcConnectGetState();
}

u32 FcRequestProgramFile() {
    u32 fileId;
    FcGetProgramFileId(&fileId);
    // The id is 0 until the greeting is known, so call this only once FcGetProgramFileId has
    // answered done.
    ASSERT(fileId);
    return FcRequestFiles({&fileId, 1}, 2);
}

bool FcCheckProgram(std::span<const u8> image) {
    FileGreeting program;
    {
        FcState& state = FcGet();
        CAutoLock lock(state.lock);
        // Copies the greeting, so that checking the image doesn't hold up the other threads.
        program = state.program;
    }
    return OsPatchCheck(image, program.programBytes, program.programSha256);
}
