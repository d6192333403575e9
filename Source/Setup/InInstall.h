#pragma once
#include <span>

#include "Base/Types.h"

// Installs the program for one user and removes it again: a folder with the program, an entry in the desktop's menu
// and one on the desktop, and what the registry says about the installation. It also answers questions about it.

enum EInStr : u32 {
    IN_STR_NAME,  // of the product
    IN_STR_LOCATION,
    IN_STR_FOLDERS,
    IN_STR_SELECT_FOLDER,
    IN_STR_INVALID_FOLDER,
    IN_STR_NO_FOLDER,
    IN_STR_OK,
    IN_STR_CANCEL,
    IN_STR_WEB_SITE,
    IN_STR_SUPPORT_SITE,
    IN_STR_WEB_ADDRESS,
    IN_STR_SUPPORT_ADDRESS,
    IN_STR_DISK_FULL,  // with the megabytes wanted and there
    IN_STR_UNINSTALLED,
    IN_STR_UNINSTALL,
    IN_STRS,
};
// Before anything else here: the texts, in the user's code page.
void InInstallInit(std::span<const char* const, IN_STRS> texts);
const char16_t* InStrGet(u32 index);

// ---- The installation ----
bool InInstallGetInstallPath(u32 chars, char16_t* path);   // the program's file; false and empty when there is none
void InInstallGetUserDataPath(u32 chars, char16_t* path);  // for logs, screenshots and templates
void InInstallGetCdPath(u32 chars, char16_t* path);        // of the install discs; empty without any
u32 InInstallGetTerritory();                               // 0xFFFFFFFF when unknown
void InInstallSetTerritory(u32 territory);                 // both do nothing when the program isn't installed
void InInstallSetChapter(u32 chapter);                     // was taken from a disc
// Whether this user may change the program's folder. Tells the user when not.
bool InInstallRequireAdmin();

// ---- Changing it ----
// Writes the program there, makes the entries and starts it: then this program has to end. False when it couldn't
// be written; what was done is taken back.
bool InInstallProgram(std::span<const u8> image, const char16_t* path);
void InInstallUninstall();
