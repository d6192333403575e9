#include <algorithm>

#include "Base/Assert.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Download/DnApi.h"
#include "Download/DnArchive.h"
#include "Download/DnBloat.h"
#include "Download/DnManifest.h"
#include "Download/DnTrack.h"
#include "Event/Event.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatShell.h"
#include "Settings/Pref.h"
#include "Setup/InFolder.h"
#include "Setup/InInstall.h"
#include "Setup/OsPatch.h"
#include "Text/ConstFile.h"

// The start-up update, in two forms: steps that the client's event context takes, and a loop with a window. Both ask
// the file servers which program they want, and fetch either that or the files that a start takes.

namespace {

constexpr u32 FOR_THE_START = 2 | FC_REQUEST_NEEDED;

struct Update {
    EDownloadState state;
    bool image;  // only bring the files up to date
    u32 task;
    bool hasLists;  // of the files that belong to the game
};
Update s_update;

std::unique_ptr<CDnSplash> s_dlg;
u32 s_track = 0;  // while the window is open

void Start(bool image, bool fqdn) {
    g_fcHooks = {DnBloatIsForClient, DnBloatProcess};
    FcStart(DownloadArchiveGetInterface(), DownloadArchiveGetSnapshotInterface(), fqdn);
    DownloadSetMode(DOWNLOAD_MODE_FAST);
    s_update = {DOWNLOAD_STATE_QUERY, image, 0, false};
    // A played back run doesn't wait for files: it has them. But the recorded one may have.
    if (EventContextIsPlayback()) FcRequestFiles(ConstManifestGet(0), FOR_THE_START);
}

// First what the program knows that it needs, with the lists of all else; then what they name for the start.
void RequestManifest() {
    std::vector<u32> fileIds(ConstManifestGet(0).begin(), ConstManifestGet(0).end());
    fileIds.push_back(FILE_MANIFESTS);
    s_update.state = DOWNLOAD_STATE_MANIFEST;
    s_update.hasLists = false;
    s_update.task = FcRequestFiles(fileIds, FOR_THE_START);
}

// False when everything for the start is there. That includes the texts in the player's language.
bool RequestListedFiles() {
    if (std::exchange(s_update.hasLists, true)) return false;
    std::vector<u32> fileIds = DnManifestRead(DN_MANIFEST_START);
    const std::span<const u32> texts = ConstTextGetFileIds(PrefGetValue(PREF_VALUE_LANGUAGE));
    std::ranges::copy_if(DnManifestRead(DN_MANIFEST_LATE), std::back_inserter(fileIds),
                         [texts](u32 fileId) { return std::ranges::binary_search(texts, fileId); });
    if (fileIds.empty()) return false;
    ITrackRestart();
    s_update.task = FcRequestFiles(fileIds, FOR_THE_START);
    return true;
}

void RequestProgram() {
    s_update.state = DOWNLOAD_STATE_EXECUTABLE;
    s_update.task = FcRequestProgramFile();
}

// Reads the program that has come in; empty when it isn't what it should be.
std::vector<u8> ReadNewProgram() {
    std::vector<u8> image;
    u32 fileId;
    FcGetProgramFileId(&fileId);
    if (const HFile file = FileOpenId(fileId, FILE_OPEN_READ)) {
        const std::span<const u8> data = FileLock(file);
        if (FcCheckProgram(data)) image.assign(data.begin(), data.end());
        FileUnlock(file, data.data());
        HandleClose(file);
    }
    return image;
}

void GetTarget(char16_t* path, const char16_t* folder) {
    PathJoin(path, folder, ProductGetShortName(), PATH_CHARS);
    StrAppend(path, PLAT_EXE_EXT, PATH_CHARS);
}

bool Patch(std::span<const u8> image) {
    char16_t path[PATH_CHARS];
    InFolderGetDefaultInstallDir(PATH_CHARS, path);
    GetTarget(path, path);
    return !image.empty() && OsPatchAndRelaunch(image, path, s_update.image);
}

}  // namespace

// ---- In steps ----

void DownloadStartHeadless(bool image, bool fqdn) {
    if (DownloadIsEnabled()) Start(image, fqdn);
}

EDownloadState DownloadHeadlessPoll() {
    ASSERT(!PropIsDefault());
    ASSERT(PropIsInteractive());
    if (!DownloadIsEnabled()) return DOWNLOAD_STATE_DONE;
    EDownloadState& state = s_update.state;
    FcArchiveWork();
    if (state == DOWNLOAD_STATE_QUERY) {
        u32 programFileId;
        const EFileCliState known = FcGetProgramFileId(&programFileId);
        if (known < FILECLI_STATE_DONE) return state;
        if (known > FILECLI_STATE_DONE) return state = DOWNLOAD_STATE_FAILED;
        programFileId == ConstGetProgramFileId() ? RequestManifest() : RequestProgram();
    }
    if (state != DOWNLOAD_STATE_EXECUTABLE && state != DOWNLOAD_STATE_MANIFEST) return state;
    const EFileCliState task = FcTaskGetState(s_update.task);
    if (task < FILECLI_STATE_DONE) return state;
    if (task > FILECLI_STATE_DONE) return state = DOWNLOAD_STATE_FAILED;
    if (state == DOWNLOAD_STATE_MANIFEST) {
        if (!RequestListedFiles()) state = DOWNLOAD_STATE_DONE;
        return state;
    }
    return state = Patch(ReadNewProgram()) ? DOWNLOAD_STATE_RELAUNCH : DOWNLOAD_STATE_FAILED;
}

// ---- With a window ----

namespace {

constexpr u32 STEP_MS = 10;

bool s_lacksScreen = false;

class CUpdateLoop {
public:
    CUpdateLoop(bool installMode, bool hasDiscs) : m_installMode(installMode), m_hasDiscs(hasDiscs) {
        InFolderGetDefaultInstallDir(PATH_CHARS, m_folder);
        OpenWindow();
    }

    // False when this program has to end.
    bool Run() {
        for (;; ExeSleep(STEP_MS)) {
            FcArchiveWork();
            if (!Advance()) return false;
            FcProgress progress;  // with what was just asked for: else nothing would be missing
            FcGetProgress(&progress);
            if (!s_dlg->Update(m_client, ITrackGetProgress(m_client, progress))) return false;
            if (m_phase == PHASE_DONE) return !s_update.image;
            if (m_phase == PHASE_INSTALL && s_dlg->IsReady() && !Install()) return false;
        }
    }

private:
    enum EPhase { PHASE_QUERY, PHASE_PROGRAM, PHASE_INSTALL, PHASE_MANIFEST, PHASE_DONE, PHASE_FAILED };

    void OpenWindow() {
        s_dlg = m_installMode ? DnSplashCreateInstall(m_folder) : DnSplashCreateUpdate();
        s_lacksScreen = !s_dlg->IsOpen();
        if (s_lacksScreen) PlatSay(u"Ostrevale needs a screen: a desktop with X11, or with Wayland and Xwayland.");
        s_track = ITrackBegin(false, false);
    }

    // False when the user has cancelled, or must not change the program's folder.
    bool Advance() {
        switch (m_phase) {
            case PHASE_QUERY: {
                u32 programFileId;
                m_client = FcGetProgramFileId(&programFileId);
                if (m_client != FILECLI_STATE_DONE) break;
                const bool isNew = programFileId != ConstGetProgramFileId();
                if (isNew && !InInstallRequireAdmin()) return false;
                if (isNew) {
                    RequestProgram();
                    m_phase = PHASE_PROGRAM;
                } else if (m_installMode) {  // this very program is the one to install
                    char16_t path[PATH_CHARS];
                    PathGetProgramFile(path, PATH_CHARS);
                    m_image = PlatFileRead(path);
                    m_phase = PHASE_INSTALL;
                } else {
                    if (m_hasDiscs) {
                        DownloadCloseWindow();
                        if (!DownloadArchiveInstallFromDisc()) return false;
                        OpenWindow();
                    }
                    RequestManifest();
                    m_phase = PHASE_MANIFEST;
                }
                break;
            }
            case PHASE_PROGRAM:
                m_client = FcTaskGetState(s_update.task);
                if (m_client != FILECLI_STATE_DONE) break;
                m_image = ReadNewProgram();
                m_phase = PHASE_INSTALL;
                if (m_image.empty()) m_client = FILECLI_STATE_CONNECT_FAILURE;
                break;
            case PHASE_MANIFEST:
                m_client = FcTaskGetState(s_update.task);
                if (m_client == FILECLI_STATE_DONE && !RequestListedFiles()) m_phase = PHASE_DONE;
                break;
            default:
                break;
        }
        if (m_client > FILECLI_STATE_DONE) m_phase = PHASE_FAILED;  // the window tells, and the user closes it
        return true;
    }

    // False when the new program has been started, or can't be.
    bool Install() {
        if (!m_installMode) {
            if (!Patch(m_image)) {
                DownloadCloseWindow();
                DownloadShowError(DnText(TXT_EMB_CANT_INSTALL));
            }
            return false;
        }
        char16_t path[PATH_CHARS];
        GetTarget(path, m_folder);
        if (InInstallProgram(m_image, path)) return false;
        s_dlg->ShowInstallFailure();
        m_phase = PHASE_FAILED;
        return true;
    }

    const bool m_installMode;
    const bool m_hasDiscs;
    char16_t m_folder[PATH_CHARS];
    EPhase m_phase = PHASE_QUERY;
    EFileCliState m_client = FILECLI_STATE_NONE;
    std::vector<u8> m_image;
};

}  // namespace

bool DownloadStartWithWindow(bool installMode, bool image, bool updateOrRepair, bool fqdn) {
    if (!DownloadIsEnabled()) return true;
    Start(image, fqdn);
    if (EventContextIsPlayback()) return true;
    if (DownloadArchiveGetSnapshotInterface()) installMode = false;
    // But beside a game that was copied here from another machine lies a real one, with the user's preferences.
    if (installMode && !FileExistsId({}, FILE_MANIFESTS, 0)) DownloadArchiveDeleteAtEnd();
    if (installMode && !InInstallRequireAdmin()) return false;
    const bool mayStart = CUpdateLoop(installMode, updateOrRepair).Run();
    if (!mayStart) DownloadCloseWindow();
    return mayStart;
}

bool DownloadLacksScreen() {
    return s_lacksScreen;
}

void DownloadCloseWindow() {
    if (!s_dlg) return;
    s_dlg = nullptr;
    ITrackEnd(s_track);
}
