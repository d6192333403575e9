/*
 * Swaps a program's file for a new version by way of a second copy with an added extension.
 * OsPatchAndRelaunch writes and starts that copy, and OsPatchFinish, at the start of each program,
 * sees from its own file name whether it is the copy or the real one. The named mutex orders the
 * processes: after a successful start it isn't released, so the next program waits in
 * OsPatchFinish until the one before has ended.
 */
#include "Setup/OsPatch.h"

#include <algorithm>
#include <utility>

#include "Base/Crypt.h"
#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatShell.h"
#include "Platform/PlatThread.h"
#include "Settings/Param.h"

namespace {

constexpr char16_t TEMPORARY_EXT[] = u".tmp";

PlatNamedMutex* s_mutex = nullptr;  // one program at a time patches; kept until OsPatchFinish or the end

void AcquireMutex() {
    if (s_mutex) return;
    bool exists;
    s_mutex = PlatMutexCreate("HQ-Mutex-OsPatch", &exists);
    // Waits only if another program had created the mutex; one created here counts as held. If it
    // can't be created at all, the work goes on without it.
    if (s_mutex && exists) PlatMutexWait(s_mutex, PLAT_FOREVER);
}

void ReleaseMutex() {
    if (s_mutex) PlatMutexClose(std::exchange(s_mutex, nullptr));
}

bool Launch(const char16_t* path, bool addImageSwitch) {
    const std::span<const std::u16string> own = OsGetCommandLine();
    std::vector<std::u16string> arguments(own.begin(), own.end());
    if (addImageSwitch) arguments.push_back(u"-image");
    // Comes after the program's own arguments, which may still contain the switch that it turns
    // off.
    if (ParamGetFlag(PARAM_UNINSTALL)) arguments.push_back(u"-uninstall-");  // the player has chosen otherwise
    if (PlatProgramStart(path, arguments)) return true;
    LogMsg(LOG_ERROR, "OsPatch: '%s' can't be started [%u]", path, PlatLastError());
    return false;
}

bool Write(const char16_t* path, std::span<const u8> image) {
    if (PlatFileReplace(path, image, true)) return true;
    LogMsg(LOG_ERROR, "OsPatch: '%s' can't be written [%u]", path, PlatLastError());
    return false;
}

bool IsProgram(std::span<const u8> image) {
    if (PlatFileIsProgram(image)) return true;
    LogMsg(LOG_ERROR, "OsPatch: the new version is no program for this machine");
    return false;
}

}  // namespace

bool OsPatchCheck(std::span<const u8> image, u32 announcedBytes, std::span<const u8, 32> announcedSha256) {
    u8 digest[32];
    CptHash(CPT_SHA256, digest, image);
    // Size and digest must both match, and only then is the image examined as a program.
    if (image.size() != announcedBytes || !std::ranges::equal(digest, announcedSha256)) {
        LogMsg(LOG_ERROR, "OsPatch: the new version isn't what the server has announced");
        return false;
    }
    return IsProgram(image);
}

bool OsPatchAndRelaunch(std::span<const u8> image, const char16_t* target, bool addImageSwitch) {
    AcquireMutex();
    char16_t path[PATH_CHARS];
    if (target && PathIsFile(target))
        StrCopy(path, target, PATH_CHARS);
    else
        PathGetProgramFile(path, PATH_CHARS);
    // The extension is added to the whole name: Qz.exe becomes Qz.exe.tmp, and OsPatchFinish takes
    // just that part off again. Without an image the file itself is started.
    if (!image.empty()) StrAppend(path, TEMPORARY_EXT, PATH_CHARS);
    if ((image.empty() || (IsProgram(image) && Write(path, image))) && Launch(path, addImageSwitch)) return true;
    // After a failure this program goes on, so others must be able to patch again.
    ReleaseMutex();
    return false;
}

bool OsPatchRelaunchSelf() {
    return OsPatchAndRelaunch({}, nullptr, false);
}

bool OsPatchFinish() {
    AcquireMutex();
    char16_t path[PATH_CHARS];
    PathGetProgramFile(path, PATH_CHARS);
    if (!StrCmp(PathGetExtension(path), TEMPORARY_EXT)) {
        const std::vector<u8> image = PlatFileRead(path);
        PathRemoveExt(path, path, PATH_CHARS);
        // If reading, writing or starting fails, the copy itself carries on as the program and the
        // answer is true.
        if (!image.empty() && Write(path, image) && Launch(path, false)) return false;
    } else {
        StrAppend(path, TEMPORARY_EXT, PATH_CHARS);
        // Waiting for the mutex has let the copy end first, so its file is no longer in use by it.
        PathDeleteFile(path);
    }
    ReleaseMutex();
    return true;
}
