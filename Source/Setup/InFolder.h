#pragma once
#include <string>

#include "Base/Types.h"

// Where the program gets installed: a proposal, the user's choice, and whether the folder will do. InInstallInit
// comes first.

void InFolderGetDefaultInstallDir(u32 chars, char16_t* folder);
bool InFolderChoose(u32 chars, char16_t* folder);    // false when the user has cancelled
bool InFolderValidate(u32 chars, char16_t* folder);  // makes it absolute, or tells the user what is wrong with it
// 0 or the system's error; `absolute` is the folder's absolute form. The folder exists afterwards.
u32 InFolderTestWritable(const char16_t* folder, u32 chars, char16_t* absolute);
std::u16string InFolderToText(const char16_t* folder);  // as users write paths
