/*
 * Proposes, asks for and checks the folder to install into. A choice comes from the desktop's own
 * picker or, where that is missing, from a small dialog whose OK button runs the same check as
 * InFolderValidate. The checks try the folder out: they create it, write a file there and delete
 * that file. Probe wraps this for the proposal and the validation, and removes the folders that
 * the test had to create.
 */
#include "Setup/InFolder.h"

#include <algorithm>

#include "Base/Path.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatShell.h"
#include "Platform/PlatSystem.h"
#include "Setup/Alert.h"
#include "Setup/DnDialog.h"
#include "Setup/DnEdit.h"
#include "Setup/InInstall.h"

namespace {

// In millions of bytes, as InFolderValidate counts the free space.
constexpr u32 REQUIRED_MB = 3600;

// ---- The program's own dialog, for desktops without one ----

enum EControl : i32 { CONTROL_OK = 1, CONTROL_CANCEL = 2, CONTROL_PATH = 3, CONTROL_TREE = 4 };
constexpr Coord2u SIZE = {560, 330};
constexpr GrColor FACE = 0xFFECE9D8, INK = 0xFF000000;

std::u16string WithoutMark(std::u16string text) {  // of the letter that opens it on other systems
    std::erase(text, u'&');
    return text;
}

class CFolderDialog : public CDnDialog {
public:
    // The edit field and the tree are kept as members because OnControl reads them later. The
    // field's limit of PATH_CHARS - 1 leaves room for the closing zero in OnControl's buffer.
    explicit CFolderDialog(const char16_t* proposed)
        : CDnDialog(InStrGet(IN_STR_SELECT_FOLDER), SIZE),
          m_path(new CDnEdit(CONTROL_PATH, {12, 32, 448, 54}, false, PATH_CHARS - 1, InFolderToText(proposed))),
          m_tree(new CDnFolders(CONTROL_TREE, {12, 84, 448, 318})) {
        Add({new CDnFill({0, 0, SIZE.x, SIZE.y}, FACE),
             new CDnText(0, {12, 12, 448, 30}, INK, 0, WithoutMark(InStrGet(IN_STR_LOCATION))), m_path,
             new CDnText(0, {12, 64, 448, 82}, INK, 0, WithoutMark(InStrGet(IN_STR_FOLDERS))), m_tree,
             new CDnButton(CONTROL_OK, {460, 32, 548, 56}, FACE, INK, DN_DEFAULT, InStrGet(IN_STR_OK)),
             new CDnButton(CONTROL_CANCEL, {460, 62, 548, 86}, FACE, INK, 0, InStrGet(IN_STR_CANCEL))});
    }

    void OnControl(i32 id) override {
        char16_t path[PATH_CHARS];
        switch (id) {
            case CONTROL_OK:
                StrCopy(path, m_path->GetText().c_str(), PATH_CHARS);
                // A folder that won't do leaves the dialog open with the text as typed;
                // InFolderValidate has told the reason by then. Otherwise it has made `path`
                // absolute.
                if (!InFolderValidate(PATH_CHARS, path)) break;
                chosen = path;
                Close();
                break;
            case CONTROL_CANCEL:
                Close();
                break;
            case CONTROL_TREE:
                if (!m_tree->WasChosen()) break;
                // The chosen folder is taken as the parent: the product's name is appended before
                // the path goes into the edit field.
                PathJoin(path, m_tree->GetPath().c_str(), InStrGet(IN_STR_NAME), PATH_CHARS);
                m_path->SetText(InFolderToText(path));
                break;
        }
    }

    // Stays empty unless OK was accepted, which is how InFolderChoose recognises a cancelled
    // dialog.
    std::u16string chosen;

private:
    CDnEdit* m_path;
    CDnFolders* m_tree;
};

// Tests a folder and takes away again what had to be created for that.
u32 Probe(const char16_t* folder, char16_t (&absolute)[PATH_CHARS], u64* freeBytes) {
    const auto goUp = [](std::u16string& path) { path.resize(std::min(path.rfind(u'\\'), path.size())); };
    PathFromString(absolute, folder, PATH_CHARS);
    std::u16string path = absolute;
    if (path.ends_with(u'\\')) path.pop_back();
    u32 missing = 0;
    PlatFileInfo info;
    // Counts the levels that don't exist yet, and has to do so before the test creates them. With
    // only C:\Games there, C:\Games\A\B gives 2, and the loop at the end removes B, then A.
    for (std::u16string parent = path; !parent.empty() && !PlatFileGetInfo(parent.c_str(), &info); goUp(parent))
        ++missing;
    const u32 error = InFolderTestWritable(folder, PATH_CHARS, absolute);
    *freeBytes = PlatDiskFree(absolute);
    for (; missing; --missing, goUp(path))
        PlatFolderRemove(path.c_str());
    return error;
}

}  // namespace

std::u16string InFolderToText(const char16_t* folder) {
    return PlatFromUtf8(PlatPathToNative(folder));
}

void InFolderGetDefaultInstallDir(u32 chars, char16_t* folder) {
    char16_t program[PATH_CHARS];
    // An installed program's folder is proposed again. Without an installation the running
    // program's own folder serves, unless that program is one of the two setup programs, which may
    // lie anywhere.
    if (!InInstallGetInstallPath(PATH_CHARS, program)) PathGetProgramFile(program, PATH_CHARS);
    const char16_t* name = PathGetFileName(program);
    if (StrCmp(name, u"QzSetup" PLAT_EXE_EXT) && StrCmp(name, u"QzSetupFull" PLAT_EXE_EXT))
        return PathGetDir(folder, program, chars);

    // The first place that can be written to wins. If both fail, the second proposal stays in
    // `folder`, and the user learns the reason on validation.
    for (const EPlatUserFolder place : {PLAT_FOLDER_PROGRAMS, PLAT_FOLDER_DOCUMENTS}) {
        char16_t absolute[PATH_CHARS];
        PathJoin(folder, PlatUserFolder(place, true).c_str(), InStrGet(IN_STR_NAME), chars);
        if (u64 freeBytes; !Probe(folder, absolute, &freeBytes)) return;
    }
}

bool InFolderChoose(u32 chars, char16_t* folder) {
    struct Pick {
        EPlatPick result;
        std::u16string folder;
    } pick;
    const auto ask = [](void* argument) {
        Pick& pick = *static_cast<Pick*>(argument);
        pick.result = PlatFolderPick(InStrGet(IN_STR_SELECT_FOLDER), &pick.folder);
    };
    // The picker blocks until it is answered, so it runs on a thread of its own while the windows
    // here go on painting.
    OsWindowWaitFor(ask, &pick);
    if (pick.result == PLAT_PICK_MISSING) {
        CFolderDialog dialog(folder);
        while (dialog.IsOpen() && OsWindowPump(true)) {
        }
        pick.folder = dialog.chosen;
    }
    // On a cancel `folder` keeps the proposal it came with. What the desktop's picker returns
    // hasn't been through InFolderValidate at this point, unlike the dialog's answer.
    if (pick.folder.empty()) return false;
    StrCopy(folder, pick.folder.c_str(), chars);
    return true;
}

u32 InFolderTestWritable(const char16_t* folder, u32 chars, char16_t* absolute) {
    *absolute = 0;
    if (!*folder || !PathFromString(absolute, folder, chars)) return PLAT_ERROR_PATH_NOT_FOUND;
    if (const u32 error = PathCreateDirectory(absolute, PATH_FLAG_PARENTS | PATH_FLAG_OS_ERROR)) return error;
    char16_t probe[PATH_CHARS];
    PathJoin(probe, absolute, u"_temp$.dat", PATH_CHARS);
    // Both the writing and the deleting must succeed; the second isn't tried when the first fails,
    // so the last error belongs to the step that failed.
    return PlatFileReplace(probe, {}, false) && PathDeleteFile(probe) ? PLAT_ERROR_NONE : PlatLastError();
}

bool InFolderValidate(u32 chars, char16_t* folder) {
    char16_t absolute[PATH_CHARS], text[1024] = u"";
    u64 freeBytes;
    if (const u32 error = Probe(folder, absolute, &freeBytes)) {
        const u32 reason = error == PLAT_ERROR_PATH_NOT_FOUND ? IN_STR_INVALID_FOLDER : IN_STR_NO_FOLDER;
        StrPrintf(text, u"%s %s (%u)", InStrGet(reason), PlatErrorText(error), error);
    } else if (const u64 available = freeBytes / 1'000'000; available < REQUIRED_MB) {
        StrPrintf(text, InStrGet(IN_STR_DISK_FULL), REQUIRED_MB, available);
    }
    if (*text) {
        AlertMessage(InStrGet(IN_STR_INVALID_FOLDER), text);
        return false;
    }
    // Only a folder that has passed is written back; after a refusal the caller still has its own
    // text.
    StrCopy(folder, absolute, chars);
    return true;
}
