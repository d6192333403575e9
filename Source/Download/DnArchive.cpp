#include "Download/DnArchive.h"

#include <memory>

#include "Base/Assert.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Download/DnSplash.h"
#include "Setup/InFolder.h"
#include "Setup/InInstall.h"

namespace {

constexpr u32 TRIES = 10;
constexpr u32 TRY_AGAIN_MS = 500;

HArchive s_archive;
HArchive s_snapshot;
i32 s_archiveRefCount = 0;
bool s_isDeletedAtEnd = false;

// ---- The window that tells of a repair ----

class CRepairWindow : public CDnDialog {
public:
    CRepairWindow() : CDnDialog(DN_TITLE, DN_PAGE_SIZE) {
        constexpr GrColor DARK = 0xFF464646;
        DnAddBackground(*this);
        Add({new CDnText(0, {80, 298, 404, 326}, DARK, DN_TEXT_SIZE_22, DnText(TXT_EMB_REPAIRING)),
             new CDnBar(BAR, {80, 330, 404, 334}, DARK)});
    }
    void Show(u32 done, u32 total) {
        SetValue(BAR, total ? static_cast<u32>(u64{done} * 4096 / total) : 0);
        OsWindowPump(false);
    }

private:
    enum EControl : i32 { BAR = 1 };
};
std::unique_ptr<CRepairWindow> s_repairWindow;

void OnRepair(u32 done, u32 total) {
    if (!s_repairWindow && done != total) s_repairWindow = std::make_unique<CRepairWindow>();
    if (s_repairWindow) s_repairWindow->Show(done, total);
    if (done == total) s_repairWindow = nullptr;
}

// ---- Opening ----

void GetPath(char16_t* path, const char16_t* ext) {
    PathGetProgramDir(path, PATH_CHARS);
    PathJoin(path, path, ProductGetShortName(), PATH_CHARS);
    PathSetExt(path, path, ext, PATH_CHARS);
}

bool Open() {
    char16_t path[PATH_CHARS];
    GetPath(path, u".snapshot");
    s_snapshot = FileOpenArchive(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
    GetPath(path, u".dat");
    for (u32 tries = 1;; ++tries) {
        s_archive = FileOpenArchive(path, FILE_OPEN_READ | FILE_OPEN_WRITE, nullptr, OnRepair);
        s_repairWindow = nullptr;
        if (s_archive) break;
        if (tries == 1 && !InInstallRequireAdmin()) return false;
        if (tries == TRIES) {
            DownloadShowError(DnText(TXT_EMB_CANT_OPEN_ARCHIVE, InFolderToText(path).c_str()));
            return false;
        }
        ExeSleep(TRY_AGAIN_MS);
    }
    FileSetDefaultArchive(s_archive);
    if (s_snapshot) FileAddArchive(s_snapshot);
    return true;
}

}  // namespace

bool DownloadArchiveOpen(bool open) {
    ++s_archiveRefCount;
    return s_archive || !open || Open();
}

void DownloadArchiveRelease() {
    ASSERT(s_archiveRefCount);
    if (--s_archiveRefCount) return;
    if (s_archive) {
        FileSetAutoWrite(s_archive, true);
        HandleClose(s_archive);
    }
    if (s_snapshot) HandleClose(s_snapshot);
    s_archive = s_snapshot = {};
    if (!s_isDeletedAtEnd) return;
    char16_t path[PATH_CHARS];
    GetPath(path, u".dat");
    PathDeleteFile(path);
}

void DownloadArchiveDeleteAtEnd() {
    s_isDeletedAtEnd = true;
}

void DownloadArchiveSetAutoWrite(bool on) {
    ASSERT(s_archive);
    FileSetAutoWrite(s_archive, on);
}

CExeArchiveFile* DownloadArchiveGetInterface() {
    ASSERT(s_archive);
    return FileGetExeObject(s_archive);
}

bool DownloadArchiveIsWhole() {
    return static_cast<bool>(s_snapshot);
}

CExeArchiveFile* DownloadArchiveGetSnapshotInterface() {
    ASSERT(s_archiveRefCount);
    return s_snapshot ? FileGetExeObject(s_snapshot) : nullptr;
}
