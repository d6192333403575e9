#pragma once
#include <string>
#include <string_view>

#include "Base/Types.h"

// PlatFileReplace for a path as the system names it.
bool PlatFileReplaceNative(const std::string& path, std::string_view content, u32 mode);
// Where this user's programs of ours keep what they share: settings, keys and locks. Nobody else can enter. Empty when
// there is no such folder.
std::string PlatSharedFolder();
