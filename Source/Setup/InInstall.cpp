/*
 * Installs the program, removes it and answers questions about it from the registry. InInstallInit
 * has to run first, as it fills the texts and the name of the registry key that nearly everything
 * else uses. Reading looks into the user's key and then the machine's, while writing touches the
 * user's key alone. Installing goes from the file to the registry, the start of the program and
 * last the desktop entries, so that a failure has little to take back. Uninstalling starts with
 * the program's file and gives up if that can't be deleted.
 */
#include "Setup/InInstall.h"

#include <string>

#include "Base/Assert.h"
#include "Base/Log.h"
#include "Base/OsStore.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatShell.h"
#include "Setup/Alert.h"
#include "Setup/InFolder.h"
#include "Setup/OsPatch.h"
#include "Setup/SetupArt.h"

namespace {

std::u16string s_texts[IN_STRS];
// Empty until InInstallInit; the assertions use that to catch calls that come too early, and a
// second initialisation.
std::u16string s_registryFolder;

constexpr char16_t COMPANY_KEY[] = u"Software\\Halcyra";
constexpr char16_t ICON_EXT[] = u".png";

// ---- Registry ----
// The user's key holds the installation; a machine's administrator may have given one to all users.

OsRegKey OpenKey(EPlatRegRoot root) {
    ASSERT(!s_registryFolder.empty());
    return OsRegOpenKey(PlatRegRoot(root), s_registryFolder.c_str());
}

void ReadString(const char16_t* value, u32 chars, char16_t* text) {
    *text = 0;
    // The user's value wins. The machine's is read only if the text is still empty, so an empty
    // value of the user's counts as none.
    for (const EPlatRegRoot root : {PLAT_REG_USER, PLAT_REG_MACHINE}) {
        const OsRegKey key = OpenKey(root);
        if (!*text) OsRegReadString(key, value, chars, text);
        OsRegCloseKey(key);
    }
}

template <class Write>
bool Edit(Write write) {
    // Creates the key if it isn't there. Callers that only add a detail therefore ask IsInstalled
    // first, or they would leave a key behind for a program that isn't installed.
    const OsRegKey key = OsRegCreateKey(PlatRegRoot(PLAT_REG_USER), s_registryFolder.c_str());
    const bool isKept = write(key);
    OsRegCloseKey(key);
    if (!isKept) LogMsg(LOG_ERROR, "The registry can't keep what belongs to the installation [%u]", PlatLastError());
    return isKept;
}

// ---- Files and entries ----

bool IsInstalled() {
    char16_t path[PATH_CHARS];
    return InInstallGetInstallPath(PATH_CHARS, path);
}

// What stands beside the program and belongs to it.
std::u16string GetCompanion(const char16_t* program, const char16_t* ext) {
    char16_t path[PATH_CHARS];
    // Replaces the extension: Qz.exe with .png gives Qz.png. The extension may hold a wildcard, as
    // the uninstallation uses it for searching.
    PathSetExt(path, program, ext, PATH_CHARS);
    return path;
}

std::u16string GetEntryPath(EPlatUserFolder folder, bool create) {
    const std::u16string path = PlatUserFolder(folder, create);
    // An empty path means that the system names no such folder; WriteEntries then leaves that
    // entry out.
    return path.empty() ? path : path + u'\\' + s_texts[IN_STR_NAME] + PLAT_SHORTCUT_EXT;
}

void WriteEntries(const char16_t* program) {
    std::u16string icon = GetCompanion(program, ICON_EXT);
    if (!PlatFileReplace(icon.c_str(), SetupArtGet(SETUP_ART_ICON), false)) icon.clear();  // the desktop has its own
    const PlatShortcutAction actions[] = {
        {InStrGet(IN_STR_WEB_SITE), InStrGet(IN_STR_WEB_ADDRESS)},
        {InStrGet(IN_STR_SUPPORT_SITE), InStrGet(IN_STR_SUPPORT_ADDRESS)},
        {InStrGet(IN_STR_UNINSTALL), program, u"-uninstall"},
    };
    // The menu's folder is created if need be, the desktop's is only used if it exists.
    for (const EPlatUserFolder folder : {PLAT_FOLDER_MENU, PLAT_FOLDER_DESKTOP})
        if (const std::u16string path = GetEntryPath(folder, folder == PLAT_FOLDER_MENU); !path.empty())
            PlatShortcutWrite(path.c_str(), {program, icon.c_str(), actions});
}

bool Register(const char16_t* program) {
    char16_t source[PATH_CHARS];
    // The source is the program running now, which during an installation is the installer and not
    // the file just written.
    PathGetProgramFile(source, PATH_CHARS);
    return Edit(
        [&](OsRegKey key) { return OsRegWriteString(key, u"Path", program) && OsRegWriteString(key, u"Src", source); });
}

void Unregister() {
    OsRegDeleteKey(PlatRegRoot(PLAT_REG_USER), s_registryFolder.c_str());
}

}  // namespace

void InInstallInit(std::span<const char* const, IN_STRS> texts) {
    ASSERT(s_registryFolder.empty());
    char16_t text[512];
    // Each text goes through one buffer of 512 characters, and the converted length decides how
    // much of it is kept.
    for (u32 i = 0; i < IN_STRS; ++i)
        s_texts[i].assign(text, OsStrToWide(text, texts[i], arrsize(text)));
    s_registryFolder = std::u16string(COMPANY_KEY) + u'\\' + ProductGetName();
}

const char16_t* InStrGet(u32 index) {
    ASSERT(index < arrsize(s_texts));
    // The pointer stays good because the texts are set once and not changed afterwards.
    return s_texts[index].c_str();
}

bool InInstallGetInstallPath(u32 chars, char16_t* path) {
    char16_t text[PATH_CHARS];
    ReadString(u"Path", PATH_CHARS, text);
    *path = 0;
    // Two ways to fail, no entry or one that gives no absolute path. `path` is emptied beforehand,
    // so that it doesn't keep old content when there is no entry.
    return *text && PathFromString(path, text, chars);
}

void InInstallGetUserDataPath(u32 chars, char16_t* path) {
    ASSERT(!s_registryFolder.empty());
    GetPersonalDir(path, chars);
    PathJoin(path, path, InStrGet(IN_STR_NAME), chars);
}

void InInstallGetCdPath(u32 chars, char16_t* path) {
    ReadString(u"CD", chars, path);
}

u32 InInstallGetTerritory() {
    // Goes by whether the value exists, not by what it is, so a stored 0 is an answer and hides
    // the machine's value.
    for (const EPlatRegRoot root : {PLAT_REG_USER, PLAT_REG_MACHINE}) {
        const OsRegKey key = OpenKey(root);
        u32 territory;
        const bool isFound = OsRegReadDword(key, u"Territory", &territory);
        OsRegCloseKey(key);
        if (isFound) return territory;
    }
    return 0xFFFFFFFF;
}

void InInstallSetTerritory(u32 territory) {
    if (IsInstalled()) Edit([&](OsRegKey key) { return OsRegWriteDword(key, u"Territory", territory); });
}

void InInstallSetChapter(u32 chapter) {
    char16_t name[32];
    // Chapter 3 becomes a value of its own named "Chapter 3" with the text "1", so chapters can be
    // noted in any order and more than once.
    StrPrintf(name, u"%s %d", u"Chapter", chapter);
    if (IsInstalled()) Edit([&](OsRegKey key) { return OsRegWriteString(key, name, u"1"); });
}

bool InInstallRequireAdmin() {
    char16_t probe[PATH_CHARS], folder[PATH_CHARS], text[1024];
    PathGetProgramFile(probe, PATH_CHARS);
    PathGetDir(folder, probe, PATH_CHARS);
    // Tries the folder out instead of asking for rights: an empty file is written beside the
    // program, for instance Qz.exe.probe, and deleted again.
    StrAppend(probe, u".probe", PATH_CHARS);
    if (PlatFileReplace(probe, {}, false) && PathDeleteFile(probe)) return true;
    StrPrintf(text, u"%s\n\n%s: %s", InStrGet(IN_STR_NO_FOLDER), InFolderToText(folder).c_str(),
              PlatErrorText(PlatLastError()));
    AlertMessage(InStrGet(IN_STR_NAME), text);
    return false;
}

bool InInstallProgram(std::span<const u8> image, const char16_t* path) {
    // Comes before anything is touched, so there is nothing to take back here.
    if (!PlatFileIsProgram(image)) return false;
    char16_t earlier[PATH_CHARS];
    const bool wasInstalled = InInstallGetInstallPath(PATH_CHARS, earlier);
    // A program that is there already may run: it is replaced as in an update.
    const bool isNew = !PathIsFile(path);
    PathCreateDirectory(path, PATH_FLAG_PARENTS | PATH_FLAG_FILE);
    // A new file is written in place and then just started, which the empty image asks for. For an
    // existing one OsPatchAndRelaunch gets the image, writes it beside the file and starts that
    // copy, which later replaces the old program. The entries follow only after a successful
    // start, so the failure path needn't remove any.
    if ((!isNew || PlatFileReplace(path, image, true)) && Register(path) &&
        OsPatchAndRelaunch(isNew ? std::span<const u8>() : image, path, false)) {
        WriteEntries(path);
        return true;
    }
    if (isNew) {  // but what else was there stays: perhaps the files of an earlier installation
        PathDeleteFile(path);
        PathRemoveDirectory(path, PATH_FLAG_FILE);
    }
    // Register may have written the new path already, even if only the start failed. An earlier
    // installation gets its path back, otherwise the whole key goes.
    if (wasInstalled)
        Register(earlier);
    else
        Unregister();
    return false;
}

void InInstallUninstall() {
    char16_t path[PATH_CHARS], text[1024];
    if (!InInstallGetInstallPath(PATH_CHARS, path)) return;
    // A file that was already missing is no failure, and the rest gets removed. If it is still
    // there, nothing else is touched and the installation stays registered.
    if (!PathDeleteFile(path) && PathIsFile(path)) {  // then it stays whole
        StrPrintf(text, u"%s: %s", InFolderToText(path).c_str(), PlatErrorText(PlatLastError()));
        return AlertMessage(InStrGet(IN_STR_NAME), text);
    }
    TArray<PathFound> files;
    for (const char16_t* ext : {u".dat*", u".tmp", u".log", ICON_EXT})  // damaged archives are kept under longer names
        PathFindFiles(files, GetCompanion(path, ext).c_str(), PATH_FIND_FILES);
    for (const PathFound& file : files.Span())
        PathDeleteFile(file.path);
    PathRemoveDirectory(path, PATH_FLAG_FILE);
    for (const EPlatUserFolder folder : {PLAT_FOLDER_MENU, PLAT_FOLDER_DESKTOP})
        PathDeleteFile(GetEntryPath(folder, false).c_str());
    Unregister();
    // Reuses `path`, so everything that needs the program's path has to be done by now.
    InInstallGetUserDataPath(PATH_CHARS, path);
    PathRemoveDirectory(path, 0);  // with screenshots in it, it stays
    AlertMessage(InStrGet(IN_STR_NAME), InStrGet(IN_STR_UNINSTALLED));
}
