#pragma once
#include <span>
#include <string>
#include <vector>

#include "Base/Types.h"

// What the desktop offers: the user's folders, entries in its menu, other programs and the browser.

#define PLAT_EXE_EXT u""               // the extension of program files
#define PLAT_SHORTCUT_EXT u".desktop"  // that of entries on the desktop and in its menu

enum EPlatUserFolder : u32 {
    PLAT_FOLDER_HOME,
    PLAT_FOLDER_DOCUMENTS,
    PLAT_FOLDER_DESKTOP,
    PLAT_FOLDER_MENU,      // of the desktop, with the programs that can be started
    PLAT_FOLDER_PROGRAMS,  // where this user's programs are installed
    PLAT_FOLDER_CONFIG,    // where programs keep their settings
};
// Without a last separator; empty when there is none.
std::u16string PlatUserFolder(EPlatUserFolder folder, bool create);

// The name by which this program was started, and its arguments.
std::vector<std::u16string> PlatCommandLine();

// Other users see the arguments of a program as long as it runs. This takes a secret out of them, once they were read.
void PlatCommandLineHide(char** arguments, const char16_t* secret);

// The program inherits nothing but the environment.
bool PlatProgramStart(const char16_t* path, std::span<const std::u16string> arguments);
// Opens http and https addresses in the user's browser, and nothing else.
bool PlatWebOpen(const char16_t* address);

// A desktop entry for a program; its name is that of the file. The other actions are in the menu that opens over
// the entry.
struct PlatShortcutAction {
    const char16_t* name;
    const char16_t* target;  // a program or a web address
    const char16_t* argument = u"";
};
struct PlatShortcut {
    const char16_t* target;
    const char16_t* icon = u"";  // a picture file
    std::span<const PlatShortcutAction> actions = {};
};
bool PlatShortcutWrite(const char16_t* path, const PlatShortcut& shortcut);

// The desktop's own dialog for choosing a folder; returns when the user has chosen.
enum EPlatPick : u32 { PLAT_PICK_DONE, PLAT_PICK_CANCELLED, PLAT_PICK_MISSING };
EPlatPick PlatFolderPick(const char16_t* title, std::u16string* folder);

// From now on the program only says that it does what changes the user's things: files that are there stay as they are,
// no page or other program opens, and the clipboard is its own. It can still write new files, and replace and delete
// those. What is built on PlatAsyncFile.h, as the archive is, goes on as before.
void PlatPretend();

// From now on nobody but this user can read what the program writes.
void PlatWritePrivately();

// Tells whoever has started the program from a terminal.
void PlatSay(const char16_t* text);

// Calls the procedure, on a thread of its own, when the desktop, a terminal or another program asks this one to end.
void PlatOnEndRequest(void (*proc)());
