#include "Client/MainInst.h"

#include "Base/Path.h"
#include "Base/Prop.h"
#include "Download/DnSplash.h"
#include "Platform/PlatShell.h"
#include "Settings/Param.h"
#include "Setup/InInstall.h"
#include "Setup/OsPatch.h"

namespace {

bool s_isInPlace = false;

bool HasDataFile(const char16_t* ext) {
    char16_t path[PATH_CHARS];
    PathGetProgramDir(path, PATH_CHARS);
    PathJoin(path, path, ProductGetShortName(), PATH_CHARS);
    PathSetExt(path, path, ext, PATH_CHARS);
    return PathIsFile(path);
}

}  // namespace

bool MainInstIsInPlace() {
    return s_isInPlace;
}

bool MainInstCheck() {
    char16_t installed[PATH_CHARS], program[PATH_CHARS];
    if (!InInstallGetInstallPath(PATH_CHARS, installed)) return true;
    if (HasDataFile(u".snapshot")) return s_isInPlace = true;
    PathGetProgramFile(program, PATH_CHARS);
    if (StrCmpI(PathGetExtension(program), PLAT_EXE_EXT)) return true;
    const bool isUninstalling = ParamGetFlag(PARAM_UNINSTALL);
    if (!isUninstalling && (!StrCmpI(program, installed) || HasDataFile(u".dat"))) return s_isInPlace = true;
    if (!InInstallRequireAdmin()) return false;
    switch (DownloadRunChoice(installed, isUninstalling)) {
        case DN_CHOICE_RUN:
            return !PathIsFile(installed) || !OsPatchAndRelaunch({}, installed, false);
        case DN_CHOICE_CONTINUE:
            return true;
        case DN_CHOICE_UNINSTALL:
            InInstallUninstall();
            return false;
        default:
            return false;
    }
}
