/*
 * Downloads the store's pictures on demand and remembers by file id which have loaded; a file's
 * readiness is noticed only when Fetch runs for it again.
 */
#include "Pregame/Store/StoreFile.h"

#include <unordered_map>
#include <utility>

#include "Base/File.h"
#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/UiMsg.h"
#include "Pregame/Store/StoreCart.h"

namespace {

struct StoreFileEntry {
    HFile file;
    bool isReady = false;

    void Close() {
        if (file) HandleClose(std::exchange(file, {}));
    }
};
std::unordered_map<u32, StoreFileEntry> s_files;  // by file id

bool Fetch(u32 fileId, bool keepsOpen) {
    if (!fileId) return false;
    const auto [found, isNew] = s_files.try_emplace(fileId);
    StoreFileEntry& entry = found->second;
    if (isNew) DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
    if (entry.isReady) return true;
    // A file that is not ready yet keeps its handle, so the next call polls it instead of opening
    // it again.
    if (!entry.file) entry.file = FileOpenId(fileId, FILE_OPEN_READ);
    if (!entry.file || !FileIsReady(entry.file)) return false;
    entry.isReady = true;
    FrameBroadcastMsg(STORE_MSG_FILE_READY, fileId);
    // Only the handle goes; isReady stays, so later calls answer true without opening the file.
    if (!keepsOpen) entry.Close();
    return true;
}

}  // namespace

bool StoreFileFetch(u32 fileId) {
    return Fetch(fileId, false);
}

void StoreFilePrefetchCategory(u32 category) {
    for (const StoreEntry& entry : ConstStoreGetCategory(category)) {
        if (!StoreIsInRegion(entry)) continue;
        for (const u32 fileId : entry.detailsArt)
            Fetch(fileId, true);
        Fetch(entry.previewArt, true);
    }
}

void StoreFileReleaseAll() {
    for (auto& [fileId, entry] : s_files)
        entry.Close();
    s_files.clear();
}
