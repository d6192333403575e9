#pragma once
#include <atomic>
#include <string>
#include <string_view>

#include "Base/Types.h"

extern std::atomic<bool> g_platPretends;  // see PlatPretend

// PlatFileReplace for a path as the system names it.
bool PlatFileReplaceNative(const std::string& path, std::string_view content, u32 mode);
// Where this user's programs of ours keep what they share: settings, keys and locks. Nobody else can enter. Empty when
// there is no such folder.
std::string PlatSharedFolder();
