#pragma once
#include <string>
#include <string_view>

#include "Base/Types.h"

// PlatFileReplace for a path as the system names it.
bool PlatFileReplaceNative(const std::string& path, std::string_view content, u32 mode);
