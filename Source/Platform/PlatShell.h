#pragma once
#include <string>

#include "Base/Types.h"

// What the desktop offers: its folders, entries in its menu, other programs and the browser.

#define PLAT_EXE_EXT u""  // the extension of program files

enum EPlatUserFolder : u32 {
    PLAT_FOLDER_DOCUMENTS,
    PLAT_FOLDER_DESKTOP,
    PLAT_FOLDER_PROGRAM_MENU,
    PLAT_FOLDER_PROGRAMS,  // where this user's programs are installed
    PLAT_FOLDER_CONFIG,    // where this user's programs keep their settings
};
// Without a last separator; empty when there is none.
std::u16string PlatUserFolder(EPlatUserFolder folder, bool create);

std::u16string PlatCommandLine();  // all arguments as one line, with quotes round those that need them

// Starts a program with the arguments of a command line. Nothing is inherited but the environment.
bool PlatProgramStart(const char16_t* path, const char16_t* arguments);
// Opens http and https addresses in the user's browser, and nothing else.
bool PlatWebOpen(const char16_t* address);

// A desktop entry; the path has no extension, and PLAT_SHORTCUT_EXT is added to it.
#define PLAT_SHORTCUT_EXT u".desktop"
bool PlatShortcutWrite(const char16_t* path, const char16_t* program, const char16_t* arguments);
bool PlatWebShortcutWrite(const char16_t* path, const char16_t* address);

// The desktop's own dialog for choosing a folder.
enum EPlatPick : u32 { PLAT_PICK_DONE, PLAT_PICK_CANCELLED, PLAT_PICK_MISSING };
EPlatPick PlatFolderPick(const char16_t* title, std::u16string* folder);
