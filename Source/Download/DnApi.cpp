#include "Download/DnApi.h"

#include <algorithm>
#include <set>
#include <vector>

#include "Base/Assert.h"
#include "Base/Instance.h"
#include "Base/Prop.h"
#include "Download/DnArchive.h"
#include "Download/DnManifest.h"
#include "Download/DnTrack.h"
#include "Net/FileCli/FileCli.h"
#include "Platform/PlatShell.h"
#include "Setup/OsPatch.h"
#include "Text/ConstFile.h"

namespace {

constexpr u32 TASK_NONE = 0;
constexpr u32 ANY_CANCELABLE = DOWNLOAD_FLAG_CANCELABLE | DOWNLOAD_FLAG_CANCELABLE_EXTRA;

struct Record {  // of a request that can be cancelled
    std::vector<u32> fileIds;
    u32 flags;
    u32 task;
};

bool s_isDisabled = false;
bool s_isBusy = false;
bool s_isSuspended = false;
u32 s_mode = DOWNLOAD_MODE_FAST;
std::vector<Record> s_records, s_extraRecords;
std::vector<u32> s_batch;  // requests of equal flags that go together
u32 s_batchFlags = 0;
bool s_hasOldLists = false;  // of the game's files, while new ones may be on their way with them
std::set<DownloadCallback> s_whenDownloaded, s_whenComplete;

u32 Submit(std::span<const u32> fileIds, u32 flags) {
    ASSERT(!fileIds.empty() && DownloadIsEnabled());
    ASSERT(!(flags & DOWNLOAD_FLAG_LOW_PRIORITY) || (flags & ANY_CANCELABLE));
    ASSERT(!(flags & DOWNLOAD_FLAG_LOW_PRIORITY) || !ITrackIsLoadingScreenActive());
    if (s_isSuspended && flags & ANY_CANCELABLE) return TASK_NONE;
    s_isBusy = true;
    const u32 priority = flags & DOWNLOAD_FLAG_HIGH_PRIORITY ? 2 : flags & DOWNLOAD_FLAG_LOW_PRIORITY ? 0 : 1;
    return FcRequestFiles(fileIds, priority | (flags & DOWNLOAD_FLAG_NEEDED ? FC_REQUEST_NEEDED : 0));
}

void SubmitAndRemember(std::vector<u32> fileIds, u32 flags) {
    const u32 task = Submit(fileIds, flags);
    if (flags & ANY_CANCELABLE)
        (flags & DOWNLOAD_FLAG_CANCELABLE_EXTRA ? s_extraRecords : s_records)
            .push_back({std::move(fileIds), flags, task});
    if (flags & DOWNLOAD_FLAG_TRACK_READY) ITrackReleaseHold();
}

void SubmitBatch() {
    if (!s_batch.empty()) SubmitAndRemember(std::exchange(s_batch, {}), s_batchFlags);
}

bool IsPending(const Record& record) {
    return record.task != TASK_NONE && FcTaskGetState(record.task) < FILECLI_STATE_DONE;
}

void Cancel(std::vector<Record>& records) {
    for (const Record& record : records)
        if (IsPending(record)) FcTaskCancel(record.task);
    records.clear();
}

void Suspend(std::vector<Record>& records) {
    std::erase_if(records, [](const Record& record) { return record.task != TASK_NONE && !IsPending(record); });
    for (Record& record : records)
        if (record.task != TASK_NONE) FcTaskCancel(std::exchange(record.task, TASK_NONE));
}

void Resume(std::vector<Record>& records) {
    for (Record& record : records)
        if (record.task == TASK_NONE) record.task = Submit(record.fileIds, record.flags);
}

void Call(std::set<DownloadCallback>& callbacks) {
    while (!callbacks.empty()) {
        const DownloadCallback callback = *callbacks.rbegin();
        callbacks.erase(callback);
        callback();
    }
}

EFileCliState ReadProgress(FcProgress* progress) {
    SubmitBatch();
    FcArchiveWork();
    return FcGetProgress(progress);
}

void RequestManifest(EDnManifest manifest, u32 flags) {
    DownloadRequest(ConstManifestGet(manifest), flags | DOWNLOAD_FLAG_NEEDED);
    DownloadRequest(DnManifestRead(manifest), flags | DOWNLOAD_FLAG_NEEDED);
}

void RequestGame() {
    RequestManifest(DN_MANIFEST_START, 0);
    RequestManifest(DN_MANIFEST_GAME, 0);
}

void CallBack(EFileCliState state, const FcProgress& progress) {
    if (progress.downloadIndex != progress.totalFileCount) return;
    s_isBusy = false;
    Call(s_whenDownloaded);
    if (state != FILECLI_STATE_DONE) return;
    if (std::exchange(s_hasOldLists, false)) return RequestGame();
    if (!s_isSuspended) {
        s_records.clear();
        s_extraRecords.clear();
    }
    Call(s_whenComplete);
}

}  // namespace

// ---- Start and end ----

void DownloadSetEnabled(bool enabled) {
    s_isDisabled = !enabled;
    if (enabled) return;
    s_records.clear();
    s_extraRecords.clear();
}

bool DownloadStartup() {
    ASSERT(PropIsDefault());
    bool timedOut = false;
    bool isAlone = OsPatchFinish();
    if (isAlone) {
        isAlone = OsAcquireInstanceMutex(DN_TITLE, &timedOut) == INSTANCE_FIRST;
        if (timedOut) DownloadShowError(DnText(TXT_EMB_ALREADY_RUNNING));
        if (!isAlone && !timedOut) PlatSay(u"Ostrevale is running already. Its window has come to the front.");
    }
    return DownloadArchiveOpen(isAlone) && isAlone;
}

void DownloadShutdown() {
    ASSERT(PropIsDefault());
    DownloadCloseWindow();
    FcStop();
    DownloadArchiveRelease();
    s_records.clear();
    s_extraRecords.clear();
}

// ---- While the game runs ----

void DownloadRequest(std::span<const u32> baseIds, u32 flags) {
    if (baseIds.empty() || !DownloadIsEnabled()) {
        if (flags & DOWNLOAD_FLAG_TRACK_READY) ITrackReleaseHold();
        return;
    }
    if (s_mode == DOWNLOAD_MODE_FAST || flags != s_batchFlags) SubmitBatch();
    if (s_mode == DOWNLOAD_MODE_FAST) {
        SubmitAndRemember({baseIds.begin(), baseIds.end()}, flags);
        return;
    }
    s_batch.insert(s_batch.end(), baseIds.begin(), baseIds.end());
    s_batchFlags = flags;
}

void DownloadUpdate() {
    ASSERT(PropIsInteractive());
    SubmitBatch();
    FcArchiveWork();
    ITrackSave();
}

void DownloadArchiveWork() {
    FcArchiveWork();
}

void DownloadCancelAll() {
    SubmitBatch();
    Cancel(s_records);
    Cancel(s_extraRecords);
}

// What is on its way and wanted again goes on, since the old requests end after the new ones have begun.
void DownloadQueueBackgroundManifests() {
    SubmitBatch();
    std::vector<Record> old = std::exchange(s_extraRecords, {});
    RequestManifest(DN_MANIFEST_GAME, DOWNLOAD_FLAG_CANCELABLE_EXTRA);
    RequestManifest(DN_MANIFEST_LATE, DOWNLOAD_FLAG_CANCELABLE_EXTRA | DOWNLOAD_FLAG_LOW_PRIORITY);
    SubmitBatch();
    Cancel(old);
}

void DownloadQueueManifestOne() {
    constexpr u32 LISTS[] = {FILE_MANIFESTS};
    DownloadRequest(LISTS, DOWNLOAD_FLAG_NEEDED);
    s_hasOldLists = true;
    RequestGame();
    SubmitBatch();
    Cancel(s_extraRecords);
}

void DownloadSetMode(u32 mode) {
    SubmitBatch();
    s_mode = mode;
    switch (mode) {
        case DOWNLOAD_MODE_FAST:
        case DOWNLOAD_MODE_LOADING:
            return FcSetMode(FC_MODE_FAST);
        case DOWNLOAD_MODE_PREGAME:
        case DOWNLOAD_MODE_SHOP:
            return FcSetMode(FC_MODE_GENTLE | FC_MODE_IN_TURNS);
        case DOWNLOAD_MODE_MAP:
            return FcSetMode(FC_MODE_GENTLE | FC_MODE_IN_TURNS | FC_MODE_SMALL_WINDOW);
        default:
            ASSERT_SWITCH(mode);
    }
}

void DownloadSetSuspended(bool suspended) {
    s_isSuspended = suspended;
    for (std::vector<Record>* records : {&s_records, &s_extraRecords})
        suspended ? Suspend(*records) : Resume(*records);
}

bool DownloadIsEnabled() {
    return !s_isDisabled;
}

bool DownloadIsBusy() {
    return s_isBusy;
}

void DownloadCallWhenDone(DownloadCallback callback, bool whenComplete) {
    SubmitBatch();
    if (!s_isBusy)
        callback();
    else
        (whenComplete ? s_whenComplete : s_whenDownloaded).insert(callback);
}

void DownloadRemoveCallback(DownloadCallback callback) {
    SubmitBatch();
    s_whenDownloaded.erase(callback);
    s_whenComplete.erase(callback);
}

// ---- Progress ----

u32 DownloadTrackBegin(bool hold, bool loadingScreen) {
    SubmitBatch();
    return ITrackBegin(hold, loadingScreen);
}

void DownloadTrackEnd(u32 track) {
    ITrackEnd(track);
}

bool DownloadIsLoadingScreenActive() {
    return ITrackIsLoadingScreenActive();
}

u32 DownloadGetBytes() {
    FcProgress progress;
    const EFileCliState state = ReadProgress(&progress);
    const u32 bytes = ITrackGetBytes(state, progress);
    CallBack(state, progress);
    return bytes;
}

DnProgress DownloadGetProgress() {
    FcProgress progress;
    const EFileCliState state = ReadProgress(&progress);
    const DnProgress shown = ITrackGetProgress(state, progress);
    CallBack(state, progress);
    return shown;
}
